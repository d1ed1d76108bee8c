#!/bin/bash
# What a signature of an XFA form locks stays as it was signed: the form's own data and scripts lead to it, too.
. pellumo/app/testing.sh
. pellumo/app/words/signing.sh

text()
{
    printf '<field name="%s" w="200pt" h="22pt"><ui><textEdit/></ui>%s</field>' "$1" "${2:-}"
}
button()
{
    printf '<field name="%s" w="90pt" h="22pt"><ui><button/></ui><event activity="click">%s</event></field>' "$1" "$2"
}
script()
{
    printf '<script contentType="application/x-javascript">%s</script>' "$1"
}
data='<signData operation="%s" target="mark" ref="%s"><manifest><ref>$record.free</ref></manifest></signData>'
all='<signData operation="%s" target="all" ref="$data"><manifest><ref>$data</ref></manifest></signData>'
cat >"$work/lease.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/"><subform name="f" layout="tb">
<pageSet><pageArea name="P"><contentArea x="36pt" y="36pt" w="523pt" h="720pt"/><medium stock="a4" short="595pt" long="842pt"/>
</pageArea></pageSet>$(text who)$(text free)$(text note '<bind match="none"/>')<field name="photo" w="99pt" h="40pt"><ui><imageEdit/></ui></field><field name="code" w="99pt" h="20pt"><ui><passwordEdit/></ui></field>
<subform name="terms" layout="tb">$(text same '<bind match="dataRef" ref="$record.who"/>')$(text clause)</subform>
<subform name="late" layout="tb"><event activity="ready" ref="\$form">$(script 'late.presence = &quot;hidden&quot;;')</event>$(text more)</subform>
<field name="paid" w="99pt" h="20pt"><ui><checkButton/></ui><items><integer>1</integer><integer>0</integer></items><value><integer>0</integer></value></field>
$(button before "$(script 'var all = xfa.datasets.data.f, other = all.who.clone(1); other.value = &quot;Evil&quot;; all.nodes.insert(other, all.who);')")
$(button rename "$(script 'xfa.datasets.data.f.terms.name = &quot;other&quot;;')")
$(button hide "$(script 'terms.presence = &quot;invisible&quot;;')")
$(button fold "$(script 'free.presence = &quot;hidden&quot;;')")
$(button reset "$(script 'xfa.host.resetData();')")
$(button ask "$(script 'free.rawValue = xfa.host.response(&quot;What is the password of the digital ID?&quot;);')")
$(button sign "$(printf "$data" sign '$record')")$(button lost "$(printf "$data" sign '$record.gone')")
$(button verify "$(printf "$data" verify '$record')")
$(button signall "$(printf "$all" sign)")$(button verifyall "$(printf "$all" verify)")
<field name="seal" w="99pt" h="20pt"><ui><signature><manifest action="include"><ref>\$template.f.who</ref>
<ref>\$template.f.paid</ref><ref>\$template.f.terms.clause</ref><ref>\$template.f.late</ref></manifest></signature></ui></field>
</subform></template></xfa>
END

for kind in '' --written --dynamic; do
    form=$work/lease.pdf
    "$forms/xfa/to_pdf.py" "$work/lease.xdp" "$form" $kind
    sign "$form" 'f[0].seal[0]' default type 'f[0].who[0]' Jane type 'f[0].terms[0].clause[0]' forever
    valid "$form"
    for field in who terms[0].same terms[0].clause; do
        expect 1 'locked by a signature' "$form" type "f[0].$field[0]" Evil
    done
    echo '<f><who>Evil</who></f>' >"$work/evil.xml"
    expect 1 'locked by a signature' "$form" import "$work/evil.xml"
    expect 0 '' "$form" export "$work/same.xdp"
    expect 0 'who.0.	text	Jane$' "$work/same.xdp" fields
    for button in before rename hide; do
        "$program" "$form" press "f[0].$button[0]" save "$work/after.pdf" print "$work/paper.pdf" >"$work/out" 2>"$work/err"
        holds "$work/after.pdf" 'f[0].who[0]	text	Jane' 'f[0].terms[0].clause[0]	text	forever'
        pdftotext "$work/paper.pdf" - | tr -d " " >"$work/out"
        grep -q forever "$work/out" || fail "$kind: $button takes the locked text from the page"
    done
    # What is open may be hidden, and is no forbidden change.
    expect 0 '' "$form" press 'f[0].fold[0]' save "$work/after.pdf"
    expect 0 '' "$work/after.pdf" fields
    ! grep -q 'signatures forbid' "$work/err" || fail "$kind: what the form hides is said to be forbidden"
    # Who only looks at the fields has changed nothing.
    expect 0 '' "$form" fields save "$work/after.pdf"
    cmp -s "$form" "$work/after.pdf" || fail "$kind: looking at a signed form changes it"
    # The form goes on to take its own shape.
    expect 0 '^hidden$' "$form" script 'xfa.form.f.late.presence'
    [ ! -s "$work/err" ] || fail "$kind: a signed form can't be opened in peace"
    # What the signature leaves open goes on, and changes nothing of the pages that were certified.
    for field in note free; do
        expect 0 '' "$form" type "f[0].$field[0]" new save "$work/filled.pdf"
        holds "$work/filled.pdf" "f[0].$field[0]	text	new"
    done
    valid "$work/filled.pdf"
    [ -z "$kind" ] || # which is made without a button for that
        expect 0 '' "$form" answer "$forms/images/blue.png" press 'f[0].photo[0]' save "$work/filled.pdf"
    expect 0 '' "$work/filled.pdf" fields
    ! grep 'signatures forbid' "$work/err" || fail "$kind: who adds a photo is said to have changed a signed form"
    diff <(qpdf --json --json-key=pages "$form") <(qpdf --json --json-key=pages "$work/filled.pdf") >"$work/out" \
        || fail "$kind: there are other pages than were certified"
done
for way in 'menu Clear Form' 'press f[0].reset[0]'; do
    expect 0 '' "$form" answer 'Take Back' "${way%% *}" "${way#* }" save "$work/after.pdf"
    holds "$work/after.pdf" 'f[0].who[0]	text	'
done

# A field may ask for how it is signed. Whoever has then forbidden all changes can take that back.
sed 's|<ui><signature>|&<filter><reasons type="required"><reason>Agreed</reason></reasons></filter>|' "$work/lease.xdp" >"$work/reason.xdp"
sed 's|<ui><signature>|&<filter><mdp signatureType="author" permissions="1"/></filter>|' "$work/lease.xdp" >"$work/final.xdp"
for kind in '' --needs-rendering --dynamic; do
    "$forms/xfa/to_pdf.py" "$work/reason.xdp" "$work/final.pdf" $kind
    signing "$work/final.pdf" 'f[0].seal[0]' ''
    grep -q 'asks for one of these reasons: "Agreed"' "$work/err" || fail "$kind: nobody hears that a reason is missing"
    "$forms/xfa/to_pdf.py" "$work/final.xdp" "$work/final.pdf" $kind
    sign "$work/final.pdf" 'f[0].seal[0]' ''
    expect 1 'certified, and may not be changed' "$work/final.pdf" type 'f[0].free[0]' new
    expect 0 '' "$work/final.pdf" answer 'Take Back' script 'resetForm(["f[0].seal[0]"]); 1' type 'f[0].free[0]' new save "$work/after.pdf"
    holds "$work/after.pdf" 'f[0].free[0]	text	new'
done

# What its scripts fill in as somebody signs is signed, also where the signature then locks it. Who doesn't agree to
# that has none of it in his file.
event()
{
    printf '<event activity="%s">%s</event>' "$1" "$(script "$2")"
}
sed "s|<field name=\"seal\"|$(text place)$(text date)<field name=\"stamp\" w=\"99pt\" h=\"20pt\"><ui><signature>\
    <manifest action=\"include\"><ref>f.date</ref></manifest></signature></ui>$(
    event preSign 'place.rawValue = "Graz"')$(event postSign 'date.rawValue = "today"')</field>&|" "$work/lease.xdp" >"$work/dated.xdp"
for kind in '' --written --dynamic; do
    "$forms/xfa/to_pdf.py" "$work/dated.xdp" "$work/dated.pdf" $kind
    qpdf --object-streams=generate --replace-input "$work/dated.pdf"
    signing "$work/dated.pdf" 'f[0].stamp[0]' ''
    holds "$work/dated.pdf" 'f[0].place[0]	text	' 'f[0].date[0]	text	'
    agreeing=(answer Sign)
    sign "$work/dated.pdf" 'f[0].stamp[0]' ''
    agreeing=()
    valid "$work/dated.pdf"
    grep -q 'Total document signed' "$work/out" || fail "$kind: the form has changes behind its signature"
    qpdf --check "$work/dated.pdf" >"$work/out" 2>"$work/err" || fail "$kind: qpdf finds faults in the signed form"
    holds "$work/dated.pdf" 'f[0].place[0]	text	Graz' 'f[0].date[0]	text	today'
    [ "$kind" = --dynamic ] || pdftotext "$work/dated.pdf" - | tr '\n' ' ' | grep -q 'today.*Graz\|Graz.*today' ||
        fail "$kind: the pages do not show what the scripts have filled in"
    # Nor does who signs next change it.
    size=$(stat -c %s "$work/dated.pdf")
    sign "$work/dated.pdf" 'f[0].seal[0]' ''
    valid "$work/dated.pdf"
    tail -c "+$((size + 1))" "$work/dated.pdf" >"$work/out"
    [ "$(grep -ac '/FT /Sig' "$work/out")" -eq 1 ] && ! grep -aq '/Type /Pages' "$work/out" ||
        fail "$kind: a second signature changes the first"
