#!/usr/bin/env bash
# The table of the answers says who has answered, when and what, and the tracker follows it.
. pellumo/app/testing.sh

# returned FILE WORD...: a copy of the form that somebody has filled in and saved.
returned()
{
    local file=$1
    shift
    expect 0 '' "$work/fair_distributed.pdf" "$@" save "$work/$file.pdf"
    added+=(answer "$work/$file.pdf" click addf)
}

expect 0 '' resources/letter.pdf draw Tx Name 1 300,400 draw Tx Kid1.Name 1 300,350 draw Tx Kid2.Name 1 300,300 \
    draw Tx Fee 1 300,250 draw Tx Number 1 300,200 draw ComboBox Class 1 300,170 \
    script 'getField("Class").setItems([["", ""], ["Children", "c"]])' pick Fee menu Properties click Format set type Number \
    set c0p2 1.234,56 set c0p3 € click Close save "$work/fair.pdf"
expect 0 '' "$work/fair.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
    set to $'Ann\tLee\tann@example.org\nbob@example.org\ndan@example.org' click Distribute
returned Zoe type Name Zoe type Number 10 type Fee 9
returned Ozil type Name Özil type Number 9
returned adam type Name adam type Number 1.250
expect 0 '' "$work/fair_responses.pdf" menu 'Compile Returned Forms...' "${added[@]}" click OK
table=$work/fair_responses.pdf
expect 0 '	€ 9,00	' "$table" rows
# Who corrects an answer in the file that had come, and adds that again, is asked.
cp "$table" "$work/again.pdf"
cp "$work/Zoe.pdf" "$work/Ida.pdf"
expect 0 '' "$work/Zoe.pdf" type Number 11 save "$work/Zoe.pdf"
expect 0 '^4	' "$work/again.pdf" menu 'Compile Returned Forms...' answer "$work/Zoe.pdf" click addf answer Yes click OK rows
grep -q "identity of 'Zoe.pdf', but with other values" "$work/err" && grep -q "'Zoe.pdf' is a later version of 'Zoe.pdf' (Zoe)" "$work/err" ||
    fail 'a corrected answer comes in twice without a word'
pdfdetach -list "$work/again.pdf" | grep -q ' Zoe (2).pdf' || fail 'who takes the answers out loses one of two with one name'
expect 0 '' "$work/Ida.pdf" type Name Ida save "$work/Ida.pdf" # somebody else's
expect 0 '^5	' "$work/again.pdf" menu 'Compile Returned Forms...' answer "$work/Ida.pdf" click addf click OK rows

# So it is with one that was filled into the form from which that went out, under another name, and with one of another form.
"$forms/xfa/to_pdf.py" "$forms/xfa/visit.xdp" "$work/visit.pdf" --needs-rendering
expect 0 '' "$work/fair.pdf" type Name Uma save "$work/Uma.pdf" type Number 3 save "$work/later.pdf"
expect 0 '' "$work/visit.pdf" type 'visit[0].guest[0]' Ann type 'visit[0].notes[0]' late save "$work/guest.pdf"
TMPDIR=$work pdftk "$work/guest.pdf" output "$work/bare.pdf" drop_xfa # which says the same
TMPDIR=$work pdftk "$work/guest.pdf" cat output "$work/twin.pdf" # so does this, and nothing tells of which file it is
expect 0 '^7	' "$work/again.pdf" menu 'Compile Returned Forms...' answer "$work/Uma.pdf" click addf answer "$work/guest.pdf" click addf \
    answer Yes click OK rows
expect 0 '' "$work/guest.pdf" type 'visit[0].guest[0]' Anna save "$work/guest.pdf"
qpdf --qdf --object-streams=disable "$work/Ida.pdf" - 2>"$work/err" | LC_ALL=C sed 's/ Tf 0 g)/ Tf 1 g)/' >"$work/painted.pdf"
for told in 'later.*with other values' 'painted.*Only its looks' 'guest.*with other values' 'bare.*already is'; do
    "$program" "$work/again.pdf" menu 'Compile Returned Forms...' answer "$work/${told%%.*}.pdf" click addf click OK rows >"$work/out" 2>"$work/err"
    grep -q "$told" "$work/err" && ! grep -q '^8	' "$work/out" || fail "a later version comes in twice, or isn't known: $told"
done
expect 0 '' "$work/again.pdf" menu 'Compile Returned Forms...' answer "$work/twin.pdf" click addf answer Yes click OK
grep -q "'twin.pdf' says the same as 'guest" "$work/err" || fail 'an answer without its XFA part is a later version of itself'

# A script gives all that it saves in one second the same identifier. Who has written several texts is himself under any name.
cp "$table" "$work/portal.pdf"
add=()
for texts in Roe:Mia Roe:Noah Kai:; do
    expect 0 '' "$work/fair.pdf" type Name "${texts%:*}" type Kid1.Name "${texts#*:}" save "$work/out.pdf"
    qpdf --static-id "$work/out.pdf" "$work/$texts.pdf" 2>"$work/err"
    cp "$work/$texts.pdf" "$work/$texts again.pdf"
    add+=(answer "$work/$texts.pdf" click addf answer "$work/$texts again.pdf" click addf)
done
"$program" "$work/portal.pdf" menu 'Compile Returned Forms...' "${add[@]}" answer Yes click OK rows >"$work/out" 2>"$work/err"
grep -q '^7	.*	Kai	' "$work/out" && [ "$(grep -c 'already is in' "$work/err")" = 2 ] && grep -q "the same as 'Kai: again.pdf' in everything" "$work/err" && ! grep -q 'other values' "$work/err" ||
    fail "answers with one identifier are taken for each other: $(<"$work/err")"
# So does a website that leaves each copy the identifier of the file that it fills.
add=()
for texts in 'Ann Lee:Max' 'Bob Roe:Ida'; do
    expect 0 '' "$work/fair.pdf" type Name "${texts%:*}" type Kid1.Name "${texts#*:}" save "$work/out.pdf"
    qpdf --static-id "$work/out.pdf" - 2>"$work/err" | LC_ALL=C sed '2s/.*/%\xE2\xE3\xCF\xD3/' >"$work/web ${texts%:*}.pdf" # without its mark
    add+=(answer "$work/web ${texts%:*}.pdf" click addf)
done
expect 0 '	Bob Roe	Ida	' "$work/portal.pdf" menu 'Compile Returned Forms...' "${add[@]}" click OK rows

# Others who keep the table have another time.
received=$(TZ=Asia/Tokyo "$program" "$table" rows answer "$work/tokyo.csv" menu 'Export Responses...' 2>"$work/err" | sed -n 2p | cut -f 3)
grep -q "\"${received:?}" "$work/tokyo.csv" || fail "the table says $received, and not its export: $(cat "$work/tokyo.csv")"

# order COLUMN NAMES
order()
{
    LANG=de_DE.UTF-8 "$program" "$table" sort "$1" rows 2>"$work/err" | tail -n +2 | cut -f 4 | paste -sd ' ' >"$work/out"
    [ "$(<"$work/out")" = "$2" ] || fail "the table is not in the order of $1"
}
order Name 'adam Özil Zoe'
order Number 'Özil Zoe adam'
expect 0 '' "$table" sort Name sort Fee rows # two have none
[ "$(cut -f 4 "$work/out" | paste -sd ' ')" = 'Name adam Özil Zoe' ] || fail 'equal rows lose their order'

# Rows of a sorted table keep their numbers when they are corrected, and when others come in.
sorted=$work/sorted.pdf
expect 0 '' "$table" sort Name save "$sorted"
expect 0 '' "$sorted" cell 1 Name Zz cell 1 Number 7 save "$sorted"
returned Abe type Name Abe type Number 1
expect 0 '' "$sorted" menu 'Compile Returned Forms...' "${added[@]: -4}" click OK
expect 0 '' "$sorted" rows
[ "$(cut -f 4 "$work/out" | paste -sd ' ')" = 'Name Zz Özil Zoe Abe' ] && grep -q '^1	.*	Zz	.*	7	' "$work/out" ||
    fail 'a row of a sorted table has moved'

# An answer on an English copy of the form is corrected as the table shows it.
returned Amy type Name Amy script 'for (const event of ["Keystroke", "Format"])
    getField("Fee").setAction(event, "AFNumber_" + event + "(2, 0, 0, 0, \"$\", true)")' type Fee 9
expect 0 '	Amy	.*	€ 1.250,00	' "$sorted" menu 'Compile Returned Forms...' "${added[@]: -4}" click OK cell 5 Fee 1.250 rows

# Forms that come by mail don't say whose they are. Who is named in the table has answered, and gets no reminder.
expect 0 '' "$table" cell 1 Sender 'ann lee' cell 2 Sender bob@example.org cell 3 Sender dan@example.org save "$table"
expect 0 '' "$table" cell 3 Sender Eve save "$table"
grep -q 'who were invited is "Eve"' "$work/err" || fail 'an answer counts for nobody without a word'
"$program" "$table" menu 'Track Forms...' set feed fair_responses dialog >"$work/out" 2>"$work/err"
grep -qi 'ann lee	ann@example.org	2.*	1$' "$work/out" && grep -q 'bob@example.org	2.*	1$' "$work/out" &&
    grep -q 'dan@example.org	No response yet	0$' "$work/out" || fail 'the tracker does not say who has answered'
"$program" "$table" menu 'Track Forms...' set feed fair_responses answer Send \
    click 'Email Recipients Who Have Not Responded' >"$work/out" 2>"$work/err"
grep -q 'to dan@example.org,' "$work/err" || fail 'a reminder goes to people who have answered'

# An item can be typed as the form shows it. A CSV file under another kind's name opens nowhere.
expect 0 '	Children$' "$table" cell 1 Class Children rows
"$program" "$table" answer "$work/fair.xlsx" menu 'Export Responses...' >"$work/out" 2>"$work/err"
[ $? -eq 1 ] && [ ! -e "$work/fair.xlsx" ] || fail 'an export has the name of a workbook'

# Columns that would have the same heading have the whole names of their fields.
expect 0 '' "$table" answer "$work/fair.csv" menu 'Export Responses...'
tr '\r' '\n' <"$work/fair.csv" | grep -q '"Sender".*Kid1.Name.*Kid2.Name' || fail 'several columns have the same heading'
# One that somebody has corrected stays until he agrees; another one is replaced at once.
expect 0 '' "$table" answer "$work/fair.csv" menu 'Export Responses...'
printf 'paid' >>"$work/fair.csv"
cp "$work/fair.csv" "$work/noted.csv"
"$program" "$table" answer "$work/fair.csv" menu 'Export Responses...' >"$work/out" 2>"$work/err" && fail "notes are lost"
cmp -s "$work/noted.csv" "$work/fair.csv" || fail "notes are lost"
expect 0 '' "$table" answer "$work/fair.csv" answer Yes menu 'Export Responses...'

# What an answer's own version of the form offers can be chosen there, also where another program has left out its scripts.
# The form that calculates for it has no price for that.
expect 0 '' resources/letter.pdf draw Tx fee 1 300,300 draw ComboBox course 1 300,200 script 'getField("course").setItems(["2", "5", "9"])' \
    save "$work/nine.pdf" script 'getField("course").setItems(["2", "5"]); getField("fee").setAction("Calculate", "event.value = getField(\"course\").value")' \
    save "$work/course.pdf"
expect 0 '' "$work/nine.pdf" choose course 2 type fee 2 save "$work/sailor.pdf"
expect 0 '' "$work/course.pdf" menu 'Distribute Form...' click Continue set name Jo set mail jo@example.org set 'Only save the file' on click Distribute
expect 0 '' "$work/course_responses.pdf" menu 'Compile Returned Forms...' answer "$work/sailor.pdf" click addf click OK save "$work/course_responses.pdf"
expect 0 '	2	9$' "$work/course_responses.pdf" cell 1 course 9 rows
grep -q 'stay as they were sent: fee (2)' "$work/err" || fail "an old fee is not named: $(cat "$work/err")"

