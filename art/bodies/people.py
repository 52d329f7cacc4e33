"""Players built otherwise than the common one: his own skin and clothes in their measures.

Metres in the common player's rest pose; what is said of his left half holds for the right one, too.
"""
import numpy as np
from sdf import *

ARM = ("UpperArm", "Forearm", "Hand", "Finger")
LEG = ("Thigh", "Shin", "Foot")


class Person:
    """`trunk`: (height, how wide, how far to the front, how far back) against the common player, `legs`: (height, how
    thick), `arms`: (way down from the shoulder, how thick), `hands`: how wide and thick the palm, how thick the fingers.
    `touches`: (where, how far around, moved by, grown by). `neck`: how much higher it rises from the shoulders.
    `paint`: what paint.Skin is to do otherwise, `long_hair`: tied at the back."""

    def __init__(self, bones, folder, trunk, legs, arms, hands, touches, paint, neck=0.0, long_hair=False):
        self.b, self.folder, self.neck, self.hands, self.paint, self.long_hair = bones, folder, neck, hands, paint, long_hair
        self.trunk = [Profile(*np.array(trunk)[:, (0, i)].T) for i in (1, 2, 3)]
        self.legs, self.arms = (Profile(*np.array(rows).T) for rows in (legs, arms))
        self.touches = [[np.array(part, float) for part in touch] for touch in touches]

    def __call__(self, p, w):
        """Where this body has the common player's points that hang on these bones."""
        moved, core = np.zeros(p.shape), np.ones(len(p))
        for bone, share in w.items():
            how = self.on_arm if bone.startswith(ARM) else self.on_leg if bone.startswith(LEG) else None
            if how:
                moved += share[:, None] * (how(p, bone) - p)
                core = core - share
        return p + moved + core[:, None] * (self.on_trunk(p, w.get("Head", np.zeros(len(p)))) - p)

    def surface(self, v, t, n, w, tan=None, e=5e-4):
        """Points, normals and tangents of a piece of this body, from the common player's; those of each point or corner."""
        slope = np.stack([(self(v + step, w) - self(v - step, w)) / (2 * e) for step in np.eye(3) * e], -1)
        if n is not None:
            across = np.linalg.inv(slope).transpose(0, 2, 1)
            n = np.einsum("...ij,...j->...i", across if n.ndim == 2 else across[t], n)
            n = n / np.linalg.norm(n, axis=-1, keepdims=True)
        if tan is not None:
            tan = np.concatenate((np.einsum("...ij,...j->...i", slope[t], tan[..., :3]), tan[..., 3:]), -1)
        return self(v, w), n, tan

    def on_trunk(self, p, head):
        side, q = np.sign(p[:, 0]), np.column_stack((np.abs(p[:, 0]), p[:, 1:]))
        wide, front, back = (f(p[:, 1]) for f in self.trunk)
        out = q * np.column_stack((wide, np.ones(len(p)), back + (front - back) * sstep(-0.04, 0.05, p[:, 2])))
        for where, around, by, grown in self.touches:
            out += gauss(q, where, around)[:, None] * (by + (q - where) * grown)
        high = self.neck * (1 - head) * sstep(1.30, 1.47, p[:, 1]) * sstep(0.185, 0.070, q[:, 0])
        out += np.outer(high, (0, 0.954, 0.298))                     # along the neck
        return out * np.column_stack((side, np.ones((len(p), 2))))

    def on_leg(self, p, bone):
        s = bone[-1]
        joints = np.array([self.b[n + s]["o"] for n in ("Thigh.", "Shin.", "Foot.")])[::-1]
        middle = np.column_stack([np.interp(p[:, 1], joints[:, 1], joints[:, i]) for i in (0, 2)])
        out = p.copy()
        out[:, (0, 2)] = middle + (p[:, (0, 2)] - middle) * self.legs(p[:, 1])[:, None]
        return out

    def on_arm(self, p, bone):
        b = self.b[bone]
        q, (wide, thick, finger) = (p - b["o"]) @ b["R"].T, self.hands
        if bone.startswith("Hand"):
            q = q * (wide, 1, thick)
        elif bone.startswith("Finger"):
            q = q * (finger, 1, finger)
        else:
            girth = self.arms(q[:, 1] + (0.295 if bone.startswith("Forearm") else 0))
            q = q * np.column_stack((girth, np.ones(len(p)), girth))
        return q @ b["R"] + b["o"]


