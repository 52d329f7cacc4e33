"""Posing rig: turns a handful of body channels into a full skeleton pose, and key poses into motion.

Space: +y up, +z front, +x the body's left, ground at y = 0.  Angles in degrees.
Channels of one frame (see DEFAULT): pelvis position; pelvis, chest and head turns as absolute
(pitch, yaw, roll); feet as flat-sole ankle positions plus (pitch, yaw, roll), rolling over heel and
ball; arms as directions of upper arm and forearm in the chest frame; hands relative to the forearm.
"""
import json, os
import numpy as np

HERE = os.path.dirname(os.path.abspath(__file__))
A = np.array


# ---------- small maths ----------
def unit(v):
    v = np.asarray(v, float)
    return v / max(np.linalg.norm(v), 1e-12)


def rot(axis, deg):
    x, y, z = unit(axis)
    t = np.radians(deg)
    c, s = np.cos(t), np.sin(t)
    C = 1 - c
    return A(
        [
            [c + x*x*C, x*y*C - z*s, x*z*C + y*s], [y*x*C + z*s, c + y*y*C, y*z*C - x*s],
            [z*x*C - y*s, z*y*C + x*s, c + z*z*C]])


def euler(a):
    """(pitch, yaw, roll): yaw . pitch . roll. Pitch leans forward, yaw turns left, roll lifts the left side."""
    return rot((0, 1, 0), a[1]) @ rot((1, 0, 0), a[0]) @ rot((0, 0, 1), a[2])


def turn(a):
    """Rotation of a trunk channel: three angles, or a quaternion where a body rolls over."""
    return q2m(A(a)) if len(a) == 4 else euler(a)


def lie(up, front):
    """Rotation of a body whose spine points along up and whose chest faces front."""
    up = unit(up)
    front = unit(A(front, float) - up*(A(front, float) @ up))
    return np.stack([np.cross(up, front), up, front], 1)


def arc(u, v):
    """Shortest rotation taking u to v."""
    u, v = unit(u), unit(v)
    ax = np.cross(u, v)
    n = np.linalg.norm(ax)
    return np.eye(3) if n < 1e-9 else rot(ax, np.degrees(np.arctan2(n, u @ v)))


def m2q(m):
    w = 1 + m[0, 0] + m[1, 1] + m[2, 2]
    if w > .1:
        q = A([m[2, 1]-m[1, 2], m[0, 2]-m[2, 0], m[1, 0]-m[0, 1], w])
    else:
        i = int(np.argmax(np.diag(m)))
        j, k = (i+1) % 3, (i+2) % 3
        q = np.zeros(4)
        q[i] = 1 + m[i, i] - m[j, j] - m[k, k]
        q[j], q[k], q[3] = m[i, j]+m[j, i], m[i, k]+m[k, i], m[k, j]-m[j, k]
    return q / np.linalg.norm(q)


def q2m(q):
    x, y, z, w = q / np.linalg.norm(q)
    return A(
        [
            [1-2*(y*y+z*z), 2*(x*y-z*w), 2*(x*z+y*w)], [2*(x*y+z*w), 1-2*(x*x+z*z), 2*(y*z-x*w)],
            [2*(x*z-y*w), 2*(y*z+x*w), 1-2*(x*x+y*y)]])


def mix(a, b, t):
    """Rotation between matrices a and b."""
    qa, qb = m2q(a), m2q(b)
    if qa @ qb < 0:
        qb = -qb
    w = np.arccos(np.clip(qa @ qb, -1, 1))
    if w < 1e-5:
        return a
    return q2m((qa*np.sin((1-t)*w) + qb*np.sin(t*w)) / np.sin(w))


def frame(y, z):
    """Palm frame from the finger direction and the palm normal."""
    y = unit(y)
    z = np.asarray(z, float)
    z = unit(z - y*(z @ y))
    return np.stack([np.cross(y, z), y, z], 1)


def sstep(a, b, x):
    u = np.clip((x-a)/(b-a), 0, 1)
    return u*u*(3-2*u)


def wrist_turn(R):
    """Turn about the forearm (0 = thumb up, palm in), degrees."""
    q = m2q(R)
    return (np.degrees(2*np.arctan2(q[1], q[3]))+180) % 360 - 180


