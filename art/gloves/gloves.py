"""Builds gloves: sculpts the padded body, lays the parts on, bakes, exports.

blender -b --factory-startup --python gloves.py -- <key of LOOKS> ...
"""
import os
import sys
import time
import numpy as np
import bmesh
import bpy
from mathutils import kdtree

HERE = os.path.dirname(os.path.abspath(__file__))
sys.path.insert(0, HERE)
import files
import leather
import lettering
import rig
import shapes
import sculpt
from bake import bake_image, bake_into, blur, export, material, mesh_object, relax, select

LOOKS = {  # file, pattern, web; linear colours of body, details, laces, lining; for the shop's gloves also their size
    'fielder': dict(file='zentrofal/Fielder_Glove_Game.glb', web='i', body=(.48, .185, .070), details=(.19, .060, .026),
                    laces=(.84, .48, .215), lining=(.31, .235, .16)),
    'pitcher': dict(file='zentrofal/Pitcher_Glove_Game.glb', web='basket', body=(.060, .052, .050),
                    details=(.30, .10, .035), laces=(.62, .33, .13), lining=(.25, .18, .12)),
    'first_base': dict(file='zentrofal/FirstBase_Mitt_Game.glb', shape='first_base', body=(.74, .36, .145),
                       details=(.25, .085, .035), laces=(.33, .125, .05), lining=(.31, .235, .16)),
    'catcher': dict(file='player/catcher_modern_v3/catcher_mitt_modern.glb', shape='catcher', body=(.33, .105, .038),
                    details=(.055, .047, .045), laces=(.80, .46, .21), lining=(.25, .18, .12)),
    'sand': dict(file='equipment_0320/glove_sand_01.glb', web='i', size=.96, body=(.80, .53, .28),
                 details=(.62, .36, .17), laces=(.40, .19, .08), lining=(.35, .29, .21)),
    'choco': dict(file='equipment_0320/glove_choco_02.glb', web='h', size=1.02, body=(.115, .040, .019),
                  details=(.075, .026, .014), laces=(.58, .32, .14), lining=(.225, .15, .09)),
    'black': dict(file='equipment_0320/glove_black_03.glb', web='basket', size=.99, body=(.024, .023, .025),
                  details=(.016, .016, .017), laces=(.46, .44, .40), lining=(.11, .1, .095)),
    'navy': dict(file='equipment_0320/glove_navy_04.glb', web='cross', size=1.0, body=(.020, .045, .125),
                 details=(.66, .36, .15), laces=(.70, .42, .19), lining=(.31, .235, .16)),
    'burgundy': dict(file='equipment_0320/glove_burgundy_05.glb', web='trapeze', size=1.035, body=(.200, .018, .022),
                     details=(.105, .012, .015), laces=(.82, .60, .32), lining=(.275, .19, .13)),
}
SURFACES = ['body', 'details', 'laces', 'lining']
SIZE = 2048


# ---- fine mesh ------------------------------------------------------------------------

def fine_normals(v, q):
    n = np.zeros_like(v)
    c = np.cross(v[q[:, 2]] - v[q[:, 0]], v[q[:, 3]] - v[q[:, 1]])
    for i in range(4):
        np.add.at(n, q[:, i], c)
    return n / np.maximum(np.linalg.norm(n, axis=1, keepdims=True), 1e-9)


def near(points, queries, reach):
    """Distance to the nearest of some points, capped."""
    tree = kdtree.KDTree(len(points))
    for i, p in enumerate(points):
        tree.insert(p, i)
    tree.balance()
    return np.array([min(tree.find(p)[2], reach) for p in queries])


