#!/usr/bin/env bash
. pellumo/app/testing.sh

# A form is filled in, and what was written can be read again.
expect 0 '' "$sample" type name 'Jane Roe' press agree press colour:green choose country Japan \
    choose workshops 'Two-line flying' add workshops 'Sewing a sail' type password hush \
    type member AB12 save "$work/filled.pdf"
holds "$work/filled.pdf" 'name	text	Jane Roe' 'agree	checkbox	Yes' 'colour	radio	green' \
    'country	dropdown	Japan' 'workshops	list	Sewing a sail, Two-line flying' \
    'password	text	' 'member	text	AB12'
qpdf --check "$work/filled.pdf" >"$work/out" 2>&1 || fail 'the saved copy is damaged'
pdftotext "$work/filled.pdf" - | grep -q 'Jane Roe' || fail 'the copy does not show the name'
expect 0 '^password	text	\*\{8\}$' "$sample" type password hush fields
printf '# a comment\ntype notes "two  words \\"quoted\\""\n\nsave %s\n' "$work/lines.pdf" \
    | "$program" "$sample" >"$work/out" 2>"$work/err" || fail 'commands from standard input'
holds "$work/lines.pdf" 'notes	text	two  words "quoted"'

# A tab in the text is no key: what stands behind it belongs to the same field.
expect 0 '^notes	text	one\\ntwo three four five$' "$sample" type notes $'one\ntwo\tthree\vfour\x01five' fields

# An item is scrolled to and clicked, so that scripts hear of that one alone.
for turn in 0 90; do
    qpdf resources/letter.pdf --rotate=$turn "$work/turned.pdf"
    expect 0 '^heard	text	Row 13, Row 23, Row 39, $' "$work/turned.pdf" draw ComboBox town 1 300,400 \
        draw ListBox one 1 200,200 draw ListBox many 1 400,200 draw Tx heard 1 400,100 script '
        for (const name of ["town", "one", "many"]) {
            getField(name).setItems([...Array(40).keys()].map(row => "Row " + row));
            getField(name).setAction("Keystroke",
                "if (!event.willCommit) getField(\"heard\").value += event.change + \", \"");
        }
        getField("many").multipleSelection = true;
        getField("heard").value = ""' \
        choose town 'Row 13' choose one 'Row 23' choose many 'Row 39' fields
done

# What a word names gets the click, whatever lies over it.
expect 0 '^under	text	Ann$' resources/letter.pdf draw Tx under 1 300,400,400,420 draw Tx over 1 300,400,400,420 \
    draw CheckBox no 1 300,300,320,320 draw CheckBox yes 1 300,300,320,320 \
    draw ListBox small 1 100,300,200,400 draw ListBox large 1 100,300,200,400 script '
    getField("small").setItems(["a", "b", "c"]); getField("large").setItems(["C", "b", "A"])' \
    type under Ann press no choose small b fields
for line in 'over	text	' 'no	checkbox	On' 'yes	checkbox	Off' 'small	list	b'; do
    grep -qxF "$line" "$work/out" || fail "a word hits what lies on top: no $line"
done
cat >"$work/over.xdp" <<'END'
<xdp:xdp xmlns:xdp="http://ns.adobe.com/xdp/"><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/">
<subform name="f" layout="position" w="500pt" h="600pt"><pageSet><pageArea name="P"><contentArea w="500pt" h="700pt"/>
<medium stock="a4" short="595pt" long="842pt"/></pageArea></pageSet>
<field name="under" w="300pt" h="24pt"><ui><textEdit/></ui></field><field name="over" w="300pt" h="24pt"><ui><textEdit/></ui></field>
<field name="no" y="60pt" w="80pt" h="24pt"><ui><button/></ui><event activity="click"><script>under = "no"</script></event></field>
<field name="yes" y="60pt" w="80pt" h="24pt"><ui><button/></ui><event activity="click"><script>under = "yes"</script></event></field>
</subform></template></xdp:xdp>
END
python3 "$forms/xfa/to_pdf.py" "$work/over.xdp" "$work/over.pdf" --dynamic
expect 0 '^f\[0\].under\[0\]	text	no$' "$work/over.pdf" type 'f[0].over[0]' Bob type 'f[0].under[0]' Ann press 'f[0].no[0]' fields
grep -q '^f\[0\].over\[0\]	text	Bob$' "$work/out" || fail 'a word hits what lies on top of a live form'

