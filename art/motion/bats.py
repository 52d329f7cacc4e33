"""Swings and stances with a bat."""
import functools
import grips
import numpy as np
from rig import ORG, REST, SK, Clip, Dir, Pose, arc, curve, q2m, rot, soften, sstep, unit, wrist_turn

A = np.array


BAT = .809                                      # knob to tip
BAT_KNOB = A([-.6707, .9991, .1787])            # the coach's bat in the right hand of the rest pose
BAT_AXIS = unit(A([-.0543, 1.2528, .6369]) - BAT_KNOB)


@functools.cache
def swing():
    """Left-handed, facing the plate (+z), pitcher at -x. The bat leads: its line is keyed, both hands follow it."""
    L, T = 76/30, .66
    c = Clip(
        'BatterSwing', L, shots=(0, .3, .467, .533, .6, .667, .733, .833, 1.0, 1.4), lag=(0, .0, 0), blur=.010,
        contact=T, back=1.5, bat=True, step=1.5, top=2.3, file='batter_motion.json')
    # lead foot (right) lifts, strides, lands before the hips turn; back foot spins on its toes
    c.key(0, fR=(-.34, 0, .02, -8), fL=(.36, 0, -.01, 4), frR=(3, -8, 0), frL=(0, 4, 0), kL=10, kR=8)
    c.key(.12, fR=(-.34, 0, .02, -8), frR=(10, -8, 0))
    c.key(.30, fR=(-.27, .12, .04, 2), frR=(20, 2, 0))
    c.key(.46, fR=(-.39, .0, .02, -22), frR=(8, -22, 0))
    c.key(.52, fR=(-.39, 0, .02, -22), frR=(0, -23, 0))
    c.key(.9, frR=(0, -26, 0))
    c.key(1.86, fR=(-.39, 0, .02, -22), frR=(0, -26, 0))
    c.key(2.02, fR=(-.36, .04, .02, -14), frR=(8, -14, 0))
    c.key(2.18, fR=(-.34, 0, .02, -8), frR=(0, -8, 0))
    c.key(L, fR=(-.34, 0, .02, -8), frR=(3, -8, 0))
    c.key(.48, frL=(2, 4, 0))
    c.key(.58, frL=(26, -28, 0))
    c.key(T, frL=(42, -56, 0))
    c.key(.82, frL=(56, -78, 0))
    c.key(1.45, frL=(56, -80, 0))
    c.key(1.70, frL=(34, -44, 0))
    c.key(1.92, frL=(4, -2, 0))
    c.key(L, fL=(.36, 0, -.01, 4), frL=(0, 4, 0))
    for t, p, h, ch in (
            (0, (.0, .88, -.05), (11, 10, 0), (14, 10, 0)),
            (.18, (.04, .88, -.05), (11, 16, 0), (13, 14, 0)),
            (.34, (.07, .87, -.05), (11, 20, -2), (13, 24, -2)),
            (.46, (.005, .845, -.02), (12, 10, 0), (14, 27, 1)),
            (.54, (-.02, .84, .03), (12, -20, 2), (18, 10, 3)),
            (.60, (-.035, .85, .045), (11, -46, 3), (24, -13, 5)),
            (T, (-.04, .865, .05), (9, -66, 3), (20, -36, 7)),
            (.74, (-.045, .875, .04), (5, -80, 2), (30, -56, 7)),
            (.90, (-.05, .88, .02), (0, -88, 0), (4, -69, 3)),
            (1.12, (-.05, .885, .01), (-2, -90, 0), (-2, -120, 0)),
            (1.42, (-.045, .885, .0), (-1, -86, 0), (0, -114, 0)),
            (1.68, (-.02, .90, .0), (3, -48, 0), (6, -58, 0)),
            (1.95, (.01, .90, -.02), (7, -8, 0), (10, 0, 0)),
            (2.25, (.0, .885, -.045), (10, 8, 0), (13, 8, 0)),
            (L, (.0, .88, -.05), (11, 10, 0), (14, 10, 0))):
        c.key(t, pel=p, pelr=h, chr=ch)
    c.key(0, hdr=(0, -90, 0))                       # the game keeps his eyes on the pitcher
    # bat: bottom wrist and direction of the barrel, in model space
    a = unit((-.12, .13, .98))
    w = A([-.05, .895, .90]) - a*(.74*BAT-.08)
    keys = [
        (0, (.355, 1.255, .345), (-.09, .78, -.62)),
        (.18, (.385, 1.30, .31), (-.12, .76, -.64)),
        (.34, (.385, 1.365, .315), (-.10, .73, -.67)),
        (.46, (.30, 1.395, .345), (-.20, .79, -.58)),
        (.53, (.215, 1.305, .44), (-.08, .87, -.49)),
        (.585, (.205, .98, .485), (.45, .87, .20)),
        (.625, (.09, .845, .435), (.50, .42, .76)),
        (T, tuple(w), tuple(a)),
        (.70, (-.205, .84, .51), (-.56, .49, .66)),
        (.75, (-.46, 1.13, .45), (-.35, .93, -.12)),
        (.82, (-.495, 1.43, .08), (.20, .45, -.86)),
        (.92, (-.36, 1.40, -.06), (.28, .38, -.88)),
        (1.06, (-.28, 1.46, -.14), (.80, .08, -.60)),
        (1.22, (-.26, 1.45, -.16), (.87, -.05, -.50)),
        (1.40, (-.26, 1.43, -.14), (.84, .06, -.54)),
        (1.54, (-.31, 1.33, .07), (.25, .92, -.30)),
        (1.68, (-.27, 1.17, .28), (-.22, .97, .08)),
        (1.88, (-.04, 1.13, .41), (-.05, .99, .05)),
        (2.08, (.26, 1.20, .39), (.02, .94, -.33)),
        (2.34, (.345, 1.245, .355), (-.07, .79, -.61)),
        (L, (.355, 1.255, .345), (-.09, .78, -.62))]
    c.batkeys = [(t, np.concatenate([p, unit(v)])) for t, p, v in keys]
    c.key(0, aL=Dir((.6, -.5, .3), (-.3, .5, .6)), aR=Dir((-.2, -.4, .7), (.4, .5, .4)), grip=1.0)
    grips.plan(c, lambda t: shown(c, t))
    c.after = both_hands
    return [c]


