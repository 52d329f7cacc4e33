"""The face of the centre-field scoreboard while no match runs: lamps at zero. 2048 x 1024, shown unlit."""
import sys

import numpy as np
from PIL import Image, ImageFilter

from lettering import Board

GROUND, PANEL, LINE = '#0b1512', '#111f1a', '#2c4038'
CREAM, AMBER, GREEN, RED = '#e8e3d2', '#ffb637', '#6fe08a', '#ff5a43'
DOTS = {'0': ('01110', '10001', '10001', '10001', '10001', '10001', '01110'), '-': ('00000', '00000', '00000', '11111',
        '00000', '00000', '00000')}


def lamps(b, glyph, x, y, pitch, tone):
    """One digit of 5 x 7 lamps with its middle at x, y; unlit lamps stay faintly visible."""
    for row, bits in enumerate(DOTS.get(glyph, ('00000',) * 7)):
        for col, lit in enumerate(bits):
            b.disc(x + (col - 2) * pitch, y + (row - 3) * pitch, pitch * 0.40, tone if lit == '1' else '#1a2a24')


def main(path):
    b = Board(2048, 1024, GROUND)
    b.bar(0, 0, 2048, 150, '#12304f')
    b.bar(0, 150, 2048, 158, '#c23a2b')
    b.text('DALVORIN BASEBALL', 'spartan', (420, 44, 1628, 112), CREAM, track=0.16)
    for x in (250, 1798):
        b.baseball(x, 75, 48)

    left, name, step = 60, 330, 124
    heads = [str(i) for i in range(1, 10)] + ['R', 'H', 'E']
    centres = [left + name + 62 + i * step + (34 if i > 8 else 0) for i in range(12)]
    for x, head in zip(centres, heads):
        b.text(head, 'condensed', (x - 40, 196, x + 40, 240), AMBER if head in 'RHE' else '#a9b8ae')
    for row, team in enumerate(('원정', '홈')):
        y = 350 + row * 186
        b.bar(left, y - 84, 1988, y + 84, PANEL, 10)
        b.text(team, 'korean', (left + 36, y - 42, left + name - 50, y + 42), CREAM, anchor='left')
        for i, x in enumerate(centres):
            b.bar(x - 48, y - 70, x + 48, y + 70, '#0a1310', 6)
            lamps(b, '0', x, y, 16.5, AMBER if i > 8 else CREAM)
    b.bar(centres[8] + 70, 190, centres[8] + 75, 620, LINE)

    y = 770
    b.bar(left, y - 92, 1988, 974, PANEL, 10)
    for i, (label, count, tone) in enumerate((('볼', 3, GREEN), ('스트라이크', 2, AMBER), ('아웃', 2, RED))):
        x = (120, 560, 1200)[i]
        box = b.text(label, 'korean', (x, y - 2, x + 330, y + 62), CREAM, anchor='left')
        for k in range(count):
            b.disc(box[2] + 70 + k * 92, y + 30, 35, '#0a1310')
            b.disc(box[2] + 70 + k * 92, y + 30, 28, tuple(int(int(tone[j:j + 2], 16) * 0.24) for j in (1, 3, 5)))
    b.bar(1600, y - 66, 1604, 948, LINE)
    b.text('회', 'korean', (1860, y + 0, 1940, y + 62), CREAM)
    lamps(b, '-', 1750, y + 30, 19, AMBER)
    b.text('연습 중', 'korean_light', (120, 890, 420, 936), '#7f9187', anchor='left')

    # Lit lamps bloom a little into the dark panel.
    image = b.finished()
    bright = np.asarray(image, np.float32)
    glow = np.where(bright.max(-1, keepdims=True) > 200, bright, 0)
    glow[:160] = 0
    soft = np.asarray(Image.fromarray(glow.astype(np.uint8)).filter(ImageFilter.GaussianBlur(7)), np.float32)
    out = Image.fromarray(np.clip(bright + 0.35 * soft, 0, 255).astype(np.uint8))
    out.quantize(200, Image.Quantize.MEDIANCUT, dither=Image.Dither.NONE).save(path, optimize=True)
    print('scoreboard', path)


if __name__ == '__main__':
    main(sys.argv[1])
