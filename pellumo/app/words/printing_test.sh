#!/usr/bin/env bash
. pellumo/app/testing.sh

# Paper shows what was typed, with fonts that any reader has.
expect 0 '' "$sample" type name 'Ann Lee' print "$work/paper.pdf"
pdftotext "$work/paper.pdf" - | grep -q 'Ann Lee' || fail 'the text is not on paper'
pdffonts "$work/paper.pdf" | awk 'NR > 2 && $(NF - 4) != "yes"' | grep . && fail 'a font is missing'
# Arabic has ligatures, which are read from the right like all of its letters.
expect 0 '' "$sample" type name 'السلام' print "$work/arabic.pdf"
pdftotext "$work/arabic.pdf" - | grep -q 'السلام' || fail 'other programs read another Arabic word'
expect 0 '^1' "$work/arabic.pdf" find 'السلام'

# Also where whoever filled it in has left drawing it to the viewer.
expect 0 '' "$sample" type name 'Ann Lee' save "$work/filled.pdf"
qpdf --qdf --object-streams=disable "$work/filled.pdf" "$work/drawn.pdf"
sed 's|/AP |/Ap |' "$work/drawn.pdf" >"$work/undrawn.pdf"
expect 0 '' "$work/undrawn.pdf" print "$work/paper.pdf"
pdftotext "$work/paper.pdf" - | grep -q 'Ann Lee' || fail 'a value without an appearance is not on paper'
# Or has left there what another one had filled in, also as formatted text.
for isRich in false true; do
    expect 0 '' "$sample" script "getField('name').richText = $isRich" type name 'Ann Lee' save "$work/filled.pdf"
    qpdf --qdf --object-streams=disable "$work/filled.pdf" - | sed 's|/V (Ann Lee)|/V (Bob Ray)|' >"$work/other.pdf"
    expect 0 '' "$work/other.pdf" print "$work/paper.pdf" save "$work/saved.pdf"
    for file in paper saved; do
        pdftotext "$work/$file.pdf" - | grep -q 'Bob Ray' || fail "$file: the page says something else than its field, rich: $isRich"
    done
done

# Also where two fields have one name, as some programs repeat one on each page.
expect 0 '' "$sample" type name 'Ann Lee' type notes 'Ann Lee' save "$work/filled.pdf"
qpdf --qdf --object-streams=disable "$work/filled.pdf" - |
    sed 's|/V (Ann Lee)|/V (Bob Ray)|; s|/T (notes)|/T (name)|' >"$work/other.pdf"
expect 0 '' "$work/other.pdf" print "$work/paper.pdf"
[ "$(pdftotext "$work/paper.pdf" - | grep -c 'Bob Ray')" -eq 2 ] || fail 'fields of one name say something else on paper'

# Of buttons, he may have written the value alone, or the page.
expect 0 '' "$sample" press colour:green save "$work/green.pdf"
qpdf --qdf --object-streams=disable "$work/green.pdf" - | sed 's|/V /green|/V /Off|' >"$work/other.pdf"
expect 0 '^colour	radio	green$' "$work/other.pdf" fields save "$work/saved.pdf"
grep -q 'values say that they are off: colour (green)\.' "$work/err" || fail 'nobody hears of a choice that the value lacks'
expect 0 '^colour	radio	green$' "$work/saved.pdf" fields
[ ! -s "$work/err" ] || fail 'it is told again'

# Some programs write the looks of a box as an object of its own, of which others show nothing.
cat >"$work/server.txt" <<'END'
%PDF-1.4
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R]>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 200 200] /Annots [4 0 R]>> endobj
4 0 obj <</Type /Annot /Subtype /Widget /FT /Btn /T (agree) /F 4 /Rect [9 9 99 29] /V /Yes /AS /Yes /AP <</N 5 0 R>> >> endobj
5 0 obj <</Yes 6 0 R>> endobj
6 0 obj <</Type /XObject /Subtype /Form /BBox [0 0 90 20] /Resources <</Font <</F 7 0 R>> >> /Length 31>> stream
BT /F 9 Tf 5 5 Td (ticked) Tj ET
endstream endobj
7 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>> endobj
trailer <</Root 1 0 R>>
END
qpdf "$work/server.txt" "$work/server.pdf" 2>/dev/null
expect 0 '' "$work/server.pdf" print "$work/paper.pdf" save "$work/saved.pdf"
for file in paper saved; do
    pdftotext "$work/$file.pdf" - | grep -q 'ticked' || fail "$file: a tick is not seen"
