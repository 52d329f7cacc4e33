"""Firefox and WebKit, which is Safari's engine, with the game's page in them, used as browser.Page uses Chromium's. Both
draw on a screen of their own that nobody sees."""
import base64
import json
import os
import shutil
import signal
import socket
import subprocess
import tempfile
import time
import urllib.error
import urllib.request
from pathlib import Path

from browser import Failed, Page

START = 60  # s until a browser answers, on a busy machine
WEBKIT = next(Path("/usr/lib").glob("*/webkit2gtk-4.1/MiniBrowser"), None)
SETTINGS = {"marionette.port": 0, "webgl.force-enabled": True, "intl.accept_languages": "ko-KR",
            "datareporting.policy.dataSubmissionEnabled": False, "app.update.enabled": False,
            "network.captive-portal-service.enabled": False, "network.connectivity-service.enabled": False}


def soon(look, what):
    end = time.monotonic() + START
    while time.monotonic() < end:
        try:
            if found := look():
                return found
        except OSError:
            pass
        time.sleep(0.2)
    raise Failed(f"{what} does not answer")


class OtherPage(Page):
    def __init__(self, *command):
        if not shutil.which(command[0]) or not shutil.which("xvfb-run"):
            raise Failed(f"no {command[0]}: tools/install_packages --other-browsers")
        self._folder = Path(tempfile.mkdtemp(prefix="page_check_"))
        self._process = subprocess.Popen(
            ["xvfb-run", "-a", "-s", "-screen 0 800x600x24", *command], stdout=subprocess.DEVNULL,
            stderr=subprocess.DEVNULL, start_new_session=True)

    def close(self):
        os.killpg(self._process.pid, signal.SIGTERM)
        self._process.wait(20)
        shutil.rmtree(self._folder, ignore_errors=True)

    def value(self, expression, timeout=300):
        text = f"Promise.resolve({expression}).then(value => JSON.stringify(value === undefined ? null : value))"
        return json.loads(self._run("return window.eval(arguments[0])", text))

    def picture(self, file):
        self.settle()
        data = self._screen()
        Path(file).write_bytes(base64.b64decode(data))
        return data

    def touch(self, x, y, ends=None):
        self._act({"type": "pointer", "id": "mouse", "parameters": {"pointerType": "mouse"}, "actions": [
            {"type": "pointerMove", "x": round(x), "y": round(y), "duration": 0}, {"type": "pointerDown", "button": 0},
            {"type": "pause", "duration": 100}, {"type": "pointerUp", "button": 0}]})
        self.settle()

    def type(self, text):
        self._act({"type": "key", "id": "keys", "actions": [
            step for letter in text for step in ({"type": "keyDown", "value": letter}, {"type": "pause", "duration": 100},
                                                 {"type": "keyUp", "value": letter})]})
        self.settle()


class Firefox(OtherPage):
    """By its own protocol: length:[0, number, command, parameters], and [1, number, error, result] back."""

    def __init__(self):
        profile = tempfile.mkdtemp(prefix="page_check_")
        Path(profile, "user.js").write_text(
            "".join(f"user_pref({json.dumps(name)}, {json.dumps(value)});\n" for name, value in SETTINGS.items()))
        super().__init__("firefox-esr", "--marionette", "--no-remote", "--profile", profile)
        shutil.rmtree(self._folder)
        self._folder = Path(profile)
        port = soon(lambda: int(Path(profile, "MarionetteActivePort").read_text()), "Firefox")
        self._line = soon(lambda: socket.create_connection(("127.0.0.1", port)), "Firefox").makefile("rwb")
        self._receive()
        self._ask("WebDriver:NewSession")
        self._ask("WebDriver:SetTimeouts", script=300000, pageLoad=300000)
        self._ask("WebDriver:SetWindowRect", width=640, height=480)

    def _receive(self):
        length = b""
        while (letter := self._line.read(1)) != b":":
            if not letter:
                raise Failed("Firefox has ended")
            length += letter
        return json.loads(self._line.read(int(length)))

    def _ask(self, command, **parameters):
        data = json.dumps([0, 1, command, parameters]).encode()
        self._line.write(b"%d:%s" % (len(data), data))
        self._line.flush()
        _, _, error, result = self._receive()
        if error:
            raise Failed(f"{command}: {error['message']}")
        return result

    def open(self, address):
        self._ask("WebDriver:Navigate", url=address)

    def _run(self, script, *arguments):
        return self._ask("WebDriver:ExecuteScript", script=script, args=arguments)["value"]

    def _act(self, source):
        self._ask("WebDriver:PerformActions", actions=[source])

    def _screen(self):
        return self._ask("WebDriver:TakeScreenshot", full=False)["value"]


class WebKit(OtherPage):
    """By the protocol that all drivers share."""

    def __init__(self):
        with socket.create_server(("127.0.0.1", 0)) as free:
            self._port = free.getsockname()[1]
        super().__init__("WebKitWebDriver", f"--port={self._port}")
        self._session = ""
        options = {"binary": str(WEBKIT), "args": ["--automation"]}
        made = soon(lambda: self._ask("", capabilities={"alwaysMatch": {"webkitgtk:browserOptions": options}}), "WebKit")
        self._session = "/" + made["sessionId"]
        self._ask("/timeouts", script=300000, pageLoad=300000)
        self._ask("/window/rect", width=640, height=480)

    def _ask(self, path, **parameters):
        request = urllib.request.Request(
            f"http://127.0.0.1:{self._port}/session{self._session}{path}",
            json.dumps(parameters).encode() if parameters else None, {"Content-Type": "application/json"})
        try:
            with urllib.request.urlopen(request, timeout=300) as reply:
                return json.load(reply)["value"]
        except urllib.error.HTTPError as error:
            raise Failed(f"{path}: {error.read().decode()[:300]}") from error

    def open(self, address):
        self._ask("/url", url=address)
        # It knows no other way to the player's language. The game asks for it once it has come.
        self.value("Object.defineProperty(navigator, 'language', { value: 'ko-KR' }) && 0")

    def _run(self, script, *arguments):
        return self._ask("/execute/sync", script=script, args=arguments)

    def _act(self, source):
        self._ask("/actions", actions=[source])

    def _screen(self):
        return self._ask("/screenshot")
