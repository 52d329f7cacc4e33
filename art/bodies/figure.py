"""Builds a player's .glb: armature, materials, skinned meshes. No Blender.

Everything comes in model space (+y up, +z front, +x the body's left, metres),
which is also the space of the file.
"""
import os
import numpy as np
from glb import Glb

LIFT = 0.042        # how much higher the shoulders of a body stand whose neck is not shortened when drawn
ARM = ("Clavicle", "UpperArm", "Forearm", "Hand", "Finger")


def linear(colour):
    c = np.array([int(colour[i:i + 2], 16) / 255 for i in (1, 3, 5)])
    return np.where(c < 0.04045, c / 12.92, ((c + 0.055) / 1.055) ** 2.4).round(4).tolist()


def smooth_normals(v, t):
    n = np.zeros_like(v)
    f = np.cross(v[t[:, 1]] - v[t[:, 0]], v[t[:, 2]] - v[t[:, 0]])
    for i in range(3):
        np.add.at(n, t[:, i], f)
    return n / np.maximum(np.linalg.norm(n, axis=1, keepdims=True), 1e-12)


def quaternion(m):
    """x, y, z, w of a rotation given by its columns."""
    k = np.array([[m[0, 0] - m[1, 1] - m[2, 2], 0, 0, 0], [m[0, 1] + m[1, 0], m[1, 1] - m[0, 0] - m[2, 2], 0, 0],
                  [m[0, 2] + m[2, 0], m[1, 2] + m[2, 1], m[2, 2] - m[0, 0] - m[1, 1], 0],
                  [m[2, 1] - m[1, 2], m[0, 2] - m[2, 0], m[1, 0] - m[0, 1], m[0, 0] + m[1, 1] + m[2, 2]]]) / 3
    q = np.linalg.eigh(k)[1][:, -1]
    return q if q[3] >= 0 else -q


def tangents(v, t, uv):
    """Where the picture's u grows at each corner, and +1, or -1 where the picture lies mirrored: no point serves both."""
    (e1, e2), (a, b) = ([x[:, i] - x[:, 0] for i in (1, 2)] for x in (v[t], uv))
    area = a[:, 0] * b[:, 1] - a[:, 1] * b[:, 0]
    along = np.where(np.abs(area)[:, None] > 1e-12, e1 * b[:, 1:] - e2 * a[:, 1:], e1) * np.where(area < 0, -1, 1)[:, None]
    along *= (np.linalg.norm(np.cross(e1, e2), axis=1) / np.maximum(np.linalg.norm(along, axis=1), 1e-12))[:, None]
    side, total = (area < 0).astype(int), np.zeros((2, len(v), 3))
    for corner in t.T:
        np.add.at(total, (side, corner), along)
    return np.concatenate((total[side[:, None], t], np.broadcast_to((1 - 2 * side)[:, None, None], t.shape + (1,))), 2)