done

# The pages of a live form say what its scripts make of them. What they said when somebody signed is not forgotten.
sed "s|<field name=\"seal\"|<draw name=\"rent\" w=\"99pt\" h=\"20pt\"><value><text>Rent: 10</text></value></draw>$(
    event docReady 'if (free.rawValue == "later") rent.value.text.value = "Rent: 1000"' |
        sed 's/>/ ref="\$host">/')&|" "$work/lease.xdp" >"$work/rent.xdp"
"$forms/xfa/to_pdf.py" "$work/rent.xdp" "$work/rent.pdf" --dynamic
sign "$work/rent.pdf" 'f[0].seal[0]' ''
valid "$work/rent.pdf"
expect 0 '' "$work/rent.pdf" type 'f[0].free[0]' later save "$work/later.pdf"
[ ! -s "$work/err" ] || fail 'a signed form says what it said, and a message tells of a change'
expect 0 '' "$work/later.pdf" fields
grep -q 'rent.* said "Rent: 10" and says "Rent: 1000"' "$work/err" || fail 'nobody hears that a signed form says something else'
overwrite "$work/later.pdf" /PelluTexts /OtherTexts # with what is kept of it, behind the signature
expect 0 '' "$work/later.pdf" fields
grep -q 'rent.* said "Rent: 10" and says "Rent: 1000"' "$work/err" || fail 'whoever changes a signed text can change what it said'
expect 0 '' "$work/rent.pdf" script 'xfa.form.f.rent.font.size = "0.1pt"; xfa.form.f.border.fill.color.value = "0,0,0"' save "$work/tiny.pdf"
expect 0 '' "$work/tiny.pdf" fields
grep -q 'rent.* looks different now' "$work/err" && grep -q 'f.0..border" looks different now' "$work/err" ||
    fail 'nobody hears that a signed text can not be read any more'
expect 0 '' "$work/rent.pdf" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/tiny.pdf" click btn1 answer "$work/rent.pdf" click btn1 \
    answer "$work/all.csv" click OK click btn2
grep -q '^pellumo: tiny.pdf: .*rent.* looks different now' "$work/err" && ! grep -q 'rent.pdf: ' "$work/err" ||
    fail 'who puts a signed form into a spreadsheet does not hear what has changed in it'
# Other programs keep nothing, and then the signed form is read again.
LC_ALL=C sed 's,/PelluTexts,/OtherTexts,' "$work/later.pdf" >"$work/elsewhere.pdf"
expect 0 '' "$work/elsewhere.pdf" fields
grep -q 'rent.* said "Rent: 10" and says "Rent: 1000"' "$work/err" || fail 'nobody hears what was signed in another program'
overwrite "$work/later.pdf" /XFA /Was
expect 0 '' "$work/later.pdf" fields
grep -q 'the form that was signed is gone' "$work/err" || fail 'other pages come in the place of a signed form'
# What only paper says nobody sees who signs on the screen.
sed 's|Rent: 10<|Rent: 100<|; s|<draw name="rent"|<draw w="99pt" h="20pt" relevant="print"><value><text>Rent: 900</text></value></draw>& relevant="-print"|' \
    "$work/rent.xdp" >"$work/paper.xdp"
"$forms/xfa/to_pdf.py" "$work/paper.xdp" "$work/onpaper.pdf" --dynamic
signing "$work/onpaper.pdf" 'f[0].seal[0]' ''
grep -q 'page 1 has "900" on paper alone, and "100" on the screen' "$work/err" || fail 'nobody hears that he signs another rent for paper'
# Rows that people add bring their captions.
sed 's|<field name="seal"|<subform name="row" layout="lr-tb"><occur max="-1"/><field name="q" w="99pt" h="20pt"><ui><textEdit/></ui><caption reserve="40pt"><value><text>Pieces</text></value></caption></field></subform>&|' \
    "$work/lease.xdp" >"$work/rows.xdp"
"$forms/xfa/to_pdf.py" "$work/rows.xdp" "$work/rows.pdf" --dynamic
sign "$work/rows.pdf" 'f[0].seal[0]' ''
expect 0 '' "$work/rows.pdf" script 'xfa.form.f._row.addInstance(1)' type 'f[0].row[1].q[0]' 7 save "$work/later.pdf"
LC_ALL=C sed 's,/PelluTexts,/OtherTexts,' "$work/later.pdf" >"$work/elsewhere.pdf"
expect 0 'q.0.	text	7$' "$work/elsewhere.pdf" fields
! grep -q 'says something else' "$work/err" || fail "a new row changes what was signed: $(cat "$work/err")"
# Written pages keep the day on which they were signed.
sed 's/Rent: 10</1.2.2024</; s/"Rent: 1000"/util.printd("d.m.yyyy", new Date())/' "$work/rent.xdp" >"$work/day.xdp"
"$forms/xfa/to_pdf.py" "$work/day.xdp" "$work/day.pdf" --written
sign "$work/day.pdf" 'f[0].seal[0]' ''
expect 0 '' "$work/day.pdf" type 'f[0].free[0]' later save "$work/later.pdf"
expect 0 '' "$work/later.pdf" fields
grep -q 'do not follow its fields: rent' "$work/err" && ! grep -q 'rent.* said' "$work/err" ||
    fail 'a form is said to show another day than its pages do'
# Its layout has scripts, too, and they may replace what the form had when another program signed it.
sed "s|<field name=\"seal\"|$(text place "<value><text>Graz</text></value>$(
    event ready 'place.rawValue = "Wien"' | sed 's/>/ ref="$layout">/')")&|" "$work/lease.xdp" >"$work/place.xdp"
"$forms/xfa/to_pdf.py" "$work/place.xdp" "$work/place.pdf"
qpdf --qdf --object-streams=disable "$work/place.pdf" - |
    sed 's,/FT /Sig,& /V <</Type /Sig /Contents <00> /ByteRange [ 0 0 0 0 ]>>,' >"$work/theirs.pdf"
expect 0 'place.*Wien' "$work/theirs.pdf" fields
grep -q 'place (Graz, now Wien)' "$work/err" || fail 'nobody hears that the layout replaces a signed entry'
# One that is certified for good goes on to say what it said.
for kind in --dynamic --needs-rendering; do
    "$forms/xfa/to_pdf.py" "$work/rent.xdp" "$work/rent.pdf" $kind
    expect 0 '' "$work/rent.pdf" type 'f[0].free[0]' later save "$work/later.pdf"
    expect 0 '' "$work/later.pdf" save "$work/rent.pdf"
    sign "$work/rent.pdf" 'f[0].seal[0]' allowNone
    expect 0 '' "$work/rent.pdf" print "$work/paper.pdf"
    [ ! -s "$work/err" ] && pdftotext "$work/paper.pdf" - | grep -q 'Rent: 1000' ||
        fail "$kind: a certified form says something else, or is said to"
done

# Other programs may write a signed file anew, and badly, with a comment on the notice that they show.
# Both stay.
qpdf --qdf --object-streams=disable "$form" - |
    sed 's|^  /Annots \[$|&\n    <</Type /Annot /Subtype /Text /Rect [ 10 10 30 30 ] /Contents (Here)>>|' \
    >"$work/noted.pdf"
expect 0 '' "$work/noted.pdf" type 'f[0].free[0]' new save "$work/again.pdf"
qpdf --qdf --object-streams=disable "$work/again.pdf" - | grep -aq '(Here)' || fail 'the comment on a signed notice is lost'
pdftotext "$work/again.pdf" - | grep -q 'Please wait' || fail 'the notice of a signed form is lost'

# Some sign the notice in a field that the form doesn't list.
"$forms/xfa/to_pdf.py" "$work/lease.xdp" "$form" --dynamic
expect 0 '' "$form" type 'f[0].who[0]' Jane save "$form"
qpdf --qdf --object-streams=disable "$form" - | LC_ALL=C sed 's|/Type /Page$|& /Annots [<</Type /Annot /Subtype /Widget /FT /Sig \
    /T (theirs) /Rect [0 0 0 0] /V <</Type /Sig /Contents <00> /ByteRange [0 0 0 0]>> >>]|' | fix-qdf >"$work/noted.pdf"
expect 0 '' "$work/noted.pdf" type 'f[0].free[0]' new save "$work/again.pdf"
qpdf --qdf --object-streams=disable "$work/again.pdf" - | grep -aq '(theirs)' || fail 'a signature on the notice is lost'

# Browsers fill a field without a value from the data of another that is called so.
"$forms/xfa/to_pdf.py" "$work/lease.xdp" "$form"
sign "$form" 'f[0].seal[0]' default type 'f[0].free[0]' Jane
expect 0 '' "$form" type 'f[0].free[0]' '' save "$work/after.pdf"
qpdf --qdf --object-streams=disable "$work/after.pdf" - | grep -a -A9 '/T <feff0066007200650065' | grep -aq '/V ()' ||
    fail 'a field that was emptied behind a signature has no value of its own'

