"""What stands in the dugout. The player sits among these things and looks at them from 0.3 m."""
import math

import bmesh
from mathutils import Matrix, Vector

import finishes as f
import surfaces
from kit import Piece, ready, turned

ASH = f.wood('ash', '#a58057', '#6a4a30', gloss=0.42, wear=0.8, dirt=0.9)
FRAME = f.paint('frame', '#27372f', chips=0.75, low=0.25)
FOOT = f.rubber('foot')
BOLT = f.steel('bolt', '#b9bcb8', 0.32)


def bench():
    """Slatted, on three steel frames; sits towards +z."""
    p = Piece('Dugout_Bench', 3)
    # Seat: five planks, a little hollow; the front one rounded by years of thighs.
    for i in range(5):
        z = 0.285 - i * 0.100
        dip = (0.004, -0.002, -0.006, -0.004, 0.002)[i]
        p.box((0, 0.437 + dip, z), (2.4, 0.034, 0.086), ASH, bevel=0.009 if i == 0 else 0.005, segments=2,
              turn=turned(x=(7, 2, 0, -1, -3)[i]))
    lean = turned(x=-12)
    for y in (0.585, 0.700, 0.815):
        p.box((0, y, -0.205 - (y - 0.5) * 0.2126), (2.4, 0.088, 0.028), ASH, bevel=0.006, segments=2, turn=lean)
    for x in (-1.02, 0.0, 1.02):
        # A bent square bar: front leg, seat bearer, back leg that rises into the back.
        p.box((x, 0.398, 0.035), (0.045, 0.040, 0.56), FRAME, bevel=0.005)
        p.box((x, 0.196, 0.262), (0.045, 0.376, 0.045), FRAME, bevel=0.005)
        p.box((x, 0.205, -0.262), (0.045, 0.415, 0.045), FRAME, bevel=0.005, turn=turned(x=9))
        p.box((x, 0.62, -0.252), (0.045, 0.470, 0.030), FRAME, bevel=0.005, turn=lean)
        p.box((x, 0.145, -0.01), (0.034, 0.034, 0.52), FRAME, bevel=0.004)
        for z in (0.262, -0.294):
            p.box((x, 0.006, z), (0.075, 0.012, 0.085), FRAME, bevel=0.003)
            for side in (-1, 1):
                p.lathe([(0.0065, 0.0), (0.0065, 0.005), (0.0, 0.006)], (x + side * 0.028, 0.012, z), BOLT, sides=6)
        for i in range(5):
            z = 0.285 - i * 0.100
            top = 0.4545 + (0.004, -0.002, -0.006, -0.004, 0.002)[i]
            p.lathe([(0.008, -0.001), (0.008, 0.0012), (0.0, 0.0028)], (x, top, z), BOLT, sides=8)
        for y in (0.585, 0.700, 0.815):
            at = Vector((x, y, -0.205 - (y - 0.5) * 0.2126)) + lean @ Vector((0, 0, 0.0142))
            p.lathe([(0.008, -0.001), (0.008, 0.0012), (0.0, 0.0028)], at, BOLT, sides=8, turn=turned(x=78))
    # Brace between the frames.
    p.tube([(-1.02, 0.145, -0.2), (1.02, 0.145, -0.2)], 0.013, FRAME, sides=8)
    return [p], dict(size=2048, normal_size=1024)


def bat(p, at, wood, grip=None, lean=(0, 0), length=0.86, sides=10):
    """A bat that stands on its head: knob up."""
    radii = [(0.0, 0.0), (0.022, 0.001), (0.030, 0.010), (0.0325, 0.04), (0.032, 0.30), (0.026, 0.42), (0.018, 0.53),
             (0.014, 0.62), (0.0135, 0.835), (0.0165, 0.842), (0.025, 0.848), (0.025, 0.857), (0.018, 0.86), (0, 0.86)]
    turn = turned(x=lean[0], z=lean[1])
    scale = length / 0.86
    p.lathe([(r, h * scale) for r, h in radii], at, wood, sides=sides, turn=turn)
    if grip:
        p.lathe([(0.0150, 0.60 * scale), (0.0152, 0.834 * scale)], at, grip, sides=sides, turn=turn)


