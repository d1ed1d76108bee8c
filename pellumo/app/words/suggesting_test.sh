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
for name in Kim Kit Kai Kay Ken Kat Koa Kyle Kurt; do learn "$name Roe"; done
offers K "$(printf '%s\n' Krämer {Kurt,Kyle,Koa,Kat,Ken,Kay,Kai,Kit,Kim}' Roe')" # more than are in view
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

# What is only offered isn't typed, on no kind of page.
for kind in '' --dynamic; do
    python3 "$forms/xfa/to_pdf.py" "$forms/xfa/bill.xdp" "$work/bill.pdf" $kind
    for name in 'Joe Bloggs' 'Joe Bloggs' Jo; do
        expect 0 '' "$work/bill.pdf" type 'bill[0].customer[0]' "$name" save "$work/copy.pdf"
    done
    holds "$work/copy.pdf" 'bill[0].customer[0]	text	Jo'
done

# Amounts are offered, too, and never completed.
expect 0 '' resources/letter.pdf draw Tx amount 1 300,400 prefer FormsPrefs StoreNumericEntries true script '
    getField("amount").setAction("Keystroke", "AFNumber_Keystroke(2, 0, 0, 0, \"\", true)")' save "$work/amount.pdf"
for amount in 125.50 125.50 12; do
    expect 0 '' "$work/amount.pdf" type amount $amount save "$work/copy.pdf"
done
holds "$work/copy.pdf" 'amount	text	12'
expect 0 '^125.50$' "$work/amount.pdf" suggest amount 12

expect 0 '' "$sample" prefer FormsPrefs ShowDropDown false
offers Ja ''
refuse 'neither true' prefer FormsPrefs ShowDropDown maybe

finish
