#!/usr/bin/python3
"""Writes the PDF files of this folder, except libreoffice.pdf, whose source is libreoffice.fodt.

Needs python3-reportlab and qpdf. Each function below is one file and says what is special about it.
"""

import subprocess
from pathlib import Path

from reportlab.pdfbase.pdfdoc import PDFArray, PDFDictionary, PDFString
from reportlab.pdfgen.canvas import Canvas

FOLDER = Path(__file__).parent


def write(name, fields, objects, on_page=None, misplaced=0, size="300 200", catalog="", form=""):
    """Writes a one-page form. `objects` maps object numbers, from 10 up, to their text; `fields` are the
    numbers of the root fields, `on_page` those of the page's widgets (all of `objects` that are widgets).
    The offsets of the cross-reference table are wrong by `misplaced` bytes."""
    if on_page is None:
        on_page = [number for number, text in objects.items() if "/Subtype /Widget" in text]
    refs = lambda numbers: "[" + " ".join(f"{number} 0 R" for number in numbers) + "]"
    objects = {
        1: f"<< /Type /Catalog /Pages 2 0 R /AcroForm 4 0 R {catalog}>>",
        2: "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
        3: f"<< /Type /Page /Parent 2 0 R /MediaBox [0 0 {size}] /Annots {refs(on_page)} >>",
        4: f"<< /Fields {refs(fields)} /DA (/Helv 10 Tf 0 g) /DR << /Font << /Helv 5 0 R >> >>\n"
           f"   /NeedAppearances true {form}>>",
        5: "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>",
        6: "<< /Type /XObject /Subtype /Form /BBox [0 0 20 20] /Length 0 >> stream\n\nendstream",
        **objects,
    }
    data = b"%PDF-1.7\n"
    table = "0000000000 65535 f \n"
    for number in range(1, max(objects) + 1):
        if number in objects:
            table += f"{len(data) + misplaced:010} 00000 n \n"
            data += f"{number} 0 obj\n{objects[number]}\nendobj\n".encode("latin-1")
        else:
            table += "0000000000 00000 f \n"
    start = len(data) + misplaced
    data += (f"xref\n0 {max(objects) + 1}\n{table}trailer\n<< /Size {max(objects) + 1} /Root 1 0 R >>\n"
             f"startxref\n{start}\n%%EOF\n").encode()
    (FOLDER / name).write_bytes(data)


def text_widget(row, entries):
    """The text of a text field's widget, in the given row of the page."""
    bottom = 170 - 25 * row
    return f"<< /Type /Annot /Subtype /Widget /FT /Tx /Rect [20 {bottom} 280 {bottom + 20}] /F 4 {entries} >>"


def plain(name, **options):
    """Two text fields, "first" and "second"."""
    write(name, [10, 11], {
        10: text_widget(0, "/T (first) /V (one)"),
        11: text_widget(1, "/T (second) /V (two)"),
    }, **options)


def loop():
    """The fields "a" and "a.b" are each other's parent and child; "a.b.c" hangs below them."""
    write("loop.pdf", [10], {
        10: "<< /T (a) /Parent 11 0 R /Kids [11 0 R] >>",
        11: "<< /T (b) /Parent 10 0 R /Kids [10 0 R 12 0 R] >>",
        12: text_widget(0, "/T (c) /Parent 11 0 R /V (below the loop)"),
    })


def missing_parents():
    """Of the children of "group", "silent" names no parent and "lost" one that does not exist."""
    write("missing-parents.pdf", [10], {
        10: "<< /T (group) /Kids [11 0 R 12 0 R 13 0 R] >>",
        11: text_widget(0, "/T (good) /Parent 10 0 R /V (one)"),
        12: text_widget(1, "/T (silent) /V (two)"),
        13: text_widget(2, "/T (lost) /Parent 99 0 R /V (three)"),
    })


def levels(count):
    """One field, `count` levels deep, each level called "n". Type and value stand at the root alone."""
    last = 9 + count
    chain = {number: f"<< /T (n) /Parent {number - 1} 0 R /Kids [{number + 1} 0 R] >>"
             for number in range(11, last)}
    write(f"levels-{count}.pdf", [10], {
        10: "<< /T (n) /FT /Tx /V (from the root) /Kids [11 0 R] >>",
        **chain,
        last: f"<< /Type /Annot /Subtype /Widget /T (n) /Parent {last - 1} 0 R /Rect [20 170 280 190] /F 4 >>",
    })


