"""The webs between thumb and finger half. A web is drawn in its own frame: a from the thumb's edge
(0) to the other one (1), b from the crotch (0) to the top bar (1); pattern millimetres come out."""
import numpy as np
from parts import LACE, Part, slab
from sculpt import spline


def edges(wh):
    """Rows of stitches on a strap's chart (across: edge, top, edge, underside)."""
    half = wh[1] / 2
    return (3.6, half - 3.6, half + 3.6, 2 * half - 3.6)


class Web:
    """`left(b, f)` and `right(b, f)` give points of the stalls beside it, f = 1 at the edge and 0 on
    the middle line; `top` is the way of the bar that closes it."""

    def __init__(self, skin, left, right, top):
        self.skin, self.laces, self.left, self.right = skin, Part('laces', 0.6), left, right
        self.top = spline(np.asarray(top, float), 7)
        self.straps, self.net = Part('details', 1.0, stitch=edges), Part('details', 1.0)

    def at(self, a, b, w=0.0):
        p = self.left(b, .82) * (1 - a) + self.right(b, .82) * a
        return np.array([*p, w - 6.0 * np.sin(np.pi * np.clip(a, 0, 1)) * (1 - .6 * b)])

    def over(self, a):
        return self.top[int(round(a * (len(self.top) - 1)))]

    def spread(self, points, shares):
        """Follows both stalls: what the web's edges take of each bone, evenly blended between them.
        `shares` tells it for pattern points."""
        a, b = [k.ravel() for k in np.meshgrid(np.linspace(0, 1, 13), np.linspace(-.05, 1.12, 25))]
        places = np.array([self.at(i, j) for i, j in zip(a, b)])
        near = np.linalg.norm(points[:, None, :2] - places[None, :, :2], axis=2).argmin(1)
        low, high = (shares(np.array([self.at(k, j) for j in b])) for k in (0, 1))
        return (low * (1 - a) + high * a)[:, near]

    def close(self, wide):
        n = len(self.top)
        self.straps.sweep(self.top, slab(wide, 5.4, 3), taper=np.interp(np.linspace(0, 1, n), [0, .5, 1], [.8, 1, .8]))

    def bar(self, b, wide, thick=5.0):
        a = np.linspace(-.16, 1.16, 9)
        self.straps.sweep([self.at(k, b, 1.0 - 3 * (abs(k - .5) > .55)) for k in a], slab(wide, thick, 3))

    def post(self, a, wide, low=0.0, thick=4.8):
        """Upright strap that folds over the top bar and ends behind it."""
        t = self.over(a)
        up = t[:2] - self.at(a, .7)[:2]
        up = np.array([*(up / np.linalg.norm(up)), 0])
        z = np.array([0, 0, 1.0])
        path = spline(np.array([self.at(a, low), self.at(a, .36), self.at(a, .70), t - up * 19 + z * 4.6,
                                t + up * 3 + z * 4.8, t + up * 17,
                                t + up * 4 - z * 5.4, t - up * 17 - z * 6.0]), 3)
        d = np.gradient(path, axis=0)
        out = np.stack([0 * d[:, 0], -d[:, 2], d[:, 1]], 1)
        self.straps.sweep(path, slab(wide, thick, 3), up=out / np.linalg.norm(out, axis=1)[:, None], caps=True)

    def lace(self, p, q, w):
        """From under a strap over the edge of a stall into its leather; w = 1 palm side, -1 back."""
        q = (self.skin.front if w > 0 else self.skin.back)(np.asarray(q)[None, :2])[0]
        t = np.linspace(0, 1, 5)[:, None]
        path = p + (q - p) * t
        path[:, 2] = p[2] + (q[2] - p[2]) * np.array([0, .45, .9, 1, 1]) + w * np.array([-2.5, 1.7, 2.6, 2.0, -3.2])
        self.laces.sweep(path, LACE, up=(0, 0, w))

    def ties(self, levels, a0, a1, wide, rise=0.0):
        """Laces from both edges of what stands between a0 and a1 to the stalls beside it."""
        for b in levels:
            gap = np.linalg.norm(self.right(b, .82) - self.left(b, .82))
            for w in (1, -1):
                self.lace(self.at(a0 - (wide / 2 - 5) / gap, b, w * 2.0), self.left(b + rise, .42), w)
                self.lace(self.at(a1 + (wide / 2 - 5) / gap, b, w * 2.0), self.right(b + rise, .42), w)


def build(web, kind):
    """I-web: one broad post. H-web: two posts and a bridge. Cross: post and bar. Trapeze: a slim
    post laced twice. Basket: woven shut."""
    if kind == 'basket':
        web.close(30)
        weave(web.net, web.at, 6, 4, (15.5, 20.5))
        web.ties(np.linspace(.12, .86, 5), .04, .96, 0)
        return [web.straps, web.net, web.laces]
    web.close(30)
    web.bar(.05, 26)
    if kind == 'i':
        web.post(.5, 34)
        web.ties((.24, .41, .58, .75), .5, .5, 34)
    elif kind == 'h':
        web.post(.27, 19)
        web.post(.73, 19)
        web.bar(.54, 21)
        web.ties((.22, .37, .70, .84), .27, .73, 19)
    elif kind == 'cross':
        web.post(.5, 27)
        web.bar(.52, 27)
        web.ties((.24, .36, .70, .83), .5, .5, 27)
    elif kind == 'trapeze':
        web.post(.5, 24)
        web.ties((.18, .32, .46, .60, .74), .5, .5, 24, .05)
        web.ties((.25, .39, .53, .67, .81), .5, .5, 24, -.05)
    return [web.straps, web.laces]


def weave(part, at, rows, cols, width):
    """Strips over and under each other; at(a, b, w) as in a web."""
    for i in range(cols):
        a = (i + .5) / cols
        part.sweep([at(a, b, 1.5 * (-1) ** i * np.cos(np.pi * (b * rows - .5)))
                    for b in np.linspace(0, 1, rows * 2 + 1)], slab(width[0], 2.2, 1, .9))
    for j in range(rows):
        b = (j + .5) / rows
        part.sweep([at(a, b, -1.5 * (-1) ** j * np.cos(np.pi * (a * cols - .5)))
                    for a in np.linspace(-.12, 1.12, cols * 2 + 3)], slab(width[1], 2.2, 1, .9))
    for a in np.arange(1, cols) / cols:                       # what shines through the corners is leather too
        part.sweep([at(a, b, 0) for b in np.linspace(0, 1, 7)], slab(8, .8, 1, .3))
