"""Renders a finished glove file as its wearer sees it.

blender -b --factory-startup --python show.py -- <file under assets/> <picture prefix> <view>...
Views: pocket, back, closed, closed_back, side; ready and hold as the game's first-person camera
shows them; _empty leaves the ball out.
Add @N for N pixels. The views lie side by side in one picture.
"""
import json
import os
import sys
import numpy as np
import bpy
from PIL import Image
from mathutils import Matrix, Quaternion, Vector

sys.path.insert(0, os.path.dirname(os.path.abspath(__file__)))
import files
import rig

np.bool = bool  # the importer of this Blender asks for it by this name


def stage(samples=40, size=800):
    sc = bpy.context.scene
    sc.render.engine = 'CYCLES'
    sc.cycles.samples = samples
    sc.cycles.use_denoising = False
    sc.render.resolution_x = sc.render.resolution_y = size
    sc.view_settings.view_transform = 'Filmic'
    sc.view_settings.look = 'Medium High Contrast'
    sc.world = bpy.data.worlds.new('sky')
    sc.world.use_nodes = True
    bg = sc.world.node_tree.nodes['Background']
    bg.inputs[0].default_value = (0.50, 0.66, 0.95, 1)
    bg.inputs[1].default_value = 0.75
    sun = bpy.data.lights.new('sun', 'SUN')
    sun.energy, sun.angle, sun.color = 3.6, 0.01, (1, 0.95, 0.86)
    so = bpy.data.objects.new('sun', sun)
    cam = bpy.data.cameras.new('eye')
    co = bpy.data.objects.new('eye', cam)
    for o in (so, co):
        bpy.context.collection.objects.link(o)
    sc.camera = co
    return sc, so, co


def aim(ob, pos, to, up):
    z = (Vector(pos) - Vector(to)).normalized()
    x = Vector(up).cross(z).normalized()
    ob.matrix_world = Matrix.Translation(pos) @ Matrix((x, z.cross(x), z)).transposed().to_4x4()


def ground(below):
    """Grass under the glove, so that light from below is right."""
    bpy.ops.mesh.primitive_plane_add(size=30)
    o = bpy.context.object
    o.matrix_world = Matrix.Translation(below)
    m = bpy.data.materials.new('grass')
    m.use_nodes = True
    b = m.node_tree.nodes['Principled BSDF']
    b.inputs['Base Color'].default_value = (0.09, 0.15, 0.04, 1)
    b.inputs['Roughness'].default_value = 1
    o.data.materials.append(m)
    return o


def forearm(up):
    """Stand-in for the wearer's arm, which ends inside the cuff."""
    bpy.ops.mesh.primitive_cylinder_add(vertices=40, radius=1, depth=1)
    o = bpy.context.object
    o.data.clear_geometry()
    rows = [(0.015 - 0.001 * i * i, 0.029 * np.sqrt(1 - ((4 - i) / 4) ** 2)) for i in range(5)] + [(-0.25, 0.042)]
    a = np.arange(40) * np.pi / 20
    verts = [(np.cos(k) * r, y, np.sin(k) * r) for y, r in rows for k in a]
    o.data.from_pydata(verts, [], [(i * 40 + j, i * 40 + (j + 1) % 40, i * 40 + 40 + (j + 1) % 40, i * 40 + 40 + j)
                                   for i in range(5) for j in range(40)])
    bpy.ops.object.shade_smooth()
    o.data.use_auto_smooth = True
    o.matrix_world = up
    m = bpy.data.materials.new('skin')
    m.use_nodes = True
    b = m.node_tree.nodes['Principled BSDF']
    b.inputs['Base Color'].default_value = (0.56, 0.32, 0.21, 1)
    b.inputs['Roughness'].default_value = 0.55
    o.data.materials.append(m)


def ball(at, source):
    if source and os.path.exists(source):
        before = set(bpy.data.objects)
        bpy.ops.import_scene.gltf(filepath=source)
        o = [x for x in bpy.data.objects if x not in before and x.type == 'MESH'][0]
    else:
        bpy.ops.mesh.primitive_uv_sphere_add(radius=0.0366, segments=48, ring_count=24)
        bpy.ops.object.shade_smooth()
        o = bpy.context.object
    o.matrix_world = Matrix.Translation(at) @ Matrix.Rotation(0.7, 4, 'X') @ Matrix.Rotation(0.5, 4, 'Z')
    return o


# pocket, direction of the fingers and of the palm before the eye (x right, y up, -z ahead)
HELD = {'ready': ((-0.15, -0.43, -0.52), (0.1, 0.42, -0.9), (0.12, 0.1, -0.99)),
        'hold': ((-0.07, -0.27, -0.40), (0.2, 0.7, -0.68), (0.25, 0.35, 0.9))}

FRAMES = {'ready': (0.27, 0.55, 0, 0.30), 'hold': (0.24, 0.60, 0, 0.36)}     # the part of the screen worth looking at


def hand_in_view(pocket, long, normal):
    y = Vector(long).normalized()
    z = Vector(normal)
    z = (z - y * z.dot(y)).normalized()
    m = Matrix((y.cross(z), y, z)).transposed().to_4x4()
    return Matrix.Translation(Vector(pocket) - m @ Vector((-0.012, 0.135, 0.040))) @ m


def shoot(sc, prefix, name):
    sc.render.filepath = '%s_%s.png' % (prefix, name)
    bpy.ops.render.render(write_still=True)
    return sc.render.filepath


