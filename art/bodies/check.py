"""Checks the player files as the game will read them. numpy only.

    check.py [assets folder]

One line for each demand, exit code 1 when one fails. The demands come from what
the game does with the bodies: it binds bones, meshes and materials by name, lays
buttons, laces, glasses and bats on fixed places, mirrors the right arm, and meets
the ball where the clips hold the glove.
"""
import json
import os
import sys
import numpy as np
import posing
from glb import HIDING, Glb

HERE = os.path.dirname(os.path.abspath(__file__))
A = np.array

#  mesh: (its materials, the one bone it hangs on or None)
FIELDER = {
    "Body": ("Skin_warm", None), "Hand_Left": ("Skin_warm", "Hand.L"), "Glove_Left": ("body details laces lining", None),
    "Uniform_Shirt": ("Uniform_cloth", None), "Uniform_ShirtLower": ("Uniform_ivory", None), "Uniform_Pants": ("Uniform_cloth", None),
    "Jersey_Decal": ("Jersey_letters", None), "Sleeve_Trim": ("Undershirt_navy", None), "Collar": ("Undershirt_navy", None),
    "Belt": ("Belt_navy", "Pelvis"), "Belt_Buckle": ("Belt_navy", "Pelvis"), "Head_Cap": ("Cap_fabric", "Head"), "Head_CapButton": ("Cap_fabric", "Head"),
    "Head_Visor": ("Cap_under", "Head"), "Cap_Brim": ("Cap_brim", "Head"), "Hair": ("Hair_dark", "Head"), "Eyes": ("Eye_brown", "Head"),
    "Eyebrows": ("Brow", "Head"), "Eyelashes": ("Lash", "Head"), "Cleat_Pair": ("Cleat_mat", None), "FungoBat": ("Bat_wood", "Hand.R")}
SPARE = ["Hand_Left", "FungoBat"]  # hidden until the game asks for them
ARMS = {"FP_Skin": ("Skin_warm", None), "FP_Sleeves": ("Uniform_cloth", None), "FP_Trim": ("Undershirt_navy", None), "Glove_Left": FIELDER["Glove_Left"]}
OTHERS = ("female", "photo_174_90")  # in the common player's gloves, bats and clips
UMPIRE = ("Body Hand_Left Eyes Eyebrows Hair Head_Cap Head_CapButton Cap_Brim Head_Visor Uniform_Shirt Uniform_Pants Sleeve_Trim Collar Belt Belt_Buckle Cleat_Pair").split()

#  clip: (length, loops, contact, where the glove's pocket is then)
CLIPS = {
    "Idle": (4.0, True), "FieldStance": (3.0, True), "Walk": (1.0667, True), "Jog": (0.7667, True), "Run": (0.6667, True),
    "BackWalk": (2.2, True), "BackPedal": (1.5, True), "ShuffleL": (1.4, True), "ShuffleR": (1.4, True),
    "Catch": (0.9, False, 0.306, (0.12, 1.43, 0.48)), "CatchLow": (1.0667, False, 0.363, (0.11, 0.41, 0.72)),
    "CatchOverhead": (1.8667, False, 0.448, (0.40, 2.02, 0.22)), "CatchJump": (1.2, False), "CatchForehand": (1.3667, False, 0.424, (0.62, 1.15, 0.42)),
    "CatchBackhand": (1.1667, False, 0.513, (-0.42, 0.75, 0.52)), "CatchCharge": (1.2333, False, 0.580, (0.08, 0.32, 0.66)),
    "DiveGlove": (2.6667, False, 0.48, (1.05, 0.61, 0.17)), "DiveBackhand": (2.6667, False, 0.48, (-1.00, 0.65, 0.26)),
    "DiveForward": (2.6667, False, 0.48, (-0.173, 0.613, 0.94)), "SlideCatch": (1.6, False, 0.32, (0.30, 0.39, 0.58)),
    "Throw": (1.8, False), "ThrowRun": (1.8, False), "FungoSwing": (1.5, False)}
ARM_CLIPS = {"Ready": None, "Catch": (1.0, False), "CatchLow": (1.0, False), "CatchJump": (1.0, False)}

failed = 0


def say(ok, what, figure=""):
    global failed
    failed += not ok
    print("%s %s%s" % ("ok  " if ok else "FAIL", what, ": %s" % figure if figure != "" else ""))


def mm(x):
    return "%.1f mm" % (x * 1000)


