"""The gear of the shop that players wear: bands, guards, glasses, cleats.

blender -b --factory-startup --python worn.py [-- name of a file ...]
A surface whose name contains Dye takes the bought colour, so it is made near white here.
"""
import os
import sys
import numpy as np

sys.path.insert(0, os.path.dirname(os.path.abspath(__file__)))
from fields import *
from piece import fresh
from parts import Part, rod, slab

DYE, BLACK, WHITE, STEEL = (.82, .82, .82), (.020, .020, .023), (.74, .74, .72), (.45, .46, .48)
PIECES = {}


def piece(make):
    PIECES[make.__name__] = make
    return make


def save(p, name, size=512, relief=True):
    p.save('equipment_0240/%s.glb' % name, size=size, relief=relief)


# ---- hand: y from the wrist to the middle finger, x to the thumb, alike towards +z and -z -------------------

WRIST = (.006, .0345, .0350)          # the forearm leaves the hand a little to the thumb's side


def barrel(x, y, z, half, swell=.0, r=WRIST, edge=.006):
    """Solid round band: whatever wrist is in it, no gap shows."""
    u, w = (x - r[0]) / r[1], z / r[2]
    d = (np.sqrt(u * u + w * w) - 1) * r[2] - swell
    return smax(d, np.abs(y) - half, edge)


def band(name, half, swell, knit):
    p = fresh().look('Band_Dye', DYE, .95)
    p.solid(lambda x, y, z: barrel(x, y, z, half, swell + knit(np.arctan2(z, x - WRIST[0]), y)),
            (-.045, -half - .006, -.052), (.057, half + .006, .052), .0013, 900, 1)
    save(p, name)


def terry(a, y):
    return .0007 * np.cos(a * 40) + .0006 * np.cos(y * 1300)


@piece
def wrist_short():
    band('wrist_short', .025, .0045, terry)


@piece
def wrist_long():
    band('wrist_long', .045, .0045, terry)


@piece
def wrist_tape():
    band('wrist_tape', .0225, .0022, lambda a, y: .0011 * (((y / .0075 + a / (2 * np.pi)) % 1.0) - .5))


@piece
def glove_details():
    p = fresh().look('Cuff_Dye', DYE, .80)
    stitch = lambda y: -.0008 * np.exp(-((np.abs(y) - .0155) / .0011) ** 2)
    p.solid(lambda x, y, z: barrel(x, y + .009, z, .026, .0030 + .0015 * smooth(0, .016, y) + stitch(y + .014),
                                   edge=.003), (-.044, -.042, -.048), (.057, .024, .048), .0014, 700, 1)
    strap = Part('Strap')
    a = np.linspace(0, 2 * np.pi + .12, 46)          # its end lies over its beginning
    path = np.stack([WRIST[0] + np.cos(a) * (WRIST[1] + .0050), -.014 + 0 * a, np.sin(a) * (WRIST[2] + .0050)], 1)
    strap.sweep(path, slab(.021, .0022, 2, .0008), up=np.stack([np.cos(a), 0 * a, np.sin(a)], 1))
    p.look('Strap', BLACK, .85).parts(strap)
    for s in (-1, 1):
        p.solid(lambda x, y, z: box(x, y, z, (WRIST[0] + .002, -.014, s * (WRIST[2] + .0056)), (.016, .0115, .0022),
                                    .002),
                (-.014, -.030, s * .041 - .006), (.030, .002, s * .041 + .006), .0012, 60, 1)
    save(p, 'glove_details')


@piece
def sliding_mitt():
    """Stiff padded mitt round the whole hand."""
    p = fresh().look('Mitt_Dye', DYE, .72)

    def pad(x, y, z):
        wide = np.interp(y, [-.02, .02, .08, .15, .205, .225], [.041, .048, .062, .063, .056, .040])
        thick = np.interp(y, [-.02, .02, .07, .12, .20, .225], [.036, .034, .040, .036, .022, .012])
        d = ((np.abs((x - .006) / wide) ** 2.8 + np.abs(z / thick) ** 2.6) ** (1 / 2.7) - 1) * np.minimum(wide, thick)
        quilt = np.minimum(np.abs(np.abs(x - .006) - .021), np.minimum(np.abs(y - .075), np.abs(y - .150)) * 1.3)
        d = d + .0028 * np.exp(-(quilt / .0028) ** 2) * (np.abs(z) > .010)
        d = d - .0022 * np.exp(-((np.abs(x - .006) - wide * .93) / .006) ** 2)         # stiff rim
        return smax(smax(d, y - .222, .008), -.018 - y, .004)
    p.solid(pad, (-.070, -.026, -.050), (.082, .232, .050), .0021, 2200, 2)
    strap = Part('Strap')
    a = np.linspace(0, 2 * np.pi, 29)
    r = (np.abs(np.cos(a) / .0475) ** 2.7 + np.abs(np.sin(a) / .0385) ** 2.7) ** (-1 / 2.7)
    strap.sweep(np.stack([.006 + np.cos(a) * r, .004 + 0 * a, np.sin(a) * r], 1), slab(.026, .0028, 2, .001),
                up=np.stack([np.cos(a), 0 * a, np.sin(a)], 1))
    p.look('Strap', BLACK, .85).parts(strap)
    save(p, 'sliding_mitt')


