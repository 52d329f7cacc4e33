"""The three other athletes: the common player re-proportioned, his clothes in pieces of their own.

blender -b --factory-startup --python wardrobe.py [-- five_tool|power_slugger|veteran_catcher ...]
Reads assets/player/fielder.glb, so run it again when the common body has changed.
"""
import os
import sys
import numpy as np
import bpy
import bmesh
from mathutils import Matrix, kdtree

HERE = os.path.dirname(os.path.abspath(__file__))
sys.path[:0] = [HERE, os.path.join(HERE, '..', 'gloves')]
import files
import rig
from bake import export, material, select
from piece import Piece
from parts import Part, slab
from sculpt import smooth

# length and girth against the common player (1.83 m): trunk (wide, high, deep), head, arms and legs (girth, length)
BUILDS = {
    'five_tool': dict(trunk=(.985, 1.025, .96), head=(.985, 1.0, 1.0), arm=(.96, 1.03), leg=(.96, 1.035), skin=(.93, .86, .80)),
    'power_slugger': dict(trunk=(1.11, 1.04, 1.17), head=(1.05, 1.01, 1.03), arm=(1.17, 1.035), leg=(1.13, 1.05), skin=(1.0, .97, .94)),
    'veteran_catcher': dict(trunk=(1.09, .985, 1.14), head=(1.03, 1.0, 1.02), arm=(1.11, .965), leg=(1.12, .955), skin=(.86, .78, .70)),
}
# Faces: how far soft patches of the head move, metres (x = to either side, y = up, z = forward), at |x|, y, z with a reach.
FACES = {
    'five_tool': [((.045, 1.625, .050), .030, (-.0035, 0, 0)), ((0, 1.600, .085), .020, (0, -.0030, .0015)), ((0, 1.690, .115), .014, (0, 0, .0018)),
                  ((.050, 1.665, .065), .020, (.0015, .001, .0010))],
    'power_slugger': [((.050, 1.615, .040), .036, (.0070, 0, 0)), ((0, 1.602, .085), .024, (0, -.0035, .0040)), ((.012, 1.680, .110), .012, (.0022, 0, .0010)),
                      ((0, 1.738, .095), .026, (0, -.0010, .0030)), ((.050, 1.545, .0), .045, (.0080, 0, .002))],
    'veteran_catcher': [((.048, 1.640, .060), .030, (.0060, -.002, .0020)), ((0, 1.598, .080), .022, (0, .0015, .0030)), ((.012, 1.682, .112), .012, (.0028, -.001, .0014)),
                        ((.030, 1.735, .090), .018, (0, -.0022, .0020)), ((0, 1.565, .055), .030, (0, -.003, .0060)), ((.050, 1.545, .0), .045, (.0060, 0, .002))],
}
# Hair: sides, top and front (metres long), how much the locks stand apart, where it is parted, colour
HAIR = {'five_tool': (.0050, .0120, .0100, .17, 0, (.014, .011, .009)), 'power_slugger': (.0035, .0070, .0050, .12, 0, (.022, .014, .009)),
        'veteran_catcher': (.0055, .0090, .0050, .14, .034, (.060, .055, .050))}
PIECES = {  # piece: meshes of the common player
    'Jersey_Main': ('Uniform_Shirt',), 'Jersey_Piping': ('Sleeve_Trim', 'Collar'),
    'Pants_Main': ('Uniform_Pants', 'Uniform_ShirtLower'), 'Pants_Piping': ('Belt', 'Belt_Buckle'),
    'Head_Cap': ('Head_Cap', 'Head_CapButton', 'Cap_Brim', 'Head_Visor'), 'Cleat_Pair': ('Cleat_Pair',),
    'Skin_LeftHand': ('Hand_Left',), 'Skin_Arms': ('Body',), 'Head': ('Body',),
    'Eyes': ('Eyes',), 'Eyebrows': ('Eyebrows',), 'Eyelashes': ('Eyelashes',), 'Hair': ('Hair',),
    'Skin_Jersey': ('Uniform_Shirt',), 'Skin_Pants': ('Uniform_Pants',), 'Skin_Feet': ('Cleat_Pair',),
}
UNDER = {'Skin_Jersey': (.0055, .35, (.055, .058, .066)), 'Skin_Pants': (.0065, .25, (.055, .058, .066)), 'Skin_Feet': (.0050, .40, (.62, .62, .60))}  # shrink, share of triangles, colour
LEATHER = {'Glove_body': (.36, .135, .050), 'Glove_details': (.14, .050, .022), 'Glove_laces': (.72, .42, .20), 'Glove_lining': (.55, .40, .26)}
ARMS = ('UpperArm.', 'Forearm.', 'Hand.', 'Finger')


