#!/usr/bin/env bash
# Fails when the headers of some folders include one another in a circle; tsort names the folders. Where the sources
# need no circles either, it stays so. The entries of layers, which lie above their rooms, are left out there; so is
# the foundation's `user`, whose notices lie among the application's preferences.
set -euo pipefail
cd "$(dirname "$0")/.."
check() {
    grep -rE '^#include "' "$@" | sed -E 's|^(\./)?(.*)/[^/]*:#include "(.*)/[^/]*".*|\2 \3|' | tsort >/dev/null
}
check --include='*.h' --exclude-dir=build .
check --include='*.h' --include='*.cpp' 3dzor/mesh/*/ 3dzor/scene/*/ 3dzor/viewer engine/*/*/ \
    formats frontends mayaconverter platform zortools/shell \
    zortools/foundation/[!u]*/ bitmapzor/image/formats/*/ bitmapzor/dialogs
