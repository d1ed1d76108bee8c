#!/usr/bin/env bash
. pellumo/app/testing.sh
export TMPDIR=$work/tmp
mkdir "$TMPDIR"
cp "$sample" "$work/form.pdf"
name='Zoë Жанна 花子'
filled=("name	text	$name" 'agree	checkbox	Yes' 'colour	radio	green' 'country	dropdown	Japan')

# Every format comes back as it left, but for passwords. FDF and XFDF find their form themselves.
expect 0 '' "$work/form.pdf" type name "$name" press agree press colour:green choose country Japan \
    type password hunter2 export "$work/data.fdf" export "$work/data.xfdf" export "$work/data.txt" \
    export "$work/data.xml"
for format in fdf xfdf txt xml; do
    expect 0 '' "$sample" import "$work/data.$format" save "$work/filled.pdf"
    holds "$work/filled.pdf" "${filled[@]}"
    ! grep -q hunter2 "$work/data.$format" || fail "a password is in the $format"
    # Whoever has taken the wrong file gets back what he had typed.
    expect 0 '^name	text	Ann$' "$sample" type name Ann import "$work/data.$format" menu Undo fields
    grep -q '^agree	checkbox	Off$' "$work/out" || fail "half of the $format is undone"
done
# Opened itself, XML asks for the form.
expect 0 "^name	text	$name" "$work/data.xml" answer Yes answer "$work/form.pdf" fields
# Nor do data uncover one, by making a plain field of its field.
printf '%%FDF-1.2\n1 0 obj\n<< /FDF << /Fields [ << /T (password) /ClrFf 8192 >> ] >> >>\nendobj
trailer\n<< /Root 1 0 R >>\n' >"$work/uncover.fdf"
expect 0 '^password	text	$' "$sample" type password hunter2 import "$work/uncover.fdf" fields
# Nor do they change what the form does without a word, by themselves or by their scripts.
while IFS=: read -r told data; do
    echo "%FDF-1.2 1 0 obj <</FDF <<$data>> >> endobj trailer <</Root 1 0 R>>" >"$work/lead.fdf"
    expect 0 '' "$sample" import "$work/lead.fdf"
    grep -q "$told" "$work/err" || fail "$data: nobody hears what it has changed"
