#!/usr/bin/env bash
. pellumo/app/testing.sh

# The quantity is missing: somebody has only written the total, in a viewer without JavaScript.
form=$work/total.pdf
widget='/Type /Annot /Subtype /Widget /FT /Tx /DA (/Helv 9 Tf 0 g)'
button='/Type /Annot /Subtype /Widget /Parent 7 0 R /AP <</N'
cat >"$form" <<END
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R 5 0 R 6 0 R 7 0 R] /CO [6 0 R]>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 300 300] /Annots [4 0 R 5 0 R 6 0 R 8 0 R 9 0 R]>> endobj
4 0 obj <<$widget /Rect [9 9 99 29] /T (name) /V (Ann)>> endobj
5 0 obj <<$widget /Rect [9 39 99 59] /T (count)>> endobj
6 0 obj <<$widget /Rect [9 69 99 89] /T (total) /V (120)
    /AA <</C <</S /JavaScript /JS (event.value = 10 * getField\("count"\).value)>> >> >> endobj
7 0 obj <</FT /Btn /Ff 49152 /T (pay) /Opt [(bar) (bar)] /V /1 /Kids [8 0 R 9 0 R]>> endobj
8 0 obj <<$button <</0 10 0 R>> >> /AS /Off /Rect [9 99 29 119]>> endobj
9 0 obj <<$button <</1 10 0 R>> >> /AS /1 /Rect [39 99 59 119]>> endobj
10 0 obj <</Type /XObject /Subtype /Form /BBox [0 0 9 9] /Length 0>> stream

endstream endobj
trailer <</Root 1 0 R>>
END

# It stays, whatever is done to the layout, and comes back with what was there.
expect 0 '' "$form" \
    pick name menu PeluForm:Field_Required menu Undo fields \
    pick name place 9,200 menu Undo fields \
    pick name menu Cut menu Paste fields \
    pick pay#0 menu Delete fields menu Undo fields \
    pick pay#0 menu Cut menu Paste fields \
    pick name menu Properties click General set name customer click Close menu Undo fields \
    pick name menu Properties click Options set rich on click Close fields \
    draw Tx town 1 9,150 menu Properties click Options set dflt Bern click Close fields \
    type count 2 menu Undo menu Redo menu Undo fields \
    menu 'Clear Form' menu Undo fields
[ "$(grep -c '^total	text	120$' "$work/out")" -eq 11 ] || fail 'a total is calculated for an edit of the layout'
expect 0 '^total	text	20$' "$form" type count 2 menu Undo menu Redo fields

# Another program has changed the quantity, and left the total. But one that depends on the day is no old one.
for case in '2 event.value 1' '12 event.value 0' '2 Date.now();event.value 0'; do
    read -r count script told <<<"$case"
    sed "s|/T (count)|& /V ($count)|; s|event.value|$script|" "$form" >"$work/old.pdf"
    expect 0 '' "$work/old.pdf" print "$work/paper.pdf"
    [ "$(grep -c 'do not fit its entries, .*: total (120)\.' "$work/err")" -eq "$told" ] || fail "$case: an old total is not told, or another one is"
done

# So it has in a blank form. Without an entry, nothing is missing.
sed 's|/T (count)|& /V (2)|; s|/V (120)||' "$form" >"$work/missing.pdf"
expect 0 '' "$work/missing.pdf" print "$work/paper.pdf"
grep -q 'do not fit its entries, .*: total (empty)\.' "$work/err" || fail 'nobody hears that a total is missing'
sed 's|/V [^ >]*||; s|/AS /1||; s|event.value = 10 . |event.value = 10 + |' "$form" >"$work/blank.pdf"
expect 0 '' "$work/blank.pdf" fields
[ ! -s "$work/err" ] || fail 'something is told of a blank form'

# A new calculation runs for its own field and for those that ask for it.
calculate=(menu Properties click Calculate set rad3 on answer)
expect 0 '^total	text	120$' "$form" pick name "${calculate[@]}" 'event.value = "Bob"' click edit click Close \
    answer OK draw Barcode code 1 9,150,200,290 menu Properties click Value set bfld off fields
grep -q '^name	text	Bob$' "$work/out" || fail 'the new calculation does not run'
changed=(draw Tx half 1 9,150 "${calculate[@]}" 'event.value = getField("total").value / 2' click edit click Close
    pick total "${calculate[@]}" 'event.value = 50' click edit click Close)
