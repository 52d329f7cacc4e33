"""Surfaces of used things, worked out by nodes and baked: wood, chipped paint, plastic, steel, rubber.

Every finish gives a colour, a roughness, a metal share and a height. Coordinates come from the piece: `grain` runs in
metres along the part, `tone` is one random number a part.
"""
import bpy


def linear(text):
    def one(part):
        value = int(part, 16) / 255
        return value / 12.92 if value <= 0.04045 else ((value + 0.055) / 1.055) ** 2.4
    return tuple(one(text[i:i + 2]) for i in (1, 3, 5))


class Nodes:
    """Short words for node graphs. Values may be numbers, colours or sockets."""

    def __init__(self, tree):
        self.tree = tree

    def node(self, kind, values=(), out=0, **settings):
        node = self.tree.nodes.new('ShaderNode' + kind)
        for key, value in settings.items():
            setattr(node, key, value)
        for key, value in dict(values).items():
            self.put(node.inputs[key], value)
        return node.outputs[out]

    def put(self, socket, value):
        if isinstance(value, bpy.types.NodeSocket):
            self.tree.links.new(value, socket)
        elif isinstance(value, tuple) and socket.type == 'RGBA':
            socket.default_value = (*value, 1)[:4]
        else:
            socket.default_value = value

    def math(self, operation, a, b=0.0, c=0.0, clamp=False):
        return self.node('Math', {0: a, 1: b, 2: c}, operation=operation, use_clamp=clamp)

    def add(self, a, b):
        return self.math('ADD', a, b)

    def times(self, a, b):
        return self.math('MULTIPLY', a, b)

    def less(self, a, b):
        return self.math('SUBTRACT', a, b)

    def step(self, value, low, high):
        """0 below `low`, 1 above `high`, soft between; works backwards too."""
        if low > high:
            return self.less(1.0, self.step(value, high, low))
        return self.node('MapRange', {'Value': value, 'From Min': low, 'From Max': high},
                         interpolation_type='SMOOTHSTEP')

    def mix(self, share, a, b, how='MIX'):
        return self.node('MixRGB', {'Fac': share, 'Color1': a, 'Color2': b}, blend_type=how)

    def grey(self, value):
        return self.node('CombineRGB', {0: value, 1: value, 2: value})

    def noise(self, where, scale=1.0, detail=3.0, rough=0.5, twist=0.0):
        return self.node('TexNoise', {'Vector': where, 'Scale': scale, 'Detail': detail, 'Roughness': rough,
                                      'Distortion': twist})

    def stretch(self, where, x=1.0, y=1.0, z=1.0):
        return self.node('VectorMath', {0: where, 1: (x, y, z)}, operation='MULTIPLY')

    @property
    def place(self):
        return self.node('TexCoord', out=3)

    @property
    def grain(self):
        return self.node('UVMap', uv_map='grain')

    @property
    def tone(self):
        return self.node('SeparateXYZ', {0: self.node('UVMap', uv_map='tone')}, out=0)

    def edges(self, radius=0.006):
        """1 on outer edges, 0 on faces."""
        round_normal = self.node('Bevel', {'Radius': radius}, samples=4)
        true_normal = self.node('NewGeometry', out=3)
        return self.step(self.node('VectorMath', {0: round_normal, 1: true_normal}, operation='DOT_PRODUCT', out=1),
                         0.985, 0.80)

    def corners(self, distance=0.12):
        """1 deep in corners, 0 in the open."""
        return self.less(1.0, self.node('AmbientOcclusion', {'Distance': distance}, samples=6, out=1))


def finish(name, work):
    """work(Nodes) gives (colour, roughness, metal, height in metres)."""
    made = []

    def make():
        if made:
            return made[0]
        material = bpy.data.materials.new(name)
        material.use_nodes = True
        tree = material.node_tree
        tree.nodes.clear()
        n = Nodes(tree)
        colour, roughness, metal, height = work(n)
        relief = n.node('Bump', {'Strength': 1.0, 'Distance': 1.0, 'Height': height})
        n.node('BsdfPrincipled', {'Base Color': colour, 'Roughness': roughness, 'Metallic': metal,
                                  'Normal': relief}).node.name = 'shader'
        n.node('Emission', {'Color': colour}).node.name = 'show_colour'
        n.node('Emission', {'Color': n.node('CombineRGB', {0: 1.0, 1: roughness, 2: metal})}).node.name = 'show_surface'
        output = tree.nodes.new('ShaderNodeOutputMaterial')
        output.name = 'output'
        made.append(material)
        return material
    return {'name': name, 'make': make}


DUST = linear('#9a7450')            # dry infield clay gets everywhere


