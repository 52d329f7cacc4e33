#!/usr/bin/python3
"""Proves that the committed motion files keep their promises to the game: names, lengths, keys, contact points and
times, planted feet, closed loops, no pops. Reads only what the game reads. Exit code 1 when a line fails.
   python3 check.py [-v] [--models]
-v: also the lines that hold; --models: also whether the player files carry these very clips"""
import json, os, sys
import numpy as np
import bones
from bones import KNOB, TIP
from grips import HANDLE
from rig import BALL, POCKET, SK, SOLE

A = np.array
HERE = os.path.dirname(os.path.abspath(__file__))
sys.path.append(os.path.join(HERE, '..', 'bodies'))
from glb import Glb
PLAYER = os.path.join(HERE, '..', '..', 'assets', 'player')
SKELETON = os.path.join(HERE, '..', 'skeleton.json')
BONES = [
    'Pelvis', 'Spine', 'Chest', 'Neck', 'Head', 'Clavicle.L', 'UpperArm.L', 'Forearm.L', 'Hand.L', 'Clavicle.R',
    'UpperArm.R', 'Forearm.R', 'Hand.R', 'Thigh.L', 'Shin.L', 'Foot.L', 'Thigh.R', 'Shin.R', 'Foot.R']
BAT = np.linalg.norm(TIP-KNOB)
unit = lambda v: np.asarray(v, float)/np.linalg.norm(v)
verbose = '-v' in sys.argv
failed = held = 0


def say(ok, clip, text):
    global failed, held
    failed += not ok
    held += bool(ok)
    if verbose or not ok:
        print('%s %-15s %s' % ('ok  ' if ok else 'FAIL', clip, text))


# ---------- clips as the game samples them ----------
def slerp(a, b, f):
    b = b*np.where((a*b).sum(-1, keepdims=True) < 0, -1, 1)
    w = np.arccos(np.clip((a*b).sum(-1, keepdims=True), -1, 1))
    s = np.sin(w)
    small = s < 1e-5
    s = np.where(small, 1, s)
    q = np.where(small, a*(1-f)+b*f, (a*np.sin((1-f)*w)+b*np.sin(f*w))/s)
    return q/np.linalg.norm(q, axis=-1, keepdims=True)


def matrices(q):
    x, y, z, w = np.moveaxis(q/np.linalg.norm(q, axis=-1, keepdims=True), -1, 0)
    return np.moveaxis(
        A(
            [
                [1-2*(y*y+z*z), 2*(x*y-z*w), 2*(x*z+y*w)], [2*(x*y+z*w), 1-2*(x*x+z*z), 2*(y*z-x*w)],
                [2*(x*z-y*w), 2*(y*z+x*w), 1-2*(x*x+y*y)]]),
        (0, 1),
        (-2, -1))


class Frame:
    """Where every bone is at one instant."""
    def __init__(s, q, p, t):
        s.t, s.R, s.O = t, {}, {}
        for i, m in enumerate(matrices(q)):
            n, k = SK.names[i], SK.par[i]
            u = SK.names[k]
            s.R[n] = m if k < 0 else s.R[u] @ m
            s.O[n] = p if k < 0 else s.O[u] + s.R[u] @ SK.lO[i]

    def on(s, bone, p):
        return s.O[bone] + s.R[bone] @ A(p, float)

    def pocket(s):
        return s.on('Hand.L', POCKET)

    def ball(s):
        return s.on('Hand.R', BALL)

    def bat(s, part):
        """Point of the coach's bat, which is fixed in the right hand."""
        i = SK.id['Hand.R']
        return s.on('Hand.R', SK.R[i].T @ (KNOB+(TIP-KNOB)*part - SK.O[i]))

    def handle(s, part):
        """Point of the batter's bat: on the line through both palms, the knob 0.105 below the right one."""
        low, high = s.on('Hand.R', HANDLE['R']), s.on('Hand.L', HANDLE['L'])
        return low + unit(high-low)*(part*.809-.105)


