"""The pitcher's set position exactly as the game poses it by rule: a clip that is shown from its first frame on has to start there."""
import numpy as np
from rig import BALL, FORE, ORG, POCKET, SK, UPPER, arc, frame, m2q, rot, unit

A = np.array


class Puppet:
    """A skeleton posed bone by bone; children follow."""
    def __init__(s):
        s.L = {n: SK.lR[i].copy() for n, i in SK.id.items()}
        s.hips = ORG['Pelvis']
        s.follow()

    def follow(s):
        s.R, s.O = {}, {}
        for i, n in enumerate(SK.names):
            p = SK.names[SK.par[i]]
            s.R[n] = s.L[n] if SK.par[i] < 0 else s.R[p] @ s.L[n]
            s.O[n] = s.hips if SK.par[i] < 0 else s.O[p] + s.R[p] @ SK.lO[i]

    def put(s, n, R):
        p = SK.par[SK.id[n]]
        s.L[n] = R if p < 0 else s.R[SK.names[p]].T @ R
        s.follow()

    def solve(s, a, b, c, goal, pole):
        """Two bones towards a goal by shortest turns, the middle joint towards the pole."""
        la, lb = np.linalg.norm(s.O[b]-s.O[a]), np.linalg.norm(s.O[c]-s.O[b])
        n = unit(goal-s.O[a])
        d = np.clip(np.linalg.norm(goal-s.O[a]), .03, la+lb-.008)
        x = (la*la-lb*lb+d*d)/(2*d)
        side = pole-s.O[a]
        side = unit(side-n*(side @ n))
        s.put(a, arc(s.O[b]-s.O[a], n*x+side*np.sqrt(max(1e-6, la*la-x*x))) @ s.R[a])
        s.put(b, arc(s.O[c]-s.O[b], s.O[a]+n*d-s.O[b]) @ s.R[b])


def set_position():
    """Ball in the glove before the chest, side to the plate, eyes on it."""
    s, yaw, lean = Puppet(), np.degrees(-1.18), np.degrees(.015)
    s.hips = A([-.08, .955, .17])
    K = rot((0, 1, 0), yaw)
    s.put('Pelvis', K @ rot((1, 0, 0), .35*lean))
    s.put('Spine', rot((1, 0, 0), .82*lean) @ K)
    C = rot((1, 0, 0), lean) @ K
    s.put('Chest', C)
    s.put('Neck', rot((1, 0, 0), .2*lean))
    for d, foot, pole, turn in (('L', (.12, .075, .42), (.22, -.28, .75), -1.18), ('R', (-.15, .075, 0), (-.25, -.3, .7), -1.35)):
        s.solve('Thigh.'+d, 'Shin.'+d, 'Foot.'+d, A(foot), s.hips + K @ A(pole))
        s.put('Foot.'+d, rot((0, 1, 0), np.degrees(turn)))
    mid = .5*(s.O['UpperArm.L']+s.O['UpperArm.R'])

    def arm(d, goal, pole, palm):
        """palm: frame of the hand, or None for the throwing hand, which keeps in line with its forearm."""
        s.solve('UpperArm.'+d, 'Forearm.'+d, 'Hand.'+d, goal, pole)
        f = unit(s.O['Hand.'+d]-s.O['Forearm.'+d])
        if palm is None:
            palm = C @ arc((1, 0, 0), C.T @ f) @ A([[0, 1, 0], [-1, 0, 0], [0, 0, 1.]])
        else:
            away = np.arccos(np.clip(f @ palm[:, 1], -1, 1))
            if away > .62:                      # no wrist bends further
                palm = rot(np.cross(palm[:, 1], f), np.degrees(away-.62)) @ palm
        s.put('Hand.'+d, palm)
    arm('L', mid + C @ A([.06, -.2, .3]), mid + C @ A([.34, -.42, .08]), C @ frame((.05, .95, .3), (-.25, .1, .96)))
    elbow = s.O['UpperArm.R'] + C @ unit((-.25, -.95, .17))*UPPER
    arm('R', elbow + C @ unit((.25, .55, .8))*FORE, elbow, None)
    for _ in range(4):
        pocket = s.O['Hand.L'] + s.R['Hand.L'] @ POCKET
        arm('R', pocket - C @ A([0, .015, .025]) - s.R['Hand.R'] @ BALL, mid + C @ A([-.33, -.4, .05]), None)
    return s


def hand_key(s, d):
    """The set position's arm as an arm key."""
    class Key:
        def solve(key, side, pose):
            C = s.R['Chest']
            u, f = (unit(C.T @ (s.O[b+d]-s.O[a+d])) for a, b in (('UpperArm.', 'Forearm.'), ('Forearm.', 'Hand.')))
            return u, f, m2q(pose.arm_frames(d, u, f)[1].T @ pose.C @ C.T @ s.R['Hand.'+d])
    return Key()