# ---------- skeleton ----------
class Skeleton:
    def __init__(s, path=os.path.join(HERE, '..', 'skeleton.json')):
        j = json.load(open(path))
        b = j['bones']
        s.names = [r['name'] for r in b]
        s.id = {n: i for i, n in enumerate(s.names)}
        s.par = [s.id[r['parent']] if r['parent'] else -1 for r in b]
        s.R = A([A([r['x'], r['y'], r['z']]).T for r in b])
        s.O = A([r['origin'] for r in b])
        s.len = [r['length'] for r in b]
        s.lR = A([s.R[i] if p < 0 else s.R[p].T @ s.R[i] for i, p in enumerate(s.par)])
        s.lO = A([s.O[i] if p < 0 else s.R[p].T @ (s.O[i]-s.O[p]) for i, p in enumerate(s.par)])
        s.closed = {k: q2m(A(v)) for k, v in j['glove_closed'].items() if k != 'about'}


SK = Skeleton()
REST = {n: SK.R[i] for n, i in SK.id.items()}
ORG = {n: SK.O[i] for n, i in SK.id.items()}
dist = lambda a, b: np.linalg.norm(ORG[a]-ORG[b])
THIGH, SHIN, UPPER, FORE = dist('Thigh.L', 'Shin.L'), dist('Shin.L', 'Foot.L'), dist(
    'UpperArm.L', 'Forearm.L'), dist('Forearm.L', 'Hand.L')
LEG = THIGH + SHIN
SIDE = {'L': 1., 'R': -1.}
POCKET = SK.lO[SK.id['ReceivePocket']]
BALL = A([0, .1, .045])

# outline of the shoe's sole in the foot frame (height over the sole, metres ahead of the ankle): toes curl up
SOLE = A([[.004, -.085], [0, -.06], [0, 0], [0, .10], [.004, .15], [.014, .19], [.03, .212]])


KNEE = .055                                     # height of a knee that lies on the ground
TREAD = .18                                     # the toe a raised foot turns on, ahead of the ankle


def ankle(x, y, z, pitch=0, yaw=0):
    """Foot key for a free foot whose ankle is at (x, y, z), or as much higher as the toes need."""
    up, fwd = roll_foot(pitch)
    y = max(y, .075 + up)
    t = np.radians(yaw)
    return (x - fwd*np.sin(t), y - .075 - up, z - fwd*np.cos(t), yaw)


def _roll_table():
    """Ankle path of a shoe rolling without slip over heel and toe: pitch -> (up, forward) against the flat foot."""
    pts = np.stack([SOLE[:, 1], SOLE[:, 0]-.075], 1)           # (forward, up) from the ankle
    rows = {0: (0., 0.)}
    for sgn in (1, -1):
        pos = np.zeros(2)
        for k in range(1, 361):
            t0, t1 = np.radians(sgn*(k-1)*.5), np.radians(sgn*k*.5)
            turn = lambda t: np.stack(
                [pts[:, 0]*np.cos(t) + pts[:, 1]*np.sin(t), -pts[:, 0]*np.sin(t) + pts[:, 1]*np.cos(t)], 1)
            i = int(np.argmin(turn(t1)[:, 1]))
            pos = pos + turn(t0)[i] - turn(t1)[i]
            rows[sgn*k*.5] = (-.075 - turn(t1)[:, 1].min(), pos[0])
    k = sorted(rows)
    return A(k), A([rows[x] for x in k])


_PITCH, _ROLL = _roll_table()


def roll_foot(pitch):
    """Ankle shift (up, forward) of a planted shoe that pitches over its toe (heel up, > 0) or heel (toes up)."""
    return np.interp(pitch, _PITCH, _ROLL[:, 0]), np.interp(pitch, _PITCH, _ROLL[:, 1])


def _ball_grip():
    """Fingers round a ball seated at BALL: bone -> rotation in the hand's own axes."""
    H = REST['Hand.R']
    at = lambda n: H.T @ (ORG[n]-ORG['Hand.R'])
    out = {}
    for n in range(1, 6):
        a, b, tip = (f'Finger{n}_{j}.R' for j in (1, 2, 3))
        k, la, lb = at(a), dist(a, b), dist(b, tip)
        side = np.clip((k-BALL)[0], -.027, .027)
        goal = BALL + A([side, *((-.016, -.010) if n == 1 else (.015, .033) if n < 4 else (-.005, .015))])
        way = goal-k
        D = min(np.linalg.norm(way), la+lb-.001)
        x, pole = unit(way), A([0, .03, .13])
        c = (la*la-lb*lb+D*D)/(2*D)
        elbow = k + x*c + unit(pole-x*(pole @ x))*np.sqrt(max(la*la-c*c, 1e-9))
        for m, d in ((a, elbow-k), (b, k+x*D-elbow), (tip, A([0, -.45, -1.]))):
            R = H.T @ REST[m]
            out[m] = arc(R[:, 1], d) @ R
    return out