class Clip:
    def __init__(s, name, times, Q, P):
        s.name, s.T, s.Q, s.P = name, times, Q, P
        s.frames = [Frame(q, p, t) for q, p, t in zip(Q, P, times)]

    def at(s, t):
        i = int(np.clip(np.searchsorted(s.T, t, 'right')-1, 0, len(s.T)-2))
        f = (t-s.T[i])/(s.T[i+1]-s.T[i])
        return Frame(slerp(s.Q[i], s.Q[i+1], f), s.P[i]*(1-f)+s.P[i+1]*f, t)


def read_glb(path):
    g = Glb(path)
    node = [x['name'] for x in g.doc['nodes']]
    kids = {node[c]: node[above] for c, above in g.parents().items()}
    say(
        all(kids.get(b) == (SK.names[k] if k >= 0 else kids.get(b)) for b, k in zip(SK.names, SK.par)),
        os.path.basename(path), 'bones hang together as in the skeleton')
    out = {}
    for a in g.doc['animations']:
        keyed, times = {}, []
        for c in a['channels']:
            s = a['samplers'][c['sampler']]
            keyed[node[c['target']['node']], c['target']['path']] = g.array(s['output']).astype(float)
            times = max(times, g.array(s['input']).astype(float), key=len)
        for k, v in keyed.items():
            if len(v) == 2 and len(times) > 2 and np.abs(v[0]-v[1]).max() < 1e-5:       # a still bone needs no more
                keyed[k] = np.repeat(v[:1], len(times), 0)
        need = [(b, 'rotation') for b in SK.names] + [('Pelvis', 'translation')]
        say(
            all(k in keyed and len(keyed[k]) == len(times) for k in need), a['name'],
            'keys the rotation of every bone and the place of the pelvis')
        out[a['name']] = Clip(
            a['name'], times, np.stack([keyed[b, 'rotation'] for b in SK.names], 1), keyed['Pelvis', 'translation'])
    return out


def read_baked(name):
    j = json.load(open(os.path.join(PLAYER, name)))
    say(j['bones'] == BONES, name, 'bones in their order')
    rest = A([quaternion(m) for m in SK.lR])
    out = {}
    for k, c in j['clips'].items():
        F = A(c['frames'])
        say(
            F.shape[1:] == (19, 7) and abs(
                c['length']-(len(F)-1)/30
            ) < 1e-5 and len(c['meta']['root']) == len(F) and not np.any(c['meta']['root']),
            k, '%d frames of 19 bones, no travel of the root' % len(F))
        Q = np.repeat(rest[None], len(F), 0)
        Q[:, [SK.id[b] for b in BONES]] = F[:, :, 3:]
        e = max(np.abs(F[:, i, :3]-SK.lO[SK.id[b]]).max() for i, b in enumerate(BONES) if i)
        say(e < 1e-4, k, 'bones keep their lengths')
        out[k] = Clip(k, np.arange(len(F))/30, Q, F[:, 0, :3])
    return out


def quaternion(m):
    w, v = np.linalg.eigh(
        A(
            [
                [m[0, 0]-m[1, 1]-m[2, 2], m[0, 1]+m[1, 0], m[0, 2]+m[2, 0], m[2, 1]-m[1, 2]],
                [0, m[1, 1]-m[0, 0]-m[2, 2], m[1, 2]+m[2, 1], m[0, 2]-m[2, 0]],
                [0, 0, m[2, 2]-m[0, 0]-m[1, 1], m[1, 0]-m[0, 1]], [0, 0, 0, np.trace(m)]]),
        UPLO='U')
    return v[:, -1]


# ---------- what every clip must keep ----------
def smooth(c, loop, limit):
    """No quaternion turns over, no bone changes its turning speed at once (degrees a frame, of a frame)."""
    say(((c.Q[1:]*c.Q[:-1]).sum(-1) > 0).all(), c.name, 'rotations stay in one hemisphere')
    Q = np.concatenate([c.Q, c.Q[1:3]]) if loop else c.Q
    if len(Q) < 4:
        return
    M = matrices(Q)
    D = np.einsum('tbji,tbjk->tbik', M[:-1], M[1:])
    W = np.degrees(np.stack([D[..., 2, 1]-D[..., 1, 2], D[..., 0, 2]-D[..., 2, 0], D[..., 1, 0]-D[..., 0, 1]], -1)/2)
    body = [i for i, n in enumerate(SK.names) if not n.startswith(('Finger', 'Glove'))]
    J = np.linalg.norm(np.diff(W, 2, 0), axis=2)[:, body]
    i, b = np.unravel_index(np.argmax(J), J.shape)
    say(
        J[i, b] < limit, c.name,
        'roughest bone %s at %.2f s: %.0f deg a frame^3 (limit %d)' % (
            SK.names[body[b]], c.T[min(i+1, len(c.T)-1)], J[i, b], limit))


