"""What the game's rules ask of the skeleton itself. check(say) runs them all."""
import json, os
import numpy as np
from puppet import DELIVERY, Puppet, crouch, delivery
from rig import BALL, GRIP, HERE, ORG, POCKET, REST, SK, q2m, rot, unit

A = np.array
# the coach's bat in the right hand of the rest pose
KNOB, TIP = A([-.6707, .9991, .1787]), A([-.0543, 1.2528, .6369])
angle = lambda a, b: np.degrees(np.arccos(np.clip(unit(a) @ unit(b), -1, 1)))
mm = lambda v: '%.0f mm' % (v*1000)


def check(say):
    for part in (table, axes, hands, rules):
        part(lambda ok, text: say(bool(ok), 'skeleton', text))


def table(say):
    pairs = 'Clavicle UpperArm Forearm Hand PalmLong PalmNormal Thigh Shin Foot'.split()
    need = 'Pelvis Spine Chest Neck Head ReceivePocket Glove_Fingers Glove_Thumb'.split()
    need += [b+s for b in pairs for s in ('.L', '.R')]
    need += ['Finger%d_%d.R' % (f, j) for f in range(1, 6) for j in (1, 2, 3)]
    say(
        sorted(need) == sorted(SK.names) and SK.names[0] == 'Pelvis' and all(p < i for i, p in enumerate(SK.par)),
        '41 bones, pelvis first, parents before children')
    say(
        max(np.abs(R.T @ R-np.eye(3)).max() for R in SK.R) < 1e-4 and min(np.linalg.det(R) for R in SK.R) > .99,
        'axes are right-handed and square')
    say(
        max(np.abs(ORG[n]*(-1, 1, 1)-ORG[n[:-1]+'R']).max() for n in SK.names if n.endswith('.L')) < 1e-5,
        'left and right mirror each other')
    foot = ORG['Foot.L']
    say(abs(foot[1]-.075) < 1e-6 and abs(foot[0]-.202) < .012, 'ankles at 0.075 under the laces')


def axes(say):
    say(
        max(angle(REST[b+s][:, 0], (1, 0, 0)) for b in ('Thigh', 'Shin', 'Foot') for s in ('.L', '.R')) < 10,
        'leg bones bend about the body\'s left')
    for bone, turn, child, way in (
            ('Thigh.L', -17, 'Shin.L', 1), ('Shin.L', 33, 'Foot.L', -1), ('Spine', 20, 'Neck', 1)):
        s = Puppet()
        s.put(bone, s.R[bone] @ rot((1, 0, 0), turn))
        say(
            (s.O[child]-ORG[child])[2]*way > .05,
            '%s turned %d deg about its own x moves %s %s' % (bone, turn, child, 'forward' if way > 0 else 'back'))
    say(
        max(angle(REST['Shin'+s][:, 1], ORG['Foot'+s]-ORG['Shin'+s]) for s in ('.L', '.R')) < 1,
        'shins run to the ankle')
    say(np.abs(REST['Head']-np.eye(3)).max() < 1e-3, 'the head\'s axes are the model\'s')
    say(angle(REST['Hand.R'][:, 1], ORG['Finger3_1.R']-ORG['Hand.R']) < 8, 'right hand runs to its middle knuckle')
    ends = [('Finger%d_%d.R' % (f, j), 'Finger%d_%d.R' % (f, j+1)) for f in range(1, 6) for j in (1, 2)]
    say(
        max(angle(REST[a][:, 1], ORG[b]-ORG[a]) for a, b in ends) < 1,
        'finger joints run to the next')


