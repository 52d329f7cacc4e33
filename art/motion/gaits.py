"""Standing and travelling loops. One stride phase for all: the right foot lands at 0, the left one at half a stride."""
import numpy as np
from rig import Clip, Dir, Hand, curve

A = np.array
N = 48                                          # samples a stride; the curve runs through them
PASS = {'L': (.24, .32), 'R': (.08, .12)}       # how far elbow and hand go out to pass the hip: a glove needs room


def wave(p, *amps):
    """Sum of cosines: (harmonic, amplitude, phase of the maximum)."""
    return sum(a*np.cos(2*np.pi*k*(p-m)) for k, a, m in amps)


def loop(keys, p):
    return float(curve(keys, A([p % 1.]), 1., 'mono')[0, 0])


def recover(q, a, b, m, h=.12):
    """Path of a lifted foot from a to b: leaves and meets the ground at ground speed m, with little overshoot."""
    x = m*h*.42
    def seg(u, p0, m0, p1, m1, w):
        return (2*u**3-3*u*u+1)*p0 + (u**3-2*u*u+u)*m0*w + (3*u*u-2*u**3)*p1 + (u**3-u*u)*m1*w
    if q < h:
        return seg(q/h, a, m, a+x, 0, h)
    if q > 1-h:
        return seg((q-1+h)/h, b-x, 0, b, m, h)
    return seg((q-h)/(1-2*h), a+x, 0, b-x, 0, 1-2*h)


def stride(p, S, duty, z0, strike, flat, heel, off, lift, tuck, push=None):
    """Flat-sole path of a foot, landing at p = 0: place, height, pitch.
    z0: landing ahead of the hips. strike, off: pitch at landing and toe-off. flat, heel: when the sole lies flat and
    when the heel leaves. lift, tuck: keys of the free foot (share of the swing, height or pitch).
    push: (share of the stance, pitch) on the way to toe-off."""
    p = p % 1
    if p < duty:
        z, h = z0 - S*p, 0.
    else:
        q = (p-duty)/(1-duty)
        z = recover(q, z0-S*duty, z0, -S*(1-duty))
        h = float(curve([(0, 0)]+lift+[(1, 0)], A([q]), None, 'mono')[0, 0])
    k = [(0, strike), (flat*duty, 0), (heel*duty, 0), (duty, off)] + [(duty+(1-duty)*q, v) for q, v in tuck]
    if push:
        k.append((push[0]*duty, push[1]))
    return z, h, loop(k, p)


def swing_arm(e, th, flex, out, inward, wrist, passing, wide):
    """Running arm: upper arm turned th forward from hanging, elbow bent by flex. The forearm points inwards by inward
    in front of the body; passing (0 to 1) it, elbow and hand go out by the two shares of wide."""
    a, b = np.radians(th), np.radians(th+flex)
    side = passing*wide[1] - (1-passing)*inward*np.sin(np.radians(flex))
    return Dir((e*(out+passing*wide[0]), -np.cos(a), np.sin(a)), (e*side, -np.cos(b), np.sin(b)), wrist)


def forward(
        name, T, v, duty, z0, strike, flat, heel, off, lift, tuck, pelvis, bob, lean, hip, chest, arm, flex, width,
        roll=3, sway=.012, strides=1, way=1, push=None, **kw):
    """way -1: the same stride, walked backwards. arm: rest, swing, out, inward; flex: rest, swing."""
    S = v*T*way
    if name == 'Sprint':
        kw['file'] = 'motions/zentrofal_run'
    c = Clip(name, T*strides, True, blur=0, speed=v, way=(0, way), **kw)
    c.dense = True
    c.key(0, soft=kw.get('soft', .024))
    for i in range(N*strides+1):
        p = i/N
        ch = {}
        for d, e, o in (('R', -1, 0), ('L', 1, .5)):
            z, h, pt = stride(p-o, S, duty, z0, strike, flat, heel, off, lift, tuck, push)
            ch['f'+d] = (e*width, h, z)
            ch['fr'+d] = (pt, e*5, 0)
            w = wave(p-o, (1, 1, .55))          # +1: arm forward, a little after the other leg lands
            ch['a'+d] = swing_arm(
                e, arm[0]+arm[1]*w*(.86 if d == 'L' else 1), flex[0]+flex[1]*wave(p-o, (1, 1, .60)), out=arm[2],
                inward=arm[3], wrist=(-4*wave(p-o, (1, 1, .70)), 0, 0), passing=1-max(0, w)**2,
                wide=PASS[d])
        m = duty/2
        ch['pel'] = (wave(p, (1, -sway, m)), pelvis + wave(p, (2, bob, m+bob_lag(duty))), .0)
        ch['pelr'] = (lean[0]+wave(p, (2, 1.2, m)), wave(p, (1, hip, .02)), wave(p, (1, -roll, m)))
        ch['chr'] = (lean[1]+wave(p, (2, 1.5, m+.05)), wave(p, (1, -chest, .06)), wave(p, (1, roll*.5, m+.03)))
        ch['hdr'] = (lean[2]+wave(p, (2, 1., m+.1)), wave(p, (1, -chest*.12, .1)), 0)
        ch['kL'] = ch['kR'] = 4
        ch['grip'] = kw.get('fist', .45)
        c.key(p*T, **ch)
    return c


