#!/usr/bin/python3
"""Uses the game's page for days, as it were: leaves a match by every way there is, plays without a connection, in two
tabs at once, gets a new build, and fills the device; the player and his match must outlast all of it.

tests/page/check_use.py [PAGE_FOLDER], after tools/build_web page, tools/build server, tools/install_packages --browser
"""
import re
import shutil
import sys
import tempfile
import time
from pathlib import Path

from browser import Browser, Failed, Page
from check_page import ROOT, START, Server, check, check_soon
from line import Line

SIZE = (320, 180)  # small: the machine draws without a graphics card
RESUME = "경기 이어하기"


def opened(browser, link, before=None):
    """before: what a browser of another kind lacks, as a script."""
    page = Page(browser, *SIZE)
    page.start_with("--", "--skip-warmup")
    page.leave_undrawn()
    if before:
        page.ask("Page.addScriptToEvaluateOnNewDocument", source=before)
    page.open(link)
    return page


def kept_build(page):
    """The build that opens without a connection; none while not all of it is kept."""
    return page.value("""(async () => {
        const kept = self.caches && await caches.match('./');
        return kept ? (await kept.text()).match(/build_[0-9a-f]+/)[0] : null;
    })()""")


def goes_on(page, what):
    """From the lobby into the match that was left."""
    page.wait(RESUME, START)
    check(page.find("한결") and page.find("500"), f"{what}: the player and his coins are there")
    page.wait(r"투구 \d+ .*", START, meanwhile=lambda: page.find(RESUME) and page.press(RESUME))
    check(True, "and his match goes on")


def registered(browser, link, name, before=None):
    page = opened(browser, link, before)
    page.wait("닉네임", START)
    for field, text in (("닉네임", name), ("팀 이름", "바람골")):
        page.enter_field(field)
        page.compose([text])
        page.wait(text)
    page.press("선수 등록")
    return page


def first_visit(browser, link):
    page = registered(browser, link, "한결")
    faults = page.ask("Page.getInstallabilityErrors")["installabilityErrors"]
    faults += page.ask("Page.getAppManifest")["errors"]
    check(not faults, f"it can be put on a home screen {faults or ''}")
    check_soon(lambda: kept_build(page), "all of it is kept", START)
    press_on(page, "게임 시작   ›")  # the loading screen may still take what is pressed
    for text in ("단판 경기", "투수", "경기 입장", "경기 시작", "나중에"):
        page.press(text, START)
    page.wait("투구 0 .*", START)
    looks_away(page)
    return page


def looks_away(page):
    """With the mouse held; the page never hears that it was let go."""
    page.ask("Input.dispatchMouseEvent", type="mousePressed", x=SIZE[0] / 2, y=SIZE[1] / 2, button="left")
    with page.covered():
        time.sleep(1)
    page.press("경기 계속")
    check(not page.find("경기 계속"), "who comes back from another tab goes on with one press")


def leaves_a_match(browser, link, page):
    page.crash()
    page = opened(browser, link)
    goes_on(page, "killed, and opened without a connection")
    page.lose_card()
    goes_on(page, "anew by itself, since the card was taken away")
    return page


def second_tab(browser, link):
    page = opened(browser, link)
    page.wait("게임이 이미 실행 중이라 이 창에서 하는 것은 저장되지 않습니다", START)
    check(page.find("한결"), "a second tab shows the player, and says that it keeps nothing")
    page.close()


