#!/usr/bin/env bash
. pellumo/app/testing.sh
export LC_ALL=C.UTF-8 TMPDIR=$work/tmp
mkdir "$TMPDIR" "$work/in" "$work/in/other"
in=$work/in

# merge STATUS OUTPUT INPUT...: with a status of 1, the reasons are in "$work/err". `open` may name another open form.
merge()
{
    local status=$1 output=$2 words=() input
    shift 2
    for input; do words+=(answer "$input" click btn1); done
    "$program" "${open:-$sample}" menu PeluForm:Advanced_CreateSpreadsheet "${words[@]}" \
        answer "$output" click OK click btn2 >"$work/out" 2>"$work/err"
    [ $? -eq "$status" ] || fail "$output: the exit status is not $status"
}

# tells PATTERN...: the last run has said so.
tells()
{
    local pattern
    for pattern; do grep -q -- "$pattern" "$work/err" || fail "it does not say '$pattern'"; done
}

field() { echo "<</Type/Annot/Subtype/Widget/Rect[50 $1 300 $(($1 + 40))]/P 3 0 R/DA(/Helv 10 Tf 0 g)$2>>"; }
cat >"$work/raw.pdf" <<EOF
%PDF-1.7
1 0 obj <</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 6 0 R 7 0 R 8 0 R 9 0 R 10 0 R 12 0 R]
  /DR<</Font<</Helv<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>>>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 400 400]/Annots[13 0 R 5 0 R 6 0 R 7 0 R 8 0 R 9 0 R 10 0 R 12 0 R]>> endobj
4 0 obj <</T(person)/Kids[5 0 R]>> endobj
5 0 obj $(field 300 '/FT/Tx/T<FEFF0438043C044F>/Parent 4 0 R') endobj
6 0 obj $(field 250 '/FT/Tx/T(a, "b")/Ff 4096') endobj
7 0 obj $(field 200 '/FT/Ch/T(list)/Ff 2097152/Opt[(a)(b)(c)]/V[(a)(c)]') endobj
8 0 obj $(field 150 '/FT/Tx/T(rich)/Ff 33558528/V(one two\rthree)/RV(<body xmlns="http://www.w3.org/1999/xhtml"><p><b>one</b> <i>two</i></p><p>three</p></body>)') endobj
9 0 obj $(field 100 '/FT/Btn/T(box)/AS/Off/AP<</N<</Yes 11 0 R>>>>') endobj
10 0 obj $(field 50 '/FT/Tx/T(password)/Ff 8192/V(hidden)') endobj
11 0 obj <</Subtype/Form/BBox[0 0 9 9]/Length 0>> stream
endstream endobj
12 0 obj $(field 0 '/FT/Btn/T(push)/Ff 65536') endobj
13 0 obj $(field 350 '') endobj
trailer <</Root 1 0 R>>
EOF
qpdf --no-warn --warning-exit-0 "$work/raw.pdf" "$work/form.pdf"
# Some programs say by numbers alone what is chosen.
sed 's|/V\[(a)(c)\]|/I[0 2]|' "$work/raw.pdf" >"$work/chosen.pdf"
qpdf --no-warn --warning-exit-0 "$work/chosen.pdf" "$work/numbers.pdf"
holds "$work/numbers.pdf" 'list	list	a, c'

# So they do with amounts.
sed 's|/T(a, "b")|&/V 123456.78|' "$work/raw.pdf" >"$work/stored.pdf"
qpdf --no-warn --warning-exit-0 "$work/stored.pdf" "$work/amount.pdf"
holds "$work/amount.pdf" 'a, "b"	text	123456.78'
merge 0 "$work/amount.csv" "$work/amount.pdf"
grep -q '"123456.78"' "$work/amount.csv" || fail "an amount is missing: $(<"$work/amount.csv")"

# Others fill in each place of a field by itself.
sed "s|^6 0 obj .*|6 0 obj <</FT/Tx/T(town)/Kids[14 0 R 15 0 R]>> endobj\\n14 0 obj $(field 250 '/Parent 6 0 R/V(Graz)') endobj\\n15 0 obj $(
    field 200 '/Parent 6 0 R/V(Linz)') endobj|; s|5 0 R 6 0 R|5 0 R 14 0 R 15 0 R|" "$work/raw.pdf" >"$work/twice.pdf"
qpdf --no-warn --warning-exit-0 "$work/twice.pdf" "$work/places.pdf"
merge 1 "$work/places.csv" "$work/places.pdf"
tells "places.pdf' says different things .*: town (Linz)"

xfdf() { echo "<xfdf xmlns='http://ns.adobe.com/xfdf/'><fields>$1</fields></xfdf>"; }
echo '<?xml version="1.0" encoding="UTF-8"?>' >"$in/x.xfdf"
xfdf "<field name='person'><field name='имя'><value>Zoë &lt;\"花子\"&gt;</value></field></field>
    <field name='a, \"b\"'><value>=1&#13; two&#10;three</value></field>
    <field name='box'><value>Yes</value></field>" >>"$in/x.xfdf"
TMPDIR=$work pdftk "$work/form.pdf" fill_form "$in/x.xfdf" output "$in/x.pdf" need_appearances
TMPDIR=$work pdftk "$in/x.pdf" generate_fdf output "$in/x.fdf"
cp "$work/form.pdf" "$in/other/x.pdf"
xfdf "<field name='list'><value>b</value><value>c</value></field><field name='box'><value> </value></field>
    <field name='rich'><value-richtext> <body xmlns='http://www.w3.org/1999/xhtml'>
    <p><b>x</b><span style='xfa-spacerun:yes'>&#160;</span><i>y</i></p> <div><p>z</p></div></body></value-richtext></field>" >"$in/ж,\".xfdf"
xfdf "<field name='list'><value>b</value></field>" >"$work/less.xfdf"
merge 0 "$work/less.csv" "$work"/{less.xfdf,form.pdf}
[ "$(tr '\r' '\n' <"$work/less.csv" | grep -c '"Off"')" = 2 ] || fail "a box that data leave out isn't off: $(cat "$work/less.csv")"
merge 0 "$work/less.csv" "$in/x.pdf" "$work/less.xfdf"
[ "$(tr '\r' '\n' <"$work/less.csv" | grep -c '"Off"')" = 1 ] || fail "a box that data leave out is as somebody else has it: $(cat "$work/less.csv")"
qpdf --encrypt secret secret 256 -- "$in/x.pdf" "$in/locked.pdf"
qpdf --encrypt "" secret 256 --modify=none --extract=n -- "$in/x.pdf" "$in/forbidden.pdf"
for name in damaged.pdf damaged.fdf damaged.xfdf damaged.xml unknown.png unknown; do echo '<%' >"$in/$name"; done
before=$(find "$in" -type f | sort | xargs -d '\n' cat | cksum)