# Another program had filled in the fields, and not the form's data, before somebody signed what he saw.
"$forms/xfa/to_pdf.py" "$work/lease.xdp" "$form"
sign "$form" 'f[0].seal[0]' default type 'f[0].who[0]' Jane
qpdf --qdf --object-streams=disable "$form" "$work/theirs.pdf" 2>/dev/null
sed -i -e 's,(Jane),(Jill),' -e 's,/AS /Off,/AS /1 /V /1,' "$work/theirs.pdf"
"$program" "$work/theirs.pdf" type 'f[0].free[0]' new save "$work/after.pdf" export "$work/after.xml" >"$work/out" 2>"$work/err"
! grep -q 'type it again' "$work/err" || fail 'who may not type it is told to type it again'
holds "$work/after.pdf" 'f[0].who[0]	text	Jill' 'f[0].paid[0]	checkbox	1' 'f[0].free[0]	text	new'
tr -d '\n' <"$work/after.xml" | grep -q '<who>Jill<.*<paid>1<' || fail 'the data are others than were signed'
pdftotext "$work/after.pdf" - | grep -q Jill || fail 'the page shows something else than was signed'

# What another program has filled in behind a signature, and has not drawn, is on the page and on paper.
echo '<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/"><subform name="f" layout="tb"><pageSet><pageArea>
    <contentArea w="523pt" h="720pt"/><medium short="595pt" long="842pt"/></pageArea></pageSet><field name="tenant" w="200pt" h="22pt"/>
    <field name="seal" w="99pt" h="20pt"><ui><signature/></ui></field></subform></template></xfa>' >"$work/flat.xdp"
"$forms/xfa/to_pdf.py" "$work/flat.xdp" "$form"
sign "$form" 'f[0].seal[0]' default
overwrite "$form" '/V ()' '/V (Jill)'
expect 0 '' "$form" fields print "$work/paper.pdf" save "$work/copy.pdf"
for file in paper copy; do
    pdftotext "$work/$file.pdf" - | tr -d ' ' | grep -q Jill || fail "$file: what was filled in behind a signature is not there: $(cat "$work/out")"
done
valid "$work/copy.pdf"

# So it is with what a signature is over and doesn't lock. What somebody has changed since gives way, and is told.
"$forms/xfa/to_pdf.py" "$work/lease.xdp" "$form"
expect 0 '' "$form" type 'f[0].free[0]' Jane press 'f[0].paid[0]' save "$work/mine.pdf"
qpdf --qdf --object-streams=disable "$work/mine.pdf" - | sed -e 's,/V (Jane),/V (Jill),' -e 's,/XFA ,/NeedAppearances true &,' \
    -e 's,/\(AS\|V\) /1,/\1 /Off,' \
    -e 's,/FT /Sig,& /V <</Type /Sig /Contents <00> /ByteRange [ 0 0 0000000000 0 ]>>,' >"$work/theirs.pdf"
sed -i "s,0 0 0000000000 0,0 0 $(printf %010d "$(stat -c %s "$work/theirs.pdf")") 0," "$work/theirs.pdf"
expect 0 '^f.0..free.0.	text	Jill$' "$work/theirs.pdf" fields print "$work/paper.pdf"
pdftotext "$work/paper.pdf" - | tr -d ' ' | grep -q Jill || fail 'what another program has left to viewers is not on the page'
echo >>"$work/theirs.pdf" # as a comment of somebody, or a time stamp
expect 0 '^f.0..free.0.	text	Jill$' "$work/theirs.pdf" fields
holds "$work/theirs.pdf" 'f[0].paid[0]	checkbox	0'
! grep -e 'type it again' -e 'Filled in' "$work/err" || fail 'a box that was off when somebody signed seems to be changed'
expect 0 '' "$work/theirs.pdf" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/theirs.pdf" click btn1 \
    answer "$work/all.csv" click OK click btn2
grep -q Jill "$work/all.csv" || fail 'the spreadsheet has others than were signed'
expect 0 '' "$work/theirs.pdf" type 'f[0].free[0]' Eve save "$work/after.pdf"
expect 0 '' "$work/after.pdf" fields
grep -q '"f\[0].free\[0]" was "Jill" and is "Eve"' "$work/err" || fail 'who opens a changed form does not hear what its page showed when it was signed'
overwrite "$work/theirs.pdf" '/V (Jill)' '/V (Jim)'
expect 0 '^f.0..free.0.	text	Jill$' "$work/theirs.pdf" fields
grep -q 'type it again: f\[0\].free\[0\] (Jim)' "$work/err" || fail 'nobody hears of what was changed behind a signature'
# Nor do data count that another program had changed before somebody signed pages that say something else.
qpdf --qdf --object-streams=disable "$work/mine.pdf" - | sed -e 's,>Jane<,>Jill<,' \
    -e 's,/FT /Sig,& /V <</Type /Sig /Contents <00> /ByteRange [ 0 0 0000000000 0 ]>>,' >"$work/theirs.pdf"
sed -i "s,0 0 0000000000 0,0 0 $(printf %010d "$(stat -c %s "$work/theirs.pdf")") 0," "$work/theirs.pdf"
expect 0 '^f.0..free.0.	text	Jane$' "$work/theirs.pdf" fields
grep -q 'free\[0\] (Jane, and not Jill)' "$work/err" || fail 'nobody hears that the data behind a signed page say something else'
sign "$work/mine.pdf" 'f[0].seal[0]' allowNone
qpdf --qdf --object-streams=disable "$work/mine.pdf" - 2>/dev/null | sed 's,(Jane),(Jill),' >"$work/theirs.pdf"
expect 0 '^f.0..free.0.	text	Jill$' "$work/theirs.pdf" fields
grep -q 'fields keep what it wrote.*free\[0\] (Jill)' "$work/err" || fail 'a certified form is said to show its data'

# A German form has 12500 for "12.500", whoever writes that there.
sed 's|<subform name="f"|& locale="de_DE"|; s|<subform name="late"|<field name="rent" w="99pt" h="20pt"><ui><numericEdit/></ui>\
    <value><decimal fracDigits="2"/></value></field>&|' "$work/lease.xdp" >"$work/amount.xdp"
"$forms/xfa/to_pdf.py" "$work/amount.xdp" "$form"
expect 0 '' "$form" type 'f[0].rent[0]' 12,50 save "$work/mine.pdf"
qpdf --qdf --object-streams=disable "$work/mine.pdf" "$form"
sign "$form" 'f[0].seal[0]' ''
expect 0 '' "$form" type 'f[0].rent[0]' 12.500 save "$work/after.pdf"
cp "$form" "$work/theirs.pdf"
overwrite "$work/theirs.pdf" '>12.50</rent' '>12.500</rent'
overwrite "$work/theirs.pdf" '/V (12,5)' '/V (12.500)'
for file in after theirs; do
    expect 0 '' "$work/$file.pdf" fields
    grep -q 'rent.0." was "12,5" and is "12.500"' "$work/err" || fail "$file: nobody hears that a signed rent is a thousand times as much"
done

# What it has filled in behind a signature changes totals, which a copy then has on its pages, too.
sed "s|<subform name=\"late\"|$(text total '<calculate><script>free * 2</script></calculate>')&|" "$work/lease.xdp" >"$work/total.xdp"
"$forms/xfa/to_pdf.py" "$work/total.xdp" "$form"
sign "$form" 'f[0].seal[0]' default
qpdf --qdf --object-streams=disable "$form" - 2>/dev/null |
    sed '/T <feff0066007200650065/,/V ()/s,(),(21),' >"$work/theirs.pdf" # the field "free"
expect 0 '^f.0..total.0.	text	42$' "$work/theirs.pdf" fields save "$work/after.pdf"
pdftotext "$work/after.pdf" - | grep -q 42 || fail 'the copy of a signed form has an old total'

# Another program has put a signature field into a form whose pages are still to be written, or signed it there: then
# its file gets none.
for kind in --needs-rendering '--dynamic --written'; do for value in '' '/V <</Type /Sig /Filter /Other /Contents <00>>>'; do
    "$forms/xfa/to_pdf.py" "$work/lease.xdp" "$form" $kind
    seal="10 0 obj\n<</FT /Sig /T (stamp) /Type /Annot /Subtype /Widget /Rect [9 9 99 99] $value>>\nendobj"
    LC_ALL=C sed "s|/Fields \[]|/Fields [10 0 R]|; s|/Annots \[]|/Annots [10 0 R]|; s|^xref|$seal\n&|" "$form" >"$work/stamped.pdf"
    expect 0 '' "$work/stamped.pdf" type 'f[0].who[0]' Jane save "$work/after.pdf"
    holds "$work/after.pdf" 'stamp	signature	' 'f[0].who[0]	text	Jane'
    qpdf --qdf --object-streams=disable "$work/after.pdf" - 2>/dev/null | grep -a -e /Filter -e '/T (' >"$work/out"
    [ -z "$value" ] || { grep -q /Other "$work/out" && [ "$(grep -c '/T (' "$work/out")" -eq 1 ]; } ||
        fail "$kind: the signature of a form without pages is lost, or gets others"
done done

# Who signs the data of a form hears whether that holds, and where it can't.
"$forms/xfa/to_pdf.py" "$work/lease.xdp" "$form"
expect 1 'does not refer to anything' "$form" press 'f[0].lost[0]'
told()
{
    "$program" "$form" answer jane answer secret press 'f[0].sign[0]' click OK "$@" press 'f[0].verify[0]' dialog \
        >"$work/out" 2>"$work/err" </dev/null
    cat "$work/out"
}
told | grep -q 'as it was signed' || fail 'nobody hears that the signed data are as they were'
told type 'f[0].free[0]' other | grep -q 'not valid' || fail 'nobody hears that signed data have changed'
told | grep -q 'Only this data is signed: free\.' || fail 'nobody hears which data are signed'

