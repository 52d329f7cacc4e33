#!/usr/bin/python3
"""Checks the committed models and pictures of the ballpark against what the game relies on. Prints what is wrong and
ends with 1 then. Needs numpy.

    art/park/check.py [FOLDER OF ASSETS]
"""
import os
import struct
import sys

import numpy as np

HERE = os.path.dirname(os.path.abspath(__file__))
sys.path += [os.path.join(HERE, '..', 'bodies'), os.path.join(HERE, '..', 'packing')]
from glb import Glb
from picture_size import picture_size

# Box in metres: (x0, y0, z0), (x1, y1, z1), allowed deviation, most triangles, texture coordinates may tile.
# None: the side only has an upper limit, given in LIMITS.
MODELS = {
    'stadium_pack/Dugout_Shell': ((-6.80, -0.03, -3.04), (6.80, 2.60, 3.04), 0.02, 7500, True),
    'stadium_pack/Dugout_Bench': ((-1.20, 0.0, -0.34), (1.20, 0.86, 0.34), 0.02, 5000, False),
    'stadium_pack/Bat_Rack': ((-0.525, 0.0, -0.20), (0.525, 0.98, 0.20), 0.02, 5000, False),
    'stadium_pack/Helmet_Shelf': ((-0.75, 0.0, -0.205), (0.75, 1.49, 0.205), 0.02, 5000, False),
    'stadium_pack/Water_Cooler': ((-0.38, -0.76, -0.34), (0.38, 0.64, 0.34), 0.02, 5000, False),
    'stadium_pack/Dugout_TV': ((-0.575, -0.325, -0.12), (0.575, 0.325, 0.0), 0.02, 1000, False),
    'stadium_pack/Fence_Padding': ((-0.60, 0.0, -0.08), (0.60, 1.8165, 0.08), 0.001, 200, True),
    'stadium_pack/Fence_Frame': ((-1.80, 0.0, -0.05), (1.80, 1.95, 0.05), 0.03, 40, True),
    'stadium_pack/Foul_Pole': ((-0.19, 0.0, -0.19), (0.68, 13.6, 0.19), 0.03, 1000, True),
    'stadium_pack/Backstop_Module': ((-3.0, 0.0, -0.07), (3.0, 7.0, 0.07), 0.02, 1000, True),
    'stadium_pack/Grandstand_Module': ((-2.40, 0.0, -5.05), (2.40, 4.65, 3.96), 0.06, 5000, False),
    'zentrofal/Base_1': ((-0.1905, 0.0, -0.1905), (0.1905, 0.08, 0.1905), 0.003, 2000, False),
    'zentrofal/Base_2': ((-0.1905, 0.0, -0.1905), (0.1905, 0.08, 0.1905), 0.003, 2000, False),
    'zentrofal/Base_3': ((-0.1905, 0.0, -0.1905), (0.1905, 0.08, 0.1905), 0.003, 2000, False),
    # The black bevel lies outside the plate's own 0.4318 m.
    'zentrofal/Home_Plate': ((-0.2159, -0.04, -0.4318), (0.2159, 0.0, 0.0), 0.014, 300, False),
    'zentrofal/Pitching_Rubber': ((-0.3048, -0.05, -0.0762), (0.3048, 0.0, 0.0762), 0.002, 300, False),
}
MESHES = {'stadium_pack/Dugout_TV': ('Dugout_TV', 'TV_Screen')}

# Width, height, most kilobytes.
PICTURES = {
    'ground_grain.png': (1024, 1024, 1000), 'afternoon_panorama.jpg': (2048, 1024, 500),
    'surfaces/turf_detail.jpg': (2048, 2048, 2500), 'surfaces/clay_detail.jpg': (2048, 2048, 2500),
    'surfaces/field_wear.jpg': (1024, 1024, 400), 'surfaces/plate_wear.png': (1024, 1024, 500),
    'surfaces/scoreboard.png': (2048, 1024, 1000),
    **{'ads/%s.png' % n: (2048, 448, 300) for n in ('wordmark', 'site', 'stores', 'slogan', 'career')},
    **{'ads/%s.png' % n: (2048, 1024, 500) for n in ('wing_left', 'wing_right')},
    'menu/stadium_evening.jpg': (2048, 1152, 800),
}