def bat_rack():
    """Two rows of bats, handles up through a notched board."""
    p = Piece('Bat_Rack', 11)
    ply = f.wood('ply', '#a9855a', '#76532f', gloss=0.5, wear=0.8, low=0.2)
    bats = [f.wood('maple', '#d9b27a', '#b98a52', gloss=0.25, wear=0.15, dirt=0.1),
            f.plastic('black', '#17171a', gloss=0.22, scuffs=0.7, dirt=0.1),
            f.wood('walnut', '#6a4128', '#3d2415', gloss=0.25, wear=0.15, dirt=0.1),
            f.wood('flame', '#b5713a', '#7c4520', gloss=0.25, wear=0.15, dirt=0.1)]
    grips = [None, f.rubber('grip_black', '#222222', 0.3), f.rubber('grip_white', '#cfcabd', 0.3), None,
             f.rubber('grip_red', '#7d2420', 0.3)]
    for side in (-1, 1):
        outline = [(-0.2, 0.0), (0.2, 0.0), (0.2, 0.30), (0.15, 0.74), (0.12, 0.80), (-0.12, 0.80), (-0.15, 0.74),
                   (-0.2, 0.30)]
        p.plate(outline, 0.024, FRAME, Matrix.Translation((side * 0.513 + 0.012, 0, 0)) @ turned(y=90).to_4x4(),
                bevel=0.003, grain='y')
    p.box((0, 0.065, 0), (1.0, 0.024, 0.37), ply)
    p.box((0, 0.080, 0), (0.99, 0.008, 0.35), FOOT, bevel=0.002)
    for z, height in ((0.187, 0.150), (-0.187, 0.150)):
        p.box((0, 0.040 + height / 2, z), (1.0, height, 0.020), FRAME, bevel=0.004)
    # Combs: a rail with a tooth between the handles.
    slots = 8
    for z in (0.095, -0.075):
        p.box((0, 0.735, z - 0.040), (1.0, 0.030, 0.024), ply)
        for i in range(slots + 1):
            p.box((-0.48 + i * 0.12, 0.735, z), (0.036, 0.026, 0.075), ply, bevel=0.008, grain='z')
    p.tube([(-0.50, 0.42, 0.165), (0.50, 0.42, 0.165)], 0.009, BOLT, sides=8)
    for row, z in enumerate((0.095, -0.075)):
        for i in range(slots):
            if (i * 5 + row * 3) % 7 in ((2,), (0, 5))[row]:
                continue
            kind = (i * 3 + row * 2) % 5 % 4
            p.random.random()
            bat(p, (-0.42 + i * 0.12, 0.086, z + 0.004), bats[kind], grips[(i + 2 * row) % 5],
                (p.random.uniform(-1.5, 1.5), p.random.uniform(-1.2, 1.2)), 0.835 + 0.05 * p.random.random(), 10)
    return [p], dict(size=2048, normal_size=1024)


def helmet(p, at, turn, shell, pad, scale=1.0):
    """A batting helmet with two ear flaps, brow towards +z."""
    around, down = 14, 6
    place = Matrix.Translation(at) @ turned(y=turn).to_4x4() @ Matrix.Scale(scale, 4)

    def edge(turn):                                    # how far down the shell reaches, in quarter turns
        front, side = math.cos(turn), abs(math.sin(turn))
        return 0.98 + 0.62 * side ** 3 + (0.30 * -front if front < 0 else 0)

    def surface(u, v):
        a = 2 * math.pi * u
        t = v * edge(a)
        ring = math.sin(min(t, 1.0) * math.pi / 2) ** 0.92
        height = math.cos(min(t, 1.0) * math.pi / 2) * 0.128 - max(0.0, t - 1.0) * 0.145
        flare = 1.0 - 0.10 * max(0.0, t - 1.0)
        return Vector((math.sin(a) * 0.103 * ring * flare, height, math.cos(a) * 0.122 * ring * flare - 0.004))
    p.sheet(surface, around, down, shell, closed=True, flip=True, place=place, grain='y')
    # Padding closes the bottom, a little inside.
    p.sheet(lambda u, v: surface(u, 0.97) * (1 - 0.9 * v) * 0.985 + Vector((0, 0.02 * v, 0)), around, 1, pad,
            closed=True,
            place=place @ Matrix.Translation((0, 0.004, 0)))

    def bill(u, v):
        a = (u - 0.5) * 2.0
        reach = v * 0.062 * math.cos(a * 1.25) ** 0.7 if abs(a) < 1.25 else 0
        return Vector((math.sin(a) * (0.102 + 0.15 * reach), 0.006 - 0.20 * reach - 0.012 * a * a * v,
                       math.cos(a) * 0.119 + reach))
    p.sheet(bill, 8, 2, shell, thickness=0.004, place=place)


