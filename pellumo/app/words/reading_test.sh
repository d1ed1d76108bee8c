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
expect 0 '' "$sample" type password hunter2 find hunter2
[ ! -s "$work/out" ] || fail 'a password is found'

finish
