"""Collects who holds the rights to the libraries that the game is built on: assets/licenses.json, for the licence page.

Reads the copyright files that come with the installed Debian packages. Run it again when a library is added:
    python3 art/notices/make_licenses.py
"""
import json
import pathlib
import re

ROOT = pathlib.Path(__file__).resolve().parents[2]
COMPONENTS = {
    "SDL": "libsdl2-2.0-0", "libepoxy": "libepoxy0", "GLM": "libglm-dev", "tinygltf": "libtinygltf-dev",
    "meshoptimizer": "libmeshoptimizer-dev", "libpng": "libpng16-16", "libjpeg-turbo": "libturbojpeg0",
    "FreeType": "libfreetype6", "HarfBuzz": "libharfbuzz0b", "OpenAL Soft": "libopenal1", "Ogg": "libogg0",
    "Vorbis": "libvorbis0a", "curl": "libcurl4", "OpenSSL": "libssl3", "minizip": "libminizip1", "zlib": "zlib1g",
    "JSON for Modern C++": "nlohmann-json3-dev",
}
# What a copyright file says too much of: the program holds musl's maths alone, and Emscripten's only in a browser.
STATED_HERE = [{"name": "Emscripten", "parts": [
    {"license": "Expat", "holders": ["2010-2022 The Emscripten Authors"]},
]}, {"name": "musl", "parts": [
    {"license": "Expat", "holders": ["2005-2020 Rich Felker, et al.", "2018 Arm Limited"]},
    {"license": "SunPro", "holders": ["1993, 2004 by Sun Microsystems, Inc. All rights reserved."]},
]}]
# What stands in a source package and never in the library: packaging, build tools, demos, tests, documents.
ASIDE = re.compile(r"^(debian|builds?|cmake|docs?|doc-.*|demos?|ft2demos|examples?|tests?|perf|packages|src/tools|"
                   r"tools?|contrib|utils|m4|acinclude|scripts|projects|java|simd/.*\.inc|Xcode.*|VisualC.*|android.*|"
                   r"benchmarks?|third_party|js|gltf|extern|external|mac|win32|wasm|subprojects|src/video/haiku|"
                   r"Alc/backends/opensl\.c)(/|$)|"
                   r"\.(m4|cmake|make|sh|py|pl|1|3|md|txt|am|in|ac)$|configure|install-sh|missing|depcomp|ltmain|"
                   r"config\.(guess|sub)|compile$|ar-lib|test-driver|Makefile", re.I)


def blocks(text):
    """The paragraphs of a copyright file, as fields; a "." alone on a line is a blank line."""
    for paragraph in re.split(r"\n\s*\n", text):
        fields, name = {}, None
        for line in paragraph.splitlines():
            if line[:1].isspace():
                if name:
                    fields[name].append("" if line.strip() == "." else line.strip())
            elif ":" in line:
                name, first = line.split(":", 1)
                fields[name] = [first.strip()]
        yield fields


def read(package, texts):
    parts = {}
    stated = list(blocks(pathlib.Path(f"/usr/share/doc/{package}/copyright").read_text()))
    for fields in stated:
        files = " ".join(fields.get("Files", [])).replace(",", " ").split()
        if not files or "License" not in fields or all(ASIDE.search(name) for name in files):
            continue
        license_name = fields["License"][0]
        holders = parts.setdefault(license_name, [])
        holders += [line for line in fields.get("Copyright", []) if line and line not in holders]
        if len(fields["License"]) > 1:
            texts.setdefault(license_name, "\n".join(fields["License"][1:]).strip())
    named = re.split(r"\s+(?:and|or)\s+|,\s*(?:and\s+)?", ", ".join(parts))
    for fields in stated:  # texts that several parts share stand apart
        if "Files" not in fields and fields.get("License", [""])[0] in named:
            texts[fields["License"][0]] = "\n".join(fields["License"][1:]).strip()
    return [{"license": name, "holders": holders} for name, holders in parts.items()]


def whole(name, text):
    """Debian's files point at the long licences instead of holding them."""
    named = re.findall(r"/usr/share/common-licenses/([A-Za-z]+-?[\d.]*\d)", text) or re.findall(r"^L?GPL-[\d.]*\d",
                                                                                                name)
    for name in dict.fromkeys(named):
        text += "\n\n" + pathlib.Path("/usr/share/common-licenses", name).read_text().strip("\n")
    return text


def main():
    version = re.search(r"project\(\w+ VERSION ([\d.]+)", (ROOT / "CMakeLists.txt").read_text()).group(1)
    texts = {}
    components = [{"name": name, "parts": read(package, texts)} for name, package in COMPONENTS.items()] + STATED_HERE
    notices = {
        "name": "Mirenthal Engine",
        "version": version,
        "text": "This engine was written for this game and is a part of it. The libraries that both are built on "
                "belong to their own authors; they are listed under the engine's components.",
        "components": components,
        "texts": {name: whole(name, text) for name, text in texts.items()},
    }
    path = ROOT / "assets/licenses.json"
    path.write_text(json.dumps(notices, ensure_ascii=False, indent=1) + "\n")
    print(f"{path.name}: {len(components)} components, {len(notices['texts'])} licences, "
          f"{path.stat().st_size // 1024} KB")


if __name__ == "__main__":
    main()
