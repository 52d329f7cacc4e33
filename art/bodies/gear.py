"""Small pieces laid on the sculpted body: eyes, brows, brim, belt, trims, letters, bat.

Each function gives (points, triangles, uv per corner, normals or None, weights).
"""
import numpy as np
import anatomy
import clothes
import paint
import weights
from scipy.ndimage import gaussian_filter, maximum_filter
from figure import smooth_normals
from sdf import *


def sheet(rows, cols, f, closed=False):
    """Grid surface: f(i, j) -> point; returns v, t, uv."""
    v = np.array([f(i, j) for i in range(rows) for j in range(cols)], float)
    t, uv = [], []
    for i in range(rows - 1):
        for j in range(cols if closed else cols - 1):
            a, b = i * cols + j, i * cols + (j + 1) % cols
            c, d = a + cols, b + cols
            q = lambda r, s: (s / max(1, cols - (0 if closed else 1)), r / (rows - 1))
            t += [(a, b, d), (a, d, c)]
            uv += [(q(i, j), q(i, j + 1), q(i + 1, j + 1)), (q(i, j), q(i + 1, j + 1), q(i + 1, j))]
    return v, np.array(t), np.array(uv, float)


def outwards(f, start, way, level, far=0.3):
    """First crossing of f = level from outside, for arrays of rays."""
    start, way = np.atleast_2d(start), np.atleast_2d(way)
    t = np.full(len(start), far)
    for _ in range(120):
        d = f((start + way * t[:, None]).astype(F)) - level
        t = t - np.clip(d, -0.004, 0.02) * 0.8
    return start + way * t[:, None]


def flip(v, t, uv, n, *rest):
    """Mirror image; rest may hold the tangents."""
    k = np.array((-1, 1, 1))
    return (v * k, t[:, ::-1], uv[:, ::-1], None if n is None else n * k, *(x[:, ::-1] * (-1, 1, 1, -1) for x in rest))


def both(v, t, uv, n):
    a = flip(v, t, uv, n)
    return np.vstack((v, a[0])), np.vstack((t, a[1] + len(v))), np.vstack((uv, a[2])), np.vstack((n, a[3]))


def oriented(v, t, uv, n):
    """Turn triangles so that they face along n."""
    g = np.cross(v[t[:, 1]] - v[t[:, 0]], v[t[:, 2]] - v[t[:, 0]])
    if (g * n[t].mean(1)).sum() < 0:
        t, uv = t[:, ::-1], uv[:, ::-1]
    return v, t, uv, n


def join(*parts):
    """Several (points, triangles, uv, normals or None, weights) as one."""
    names = sorted({k for p in parts for k in p[4]})
    start = np.cumsum([0] + [len(p[0]) for p in parts])
    return (np.vstack([p[0] for p in parts]), np.vstack([p[1] + o for p, o in zip(parts, start)]), np.vstack([p[2] for p in parts]),
            None if parts[0][3] is None else np.vstack([p[3] if p[3].ndim == 3 else p[3][p[1]] for p in parts]),
            {k: np.concatenate([p[4].get(k, np.zeros(len(p[0]))) for p in parts]) for k in names})


def rigid(bone, v, t, uv, n=None):
    return v, t, uv, n, weights.rigid(bone)(v)


def hugging(f, v, t, uv):
    """A sheet laid on the field f, facing away from it."""
    return oriented(v, t, uv, gradient(f, v.astype(F), 0.0012))


# ---------------------------------------------------------------- head
def eyes():
    """The picture holds the right eye left, the left one right."""
    rows, cols = 7, 20
    back = np.arccos((0.0842 - anatomy.EYE[2]) / anatomy.EYE_R)

    def f(i, j):
        a, b = back * (i / (rows - 1)) ** 0.9, 2 * np.pi * j / cols
        return anatomy.EYE + anatomy.EYE_R * np.array((np.sin(a) * np.cos(b), np.sin(a) * np.sin(b), np.cos(a)))
    v, t, _ = sheet(rows, cols, f, True)
    t = t[[len(set(map(tuple, v[x].round(7)))) == 3 for x in t]]
    n = (v - anatomy.EYE) / anatomy.EYE_R
    uv = 0.5 + (v - anatomy.EYE)[:, :2] / (2 * anatomy.EYE_R)
    v, t, uv, n = oriented(v, t, uv[t], n)
    uv = uv * (0.5, 1)
    return rigid("Head", np.vstack((v, v - (2 * anatomy.EYE[0], 0, 0))), np.vstack((t, t + len(v))), np.vstack((uv + (0.5, 0), uv)), np.vstack((n, n)))


