#!/usr/bin/env bash
# A project folder that was moved or copied builds again: tools/setup.sh, with a small project in place of ours.
set -euo pipefail
top=$(readlink -f "$(dirname "$0")/..")
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
source "$top/tools/setup.sh"
mkdir "$folder/old"
cd "$folder/old"
cp "$top/CMakePresets.json" .
printf 'cmake_minimum_required(VERSION 3.25)\nproject(small NONE)\n' >CMakeLists.txt
build server
touch build/server/kept
build server
[ -f build/server/kept ] # what is in its place is built on
cp -r . ../copy
cd ../copy
build server
mv ../copy ../moved
cd ../moved
build server
