"""Reads the parts of a binary glTF file that the checks ask for. Plain Python and numpy."""
import json
import struct
import numpy as np

TYPES = {5120: 'i1', 5121: 'u1', 5122: 'i2', 5123: 'u2', 5125: 'u4', 5126: 'f4'}
WIDTHS = {'SCALAR': 1, 'VEC2': 2, 'VEC3': 3, 'VEC4': 4, 'MAT4': 16}


class Model:
    def __init__(self, path):
        raw = open(path, 'rb').read()
        if raw[:4] != b'glTF':
            raise ValueError('no binary glTF file')
        n = struct.unpack('<I', raw[12:16])[0]
        self.size = len(raw)
        self.doc = json.loads(raw[20:20 + n])
        self.blob = raw[28 + n:]

    def values(self, index):
        a = self.doc['accessors'][index]
        v = self.doc['bufferViews'][a['bufferView']]
        kind, wide = np.dtype('<' + TYPES[a['componentType']]), WIDTHS[a['type']]
        at = v.get('byteOffset', 0) + a.get('byteOffset', 0)
        step = v.get('byteStride', 0) or kind.itemsize * wide
        rows = np.ndarray((a['count'], wide), kind, self.blob, at, (step, kind.itemsize))
        if a.get('normalized'):
            return np.maximum(rows / np.iinfo(kind).max, -1)
        return rows.astype(float) if a['type'] != 'SCALAR' else rows[:, 0].astype(int)

    def nodes(self):
        """(name, node) of everything that shows a mesh."""
        return [(n.get('name', ''), n) for n in self.doc['nodes'] if 'mesh' in n]

    def surfaces(self, node):
        """(material, attributes by name, triangles, blend shapes) of a node's mesh."""
        out = []
        for p in self.doc['meshes'][node['mesh']]['primitives']:
            a = {k: self.values(i) for k, i in p['attributes'].items()}
            shapes = [{k: self.values(i) for k, i in t.items()} for t in p.get('targets', [])]
            out.append((self.doc['materials'][p['material']]['name'], a, self.values(p['indices']).reshape(-1, 3),
                        shapes))
        return out


def spread(points, triangles, step=0.002):
    """Points lying no further than about `step` apart over the whole surface."""
    t = points[triangles]
    side = np.maximum(np.linalg.norm(t[:, 1] - t[:, 0], axis=1), np.linalg.norm(t[:, 2] - t[:, 0], axis=1))
    many = np.clip(np.ceil(side / step), 1, 40).astype(int)
    out = []
    for n in np.unique(many):
        i, j = np.meshgrid(np.arange(n + 1), np.arange(n + 1))
        k = i + j <= n
        a, b = (i[k] / n)[:, None, None], (j[k] / n)[:, None, None]
        q = t[many == n]
        out.append((q[None, :, 0] * (1 - a - b) + q[None, :, 1] * a + q[None, :, 2] * b).reshape(-1, 3))
    return np.vstack(out)
