"""Low cleats: form, mesh and colours. The left shoe; x is measured outwards from its middle.

The game ties its own laces over the vamp: five crossings from z 0.08 to 0.14, 36 mm
wide, so the vamp is flat there and nothing stands higher beside it.
"""
from cage import *
from paint import cloth, mix, noise, stitches

MIDDLE = 0.202
Z = (-0.064, -0.060, -0.048, -0.030, 0.000, 0.050, 0.100, 0.145, 0.180, 0.205, 0.224, 0.236, 0.241)
WIDE = Profile(Z, (0.004, 0.0150, 0.0255, 0.0318, 0.0335, 0.0340, 0.0405, 0.0465, 0.0455, 0.0400, 0.0290, 0.0150, 0.004))
TOP = Profile((-0.064, -0.050, -0.030, 0.020, 0.050, 0.080, 0.110, 0.145, 0.180, 0.205, 0.225, 0.241),
              (0.085, 0.104, 0.108, 0.106, 0.0985, 0.0880, 0.0780, 0.0655, 0.0560, 0.0500, 0.0430, 0.0290))
BEND = Profile((-0.064, 0.04, 0.13, 0.241), (0.000, 0.000, 0.003, -0.007))      # the toe points a little inwards
SOLE = 0.0225


def place(p):
    x = np.abs(p[:, 0]) - F(MIDDLE)
    return x - BEND(p[:, 2]), p[:, 1], p[:, 2]


def field(p):
    x, y, z = place(p)
    w, t, ax = WIDE(z), TOP(z), np.abs(x)
    rise = np.clip((y - SOLE) / np.maximum(t - SOLE, 0.01), 0, 1.5)
    wall = ax - w * (1 - F(0.30) * rise ** F(2.4)) + F(0.0030)
    roof = y - t + F(6.0) * np.clip(ax - F(0.019), 0, 1) ** 2 / (w + F(0.01))
    up = smax(wall, roof * F(0.9), 0.014)
    # eyestay, tongue between its halves, seams of toe cap and heel
    lace = sstep(0.060, 0.070, z) * sstep(0.160, 0.150, z) * (y > 0.04)
    up = up - F(0.0011) * lace * sstep(0.0030, 0.0020, np.abs(ax - F(0.0195)) - F(0.0060))
    up = up + F(0.0010) * np.exp(-((z - F(0.176) + F(9) * x * x) / F(0.0014)) ** 2) * (y > SOLE)
    up = up + F(0.0010) * np.exp(-((z + F(0.012) + F(0.25) * (y - F(0.06))) / F(0.0014)) ** 2) * (y > SOLE)
    collar = np.hypot(x / F(0.0265), (z - F(0.004)) / F(0.0400)) - 1
    up = smax(up, -np.maximum(collar * F(0.028), F(0.094) - y), 0.004)
    up = up - F(0.0022) * np.exp(-(collar / F(0.16)) ** 2) * sstep(0.080, 0.094, y)                # padded rim
    sole = smax(ax - w - F(0.0022) + F(0.0012) * np.exp(-((y - F(0.0095)) / F(0.0016)) ** 2), y - SOLE - F(0.003) * sstep(0.02, -0.04, z), 0.003)
    d = np.minimum(up, sole)
    ends = np.maximum(F(-0.0635) - z, z - F(0.2405))
    return smax(smax(d, ends, 0.004), -y, 0.0005)


COLS = 22


def mesh():
    """Rings from the sole up the walls, over the vamp, to the collar and a little into it."""
    a = np.arange(COLS) / COLS * 2 * np.pi
    zo = 0.089 + 0.1505 * np.cos(a)
    side = np.sign(np.sin(a).round(6))
    edge = np.stack((MIDDLE + BEND(zo) + side * (WIDE(zo) + 0.0022) * (np.abs(np.sin(a)) > 1e-6), 0 * a, zo), 1)
    hole = np.stack((MIDDLE + 0.0265 * np.sin(a), 0 * a + 0.104, 0.004 + 0.0400 * np.cos(a)), 1)
    c = Cage()
    mid = np.array((MIDDLE, 0, 0.085))
    rows, fixed = [mid + (edge - mid) * 0.55, edge, edge + (0, 0.012, 0), edge + (0, SOLE, 0)], 4
    for t in (0.03, 0.13, 0.26, 0.40, 0.54, 0.68, 0.82, 0.93):
        p = edge + (hole - edge) * (t, 0, t)
        p[:, 1] = SOLE + (TOP(p[:, 2]) - SOLE) * np.clip(t * 3.2, 0.06, 1)
        rows.append(p)
    rows.append(hole)
    rings = [c.ring(r) for r in rows]
    for u, w in zip(rings, rings[1:]):
        c.bridge(u, w)
    V, G, _ = c.arrays()
    n = COLS * fixed
    V[n:] = lay(V[n:], field, 12)
    V = even(V, G, field, np.arange(len(V)) < n, 4, 0.3)
    V[COLS:n] = lay(V[COLS:n], field, 4)
    V[:2 * COLS, 1] = 0
    inner = hole * (1, 0, 1) + (0, 0.092, 0)
    k = len(V)
    V = np.vstack((V, MIDDLE * np.array((1, 0, 0)) + (inner - (MIDDLE, 0, 0)) * (0.9, 1, 0.95), (MIDDLE, 0.094, 0.004), mid))
    last = rings[-1]
    for i in range(COLS):
        j = (i + 1) % COLS
        G += [(last[i], last[j], k + j, k + i), (k + i, k + j, len(V) - 2), (rings[0][j], rings[0][i], len(V) - 1)]
    return V, G


def colour(p, n, ao):
    """The game darkens and cools this picture, so it is painted bright."""
    x, y, z = place(p)
    ax, welt = np.abs(x), SOLE + 0.003 * sstep(0.02, -0.04, z) + 0.0024
    c = cloth(p, ao, (0.310, 0.300, 0.315), 0.55) * (1 + 0.05 * noise(p, 900, 2))[:, None]
    toe = z - 0.176 + 9 * x * x
    c = mix(c, (0.225, 0.218, 0.230), sstep(0.0, 0.001, toe))
    heel = z + 0.012 + 0.25 * (y - 0.06)
    c = mix(c, (0.93, 0.88, 0.80), sstep(0.0005, -0.0005, heel))
    c = mix(c, (0.97, 0.92, 0.84), sstep(0.0022, 0.0014, np.abs(heel - 0.008)))
    c = mix(c, (0.225, 0.218, 0.230), sstep(0.0066, 0.0056, np.abs(ax - 0.0195)) * (z > 0.052) * (z < 0.160) * (n[:, 1] > 0.35))
    c = mix(c, (0.160, 0.155, 0.165), (ax < 0.0130) * (z > 0.052) * (z < 0.158) * (n[:, 1] > 0.35))
    c = mix(c, (0.85, 0.80, 0.74), 0.7 * np.maximum(stitches(x, toe - 0.0035), stitches(y, heel + 0.0035)))
    c = mix(c, (0.12, 0.13, 0.17), (np.hypot(x / 0.0265, (z - 0.004) / 0.0400) < 0.93) * (y > 0.08))
    c = mix(c, (1.00, 0.96, 0.88), sstep(welt + 0.0008, welt - 0.0004, y))
    return mix(c, (0.13, 0.14, 0.17), sstep(0.0095, 0.0088, y))
