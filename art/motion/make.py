"""Bakes every clip and writes the files that the game and the bodies read.
   python3 make.py [--out DIR]      DIR stands for the repository's root"""
import argparse, json, os
from multiprocessing import get_context
import arms, bats, catcher, catches, dives, export, gaits, slides, throws

ROOT = os.path.join(os.path.dirname(os.path.abspath(__file__)), '..', '..')


def clips(names=()):
    """All clips in their order, or those named (the arms' own as fp_<name>); not yet baked."""
    found = [c for m in (gaits, catches, dives, throws, bats, slides, catcher, arms) for f in m.ALL for c in f()]
    return [c for c in found if not names or ('fp_' if 'fp' in c.info else '') + c.name in names]


def _bake(i):
    c = _cast[i].bake()
    return c.times, c.frames


def bake(cs):
    """Bake on a few processors; each clip is a matter of its own."""
    global _cast
    _cast = cs
    with get_context('fork').Pool(4) as pool:
        for c, (times, frames) in zip(cs, pool.map(_bake, range(len(cs)), 1)):
            c.times, c.frames = times, frames
    return cs


def write(cs, root):
    player, art = os.path.join(root, 'assets', 'player'), os.path.join(root, 'art', 'motion')
    os.makedirs(os.path.join(player, 'motions'), exist_ok=True)
    os.makedirs(art, exist_ok=True)
    files = {}
    for c in cs:
        files.setdefault('fp' if 'fp' in c.info else c.info.get('file'), []).append(c)
    export.glb(files.pop(None), os.path.join(art, 'clips.glb'))
    export.glb(files.pop('fp'), os.path.join(art, 'fp_clips.glb'))
    for f, group in files.items():
        export.baked_json(group, os.path.join(player, f))
    with open(os.path.join(player, 'motion_meta.json'), 'w') as f:
        json.dump(export.meta(cs), f, separators=(',', ':'))


if __name__ == '__main__':
    a = argparse.ArgumentParser()
    a.add_argument('--out', default=ROOT)
    a = a.parse_args()
    write(bake(clips()), a.out)
