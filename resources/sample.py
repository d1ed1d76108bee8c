#!/usr/bin/python3
"""Writes sample.pdf, the form that ./run opens when it is given no file. Needs python3-reportlab."""

from pathlib import Path

from reportlab.lib.colors import HexColor, white
from reportlab.lib.pagesizes import A4
from reportlab.pdfbase.pdfdoc import PDFArray, PDFDictionary, PDFName, PDFString
from reportlab.pdfgen.canvas import Canvas

INK = HexColor("#1f2d3d")
QUIET = HexColor("#6b7a8c")
ACCENT = HexColor("#0f6e84")
TINT = HexColor("#f2f7f9")
LINE = HexColor("#b9c7d1")

LEFT, RIGHT = 56, A4[0] - 56
COLUMN = (RIGHT - LEFT - 24) / 2
MIDDLE = LEFT + COLUMN + 24


def label(page, x, y, text, hint=""):
    page.setFillColor(INK)
    page.setFont("Helvetica-Bold", 9)
    page.drawString(x, y, text)
    if hint:
        page.setFillColor(QUIET)
        page.setFont("Helvetica", 8)
        page.drawString(x + page.stringWidth(text, "Helvetica-Bold", 9) + 6, y, hint)


def heading(page, y, text):
    page.setFillColor(ACCENT)
    page.setFont("Helvetica-Bold", 12)
    page.drawString(LEFT, y, text)
    page.setStrokeColor(LINE)
    page.setLineWidth(0.5)
    page.line(LEFT, y - 7, RIGHT, y - 7)


def draw_comb(page, field, cells, width, look):
    """ReportLab sets the comb flag but draws no cells."""
    form, height = page.acroForm, look["height"]
    edges = [width * cell / cells for cell in range(1, cells)]
    lines = "".join(f"{edge:.2f} 0 m {edge:.2f} {height} l " for edge in edges)
    face = form.makeStream(
        width, height,
        f"{form.streamFillColor(look['fillColor'])} {form.streamStrokeColor(look['borderColor'])} "
        f"0 0 {width} {height} re f 0.5 0.5 {width - 1} {height - 1} re {lines}S /Tx BMC EMC")
    page._doc.idToObject[field.name].dict["AP"] = PDFDictionary({"N": form.getRef(face)})


def push_button(page, name, caption, x, y, width, height, tooltip):
    """ReportLab draws every kind of field but this one."""
    form = page.acroForm
    _, font = form.makeFont("Helvetica")
    baseline = (height - 10) / 2 + 2
    start = (width - page.stringWidth(caption, "Helvetica", 10)) / 2
    face = form.makeStream(
        width, height,
        f"{form.streamFillColor(ACCENT)} 0 0 {width} {height} re f "
        f"BT /{font} 10 Tf 1 g {start:.2f} {baseline:.2f} Td ({caption}) Tj ET",
        Resources=PDFDictionary({"Font": PDFDictionary({font: form.fonts[font]})}))
    widget = PDFDictionary({
        "Type": PDFName("Annot"), "Subtype": PDFName("Widget"), "FT": PDFName("Btn"), "Ff": 1 << 16,
        "T": PDFString(name), "TU": PDFString(tooltip), "F": 4, "H": PDFName("P"),
        "P": page._doc.thisPageRef(),
        "Rect": PDFArray([x, y, x + width, y + height]),
        "DA": PDFString(f"/{font} 10 Tf 1 g"),
        "MK": PDFDictionary({"CA": PDFString(caption), "BG": PDFArray(ACCENT.rgb())}),
        "AP": PDFDictionary({"N": form.getRef(face)}),
        "A": PDFDictionary({"S": PDFName("ResetForm")}),
    })
    page._addAnnotation(widget)
    form.fields.append(form.getRef(widget))