done <<'END'
what these buttons and fields do: name\.:/Fields [<</T (name) /A <</S /URI /URI (http://example.org)>> >>]
what these buttons and fields do: name\.:/JavaScript <</After (getField('name').setAction('MouseUp', '1'))>>
what it means: country\.:/Fields [<</T (country) /Opt [[(Kenya) (Japan)]]>>]
what it means: colour\.:/JavaScript <</Before (getField('colour').exportValues = ['blue'])>>
changed these fields: Name, name\.:/JavaScript <</After (var own = getField('name'); addField('Name', 'text', 0, own.rect); own.hidden = true)>>
changed these fields: name\.:/Fields [<</T (name) /V (Eve) /SetF 2>>]
changed these fields: notes\.:/JavaScript <</After (removeField('notes'))>>
brought scripts that stay:/JavaScript <</Doc [(own) (1)]>>
END
# What the form's own scripts change as values come in is its own, and so is what stays as it was.
expect 0 '' "$sample" script '
    getField("name").setAction("Validate", "getField(\"notes\").hidden = true; getField(\"country\").setItems([\"Kenya\", \"Peru\"])")' \
    save "$work/lively.pdf"
echo '%FDF-1.2 1 0 obj <</FDF <</Fields [<</T (name) /V (Ann) /F 4 /SetFf 1>>]>> >> endobj trailer <</Root 1 0 R>>' >"$work/plain.fdf"
expect 0 'name	text	Ann' "$work/lively.pdf" import "$work/plain.fdf" fields
[ ! -s "$work/err" ] || fail 'data are blamed for what the form does'
holds "$work/data.fdf" "${filled[@]}"
holds "$work/data.xfdf" "${filled[@]}"
# They may be anybody's, and name a form that somebody has filled in.
cp "$work/form.pdf" "$work/blank.pdf"
expect 0 '' "$work/blank.pdf" script 'addScript("own", "1"); 1' type name 'IBAN 1' save "$work/form.pdf"
for data in data.fdf data.xfdf; do
    expect 0 '' "$work/$data" fields
    told=$(grep -c 'have replaced' "$work/err")
    grep -q "The data have replaced what this form had: name (IBAN 1, now $name)\.$" "$work/err" && [ "$told" = 1 ] ||
        fail "nobody hears what $data replaces"
done
mv "$work/blank.pdf" "$work/form.pdf"
expect 0 '^notes	text	old$' "$sample" type notes old type name Bob import "$work/data.fdf" fields
kept="nobody hears which of another person's entries stay"
grep -q 'keep their values: notes (old)\.$' "$work/err" || fail "$kept"
expect 0 '' "$sample" choose workshops 'Sewing a sail' add workshops 'Two-line flying' import "$work/plain.fdf"
grep -q 'keep their values: .*workshops (.*, .*)' "$work/err" || fail "$kept in a list: $(cat "$work/err")"
# Blanks in the data empty what was filled in, unless they are there for nothing else. A box that is off is an answer.
printf 'name\tnotes\tagree\nAnn\t\tOff\n' >"$work/blanks.txt"
expect 0 '^notes	text	$' "$sample" type notes old press agree import "$work/blanks.txt" fields
grep -q 'What stood there is gone: notes (old)\.$' "$work/err" || fail 'nobody hears what the data have emptied'
printf 'name\tnotes\n\t\n' >"$work/blanks.txt"
expect 0 '^notes	text	$' "$sample" type notes old import "$work/blanks.txt" fields
[ ! -s "$work/err" ] || fail 'something is told of data that empty the form'
# Nor does anybody see what they put into a field that a script has yet to show.
expect 0 '' "$sample" script "getField('name').hidden = true; 1" import "$work/data.fdf"
grep -q "pages don't show: name ($name)\.$" "$work/err" || fail 'nobody hears of a value that is hidden'
# Or that the page rounds. Who types it is refused.
expect 0 '' "$sample" script "for (const event of ['Format', 'Keystroke'])
    getField('name').setAction(event, 'AFNumber_' + event + '(0, 0, 0, 0, \"\", true)'); 1" save "$work/whole.pdf"
printf 'name\n1.5\n' >"$work/part.txt"
expect 0 '' "$work/whole.pdf" import "$work/part.txt"
grep -q 'decimals in fields for whole numbers: name (1.5)\.' "$work/err" || fail 'nobody hears of an amount that the page rounds'

# Other programs find the lines of a text in the XML, and so does the form.
expect 0 '' "$sample" type notes $'a\nb' export "$work/lines.xml"
python3 -c 'import sys, xml.etree.ElementTree as tree; sys.exit(tree.parse(sys.argv[1]).findtext("notes") != "a\nb")' "$work/lines.xml" ||
    fail 'the XML has other line ends'
expect 0 '^notes	text	a\\nb' "$sample" import "$work/lines.xml" fields

# What nobody sees goes with the rest when a form is cleared: whoever does that hears of it.
# A photo on a button is somebody's, too.
expect 0 '' resources/letter.pdf draw Button photo 1 300,300 script "const photo = getField('photo'); photo.buttonPosition = 1;
    photo.setAction('MouseUp', 'event.target.buttonImportIcon()'); 1" press photo \
    answer resources/letter.pdf click brow click OK save "$work/photo.pdf"
expect 0 '' "$work/photo.pdf" menu 'Clear Form' save "$work/cleared.pdf" menu Undo save "$work/undone.pdf"
for file in 'photo 2' 'cleared 1' 'undone 2'; do
    [ "$(pdftotext "$work/${file% *}.pdf" - | grep -c "Please tell us")" -eq "${file#* }" ] || fail "${file% *}: a photo is not where it belongs"
done
for way in 'hidden menu Clear Form' 'noView press clear'; do
    read -r display word what <<<"$way"
    expect 0 '' "$sample" type notes 20 script "getField('notes').display = display.$display; 1" "$word" "$what"
    grep -q 'nobody sees.*: notes (20)' "$work/err" || fail "$way: a hidden value goes without a word"
done

# So it is with a part of the form, but not with a field that its button names alone.
for part in order 'name", "order.rate' order.rate; do
    expect 0 '' "$sample" draw Tx order.rate 1 9,60 type order.rate 20 draw Button js 1 300,60 \
        script "getField('order.rate').hidden = true; getField('js').setAction('MouseUp', 'resetForm([\"$part\"])'); 1" press js
    [ "$(grep -c 'nobody sees.*: order.rate (20)' "$work/err")" -eq "$([ "$part" = order.rate ] && echo 0 || echo 1)" ] ||
        fail "$part: a hidden value goes without a word, or with one too many"
done

# The rows that a field has become since are none that these data know.
expect 0 '' "$sample" pick name place 100,600 menu 'Place Multiple Fields' set Rows 2 set Columns 1 click OK save "$work/several.pdf"
for format in fdf xfdf txt xml; do
    expect 1 'Left out: name (' "$work/several.pdf" import "$work/data.$format" fields
    [ "$(grep -c '^name\..	text	$' "$work/out")" -eq 2 ] || fail "a row is filled in from the $format"
done

# Of two values for one field the last one counts, and the other is named, as what stands behind a table's columns is.
printf 'name\tnotes\tname\nAnn\tNo fish\tIda\tnor nuts\n' >"$work/twice.txt"
printf '<fields><name>Ann</name><name>Ida</name><name/></fields>' >"$work/twice.xml"
expect 1 'Left out: name (Ann), .*(nor nuts)' "$sample" import "$work/twice.txt"
expect 1 'Left out: name (Ann)\.' "$sample" import "$work/twice.xml" save "$work/ida.pdf"
expect 0 '^name	text	Ida$' "$work/ida.pdf" fields

# Another program reads ours, and we read its own.
pdftk "$sample" fill_form "$work/data.fdf" output "$work/theirs.pdf" need_appearances
holds "$work/theirs.pdf" "${filled[@]}"
pdftk "$work/filled.pdf" generate_fdf output "$work/theirs.fdf"
expect 0 '' "$sample" import "$work/theirs.fdf" save "$work/ours.pdf"
holds "$work/ours.pdf" "${filled[@]}"

printf 'name\tnotes\nAnn\ta\nBob\tb\n' >"$work/rows.txt"
expect 0 '^notes	text	b' "$sample" answer Bob import "$work/rows.txt" fields
refuse 'no answer' import "$work/rows.txt"
printf 'name\tnotes\nAnn\ta\n\t\n\n' >"$work/one.txt" # as spreadsheet programs leave it
expect 0 '^notes	text	a' "$sample" import "$work/one.txt" fields
printf 'name\tnotes\nBob\tb\nBob\tc\n' >"$work/twins.txt"
refuse 'several entries' answer Bob import "$work/twins.txt"
expect 0 '^notes	text	c' "$sample" answer '#2' import "$work/twins.txt" fields

# A row of a German spreadsheet comes in without a word: its first column has no heading, and 96,5 is the 96.5 that the
# form has calculated.
expect 0 '' resources/letter.pdf draw Tx share 1 300,400 draw Tx total 1 300,350 script '
    getField("total").setAction("Format", "AFNumber_Format(2, 2, 0, 0, \"\", true)");
    getField("total").setAction("Keystroke", "AFNumber_Keystroke(2, 2, 0, 0, \"\", true)");
    getField("total").setAction("Calculate", "event.value = getField(\"share\").value + 1.5")' save "$work/total.pdf"
printf '\tshare\ttotal\na.pdf\t95\t96,5\n' >"$work/total.txt"
expect 0 '^total	text	96.5$' "$work/total.pdf" import "$work/total.txt" fields
[ ! -s "$work/err" ] || fail "a row of a spreadsheet is told of: $(cat "$work/err")"
for between in ',' ', '; do
    printf '\tworkshops\na.pdf\tSewing a sail%sTwo-line flying\n' "$between" >"$work/list.txt"
    expect 0 '^workshops	list	Sewing a sail, Two-line flying$' "$sample" import "$work/list.txt" fields
done

# Data for which the form has no field are told of, and the rest comes in. Fields keep their answers where they
# can't have what is given, which is named.
for entry in 'none x 1 out:.none (x)\.' 'agree maybe 1 agree.(maybe)' 'country Atlantis 1 country.(Atlantis)'; do
    read -r field value status told <<<"$entry"
    printf 'name\t%s\nAnn\t%s\n' "$field" "$value" >"$work/more.txt"
    echo "%FDF-1.2 1 0 obj <</FDF <</Fields [<</T (name) /V (Ann)>> <</T ($field) /V /$value>>] /F (form.pdf)>> >> endobj trailer <</Root 1 0 R>>" \
        >"$work/more.fdf"
    expect "$status" '' "$work/more.fdf"
    grep -q "$told" "$work/err" || fail "nothing is told of $entry when the data are opened"
    echo "<xfdf xmlns='http://ns.adobe.com/xfdf/'><fields><field name='name'><value>Ann</value></field>
        <field name='$field'><value>$value</value></field></fields></xfdf>" >"$work/more.xfdf"
    echo "<fields><name>Ann</name><$field>$value</$field></fields>" >"$work/more.xml"
    for format in txt fdf xfdf xml; do
        expect "$status" '' "$sample" press agree choose country Japan type notes old import "$work/more.$format" fields
        for line in 'name	text	Ann' 'agree	checkbox	Yes' 'country	dropdown	Japan'; do
            grep -qx "$line" "$work/out" || fail "$entry in the $format: not '$line'"
        done
        grep -q "$told" "$work/err" || fail "nothing is told of $entry in the $format"
        grep -q 'keep their values: .*notes (old)' "$work/err" || fail "$kept beside $entry in the $format"
        expect 0 '' "$sample" import "$work/data.$format"
        [ ! -s "$work/err" ] || fail "something is told of the form's own $format"
    done
done

# Fields that their form doesn't list are emptied, written and filled in like others.
for listed in '/Fields [4 0 R]' '/Fields []' '' '/Fields [6 0 R]'; do # the last one is signed
    cat >"$work/stray.pdf" <<END
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <<$listed>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 300 300] /Annots [4 0 R 5 0 R]>> endobj
4 0 obj <</Type /Annot /Subtype /Widget /FT /Tx /Rect [9 9 99 29] /T (name) /V (Ann)>> endobj
5 0 obj <</Type /Annot /Subtype /Widget /FT /Tx /Rect [9 39 99 59] /T (notes) /V (early)>> endobj
6 0 obj <</Type /Annot /Subtype /Widget /FT /Sig /Rect [0 0 0 0] /T (seal) /V <</Type /Sig /ByteRange [0 9 99 9] /Contents <00>>>>> endobj
trailer <</Root 1 0 R>>
END
    expect 0 '^notes	text	$' "$work/stray.pdf" export "$work/stray.xfdf" menu 'Clear Form' fields
    expect 0 '^notes	text	early$' "$work/stray.pdf" type notes late import "$work/stray.xfdf" fields
done

# Of the XML of many forms, the person chooses one.
expect 0 '' "$sample" type name Bob save "$work/bob.pdf"
expect 0 '' "$sample" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/filled.pdf" click btn1 answer "$work/bob.pdf" click btn1 \
    answer "$work/many.xml" click OK click btn2
expect 0 '^name	text	Bob$' "$sample" answer "$work/bob.pdf" import "$work/many.xml" fields
refuse 'no answer' import "$work/many.xml"

# A form has its own prices. Whoever fills it from last year's answer hears of those.
for price in 12.50 14; do
    expect 0 '' "$sample" script "var f = getField('member'); f.value = f.defaultValue = '$price'; f.readonly = true" \
        save "$work/$price.pdf"
done
for format in fdf txt xml; do
    expect 0 '' "$work/12.50.pdf" export "$work/price.$format" import "$work/price.$format"
    [ ! -s "$work/err" ] || fail "the $format: a price is told to the form that has it"
    expect 0 '^member	text	12.50$' "$work/14.pdf" import "$work/price.$format" fields
    grep -q 'can fill in these fields.*: member (12.50)\.' "$work/err" || fail "the $format: nobody hears of the former price"
done
# So does who takes in a choice that a program without scripts has changed alone.
expect 0 '' resources/letter.pdf draw ComboBox item 1 300,400 draw Tx price 1 300,300 script 'getField("item").setItems(["Pen", "Book"])
    getField("item").setAction("Keystroke", "if (event.willCommit) getField(\"price\").value = event.value == \"Pen\" ? 2 : 9")
    getField("price").readonly = true' choose item Book save "$work/shop.pdf" export "$work/shop.fdf"
expect 0 '' "$work/shop.pdf" import "$work/shop.fdf"
[ ! -s "$work/err" ] || fail "somebody hears of a price that fits: $(cat "$work/err")"
sed -i 's/(Book)/(Pen)/' "$work/shop.fdf"
expect 0 '' "$work/shop.pdf" import "$work/shop.fdf"
grep -q 'do not fit what was entered or chosen.*: price (9)\.' "$work/err" || fail "nobody hears of another item's price: $(cat "$work/err")"
# And who opens such a file, also where people may write the price: theirs is none that the form sets for another item.
for price in 9:1 8:0; do
    expect 0 '' "$work/shop.pdf" script "getField('price').readonly = false; getField('price').value = ${price%:*}" save "$work/open.pdf"
    qpdf --qdf --object-streams=disable "$work/open.pdf" - | LC_ALL=C sed 's,/V (Book),/V [(Pen)],' >"$work/edited.pdf" 2>"$work/err"
    expect 0 '' "$work/edited.pdf" print "$work/paper.pdf"
    [ "$(grep -c 'do not fit what was.*: price (9)' "$work/err")" -eq "${price#*:}" ] || fail "another item's price of ${price%:*}: $(cat "$work/err")"
done

# What the form refuses, also without a word, is told as `type` tells it.
expect 0 '' "$sample" script 'getField("name").setAction("Validate", "event.rc = event.value != \"Bob\"");
    getField("notes").setAction("Calculate", "event.value = 1");
    getField("notes").setAction("Validate", "event.rc = false")' save "$work/strict.pdf"
for data in 'name Bob 1' 'member 123456789 1' 'name Ann 0'; do
    read -r field value status <<<"$data"
    printf '%s\n%s\n' "$field" "$value" >"$work/value.txt"
    echo "%FDF-1.2 1 0 obj <</FDF <</F (strict.pdf) /Fields [<</T ($field) /V ($value)>>]>> >> endobj trailer <</Root 1 0 R>>" \
        >"$work/value.fdf"
    echo "<xfdf xmlns='http://ns.adobe.com/xfdf/'><fields><field name='$field'><value>$value</value></field></fields></xfdf>" \
        >"$work/value.xfdf"
    echo "<fields><$field>$value</$field></fields>" >"$work/value.xml"
    for format in txt fdf xfdf xml; do
        expect "$status" '' "$work/strict.pdf" import "$work/value.$format"
    done
    expect "$status" '' "$work/value.fdf" fields
    "$program" "$work/strict.pdf" answer Allow script "importAnFDF('$work/value.fdf')" 2>"$work/err"
    [ $? -eq "$status" ] || fail "a script imports $data"
done

# A form may ask for a file to read, and write there in the end.
cp "$work/value.fdf" "$work/own.fdf"
for script in 'exportAsFDF()' 'print()'; do
    "$program" "$work/strict.pdf" answer "$work/own.fdf" script "$script" 2>"$work/err"
    grep -q 'own.fdf exists already. Do you want to replace it' "$work/err" \
        && cmp -s "$work/value.fdf" "$work/own.fdf" || fail "$script replaces a file unasked"
done

# Values as other programs write them, such as a preset choice of LaTeX's hyperref, end no row.
widget='/Type /Annot /Subtype /Widget /FT /Tx /Rect [9 9 99 29] /DA (/Helv 9 Tf 0 g)'
cat >"$work/marks.pdf" <<END
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R 5 0 R 6 0 R]>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 99 99] /Annots [4 0 R 5 0 R 6 0 R]>> endobj
4 0 obj <<$widget /T (name) /V <FEFFFEFF00004A00006F>>> endobj
5 0 obj <<$widget /T (notes) /V <EFBBBFC3A900>>> endobj
6 0 obj <<$widget /T (member) /V <FFFE3100>>> endobj
trailer <</Root 1 0 R>>
END
marks=('name	text	Jo' 'notes	text	é' 'member	text	1')
holds "$work/marks.pdf" "${marks[@]}"
for format in fdf xfdf txt xml; do
    expect 0 '' "$work/marks.pdf" export "$work/marks.$format"
    expect 0 '' "$sample" import "$work/marks.$format" save "$work/marks-filled.pdf"
    holds "$work/marks-filled.pdf" "${marks[@]}"
