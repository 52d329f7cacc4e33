#!/usr/bin/python3
"""Unpacks the game as a Windows player gets it, opens it in a window, under Wine, and the native program in another. A
newcomer enters his name in both, by mouse and keys, and must come to the same lobby; opened again, both show the same
match. Pictures of both are left in tests/out/windows.

tests/windows/check_window.py [ZIP], after tools/build_windows folder, tools/build mirenthal and
tools/install_packages --wine
"""
import os
import shutil
import subprocess
import sys
import tempfile
import time
import zipfile
from pathlib import Path

import numpy
from PIL import Image

ROOT = Path(__file__).resolve().parents[2]
OUT = ROOT / "tests/out/windows"
WIDTH, HEIGHT = 640, 360    # small: the machine draws without a graphics card
NAME_FIELD = "304", "96"
PAUSE = "2"                 # s until a field takes letters: a frame, which is long on a busy machine
PATIENCE = 600              # s until the lobby, and until both look the same, for a busy machine; else far less
ALIKE = 0.004               # how far apart the pictures are, 0 to 1; the player breathes, and Wine shows its pointer
MATCH = ["--fixed-fps", "--", "--match=P", "--hands=keys", "--match-seed=1", "--match-seconds=40"]
FIRST_PITCH = "pitching_pitch"


class Game:
    def __init__(self, name, program):
        self.name = name
        self._command = [*program, f"--size={WIDTH}x{HEIGHT}"]
        self._data = tempfile.TemporaryDirectory(prefix=f"window_check_{name}_")
        self._folder = Path(self._data.name)
        self._screen = subprocess.Popen(
            ["Xvfb", "-displayfd", "1", "-screen", "0", f"{WIDTH}x{HEIGHT}x24", "-fbdir", self._data.name],
            stdout=subprocess.PIPE, stderr=subprocess.DEVNULL, text=True)
        self._system = {**os.environ, "DISPLAY": ":" + self._screen.stdout.readline().strip(), "LANG": "en_US.UTF-8",
                        "LC_CTYPE": "C.UTF-8",     # or Wine finds no folder with a Korean name
                        "ALSOFT_DRIVERS": "null"}  # as if there were loudspeakers
        self._player = self._folder / "player"
        (OUT / f"{name}.txt").unlink(missing_ok=True)
        self._open()

    def _open(self, *switches):
        with open(OUT / f"{self.name}.txt", "a") as told:
            self._game = subprocess.Popen([*self._command, f"--user-data={self._player}", *switches],
                                          cwd=self._folder, env=self._system, stdout=told, stderr=told)

    def complaints(self):
        told = (OUT / f"{self.name}.txt").read_text(errors="replace").splitlines()
        return {line for line in told if line.startswith(("warning: ", "error: "))}

    def tells(self, text):
        """Whether it does before it ends."""
        end = time.monotonic() + PATIENCE
        while self._game.poll() is None and time.monotonic() < end:
            if text in (OUT / f"{self.name}.txt").read_text(errors="replace"):
                return True
            time.sleep(1)
        return False

    def press(self, *words):
        subprocess.run(["xdotool", *words], env=self._system, check=True)

    def picture(self):
        """What the screen shows, from the file in which it keeps it: a header, then four bytes a pixel."""
        data = (self._folder / "Xvfb_screen0").read_bytes()
        pixels = numpy.frombuffer(data[-WIDTH * HEIGHT * 4:], numpy.uint8).reshape(HEIGHT, WIDTH, 4)
        return pixels[:, :, 2::-1].copy()

    def registered(self):
        return any(b"Hangyeol" in file.read_bytes() for file in self._player.rglob("*") if file.is_file())

    def register(self):
        """Enters his name as soon as he is asked for it; the loading screen takes no keys."""
        end = time.monotonic() + PATIENCE
        while not self.registered():
            if self._game.poll() is not None:
                sys.exit(f"FAULT: {self.name}: the program has ended with {self._game.returncode}")
            if time.monotonic() > end:
                sys.exit(f"FAULT: {self.name}: nobody can enter his name")
            self.press("mousemove", *NAME_FIELD, "click", "1", "sleep", PAUSE, "key", "ctrl+a", "type", "Hangyeol")
            self.press("key", "Return", "sleep", PAUSE, "key", "ctrl+a", "type", "Winds")
            self.press("key", "Return")
            taken = time.monotonic() + 10  # once it is, the same keys would do other things
            while not self.registered() and time.monotonic() < taken:
                time.sleep(1)
        print(f"ok: {self.name}: his name is entered by mouse and keys, and kept", flush=True)

    def begin_match(self):
        """Opens the game anew, in a match that goes by its own clock and leaves a picture of each of its moments."""
        self._leave()
        self._pictures = OUT / f"{self.name}_match"
        shutil.rmtree(self._pictures, ignore_errors=True)
        self._open(*MATCH, f"--match-pictures={self._pictures}")

    def played(self):
        """The match's pictures by their names, once it is over."""
        if left := self._game.wait(PATIENCE):
            sys.exit(f"FAULT: {self.name}: the match ends with {left}; see {OUT}")
        return {file.stem: numpy.asarray(Image.open(file).convert("RGB")) for file in self._pictures.glob("*.png")}

    def _leave(self):
        self._game.terminate()
        self._game.wait()

    def close(self):
        self._leave()
        self._screen.terminate()
        self._screen.wait()
        self._data.cleanup()