def stitches(paths, bend, pitch=4.4, long=3.1, r=0.55):
    """Threads lying on the leather, one small rounded bar each."""
    verts, faces = [], []
    for path in paths:
        p = bend(shapes.resample(path, pitch))
        up = bend(shapes.resample(path, pitch) + (0, 0, 1)) - p
        for a, b, u in zip(p[:-1], p[1:], up[:-1]):
            d = (b - a) / max(np.linalg.norm(b - a), 1e-6)
            s = np.cross(d, u)
            s /= max(np.linalg.norm(s), 1e-6)
            n = np.cross(s, d)
            o = len(verts)
            for t, k in ((-.5, .35), (-.38, 1), (0, 1.15), (.38, 1), (.5, .35)):
                c = (a + b) / 2 + d * t * long
                for g in np.arange(6) * np.pi / 3:
                    verts.append(c + (s * np.cos(g) + n * np.sin(g)) * r * k)
            for i in range(4):
                for j in range(6):
                    faces.append((o + i * 6 + j, o + i * 6 + (j + 1) % 6, o + i * 6 + 6 + (j + 1) % 6,
                                  o + i * 6 + 6 + j))
    return np.array(verts) * 0.001, faces


def stamp(s):
    """Foil lettering pressed into the palm."""
    verts, faces = [], []
    for t in s.get('text', []):
        v, f = lettering.triangles(t['text'], t['size'], t['arc'])
        c, n = np.cos(np.radians(t['turn'])), np.sin(np.radians(t['turn']))
        p = np.stack([v[:, 0] * c - v[:, 1] * n, v[:, 0] * n + v[:, 1] * c], 1) + t['at']
        faces += [tuple(i + len(verts) for i in x) for x in f]
        verts += list(s['bend'](s['skin'].front(p, 1.2)) * 0.001)
    return verts, faces


def relief(v, q, rounds):
    """How far each point stands out from its surroundings."""
    return ((v - relax(v, q, rounds)) * fine_normals(v, q)).sum(1)


def wear(fine, v0, v, q):
    """Where leather polishes and rubs: green = pocket, blue = ridges above, folds below one half."""
    bump = relief(v0, q, 22) + 0.35 * relief(v, q, 6)
    at = shapes.BALL
    r = np.hypot(v[:, 0] - at[0] + 6, (v[:, 1] - at[1]) * 0.85)
    pocket = np.exp(-(r / 46) ** 2) * (v[:, 2] > 0)
    c = np.stack([0 * r, pocket, np.clip(0.5 + bump / 1.6, 0, 1), 0 * r + 1], 1).astype(np.float32)
    fine.data.color_attributes.new('wear', 'FLOAT_COLOR', 'POINT').data.foreach_set('color', c.ravel())


def fine_detail(s, v, q):
    """Presses seams in and adds the soft wrinkles of used leather."""
    n = fine_normals(v, q)
    tile = 512
    at = lambda a, mm, off: a[(v[:, 1] * tile / mm).astype(int) % tile,
                              (v[:, 0] * tile / mm + (v[:, 2] > 0) * off).astype(int) % tile]
    fold = np.exp(-(leather.noise(tile, 2, 12, 21, stretch=2.2, slope=1.6) / 0.16) ** 2)
    some = np.clip(leather.noise(tile, 1, 6, 23), 0, 1.2)
    d = 0.24 * at(leather.noise(tile, 2, 9, 22), 220, 77) - 0.30 * at(fold, 230, 133) * at(some, 260, 45)
    for path, deep, wide in s['seams']:
        pts = shapes.resample(path, 1.0)
        r = near(pts, v, 12.0)
        d = d - deep * np.exp(-(r / wide) ** 2)
    return v + n * d[:, None]


# ---- game mesh -------------------------------------------------------------------------

def field_at(grid, F, p):
    i = np.clip(np.rint((p - grid.lo) / grid.h).astype(int), 0, np.array(grid.n) - 1)
    return F[i[:, 0], i[:, 1], i[:, 2]]


