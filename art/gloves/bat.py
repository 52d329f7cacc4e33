"""Turned wooden bats: one blank of growth rings, cut by the lathe.

blender -b --factory-startup --python bat.py [-- key of WOODS ...]
"""
import os
import sys
import numpy as np
import bpy

sys.path.insert(0, os.path.dirname(os.path.abspath(__file__)))
import files
import leather
import lettering
from ball import save

LENGTH = 0.86
BURNT, GOLD = (.16, .07, .03), (.72, .55, .30)
WOODS = {  # light wood, dark ring, roughness of the lacquer, then what sets a bat apart:
    # ring (mm between growth rings), ink of the mark, handle and knob (their radius against the common one),
    # stain (colours below a height, m), tape (colour of a wound grip), brass (inlaid rings, m)
    'natural': ('zentrofal/Baseball_Bat_Natural', (.80, .61, .40), (.60, .40, .22), .30, {}),
    'orange': ('zentrofal/Baseball_Bat_Orange', (.78, .38, .12), (.50, .19, .05), .26, {}),
    'brown': ('zentrofal/Baseball_Bat_Brown', (.36, .20, .11), (.19, .09, .045), .28, dict(ink=GOLD)),
    'maple': ('equipment_0320/bat_maple_01', (.86, .70, .50), (.74, .54, .34), .24,
              dict(ring=1.7, ink=(.10, .10, .12))),
    'ash': ('equipment_0320/bat_ash_02', (.085, .080, .078), (.030, .028, .028), .34,
            dict(ring=4.6, ink=(.80, .80, .78), handle=.93)),
    'birch': ('equipment_0320/bat_birch_03', (.50, .40, .31), (.30, .22, .16), .36,
              dict(ring=2.6, knob=1.06, stain=(.30, (.20, .15, .12), (.10, .07, .055)))),
    'walnut': ('equipment_0320/bat_walnut_04', (.66, .50, .34), (.47, .32, .19), .26,
               dict(ring=3.0, stain=(.47, (.20, .105, .060), (.095, .045, .025)), tape=(.07, .05, .04))),
    'royal': ('equipment_0320/bat_royal_05', (.87, .83, .73), (.79, .73, .61), .18,
              dict(ring=2.2, ink=GOLD, stain=(.50, (.022, .021, .024), (.012, .012, .014)),
                   brass=(.480, .488, .496, .812, .820))),
}


def radius(t, handle=1.0, knob_size=1.0):
    """Turning profile over the length, knob at 0."""
    def s(a, b):
        x = np.clip((t - a) / (b - a), 0, 1)
        return x * x * (3 - 2 * x)
    r = 0.0130 + 0.0010 * s(0.05, 0.25) + (0.032 - 0.014) * s(0.26, 0.66)
    r = r * (1 + (handle - 1) * (1 - s(0.22, 0.45)))
    y = t * LENGTH
    knob = 0.025 * knob_size * np.sqrt(np.clip(1 - np.abs((y - 0.0105) / 0.0108) ** 2.6, 0, 1))
    flare = 0.0125 * np.exp(-np.clip(y - 0.016, 0, 1) / 0.0095)
    r = np.where(y < 0.0215, np.maximum(knob, np.where(y > 0.0105, r + flare, 0)), r + flare * (y > 0.0105))
    end = np.clip((y - (LENGTH - 0.022)) / 0.022, 0, 1)
    return r * np.sqrt(np.clip(1 - end ** 2.8, 0, 1))


