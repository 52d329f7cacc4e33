"""Bakes every clip and writes the files that the game and the bodies read.
   python3 make.py [--out DIR]      DIR stands for the repository's root"""
import argparse, json, os
import bats, catches, dives, export, gaits, slides, throws

ROOT = os.path.join(os.path.dirname(os.path.abspath(__file__)), '..', '..')


def clips(names=()):
    """All clips in their order, or those named; not yet baked."""
    found = [c for m in (gaits, catches, dives, throws, bats, slides) for f in m.ALL for c in f()]
    return [c for c in found if not names or c.name in names]


def write(cs, root):
    player, art = os.path.join(root, 'assets', 'player'), os.path.join(root, 'art', 'motion')
    os.makedirs(os.path.join(player, 'motions'), exist_ok=True)
    os.makedirs(art, exist_ok=True)
    files = {}
    for c in cs:
        files.setdefault(c.info.get('file'), []).append(c)
    export.glb(files.pop(None), os.path.join(art, 'clips.glb'))
    for f, group in files.items():
        export.baked_json(group, os.path.join(player, f))
    with open(os.path.join(player, 'motion_meta.json'), 'w') as f:
        json.dump(export.meta(cs), f, separators=(',', ':'))


if __name__ == '__main__':
    a = argparse.ArgumentParser()
    a.add_argument('--out', default=ROOT)
    a = a.parse_args()
    cs = clips()
    for c in cs:
        c.bake()
    write(cs, a.out)
