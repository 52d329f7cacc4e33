"""Model kit of the park's pieces, for Blender without a window.

Shapes are written in the game's own frame: metres, y up, front towards +z. A `Piece` gathers them; shapes whose
material is worked out by nodes (`finishes.py`) get a common picture, baked once; shapes with a ready material
(tiled pictures) bring their own texture coordinates.
"""
import math
import os
import random

import bmesh
import bpy
from mathutils import Euler, Matrix, Vector

TO_BLENDER = Matrix.Rotation(math.pi / 2, 4, 'X')        # y up, front +z  ->  z up, front -y


def start():
    bpy.ops.wm.read_factory_settings(use_empty=True)
    scene = bpy.context.scene
    scene.render.engine = 'CYCLES'
    scene.cycles.device = 'CPU'
    scene.cycles.use_denoising = False          # not in every build; baking would come out black
    scene.render.threads_mode = 'FIXED'
    scene.render.threads = int(os.environ.get('ART_THREADS', '2'))
    return scene


def turned(x=0.0, y=0.0, z=0.0):
    """Rotation matrix from degrees about the game's axes."""
    return Euler([math.radians(a) for a in (x, y, z)]).to_matrix()


class Piece:
    def __init__(self, name, seed=1):
        self.name = name
        self.random = random.Random(seed)
        self.shapes = {True: bmesh.new(), False: bmesh.new()}      # baked, ready
        for mesh in self.shapes.values():
            for layer in ('UVMap', 'grain', 'tone'):
                mesh.loops.layers.uv.new(layer)
        self.materials = {True: [], False: []}
        self.frame = Matrix()                          # every part added is moved by this

    # --- gathering ---------------------------------------------------------------------------------------------

    def add(self, part, material, place=None, grain='x', uv=None, smooth=True):
        """Takes a bmesh. `place`: matrix of the part; `grain`: axis along which wood and brushing run;
        `uv`(point, normal): texture coordinates of a ready material, in the part's own frame."""
        baked = uv is None and not material.get('ready')
        whole, slots = self.shapes[baked], self.materials[baked]
        if material not in slots:
            slots.append(material)
        slot = slots.index(material)
        layers = [whole.loops.layers.uv[n] for n in ('UVMap', 'grain', 'tone')]
        part.normal_update()
        shift = Vector((self.random.uniform(0, 50), self.random.uniform(0, 50)))
        tone = self.random.random()
        long = 'xyz'.index(grain)
        matrix = self.frame @ (place if place is not None else Matrix()).to_4x4()
        new = {v: whole.verts.new(matrix @ v.co) for v in part.verts}
        old_uv = part.loops.layers.uv.active
        for face in part.faces:
            try:
                copy = whole.faces.new([new[v] for v in face.verts])
            except ValueError:
                continue
            copy.material_index = slot
            copy.smooth = smooth
            n = face.normal
            flat = max(range(3), key=lambda i: abs(n[i]))
            axes = [i for i in range(3) if i != flat]
            if long in axes:
                axes = [long] + [i for i in axes if i != long]
            for loop, source in zip(copy.loops, face.loops):
                at = source.vert.co
                if uv:
                    loop[layers[0]].uv = uv(at, n)
                elif old_uv:
                    loop[layers[0]].uv = source[old_uv].uv
                loop[layers[1]].uv = Vector((at[axes[0]], at[axes[1]] + 0.37 * flat)) + shift
                loop[layers[2]].uv = (tone, 0)
        part.free()

    def box(self, centre, size, material, bevel=0.004, turn=None, segments=1, **more):
        part = bmesh.new()
        bmesh.ops.create_cube(part, size=1.0)
        bmesh.ops.scale(part, vec=size, verts=part.verts)
        if bevel:
            bmesh.ops.bevel(part, geom=part.edges[:], offset=min(bevel, 0.45 * min(size)), segments=segments,
                            profile=0.5, affect='EDGES')
        if 'grain' not in more:
            more['grain'] = 'xyz'[max(range(3), key=lambda i: size[i])]
        self.add(part, material, Matrix.Translation(centre) @ (turn or Matrix.Identity(3)).to_4x4(), **more)

    def tube(self, path, radius, material, sides=8, closed=False, caps=True, **more):
        """A round bar along points; `radius` may be one number or one a point."""
        points = [Vector(p) for p in path]
        count = len(points)
        radii = [radius] * count if isinstance(radius, (int, float)) else radius
        part = bmesh.new()
        layer = part.loops.layers.uv.new()
        rings, up = [], None
        for i, p in enumerate(points):
            before = points[i - 1] if i or closed else None
            after = points[(i + 1) % count] if i + 1 < count or closed else None
            a = (p - before).normalized() if before is not None else None
            b = (after - p).normalized() if after is not None else None
            along = ((a or b) + (b or a)).normalized()
            bend = 1.0 / max(0.5, along.dot(a or b))
            if up is None:
                up = Vector((0, 1, 0)) if abs(along.y) < 0.9 else Vector((0, 0, 1))
            side = along.cross(up).normalized()
            up = side.cross(along).normalized()
            turn_axis = a.cross(b) if a and b else Vector()
            ring = []
            for k in range(sides):
                t = 2 * math.pi * (k + 0.5) / sides
                off = (side * math.cos(t) + up * math.sin(t)) * radii[i]
                if turn_axis.length > 1e-3:            # keeps the bar's width in a mitred bend
                    out = turn_axis.normalized().cross(along)
                    off += out * off.dot(out) * (bend - 1)
                ring.append(part.verts.new(p + off))
            rings.append(ring)
        for i in range(count if closed else count - 1):
            r, s = rings[i], rings[(i + 1) % count]
            for k in range(sides):
                part.faces.new([r[k], r[(k + 1) % sides], s[(k + 1) % sides], s[k]])
        if caps and not closed:
            part.faces.new(rings[0][::-1])
            part.faces.new(rings[-1])
        part.loops.layers.uv.remove(layer)
        bmesh.ops.recalc_face_normals(part, faces=part.faces)
        self.add(part, material, **more)

    def lathe(self, profile, base, material, sides=16, turn=None, scale=(1, 1, 1), **more):
        """Turns (radius, height) points about the y axis through `base`."""
        part = bmesh.new()
        rings = []
        for radius, height in profile:
            if radius < 1e-5:
                rings.append([part.verts.new((0, height, 0))])
            else:
                rings.append([part.verts.new((radius * math.cos(2 * math.pi * k / sides) * scale[0], height * scale[1],
                                              radius * math.sin(2 * math.pi * k / sides) * scale[2]))
                              for k in range(sides)])
        for r, s in zip(rings, rings[1:]):
            for k in range(sides):
                j = (k + 1) % sides
                corners = [r[k % len(r)], s[k % len(s)], s[j % len(s)], r[j % len(r)]]
                corners = [c for i, c in enumerate(corners) if c not in corners[:i]]
                if len(corners) > 2:
                    part.faces.new(corners)
        more.setdefault('grain', 'y')
        self.add(part, material, Matrix.Translation(base) @ (turn or Matrix.Identity(3)).to_4x4(), **more)

    def sheet(self, surface, across, down, material, thickness=0.0, closed=False, flip=False, **more):
        """A grid over surface(u, v), u and v from 0 to 1; with a thickness it gets a back and an edge. Its front is
        where u runs to the right and v upwards; `flip` turns it round."""
        part = bmesh.new()
        last = across if closed else across + 1
        rows = [[part.verts.new(surface(i / across, j / down)) for i in range(last)] for j in range(down + 1)]
        for j in range(down):
            for i in range(across):
                k = (i + 1) % last
                face = [rows[j][i], rows[j][k], rows[j + 1][k], rows[j + 1][i]]
                part.faces.new(face[::-1] if flip else face)
        bmesh.ops.remove_doubles(part, verts=part.verts, dist=1e-5)
        part.normal_update()
        if thickness:
            bmesh.ops.solidify(part, geom=part.faces[:], thickness=thickness)
        self.add(part, material, **more)

    def plate(self, outline, depth, material, place=None, bevel=0.0, **more):
        """An outline of (x, y) points, thick from z -depth to 0."""
        part = bmesh.new()
        face = part.faces.new([part.verts.new((x, y, 0)) for x, y in outline])
        face.normal_update()
        if face.normal.z < 0:
            face.normal_flip()
        made = bmesh.ops.extrude_face_region(part, geom=[face])
        moved = [v for v in made['geom'] if isinstance(v, bmesh.types.BMVert)]
        bmesh.ops.translate(part, vec=(0, 0, -depth), verts=moved)
        bmesh.ops.recalc_face_normals(part, faces=part.faces)
        if bevel:
            edges = [e for e in part.edges if abs(e.verts[0].co.z - e.verts[1].co.z) < 1e-6]
            bmesh.ops.bevel(part, geom=edges, offset=bevel, segments=1, profile=0.5, affect='EDGES')
        self.add(part, material, place, **more)

    # --- finishing ---------------------------------------------------------------------------------------------

    def object_of(self, baked):
        mesh = bpy.data.meshes.new(self.name)
        shape = self.shapes[baked]
        bmesh.ops.transform(shape, matrix=TO_BLENDER, verts=shape.verts)
        shape.to_mesh(mesh)
        shape.free()
        for material in self.materials[baked]:
            mesh.materials.append(material['make']())
        thing = bpy.data.objects.new(self.name, mesh)
        bpy.context.scene.collection.objects.link(thing)
        mesh.use_auto_smooth = True
        mesh.auto_smooth_angle = math.radians(50)
        corners = bmesh.new()                          # tangents need triangles
        corners.from_mesh(mesh)
        bmesh.ops.triangulate(corners, faces=[f for f in corners.faces if len(f.verts) > 4])
        corners.to_mesh(mesh)
        corners.free()
        only(thing)
        weigh = thing.modifiers.new('normals', 'WEIGHTED_NORMAL')
        weigh.keep_sharp = True
        bpy.ops.object.modifier_apply(modifier=weigh.name)
        return thing

    def finish(self, size=1024, normal_size=None, samples=5):
        """Bakes what is to be baked and returns one object with one texture map."""
        things = []
        if self.shapes[True].faces:
            thing = self.object_of(True)
            unwrap(thing, size)
            bake(thing, size, normal_size or size, samples)
            things.append(thing)
        if self.shapes[False].faces:
            things.append(self.object_of(False))
        for thing in things:
            for extra in ('grain', 'tone'):
                thing.data.uv_layers.remove(thing.data.uv_layers[extra])
        if len(things) > 1:
            only(*things)
            bpy.ops.object.join()
        things[0].name = things[0].data.name = self.name
        return things[0]


