"""Hair of the three athletes: a close layer that grows out of the skin, and locks that lie on it.

Its edge is broken by the game's shader, strand by strand: the picture's height (v) says how far a point is from where
the hair ends, in steps of STEP. What lies deeper than SOFT steps is solid and goes into a surface of its own.
"""
import numpy as np
import bpy
from mathutils import Vector, kdtree
from mathutils.bvhtree import BVHTree

from bake import material
from sculpt import smooth

STEP, SOFT = .0055, 1.7                       # m; steps
ROUND = .50                                   # m of hair side by side in the whole width (u) of the picture
WHORL = np.array((.008, 1.838, -.040))
COLUMNS, ROWS = 72, (.04, .09, .15, .22, .31, .42, .55, .70, .86)
OUTSIDE = (.0075, .0038, 0.)                  # m over the skin beyond the common player's hairline


class Style:
    """Lengths in metres. The close layer stands off by `sides` and `top`. `locks` of them, so long, so wide and so far
    up, lie where `where` says (0..1), go their `flow` but for `own_way` (radians), and end `fringe` over the forehead."""

    def __init__(self, sides, top, locks, length, width, rise, own_way, fringe, flow, where):
        self.sides, self.top, self.locks, self.length, self.width, self.rise = sides, top, locks, length, width, rise
        self.own_way, self.fringe, self.flow, self.where = own_way, fringe, flow, where


def unit(v):
    return v / np.maximum(np.linalg.norm(v, axis=-1, keepdims=True), 1e-9)


def from_whorl(p):
    """Down and away from the crown, as hair falls by itself."""
    away = (p - WHORL) * (1, 0, 1)
    return unit(away) + np.array((0, -1., 0))


def forwards(p):
    """Brushed to the forehead and a little aside; the sides fall."""
    over = smooth(1.750, 1.785, p[1]) * smooth(-.075, -.02, p[2])
    return (1 - over) * from_whorl(p) + over * np.array((-.30 - 3 * p[0], -.45, 1.15))


def cropped(p):
    """Cropped: what stands over the forehead points forwards."""
    over = smooth(1.775, 1.805, p[1])
    return (1 - over) * from_whorl(p) + over * np.array((-5 * p[0], .2, 1.))


def parted(p):
    """Combed over from a parting on the left, and back from the forehead."""
    aside = np.tanh((p[0] - .036) / .006)
    over = smooth(1.765, 1.800, p[1])
    return (1 - over) * (from_whorl(p) + (0, 0, -.6)) + over * np.array((aside, .7 * smooth(.03, .06, p[2]) - .2, -.55))


STYLES = {
    'five_tool': Style(.0035, .0125, 260, .048, .0110, .0040, .22, .034, forwards,
                       lambda p: .3 + .7 * smooth(1.75, 1.80, p[1]) + 2.2 * smooth(.01, .05, p[2])),
    'power_slugger': Style(.0018, .0060, 300, .0200, .0085, .0028, .35, .007, cropped,
                           lambda p: .1 + .9 * smooth(1.755, 1.785, p[1])),
    'veteran_catcher': Style(.0040, .0095, 215, .050, .0110, .0034, .16, .009, parted,
                             lambda p: .6 + smooth(.02, .06, p[2])),
}


def by_the_ear(p):
    return smooth(-.038, -.028, p[..., 2]) * smooth(.016, .006, p[..., 2])


class Scalp:
    """The common player's close cap of hair as a smooth surface: `around` from the forehead over his left, `up` from
    the hairline to the crown, both 0..1."""
    HEIGHTS = np.array((0, .05, .12, .21, .32, .47, .72, .97))

    def __init__(self, cap, body):
        uv = cap.data.uv_layers[0].data
        rows, columns = len(self.HEIGHTS), 54
        self.grid = np.zeros((rows, columns, 3))
        for loop in cap.data.loops:
            x, y, z = cap.data.vertices[loop.vertex_index].co
            u, v = uv[loop.index].uv
            self.grid[round(v * (rows - 1)), round(u * columns) % columns] = x, z, -y
        for _ in range(2):                    # its locks are the common player's own
            inner = self.grid[1:-1]
            inner += .25 * (np.roll(inner, 1, 1) + np.roll(inner, -1, 1) - 2 * inner)
        self.skin = BVHTree.FromPolygons([v.co for v in body.data.vertices], [p.vertices for p in body.data.polygons])
        self.edge = kdtree.KDTree(columns * 8)
        for i, a in enumerate(np.arange(columns * 8) / (columns * 8)):
            self.edge.insert(self.at(a, 0), i)
        self.edge.balance()

    def at(self, around, up):
        """Between the points of the grid, as a curve through them."""
        def between(values, at):
            i = int(np.floor(at))
            t = at - i
            a, b, c, d = (values(k) for k in range(i - 1, i + 3))
            return b + .5 * t * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a)))
        rows, columns = self.grid.shape[:2]
        row = np.interp(up, self.HEIGHTS, np.arange(rows))
        line = lambda r: between(lambda k: self.grid[min(max(r, 0), rows - 1), k % columns], around * columns)
        return between(line, min(row, rows - 1.0001))

    def from_edge(self, p):
        """m to the hairline."""
        return self.edge.find(p)[2]

    def on_skin(self, p, above):
        at, normal, *_ = self.skin.find_nearest(Vector((p[0], -p[2], p[1])))
        at += normal * above
        return np.array((at.x, at.z, -at.y))


