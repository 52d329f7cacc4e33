"""Jersey and trousers as cages, sewn like cloth and laid on the sculpted fields.

Jersey: half a trunk of rings with an armhole left open, the sleeve grows from the
armhole's loop. Trousers: rings round the hips close through three points of the
crotch into the rings of a leg. Both turn in at their hems.
"""
from cage import *

CLOTH, INNER = 0, 1                    # face tags; INNER = the side of the cloth turned in at a hem


def oval(y, w, f, b, n, cols):
    """Half a ring round the body; y, w, f, b: (front, side, back) heights, half width, depth to front and back."""
    s, c = np.sin(cols), np.cos(cols)
    r = ((s / w) ** n + (np.abs(c) / np.where(c > 0, f, b)) ** n) ** (-1 / n)
    h = y[1] + (np.where(c > 0, y[0], y[2]) - y[1]) * c ** 2
    p = np.stack([r * s, h, r * c], -1)
    p[np.abs(s) < 1e-9, 0] = 0
    return p


def mirrored(V, F, T):
    """Joins a half (x >= 0) with its mirror image; points on x = 0 are shared."""
    mid = np.abs(V[:, 0]) < 1e-6
    m = np.arange(len(V))
    new = np.where(~mid)[0]
    m[new] = len(V) + np.arange(len(new))
    return np.vstack([V, V[new] * [-1, 1, 1]]), F + [tuple(int(m[i]) for i in f[::-1]) for f in F], T + T


def outward(V, F):
    m, s = V.mean(0), 0.0
    for f in F:
        p = V[list(f)] - m
        s += sum(p[0] @ np.cross(p[i], p[i + 1]) for i in range(1, len(f) - 1))
    return F if s >= 0 else [f[::-1] for f in F]


def turn_in(V, F, T, loop, inward, along, depth, close=1.0, gap=.0055):
    """Hem: the loop's cloth runs back inside, the given depth along; close < 1 draws its end together."""
    end = V[loop] + inward * .0050 + along * depth
    end = end.mean(0) + (end - end.mean(0)) * close
    n, k = len(V), len(loop)
    W = np.vstack([V, V[loop] + inward * .0035 + along * .002, V[loop] + inward * gap + along * depth * .6, end])
    rings = [loop] + [list(range(n + i * k, n + i * k + k)) for i in range(3)]
    for a, b in zip(rings, rings[1:]):
        for i in range(k):
            j = (i + 1) % k
            F = F + [(a[j], a[i], b[i], b[j])]
            T = T + [INNER]
    return W, F, T


TRUNK_COLS = np.radians([0, 12, 26, 42, 60, 80, 100, 120, 138, 153, 167, 180])
#  heights in front, at the side, behind; half width, front, back, squareness
TRUNK = [((1.034, 1.034, 1.034), .1520, .1120, .1020, 2.3), ((1.066, 1.064, 1.066), .1640, .1270, .1160, 2.3),
         ((1.096, 1.090, 1.094), .1690, .1350, .1200, 2.3), ((1.132, 1.128, 1.130), .1655, .1375, .1150, 2.3),
         ((1.180, 1.176, 1.178), .1690, .1405, .1130, 2.3), ((1.232, 1.226, 1.228), .1810, .1425, .1180, 2.32),
         ((1.282, 1.274, 1.278), .1960, .1445, .1260, 2.35), ((1.325, 1.312, 1.325), .2060, .1455, .1310, 2.35),
         ((1.362, 1.352, 1.365), .2090, .1440, .1330, 2.3), ((1.396, 1.392, 1.402), .2080, .1385, .1310, 2.25),
         ((1.424, 1.436, 1.440), .1980, .1300, .1250, 2.15), ((1.446, 1.478, 1.474), .1700, .1190, .1170, 2.05),
         ((1.464, 1.502, 1.502), .1230, .1100, .1050, 2.0), ((1.476, 1.518, 1.520), .0800, .1000, .0935, 2.0)]
