"""A real browser without a window, driven through its DevTools over a pipe. Every wait has an end."""
import base64
import contextlib
import fcntl
import json
import os
import re
import select
import shutil
import subprocess
import tempfile
import time
from pathlib import Path

# Software drawing, so that no graphics card is needed; nothing that looks for hosts outside.
FLAGS = ["--headless=new", "--remote-debugging-pipe", "--use-gl=angle", "--use-angle=swiftshader",
         "--enable-unsafe-swiftshader", "--ignore-gpu-blocklist", "--no-first-run", "--disable-background-networking",
         "--disable-component-update", "--disable-sync", "--disable-quic", "--mute-audio", "--hide-scrollbars",
         "--lang=ko", "--accept-lang=ko-KR"]


# All that the page plays goes through a meter, too.
METER = """{
    const connect = AudioNode.prototype.connect;
    AudioNode.prototype.connect = function(to, ...rest) {
        if (to === this.context.destination) connect.call(this, self.meter = this.context.createAnalyser());
        return connect.call(this, to, ...rest);
    };
}"""


# The events within which the page's text field got its focus, and "lost" where it lost it; how many pictures the page's
# worker has unpacked.
WATCH = """{
    self.keyboard = [];
    const focus = HTMLElement.prototype.focus;
    HTMLElement.prototype.focus = function(...how) {
        if (this.id === 'typing') keyboard.push(self.event ? self.event.type : 'no event');
        focus.apply(this, how);
    };
    addEventListener('blur', event => event.target.id === 'typing' && keyboard.push('lost'), true);

    self.unpacked = 0;
    self.Worker = class extends Worker {
        constructor(...what) {
            super(...what);
            this.addEventListener('message', () => ++unpacked);
            this.addEventListener('error', event => console.error('a worker has failed:', event.message));
        }
    };
}"""


# Without a graphics card drawing takes nearly all the time. What is only pressed and read does without.
UNDRAWN = """for (const name of ['drawElements', 'drawArrays', 'drawElementsInstanced', 'drawArraysInstanced',
                                     'clear']) {
    const draw = WebGL2RenderingContext.prototype[name];
    WebGL2RenderingContext.prototype[name] = function(...what) { if (self.drawn) draw.apply(this, what); };
}"""

# Frames come when they are asked for, as fast as they can: self.step(count), once self.held is set.
STEPPED = """{
    const next = self.requestAnimationFrame;
    let waiting = [];
    self.requestAnimationFrame = then => self.held ? waiting.push(then) : next(then);
    self.step = count => {
        for (; count > 0; --count) {
            const now = waiting;
            waiting = [];
            for (const then of now) then(performance.now());
        }
    };
}"""


# A frame that draws a scene is drawn whole; of the others nothing is.
SCENES = """{
    const bind = WebGL2RenderingContext.prototype.bindFramebuffer, next = self.requestAnimationFrame;
    WebGL2RenderingContext.prototype.bindFramebuffer = function(to, frame) {
        if (frame) self.drawn = true;
        bind.call(this, to, frame);
    };
    self.requestAnimationFrame = then => next(now => {
        self.drawn = false;
        then(now);
    });
}"""


class Failed(Exception):
    pass


