#!/bin/sh
# Makes gloves, mitt, bats and ball anew, straight into assets/: art/gloves/make.sh [threads]
set -e
cd "$(dirname "$0")"
run() { blender -b --factory-startup -t "${threads}" --python "$@" | grep -v '^Fra\|^Saved\|INFO'; }
threads=${1:-4}
/usr/bin/python3 leather.py
run ball.py
run bat.py
run gloves.py -- fielder pitcher first_base catcher
/usr/bin/python3 check.py
