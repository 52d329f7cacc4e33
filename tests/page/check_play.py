#!/usr/bin/python3
"""Plays in the game's page: each practice to its result, by mouse and keys; then on a phone, by finger, a match that is
left by the browser's way back, for a call, and by turning the phone. What was bought and chosen is there when the page
is loaded anew. The game's frames are stepped, so its clock is the check's.

tests/page/check_play.py [PAGE_FOLDER], after tools/build_web page, tools/build server, tools/install_packages --browser
"""
import re
import sys
import time

from browser import Failed, Page
from check_page import START, check, run

DESK, PHONE = (480, 270), (844, 390)
AGAIN = 0.55  # s; two presses at one place within that are a double click
KEYS = {" ": ("Space", 32), "Enter": ("Enter", 13), "e": ("KeyE", 69), "d": ("KeyD", 68)}


class Play:
    def __init__(self, browser, link, size, touch=False):
        self.page = Page(browser, *size, touch=touch)
        self.page.start_with("--fixed-fps=60", "--", "--skip-warmup")
        self.page.leave_undrawn()
        self.page.step_frames()
        self.open(link)

    def open(self, link):
        self.page.open(link)
        self.until("닉네임|게임 시작   ›|Play   ›", START)

    def read(self):
        return [text for one in self.page.seen() for text in one["texts"]]

    def seen(self, pattern):
        return next((text for text in self.read() if re.fullmatch(pattern, text)), None)

    def until(self, pattern, seconds=60, frames=5):
        """Steps on until a text is there, so many seconds of the check's own; returns it."""
        return self.page.wait(pattern, seconds, meanwhile=lambda: self.page.step(frames))

    def press(self, *texts):
        for text in texts:
            time.sleep(AGAIN)
            self.until(re.escape(text))
            self.page.press(text)

    def key(self, key, frames=2):
        """Held for so many frames."""
        code, number = KEYS[key]
        about = {"key": key, "code": code, "windowsVirtualKeyCode": number}
        self.page.ask("Input.dispatchKeyEvent", type="rawKeyDown", **about)
        self.page.step(frames)
        self.page.ask("Input.dispatchKeyEvent", type="keyUp", **about)
        self.page.step()

    def back(self):
        """By the browser's own button, or the phone's gesture."""
        self.page.value("new Promise(done => { addEventListener('popstate', done, { once: true }); history.back(); })")
        self.page.step(5)

    def register(self):
        for field, text in (("닉네임", "한결"), ("팀 이름", "바람골")):
            self.page.enter_field(field)
            self.page.compose([text])
            self.until(text)
        self.press("선수 등록")
        self.until("게임 시작   ›")


def batting(play):
    for wait in range(110, 146, 4):  # frames from the start of the pitch to the swing
        play.key("Enter")
        play.page.step(wait)
        play.key(" ")
        play.page.step(400)
        if played := play.seen(r"\d+구 +컨택 \d+ +안타 \d+ +아웃 [1-9]\d*|\d+구 +컨택 \d+ +안타 [1-9]\d* .*"):
            return played
    raise Failed("no ball is hit into the field")


def pitching(play):
    play.press("10구 도전")
    while not (result := play.seen("10구 완료.*")):
        play.key(" ")
        play.page.step(80)
        play.key(" ")
        play.page.step(300)
    return result


def catching(play):
    for _ in range(12):  # the mitt is left where it is
        play.key("Enter")
        play.page.step(300)
        if caught := play.seen("포구 [1-9].*"):
            return caught
    raise Failed("no pitch is caught")


def umpire(play):
    while not (result := play.seen("정확도 .*10 .*")):
        play.key("d")
        play.page.step(40)
    return result


def fielding(play):
    play.press("땅볼 반복", "10구 도전")
    while not (result := play.seen("10구 완료.*")):
        play.key("e", 30)
        play.page.step(120)
    return result


def roaming(play):
    play.page.step(300)
    return play.until("화질:.*")


def at_a_desk(browser, link):
    play = Play(browser, link, DESK)
    play.register()
    for name, practise, out in (("타격", batting, "훈련"), ("투구", pitching, "훈련"), ("포수", catching, "훈련"),
                                ("심판 연습", umpire, "훈련"), ("수비", fielding, "메인으로"),
                                ("구장 둘러보기", roaming, "로비로")):
        if play.seen("게임 시작   ›"):
            play.press("훈련장")
        play.press(name)
        result = practise(play)
        check(result, f"{name}: {result}")
        play.press(out)
    check(not play.page.troubles(), "the page has nothing to complain of")
    play.page.close()


