"""Mown ballpark grass seen from above: 2 x 2 m, drawn blade by blade from the thatch upwards."""
import sys

import numpy as np

from imaging import even_out, halve, hex_linear, tiling_noise, to_srgb, write_picture

SIZE = 4096            # drawn at twice the final size, 0.5 mm a pixel
LAYERS = 7
BLADES = 52000         # a layer
MEAN = hex_linear("#587838")


def main(path):
    rng = np.random.default_rng(17)
    picture = np.empty((SIZE * SIZE, 3), np.float32)
    thatch = np.clip(tiling_noise(SIZE, 3, 60, 1200, 0.4) * 0.25 + 1, 0.3, 2).reshape(-1, 1)
    picture[:] = thatch * np.array([0.030, 0.036, 0.014], np.float32)
    # Neighbours lean alike. The angle itself is the noise: a noisy vector would leave dark whorls.
    lean = 1.15 * tiling_noise(512, 5, 3, 26)

    for layer in range(LAYERS):
        height = layer / (LAYERS - 1)
        for _ in range(4):
            n = BLADES // 4
            x, y = rng.uniform(0, SIZE, (2, n))
            grain = lean[(y / 8).astype(int) % 512, (x / 8).astype(int) % 512]
            angle = grain + rng.normal(0, 0.95, n)
            length = rng.uniform(26, 62, n) * (1.05 - 0.3 * height)
            bend = rng.normal(0, 0.55, n)
            width = rng.uniform(3.2, 6.4, n)

            # Most blades are fresh green, some blue-green or lime, a few dry.
            fresh = rng.normal(0, 1, n)
            dry = rng.random(n) < 0.035
            colour = np.stack([0.094 + 0.030 * fresh, 0.190 + 0.030 * fresh, 0.038 + 0.004 * fresh], -1)
            colour[dry] = np.array([0.29, 0.26, 0.12]) * rng.uniform(0.7, 1.1, (dry.sum(), 1))
            colour = np.maximum(colour, 0.012) * (0.40 + 0.75 * height) * rng.uniform(0.8, 1.22, (n, 1))

            steps = np.arange(0, 62, 1.0)
            t = steps[None] / length[:, None]
            alive = t <= 1
            theta = angle[:, None] + bend[:, None] * t
            px = x[:, None] + np.cumsum(np.cos(theta), 1)
            py = y[:, None] + np.cumsum(np.sin(theta), 1)
            half = 0.5 * width[:, None] * (1 - 0.85 * t ** 3)
            # One side of the folded blade catches more sky than the other.
            for across in np.arange(-3.0, 3.1, 0.75):
                on = alive & (abs(across) <= half)
                qx = (px - across * np.sin(theta))[on].astype(np.int64) % SIZE
                qy = (py + across * np.cos(theta))[on].astype(np.int64) % SIZE
                shade = (0.62 + 0.62 * t + 0.10 * np.sign(across))[on]
                blade = np.broadcast_to(np.arange(n)[:, None], on.shape)[on]
                picture[qy * SIZE + qx] = colour[blade] * shade[:, None]

    linear = even_out(halve(picture.reshape(SIZE, SIZE, 3)), MEAN, 90)
    linear = even_out(MEAN + (linear - MEAN) * 0.95, MEAN, 90).clip(0.004, 1)
    write_picture(path, to_srgb(linear))
    print("turf", path, "deviation %.3f" % to_srgb(linear).std((0, 1)).mean())


if __name__ == "__main__":
    main(sys.argv[1])