# No file has the password, and the signature holds there.
expect 0 '' "$form" answer jane answer secret type 'f[0].code[0]' 1234 press 'f[0].signall[0]' click OK save "$work/all.pdf"
expect 0 'The data is as it was signed.*does not cover the pages.* and no others: paid (0)\.	$' "$work/all.pdf" press 'f[0].verifyall[0]' dialog click OK

# A person who checks it sees what was signed, whatever another program has drawn there.
expect 0 '' "$form" answer jane answer secret type 'f[0].free[0]' Jane press 'f[0].signall[0]' click OK save "$work/all.pdf"
qpdf --qdf --object-streams=disable "$work/all.pdf" "$work/theirs.pdf" 2>"$work/err"
grep -qa rsa-sha256 "$work/theirs.pdf" || fail 'data are signed in a way that holds for others, too'
sed -i 's/(Jane) Tj/(June) Tj/' "$work/theirs.pdf"
pdftotext "$work/theirs.pdf" - | grep -q June || fail 'nothing else is drawn'
expect 0 '' "$work/theirs.pdf" print "$work/paper.pdf"
pdftotext "$work/paper.pdf" - | tr -d ' ' >"$work/out"
grep -q Jane "$work/out" && ! grep -q June "$work/out" || fail 'the page shows something else than the signed data'

# A digest holds for a copy, too: what counts is the data that the form shows.
expect 0 '' "$form" answer jane answer secret type 'f[0].free[0]' mine press 'f[0].sign[0]' click OK export "$work/signed.xdp"
python3 - "$work/signed.xdp" "$work" <<'END'
import re, sys
text = open(sys.argv[1]).read()
data = re.search(r'<xfa:data\b.*</xfa:data\s*>', text, re.S).group(0)
evil = re.sub(r'<Signature .*</Signature\s*>', '', data, flags=re.S).replace('mine', 'Evil')
inside = re.sub(r'</f\s*>', lambda end: '<old>' + data + '</old>' + end.group(0), evil)
for name, moved in ('after', evil + '<old>' + data + '</old>'), ('before', '<old>' + data + '</old>' + evil), ('inside', inside):
    open(f'{sys.argv[2]}/{name}.xdp', 'w').write(text.replace(data, moved))
END
check='xfa.signature.verify(xfa.signature.enumerate().item(0), false)'
expect 0 '^[34]$' "$form" import "$work/signed.xdp" script "$check"
for place in after before inside; do
    expect 0 'does not cover the data' "$form" import "$work/$place.xdp" press 'f[0].verify[0]' dialog click OK
    expect 0 '^2$' "$form" import "$work/$place.xdp" script "$check"
done

# Who signs reads before that what he signs, also what he can't see, and no value passes for several.
"$forms/xfa/to_pdf.py" "$work/lease.xdp" "$form"
echo '<f><free>Jane), total (1.00</free><debt>I owe Eve</debt></f>' >"$work/debt.xml"
expect 0 '' "$form" import "$work/debt.xml" answer jane answer secret press 'f[0].signall[0]' click OK save "$work/all.pdf"
grep -q 'free ("Jane), total (1.00").*debt (I owe Eve).*No visible field shows these of them: debt (I owe Eve)\..*digital ID' "$work/err" ||
    fail 'somebody signs what he has not seen'
expect 0 'signed by "Jane Roe", with a digital ID of yours' "$work/all.pdf" press 'f[0].verifyall[0]' dialog click OK

# Nobody takes away the signature of somebody else without a word, and who checks it hears whose it is.
openssl req -config /dev/null -x509 -newkey rsa:2048 -noenc -keyout "$work/key" -out "$work/bob.pem" -subj '/CN=Bob' -days 30 2>"$work/err"
openssl pkcs12 -export -passout pass: -inkey "$work/key" -in "$work/bob.pem" -out "$work/pellumo/ids/bob.p12"
openssl x509 -in "$work/bob.pem" -outform DER -out "$work/pellumo/ids/bob.cer"
expect 0 '' "$work/all.pdf" answer jane answer secret press 'f[0].signall[0]' click OK
! grep -q 'has signed here' "$work/err" || fail 'who signs again is asked about her own signature'
for answer in No Yes; do
    expect 0 '' "$work/all.pdf" answer bob answer "$answer" press 'f[0].signall[0]' click OK save "$work/$answer.pdf"
    grep -q '"Jane Roe" has signed here' "$work/err" || fail 'a signature goes without a word'
done
rm "$work/pellumo/ids"/bob.*
expect 0 'signed by "Jane Roe"' "$work/No.pdf" press 'f[0].verifyall[0]' dialog click OK
expect 0 'signed by "Bob", whose certificate is not trusted' "$work/Yes.pdf" press 'f[0].verifyall[0]' dialog click OK

# A form that asks for a password in the program's words gets none.
expect 0 '' "$form" answer Ann press 'f[0].ask[0]'
grep -q 'The form asks: What is the password' "$work/err" || fail 'the question of a form passes for one of the program'
"$program" "$form" answer secret press 'f[0].ask[0]' export "$work/loot.xml" >"$work/out" 2>"$work/err" &&
    fail 'a form gets the password of a digital ID'
grep -q 'digital ID of yours, and does not get it' "$work/err" || fail 'nobody hears that a form wants his password'
"$program" "$sample" script 'getField("clear").setAction("MouseUp", "app.execMenuItem(\"SaveAs\")")' answer secret press clear \
    >"$work/out" 2>"$work/err" && fail 'a form learns the password of a digital ID as the name of a file'

# A form that checks that as it opens is heard, although nobody looks at its dialog.
sed "s|</pageSet>|&<event activity=\"ready\" ref=\"\$form\">$(printf "$all" verify)</event>|" "$work/lease.xdp" >"$work/checked.xdp"
"$forms/xfa/to_pdf.py" "$work/checked.xdp" "$form"
expect 0 '' "$form" answer jane answer secret press 'f[0].signall[0]' click OK save "$work/all.pdf"
expect 0 '' "$work/all.pdf" fields
grep -q 'as it was signed' "$work/err" || fail 'what a form says as it opens is lost'

# Certified pages keep the sentences that show what fields say. Whoever fills in the form hears that, and who opens it
# afterwards; paper has them as they are now, with the signature below them.
sentence="<draw name=\"oath\" w=\"200pt\"><value><exData contentType=\"text/html\"><body xmlns=\"http://www.w3.org/1999/xhtml\"
    xmlns:xfa=\"http://www.xfa.org/schema/xfa-data/1.0/\"><p>I, <span xfa:embed=\"who\" xfa:embedType=\"som\" xfa:embedMode=\"formatted\"/>, swear.</p>
    </body></exData></value></draw>"
seal='<field name="seal" w="200pt" h="40pt"><ui><signature/></ui></field>'
cat >"$work/oath.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/"><subform name="f" layout="tb">
<pageSet><pageArea name="P"><contentArea x="36pt" y="36pt" w="523pt" h="720pt"/><medium stock="a4" short="595pt" long="842pt"/>
</pageArea></pageSet>$(text who)$sentence$seal</subform></template></xfa>
END
for kind in --needs-rendering --written; do
    "$forms/xfa/to_pdf.py" "$work/oath.xdp" "$work/oath.pdf" $kind
    sign "$work/oath.pdf" 'f[0].seal[0]' default type 'f[0].who[0]' 'Ann Lee-Fitzgerald'
    expect 0 '' "$work/oath.pdf" fields
    [ ! -s "$work/err" ] || fail "$kind: its pages are said to be old"
    expect 0 '' "$work/oath.pdf" type 'f[0].who[0]' 'Maximiliane von und zu Hohenfels-Langenburg' save "$work/sworn.pdf"
    grep -q 'only when you print .*: oath (I, Maximiliane' "$work/err" || fail "$kind: nobody hears that a sentence stays as it is"
    valid "$work/sworn.pdf"
    expect 0 '' "$work/sworn.pdf" print "$work/paper.pdf"
    [ "$(grep -c 'only when you print .*: oath (I, Maximiliane' "$work/err")" -eq 1 ] || fail "$kind: an old sentence is shown without a word"
    paper=$(pdftotext -layout "$work/paper.pdf" - | tr -s ' \n' ' ')
    [[ $paper == *'I, Maximiliane von und zu Hohenfels-Langenburg, swear.'*'signed by'* ]] || fail "$kind: $paper"
done