# A spreadsheet has what is corrected on the screen.
expect 0 '' "$work/course_responses.pdf" cell 1 course 5 menu PeluForm:Advanced_CreateSpreadsheet answer "$work/course_responses.pdf" click btn1 \
    answer "$work/course.csv" click OK click btn2
grep -q '"5","5"' "$work/course.csv" || fail "a correction is missing: $(cat "$work/course.csv")"
# What stands in the empty form is no response.
expect 0 '' "$work/course_responses.pdf" choose course 5 rows export "$work/course.txt"
[ "$(grep -c 'empty form in which responses are gathered' "$work/err")" = 2 ] || fail "an answer is lost without a word: $(cat "$work/err")"

# The whole name of one field is no heading of another.
expect 0 '' resources/letter.pdf draw Tx child.name 1 300,300 save "$work/child.pdf" draw Tx name 1 300,400 script 'getField("name").charLimit = 3' \
    type name Ann type child.name Tim save "$work/ann.pdf"
expect 0 '' "$work/child.pdf" menu 'Distribute Form...' click Continue set name Jo set mail jo@example.org set 'Only save the file' on click Distribute
expect 0 '' "$work/child_responses.pdf" menu 'Compile Returned Forms...' answer "$work/ann.pdf" click addf answer Yes click OK \
    save "$work/child_responses.pdf" answer "$work/child.csv" menu 'Export Responses...'
grep -q '"name".*"child.name"\|"child.name".*"name"' "$work/child.csv" || fail "two columns have one heading: $(cat "$work/child.csv")"
expect 1 'has no room for "Anna"' "$work/child_responses.pdf" cell 1 name Anna

# Amounts from viewers that run no scripts are what people have typed, and so are words. The one who
# has typed 1.300 has a viewer that leaves out the formats, too.
added=()
for typed in 1.300 1.200,- 1.200 '15 + 5'; do
    echo "<?xml version='1.0'?><xfdf xmlns='http://ns.adobe.com/xfdf/'><fields><field name='Fee'><value>$typed</value></field></fields></xfdf>" >"$work/typed.xfdf"
    TMPDIR=$work pdftk "$work/fair_distributed.pdf" fill_form "$work/typed.xfdf" output "$work/typed $typed.pdf"
    added+=(answer "$work/typed $typed.pdf" click addf)
done
qpdf --qdf --object-streams=disable "$work/typed 1.300.pdf" - | sed 's#/AA <<#/XX <<#' >"$work/bare.pdf"
mv "$work/bare.pdf" "$work/typed 1.300.pdf"
expect 0 '	15 + 5	' "$table" menu 'Compile Returned Forms...' "${added[@]}" click OK save "$work/typed.pdf" rows
[ "$(grep -c '	€ 1.[23]00,00	' "$work/out")" = 3 ] || fail 'the table has other amounts than people have typed'
expect 0 '' "$work/typed.pdf" answer "$work/typed.csv" menu 'Export Responses...'
[ "$(tr '\r' '\n' <"$work/typed.csv" | grep -c '"1[23]00"\|"15 + 5"')" = 4 ] || fail 'a spreadsheet has other amounts'

# Where such a field has no decimals, 1.250 is a whole number, too.
expect 0 '' "$work/fair_distributed.pdf" script 'for (const event of ["Keystroke", "Format"])
    getField("Fee").setAction(event, "AFNumber_" + event + "(0, 2, 0, 0, \"\", true)")' save "$work/rounded.pdf"
sed -i 's/<value>[^<]*/<value>1.250/' "$work/typed.xfdf"
TMPDIR=$work pdftk "$work/rounded.pdf" fill_form "$work/typed.xfdf" output "$work/whole euros.pdf"
cp "$table" "$work/rounded.pdf"
expect 0 '	€ 1.250,00	' "$work/rounded.pdf" menu 'Compile Returned Forms...' answer "$work/whole euros.pdf" click addf click OK rows
! grep -q decimals "$work/err" || fail "1.250 is said to have decimals: $(<"$work/err")"

# A code from a text field keeps its zeros where the table's form has a number.
sed -i 's/<value>[^<]*/<value>00123/' "$work/typed.xfdf"
TMPDIR=$work pdftk "$work/fair_distributed.pdf" fill_form "$work/typed.xfdf" output "$work/zeros.pdf"
qpdf --qdf --object-streams=disable "$work/zeros.pdf" - | sed 's#/AA <<#/XX <<#' >"$work/code.pdf"
cp "$table" "$work/codes.pdf"
expect 0 '	00123	' "$work/codes.pdf" menu 'Compile Returned Forms...' answer "$work/code.pdf" click addf click OK rows

# A field that only another version of the form has gets a column.
returned other draw Tx Phone 1 300,150 type Phone 0711 script 'getField("Class").setItems(["", "Teens"])' choose Class Teens
grep -q '"Submit Form" is gone' "$work/err" || fail 'nobody hears that an edited form no longer returns'
expect 0 '	Phone.*' "$table" menu 'Compile Returned Forms...' "${added[@]: -4}" answer Yes click OK rows
grep -q '	0711	*' "$work/out" || fail 'what only the newer form asks is not in the table'
grep -q "doesn't offer.*: Class (Teens)" "$work/err" || fail 'nobody hears of a choice that the form does not have'

# Totals that a viewer without scripts has left as they were are calculated, and what people write by hand stays.
widget='/Type /Annot /Subtype /Widget /FT /Tx /DA (/Helv 9 Tf 0 g)'
cat >"$work/fees.pdf" <<END
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R 5 0 R 6 0 R 7 0 R 8 0 R 9 0 R 10 0 R 11 0 R 12 0 R 13 0 R] /CO [9 0 R 5 0 R 7 0 R 8 0 R 10 0 R 11 0 R 12 0 R 13 0 R]>>
    /Names <</JavaScript <</Names [(fees) <</S /JavaScript /JS (function fee\(n\) { return 10 * n; })>>]>> >> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 300 300] /Annots [4 0 R 5 0 R 6 0 R 7 0 R 8 0 R 9 0 R 10 0 R 11 0 R 12 0 R 13 0 R]>> endobj
4 0 obj <<$widget /Rect [9 39 99 59] /T (count)>> endobj
5 0 obj <<$widget /Rect [9 69 99 89] /T (total)
    /AA <</C <</S /JavaScript /JS (event.value = fee\(getField\("co" + "unt"\).value\))>>
    /K <</S /JavaScript /JS (AFNumber_Keystroke\(0, 1, 0, 0, "", true\);)>> >> >> endobj
6 0 obj <<$widget /Rect [9 99 99 119] /T (note)>> endobj
7 0 obj <<$widget /Rect [9 129 99 149] /T (day)
    /AA <</C <</S /JavaScript /JS (event.value = "today"; getField\("note"\).value = "seen")>> >> >> endobj
8 0 obj <<$widget /Rect [9 159 99 179] /T (first)
    /AA <</C <</S /JavaScript /JS (if \(event.value == ""\) event.value = "today")>> >> >> endobj
9 0 obj <<$widget /Rect [9 189 99 209] /T (half)
    /AA <</C <</S /JavaScript /JS (event.value = getField\("total"\).value / 2)>> >> >> endobj
10 0 obj <<$widget /Rect [9 219 99 239] /T (price) /AA <</C <</S /JavaScript /JS (event.value = 5)>> >> >> endobj
11 0 obj <<$widget /Rect [9 249 99 269] /T (due) /Ff 1
    /AA <</C <</S /JavaScript /JS (event.value = getField\("price"\).value * getField\("count"\).value)>> >> >> endobj
12 0 obj <<$widget /Rect [9 279 99 299] /T (early)
    /AA <</C <</S /JavaScript /JS (event.value = getField\("count"\).value * \(new Date % 1e6 + 1\))>> >> >> endobj
13 0 obj <<$widget /Rect [199 279 299 299] /T (way)
    /AA <</C <</S /JavaScript /JS (event.value = getField\("count"\).value > 3 ? "by truck" : "by post")>> >> >> endobj
trailer <</Root 1 0 R>>
END
expect 0 '' "$work/fees.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
    set to ann@example.org click Distribute
cp "$work/fees_responses.pdf" "$work/blank_responses.pdf"
added=()
for sent in '3 ' '4 30' ' 120' '6 free'; do
    printf '%%FDF-1.2\n1 0 obj <</FDF <</Fields [<</T (count) /V (%s)>> <</T (total) /V (%s)>> <</T (day) /V (1 May)>> <</T (due) /V (99)>> <</T (way) /V (by post)>> <</T (early) /V (%s)>>]>> >> endobj\ntrailer <</Root 1 0 R>>\n' \
        "${sent% *}" "${sent#* }" "${sent#* }" >"$work/fee.fdf"
    TMPDIR=$work pdftk "$work/fees_distributed.pdf" fill_form "$work/fee.fdf" output "$work/fee $sent.pdf"
    added+=(answer "$work/fee $sent.pdf" click addf)
done
expect 0 '' "$work/fees_responses.pdf" menu 'Compile Returned Forms...' "${added[@]}" click OK rows
[ "$(tail -n +2 "$work/out" | cut -f 4,5 | paste -sd ' ')" = '3	30 4	40 	120 6	free' ] || fail 'totals are not what the form shows'
grep -q "'fee 4 30.pdf' again.*total (30)" "$work/err" || fail 'nobody hears that a total was replaced'
grep -q "'fee 6 free.pdf' has .* no numbers.*total (free)" "$work/err" || fail 'nobody hears what does not count in a total'
# What stays counts in other totals. Nobody writes into a locked one, which may become 0, and a price depends on no answer.
[ "$(sed -n 2,4p "$work/out" | cut -f 9-11 | paste -sd ' ')" = '15	5	15 20	5	20 60	5	0' ] || fail 'totals do not follow from their row'
[ "$(tail -n +2 "$work/out" | cut -f 13 | paste -sd ,)" = 'by post,by truck,by post,by truck' ] || fail 'a text does not follow from its row'
# Nor does an amount take today's price.
[ "$(tail -n +2 "$work/out" | cut -f 12 | paste -sd ' ')" = ' 30 120 free' ] &&
    grep -q "'fee 3 .pdf' were not calculated.*: early (empty)" "$work/err" || fail 'an answer has the price of another day'
expect 0 '^total	text	free$' "$work/fees_responses.pdf" open 4 fields
# A sentence with the date in it follows its entries, and is of the answer's own day.
expect 0 '' resources/letter.pdf draw Tx client 1 300,400 draw Tx deal 1 300,350 \
    script 'getField("deal").setAction("Calculate", "event.value = `On ${new Date().getFullYear()} with ${getField(\"client\").value}`")' \
    type client Bo save "$work/deal.pdf"
expect 0 '' "$work/deal.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org set to ann@example.org answer No click Distribute
printf '%%FDF-1.2\n1 0 obj <</FDF <</Fields [<</T (client) /V (Ann)>>]>> >> endobj\ntrailer <</Root 1 0 R>>\n' >"$work/ann.fdf"
TMPDIR=$work pdftk "$work/deal_distributed.pdf" fill_form "$work/ann.fdf" output "$work/ann.pdf"
touch -d 2024-05-04T12:00Z "$work/ann.pdf"
expect 0 '	Ann	On 2024 with Ann$' "$work/deal_responses.pdf" menu 'Compile Returned Forms...' answer "$work/ann.pdf" click addf click OK rows
grep -q 'deal (On 20.. with Bo)' "$work/err" || fail 'nobody hears that a sentence with the date in it was replaced'

