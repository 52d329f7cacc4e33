"""Draws clips as strips of still figures, so that a pose or a timing fault can be seen.
   python3 look.py Walk Throw [--out DIR] [--body FILE.glb ...] [--frames 10] [--times 0,.2,.4] [--views side,front]
The figures wear a player file (assets/player/fielder.glb); several files are worn together."""
import argparse, ctypes, os, subprocess, sys
import numpy as np
from PIL import Image, ImageDraw
from rig import SK, rot

HERE = os.path.dirname(os.path.abspath(__file__))
sys.path.append(os.path.join(HERE, '..', 'bodies'))
from glb import Glb

A = np.array
COLOURS = {
    'Uniform_Pants': (.86, .85, .80), 'Uniform_ShirtLower': (.86, .85, .80), 'Skin': (.80, .56, .42),
    'Uniform_cloth': (.30, .45, .72), 'Uniform': (.86, .85, .80), 'Undershirt': (.13, .17, .33),
    'Belt': (.08, .08, .1), 'Cap': (.13, .17, .33), 'Cleat': (.1, .1, .1), 'Hair': (.1, .08, .07),
    'Eye': (.1, .1, .1), 'Brow': (.1, .08, .07), 'Lash': (.1, .08, .07), 'Jersey': (.9, .9, .9)}


def rasterizer():
    out = os.path.join(HERE, 'out')
    lib = os.path.join(out, 'raster.so')
    src = os.path.join(HERE, 'raster.c')
    if not os.path.exists(lib) or os.path.getmtime(lib) < os.path.getmtime(src):
        os.makedirs(out, exist_ok=True)
        subprocess.run(['cc', '-O2', '-ffast-math', '-shared', '-fPIC', src, '-o', lib, '-lm'], check=True)
    return ctypes.CDLL(lib)


def load(path, hide=()):
    """Skinned triangles of a player file: points, normals, faces, colours a face, bone indices, weights."""
    g = Glb(path)
    V, N, F, C, J, W, base = [], [], [], [], [], [], 0
    for name, i in g.shown():
        if name in hide:
            continue
        bones = A([SK.id[n] for n in g.joints(i)])
        for material, a in g.surfaces(i):
            c = next((x for k, x in COLOURS.items() if name.startswith(k) or material.startswith(k)), None)
            if c is None:
                m = next(m for m in g.doc['materials'] if m['name'] == material)
                c = m.get('pbrMetallicRoughness', {}).get('baseColorFactor', (.45, .26, .12))[:3]
            v, f, w = a['POSITION'], a['triangles'], a['WEIGHTS_0']
            V.append(v), N.append(a['NORMAL']), F.append(f+base), C.append(np.repeat([c], len(f), 0)), J.append(
                bones[a['JOINTS_0'].astype(int)]), W.append(w/w.sum(1, keepdims=True))
            base += len(v)
    return [np.concatenate(x) for x in (V, N, F, C, J, W)] if V else None


def skin(body, f):
    """Points and normals of the body in the pose f."""
    V, N, _, _, J, W = body
    M = A([f.R[n] @ SK.R[i].T for i, n in enumerate(SK.names)])
    O = A([f.O[n] for n in SK.names])
    # the game draws the neck shorter than it is built
    O[SK.id['Head']] += f.R['Neck'] @ A([0, -.042, -.013])
    T = O - np.einsum('nij,nj->ni', M, SK.O)
    B = np.einsum('nk,nkij->nij', W, M[J])
    return np.einsum('nij,nj->ni', B, V) + np.einsum('nk,nki->ni', W, T[J]), np.einsum('nij,nj->ni', B, N)


def bat(f):
    """The bat of a swing as a simple tapered stick."""
    k, a = f.bat
    x = np.cross(a, (.3, .9, .2))
    x /= np.linalg.norm(x)
    y = np.cross(a, x)
    t = np.linspace(0, 2*np.pi, 10, endpoint=False)
    ring = np.outer(np.cos(t), x) + np.outer(np.sin(t), y)
    V = np.concatenate(
        [k + a*.809*s + ring*r for s, r in ((0, .025), (.03, .014), (.3, .014), (.65, .032), (.98, .032), (1, .005))])
    F = []
    for r in range(0, 50, 10):
        for i in range(10):
            k = (i+1) % 10
            F += [(r+i, r+k, r+10+i), (r+k, r+10+k, r+10+i)]
    return V, np.concatenate([ring]*6), A(F)