def bob_lag(duty):
    """A walker is highest over the standing leg, a runner in flight."""
    return 0 if duty > .5 else .25


def gaits():
    out = []
    out.append(
        forward(
            'Walk', 1.0667, 1.5, .57, .365, -20, .18, .56, 56, [(.25, .035), (.6, .03), (.85, .035)],
            [(.22, 44), (.55, 4), (.85, -20)], .970, .021, (1, 3, 2), 7, 7, (-2, 17, .17, .10), (17, 8), .085, 3.5,
            .020, push=(.84, 24), fist=.42, soft=.012))
    out.append(
        forward(
            'Jog', .7667, 3.0, .36, .27, -7, .2, .48, 55, [(.3, .14), (.55, .11), (.85, .045)],
            [(.3, 66), (.6, 26), (.9, -8)], .940, .030, (5, 9, 3), 8, 11, (-13, 24, .20, .30), (96, 11), .075,
            fist=.95))
    out.append(
        forward(
            'Run', .6667, 5.0, .265, .255, -2, .25, .46, 52, [(.28, .25), (.52, .19), (.82, .06)],
            [(.3, 88), (.58, 42), (.9, -6)], .938, .030, (7, 13, 4), 10, 15, (-9, 40, .20, .34), (99, 15), .06, fist=1
        ))
    out.append(
        forward(
            'Sprint', .5333, 7.2, .215, .25, 6, .25, .45, 52, [(.26, .33), (.50, .27), (.80, .08)],
            [(.28, 102), (.56, 52), (.9, 2)], .942, .026, (8, 15, 3), 11, 17, (-6, 52, .18, .34), (96, 20), .05,
            fist=.6))
    # backwards: the toes meet the ground first, the heel leaves it last
    out.append(
        forward(
            'BackWalk', 1.1, 1.2, .55, -.40, 26, .26, .80, -10, [(.25, .04), (.6, .05), (.85, .04)],
            [(.25, -2), (.6, 22), (.85, 28)], .960, .014, (3, 7, 0), 4, 5, (5, 9, .18, .10), (32, 6), .10, 2.5, .022,
            strides=2, way=-1, fist=.38, soft=.014))
    out.append(
        forward(
            'BackPedal', .75, 2.6, .35, -.365, 28, .30, .80, -4, [(.12, .045), (.3, .10), (.55, .10), (.85, .05)],
            [(.25, 14), (.55, 34), (.85, 34)], .900, .020, (9, 18, -6), 6, 8, (2, 16, .24, .30), (86, 10), .11, 3,
            .016, strides=2, way=-1, fist=.3))
    out.append(shuffle('ShuffleL', 1))
    out.append(shuffle('ShuffleR', -1))
    return out


