"""The catcher's helmet with its cage, chest protector and leg guards.

blender -b --factory-startup --python catcher.py [-- helmet|chest|legs ...]
Worked in the wearer's axes (x to his left, y up, z to his front); the files look the other way.
"""
import os
import sys
import numpy as np

sys.path.insert(0, os.path.dirname(os.path.abspath(__file__)))
from fields import *
from piece import fresh
from parts import Part, rod, slab

HALF_TURN = np.array([-1.0, 1.0, -1.0])
SHELL, PAD, STRAP = (.075, .085, .10), (.020, .021, .024), (.012, .012, .013)
BLUE = {'Shell': (.018, .075, .30), 'Straps': (.010, .020, .055)}
STEEL = (.30, .31, .33)


def tube(part, points, r, n=6, steps=4, caps=True):
    part.sweep(spline(np.asarray(points, float), steps), rod(r, n), up=(0.02, 0.05, 1), caps=caps)


# ---- helmet: head centre at the origin ---------------------------------------------------

def skull(x, y, z):
    """Outside of the helmet without its openings."""
    dome = ellipsoid(x, y, z, (0, .020, -.040), (.111, .140, .134))
    jaw = ellipsoid(x, y, z, (0, -.040, -.012), (.106, .112, .126))
    return smin(dome, jaw, .035)


def window(x, y):
    """Distance to the edge of the face opening, in the plane before the face."""
    u, v = np.abs(x) / .084, (y + .018) / np.where(y > -.018, .078, .086)
    return ((u ** 2.8 + np.abs(v) ** 2.8) ** (1 / 2.8) - 1) * .08


def open_back(y, z, at):
    """The shell ends behind the ears, where the head is widest: it must come off to the front."""
    return at - .10 * np.maximum(y - .02, 0) ** 2 / .02 - z


def helmet_shell(x, y, z):
    s = skull(x, y, z)
    hole = np.where(z > -.01, window(x, y), .2)
    lip = .0045 * np.exp(-((hole - .006) / .006) ** 2)
    ridge = (.0035 * smooth(.020, .008, np.abs(x)) * smooth(.05, .09, y)
             + .003 * smooth(.004, .0, np.abs(np.abs(x) - .052) - .006) * smooth(.04, .08, y))
    ear = .004 * np.exp(-(np.hypot(y + .015, z + .035) / .026) ** 4) * (np.abs(x) > .07)
    seam = .0022 * np.exp(-((y + .030 - .25 * (z + .05)) / .0030) ** 2) * (z < .02)
    d = np.maximum(s - lip - ridge - ear + seam, -(s + .0065))
    d = smax(d, -hole, .003)
    # nape to chin
    d = smax(d, (-.060 - .36 * (z + .14)) - y, .003)
    d = smax(d, open_back(y, z, -.066), .004)
    for vx, vy in ((.030, .118), (.068, .092)):     # air slots over the brow
        slot = np.maximum(np.abs(np.abs(x) - vx) - .0045, np.abs(y - vy) - .016)
        d = np.where(z > -.01, smax(d, -slot, .003), d)
    hear = np.hypot(y + .015, z + .035) - .0075
    return np.where(np.abs(x) > .06, smax(d, -hear, .002), d)


def helmet_pads(x, y, z):
    s = skull(x, y, z) + .0070
    hole = np.where(z > -.01, window(x, y) - .002, .2)
    gap = .004 * np.exp(-((np.abs(x) - .045) / .003) ** 2) * (y > 0) + .004 * np.exp(-((y - .01) / .004) ** 2)
    d = np.maximum(s + gap, -(s + .012))
    d = smax(d, -hole, .004)
    d = smax(d, open_back(y, z, -.058), .004)
    return smax(d, (-.054 - .36 * (z + .14)) - y, .003)


def cage(a, b, out=0.0):
    """The bars lie on an egg before the face: a sideways, b upwards."""
    return np.stack([(.12 + out) * np.sin(a) * np.cos(b), -.015 + (.15 + out) * np.sin(b),
                     -.004 + (.158 + out) * np.cos(a) * np.cos(b)], -1)


def mount(a, b, deep=.002):
    """Where a bar that leaves the egg at (a, b) is screwed to the shell."""
    o = np.array([0, .3 * cage(a, b)[1], -.03])
    t = np.linspace(0, 1.2, 400)[:, None]
    p = o + (cage(a, b) - o) * t
    return p[np.argmax(skull(*p.T) > -deep)]


