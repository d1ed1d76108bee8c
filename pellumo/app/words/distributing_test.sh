#!/usr/bin/env bash
# A form goes out by mail, is filled in by another person and comes back.
. pellumo/app/testing.sh

# as PERSON: each has folders of his own.
as()
{
    mkdir -p "$work/$1"
    export XDG_CONFIG_HOME=$work/$1 XDG_DATA_HOME=$work/$1 XDG_CACHE_HOME=$work/$1
}

# deliver FILE: what the person has sent last.
deliver()
{
    python3 - "$XDG_DATA_HOME"/pellumo/outbox/*.eml "$1" >"$work/out" 2>"$work/err" <<'PYTHON' || fail "no form in the mail"
import email.policy, sys
with open(sys.argv[-2], "rb") as file:
    mail = email.message_from_binary_file(file, policy=email.policy.default)
print(mail["To"], mail["Bcc"])
[form] = mail.iter_attachments()
with open(sys.argv[-1], "wb") as file:
    file.write(form.get_content())
PYTHON
}

as jane
cp "$sample" "$work/day.pdf"
for people in 'ann@example.org bob@example.org' 'ann@example.org, garbage'; do
    expect 1 'not one email address' "$work/day.pdf" menu 'Distribute Form...' click Continue set mail jane@example.org \
        set to "$people" click Distribute dialog
done
latin=$work/$'\xdcbung.pdf'
cp "$sample" "$latin"
expect 1 'old encoding' "$latin" menu 'Distribute Form...'
# Whose button would send it elsewhere can't gather answers.
widget='/Type/Annot/Subtype/Widget/P 3 0 R/Rect[50 50 99 99]'
cat >"$work/raw.pdf" <<PDF
%PDF-1.7
1 0 obj <</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R 6 0 R]>>>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 400 400]/Annots[4 0 R 5 0 R 6 0 R]>> endobj
4 0 obj <<$widget/FT/Btn/Ff 65536/T(a)/A<</S/SubmitForm/F(mailto:a@example.org)/Flags 256>>>> endobj
5 0 obj <<$widget/FT/Btn/Ff 65536/T(b)/A<</S/SubmitForm/F(http://example.org/)/Flags 256>>>> endobj
6 0 obj <<$widget/FT/Tx/T(text)>> endobj
trailer <</Root 1 0 R>>
PDF
qpdf --no-warn --warning-exit-0 "$work/raw.pdf" "$work/two.pdf"
"$program" "$work/two.pdf" fields menu 'Distribute Form...' click Continue set mail jane@example.org \
    set to ann@example.org click Distribute >"$work/out" 2>"$work/err"
[ $? -eq 1 ] && grep -q 'to different places' "$work/err" || fail 'a form that submits to two places goes out'
# A box that was ticked when the form was made is no answer, also once somebody has saved it. Without a text that is left empty, it may be one.
sed "s|^4 .*|4 0 obj <<$widget/FT/Btn/T(news)/V/Yes/AS/Yes/AP<</N<</Yes<<>>>>>>>> endobj|; /^5 /d; s|5 0 R||" "$work/raw.pdf" >"$work/Tx.pdf"
sed 's|FT/Tx|FT/Btn/Ff 65536|' "$work/Tx.pdf" >"$work/Btn.pdf"
as eve
for form in Tx:0 Btn:1; do
    qpdf --no-warn --warning-exit-0 "$work/${form%:*}.pdf" "$work/made.pdf"
    expect 0 '' "$work/made.pdf" save "$work/ticked.pdf"
    "$program" "$work/ticked.pdf" menu 'Distribute Form...' click Continue set mail jane@example.org set to ann@example.org click Distribute 2>"$work/err"
    [ "$(grep -c 'has data in some' "$work/err")" = "${form#*:}" ] || fail "$form: $(cat "$work/err")"
done
as jane
expect 0 '' "$work/day.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
    set to $';mailto:ann@example.org\xC2\xA0,, Roe, Bob <bob@example.org>' click Distribute
expect 1 'not one email address' "$sample" menu 'Track Forms...' set feed day_responses \
    click 'Add Recipients' set to 'garbage' click Send dialog
deliver "$work/received.pdf"
grep -qx 'None ann@example.org, "Roe, Bob" <bob@example.org>' "$work/out" || fail "the invitation goes elsewhere"

as ann
expect 0 '' "$work/received.pdf" type name 'Ann Lee' answer Allow menu 'Submit Form' \
    set name Ann set emal ann@example.org answer Send click Submit
deliver "$work/returned.pdf"
deliver "$work/again.pdf"
grep -qx 'jane@example.org None' "$work/out" || fail "the form returns elsewhere"

as jane
compile=(menu 'Compile Returned Forms...' answer "$work/returned.pdf" click addf click OK)
cp "$work/day_responses.pdf" "$work/empty.pdf"
expect 0 'New responses added: 1' "$work/day_responses.pdf" "${compile[@]}" dialog
"$program" "$work/day_responses.pdf" "${compile[@]}" >"$work/out" 2>"$work/err" && fail "a response comes in twice"
grep -q already "$work/err" || fail "nothing is told of a response that is there"
qpdf --qdf --object-streams=disable "$work/day_responses.pdf" "$work/plain.pdf" 2>"$work/err" || fail "qpdf finds faults"
for cell in '/@@RespondentEmail@@ (ann@example.org)' '/@@RespondentName@@ (Ann)' '/name (Ann Lee)'; do
    grep -qaF -- "$cell" "$work/plain.pdf" || fail "the row lacks $cell"
done
[ "$(pdfdetach -list "$work/day_responses.pdf" | head -1)" = '1 embedded files' ] || fail 'the form is not attached'

# One that was added is offered again where a backup of the response file lacks it, and only there.
cp "$work/day_responses.pdf" "$work/full.pdf"
expect 1 'no dialog is open' "$work/returned.pdf" click OK
cp "$work/empty.pdf" "$work/day_responses.pdf"
expect 0 '' "$work/returned.pdf" click OK
expect 0 '	Ann Lee	' "$work/day_responses.pdf" rows
mv "$work/full.pdf" "$work/day_responses.pdf"

# One that comes in beside a correction counts when the table is saved, and not before.
as bob
expect 0 '' "$work/received.pdf" type name Bob answer Allow menu 'Submit Form' \
    set name Bob set emal bob@example.org answer Send click Submit
deliver "$work/bob.pdf"
as jane
cp "$work/day_responses.pdf" "$work/full.pdf"
head -c 3000 "$work/empty.pdf" >"$work/day_responses.pdf"
expect 1 'is damaged' "$work/bob.pdf" click OK
mv "$work/full.pdf" "$work/day_responses.pdf"
beside=(cell 1 name Anna menu 'Compile Returned Forms...' answer "$work/bob.pdf" click addf click OK)
expect 0 '' "$work/day_responses.pdf" "${beside[@]}"

# Both know of it in the next run, and a reminder goes to him who hasn't answered.
track=(menu 'Track Forms...' set feed)
expect 0 '^  Ann	ann@example.org	20.*	1$' "$work/day.pdf" "${track[@]}" day_responses dialog
expect 0 '^name	text	Ann Lee$' "$work/day.pdf" "${track[@]}" day_responses set list Ann click 'Show Response' fields
cp "$work/day_distributed.pdf" "$work/sent.pdf"
expect 0 '' "$work/day_distributed.pdf" type name Jane save "$work/day_distributed.pdf" # she takes part, too
expect 0 'Roe, Bob	bob@example.org	No response yet	0$' "$work/day.pdf" "${track[@]}" day_responses dialog \
    answer Send click 'Email Recipients Who Have Not Responded'
deliver "$work/reminder.pdf"
grep -qx '"Roe, Bob" <bob@example.org> None' "$work/out" || fail "the reminder goes elsewhere"
cmp -s "$work/received.pdf" "$work/reminder.pdf" || fail 'a reminder has the answers of whoever sends it'
mv "$work/sent.pdf" "$work/day_distributed.pdf"
expect 0 '^  \*Roe, Bob' "$work/day.pdf" "${track[@]}" day_responses set list 'Roe, Bob' "${track[@]}" day_responses dialog
expect 0 '^ann@example.org,bob@example.org$' "$work/day.pdf" script \
    'Object.keys(FormWorkflow.getFormWorkflowInfo(FormWorkflow.getListOfDistributedWorkflows()[0]).oRecipients)'
as ann
expect 0 'Last Submitted: 20' "$work/received.pdf" "${track[@]}" received dialog
expect 0 '' "$work/received.pdf" "${track[@]}" received answer Send click 'Email Form Author'
! grep -q workspace.invalid "$work"/ann/pellumo/outbox/* || fail 'the letter to the author has a dead link'
as jane

# Opened alone, it is offered to the response file, whose table then comes to the front.
expect 0 '^1	Ann	.*	Ann Lee	' "$work/again.pdf" click OK rows
expect 0 '^name	text	Ann Lee$' "$work/again.pdf" fields
expect 0 '^name	text	Anna$' "$work/day_responses.pdf" cell 1 name Anna open 1 fields
expect 0 'Archive Responses' "$work/day_responses.pdf" rows 1 menus
expect 1 'no row' "$work/day_responses.pdf" open 2

# People also save the form and send the file themselves. A response that is changed goes back among the others.
as ann
for name in Ben Eve; do "$program" "$work/received.pdf" type name $name save "$work/$name.pdf"; done
as jane
expect 0 'New responses added: 2' "$work/day_responses.pdf" menu 'Compile Returned Forms...' \
    answer "$work/Ben.pdf" click addf answer "$work/Eve.pdf" click addf click OK dialog
expect 1 'Another document' "$work/day.pdf" menu 'Track Forms...' set feed day_responses click 'View Responses' save "$work/day.pdf"
expect 0 '' "$work/day_responses.pdf" open 1 type name Anna save "$work/day_responses.pdf"
expect 0 '' "$work/day_responses.pdf" rows
[ "$(grep -c '^[1-3]	' "$work/out")" -eq 3 ] && [ "$(grep -c '	Anna	' "$work/out")" -eq 1 ] ||
    fail 'the changed response is not among the others'
expect 0 '^name	text	Anna$' "$work/day_responses.pdf" open 1 fields

# Programs that gather at once add to what the others have saved, also those of other people.
as ann
for name in Gil Hal Ida Jo; do "$program" "$work/received.pdf" type name $name save "$work/$name.pdf"; done
as jane
adding=()
for name in Gil Hal Ida Jo; do
    [ $name = Ida ] && as colleague
    "$program" "$work/day_responses.pdf" menu 'Compile Returned Forms...' answer "$work/$name.pdf" click addf click OK \
        >"$work/$name" 2>&1 </dev/null &
    adding+=($!)
done
for program_id in "${adding[@]}"; do wait "$program_id" || fail 'one of several programs fails'; done
as jane
expect 0 '^7	' "$work/day_responses.pdf" rows
expect 0 'Received: 7' "$work/day.pdf" "${track[@]}" day_responses dialog

# One with the identity of another, which somebody has corrected, comes in beside it, and once.
for name in Gil Hal; do
    "$program" "$work/received.pdf" type name ${name}bert save "$work/$name.pdf"
    qpdf --static-id "$work/$name.pdf" - | LC_ALL=C sed '2s/.*/%\xE2\xE3\xCF\xD3/' >"$work/same-$name.pdf" # without its mark
done
add=(menu 'Compile Returned Forms...' answer)
expect 0 '^8	' "$work/day_responses.pdf" "${add[@]}" "$work/same-Gil.pdf" click addf click OK rows
"$program" "$work/day_responses.pdf" "${add[@]}" "$work/same-Hal.pdf" click addf click OK rows >"$work/out" 2>"$work/err"
[ $? -eq 1 ] && ! grep -q '^9	' "$work/out" && grep -q 'with other values.*\[Yes, No\]' "$work/err" || fail 'nobody asks about a corrected response'
expect 0 '^9	' "$work/day_responses.pdf" "${add[@]}" "$work/same-Hal.pdf" click addf answer Yes click OK rows
# Answers on last year's form may all have its identity. One question is for all of them.
expect 0 '' "$sample" draw Tx phone 1 300,150 save "$work/last.pdf"
cp "$work/day_responses.pdf" "$work/late.pdf"
late=()
for name in Una Vic; do
    echo "<?xml version='1.0'?><xfdf xmlns='http://ns.adobe.com/xfdf/'><fields><field name='name'><value>$name</value></field></fields></xfdf>" >"$work/late.xfdf"
    TMPDIR=$work pdftk "$work/last.pdf" fill_form "$work/late.xfdf" output "$work/late-$name.pdf"
    late+=(answer "$work/late-$name.pdf" click addf)
done
expect 0 '^11	' "$work/late.pdf" menu 'Compile Returned Forms...' "${late[@]}" answer Yes click OK rows
# Nor is each of many asked about that a script has saved within one second, with one identifier.
alike=()
for name in Kim Lea; do
    sed "s/Vic/$name/" "$work/late.xfdf" >"$work/alike.xfdf"
    TMPDIR=$work pdftk "$work/same-Gil.pdf" fill_form "$work/alike.xfdf" output "$work/filled.pdf"
    qpdf --static-id "$work/filled.pdf" "$work/alike-$name.pdf"
    alike+=(answer "$work/alike-$name.pdf" click addf)
done
expect 0 '^13	' "$work/late.pdf" menu 'Compile Returned Forms...' "${alike[@]}" answer Yes click OK rows
# One program archives while another edits: each response is in one of the files.
cp "$work/day_responses.pdf" "$work/raced.pdf"
"$program" "$work/raced.pdf" rows 1 4 7 9 answer "$work/moved.pdf" menu 'Archive Responses...' >"$work/archiving" 2>&1 </dev/null &
archiving=$!
"$program" "$work/raced.pdf" cell 3 name Late save "$work/raced.pdf" >"$work/editing" 2>&1 </dev/null
wait "$archiving" || fail "archiving fails: $(cat "$work/archiving")"
for file in raced moved; do "$program" "$work/$file.pdf" rows; done 2>"$work/err" | grep -c '^[0-9]' >"$work/out"
[ "$(cat "$work/out")" -eq 9 ] || fail 'archiving loses or doubles responses that somebody else edits'
# Several bad files cost the good ones nothing, and are all named, also one that would read from right to left.
"$program" "$work/received.pdf" type name Kim save "$work/Kim.pdf"
mark=$'\xe2\x80\xae'
bad=$work/bad${mark}fdp.pdf
cp "$work/same-Hal.pdf" "$work/same-${mark}laH.pdf"
echo '<%' >"$bad"
"$program" "$work/day_responses.pdf" "${add[@]}" "$work/same-${mark}laH.pdf" click addf answer "$bad" click addf \
    answer "$work/Kim.pdf" click addf answer "$work/none.pdf" click addf click OK rows >"$work/out" 2>"$work/err"
[ $? -eq 1 ] && grep -q '	Kim	' "$work/out" && grep -q 'same-\\u202ElaH.pdf' "$work/err" && grep -q 'bad\\u202Efdp.pdf: .*damaged' "$work/err" &&
    grep -q 'none.pdf: .*not found' "$work/err" || fail 'several bad files'

"$program" "$work/Kim.pdf" export "$work/Kim.xfdf"
"$program" "$work/day_responses.pdf" "${add[@]}" "$work/Kim.xfdf" click addf click OK >"$work/out" 2>"$work/err"
[ $? -eq 1 ] && grep -q "Kim.xfdf' was not added: .*PDF" "$work/err" || fail 'nobody hears that data are no returned form'

# One that was cut off comes in with a word, and one without an identifier once.
"$program" "$work/received.pdf" type name Lea save "$work/Lea.pdf"
head -c -60 "$work/Lea.pdf" | LC_ALL=C sed 's|/Annots \[|& 9999 0 R |
    s|<adhocwf:dataSetName>|<adhocwf:dataSetName<|' >"$work/cut.pdf" # and has lost a widget, and its description
grep -aq 'dataSetName<' "$work/cut.pdf" || fail 'the description is sound'
grep -aq '9999 0 R' "$work/cut.pdf" || fail 'no widget is lost'
for try in 1 2; do
    "$program" "$work/day_responses.pdf" "${add[@]}" "$work/cut.pdf" click addf click OK rows >"$work/out" 2>"$work/err"
    [ $? -eq 1 ] && grep -q "$([ $try = 1 ] && echo 'may lack answers' || echo already)" "$work/err" &&
        [ "$(grep -c '	Lea	' "$work/out")" -eq 1 ] || fail 'a response that was cut off'
done

# Protected ones come in, too; whose password is known isn't asked for again.
as ann
for name in Moe Ned; do "$program" "$work/received.pdf" type name $name save "$work/$name.pdf"; done
as jane
qpdf --encrypt '' owner 256 --modify=none -- "$work/Moe.pdf" "$work/fixed.pdf"
qpdf --encrypt secret secret 256 -- "$work/Ned.pdf" "$work/locked.pdf"
cp "$work/day_responses.pdf" "$work/protected.pdf"
expect 0 '	Ned	' "$work/protected.pdf" "${add[@]}" "$work/fixed.pdf" click addf answer "$work/locked.pdf" click addf \
    answer secret click OK rows
grep -q '	Moe	' "$work/out" || fail 'a protected response stays out'

# Cells follow their fields, and say who has answered.
expect 0 '^name	text	$' "$work/day_responses.pdf" cell 1 name '' open 1 fields
expect 0 '^1	X	' "$work/day_responses.pdf" cell 1 Sender X rows
# What was replaced is gone from the response, which else would grow with each edit.
expect 0 '' "$work/day_responses.pdf" cell 1 name First cell 1 name Second cell 1 name Third save "$work/edited.pdf"
mkdir "$work/responses"
pdfdetach -saveall -o "$work/responses" "$work/edited.pdf" || fail 'the responses are not attached'
for response in "$work"/responses/*; do
    pdftotext "$response" - | grep -q Third && [ "$(grep -ac '^%%EOF' "$response")" -eq 1 ] && found=$response
done
[ -n "${found-}" ] || fail 'a response keeps its former values'

# The former export stays when the disk is full.
echo former >"$work/all.csv"
(trap '' XFSZ; ulimit -f 0; "$program" "$work/day_responses.pdf" answer "$work/all.csv" menu 'Export Responses...'; echo "exit $?") \
    2>&1 | cat >"$work/out"
grep -q '^exit 1' "$work/out" && [ "$(cat "$work/all.csv")" = former ] || fail 'an export onto a full disk'
cp "$sample" "$work/unsaved.pdf"
(trap '' XFSZ; ulimit -f 0; "$program" "$work/unsaved.pdf" type name Ann answer Save menu 'Distribute Form...'; echo "exit $?") \
    2>&1 | cat >"$work/out"
grep -q 'The file is too large' "$work/out" && grep -q '^exit 1' "$work/out" || fail 'nobody hears why the form is not saved'

# All of them move into an archive, batch by batch. A second try after a full disk doubles nothing.
cp "$work/day_responses.pdf" "$work/before.pdf"
for try in newf aold; do
    [ $try = aold ] || expect 0 '' "$work/day_responses.pdf" answer "$work/old.pdf" menu 'Archive Responses...'
    [ $try = newf ] || expect 0 '' "$work/day_responses.pdf" menu 'Archive Responses...' set aold on click OK
    expect 0 '^Row' "$work/day_responses.pdf" rows
    ! grep -q '^[1-9]' "$work/out" || fail 'responses stay out of the archive'
    expect 0 '^11	' "$work/old.pdf" rows
    ! grep -q '^12	' "$work/out" || fail 'the archive has responses twice'
    [ $try = newf ] && cp "$work/before.pdf" "$work/day_responses.pdf"
done
# Who adds them again is asked once for all.
cp "$work/day_responses.pdf" "$work/again.pdf"
expect 0 'New responses added: 2' "$work/again.pdf" "${add[@]}" "$work/Gil.pdf" click addf answer "$work/Hal.pdf" click addf answer Yes click OK dialog
expect 1 'Add to an existing archive' "$work/before.pdf" answer "$work/old.pdf" answer Yes menu 'Archive Responses...'
expect 0 '^11	' "$work/old.pdf" rows
expect 1 'no responses' "$work/day_responses.pdf" answer "$work/none.csv" menu 'Export Responses...'

# Of a form whose invitation can't be written, nothing is left.
mv "$work/jane/pellumo/outbox" "$work/outbox"
touch "$work/jane/pellumo/outbox"
cp "$sample" "$work/lost.pdf"
"$program" "$work/lost.pdf" menu 'Distribute Form...' click Continue set to ann@example.org click Distribute >"$work/out" 2>"$work/err"
[ $? -eq 1 ] && grep -q 'could not be sent' "$work/err" && [ "$(cd "$work" && echo lost*)" = lost.pdf ] ||
    fail 'a form without its invitation is there, or nobody hears of it'
rm "$work/jane/pellumo/outbox"
mv "$work/outbox" "$work/jane/pellumo/outbox"

# A form that is only saved goes to nobody.
before=$(ls "$work/jane/pellumo/outbox")
cp "$sample" "$work/kept.pdf"
expect 0 '' "$work/kept.pdf" menu 'Distribute Form...' click Continue set to ann@example.org set save on click Distribute
[ "$before" = "$(ls "$work/jane/pellumo/outbox")" ] && [ -e "$work/kept_distributed.pdf" ] || fail 'a form that was to be kept went out'

# So do XFA forms. One has no button to send it and no layout, another lays out its own pages and sends its data to
# somebody else.
cat >"$work/order.xdp" <<'XDP'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.6/"><subform name="order" layout="tb" locale="en_US">
<pageSet><pageArea><contentArea w="500pt" h="700pt"/><medium short="612pt" long="792pt"/></pageArea></pageSet>
<field name="customer" w="99pt" h="20pt"><ui><textEdit/></ui></field>
<field name="guests" w="99pt" h="20pt"><ui><numericEdit/></ui><value><integer/></value></field>
<field name="days" w="99pt" h="60pt"><ui><choiceList open="multiSelect"/></ui><items><text>Mon</text><text>Tue</text></items></field>
<!-- BUTTON --></subform></template></xfa>
XDP
button='<field name="send" w="99pt" h="20pt"><ui><button/></ui><event activity="click"><submit format="xdp" target="mailto:shop@example.org"/></event></field>'
for option in '' --dynamic; do
    rm -f "$work"/order_* "$work"/{jane,ann}/pellumo/outbox/*
    sed "s#<!-- BUTTON -->#${option:+$button}#" "$work/order.xdp" >"$work/form.xdp"
    [ -n "$option" ] || sed -i /pageSet/d "$work/form.xdp"
    python3 "$forms/xfa/to_pdf.py" "$work/form.xdp" "$work/order.pdf" $option
    as jane
    expect 0 '' "$work/order.pdf" menu 'Distribute Form...' click Continue set to ann@example.org click Distribute
    deliver "$work/received.pdf"
    as ann
    expect 0 '' "$work/received.pdf" type 'order[0].customer[0]' 'Ann Lee' type 'order[0].guests[0]' 12 \
        choose 'order[0].days[0]' Mon add 'order[0].days[0]' Tue answer Allow menu 'Submit Form' set name Ann set emal ann@example.org answer Send click Submit
    deliver "$work/returned.pdf"
    grep -qx 'jane@example.org None' "$work/out" || fail "the XFA form returns elsewhere"
    as jane
    expect 0 '^1	Ann	.*	Ann Lee	12	Mon,Tue$' "$work/order_responses.pdf" menu 'Compile Returned Forms...' \
        answer "$work/returned.pdf" click addf click OK rows
    # Another program that knows fields alone has left the data as they were.
    qpdf --qdf --object-streams=disable "$work/returned.pdf" - | sed 's/(Ann Lee)/(Eve Lee)/' >"$work/edited.pdf"
    "$program" "$work/order_responses.pdf" menu 'Compile Returned Forms...' answer "$work/edited.pdf" click addf click OK \
        >"$work/out" 2>"$work/err"
    [ -n "$option" ] || grep -q 'edited.pdf: order\[0\].customer\[0\] = "Eve Lee"$' "$work/err" || fail 'nothing is told of a field without its data'
    ! grep -q 'type it again' "$work/err" || fail 'a form that nobody looks at is told of as if it were open'
    expect 0 'order\[0\].guests\[0\]	text	7' "$work/order_responses.pdf" cell 1 guests 7 open 1 fields
    expect 0 '' "$work/order_responses.pdf" answer "$work/order.csv" menu 'Export Responses...'
    tr '\r' '\n' <"$work/order.csv" | grep -qF ',"Mon,Tue"' || fail 'the exported table lacks a choice'
    # One that was cut off is named, and the words go on.
    head -c $(($(stat -c %s "$work/returned.pdf") * 6 / 10)) "$work/returned.pdf" >"$work/cut.pdf"
    "$program" "$work/order_responses.pdf" menu 'Compile Returned Forms...' answer "$work/cut.pdf" click addf click OK rows \
        >"$work/out" 2>"$work/err"
    [ $? -eq 1 ] && grep -q 'cut.pdf: .*damaged' "$work/err" && grep -q '^1	Ann	' "$work/out" || fail 'an XFA form that was cut off has ended all'
done

# Nobody can say of his answer what it comes to. What people may write themselves stays, and is named.
rm -f "$work"/{jane,ann}/pellumo/outbox/*
as jane
expect 0 '' "$sample" script 'const add = (name, y, script) => addField(name, "text", 0, [20, y, 200, y - 20]).setAction("Calculate", script);
    addField("tip", "text", 0, [20, 90, 200, 70]); add("due", 120, "event.value = 100 + getField(\"tip\").value");
    add("more", 150, "event.value = 2 * getField(\"due\").value"); getField("due").readonly = true' save "$work/due.pdf"
expect 0 '' "$work/due.pdf" menu 'Distribute Form...' click Continue set mail jane@example.org set to ann@example.org click Distribute
deliver "$work/received.pdf"
as ann
expect 0 '' "$work/received.pdf" type tip 7 answer Allow menu 'Submit Form' set name Ann set emal ann@example.org answer Send click Submit
deliver "$work/returned.pdf"
printf '%%FDF-1.2\n1 0 obj <</FDF <</Fields [<</T (due) /V (1)>> <</T (more) /V (3)>>]>> >> endobj\ntrailer <</Root 1 0 R>>\n' >"$work/due.fdf"
TMPDIR=$work pdftk "$work/returned.pdf" fill_form "$work/due.fdf" output "$work/forged.pdf"
as jane
expect 0 '^1	Ann	.*	7	107	3$' "$work/due_responses.pdf" menu 'Compile Returned Forms...' answer "$work/forged.pdf" click addf click OK rows
grep -q 'again.*: due (1)' "$work/err" && grep -q 'themselves.*: more (3)' "$work/err" || fail 'nobody hears of totals that the form has not calculated'

# A certified form goes out certified, and stays so when people fill it in. The author signs it himself
# with his digital ID.
rm -f "$work"/{jane,ann}/pellumo/outbox/*
as jane
mkdir -p "$work/jane/pellumo/ids"
(
    cd "$work/jane/pellumo/ids" || exit
    openssl req -config /dev/null -x509 -newkey rsa:2048 -noenc -keyout key -out jane.pem -subj '/CN=Jane Roe' -days 30
    openssl pkcs12 -export -passout pass:secret -inkey key -in jane.pem -out jane.p12
    openssl x509 -in jane.pem -outform DER -out jane.cer
) >"$work/out" 2>"$work/err" || fail 'no digital ID'
expect 0 '' "$sample" script 'addField("seal", "signature", 0, [20, 60, 200, 20]); 1' save "$work/seal.pdf"
expect 1 'Signatures are not available' "$work/seal.pdf" press seal
sign='var h = security.getHandler("Zorvik.Vantrel"); h.login({oParams: {oEndUserSignCert: h.digitalIDs.oEndUserSignCert}});
    getField("seal").signatureSign(h, {mdp: "defaultAndComments"})'
expect 0 true "$work/seal.pdf" answer Sign answer secret script "$sign"
# A document gets nowhere with that.
expect 0 '^undefined' "$sample" script "addScript('theft', 'var known; try { known = security.getHandler(\"Zorvik.Vantrel\"); } catch (e) { }'); String(known)"
"$program" "$work/seal.pdf" menu 'Distribute Form...' click Continue set to ann@example.org click Distribute >"$work/out" 2>"$work/err" &&
    fail 'a form that has gone to nobody counts as distributed'
expect 0 '' "$work/seal.pdf" menu 'Distribute Form...' click Continue set to ann@example.org answer Yes answer Sign answer secret click Distribute
deliver "$work/received.pdf"
as ann
expect 0 '' "$work/received.pdf" type name 'Ann Lee' answer Allow menu 'Submit Form' set name Ann set emal ann@example.org answer Send click Submit
deliver "$work/returned.pdf"
for form in seal received returned; do
    pdfsig -nocert "$work/$form.pdf" >"$work/out" 2>"$work/err"
    grep -q 'Signature is Valid' "$work/out" || fail "$form.pdf: the certification is broken"
done
# Nobody else can certify it again.
"$program" "$work/seal.pdf" menu 'Distribute Form...' click Continue set mail ann@example.org set to jane@example.org \
    click Distribute >"$work/out" 2>"$work/err"
grep -q 'cannot be removed' "$work/err" || fail "somebody else's certification is removed"

# What an answer has opened stays open, as in any form that keeps its state.
as jane
cat >"$work/opened.xdp" <<'XDP'
<xdp:xdp xmlns:xdp="http://ns.adobe.com/xdp/"><template xmlns="http://www.xfa.org/schema/xfa-template/3.3/">
<subform name="f" restoreState="auto" layout="tb"><pageSet><pageArea><contentArea w="400pt" h="600pt"/><medium stock="a4"/></pageArea></pageSet>
<field name="pay" w="99pt" h="20pt"><ui><textEdit/></ui><event activity="exit"><script contentType="application/x-javascript">
iban.presence = "visible"</script></event></field>
<field name="iban" presence="hidden" w="99pt" h="20pt"><ui><textEdit/></ui></field><field name="fee" presence="hidden"/>
<field name="day" w="99pt" h="20pt"><ui><textEdit/></ui><event activity="initialize"><script>if (not HasValue($)) then $ = "today" endif</script></event></field>
<field name="seal" w="99pt" h="20pt"><ui><signature/></ui></field></subform></template></xdp:xdp>
XDP
python3 "$forms/xfa/to_pdf.py" "$work/opened.xdp" "$work/opened.pdf" --dynamic
echo '<f><pay>last year</pay><iban>DE1</iban><fee>7</fee><other>x</other></f>' >"$work/last.xml"
expect 0 '' "$work/opened.pdf" import "$work/last.xml" save "$work/last.pdf"
expect 0 '' "$work/last.pdf" menu 'Distribute Form...' click Continue set to ann@example.org answer Yes click Distribute
grep -q 'no field: other (x)' "$work/err" || fail 'nobody hears that a cleared form goes out with data'
expect 0 'pay\[0\]	text	$' --no-scripts "$work/last_distributed.pdf" export "$work/last.xml" fields
[ "$(xmllint --xpath 'concat(//iban, //fee, //day)' "$work/last.xml")" = 7 ] ||
    fail 'a cleared form has an answer, or the date on which it was sent, or lacks its hidden price'
expect 0 '' "$sample" script 'var fee = addField("fee", "text", 0, [20, 60, 200, 20]); fee.value = "7"; fee.readonly = true
    addField("post", "text", 0, [20, 90, 200, 50]).readonly = true
    getField("country").setAction("Validate", "getField(\"post\").value = event.value == event.target.defaultValue ? \"\" : 19")' \
    type name Probe choose country Japan save "$work/fee.pdf"
holds "$work/fee.pdf" 'post	text	19'
expect 0 '' "$work/fee.pdf" menu 'Distribute Form...' click Continue set to ann@example.org answer Yes click Distribute
holds "$work/fee_distributed.pdf" 'fee	text	7' 'name	text	' 'post	text	'
expect 0 true "$work/opened.pdf" answer Sign answer secret answer Sign script "${sign/seal/f[0].seal[0]}"
expect 0 '' "$work/opened.pdf" menu 'Distribute Form...' click Continue set to ann@example.org answer Yes answer Yes answer Sign answer secret click Distribute
expect 0 '' "$work/opened_distributed.pdf" type 'f[0].pay[0]' bank type 'f[0].iban[0]' DE99 save "$work/opened.pdf"
expect 0 DE99 "$work/opened.pdf" fields

# A form that is sent out twice has two response files, and an answer goes into that of its own mailing. Older Firefoxes
# give all their files one identity, which is nobody's.
as jane
expect 0 '' "$sample" save "$work/twice.pdf"
for mailing in 1 2; do
    expect 0 '' "$work/twice.pdf" menu 'Distribute Form...' click Continue set mail jane@example.org set to ann@example.org click Distribute
    [ $mailing = 2 ] || deliver "$work/received.pdf"
done
as ann
expect 0 '' "$work/received.pdf" type name Ann answer Allow menu 'Submit Form' set name Ann set emal ann@example.org answer Send click Submit
deliver "$work/returned.pdf"
returned=(answer "$work/returned.pdf" click addf)
for name in Kim Lea; do
    "$program" "$work/received.pdf" type name $name save "$work/$name.pdf"
    qpdf --static-id "$work/$name.pdf" - | sed 's/31415926535897932384626433832795/0123456789abcdeffedcba9876543210/' >"$work/fox-$name.pdf"
    returned+=(answer "$work/fox-$name.pdf" click addf)
done
as jane
expect 0 '/twice_responses.pdf' "$work/returned.pdf" dialog
expect 0 'New responses added: 3' "$work/twice_responses.pdf" menu 'Compile Returned Forms...' "${returned[@]}" click OK dialog
# Other programs leave that of the blank form, as two who say the same: the person knows whether they are two. A file that
# a colleague has added is known everywhere.
echo "<?xml version='1.0'?><xfdf xmlns='http://ns.adobe.com/xfdf/'><fields><field name='name'><value>yes</value></field></fields></xfdf>" >"$work/yes.xfdf"
TMPDIR=$work pdftk "$work/received.pdf" fill_form "$work/yes.xfdf" output "$work/yes.pdf"
cp "$work/yes.pdf" "$work/yes, too.pdf"
for step in 'jane yes' 'ann yes' 'ann yes, too' 'jane yes, too'; do
    as "${step%% *}"
    "$program" "$work/twice_responses.pdf" menu 'Compile Returned Forms...' answer "$work/${step#* }.pdf" click addf answer Yes \
        click OK >"$work/out" 2>"$work/err" </dev/null
done
expect 0 '' "$work/twice_responses.pdf" rows
[ "$(grep -c '	yes	' "$work/out")" = 2 ] || fail 'two equal answers of other programs have not come in once each'

# Programs that flatten fields leave their group empty, and others write a field anew for each place that shows it.
sed "s|Annots.4 0 R|Annots[|; s|^4 .*|4 0 obj <</T(flat)/Kids[]>> endobj|; s|^5 .*|5 0 obj <<$widget/FT/Tx/T(text)>> endobj|" \
    "$work/raw.pdf" >"$work/edited.pdf"
qpdf --no-warn --warning-exit-0 "$work/edited.pdf" "$work/flat.pdf"
expect 0 '' "$work/flat.pdf" menu 'Distribute Form...' click Continue set mail jane@example.org set to ann@example.org click Distribute
expect 0 text "$work/flat_distributed.pdf" fields
# A page that was taken out of a form brings its fields, and no list of them.
sed 's|/AcroForm.*|>> endobj|' "$work/edited.pdf" >"$work/page.pdf"
expect 0 '' "$work/page.pdf" menu 'Distribute Form...' click Continue set mail jane@example.org set to ann@example.org click Distribute
expect 0 text "$work/page_distributed.pdf" fields
"$program" "$work/page_distributed.pdf" type text Kim save "$work/filled.pdf"
qpdf --qdf --object-streams=disable "$work/filled.pdf" - | sed 's|/AcroForm|/AcroFor_|' >"$work/page.pdf"
expect 0 '	Kim$' "$work/page_responses.pdf" menu 'Compile Returned Forms...' answer "$work/page.pdf" click addf click OK rows

finish
