#!/usr/bin/env bash
# Installs a build into a folder of its own and uses it from there: CheckInstallation.sh BUILD COMPILER [FLAG...]
set -euo pipefail
build=$1 top=$(readlink -f "$(dirname "$0")/..")
shift
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cd "$folder"
export HOME=$folder XDG_CONFIG_HOME=$folder XDG_DATA_HOME=$folder XDG_RUNTIME_DIR=$folder
cmake --install "$build" --prefix usr >/dev/null

# Each plug-in, and the converter, writes a model and reads it again.
usr/bin/ombrevax "$top/examples/lighthouse.obj" statue.obj --ratio 0.2
for format in 3ds c4d ma skp x xsi; do
    usr/bin/ombrevax statue.obj statue.$format --ratio 1
    usr/bin/ombrevax statue.$format $format.obj --ratio 1
done

# The examples of the README, as they stand there, in a project of their own.
awk '/^```/ { file = /^```c/ ? ++count "." substr($0, 4) : ""; next } file { print >file }' "$top/README.md"
mv 1.cpp reduce.cpp
mv 2.cmake CMakeLists.txt
compiler=$1
shift
cmake -B example -DCMAKE_PREFIX_PATH="$folder/usr" -DCMAKE_CXX_COMPILER="$compiler" \
    -DCMAKE_NO_SYSTEM_FROM_IMPORTED=ON -DCMAKE_CXX_FLAGS="-Wall -Wextra -Werror $*" >/dev/null
cmake --build example >/dev/null
example/reduce
before=$(grep -c '^f ' statue.obj) after=$(grep -c '^f ' small.obj)
echo "The example left $after of $before faces."
((after > 0 && after * 5 < before))
cp 3.cpp reduce.cpp
cmake --build example >/dev/null
corners=$(example/reduce | wc -l)
echo "The one in memory left $corners corners."
((corners == 6))

# The same with our sources as a part of that project: its program needs the formats, which it does not link.
mkdir around
sed "s|^find_package.*|add_subdirectory($top ombrevax EXCLUDE_FROM_ALL)|" CMakeLists.txt >around/CMakeLists.txt
cp reduce.cpp around
cmake -G Ninja -S around -B around/build -DCMAKE_CXX_COMPILER="$compiler" >/dev/null
ninja -C around/build -t query reduce | grep /modules >/dev/null || { # with -q, ninja might write to nobody
    echo "A project around this one does not build the formats." >&2
    exit 1
}

# All headers compile with what the package asks for. Those of texts are for one folder each, and may share names.
mkdir headers
(cd usr/include/ombrevax && find . -name '*.h' ! -name Texts.h -printf '#include "%P"\n' | sort) >headers/all.cpp
cat >headers/CMakeLists.txt <<'END'
cmake_minimum_required(VERSION 3.25)
project(headers CXX)
find_package(Ombrevax REQUIRED OPTIONAL_COMPONENTS windows)
add_library(headers OBJECT all.cpp)
target_link_libraries(headers PRIVATE Ombrevax::ombrevaxengine $<TARGET_NAME_IF_EXISTS:Ombrevax::ombrevaxui>)
END
cmake -S headers -B headers/build -DCMAKE_PREFIX_PATH="$folder/usr" -DCMAKE_CXX_COMPILER="$compiler" >/dev/null
cmake --build headers/build >/dev/null

# Desktops offer the program for each format that it reads.
entry=usr/share/applications/ombrevax-desktop.desktop
if [ -f $entry ]; then
    XDG_DATA_DIRS=/usr/share update-mime-database usr/share/mime
    for format in $(usr/bin/ombrevax --help | sed -n 's/^Reads: *//p'); do
        cut -d: -f2,3 /usr/share/mime/globs2 usr/share/mime/globs2 | sed -n "s/:\*\.$format\$//p" |
            grep -qFf <(sed -n 's/^MimeType=//p' $entry | tr ';' '\n' | grep .) || {
            echo "The desktop entry lacks .$format." >&2
            exit 1
        }
    done
fi