def without_locks(link):
    """As where the page came without TLS from another machine."""
    browser, no_locks = Browser(), "Object.defineProperty(Navigator.prototype, 'locks', { value: undefined })"
    busy = "게임이 이미 실행 중이라 이 창에서 하는 것은 저장되지 않습니다"
    try:
        first = registered(browser, link, "한결", no_locks)
        first.wait("게임 시작   ›", START)
        second = opened(browser, link, no_locks)
        second.wait(busy, START)
        check(second.find("한결"), "without locks a second tab keeps nothing, either")
        second.close()
        first.crash()
        third = opened(browser, link, no_locks)
        third.wait("게임 시작   ›", START)
        check(not third.find(busy) and third.find("한결"), "who was killed holds the player no longer")
        third.value("localStorage.setItem('owner', 'another'); dispatchEvent(new Event('pagehide'))")
        third.wait(busy)
        check(True, "who slept while another one took the player is told, and keeps nothing")
    finally:
        browser.close()


def full_device(link):
    browser = Browser()
    try:
        page = opened(browser, "about:blank")
        page.ask("Storage.overrideQuotaForOrigin", origin=link.rstrip("/"), quotaSize=1000)
        page.open(link)
        page.wait("진행 상황을 저장하지 못했습니다", START)
        check(page.find("기록 저장 공간을 확인해 주세요"), "who has no room for his player is told")
    finally:
        browser.close()


def next_build(folder, into):
    """The same page as a build of another name, and what that is."""
    old = next(folder.glob("build_*")).name
    new = "build_" + old[6:][::-1]
    shutil.copytree(folder / old, into / new)
    for file in folder.iterdir():
        if file.is_file() and file.suffix != ".gz":
            (into / file.name).write_text(file.read_text().replace(old, new))
    return new


def new_build(page, new):
    page.open(page.value("location.href"))
    page.wait(RESUME, START)
    loaded = page.value("performance.getEntriesByType('resource').map(one => one.name)")
    builds = {found[0] for name in loaded if (found := re.search("build_[0-9a-f]+", name))}
    check(builds == {new}, f"the next visit gets the new build, and nothing of the old one: {builds}")
    check_soon(lambda: kept_build(page) == new, "it is kept in turn", START)
    check(page.value("caches.keys()") == [f"game {new}"], "and the old one is not any longer")
    icon = page.ask("Page.getAppManifest")["data"]
    check(new in icon, "the home screen's picture is the new one")


def keeps_saving(page):
    """Though the browser first has no room left for it, and then closes the page's database."""
    def saves(name):
        page.value(f"""void Module.FS.writeFile('/player/{name}', crypto.getRandomValues(new Uint8Array(60000)));
                       dispatchEvent(new Event('pagehide'))""")
        return lambda: page.value(f"""new Promise(done => {{
            indexedDB.open('/player').onsuccess = opened => {{
                const files = opened.target.result.transaction('FILE_DATA').objectStore('FILE_DATA');
                files.getKey('/player/{name}').onsuccess = found => done(found.target.result !== undefined);
            }};
        }})""")
    origin = page.value("location.origin")
    used = page.ask("Storage.getUsageAndQuota", origin=origin)["usage"]
    page.ask("Storage.overrideQuotaForOrigin", origin=origin, quotaSize=used)
    check_soon(saves("full"), "when the device is full, the player takes the place of what can be loaded again")
    page.value("Module.FS.filesystems.IDBFS.dbs['/player'].close()")
    check_soon(saves("closed"), "what a browser has closed is opened again, and the player kept")


def press_on(page, text, over=None):
    """Until the page has taken it, and what was there is over."""
    def gone():
        if page.find(over or text):
            page.press(text)
        return not page.find(over or text)
    page.wait(re.escape(over or text), START)
    check_soon(gone, f"{text.strip()} leads on", START)


def give_sign(page):
    """The catcher's, for a fastball: the place for it lies on the left of the card, the rest on its right."""
    card, kind, send = (page.find(text) for text in ("코스 선택", "직구", "사인 보내기"))
    if card and kind and send:
        page.touch(kind["x"], kind["y"])
        page.touch(2 * card["x"] - send["x"], card["y"])
        page.touch(send["x"], send["y"])