# Nor does it reach another field where the form's own scripts move the focus.
to_name='getField("name").setFocus()'
refuse "goes to 'name' instead" type name Ann script "getField('notes').setAction('OnFocus', '$to_name')" type notes x
expect 0 '^name	text	Ann$' "$sample" type name Ann script "getField('notes').setAction('Keystroke', '$to_name')" type notes x fields

# Forms that other programs made.
expect 0 '^surname	text	Łuk$' "$forms/libreoffice.pdf" type surname Łuk press member \
    press size:S choose month May add days Tuesday save "$work/libreoffice.pdf" fields
holds "$work/libreoffice.pdf" 'size	radio	S' 'month	dropdown	May' \
    'days	list	Monday, Tuesday, Wednesday'
expect 0 '^size	radio	größer$' "$forms/reportlab-buttons.pdf" press size:größer press agree fields
expect 0 '^住所.市	text	大阪$' "$forms/reportlab.pdf" type 住所.市 大阪 fields

# A button resets the form.
"$program" "$sample" fields >"$work/empty"
expect 0 '' "$work/filled.pdf" press clear save "$work/cleared.pdf"
"$program" "$work/cleared.pdf" fields | cmp -s - "$work/empty" || fail 'the form is not reset'
! pdftotext "$work/cleared.pdf" - | grep -q 'Jane Roe' || fail 'the copy still shows the name'

# What a form refuses.
refuse "no field 'nobody'" type nobody x
refuse "no field ''" type '' x
refuse 'nothing to press' press name
refuse "does not take '123456789'" type member 123456789
refuse 'the states red, green, blue' press colour:pink
refuse 'no item' choose country Atlantis
refuse 'one item only' add country Japan
expect 0 '^workshops	list	Sewing a sail, Two-line flying$' "$sample" \
    add workshops 'Sewing a sail' add workshops 'Two-line flying' add workshops 'Sewing a sail' fields
cat >"$work/closed.pdf" <<END
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R 5 0 R]>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 200 200] /Annots [4 0 R 5 0 R]>> endobj
4 0 obj <</Subtype /Widget /Rect [0 0 99 20] /FT /Tx /T (closed) /Ff 1>> endobj
5 0 obj <</Subtype /Widget /Rect [0 50 99 70] /FT /Tx /T (unseen) /F 2>> endobj
trailer <</Root 1 0 R>>
END
expect 1 "'closed' is read-only" "$work/closed.pdf" type closed x
sed 's/Ff 1>/Ff 33554432>/' "$work/closed.pdf" >"$work/rich.pdf"
expect 0 '^closed	text	a < b$' "$work/rich.pdf" type closed 'a < b' type closed 'a < b' fields
expect 1 "'unseen' is hidden" "$work/closed.pdf" type unseen x

# One whose page was taken out, or that has no size, leaves the click to no other.
sed 's| /Ff 1||; s| /F 2||; s/0 50 99 70/9 9 19 14/; s/Annots \[4 0 R 5 0 R/Annots [4 0 R/' "$work/closed.pdf" >"$work/gone.pdf"
expect 1 "'unseen' stands on no page" "$work/gone.pdf" type unseen x
sed 's| /Ff 1||; s| /F 2||; s/0 50 99 70/9 9 9 9/' "$work/closed.pdf" >"$work/dot.pdf"
expect 1 "'unseen' takes no text" "$work/dot.pdf" type unseen x

# A field that calls itself a widget, and has one.
cat >"$work/both.pdf" <<END
$(head -n 3 "$work/closed.pdf")
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 200 200] /Annots [5 0 R]>> endobj
4 0 obj <</Subtype /Widget /FT /Tx /T (both) /Kids [5 0 R]>> endobj
5 0 obj <</Subtype /Widget /Parent 4 0 R /Rect [0 50 99 70]>> endobj
trailer <</Root 1 0 R>>
END
sed -i 's/4 0 R 5 0 R/4 0 R/' "$work/both.pdf"
expect 0 '^both	text	Jane$' "$work/both.pdf" type both Jane fields

