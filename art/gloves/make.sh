#!/bin/sh
# Makes gloves, bats, ball and everything worn anew, straight into assets/: art/gloves/make.sh [threads]
# Some twenty minutes on a free machine. Needs blender and python3-scipy (tools/install_packages --art).
set -e
cd "$(dirname "$0")"
threads=${1:-4}
run() { blender -b --factory-startup -t "$threads" --python-exit-code 1 --python "$@" >"$log" 2>&1 || { cat "$log"; exit 1; }; grep ' kB' "$log" || true; }
log=$(mktemp)
trap 'rm -f "$log"' EXIT
/usr/bin/python3 leather.py
run ball.py
run bat.py
run gloves.py -- fielder pitcher first_base catcher sand choco black navy burgundy
/usr/bin/python3 ../gear/mask_view.py
for part in catcher props worn wardrobe; do run ../gear/$part.py; done
/usr/bin/python3 ../packing/pack.py
/usr/bin/python3 check.py