done

# A package opens as the form that it holds.
for encoding in utf-8 utf-16; do
    python3 - "$work/filled.pdf" $encoding >"$work/package.xdp" <<'END'
import base64, sys

with open(sys.argv[1], "rb") as pdf:
    text = base64.encodebytes(pdf.read()).decode()
package = f"""<?xml version="1.0" encoding="{sys.argv[2]}"?>
<xdp:xdp xmlns:xdp="http://ns.adobe.com/xdp/"><pdf xmlns="http://ns.adobe.com/xdp/pdf/">
<document><chunk>{text}</chunk></document></pdf></xdp:xdp>"""
sys.stdout.buffer.write(package.encode(sys.argv[2]))
END
    expect 0 "^name	text	$name" "$work/package.xdp" fields
done

echo '%PDF-1.4' >"$work/other.fdf"
head -c 60 "$work/data.fdf" >"$work/cut.fdf"
head -c 200 "$work/data.xfdf" >"$work/cut.xfdf"
refuse "begin with '%FDF-'" import "$work/other.fdf"
refuse '' import "$work/cut.fdf"
refuse '' import "$work/cut.xfdf"
refuse 'not found' import "$work/none.xfdf"
refuse 'not found' import "$work/none.txt"

# On a full disk the former file stays, and the message names it.
for format in fdf xfdf xml txt; do
    echo former >"$work/former.$format"
    (trap '' XFSZ; ulimit -f 0; "$program" "$sample" export "$work/former.$format"; echo "exit $?") 2>&1 | cat >"$work/out"
    grep -q '^exit 1' "$work/out" && [ "$(cat "$work/former.$format")" = former ] || fail "$format onto a full disk"
    ! grep -q /proc/ "$work/out" || fail "$format onto a full disk: another file is named"