# ---- forearm: y from the elbow to the hand, z to the front, pad on the outside (-z) ---------------------------

def elbow(name, low, high, thick, belts, lames):
    p = fresh().look('Guard_Dye', DYE, .45)

    def arm(x, y, z):
        w = np.interp(y, [-.06, .02, .10, .16], [.0440, .0425, .0350, .0285])
        d = np.interp(y, [-.06, .02, .10, .16], [.0500, .0490, .0400, .0330])
        return (np.sqrt((x / w) ** 2 + (z / d) ** 2) - 1) * np.minimum(w, d)

    def shell(off, deep, grow):
        def field(x, y, z):
            t = arm(x, y, z)
            turn = np.abs(np.arctan2(x, -z))
            step = (sum(.0035 * np.clip((k + .030 - y) / .030, 0, 1) * (y > k) for k in lames)
                    + .003 * np.exp(-(turn / .16) ** 2) if grow == 0 else 0)
            d = np.maximum(t - off - deep - step, off - t)
            reach = (1.75 if grow else 1.60) - .35 * np.abs((y - (low + high) / 2) / (high - low) * 2) ** 3
            d = smax(d, (turn - reach) * .045, .004)
            return smax(d, np.maximum(y - high, low - y) - grow, .005)
        return field
    lo, hi = (-.068, low - .012, -.078), (.068, high + .012, .030)
    p.solid(shell(.0065, thick, 0), lo, hi, .0019, 1100, 2)
    p.look('Padding', BLACK, .92).solid(shell(.0015, .0065, .004), lo, hi, .0019, 600, 2)
    straps = Part('Strap')
    a = np.linspace(-1.75, 1.75, 17)
    for y in belts:
        w = np.interp(y, [-.06, .02, .10, .16], [.0440, .0425, .0350, .0285])
        d = np.interp(y, [-.06, .02, .10, .16], [.0500, .0490, .0400, .0330])
        off = np.interp(np.abs(a), [0, 1.3, 1.75], [.0025, .0030, .0105])
        straps.sweep(np.stack([np.sin(a) * (w + off), y + 0 * a, np.cos(a) * (d + off)], 1),
                     slab(.022, .0024, 2, .0008), up=np.stack([np.sin(a), 0 * a, np.cos(a)], 1))
    p.look('Strap', BLACK, .9).parts(straps)
    save(p, name)


@piece
def elbow_compact():
    elbow('elbow_compact', -.050, .055, .0075, (.004,), (-.030, .010))


@piece
def elbow_wrap():
    elbow('elbow_wrap', -.055, .130, .0065, (-.018, .088), (-.035, .010, .055, .095))


# ---- head, legs, feet: the wearer's axes ----------------------------------------------------------------------

@piece
def sunglasses():
    """Wrap-around pair; the origin lies between the lenses."""
    p = fresh()
    bow = lambda t: np.stack([.0775 * np.sin(t) / np.sin(1.12), .0015 + 0 * t,
                              -.052 * (1 - np.cos(t)) / (1 - np.cos(1.12))], 1)
    out = lambda t: np.stack([np.sin(t * .9), 0 * t, np.cos(t * .9)], 1)
    frame, lens = Part('Frame_Dye'), Part('Lens')
    t = np.linspace(-1.12, 1.12, 25)
    frame.sweep(bow(t) + (0, .0175, .0006), slab(.0058, .0042, 1, .0014), up=out(t),
                taper=np.interp(np.abs(t), [0, 1.12], [1, 1.25]))
    for s in (-1, 1):
        k = s * np.linspace(.085, 1.10, 13)[::s]
        size = np.interp(np.abs(k), [.085, .16, .30, .70, .95, 1.10], [.30, .66, .92, 1.0, .80, .50])
        high = .039 * size
        lens.sweep(bow(k) + np.stack([0 * k, .0165 - high / 2, 0 * k], 1), slab(.039, .0016, 3, .0006), up=out(k),
                   taper=size, caps=True)
        side = spline(np.array([(s * .0775, .0185, -.051), (s * .0825, .0165, -.075), (s * .0865, .0125, -.110),
                                (s * .0870, .0070, -.132), (s * .0850, -.0100, -.147)]), 3)
        frame.sweep(side, slab(.0062, .0030, 1, .001), up=(s, 0, .05),
                    taper=np.interp(np.linspace(0, 1, len(side)), [0, .2, 1], [1.3, 1, .8]), caps=True)
        frame.sweep(spline(np.array([(s * .0045, .0155, .0012), (s * .0075, .0040, -.0010),
                                     (s * .0105, -.0050, -.0050)]), 2), rod(.0017, 5), up=(0, 0, 1), caps=True)
    p.look('Frame_Dye', DYE, .35).parts(frame).look('Lens', (.010, .012, .015), .10).parts(lens)
    save(p, 'sunglasses', relief=False)


