#!/usr/bin/env bash
# Files of a few hundred bytes that ask for all memory are refused.
. pellumo/app/testing.sh

# Thirty million short lines, and a long item that stands in a list thousands of times.
python3 - "$work" <<'END'
import sys, zlib

def write(name, field, more, data=None):
    objects = [b"<</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R] /NeedAppearances true>> >>",
               b"<</Type /Pages /Kids [3 0 R] /Count 1>>",
               b"<</Type /Page /Parent 2 0 R /MediaBox [0 0 300 300] /Annots [4 0 R]>>",
               b"<</Type /Annot /Subtype /Widget /P 3 0 R /Rect [10 10 200 60] /DA (/Helv 10 Tf 0 g) /T (a) %s>>" % field,
               more]
    with open(f"{sys.argv[1]}/{name}", "wb") as file:
        file.write(b"%PDF-1.7\n")
        for number, body in enumerate(objects, 1):
            file.write(b"%d 0 obj\n%s\nendobj\n" % (number, body))
        file.write(b"trailer <</Root 1 0 R>>\n")

lines = zlib.compress(zlib.compress(b"a\n" * 30_000_000, 9), 9)
stream = b"<</Filter [/FlateDecode /FlateDecode] /Length %d>>\nstream\n%s\nendstream" % (len(lines), lines)
write("text.pdf", b"/FT /Tx /Ff 4096 /V 5 0 R", stream)
write("list.pdf", b"/FT /Ch /Opt [%s]" % (b"5 0 R " * 5000), b"(%s)" % (b"a" * 500_000))
with open(f"{sys.argv[1]}/text.fdf", "wb") as file:
    file.write(b"%%FDF-1.2\n1 0 obj <</FDF <</Fields [<</T (notes) /V 2 0 R>>]>> >> endobj\n"
               b"2 0 obj %s endobj\ntrailer <</Root 1 0 R>>\n%%%%EOF\n" % stream)
END
expect 1 'Out of memory' "$work/text.pdf" save "$work/refused.pdf"
expect 1 'Out of memory' "$work/list.pdf" choose a b
refuse 'Out of memory' import "$work/text.fdf"

finish