done
refuse 'none that this document offers' export "$work/form.pdf"
refuse 'cannot be made' export "$work/no/folder.fdf"
expect 1 '' "$work/cut.fdf" fields
qpdf --empty --pages "$sample" -- --flatten-annotations=all "$work/flat.pdf"
expect 1 'no form' "$work/flat.pdf" export "$work/flat.fdf"

# Last year's form may have had another item for a code, and its name.
mkdir "$work"/{last,this}
for items in last:Rowing,Golf,Sailing this:Golf,Sailing,Rowing; do
    IFS=:, read -r year one two three <<<"$items"
    expect 0 '' resources/letter.pdf draw ComboBox course 1 300,400 \
        script "getField('course').setItems([['$one', 1], ['$two', 2], ['$three', 3]])" save "$work/$year/courses.pdf"
done
for format in fdf xfdf; do
    expect 0 '' "$work/last/courses.pdf" choose course Sailing export "$work/last/data.$format"
    expect 0 '^course	dropdown	2$' "$work/this/courses.pdf" import "$work/last/data.$format" fields
done
# This year's form may be made of last year's, and keeps its identifier. So does a copy that somebody has filled in.
expect 0 '' "$work/last/courses.pdf" script "getField('course').setItems([['Golf', 1], ['Sailing', 2], ['Rowing', 3]])" save "$work/made.pdf"
expect 0 '' "$work/last/courses.pdf" choose course Golf save "$work/copy.pdf"
for format in fdf xfdf; do
    expect 0 '' "$work/copy.pdf" choose course Sailing export "$work/copy.$format"
    mv "$work/copy.$format" "$work/this"
    expect 0 '' "$work/made.pdf" import "$work/this/copy.$format"
    grep -q 'another item may have been chosen.*: course (Rowing)' "$work/err" || fail "nobody hears that $format has last year's codes"
    expect 0 '^course	dropdown	3$' "$work/last/courses.pdf" import "$work/this/copy.$format" fields
    [ ! -s "$work/err" ] || fail "$format of a copy: $(cat "$work/err")"
