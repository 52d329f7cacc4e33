#!/usr/bin/python3
"""Cuts the game's typefaces out of Debian's packages of Noto CJK, League Spartan and DejaVu
(tools/install_packages --art).

Run from anywhere: art/fonts/make_fonts.py. Writes assets/ui_*.otf|ttf, assets/locale/cjk_fallback.otf, the licence
texts, and engine/text/built_in_font.ttf, which is compiled into the program and holds the signs that the others lack.
"""
import sys
from pathlib import Path

from fontTools import subset
from fontTools.pens.ttGlyphPen import TTGlyphPen
from fontTools.ttLib import TTCollection, TTFont
from fontTools.ttLib.scaleUpem import scale_upem

ROOT = Path(__file__).resolve().parents[2]
NOTO = Path("/usr/share/fonts/opentype/noto")
DEJAVU = Path("/usr/share/fonts/truetype/dejavu")
SPARTAN = Path("/usr/share/fonts/opentype/league-spartan")
KOREAN, CHINESE = "Noto Sans CJK KR", "Noto Sans CJK SC"

SIGNS = ("·…→←↑↓↖↗↙↘↔▶◀▲▼△▽●○◎◆◇■□★☆♥♡♪✓✔ⅠⅡⅢ›‹‘’“”‚„–—−×÷±≤≥≠≈°′″€£¥₩®©™•※①②③④⑤⑥⑦⑧⑨"
         "、。「」『』《》〈〉【】〔〕〜！？：；（），．％＋－／～")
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


def keep_forms(font, wanted):
    """Chinese characters look different from country to country. Keeps other countries' forms for the characters that
    each one writes; wanted: language system -> characters."""
    table = font["GSUB"].table
    codes = font.getBestCmap()
    for script in table.ScriptList.ScriptRecord:
        script.Script.LangSysRecord = [r for r in script.Script.LangSysRecord if r.LangSysTag.strip() in wanted]
        script.Script.LangSysCount = len(script.Script.LangSysRecord)
        for record in script.Script.LangSysRecord:
            glyphs = {codes[c] for c in wanted[record.LangSysTag.strip()] if c in codes}
            for index in record.LangSys.FeatureIndex:
                feature = table.FeatureList.FeatureRecord[index]
                for lookup in feature.Feature.LookupListIndex if feature.FeatureTag == "locl" else ():
                    for sub in table.LookupList.Lookup[lookup].SubTable:
                        sub = getattr(sub, "ExtSubTable", sub)
                        sub.mapping = {a: b for a, b in sub.mapping.items() if a in glyphs}
    return font


def cut(font, characters, path, features=("kern", "ccmp")):
    options = subset.Options()
    options.layout_features = list(features)
    options.layout_scripts = ["DFLT", "latn", "hang", "hani", "kana"]
    options.name_IDs = [0, 1, 2, 4, 5, 6, 13, 14]
    options.name_languages = [0x409]
    options.notdef_outline = True
    options.hinting = True
    options.desubroutinize = False
    options.drop_tables += ["vhea", "vmtx", "VORG", "BASE", "DSIG"]
    cutter = subset.Subsetter(options)
    cutter.populate(unicodes=characters)
    cutter.subset(font)
    font.recalcTimestamp = False  # the same file from the same sources
    path.parent.mkdir(parents=True, exist_ok=True)
    font.save(path)
    print(f"{path.relative_to(ROOT)}: {len(font.getBestCmap())} characters, {path.stat().st_size / 1e6:.2f} MB")


def face(collection, name):
    fonts = TTCollection(NOTO / collection, lazy=True).fonts
    return next(f for f in fonts if f["name"].getDebugName(1).startswith(name)
                and "Mono" not in f["name"].getDebugName(1))


def dots_on_the_line(font):
    """Korean puts "…" on the baseline and narrow; the face keeps that form behind a feature."""
    wide = font.getBestCmap()[0x2026]
    substitutions = font["GSUB"].table
    lookups = {i for f in substitutions.FeatureList.FeatureRecord if f.FeatureTag == "pwid"
               for i in f.Feature.LookupListIndex}
    tables = [getattr(t, "ExtSubTable", t) for i in lookups for t in substitutions.LookupList.Lookup[i].SubTable]
    narrow = next(t.mapping[wide] for t in tables if wide in getattr(t, "mapping", {}))
    for table in font["cmap"].tables:
        if 0x2026 in getattr(table, "cmap", {}):
            table.cmap[0x2026] = narrow
    return font


