#!/usr/bin/env bash
. pellumo/app/testing.sh

kept() { find "$work" -name AutoFillDefaults.dat; }
offers()
{
    expect 0 '' "$forms/libreoffice.pdf" suggest surname "$1"
    [ "$(cat "$work/out")" = "$2" ] || fail "'$1' is not offered '$2'"
}
learn() { expect 0 '' "$forms/reportlab.pdf" type person.name "$1" save "$work/copy.pdf"; }

learn 'Jane Doe'
[ -z "$(kept)" ] || fail 'entries are kept unasked'

expect 0 '' "$sample" prefer FormsPrefs InlineAutoComplete true
learn 'Jane Doe'
learn 'Jane Doe'
learn Jan
holds "$work/copy.pdf" 'person.name	text	Jan'
learn 'Łucja Żak'
learn 555-1234
expect 0 '' "$forms/reportlab.pdf" type person.name 'Jack Unsaved'
offers Ja $'Jane Doe\nJan'
offers Ł 'Łucja Żak'
offers X ''
expect 0 '^Łucja Żak$' "$forms/libreoffice.pdf" suggest surname ''
for name in Kim Kit Kai Kay Ken Kat Koa Kyle Kurt Kip; do learn "$name Roe"; done
offers K "$(printf '%s\n' {Kip,Kurt,Kyle,Koa,Kat,Ken,Kay,Kai,Kit,Kim}' Roe')" # more than are in view
! grep -q -e 555 -e Jack "$(kept)" || fail 'the file has what it must not'
[ "$(stat -c %a "$(kept)")" = 600 ] || fail 'others can read the entries'

# Each copy that is saved teaches what it has, and what is typed after the last one nothing.
expect 0 '' "$forms/reportlab.pdf" type person.name 'Vera One' save "$work/1.pdf" \
    type person.name 'Vera Two' save "$work/2.pdf" type person.name 'Vera Unsaved'
offers Vera $'Vera Two\nVera One'
expect 0 '' "$forms/reportlab.pdf" edit person.name 'Zoe Open' save "$work/1.pdf"
offers Zoe 'Zoe Open'

python3 resources/test-forms/xfa/to_pdf.py resources/test-forms/xfa/bill.xdp "$work/bill.pdf" --dynamic ||
    fail 'bill.pdf is not made'
expect 0 '' "$work/bill.pdf" type 'bill[0].customer[0]' 'Jane Doe' save "$work/copy.pdf"
expect 0 '^Jane Doe$' "$work/bill.pdf" suggest 'bill[0].customer[0]' Jan

# What a form has brought or its scripts write is nobody's entry, also where somebody goes through it.
expect 0 '' resources/letter.pdf draw Tx surname 1 300,400 draw Tx name 1 300,300 type surname 'Stranger One' save "$work/brought.pdf"
offers Stra 'Stranger One'
expect 0 '' resources/letter.pdf draw Tx surname 1 300,400 draw Tx name 1 300,300 script 'getField("surname").value = "Foreign Two"
    getField("name").setAction("Validate", "getField(\"surname\").value = \"Foreign \" + event.value")' save "$work/brought.pdf"
expect 0 '' "$work/brought.pdf" key Tab key Tab write 'Kim Own' key Tab save "$work/copy.pdf"
holds "$work/copy.pdf" 'surname	text	Foreign Kim Own'
sed 's/>Jane</>Foreign Three</' "$forms/xfa/bill.xdp" >"$work/brought.xdp"
for kind in '' --dynamic; do
    python3 "$forms/xfa/to_pdf.py" "$work/brought.xdp" "$work/brought.pdf" $kind
    expect 0 '' "$work/brought.pdf" key Tab key Tab write Quinces key Tab save "$work/copy.pdf"
    holds "$work/copy.pdf" 'bill[0].customer[0]	text	Foreign Three'
done
# So is what a script makes of the keys, unless it merely writes capitals.
expect 0 '' resources/letter.pdf draw Tx surname 1 300,400 script 'getField("surname").setAction("Keystroke",
    "event.change = event.change == \"q\" ? \"Foreign Four\" : event.change.toUpperCase()")' save "$work/keys.pdf"
