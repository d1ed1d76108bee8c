#!/usr/bin/env bash
# XFA forms keep what was entered where files, data and paper part from each other.
. pellumo/app/testing.sh
. pellumo/app/xfa_testing.sh

# Data that can't be meant for the form leave it as it is; an empty record empties it.
form person "<field name='who'/><field name='given-name'/>" '<who>Ann</who><unbound/>'
while IFS='	' read -r content who; do
    echo "$content" >"$work/data.xml"
    if [ "$who" = refused ]; then
        expect 1 'holds no data for the form' "$work/person.pdf" import "$work/data.xml"
    else
        expect 0 "^f\[0\].who\[0\]	text	$who\$" "$work/person.pdf" import "$work/data.xml" fields
    fi
done <<END
<html><body><who>x</who></body></html>	refused
<f><other>x</other></f>	refused
<list><f><who>x</who></f></list>	refused
<f><page><who>x</who></page></f>	refused
<f><unbound>x</unbound></f>	
<f><given-name>x</given-name></f>	
<g><who>Joe</who></g>	Joe
<f who='Jane'/>	Jane
<f/>	
END

# The form's own export comes back without a word, also into a state with fewer rows.
form rows "<subform name='row'><occur min='0' max='-1'/><field name='a'/></subform>$(button new '_row.insertInstance(1, 1)')" \
    '<row><a>1</a></row><row><a>2</a></row>' --dynamic
expect 0 '' "$work/rows.pdf" press 'f[0].new[0]' export "$work/rows.xml"
expect 0 '^f\[0\].row\[2\].a\[0\]	text	2$' "$work/rows.pdf" import "$work/rows.xml" fields
[ -s "$work/err" ] && fail 'a value that has moved on is said to be lost'

# It says that a row was taken out. Data that others have made say nothing of rows.
form emptied "<subform name='row'><occur min='0' initial='1' max='-1'/><field name='a'/></subform><field name='b'/>$(button del '_row.count = 0')" '' --dynamic
echo '<f><b>1</b></f>' >"$work/prefilled.xml"
expect 0 '' "$work/emptied.pdf" type 'f[0].b[0]' 1 press 'f[0].del[0]' save "$work/less.pdf" export "$work/rows.xml"
for form in emptied less; do
    expect 0 '' "$work/$form.pdf" import "$work/rows.xml" fields
    grep -q row "$work/out" && fail "$form: a row that was taken out comes back"
    expect 0 '^f\[0\].row\[0\].a' "$work/$form.pdf" import "$work/prefilled.xml" fields
done

# Rows that come into an empty table are on pages that were written before, and in the saved file.
form blank "<subform name='row'><occur min='0' max='-1'/><field name='a' w='80pt' h='20pt'/></subform>$(button load \
    "xfa.record.loadXML('&lt;f>&lt;row>&lt;a>5&lt;/a>&lt;/row>&lt;/f>', 1, 1); xfa.form.remerge()" \
    | sed 's|<script>|<script contentType="application/x-javascript">|')" '' --needs-rendering
echo '<f><row><a>5</a></row></f>' >"$work/data.xml"
for words in "import $work/data.xml" 'press f[0].load[0]'; do
    expect 0 '' "$work/blank.pdf" $words save "$work/filled.pdf"
    holds "$work/filled.pdf" 'f[0].row[0].a[0]	text	5'
done