done

# What is only for the screen isn't there.
qpdf --qdf --object-streams=disable "$sample" "$work/plain.pdf"
sed 's|/F 4$|/F 0|' "$work/plain.pdf" >"$work/screen.pdf"
expect 0 '' "$work/screen.pdf" type name 'Ann Lee' print "$work/empty.pdf"
pdftotext "$work/empty.pdf" - | grep -q 'Ann Lee' && fail 'a field for the screen is on paper'

# A field for the paper alone may say something else over what was entered.
expect 0 '' "$sample" type name 'Ann Lee' print "$work/empty.pdf" script 'var f = addField("over", "text", 0, getField("name").rect);
    f.fillColor = color.white; f.value = "Bob"; f.display = display.noView; 1' print "$work/covered.pdf"
[ "$(grep -c '"name" is covered' "$work/err")" -eq 1 ] || fail 'nobody hears that another name lies over his on paper'
expect 0 '' "$sample" type name 'Ann Lee' script 'var r = getField("name").rect, f = addField("more", "text", 0, [r[0] + 40, r[1], r[2], r[3]]);
    f.textSize = 12; f.value = "and Bob"; f.display = display.noView; 1' print "$work/covered.pdf"
grep -q '"name" reads "AnnLeeandBob"' "$work/err" || fail 'nobody hears that another name stands beside his on paper'

# The document's own scripts mark the paper, and take the mark back. A button prints, too.
expect 0 '' resources/letter.pdf draw Tx mark 1 300,400 draw Button print 1 300,300 save "$work/letter.pdf"
qpdf --qdf --object-streams=disable "$work/letter.pdf" - | sed "s|/Type /Catalog|& /AA <<\
    /WP <</S /JavaScript /JS (getField('mark').value = 'COPY')>>\
    /DP <</S /JavaScript /JS (getField('mark').value = 'none')>> >>|
    s|/T (print)|& /A <</S /Named /N /Print>>|" >"$work/marked.pdf"
expect 0 '^mark	text	none$' "$work/marked.pdf" print "$work/first.pdf" answer "$work/second.pdf" press print fields
for paper in first second; do
    pdftotext "$work/$paper.pdf" - | grep -q COPY || fail "the mark is not on the $paper paper"
done
! "$program" "$work/marked.pdf" answer "$work/no/folder.pdf" press print 2>"$work/err" \
    || fail 'nobody is told that it was not printed'
cp "$work/marked.pdf" "$work/kept.pdf"
! "$program" "$work/marked.pdf" answer "$work/marked.pdf" press print 2>"$work/err" \
    && cmp -s "$work/marked.pdf" "$work/kept.pdf" || fail 'a printout has taken the place of its form'

# A page may count in larger units than points.
sed 's|/Type /Page$|/Type /Page /UserUnit 2.5|' "$work/plain.pdf" >"$work/large.pdf"
expect 0 '' "$work/large.pdf" print "$work/poster.pdf"
paper=$(pdfinfo "$work/plain.pdf" | awk '/Page size/ {print $3 * 2.5, "x", $5 * 2.5}')
pdfinfo "$work/poster.pdf" | grep -q "^Page size: *$paper pts" || fail 'paper has another size than the page'