class Figure:
    def __init__(self, bones, pictures, raised=False, prefix="", who=None):
        """bones: of sdf.skeleton; pictures: folder; raised: shoulders up by LIFT; prefix of all material names; who: of
        people.py, in whose measures all is written. Their clothes look like the common player's, so the game has the pictures."""
        self.g, self.pictures, self.raised, self.prefix, self.who = Glb(), pictures, raised, prefix, who
        self.order, self.mat, self.img, self.count = list(bones), {}, {}, 0
        up = set()
        for n, b in bones.items():
            if raised and (n.startswith("Clavicle") or b["parent"] in up):
                up.add(n)
        origin = {n: b["o"] + (0, LIFT if n in up else 0, 0) for n, b in bones.items()}
        d, binds = self.g.doc, []
        for n, b in bones.items():
            p = b["parent"]
            R, o = b["R"].T, origin[n]
            if p:
                R, o = bones[p]["R"] @ R, bones[p]["R"] @ (o - origin[p])
                d["nodes"][self.order.index(p)].setdefault("children", []).append(len(d["nodes"]))
            d["nodes"].append(dict(name=n, translation=o.round(7).tolist(), rotation=quaternion(R).round(7).tolist()))
            m = np.eye(4, dtype=np.float32)
            m[:3, :3], m[:3, 3] = b["R"], -b["R"] @ origin[n]
            binds.append(m.T.ravel())
        self.root = dict(name="Armature", children=[0])
        d["scenes"][0]["nodes"] = [len(d["nodes"])]
        d["nodes"].append(self.root)
        d["skins"] = [dict(name="Armature", joints=list(range(len(bones))), inverseBindMatrices=self.g.add_array(np.array(binds)))]

    # ---- materials
    def picture(self, name):
        if name not in self.img:
            raw = open(os.path.join(self.pictures, name), "rb").read()
            d = self.g.doc
            d.setdefault("samplers", [dict(magFilter=9729, minFilter=9987)])
            d.setdefault("images", []).append(dict(name=name.split(".")[0], mimeType="image/png" if name.endswith("png") else "image/jpeg", bufferView=self.g.add_view(raw)))
            d.setdefault("textures", []).append(dict(source=len(d["images"]) - 1, sampler=0))
            self.img[name] = dict(index=len(d["textures"]) - 1)
        return dict(self.img[name])

    def material(self, name, colour="#ffffff", tex=None, normal=None, rough=0.8, alpha=None, two_sided=False):
        if self.who:
            tex, normal = tex if name == "Skin_warm" else None, None
        name = self.prefix + name
        if (name, tex) not in self.mat:
            pbr = dict(baseColorFactor=linear(colour) + [1.0], metallicFactor=0.0, roughnessFactor=rough)
            if tex:
                pbr["baseColorTexture"] = self.picture(tex)
            m = dict(name=name, pbrMetallicRoughness=pbr)
            if normal:
                m["normalTexture"] = self.picture(normal)
            if alpha:
                m["alphaMode"] = alpha
            if two_sided:
                m["doubleSided"] = True
            self.g.doc.setdefault("materials", []).append(m)
            self.mat[name, tex] = len(self.g.doc["materials"]) - 1
        return self.mat[name, tex]

    # ---- meshes
    def mesh(self, name, material, v, t, uv, n, w, tan=None, spare=False, measured=False):
        """One skinned mesh with one surface.

        v (k,3); t (m,3); uv (m,3,2), v up; n: None = smooth, (k,3) or (m,3,3); w: {bone: share of each point};
        tan (m,3,4): those that a normal map was baked with, else found here; spare: hidden until the game asks for it;
        measured: has this body's measures already.
        Returns the numbers of points and indices written.
        """
        v, t = np.asarray(v, float), np.asarray(t)
        share = np.zeros((len(v), len(self.order)))
        for bone, s in w.items():
            share[:, self.order.index(bone)] = s
        if self.raised:
            arm = share[:, [i for i, b in enumerate(self.order) if b.startswith(ARM)]].sum(1)
            s = np.clip((v[:, 1] - 1.12) / 0.30, 0, 1)
            v = v + np.outer(LIFT * (1 - share[:, self.order.index("Head")]) * np.maximum(s * s * (3 - 2 * s), arm), (0, 1, 0))
        if self.who and not measured:
            v, n, tan = self.who.surface(v, t, n, w, tan)
        n = smooth_normals(v, t) if n is None else np.asarray(n, float)
        n = n[t] if n.ndim == 2 else n
        if tan is None and (self.who or "normalTexture" in self.g.doc["materials"][material]):
            tan = tangents(v, t, np.asarray(uv))
        rows = [t.reshape(-1, 1), (np.asarray(uv).reshape(-1, 2) * 16384).round(), (n.reshape(-1, 3) * 512).round()]
        if tan is not None:
            rows.append(np.asarray(tan).reshape(-1, 4)[:, 3:])
        _, first, index = np.unique(np.hstack(rows), axis=0, return_index=True, return_inverse=True)
        order = np.argsort(first)                                 # keep the order of the triangles
        rank = np.empty(len(order), int)
        rank[order] = np.arange(len(order))
        first, index = first[order], rank[index.ravel()]
        corner = t.ravel()[first]
        top = np.argsort(-share, 1, kind="stable")[:, :4]
        val = np.take_along_axis(share, top, 1)
        val /= val.sum(1, keepdims=True)
        top = np.where(val > 0, top, 0)
        a = self.g.add_array
        f = np.float32
        uv = np.asarray(uv).reshape(-1, 2)[first]
        n = n.reshape(-1, 3)[first]
        n /= np.maximum(np.linalg.norm(n, axis=1, keepdims=True), 1e-9)
        att = dict(POSITION=a(v[corner].astype(f), 34962, True), NORMAL=a(n.astype(f), 34962),
                   TEXCOORD_0=a(np.stack((uv[:, 0], 1 - uv[:, 1]), 1).astype(f), 34962),
                   JOINTS_0=a(top[corner].astype(np.uint8), 34962), WEIGHTS_0=a(val[corner].astype(f), 34962))
        if tan is not None:
            g = np.asarray(tan).reshape(-1, 4)[first]
            g[:, :3] -= n * (g[:, :3] * n).sum(1, keepdims=True)
            g[:, :3] /= np.maximum(np.linalg.norm(g[:, :3], axis=1, keepdims=True), 1e-9)
            att["TANGENT"] = a(g.astype(f), 34962)
        d = self.g.doc
        d["meshes"].append(dict(name=name, primitives=[dict(attributes=att, indices=a(index.astype(np.uint16 if len(first) < 65535 else np.uint32), 34963), material=material)]))
        self.root["children"].append(len(d["nodes"]))
        d["nodes"].append(dict(name=name, mesh=len(d["meshes"]) - 1, skin=0))
        if spare:
            self.g.hide(len(d["nodes"]) - 1)
        self.count += len(t)
        print("%-18s %6d triangles" % (name, len(t)))
        return len(first), t.size

    def save(self, path):
        self.g.save(path)
        print("%s: %d triangles, %.2f MB" % (path, self.count, os.path.getsize(path) / 1e6))