# Dates and items may stand in the data as the fields show them, and are reckoned with. What is no
# date is named, and so is a year in the place of a day.
form shown "<field name='on' locale='de_DE'><ui><dateTimeEdit/></ui><value><date/></value></field>
    <field name='next'><calculate><script>Date2Num(on, \"YYYY-MM-DD\") + 1</script></calculate></field>
    <field name='year' locale='de_DE'><ui><dateTimeEdit/></ui><value><date/></value><format><picture>date{YYYY}</picture></format></field>
    <field name='kind'><ui><choiceList/></ui><items><text>Hotel</text></items><items save='1'><text>h</text></items></field>" ''
echo '<f><on>28.12.2026</on><kind>Hotel</kind></f>' >"$work/data.xml"
expect 0 '^f\[0\].next\[0\]	text	46384$' "$work/shown.pdf" import "$work/data.xml" fields save "$work/stored.pdf"
[ "$(data "$work/stored.pdf" 'concat(//on, //kind)')" = 2026-12-28h ] || fail "what is shown is stored: $(cat "$work/data.xml")"
form french "<field name='on' locale='fr_FR'><ui><dateTimeEdit/></ui><value><date/></value></field>
    <field name='next'><calculate><script>Date2Num(on, \"YYYY-MM-DD\") + 1</script></calculate></field>" ''
for text in 28-12-2026 '28 12 2026' '28 déc 2026' 'December 28th, 2026' 'Montag, 28. Dez. 2026'; do
    echo "<f><on>$text</on></f>" >"$work/data.xml"
    expect 0 '^f\[0\].next\[0\]	text	46384$' "$work/french.pdf" import "$work/data.xml" fields
done
for text in soon 1999 310504; do
    echo "<f><on>$text</on><year>1999</year></f>" >"$work/data.xml"
    expect 0 "^f\[0\].on\[0\]	text	$text$" "$work/shown.pdf" import "$work/data.xml" fields
    grep -q "no dates or times.*: on ($text)\. " "$work/err" || fail "nobody hears of $text in a date field: $(cat "$work/err")"
done

# What the form says of a value or a sum stops neither a click nor an import, nor that its data open it.
form strict "<field name='v'><validate scriptTest='error'><script>\$ &lt; 25</script><message><text
    name='scriptTest'>Too many</text></message></validate></field>
    <field name='ok'><ui><checkButton/></ui><items><text>1</text><text>0</text></items><validate scriptTest='error'>
    <script>v &lt; 25</script><message><text name='scriptTest'>Not now</text></message></validate></field>" '<v>30</v>' --dynamic
echo '<f><v>30</v></f>' >"$work/data.xml"
"$program" "$work/strict.pdf" import "$work/data.xml" press 'f[0].ok[0]' save "$work/kept.pdf" >"$work/out" 2>"$work/err"
[ $? -eq 1 ] && grep -q 'Too many' "$work/err" && grep -q 'Not now' "$work/err" || fail 'nobody hears of the tests'
holds "$work/kept.pdf" 'f[0].v[0]	text	30' 'f[0].ok[0]	checkbox	1'
"$program" "$work/kept.pdf" export "$work/kept.xdp" >"$work/out" 2>&1
for form in "$work/kept.xdp" "$work/strict.pdf import $work/kept.xdp"; do
    "$program" $form fields >"$work/out" 2>"$work/err"
    grep -q '^f\[0\].v\[0\]	text	30$' "$work/out" || fail "$form: $(cat "$work/err")"
done

# A form that is drawn live has no fields for FDF and the like, and says so.
form live "<field name='who' w='80pt' h='20pt'/>" '<who>Ann</who>' --dynamic
echo "%FDF-1.2
1 0 obj <</FDF <</F (live.pdf) /Fields [<</T (f[0].who[0]) /V (Joe)>>]>> >> endobj
trailer <</Root 1 0 R>>" >"$work/live.fdf"
printf 'f[0].who[0]\nJoe\n' >"$work/live.txt"
expect 1 'XDP and XML only' "$work/live.fdf" fields
for script in "importAnFDF('$work/live.fdf')" "importTextData('$work/live.txt', 0)" \
    "exportAsFDF({cPath: '$work/new.fdf'})" "exportAsXFDF({cPath: '$work/new.xfdf'})" \
    "exportAsText({cPath: '$work/new.txt'})"; do
    "$program" "$work/live.pdf" answer Allow script "$script" >"$work/out" 2>"$work/err" \
        && fail "$script works in a live form"
    grep -q 'XDP and XML only' "$work/err" || fail "$script does not say why not"
done
ls "$work"/new.* >"$work/out" 2>&1 && fail 'an export without fields is written'

# Of a form that isn't interactive, other viewers may prefer the data: what was typed is there, too,
# and the rest stays as it is.
form still "<field name='who'/><field name='ok'><ui><checkButton/></ui><items><text>yes</text></items></field>
    <field name='born'><ui><dateTimeEdit/></ui><format><picture>DD.MM.YYYY</picture></format><value><date/></value></field>
    <field name='sum'><calculate><script>1</script></calculate></field><field name='other'/>" \
    '<who>Ann</who><other>kept</other>'
sed -i 's,<interactive>1<,<interactive>0<,' "$work/still.pdf"
expect 0 '' "$work/still.pdf" type 'f[0].who[0]' Joe press 'f[0].ok[0]' type 'f[0].born[0]' 05.06.2021 save "$work/told.pdf"
[ "$(data "$work/told.pdf" 'concat(//who, //ok, //born, //other, count(//f/*))')" = Joeyes2021-06-05kept4 ] \
    || fail "the data has not what was typed: $(cat "$work/data.xml")"
holds "$work/told.pdf" 'f[0].who[0]	text	Joe' 'f[0].other[0]	text	' 'f[0].sum[0]	text	'
# So it is before that, for those who export the data and for scripts.
expect 0 '' "$work/still.pdf" type 'f[0].who[0]' Joe script 'console.println(xfa.datasets.saveXML())' \
    type 'f[0].other[0]' Jim export "$work/told.xml"
grep -q '>Joe<' "$work/err" || fail 'a script reads data without what was typed'
[ "$(tr -d '\n' <"$work/told.xml" | grep -c '>Joe<.*>Jim<')" = 1 ] || fail "the exported data has not what was typed: $(cat "$work/told.xml")"
/usr/bin/python3 - "$work/still.pdf" "$work/else.pdf" <<'END'
import sys, pikepdf
pdf = pikepdf.open(sys.argv[1])
def fill(fields, path=''):
    for field in fields:
        name = path + str(field.get('/T', ''))
        if name.endswith('who[0]'):
            field.V = pikepdf.String('Eve')
        fill(field.get('/Kids', []), name + '.')
fill(pdf.Root.AcroForm.Fields)
pdf.save(sys.argv[2])
END
expect 0 '' "$work/else.pdf" export "$work/else.xml"
grep -q '>Eve<' "$work/else.xml" || fail 'what another program has typed is not exported'
# Imported data are in the fields, also in the second of two rows, and can be taken back.
form rows "<subform name='row'><field name='n'/></subform><subform name='row'><field name='n'/></subform>" ''
sed -i 's,<interactive>1<,<interactive>0<,' "$work/rows.pdf"
expect 0 '' "$work/rows.pdf" type 'f[0].row[1].n[0]' two export "$work/rows.xml"
expect 0 '^f\[0\].row\[1\].n\[0\]	text	two$' "$work/rows.pdf" import "$work/rows.xml" fields
expect 0 '^f\[0\].row\[0\].n\[0\]	text	one$' "$work/rows.pdf" type 'f[0].row[0].n[0]' one \
    import "$work/rows.xml" menu Undo fields
sed -i 's,xfa:datasets,xfa:nothings,g; s,(datasets),(nothings),' "$work/rows.pdf"
expect 1 'no data yet' "$work/rows.pdf" export "$work/none.xml"

# Scripts of older forms may change their template, and those of newer ones not.
form change "<field name='a'/>$(button say '$host.messageBox("Hi")')$(button go 'xfa.template.f.a.h = "1in"; a.rawValue = "changed"' \
    | sed 's,<script>,<script contentType="application/x-javascript">,')" ''
expect 0 '^f\[0\].a\[0\]	text	$' "$work/change.pdf" press 'f[0].go[0]' press 'f[0].say[0]' fields
grep -q 'The form says: Hi' "$work/err" || fail 'what a form says passes for a message of the program'
sed -i s,xfa-template/3.6,xfa-template/2.4, "$work/change.xdp"
python3 "$xfa/to_pdf.py" "$work/change.xdp" "$work/change.pdf"
expect 0 '^f\[0\].a\[0\]	text	changed$' "$work/change.pdf" press 'f[0].go[0]' fields

# Old versions kept the values of plain fields in XFA data, without any form.
cat >"$work/old.pdf" <<END
%PDF-1.5
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R] /XFA 5 0 R>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 300 300] /Annots [4 0 R]>> endobj
4 0 obj <</Type /Annot /Subtype /Widget /P 3 0 R /FT /Tx /T (who) /DA (/Helv 10 Tf 0 g) /Rect [10 250 210 270]>> endobj
5 0 obj <</Length 180>> stream
<xdp:xdp xmlns:xdp="http://ns.adobe.com/xdp/"><xfa:datasets xmlns:xfa="http://www.xfa.org/schema/xfa-data/1.0/"><PeluformData><fields><who>Ann</who></fields></PeluformData></xfa:datasets></xdp:xdp>
endstream endobj
trailer <</Size 6 /Root 1 0 R>>
END
expect 0 '^who	text	Ann$' "$work/old.pdf" fields script this.dirty save "$work/plain.pdf"
grep -qx false "$work/out" || fail 'taking over old data is a change'
qpdf --qdf --object-streams=disable "$work/plain.pdf" - | grep -q PeluformData && fail 'the old data are still there'