# A damaged file may say that it has more pages than objects. Where a page can't be drawn, he hears of it.
sed 's|/Count 1$|/Count 999|' "$work/plain.pdf" >"$work/count.pdf"
expect 0 '' "$work/count.pdf" type name 'Ann Lee' print "$work/paper.pdf"
pdftotext "$work/paper.pdf" - | grep -q 'Ann Lee' || fail 'the page is not on paper'
sed 's|/Contents .*|/Contents (none)|' "$work/plain.pdf" >"$work/damaged.pdf"
expect 1 'damaged' "$work/damaged.pdf" print "$work/never.pdf"

# Nor does it print what its author keeps off paper.
qpdf --encrypt '' secret 256 --print=none -- "$sample" "$work/kept.pdf"
expect 1 'security of the document' "$work/kept.pdf" print "$work/never.pdf"
[ ! -e "$work/never.pdf" ] || fail 'it was printed all the same'

# A picture that stands twice on a page is one of its resources.
picture="<draw w='9pt' h='9pt'><value><image contentType='image/png'>$(base64 -w 0 "$forms/images/blue.png")</image></value></draw>"
sed "s~</pageSet>~&$picture$picture~" "$forms/xfa/visit.xdp" >"$work/twice.xdp"
python3 "$forms/xfa/to_pdf.py" "$work/twice.xdp" "$work/twice.pdf" --dynamic
expect 0 '' "$work/twice.pdf" print "$work/twice-paper.pdf"
qpdf --check "$work/twice-paper.pdf" >"$work/check" 2>&1 || fail "$(cat "$work/check")"

# The scripts of an XFA form hear of it once, before and after, and may refuse.
notesPrinting='<event activity="prePrint" ref="$host"><script contentType="application/x-javascript">\
    notes.rawValue = (notes.rawValue || "") + "before"; xfa.event.cancelAction = guest.rawValue == "Eve";\
    </script></event><event activity="postPrint" ref="$host"><script>notes = Concat(notes, "+after")</script></event>'
sed "s~<pageSet>~$notesPrinting&~" "$forms/xfa/visit.xdp" >"$work/visit.xdp"
python3 "$forms/xfa/to_pdf.py" "$work/visit.xdp" "$work/visit.pdf"
expect 0 '^visit\[0\].notes\[0\]	text	.*deskbefore+after$' "$work/visit.pdf" print "$work/visit-paper.pdf" fields
! "$program" "$work/visit.pdf" edit 'visit[0].guest[0]' Eve print "$work/refused.pdf" 2>"$work/err" \
    && grep -q 'a script has called that off' "$work/err" && [ ! -e "$work/refused.pdf" ] \
    || fail 'it was printed although its script refused'

# Who prints hears what they hide or change by that, and so does who saves.
while IFS='|' read -r kind event change word told; do
    sed "s~<pageSet>~<event activity='$event' ref='\$host'><script contentType='application/x-javascript'>guest.$change</script></event>&~" \
        "$forms/xfa/visit.xdp" >"$work/hides.xdp"
    python3 "$forms/xfa/to_pdf.py" "$work/hides.xdp" "$work/hides.pdf" $kind
    expect 0 '' "$work/hides.pdf" type 'visit[0].guest[0]' Eva "$word" "$work/visit-paper.pdf"
    grep -q "\"visit\[0\].guest\[0\]\" .*$told\$" "$work/err" || fail "$event, $change: nobody hears of it"
