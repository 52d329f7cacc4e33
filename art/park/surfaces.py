"""Tiled pictures for the large surfaces of the park's pieces: walls, floors, vinyl, concrete, lawn bags.
Each function gives (colour, roughness, height in metres); `save` writes them for a ready material."""
import os
import sys
import tempfile

import numpy as np
from PIL import Image, ImageDraw, ImageFont

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), '..', 'textures'))
from imaging import hex_linear, smooth, tiling_noise, to_srgb      # noqa: E402

FOLDER = os.environ.get('ART_OUT') or tempfile.mkdtemp(prefix='park_')
DUST = hex_linear('#a07a55')


def noise(shape, seed, low, high, slope=0.0, stretch=(1.0, 1.0)):
    """Tiling noise cut to a picture that need not be square."""
    size = max(shape)
    return tiling_noise(size, seed, low, high, slope, stretch)[:shape[0], :shape[1]]


def relief(height, metres, strength=1.0):
    """Normal map of a height picture `metres` (wide, high) in size."""
    dx = (np.roll(height, -1, 1) - np.roll(height, 1, 1)) * height.shape[1] / metres[0] / 2
    dy = (np.roll(height, -1, 0) - np.roll(height, 1, 0)) * height.shape[0] / metres[1] / 2
    normal = np.stack([-dx * strength, dy * strength, np.ones_like(dx)], -1)
    return normal / np.linalg.norm(normal, axis=-1, keepdims=True) * 0.5 + 0.5