def stance():
    """Waits for the pitch: the swing's first pose, weight and barrel never quite still."""
    c = Clip(
        'BatterIdle', 4.0, True, lag=(.04, .0, 0), blur=.06, contact=9, bat=True, step=1.4, top=2.3,
        file='batter_motion.json')
    c.key(0, fR=(-.34, 0, .02, -8), fL=(.36, 0, -.01, 4), frR=(3, -8, 0), frL=(0, 4, 0), kL=10, kR=8)
    c.batkeys = []
    for t, x, y, w in (
            (0, 0, 0, 0), (.7, .022, -.006, 1), (1.3, .030, .002, .3), (2.0, .004, .004, -.8),
            (2.7, -.012, -.004, -.2), (3.4, -.010, .003, .6)):
        c.key(t, pel=(x, .88+y, -.05), pelr=(11, 10+x*120, -x*40), chr=(14+y*200, 10+x*150, -x*30), hdr=(0, -90, 0))
        c.batkeys.append((t, np.concatenate([(.355+x*.9, 1.255+y, .345-x*.3), unit((.07*w-.09, .78, -.62+.10*x/.03))])))
    c.key(0, aL=Dir((.6, -.5, .3), (-.3, .5, .6)), aR=Dir((-.2, -.4, .7), (.4, .5, .4)), grip=1.0)
    hold = swing()[0].hold
    c.hold = {d: lambda t, first=hold[d](0): first for d in hold}
    c.after = both_hands
    return [c]