done <<'END'
|postPrint|presence = "hidden"|print|is hidden now
--dynamic|prePrint|format.picture.value = "'zz'"|print|looks different now
--dynamic|prePrint|h = "0mm"|print|looks different now
--dynamic|prePrint|font.lineThrough = "1"|print|looks different now
--written|prePrint|para.marginLeft = "90mm"|print|looks different now
--dynamic|postSave|rawValue = "Mallory"|save|was "Eva" and is "Mallory"
END
# So it is with a field that says something else above his own.
for hidden in 'presence="hidden"' 'relevant="+print"'; do
    sed "s~<pageSet>~<event activity='prePrint' ref='\$host'><script contentType='application/x-javascript'>sum.over.presence = 'visible'</script></event>&~
        s~</pageSet>~&<subform name='sum' w='90mm' h='9mm'><field name='own' w='50mm' h='9mm'><ui><textEdit/></ui></field>\
        <field name='over' w='60mm' h='9mm' $hidden><border><fill/></border><value><text>15</text></value></field></subform>~" \
        "$forms/xfa/visit.xdp" >"$work/covers.xdp"
    python3 "$forms/xfa/to_pdf.py" "$work/covers.xdp" "$work/covers.pdf" --dynamic
    expect 0 '' "$work/covers.pdf" type 'visit[0].sum[0].own[0]' 1500 print "$work/visit-paper.pdf"
    grep -q '"visit\[0\].sum\[0\].own\[0\]" \(is covered\|reads "15" now\)' "$work/err" || fail "$hidden: nobody hears that another sum is on paper"
done

# What people read in an entry counts, whatever a script does to it or puts right beside it.
expect 0 '' resources/letter.pdf script 'addField("sum", "text", 0, [72, 700, 120, 680]).textSize = 12;
    addField("cents", "text", 0, [106, 700, 150, 680]).textSize = 12; 1' save "$work/sum.pdf"
while IFS='|' read -r change told; do
    qpdf --qdf --object-streams=disable "$work/sum.pdf" - |
        LC_ALL=C sed "s|/Type /Catalog|& /AA << /WP << /S /JavaScript /JS ($change) >> >>|" >"$work/acting.pdf"
    expect 0 '' "$work/acting.pdf" type sum 12500 print "$work/paper.pdf"
    heard=$(grep -o '"sum".*' "$work/err")
    [ "$heard" = "$told" ] || fail "$change: who prints hears: $heard"
done <<'END'
getField("sum").textSize = 30|"sum" looks different now
getField("cents").value = "00"|"sum" reads "1250000" now
addField("bar", "text", 0, [70, 691, 110, 689]).fillColor = color.black|"sum" reads "1̶2̶5̶0̶0̶" now
var f = getField("sum"); f.textColor = color.red; f.fillColor = color.yellow; f.alignment = "right"|
var f = getField("sum"); f.setAction("Format", "AFNumber_Format(2, 0, 0, 0, '', true)"); f.value = f.value|
END

# What is being typed into a form that lays out its own pages is on paper, with all that follows from it.
python3 "$forms/xfa/to_pdf.py" "$forms/xfa/bill.xdp" "$work/bill.pdf" --dynamic
expect 0 '' "$work/bill.pdf" edit 'bill[0].row[0].count[0]' 10 print "$work/bill-paper.pdf"
pdftotext -layout "$work/bill-paper.pdf" - | grep -q 'Apples *2.50 *10 *25$' || fail 'an old value is on paper'

# A form may close itself once it is printed.
qpdf --qdf --object-streams=disable "$sample" - |
    LC_ALL=C sed 's,/Type /Catalog,& /AA << /DP << /S /JavaScript /JS (this.closeDoc\\(true\\)) >> >>,' >"$work/closing.pdf"
! "$program" "$work/closing.pdf" type name Jane answer Close print "$work/closed.pdf" 2>"$work/err" \
    && grep -q 'the form has closed its document' "$work/err" || fail 'a printed form stays open'
expect 0 '^Jane$' "$work/closing.pdf" type name Jane answer Cancel print "$work/closed.pdf" show name
# Who would lose what he has typed is asked.
expect 0 '' "$sample" script 'getField("name").setAction("Format", "if (event.value) closeDoc(true)"); 1' save "$work/closing.pdf"
expect 0 '^name	text	Jane$' "$work/closing.pdf" type name Jane accessible fields
grep -q "What hasn't been saved is lost then" "$work/err" || fail 'nobody hears that the form wants to close'
! "$program" "$work/closing.pdf" answer Close type name Jane 2>"$work/err" \
    && grep -q 'the form has closed its document' "$work/err" || fail 'the form stays open'