def meet(pitcher, catcher, code=None):
    """From the lobby to the match; returns the room's code. With one of a match that runs the catcher comes alone."""
    for page in filter(None, (pitcher, catcher)):
        press_on(page, "친구", "게임 시작   ›")
        press_on(page, "친구와 배터리 플레이")
    if pitcher:
        pitcher.press("방 만들기  투수")
        code = pitcher.wait(r"\w{4}-\w{4}-\w{4}")
    catcher.enter_field("친구의 초대 코드")
    catcher.compose([code])
    join = "코드로 참가  포수"
    catcher.press(join)
    # Who comes back finds his own seat taken, until the server has missed him for long enough.
    catcher.wait("준비 완료", START, meanwhile=lambda: catcher.find("이미 두 명이 참가한 방입니다") and catcher.press(join))
    press_on(catcher, "준비 완료")
    if pitcher:
        pitcher.wait(".*연결됨.*")
        press_on(pitcher, "협동 경기 시작")
    return code


def two_friends(browser, link):
    """One pitches, the other catches, each in a browser of his own."""
    other = Browser()
    try:
        pitcher, catcher = opened(browser, link), registered(other, link, "단비")
        meet(pitcher, catcher)

        def play():
            give_sign(catcher)
            pitcher.key(" ", "Space", 32)
        pitcher.wait("투구 2 .*", START, meanwhile=play)
        catcher.wait("투구 2 .*", START)
        check(True, "two friends play together: the catcher gives his sign, and sees what the other pitches")
        pitcher.close()
        catcher.wait("경기 계속", START)
        check(True, "when one closes his tab, the other's match waits, with a way out")
    finally:
        other.close()


def bad_line(folder, next_folder):
    """It is slow and freezes, a new build is put up before all has come, and the browser keeps nothing."""
    browser, server = Browser(site_data=False), Server(folder)
    line = Line(server.link, 4e6)  # bytes a second
    try:
        page = opened(browser, line.link)

        def says(pattern):
            return re.fullmatch(pattern, page.value("document.getElementById('doing')?.textContent") or "")

        def come():
            return int(found[1]) if (found := says(r"\D*(\d+) / \d+ MB")) else 0
        check_soon(lambda: come() > 4, "the page says how much has come", START)
        line.frozen = True
        check_soon(lambda: says("다운로드가 중단됐습니다.*"), "and that the line is frozen")
        before, line.frozen = come(), False
        check_soon(lambda: says("게임을 내려받는 중.*"), "it goes on by itself")
        check(come() >= before, "with what had come")
        server.close()
        server = Server(next_folder)
        line.lead_to(server.link)
        page.wait("브라우저가 저장을 막고 있어 이번 게임은 저장되지 않습니다", START)
        loaded = page.value("performance.getEntriesByType('resource').map(one => one.name).join()")
        check(next(folder.glob("build_*")).name not in loaded, "the new build opens, and says that nothing is kept")
        page.press("계속")
        page.wait("닉네임")
    finally:
        for one in (browser, line, server):
            one.close()


def main(folder):
    started = time.monotonic()
    server = browser = None
    with tempfile.TemporaryDirectory(prefix="page_check_") as next_folder:
        try:
            server, browser = Server(folder), Browser()
            link = server.link
            page = first_visit(browser, link)
            page.close()
            two_friends(browser, link)
            page = opened(browser, link)
            goes_on(page, "after a match with a friend")
            without_locks(link)
            full_device(link)
            server.close()
            server = None
            page = leaves_a_match(browser, link, page)
            second_tab(browser, link)

            new = next_build(folder, Path(next_folder))
            server = Server(next_folder, int(re.search(r":(\d+)/", link)[1]))
            new_build(page, new)
            server.close()
            server = None
            page.open(link)
            goes_on(page, "the new one opens without a connection, too")
            keeps_saving(page)
            bad_line(folder, next_folder)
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
    sys.exit(main(Path(sys.argv[1]) if len(sys.argv) > 1 else ROOT / "build/web/page"))
