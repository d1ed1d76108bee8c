#!/usr/bin/python3
"""An online document service for tests, on a free port of the loopback interface.

What people put there lies in FOLDER/files. All folders and files have an id besides their place:

    /PLACE, /.docid/ID/PLACE  GET, PUT, DELETE, MKCOL and PROPFIND
    /api/dc/ID/share/         takes with whom a file is shared, and keeps it as FOLDER/share.xml
    /api/dc/ID/acl/           the same for an access list, FOLDER/acl.xml, which it gives back too

Behind "/gateway", folders are made and removed, and the answer to that is 502.

Run with a folder it prints its port and its process id, and serves while its parent lives.
"""

import os
import shutil
import sys
import threading
import time
from http.server import BaseHTTPRequestHandler, ThreadingHTTPServer
from pathlib import Path
from urllib.parse import quote, unquote, urlsplit
from xml.sax.saxutils import quoteattr


class Service(ThreadingHTTPServer):
    def __init__(self, folder):
        super().__init__(("127.0.0.1", 0), Handler)
        self.folder, self.files, self.nodes = Path(folder), Path(folder) / "files", []
        self.files.mkdir(exist_ok=True)

    def id_of(self, place):
        if place not in self.nodes:
            self.nodes.append(place)
        return f"node {self.nodes.index(place)}"

    def place_of(self, path):
        parts = [unquote(part) for part in urlsplit(path).path.split("/") if part]
        if parts[:1] != [".docid"]:
            return self.files.joinpath(*parts)
        return self.nodes[int(parts[1].removeprefix("node "))].joinpath(*parts[2:])

    def describe(self, place, with_children=True):
        is_folder = place.is_dir()
        attributes = {
            "nodeid": self.id_of(place),
            "name": place.name,
            "directory": str(is_folder).lower(),
            "recipienturl": f"http://127.0.0.1:{self.server_port}/.docid/{quote(self.id_of(place))}",
            "hascontent": "true",
            "filesize": str(place.stat().st_size),
        }
        children = "".join(self.describe(child, False) for child in place.iterdir()) if is_folder and with_children else ""
        return f"<node {' '.join(f'{name}={quoteattr(value)}' for name, value in attributes.items())}><children>{children}</children></node>"


class Handler(BaseHTTPRequestHandler):
    def handle_request(self):
        body = self.rfile.read(int(self.headers.get("Content-Length", 0)))
        if self.path.startswith("/api/dc/"):
            return self.take_request(self.path.split("/")[-2] + ".xml", body)
        place = self.server.place_of(self.path)
        if self.command in ("PUT", "MKCOL"):
            if not place.parent.is_dir():
                return self.answer(409)
            if self.command == "PUT":
                place.write_bytes(body)
            elif place.exists():
                return self.answer(405)
            else:
                place.mkdir()
            return self.answer(201, f'<response status="ok">{self.server.describe(place)}</response>')
        if not place.exists():
            return self.answer(404)
        if self.command == "PROPFIND":
            self.list(place)
        elif self.command == "DELETE":
            shutil.rmtree(place) if place.is_dir() else place.unlink()
            self.answer(204)
        elif place.is_dir():
            self.answer(200, f'<response status="ok">{self.server.describe(place)}</response>')
        else:
            self.answer(200, place.read_bytes())

    do_GET = do_PUT = do_POST = do_DELETE = do_MKCOL = do_PROPFIND = handle_request

    def take_request(self, name, body):
        file = self.server.folder / name
        if self.command == "POST":
            file.write_bytes(body)
        self.answer(200, file.read_bytes() if file.exists() else '<response status="ok"/>')

    def list(self, place):
        items = [(self.path, place)]
        if self.headers.get("Depth") == "1" and place.is_dir():
            items += [(self.path.rstrip("/") + "/" + quote(child.name), child) for child in place.iterdir()]
        self.answer(207, '<multistatus xmlns="DAV:">' + "".join(
            f"<response><href>{address}</href><propstat><prop><resourcetype>{'<collection/>' if item.is_dir() else ''}"
            f"</resourcetype><getcontentlength>{item.stat().st_size}</getcontentlength><getetag>{item.stat().st_mtime_ns}"
            "</getetag></prop></propstat></response>" for address, item in items) + "</multistatus>")

    def answer(self, status, body=b""):
        body = body.encode() if isinstance(body, str) else body
        if self.path.startswith("/gateway") and status < 300:
            status = 502
        self.send_response(status)
        self.send_header("Content-Length", len(body))
        self.end_headers()
        self.wfile.write(body)

    def log_message(self, *_):
        pass


if __name__ == "__main__":
    parent = os.getppid()
    service = Service(sys.argv[1])
    threading.Thread(target=service.serve_forever, daemon=True).start()
    print(service.server_port, os.getpid(), flush=True)
    while os.getppid() == parent:
        time.sleep(0.5)
