"""The catcher behind the plate. The game places glove and bare hand itself while these clips move trunk and legs."""
import numpy as np
from rig import Clip, Dir, Hand

A = np.array
EL, ER = (.8, -.5, -.2), (-.9, .1, -.4)
# only a little out: the ruled crouch, into which the clips fade, turns them in
TOES = 12
REST_HAND = Hand((-.30, .50, .16), ER, (.1, -.75, .6), (.9, .1, -.1))


def crouch(name, frames, loop=False, **kw):
    c = Clip(name, (frames-1)/30, loop, file='catcher_motion.json', step=1.2, top=1.7, **kw)
    return c.key(0, fL=(.34, 0, .23), fR=(-.34, 0, .23), frL=(0, TOES, 0), frR=(0, -TOES, 0), kL=34, kR=34, grip=.7)


def low(c, t, x=0, y=0):
    """The resting crouch, shifted a little."""
    c.key(t, pel=(x, .43+y, -.08), pelr=(14, 0, -x*60), chr=(28+y*250, 0, x*50), hdr=(2, -x*40, 0))
    c.key(t, aL=Hand((.10+x, .74+y, .50), EL, (.1, .9, .35), (0, -.3, 1)), aR=REST_HAND)


def idle():
    c = crouch('CatcherIdle', 121, True, lag=(.05, .1, .12), blur=.08)
    for t, x, y in ((0, 0, 0), (.9, .014, .008), (2.0, 0, .002), (3.0, -.014, .009)):
        low(c, t, x, y)
    return [c]


def receives():
    """The trunk goes with the glove: forward, up, to either side. Contact times are the game's own."""
    out = []
    # name, frames, contact; then at the contact: hips (place, turn), chest, head, glove, lift of the heels
    for name, frames, T, p, h, ch, a, g, heel in (
            ('CatcherFront', 36, 1.05, (0, .45, -.01), (18, 0, 0), (38, 4, 0), (6, 0, 0), (.02, .80, .62), 6),
            ('CatcherHigh', 39, 1.15, (.01, .62, -.01), (8, 0, 0), (11, 6, -2), (-10, 4, 0), (.05, 1.16, .56), 16),
            ('CatcherLeft', 25, .70, (.16, .46, -.04), (14, 8, -7), (27, 14, -17), (4, 16, -6), (.50, .80, .52), 8),
            ('CatcherRight', 25, .72, (-.15, .46, -.04), (14, -8, 6), (29, -20, 13), (4, -16, 5), (-.40, .78, .54), 8)):
        c = crouch(name, frames, contact=T, lag=(.01, .02, 0), blur=.03)
        low(c, 0)
        low(c, T-.45)
        # a small counter-move first: the weight drops before it goes
        c.key(T-.30, pel=(p[0]*.12, .42, -.085), pelr=(16, 0, 0), chr=(30, 0, 0))
        c.key(T, pel=p, pelr=h, chr=ch, hdr=a, aL=Hand(g, EL, (.05, .95, .3), (0, -.1, 1), 'pocket'), aR=REST_HAND)
        c.key(
            c.length, pel=A(p)*(1, 1, 0)+A([0, -.012, -.02]), pelr=h, chr=ch, hdr=a,
            aL=Hand(A(g)-A([0, .02, .07]), EL, (.05, .95, .3), (0, -.1, 1), 'pocket'), aR=REST_HAND)
        for d, e in (('L', 1), ('R', -1)):
            far = heel*(1.6 if p[0]*e < -.1 else 1)
            c.key(T-.35, **{'fr'+d: (0, e*TOES, 0)}).key(T, **{'fr'+d: (far, e*TOES, 0)})
        c.key(0, glove=0).key(T, glove=0).key(T+.07, glove=1)
        out.append(c)
    return out


def give_back():
    """Half up, ball out of the mitt, a short throw over the pitcher's way, down again."""
    c = crouch(
        'CatcherReturn', 57, release=1.21, lag=(.0, .02, 0), blur=.025,
        shots=(0, .3, .6, .8, 1.0, 1.133, 1.2, 1.3, 1.5, 1.867))
    low(c, 0)
    low(c, .12)
    for t, p, h, ch, a in (
            (.45, (0, .62, -.03), (8, -6, 0), (16, -12, 0), (4, 0, 0)),
            (.72, (-.02, .74, -.02), (6, -18, 0), (9, -34, 1), (0, 0, 0)),
            (.99, (-.015, .78, .02), (5, -20, 2), (5, -44, 4), (-2, 2, 0)),
            (1.21, (.01, .77, .09), (12, 6, 1), (22, 14, 4), (2, 0, 0)),
            (1.36, (.02, .71, .09), (18, 12, 0), (34, 26, 0), (4, 0, 0)),
            (1.62, (.01, .49, -.02), (10, 3, 0), (21, 6, 0), (2, 0, 0))):
        c.key(t, pel=p, pelr=h, chr=ch, hdr=a)
    low(c, 1.85)
    low(c, c.length)
    for d, e in (('L', 1), ('R', -1)):
        c.key(.3, **{'fr'+d: (2, e*TOES, 0)})
        c.key(1.21, **{'fr'+d: (6 if d == 'L' else 26, e*TOES, 0)})
        c.key(1.6, **{'fr'+d: (0, e*TOES, 0)})
    c.key(
        .40, aL=Hand((.05, .92, .36), EL, (-.2, .9, .3), (-.3, 0, .9), 'pocket'),
        aR=Hand((.05, .92, .36), (-.8, -.5, 0), (.4, .8, .3), (.6, 0, -.75), 'ball'))
    c.key(.58, aR=Dir((-.66, -.62, -.14), (-.42, .52, .30), (0, 0, 0)))
    c.key(
        .72, aL=Hand((.28, -.14, .30), (.6, -.6, .1), (.2, .8, .5), (0, 0, 1), 'C'),
        aR=Dir((-.86, -.30, -.40), (-.40, .55, -.70), (-6, 0, -10)))
    c.key(
        .99, aL=Hand((.32, -.14, .28), (.6, -.6, .1), (.3, .8, .5), (0, 0, 1), 'C'),
        aR=Dir((-.93, .10, -.32), (-.05, .92, -.38), (-18, 0, 0)))
    c.key(
        1.21, aL=Hand((.18, -.24, .20), (.7, -.5, -.3), (.0, .95, .3), (-.2, 0, 1), 'C'),
        aR=Dir((-.62, .55, .56), (-.02, .78, .62), (0, 0, 0)))
    c.key(
        1.36, aL=Hand((.18, -.26, .20), (.7, -.5, -.3), (.0, .95, .3), (-.2, 0, 1), 'C'),
        aR=Dir((-.10, -.20, .97), (.25, -.45, .86), (18, 0, 0)))
    c.key(0, glove=1).key(.45, glove=.6).key(.6, glove=0)
    c.pin('ballglove', .34, .42, None, .14)
    return [c]


ALL = (idle, receives, give_back)