def brows():
    line = curve([(a, b, 0) for a, b in paint.BROW], 12)
    p = np.array([(x, y + h, 0.0) for h in (-0.0064, 0, 0.0064) for x, y, _ in line])
    v = outwards(anatomy.head, p, np.tile((0, 0, 1.0), (len(p), 1)), 0.0008, 0.14)
    _, t, uv = sheet(3, 12, lambda i, j: (0, 0, 0))
    return rigid("Head", *both(*hugging(anatomy.head, v, t, uv)))


def lashes():
    u = np.linspace(-0.86, 1.0, 12)
    hi, _ = anatomy.lid_lines(u)
    e = np.stack((u * anatomy.EYE_W, hi - 0.0002, 0 * u), 1)
    e[:, 2] = np.sqrt(np.maximum((anatomy.EYE_R + 0.0012) ** 2 - e[:, 0] ** 2 - e[:, 1] ** 2, 1e-6))
    tip = e + np.stack((0.0018 * u, 0.0008 + 0 * u, 0.0042 + 0 * u), 1)
    v = np.vstack((e, tip)) + anatomy.EYE
    _, t, uv = sheet(2, 12, lambda i, j: (0, 0, 0))
    return rigid("Head", *both(*oriented(v, t, uv, np.tile((0, 0.7, 0.7), (len(v), 1)))))


HAIR_COLS = np.radians([0, 14, 27, 38, 47, 55, 61, 66, 70, 73.5, 77, 80, 83, 86, 90, 95, 100, 104, 108, 113, 119, 126, 134, 143, 152, 161, 171])


def hair():
    """Rows from the hairline, where they come out of the skin, to the crown."""
    a = np.r_[HAIR_COLS, np.pi, -HAIR_COLS[:0:-1]]
    way = np.stack((np.sin(a), 0 * a, np.cos(a)), 1)
    mid, edge = np.array((0, 1.745, -0.008)), way * 0.08 + (0, 1.72, 0)
    for _ in range(12):                                   # where the hairline crosses each column
        edge[:, 1] = 0.5 * edge[:, 1] + 0.5 * clothes.HAIRLINE(edge[:, 2])
        edge = outwards(clothes.skull, np.column_stack((0 * a, edge[:, 1], 0 * a - 0.008)), way, -0.0010, 0.13)
    d = edge - mid
    low = np.arctan2(d[:, 1], np.hypot(d[:, 0], d[:, 2]))
    rows = [edge]
    for s in (0.05, 0.12, 0.21, 0.32, 0.47, 0.72, 0.97):
        up = low + (np.pi / 2 - low) * s
        to = way * np.cos(up)[:, None] + np.outer(np.sin(up), (0, 1, 0))
        rows.append(outwards(clothes.hair, np.tile(mid, (len(a), 1)), to, 0, 0.15))
    v = np.vstack(rows)
    _, t, uv = sheet(len(rows), len(a), lambda i, j: (0, 0, 0), True)
    v, t, uv, n = hugging(clothes.hair, v, t, uv)
    return rigid("Head", v, t, uv, n)