def apart(a, b):
    """Largest turn between two poses, degrees."""
    b = b*np.sign((a*b).sum(-1, keepdims=True))
    return np.degrees(4*np.arcsin(np.linalg.norm(a-b, axis=-1).max()/2))


def closes(c):
    e = apart(c.Q[0], c.Q[-1])
    say(e < .1 and np.abs(c.P[0]-c.P[-1]).max() < 1e-3, c.name, 'ends as it begins, within %.3f deg' % e)


SHOE = np.stack([np.zeros(len(SOLE)), SOLE[:, 0]-.075, SOLE[:, 1]], 1)


def feet(c, travel, loose=()):
    """Longest slide of a planted sole over the ground while the body moves along travel(t); deepest sole point.
    loose: (sides, from, to) where a shoe slides or drags on purpose."""
    worst, when, low = 0, 0, 0
    for d in 'LR':
        soles = [f.O['Foot.'+d] + SHOE @ f.R['Foot.'+d].T + A([travel(f.t)[0], 0, travel(f.t)[1]]) for f in c.frames]
        run = np.zeros(2)
        for a, b, f in zip(soles, soles[1:], c.frames):
            low = min(low, a[:, 1].min())
            i = int(np.argmin(a[:, 1]+b[:, 1]))
            if max(a[i, 1], b[i, 1]) < .006 and not any(d in s and t0 <= f.t < t1 for s, t0, t1 in loose):
                run = run + (b-a)[i, [0, 2]]
                if np.hypot(*run) > worst:
                    worst, when = np.hypot(*run), f.t
            else:
                run = np.zeros(2)
    say(worst < .02, c.name, 'planted shoes slide %.0f mm at most (%.2f s)' % (worst*1000, when))
    say(low > -.012, c.name, 'soles go %.0f mm into the ground' % (-low*1000))


# the glove in the frame of its hand, as a grid of points; thigh with its trousers: radius at hip and knee
GLOVE = np.stack(
    np.meshgrid(np.linspace(-.12, .12, 7), np.linspace(.04, .30, 8), np.linspace(-.02, .09, 4)), -1).reshape(-1, 3)
THIGH = (.10, .08)


def glove_clear(c, since=0):
    """The glove hangs or swings past both thighs, never through them."""
    gap = []
    for f in c.frames:
        for d in 'LR' if f.t >= since else '':
            hip, knee = f.O['Thigh.'+d], f.O['Shin.'+d]
            p, way = f.O['Hand.L'] + GLOVE @ f.R['Hand.L'].T - hip, knee-hip
            part = np.clip(p @ way/(way @ way), 0, 1)
            far = np.linalg.norm(p-np.outer(part, way), axis=1) - np.interp(part, (0, 1), THIGH)
            gap.append((far.min(), f.t, d))
    gap, t, d = min(gap)
    say(gap > .02, c.name, 'glove passes thigh %s by %.0f mm at least (%.2f s)' % (d, gap*1000, t))


def arm_clear(c, side, since, past, what):
    """The arm from the elbow to the knuckles stays out of round parts of the body: (name, from, to, radius)."""
    gap = []
    for f in c.frames:
        if f.t < since:
            continue
        elbow, hand = f.O['Forearm.'+side], f.on('Hand.'+side, (0, .1, 0))
        arm = elbow + np.linspace(0, 1, 9)[:, None]*(hand-elbow)
        for name, start, end, thick in past(f):
            way = end-start
            part = np.clip((arm-start) @ way/(way @ way), 0, 1)
            far = np.linalg.norm(arm-start-np.outer(part, way), axis=1)
            gap.append((far.min()-thick-.04, f.t, name))
    gap, t, name = min(gap)
    say(gap > 0, c.name, '%s passes the %s by %.0f mm at least (%.2f s)' % (what, name, gap*1000, t))


def thighs(f):
    return [(n+' thigh', f.O['Thigh.'+d], f.O['Shin.'+d], .09) for n, d in (('left', 'L'), ('right', 'R'))]


