"""Renders gear on the player as the game hangs it there, in the rest pose.

blender -b --factory-startup --python show_worn.py -- <picture.png> <view> <piece>[@dx,dy,dz] ...
View: front, back, left, right, head, face, legs, hips, neck; add :N for N pixels. A piece is a file under assets/.
"""
import os
import sys
import numpy as np
import bpy
from mathutils import Matrix, Vector

HERE = os.path.dirname(os.path.abspath(__file__))
sys.path[:0] = [HERE, os.path.join(HERE, '..', 'gloves')]
import files
import rig
from show import aim, ground, stage

TURN = Matrix.Rotation(np.pi, 4, 'Y')
# how the game places each piece in the player's axes (x to his left, z to his front)
PLACES = {
    'catcher_helmet_mobile': Matrix.Translation((0, 1.692, .048)) @ TURN,
    'chest_protector_mobile': Matrix.Translation((0, 1.3, .04)) @ TURN,
    'Umpire_Mask': Matrix.Translation((0, 1.68, .055)) @ Matrix.Scale(.9, 4),
    'Ball_Pouch': Matrix.Translation((-.24, 1.01, .015)),
    'Necklace': Matrix.Translation((0, 1.515, .005)),
    'sunglasses': Matrix.Translation((0, 1.71, .089 + .026)),
}
VIEWS = {  # eye, looked at, angle
    'front': ((.5, 1.35, 2.3), (0, 1.0, 0), 45), 'back': ((-.8, 1.5, -2.2), (0, 1.0, 0), 45),
    'left': ((2.3, 1.3, .2), (0, 1.0, 0), 45),
    'head': ((.45, 1.75, .75), (0, 1.68, 0), 32), 'face': ((0, 1.70, .95), (0, 1.68, 0), 28),
    'nape': ((-.5, 1.8, -.8), (0, 1.68, 0), 32),
    'chest': ((.5, 1.45, 1.1), (0, 1.22, 0), 40), 'legs': ((.6, .75, 1.3), (0, .30, .05), 42),
    'calves': ((.5, .7, -1.3), (0, .30, 0), 42),
    'hips': ((-1.0, 1.2, .5), (-.1, 1.0, 0), 35), 'neck': ((.1, 1.62, .6), (0, 1.5, 0), 30),
    'hand': ((-.2, 1.3, .9), (-.58, 1.03, .2), 28), 'elbow': ((.9, 1.5, -.7), (.45, 1.18, .05), 28),
    'foot': ((.75, .45, .75), (.2, .12, .08), 28),
}
HIDDEN = {'catcher_helmet_mobile': ('Cap', 'Head_'), 'cleats_low': ('Cleat',), 'cleats_mid': ('Cleat',)}


def frame(x, y, z, at):
    m = Matrix((x, y, z)).transposed().to_4x4()
    return Matrix.Translation(at) @ m


def place_of(stem, bones):
    at = lambda n: Vector(bones[n]['origin'])
    if stem.startswith('leg_guard'):
        side = 'L' if 'left' in stem else 'R'
        up = -Vector(bones['Shin.' + side]['y'])
        z = Vector((0, 0, -1))
        z = (z - up * z.dot(up)).normalized()
        return frame(up.cross(z), up, z, at('Shin.' + side) + Vector((0, 0, .004)))
    if stem in ('wrist_short', 'wrist_long', 'wrist_tape', 'glove_details', 'sliding_mitt'):
        y = (at('Finger3_1.R') - at('Hand.R')).normalized()
        x = at('Finger2_1.R') - at('Finger5_1.R')
        x = (x - y * x.dot(y)).normalized()
        return frame(x, y, x.cross(y), at('Hand.R') - y * (.025 if 'wrist' in stem else 0))
    if stem.startswith('elbow'):
        y = (at('Hand.L') - at('Forearm.L')).normalized()
        z = (Vector((0, 0, 1)) - y * y.z).normalized()
        return frame(y.cross(z), y, z, at('Forearm.L') + y * .05)
    foot, knee = at('Foot.L'), at('Shin.L')
    if stem.startswith('cleats'):
        return Matrix.Translation((foot.x, -.005, foot.z + .06)) @ Matrix.Diagonal((1, (foot.y + .035) / .122, 1, 1))
    if stem == 'ankle_sock':
        return Matrix.Translation((foot.x, 0, foot.z))
    if stem == 'shin_guard':
        return Matrix.Translation(foot + (knee - foot) * .55)
    if stem == 'foot_guard':
        return frame((1, 0, 0), (0, 0, -1), (0, 1, 0), foot + Vector((0, -.01, .08)))
    return PLACES.get(stem, Matrix.Identity(4))


def main(picture, view, pieces):
    bpy.ops.wm.read_factory_settings(use_empty=True)
    np.bool = bool
    view, _, px = view.partition(':')
    sc, sun, eye = stage(16, int(px or 520))
    bones = rig.load(files.SKELETON)
    body = files.asset('player/fielder.glb')
    axes = Matrix(((1, 0, 0, 0), (0, 0, -1, 0), (0, 1, 0, 0), (0, 0, 0, 1)))
    stems = [os.path.basename(p.partition('@')[0])[:-4] for p in pieces]
    if os.path.exists(body):
        bpy.ops.import_scene.gltf(filepath=body)
        for o in list(bpy.data.objects):
            if o.type == 'ARMATURE':
                o.data.pose_position = 'REST'
            if o.name.startswith(('Glove', 'FungoBat', 'Icosphere')) or any(o.name.startswith(HIDDEN.get(s, ()))
                                                                            for s in stems if HIDDEN.get(s)):
                o.hide_render = True
    for p, stem in zip(pieces, stems):
        old = set(bpy.data.objects)
        file, _, move = p.partition('@')
        bpy.ops.import_scene.gltf(filepath=files.asset(file))
        shift = Matrix.Translation([float(v) for v in move.split(',')] if move else (0, 0, 0))
        for o in set(bpy.data.objects) - old:
            if o.type == 'MESH':
                o.matrix_world = axes @ shift @ place_of(stem, bones) @ axes.inverted()
    ground((0, 0, 0))
    pos, at, angle = VIEWS[view]
    eye.data.angle = np.radians(angle)
    aim(eye, axes @ Vector(pos), axes @ Vector(at), (0, 0, 1))
    aim(sun, axes @ Vector((.6 * np.sign(pos[0] + .01), 1.2, np.sign(pos[2]))), (0, 0, 0), (0, 0, 1))
    sc.render.filepath = os.path.abspath(picture)
    bpy.ops.render.render(write_still=True)


if __name__ == '__main__':
    a = sys.argv[sys.argv.index('--') + 1:]
    main(a[0], a[1], a[2:])
