"""Solid forms as distance fields over arrays of points, in metres; negative = inside."""
import os
import sys
import numpy as np

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), '..', 'gloves'))
from sculpt import smin, smax, smooth, spline


def ellipsoid(x, y, z, at, r):
    a, b, c = (x - at[0]) / r[0], (y - at[1]) / r[1], (z - at[2]) / r[2]
    k0 = np.sqrt(a * a + b * b + c * c)
    k1 = np.sqrt((a / r[0]) ** 2 + (b / r[1]) ** 2 + (c / r[2]) ** 2)
    return k0 * (k0 - 1) / np.maximum(k1, 1e-6)


def box(x, y, z, at, half, round_=0.004):
    q = [np.abs(p - a) - h + round_ for p, a, h in zip((x, y, z), at, half)]
    out = np.sqrt(sum(np.maximum(v, 0) ** 2 for v in q))
    return out + np.minimum(np.maximum(np.maximum(q[0], q[1]), q[2]), 0) - round_


def capsule(x, y, z, a, b, r):
    a, b = np.asarray(a, float), np.asarray(b, float)
    d = b - a
    h = np.clip(((x - a[0]) * d[0] + (y - a[1]) * d[1] + (z - a[2]) * d[2]) / (d @ d), 0, 1)
    return np.sqrt((x - a[0] - h * d[0]) ** 2 + (y - a[1] - h * d[1]) ** 2 + (z - a[2] - h * d[2]) ** 2) - r


def line(u, v, pts):
    """Distance to an open line of points in a plane."""
    best = np.full(np.broadcast(u, v).shape, 1e3, np.float32)
    pts = np.asarray(pts, float)
    for a, b in zip(pts[:-1], pts[1:]):
        d = b - a
        h = np.clip(((u - a[0]) * d[0] + (v - a[1]) * d[1]) / max(d @ d, 1e-12), 0, 1)
        best = np.minimum(best, np.hypot(u - a[0] - h * d[0], v - a[1] - h * d[1]))
    return best


def outline(u, v, pts):
    """Signed distance to a closed outline in a plane."""
    pts = np.asarray(pts, float)
    closed = np.vstack([pts, pts[:1]])
    d = line(u, v, closed)
    inside = np.zeros(d.shape, bool)
    for a, b in zip(closed[:-1], closed[1:]):
        if a[1] != b[1]:
            cross = ((v >= a[1]) != (v >= b[1])) & (u < a[0] + (v - a[1]) * (b[0] - a[0]) / (b[1] - a[1]))
            inside ^= cross
    return np.where(inside, -d, d)


def table(rows):
    """Rows (key, values...) as a function of the key, straight between them."""
    rows = np.asarray(sorted(rows), float)
    return lambda k: [np.interp(k, rows[:, 0], rows[:, i]) for i in range(1, rows.shape[1])]


# The clothed player at rest, seen from his own axes (front +z, height y): half width, depth to the front and the back.
TRUNK = table([(0.90, .200, .118, .140), (0.96, .200, .126, .138), (1.00, .192, .130, .126), (1.04, .185, .134, .116),
               (1.12, .190, .144, .120),
               (1.20, .195, .144, .119), (1.28, .200, .147, .128), (1.36, .205, .147, .138), (1.40, .205, .139, .136),
               (1.44, .190, .126, .124), (1.48, .150, .105, .102), (1.52, .090, .080, .085)])


def trunk(x, y, z):
    w, f, b = TRUNK(y)
    d = np.where(z > 0, f, b)
    n = 2.6
    q = ((np.abs(x) / w) ** n + (np.abs(z) / d) ** n) ** (1 / n)
    return (q - 1) * np.minimum(w, d)