def cap(f):
    return [('cap', f.on('Head', (0, .12, 0)), f.on('Head', (0, .12, .04)), .10)]


LYING = {
    'knee': ('Shin.L', (0, 0, 0), .045), 'other knee': ('Shin.R', (0, 0, 0), .045),
    'elbow': ('Forearm.L', (0, 0, 0), .035), 'other elbow': ('Forearm.R', (0, 0, 0), .035),
    'glove': ('Hand.L', (0, .26, 0), 0), 'wrist': ('Hand.R', (0, 0, 0), .02), 'knuckles': ('Hand.R', (0, .1, 0), .01),
    'fingertips': ('Finger3_3.R', (0, .025, 0), .004), 'chin': ('Head', (0, -.05, .08), 0),
    'cap': ('Head', (0, .17, 0), .03)}


def above(c):
    """Joints and hands of a body that lies or kneels stay out of the ground."""
    h = {k: min((f.on(b, p)[1]-m, f.t) for f in c.frames) for k, (b, p, m) in LYING.items()}
    k = min(h, key=h.get)
    say(h[k][0] > -.025, c.name, 'lowest: %s, %.0f mm at %.2f s' % (k, h[k][0]*1000, h[k][1]))


def point(c, t, get, goal, tol, what):
    p = get(c.at(t))
    say(
        np.linalg.norm(p-A(goal)) < tol, c.name,
        '%s at %.3f s: (%.3f, %.3f, %.3f), %.0f mm off' % (what, t, *p, 1000*np.linalg.norm(p-A(goal))))


# ---------- the table of what the game asks for ----------
STILL = lambda t: (0, 0)
SHUT = {k: A(v) for k, v in json.load(open(SKELETON))['glove_closed'].items() if k != 'about'}
GAITS = {
    'Walk': (1.0667, (0, 1.5)), 'Jog': (.7667, (0, 3.)), 'Run': (.6667, (0, 5.)), 'BackWalk': (2.2, (0, -1.2)),
    'BackPedal': (1.5, (0, -2.6)), 'ShuffleL': (1.4, (2., 0)), 'ShuffleR': (1.4, (-2., 0))}
LIFT = lambda t: .34*np.sin(np.pi*np.clip((t/1.2-.18)/.46, 0, 1))**2
# length; (time, pocket) at each contact
CATCHES = {
    'Catch': (.9, (.306, (.12, 1.43, .48))), 'CatchLow': (1.0667, (.363, (.11, .41, .72))),
    'CatchOverhead': (1.8667, (.448, (.40, 2.02, .22)), (.635, (.38, 2.02, .10))),
    'CatchJump': (1.2, *((f*1.2, (.17, 1.88+LIFT(f*1.2), .30)) for f in (.34, .38, .42))),
    'CatchForehand': (1.3667, (.424, (.62, 1.15, .42))), 'CatchBackhand': (1.1667, (.513, (-.42, .75, .52))),
    'CatchCharge': (1.2333, (.580, (.08, .32, .66)))}
# length; contacts; distance travelled there (actor's x, z); rest; window where shoes slide
DIVES = {
    'DiveGlove': (2.6667, (.48, (1.05, .61, .17), (-1.34, 0)), (.60, (1.05, .28, .16), (-1.70, 0))),
    'DiveBackhand': (2.6667, (.48, (-1., .65, .26), (1.47, 0)), (.60, (-1., .32, .25), (1.84, 0))),
    'DiveForward': (2.6667, (.48, (-.173, .613, .94), (0, -1.45)), (.60, (-.157, .277, .96), (0, -1.79))),
    'SlideCatch': (1.6, (.32, (.30, .39, .58), (0, -1.35)))}
OTHER = {'Idle': 4., 'FieldStance': 3., 'Throw': 1.8, 'ThrowRun': 1.8, 'FungoSwing': 1.5}
FRAMES = {
    'action_motion.json': {'RunnerSlide': 49, 'RunnerStand': 120, 'PitchOverhand': 65},
    'selected_motion.json': {'Underhand2': 174}, 'batter_motion.json': {'BatterIdle': 121, 'BatterSwing': 77},
    'catcher_motion.json': {
        'CatcherIdle': 121, 'CatcherFront': 36, 'CatcherHigh': 39, 'CatcherLeft': 25, 'CatcherRight': 25,
        'CatcherReturn': 57},
    'motions/zentrofal_run': {'Sprint': 17}}