def bar(part, a, b, r, ends='ab'):
    """One bar along the egg; `ends` tells which of them turn back to the shell."""
    a, b = np.broadcast_arrays(np.asarray(a, float), b)
    p = cage(a, b)
    out = lambda k, n: mount(a[k] + .42 * (a[k] - a[n]) / max(abs(a[k] - a[n]), 1e-6) * (a[k] != a[n]),
                             b[k] + .35 * np.sign(b[k] - b[n]) * (a[k] == a[n]))
    if 'a' in ends:
        p = np.vstack([out(0, 1), p])
    if 'b' in ends:
        p = np.vstack([p, out(-1, -2)])
    tube(part, p, r, 6, 2)


def helmet():
    p = fresh().look('Shell', SHELL, .38)
    low, high = (-.135, -.165, -.190), (.135, .185, .150)
    p.solid(helmet_shell, low, high, .0022, 3400)
    bars = Part('Bars')
    wide = np.linspace(-1, 1, 11)
    bar(bars, wide * .90, .40 - .05 * np.abs(wide) ** 3, .0032)
    for b, r in ((-.10, .0032), (-.37, .0030), (-.66, .0032)):
        bar(bars, wide * 1.02, b - .03 * np.abs(wide) ** 3, r)
    bar(bars, wide * .62, -.93, .0030, '')
    for a in (-.62, .62):
        bar(bars, a, np.linspace(-.93, .92, 10), .0030, 'b')
    bar(bars, 0.0, np.linspace(-.93, -.10, 6), .0030, '')
    for s in (-1, 1):
        bar(bars, s * .24, np.linspace(.40, .92, 4), .0030, 'b')
        bar(bars, s * 1.0, np.linspace(-.69, .37, 6), .0030, '')
    p.look('Bars', STEEL, .42, .9).parts(bars)
    p.look('Padding', PAD, .9)
    p.solid(helmet_pads, low, high, .0026, 2100)
    # throat guard, hung from the lowest bar
    p.solid(lambda x, y, z: smax(box(x, y, z - .085 + x * x * 2.2, (0, -.168, 0),
                                     (.036 + .25 * (y + .168), .030, .0045), .004), -(y + .205), .004),
            (-.06, -.21, .03), (.06, -.125, .11), .0022, 260)
    # elastic harness over the hair
    straps = Part('Straps')
    a = np.linspace(np.pi / 2, .20, 9)
    for s in (-1, 1):
        for y0, y1 in ((.070, .034), (-.026, .006)):
            r = np.interp(a, [.2, 1.2, np.pi / 2], [.095, .096, .1005])
            path = np.stack([s * r * np.sin(a), np.interp(-a, [-np.pi / 2, -.2], [y0, y1]), -.052 - .113 * np.cos(a)],
                            1)
            straps.sweep(path, slab(.020, .0030, 2, .001), up=np.stack([s * np.sin(a), 0 * a, -np.cos(a)], 1))
    top = np.array([(0, .1555, -.060), (0, .1500, -.090), (0, .1290, -.125), (0, .0900, -.155), (0, .0450, -.166)])
    straps.sweep(spline(top, 3), slab(.022, .0030, 2, .001), up=spline(top - (0, .02, -.05), 3))
    p.look('Straps', STRAP, .9).parts(straps)
    p.solid(lambda x, y, z: box(x, y, z + .1665 - x * x * 4, (0, .022, 0), (.034, .032, .0055), .005),
            (-.045, -.02, -.18), (.045, .065, -.145), .0022, 160)
    return p


# ---- chest protector: body point (0, 1.30, 0.04) at the origin -----------------------------

CHEST = np.array([0, 1.30, .04])
# Its sides end where the thighs of a crouching man come up; between them it goes on.
EDGE = np.array([(.052, 1.425), (.080, 1.436), (.118, 1.438), (.150, 1.415), (.148, 1.37), (.153, 1.32), (.176, 1.27),
                 (.184, 1.21), (.178, 1.155),
                 (.155, 1.110), (.120, 1.080), (.086, 1.052), (.064, 1.010), (.050, .965), (.028, .940), (.0, .936)])
EDGE = np.vstack([[(0, 1.392), (.030, 1.400)], EDGE])


def chest_edge(x, y):
    return outline(np.abs(x), y, np.vstack([EDGE, [(-.05, .931), (-.05, 1.392)]]))


def ribs(x, y):
    """Distance to the nearest joint between the pads."""
    u = np.abs(x)
    d = np.full(np.shape(x), 1.0)
    side = .058 + .018 * smooth(1.0, 1.35, y)
    d = np.minimum(d, np.abs(u - side))
    for k in (1.345, 1.265, 1.185, 1.110, 1.040, .982):
        bow = k + np.where(u < side, .9 * (u / .06) ** 2 * .010, .010 - .42 * (u - side))
        d = np.minimum(d, np.abs(y - bow))
    return d