GRIP = _ball_grip()

DEFAULT = dict(
    pel=(0, .96, 0), pelr=(0, 0, 0), chr=(2, 0, 0), hdr=(0, 0, 0), fL=(.14, 0, .02), fR=(-.14, 0, .02), frL=(0, 8, 0),
    frR=(0, -8, 0), kL=10, kR=10, soft=.024, gL=0, gR=0, limpL=0, limpR=0, toeL=50, toeR=50, glove=0, grip=.35,
    ball=0, shrug=0, clL=0, clR=0)


class Pose:
    """Global rotations R and origins O of every bone for one frame of channels."""

    def __init__(s, P):
        s.P, s.R, s.O, s.l = P, {}, {}, {}
        s.trunk()

    def put(s, n, R):
        i = SK.id[n]
        p = SK.par[i]
        s.R[n] = R
        if p >= 0:
            q = SK.names[p]
            s.O[n] = s.O[q] + s.R[q] @ SK.lO[i]

    def trunk(s):
        P = s.P
        s.O['Pelvis'] = A(P['pel'], float)
        B, C, H = turn(P['pelr']), turn(P['chr']), turn(P['hdr'])
        s.C = C
        s.put('Pelvis', B)
        s.put('Spine', mix(B, C, .5))
        s.put('Chest', C)
        s.put('Neck', mix(C, H, .45))
        s.put('Head', H)

    # ----- legs -----
    def ankle(s, d):
        f, a = A(s.P['f'+d], float), s.P['fr'+d]
        up, fwd = roll_foot(a[0])
        y = np.radians(a[1])
        return A([f[0] + (fwd-TREAD)*np.sin(y), .075 + f[1] + up, f[2] + (fwd-TREAD)*np.cos(y)])

    def leg(s, d):
        t, a, e = s.ankle(d), s.P['fr'+d], SIDE[d]
        s.put('Thigh.'+d, REST['Thigh.'+d])
        h = s.O['Thigh.'+d]
        v = t - h
        L = np.linalg.norm(v)
        n = v/L
        # the last stretch of a leg is taken gently: a knee never snaps straight
        w = s.P['soft']
        D = L if L < LEG-w else LEG - w*np.exp(-(L-LEG+w)/w)
        s.over = max(getattr(s, 'over', 0), L-D)
        k = np.radians(s.P['k'+d])*e
        y = np.radians(a[1])
        # 1: nothing stands on this foot, it hangs on the shin with its toes stretched
        loose = s.P['limp'+d]
        pole = .65*(s.R['Pelvis'] @ A([np.sin(k), 0, np.cos(k)])) + .35*(1-loose)*A([np.sin(y), .15, np.cos(y)])
        pole = unit(pole - n*(pole @ n))
        c = (THIGH**2 + D*D - SHIN**2)/(2*D)
        r = np.sqrt(max(THIGH**2 - c*c, 1e-8))
        q = np.cross(n, pole)
        s.hinge = (h+n*c)[1], r*pole, r*q           # where the knee goes when the leg turns about its own line
        g = np.radians(s.P['g'+d])
        pole = pole*np.cos(g) + q*np.sin(g)
        kn = h + n*c + pole*r
        x = unit(np.cross(pole, n)) * -1
        x = x if x @ s.R['Pelvis'][:, 0] > 0 else -x
        for b, dr in (('Thigh.', kn-h), ('Shin.', h+n*D-kn)):
            dr = unit(dr)
            s.put(b+d, np.stack([x, dr, np.cross(x, dr)], 1))
        F = euler(a)
        s.put(
            'Foot.'+d,
            F if loose <= 0 else mix(
                F, s.R['Shin.'+d] @ SK.lR[SK.id['Foot.'+d]] @ rot((1, 0, 0), s.P['toe'+d]), loose))

    def yield_knee(s, d, last):
        """Turn of the leg (degrees) that keeps its knee on the ground instead of in it, near the turn of a moment
        ago."""
        s.P['g'+d] = 0
        s.leg(d)
        mid, a, b = s.hinge
        if mid + a[1] >= KNEE:
            return 0.
        w = np.arccos(np.clip((KNEE-mid)/max(np.hypot(a[1], b[1]), 1e-6), -1, 1))
        both = [np.arctan2(b[1], a[1])+i for i in (w, -w)]
        if not last:                                # outwards rather than across the other leg
            out = s.R['Pelvis'][:, 0]*SIDE[d]
            last = (np.degrees(max(both, key=lambda g: (a*np.cos(g)+b*np.sin(g)) @ out))+180) % 360 - 180
        return min(((np.degrees(g)-last+180) % 360 - 180 + last for g in both), key=lambda g: abs(g-last))

    # ----- arms -----
    def clavicle(s, d, u):
        """The collarbone follows the upper arm a little, as shoulders do."""
        r = REST['UpperArm.'+d][:, 1]
        lift = np.clip(u[1] - r[1], -.1, 1.6)
        e = SIDE[d]
        R = rot((0, 0, 1), e*(13*lift + s.P['shrug'] + s.P['cl'+d])) @ rot(
            (0, 1, 0), -e*np.clip(14*u[2] + 14*max(0, .55-e*u[0])*np.hypot(u[0], u[2]), -9, 26))
        s.put('Clavicle.'+d, s.C @ R @ REST['Clavicle.'+d])
        s.put('UpperArm.'+d, s.C @ REST['UpperArm.'+d])

    def arm_frames(s, d, u, f):
        """Rotations of upper arm and forearm for directions in the chest frame; the elbow stays a hinge."""
        ru, rf = REST['UpperArm.'+d], REST['Forearm.'+d]
        hr = unit(np.cross(ru[:, 1], rf[:, 1]))
        ha = arc(ru[:, 1], u) @ hr
        h = np.cross(u, f) + .12*ha
        out = []
        for R, v in ((ru, u), (rf, f)):
            k = unit(h - v*(h @ v))
            kr = unit(hr - R[:, 1]*(hr @ R[:, 1]))
            out.append(
                s.C @ np.stack([k, v, np.cross(k, v)], 1) @ np.stack([kr, R[:, 1], np.cross(kr, R[:, 1])], 1).T @ R)
        return out

    def arm(s, d, u, f, hq):
        u, f = unit(u), unit(f)
        s.clavicle(d, u)
        U, F = s.arm_frames(d, u, f)
        H = F @ q2m(hq)
        s.set_arm(d, U, F, H)

    def set_arm(s, d, U, F, H):
        s.put('UpperArm.'+d, U)
        # half of the wrist's turn is carried by the forearm
        tw = wrist_turn(SK.lR[SK.id['Hand.'+d]].T @ F.T @ H)
        s.put('Forearm.'+d, F @ rot((0, 1, 0), .5*tw))
        s.put('Hand.'+d, H)
        s.twist = getattr(s, 'twist', {})
        s.twist[d] = tw

    def reach(s, d, wrist, pole):
        """Directions (chest frame) that bring the wrist to a point, elbow towards pole (a direction, chest frame)."""
        u = unit(s.C.T @ (A(wrist) - s.O['Chest']) + A([0, -.2, 0]))
        for _ in range(4):
            s.clavicle(d, u)
            v = s.C.T @ (A(wrist) - s.O['UpperArm.'+d])
            L = np.linalg.norm(v)
            D = np.clip(L, .06, UPPER+FORE-.004)
            n = v/L
            p = unit(A(pole, float) - n*(A(pole) @ n))
            c = (UPPER**2 + D*D - FORE**2)/(2*D)
            e = n*c + p*np.sqrt(max(UPPER**2 - c*c, 1e-8))
            u, f = unit(e), unit(n*D - e)
        return u, f, max(0, L-D)

    def settle(s, d, wrist, pole, H, swing=None, last=None):
        """Arm for a wrist point and a hand H: the elbow swings away from its wish only as far as forearm and wrist
        need.
        last = angle chosen a moment ago (stay near it); swing = take this angle. The angle taken is left in s.swing."""
        best = None
        s.reach(d, wrist, pole)
        n = unit(s.C.T @ (A(wrist) - s.O['UpperArm.'+d]))
        rest = SK.lR[SK.id['Hand.'+d]]
        for k in (np.arange(-12, 13) if swing is None else [swing]):
            u, f, miss = s.reach(d, wrist, rot(n, 10*k) @ A(pole, float))
            F = s.arm_frames(d, u, f)[1]
            tw = wrist_turn(rest.T @ F.T @ H)
            bend = np.degrees(np.arccos(np.clip(H[:, 1] @ (s.C @ f), -1, 1)))
            cost = (k/5)**2 + (max(0, abs(tw)-70)/14)**2 + (max(0, bend-50)/14)**2
            if last is not None:
                cost += ((k-last)/1.5)**2
            if best is None or cost < best[0]:
                best = cost, u, f, F, bend, k, miss
        _, u, f, F, bend, s.swing, s.missed = best
        if bend > 62:                               # no wrist folds further: the hand gives way
            H = rot(np.cross(H[:, 1], s.C @ f), bend-62) @ H
        return u, f, m2q(F.T @ H)

    # ----- everything below the wrists -----
    def finish(s):
        P = s.P
        for i, n in enumerate(SK.names):
            if n in s.R:
                continue
            p = SK.names[SK.par[i]]
            R = s.R[p] @ SK.lR[i]
            if n in SK.closed:
                R = s.R[p] @ mix(SK.lR[i], SK.closed[n], float(np.clip(P['glove'], 0, 1)))
            elif n.startswith('Finger'):
                k, j = int(n[6]), int(n[8])
                a = (16, 12, 10)[j-1]*P['grip'] if k == 1 else (62, 70, 42)[j-1]*P['grip']*(1+.05*(k-3))
                R = R @ rot((1, 0, 0), a)
                if P['ball'] > 0:
                    R = mix(R, s.R['Hand.R'] @ GRIP[n], float(np.clip(P['ball'], 0, 1)))
            s.put(n, R)
        return s

    def swivel(s, deg):
        """Turn the whole body about the vertical through the origin."""
        R = rot((0, 1, 0), deg)
        for n in s.R:
            s.R[n], s.O[n] = R @ s.R[n], R @ s.O[n]

    def grow(s, local, w):
        """Blend from another pose's local rotations (w 0) to this one (w 1)."""
        if w >= 1:
            return
        own = {n: s.R[n] if k < 0 else s.R[SK.names[k]].T @ s.R[n] for n, k in zip(SK.names, SK.par)}
        for n in SK.names:
            s.put(
                n,
                mix(local[n], own[n], w) if SK.par[SK.id[n]] < 0 else s.R[
                    SK.names[SK.par[SK.id[n]]]] @ mix(local[n], own[n], w))

    def pocket(s):
        return s.O['Hand.L'] + s.R['Hand.L'] @ POCKET

    def ball(s):
        return s.O['Hand.R'] + s.R['Hand.R'] @ BALL

    def local(s):
        """Local rotations of all bones plus the pelvis position."""
        return A([s.R[n] if p < 0 else s.R[SK.names[p]].T @ s.R[n] for n, p in zip(SK.names, SK.par)]), s.O['Pelvis']