SHOE = table([(-.150, .006, .040), (-.145, .018, .070), (-.130, .031, .104), (-.105, .0375, .122), (-.045, .0385, .124),
              (-.020, .0405, .113), (.010, .0440, .101), (.040, .0485, .090),
              (.070, .0500, .078), (.100, .0475, .066), (.125, .0400, .056), (.142, .0270, .046), (.153, .0080, .030)])


def cleats(name, collar):
    """One symmetric shoe on its studs; the ankle stands 0.06 behind the origin."""
    p = fresh().look('Shoe_Dye', DYE, .55)

    def upper(x, y, z):
        w, t = SHOE(z)
        t = np.maximum(t, np.where((z < -.035), collar, 0) * smooth(-.150, -.128, z))
        lean = 1 - .22 * np.clip((y - .06) / .08, 0, 1) * (z < -.02)
        d = ((np.abs(x) / (w * lean)) ** 2.5 + np.abs((y - .012) / (t - .012)) ** 2.7) ** (1 / 2.6) - 1
        d = d * np.minimum(w, .05)
        cap = line(z, y, [(.092, .010), (.084, .040), (.078, .090)])
        heel = line(z, y, [(-.108, .010), (-.112, .060), (-.100, .130)])
        vamp = np.abs(np.abs(x) - .0175 - .10 * np.maximum(-z, 0)) + 9 * (np.abs(z - .005) > .058)
        d = d + .0013 * np.exp(-(np.minimum(np.minimum(cap, heel), vamp) / .0016) ** 2)
        mouth = ellipsoid(x, y, z, (0, collar + .004, -.078), (.0300, .030, .0420))
        return smax(smax(smax(d, np.abs(z - .0015) - .1525, .010), .017 - y, .002), -mouth, .004)
    p.solid(upper, (-.055, .010, -.156), (.055, collar + .008, .158), .0021, 2100, 2)
    laces = Part('Laces')
    for k in range(6):
        z = -.036 + .0155 * k
        top = SHOE(z)[1]
        x = np.linspace(-1, 1, 7) * .0175
        laces.sweep(np.stack([x, top + .0026 - (x / .0175) ** 2 * .0048, z + .004 * x / .0175 * (-1) ** k], 1),
                    rod(.0021, 5, .7), up=(0, 1, .3))
    p.look('Laces', WHITE, .85).parts(laces)

    def guard(x, y, z):
        """Rubber round the toe and a firm heel."""
        toe = np.maximum(.030 + .40 * (z - .100), .024 + .12 * np.clip(z - .04, 0, 1))
        heel = .030 + .075 * smooth(-.085, -.118, z)
        edge = y - np.where(z > .04, toe, np.where(z < -.07, heel, .027))
        skin = upper(x, y, z)
        return smax(np.maximum(skin - .0028, -(skin + .0030)), edge, .0035)
    p.look('Guard', BLACK, .60).solid(guard, (-.057, .010, -.160), (.056, .112, .161), .0020, 1300, 2)

    def sole(x, y, z):
        w, _ = SHOE(z)
        d = np.abs(x) - w * 1.03 - .0015
        return smax(smax(d, np.abs(z - .0015) - .1545, .010), np.abs(y - .0150) - .0055, .002)
    p.look('Sole', WHITE, .7).solid(sole, (-.057, .005, -.158), (.057, .025, .160), .0020, 620, 1)
    studs = Part('Studs')
    for x, z in ((-.027, .045), (.027, .045), (-.026, .090), (.026, .090), (0, .122), (0, .020), (-.021, -.075),
                 (.021, -.075), (0, -.118)):
        studs.sweep([(x - .0075, .0052, z), (x, .0052, z), (x + .0075, .0052, z)], slab(.0104, .0022, 1, .0006),
                    up=(0, 0, 1), caps=True)
    p.look('Studs', STEEL, .35, .9).parts(studs)
    save(p, name, 1024)


@piece
def cleats_low():
    cleats('cleats_low', .116)


@piece
def cleats_mid():
    cleats('cleats_mid', .150)