def shuffle(name, sgn):
    """Two side steps; the trailing foot closes, pushes, the leading foot reaches. sgn 1 = to the left.
    Not deeper than needed: the game mixes these steps with the walk, and very different knees would drive the soles
    into the ground."""
    T, v, duty = .7, 2.0, .29
    c = Clip(name, 2*T, True, blur=0, speed=v, way=(sgn, 0), step=1.5)
    c.dense = True
    S = v*T
    for i in range(2*N+1):
        p = i/N
        odd = wave(p/2, (1, 1, .3))
        ch = {}
        for d, e, o in (('R', -1, 0), ('L', 1, .5)):
            lead = e == sgn
            q = (p-o) % 1
            x0 = (.42 if lead else -.10)*sgn
            if q < duty:
                x, h = x0 - sgn*S*q, 0.
            else:
                s = (q-duty)/(1-duty)
                x = recover(s, x0-sgn*S*duty, x0, -sgn*S*(1-duty))
                h = .065*np.sin(np.pi*s)**1.3
            ch['f'+d] = (x, h, .03)
            ch['fr'+d] = (loop([(0, 8), (.1, 2), (duty*.6, 4), (duty, 30 if not lead else 14), (.72, 14)], q), e*6, 0)
            ch['k'+d] = 12
        ch['pel'] = (sgn*wave(p, (1, .03, .05)), .872 + wave(p, (2, .016, .46)) + wave(p, (1, .010, .5)), -.06)
        ch['pelr'] = (11, 0, sgn*wave(p, (1, 3, .3)))
        ch['chr'] = (22+wave(p, (2, 2, .3)), sgn*3, sgn*wave(p, (1, 2.5, .1)))
        ch['hdr'] = (3, 0, 0)
        b = wave(p, (2, .020, .55))
        ch['aL'] = Hand((.25+.02*odd, 1.00+b, .33), (.9, -.3, -.5), (.1, -.30, .9), (-.25, .55, .8))
        ch['aR'] = Hand((-.26, 1.01+b*1.2, .31), (-.9, -.3, -.5), (.15, -.20, .9), (.55, .5, .3))
        ch['grip'] = .3
        c.key(p*T, **ch)
    return c


def stands():
    out = []
    c = Clip('Idle', 4.0, True, lag=(.10, .16, .26), blur=.1, step=.95)
    # at ease on the right leg; the weight drifts over and back, the chest fills twice, the eyes wander;
    # the glove hangs ahead of the thigh and outside it
    for t, x, w in ((0, -.046, 0), (.9, -.040, 1), (1.9, -.014, 0), (2.9, -.030, 1)):
        c.key(
            t, pel=(x, .996, -.012+.3*(x+.03)), pelr=(1, 6+60*(x+.03), 3.2+(x+.03)*70),
            chr=(3+2.6*w, 1-50*(x+.03), -2.6-(x+.03)*60), shrug=-8+3.6*w)
        c.key(
            t, aL=Dir((.28+.02*w, -.96, .07-.01*w), (.21, -.88, .51+.02*w), (6, 0, 14)),
            aR=Dir((-.23-.02*w, -.97, -.05-.03*w), (-.11, -.93, .32+.05*w), (8, 0, 2)))
    for t, a in (
            (0, (1, -2, -1)), (.35, (0, 0, 0)), (.75, (0, 1, 0)), (1.6, (3, 17, 2)), (2.5, (4, 14, 2)),
            (3.2, (2, -7, -1))):
        c.key(t, hdr=a)
    c.key(0, fL=(.17, 0, .05), fR=(-.10, 0, -.015), frL=(0, 22, 0), frR=(0, -8, 0), kL=8, kR=4, grip=.32, soft=.008)
    out.append(c)
    c = Clip('FieldStance', 3.0, True, lag=(.04, .08, .10), blur=.06, step=1.25)
    # rocks from foot to foot, hands ready in front of the knees
    for t, x, y in (
            (0, .0, .0), (.45, .028, .012), (.95, .012, -.006), (1.5, -.004, .006), (2.0, -.03, .014),
            (2.5, -.012, -.006)):
        c.key(
            t, pel=(x, .665+y, -.19), pelr=(30, 0, -x*70), chr=(50+y*120, 0, x*40), hdr=(2, -x*60, 0),
            frL=(7+x*130, 16, 0), frR=(7-x*130, -16, 0))
        c.key(t, aL=Hand((.20+.5*x, .50+y*1.4, .40), (.9, -.2, -.5), (-.15, -.62, .75), (-.12, .62, .77)),
              aR=Hand((-.19+.5*x, .54+y*1.6, .37), (-.9, -.2, -.5), (.25, -.50, .80), (.45, .55, .60)))
    c.key(0, fL=(.34, 0, .03), fR=(-.34, 0, .01), kL=20, kR=20, grip=.22)
    out.append(c)
    return out

ALL = (stands, gaits)