def spread_turn(frames):
    """Share the hand's turn about the arm among upper arm, forearm and hand, so that sleeves and skin never wring."""
    for d in 'LR':
        u, f, h = 'UpperArm.'+d, 'Forearm.'+d, 'Hand.'+d
        base, turn = [], []
        hub = unit((SIDE[d]*.6, -.1, .8))           # its opposite, behind the back, is out of any arm's reach
        R0 = arc(REST[u][:, 1], hub) @ REST[u]
        for p in frames:
            U = p.C @ arc(hub, p.C.T @ p.R[u][:, 1]) @ R0
            F = U @ SK.lR[SK.id[f]]
            F = arc(F[:, 1], p.R[f][:, 1]) @ F
            H = F @ SK.lR[SK.id[h]]
            H = arc(H[:, 1], p.R[h][:, 1]) @ H
            base.append((U, F))
            T = H.T @ p.R[h]
            turn.append(np.arctan2(T[0, 2], T[0, 0]))
        turn = np.degrees(np.unwrap(turn))
        turn -= 360*np.round(np.median(turn)/360)
        for p, (U, F), t in zip(frames, base, turn):
            p.R[u], p.R[f] = U @ rot((0, 1, 0), t*.33), F @ rot((0, 1, 0), t*.66)


# ---------- interpolation ----------
def tangents(t, v, mode):
    h = np.diff(t)[:, None]
    d = np.diff(v, axis=0)/h
    m = np.zeros_like(v)
    if len(t) > 2:
        a, b, ha, hb = d[:-1], d[1:], h[:-1], h[1:]
        if mode == 'cubic':
            m[1:-1] = (a*hb + b*ha)/(ha+hb)
        else:                                   # monotone: plateaus stay flat, nothing overshoots
            w1, w2 = 2*hb+ha, hb+2*ha
            ok = a*b > 0
            with np.errstate(all='ignore'):
                m[1:-1] = np.where(ok, (w1+w2)/(w1/np.where(ok, a, 1) + w2/np.where(ok, b, 1)), 0)
    return m