def long_hair():
    """Gathered at the nape and tied below the cap's edge, short enough to clear the shoulders; over the ears on its way there."""
    rows, cols = 19, 24
    way = curve([(0, 1.6880, -0.0830), (0, 1.6960, -0.1150), (0, 1.6800, -0.1370), (0, 1.6350, -0.1480), (0, 1.5850, -0.1470), (0, 1.5350, -0.1380)], rows)
    along = np.gradient(way, axis=0)
    along /= np.linalg.norm(along, axis=1, keepdims=True)
    share = np.linspace(0, 1, rows)
    wide, thick = (Profile((0, 0.08, 0.16, 0.25, 0.48, 0.74, 0.93, 1), r)(share) for r in
                   ((0.0440, 0.0240, 0.0115, 0.0185, 0.0270, 0.0230, 0.0120, 0.0010), (0.0260, 0.0180, 0.0105, 0.0150, 0.0190, 0.0150, 0.0080, 0.0010)))

    def tail(i, j):
        a = 2 * np.pi * j / cols
        r = 1 + 0.10 * np.sin(6 * a + 4 * share[i]) * sstep(0.1, 0.3, share[i])
        return way[i] + r * (wide[i] * np.sin(a) * np.array((1, 0, 0)) + thick[i] * np.cos(a) * np.cross((1, 0, 0), along[i]))
    v, t, uv = sheet(rows, cols, tail, True)
    v, t, uv, _ = oriented(v, t, uv, v - np.repeat(way, cols, 0))
    tied = rigid("Head", v, t, uv, smooth_normals(v, t))
    rows, cols = 12, 16                                    # swept back over the ear
    u, down = np.linspace(0, 1, cols), np.linspace(0, 1, rows)[:, None]
    z = (0.026 - 0.034 * down ** 2.5) * (1 - u) - 0.080 * u
    top = 1.754 + 0.16 * z
    y = top + (1.652 + 0.016 * u ** 2 - top) * down
    _, t, uv = sheet(rows, cols, lambda i, j: (0, 0, 0))
    v = outwards(anatomy.head, np.stack((0 * y, y, z), -1).reshape(-1, 3), np.tile((1.0, 0, 0), (len(u) * rows, 1)), 0, 0.11)
    skin = np.maximum(v[:, 0], 0.020).reshape(rows, cols)   # behind the nape is none
    out = gaussian_filter(maximum_filter(skin, 3), 1.2) + 0.0045
    out[-1], out[:, 0], out[:, -1] = skin[-1] - 0.0015, skin[:, 0] - 0.0015, skin[:, -1] - 0.0015
    v[:, 0] = out.ravel()
    v, t, uv, _ = oriented(v, t, uv, np.tile((1.0, 0, 0), (len(v), 1)))
    return join(tied, rigid("Head", *both(v, t, uv, smooth_normals(v, t))))


def brim(up):
    """Upper or lower side of the cap's brim."""
    cols, rows = 25, 6

    def f(i, j):
        u, s = 2 * j / (cols - 1) - 1, i / (rows - 1)
        a = np.radians(64) * u
        root = np.array((0.0815 * np.sin(a), 0, -0.005 + 0.1030 * np.cos(a)))
        b = np.pi / 2 * u
        edge = np.array((0.0835 * np.sin(b), 0, 0.042 + 0.132 * np.abs(np.cos(b)) ** 0.72))
        p = root + (edge - root) * s
        free = 1.7665 - 4.4 * p[0] ** 2 - 0.15 * (p[2] - 0.098)          # bent round the line of sight, sides down
        sewn = clothes.cap_edge(root[None])[0] + 0.0020                   # along the lower edge of the cap
        p[1] = sewn + (free - sewn) * min(1, s * 1.6) + (0.0012 if up else -0.0012) * (s < 1 and abs(u) < 1)
        return p
    v, t, uv = sheet(rows, cols, f)
    n = np.stack((8.8 * v[:, 0], np.ones(len(v)), 0 * v[:, 0] + 0.15), 1) * (1 if up else -1)
    v, t, uv, _ = oriented(v, t, uv, n)
    return rigid("Head", v, t, uv)


def button():
    def f(i, j):
        a, b = i / 3 * 1.5, j * 0.628
        return 0.0075 * np.sin(a) * np.cos(b), 1.8580 + 0.0042 * np.cos(a), -0.005 + 0.0075 * np.sin(a) * np.sin(b)
    v, t, uv = sheet(4, 10, f, True)
    n = v - (0, 1.8505, -0.005)
    v, t, uv, n = oriented(v, t, uv * 0 + 0.02, n / np.linalg.norm(n, axis=1, keepdims=True))
    return rigid("Head", v, t, uv, n)


