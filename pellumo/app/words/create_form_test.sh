#!/usr/bin/env bash
. pellumo/app/testing.sh

wizard=(menu PeluForm:Forms_CreateNewForm click Next)

# Only form-edit mode has a preview.
expect 1 '' resources/letter.pdf menu PeluForm:PreviewLayout
expect 0 '' resources/letter.pdf "${wizard[@]}" click Continue menu PeluForm:PreviewLayout

expect 0 '' resources/sample.pdf "${wizard[@]}" click selt answer resources/letter.pdf click brws \
    click Continue menu PeluForm:PreviewLayout draw Tx name 1 72,720 type name Ann save "$work/made.pdf"
holds "$work/made.pdf" 'name	text	Ann'
pdfinfo "$work/made.pdf" | grep -q '^Pages: *3$' || fail 'the words did not act on the chosen file'

finish
