"""Plans how two hands hold one bat through a swing. Hands do not slide round a handle: the fingers of both point the
same way about it, and that way may turn only as the arms roll the bat. Of all such ways the plan takes the one that
asks least of wrists and elbows over the whole clip."""
import numpy as np
from rig import FORE, REST, SK, UPPER, Pose, arc, rot, soften, sstep, unit

A = np.array
# where the handle lies in the palm frame: under the first two fingers, whatever its slant; and how far up from the knob
HANDLE = {'R': A([.015, .096, .029]), 'L': A([-.015, .096, .029])}
UP = {'R': .105, 'L': .195}
ROUND = np.radians(np.arange(0, 360, 10))       # ways about the handle,
SLANT = np.radians([12, 22, 33])                # across the palm
SWING = np.radians(np.arange(-100, 101, 10))    # and of the elbow, away from its wish


def norm(v):
    return v/np.maximum(np.linalg.norm(v, axis=-1, keepdims=True), 1e-9)


def wish(c, t, d):
    """Elbows hang; the back one comes in front of the chest after the ball."""
    if d == 'R':
        return A([-.45, -.50, .72])
    hit, back = c.info['contact'], c.info.get('back', 9)
    through = sstep(hit-.04, hit+.20, t)*(1-sstep(back, back+.4, t))
    return A([.45-.15*through, -.80+.15*through, .05+.70*through])


def palm(y, a, d):
    """Palm frame of a hand whose fingers point along y, thumb towards the tip, its palm flat on the bat."""
    x = unit(a - y*(a @ y))*(1 if d == 'R' else -1)
    return np.stack([x, y, np.cross(x, y)], 1)


def trunk(c, t, knob, a):
    p = Pose({k: v[0] if v.shape[1] > 1 else v[0, 0] for k, v in c.sample(A([t])).items()})
    for d in 'RL':
        p.reach(d, knob + a*UP[d], wish(c, t, d))   # lays the collarbones
    return p


def strain(c, t, p, d, e, knob, a):
    """Price of every hold of one hand, by way round, slant and swing of the elbow; and where its fingers point."""
    way, slant = ROUND[:, None, None, None], SLANT[None, :, None, None]
    r = np.cos(way)*e + np.sin(way)*np.cross(a, e)
    y, thumb = r*np.cos(slant) + a*np.sin(slant), a*np.cos(slant) - r*np.sin(slant)
    x = thumb*(1 if d == 'R' else -1)
    z = np.cross(x, y)
    v = knob + a*UP[d] - HANDLE[d][0]*x - HANDLE[d][1]*y - HANDLE[d][2]*z - p.O['UpperArm.'+d]
    L = np.linalg.norm(v, axis=-1, keepdims=True)
    n, D = v/L, np.clip(L, .06, UPPER+FORE-.004)
    pole = p.C @ unit(wish(c, t, d))
    pole = norm(pole - n*(n @ pole)[..., None])
    pole = pole*np.cos(SWING)[:, None] + np.cross(n, pole)*np.sin(SWING)[:, None]
    k = (UPPER**2 + D*D - FORE**2)/(2*D)
    el = n*k + pole*np.sqrt(np.maximum(UPPER**2-k*k, 1e-8))
    f = norm(n*D - el)
    # wrist: over the back or the palm, towards thumb or little finger, and turned about the forearm
    deg = lambda s, q: np.degrees(np.arctan2((f*s).sum(-1), (f*q).sum(-1)))
    flex, side = np.degrees(np.arcsin(np.clip((f*z).sum(-1), -1, 1))), deg(thumb, y)
    ru, rf = REST['UpperArm.'+d], REST['Forearm.'+d]
    h, hr = np.cross(norm(el), f), unit(np.cross(ru[:, 1], rf[:, 1]))
    h, hr = norm(h - f*(h*f).sum(-1, keepdims=True)), unit(hr - rf[:, 1]*(hr @ rf[:, 1]))
    rest = np.stack([hr, rf[:, 1], np.cross(hr, rf[:, 1])], 1).T @ rf @ SK.lR[SK.id['Hand.'+d]][:, 0]
    rest = np.stack([h, f, np.cross(h, f)], -1) @ rest
    turn = np.degrees(np.arctan2((np.cross(rest, x)*f).sum(-1), (rest*x).sum(-1) - (rest*f).sum(-1)*(x*f).sum(-1)))
    at = (p.O['UpperArm.'+d] + el - p.O['Chest']) @ p.C
    inside = np.maximum(0, 1-np.hypot(at[..., 0]/.19, at[..., 2]/.15))*(at[..., 1] < .2)
    over = lambda v, most, soft: (np.maximum(0, v-most)/soft)**2
    price = (flex/40)**2 + ((side-12)/32)**2 + (np.degrees(SWING)/55)**2 + (6*inside)**2 + (60*(L-D)[..., 0])**2
    price += over(-L[..., 0], -.22, .03)            # no elbow folds up
    price += over(np.abs(flex), 50, 10) + over(side, 48, 10) + over(-side, 25, 10) + over(np.abs(turn), 75, 15)
    return price, y[:, :, 0]