def check_model(name, path):
    """Yields what is wrong."""
    low, high, slack, most, tiled = MODELS[name]
    model = Glb(path)
    tree = model.doc
    if set(tree.get('extensionsUsed', ())) - {'KHR_mesh_quantization'}:
        yield 'uses extensions %s' % tree['extensionsUsed']
    found = tuple(sorted(name for name, _ in model.shown()))
    wanted = tuple(sorted(MESHES.get(name, (os.path.basename(name),))))
    if found != wanted:
        yield 'holds the meshes %s instead of %s' % (found, wanted)
    triangles, boxes = 0, []
    for node in tree['nodes']:
        if any(k in node for k in ('rotation', 'scale', 'matrix')) or 'children' in node:
            yield 'node %s is turned, scaled or a parent' % node.get('name')
        move = np.array(node.get('translation', (0, 0, 0)))
        if move.any() and node.get('name') != 'TV_Screen':
            yield 'node %s is moved' % node.get('name')
        for part in tree['meshes'][node['mesh']]['primitives'] if 'mesh' in node else ():
            has = part['attributes']
            points, faces = model.array(has['POSITION']) + move, model.array(part['indices']).reshape(-1, 3)
            triangles += len(faces)
            boxes.append((points.min(0), points.max(0)))
            material = tree['materials'][part['material']] if 'material' in part else {}
            if not material.get('name'):
                yield 'a surface has no named material'
            need = {'POSITION', 'NORMAL', 'TEXCOORD_0'} | ({'TANGENT'} if 'normalTexture' in material else set())
            if not need <= set(has) <= need | {'TANGENT'}:
                yield 'surface %s has %s, not %s' % (material.get('name'), sorted(has), sorted(need))
                continue
            normals = np.linalg.norm(model.array(has['NORMAL']), axis=1)
            if not np.allclose(normals, 1, atol=0.01):
                yield 'surface %s has normals that are not of length 1' % material.get('name')
            corners = points[faces]
            turned = np.cross(corners[:, 1] - corners[:, 0], corners[:, 2] - corners[:, 0])
            facing = (turned * model.array(has['NORMAL'])[faces].mean(1)).sum(1)
            if (facing < -1e-7).mean() > 0.02:
                yield 'surface %s has %d %% of its triangles inside out' % (material.get('name'),
                                                                            100 * (facing < -1e-7).mean())
            uv = model.array(has['TEXCOORD_0'])
            if not np.isfinite(uv).all() or not tiled and (uv.min() < -0.001 or uv.max() > 1.001):
                yield 'surface %s: texture coordinates from %.3f to %.3f' % (material.get('name'), uv.min(), uv.max())
    if triangles > most:
        yield '%d triangles, %d allowed' % (triangles, most)
    if boxes:
        box = np.array([np.min([b[0] for b in boxes], 0), np.max([b[1] for b in boxes], 0)])
        if np.abs(box - (low, high)).max() > slack:
            yield 'box %s to %s, expected %s to %s' % (*(tuple(float(v) for v in b.round(3)) for b in box), low, high)
    if name.endswith('Dugout_TV'):
        yield from check_screen(model)


def check_screen(model):
    """One flat 16:9 picture round its own origin that faces +z, its top left corner at (0, 0)."""
    node = next((n for n in model.doc['nodes'] if n.get('name') == 'TV_Screen'), None)
    if node is None:
        return
    parts = model.doc['meshes'][node['mesh']]['primitives']
    points, uv = (model.array(parts[0]['attributes'][k]) for k in ('POSITION', 'TEXCOORD_0'))
    size = np.ptp(points, 0)
    if len(parts) != 1 or size[2] > 1e-4 or abs(size[0] / size[1]
                                                - 16 / 9) > 0.01 or np.abs(points.mean(0)).max() > 1e-3:
        yield 'TV_Screen is not one flat 16:9 surface round its origin'
    if not np.allclose(uv, np.stack([points[:, 0] / size[0] + 0.5, 0.5 - points[:, 1] / size[1]], 1), atol=0.01):
        yield 'TV_Screen does not show its picture upright'
    if model.array(parts[0]['attributes']['NORMAL'])[:, 2].min() < 0.99:
        yield 'TV_Screen does not face +z'


def check_picture(name, path):
    wide, high, most = PICTURES[name]
    with open(path, 'rb') as file:
        size = picture_size(file.read())
    if size != (wide, high):
        yield 'is %d x %d, expected %d x %d' % (*size, wide, high)
    if os.path.getsize(path) > most * 1000:
        yield 'weighs %d kB, %d allowed' % (os.path.getsize(path) // 1000, most)


def main():
    root = sys.argv[1] if len(sys.argv) > 1 else os.path.join(HERE, '..', '..', 'assets')
    faults = 0
    for table, ending, check in ((MODELS, '.glb', check_model), (PICTURES, '', check_picture)):
        for name in table:
            path = os.path.join(root, name + ending)
            try:
                wrong = list(check(name, path))
            except (OSError, ValueError, KeyError, struct.error) as error:
                wrong = ['cannot be read: %s' % error]
            for text in wrong:
                print('%s%s: %s' % (name, ending, text))
            faults += len(wrong)
    print('%d models and %d pictures checked, %d faults' % (len(MODELS), len(PICTURES), faults))
    return 1 if faults else 0


if __name__ == '__main__':
    sys.exit(main())