def low_body(s, fine, pattern, tris):
    select(fine)
    low = fine.copy()
    low.data = fine.data.copy()
    bpy.context.collection.objects.link(low)
    m = low.modifiers.new('d', 'DECIMATE')
    m.ratio = tris / (2.0 * len(fine.data.polygons))
    m.use_collapse_triangulate = True
    me = bpy.data.meshes.new_from_object(low.evaluated_get(bpy.context.evaluated_depsgraph_get()))
    bpy.data.objects.remove(low)
    v = np.zeros(len(me.vertices) * 3)
    me.vertices.foreach_get('co', v)
    v = v.reshape(-1, 3)
    f = np.array([tuple(p.vertices) for p in me.polygons])
    tree = kdtree.KDTree(len(pattern))
    co = np.zeros(len(fine.data.vertices) * 3)
    fine.data.vertices.foreach_get('co', co)
    for i, p in enumerate(co.reshape(-1, 3)):
        tree.insert(p, i)
    tree.balance()
    start = pattern[[tree.find(p)[1] for p in v]]
    return v, f, s['bend'].inverse(v * 1000, start)


def vote(f, label, rounds=6):
    """Neighbouring faces agree, so that charts have calm borders."""
    edge = {}
    for i, t in enumerate(f):
        for a, b in ((0, 1), (1, 2), (2, 0)):
            edge.setdefault((min(t[a], t[b]), max(t[a], t[b])), []).append(i)
    nb = [[] for _ in f]
    for e in edge.values():
        if len(e) == 2:
            nb[e[0]].append(e[1])
            nb[e[1]].append(e[0])
    for _ in range(rounds):
        new = label.copy()
        for i, k in enumerate(nb):
            l = [label[j] for j in k]
            if len(l) == 3 and (l[0] == l[1] or l[0] == l[2]):
                new[i] = l[0]
            elif len(l) == 3 and l[1] == l[2]:
                new[i] = l[1]
        label = new
    # islands of few faces join what surrounds them
    for _ in range(3):
        isle = islands(nb, label)
        size = np.bincount(isle)
        for i in np.argsort(size[isle]):
            if size[isle[i]] < 40:
                for j in nb[i]:
                    if isle[j] != isle[i]:
                        label[i] = label[j]
                        break
    return label, islands(nb, label), edge


def islands(nb, label):
    isle = np.full(len(nb), -1)
    k = 0
    for i in range(len(nb)):
        if isle[i] >= 0:
            continue
        todo = [i]
        isle[i] = k
        while todo:
            a = todo.pop()
            for b in nb[a]:
                if isle[b] < 0 and label[b] == label[a]:
                    isle[b] = k
                    todo.append(b)
        k += 1
    return isle


def unwrap(ob, f, isle, edge, pattern):
    """Angle-true charts of the body, in millimetres, fingertips up."""
    me = ob.data
    cut = {k for k, e in edge.items() if len(e) < 2 or isle[e[0]] != isle[e[1]]}
    for e in me.edges:
        a, b = e.vertices
        e.use_seam = (min(a, b), max(a, b)) in cut
    me.uv_layers.new(name='UVMap')
    select(ob)
    bpy.ops.object.mode_set(mode='EDIT')
    bpy.ops.mesh.select_all(action='SELECT')
    bpy.ops.uv.unwrap(method='ANGLE_BASED', margin=0.002)
    bpy.ops.object.mode_set(mode='OBJECT')
    uv = np.zeros(len(me.loops) * 2)
    me.uv_layers[0].data.foreach_get('uv', uv)
    uv = uv.reshape(-1, 3, 2)
    v = np.array([x.co for x in me.vertices]) * 1000
    charts = []
    for k in range(isle.max() + 1):
        i = np.where(isle == k)[0]
        t, w = uv[i], v[f[i]]
        area = 0.5 * np.linalg.norm(np.cross(w[:, 1] - w[:, 0], w[:, 2] - w[:, 0]), axis=1).sum()
        d1, d2 = t[:, 1] - t[:, 0], t[:, 2] - t[:, 0]
        flat = 0.5 * np.abs(d1[:, 0] * d2[:, 1] - d1[:, 1] * d2[:, 0]).sum()
        t = t * np.sqrt(area / max(flat, 1e-12))
        # turn so that the pattern's v axis runs up the picture
        a = t.reshape(-1, 2) - t.reshape(-1, 2).mean(0)
        b = pattern[f[i]].reshape(-1, 3)[:, 1]
        g = a.T @ (b - b.mean())
        ang = np.arctan2(g[0], g[1])
        c, s_ = np.cos(ang), np.sin(ang)
        charts.append((i, np.stack([t[..., 0] * c - t[..., 1] * s_, t[..., 0] * s_ + t[..., 1] * c], -1)))
    return charts