# A spreadsheet of the same forms has the same totals, also where one has come as data.
sed 's/(6)/(4)/; s/(free)/(30)/; s,(early) /V (free),(half) /V (),' "$work/fee.fdf" >"$work/four.fdf" # of a viewer without scripts
sed 's/(count)/(note)/' "$work/four.fdf" >"$work/part.fdf" # which lacks what its amounts are calculated of
"$program" "$sample" menu PeluForm:Advanced_CreateSpreadsheet "${added[@]//addf/btn1}" \
    answer "$work/four.fdf" click btn1 answer "$work/part.fdf" click btn1 answer "$work/fees.csv" click OK click btn2 >"$work/out" 2>"$work/err" || fail 'the spreadsheet fails'
[ "$(tr '\r' '\n' <"$work/fees.csv" | tail -n +2 | cut -d , -f 2,3,7-9 | sort | head -n 4 | paste -sd ' ')" = '"","120","60","5","0" "3","30","15","5","15" "4","40","20","5","20" "4","40","20","5","20"' ] ||
    fail 'the spreadsheet has other totals than the table'
! grep -q "'part.fdf' stay" "$work/err" || fail 'a total is doubted where nothing contradicts it'
grep -q 'part.fdf,[^,]*,"30".*"by post"' "$work/fees.csv" || fail 'a part of an answer has lost its total'
grep -q "'fee 4 30.pdf' again.*total (30)" "$work/err" || fail 'nobody hears that the spreadsheet has another total'

# A correction changes what is calculated from it, and neither dates that fill themselves in nor other totals.
expect 0 '' "$work/fees_responses.pdf" cell 1 total 7 cell 1 note paid cell 2 count 5 cell 3 note paid rows
[ "$(tail -n +2 "$work/out" | cut -f 4-9 | head -n 2 | paste -sd '|')" = '3	7	paid	1 May		3.5|5	50		1 May		25' ] &&
    grep -q '		120	paid	1 May		' "$work/out" || fail 'a correction changes what does not depend on it'
[ "$(sed -n 3p "$work/out" | cut -f 12)" = 30 ] && grep -q 'depend on the day.*: early (30)' "$work/err" ||
    fail 'a correction brings the price of another day'
expect 0 '^total	text	120$' "$work/fees_responses.pdf" open 3 type note paid fields
printf 'count\ttotal\n5\t30\n' >"$work/fee.txt"
expect 0 '^total	text	50$' "$work/fees_responses.pdf" open 1 import "$work/fee.txt" fields
printf '%%FDF-1.2\n1 0 obj <</FDF <</Fields [<</T (note) /V (paid)>>]>> >> endobj\ntrailer <</Root 1 0 R>>\n' >"$work/fee.fdf"
expect 0 '^total	text	120$' "$work/fees_responses.pdf" open 3 import "$work/fee.fdf" fields

# Some viewers leave out the scripts when they save. The response file has them.
qpdf --qdf --object-streams=disable "$work/fee 4 30.pdf" - 2>"$work/err" |
    LC_ALL=C sed 's,/AA ,/XX ,; s,/CO ,/XX ,' >"$work/bare.pdf"
expect 0 '^5	.*	4	40	.*	20	5	20	' "$work/fees_responses.pdf" menu 'Compile Returned Forms...' \
    answer "$work/bare.pdf" click addf click OK save "$work/fees_responses.pdf" rows
grep -q "'bare.pdf' again.*total (30)" "$work/err" || fail 'nobody hears that a total without its script was replaced'
expect 0 '^total	text	40$' "$work/fees_responses.pdf" open 5 fields
expect 0 '	6	60	paid	' "$work/fees_responses.pdf" cell 5 count 6 cell 5 note paid rows
expect 0 '	4	7	paid	.*	3.5	' "$work/fees_responses.pdf" cell 5 total 7 cell 5 note paid rows
# A price may be mended after the form went out, and people may change their copies. An answer has the totals of its own form,
# also when somebody corrects it, and who gathers hears of those that are others here. What is in its script for returning it doesn't count.
for mended in 's,event.value = fee,event.value = 7 * fee,' \
    's/^var FormsWorkflow = {/Object.defineProperty(this, "fee", { value: n => 70 * n }); &/'; do
    [[ $mended = *event* ]] && factor=70 || factor=10
    qpdf --qdf --object-streams=disable "$work/fee 4 30.pdf" - 2>"$work/err" | LC_ALL=C sed "$mended" >"$work/mended.pdf"
    cp "$work/blank_responses.pdf" "$work/mended_responses.pdf"
    expect 0 "	4	$((4 * factor))	" "$work/mended_responses.pdf" menu 'Compile Returned Forms...' \
        answer "$work/mended.pdf" click addf click OK save "$work/mended_responses.pdf" rows
    [ "$(grep -c "'mended.pdf' comes from another.* total (280)" "$work/err")" = $((factor / 70)) ] || fail 'nobody hears that an answer calculates otherwise'
    expect 0 "	6	$((6 * factor))	" "$work/mended_responses.pdf" cell 1 count 6 rows
    [ "$(grep -c "'mended.pdf' comes from another.* total (420)" "$work/err")" = $((factor / 70)) ] || fail 'nobody hears of the total of a correction'
done
# So has another copy, where no response file is.
expect 0 '' "$work/fees_distributed.pdf" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/bare.pdf" click btn1 answer "$work/bare.csv" click OK click btn2
grep -q '"4","40",.*"20","5","20"' "$work/bare.csv" || fail "the spreadsheet lacks totals: $(cat "$work/bare.csv")"
# This year's form has the identifier of last year's, from which it was made, and another price.
expect 0 '' resources/letter.pdf draw Tx count 1 300,400 draw Tx total 1 300,350 \
    script 'getField("total").setAction("Calculate", "event.value = 2 * getField(\"count\").value")' save "$work/last.pdf"
expect 0 '' "$work/last.pdf" draw Tx more 1 300,300 \
    script 'getField("total").setAction("Calculate", "event.value = 3 * getField(\"count\").value")' save "$work/this.pdf"
expect 0 '' "$work/last.pdf" type count 5 save "$work/whole.pdf"
qpdf --qdf --object-streams=disable "$work/whole.pdf" - 2>"$work/err" |
    LC_ALL=C sed 's,/AA ,/XX ,; s,/CO ,/XX ,; s,(5),(4),; s,(10),(1),' >"$work/lost.pdf"
for others in whole '' ; do
    "$program" "$work/this.pdf" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/lost.pdf" click btn1 \
        ${others:+answer "$work/$others.pdf" click btn1} answer "$work/lost.csv" click OK click btn2 >"$work/out" 2>"$work/err"
    grep -q 'lost.pdf,"4","1"' "$work/lost.csv" || fail "another year's form calculates: $(cat "$work/lost.csv")"
done
# The form of data is the one that they name, or else that which has just their fields.
printf '%%%%FDF-1.2\n1 0 obj <</FDF <</F (last.pdf) /Fields [<</T (count) /V (4)>>]>> >> endobj\ntrailer <</Root 1 0 R>>\n' >"$work/named.fdf"
sed 's,/F (last.pdf),,; s,>>\],>> <</T (total)>>],' "$work/named.fdf" >"$work/same.fdf"
sed 's,/F (last.pdf),,' "$work/named.fdf" >"$work/untold.fdf"
"$program" "$work/this.pdf" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/named.fdf" click btn1 answer "$work/same.fdf" click btn1 \
    answer "$work/untold.fdf" click btn1 answer "$work/whole.pdf" click btn1 answer "$work/data.csv" click OK click btn2 >"$work/out" 2>"$work/told"
[ "$(tr '\r' '\n' <"$work/data.csv" | grep fdf | cut -d , -f 2,3 | paste -sd ' ')" = '"4","8" "4","8" "4",' ] &&
    grep -q "'untold.fdf', and its own form.*total (empty)" "$work/told" || fail "another year's form calculates data: $(cat "$work/data.csv")"
