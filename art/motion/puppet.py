"""The game poses many bodies by rule instead of by clip: pitchers, catchers, umpires. This is that rule, for two uses:
a clip that grows out of such a pose has to start in it, and the skeleton has to reach what the rules ask of it."""
import numpy as np
from rig import BALL, FORE, ORG, POCKET, SIDE, SK, UPPER, arc, euler, frame, m2q, rot, unit

A = np.array
BEND = .62                                      # no wrist bends further from its forearm (radians)


class Puppet:
    """A skeleton posed bone by bone; children follow. Lengths in metres, angles (pitch, yaw, roll) in degrees."""
    def __init__(s, hips=ORG['Pelvis'], turn=(0, 0, 0)):
        s.L = {n: SK.lR[i].copy() for n, i in SK.id.items()}
        s.hips, s.chest = A(hips, float), np.eye(3)
        s.follow()
        s.put('Pelvis', euler(turn))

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

    def orient(s, n, turn):
        s.put(n, euler(turn) @ s.R[n])

    def solve(s, a, b, c, goal, pole):
        """Two bones towards a goal by shortest turns, the middle joint towards the pole."""
        goal, pole = A(goal, float), A(pole, float)
        la, lb = np.linalg.norm(s.O[b]-s.O[a]), np.linalg.norm(s.O[c]-s.O[b])
        n = unit(goal-s.O[a])
        d = np.clip(np.linalg.norm(goal-s.O[a]), .03, la+lb-.008)
        x = (la*la-lb*lb+d*d)/(2*d)
        side = pole-s.O[a]
        side = unit(side-n*(side @ n))
        s.put(a, arc(s.O[b]-s.O[a], n*x+side*np.sqrt(max(1e-6, la*la-x*x))) @ s.R[a])
        s.put(b, arc(s.O[c]-s.O[b], s.O[a]+n*d-s.O[b]) @ s.R[b])
        return np.linalg.norm(s.O[c]-goal)

    def leg(s, d, foot, pole, yaw=0, toe=0):
        miss = s.solve('Thigh.'+d, 'Shin.'+d, 'Foot.'+d, foot, pole)
        s.put('Foot.'+d, euler((toe, yaw, 0)))
        return miss

    def arm(s, d, goal, pole, fingers=None, palm=None):
        """Without fingers and palm the hand stays in line with its forearm, as a throwing hand does."""
        miss = s.solve('UpperArm.'+d, 'Forearm.'+d, 'Hand.'+d, goal, pole)
        f = unit(s.O['Hand.'+d]-s.O['Forearm.'+d])
        if fingers is None:
            H = s.chest @ arc((1, 0, 0), s.chest.T @ f) @ A([[0, 1, 0], [-1, 0, 0], [0, 0, 1.]])
        else:
            H = frame(fingers, palm)
            away = np.arccos(np.clip(f @ H[:, 1], -1, 1))
            if away > BEND:
                H = rot(np.cross(H[:, 1], f), np.degrees(away-BEND)) @ H
        s.put('Hand.'+d, H)
        return miss

    def glove(s, goal, pole, fingers=(0, 1, 0), palm=(0, 0, 1)):
        """Brings the pocket to the goal; the distance left."""
        for _ in range(3):
            s.arm('L', A(goal) - s.R['Hand.L'] @ POCKET, pole, fingers, palm)
        return np.linalg.norm(s.pocket()-goal)

    def pocket(s):
        return s.O['Hand.L'] + s.R['Hand.L'] @ POCKET

    def ball(s):
        return s.O['Hand.R'] + s.R['Hand.R'] @ BALL

    def shoulders(s):
        return .5*(s.O['UpperArm.L']+s.O['UpperArm.R'])