def pack(rects, gap=1.6):
    """Shelves, tallest first; returns the side of the square and the corners."""
    order = sorted(range(len(rects)), key=lambda i: -rects[i][1])
    side = np.sqrt(sum((w + gap) * (h + gap) for w, h in rects)) * 1.0
    while True:
        shelves, top, pos, ok = [], 0.0, {}, True
        for i in order:
            w, h = rects[i][0] + gap, rects[i][1] + gap
            for sh in shelves:
                if sh[0] + w <= side and h <= sh[2]:
                    pos[i] = (sh[0], sh[1])
                    sh[0] += w
                    break
            else:
                if top + h > side or w > side:
                    ok = False
                    break
                pos[i] = (0.0, top)
                shelves.append([w, top, h])
                top += h
        if ok:
            return side, [np.array(pos[i]) + gap / 2 for i in range(len(rects))]
        side *= 1.01


# ---- pictures -----------------------------------------------------------------------------

def emit(name, value=None):
    """Glowing material of one colour, or of the mesh's own wear marks."""
    m = bpy.data.materials.new(name)
    m.use_nodes = True
    n = m.node_tree.nodes
    e = n.new('ShaderNodeEmission')
    if value:
        e.inputs[0].default_value = (*value, 1)
    else:
        a = n.new('ShaderNodeVertexColor')
        a.layer_name = 'wear'
        m.node_tree.links.new(a.outputs[0], e.inputs[0])
    m.node_tree.links.new(e.outputs[0], n['Material Output'].inputs[0])
    return m


def strap_stitches(size, px, charts):
    """Height and thread mask of the double row along both edges of every strap."""
    H = np.zeros((size, size))
    M = np.zeros((size, size))
    K = np.zeros((size, size))
    for (x0, y0), (along, wide), rows in charts:
        if isinstance(rows, str):
            # a woven badge: dark word and border on its upper half, read from outside
            m = lettering.mask(rows, 4.2, along, wide / 2, px)[:, ::-1]
            h, w = m.shape
            yy, xx = (np.mgrid[0:h, 0:w] + 0.5) / px
            r = np.abs((xx - along / 2) / (along / 2)) ** 2.6 + np.abs((yy - wide / 4) / (wide / 4)) ** 2.2
            m = np.maximum(m, np.clip(1 - np.abs(r - 0.66) * 14, 0, 1))
            a, b = int(y0 * px), int(x0 * px)
            K[a:a + h, b:b + w] = m
            H[a:a + h, b:b + w] += 0.3 * m
            continue
        for y in rows:
            n = int(along / 4.4)
            for i in range(n):
                c = np.array([x0 + (i + 0.5) * along / n, y0 + y]) * px
                r = int(2.6 * px)
                a, b = int(c[1]), int(c[0])
                yy, xx = np.mgrid[max(a - r, 0):min(a + r, size), max(b - r, 0):min(b + r, size)]
                dx = np.maximum(np.abs(xx + 0.5 - c[0]) - 1.1 * px, 0) / px
                d = np.hypot(dx, (yy + 0.5 - c[1]) / px)
                m = np.clip((0.62 - d) / 0.25, 0, 1)
                sl = (slice(yy[0, 0], yy[-1, 0] + 1), slice(xx[0, 0], xx[0, -1] + 1))
                M[sl] = np.maximum(M[sl], m)
                H[sl] = (H[sl] - 0.25 * np.exp(-(d / 1.3) ** 2) * (m < 0.01)
                         + 0.55 * np.sqrt(np.clip(1 - (d / 0.62) ** 2, 0, 1)))
    return H, M, K