def even_columns(scalp):
    """Columns that stand evenly along the hairline."""
    fine = np.linspace(0, 1, 2000)
    way = np.array([scalp.at(a, .1) for a in fine])
    length = np.r_[0, np.cumsum(np.linalg.norm(np.diff(way, axis=0), axis=1))]
    return np.interp(np.arange(COLUMNS) / COLUMNS * length[-1], length, fine)


def normals_of(grid):
    along = np.roll(grid, -1, 1) - np.roll(grid, 1, 1)
    n = unit(np.cross(along, np.gradient(grid, axis=0)))
    return n * np.sign((n * (grid - (0, 1.74, -.008))).sum(-1).mean())


def layer(scalp, style):
    """The close layer: points by row and column, their normals, and steps from its end."""
    columns = even_columns(scalp)
    line = np.array([scalp.at(a, 0) for a in columns])
    inner = np.array([[scalp.at(a, s) for a in columns] for s in ROWS])
    # no straight line anywhere; over the forehead it is fuller in the middle, down the nape it comes to a blunt point
    wander = .0011 * (np.sin(columns * 119) + np.sin(columns * 195 + 1))
    wander += smooth(.055, .070, line[:, 2]) * np.maximum(.0085 - 5.5 * line[:, 0] ** 2, -.002)
    nape = smooth(-.035, -.05, line[:, 2])
    wander += nape * (.0045 - .0095 * smooth(.015, .045, np.abs(line[:, 0])))
    down = unit(line - inner[1])
    rows = []
    for i, far in enumerate(OUTSIDE):
        ends = line + down * (wander + far * (1 - .8 * by_the_ear(line)))[:, None]
        rows.append(np.array([scalp.on_skin(p, .0003 + .0004 * i) for p in ends]))
    grid = np.concatenate((rows, inner))
    normals = normals_of(grid)
    inside = np.array([[scalp.from_edge(p) for p in row] for row in inner])
    close = -.0022 + .0040 * smooth(-.002, .018, inside) + .0028 * smooth(.014, .050, inside)   # as the common cap grows
    y, z = inner[..., 1], inner[..., 2]
    ahead = smooth(.020, .060, z)
    off = style.sides + (style.top - style.sides) * smooth(1.745, 1.805, y) * (1 - .5 * smooth(-.02, -.09, z))
    off *= smooth(-.004, .024 - .008 * ahead, inside)
    grid[len(OUTSIDE):] += normals[len(OUTSIDE):] * (off - close + .0006)[..., None]
    steps = np.zeros(grid.shape[:2])
    for i, far in enumerate(OUTSIDE):
        steps[i] = (OUTSIDE[0] - far) / STEP
    steps[len(OUTSIDE):] = (OUTSIDE[0] + wander + inside) / STEP
    return grid, normals_of(grid), steps


class Made:
    """Points, their normals and pictures' places, and faces."""

    def __init__(self):
        self.points, self.normals, self.places, self.faces = [], [], [], []

    def add(self, points, normals, u, steps, closed=False):
        """A sheet by row and column; `u` has one column more where it is closed."""
        rows, columns = points.shape[:2]
        if closed:
            points, normals, steps = (np.concatenate((x, x[:, :1]), 1) for x in (points, normals, steps))
            columns += 1
        first = len(self.points)
        self.points += points.reshape(-1, 3).tolist()
        self.normals += normals.reshape(-1, 3).tolist()
        self.places += np.stack((u, np.minimum(steps / 7, 1)), -1).reshape(-1, 2).tolist()
        corner = first + np.arange(rows * columns).reshape(rows, columns)
        quads = np.stack((corner[:-1, :-1], corner[:-1, 1:], corner[1:, 1:], corner[1:, :-1]), -1).reshape(-1, 4)
        self.faces += quads.tolist()


def run(start, scalp, surface, style, rng):
    """The way of a lock over what lies below, and which way is out there; it ends where hair is cut."""
    length, turn = style.length * rng.uniform(.7, 1.2), rng.normal(0, style.own_way)
    step, p, path, normals = .004, start, [], []
    while len(path) * step < length + step:
        at, normal, face, _ = surface.find_nearest(Vector((p[0], -p[2], p[1])))
        p, n = np.array((at.x, at.z, -at.y)), np.array((normal.x, normal.z, -normal.y))
        over = .002 + (style.fringe - .002) * smooth(.045, .070, p[2]) - .004 * by_the_ear(p)
        if face >= scalp.covered and scalp.from_edge(p) > over * rng.uniform(.6, 1.1):
            break
        path.append(p)
        normals.append(n)
        way = style.flow(p)
        way = unit(way - n * (way @ n))
        p = p + (way * np.cos(turn) + np.cross(n, way) * np.sin(turn)) * step
    return np.array(path), np.array(normals), (len(path) - 1) * step


