#!/usr/bin/python3
"""What the catcher sees of his own mask: soft dark pads round the view and the roots of the bars.

The picture is stretched over the whole view; the game itself cuts the opening (74 % by 55 %, its
corners taken off) and lets the pads fade in from there to 81 % by 62 %.
"""
import os
import sys
import numpy as np
from scipy import ndimage

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), '..', 'gloves'))
import files
import leather

N = 1024
OPEN, CORNER = (.74, .55), .10


def main():
    x, y = np.meshgrid((np.arange(N) + .5) / N * 2 - 1, (np.arange(N) + .5) / N * 2 - 1)
    u, v = np.abs(x), np.abs(y)
    edge = np.maximum(np.maximum(u - OPEN[0], v - OPEN[1]), (u + v - OPEN[0] - OPEN[1] + CORNER) / 2 ** .5)
    side = u - OPEN[0] > v - OPEN[1]
    # two rolls of padding, one behind the other; this near to the eye all of it is soft
    inner = np.clip((edge - .035) / .15, 0, 1)
    outer = np.clip((edge - .175) / .24, 0, 1)
    roll = np.where(edge < .180, np.sin(np.pi * inner) ** .8, .55 * np.sin(np.pi * outer) ** .9)
    seam = np.where(side, np.abs(np.abs(y) - .34), np.abs(np.abs(x) - .40))
    shade = 1 + np.where(side, .12 * y, -.30 * np.sign(y))                     # the sky lights what looks up
    light = (.065 + .215 * roll) * shade * (1 - .35 * np.exp(-(seam / .016) ** 2))
    light = light * (1 + .05 * leather.noise(N, 25, 120, 4) + .06 * leather.noise(N, 2, 9, 5))
    light *= 1 - .75 * np.clip((np.maximum(u, v) - .80) / .2, 0, 1)
    colour = light[..., None] * np.array([1.0, .95, .90])
    # the bars come out of the first roll, a hand's breadth before the eye and out of focus
    bars = np.zeros((N, N))
    for at in (-.34, .02, .36):
        bars = np.maximum(bars, np.clip(1.2 - ((y - at) / .020) ** 2, 0, 1) * side)
    for at in (.0, .46):
        bars = np.maximum(bars, np.clip(1.2 - ((u - at) / .013) ** 2, 0, 1) * ~side)
    bars = (bars * np.clip((.095 - edge) / .02, 0, 1))[..., None]
    colour = colour * (1 - bars) + np.array([.30, .31, .33]) * (.55 + .45 * bars) * bars
    colour = ndimage.gaussian_filter(colour, (11, 8, 0))
    colour += (np.random.default_rng(1).random((N, N, 1)) - .5) / 255          # dark ramps would show steps
    path = files.asset('player/catcher_modern_v2/catcher_mask_view_hockey.jpg')
    files.save(path, colour, quality=93)
    print(path, os.path.getsize(path) // 1000, 'kB')


if __name__ == '__main__':
    main()
