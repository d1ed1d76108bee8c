#!/usr/bin/python3
"""A web server for tests, on a free port of the loopback interface.

It keeps the Nth request in FOLDER/request-N, as it came, and answers by the start of the path:

    /file/NAME           that file of FOLDER, with the type of its extension
    /unsized/NAME        the same without a length
    /broken/NAME         half of it
    /failing/NAME        all of it, with the status 500
    /login/NAME          the file, to ann with the password sésame
    /digest/NAME         the same by a digest
    /status/N            that status, with a line of text
    /redirect/N/ADDRESS  that status, with the rest of the path as Location
    /members/N/ADDRESS   the same after the login
    /full/NAME           as WebDAV servers that keep half a file when their disk is full
    /hangup              nothing at all

As a proxy it wants that login too, and answers itself; it opens no tunnel.

Run with a folder it prints its port and its process id, and serves while its parent lives.
"""

import base64
import hashlib
import os
import sys
import threading
import time
from http.server import BaseHTTPRequestHandler, ThreadingHTTPServer
from pathlib import Path
from urllib.parse import unquote, urlsplit
from urllib.request import parse_http_list, parse_keqv_list

TYPES = {
    ".fdf": "application/vnd.fdf",
    ".xfdf": "application/vnd.zorvik.xfdf; charset=utf-8",
    ".XFDF": "Application/XFDF",
    ".xdp": "application/vnd.zorvik.xdp+xml",
    ".pdf": "application/pdf",
    ".PDF": "application/octet-stream",
    ".txt": "text/plain",
    ".latin2": "text/plain; charset=ISO-8859-2",
    ".html": "text/html; charset=utf-8",
}
LOGIN = "Basic " + base64.b64encode("ann:sésame".encode()).decode()


class Handler(BaseHTTPRequestHandler):
    def do_GET(self):
        self.body = self.rfile.read(int(self.headers.get("Content-Length", 0)))
        self.server.keep(self)
        if not self.path.startswith("/"):
            if self.headers.get("Proxy-Authorization") != LOGIN:
                return self.answer(407, {"Proxy-Authenticate": 'Basic realm="Gate"'}, b"Who?")
            self.path = urlsplit(self.path).path
        kind, _, rest = self.path[1:].partition("/")
        if kind == "digest" and not self.has_right_digest():
            self.answer(401, {"WWW-Authenticate": 'Digest realm="Members", nonce="n"'}, b"Who?")
        elif kind in ("login", "members") and self.headers.get("Authorization") != LOGIN:
            self.answer(401, {"WWW-Authenticate": 'Basic realm="Members"'}, b"Who?")
        elif kind == "status":
            self.answer(int(rest), {"Content-Type": "text/plain"}, b"That is all.")
        elif kind == "full":
            self.answer({"PUT": 405, "DELETE": 204}.get(self.command, 500), {}, b"")
        elif kind in ("redirect", "members"):
            status, _, address = rest.partition("/")
            self.answer(int(status), {"Location": unquote(address)}, b"Moved.")
        elif kind != "hangup":
            self.send_file(kind, self.server.folder / unquote(rest.partition("?")[0]))

    do_POST = do_PUT = do_DELETE = do_PROPFIND = do_CONNECT = do_GET

    def has_right_digest(self):
        def md5(text):
            return hashlib.md5(text.encode()).hexdigest()
        given = parse_keqv_list(parse_http_list(self.headers.get("Authorization", "").partition(" ")[2]))
        return given.get("response") == md5(f"{md5('ann:Members:sésame')}:n:{md5(f'{self.command}:{self.path}')}")

    def send_file(self, kind, file):
        if not file.is_file():
            return self.answer(404, {}, b"")
        body = file.read_bytes()
        headers = {"Content-Type": TYPES[file.suffix]} if file.suffix in TYPES else {}
        length = None if kind == "unsized" else len(body)
        self.answer(500 if kind == "failing" else 200, headers, body[:len(body) // 2] if kind == "broken" else body, length)

    def answer(self, status, headers, body, length=-1):
        self.send_response(status)
        for name, value in headers.items():
            self.send_header(name, value)
        if length is not None:
            self.send_header("Content-Length", len(body) if length < 0 else length)
        self.end_headers()
        self.wfile.write(body)

    def log_message(self, *_):
        pass


class WebServer(ThreadingHTTPServer):
    def __init__(self, folder, tls=None):
        super().__init__(("127.0.0.1", 0), Handler)
        if tls:
            self.socket = tls.wrap_socket(self.socket, server_side=True)
        self.folder, self.requests, self.lock = Path(folder), [], threading.Lock()
        self.url = f"{'https' if tls else 'http'}://127.0.0.1:{self.server_port}"
        threading.Thread(target=self.serve_forever, daemon=True).start()

    def keep(self, request):
        with self.lock:
            self.requests.append(request)
            head = "".join(f"{name}: {value}\n" for name, value in request.headers.items())
            # Whoever waits for the file finds all of it.
            unfinished = self.folder / "request"
            unfinished.write_bytes(
                f"{request.command} {request.path}\n{head}\n".encode("latin-1") + request.body)
            unfinished.rename(self.folder / f"request-{len(self.requests)}")

    def handle_error(self, *_):
        pass  # clients may hang up too


if __name__ == "__main__":
    parent = os.getppid()
    print(WebServer(sys.argv[1]).server_port, os.getpid(), flush=True)
    while os.getppid() == parent:
        time.sleep(0.5)
