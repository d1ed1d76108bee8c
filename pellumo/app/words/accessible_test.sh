#!/usr/bin/env bash
. pellumo/app/testing.sh

# Fields of an ordinary form are told of under the names that people are meant to hear.
expect 0 '^    text field	Your first and last name	Jane	$' "$sample" type name Jane accessible
expect 0 '^    radio button	Colour of the sail: green		focused, checked$' \
    "$sample" press colour:green accessible
expect 0 '^    text field	A password.*	\*\*\*	password$' "$sample" type password abc accessible

expect 0 '^    text field	remarks	first line\\nsecond line	' "$forms/libreoffice.pdf" accessible
grep -q '^    text field	attachment		takes the path of a file$' "$work/out" || fail 'a field for a file is told as any other'

# The field of radio buttons may itself be on the page.
cat >"$work/radio.pdf" <<END
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R]>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 200 100] /Annots [5 0 R 6 0 R 4 0 R]>> endobj
4 0 obj <</Subtype /Widget /Rect [0 0 0 0] /FT /Btn /Ff 49152 /T (drink) /Kids [5 0 R 6 0 R]>> endobj
5 0 obj <</Subtype /Widget /Rect [9 9 20 20] /Parent 4 0 R /AP <</N <</Tea 7 0 R>> >> >> endobj
6 0 obj <</Subtype /Widget /Rect [30 9 50 20] /Parent 4 0 R /AP <</N <</Milk 7 0 R>> >> >> endobj
7 0 obj <</Subtype /Form /BBox [0 0 9 9] /Length 0>> stream
endstream endobj
trailer <</Root 1 0 R>>
END
expect 0 '' "$work/radio.pdf" accessible
[ "$(grep -c 'radio button' "$work/out")" -eq 2 ] || fail 'not two buttons'

# Of two widgets of one field, one has the focus.
expect 0 '^    text field	name	one	focused, selected$' "$forms/same-name.pdf" key Tab accessible
[ "$(grep -c focused "$work/out")" -eq 1 ] || fail "several widgets have the focus"

# A form that is laid out here says what is on its pages, also after they have changed.
resources/test-forms/xfa/to_pdf.py "$forms/xfa/bill.xdp" "$work/bill.pdf" --dynamic
expect 0 '^    text field	Customer	Jane	required$' "$work/bill.pdf" accessible
expect 0 '^    text field	item	Plums	' "$work/bill.pdf" accessible press 'bill[0].add[0]' \
    type 'bill[0].row[2].item[0]' Plums accessible
expect 0 '^    check box	Paid		.*checked$' "$work/bill.pdf" accessible \
    press 'bill[0].paid[0]' accessible

# What a script makes of the keys is told, also to a reader who comes later, and nothing that is only printed.
cat >"$work/office.xdp" <<'END'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.6/"><subform name="f" layout="tb">
  <pageSet><pageArea name="P"><contentArea w="300pt" h="300pt"/><medium short="300pt" long="300pt"/></pageArea></pageSet>
  <draw name="d" w="200pt" h="20pt" relevant="+print"><value><text>For the office</text></value></draw>
  <field name="code" w="200pt" h="20pt"><ui><textEdit/></ui><event activity="change"><script
    contentType="application/x-javascript">xfa.event.change = xfa.event.change.toUpperCase()</script></event></field>
  <field name="seal" w="200pt" h="40pt"><ui><signature/></ui></field>
</subform></template></xfa>
END
for option in --dynamic --written --needs-rendering; do
    resources/test-forms/xfa/to_pdf.py "$work/office.xdp" "$work/office.pdf" "$option"
    expect 0 '^    text field	code	AB	focused$' "$work/office.pdf" key Tab write ab accessible
    ! grep office "$work/out" || fail "what is for paper alone is told"
    expect 0 '^    text field	code		focused$' "$work/office.pdf" accessible key Tab write ab key Escape key Left accessible
    expect 0 '^    signature field	seal.*focused$' "$work/office.pdf" key Tab key Tab accessible
done

# Who tabs to a field with a tool tip hears its caption, too.
cat >"$work/tip.xdp" <<'END'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.6/"><subform name="f" layout="tb">
  <pageSet><pageArea name="P"><contentArea w="300pt" h="300pt"/><medium short="300pt" long="300pt"/></pageArea></pageSet>
  <field name="n" w="200pt" h="20pt"><ui><textEdit/></ui><caption><value><text>Full name</text></value></caption>
    <assist><toolTip>Letters only</toolTip></assist></field>
</subform></template></xfa>
END
for option in --dynamic --written --needs-rendering --static; do
    resources/test-forms/xfa/to_pdf.py "$work/tip.xdp" "$work/tip.pdf" "$option"
    expect 0 '^    text field	Full name. Letters only		focused$' "$work/tip.pdf" key Tab accessible
done
resources/test-forms/xfa/to_pdf.py "$work/tip.xdp" "$work/tip.pdf" --dynamic
expect 0 '^    text		Full name	$' "$work/tip.pdf" accessible

# A caption that is a text of its own is told with its field, whichever of them begins higher.
cat >"$work/own.xdp" <<'END'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.3/"><subform name="f" layout="position" w="300pt" h="300pt">
  <pageSet><pageArea name="P"><contentArea w="300pt" h="300pt"/><medium short="300pt" long="300pt"/></pageArea></pageSet>
  <draw y="2pt" w="80pt" h="12pt"><value><text>Wages</text></value></draw>
  <field name="a" x="90pt" w="90pt" h="20pt"><ui><textEdit/></ui></field>
  <draw y="40pt" w="80pt" h="12pt"><value><text>Name</text></value></draw>
  <draw x="150pt" y="40pt" w="80pt" h="12pt"><value><text>Town</text></value></draw>
  <field name="b" y="52pt" w="90pt" h="20pt"><ui><textEdit/></ui></field>
  <field name="c" x="150pt" y="52pt" w="90pt" h="20pt"><ui><textEdit/></ui></field>
</subform></template></xfa>
END
for option in --dynamic --written --needs-rendering; do
    resources/test-forms/xfa/to_pdf.py "$work/own.xdp" "$work/own.pdf" "$option"
    expect 0 '' "$work/own.pdf" accessible
    [ "$(cut -f 2,3 "$work/out" | tr -d '\t' | xargs)" = 'Wages Wages Name Name Town Town' ] || fail "$option: captions are apart from their fields"
    expect 0 '^    text field	Town	x	focused$' "$work/own.pdf" key Tab edit 'f[0].c[0]' x accessible # a click, behind a key
done

# A title is told before the text below it, and what goes on from an earlier page below the head of its own.
cat >"$work/title.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.3/"><subform name="f" layout="tb"><pageSet>
  <pageArea><occur max="1"/><contentArea w="200pt" h="90pt"/><medium short="100pt" long="200pt" orientation="landscape"/></pageArea>
  <pageArea><draw h="15pt"><value><text>Meals</text></value></draw>
    <contentArea y="20pt" w="200pt" h="80pt"/><medium short="100pt" long="200pt" orientation="landscape"/></pageArea></pageSet>
  <draw w="200pt"><assist role="H1"/><value><text>School</text></value></draw>
  <draw w="200pt"><value><text>$(printf 'x %.0s' {1..150})</text></value></draw>
</subform></template></xfa>
END
resources/test-forms/xfa/to_pdf.py "$work/title.xdp" "$work/title.pdf" --dynamic
expect 0 '' "$work/title.pdf" accessible
[ "$(grep -o 'School\|Meals\|x x' "$work/out" | uniq | xargs)" = 'School x x Meals x x' ] || fail 'texts are told before their titles'

# Fields with captions of their own take no text from others, and boxes stand with their question.
cat >"$work/asked.xdp" <<'END'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.3/"><subform name="f" layout="position" w="300pt" h="300pt">
  <pageSet><pageArea name="P"><contentArea w="300pt" h="300pt"/><medium short="300pt" long="300pt"/></pageArea></pageSet>
  <field name="a" w="100pt" h="30pt"><ui><textEdit/></ui><caption placement="top" reserve="12pt"><value><text>Name</text></value></caption></field>
  <field name="b" x="100pt" w="100pt" h="30pt"><ui><textEdit/></ui><caption placement="top" reserve="12pt"><value><text>Town</text></value></caption></field>
  <draw y="35pt" w="100pt" h="15pt"><value><text>Car?</text></value></draw>
  <draw x="150pt" y="35pt" w="100pt" h="15pt"><value><text>Boat?</text></value></draw>
  <field name="c" y="50pt" w="60pt" h="15pt"><ui><checkButton/></ui><caption placement="right" reserve="40pt"><value><text>one</text></value></caption></field>
  <field name="d" y="65pt" w="60pt" h="15pt"><ui><checkButton/></ui><caption placement="right" reserve="40pt"><value><text>two</text></value></caption></field>
  <field name="e" x="150pt" y="50pt" w="60pt" h="15pt"><ui><checkButton/></ui><caption placement="right" reserve="40pt"><value><text>old</text></value></caption></field>
  <field name="f" x="150pt" y="65pt" w="60pt" h="15pt"><ui><checkButton/></ui><caption placement="right" reserve="40pt"><value><text>new</text></value></caption></field>
</subform></template></xfa>
END
for option in --dynamic --written; do
    resources/test-forms/xfa/to_pdf.py "$work/asked.xdp" "$work/asked.pdf" "$option"
    expect 0 '' "$work/asked.pdf" accessible
    [ "$(sed -n 's/^    text		//p' "$work/out" | xargs)" = 'Name Town Car? one two Boat? old new' ] \
        || fail "$option: boxes are apart from their questions"
done

# Where a form flows from top to bottom, it is told in its own order: a text below a field is not its caption.
cat >"$work/flow.xdp" <<'END'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.3/"><subform name="f" layout="tb">
  <pageSet><pageArea name="P"><contentArea w="300pt" h="300pt"/><medium short="300pt" long="300pt"/></pageArea></pageSet>
  <subform name="costs" layout="tb"><subform layout="table" columnWidths="90pt"><subform layout="row">
    <draw><value><text>Prices</text></value></draw></subform></subform>
  <field name="remarks" w="200pt" h="20pt"><ui><textEdit/></ui></field></subform>
  <draw w="200pt" h="15pt"><value><text>Thanks</text></value></draw>
</subform></template></xfa>
END
resources/test-forms/xfa/to_pdf.py "$work/flow.xdp" "$work/flow.pdf" --dynamic
expect 0 '' "$work/flow.pdf" accessible
[ "$(grep -o 'Prices\|remarks\|Thanks' "$work/out" | xargs)" = 'Prices remarks Thanks' ] || fail 'a text below a field is told first'

# Each arrow key tells the day of an open calendar. Tab takes it, but not one that was only offered.
cat >"$work/day.xdp" <<'END'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.3/"><subform name="f" layout="tb" locale="en_US">
  <pageSet><pageArea name="P"><contentArea w="300pt" h="300pt"/><medium short="300pt" long="300pt"/></pageArea></pageSet>
  <field name="day" w="200pt" h="20pt"><ui><dateTimeEdit/></ui><value><date>2031-01-05</date></value></field>