done
# Some programs leave even the identifier of the copy as it was.
expect 0 '' "$work/made.pdf" choose course Rowing export "$work/made.fdf"
LC_ALL=C sed -i 's/Lists ([0-9A-F]\{8\}/Lists (00000000/' "$work/made.fdf"
expect 0 '' "$work/made.pdf" import "$work/made.fdf"
grep -q 'another item may have been chosen.*: course (Rowing)' "$work/err" || fail 'nobody hears of other lists in a form with the same identifiers'
# A ticked box stays one, whatever the form calls that.
for year in last:Yes this:Ja; do
    expect 0 '' resources/letter.pdf draw CheckBox news 1 300,400 \
        script "getField('news').exportValues = ['${year#*:}']" save "$work/${year%:*}/news.pdf"
done
expect 0 '' "$work/last/news.pdf" press news export "$work/last/news.fdf"
expect 0 '^news	checkbox	Ja$' "$work/this/news.pdf" import "$work/last/news.fdf" fields
# With the price in them, all texts are new.
expect 0 '' resources/letter.pdf draw ComboBox course 1 300,400 \
    script "getField('course').setItems([['Golf (9 EUR)', 1], ['Sailing (9 EUR)', 2]])" save "$work/this/courses.pdf"
for format in fdf xfdf; do
    expect 1 'did not take.*: course (Sailing)' "$work/this/courses.pdf" import "$work/last/data.$format"
