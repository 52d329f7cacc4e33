"""Right arm with its hand as a cage: decagon rings down the arm, a palm of five
columns, hexagon rings on the fingers, the thumb out of a hole in the palm's side.

The arm begins 10 cm below the shoulder joint, with a round end in the sleeve: what
lies higher could only come through the cloth."""
from cage import *

ARM, HAND = 0, 1                       # face tags; fingers are 11 .. 15
DECA = np.radians(18 + 36 * np.arange(10))
HEXA = np.array([(.87, -.5), (0, -1.0), (-.87, -.5), (-.87, .5), (0, 1.0), (.87, .5)])
CUT = 0.015                            # the left arm ends here, along the hand

#        above the wrist: half size to the thumb side, to the palm side
SHAPE = [Profile((-.015, .000, .030, .075, .120, .165, .205, .240, .270, .300, .340, .390, .440, .490, .530, .580), r) for r in
         ((.0310, .0300, .0285, .0325, .0405, .0465, .0500, .0485, .0435, .0430, .0470, .0530, .0565, .0560, .0510, .0430),
          (.0195, .0200, .0215, .0265, .0350, .0405, .0435, .0435, .0415, .0410, .0415, .0440, .0470, .0470, .0440, .0380))]
ROWS = (.450, .428, .400, .360, .322, .296, .272, .248, .218, .180, .140, .098, .060, .028, .003)

#  (bone, share of its length, radius sideways, radius to the palm)
FINGER = [(0, .62, .0094, .0094), (0, .98, .0094, .0097), (1, .48, .0084, .0086),
          (1, .98, .0086, .0086), (2, .42, .0081, .0075), (2, .80, .0069, .0060), (2, .97, .0036, .0030)]
THUMB = [(0, .62, .0160, .0150), (0, .98, .0124, .0124), (1, .50, .0104, .0106),
         (1, .98, .0112, .0108), (2, .50, .0112, .0090), (2, .87, .0082, .0060)]
GIRTH = {1: 1.0, 2: 1.0, 3: 1.03, 4: .97, 5: .86}

BACK = [[(.031, CUT, -.010), (.017, CUT, -.0175), (.000, CUT, -.0185), (-.017, CUT, -.0165), (-.031, CUT, -.0090)],
        [(.036, .040, -.007), (.019, .040, -.0165), (-.001, .041, -.0180), (-.021, .040, -.0160), (-.037, .038, -.0080)],
        [(.039, .062, -.006), (.020, .064, -.0160), (-.003, .066, -.0175), (-.025, .064, -.0150), (-.042, .060, -.0070)],
        [(.041, .084, -.005), (.0185, .088, -.0150), (-.005, .090, -.0160), (-.0265, .086, -.0140), (-.046, .079, -.0065)]]
FRONT = [[(-.031, CUT, .0110), (-.017, CUT, .0180), (.000, CUT, .0170), (.017, CUT, .0215), (.032, CUT, .0170)],
         [(-.038, .036, .0140), (-.022, .038, .0220), (-.001, .040, .0160), (.018, .040, .0285), (.031, .040, .0320)],
         [(-.044, .058, .0140), (-.025, .060, .0200), (-.003, .062, .0150), (.018, .061, .0220), (.034, .064, .0200)],
         [(-.048, .078, .0130), (-.0265, .082, .0190), (-.005, .086, .0180), (.0185, .084, .0190), (.041, .082, .0140)]]
WEB = ([(.0405, .112, -.001), (.0160, .122, -.0015), (-.0070, .123, -.0015), (-.0285, .116, -.0015), (-.0490, .100, -.001)],
       [(.0405, .108, .0150), (.0160, .116, .0140), (-.0070, .117, .0140), (-.0285, .110, .0130), (-.0490, .096, .0130)])


def arm_frame(b, s):
    """Centre and axes (to the thumb, to the palm) at the distance s above the wrist."""
    wrist, elbow, top = (b[n]["o"] for n in ("Hand.R", "Forearm.R", "UpperArm.R"))
    upper, fore = (elbow - top) / .295, (wrist - elbow) / .27
    k = sstep(-.06, .06, s - .27)
    p = wrist - fore * s if s < .27 else elbow - upper * (s - .27)
    p = p - (upper - fore) * .010 * np.exp(-((s - .27) / .035) ** 2)
    d = fore * (1 - k) + upper * k
    d /= np.linalg.norm(d)
    h = sstep(.10, .0, s)                 # the wrist turns into the frame of the hand
    x = b["Hand.R"]["R"][0] * h + b["Forearm.R"]["R"][0] * (1 - h) * (1 - k) + b["UpperArm.R"]["R"][0] * k
    x = x - d * (x @ d)
    x /= np.linalg.norm(x)
    return p, x, np.cross(x, d)


