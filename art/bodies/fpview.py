"""Poses the first-person arms as the game does, for trial pictures.

Camera space: x right, y up, -z forward. The model stands half turned at PLACE.
`pose(name)` gives a basis and an origin in model space for every bone.
"""
import numpy as np

A = np.array
PLACE = A((0, -1.67, 0.12))
TURN = np.diag((-1.0, 1, -1))                  # model <-> camera

READY_R = ((-0.05, -0.35, -0.94), (-0.95, 0.1, -0.25))
#  pocket, long, normal, elbow up of the glove; place (from the pocket or absolute), long, normal, cover of the hand; grip
POSES = {
    "ready": ((-0.15, -0.42, -0.52), (0.1, 0.42, -0.9), (0.12, 0.1, -0.99), 1, (0.16, -0.06, 0.02), *READY_R, 0.25, 0.25),
    "hold": ((-0.07, -0.27, -0.40), (0.2, 0.7, -0.68), (0.25, 0.35, 0.9), 0, (0.1, 0.03, 0.05), (-0.7, -0.1, -0.7), (-0.3, -0.4, 0.85), 1, 0.6),
    "set": ((-0.12, -0.34, -0.51), (0.12, 0.78, -0.61), (0.15, 0.5, 0.85), 0, (0.11, -0.03, 0.07), (-0.65, -0.1, -0.75), (-0.3, 0.1, 0.95), 0.18, 0.6),
    "catch": ((-0.1, -0.04, -0.40), (-0.06, 0.86, -0.51), (0, 0, -1), 0, (0.15, 0.035, 0.045), (-0.6, -0.25, -0.76), (-0.05, -0.95, -0.2), 1, 0.3),
    "release": ((-0.29, -0.28, -0.36), (-0.05, -0.5, -0.84), (0.2, 0.7, -0.6), 0, A((0.23, 0.09, -0.43)), (-0.22, 0.26, -0.94), (0.38, -0.68, -0.56), 0.9, 0.5),
    "follow": ((-0.25, -0.31, -0.33), (-0.05, -0.55, -0.84), (0, 0.8, -0.55), 0, A((0.04, -0.13, -0.51)), (-0.49, -0.4, -0.77), (0.12, -0.91, 0.18), 0.8, 0.2),
    "bare": ((-0.34, -0.3, -0.33), (0.1, 0.42, -0.9), (0.12, 0.1, -0.99), 0, A((0.17, -0.30, -0.40)), (-0.08, -0.35, -0.93), (0, 1, 0), 0.8, 0.55),
}


def unit(v):
    return v / max(np.linalg.norm(v), 1e-12)


def frame(y, n):
    y = unit(A(y, float)); n = A(n, float)
    z = unit(n - y * (n @ y))
    return np.stack((np.cross(y, z), y, z), 1)


class Arms:
    def __init__(self, bones):
        """bones of sdf.skeleton; works in camera space."""
        self.b = bones
        self.rest = {n: (TURN @ b["R"].T, TURN @ b["o"] + PLACE) for n, b in bones.items()}
        self.now = dict(self.rest)

    def set(self, name, R=None, o=None):
        """Moves a bone; its children follow."""
        R0, o0 = self.now[name]
        R, o = R0 if R is None else R, o0 if o is None else o
        D = R @ R0.T
        todo = [name]
        while todo:
            n = todo.pop()
            r, p = self.now[n]
            self.now[n] = (D @ r, o + D @ (p - o0))
            todo += [k for k, b in self.b.items() if b["parent"] == n]

    def arm(self, s, want, long, normal, cover):
        u, f, h = ("%s.%s" % (n, s) for n in ("UpperArm", "Forearm", "Hand"))
        S = self.now[u][1]
        a, b = self.b["Forearm.R"]["o"] - self.b["UpperArm.R"]["o"], self.b["Hand.R"]["o"] - self.b["Forearm.R"]["o"]
        a, b = np.linalg.norm(a), np.linalg.norm(b)
        d = want - S
        L = min(np.linalg.norm(d), 0.95 * (a + b))
        d = unit(d)
        pole = A((-0.19 if s == "L" else 0.24, -0.38 + 0.54 * cover, -0.08))
        p = unit(pole - d * (pole @ d))
        c = (a * a - b * b + L * L) / (2 * L)
        E = S + d * c + p * np.sqrt(max(a * a - c * c, 1e-6))
        W = S + d * L
        fore, l = unit(W - E), unit(A(long, float))
        if s == "R":
            l = unit(fore + (l - fore) * cover)
        limit, w = np.radians(40 if s == "L" else 26), np.arccos(np.clip(fore @ l, -1, 1))
        if w > limit:
            t = limit / w
            l = (fore * np.sin((1 - t) * w) + l * np.sin(t * w)) / np.sin(w)
        z = {n: self.rest[n][0] for n in (u, f, h)}
        zn = z[h][:, 2]
        local = {u: z[u].T @ frame(self.rest[f][1] - self.rest[u][1], zn), f: z[f].T @ frame(self.rest[h][1] - self.rest[f][1], zn), h: np.eye(3)}
        self.set(u, frame(E - S, normal) @ local[u].T)
        self.set(f, frame(fore, normal) @ local[f].T, E)
        self.set(h, frame(l, normal), W)

    def pose(self, name):
        self.now = dict(self.rest)
        pocket, gl, gn, up, hand, rl, rn, cover, grip = POSES[name]
        for s, x in (("L", -0.19), ("R", 0.19)):
            self.set("UpperArm." + s, o=A((x, -0.205, 0.075)))
        want = A(pocket, float)
        for _ in range(3):
            self.arm("L", want - (self.now["ReceivePocket"][1] - self.now["Hand.L"][1]), gl, gn, up)
        at = A(hand) if isinstance(hand, np.ndarray) else self.now["ReceivePocket"][1] + A(hand)
        self.arm("R", at, rl, rn, cover)
        for f in range(1, 6):
            for j in (1, 2, 3):
                n = "Finger%d_%d.R" % (f, j)
                a = np.radians((16, 12, 10)[j - 1] if f == 1 else (62, 70, 42)[j - 1]) * grip
                R = self.now[n][0]
                self.set(n, R @ A(((1, 0, 0), (0, np.cos(a), -np.sin(a)), (0, np.sin(a), np.cos(a)))))
        return {n: (TURN @ R, TURN @ (o - PLACE)) for n, (R, o) in self.now.items()}
