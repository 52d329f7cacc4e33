"""Gives a player the skinned glove of another file; seconds, no Blender.

    merge_glove.py model.glb glove.glb

The mesh `Glove_Left` replaces the one the model has. Its materials come over by
name and colour only: the game lays its own leather on every glove.
"""
import sys
import numpy as np
from glb import Glb

NAME = "Glove_Left"


def merge(model, other):
    skin, rig = model.doc["skins"][0], model.doc["scenes"][0]["nodes"][0]
    order = [model.doc["nodes"][j]["name"] for j in skin["joints"]]
    node = other.node(NAME)
    to = np.array([order.index(n) for n in other.joints(node)], np.uint8)
    surfaces = []
    for material, a in other.surfaces(node):
        old = next(m for m in other.doc["materials"] if m["name"] == material)
        pbr = dict(baseColorFactor=old["pbrMetallicRoughness"].get("baseColorFactor", [1, 1, 1, 1]), metallicFactor=0.0, roughnessFactor=0.7)
        model.doc["materials"].append(dict(name=material, pbrMetallicRoughness=pbr, doubleSided=True))
        att = {k: model.add_array(to[a[k]] if k == "JOINTS_0" else a[k], 34962, k == "POSITION")
               for k in ("POSITION", "NORMAL", "TANGENT", "TEXCOORD_0", "JOINTS_0", "WEIGHTS_0")}
        surfaces.append(dict(attributes=att, indices=model.add_array(a["triangles"].astype(np.uint16).ravel(), 34963), material=len(model.doc["materials"]) - 1))
    mesh, old = dict(name=NAME, primitives=surfaces), model.node(NAME)
    if old is not None:
        model.doc["meshes"][model.doc["nodes"][old]["mesh"]] = mesh
        return
    model.doc["meshes"].append(mesh)
    model.doc["nodes"][rig]["children"].append(len(model.doc["nodes"]))
    model.doc["nodes"].append(dict(name=NAME, mesh=len(model.doc["meshes"]) - 1, skin=0))


def main(model_path, glove_path):
    model = Glb(model_path)
    merge(model, Glb(glove_path))
    model.tidy()
    model.save(model_path)
    print("%s: glove from %s" % (model_path, glove_path))


if __name__ == "__main__":
    main(*sys.argv[1:])