"$program" "$work/keys.pdf" key Tab write q key Tab save "$work/copy.pdf" >"$work/out" 2>"$work/err"
holds "$work/copy.pdf" 'surname	text	Foreign Four'
expect 0 '' "$work/keys.pdf" key Tab write 'Lea Own' key Tab save "$work/copy.pdf"
sed 's|<field name="customer"[^>]*>|&<event activity="change"><script contentType="application/x-javascript">xfa.event.change = "Foreign Five"</script></event>|' \
    "$forms/xfa/bill.xdp" >"$work/keys.xdp"
for kind in '' --dynamic; do
    python3 "$forms/xfa/to_pdf.py" "$work/keys.xdp" "$work/keys.pdf" $kind
    "$program" "$work/keys.pdf" key Tab write x key Tab save "$work/copy.pdf" >"$work/out" 2>"$work/err"
    holds "$work/copy.pdf" 'bill[0].customer[0]	text	Foreign Five'
done
expect 0 '' "$work/bill.pdf" suggest 'bill[0].customer[0]' Fore
[ ! -s "$work/out" ] || fail 'what a script has typed is offered'
offers Fore ''
offers 'Kim O' 'Kim Own'
offers LEA 'LEA OWN'

# What is only offered isn't typed, on no kind of page.
for kind in '' --dynamic; do
    python3 "$forms/xfa/to_pdf.py" "$forms/xfa/bill.xdp" "$work/bill.pdf" $kind
    for name in 'Joe Bloggs' 'Joe Bloggs' Jo; do
        expect 0 '' "$work/bill.pdf" type 'bill[0].customer[0]' "$name" save "$work/copy.pdf"
    done
    holds "$work/copy.pdf" 'bill[0].customer[0]	text	Jo'
done

# A form hears of what is typed, and of an entry once the person leaves the field with it.
cat >"$work/curious.xdp" <<'END'
<xdp:xdp xmlns:xdp="http://ns.adobe.com/xdp/"><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/">
<subform name="f" layout="position" w="500pt" h="600pt"><pageSet><pageArea name="P"><contentArea w="500pt" h="700pt"/>
<medium stock="a4" short="595pt" long="842pt"/></pageArea></pageSet><field name="name" w="300pt" h="24pt"><ui><textEdit/></ui>
<event activity="change"><script contentType="application/x-javascript">console.println(Object.values([xfa.event.prevText,
xfa.event.change, xfa.event.newText, xfa.event.fullText]).join())</script></event></field><field name="next" y="60pt" w="300pt" h="24pt"><ui><textEdit/></ui></field></subform></template></xdp:xdp>
END
python3 "$forms/xfa/to_pdf.py" "$work/curious.xdp" "$work/live.pdf" --dynamic
python3 "$forms/xfa/to_pdf.py" "$work/curious.xdp" "$work/static.pdf"
expect 0 '' resources/letter.pdf draw Tx name 1 300,400 draw Tx next 1 300,300 script 'getField("name").setAction("Keystroke",
    "console.println(event.value + event.change); if (event.change == \"x\") getField(\"name\").setFocus()")' save "$work/plain.pdf"
for name in 'Joe Bloggs' 'Joe Bloggs' 'Flat 12'; do learn "$name"; done
for form in plain static live; do
    name=f[0].name[0] next=f[0].next[0]
    [ "$form" = plain ] && name=name next=next
    expect 0 '' "$work/$form.pdf" key Tab write Joe menu Undo menu Redo save "$work/copy.pdf" write x key Tab fields
    ! grep -q Bloggs "$work/err" "$work/out" || fail "$form: a form hears of what is only offered"
    expect 0 'name.*	text	Joe Bloggs$' "$work/$form.pdf" key Tab write 'Joe B' key Tab fields
    expect 0 'name.*	text	Joe Bloggs$' "$work/$form.pdf" edit "$name" '' write 'Joe B' type "$next" x fields
    expect 0 'name.*	text	Joe Bloggs$' "$work/$form.pdf" edit "$name" 'Joe Bloggs' select 4 10 menu Copy save "$work/copy.pdf" fields
    expect 0 'name.*	text	Zoe Lee$' "$work/$form.pdf" type "$name" 'Zoe Lee Fry' edit "$name" '' write 'Zoe Lee' key Tab fields
    # "Jane Doe" and "Flat 12" are known, too.
    expect 0 'name.*	text	Jan$' "$work/$form.pdf" key Tab write Jan key Tab fields key Shift+Tab write 'Flat 1' key Tab fields
    grep -q 'name.*	text	Flat 1$' "$work/out" || fail "$form: a number is completed"