def angle(a, b):
    return np.degrees(np.arccos(np.clip(a @ b / np.linalg.norm(a) / np.linalg.norm(b), -1, 1)))


# ---------------------------------------------------------------- every file
def joints(g, name, plan, lift=()):
    """The skeleton is the common one."""
    world = posing.bones(g)
    order = [g.doc["nodes"][j]["name"] for j in g.doc["skins"][0]["joints"]]
    say(order == [b["name"] for b in plan], name + " has the common bones in their order", len(order))
    off = turn = 0
    for b in plan:
        m = world[g.node(b["name"])]
        off = max(off, np.linalg.norm(m[:3, 3] - b["origin"] - A((0, lift.get(b["name"], 0) if lift else 0, 0))))
        turn = max(turn, np.abs(m[:3, :3] - A([b["x"], b["y"], b["z"]]).T).max())
    say(off < 1e-4 and turn < 1e-4, name + " rests like the common skeleton, off by", mm(off))
    for i, s in enumerate(g.doc["skins"]):
        m = A([world[j] for j in s["joints"]]) @ g.array(s["inverseBindMatrices"]).reshape(-1, 4, 4).transpose(0, 2, 1)
        say(np.abs(m - np.eye(4)).max() < 1e-4, "%s skin %d binds at rest" % (name, i))


def turned(a):
    """Share of the edges that two triangles run along in the same direction, as seen by place."""
    _, place = np.unique((a["POSITION"] * 1e5).round().astype(int), axis=0, return_inverse=True)
    t = place.ravel()[a["triangles"]]
    t = t[(t[:, 0] != t[:, 1]) & (t[:, 1] != t[:, 2]) & (t[:, 2] != t[:, 0])]
    e = np.vstack((t[:, (0, 1)], t[:, (1, 2)], t[:, (2, 0)]))
    return 1 - len(np.unique(e, axis=0)) / len(e)


def meshes(g, name):
    """Every surface is whole: attributes, texture places, weights."""
    worst = 0
    for i, n in enumerate(g.doc["nodes"]):
        if "mesh" not in n:
            continue
        if not {"translation", "rotation", "scale", "matrix"}.isdisjoint(n) or "skin" not in n:
            say(False, "%s %s is skinned and carries no transform" % (name, n["name"]))
        for material, a in g.surfaces(i):
            w, uv = a["WEIGHTS_0"], a["TEXCOORD_0"]
            worst = max(worst, np.abs(w.sum(1) - 1).max())
            m = next(m for m in g.doc["materials"] if m["name"] == material)
            for fault, bad in (("loose points", len(np.unique(a["triangles"])) != len(w)), ("bad normals", np.abs(np.linalg.norm(a["NORMAL"], axis=1) - 1).max() > 0.01),
                               ("texture places outside", n["name"] != "Glove_Left" and (uv.min() < -0.001 or uv.max() > 1.001)), ("numbers that are none", not np.isfinite(a["POSITION"]).all()),
                               ("triangles turned over", turned(a) > 0.01), ("no tangents", "normalTexture" in m and "TANGENT" not in a), ("vertex colours", "COLOR_0" in a)):
                if bad:
                    say(False, "%s %s/%s has %s" % (name, n["name"], material, fault))
    say(worst < 1e-3, name + " weights sum to 1, off by", "%.5f" % worst)


def names(g, name, table):
    have = {n["name"]: i for i, n in enumerate(g.doc["nodes"]) if "mesh" in n}
    say(set(have) == set(table), name + " has its meshes and no others", " ".join(sorted(set(have) ^ set(table))))
    for mesh, (materials, bone) in table.items():
        if mesh not in have:
            continue
        found = [m for m, _ in g.surfaces(have[mesh])]
        if sorted(found) != sorted(materials.split()):
            say(False, "%s %s has the materials" % (name, mesh), found)
        if bone:
            number = g.joints(have[mesh]).index(bone)
            for _, a in g.surfaces(have[mesh]):
                if ((a["JOINTS_0"] == number) * a["WEIGHTS_0"]).sum(1).min() < 0.999:
                    say(False, "%s %s hangs on %s alone" % (name, mesh, bone))