def hands(say):
    own = lambda d, n: REST['Hand.'+d].T @ (ORG[n]-ORG['Hand.'+d])
    say(
        max(angle(own(d, 'PalmLong.'+d), (0, 1, 0))+angle(own(d, 'PalmNormal.'+d), (0, 0, 1)) for d in 'LR') < .01,
        'hand bones are palm frames: fingers y, out of the palm z')
    say(
        POCKET[2] > .02 and all(own('R', f'Finger{f}_3.R')[2] > own('R', f'Finger{f}_1.R')[2] for f in (2, 3, 4, 5)),
        'fingers curl, and the pocket lies, on the palm\'s side')
    shut = json.load(open(os.path.join(HERE, '..', 'skeleton.json')))['glove_closed']
    for b, side in (('Glove_Fingers', (0, .12, 0)), ('Glove_Thumb', (-.06, .09, 0))):
        moved = q2m(A(shut[b])) @ SK.lR[SK.id[b]].T @ A(side) - side
        say(moved[2] > .04, 'closing turns the tip of %s %s to the palm' % (b, mm(moved[2])))
    axis, length = unit(TIP-KNOB), np.linalg.norm(TIP-KNOB)
    palm = ORG['Hand.R'] + REST['Hand.R'] @ A([0, .085, .02])
    at = (palm-KNOB) @ axis
    say(
        np.linalg.norm(palm-KNOB-axis*at) < .003 and .05 < at < .17,
        'resting right palm closes on the coach\'s bat, %s up from the knob' % mm(at))
    say(
        (ORG['Hand.R']-KNOB) @ axis/length <= .14 and REST['Hand.R'][:, 0] @ axis > .8,
        'room for the other hand above it, barrel on the thumb\'s side')
    for f in (2, 3):
        k = own('R', 'Finger%d_1.R' % f)
        joint = k + GRIP['Finger%d_1.R' % f][:, 1]*np.linalg.norm(ORG['Finger%d_2.R' % f]-ORG['Finger%d_1.R' % f])
        say(
            np.linalg.norm(joint-BALL) > .027,
            'grip: finger %d lies on the ball, not in it (%s from its centre)' % (f, mm(np.linalg.norm(joint-BALL))))


def rules(say):
    for row in DELIVERY:
        s, miss = delivery(row)
        gap = np.linalg.norm(s.ball()-s.pocket()+s.chest @ A([0, .015, .025])) if row[-1] else 0
        say(
            miss < .025 and gap < .01,
            'delivery at %.2f s: feet miss by %s, ball leaves the glove by %s' % (row[0], mm(miss), mm(gap)))
        if row[0] == 1.52:
            say(
                1.3 < s.ball()[1] < 1.9 and s.ball()[2] > 1,
                'ball at the release (%.2f, %.2f, %.2f)' % tuple(s.ball()))
    feet = off = 0
    for x in (-.34, -.2, 0, .2, .34):
        for y in (.55, .7, .85, 1.0, 1.2):
            s, miss, _ = crouch((x, y, .59))
            feet, off = max(feet, miss), max(off, np.hypot(*(s.pocket()-A([x, y, .59]))[:2]))
    say(
        feet < .005 and off < .13,
        'catcher: glove beside the path of any strike by %s at most' % mm(off))
    say(max(crouch((x, .14, .42), 1)[2] for x in (-.25, 0, .25)) < .12, 'catcher: mitt to the dirt before his knees')
    for hand, z, yaw in (((-.39, 1.59, .08), .27, 0), ((-.12, 1.56, .84), .4, 0)):
        s = Puppet((0, .88, z), (0, yaw, 0))
        s.orient('Spine', (5.7, 0, 0))
        s.orient('Chest', (4.6, 0, 0))
        say(
            s.arm('R', hand, (-.55, 1.2, .35), (0, 1, 0), (0, 0, 1)) < .005,
            'catcher\'s throw reaches (%.2f, %.2f, %.2f)' % hand)
    s = Puppet((0, .14, 0), (84, 0, 0))
    s.orient('Chest', (-2, 0, 0))
    s.arm('R', (-.23, .065, 1.04), (-.65, .2, .52), (0, 0, 1), (0, -1, 0))
    tip = s.O['Hand.R'] + s.R['Hand.R'] @ A([0, .2, 0])
    say(tip[1] < .085, 'flat dive: fingertips touch the plate at %.3f' % tip[1])
    # the umpire's shoulders are not drawn lower: his stand higher by that much
    s = Puppet((0, .934, -.005))
    s.orient('Spine', (4.2, 0, 0))
    s.orient('Chest', (2.1, 0, 0))
    up = A([0, .042, 0])
    miss = [
        s.arm(d, A(h)-up, A(p)-up, l, n) for d, h, p, l,
        n in (
            ('L', (.76, 1.29, .06), (.48, 1.18, .19), (.97, -.12, .05), (0, -1, .02)),
            ('R', (-.43, 1.79, .06), (-.48, 1.25, .03), (-.1, .98, .08), (0, 0, 1)),
            ('R', (-.49, 1.61, .12), (-.48, 1.25, .03), (-.1, .98, .08), (0, 0, 1)),
            ('R', (-.6, 1.27, .43), (-.42, 1.07, .13), (0, -1, .2), (.2, .1, -1)))]
    say(max(miss) < .06, 'umpire: hands for safe, out, strike and pointing miss by %s at most' % mm(max(miss)))