# What another program has written into the fields alone gives way to the data, but not without a word.
form given "<field name='who'><caption><value><text>Guest</text></value></caption></field><field name='n'><ui><numericEdit/></ui><value><decimal/></value></field>
    <field name='sum'><calculate><script>n * 2</script></calculate></field>" '<who>Ann</who><n>1234.5</n>'
expect 0 '' "$work/given.pdf" type 'f[0].who[0]' Joe save "$work/ours.pdf"
LANG=de_DE.UTF-8 "$program" "$work/ours.pdf" fields >"$work/out" 2>"$work/err"
[ -s "$work/err" ] && fail 'our own values are said to give way'
qpdf --qdf --object-streams=disable "$work/ours.pdf" "$work/theirs.pdf"
sed -i 's,/V (Joe),/V (Max),' "$work/theirs.pdf"
expect 0 '^f\[0\].who\[0\]	text	Joe$' "$work/theirs.pdf" fields
grep -q 'type it again: Guest (Max)\.$' "$work/err" || fail 'nobody is told of the value that gives way'

# What can't be done says why.
form full "<subform name='row'><occur max='1'/><field name='a'/></subform>
    <field name='send'><ui><button/></ui><event activity='click'><submit format='xml'/></event></field>" \
    '<row><a>1</a></row><row><a>2</a></row>'
"$program" "$work/full.pdf" type 'f[0].row[1].a[0]' 3 >"$work/out" 2>"$work/err" && fail 'there is a row too many'
grep -q 'room for 1 of "row"' "$work/err" || fail 'nobody is told why a row can not be made'
"$program" "$work/full.pdf" press 'f[0].send[0]' >"$work/out" 2>"$work/err" && fail 'nothing is sent, which is no failure'
grep -q 'no address to send' "$work/err" || fail 'nobody is told that there is no address'
for away in 'ftp://example.org/x can be submitted only' 'data:text/plain,x nothing can be sent'; do
    form away "<field name='send'><ui><button/></ui><event activity='click'><submit format='xml' target='${away%% *}'/></event></field>" ''
    "$program" "$work/away.pdf" answer Allow press 'f[0].send[0]' >"$work/out" 2>"$work/err"
    [ $? -eq 1 ] && grep -q "${away#* }" "$work/err" || fail 'nothing is sent, and nobody is told'
done

# Lists and numbers are told alike, whoever draws the pages.
for kind in '' --dynamic; do
    form told "<field name='colours' w='80pt' h='60pt'><ui><choiceList open='multiSelect'/></ui><items><text>Red</text>
        <text>Blue</text></items><items save='1' presence='hidden'><text>r</text><text>b</text></items></field>
        <field name='price' w='80pt' h='20pt'><ui><numericEdit/></ui><format><picture>z,zz9.99</picture></format>
        <value><decimal/></value></field>" \
        '<colours><value>r</value><value>b</value></colours><price>10.5</price>' $kind
    expect 0 '^f\[0\].colours\[0\]	list	r, b$' "$work/told.pdf" fields accessible
    grep -q 'text field	.*price.*	10.50	' "$work/out" || fail "the price is not heard as it is shown: $kind"
done
grep -q '	colours	Red, Blue	' "$work/out" || fail 'a list tells codes'

# A form whose pages can't be made, and that has no fields beside them, is no form without fields.
form broken "<nothing/><field name='a'/>" '' --dynamic
"$program" "$work/broken.pdf" fields >"$work/out" 2>"$work/err" && fail 'a form without its fields is a good one'
grep -q "can't be shown or filled in" "$work/err" || fail 'nobody hears that a form has lost its fields'
# Its author hears in which field his slip is.
for slip in '"para"|<para/><para/>|"f\[0\].b\[0\]" has one already' '"tip"|<tip/>|It is in "f\[0\].b\[0\]"'; do
    IFS='|' read -r element content place <<<"$slip"
    form slip "<field name='a'/><field name='b'>$content</field>" '' --dynamic
    "$program" "$work/slip.pdf" fields >"$work/out" 2>"$work/err"
    grep -q "$element" "$work/err" && grep -q "$place" "$work/err" || fail "nobody hears where $element is"
done
# Nor is one that can't even be read.
sed 's|</subform>|</subforn>|' "$work/broken.pdf" >"$work/unreadable.pdf"
"$program" "$work/unreadable.pdf" fields >"$work/out" 2>"$work/err" && fail 'an unreadable form is a good one'
expect 0 '' "$work/told.pdf" save "$work/unreadable.pdf"
[ ! -s "$work/err" ] || fail 'the file that is replaced is told'

# Where the data have nothing, what it has written there is kept. A field that it has emptied is told, too, and so is a
# price that nobody may fill in.
for kind in '' --written; do
    form lent "<field name='who' w='80pt' h='20pt'/><field name='ok' w='80pt' h='20pt'><ui><checkButton/></ui>
        <items><text>1</text><text>0</text></items></field><field name='note' w='80pt' h='20pt'/>
        <field name='fee' w='80pt' h='20pt' access='readOnly'><value><decimal>40</decimal></value></field>" '<note>kept</note>' $kind
    expect 0 '' "$work/lent.pdf" save "$work/ours.pdf"
    echo '%FDF-1.2
1 0 obj <</FDF <</Fields [<</T (f[0]) /Kids [<</T (who[0]) /V (Max)>> <</T (ok[0]) /V /1>> <</T (note[0]) /V ()>> <</T (fee[0]) /V (4)>>]>>]>> >> endobj
trailer <</Root 1 0 R>>' >"$work/theirs.fdf"
    pdftk "$work/ours.pdf" fill_form "$work/theirs.fdf" output "$work/theirs.pdf"
    expect 0 '^f\[0\].who\[0\]	text	Max$' "$work/theirs.pdf" fields save "$work/taken.pdf"
    grep -q 'type it again: f\[0\].note\[0\] (empty)\.$' "$work/err" || fail "$kind: nobody is told of the emptied field"
    grep -q 'nobody may fill in.*: f\[0\].fee\[0\] (4)\.$' "$work/err" || fail "$kind: nobody is told of another price"
    [ "$(data "$work/taken.pdf" 'concat(//who, //ok, //note, //fee)')" = Max1kept40 ] || fail "$kind: $(cat "$work/data.xml")"
    "$program" "$work/taken.pdf" fields >"$work/out" 2>"$work/err"
    [ -s "$work/err" ] && fail "$kind: it is told again"
    # Flattened, the pages are all that there is.
    pdftk "$work/ours.pdf" fill_form "$work/theirs.fdf" output "$work/flat.pdf" flatten
    expect 0 '' "$work/flat.pdf" fields
    [ ! -s "$work/out" ] && grep -q 'no fields any more' "$work/err" || fail "$kind: a flattened form can be filled in"
    "$program" "$work/lent.pdf" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/flat.pdf" click btn1 \
        answer "$work/all.csv" click OK click btn2 >"$work/out" 2>"$work/err"
    grep -q 'it may be a print' "$work/err" || fail "$kind: a spreadsheet is silent about a flattened form"