# the delivery's key instants: seconds, hips, yaw of hips and chest, lean, tilt (radians), ankles, their yaws, toe of
# the rear foot, glove (hand, elbow pole, fingers, palm from the middle of the shoulders), throwing arm (upper arm,
# forearm), hands joined
PLANT = (-.006267, .088897, .98902)
TOGETHER = (.34, -.42, .08), (.05, .95, .3), (-.25, .1, .96)
LOW_ARM = (-.25, -.95, .17), (.25, .55, .8)
DELIVERY = (
    (
        0, (-.08, .955, .17), -1.18, -1.18, .015, 0, (.12, .075, .42), (-.15, .075, 0), -1.18, -1.35, 0,
        ((.06, -.2, .3), *TOGETHER), LOW_ARM, True),
    (
        .66, (-.15, .995, .12), -1.38, -1.45, .025, 0, (-.12, .64, .25), (-.15, .075, 0), -1.38, -1.35, 0,
        ((.06, -.15, .3), *TOGETHER), LOW_ARM, True),
    (
        1.27, (0, .73, .73), -.66, -1.12, .09, .02, PLANT, (-.15, .14, .13), -.1, -.8, .42,
        ((.51, .02, .2), (.38, -.2, .12), (.7, .65, .2), (0, 0, 1)), ((-.96, .06, -.27), (-.2, .94, -.28)), False),
    (
        1.52, (.04, .88, 1.04), .32, .24, .54, .17, PLANT, (-.18, .29, .52), -.1, -.15, .7,
        ((.15, -.24, .18), (.32, -.38, .04), (.15, .95, .25), (0, 0, 1)), ((-.58, .79, .2), (-.1, .92, .39)), False),
    (
        2.12, (.02, .8, 1.35), .35, .53, .66, 0, PLANT, (-.22, .075, 1.55), -.1, .05, 0,
        ((.15, -.26, .18), (.32, -.39, .02), (.2, .95, .25), (0, 0, 1)), ((.1, -.85, .4), (.5, -.5, .62)), False))


def delivery(row):
    """The pitcher at a key instant; how far his feet miss their places."""
    t, hips, hip, chest, lean, tilt, lead, rear, lead_yaw, rear_yaw, toe, glove, arm, joined = row
    deg = np.degrees
    s = Puppet(hips, (deg(.35*lean), deg(hip), 0))
    bend = lambda k, r, y: rot((1, 0, 0), deg(k*lean)) @ rot((0, 0, 1), deg(r*tilt)) @ rot((0, 1, 0), deg(y))
    s.put('Spine', bend(.82, .45, (hip+chest)/2))
    s.chest = C = bend(1, 1, chest)
    s.put('Chest', C)
    s.put('Neck', rot((1, 0, 0), deg(.2*lean)))
    K = rot((0, 1, 0), deg(hip))
    miss = [
        s.leg('L', lead, s.hips + (K @ A([.22, -.28, .75]) if t < 1.2 else A([.2, -.25, .85])), deg(lead_yaw)),
        s.leg('R', rear, s.hips + K @ A([-.25, -.3, .7]), deg(rear_yaw), deg(toe))]
    mid = s.shoulders()
    s.arm('L', mid + C @ A(glove[0]), mid + C @ A(glove[1]), C @ A(glove[2], float), C @ A(glove[3], float))
    elbow = s.O['UpperArm.R'] + C @ unit(arm[0])*UPPER
    s.arm('R', elbow + C @ unit(arm[1])*FORE, elbow)
    if joined:
        for _ in range(4):
            s.arm('R', s.pocket() - C @ A([0, .015, .025]) - s.R['Hand.R'] @ BALL, mid + C @ A([-.33, -.4, .05]))
    return s, max(miss)


def hand_key(s, d):
    """An arm of the puppet as an arm key of a clip."""
    class Key:
        def solve(key, side, pose):
            C = s.R['Chest']
            u, f = (unit(C.T @ (s.O[b+d]-s.O[a+d])) for a, b in (('UpperArm.', 'Forearm.'), ('Forearm.', 'Hand.')))
            return u, f, m2q(pose.arm_frames(d, u, f)[1].T @ pose.C @ C.T @ s.R['Hand.'+d])
    return Key()


def crouch(goal, block=0):
    """The catcher's crouch for a glove target; block 1: on his knees before a ball in the dirt. Misses of feet and
    glove."""
    x, low = np.clip(.55*goal[0], -.34, .34), 1-np.clip((goal[1]-.38)/.36, 0, 1)**2*(
        3-2*np.clip((goal[1]-.38)/.36, 0, 1))
    s = Puppet((x, .54-.17*block+.24*max(0, goal[1]-1), -.03), (0, 0, -np.degrees(np.clip(.14*goal[0], -.08, .08))))
    s.orient('Spine', (np.degrees(.14+.22*block), 0, 0))
    s.orient('Chest', (np.degrees(.1+.1*block), 0, 0))
    feet = max(s.leg(d, (e*.34+.4*x, .075, .23-.45*block), (e*.52+x, .19, .5), -14*e) for d, e in SIDE.items())
    turn = lambda a, b: unit(A(a)*(1-low)+A(b)*low)
    return s, feet, s.glove(
        goal, (.45+x, .65-.3*block, .3), turn((0, 1, 0), (0, -.8, .6)), turn((0, 0, 1), (0, .65, .76)))
