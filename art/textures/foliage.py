"""Leaves of a broad crown, 3 x 3 m: tufts that stand out of their own shade, with gaps between. Grey; the game
gives the green."""
import sys

import numpy as np
from PIL import Image
from scipy.spatial import cKDTree

from imaging import smooth, tiling_noise, to_srgb

SIZE = 512


def main(path):
    rng = np.random.default_rng(23)
    at = (np.arange(SIZE) + 0.5) / SIZE
    grid = np.stack(np.meshgrid(at, at, indexing='ij'), -1).reshape(-1, 2)
    ragged = tiling_noise(SIZE, 3, 24, 140, 0.5)
    tufts = np.zeros((SIZE, SIZE))
    for count, weight in ((34, 1.0), (190, 0.55), (1500, 0.42)):
        near, nearest = cKDTree(rng.random((count, 2)), boxsize=1.0).query(grid)
        dome = 1 - near * np.sqrt(count) * 1.5
        tufts += weight * (dome + 0.25 * rng.normal(0, 1, count)[nearest]).reshape(SIZE, SIZE)
    tufts = (tufts - tufts.mean()) / tufts.std() + 0.30 * ragged
    # Light falls from above: the upper flank of a tuft is bright, the lower one dark.
    lit = np.roll(tufts, -5, 0) - np.roll(tufts, 5, 0)
    grey = 0.38 + 0.46 * smooth(-1.7, 1.5, tufts) + 0.17 * np.clip(-lit, -1.6, 1.6)
    grey = np.clip(grey * 1.16, 0.1, 1.0)
    colour = np.stack([grey * (0.98 + 0.05 * smooth(0, 2, tufts)), grey, grey * 0.93], -1)
    alpha = smooth(-1.22, -1.02, tufts)
    picture = np.dstack([to_srgb(colour ** 1.7), alpha])
    Image.fromarray(np.clip(picture * 255, 0, 255).astype(np.uint8)).save(path, optimize=True)
    print('foliage', path, 'open: %.0f %%' % (100 * (alpha < 0.35).mean()))


if __name__ == '__main__':
    main(sys.argv[1])
