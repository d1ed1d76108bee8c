# xvfb-run scribus -g -ns -py make_scribus.py
import os
import pathlib
import tempfile

import scribus as s

target = os.path.abspath("scribus.pdf")
s.newDocument(s.PAPER_A4, (20, 20, 20, 20), s.PORTRAIT, 1, s.UNIT_POINTS, s.PAGE_1, 0, 1)
TEXT_FIELD = 2
KEYSTROKE, FORMAT, VALIDATE, CALCULATE = 6, 7, 8, 9
NUMBER = '(1, 0, 0, 0, "", true)'
for row, name in enumerate(["first", "second", "sum"]):
    field = s.createPdfAnnotation(TEXT_FIELD, 72, 72 + 30 * row, 200, 20, name)
    s.setJSActionScript(KEYSTROKE, "AFNumber_Keystroke" + NUMBER, field)
    s.setJSActionScript(FORMAT, "AFNumber_Format" + NUMBER, field)
s.setJSActionScript(VALIDATE, "AFRange_Validate(true, 0, false, 0)", "first")
s.setJSActionScript(CALCULATE, 'AFSimple_Calculate("SUM", new Array("first", "second"))', "sum")

# A field's scripts are exported only with a switch that this interface lacks.
with tempfile.TemporaryDirectory() as folder:
    source = pathlib.Path(folder, "form.sla")
    s.saveDocAs(str(source))
    s.closeDoc()
    source.write_text(source.read_text().replace('ANAA="0"', 'ANAA="1"'))
    s.openDoc(str(source))

pdf = s.PDFfile()
pdf.file = target
pdf.fontEmbedding = 2
pdf.save()