def chest_pads(x, y, z):
    t = trunk(x, y, z)
    r, e = ribs(x, y), chest_edge(x, y)
    thick = .0225 - .0125 * np.exp(-(r / .0065) ** 2) + .0035 * smooth(.075, .055, np.abs(x))
    thick = thick * (1 - .55 * smooth(-.022, 0, e))
    d = np.maximum(t - .005 - thick, .005 - t)
    d = smax(d, e * .95, .006)
    return np.maximum(d, -z)


def on_trunk(x, y, front, off):
    """Point at a distance off the shirt, straight before or behind it."""
    z = np.linspace(0, .25, 126)
    s = 1 if front else -1
    t = trunk(np.full(126, x), np.full(126, y), s * z)
    return np.array([x, y, s * np.interp(off, t, z)])


def harness(part, pts, up, wide=.030):
    part.sweep(spline(np.asarray(pts, float), 4), slab(wide, .0030, 2, .001), up=up)


def chest():
    p = fresh().look('Shell', SHELL, .62)
    low, high = np.array([-.205, .915, .0]) , np.array([.205, 1.455, .20])
    p.solid(chest_pads, low, high, .0026, 4200, 3)
    bound = Part('Binding')
    e = np.vstack([EDGE, (EDGE * (-1, 1))[::-1][1:-1]])
    e = spline(e, 2)
    rim = []
    for x, y in e:
        rim.append(on_trunk(x * .985, 1.18 + (y - 1.18) * .990, True, .0135))
    rim = np.array(rim + rim[:1])
    bound.sweep(rim, rod(.0058, 6, 1.3), up=(0, 0, 1))
    p.look('Binding', PAD, .85).parts(bound)
    straps = Part('Straps')
    for s in (-1, 1):
        over = [on_trunk(s * .100, 1.425, True, .012), (s * .100, 1.462, .100), (s * .099, 1.487, .070),
                (s * .098, 1.510, .034), (s * .096, 1.523, .0),
                (s * .093, 1.523, -.040), (s * .088, 1.508, -.078), (s * .080, 1.470, -.112), (s * .066, 1.41, -.142),
                (s * .042, 1.355, -.146), (s * .012, 1.30, -.140)]
        t = np.interp(np.arange((len(over) - 1) * 4 + 1) / 4, [0, 2, 4, 6, 8, 10],
                      np.radians([10, 35, 85, 130, 172, 180]))
        harness(straps, over, np.stack([0 * t, np.sin(t), np.cos(t)], 1))
        a = np.linspace(np.pi - .08, 1.02, 17)
        y = np.interp(a, [1.02, 1.6, np.pi], [1.165, 1.175, 1.29])
        w, f, b = TRUNK(y)
        w = w * np.interp(a, [1.02, 1.3, 1.7, 2.2], [1, .945, .945, 1])       # cloth gives way at the waist
        n, d = 2.6, np.where(np.cos(a) > 0, f, b)
        r = (np.abs(np.sin(a) / w) ** n + np.abs(np.cos(a) / d) ** n) ** (-1 / n) + .006
        q = np.stack([s * r * np.sin(a), y, r * np.cos(a)], 1)
        straps.sweep(q, slab(.030, .0030, 2, .001), up=np.stack([s * np.sin(a), 0 * a, np.cos(a)], 1))
    p.look('Straps', STRAP, .9).parts(straps)
    p.solid(lambda x, y, z: box(x, y, z + .137, (0, 1.30, 0), (.034, .030, .007), .006), (-.05, 1.25, -.155),
            (.05, 1.35, -.115), .0025, 160)
    return p


# ---- leg guard: knee at the origin, shin down -y -------------------------------------------

SHIN = .441
LEG = table([(-.47, .060, .085, .072), (-.44, .062, .080, .078), (-.40, .064, .068, .074), (-.34, .064, .061, .070),
             (-.26, .064, .057, .076), (-.16, .069, .058, .085),
             (-.08, .073, .064, .086), (0, .074, .071, .078), (.06, .077, .072, .086), (.12, .081, .073, .095)])


def leg(x, y, z):
    """The trouser leg along the shin."""
    w, f, b = LEG(y)
    d = np.where(z > 0, f, b)
    return (np.sqrt((x / w) ** 2 + (z / d) ** 2) - 1) * np.minimum(w, d)


def lames(y, at, high):
    """Overlapping plates: each stands out at its lower edge."""
    out = 0 * y
    for a in at:
        t = (a + high - y) / high
        out = np.where((t >= 0) & (t < 1), .006 * t, out)
    return out