def model_clips():
    clips = read_glb(os.path.join(HERE, 'clips.glb'))
    meta = json.load(open(os.path.join(PLAYER, 'motion_meta.json')))
    lengths = dict(OTHER, **{k: v[0] for k, v in (*GAITS.items(), *CATCHES.items(), *DIVES.items())})
    say(sorted(clips) == sorted(lengths), 'clips.glb', 'holds the %d clips of the player, no other' % len(lengths))
    for n, c in clips.items():
        above(c)
        say(abs(c.T[-1]-lengths[n]) < 4e-4 and c.T[0] == 0 and (np.diff(c.T) > 0).all(), n, 'lasts %.4f s' % c.T[-1])
        smooth(
            c, n in GAITS or n in ('Idle', 'FieldStance'),
            {'Throw': 130, 'ThrowRun': 130, 'FungoSwing': 130, 'DiveBackhand': 80}.get(n, 60))
    for n in ('Idle', 'FieldStance', *GAITS):
        glove_clear(clips[n])
    for n, (_, v) in GAITS.items():
        c = clips[n]
        closes(c)
        feet(c, lambda t: (v[0]*t, v[1]*t))
        say(abs(meta[n]['speed']-np.hypot(*v)) < 1e-9, n, 'speed in the table')
        # one phase for all: the right foot lands at 0, the left one at half a stride
        T = c.T[-1]/(2 if n in ('BackWalk', 'BackPedal', 'ShuffleL', 'ShuffleR') else 1)
        for d, at in (('R', 0), ('L', T/2)):
            h = lambda t: (c.at(t % c.T[-1]).O['Foot.'+d] + SHOE @ c.at(t % c.T[-1]).R['Foot.'+d].T)[:, 1].min()
            say(
                h(at+.03) < .008 and h(at-.08) > .008, n,
                'foot %s lands at %.2f s: soles %.0f mm before, %.0f mm after' % (
                    d, at, h(at-.08)*1000, h(at+.03)*1000))
    for n in ('Idle', 'FieldStance'):
        closes(clips[n])
        feet(clips[n], STILL)
    up = clips['Idle'].at(.35)
    say(up.R['Head'][1, 1] > .995 and abs(up.R['Head'][0, 2]) < .05, 'Idle', 'head upright and straight at 0.35 s')
    for n, (L, *contacts) in CATCHES.items():
        c = clips[n]
        for t, p in contacts:
            point(c, t, Frame.pocket, p, .01, 'pocket')
        feet(c, STILL)
        first, last = contacts[0][0], contacts[-1][0]
        say(
            shut(c, first)[1] < .12 and shut(c, last+.09)[0] > .88, n,
            'glove %.2f closed when the ball comes, %.2f a moment later' % (shut(c, first)[1], shut(c, last+.09)[0]))
        f = c.at(.62*L)
        say(
            np.linalg.norm(f.pocket()-f.ball()) < .05 and np.linalg.norm(
                c.frames[-1].pocket()-c.frames[-1].ball()) < .03,
            n, 'both hands hold the ball from 0.62 of the length to the end')
    for n, (L, *contacts) in DIVES.items():
        c, m = clips[n], meta[n]
        root = A(m['root'])
        way = lambda t: -A([np.interp(t*30, np.arange(len(root)), root[:, k]) for k in (0, 1)])
        say(len(root) == round(c.T[-1]*30)+1 and not root[0].any(), n, '%d pairs of travel' % len(root))
        for (t, p, r), key in zip(contacts, ('reach', 'reach_low')):
            point(c, t, Frame.pocket, p, .012, 'pocket')
            say(np.abs(way(t)+A(r)).max() < .02, n, 'travel there (%.2f, %.2f)' % tuple(-way(t)))
            say(
                np.linalg.norm(A(m[key])-A([r[0]-p[0], p[1], r[1]-p[2]])) < .011, n,
                key+' says where the glove meets the ball')
        last = contacts[-1][0]
        say(np.hypot(*(way(last+.62)-way(last+.74))) < .03, n, 'at rest 0.6 s after the ball')
        low = min(min(f.O[b][1] for b in ('Pelvis', 'Chest', 'Head', 'UpperArm.L', 'UpperArm.R')) for f in c.frames)
        say(low > .08, n, 'trunk stays above the ground (%.2f)' % low)
        feet(c, way, [('L', 0, .60), ('R', 0, 1.05)] if n == 'SlideCatch' else [('LR', 0, 1.80)])
        say(c.frames[-1].O['Head'][1] > 1.5, n, 'stands at the end')
    c = clips['DiveForward']
    flat = [c.at(t) for t in np.linspace(.65, .80, 7)]
    say(
        max(f.O['Pelvis'][1] for f in flat) <= .14 and max(f.O['UpperArm.'+d][1] for f in flat for d in 'LR') <= .20,
        'DiveForward', 'flat from 0.65 to 0.80 s')
    arm_clear(c, 'L', 0, cap, 'glove arm')
    for n in ('Throw', 'ThrowRun'):
        arm_clear(clips[n], 'R', 1.1, thighs, 'throwing arm')
        c, m = clips[n], meta[n]
        say(m['release'] == 1.1 and m['throw_dir'] == [0, -1], n, 'release and direction in the table')
        point(c, 1.1, lambda f: f.O['Hand.R'], (-.38, 1.70, .42), .04, 'hand at the release')
        f = c.at(1.1)
        say(f.R['Hand.R'][2, 2] > .5 and f.R['Hand.R'][1, 2] < 0, n, 'palm then faces forward and down')
        f = c.at(.86)
        say(
            f.R['Hand.R'][1, 1] > .5 and f.O['Hand.R'][2] < f.O['Head'][2]-.1 and f.O['Hand.R'][1] > 1.4, n,
            'cocked at 0.86 s: hand up behind the ear')
        say(
            np.linalg.norm(c.at(.30).pocket()-c.at(.30).ball()) < .03, n,
            'the hand takes the ball from the glove at 0.30 s')
        root = A(m['root'])
        feet(c, lambda t: [-np.interp(t*30, np.arange(len(root)), root[:, k]) for k in (0, 1)], [('R', .9, 1.6)])
    c = clips['FungoSwing']
    point(c, .62, lambda f: f.bat(.72), (.05, .95, .80), .03, 'bat point')
    v = (c.at(.63).bat(.72)-c.at(.61).bat(.72))/.02
    say(v[0] < -8, 'FungoSwing', 'bat point moves to the field at %.1f m/s' % -v[0])
    say(np.linalg.norm(c.at(.05).bat(1)-c.at(0).bat(1)) < .01, 'FungoSwing', 'still for the first 0.05 s')
    feet(c, STILL, [('L', .44, 1.2)])