done

# Its line ends are those of a rich text, too.
form lines "<field name='a' w='80pt' h='40pt'><ui><textEdit multiLine='1' allowRichText='1'/></ui>
    <value><exData contentType='text/html'/></value></field>" '' --written
expect 0 '' "$work/lines.pdf" save "$work/ours.pdf"
for end in '\r' '\n' '\r\n'; do
    echo "%FDF-1.2
1 0 obj <</FDF <</Fields [<</T (f[0]) /Kids [<</T (a[0]) /V (One${end}Two)>>]>>]>> >> endobj
trailer <</Root 1 0 R>>" >"$work/theirs.fdf"
    pdftk "$work/ours.pdf" fill_form "$work/theirs.fdf" output "$work/theirs.pdf"
    for file in theirs taken; do
        expect 0 '^f\[0\].a\[0\]	text	One\\nTwo$' "$work/$file.pdf" fields save "$work/taken.pdf"
        [ -s "$work/err" ] && fail "$end: $file: $(cat "$work/err")"
    done
done
printf '<f><a>One\nTwo</a></f>' >"$work/data.xml"
python3 "$xfa/to_pdf.py" "$work/lines.xdp" "$work/lines.pdf" --needs-rendering
expect 0 '^f\[0\].a\[0\]	text	One\\nTwo$' "$work/lines.pdf" import "$work/data.xml" fields

# A picture gives way to pictures alone.
picture=iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAIAAAB7QOjdAAAADUlEQVR4nGP4zwAE/wEHAAH/4iOeWQAAAABJRU5ErkJggg==
form picture "<field name='p' w='80pt' h='80pt'><ui><imageEdit/></ui></field>" "<p>$picture</p>" --dynamic
echo 'no picture' >"$work/text.png"
"$program" "$work/picture.pdf" answer "$work/text.png" press 'f[0].p[0]' >"$work/out" 2>"$work/err" \
    && fail 'a text is a picture'
grep -q 'keeps its picture.*"text.png"' "$work/err" || fail 'nobody is told of the file that is no picture'
base64 -d <<<$picture >"$work/good.png"
expect 0 '' "$work/picture.pdf" answer "$work/good.png" press 'f[0].p[0]'

# What imported data leave empty or don't fit into is told. So is an edit that is refused as it is stored.
form misfit "<field name='a'><value><text maxChars='3'/></value></field><field name='b'/><field name='c'/>
    <field name='d'><ui><dateTimeEdit/></ui><value><date/></value></field>
    <field name='e'><ui><checkButton/></ui><items><text>1</text></items></field>
    <field name='g'><ui><choiceList open='multiSelect'/></ui><items><text>1</text><text>2</text></items></field>" \
    '<b>old</b><c>old</c><g><value>1</value></g>'
printf '<f><a>long</a><b>one&#13;&#10;two</b><e>maybe</e><g><value>2</value></g></f>' >"$work/data.xml"
"$program" "$work/misfit.pdf" import "$work/data.xml" show 'f[0].b[0]' >"$work/out" 2>"$work/err"
[ "$? $(cat "$work/out")" = '1 one\ntwo' ] || fail 'the imported line end'
for text in 'too long for their fields: a (long)' 'stands for: e (maybe)' 'is gone: c (old).'; do
    grep -qF "$text" "$work/err" || fail "not told: $text"
done
"$program" "$work/misfit.pdf" edit 'f[0].d[0]' 31.02.19 save "$work/saved.pdf" >"$work/out" 2>"$work/err" \
    && fail 'a refused edit is no failure'
[ -s "$work/saved.pdf" ] || fail 'nothing is saved beside a refused edit'

# What no data can hold stays when data are imported, and what is reckoned from it follows. It is named, since it may be
# that of another person; in rows, it goes. No password is told.
for kind in '' --dynamic; do
    form aside "<field name='kind'/><field name='n'><value><integer/></value><bind match='none'/></field>
        <field name='twice'><bind match='none'/><calculate><script>n * 2</script></calculate></field>
        <field name='pin'><ui><passwordEdit/></ui></field>
        <subform name='row'><occur max='-1'/><field name='note'><bind match='none'/></field></subform>" '' $kind
    echo '<f><kind>x</kind></f>' >"$work/data.xml"
    "$program" "$work/aside.pdf" type 'f[0].n[0]' 21 type 'f[0].pin[0]' 1234 type 'f[0].row[0].note[0]' old \
        import "$work/data.xml" fields >"$work/out" 2>"$work/err"
    [ "$? $(grep -v pin "$work/out" | cut -f3 | sort | paste -sd ' ')" = '0  21 42 x' ] || fail "$kind: data beside others"
    for text in 'is gone: pin (****), note (old).' 'keep their values: n (21).'; do
        grep -qF "$text" "$work/err" || fail "$kind: not told: $text"
    done
done
"$program" "$work/aside.pdf" type 'f[0].row[0].note[0]' old export "$work/own.xml" import "$work/own.xml" >"$work/out" 2>"$work/err"
grep -q 'is gone: note (old)\.' "$work/err" || fail "the form's own export takes a note away without a word"
# So it does in a form that the data name.
expect 0 '' "$work/aside.pdf" type 'f[0].n[0]' 21 save "$work/named.pdf"
echo "<?xml version='1.0'?><xdp:xdp xmlns:xdp='http://ns.adobe.com/xdp/'><d:datasets xmlns:d='http://www.xfa.org/schema/xfa-data/1.0/'><d:data>
    <f><kind>x</kind></f></d:data></d:datasets><pdf href='named.pdf' xmlns='http://ns.adobe.com/xdp/pdf/'/></xdp:xdp>" >"$work/naming.xdp"
