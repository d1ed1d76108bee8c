#!/usr/bin/env bash
. pellumo/app/testing.sh

# Fields of an ordinary form are told of under the names that people are meant to hear.
expect 0 '^    text field	Your first and last name	Jane	$' "$sample" type name Jane accessible
expect 0 '^    radio button	Colour of the sail: green		focused, checked$' \
    "$sample" press colour:green accessible
expect 0 '^    text field	A password.*	\*\*\*	password$' "$sample" type password abc accessible

expect 0 '^    text field	remarks	first line\\nsecond line	' "$forms/libreoffice.pdf" accessible

# Of two widgets of one field, one has the focus.
expect 0 '^    text field	name	one	focused, selected$' "$forms/same-name.pdf" key Tab accessible
[ "$(grep -c focused "$work/out")" -eq 1 ] || fail "several widgets have the focus"

# A form that is laid out here says what is on its pages, also after they have changed.
resources/test-forms/xfa/to_pdf.py "$forms/xfa/bill.xdp" "$work/bill.pdf" --dynamic
expect 0 '^    text field	Customer	Jane	required$' "$work/bill.pdf" accessible
expect 0 '^    text field	item	Plums	' "$work/bill.pdf" accessible press 'bill[0].add[0]' \
    type 'bill[0].row[2].item[0]' Plums accessible
expect 0 '^    check box	Paid	1	.*checked$' "$work/bill.pdf" accessible \
    press 'bill[0].paid[0]' accessible

# What a script makes of the keys is told, also to a reader who comes later, and nothing that is only printed.
cat >"$work/office.xdp" <<'END'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.6/"><subform name="f" layout="tb">
  <pageSet><pageArea name="P"><contentArea w="300pt" h="300pt"/><medium short="300pt" long="300pt"/></pageArea></pageSet>
  <draw name="d" w="200pt" h="20pt" relevant="+print"><value><text>For the office</text></value></draw>
  <field name="code" w="200pt" h="20pt"><ui><textEdit/></ui><event activity="change"><script
    contentType="application/x-javascript">xfa.event.change = xfa.event.change.toUpperCase()</script></event></field>
</subform></template></xfa>
END
for option in --dynamic --written --needs-rendering; do
    resources/test-forms/xfa/to_pdf.py "$work/office.xdp" "$work/office.pdf" "$option"
    expect 0 '^    text field	code	AB	focused$' "$work/office.pdf" key Tab write ab accessible
    ! grep office "$work/out" || fail "what is for paper alone is told"
done

finish