</subform></template></xfa>
END
for option in --dynamic --written --needs-rendering --static; do
    resources/test-forms/xfa/to_pdf.py "$work/day.xdp" "$work/day.pdf" "$option"
    expect 0 '^      calendar	Monday	2031-01-06	focused$' "$work/day.pdf" key Tab key Down key Right accessible
    expect 0 '^f.0..day.0.	text	Jan 6, 2031$' "$work/day.pdf" key Tab key Down key Right key Return accessible fields
    expect 0 '^f.0..day.0.	text	Jan 6, 2031$' "$work/day.pdf" key Tab key Down key Right key Space accessible fields
    ! grep calendar "$work/out" || fail "the calendar is told when it has closed"
    expect 0 '^f.0..day.0.	text	Jan 6, 2031$' "$work/day.pdf" key Tab key Down key Right save "$work/a.pdf" key Tab fields
    expect 0 '^f.0..day.0.	text	Jan 5, 2031$' "$work/day.pdf" key Tab key Down key Right key Escape key Tab fields
    expect 0 '^f.0..day.0.	text	Feb 3, 2031$' "$work/day.pdf" key Tab key Down write 2/3/2031 key Return fields
    expect 0 '^f.0..day.0.	text	Feb 3, 2031$' "$work/day.pdf" key Tab key Down key Space write 2/3/2031 key Return fields
    expect 0 '^    date field	day	2/3	focused$' "$work/day.pdf" key Tab write 2/3 accessible
done

# A German form names the days in German, and shows a date with its whole year to who comes back to it.
sed -i -e 's/en_US/de_DE/' -e 's/01-05/07-05/' "$work/day.xdp"
for option in --dynamic --written; do
    resources/test-forms/xfa/to_pdf.py "$work/day.xdp" "$work/day.pdf" "$option"
    expect 0 '^      calendar	Sonntag	2031-07-06	focused$' "$work/day.pdf" key Tab key Down key Right accessible
    expect 0 '^    date field	day	05.07.2031	focused' "$work/day.pdf" key Tab accessible
done

# Where the template has no name for a box, its page may.
cat >"$work/apart.xdp" <<'END'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.6/"><subform name="f">
  <pageSet><pageArea name="P"><contentArea w="300pt" h="300pt"/><medium short="300pt" long="300pt"/></pageArea></pageSet>
  <field name='a' w='10pt' h='10pt'><ui><checkButton/></ui></field>
  <draw x='32pt' w='80pt' h='10pt'><value><text>By mail</text></value></draw></subform></template></xfa>
END
resources/test-forms/xfa/to_pdf.py "$work/apart.xdp" "$work/apart.pdf" --needs-rendering
expect 0 '^    check box	By mail	' "$work/apart.pdf" accessible

# A link says its text, and not only where it leads.
cat >"$work/link.xdp" <<'END'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.6/"><subform name="f" layout="tb">
  <pageSet><pageArea name="P"><contentArea w="300pt" h="300pt"/><medium short="300pt" long="300pt"/></pageArea></pageSet>
  <draw w="200pt" h="20pt"><value><exData contentType="text/html"><body xmlns="http://www.w3.org/1999/xhtml"><p>See
    <a href="http://x.org/">our rules</a>.</p></body></exData></value></draw></subform></template></xfa>
END
for option in --dynamic --written --needs-rendering; do
    resources/test-forms/xfa/to_pdf.py "$work/link.xdp" "$work/link.pdf" "$option"
    expect 0 '^    link	our rules	http://x.org/	focused$' "$work/link.pdf" key Tab accessible
done

# People who read from the right hear the answer on the right first.
answer()
{
    echo "<field name='$1' w='90pt' h='20pt'><ui><checkButton/></ui><caption placement='left' reserve='60pt'><value>\
<text>$2</text></value></caption><items><text>$1</text></items></field>"
}
cat >"$work/right.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.6/"><subform name="f" layout="tb">
  <pageSet><pageArea name="P"><contentArea w="300pt" h="300pt"/><medium short="300pt" long="300pt"/></pageArea></pageSet>
  <exclGroup name="g" w="200pt" layout="rl-tb">$(answer y כן)$(answer n לא)</exclGroup></subform></template></xfa>
END
resources/test-forms/xfa/to_pdf.py "$work/right.xdp" "$work/right.pdf" --dynamic
expect 0 '^      radio button	כן		$' "$work/right.pdf" accessible
tr '\n' ' ' <"$work/out" | grep -q 'button	כן.*button	לא' || fail 'the answers are told from the left'
# So it is on a page whose texts stand on the left, but for the captions.
said() { echo "<draw x='$1' y='$2' w='70pt' h='15pt'><value><text>$3</text></value></draw>"; }
cat >"$work/captions.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.6/"><subform name="f">
  <pageSet><pageArea name="P"><contentArea w="300pt" h="300pt"/><medium short="300pt" long="300pt"/></pageArea></pageSet>
  $(said 225pt 0pt שם)$(said 115pt 0pt עיר)$(said 0pt 60pt 'ילדים וחברים')$(said 0pt 80pt 'בתים וגנים')$(said 0pt 100pt 'כלבים וחתולים')
  <field name='a' x='150pt' w='45pt' h='15pt'/><field name='b' w='70pt' h='15pt'/></subform></template></xfa>
END
resources/test-forms/xfa/to_pdf.py "$work/captions.xdp" "$work/captions.pdf" --needs-rendering
expect 0 '' "$work/captions.pdf" accessible
tr -s '\t\n ' ' ' <"$work/out" | grep -q 'text שם text field שם.*text עיר text field עיר' || fail 'captions on the right are told behind their fields'

# What the page shows is told: formatted values, what stands on buttons, and the text of links. From a place that a
# link has led to, Tab goes on.
cat >"$work/shown.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [5 0 R 6 0 R 7 0 R 13 0 R 8 0 R 12 0 R] /DA (/Helv 9 Tf 0 g)>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R 4 0 R] /Count 2 /MediaBox [0 0 200 200] /Resources <</Font <</F 9 0 R>> >> >> endobj
3 0 obj <</Type /Page /Parent 2 0 R /Annots [10 0 R 5 0 R 6 0 R 7 0 R 13 0 R] /Contents 11 0 R>> endobj
4 0 obj <</Type /Page /Parent 2 0 R /Annots [12 0 R 8 0 R]>> endobj
5 0 obj <</Subtype /Widget /Rect [9 129 90 150] /FT /Tx /T (rate) /V (4.5)
  /AA <</F <</S /JavaScript /JS (AFPercent_Format\(2, 0\))>> >> >> endobj
6 0 obj <</Subtype /Widget /Rect [9 99 90 120] /FT /Btn /Ff 65536 /T (print) /MK <</CA (Print)>>
  /A <</S /JavaScript /JS (1)>> >> endobj
