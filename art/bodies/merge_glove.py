"""Gives a model the skinned glove of another file: merge_glove.py model.glb glove.glb

The mesh `Glove_Left` with its materials and pictures replaces the one the model has.
"""
import copy
import sys
import numpy as np
from glb import Glb

NAME = "Glove_Left"


def merge(model, other):
    src = other.doc["nodes"][other.node(NAME)]
    names, order = other.joints(other.node(NAME)), None
    old = model.node(NAME)
    skin = model.doc["nodes"][old]["skin"] if old is not None else 0
    order = [model.doc["nodes"][j]["name"] for j in model.doc["skins"][skin]["joints"]]
    to = np.array([order.index(n) for n in names], np.uint8)
    pictures, textures, materials = {}, {}, {}

    def picture(i):
        if i not in pictures:
            img = copy.deepcopy(other.doc["images"][i])
            img["bufferView"] = model.add_view(other.view(img["bufferView"]))
            model.doc.setdefault("images", []).append(img)
            pictures[i] = len(model.doc["images"]) - 1
        return pictures[i]

    def texture(i):
        if i not in textures:
            t = copy.deepcopy(other.doc["textures"][i])
            t["source"] = picture(t["source"])
            if "sampler" in t:
                model.doc.setdefault("samplers", []).append(other.doc["samplers"][t["sampler"]])
                t["sampler"] = len(model.doc["samplers"]) - 1
            model.doc.setdefault("textures", []).append(t)
            textures[i] = len(model.doc["textures"]) - 1
        return textures[i]

    def material(i):
        if i not in materials:
            m = copy.deepcopy(other.doc["materials"][i])
            for d in (m, m.get("pbrMetallicRoughness", {})):
                for v in d.values():
                    if isinstance(v, dict) and "index" in v:
                        v["index"] = texture(v["index"])
            model.doc.setdefault("materials", []).append(m)
            materials[i] = len(model.doc["materials"]) - 1
        return materials[i]

    surfaces = []
    for p in other.doc["meshes"][src["mesh"]]["primitives"]:
        q = dict(attributes={}, material=material(p["material"]))
        for k, i in p["attributes"].items():
            a = other.array(i)
            q["attributes"][k] = model.add_array(to[a] if k == "JOINTS_0" else a, 34962, k == "POSITION")
        t = other.array(p["indices"])
        q["indices"] = model.add_array(t.astype(np.uint16) if t.max() < 65535 else t, 34963)
        surfaces.append(q)
    mesh = dict(name=NAME, primitives=surfaces)
    if old is None:
        model.doc["meshes"].append(mesh)
        model.doc["nodes"].append(dict(name=NAME, mesh=len(model.doc["meshes"]) - 1, skin=skin))
        rig = model.parents()[model.doc["skins"][skin]["joints"][0]]
        model.doc["nodes"][rig]["children"].append(len(model.doc["nodes"]) - 1)
    else:
        model.doc["meshes"][model.doc["nodes"][old]["mesh"]] = mesh


def main(model_path, glove_path):
    model = Glb(model_path)
    merge(model, Glb(glove_path))
    model.tidy()
    model.save(model_path)
    print("%s: glove from %s" % (model_path, glove_path))


if __name__ == "__main__":
    main(*sys.argv[1:])
