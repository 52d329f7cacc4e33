#!/usr/bin/python3
"""Holds the page's pictures beside the native game's: both play the same scripted runs (scripts/runtime/scripted_runs.h)
from the same seed, at full screen, and keep the same moments. Tells how far they are apart, and leaves them in
tests/out/looks as NAME_page.png and NAME_native.png.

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
PLAY = ["--hands=keys", "--match-seed=7", f"--match-pictures={SHOTS}"]
RUNS = {
    "park": ([f"--capture-dir={SHOTS}"], FULL),
    **{park: ([f"--capture-dir={SHOTS}", f"--stadium={park}"], FULL) for park in ("community", "dome", "urban_night")},
    "shortstop": (["--match=SS", *PLAY], FULL),
    "pitcher": (["--match=P", *PLAY], FULL),
    "catcher": (["--match=C", *PLAY], FULL),
    "centre": (["--match=CF", *PLAY], FULL),
    "phone": ([f"--capture-dir={SHOTS}"], PHONE),
}
# The most that two pictures may differ: on average, and in the worst of 32 x 18 tiles, of 255.
MEAN, TILE = 2.0, 24.0


def native(switches, size, folder, phone):
    player = Path(folder) / "player"
    player.mkdir()
    if phone:
        (player / "settings.cfg").write_text("[graphics]\nbattery_saver=true\n")
    shots = Path(folder) / "shots"
    switches = [switch.replace(SHOTS, str(shots)) for switch in switches]
    scale = 2 if phone else 1
    subprocess.run([ROOT / "build/dev/mirenthal", "--offscreen", "--fixed-fps=60", f"--user-data={player}",
                    f"--size={size[0] * scale}x{size[1] * scale}", "--", "--skip-warmup", *switches],
                   check=True, stdout=subprocess.DEVNULL, timeout=START)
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


def main(arguments):
    folder = ROOT / "build/web/page"
    asked = []
    for argument in arguments:
        if argument.startswith("--page="):
            folder = Path(argument[7:])
        else:
            asked.append(argument)
    OUT.mkdir(parents=True, exist_ok=True)
    server = browser = None
    far = 0
    try:
        server, browser = Server(folder), Browser()
        for name in asked or RUNS:
            switches, size = RUNS[name]
            phone = size == PHONE
            with tempfile.TemporaryDirectory(prefix="looks_") as data:
                own = native(switches, size, data, phone)
            page = Page(browser, *size, touch=phone)
            there = in_page(page, server.link, switches)
            for moment in sorted(own.keys() | there.keys()):
                for who, pictures in (("native", own), ("page", there)):
                    if moment in pictures:
                        (OUT / f"{name}_{moment}_{who}.png").write_bytes(pictures[moment])
                if not (moment in own and moment in there):
                    print(f"FAR: {name} {moment} is only in {'the page' if moment in there else 'the native game'}")
                    far += 1
                    continue
                mean, worst, where = page.apart(*(base64.b64encode(one[moment]).decode() for one in (own, there)))
                too_far = mean > MEAN or worst > TILE
                far += too_far
                print(f"{'FAR' if too_far else 'ok'}: {name} {moment}: {mean:.2f} of 255, at most {worst:.1f} at {where}",
                      flush=True)
            page.close()
    except Failed as failure:
        print("FAULT:", failure)
        return 1
    finally:
        for one in (browser, server):
            if one:
                one.close()
    return far > 0


if __name__ == "__main__":
    sys.exit(main(sys.argv[1:]))