def enlarged(font, by):
    """The same face with larger letters at the same size, to stand level with Hangul."""
    em = font["head"].unitsPerEm
    scale_upem(font, round(em * by))
    font["head"].unitsPerEm = em
    top = font["CFF "].cff.topDictIndex[0]
    top.FontMatrix = [1 / em, 0, 0, 1 / em, 0, 0]
    return font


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
    lock = glyph([(300, 900), (420, 900), (420, 1120), (500, 1330), (680, 1450), (920, 1450), (1100, 1330),
                  (1180, 1120),
                  (1180, 900), (1300, 900), (1300, 0), (300, 0)],
                 [(600, 900), (1000, 900), (1000, 1100), (950, 1210), (860, 1270), (740, 1270), (650, 1210),
                  (600, 1100)],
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


def licence(package, font, title, path):
    """The copyright line inside the font, or else the package's, and the terms out of the package's longer record."""
    fields = []
    for paragraph in Path(f"/usr/share/doc/{package}/copyright").read_text().split("\n\n"):
        record, name = {}, None
        for line in paragraph.splitlines():
            if line[:1] in (" ", "\t") and name:
                record[name].append("" if line.strip() == "." else line[1:])
            elif ":" in line:
                name, value = line.split(":", 1)
                record[name] = [value.strip()]
        fields.append(record)
    own = next(r for r in fields if r.get("Files") and "*" in r["Files"])
    kind = own["License"][0]
    terms = next(r["License"] for r in fields if r.get("License", [""])[0] == kind and len(r["License"]) > 1)
    holders = font["name"].getDebugName(0).strip().splitlines()
    if not any(year in holders[0] for year in ("19", "20")):
        holders = [f"Copyright {line.strip()}" for line in own["Copyright"] if line.strip()]
    path.write_text("\n".join([title, "", *holders, "", *terms[1:]]) + "\n")


def licences():
    licence("fonts-noto-cjk", face("NotoSansCJK-Bold.ttc", KOREAN),
            "Noto Sans CJK (subsets: ui_font, ui_bold, ui_black, cjk_fallback)", ROOT / "assets/Noto-LICENSE.txt")
    licence("fonts-dejavu-core", TTFont(DEJAVU / "DejaVuSans.ttf"),
            "DejaVu Sans (subset, with two signs added)", ROOT / "assets/DejaVu-LICENSE.txt")
    licence("fonts-league-spartan", TTFont(SPARTAN / "LeagueSpartan-Black.otf"),
            "League Spartan (subset, enlarged: ui_display)", ROOT / "assets/LeagueSpartan-LICENSE.txt")


def main():
    signs = {ord(c) for c in SIGNS}
    hangul = set(range(0xAC00, 0xD7A4)) | set(range(0x3131, 0x318F))
    own = set(LATIN) | signs | hangul
    for collection, name in (("Regular", "ui_font"), ("Bold", "ui_bold"), ("Black", "ui_black")):
        cut(dots_on_the_line(face(f"NotoSansCJK-{collection}.ttc", KOREAN)), own, ROOT / f"assets/{name}.otf")

    both = range(0xA1, 0xFF)
    simplified, japanese = characters_of("gb2312", both, both), characters_of("euc_jp", both, both)
    traditional = characters_of("big5", range(0xA1, 0xC7), list(range(0x40, 0x7F)) + list(both))
    far_east = keep_forms(face("NotoSansCJK-Bold.ttc", CHINESE), {"JAN": japanese, "ZHT": traditional})
    cut(far_east, (simplified | japanese | traditional) - own, ROOT / "assets/locale/cjk_fallback.otf",
        ("locl", "ccmp"))

    # Titles and figures. Its signs come from the heavy face behind it.
    titles = enlarged(TTFont(SPARTAN / "LeagueSpartan-Black.otf"), 1.1)
    cut(titles, set(range(0x20, 0x7F)) | set(range(0xC0, 0x17F)), ROOT / "assets/ui_display.ttf")
    plain = TTFont(DEJAVU / "DejaVuSans.ttf")
    add_drawn_signs(plain)
    cut(plain, set(LATIN) | signs | {0x1F48E, 0x1F512}, ROOT / "engine/text/built_in_font.ttf")

    licences()


if __name__ == "__main__":
    sys.exit(main())