def curve(keys, T, length=None, mode='mono'):
    """Sample keys [(t, value)] at times T; length set = loop of that length."""
    keys = sorted(keys, key=lambda k: k[0])
    t = A([k[0] for k in keys], float)
    v = A([np.atleast_1d(k[1]) for k in keys], float)
    if len(t) == 1:
        return np.repeat(v, len(T), 0)
    if length:
        if abs(t[-1]-t[0]-length) < 1e-6:
            t, v = t[:-1], v[:-1]
        t = np.concatenate([t-length, t, t+length])
        v = np.concatenate([v]*3)
    m = tangents(t, v, mode)
    x = np.clip(T, t[0], t[-1])
    i = np.clip(np.searchsorted(t, x, 'right')-1, 0, len(t)-2)
    h = (t[i+1]-t[i])[:, None]
    u = ((x-t[i])[:, None])/h
    return (2*u**3-3*u**2+1)*v[i] + (u**3-2*u**2+u)*h*m[i] + (3*u**2-2*u**3)*v[i+1] + (u**3-u**2)*h*m[i+1]


def soften(x, sigma, loop):
    """Gaussian blur along time (sigma in samples): rounds the joints between key spans."""
    if sigma <= 0:
        return x
    r = int(3*sigma+1)
    k = np.exp(-.5*(np.arange(-r, r+1)/sigma)**2)
    k /= k.sum()
    if loop:
        n = len(x)-1
        idx = np.arange(-r, len(x)+r) % n
        p = x[idx]
    else:                                       # odd reflection keeps the end values and slopes
        p = np.concatenate([2*x[0]-x[r:0:-1], x, 2*x[-1]-x[-2:-r-2:-1]])
    return np.stack([np.convolve(p[:, c], k, 'valid') for c in range(x.shape[1])], 1)


