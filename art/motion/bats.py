"""Swings and stances with a bat."""
import numpy as np
from rig import Clip, Dir, Pose, curve, q2m, soften, sstep, unit

A = np.array


BAT = .809                                      # knob to tip


def swing():
    """Left-handed, facing the plate (+z), pitcher at -x. The bat leads: its line is keyed, both hands follow it."""
    L, T = 76/30, .66
    c = Clip('BatterSwing', L, shots=(0, .3, .467, .533, .6, .667, .733, .833, 1.0, 1.4), lag=(0, .0, 0), blur=.010, contact=T, bat=True, step=1.5, top=2.3, file='batter_motion.json')
    # lead foot (right) lifts, strides, lands before the hips turn; back foot spins on its toes
    c.key(0, fR=(-.34, 0, .02, -8), fL=(.36, 0, -.01, 4), frR=(3, -8, 0), frL=(0, 4, 0), kL=10, kR=8)
    c.key(.12, fR=(-.34, 0, .02, -8), frR=(10, -8, 0)).key(.30, fR=(-.27, .12, .04, 2), frR=(20, 2, 0)).key(.46, fR=(-.39, .0, .02, -22), frR=(8, -22, 0)).key(.52, fR=(-.39, 0, .02, -22), frR=(0, -24, 0)).key(.9, frR=(0, -30, 0)).key(L, fR=(-.39, 0, .02, -22), frR=(0, -30, 0))
    c.key(.48, frL=(2, 4, 0)).key(.58, frL=(26, -28, 0)).key(T, frL=(42, -56, 0)).key(.82, frL=(56, -78, 0)).key(1.2, frL=(54, -80, 0)).key(L, fL=(.36, 0, -.01, 4), frL=(48, -74, 0))
    for t, p, h, ch in ((0, (.0, .88, -.05), (11, 10, 0), (15, 26, 0)), (.18, (.04, .88, -.05), (11, 16, 0), (14, 32, 0)), (.34, (.07, .87, -.05), (11, 20, -2), (14, 36, -2)), (.46, (.005, .845, -.02), (12, 10, 0), (17, 35, 2)),
                        (.54, (-.02, .84, .03), (12, -20, 2), (24, 10, 4)), (.60, (-.035, .85, .045), (11, -46, 3), (25, -12, 6)), (T, (-.04, .865, .05), (9, -66, 3), (22, -34, 7)),
                        (.74, (-.045, .875, .04), (5, -80, 2), (14, -66, 7)), (.90, (-.05, .88, .02), (0, -88, 0), (4, -104, 3)), (1.12, (-.05, .885, .01), (-2, -90, 0), (-2, -120, 0)), (1.6, (-.05, .885, .0), (-1, -88, 0), (-1, -116, 0)), (L, (-.05, .89, .0), (1, -84, 0), (2, -108, 0))):
        c.key(t, pel=p, pelr=h, chr=ch)
    for t, a in ((0, (5, -60, 0)), (.34, (7, -56, 0)), (.46, (10, -54, 0)), (T, (26, -42, 0)), (.85, (20, -60, 0)), (1.3, (2, -84, 0)), (L, (0, -88, 0))):
        c.key(t, hdr=a)
    # bat: bottom wrist and direction of the barrel, in model space
    a = unit((-.06, -.14, 1))
    w = A([-.05, .91, .91]) - a*(.74*BAT-.08)
    keys = [(0, (.27, 1.32, .20), (.20, .82, -.50)), (.18, (.31, 1.32, .18), (.14, .84, -.50)), (.34, (.38, 1.33, .11), (.02, .80, -.58)), (.46, (.38, 1.32, .10), (.14, .74, -.66)), (.53, (.28, 1.23, .18), (.70, .42, -.58)),
            (.585, (.14, 1.10, .29), (.98, .02, .02)), (.625, (.045, 1.02, .38), (.62, -.13, .77)), (T, tuple(w), tuple(a)), (.70, (-.16, 1.01, .42), (-.70, -.10, .70)), (.75, (-.31, 1.09, .30), (-.97, .10, -.18)), (.82, (-.40, 1.24, .12), (-.50, .36, -.78)),
            (.92, (-.36, 1.40, -.06), (.28, .38, -.88)), (1.06, (-.28, 1.46, -.14), (.80, .08, -.60)), (1.22, (-.26, 1.45, -.16), (.87, -.05, -.50)), (1.8, (-.265, 1.43, -.155), (.86, -.04, -.51)), (L, (-.275, 1.40, -.14), (.84, .0, -.54))]
    c.batkeys = [(t, np.concatenate([p, unit(v)])) for t, p, v in keys]
    c.key(0, aL=Dir((.6, -.5, .3), (-.3, .5, .6)), aR=Dir((-.2, -.4, .7), (.4, .5, .4)), grip=1.0)
    plan_hold(c)
    c.after = bat_hands
    return [c]


