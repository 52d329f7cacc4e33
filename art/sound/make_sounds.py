#!/usr/bin/python3
"""Makes every sound of the game: make_sounds.py [impacts|crowd|music|voices ...]

Needs python3-scipy, vorbis-tools and, for the voices, espeak-ng. The same scripts give the
same sounds again. Files go to assets/audio of the project.
"""
import os
import sys
import time

os.environ.setdefault("OPENBLAS_NUM_THREADS", "1")
sys.dont_write_bytecode = True


def main():
    root = os.path.abspath(os.path.join(os.path.dirname(__file__), "..", ".."))
    for name in sys.argv[1:] or ["impacts", "crowd", "music", "voices"]:
        start = time.time()
        __import__(name).make(root)
        print(f"{name}: {time.time() - start:.0f} s")


if __name__ == "__main__":
    main()