def kids_without_names():
    """"twice" has two nameless widgets; "outer.inner" has a nameless dictionary between its two names; the
    last root field has no name at all."""
    write("kids-without-names.pdf", [10, 13, 16], {
        10: "<< /T (twice) /FT /Tx /V (shown twice) /Kids [11 0 R 12 0 R] >>",
        11: text_widget(0, "/Parent 10 0 R"),
        12: text_widget(1, "/Parent 10 0 R"),
        13: "<< /T (outer) /Kids [14 0 R] >>",
        14: "<< /Parent 13 0 R /Kids [15 0 R] >>",
        15: text_widget(2, "/T (inner) /Parent 14 0 R"),
        16: text_widget(3, "/V (nameless)"),
    })


def same_name():
    """Two root fields are called "name", with two values, and two text fields "group.part"."""
    write("same-name.pdf", [10, 11, 12, 13], {
        10: text_widget(0, "/T (name) /V (one)"),
        11: text_widget(1, "/T (name) /V (two)"),
        12: "<< /T (group) /Kids [14 0 R] >>",
        13: "<< /T (group) /Kids [15 0 R] >>",
        14: text_widget(2, "/T (part) /Parent 12 0 R"),
        15: text_widget(3, "/T (part) /Parent 13 0 R"),
    })


def widget_on_no_page():
    """No page lists the widget of "hidden"."""
    write("widget-on-no-page.pdf", [10, 11], {
        10: text_widget(0, "/T (shown) /V (one)"),
        11: text_widget(1, "/T (hidden) /V (two)"),
    }, on_page=[10])


def no_type():
    """Neither "untyped" nor its parent has a type."""
    write("no-type.pdf", [10, 12], {
        10: "<< /T (group) /Kids [11 0 R] >>",
        11: text_widget(0, "/T (untyped) /Parent 10 0 R /V (one)").replace("/FT /Tx ", ""),
        12: text_widget(1, "/T (typed) /V (two)"),
    })


def numbered_radio_buttons():
    """The states of "colour" are called 0, 1 and 2; `Opt` holds what they stand for. Green is set."""
    button = lambda state: (
        f"<< /Type /Annot /Subtype /Widget /Parent 10 0 R /Rect [20 {170 - 25 * state} 40 {190 - 25 * state}] /F 4\n"
        f"   /AS /{1 if state == 1 else 'Off'} /MK << /CA (l) >> /AP << /N << /{state} 6 0 R /Off 6 0 R >> >> >>")
    write("numbered-radio-buttons.pdf", [10], {
        10: "<< /T (colour) /FT /Btn /Ff 49152 /V /1 /Opt [(red) (green) (blue)]\n"
            "   /Kids [11 0 R 12 0 R 13 0 R] >>",
        11: button(0), 12: button(1), 13: button(2),
    })


def mixed_name_encodings():
    """The name "Größe.Ελλάδα": the parent's part in one byte a character, the child's in UTF-16."""
    greek = "\ufeffΕλλάδα".encode("utf-16-be").hex().upper()
    write("mixed-name-encodings.pdf", [10], {
        10: "<< /T (Gr\xf6\xdfe) /Kids [11 0 R] >>",
        11: text_widget(0, f"/T <{greek}> /Parent 10 0 R /V (one)"),
    })


def through_qpdf(name, *options):
    subprocess.run(["qpdf", "--static-id", *options, FOLDER / "plain.pdf", FOLDER / name], check=True)


def beyond_repair():
    """Ends in the middle of its second object: there is no catalog to be found."""
    (FOLDER / "beyond-repair.pdf").write_bytes(
        b"%PDF-1.7\n2 0 obj\n<< /Type /Pages /Kids [3 0 R] /Count 1 >>\nendobj\n3 0 obj\n<< /Type /Pa")


def reportlab():
    """Names of two parts, names and values in other scripts, and no appearances for them."""
    page = Canvas(str(FOLDER / "reportlab.pdf"), pagesize=(300, 200), invariant=1)
    form = page.acroForm
    groups = {}
    for row, (group, name, value) in enumerate([
            ("person", "name", "Jane Roe"),
            ("person", "имя", "Анна Ковалёва"),
            ("住所", "市", "東京"),
            ("住所", "country", "Ελλάδα"),
            ("عنوان", "مدينة", "القاهرة"),
    ]):
        form.textfield(name=name, x=20, y=170 - 25 * row, width=260, height=20, fontSize=10)
        reference = form.fields.pop()
        field = page._doc.idToObject[reference.name].dict
        field["V"] = field["DV"] = PDFString(value)
        del field["AP"]
        if group not in groups:
            groups[group] = PDFDictionary({"T": PDFString(group), "Kids": PDFArray([])})
            form.fields.append(form.getRef(groups[group]))
        groups[group].dict["Kids"].sequence.append(reference)
        field["Parent"] = form.getRef(groups[group])
    form.extras["NeedAppearances"] = "true"
    page.showPage()
    page.save()


