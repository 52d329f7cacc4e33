#!/usr/bin/python3
"""Opens the game's Windows program in a window, under Wine, and the native program in another. A newcomer enters his
name in both, by mouse and keys, and must come to the same lobby. Pictures of both are left in tests/out/windows.

tests/windows/check_window.py, after tools/build_windows folder, tools/build mirenthal, tools/install_packages --wine
"""
import os
import subprocess
import sys
import tempfile
import time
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


class Game:
    def __init__(self, name, command):
        self.name = name
        self._data = tempfile.TemporaryDirectory(prefix=f"window_check_{name}_")
        self._folder = Path(self._data.name)
        self._screen = subprocess.Popen(
            ["Xvfb", "-displayfd", "1", "-screen", "0", f"{WIDTH}x{HEIGHT}x24", "-fbdir", self._data.name],
            stdout=subprocess.PIPE, stderr=subprocess.DEVNULL, text=True)
        self._system = {**os.environ, "DISPLAY": ":" + self._screen.stdout.readline().strip(), "LANG": "en_US.UTF-8"}
        self._player = self._folder / "player"
        with open(OUT / f"{name}.txt", "w") as told:
            self._game = subprocess.Popen([*command, f"--size={WIDTH}x{HEIGHT}", f"--user-data={self._player}"],
                                          env=self._system, stdout=told, stderr=told)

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

    def close(self):
        for process in (self._game, self._screen):
            process.terminate()
            process.wait()
        self._data.cleanup()


def difference(one, other):
    return numpy.abs(one.astype(int) - other).mean() / 255


def main():
    OUT.mkdir(parents=True, exist_ok=True)
    games = []
    try:
        games.append(Game("native", [ROOT / "build/dev/mirenthal"]))
        games.append(Game("windows", ["wine", ROOT / "build/windows/Dalvorin/Dalvorin.exe"]))
        for game in games:
            game.register()
        end = time.monotonic() + PATIENCE
        while True:
            native, windows = pictures = [game.picture() for game in games]
            apart = difference(native, windows)
            if apart < ALIKE or time.monotonic() > end:
                break
            time.sleep(1)
        for game, picture in zip(games, pictures):
            Image.fromarray(picture).save(OUT / f"{game.name}.png")
        if apart >= ALIKE:
            sys.exit(f"FAULT: the lobby does not look the same: {apart:.1%} apart; see {OUT}")
        print(f"ok: both show the same lobby, {apart:.2%} apart; pictures in {OUT}")
    finally:
        for game in games:
            game.close()


if __name__ == "__main__":
    main()
