#!/usr/bin/env bash
# Files of a few hundred bytes that ask for all memory are refused.
. pellumo/app/testing.sh

python3 -B pellumo/testing/web_server.py "$work" >"$work/server" &
until [ -s "$work/server" ]; do sleep 0.1; done
read -r port _ <"$work/server"

# Millions of short lines, and a long item that stands in a list thousands of times.
python3 - "$work" "$port" <<'END'
import sys, zlib

def write(name, field, more, form=b"/NeedAppearances true>>"):
    objects = [b"<</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R] %s >>" % form,
               b"<</Type /Pages /Kids [3 0 R] /Count 1>>",
               b"<</Type /Page /Parent 2 0 R /MediaBox [0 0 300 300] /Annots [4 0 R]>>",
               b"<</Type /Annot /Subtype /Widget /P 3 0 R /Rect [10 10 200 60] /DA (/Helv 10 Tf 0 g) /T (a) %s>>" % field,
               more]
    with open(f"{sys.argv[1]}/{name}", "wb") as file:
        file.write(b"%PDF-1.7\n")
        for number, body in enumerate(objects, 1):
            file.write(b"%d 0 obj\n%s\nendobj\n" % (number, body))
        file.write(b"trailer <</Root 1 0 R>>\n")

def lines(count, line=b"a\n", start=b"", end=b""):
    packed = zlib.compress(zlib.compress(start + line * count + end), 9)
    return b"<</Filter [/FlateDecode /FlateDecode] /Length %d>>\nstream\n%s\nendstream" % (len(packed), packed)

write("long.pdf", b"/FT /Tx /Ff 4096 /V 5 0 R", lines(3_000_000))
write("rich.pdf", b"/FT /Tx /Ff 33558528 /V (a) /RV 5 0 R",
      lines(300_000, b"a<br/>", b'<body xmlns="http://www.w3.org/1999/xhtml"><p>', b"</p></body>"))
endless = lines(120_000_000)
write("text.pdf", b"/FT /Tx /Ff 4096 /V 5 0 R", endless)
address = b"http://127.0.0.1:%s/file/text.pdf" % sys.argv[2].encode()
write("sent.pdf", b"/FT /Btn /Ff 65536 /A <</S /SubmitForm /F <</FS /URL /F (http://127.0.0.1:%s/status/204)>> >>"
      % sys.argv[2].encode(), b"null")
write("send.pdf", b"/FT /Btn /Ff 65536 /A <</S /SubmitForm /F <</FS /URL /F (%s)>> >>" % address, b"null")
write("list.pdf", b"/FT /Ch /Opt [%s]" % (b"5 0 R " * 5000), b"(%s)" % (b"a" * 500_000))
kids = b"".join(b"<</Parent 4 0 R /T (%d) /V 5 0 R>>" % i for i in range(5000))
write("shared.pdf", b"/FT /Tx /Kids [%s]" % kids, b"(%s)" % (b"1.250 " * 200_000))
kids = b"".join(b"<</Parent 4 0 R /T (%d) /DR <</Font <</F <</FontDescriptor <</FontFile2 5 0 R>> >> >> >> >>" % i for i in range(500))
write("fonts.pdf", b"/FT /Tx /V (b) /Kids [%s]" % kids, lines(200_000))
write("design.pdf", b"/FT /Tx", lines(3_000_000, start=b"""<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.6/">
    <subform name="f" layout="tb"><pageSet><pageArea><contentArea w="500pt" h="700pt"/><medium short="595pt" long="842pt"/>
    </pageArea></pageSet><draw w="50pt"><value><text>""", end=b"</text></value></draw></subform></template></xfa>"),
      b"/XFA 5 0 R>> /NeedsRendering true")
write("vast.pdf", b"/FT /Tx", lines(140_000_000), b"/XFA 5 0 R")
write("scan.pdf", b"/FT /Btn /Ff 65536 /AP <</N 5 0 R>>", b"""<</Subtype /Form /BBox [0 0 1 1] /Length 5
    /Resources <</XObject <</I 6 0 R>> >> >>\nstream\n/I Do\nendstream\nendobj\n6 0 obj
    <</Subtype /Image /Width 30000 /Height 30000 /ColorSpace /DeviceRGB /BitsPerComponent 8 /Length 3>>\nstream\nabc
    endstream""", b">>")
with open(f"{sys.argv[1]}/text.fdf", "wb") as file:
    file.write(b"%%FDF-1.2\n1 0 obj <</FDF <</Fields [<</T (notes) /V 2 0 R>>]>> >> endobj\n"
               b"2 0 obj %s endobj\ntrailer <</Root 1 0 R>>\n%%%%EOF\n" % endless)