ARMHOLE = (4, 7, 7, 11)                # first and last column, first and last row
#  down the arm from the shoulder joint: half size front to back, up, down
SLEEVE = [(.022, .0800, .0660, .0700), (.062, .0800, .0670, .0750), (.105, .0790, .0630, .0780), (.140, .0790, .0610, .0800), (.1680, .0790, .0605, .0800)]


def jersey(b, uniform):
    cage = Cage()
    rows = [cage.ring(oval(*r, TRUNK_COLS)) for r in TRUNK]
    c0, c1, r0, r1 = ARMHOLE
    for i in range(len(rows) - 1):
        for j in range(len(TRUNK_COLS) - 1):
            if not (c0 <= j < c1 and r0 <= i < r1):
                cage.face(rows[i][j], rows[i][j + 1], rows[i + 1][j + 1], rows[i + 1][j])
    loop = ([rows[r0][j] for j in range(c0, c1)] + [rows[i][c1] for i in range(r0, r1)]
            + [rows[r1][j] for j in range(c1, c0, -1)] + [rows[i][c0] for i in range(r1, r0, -1)])
    P = np.array([cage.v[i] for i in loop])
    o, (ax, ay, az) = b["UpperArm.L"]["o"], b["UpperArm.L"]["R"]
    q = P - P.mean(0)
    ang = np.unwrap(np.arctan2(q @ -az, q @ -ax))          # seen down the arm, 0 = front
    equal = ang[0] + np.sign(ang[-1] - ang[0]) * np.arange(len(loop)) * 2 * np.pi / len(loop)
    equal += (ang - equal).mean()
    prev = loop
    for k, (s, fb, hi, lo) in enumerate(SLEEVE):
        t = ang + (equal - ang) * min(1, .4 + .3 * k)
        p = o + ay * s - np.outer(np.cos(t) * fb, ax) - np.outer(np.sin(t) * np.where(np.sin(t) > 0, hi, lo), az)
        if k == 0:                                         # follow the slope of the armhole
            p = p + np.outer((P - o) @ ay * .35, ay) - ay * .006
        r = cage.ring(p)
        cage.bridge(prev, r)
        prev = r
    V, F, T = subdivide(*mirrored(*cage.arrays()))
    F = outward(V, F)
    f = lambda p: uniform.shirt(p, shell=True)
    loops = sorted(borders(F), key=lambda l: V[l][:, 1].mean())
    waist, neck, hems = loops[0], loops[-1], loops[1:-1]
    cuff = V[[i for l in hems for i in l]].copy()
    side = np.sign(cuff[:, :1]) * [1, 0, 0] + [0, 1, 1]
    fixed = [i for l in hems for i in l]
    for _ in range(4):
        V = even(lay(V, f), F, f, waist + neck + fixed, 5, 0.5)
        V[waist, 1] = TRUNK[0][0][0]
        for _ in range(4):                                 # hems run straight round the arm, the neckline on its cut
            V[fixed] -= side * np.outer(((V[fixed] * side - o) @ ay) - SLEEVE[-1][0], ay)
            g = gradient(uniform.neck_hole, V[neck].astype(np.float32), 8e-4)
            V[neck] -= g * uniform.neck_hole(V[neck].astype(np.float32))[:, None]
            V[fixed + neck] = lay(V[fixed + neck], f, 1)
    n = gradient(f, V.astype(np.float32), 2e-3)
    for l in hems:
        s = np.sign(V[l[0], 0])
        V, F, T = turn_in(V, F, T, l, -n[l], -ay * [s, 1, 1], .034, .60)
    V, F, T = turn_in(V, F, T, neck, -n[neck] * [1, .2, 1], np.array([0, -1.0, 0]), .016)
    return V, F, T


