"""Tileable leather: pebbled grain from jittered cells, fine pores and soft creases.
Run alone it writes the two pictures that the game lays over gloves and shoes."""
import os
import sys
import numpy as np

sys.path.insert(0, os.path.dirname(os.path.abspath(__file__)))
import files


def noise(n, lo, hi, seed, stretch=1.0, slope=1.0):
    """Band-limited tileable noise, waves a tile between lo and hi, unit deviation."""
    r = np.random.default_rng(seed)
    f = np.fft.fft2(r.standard_normal((n, n)))
    k = np.fft.fftfreq(n) * n
    d = np.hypot(k[:, None] * stretch, k[None, :] / stretch)
    f *= (d >= lo) * (d <= hi) / np.maximum(d, 1) ** slope
    a = np.fft.ifft2(f).real
    return a / a.std()


def cells(n, count, seed, warp):
    """First and second distance to jittered, wrapped points."""
    r = np.random.default_rng(seed)
    jit = r.random((count, count, 2)) * 0.86 + 0.07
    g = np.arange(n) / n * count
    x, y = np.meshgrid(g, g, indexing='xy')
    x = x + warp[0]
    y = y + warp[1]
    ix, iy = np.floor(x).astype(int), np.floor(y).astype(int)
    f1 = np.full((n, n), 9.0)
    f2 = np.full((n, n), 9.0)
    for a in (-1, 0, 1):
        for b in (-1, 0, 1):
            j = jit[(iy + b) % count, (ix + a) % count]
            d = np.hypot(ix + a + j[..., 0] - x, iy + b + j[..., 1] - y)
            f2 = np.minimum(f2, np.maximum(f1, d))
            f1 = np.minimum(f1, d)
    return f1, f2


def grain(n=1024):
    """Height of one tile (about 45 mm of leather), arbitrary unit, and its pore mask."""
    w = (0.35 * noise(n, 3, 30, 1), 0.35 * noise(n, 3, 30, 2))
    f1, f2 = cells(n, 58, 3, w)
    big = np.clip((f2 - f1) / 0.32, 0, 1) ** 0.6
    f1, f2 = cells(n, 120, 4, w)
    small = np.clip((f2 - f1) / 0.35, 0, 1) ** 0.7
    patch = np.clip(0.5 + 0.35 * noise(n, 1, 6, 5), 0, 1)
    h = big * (0.45 + 0.55 * patch) + 0.35 * small + 0.10 * noise(n, 60, 300, 6, slope=0.3)
    crease = noise(n, 2, 40, 7, stretch=1.7, slope=1.3)
    h -= 0.5 * np.exp(-(crease / 0.07) ** 2) * patch
    return h - h.mean(), big


def normal(h, strength):
    """Tangent-space normals, +y up the picture."""
    dx = (np.roll(h, -1, 1) - np.roll(h, 1, 1)) * 0.5 * strength
    dy = (np.roll(h, -1, 0) - np.roll(h, 1, 0)) * 0.5 * strength
    v = np.stack([-dx, -dy, np.ones_like(h)], -1)
    return v / np.linalg.norm(v, axis=-1, keepdims=True)


def tone(n=1024):
    h, pore = grain(n)
    t = (0.90 + 0.035 * np.tanh(h) + 0.030 * np.clip(noise(n, 1, 7, 8), -2, 2) / 2
         + 0.012 * noise(n, 20, 200, 9, slope=0.5))
    warm = 0.004 * noise(n, 1, 8, 10)
    return np.clip(np.stack([t + 0.012 + warm, t, t - 0.028 - warm], -1), 0, 1)


if __name__ == '__main__':
    h, _ = grain()
    files.save(files.asset('surfaces/leather_tone.jpg'), files.shrink(tone(), 2))
    files.save(files.asset('surfaces/leather_normal.jpg'), files.shrink(normal(h, 2.6), 2) * 0.5 + 0.5,
               whole_colours=True)
