#!/usr/bin/python3
"""Checks the committed gloves, bats, gear and sounds against what the game relies on.

art/gloves/check.py [part of a file name ...]   tells every fault; exit code 1 if there is one.
Needs numpy alone. Metres; the palm frame: y along the fingers, z out of the palm, thumb at -x.
"""
import json
import os
import shutil
import struct
import subprocess
import sys
import wave
import numpy as np

HERE = os.path.dirname(os.path.abspath(__file__))
sys.path += [os.path.join(HERE, '..', 'bodies'), os.path.join(HERE, '..', 'packing')]
from glb import Glb
from picture_size import picture_size

ROOT = os.path.abspath(os.path.join(HERE, '..', '..'))
BONES = json.load(open(os.path.join(ROOT, 'art', 'skeleton.json'), encoding='utf8'))['bones']
HAND = next(b for b in BONES if b['name'] == 'Hand.L')
BALL, BALL_R = np.array([-0.012, 0.135, 0.040]), 0.0366
LEATHER = ['body', 'details', 'laces', 'lining']
SMALL, LARGE = 3.2e6, 1.6e6       # bytes a hero piece and any other piece may weigh


class Faults(list):
    def expect(self, truth, text, *values):
        if not truth:
            self.append(text % values)


def light(f, m, most):
    size = os.path.getsize(m.path)
    f.expect(size <= most, 'weighs %d kB', size // 1000)


def spread(points, triangles, step=0.002):
    """Points lying no further than about `step` apart over the whole surface."""
    t = points[triangles]
    side = np.maximum(np.linalg.norm(t[:, 1] - t[:, 0], axis=1), np.linalg.norm(t[:, 2] - t[:, 0], axis=1))
    many = np.clip(np.ceil(side / step), 1, 40).astype(int)
    out = []
    for n in np.unique(many):
        i, j = np.meshgrid(np.arange(n + 1), np.arange(n + 1))
        k = i + j <= n
        a, b = (i[k] / n)[:, None, None], (j[k] / n)[:, None, None]
        q = t[many == n]
        out.append((q[None, :, 0] * (1 - a - b) + q[None, :, 1] * a + q[None, :, 2] * b).reshape(-1, 3))
    return np.vstack(out)


def shape(f, m, weight=SMALL, skinned=False):
    """What holds for every piece; returns all points, their triangles and the surfaces."""
    light(f, m, weight)
    asked = set(m.doc.get('extensionsRequired', ())) - {'KHR_mesh_quantization'}
    f.expect(not asked, 'asks for extensions %s', asked)
    f.expect('cameras' not in m.doc, 'holds cameras')
    points, triangles, surfaces, n = [], [], [], 0
    for name, i in m.shown():
        node = m.doc['nodes'][i]
        f.expect(not set(node) & {'translation', 'rotation', 'scale', 'matrix'}, 'mesh node %s is moved', name)
        f.expect(('skin' in node) == skinned, 'mesh node %s: skin %s', name, 'skin' in node)
        for material, a in m.surfaces(i):
            f.expect('NORMAL' in a and 'TEXCOORD_0' in a, '%s lacks normals or UVs', material)
            uv = a['TEXCOORD_0']
            f.expect(uv.min() > -0.01 and uv.max() < 1.01, '%s: UVs from %.2f to %.2f', material, uv.min(), uv.max())
            f.expect(np.isfinite(a['POSITION']).all(), '%s: broken points', material)
            points.append(a['POSITION'])
            triangles.append(a['triangles'] + n)
            surfaces.append((material, a))
            n += len(a['POSITION'])
    return np.vstack(points), np.vstack(triangles), surfaces


def box(f, p, low, high, slack=0.012):
    """The bounding box lies within `slack` of the wanted one; None = free."""
    for i, axis in enumerate('xyz'):
        for have, want, end in ((p[:, i].min(), low[i], 'from'), (p[:, i].max(), high[i], 'to')):
            f.expect(want is None or abs(have - want) <= slack, '%s %s %.3f, not %s', axis, end, have, want)


def rests(f, skin, ball, slack=0.004):
    """A ball at this place lies in the leather: it touches it and nothing runs through it."""
    gap = np.linalg.norm(skin - ball, axis=1).min() - BALL_R
    f.expect(abs(gap) < slack, 'the ball lies %.1f mm off the leather', gap * 1000)


def role_glove(f, path):
    m = Glb(path)
    p, t, surfaces = shape(f, m, skinned=True)
    f.expect([n for n, _ in m.shown()] == ['Glove_Left'], 'mesh nodes %s', m.shown())
    f.expect([s[0] for s in surfaces] == LEATHER, 'materials %s', [s[0] for s in surfaces])
    joints = m.joints(m.node('Glove_Left'))
    f.expect(joints == [b['name'] for b in BONES], 'joints differ from the common skeleton')
    used = set()
    for material, a in surfaces:
        f.expect('TANGENT' in a, '%s lacks tangents', material)
        w = a['WEIGHTS_0']
        f.expect(np.abs(w.sum(1) - 1).max() < 0.01, '%s: weights do not add up to 1', material)
        used |= {joints[int(i)] for i in np.unique(a['JOINTS_0'][w > 0.001])}
    f.expect(used == {'Hand.L', 'Glove_Fingers', 'Glove_Thumb'}, 'follows %s', sorted(used))
    # rest pose -> palm frame -> where the game sets it
    q = (p - HAND['origin']) @ np.array([HAND[k] for k in 'xyz']).T
    c, s = np.cos(np.radians(-3)), np.sin(np.radians(-3))
    q = 0.94 * np.stack([q[:, 0] * c - q[:, 1] * s, q[:, 0] * s + q[:, 1] * c, q[:, 2]], 1) + (-0.035, -0.006, -0.002)
    box(f, q, (-0.15, -0.035, None), (0.095, 0.276, None))
    rests(f, spread(q, t), BALL)


def shop_glove(size):
    """Unskinned: fingertips up, thumb at +x, pocket to -z; its centre lies where the game looks for it."""
    def look(f, path):
        m = Glb(path)
        p, t, surfaces = shape(f, m, LARGE)
        f.expect([s[0] for s in surfaces] == LEATHER, 'materials %s', [s[0] for s in surfaces])
        box(f, p / size, (-0.12, -0.083, None), (0.14, 0.235, None), 0.015)
        rests(f, spread(p, t), np.array([-0.003, 0.091, -0.013]) * size, 0.006)
        f.expect(p[p[:, 0] > 0.125][:, 1].min() > 0.045, 'the thumb is not where the game bends it')
    return look


def mitt(f, path):
    m = Glb(path)
    p, t, surfaces = shape(f, m)
    box(f, p, (-0.15, -0.17, None), (0.15, 0.145, None), 0.015)
    rests(f, spread(p, t), np.zeros(3))
    f.expect(all(len(a['shapes']) == 1 and 'NORMAL' in a['shapes'][0] for _, a in surfaces), 'wants one closing shape with normals')
    shut = np.vstack([a['POSITION'] + a['shapes'][0]['POSITION'] for _, a in surfaces])
    f.expect(np.ptp(shut[:, 0]) < np.ptp(p[:, 0]) - 0.03, 'the closing shape does not close')


def wood(f, path):
    p, _, _ = shape(f, Glb(path), LARGE)
    f.expect(abs(p[:, 1].min()) < 1e-4 and abs(p[:, 1].max() - 0.86) < 1e-4, 'length from %.4f to %.4f', p[:, 1].min(),
             p[:, 1].max())
    y, r = p[:, 1] / 0.86, np.hypot(p[:, 0], p[:, 2])
    f.expect(abs(r[y < 0.03].max() - 0.025) < 0.0025, 'knob of radius %.4f', r[y < 0.03].max())
    grip, barrel = r[(y > 0.08) & (y < 0.28)], r[(y > 0.66) & (y < 0.95)]
    f.expect(len(grip) and np.abs(grip - 0.014).max() < 0.002, 'grip of radius %s', np.unique(grip.round(4)))
    f.expect(len(barrel) and np.abs(barrel - 0.032).max() < 0.0005, 'barrel of radius %s', np.unique(barrel.round(4)))


def worn(low, high, first=None, slack=0.015):
    """An unskinned piece of gear that fills the given box round its own origin."""
    def look(f, path):
        m = Glb(path)
        p, _, surfaces = shape(f, m, LARGE)
        box(f, p, low, high, slack)
        f.expect(len(m.shown()) == 1, '%d mesh nodes', len(m.shown()))
        f.expect(first is None or surfaces[0][0] == first, 'main surface is %s', surfaces[0][0])
    return look


def on_the_skeleton(*wanted):
    """Pieces on the common player's skeleton; the branded glove hangs on its hand without a skin."""
    def look(f, path):
        m = Glb(path)
        light(f, m, SMALL)
        pieces = dict(m.shown())
        f.expect(set(wanted) == set(pieces), 'holds %s', sorted(pieces))
        f.expect({b['name'] for b in BONES} <= {n.get('name') for n in m.doc['nodes']},
                 'joints differ from the common skeleton')
        for name, i in pieces.items():
            f.expect(('skin' in m.doc['nodes'][i]) != (name == 'Equipment_Glove'), '%s: everything but the glove wants a skin', name)
        if 'Equipment_Glove' in pieces:
            up = np.ptp(next(m.surfaces(pieces['Equipment_Glove']))[1]['POSITION'], axis=0)
            f.expect(up.argmax() == 1, 'the glove does not stand upright')
    return look


def mask_view(f, path):
    f.expect(picture_size(open(path, 'rb').read()) == (1024, 1024), 'not a JPEG picture of 1024 x 1024')


# ---- sounds --------------------------------------------------------------------------

def hit(shortest, longest):
    """One short sound, loud from the start."""
    def look(f, path):
        with wave.open(path) as w:
            f.expect((w.getnchannels(), w.getsampwidth(), w.getframerate()) == (1, 2, 44100),
                     'not 44.1 kHz, 16 bit, mono')
            x = np.frombuffer(w.readframes(w.getnframes()), '<i2') / 32768
        f.expect(shortest <= len(x) / 44100 <= longest, 'lasts %.2f s', len(x) / 44100)
        peak = 20 * np.log10(np.abs(x).max() + 1e-9)
        f.expect(-1.5 < peak < -0.5, 'peaks at %.1f dB', peak)
        f.expect(np.abs(x[:220]).max() > 0.1 * np.abs(x).max(), 'starts with silence')
        f.expect(np.abs(x[-44:]).max() < 0.01, 'breaks off')
    return look


def decoded(path):
    """Samples of an Ogg Vorbis file, or None where nothing here can decode it."""
    if not shutil.which('oggdec'):
        return None
    raw = subprocess.run(['oggdec', '-Q', '-R', '-o', '-', path], stdout=subprocess.PIPE, check=True).stdout
    return np.frombuffer(raw, '<i2').reshape(-1, 2) / 32768


def stream(shortest, longest, channels=2, loops=False):
    """An Ogg Vorbis file; its length stands in its last page. A loop goes on where it ends."""
    def look(f, path):
        raw = open(path, 'rb').read()
        head = raw.find(b'\x01vorbis')
        f.expect(raw[:4] == b'OggS' and head > 0, 'no Ogg Vorbis')
        if head < 0:
            return
        have, rate = struct.unpack('<BI', raw[head + 11:head + 16])
        last = raw.rfind(b'OggS')
        seconds = struct.unpack('<q', raw[last + 6:last + 14])[0] / rate
        f.expect((have, rate) == (channels, 44100), '%d channels at %d Hz', have, rate)
        f.expect(shortest <= seconds <= longest, 'lasts %.2f s', seconds)
        x = decoded(path)
        if x is None:
            print('%s: loudness and seam not looked at, oggdec is missing' % os.path.basename(path))
            return
        f.expect(0.3 < np.abs(x).max(), 'peaks at %.2f', np.abs(x).max())
        if loops:
            # a step or a bend at the repeat, against those everywhere else
            turn = np.concatenate([x[-4:], x[:4]])
            for order, name in ((1, 'step'), (2, 'bend')):
                usual = np.diff(x, order, axis=0).std()
                f.expect(np.abs(np.diff(turn, order, axis=0)).max() < 4 * usual, 'a %s at the repeat', name)
            level = [np.sqrt(np.mean(p ** 2)) for p in (x[-22050:], x[:22050])]
            f.expect(0.5 < level[0] / level[1] < 2, 'the loudness jumps at the repeat')
    return look


WANTED = {
    'zentrofal/Fielder_Glove_Game.glb': role_glove,
    'zentrofal/Pitcher_Glove_Game.glb': role_glove,
    'zentrofal/FirstBase_Mitt_Game.glb': role_glove,
    'player/catcher_modern_v3/catcher_mitt_modern.glb': mitt,
    'zentrofal/Baseball_Bat_Natural.glb': wood,
    'zentrofal/Baseball_Bat_Orange.glb': wood,
    'zentrofal/Baseball_Bat_Brown.glb': wood,
    'audio/umpire/ball.wav': hit(0.2, 0.7),
    'audio/umpire/strike.wav': hit(0.2, 0.7),
    'audio/umpire/out.wav': hit(0.2, 0.7),
    'audio/umpire/safe.wav': hit(0.2, 0.7),
    'audio/stadium/crowd_loop.ogg': stream(19.9, 20.1, loops=True),
    'audio/stadium/cheer.ogg': stream(8.0, 10.0),
    'audio/menu/first_pitch.ogg': stream(30, 90, loops=True),
}


for glove, size in (('sand_01', 0.96), ('choco_02', 1.02), ('black_03', 0.99), ('navy_04', 1.0),
                    ('burgundy_05', 1.035)):
    WANTED['equipment_0320/glove_%s.glb' % glove] = shop_glove(size)
for name, low, high, first in (
        ('wrist_short', (-0.033, -0.025, -0.039), (0.045, 0.025, 0.039), 'Band_Dye'),
        ('wrist_long', (-0.033, -0.045, -0.039), (0.045, 0.045, 0.039), 'Band_Dye'),
        ('wrist_tape', (-0.033, -0.0225, -0.039), (0.045, 0.0225, 0.039), 'Band_Dye'),
        ('glove_details', (-0.035, -0.035, -0.042), (0.045, 0.017, 0.042), 'Cuff_Dye'),
        ('sliding_mitt', (-0.058, -0.018, -0.045), (0.070, 0.222, 0.045), 'Mitt_Dye'),
        ('elbow_compact', (-0.060, -0.054, -0.066), (0.060, 0.059, 0.053), 'Guard_Dye'),
        ('elbow_wrap', (-0.060, -0.059, -0.066), (0.060, 0.134, 0.053), 'Guard_Dye'),
        ('sunglasses', (-0.088, -0.022, -0.148), (0.088, 0.021, 0.002), 'Frame_Dye'),
        ('cleats_low', (-0.052, 0.0, -0.152), (0.052, 0.12, 0.156), 'Shoe_Dye'),
        ('cleats_mid', (-0.052, 0.0, -0.152), (0.052, 0.15, 0.156), 'Shoe_Dye'),
        ('ankle_sock', (-0.036, 0.055, -0.056), (0.036, 0.175, 0.032), 'Sock'),
        ('shin_guard', (-0.085, -0.15, -0.093), (0.085, 0.15, 0.084), 'Guard_Dye'),
        ('foot_guard', (-0.046, -0.077, -0.016), (0.046, 0.063, 0.066), 'Guard_Dye'),
        ('arm_sleeve', (-0.056, -0.225, -0.048), (0.056, 0.225, 0.048), 'Sleeve_Dye')):
    WANTED['equipment_0240/%s.glb' % name] = worn(low, high, first, 0.008)
for bat in ('maple_01', 'ash_02', 'birch_03', 'walnut_04', 'royal_05'):
    WANTED['equipment_0320/bat_%s.glb' % bat] = wood
# a catcher's pieces look to -z; the shop's blue set has the same forms
for folder in ('catcher_modern_v3', 'catcher_rare'):
    WANTED['player/%s/catcher_helmet_mobile.glb' % folder] = worn((-0.12, -0.21, -0.165), (0.12, 0.165, 0.18), 'Shell')
    WANTED['player/%s/chest_protector_mobile.glb' % folder] = worn((-0.195, -0.37, -0.14), (0.195, 0.23, 0.20), 'Shell',
                                                                   0.02)
    WANTED['player/%s/leg_guard_left_mobile.glb' % folder] = worn((-0.1, -0.467, -0.18), (0.1, 0.09, 0.09), 'Shell',
                                                                  0.02)
    WANTED['player/%s/leg_guard_right_mobile.glb' % folder] = worn((-0.1, -0.467, -0.18), (0.1, 0.09, 0.09), 'Shell',
                                                                   0.02)
WANTED.update({
    'player/catcher_modern_v2/catcher_mask_view_hockey.jpg': mask_view,
    'player/branded_glove.glb': on_the_skeleton('Equipment_Glove'),
    'player/wardrobe.glb': on_the_skeleton('Skin_Jersey', 'Skin_Pants', 'Skin_Feet', 'Belt', 'Hair_five_tool',
                                           'Hair_power_slugger', 'Hair_veteran_catcher'),
    'zentrofal/Umpire_Mask.glb': worn((-0.12, -0.15, -0.20), (0.12, 0.09, 0.165), 'Frame'),
    'zentrofal/Ball_Pouch.glb': worn((-0.045, -0.14, -0.09), (0.062, 0.045, 0.09), 'Pouch'),
    'zentrofal/Necklace.glb': worn((-0.055, 0.01, -0.085), (0.055, 0.05, 0.045), 'Necklace_Dye'),
})
WANTED['audio/baseball/bat_contact.wav'] = hit(0.3, 0.5)
WANTED['audio/baseball/fielder_catch.wav'] = hit(0.2, 0.3)
WANTED['audio/baseball/catcher_mitt.wav'] = hit(0.3, 0.5)


def main(only):
    bad = 0
    names = [n for n in WANTED if not only or any(o in n for o in only)]
    for name in names:
        f = Faults()
        path = os.path.join(ROOT, 'assets', name)
        if os.path.exists(path):
            WANTED[name](f, path)
        else:
            f.append('is missing')
        for text in f:
            print('%s: %s' % (name, text))
        bad += bool(f)
    print('%d of %d files as the game needs them' % (len(names) - bad, len(names)))
    return 1 if bad or not names else 0


if __name__ == '__main__':
    sys.exit(main(sys.argv[1:]))
