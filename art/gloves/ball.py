"""The baseball: a cube sphere with a painted leather cover and its raised double seam. The game draws its
ball in a shader; this one lies in the gloves on the pictures of show.py.

blender -b --factory-startup --python ball.py
"""
import os
import sys
import numpy as np
import bpy

sys.path.insert(0, os.path.dirname(os.path.abspath(__file__)))
import bake
import files
import leather

R = 0.0366
FACE, CELLS = 512, 14
STITCHES = 108
A = 0.42


def seam_curve(t):
    """Unit vectors of the one closed seam, t from 0 to 4 pi."""
    f = np.pi / 2 - (np.pi / 2 - A) * np.cos(t)
    l = t / 2 + A * np.sin(2 * t)
    return np.stack([np.sin(f) * np.cos(l), np.sin(f) * np.sin(l), np.cos(f)], -1)


def seam(p):
    """Signed distance from the seam and length along it (both in millimetres)."""
    n = 1600
    t = np.arange(n) / n * 4 * np.pi
    c = seam_curve(t)
    step = np.linalg.norm(np.roll(c, -1, 0) - c, axis=1)
    arc = np.r_[0, np.cumsum(step)]
    shape = p.shape[:-1]
    q = p.reshape(-1, 3)
    near = np.empty(len(q), int)
    for i in range(0, len(q), 20000):
        near[i:i + 20000] = (q[i:i + 20000] @ c.T).argmax(1)
    T = (np.roll(c, -1, 0) - np.roll(c, 1, 0))
    T /= np.linalg.norm(T, axis=1)[:, None]
    d = q - c[near]
    along = (d * T[near]).sum(1)
    side = (d * np.cross(c[near], T[near])).sum(1)
    s = arc[near] + along
    return (side * R * 1000).reshape(shape), (s / arc[-1]).reshape(shape)


def cover(p):
    """Height in millimetres and colour of the cover at unit vectors p."""
    d, s = seam(p)
    a = np.abs(d)
    h = 0.30 * np.exp(-((a - 1.3) / 1.5) ** 2) - 0.55 * np.exp(-(d / 0.35) ** 2)
    # threads lean towards the seam: a V a stitch
    x = (s * STITCHES - a * 0.20) % 1.0 - 0.5
    across = x * 2.75
    body = np.clip((4.0 - a) / 0.5, 0, 1) * np.clip((a - 0.25) / 0.25, 0, 1)
    th = np.clip(1 - (across / 0.72) ** 2, 0, 1) ** 0.5 * body
    h = h + 0.50 * th
    hole = np.exp(-((a - 4.25) / 0.35) ** 2 - (across / 0.5) ** 2)
    h = h - 0.35 * hole
    return d, th, hole, h


def main():
    bpy.ops.wm.read_factory_settings(use_empty=True)
    axes = [np.array(a, float) for a in (((1, 0, 0), (0, 1, 0), (0, 0, 1)), ((-1, 0, 0), (0, -1, 0), (0, 0, 1)),
                                         ((0, 1, 0), (-1, 0, 0), (0, 0, 1)), ((0, -1, 0), (1, 0, 0), (0, 0, 1)),
                                         ((0, 0, 1), (0, 1, 0), (-1, 0, 0)), ((0, 0, -1), (0, 1, 0), (1, 0, 0)))]

    def point(k, a, b):
        n, x, y = axes[k]
        v = n + np.tan(a * np.pi / 4)[..., None] * x + np.tan(b * np.pi / 4)[..., None] * y
        return v / np.linalg.norm(v, axis=-1, keepdims=True)

    W, H = FACE * 3, FACE * 2
    pad = 8
    normal = np.zeros((H, W, 3))
    colour = np.zeros((H, W, 3))
    orm = np.zeros((H, W, 3))
    grain, _ = leather.grain(512)
    verts, faces, uvs = [], [], []
    for k in range(6):
        ox, oy = (k % 3) * FACE, (k // 3) * FACE
        e = (np.arange(FACE) + 0.5 - pad) / (FACE - 2 * pad) * 2 - 1
        a, b = np.meshgrid(e, e, indexing='xy')
        d, th, hole, h = cover(point(k, a, b))
        g = np.roll(grain, 97 * k, 0)
        px = (FACE - 2 * pad) / (np.pi / 2 * R * 1000)
        n = leather.normal(h * px, 1.0) + leather.normal(g * (1 - th), 0.35) * (1, 1, 0)
        n /= np.linalg.norm(n, axis=-1, keepdims=True)
        sl = (slice(oy, oy + FACE), slice(ox, ox + FACE))
        normal[sl] = n
        red = np.array([0.62, 0.045, 0.05]) * (0.75 + 0.35 * th[..., None])
        white = np.array([0.93, 0.915, 0.88]) + 0.012 * np.tanh(g)[..., None]
        scuff = np.clip(leather.noise(FACE, 1, 60, 50 + k, slope=1.1) - 0.9, 0, 2)[..., None] * 0.030
        dark = (0.28 * np.exp(-(d / 0.45) ** 2) + 0.12 * np.exp(-((np.abs(d) - 3) / 2.0) ** 2) * (1 - th)
                + 0.45 * hole)[..., None]
        m = np.clip(th * 2.2, 0, 1)[..., None]
        colour[sl] = ((white - scuff * np.array([0.6, 0.8, 1.0])) * (1 - dark * np.array([0.8, 1, 1.05])) * (1 - m)
                      + red * m)
        orm[sl] = np.stack([1 - dark[..., 0], 0.46 + 0.25 * m[..., 0] + scuff[..., 0], 0 * d], -1)
        o = len(verts)
        c = np.linspace(-1, 1, CELLS + 1)
        ga, gb = np.meshgrid(c, c, indexing='xy')
        verts += point(k, ga, gb).reshape(-1, 3).tolist()
        t = lambda i: (pad + (c[i] + 1) / 2 * (FACE - 2 * pad))
        for j in range(CELLS):
            for i in range(CELLS):
                q = [(i, j), (i + 1, j), (i + 1, j + 1), (i, j + 1)]
                faces.append([o + y * (CELLS + 1) + x for x, y in q])
                uvs.append([((ox + t(x)) / W, (oy + t(y)) / H) for x, y in q])
    verts = np.array(verts)
    me = bpy.data.meshes.new('Baseball')
    me.from_pydata((verts * R).tolist(), [], faces)
    me.uv_layers.new(name='UVMap').data.foreach_set('uv', np.array(uvs).ravel())
    me.polygons.foreach_set('use_smooth', np.ones(len(faces), bool))
    me.use_auto_smooth = True
    me.normals_split_custom_set_from_vertices(verts.tolist())
    ob = bpy.data.objects.new('Baseball', me)
    bpy.context.collection.objects.link(ob)
    save(ob, 'ball', files.scratch('Baseball.glb'), colour, normal, orm)


def save(ob, kind, path, colour, normal, orm):
    """Writes one unskinned piece with its pictures."""
    pics = {}
    for k, a in (('colour', colour), ('normal', normal * 0.5 + 0.5), ('orm', orm)):
        pics[k] = files.scratch('%s_%s.jpg' % (kind, k))
        files.save(pics[k], a, 92)
    ob.data.materials.append(bake.material(kind, pics))
    bake.select(ob)
    bake.export(path, export_tangents=True)
    print('%s: %d triangles, %d kB' % (path, sum(len(p.vertices) - 2 for p in ob.data.polygons),
                                       os.path.getsize(path) // 1000))


if __name__ == '__main__':
    main()