def clips(g, name, table):
    found = {a["name"]: a for a in g.doc.get("animations", [])}
    say(set(found) == set(table), name + " has its clips and no others", " ".join(sorted(set(found) ^ set(table))))
    bones = {g.doc["nodes"][j]["name"] for j in g.doc["skins"][0]["joints"]}
    for n in set(found) & set(table):
        c = found[n]
        keyed = {(g.doc["nodes"][k["target"]["node"]]["name"], k["target"]["path"]) for k in c["channels"]}
        if keyed != {(b, "rotation") for b in bones} | {("Pelvis", "translation")}:
            say(False, "%s clip %s keys every bone's rotation and the pelvis' place" % (name, n))
        if table[n] is None:
            continue
        ends = {round(float(g.array(s["input"])[-1]), 3) for s in c["samplers"]}
        if max(abs(e - table[n][0]) for e in ends) > 0.002:
            say(False, "%s clip %s lasts %.4f s" % (name, n, table[n][0]), sorted(ends))
        if table[n][1]:
            gap = max(min(np.abs(v[0] - v[-1]).max(), np.abs(v[0] + v[-1]).max()) for v in (g.array(s["output"]) for s in c["samplers"]))
            if gap > 0.002:
                say(False, "%s clip %s ends as it begins" % (name, n), "%.4f" % gap)
        if len(table[n]) > 2:
            p = posing.bones(g, n, table[n][2])[g.node("ReceivePocket")][:3, 3]
            d = np.linalg.norm(p - table[n][3])
            say(d < 0.03, "%s meets the ball, pocket off by" % n, mm(d))


# ---------------------------------------------------------------- what the code relies on in the joints
def demands(g, closed):
    w = posing.bones(g)
    o = lambda n: w[g.node(n)][:3, 3]
    R = lambda n: w[g.node(n)][:3, :3]
    sides = ("L", "R")
    all_names = [g.doc["nodes"][j]["name"] for j in g.doc["skins"][0]["joints"]]
    e = max(np.linalg.norm(o(n) * (-1, 1, 1) - o(n[:-1] + "R")) for n in all_names if n.endswith(".L"))
    say(e < 1e-5, "left joints mirror the right ones, off by", mm(e))
    e = max(angle(R(b + s)[:, 0], A((1, 0, 0))) for b in ("Thigh.", "Shin.", "Foot.") for s in sides)
    say(e < 10, "leg bones bend about the body's left-right axis", "%.1f deg" % e)
    e = max(angle(R("Shin." + s)[:, 1], o("Foot." + s) - o("Shin." + s)) for s in sides)
    say(e < 1, "shins point at the ankles", "%.2f deg" % e)
    say(np.abs(R("Head") - np.eye(3)).max() < 1e-3, "the head's axes are the model's")
    e = max(angle(R("Finger%d_%d.R" % (f, j))[:, 1], o("Finger%d_%d.R" % (f, j + 1)) - o("Finger%d_%d.R" % (f, j))) for f in range(1, 6) for j in (1, 2))
    say(e < 1, "finger bones point at the next joint", "%.2f deg" % e)
    for s in sides:
        H = R("Hand." + s)
        e = max(angle(H.T @ (o("PalmLong." + s) - o("Hand." + s)), A((0, 1, 0))), angle(H.T @ (o("PalmNormal." + s) - o("Hand." + s)), A((0, 0, 1))))
        say(e < 0.1, "hand %s is its own palm frame: y along the fingers, z out of the palm" % s, "%.2f deg" % e)
    z = R("Hand.R")[:, 2]
    say(min((o("Finger%d_3.R" % f) - o("Finger%d_1.R" % f)) @ z for f in (2, 3, 4, 5)) > 0, "right fingers curl towards the palm")
    p = R("Hand.L").T @ (o("ReceivePocket") - o("Hand.L"))
    say(p[2] > 0.02 and abs(p[1] - 0.135) < 0.02, "the glove's pocket lies before the left palm", p.round(3).tolist())
    for n, tip in (("Glove_Fingers", (0, 0.12, 0)), ("Glove_Thumb", (-0.06, 0.09, 0))):
        rest = R("Hand.L").T @ R(n)
        d = (posing.matrix((0, 0, 0), closed[n])[:3, :3] @ rest.T @ tip - tip)[2]
        say(d > 0.04, "%s closes towards the palm, its tip by" % n, mm(d))
    knob, tip = A((-0.6707, 0.9991, 0.1787)), A((-0.0543, 1.2528, 0.6369))
    y = (tip - knob) / np.linalg.norm(tip - knob)
    c = o("Hand.R") + R("Hand.R") @ (0, 0.085, 0.02) - knob
    say(np.linalg.norm(c - y * (c @ y)) < 0.003 and 0.05 < c @ y < 0.17, "the resting right palm lies on the bat's line, up from the knob by", mm(c @ y))
    say(np.linalg.norm(o("Head") + (0, 0.05, 0.1) - (0, 1.71, 0.115)) < 0.002 and np.linalg.norm(o("Neck") + (0, -0.065, 0.015) - (0, 1.515, 0.005)) < 0.001, "glasses and necklace find their places")
    say(abs(o("Foot.L")[1] - 0.075) < 1e-6 and abs(o("Foot.L")[0] - 0.202) < 0.012, "planted ankles stand 75 mm high, under the laces")
    leg, arm = (sum(np.linalg.norm(o(a) - o(b)) for a, b in zip(n, n[1:])) for n in (("Thigh.L", "Shin.L", "Foot.L"), ("UpperArm.L", "Forearm.L", "Hand.L")))
    say(leg > 0.88 and 0.53 < arm < 0.60, "legs and arms reach what they must", "%.3f, %.3f m" % (leg, arm))