expect 0 '' "$sample" script 'getField("country").setAction("Keystroke", "closeDoc(true)"); 1' save "$work/closing.pdf"
expect 0 '^country	dropdown	Japan$' "$work/closing.pdf" choose country Japan fields
expect 0 'count.0.	text	10$' "$work/bill.pdf" type 'bill[0].row[0].count[0]' 10 script 'closeDoc(true)' fields

# Who can't print keeps what he has entered. The sanitizers tell of the endless font and what it leaves, too.
cat >"$work/loop.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R]>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 300 300] /Annots [4 0 R] /Contents 5 0 R /Resources <</Font <</F 6 0 R>> >> >> endobj
4 0 obj <</Type /Annot /Subtype /Widget /P 3 0 R /Rect [10 10 200 60] /FT /Tx /T (a)>> endobj
5 0 obj <</Length 43>> stream
BT /F 12 Tf 72 250 Td <00410042> Tj ET     
endstream endobj
6 0 obj <</Type /Font /Subtype /Type0 /BaseFont /X /Encoding 7 0 R /DescendantFonts [<</Type /Font /Subtype /CIDFontType2
    /BaseFont /X /CIDSystemInfo <</Registry (Adobe) /Ordering (Identity) /Supplement 0>> >>]>> endobj
7 0 obj <</Type /CMap /CMapName /M /UseCMap 7 0 R /Length 87>> stream
/M usecmap begincmap 1 begincodespacerange <0000> <ffff> endcodespacerange endcmap    
endstream endobj
trailer <</Root 1 0 R>>
END
ASAN_OPTIONS=$ASAN_OPTIONS:detect_leaks=0 "$program" "$work/loop.pdf" type a Ann print "$work/loop-paper.pdf" \
    save "$work/loop-saved.pdf" 2>"$work/err"
[ $? -eq 1 ] && grep -q 'print: .*A page is damaged' "$work/err" || fail 'a page that can not be drawn is printed'
expect 0 '^a	text	Ann$' "$work/loop-saved.pdf" fields

# A phone number below a Hebrew name is read from the left.
expect 0 '' "$sample" type notes $'שלום\n0650 123 45' print "$work/phone.pdf"
[ "$(pdftotext -bbox "$work/phone.pdf" - | sed -n 's/.*xMin="\([0-9.]*\)".*>\(0650\|123\|45\)<.*/\1 \2/p' | sort -n | cut -d' ' -f2 | paste -sd' ')" = '0650 123 45' ] ||
    fail 'the digits of a phone number are in another order'

# Paper has no fields, and doesn't take the place of what has.
cp "$work/loop-saved.pdf" "$work/ann.pdf"
"$program" "$sample" print "$work/ann.pdf" 2>"$work/err"
grep -q 'it stays as it was' "$work/err" || fail 'a print replaces a form'
expect 1 '' "$sample" save "$work/new.pdf" print "$work/new.pdf"
expect 0 '^a	text	Ann$' "$work/ann.pdf" fields
expect 0 '' "$sample" answer Replace print "$work/ann.pdf" print "$work/ann.pdf"

# Signs that no font has are told: "yes" and "no" would be the same dot.
expect 0 '' "$sample" type notes '✅ €' print "$work/signs.pdf" save "$work/signs-saved.pdf"
[ "$(grep -o 'No font here has these signs.*' "$work/err")" = 'No font here has these signs, and the pages show something else in their place: notes (✅).' ] ||
    fail "nobody hears of signs without a font: $(cat "$work/err")"

# An item may print the form as it is chosen.
expect 0 '' resources/letter.pdf draw ComboBox next 1 300,400 script "getField('next').setItems(['Stay', 'Print']);
    getField('next').setAction('Keystroke', 'if (!event.willCommit) this.print()')" save "$work/asks.pdf"
expect 0 '^next	dropdown	' "$work/asks.pdf" answer "$work/asked.pdf" key Tab write P key Return fields
[ -s "$work/asked.pdf" ] || fail 'choosing "Print" prints nothing'

finish
