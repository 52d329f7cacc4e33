"""Puts the animations of a clip file into a model file, by bone name; seconds, no Blender.

    merge_clips.py model.glb clips.glb [clip ...]     # without names: all of them

Clips of these names that the model already holds are replaced, others stay.
A track that never changes keeps its first and last key only.
"""
import sys
import numpy as np
from glb import Glb


def merge(model, clips, names=()):
    """Number of clips taken over; an unknown clip or bone raises KeyError."""
    target = {n["name"]: i for i, n in enumerate(model.doc["nodes"]) if "name" in n}
    found = {a["name"]: a for a in clips.doc.get("animations", [])}
    wanted = list(names) or list(found)
    keep = [a for a in model.doc.get("animations", []) if a["name"] not in wanted]
    times = {}
    for name in wanted:
        clip, samplers, channels = found[name], [], []
        for c in clip["channels"]:
            s = clip["samplers"][c["sampler"]]
            t, v = clips.array(s["input"]).astype(np.float32), clips.array(s["output"]).astype(np.float32)
            if len(t) > 2 and np.abs(v - v[0]).max() < 1e-6:
                t, v = t[[0, -1]], v[[0, -1]]
            key = t.tobytes()
            if key not in times:
                times[key] = model.add_array(t, limits=True)
            bone = clips.doc["nodes"][c["target"]["node"]]["name"]
            channels.append(dict(sampler=len(samplers), target=dict(node=target[bone], path=c["target"]["path"])))
            samplers.append(dict(input=times[key], output=model.add_array(v), interpolation=s.get("interpolation", "LINEAR")))
        keep.append(dict(name=name, samplers=samplers, channels=channels))
    model.doc["animations"] = keep
    return len(wanted)


def main(model_path, clips_path, *names):
    model = Glb(model_path)
    n = merge(model, Glb(clips_path), names)
    model.save(model_path)
    print("%s: %d clips from %s" % (model_path, n, clips_path))


if __name__ == "__main__":
    main(*sys.argv[1:])
