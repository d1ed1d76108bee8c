#!/usr/bin/env bash
# A signed form that returns to a folder brings its signature along.
. pellumo/app/testing.sh
. pellumo/app/words/signing.sh

mkdir -p "$work/pellumo" "$work/team"
echo "//files/team $work/team" >"$work/pellumo/shares"
cat >"$work/lease.xdp" <<'XDP'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/"><subform name="f" layout="tb">
<pageSet><pageArea><contentArea x="36pt" y="36pt" w="523pt" h="720pt"/><medium stock="a4" short="595pt" long="842pt"/></pageArea></pageSet>
<field name="name" w="99pt" h="20pt"><ui><textEdit/></ui></field><field name="seal" w="99pt" h="20pt"><ui><signature/></ui></field>
</subform></template></xfa>
XDP

for kind in plain --dynamic; do
    form=lease$kind
    name='f[0].name[0]' seal='f[0].seal[0]'
    if [ "$kind" = plain ]; then
        name=name seal=seal
        expect 0 '' "$sample" script 'addField("seal", "signature", 0, [20, 60, 200, 20]); 1' save "$work/$form.pdf"
    else
        "$forms/xfa/to_pdf.py" "$work/lease.xdp" "$work/$form.pdf" $kind
    fi
    XDG_DATA_HOME=$work/author expect 0 '' "$work/$form.pdf" menu 'Distribute Form...' click Continue set name Roe \
        set mail roe@example.org set to jane@example.org set 'Collect responses in' "$work/team" click Distribute
    cp "$work/team/${form}_distributed"*/*.pdf "$work/received.pdf"
    chmod u+w "$work/received.pdf"
    if [ "$kind" = plain ]; then # who signs what has been said before says more
        expect 0 '' "$work/received.pdf" type "$name" 'Jane Roe' save "$work/received.pdf"
        expect 0 '' "$work/received.pdf" answer Allow menu 'Submit Form' set name Jane set emal jane@example.org click Submit
        XDG_DATA_HOME=$work/author expect 0 '^1	Jane	.*Jane Roe' "$work/${form}_responses.pdf" rows
    fi
    sign "$work/received.pdf" "$seal" '' type "$name" 'Jane Roe'
    expect 0 '' "$work/received.pdf" answer Allow menu 'Submit Form' set name Jane set emal jane@example.org click Submit
    row=$([ "$kind" = plain ] && echo 2 || echo 1)
    XDG_DATA_HOME=$work/author expect 0 "^$row	Jane	.*Jane Roe" "$work/${form}_responses.pdf" rows open $row save "$work/returned.pdf"
    valid "$work/returned.pdf"
done

# Others may go on filling it in, whatever a live form makes of its pages then.
expect 0 '' "$work/received.pdf" type "$name" 'Jane Poe' save "$work/continued.pdf"
XDG_DATA_HOME=$work/author expect 0 '^2	.*Jane Poe' "$work/${form}_responses.pdf" menu 'Compile Returned Forms...' \
    answer "$work/continued.pdf" click addf answer Yes click OK rows
! grep -q 'signatures forbid' "$work/err" || fail 'what others may fill in is said to be forbidden as the answer is collected'

# The file of a signed form keeps an empty total, as its viewer ran no scripts. Who reads the answer has it all the same.
expect 0 '' "$sample" script 'addField("n", "text", 0, [20, 90, 200, 70]);
    addField("sum", "text", 0, [20, 120, 200, 100]).setAction("Calculate", "event.value = 2 * getField(\"n\").value");
    addField("seal", "signature", 0, [20, 60, 200, 20]); 1' save "$work/due.pdf"
expect 0 '' "$work/due.pdf" menu 'Distribute Form...' click Continue set name Roe set mail roe@example.org \
    set to jane@example.org click Distribute
printf '%%FDF-1.2\n1 0 obj <</FDF <</Fields [<</T (n) /V (41)>>]>> >> endobj\ntrailer <</Root 1 0 R>>\n' >"$work/n.fdf"
TMPDIR=$work pdftk "$work/due_distributed.pdf" fill_form "$work/n.fdf" output "$work/filled.pdf"
agreeing=(answer Sign)
sign "$work/filled.pdf" seal ''
agreeing=()
expect 0 '' "$work/due_responses.pdf" menu 'Compile Returned Forms...' answer "$work/filled.pdf" click addf click OK \
    cell 1 name Jane answer "$work/due.csv" menu 'Export Responses...' rows open 1 fields
grep -q '^1	.*	Jane	.*82' "$work/out" && grep -q '"82"' "$work/due.csv" && grep -q '^sum	text	82$' "$work/out" ||
    fail 'a signed answer has another total in the table, its export or when it is opened'
# What is corrected changes the total in the answer itself, too.
expect 0 '^sum	text	84$' "$work/due_responses.pdf" cell 1 n 42 cell 1 country Japan open 1 fields
for told in 'n (41)' 'country (Australia)'; do
    grep -qF "when the form was signed: $told" "$work/err" || fail "nobody hears that he corrects $told"
done

# So it is where the signature locks the total. An old one is named.
qpdf --qdf --object-streams=disable "$work/due_distributed.pdf" - |
    LC_ALL=C sed 's|/T (seal)|& /Lock << /Action /Include /Fields [(sum)] >>|; s|/T (n)|& /V (41)|; s|/T (sum)|& /V (7)|' |
    fix-qdf >"$work/locked.pdf"
sed 's,/AA <<,/XX <<,; s,(41),(40),' "$work/locked.pdf" | fix-qdf >"$work/bare.pdf" # as another program saves it
agreeing=(answer Sign) # to an old total
sign "$work/locked.pdf" seal ''
agreeing=()
sign "$work/bare.pdf" seal ''
expect 0 '' "$work/due_responses.pdf" menu 'Compile Returned Forms...' answer "$work/locked.pdf" click addf \
    answer "$work/bare.pdf" click addf click OK \
    answer "$work/due.csv" menu 'Export Responses...' answer "$work/due.xml" menu 'Export Responses...' \
    menu PeluForm:Advanced_CreateSpreadsheet answer "$work/locked.pdf" click btn1 answer "$work/all.csv" click OK click btn2 rows
grep -q '^2	.*	82$' "$work/out" && grep -q '"82"' "$work/all.csv" &&
    grep -q 'locked.pdf,.*"82"' "$work/due.csv" && grep -q 'bare.pdf,.*"80"' "$work/due.csv" &&
    [ "$(grep -c '>82<' "$work/due.xml")" -eq 2 ] || fail 'a locked total is another one in the table, its exports or a spreadsheet'
[ "$(grep -c "calculated fields of 'locked.pdf' again.*: sum (7)" "$work/err")" -eq 2 ] || fail 'nobody hears of a locked total that is old'

# A correction changes it in the table alone, and who opens the answer hears that.
expect 0 '^2	.*	Jane	.*	82$' "$work/due_responses.pdf" cell 2 name Jane rows
expect 0 '' "$work/due_responses.pdf" cell 2 n 42 rows open 2 fields
grep -q '^2	.*	84$' "$work/out" && grep -q '^sum	text	7$' "$work/out" && grep -q "'locked.pdf' shows.*: sum (84)" "$work/err" ||
    fail 'a locked total is not corrected in the table, or is another one in the answer without a word'

# Who puts an answer there hears what another program has changed in it behind that signature.
overwrite "$work/locked.pdf" '/V (7)' '/V (9)'
expect 0 '' "$work/due_responses.pdf" menu 'Compile Returned Forms...' answer "$work/locked.pdf" click addf answer Yes click OK \
    menu PeluForm:Advanced_CreateSpreadsheet answer "$work/locked.pdf" click btn1 answer "$work/all.csv" click OK click btn2
[ "$(grep -c 'locked.pdf.*: .*signatures forbid, since "seal" was signed: "sum" was "7" and is "9"$' "$work/err")" -eq 2 ] ||
    fail 'nobody hears of a changed answer, or who puts it into a spreadsheet does not'

# So it is in an XFA form.
cat >"$work/rent.xdp" <<'XDP'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/"><subform name="f" layout="tb">
<pageSet><pageArea><contentArea x="36pt" y="36pt" w="523pt" h="720pt"/><medium stock="a4" short="595pt" long="842pt"/></pageArea></pageSet>
<field name="n" w="99pt" h="20pt"><ui><numericEdit/></ui><value><integer/></value></field>
<field name="sum" w="99pt" h="20pt" access="readOnly"><ui><numericEdit/></ui><value><integer/></value><calculate><script>2 * n</script></calculate></field>
<field name="term" w="99pt" h="20pt"><ui><textEdit/></ui><calculate><script>concat(n, " days")</script></calculate></field>
<field name="seal" w="99pt" h="20pt"><ui><signature><manifest action="include"><ref>f.sum</ref></manifest></signature></ui></field>
</subform></template></xfa>
XDP
"$forms/xfa/to_pdf.py" "$work/rent.xdp" "$work/rent.pdf"
expect 0 '' "$work/rent.pdf" type 'f[0].n[0]' 3 save "$work/rent.pdf"
expect 0 '' "$work/rent.pdf" menu 'Distribute Form...' click Continue set name Roe set mail roe@example.org \
    set to jane@example.org answer No click Distribute
qpdf --qdf --object-streams=disable "$work/rent_distributed.pdf" - | LC_ALL=C sed -e 's,/V (3),/V (41),' \
    -e 's,/FT /Sig,& /V <</Type /Sig /Contents <00> /ByteRange [ 0 0 0000000000 0 ]>>,' >"$work/theirs.pdf"
sed -i "s,0 0 0000000000 0,0 0 $(printf %010d "$(stat -c %s "$work/theirs.pdf")") 0," "$work/theirs.pdf"
expect 0 '^1	.*	41	82	41 days$' "$work/rent_responses.pdf" menu 'Compile Returned Forms...' answer "$work/theirs.pdf" click addf click OK \
    menu PeluForm:Advanced_CreateSpreadsheet answer "$work/theirs.pdf" click btn1 answer "$work/all.csv" click OK click btn2 rows
[ "$(grep -c "calculated fields of 'theirs.pdf' again.*: f\[0\].sum\[0\] (6)" "$work/err")" -eq 2 ] && grep -q '"82"' "$work/all.csv" ||
    fail 'a locked total of an XFA form is another one in a spreadsheet, or nobody hears that it is old'
expect 0 '' "$work/rent_responses.pdf" cell 1 n 42 answer "$work/rent.csv" menu 'Export Responses...' rows open 1 fields
grep -q '^1	.*	42	84	42 days$' "$work/out" && grep -q '"84"' "$work/rent.csv" && grep -q 'sum.0.	text	6$' "$work/out" &&
    grep -q "'theirs.pdf' shows.* (84)" "$work/err" || fail 'a correction leaves a locked total of an XFA form as it was'
grep -q 'when the form was signed: f.0..n.0. (41)' "$work/err" || fail 'nobody hears that he corrects what somebody has signed'

# Where no field of the document shows the form's data, who opens it hears all the same what another program has changed
# in them behind a signature that forbids it.
"$forms/xfa/to_pdf.py" "$work/rent.xdp" "$work/live.pdf" --dynamic
expect 0 '' "$work/live.pdf" type 'f[0].n[0]' 3 save "$work/live.pdf"
qpdf --qdf --object-streams=disable "$work/live.pdf" "$work/legible.pdf"
for kind in '' allowNone; do
    cp "$work/legible.pdf" "$work/changed.pdf"
    sign "$work/changed.pdf" 'f[0].seal[0]' "$kind"
    expect 0 '' "$work/changed.pdf" fields
    ! grep -q 'signatures forbid' "$work/err" || fail 'a signed form is said to be changed'
    overwrite "$work/changed.pdf" '>6</sum' '>8</sum'
    overwrite "$work/changed.pdf" '>2 * n' '>3 * n'
    valid "$work/changed.pdf"
    expect 0 '' "$work/changed.pdf" fields
    grep -q '"f.sum" is calculated differently now' "$work/err" || fail "$kind: nobody hears of another formula"
    grep -A 1 'signatures forbid' "$work/err" | grep -q '"f.0..sum.0." was "6" and is "8"' || fail "$kind: nobody hears of changed data"
done
# The same codes say something else in another font of the same name.
sed 's,<field name="seal",<draw w="99pt" h="20pt"><font typeface="Helvetica"/><value><text>Rent</text></value></draw>&,' \
    "$work/rent.xdp" >"$work/written.xdp"
"$forms/xfa/to_pdf.py" "$work/written.xdp" "$work/written.pdf" --needs-rendering
expect 0 '' "$work/written.pdf" save "$work/written.pdf"
qpdf --qdf --object-streams=disable "$work/written.pdf" "$work/changed.pdf"
sign "$work/changed.pdf" 'f[0].seal[0]' ''
overwrite "$work/changed.pdf" +Helvetica '+Helvetica /Lang (en)'
expect 0 '' "$work/changed.pdf" fields
grep -q 'page 1 looks different now' "$work/err" || fail 'nobody hears of another font on the pages of a signed XFA form'
# Other programs sign without a word on what the form locks. Whoever signs next covers the change.
sed 's,<field name="seal",<field name="note" w="99pt" h="20pt"/><field name="next" w="99pt" h="20pt"><ui><signature/></ui></field>\
    <field name="late" w="99pt" h="20pt"><ui><signature/></ui></field>&,; s,<ref>,<ref>f.n</ref><ref>f.late</ref>&,' "$work/rent.xdp" >"$work/both.xdp"
"$forms/xfa/to_pdf.py" "$work/both.xdp" "$work/both.pdf"
expect 0 '' "$work/both.pdf" type 'f[0].n[0]' 3 save "$work/both.pdf"
qpdf --qdf --object-streams=disable "$work/both.pdf" "$work/legible.pdf"
sign_elsewhere()
{
    object=$(mutool show "$1" form | awk '/^ *field/ {number = $2} /seal/ {print number}')
    mutool sign -s "$work/pellumo/ids/jane.p12" -P secret -o "$work/theirs.pdf" "$1" "$object" >"$work/out" 2>&1
}
sign_elsewhere "$work/legible.pdf"
expect 0 '' "$work/theirs.pdf" fields
[ ! -s "$work/err" ] || fail 'a form that another program has signed is said to be changed'
signing "$work/theirs.pdf" 'f[0].late[0]' '' && fail 'a signature field is signed that another signature locks'
grep -q '"f.0..late.0." is locked by a signature' "$work/err" || fail 'nobody hears why he may not sign'
for change in '/V (6):/V (8)' '>6</sum:>8</sum'; do
    overwrite "$work/theirs.pdf" "${change%:*}" "${change#*:}"
    cp "$work/theirs.pdf" "$work/changed.pdf"
    sign "$work/changed.pdf" 'f[0].next[0]' ''
    expect 0 '' "$work/changed.pdf" fields
    grep -A 1 'signatures forbid.*seal' "$work/err" | grep -q '"f.0..sum.0." was "6" and is "8"' || fail "$change: nobody hears of it"
done
# They store a number as it was typed, or in the field alone. It counts, also when it is locked, and this form writes it in
# its own way.
for data in 's,>3</n,>4\,100</n,' ''; do
    LC_ALL=C sed "s,/V (3),/V (4\,100),; $data" "$work/legible.pdf" | fix-qdf >"$work/typed.pdf"
    sign_elsewhere "$work/typed.pdf"
    expect 0 '^f.0..term.0.	text	4100 days$' "$work/theirs.pdf" type 'f[0].note[0]' seen fields save "$work/noted.pdf"
    expect 0 '^f.0..term.0.	text	4100 days$' "$work/noted.pdf" fields
    ! grep -q 'signatures forbid' "$work/err" || fail "$data: a locked number that is written anew is said to be changed"
done

# Who puts such an answer into the table hears of it, too.
qpdf --qdf --object-streams=disable "$work/rent_distributed.pdf" "$work/legible.pdf"
sign_elsewhere "$work/legible.pdf"
overwrite "$work/theirs.pdf" '/V (6)' '/V (8)'
expect 0 '' "$work/rent_responses.pdf" menu 'Compile Returned Forms...' answer "$work/theirs.pdf" click addf answer Yes click OK
grep -q "'theirs.pdf' was changed in fields that a signature locks.*: f.0..sum.0. (6)" "$work/err" ||
    fail 'nobody hears of a changed answer that another program has signed'

# Who signs an answer in the response file finds it signed there.
mkdir -p "$work/author/pellumo"
cp -r "$work/pellumo/ids" "$work/author/pellumo"
export XDG_DATA_HOME=$work/author
sign "$work/leaseplain_responses.pdf" seal '' open 1
expect 0 '' "$work/leaseplain_responses.pdf" open 1 save "$work/agreed.pdf"
valid "$work/agreed.pdf"

finish
