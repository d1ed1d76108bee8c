#!/bin/bash
# The comments of a form go out with its data, and come back.
. pellumo/app/testing.sh

cat >"$work/notes.fdf" <<'END'
%FDF-1.2
1 0 obj <</FDF <</Fields [<</T (name) /V (Ann)>>] /Annots [2 0 R 3 0 R 4 0 R]>>>> endobj
2 0 obj <</Type /Annot /Subtype /Text /Page 0 /Rect [10 10 30 30] /NM (first) /T (Bob) /Contents (Please sign) /Popup 3 0 R>> endobj
3 0 obj <</Type /Annot /Subtype /Popup /Page 0 /Rect [40 10 90 60] /Parent 2 0 R>> endobj
4 0 obj <</Type /Annot /Subtype /Text /Page 0 /Rect [10 50 30 70] /T (Bob) /Contents (Here)>> endobj
trailer <</Root 1 0 R>>
%%EOF
END

# notes FILE: how many comments its first page has, and how many windows of such.
notes()
{
    qpdf --json "$1" >"$work/out"
    grep -c -e '"/Subtype": "/Text"' -e '"/Subtype": "/Popup"' "$work/out"
}

commented=$work/commented.pdf
expect 0 '' "$sample" import "$work/notes.fdf" save "$commented"
[ ! -s "$work/err" ] || fail 'comments beside the fields are told of'
[ "$(notes "$commented")" = 3 ] || fail 'the comments of the data are lost'
holds "$commented" 'name	text	Ann'
# Their author is no field's name.
expect 0 'text field' "$commented" accessible
for kind in FDF XFDF; do
    expect 0 '' "$commented" script "exportAs$kind({cPath: '$work/back.$kind', bAnnotations: true})"
    mv "$work/back.$kind" "$work/back.${kind,,}"
    # They are the same comments there.
    expect 0 '' "$commented" import "$work/back.${kind,,}" save "$work/again.pdf"
    [ "$(notes "$work/again.pdf")" = 3 ] || fail "$kind: the form has other comments than before"
done

# A field is no comment, and may not come into every form.
sed 's|/Subtype /Popup|/Subtype /Widget /FT /Tx /T (price)|' "$work/notes.fdf" >"$work/field.fdf"
expect 1 'fields that the data bring.*left out' "$sample" import "$work/field.fdf" save "$work/filled.pdf"
grep -q price <("$program" "$work/filled.pdf" fields) && fail 'data bring a new field'

# One that lies on a field may show another answer there, and a link may lead elsewhere in the place of a button.
place=$("$program" "$sample" script 'getField("name").rect.join(" ")')
sed "s|10 50 30 70|$place|" "$work/notes.fdf" >"$work/cover.fdf"
expect 0 '' "$sample" import "$work/cover.fdf" save "$work/covered.pdf"
grep -q 'lie on these fields: "name"\.' "$work/err" || fail 'a comment covers a field without a word'
expect 0 '' "$work/covered.pdf" import "$work/cover.fdf"
[ ! -s "$work/err" ] || fail 'a comment that lay there before is told of'
sed 's|/Subtype /Popup|/Subtype /Link /A <</S /URI /URI (http://example.org)>>|' "$work/notes.fdf" >"$work/link.fdf"
expect 1 'links and media that the data bring.*left out' "$sample" import "$work/link.fdf" save "$work/filled.pdf"

# A form that takes none says so.
qpdf --encrypt '' owner 256 --annotate=n --modify-other=n -- "$sample" "$work/closed.pdf"
expect 1 'takes no comments' "$work/closed.pdf" import "$work/notes.fdf" save "$work/filled.pdf"
holds "$work/filled.pdf" 'name	text	Ann'

# They also come back with a form that returns to a folder. When that was is told in the time of him who collects.
mkdir -p "$work/pellumo" "$work/team"
echo "//files/team $work/team" >"$work/pellumo/shares"
cp "$sample" "$work/day.pdf"
distribute()
{
    expect 0 '' "$work/$1.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
        set to ann@example.org set 'Collect responses in' "$work/team" answer No click Distribute
}
distribute day
started=$(TZ=UTC date '+%Y-%m-%d %H')
TZ=Asia/Tokyo XDG_DATA_HOME=$work/ann expect 0 '' "$work"/team/*/day_distributed.pdf import "$work/notes.fdf" \
    answer Allow menu 'Submit Form' set name Ann set emal ann@example.org click Submit fields
TZ=UTC expect 0 "^1	Ann	\($started\|$(TZ=UTC date '+%Y-%m-%d %H')\)" "$work/day_responses.pdf" rows open 1 save "$work/again.pdf"
notes "$work/again.pdf" >/dev/null
grep -q 'Please sign' "$work/out" || fail 'the comments stay behind when a form returns'
form=("$work"/team/*/day_distributed.pdf)
# Who answers with a text tool leaves the fields empty, and so the table and a spreadsheet.
sed 's|/Text |/FreeText |; s|/Fields.*/Annots|/Annots|' "$work/cover.fdf" >"$work/typed.fdf"
expect 0 '' "${form[0]}" import "$work/typed.fdf" save "$work/typed.pdf"
cp "$work/day_responses.pdf" "$work/typed_responses.pdf"
texts="'typed.pdf' has texts on its pages that are in no field, and so in no column: "
"$program" "$work/typed_responses.pdf" menu 'Compile Returned Forms...' answer "$work/typed.pdf" click addf click OK \
    >"$work/out" 2>"$work/err"