def waits(play, what):
    check(play.seen("경기 계속"), f"the match waits after {what}")
    play.press("경기 계속")
    play.page.step(10)
    check(not play.seen("경기 계속"), "and goes on")


def on_a_phone(browser, link):
    play = Play(browser, link, PHONE, touch=True)
    page = play.page
    shop = page.find("상점")
    page.touch(shop["x"], shop["y"], "touchCancel")
    page.step(5)
    check(play.seen("게임 시작   ›"), "a finger that the phone takes for a gesture of its own presses nothing")
    play.press("게임 시작   ›", "단판 경기", "중견수", "경기 입장", "나중에")
    play.until("포구")
    play.back()
    waits(play, "the browser's way back")
    with page.covered():
        time.sleep(1)
    page.step(2)
    waits(play, "a call")
    # A call can keep the sound, and what an app puts into the pages that it shows can fail.
    page.value("""AudioContext.prototype.resume = () => Promise.reject(new Error('the device is busy'));
                  void setTimeout(() => { throw new Error('of an app') })""")
    play.back()
    waits(play, "what others did wrong in the page")
    for size in (reversed(PHONE), PHONE):
        page.value("void (self.turned = new Promise(done => addEventListener('resize', done, { once: true })))")
        page.size(*size)
        page.value("self.turned")
    page.step(2)
    waits(play, "the phone was turned")
    play.back()
    play.press("로비로")
    types_above_keyboard(play)
    kept(play, link)
    on_a_tablet(play, link)


def on_a_tablet(play, link):
    """Which asks for the pages of a computer, and says that it is one."""
    play.page.ask("Emulation.setUserAgentOverride", acceptLanguage="ko-KR",
                  userAgent="Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 (KHTML, like Gecko)"
                            " Chrome/130.0.0.0 Safari/537.36")
    play.open(link)
    play.press("설정")
    check(play.until("Vibration"), "a tablet that says it is a computer is played as a tablet")


def types_above_keyboard(play):
    page = play.page
    play.press("친구", "친구와 배터리 플레이", "친구의 초대 코드")
    seen = 170  # points that a phone's keyboard leaves
    page.value(f"void Object.defineProperty(self, 'visualViewport', {{ value: {{ height: {seen}, scale: 1 }} }})")
    page.step(30)
    lift = page.value("-Module.canvas.getBoundingClientRect().top")
    field = page.find("친구의 초대 코드")["y"] - lift
    check(0 < field < seen, f"what is typed stands above the keyboard: {field:.0f} of {seen}")
    page.compose(["ABCD"])
    check(play.until("ABCD"), "and is seen there")
    play.back()
    page.step(2)
    check(page.value("Module.canvas.getBoundingClientRect().top") == 0, "then all is in its place again")


def kept(play, link):
    page = play.page
    page.value("""new Promise(done => {  // more than a first day brings
        const file = '/player/demo_profile.json', saved = JSON.parse(Module.FS.readFile(file, { encoding: 'utf8' }));
        Module.FS.writeFile(file, JSON.stringify({ ...saved, diamonds: 600 }));
        Module.FS.syncfs(false, done);
    })""")
    play.open(link)
    play.press("상점", "클래식 메이플", "구매하기", "구매")
    play.until("클래식 메이플 구매 완료")
    play.back()
    play.press("게임 시작   ›", "리그전", "새 시즌 시작", "시즌 시작")
    play.until("다음 경기")
    play.back()
    play.press("설정", "그래픽", "한국어")
    play.until("English")
    time.sleep(3)  # the browser writes it down meanwhile
    play.open(link)
    there = play.read()
    check("Play   ›" in there and "Continue game" in there, f"the language is kept, and the match that was left: {there}")
    check(play.seen("400"), "so is what was paid")
    play.press("Play   ›", "리그전")  # its name; what is read there has become English
    check(play.until("Next game"), "and the season")


if __name__ == "__main__":
    sys.exit(run(at_a_desk, on_a_phone))
