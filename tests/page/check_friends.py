#!/usr/bin/python3
"""Two friends play on the game's page, each in a browser of his own: a whole match from the link to the result and back
to the lobby; then another one, in which one loses his connection, one looks away, one loads his page anew, and one
leaves for good.

tests/page/check_friends.py [PAGE_FOLDER], after tools/build_web page, tools/build server and
tools/install_packages --browser
"""
import sys
import time
from pathlib import Path

from browser import Browser, Failed
from check_page import OUT, ROOT, START, Server, check, check_soon
from check_use import meet, opened, press_on, registered

HASTE = 3       # times as fast as people play; what a busy machine can do
MATCH = 2400    # s at most
PLAYER = (ROOT / "tests/page/friend.js").read_text()
RESTORING, GONE, PAUSED = "연결 복구 중", "친구의 연결이 끊어졌습니다", "친구가 일시정지 중"


def plays(page, haste=1):
    page.value(f"{PLAYER}; {f'hasten({haste});' if haste != 1 else ''} play({haste})")


def word(page, begins):
    return next((text for one in page.seen() for text in one["texts"] if text.startswith(begins)), None)


def reason(page):
    """Why his match waits; "" while it does not, none where there is no match."""
    badge = word(page, "협동  ")
    return badge and badge.partition(" · ")[2]


def go_on(catcher):
    """Until he sees a further pitch. While their team bats he reads none."""
    before = int(catcher.wait(r"투구 \d+  ·.*", 300).split()[1])
    check_soon(lambda: int((word(catcher, "투구 ") or "투구 -1").split()[1]) > before, "they go on", 300)


def whole_match(pitcher, catcher):
    meet(pitcher, catcher)
    for page in (pitcher, catcher):
        plays(page, HASTE)
    results = [page.wait(r"경기 종료  \d+ : \d+", MATCH) for page in (pitcher, catcher)]
    counts = [page.wait(r"투구 \d+개  포구 \d+회  블로킹 \d+회") for page in (pitcher, catcher)]
    check(results[0] == results[1] and counts[0] == counts[1], f"both read how it went: {results[0]}, {counts[0]}")
    for name, page in (("pitcher", pitcher), ("catcher", catcher)):
        page.picture(OUT / f"friends_result_{name}.png")
        press_on(page, "메인으로")
        page.wait("게임 시작   ›")
        check(page.find("500") and not page.find("경기 이어하기"), f"the {name} is in the lobby, as he was before")


def interrupted_match(pitcher, catcher, link):
    code = meet(pitcher, catcher)
    for page in (pitcher, catcher):
        plays(page)
    go_on(catcher)
    for one, other in ((pitcher, catcher), (catcher, pitcher)):
        one.offline(True)
        check_soon(lambda: (reason(one), reason(other)) == (RESTORING, GONE), "both read whose connection is lost")
        time.sleep(12)  # longer than the server keeps his seat
        one.offline(False)
        check_soon(lambda: reason(one) == reason(other) == "", "it comes back")
        go_on(catcher)
        one.value("rest(true)")
        with one.covered():
            check_soon(lambda: reason(other) == GONE, "who looks away is waited for")
            time.sleep(15)
        check_soon(lambda: reason(other) == PAUSED, "he finds his match paused")
        one.press("경기 계속")
        check_soon(lambda: reason(one) == reason(other) == "", "one press, as soon as he is back, and it goes on")
        one.value("rest(false)")
        go_on(catcher)
    catcher.open(link)
    check_soon(lambda: reason(pitcher) == GONE, "the catcher loads his page anew")
    meet(None, catcher, code)
    plays(catcher)
    check_soon(lambda: reason(pitcher) == "", "and comes back by the same code", START)
    go_on(catcher)
    pitcher.close()
    catcher.wait("로비로", START)
    press_on(catcher, "로비로")
    catcher.wait("게임 시작   ›")
    check(True, "when the pitcher has closed his tab, the other leaves through the pause")


def main(folder):
    OUT.mkdir(parents=True, exist_ok=True)
    started = time.monotonic()
    open_ones = []
    try:
        open_ones.append(server := Server(folder))
        browsers = [Browser(), Browser()]
        open_ones += browsers
        pages = [registered(browser, server.link, name) for browser, name in zip(browsers, ("한결", "단비"))]
        whole_match(*pages)
        for page in pages:
            check(not page.troubles(), f"nothing to complain of {page.troubles() or ''}")
            page.close()
        interrupted_match(*(opened(browser, server.link) for browser in browsers), server.link)
    except Failed as failure:
        print("FAULT:", failure)
        return 1
    finally:
        for one in reversed(open_ones):
            one.close()
        print(f"{time.monotonic() - started:.0f} s; pictures in {OUT}")
    return 0


if __name__ == "__main__":
    sys.exit(main(Path(sys.argv[1]) if len(sys.argv) > 1 else ROOT / "build/web/page"))