7 0 obj <</Subtype /Widget /Rect [9 69 90 90] /FT /Btn /Ff 65536 /T (send) /MK <</CA (Send)>>
  /A <</S /SubmitForm /F (http://127.0.0.1:1/)>> >> endobj
13 0 obj <</Subtype /Widget /Rect [99 69 190 90] /FT /Btn /Ff 65536 /T (Push Button 2) /AP <</N 14 0 R>> >> endobj
14 0 obj <</Subtype /Form /BBox [0 0 91 21] /Resources <</Font <</F 9 0 R>> >> /Length 39>> stream
BT /F 10 Tf 9 6 Td (Delete all) Tj ET 
endstream endobj
8 0 obj <</Subtype /Widget /Rect [9 9 90 30] /FT /Tx /T (below)>> endobj
9 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>> endobj
10 0 obj <</Subtype /Link /Rect [32 159 80 180] /Dest [4 0 R /XYZ 0 100 0]>> endobj
11 0 obj <</Length 49>> stream
BT /F 10 Tf 10 165 Td (See  page  two  now.) Tj ET
endstream endobj
12 0 obj <</Subtype /Widget /Rect [9 129 90 150] /FT /Tx /T (above)>> endobj
trailer <</Root 1 0 R>>
END
expect 0 '^    text field	rate	450.00%	$' "$work/shown.pdf" accessible
expect 0 '^    text field	rate	4.5	focused, selected$' "$work/shown.pdf" key Tab key Tab accessible
expect 0 '^    button	Print		$' "$work/shown.pdf" accessible
expect 0 '^    button	Send		$' "$work/shown.pdf" accessible
expect 0 '^    button	Delete all		$' "$work/shown.pdf" accessible
expect 0 '^    link	page two		focused$' "$work/shown.pdf" key Tab accessible
expect 0 '^    text field	below		focused$' "$work/shown.pdf" key Tab key Return key Tab accessible

# Bitmap fonts say what they show by the names of their glyphs, which TeX numbers, and are as large as any, also when
# their first letter is wide. A box parts the words beside it, also in rows that have no blanks.
codes='31 32 46 83 97 101 103 110 111 112 116 119'
{
    sed '/^9 0 obj/d; /^trailer/d' "$work/shown.pdf"
    cat <<END
9 0 obj <</Type /Font /Subtype /Type3 /FontBBox [0 0 1 1] /FontMatrix [1 0 0 1 0 0]
  /FirstChar 31 /LastChar 119 /Widths [1.5 $(printf '.5 %.0s' {32..119})]
  /Encoding <</Differences [$(for code in $codes; do echo "$code /a$code"; done)]>>
  /CharProcs <<$(printf '/a%s 13 0 R ' $codes)>> >> endobj
13 0 obj <</Length 22>> stream
.5 0 d0 0 0 .4 .6 re f
endstream endobj
4 0 obj <</Type /Page /Parent 2 0 R /Annots [12 0 R] /Contents 14 0 R>> endobj
14 0 obj <</Length 107>> stream
BT /F 10 Tf 10 135 Td [(to) -1550 (two) -1550 (\037at)] TJ 0 -21 Td [(to) -1550 (two) -1550 (\037at)] TJ ET
endstream endobj
12 0 obj <</Subtype /Widget /Rect [22 134 32 144] /FT /Btn /T (box)>> endobj
trailer <</Root 1 0 R>>
END
} >"$work/bitmaps.pdf"
expect 0 '^    link	page two		$' "$work/bitmaps.pdf" accessible
expect 0 '^1	35,172,80,163$' "$work/bitmaps.pdf" find 'page  two'
expect 0 '^    text		two fflat	$' "$work/bitmaps.pdf" accessible

# Its signs come from a font without letters, and have other numbers there.
cat >"$work/signs.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 200 200] /Resources <</Font <</F 4 0 R>> >> >> endobj
3 0 obj <</Type /Page /Parent 2 0 R /Contents 6 0 R>> endobj
4 0 obj <</Type /Font /Subtype /Type3 /FontBBox [0 0 1 1] /FontMatrix [1 0 0 1 0 0] /FirstChar 178 /LastChar 191
  /Widths [.5 0 0 0 0 0 0 0 0 0 0 0 0 .5] /Encoding <</Differences [178 /a178 191 /a191]>>
  /CharProcs <</a178 5 0 R /a191 5 0 R>> >> endobj
5 0 obj <</Length 22>> stream
.5 0 d0 0 0 .4 .6 re f
endstream endobj
6 0 obj <</Length 38>> stream
BT /F 10 Tf 10 135 Td (\277\262) Tj ET 
endstream endobj
trailer <</Root 1 0 R>>
END
expect 0 '^    text		€²	$' "$work/signs.pdf" accessible

# Each step in a list that has a value tells what is selected now, as the page shows it.
cat >"$work/towns.xdp" <<'END'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.6/"><subform name="f" layout="tb">
  <pageSet><pageArea name="P"><contentArea w="300pt" h="300pt"/><medium short="300pt" long="300pt"/></pageArea></pageSet>
  <field name="t" w="90pt" h="50pt"><ui><choiceList open="always"/></ui><items><text>Ulm</text><text>Bern</text></items>
    <items save="1"><text>1</text><text>2</text></items><value><text>1</text></value></field>
</subform></template></xfa>
END
for option in --dynamic --written; do
    resources/test-forms/xfa/to_pdf.py "$work/towns.xdp" "$work/towns.pdf" $option
    expect 0 '^    list	t	Bern	focused$' "$work/towns.pdf" accessible key Tab key Down accessible
    grep -q '^      item		Bern	selected$' "$work/out" || fail 'the item is not told'
done

# A drop-down tells what it offers now, also when it is filled as it opens.
cat >"$work/fresh.xdp" <<'END'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.6/"><subform name="f" layout="tb">
  <pageSet><pageArea name="P"><contentArea w="300pt" h="300pt"/><medium short="300pt" long="300pt"/></pageArea></pageSet>
  <field name="t" w="90pt" h="20pt"><ui><choiceList/></ui><items><text>Old</text></items><event activity="preOpen"><script
    contentType="application/x-javascript">this.clearItems(); this.addItem("New")</script></event></field>
</subform></template></xfa>
END
resources/test-forms/xfa/to_pdf.py "$work/fresh.xdp" "$work/fresh.pdf" --dynamic
expect 0 '^        item		New	' "$work/fresh.pdf" key Tab key Down accessible

# One that shows only what begins like the typed text still tells the right item.
sed 's|<choiceList/>|<choiceList textEntry="1"/>|; s|<text>Old</text>|&<text>New</text>|; s|<event.*||; s|^ *contentType.*|</field>|' \
    "$work/fresh.xdp" >"$work/typed.xdp"
resources/test-forms/xfa/to_pdf.py "$work/typed.xdp" "$work/typed.pdf" --dynamic
expect 0 '^        item		New	selected$' "$work/typed.pdf" key Tab key Down write N key Down accessible

# A list that is open isn't told as closed, also when the form was saved meanwhile.
for option in --dynamic --written; do
    resources/test-forms/xfa/to_pdf.py "$work/typed.xdp" "$work/typed.pdf" $option
    expect 0 '^      list			$' "$work/typed.pdf" key Tab key Down save "$work/a.pdf" accessible
    expect 0 '^    dropdown	.*	takes any text$' "$work/typed.pdf" accessible
done
expect 0 '^    dropdown	.*	focused, open$' "$sample" key Tab key Tab key Down accessible
expect 0 '^    dropdown	.*	focused$' "$sample" key Tab key Tab key Down key Tab key Shift+Tab accessible

# A page that lacks the end of a text is told, once, when it is printed or saved, and not where the field grows with
# it or has smaller letters.
cat >"$work/narrow.xdp" <<'END'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.3/"><subform name="f" layout="tb">
  <pageSet><pageArea name="P"><contentArea w="300pt" h="300pt"/><medium short="300pt" long="300pt"/></pageArea></pageSet>
  <field name="line" w="90pt" h="20pt"><ui><textEdit/></ui></field>
  <field name="lines" w="90pt" h="20pt"><ui><textEdit multiLine="1"/></ui></field>
  <field name="drop" w="90pt" h="20pt"><ui><choiceList/></ui><items><text>The first of all items</text></items></field>
  <field name="small" w="90pt" h="20pt"><ui><textEdit/></ui><font size="0pt" typeface="Arial"/></field>
  <field name="grows" w="90pt"><ui><textEdit multiLine="1"/></ui></field>
</subform></template></xfa>
END
long='one two three four five'
for option in --dynamic --written --needs-rendering; do
    resources/test-forms/xfa/to_pdf.py "$work/narrow.xdp" "$work/narrow.pdf" $option
    expect 0 'cut off' "$work/narrow.pdf" key Tab write "$long" key Tab write "$long" key Tab key Down key Down key Tab \
        write "$long" key Tab write "$long" key Tab key Tab key Tab accessible print "$work/paper.pdf" save "$work/cut.pdf"
    [ "$(grep -c 'cut off$' "$work/out")" -eq 3 ] || fail "$option: other fields are cut off"
    [ "$(grep -o 'whole text of\|\(line\|lines\|drop\) ([^)]*)' "$work/err" | wc -l)" -eq 4 ] || fail "$option: it isn't told once"
done
expect 0 'cut off$' "$sample" type name "$long $long $long $long" accessible print "$work/paper.pdf" save "$work/cut.pdf"
[ "$(grep -c 'whole text of these fields: name (one two' "$work/err")" -eq 1 ] || fail "it isn't told once in a plain form"
expect 0 '' "$work/cut.pdf" print "$work/paper.pdf"
grep -q 'whole text of these fields: name (one two' "$work/err" || fail "it isn't told when a form from elsewhere is printed"

# So are items of a list that it hides.
cat >"$work/rooms.xdp" <<'END'
<xfa xmlns="http://ns.adobe.com/xdp/"><template xmlns="http://www.xfa.org/schema/xfa-template/3.3/">
<subform name="f" layout="tb"><pageSet><pageArea><contentArea w="500pt" h="700pt"/><medium short="595pt" long="842pt"/></pageArea></pageSet>
  <field name="rooms" w="300pt" h="50pt"><ui><choiceList open="multiSelect"/></ui><items><text>Hall</text><text>Bath</text>
    <text>Kitchen</text><text>Attic</text><text>Yard</text><text>Cellar</text></items></field>
  <field name="heating" w="80pt" h="20pt"><ui><choiceList/></ui><items><text>Gas</text><text>Wood pellets and solar panels</text></items></field>
</subform></template></xfa>
END
for option in '' --dynamic; do
    resources/test-forms/xfa/to_pdf.py "$work/rooms.xdp" "$work/rooms.pdf" $option
    expect 0 '' "$work/rooms.pdf" choose 'f[0].rooms[0]' Bath choose 'f[0].heating[0]' Gas print "$work/paper.pdf"
    [ -s "$work/err" ] && fail "$option: an item that is in sight is told as hidden: $(cat "$work/err")"
    for rooms in 'Bath Cellar' 'Cellar Bath'; do
        expect 0 '' "$work/rooms.pdf" choose 'f[0].rooms[0]' ${rooms% *} add 'f[0].rooms[0]' ${rooms#* } \
            choose 'f[0].heating[0]' 'Wood pellets and solar panels' print "$work/paper.pdf"
        for told in 'rooms (.*Cellar' 'heating (Wood'; do
            grep -q "these fields: .*$told" "$work/err" || fail "$option, $rooms: nobody hears that the paper lacks $told"
        done
    done
done

# Where the caret stands is told, and what is selected.
resources/test-forms/xfa/to_pdf.py "$work/narrow.xdp" "$work/narrow.pdf" --dynamic
for form in "$sample" "$work/narrow.pdf"; do
    expect 0 '	Jöe	focused, caret after 2 of 3 characters$' "$form" key Tab write Jöe key Left accessible
    expect 0 "	Jöe	focused, selected, selection 'ö'$" "$form" key Tab write Jöe key Left key Shift+Left accessible
done

# What pages say is told where it is read: captions before their fields, and behind check boxes.
expect 0 '^    text		Name	$' "$sample" accessible
grep -A1 'text		Name' "$work/out" | grep -q 'first and last name' || fail 'a caption is not before its field'
grep -A1 'sail: blue' "$work/out" | grep -q 'text		Blue' || fail 'what a button is for is not behind it'

# A heading comes before all fields below it, also where the nearest is a later one, and in its own column.
cat >"$work/heading.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [5 0 R 6 0 R 7 0 R 8 0 R] /DA (/Helv 9 Tf 0 g)>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 300 200] /Annots [5 0 R 6 0 R 7 0 R 8 0 R] /Contents 4 0 R
  /Resources <</Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>> >> >> >> endobj
4 0 obj <</Length 56>> stream
BT /F 10 Tf 10 180 Td (Spouse) Tj 130 -102 Td (We) Tj ET
endstream endobj
5 0 obj <</Subtype /Widget /Rect [200 150 290 165] /FT /Tx /T (name)>> endobj
6 0 obj <</Subtype /Widget /Rect [10 100 20 110] /FT /Btn /T (widowed)>> endobj
7 0 obj <</Subtype /Widget /Rect [10 60 100 75] /FT /Tx /T (left)>> endobj
8 0 obj <</Subtype /Widget /Rect [140 60 230 75] /FT /Tx /T (right)>> endobj
trailer <</Root 1 0 R>>
END
expect 0 '^    text		Spouse	$' "$work/heading.pdf" accessible
[ "$(cut -f 2,3 "$work/out" | tr -d '\t' | xargs)" = 'Spouse name widowed left We right' ] || fail 'headings are elsewhere'

# What is in a frame beside other fields is told in one go, and where it ends, whether the frame was drawn as one or of
# four lines.
for frame in '150 90 140 100 re S' '150 90 m 150 190 l S 290 90 m 290 190 l S 150 90 m 290 90 l S 150 190 m 290 190 l S'; do
    cat >"$work/frame.pdf" <<END
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [5 0 R 6 0 R 7 0 R 8 0 R 9 0 R] /DA (/Helv 9 Tf 0 g)>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 300 200] /Annots [5 0 R 6 0 R 7 0 R 8 0 R 9 0 R] /Contents 4 0 R
  /Resources <</Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>> >> >> >> endobj
4 0 obj <</Length $((${#frame} + 152))>> stream
$frame
BT /F 9 Tf 160 175 Td (For the office) Tj -150 -25 Td (Name) Tj 150 0 Td (Card) Tj
-150 -30 Td (Town) Tj 150 0 Td (Clerk) Tj -150 -60 Td (Phone) Tj ET
endstream endobj
5 0 obj <</Subtype /Widget /Rect [50 146 140 160] /FT /Tx /T (a)>> endobj
6 0 obj <</Subtype /Widget /Rect [190 146 280 160] /FT /Tx /T (b)>> endobj
7 0 obj <</Subtype /Widget /Rect [50 116 140 130] /FT /Tx /T (c)>> endobj
8 0 obj <</Subtype /Widget /Rect [190 116 280 130] /FT /Tx /T (d)>> endobj
9 0 obj <</Subtype /Widget /Rect [50 56 140 70] /FT /Tx /T (e)>> endobj
trailer <</Root 1 0 R>>
END
    expect 0 '^    group' "$work/frame.pdf" accessible
    [ "$(sed -n 's/^      [a-z ]*//p' "$work/out" | tr -d '\t' | xargs)" = 'For the office Card b Clerk d' ] || fail "$frame: the frame has something else"
    [ "$(cut -f 2,3 "$work/out" | tr -d '\t' | xargs)" = 'Name a Town c For the office Card b Clerk d Phone e' ] || fail "$frame: the frame is elsewhere"
done

# The number of a caption stands before its words also where those happen to begin above another field.
cat >"$work/numbered.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [5 0 R 6 0 R 7 0 R 8 0 R]>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 500 200] /Annots [5 0 R 6 0 R 7 0 R 8 0 R] /Contents 4 0 R
  /Resources <</Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>> >> >> >> endobj
4 0 obj <</Length 105>> stream
BT /F 9 Tf 10 180 Td (1. Issued on) Tj 158 0 Td (2.) Tj 10 0 Td (Valid until) Tj 149 0 Td (3. By) Tj ET
endstream endobj
5 0 obj <</Subtype /Widget /Rect [10 162 123 177] /FT /Tx /T (a)>> endobj
6 0 obj <</Subtype /Widget /Rect [168 162 282 177] /FT /Tx /T (b)>> endobj
7 0 obj <</Subtype /Widget /Rect [327 162 440 177] /FT /Tx /T (c)>> endobj
8 0 obj <</Subtype /Widget /Rect [178 140 190 150] /FT /Btn /T (d)>> endobj
trailer <</Root 1 0 R>>
END
expect 0 '' "$work/numbered.pdf" accessible
[ "$(cut -f 2,3 "$work/out" | tr -d '\t' | xargs)" = '1. Issued on a 2. Valid until b 3. By c d' ] || fail 'a numbered caption is elsewhere'

# Heads that are close to each other may stand a little aside of their fields.
cat >"$work/heads.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [5 0 R 6 0 R]>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 200 200] /Annots [5 0 R 6 0 R] /Contents 4 0 R
  /Resources <</Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>> >> >> >> endobj
4 0 obj <</Length 56>> stream
BT /F 10 Tf 17 180 Td (Number) Tj 45 0 Td (State) Tj ET
endstream endobj
5 0 obj <</Subtype /Widget /Rect [13 160 45 175] /FT /Tx /T (a)>> endobj
6 0 obj <</Subtype /Widget /Rect [58 160 107 175] /FT /Tx /T (b)>> endobj
trailer <</Root 1 0 R>>
END
expect 0 '' "$work/heads.pdf" accessible
[ "$(cut -f 2,3 "$work/out" | tr -d '\t' | xargs)" = 'Number a State b' ] || fail 'two heads are one text'

# Boxes may lie over characters of a line that show some on paper, and a number before a field isn't that of a list.
# Dotted lines are to write on, also where the field is a little longer. Boxes are called by the words beside them.
cat >"$work/ticks.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [5 0 R 6 0 R 7 0 R 8 0 R 9 0 R]>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 200 200] /Annots [5 0 R 6 0 R 7 0 R 8 0 R 9 0 R] /Contents 4 0 R
  /Resources <</Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Courier>> >> >> >> endobj
4 0 obj <</Length 124>> stream
BT /F 10 Tf 10 100 Td (Drink: o tea o milk) Tj 0 -40 Td (1.) Tj 60 0 Td (cups) Tj
-60 -30 Td (Way ......., by .......) Tj ET
endstream endobj
5 0 obj <</Subtype /Widget /Rect [51 98 59 108] /FT /Btn /T (a)>> endobj
6 0 obj <</Subtype /Widget /Rect [87 98 95 108] /FT /Btn /T (b)>> endobj
7 0 obj <</Subtype /Widget /Rect [25 56 65 70] /FT /Tx /T (c)>> endobj
8 0 obj <</Subtype /Widget /Rect [34 26 79.5 40] /FT /Tx /T (d)>> endobj
9 0 obj <</Subtype /Widget /Rect [106 26 148 40] /FT /Tx /T (e)>> endobj
trailer <</Root 1 0 R>>
END
expect 0 '^    check box	Drink: milk	' "$work/ticks.pdf" accessible
[ "$(cut -f 2,3 "$work/out" | tr -d '\t' | xargs)" = 'Drink: Drink: tea tea Drink: milk milk 1. c cups Way d , by e' ] || fail 'boxes in a line are not beside their answers'
# So are fields that stand on the line.
sed -i '/ 26 /{s/ 26 / 32.5 /;s/ 40]/ 46.5]/}' "$work/ticks.pdf"
expect 0 '' "$work/ticks.pdf" accessible
[ "$(tail -n 4 "$work/out" | cut -f 2,3 | tr -d '\t' | xargs)" = 'Way d , by e' ] || fail 'fields on a dotted line are told behind it'

# Two questions may stand close beside each other, and the boxes of one in line with the end of the other. None is
# called by what the other one asks.
# called WHAT NAMES CONTENT PLACE...: the names of the check boxes that stand at these places of a page, beside text
# fields at those with a t.
called() {
    local what=$1 names=$2 stream=$3 number=5 place x y kind width widgets
    shift 3
    {
        echo '%PDF-1.7'
        for place in "$@"; do
            x=${place%,*} y=${place#*,} kind=Btn width=10
            [[ $y != *t ]] || kind=Tx width=60 y=${y%t}
            echo "$number 0 obj <</Subtype /Widget /Rect [$x $y $((x + width)) $((y + 10))] /FT /$kind /T (b$number)>> endobj"
            number=$((number + 1))
        done
        widgets=$(seq -f '%g 0 R' 5 $((number - 1)) | xargs)
        cat <<END
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [$widgets]>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 300 200] /Annots [$widgets] /Contents 4 0 R
  /Resources <</Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>> >> >> >> endobj
4 0 obj <</Length ${#stream}>> stream
$stream
endstream endobj
trailer <</Root 1 0 R>>
END
    } >"$work/boxes.pdf"
    expect 0 '' "$work/boxes.pdf" accessible
    [ "$(grep 'check box' "$work/out" | cut -f 2 | paste -sd '|')" = "$names" ] || fail "$what: $(cat "$work/out")"
}
answers='64 0 Td (yes) Tj 35 0 Td (no) Tj'
called 'a box is called by the question beside its own' \
    'Swims. yes|Swims. no|Rides. yes|Rides. no|Sings. yes|Sings. no|Climbs. yes|Climbs. no|Medicines? yes|Medicines? no' \
    "BT /F 10 Tf 10 180 Td (Swims) Tj $answers 23 0 Td (Rides) Tj $answers
-221 -20 Td (Sings) Tj $answers 23 0 Td (Climbs) Tj $answers
-221 -90 Td (Any operation) Tj 0 -12 Td (since May?) Tj 140 12 Td (Medicines?) Tj 14 -12 Td (yes) Tj 35 0 Td (no) Tj ET" \
    60,179 95,179 182,179 217,179 60,159 95,159 182,159 217,159 150,57 185,57

# Marks stand above their boxes, and the numbers of a scale below them.
called 'boxes of columns' 'Art. +|Art. very bad|Music. +|Music. very bad|Would you come again? 0|Would you come again? 1' \
    'BT /F 10 Tf 103 180 Td (+) Tj 40 6 Td (very) Tj 0 -11 Td (bad) Tj -133 -15 Td (Art) Tj 0 -15 Td (Music) Tj
0 -45 Td (Would you come again?) Tj 93 -32 Td (0) Tj 46 0 Td (1) Tj ET' 100,160 146,160 100,145 146,145 100,80 146,80

called 'boxes of a shorter row' 'Art. Yes|Art. No|Music. Yes|Music. No|Dance. Yes|Dance. No' \
    'BT /F 10 Tf 100 180 Td (Yes) Tj 30 0 Td (No) Tj 100 0 Td (Yes) Tj 30 0 Td (No) Tj -240 -14 Td (Art) Tj 150 0 Td (Music) Tj
-150 -15 Td (Dance) Tj ET' 103,165 131,165 233,165 261,165 103,150 131,150

called 'boxes beside a field' 'Hall. fine|Hall. damaged' 'BT /F 10 Tf 10 160 Td (Hall) Tj 84 16 Td (fine) Tj
40 0 Td (damaged) Tj 66 0 Td (Remarks) Tj ET' 98,159 138,159 190,159t
called 'a scale between two words' 'Does it hurt? 0|Does it hurt? 1' 'BT /F 10 Tf 10 180 Td (Does it hurt?) Tj 0 -20 Td (never) Tj
90 0 Td (always) Tj -47 -14 Td (0) Tj 20 0 Td (1) Tj ET' 50,159 70,159

called 'scales between two words, behind what they are for' 'Food. 1|Food. 2|Beds. 1|Beds. 2' \
    'BT /F 10 Tf 10 180 Td (Food) Tj 50 0 Td (bad) Tj 60 0 Td (good) Tj -36 -14 Td (1) Tj 20 0 Td (2) Tj
-94 -26 Td (Beds) Tj 50 0 Td (bad) Tj 60 0 Td (good) Tj -36 -14 Td (1) Tj 20 0 Td (2) Tj ET' 82,179 102,179 82,139 102,139
[ "$(grep 'text	' "$work/out" | cut -f 3 | paste -sd ' ')" = 'Food bad good 1 2 Beds bad good 1 2' ] || fail "the ends change places"

called 'boxes in columns, well behind their words' 'hay fever|quiet room' \
    'BT /F 10 Tf 10 180 Td (hay fever) Tj 130 0 Td (quiet room) Tj ET' 90,179 220,179

called 'boxes below the heads of two columns' 'Mother. yes|Mother. no|Father. yes|Father. no' \
    'BT /F 10 Tf 10 180 Td (Mother) Tj 120 0 Td (Father) Tj -106 -15 Td (yes) Tj 40 0 Td (no) Tj 80 0 Td (yes) Tj
40 0 Td (no) Tj ET' 10,164 50,164 130,164 170,164

called 'boxes behind their words, below what is asked' 'Smoker. yes|Smoker. no|Driver. yes|Driver. no' \
    'BT /F 10 Tf 10 180 Td (Smoker) Tj 0 -14 Td (yes) Tj 41 0 Td (no) Tj -41 -17 Td (Driver) Tj 0 -14 Td (yes) Tj
41 0 Td (no) Tj ET' 30,165 66,165 30,134 66,134

# As browsers write Arabic: what each glyph stands for, as they stand from the left
spoken() { echo "/Span <</ActualText $1>> BDC (-) Tj EMC"; }
called 'a box with an Arabic word on its left' 'السلام' "BT /F 10 Tf 10 180 Td $(spoken '<FEFF0645>') $(spoken '<FEFF06440627>')
$(spoken '<FEFF0633>') $(spoken '<FEFF0644>') $(spoken '(\376\377\006\047)') ET" 32,179

# The number of a footnote is part of its word.
called 'boxes a little before their words' 'First aid 1|Pottery' \
    'BT /F 10 Tf 36 180 Td (First aid) Tj 0 -15 Td (Pottery) Tj /F 6 Tf 36 18 Td (1) Tj ET' 10,179 10,164

called 'a box above another cell' 'Radio|Post' '10 101 120 30 re S 10 60 120 41 re S BT /F 10 Tf 34 104 Td (Radio) Tj
0 -12 Td (Your bank) Tj 0 -24 Td (Post) Tj ET' 20,103 20,67

# Neither the number of an item nor the question before the first of several answers is the name of a box.
called 'boxes behind a number or a question' 'letters|parcels|fish|meat' 'BT /F 10 Tf 10 180 Td (1.) Tj 26 0 Td (letters) Tj
-26 -15 Td (2.) Tj 26 0 Td (parcels) Tj -26 -45 Td (Meal) Tj 40 0 Td (fish) Tj 0 -15 Td (meat) Tj ET' \
    23,179 23,164 37,119 37,104

# The text of a scanned page lies invisibly over its picture, the label of a field may lie in that, and the number of
# an item may stand well apart from it. Tagged pages describe their pictures. A sentence that runs from right to left
# stays in order around its link.
cat >"$work/scan.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R] /DA (/Helv 9 Tf 0 g)>>
  /StructTreeRoot <</K [<</S /Figure /Alt (A map) /Pg 3 0 R /A <</O /Layout /BBox [150 150 190 190]>> >>]>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 200 200] >> endobj
3 0 obj <</Type /Page /Parent 2 0 R /Annots [4 0 R 9 0 R] /Contents 5 0 R /Resources <</Font <</F 6 0 R /H 7 0 R>> >> >> endobj
4 0 obj <</Subtype /Widget /Rect [9 90 190 130] /FT /Tx /T (town) /V (Ulm)>> endobj
5 0 obj <</Length 139>> stream
BT 3 Tr /F 9 Tf 10 165 Td (1.) Tj 30 0 Td (Residents only) Tj -30 -45 Td 0 Tr /F 6 Tf (Town) Tj ET
BT /H 9 Tf 150 30 Td (DCB A) Tj ET
endstream endobj
6 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>> endobj
7 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Helvetica /ToUnicode 8 0 R>> endobj
8 0 obj <</Length 116>> stream
1 begincodespacerange <00> <FF> endcodespacerange
3 beginbfchar <41> <05D0> <42> <05D1> <44> <05D3> endbfchar
1 beginbfrange <43> <43> [<06440627>] endbfrange
endstream endobj
9 0 obj <</Subtype /Link /Rect [149 25 169 40]>> endobj
trailer <</Root 1 0 R>>
END
expect 0 '^    text		1. Residents only	$' "$work/scan.pdf" accessible
[ "$(sed -n '4,8s/	*$//p' "$work/out")" = '    picture	A map
    text		Town
    text field	town	Ulm
    text		א
    link	בلاד' ] || fail 'a label in its field, or text that runs from right to left, is told wrong'
expect 0 '^1	' "$work/scan.pdf" find 'א ב'

# A scanned page whose text nobody has read isn't told as an empty one.
cat >"$work/picture.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 200 200]>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /Contents 4 0 R>> endobj
4 0 obj <</Length 63>> stream
180 0 0 180 10 10 cm BI /W 1 /H 1 /BPC 8 /CS /G ID x EI        
endstream endobj
trailer <</Root 1 0 R>>
END
expect 0 '^    picture	This page is a picture without text	' "$work/picture.pdf" accessible

# A page may be drawn as one object, and then its columns are, too.
cat >"$work/object.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 200 200]>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /Contents 4 0 R /Resources <</XObject <</X 5 0 R>> >> >> endobj
4 0 obj <</Length 5>> stream
/X Do
endstream endobj
5 0 obj <</Subtype /Form /BBox [0 0 200 200] /Resources <</Font <</F 6 0 R>> >> /Length 103>> stream
BT /F 10 Tf 10 160 Td (We need) Tj 0 -11 Td (your help.) Tj 90 13 Td (Bring) Tj 0 -10 Td (paint.) Tj ET
endstream endobj
6 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Courier>> endobj
trailer <</Root 1 0 R>>
END
expect 0 '^    text		We need your help.	$' "$work/object.pdf" accessible

# Tagged pages are told as their tags arrange them: here a line at the end comes first, and cells touch. What the
# tags leave out, as the fields in the table, stays beside what it stands beside, or with its caption.
cat >"$work/tagged.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R 5 0 R 13 0 R 14 0 R] /DA (/Helv 9 Tf 0 g)>> /StructTreeRoot 10 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 200 200] /Resources <</Font <</F 6 0 R>>
  /XObject <</X 8 0 R>> /Properties <</M <</MCID 9>> >> >> >> endobj
3 0 obj <</Type /Page /Parent 2 0 R /Annots [13 0 R 14 0 R 4 0 R 5 0 R] /Contents 7 0 R>> endobj
4 0 obj <</Subtype /Widget /Rect [90 100 150 115] /FT /Tx /T (pieces) /V (2)>> endobj
5 0 obj <</Subtype /Widget /Rect [90 10 150 25] /FT /Tx /T (name) /V (Ann) /StructParent 0>> endobj
6 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Courier>> endobj
7 0 obj <</Length 441>> stream
BT /F 10 Tf 1 0 0 rg
/P <</MCID 0>> BDC 10 180 Td (Article) Tj EMC /P <</MCID 1>> BDC (Pieces) Tj EMC
/P <</MCID 2>> BDC 0 -30 Td (Size) Tj EMC /P <</MCID 3>> BDC 80 0 Td (Colour) Tj EMC
/P <</MCID 4>> BDC -80 -45 Td (Tent) Tj EMC
/P <</MCID 5>> BDC 0 -25 Td (1.) Tj EMC /P <</MCID 6>> BDC 30 0 Td (By ) Tj EMC /P <</MCID 7>> BDC (po) Tj EMC /P <</MCID 8>> BDC (st) Tj EMC
/P /M BDC -30 -25 Td (Order) Tj EMC 0 -15 Td (Thank you) Tj ET /X Do
endstream endobj
8 0 obj <</Subtype /Form /BBox [0 0 200 200] /Resources <</Font <</F 6 0 R>> >> /Length 61>> stream
/P <</MCID 0>> BDC BT /F 10 Tf 10 15 Td (Your name) Tj ET EMC
endstream endobj
10 0 obj <</RoleMap <</Title /H1>> /K [<</S /Title /Pg 3 0 R /K 9>> 11 0 R 12 0 R
  <</S /P /Pg 3 0 R /K [<</Type /MCR /Stm 8 0 R /MCID 0>> <</Type /OBJR /Obj 5 0 R>> 10 0 R]>>]>> endobj
11 0 obj <</S /Table /Pg 3 0 R /K [<</S /TR /K [<</S /TH /K 0>> <</S /TH /K 1>>]>>
  <</S /TR /K [<</S /TD /K 2>> <</S /TD /K 3>>]>>
  <</S /TR /K [<</S /TH /A <</O /Table /Scope /Row>> /K 4>> <</S /TD>>]>> 11 0 R]>> endobj
12 0 obj <</S /L /Pg 3 0 R /K <</S /LI /K [<</S /Lbl /K 5>> <</S /LBody /K [6 7 <</S /Span /K 8>>]>>]>> >> endobj
13 0 obj <</Subtype /Widget /Rect [10 130 60 145] /FT /Tx /T (size)>> endobj
14 0 obj <</Subtype /Widget /Rect [90 130 150 145] /FT /Tx /T (colour)>> endobj
trailer <</Root 1 0 R>>
END
expect 0 '' "$work/tagged.pdf" accessible
[ "$(sed -n '3,$s/	*$//p' "$work/out")" = '    heading	Order	1
    text		Thank you
    table
      row
        column header
          text		Article
        column header
          text		Pieces
      row
        cell
          text		Size
          text field	size
        cell
          text		Colour
          text field	colour
      row
        row header
          text		Tent
        text field	pieces	2
    list			read-only
      item			read-only
        text		1. By post
    text		Your name
    text field	name	Ann' ] || fail 'tags are not followed'

# Fields below the headings of a table stand in their rows, the first ones, too.
cat >"$work/headed.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R 5 0 R 8 0 R] /DA (/Helv 9 Tf 0 g)>> /StructTreeRoot 10 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 200 200] /Resources <</Font <</F 6 0 R>> >> >> endobj
3 0 obj <</Type /Page /Parent 2 0 R /Annots [4 0 R 5 0 R 8 0 R] /Contents 7 0 R>> endobj
4 0 obj <</Subtype /Widget /Rect [80 162 130 175] /FT /Tx /T (yours)>> endobj
5 0 obj <</Subtype /Widget /Rect [140 162 190 175] /FT /Tx /T (hers)>> endobj
6 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Courier>> endobj
7 0 obj <</Length 185>> stream
BT /F 10 Tf /P <</MCID 0>> BDC 80 180 Td (You) Tj EMC /P <</MCID 1>> BDC 60 0 Td (She) Tj EMC
/P <</MCID 2>> BDC -130 -15 Td (Wages) Tj EMC /P <</MCID 3>> BDC 0 -15 Td (Rent) Tj EMC ET
endstream endobj
8 0 obj <</Subtype /Widget /Rect [140 147 190 160] /FT /Tx /T (rent)>> endobj
10 0 obj <</K <</S /Table /Pg 3 0 R /K [<</S /TR /K [<</S /TH>> <</S /TH /K 0>> <</S /TH /K 1>>]>>
  <</S /TR /K [<</S /TD /K 2>> <</S /TD>> <</S /TD>>]>> <</S /TR /K [<</S /TD /K 3>> <</S /TD>> <</S /TD>>]>>]>> >> endobj
trailer <</Root 1 0 R>>
END
expect 0 '' "$work/headed.pdf" accessible
[ "$(sed -n '/Wages/,$s/[	 ]*$//p' "$work/out")" = '        text		Wages
        text field	yours
        text field	hers
      row
        text		Rent
        cell
        text field	rent' ] || fail 'fields are told with the headings of their table'
[ "$(grep -c She "$work/out")" -eq 1 ] || fail 'a heading is told again for a row without all fields'
# The next line of an answer stands in its cell.
sed 's/(Rent)/(    )/; s,<</S /TR /K \[<</S /TD /K 3>> <</S /TD>> <</S /TD>>\]>>,,' "$work/headed.pdf" >"$work/address.pdf"
expect 0 '' "$work/address.pdf" accessible
[ "$(sed -n '/yours/,$p' "$work/out" | tr -d '\t' | xargs)" = 'text fieldyours cell text fieldhers text fieldrent' ] ||
    fail 'the second line of an answer is told apart from the first one'
# So it does in each row of a table that holds nothing but fields.
sed 's/(Wages)/(     )/; s/(Rent)/(    )/; s/8 0 R\]/8 0 R 11 0 R 12 0 R]/; s,<</S /TH>> ,,; s,/TD /K [23]>> <</S /TD>>,/TD>>,g
    s,^8 0 obj.*,&\n11 0 obj <</Subtype /Widget /Rect [80 125 130 138] /FT /Tx /T (his)>> endobj\
12 0 obj <</Subtype /Widget /Rect [140 125 190 138] /FT /Tx /T (theirs)>> endobj,' "$work/headed.pdf" >"$work/companies.pdf"
expect 0 '' "$work/companies.pdf" accessible
[ "$(sed -n '/yours/,$p' "$work/out" | tr -d '\t' | xargs)" = \
    'text fieldyours cell text fieldhers text fieldrent row text fieldhis text fieldtheirs' ] ||
    fail 'the second line of an answer is told in the next row'
sed 's, /StructTreeRoot 10 0 R,,' "$work/headed.pdf" >"$work/untagged.pdf"
expect 0 '' "$work/untagged.pdf" accessible
[ "$(grep -c She "$work/out")" -eq 2 ] || fail 'without tags, nothing tells whose rent it is'
# Nor do tags that know of no table.
sed 's,/S /Table,/S /Div,; s,/S /T[RHD],/S /P,g' "$work/headed.pdf" >"$work/paragraphs.pdf"
expect 0 '' "$work/paragraphs.pdf" accessible
[ "$(grep -c She "$work/out")" -eq 2 ] || fail 'with tags for paragraphs alone, nothing tells whose rent it is'
# On the next page, no tag has them.
sed 's,/P <</MCID [01]>> BDC,/Artifact BMC     ,g; s,<</S /TR /K \[<</S /TH>> <</S /TH /K 0>> <</S /TH /K 1>>\]>>,,' "$work/headed.pdf" >"$work/next.pdf"
expect 0 '' "$work/next.pdf" accessible
[ "$(grep -c She "$work/out")" -eq 1 ] || fail 'a heading is told again behind the table'

# It stands below the nearest head, also where it begins behind that one's end.
sed 's/4 0 R 5 0 R 8 0 R/8 0 R/; s/140 147 190 160/168 162 180 175/' "$work/headed.pdf" >"$work/spare.pdf"
expect 0 '' "$work/spare.pdf" accessible
[ "$(sed -n '/Wages/,/rent/p' "$work/out" | tr -d '\t' | xargs)" = 'textWages cell text fieldrent' ] ||
    fail 'a field is told in an empty cell on its left'

# A box in the middle of its cell is below a head on the left of that.
cat >"$work/middle.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R 5 0 R] /DA (/Helv 9 Tf 0 g)>> /StructTreeRoot 10 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 200 200] /Resources <</Font <</F 6 0 R>> >> >> endobj
3 0 obj <</Type /Page /Parent 2 0 R /Annots [4 0 R 5 0 R] /Contents 7 0 R>> endobj
4 0 obj <</Subtype /Widget /Rect [50 160 60 170] /FT /Btn /T (toys)>> endobj
5 0 obj <</Subtype /Widget /Rect [140 160 150 170] /FT /Btn /T (books)>> endobj
6 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Courier>> endobj
7 0 obj <</Length 100>> stream
BT /F 10 Tf /P <</MCID 0>> BDC 10 180 Td (Toys) Tj EMC /P <</MCID 1>> BDC 90 0 Td (Books) Tj EMC ET
endstream endobj
10 0 obj <</K <</S /Table /Pg 3 0 R /K [<</S /TR /K [<</S /TH /K 0>> <</S /TH /K 1>>]>>
  <</S /TR /K [<</S /TD>> <</S /TD>>]>>]>> >> endobj
trailer <</Root 1 0 R>>
END
expect 0 '' "$work/middle.pdf" accessible
[ "$(sed -n '/Books/,$s/[	 ]*$//p' "$work/out")" = '          text		Books
      row
        check box	toys
        check box	books' ] || fail 'a row of boxes is told behind its table'

# One on each side of what their row is for is told in that row.
sed -e 's/Length 100/Length 102/' -e 's/90 0 Td/60 -15 Td/' -e 's/<<.S .TD>> <<.S .TD>>/<<\/S \/TD>> <<\/S \/TD \/K 1>> <<\/S \/TD>>/' \
    -e 's/ <<.S .TH .K 1>>//' "$work/middle.pdf" >"$work/sides.pdf"
expect 0 '' "$work/sides.pdf" accessible
[ "$(sed -n '/row/,$p' "$work/out" | tr -d '\t' | xargs)" = 'row column header textToys row check boxtoys textBooks check boxbooks' ] ||
    fail 'a box on the left is told with the row above'

# And so are those below one head, also above a row for their sum.
sed -e 's/4 0 R 5 0 R/& 8 0 R/; s/10 180 Td (Toys)/80 180 Td (Toys)/; s/90 0 Td (Books)/-70 -35 Td (Total)/; s/Length 100/Length 102/' \
    -e 's/^10 0 obj/8 0 obj <<\/Subtype \/Widget \/Rect [140 145 150 155] \/FT \/Btn \/T (all)>> endobj\n&/' \
    -e 's/ <<.S .TH .K 1>>//; s/<<.S .TD>>\]>>/& <<\/S \/TR \/K [<<\/S \/TD \/K 1>> <<\/S \/TD>>]>>/' "$work/middle.pdf" >"$work/sum.pdf"
expect 0 '' "$work/sum.pdf" accessible
[ "$(sed -n '/row/,$p' "$work/out" | tr -d '\t' | xargs)" = 'row column header textToys row check boxtoys check boxbooks row textTotal check boxTotal' ] ||
    fail 'fields above a sum are told with their heads'

# One that ends the sentence above the table is no part of its headings.
cat >"$work/over.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R 5 0 R 8 0 R 9 0 R] /DA (/Helv 9 Tf 0 g)>> /StructTreeRoot 10 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 200 200] /Resources <</Font <</F 6 0 R>> >> >> endobj
3 0 obj <</Type /Page /Parent 2 0 R /Annots [4 0 R 5 0 R 8 0 R 9 0 R] /Contents 7 0 R>> endobj
4 0 obj <</Subtype /Widget /Rect [10 160 70 173] /FT /Tx /T (other)>> endobj
5 0 obj <</Subtype /Widget /Rect [90 127 150 140] /FT /Tx /T (time)>> endobj
6 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Courier>> endobj
7 0 obj <</Length 277>> stream
BT /F 10 Tf /P <</MCID 0>> BDC 140 180 Td (that is) Tj EMC /P <</MCID 1>> BDC -130 -30 Td (Room) Tj EMC
/P <</MCID 2>> BDC 80 0 Td (from) Tj EMC /P <</MCID 3>> BDC -80 -20 Td (Hall) Tj EMC
/P <</MCID 4>> BDC 0 -80 Td (Date) Tj EMC /P <</MCID 5>> BDC 90 0 Td (Signed) Tj EMC ET
endstream endobj
8 0 obj <</Subtype /Widget /Rect [10 60 70 73] /FT /Tx /T (date)>> endobj
9 0 obj <</Subtype /Widget /Rect [100 60 160 73] /FT /Tx /T (signature)>> endobj
10 0 obj <</K [<</S /P /Pg 3 0 R /K 0>> <</S /Table /Pg 3 0 R /K [<</S /TR /K [<</S /TH /K 1>> <</S /TH /K 2>>]>>
  <</S /TR /K [<</S /TD /K 3>> <</S /TD>>]>>]>> <</S /P /Pg 3 0 R /K 4>> <</S /P /Pg 3 0 R /K 5>>]>> endobj
trailer <</Root 1 0 R>>
END
expect 0 '' "$work/over.pdf" accessible
[ "$(sed -n '/that is/,/Room/s/[	 ]*$//p' "$work/out")" = '    text		that is
    text field	other
    table
      row
        column header
          text		Room' ] || fail 'a field above a table is told in it'

# A cell of several lines is told before the next one, though its fields have no tags.
cat >"$work/lines.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R 5 0 R 8 0 R 9 0 R] /DA (/Helv 9 Tf 0 g)>> /StructTreeRoot 10 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 200 200] /Resources <</Font <</F 6 0 R>> >> >> endobj
3 0 obj <</Type /Page /Parent 2 0 R /Annots [4 0 R 5 0 R 8 0 R 9 0 R] /Contents 7 0 R>> endobj
4 0 obj <</Subtype /Widget /Rect [10 147 80 159] /FT /Tx /T (street)>> endobj
5 0 obj <</Subtype /Widget /Rect [10 133 80 145] /FT /Tx /T (town)>> endobj
6 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Courier>> endobj
7 0 obj <</Length 125>> stream
BT /F 10 Tf /P <</MCID 0>> BDC 10 163 Td (To) Tj EMC /P <</MCID 1>> BDC 90 0 Td (From) Tj EMC
/P <</MCID 2>> BDC -90 -60 Td (Date) Tj EMC ET
endstream endobj
8 0 obj <</Subtype /Widget /Rect [100 147 170 159] /FT /Tx /T (own street)>> endobj
9 0 obj <</Subtype /Widget /Rect [100 133 170 145] /FT /Tx /T (own town)>> endobj
10 0 obj <</K [<</S /Table /Pg 3 0 R /K [<</S /TR /K [<</S /TD /K [<</S /P /K 0>> <</S /P>> <</S /P>>]>>
  <</S /TD /K [<</S /P /K 1>> <</S /P>> <</S /P>>]>>]>>]>> <</S /P /Pg 3 0 R /K 2>>]>> endobj
trailer <</Root 1 0 R>>
END
expect 0 '' "$work/lines.pdf" accessible
[ "$(sed 1,2d "$work/out" | cut -f 2,3 | tr -d '\t' | xargs)" = 'To street town From own street own town Date' ] ||
    fail 'the lines of two cells are told one after the other'

# Outside of a table, fields below two heads stay in their line, behind its text.
cat >"$work/heads.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R 5 0 R] /DA (/Helv 9 Tf 0 g)>> /StructTreeRoot 10 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 200 200] /Resources <</Font <</F 6 0 R>> >> >> endobj
3 0 obj <</Type /Page /Parent 2 0 R /Annots [4 0 R 5 0 R] /Contents 7 0 R>> endobj
4 0 obj <</Subtype /Widget /Rect [60 147 110 159] /FT /Tx /T (old)>> endobj
5 0 obj <</Subtype /Widget /Rect [130 147 180 159] /FT /Tx /T (new)>> endobj
6 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Courier>> endobj
7 0 obj <</Length 127>> stream
BT /F 10 Tf /P <</MCID 0>> BDC 60 163 Td (From) Tj EMC /P <</MCID 1>> BDC 70 0 Td (To) Tj EMC
/P <</MCID 2>> BDC -120 -13 Td (Street) Tj EMC ET
endstream endobj
10 0 obj <</K [<</S /P /Pg 3 0 R /K 0>> <</S /P /Pg 3 0 R /K 1>> <</S /P /Pg 3 0 R /K 2>>]>> endobj
trailer <</Root 1 0 R>>
END
expect 0 '' "$work/heads.pdf" accessible
[ "$(sed 1,2d "$work/out" | cut -f 2,3 | tr -d '\t' | xargs)" = 'From To Street old new' ] ||
    fail 'fields below two heads are told before their line'

# Fields of one line stay in their order where its comma is tagged before the caption below them.
cat >"$work/comma.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R 5 0 R 8 0 R] /DA (/Helv 9 Tf 0 g)>> /StructTreeRoot 10 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 200 200] /Resources <</Font <</F 6 0 R>> >> >> endobj
3 0 obj <</Type /Page /Parent 2 0 R /Annots [4 0 R 5 0 R 8 0 R] /Contents 7 0 R>> endobj
4 0 obj <</Subtype /Widget /Rect [10 60 50 73] /FT /Tx /T (place)>> endobj
5 0 obj <</Subtype /Widget /Rect [60 60 100 73] /FT /Tx /T (date)>> endobj
6 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Courier>> endobj
7 0 obj <</Length 171>> stream
BT /F 10 Tf /P <</MCID 0>> BDC 52 63 Td (,) Tj EMC /F 7 Tf /P <</MCID 1>> BDC -42 -11 Td (\(place\) \(date\)) Tj EMC
/P <</MCID 2>> BDC 110 0 Td (\(signature\)) Tj EMC ET
endstream endobj
8 0 obj <</Subtype /Widget /Rect [120 60 190 73] /FT /Tx /T (signature)>> endobj
10 0 obj <</K [<</S /P /Pg 3 0 R /K 0>> <</S /P /Pg 3 0 R /K 1>> <</S /P /Pg 3 0 R /K 2>>]>> endobj
trailer <</Root 1 0 R>>
END
expect 0 '' "$work/comma.pdf" accessible
[ "$(sed 1,2d "$work/out" | cut -f 2,3 | tr -d '\t' | xargs)" = '(place) (date) place , date (signature) signature' ] ||
    fail 'the fields of a line are told in another order'

# Nor does a sentence fall apart whose fields have their captions below it.
sed -e 's/Length 171/Length 198/' -e 's/(,) Tj EMC/(,) Tj 50 0 Td (.) Tj EMC/' -e 's/-42 -11/-92 -11/' \
    -e 's/(\\(place\\) \\(date\\))/(\\(place\\)) Tj 50 0 Td (\\(date\\))/' -e 's/ 110 0 Td/ 60 0 Td/' "$work/comma.pdf" >"$work/below.pdf"
expect 0 '' "$work/below.pdf" accessible
[ "$(sed 1,2d "$work/out" | cut -f 2,3 | tr -d '\t' | xargs)" = '(place) place , (date) date . (signature) signature' ] ||
    fail 'a sentence is told before its fields'

# A field without a tag may stand a little higher than the text before it, and beside that of another cell, too.
cat >"$work/higher.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R 5 0 R 8 0 R] /DA (/Helv 9 Tf 0 g)>> /StructTreeRoot 10 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 200 200] /Resources <</Font <</F 6 0 R>> >> >> endobj
3 0 obj <</Type /Page /Parent 2 0 R /Annots [4 0 R 5 0 R 8 0 R] /Contents 7 0 R>> endobj
4 0 obj <</Subtype /Widget /Rect [10 102 18 110] /FT /Btn /T (judo)>> endobj
5 0 obj <</Subtype /Widget /Rect [70 97 78 105] /FT /Btn /T (other)>> endobj
6 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Courier>> endobj
7 0 obj <</Length 102>> stream
BT /F 10 Tf /P <</MCID 0>> BDC 22 101 Td (Judo) Tj EMC /P <</MCID 1>> BDC 60 -3 Td (other:) Tj EMC ET
endstream endobj
8 0 obj <</Subtype /Widget /Rect [122 100 190 112] /FT /Tx /T (which)>> endobj
10 0 obj <</K <</S /Table /Pg 3 0 R /K <</S /TR /K [<</S /TD /K 0>> <</S /TD /K 1>>]>> >> >> endobj
trailer <</Root 1 0 R>>
END
expect 0 '' "$work/higher.pdf" accessible
[ "$(sed -n '/text.*Judo/,$s/[	 ]*$//p' "$work/out")" = '          text		Judo
        cell
          check box	other:
          text		other:
          text field	which' ] || fail 'a field without a tag is told in another cell'

# Behind a cell that goes over several columns, the head of its own is told again before a field.
cat >"$work/span.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R 5 0 R 8 0 R 9 0 R] /DA (/Helv 9 Tf 0 g)>> /StructTreeRoot 10 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 200 200] /Resources <</Font <</F 6 0 R>> >> >> endobj
3 0 obj <</Type /Page /Parent 2 0 R /Annots [4 0 R 5 0 R 8 0 R 9 0 R] /Contents 7 0 R>> endobj
4 0 obj <</Subtype /Widget /Rect [10 78 60 90] /FT /Tx /T (a)>> endobj
5 0 obj <</Subtype /Widget /Rect [70 78 120 90] /FT /Tx /T (b)>> endobj
6 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Courier>> endobj
7 0 obj <</Length 171>> stream
BT /F 10 Tf /P <</MCID 0>> BDC 10 100 Td (From) Tj EMC /P <</MCID 1>> BDC 60 0 Td (To) Tj EMC
/P <</MCID 2>> BDC 60 0 Td (Miles) Tj EMC /P <</MCID 3>> BDC -120 -40 Td (Total) Tj EMC ET
endstream endobj
8 0 obj <</Subtype /Widget /Rect [130 78 180 90] /FT /Tx /T (c)>> endobj
9 0 obj <</Subtype /Widget /Rect [130 58 180 70] /FT /Tx /T (d)>> endobj
10 0 obj <</K <</S /Table /Pg 3 0 R /K [<</S /TR /K [<</S /TH /K 0>> <</S /TH /K 1>> <</S /TH /K 2>>]>>
  <</S /TR /K [<</S /TD>> <</S /TD>> <</S /TD>>]>> <</S /TR /K [<</S /TD /K 3>> <</S /TD>>]>>]>> >> endobj
trailer <</Root 1 0 R>>
END
expect 0 '' "$work/span.pdf" accessible
[ "$(grep -v row "$work/out" | sed 1,3d | cut -f 2,3 | tr -d '\t' | xargs)" = 'From To Miles a b c Total Miles d' ] ||
    fail 'nobody hears which column a field is in'

# Several fields of one cell stay in that where the next one is empty, and beside their words where these have a line each.
cat >"$work/within.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R 5 0 R] /DA (/Helv 9 Tf 0 g)>> /StructTreeRoot 10 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 200 200] /Resources <</Font <</F 6 0 R>> >> >> endobj
3 0 obj <</Type /Page /Parent 2 0 R /Annots [4 0 R 5 0 R] /Contents 7 0 R>> endobj
4 0 obj <</Subtype /Widget /Rect [40 98 70 110] /FT /Tx /T (first)>> endobj
5 0 obj <</Subtype /Widget /Rect [95 98 125 110] /FT /Tx /T (last)>> endobj
6 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Courier>> endobj
7 0 obj <</Length 96>> stream
BT /F 10 Tf /P <</MCID 0>> BDC 10 101 Td (from) Tj EMC /P <</MCID 1>> BDC 68 0 Td (to) Tj EMC ET
endstream endobj
10 0 obj <</K <</S /Table /Pg 3 0 R /K <</S /TR /K [<</S /TD /K [<</S /P /K 0>> <</S /P /K 1>>]>> <</S /TD>>]>> >> >> endobj
trailer <</Root 1 0 R>>
END
sed 's/Length 96/Length 97/; s/68 0 Td/0 -15 Td/; s/95 98 125 110/40 83 70 95/' "$work/within.pdf" >"$work/lines.pdf"
for form in within lines; do
    expect 0 '' "$work/$form.pdf" accessible
    [ "$(sed 1,4d "$work/out" | tr -d '\t' | xargs)" = "cell textfrom text fieldfirst textto text fieldlast$([ $form = lines ] || echo ' cell')" ] ||
        fail "$form: fields of a cell are told in another order"
done

# One with a unit behind it leaves the cells before its own to others.
sed 's/10 101 Td (from)/126 101 Td (km) /; s/(to)/(  )/; s|/K \[<</S /TD .*|/K [<</S /TD>> <</S /TD /K <</S /P /K 0>> >>]>> >> >> endobj|' \
    "$work/within.pdf" >"$work/unit.pdf"
expect 0 '' "$work/unit.pdf" accessible
[ "$(sed 1,4d "$work/out" | tr -d '\t' | xargs)" = 'text fieldfirst cell text fieldlast textkm' ] || fail 'a field stands out of its row'

# A number and its unit are two words, however short both are.
sed 's/(from)/(2 m) /; s/Courier/Helvetica/' "$work/within.pdf" >"$work/metres.pdf"
expect 0 '^ *text		2 m	$' "$work/metres.pdf" accessible

# Fields that were tagged at the end of their page stand with their labels still, where nothing else tells them apart.
cat >"$work/late.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [5 0 R 6 0 R 7 0 R] /DA (/Helv 9 Tf 0 g)>> /StructTreeRoot 8 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 200 200]>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /Annots [5 0 R 6 0 R 7 0 R] /Contents 4 0 R
  /Resources <</Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Courier>> >> >> >> endobj
4 0 obj <</Length 137>> stream
BT /F 10 Tf /P <</MCID 0>> BDC 10 150 Td (Name) Tj EMC /P <</MCID 1>> BDC 0 -30 Td (Town) Tj EMC
/P <</MCID 2>> BDC 0 -30 Td (Fax) Tj EMC ET
endstream endobj
5 0 obj <</Subtype /Widget /Rect [60 145 150 160] /FT /Tx /T (f1) /StructParent 0>> endobj
6 0 obj <</Subtype /Widget /Rect [60 115 150 130] /FT /Tx /T (f2) /StructParent 1>> endobj
7 0 obj <</Subtype /Widget /Rect [60 85 150 100] /FT /Tx /T (f3) /TU (Your fax) /StructParent 2>> endobj
8 0 obj <</K [<</S /P /Pg 3 0 R /K 0>> <</S /P /Pg 3 0 R /K 1>> <</S /P /Pg 3 0 R /K 2>>
  <</S /Form /Pg 3 0 R /K <</Type /OBJR /Obj 7 0 R>> >> <</S /Form /Pg 3 0 R /K <</Type /OBJR /Obj 5 0 R>> >>
  <</S /Form /Pg 3 0 R /K <</Type /OBJR /Obj 6 0 R>> >>]>> endobj
trailer <</Root 1 0 R>>
END
expect 0 '' "$work/late.pdf" accessible
[ "$(cut -f 2,3 "$work/out" | tr -d '\t' | xargs)" = 'Name f1 Town f2 Fax Your fax' ] || fail 'fields are apart from their labels'

# So do labels that were tagged there in no paragraph, with fields that have no tags.
sed -e 's| /StructParent [0-9]||; s|/TU (Your fax)||; s|^8 0 obj.*|8 0 obj <</K <</S /Document /Pg 3 0 R /K [<</S /P /K 2>> <</S /Form /K 0>> 1]>> >> endobj|' \
    -e '/^  <<\/S \/Form/d' "$work/late.pdf" >"$work/loose.pdf"
expect 0 '' "$work/loose.pdf" accessible
[ "$(cut -f 2,3 "$work/out" | tr -d '\t' | xargs)" = 'Name f1 Town f2 Fax f3' ] || fail 'labels without a paragraph are told last'

# Browsers tag neither paragraphs nor lines, so that a text may go on in the one below it, or not.
sed -e '/Widget/d; s/(Town)/(and town)/; s/(Fax)/(Fax, if there is one)/' \
    -e 's|^8 0 obj.*|8 0 obj <</K <</S /Document /Pg 3 0 R /K [<</S /NonStruct /K 0>> <</S /NonStruct /K 1>> <</S /NonStruct /K 2>>]>> >> endobj|' \
    -e '/^  <<\/S \/Form/d' "$work/late.pdf" >"$work/browser.pdf"
expect 0 '' "$work/browser.pdf" accessible
[ "$(grep -w text "$work/out" | cut -f 3 | tr '\n' /)" = 'Name and town/Fax, if there is one/' ] || fail 'texts of two blocks are told as one'

# The captions of several fields may have one tag, below or above them, and a question may be tagged behind its boxes.
cat >"$work/row.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [5 0 R 6 0 R 7 0 R 8 0 R 9 0 R 10 0 R 11 0 R] /DA (/Helv 9 Tf 0 g)>> /StructTreeRoot 12 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 200 200]>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /Annots [5 0 R 6 0 R 7 0 R 8 0 R 9 0 R 10 0 R 11 0 R] /Contents 4 0 R
  /Resources <</Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Courier>> >> >> >> endobj
4 0 obj <</Length 302>> stream
BT /F 10 Tf /P <</MCID 0>> BDC 10 150 Td (Place) Tj 60 0 Td (Date) Tj 60 0 Td (Name) Tj EMC
/P <</MCID 1>> BDC -105 -40 Td (yes) Tj EMC /P <</MCID 2>> BDC 40 0 Td (no) Tj 30 0 Td (Smoker?) Tj EMC
/P <</MCID 3>> BDC -70 -20 Td (yes) Tj EMC /P <</MCID 4>> BDC 40 0 Td (no) Tj 30 0 Td (Driver?) Tj EMC ET
endstream endobj
5 0 obj <</Subtype /Widget /Rect [10 161 60 175] /FT /Tx /T (f1) /StructParent 0>> endobj
6 0 obj <</Subtype /Widget /Rect [70 161 120 175] /FT /Tx /T (f2) /StructParent 1>> endobj
7 0 obj <</Subtype /Widget /Rect [130 161 180 175] /FT /Tx /T (f3) /StructParent 2>> endobj
8 0 obj <</Subtype /Widget /Rect [10 108 20 118] /FT /Btn /T (b1) /StructParent 3>> endobj
9 0 obj <</Subtype /Widget /Rect [50 108 60 118] /FT /Btn /T (b2) /StructParent 4>> endobj
10 0 obj <</Subtype /Widget /Rect [10 88 20 98] /FT /Btn /T (b3) /StructParent 5>> endobj
11 0 obj <</Subtype /Widget /Rect [50 88 60 98] /FT /Btn /T (b4) /StructParent 6>> endobj
12 0 obj <</K [<</S /P /Pg 3 0 R /K [<</Type /OBJR /Obj 5 0 R>> <</Type /OBJR /Obj 6 0 R>> <</Type /OBJR /Obj 7 0 R>> 0]>>
  <</S /P /Pg 3 0 R /K [<</Type /OBJR /Obj 8 0 R>> 1 <</Type /OBJR /Obj 9 0 R>> 2]>>
  <</S /P /Pg 3 0 R /K [<</Type /OBJR /Obj 10 0 R>> 3 <</Type /OBJR /Obj 11 0 R>> 4]>>]>> endobj
trailer <</Root 1 0 R>>
END
for y in 161 135; do
    sed "s/ 161 / $y /; s/ 175\]/ $((y + 14))]/" "$work/row.pdf" >"$work/row$y.pdf"
    expect 0 '' "$work/row$y.pdf" accessible
    [ "$(cut -f 2,3 "$work/out" | tr -d '\t' | xargs)" = "Place f1 Date f2 Name f3 Smoker? Smoker? yes yes Smoker? no no \
Driver? Driver? yes yes Driver? no no" ] ||
        fail 'captions with one tag are apart from their fields'
done

# Nor do they tag empty cells, as those on both sides of "Parked" below "A", "What" and "B".
cat >"$work/sides.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [5 0 R 6 0 R 7 0 R 8 0 R] /DA (/Helv 9 Tf 0 g)>> /StructTreeRoot 9 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 200 200]>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /Annots [5 0 R 6 0 R 7 0 R 8 0 R] /Contents 4 0 R
  /Resources <</Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Courier>> >> >> >> endobj
4 0 obj <</Length 222>> stream
BT /F 10 Tf /P <</MCID 0>> BDC 10 150 Td (A) Tj EMC /P <</MCID 1>> BDC 40 0 Td (What) Tj EMC /P <</MCID 2>> BDC 130 0 Td (B) Tj EMC
/P <</MCID 3>> BDC -130 -16 Td (Parked) Tj EMC /P <</MCID 4>> BDC 0 -16 Td (Turned) Tj EMC ET
endstream endobj
5 0 obj <</Subtype /Widget /Rect [10 132 20 142] /FT /Btn /T (a1)>> endobj
6 0 obj <</Subtype /Widget /Rect [180 132 190 142] /FT /Btn /T (b1)>> endobj
7 0 obj <</Subtype /Widget /Rect [10 116 20 126] /FT /Btn /T (a2)>> endobj
8 0 obj <</Subtype /Widget /Rect [180 116 190 126] /FT /Btn /T (b2)>> endobj
9 0 obj <</K <</S /Table /Pg 3 0 R /K [<</S /TR /K [<</S /TH /K 0>> <</S /TH /K 1>> <</S /TH /K 2>>]>>
  <</S /TR /K <</S /TD /K 3>> >> <</S /TR /K <</S /TD /K 4>> >>]>> >> endobj
trailer <</Root 1 0 R>>
END
expect 0 '' "$work/sides.pdf" accessible
[ "$(sed '1,/What/d' "$work/out" | cut -f 2,3 | tr -d '\t' | xargs)" = 'B a1 Parked b1 a2 Turned b2' ] || fail 'boxes on both sides of a text are swapped'
# The fields of a last row without texts stay in their order, too.
sed 's/(Turned)/( )/; s, <</S /TR /K <</S /TD /K 4>> >>,,; s/Btn/Tx/; s/Rect \[10 \(1.. \)20/Rect [100 \1130/; s/Rect \[180/Rect [140/; s/ 126\]/ 130]/' \
    "$work/sides.pdf" >"$work/last.pdf"
expect 0 '' "$work/last.pdf" accessible
[ "$(sed '1,/Parked/d' "$work/out" | cut -f 2,3 | tr -d '\t' | xargs)" = 'a1 b1 a2 b2' ] || fail 'the last row of a table is told backwards'

# Pages that were joined to a tagged document have lost their tags, and are told in lines: a row of a table in one,
# links by their words, where they stand, and columns one after the other.
cat >"$work/untagged.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /StructTreeRoot <</K [<</S /P /Pg 9 0 R /K 0>>]>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 200 200] /Resources <</Font <</F 6 0 R>> >> >> endobj
3 0 obj <</Type /Page /Parent 2 0 R /Annots [4 0 R] /Contents 7 0 R>> endobj
4 0 obj <</Subtype /Link /Rect [34 158 64 170] /Contents (url) /A <</S /URI /URI (http://x.org)>> >> endobj
6 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Courier>> endobj
7 0 obj <</Length 324>> stream
BT /F 10 Tf 10 160 Td /P <</MCID 0>> BDC (Our ru) Tj EMC /P <</MCID 1>> BDC (les count.) Tj EMC
0 -30 Td (Monday) Tj 100 0 Td (closed) Tj -100 -12 Td (Tuesday) Tj 100 0 Td (9 to 12) Tj 0 -10 Td (or so) Tj -100 -14 Td (Sunday) Tj
0 -30 Td (We need) Tj 0 -11 Td (your help.) Tj 90 13 Td (Bring) Tj 0 -10 Td (paint.) Tj ET
endstream endobj
trailer <</Root 1 0 R>>
END
expect 0 '' "$work/untagged.pdf" accessible
[ "$(sed -n '3,$s/	*$//p' "$work/out")" = '    text		Our
    link	rules	http://x.org
    text		count.
    text		Monday closed
    text		Tuesday 9 to 12 or so
    text		Sunday
    text		We need your help.
    text		Bring paint.' ] || fail 'a page without tags is not told in lines'

# Running headers are told once, and not between the lines of a text that goes on below them.
cat >"$work/headers.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /StructTreeRoot <</K [<</S /P /Pg 3 0 R /K 0>> <</S /P /Pg 4 0 R /K 0>>]>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R 4 0 R] /Count 2 /MediaBox [0 0 200 200] /Resources <</Font <</F 6 0 R>> >> >> endobj
3 0 obj <</Type /Page /Parent 2 0 R /Contents 7 0 R>> endobj
4 0 obj <</Type /Page /Parent 2 0 R /Contents 7 0 R>> endobj
6 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Courier>> endobj
7 0 obj <</Length 121>> stream
BT /F 10 Tf 10 180 Td /Artifact <</Type /Pagination>> BDC (Contract) Tj EMC
0 -30 Td /P <</MCID 0>> BDC (and so on) Tj EMC ET
endstream endobj
trailer <</Root 1 0 R>>
END
expect 0 '' "$work/headers.pdf" accessible
[ "$(grep -w text "$work/out" | xargs)" = 'text Contract text and so on text and so on' ] \
    || fail 'headers are told on each page, or not at all'

# A form that nobody may fill in says so.
qpdf --encrypt '' owner 256 --form=n --annotate=n --modify-other=n --assemble=n -- "$sample" "$work/closed.pdf"
expect 0 '^    text field	Your first and last name		read-only$' "$work/closed.pdf" accessible

# A field may go while another one is asked for its look.
expect 0 '' "$sample" script 'getField("name").setAction("Format", "removeField(\"notes\")"); 1' \
    save "$work/removes.pdf"
expect 0 '^    text field	Your first and last name	Ann	' "$work/removes.pdf" type name Ann accessible

finish