def arm_cage(b, joint):
    """joint: finger joints in the palm frame, as anatomy.Arm has them."""
    cage, H = Cage(), b["Hand.R"]["R"]
    rings = []
    for s, r in ((.4632, .30), (.4625, .72), *((s, 1) for s in ROWS)):
        p, x, z = arm_frame(b, s)
        a, c = (float(f(s)) * 1.07 * r for f in SHAPE)
        rings.append(cage.ring(p + np.outer(np.cos(DECA) * a, x) - np.outer(np.sin(DECA) * c, z)))
    cage.face(*rings[0][::-1], tag=ARM)
    for a, c in zip(rings, rings[1:]):
        cage.bridge(a, c, tag=ARM)

    def palm(rows):
        return cage.ring(b["Hand.R"]["o"] + np.array(rows, float) @ H)

    def grow(ring, n, rows):
        J, A = joint[n], [b["Finger%d_%d.R" % (n, k)]["R"] @ H.T for k in (1, 2, 3)]
        for k, t, rx, rz in rows:
            m = A[k] if t < .9 or k == 2 else (A[k] + A[k + 1]) / 2
            p = J[k] + (J[k + 1] - J[k]) * t
            new = palm(p + np.outer(HEXA[:, 0] * rx, m[0]) * 1.16 * GIRTH[n] + np.outer(HEXA[:, 1] * rz, m[2]) * 1.16 * GIRTH[n])
            cage.bridge(ring, new, tag=10 + n)
            ring = new
        cage.face(ring[0], ring[1], ring[4], ring[5], tag=10 + n)
        cage.face(ring[1], ring[2], ring[3], ring[4], tag=10 + n)

    prev, hand = rings[-1], []
    for k, (u, v) in enumerate(zip(BACK, FRONT)):
        r = palm(u + v)
        hand.append(r)
        for i in range(10):
            if i < 9 or k not in (1, 2):                  # the thumb grows out of here
                cage.face(prev[i], prev[(i + 1) % 10], r[(i + 1) % 10], r[i], tag=HAND if k else ARM)
        prev = r
    wb, wf = palm(WEB[0]), palm(WEB[1])
    for n in (2, 3, 4, 5):
        i, J, A = n - 2, joint[n][0], b["Finger%d_1.R" % n]["R"] @ H.T
        mb, mf = palm([J + A[1] * .010 - A[2] * .0215 * GIRTH[n], J + A[1] * .012 + A[2] * .0105 * GIRTH[n]])
        cage.face(prev[i], prev[i + 1], wb[i + 1], mb, wb[i], tag=HAND)
        cage.face(prev[8 - i], prev[9 - i], wf[i], mf, wf[i + 1], tag=HAND)
        grow([wb[i], mb, wb[i + 1], wf[i + 1], mf, wf[i]], n, FINGER)
    cage.face(prev[4], prev[5], wf[4], wb[4], tag=HAND)
    cage.face(prev[9], prev[0], wb[0], wf[0], tag=HAND)
    grow([hand[0][0], hand[1][0], hand[2][0], hand[2][9], hand[1][9], hand[0][9]], 1, THUMB)
    return cage.arrays()


def arm(b, field, levels=1):
    """The arm on its field: points and triangles."""
    V, G, T = arm_cage(b, field.joint)
    o, y = b["Hand.R"]["o"], b["Hand.R"]["R"][1]
    for _ in range(levels):
        V, G, T = subdivide(V, G, T)
        sides = [{i for f, t in zip(G, T) if (t == ARM) == side for i in f} for side in (True, False)]
        rim = sorted(sides[0] & sides[1])                 # the ring where the left arm is closed
        for _ in range(3):
            V = even(lay(V, field), G, field, rim, 2)
            for _ in range(3):
                V[rim] -= np.outer((V[rim] - o) @ y - CUT, y)
                V[rim] = lay(V[rim], field, 1)
            V[rim] -= np.outer((V[rim] - o) @ y - CUT, y)
    return V, triangles(V, G)[0]
