#!/usr/bin/env bash
# Fails when the headers of some folders include one another in a circle; tsort names the folders.
set -euo pipefail
cd "$(dirname "$0")/.."
grep -rE '^#include "' --include='*.h' --exclude-dir=build . |
    sed -E 's|^\./(.*)/[^/]*:#include "(.*)/[^/]*".*|\1 \2|' | tsort >/dev/null
