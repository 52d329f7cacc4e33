#!/usr/bin/python3
"""Opens the game's page in a real browser as people do: a newcomer by mouse and keys, from the link to the first pitch,
with a connection that breaks on the way; then anew, with the same player, by finger at a phone's size, lying and held
upright. Looks at what is drawn, and leaves the pictures in tests/out/page.

tests/page/check_page.py [PAGE_FOLDER], after tools/build_web page, tools/build server, tools/install_packages --browser
"""
import re
import subprocess
import sys
import tempfile
import time
from pathlib import Path

from browser import Browser, Failed, Page

ROOT = Path(__file__).resolve().parents[2]
OUT = ROOT / "tests/out/page"
WINDOW, PHONE = (640, 360), (720, 332)  # small: the machine draws without a graphics card
MOST = 16e6                             # bytes to load until the lobby
HELD = 350e6                            # bytes that a match may take of the device; it takes some 300
START = 900                             # s until the lobby or a match, for a busy machine; else far less


def check(holds, what):
    if not holds:
        raise Failed(what)
    print("ok:", what, flush=True)


def check_soon(holds, what, seconds=120):
    end = time.monotonic() + seconds
    while not (held := holds()) and time.monotonic() < end:
        time.sleep(0.2)
    check(held, what)


class Server:
    def __init__(self, page, port=0):
        self._data = tempfile.TemporaryDirectory(prefix="page_check_")
        self._process = subprocess.Popen(
            [ROOT / "build/dev/server", "--plain", f"--port={port}", "--lobby-port=0", f"--page={page}",
             f"--data={self._data.name}"], stdout=subprocess.PIPE, stderr=subprocess.STDOUT, text=True)
        told = ""
        for line in self._process.stdout:
            told += line
            if found := re.search(r"http://127\.0\.0\.1:\d+/", line):
                self.link = found[0]
                return
        raise Failed(f"the server does not start: {told}")

    def close(self):
        self._process.terminate()
        self._process.wait(20)
        self._data.cleanup()


def grass(colours):
    """The share of the picture that is lawn."""
    fields = [colour for row in colours for colour in row]
    return sum(green > 1.08 * red and green > 1.25 * blue and green > 40 for red, green, blue in fields) / len(fields)


def differs(one, other):
    """How much two pictures differ, 0 to 1."""
    first, second = ([part for row in colours for colour in row for part in colour] for colours in (one, other))
    return sum(abs(a - b) for a, b in zip(first, second)) / len(first) / 255


class Visit:
    def __init__(self, browser, name, size, touch=False):
        self.name, self.page = name, Page(browser, *size, touch=touch)
        self._pictures = 0

    def look(self, what):
        self._pictures += 1
        return self.page.colours(self.page.picture(OUT / f"{self.name}_{self._pictures}_{what}.png"))

    def leave(self):
        troubles = self.page.troubles()
        self.page.close()
        check(not troubles, f"{self.name}: the page has nothing to complain of {troubles or ''}")


def newcomer(browser, link):
    visit = Visit(browser, "newcomer", WINDOW)
    page = visit.page
    page.start_with("--", "--skip-warmup")
    page.block("*/later_*")
    page.listen()
    page.watch()
    page.open(link)
    page.wait("닉네임", START)
    check(page.loudness() is None, "it is silent until something is pressed")
    came = page.value("performance.getEntriesByType('resource').reduce((sum, one) => sum + one.encodedBodySize, 0)")
    check(10e6 < came < MOST, f"{came / 1e6:.1f} MB are loaded until the lobby")
    page.enter_field("닉네임")
    empty = visit.look("registration")
    page.compose(["ㅎ", "하", "한"])
    page.compose(["ㄱ", "겨", "결"])
    page.wait("한결")
    page.enter_field("팀 이름")
    page.compose(["바람골"])
    page.wait("바람골")
    check(page.find("닉네임")["texts"] == ["한결"], "Korean letters are typed")
    check(differs(empty, visit.look("named")) > 0.0005, "and drawn")
    page.press("선수 등록")
    page.wait("게임 시작   ›")
    visit.look("lobby")
    the_rest_comes(visit)
    music_plays(page)
    first_pitch(visit)
    unpacked = page.value("unpacked")
    check(unpacked > 0, f"a worker has unpacked the pictures: {unpacked}")
    visit.leave()


def the_rest_comes(visit):
    page = visit.page
    page.press("훈련장")
    page.wait("다운로드가 중단됐습니다.*")
    visit.look("interrupted")
    page.press("로비로")
    page.wait("게임 시작   ›")
    page.press("훈련장")
    page.block()
    page.wait("타격", START)
    check(True, "what the lobby does without comes once there is a connection again")
    page.key("Escape", "Escape", 27)
    page.wait("게임 시작   ›")


def music_plays(page):
    check_soon(lambda: (page.loudness() or 0) > 0.01, "music is heard in the lobby")
    with page.covered():
        check_soon(lambda: page.loudness() is None, "not while another tab is seen")
    check_soon(lambda: (page.loudness() or 0) > 0.01, "and then again")


