# Sourced by ./ombrevax, ./ombrevax-desktop and ./test: installs what the build lacks. Talks on standard error only.

# need PACKAGE...: names the Debian packages that are missing and installs them, with sudo where that is needed.
need() {
    command -v dpkg-query >/dev/null || return 0 # another system: the build itself tells what it lacks
    local missing=() package
    for package in "$@"; do
        [ "$(dpkg-query -W -f='${db:Status-Status}' "$package" 2>/dev/null)" = installed ] || missing+=("$package")
    done
    [ ${#missing[@]} -gt 0 ] || return 0
    echo "Installing what the build needs: ${missing[*]}" >&2
    local admin=()
    [ "$(id -u)" = 0 ] || admin=(sudo)
    {
        "${admin[@]}" apt-get update -qq &&
            "${admin[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}"
    } >&2 || {
        echo "These packages could not be installed; please install them by hand: ${missing[*]}" >&2
        return 1
    }
}

server_packages=(g++ cmake ninja-build pkg-config zlib1g-dev libzip-dev libpugixml-dev libdw-dev)
desktop_packages=(
    libmagick++-6.q16-dev libmagickcore-6.q16-6-extra libturbojpeg0-dev liblcms2-dev ghostscript
    libavformat-dev libavcodec-dev libswscale-dev libsane-dev

    qt6-base-dev qt6-svg-dev qt6-qpa-plugins qt6-wayland qt6-translations-l10n fonts-dejavu-core libcups2-dev

    libegl-dev libopengl-dev libgl-dev libegl-mesa0 libgl1-mesa-dri
    libglib2.0-dev shared-mime-info desktop-file-utils libsodium-dev xdg-utils
)
test_packages=(
    libgtest-dev libgmock-dev libbenchmark-dev libassimp-dev
    xvfb xauth openbox xdotool cups-daemon poppler-utils minisign openssl
    dbus-daemon dbus-bin
)

# build PRESET: configures and builds quietly; the log is shown when it fails.
build() {
    local log=build/$1.log cache=build/$1/CMakeCache.txt
    mkdir -p build
    # What was built before the project's folder was moved or copied names the old one everywhere.
    if [ -f "$cache" ] && ! [ "$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$cache")" -ef . ]; then
        rm -rf "build/$1"
    fi
    if ! { cmake --preset "$1" && cmake --build --preset "$1"; } >"$log" 2>&1; then
        tail -n 40 "$log" >&2
        echo "The build failed; the whole log is in $log" >&2
        return 1
    fi
}

# run PROGRAM PRESET PACKAGES ARGUMENT...: starts a program from the caller's folder. The first call, and each after the
# sources changed, builds it before; PACKAGES names what that needs, with blanks between.
run() {
    local name=$1 preset=$2 packages=$3 top
    shift 3
    top=$(readlink -f "$(dirname "${BASH_SOURCE[0]}")/..")
    local program=$top/build/$preset/bin/$name stamp=$top/build/$preset.built
    if [ ! -x "$program" ] || [ ! -f "$stamp" ] ||
        [ -n "$(cd "$top" && find CMakeLists.txt CMakePresets.json cmake platform zortools bitmapzor 3dzor engine formats mayaconverter frontends -newer "$stamp" -print -quit)" ]; then
        (
            cd "$top"
            mkdir -p build
            exec 9>"build/$preset.lock"
            flock 9 # another call may be building
            need $packages
            touch "build/$preset.started" # what changes while it builds counts for the next call
            echo "Building Ombrevax; the first time this takes a few minutes." >&2
            build "$preset"
            mv "build/$preset.started" "$stamp"
        )
    fi
    exec "$program" "$@"
}
