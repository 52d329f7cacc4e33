"""What is worn without armour: the umpire's mask and ball pouch, the necklace.

blender -b --factory-startup --python props.py [-- mask|pouch|necklace ...]
Axes of the wearer: x to his left, y up, z to his front.
"""
import os
import sys
import numpy as np

sys.path.insert(0, os.path.dirname(os.path.abspath(__file__)))
from fields import *
from piece import fresh
from parts import Part, rod, slab

BLACK, TAN, STEEL = (.016, .016, .018), (.36, .19, .085), (.055, .056, .060)


def wire(part, a, b, r=.0030, out=0.0, steps=2):
    """Bar on an egg before the face, head centre at the origin."""
    a, b = np.broadcast_arrays(np.asarray(a, float), b)
    p = np.stack([(.103 + out) * np.sin(a) * np.cos(b), -.012 + (.125 + out) * np.sin(b),
                  .022 + (.118 + out) * np.cos(a) * np.cos(b)], -1)
    part.sweep(spline(p, steps), rod(r, 6), up=(0.02, 0.05, 1), caps=True)
    return p


def chain(x, y, z, pts, r, flat=1.0):
    """Padded roll along points."""
    pts = spline(np.asarray(pts, float), 3)
    d = np.full(np.shape(x), 1.0, np.float32)
    for a, b in zip(pts[:-1], pts[1:]):
        d = np.minimum(d, capsule(x, y, z, a, b, r))
    return d


def mask():
    """Wire mask with leather pads, worn below the peak of the cap."""
    p = fresh().look('Frame', STEEL, .45, .6)
    bars = Part('Frame')
    t = np.linspace(0, 2 * np.pi, 33)
    rim_a = 1.08 * np.sign(np.cos(t)) * np.abs(np.cos(t)) ** .72
    rim_b = np.where(np.sin(t) > 0, .66, .98) * np.sign(np.sin(t)) * np.abs(np.sin(t)) ** .85 - .02
    wire(bars, rim_a, rim_b, .0040, 0, 1)
    wire(bars, rim_a * .93, rim_b * .93, .0030, .006, 1)
    w = np.linspace(-1, 1, 11)
    for b, reach in ((.30, .96), (-.08, 1.04), (-.30, 1.04), (-.52, .94), (-.74, .74)):
        wire(bars, w * reach, b, .0031)
    for a in (-.58, 0, .58):
        wire(bars, np.full(9, a), np.linspace(-.92 if a == 0 else -.80, .62 if a else -.08, 9), .0031, -.002)
    p.parts(bars)
    p.look('Leather', TAN, .62)

    def pads(x, y, z):
        fold = .0016 * np.exp(-((np.abs(x) - .030) / .0022) ** 2) * (y > 0)
        brow = (chain(x, y * .8 + .0130, z, [(-.078, .055, .020), (-.045, .061, .052), (0, .063, .063),
                                             (.045, .061, .052), (.078, .055, .020)], .0125) + fold)
        x = np.abs(x)
        cheek = chain(x, y, z, [(.083, .022, .022), (.079, -.020, .030), (.068, -.062, .036), (.048, -.090, .044)],
                      .0120)
        chin = chain(x, y, z, [(.050, -.093, .044), (.026, -.106, .058), (0, -.110, .062)], .0120)
        seam = .0015 * np.exp(-((y + .020) / .002) ** 2) + .0015 * np.exp(-((y + .075) / .002) ** 2)
        return smin(brow, np.minimum(cheek + seam, chin + seam), .003)
    p.solid(pads, (-.105, -.135, -.005), (.105, .085, .085), .0022, 2200, 3)
    straps = Part('Straps')
    for s in (-1, 1):
        for y, drop in ((.035, .030), (-.025, -.020)):
            q = np.array([(s * .094, y, .040), (s * .100, y + drop * .1, -.005), (s * .101, y + drop * .3, -.055),
                          (s * .088, y + drop * .6, -.115), (s * .052, y + drop * .8, -.162),
                          (s * .012, .012 + drop * .9, -.175)])
            up = spline(q, 3) * (1, 0, 1) + (0, 0, .06)
            straps.sweep(spline(q, 3), slab(.018, .0024, 2, .0008), up=up / np.linalg.norm(up, axis=1)[:, None])
    p.look('Straps', BLACK, .9).parts(straps)
    p.solid(lambda x, y, z: box(x, y, z, (0, .010, -.1765), (.024, .048, .0055), .005), (-.032, -.045, -.19),
            (.032, .065, -.165), .0025, 120)
    p.save('zentrofal/Umpire_Mask.glb', lambda q: q / .9)


