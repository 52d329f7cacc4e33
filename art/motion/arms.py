"""Clips of the first-person arms: the resting pose, and how glove and fingers close in a catch."""
from catches import EL, ER
from rig import Clip, Hand


def raised(name, length, grip):
    """Both hands half up: the glove open towards the ball, the bare hand beside it."""
    c = Clip(name, length, blur=0, fp=True)
    c.key(
        0, pel=(0, .995, 0), pelr=(0, 0, 0), chr=(0, 0, 0), fL=(.2, 0, .025), fR=(-.2, 0, .025), frL=(0, 0, 0),
        frR=(0, 0, 0), grip=grip)
    c.key(
        0, aL=Hand((.14, 1.22, .48), EL, (.05, 1, .15), (0, -.1, 1), 'pocket'),
        aR=Hand((-.12, 1.15, .40), ER, (.1, .75, .65), (1, .1, 0)))
    return c.pin('pocket', -1, 9, (.14, 1.22, .48)).pin('wristR', -1, 9, (-.12, 1.15, .40))


def ready():
    c = raised('Ready', .5, .3)
    c.still = True
    return [c]


def closing():
    """Only fingers and glove are read: open to 0.2 s, closed from 0.5 s on."""
    out = []
    for name, grip in (('Catch', .22), ('CatchLow', .15), ('CatchJump', .22)):
        c = raised(name, 1.0, grip)
        c.key(.2, glove=0, ball=0).key(.5, glove=1, ball=1)
        out.append(c)
    return out


ALL = (ready, closing)