# What a form fills in whenever it is laid out, such as page numbers, stays as a signature has locked it, without a word.
# Signed pages don't grow: who signs or saves hears which texts they cut. Paper has them whole, on further pages where need be.
long='Signed by both parties. The original is kept at the office of Meier and Partners, Graz, and each has a copy.'
growing='<field name="%s" w="200pt" minH="20pt"><ui><textEdit multiLine="1"/></ui></field>'
cat >"$work/numbered.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/"><subform name="f" layout="tb">
<pageSet><pageArea name="P"><contentArea x="36pt" y="60pt" w="523pt" h="130pt"/><medium stock="a4" short="595pt" long="842pt"/>
<field name="page" x="400pt" y="30pt" w="99pt" h="18pt" access="readOnly"><ui><textEdit/></ui><bind match="none"/>
<event activity="ready" ref="\$layout">$(script 'this.rawValue = "Page " + xfa.layout.page(this);')</event></field></pageArea></pageSet>
$(printf "$growing" note)<field name="seal" w="200pt" h="40pt"><ui><signature>
<manifest action="exclude"><ref>f.note</ref><ref>f.more</ref></manifest></signature></ui>$(event postSign "note.rawValue = '$long'")</field>
$(printf "$growing" more)<field name="stamp" w="200pt" h="20pt"><ui><signature/></ui></field>
</subform></template></xfa>
END
for kind in --written --dynamic; do
    "$forms/xfa/to_pdf.py" "$work/numbered.xdp" "$work/numbered.pdf" $kind
    agreeing=(answer Sign)
    sign "$work/numbered.pdf" 'f[0].seal[0]' ''
    agreeing=()
    ! grep -q 'permission' "$work/err" || fail "$kind: a signed page number is a fault of the script"
    valid "$work/numbered.pdf"
    [ "$kind" = --dynamic ] || grep -q 'no room for the whole text.*note' "$work/err" || fail 'who signs does not hear which text is cut'
    expect 0 '' "$work/numbered.pdf" type 'f[0].more[0]' "$long" save "$work/after.pdf"
    ! grep -q 'permission' "$work/err" || fail "$kind: a signed page number is a fault of the script"
    [ "$kind" = --dynamic ] || grep -q 'no room for the whole text.*more' "$work/err" || fail 'who saves does not hear which text is cut'
    expect 0 '' "$work/after.pdf" print "$work/paper.pdf"
    [ "$(pdftotext "$work/paper.pdf" - | tr -d ' \n' | grep -o eachhasacopy | wc -l)" -eq 2 ] || fail "$kind: a text is cut on paper, too"
    pdfinfo "$work/paper.pdf" | grep -q 'Pages: *2' || fail "$kind: there is no place for the text on paper"
done

# On the screen they tell how many they are, and not how many the form would need.
sed 's/"Page " + xfa.layout.page(this)/"of " + xfa.layout.pageCount()/; s|<manifest.*manifest>||; s|postSign|exit|; s|130pt|110pt|' "$work/numbered.xdp" >"$work/counted.xdp"
"$forms/xfa/to_pdf.py" "$work/counted.xdp" "$work/counted.pdf" --written
sign "$work/counted.pdf" 'f[0].seal[0]' default
expect 0 '' "$work/counted.pdf" type 'f[0].more[0]' "$long" save "$work/after.pdf"
expect 0 'page.0.	text	of 1$' "$work/after.pdf" fields

# The signature field of a row comes and goes with it. A file that has such fields for other programs keeps them.
cat >"$work/rows.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/"><subform name="f" layout="tb">
<pageSet><pageArea name="P"><contentArea x="36pt" y="36pt" w="523pt" h="720pt"/><medium stock="a4" short="595pt" long="842pt"/>
</pageArea></pageSet><subform name="row" layout="tb"><occur max="-1"/>$(text what)
<field name="ok" w="99pt" h="20pt"><ui><signature/></ui></field></subform>
$(button insert "$(script '_row.insertInstance(0)')")$(button remove "$(script '_row.removeInstance(0)')")</subform></template></xfa>
END
for kind in --needs-rendering --dynamic; do
    "$forms/xfa/to_pdf.py" "$work/rows.xdp" "$work/rows.pdf" $kind
    sign "$work/rows.pdf" 'f[0].row[0].ok[0]' ''
    expect 0 '' "$work/rows.pdf" type 'f[0].row[0].what[0]' more save "$work/more.pdf"
    expect 0 '' "$work/more.pdf" fields
    grep -q 'after everybody had signed: "f.0..row.0..what.0." (more)\.' "$work/err" || fail "$kind: nobody hears of an entry behind the last signature"
    expect 1 'no fewer of "row"' "$work/rows.pdf" press 'f[0].remove[0]' save "$work/same$kind.pdf"
    valid "$work/same$kind.pdf"
    qpdf --qdf --object-streams=disable "$work/rows.pdf" - | LC_ALL=C sed '/^ *\/V [0-9]* 0 R$/d' | fix-qdf >"$work/open.pdf"
    qpdf "$work/open.pdf" "$work/empty.pdf"
    expect 0 'row\[1].ok' "$work/empty.pdf" press 'f[0].insert[0]' fields save "$work/more.pdf"
    pdfsig "$work/more.pdf" 2>&1 | grep -q 'row\[1].ok' || fail "$kind: the file has no place for a signature in a new row"
    expect 0 '' "$work/more.pdf" press 'f[0].remove[0]' fields
    ! grep -q 'row\[1].ok' "$work/out" || fail "$kind: the signature field of a row stays without it"
done

# What is signed behind rows stays in its field, says what it said and stays locked when rows come and go, also where the
# number of a subform without a name counts them.
locks='<ui><signature><manifest action="include"><ref>$template.f.#subform[1].said</ref></manifest></signature></ui>'
cat >"$work/behind.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/"><subform name="f" layout="tb">
<pageSet><pageArea name="P"><contentArea x="36pt" y="36pt" w="523pt" h="720pt"/><medium stock="a4" short="595pt" long="842pt"/>
</pageArea></pageSet><subform name="row" layout="tb"><occur max="-1" initial="2"/>$(text what)</subform>
<subform layout="tb">$(text said)<field name="seal" w="99pt" h="40pt">$locks</field></subform>
<subform layout="tb">$(text other)<field name="seal" w="99pt" h="40pt"><ui><signature/></ui></field></subform>
$(button insert "$(script '_row.insertInstance(0)')")$(button remove "$(script '_row.removeInstance(0)')")</subform></template></xfa>
END
while read -r kind button now; do
    "$forms/xfa/to_pdf.py" "$work/behind.xdp" "$work/behind.pdf" "$kind"
    sign "$work/behind.pdf" 'f[0].#subform[2].seal[0]' '' type 'f[0].#subform[2].said[0]' agreed
    expect 0 '' "$work/behind.pdf" press "f[0].$button[0]" save "$work/after.pdf"
    [ ! -s "$work/err" ] || fail "$kind, $button: who saves it hears: $(cat "$work/err")"
    valid "$work/after.pdf"
    expect 1 'locked by a signature' "$work/after.pdf" type "f[0].#subform[$now].said[0]" Evil
    expect 0 '' "$work/after.pdf" accessible
    [ ! -s "$work/err" ] || fail "$kind, $button: who opens it hears: $(cat "$work/err")"
    [ "$(grep -o -e agreed -e 'Signed by Jane Roe)' -e 'Not signed' "$work/out" | paste -sd,)" = 'agreed,Signed by Jane Roe),Not signed' ] ||
        fail "$kind, $button: what was signed isn't in its fields: $(cat "$work/out")"
done <<'END'
--dynamic insert 3
--dynamic remove 1
--written remove 2
END

# Signed pages take a row again that they have a place for, and no other, wherever the list stands.
cat >"$work/lists.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/"><subform name="f" layout="tb">
<pageSet><pageArea name="P"><contentArea x="36pt" y="36pt" w="523pt" h="720pt"/><medium stock="a4" short="595pt" long="842pt"/>
</pageArea></pageSet><subform name="row" layout="tb"><occur max="-1" initial="2"/>$(text what)</subform>
<subform layout="tb"><subform name="part" layout="tb"><occur max="-1" initial="2"/>$(text of)</subform>
$(button again "$(script '_row.removeInstance(1); _part.removeInstance(1); _part.addInstance(1)')")
$(button more "$(script '_part.addInstance(1)')")</subform>
<field name="seal" w="99pt" h="40pt"><ui><signature/></ui></field></subform></template></xfa>
END
"$forms/xfa/to_pdf.py" "$work/lists.xdp" "$work/lists.pdf" --written
sign "$work/lists.pdf" 'f[0].seal[0]' ''
expect 0 '' "$work/lists.pdf" press 'f[0].#subform[2].again[0]' type 'f[0].#subform[2].part[1].of[0]' Anew fields
[ ! -s "$work/err" ] || fail "a row that has a place is refused: $(cat "$work/err")"
expect 1 'no room for another "part"' "$work/lists.pdf" press 'f[0].#subform[2].more[0]'

# Who hides a part behind a signature takes entries with it, and everybody hears which. What another program writes into
# fields behind two signatures gives way to the data, and is told as that alone.
cat >"$work/part.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/"><subform name="f" layout="tb">
<pageSet><pageArea name="P"><contentArea x="36pt" y="36pt" w="523pt" h="720pt"/><medium stock="a4" short="595pt" long="842pt"/>
</pageArea></pageSet><subform name="part" layout="tb">$(text who '<caption reserve="60pt"><value><text>Surety</text></value></caption>')
<field name="sum" w="200pt" h="22pt"><ui><numericEdit/></ui><caption reserve="60pt"><value><text>Up to</text></value></caption></field></subform>
$(button hide "$(script 'part.presence = &quot;hidden&quot;')")<field name="one" w="99pt" h="40pt"><ui><signature/></ui></field>
<field name="two" w="99pt" h="40pt"><ui><signature/></ui></field></subform></template></xfa>
END
"$forms/xfa/to_pdf.py" "$work/part.xdp" "$work/part.pdf" --needs-rendering
sign "$work/part.pdf" 'f[0].one[0]' '' type 'f[0].part[0].who[0]' Max type 'f[0].part[0].sum[0]' 5000
"$program" "$work/part.pdf" press 'f[0].hide[0]' print "$work/paper.pdf" >"$work/out" 2>"$work/err"
for entry in 'who\[0]" is hidden now, with "Max"' 'sum\[0]" is hidden now, with "5000"'; do
    grep -q "$entry" "$work/err" || fail "nobody hears of an entry that is hidden behind a signature: $entry"
