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
libraries=$(dirname "$(find "$folder/usr" -name libplatformcore.so)")

# Each plug-in, and the converter, writes a model and reads it again.
usr/bin/ombrevax "$top/examples/lighthouse.obj" statue.obj --ratio 0.2
for format in 3ds c4d ma skp x xsi; do
    usr/bin/ombrevax statue.obj statue.$format --ratio 1
    usr/bin/ombrevax statue.$format $format.obj --ratio 1
done

# The example of the README, as it stands there.
sed -n '/^```cpp$/,/^```$/{/^```/!p}' "$top/README.md" >reduce.cpp
command=$(grep '^g++ ' "$top/README.md" | sed "s|^g++||; s|/usr/local|usr|g")
"$@" $command -L"$libraries" -Wl,-rpath,"$libraries"
./a.out
before=$(grep -c '^f ' statue.obj) after=$(grep -c '^f ' small.obj)
echo "The example left $after of $before faces."
((after > 0 && after * 5 < before))
