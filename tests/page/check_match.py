#!/usr/bin/python3
"""Plays a whole match in the game's page, from a newcomer's name to the result and back to the lobby, where nothing may
be left of it. The game's frames are stepped, so its clock is the check's.

tests/page/check_match.py [PAGE_FOLDER], after tools/build_web page, tools/build server, tools/install_packages --browser
"""
import sys

from check_page import check, run
from check_play import DESK, Play


def whole_match(browser, link):
    """He pitches. One key throws, swings, and has the match run fast while others play."""
    play = Play(browser, link, DESK)
    play.register()
    play.press("게임 시작   ›", "단판 경기", "투수", "경기 입장", "경기 시작", "나중에")
    play.until("투구 0 .*")
    while not play.seen("경기 결과"):
        play.key(" ")
        play.page.step(30)
    score = play.seen(r"\d+ : \d+")
    play.press("로비로")
    play.until("게임 시작   ›")
    check(not play.seen("경기 이어하기|경기 결과 저장"), f"a match is played to its end, {score}, and nothing is left of it")
    check(not play.page.troubles(), "the page has nothing to complain of")


if __name__ == "__main__":
    sys.exit(run(whole_match))
