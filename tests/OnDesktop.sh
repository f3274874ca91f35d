#!/usr/bin/env bash
# Runs a test program of windows on an X server with a window manager: OnDesktop.sh PROGRAM [ARGUMENT...]
# Ends with 77, which counts as skipped, where these are not installed.
set -euo pipefail
for tool in xvfb-run openbox xdotool; do command -v $tool >/dev/null || exit 77; done

if [ "${OMBREVAX_TEST_PLATFORM:-}" != xcb ]; then
    OMBREVAX_TEST_PLATFORM=xcb exec xvfb-run -a -s "-screen 0 1600x1200x24 -noreset" "$0" "$@"
fi

# Keeps the tests off the user's session bus, and libdbus from starting one, which loses memory when it fails.
export DBUS_SESSION_BUS_ADDRESS=disabled:

folder=$(mktemp -d)
mkfifo "$folder/ready"
HOME=$folder openbox --sm-disable --startup "sh -c 'echo >$folder/ready'" &>/dev/null &
trap 'kill $!; rm -rf "$folder"' EXIT
read -r -t 60 <>"$folder/ready"
"$@"