def bat_hands(c, p, t, held, last=None):
    """Both hands on the bat. held False: wrists on the bat's line (as stored); True: palms closed on the handle (as seen).
    last: the step before, while the swing is planned; later the planned elbow and hand angles are read."""
    v = curve(c.batkeys, A([t]), None, 'cubic')[0]
    w, a = v[:3], unit(v[3:])
    knob = w - a*.08
    p.bat, p.miss, p.plan = (knob, a), 0, {}
    for d, up in (('R', .08), ('L', .17)):
        g = knob + a*(up+.01)
        sh = p.O['UpperArm.'+d]
        # elbows hang; the back one stands off while the bat is up and comes in front of the chest after the ball
        through = sstep(.62, .86, t)
        pole = A([.75-.45*through, -.45-.2*through, -.45+1.2*through]) if d == 'L' else A([-.45, -.50, .72])
        arm = unit(g - sh)
        for _ in range(3 if last is not None else 1):
            if last is None:
                k, n = c.hold[d](t)
            else:
                k, n = None, arm - a*(arm @ a)
                if d in last:
                    m = last[d][1]
                    n = n + (4 if d == 'R' or t > .85 else .8)*unit(m - a*(m @ a))       # a hand does not turn over where arm and bat are in line
            n = unit(unit(n - a*(n @ a)) + .35*a)
            x = unit(a - n*(a @ n))*(1 if d == 'R' else -1)
            H = np.stack([x, n, np.cross(x, n)], 1)
            goal = g - n*.085 - H[:, 2]*.02 if held else knob + a*up
            u, f, hq = p.settle(d, goal, pole, H, k, last[d][0] if last and d in last else None)
            arm = unit(.6*(p.C @ f) + .4*unit(g-sh))
        p.plan[d] = (p.swing, n)
        p.miss = max(p.miss, p.missed)
        p.clavicle(d, u)
        U, F = p.arm_frames(d, u, f)
        p.set_arm(d, U, F, F @ q2m(hq))


def plan_hold(c):
    """Elbow angle and hand direction through the whole swing, chosen step after step and then smoothed."""
    last, rows = {}, {'L': [], 'R': []}
    T = np.arange(0, c.length+1e-6, 1/60)
    for t in T:
        if t > 1.22:                                # the finish is held
            for d in 'LR':
                rows[d].append(rows[d][-1])
            continue
        p = Pose({k: v[0] if v.shape[1] > 1 else v[0, 0] for k, v in c.sample(A([t])).items()})
        p.clavicle('L', A([.6, -.5, .5]))
        p.clavicle('R', A([-.6, -.5, .5]))
        bat_hands(c, p, t, True, last)
        last = p.plan
        for d in 'LR':
            rows[d].append([last[d][0], *last[d][1]])

    def reader(r):
        y = soften(A(r, float), 2.5, False)
        return lambda t: (lambda v: (v[0], v[1:]))(A([np.interp(t, T, y[:, i]) for i in range(4)]))
    c.hold = {d: reader(r) for d, r in rows.items()}


ALL = (swing,)
