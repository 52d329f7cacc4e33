#!/bin/sh
# Makes the player bodies in assets/. Usage: ./make.sh [all | put | join]
#   all    sculpt, mesh, bake, put together, join gloves and clips (about 2 minutes)
#   put    from the meshes and pictures of the last run (seconds)
#   join   only gloves and clips, when other folders have new ones (seconds)
set -e
cd "$(dirname "$0")"
PY=/usr/bin/python3
BONES=../skeleton.json
ASSETS=../../assets
export OMP_NUM_THREADS=1 PYTHONDONTWRITEBYTECODE=1
case "${1:-all}" in
all)
    $PY sculpt.py $BONES out/fine
    blender -b -t 4 --factory-startup --python-exit-code 1 --python lowpoly.py -- $BONES out
    $PY bake.py $BONES out ;;
esac
case "${1:-all}" in
all | put)
    $PY cards.py out /usr/share/fonts/truetype/dejavu/DejaVuSerif-Bold.ttf $ASSETS
    $PY assemble.py $BONES out $ASSETS ;;
esac
for body in fielder fp_arms; do
    glove=$ASSETS/zentrofal/Fielder_Glove_Game.glb
    [ ! -e $glove ] || $PY merge_glove.py $ASSETS/player/$body.glb $glove
done
[ ! -e ../motion/clips.glb ] || $PY merge_clips.py $ASSETS/player/fielder.glb ../motion/clips.glb
[ ! -e ../motion/fp_clips.glb ] || $PY merge_clips.py $ASSETS/player/fp_arms.glb ../motion/fp_clips.glb
$PY ../packing/pack.py player zentrofal