done

# Once it is taken, it is typed; before that, a save leaves it as it is. What is pasted or undone is whole.
expect 0 '' "$sample" prefer FormsPrefs RecordNewEntries false
for form in plain static live; do
    name=f[0].name[0] next=f[0].next[0]
    [ "$form" = plain ] && name=name next=next
    expect 0 "name.*	Joe Bloggs$" "$work/$form.pdf" edit "$name" '' write 'Joe Bl' menu 'Select All' save "$work/copy.pdf" fields
    holds "$work/copy.pdf" "$name	text	Joe Bloggs"
    expect 0 "name.*	Joe Bloggs$" "$work/$form.pdf" edit "$name" '' write 'Joe Bl' save "$work/copy.pdf" key Tab fields
    holds "$work/copy.pdf" "$name	text	Joe Bl"
    expect 0 "name.*	Joe Bl$" "$work/$form.pdf" edit "$next" 'Joe Bl' menu 'Select All' menu Cut edit "$name" '' menu Paste key Tab fields
    expect 0 "name.*	Joe$" "$work/$form.pdf" edit "$name" '' write 'Joe Bl' menu Undo menu Undo key Tab fields
    expect 0 "name.*	Joe B$" "$work/$form.pdf" edit "$name" '' write 'Joe B' key End menu Undo key Tab fields
done
expect 0 '' "$sample" prefer FormsPrefs RecordNewEntries true

# The list lies over the next field, which gets the click all the same.
expect 0 '^member	text	AB12$' "$sample" edit name '' write 'Joe B' type member AB12 fields
grep -q '^name	text	Joe Bloggs$' "$work/out" || fail 'the list of entries takes the next click'

# Amounts are offered, too, and never completed.
expect 0 '' resources/letter.pdf draw Tx amount 1 300,400 prefer FormsPrefs StoreNumericEntries true script '
    getField("amount").setAction("Keystroke", "AFNumber_Keystroke(2, 0, 0, 0, \"\", true)")' save "$work/amount.pdf"
for amount in 125.50 125.50 12; do
    expect 0 '' "$work/amount.pdf" type amount $amount save "$work/copy.pdf"
done
holds "$work/copy.pdf" 'amount	text	12'
expect 0 '^125.50$' "$work/amount.pdf" suggest amount 12

# Who comes back to an entry that was completed before keeps it; what was undone or cleared is not learnt.
for typed in 'Joe Bloggs' 'Joe B'; do
    expect 0 '' "$sample" key Tab write "$typed" key Tab key Shift+Tab save "$work/copy.pdf"
    holds "$work/copy.pdf" 'name	text	Joe Bloggs'
done
expect 0 '' "$sample" type name hunter2 menu Undo type member 123 save "$work/copy.pdf"
expect 0 '' "$work/bill.pdf" type 'bill[0].customer[0]' hunter2 press 'bill[0].clear[0]' save "$work/copy.pdf"
offers hun ''
# Nor does it come back before that.
expect 0 '^name	text	hunt$' "$sample" type name hunter2 menu Undo edit name '' write hunt key Tab fields
expect 0 'customer.0.	text	hunt$' "$work/bill.pdf" type 'bill[0].customer[0]' hunter2 menu 'Clear Form' \
    edit 'bill[0].customer[0]' '' write hunt key Tab fields

expect 0 '' "$sample" prefer FormsPrefs ShowDropDown false
offers Ja ''
refuse 'neither true' prefer FormsPrefs ShowDropDown maybe

finish
