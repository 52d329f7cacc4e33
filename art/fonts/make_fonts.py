#!/usr/bin/python3
"""Cuts the game's typefaces out of Debian's Noto CJK and DejaVu packages (tools/install_packages --art).

Run from anywhere: art/fonts/make_fonts.py. Writes assets/ui_*.otf|ttf, assets/locale/cjk_fallback.otf, the licence texts, and
engine/text/built_in_font.ttf, which is compiled into the program and holds the signs that the others lack.
"""
import gzip
import sys
from pathlib import Path

from fontTools import subset
from fontTools.pens.ttGlyphPen import TTGlyphPen
from fontTools.ttLib import TTCollection, TTFont

ROOT = Path(__file__).resolve().parents[2]
NOTO = Path("/usr/share/fonts/opentype/noto")
DEJAVU = Path("/usr/share/fonts/truetype/dejavu")
KOREAN, CHINESE = "Noto Sans CJK KR", "Noto Sans CJK SC"

SIGNS = "·…→←↑↓↖↗↙↘↔▶◀▲▼△▽●○◎◆◇■□★☆♥♡♪✓✔Ⅰ Ⅱ Ⅲ›‹‘’“”‚„-–—−×÷±≤≥≠≈°′″€£¥₩®©™•※①②③④⑤⑥⑦⑧⑨、。「」『』《》〈〉【】〔〕〜！？：；（），．％＋－／～"
LATIN = range(0x20, 0x17F)


def characters_of(codec, lead, trail):
    """Every character of an old two-byte set: the everyday characters of a language."""
    found = set()
    for a in lead:
        for b in trail:
            try:
                found.update(bytes([a, b]).decode(codec))
            except UnicodeDecodeError:
                pass
    return {ord(c) for c in found if ord(c) > 0xFF}


def cut(font, characters, path, features=("kern", "mark", "ccmp", "liga", "palt", "locl"), scripts=("*",)):
    options = subset.Options()
    options.layout_features = list(features)
    options.layout_scripts = list(scripts)
    options.name_IDs = [0, 1, 2, 4, 5, 6, 13, 14]
    options.name_languages = [0x409]
    options.notdef_outline = True
    options.hinting = True
    options.desubroutinize = False
    options.drop_tables += ["vhea", "vmtx", "VORG", "BASE", "DSIG"]
    cutter = subset.Subsetter(options)
    cutter.populate(unicodes=characters)
    cutter.subset(font)
    path.parent.mkdir(parents=True, exist_ok=True)
    font.save(path)
    print(f"{path.relative_to(ROOT)}: {len(font.getBestCmap())} characters, {path.stat().st_size / 1e6:.2f} MB")


def face(collection, name):
    fonts = TTCollection(NOTO / collection, lazy=True).fonts
    return next(f for f in fonts if f["name"].getDebugName(1).startswith(name) and "Mono" not in f["name"].getDebugName(1))


def add_drawn_signs(font):
    """A cut stone and a padlock, which neither family has. Units of 2048 an em; outer edges clockwise."""
    def glyph(*loops):
        pen = TTGlyphPen(None)
        for loop in loops:
            pen.moveTo(loop[0])
            for point in loop[1:]:
                pen.lineTo(point)
            pen.closePath()
        return pen.glyph()

    stone = glyph([(420, 1450), (1540, 1450), (1880, 1000), (980, -80), (80, 1000)],
                  [(500, 1330), (300, 1060), (690, 1060), (820, 1330)],
                  [(940, 1330), (810, 1060), (1150, 1060), (1020, 1330)],
                  [(1140, 1330), (1270, 1060), (1660, 1060), (1460, 1330)],
                  [(330, 940), (840, 330), (690, 940)],
                  [(810, 940), (980, 250), (1150, 940)],
                  [(1270, 940), (1120, 330), (1630, 940)])
    lock = glyph([(300, 900), (420, 900), (420, 1120), (500, 1330), (680, 1450), (920, 1450), (1100, 1330), (1180, 1120),
                  (1180, 900), (1300, 900), (1300, 0), (300, 0)],
                 [(600, 900), (1000, 900), (1000, 1100), (950, 1210), (860, 1270), (740, 1270), (650, 1210), (600, 1100)],
                 [(740, 600), (740, 260), (860, 260), (860, 600)])
    order = font.getGlyphOrder()
    for name, code, shape, width in (("gem", 0x1F48E, stone, 1960), ("lock", 0x1F512, lock, 1600)):
        order = order + [name]
        font.setGlyphOrder(order)
        font["glyf"].glyphs[name] = shape
        shape.recalcBounds(font["glyf"])
        font["hmtx"].metrics[name] = (width, shape.xMin)
        for table in font["cmap"].tables:
            if table.format == 12:
                table.cmap[code] = name
    font["glyf"].glyphOrder = order
    font["maxp"].numGlyphs = len(order)


def licence(package, path):
    text = Path(f"/usr/share/doc/{package}/copyright")
    data = text.read_text() if text.exists() else gzip.open(str(text) + ".gz", "rt").read()
    path.write_text(data)


def main():
    signs = {ord(c) for c in SIGNS}
    hangul = set(range(0xAC00, 0xD7A4)) | set(range(0x3131, 0x318F))
    own = set(LATIN) | signs | hangul | {ord(c) for c in "日本語简体中文繁體"}
    for collection, name in (("Regular", "ui_font"), ("Bold", "ui_bold"), ("Black", "ui_black")):
        cut(face(f"NotoSansCJK-{collection}.ttc", KOREAN), own, ROOT / f"assets/{name}.otf", ("kern", "ccmp"), ("latn", "hang", "DFLT"))

    both = range(0xA1, 0xFF)
    far_east = (characters_of("gb2312", both, both) | characters_of("euc_jp", both, both)
                | characters_of("big5", range(0xA1, 0xC7), list(range(0x40, 0x7F)) + list(both)))
    cut(face("NotoSansCJK-Bold.ttc", CHINESE), far_east - hangul, ROOT / "assets/locale/cjk_fallback.otf", ("ccmp",), ("hani", "kana", "DFLT"))

    cut(TTFont(DEJAVU / "DejaVuSansCondensed-Bold.ttf"), set(LATIN), ROOT / "assets/ui_display.ttf", ("kern",), ("latn", "DFLT"))
    plain = TTFont(DEJAVU / "DejaVuSans.ttf")
    add_drawn_signs(plain)
    cut(plain, set(LATIN) | signs | {0x1F48E, 0x1F512, 0x2715, 0x2717}, ROOT / "engine/text/built_in_font.ttf", ("kern",), ("latn", "DFLT"))

    licence("fonts-noto-cjk", ROOT / "assets/Noto-LICENSE.txt")
    licence("fonts-dejavu-core", ROOT / "assets/DejaVu-LICENSE.txt")


if __name__ == "__main__":
    sys.exit(main())
