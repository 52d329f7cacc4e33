"""The dugout's house: floor, walls, roof, front rail and what hangs on the walls. The floor lies at y 0; +z is the
field. Between x -2 and 3.5 nothing stands above the rail: there the player watches the game."""
import math

import bmesh
from mathutils import Matrix, Vector

import finishes as f
import surfaces
from dugout import BOLT, FRAME
from kit import Piece, ready, turned

BACK, SIDE, FRONT, CEILING = -2.63, 6.33, 2.70, 2.36


def dugout_shell():
    p = Piece('Dugout_Shell', 41)
    wall = ready('wall', **surfaces.dugout_wall())
    floor = ready('floor', **surfaces.dugout_floor())
    deck = ready('ceiling', **surfaces.dugout_ceiling())
    concrete = ready('concrete', **surfaces.concrete())
    plank = ready('planks', **surfaces.planks())
    vinyl = ready('vinyl', **surfaces.vinyl())
    cards = ready('cards', roughness=0.8, **surfaces.cards())
    glow = ready('lamp', tint=(0.90, 0.95, 1.0), glow=1.0, roughness=0.6)

    def quad(corners, material, uv):
        part = bmesh.new()
        part.faces.new([part.verts.new(c) for c in corners])
        p.add(part, material, uv=uv, smooth=False)

    # Inside faces.
    quad([(-SIDE, 0, BACK), (SIDE, 0, BACK), (SIDE, CEILING, BACK), (-SIDE, CEILING, BACK)], wall,
         lambda at, n: (at.x / 3.2, at.y / 2.36))
    for s in (-1, 1):
        ends = [(s * SIDE, BACK), (s * SIDE, 2.76)][::s]
        quad([(ends[0][0], 0, ends[0][1]), (ends[1][0], 0, ends[1][1]), (ends[1][0], CEILING, ends[1][1]),
              (ends[0][0], CEILING, ends[0][1])], wall, lambda at, n: (at.z * s / 3.2 + 0.3, at.y / 2.36))
    for i in range(3):                                 # every other stretch mirrored: the joints meet
        x0, x1 = -SIDE + i * 4.22, -SIDE + (i + 1) * 4.22
        quad([(x0, 0, 2.77), (x1, 0, 2.77), (x1, 0, BACK), (x0, 0, BACK)], floor,
             lambda at, n: ((at.x - x0) / 4.22 if i % 2 == 0 else (x1 - at.x) / 4.22, (at.z - BACK) / 5.4))
    quad([(-SIDE, CEILING, BACK), (SIDE, CEILING, BACK), (SIDE, CEILING, 3.0), (-SIDE, CEILING, 3.0)], deck,
         lambda at, n: (at.x / 1.2, at.z / 1.2))

    # Outside: walls, roof slab, kerb. Planar texture coordinates in metres.
    def cast(at, n):
        if abs(n.y) > 0.7:
            return at.x / 2, at.z / 2
        return (at.x if abs(n.z) > 0.7 else at.z) / 2, at.y / 2

    def block(low, high, material=concrete, uv=cast, bevel=0.012, skip=()):
        """A box of which some faces (axis, sign) are never seen."""
        part = bmesh.new()
        bmesh.ops.create_cube(part, size=1)
        for v in part.verts:
            v.co = Vector([(a + b) / 2 + c * (b - a) for a, b, c in zip(low, high, v.co)])
        part.normal_update()
        gone = [face for face in part.faces if any(face.normal['xyz'.index(a)] * s > 0.9 for a, s in skip)]
        bmesh.ops.delete(part, geom=gone, context='FACES')
        if bevel:
            edges = [e for e in part.edges if len(e.link_faces) == 2]
            bmesh.ops.bevel(part, geom=edges, offset=bevel, segments=1, profile=0.5, affect='EDGES')
        p.add(part, material, uv=uv)
    outer = SIDE + 0.24
    # Their inner faces are the room's own: two so close together would change places as one walks.
    block((-outer, -0.03, BACK - 0.24), (outer, CEILING, BACK), skip=(('y', -1), ('y', 1), ('z', 1)))
    for s in (-1, 1):
        x = sorted((s * SIDE, s * outer))
        block((x[0], -0.03, BACK), (x[1], CEILING, 2.76), skip=(('y', -1), ('y', 1), ('x', -s)))
        x = sorted((s * 1.40, s * SIDE))
        block((x[0], -0.03, 2.66), (x[1], 0.11, 2.78), skip=(('y', -1),), bevel=0.015)
    block((-1.40, -0.03, 2.66), (1.40, 0.012, 2.80), skip=(('y', -1),), bevel=0.01)
    block((-6.80, CEILING + 0.005, -3.04), (6.80, 2.585, 2.99))
    # A padded roof edge, in lengths of 1.7 m, with a strip behind the joints.
    block((-6.79, CEILING - 0.028, 2.95), (6.79, CEILING + 0.01, 3.02), vinyl, lambda at, n: (at.x, at.z), 0)
    for i in range(8):
        x = -6.80 + 1.70 * i
        block((x + 0.004, CEILING - 0.035, 2.94), (x + 1.696, 2.60, 3.04), vinyl, lambda at, n: (at.x, at.y + at.z),
              0.022)

    # A ledge over the boards, a plank with hooks, beams under the roof.
    def along_x(at, n):
        return at.x / 2.4 + 0.37 * (n.y > 0.5), (at.y + at.z) / 0.24

    def along_z(at, n):
        return at.z / 2.4 + 0.37 * (n.y > 0.5), (at.y + at.x) / 0.24
    block((-SIDE, 1.045, BACK), (SIDE, 1.080, BACK + 0.060), plank, along_x, 0.005, skip=(('z', -1),))
    for s in (-1, 1):
        x = sorted((s * SIDE, s * (SIDE - 0.060)))
        block((x[0], 1.045, BACK), (x[1], 1.080, 2.64), plank, along_z, 0.005)
    for x0, x1 in ((-5.0, -1.75), (1.95, 4.45)):
        block((x0, 1.62, BACK), (x1, 1.735, BACK + 0.024), plank, along_x, 0.004, skip=(('z', -1),))
        count = int((x1 - x0 - 0.2) / 0.3)
        for i in range(count + 1):
            hook(p, Vector((x0 + 0.12 + i * (x1 - x0 - 0.24) / count, 1.68, BACK + 0.024)))
    beam = f.paint('beam', '#8d938d', chips=0.4, dirt=0.5)
    for x in (-4.4, -2.2, 2.2, 4.4):
        p.box((x, CEILING - 0.064, 0.08), (0.110, 0.010, 5.40), beam, bevel=0)
        p.box((x, CEILING - 0.030, 0.08), (0.012, 0.060, 5.40), beam, bevel=0)

    front_rail(p)
    for x in (-3.1, 0.0, 3.1):
        p.box((x, CEILING - 0.018, -0.55), (1.26, 0.034, 0.14), beam, bevel=0.006)
        p.box((x, CEILING - 0.044, -0.55), (1.20, 0.022, 0.10), glow, bevel=0.008, uv=lambda at, n: (0.5, 0.5))

    # Line-up board, notice, telephone, towels.
    board = f.wood('board', '#9a6f45', '#6d4a2b', gloss=0.5)

    def card(x, y, wide, high, piece, turn=0.0):
        u0, v0, u1, v1 = piece
        part_at = Matrix.Translation((x, y, BACK + 0.024)) @ turned(z=turn).to_4x4()
        part = bmesh.new()
        part.faces.new([part.verts.new((a * wide / 2, b * high / 2, 0.0)) for a,
                        b in ((-1, -1), (1, -1), (1, 1), (-1, 1))])
        p.add(part, cards, part_at, uv=lambda at,
              n: (u0 + (at.x / wide + 0.5) * (u1 - u0), v0 + (at.y / high + 0.5) * (v1 - v0)),
              smooth=False)
    p.box((1.22, 1.62, BACK + 0.011), (0.46, 0.66, 0.020), board, bevel=0.004)
    card(1.22, 1.615, 0.29, 0.58, (0.0, 0.0, 0.5, 1.0), 0.8)
    card(-3.35, 1.98, 0.30, 0.30, (0.5, 0.5, 1.0, 1.0), -0.5)
    card(2.62, 2.00, 0.44, 0.44, (0.5, 0.0, 1.0, 0.5), 0.3)
    telephone(p, Vector((-1.13, 1.48, BACK)))
    cloth = f.rubber('towel', '#8d9a8e', 0.25)
    blue = f.rubber('towel_blue', '#2c4f74', 0.25)
    for x, material, long in ((-4.28, cloth, 0.52), (-2.49, blue, 0.46), (3.62, cloth, 0.50)):
        towel(p, Vector((x, 1.655, BACK + 0.07)), material, long)
    return [p], dict(size=2048, normal_size=1024, jpeg=80)