def reportlab_buttons():
    """Check boxes and radio buttons; a state has a letter outside ASCII."""
    page = Canvas(str(FOLDER / "reportlab-buttons.pdf"), pagesize=(300, 200), invariant=1)
    form = page.acroForm
    form.checkbox(name="agree", x=20, y=160, checked=True)
    form.checkbox(name="both", x=60, y=160, buttonStyle="cross")
    form.radio(name="size", value="small", x=20, y=120, selected=True)
    form.radio(name="size", value="größer", x=60, y=120)
    form.radio(name="size", value="L", x=100, y=120, shape="square", buttonStyle="star")
    page.showPage()
    page.save()


TAB_DELIMITED = r"""function bMemberOf(strName, aStrNames)
{
    for (var nMembIdx in aStrNames)
    {
        if (strName == aStrNames[nMembIdx])
            return true;
    }
    return false;
}

function strTabDelimited(oParam)
{
    var bNeedTab = false;
    var strNames = "";
    var strValues = "";
    for (var i = 0; i < oParam.oDoc.numFields; ++i)
    {
        var strFieldName = oParam.oDoc.getNthFieldName(i);
        if ((null == oParam.aFields || bMemberOf(strFieldName, oParam.aFields))
            && (null == oParam.strXclField || strFieldName != oParam.strXclField)
            && (oParam.oDoc.getField(strFieldName).type != "button"))
        {
            if (bNeedTab)
            {
                if (oParam.bFieldNames)
                    strNames += "\t";
                strValues += "\t";
            }
            if (oParam.bFieldNames)
                strNames += strFieldName;
            strValues += oParam.oDoc.getField(strFieldName).value;
            bNeedTab = true;
        }
    }
    if (oParam.bFieldNames)
        return strNames + "\n" + strValues;
    else
        return strValues;
}

"""


def barcodes():
    """The fields "name" and "city", and below them a barcode of each symbology: in the left column with
    their values tab-delimited, in the right one as XFDF. Each stands in a cell of 250 by 200 points."""
    def script(head, value):
        text = (f"{head}try\n{{\n    if ( app.viewerVersion >= ZRVK.PMD_Need_Version )\n"
                f"        event.value = {value};\n"
                '    else event.value = " ";\n}\ncatch (e)\n{\n    event.value = " ";\n}')
        text = text.replace("\\", "\\\\").replace("\n", "\\r\\n")
        return f"<< /S /JavaScript /JS ({text}) >>"

    objects = {
        7: "<< /S /JavaScript /JS (this.ZRVK = {PMD_Need_Version: 7.05};) >>",
        8: script(TAB_DELIMITED, 'strTabDelimited({oDoc: this, aFields: ["name", "city"], bFieldNames: true})'),
        9: script("", 'this.exportAsXFDFStr({aFields: ["name", "city"], cHRef: "barcodes.pdf"})'),
        10: text_widget(-20, "/T (name)"),
        11: text_widget(-19, "/T (city) /V (Troms\\370)"),
    }
    for row, (symbology, parameters) in enumerate({
        "PDF417": "/XSymWidth 4 /XSymHeight 8 /ECC 5 /nCodeWordCol 0 /nCodeWordRow 0",
        "QRCode": "/XSymWidth 6 /ECC 1",
        "DataMatrix": "/XSymWidth 6",
    }.items()):
        for column, kind in enumerate(["tabs", "xfdf"]):
            left, bottom = 17 + 250 * column, 410 - 200 * row
            objects[max(objects) + 1] = (
                f"<< /Type /Annot /Subtype /Widget /FT /Tx /T ({symbology} {kind}) /F 4 /Ff 4097 /DataPrep 0\n"
                f"   /Rect [{left} {bottom} {left + 216} {bottom + 180}] /AA << /C {8 + column} 0 R >>\n"
                f"   /PMD << /Type /PaperMetaData /Version 1 /Symbology /{symbology} {parameters}\n"
                "           /Resolution 300.0 /Width 3.0 /Height 2.5 /Caption (barcodes.pdf) >> >>")
    write("barcodes.pdf", range(10, 18), objects, size="500 700",
          catalog="/Names << /JavaScript << /Names [(version) 7 0 R] >> >> ",
          form="/CO [" + " ".join(f"{number} 0 R" for number in range(12, 18)) + "] ")


plain("plain.pdf")
barcodes()
plain("broken-xref.pdf", misplaced=7)
through_qpdf("encrypted.pdf", "--static-aes-iv", "--encrypt", "secret", "owner", "128", "--use-aes=y", "--")
through_qpdf("object-streams.pdf", "--object-streams=generate")
beyond_repair()
reportlab()
reportlab_buttons()
loop()
missing_parents()
levels(250)
levels(300)
kids_without_names()
same_name()
widget_on_no_page()
no_type()
numbered_radio_buttons()
mixed_name_encodings()
