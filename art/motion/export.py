"""Writes clips: a .glb with the skeleton and an animation a clip, and the baked JSON files."""
import json, os, sys
import numpy as np
from rig import SK, m2q, rot

sys.path.append(os.path.join(os.path.dirname(os.path.abspath(__file__)), '..', 'bodies'))
from glb import Glb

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
    g = Glb()
    nodes = g.doc['nodes']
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
    g.doc['scenes'] = [dict(nodes=[n])]
    g.doc['skins'] = [
        dict(name='Armature', inverseBindMatrices=g.add_array(A(ibm).astype('f4')), joints=list(range(n)), skeleton=0)]
    g.doc['animations'] = []
    for c in clips:
        Q, P = tracks(c.frames)
        t = g.add_array(c.times.astype('f4'), limits=True)
        sm, ch = [], []
        for i in range(len(SK.names)):
            sm.append(dict(input=t, output=g.add_array(Q[:, i].astype('f4')), interpolation='LINEAR'))
            ch.append(dict(sampler=len(sm)-1, target=dict(node=i, path='rotation')))
        sm.append(dict(input=t, output=g.add_array(P.astype('f4')), interpolation='LINEAR'))
        ch.append(dict(sampler=len(sm)-1, target=dict(node=0, path='translation')))
        g.doc['animations'].append(dict(name=c.name, samplers=sm, channels=ch))
    g.save(path)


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