def quaternions(keys):
    """Trunk keys, angles or matrices, as quaternions that take the short way round."""
    out = []
    for t, v in sorted(keys, key=lambda k: k[0]):
        q = m2q(v if np.ndim(v) == 2 else euler(v))
        out.append((t, -q if out and out[-1][1] @ q < 0 else q))
    return out


# ---------- arm keys ----------
class Dir:
    """Arm by directions of upper arm and forearm in the chest frame. wrist = (bend, side, twist)."""
    def __init__(s, u, f, wrist=(0, 0, 0)):
        s.u, s.f, s.w = unit(u), unit(f), wrist

    def solve(s, d, pose):
        b, sd, tw = s.w
        e = SIDE[d]
        R = SK.lR[SK.id['Hand.'+d]] @ rot((0, 1, 0), e*tw) @ rot((1, 0, 0), b) @ rot((0, 0, 1), e*sd)
        return s.u, s.f, m2q(R)


class Hand:
    """Arm by a wrist point. elbow: direction (chest frame); fingers, palm: directions.
    at: 'S' model space, 'C' relative to the middle of the shoulders in the chest frame;
    'pocket', 'ball' ('Cp', 'Cb' in the chest frame): the point is the glove's pocket or the ball in the hand."""
    def __init__(s, p, elbow, fingers=None, palm=None, at='S', wrist=(0, 0, 0)):
        s.p, s.e, s.l, s.n, s.at, s.w = A(p, float), A(elbow, float), fingers, palm, at, wrist

    def solve(s, d, pose):
        C = pose.C
        l, n, p = s.l, s.n, s.p
        at = s.at
        if at[0] == 'C':
            pose.clavicle('L', A([.7, -.66, .1]))
            pose.clavicle('R', A([-.7, -.66, .1]))
            p = .5*(pose.O['UpperArm.L']+pose.O['UpperArm.R']) + C @ p
            l, n = (None, None) if l is None else (C @ A(l, float), C @ A(n, float))
        if l is None:
            u, f, _ = pose.reach(d, p, s.e)
            return Dir(u, f, s.w).solve(d, pose)
        H = frame(l, n)
        if at in ('pocket', 'Cp'):
            p = p - H @ POCKET
        if at in ('ball', 'Cb'):
            p = p - H @ BALL
        return pose.settle(d, p, s.e, H)