def fungo():
    """The coach's easy swing at a tossed ball: quiet legs, the barrel far ahead of the hands and going down through
    the ball."""
    L, T = 1.5, .62
    c = Clip(
        'FungoSwing', L, shots=(0, .2, .333, .433, .5, .567, .6, .633, .7, .767, .9, 1.1, 1.5), lag=(0, 0, 0),
        blur=.012, contact=T, bat=True, step=1.5, top=2.3)
    c.key(0, fR=(-.24, 0, .02, -8), fL=(.27, 0, -.02, 6), frR=(0, -8, 0), frL=(0, 6, 0), kL=10, kR=8)
    c.key(.16, fR=(-.24, 0, .02, -8), frR=(4, -8, 0))
    c.key(.30, fR=(-.28, .05, .03, -10), frR=(12, -12, 0))
    c.key(.42, fR=(-.32, 0, .03, -16), frR=(0, -16, 0))
    c.key(L, fR=(-.32, 0, .03, -16), frR=(0, -16, 0))
    c.key(.46, frL=(0, 6, 0))
    c.key(T, frL=(18, -12, 0))
    c.key(.84, frL=(34, -34, 0))
    c.key(1.1, frL=(34, -36, 0))
    c.key(L, fL=(.27, 0, -.02, 6), frL=(22, -26, 0))
    for t, p, h, ch in (
            (0, (.01, .935, -.04), (7, 8, 0), (12, 14, 0)),
            (.06, (.01, .935, -.04), (7, 8, 0), (12, 14, 0)),
            (.30, (.05, .93, -.045), (7, 14, -1), (12, 26, -2)),
            (.44, (.01, .915, -.03), (8, 8, 0), (15, 22, 0)),
            (.54, (-.02, .905, -.005), (9, -8, 1), (20, 4, 3)),
            (T, (-.035, .905, .01), (9, -24, 2), (21, -16, 5)),
            (.72, (-.045, .915, .01), (7, -42, 1), (15, -44, 4)),
            (.90, (-.05, .925, .0), (4, -54, 0), (7, -72, 1)),
            (1.10, (-.05, .93, .0), (2, -54, 0), (3, -78, 0)),
            (L, (-.04, .935, -.01), (3, -40, 0), (5, -58, 0))):
        c.key(t, pel=p, pelr=h, chr=ch)
    for t, a in ((0, (16, -10, 0)), (.34, (14, 0, 0)), (T, (28, -12, 0)), (.85, (4, -56, 0)), (L, (-2, -72, 0))):
        c.key(t, hdr=a)
    a = unit((-.52, -.41, .75))
    w = A([.05, .95, .80]) - a*(.72*BAT-.08)
    keys = [
        (0, (.20, 1.16, .30), (.42, .82, -.10)),
        (.06, (.20, 1.16, .30), (.42, .82, -.10)),
        (.30, (.34, 1.26, .18), (.30, .84, -.45)),
        (.44, (.38, 1.25, .16), (.50, .62, -.60)),
        (.51, (.37, 1.20, .20), (.90, .18, -.25)),
        (.56, (.35, 1.16, .27), (.78, -.34, .48)),
        (.592, (.335, 1.14, .33), (.18, -.50, .84)),
        (T, tuple(w), tuple(a)),
        (.66, (.20, 1.13, .42), (-.92, -.10, .36)),
        (.72, (.02, 1.16, .44), (-.94, .30, -.10)),
        (.80, (-.20, 1.28, .32), (-.62, .62, -.45)),
        (.92, (-.30, 1.40, .12), (-.05, .60, -.80)),
        (1.08, (-.28, 1.42, .04), (.35, .40, -.85)),
        (L, (-.26, 1.34, .10), (.25, .55, -.80))]
    c.batkeys = [(t, np.concatenate([p, unit(v)])) for t, p, v in keys]
    c.key(0, aL=Dir((.6, -.5, .3), (-.3, .5, .6)), aR=Dir((-.2, -.4, .7), (.4, .5, .4)), grip=1.0)
    plan(c, coach_hands)
    return [c]


def bat_line(c, t):
    """Bottom wrist's place on the handle and the barrel's direction."""
    v = curve(c.batkeys, A([t]), c.length if c.loop else None, 'cubic')[0]
    return v[:3] - unit(v[3:])*.08, unit(v[3:])