def join(shots, path):
    pics = [Image.open(p).convert('RGB') for p in shots]
    high = min(p.height for p in pics)
    pics = [p.resize((p.width * high // p.height, high)) for p in pics]
    out = Image.new('RGB', (sum(p.width for p in pics), high))
    x = 0
    for p, f in zip(pics, shots):
        out.paste(p, (x, 0))
        x += p.width
        os.remove(f)
    out.save(path)


def main(path, prefix, views):
    path = files.asset(path)
    bpy.ops.wm.read_factory_settings(use_empty=True)
    sc, sun, eye = stage()
    bpy.ops.import_scene.gltf(filepath=path)
    mitt = 'mitt_modern' in path
    mesh = [o for o in bpy.data.objects if o.type == 'MESH' and o.data.materials][0]
    arm = next((o for o in bpy.data.objects if o.type == 'ARMATURE'), None)
    # stand the hand upright: palm frame -> world with fingers up, palm towards -Y
    up = Matrix(((1, 0, 0, 0), (0, 0, -1, 0), (0, 1, 0, 0), (0, 0, 0, 1)))
    folds = {}
    if mitt:
        mesh.matrix_world = Matrix.Translation((-0.012, -0.040, 0.135))
    else:
        bones = rig.load(files.SKELETON)
        b = bones['Hand.L']
        m = Matrix.Identity(4)
        for i, k in enumerate('xyz'):
            m.col[i] = Vector((*rig.to_blender(b[k]), 0))
        m.col[3] = Vector((*rig.to_blender(b['origin']), 1))
        place = Matrix.Translation((-0.035, -0.006, -0.002)) @ Matrix.Scale(0.94, 4) @ Matrix.Rotation(np.radians(-3),
                                                                                                       4, 'Z')
        arm.matrix_world = up @ place @ m.inverted()
        # the closed rotations are whole local ones: take the rest rotation off
        hand = np.array([b[k] for k in 'xyz']).T
        for n, turn in json.load(open(files.SKELETON))['glove_closed'].items():
            if n in bones:
                x, y, z, w = turn
                rest = Matrix((hand.T @ np.array([bones[n][k] for k in 'xyz']).T).tolist()).to_quaternion()
                at = Matrix.Translation(hand.T @ (np.array(bones[n]['origin']) - np.array(b['origin'])))
                fold = (Quaternion((w, x, y, z)) @ rest.inverted()).to_matrix().to_4x4()
                folds[n] = m @ at @ fold @ at.inverted() @ m.inverted()

    def P(x, y, z):
        return up @ Vector((x, y, z))
    held = ball(P(-0.012, 0.135, 0.040 if not mitt else 0.060), files.scratch('Baseball.glb'))
    grass = ground((0, 0, -1.2))
    floor = grass.matrix_world.copy()
    forearm(up)
    shots = []
    # eye positions in the palm frame
    spots = {'pocket': ((0.02, -0.02, 0.47), (-0.6, 0.7, 0.75)), 'back': ((0.03, 0.06, -0.46), (0.5, 0.8, -0.7)),
             'side': ((-0.36, 0.16, 0.30), (-0.5, 0.9, 0.3))}
    for v in views:
        name, _, px = v.partition('@')
        sc.render.resolution_x = sc.render.resolution_y = int(px or 800)
        shut = name.startswith('closed')
        if arm:
            for b in ('Glove_Fingers', 'Glove_Thumb'):
                arm.pose.bones[b].matrix = (folds[b] if shut else Matrix.Identity(4)) @ arm.data.bones[b].matrix_local
        elif mesh.data.shape_keys:
            mesh.data.shape_keys.key_blocks[-1].value = 1.0 if shut else 0.0
        held.hide_render = name.endswith('empty')
        pos, light = spots['back' if 'back' in name else 'side' if 'side' in name else 'pocket']
        grass.matrix_world, sc.render.resolution_y = floor, sc.render.resolution_x
        if name.startswith(tuple(HELD)):
            at = hand_in_view(*HELD[name.partition('_')[0]])
            view = up @ at.inverted()
            sc.render.resolution_x, sc.render.resolution_y = 1920, 1080
            eye.data.sensor_fit, eye.data.angle = 'VERTICAL', np.radians(76)
            eye.matrix_world = view
            aim(sun, view @ Vector((-0.5, 0.9, 0.5)), view @ Vector((0, 0, 0)), (0, 0.1, 1))
            grass.matrix_world = view @ Matrix.Translation((0, -1.6, 0)) @ Matrix.Rotation(-np.pi / 2, 4, 'X')
            sc.render.use_border = sc.render.use_crop_to_border = True
            left, right, low, high = FRAMES[name.partition('_')[0]]
            sc.render.border_min_x, sc.render.border_max_x = left, right
            sc.render.border_min_y, sc.render.border_max_y = low, high
            shots.append(shoot(sc, prefix, name))
            sc.render.use_border = False
            continue
        eye.data.sensor_fit, eye.data.angle = 'AUTO', np.radians(46)
        aim(eye, P(*pos), P(-0.025, 0.122, 0.01), (0, 0, 1))
        aim(sun, P(*light), P(0, 0, 0), (0, 0, 1))
        shots.append(shoot(sc, prefix, name))
    join(shots, prefix + '.png')


if __name__ == '__main__':
    a = sys.argv[sys.argv.index('--') + 1:]
    main(a[0], os.path.abspath(a[1]), a[2:])
