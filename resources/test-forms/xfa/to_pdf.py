#!/usr/bin/env python3
"""Puts an XDP into a PDF, a stream for each packet: to_pdf.py FORM.xdp FORM.pdf [OPTION]

The pages have a field for each one of the template, in as many rows as the data has. With
--needs-rendering there are none, and the catalog says that the form has yet to be written; with
--dynamic it is also to be laid out anew while people fill it in. Its pages are drawn from that layout
then; with --written they are written into the document instead, as older forms ask for it.
"""
import re
import sys
from xml.dom import minidom

CONFIG = """<config xmlns="http://www.xfa.org/schema/xci/3.1/"><present><pdf><version>1.7</version>\
<interactive>1</interactive></pdf>%s</present>%s</config>"""
WRITTEN = "<behaviorOverride>LegacyRendering:1</behaviorOverride>"
DYNAMIC = "<viewer><viewer7><dynamicRender>required</dynamicRender></viewer7></viewer>"

source, target, *options = sys.argv[1:]
is_written = "--written" in options
is_dynamic = is_written or "--dynamic" in options
needs_rendering = is_dynamic or "--needs-rendering" in options
document = minidom.parse(source)
packets = [node for node in document.documentElement.childNodes if node.nodeType == node.ELEMENT_NODE]


def elements(parent, *names):
    return [node for node in (parent.childNodes if parent else [])
            if node.nodeType == node.ELEMENT_NODE and (not names or node.localName in names)]


def first(parent, *path):
    for name in path:
        parent = next(iter(elements(parent, name)), None)
    return parent


def text_of(node):
    return "".join(child.data for child in node.childNodes if hasattr(child, "data")) if node else ""


objects = []


def add(body, stream=None):
    if stream is not None:
        body = f"<<{body} /Length {len(stream)}>>\nstream\n".encode() + stream + b"\nendstream"
    objects.append(body if isinstance(body, bytes) else body.encode())
    return len(objects)


def text(value):
    return "<feff" + value.encode("utf-16-be", "surrogatepass").hex() + ">" if value else "()"


catalog, pages, page, font = (add("") for _ in range(4))
widgets = []


def add_widget(entries, parent=None):
    x, y = 50 + len(widgets) % 4 * 130, 780 - len(widgets) // 4 * 25
    rect = f"[{x} {y - 18} {x + 120} {y}]"
    widgets.append(add(f"<</Type /Annot /Subtype /Widget /F 4 /P {page} 0 R /Rect {rect} "
                       f"/DA (/Helv 10 Tf 0 g) {entries} {f'/Parent {parent} 0 R' if parent else ''}>>"))
    return widgets[-1]


def pdf_name(value):
    return "".join(chr(byte) if chr(byte).isalnum() and byte < 128 else f"#{byte:02x}" for byte in value.encode())


def states(on):
    on = "On" if on in ("", "Off") else on
    box = add("/Type /XObject /Subtype /Form /BBox [0 0 120 18]", b"0 0 18 18 re S")
    return f"/AS /Off /AP <</N <</{pdf_name(on)} {box} 0 R /Off {box} 0 R>> >>"


def items(node):
    lists = [[text_of(item) for item in elements(each)] for each in elements(node, "items")]
    return lists or [[]]


def add_field(node, name, parent):
    ui = next(iter(elements(first(node, "ui"))), None)
    kind = ui.localName if ui else "textEdit"
    entries = f"/T {text(name)} "
    if kind == "button":
        return add_widget(entries + "/FT /Btn /Ff 65536", parent)
    if kind == "checkButton":
        return add_widget(entries + "/FT /Btn " + states(items(node)[0][0]), parent)
    if kind == "choiceList":
        shown, *stored = items(node)
        pairs = zip(stored[0] if stored else shown, shown)
        options = " ".join(f"[{text(key)} {text(item)}]" for key, item in pairs)
        flags = {"always": 0, "multiSelect": 2097152}.get(ui.getAttribute("open"), 131072)
        if flags == 131072 and ui.getAttribute("textEntry") == "1":
            flags |= 262144
        return add_widget(entries + f"/FT /Ch /Ff {flags} /Opt [{options}]", parent)
    flags = 8192 if kind == "passwordEdit" else 4096 if ui and ui.getAttribute("multiLine") == "1" else 0
    return add_widget(entries + f"/FT /{'Sig' if kind == 'signature' else 'Tx'} /Ff {flags}", parent)


