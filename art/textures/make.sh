#!/bin/sh
# Makes the textures of the field, the sky and the walls anew: art/textures/make.sh [name ...]
set -e
cd "$(dirname "$0")"
out=../../assets
[ $# -gt 0 ] || set -- ground_grain turf_detail clay_detail field_wear plate_wear afternoon_panorama foliage scoreboard adverts
for name in "$@"; do
    case $name in
        ground_grain) target=$out/$name.png ;;
        afternoon_panorama) target=$out/$name.jpg ;;
        turf_detail | clay_detail | field_wear) target=$out/surfaces/$name.jpg ;;
        adverts) target=$out/ads ;;
        *) target=$out/surfaces/$name.png ;;
    esac
    /usr/bin/python3 "$name.py" "$target"
done
