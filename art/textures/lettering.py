"""Drawing kit for boards and signs: shapes at twice the size, letters fitted to a box, one print finish."""
import numpy as np
from PIL import Image, ImageChops, ImageDraw, ImageFont

FACES = {
    'spartan': '/usr/share/fonts/opentype/league-spartan/LeagueSpartan-Black.otf',
    'bebas': '/usr/share/fonts/opentype/bebas-neue/BebasNeue-Bold.otf',
    'script': '/usr/share/fonts/opentype/lobster/lobster.otf',
    'korean': '/usr/share/fonts/truetype/nanum/NanumSquareEB.ttf',
    'korean_light': '/usr/share/fonts/truetype/nanum/NanumSquare_acB.ttf',
    'round': '/usr/share/fonts/truetype/nanum/NanumSquareRoundEB.ttf',
    'condensed': '/usr/share/fonts/truetype/roboto/unhinted/RobotoCondensed-Bold.ttf',
}
SCALE = 2


class Board:
    """A picture of `wide` x `high`, drawn at twice that size."""

    def __init__(self, wide, high, ground):
        self.size = (wide, high)
        self.image = Image.new('RGB', (wide * SCALE, high * SCALE), ground)
        self.draw = ImageDraw.Draw(self.image)

    def shape(self, points, fill):
        self.draw.polygon([(x * SCALE, y * SCALE) for x, y in points], fill=fill)

    def bar(self, x0, y0, x1, y1, fill, radius=0):
        self.draw.rounded_rectangle([v * SCALE for v in (x0, y0, x1, y1)], radius * SCALE, fill=fill)

    def disc(self, x, y, r, fill=None, outline=None, width=0):
        self.draw.ellipse([v * SCALE for v in (x - r, y - r, x + r, y + r)], fill=fill, outline=outline,
                          width=width * SCALE)

    def line(self, points, fill, width):
        self.draw.line([(x * SCALE, y * SCALE) for x, y in points], fill=fill, width=int(width * SCALE), joint='curve')

    def text(self, words, face, box, fill, track=0.0, slant=0.0, anchor='middle', stretch=1.0, shadow=None):
        """Letters as large as the box (x0, y0, x1, y1) allows. track: extra space in parts of the height."""
        x0, y0, x1, y1 = (v * SCALE for v in box)
        mask = letters(words, FACES[face], int((y1 - y0) * 1.3), track, stretch)
        factor = min((x1 - x0) / (mask.width + slant * mask.height), (y1 - y0) / mask.height)
        mask = mask.resize((max(1, int(mask.width * factor)), max(1, int(mask.height * factor))), Image.LANCZOS)
        if slant:
            lean = int(slant * mask.height)
            wide = Image.new('L', (mask.width + lean, mask.height))
            wide.paste(mask, (0, 0))
            mask = wide.transform(wide.size, Image.AFFINE, (1, slant, -lean, 0, 1, 0), Image.BICUBIC)
        x = {'left': x0, 'middle': (x0 + x1 - mask.width) / 2, 'right': x1 - mask.width}[anchor]
        y = (y0 + y1 - mask.height) / 2
        if shadow:
            tone, dx, dy = shadow
            steps = max(abs(dx), abs(dy)) * SCALE
            for i in range(steps, 0, -1):
                self.image.paste(tone, (int(x + dx * SCALE * i / steps), int(y + dy * SCALE * i / steps)), mask)
        self.image.paste(fill, (int(x), int(y)), mask)
        return x / SCALE, y / SCALE, (x + mask.width) / SCALE, (y + mask.height) / SCALE

    def line_of(self, words, face, x, y, size, fill, anchor='left'):
        """One line of a given letter size, its middle at y."""
        font = ImageFont.truetype(FACES[face], int(size * SCALE))
        self.draw.text((x * SCALE, y * SCALE), words, font=font, fill=fill,
                       anchor={'left': 'l', 'middle': 'm', 'right': 'r'}[anchor] + 'm')

    def baseball(self, x, y, r, ground='#f3efe3', seam='#b4261e'):
        self.disc(x, y, r, fill=ground)
        layer = Image.new('L', self.image.size)
        pen = ImageDraw.Draw(layer)
        for side in (-1, 1):
            cx = x + side * r * 1.42
            pen.ellipse([v * SCALE for v in (cx - r, y - r, cx + r, y + r)], outline=255, width=int(r * 0.055 * SCALE))
            for i in range(-7, 8):
                t = i * 0.125
                a = (np.pi if side > 0 else 0) + t
                for lean in (-0.055, 0.055):
                    p = [(cx + np.cos(a) * r * 0.90, y + np.sin(a) * r * 0.90), (cx + np.cos(a + lean) * r * 1.10,
                                                                                  y + np.sin(a + lean) * r * 1.10)]
                    pen.line([(u * SCALE, v * SCALE) for u, v in p], fill=255, width=max(1, int(r * 0.04 * SCALE)))
        inside = Image.new('L', self.image.size)
        ImageDraw.Draw(inside).ellipse([v * SCALE
                                        for v in (x - r * 0.985, y - r * 0.985, x + r * 0.985, y + r * 0.985)],
                                        fill=255)
        self.image.paste(seam, (0, 0), ImageChops.multiply(layer, inside))

    def finished(self):
        return self.image.resize(self.size, Image.LANCZOS)

    def save(self, path, colours=None):
        image = self.finished()
        if colours:
            image = image.quantize(colours, Image.Quantize.MEDIANCUT, dither=Image.Dither.NONE)
        image.save(path, optimize=True)


def letters(words, path, height, track=0.0, stretch=1.0):
    """The words as a grey mask, cut to the ink."""
    font = ImageFont.truetype(path, height)
    gap = track * height
    widths = [font.getlength(words[:i + 1]) - font.getlength(words[:i]) for i in range(len(words))]
    mask = Image.new('L', (int(sum(widths) + gap * len(words)) + height, height * 2))
    pen = ImageDraw.Draw(mask)
    x = height / 4
    for letter, width in zip(words, widths):
        pen.text((x, height * 0.4), letter, font=font, fill=255)
        x += width + gap
    mask = mask.crop(mask.getbbox())
    return mask.resize((int(mask.width * stretch), mask.height), Image.LANCZOS) if stretch != 1 else mask
