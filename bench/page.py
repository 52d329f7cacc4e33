#!/usr/bin/python3
"""What the browser's page asks of the processor: for its start, and for each frame of a match that plays itself at a
phone's size and quality. Drawing itself is left out: a phone's graphics card does that. Each frame lasts 1/30 s of the
match, so that every run sees the same.

bench/page.py [--frames=3000] [--position=SS] [--functions=COUNT] [PAGE_FOLDER]
after tools/build_web page and tools/build server. --functions tells where the time goes, and of which functions the
longest frames were made. The program has their names after: cmake build/web -DCMAKE_EXE_LINKER_FLAGS=--profiling-funcs
"""
import argparse
import collections
import sys
import time
from pathlib import Path

ROOT = Path(__file__).resolve().parent.parent
sys.path.insert(0, str(ROOT / "tests/page"))
from browser import Browser, Page  # noqa: E402
from check_page import PHONE, START, Server  # noqa: E402

COUNT_FRAMES = """
    const ask = requestAnimationFrame;
    self.frames = 0;
    self.requestAnimationFrame = act => (++self.frames, ask(act));
"""

COUNT_CALLS = """
    self.calls = {};
    const all = WebGL2RenderingContext.prototype;
    for (const name of Object.getOwnPropertyNames(all)) {
        const { value } = Object.getOwnPropertyDescriptor(all, name);
        if (typeof value !== 'function') continue;
        all[name] = function(...what) {
            self.calls[name] = (self.calls[name] || 0) + 1;
            return value.apply(this, what);
        };
    }
"""


class Trace:
    """Of the page's main thread: how long it worked at each frame, and at what."""

    def __init__(self, browser, sampled):
        self._browser = browser
        browser.events.clear()
        browser.ask("Tracing.start", traceConfig={"includedCategories": ["devtools.timeline"] + sampled * [
            "disabled-by-default-v8.cpu_profiler"]})

    def end(self):
        self._browser.ask("Tracing.end")
        while not any(event["method"] == "Tracing.tracingComplete" for event in self._browser.events):
            self._browser.ask("Browser.getVersion")
        events = [one for event in self._browser.events if event["method"] == "Tracing.dataCollected"
                  for one in event["params"]["value"]]
        self.frames = sorted((one["ts"], one["ts"] + one["dur"], one["tdur"] / 1000) for one in events
                             if one["name"] == "FireAnimationFrame" and "tdur" in one)
        played = {one["tid"] for one in events if one["name"] == "FireAnimationFrame"}
        profiles = {one["id"]: one["args"]["data"]["startTime"] for one in events
                    if one["name"] == "Profile" and one["tid"] in played}
        self._functions, self._samples = {}, []
        for event in sorted(events, key=lambda one: one["ts"]):
            if event["name"] != "ProfileChunk" or event.get("id") not in profiles:
                continue
            data = event["args"]["data"]
            profile = data.get("cpuProfile", {})
            for node in profile.get("nodes", ()):
                above = self._functions.get(node.get("parent"), ())
                self._functions[node["id"]] = (*above, node["callFrame"]["functionName"])
            for sample, passed in zip(profile.get("samples", ()), data.get("timeDeltas", ())):
                profiles[event["id"]] += passed
                self._samples.append((profiles[event["id"]], sample))

    def functions(self, begin=0, end=float("inf")):
        """Each with its own share of the time, and with that of all that it called."""
        own, whole, count = collections.Counter(), collections.Counter(), 0
        for when, sample in self._samples:
            calls = self._functions[sample]
            if not begin <= when <= end or calls[-1] in ("(idle)", "(program)"):
                continue
            count += 1
            own[calls[-1]] += 1
            whole.update(set(calls))
        return [(name, own[name] / count, part / count) for name, part in whole.most_common()]


def play(browser, page, count, sampled=False):
    trace = Trace(browser, sampled)
    last = page.value("self.frames") + count
    while page.value("self.frames") < last:
        time.sleep(0.2)
    trace.end()
    return trace


def tell_longest(trace, median):
    """Those that a player may feel."""
    usual = {name for name, _, whole in trace.functions() if whole > 0.1}
    longest = sorted((ms, number, begin, end) for number, (begin, end, ms) in enumerate(trace.frames)
                     if ms > 3 * median)[::-1]
    print(f"{len(longest)} frames took more than three times as long as half of them:")
    for ms, number, begin, end in longest[:40]:
        busy = [f"{name.split('(')[0]} {whole:.0%}" for name, _, whole in trace.functions(begin, end)
                if whole > 0.25 and name not in usual]
        print(f"{ms:7.1f} ms in frame {number:4}: {', '.join(busy[:9])}")


def start(link, sampled):
    """As on a newcomer's phone, until his name is asked for."""
    browser = Browser()
    page = Page(browser, *PHONE, touch=True)
    page.leave_undrawn()
    page.ask("Performance.enable", timeDomain="threadTicks")
    trace = Trace(browser, sampled)
    page.open(link)
    page.wait("닉네임", START)
    trace.end()
    metrics = {one["name"]: one["value"] for one in page.ask("Performance.getMetrics")["metrics"]}
    print(f"{metrics['TaskDuration']:.1f} s of the processor until the lobby")
    browser.close()
    return trace


def tell(functions):
    for name, own, whole in functions:
        print(f"{whole:6.1%} {own:6.1%}  {name}")


def main():
    line = argparse.ArgumentParser()
    line.add_argument("--frames", type=int, default=3000)
    line.add_argument("--position", default="SS")
    line.add_argument("--functions", type=int, default=0)
    line.add_argument("page", nargs="?", default=ROOT / "build/web/page")
    asked = line.parse_args()
    server = Server(asked.page)
    trace = start(server.link, asked.functions > 0)
    tell(trace.functions()[:asked.functions])
    browser = Browser()
    try:
        page = Page(browser, *PHONE, touch=True)
        page.leave_undrawn()
        page.ask("Page.addScriptToEvaluateOnNewDocument", source=COUNT_FRAMES)
        page.start_with("--fixed-fps=30", "--", "--skip-warmup", f"--match={asked.position}", "--match-seed=1",
                        "--hands=touch")
        page.open(server.link)
        page.wait("원정", START)
        trace = play(browser, page, asked.frames, asked.functions > 0)
        times = sorted((ms, number) for number, (_, _, ms) in enumerate(trace.frames))
        longest = ", ".join(f"{ms:.1f} (frame {number})" for ms, number in times[:-9:-1])
        times = [ms for ms, _ in times]
        median = times[len(times) // 2]
        print(f"a frame's processor time: {median:.2f} ms, {sum(times) / len(times):.2f} on average, "
              f"{times[len(times) * 99 // 100]:.1f} in one of a hundred; the longest: {longest}")
        if asked.functions:
            tell_longest(trace, median)
            tell(trace.functions()[:asked.functions])
        page.value(COUNT_CALLS)
        count = len(play(browser, page, 300).frames)
        calls = page.value("self.calls")
        print(f"{sum(calls.values()) / count:.0f} calls of WebGL a frame:")
        for name, times in sorted(calls.items(), key=lambda one: -one[1])[:20]:
            print(f"{times / count:6.0f}  {name}")
    finally:
        browser.close()
        server.close()


if __name__ == "__main__":
    main()
