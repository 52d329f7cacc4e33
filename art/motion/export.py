"""Writes clips: a .glb with the skeleton and an animation a clip, and the baked JSON files."""
import json, struct
import numpy as np
from rig import SK, m2q, rot

A = np.array
BAKED = [
    'Pelvis', 'Spine', 'Chest', 'Neck', 'Head', 'Clavicle.L', 'UpperArm.L', 'Forearm.L', 'Hand.L', 'Clavicle.R',
    'UpperArm.R', 'Forearm.R', 'Hand.R', 'Thigh.L', 'Shin.L', 'Foot.L', 'Thigh.R', 'Shin.R', 'Foot.R']


def tracks(frames):
    """Local quaternions (frame, bone, 4), neighbours in one hemisphere, and the pelvis path."""
    Q = A([[m2q(r) for r in f.local()[0]] for f in frames])
    for i in range(1, len(Q)):
        Q[i] *= np.where((Q[i]*Q[i-1]).sum(1, keepdims=True) < 0, -1, 1)
    return Q, A([f.O['Pelvis'] for f in frames])


def baked_json(clips, path, bones=BAKED):
    out = {}
    for c in clips:
        Q, P = tracks(c.frames)
        if c.info.get('turn'):                   # the whole body is turned when the clip is played
            R = rot((0, 1, 0), c.info['turn'])
            P = P @ R.T
            q = m2q(R)
            Q[:, 0] = A([quat_mul(q, a) for a in Q[:, 0]])
        fr = []
        for p, q in zip(P, Q):
            place = [p if b == 'Pelvis' else SK.lO[SK.id[b]] for b in bones]
            turn = [q[SK.id[b]] for b in bones]
            fr.append([[round(float(x), 5) for x in o] + [round(float(x), 6) for x in r] for o, r in zip(place, turn)])
        out[c.name] = dict(length=round((len(P)-1)/30, 6), meta=dict(root=[[0, 0]]*len(P)), frames=fr)
    json.dump(dict(bones=bones, clips=out), open(path, 'w'), separators=(',', ':'))


def quat_mul(a, b):
    x, y, z, w = a
    X, Y, Z, W = b
    return A([w*X+x*W+y*Z-z*Y, w*Y-x*Z+y*W+z*X, w*Z+x*Y-y*X+z*W, w*W-x*X-y*Y-z*Z])


def glb(clips, path):
    """glTF binary: armature at identity, every clip keys every bone's rotation and the pelvis' position."""
    buf, views, acc = bytearray(), [], []

    def add(a, kind, target=None, rng=False):
        a = np.ascontiguousarray(a)
        while len(buf) % 4:
            buf.append(0)
        v = dict(buffer=0, byteOffset=len(buf), byteLength=a.nbytes)
        if target:
            v['target'] = target
        buf.extend(a.tobytes())
        views.append(v)
        d = dict(
            bufferView=len(views)-1, componentType={'float32': 5126, 'uint32': 5125, 'uint8': 5121}[a.dtype.name],
            count=len(a), type=kind)
        if rng:
            d['min'], d['max'] = (np.atleast_1d(a.min(0)).tolist(), np.atleast_1d(a.max(0)).tolist())
        acc.append(d)
        return len(acc)-1

    nodes = []
    for i, n in enumerate(SK.names):
        nodes.append(dict(name=n, translation=SK.lO[i].tolist(), rotation=m2q(SK.lR[i]).tolist()))
        kids = [k for k, p in enumerate(SK.par) if p == i]
        if kids:
            nodes[i]['children'] = kids
    ibm = []
    for R, o in zip(SK.R, SK.O):
        m = np.eye(4)
        m[:3, :3], m[:3, 3] = R.T, -R.T @ o
        ibm.append(m.T.ravel())
    n = len(nodes)
    nodes.append(dict(name='Armature', children=[0]))
    anims = []
    for c in clips:
        Q, P = tracks(c.frames)
        t = add(c.times.astype('f4'), 'SCALAR', None, True)
        sm, ch = [], []
        for i in range(len(SK.names)):
            sm.append(dict(input=t, output=add(Q[:, i].astype('f4'), 'VEC4'), interpolation='LINEAR'))
            ch.append(dict(sampler=len(sm)-1, target=dict(node=i, path='rotation')))
        sm.append(dict(input=t, output=add(P.astype('f4'), 'VEC3'), interpolation='LINEAR'))
        ch.append(dict(sampler=len(sm)-1, target=dict(node=0, path='translation')))
        anims.append(dict(name=c.name, samplers=sm, channels=ch))
    j = dict(
        asset=dict(version='2.0'), scene=0, scenes=[dict(nodes=[n])], nodes=nodes,
        skins=[
            dict(
                name='Armature', inverseBindMatrices=add(A(ibm).astype('f4'), 'MAT4'), joints=list(range(n)),
                skeleton=0)],
        animations=anims, accessors=acc, bufferViews=views, buffers=[dict(byteLength=len(buf))])
    js = json.dumps(j, separators=(',', ':')).encode()
    js += b' '*(-len(js) % 4)
    buf.extend(b'\0'*(-len(buf) % 4))
    with open(path, 'wb') as f:
        f.write(
            struct.pack(
                '<4sII', b'glTF', 2, 28+len(js)+len(buf)
            ) + struct.pack('<I4s', len(js), b'JSON') + js + struct.pack('<I4s', len(buf), b'BIN\0') + buf)


def meta(clips):
    """Facts about the model's clips that the game reads; directions in an actor's frame (front -z)."""
    out = {}
    for c in clips:
        i = c.info
        if 'file' in i or not (i.get('speed') or 'release' in i or 'root' in i):
            continue
        m = out[c.name] = dict(i.get('meta', {}))
        if i.get('speed'):
            m['speed'] = i['speed']
            continue
        if 'release' in i:
            m.update(release=i['release'], throw_dir=[0, -1])
        root = i.get('root', lambda t: (0, 0))
        m['root'] = [[round(0-float(x), 4), round(0-float(z), 4)] for x, z in (root(t) for t in c.times)]
    return out