def lock(start, scalp, surface, style, rng):
    """A ribbon along its way; its sides sink in, its tip ends in strands. None where there is no room for one."""
    path, normals, length = run(start, scalp, surface, style, rng)
    if length < .5 * style.length:
        return None
    t = np.linspace(0, 1, 6 if length > .03 else 3)
    path, normals = (np.stack([np.interp(t, np.linspace(0, 1, len(x)), x[:, k]) for k in range(3)], 1) for x in (path, normals))
    for _ in range(2):                        # hair bends in one bow
        path[1:-1] += .25 * (path[2:] + path[:-2] - 2 * path[1:-1])
        normals[1:-1] += .5 * (normals[2:] + normals[:-2])
    normals, along = unit(normals), unit(np.gradient(path, axis=0))
    side = unit(np.cross(along, normals))
    far, t = t * length, t[:, None]
    wide = style.width * rng.uniform(.7, 1.2) * (.6 + .8 * t - 1.25 * t ** 3)
    middle = path + normals * (style.rise * rng.uniform(.5, 1.4) * smooth(0, .4, t) * (1 - .5 * t) + .0004)
    points = np.stack((path - side * wide / 2, middle, path + side * wide / 2), 1)
    points[:, ::2] -= normals[:, None] * .0015
    lean = np.stack((normals - .75 * side, normals, normals + .75 * side), 1)
    steps = np.minimum(length - far, far + .004) / STEP
    u = rng.uniform(0, .9) + wide / ROUND * np.array((0, .5, 1))
    return points, unit(lean), u, np.repeat(steps[:, None], 3, 1)


def starts(faces, points, where, rng):
    """Places all over a surface that keep apart, without end."""
    a, b, c = (points[faces[:, i]] for i in range(3))
    area = np.linalg.norm(np.cross(b - a, c - a), axis=1) * [where(p) for p in (a + b + c) / 3]

    def any_place(n):
        f = rng.choice(len(faces), n, p=area / area.sum())
        s, t = np.sqrt(rng.random(n))[:, None], rng.random(n)[:, None]
        return a[f] * (1 - s) + b[f] * s * (1 - t) + c[f] * s * t
    chosen = any_place(1)
    while True:
        yield chosen[-1]
        tried = any_place(12)
        gap = np.linalg.norm(tried[:, None] - chosen[None], axis=-1).min(1)
        chosen = np.vstack((chosen, tried[gap.argmax()]))


def hairdo(kind, name, cap, body):
    """The athlete's hair as an object on the head."""
    style, rng = STYLES[kind], np.random.default_rng(len(kind))
    scalp, made = Scalp(cap, body), Made()
    grid, normals, steps = layer(scalp, style)
    crown = grid[-1].mean(0) + (0, .0012, 0)
    grid = np.concatenate((grid, np.tile(crown, (1, COLUMNS, 1))))
    normals = np.concatenate((normals, np.tile((0, 1., 0), (1, COLUMNS, 1))))
    steps = np.concatenate((steps, steps[-1:]))
    made.add(grid, normals, np.tile(np.linspace(0, 1, COLUMNS + 1), (len(grid), 1)), steps, True)
    below = np.array(made.points)
    quads = np.array(made.faces)
    deep = quads[np.array(made.places)[quads, 1].min(1) * 7 > 1.2]
    skin = [(v.co.x, v.co.z, -v.co.y) for v in body.data.vertices]
    faces = [f.tolist() for f in quads] + [[i + len(below) for i in p.vertices] for p in body.data.polygons]
    surface = BVHTree.FromPolygons([(x, -z, y) for x, y, z in [*below.tolist(), *skin]], faces)
    scalp.covered = len(quads)
    laid = 0
    for start in starts(np.vstack((deep[:, :3], deep[:, [0, 2, 3]])), below, style.where, rng):
        if sheet := lock(start, scalp, surface, style, rng):
            made.add(*sheet)
            laid += 1
        if laid == style.locks:
            break

    me = bpy.data.meshes.new(name)
    me.from_pydata([(x, -z, y) for x, y, z in made.points], [], made.faces)
    places = np.array(made.places)
    me.uv_layers.new(name='UVMap')
    corners = np.zeros(len(me.loops), int)
    me.loops.foreach_get('vertex_index', corners)
    me.uv_layers[0].data.foreach_set('uv', places[corners].ravel())
    for surface_name in ('Hair_full', 'Hair_ends'):
        me.materials.append(material(surface_name, {}, (.014, .011, .009), .74))
    ends = [int(min(places[i, 1] for i in f) * 7 < SOFT) for f in made.faces]
    me.polygons.foreach_set('material_index', ends)
    me.polygons.foreach_set('use_smooth', np.ones(len(me.polygons), bool))
    me.use_auto_smooth = True
    me.normals_split_custom_set_from_vertices([(x, -z, y) for x, y, z in made.normals])
    ob = bpy.data.objects.new(name, me)
    bpy.context.collection.objects.link(ob)
    ob.vertex_groups.new(name='Head').add(range(len(me.vertices)), 1, 'REPLACE')
    return ob