def main():
    target = Path(__file__).with_name("sample.pdf")
    page = Canvas(str(target), pagesize=A4, invariant=1, pageCompression=1, lang="en")
    page.setTitle("Kite weekend: registration")
    form = page.acroForm
    look = dict(fillColor=TINT, borderColor=LINE, textColor=INK, borderWidth=1, fontSize=11, height=20)

    page.setFillColor(ACCENT)
    page.rect(0, A4[1] - 112, A4[0], 112, stroke=0, fill=1)
    page.setFillColor(white)
    page.setFont("Helvetica-Bold", 24)
    page.drawString(LEFT, A4[1] - 62, "Kite weekend")
    page.setFont("Helvetica", 11)
    page.drawString(LEFT, A4[1] - 84, "Registration for the spring meeting on Holm Beach, 17 to 19 May")
    page.setStrokeColor(white)
    page.setLineWidth(1.5)
    page.setLineJoin(1)
    kite = page.beginPath()
    kite.moveTo(492, 826)
    for corner in (518, 798), (492, 762), (466, 798):
        kite.lineTo(*corner)
    kite.close()
    page.drawPath(kite)
    page.line(492, 826, 492, 762)
    page.line(466, 798, 518, 798)
    page.bezier(492, 762, 508, 750, 462, 752, 476, 738)

    heading(page, 694, "About you")
    label(page, LEFT, 668, "Name")
    form.textfield(name="name", tooltip="Your first and last name", x=LEFT, y=640, width=COLUMN,
                   maxlen=None, **look)
    label(page, MIDDLE, 668, "Country")
    form.choice(name="country", tooltip="Where you are coming from", x=MIDDLE, y=640, width=COLUMN,
                value="Australia",
                options=["Australia", "Brazil", "Canada", "France", "Germany", "India", "Japan", "Kenya",
                         "Mexico", "Norway", "United Kingdom", "United States"], **look)
    label(page, LEFT, 614, "Member number", "8 characters")
    form.textfield(name="member", tooltip="The number on your membership card", x=LEFT, y=586, width=COLUMN,
                   fieldFlags="comb doNotScroll", maxlen=8, **look)
    draw_comb(page, form.fields[-1], 8, COLUMN, look)
    label(page, MIDDLE, 614, "Password", "for the photo gallery")
    form.textfield(name="password", tooltip="A password for the photo gallery", x=MIDDLE, y=586,
                   width=COLUMN, maxlen=None, fieldFlags="password doNotSpellCheck", **look)

    heading(page, 546, "Your kite")
    label(page, LEFT, 520, "Colour of the sail")
    for number, (value, shade) in enumerate([("red", "#c0392b"), ("green", "#2e8b57"), ("blue", "#2563a8")]):
        y = 492 - 24 * number
        form.radio(name="colour", value=value, tooltip="Colour of the sail", x=LEFT, y=y, size=16,
                   fillColor=white, borderColor=LINE, textColor=ACCENT, fieldFlags="noToggleToOff radio")
        page.setFillColor(HexColor(shade))
        page.roundRect(LEFT + 26, y + 3, 10, 10, 2, stroke=0, fill=1)
        page.setFillColor(INK)
        page.setFont("Helvetica", 11)
        page.drawString(LEFT + 44, y + 4, value.capitalize())
    label(page, MIDDLE, 520, "Workshops", "choose as many as you like")
    form.listbox(name="workshops", tooltip="The workshops you want to join", x=MIDDLE, y=440,
                 width=COLUMN, value="Sewing a sail", fieldFlags="multiSelect",
                 options=["Sewing a sail", "Bridles and knots", "Two-line flying", "Kites for children",
                          "Photography from a kite"], **{**look, "height": 72})

    heading(page, 400, "Anything else")
    label(page, LEFT, 374, "Notes for the organisers", "food, sleeping places, questions")
    form.textfield(name="notes", tooltip="Notes for the organisers", x=LEFT, y=268, width=RIGHT - LEFT,
                   maxlen=None, fieldFlags="multiline", **{**look, "height": 98})
    form.checkbox(name="agree", tooltip="I agree to the beach rules", x=LEFT, y=230, size=16,
                  fillColor=white, borderColor=LINE, textColor=ACCENT, fieldFlags="")
    page.setFillColor(INK)
    page.setFont("Helvetica", 11)
    page.drawString(LEFT + 26, 234, "I have read the beach rules and agree to them.")
    push_button(page, "clear", "Clear the form", LEFT, 184, 104, 26, "Empty every field")

    page.setFillColor(QUIET)
    page.setFont("Helvetica", 8)
    page.drawString(LEFT, 40, "Please send the form back by 30 April.")
    page.save()


main()
