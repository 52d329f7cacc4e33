"""Meshes, baked pictures and finished files in Blender: what gloves and worn gear have in common."""
import os
import sys
import numpy as np
import bpy

sys.path.append(os.path.join(os.path.dirname(os.path.abspath(__file__)), '..', 'bodies'))
from glb import Glb


def mesh_object(name, verts, faces):
    me = bpy.data.meshes.new(name)
    me.from_pydata(np.asarray(verts).tolist(), [], faces if isinstance(faces, list) else faces.tolist())
    me.update()
    me.polygons.foreach_set('use_smooth', np.ones(len(me.polygons), bool))
    ob = bpy.data.objects.new(name, me)
    bpy.context.collection.objects.link(ob)
    return ob


def select(*obs):
    bpy.ops.object.select_all(action='DESELECT')
    for o in obs:
        o.select_set(True)
    bpy.context.view_layer.objects.active = obs[-1]


def relax(v, q, rounds, share=0.7):
    """Lets every point drift towards its neighbours."""
    p = v.copy()
    e = np.vstack([q[:, [0, 1]], q[:, [1, 2]], q[:, [2, 3]], q[:, [3, 0]]])
    n = np.bincount(e.ravel(), minlength=len(v))[:, None]
    for _ in range(rounds):
        a = np.stack([np.bincount(e[:, 0], p[e[:, 1], k], len(v)) + np.bincount(e[:, 1], p[e[:, 0], k], len(v))
                      for k in range(3)], 1)
        p = (1 - share) * p + share * a / n
    return p


def bake_image(name, size):
    im = bpy.data.images.new(name, size, size, alpha=False, float_buffer=True)
    im.colorspace_settings.name = 'Non-Color'
    return im


def bake_into(ob, im, **kw):
    mat = bpy.data.materials.new('bake')
    mat.use_nodes = True
    node = mat.node_tree.nodes.new('ShaderNodeTexImage')
    node.image = im
    mat.node_tree.nodes.active = node
    keep = list(ob.data.materials)
    ids = [p.material_index for p in ob.data.polygons]
    ob.data.materials.clear()
    ob.data.materials.append(mat)
    bpy.ops.object.bake(**kw)
    ob.data.materials.clear()
    for m in keep:
        ob.data.materials.append(m)
    if keep:
        ob.data.polygons.foreach_set('material_index', ids)
    px = np.zeros(im.size[0] * im.size[1] * 4, np.float32)
    im.pixels.foreach_get(px)
    return px.reshape(im.size[1], im.size[0], 4)[..., :3].astype(float)


def blur(a, r):
    k = np.exp(-np.linspace(-2, 2, 2 * r + 1) ** 2)
    k /= k.sum()
    for ax in (0, 1):
        a = sum(w * np.roll(a, i - r, ax) for i, w in enumerate(k))
    return a


def material(name, pics, colour=(1, 1, 1), rough=0.5, metal=0.0):
    """Plain material; `pics` may hold the files of 'colour', 'normal' and 'orm' (shade, roughness, metal)."""
    m = bpy.data.materials.new(name)
    m.use_nodes = True
    m.use_backface_culling = True
    nt = m.node_tree
    b = nt.nodes['Principled BSDF']
    b.inputs['Base Color'].default_value = (*colour, 1)
    b.inputs['Roughness'].default_value, b.inputs['Metallic'].default_value = rough, metal

    def picture(kind, through, into):
        """Picture -> helper node -> slots of the surface."""
        t = nt.nodes.new('ShaderNodeTexImage')
        t.image = bpy.data.images.load(pics[kind], check_existing=True)
        if kind != 'colour':
            t.image.colorspace_settings.name = 'Non-Color'
        node = nt.nodes.new(through) if through else t
        if through:
            nt.links.new(t.outputs[0], node.inputs['Color'])
        for out, slot in into:
            nt.links.new(node.outputs[out], b.inputs[slot])
    if 'colour' in pics:
        picture('colour', None, [(0, 'Base Color')])
    if 'normal' in pics:
        picture('normal', 'ShaderNodeNormalMap', [(0, 'Normal')])
    if 'orm' in pics:
        picture('orm', 'ShaderNodeSeparateColor', [(1, 'Roughness'), (2, 'Metallic')])
    return m


def export(path, factors=None, **more):
    """Writes what is selected. `factors` gives, by material name, what the exporter cannot say of a pictured
    surface: the values its pictures are multiplied by."""
    bpy.ops.export_scene.gltf(filepath=path, export_format='GLB', use_selection=True, export_yup=True,
                              export_animations=False,
                              export_colors=False, **more)

    made = Glb(path)
    for m in made.doc['materials']:
        m['name'] = m['name'].partition('.')[0]
        p = m['pbrMetallicRoughness']
        p.update((factors or {}).get(m['name'], {}))
        if 'metallicRoughnessTexture' in p:
            m['occlusionTexture'] = {'index': p['metallicRoughnessTexture']['index']}
    made.save(path)
