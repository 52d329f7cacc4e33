"""Plays a clip of a .glb and moves its skinned meshes, in numpy."""
import numpy as np


def matrix(t, q):
    x, y, z, w = np.asarray(q, float) / np.linalg.norm(q)
    m = np.eye(4)
    m[:3, :3] = ((1 - 2 * (y * y + z * z), 2 * (x * y - z * w), 2 * (x * z + y * w)),
                 (2 * (x * y + z * w), 1 - 2 * (x * x + z * z), 2 * (y * z - x * w)),
                 (2 * (x * z - y * w), 2 * (y * z + x * w), 1 - 2 * (x * x + y * y)))
    m[:3, 3] = t
    return m


def sample(times, values, t):
    """Linear between keys; rotations renormalised by the caller's use of matrix()."""
    i = int(np.clip(np.searchsorted(times, t, side="right") - 1, 0, len(times) - 2))
    u = np.clip((t - times[i]) / (times[i + 1] - times[i]), 0, 1)
    a, b = values[i].astype(float), values[i + 1].astype(float)
    if len(a) == 4 and a @ b < 0:
        b = -b
    return a + (b - a) * u


def bones(g, clip=None, t=0.0):
    """Model-space matrices of all nodes, at rest or at a moment of a clip."""
    own = [[n.get("translation", (0, 0, 0)), n.get("rotation", (0, 0, 0, 1))] for n in g.doc["nodes"]]
    if clip:
        a = next(a for a in g.doc["animations"] if a["name"] == clip)
        for c in a["channels"]:
            s = a["samplers"][c["sampler"]]
            own[c["target"]["node"]][c["target"]["path"] == "rotation"] = sample(g.array(s["input"]), g.array(s["output"]), t)
    up, out = g.parents(), {}

    def world(i):
        if i not in out:
            m = matrix(*own[i])
            out[i] = world(up[i]) @ m if i in up else m
        return out[i]
    return [world(i) for i in range(len(own))]


def skinned(g, node, world):
    """Points, normals and triangles of a mesh under these bone matrices."""
    skin = g.doc["skins"][g.doc["nodes"][node]["skin"]]
    inverse = g.array(skin["inverseBindMatrices"]).reshape(-1, 4, 4).transpose(0, 2, 1)
    m = np.array([world[j] for j in skin["joints"]]) @ inverse
    P, N, T, n = [], [], [], 0
    for _, a in g.surfaces(node):
        k = np.einsum("vi,vijk->vjk", a["WEIGHTS_0"], m[a["JOINTS_0"]])
        P.append(np.einsum("vjk,vk->vj", k[:, :3, :3], a["POSITION"]) + k[:, :3, 3])
        N.append(np.einsum("vjk,vk->vj", k[:, :3, :3], a["NORMAL"]))
        T.append(a["triangles"] + n)
        n += len(P[-1])
    N = np.vstack(N)
    return np.vstack(P), N / np.linalg.norm(N, axis=1, keepdims=True), np.vstack(T)