grep -qF "${texts}page 1 (Please sign), name (Here)." "$work/err" || fail 'texts on the pages are lost in the table without a word'
expect 0 '' "$work/typed.pdf" type name Bob save "$work/typed.pdf"
"$program" "$sample" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/typed.pdf" click btn1 answer "$work/typed.csv" \
    click OK click btn2 >"$work/out" 2>"$work/err"
grep -qF "${texts}page 1 (Please sign), name (Here)." "$work/err" || fail 'texts over fields are lost in a spreadsheet without a word'
# Without another copy of the form, one that stands right behind a field is known as an answer, too.
read -r _ top right bottom < <("$program" "$sample" script 'getField("country").rect.join(" ")')
sed "s|10 10 30 30|$((${right%.*} + 5)) $bottom $((${right%.*} + 60)) $top|" "$work/typed.fdf" >"$work/behind.fdf"
expect 0 '' "$sample" import "$work/behind.fdf" save "$work/behind.pdf"
"$program" "$work/behind.pdf" type name Ann menu PeluForm:Advanced_CreateSpreadsheet answer "$work/behind.pdf" click btn1 \
    answer "$work/behind.csv" click OK click btn2 >"$work/out" 2>"$work/err"
grep -qF "${texts/typed/behind}country (Please sign), name (Here)." "$work/err" || fail "a text behind a field is lost without a word: $(cat "$work/err")"
# So do the files that people attach, and what other programs draw on the pages, which say more than the same answer
# without them.
qpdf "${form[0]}" --add-attachment "$work/notes.fdf" -- "$work/attached.pdf"
qpdf "${form[0]}" --overlay resources/letter.pdf -- "$work/drawn.pdf"
# send FORM WORD...: as Bob
send()
{
    XDG_DATA_HOME=$work/bob expect 0 '' "$@" answer Allow menu 'Submit Form' set name Bob set emal bob@example.org click Submit
}
for file in "${form[0]}" "$work/attached.pdf" "$work/drawn.pdf"; do
    send "$file" type name Bob
done
expect 0 '^4	Bob' "$work/day_responses.pdf" rows open 3 save "$work/again.pdf"
[ "$(qpdf --list-attachments "$work/again.pdf" | wc -l)" = 1 ] || fail 'an attached file stays behind'
expect 0 '' "$work/day_responses.pdf" rows open 4 save "$work/again.pdf"
pdftotext "$work/again.pdf" - | grep -q 'your size' || fail 'what is drawn on a page stays behind'
# Values alone don't tell that a script has hidden a field, nor have they what an XFA form binds to no data.
send "${form[0]}" type name Bob type notes seen script 'getField("notes").display = display.hidden; 1'
expect 0 '' "$work/day_responses.pdf" rows open 5 print "$work/page.pdf"
[ "$(pdftotext "$work/page.pdf" - | grep -c -e seen -e Bob)" = 1 ] || fail 'a response shows what its sender has not seen'
sed 's|<field name="customer"[^>]*>|&<bind match="none"/>|' "$forms/xfa/bill.xdp" >"$work/bill.xdp"
"$forms/xfa/to_pdf.py" "$work/bill.xdp" "$work/bill.pdf"
distribute bill
send "$work"/team/bill*/bill_distributed.pdf type 'bill[0].customer[0]' Bob
expect 0 '' "$work/bill_responses.pdf" rows open 1 save "$work/again.pdf"
holds "$work/again.pdf" 'bill[0].customer[0]	text	Bob'

# Other viewers show a notice in place of a live form, and what people write there stays.
"$forms/xfa/to_pdf.py" "$forms/xfa/bill.xdp" "$work/bill.pdf" --dynamic
expect 0 '' "$work/bill.pdf" save "$work/live.pdf"
qpdf --qdf --object-streams=disable "$work/live.pdf" - |
    sed 's|^  /Type /Page$|&\n  /Annots [ <</Type /Annot /Subtype /Text /Rect [ 10 10 30 30 ] /Contents (Here)>> ]|' |
    fix-qdf >"$work/noted.pdf"
expect 0 '' "$work/noted.pdf" type 'bill[0].row[0].item[0]' Plums save "$work/again.pdf"
grep -q 'on the page that other programs show .*: "Here"\.' "$work/err" || fail 'nobody hears what is on the notice'
[ "$(notes "$work/again.pdf")" = 1 ] || fail 'the comment on the notice is lost'

finish