def only(*things):
    bpy.ops.object.select_all(action='DESELECT')
    for thing in things:
        thing.select_set(True)
    bpy.context.view_layer.objects.active = things[0]


def unwrap(thing, size):
    only(thing)
    thing.data.uv_layers.active = thing.data.uv_layers['UVMap']
    thing.data.uv_layers['UVMap'].active_render = True
    bpy.ops.object.mode_set(mode='EDIT')
    bpy.ops.mesh.select_all(action='SELECT')
    bpy.ops.uv.smart_project(angle_limit=math.radians(60), island_margin=2.5 / size, area_weight=0.0,
                             correct_aspect=False, scale_to_bounds=False)
    bpy.ops.object.mode_set(mode='OBJECT')


def bake(thing, size, normal_size, samples):
    scene = bpy.context.scene
    scene.render.bake.margin = 6
    scene.render.bake.use_selected_to_active = False
    pictures = {}
    for kind, side in (('colour', size), ('surface', max(512, size // 2)), ('normal', normal_size)):
        picture = bpy.data.images.new(thing.name + '_' + kind, side, side, alpha=False, float_buffer=False)
        picture.colorspace_settings.name = 'sRGB' if kind == 'colour' else 'Non-Color'
        pictures[kind] = picture
        for material in thing.data.materials:
            tree = material.node_tree
            node = tree.nodes.get('target') or tree.nodes.new('ShaderNodeTexImage')
            node.name = 'target'
            node.image = picture
            tree.nodes.active = node
            output = tree.nodes['output']
            source = {'colour': 'show_colour', 'surface': 'show_surface', 'normal': 'shader'}[kind]
            tree.links.new(tree.nodes[source].outputs[0], output.inputs['Surface'])
        only(thing)
        scene.cycles.samples = 2 if kind == 'normal' else samples
        bpy.ops.object.bake(type='NORMAL' if kind == 'normal' else 'EMIT')
    material = picture_material(thing.name, pictures['colour'], pictures['surface'], pictures['normal'])
    thing.data.materials.clear()
    thing.data.materials.append(material)
    for polygon in thing.data.polygons:
        polygon.material_index = 0


# --- ready materials -------------------------------------------------------------------------------------------

def load_picture(path, colour=True):
    picture = bpy.data.images.load(path, check_existing=True)
    picture.colorspace_settings.name = 'sRGB' if colour else 'Non-Color'
    return picture


def picture_material(name, colour=None, surface=None, normal=None, tint=(1, 1, 1), roughness=0.9, metal=0.0,
                     blend=False, two_sided=False, glow=0.0, strength=1.0):
    """A plain metallic-roughness material. surface: green = roughness, blue = metal."""
    material = bpy.data.materials.new(name)
    material.use_nodes = True
    material.use_backface_culling = not two_sided
    tree = material.node_tree
    shader = tree.nodes['Principled BSDF']
    shader.inputs['Base Color'].default_value = (*tint, 1)
    shader.inputs['Roughness'].default_value = roughness
    shader.inputs['Metallic'].default_value = metal

    def texture(picture):
        node = tree.nodes.new('ShaderNodeTexImage')
        node.image = picture
        return node

    if colour:
        node = texture(colour)
        tree.links.new(node.outputs['Color'], shader.inputs['Base Color'])
        if blend:
            tree.links.new(node.outputs['Alpha'], shader.inputs['Alpha'])
            material.blend_method = 'BLEND'
    if surface:
        parts = tree.nodes.new('ShaderNodeSeparateColor')
        tree.links.new(texture(surface).outputs['Color'], parts.inputs[0])
        tree.links.new(parts.outputs['Green'], shader.inputs['Roughness'])
        tree.links.new(parts.outputs['Blue'], shader.inputs['Metallic'])
    if normal:
        relief = tree.nodes.new('ShaderNodeNormalMap')
        relief.inputs['Strength'].default_value = strength
        tree.links.new(texture(normal).outputs['Color'], relief.inputs['Color'])
        tree.links.new(relief.outputs['Normal'], shader.inputs['Normal'])
    if glow:
        shader.inputs['Emission'].default_value = (*tint, 1)
        shader.inputs['Emission Strength'].default_value = glow
    return material


def ready(name, **settings):
    """A ready material for `Piece.add`; made once."""
    made = []

    def make():
        if not made:
            made.append(picture_material(name, **settings))
        return made[0]
    return {'name': name, 'make': make, 'ready': True}


def export(things, path, jpeg=85):
    """Writes one .glb; pictures without transparency go in as JPEG."""
    only(*things)
    clear = any(m.blend_method == 'BLEND' for t in things for m in t.data.materials if m)
    bpy.context.scene.render.image_settings.quality = jpeg
    has_relief = any(n.type == 'NORMAL_MAP' for t in things for m in t.data.materials for n in m.node_tree.nodes)
    bpy.ops.export_scene.gltf(filepath=path, export_format='GLB', use_selection=True, export_yup=True,
                              export_apply=True, export_tangents=has_relief, export_colors=False,
                              export_image_format='AUTO' if clear else 'JPEG',
                              export_animations=False, export_skins=False, export_morph=False, export_lights=False,
                              export_cameras=False, export_extras=False)
    triangles = sum(len(p.vertices) - 2 for t in things for p in t.data.polygons)
    print('wrote %s: %d triangles, %d kB' % (os.path.basename(path), triangles, os.path.getsize(path) // 1000))
