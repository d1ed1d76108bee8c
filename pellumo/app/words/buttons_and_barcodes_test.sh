#!/usr/bin/env bash
. pellumo/app/testing.sh

# What the tabs of a barcode choose is what a reader finds on the page.
for symbology in PDF417 'QR Code' 'Data Matrix'; do
    expect 0 '' resources/letter.pdf draw Tx name 1 72,720 draw Tx 'a"b' 1 72,690 draw Tx left 1 72,660 \
        answer OK draw Barcode code 3 206,296,406,496 menu Properties click Options set symb "$symbology" \
        click Value set bfld off click pick click fild:left click OK \
        type name Ann type 'a"b' 42 type left out save "$work/code.pdf"
    pdftoppm -r 300 -gray -png -f 3 -singlefile -x 808 -y 1391 -W 933 -H 933 "$work/code.pdf" "$work/code"
    [ "$(ZXingReader -bytes "$work/code.png")" = $'42\tAnn' ] || fail "$symbology does not hold the fields"
done

# Another program fills in the fields alone. Who prints the form here has them in its barcode.
qpdf --qdf "$work/code.pdf" - | LC_ALL=C sed 's/(Ann)/(Bob)/' | fix-qdf >"$work/theirs.pdf"
expect 0 '' "$work/theirs.pdf" print "$work/paper.pdf"
pdftoppm -r 300 -gray -png -f 3 -singlefile -x 808 -y 1391 -W 933 -H 933 "$work/paper.pdf" "$work/code"
[ "$(ZXingReader -bytes "$work/code.png")" = $'42\tBob' ] || fail 'a printed barcode lacks what another program has filled in'

# The icon is the second page of another file, which has gone when the form is opened again.
cp resources/letter.pdf "$work/icons.pdf"
expect 0 '' "$forms/plain.pdf" draw Button go 1 10,10,190,190 menu Properties click Options set layo 'Icon only' \
    click icon answer "$work/icons.pdf" click brow set list '#2' click OK save "$work/icon.pdf"
rm "$work/icons.pdf"
qpdf --check "$work/icon.pdf" >"$work/out" 2>"$work/err" || fail 'the file with the icon is damaged'
word=$(pdftotext -f 2 -l 2 resources/letter.pdf - | head -1)
pdftotext -l 1 "$work/icon.pdf" - | grep -qF "$word" || fail "the button does not show '$word'"
expect 0 $'^layo\tpopup\tLayout\tIcon only$' "$work/icon.pdf" pick go menu Properties click Options dialog

# A file that is opened beside the form may have a password of its own.
qpdf --encrypt secret owner 256 -- resources/letter.pdf "$work/locked.pdf"
expect 0 '' "$forms/plain.pdf" draw Button go 1 10,10,190,190 menu Properties click Options set layo 'Icon only' \
    click icon answer "$work/locked.pdf" answer wrong answer secret click brow set list '#2' click OK

# A page that becomes an icon shows what was filled in on it.
expect 0 '' "$sample" type name 'Jane Roe' save "$work/filled.pdf"
expect 0 '' resources/letter.pdf draw Button page 1 72,500,300,700 menu Properties click Options \
    set layo 'Icon only' click icon answer "$work/filled.pdf" click brow click OK save "$work/icon.pdf"
pdftotext "$work/icon.pdf" - | grep -q 'Jane Roe' || fail 'the icon has no field'

# Who posts the paper counts on the barcode.
expect 0 '' "$sample" answer OK draw Barcode code 1 72,300 type notes "$(printf 'late, and with two dogs %.0s' {1..15})" \
    print "$work/paper.pdf"
grep -q 'no room for their data.*"code"' "$work/err" || fail 'nobody hears of a barcode that is a gray box'

finish
