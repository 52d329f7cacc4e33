"""Cages: meshes laid as rings and loops, so that joints bend cleanly.

A cage follows the sculpted form only roughly; `fit` subdivides it and lays it
on the distance field. Points are in model space.
"""
import numpy as np
from sdf import *


class Cage:
    def __init__(self):
        self.v, self.f, self.tag = [], [], []

    def ring(self, pts):
        self.v += [np.asarray(p, float) for p in pts]
        return list(range(len(self.v) - len(pts), len(self.v)))

    def face(self, *ids, tag=0):
        ids = [i for k, i in enumerate(ids) if i != ids[k - 1]]
        if len(ids) > 2:
            self.f.append(tuple(ids))
            self.tag.append(tag)

    def bridge(self, a, b, closed=True, tag=0):
        for i in range(len(a) if closed else len(a) - 1):
            j = (i + 1) % len(a)
            self.face(a[i], a[j], b[j], b[i], tag=tag)

    def arrays(self):
        return np.array(self.v), self.f, self.tag


def subdivide(V, F, T):
    """One Catmull-Clark step; open borders keep their line."""
    n, nf = len(V), len(F)
    fp = np.array([V[list(f)].mean(0) for f in F])
    edges = {}
    for k, f in enumerate(F):
        for i, a in enumerate(f):
            b = f[(i + 1) % len(f)]
            edges.setdefault((min(a, b), max(a, b)), []).append(k)
    ids = {e: n + nf + i for i, e in enumerate(edges)}
    ep = np.zeros((len(edges), V.shape[1]))
    vf, ve, vb = ([[] for _ in range(n)] for _ in range(3))
    for k, f in enumerate(F):
        for a in f:
            vf[a].append(k)
    for i, (e, fs) in enumerate(edges.items()):
        mid = (V[e[0]] + V[e[1]]) / 2
        ep[i] = mid if len(fs) != 2 else (mid + (fp[fs[0]] + fp[fs[1]]) / 2) / 2
        for a, b in (e, e[::-1]):
            ve[a].append(mid)
            if len(fs) != 2:
                vb[a].append(b)
    W = V.copy()
    for a in range(n):
        if len(vb[a]) == 2:
            W[a] = 0.75 * V[a] + 0.125 * (V[vb[a][0]] + V[vb[a][1]])
        elif ve[a] and not vb[a]:
            m = len(ve[a])
            W[a] = (np.mean(fp[vf[a]], 0) + 2 * np.mean(ve[a], 0) + (m - 3) * V[a]) / m
    G, S = [], []
    for k, f in enumerate(F):
        for i, a in enumerate(f):
            b, c = f[(i + 1) % len(f)], f[i - 1]
            G.append((a, ids[min(a, b), max(a, b)], n + k, ids[min(a, c), max(a, c)]))
            S.append(T[k])
    return np.vstack([W, fp, ep]), G, S


def triangles(V, F):
    """Quads cut along the shorter diagonal, alike on mirrored faces; also the face of each triangle."""
    out, src = [], []
    for k, f in enumerate(F):
        if len(f) == 4:
            a, b, c, d = f
            one, two = (round(float(np.linalg.norm(V[i] - V[j])), 6) for i, j in ((a, c), (b, d)))
            if one == two:
                one += 1e-6 * (max(V[b, 1], V[d, 1]) > max(V[a, 1], V[c, 1]))
            out += [(a, b, c), (a, c, d)] if one <= two else [(a, b, d), (b, c, d)]
            src += [k, k]
        else:
            out += [(f[0], f[i], f[i + 1]) for i in range(1, len(f) - 1)]
            src += [k] * (len(f) - 2)
    return np.array(out), np.array(src)


def borders(F):
    """Open loops of the mesh, as lists of points."""
    half = {(f[i - 1], f[i]) for f in F for i in range(len(f))}
    after = {a: b for a, b in half if (b, a) not in half}
    loops = []
    while after:
        a, loop = next(iter(after)), []
        while a in after:
            loop.append(a)
            a = after.pop(a)
        loops.append(loop)
    return loops


def lay(v, f, rounds=6, reach=0.010):
    """Moves points along the field's gradient onto its surface."""
    for _ in range(rounds):
        d = f(v.astype(np.float32))
        v = v - np.clip(d, -reach, reach)[:, None] * gradient(f, v.astype(np.float32), 8e-4)
    return v


def even(v, F, f, fixed, rounds=4, share=0.4):
    """Spreads points along the surface, so that no quad is squeezed."""
    near = [set() for _ in v]
    for g in F:
        for i, a in enumerate(g):
            near[a].add(g[i - 1]); near[g[i - 1]].add(a)
    near = [list(n) for n in near]
    for _ in range(rounds):
        m = np.array([v[n].mean(0) if n else v[i] for i, n in enumerate(near)]) - v
        g = gradient(f, v.astype(np.float32), 8e-4)
        m -= g * (m * g).sum(1, keepdims=True)
        m[fixed] = 0
        v = lay(v + share * m, f, 2)
    return v