def hook(p, at):
    p.box(at + Vector((0, 0, 0.002)), (0.022, 0.060, 0.004), BOLT, bevel=0)
    p.tube([at + Vector(v) for v in ((0, 0.012, 0.004), (0, 0.010, 0.040), (0, 0.020, 0.055), (0, 0.040, 0.058))],
           0.0045,
           BOLT, sides=5)
    p.tube([at + Vector(v) for v in ((0, -0.015, 0.004), (0, -0.030, 0.024), (0, -0.022, 0.038))], 0.0040, BOLT,
           sides=5)


def towel(p, top, material, long):
    def surface(u, v):
        spread = 0.035 + 0.085 * min(1.0, v * 2.2) ** 0.7
        fold = math.sin(u * 15 + 1.3 * v) * (0.010 + 0.012 * v)
        sag = 0.05 * (1 - math.cos((u - 0.5) * 3.0)) * (1 - v)
        return (top + Vector(((u - 0.5) * 2 * spread, 0.02 - v * long - sag - 0.02 * math.sin(u * 3),
                              fold + 0.012 * (1 - v))))
    p.sheet(surface, 12, 8, material, thickness=0.006)


def telephone(p, at):
    """The line to the bullpen."""
    red = f.plastic('phone', '#7e1c16', gloss=0.3, scuffs=0.7, dirt=0.4)
    dark = f.plastic('phone_dark', '#18181a', gloss=0.35, scuffs=0.5, dirt=0.3)
    p.box(at + Vector((0, 0, 0.012)), (0.26, 0.36, 0.024), FRAME, bevel=0.004)
    p.box(at + Vector((0.02, -0.01, 0.052)), (0.165, 0.235, 0.060), red, bevel=0.016, segments=2)
    for i in range(3):
        for k in range(4):
            p.box(at + Vector((0.010 + i * 0.027, 0.015 - k * 0.026, 0.084)), (0.018, 0.016, 0.008), dark, bevel=0.003)
    x = -0.055
    p.box(at + Vector((x, 0.0, 0.103)), (0.032, 0.160, 0.022), dark, bevel=0.008, segments=2)
    for y in (0.088, -0.088):
        p.box(at + Vector((x, y, 0.092)), (0.050, 0.052, 0.034), dark, bevel=0.013, segments=2)
    coil = []
    for i in range(61):
        t = i / 60
        middle = Vector((x + 0.10 * t, -0.115 - 0.19 * math.sin(math.pi * t), 0.085 - 0.03 * t))
        a = t * 2 * math.pi * 12
        coil.append(at + middle + Vector((math.cos(a) * 0.006, 0, math.sin(a) * 0.006)))
    p.tube(coil, 0.0022, dark, sides=3)


