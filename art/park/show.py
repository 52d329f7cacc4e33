"""Pictures of finished pieces, for judging: blender -b --python show.py -- OUT.png FILE.glb[@x,y,z[,turn]] ...
    [--eye x,y,z] [--at x,y,z] [--lens 50] [--size 1000x700] [--light sun|dugout|flood]"""
import math
import os
import sys

import bpy
import numpy as np

if 'bool' not in np.__dict__:
    np.bool = bool                                     # the importer of this Blender asks for it

sys.path.insert(0, os.path.dirname(os.path.abspath(__file__)))
import kit                                             # noqa: E402
from mathutils import Matrix, Vector                   # noqa: E402

args = sys.argv[sys.argv.index('--') + 1:]
options = dict(eye='1.6,1.5,2.4', at='0,0.5,0', lens='50', size='1000x700', light='sun', samples='24')
for key in options:
    while '--' + key in args:
        i = args.index('--' + key)
        options[key] = args[i + 1]
        del args[i:i + 2]


def numbers(text):
    return [float(x) for x in text.split(',')]


scene = kit.start()
for item in args[1:]:
    path, _, place = item.partition('@')
    before = set(bpy.data.objects)
    bpy.ops.import_scene.gltf(filepath=path)
    x, y, z, turn = (numbers(place) + [0, 0, 0, 0])[:4] if place else (0, 0, 0, 0)
    move = Matrix.Translation((x, -z, y)) @ Matrix.Rotation(math.radians(turn), 4, 'Z')
    for thing in set(bpy.data.objects) - before:
        if thing.parent is None:
            thing.matrix_world = move @ thing.matrix_world

world = bpy.data.worlds.new('world')
scene.world = world
world.use_nodes = True
sky = world.node_tree.nodes['Background']
sky.inputs[0].default_value = (0.45, 0.62, 0.85, 1) if options['light'] != 'flood' else (0.05, 0.06, 0.09, 1)
sky.inputs[1].default_value = {'sun': 0.9, 'dugout': 1.3, 'flood': 0.6}[options['light']]
sun = bpy.data.objects.new('sun', bpy.data.lights.new('sun', 'SUN'))
sun.data.energy = 4.0
sun.data.angle = 0.01
sun.rotation_euler = (math.radians(40), 0, math.radians(35))
scene.collection.objects.link(sun)
if options['light'] == 'dugout':
    lamp = bpy.data.objects.new('lamp', bpy.data.lights.new('lamp', 'POINT'))
    lamp.data.energy, lamp.data.shadow_soft_size, lamp.data.color = 130, 0.1, (0.85, 0.91, 1.0)
    lamp.location = (0, 0, 2.15)
    scene.collection.objects.link(lamp)
bpy.ops.mesh.primitive_plane_add(size=60, location=(0, 0, -0.001 + float(os.environ.get('FLOOR', '0'))))
bpy.context.object.data.materials.append(kit.picture_material('ground', tint=(0.3, 0.3, 0.28)))

camera = bpy.data.objects.new('camera', bpy.data.cameras.new('camera'))
scene.collection.objects.link(camera)
scene.camera = camera
camera.data.lens = float(options['lens'])
camera.data.clip_start = 0.02
eye, at = (Vector((x, -z, y)) for x, y, z in (numbers(options['eye']), numbers(options['at'])))
camera.location = eye
camera.rotation_euler = (at - eye).to_track_quat('-Z', 'Y').to_euler()
scene.render.resolution_x, scene.render.resolution_y = (int(n) for n in options['size'].split('x'))
scene.cycles.samples = int(options['samples'])
scene.cycles.max_bounces = 4
scene.view_settings.view_transform = 'Filmic'
scene.view_settings.exposure = 1.5 if options['light'] == 'dugout' else -0.35
scene.render.filepath = os.path.abspath(args[0])
bpy.ops.render.render(write_still=True)
