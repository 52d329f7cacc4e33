"""Makes the menu's picture of the park at dusk out of a capture: evening.py CAPTURE.png OUT.png
Light blooms round the lamps, the left half and the foot fall into calm darkness where the menu's white text stands."""
import sys

import numpy as np
from PIL import Image
from scipy.ndimage import gaussian_filter

from imaging import smooth, to_linear, to_srgb

SIZE = (2048, 1152)


def main(source, path):
    image = Image.open(source).convert('RGB')
    scale = max(SIZE[0] / image.width, SIZE[1] / image.height)
    image = image.resize((round(image.width * scale), round(image.height * scale)), Image.LANCZOS)
    left, top = (image.width - SIZE[0]) // 2, (image.height - SIZE[1]) // 2
    linear = to_linear(np.asarray(image.crop((left, top, left + SIZE[0], top + SIZE[1])), np.float32) / 255)
    lamps = np.clip(linear.min(-1) - 0.80, 0, 1)[..., None] * 5
    lamps = lamps * (np.arange(SIZE[1]) < SIZE[1] * 0.45)[:, None, None]
    for radius, gain in ((5, 1.2), (22, 2.6), (90, 8.0)):
        linear = (linear + gain * np.stack([gaussian_filter(lamps[..., 0], radius)] * 3, -1)
                  * np.array([1.0, 0.95, 0.86]))
    x = np.linspace(0, 1, SIZE[0])[None, :, None]
    y = np.linspace(0, 1, SIZE[1])[:, None, None]
    grey = linear @ np.array([0.2126, 0.7152, 0.0722])
    linear = linear + (grey[..., None] - linear) * 0.14
    calm = 1 - 0.72 * smooth(0.66, 0.08, x)
    foot = 1 - 0.62 * smooth(0.60, 1.0, y)
    dusk = np.array([0.90, 0.97, 1.14])
    picture = to_srgb(linear * calm * foot * dusk * 0.92)
    grain = np.random.default_rng(1).normal(0, 0.0012, SIZE[::-1])[..., None]
    Image.fromarray(np.clip((picture + grain) * 255, 0, 255).astype(np.uint8)).save(path, quality=93, optimize=True)
    print('evening', path)


if __name__ == '__main__':
    main(*sys.argv[1:])