def dirty(n, colour, amount, low=0.0):
    """Soft dirt in corners and a breath of clay dust low down."""
    blot = n.noise(n.place, 9.0, 4.0, 0.6)
    corner = n.times(n.step(n.corners(), 0.25, 0.95), n.step(blot, 0.2, 0.75))
    colour = n.mix(n.times(corner, amount), colour, n.mix(0.55, (0.035, 0.028, 0.022), DUST))
    if low:
        height = n.node('SeparateXYZ', {0: n.place}, out=2)
        dust = n.times(n.step(height, low, 0.0), n.step(n.noise(n.place, 5.0, 5.0, 0.65), 0.35, 0.75))
        colour = n.mix(n.times(dust, 0.38), colour, DUST)
    return colour


def wood(name, light, dark, gloss=0.5, wear=0.5, lift=0.00035, dirt=0.6, low=0.0):
    """Planks: fibres along the part, a wandering ring figure, pores, rubbed pale edges, dents."""
    light, dark = linear(light), linear(dark)

    def work(n):
        tone = n.tone
        bent = n.node('VectorMath', {0: n.stretch(n.grain, 1.0, 1.0), 1: n.node('CombineXYZ', {2: n.times(tone, 9.0)})},
                      operation='ADD')
        figure = n.noise(n.stretch(bent, 1.1, 17.0, 1.0), 1.0, 4.0, 0.55, 0.6)
        rings = n.math('PINGPONG', n.times(figure, 7.0), 0.5)
        fibre = n.noise(n.stretch(bent, 14.0, 560.0, 1.0), 1.0, 3.0, 0.6)
        pores = n.step(n.noise(n.stretch(bent, 34.0, 900.0, 1.0), 1.0, 1.0), 0.62, 0.74)
        share = n.add(n.times(rings, 1.05), n.times(n.less(fibre, 0.5), 0.95))
        colour = n.mix(n.step(share, -0.05, 0.85), light, dark)
        colour = n.mix(n.times(pores, 0.45), colour, tuple(c * 0.45 for c in dark))
        colour = n.mix(1.0, colour, n.grey(n.add(0.80, n.times(tone, 0.36))), 'MULTIPLY')
        spot = n.noise(n.place, 38.0, 5.0, 0.65)
        rub = n.step(n.add(n.edges(0.009), n.times(n.less(spot, 0.5), 1.5)), 0.62, 0.9)
        rub = n.times(rub, wear)
        bare = n.mix(0.5, tuple(min(1.0, c * 1.5 + 0.05) for c in light), (0.42, 0.34, 0.25))
        colour = n.mix(rub, colour, bare)
        nick = n.step(n.noise(n.stretch(bent, 16.0, 70.0, 1.0), 1.0, 2.0), 0.735, 0.78)
        colour = n.mix(n.times(nick, 0.5), colour, tuple(c * 0.35 for c in dark))
        # Where years of hands and trousers have taken the varnish the wood is grey and dull; drinks leave brown rings.
        years = n.step(n.add(n.noise(n.stretch(bent, 2.2, 9.0, 1.0), 1.0, 5.0, 0.65), n.times(n.less(spot, 0.5), 0.4)),
                       0.52, 0.70)
        years = n.times(years, wear)
        colour = n.mix(n.times(years, 0.55), colour, (0.30, 0.255, 0.20))
        stain = n.step(n.noise(n.stretch(n.place, 1.0, 1.0, 1.0), 7.0, 4.0, 0.6), 0.60, 0.72)
        colour = n.mix(n.times(stain, 0.5 * wear), colour, tuple(c * 0.42 for c in dark))
        colour = dirty(n, colour, dirt, low)
        rough = n.add(gloss, n.add(n.times(n.add(rub, years), 0.25), n.times(n.less(spot, 0.5), 0.35)))
        height = n.add(n.times(fibre, lift), n.times(n.add(pores, n.times(nick, 3.0)), -lift))
        return colour, rough, 0.0, height
    return finish(name, work)


def paint(name, colour, under='#6d6a64', metal_under=0.7, gloss=0.45, chips=0.5, dirt=0.6, low=0.0, orange=0.00006):
    """Paint over steel or wood: chipped at edges, scratched, a primer rim round each chip."""
    top, base = linear(colour), linear(under)

    def work(n):
        spot = n.noise(n.place, 55.0, 6.0, 0.7)
        patch = n.noise(n.place, 6.0, 3.0, 0.6)
        edge = n.edges(0.006)
        bare = n.add(n.add(n.times(edge, 0.55), n.times(spot, 1.0)), n.times(n.less(patch, 0.5), 0.8))
        bare = n.add(bare, -1.13 + 0.28 * chips)
        chip = n.step(bare, 0.0, 0.025)
        rim = n.step(bare, -0.05, 0.0)
        scratch = n.step(n.noise(n.stretch(n.grain, 5.0, 300.0, 1.0), 1.0, 2.0, 0.5, 0.4), 0.70, 0.74)
        scratch = n.times(scratch, n.step(patch, 0.5, 0.7))
        fade = n.noise(n.place, 2.3, 4.0, 0.55)
        shade = n.add(0.84, n.times(fade, 0.32))
        body = n.mix(1.0, top, n.grey(shade), 'MULTIPLY')
        body = n.mix(n.times(scratch, 0.30), body, tuple(c * 0.5 + 0.25 for c in top))
        body = n.mix(n.times(rim, 0.35), body, tuple(c * 0.6 + 0.12 for c in top))
        rust = n.mix(n.step(spot, 0.35, 0.8), base, linear('#5b3a26') if metal_under else tuple(c * 0.6 for c in base))
        body = n.mix(chip, body, rust)
        body = dirty(n, body, dirt, low)
        rough = n.add(n.add(gloss, n.times(chip, 0.25)), n.times(n.less(spot, 0.5), 0.22))
        height = n.add(n.times(chip, -0.00035), n.times(n.noise(n.place, 420.0, 1.0), orange))
        return body, rough, n.times(chip, 0.4 * metal_under), height
    return finish(name, work)


