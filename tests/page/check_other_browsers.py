#!/usr/bin/python3
"""Opens the game's page in Firefox and in WebKit, as a newcomer does, up to his first pitch; leaves the pictures in
tests/out/page. By hand, when the page has changed: some minutes.

tests/page/check_other_browsers.py [PAGE_FOLDER], after tools/build_web page, tools/build server,
tools/install_packages --other-browsers
"""
import sys
import time
from pathlib import Path

from browser import Failed
from check_page import OUT, ROOT, START, Server, check, grass, pitch
from other_browser import Firefox, WebKit


def newcomer(kind, link):
    name, page = kind.__name__, kind()
    try:
        page.open(link)
        page.wait("닉네임", START)
        for field, text in (("닉네임", "Han"), ("팀 이름", "Wind")):
            page.enter_field(field)
            page.type(text)
            page.wait(text)
        page.press("선수 등록")
        page.wait("게임 시작   ›")
        page.picture(OUT / f"{name}_lobby.png")
        for text in ("게임 시작   ›", "단판 경기", "투수", "경기 입장", "경기 시작", "나중에"):
            page.press(text, START)
        page.wait("투구 0 .*", START)
        lawn = grass(page.colours(page.picture(OUT / f"{name}_match.png")))
        check(lawn > 0.15, f"{name}: the park is seen: {lawn:.0%} of the picture is lawn")
        pitch(page, 1, lambda: page.type(" "))
        check(True, "and the first pitch is thrown")
    finally:
        page.close()


def main(folder):
    started, server = time.monotonic(), Server(folder)
    OUT.mkdir(parents=True, exist_ok=True)
    try:
        for kind in (Firefox, WebKit):
            newcomer(kind, server.link)
    except Failed as failure:
        print("FAULT:", failure)
        return 1
    finally:
        server.close()
        print(f"{time.monotonic() - started:.0f} s")
    return 0


if __name__ == "__main__":
    sys.exit(main(Path(sys.argv[1]) if len(sys.argv) > 1 else ROOT / "build/web/page"))