done
# Other data name no form. Their price may tell that they are last year's, also where a function looks it up for the item. Then
# the codes of other lists may be last year's, too.
expect 0 '' "$work/last/courses.pdf" draw ComboBox room 1 300,200 script "getField('room').setItems([['East', 1], ['West', 2]])" \
    save "$work/last/courses.pdf"
for year in last:Golf:9 this:Rowing:8; do
    IFS=: read -r year item price <<<"$year"
    expect 0 '' "$work/last/courses.pdf" draw Tx fee 1 300,300 script "getField('course').setItems([['None', 0], ['$item', 1]]);
        getField('fee').defaultValue = getField('fee').value = '$year'; getField('fee').readonly = true" save "$work/locked-$year.pdf"
    expect 0 '' "$work/last/courses.pdf" draw Tx fee 1 300,300 script "getField('course').setItems([['None', 0], ['$item', 1]]);
        addScript('fees', 'function fee() { return $price * getField(\"course\").value }');
        getField('fee').setAction('Calculate', 'event.value = fee()')" save "$work/calculated-$year.pdf"
done
for fee in locked calculated; do
    for format in xml txt; do
        expect 0 '' "$work/$fee-last.pdf" choose course Golf choose room West export "$work/fee.$format"
        expect 0 '' "$work/$fee-this.pdf" import "$work/fee.$format"
        grep -q 'another item may have been chosen.*: course (Rowing), room (West)' "$work/err" || fail "nobody hears of the codes in $format with a $fee fee"
        expect 0 '' "$work/$fee-last.pdf" import "$work/fee.$format"
        [ ! -s "$work/err" ] || fail "$format of the form's own with a $fee fee: $(cat "$work/err")"
    done
