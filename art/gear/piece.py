"""From distance fields to a finished gear file: fine surface, game mesh, baked relief, export."""
import os
import sys
import numpy as np
import bmesh
import bpy

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), '..', 'gloves'))
import files
import sculpt
from bake import bake_image, bake_into, blur, export, material, mesh_object, relax, select
from rig import to_blender


class Box:
    """Grid over a box of space, as `sculpt.surface` wants it."""

    def __init__(self, low, high, cell):
        self.lo, self.h = np.array(low, float), cell
        self.n = [int((b - a) / cell) + 2 for a, b in zip(low, high)]

    def fill(self, field):
        ax = [self.lo[i] + self.h * np.arange(self.n[i]) for i in range(3)]
        out = np.empty(self.n, np.float32)
        for i in range(0, self.n[0], 24):
            out[i:i + 24] = field(*np.meshgrid(ax[0][i:i + 24], ax[1], ax[2], indexing='ij'))
        return out


class Piece:
    """Collects the surfaces of one mesh; the first added is the main colour."""

    def __init__(self):
        self.fine, self.game, self.looks = [], [], []

    def look(self, name, colour, rough=0.6, metal=0.0):
        self.looks.append((name, colour, rough, metal))
        return self

    def solid(self, field, low, high, cell=0.0025, tris=1500, calm=2):
        """A padded or moulded form, cut out of space."""
        v, q = sculpt.surface(Box(low, high, cell).fill(field), Box(low, high, cell))
        v = relax(v, q, calm)
        fine = mesh_object('fine', v, q)
        m = fine.modifiers.new('d', 'DECIMATE')
        m.ratio, m.use_collapse_triangulate = min(1.0, tris / (2.0 * len(q))), True
        me = bpy.data.meshes.new_from_object(fine.evaluated_get(bpy.context.evaluated_depsgraph_get()))
        bpy.data.objects.remove(fine)
        low_v = np.array([x.co for x in me.vertices])
        self.fine.append((v, [tuple(f) for f in q.tolist()]))
        self.game.append((low_v, [tuple(p.vertices) for p in me.polygons], len(self.looks) - 1))
        return self

    def parts(self, part):
        """Straps, bars and laces that `parts.Part` has swept."""
        v = np.array(part.verts)
        self.fine.append((v, part.faces))
        self.game.append((v, part.faces, len(self.looks) - 1))
        return self

    def save(self, targets, place=lambda p: p, size=1024, name=None, relief=True):
        """`place` carries the points from the workshop's frame into the file's. Several targets
        may differ in their colours: {file: colours by surface, or None}."""
        targets = targets if isinstance(targets, dict) else {targets: None}
        first = next(iter(targets))
        mirrored = np.linalg.det(place(np.eye(3)) - place(np.zeros((3, 3)))) < 0

        def joined(rows):
            verts, faces, n = [], [], 0
            for v, f, *_ in rows:
                verts.append(v)
                faces += [tuple(i + n for i in (t[::-1] if mirrored else t)) for t in f]
                n += len(v)
            return mesh_object(name or os.path.basename(first)[:-4], to_blender(place(np.vstack(verts))), faces)
        ob = joined(self.game)
        ob.data.polygons.foreach_set('material_index', np.concatenate([np.full(len(f), k) for _, f, k in self.game]))
        for title, *_ in self.looks:
            ob.data.materials.append(bpy.data.materials.new(title))
        bm = bmesh.new()
        bm.from_mesh(ob.data)
        bmesh.ops.triangulate(bm, faces=bm.faces)
        bm.to_mesh(ob.data)
        bm.free()
        ob.data.uv_layers.new(name='UVMap')
        select(ob)
        bpy.ops.object.mode_set(mode='EDIT')
        bpy.ops.mesh.select_all(action='SELECT')
        bpy.ops.uv.smart_project(angle_limit=1.15, island_margin=0.004, area_weight=0.0)
        bpy.ops.object.mode_set(mode='OBJECT')
        pics = self.bake(ob, joined(self.fine), size, first) if relief else {}
        for target, colours in targets.items():
            for k, (title, colour, rough, metal) in enumerate(self.looks):
                bpy.data.materials.remove(ob.data.materials[k])
                ob.data.materials[k] = material(title, pics, (colours or {}).get(title, colour), rough, metal)
            select(ob)
            path = files.asset(target)
            looks = {title: dict(roughnessFactor=rough, metallicFactor=metal) for title, _, rough, metal in self.looks}
            export(path, looks, export_tangents=bool(pics))
            print('%s: %d triangles, %d kB' % (target, len(ob.data.polygons), os.path.getsize(path) // 1000))

    def bake(self, ob, fine, size, target):
        """Relief of the fine surface and the shade in its corners, as pictures of the game mesh."""
        sc = bpy.context.scene
        sc.render.engine, sc.cycles.use_denoising, sc.cycles.samples = 'CYCLES', False, 4
        sc.world = sc.world or bpy.data.worlds.new('w')
        select(fine, ob)
        n = (bake_into(ob, bake_image('n', size), type='NORMAL', use_selected_to_active=True, cage_extrusion=0.004,
                       max_ray_distance=0.010, margin=8) * 2 - 1)
        bpy.data.objects.remove(fine)
        n[(np.linalg.norm(n, axis=-1) < 0.5) | (n[..., 2] < 0.05)] = (0, 0, 1)
        sc.cycles.samples, sc.world.light_settings.distance = 32, 0.06
        select(ob)
        ao = blur(np.kron(bake_into(ob, bake_image('ao', size // 2), type='AO', margin=8)[..., 0], np.ones((2, 2))), 1)
        out = {}
        stem = target.replace('/', '_')[:-4]
        orm = np.stack([0.2 + 0.8 * np.clip(ao * 1.1, 0, 1), np.ones_like(ao), np.ones_like(ao)], -1)
        for k, a in (('normal', n * 0.5 + 0.5), ('orm', orm)):
            out[k] = files.scratch('%s_%s.jpg' % (stem, k))
            files.save(out[k], a if k == 'normal' else files.shrink(a, 2), 85)
        return out


def fresh():
    bpy.ops.wm.read_factory_settings(use_empty=True)
    return Piece()