def cheapest(price, step):
    """Path through rows of prices; step[i, j]: price of going from j to i."""
    total, back = price[0], []
    for row in price[1:]:
        way = total[None] + step
        back.append(way.argmin(1))
        total = way.min(1) + row
    path = [int(total.argmin())]
    for b in reversed(back):
        path.append(int(b[path[-1]]))
    return path[::-1]


def plan(c, line):
    """Gives the clip its hold: time -> swing of the elbow and way of the fingers, for each hand. line(t): knob and
    direction of the bat, as the game will show it."""
    T = np.arange(0, c.length+1e-6, 1/60)
    rows, e, was = {'R': [], 'L': []}, A([0, 0, 1.]), None
    for t in T:
        knob, a = line(t)
        e = e if was is None else arc(was, a) @ e   # moves with the bat, but does not roll
        e, was = unit(e - a*(a @ e)), a
        p = trunk(c, t, knob, a)
        for d in 'RL':
            rows[d].append(strain(c, t, p, d, e, knob, a))
    n = len(ROUND)
    apart = np.abs((np.subtract.outer(np.arange(n), np.arange(n))+n//2) % n - n//2)
    ways = cheapest(sum(A([price.min((1, 2)) for price, _ in rows[d]]) for d in 'RL'), (apart/1.2)**2)

    s, k = np.divmod(np.arange(len(SLANT)*len(SWING)), len(SWING))
    step = np.subtract.outer(k, k)**2/2.25 + np.subtract.outer(s, s)**2
    c.hold = {}
    for d in 'RL':
        best = cheapest(A([price[w].ravel() for w, (price, _) in zip(ways, rows[d])]), step)
        y = A([[SWING[k[b]], *fingers[w, s[b]]] for b, w, (_, fingers) in zip(best, ways, rows[d])])
        if 'back' in c.info:                        # the hands come home as they left
            home = sstep(c.info['back']+.2, c.length-.15, T)[:, None]
            y = y*(1-home) + y[0]*home
        y = soften(y, 2.5, False)
        c.hold[d] = lambda t, y=y: A([np.interp(t, T, v) for v in y.T])


def close(c, p, t, knob, a):
    """Both hands on the handle."""
    p.miss = 0
    for d in 'RL':
        swing, *y = c.hold[d](t)
        H = palm(unit(y), a, d)
        wrist = knob + a*UP[d] - H @ HANDLE[d]
        p.reach(d, wrist, wish(c, t, d))                # lays the collarbone
        n = unit(p.C.T @ (wrist - p.O['UpperArm.'+d]))
        u, f, miss = p.reach(d, wrist, rot(n, np.degrees(swing)) @ wish(c, t, d))
        p.miss = max(p.miss, miss)
        p.clavicle(d, u)
        U, F = p.arm_frames(d, u, f)
        p.set_arm(d, U, F, H)