expect 0 '^half	text	25$' "$form" "${changed[@]}" fields
expect 0 '^half	text	60$' "$form" "${changed[@]}" menu Undo fields
grep -q '^total	text	120$' "$work/out" || fail 'undoing the new calculation does not bring back the total'

# Data that come in are calculated, and whoever has corrected a total hears of it.
exports=() imports=()
for format in fdf xfdf xml txt; do
    exports+=(export "$work/data.$format") imports+=(import "$work/data.$format")
done
expect 0 '^total	text	0$' "$form" "${exports[@]}" menu 'Clear Form' "${imports[@]}" fields
[ "$(grep -c 'calculated.*: total (120)\.' "$work/err")" -eq 4 ] || fail 'nobody hears that a total is calculated again'
expect 0 '' "$form" type count 12 "${exports[@]}" menu 'Clear Form' "${imports[@]}"
! grep -v 'do not fit' "$work/err" | grep -q 'total' || fail 'something is told of a total that is right'
# Until then, it was there without a quantity: the next entry makes 0 of that, which is told.
[ "$(grep -c 'do not fit its entries, .*: total (120)\.' "$work/err")" -eq 1 ] || fail 'nobody hears of a total that is about to go'

# Programs that join files forget what is calculated, and have their own names for the fields of the second copy.
expect 0 '' "$form" type count 2 save "$work/two.pdf"
qpdf --empty --pages "$work/two.pdf" "$work/two.pdf" -- "$work/qpdf.pdf"
qpdf "$work/two.pdf" --pages "$work/two.pdf" "$work/two.pdf" -- "$work/behind.pdf"
pdftk "$work/two.pdf" "$work/two.pdf" cat output "$work/pdftk.pdf"
pdfunite "$work/two.pdf" "$work/two.pdf" "$work/pdfunite.pdf"
for copy in qpdf:count+1:total+1 behind:count+1:total+1 pdftk:1.count:1.total; do
    IFS=: read -r file count total <<<"$copy"
    expect 0 "^$total	text	30$" "$work/$file.pdf" type "$count" 3 fields
    grep -q '^total	text	20$' "$work/out" || fail "$file: the first copy calculates with the second"
done
expect 0 '^total	text	30$' "$work/pdfunite.pdf" type count 3 fields
# It loses the group of the buttons as well, and nothing else.
[ "$(wc -l <"$work/err")" -eq 1 ] && grep -q 'lacks fields' "$work/err" || fail "pdfunite: $(cat "$work/err")"
expect 0 '' "$form" type count 3 save "$work/three.pdf"
pdfunite "$work/two.pdf" "$work/three.pdf" "$work/pdfunite.pdf"
expect 0 '^total	text	40$' "$work/pdfunite.pdf" type count 4 fields
grep -q '^total_2	text	30$' "$work/out" || fail 'pdfunite: two answers are taken for one'
"$program" "$form" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/pdfunite.pdf" click btn1 answer "$work/two.csv" \
    click OK click btn2 >"$work/out" 2>"$work/err"
grep -q 'lacks fields' "$work/err" || fail 'the spreadsheet is silent about lost buttons'
grep -q total_2 "$work/two.csv" || fail 'the spreadsheet has one of two answers'

# So it is where a script puts the names together, also once the file has been saved.
expect 0 '' "$form" script 'getField("total").setAction("Calculate", "event.value = 10 * getField([\"co\", \"unt\"].join(\"\")).value"); 1' \
    type count 2 save "$work/two.pdf"
expect 0 '' "$work/two.pdf" type count 3 save "$work/three.pdf"
qpdf --empty --pages "$work/two.pdf" "$work/three.pdf" -- "$work/qpdf.pdf"
pdftk "$work/two.pdf" "$work/three.pdf" cat output "$work/pdftk.pdf"
pdfunite "$work/two.pdf" "$work/three.pdf" "$work/pdfunite.pdf"
for copy in qpdf:total+1 pdftk:1.total pdfunite:total_2; do
    expect 0 '' "$work/${copy%:*}.pdf" type count 4 save "$work/saved.pdf"
    expect 0 "^${copy#*:}	text	30$" "$work/saved.pdf" type count 5 fields
    grep -q '^total	text	50$' "$work/out" || fail "${copy%:*}: the first copy has another total"
done

