"""Walls' pads, foul poles, the net behind home and the riverside park's small stand."""
import math

import bmesh
from mathutils import Vector

import finishes as f
import surfaces
from kit import Piece, ready, turned


def padding():
    """One vinyl pad. It is stretched to any length, so only its rim has a shape, and no detail lies on its face."""
    p = Piece('Fence_Padding')
    vinyl = ready('vinyl', **surfaces.vinyl())
    wide, high = 0.6, 1.8165
    # Across the rim: how far in, how deep. The front lies at z 0.08.
    rim = ((0.0, -0.08), (0.0, 0.045), (0.0035, 0.068), (0.010, 0.080))
    across = [(-wide + d, z) for d, z in rim] + [(wide - d, z) for d, z in rim[::-1]]
    up = [(d * 1.4, z) for d, z in rim[1:]] + [(high - d * 1.4, z) for d, z in rim[:0:-1]]
    part = bmesh.new()
    rows = [[part.verts.new((x, y, min(zx, zy))) for x, zx in across] for y, zy in up]
    for r, s in zip(rows, rows[1:]):
        for i in range(len(across) - 1):
            part.faces.new([r[i], r[i + 1], s[i + 1], s[i]])
    top = [part.verts.new((x, high, -0.08)) for x in (-wide, wide)]
    part.faces.new([rows[-1][i] for i in range(1, len(across) - 1)] + [top[1], top[0]])
    p.add(part, vinyl, uv=lambda at, n: (at.x, at.y))
    return [p], {}


def frame():
    p = Piece('Fence_Frame')
    steel = ready('steel', tint=tuple(f.linear('#272b30')), roughness=0.65, metal=0.3)
    flat = dict(uv=lambda at, n: (at.x, at.y), bevel=0, smooth=False)
    p.box((0, 0.05, 0), (3.6, 0.06, 0.06), steel, **flat)
    p.box((0, 1.92, 0), (3.6, 0.06, 0.06), steel, **flat)
    p.box((-1.77, 0.975, 0), (0.06, 1.95, 0.10), steel, **flat)
    return [p], {}


def foul_pole():
    """Yellow pole with a screen on the fair side (+x), alike from front and back."""
    p = Piece('Foul_Pole', 7)
    yellow = f.paint('yellow', '#dfb02c', chips=0.35, gloss=0.5, low=0.6)
    screen = ready('screen', roughness=0.7, **surfaces.net('screen', '#e6b21f', 32, 12.5, diamond=True))
    top = 13.6
    p.lathe([(0.0, 0.0), (0.19, 0.0), (0.19, 0.025), (0.105, 0.030), (0.105, 4.2), (0.100, 8.5), (0.095, top - 0.06),
             (0.060, top), (0.0, top + 0.015)], (0, 0, 0), yellow, sides=16)
    low, high, reach = 3.9, top - 0.35, 0.66
    for i in range(8):
        t = 2 * math.pi * (i + 0.5) / 8
        p.lathe([(0.014, 0.025), (0.014, 0.045), (0.0, 0.047)], (0.155 * math.cos(t), 0, 0.155 * math.sin(t)), yellow,
                sides=6)
    p.tube([(0.06, low, 0), (reach, low, 0), (reach, high, 0), (0.06, high, 0)], 0.024, yellow, sides=8)
    bays = 6
    for i in range(1, bays):
        y = low + (high - low) * i / bays
        p.tube([(0.06, y, 0), (reach, y, 0)], 0.017, yellow, sides=6)
    for i in range(bays):
        y = low + (high - low) * (i + 0.08) / bays
        p.tube([(0.07, y, 0), (0.16, y, 0)], 0.03, yellow, sides=6)
    part = bmesh.new()
    part.faces.new([part.verts.new(v) for v in ((0.09, low, 0), (reach, low, 0), (reach, high, 0), (0.09, high, 0))])
    p.add(part, screen, uv=lambda at, n: (at.x / 0.4, at.y / 0.4), smooth=False)
    return [p], dict(size=1024, normal_size=512)