merge 1 "$work/all.csv" "$in"/*.* "$in/unknown" "$in/other/x.pdf" "$in/missing.pdf"
tells 'damaged.pdf: .*damaged' 'damaged.xfdf: .*damaged' 'locked.pdf: .*' 'forbidden.pdf: .*security' \
    'unknown.png: .*unknown kind' 'missing.pdf: .*not found'
! grep -q 'x.fdf: ' "$work/err" || fail 'a sound file is told of'
python3 - "$work" <<'EOF' >"$work/out" 2>"$work/err" || fail "the spreadsheet is wrong"
import csv, json, subprocess, sys
work = sys.argv[1]
head, *lines = csv.reader(open(work + "/all.csv", encoding="utf-8-sig", newline=""))
assert head == ["", "person.имя", 'a, "b"', "list", "rich", "box"], head
rows = {line[0].removeprefix(work + "/in/"): line[1:] for line in lines}
assert list(rows) == sorted(rows) and len(rows) == 14, list(rows)

def plain(value):
    return ",".join(map(plain, value)) if isinstance(value, list) else value.removeprefix("u:").removeprefix("/").replace("\r", "\n")
told = json.loads(subprocess.run(["qpdf", "--json", work + "/in/x.pdf"], capture_output=True).stdout)
values = {field["fullname"]: field["value"] for field in told["acroform"]["fields"]}
filled = [plain(values[name]) for name in head[1:]]
assert filled[0] == 'Zoë <"花子">', filled
for name, expected in {
    "x.pdf": filled,
    "x.fdf": filled[:2] + [""] + filled[3:],  # pdftk writes no list of selections
    "x.xfdf": filled[:2] + ["", "", "Yes"],
    "other/x.pdf": ["", "", "a,c", "one two\nthree", "Off"],
    'ж,".xfdf': ["", "", "b,c", "x y\nz", " "],
}.items():
    assert (row := rows.pop(name)) == expected, (name, row, expected)
assert all(row == [""] * 5 for row in rows.values()), rows
EOF

# The next run offers the same files.
"$program" "$sample" menu PeluForm:Advanced_CreateSpreadsheet set ' cb1' on answer "$work/again.csv" click OK click btn2 \
    >"$work/out" 2>"$work/err"
cmp -s "$work/all.csv" "$work/again.csv" || fail "the recent files give another spreadsheet"

merge 1 "$work/no.xml" "$in"/x.{pdf,fdf}
tells 'Choose another name'
merge 1 "$work/no/folder.csv" "$in/x.pdf"
tells 'cannot be saved'
merge 1 "$in/other/../x.fdf" "$in/x.pdf" "$in/x.fdf"
tells 'itself among those'
[ "$before" = "$(find "$in" -type f | sort | xargs -d '\n' cat | cksum)" ] || fail "an input has changed"

# A letter and pages that people have saved are no answers.
printf 'Hello,\nhere is my registration.\n' >"$work/mail.txt"
echo '<html><body><p>I will come. Bob</p></body></html>' | tee "$work/page.xml" >"$work/page.unknown"
# Nor are fields that hold themselves twice.
printf '%%FDF-1.2\n1 0 obj <</FDF<</Fields[2 0 R]>>>> endobj\n2 0 obj <</T(a)/Kids[2 0 R 2 0 R]>> endobj
trailer <</Root 1 0 R>>\n' >"$work/endless.fdf"
merge 1 "$work/none.csv" "$in/x.pdf" "$work"/{mail.txt,page.xml,page.unknown,endless.fdf,all.csv}
tells 'all.csv: .*ends with .txt' {mail.txt,page.xml,page.unknown}': .*unknown kind' 'endless.fdf: .*not in a proper order'
printf '<order>\n</order>' >"$work/nothing.xml" # an answer of somebody who has entered none
merge 0 "$work/none.csv" "$in/x.pdf" "$work/nothing.xml"

# XFA forms, and the XML and text of a plain form, stand beside plain forms with all their values.
python3 "$forms/xfa/to_pdf.py" "$forms/xfa/order-formcalc.xdp" "$work/order.pdf"
expect 0 '' "$in/x.pdf" export "$work/x.xml" export "$work/x.txt"
echo '<fields><list><value>c</value></list></fields>' >"$work/one.xml"
merge 0 "$work/one.csv" "$work/one.xml"
tr '\r' '\n' <"$work/one.csv" | grep -q '^.*,list$' || fail 'one item that is chosen in a list has a column of its own'
# So does the XML of many forms, with a row for each.
echo '<Data><!--a.pdf--><fields><n>1</n></fields><!--a.pdf--><club><n>2</n></club></Data>' >"$work/many.xml"
merge 0 "$work/many.csv" "$work/many.xml"
tr '\r' '\n' <"$work/many.csv" | sed "s|^$work/||" >"$work/out"
printf '%s\n' ',n,club[0].n[0]' 'many.xml/a.pdf,"1",' 'many.xml/a.pdf[1],,"2"' | diff - <(grep . "$work/out") >"$work/err" ||
    fail 'the XML of many forms has not a row for each'
merge 0 "$work/flat.xml" "$work/many.xml"
[ "$(grep -c '<Data>' "$work/flat.xml")" -eq 1 ] || fail 'the XML of many forms stands inside that of others'
# Fields of one name that say different things have a column each, and so have several records in one form a row.
{ echo '<?xml version="1.0"?>'; xfdf "<field name='n'><value>Ann</value></field><field name='n'><value>Bob</value></field>"; } >"$work/rows.xfdf"
echo '<fields><n/><n>Ann</n><m>1</m><m>1</m></fields>' >"$work/rows.xml"
sed '/<order>/,/<\/order>/H; /<\/order>/G' "$forms/xfa/order-formcalc.xdp" >"$work/orders.xdp"
python3 "$forms/xfa/to_pdf.py" "$work/orders.xdp" "$work/orders.pdf"
merge 0 "$work/rows.csv" "$work"/{rows.xfdf,rows.xml,orders.pdf}
[ "$(tr '\r' '\n' <"$work/rows.csv" | grep -c 'xfdf,.*"Ann",.*"Bob"\|xml,.*"Ann","1"\|pdf/#2,.*"70","75"')" = 3 ] ||
    fail "an answer hides another one: $(<"$work/rows.csv")"
printf 'box\tlist\t\nYes\t"a\nb"\nOff\tc\t\n\n' >"$work/two.txt"
echo $'To do:\nthe list\tand the box' >"$work/no.txt"
merge 1 "$work/mixed.csv" "$in/x.pdf" "$work/order.pdf" "$work"/{x.xml,one.xml,x.txt,two.txt,no.txt}
tells 'no.txt: .*unknown kind'
python3 - "$work" <<'EOF' >"$work/out" 2>"$work/err" || fail "forms of several kinds don't go together"
import csv, sys
work = sys.argv[1]
head, *lines = csv.reader(open(work + "/mixed.csv", encoding="utf-8-sig", newline=""))
assert "push" not in head and len(set(head)) == len(head), head
rows = {line[0].removeprefix(work + "/"): dict(zip(head[1:], line[1:])) for line in lines}
assert any(rows["order.pdf"].values()), rows
assert rows["x.xml"] == rows["x.txt"] == rows["in/x.pdf"], rows
assert [rows["two.txt/#" + row]["list"] for row in "12"] == ["a,b", "c"] and not any(rows["no.txt"].values()), rows
assert rows["one.xml"]["list"] == "c", rows
EOF

# Attributes are columns where a form binds them, in rows beyond its own, too. Fields that another program has filled
# in without the form's data are told of.
cat >"$work/club.xdp" <<'EOF'
<xdp:xdp xmlns:xdp="http://ns.adobe.com/xdp/"><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/">
<subform name="club" layout="tb" locale="en_US"><pageSet><pageArea><contentArea x="1in" y="1in" w="6in" h="9in"/>
<medium short="8.5in" long="11in"/><field name="desk" w="3in" h="9mm"/></pageArea></pageSet>
<field name="number" w="3in" h="9mm"><ui><textEdit/></ui><bind match="dataRef" ref="$.number"/></field>
<field name="born" w="3in" h="9mm"><ui><dateTimeEdit/></ui><format><picture>date{DD.MM.YYYY}</picture></format></field>
<exclGroup name="pay" layout="tb"><field name="cash" w="3in" h="9mm"><ui><checkButton/></ui><items><text>cash</text></items></field>
<field name="card" w="3in" h="9mm"><ui><checkButton/></ui><items><text>card</text></items></field></exclGroup>
<field name="ok" w="3in" h="9mm"><ui><checkButton/></ui><items><text>1</text><text>0</text></items></field>
<subform name="fee" layout="tb"><occur max="-1"/><field name="sum" w="3in" h="9mm"><ui><numericEdit/></ui></field>
<field name="currency" w="3in" h="9mm"><ui><textEdit/></ui><bind match="dataRef" ref="$.sum.currency"/></field></subform>
</subform></template><xfa:datasets xmlns:xfa="http://www.xfa.org/schema/xfa-data/1.0/"><xfa:data>
<club number="K17" other="x"><born>1990-02-03</born><pay>card</pay><ok>1</ok><fee><sum currency="EUR">5</sum></fee></club>
</xfa:data></xfa:datasets></xdp:xdp>
EOF
python3 "$forms/xfa/to_pdf.py" "$work/club.xdp" "$work/unsaved.pdf" --needs-rendering
expect 0 '' "$work/unsaved.pdf" save "$work/club.pdf"
qpdf --qdf --object-streams=disable "$work/club.pdf" - | sed 's/(K17)/(K99)/; /^  \/T (desk/,/V/s,/V .*,/V (left),' >"$work/edited.pdf"
echo '<club number="K18" zip="1"><fee><sum currency="USD">1</sum></fee><fee><sum currency="CHF">2</sum></fee></club>' >"$work/club.xml"
sed 's/1990-02-03/03.02.1990/; s/>5</>5.-</' "$work/club.xdp" >"$work/typed.xdp" # as other programs write the data
python3 "$forms/xfa/to_pdf.py" "$work/typed.xdp" "$work/typed.pdf"
merge 0 "$work/club.csv" "$work"/{unsaved,club,typed}.pdf "$work/club.xml"
tr '\r' '\n' <"$work/club.csv" | cut -d, -f 2-8,10 | cmp -s - <(printf '%s\n' \
    'club[0].number[0],club[0].born[0],club[0].pay[0],club[0].ok[0],club[0].fee[0].sum[0],club[0].fee[0].sum[0].currency[0],club[0].fee[1].sum[0],club[0].fee[1].sum[0].currency[0]' \
    '"K17","1990-02-03","card","1","5","EUR",,' '"K18",,,,"1","USD","2","CHF"' '"K17","1990-02-03","card","1","5","EUR",,'{,}) ||
    fail 'the attributes of a form are wrong'
merge 1 "$work/club.csv" "$work"/{edited,club}.pdf
tells 'edited.pdf: club\[0\].number\[0\] = "K99"$'
grep -q '"left"' "$work/club.csv" || fail 'a field that the data know nothing of is empty'

# The form calculates what its data lack. Rows that only some have stand in their place.
python3 "$forms/xfa/to_pdf.py" "$forms/xfa/bill.xdp" "$work/bill.pdf" --needs-rendering
expect 0 '' "$work/bill.pdf" export "$work/bill.xml" press 'bill[0].add[0]' type 'bill[0].row[2].item[0]' Plums save "$work/added.pdf"
sed -Ez 's,(<(sum|total)\s*>)[^<]*,\1,g; s,(<total\s*>),\19,' "$work/bill.xml" >"$work/less.xml"
{ echo '<xdp:xdp xmlns:xdp="http://ns.adobe.com/xdp/"><xfa:datasets xmlns:xfa="http://www.xfa.org/schema/xfa-data/1.0/"><xfa:data>'
    sed '/^<?/d' "$work/less.xml"
    echo '</xfa:data></xfa:datasets></xdp:xdp>'; } >"$work/less.xdp"
expect 0 '' "$work/bill.pdf" save "$work/kept.pdf"
TMPDIR=$work pdftk "$work/kept.pdf" generate_fdf output - | LC_ALL=C sed -Ez 's,(/T \((sum|total)\[0\]\)\s*/V )\([^)]*,\1(9,g' >"$work/less.fdf"
merge 0 "$work/bills.csv" "$work"/{added,bill}.pdf "$work"/less.{xml,xdp,fdf}
tells "'less.xdp' again.*total.0. (9)\. The same holds for less.xml"
[ "$(tr '\r' '\n' <"$work/bills.csv" | grep -c 'less....,"Jane","Apples","2.5","4","10","Pears","3","2","6",,,,,"16"')" -eq 2 ] ||
    fail "the data of an XFA form lack its totals: $(tr '\r' '\n' <"$work/bills.csv")"
merge 0 "$work/bills.xml" "$work"/{bill.pdf,less.xml}
[ "$(grep -c '<sum>6\(.00\)*</sum>.*<total>16\(.00\)*</total>' "$work/bills.xml")" -eq 2 ] || fail "XML stays without totals: $(cat "$work/bills.xml")"
# Databases write the data of several people beside each other.
{ head -n 1 "$work/less.xdp"
    sed '/^<?/d' "$work/less.xml"
    sed '/^<?/d; s/Jane/Ann/' "$work/less.xml"
    echo '</xfa:data></xfa:datasets></xdp:xdp>'; } >"$work/two.xdp"
sed 's,</*xdp:xdp[^>]*>,,' "$work/two.xdp" >"$work/two.xml"
merge 0 "$work/bills.csv" "$work"/{bill.pdf,two.xml,two.xdp}
[ "$(tr '\r' '\n' <"$work/bills.csv" | grep -c 'two.x../#[12],"\(Jane\|Ann\)".*,"16"')" -eq 4 ] || fail "people in one file share a row: $(tr '\r' '\n' <"$work/bills.csv")"
merge 0 "$work/bills.xml" "$work"/{bill.pdf,two.xml}
[ "$(grep -c '<total>16\(.00\)*</total>' "$work/bills.xml")" -eq 3 ] || fail "one of them stays without totals: $(cat "$work/bills.xml")"
# Data that have all totals may come from another version of the form, with other prices. They keep theirs.
tells_other_totals() { tells "other totals than '$1'.*$2\|other totals than .*$2.*$1" && tr '\r' '\n' <"$3" | grep -q "$1,.*$4" || fail "$1 has another total: $(cat "$3")"; }
merge 0 "$work/bills.csv" "$work"/{bill.pdf,less.fdf}
tells_other_totals less.fdf 'total.0. (9)' "$work/bills.csv" '"4","9","Pears","3","2","9".*"9"'
expect 0 '' resources/letter.pdf draw Tx count 1 300,400 draw Tx sum 1 300,350 script '
    getField("sum").setAction("Calculate", "event.value = 14 * getField(\"count\").value")' save "$work/dear.pdf"
echo '<fields><count>10</count><sum>125</sum></fields>' >"$work/cheap.xml"
{ echo '<?xml version="1.0"?>'; xfdf "<field name='count'><value>10</value></field><field name='sum'><value>125</value></field>"; } >"$work/cheap.xfdf"
open=$work/dear.pdf merge 0 "$work/cheap.csv" "$work"/cheap.{xml,xfdf}
for data in cheap.xml cheap.xfdf; do tells_other_totals $data 'sum (125)' "$work/cheap.csv" '"10","125"'; done
# A few kilobytes can ask for millions of cells.
python3 -c 'print("name\tother" + "\nx" * 5000)' >"$work/long.txt"
python3 -c 'print("name\t" + "\t".join(map(str, range(5000))) + "\nx")' >"$work/vast.txt"
open=$work/dear.pdf merge 1 "$work/vast.csv" "$work"/{long.txt,vast.txt,cheap.xml}
tells '.txt: The file is too large'
grep -q '"125"' "$work/vast.csv" || fail 'a text with millions of cells stops the others'
grep -q 'bill.pdf,"Jane","Apples","2.5","4","10",.*"16"' "$work/bills.csv" || fail "a form that nobody has saved lacks its totals"
# Other programs write data as the form shows them, where "1.000" is a thousand beside "1.234,50".
sed 's,locale="en_US",locale="de_DE",' "$forms/xfa/bill.xdp" >"$work/german.xdp"
python3 "$forms/xfa/to_pdf.py" "$work/german.xdp" "$work/german.pdf" --needs-rendering
echo '<bill><row><item>Nuts</item><price>1.234,50</price><count>2</count></row>
    <row><item>Figs</item><price>1.000</price><count>1</count></row></bill>' >"$work/shown.xml"
merge 0 "$work/shown.csv" "$work/german.pdf" "$work/shown.xml"
grep -q '"Nuts","1234.5","2","2469","Figs","1000","1","1000".*,"3469"' "$work/shown.csv" || fail "data as they are shown stay texts: $(cat "$work/shown.csv")"
# FDF has amounts as the pages show them, also in rows that the blank form lacks.
expect 0 '' "$work/german.pdf" press 'bill[0].add[0]' type 'bill[0].row[2].price[0]' 1490 type 'bill[0].row[2].count[0]' 2 save "$work/rows.pdf"
TMPDIR=$work pdftk "$work/rows.pdf" generate_fdf output "$work/rows.fdf"
merge 0 "$work/rows.csv" "$work"/{german.pdf,rows.fdf}
grep -q '"2980"' "$work/rows.csv" && ! grep -q rows.fdf "$work/err" || fail "amounts of added rows are texts: $(cat "$work/rows.csv")"
# So do the rows themselves come into the blank form.
expect 0 'row.2..sum.0.	text	2.980$' "$work/german.pdf" import "$work/rows.fdf" fields
# An attribute or a row in which nobody has written anything has no part in them; what else a form lacks may have one.
echo '<bill id="7"><row><price>2</price><count>3</count></row><row/></bill>' >"$work/more.xml"
echo '<bill><discount>1</discount><row><price>2</price><count>3</count></row></bill>' >"$work/other.xml"
echo '<bill><row><price>two</price><count>3</count></row></bill>' >"$work/words.xml"
merge 0 "$work/more.csv" "$work"/{bill.pdf,more.xml,other.xml,words.xml}
tells "totals of 'other.xml'.*total.0. (empty)" "'words.xml' has.*no numbers.*price.0. (two)"
tr '\r' '\n' <"$work/more.csv" | grep -q 'more.xml,.*"2","3","6",.*,"6",' || fail "data with an empty row lack their totals: $(cat "$work/more.csv")"
# FDF and XFDF are calculated by the form that they name.
{ echo '<?xml version="1.0"?>'; xfdf "<field name='bill[0]'><field name='row[0]'><field name='price[0]'><value>1.000</value></field>
    <field name='count[0]'><value>2</value></field></field></field>" | sed "s,</xfdf>,<f href='german.pdf'/>&,"; } >"$work/german.xfdf"
for name in german.pdf 'file:///x/germ%61n.pdf' 'C:\\\\Ann\\\\german.pdf'; do
    sed "s,href='german.pdf',href='$name'," "$work/german.xfdf" >"$work/named.xfdf"
    merge 0 "$work/german.csv" "$work"/{bill.pdf,german.pdf,named.xfdf}
    grep -q 'named.xfdf,.*"1000","2","2000"' "$work/german.csv" || fail "another form than '$name' calculates: $(cat "$work/german.csv")"
done
# Without a name, nobody knows in which language an amount was written.
sed "s,<f href='german.pdf'/>,,; s,1\.000,1.250," "$work/german.xfdf" >"$work/untold.xfdf"
merge 0 "$work/untold.csv" "$work"/{bill.pdf,untold.xfdf}
tells "untold.xfdf' .*another language.*price.0. (1.250)"
# So it does where another viewer has changed the data, and no script has run.
qpdf --qdf --object-streams=disable "$work/kept.pdf" - | LC_ALL=C sed 's,>2.5</price,>5</price,' >"$work/changed.pdf"
merge 0 "$work/changed.csv" "$work/changed.pdf"
grep -q '"5","4","20","Pears","3","2","6","26"' "$work/changed.csv" || fail "changed data keep old totals: $(cat "$work/changed.csv")"
# So it does for a copy that has lost its XFA part, and got its identifier with that.
expect 0 '' "$work/bill.pdf" save "$work/whole.pdf"
TMPDIR=$work pdftk "$work/whole.pdf" output "$work/fields.pdf" drop_xfa
for totals in empty seen; do
    [ $totals = empty ] && change='s,/V (1[06][.0]*),/V (),' || change=
    qpdf --qdf --object-streams=disable "$work/fields.pdf" - |
        LC_ALL=C sed "s,/V (4),/V (5),; s,/ID \\[.*\\],,; $change" >"$work/no id.pdf"
    qpdf --no-warn --warning-exit-0 "$work/no id.pdf" "$work/lost.pdf"
    open=$work/whole.pdf merge 0 "$work/$totals.csv" "$work/lost.pdf"
done
grep -q '"18.50*"' "$work/empty.csv" || fail "a copy without its XFA part lacks its totals: $(cat "$work/empty.csv")"
# What its sender has seen may be the total of another version.
grep -q '"16[.0]*"' "$work/seen.csv" || fail "a copy without its XFA part gets another total: $(cat "$work/seen.csv")"
tells "other totals than 'lost.pdf' has.*total.0. (16"
# The form that calculates may be somebody's answer: neither his row nor his price counts for others.
sed 's,<row><item>Pears.*</row>,,' "$forms/xfa/bill.xdp" >"$work/one.xdp"
for way in written needs-rendering; do
    python3 "$forms/xfa/to_pdf.py" "$work/one.xdp" "$work/one.pdf" --$way
    expect 0 '' "$work/one.pdf" save "$work/whole.pdf"
    TMPDIR=$work pdftk "$work/whole.pdf" output "$work/fields.pdf" drop_xfa
    qpdf --qdf --object-streams=disable "$work/fields.pdf" - | LC_ALL=C sed 's,/V (4),/V (5),; s,/V (10[.0]*),/V (),' >"$work/lost.pdf"
    qpdf --qdf --object-streams=disable "$work/whole.pdf" - |
        LC_ALL=C sed 's,^><total$,><row><price>3</price><count>2</count></row&,' >"$work/answer.pdf"
    for form in answer one; do # the second as it was published, without pages
        merge 0 "$work/lost.csv" "$work"/{$form,lost}.pdf
        tr '\r' '\n' <"$work/lost.csv" | grep -q 'lost.pdf,.*"2.50*","5","12.50*",,*"12.50*"' ||
            fail "the form $form.pdf calculates otherwise: $(cat "$work/lost.csv")"
        tells "'lost.pdf' lacks its totals.*total.0. ("
    done
done
# A row that no form among the files has is of the same kind as the first one.
sed 's,>3</price,>3.25</price,' "$work/bill.xml" >"$work/rows.xml"
{ LC_ALL=de_DE.UTF-8 merge 0 "$work/rows.csv" "$work/whole.pdf" "$work/rows.xml"; } 2>/dev/null
grep -q '"2,5";.*"3,25"' "$work/rows.csv" || fail "an added row has other numbers: $(cat "$work/rows.csv")"
# Nor does the form need the rows of FDF to calculate its totals.
LC_ALL=C sed 's,/V (9),,' "$work/less.fdf" >"$work/rows.fdf"
merge 0 "$work/rows.csv" "$work"/{whole.pdf,rows.fdf}
grep -q 'rows.fdf.*"10","16".*"Pears","2","6"' "$work/rows.csv" || fail "an added row has no total: $(cat "$work/rows.csv")"
# An amount that somebody has written by hand counts in the total.
sed 's/ access="readOnly"//; s/price \* count/if (HasValue(price)) then price * count else 0 endif/; s,<price>3</price><count>2</count>,,
    s,<decimal/>,<decimal fracDigits="-1"/>,' \
    "$forms/xfa/bill.xdp" >"$work/lump.xdp"
python3 "$forms/xfa/to_pdf.py" "$work/lump.xdp" "$work/lump.pdf" --needs-rendering
expect 0 '' "$work/lump.pdf" type 'bill[0].row[0].price[0]' 5.00 save "$work/whole.pdf"
qpdf --qdf --object-streams=disable "$work/whole.pdf" - | LC_ALL=C sed 's,/V (0),/V (50),' >"$work/lump.pdf"
merge 0 "$work/lump.csv" "$work/lump.pdf"
grep -q '"5","4","20","Pears","","","50","70"' "$work/lump.csv" || fail "an amount that was written by hand doesn't count: $(cat "$work/lump.csv")"

# Where the data say nothing, it counts.
sed '/^<club /d' "$work/club.xdp" >"$work/gap.xdp"
python3 "$forms/xfa/to_pdf.py" "$work/gap.xdp" "$work/gap.pdf" --needs-rendering
expect 0 '' "$work/gap.pdf" save "$work/saved.pdf"
echo '<?xml version="1.0"?>' >"$work/gap.xfdf"
xfdf "<field name='club[0]'><field name='number[0]'><value>K7</value></field><field name='born[0]'><value>03.02.1990</value></field></field>" >>"$work/gap.xfdf"
TMPDIR=$work pdftk "$work/saved.pdf" fill_form "$work/gap.xfdf" output "$work/gap.pdf" need_appearances
merge 0 "$work/gap.csv" "$work/gap.pdf"
grep -q '"K7","1990-02-03"' "$work/gap.csv" || fail "a form that another program has filled in is empty"
# What the template begins with counts there, too, though no data have it yet.
sed -i '/name="ok"/s,</ui>,&<value><text>1</text></value>,' "$work/gap.xdp"
python3 "$forms/xfa/to_pdf.py" "$work/gap.xdp" "$work/unsaved.pdf"
TMPDIR=$work pdftk "$work/unsaved.pdf" fill_form "$work/gap.xfdf" output "$work/gap.pdf"
merge 0 "$work/gap.csv" "$work/gap.pdf"
grep -q '"K7","1990-02-03","","1"' "$work/gap.csv" || fail "what the form proposes is missing: $(cat "$work/gap.csv")"
sed "s,<field name='number,<field name='ok[0]'><value>Off</value></field>&," "$work/gap.xfdf" >"$work/off.xfdf"
TMPDIR=$work pdftk "$work/unsaved.pdf" fill_form "$work/off.xfdf" output "$work/gap.pdf"
merge 0 "$work/gap.csv" "$work/gap.pdf"
grep -q '"K7","1990-02-03","","0"' "$work/gap.csv" || fail "a box has the tick that its form begins with, and somebody has taken out: $(cat "$work/gap.csv")"
sed -i 's/03.02.1990/May 1990/' "$work/gap.xfdf" # which that program takes, too
TMPDIR=$work pdftk "$work/saved.pdf" fill_form "$work/gap.xfdf" output "$work/gap.pdf" need_appearances
merge 0 "$work/gap.csv" "$work/gap.pdf"
grep -q '"K7","May 1990"' "$work/gap.csv" || fail "what is no date isn't there in its writer's words"
expect 0 'born\[0\]	text	May 1990$' "$work/gap.pdf" fields

# A price that the form's own data have for a hidden field counts for all answers, and lists keep all that was chosen.
cat >"$work/ticket.xdp" <<'EOF'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.3/"><subform name="f" layout="tb" locale="en_US"><pageSet><pageArea>
<contentArea w="500pt" h="700pt"/><medium short="595pt" long="842pt"/></pageArea></pageSet>
<field name="count" w="80pt" h="20pt"><ui><numericEdit/></ui><value><integer/></value></field>
<field name="price" presence="hidden"><ui><numericEdit/></ui><value><decimal/></value></field>
<field name="rate" access="readOnly" w="80pt" h="20pt"><ui><numericEdit/></ui><value><decimal/></value></field>
<field name="days" w="80pt" h="40pt"><ui><choiceList open="multiSelect"/></ui><items><text>Mon</text><text>Wed, late</text></items></field>
<field name="total" access="readOnly" w="80pt" h="20pt"><ui><numericEdit/></ui><value><decimal/></value>
<calculate><script>count * price * rate</script></calculate></field></subform></template>
<xfa:datasets xmlns:xfa="http://www.xfa.org/schema/xfa-data/1.0/"><xfa:data><f><price>7</price><rate>2</rate></f></xfa:data></xfa:datasets></xfa>
EOF
{
    echo '<?xml version="1.0"?>'
    xfdf "<field name='f[0]'><field name='count[0]'><value>3</value></field>
        <field name='days[0]'><value>Mon</value><value>Wed, late</value></field></field>"
} >"$work/ticket.xfdf"
echo '<f><count>3</count><days><value>Mon</value><value>Wed, late</value></days></f>' >"$work/ticket.xml"
for way in '' --needs-rendering --dynamic; do
    python3 "$forms/xfa/to_pdf.py" "$work/ticket.xdp" "$work/ticket.pdf" $way
    merge 0 "$work/ticket.csv" "$work"/ticket.{pdf,xfdf,xml}
    [ "$(tr '\r' '\n' <"$work/ticket.csv" | grep -c 'ticket.x.*,"3","7","2","Mon,Wed, late","42"')" = 2 ] ||
        fail "a hidden price or a choice is lost: $(cat "$work/ticket.csv")"
done
# Where one total was calculated, so was another that is 0, as in the empty form: both are those of another version.
sed 's|</subform></template>|<field name="more" access="readOnly" w="80pt" h="20pt"><ui><numericEdit/></ui><value><decimal/></value>\
    <calculate><script>total - 14 * count</script></calculate></field>&|; s/<price>7/<price>8/' "$work/ticket.xdp" >"$work/more.xdp"
python3 "$forms/xfa/to_pdf.py" "$work/more.xdp" "$work/more.pdf"
echo '<f><count>3</count><total>42</total><more>0</more></f>' >"$work/more.xml"
merge 0 "$work/more.csv" "$work"/more.{pdf,xml}
tells_other_totals more.xml 'total.0. (42)' "$work/more.csv" '"42","0"'
# Data without the field that is empty and new this year have all of last year's. The price tells whose they are.
box='w="80pt" h="20pt"><ui>'
sed "s|<field name=.count|<field name='who' $box<choiceList/></ui><items><text>Ann</text><text>Bob</text></items><items save='1'><text>1</text><text>2</text></items></field><field name='go' $box<button/></ui></field>&|" \
    "$work/ticket.xdp" >"$work/last.xdp"
sed "s|<field name=.count|<field name='note' $box<textEdit/></ui></field>&|; s/>Bob</>Cid</; s/<price>7/<price>8/" "$work/last.xdp" >"$work/this.xdp"
for year in last this; do python3 "$forms/xfa/to_pdf.py" "$work/$year.xdp" "$work/$year.pdf"; done
for price in 7 8; do
    { echo '<?xml version="1.0"?>'; xfdf "<field name='f[0]'><field name='who[0]'><value>2</value></field><field name='count[0]'><value>3</value></field>
        <field name='price[0]'><value>$price</value></field><field name='rate[0]'><value>2</value></field><field name='days[0]'><value>Mon</value></field>
        <field name='total[0]'><value>$((price * 6))</value></field></field>"; } >"$work/price$price.xfdf"
done
merge 0 "$work/years.csv" "$work"/{last.pdf,this.pdf,price7.xfdf,price8.xfdf}
tr '\r' ' ' <"$work/years.csv" | grep -q 'price7.xfdf,.*"Bob".*price8.xfdf,.*"Cid".*this.pdf' ||
    fail "another year's form reads the data: $(tr '\r' ' ' <"$work/years.csv")"
# An XDP names the file of its form alone, which has another name by now.
for answer in last:Bob this:Cid; do
    cp "$work/${answer%:*}.pdf" "$work/sent.pdf"
    expect 0 '' "$work/sent.pdf" choose 'f[0].who[0]' ${answer#*:} export "$work/sent-${answer%:*}.xdp"
done
rm "$work/sent.pdf"
echo '<f><who>2</who><count/><price/><rate/><days/><total/></f>' >"$work/site.xml" # of a web site, which writes no buttons
merge 0 "$work/years.csv" "$work"/{last,this}.pdf "$work"/{sent-{last,this}.xdp,site.xml}
tr '\r' ' ' <"$work/years.csv" | grep -q 'sent-last.xdp,.*"Bob".*sent-this.xdp,.*"Cid".*site.xml,.*"Bob"' ||
    fail "data keep their codes beside the forms of both years: $(tr '\r' ' ' <"$work/years.csv")"
# Where the prices are the same, a field that XML with a total lacks tells that its codes may be last year's.
for note in '' '<note/>'; do
    echo "<f><who>2</who>$note<count>3</count><price>8</price><rate>2</rate><days/><total>48</total></f>" >"$work/codes.xml"
    merge 0 "$work/years.csv" "$work"/{this.pdf,codes.xml}
    [ "$(grep -c 'items or fields.*codes may stand for other items: f.who. .*: codes.xml' "$work/err")" = $((!${#note})) ] ||
        fail "XML of another version with '$note': $(cat "$work/err")"
done
# So it does in a plain form, also after an answer that has another one.
expect 0 '' resources/letter.pdf draw Tx count 1 300,400 draw Tx price 1 300,350 draw Tx total 1 300,300 type price 7 script '
    getField("price").display = display.hidden;
    getField("total").setAction("Calculate", "event.value = getField(\"count\").value * getField(\"price\").value")' save "$work/sold.pdf"
for row in "3<field name='price'><value>5</value></field>" 4; do
    { echo '<?xml version="1.0"?>'; xfdf "<field name='count'><value>${row:0:1}</value></field>${row:1}"; } >"$work/sold${row:0:1}.xfdf"
done
merge 0 "$work/sold.csv" "$work"/sold{.pdf,3.xfdf,4.xfdf}
tr '\r' ' ' <"$work/sold.csv" | grep -q '"3","5","15" .*"4","7","28"' || fail "a plain form's hidden price is lost: $(cat "$work/sold.csv")"
# What a script has set for an answer is nobody else's.
expect 0 '' "$work/sold.pdf" draw CheckBox abroad 1 300,250 script '
    getField("price").readonly = true; getField("price").value = ""
    getField("abroad").setAction("MouseUp", "getField(\"price\").value = event.target.isBoxChecked(0) ? 19 : \"\"")' \
    type count 2 press abroad save "$work/abroad.pdf" fields
merge 0 "$work/sold.csv" "$work"/{abroad.pdf,sold4.xfdf}
tr '\r' ' ' <"$work/sold.csv" | grep -q '"2","19","38".*"4",' && ! grep -q '"76"' "$work/sold.csv" || fail "an answer has the price of another one: $(cat "$work/sold.csv")"

# Buttons in the place of a list are no codes of a form that isn't there.
expect 0 '' resources/letter.pdf draw RadioButton pay:cash 1 300,400 draw RadioButton pay:card 1 300,370 press pay:card save "$work/buttons.pdf"
expect 0 '' resources/letter.pdf draw ComboBox pay 1 300,400 script "getField('pay').setItems([['Cash', 1], ['Card', 2]])" save "$work/list.pdf"
merge 0 "$work/pay.csv" "$work"/{buttons,list}.pdf
tells 'texts of the items instead: pay'
! grep -q 'another form' "$work/err" || fail "forms with buttons are unknown: $(cat "$work/err")"

# A copy without its XFA part may have more rows than the blank form that is open, and another answer has them, too.
cat >"$work/rows.xdp" <<'EOF'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.3/"><subform name="f" layout="tb" locale="en_US"><pageSet><pageArea>
<contentArea w="500pt" h="700pt"/><medium short="595pt" long="842pt"/></pageArea></pageSet><subform name="row" layout="tb"><occur max="-1"/>
<field name="n" w="80pt" h="20pt"><ui><numericEdit/></ui><value><integer/></value></field></subform>
<field name="add" w="80pt" h="20pt"><ui><button/></ui><event activity="click"><script>_row.addInstance(1)</script></event></field>
<field name="total" access="readOnly" w="80pt" h="20pt"><ui><numericEdit/></ui><value><integer/></value><calculate><script>Sum(row[*].n)</script></calculate></field>
</subform></template></xfa>
EOF
python3 "$forms/xfa/to_pdf.py" "$work/rows.xdp" "$work/rows.pdf" --needs-rendering
qpdf --replace-input "$work/rows.pdf" # which gives all copies one identifier
expect 0 '' "$work/rows.pdf" save "$work/none.pdf" press 'f[0].add[0]' save "$work/two.pdf"
{ echo '<?xml version="1.0"?>'; xfdf "<field name='f[0]'><field name='row[0]'><field name='n[0]'><value>4</value></field></field>
    <field name='row[1]'><field name='n[0]'><value>5</value></field></field></field>"; } >"$work/nine.xfdf"
TMPDIR=$work pdftk "$work/two.pdf" fill_form "$work/nine.xfdf" output "$work/nine.pdf" drop_xfa
open=$work/none.pdf merge 0 "$work/rows.csv" "$work"/{nine,two}.pdf
grep -q '"4","5","9"' "$work/rows.csv" || fail "added rows don't count beside the blank form: $(cat "$work/rows.csv")"

# FDF names the fields, and all others the data to which these are bound: each value has one column.
cat >"$work/bound.xdp" <<'EOF'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.3/"><subform name="f" layout="tb" locale="en_US"><pageSet><pageArea>
<contentArea w="190mm" h="270mm"/><medium stock="a4" short="210mm" long="297mm"/></pageArea></pageSet><subform layout="tb">
<field name="who" w="90mm" h="8mm"><ui><textEdit/></ui><bind match="dataRef" ref="$record.person.name"/></field>
<subform name="row" layout="tb"><occur max="-1"/><bind match="dataRef" ref="$record.item[*]"/>
<field name="n" w="90mm" h="8mm"><ui><numericEdit/></ui><value><integer/></value></field></subform></subform></subform></template></xfa>
EOF
python3 "$forms/xfa/to_pdf.py" "$work/bound.xdp" "$work/bound.pdf"
expect 0 '' "$work/bound.pdf" type 'f[0].#subform[0].who[0]' Ann type 'f[0].#subform[0].row[0].n[0]' 1 save "$work/ann.pdf"
TMPDIR=$work pdftk "$work/ann.pdf" output "$work/bob.pdf" drop_xfa
{ echo '<?xml version="1.0"?>'; xfdf "<field name='f[0]'><field name='#subform[0]'><field name='who[0]'><value>Cid</value></field>
    <field name='row[1]'><field name='n[0]'><value>2</value></field></field></field></field>"; } >"$work/cid.xfdf"
merge 0 "$work/bound.csv" "$work"/{ann.pdf,bob.pdf,cid.xfdf}
tr '\r' '\n' <"$work/bound.csv" | cut -d, -f 2- | diff - <(printf '%s\n' 'f[0].person[0].name[0],f[0].item[0].n[0],f[0].item[1].n[0]' \
    '"Ann","1",' '"Ann","1",' '"Cid",,"2"') >"$work/err" || fail 'fields and their data stand in columns of their own'
# Where nobody has read the dates and numbers, people hear it.
expect 0 '' "$work/ann.pdf" type 'f[0].#subform[0].who[0]' 1.8.2026 save "$work/whole.pdf"
TMPDIR=$work pdftk "$work/whole.pdf" output "$work/lost.pdf" drop_xfa
sed 's/Cid/23.1.1986/' "$work/cid.xfdf" >"$work/dated.xfdf"
for input in lost.pdf:lost.csv lost.pdf:lost.xml dated.xfdf:dated.csv; do
    merge 0 "$work/${input#*:}" "$work/${input%:*}"
    tells "form of ${input%:*}.*numbers\(,\| and\) dates"
done
merge 0 "$work/lost.csv" "$work/lost.pdf" "$work/ann.pdf"
! grep -q 'form of' "$work/err" && grep -q '"2026-08-01"\|"1.8.2026"' "$work/lost.csv" || fail 'the form is missed that is there'

# XML of any shape; none of it gets at another file.
echo -n 'my secret' >"$work/secret"
printf '<?xml version="1.0" encoding="ISO-8859-1"?><f><n>Gr\xfcn</n><g a="1"><n>1.5</n></g></f>' >"$work/a--b.xml"
echo "<!DOCTYPE f [<!ENTITY s SYSTEM 'file://$work/secret'>]><f><n>&s;</n></f>" >"$work/entity.xml"
echo "<!DOCTYPE f [<!ENTITY e 'inner'>]><f a='&e;'><n>&e;</n></f>" >"$work/inner.xml"
echo "<f xmlns:x='http://www.xfa.org/schema/xfa-data/1.0/'><n x:href='$work/secret' x:contentType='text/plain'/></f>" >"$work/href.xml"
echo "<t:stylesheet version='1.0' xmlns:t='http://www.w3.org/1999/XSL/Transform'><t:template match='/'><f><n>my secret</n></f></t:template></t:stylesheet>" >"$work/t.xsl"
echo "<?xml-stylesheet type='text/xsl' href='$work/t.xsl'?><f><n>own</n></f>" >"$work/styled.xml"
{ echo "<!DOCTYPE xfdf [<!ENTITY s SYSTEM 'file://$work/secret'>]>"; xfdf "<field name='n'><value>&s;</value></field>"; } >"$work/entity.xfdf"
python3 -c "print('<a>' * 50000 + '</a>' * 50000)" >"$work/deep.xml"
inputs=("$work"/{a--b,entity,inner,href,styled,deep}.xml)
merge 1 "$work/all.xml" "${inputs[@]}" "$in"/{damaged.xml,locked.pdf,forbidden.pdf,x.pdf}
tells 'damaged.xml: ' 'locked.pdf: ' 'forbidden.pdf: '
xmllint --huge --noout "$work/all.xml" || fail "the XML export is malformed"
for text in 'a- -b.xml-->' '<n>Grün</n>' '<n>own</n>' '<n>inner</n>' 'cancelled or failed.-->' 'does not allow'; do
    grep -qF -- "$text" "$work/all.xml" || fail "the XML export lacks $text"
done
merge 1 "$work/xml.csv" "${inputs[@]}" "$work/entity.xfdf"
! grep -aq 'my secret' "$work/all.xml" "$work/xml.csv" || fail "an input got at another file"

{ LC_ALL=de_DE.UTF-8 merge 0 "$work/one.csv" "$work/a--b.xml"; } 2>/dev/null # it need not be installed
printf '\xef\xbb\xbf;f[0].n[0];f[0].g[0].n[0]\r%s;"Grün";"1.5"\r' "$work/a--b.xml" | cmp - "$work/one.csv" || fail "one.csv"
tells 'The form of a--b.xml is not here.*numbers, dates and codes'
expect 0 '' resources/letter.pdf draw Tx amount 1 300,400 draw Tx code 1 300,350 draw Tx half 1 300,300 script '
    getField("half").setAction("Calculate", "event.value = getField(\"amount\").value / 2");
    getField("amount").setAction("Keystroke", "AFNumber_Keystroke(2, 2, 0, 0, \"\", true)");
    getField("amount").value = 234.555; getField("code").value = "1.5"' save "$work/amount.pdf"
{ LC_ALL=de_DE.UTF-8 merge 0 "$work/one.csv" "$work/amount.pdf"; } 2>/dev/null
grep -q '"234,555";"1.5";"117,2775"' "$work/one.csv" || fail "a German file has other numbers"
# Another form with the same fields doesn't tell that they have numbers.
expect 0 '' "$work/amount.pdf" export "$work/amount.xfdf"
mv "$work/amount.pdf" "$work/formats.pdf" # the data name it
sed -i 's/original="[^"]*"/original="0123456789ABCDEF0123456789ABCDEF"/' "$work/amount.xfdf"
expect 0 '' resources/letter.pdf draw Tx amount 1 300,400 draw Tx code 1 300,350 draw Tx half 1 300,300 save "$work/plain.pdf"
{ LC_ALL=de_DE.UTF-8 merge 0 "$work/one.csv" "$work/amount.xfdf" "$work/plain.pdf"; } 2>/dev/null
tells 'The form of amount.xfdf is not here'
# Texts name no form. One with other fields may lack its own if its amounts are written otherwise than those of its column.
expect 0 '' "$work/plain.pdf" type amount 30,50 save "$work/typed.pdf"
printf 'amount\tcode\n234.5\t1\n' >"$work/other.txt"
printf 'amount\tcode\n234,5\t1.5\n' >"$work/own.txt"
{ LC_ALL=de_DE.UTF-8 merge 0 "$work/one.csv" "$work"/{other,own}.txt "$work/typed.pdf"; } 2>/dev/null
tells 'The form of other.txt is not here.*has them\.$'
# XML has the amounts of a form without formats as the table has them: from XML, from PDFs, and from response files.
expect 0 '' "$work/plain.pdf" type amount 1.250 save "$work/points.pdf" export "$work/points.xml"
expect 0 '' "$work/plain.pdf" menu 'Distribute Form...' click Continue set name Jo set mail jo@example.org set 'Only save the file' on click Distribute
expect 0 '' "$work/plain_responses.pdf" menu 'Compile Returned Forms...' answer "$work/points.pdf" click addf answer "$work/formats.pdf" click addf \
    click OK save "$work/plain_responses.pdf" answer "$work/responses.xml" menu 'Export Responses...'
merge 0 "$work/files.xml" "$work"/{points.xml,points.pdf,formats.pdf}
merge 0 "$work/table.xml" "$work/plain_responses.pdf"
[ "$(cat "$work"/{files,table,responses}.xml | grep -c '<amount>1250</amount>')" -eq 4 ] || fail "XML has other amounts: $(cat "$work"/{files,table,responses}.xml)"

# What is on the screen counts before it is saved, in a form and in a response file.
expect 0 '' "$work/points.pdf" type amount 4711 menu PeluForm:Advanced_CreateSpreadsheet answer "$work/points.pdf" click btn1 answer "$work/shown.csv" click OK click btn2
expect 0 '' "$work/plain_responses.pdf" cell 1 amount 4712 menu PeluForm:Advanced_CreateSpreadsheet answer "$work/plain_responses.pdf" click btn1 \
    answer "$work/corrected.xml" click OK click btn2
grep -q 'points.pdf,.*"4711"' "$work/shown.csv" && grep -q '<amount>4712<' "$work/corrected.xml" || fail 'a spreadsheet lacks what is not saved yet'

# A wholly different form, whose numbers are called so, too, tells nothing of an answer's texts.
expect 0 '' resources/letter.pdf script 'for (const name of ["owner", "no", "town"]) addField(name, "text", 0, [20, 100, 200, 80])' type no 1.10 save "$work/file.pdf"
expect 0 '' resources/letter.pdf script 'for (const name of ["buyer", "no", "sum"]) addField(name, "text", 0, [20, 100, 200, 80])
    getField("no").setAction("Format", "AFNumber_Format(2, 0, 0, 0, \"\", false)")' save "$work/sale.pdf"
merge 0 "$work/files.csv" "$work"/{file,sale}.pdf
grep -q '"1.10"' "$work/files.csv" || fail "another form reads a text: $(tr '\r' '\n' <"$work/files.csv")"

# A photo would fill its cell with thousands of letters.
echo '<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.3/"><subform name="f" layout="tb"><pageSet><pageArea>
    <contentArea w="500pt" h="700pt"/><medium short="595pt" long="842pt"/></pageArea></pageSet><field name="photo" w="80pt" h="80pt"><ui><imageEdit/></ui>
    <value><image/></value></field></subform></template><xfa:datasets xmlns:xfa="http://www.xfa.org/schema/xfa-data/1.0/"><xfa:data>
    <f><photo>iVBORw0KGgo=</photo></f></xfa:data></xfa:datasets></xfa>' >"$work/photo.xdp"
python3 "$forms/xfa/to_pdf.py" "$work/photo.xdp" "$work/photo.pdf"
merge 0 "$work/photo.csv" "$work/photo.pdf"
grep -q 'photo.pdf,""' "$work/photo.csv" || fail "a photo is text: $(cat "$work/photo.csv")"

# What people have typed into a text, where another version has a number, is read in their data as in their PDFs.
for version in 'last <numericEdit/> <value><decimal/></value>' 'this <textEdit/> <value><text/></value></field><field name="late"><ui><textEdit/></ui>'; do
    read -r name editor value <<<"$version"
    sed 's|name="f" layout|locale="de_DE" &|; s|<field name="photo".*|<field name="people"><ui>'"$editor</ui>|; s|<value><image/></value>|$value|; s|<photo>.*</photo>||" \
        "$work/photo.xdp" >"$work/$name.xdp"
    python3 "$forms/xfa/to_pdf.py" "$work/$name.xdp" "$work/$name-people.pdf"
done
expect 0 '' "$work/this-people.pdf" type 'f[0].people[0]' 2.500 save "$work/people.pdf" export "$work/people.xml"
merge 0 "$work/people.csv" "$work"/{last-people,this-people,people}.pdf "$work/people.xml"
[ "$(tr '\r' '\n' <"$work/people.csv" | grep -c '/people.*"2500"')" = 2 ] || fail "an answer has two numbers: $(tr '\r' '\n' <"$work/people.csv")"

# Half a file and a print of a form look like answers that say less.
{ cat "$work/form.pdf"; echo '4 0 obj <</T(pers'; } >"$work/half.pdf"
cp $sample "$work/holed.pdf"
dd if=/dev/zero of="$work/holed.pdf" bs=1 seek=9000 count=600 conv=notrunc 2>/dev/null
merge 1 "$work/less.csv" "$work/half.pdf" "$work/holed.pdf" resources/letter.pdf
tells 'half.pdf. was cut off' 'piece of the file .*holed.pdf' 'letter.pdf. has no fields'

# Data are read as by their form, which is among the files or on the screen; and dates have one form.
expect 0 '' resources/letter.pdf draw Tx amount 1 300,400 draw Tx day 1 300,350 draw Tx code 1 300,300 draw Tx sum 1 300,250 script '
    for (const event of ["Keystroke", "Format"]) {
        for (const name of ["amount", "sum"])
            getField(name).setAction(event, "AFNumber_" + event + "(2, 2, 0, 0, \"\", true)");
        getField("day").setAction(event, "AFDate_" + event + "Ex(\"dd.mm.yyyy\")") }' save "$work/blank.pdf"
echo '<?xml version="1.0"?>' >"$work/typed.xfdf"
xfdf "<field name='amount'><value>1.000</value></field><field name='day'><value>5.6.50</value></field>
    <field name='code'><value>1.5</value></field><field name='sum'><value>30.299999999999997</value></field>" >>"$work/typed.xfdf"
TMPDIR=$work pdftk "$work/blank.pdf" fill_form "$work/typed.xfdf" output "$work/filled.pdf" need_appearances
for inputs in "$work/typed.xfdf" "$work/filled.pdf $work/typed.xfdf"; do
    { LC_ALL=de_DE.UTF-8 open=$work/blank.pdf merge 0 "$work/typed.csv" $inputs; } 2>/dev/null
    tr '\r' '\n' <"$work/typed.csv" | tail -n +2 | cut -d ';' -f 2- | sort -u | diff - <(echo '"1000";"1950-06-05";"1.5";"30,3"') >"$work/err" ||
        fail "the data of $inputs are read otherwise"
done

# Last year's form had no formats: "1.000" is what people have typed, and "1.125" was calculated.
expect 0 '' resources/letter.pdf draw Tx amount 1 300,400 draw Tx day 1 300,300 draw Tx sum 1 300,350 \
    type amount 1.000 type day 3.4.2016 type sum 1.125 save "$work/former.pdf" export "$work/former.fdf"
expect 0 '' "$work/blank.pdf" script 'getField("sum").setAction("Calculate", "event.value = 2.5")' save "$work/calculated.pdf"
{ LC_ALL=de_DE.UTF-8 merge 0 "$work/former.csv" "$work/former.pdf" "$work/former.fdf" "$work/calculated.pdf"; } 2>/dev/null
[ "$(tr '\r' '\n' <"$work/former.csv" | grep -c 'former.*;"1000";"2016-04-03";.*;"1,125"')" = 2 ] ||
    fail "texts of last year mean something else: $(tr '\r' '\n' <"$work/former.csv")"
# What a person has written in place of a total is read as he reads it, and what the form has calculated as it is.
expect 0 '' "$work/blank.pdf" script 'getField("sum").setAction("Calculate", "event.value = getField(\"amount\").value * 0.09")' save "$work/share.pdf"
while IFS='|' read -r amount sum cells; do
    { echo '<?xml version="1.0"?>'; xfdf "<field name='amount'><value>$amount</value></field><field name='sum'><value>$sum</value></field>"; } >"$work/hand.xfdf"
    TMPDIR=$work pdftk "$work/share.pdf" fill_form "$work/hand.xfdf" output "$work/hand.pdf"
    { LC_ALL=de_DE.UTF-8 merge 0 "$work/hand.csv" "$work/hand.pdf"; } 2>/dev/null
    grep -qF "$cells" "$work/hand.csv" || fail "a total of $sum for $amount is read otherwise: $(cat "$work/hand.csv")"
done <<'EOF'
|1.250|"";"";"";"1250"
12,50|1.125|"12,50";"";"";"1,125"
|-0.0599999999999454|"";"";"";"-0,06"
|0.00000000000000005551|"";"";"";"0"
EOF
# A copy that has lost its scripts is read, and calculated, by the form on the screen.
TMPDIR=$work pdftk "$work/calculated.pdf" fill_form "$work/typed.xfdf" output "$work/copy.pdf"
qpdf --qdf --object-streams=disable "$work/copy.pdf" - | LC_ALL=C sed 's,/AA <<,/XX <<,' >"$work/bare.pdf"
{ LC_ALL=de_DE.UTF-8 open=$work/calculated.pdf merge 0 "$work/bare.csv" "$work/bare.pdf"; } 2>/dev/null
grep -q '"1000";"1950-06-05";"1.5";"30,3"' "$work/bare.csv" || fail "a copy without scripts is read otherwise: $(cat "$work/bare.csv")"
open=$work/calculated.pdf merge 0 "$work/bare.xml" "$work/bare.pdf"
grep -q '<amount>1000<' "$work/bare.xml" || fail 'the XML of a copy without scripts has what people typed'
# So is one that has lost its XFA part.
echo '<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.3/"><subform name="f" layout="tb" locale="de_DE"><pageSet><pageArea>
    <contentArea w="190mm" h="270mm"/><medium stock="a4" short="210mm" long="297mm"/></pageArea></pageSet>
    <field name="fee" w="90mm" h="8mm"><ui><numericEdit/></ui><value><decimal/></value></field>
    <field name="day" w="90mm" h="8mm"><ui><dateTimeEdit/></ui><value><date/></value></field>
    <field name="code" w="90mm" h="8mm"><ui><textEdit/></ui></field>
    <field name="pay" w="90mm" h="8mm"><ui><choiceList/></ui><items><text>bar</text></items><items save="1"><text>1</text></items></field></subform></template></xfa>' >"$work/fee.xdp"
"$forms/xfa/to_pdf.py" "$work/fee.xdp" "$work/fee.pdf"
expect 0 '' "$work/fee.pdf" type 'f[0].fee[0]' 1.200 type 'f[0].day[0]' 5.6.2026 type 'f[0].code[0]' 1E2 save "$work/fee.pdf"
TMPDIR=$work pdftk "$work/fee.pdf" output "$work/fields.pdf" drop_xfa
sed 's/de_DE/en_US/; s/>bar/>cash/' "$work/fee.xdp" >"$work/english.xdp"
"$forms/xfa/to_pdf.py" "$work/english.xdp" "$work/english.pdf"
expect 0 '' "$work/english.pdf" save "$work/english.pdf"
for english in '' "$work/english.pdf"; do
    merge 0 "$work/fee.csv" "$work/fee.pdf" "$work/fields.pdf" $english
    grep -q '"2026-06-05","1E2".*fields.pdf,"1200","2026-06-05","1E2"' "$work/fee.csv" ||
        fail "fields alone mean something else beside '$english': $(cat "$work/fee.csv")"
done
# What may be something else in its own form, which is not there, stays and is named.
{ echo '<?xml version="1.0"?>'; xfdf "<field name='f[0]'><field name='fee[0]'><value>1,250</value></field>
    <field name='day[0]'><value>10/11/2029</value></field></field>"; } >"$work/fee.xfdf"
TMPDIR=$work pdftk "$work/english.pdf" fill_form "$work/fee.xfdf" output "$work/copy.pdf" drop_xfa
merge 0 "$work/fee.csv" "$work"/{fee,copy}.pdf
tells 'copy.pdf.*another language.*: .*fee.0. (1,250)'
grep -q 'copy.pdf,"1,250","10/11/2029"' "$work/fee.csv" || fail "a German form reads an English copy: $(cat "$work/fee.csv")"
# Who names his form isn't read by a copy of another one that has lost its XFA part.
sed 's/>bar/>card/' "$work/fee.xdp" >"$work/next.xdp"
"$forms/xfa/to_pdf.py" "$work/next.xdp" "$work/next.pdf"
for form in fee next; do
    expect 0 '' "$work/$form.pdf" choose 'f[0].pay[0]' "$([ $form = fee ] && echo bar || echo card)" save "$work/$form.pdf"
    ids=$(qpdf --show-object=trailer "$work/$form.pdf" | sed -E 's,.*/ID \[ <(\w+)> <(\w+)> \].*,original="\1" modified="\2",')
    { echo '<?xml version="1.0"?>'; xfdf "<field name='f[0]'><field name='pay[0]'><value>1</value></field></field>" | sed "s,</xfdf>,<ids $ids/>&,"; } >"$work/$form.xfdf"
done
TMPDIR=$work pdftk "$work/next.pdf" output "$work/copy.pdf" drop_xfa
merge 0 "$work/pay.csv" "$work"/{fee,next}.{xfdf,pdf} "$work/copy.pdf"
[ "$(tr '\r' '\n' <"$work/pay.csv" | grep -c 'fee.*"bar"\|next.*"card"\|copy.*"card"')" = 5 ] || fail "a copy reads the data of another form: $(cat "$work/pay.csv")"
# Copies of last year's form, which isn't there, have their own answers, and no prices of this year's.
for item in Boat:7 Tent:8; do
    echo "<xfa><template xmlns='http://www.xfa.org/schema/xfa-template/3.3/'><subform name='f' layout='tb' locale='en_US'><pageSet><pageArea>
        <contentArea w='190mm' h='270mm'/><medium stock='a4' short='210mm' long='297mm'/></pageArea></pageSet>
        <field name='who' w='90mm' h='8mm'/><field name='item' w='90mm' h='8mm'><ui><choiceList/></ui><items><text>${item%:*}</text><text>Oar</text></items>
            <items save='1' presence='hidden'><text>1</text><text>2</text></items><event activity='exit'><script>price = ${item#*:}</script></event></field>
        <field name='price' access='readOnly' w='90mm' h='8mm'/><field name='sum' access='readOnly' w='90mm' h='8mm'>
            <calculate><script>2 * price</script></calculate></field></subform></template></xfa>" >"$work/hire.xdp"
    "$forms/xfa/to_pdf.py" "$work/hire.xdp" "$work/${item%:*}.pdf"
done
for who in Ann:9 Bob: Cid:9; do # the last one is read first
    { echo '<?xml version="1.0"?>'; xfdf "<field name='f[0]'><field name='who[0]'><value>${who%:*}</value></field><field name='sum[0]'><value>${who#*:}</value></field>
        <field name='item[0]'><value>${who#*:}</value></field></field>" | sed 's,<value>9</value></field></field>,<value>1</value></field></field>,'; } >"$work/who.xfdf"
    TMPDIR=$work pdftk "$work/Boat.pdf" fill_form "$work/who.xfdf" output "$work/${who%:*}.pdf" drop_xfa
done
merge 0 "$work/hire.csv" "$work"/{Ann,Bob,Cid,Tent}.pdf
[ "$(tr '\r' '\n' <"$work/hire.csv" | cut -d, -f 2-5 | paste -sd ' ')" = 'f[0].who[0],f[0].item[0],f[0].price[0],f[0].sum[0] "Ann","Boat","","9" "Bob","","","" "Cid","Boat","","9" "","","","0"' ] ||
    fail "an answer has what somebody else has written: $(cat "$work/hire.csv")"
# An author may have his data written as another system wants them, or fill a list by a script: both mean what people see.
for item in 'Table 1 2' 'Lamp 1 2 3'; do
    read -r item numbers <<<"$item"
    echo "<xfa><template xmlns='http://www.xfa.org/schema/xfa-template/3.3/'><subform name='f' layout='tb' locale='de_DE'><pageSet><pageArea>
        <contentArea w='190mm' h='270mm'/><medium stock='a4' short='210mm' long='297mm'/></pageArea></pageSet>
        <field name='on' w='90mm' h='8mm'><ui><dateTimeEdit/></ui><value><date/></value><bind><picture>date{MM/DD/YYYY}</picture></bind></field>
        <field name='cents' w='90mm' h='8mm'><ui><numericEdit/></ui><value><decimal/></value><bind><picture>num{zzz9v99}</picture></bind></field>
        <field name='item' w='90mm' h='8mm'><ui><choiceList/></ui><event activity='initialize'><script contentType='application/x-javascript'>
            this.clearItems(); this.addItem('$item', '1'); xfa.host.messageBox('Choose well')</script></event></field>
        <exclGroup name='meal'>$(printf "<field w='9mm' h='8mm'><ui><checkButton shape='round'/></ui><items><integer>%s</integer></items></field>" $numbers)</exclGroup>
        </subform></template></xfa>" >"$work/item.xdp"
    "$forms/xfa/to_pdf.py" "$work/item.xdp" "$work/item.pdf"
    expect 0 '' "$work/item.pdf" type 'f[0].on[0]' 5.6.2031 type 'f[0].cents[0]' 12,5 choose 'f[0].item[0]' "$item" save "$work/$item.pdf"
done
merge 0 "$work/items.csv" "$work"/{Table,Lamp}.pdf
! grep -q 'Choose well' "$work/err" || fail 'forms that nobody sees speak'
tr '\r' ' ' <"$work/items.csv" | grep -q 'Lamp.pdf,"2031-06-05","12.5","Lamp",.*Table.pdf,"2031-06-05","12.5","Table",' ||
    fail "data are taken for what they mean: $(tr '\r' ' ' <"$work/items.csv")"
tells 'another answer there: f\.meal\.'
merge 0 "$work/items.xml" "$work"/{Table,Lamp}.pdf
tells 'the codes of each form.*: f\.item\.'
grep -q '<on>2031-06-05<.*<cents>12.5<' "$work/items.xml" || fail "XML has other values than a spreadsheet: $(cat "$work/items.xml")"
# An author's own script shows amounts and dates as it likes: the page says what is an amount, and nobody knows which number is the month.
expect 0 '' resources/letter.pdf draw Tx fee 1 300,500 draw Tx code 1 300,450 draw Tx on 1 300,400 script '
    addScript("own", "function day() { AFDate_FormatEx(\"mm/dd/yyyy\"); }"); getField("on").setAction("Format", "day();");
    getField("fee").setAction("Format", "event.value = event.value && util.printf(\"%,2.2f EUR\", event.value)");
    getField("code").setAction("Format", "event.value = event.value.toUpperCase()")' save "$work/own.pdf"
expect 0 '' "$work/own.pdf" type fee 1250.5 type code 3.10 type on 06/05/2031 save "$work/own.pdf"
{ LC_ALL=de_DE.UTF-8 merge 0 "$work/own.csv" "$work/own.pdf"; } 2>/dev/null
grep -q '"1250,5";"3.10";"06/05/2031"' "$work/own.csv" || fail "an amount has no decimal comma: $(cat "$work/own.csv")"
tells 'may begin them with the day or the month: on\.'
# Data are read by the list that their form's script fills as it opens.
for year in 'desk Table Lamp' 'seat Lamp Table'; do
    read -r name first second <<<"$year"
    expect 0 '' resources/letter.pdf draw ComboBox item 1 300,500 script "
        addScript('fill', 'getField(\"item\").setItems([[\"$first\", \"1\"], [\"$second\", \"2\"]]); app.alert(\"Welcome\")')" save "$work/$name.pdf"
    expect 0 '' "$work/$name.pdf" choose item Table export "$work/$name.xfdf"
done
merge 0 "$work/items.csv" "$work"/{desk,seat}.{pdf,xfdf}
tr '\r' ' ' <"$work/items.csv" | grep -q 'desk.xfdf,"Table" .*seat.xfdf,"Table"' || fail "scripted lists are unknown: $(tr '\r' ' ' <"$work/items.csv")"
! grep -q Welcome "$work/err" || fail 'a form that nobody sees welcomes whoever gathers'
expect 0 '^item	dropdown	1$' "$work/desk.pdf" import "$work/seat.xfdf" fields
# Texts that an online editor has drawn over empty fields are named, as the blank form has none there. FDF may be in UTF-8.
for text in '' '(Jane Roe) Tj'; do
    cat >"$work/drawn.pdf" <<EOF
%PDF-1.7
1 0 obj <</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 400 400]/Annots[4 0 R]/Contents 5 0 R/Resources<</Font<</F 6 0 R>>>>>> endobj
4 0 obj <</T(name)/FT/Tx/Type/Annot/Subtype/Widget/P 3 0 R/Rect[20 20 200 40]>> endobj
5 0 obj <</Length 100>> stream
BT /F 12 Tf 10 100 Td (Your name) Tj 14 -74 Td $text ET
endstream endobj
6 0 obj <</Type/Font/Subtype/Type1/BaseFont/Helvetica>> endobj
trailer <</Root 1 0 R>>
EOF
    qpdf --no-warn --warning-exit-0 "$work/drawn.pdf" "$work/${text:+over}written.pdf"
done
printf '%%FDF-1.2\n1 0 obj\n<</FDF<</Encoding/utf_8/Fields[<</T(name)/V(Zo\303\253\013Roe)>>]>>>>\nendobj\ntrailer\n<</Root 1 0 R>>\n%%%%EOF\n' >"$work/utf8.fdf"
sed 's,/V([^)]*),/V 12.5,' "$work/utf8.fdf" >"$work/number.fdf"
merge 0 "$work/drawn.csv" "$work"/{written,overwritten}.pdf "$work"/{utf8,number}.fdf
tells "'overwritten.pdf' has texts .*: name (Jane Roe)\."
tr '\n' ' ' <"$work/drawn.csv" | grep -q 'number.fdf,"12.5".*"Zoë Roe"' || fail "UTF-8 or a line of a presentation is read as something else: $(cat "$work/drawn.csv")"
# Data for an XFA form have the person's decimal mark. A copy of another version may be theirs, though they name the form.
{ echo '<?xml version="1.0"?>'; xfdf "<field name='f[0]'><field name='fee[0]'><value>2,5</value></field>
    <field name='pay[0]'><value>1</value></field></field>" | sed "s,</xfdf>,<f href='fee.pdf'/>&,"; } >"$work/fee.xfdf"
sed 's/>bar/>Karte/' "$work/fee.xdp" >"$work/card.xdp"
"$forms/xfa/to_pdf.py" "$work/card.xdp" "$work/card.pdf"
expect 0 '' "$work/fee.pdf" choose 'f[0].pay[0]' bar save "$work/paid.pdf"
expect 0 '' "$work/card.pdf" choose 'f[0].pay[0]' Karte save "$work/charged.pdf"
merge 0 "$work/paid.xml" "$work"/{paid,charged}.pdf
tells 'have the codes of each form.*: f\.pay\.'
TMPDIR=$work pdftk "$work/card.pdf" output "$work/copy.pdf" drop_xfa
for copy in '' "$work/copy.pdf"; do
    { LC_ALL=de_DE.UTF-8 merge 0 "$work/fee.csv" "$work/fee.xfdf" $copy; } 2>/dev/null
    grep -q 'fee.xfdf;"2,5";.*"1"' "$work/fee.csv" || fail "data are not read by the XFA form that they name: $(cat "$work/fee.csv")"
done
open=$work/fee.pdf merge 0 "$work/fee.xml" "$work/fields.pdf"
grep -q '^<f><fee>1200.00</fee><day>2026-06-05</day>' "$work/fee.xml" || fail "the XML of fields alone is another than that of their form: $(cat "$work/fee.xml")"
echo '<fields><amount>1.000</amount><day>5.6.50</day></fields>' >"$work/shown.xml"
merge 0 "$work/typed.xml" "$work"/{filled.pdf,shown.xml}
[ "$(grep -c '<amount>1000<.*<day>1950-06-05<' "$work/typed.xml")" = 2 ] ||
    fail 'the XML of forms has numbers and dates as people typed them'

# Those that name their form are read as by that one: here it is the same form in English.
expect 0 '' "$work/blank.pdf" script '
    for (const event of ["Keystroke", "Format"]) {
        getField("amount").setAction(event, "AFNumber_" + event + "(2, 0, 0, 0, \"\", true)");
        getField("day").setAction(event, "AFDate_" + event + "Ex(\"mm/dd/yyyy\")") }' save "$work/english.pdf"
printf '%%%%FDF-1.2\n1 0 obj\n<</FDF<</F(english.pdf)/Fields[<</T(amount)/V(1,250)>><</T(day)/V(10/11/2029)>>]>>>>\nendobj\ntrailer\n<</Root 1 0 R>>\n%%%%EOF\n' >"$work/named.fdf"
for inputs in "$work/blank.pdf" "$work/blank.pdf $work/english.pdf"; do
    merge 0 "$work/named.csv" "$work/named.fdf" $inputs
    grep -q 'named.fdf,"1250","2029-10-11"' "$work/named.csv" || fail "data beside $inputs are read as by another form"
done
expect 0 '^day	text	11.10.2029$' "$work/blank.pdf" import "$work/named.fdf" fields
grep -qx 'amount	text	1250' "$work/out" || fail 'English data mean something else in a German form'
# Data that name none are read as by the one that they fit, in whichever order the files come. What nothing decides stays.
while IFS='|' read -r names values cells; do
    printf "$names\n$values\n" >"$work/nameless.txt"
    for inputs in "$work/blank.pdf $work/english.pdf" "$work/english.pdf $work/blank.pdf"; do
        merge 0 "$work/nameless.csv" "$work/nameless.txt" $inputs
        grep -qF "nameless.txt$cells" "$work/nameless.csv" || fail "$values beside $inputs is read otherwise: $(cat "$work/nameless.csv")"
    done
done <<'EOF'
amount\tday|1,250\t10/11/2029|,"1250","2029-10-11"
amount\tday|1.250\t11.10.2029|,"1250","2029-10-11"
amount\tcode|1.250\tA\n7,50\tB|/#1,"1250",,"A"
code\tsum|"Igel, please\t1\nsays "no"\t2|/#1,,,"""Igel, please","1"
amount\tday|1.250\t2029-10-11|,"1.250","2029-10-11"
EOF
tells 'nameless.txt: .*several languages.*: amount (1.250)'
# What people write into a field without a format is no number or date because another form has one there.
while read -r form sum rest day fields; do
    expect 0 '' resources/letter.pdf draw Tx sum 1 300,400 draw Tx rest 1 300,350 draw Tx day 1 300,300 $fields script "
        getField('sum').userName = '$sum'; getField('rest').userName = '$rest'; getField('day').userName = '$day';
        for (const event of ['Keystroke', 'Format']) {
            getField('$form' == 'trip' ? 'rest' : 'sum').setAction(event, 'AFNumber_' + event + '(2, 0, 0, 0, \"\", true)');
            if ('$form' == 'trip') getField('day').setAction(event, 'AFDate_' + event + 'Ex(\"mm/dd/yyyy\")') }" save "$work/$form.pdf"
done <<'EOF'
course Summe Rest Datum
trip Amount Balance Date draw Tx town 1 300,250
EOF
expect 0 '' "$work/course.pdf" type sum 5 type rest 1.250 type day 03/07/2026 export "$work/free.fdf" export "$work/free.xml" export "$work/free.txt"
merge 0 "$work/free.csv" "$work"/{course.pdf,trip.pdf,free.fdf,free.xml,free.txt}
[ "$(tr '\r' '\n' <"$work/free.csv" | grep -c 'free.*"5","1.250","03/07/2026"')" = 3 ] || fail "a free text is read as by another form: $(cat "$work/free.csv")"
# The format of another field tells its language.
expect 0 '' resources/letter.pdf draw Tx sum 1 300,400 menu Properties click Format set type Number set c0p2 1.234,56 click Close \
    draw Tx day 1 300,300 type sum 5,5 type day 12/06/2026 save "$work/comma.pdf"
merge 0 "$work/free.csv" "$work"/{trip,comma}.pdf
grep -q 'comma.pdf,"5.5",.*"12/06/2026"' "$work/free.csv" || fail "a French date is read as an American one: $(cat "$work/free.csv")"
rm "$work"/{course,trip,comma}.pdf
{ echo '<?xml version="1.0"?>'; xfdf "<field name='bill[0]'><field name='row[0]'><field name='price[0]'><value>1.000</value></field>
    <field name='count[0]'><value>2</value></field></field></field>"; } >"$work/nameless.xfdf"
sed 's/1\.000/1.000,50/' "$work/nameless.xfdf" >"$work/comma.xfdf"
merge 0 "$work/nameless.csv" "$work"/{bill.pdf,german.pdf,nameless.xfdf,comma.xfdf}
tells 'nameless.xfdf: .*several languages.*price.0. (1.000)'
grep -q 'comma.xfdf,.*"1000.5","2","2001.*nameless.xfdf,.*"1.000","2"' "$work/nameless.csv" ||
    fail "an XFA form in another language reads the data: $(cat "$work/nameless.csv")"
rm "$work/english.pdf"
for do in import merge; do
    if [ $do = import ]; then expect 0 '' "$work/blank.pdf" import "$work/named.fdf"
    else merge 0 "$work/named.csv" "$work/named.fdf" "$work/blank.pdf"; fi
    tells 'something else: amount (1,250), day (10/11/2029)'
done

# Other programs write FDF with the states of buttons; the form knows what these export.
printf '%%%%FDF-1.2\n1 0 obj\n<</FDF<</Fields[<</T(colour)/V/2>>]>>>>\nendobj\ntrailer\n<</Root 1 0 R>>\n%%%%EOF\n' >"$work/other.fdf"
merge 0 "$work/states.csv" "$forms/numbered-radio-buttons.pdf" "$work/other.fdf"
tr '\r' ' ' <"$work/states.csv" | grep -q 'other.fdf,"blue" .*buttons.pdf,"green" \|buttons.pdf,"green" .*other.fdf,"blue" ' ||
    fail "the state of a button stands for no value: $(tr '\r' ' ' <"$work/states.csv")"

# Last year's form may have had others. What nothing decides stays.
sed 's/(green) (blue)/(blue) (green)/' "$forms/numbered-radio-buttons.pdf" >"$work/last.pdf"
merge 0 "$work/states.csv" "$forms/numbered-radio-buttons.pdf" "$work"/{last.pdf,other.fdf}
grep -q 'other.fdf,"2"' "$work/states.csv" || fail "a button is read by one of two forms: $(tr '\r' ' ' <"$work/states.csv")"
tells 'other.fdf: .*versions.*: colour (2)'

# Some store what a dropdown shows for what the item exports.
expect 0 '' resources/letter.pdf script 'addField("pay", "combobox", 0, [20, 100, 200, 80]).setItems([["Cash", "c"], ["Credit card", "card"]])
    addField("fee", "text", 0, [20, 300, 200, 280]).setAction("Calculate", "event.value = { c: 1, card: 7 }[getField(\"pay\").value]")' save "$work/pay.pdf"
{ echo '<?xml version="1.0"?>'; xfdf "<field name='pay'><value>Credit card</value></field>"; } >"$work/pay.xfdf"
TMPDIR=$work pdftk "$work/pay.pdf" fill_form "$work/pay.xfdf" output "$work/paid.pdf"
for type in csv xml; do
    merge 0 "$work/paid.$type" "$work/paid.pdf"
    tr '\n' ' ' <"$work/paid.$type" | grep -q '"card","7"\|>7<.*>card<' || fail "a dropdown has what it shows: $(cat "$work/paid.$type")"
done
# So do data, of lists as well, and where some have joined their answers.
expect 0 '' "$work/pay.pdf" script 'removeField("fee"); const days = addField("days", "listbox", 0, [20, 200, 200, 280]); days.multipleSelection = true
    days.setItems([["Monday, early", "mo"], ["Friday", "fr"]])' save "$work/pay.pdf"
qpdf --empty --pages "$work/pay.pdf" "$work/pay.pdf" -- "$work/joined.pdf"
printf 'pay\tdays\nCredit card\t"Monday, early\nFriday"\nCash\tMonday, early, Friday\n' >"$work/pay.txt"
merge 0 "$work/items.csv" "$work"/{pay.txt,pay.pdf,joined.pdf}
tells "joined.pdf' has several forms.*+1'"
tr '\r' ' ' <"$work/items.csv" | grep -q '#1,"card","mo,fr".*#2,"c","mo,fr"' || fail "items are as the form shows them: $(tr '\r' ' ' <"$work/items.csv")"
# Two versions of a form have some fields in common.
expect 0 '' resources/letter.pdf script 'addField("name", "text", 0, [20, 100, 200, 80])' save "$work/short.pdf"
qpdf --empty --pages "$sample" "$work/short.pdf" -- "$work/versions.pdf"
merge 0 "$work/versions.csv" "$work/versions.pdf"
tells "versions.pdf' has several forms.*'name+1'"
{ echo '<?xml version="1.0"?>'; xfdf '<field name="days"><value>Monday, early</value><value>Friday</value></field>'; } >"$work/days.xfdf"
TMPDIR=$work pdftk "$work/pay.pdf" fill_form "$work/days.xfdf" output "$work/days.pdf"
for type in csv xml; do
    merge 0 "$work/days.$type" "$work/days.pdf"
    tr '\n' ' ' <"$work/days.$type" | grep -q '"mo,fr"\|>mo<.*>fr<' || fail "a list has what it shows: $(cat "$work/days.$type")"
done

# A script finds no date or time in what people write otherwise than the field.
expect 0 '' resources/letter.pdf script 'for (const name of ["day", "at", "sum"]) addField(name, "text", 0, [20, 100, 200, 80])
    getField("day").setAction("Keystroke", "AFDate_KeystrokeEx(\"dd.mm.yyyy\")"); getField("day").setAction("Format", "AFDate_FormatEx(\"dd.mm.yyyy\")")
    getField("at").setAction("Keystroke", "AFTime_Keystroke(0)"); getField("at").setAction("Format", "AFTime_Format(0)")
    getField("sum").setAction("Calculate", "event.value = getField(\"day\").value + getField(\"at\").value")' save "$work/when.pdf"
for when in '5.6.2026 18:00' '6/25/2026 18.00'; do
    { echo '<?xml version="1.0"?>'; xfdf "<field name='day'><value>${when% *}</value></field><field name='at'><value>${when#* }</value></field>"; } >"$work/when.xfdf"
    TMPDIR=$work pdftk "$work/when.pdf" fill_form "$work/when.xfdf" output "$work/when ${when#* }.pdf"
done
merge 0 "$work/when.csv" "$work"/when\ *.pdf
tells "'when 18.00.pdf' has .*: at (18.00), day (6/25/2026)\."
! grep -q 'when 18:00' "$work/err" || fail 'a date or time is taken for none'
# Others have seconds.
expect 0 '' "$work/when.pdf" script 'getField("at").setAction("Format", "AFTime_Format(2)"); getField("at").setAction("Keystroke", "AFTime_Keystroke(2)")' type at 7:30 save "$work/exact.pdf"
merge 0 "$work/when.csv" "$work"/{when\ 18:00,exact}.pdf
grep -q '"2026-06-05","18:00:00"' "$work/when.csv" || fail "times stand in two ways: $(tr '\r' '\n' <"$work/when.csv")"

# Where this year's form has numbered them anew, a number alone says nothing. Another language has the same numbers.
answer() # NAME ITEMS CHOICE SCRIPT
{
    expect 0 '' resources/letter.pdf script "addField('day', 'combobox', 0, [20, 100, 200, 80]).setItems([$2]); ${4-}" save "$work/$1.pdf"
    expect 0 '' "$work/$1.pdf" choose day "$3" save "$work/$1.pdf" export "$work/$1.xml"
}
answer last '["Monday", "1"], ["Friday", "2"]' Friday 'getField("day").userName = "Day"'
answer this '["Sunday", "1"], ["Monday", "2"], ["Friday", "3"]' Monday
answer german '["Montag", "1"], ["Freitag", "2"]' Freitag 'getField("day").userName = "Tag"'
merge 0 "$work/days.csv" "$work"/{last,this,german}.pdf "$work/last.xml"
tr '\r' ' ' <"$work/days.csv" | grep -q 'german.pdf,"Freitag" .*last.pdf,"Friday" .*last.xml,"2" .*this.pdf,"Monday"' ||
    fail "a number is the answer: $(tr '\r' ' ' <"$work/days.csv")"
tells 'other codes.*: day\.' 'last.xml: .*versions.*: day (2)'
merge 0 "$work/mixed.xml" "$work"/{last,this}.pdf
tells 'the codes of each form.*: day\.'
merge 0 "$work/days.csv" "$work"/{last,german}.pdf
[ "$(tr '\r' '\n' <"$work/days.csv" | grep -c '"2"')" = 2 ] || fail "a language has its own answers: $(tr '\r' ' ' <"$work/days.csv")"
tells 'other texts for the same codes.*: day\.'
# All items may be new in the same language.
answer new '["Skiing", "1"], ["Chess", "2"]' Chess
merge 0 "$work/days.csv" "$work"/{last,new}.pdf
tr '\r' ' ' <"$work/days.csv" | grep -q '"Friday" .*"Chess"' || fail "two items are one answer: $(tr '\r' ' ' <"$work/days.csv")"
# Data whose total fits neither year keep their code among the texts, and are named.
for year in 'five Friday 5' 'six Sunday 6'; do
    read -r name day price <<<"$year"
    answer "$name" "['Monday', '1'], ['$day', '2'], ['Other', '${price}0']" "$day" "addField('count', 'text', 0, [20, 300, 200, 280]);
        addField('sum', 'text', 0, [20, 250, 200, 230]).setAction('Calculate', 'event.value = $price * getField(\"count\").value')"
done
printf 'day\tcount\tsum\n1\t2\t8\n' >"$work/four.txt"
merge 0 "$work/days.csv" "$work"/{five,six}.pdf "$work/four.txt"
tr '\r' ' ' <"$work/days.csv" | grep -q 'four.txt,"1"' || fail "a third year's code is read: $(tr '\r' ' ' <"$work/days.csv")"
tells 'may stand for other items: day\..*four.txt'
# So it is with radio buttons. Without texts of their own, only the page says what a number stands for.
meals() # NAME TEXT...
{
    local name=$1 kids= buttons= i=0 text
    for text in "${@:2}"; do
        kids+=" $((++i + 5)) 0 R"
        buttons+="$((i + 5)) 0 obj <</Type/Annot/Subtype/Widget/Parent 4 0 R/AS/Off/AP<</N<</$i 5 0 R/Off 5 0 R>>>>
            /Rect[$((i * 20)) 20 $((i * 20 + 14)) 34]${text:+/TU($text)}>> endobj"$'\n'
    done
    cat >"$work/buttons.pdf" <<EOF
%PDF-1.7
1 0 obj <</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 400 400]/Annots[$kids]>> endobj
4 0 obj <</T(meal)/FT/Btn/Ff ${flags-49152}/Kids[$kids]>> endobj
5 0 obj <</Subtype/Form/BBox[0 0 9 9]/Length 0>> stream
endstream endobj
$buttons
trailer <</Root 1 0 R>>
EOF
    qpdf --no-warn --warning-exit-0 "$work/buttons.pdf" "$work/$name.pdf"
    expect 0 '' "$work/$name.pdf" press meal:2 save "$work/$name-2.pdf" export "$work/$name.fdf"
}
meals soup Meat Soup
meals vegan Meat Vegan Soup
merge 0 "$work/meals.csv" "$work"/{soup,vegan}-2.pdf
tr '\r' ' ' <"$work/meals.csv" | grep -q '"Soup" .*"Vegan"' || fail "two buttons are one answer: $(tr '\r' ' ' <"$work/meals.csv")"
expect 0 '^meal	radio	3$' "$work/vegan.pdf" import "$work/soup.fdf" fields
flags=0 meals two '' '' # check boxes, of which one can be ticked
flags=0 meals three '' '' ''
merge 0 "$work/meals.csv" "$work"/{two,three}-2.pdf
tells 'another answer there: meal\.'
expect 0 '' resources/letter.pdf draw ComboBox meal 1 300,400 script 'getField("meal").setItems([["Pie", 1], ["Meat", 2], ["Soup", 3]])' \
    choose meal Meat save "$work/menu.pdf"
merge 0 "$work/meals.csv" "$work"/{two-2,menu}.pdf
grep -q '"Meat"' "$work/meals.csv" || fail "an item has the number of another one's button: $(tr '\r' ' ' <"$work/meals.csv")"
tells 'another answer there: meal\.'
expect 0 '' resources/letter.pdf draw Tx meal 1 300,400 type meal Meat save "$work/menu.pdf"
merge 0 "$work/meals.csv" "$work"/{two-2,menu}.pdf
tells 'another answer there: meal\.'
expect 0 '' "$work/three.pdf" import "$work/two.fdf"
grep -q 'another item may have been chosen.*: meal (2)' "$work/err" || fail 'nobody hears that a number may be another button'
# This year's form may have the name of last year's, and data as people write their amounts: the price tells the years apart.
for year in '40 Judo' '41 Ludo'; do
    answer "fee${year% *}" "['${year#* }', '1']" "${year#* }" "const fee = addField('fee', 'text', 0, [20, 300, 200, 280]);
        fee.value = '${year% *}'; fee.readonly = true"
done
{ echo '<?xml version="1.0"?>'; xfdf "<field name='day'><value>1</value></field><field name='fee'><value>41,00</value></field>" |
    sed "s,</xfdf>,<f href='fee40.pdf'/>&,"; } >"$work/fees.xfdf"
merge 0 "$work/days.csv" "$work"/{fees.xfdf,fee40.pdf,fee41.pdf}
grep -q 'fees.xfdf,"Ludo"' "$work/days.csv" || fail "a form reads data with another price: $(tr '\r' ' ' <"$work/days.csv")"
merge 0 "$work/days.csv" "$work"/{fees.xfdf,fee40.pdf}
tells 'other prices.*codes may stand for other items: day\.'
grep -q 'fees.xfdf,"1"' "$work/days.csv" || fail "a form with another price chooses an item: $(tr '\r' ' ' <"$work/days.csv")"
answer rate '["Judo", "1"]' Judo 'addField("fee", "text", 0, [20, 300, 200, 280]).setAction("Calculate", "event.value = {1: 40}[getField(\"day\").value]")'
sed 's/41,00/41/' "$work/fees.xfdf" >"$work/rate.xfdf"
merge 0 "$work/days.csv" "$work"/rate.{xfdf,pdf}
tells 'other prices.*codes may stand for other items: day\. .*: rate.xfdf\.'
! grep -q 'Calculate: ' "$work/err" || fail 'somebody hears of an error in a form that nobody has filled in'
sed 's/41,00/0/' "$work/fees.xfdf" >"$work/rate.xfdf" # of a viewer without scripts
merge 0 "$work/days.csv" "$work"/rate.{xfdf,pdf}
grep -q 'rate.xfdf,.*"40"' "$work/days.csv" || fail "a total of 0 is taken for last year's: $(tr '\r' ' ' <"$work/days.csv")"
sed 's/41,00/41/' "$work/fees.xfdf" >"$work/other.xfdf" # whose form this isn't
merge 0 "$work/days.csv" "$work"/{rate.xfdf,other.xfdf,rate.pdf}
tells "'other.xfdf' has, which may .* stay as they were sent: fee (41). The same holds for rate.xfdf."
# XML and text from viewers have all fields of their form: one that they lack tells, too.
for fee in '' '<fee>41</fee>'; do
    echo "<fields><day>1</day>$fee</fields>" >"$work/codes.xml"
    merge 0 "$work/days.csv" "$work"/{codes.xml,fee41.pdf}
    [ "$(grep -c 'items or fields.*codes may stand for other items: day\. .*: codes.xml' "$work/err")" = $((!${#fee})) ] ||
        fail "XML with '$fee': $(cat "$work/err")"
done
# XML that says what nobody has ticked has all fields of its form: last year's lacked one.
for year in 'then Judo' 'since Ludo'; do
    answer "${year% *}" "['${year#* }', '1']" "${year#* }" "addField('ok', 'checkbox', 0, [20, 200, 40, 180]);
        if ('${year% *}' == 'since') addField('phone', 'text', 0, [20, 300, 200, 280])"
done
echo '<fields><day>1</day><ok>Off</ok></fields>' >"$work/codes.xml"
merge 0 "$work/days.csv" "$work"/{codes.xml,then.pdf,since.pdf}
grep -q 'codes.xml,"Judo"' "$work/days.csv" || fail "last year's XML is read as this year's: $(tr '\r' ' ' <"$work/days.csv")"
sed -i "s,<field name='fee'>.*</field></fields>,</fields>," "$work/fees.xfdf" # and without one, the name does
merge 0 "$work/days.csv" "$work"/{fees.xfdf,fee40.pdf,fee41.pdf}
grep -q 'fees.xfdf,"Judo"' "$work/days.csv" || fail "data aren't read by the form that they name: $(tr '\r' ' ' <"$work/days.csv")"
mv "$work/fee40.pdf" "$work/gone.pdf"
merge 0 "$work/days.csv" "$work"/{fees.xfdf,fee41.pdf}
tells 'name another form.*codes may stand for other items: day\.'
expect 0 '' "$work/fee41.pdf" import "$work/fees.xfdf"
tells 'another item may have been chosen.*: day (Ludo)'
# Data of both years tell that they differ, also where neither form is there.
for form in gone fee41; do
    cp "$work/$form.pdf" "$work/away.pdf"
    expect 0 '' "$work/away.pdf" export "$work/$form.fdf"
done
rm "$work/away.pdf"
merge 0 "$work/days.csv" "$work"/{gone,fee41}.fdf
tells "fee41.fdf' .*come from two versions of a form"
# Of several items, XFA data have an element for each, and a cell has all. Pictures have no text.
echo '<trip><days><value>Mon</value><value>Wed</value></days></trip>' >"$work/first.xml"
echo '<trip><days/><photo xmlns:xfa="http://www.xfa.org/schema/xfa-data/1.0/" xfa:contentType="image/png">iVBORw0KGgo=</photo></trip>' >"$work/second.xml"
merge 0 "$work/days.csv" "$work"/{first,second}.xml
tr '\r' ' ' <"$work/days.csv" | grep -q 'days.0.,.*,"Mon,Wed", .*,"","" ' || fail "several items have no cell: $(cat "$work/days.csv")"
# XML and text do so by their fields, unless they leave out empty ones, or a row that somebody has added.
for versions in '<code>2</code><who/> <code>2</code><who>Bob</who><phone/> 1' '<code>2</code> <code>2</code><who>Bob</who> 0' \
    '<code>2</code><who/> <code>2</code><who/><row><what>x</what></row><row><what/></row> 0'; do
    read -r first second isTold <<<"$versions"
    for kind in fields order; do
        echo "<$kind>$first</$kind>" >"$work/first.xml"
        echo "<$kind>$second</$kind>" >"$work/second.xml"
        merge 0 "$work/days.csv" "$work"/{first,second}.xml
        [ "$(grep -c 'come from two versions of a form' "$work/err")" = "$isTold" ] || fail "$kind of $versions: $(cat "$work/err")"
    done
done
# An answer tells items with one code apart, and data don't.
answer sport '["Yoga", "48"], ["Pilates", "48"], ["Judo", "52"]' Pilates
tells 'an earlier item has the code.*: day\.'
expect 0 '' "$work/sport.pdf" choose day Yoga save "$work/yoga.pdf"
qpdf --qdf --object-streams=disable "$work/sport.pdf" - | LC_ALL=C sed '/^ *\/I \[$/,/^ *\]$/d' >"$work/drawn.pdf" # as browsers save it
merge 0 "$work/days.csv" "$work"/{sport.pdf,yoga.pdf,sport.xml,drawn.pdf}
tells 'sport.xml: .*several items have the code.*: day (Yoga)'
tr '\r' ' ' <"$work/days.csv" | grep -q 'drawn.pdf,"Pilates" .*sport.pdf,"Pilates" .*sport.xml,"Yoga" .*yoga.pdf,"Yoga"' ||
    fail "items with one code are taken for each other: $(tr '\r' ' ' <"$work/days.csv")"
# A format doesn't make a form the one of data that name none, and a total that last year's has not is not theirs.
answer plain '["Monday", "1"], ["Friday", "2"]' Friday 'addField("on", "text", 0, [20, 300, 200, 280])'
answer dated '["Sunday", "1"], ["Monday", "2"]' Monday 'const on = addField("on", "text", 0, [20, 300, 200, 280])
    on.setAction("Keystroke", "AFDate_KeystrokeEx(\"dd.mm.yyyy\");"); on.setAction("Format", "AFDate_FormatEx(\"dd.mm.yyyy\");")'
answer paid '["Monday", "1"], ["Friday", "2"]' Friday 'addField("sum", "text", 0, [20, 300, 200, 280]).setAction("Calculate", "event.value = 5")'
merge 0 "$work/days.csv" "$work"/{plain,dated}.pdf "$work/plain.xml"
tells 'plain.xml: .*versions.*: day (2)'
expect 0 '' "$work/plain.pdf" type on 3.4.2025 save "$work/plain.pdf"
merge 0 "$work/dates.xml" "$work"/{plain,dated}.pdf
grep -q '<on>2025-04-03<' "$work/dates.xml" || fail "XML has another date than the spreadsheet: $(cat "$work/dates.xml")"
# Of forms in two languages, that in the language of the answer reads it.
format() # FILE CAPTION DATE MARKS
{
    expect 0 '' "$work/dated.pdf" script "addField('fee', 'text', 0, [20, 350, 200, 330]); getField('on').userName = '$2'
        for (const event of ['Keystroke', 'Format']) {
            getField('on').setAction(event, '$3' && 'AFDate_' + event + 'Ex(\"$3\");')
            getField('fee').setAction(event, '$3' && 'AFNumber_' + event + '(2, $4, 0, 0, \"\", true);') }" save "$work/$1.pdf"
}
format us Day mm/dd/yyyy 0
format german Tag dd.mm.yyyy 2
format plain Day '' 0
echo '<fields><on>07/09/1951</on></fields>' >"$work/former.xml" # which another version has written
merge 0 "$work/days.csv" "$work"/{us.pdf,former.xml}
tells 'has the month where.*: on\. .*former.xml'
{ echo '<?xml version="1.0"?>'; xfdf "<field name='on'><value>07/09/1951</value></field>"; } >"$work/ninth.xfdf"
sed 's,07/09/1951,18/03/2011,' "$work/ninth.xfdf" >"$work/eighteenth.xfdf" # so that this may be the 7th
merge 0 "$work/days.csv" "$work"/{us.pdf,ninth.xfdf,eighteenth.xfdf}
tells 'has the month where.*: on\. .*ninth.xfdf\.'
expect 0 '' "$work/plain.pdf" type on 7/5/2025 type fee 1,250 save "$work/plain.pdf"
for type in csv xml; do
    merge 0 "$work/typed.$type" "$work"/{plain,german,us}.pdf
    [ "$(grep -oE '[">](2025-07-05|1250)["<]' "$work/typed.$type" | wc -l)" = 2 ] ||
        fail "another language reads an answer: $(cat "$work/typed.$type")"
    merge 0 "$work/typed.$type" "$work"/{plain,german}.pdf
    tells 'plain.pdf.*another language.*: .*on (7/5/2025)' 'fee (1,250)'
done
# All that somebody has typed, or a page shows, tells the language of a copy without formats, also where the translation kept
# identifier and captions.
expect 0 '' resources/letter.pdf draw Tx on 1 300,500 draw Tx fee 1 300,450 draw Tx tip 1 300,400 save "$work/spelt.pdf"
for form in 'de dd.mm.yyyy 2' 'us mm/dd/yyyy 0'; do
    read -r name date marks <<<"$form"
    expect 0 '' "$work/spelt.pdf" script "for (const event of ['Keystroke', 'Format']) {
        getField('on').setAction(event, 'AFDate_' + event + 'Ex(\"$date\");')
        for (const amount of ['fee', 'tip']) getField(amount).setAction(event, 'AFNumber_' + event + '(2, $marks, 0, 0, \"\", true);') }" \
        save "$work/$name.pdf"
done
expect 0 '' "$work/us.pdf" type on 06/05/1990 type tip 1250.5 save "$work/shown.pdf"
while IFS='|' read -r on fee tip beside cells; do
    { echo '<?xml version="1.0"?>'; xfdf "<field name='on'><value>$on</value></field><field name='fee'><value>$fee</value></field>
        <field name='tip'><value>$tip</value></field>"; } >"$work/spelt.xfdf"
    TMPDIR=$work pdftk "$work/spelt.pdf" fill_form "$work/spelt.xfdf" output "$work/copy.pdf"
    [ "$tip" != shown ] || cp "$work/shown.pdf" "$work/copy.pdf"
    qpdf --qdf --object-streams=disable "$work/copy.pdf" - | LC_ALL=C sed 's,/AA <<,/XX <<,' >"$work/typed.pdf"
    merge 0 "$work/days.csv" "$work/typed.pdf" $(printf " $work/%s.pdf" $beside)
    tr '\r' '\n' <"$work/days.csv" | grep -qF "typed.pdf,$cells" || fail "$on $fee $tip beside $beside: $(tr '\r' '\n' <"$work/days.csv")"
    [[ $cells != *"$on"* ]] || tells "'typed.pdf' .*another language.*[ ]on ($on)"
done <<'EOF'
5.6.1990|1.250||de us|"1990-06-05","1250",""
5.6.1990|+43 664 123 456|12e3|de|"1990-06-05","+43 664 123 456","12e3"
6/5/1990|1,250||de us|"1990-06-05","1250",""
6/5/1990|1,250||de|"6/5/1990","1,250",""
5/6/1990|1.250|7,50|de|"1990-06-05","1250","7.50"
06/05/1990||shown|de|"06/05/1990","","1250.5"
06/05/1990||shown|de us|"1990-06-05","","1250.5"
EOF
merge 0 "$work/days.csv" "$work"/{last,paid}.pdf "$work/last.xml"
tr '\r' ' ' <"$work/days.csv" | grep -q 'last.xml,"2",* ' || fail "a total comes from nowhere: $(tr '\r' ' ' <"$work/days.csv")"
tells "totals of 'last.xml'.*: sum"

# A filled form on the screen has no answers for others: none that it has locked, and no price that a script has put there.
expect 0 '' resources/letter.pdf draw Tx count 1 300,400 draw Tx gift 1 300,350 draw Tx price 1 300,300 draw Tx sum 1 300,250 script '
    const price = getField("price"); price.defaultValue = price.value = "10"; price.readonly = true;
    getField("count").setAction("Validate", "if (event.value == 3) getField(\"price\").value = 5");
    getField("sum").setAction("Calculate", "event.value = getField(\"count\").value * getField(\"price\").value"
        + " + Number(getField(\"gift\").value)")' save "$work/gift.pdf"
expect 0 '^sum	text	22$' "$work/gift.pdf" type gift 7 type count 3 save "$work/half.pdf" fields
expect 0 '' "$work/gift.pdf" type gift 7 type count 1 script '
    for (const name of ["count", "gift", "price", "sum"]) getField(name).readonly = true' save "$work/closed.pdf"
printf 'count\n2\n' >"$work/count.txt"
for form in half closed; do
    open=$work/$form.pdf merge 0 "$work/gift.csv" "$work"/{count.txt,$form.pdf}
    tr '\r' '\n' <"$work/gift.csv" | grep -q 'count.txt,"2",\(""\)*,"10","20"' || fail "an answer counts for others: $(tr '\r' '\n' <"$work/gift.csv")"
done
printf 'count\tgift\n2\t1\n1\t1\n2\t1\n' >"$work/count.txt"
merge 0 "$work/gift.csv" "$work"/{count.txt,gift.pdf}
tells "3 answers, such as 'count.txt/#1', lack their totals.*: sum\.$"
printf 'count\tgift\n0\t0\n' >"$work/count.txt" # who has ordered nothing has a total, too
merge 0 "$work/gift.csv" "$work"/{count.txt,gift.pdf}
tr '\r' '\n' <"$work/gift.csv" | grep -q 'count.txt,"0","0","10","0"' || fail "a total of 0 is missing: $(tr '\r' '\n' <"$work/gift.csv")"

# A word that a button doesn't know leaves it as the form begins, and not as the answer above has it.
expect 0 '' resources/letter.pdf draw CheckBox cover 1 30,400 draw Tx who 1 300,400 draw Tx sum 1 300,300 script '
    getField("sum").setAction("Calculate", "event.value = getField(\"cover\").value == \"Off\" ? 40 : 50")' save "$work/cover.pdf"
printf 'who\tcover\nAnn\tYes\nBob\tx\nCem\t-\nDee\t\n' >"$work/cover.txt"
merge 0 "$work/cover.csv" "$work"/{cover.txt,cover.pdf}
[ "$(tr '\r' '\n' <"$work/cover.csv" | grep -oE '"[A-Z][a-z]{2}","[45]0"' | tr -d '\n')" = '"Ann","50""Bob","40""Cem","40""Dee","40"' ] ||
    fail "an answer has another one's total: $(tr '\r' '\n' <"$work/cover.csv")"
tells 'cover.txt/#2: .*did not take these values.*: cover (x)\.'
grep -q '"Off","Dee"' "$work/cover.csv" || fail 'a box without a tick is told in two ways'

# What data lack is as the form begins, and its totals are calculated of that, also where they stay as they begin.
expect 0 '' resources/letter.pdf draw Tx who 1 30,400 draw Tx fee 1 300,400 draw Tx gift 1 300,350 draw Tx total 1 300,300 \
    draw Tx town 1 300,250 draw CheckBox news 1 300,200 script '
    getField("total").setAction("Calculate", "event.value = Number(getField(\"fee\").value) + Number(getField(\"gift\").value)")
    for (const [name, value] of [["fee", "45"], ["total", "45"], ["town", "Graz"], ["news", "On"]])
        getField(name).defaultValue = getField(name).value = value' save "$work/fee.pdf"
echo "<xfdf xmlns='http://ns.adobe.com/xfdf/'><f href='fee.pdf'/><fields><field name='who'><value>Ann</value></field></fields></xfdf>" >"$work/fee.xfdf"
printf 'who\tgift\nBob\t0\nCem\t5\n' >"$work/fee.txt"
open=$work/fee.pdf merge 0 "$work/fee.csv" "$work"/fee.{txt,xfdf}
[ "$(tr '\r' '\n' <"$work/fee.csv" | grep -o '"[A-Z].*' | tr '\n' ' ')" = '"Bob","45","0","45","Graz","On" "Cem","45","5","50","Graz","On" "Ann","45",,"45","Graz","On" ' ] ||
    fail "data lack what their form begins with: $(tr '\r' '\n' <"$work/fee.csv")"
! grep -q 'stay as\|again' "$work/err" || fail "a total that nobody has sent is said to be: $(cat "$work/err")"
# Some programs leave out a box without its tick, and texts name no form: another version may lack the fields.
tells 'fee.xfdf: .*begins with: news (On)\.' 'fee.txt/#1: .*begins with: fee (45), news (On), town (Graz)\.'
expect 0 '' "$work/fee.pdf" import "$work/fee.xfdf"
grep -q 'keep their values: news (On)\.' "$work/err" || fail 'nobody hears of a tick that may not have been given'

# A viewer without scripts leaves the price of the former choice. What people may have written themselves stays.
expect 0 '' resources/letter.pdf draw ComboBox fruit 1 30,400 draw Tx price 1 300,400 draw Tx sum 1 300,300 script '
    getField("fruit").setItems([["Apple", "a"], ["Berry", "b"]])
    getField("fruit").setAction("Validate", "app.alert(event.value); getField(\"price\").value = event.value == \"Berry\" ? 20 : 10")
    getField("sum").setAction("Calculate", "event.value = 2 * getField(\"price\").value")' type fruit Berry type fruit Apple save "$work/open.pdf" \
    script 'getField("price").readonly = true' save "$work/locked.pdf"
for form in open locked; do expect 0 '' --no-scripts "$work/$form.pdf" type fruit Berry save "$work/$form-berry.pdf"; done
merge 0 "$work/fruit.csv" "$work"/{open,locked}-berry.pdf
[ "$(tr '\r' '\n' <"$work/fruit.csv" | grep -o '"b".*' | tr '\n' ' ')" = '"b","20","40" "b","10","20" ' ] ||
    fail "the price is not that of the item: $(tr '\r' '\n' <"$work/fruit.csv")"
tells "'locked-berry.pdf' again, .*: price (10), sum (20)\.$" "other amounts than 'open-berry.pdf' has .*: price (10)\.$"
! grep -q 'The form says' "$work/err" || fail 'a script that is only tried speaks'

# So it does with what a click sets. Who opens that hears of it, and with his first entry it is set.
expect 0 '' "$work/locked.pdf" draw CheckBox bag 1 30,200 draw Tx deposit 1 300,200 script '
    getField("bag").setAction("MouseUp", "getField(\"deposit\").value = event.target.isBoxChecked(0) ? 5 : 1")
    getField("deposit").readonly = true' press bag press bag save "$work/bag.pdf"
expect 0 '' --no-scripts "$work/bag.pdf" press bag save "$work/with-bag.pdf"
merge 0 "$work/bag.csv" "$work/with-bag.pdf"
tells "'with-bag.pdf' again, .*: deposit (1)\.$"
expect 0 '' "$work/with-bag.pdf" type fruit Berry fields
grep -q 'as another program has left them: deposit (1)\.' "$work/err" || fail 'nobody hears of an old deposit'
grep -q '^deposit.*5$' "$work/out" || fail "the deposit stays that of another choice: $(cat "$work/out")"
printf 'bag\nYes\n' >"$work/bag.txt"
expect 0 '^deposit.*5$' "$work/bag.pdf" import "$work/bag.txt" fields

# Nor does the form of a stranger ask to reach anything while it is read.
expect 0 '' resources/letter.pdf draw Tx sum 1 300,300 script '
    getField("sum").setAction("Calculate", "app.launchURL(\"http://a.example\")")' save "$work/asks.pdf"
merge 0 "$work/asks.csv" "$work/asks.pdf"
! grep -q 'wants to reach' "$work/err" || fail 'a form that is only read asks to reach a server'

# Items and their codes may have commas of their own, and other programs write them in small letters. A word that the list
# lacks is named.
expect 0 '' resources/letter.pdf draw ListBox where 1 30,400 draw ComboBox town 1 30,300 draw Tx sum 1 300,300 script '
    getField("where").multipleSelection = true
    getField("where").setItems([["Bonn", "b"], ["Bonn, West", "b,w"], ["West", "w"], ["Hamm", "h"]])
    getField("town").setItems(["Paris", "Évry"])
    getField("sum").setAction("Calculate", "event.value = {Paris: 20, Évry: 30}[getField(\"town\").value]")' save "$work/town.pdf"
for chosen in 'b,w,h' 'Bonn, West,Hamm' 'b\,w,h'; do
    printf 'town\twhere\névry\t%s\n' "$chosen" >"$work/town.txt"
    expect 0 '^b,w;h Évry$' "$work/town.pdf" import "$work/town.txt" \
        script 'getField("where").value.join(";") + " " + getField("town").value'
    merge 0 "$work/town.csv" "$work"/town.{txt,pdf}
    tr '\r' '\n' <"$work/town.csv" | grep -q '"b,w,h","Évry","30"$' || fail "$chosen: $(tr '\r' '\n' <"$work/town.csv")"
done
printf 'town\twhere\nÉvrys\th\n' >"$work/town.txt"
merge 0 "$work/town.csv" "$work"/town.{txt,pdf}
tells 'town.txt: .*did not take these values.*: town (Évrys)\.'

# A damaged field costs the others nothing; a value holds over stale rich text; paragraphs stay apart.
sed -i 's/V(one two.rthree)/V(newer)/; s|/Fields\[|&<</T(untyped)/Subtype/Widget/V(x)>>|' "$work/raw.pdf"
qpdf --no-warn --warning-exit-0 "$work/raw.pdf" "$work/stale.pdf"
echo '<f><r><body xmlns="http://www.w3.org/1999/xhtml"><p>a<span style="xfa-spacerun:yes">&#160; </span><b>b</b></p>
    <p>c</p></body></r></f>' >"$work/rich.xml"
while read -r input cell; do
    merge 0 "$work/cell.csv" "$input" </dev/null
    tr '\n' '|' <"$work/cell.csv" | grep -qF ",\"$cell\"" || fail "$input does not give $cell"
done <<EOF
$PWD/$forms/no-type.pdf two
$work/stale.pdf newer
$work/rich.xml a  b|c
EOF
merge 1 "$work/cell.csv" "$PWD/$forms/loop.pdf" "$work/stale.pdf"
tells "loop.pdf: The form's fields are not in a proper order"

# Data hold the items of a list, too, where that takes them from there. No other version of the form has written them.
cat >"$work/school.xdp" <<'EOF'
<xdp:xdp xmlns:xdp="http://ns.adobe.com/xdp/"><template xmlns="http://www.xfa.org/schema/xfa-template/3.3/"><subform name="f" layout="tb">
<pageSet><pageArea><contentArea w="500pt" h="700pt"/><medium short="595pt" long="842pt"/></pageArea></pageSet>
<field name="at"><ui><choiceList/></ui><bindItems ref="$record.school[*]" labelRef="name" valueRef="id"/></field>
<field name="year"><ui><choiceList/></ui><items><text>First</text></items><items save="1"><text>1</text></items></field>
<field name="fee"><ui><numericEdit/></ui><calculate><script>year * 10</script></calculate></field>
</subform></template><xfa:datasets xmlns:xfa="http://www.xfa.org/schema/xfa-data/1.0/"><xfa:data>
<f><school><id>7</id><name>Hill</name></school><school><id>8</id><name>Lake</name></school></f></xfa:data></xfa:datasets></xdp:xdp>
EOF
python3 "$forms/xfa/to_pdf.py" "$work/school.xdp" "$work/school.pdf" --needs-rendering
expect 0 '' "$work/school.pdf" choose 'f[0].at[0]' Lake choose 'f[0].year[0]' First save "$in/pupil.pdf"
expect 0 '' "$in/pupil.pdf" export "$in/pupil.xml"
merge 0 "$work/pupils.csv" "$in"/pupil.{pdf,xml}
grep 'another version' "$work/err" && fail 'its own data are taken for those of another version'
LC_ALL=C sed 's,/XFA ,/XFA () /XXX ,' "$in/pupil.pdf" >"$work/lost.pdf"
merge 1 "$work/pupils.csv" "$in/pupil.xml" "$work/lost.pdf"
tells 'lost.pdf: The form packets .* are damaged'

# The price of what somebody has chosen is none of the form's own: it reads XML of other choices, too.
cat >"$work/fruit.xdp" <<'EOF'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.6/"><subform name="f" layout="tb">
<pageSet><pageArea><contentArea w="500pt" h="700pt"/><medium short="595pt" long="842pt"/></pageArea></pageSet>
<field name="kind"><ui><choiceList/></ui><items><text>Apples</text><text>Pears</text></items><items save="1"><text>1</text><text>2</text></items>
<event activity="exit"><script contentType="application/x-javascript">price.rawValue = 10 * this.rawValue</script></event></field>
<field name="price" access="readOnly"><ui><numericEdit/></ui><value><decimal/></value></field></subform></template></xfa>
EOF
python3 "$forms/xfa/to_pdf.py" "$work/fruit.xdp" "$work/fruit.pdf"
expect 0 '' "$work/fruit.pdf" choose 'f[0].kind[0]' Pears export "$work/pears.xml"
expect 0 '' "$work/fruit.pdf" choose 'f[0].kind[0]' Apples save "$work/apples.pdf"
merge 0 "$work/fruit.csv" "$work"/{apples.pdf,pears.xml}
! grep -q 'another version' "$work/err" || fail "an answer is said to come from another version: $(<"$work/err")"
echo '<f><kind>2</kind><price>20</price><note/></f>' >"$work/noted.xml" # last year's form has one field more
merge 0 "$work/fruit.csv" "$work"/{apples.pdf,pears.xml,noted.xml}
tells 'stand for other items: f.kind\. .*: noted.xml\.'

# Where a text of last year is a list now, and a list a number, data of last year's form say what its file says.
expect 0 '' "$sample" draw Tx plan 1 300,400 draw ListBox room 1 300,300 script "getField('plan').multiline = true;
    getField('room').multipleSelection = true; getField('room').setItems([['Barn', 1], ['Loft', 2], ['Hall', 3]])" save "$work/last.pdf"
expect 0 '' "$sample" draw ListBox plan 1 300,400 draw Tx room 1 300,300 script "getField('plan').setItems(['Sew', 'Cook']);
    ['Format', 'Keystroke'].forEach(on => getField('room').setAction(on, 'AFNumber_' + on + '(0, 2, 0, 0, \"\", true)'))" save "$work/next.pdf"
expect 0 '' "$work/last.pdf" type plan $'From May\nor later' choose room Loft add room Hall save "$in/year.pdf"
expect 0 '' "$in/year.pdf" export "$in/year.fdf" export "$in/year.xfdf" export "$in/year.xml" export "$in/year.txt"
merge 0 "$work/years.csv" "$work"/{last,next}.pdf "$in"/year.{pdf,fdf,xfdf,xml,txt}
[ "$(tr '\r' '\n' <"$work/years.csv" | grep -c '"Loft,Hall"')" = 5 ] && [ "$(tr '\r' '\n' <"$work/years.csv" | grep -c '"From May$')" = 5 ] ||
    fail "data are read by another form: $(<"$work/years.csv")"

# A table without some of the fields, which says in words what was chosen, gets no codes for them.
expect 0 '' "$sample" draw ComboBox bed 1 300,400 script "getField('bed').setItems([['Barn', 1], ['Loft', 2]])" save "$work/beds1.pdf" \
    script "getField('bed').setItems([['Loft', 1], ['Hall', 2]])" save "$work/beds2.pdf"
printf 'name\tbed\nAnn\tLoft\nBob\tHall\n' >"$work/beds.txt"
merge 0 "$work/beds.csv" "$work"/beds{1,2}.pdf "$work/beds.txt"
grep -q '"Ann".*"Loft"' "$work/beds.csv" && grep -q '"Bob".*"Hall"' "$work/beds.csv" || fail "words become codes: $(<"$work/beds.csv")"

[ -z "$(ls -A "$TMPDIR")" ] || fail "temporary files stay: $(ls -A "$TMPDIR")"
finish