def guard_shell(x, y, z):
    t = leg(x, y, z)
    turn = np.abs(np.arctan2(x, z))
    knee = smooth(-.085, -.060, y)
    step = np.where(y > -.075, lames(y, (-.070, -.018, .034), .052)
                    + .010 * np.exp(-(np.hypot(x, y - .008) / .038) ** 4), 0)
    shin = (.006 * smooth(.020, .009, np.abs(x)) + .0040 * np.exp(-((np.abs(x) - .040) / .006) ** 2)
            - .002 * np.exp(-((np.abs(x) - .024) / .003) ** 2))
    cross = .0030 * np.exp(-((y + .175) / .006) ** 2) + .0030 * np.exp(-((y + .275) / .006) ** 2)
    thick = .011 + step + (1 - knee) * (shin - cross)
    d = np.maximum(t - .004 - thick, .006 - t)
    reach = np.interp(y, [-.43, -.38, -.25, -.12, -.07, -.03, .05, .086], [.80, 1.20, 1.30, 1.30, 1.15, 1.45, 1.30, .9])
    d = smax(d, (turn - reach) * .065, .005)
    d = smax(d, y - .088 + x * x * 4, .005)
    return smax(d, -.415 - y - x * x * 9, .005)


def instep(x, y, z):
    """Flap over the laces of the shoe, hinged below the shin plate."""
    way = line(z + x * x * 5, y + x * x * 7, [(.074, -.394), (.100, -.417), (.132, -.435), (.160, -.445)])
    rib = .002 * np.cos(z * 330)
    d = way - .0060 - rib
    return smax(d, np.abs(x) - (.056 - .10 * np.maximum(z - .10, 0)), .005)


def legs(s):
    p = fresh().look('Shell', SHELL, .42)
    p.solid(guard_shell, (-.10, -.44, -.05), (.10, .10, .115), .0023, 3000)
    p.solid(instep, (-.07, -.50, .04), (.07, -.37, .195), .0022, 520)
    p.look('Padding', PAD, .9)

    def lining(x, y, z):
        t = leg(x, y, z)
        turn = np.abs(np.arctan2(x, z))
        d = np.maximum(t - .0075, .001 - t)
        reach = np.interp(y, [-.43, -.38, -.25, -.12, -.07, -.03, .05, .095],
                          [.90, 1.30, 1.42, 1.42, 1.30, 1.55, 1.42, 1.0])
        return smax(smax(d, (turn - reach) * .065, .003), np.maximum(y - .098 + x * x * 4, -.430 - y), .003)
    p.solid(lining, (-.10, -.45, -.05), (.10, .11, .105), .0026, 900)
    belts = Part('Straps')
    a = np.linspace(1.25, 2 * np.pi - 1.25, 15)
    for y, drop in ((-.045, .012), (-.150, .0), (-.255, .0), (-.365, .010)):
        w, f, b = LEG(np.full(15, y))
        r = (1 / np.sqrt((np.sin(a) / w) ** 2 + (np.cos(a) / np.where(np.cos(a) > 0, f, b)) ** 2)
             + np.interp(a, [1.25, 1.6, 4.7, 5.03], [.010, .0035, .0035, .010]))
        path = np.stack([r * np.sin(a), y + drop * np.sin((a - 1.25) / 3.78 * np.pi), r * np.cos(a)], 1)
        out = np.stack([np.sin(a), 0 * a, np.cos(a)], 1)
        belts.sweep(path, slab(.024, .0030, 2, .001), up=out)
    p.look('Straps', STRAP, .9).parts(belts)
    # clips on the outer side
    for y in (-.045, -.150, -.255, -.365):
        w = LEG(np.array([y]))[0][0]
        p.solid(lambda x, yy, z: box(x, yy, z, (s * (w + .0085), y, -.006), (.0045, .0135, .017), .003),
                (s * (w + .0085) - .008, y - .018, -.028), (s * (w + .0085) + .008, y + .018, .016), .0018, 60)
    return p


def both(stem):
    """The plain set, and the blue one of the shop: same forms, other colours."""
    return {'player/catcher_modern_v3/%s.glb' % stem: None, 'player/catcher_rare/%s.glb' % stem: BLUE}


def main(what):
    if 'helmet' in what:
        helmet().save(both('catcher_helmet_mobile'), lambda q: q * HALF_TURN)
    if 'chest' in what:
        chest().save(both('chest_protector_mobile'), lambda q: (q - CHEST) * HALF_TURN)
    if 'legs' in what:
        for side, s in (('left', 1), ('right', -1)):
            legs(s).save(both('leg_guard_%s_mobile' % side), lambda q: q * HALF_TURN)


if __name__ == '__main__':
    main(sys.argv[sys.argv.index('--') + 1:] if '--' in sys.argv else ['helmet', 'chest', 'legs'])