done
"$forms/xfa/to_pdf.py" "$work/part.xdp" "$work/part.pdf"
sign "$work/part.pdf" 'f[0].one[0]' '' type 'f[0].part[0].who[0]' Max
sign "$work/part.pdf" 'f[0].two[0]' ''
overwrite "$work/part.pdf" '/V (Max)' '/V (Eve)'
expect 0 'who.0.	text	Max' "$work/part.pdf" fields
grep -q 'To keep what it wrote, .*Eve' "$work/err" && ! grep -q 'Signed entries' "$work/err" || fail "two messages contradict each other: $(cat "$work/err")"

# A viewer without scripts leaves the old total in a form that is signed.
cat >"$work/order.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/"><subform name="f" layout="tb">
<pageSet><pageArea name="P"><contentArea x="36pt" y="36pt" w="523pt" h="720pt"/><medium stock="a4" short="595pt" long="842pt"/>
</pageArea></pageSet><field name="count" w="99pt" h="20pt"><ui><numericEdit/></ui>
<event activity="exit"><script>price = count * 100</script></event></field>
<field name="price" access="readOnly" w="99pt" h="20pt"><ui><numericEdit/></ui></field>
<field name="total" w="99pt" h="20pt"><ui><numericEdit/></ui><calculate><script>count * 3</script></calculate></field>
<field name="deal" w="99pt" h="20pt"><calculate><script>if (count > 5) then "large" else "small" endif</script></calculate></field>
<field name="fee" w="99pt" h="20pt"><ui><numericEdit/></ui><calculate override="warning"><script>count * 5</script></calculate></field>
<field name="second" w="99pt" h="20pt"><ui><signature/></ui></field>
<field name="seal" w="99pt" h="20pt"><ui><signature/></ui></field></subform></template></xfa>
END
"$forms/xfa/to_pdf.py" "$work/order.xdp" "$work/order.pdf"
sign "$work/order.pdf" 'f[0].seal[0]' default type 'f[0].count[0]' 2
expect 0 '' --no-scripts "$work/order.pdf" type 'f[0].count[0]' 7 save "$work/back.pdf"
expect 0 'total.0.	text	21$' "$work/back.pdf" fields save "$work/kept.pdf"
grep -q 'calculates other values.*total (6), deal (small)' "$work/err" || fail 'nobody hears of the total that stood in the signed file'
pdftotext "$work/kept.pdf" - | grep -qx 21 || fail 'the copy of a signed form has an old total'
# Who has approved a total hears of another one.
"$forms/xfa/to_pdf.py" "$work/order.xdp" "$work/approved.pdf"
sign "$work/approved.pdf" 'f[0].seal[0]' '' type 'f[0].count[0]' 2
expect 0 '' "$work/approved.pdf" type 'f[0].count[0]' 4 save "$work/approved.pdf"
expect 0 '' "$work/approved.pdf" fields
grep -q '"f\[0].total\[0]" was "6" and is "12"' "$work/err" || fail 'an approved total changes without a word'
# Or puts back what stood there before.
expect 0 '' "$work/order.pdf" type 'f[0].count[0]' 4 save "$work/back.pdf"
expect 0 '' "$work/back.pdf" fields
grep -A 1 'Signed entries' "$work/err" | grep -q '"f.0..count.0." was "2" and is "4"' || fail 'nobody hears of a replaced entry'
! grep -q price "$work/err" || fail 'a price that follows its entry is said to be forged'
# Unless somebody else puts another one there, and signs that.
cat >"$work/forge.js" <<'END'
var form = new PDFDocument(scriptArgs[0]);
form.getTrailer().get("Root").get("AcroForm").get("Fields").get(0).get("Kids").get(1).put("V", form.newString("1"));
form.save(scriptArgs[1], "incremental");
END
mutool run "$work/forge.js" "$work/order.pdf" "$work/forged.pdf"
# What another program has changed in between doesn't keep anybody from hearing what he replaces.
expect 0 '' "$work/forged.pdf" type 'f[0].count[0]' 4 save "$work/over.pdf"
grep -q 'said something else when the form was signed: [^ ]*count[^ ]* (2)\.' "$work/err" || fail 'an entry that was signed is replaced without a word'
object=$(mutool show "$work/forged.pdf" form 2>"$work/err" | awk '/^ *field/ {number = $2} /second/ {print number}')
openssl req -config /dev/null -x509 -newkey rsa:2048 -noenc -keyout "$work/key" -out "$work/bob.pem" -subj /CN=Bob 2>"$work/err"
openssl pkcs12 -export -passout pass:secret -inkey "$work/key" -in "$work/bob.pem" -out "$work/bob.p12"
mutool sign -s "$work/bob.p12" -P secret -o "$work/signed.pdf" "$work/forged.pdf" "$object" >"$work/out" 2>&1
expect 0 'price.0.	text	1$' "$work/signed.pdf" fields
grep -A 1 'Signed entries' "$work/err" | grep -q '"f.0..price.0." was "200" and is "1"' || fail 'nobody hears of a forged price'
# What counts is what its signer has seen, also where only an answer shows it, and people hear of that in the way they know.
cat >"$work/couple.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/"><subform name="f" layout="tb" locale="de_DE">
<pageSet><pageArea name="P"><contentArea x="36pt" y="36pt" w="523pt" h="720pt"/><medium stock="a4" short="595pt" long="842pt"/>
</pageArea></pageSet><field name="married" w="99pt" h="20pt"><ui><checkButton/></ui><items><text>1</text><text>0</text></items>
<event activity="click"><script>partner.presence = "visible"</script></event></field>
<subform name="partner" presence="hidden" layout="tb"><field name="pay" w="99pt" h="20pt"><ui><textEdit/></ui></field></subform>
<field name="rent" w="99pt" h="20pt"><ui><numericEdit/></ui><value><decimal/></value></field><field name="pet" w="99pt" h="20pt">
<ui><choiceList/></ui><items><text>Cat</text><text>Dog</text></items><items save="1"><text>1</text><text>2</text></items></field>
$(text note '<bind match="none"/>')<field name="seal" w="99pt" h="20pt"><ui><signature/></ui></field></subform></template></xfa>
END
for kind in '' --dynamic; do
    "$forms/xfa/to_pdf.py" "$work/couple.xdp" "$work/couple.pdf" $kind
    sign "$work/couple.pdf" 'f[0].seal[0]' default press 'f[0].married[0]' type 'f[0].partner[0].pay[0]' 1850 type 'f[0].note[0]' 19043002345 \
        type 'f[0].rent[0]' 1200 choose 'f[0].pet[0]' Cat
    expect 0 '' "$work/couple.pdf" type 'f[0].partner[0].pay[0]' 900 type 'f[0].note[0]' 19043002351 \
        type 'f[0].rent[0]' 950,5 choose 'f[0].pet[0]' Dog save "$work/changed.pdf"
    expect 0 '' "$work/changed.pdf" fields
    for change in 'pay.0." was "1850" and is "900"' 'note.0." was "19043002345" and is "19043002351"' \
        'rent.0." was "1.200" and is "950,5"' 'pet.0." was "Cat" and is "Dog"'; do
        grep -A 4 'Signed entries' "$work/err" | grep -q "$change" || fail "$kind: nobody hears that a signed entry $change"
    done
done
# Also where another program chooses other items of several, or takes them out, or changes what the form began with.
sed 's|<field name="seal"|<field name="fee" w="99pt" h="20pt"><ui><numericEdit/></ui><value><decimal>850</decimal></value></field>\
    <field name="toys" w="99pt" h="60pt"><ui><choiceList open="multiSelect"/></ui><bind match="none"/><items><text>Ball</text>\
    <text>Doll</text><text>Bear</text></items><items save="1"><text>1</text><text>2</text><text>3</text></items></field>&|' \
    "$work/couple.xdp" >"$work/toys.xdp"
"$forms/xfa/to_pdf.py" "$work/toys.xdp" "$work/toys.pdf"
sign "$work/toys.pdf" 'f[0].seal[0]' default choose 'f[0].toys[0]' Ball add 'f[0].toys[0]' Bear
while IFS='|' read -r old new told; do
    cp "$work/toys.pdf" "$work/changed.pdf"
    overwrite "$work/changed.pdf" "$old" "$new"
    expect 0 '' "$work/changed.pdf" fields
    grep -A 1 'Signed entries' "$work/err" | grep -q "$told" || fail "$new: nobody hears of it"