# ---------------------------------------------------------------- trunk
def ring(f, ys, offs, cols, a0=0.0, a1=2 * np.pi, closed=True):
    """Band round the trunk that hugs the field f; one row per (y, offset)."""
    a = a0 + (a1 - a0) * np.arange(cols) / (cols if closed else cols - 1)
    way = np.stack((np.sin(a), 0 * a, np.cos(a)), 1)
    v = np.vstack([outwards(f, np.tile((0, y, 0.0), (cols, 1)), way, o) for y, o in zip(ys, offs)])
    _, t, uv = sheet(len(ys), cols, lambda i, j: (0, 0, 0), closed)
    v, t, uv, _ = oriented(v, t, uv, np.tile(way, (len(ys), 1)))
    return rigid("Pelvis", v, t, uv)


def belt(uniform):
    return ring(uniform.HIPS, (1.0195, 1.0215, 1.0400, 1.0585, 1.0605), (0.000, 0.0048, 0.0054, 0.0048, 0.000), 44)


def buckle(uniform):
    return ring(uniform.HIPS, (1.0210, 1.0225, 1.0400, 1.0575, 1.0590), (0.003, 0.0085, 0.0092, 0.0085, 0.003), 6, -0.155, 0.155, False)


def belt_loops(uniform):
    ys, offs = (1.0130, 1.0170, 1.0400, 1.0630, 1.0665), (-0.001, 0.0070, 0.0078, 0.0070, -0.002)
    return join(*[ring(uniform.HIPS, ys, offs, 3, a - 0.035, a + 0.035, False) for a in (-2.85, -1.95, -1.25, -0.55, 0.55, 1.25, 1.95, 2.85)])


def tucked_shirt(b, uniform):
    """The jersey's lower end with a rounded top, just under the jersey itself. It is all that a player sees
    of his own trunk when he looks down, and closes the trousers."""
    cols = 36
    a = np.arange(cols) / cols * 2 * np.pi
    way = np.stack((np.sin(a), 0 * a, np.cos(a)), 1)
    rows = [outwards(uniform.HIPS, np.tile((0, 1.040, 0.0), (cols, 1)), way, 0.0005)]
    rim = outwards(uniform.TRUNK, np.tile((0, 1.092, 0.0), (cols, 1)), way, -0.0095)
    for y, r in ((1.064, 0.890), (1.078, 0.945), (1.094, 0.975), (1.112, 0.960), (1.128, 0.890), (1.143, 0.730), (1.154, 0.500), (1.160, 0.250), (1.162, 0.004)):
        rows.append(rim * (r, 0, r) + (0, y, 0))
    v = np.vstack(rows)
    _, t, uv = sheet(len(rows), cols, lambda i, j: (0, 0, 0), True)
    v, t, uv, _ = oriented(v, t, uv, v - (0, 1.05, 0))
    return v, t, uv, None, weights.jersey(v, b, uniform.TRUNK, uniform.SLEEVE)


def sleeve_trim(b, uniform):
    """Dark band round both sleeve hems."""
    arm, a = b["UpperArm.R"], np.arange(30) / 30 * 2 * np.pi
    way = np.stack((np.cos(a), 0 * a, np.sin(a)), 1)
    parts = []
    for s in (-1, 1):
        rows = []
        for y, o in ((0.1500, -0.0008), (0.1505, 0.0026), (0.1600, 0.0028), (0.1700, 0.0026), (0.1706, -0.0040)):
            w = np.tile((0, y, 0.006), (30, 1)) + way * 0.12
            for _ in range(60):
                d = uniform.SLEEVE(w.astype(F)) - uniform.side[s][0](np.arctan2(w[:, 2], w[:, 0]) * 0.070, w[:, 1])
                w = w - way * np.clip(d - o, -0.003, 0.02)[:, None] * 0.8
            rows.append(w)
        v, n = np.vstack(rows) @ arm["R"] + arm["o"], np.tile(way, (5, 1)) @ arm["R"]
        _, t, uv = sheet(5, 30, lambda i, j: (0, 0, 0), True)
        if s > 0:
            v, t, uv, n = flip(v, t, uv, n)
        v, t, uv, _ = oriented(v, t, uv, n)
        parts.append((v, t, uv, None, weights.jersey(v, b, uniform.TRUNK, uniform.SLEEVE)))
    return join(*parts)