def axes(b):
    return np.array([b['x'], b['y'], b['z']]).T


def stretch(name, build):
    """Scale along the bone's own axes."""
    if name in ('Pelvis', 'Spine', 'Chest'):
        return build['trunk']
    if name in ('Neck', 'Head'):
        return build['head']
    kind = 'arm' if name.startswith(('UpperArm', 'Forearm')) else 'leg' if name.startswith(('Thigh', 'Shin')) else None
    if kind:
        return build[kind][0], build[kind][1], build[kind][0]
    if name.startswith('Clavicle'):
        return 1.0, build['trunk'][0], 1.0
    return 1.0, 1.0, 1.0                      # hands and feet keep their size: gloves and shoes fit everybody


def proportions(bones, build):
    """New rest origins, and for each bone the map of points that follow it."""
    turn = {n: axes(b) @ np.diag(stretch(n, build)) @ axes(b).T for n, b in bones.items()}
    new = {}
    for n, b in bones.items():
        p = b['parent']
        new[n] = np.array(b['origin'], float) if not p else new[p] + turn[p] @ (np.array(b['origin']) - bones[p]['origin'])
    lift = bones['Foot.L']['origin'][1] - new['Foot.L'][1]      # soles stay on the ground
    for n in new:
        new[n] = new[n] + (0, lift, 0)
    return new, turn


def face(kind, v):
    """Other features on the common head; everything on it moves along."""
    out = v.copy()
    for (x, y, z), reach, (dx, dy, dz) in FACES[kind]:
        for s in (-1, 1):
            near = np.exp(-((v - (s * x, y, z)) ** 2).sum(1) / reach ** 2)[:, None] * (1 if x else .5)
            out += near * (s * dx if x else 0, dy, dz)
    return out


def points(ob):
    v = np.zeros(len(ob.data.vertices) * 3)
    ob.data.vertices.foreach_get('co', v)
    v = v.reshape(-1, 3)
    return np.stack([v[:, 0], v[:, 2], -v[:, 1]], 1)


def shares(ob):
    """Weight of every vertex on every bone name."""
    names = [g.name for g in ob.vertex_groups]
    w = np.zeros((len(ob.data.vertices), len(names)))
    for i, v in enumerate(ob.data.vertices):
        for g in v.groups:
            w[i, g.group] = g.weight
    return names, w / np.maximum(w.sum(1, keepdims=True), 1e-9)


def copy(source, name):
    ob = source.copy()
    ob.data = source.data.copy()
    ob.name = ob.data.name = name
    bpy.context.collection.objects.link(ob)
    return ob


def keep(ob, test):
    """Leaves only the faces whose vertices all pass."""
    bm = bmesh.new()
    bm.from_mesh(ob.data)
    bmesh.ops.delete(bm, geom=[f for f in bm.faces if not all(test[v.index] for v in f.verts)], context='FACES')
    bm.to_mesh(ob.data)
    bm.free()


def fewer(ob, share):
    m = ob.modifiers.new('fewer', 'DECIMATE')
    m.ratio = share
    select(ob)
    bpy.ops.object.modifier_apply(modifier=m.name)


def under(ob, shrink, share, colour):
    """A close-fitting layer below a garment, without its folds."""
    bm = bmesh.new()
    bm.from_mesh(ob.data)
    for _ in range(4):
        bmesh.ops.smooth_vert(bm, verts=[v for v in bm.verts if not v.is_boundary], factor=.5, use_axis_x=True, use_axis_y=True, use_axis_z=True)
    bm.normal_update()
    moved = [v.co - v.normal * shrink for v in bm.verts]
    for v, co in zip(bm.verts, moved):
        v.co = co
    bm.to_mesh(ob.data)
    bm.free()
    fewer(ob, share)
    ob.data.materials.clear()
    ob.data.materials.append(material('Skin_Underlayer', {}, colour, .85))


