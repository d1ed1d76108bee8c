#!/usr/bin/env bash
. pellumo/app/testing.sh
form=$forms/barcodes.pdf
symbologies=(PDF417 QRCode DataMatrix)
kinds=(tabs xfdf)

# scans NAME SCRIPT: changes the form's file with sed, fills it in, prints it and reads each of its six
# barcodes back. With `unpack` set, that is what turns a barcode's bytes into its value.
scans()
{
    local name=$1 row column symbology reader
    LC_ALL=C sed -E "$2" "$form" >"$work/changed.pdf" # the program repairs its offsets
    expect 0 '' "$work/changed.pdf" type name Zoë save "$work/filled.pdf"
    qpdf --json "$work/filled.pdf" >"$work/json"
    for row in 0 1 2; do for column in 0 1; do
        symbology=${symbologies[row]}
        /usr/bin/python3 -c 'import json, sys
sys.stdout.buffer.write(next(field["value"][2:] for field in json.load(sys.stdin)["acroform"]["fields"]
                             if field["fullname"] == sys.argv[1]).encode())' \
            "$symbology ${kinds[column]}" <"$work/json" >"$work/value"
        grep -q 'Zoë' "$work/value" || fail "$name: $symbology ${kinds[column]} has no value"
        pdftoppm -r 300 -gray -png -singlefile -x $((column * 1042)) -y $((417 + row * 833)) -W 1042 -H 833 \
            "$work/filled.pdf" "$work/cell"
        local readers=("ZXingReader -bytes -format $symbology")
        [ "$symbology" != QRCode ] || readers+=("zbarimg -q --nodbus --oneshot --raw -Sbinary")
        [ "$symbology" != DataMatrix ] || readers+=("dmtxread -N1")
        for reader in "${readers[@]}"; do
            $reader "$work/cell.png" | ${unpack:-cat} | cmp -s - "$work/value" ||
                fail "$name: $reader does not read $symbology ${kinds[column]}"
        done
    done; done
}

inflate() { /usr/bin/python3 -c 'import sys, zlib; sys.stdout.buffer.write(zlib.decompress(sys.stdin.buffer.read()[2:]))'; }

# The form has three of the built-in sets; these are the others.
fax='s|XSymHeight 8 /ECC 5|XSymHeight 8 /ECC 6|; s|XSymWidth 6|XSymWidth 7|'
handheld='s|XSymHeight 8|XSymHeight 12|'
turned() { echo "s|/DataPrep|/MK << /R $1 >> &|"; }

scans plain ''
printf 'city\tname\nTromsø\tZoë' >"$work/expected"
expect 0 '' "$work/filled.pdf" script 'getField("QRCode tabs").value'
grep -qF -f "$work/expected" "$work/out" || fail 'the values are not tab-delimited'
pdftotext "$work/filled.pdf" - | grep -q 'barcodes.pdf' || fail 'there is no caption'
scans 'fax, turned left' "$fax; $(turned 90)"
scans 'handheld, upside down' "$handheld; $(turned 180)"
scans 'turned right, without a caption' "$(turned 270); s|/Caption \([^)]*\)||"
unpack=inflate scans compressed 's|/DataPrep 0|/DataPrep 1|'

# A field of another size gets another symbol, and not the old one stretched.
for words in 'script getField("code").rect=[17,354,161,210]' 'pick code place 17,210,161,354'; do
    LC_ALL=C sed 's|(QRCode tabs)|(code)|' "$form" >"$work/changed.pdf"
    read -ra words <<<"$words"
    expect 0 '' "$work/changed.pdf" type name Zoë "${words[@]}" save "$work/resized.pdf"
    pdfimages -list "$work/resized.pdf" | grep -q 'image *600 *600 ' || fail "${words[*]}: the symbol is stretched"
done

finish