def collar(b):
    """Crew neck of the dark undershirt: rows that run down the neck under the jersey."""
    def neck(p):
        q = np.stack((anatomy.soft_abs(p[:, 0]), p[:, 1], p[:, 2]), 1).astype(F)
        return anatomy.neck(p, q)
    cols = 40
    a = np.arange(cols) / cols * 2 * np.pi
    way = np.stack((np.sin(a), 0 * a, np.cos(a)), 1)
    top = 1.530 - 0.016 * np.cos(a)
    start = np.stack((0 * a, top, 0 * a - 0.012), 1)
    edge = outwards(neck, start, way, 0.0030, 0.12)
    rows = [edge - way * 0.0035 - (0, 0.004, 0), edge - way * 0.0008 + (0, 0.0006, 0), edge]
    for step in (0.004, 0.009, 0.010, 0.012, 0.014, 0.016):
        p = rows[-1]
        g = gradient(neck, p.astype(F), 1e-3)
        down = g * g[:, 1:2] - (0, 1, 0)
        p = p + down / np.linalg.norm(down, axis=1, keepdims=True) * step
        for _ in range(3):
            p = p - gradient(neck, p.astype(F), 1e-3) * (neck(p.astype(F)) - 0.0038)[:, None]
        rows.append(p)
    v = np.vstack(rows)
    _, t, uv = sheet(len(rows), cols, lambda i, j: (0, 0, 0), True)
    v, t, uv, _ = oriented(v, t, uv, np.tile(way, (len(rows), 1)))
    return v, t, uv, None, weights.head(v, b)


LETTERS = (-0.165, 0.165, 1.265, 1.430)      # x and y of the chest that the picture of the letters covers


def letters(cloth, w):
    """The jersey's own triangles under the club name, so far off the cloth that they stay clear of it where both are drawn with fewer."""
    v, t, _, n = cloth[:4]
    x0, x1, y0, y1 = LETTERS
    uv = np.stack(((v[:, 0] - x0) / (x1 - x0), (v[:, 1] - y0) / (y1 - y0)), 1)
    on = ((uv > 0) & (uv < 1)).all(1) & (v[:, 2] > 0.05)
    t = t[on[t].all(1)]
    used = np.unique(t)
    new = np.zeros(len(v), int)
    new[used] = np.arange(len(used))
    return v[used] + n[used] * 0.0028, new[t], uv[t], n[used], {k: s[used] for k, s in w.items()}


def bat(knob=(-0.6707, 0.9991, 0.1787), tip=(-0.0543, 1.2528, 0.6369)):
    """Thin bat lying in the resting right hand."""
    knob, tip = np.array(knob), np.array(tip)
    y = (tip - knob) / np.linalg.norm(tip - knob)
    x = np.cross(y, (0, 1, 0)); x /= np.linalg.norm(x)
    z = np.cross(x, y)
    rows = ((0, 0.001), (0, 0.022), (0.018, 0.024), (0.026, 0.013), (0.28, 0.013), (0.50, 0.022), (0.65, 0.030), (0.96, 0.031), (0.995, 0.022), (1, 0.001))
    L = np.linalg.norm(tip - knob)

    def f(i, j):
        a, (s, r) = j / 14 * 2 * np.pi, rows[i]
        return knob + y * s * L + (x * np.cos(a) + z * np.sin(a)) * r
    v, t, uv = sheet(len(rows), 14, f, True)
    v, t, uv, _ = oriented(v, t, uv, v - knob - np.outer((v - knob) @ y, y))
    return rigid("Hand.R", v, t, uv)
