"""A line between browser and server that is slow, and freezes."""
import contextlib
import re
import socket
import threading
import time


class Line:
    """link: the server's address through it. What was under way when it froze never goes on, as on a phone that has
    changed its mast: neither side hears of it."""

    def __init__(self, server, bytes_a_second=1e9):
        self.frozen = False
        self.lead_to(server)
        self._rate, self._free, self._lock = bytes_a_second, 0, threading.Lock()
        self._ends = [socket.create_server(("127.0.0.1", 0))]
        self.link = f"http://127.0.0.1:{self._ends[0].getsockname()[1]}/"
        threading.Thread(target=self._accept, daemon=True).start()

    def lead_to(self, server):
        self._server = int(re.search(r":(\d+)/", server)[1])

    def close(self):
        for end in self._ends:
            with contextlib.suppress(OSError):
                end.shutdown(socket.SHUT_RDWR)
            end.close()

    def _accept(self):
        with contextlib.suppress(OSError):
            while True:
                browser = self._ends[0].accept()[0]
                self._ends.append(browser)
                try:
                    server = socket.create_connection(("127.0.0.1", self._server))
                except OSError:
                    browser.close()
                    continue
                self._ends.append(server)
                for ends in ((browser, server), (server, browser)):
                    threading.Thread(target=self._carry, args=ends, daemon=True).start()

    def _carry(self, source, target):
        with contextlib.suppress(OSError):
            while data := source.recv(4096):
                with self._lock:
                    self._free = max(self._free, time.monotonic()) + len(data) / self._rate
                    due = self._free
                time.sleep(max(0, due - time.monotonic()))
                if self.frozen:
                    return
                target.sendall(data)
            target.shutdown(socket.SHUT_RDWR)