# ---------------------------------------------------------------- form of the player
def whole(g, mesh):
    return next(a for _, a in g.surfaces(g.node(mesh)))


def share(g, mesh, a, wanted):
    on = A([n.startswith(wanted) for n in g.joints(g.node(mesh))])
    return (on[a["JOINTS_0"]] * a["WEIGHTS_0"]).sum(1)


def front(a, x, y):
    """Depth of the surface's front at a place seen from before."""
    t = a["POSITION"][a["triangles"]].astype(float)
    u, v, d = t[:, 1, :2] - t[:, 0, :2], t[:, 2, :2] - t[:, 0, :2], A((x, y)) - t[:, 0, :2]
    det = u[:, 0] * v[:, 1] - u[:, 1] * v[:, 0]
    det = np.where(np.abs(det) < 1e-12, 1e-12, det)
    s, r = (d[:, 0] * v[:, 1] - d[:, 1] * v[:, 0]) / det, (u[:, 0] * d[:, 1] - u[:, 1] * d[:, 0]) / det
    z = t[:, 0, 2] + s * (t[:, 1, 2] - t[:, 0, 2]) + r * (t[:, 2, 2] - t[:, 0, 2])
    return z[(s >= -1e-6) & (r >= -1e-6) & (s + r <= 1 + 1e-6)].max()


def body(g):
    w = posing.bones(g)
    at = lambda bone, p: (p - w[g.node(bone)][:3, 3]) @ w[g.node(bone)][:3, :3]
    eyes, cap, shoe = (whole(g, m)["POSITION"] for m in ("Eyes", "Head_Cap", "Cleat_Pair"))
    c = (eyes.min(0) + eyes.max(0)) / 2
    say(np.abs(c - (0, 1.71, 0.089)).max() < 5e-4, "the eyes' box is centred at (0, 1.71, 0.089)", c.round(4).tolist())
    say(cap[:, 1].max() < 1.8755, "the cap ends below 1.875", "%.4f" % cap[:, 1].max())
    e = max(abs(front(whole(g, "Uniform_Shirt"), 0, y) - z) for y, z in ((1.2, 0.1415), (1.27, 0.144), (1.34, 0.145), (1.41, 0.135)))
    say(e < 0.005, "buttons lie on the shirt, off by", mm(e))
    s = shoe[shoe[:, 0] > 0]
    say(abs(s[:, 1].min()) < 1e-4 and s[:, 1].max() < 0.124 and (s[:, 1] < 1e-4).sum() > 20, "shoes stand flat on the ground and end below 0.124", "%.3f" % s[:, 1].max())
    top = [s[(np.abs(s[:, 0] - 0.202 - x) < 0.018) & (np.abs(s[:, 2] - 0.08 - 0.013 * i) < 0.012), 1] for i in range(5) for x in (-0.018, 0.018)]
    say(all(len(t) and 0.05 < t.max() < 0.10 for t in top), "laces find the vamp", ", ".join("%.3f" % (t.max() if len(t) else 0) for t in top[::2]))

    a = whole(g, "Body")
    p = a["POSITION"].astype(float)
    left, right = (share(g, "Body", a, ("UpperArm." + s, "Forearm." + s, "Hand." + s)) for s in "LR")
    y = at("Hand.L", p[left > 0.5])[:, 1].max()
    say(0.014 < y < 0.018, "the left arm ends closed behind the wrist, along the hand at", mm(y))
    key = lambda q: {tuple(r) for r in (q * 1e5).round().astype(int)}
    r = p[(right > 0.99) & (at("Hand.R", p)[:, 1] < 0.0149)]
    say(not len(key(r * (-1, 1, 1)) - key(p)), "the left arm mirrors the right one, point for point", len(r))
    hand = (at("Hand.R", p)[:, 1] > 0.03) & (right + share(g, "Body", a, "Finger") > 0.5)
    say(share(g, "Body", a, ("Hand.R", "Finger"))[hand].min() > 0.82, "the hand hangs on hand and fingers")
    q = at("Hand.R", p[hand & (share(g, "Body", a, "Finger1") < 0.02)])
    q = q[(q[:, 1] > 0.070) & (q[:, 1] < 0.090)]
    say(abs(q[:, 0].min() + 0.048) < 0.006 and abs(q[:, 0].max() - 0.040) < 0.008, "the hand is as wide as its gear expects", "%s to %s" % (mm(q[:, 0].min()), mm(q[:, 0].max())))
    n = sum(len(s["triangles"]) for name, i in g.shown() if name not in ("Glove_Left", *SPARE) for _, s in g.surfaces(i))
    say(n < 26000 and os.path.getsize(g.path) < 6e6, "the player stays light", "%d triangles without glove, bat and spare hand; %.1f MB" % (n, os.path.getsize(g.path) / 1e6))