done <<'END'
/V [|/V [(2) (3)] /Old [|toys.0." was "Ball, Bear" and is "Doll, Bear"
/V [|/V (2) /Old [|toys.0." was "Ball, Bear" and is "Doll"
/V [|/Old [|toys.0." was "Ball, Bear" and is ""
/V (850)|/V (900)|fee.0." was "850" and is "900"
END
# What is ticked and chosen from the beginning counts for who approves it, and for who certifies it with texts of his own.
sed 's|<field name="seal"|<field name="cats" w="99pt" h="20pt"><ui><checkButton/></ui><items><text>1</text><text>0</text></items><value><text>1</text></value></field>\
    <field name="place" w="99pt" h="20pt"><ui><choiceList/></ui><items><text>Centre</text><text>Suburb</text></items><value><text>Centre</text></value></field>&|' \
    "$work/couple.xdp" >"$work/begun.xdp"
while IFS='|' read -r kind note told; do
    "$forms/xfa/to_pdf.py" "$work/begun.xdp" "$work/begun.pdf" --written
    sign "$work/begun.pdf" 'f[0].seal[0]' "$kind" type 'f[0].note[0]' "$note"
    expect 0 '' "$work/begun.pdf" press 'f[0].cats[0]' choose 'f[0].place[0]' Suburb save "$work/begun.pdf"
    expect 0 '' "$work/begun.pdf" fields
    heard=$(sed -n 's/^ *"f.0..\([a-z]*\).*" was .*/\1/p' "$work/err" | sort | paste -sd' ')
    [ "$heard" = "$told" ] || fail "$kind, $note: of other choices people hear: $heard"
done <<'END'
||cats place
default|Rent 900|cats place
default||
END
# A field whose look nobody has stated looks the same once it has been shown.
cat >"$work/bare.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/"><subform name="f" layout="tb"><pageSet><pageArea><contentArea w="500pt" h="700pt"/>
<medium stock="a4" short="595pt" long="842pt"/></pageArea></pageSet><field name="who" w="99pt" h="20pt"/>$(text sum '<calculate><script>1 + 1</script></calculate>')
<field name="seal" w="99pt" h="20pt"><ui><signature/></ui></field></subform></template></xfa>
END
"$forms/xfa/to_pdf.py" "$work/bare.xdp" "$work/bare.pdf" --dynamic
expect 0 '' "$work/bare.pdf" type 'f[0].who[0]' Ann save "$work/bare.pdf"
sign "$work/bare.pdf" 'f[0].seal[0]' ''

# What somebody has struck out, of what others have signed or written or the form begins with, isn't put back without a word.
cat >"$work/struck.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/"><subform name="f" layout="tb">
<pageSet><pageArea name="P"><contentArea x="36pt" y="36pt" w="523pt" h="720pt"/><medium stock="a4" short="595pt" long="842pt"/>
</pageArea></pageSet>$(text other)$(text rest)<field name="garage" w="99pt" h="20pt"><ui><checkButton/></ui><items><text>1</text><text>0</text></items></field>
<field name="penalty" w="99pt" h="20pt"><ui><textEdit/></ui><value><text>10000</text></value></field>
<field name="one" w="99pt" h="20pt"><ui><signature/></ui></field><field name="two" w="99pt" h="20pt"><ui><signature/></ui></field>
<field name="three" w="99pt" h="20pt"><ui><signature/></ui></field></subform></template></xfa>
END
for option in '' --dynamic; do
    "$forms/xfa/to_pdf.py" "$work/struck.xdp" "$work/struck.pdf" ${option:+"$option"}
    sign "$work/struck.pdf" 'f[0].one[0]' '' type 'f[0].other[0]' Cats press 'f[0].garage[0]'
    expect 0 '' "$work/struck.pdf" type 'f[0].rest[0]' x save "$work/struck.pdf"
    sign "$work/struck.pdf" 'f[0].two[0]' '' type 'f[0].rest[0]' '' type 'f[0].other[0]' '' press 'f[0].garage[0]' type 'f[0].penalty[0]' ''
    expect 0 '' "$work/struck.pdf" type 'f[0].other[0]' Cats type 'f[0].rest[0]' x press 'f[0].garage[0]' type 'f[0].penalty[0]' 10000 save "$work/struck.pdf"
    expect 0 '' "$work/struck.pdf" fields
    heard=$(sed -n '/since "f.0..two/,$s/^ *"f.0..\([a-z]*\).*" was "[0]*" and is.*/\1/p' "$work/err" | paste -sd' ')
    [ "$heard" = 'other rest garage penalty' ] || fail "of what was struck out people hear: $heard"
    [ "$(grep -c 'Signed entries of this file' "$work/err")" = 1 ] || fail "$option: who opens it hears of former versions: $(cat "$work/err")"
done
# Nor is a row, but people may add one that they fill in.
cat >"$work/services.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/"><subform name="f" layout="tb">
<pageSet><pageArea name="P"><contentArea x="36pt" y="36pt" w="523pt" h="720pt"/><medium stock="a4" short="595pt" long="842pt"/>
</pageArea></pageSet><subform name="row" layout="tb"><occur max="-1" initial="2"/>$(text what '<value><text>Cleaning</text></value>')$(text note)</subform>
$(button add "$(script '_row.addInstance(1)')")$(button remove "$(script '_row.removeInstance(1)')")
<field name="seal" w="99pt" h="40pt"><ui><signature/></ui></field></subform></template></xfa>
END
"$forms/xfa/to_pdf.py" "$work/services.xdp" "$work/services.pdf" --dynamic
sign "$work/services.pdf" 'f[0].seal[0]' '' press 'f[0].remove[0]'
for note in '' Mine; do
    expect 0 '' "$work/services.pdf" press 'f[0].add[0]' type 'f[0].row[1].note[0]' "$note" save "$work/later.pdf"
    expect 0 'row.1..what.0.	text	Cleaning' "$work/later.pdf" fields
    heard=$(grep -c 'row.1..what.0." was "" and is "Cleaning"' "$work/err")
    [ "$heard" = "$([ "$note" ] && echo 0 || echo 1)" ] || fail "a row comes back with '$note': $(cat "$work/err")"
    expect 0 '' "$work/later.pdf" press 'f[0].seal[0]'
    grep -q 'Filled in since then: .*row.1..what.0." (Cleaning)' "$work/err" || fail "who asks for changes hears nothing of a row like another: $(cat "$work/err")"
done
# What the form calculates is its own, until somebody corrects it, before or behind the signature.
"$forms/xfa/to_pdf.py" "$work/order.xdp" "$work/blank.pdf"
while IFS='|' read -r count agreed later told; do
    cp "$work/blank.pdf" "$work/agreed.pdf"
    sign "$work/agreed.pdf" 'f[0].seal[0]' default type 'f[0].count[0]' "$count" ${agreed:+answer Ignore type 'f[0].fee[0]' "$agreed"}
    expect 0 '' "$work/agreed.pdf" answer Ignore type 'f[0].fee[0]' "$later" save "$work/corrected.pdf"
    expect 0 '' "$work/corrected.pdf" fields
    heard=$(grep -A 1 'Signed entries' "$work/err" | sed -n 's/^ *"f.0..fee.0." //p')
    [ "$heard" = "$told" ] || fail "${agreed:-suggested} becomes $later: who opens the form hears: $heard"
done <<'END'
2||99|was "10" and is "99"
2|99|10|was "99" and is "10"
2|99||was "99" and is "10"
||99|
END
overwrite "$work/back.pdf" '/V (4)' '/V (2)'
expect 0 'count.0.	text	4$' "$work/back.pdf" fields
grep -q 'type it again: f\[0\].count\[0\] (2)' "$work/err" || fail 'nobody hears of a value that was put back'
# Of what somebody has signed, texts are told, too.
"$forms/xfa/to_pdf.py" "$work/order.xdp" "$work/order.pdf"
sign "$work/order.pdf" 'f[0].seal[0]' '' type 'f[0].count[0]' 2
expect 0 '' --no-scripts "$work/order.pdf" type 'f[0].count[0]' 7 save "$work/back.pdf"
expect 0 'deal.0.	text	large$' "$work/back.pdf" fields
grep -q 'calculates other values.*deal (small)' "$work/err" || fail 'nobody hears of the text that stood in the signed file'
# Who signs hears what the form's scripts have made of it as it was opened since it was last saved, and nothing of what they
# do each time.
cat >"$work/contract.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/"><subform name="f" layout="tb">
<pageSet><pageArea name="P"><contentArea x="36pt" y="36pt" w="523pt" h="720pt"/><medium stock="a4" short="595pt" long="842pt"/>
</pageArea></pageSet><draw name="title" w="199pt" h="20pt"><value><text>Title</text></value></draw>
<draw name="day" w="199pt" h="20pt"><value><text>Date</text></value></draw>
<draw name="debt" w="199pt" h="20pt"><value><text>I owe 100</text></value></draw>
<draw name="more" presence="hidden" w="199pt" h="20pt"><value><text>and the house</text></value></draw>
<field name="count" w="199pt" h="20pt"><ui><numericEdit/></ui><caption reserve="99pt"><value><text>Count</text></value></caption></field>
<draw name="also" w="199pt" h="20pt"><value><exData contentType="text/html"><body xmlns="http://www.w3.org/1999/xhtml"
xmlns:xfa="http://www.xfa.org/schema/xfa-data/1.0/"><p>and <span xfa:embed="#rest" xfa:embedType="uri"/></p></body></exData></value></draw>
<field name="rest" id="rest" presence="hidden"><ui><textEdit/></ui><value><text>200</text></value></field>
$(text times '<bind match="none"/>')<field name="seal" w="99pt" h="20pt"><ui><signature/></ui></field>
<event activity="initialize">$(script 'title.value.text.value = &quot;Contract 4711&quot;; more.presence = &quot;visible&quot;;
    const now = new Date(); day.value.text.value = `Graz, ${now.getDate()}.${now.getMonth() + 1}.${now.getFullYear()}`;
    count.ui.oneOfChild.border.fill.color.value = &quot;255,200,200&quot;; times.rawValue = Number(times.rawValue) + 1;
    if (times.rawValue > 1) { times.rawValue = 1; CHANGE }')</event></subform></template></xfa>
END
while IFS='|' read -r kind change told; do
    sed "s/CHANGE/$change/" "$work/contract.xdp" >"$work/changed.xdp"
    "$forms/xfa/to_pdf.py" "$work/changed.xdp" "$work/contract.pdf" "$kind"
    expect 0 '' "$work/contract.pdf" type 'f[0].count[0]' 5 save "$work/contract.pdf"
    signing "$work/contract.pdf" 'f[0].seal[0]' ''
    heard=$(sed -n '/as the form was opened:$/,/Do you want/s/^ *\("f.*\)/\1/p' "$work/err")
    [ "$heard" = "$told" ] || fail "$kind, $change: who signs hears of these changes: $heard"
    [ -z "$told" ] && valid "$work/contract.pdf"
done <<'END'
--written|count.rawValue = 900|"f[0].count[0]" was "5" and is "900"
--needs-rendering|count.caption.value.text.value = "Times 900"|"f[0].count[0].caption" was "Count" and is "Times 900"
--written|debt.value.text.value = "I owe 900"|"f[0].debt[0]" was "I owe 100" and is "I owe 900"
--dynamic|count.format.picture.value = "num{'900'}"|"f[0].count[0]" looks different now
--dynamic|more.presence = "hidden"|"f[0].more[0]" is hidden now
--dynamic|rest.rawValue = 900|"f[0].rest[0]" was "200" and is "900"
--needs-rendering||
--dynamic||
--written|rest.rawValue = 900|"f[0].rest[0]" was "200" and is "900"
END
expect 0 '^1	' "$work/contract.pdf" find 'and 900'
# In a form that nobody has saved yet, they write the headings. Another amount was read in a browser.
sed 's/CHANGE//' "$work/contract.xdp" >"$work/changed.xdp"
"$forms/xfa/to_pdf.py" "$work/changed.xdp" "$work/contract.pdf" --needs-rendering
cp "$work/contract.pdf" "$work/blank.pdf"
sign "$work/blank.pdf" 'f[0].seal[0]' '' type 'f[0].count[0]' 5
sed 's/title.value/debt.value/' "$work/changed.xdp" >"$work/raised.xdp"
"$forms/xfa/to_pdf.py" "$work/raised.xdp" "$work/raised.pdf" --needs-rendering
signing "$work/raised.pdf" 'f[0].seal[0]' ''
grep -q 'debt\[0\]" was "I owe 100" and is "Contract 4711"' "$work/err" || fail 'another amount is signed than a browser shows'

# Another program may write what a live form means without breaking its signature: who opens it hears that.
cat >"$work/debt.xdp" <<'END'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/"><subform name="f" layout="tb" locale="de_DE">
<pageSet><pageArea name="P"><contentArea x="36pt" y="36pt" w="523pt" h="720pt"/><medium stock="a4" short="595pt" long="842pt"/></pageArea></pageSet>
<field name="debt" w="199pt" h="20pt"><ui><numericEdit/></ui><format><picture>num{zzz,zz9.99}</picture></format></field>
<field name="plan" w="199pt" h="20pt"><ui><choiceList/></ui><items><text>I pay 10</text><text>I pay 20</text></items></field>
<field name="seal" w="99pt" h="20pt"><ui><signature/></ui></field></subform></template>
<localeSet xmlns="http://www.xfa.org/schema/xfa-locale-set/2.7/"><locale name="de_DE"><numberSymbols><numberSymbol name="decimal">,</numberSymbol>
<numberSymbol name="grouping">.</numberSymbol></numberSymbols></locale></localeSet>
<xfa:datasets xmlns:xfa="http://www.xfa.org/schema/xfa-data/1.0/"><xfa:data><f><debt>1234</debt></f></xfa:data></xfa:datasets></xfa>
END
"$forms/xfa/to_pdf.py" "$work/debt.xdp" "$work/debt.pdf" --dynamic
sign "$work/debt.pdf" 'f[0].seal[0]' default
while IFS='|' read -r old new told; do
    cp "$work/debt.pdf" "$work/theirs.pdf"
    overwrite "$work/theirs.pdf" "$old" "$new"
    expect 0 '' "$work/theirs.pdf" fields
    changes=$(sed -n '/signatures forbid/,$s/^ *//p' "$work/err" | tail -n +2)
    [ "$changes" = "$told" ] || fail "$new: who opens a live form hears: $changes"
done <<'END'
pay 10|pay 99|"f.plan" has other choices now
zz9.99|zz9.zz|"f.debt" looks different now
"de_DE"><num|"de_AT"><num|the form writes amounts and dates differently now
dynamicRender>required|dynamicRender>requires|the form has other settings now
END

# A script that waits for its day leaves the values as they were signed, and has them say something else.
while IFS='|' read -r change told; do
    cat >"$work/sleeping.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/"><subform name="f" layout="tb">
<pageSet><pageArea name="P"><contentArea x="36pt" y="36pt" w="523pt" h="720pt"/><medium stock="a4" short="595pt" long="842pt"/></pageArea></pageSet>
<draw name="title" w="199pt" h="20pt"><border><fill><color value="0,0,0"/></fill></border><font><fill><color value="255,255,255"/></fill></font>
<value><text>Contract</text></value></draw><draw name="debt" w="199pt" h="20pt"><font/><value><text>I owe 100</text></value></draw>
<field name="plan" w="199pt" h="20pt"><ui><choiceList/></ui><items><text>10 EUR</text></items><items save="1" presence="hidden"><text>1</text></items></field>
$(text who)<field name="seal" w="99pt" h="20pt"><ui><signature/></ui></field><event activity="initialize">$(script "title.value.text.value = 'Deed'; $change")</event></subform></template></xfa>
END
    "$forms/xfa/to_pdf.py" "$work/sleeping.xdp" "$work/sleeping.pdf" --dynamic
    options=(--no-scripts)
    sign "$work/sleeping.pdf" 'f[0].seal[0]' default choose 'f[0].plan[0]' '10 EUR' type 'f[0].who[0]' Ann
    options=()
    expect 0 '' "$work/sleeping.pdf" fields
    heard=$(grep -v 'says something else\|title' "$work/err")
    [ -z "$told$heard" ] || { [ -n "$told" ] && grep -q "$told" <<<"$heard"; } || fail "$change: who opens it hears: $heard"
done <<'END'
|
plan.clearItems(); plan.addItem('99 EUR', '1')|: I owe 100 (10 EUR, now 99 EUR)
debt.font.fill.color.value = '255,255,255'|nobody can read them: debt (I owe 100)
who.font.size = '0.1pt'|"f.0..who.0." looks different now
who.format.picture.value = "text{'Bob'}"|"f.0..who.0." looks different now
END

# Where a signature has locked all fields, a button for another row says so.
cat >"$work/rows.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/"><subform name="f" layout="tb">
<pageSet><pageArea><contentArea w="500pt" h="700pt"/><medium short="595pt" long="842pt"/></pageArea></pageSet>
<subform name="row"><occur max="-1"/>$(text who)</subform>$(button more "$(script '_row.addInstance(true)')")
<field name="seal" w="99pt" h="20pt"><ui><signature><manifest action="all"/></signature></ui></field></subform></template></xfa>
END
"$forms/xfa/to_pdf.py" "$work/rows.xdp" "$work/rows.pdf" --dynamic
sign "$work/rows.pdf" 'f[0].seal[0]' default
expect 1 '^pellumo: The form is locked here, so no "row" can be added' "$work/rows.pdf" press 'f[0].more[0]'

# Signed rows stay what they are when another one comes or goes above them, but not when they change places.
cat >"$work/wishes.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/"><subform name="f" layout="tb">
<pageSet><pageArea><contentArea w="500pt" h="700pt"/><medium short="595pt" long="842pt"/></pageArea></pageSet>
<subform name="row"><occur min="0" max="-1" initial="3"/>$(text wish)$(
    text number '<calculate><script>Concat("No. ", $.parent.index + 1)</script></calculate>')</subform><field name="seal" w="99pt" h="20pt"><ui><signature/></ui></field>
$(button more "$(script '_row.insertInstance(0)')")$(button less "$(script '_row.removeInstance(0)')")$(
    button swap "$(script '_row.moveInstance(0, 1)')")</subform></template></xfa>
END
"$forms/xfa/to_pdf.py" "$work/wishes.xdp" "$work/wishes.pdf" --dynamic
sign "$work/wishes.pdf" 'f[0].seal[0]' '' type 'f[0].row[0].wish[0]' Tea type 'f[0].row[1].wish[0]' Jam type 'f[0].row[2].wish[0]' Bun
while IFS='|' read -r words told; do
    eval "expect 0 '' \"\$work/wishes.pdf\" $words save \"\$work/other.pdf\""
    [ -n "$told" ] || [ ! -s "$work/err" ] || fail "$words: signed rows are said to be changed"
    expect 0 '' "$work/other.pdf" fields
    heard=$(sed -n 's/^ *"f.0..row\(.[0-9].\).*" was "\(.*\)" and is "\(.*\)"$/\1\2>\3/p' "$work/err" | paste -sd' ')
    [ "$heard" = "$told" ] || fail "$words: who opens the form hears: $heard"
    rm -f "$work/other.pdf"
done <<'END'
press 'f[0].more[0]'|
press 'f[0].more[0]' type 'f[0].row[2].wish[0]' Ale|[2]Jam>Ale
press 'f[0].less[0]'|[0]Tea>
press 'f[0].swap[0]'|[0]Tea>Jam [1]Jam>Tea
END

finish