def pouch():
    """Black bag for the spare balls, slung on the belt over the right hip."""
    p = fresh().look('Pouch', BLACK, .82)

    def bag(x, y, z):
        body = box(x, y, z, (.012, -.062, 0), (.037, .068, .074 + .06 * (-y - .06)), .020)
        for at in ((-.002, -.098, .036), (-.002, -.098, -.036), (.002, -.048, .002)):
            body = smin(body, np.sqrt((x - at[0]) ** 2 + (y - at[1]) ** 2 + (z - at[2]) ** 2) - .0395, .016)
        seam = np.abs(np.abs(z) - .066)
        body = body + .0020 * np.exp(-(seam / .0020) ** 2)
        edge = -.058 - .020 * np.cos(np.clip(z / .076, -1, 1) * np.pi / 2)       # the flap hangs lower in the middle
        lid = np.maximum(body - .0050 + .0018 * np.exp(-((y - edge - .007) / .0016) ** 2), edge - y)
        lid = np.maximum(lid, x - .030)
        return np.minimum(body, lid)
    p.solid(bag, (-.050, -.155, -.095), (.055, .015, .095), .0022, 2200, 2)
    # two loops lead up behind the belt, which lies further in than the bag
    p.solid(lambda x, y, z: box(x - .30 * (y + .010), y, np.abs(z) - .042, (.044, .014, 0), (.0035, .036, .015), .003),
            (.025, -.030, -.064), (.068, .056, .064), .0022, 240)
    p.look('Snap', (.45, .40, .28), .35, .9)
    p.solid(lambda x, y, z: ellipsoid(x, y, z, (-.0415, -.066, 0), (.0035, .0065, .0065)), (-.048, -.076, -.010),
            (-.036, -.056, .010), .0012, 60, 0)
    p.save('zentrofal/Ball_Pouch.glb')


NECK = table([(1.50, .076, .049, .073), (1.515, .073, .040, .0725), (1.53, .066, .038, .0725),
              (1.545, .0605, .039, .0735), (1.56, .057, .045, .0735), (1.58, .053, .050, .072)])


def necklace():
    """Twisted cord that lies on the skin just above the collar."""
    p = fresh().look('Necklace_Dye', (.80, .81, .83), .34, .35)
    n = 64
    t = np.linspace(0, 2 * np.pi, n + 1)
    y = 1.5425 - .0130 * np.cos(t) + .004 * np.sin(t) ** 2
    made = np.minimum(1.5 + (y - 1.5) / .60, 1.58)      # the game draws the neck shorter than it is modelled
    w, f, b = NECK(made) - np.array([[.0045], [0], [0]])
    d = np.where(np.cos(t) > 0, f, b)
    r = 1 / np.sqrt((np.sin(t) / w) ** 2 + (np.cos(t) / d) ** 2) + .0022
    path = np.stack([r * np.sin(t), y, r * np.cos(t) - .013 * (made - 1.5) / .105], 1) - (0, 1.515, .005)
    cord = Part('Necklace_Dye')
    up = np.stack([np.sin(t), 0 * t, np.cos(t)], 1)
    side = np.cross(np.gradient(path, axis=0), up)
    side /= np.linalg.norm(side, axis=1)[:, None]
    for k in range(2):
        turn = t * 22 + k * np.pi
        q = path + (up * np.cos(turn)[:, None] + side * np.sin(turn)[:, None]) * .0011
        cord.sweep(q, rod(.0014, 5), up=up)
    p.parts(cord)
    p.look('Clasp', (.50, .51, .54), .30, .9)
    p.solid(lambda x, y, z: capsule(x, y, z, (-.006, path[0, 1], path[0, 2] + .0008),
                                    (.006, path[0, 1], path[0, 2] + .0008), .0031),
            (-.012, path[0, 1] - .006, path[0, 2] - .006), (.012, path[0, 1] + .006, path[0, 2] + .007), .0010, 90, 1)
    p.save('zentrofal/Necklace.glb', relief=False)


if __name__ == '__main__':
    for what in sys.argv[sys.argv.index('--') + 1:] if '--' in sys.argv else ['mask', 'pouch', 'necklace']:
        {'mask': mask, 'pouch': pouch, 'necklace': necklace}[what]()
