#!/usr/bin/python3
"""Holds the page's pictures beside those of the native game with a page's quality: both play the same scripted runs
(scripts/runtime/scripted_runs.h), from the same seed, at full screen, and keep the same moments. Tells how far they
are apart, and leaves them in tests/out/looks as NAME_page.png and NAME_native.png. By hand, since drawing without a
graphics card takes long.

tests/page/check_looks.py [--page=FOLDER] [run ...], after tools/build_web page, tools/build mirenthal server,
tools/install_packages --browser
"""
import base64
import subprocess
import sys
import tempfile
import time
from pathlib import Path

from browser import Browser, Failed, Page
from check_page import ROOT, START, Server

OUT = ROOT / "tests/out/looks"
FULL, PHONE = (1920, 1080), (1170, 540)  # a phone's in points, two pixels each
SHOTS = "/shots"
BODY = [f"--capture-dir={SHOTS}", "--capture-character"]
PLAY = ["--hands=keys", "--match-seed=7", "--match-seconds=70", f"--match-pictures={SHOTS}"]
RUNS = {
    "park": ([f"--capture-dir={SHOTS}"], FULL),
    **{park: ([*BODY, f"--stadium={park}"], FULL) for park in ("community", "dome", "urban_night")},
    **{position: ([f"--match={position}", *PLAY], FULL) for position in ("SS", "P", "C")},
    "phone": (BODY, PHONE),
}
# The most that two pictures may differ, of 255: on average, and in the worst tile. Two software drivers that sharpen
# what is seen aslant in their own ways come to 2.7 and 8.
MEAN, TILE = 3.5, 12.0


def native(switches, size, folder, phone):
    player = Path(folder) / "player"
    player.mkdir()
    saves = "true" if phone else "false"  # then it draws as many pixels as a phone's page
    (player / "mirenthal.cfg").write_text(f"[graphics]\nquality_v042=0\nbattery_saver={saves}\n")
    shots = Path(folder) / "shots"
    switches = [switch.replace(SHOTS, str(shots)) for switch in switches]
    scale = 2 if phone else 1
    subprocess.run([ROOT / "build/dev/mirenthal", "--offscreen", "--es", "--fixed-fps=60",
                    f"--user-data={player}", f"--size={size[0] * scale}x{size[1] * scale}", "--", "--skip-warmup",
                    "--mobile-safe", *switches], check=True, stdout=subprocess.DEVNULL, timeout=START)
    return {file.stem: file.read_bytes() for file in shots.iterdir()}


def in_page(page, link, switches):
    page.start_with("--fixed-fps=60", "--", "--skip-warmup", *switches)
    page.leave_undrawn(but_scenes=True)
    page.step_frames()
    page.open(link)
    end = time.monotonic() + START
    while not page.value("document.querySelector('#cover.halted') !== null"):
        if time.monotonic() > end:
            raise Failed(f"{switches} does not end")
        page.step(30)
    names = page.value(f"Module.FS.readdir('{SHOTS}').filter(name => name.endsWith('.png'))")
    return {name[:-4]: base64.b64decode(page.value(f"""(async () => {{
        const file = new Blob([Module.FS.readFile('{SHOTS}/{name}')]);
        const read = new FileReader();
        await new Promise(done => {{ read.onload = done; read.readAsDataURL(file); }});
        return read.result.split(',')[1];
    }})()""")) for name in names}


def far_apart(browser, link, name):
    """How many moments of that run are."""
    switches, size = RUNS[name]
    phone = size == PHONE
    with tempfile.TemporaryDirectory(prefix="looks_") as data:
        own = native(switches, size, data, phone)
    page = Page(browser, *size, touch=phone)
    there = in_page(page, link, switches)
    far = 0
    for moment in sorted(own.keys() | there.keys()):
        pair = [("native", own.get(moment)), ("page", there.get(moment))]
        for who, picture in pair:
            (OUT / f"{name}_{moment}_{who}.png").write_bytes(picture or b"")
        if all(picture for _, picture in pair):
            mean, worst, where = page.apart(*(base64.b64encode(picture).decode() for _, picture in pair))
        else:
            mean, worst, where = 255, 255, "all: one of them is missing"
        ok = mean <= MEAN and worst <= TILE
        far += not ok
        print(f"{'ok' if ok else 'FAR'}: {name} {moment}: {mean:.2f} of 255, at most {worst:.1f} at {where}",
              flush=True)
    page.close()
    return far


def main(arguments):
    folders = [Path(one[7:]) for one in arguments if one.startswith("--page=")]
    runs = [one for one in arguments if not one.startswith("--")] or RUNS
    OUT.mkdir(parents=True, exist_ok=True)
    server = browser = None
    try:
        server, browser = Server((folders or [ROOT / "build/web/page"])[0]), Browser()
        return sum([far_apart(browser, server.link, name) for name in runs]) > 0
    except Failed as failure:
        print("FAULT:", failure)
        return 1
    finally:
        for one in (browser, server):
            if one:
                one.close()


if __name__ == "__main__":
    sys.exit(main(sys.argv[1:]))
