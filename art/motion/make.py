"""Bakes every clip and writes the files that the game and the bodies read.
   python3 make.py [--out DIR]      DIR stands for the repository's root"""
import argparse, json, os
import export, gaits, plays

ROOT = os.path.join(os.path.dirname(os.path.abspath(__file__)), '..', '..')
a = argparse.ArgumentParser()
a.add_argument('--out', default=ROOT)
a = a.parse_args()

clips = [c for m in (gaits, plays) for f in m.ALL for c in f()]
for c in clips:
    c.bake()
player, art = os.path.join(a.out, 'assets', 'player'), os.path.join(a.out, 'art', 'motion')
os.makedirs(os.path.join(player, 'motions'), exist_ok=True)
os.makedirs(art, exist_ok=True)
files = {}
for c in clips:
    files.setdefault(c.info.get('file'), []).append(c)
export.glb(files.pop(None), os.path.join(art, 'clips.glb'))
for f, cs in files.items():
    export.baked_json(cs, os.path.join(player, f))
meta = {}
for c in clips:
    if c.info.get('speed') and c.name != 'Sprint':
        meta[c.name] = dict(speed=c.info['speed'])
    if 'release' in c.info and 'file' not in c.info:
        meta[c.name] = dict(release=c.info['release'], throw_dir=[0, -1], root=[[0, 0]]*len(c.frames))
    if 'root' in c.info:
        meta[c.name] = dict(c.info['meta'], root=[[round(-float(x), 4), round(-float(z), 4)] for x, z in (c.info['root'](t) for t in c.times)])
json.dump(meta, open(os.path.join(player, 'motion_meta.json'), 'w'), separators=(',', ':'))