def save(name, colour, roughness=None, height=None, metres=(1, 1), metal=0.0, quality=84, strength=1.0, small=2):
    """Writes the pictures and gives the settings for kit.ready."""
    import kit

    def write(kind, picture, shrink=1):
        path = os.path.join(FOLDER, '%s_%s.png' % (name, kind))
        data = np.clip(np.rint(picture * 255), 0, 255).astype(np.uint8)
        image = Image.fromarray(data)
        if shrink > 1:
            image = image.resize((image.width // shrink, image.height // shrink), Image.BOX)
        image.save(path)
        return kit.load_picture(path, kind == 'colour')
    settings = dict(colour=write('colour', to_srgb(colour)))
    if roughness is not None:
        other = np.stack([np.ones_like(roughness), roughness, np.full_like(roughness, metal)], -1)
        settings['surface'] = write('surface', other, small)
    if height is not None:
        settings['normal'] = write('normal', relief(height, metres, strength), small if height.size > 2e6 else 1)
    return settings


def lay(colour, over, share):
    return colour + (np.asarray(over) - colour) * np.clip(share, 0, 1)[..., None]


def axes(shape, metres):
    x = (np.arange(shape[1]) + 0.5) / shape[1] * metres[0]
    y = metres[1] - (np.arange(shape[0]) + 0.5) / shape[0] * metres[1]
    return x[None, :], y[:, None]


def dugout_wall():
    """3.2 m along the wall, 2.36 m up: painted boards, above them painted concrete blocks."""
    metres, shape = (3.2, 2.36), (1536, 2048)
    x, y = axes(shape, metres)
    cloud = noise(shape, 1, 3, 120, 0.9)
    fine = noise(shape, 2, 120, 700, 0.2)
    speck = noise(shape, 3, 40, 500, 0.45)

    # Blocks, 0.4 x 0.2 m, every other course shifted by half.
    course = np.floor(y / 0.2)
    bx = (x + 0.2 * (course % 2)) / 0.4
    in_x = np.abs(bx - np.round(bx)) * 0.4
    in_y = np.abs(y / 0.2 - np.round(y / 0.2)) * 0.2
    joint = smooth(0.0085, 0.0045, np.minimum(in_x, in_y) + 0.0006 * speck)
    rng = np.random.default_rng(4)
    own = rng.normal(0, 1, (16, 8))[course.astype(int) % 16, np.floor(bx).astype(int) % 8]
    pits = smooth(1.5, 2.3, speck)
    block_height = -0.0035 * joint + 0.00045 * fine - 0.0012 * pits + 0.0004 * own
    block = hex_linear('#b7b6a6') * (1 + 0.030 * own + 0.045 * cloud + 0.025 * fine)[..., None]
    block = lay(block, hex_linear('#86857a'), 0.42 * joint + 0.5 * pits)
    # Shoulders and hands have greyed the wall over the benches; a few old drips run down.
    rubbed = smooth(0.42, 0.0, np.abs(y - 1.32) + 0.13 * cloud)
    block = lay(block, hex_linear('#7e7a6c'), 0.34 * rubbed * (0.7 + 0.3 * speck.clip(-1, 1)))
    drip = noise(shape, 7, 30, 260, 0.2, (1.0, 26.0))
    block = lay(block, hex_linear('#6f6a5c'), 0.36 * smooth(1.5, 2.6, drip) * smooth(1.1, 2.3, y))
    peeled = smooth(1.86, 1.93, 0.75 * speck + 0.62 * cloud)
    block = lay(block, hex_linear('#8d8c86') * (1 + 0.08 * fine[..., None]), peeled)
    block_height = block_height - 0.0007 * peeled
    block_rough = 0.72 + 0.10 * peeled - 0.08 * rubbed + 0.03 * fine

    # Boards, 0.1 m wide, old cream paint and bare wood under the green.
    plank = np.floor(x / 0.1).astype(int) % 32
    across = np.abs(x / 0.1 - np.floor(x / 0.1) - 0.5) * 0.1
    groove = smooth(0.0455, 0.0488, across + np.zeros(shape))
    shift = rng.integers(0, shape[0], 32)
    grain = noise(shape, 8, 14, 900, 0.25, (1.0, 30.0))
    rows = (np.arange(shape[0])[:, None] + shift[plank]) % shape[0]
    grain = grain[rows, np.arange(shape[1])[None, :]]
    tone = rng.normal(0, 1, 32)[plank]
    green = hex_linear('#2b4439') * (1 + 0.10 * tone + 0.05 * cloud + 0.03 * grain)[..., None]
    low = smooth(0.55, 0.05, y + 0 * x)
    wear = 0.62 * speck + 0.80 * cloud + 0.30 * grain + 0.9 * groove + 0.75 * low + 0.55 * smooth(0.93, 1.02, y + 0 * x)
    chipped = smooth(2.30, 2.38, wear)
    bare = smooth(2.72, 2.82, wear)
    board = lay(green, green * 1.5 + 0.02, 0.6 * smooth(1.95, 2.30, wear) * (1 - chipped))
    board = lay(board, hex_linear('#96937b') * (1 + 0.05 * grain[..., None]), chipped)
    board = lay(board, hex_linear('#8a6a48') * (1 + 0.14 * grain[..., None]), bare)
    scratch = noise(shape, 9, 60, 900, 0.0, (20.0, 1.0))
    board = lay(board, hex_linear('#64786c'), 0.40 * smooth(2.2, 2.9, scratch) * low)
    board = lay(board, hex_linear('#10160f'), 0.75 * groove)
    board_height = 0.00016 * grain - 0.0022 * groove - 0.00035 * chipped - 0.0003 * bare
    board_rough = 0.50 + 0.22 * chipped + 0.10 * bare + 0.04 * speck + 0.12 * low

    wood = (y < 1.06) & (y > 0.1) & (x > -1)
    colour = np.where(wood[..., None], board, block)
    height = np.where(wood, board_height + 0.002, block_height)
    rough = np.where(wood, board_rough, block_rough)
    skirting = y < 0.1
    base = hex_linear('#3c3d3a') * (1 + 0.06 * cloud + 0.05 * fine)[..., None]
    colour = np.where((skirting & (x > -1))[..., None], base, colour)
    rough = np.where(skirting, 0.85 + 0 * rough, rough)
    dust = smooth(0.26, 0.0, y + 0.06 * cloud + 0.035 * speck)
    colour = lay(colour, DUST, 0.36 * dust)
    shade = (1 - 0.30 * smooth(0.05, 0.0, np.abs(y - 0.1) + 0 * x)
             - 0.20 * smooth(0.10, 0.0, y - 1.05 + 0 * x) * (y > 1.05))
    return save('wall', colour * shade[..., None], rough.clip(0.3, 1), height, metres)


def dugout_floor():
    """4.22 m along, 5.4 m from the back wall (bottom) to the field: rubber tiles, clay and shells."""
    metres, shape = (4.22, 5.4), (2048, 2048)
    x, y = axes(shape, metres)
    cloud = noise(shape, 21, 2, 160, 1.0)
    fine = noise(shape, 22, 200, 900)
    speck = noise(shape, 23, 60, 700, 0.4)
    tile = metres[0] / 7
    tx, ty = x / tile, y / tile
    joint = smooth(0.0055, 0.0022, np.minimum(np.abs(tx - np.round(tx)), np.abs(ty - np.round(ty))) * tile + 0 * cloud)
    rng = np.random.default_rng(5)
    own = rng.normal(0, 1, (9, 7))[np.floor(ty).astype(int) % 9, np.floor(tx).astype(int) % 7]
    colour = hex_linear('#484e50') * (1 + 0.05 * own + 0.03 * cloud + 0.05 * fine)[..., None]
    for seed, tone, share in ((31, '#6f7a78', 2.25), (32, '#4b6a58', 2.35), (33, '#15171a', 2.2)):
        colour = lay(colour, hex_linear(tone), 0.8 * smooth(share, share + 0.25, noise(shape, seed, 300, 900)))
    colour = lay(colour, hex_linear('#0c0d0e'), 0.8 * joint)
    # Clay comes in from the field, most of all through the middle and along the rail.
    inward = smooth(1.2, 5.4, y + 0 * x)
    dust = smooth(0.3, 1.9, 1.35 * inward + 0.22 * cloud + 0.20 * speck - 0.50)
    lane = smooth(0.50, 0.1, np.abs(y - 1.85) + 0.10 * cloud)          # feet before the benches
    dust = np.maximum(0.30 * dust, 0.10 * lane * (0.6 + 0.4 * speck.clip(-1, 1)))
    prints = np.zeros(shape, np.float32)
    for _ in range(170):
        px, py, turn = rng.uniform(0, metres[0]), metres[1] * (1 - rng.random() ** 1.5 * 0.8), rng.normal(0, 0.7)
        cx, cy = int(px / metres[0] * shape[1]), int((1 - py / metres[1]) * shape[0])
        rows, cols = np.arange(cy - 70, cy + 70), np.arange(cx - 85, cx + 85)
        rows = rows[(rows >= 0) & (rows < shape[0])]
        dx = ((cols + 0.5) / shape[1] * metres[0] - px)[None]
        dy = (metres[1] - (rows + 0.5) / shape[0] * metres[1] - py)[:, None]
        u, v = dx * np.cos(turn) + dy * np.sin(turn), dy * np.cos(turn) - dx * np.sin(turn)
        sole = smooth(1.1, 0.85, np.hypot(u / (0.045 + 0.008 * np.tanh(v * 30)), v / 0.145))
        studs = smooth(0.45, 0.75, np.cos(u * 160) * np.cos(v * 120))
        spot = np.ix_(rows, cols % shape[1])
        prints[spot] = np.maximum(prints[spot], sole * (0.35 + 0.65 * studs) * rng.uniform(0.25, 0.8))
    dust = np.clip(dust + 0.24 * prints * (0.5 + 0.5 * speck.clip(-1, 1)), 0, 0.92)
    colour = lay(colour, DUST * (1 + 0.10 * fine[..., None]), dust)
    stain = smooth(1.9, 2.5, noise(shape, 24, 8, 60, 0.4))
    colour = lay(colour, hex_linear('#17140f'), 0.25 * stain)
    height = -0.0016 * joint + 0.00018 * fine + 0.0002 * speck
    # Shells of sunflower seeds and a few flattened gums, thick under the benches' front edge.
    for _ in range(750):
        px, py = rng.uniform(0, metres[0]), abs(rng.normal(1.45, 0.75)) % metres[1]
        cx, cy = int(px / metres[0] * shape[1]), int((1 - py / metres[1]) * shape[0])
        turn, long, wide = rng.uniform(0, 3.14), rng.uniform(0.0045, 0.0062), rng.uniform(0.0022, 0.003)
        rows, cols = np.arange(cy - 4, cy + 5), np.arange(cx - 4, cx + 5)
        rows = rows[(rows >= 0) & (rows < shape[0])]
        dx, dy = ((cols - cx) * metres[0] / shape[1])[None], ((cy - rows) * metres[1] / shape[0])[:, None]
        u, v = dx * np.cos(turn) + dy * np.sin(turn), dy * np.cos(turn) - dx * np.sin(turn)
        shell = smooth(1.35, 0.7, np.hypot(u / long, v / wide))
        spot = np.ix_(rows, cols % shape[1])
        tone = hex_linear('#a3967a') if rng.random() < 0.6 else hex_linear('#2b2620')
        colour[spot] = lay(colour[spot], tone * rng.uniform(0.7, 1.1), shell)
        height[spot] += 0.0012 * shell
    rough = 0.70 + 0.20 * dust - 0.25 * stain + 0.03 * fine
    return save('floor', colour, rough.clip(0.35, 1), height, metres)


def dugout_ceiling():
    """1.2 m square: folded steel deck, painted long ago; ribs run along the picture's height."""
    metres, shape = (1.2, 1.2), (512, 512)
    x, y = axes(shape, metres)
    cloud, fine = noise(shape, 41, 2, 60, 0.8), noise(shape, 42, 30, 240, 0.3)
    fold = np.abs((x / 0.15) % 1 - 0.5) * 2 + 0 * y
    rib = smooth(0.36, 0.56, fold)
    colour = hex_linear('#b4b8b0') * (1 + 0.05 * cloud + 0.03 * fine)[..., None]
    colour = lay(colour, hex_linear('#6b4a34'), 0.7 * smooth(1.9, 2.5, 0.7 * fine + 0.7 * cloud))
    colour *= (0.80 + 0.20 * rib)[..., None]
    return save('ceiling', colour, (0.62 + 0.04 * fine).clip(0, 1), 0.012 * rib, metres)


def concrete():
    """2 m square of cast concrete with formwork marks and tie holes."""
    metres, shape = (2.0, 2.0), (1024, 1024)
    x, y = axes(shape, metres)
    cloud, fine, speck = noise(shape, 51, 2, 90, 0.9), noise(shape, 52, 90, 500, 0.2), noise(shape, 53, 20, 300, 0.5)
    seam = smooth(0.004, 0.001, np.minimum(np.abs(x % 1.0 - 0.5), np.abs(y % 1.0 - 0.5)) + 0.0003 * speck)
    holes = smooth(0.013, 0.010, np.hypot((x % 1.0) - 0.25, (y % 1.0) - 0.25))
    pits = smooth(2.0, 2.4, speck)
    colour = hex_linear('#a6a59a') * (1 + 0.06 * cloud + 0.035 * fine)[..., None]
    colour = lay(colour, hex_linear('#5e5c54'), 0.5 * pits + 0.35 * seam + 0.6 * holes)
    drip = noise(shape, 54, 12, 130, 0.3, (1.0, 20.0))
    colour = lay(colour, hex_linear('#77736a'), 0.30 * smooth(1.0, 2.4, drip))
    return save('concrete', colour, (0.88 + 0.03 * fine).clip(0, 1), 0.0002 * fine - 0.002 * pits - 0.0012 * seam
                - 0.006 * holes, metres)


def planks():
    """2.4 x 0.24 m: two painted planks one above the other, grain along x."""
    metres, shape = (2.4, 0.24), (256, 2048)
    cloud = noise(shape, 61, 4, 160, 0.8)
    speck = noise(shape, 62, 40, 600, 0.4)
    grain = noise(shape, 63, 14, 900, 0.2, (24.0, 1.0))
    x, y = axes(shape, metres)
    edge = smooth(0.050, 0.060, np.abs(y % 0.12 - 0.06) + 0 * x)
    wear = 0.8 * speck + 0.45 * cloud + 0.3 * grain + 1.25 * edge
    colour = hex_linear('#2b4439') * (1 + 0.05 * cloud + 0.05 * grain)[..., None]
    colour = lay(colour, hex_linear('#a9a489'), smooth(1.75, 1.83, wear))
    colour = lay(colour, hex_linear('#94734e') * (1 + 0.15 * grain[..., None]), smooth(2.1, 2.2, wear))
    return save('planks', colour, (0.5 + 0.2 * smooth(1.75, 1.83, wear)).clip(0, 1),
                0.00015 * grain - 0.0004 * smooth(1.75, 1.83, wear), metres)


def lettering(size, bold=True):
    name = 'NanumSquareEB.ttf' if bold else 'NanumSquare_acB.ttf'
    return ImageFont.truetype('/usr/share/fonts/truetype/nanum/' + name, size)


def cards():
    """One sheet of things on the dugout's wall: line-up card (left half), notice, coach's board."""
    sheet = Image.new('RGB', (1024, 1024), '#e9e5d8')
    draw = ImageDraw.Draw(sheet)
    hand = ImageFont.truetype('/usr/share/fonts/truetype/nanum/NanumPen.ttf', 62)
    # Line-up card, left half.
    draw.rectangle((0, 0, 511, 1023), fill='#efebdf')
    draw.rectangle((24, 24, 487, 110), fill='#17324f')
    draw.text((256, 66), '오늘의 타순', font=lettering(54), fill='#f3efe2', anchor='mm')
    rng = np.random.default_rng(3)
    names = ('강도윤 6', '한서준 8', '윤태오 3', '백현우 9', '서지훈 5', '문시온 7', '조건우 4', '임재하 2', '노은찬 D')
    for i, name in enumerate(names):
        y = 168 + i * 78
        draw.line((24, y + 36, 487, y + 36), fill='#8f9aa2', width=3)
        draw.text((54, y), str(i + 1), font=lettering(40), fill='#17324f', anchor='mm')
        draw.text((110 + rng.integers(-5, 6), y + rng.integers(-4, 3)), name, font=hand, fill='#20242c', anchor='lm')
    draw.rectangle((24, 130, 487, 906), outline='#17324f', width=4)
    draw.text((40, 960), '투수  장민혁', font=hand, fill='#8a2018', anchor='lm')
    # Notice, upper right.
    draw.rectangle((512, 0, 1023, 511), fill='#d8b53a')
    draw.rectangle((536, 24, 999, 487), outline='#1b1b18', width=8)
    draw.text((768, 130), '파울볼 주의', font=lettering(78), fill='#1b1b18', anchor='mm')
    draw.text((768, 262), '공에서 눈을', font=lettering(62, False), fill='#1b1b18', anchor='mm')
    draw.text((768, 342), '떼지 마세요', font=lettering(62, False), fill='#1b1b18', anchor='mm')
    # Field with magnets for the fielders, lower right.
    draw.rectangle((512, 512, 1023, 1023), fill='#2f4a3d')
    draw.rectangle((520, 520, 1015, 1015), outline='#8c6a45', width=16)
    draw.pieslice((560, 560, 976, 976), 225, 315, outline='#e6e2d4', width=5)
    draw.line([(768, 968), (621, 621)], fill='#e6e2d4', width=5)
    draw.line([(768, 968), (915, 621)], fill='#e6e2d4', width=5)
    draw.line([(768, 968), (838, 866), (768, 764), (698, 866), (768, 968)], fill='#e6e2d4', width=5)
    for x, y in ((768, 870), (768, 946), (846, 838), (812, 768), (690, 838), (726, 764), (668, 690), (768, 640),
                 (866, 690)):
        draw.ellipse((x - 13, y - 13, x + 13, y + 13), fill='#c23a2b' if rng.random() < 0.7 else '#e0b23c')
    draw.line([(866, 690), (900, 730), (890, 716)], fill='#e6e2d4', width=4)
    linear = np.asarray(sheet, np.float32) / 255
    linear = np.where(linear <= 0.04045, linear / 12.92, ((linear + 0.055) / 1.055) ** 2.4)
    worn = noise((1024, 1024), 71, 4, 300, 0.7)
    linear = lay(linear * (1 + 0.03 * worn[..., None]), DUST, 0.16 * smooth(0.4, 2.0, worn))
    return save('cards', linear, None, None)


def cooler_label():
    sheet = Image.new('RGB', (384, 256), '#1d4a7c')
    draw = ImageDraw.Draw(sheet)
    draw.rectangle((0, 0, 383, 18), fill='#e9e5d8')
    draw.rectangle((0, 237, 383, 255), fill='#e9e5d8')
    draw.ellipse((62, 108, 142, 198), fill='#e9e5d8')
    draw.polygon([(102, 46), (66, 134), (138, 134)], fill='#e9e5d8')
    draw.text((258, 128), '물', font=lettering(150), fill='#e9e5d8', anchor='mm')
    worn = noise((256, 384), 75, 4, 150, 0.7)
    linear = np.asarray(sheet, np.float32) / 255
    linear = np.where(linear <= 0.04045, linear / 12.92, ((linear + 0.055) / 1.055) ** 2.4)
    return save('label', lay(linear, hex_linear('#c9541c'), 0.8 * smooth(1.6, 1.8, worn)))


def vinyl():
    """1 m square of padded-wall vinyl; nothing in it shows a stretch."""
    shape = (512, 512)
    cloud, fine = noise(shape, 81, 1, 20, 0.7), noise(shape, 82, 60, 250, 0.2)
    colour = hex_linear('#2c4c3b') * (1 + 0.018 * cloud + 0.035 * fine)[..., None]
    colour = lay(colour, hex_linear('#55604f'), 0.03 * smooth(0.8, 2.4, 0.7 * cloud + 0.5 * fine))
    return save('vinyl', colour, (0.74 + 0.03 * fine + 0.03 * cloud).clip(0, 1), None)


def stitches(along, off, pitch=0.0045, thread=0.0011):
    """A row of stitches: `along` the seam and `off` it, in metres."""
    return smooth(thread, thread * 0.5, np.abs(off)) * smooth(0.30, 0.38, np.abs(along / pitch % 1 - 0.5) * -1 + 0.80)


def veil(shape, seed, more):
    """Dust rubbed into a white thing: soft clouds, broken only by the finest grain. `more` raises it by place."""
    soft = 0.62 * noise(shape, seed, 2, 70, 0.95, (1.0, 1.7))
    grain = noise(shape, seed + 1, 150, 500)
    return smooth(-1.5, 3.0, soft + more) * (1 + 0.16 * grain)


def scuffs(shape, metres, seed, count, long, wide):
    """Smears left by spikes and soles: short strokes, each broken up by the grain."""
    rng = np.random.default_rng(seed)
    x, y = axes(shape, metres)
    out = np.zeros(shape, np.float32)
    rough = noise(shape, seed + 1, 60, 400, 0.3)
    for _ in range(count):
        px, py, turn = rng.uniform(0, metres[0]), rng.uniform(0, metres[1]), rng.uniform(0, np.pi)
        u = (x - px) * np.cos(turn) + (y - py) * np.sin(turn)
        v = (y - py) * np.cos(turn) - (x - px) * np.sin(turn) + rng.normal(0, 4) * u * u
        stroke = smooth(1.2, 0.3, np.hypot(u / (long * rng.uniform(0.4, 1.3)), v / (wide * rng.uniform(0.5, 1.4)))
                        + 0.35 * rough)
        out = np.maximum(out, stroke * rng.uniform(0.35, 1))
    return out


def base_bag(number):
    """The whole canvas sheet of a base, sides included, 0.5 m square. Bag 3 has seen most."""
    used = (0.55, 0.95, 0.75)[number - 1]
    metres, shape = (0.5, 0.5), (1024, 1024)
    x, y = axes(shape, metres)
    seed = 100 * number
    cloud, speck = noise(shape, seed, 3, 90, 0.8), noise(shape, seed + 1, 30, 500, 0.5)
    weave = np.sin(x * 2 * np.pi / 0.0021) * np.sin(y * 2 * np.pi / 0.0021) + 0.4 * noise(shape, seed + 2, 200, 500)
    cx, cy = np.abs(x - 0.25), np.abs(y - 0.25)
    edge = np.maximum(cx, cy)
    colour = hex_linear('#e9e4d6') * (1 + 0.03 * cloud + 0.020 * weave)[..., None]
    # Two seams round the top, one across the middle of each side, quilting in the field.
    seams = np.zeros(shape, np.float32)
    pull = np.zeros(shape, np.float32)
    for at in (0.158, 0.165):
        off, along = edge - at, np.where(cx > cy, y, x)
        seams = np.maximum(seams, stitches(along, off))
        pull = np.maximum(pull, np.exp(-(off / 0.0035) ** 2))
    for a, b in ((x, y), (y, x)):
        for at in (0.19, 0.31):
            inside = smooth(0.160, 0.156, edge)
            seams = np.maximum(seams, stitches(b + 0 * a, a - at + 0 * b) * inside)
            pull = np.maximum(pull, np.exp(-((a - at + 0 * b) / 0.0045) ** 2) * inside)
    colour = lay(colour, hex_linear('#b9b2a0'), 0.28 * pull)
    colour = lay(colour, hex_linear('#f4f0e4'), 0.8 * seams)
    colour = lay(colour, hex_linear('#8c877a'), 0.30 * used * veil(shape, seed + 9, 0.0))
    # Clay is rubbed in as a veil that thickens towards the ground, with smears where people slid.
    dusty = veil(shape, seed + 11, 0.35 * pull + 22 * np.maximum(edge - 0.185, 0) + 1.3 * used - 0.5)
    colour = lay(colour, hex_linear('#a5724b'), (0.30 + 0.32 * used) * dusty)
    smear = scuffs(shape, metres, seed + 3, int(34 * used), 0.085, 0.016)
    colour = lay(colour, hex_linear('#a06c46'), 0.50 * used * smear * (0.75 + 0.25 * weave.clip(-1, 1)))
    colour = lay(colour, hex_linear('#3e3a34'),
                 0.45 * used * scuffs(shape, metres, seed + 5, int(24 * used), 0.035, 0.0020))
    height = 0.00004 * weave + 0.0004 * seams - 0.0016 * pull + 0.0009 * noise(shape, seed + 7, 5, 22)
    return save('base', colour, (0.80 + 0.04 * speck).clip(0, 1), height, metres, quality=86)


def home_plate():
    """0.5 m square, the plate's back point at the middle of the lower edge (0.035 m up)."""
    metres, shape = (0.5, 0.5), (1024, 1024)
    x, y = axes(shape, metres)
    px, pz = x - 0.25, y - 0.035                      # pz towards the pitcher
    inside = np.minimum(np.minimum(0.2159 - np.abs(px), 0.4318 - pz), (pz - np.abs(px)) * 0.7071)
    cloud, speck = noise(shape, 201, 3, 90, 0.8), noise(shape, 202, 30, 500, 0.5)
    fine = noise(shape, 203, 150, 500)
    colour = hex_linear('#e4e0d3') * (1 + 0.03 * cloud + 0.015 * fine)[..., None]
    colour = lay(colour, hex_linear('#8f8675'), 0.26 * veil(shape, 213, 0.0))
    clay = veil(shape, 211, 1.5 * smooth(0.07, 0.0, inside))
    colour = lay(colour, hex_linear('#a87650'), 0.50 * clay)
    colour = lay(colour, hex_linear('#a87650'), 0.42 * scuffs(shape, metres, 204, 30, 0.11, 0.014))
    colour = lay(colour, hex_linear('#34312c'), 0.42 * scuffs(shape, metres, 206, 40, 0.04, 0.0018))
    black = smooth(0.0006, -0.0006, inside - 0.0015)
    colour = lay(colour, hex_linear('#1b1a19') * (1 + 0.2 * fine[..., None]), black)
    colour = lay(colour, DUST, black * 0.55 * smooth(0.2, 1.8, speck + cloud))
    height = 0.00006 * fine - 0.0005 * scuffs(shape, metres, 206, 40, 0.04, 0.0018)
    return save('plate', colour, (0.62 + 0.10 * clay + 0.03 * speck).clip(0, 1), height, metres, quality=88)


def pitching_rubber():
    """0.72 x 0.26 m: the slab with its sides folded out."""
    metres, shape = (0.72, 0.26), (370, 1024)
    x, y = axes(shape, metres)
    cloud, speck = noise(shape, 221, 4, 120, 0.8), noise(shape, 222, 40, 500, 0.5)
    edge = np.maximum(np.abs(x - 0.36) - 0.305, np.abs(y - 0.13) - 0.0762)
    colour = hex_linear('#e2ddcf') * (1 + 0.03 * cloud)[..., None]
    toe = np.exp(-((x - 0.36) / 0.13) ** 2) * smooth(0.16, 0.20, y + 0 * x)
    clay = veil(shape, 231, 2.6 * smooth(-0.03, 0.006, edge) + 1.1 * toe - 0.2)
    colour = lay(colour, hex_linear('#a26f49'), 0.86 * clay)
    colour = lay(colour, hex_linear('#4a4238'), 0.45 * scuffs(shape, metres, 224, 34, 0.05, 0.002))
    return save('rubber', colour, (0.66 + 0.12 * clay).clip(0, 1), 0.00010 * speck + 0.0004 * clay, metres, quality=88)


def net(name, tone, cell, line, alpha=0.95, diamond=False):
    """A square of 8 x 8 meshes with transparency; `line` and `cell` in pixels. Blended, it never flickers."""
    import kit
    size = cell * 8
    y, x = np.mgrid[0:size, 0:size] + 0.5
    if diamond:
        x, y = (x + y) / 2, (x - y) / 2
    off = np.minimum(np.abs((x / cell) % 1 - 0.5), np.abs((y / cell) % 1 - 0.5)) * cell
    cover = np.clip(line / 2 - off + 0.5, 0, 1) * alpha
    picture = np.empty((size, size, 4), np.float32)
    picture[..., :3] = [int(tone[i:i + 2], 16) / 255 for i in (1, 3, 5)]
    picture[..., 3] = cover
    path = os.path.join(FOLDER, name + '.png')
    Image.fromarray(np.rint(picture * 255).astype(np.uint8)).save(path)
    print(name, 'covers %.0f %%' % (100 * cover.mean()))
    return dict(colour=kit.load_picture(path), blend=True, two_sided=True)