done
# So may an item that this form lacks.
expect 0 '' "$work/last/courses.pdf" choose course Golf choose room West export "$work/items.xml"
sed -i '/<course/{n;s/2/7/}' "$work/items.xml"
! "$program" "$work/last/courses.pdf" import "$work/items.xml" 2>"$work/err" || fail 'an unknown item is taken'
grep -q 'another item may have been chosen.*: room (West)' "$work/err" || fail 'nobody hears of codes beside an item of another version'
# Websites write the one choice of a list as they do several.
echo '<fields><workshops><value>Two-line flying</value></workshops></fields>' >"$work/one.xml"
expect 0 '^workshops.*Two-line flying$' "$sample" import "$work/one.xml" fields
[ ! -s "$work/err" ] || fail "one choice: $(cat "$work/err")"
# So may a field that data from viewers would have, also where it is empty.
expect 0 '' "$work/last/courses.pdf" draw Tx phone 1 300,300 save "$work/phone.pdf"
for format in xml txt; do
    expect 0 '' "$work/last/courses.pdf" choose course Golf choose room West export "$work/fields.$format"
    for form in last/courses:0 phone:1; do
        expect 0 '' "$work/${form%:*}.pdf" import "$work/fields.$format"
        [ "$(grep -c 'another item may have been chosen.*: course (Golf), room (West)' "$work/err")" = "${form#*:}" ] ||
            fail "$format for $form: $(cat "$work/err")"
    done
done

# XFDF of a website names no form. Who writes there which texts are empty has all of them.
expect 0 '' "$work/phone.pdf" draw Tx mail 1 300,200 save "$work/mail.pdf"
echo "<xfdf xmlns='http://ns.adobe.com/xfdf/'><fields><field name='course'><value>1</value></field><field name='phone'><value></value></field></fields></xfdf>" \
    >"$work/web.xfdf"
for form in phone:0 mail:1; do
    expect 0 '' "$work/${form%:*}.pdf" import "$work/web.xfdf"
    [ "$(grep -c 'another item may have been chosen.*: course (Rowing)' "$work/err")" = "${form#*:}" ] || fail "XFDF without a form's name: $(cat "$work/err")"
done
sed "s|<field name='phone'>|<field name='late'><value>yes</value></field>&|" "$work/web.xfdf" >"$work/late.xfdf" # nor has it this field
"$program" "$work/phone.pdf" import "$work/late.xfdf" >"$work/out" 2>"$work/err"
grep -q 'another item may have been chosen.*: course (Rowing)' "$work/err" || fail 'nobody hears that XFDF with other fields has other codes'
# So does the total of an XFA form.
for year in last:2 this:3; do
    echo '<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.3/"><subform name="f" layout="tb" locale="en_US"><pageSet><pageArea>
        <contentArea w="500pt" h="700pt"/><medium short="595pt" long="842pt"/></pageArea></pageSet><field name="seat" w="80pt" h="20pt"><ui><choiceList/></ui>
        <items><text>Balcony</text></items><items save="1" presence="hidden"><text>1</text></items></field><field name="total" access="readOnly" w="80pt" h="20pt">
        <calculate><script>seat * '${year#*:}'</script></calculate></field></subform></template></xfa>' >"$work/seats.xdp"
    resources/test-forms/xfa/to_pdf.py "$work/seats.xdp" "$work/seats-${year%:*}.pdf" --written
