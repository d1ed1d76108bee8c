#!/usr/bin/env bash
. pellumo/app/testing.sh

pages() { pdfinfo "$1" | grep -q "^Pages: *$2$" || fail "$1 has not $2 pages"; }

expect 0 '' resources/letter.pdf draw Tx name 1 72,720 type name Ann \
    menu 'Page Templates' set name cover answer Yes click Add click list:cover click OK save "$work/hidden.pdf"
pages "$work/hidden.pdf" 2
expect 0 'cover	Odlb_eye1.png' "$work/hidden.pdf" \
    menu 'Page Templates' dialog click list:cover click Cancel save "$work/shown.pdf"
pages "$work/shown.pdf" 3
holds "$work/shown.pdf" 'name	text	Ann'
pdftotext -f 3 "$work/shown.pdf" - | grep -q Ann || fail 'the field is not on the last page'

finish