def woman(bones):
    return Person(
        bones, "female",
        trunk=[(0.84, 1.04, 1.00, 1.05), (0.92, 1.06, 1.00, 1.07), (0.985, 0.99, 0.97, 1.02), (1.05, 0.855, 0.89, 0.93),
               (1.12, 0.79, 0.86, 0.90), (1.20, 0.81, 0.89, 0.90), (1.28, 0.85, 0.94, 0.91), (1.36, 0.87, 0.93, 0.91),
               (1.43, 0.85, 0.90, 0.90), (1.50, 0.88, 0.92, 0.92), (1.60, 0.94, 0.965, 0.96), (1.88, 0.95, 0.965, 0.96)],
        legs=[(0.10, 1.00), (0.16, 0.96), (0.32, 0.87), (0.52, 0.89), (0.75, 0.92), (0.96, 0.98)],
        arms=[(0.00, 0.80), (0.15, 0.78), (0.295, 0.80), (0.40, 0.78), (0.565, 0.85)], hands=(0.94, 0.92, 0.88),
        touches=[((0.070, 1.330, 0.125), (0.048, 0.044, 0.055), (0, 0, 0.036), (0, 0, 0)),              # bust
                 ((0, 1.535, -0.015), (0.090, 0.045, 0.070), (0, 0, 0), (-0.12, 0, -0.10)),             # neck
                 ((0, 1.574, 0.046), (0.012, 0.016, 0.014), (0, 0, -0.0045), (0, 0, 0)),                # larynx
                 ((0.045, 1.622, 0.045), (0.020, 0.024, 0.035), (-0.0075, 0.0020, 0), (0, 0, 0)),       # jaw
                 ((0, 1.603, 0.085), (0.018, 0.014, 0.020), (0, 0.0035, 0.0005), (-0.16, 0, 0)),       # chin
                 ((0.025, 1.733, 0.088), (0.024, 0.007, 0.012), (0, 0.0012, -0.0026), (0, 0, 0)),       # brow
                 ((0, 1.685, 0.110), (0.013, 0.018, 0.015), (0, 0.0015, -0.0042), (-0.18, 0, 0)),       # nose
                 ((0, 1.641, 0.097), (0.018, 0.007, 0.012), (0, 0, -0.0030), (0.04, 0.12, 0)),          # lips
                 ((0.034, 1.710, 0.0795), (0.019, 0.013, 0.020), (0, 0, 0), (0.13, 0.19, 0.08)),        # eyes
                 ((0.047, 1.680, 0.062), (0.016, 0.014, 0.020), (0, 0.0010, 0.0022), (0, 0, 0))],       # cheeks
        paint=dict(beard=(0, (0, 0, 0), 0), lips=(0.75, (0.735, 0.435, 0.405)), blush=0.20, brow=0.62, lashes=1.2, shaved=0.5, veins=0.08, hairs=0),
        long_hair=True)


def sturdy_man(bones):
    """1.74 m and 90 kg once the game has made him smaller, which draws his neck less short, too."""
    return Person(
        bones, "photo_174_90", neck=0.0256,
        trunk=[(0.84, 1.04, 1.00, 1.05), (0.93, 1.06, 1.05, 1.08), (1.04, 1.10, 1.17, 1.06), (1.12, 1.13, 1.25, 1.06),
               (1.20, 1.12, 1.22, 1.05), (1.30, 1.07, 1.11, 1.05), (1.40, 1.04, 1.05, 1.06), (1.50, 1.06, 1.04, 1.06),
               (1.60, 1.05, 1.00, 1.02), (1.70, 1.04, 1.00, 1.01), (1.88, 1.01, 1.00, 1.00)],
        legs=[(0.10, 1.00), (0.16, 1.04), (0.32, 1.10), (0.52, 1.09), (0.75, 1.10), (0.96, 1.05)],
        arms=[(0.00, 1.08), (0.15, 1.13), (0.295, 1.10), (0.40, 1.13), (0.565, 1.07)], hands=(1.03, 1.06, 1.05),
        touches=[((0, 1.545, -0.015), (0.090, 0.050, 0.070), (0, 0, 0), (0.13, 0, 0.10)),               # neck
                 ((0, 1.583, 0.050), (0.030, 0.012, 0.026), (0, -0.0050, 0.0040), (0, 0, 0)),           # under the chin
                 ((0.047, 1.622, 0.045), (0.020, 0.024, 0.035), (0.0055, -0.0010, 0), (0, 0, 0)),       # jaw
                 ((0.047, 1.662, 0.055), (0.018, 0.020, 0.024), (0.0030, 0, 0.0020), (0, 0, 0)),        # cheeks
                 ((0, 1.682, 0.108), (0.015, 0.013, 0.015), (0, -0.0010, 0), (0.22, 0, 0)),             # nose
                 ((0.030, 1.731, 0.088), (0.026, 0.008, 0.014), (0, -0.0014, 0.0018), (0, 0, 0)),       # brow
                 ((0.034, 1.710, 0.0795), (0.019, 0.013, 0.020), (0, 0, 0), (-0.05, -0.08, -0.03))],    # eyes
        paint=dict(beard=(0.92, (0.300, 0.235, 0.200), 0.85), lips=(0.72, (0.665, 0.455, 0.405)), brow=1.25, hairs=0.60))


def everybody_else(bones):
    return woman(bones), sturdy_man(bones)