# Buttons whose states are numbers, with their names in Opt.
button() { echo "<</Subtype /Widget /Parent 6 0 R /Rect [0 $2 20 $3] /AP <</N <</$1 7 0 R>> >> >> endobj"; }
cat >"$work/numbered.pdf" <<END
$(head -n 4 "$work/closed.pdf" | sed '/Fields/s/4 0 R 5 0 R/6 0 R/')
4 0 obj $(button 0 0 20)
5 0 obj $(button 1 50 70)
6 0 obj <</FT /Btn /Ff 32768 /T (colour) /Opt [(red) (green)] /Kids [4 0 R 5 0 R]>> endobj
7 0 obj <</BBox [0 0 20 20] /Length 0>> stream
endstream endobj
trailer <</Root 1 0 R>>
END
expect 0 '^colour	radio	green$' "$work/numbered.pdf" press colour:green fields
expect 0 '^colour	radio	red$' "$work/numbered.pdf" press colour:0 fields
expect 1 'the states red, green' "$work/numbered.pdf" press colour:pink

# LaTeX names states by the octal codes of a text.
sed 's|/Opt [^]]*]||; s|<</1 |<</\\376\\377\\000g |' "$work/numbered.pdf" >"$work/latex.pdf"
for state in g '\376\377\000g' '\\376\\377\\000g'; do
    expect 0 'radio button	colour	g	.*checked' "$work/latex.pdf" press "colour:$state" accessible
done
expect 0 '^colour	radio	g$' "$work/latex.pdf" press colour:g fields
for data in txt xml; do
    expect 0 '' "$work/latex.pdf" press colour:g export "$work/latex.$data"
    ! grep -q 376 "$work/latex.$data" || fail "$data has octal codes"
    expect 0 '^colour	radio	g$' "$work/latex.pdf" import "$work/latex.$data" fields
done
# An old Firefox misspells the letters of a name.
sed 's|/Opt [^]]*]|/V /#c3#153l|; s|<</1 |<</#c3#9cl |; s|/AP|/AS /#c3#153l /AP|' "$work/numbered.pdf" >"$work/old.pdf"
expect 0 '^colour	radio	Ül$' "$work/old.pdf" fields
# It writes each button as a field of its own, and lists the first one alone.
sed 's|/Fields \[[^]]*]|/Fields [4 0 R]|; s|^[45] 0 obj <<|&/FT /Btn /Ff 32768 /T (colour) /V /2 |
    s|/Parent 6 0 R||; /^5 0 obj/s|<</1 |<</2 |' "$work/numbered.pdf" >"$work/loose.pdf"
expect 0 '^colour	radio	2$' "$work/loose.pdf" fields
expect 0 '^colour	radio	2$' "$work/loose.pdf" press colour:0 press colour:2 fields
# Firefox changes the clicked one alone.
sed '/^4 0 obj/s|/V /2|/V /0 /AS /Off|; /^5 0 obj/s|/V /2|/V /2 /AS /2|' "$work/loose.pdf" >"$work/firefox.pdf"
expect 0 '^colour	radio	2$' "$work/firefox.pdf" fields

# A font that is drawn by the file itself has no name.
cat >"$work/drawn.pdf" <<'PDF'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /OpenAction [3 0 R /XYZ null null 0]
  /AcroForm <</NeedAppearances true /Fields [4 0 R] /DR <</Font <</F 5 0 R>> >> >> >> endobj
2 0 obj <</Type /Pages /Count 1 /Kids [3 0 R]>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 612 792] /Annots [4 0 R]>> endobj
4 0 obj <</Type /Annot /Subtype /Widget /F 4 /P 3 0 R /Rect [50 700 400 735] /FT /Tx /T (name) /DA (/F 12 Tf 0 g) /V (Eve)>> endobj
5 0 obj <</Type /Font /Subtype /Type3 /FontBBox [0 0 1 1] /FontMatrix [1 0 0 1 0 0] /CharProcs <<>>
  /Encoding <</Differences []>> /FirstChar 0 /LastChar 0 /Widths [0]>> endobj
trailer <</Root 1 0 R>>
PDF
expect 0 '^name	text	Eve$' "$work/drawn.pdf" fields

# A field that names something else for its first widget can be reset.
cat >"$work/damaged.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R]>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 99 99] /Annots [5 0 R]>> endobj
4 0 obj <</T (name) /Kids [20 5 0 R]>> endobj
5 0 obj <</Type /Annot /Subtype /Widget /Parent 4 0 R /FT /Tx /Rect [9 9 90 30] /V (Ann)>> endobj
trailer <</Root 1 0 R>>
END
expect 0 '^name	' "$work/damaged.pdf" script 'resetForm()' fields

finish
