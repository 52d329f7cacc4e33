"""Bases, home plate and the pitching rubber. A sliding player has them 0.3 m before his eyes."""
import math

import bmesh
from mathutils import Vector

import surfaces
from kit import Piece, ready


def base(number):
    """A stuffed canvas bag, 0.381 m square and 0.08 m high; one sheet wraps it down to the ground."""
    p = Piece('Base_%d' % number)
    canvas = ready('canvas', **surfaces.base_bag(number))
    side, high, corner, flat = 0.381 / 2, 0.08, 0.034, 0.74
    lines = [0.0, 0.25, 0.5, 0.66, 0.74, 0.79, 0.84, 0.885, 0.93, 1.0]       # close together where the sheet bends
    lines = [-a for a in lines[:0:-1]] + lines
    steps = len(lines) - 1

    def surface(s, t):
        ex, ez = (max(0.0, (abs(a) - flat) / (1 - flat)) for a in (s, t))
        reach = math.hypot(ex, ez)
        e = min(1.0, reach)
        arc = min(1.0, e / 0.72) * math.pi / 2
        out = corner * math.sin(arc)
        x = math.copysign(min(abs(s) / flat, 1) * (side - corner) + (out * ex / reach if reach else 0), s)
        z = math.copysign(min(abs(t) / flat, 1) * (side - corner) + (out * ez / reach if reach else 0), t)
        y = high - corner * (1 - math.cos(arc)) - max(0.0, e - 0.72) / 0.28 * (high - corner)
        # Stuffing: fuller in the middle, pulled in along the seams.
        pillow = math.cos(min(1, abs(s) / 0.8) * math.pi / 2) * math.cos(min(1, abs(t) / 0.8) * math.pi / 2)
        return Vector((x, y - 0.004 * (1 - pillow) * (e < 0.7), -z))

    part = bmesh.new()
    layer = part.loops.layers.uv.new('flat')
    rows = [[part.verts.new(surface(lines[i], lines[j])) for i in range(steps + 1)] for j in range(steps + 1)]
    for j in range(steps):
        for i in range(steps):
            face = part.faces.new([rows[j][i], rows[j][i + 1], rows[j + 1][i + 1], rows[j + 1][i]])
            for loop, (a, b) in zip(face.loops, ((i, j), (i + 1, j), (i + 1, j + 1), (i, j + 1))):
                loop[layer].uv = (lines[a] * 0.5 + 0.5, lines[b] * 0.5 + 0.5)
    p.add(part, canvas)
    return [p], dict(jpeg=88)


def home_plate():
    p = Piece('Home_Plate')
    rubber = ready('plate', **surfaces.home_plate())
    half = 0.2159
    outline = [(0, 0), (half, -half), (half, -2 * half), (-half, -2 * half), (-half, -half)]
    centre = Vector((0, 0, -0.25))

    def ring(grow, y):
        """The outline moved outwards by `grow`; the same distance from every side."""
        out = []
        for i, point in enumerate(outline):
            a, b, c = (Vector((*outline[(i + k) % 5], 0)) for k in (-1, 0, 1))
            n1, n2 = ((q - r).normalized().cross(Vector((0, 0, 1))) for q, r in ((b, a), (c, b)))
            if n1.dot(b - Vector((centre.x, centre.z, 0))) < 0:
                n1, n2 = -n1, -n2
            move = (n1 + n2) * grow / (1 + n1.dot(n2))
            out.append((b.x + move.x, y, b.y + move.y))
        return out
    part = bmesh.new()
    rings = [[part.verts.new(v) for v in ring(*r)]
             for r in ((-0.0015, 0.0), (0.0, -0.0008), (0.008, -0.016), (0.009, -0.04))]
    top = part.faces.new(rings[0])
    top.normal_update()
    if top.normal.y < 0:
        top.normal_flip()
    for r, s in zip(rings, rings[1:]):
        for i in range(5):
            j = (i + 1) % 5
            part.faces.new([r[i], r[j], s[j], s[i]])
    bmesh.ops.recalc_face_normals(part, faces=part.faces)
    part.normal_update()
    if max(part.faces, key=lambda g: g.calc_area()).normal.y < 0:
        bmesh.ops.reverse_faces(part, faces=part.faces)
    p.add(part, rubber, uv=lambda at, n: ((at.x + 0.25 - 0.4 * at.y * n.x) / 0.5,
                                         (-at.z + 0.035 + 0.4 * at.y * n.z) / 0.5))
    return [p], dict(jpeg=90)


def pitching_rubber():
    p = Piece('Pitching_Rubber')
    rubber = ready('rubber', **surfaces.pitching_rubber())
    wide, deep, high = 0.6096, 0.1524, 0.05

    def unfold(at, n):
        """Sides lie folded out round the top."""
        x = at.x + math.copysign(-at.y, at.x) * (abs(n.x) > 0.7)
        z = at.z + math.copysign(-at.y, at.z) * (abs(n.z) > 0.7)
        return (x + 0.36) / 0.72, (-z + 0.13) / 0.26
    part = bmesh.new()
    bmesh.ops.create_cube(part, size=1)
    for v in part.verts:
        v.co = Vector((v.co.x * wide, (v.co.y - 0.5) * high, v.co.z * deep))
    part.normal_update()
    bmesh.ops.delete(part, geom=[g for g in part.faces if g.normal.y < -0.9], context='FACES')
    bmesh.ops.bevel(part, geom=[e for e in part.edges if len(e.link_faces) == 2], offset=0.005, segments=2, profile=0.5,
                    affect='EDGES')
    p.add(part, rubber, uv=unfold)
    return [p], dict(jpeg=90)