def other(g, name, common, table):
    """Somebody else's file holds the common player's parts, so that his pictures lie on them as they do on his."""
    names(g, name, {k: v for k, v in table.items() if k not in ("Glove_Left", "FungoBat")})
    same = [m for m in table if g.node(m) is not None and m != "Hair"]
    places = lambda f, m: [a["TEXCOORD_0"][a["triangles"]] for _, a in f.surfaces(f.node(m))][0]
    fits = [np.abs(places(g, m) - places(common, m)).max() < 1e-3 for m in same]
    say(all(fits), name + " wears the common player's pictures", " ".join(m for m, f in zip(same, fits) if not f))
    say("animations" not in g.doc and os.path.getsize(g.path) < 1.5e6, name + " is light", "%.2f MB" % (os.path.getsize(g.path) / 1e6))


def main(assets=os.path.join(HERE, "..", "..", "assets")):
    plan = json.load(open(os.path.join(HERE, "..", "skeleton.json")))
    closed, plan = plan["glove_closed"], plan["bones"]
    up = {}
    for b in plan:
        if b["name"].startswith("Clavicle") or b["parent"] in up:
            up[b["name"]] = 0.042
    files = {k: Glb(os.path.join(assets, v)) for k, v in (("fielder", "player/fielder.glb"), ("arms", "player/fp_arms.glb"), ("umpire", "zentrofal/Umpire_Game.glb"))}
    for name, g in files.items():
        joints(g, name, plan, up if name == "umpire" else ())
        meshes(g, name)
    demands(files["fielder"], closed)
    names(files["fielder"], "fielder", FIELDER)
    names(files["arms"], "arms", ARMS)
    hidden = {k: [n["name"] for n in g.doc["nodes"] if HIDING in n.get("extensions", ())] for k, g in files.items()}
    say(hidden == dict(fielder=SPARE, arms=[], umpire=[]), "only the fielder's spare hand and bat are hidden", hidden)
    have = [n["name"] for n in files["umpire"].doc["nodes"] if "mesh" in n]
    say(sorted(have) == sorted(UMPIRE) and all(m["name"].startswith("Zentrofal_") for m in files["umpire"].doc["materials"]), "the umpire has his meshes, all in his own materials")
    body(files["fielder"])
    clips(files["fielder"], "fielder", CLIPS)
    clips(files["arms"], "arms", ARM_CLIPS)
    say("animations" not in files["umpire"].doc, "the umpire carries no clips")
    for who in OTHERS:
        for file, common, table in (("fielder", files["fielder"], FIELDER), ("fp_arms", files["arms"], ARMS)):
            g, name = Glb(os.path.join(assets, "player", who, file + ".glb")), "%s's %s" % (who, file)
            joints(g, name, plan)
            meshes(g, name)
            other(g, name, common, table)
    print("%d failed" % failed)
    return failed > 0


if __name__ == "__main__":
    sys.exit(main(*sys.argv[1:]))