def mouse_looks(page):
    """In the drills before a first match, which are played from one's own eyes."""
    def captured():
        return page.value("document.pointerLockElement !== null")

    def clicked():
        page.touch(WINDOW[0] / 2, WINDOW[1] / 2)
        return captured()

    page.wait("나중에", START)
    for what in ("a click captures the mouse", "another click takes it again"):
        check_soon(clicked, what)
        page.key("Escape", "Escape", 27)
        check_soon(lambda: not captured(), "Esc frees it")


def pitch(page, number, press):
    """Presses until that pitch is thrown: to begin, to wind up, to let go. Who fields it reads no number."""
    page.wait(f"투구 {number} .*|포구", START, meanwhile=press)


def first_pitch(visit):
    """He pitches himself: only who does, or who catches, reads how many pitches there were."""
    page = visit.page
    for text in ("게임 시작   ›", "단판 경기", "투수", "경기 입장", "경기 시작"):
        page.press(text)
    mouse_looks(page)
    page.press("나중에")
    page.wait("투구 0 .*", START)
    before = visit.look("match")
    lawn = grass(before)
    check(lawn > 0.15, f"the park is seen: {lawn:.0%} of the picture is lawn")
    held = page.held()
    check(100e6 < held < HELD, f"the match takes {held / 1e6:.0f} MB of the device")
    pitch(page, 1, lambda: page.key(" ", "Space", 32))
    moved = differs(before, visit.look("pitch"))
    check(moved > 0.001, f"the first pitch is thrown, and the picture moves: {moved:.2%}")


def on_a_phone(browser, link):
    visit = Visit(browser, "phone", PHONE, touch=True)  # with two pixels a point
    page = visit.page
    page.start_with("--", "--skip-warmup")
    page.watch()
    page.open(link)
    page.wait("게임 시작   ›", START)
    check(page.find("한결"), "the player is there again")
    visit.look("lobby")
    page.press("훈련장")
    page.wait("타격")
    visit.look("training")
    check(True, "a finger leads from page to page")
    page.press("뒤로")
    keyboard_opens(visit)
    match_goes_on(visit)
    whole_screen(visit)
    visit.leave()


def whole_screen(visit):
    page = visit.page
    full = "matchMedia('(display-mode: fullscreen)').matches"
    check(page.value(full), "a touch gives it the whole screen")
    page.value("document.exitFullscreen()")  # as the way back does
    check_soon(lambda: not page.value(full), "which can be left")
    page.touch(1, 1)
    check_soon(lambda: page.value(full), "until the next touch")

    asks = "getComputedStyle(document.getElementById('upright')).display !== 'none'"
    check(not page.value(asks), "lying it asks for nothing")
    page.size(*reversed(PHONE))
    check_soon(lambda: page.value(asks), "held upright it asks to be turned")
    visit.look("upright")
    page.ask("Emulation.setDeviceMetricsOverride", width=640, height=800, screenWidth=1280, screenHeight=800, mobile=True,
             deviceScaleFactor=1)
    check_soon(lambda: not page.value(asks), "not where it has half of a tablet's screen")

    page.value("""{
        const real = Object.getOwnPropertyDescriptor(MediaQueryList.prototype, 'matches').get;
        Object.defineProperty(MediaQueryList.prototype, 'matches',
                              { get() { return this.media !== '(pointer: coarse)' && real.call(this); } });
        if (document.fullscreenElement) document.exitFullscreen();
    }""")
    check_soon(lambda: not page.value(full), "the whole screen is given back")
    page.touch(1, 1)
    time.sleep(1)
    check(not page.value(full), "and a computer whose screen is touched keeps its window")


def keyboard_opens(visit):
    """A phone opens it only for a field that gets the focus within the touch, and keeps it."""
    page = visit.page
    page.press("친구")
    page.press("친구와 배터리 플레이")
    page.press("친구의 초대 코드")
    focus = page.value("keyboard")
    check(focus == ["touchend"], f"a touched field opens the phone's keyboard: {focus}")
    page.compose(["ABCD"])
    page.wait("ABCD")
    visit.look("typed")
    page.press("메인으로")
    page.wait("게임 시작   ›")


def match_goes_on(visit):
    """The one that was left, by touch."""
    page = visit.page
    page.press("경기 이어하기")
    pitches = int(page.wait(r"투구 \d+ .*", START).split()[1])
    button = page.find("투구")
    visit.look("match")
    pitch(page, pitches + 1, lambda: page.touch(button["x"], button["y"]))
    visit.look("pitch")
    check(True, "his match goes on, and a finger throws the next pitch")


def run(*checks):
    """All of them, each with a browser and the page's link; the exit code. The page's folder may be named."""
    started = time.monotonic()
    server = browser = None
    try:
        server = Server(Path(sys.argv[1]) if len(sys.argv) > 1 else ROOT / "build/web/page")
        browser = Browser()
        for one in checks:
            one(browser, server.link)
    except Failed as failure:
        print("FAULT:", failure)
        return 1
    finally:
        for one in (browser, server):
            if one:
                one.close()
        print(f"{time.monotonic() - started:.0f} s")
    return 0


if __name__ == "__main__":
    OUT.mkdir(parents=True, exist_ok=True)
    sys.exit(run(newcomer, on_a_phone))