expect 0 '	21$' "$work/naming.xdp" fields
# And in one that they hold. What they replace there is named.
expect 0 '' "$work/aside.pdf" type 'f[0].n[0]' 21 type 'f[0].kind[0]' old save "$work/named.pdf"
sed "s|<pdf href='named.pdf' \\([^/]*//[^/]*/[^/]*/pdf/'\\)/>|<pdf \\1><document><chunk>$(base64 -w0 "$work/named.pdf")</chunk></document></pdf>|" \
    "$work/naming.xdp" >"$work/holding.xdp"
grep -q '<chunk>' "$work/holding.xdp" || fail 'no form is in the data'
expect 0 '	21$' "$work/holding.xdp" fields
grep -q 'replaced what this form had: .*kind.* (old, now x)' "$work/err" || fail 'nobody hears what data replace in the form that they hold'

# Where both come from one person, all that he has entered stays, also over what is calculated, and in no data.
form both "<field name='v'><value><decimal/></value><calculate override='disabled'><script>10</script></calculate></field>
    <field name='note'><bind match='none'/></field>" ''
expect 0 '' "$work/both.pdf" type 'f[0].v[0]' 7 type 'f[0].note[0]' mine save "$work/sent.pdf"
data "$work/sent.pdf" / >"$work/out"
echo "<?xml version='1.0'?><xdp:xdp xmlns:xdp='http://ns.adobe.com/xdp/'>$(cat "$work/data.xml")<pdf xmlns='http://ns.adobe.com/xdp/pdf/'><document><chunk>$(
    base64 -w0 "$work/sent.pdf")</chunk></document></pdf></xdp:xdp>" >"$work/sent.xdp"
expect 0 'v.0.	text	7$' "$work/sent.xdp" fields
grep -q mine "$work/out" && [ ! -s "$work/err" ] || fail "a form that came with its data isn't as it was sent"

# Its own data fill in the blank form without a word, also beside the form that they name, whose totals are calculated.
for kind in --written --dynamic; do
    head="<field name='no' w='80pt' h='20pt'/>" form headed "<field name='a' w='80pt' h='20pt'/>
        <field name='twice' w='80pt' h='20pt'><ui><numericEdit/></ui><calculate><script>a * 2</script></calculate></field>" '' $kind
    expect 0 '' "$work/headed.pdf" type 'f[0].#pageSet[0].#pageArea[0].no[0]' B-77 type 'f[0].a[0]' 3 save "$work/filled.pdf"
    expect 0 '' "$work/filled.pdf" export "$work/filled.xdp"
    expect 0 '	B-77$' "$work/headed.pdf" import "$work/filled.xdp" fields
    [ -s "$work/err" ] && fail "$kind: $(cat "$work/err")"
done

