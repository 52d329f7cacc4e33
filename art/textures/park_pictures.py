"""Makes the menu's pictures of the parks out of what the game shows: first build/dev/tests/gallery park_classic
park_community park_dome park_urban_night, then park_pictures.py. Writes assets/menu/parks/ and
assets/menu/stadium_evening.jpg."""
import os

import numpy as np
from PIL import Image
from scipy.ndimage import gaussian_filter

import evening
from imaging import smooth, to_linear, to_srgb

ROOT = os.path.join(os.path.dirname(os.path.abspath(__file__)), '..', '..')
SHOTS = os.path.join(ROOT, 'tests', 'out')
SIZE = 1280


def graded(picture, lamps):
    """More depth than the running game may have, a glow round the lamps, and a calm foot for the menu's words."""
    linear = to_linear(picture)
    grey = linear @ np.array([0.2126, 0.7152, 0.0722])
    if lamps:
        bright = np.clip(linear.min(-1) - 0.72, 0, 1) * (np.arange(SIZE) < SIZE * 0.72)[:, None]
        for radius, gain in ((4, 1.2), (18, 3.0), (70, 6.0)):
            linear = linear + gain * gaussian_filter(bright, radius)[..., None] * np.array([1.0, 0.96, 0.88])
    linear = grey[..., None] + (linear - grey[..., None]) * 1.12
    x, y = np.meshgrid(np.linspace(-1, 1, SIZE), np.linspace(0, 1, SIZE))
    linear = linear * (1 - 0.30 * smooth(0.55, 1.45, np.hypot(x, 2 * y - 1)) - 0.38 * smooth(0.66, 1.0, y))[..., None]
    shown = np.clip(to_srgb(linear), 0, 1)
    return shown + 0.30 * (smooth(0, 1, shown) - shown)


def main():
    folder = os.path.join(ROOT, 'assets', 'menu', 'parks')
    os.makedirs(folder, exist_ok=True)
    for park in ('classic', 'community', 'dome', 'urban_night'):
        shot = Image.open(os.path.join(SHOTS, 'park_%s_menu.png' % park)).convert('RGB').resize((SIZE, SIZE),
                                                                                                Image.LANCZOS)
        picture = graded(np.asarray(shot, np.float32) / 255, park in ('dome', 'urban_night'))
        path = os.path.join(folder, park + '.jpg')
        Image.fromarray(np.clip(picture * 255 + 0.5, 0, 255).astype(np.uint8)).save(path, quality=87, optimize=True)
        print(park, os.path.getsize(path) // 1000, 'kB')
    evening.main(os.path.join(SHOTS, 'park_urban_night_evening.png'),
                 os.path.join(ROOT, 'assets', 'menu', 'stadium_evening.jpg'))


if __name__ == '__main__':
    main()