def difference(one, other):
    return numpy.abs(one.astype(int) - other).mean() / 255


def lacks_nothing(games):
    native, windows = (game.complaints() for game in games)
    if lacking := sorted(windows - native):
        sys.exit("FAULT: the package lacks something:\n" + "\n".join(lacking))


def same_lobby(games):
    end = time.monotonic() + PATIENCE
    while True:
        pictures = [game.picture() for game in games]
        apart = difference(*pictures)
        if apart < ALIKE or time.monotonic() > end:
            break
        time.sleep(1)
    for game, picture in zip(games, pictures):
        Image.fromarray(picture).save(OUT / f"{game.name}.png")
    if apart >= ALIKE:
        lacks_nothing(games)
        sys.exit(f"FAULT: the lobby does not look the same: {apart:.1%} apart; see {OUT}")
    print(f"ok: both show the same lobby, {apart:.2%} apart", flush=True)


def same_match(games):
    for game in games:
        game.begin_match()
    native, windows = (game.played() for game in games)
    lacks_nothing(games)
    if FIRST_PITCH not in windows or native.keys() != windows.keys():
        sys.exit(f"FAULT: the match does not go the same way: {sorted(native)}, {sorted(windows)}")
    apart, worst = max((difference(native[name], windows[name]), name) for name in native)
    if apart >= ALIKE:
        sys.exit(f"FAULT: the match does not look the same: {worst} is {apart:.1%} apart; see {OUT}")
    print(f"ok: the first pitch is thrown, and the match looks the same, {apart:.2%} apart at most; pictures in {OUT}")


def tells_to_unpack(program):
    """Windows starts a program within a ZIP without the files beside it."""
    with tempfile.TemporaryDirectory(prefix="window_check_alone_") as folder:
        game = Game("alone", ["wine", shutil.copy(program, folder)])
        try:
            if not game.tells("there are no shaders"):
                sys.exit("FAULT: started within the ZIP, the game ends before it can tell that it must be unpacked")
        finally:
            game.close()
    print("ok: started within the ZIP, the game tells to unpack it", flush=True)


def main(archive):
    OUT.mkdir(parents=True, exist_ok=True)
    games = []
    with tempfile.TemporaryDirectory(prefix="window_check_달보린 ") as unpacked:
        zipfile.ZipFile(archive).extractall(unpacked)
        tells_to_unpack(Path(unpacked) / "Dalvorin/Dalvorin.exe")
        try:
            games.append(Game("native", [ROOT / "build/dev/mirenthal"]))
            games.append(Game("windows", ["wine", Path(unpacked) / "Dalvorin/Dalvorin.exe"]))
            for game in games:
                game.register()
            same_lobby(games)
            same_match(games)
        finally:
            for game in games:
                game.close()


if __name__ == "__main__":
    main(Path(sys.argv[1]) if len(sys.argv) > 1 else ROOT / "build/windows/Dalvorin.zip")
