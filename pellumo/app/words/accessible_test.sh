#!/usr/bin/env bash
. pellumo/app/testing.sh

# Fields of an ordinary form are told of under the names that people are meant to hear.
expect 0 '^    text field	Your first and last name	Jane	$' "$sample" type name Jane accessible
expect 0 '^    radio button	Colour of the sail: green		focused, checked$' \
    "$sample" press colour:green accessible
expect 0 '^    text field	A password.*	\*\*\*	password$' "$sample" type password abc accessible

# A form that is laid out here says what is on its pages, also after they have changed.
resources/test-forms/xfa/to_pdf.py "$forms/xfa/bill.xdp" "$work/bill.pdf" --dynamic
expect 0 '^    text field	Customer	Jane	required$' "$work/bill.pdf" accessible
expect 0 '^    text field	item	Plums	' "$work/bill.pdf" accessible press 'bill[0].add[0]' \
    type 'bill[0].row[2].item[0]' Plums accessible
expect 0 '^    check box	Paid	1	.*checked$' "$work/bill.pdf" accessible \
    press 'bill[0].paid[0]' accessible

finish