def main(kind):
    bpy.ops.wm.read_factory_settings(use_empty=True)
    file, light, dark, gloss, extra = WOODS[kind]
    form = extra.get('handle', 1.0), extra.get('knob', 1.0)
    # rings close together where the profile turns quickly
    y = np.unique(np.r_[0, 0.0006, 0.002, 0.0045, 0.0085, 0.0125, 0.0165, 0.0190, 0.0212, 0.024, 0.029, 0.036, 0.05,
                        0.09,
                        np.linspace(0.15, 0.60, 13), 0.70, 0.79, LENGTH - 0.022, LENGTH - 0.015, LENGTH - 0.009,
                        LENGTH - 0.0045, LENGTH - 0.0015, LENGTH])
    r = radius(y / LENGTH, *form)
    n = 28
    a = np.linspace(0, 2 * np.pi, n + 1) - np.pi / 2          # the mark, in the picture's middle, looks to +z
    verts = np.stack([np.cos(a)[None] * r[:, None], np.repeat(y[:, None], n + 1, 1), np.sin(a)[None] * r[:, None]], -1)
    verts[0, :, ::2] = 0                                      # closes the knob's flat end
    # picture: once round across, the whole length up; ends have their own share of it
    prof = np.r_[0, np.cumsum(np.hypot(np.diff(r), np.diff(y)))]
    v = prof / prof[-1]
    idx = lambda i, j: i * (n + 1) + j
    faces, uvs = [], []
    for i in range(len(y) - 1):
        for j in range(n):
            faces.append((idx(i, j), idx(i + 1, j), idx(i + 1, j + 1), idx(i, j + 1)))
            uvs.append([(j / n, v[i]), (j / n, v[i + 1]), ((j + 1) / n, v[i + 1]), ((j + 1) / n, v[i])])
    P = verts.reshape(-1, 3)
    dr, dy = np.gradient(r), np.gradient(y)
    nn = np.stack([np.cos(a)[None] * dy[:, None], np.repeat(-dr[:, None], n + 1, 1), np.sin(a)[None] * dy[:, None]],
                  -1).reshape(-1, 3)
    nn[:n + 1], nn[-(n + 1):] = (0, -1, 0), (0, 1, 0)
    nn /= np.linalg.norm(nn, axis=1)[:, None]
    me = bpy.data.meshes.new(os.path.basename(file))
    me.from_pydata(np.stack([P[:, 0], -P[:, 2], P[:, 1]], -1).tolist(), [], faces)
    me.uv_layers.new(name='UVMap').data.foreach_set('uv', np.array(uvs).ravel())
    me.polygons.foreach_set('use_smooth', np.ones(len(faces), bool))
    me.use_auto_smooth = True
    me.normals_split_custom_set_from_vertices(np.stack([nn[:, 0], -nn[:, 2], nn[:, 1]], -1).tolist())
    ob = bpy.data.objects.new(os.path.basename(file), me)
    bpy.context.collection.objects.link(ob)

    # wood: where each texel lies in the plank
    W, H = 512, 2048
    ang = (np.arange(W) + 0.5) / W * 2 * np.pi
    yy = np.interp((np.arange(H) + 0.5) / H, v, y)
    rr = np.interp(yy, y, r)
    x = np.cos(ang)[None] * rr[:, None]
    z = np.sin(ang)[None] * rr[:, None]
    rng = np.random.default_rng(7)
    big = leather.noise(1024, 1, 6, 3)
    bend = np.interp(yy, np.linspace(0, LENGTH, 1024), big[:, 5])[:, None]
    sway = np.interp(yy, np.linspace(0, LENGTH, 1024), big[:, 300])[:, None]
    tree = np.hypot(x + 0.055 + 0.0035 * bend, z + 0.012 + 0.004 * sway)
    tree = tree + 0.0006 * leather.noise(2048, 2, 30, 5, stretch=3.5)[:H, :W]
    ring = tree / (extra.get('ring', 3.6) * 0.001)
    width = np.interp(ring % 40, np.arange(41), rng.uniform(0.6, 1.4, 41))
    f = ring % 1.0
    late = np.clip(f ** 3.0 * 1.15, 0, 1) * np.clip((1 - f) / 0.06, 0, 1) * width
    # pores: short dark strokes along the grain, more of them in the early wood
    fibre = leather.noise(2048, 30, 400, 6, stretch=7.0, slope=0.4)[:H, :W]
    pores = np.clip(fibre - 1.1, 0, 1.5) * (0.35 + 0.65 * (f < 0.3))
    flame = leather.noise(2048, 3, 60, 8, stretch=3.0, slope=0.8)[:H, :W]
    mix = np.clip(0.10 + 0.75 * late + 0.30 * pores + 0.05 * fibre + 0.04 * flame, 0, 1)[..., None]
    light, dark = np.array(light), np.array(dark)
    if 'stain' in extra:
        at, light2, dark2 = extra['stain']
        below = np.clip((at - yy) / 0.0006 + 0.5, 0, 1)[:, None, None]
        light, dark = light * (1 - below) + np.array(light2) * below, dark * (1 - below) + np.array(dark2) * below
    colour = light * (1 - mix) + dark * mix
    colour *= 1 + 0.035 * leather.noise(2048, 1, 10, 9, stretch=2.0)[:H, :W, None]
    rough = gloss + 0.06 * pores + 0.04 * np.clip(flame, -1, 1)
    height = -0.05 * pores - 0.02 * late
    # burnt-in mark on the barrel, read with the knob to the left
    mm = 1000 * prof[-1]
    at = 0.66
    k = 6.0
    burn = np.zeros((H, W))
    for text, size, off in (('MIRENTHAL', 11, 0), ('PROFESSIONAL MODEL', 3.6, -11), ('DALVORIN BASEBALL', 3.6, 11)):
        m = lettering.mask(text, size, 140, 16, k)
        hh, ww = m.shape
        yi = ((np.arange(H) + 0.5) / H - at) * mm
        xi = ((np.arange(W) + 0.5) / W - 0.5) * 2 * np.pi * 32 - off
        gx = np.rint((yi + 70) * k).astype(int)
        gy = np.rint((8 + xi) * k).astype(int)
        ok = ((gx >= 0) & (gx < ww))[:, None] & ((gy >= 0) & (gy < hh))[None]
        burn = np.maximum(burn, m[np.clip(gy, 0, hh - 1)[None], np.clip(gx, 0, ww - 1)[:, None]] * ok)
    yi = ((np.arange(H) + 0.5) / H - at)[:, None] * mm
    xi = (((np.arange(W) + 0.5) / W - 0.5) * 2 * np.pi * 32)[None]
    oval = np.sqrt((yi / 62) ** 2 + (xi / 20) ** 2)
    burn = np.maximum(burn, np.clip(1.3 - np.abs(oval - 1) * 26, 0, 1))
    ink = extra.get('ink', BURNT)
    colour = colour * (1 - 0.85 * burn[..., None]) + np.array(ink) * 0.85 * burn[..., None]
    height = height - 0.10 * burn
    # handled wood: darker grip, ball marks on the barrel
    grip = np.clip((0.27 - yy) / 0.10, 0, 1)[:, None, None] * (0.10 + 0.05 * np.clip(flame, -1, 2)[..., None])
    colour = colour * (1 - grip * np.array([0.8, 1, 1.1]))
    rough = rough + 0.9 * grip[..., 0]
    metal = 0 * rough
    if 'tape' in extra:                       # one strip wound from the knob upwards, edges a little proud
        turn = yy[:, None] / 0.0125 + ang[None] / (2 * np.pi)
        wound = np.clip((yy - 0.030) / 0.0008, 0, 1)[:, None] * np.clip((0.285 - yy) / 0.0008, 0, 1)[:, None]
        lap = np.exp(-((turn % 1 - 0.5) / 0.10) ** 2)
        cloth = leather.noise(2048, 200, 600, 11, slope=0.0)[:H, :W]
        colour = (colour * (1 - wound[..., None])
                  + (np.array(extra['tape']) * (1 + 0.18 * cloth + 0.5 * lap)[..., None]) * wound[..., None])
        rough = rough * (1 - wound) + 0.88 * wound
        height = height * (1 - wound) + (0.55 * lap + 0.04 * cloth) * wound
    if 'brass' in extra:
        inlay = sum(np.clip(1.3 - np.abs(yy - b) / 0.0011, 0, 1) for b in extra['brass'])[:, None] * np.ones((1, W))
        inlay = np.clip(inlay + burn, 0, 1)
        colour = colour * (1 - inlay[..., None]) + np.array([0.80, 0.58, 0.28]) * inlay[..., None]
        metal, rough, height = inlay, rough * (1 - inlay) + 0.30 * inlay, height - 0.25 * inlay
    normal = leather.normal(height, 4.0)
    save(ob, 'bat_' + kind, files.asset(file + '.glb'), colour, normal,
         np.stack([np.ones_like(rough), np.clip(rough, 0.12, 0.9), metal], -1))


if __name__ == '__main__':
    for k in sys.argv[sys.argv.index('--') + 1:] if '--' in sys.argv else WOODS:
        main(k)