def left_hand_on(c, p, t, knob, a, last):
    """Closes the coach's left hand on the handle, above the right one.
    last: the step before, while the swing is planned; later the planned elbow and hand angles are read."""
    g, d = knob + a*.2, 'L'
    sh = p.O['UpperArm.'+d]
    # the elbow stands off while the bat is up and comes in front of the chest after the ball
    through = sstep(c.info['contact']-.04, c.info['contact']+.20, t)
    pole = A([.75-.45*through, -.45-.2*through, -.45+1.2*through])
    arm = unit(g - sh)
    for _ in range(3 if last is not None else 1):
        if last is None:
            k, n = c.hold[d](t)
        else:
            k, n = None, arm - a*(arm @ a)
            if d in last:
                m = last[d][1]
                # a hand does not turn over where arm and bat are in line
                n = n + (4 if through > .99 else .8)*unit(m - a*(m @ a))
        n = unit(unit(n - a*(n @ a)) + .35*a)
        H = grips.palm(n, a, d)
        u, f, hq = p.settle(d, g - n*.085 - H[:, 2]*.02, pole, H, k, last[d][0] if last and d in last else None)
        arm = unit(.6*(p.C @ f) + .4*unit(g-sh))
    p.plan[d] = (p.swing, n)
    p.miss = max(p.miss, p.missed)
    p.clavicle(d, u)
    U, F = p.arm_frames(d, u, f)
    p.set_arm(d, U, F, F @ q2m(hq))


def shown(c, t):
    """The same where the batting game has it: he waits with his hands higher and further forward."""
    knob, a = bat_line(c, t)
    return knob + A([-.1, .12, 0])*(1-sstep(.1, .45, t)*(1-sstep(1.9, 2.4, t))), a


def both_hands(c, p, t):
    p.bat = bat_line(c, t)
    grips.close(c, p, t, *p.bat)


def coach_hands(c, p, t, last=None):
    """The coach's bat is fixed in his right hand as it lies in the rest pose: the hand only chooses how it rolls
    about the bat."""
    p.bat, p.miss, p.plan = bat_line(c, t), 0, {}
    knob, a = p.bat
    lay = arc(BAT_AXIS, a)
    best = None
    for roll in (np.arange(-180, 180, 4) if last is not None else [c.hold['R'](t)[0]]):
        turned = rot(a, roll) @ lay
        wrist, H = knob + turned @ (ORG['Hand.R']-BAT_KNOB), turned @ REST['Hand.R']
        u, f, miss = p.reach('R', wrist, A([-.45, -.50, .72]))
        if last is None:
            break
        F = p.arm_frames('R', u, f)[1]
        bend = np.degrees(np.arccos(np.clip(H[:, 1] @ (p.C @ f), -1, 1)))
        cost = (bend/30)**2 + (max(0, abs(wrist_turn(SK.lR[SK.id['Hand.R']].T @ F.T @ H))-60)/20)**2 + (miss*50)**2
        if 'R' in last:
            cost += (((roll-last['R'][0]+180) % 360-180)/18)**2
        if best is None or cost < best[0]:
            best = cost, roll, u, f, H, miss
    if best:
        _, roll, u, f, H, miss = best
        if 'R' in last:
            roll = last['R'][0] + (roll-last['R'][0]+180) % 360 - 180
    p.plan['R'], p.miss = (roll, a), miss
    p.clavicle('R', u)
    p.set_arm('R', *p.arm_frames('R', u, f), H)
    left_hand_on(c, p, t, knob, a, last)


def plan(c, hands):
    """Elbow angles and hand directions, chosen step after step and then smoothed."""
    last, rows = {}, {'L': [], 'R': []}
    T = np.arange(0, c.length+1e-6, 1/60)
    for t in T:
        p = Pose({k: v[0] if v.shape[1] > 1 else v[0, 0] for k, v in c.sample(A([t])).items()})
        p.clavicle('L', A([.6, -.5, .5]))
        p.clavicle('R', A([-.6, -.5, .5]))
        hands(c, p, t, last)
        last = p.plan
        for d in 'LR':
            rows[d].append([last[d][0], *last[d][1]])

    def reader(r):
        y = soften(A(r, float), 2.5, False)
        return lambda t: (lambda v: (v[0], v[1:]))(A([np.interp(t, T, y[:, i]) for i in range(4)]))
    c.hold = {d: reader(r) for d, r in rows.items()}
    c.after = hands


ALL = (swing, stance, fungo)