def helmet_shelf():
    """Pigeonholes for helmets, with towels and a few balls."""
    p = Piece('Helmet_Shelf', 23)
    board = f.paint('board', '#2f4238', under='#b08a5a', metal_under=0.0, gloss=0.5, chips=0.95, low=0.15)
    shell = f.plastic('shell', '#0e2038', gloss=0.16, scuffs=0.6, dirt=0.15)
    pad = f.rubber('pad', '#1a1b1d', 0.4)
    towel = f.rubber('towel', '#d4d0c4', 0.3)
    columns, rows = 4, 3
    wide, high = 1.5, 1.49
    cell, rise = (wide - 0.022) / columns, 0.455
    for i in range(columns + 1):
        outer = i in (0, columns)
        p.box((-wide / 2 + 0.011 + i * cell, 0.745 if outer else 0.76, 0), (0.022, high if outer else 1.40, 0.41),
              board, bevel=0.003, grain='y')
    for j in range(rows + 1):
        p.box((0, 0.080 + j * rise, 0.002), (wide - 0.046, 0.022, 0.40), board, bevel=0.003)
    p.box((0, 0.74, -0.198), (wide - 0.046, 1.40, 0.010), board, bevel=0)
    p.box((0, 0.034, 0.17), (wide - 0.046, 0.066, 0.018), board, bevel=0.003)
    for j in range(rows):                              # lips keep things from rolling out
        p.box((0, 0.105 + j * rise, 0.196), (wide - 0.046, 0.034, 0.014), board, bevel=0.004)
    foot = 0.091
    full = {(0, 0): 14, (1, 0): -8, (2, 0): 5, (3, 0): 22, (0, 1): -12, (2, 1): 9, (3, 1): -4, (1, 2): 3, (2, 2): -16}
    for (i, j), turn in full.items():
        x = -wide / 2 + 0.011 + (i + 0.5) * cell
        helmet(p, (x + p.random.uniform(-0.02, 0.02), foot + j * rise + 0.088, -0.005), turn, shell, pad, 1.02)
    for (i, j), count in {(1, 1): 3, (3, 2): 2}.items():
        x = -wide / 2 + 0.011 + (i + 0.5) * cell
        for k in range(count):
            p.box((x + 0.01 * k, foot + j * rise + 0.022 + k * 0.041, -0.01), (0.27 - 0.012 * k, 0.040, 0.25), towel,
                  bevel=0.017, segments=2, turn=turned(y=3 * k - 4))
    x = -wide / 2 + 0.011 + 0.5 * cell
    r = 0.0366
    balls = [(x + dx, foot + 2 * rise + r + up, dz) for dx, dz, up in (
        (-0.08, 0.05, 0), (0.0, 0.09, 0), (0.07, 0.03, 0), (-0.02, 0.01, 0), (0.02, 0.055, 0.052))]
    leather = f.baseballs('balls', balls, r)
    for at in balls:
        p.lathe([(r * math.sin(math.pi * k / 7), -r * math.cos(math.pi * k / 7)) for k in range(8)], at, leather,
                sides=12)
    return [p], dict(size=2048, normal_size=1024)