def front_rail(p):
    """Steel posts and bars with a foam-wrapped top to lean on; 1.06 m high."""
    foam = f.rubber('foam', '#24352d', 0.5)
    strap = f.rubber('strap', '#101312', 0.4)
    z = FRONT + 0.01
    for s in (-1, 1):
        for x in (1.46, 3.05, 4.64, 6.25):
            p.box((s * x, 0.56, z), (0.050, 0.90, 0.050), FRAME, bevel=0.005)
            p.box((s * x, 0.116, z), (0.100, 0.012, 0.100), FRAME, bevel=0.003)
        for y in (0.30, 0.50, 0.70):
            p.tube([(s * 1.46, y, z), (s * 6.25, y, z)], 0.0125, FRAME, sides=8)
        for a, b in ((1.40, 3.02), (3.05, 4.61), (4.64, 6.28)):
            p.tube([(s * a, 1.0, z), (s * (a + 0.012), 1.0, z), (s * (b - 0.012), 1.0, z), (s * b, 1.0, z)],
                   [0.046, 0.056, 0.056, 0.046], foam, sides=12)
            count = 3
            for i in range(count):
                x = a + (b - a) * (i + 0.5) / count
                p.tube([(s * (x - 0.012), 1.0, z), (s * (x + 0.012), 1.0, z)], 0.0575, strap, sides=12, caps=False)
        # Roof posts, out of the view.
        for x in (4.64, 6.25):
            p.box((s * x, 1.68, z), (0.070, 1.30, 0.070), FRAME, bevel=0.006)