# ---------- clips ----------
ARMS = ('aL', 'aR')
CUBIC = {'pel', 'aL', 'aR'}


class Clip:
    """Key poses on a time line. key(t, **channels) may name any subset; every channel runs through its own keys.
    lag: seconds by which chest, head and arms trail the hips. blur: seconds of rounding."""

    def __init__(s, name, length, loop=False, lag=(0, 0, 0), blur=.02, fps=30, **info):
        s.name, s.length, s.loop, s.lag, s.blur, s.info = name, length, loop, lag, blur, info
        s.after = None                          # last hand on every pose, see the swing
        s.rise = None                           # height that the whole body gains in a jump, function of time
        s.heading = None                        # way the keyed body faces (degrees to the left), function of time
        s.keys, s.pins, s.fps, s.dense = {}, [], fps, False
        s.still = False                         # a single pose
        s.start = None                          # (local rotations, seconds): pose that the clip grows out of
        s.times = np.append(
            np.arange(0, int(length*fps+1e-6)+0.)/fps, length
        ) if abs(length*fps-round(length*fps)) > 1e-3 else np.arange(round(length*fps)+1)/fps

    def key(s, t, **ch):
        for k, v in ch.items():
            s.keys.setdefault(k, []).append((t, v))
        return s

    def pin(s, what, t0, t1, target, ease=.12):
        """Hold pocket, ball or a wrist exactly on target(t) from t0 to t1, easing in and out."""
        s.pins.append((what, t0, t1, target if callable(target) else (lambda t, p=A(target, float): p), ease))
        return s

    def sample(s, T, names=None):
        out = {}
        s.tread()
        for k, d in DEFAULT.items():
            if names and k not in names:
                continue
            lag = {'chr': s.lag[0], 'hdr': s.lag[1]}.get(k, 0)
            keys = s.keys.get(k, [(0, d)])
            if any(np.ndim(b) == 2 for _, b in keys):
                keys = quaternions(keys)
            v = curve(
                keys, T-lag if s.loop else np.maximum(T-lag, 0), s.length if s.loop else None,
                'cubic' if k in CUBIC or s.dense else 'mono')
            out[k] = v
        return out

    def tread(s):
        """Foot keys name the ankle of a flat foot (x, lift, z[, yaw it had when planted]); keep the ball of the foot
        instead."""
        if getattr(s, 'trod', False):
            return
        s.trod = True
        for d in 'LR':
            yaw = s.keys.get('fr'+d, [(0, DEFAULT['fr'+d])])
            new = []
            for t, v in s.keys.get('f'+d, [(0, DEFAULT['f'+d])]):
                y = np.radians(v[3] if len(v) > 3 else curve(yaw, A([t]), s.length if s.loop else None)[0, 1])
                new.append((t, (v[0]+TREAD*np.sin(y), v[1], v[2]+TREAD*np.cos(y))))
            s.keys['f'+d] = new

    def bake(s):
        sub = 4
        n = int(round(s.length*s.fps))*sub
        T = np.linspace(0, s.length, n+1)
        ch = s.sample(T)
        # arm keys become directions, solved on the trunk of their own moment
        for d in 'LR':
            rows = []
            for t, a in sorted(
                    s.keys.get('a'+d, [(0, Dir((SIDE[d]*.22, -.97, .02), (SIDE[d]*.1, -.93, .35)))]),
                    key=lambda k: k[0]):
                one = s.sample(A([t]))
                pose = Pose({k: v[0] if v.shape[1] > 1 else v[0, 0] for k, v in one.items()})
                u, f, q = a.solve(d, pose)
                if rows and rows[-1][1][6:] @ q < 0:
                    q = -q
                rows.append((t, np.concatenate([u, f, q])))
            if s.loop and len(rows) > 1 and rows[0][1][6:] @ rows[-1][1][6:] < 0:
                raise ValueError(s.name + ': hand turns over in the loop')
            ch['a'+d] = curve(
                rows, T-s.lag[2] if s.loop else np.maximum(T-s.lag[2], 0), s.length if s.loop else None, 'cubic')
        for k in ch:
            sg = s.blur/s.length*n
            if s.dense:                             # a travelling foot must keep its pace: only its pitch is rounded
                sg = 0 if k in ('fL', 'fR') else .012/s.length*n
            ch[k] = soften(ch[k], sg*(.5 if k in ('fL', 'fR') else 1), s.loop)
        s.ease_hips(ch, n)
        s.ease_knees(ch, n)
        if s.rise:
            for k in ('pel', 'fL', 'fR'):
                ch[k] = ch[k] + np.outer([s.rise(t) for t in T], (0, 1, 0))
        s.T, s.ch = T, ch
        idx = np.arange(0, n+1, sub)
        s.times = T[idx]
        at = lambda i: {k: v[i] if v.shape[1] > 1 else v[i, 0] for k, v in ch.items()}
        s.frames = [s.pose(T[i], at(i)) for i in idx]
        if s.still:
            s.frames, s.times = s.frames[:1], s.times[:1]
        spread_turn(s.frames)
        if s.start:
            for f in s.frames:
                f.grow(s.start[0], float(sstep(0, s.start[1], f.t)))
        return s

    def sink(s, P):
        """How far the hips must come down so that both feet are in reach (<= 0)."""
        p = Pose(P)
        x = 9.
        for d in 'LR':
            p.put('Thigh.'+d, REST['Thigh.'+d])
            h, a = p.O['Thigh.'+d], p.ankle(d)
            r = (LEG-.75*P['soft'])**2 - (h[0]-a[0])**2 - (h[2]-a[2])**2
            if r > .01:
                x = min(x, a[1] + np.sqrt(r) - h[1])
        return min(0, x)

    def ease_hips(s, ch, n):
        """Lower the hips where a leg would be too short, spread over time so that nobody bobs."""
        need = A(
            [s.sink({k: v[i] if v.shape[1] > 1 else v[i, 0] for k, v in ch.items() if k[0] != 'a'}) for i in range(n+1)]
        )
        if need.min() > -1e-4:
            return
        w = max(2, int(round(.05/s.length*n)))
        idx = np.arange(-w, n+1+w)
        pad = need[idx % n] if s.loop else need[np.clip(idx, 0, n)]
        low = A([pad[i:i+2*w+1].min() for i in range(n+1)])
        ch['pel'] = ch['pel'].copy()
        ch['pel'][:, 1] += soften(low[:, None], w/2.2, s.loop)[:, 0]

    def ease_knees(s, ch, n):
        """Turn a leg where its knee would sink into the ground, spread over time."""
        for d in 'LR':
            turns, last = [], 0.
            for i in range(n+1):
                last = Pose(
                    {k: v[i] if v.shape[1] > 1 else v[i, 0] for k, v in ch.items() if k[0] != 'a'}
                ).yield_knee(d, last)
                turns.append([last])
            if np.any(turns):
                ch['g'+d] = soften(A(turns), .03/s.length*n, s.loop)

    def pose(s, t, P):
        P = dict(P)
        p = Pose(P)
        p.leg('L')
        p.leg('R')
        for d in 'LR':
            a = P['a'+d]
            p.arm(d, a[:3], a[3:6], a[6:])
        for what, t0, t1, target, ease in s.pins:
            w = float(sstep(t0-ease, t0, t)*(1-sstep(t1, t1+ease, t)))
            if w <= 0:
                continue
            d = 'L' if what in ('pocket', 'wristL') else 'R'
            goal = A(target(t) if what != 'ballglove' else p.pocket(), float)
            H = p.R['Hand.'+d].copy()
            off = H @ {'pocket': POCKET, 'ball': BALL, 'ballglove': BALL}.get(what, np.zeros(3))
            w0 = p.O['Hand.'+d]
            e = p.C.T @ (p.O['Forearm.'+d] - p.O['UpperArm.'+d])
            F0 = p.arm_frames(d, unit(e), unit(p.C.T @ (w0 - p.O['Forearm.'+d])))[1]
            u, f, _ = p.reach(d, w0 + w*(goal-off-w0), e)
            U, F = p.arm_frames(d, u, f)
            if what.startswith('wrist'):
                H = F @ F0.T @ H
            p.set_arm(d, U, F, H)
        p.t = t
        if s.after:
            s.after(s, p, t)
        p.finish()
        if s.heading:
            p.swivel(s.heading(t))
        return p