def hairdo(kind, ob):
    """Grows hair on the close cap that the common player has below his own: length by place, then locks and
    strands that run away from the crown. Fine strands are baked, locks are real."""
    side, top, front, lock, parting, colour = HAIR[kind]
    rng = np.random.default_rng(len(kind))
    waves = [(f, rng.uniform(-60, 60), rng.uniform(0, 6.28), a) for f, a in ((8, .35), (17, .55), (27, .7), (43, .5))]
    threads = [(f, rng.uniform(-90, 90), rng.uniform(0, 6.28), a) for f, a in ((70, .6), (113, .6), (171, .5))]

    def grown(levels, fine):
        new = copy(ob, 'Hair')
        bm = bmesh.new()
        bm.from_mesh(new.data)
        bmesh.ops.remove_doubles(bm, verts=bm.verts, dist=.0012)
        for _ in range(levels):
            bmesh.ops.subdivide_edges(bm, edges=bm.edges, cuts=1, use_grid_fill=True, smooth=.6)
        bm.normal_update()
        edge = [v.co.copy() for v in bm.verts if v.is_boundary and v.co.z < 1.82]
        tree = kdtree.KDTree(len(edge))
        for i, p in enumerate(edge):
            tree.insert(p, i)
        tree.balance()
        p = np.array([(v.co.x, v.co.z, -v.co.y) for v in bm.verts])
        n = np.array([v.normal for v in bm.verts])
        inner = np.array([min(tree.find(v.co)[2], .05) for v in bm.verts])
        x, y, z = p.T
        # strands leave the crown, or a parting on the left
        u, w = x - parting, z + .045 - .05 * (parting != 0)
        turn, far = np.arctan2(u, w), np.hypot(np.hypot(u, w), 1.84 - y)
        sway = lambda rows: sum(a * (1 - 2 * np.abs(np.sin(turn * f / 2 + far * g + t))) for f, g, t, a in rows)
        long = side + top * smooth(1.745, 1.805, y) + front * np.exp(-((z - .052) / .030) ** 2) * smooth(1.770, 1.800, y)
        grow = long * (1 + lock * sway(waves)) * smooth(-.002, .020, inner) + .0007 * (sway(threads) if fine else 0) * smooth(0, .006, inner) - .0006
        for v, d, m in zip(bm.verts, grow, n):
            v.co = v.co + type(v.co)(m * d)
        bmesh.ops.triangulate(bm, faces=bm.faces)
        bm.to_mesh(new.data)
        bm.free()
        return new
    game, fine = grown(1, False), grown(3, True)
    for o in (game, fine):
        o.data.polygons.foreach_set('use_smooth', np.ones(len(o.data.polygons), bool))
    select(game)
    bpy.ops.object.mode_set(mode='EDIT')
    bpy.ops.mesh.select_all(action='SELECT')
    bpy.ops.uv.smart_project(angle_limit=1.25, island_margin=.01)
    bpy.ops.object.mode_set(mode='OBJECT')
    pics = Piece().bake(game, fine, 512, 'hair_%s.glb' % kind)
    game.data.materials.clear()
    game.data.materials.append(material('Hair_dark', pics, colour))
    bpy.data.objects.remove(ob)
    return game


def side_line(pants):
    """Stripe down the outer seams, following the trousers' own weights."""
    v = points(pants)
    part = Part('line')
    for s in (-1, 1):
        path = []
        for y in np.linspace(1.005, .115, 30):
            ring = v[(np.abs(v[:, 1] - y) < .016) & (v[:, 0] * s > .03)]
            mid = (ring[:, 2].min() + ring[:, 2].max()) / 2
            near = ring[np.abs(ring[:, 2] - mid) < .022]
            path.append((s * (np.abs(near[:, 0]).max() + .0012), y, mid))
        path = np.array(path)
        for k in (0, 2):
            path[1:-1, k] = (path[:-2, k] + 2 * path[1:-1, k] + path[2:, k]) / 4
        part.sweep(path, slab(.018, .0012, 2, .0004), up=(s, 0, 0))
    me = bpy.data.meshes.new('line')
    me.from_pydata(rig.to_blender(np.array(part.verts)).tolist(), [], part.faces)
    me.uv_layers.new(name=pants.data.uv_layers[0].name)
    me.polygons.foreach_set('use_smooth', np.ones(len(me.polygons), bool))
    ob = bpy.data.objects.new('line', me)
    bpy.context.collection.objects.link(ob)
    tree = kdtree.KDTree(len(v))
    for i, p in enumerate(v):
        tree.insert(p, i)
    tree.balance()
    names, w = shares(pants)
    near = [tree.find(p)[1] for p in np.array(part.verts)]
    for k, n in enumerate(names):
        g = ob.vertex_groups.new(name=n)
        for i, j in enumerate(near):
            if w[j, k] > .001:
                g.add([i], float(w[j, k]), 'REPLACE')
    return ob