def water_cooler():
    """A ten-gallon cooler on a steel table, with cups. The origin lies on the table's top."""
    p = Piece('Water_Cooler', 31)
    drum = f.plastic('drum', '#c9541c', gloss=0.42, scuffs=0.8, dirt=0.4)
    white = f.plastic('white', '#d9d7ce', gloss=0.4, scuffs=0.6, dirt=0.5)
    cup = f.plastic('cup', '#e6e2d6', gloss=0.6, scuffs=0.1, dirt=0.15)
    red = f.plastic('red', '#a82418', gloss=0.35)
    clear = f.plastic('tube', '#8d979b', gloss=0.2, scuffs=0.3, dirt=0.1)
    top = f.steel('top', '#a9aeab', 0.34, dirt=0.8)
    crate = f.plastic('crate', '#1d3a66', gloss=0.5, scuffs=0.8, low=0.4)
    # Table.
    p.box((0, -0.012, 0), (0.76, 0.024, 0.66), top, bevel=0.004, segments=2)
    p.box((0, -0.045, 0), (0.70, 0.042, 0.60), FRAME, bevel=0.003)
    for x in (-0.345, 0.345):
        for z in (-0.295, 0.295):
            p.box((x, -0.40, z), (0.036, 0.70, 0.036), FRAME, bevel=0.004)
            p.box((x, -0.752, z), (0.046, 0.016, 0.046), FOOT, bevel=0.003)
    p.box((0, -0.565, 0), (0.70, 0.016, 0.60), top, bevel=0.003)
    # What stands on the table faces the middle of the dugout (-x): there the players come from.
    p.frame = turned(y=-90).to_4x4()
    # Drum: ribs at foot and shoulder, a domed lid with a grip.
    x, z = -0.085, -0.06
    body = [(0.0, 0.0), (0.176, 0.0), (0.184, 0.006), (0.186, 0.040), (0.181, 0.048), (0.181, 0.060), (0.190, 0.072),
            (0.198, 0.440), (0.204, 0.452), (0.204, 0.486), (0.198, 0.494)]
    p.lathe(body, (x, 0.001, z), drum, sides=28)
    lid = [(0.200, 0.492), (0.210, 0.497), (0.211, 0.528), (0.204, 0.538), (0.170, 0.546), (0.164, 0.560), (0.0, 0.566)]
    p.lathe(lid, (x, 0.001, z), white, sides=28)
    p.tube([(x - 0.085, 0.565, z), (x - 0.085, 0.600, z), (x - 0.065, 0.618, z), (x + 0.065, 0.618, z),
            (x + 0.085, 0.600, z), (x + 0.085, 0.565, z)], 0.0125, white, sides=8)
    for side in (-1, 1):
        p.box((x + side * 0.205, 0.40, z), (0.030, 0.050, 0.120), white, bevel=0.010, segments=2)
    label = ready('label', roughness=0.5, **surfaces.cooler_label())

    def stuck(u, v):
        a = (u - 0.5) * 1.25
        y = 0.175 + 0.170 * v
        r = 0.1903 + (y - 0.072) / 0.368 * 0.008 + 0.0008
        return Vector((x + math.sin(a) * r, y, z + math.cos(a) * r))
    part = bmesh.new()
    for i in range(8):
        ends = [stuck(i / 8, 0), stuck((i + 1) / 8, 0), stuck((i + 1) / 8, 1), stuck(i / 8, 1)]
        part.faces.new([part.verts.new(v) for v in ends])
    bmesh.ops.remove_doubles(part, verts=part.verts, dist=1e-5)
    p.add(part, label, uv=lambda at, n: (math.atan2(at.x - x, at.z - z) / 1.25 + 0.5, (at.y - 0.175) / 0.170))
    # Tap over the table's edge.
    p.lathe([(0.026, 0.0), (0.026, 0.010), (0.015, 0.014), (0.015, 0.045), (0.0, 0.046)], (x, 0.105, z + 0.184), white,
            sides=12, turn=turned(x=90))
    p.lathe([(0.0, -0.045), (0.009, -0.045), (0.0125, -0.012), (0.0125, 0.018), (0.0, 0.02)], (x, 0.105, z + 0.224),
            white,
            sides=10)
    p.box((x, 0.130, z + 0.226), (0.022, 0.012, 0.030), red, bevel=0.004)
    p.box((x, 0.008, z + 0.245), (0.150, 0.014, 0.120), FOOT, bevel=0.004)
    # Cup tube with its stack, cups on the table.
    tube_x, tube_z = 0.225, -0.12
    p.lathe([(0.043, 0.10), (0.046, 0.10), (0.046, 0.52), (0.043, 0.53), (0.0, 0.535)], (tube_x, 0, tube_z), clear,
            sides=14)
    p.tube([(tube_x, 0.0, tube_z - 0.055), (tube_x, 0.50, tube_z - 0.055)], 0.009, FRAME, sides=6)
    p.lathe([(0.0, 0.030), (0.026, 0.030), (0.037, 0.104)], (tube_x, 0, tube_z), cup, sides=12)

    def one_cup(at, turn=None, stack=1):
        rim = [(0.0, 0.002), (0.025, 0.0), (0.0365, 0.088), (0.0385, 0.090), (0.0355, 0.089), (0.0245, 0.006),
               (0, 0.006)]
        p.lathe(rim, at, cup, sides=12, turn=turn)
        for k in range(1, stack):
            p.lathe([(0.0352, 0.080), (0.0365, 0.0845), (0.0385, 0.088), (0.0355, 0.090)],
                    Vector(at) + Vector((0, 0.0075 * k, 0)), cup, sides=12)
    one_cup((0.16, 0.0, 0.17))
    one_cup((0.245, 0.0, 0.09), stack=9)
    one_cup((0.29, 0.0385, 0.235), turned(x=8, z=93))
    # Below: a crate of bottles.
    p.frame = Matrix()
    p.box((-0.10, -0.460, 0.02), (0.40, 0.19, 0.34), crate, bevel=0.010, segments=2)
    for i in range(4):
        for k in range(3):
            p.lathe([(0.030, 0.0), (0.030, 0.020), (0.012, 0.050), (0.013, 0.052), (0.013, 0.068), (0, 0.069)],
                    (-0.235 + i * 0.09, -0.368, -0.075 + k * 0.095), (white, clear)[(i + k) % 3 == 0], sides=8)
    return [p], dict(size=1024, normal_size=1024)