class Browser:
    def __init__(self, site_data=True):
        """site_data: whether pages may keep any; a setting of the browser's."""
        program = shutil.which("chromium") or shutil.which("google-chrome")
        if not program:
            raise Failed("no Chromium: tools/install_packages --browser")
        self._folder = tempfile.mkdtemp(prefix="page_check_")
        settings = Path(self._folder) / "Default/Preferences"
        settings.parent.mkdir()
        settings.write_text(json.dumps(
            {"profile": {"default_content_setting_values": {"cookies": 1 if site_data else 2}}}))
        flags = FLAGS + [f"--user-data-dir={self._folder}"] + (["--no-sandbox"] if os.geteuid() == 0 else [])
        to_read, self._out = os.pipe()
        self._in, to_write = os.pipe()
        # The browser reads on 3 and writes on 4. Numbers above those first, or one would be put over the other.
        ends = [fcntl.fcntl(end, fcntl.F_DUPFD, 10) for end in (to_read, to_write)]

        def lay():
            os.dup2(ends[0], 3)
            os.dup2(ends[1], 4)

        self._process = subprocess.Popen([program, *flags, "about:blank"], preexec_fn=lay, pass_fds=(3, 4),
                                         stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
        for end in (to_read, to_write, *ends):
            os.close(end)
        self._came, self._last, self._answers = b"", 0, {}
        self.events = []

    def close(self):
        self._process.terminate()
        try:
            self._process.wait(10)
        except subprocess.TimeoutExpired:
            self._process.kill()
            self._process.wait()
        shutil.rmtree(self._folder, ignore_errors=True)

    def ask(self, method, session=None, timeout=60, **parameters):
        self._last += 1
        message = {"id": self._last, "method": method, "params": parameters}
        if session:
            message["sessionId"] = session
        data = json.dumps(message).encode() + b"\0"
        while data:
            data = data[os.write(self._out, data):]
        end = time.monotonic() + timeout
        while self._last not in self._answers:
            self._read(end, method)
        answer = self._answers.pop(self._last)
        if "error" in answer:
            raise Failed(f"{method}: {answer['error']['message']}")
        return answer["result"]

    def _read(self, end, what):
        ready, _, _ = select.select([self._in], [], [], max(0, end - time.monotonic()))
        data = os.read(self._in, 1 << 20) if ready else b""
        if not data:
            raise Failed(f"the browser {'has ended' if ready else 'does not answer'}: {what}")
        *whole, self._came = (self._came + data).split(b"\0")
        for message in map(json.loads, whole):
            if "id" in message:
                self._answers[message["id"]] = message
            else:
                self.events.append(message)


class Page:
    """A tab with the game, used by mouse or finger: it presses the texts that it reads on the screen."""

    def __init__(self, browser, width, height, touch=False):
        self._browser, self._touch = browser, touch
        target = browser.ask("Target.createTarget", url="about:blank")["targetId"]
        self._target = target
        self._session = browser.ask("Target.attachToTarget", targetId=target, flatten=True)["sessionId"]
        for domain in ("Page", "Runtime", "Log", "Network"):
            self.ask(f"{domain}.enable")
        if touch:
            self.ask("Emulation.setTouchEmulationEnabled", enabled=True, maxTouchPoints=5)
            self.ask("Emulation.setUserAgentOverride", acceptLanguage="ko-KR",
                     userAgent="Mozilla/5.0 (Linux; Android 14; Phone) AppleWebKit/537.36 (KHTML, like Gecko)"
                               " Chrome/130.0.0.0 Mobile Safari/537.36")
        self.size(width, height)

    def ask(self, method, timeout=300, **parameters):
        return self._browser.ask(method, self._session, timeout, **parameters)

    def close(self):
        self._browser.ask("Target.closeTarget", targetId=self._target)

    def crash(self):
        """As when the system takes its memory: the page learns nothing of it. The tab is closed then."""
        with contextlib.suppress(Failed):
            self.ask("Page.crash", 2)
        self.close()

    def lose_card(self):
        """The graphics card is taken from the page."""
        self.value("Module.canvas.getContext('webgl2').getExtension('WEBGL_lose_context').loseContext()")

    def size(self, width, height):
        held = {"type": "portraitPrimary", "angle": 0} if height > width else {"type": "landscapePrimary", "angle": 90}
        self.ask("Emulation.setDeviceMetricsOverride", width=width, height=height, mobile=self._touch,
                 deviceScaleFactor=2 if self._touch else 1, screenOrientation=held)

    def start_with(self, *switches):
        """The game's own switches, for all that is opened from now on."""
        self.ask("Page.addScriptToEvaluateOnNewDocument", source=f"self.switches = {json.dumps(switches)}")

    def leave_undrawn(self, but_scenes=False):
        """All that is opened from now on, but for pictures that are asked for; or that the game draws of its scenes."""
        self.ask("Page.addScriptToEvaluateOnNewDocument", source=UNDRAWN + (SCENES if but_scenes else ""))

    def step_frames(self):
        """From the next opened page on its game can be stepped; each frame is then 1/60 s of the game."""
        self.ask("Page.addScriptToEvaluateOnNewDocument", source=STEPPED)

    def step(self, count=1):
        """So many frames of the game. From the first call on there are no others."""
        self.value(f"""(async () => {{
            if (!self.held) await new Promise(done => {{ self.held = true; setTimeout(done, 200); }});
            if (self.step) self.step({count});
        }})()""")

    def flow(self):
        """Frames come by themselves again."""
        self.value("self.held = false; self.step(1)")

    def block(self, *patterns):
        """Addresses that cannot be reached from now on, nor by the page's worker."""
        self.ask("Network.setBypassServiceWorker", bypass=bool(patterns))
        self.ask("Network.setBlockedURLs", urls=patterns)

    def offline(self, on):
        self.ask("Network.emulateNetworkConditions", offline=on, latency=0, downloadThroughput=-1, uploadThroughput=-1)

    def open(self, address):
        self.ask("Page.navigate", url=address)

    def listen(self):
        """Measures the sound of all that is opened from now on."""
        self.ask("Page.addScriptToEvaluateOnNewDocument", source=METER)

    def watch(self):
        """Notes in all that is opened from now on what the page's keyboard and worker do."""
        self.ask("Page.addScriptToEvaluateOnNewDocument", source=WATCH)

    def loudness(self):
        """Of this moment, 0 to 1; none while the page is silent because the browser or it keeps its sound off."""
        return self.value("""(() => {
            if (!self.meter || meter.context.state !== 'running') return null;
            const wave = new Float32Array(meter.fftSize);
            meter.getFloatTimeDomainData(wave);
            return Math.max(...wave.map(Math.abs));
        })()""")

    @contextlib.contextmanager
    def covered(self):
        """By another tab, for so long."""
        other = self._browser.ask("Target.createTarget", url="about:blank")["targetId"]
        self._browser.ask("Target.activateTarget", targetId=other)
        yield
        self._browser.ask("Target.activateTarget", targetId=self._target)
        self._browser.ask("Target.closeTarget", targetId=other)

    def value(self, expression, timeout=300):  # a busy machine draws a first picture for long
        answer = self.ask("Runtime.evaluate", timeout, expression=expression, awaitPromise=True, returnByValue=True)
        if "exceptionDetails" in answer:
            details = answer["exceptionDetails"]
            raise Failed(details.get("exception", {}).get("description", details["text"]))
        return answer["result"].get("value")

    def held(self):
        """What the page takes of the device, in bytes: the game's memory, what lies beside it (its files, sounds, the
        page's own objects), and what lies on the card."""
        self.ask("HeapProfiler.collectGarbage")
        beside = self.ask("Runtime.getHeapUsage")
        return sum(json.loads(self.value("UTF8ToString(Module._host_web_held())")).values()) + sum(
            beside.get(part, 0) for part in ("usedSize", "backingStorageSize"))

    def picture(self, file=None):
        self.value("self.drawn = true")
        self.settle()
        data = self.ask("Page.captureScreenshot", 300, format="png")["data"]
        self.value("self.drawn = false")
        if file:
            Path(file).write_bytes(base64.b64decode(data))
        return data

    def colours(self, picture, columns=32, rows=18):
        """The picture in so many fields: a row of rows of (red, green, blue)."""
        flat = self.value(f"""(async () => {{
            const image = await createImageBitmap(await (await fetch('data:image/png;base64,{picture}')).blob());
            const canvas = new OffscreenCanvas({columns}, {rows}).getContext('2d');
            canvas.imageSmoothingQuality = 'high';
            canvas.drawImage(image, 0, 0, {columns}, {rows});
            return Array.from(canvas.getImageData(0, 0, {columns}, {rows}).data);
        }})()""")
        return [[tuple(flat[4 * (y * columns + x):][:3]) for x in range(columns)] for y in range(rows)]

    def apart(self, one, other):
        """How far two pictures are apart, 0 to 255: on average, in the worst of 32 x 18 tiles, and where that is."""
        return self.value(f"""(async () => {{
            const pixels = async data => {{
                const image = await createImageBitmap(await (await fetch('data:image/png;base64,' + data)).blob());
                const canvas = new OffscreenCanvas(image.width, image.height).getContext('2d');
                canvas.drawImage(image, 0, 0);
                return canvas.getImageData(0, 0, image.width, image.height);
            }};
            const a = await pixels('{one}'), b = await pixels('{other}'), across = 32, down = 18;
            if (a.width !== b.width || a.height !== b.height) return [255, 255, 'all: the sizes differ'];
            const sums = new Float64Array(across * down);
            for (let at = 0; at < a.data.length; at += 4) {{
                const x = at / 4 % a.width, y = Math.floor(at / 4 / a.width);
                let apart = 0;
                for (let part = 0; part < 3; ++part) apart += Math.abs(a.data[at + part] - b.data[at + part]);
                sums[Math.floor(y * down / a.height) * across + Math.floor(x * across / a.width)] += apart / 3;
            }}
            const pixels_of_all = a.width * a.height, worst = sums.indexOf(Math.max(...sums));
            return [sums.reduce((sum, tile) => sum + tile) / pixels_of_all,
                    sums[worst] * across * down / pixels_of_all,
                    `${{Math.round((worst % across + 0.5) * a.width / across)}}, ` +
                    `${{Math.round((Math.floor(worst / across) + 0.5) * a.height / down)}}`];
        }})()""")

    # --- what is on the game's screen

    def seen(self):
        ready = "self.Module && Module.asm && Module.asm.host_web_seen"
        return json.loads(self.value(f"{ready} ? UTF8ToString(Module._host_web_seen()) : '[]'"))

    def find(self, text):
        """What is named so, before what only says so."""
        seen = self.seen()
        named = [one for one in seen if one["name"] == text]
        return next(iter(named + [one for one in seen if text in one["texts"]]), None)

    def wait(self, pattern, seconds=120, meanwhile=lambda: None):
        """Until a text or name on the screen is as the pattern says; returns it."""
        end = time.monotonic() + seconds
        while time.monotonic() < end:
            seen = {word for one in self.seen() for word in (one["name"], *one["texts"])}
            for word in seen:
                if re.fullmatch(pattern, word):
                    return word
            meanwhile()
            time.sleep(0.2)
        raise Failed(f"{pattern} did not come within {seconds} s, but: {sorted(seen)}")

    def press(self, text, seconds=120):
        self.wait(re.escape(text), seconds)
        one = self.find(text)
        self.touch(one["x"], one["y"])

    def enter_field(self, name, seconds=120):
        """Presses an empty text field until the page's own stands ready for it."""
        end = time.monotonic() + seconds
        while not self.value("document.activeElement.id === 'typing' && document.activeElement.value === ''"):
            if time.monotonic() > end:
                raise Failed(f"nothing can be typed into {name}")
            self.press(name)

    def touch(self, x, y, ends="touchEnd"):
        if self._touch:
            self.ask("Input.dispatchTouchEvent", type="touchStart", touchPoints=[{"x": x, "y": y}])
            self.settle()
            self.ask("Input.dispatchTouchEvent", type=ends, touchPoints=[])
        else:
            at = {"x": x, "y": y, "button": "left", "clickCount": 1}
            self.ask("Input.dispatchMouseEvent", type="mouseMoved", x=x, y=y)
            self.ask("Input.dispatchMouseEvent", type="mousePressed", **at)
            self.settle()
            self.ask("Input.dispatchMouseEvent", type="mouseReleased", **at)
        self.settle()

    def settle(self):
        """Until the game has taken what was pressed or typed, however long its frames are."""
        self.value("""self.held ? self.step(6) : new Promise(done => {
            const pressed = performance.now();
            let frames = 0;
            requestAnimationFrame(function next(now) {
                if (++frames > 1 && now > pressed + 80) done();  // the game leaves out frames of a fast screen
                else requestAnimationFrame(next);
            });
        })""")

    def key(self, key, code, number):
        about = {"key": key, "code": code, "windowsVirtualKeyCode": number}
        self.ask("Input.dispatchKeyEvent", type="rawKeyDown", **about)
        self.settle()
        self.ask("Input.dispatchKeyEvent", type="keyUp", **about)

    def compose(self, steps):
        """As an input method does: the syllable grows, and the last step stays."""
        for step in steps:
            self.ask("Input.imeSetComposition", text=step, selectionStart=len(step), selectionEnd=len(step))
            time.sleep(0.05)
        self.ask("Input.insertText", text=steps[-1])
        self.settle()

    def troubles(self):
        """What the page complained of."""
        found = []
        for event in self._browser.events:
            if event.get("sessionId") != self._session:
                continue
            about = event["params"]
            if event["method"] == "Runtime.exceptionThrown":
                details = about["exceptionDetails"]
                found.append(details.get("exception", {}).get("description", details["text"]))
            elif event["method"] == "Runtime.consoleAPICalled" and about["type"] in ("error", "warning", "assert"):
                found.append(" ".join(str(one.get("value", one.get("description"))) for one in about["args"]))
        return found
