#!/usr/bin/env bash
. pellumo/app/testing.sh

# Forms as they come: names in any script, damaged fields beside good ones, and a form in a circle.
expect 0 '^person.имя	text	Анна Ковалёва$' "$forms/reportlab.pdf" fields
expect 0 '^typed	text	two$' "$forms/no-type.pdf" fields
expect 0 '^typed	text	three$' "$forms/no-type.pdf" type typed three fields
expect 0 '' "$forms/loop.pdf" fields
grep -q 'not in a proper order' "$work/err" || fail 'the circle is not told of'

# A line ends once, whoever wrote it.
sed 's/(one)/(a\\r\\nb)/' "$forms/plain.pdf" >"$work/lines.pdf"
expect 0 '^first	text	a\\nb$' "$work/lines.pdf" fields

# Without a file it is the sample.
expect 0 '^country	dropdown	Australia$'

# Words are found where others find them on paper, but for a password.
expect 0 '' "$sample" type name 'Anne Roe' type password hunter2 print "$work/printed.pdf" find 'anne roe'
cp "$work/out" "$work/found"
pdftotext -bbox "$work/printed.pdf" "$work/boxes"
python3 - "$work/found" "$work/boxes" <<'END' || fail "found at $(cat "$work/found")"
import re, sys

page, place = open(sys.argv[1]).read().split()
boxes = open(sys.argv[2]).read()
height = float(re.search(r'height="([\d.]+)"', boxes)[1])
words = [re.search(rf'xMin="([\d.]+)" yMin="([\d.]+)" xMax="([\d.]+)" yMax="([\d.]+)">{word}<', boxes)
         for word in ("Anne", "Roe")]
(left, top, *_), (*_, right, bottom) = [[float(side) for side in word.groups()] for word in words]
expected = [left, height - top, right, height - bottom]
sys.exit(page != "1" or any(abs(float(a) - b) > 1 for a, b in zip(place.split(","), expected)))
END
# Slanted lines are lines, too: in a stamp, drawn a letter at a time, and several of one text.
cat >"$work/slanted.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 400 400] /Contents 4 0 R /Resources 5 0 R>> endobj
4 0 obj <</Length 475>> stream
BT /F 9 Tf 12 TL 20 150 Td (The coach tells the board in good time when he can't come,) Tj
(so that somebody else takes his place, and comes himself) ' (when nobody else has the time to do that.) ' ET
q .8 .6 -.6 .8 60 60 cm /Stamp Do BT /F 20 Tf 24 TL 0 -30 Td (Not yet) Tj ( agreed) Tj (by all) ' ET Q
BT .5 .866 -.866 .5 300 250 Tm /F 10 Tf (W) Tj .5 .866 -.866 .5 304.7 258.2 Tm (o) Tj
.5 .866 -.866 .5 307.5 263 Tm (n) Tj ET BT /F 9 Tf 20 20 Td (Page 1) Tj ET
endstream endobj
5 0 obj <</Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>> >> /XObject <</Stamp 6 0 R>> >> endobj
6 0 obj <</Subtype /Form /BBox [0 0 200 40] /Resources 5 0 R /Length 36>> stream
BT /F 40 Tf 0 8 Td (DRAFT) Tj ET
endstream endobj
trailer <</Root 1 0 R>>
END
expect 0 '^1	' "$work/slanted.pdf" find 'not yet agreed by all' accessible
for text in DRAFT 'Not yet agreed' 'by all' Won 'Page 1' 'The coach .* to do that.'; do
    grep -q "$text" "$work/out" || fail "a page with slanted lines doesn't tell '$text'"
done
expect 0 '' "$sample" type password hunter2 find hunter2
[ ! -s "$work/out" ] || fail 'a password is found'

# The letters of a long text, with their places, would take all memory at once.
python3 - "$work/long.pdf" <<'END'
import sys

count = 2500
text = "BT /F 9 Tf 10 TL 50 760 Td " + ("(" + "harbour wind " * 8 + ") ' ") * 50 + "ET"
pages = range(4, 4 + count)
with open(sys.argv[1], "w") as file:
    file.write(f"""%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj
2 0 obj <</Type /Pages /Count {count} /Kids [{" ".join(f"{page} 0 R" for page in pages)}]
/MediaBox [0 0 600 800]
/Resources <</Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Times-Roman>>>>>>>> endobj
3 0 obj <</Length {len(text)}>> stream
{text}
endstream endobj
""")
    for page in pages:
        file.write(f"{page} 0 obj <</Type /Page /Parent 2 0 R /Contents 3 0 R>> endobj\n")
    file.write("trailer <</Root 1 0 R>>\n")
END
expect 0 '^2500	' "$work/long.pdf" find harbour

finish
