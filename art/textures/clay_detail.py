"""Raked infield clay: 1.6 x 1.6 m of packed fines, grit, crumbs and soft marks of the drag mat."""
import sys

import numpy as np

from imaging import even_out, hex_linear, smooth, tiling_blur, tiling_noise, to_srgb, write_picture

SIZE = 2048
MEAN = hex_linear("#a8744e")


def crumbs(rng, height, tone, count, low, high, lift):
    """Rounded grains pressed into the surface, each of its own brick or sand tone."""
    radius = rng.uniform(low, high, count) ** 1.0
    x, y = rng.integers(0, SIZE, (2, count))
    reach = int(np.ceil(high)) + 1
    own = rng.normal(0, 1, count)
    for dy in range(-reach, reach + 1):
        for dx in range(-reach, reach + 1):
            d = np.hypot(dx, dy * rng.uniform(0.8, 1.25, count)) / radius
            on = d < 1
            qx, qy = (x[on] + dx) % SIZE, (y[on] + dy) % SIZE
            height[qy, qx] += lift * radius[on] * np.sqrt(1 - d[on] ** 2)
            tone[qy, qx] = own[on]


def main(path):
    rng = np.random.default_rng(29)
    height = 0.9 * tiling_noise(SIZE, 1, 14, 260, 0.9) + 0.34 * tiling_noise(SIZE, 2, 250, 900)
    # The mat leaves faint short grooves that wander and fade.
    rows = tiling_noise(SIZE, 3, 60, 150, 0.0, (1.0, 6.0))
    height += 0.34 * rows * smooth(-0.6, 1.1, tiling_noise(SIZE, 4, 2, 9))
    # Shallow dents of shoes and balls, soft at the rim.
    height -= 1.6 * smooth(1.1, 2.6, tiling_noise(SIZE, 5, 10, 30))
    tone = np.zeros((SIZE, SIZE), np.float32)
    crumbs(rng, height, tone, 150000, 0.8, 1.7, 0.55)
    crumbs(rng, height, tone, 16000, 1.6, 3.2, 0.50)
    crumbs(rng, height, tone, 2600, 3.0, 6.0, 0.50)
    crumbs(rng, height, tone, 240, 6.0, 11.0, 0.42)

    # Hollows are darker and moister; no light comes from any one side.
    hollow = height - tiling_blur(height, 3)
    broad = tiling_blur(height, 1.5) - tiling_blur(height, 24)
    shade = 1 + 0.26 * np.tanh(hollow * 0.9) + 0.20 * np.tanh(0.8 * broad)
    tone = tiling_blur(tone, 0.35)
    tint = np.array([0.15, 0.19, 0.24]) * tone[..., None]
    linear = MEAN * shade[..., None] * np.exp(tint)
    linear = even_out(linear, MEAN, 110, 0.9)
    write_picture(path, to_srgb(linear))
    print("clay", path, "deviation %.3f" % to_srgb(linear).std((0, 1)).mean())


if __name__ == "__main__":
    main(sys.argv[1])