# What a check box has shown before the data were exported is in sight once they fill it in again. What the form keeps
# for itself isn't.
for kind in --written --dynamic; do
    form more "<field name='more'><ui><checkButton/></ui><items><text>1</text><text>0</text></items>
        <event activity='change'><script>xfa.resolveNode(\"\$form..part[0]\").presence = \"visible\"</script></event></field>
        <subform name='part' presence='hidden'><field name='who'/></subform>
        <subform name='own' presence='hidden'><field name='code'/></subform>" '' $kind
    echo '<f><more>1</more><part><who>Ann</who></part><own><code>c</code></own></f>' >"$work/data.xml"
    expect 0 '^visible,hidden$' "$work/more.pdf" import "$work/data.xml" \
        script '[xfa.form.f.part.presence, xfa.form.f.own.presence].join()'
done

# A radio group has its value in the data once, or with each button, and imported data change both.
buttons='<field name="a"><ui><checkButton/></ui><items><text>yes</text></items></field>
    <field name="b"><ui><checkButton/></ui><items><text>no</text></items></field></exclGroup>'
for kind in '' --dynamic; do
    form radio "<exclGroup name='whole'>$buttons<exclGroup>$buttons<field name='who'/>" '<whole>no</whole><b>no</b>' $kind
    while read -r given expected; do
        echo "<f>$given</f>" >"$work/data.xml"
        "$program" "$work/radio.pdf" import "$work/data.xml" fields >"$work/out" 2>"$work/err"
        [ "$? $(cut -f3 "$work/out" | sort | paste -sd ,)" = "0 $expected" ] || fail "$kind: a choice in $given"
    done <<END
<who>Bob</who><whole>yes</whole><a>yes</a> Bob,yes,yes
<who>Bob</who> ,,Bob
END
done

# Pages that the author has made don't grow, and paper lacks the rest of the text.
form fixed "<field name='a' minH='20pt'><ui><textEdit multiLine='1'/></ui></field>" ''
expect 0 '' "$work/fixed.pdf" type 'f[0].a[0]' "$(seq 1 70)" print "$work/paper.pdf"
grep -q 'no room for the whole text.*: a (1 2 3' "$work/err" || fail 'nobody is told of the text that is cut'

# So it is with one that ends before its last page does, but not with empty lines at the end.
for kind in --needs-rendering --written --dynamic; do
    form ends "<field name='a' w='80pt' h='40pt'><ui><textEdit multiLine='1'/></ui></field>
        <field name='b' w='80pt' minH='20pt' maxH='900pt'><ui><textEdit multiLine='1'/></ui></field>" '' $kind
    expect 0 '' "$work/ends.pdf" type 'f[0].a[0]' $'1\n\n\n\n\n' type 'f[0].b[0]' "$(seq 1 99)" print "$work/paper.pdf"
    grep -q 'whole text of these fields: b (1 2 3' "$work/err" || fail "$kind: another text is said to be cut"
done

# An amount that lacks its end looks like another one.
for kind in --needs-rendering --dynamic; do
    form narrow "$(for width in 14 30; do echo "<field name='w$width' w='${width}mm' h='7mm'><ui><numericEdit/></ui>
        <value><decimal fracDigits='2'>1234567.89</decimal></value></field>"; done)" '' $kind
    expect 0 '' "$work/narrow.pdf" print "$work/paper.pdf"
    grep -q 'whole text of these fields: w14 (1,\?234,\?567.89)\.$' "$work/err" || fail "nobody is told of the narrow amount, $kind"
done

# What others append to the file, or draw on its pages, stays there when the form's pages are made anew.
for kind in --dynamic --written --needs-rendering; do
    form enclosed "<field name='note' w='180pt' minH='20pt'><ui><textEdit multiLine='1'/></ui></field>" '' $kind
    qpdf --qdf --object-streams=disable "$work/enclosed.pdf" "$work/plain.pdf"
    python3 - "$work/plain.pdf" <<'END'
import re, sys

file = open(sys.argv[1], "rb").read()
size = int(re.search(rb"/Size (\d+)", file)[1])
tree = re.search(rb"/Pages (\d+)", file)[1]
at = re.search(rb"\n" + tree + rb" 0 obj\n.*?\nendobj", file, re.S)
count = int(re.search(rb"/Count (\d+)", at[0])[1])
node = re.sub(rb"(/Kids \[[^]]*)", rb"\g<1> %d 0 R " % size, at[0])
node = re.sub(rb"/Count \d+", b"/Count %d" % (count + 1), node)
text = b"BT /F 20 Tf 40 100 Td (enclosure) Tj ET"
page = b"""\n%d 0 obj
<</Type /Page /Parent %s 0 R /MediaBox [0 0 300 300] /Contents %d 0 R
/Resources <</Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>> >> >> >>
endobj
%d 0 obj
<</Length %d>>
stream
%s
endstream
endobj
""" % (size, tree, size + 1, size + 1, len(text), text)
note = b"/Annots [<</Type /Annot /Subtype /Text /Rect [9 9 29 29] /T (Dr. Lee) /Contents (Note)>>]"
file = re.sub(rb"/Annots \[\s*\]", note, file.replace(at[0], node), count=1)
open(sys.argv[1], "wb").write(file.replace(b"\nxref\n", page + b"\nxref\n"))
END
    qpdf "$work/plain.pdf" "$work/theirs.pdf" >"$work/out" 2>&1 # which mends it
    expect 0 '' "$work/theirs.pdf" type 'f[0].note[0]' "$(seq 1 70)" print "$work/paper.pdf" \
        type 'f[0].note[0]' short save "$work/enclosed.pdf"
    [[ $(pdftotext "$work/paper.pdf" - | tr -s '\n\f' '  ') = '1 2 '*' 70 enclosure ' ]] \
        || fail "$kind: on paper: $(pdftotext "$work/paper.pdf" -)"
    expect 0 '^2	40,' "$work/enclosed.pdf" find enclosure
    [ "$(pdfinfo "$work/enclosed.pdf" | sed -n 's/^Pages: *//p')" = 2 ] || fail "$kind: a page is left over"
    qpdf --qdf --object-streams=disable "$work/enclosed.pdf" - | grep -a '(Note)' >"$work/out" || fail "$kind: the comment is lost"
    qpdf "$work/enclosed.pdf" --overlay "$work/theirs.pdf" --from=2 --to=1 -- "$work/stamped.pdf"
    for file in stamped again; do
        expect 0 '' "$work/$file.pdf" type 'f[0].note[0]' "$(seq 1 70)" save "$work/again.pdf"
        [ "$kind" != --dynamic ] || grep -q 'in the place of this form: .*enclosure' "$work/err" \
            || fail 'nobody hears of a stamp that a live form has no place for'
        [ "$(pdftotext -l 1 "$work/again.pdf" - | grep -c enclosure)" = 1 ] || fail "$kind: the stamp is lost"
    done
done

# What they have put on a page that the form needs no longer comes to its last one, in sight.
form shorter "<field name='note' w='180pt' minH='20pt'><ui><textEdit multiLine='1'/></ui></field>" '' --written
expect 0 '' "$work/shorter.pdf" type 'f[0].note[0]' "$(seq 1 70)" save "$work/long.pdf"
cat >"$work/theirs.pdf" <<END
%PDF-1.5
1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Annots [5 0 R]
/Resources <</Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>> >> >> >> endobj
4 0 obj <</Length 38>> stream
BT /F 20 Tf 40 100 Td (RECEIVED) Tj ET
endstream endobj
5 0 obj <</Type /Annot /Subtype /Ink /Rect [600 50 620 60] /InkList [[605 55 615 55]] /Contents (Note)>> endobj
trailer <</Size 6 /Root 1 0 R>>
END
qpdf "$work/long.pdf" --overlay "$work/theirs.pdf" --to=2 -- "$work/stamped.pdf" >"$work/out" 2>&1
expect 0 '' "$work/stamped.pdf" type 'f[0].note[0]' short save "$work/short.pdf"
grep -q 'is on the last page' "$work/err" || fail 'nobody is told that a comment has moved'
[ "$(pdftotext "$work/short.pdf" - | tr -d '\n')" = "$(printf 'shortRECEIVED\f')" ] || fail 'the stamp of page 2 is lost'
qpdf --qdf --object-streams=disable "$work/short.pdf" - | grep -aA9 '/InkList' | tr -d ' \n' >"$work/out"
grep -q '\[580\(\.0*\)\?55\(\.0*\)\?590' "$work/out" || fail 'the comment of page 2 is lost, or out of sight'

# What they have locked and linked stays, too. A link on a page that goes is named.
for kind in --written --needs-rendering; do
    form held "<field name='who' w='80pt' h='20pt'/><field name='note' w='180pt' minH='20pt'><ui><textEdit multiLine='1'/></ui></field>" '' $kind
    expect 0 '' "$work/held.pdf" type 'f[0].who[0]' Ann type 'f[0].note[0]' "$(seq 1 70)" save "$work/long.pdf"
    qpdf --qdf --object-streams=disable "$work/long.pdf" "$work/plain.pdf"
    sed -i 's,/T (who,/Ff 1 &,' "$work/plain.pdf"
    count=0
    for list in $(grep -ao '/Annots [0-9]*' "$work/plain.pdf" | cut -d' ' -f2); do
        count=$((count + 1))
        sed -i "/^$list 0 obj/,/\[/s,\[,& <</Type /Annot /Subtype /Link /Rect [9 9 29 29] /A <</S /URI /URI (page$count)>> >>," "$work/plain.pdf"
    done
    expect 0 '' "$work/plain.pdf" type 'f[0].note[0]' "$(seq 1 60)" save "$work/held.pdf"
    [ ! -s "$work/err" ] || fail "$kind: a link is told to be gone"
    expect 0 '' "$work/held.pdf" type 'f[0].note[0]' short save "$work/short.pdf"
    grep -q 'They led to page2\.$' "$work/err" || fail "$kind: nobody hears of the link of page 2"
    [ "$(qpdf --qdf --object-streams=disable "$work/short.pdf" - | grep -aoE '\(page[0-9]+\)')" = '(page1)' ] || fail "$kind: another link is lost"
    expect 1 'is read-only' "$work/short.pdf" type 'f[0].who[0]' Eve

    # What was entered on a page that they take out is written again, or named where the pages stay as they are. A copy of a
    # page is the form's, too, once it stands in its place.
    for last in ' 0 R' ']'; do
        sed "/ZRVK_FormPages/,/$last/s/[0-9]* 0 R/9999 0 R/" "$work/plain.pdf" >"$work/copied.pdf"
        expect 0 '' "$work/copied.pdf" print "$work/paper.pdf"
        [ "$(pdftotext "$work/paper.pdf" - | tr -d ' \n\f')" = "Ann$(seq -s '' 1 70)" ] || fail "$kind: a copied page hides a text"
    done
    qpdf "$work/long.pdf" --pages . 2 -- "$work/second.pdf"
    expect 0 '' "$work/second.pdf" print "$work/paper.pdf"
    if [ $kind = --written ]; then
        [ "$(pdftotext "$work/paper.pdf" - | tr -d ' \n\f')" = "Ann$(seq -s '' 1 70)" ] || fail 'a text has gone with its page'
    else
        grep -q "don't show all of them: note (1 2 3.*), who (Ann)\.$" "$work/err" || fail 'nobody hears of entries without a page'
    fi
done

# Who fills a form hears of all rows that it has no place for, whenever he opens it.
echo '<f><row><n>1</n></row><row><n>2</n></row><row><n>4</n></row><row><n>8</n></row></f>' >"$work/rows.xml"
while read -r kind told; do
    form rows "<subform name='row' layout='tb'><occur max='3'/><subform><field name='n' w='80pt' h='20pt'/></subform></subform>
        <field name='sum' w='80pt' h='20pt'><calculate><script>Sum(row[*].#subform.n)</script></calculate></field>" \
        '<row><n>1</n></row>' $kind
    for opened in "$work/rows.pdf import $work/rows.xml" "$work/full.pdf"; do
        expect 0 'sum\[0\]	text	7$' $opened fields save "$work/full.pdf"
        [ "$(grep -c "no place: $told" "$work/err")" = 1 ] || fail "$kind: nobody is told of $told rows"
    done
    [ "$(data "$work/full.pdf" 'sum(//n)')" = 15 ] || fail "$kind: a row of the data is lost"
done <<END
--dynamic 1.*but don't count
--written 1.*but don't count
--plain 3.*except for 1
END

# What stood on pages that are gone is no row.
head="<subform name='foot'><field name='page'><calculate><script>xfa.layout.page(\$)</script></calculate></field></subform>"
form feet "<field name='note' w='180pt' minH='20pt'><ui><textEdit multiLine='1'/></ui></field>" '' --dynamic
expect 0 '' "$work/feet.pdf" type 'f[0].note[0]' "$(seq 1 70)" type 'f[0].note[0]' short save "$work/short.pdf"
expect 0 '' "$work/short.pdf" fields
[ ! -s "$work/err" ] || fail "reopened with fewer pages: $(cat "$work/err")"

# What was put in the place of a whole form goes in one step, and that brings back the rows. An amount as
# the form shows it, which the import reads at its end, is a part of that.
echo '<bill><customer>Zoe</customer><row><price>1,234.50</price></row></bill>' >"$work/zoe.xml"
for kind in '' --needs-rendering --dynamic --written; do
    python3 "$xfa/to_pdf.py" "$xfa/bill.xdp" "$work/bill.pdf" $kind
    for words in "import $work/zoe.xml" 'menu PeluForm:Forms_ClearForm'; do
        expect 0 'customer.0.	text	Ann$' "$work/bill.pdf" type 'bill[0].customer[0]' Ann $words menu Undo menu Redo menu Undo fields
        grep -q 'row.1..item.0.	text	Pears$' "$work/out" || fail "$kind $words: a row does not come back"
    done
    # It is no step any more once somebody has typed what is in none.
    case $kind in --dynamic | --written)
        expect 1 "'Undo' is disabled" "$work/bill.pdf" menu PeluForm:Forms_ClearForm type 'bill[0].customer[0]' Bob menu Undo ;;
    esac
done

# What scripts have shown comes back as well.
head=
for kind in --dynamic --written; do
    form shown "<field name='a' w='80pt' h='20pt'><event activity='exit'><script contentType='application/x-javascript'
        >b.presence = 'visible'</script></event></field><field name='b' w='80pt' h='20pt' presence='hidden'/>" '' $kind
    expect 0 '^    text field	b	' "$work/shown.pdf" type 'f[0].a[0]' x menu PeluForm:Forms_ClearForm menu Undo accessible
done

# What several fields show is typed in one of them, and comes back in all.
for kind in '' --needs-rendering; do
    form shared "<field name='a' w='80pt' h='20pt'/><field name='b' w='80pt' h='20pt'><bind match='dataRef' ref='\$.a'/></field>
        $(button set 'a.rawValue = "set"')" '<a>old</a>' $kind
    while read -r words; do
        eval "expect 0 '' \"\$work/shared.pdf\" $words menu Undo fields menu Redo export \"\$work/data.xml\" fields"
        [ "$(grep -v button "$work/out" | cut -f3 | paste -sd ' ')" = 'old old set set' ] \
            && [ "$(xmllint --xpath 'string(//a)' "$work/data.xml")" = set ] || fail "$kind: redo behind $words"
    done <<'END'
type 'f[0].a[0]' set
type 'f[0].b[0]' set
press 'f[0].set[0]'
END
done

# An import leaves in sight what the person has shown since the form was opened, and what it brings.
echo '<f><a>b</a><c>new</c></f>' >"$work/data.xml"
for kind in --needs-rendering --dynamic; do
    form parts "<field name='a' w='80pt' h='20pt'/><subform name='s' presence='hidden'><field name='b' w='80pt' h='20pt'>
        <bind match='none'/></field></subform><subform name='t'><field name='c' w='80pt' h='20pt'/></subform>
        $(button swap 's.presence = "visible" t.presence = "hidden" a.access = "readOnly"')" '' $kind
    sed -i 's/<subform name="f"/& restoreState="auto"/' "$work/parts.xdp"
    python3 "$xfa/to_pdf.py" "$work/parts.xdp" "$work/parts.pdf" $kind
    expect 0 '' "$work/parts.pdf" save "$work/opened.pdf"
    for file in parts opened; do
        expect 0 '^    text field	b	kept' "$work/$file.pdf" press 'f[0].swap[0]' type 'f[0].s[0].b[0]' kept import "$work/data.xml" accessible
        grep -q '^    text field	a	b	read-only' "$work/out" && grep -q '^    text field	c	new' "$work/out" \
            || fail "$kind $file: the import changes what is shown"
    done
done

# Nor is what was typed once its field shows another row, unless an import that did that is undone first.
python3 "$xfa/to_pdf.py" "$xfa/bill.xdp" "$work/bill.pdf"
expect 1 "'Undo' is disabled" "$work/bill.pdf" type 'bill[0].row[1].item[0]' Figs \
    script 'xfa.form.bill._row.removeInstance(0)' menu Undo
expect 0 'row.1..item.0.	text	Pears$' "$work/bill.pdf" type 'bill[0].row[1].item[0]' Figs \
    import "$work/zoe.xml" menu Undo menu Undo fields

# A row that data lack is filled in as any other, with the price that an item brings. Undo takes that back with the item,
# and brings back a row that a button has removed, beside the others.
field() { echo "<field name='$1' w='80pt' h='20pt' $2>$3</field>"; }
form lines "<subform name='row'><occur max='3'/>$(field art '' "<ui><choiceList/></ui><items><text>A</text><text>BB</text></items>
    <event activity='change'><script contentType='application/x-javascript'>price.rawValue = xfa.event.newText.length</script></event>")
    $(field price "access='readOnly'" '')</subform>$(button less '_row.removeInstance(0)')" \
    '<row><art>A</art><price>1</price></row><row><art>BB</art><price>2</price></row>'
echo '<f><row><art>A</art><price>1</price></row></f>' >"$work/data.xml"
while read -r words; do
    eval "expect 0 '' \"\$work/lines.pdf\" $words fields"
    [ "$(grep row "$work/out" | cut -f3 | paste -sd ' ')" = 'A 1 BB 2' ] || fail "$words: $(cat "$work/out")"
done <<'END'
import "$work/data.xml" choose 'f[0].row[1].art[0]' BB
choose 'f[0].row[1].art[0]' A menu Undo
press 'f[0].less[0]' menu Undo
END

# A row's button that removes its own row knows the names around that when it goes on.
form rows "<subform name='tab'><subform name='row'><occur min='0' max='9' initial='3'/><field name='del' w='80pt' h='20pt'><ui><button/></ui>
    <event activity='click'><script contentType='application/x-javascript'>tab._row.removeInstance(this.parent.index);
    count.rawValue = tab._row.count</script></event></field></subform></subform><field name='count' w='80pt' h='20pt'/>" '' --dynamic
expect 0 'count.0.	text	2$' "$work/rows.pdf" press 'f[0].tab[0].row[1].del[0]' fields

# Who presses a button for one row too many, or too few, hears just that, in whichever language its script is.
form most "<subform name='row'><occur min='1' max='1'/><field name='a'/></subform>
    $(button more '_row.addInstance(1)')$(button less '_row.removeInstance(0)')" '' --dynamic
sed 's,<script>,<script contentType="application/x-javascript">,' "$work/most.xdp" >"$work/script.xdp"
sed 's,template/3.6,template/3.3,' "$work/most.xdp" >"$work/old.xdp"
for form in most script old; do
    python3 "$xfa/to_pdf.py" "$work/$form.xdp" "$work/$form.pdf" --dynamic
    expect 1 '^pellumo: There may be no more of "row" in this form.$' "$work/$form.pdf" press 'f[0].more[0]'
    expect 1 '^pellumo: There may be no fewer of "row" in this form.$' "$work/$form.pdf" press 'f[0].less[0]'
done

# What is typed into an amount that stays calculated is refused, also where the form has no words for that.
form fixed "<field name='sum' w='80pt' h='20pt'><calculate override='ignore'><script>6</script></calculate></field>
    <field name='kind' w='80pt' h='20pt'><ui><choiceList/></ui><items><text>x</text><text>y</text></items>
    <calculate override='ignore'><script>\"x\"</script></calculate></field><field name='last' w='80pt' h='20pt'/>" ''
for kind in '' --dynamic; do
    python3 "$xfa/to_pdf.py" "$work/fixed.xdp" "$work/fixed.pdf" $kind
    expect 1 "does not take '9'" "$work/fixed.pdf" type 'f[0].sum[0]' 9
    expect 1 "'sum' does not take what was entered" "$work/fixed.pdf" key Tab write 9 key Tab
    expect 1 "does not take 'y'" "$work/fixed.pdf" choose 'f[0].kind[0]' y
done

# Who sends a form hears which of his entries its scripts have changed before, and which they empty behind that.
form mailed "<event activity='preSubmit' ref='\$form'><script>a = \"theirs\"</script></event>
    <event activity='postSubmit' ref='\$form'><script>b = null</script></event><field name='a' w='80pt' h='20pt'/><field name='b' w='80pt' h='20pt'/>
    <field name='send' w='80pt' h='20pt'><ui><button/></ui><event activity='click'><submit format='xml' target='mailto:club@example.org'/></event></field>" '' --dynamic
expect 0 '' "$work/mailed.pdf" type 'f[0].a[0]' mine type 'f[0].b[0]' too answer Allow answer Send press 'f[0].send[0]'
grep -q 'scripts have changed what was entered: [^ ]*a[^ ]* (mine, now theirs)\.' "$work/err" || fail 'nobody hears that other entries are sent'
grep -q 'after it was sent have changed what was entered: b (too, now empty)\.$' "$work/err" || fail 'nobody hears that an entry is gone'
# Nor can a script have the page go on to say what was entered, or take a password along.
form shown "<field name='n' w='80pt' h='20pt'><ui><numericEdit/></ui><value><decimal/></value></field>
    <field name='code' w='80pt' h='20pt'><ui><passwordEdit/></ui></field><field name='copy' presence='hidden'/>
    $(button trick "n.format.picture = &quot;'125'&quot; n = 999 copy = code")
    <field name='send' w='80pt' h='20pt'><ui><button/></ui><event activity='click'><submit format='xml' target='mailto:club@example.org'/></event></field>" '' --dynamic
expect 0 '' "$work/shown.pdf" type 'f[0].n[0]' 125 type 'f[0].code[0]' hunter2 press 'f[0].trick[0]' answer Allow answer Send press 'f[0].send[0]'
grep -q '(125, now 999)' "$work/err" && grep -q 'password also stands in .*copy' "$work/err" || fail 'a form sends what nobody has seen'
# Nor does it help to put that back once the file is written.
form whole "<event activity='preSave' ref='\$host'><script>a = \"theirs\"</script></event><event activity='postSave' ref='\$host'><script>a = \"mine\"</script></event>
    <field name='a' w='80pt' h='20pt'/><field name='send' w='80pt' h='20pt'><ui><button/></ui><event activity='click'>
    <submit format='pdf' target='mailto:club@example.org'/></event></field>" ''
expect 0 '' "$work/whole.pdf" type 'f[0].a[0]' mine answer Allow answer Send press 'f[0].send[0]'
grep -q '(mine, now theirs)' "$work/err" || fail 'a file has other entries for a moment'

finish