def shut(c, t):
    """How far the glove is closed: 0 open, 1 shut."""
    f = c.at(t)
    out = []
    for b, q in SHUT.items():
        own = f.R['Hand.L'].T @ f.R[b]
        turn = lambda a, b: np.degrees(np.arccos(np.clip((np.trace(a.T @ b)-1)/2, -1, 1)))
        out.append(turn(SK.lR[SK.id[b]], own)/turn(SK.lR[SK.id[b]], matrices(q)))
    return min(out), max(out)


def arm_clips():
    clips = read_glb(os.path.join(HERE, 'fp_clips.glb'))
    say(
        sorted(clips) == ['Catch', 'CatchJump', 'CatchLow', 'Ready'], 'fp_clips.glb',
        'holds the four clips of the arms')
    f = clips['Ready'].frames[0]
    say(
        len(clips['Ready'].T) == 1 and np.linalg.norm(f.pocket()-A([.14, 1.22, .48])) < .01 and np.linalg.norm(
            f.O['Hand.R']-A([-.12, 1.15, .40])) < .01,
        'Ready', 'one pose: pocket and right wrist in place')
    for n in ('Catch', 'CatchLow', 'CatchJump'):
        c = clips[n]
        say(
            abs(c.T[-1]-1) < 1e-5 and shut(c, .2)[1] < .01 and shut(c, .5)[0] > .99, n+' (arms)',
            'glove open to 0.2 s, closed from 0.5 s')
        f = c.at(.9)
        d = [np.linalg.norm(f.O['Finger%d_%d.R' % (k, j)]-f.ball()) for k in (2, 3) for j in (2, 3)]
        say(
            .027 < min(d) and max(d) < .055, n+' (arms)',
            'first fingers lie round the ball, %.0f to %.0f mm from its centre' % (min(d)*1000, max(d)*1000))