@piece
def ankle_sock():
    p = fresh().look('Sock', (.70, .70, .68), .95)
    p.solid(lambda x, y, z: smax((np.sqrt((x / .0350) ** 2 + ((z + .012) / .0430) ** 2) - 1) * .036
                                 + .0006 * np.cos(np.arctan2(x, z + .012) * 44), np.abs(y - .115) - .060, .004),
            (-.040, .050, -.060), (.040, .180, .036), .0016, 700, 1)
    save(p, 'ankle_sock')


@piece
def shin_guard():
    """Batter's guard: one shell before the shin, roomy enough for either leg."""
    p = fresh().look('Guard_Dye', DYE, .42)

    def leg(x, z):
        d = np.where(z > 0, .064, .088)
        return (np.sqrt((x / .0715) ** 2 + (z / d) ** 2) - 1) * .066

    def shell(off, deep, grow):
        def field(x, y, z):
            t, turn = leg(x, z), np.abs(np.arctan2(x, z))
            rib = (.0055 * smooth(.020, .008, np.abs(x)) + .0030 * np.exp(-((np.abs(x) - .038) / .005) ** 2)
                   - .0025 * np.exp(-((np.abs(y - .02) - .062) / .003) ** 2) if grow == 0 else 0)
            d = np.maximum(t - off - deep - rib, off - t)
            reach = 1.18 - .30 * np.clip(np.abs(y) / .15, 0, 1) ** 3
            d = smax(d, (turn - reach - grow * 12) * .066, .005)
            return smax(d, np.maximum(y - .148 + 5 * x * x, -.148 - y + 7 * x * x) - grow, .006)
        return field
    lo, hi = (-.100, -.160, -.020), (.100, .162, .100)
    p.solid(shell(.0085, .0065, 0), lo, hi, .0023, 1500, 2)
    p.look('Padding', BLACK, .92).solid(shell(.0015, .0085, .005), lo, hi, .0023, 800, 2)
    straps = Part('Strap')
    a = np.linspace(1.05, 2 * np.pi - 1.05, 19)
    for y in (-.085, .080):
        off = np.interp(a, [1.05, 1.5, 4.78, 5.23], [.013, .004, .004, .013])
        d = np.where(np.cos(a) > 0, .064, .088)
        r = 1 / np.sqrt((np.sin(a) / np.interp(y, [-.085, .080], [.0665, .0715])) ** 2 + (np.cos(a) / d) ** 2) + off
        straps.sweep(np.stack([r * np.sin(a), y + 0 * a, r * np.cos(a)], 1), slab(.030, .0026, 2, .001),
                     up=np.stack([np.sin(a), 0 * a, np.cos(a)], 1))
    p.look('Strap', BLACK, .9).parts(straps)
    save(p, 'shin_guard')


@piece
def foot_guard():
    """Plate over the instep: z away from the foot, y towards the leg."""
    p = fresh().look('Guard_Dye', DYE, .42)

    def plate(lift, thick, grow):
        def field(x, y, z):
            s = (.026 + .42 * y + 1.2 * y * y - 9 * x * x + lift
                 + (.0022 * np.cos(y * 260) + .003 * smooth(.016, .008, np.abs(x)) if grow == 0 else 0))
            d = (np.abs(z - s) - thick) * .86
            wide = np.interp(y, [-.075, -.03, .03, .06], [.030, .043, .040, .030]) + grow
            return smax(smax(d, np.abs(x) - wide, .004), np.maximum(y - .058, -.072 - y) - grow, .005)
        return field
    lo, hi = (-.052, -.082, -.030), (.052, .068, .075)
    p.solid(plate(.006, .0036, 0), lo, hi, .0016, 1100, 2)
    p.look('Padding', BLACK, .92).solid(plate(.0, .0030, .003), lo, hi, .0016, 600, 2)
    save(p, 'foot_guard')


@piece
def arm_sleeve():
    """Compression sleeve as it lies in the shop."""
    p = fresh().look('Sleeve_Dye', DYE, .85)

    def tube(x, y, z):
        r = np.interp(y, [-.225, -.12, .0, .10, .225], [.030, .038, .044, .046, .056])
        d = np.sqrt(x * x + (z / .86) ** 2) - r
        seam = (.0012 * np.exp(-((x - .35 * r) / .0012) ** 2) * (z > 0)
                - .0012 * np.exp(-((np.abs(y) - .212) / .002) ** 2))
        d = np.maximum(d + seam, -(d + .0035))
        return smax(d, np.abs(y) - .225, .002)
    p.solid(tube, (-.062, -.232, -.056), (.062, .232, .056), .0019, 1300, 1)
    save(p, 'arm_sleeve')


if __name__ == '__main__':
    for what in sys.argv[sys.argv.index('--') + 1:] if '--' in sys.argv else PIECES:
        PIECES[what]()
