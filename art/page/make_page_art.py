#!/usr/bin/python3
"""Makes what the game's page shows before the game is loaded (tools/install_packages --art).

Run from anywhere: art/page/make_page_art.py. Cuts the letters of the page's texts out of the game's typefaces, draws
the icon and makes the picture behind the loading bar small. Run it anew when a text of the page changes.
"""
import math
import runpy
from pathlib import Path

from fontTools import subset
from fontTools.ttLib import TTFont
from PIL import Image, ImageDraw, ImageFilter

ROOT = Path(__file__).resolve().parents[2]
PAGE, ASSETS = ROOT / "page", ROOT / "assets"
ASCII = {chr(code) for code in range(0x20, 0x7F)}
NAVY, LIGHT, RED = (12, 18, 25), (241, 238, 229), (206, 52, 67)


def letters_of_texts():
    texts = runpy.run_path(str(ROOT / "tools/make_page"))["texts"]()
    page = {letter for letter in (PAGE / "index.html").read_text() if letter.isprintable()}
    return ASCII | page | set("".join(text + "".join(others.values()) for text, others in texts.items()))


def cut(source, letters, target):
    """Writes the face with those of the letters that it has; returns the others."""
    font = TTFont(ASSETS / source)
    held = {letter for letter in letters if ord(letter) in font.getBestCmap()}
    options = subset.Options(flavor="woff2", layout_features=["kern"], hinting=False)
    cutter = subset.Subsetter(options)
    cutter.populate(unicodes=[ord(letter) for letter in held])
    cutter.subset(font)
    font.flavor = "woff2"
    font.save(PAGE / target)
    return letters - held


def ball(size):
    """A baseball at night. Phones cut the icon round: all that matters lies within four fifths."""
    scale, whole = 4, size * 4
    picture = Image.new("RGB", (whole, whole), NAVY)
    glow = Image.new("L", (whole, whole), 0)
    middle, radius = whole / 2, whole * 0.31
    ImageDraw.Draw(glow).ellipse([middle - radius * 1.25] * 2 + [middle + radius * 1.25] * 2, fill=90)
    picture.paste((58, 84, 112), mask=glow.filter(ImageFilter.GaussianBlur(whole * 0.07)))

    shade = Image.new("L", (whole, whole), 0)                        # the side away from the light
    lit, x, y = radius * 0.95, middle - whole * 0.05, middle - whole * 0.06
    ImageDraw.Draw(shade).ellipse([x - lit, y - lit, x + lit, y + lit], fill=255)
    light, dark = (Image.new("RGB", (whole, whole), colour) for colour in (LIGHT, (176, 178, 180)))
    leather = Image.composite(light, dark, shade.filter(ImageFilter.GaussianBlur(whole * 0.05)))
    drawn = ImageDraw.Draw(leather)
    for side in (-1, 1):
        centre, bend = middle + side * radius * 1.42, radius * 1.0
        drawn.ellipse([centre - bend, middle - bend, centre + bend, middle + bend], outline=RED,
                      width=round(whole * 0.008))
        for step in range(-5, 6):
            angle = math.radians(step * 11.5)
            x, y = centre - side * bend * math.cos(angle), middle + bend * math.sin(angle)
            for lean in (-1, 1):                                     # both threads of a stitch
                tip = (x + side * lean * whole * 0.030, y - whole * 0.018)
                drawn.line([(x, y), tip], fill=RED, width=round(whole * 0.012))
    mask = Image.new("L", (whole, whole), 0)
    ImageDraw.Draw(mask).ellipse([middle - radius] * 2 + [middle + radius] * 2, fill=255)
    picture.paste(leather, mask=mask)
    return picture.resize((size, size), Image.LANCZOS)


def main():
    left = cut("ui_font.otf", letters_of_texts(), "type.woff2")
    left = cut("locale/cjk_fallback.otf", left, "type_chinese.woff2")
    assert not left, f"no typeface has {left}"
    cut("ui_black.otf", set("달보린"), "type_title.woff2")
    for size in (192, 512):
        ball(size).save(PAGE / f"icon_{size}.png", optimize=True)
    evening = Image.open(ASSETS / "menu/stadium_evening.jpg").convert("RGB")
    evening.resize((1280, 720), Image.LANCZOS).save(PAGE / "evening.jpg", quality=72, progressive=True)


if __name__ == "__main__":
    main()