END
# Lines and pixels that nobody sees take no memory.
expect 0 '^a	text	a' "$work/long.pdf" save "$work/saved.pdf" fields
expect 0 '' "$work/scan.pdf" picture "$work/scan.png"
expect 1 'Out of memory' "$work/text.pdf" save "$work/refused.pdf"
expect 1 'Out of memory' "$work/list.pdf" choose a b
expect 1 'Out of memory' "$work/shared.pdf" fields
expect 0 '' "$work/fonts.pdf" fields # as LibreOffice writes each field
# What can't be unpacked goes into the copy as it is, and never keeps what was typed from being there.
"$program" "$work/vast.pdf" type a Zed save "$work/vast2.pdf" export "$work/vast.xml" 2>"$work/err" && holds "$work/vast2.pdf" 'a	text	Zed' \
    && grep -q Zed "$work/vast.xml" || fail "a form with vast packed data keeps no entries: $(cat "$work/err")"
# What is typed into half a form would be in the field alone, and not in the form's data.
expect 1 'Out of memory' "$work/design.pdf" type a Zed save "$work/refused.pdf"
[ ! -e "$work/refused.pdf" ] || fail 'half a form is saved'
refuse 'Out of memory' import "$work/text.fdf"

# What was entered before is kept, nothing is told or sent twice, and the words go on.
no_proxy='*' "$program" "$work/sent.pdf" answer Allow press a draw Tx name 1 10,200 type name Ann fields \
    import "$work/text.fdf" type nobody x draw Tx more 1 10,100 type more Lee save "$work/kept.pdf" >"$work/out" 2>"$work/err"
[ $? -eq 1 ] && grep -q 'import: Out of memory. That is left out' "$work/err" && grep -q 'type nobody: there is no' "$work/err" \
    && grep -q 'press a has sent or saved something' "$work/err" \
    && [ "$(grep -c '^name' "$work/out")" -eq 1 ] && [ "$(grep -c 'has been sent' "$work/err")" -eq 1 ] \
    || fail 'a word that takes all memory has ended the others'
[ "$(ls "$work" | grep -c '^request-')" -eq 1 ] || fail 'the form was sent again'
# What somebody else has made of the file meanwhile stays, and the entries are saved beside it.
cp "$sample" "$work/shared.pdf"
chmod 600 "$work/shared.pdf"
(until grep -qs 'I am open' "$work/err"; do sleep 0.1; done; cat "$forms/plain.pdf" >"$work/shared.pdf") &
"$program" "$work/shared.pdf" type name Ann script 'app.alert("I am open"); for (const end = Date.now() + 2000; Date.now() < end;);' import "$work/text.fdf" \
    save "$work/shared.pdf" >"$work/out" 2>"$work/err" </dev/null
grep -q "saved as $work/shared-2.pdf" "$work/err" && cmp -s "$work/shared.pdf" "$forms/plain.pdf" && holds "$work/shared-2.pdf" 'name	text	Ann' \
    && [ "$(stat -c %a "$work/shared-2.pdf")" = 600 ] || fail 'entries are lost, or put into a file that is another one by now'
# One that has gone, as an attachment does, costs nothing. Who goes on with such words has his entries in a data file.
cp "$sample" "$work/gone.pdf"
: >"$work/err"
(until grep -qs 'I am open' "$work/err"; do sleep 0.1; done; rm "$work/gone.pdf") &
heavy=(import "$work/text.fdf")
"$program" "$work/gone.pdf" type name Ann script 'app.alert("I am open"); for (const end = Date.now() + 2000; Date.now() < end;);' "${heavy[@]}" \
    "${heavy[@]}" "${heavy[@]}" "${heavy[@]}" "${heavy[@]}" "${heavy[@]}" save "$work/late.pdf" >"$work/out" 2>"$work/err" </dev/null
[ ! -e "$work/late.pdf" ] && grep -q "is in $work/late.xml" "$work/err" && grep -q Ann "$work/late.xml" || fail "what was entered is lost: $(cat "$work/err")"
# An order that has drawn its number by chance has another one then.
for value in 1 'Math.random()'; do
    "$program" "$sample" script "getField('name').setAction('Validate', \"getField('notes').value = $value\")" type name Ann \
        import "$work/text.fdf" save "$work/drawn.pdf" >"$work/out" 2>"$work/err" </dev/null
    [ "$(grep -c 'drawn by chance' "$work/err")" -eq $((${#value} > 1)) ] || fail "$value: a value is said to be another one, or isn't: $(cat "$work/err")"
done
holds "$work/kept.pdf" 'name	text	Ann' 'more	text	Lee'

no_proxy='*' "$program" "$work/send.pdf" answer Allow press a 2>"$work/err" && fail 'an answer that got lost ends with 0'
grep -q 'has been sent. Out of memory' "$work/err" || fail 'the answer is not refused for its memory'

# Where the script engine finds too little address space, it would abort. The sanitizers need more themselves.
if (ulimit -v 5000000; "$program" --help) >/dev/null 2>&1; then
    (ulimit -v 5000000; "$program" "$sample" script 1+1; echo "exit $?") >"$work/out" 2>"$work/err"
    grep -q 'exit 1' "$work/out" && grep -q 'address space' "$work/err" || fail 'it ends without a word'
fi

finish
