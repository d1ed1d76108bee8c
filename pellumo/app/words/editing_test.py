"""What pictures of an edit show, against pdftoppm's of the saved file."""

import json
import struct
import subprocess
import sys
import zlib
from pathlib import Path

PROGRAM, WORK = sys.argv[1], Path(sys.argv[2])


def run(*command):
    return subprocess.run(list(map(str, command)), check=True, stdout=subprocess.PIPE).stdout


def read_png(file, width, height):
    """The top left corner: red, green and blue by x and y."""
    data, place, packed = file.read_bytes(), 8, b""
    stride = 3 * struct.unpack(">I", data[16:20])[0] + 1
    while place < len(data):
        size, kind = struct.unpack(">I4s", data[place : place + 8])
        packed += data[place + 8 : place + 8 + size] if kind == b"IDAT" else b""
        place += size + 12
    raw, above, picture = zlib.decompress(packed), bytes(3 * width + 3), {}
    for y in range(height):
        kind, row = raw[y * stride], bytearray(3) + raw[y * stride + 1 : y * stride + 1 + 3 * width]
        for i in range(3, len(row)):
            a, b, c = row[i - 3], above[i], above[i - 3]
            if kind == 4:
                row[i] = (row[i] + min((a, b, c), key=lambda near: abs(a + b - c - near))) % 256
            else:
                row[i] = (row[i] + (0, a, b, (a + b) // 2)[kind]) % 256
        picture.update(((x, y), row[3 * x + 3 : 3 * x + 6]) for x in range(width))
        above = row
    return picture


def ink_beside(picture, blank):
    return {place for place, colour in picture.items() if sum(blank[place]) - sum(colour) > 3 * 60}


def bounds(ink):
    return [pick(point[axis] for point in ink) for axis in (0, 1) for pick in (min, max)]


def alone(form, name, turn, page_turn):
    """A file whose page is cut down to that field, and the size of its picture."""
    whole = json.loads(run("qpdf", "--json", form))
    field = next(f for f in whole["acroform"]["fields"] if f["fullname"] == name)
    keys = ["obj:" + field["annotation"]["object"], "obj:" + whole["pages"][0]["object"]]
    widget, page = (whole["qpdf"][1][key]["value"] for key in keys)
    left, bottom, right, top = widget["/Rect"]
    if turn % 180:
        right, top = left + top - bottom, bottom + right - left
    widget["/Rect"] = [left, bottom, right, top]
    widget.setdefault("/MK", {})["/R"] = turn
    box = [int(left) - 4, int(bottom) - 4, int(right) + 5, int(top) + 5]
    page.update({"/MediaBox": box, "/CropBox": box, "/Rotate": page_turn, "/Contents": [],
                 "/Annots": [field["annotation"]["object"]]})
    update = {"qpdf": [whole["qpdf"][0], {key: whole["qpdf"][1][key] for key in keys}]}
    (WORK / "update.json").write_text(json.dumps(update))
    run("qpdf", form, f"--update-from-json={WORK}/update.json", WORK / "alone.pdf")
    size = box[2] - box[0], box[3] - box[1]
    return WORK / "alone.pdf", size[::-1] if page_turn % 180 else size


def check_text_stays(form, name, text, turn, page_turn):
    file, size = alone(form, name, turn, page_turn)
    run(PROGRAM, file, "edit", name, "", "picture", WORK / "empty.png", "save", WORK / "empty.pdf",
        "edit", name, f" {text} ", "picture", WORK / "end.png", "select", 0, 0,
        "picture", WORK / "start.png", "save", WORK / "full.pdf")
    for saved in ("empty", "full"):
        run("pdftoppm", "-r", 72, "-png", "-singlefile", WORK / f"{saved}.pdf", WORK / f"saved-{saved}")
    empty, end, start, saved_empty, saved_full = (
        read_png(WORK / f"{picture}.png", *size)
        for picture in ("empty", "end", "start", "saved-empty", "saved-full"))
    # The caret is in another place in each of the two.
    edited = bounds(ink_beside(end, empty) & ink_beside(start, empty))
    saved = bounds(ink_beside(saved_full, saved_empty))
    if any(abs(a - b) > 1 for a, b in zip(edited, saved)):
        sys.exit(f"{form}, {name}, turned {turn} on {page_turn}: {edited} edited, {saved} saved")


def check_marks():
    file, size = alone("resources/sample.pdf", "notes", 0, 0)

    def colours(*words):
        run(PROGRAM, file, "edit", "notes", *words, "picture", WORK / "marks.png")
        return read_png(WORK / "marks.png", *size)

    reds = lambda picture: sum(red > green + 100 for red, green, _ in picture.values())
    plain = colours("a kite")
    assert reds(plain) == 0
    assert reds(colours("a kyte")) > 10, "a misspelled word is marked"
    selected = colours("a kite", "select", 2, 6)
    assert sum(selected[place] != plain[place] for place in plain) > 100, "the selection shows"


def check_live_form():
    def live(form):
        run(sys.executable, "resources/test-forms/xfa/to_pdf.py", form, WORK / "live.pdf", "--dynamic")
        return WORK / "live.pdf"

    run(PROGRAM, live("resources/test-forms/xfa/visit.xdp"), "choose", "visit[0].country[0]", "Japan",
        "press", "visit[0].room[0]:S", "choose", "visit[0].#subform[0].arrival[0]", "2031-01-05",
        "type", "visit[0].notes[0]", "none", "picture", WORK / "edited.png", "save", WORK / "stay.pdf")
    run(PROGRAM, WORK / "stay.pdf", "picture", WORK / "opened.png")
    assert (WORK / "edited.png").read_bytes() == (WORK / "opened.png").read_bytes(), "an edit left traces"

    (WORK / "seal.xdp").write_text(
        "<xfa><template xmlns='http://www.xfa.org/schema/xfa-template/3.6/'><subform name='f' layout='tb'>"
        "<pageSet><pageArea><contentArea w='500pt' h='700pt'/><medium short='612pt' long='792pt'/></pageArea>"
        "</pageSet><field name='a' w='80pt' h='40pt'><ui><textEdit/></ui></field>"
        "<field name='b' w='80pt' h='40pt'><ui><signature/></ui></field></subform></template></xfa>")
    run(PROGRAM, live(WORK / "seal.xdp"), "picture", WORK / "seal.png")
    picture = read_png(WORK / "seal.png", 80, 80)
    tints = zip(picture[40, 20], picture[40, 60])
    assert all(abs(a - b) < 3 for a, b in tints), "a signature is highlighted like other fields"


FIELDS = [
    ("resources/sample.pdf", "name", "Hug it"),
    ("resources/sample.pdf", "member", "123"),
    ("resources/sample.pdf", "notes", "Hug\nit\ngently"),
    ("resources/test-forms/reportlab.pdf", "person.name", "Hug it"),
    ("resources/test-forms/libreoffice.pdf", "surname", "Hug it"),
    ("resources/test-forms/libreoffice.pdf", "remarks", "Hug\nit"),
]
for field in FIELDS:
    for turns in ((0, 0), (90, 0), (180, 90), (270, 270)):
        check_text_stays(*field, *turns)
check_marks()
check_live_form()