def plastic(name, colour, gloss=0.4, scuffs=0.5, dirt=0.5, low=0.0, pebble=0.00004):
    """Moulded plastic or lacquer: fine scratches, dull scuffs, a little dirt."""
    top = linear(colour)

    def work(n):
        spot = n.noise(n.place, 24.0, 5.0, 0.65)
        scratch = n.step(n.noise(n.stretch(n.place, 30.0, 260.0, 90.0), 1.0, 2.0, 0.5, 1.2), 0.68, 0.73)
        dull = n.times(n.add(n.step(n.add(spot, n.times(n.edges(0.008), 0.25)), 0.58, 0.78), n.times(scratch, 0.6)),
                       scuffs)
        body = n.mix(1.0, top, n.grey(n.add(0.9, n.times(n.noise(n.place, 3.0), 0.2))), 'MULTIPLY')
        body = n.mix(n.times(dull, 0.32), body, tuple(c * 0.55 + 0.20 for c in top))
        body = dirty(n, body, dirt, low)
        rough = n.add(gloss, n.times(dull, 0.3))
        return body, rough, 0.0, n.times(n.noise(n.place, 500.0, 1.0), pebble)
    return finish(name, work)


def steel(name, colour='#a3aaa7', rough=0.38, metal=0.85, dirt=0.6, low=0.0):
    """Bare steel or aluminium, brushed along the part."""
    top = linear(colour)

    def work(n):
        brush = n.noise(n.stretch(n.grain, 6.0, 700.0, 1.0), 1.0, 2.0)
        blot = n.noise(n.place, 12.0, 5.0, 0.65)
        body = n.mix(1.0, top, n.grey(n.add(0.78, n.times(n.add(brush, blot), 0.22))), 'MULTIPLY')
        body = dirty(n, body, dirt, low)
        gloss = n.add(rough - 0.12, n.times(n.add(brush, blot), 0.16))
        return body, gloss, metal, n.times(brush, 0.00004)
    return finish(name, work)


def rubber(name, colour='#1c1d1e', dirt=0.9, low=0.0):
    top = linear(colour)

    def work(n):
        blot = n.noise(n.place, 14.0, 5.0, 0.7)
        body = n.mix(n.times(n.step(blot, 0.45, 0.8), 0.35), top, DUST)
        body = dirty(n, body, dirt, low)
        return body, n.add(0.72, n.times(blot, 0.2)), 0.0, n.times(n.noise(n.place, 300.0, 2.0), 0.0002)
    return finish(name, work)


def baseballs(name, centres, radius):
    """Balls lying still at known places (game frame): white leather with the red seam."""
    def work(n):
        spot = n.noise(n.place, 60.0, 4.0, 0.6)
        colour = n.mix(n.step(spot, 0.45, 0.8), linear('#ddd8ca'), linear('#b79f80'))
        seam = 0.0
        for i, (x, y, z) in enumerate(centres):
            at = n.node('VectorMath', {0: n.place, 1: (x, -z, y)}, operation='SUBTRACT')
            at = n.node('VectorRotate', {'Vector': at, 'Rotation': (1.3 * i, 0.9 * i, 2.1 * i)},
                        rotation_type='EULER_XYZ')
            at = n.node('VectorMath', {0: at, 'Scale': 1.0 / radius}, operation='SCALE')
            x1, y1, z1 = (n.node('SeparateXYZ', {0: at}, out=k) for k in range(3))
            # The seam follows the saddle x^2 - y^2 = 1.1 z on the sphere.
            saddle = n.less(n.less(n.times(x1, x1), n.times(y1, y1)), n.times(z1, 1.1))
            near = n.step(n.node('VectorMath', {0: at}, operation='LENGTH', out=1), 1.15, 1.05)
            line = n.times(n.step(n.math('ABSOLUTE', saddle), 0.13, 0.07), near)
            seam = line if i == 0 else n.math('MAXIMUM', seam, line)
        return n.mix(seam, colour, linear('#a3241c')), 0.55, 0.0, n.times(seam, 0.0004)
    return finish(name, work)