def sleeve(b, uniform):
    """The right sleeve alone, closed over the shoulder: what a player sees of his own shirt.
    The upper arm turns freely about its axis there, so the sleeve is alike all round."""
    cage, a = Cage(), np.arange(14) / 14 * 2 * np.pi
    f, arm = (lambda p: uniform.sleeve(p, -1)), b["UpperArm.R"]
    prev = None
    for y, r in ((-.105, .012), (-.092, .034), (-.060, .050), (-.015, .060), (.030, .066), (.075, .070), (.115, .072), (.145, .073), (SLEEVE[-1][0], .073)):
        ring = cage.ring(arm["o"] + np.stack((np.cos(a) * r, 0 * a + y, np.sin(a) * r), 1) @ arm["R"])
        cage.bridge(prev, ring) if prev else cage.face(*ring[::-1])
        prev = ring
    V, F, T = subdivide(*cage.arrays())
    F = outward(V, F)
    (hem,) = borders(F)
    y = arm["R"][1]
    for _ in range(3):
        V = even(lay(V, f), F, f, hem, 3)
        for _ in range(3):
            V[hem] -= np.outer((V[hem] - arm["o"]) @ y - SLEEVE[-1][0], y)
            V[hem] = lay(V[hem], f, 1)
    return turn_in(V, F, T, hem, -gradient(f, V.astype(np.float32), 2e-3)[hem], -y, .034, .60)


HIP_COLS = np.radians([0, 20, 43, 67, 86, 93, 113, 137, 160, 180])
HIPS = [((1.0500, 1.0500, 1.0500), .1690, .1270, .1130, 2.3), ((1.0200, 1.0200, 1.0220), .1720, .1270, .1180, 2.3),
        ((.9900, .9900, .9920), .1780, .1260, .1250, 2.3), ((.9550, .9550, .9550), .1840, .1220, .1340, 2.25),
        ((.9200, .9200, .9180), .1870, .1160, .1370, 2.2), ((.8900, .8900, .8850), .1890, .1080, .1350, 2.1)]
LEG = (.845, .800, .750, .695, .640, .595, .560, .530, .500, .470, .435, .385, .330, .275, .225, .185, .150, .120)
LEG_COLS = np.radians([-38, -6, 26, 58, 85, 94, 122, 154, 186, 218, 246, 270, 296])


def trousers(b, uniform):
    cage = Cage()
    rows = [cage.ring(oval(*r, HIP_COLS)) for r in HIPS]

    def sew(a, c, closed):
        for i in range(len(a) if closed else len(a) - 1):
            j = (i + 1) % len(a)
            cage.face(c[i], c[j], a[j], a[i])
    for a, c in zip(rows, rows[1:]):
        sew(a, c, False)
    prev = rows[-1] + cage.ring([(0, .858, -.085), (0, .842, -.005), (0, .860, .060)])
    hip, knee, foot = (b[n + ".L"]["o"] for n in ("Thigh", "Shin", "Foot"))
    for y in LEG:
        u, w = (hip, knee) if y > knee[1] else (knee, foot)
        m = u + (w - u) * (u[1] - y) / (u[1] - w[1])
        r = .090 - .022 * float(sstep(.80, .50, y))
        p = m + np.stack([np.sin(LEG_COLS) * r, 0 * LEG_COLS, np.cos(LEG_COLS) * r], -1)
        p[:, 0] = np.maximum(p[:, 0], .006 + .05 * max(0, .845 - y))
        r = cage.ring(p)
        sew(prev, r, True)
        prev = r
    V, F, T = subdivide(*mirrored(*cage.arrays()))
    F = outward(V, F)
    f = uniform.trousers
    loops = sorted(borders(F), key=lambda l: -V[l][:, 1].mean())
    top, hems = loops[0], loops[1:]
    fixed = [i for l in hems for i in l]
    for _ in range(4):
        V = even(lay(V, f), F, f, top + fixed, 2)
        V[top, 1] = HIPS[0][0][0]
        for _ in range(3):
            V[fixed, 1] = uniform.hem(V[fixed])
            V[fixed] = lay(V[fixed], f, 1)
    n = gradient(f, V.astype(np.float32), 2e-3) * [1, 0, 1]
    for l in hems:
        V, F, T = turn_in(V, F, T, l, -n[l], np.array([0, 1.0, 0]), .045, .30, .016)
    return V, F, T