def strip(lib, c, body, idx, views, px, top=2.2, bottom=-.12, step=None):
    """One picture: a row a view, a figure an instant. The ground line carries a mark under every origin."""
    n = len(idx)
    step = step or c.info.get('step', 1.25)
    s = px/(n*step)
    h = int((top-bottom)*s)
    rows = []
    for view in views:
        img = np.full((2*h, 2*px, 3), (.66, .74, .82), 'f4')
        gy = int(2*s*top)
        img[gy:] = (.47, .45, .40)
        depth = np.full((2*h, 2*px), -1e9, 'f4')
        for i in range(n):
            x = int(2*s*step*(i+.5))
            img[gy:gy+10, x-1:x+2] = .95
        R = rot(
            (0, 1, 0),
            {
                'front': 0, 'side': 90, 'back': 180, 'right': -90, 'half': 45
            }[view] if not view.lstrip('-').isdigit() else float(view))
        for i, k in enumerate(idx):
            f = c.frames[k]
            sets = [(*skin(body, f), body[2], body[3])]
            if c.info.get('bat'):
                v, m, t = bat(f)
                sets.append((v, m, t, np.repeat([(.75, .55, .3)], len(t), 0)))
            for v, m, t, col in sets:
                v = (v - A([0, 0, .75*f.O['Pelvis'][2] if c.info.get('walks') else 0])) @ R.T
                v = np.stack([2*s*(v[:, 0]+step*(i+.5)), 2*s*(top-v[:, 1]), 2*s*v[:, 2]], 1).astype('f4')
                m = (m @ R.T).astype('f4')
                t, col = np.ascontiguousarray(t, 'i4'), np.ascontiguousarray(col, 'f4')
                P = lambda a: a.ctypes.data_as(ctypes.c_void_p)
                lib.draw(P(v), P(m), P(t), P(col), len(t), P(img), P(depth), 2*px, 2*h)
        im = Image.fromarray((np.clip(img, 0, 1)**.9*255).astype('u1')).resize((px, h), Image.LANCZOS)
        d = ImageDraw.Draw(im)
        for i, k in enumerate(idx):
            d.text((s*step*i+4, 2), f'{c.name} {c.times[k]:.2f}', fill=(20, 20, 40))
        rows.append(A(im))
    return np.concatenate(rows)


def instants(c, n, times=None):
    times = times or c.info.get('shots')
    m = len(c.frames)-1
    if times:
        return [min(m, round(t*c.fps)) for t in times]
    return np.unique(np.round(np.linspace(0, m*(1-1/n) if c.loop else m, n)).astype(int))


if __name__ == '__main__':
    import make
    a = argparse.ArgumentParser()
    a.add_argument('clips', nargs='*')
    a.add_argument('--out', default=os.path.join(HERE, 'out'))
    a.add_argument('--body', nargs='+', default=[os.path.join(HERE, '..', '..', 'assets', 'player', 'fielder.glb')])
    a.add_argument('--frames', type=int, default=10)
    a.add_argument('--times', type=lambda s: [float(x) for x in s.split(',')])
    a.add_argument('--views', default='side,front')
    a.add_argument('--px', type=int, default=1900)
    a.add_argument('--step', type=float)
    a = a.parse_args()
    lib, worn = rasterizer(), {}
    for c in make.bake(make.clips(a.clips)):
        hide = ('Glove_Left', 'FungoBat') if c.info.get('bat') else ('Hand_Left', 'FungoBat')
        if hide not in worn:
            parts = [p for p in (load(f, hide) for f in a.body) if p]
            base = np.cumsum([0]+[len(p[0]) for p in parts])
            for p, b in zip(parts, base):
                p[2] = p[2] + b
            worn[hide] = [np.concatenate(x) for x in zip(*parts)]
        os.makedirs(a.out, exist_ok=True)
        f = os.path.join(a.out, ('fp_' if 'fp' in c.info else '') + c.name + '.png')
        Image.fromarray(
            strip(lib, c, worn[hide], instants(c, a.frames, a.times), a.views.split(','), a.px, step=a.step)).save(f)
        print(f)