def television():
    """Flat television on a wall bracket; the picture is a mesh of its own that the game feeds."""
    import bpy
    from kit import TO_BLENDER, picture_material
    p = Piece('Dugout_TV', 5)
    case = f.plastic('case', '#141517', gloss=0.34, scuffs=0.3, dirt=0.5)
    wide, high = 1.078, 1.078 * 9 / 16
    rim = 0.018
    for y, tall in ((high / 2 + rim / 2, rim), (-high / 2 - rim / 2, rim)):
        p.box((0, y, -0.022), (wide + 2 * rim, tall, 0.044), case, bevel=0.004, segments=2)
    for side in (-1, 1):
        p.box((side * (wide / 2 + rim / 2), 0, -0.022), (rim, high, 0.044), case, bevel=0.004, segments=2)
    p.box((0, 0, -0.030), (wide, high, 0.028), case, bevel=0)
    p.box((0, -0.02, -0.055), (0.78, 0.42, 0.030), case, bevel=0.010, segments=2)
    for x in (-0.2, 0.2):
        p.box((x, 0, -0.080), (0.036, 0.44, 0.028), FRAME, bevel=0.003)
    p.box((0, 0, -0.107), (0.52, 0.22, 0.026), FRAME, bevel=0.003)
    p.box((0.47, -high / 2 - rim * 0.55, 0.0005), (0.012, 0.004, 0.002), f.plastic('lamp', '#d0301c', gloss=0.2),
          bevel=0)

    mesh = bpy.data.meshes.new('TV_Screen')
    flat = bmesh.new()
    layer = flat.loops.layers.uv.new('UVMap')
    corners = [(-0.5, -0.5), (0.5, -0.5), (0.5, 0.5), (-0.5, 0.5)]
    face = flat.faces.new([flat.verts.new(TO_BLENDER @ Vector((x * wide, y * high, 0))) for x, y in corners])
    for loop, (x, y) in zip(face.loops, corners):
        loop[layer].uv = (x + 0.5, y + 0.5)
    flat.to_mesh(mesh)
    mesh.materials.append(picture_material('Screen', tint=(0.006, 0.007, 0.009), roughness=0.12))
    screen = bpy.data.objects.new('TV_Screen', mesh)
    bpy.context.scene.collection.objects.link(screen)
    screen.location = TO_BLENDER @ Vector((0, 0, -0.008))
    return [p, screen], dict(size=512, normal_size=512)
