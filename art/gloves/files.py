"""Where the workshop reads and writes, and how its pictures are kept small."""
import os
import numpy as np
from PIL import Image, ImageFile

ROOT = os.path.abspath(os.path.join(os.path.dirname(__file__), '..', '..'))
ImageFile.MAXBLOCK = 1 << 24  # a noisy JPEG is larger than the library expects
SKELETON = os.path.join(ROOT, 'art', 'skeleton.json')


def asset(path):
    """Place of a finished file under assets/, its folder made."""
    path = os.path.join(ROOT, 'assets', path)
    os.makedirs(os.path.dirname(path), exist_ok=True)
    return path


def scratch(name):
    """Place of a file that only the next step needs."""
    folder = os.path.join(ROOT, 'art', 'build')
    os.makedirs(folder, exist_ok=True)
    return os.path.join(folder, name)


def save(path, a, quality=88, whole_colours=False):
    """Picture with rows from the bottom up, values 0..1 as shown on screen. whole_colours: no channel may be halved."""
    a = np.clip(np.asarray(a, np.float32)[::-1], 0, 1)
    im = Image.fromarray(np.rint(a * 255).astype(np.uint8))
    if path.endswith('jpg'):
        im.save(path, quality=quality, subsampling=0 if whole_colours else 2, optimize=True)
    else:
        im.save(path, optimize=True)


def shrink(a, n):
    """Means over n x n texels."""
    h, w = a.shape[:2]
    return a[:h // n * n, :w // n * n].reshape(h // n, n, w // n, n, -1).mean((1, 3)).squeeze()