def glove(bones, origin):
    """The branded glove: fingertips up in its mesh, on the resting hand by its node."""
    old = set(bpy.data.objects)
    bpy.ops.import_scene.gltf(filepath=files.asset('equipment_0320/glove_choco_02.glb'))
    ob = next(o for o in set(bpy.data.objects) - old if o.type == 'MESH')
    ob.name = ob.data.name = 'Equipment_Glove'
    fewer(ob, .4)
    for m in ob.data.materials:
        m.name = 'Glove_' + m.name.partition('.')[0]
    q = points(ob) / 1.02
    ob.data.vertices.foreach_set('co', rig.to_blender(np.array([-.015, .044, .027]) + q * (-1, 1, -1)).ravel())
    hand = Matrix.Translation(origin) @ Matrix(axes(bones['Hand.L']).tolist()).to_4x4()
    worn = (Matrix.Translation((-.02, -.006, -.012)) @ Matrix.Scale(.94, 4) @ Matrix.Rotation(np.radians(5), 4, 'X') @ Matrix.Rotation(np.radians(-6), 4, 'Z'))
    up = Matrix(((1, 0, 0, 0), (0, 0, -1, 0), (0, 1, 0, 0), (0, 0, 0, 1)))
    ob.matrix_world = up @ hand @ worn.inverted() @ up.inverted()
    return ob


def main(kind):
    build = BUILDS[kind]
    bpy.ops.wm.read_factory_settings(use_empty=True)
    np.bool = bool                            # this importer still asks for the old name
    bpy.ops.import_scene.gltf(filepath=files.asset('player/fielder.glb'), merge_vertices=True)
    source = {o.name: o for o in bpy.data.objects if o.type == 'MESH'}
    for o in list(bpy.data.objects):
        if o.type == 'ARMATURE':
            bpy.data.objects.remove(o)
    bones = rig.load(files.SKELETON)
    new, turn = proportions(bones, build)
    white = lambda name: material(name, {}, (.80, .80, .78), .85)
    made = []
    for piece, parts in PIECES.items():
        if kind == 'veteran_catcher' and piece.startswith('Pants'):
            continue
        obs = [copy(source[p], piece) for p in parts]
        if piece == 'Pants_Piping':
            obs.append(side_line(source['Uniform_Pants']))
        for ob in obs:
            ob.parent, ob.matrix_world = None, Matrix.Identity(4)
            ob.modifiers.clear()
            select(ob)
            bpy.ops.mesh.customdata_custom_splitnormals_clear()
            ob.data.use_auto_smooth = False
            names, w = shares(ob)
            if piece in ('Skin_Arms', 'Head'):
                arm = w[:, [n.startswith(ARMS) for n in names]].sum(1) > .5
                keep(ob, arm if piece == 'Skin_Arms' else ~arm)
            if piece.endswith('Piping') or ob.data.materials[0].name.startswith('Uniform_ivory'):
                ob.data.materials.clear()
                ob.data.materials.append(white(piece))
        select(*obs)
        if len(obs) > 1:
            bpy.ops.object.join()
        ob = bpy.context.view_layer.objects.active
        ob.name = ob.data.name = piece
        if piece in UNDER:
            under(ob, *UNDER[piece])
        elif piece == 'Pants_Main':
            fewer(ob, .5)
        elif piece == 'Hair':
            ob = hairdo(kind, ob)
        # new proportions
        v = points(ob)
        if piece in ('Head', 'Eyes', 'Eyebrows', 'Eyelashes', 'Hair', 'Head_Cap'):
            v = face(kind, v)
        names, w = shares(ob)
        out = sum(w[:, k:k + 1] * (new[n] + (v - bones[n]['origin']) @ turn[n].T) for k, n in enumerate(names) if n in bones)
        ob.data.vertices.foreach_set('co', rig.to_blender(out).ravel())
        ob.data.update()
        made.append(ob)
    for o in source.values():
        bpy.data.objects.remove(o)
    for ob in made:                           # names that were taken while the common player was still there
        ob.name = ob.data.name = ob.name.partition('.')[0]
    arm = rig.armature({n: dict(b, origin=new[n].tolist()) for n, b in bones.items()})
    for ob in made:
        ob.parent = arm
        ob.modifiers.new('Armature', 'ARMATURE').object = arm
    made.append(glove(bones, new['Hand.L']))
    select(*made, arm)
    path = files.asset('player/modular/%s.glb' % kind)
    factors = {n: dict(baseColorFactor=[*c, 1]) for n, c in dict(LEATHER, Skin_warm=build['skin']).items()}
    export(path, dict(factors, Hair_dark=dict(roughnessFactor=.74, metallicFactor=0.0)), export_tangents=True, export_skins=True, export_def_bones=False)
    top = max(points(o)[:, 1].max() for o in made if o.name == 'Head')
    print('%s: %d triangles, %d kB, %.2f m tall' % (path, sum(len(p.vertices) - 2 for o in made for p in o.data.polygons), os.path.getsize(path) // 1000, top))


if __name__ == '__main__':
    for k in sys.argv[sys.argv.index('--') + 1:] if '--' in sys.argv else BUILDS:
        main(k)