def add_group(node, name, parent):
    group = add("")
    kids = [add_widget(states(items(member)[0][0]), group) for member in elements(node, "field")]
    objects[group - 1] = (f"<</T {text(name)} /FT /Btn /Ff 49152 /Kids [{' '.join(f'{k} 0 R' for k in kids)}]"
                          f"{f' /Parent {parent} 0 R' if parent else ''}>>").encode()
    return group


# What stands in an area, or in one without a name, counts with its neighbours.
def add_subform(node, data, name, parent=None, counts=None):
    own = add("")
    kids, counts = [], {} if counts is None else counts
    for child in elements(node, "subform", "area", "exclGroup", "field", "draw"):
        child_name, kind = child.getAttribute("name"), "#" + child.localName
        rows = elements(data, child_name) if child_name and child.localName == "subform" else []
        occur = first(child, "occur") if child.localName == "subform" else None
        least = int(occur.getAttribute("min") or 1) if occur else 1
        for row in rows + [data] * (min(max(least, 1), 9) - len(rows)):
            for key in {child_name or kind, kind}:
                counts[key] = counts.get(key, -1) + 1
            place = f"{child_name or kind}[{counts[child_name or kind]}]"
            if child.localName == "draw":
                continue
            if child.localName == "field":
                kids.append(add_field(child, place, own))
            elif child.localName == "exclGroup":
                kids.append(add_group(child, place, own))
            else:
                is_counted_here = not child_name or child.localName == "area"
                kids.extend(add_subform(child, row, place, own, counts if is_counted_here else None))
    if not kids: # the heading of a table, say
        objects[own - 1] = b"null"
        return []
    objects[own - 1] = (f"<</T {text(name)} /Kids [{' '.join(f'{k} 0 R' for k in kids)}]"
                        f"{f' /Parent {parent} 0 R' if parent else ''}>>").encode()
    return [own]


root = first(next(packet for packet in packets if packet.localName == "template"), "subform")
data = first(next((packet for packet in packets if packet.localName == "datasets"), None), "data")
name = root.getAttribute("name")
fields = [] if needs_rendering else add_subform(root, first(data, name), f"{name}[0]")

parts = [("preamble", '<xdp:xdp xmlns:xdp="http://ns.adobe.com/xdp/">')]
if not any(packet.localName == "config" for packet in packets):
    parts.append(("config", CONFIG % (WRITTEN if is_written else "", DYNAMIC if is_dynamic else "")))
parts += [(packet.localName, packet.toxml()) for packet in packets]
if is_written: # which the newest forms can't ask for
    parts = [(name, re.sub("/xfa-template/3.[3-6]/", "/xfa-template/3.2/", data)) for name, data in parts]
parts.append(("postamble", "</xdp:xdp>"))
entry = " ".join(f"({part}) {add('', xml.encode())} 0 R" for part, xml in parts)

objects[catalog - 1] = (
    f"<</Type /Catalog /Pages {pages} 0 R {'/NeedsRendering true' if needs_rendering else ''} "
    f"/AcroForm <</Fields [{' '.join(f'{f} 0 R' for f in fields)}] /XFA [{entry}] "
    f"/DA (/Helv 10 Tf 0 g) /DR <</Font <</Helv {font} 0 R>> >> >> >>").encode()
objects[pages - 1] = f"<</Type /Pages /Kids [{page} 0 R] /Count 1>>".encode()
objects[page - 1] = (f"<</Type /Page /Parent {pages} 0 R /MediaBox [0 {min(0, 700 - len(widgets) // 4 * 25)} 595 842] "
                     f"/Annots [{' '.join(f'{w} 0 R' for w in widgets)}]>>").encode()
objects[font - 1] = b"<</Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding>>"

with open(target, "wb") as file:
    file.write(b"%PDF-1.7\n")
    places = []
    for number, body in enumerate(objects, 1):
        places.append(file.tell())
        file.write(b"%d 0 obj\n%s\nendobj\n" % (number, body))
    start = file.tell()
    file.write(b"xref\n0 %d\n0000000000 65535 f \n" % (len(objects) + 1))
    for place in places:
        file.write(b"%010d 00000 n \n" % place)
    file.write(b"trailer <</Root %d 0 R /Size %d>>\nstartxref\n%d\n%%%%EOF\n"
               % (catalog, len(objects) + 1, start))