# ---- the whole ------------------------------------------------------------------------------

class Atlas:
    """All faces of the glove with their charts: the body's first, then every part's."""

    def __init__(self, pattern, faces, lined, charts):
        self.verts, self.count = [pattern], len(pattern)
        self.faces, self.uvs = [tuple(t) for t in faces], [None] * len(faces)
        self.mats = [SURFACES.index('lining' if k else 'body') for k in lined]
        self.rects, self.owner, self.stitched = [], [], []
        for faces_of, t in charts:
            self.chart(faces_of, t)

    def chart(self, faces_of, uvs):
        low = np.vstack(list(uvs)).min(0)
        self.rects.append(tuple(np.vstack(list(uvs)).max(0) - low))
        self.owner.append([(i, uv - low) for i, uv in zip(faces_of, uvs)])

    def add(self, part):
        first = len(self.faces)
        self.verts.append(np.array(part.verts))
        self.faces += [tuple(i + self.count for i in f) for f in part.faces]
        self.count += len(part.verts)
        self.mats += [SURFACES.index(part.material)] * len(part.faces)
        self.uvs += [None] * len(part.faces)
        isle = np.array(part.isle)
        for k in range(isle.max() + 1):
            own = np.where(isle == k)[0]
            self.chart(first + own, [np.array(part.uvs[i], float) * part.scale for i in own])
            if part.stitch:
                self.stitched.append((len(self.rects) - 1, self.rects[-1], part.stitch))

    def close(self):
        """Lays the charts out; returns texels a millimetre and the straps' charts with their stitches."""
        side, pos = pack(self.rects)
        for own, at in zip(self.owner, pos):
            for k, uv in own:
                self.uvs[k] = (uv + at) / side
        return SIZE / side, [(pos[i], wh, rows(wh)) for i, wh, rows in self.stitched]

    def flat(self, count=None):
        return np.concatenate([np.asarray(u) for u in self.uvs[:count]]).ravel()


def bake_detail(s, fine, body):
    """Normals, thread, pocket polish and ridges of the fine leather, seen from the game's body."""
    sv, sf = stitches(s['stitch'], s['bend'])
    tv, tf = stamp(s)
    thread = mesh_object('thread', np.vstack([sv, tv]), sf + [tuple(i + len(sv) for i in f) for f in tf])
    fine.data.materials.append(emit('leather'))
    thread.data.materials.append(emit('thread', (1, 0, .5)))
    bpy.context.scene.cycles.samples = 4
    select(fine, thread, body)
    kw = dict(use_selected_to_active=True, cage_extrusion=0.003, max_ray_distance=0.007, margin=10)
    normal = bake_into(body, bake_image('n', SIZE), type='NORMAL', **kw) * 2 - 1
    normal[(np.linalg.norm(normal, axis=-1) < 0.5) | (normal[..., 2] < 0.05)] = (0, 0, 1)
    marks = bake_into(body, bake_image('m', SIZE), type='EMIT', **kw)
    marks[marks.sum(-1) < 0.02] = (0, 0, 0.5)
    for o in (fine, thread, body):
        bpy.data.objects.remove(o)
    return normal, marks