done
echo "<xfdf xmlns='http://ns.adobe.com/xfdf/'><fields><field name='f[0]'><field name='seat[0]'><value>1</value></field><field name='total[0]'><value>2</value></field></field></fields></xfdf>" \
    >"$work/seats.xfdf"
for year in last:0 this:1; do
    expect 0 '' "$work/seats-${year%:*}.pdf" import "$work/seats.xfdf"
    [ "$(grep -c 'another item may have been chosen.*seat.0. (Balcony)' "$work/err")" = "${year#*:}" ] || fail "XFDF for an XFA form, $year: $(cat "$work/err")"
done

# The table of a response file heads its columns with the last part of a name, where only one field has it.
expect 0 '' resources/letter.pdf draw Tx person.name 1 300,400 draw Tx person.zip 1 300,350 draw Tx firm.zip 1 300,300 save "$work/parts.pdf"
printf '\tname\tfirm.zip\nann.pdf\tAnn\t12\n' >"$work/parts.txt"
expect 0 '^person.name	text	Ann$' "$work/parts.pdf" import "$work/parts.txt" fields
printf 'zip\n12\n' >"$work/parts.txt"
expect 1 'zip' "$work/parts.pdf" import "$work/parts.txt"

# A total that nobody could correct tells the same, also where it is calculated from something else.
for year in last:2 this:3; do
    echo '<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.3/"><subform name="f" layout="tb" locale="en_US"><pageSet><pageArea>
        <contentArea w="500pt" h="700pt"/><medium short="595pt" long="842pt"/></pageArea></pageSet><field name="seat" w="80pt" h="20pt"><ui><choiceList/></ui>
        <items><text>Balcony</text></items><items save="1" presence="hidden"><text>1</text></items></field><field name="km" w="80pt" h="20pt"><ui><numericEdit/></ui>
        <value><decimal/></value></field><field name="total" access="readOnly" w="80pt" h="20pt"><calculate><script>km * '${year#*:}'</script></calculate></field>
        </subform></template></xfa>' >"$work/km.xdp"
    resources/test-forms/xfa/to_pdf.py "$work/km.xdp" "$work/km-${year%:*}.pdf" --dynamic
done
expect 0 '' "$work/km-last.pdf" choose 'f[0].seat[0]' Balcony type 'f[0].km[0]' 10 export "$work/km.xml"
expect 0 '' "$work/km-last.pdf" import "$work/km.xml"
[ ! -s "$work/err" ] || fail "data of the form itself bring a note: $(cat "$work/err")"
expect 0 '' "$work/km-this.pdf" import "$work/km.xml"
grep -q 'another item may have been chosen.*seat (Balcony)' "$work/err" && grep -q 'calculated these fields again: total (20)' "$work/err" ||
    fail "XML of an XFA form with another rate: $(cat "$work/err")"
# Who exports a total, or an empty field, has all fields of his form. Others may leave some out.
for data in '<total>0</total><km/>:0' '<total>0</total>:1' '<km/>:1' '<total/><km/><late/>:1' ':0'; do
    echo "<f><seat>1</seat>${data%:*}</f>" >"$work/km.xml"
    expect 0 '' "$work/km-last.pdf" import "$work/km.xml"
    [ "$(grep -c 'another item may have been chosen' "$work/err")" = "${data#*:}" ] || fail "$data: $(cat "$work/err")"
done

# Some programs call all rows of a table alike, in the form and in its data.
expect 0 '' resources/letter.pdf draw Tx who 1 300,400 draw Tx who_2 1 300,350 save "$work/rows.pdf"
echo '<fields><who>Ann</who><who>Bob</who></fields>' >"$work/rows.xml"
expect 0 '^who_2	text	Bob$' "$work/rows.pdf" import "$work/rows.xml" fields
grep -q '^who	text	Ann$' "$work/out" || fail "a row is lost: $(<"$work/out")"

[ -z "$(find "$TMPDIR" "$work" -path "$TMPDIR/*" -not -path '*/hsperfdata*' -o -name '.pellumo-*')" ] ||
    fail 'a temporary file is left'

finish