grep -q "'lost.pdf', and its own form.*total (1)" "$work/err" || fail 'nobody hears that no form calculates an answer'
expect 0 '' "$work/this.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org set to ann@example.org click Distribute
expect 0 '	4	1	$' "$work/this_responses.pdf" menu 'Compile Returned Forms...' answer "$work/lost.pdf" click addf answer Yes click OK rows
# An answer from another version of the form has the totals of that one, and who gathers hears of those that differ. One in
# another language has its own numbers.
version() # FILE PRICE SEPARATORS
{
    expect 0 '' "$work/last.pdf" script "
        getField('total').setAction('Calculate', 'event.value = $2 * getField(\"count\").value');
        for (const event of ['Keystroke', 'Format'])
            getField('count').setAction(event, 'AFNumber_' + event + '(2, $3, 0, 0, \"\", true)')" save "$work/$1.pdf"
}
version german 3 2
expect 0 '' "$work/german.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org set to ann@example.org click Distribute
for kind in 'english 3 0 3750 3' 'former 2 0 2500 2'; do
    read -r file price separators total one <<<"$kind"
    version "$file" "$price" "$separators"
    sed 's/(4)/(1,250)/; s,/F (last.pdf),,' "$work/named.fdf" >"$work/$file.fdf"
    TMPDIR=$work pdftk "$work/$file.pdf" fill_form "$work/$file.fdf" output "$work/typed.pdf"
    cp "$work/german_responses.pdf" "$work/versions.pdf"
    expect 0 "	1.250,00	$total$" "$work/versions.pdf" menu 'Compile Returned Forms...' answer "$work/typed.pdf" click addf click OK rows \
        save "$work/versions.pdf"
    [ "$(grep -c "typed.pdf' comes from another version.*total ($total)" "$work/err")" = $((price == 2)) ] || fail "$file: not told of the other total alone"
    expect 0 '' "$work/versions.pdf" answer "$work/versions.xml" menu 'Export Responses...'
    grep -q '<count>1250<' "$work/versions.xml" || fail "$file: exported data are read as those of another language"
    expect 0 "	$one$" "$work/versions.pdf" cell 1 count 1 rows
    [ "$(grep -c "another version.*total ($one)" "$work/err")" = $((price == 2)) ] || fail "$file: not told of the other total of a correction"
done
# So he does where this year's form has a field more.
expect 0 '' "$work/german.pdf" draw Tx Phone 1 300,150 save "$work/newer.pdf"
expect 0 '' "$work/newer.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org set to ann@example.org click Distribute
expect 0 '	2500	' "$work/newer_responses.pdf" menu 'Compile Returned Forms...' answer "$work/typed.pdf" click addf answer Yes click OK rows
grep -q "typed.pdf' comes from another version.*total (2500)" "$work/err" || fail 'nobody hears of the other total of a form with fewer fields'
# Where such an answer has lost its scripts, its totals may be other ones, too.
expect 0 '' "$work/former.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org set to ann@example.org click Distribute
qpdf --qdf --object-streams=disable "$work/former_distributed.pdf" - 2>"$work/err" | LC_ALL=C sed 's,/AA ,/XX ,; s,/CO ,/XX ,' >"$work/bare form.pdf"
TMPDIR=$work pdftk "$work/bare form.pdf" fill_form "$work/named.fdf" output "$work/typed.pdf"
expect 0 '	12$' "$work/german_responses.pdf" menu 'Compile Returned Forms...' answer "$work/typed.pdf" click addf answer Yes click OK rows
grep -q "typed.pdf' was sent for another collection, and .*total (12)" "$work/err" || fail 'nobody hears which form has calculated'
# Others take out pages, and leave behind the order of calculation and the functions that it calls. An amount that somebody has
# seen may be one of another version.
qpdf --empty --pages "$work/fee 4 30.pdf" -- "$work/page.pdf"
expect 0 '^6	.*	4	30	' "$work/fees_responses.pdf" menu 'Compile Returned Forms...' answer "$work/page.pdf" click addf answer Yes click OK rows
grep -q "other totals than 'page.pdf'.*total (30)" "$work/err" || fail 'nobody hears that a total may be old'
printf '%%FDF-1.2\n1 0 obj <</FDF <</Fields [<</T (count) /V (4)>>]>> >> endobj\ntrailer <</Root 1 0 R>>\n' >"$work/fee.fdf"
TMPDIR=$work pdftk "$work/fees_distributed.pdf" fill_form "$work/fee.fdf" output "$work/four.pdf"
qpdf --empty --pages "$work/four.pdf" -- "$work/page.pdf"
expect 0 '^7	.*	4	40	.*	20	5	20	' "$work/fees_responses.pdf" menu 'Compile Returned Forms...' answer "$work/page.pdf" click addf \
    answer Yes click OK rows
# Where last year's form is there, it calculates for its answers, whatever their pages have lost. Otherwise these have no totals.
mkdir "$work/years"
for version in last:7 this:9; do
    more=() && [ $version = this:9 ] && more=(draw Tx more 3 300,300)
    expect 0 '' resources/letter.pdf draw Tx count 1 300,400 draw Tx total 2 300,350 "${more[@]}" script "
        addScript('price', 'function price(n) { return n * ${version#*:} }');
        getField('total').setAction('Calculate', 'event.value = price(getField(\"count\").value)')" save "$work/years/${version%:*}.pdf"
done
expect 0 '' --no-scripts "$work/years/last.pdf" type count 3 save "$work/three.pdf"
qpdf --empty --pages "$work/three.pdf" -- "$work/half.pdf"
qpdf --qdf --object-streams=disable "$work/half.pdf" - | LC_ALL=C sed 's,/AA ,/XX ,' >"$work/none.pdf"
qpdf --empty --pages "$work/three.pdf" 1 -- "$work/part.pdf" # without the page of the total
expect 0 '' "$work/years/this.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org set to ann@example.org click Distribute
for case in part: half:21 none:21 half: none:; do
    IFS=: read -r answer total <<<"$case"
    [ "$case" = half: ] && rm "$work/years/last.pdf"
    cp "$work/years/this_responses.pdf" "$work/years/table.pdf"
    expect 0 "	3	$total	" "$work/years/table.pdf" menu 'Compile Returned Forms...' answer "$work/$answer.pdf" click addf answer Yes click OK rows
    [ "$total" ] || grep -q "'$answer.pdf', and its own form.*total (empty)" "$work/err" || fail "nobody hears that $answer.pdf has no total"
    expect 0 '' "$work/years/this.pdf" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/$answer.pdf" click btn1 \
        ${total:+answer "$work/years/last.pdf" click btn1} answer "$work/half.csv" click OK click btn2
    [ "$total" ] || grep -q "'$answer.pdf', and its own form.*total (empty)" "$work/err" || fail "the spreadsheet is silent about $answer.pdf"
    [ $answer = part ] || grep -q "$answer.pdf,\"3\",\"$total\"" "$work/half.csv" || fail "$answer.pdf has another total: $(cat "$work/half.csv")"
done

# Nor does it in XFA forms, whose scripts run whenever one is opened.
cat >"$work/camp.xdp" <<'END'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.3/"><subform name="f" layout="tb"><pageSet><pageArea><contentArea w="190mm" h="270mm"/><medium stock="a4" short="210mm" long="297mm"/></pageArea></pageSet>
<field name="count" w="90mm" h="8mm"><ui><textEdit/></ui></field>
<field name="sum" w="90mm" h="8mm"><ui><numericEdit/></ui><calculate><script contentType="application/x-javascript">10 * count.rawValue</script></calculate></field><field name="note" w="90mm" h="8mm"><ui><textEdit/></ui></field>
<field name="price" w="90mm" h="8mm"><ui><textEdit/></ui><calculate><script contentType="application/x-javascript">count.rawValue + " at " + Date.now()</script></calculate></field>
</subform></template></xfa>
END
"$forms/xfa/to_pdf.py" "$work/camp.xdp" "$work/camp.pdf" --dynamic
expect 0 '' "$work/camp.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
    set to ann@example.org click Distribute
expect 0 '3 at ' "$work/camp_distributed.pdf" type 'f[0].count[0]' 3 save "$work/mia.pdf" fields
price=$(grep -o '3 at .*' "$work/out")
expect 0 "	paid	$price$" "$work/camp_responses.pdf" menu 'Compile Returned Forms...' answer "$work/mia.pdf" click addf click OK \
    cell 1 note paid save "$work/camp_responses.pdf" rows
expect 0 "	$price$" "$work/camp_responses.pdf" open 1 fields
expect 0 "	4	40	paid	$price$" "$work/camp_responses.pdf" cell 1 count 4 rows
grep -q "depend on the day.*$price" "$work/err" || fail 'nobody hears that an XFA form keeps a value of its day'
expect 0 '	half$' "$work/camp_responses.pdf" cell 1 price half rows

# Those of another version calculate by their own template.
sed 's/10 \*/20 */' "$work/camp.xdp" >"$work/former.xdp"
"$forms/xfa/to_pdf.py" "$work/former.xdp" "$work/former.pdf" --dynamic
expect 0 '' "$work/former.pdf" type 'f[0].count[0]' 3 save "$work/ned.pdf"
expect 0 '	3	60	' "$work/camp_responses.pdf" menu 'Compile Returned Forms...' answer "$work/ned.pdf" click addf click OK rows
grep -q "ned.pdf' comes from another version.*sum.0. (60)" "$work/err" || fail 'nobody hears that an XFA form has other totals'

# Where the sender's viewer has run none, totals follow from what was filled in there.
sed 's|</subform></template>|<field name="day" locale="de_DE" w="90mm" h="8mm"><ui><dateTimeEdit/></ui><value><date/></value></field><field name="rate" w="90mm" h="8mm"><ui><numericEdit/></ui><value><decimal fracDigits="-1"/></value><format><picture>num{zz9.9%}</picture></format></field><field name="way" w="90mm" h="8mm"><ui><choiceList/></ui><items><text>Bus</text></items><items save="1"><text>b</text></items></field>&|' \
    "$work/camp.xdp" >"$work/trip.xdp"
"$forms/xfa/to_pdf.py" "$work/trip.xdp" "$work/trip.pdf"
expect 0 '' "$work/trip.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
    set to ann@example.org click Distribute
echo "<?xml version='1.0'?><xfdf xmlns='http://ns.adobe.com/xfdf/'><fields><field name='f[0]'><field name='count[0]'><value>4</value></field><field name='day[0]'><value>5.6.2026</value></field><field name='rate[0]'><value>5%</value></field><field name='way[0]'><value>b</value></field></field></fields></xfdf>" >"$work/trip.xfdf"
TMPDIR=$work pdftk "$work/trip_distributed.pdf" fill_form "$work/trip.xfdf" output "$work/tom.pdf"
TMPDIR=$work pdftk "$work/trip_distributed.pdf" fill_form "$work/trip.xfdf" output "$work/ted.pdf" drop_xfa
touch -d 2024-05-04T12:00Z "$work/tom.pdf"
expect 0 '' "$work/trip_responses.pdf" menu 'Compile Returned Forms...' answer "$work/tom.pdf" click addf answer "$work/ted.pdf" click addf click OK \
    rows answer "$work/trip.csv" menu 'Export Responses...'
[ "$(grep -c '	4	40	.*	2026-06-05	5.0%	Bus$' "$work/out")" = 2 ] || fail 'an XFA form lacks its total, or has a date as it was typed, or a code'
grep -q '	4 at 1714824' "$work/out" || fail 'a text of an XFA form is not of the day of its answer'
[ "$(tr '\r' '\n' <"$work/trip.csv" | grep -c '"2026-06-05","0.05"')" = 2 ] || fail 'exported responses have percentages as they were typed'
# In the response file of another form, the answer that has kept its XFA part calculates for the other one, and reads it.
cp "$work/camp_responses.pdf" "$work/both_responses.pdf"
expect 0 '' "$work/both_responses.pdf" menu 'Compile Returned Forms...' answer "$work/tom.pdf" click addf answer "$work/ted.pdf" click addf \
    answer Yes answer Yes answer Yes click OK save "$work/both_responses.pdf" rows
[ "$(grep -c '	4	40	' "$work/out")" = 2 ] || fail "an answer to another form lacks its total: $(cat "$work/out" "$work/err")"
expect 0 '' "$sample" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/both_responses.pdf" click btn1 answer "$work/both.csv" click OK click btn2
[ "$(tr '\r' '\n' <"$work/both.csv" | grep -c '/t[eo][dm].pdf,"4","40[.0]*",.*"2026-06-05"')" = 2 ] || fail "its spreadsheet reads them otherwise: $(cat "$work/both.csv")"
expect 0 '	5	50	' "$work/trip_responses.pdf" cell 1 count 5 cell 2 count 5 rows
[ "$(grep -c '	5	50	' "$work/out")" = 2 ] || fail 'a correction leaves an old total'
expect 0 '' "$sample" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/tom.pdf" click btn1 answer "$work/tom.csv" click OK click btn2
grep -q '"4","40' "$work/tom.csv" || fail 'the spreadsheet of an XFA form lacks its total'
sed 's/count/sum/; s/>4</>60</' "$work/trip.xfdf" >"$work/sum.xfdf"
TMPDIR=$work pdftk "$work/trip_distributed.pdf" fill_form "$work/sum.xfdf" output "$work/tim.pdf"
expect 0 '		60	' "$work/trip_responses.pdf" menu 'Compile Returned Forms...' answer "$work/tim.pdf" click addf click OK rows
expect 0 '	4	7	paid	' "$work/trip_responses.pdf" cell 1 sum 7 cell 1 note paid save "$work/trip_responses.pdf" rows
expect 0 'sum.*	7$' "$work/trip_responses.pdf" open 1 fields
expect 0 '	4	-7	' "$work/trip_responses.pdf" cell 1 sum '(7)' rows
# A total that people may correct gives way with an entry that came with it, and both are named.
sed 's/<calculate>/<calculate override="warning">/' "$work/camp.xdp" >"$work/free.xdp"
"$forms/xfa/to_pdf.py" "$work/free.xdp" "$work/free.pdf"
expect 0 '' "$work/free.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
    set to ann@example.org click Distribute
expect 0 '' "$work/free_distributed.pdf" type 'f[0].note[0]' old type 'f[0].count[0]' 4 save "$work/given.pdf"
sed 's/count/note/; s/>4</>new</; s/day/sum/; s/>5.6.2026</>60</' "$work/trip.xfdf" >"$work/both.xfdf"
TMPDIR=$work pdftk "$work/given.pdf" fill_form "$work/both.xfdf" output "$work/tia.pdf"
"$program" "$work/free_responses.pdf" menu 'Compile Returned Forms...' answer "$work/tia.pdf" click addf click OK rows >"$work/out" 2>"$work/err"
[ "$? $(cut -f 4-6 "$work/out" | tail -1)" = '1 4	40	old' ] || fail "a total gives way: $(cat "$work/out")"
grep -q 'note.0. = "new", .*sum.0. = "60"' "$work/err" || fail 'a corrected total is lost without a word'

# Rows that went with the XFA part would not count in a total.
"$forms/xfa/to_pdf.py" "$forms/xfa/bill.xdp" "$work/bill.pdf" --needs-rendering
expect 0 '' "$work/bill.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
    set to ann@example.org answer No click Distribute
# Nobody forges one by writing into his data, also when somebody corrects the answer. One whose template was mended has its totals.
cp "$work/bill_responses.pdf" "$work/empty_responses.pdf"
for kind in 'forged 11 16' 'mended 22 32'; do
    read -r file total corrected <<<"$kind"
    [ $file = mended ] && change='s,^>sum(row.*sum)<,>2 * sum(row[*].sum)<,' || change=
    qpdf --qdf --object-streams=disable "$work/bill_distributed.pdf" - 2>"$work/err" | LC_ALL=C sed "$change" >"$work/form.pdf"
    expect 0 '' "$work/form.pdf" type 'bill[0].row[0].count[0]' 2 save "$work/sent.pdf"
    [ $file = forged ] && change='/<total$/{n;s,^>11,>1000,}; s, checksum="[^"]*",,' || change=
    qpdf --qdf --object-streams=disable "$work/sent.pdf" - 2>"$work/err" | LC_ALL=C sed "$change" >"$work/$file.pdf"
    cp "$work/empty_responses.pdf" "$work/${file}_responses.pdf"
    expect 0 "	$total	0$" "$work/${file}_responses.pdf" menu 'Compile Returned Forms...' answer "$work/$file.pdf" click addf click OK \
        save "$work/${file}_responses.pdf" rows
    grep -q "'forged.pdf' again.*total.0. (1000)\|'mended.pdf' comes from another.*total.0. (22)" "$work/err" || fail "nobody hears of the total of an XFA form: $file"
    expect 0 "	$corrected	0$" "$work/${file}_responses.pdf" cell 1 'bill[0].row[0].count[0]' 4 rows
done
expect 1 "several columns are called 'count'" "$work/forged_responses.pdf" cell 1 count 4
# A plain form calculates there by its own scripts.
printf '%%%%FDF-1.2\n1 0 obj\n<</FDF<</Fields[<</T(price)/V(12,50)>><</T(count)/V(3)>>]>>>>\nendobj\ntrailer\n<</Root 1 0 R>>\n%%%%EOF\n' >"$work/plain.fdf"
TMPDIR=$work pdftk "$forms/scripted/hyperref.pdf" fill_form "$work/plain.fdf" output "$work/plain.pdf"
expect 0 '	37,50 EUR	' "$work/empty_responses.pdf" menu 'Compile Returned Forms...' answer "$work/plain.pdf" click addf answer Yes click OK \
    save "$work/empty_responses.pdf" rows
expect 0 '	30,00 EUR	' "$work/empty_responses.pdf" cell 1 price 10 rows
[ ! -s "$work/err" ] || fail 'who corrects a plain answer there hears something'
row='bill[0].row[2]'
expect 0 '' "$work/bill_distributed.pdf" press 'bill[0].add[0]' type "$row.price[0]" 3 type "$row.count[0]" 4 save "$work/more.pdf"
TMPDIR=$work pdftk "$work/more.pdf" output "$work/fewer.pdf" drop_xfa
expect 0 '	28	0$' "$work/bill_responses.pdf" menu 'Compile Returned Forms...' answer "$work/fewer.pdf" click addf answer Yes click OK rows
! grep -q "totals of 'fewer.pdf' stay" "$work/err" || fail 'added rows do not count once the XFA part is lost'
mkdir "$work/alone" # where no form lies beside the response file
cp "$work/this_responses.pdf" "$work/alone"
expect 0 '' "$work/alone/this_responses.pdf" menu 'Compile Returned Forms...' answer "$work/fewer.pdf" click addf answer Yes answer Yes click OK
grep -q "totals of 'fewer.pdf', and its own form.*total.0. (" "$work/err" || fail 'nobody hears that no form calculates an answer without its XFA part'
# One that is there reads it.
"$forms/xfa/to_pdf.py" "$forms/xfa/visit.xdp" "$work/visit.pdf" --needs-rendering
expect 0 '' "$work/visit.pdf" type 'visit[0].guest[0]' Ann save "$work/came.pdf"
TMPDIR=$work pdftk "$work/came.pdf" output "$work/stray.pdf" drop_xfa
expect 0 '	Ann	2026-03-09	' "$work/this_responses.pdf" menu 'Compile Returned Forms...' answer "$work/stray.pdf" click addf answer Yes click OK rows
expect 0 '' "$work/this_responses.pdf" answer "$work/stray.csv" menu 'Export Responses...'
grep -q '"2026-03-09"' "$work/stray.csv" || fail "an export has another date than the table: $(cat "$work/stray.csv")"
# A script sets the price of an item: whole answers to that form have their own there.
for year in 25:Boat:7.5 26:Tent:8.5; do
    IFS=: read -r year item price <<<"$year"
    echo "<xfa><template xmlns='http://www.xfa.org/schema/xfa-template/3.3/'><subform name='hire' layout='tb' locale='en_US'><pageSet><pageArea>
        <contentArea w='190mm' h='270mm'/><medium stock='a4' short='210mm' long='297mm'/></pageArea></pageSet>
        <field name='in$year' w='90mm' h='8mm'><ui><textEdit/></ui></field>
        <field name='item' w='90mm' h='8mm'><ui><choiceList/></ui><items><text>$item</text><text>Oar</text></items><items save='1' presence='hidden'>
            <text>1</text><text>2</text></items><event activity='exit'><script>if (\$ == 1) then price = $price else price = 2 endif</script></event></field>
        <field name='price' access='readOnly' w='90mm' h='8mm'><ui><numericEdit/></ui></field>
        <field name='sum' access='readOnly' w='90mm' h='8mm'><ui><numericEdit/></ui><calculate><script>10 * price</script></calculate></field>
        </subform></template></xfa>" >"$work/hire.xdp"
    "$forms/xfa/to_pdf.py" "$work/hire.xdp" "$work/hire$year.pdf"
    expect 0 '' "$work/hire$year.pdf" choose 'hire[0].item[0]' Oar save "$work/oar$year.pdf"
    printf '%%%%FDF-1.2\n1 0 obj\n<</FDF<</Fields[<</T(hire[0].item[0])/V(1)>>]>>>>\nendobj\ntrailer\n<</Root 1 0 R>>\n%%%%EOF\n' >"$work/hire.fdf"
    TMPDIR=$work pdftk "$work/hire$year.pdf" fill_form "$work/hire.fdf" output "$work/bare$year.pdf" drop_xfa
done
expect 0 '' "$work/hire26.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org set to ann@example.org click Distribute
expect 0 '' "$work/hire26_responses.pdf" menu 'Compile Returned Forms...' answer "$work/oar25.pdf" click addf answer "$work/oar26.pdf" click addf \
    answer "$work/bare25.pdf" click addf answer "$work/bare26.pdf" click addf answer Yes answer Yes click OK rows
grep -q '	Boat	7.5	75' "$work/out" && grep -q '	Tent	8.5	85' "$work/out" || fail "answers without their XFA part lack what they cost: $(cat "$work/out")"
# So it does after a correction.
row=$(grep '	No	.*	Oar' "$work/out" | cut -f 1)
expect 0 "^$row	.*	Tent	8.5	85" "$work/hire26_responses.pdf" cell "$row" item Tent rows
LC_ALL=de_DE.UTF-8 expect 0 '' "$work/hire26_responses.pdf" answer "$work/hire.csv" menu 'Export Responses...'
grep -q '"Boat";"7,5";"75"' "$work/hire.csv" || fail "an export has other amounts than the table: $(cat "$work/hire.csv")"
# So are the rows that somebody has added.
sed 's|\(<field name="item"[^>]*>\).*</field>|\1<ui><dateTimeEdit/></ui><value><date/></value><format><picture>date{DD/MM/YYYY}</picture></format></field>|
    s|<item>[^<]*|<item>2026-12-31|g' "$forms/xfa/bill.xdp" >"$work/dated.xdp"
"$forms/xfa/to_pdf.py" "$work/dated.xdp" "$work/dated.pdf" --needs-rendering
expect 0 '' "$work/dated.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
    set to ann@example.org answer No click Distribute
expect 0 '' "$work/dated_distributed.pdf" press 'bill[0].add[0]' type 'bill[0].row[2].item[0]' 05/06/2026 save "$work/more.pdf"
TMPDIR=$work pdftk "$work/more.pdf" output "$work/fewer.pdf" drop_xfa
expect 0 '	2026-06-05	' "$work/dated_responses.pdf" menu 'Compile Returned Forms...' \
    answer "$work/fewer.pdf" click addf click OK rows answer "$work/dated.csv" menu 'Export Responses...'
grep -q '"2026-06-05"' "$work/dated.csv" || fail "an added row has another date there: $(cat "$work/dated.csv")"

# A field that the empty form hides has its column once somebody has seen it. Rows that the form removes as it is opened
# stay; where it calculates how many there are, it is told.
sed 's|</subform></template>|<subform name="row"><occur max="9"/><field name="kid" w="90mm" h="8mm"/></subform>\
    <field name="rows" presence="hidden"><event activity="initialize"><script>_row.setInstances(1)</script></event>\
        <calculate><script contentType="application/x-javascript">if (count.rawValue == 2) _row.setInstances(1)</script></calculate></field>\
    <field name="why" presence="hidden" w="90mm" h="8mm"><event activity="initialize"><script>if (count > 2) then $.presence = "visible" endif</script></event></field>&|' \
    "$work/camp.xdp" >"$work/why.xdp"
"$forms/xfa/to_pdf.py" "$work/why.xdp" "$work/why.pdf" --dynamic
expect 0 '' "$work/why.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
    set to ann@example.org click Distribute
for count in 1 3; do
    expect 0 '' "$work/why_distributed.pdf" type 'f[0].count[0]' $count save "$work/because.pdf"
    [ $count = 1 ] || expect 0 '' "$work/because.pdf" type 'f[0].why[0]' rain script 'xfa.form.f._row.setInstances(2)' \
        type 'f[0].row[1].kid[0]' Ben save "$work/because.pdf"
    expect 0 '' "$work/why_responses.pdf" menu 'Compile Returned Forms...' answer "$work/because.pdf" click addf click OK rows
    [ "$(grep -c '	why\|	rain' "$work/out")" = $((count - 1)) ] || fail "the table of $count does not show what people have seen"
done
grep -q '	Ben' "$work/out" || fail 'a row that was sent is not in the table'
expect 0 '' --no-scripts "$work/because.pdf" type 'f[0].count[0]' 2 save "$work/because.pdf"
expect 0 '' "$work/why_responses.pdf" menu 'Compile Returned Forms...' answer "$work/because.pdf" click addf answer Yes click OK rows
grep -q "rows 'because.pdf' has, .*: kid (Ben)\.$" "$work/err" || fail 'nobody hears that the form has removed a row of an answer'

# One answer with a long list leaves columns for the rows of others.
sed 's|</subform></template>|<subform name="cost"><occur min="0" max="-1"/><field name="what" w="90mm" h="8mm"/></subform>\
    <subform name="guest"><occur min="0" max="-1"/><field name="who" w="90mm" h="8mm"/></subform>&|' "$work/camp.xdp" >"$work/long.xdp"
"$forms/xfa/to_pdf.py" "$work/long.xdp" "$work/long.pdf"
expect 0 '' "$work/long.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
    set to ann@example.org click Distribute
echo "<f>$(printf '<cost><what>c%d</what></cost>' {1..2100})</f>" >"$work/eve.xml"
echo "<f>$(printf '<guest><who>g%d</who></guest>' {1..12})</f>" >"$work/ann.xml"
for name in eve ann; do
    expect 0 '' "$work/long_distributed.pdf" import "$work/$name.xml" save "$work/long-$name.pdf"
done
expect 0 '	g1	.*	g12' "$work/long_responses.pdf" menu 'Compile Returned Forms...' \
    answer "$work/long-eve.pdf" click addf answer "$work/long-ann.pdf" click addf click OK rows
grep -q '	c700	' "$work/out" && grep -q '^Row.*	Not shown here	' "$work/out" || fail 'the table lacks most of a long list, or does not say so'

# Answers to last year's collection of the same form are asked about, and come in with leave. Of two files from one person,
# whose name or address is noted, the later one is the latest.
expect 0 '' "$work/camp.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
    set to 'Bob Day <bob@example.org>' click Distribute
expect 0 '' "$work/camp_distributed_0001.pdf" type 'f[0].count[0]' 5 save "$work/z.pdf" type 'f[0].count[0]' 6 save "$work/b.pdf"
touch -d 2026-01-01 "$work/z.pdf"
added=(answer "$work/mia.pdf" click addf answer "$work/b.pdf" click addf answer "$work/z.pdf" click addf)
year=$work/camp_responses_0001.pdf
"$program" "$year" menu 'Compile Returned Forms...' "${added[@]}" click OK save "$year" >"$work/out" 2>"$work/err"
[ $? -eq 1 ] && grep -q "'mia.pdf' was not added: .*another collection" "$work/err" || fail "last year's answer comes in without a word"
expect 0 '' "$year" menu 'Compile Returned Forms...' "${added[@]:0:4}" answer Yes click OK \
    cell 1 Sender 'Bob Day' cell 2 Sender bob@example.org save "$year" rows
[ "$(tail -n +2 "$work/out" | cut -f 4,8 | paste -sd ' ')" = '5	No 6	Yes 3	Yes' ] || fail 'another answer is the latest'
# So it stays when either of the two is archived.
cp "$year" "$work/both.pdf"
expect 0 '' "$year" rows 2 answer "$work/latest.pdf" menu 'Archive Responses...'
expect 0 '	5	.*	No$' "$year" rows
expect 0 '' "$work/both.pdf" rows 1 answer "$work/outdated.pdf" menu 'Archive Responses...'
expect 0 '	5	.*	No$' "$work/outdated.pdf" rows

# A response file that somebody has moved is found again. Of a protected answer, the question for its password tells whose it is.
mkdir "$work/new"
qpdf --encrypt secret secret 256 -- "$work/Zoe.pdf" "$work/locked.pdf"
expect 0 '' "$table" cell 1 Name Zora menu 'Compile Returned Forms...' answer "$work/locked.pdf" click addf answer Yes answer secret click OK \
    cell 1 Sender Zoe save "$table"
mv "$table" "$work/new"
table=$work/new/fair_responses.pdf
expect 0 "Responses: $table" "$work/fair.pdf" answer "$table" menu 'Track Forms...' set feed fair_responses click 'Edit File Location' dialog
"$program" "$table" answer "$work/locked.csv" menu 'Export Responses...' >"$work/out" 2>"$work/err"
grep -q 'password of "locked.pdf" (' "$work/err" || fail 'nobody hears whose password is asked for'

# "Save As" puts a response back into its row, and undoes nothing that another program has added meanwhile.
save_as='app.execMenuItem("SaveAs")'
expect 0 '' "$table" open 1 type Name Ada answer "$table" script "$save_as"
expect 0 '	Ada	' "$table" rows

# Who corrects an answer saves it into what others have put into the file meanwhile, unless it is that answer.
shared=$work/shared.pdf
cp "$table" "$shared"
returned Ivy type Name Ivy
returned Max type Name Max
mkfifo "$work/words"
# meanwhile PATTERN OTHERS WORD...: somebody opens the table, others tell the program their words, and then come his.
meanwhile()
{
    local pattern=$1 others=$2
    shift 2
    "$program" "$shared" "${@:1:4}" $(printf 'rows %.0s' {1..500}) "${@:5}" >"$work/words" 2>"$work/told" &
    exec 4<"$work/words"
    read -r -u 4
    eval "expect 0 '' '$shared' $others"
    cat <&4 >/dev/null
    exec 4<&-
    wait $!
    expect 0 "$pattern" "$shared" rows
}
meanwhile '	Ivy	' "menu 'Compile Returned Forms...' answer '$work/Ivy.pdf' click addf click OK" \
    cell 1 Name Eve answer "$shared" script "$save_as"
meanwhile '	Max	' "menu 'Compile Returned Forms...' answer '$work/Max.pdf' click addf click OK" cell 2 Name Eva save "$shared"
grep -q '^1	.*	Eve	' "$work/out" && grep -q '^2	.*	Eva	' "$work/out" || fail 'a correction is gone'
meanwhile '^1	.*	Mia	' "cell 1 Name Mia save '$shared'" cell 1 Name Lea save "$shared"
grep -q 'Somebody else has changed the answer' "$work/told" || fail 'nobody hears why a correction is not saved'
# An answer that both have taken in is the same one.
returned Kim type Name Kim
take_in=(menu 'Compile Returned Forms...' answer "$work/Kim.pdf" click addf click OK)
last=$("$program" "$shared" rows | wc -l)
meanwhile '	Kit	' "${take_in[*]@Q}" cell 1 Name Eve "${take_in[@]}" cell "$last" Name Kit save "$shared"
in_order() { "$program" "$shared" "$@" rows | cut -f 5; }
sorted=$(in_order sort Name)
[ "$sorted" != "$(in_order)" ] || fail 'the table is in order already'
meanwhile '' "sort Name save '$shared'" cell 2 Number 8 save "$shared"
[ "$(in_order)" = "$sorted" ] || fail 'who corrects a value undoes the order that somebody else has made'
# A row has the number that he has read, also once his program has taken in another order of theirs.
returned Lou type Name Lou
row=$("$program" "$shared" rows | grep '	adam	' | cut -f 1)
meanwhile '	adam	.*	77	' "sort Fee save '$shared'" rows 1 rows 1 menu 'Compile Returned Forms...' answer "$work/Lou.pdf" click addf \
    click OK cell "$row" Number 77 save "$shared"
! grep -q "^$row	.*	77	" "$work/out" || fail 'the table has kept its order'

# Another form doesn't take the place of answers, whose file need not be open.
for word in save print; do
    expect 1 'answers would be lost' "$work/Ivy.pdf" "$word" "$shared"
done
# Neither does an older copy of them, also where the tracker is told that they are there.
expect 1 'answers would be lost' "$table" cell 1 Name Old save "$shared"
"$program" "$table" answer "$shared" menu 'Export Responses...' 2>"$work/err" && fail 'a table takes the place of answers'
expect 0 '' "$work/fair.pdf" answer "$shared" menu 'Track Forms...' set feed fair_responses click 'Edit File Location'
grep -q 'former response file stays' "$work/err" || fail 'nobody hears of the former response file'
expect 0 '	Kit	' "$shared" rows

# Who has opened a response file with its password can archive, too.
qpdf --no-warn --warning-exit-0 --encrypt secret owner 256 -- "$shared" "$work/secret.pdf"
expect 0 '' --password secret "$work/secret.pdf" rows 1 answer "$work/archive.pdf" menu 'Archive Responses...'
expect 0 '^1	' --password secret "$work/archive.pdf" rows

# A copy that has lost its formats is read as the response file's form writes dates, unless it may come from another language.
expect 0 '' resources/letter.pdf draw Tx month 1 300,500 draw Tx price 1 300,450 draw Tx day 1 300,400 script '
    for (const event of ["Keystroke", "Format"]) {
        getField("price").setAction(event, "AFNumber_" + event + "(2, 2, 0, 0, \"\", true)");
        getField("month").setAction(event, "AFDate_" + event + "Ex(\"mm/yyyy\")");
        getField("day").setAction(event, "AFDate_" + event + "Ex(\"dd.mm.yyyy\")") }' save "$work/days.pdf"
expect 0 '' "$work/days.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org set to ann@example.org click Distribute
added=()
for typed in 5.6.2026 7/1/2026; do
    echo "<?xml version='1.0'?><xfdf xmlns='http://ns.adobe.com/xfdf/'><fields><field name='month'><value>06/2026</value></field><field name='price'><value>1.250</value></field><field name='day'><value>$typed</value></field></fields></xfdf>" >"$work/typed.xfdf"
    TMPDIR=$work pdftk "$work/days_distributed.pdf" fill_form "$work/typed.xfdf" output "$work/typed.pdf"
    qpdf --empty --pages "$work/typed.pdf" -- "$work/page.pdf"
    qpdf --qdf --object-streams=disable "$work/page.pdf" - | LC_ALL=C sed 's,/AA <<,/XX <<,' >"$work/day ${typed//\//-}.pdf"
    added+=(answer "$work/day ${typed//\//-}.pdf" click addf)
done
expect 0 '	7/1/2026$' "$work/days_responses.pdf" menu 'Compile Returned Forms...' "${added[@]}" answer Yes answer Yes click OK cell 1 Received 29.2.2020 \
    save "$work/days_responses.pdf" rows
grep -q '^1	.*	2020-02-29	06/2026	.*	2026-06-05$' "$work/out" || fail 'a date is not read as the form writes it'
grep -q "'day 7-1-2026.pdf' may come from.*: day (7/1/2026)" "$work/err" || fail 'nobody hears that a date may be another one'
expect 0 '' "$work/days_responses.pdf" answer "$work/days.csv" menu 'Export Responses...'
grep -q '"1250","2026-06-05"' "$work/days.csv" || fail 'exported values are as they were typed'
expect 0 '' "$work/days_responses.pdf" answer "$work/days.xml" menu 'Export Responses...'
tr -d '\r\n' <"$work/days.xml" | grep -q '<day>2026-06-05</day><month>06/2026</month><price>1250</price>.*<day>7/1/2026</day>' ||
    fail 'the XML of responses has values as they were typed'
# Another amount of the same answer may tell its language.
expect 0 '' resources/letter.pdf draw Tx price 1 300,450 draw Tx day 1 300,400 type price 12,50 type day 03/07/2027 save "$work/told.pdf"
expect 0 '	12,50	2027-07-03$' "$work/days_responses.pdf" menu 'Compile Returned Forms...' answer "$work/told.pdf" click addf answer Yes click OK rows

# Versions of a form may give the same items other values. What they show counts, also for a price that has lost its script.
for items in Rowing,Sailing Sailing,Rowing; do
    year=$work/${items%,*}
    expect 0 '' resources/letter.pdf draw ComboBox course 1 300,400 draw Tx price 1 300,350 script "
        getField('course').setItems([['${items%,*}', 1], ['${items#*,}', 2]]);
        getField('price').setAction('Calculate', 'event.value = 10 * getField(\"course\").value')" save "$year.pdf"
    expect 0 '' "$year.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org set to ann@example.org click Distribute
done
expect 0 '' "$work/Rowing_distributed.pdf" choose course Rowing save "$work/rower.pdf"
qpdf --deterministic-id --qdf --object-streams=disable "$work/rower.pdf" - 2>"$work/err" | LC_ALL=C sed 's,/AA ,/XX ,; s,/CO ,/XX ,; s,(10),(),' >"$work/lost.pdf"
expect 0 '	Rowing	20$' "$year"_responses.pdf menu 'Compile Returned Forms...' answer "$work/lost.pdf" click addf answer Yes answer Yes click OK rows
expect 0 '	Sailing	10$' "$year"_responses.pdf cell 1 course Sailing rows
# One that never went out for a collection keeps its total: this year's form has another price for the same course.
expect 0 '' "$work/Rowing.pdf" choose course Sailing save "$work/sailor.pdf"
qpdf --deterministic-id --qdf --object-streams=disable "$work/sailor.pdf" - 2>"$work/err" | LC_ALL=C sed 's,/AA ,/XX ,; s,/CO ,/XX ,' >"$work/lost.pdf"
mkdir "$work/thisyear" # where last year's form isn't there
cp "$year"_responses.pdf "$work/thisyear/table.pdf"
for gathered in "$year"_responses.pdf "$work/thisyear/table.pdf"; do
    expect 0 '	Sailing	20$' "$gathered" menu 'Compile Returned Forms...' answer "$work/lost.pdf" click addf click OK rows
done
grep -q "'lost.pdf', and its own form.*: price (20)" "$work/err" || fail "nobody hears of last year's total"
expect 0 '' "$year.pdf" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/lost.pdf" click btn1 answer "$work/lost.csv" click OK click btn2
grep -q '"2","20"' "$work/lost.csv" || fail "this year's form calculates last year's total: $(cat "$work/lost.csv")"
# In exported data, only what they show tells them apart. An answer has the price of its own form.
expect 0 '' "$year"_distributed.pdf choose course Rowing save "$work/late.pdf"
expect 0 '	Rowing	10$' "$year"_responses.pdf menu 'Compile Returned Forms...' answer "$work/late.pdf" click addf \
    answer "$work/rower.pdf" click addf answer Yes answer Yes click OK rows save "$year"_responses.pdf
for file in courses.csv courses.xml; do
    expect 0 '' "$year"_responses.pdf answer "$work/$file" menu 'Export Responses...'
    grep -q 'other codes.*: course\.' "$work/err" && [ "$(tr '\r' '\n' <"$work/$file" | grep -c '"Rowing"\|<course>Rowing<')" = 3 ] ||
        fail "the codes of two forms are mixed: $(cat "$work/$file")"
done
# So it is with an item that another one has replaced under its code.
for items in Rowing Golf; do
    expect 0 '' resources/letter.pdf draw ComboBox course 1 300,400 script "
        getField('course').setItems([['Judo', 1], ['$items', 2]])" save "$work/new $items.pdf"
    expect 0 '' "$work/new $items.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org set to ann@example.org click Distribute
    expect 0 '' "$work/new $items"_distributed.pdf choose course "$items" save "$work/chosen $items.pdf"
done
expect 0 '	Rowing$' "$work/new Golf_responses.pdf" menu 'Compile Returned Forms...' answer "$work/chosen Rowing.pdf" click addf \
    answer "$work/chosen Golf.pdf" click addf answer Yes click OK rows save "$work/new Golf_responses.pdf"
expect 0 '' "$work/new Golf_responses.pdf" answer "$work/golf.csv" menu 'Export Responses...'
grep -q '"Rowing"' "$work/golf.csv" && grep -q '"Golf"' "$work/golf.csv" || fail "two items have one code: $(cat "$work/golf.csv")"
# A form in another language has other texts, and the same codes. Where it keeps no numbers, "12.500" may be either one.
for words in Course,Rowing Kurs,Rudern; do
    expect 0 '' resources/letter.pdf draw ComboBox course 1 300,400 draw Tx price 1 300,350 script "
        getField('course').userName = '${words%,*}'; getField('course').setItems([['${words#*,}', 'r']])
        if ('$words' == 'Kurs,Rudern')
            for (const event of ['Keystroke', 'Format']) getField('price').setAction(event, 'AFNumber_' + event + '(2, 2, 0, 0, \"\", true)')" \
        save "$work/${words%,*}.pdf"
    expect 0 '' "$work/${words%,*}.pdf" choose course "${words#*,}" type price 12.500 save "$work/${words#*,}.pdf"
done
expect 0 '' "$work/Kurs.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org set to ann@example.org click Distribute
expect 0 '	Rowing	12.500$' "$work/Kurs_responses.pdf" menu 'Compile Returned Forms...' answer "$work/Rowing.pdf" click addf \
    answer "$work/Rudern.pdf" click addf answer Yes click OK rows save "$work/Kurs_responses.pdf"
grep -q "'Rowing.pdf' may come from a form in another language.*: price (12.500)" "$work/err" || fail 'nobody hears that an amount may be another one'
expect 0 '' "$work/Kurs_responses.pdf" answer "$work/courses.xml" menu 'Export Responses...'
grep -q 'other texts for the same codes.*: course\.' "$work/err" && [ "$(grep -c '<course>r<' "$work/courses.xml")" = 2 ] ||
    fail "a language has its own answers: $(cat "$work/courses.xml")"

# A form may ask for a sender of its own.
expect 0 '' resources/letter.pdf draw Tx Sender 1 300,400 type Sender Ann save "$work/named.pdf"
expect 0 '' "$work/named.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org set to ann@example.org answer No click Distribute
expect 0 '	Ann$' "$work/named_responses.pdf" menu 'Compile Returned Forms...' answer "$work/named.pdf" click addf click OK rows save "$work/named_responses.pdf"
expect 1 "a field is called 'Sender'" "$work/named_responses.pdf" cell 1 Sender Bob
expect 1 "write '#3' for the field, or '#1'" "$work/named_responses.pdf" sort Sender
expect 0 '' "$work/named_responses.pdf" answer "$work/named.csv" menu 'Export Responses...'
grep -q '"Response: Sender","Received","Sender"' "$work/named.csv" || fail 'two columns have one heading'
expect 0 '^1	Bob	.*	Ann$' "$work/named_responses.pdf" cell 1 @@RespondentName@@ Bob rows

# Last year's form had a field whose whole name is the heading of one in this year's.
fields() { expect 0 '' resources/letter.pdf draw Tx "$2" 1 300,400 draw Tx child.name 1 300,300 draw Tx child.Sender 1 300,200 \
    type "$2" Ann type child.name Tim save "$work/$1.pdf"; }
fields then name; fields now member
expect 0 '' "$work/now.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org set to ann@example.org answer No click Distribute
expect 0 '' "$work/now_responses.pdf" menu 'Compile Returned Forms...' answer "$work/then.pdf" click addf answer "$work/now.pdf" click addf \
    answer Yes click OK answer "$work/names.csv" menu 'Export Responses...'
headings=$(head -c 300 "$work/names.csv" | tr '\r' '\n' | head -n 1 | tr , '\n' | sort)
[[ $headings == *'"child.name"'*'"name"'* && -z $(uniq -d <<<"$headings") ]] || fail "two fields have one heading: $headings"

# What was chosen in last year's list stands in its words where this year's form has a text field, or nothing, in its place.
expect 0 '' "$sample" draw ComboBox stay 1 300,400 draw ComboBox trip 1 300,300 draw Tx fee 1 300,200 script \
    "for (const list of ['stay', 'trip']) getField(list).setItems([['Please choose', ''], ['Tent', 1], ['Hostel', 2]]);
    getField('fee').setAction('Format', 'AFNumber_Format(2, 0, 0, 0, \"\$\", true)')" save "$work/last.pdf"
expect 0 '' "$sample" draw Tx stay 1 300,400 save "$work/next.pdf"
expect 0 '' "$work/last.pdf" choose stay Hostel choose trip Hostel type fee 1050.5 export "$work/last.fdf" save "$work/answer.pdf"
expect 1 'Left out: fee (1050.5), trip (2)' "$work/next.pdf" import "$work/last.fdf" fields
grep -q '^stay	text	Hostel$' "$work/out" || fail 'an import takes a code for words'
expect 0 '' "$work/next.pdf" type stay Tent draw RadioButton trip:T 1 300,300 draw RadioButton trip:H 1 330,300 press trip:H \
    save "$work/other.pdf"
expect 0 '' "$work/next.pdf" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/answer.pdf" click btn1 \
    answer "$work/other.pdf" click btn1 answer "$work/stays.csv" click OK click btn2
grep -q '"Hostel"' "$work/stays.csv" && grep -q '"Tent"' "$work/stays.csv" || fail "a spreadsheet has a code beside words: $(cat "$work/stays.csv")"
expect 0 '' "$work/next.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org set to ann@example.org click Distribute
expect 0 '	Hostel	Hostel	$1,050.50$' "$work/next_responses.pdf" menu 'Compile Returned Forms...' \
    answer "$work/answer.pdf" click addf answer Yes click OK save "$work/next_responses.pdf" rows
# An export has the code where this form has nothing that could say otherwise.
expect 0 '' "$work/next_responses.pdf" answer "$work/stays.csv" menu 'Export Responses...'
tr '\r' '\n' <"$work/stays.csv" | grep -q '^answer.pdf.*"Hostel".*"2"' || fail "an export has words for codes: $(cat "$work/stays.csv")"
# So it does in an export where this year's form has the list, and last year's had a text field or buttons.
expect 0 '' "$work/last.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org set to ann@example.org click Distribute
expect 0 '' "$work/last.pdf" choose stay 'Please choose' type fee 7 save "$work/none.pdf"
expect 0 '' "$work/last_responses.pdf" menu 'Compile Returned Forms...' answer "$work/answer.pdf" click addf answer "$work/other.pdf" click addf \
    answer "$work/none.pdf" click addf answer Yes click OK answer "$work/stays.csv" menu 'Export Responses...'
grep -q 'texts of the items instead: stay, trip\.' "$work/err" && [ "$(tr '\r' '\n' <"$work/stays.csv" | grep -c '"Hostel".*"Hostel"\|"Tent".*"H"')" = 2 ] ||
    fail "an export has a code beside words: $(cat "$work/stays.csv")"
! grep -q 'Please choose' "$work/stays.csv" || fail 'nothing chosen is exported as a choice'
# A number of one form is a list of another: what was typed stays so, and what was chosen has its words, in both tables and exports.
# So it is with an amount and a percentage.
expect 0 '' "$sample" draw ComboBox room 1 300,400 draw ListBox days 1 300,300 draw Tx fee 1 300,200 script \
    "['Format', 'Keystroke'].forEach(on => getField('fee').setAction(on, 'AFNumber_' + on + '(0, 2, 0, 0, \"€\", true)')); getField('days').multipleSelection = true; getField('days').setItems(['2', '3']); getField('room').setItems([['Barn', 1], ['Loft', 2]])" \
    save "$work/chosen.pdf"
expect 0 '' "$sample" draw Tx room 1 300,400 draw Tx days 1 300,300 draw Tx fee 1 300,200 script \
    "['Format', 'Keystroke'].forEach(on => getField('fee').setAction(on, 'AFPercent_' + on + '(0, 0)')); for (const field of ['room', 'days']) getField(field).setAction('Format', 'AFNumber_Format(0, 0, 0, 0, \"\", true)')" save "$work/typed.pdf"
expect 0 '' "$work/chosen.pdf" choose room Loft choose days 2 add days 3 type fee 5 save "$work/list.pdf"
expect 0 '' "$work/typed.pdf" type room 2 type days 3 type fee 7 save "$work/number.pdf"
for form in chosen typed; do
    expect 0 '' "$work/$form.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org set to ann@example.org click Distribute
    expect 0 '	2	3	700%$' "$work/${form}_responses.pdf" menu 'Compile Returned Forms...' answer "$work/list.pdf" click addf \
        answer "$work/number.pdf" click addf click OK rows answer "$work/rooms.csv" menu 'Export Responses...'
    grep -q '	Loft	2,3	€5$' "$work/out" && grep -q '"Loft","2,3","5"' "$work/rooms.csv" && grep -q '"2","3"' "$work/rooms.csv" ||
        fail "an answer is read by another form's field: $(cat "$work/out" "$work/rooms.csv")"
done
# A form that fills itself in whenever it is opened leaves the answers that were sent alone, and they are saved by themselves.
expect 0 '' "$sample" script 'addScript("first", "getField(\"name\").value = \"Nobody\"; resetForm([\"colour\", \"country\"])"); resetForm(); 1' \
    save "$work/first.pdf"
expect 0 '' "$work/first.pdf" answer Save menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org set to ann@example.org \
    answer Yes click Distribute
expect 0 '' "$work/first_distributed.pdf" type name Ann press colour:red choose country Japan save "$work/ann.pdf"
table=$work/first_responses.pdf
expect 0 '' "$table" menu 'Compile Returned Forms...' answer "$work/ann.pdf" click addf click OK
expect 0 '' "$table" open 1 type notes 'called back' save "$table"
expect 0 '	Ann	.*Japan.*red.*called back' "$table" rows

# A comma in an item of a list has no mark of its own in the exported table, whatever kind of form has the list.
sed 's|</subform></template>|<field name="days" w="80pt" h="40pt"><ui><choiceList open="multiSelect"/></ui><items><text>Mon</text>\
    <text>Wed, late</text></items></field>&|' "$forms/xfa/bill.xdp" >"$work/late.xdp"
"$forms/xfa/to_pdf.py" "$work/late.xdp" "$work/late.pdf" --needs-rendering
expect 0 '' "$work/late.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org set to ann@example.org answer Yes click Distribute
expect 0 '' "$work/late.pdf" type 'bill[0].customer[0]' Ann choose 'bill[0].days[0]' Mon add 'bill[0].days[0]' 'Wed, late' save "$work/chosen.pdf"
expect 0 '' "$work/late_responses.pdf" menu 'Compile Returned Forms...' answer "$work/chosen.pdf" click addf click OK answer "$work/late.csv" menu 'Export Responses...'
grep -q '"Mon,Wed, late"' "$work/late.csv" || fail "items are exported with marks: $(cat "$work/late.csv")"

# Number fields that keep texts have postcodes, whose zeros stay, and amounts, which are shown and exported as such.
echo '<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.3/"><subform name="f" layout="tb" locale="de_DE"><pageSet><pageArea>
    <contentArea w="190mm" h="270mm"/><medium stock="a4" short="210mm" long="297mm"/></pageArea></pageSet>
    <field name="zip" w="90mm" h="8mm"><ui><numericEdit/></ui><value><text/></value></field>
    <field name="gift" w="90mm" h="8mm"><ui><textEdit/></ui><value><text/></value><format><picture>num{zzz9.99}</picture></format></field></subform></template></xfa>' \
    >"$work/gift.xdp"
"$forms/xfa/to_pdf.py" "$work/gift.xdp" "$work/gift.pdf"
expect 0 '' "$work/gift.pdf" type 'f[0].zip[0]' 01067 type 'f[0].gift[0]' 12,5 save "$work/given.pdf"
expect 0 '' "$work/gift.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org set to ann@example.org click Distribute
{ LC_ALL=de_DE.UTF-8 expect 0 '	01067	12,50$' "$work/gift_responses.pdf" menu 'Compile Returned Forms...' answer "$work/given.pdf" click addf click OK rows \
    answer "$work/gift.csv" menu 'Export Responses...'; } 2>/dev/null
grep -q '"01067";"12,5"' "$work/gift.csv" || fail "an amount has no decimal comma: $(cat "$work/gift.csv")"
# An answer to another form lies beside those of an XFA form, and its XML has it, too.
expect 0 '' "$sample" type name Bob save "$work/bob.pdf"
expect 0 '' "$work/gift_responses.pdf" menu 'Compile Returned Forms...' answer "$work/bob.pdf" click addf answer Yes click OK \
    answer "$work/gift.xml" menu 'Export Responses...'
grep -q '<name>Bob</name>' "$work/gift.xml" || fail "an answer to another form is empty: $(cat "$work/gift.xml")"
# Amounts that a script of their form writes are there as on its pages, and in the order of their values.
expect 0 '' resources/letter.pdf draw Tx fee 1 300,400 script 'getField("fee").setAction("Format", "event.value = event.value && util.printf(\"%,2.2f EUR\", event.value)")' save "$work/fee.pdf"
expect 0 '' "$work/fee.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org set to ann@example.org click Distribute
add=()
for fee in 100 12.5 9; do
    expect 0 '' "$work/fee.pdf" type fee $fee save "$work/$fee.pdf"
    add+=(answer "$work/$fee.pdf" click addf)
done
expect 0 '' "$work/fee_responses.pdf" menu 'Compile Returned Forms...' "${add[@]}" click OK sort fee rows
[ "$(cut -f 4 "$work/out" | paste -sd ' ')" = 'fee 9,00 EUR 12,50 EUR 100,00 EUR' ] || fail "amounts are not those of the page: $(cat "$work/out")"
# So it is with those of another form, which writes them as another language does than the one of the machine.
expect 0 '' resources/letter.pdf draw Tx cost 1 300,400 menu Properties click Format set type Number set c0p2 1,234.56 click Close \
    draw Tx at 1 300,300 menu Properties click Format set type Date set c1l1 yyyy-mm-dd click Close save "$work/cost.pdf"
add=()
for cost in 1250.125 900 -80; do
    expect 0 '' "$work/cost.pdf" type cost $cost save "$work/$cost.pdf"
    add+=(answer "$work/$cost.pdf" click addf)
done
LANG=de_DE.UTF-8 expect 0 '' "$work/fee_responses.pdf" menu 'Compile Returned Forms...' "${add[@]}" answer Yes click OK sort cost rows
[ "$(tail -n 3 "$work/out" | cut -f 5-6 | xargs)" = '-80.00 900.00 1,250.13' ] || fail "amounts of another form are in disorder: $(cat "$work/out")"
# Nor does the table round them: this year's form may have cents.
decimals() { echo "['Keystroke', 'Format'].forEach(on => getField('hours').setAction(on, 'AFNumber_' + on + '($1, 0, 0, 0, \"\", true)'))"; }
expect 0 '' resources/letter.pdf draw Tx hours 1 300,400 script "$(decimals 0)" save "$work/work.pdf"
expect 0 '' "$work/work.pdf" script "$(decimals 2)" type hours 7.5 save "$work/newer.pdf"
expect 0 '' "$work/work.pdf" menu 'Distribute Form...' click Continue set name Jo set mail jo@example.org set 'Only save the file' on click Distribute
expect 0 '	7.50$' "$work/work_responses.pdf" menu 'Compile Returned Forms...' answer "$work/newer.pdf" click addf click OK rows
# Who corrects an answer there can't enter what its own form would round.
expect 0 '' "$work/work.pdf" type hours 8 save "$work/eight.pdf"
expect 0 '' "$work/work_responses.pdf" menu 'Compile Returned Forms...' answer "$work/eight.pdf" click addf click OK
expect 1 '"hours" takes whole numbers' "$work/work_responses.pdf" cell 2 hours 7.75
# Headings of an export stay the same when somebody adds a row to his form.
cat >"$work/guests.xdp" <<'EOF'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.6/"><subform name="f" layout="tb">
<pageSet><pageArea><contentArea w="500pt" h="700pt"/><medium short="595pt" long="842pt"/></pageArea></pageSet>
<subform name="row" layout="tb"><occur min="1" max="-1"/><field name="guest" w="3in" h="9mm"><ui><textEdit/></ui></field></subform>
<field name="add" w="3in" h="9mm"><ui><button/></ui><bind match="none"/><event activity="click"><script>_row.addInstance(1)</script></event></field>
</subform></template></xfa>
EOF
"$forms/xfa/to_pdf.py" "$work/guests.xdp" "$work/guests.pdf" --needs-rendering
expect 0 '' "$work/guests.pdf" menu 'Distribute Form...' click Continue set name Jo set mail jo@example.org set 'Only save the file' on click Distribute
"$program" "$work/guests_distributed.pdf" type 'f[0].row[0].guest[0]' Ann press 'f[0].add[0]' type 'f[0].row[1].guest[0]' Bob save "$work/two.pdf" 2>"$work/err"
expect 0 '' "$work/guests_responses.pdf" menu 'Compile Returned Forms...' answer "$work/two.pdf" click addf click OK answer "$work/guests.csv" menu 'Export Responses...'
grep -q '"guest","f\[0\].row\[1\].guest\[0\]".*"Ann","Bob"' "$work/guests.csv" || fail "a heading has changed: $(<"$work/guests.csv")"
# What people write into a field without a format isn't read as by that form, where it may be a thousand times as much.
expect 0 '' resources/letter.pdf draw Tx cost 1 300,400 draw Tx at 1 300,300 type cost 1.250 type at 3.7.26 save "$work/free.pdf"
expect 0 '' "$work/fee_responses.pdf" menu 'Compile Returned Forms...' answer "$work/free.pdf" click addf click OK answer "$work/cost.csv" menu 'Export Responses...'
grep -q '"2026-07-03","1.250"' "$work/cost.csv" && grep -q "free.pdf.*: cost (1.250)" "$work/err" || fail "an export has another amount than the answer, or dates in two ways: $(cat "$work/cost.csv")"
# Programs that fill a form may leave all copies its identifier. Who adds his whole folder again has each answer once.
expect 0 '' resources/letter.pdf draw Tx name 1 300,400 draw Tx notes 1 300,350 save "$work/blank.pdf"
expect 0 '' resources/letter.pdf draw Tx other 1 300,400 save "$work/week.pdf"
expect 0 '' "$work/week.pdf" menu 'Distribute Form...' click Continue set name Jo set mail jo@example.org set 'Only save the file' on click Distribute
for who in Ann Bob; do
    echo "<?xml version='1.0' encoding='UTF-8'?><xfdf xmlns='http://ns.adobe.com/xfdf/'><fields><field name='name'><value>$who</value></field><field name='notes'><value>from $who</value></field></fields></xfdf>" >"$work/who.xfdf"
    TMPDIR=$work pdftk "$work/blank.pdf" fill_form "$work/who.xfdf" output "$work/week $who.pdf"
done
expect 0 '' "$work/week.pdf" type other Yes save "$work/vote.pdf" # as others may say, too
for time in 1 2; do
    "$program" "$work/week_responses.pdf" menu 'Compile Returned Forms...' answer "$work/vote.pdf" click addf answer "$work/week Ann.pdf" click addf answer "$work/week Bob.pdf" click addf \
        answer Yes click OK save "$work/week_responses.pdf" >"$work/out" 2>"$work/err"
done
expect 0 '^3	' "$work/week_responses.pdf" rows
! grep -q '^4	' "$work/out" || fail "an answer is there twice: $(cat "$work/out")"

# An answer to another form that has lost its scripts gets its totals from one that has them, also when it is corrected.
expect 0 '' resources/letter.pdf draw Tx km 1 300,400 draw Tx due 1 300,350 script 'const due = getField("due"); due.readonly = true;
    due.setAction("Calculate", "event.value = 3 * getField(\"km\").value")' save "$work/ride.pdf" type km 2 save "$work/whole.pdf"
qpdf --qdf --object-streams=disable "$work/ride.pdf" - | LC_ALL=C sed 's,/AA <<,/XX <<,' >"$work/bare.pdf"
expect 0 '' "$work/bare.pdf" type km 5 save "$work/lost.pdf"
expect 0 '	5	15$' "$work/week_responses.pdf" menu 'Compile Returned Forms...' answer "$work/whole.pdf" click addf \
    answer "$work/lost.pdf" click addf answer Yes click OK rows
expect 0 '	7	21$' "$work/week_responses.pdf" cell "$(grep '	15$' "$work/out" | cut -f 1)" km 7 rows

# Of several records in the data of an XFA form, the table has the first one alone, and says so.
sed '/<order>/,/<\/order>/H; /<\/order>/G' "$forms/xfa/order-formcalc.xdp" >"$work/orders.xdp"
"$forms/xfa/to_pdf.py" "$work/orders.xdp" "$work/orders.pdf"
"$program" "$work/week_responses.pdf" menu 'Compile Returned Forms...' answer "$work/orders.pdf" click addf answer Yes click OK >"$work/out" 2>"$work/err"
grep -q 'orders.pdf. has several records' "$work/err" || fail 'nobody hears of a second record'

finish