def backstop():
    """Posts, cables and netting. Stands side by side with its like and is squeezed to about half its width, so round
    things are drawn twice as wide as deep."""
    p = Piece('Backstop_Module', 9)
    steel = f.paint('post', '#2b3136', chips=0.3, low=0.0)
    cable = f.steel('cable', '#6d7274', 0.4)
    twine = ready('net', roughness=0.9, **surfaces.net('net', '#15181a', 32, 3.4))
    high, squeeze = 7.0, 0.47
    for s in (-1, 1):
        p.lathe([(0.0, 0.0), (0.032, 0.0), (0.032, high - 0.05), (0.026, high), (0.0, high + 0.004)], (s * 2.93, 0, 0),
                steel,
                sides=10, scale=(1 / squeeze, 1, 1))
        p.box((s * 2.90, 0.01, 0), (0.19, 0.02, 0.13), steel, bevel=0.003)
        for y in (0.10, 2.4, 4.7, high - 0.08):
            p.lathe([(0.040, -0.022), (0.040, 0.022)], (s * 2.93, y, 0), cable, sides=10, scale=(1 / squeeze, 1, 1))
    for y in (0.10, 2.4, 4.7, high - 0.08):
        p.tube([(-2.93, y, 0), (2.93, y, 0)], 0.007, cable, sides=5, caps=False)
    # The net hangs a little behind the cables and bellies by a hand's breadth.
    part = bmesh.new()
    columns, rows = 6, 6
    grid = [[part.verts.new((-2.93 + 5.86 * i / columns, 0.02 + (high - 0.1) * j / rows,
                             -0.02 - 0.05 * math.sin(math.pi * i / columns)
                             * math.sin(math.pi * (j * 3 / rows % 1 or 0)) ** 2))
             for i in range(columns + 1)] for j in range(rows + 1)]
    for j in range(rows):
        for i in range(columns):
            part.faces.new([grid[j][i], grid[j][i + 1], grid[j + 1][i + 1], grid[j + 1][i]])
    mesh = 0.045 * 8
    p.add(part, twine, uv=lambda at, n: (at.x * squeeze / mesh, at.y / mesh))
    return [p], dict(size=512, normal_size=512)


def grandstand():
    """Nine rows of planks on steel trestles, steps in the middle, rails round it. The field lies at +z."""
    p = Piece('Grandstand_Module', 13)
    plank = f.wood('plank', '#a39173', '#6f5f49', gloss=0.7, wear=0.9, dirt=0.8)
    deck = f.steel('deck', '#a9adaa', 0.5, metal=0.6, dirt=0.8)
    steel = f.paint('trestle', '#5d6a6b', chips=0.5, low=0.5)
    rail = f.paint('rail', '#16304f', chips=0.6)
    half, rows, tread, rise, front, first = 2.36, 9, 0.86, 0.33, 2.75, 0.95
    aisle = 0.55
    p.box((0, first - 0.02, (front + 3.94) / 2), (2 * half, 0.04, 3.94 - front), deck, bevel=0)
    for r in range(rows):
        z, y = front - r * tread, first + r * rise
        p.box((0, y - 0.02, z - tread / 2), (2 * half, 0.04, tread - 0.02), deck, bevel=0)
        p.box((0, y - rise / 2, z - 0.01), (2 * half, rise - 0.04, 0.015), steel, bevel=0)
        for s in (-1, 1):
            x, long = s * (half + aisle) / 2, half - aisle
            for k in (0, 1):
                p.box((x, y + 0.43, z - 0.42 - k * 0.145), (long, 0.038, 0.135), plank, bevel=0.006, grain='x')
            for dx in (-long * 0.36, long * 0.36):
                p.box((x + dx, y + 0.205, z - 0.49), (0.05, 0.41, 0.05), steel, bevel=0)
        if r:                                         # half steps in the aisle
            p.box((0, y - rise / 2 - 0.01, z + 0.17), (2 * aisle - 0.06, 0.03, 0.30), deck, bevel=0)
            p.box((0, y - rise / 2 - 0.09, z + 0.315), (2 * aisle - 0.06, 0.15, 0.012), rail, bevel=0)
    back, top = front - rows * tread, first + (rows - 1) * rise
    slope = math.atan2(rise, tread)
    for x in (-half + 0.06, -0.8, 0.8, half - 0.06):
        long = math.hypot(rows * tread, rows * rise)
        p.box((x, (first + top) / 2 - 0.30, (front + back) / 2), (0.07, 0.16, long), steel, bevel=0,
              turn=turned(x=math.degrees(slope)))
        for z in (3.85, front - 0.1, 0.2, -2.4, back + 0.12):
            y = first - 0.05 if z > front - 0.2 else first + (front - z) / tread * rise - 0.38
            p.box((x, y / 2, z), (0.07, y, 0.07), steel, bevel=0)
    for x in (-half + 0.06, half - 0.06):
        for z0, z1 in ((0.2, -2.4), (-2.4, back + 0.12)):
            p.tube([(x, 0.15, z0), (x, first + (front - z1) / tread * rise - 0.5, z1)], 0.022, steel, sides=4,
                   caps=False)

    def fence(a, b, posts):
        a, b = Vector(a), Vector(b)
        for y in (1.05, 0.72, 0.40):
            up = Vector((0, y, 0))
            p.tube([a + up, b + up], 0.024 if y > 1 else 0.015, rail, sides=6, caps=False)
        for i in range(posts):
            at = a.lerp(b, i / (posts - 1))
            p.tube([at, at + Vector((0, 1.05, 0))], 0.021, rail, sides=6, caps=False)
    fence((-half, first, 3.92), (-0.62, first, 3.92), 3)
    fence((0.62, first, 3.92), (half, first, 3.92), 3)
    fence((-half, top, back + 0.03), (half, top, back + 0.03), 5)
    for s in (-1, 1):
        fence((s * half, first, 3.92), (s * half, first, front), 2)
        fence((s * half, first, front), (s * half, top, back + 0.03), 6)
    return [p], dict(size=1024, normal_size=512)