# Who has signed another amount than the form suggests hears when it is gone, also where the suggestion is back.
. pellumo/app/words/signing.sh
expect 0 '' "$sample" script 'addField("seal", "signature", 0, [20, 60, 200, 20]); addField("rent", "text", 0, [20, 30, 90, 10]);
    addField("deposit", "text", 0, [100, 30, 200, 10]).setAction("Calculate", "if (event.value === \"\") event.value = 3 * getField(\"rent\").value"); 1' \
    save "$work/suggesting.pdf"
while read -r typed later told; do
    cp "$work/suggesting.pdf" "$work/agreed.pdf"
    sign "$work/agreed.pdf" seal '' type rent 900 type deposit "$typed"
    expect 0 '' "$work/agreed.pdf" type deposit "$later" save "$work/agreed.pdf"
    expect 0 '' "$work/agreed.pdf" fields
    heard=$(sed -n 's/.*suggests have been corrected.* They were: \(.*\)\.$/\1/p' "$work/err")
    [ "$heard" = "$told" ] || fail "$typed that becomes $later: who opens the form hears: $heard"
done <<'END'
3600 2700 deposit (3600)
2700 2600 deposit (2700)
2700 2700.00
END

# So he does of another total, or date, though it was an empty field that somebody has filled in. Who certifies a form wants that.
expect 0 '' "$sample" script 'addField("seal", "signature", 0, [20, 60, 200, 20]); addField("price", "text", 0, [20, 30, 90, 10]);
    addField("discount", "text", 0, [100, 30, 200, 10]); addField("total", "text", 0, [210, 30, 300, 10])
        .setAction("Calculate", "event.value = getField(\"price\").value - getField(\"discount\").value");
    addField("end", "text", 0, [310, 30, 400, 10])
        .setAction("Calculate", "event.value = \"1.9.\" + (2028 - getField(\"discount\").value / 100)");
    addField("printed", "text", 0, [310, 60, 400, 40]).setAction("Calculate", "event.value = \"At \" + Date.now()"); 1' save "$work/quote.pdf"
for kind in '' default; do
    cp "$work/quote.pdf" "$work/agreed.pdf"
    sign "$work/agreed.pdf" seal "$kind" type price 900
    expect 0 '' "$work/agreed.pdf" type discount 200 save "$work/agreed.pdf"
    expect 0 '' "$work/agreed.pdf" fields
    heard=$(sed -n 's/.*calculates are others now.* They were: \(.*\)\.$/\1/p' "$work/err")
    [ "$heard" = "$([ "$kind" ] || echo 'end (1.9.2028), total (900)')" ] || fail "'$kind': of a lowered total people hear: $heard"
done

# A total that somebody has locked, with its entries, may not fit these either. Who signs next is asked.
expect 0 '' "$work/quote.pdf" script 'addField("next", "signature", 0, [20, 30, 90, 10]);
    getField("total").setAction("Format", "if (event.value) event.value += \" EUR\""); 1' save "$work/locking.pdf"
qpdf --qdf --object-streams=disable "$work/locking.pdf" - |
    LC_ALL=C sed 's|/T (seal)|& /Lock << /Type /SigFieldLock /Action /Include /Fields [ (price) (total) ] >>|' | fix-qdf >"$work/quote.pdf"
expect 0 '' --no-scripts "$work/quote.pdf" type price 900 save "$work/locking.pdf"
agreeing=(answer Sign)
sign "$work/locking.pdf" seal ''
agreeing=()
signing "$work/locking.pdf" next ''
grep -q '"total" is empty and would be "900 EUR"' "$work/err" || fail "nobody hears of a locked total that doesn't fit: $(cat "$work/err")"

# A price that another program leaves as it was for a former choice follows the present one with the next entry, as in an unsigned form.
expect 0 '' "$sample" script 'addField("seal", "signature", 0, [20, 60, 200, 20]); var price = addField("price", "text", 0, [20, 30, 90, 10]);
    price.readonly = true; getField("country").setAction("Validate", "getField(\"price\").value = event.value == \"Kenya\" ? 100 : 250");
    addField("total", "text", 0, [100, 30, 200, 10]).setAction("Calculate", "event.value = 2 * getField(\"price\").value"); 1' \
    choose country Norway save "$work/certified.pdf"
sign "$work/certified.pdf" seal default
overwrite "$work/certified.pdf" '/V (Norway)' '/V (Kenya)'
expect 0 '^price	text	100$' "$work/certified.pdf" type name Ann fields
grep -q '^total	text	200$' "$work/out" || fail 'the total of a former choice stays'
grep -q 'do not fit its entries.*: price (250), total (500)' "$work/err" || fail 'nobody hears of a price that is about to change'

finish