def models():
    """The player files carry these very clips."""
    for model, source in (('fielder.glb', 'clips.glb'), ('fp_arms.glb', 'fp_clips.glb')):
        ours, worn = read_glb(os.path.join(HERE, source)), read_glb(os.path.join(PLAYER, model))
        old = [n for n, c in ours.items() if n not in worn or len(worn[n].T) != len(c.T)
               or max(np.abs(worn[n].Q-c.Q).max(), np.abs(worn[n].P-c.P).max()) > 1e-4]
        say(
            not old, model,
            'old or missing: %s; run art/bodies/merge_clips.py' % ' '.join(old) if old else 'up to date')


def turned(c, deg):
    """The clip as the game shows it, turned about the vertical."""
    t = np.radians(deg)/2
    y, w = np.sin(t), np.cos(t)
    Q = c.Q.copy()
    x0, y0, z0, w0 = Q[:, 0].T
    Q[:, 0] = np.stack([w*x0+y*z0, w*y0+y*w0, w*z0-y*x0, w*w0-y*y0], 1)
    return Clip(c.name, c.T, Q, c.P @ matrices(A([0, y, 0, w])).T)


def baked_clips():
    b = {}
    for file, want in FRAMES.items():
        got = read_baked(file)
        say({k: len(c.T) for k, c in got.items()} == want, file, 'clips and their numbers of frames')
        b.update(got)
    for n, c in b.items():
        above(c)
        smooth(
            c, n in ('BatterIdle', 'CatcherIdle', 'Sprint'),
            {'PitchOverhand': 130, 'BatterSwing': 130, 'Underhand2': 130}.get(n, 60))
    for n in ('BatterIdle', 'CatcherIdle', 'Sprint'):
        closes(b[n])
    feet(b['Sprint'], lambda t: (0, 7.2*t))
    for n in (
            'BatterIdle', 'CatcherIdle', 'CatcherFront', 'CatcherHigh', 'CatcherLeft', 'CatcherRight', 'CatcherReturn'
    ):
        feet(b[n], STILL)
    # deliveries: pelvis and ankles at the key instants, the game's turn taken back
    plant = (-.006, .089, .989)
    rows = (
        (0, (-.08, .955, .17), (.12, .075, .42), (-.15, .075, 0)),
        (.66, (-.15, .99, .12), (-.12, .64, .25), (-.15, .075, 0)),
        (1.27, (0, .73, .73), plant, (-.15, .14, .13)),
        (1.52, (.04, .88, 1.04), plant, (-.18, .29, .52)),
        (2.12, (.02, .80, 1.35), plant, (-.22, .075, 1.55)))
    for n, deg, clock, ball, sink in (
            ('PitchOverhand', -90, (0, .70, 1.345, 1.61, 1.979), (-.43, 1.52, 1.74), .05),
            ('Underhand2', -np.degrees(1.38), (0, 2.2, 3.294, 3.7, 4.370), (-.45, .60, 1.60), .11)):
        c = b[n] = turned(b[n], deg)
        for t, (_, p, lead, pivot) in zip(clock, rows):
            point(c, t, lambda f: f.O['Pelvis'], p, sink, 'pelvis')
            point(c, t, lambda f: f.O['Foot.L'], lead, .05, 'lead ankle')
            point(c, t, lambda f: f.O['Foot.R'], pivot, .08, 'pivot ankle')
        point(c, clock[3], Frame.ball, ball, .06, 'ball at the release')
        say(
            max(np.linalg.norm(c.at(t).pocket()-c.at(t).ball()) for t in np.linspace(0, clock[1], 9)) < .045, n,
            'ball in the glove until the knee is high')
        g = A([c.at(t).O['Foot.L'] for t in np.linspace(clock[2]+.03, clock[4], 20)])
        say(np.ptp(g, 0).max() < .012, n, 'stride foot stays within %.0f mm' % (np.ptp(g, 0).max()*1000))
    arm_clear(b['PitchOverhand'], 'R', 1.65, thighs, 'throwing arm')
    # batter
    c = b['BatterSwing']
    point(c, .66, lambda f: f.handle(.74), (-.05, .91, .91), .03, 'bat point at the contact')
    v = (c.at(.67).handle(.74)-c.at(.65).handle(.74))/.02
    say(-14 < v[0] < -10, 'BatterSwing', 'it moves at (%.1f, %.1f, %.1f) m/s' % tuple(v))
    for n in ('BatterSwing', 'BatterIdle'):
        gap = [np.linalg.norm(f.on('Hand.L', HANDLE['L'])-f.on('Hand.R', HANDLE['R'])) for f in b[n].frames]
        say(max(abs(A(gap)-.09)) < .004, n, 'palms %.3f to %.3f apart on the handle' % (min(gap), max(gap)))
    f = c.frames[0]
    say(
        np.abs(A([f.O['Foot.L'], f.O['Foot.R']])-A([[.36, .075, 0], [-.36, .075, 0]])).max() < .045, 'BatterSwing',
        'stance: feet where the box expects them')
    say(
        np.linalg.norm(
            f.handle(.167)-A([.35, 1.30, .30])) < .06 and f.handle(1)[1] > f.handle(0)[1]+.5,
        'BatterSwing', 'stance: hands high, bat up')
    e = apart(b['BatterIdle'].Q[0], c.Q[0])
    say(e < 6, 'BatterIdle', 'begins within %.1f deg of the swing' % e)
    feet(c, STILL, [('L', .45, 1.0), ('L', 1.5, 1.95), ('R', .1, .46)])
    say(
        apart(c.Q[0], c.Q[-1]) < 4, 'BatterSwing', 'comes back to the stance within %.1f deg' % apart(c.Q[0], c.Q[-1])
    )
    # catcher: glove at the ball, trunk with it
    f = b['CatcherIdle'].frames[0]
    say(
        abs(f.O['Pelvis'][1]-.43) < .01 and np.abs(
            A([f.O['Foot.L'], f.O['Foot.R']])-A([[.34, .075, .23], [-.34, .075, .23]])).max() < .04,
        'CatcherIdle', 'crouch')
    for n, t, lean in (
            ('CatcherFront', 1.05, (0, 0, 1)), ('CatcherHigh', 1.15, (0, 1, 0)), ('CatcherLeft', .70, (1, 0, 0)),
            ('CatcherRight', .72, (-1, 0, 0))):
        d = b[n].at(t).O['Neck'] - b[n].frames[0].O['Neck']
        say(d @ A(lean) > .08, n, 'shoulders go %.2f m with the glove' % (d @ A(lean)))
    c = b['CatcherReturn']
    say(
        c.at(1.0).O['Pelvis'][1] > .70 and abs(c.at(1.85).O['Pelvis'][1]-.43) < .015, 'CatcherReturn',
        'half up, and down again by 1.85 s')
    # slide and what follows
    f, g, h = b['RunnerSlide'].frames[-1], b['RunnerStand'].frames[0], b['RunnerStand'].frames[-1]
    say(
        np.linalg.norm(f.O['Foot.L']-A([.1, .1, .9])) < .02 and abs(f.O['Pelvis'][1]-.2) < .02, 'RunnerSlide',
        'lies back, left ankle (%.2f, %.2f, %.2f)' % tuple(f.O['Foot.L']))
    say(max(np.linalg.norm(f.O[n]-g.O[n]) for n in BONES) < .02, 'RunnerStand', 'begins where the slide ends')
    say(
        np.hypot(*h.O['Pelvis'][[0, 2]]) < .02 and abs(
            h.O['Foot.L'][0]+h.O['Foot.R'][0]) < .01 and h.O['Head'][1] > 1.62,
        'RunnerStand', 'ends in an even stand over the origin')
    feet(b['RunnerStand'], STILL, [('R', 0, 1.6)])
    glove_clear(b['RunnerStand'], 2.8)
    glove_clear(b['Sprint'])


bones.check(say)
if '--models' in sys.argv:
    models()
model_clips()
arm_clips()
baked_clips()
print('%d held, %d failed' % (held, failed))
sys.exit(failed > 0)
