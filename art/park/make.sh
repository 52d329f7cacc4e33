#!/bin/sh
# Builds the park's models anew and checks them: art/park/make.sh [name ...]
# Needs Blender with its Cycles renderer; some five minutes on an idle machine. ART_THREADS limits the processor's load.
set -e
cd "$(dirname "$0")"
[ $# -gt 0 ] || set -- $(sed -n "s/^    '\([A-Za-z_0-9]*\)': (.*/\1/p" pieces.py)
for name in "$@"; do
    blender -b -t "${ART_THREADS:-2}" --factory-startup --python-exit-code 1 --python build.py -- "$name" | grep '^wrote'
done
/usr/bin/python3 ../packing/pack.py stadium_pack zentrofal
/usr/bin/python3 check.py