def bake_shade(glove):
    sc = bpy.context.scene
    sc.cycles.samples, sc.world.light_settings.distance = 40, 0.07
    select(glove)
    ao = bake_into(glove, bake_image('ao', SIZE // 2), type='AO', margin=10)[..., 0]
    return blur(np.kron(ao, np.ones((2, 2))), 2)


def paint(normal, marks, ao, px, straps):
    """Grain over the baked detail, stitches of the straps, soft dirt in the folds."""
    grain, _ = leather.grain(1024)
    yy, xx = (np.mgrid[0:SIZE, 0:SIZE] * 5 * 1024 // SIZE) % 1024
    tile = leather.normal(grain, 1.5)[yy, xx]
    height, sewn, woven = strap_stitches(SIZE, px, straps)
    rows = leather.normal(height, px * 0.9)
    thread = np.clip(marks[..., 0] + sewn, 0, 1)[..., None]
    normal = normal + (tile * (1 - thread) * 0.8 + rows) * (1, 1, 0)
    normal /= np.linalg.norm(normal, axis=-1, keepdims=True)
    worn = np.clip(leather.noise(SIZE, 3, 40, 31)[..., None] * 0.025, -0.1, 0.1)
    shade = np.clip(ao, 0, 1)[..., None]
    dirt = 0.62 + 0.38 * np.clip(shade * 1.25, 0, 1) ** np.array([0.8, 1.0, 1.15])
    ridge = np.clip((marks[..., 2:] - 0.5) * 2, -1, 1) * (1 - thread)
    polish = marks[..., 1:2] * (1 + 4 * worn)
    colour = (leather.tone(1024)[yy, xx] * (0.80 + worn) * dirt
              * (1 + 0.34 * np.clip(ridge, 0, 1) + 0.50 * np.clip(ridge, -0.6, 0)))
    colour = colour * (1 - polish * np.array([0.20, 0.25, 0.30]))
    colour = colour * (1 - thread) + np.array([1.0, 0.985, 0.95]) * (0.7 + 0.3 * shade) * thread
    colour = colour * (1 - 0.86 * woven[..., None])
    rough = (0.50 + 0.05 * leather.noise(SIZE, 4, 60, 32) - 0.05 * np.tanh(grain[yy, xx]) + 0.10 * (1 - shade[..., 0])
             + 0.25 * thread[..., 0]
             - 0.10 * polish[..., 0] - 0.12 * np.clip(ridge[..., 0], 0, 1))
    orm = np.stack([0.25 + 0.75 * np.clip(ao * 1.1, 0, 1), np.clip(rough, 0.3, 0.95), np.zeros_like(rough)], -1)
    return dict(colour=colour, normal=normal * 0.5 + 0.5, orm=files.shrink(orm, 2))


def main(kind):
    t0 = time.time()
    look = LOOKS[kind]
    bpy.ops.wm.read_factory_settings(use_empty=True)
    sc = bpy.context.scene
    sc.world = bpy.data.worlds.new('w')
    sc.render.engine = 'CYCLES'
    sc.cycles.use_denoising = False
    s = getattr(shapes, look['shape'])(1.0) if 'shape' in look else shapes.hand_glove(1.0, look['web'])
    bend = s['bend']
    calm, quads = sculpt.surface(s['F'], s['grid'])
    calm = relax(calm, quads, 6)
    used = fine_detail(s, calm, quads)
    fine = mesh_object('fine', bend(used) * 0.001, quads)
    wear(fine, calm, used, quads)

    source = mesh_object('smooth', bend(calm) * 0.001, quads)
    points, faces, pattern = low_body(s, source, calm, s['tris'])
    bpy.data.objects.remove(source)
    c = pattern[faces]
    lined = np.abs(field_at(s['grid'], s['cav'], c.mean(1))) < 1.8
    palm_side = np.cross(c[:, 1] - c[:, 0], c[:, 2] - c[:, 0])[:, 2] > 0
    label, isle, edge = vote(faces, lined * 2 + palm_side)
    body = mesh_object('body', points, faces)
    atlas = Atlas(pattern, faces, label > 1, unwrap(body, faces, isle, edge, pattern))
    for part in s['parts']:
        atlas.add(part)
    px, straps = atlas.close()
    body.data.uv_layers[0].data.foreach_set('uv', atlas.flat(len(faces)))
    normal, marks = bake_detail(s, fine, body)

    pattern = np.vstack(atlas.verts)
    glove = mesh_object('Glove_Left', bend(pattern) * 0.001, atlas.faces)
    glove.data.uv_layers.new(name='UVMap').data.foreach_set('uv', atlas.flat())
    pics = {}
    for k, a in paint(normal, marks, bake_shade(glove), px, straps).items():
        pics[k] = files.scratch('%s_%s.jpg' % (kind, k))
        half = 'size' in look and k != 'orm'
        files.save(pics[k], files.shrink(a, 2) if half else a, 88 if half else 83)
    for name in SURFACES:
        glove.data.materials.append(material(name, pics))
    glove.data.polygons.foreach_set('material_index', atlas.mats)
    bm = bmesh.new()
    bm.from_mesh(glove.data)
    bmesh.ops.triangulate(bm, faces=bm.faces)
    bm.to_mesh(glove.data)
    bm.free()
    finish(kind, glove, pattern, s)
    path = files.asset(look['file'])
    export(path, {n: dict(baseColorFactor=[*look[n], 1]) for n in SURFACES}, export_tangents=True, export_skins=True,
           export_morph=True,
           export_morph_normal=True, export_def_bones=False)
    print('%s: %d triangles, %d kB, %.0f s' % (look['file'], len(glove.data.polygons), os.path.getsize(path) // 1000,
                                               time.time() - t0))


def finish(kind, glove, pat, s):
    """Puts the mesh into its file's frame: on the common skeleton, or alone with a closing shape."""
    palm = s['bend'](pat) * 0.001
    if 'size' in LOOKS[kind]:
        # fingertips up, thumb to the right, back of the hand to the front; as large as the shop says
        q = (np.array([-0.015, -0.044, 0.027]) + palm * (-1, 1, -1)) * LOOKS[kind]['size']
        glove.name = glove.data.name = 'Glove'
        glove.data.vertices.foreach_set('co', rig.to_blender(q).ravel())
        glove.data.update()
        select(glove)
    elif kind != 'catcher':
        bones = rig.load(files.SKELETON)
        arm = rig.armature(bones)
        w = rig.to_blender(rig.hand_to_model(bones['Hand.L'], rig.role_inverse(palm)))
        glove.data.vertices.foreach_set('co', w.ravel())
        shares = lambda p: np.array(rig.glove_weights(s['bend'](p) * 0.001))
        thumb, fingers = shares(pat)
        web, count = s['web']
        last = len(pat) - sum(len(p.verts) for p in s['parts'])
        span = slice(last, last + sum(len(p.verts) for p in s['parts'][:count]))
        thumb[span], fingers[span] = web.spread(pat[span], shares)
        for name, share in (('Hand.L', 1 - thumb - fingers), ('Glove_Thumb', thumb), ('Glove_Fingers', fingers)):
            g = glove.vertex_groups.new(name=name)
            for i in np.where(share > 1e-4)[0]:
                g.add([int(i)], float(share[i]), 'REPLACE')
        glove.parent = arm
        glove.modifiers.new('Armature', 'ARMATURE').object = arm
        glove.data.update()
        select(glove, arm)
    else:
        at = shapes.BALL * 0.001
        glove.name = glove.data.name = 'Catcher_Mitt'
        glove.data.vertices.foreach_set('co', rig.to_blender(palm - at).ravel())
        glove.shape_key_add(name='Basis')
        k = glove.shape_key_add(name='Close')
        k.data.foreach_set('co', rig.to_blender(s['close'](palm * 1000) * 0.001 - at).ravel())
        k.value = 0
        glove.data.update()
        select(glove)


if __name__ == '__main__':
    for k in sys.argv[sys.argv.index('--') + 1:]:
        main(k)
