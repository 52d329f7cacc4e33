"""Reads, changes and writes .glb files with numpy alone, for all workshops and their checks. Others find it by
putting this folder at the end of sys.path."""
import json
import struct
import numpy as np

KIND = {5120: np.int8, 5121: np.uint8, 5122: np.int16, 5123: np.uint16, 5125: np.uint32, 5126: np.float32}
CODE = {np.dtype(v): k for k, v in KIND.items()}
WIDTH = {"SCALAR": 1, "VEC2": 2, "VEC3": 3, "VEC4": 4, "MAT4": 16}
HIDING = "KHR_node_visibility"
FORM = {1: "SCALAR", 2: "VEC2", 3: "VEC3", 4: "VEC4", 16: "MAT4"}


class Glb:
    """doc is the file's JSON; arrays and pictures are reached by number."""

    def __init__(self, path=None):
        self.fresh, self.old = [], 0         # bytes of views added since reading
        if path is None:
            self.doc, self.bin = dict(asset=dict(version="2.0"), scene=0, scenes=[dict(nodes=[])], nodes=[], meshes=[]), b""
            return
        raw = open(path, "rb").read()
        magic, _, size = struct.unpack_from("<4sII", raw)
        if magic != b"glTF" or size > len(raw):
            raise ValueError("%s is no whole .glb file" % path)
        n, _ = struct.unpack_from("<I4s", raw, 12)
        self.path, self.doc = path, json.loads(raw[20:20 + n])
        self.bin = raw[28 + n:28 + n + struct.unpack_from("<I", raw, 20 + n)[0]] if size > 20 + n else b""
        self.old = len(self.doc.get("bufferViews", []))

    # ---- reading
    def view(self, i):
        if i >= self.old:
            return self.fresh[i - self.old]
        v = self.doc["bufferViews"][i]
        o = v.get("byteOffset", 0)
        return self.bin[o:o + v["byteLength"]]

    def array(self, i):
        a = self.doc["accessors"][i]
        kind, w = np.dtype(KIND[a["componentType"]]), WIDTH[a["type"]]
        raw, o = self.view(a["bufferView"]), a.get("byteOffset", 0)
        step = self.doc["bufferViews"][a["bufferView"]].get("byteStride", kind.itemsize * w)
        if step == kind.itemsize * w:
            out = np.frombuffer(raw, kind, a["count"] * w, o).reshape(-1, w)
        else:
            out = np.stack([np.frombuffer(raw, kind, w, o + k * step) for k in range(a["count"])])
        if a.get("normalized"):
            out = np.maximum(out / np.float32(np.iinfo(kind).max), -1)
        return out[:, 0] if w == 1 else out

    def nodes(self, name):
        return [i for i, n in enumerate(self.doc["nodes"]) if n.get("name") == name]

    def node(self, name):
        found = self.nodes(name)
        return found[0] if found else None

    def shown(self):
        """Name and number of every node with a mesh."""
        return [(n.get("name", ""), i) for i, n in enumerate(self.doc["nodes"]) if "mesh" in n]

    def parents(self):
        return {c: i for i, n in enumerate(self.doc["nodes"]) for c in n.get("children", [])}

    def surfaces(self, node):
        """Material name and arrays of every surface of the mesh at a node, its blend shapes among them."""
        for p in self.doc["meshes"][self.doc["nodes"][node]["mesh"]]["primitives"]:
            name = self.doc["materials"][p["material"]]["name"] if "material" in p else ""
            out = {k: self.array(i) for k, i in p["attributes"].items()}
            count = len(out["POSITION"])
            out["triangles"] = (self.array(p["indices"]) if "indices" in p else np.arange(count)).reshape(-1, 3).astype(int)
            out["shapes"] = [{k: self.array(i) for k, i in t.items()} for t in p.get("targets", [])]
            yield name, out

    def joints(self, node):
        """Names of the bones that the skin at a node numbers."""
        skin = self.doc["skins"][self.doc["nodes"][node]["skin"]]
        return [self.doc["nodes"][j]["name"] for j in skin["joints"]]

    # ---- writing
    def add_view(self, raw, **more):
        self.doc.setdefault("bufferViews", []).append(dict(buffer=0, byteLength=len(raw), **more))
        self.fresh.append(bytes(raw))
        return len(self.doc["bufferViews"]) - 1

    def add_array(self, a, target=None, limits=False):
        a = np.ascontiguousarray(a)
        a2 = a.reshape(len(a), -1)
        acc = dict(bufferView=self.add_view(a.tobytes(), **({"target": target} if target else {})),
                   componentType=CODE[a.dtype], count=len(a), type=FORM[a2.shape[1]])
        if limits:
            acc["min"], acc["max"] = a2.min(0).tolist(), a2.max(0).tolist()
        self.doc.setdefault("accessors", []).append(acc)
        return len(self.doc["accessors"]) - 1

    def hide(self, node):
        """The game shows it only where it asks for it."""
        self.doc["nodes"][node]["extensions"] = {HIDING: dict(visible=False)}
        self.doc["extensionsUsed"] = sorted({*self.doc.get("extensionsUsed", ()), HIDING})

    def _used(self):
        """Walks over every place of the file that names an accessor."""
        for m in self.doc.get("meshes", []):
            for p in m["primitives"]:
                for d in [p["attributes"]] + p.get("targets", []):
                    for k in d:
                        yield d, k
                if "indices" in p:
                    yield p, "indices"
        for s in self.doc.get("skins", []):
            if "inverseBindMatrices" in s:
                yield s, "inverseBindMatrices"
        for a in self.doc.get("animations", []):
            for s in a["samplers"]:
                yield s, "input"
                yield s, "output"

    def tidy(self):
        """Drops materials, textures, samplers and pictures that no surface uses."""
        def prune(kind, refs):
            refs = list(refs)
            kept = sorted({d[k] for d, k in refs})
            to = {i: n for n, i in enumerate(kept)}
            for d, k in refs:
                d[k] = to[d[k]]
            self.doc[kind] = [self.doc[kind][i] for i in kept]
            if not kept:
                del self.doc[kind]
        if "materials" in self.doc:
            prune("materials", ((p, "material") for m in self.doc["meshes"] for p in m["primitives"] if "material" in p))
        if "textures" in self.doc:
            prune("textures", ((v, "index") for m in self.doc.get("materials", []) for d in (m, m.get("pbrMetallicRoughness", {}))
                               for v in d.values() if isinstance(v, dict) and "index" in v))
        for kind, key in (("images", "source"), ("samplers", "sampler")):
            if kind in self.doc:
                prune(kind, ((t, key) for t in self.doc.get("textures", []) if key in t))

    def save(self, path):
        """Writes what is still referred to; everything else drops out."""
        new, accessors = {}, []
        for d, k in self._used():
            if d[k] not in new:
                new[d[k]] = len(accessors)
                accessors.append(dict(self.doc["accessors"][d[k]]))
            d[k] = new[d[k]]
        views, data, moved = [], bytearray(), {}
        for owner in accessors + [i for i in self.doc.get("images", []) if "bufferView" in i]:
            i = owner["bufferView"]
            if i not in moved:
                raw = self.view(i)
                data += b"\0" * (-len(data) % 4)
                v = {k: x for k, x in self.doc["bufferViews"][i].items() if k not in ("byteOffset", "byteLength")}
                moved[i] = len(views)
                views.append(dict(v, byteOffset=len(data), byteLength=len(raw)))
                data += raw
            owner["bufferView"] = moved[i]
        data += b"\0" * (-len(data) % 4)
        self.doc["accessors"], self.doc["bufferViews"], self.doc["buffers"] = accessors, views, [{"byteLength": len(data)}]
        for k in ("accessors", "bufferViews", "animations", "meshes"):
            if not self.doc.get(k):
                self.doc.pop(k, None)
        text = json.dumps(self.doc, separators=(",", ":"), ensure_ascii=False).encode()
        text += b" " * (-len(text) % 4)
        with open(path, "wb") as f:
            f.write(struct.pack("<4sII", b"glTF", 2, 28 + len(text) + len(data)))
            f.write(struct.pack("<I4s", len(text), b"JSON") + text + struct.pack("<I4s", len(data), b"BIN\0") + data)
        self.__init__(path)
