"""What the three athletes have beyond the common player: their hair, what they wear below their clothes, the line down
their trousers, the branded glove. The game gives all of it their own proportions.

blender -b --factory-startup --python wardrobe.py
Reads assets/player/fielder.glb, so run it again when the common body has changed.
"""
import os
import sys
import numpy as np
import bpy
import bmesh
from mathutils import Matrix, kdtree
from mathutils.bvhtree import BVHTree

HERE = os.path.dirname(os.path.abspath(__file__))
sys.path[:0] = [HERE, os.path.join(HERE, '..', 'gloves')]
import files
import hair
import rig
from bake import export, material, select

PIECES = {'Skin_Jersey': 'Uniform_Shirt', 'Skin_Pants': 'Uniform_Pants', 'Skin_Feet': 'Cleat_Pair', 'Belt': 'Belt'}
UNDER = {'Skin_Jersey': (.0055, .35, (.055, .058, .066)), 'Skin_Pants': (.0065, .25, (.055, .058, .066)), 'Skin_Feet': (.0050, .40, (.62, .62, .60))}  # shrink, share of triangles, colour
LEATHER = {'Glove_body': (.36, .135, .050), 'Glove_details': (.14, .050, .022), 'Glove_laces': (.72, .42, .20), 'Glove_lining': (.55, .40, .26)}


def axes(b):
    return np.array([b['x'], b['y'], b['z']]).T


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


def fewer(ob, share):
    m = ob.modifiers.new('fewer', 'DECIMATE')
    m.ratio = share
    select(ob)
    bpy.ops.object.modifier_apply(modifier=m.name)


def under(ob, shrink, share, colour):
    """A close-fitting layer below a garment, without its folds and loops."""
    bm = bmesh.new()
    bm.from_mesh(ob.data)
    left = set(bm.verts)
    while left:
        part, edge = set(), {left.pop()}
        while edge:
            part |= edge
            edge = {e.other_vert(v) for v in edge for e in v.link_edges} - part
        left -= part
        if len(part) < 100:
            bmesh.ops.delete(bm, geom=list(part), context='VERTS')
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


def side_line(pants):
    """Stripe down the outer seams, close on the trousers, following their own weights."""
    v = points(pants)
    cloth = BVHTree.FromPolygons([x.co for x in pants.data.vertices], [p.vertices for p in pants.data.polygons])
    verts, faces = [], []
    across = np.linspace(-.008, .008, 4)
    for s in (-1, 1):
        leg = v[v[:, 0] * s > .03]
        heights = np.linspace(1.005, .115, 60)
        middles = np.array([(lambda ring: (ring.min() + ring.max()) / 2)(leg[np.abs(leg[:, 1] - y) < .016, 2]) for y in heights])
        middles = np.convolve(np.pad(middles, 3, 'edge'), np.ones(7) / 7, 'valid')
        for k, (y, z) in enumerate(zip(heights, middles)):
            for w in across:
                at, normal, *_ = cloth.ray_cast((s * .5, -(z + w), y), (-s, 0, 0))
                verts.append(at + normal * .0015)
            if k:
                n = len(verts) - 4
                faces += [(n + i, n + i + 1, n + i - 3, n + i - 4)[::-s] for i in range(3)]
    me = bpy.data.meshes.new('line')
    me.from_pydata(verts, [], faces)
    me.uv_layers.new(name=pants.data.uv_layers[0].name)
    me.polygons.foreach_set('use_smooth', np.ones(len(me.polygons), bool))
    ob = bpy.data.objects.new('line', me)
    bpy.context.collection.objects.link(ob)
    tree = kdtree.KDTree(len(pants.data.vertices))
    for x in pants.data.vertices:
        tree.insert(x.co, x.index)
    tree.balance()
    # between the weights of the vertices round each point, or it would sink into bent knees
    names, w = shares(pants)
    near = [tree.find_n(p, 4) for p in verts]
    for k, n in enumerate(names):
        g = ob.vertex_groups.new(name=n)
        for i, found in enumerate(near):
            far = np.array([1 / (d + 1e-4) for _, _, d in found])
            share = float((w[[j for _, j, _ in found], k] * far).sum() / far.sum())
            if share > .001:
                g.add([i], share, 'REPLACE')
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


def main():
    bpy.ops.wm.read_factory_settings(use_empty=True)
    np.bool = bool                            # the importer of this Blender asks for it by this name
    bpy.ops.import_scene.gltf(filepath=files.asset('player/fielder.glb'), merge_vertices=True)
    source = {o.name: o for o in bpy.data.objects if o.type == 'MESH'}
    for o in list(bpy.data.objects):
        if o.type == 'ARMATURE':
            bpy.data.objects.remove(o)
    made = []

    def take(mesh, name):
        ob = copy(source[mesh], name)
        ob.parent, ob.matrix_world = None, Matrix.Identity(4)
        ob.modifiers.clear()
        select(ob)
        bpy.ops.mesh.customdata_custom_splitnormals_clear()
        ob.data.use_auto_smooth = False
        made.append(ob)
        return ob
    for piece, mesh in PIECES.items():
        ob = take(mesh, piece)
        if piece in UNDER:
            under(ob, *UNDER[piece])
    line = side_line(source['Uniform_Pants'])
    line.data.materials.append(material('Side_Line', {}, (.80, .80, .78), .85))
    select(made[-1], line)
    bpy.context.view_layer.objects.active = made[-1]
    bpy.ops.object.join()
    for kind in hair.STYLES:
        made.append(hair.hairdo(kind, 'Hair_' + kind, source['Hair'], source['Body']))
    for o in source.values():
        bpy.data.objects.remove(o)
    for ob in made:                           # Blender numbers names that the common player has, too
        ob.name = ob.data.name = ob.name.partition('.')[0]
    bones = rig.load(files.SKELETON)
    arm = rig.armature(bones)
    for ob in made:
        ob.parent = arm
        ob.modifiers.new('Armature', 'ARMATURE').object = arm
    factors = {n: dict(baseColorFactor=[*c, 1]) for n, c in LEATHER.items()}
    for file, obs in ('wardrobe', made), ('branded_glove', [glove(bones, bones['Hand.L']['origin'])]):
        select(*obs, arm)
        path = files.asset('player/%s.glb' % file)
        relief = file != 'wardrobe'           # only its surfaces need tangents
        export(path, factors, export_tangents=relief, export_skins=True, export_def_bones=False)
        print('%s: %d triangles, %d kB' % (path, sum(len(p.vertices) - 2 for o in obs for p in o.data.polygons), os.path.getsize(path) // 1000))


if __name__ == '__main__':
    main()
