#!/bin/bash
# Signed and certified forms: what the signature forbids is refused, and said.
. pellumo/app/testing.sh
. pellumo/app/words/signing.sh

# The form's own scripts go on with how fields look.
expect 0 '' "$sample" script 'addField("seal", "signature", 0, [20, 60, 200, 20]); addField("second", "signature", 0, [220, 60, 400, 20]);
    addField("load", "button", 0, [510, 60, 560, 20]); addField("hide", "button", 0, [420, 60, 500, 20]).setAction("MouseUp", "getField(\"name\").hidden = true; \
        getField(\"hide\").buttonSetCaption(\"Gone\"); getField(\"country\").rect = [9, 99, 99, 9]; getField(\"hide\").setAction(\"MouseDown\", \"1\")");
    getField("name").setAction("Validate", "getField(\"notes\").readonly = true; getField(\"agree\").display = display.hidden");
    createTemplate("terms", 0); addScript("late", "var refused = 0; getField(\"load\").hidden = false; if (documentFileName == \"late.pdf\") \
        [() => getField(\"load\").buttonSetCaption(\"1000\"), () => getField(\"load\").rect = [9, 99, 99, 9], () => getField(\"agree\").hidden = true, \
            () => getTemplate(\"terms\").spawn(0, false, true), () => getField(\"notes\").value = \"1000\", \
            () => resetForm([\"country\"])].forEach(change => { try { change() } catch { refused++ } })"); 1' \
    save "$work/form.pdf"
printf '%%FDF-1.2\n1 0 obj\n<< /FDF << /Fields [ << /T (member) /SetF 2 >> << /T (name) /V (b) >> ] >> >>\nendobj
trailer\n<< /Root 1 0 R >>\n' >"$work/more.fdf"
qpdf --qdf --object-streams=disable "$work/form.pdf" - |
    LC_ALL=C sed 's|/T (load)|& /A << /S /ImportData /F (more.fdf) >>|' | fix-qdf >"$work/loading.pdf"
mv "$work/loading.pdf" "$work/form.pdf"
state='[refused, getField("agree").hidden, getField("load").rect[0], getField("notes").value].join(" ")'
for kind in allowNone default; do
    form=$work/$kind.pdf
    cp "$work/form.pdf" "$form"
    sign "$form" seal "$kind"
    # Each of these is refused on its own.
    expect 0 '^3$' "$form" script 'var refused = 0;
        [() => addField("new", "text", 0, [0, 0, 9, 9]), () => removeField("name"), () => addScript("new", "1")]
            .forEach(change => { try { change(); } catch (e) { refused++; } }); refused'
    expect 1 "can't be edited" "$form" draw Tx new 1 72,700
    # Nor does what the signer has seen change from some day on, because the form wants that. Its script goes on all the same, and
    # may fill in what is empty where people may.
    cp "$form" "$work/late.pdf"
    [ $kind = allowNone ] && filled='' || filled=1000
    expect 0 "^2 false 510 $filled$" "$work/late.pdf" script "$state"
    [ ! -s "$work/err" ] || fail "$kind: who opens a certified form hears what its script may not do"
    if [ $kind = allowNone ]; then
        expect 1 'certified, and may not be changed' "$form" type name Ann
        expect 1 'certified, and may not be changed' "$form" press agree
        expect 1 'not allowed' "$form" script 'getField("name").value = "Ann"'
        expect 1 'does not allow this' "$form" answer Allow press load
        expect 0 '^false$' "$form" press hide script 'getField("name").hidden'
        expect 0 '' "$form" key Tab key Tab save "$work/looked-at.pdf"
        cmp "$form" "$work/looked-at.pdf" >"$work/out" 2>&1 || fail 'who looks at a certified form changes it'
        signing "$form" second '' && fail 'a second signature is made'
        grep -q 'not signed: the document is certified' "$work/err" || fail 'nobody hears why there is no second signature'
        # Its author takes that back.
        expect 0 '' "$form" answer 'Take Back' script 'resetForm(["seal"]); 1' save "$work/freed.pdf"
        expect 0 '' "$work/freed.pdf" type name Ann
    else
        expect 1 "'notes' is read-only" "$form" type name Ann type notes x
        expect 0 '' "$form" type name Ann save "$work/filled.pdf"
        valid "$work/filled.pdf"
        expect 0 '^true$' "$form" press hide script 'getField("name").hidden' save "$work/hidden.pdf"
        expect 0 '' "$work/hidden.pdf" fields
        [ ! -s "$work/err" ] || fail 'what the form does to itself is said to be forbidden'
        # Everybody may make pages of its templates.
        expect 0 '' "$form" script 'getTemplate("terms").spawn(1, true, false); 1' save "$work/spawned.pdf"
        expect 0 '' "$work/spawned.pdf" fields
        [ ! -s "$work/err" ] || fail 'a page that was made of a template is said to be forbidden'
        # Data bring values, and nothing else.
        expect 0 '^false b$' "$form" import "$work/more.fdf" script 'getField("member").hidden + " " + getField("name").value'
        expect 1 'not allowed' "$form" script 'getField("seal").hidden = true'
        cp "$form" "$work/older.pdf"
        sign "$form" second ''
        cp "$form" "$work/newer.pdf"
        "$program" "$work/older.pdf" type name Ann save "$form" >"$work/out" 2>"$work/err" && fail 'an older copy replaces a signed one'
        cmp "$form" "$work/newer.pdf" >"$work/out" 2>&1 || fail 'a signature is saved over'
        # Nor does another copy of it, or the blank form in the place of what somebody else has signed.
        expect 0 '' "$work/older.pdf" type name Ann save "$work/branch.pdf"
        mv "$work/pellumo/ids" "$work/away"
        for other in "$work/branch.pdf" "$sample"; do
            "$program" "$other" save "$form" >"$work/out" 2>"$work/err" && fail "$other replaces a signed form"
        done
        mv "$work/away" "$work/pellumo/ids"
        # Who has signed the former one himself is told, and what can't be read may be signed by anybody.
        expect 0 '' "$sample" save "$work/newer.pdf"
        grep -q 'seal (signed)' "$work/err" || fail 'nobody hears that his own signature is gone'
        qpdf --encrypt open owner 256 -- "$work/form.pdf" "$work/newer.pdf"
        options=(--password open)
        sign "$work/newer.pdf" seal ''
        options=()
        "$program" "$sample" save "$work/newer.pdf" >"$work/out" 2>"$work/err" && fail 'a signed form with a password is replaced'
        expect 0 '' "$work/older.pdf" answer Replace save "$form"
    fi
done

# Whoever opens a signed form hears when it was changed since, or saved anew by another program.
qpdf "$work/filled.pdf" "$work/anew.pdf" 2>"$work/err"
LC_ALL=C sed '1s/PDF-1../PDF-1.3/' "$work/filled.pdf" >"$work/forged.pdf"
python3 - "$work/filled.pdf" "$work/emptied.pdf" <<'END'
import re, sys
data = open(sys.argv[1], "rb").read()
open(sys.argv[2], "wb").write(re.sub(rb"(?<=/Contents <)\w+", lambda value: b"0" * len(value[0]), data))
END
# One that leaves out more of the file than itself, or what follows, would let others write there. What else could be
# signed with the same bytes might say anything.
cat >"$work/elsewhere.py" <<'END'
import re, subprocess, sys
data = open(sys.argv[1], "rb").read()
range = list(re.finditer(rb"/ByteRange ?\[ ?0 (\d+) (\d+) (\d+)[ \d]*", data))[0]
end, start, rest = map(int, range.groups())
def sign(name, data, covered, rest, digest="sha256"):
    new = (b"/ByteRange [0 %d %d %d" % (covered, start, rest)).ljust(len(range[0]))
    data = data[:range.start()] + new + data[range.end():]
    ids = sys.argv[2] + "/pellumo/ids/"
    value = subprocess.run(["openssl", "cms", "-sign", "-binary", "-noattr", "-outform", "DER", "-md", digest, "-signer", ids + "jane.pem", "-inkey", ids + "key"],
        input=data[:covered] + data[start:start + rest], capture_output=True).stdout
    hex = b"<" + value.hex().encode().ljust(start - end - 2, b"0") + b">"
    open(sys.argv[2] + "/" + name + ".pdf", "wb").write(data[:end] + hex + data[start:])
END
PYTHONPATH=$work python3 - "$work/filled.pdf" "$work" <<'END'
from elsewhere import *
sign("same", data, end, len(data) - start)
sign("old", data, end, len(data) - start, "md5")
sign("loose", data, end - 9, rest)
sign("ending", data, end, 9)
sign("negative", data, end, -2 * 10 ** 9)
other = b"%%/ByteRange [0 9 9 %09d]\n"
more = data + other % (end + len(data) + len(other % 0) - start - 9)
sign("movable", more, end, len(more) - start)
more = data + b"\r\n" * 4
sign("padded", more, end, len(more) - start)
open(sys.argv[2] + "/padded.pdf", "ab").write(data[data.rindex(b"startxref"):])
END
for file in filled same padded old anew forged emptied loose ending negative movable; do
    expect 0 '' "$work/$file.pdf" fields
    [[ $file = @(filled|same|padded|old) ]] && broken=0 || broken=1
    [ "$(grep -c 'not valid any more: "seal"' "$work/err")" -eq $broken ] || fail "$file: the signature is said to be what it is not"
    [ $file = old ] || ! grep 'MD5' "$work/err" || fail "$file: the signature is said to prove little"
done
expect 0 'Signature, not valid' "$work/emptied.pdf" accessible
expect 0 'Signed by Jane Roe' "$work/old.pdf" accessible
grep -q 'proves little.*: "seal"' "$work/err" || fail 'a signature counts with which another file could have been signed'
# With a digest that nobody knows, anybody may have made it below that certificate.
sed 's/608648016503040201/60864801650304027f/gI' "$work/same.pdf" >"$work/unknown.pdf"
expect 0 '' "$work/unknown.pdf" press seal
grep -q "Signature that can't be checked here\. The file says that it is by Jane Roe\." "$work/err" ||
    fail "a signature that can't be checked is somebody's: $(cat "$work/err")"

# And what another program has written behind a signature that forbids it, although that one stays valid.
expect 0 '' "$sample" type name Ann script 'addField("seal", "signature", 0, [20, 60, 200, 20]); 1' save "$work/named.pdf"
qpdf --qdf --object-streams=disable "$work/named.pdf" - |
    LC_ALL=C sed 's|/T (seal)|& /Lock << /Type /SigFieldLock /Action /Include /Fields [ (name) ] >>|' | fix-qdf >"$work/locking.pdf"
expect 0 '' "$sample" script 'addField("seal", "signature", 0, [20, 60, 200, 20]); addScript("all", "var rate = 2");
    getField("notes").setAction("Calculate", "event.value = 3"); getField("agree").setAction("MouseUp", "app.beep()")' save "$work/counting.pdf"
expect 0 '' "$work/named.pdf" script 'getField("name").readonly = true; 1' save "$work/fixed.pdf"
expect 0 '' "$work/named.pdf" press agree save "$work/ticked.pdf"
qpdf "$work/named.pdf" --add-attachment README.md --filename=terms -- "$work/attached.pdf"
# Whose page has a look that depends on layers and on how a fax is unpacked.
cat >"$work/layered.pdf" <<'END'
%PDF-1.7
1 0 obj
<< /Type /Catalog /Pages 2 0 R /AcroForm << /Fields [ 4 0 R 11 0 R 24 0 R ] >> /OCProperties << /OCGs [ 7 0 R 8 0 R ] /D << /OFF [ 8 0 R ] >> >> >>
endobj
2 0 obj
<< /Type /Pages /Count 1 /Kids [ 3 0 R ] >>
endobj
3 0 obj
<< /Type /Page /Parent 2 0 R /MediaBox [ 0 0 600 800 ] /Contents 5 0 R /Annots [ 4 0 R 11 0 R 12 0 R 24 0 R ]
/Resources << /XObject << /Fax 6 0 R >> /Properties << /Both 9 0 R /One 10 0 R >> >> >>
endobj
4 0 obj
<< /Type /Annot /Subtype /Widget /F 4 /FT /Sig /T (seal) /Rect [ 72 100 300 150 ] >>
endobj
5 0 obj
<< /Length 73 >>
stream
/OC /Both BDC 0 0 9 9 re f EMC /OC/One BDC 9 9 9 9 re f EMC /F#61x	Do   
endstream
endobj
6 0 obj
<< /Type /XObject /Subtype /Image /ImageMask true /Width 8 /Height 8 /Filter /CCITTFaxDecode /DecodeParms << /K -1 /Columns 8 /BlackIs1 false >> /Length 4 >>
stream
0000
endstream
endobj
7 0 obj
<< /Type /OCG /Name (layer) >>
endobj
8 0 obj
<< /Type /OCG /Name (layer) >>
endobj
9 0 obj
<< /Type /OCMD /OCGs [ 7 0 R 8 0 R ] /P /AllOn >>
endobj
10 0 obj
<< /Type /OCMD /OCGs 8 0 R >>
endobj
11 0 obj
<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /Ff 1 /T (paid) /V (900) /Rect [ 72 700 300 720 ] /MK << /BG [ 0.843 1 1 ] >> /AP << /N 13 0 R >> >>
endobj
12 0 obj
<< /Type /Annot /Subtype /Stamp /F 4 /Rect [ 72 600 300 650 ] /Name /NotApproved /Contents (Not for 900) >>
endobj
24 0 obj
<< /Type /Annot /Subtype /Widget /F 4 /FT /Btn /T (sure) /V /On /AS /On /Rect [ 72 500 92 520 ] /AP << /N << /On 25 0 R >> >> >>
endobj
25 0 obj
<< /Type /XObject /Subtype /Form /BBox [ 0 0 20 20 ] /Resources << /Font << /F << /Type /Font /Subtype /Type1 /BaseFont /ZapfDingbats >> /G << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> >> >> /Length 36 >>
stream
BT /F 12 Tf 2 5 Td (4) Tj ET        
endstream
endobj
13 0 obj
<< /Type /XObject /Subtype /Form /BBox [ 0 0 228 20 ] /Resources << /Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> >> >> /Length 36 >>
stream
BT /F 12 Tf 2 5 Td (900) Tj ET      
endstream
endobj
trailer
<< /Root 1 0 R /Size 26 >>
END
# Whoever types an amount as the page shows it has changed nothing, nor has who draws the letters that a font had lacked.
sed 's,/Ff 1 /T (paid) /V (900),/Ff 0 /T (paid) /V (1250),; s,(900) Tj ET     ,(1.250\,00) Tj ET,' "$work/layered.pdf" >"$work/priced.pdf"
sed 's,/V (900),/V <FEFF00440076006F015900E1006B>,; s,(900) Tj ET     ,(Dvo\\341k) Tj ET,
    s,/BaseFont /Helvetica,& /Encoding << /BaseEncoding /WinAnsiEncoding /Differences [ 248 /rcaron ] >>,' "$work/layered.pdf" >"$work/lettered.pdf"
# So it is with a day, whichever way it is written, and with a choice whose code is drawn for its text.
sed 's,/Ff 1 /T (paid) /V (900),/T (paid) /V (05 Jun 2031) /AA << /F << /S /JavaScript /JS (AFDate_FormatEx\("dd mmm yyyy"\)) >> >>,
    s,BT /F 12 Tf 2 5 Td (900) Tj ET      ,BT/F 9 Tf(05 Jun 2031)Tj ET         ,' "$work/layered.pdf" >"$work/dated.pdf"
sed 's,/Ff 1 /T (paid) /V (900),/T (paid) /V (85\,50) /AA << /F << /S /JavaScript /JS (AFNumber_Format\(2\, 2\, 0\, 0\, " EUR"\, false\)) >> >>,
    s,(900) Tj ET    ,(85\,50) Tj ET ,' "$work/layered.pdf" >"$work/euros.pdf"
sed 's,/Ff 1 /T (paid) /V (900),/T (paid) /V (19043002345),; s,2 5 Td (900) Tj ET      ,(19043002345) Tj ET     ,' "$work/layered.pdf" >"$work/coded.pdf"
sed 's,/Ff 1 /T (paid) /V (900),/T (paid) /V (3.10),; s,(900) Tj ET ,(3.10) Tj ET,' "$work/layered.pdf" >"$work/clause.pdf"
sed 's,/Ff 1 /T (paid) /V (900),/T (paid) /V (5551234567) /AA << /F << /S /JavaScript /JS (AFSpecial_Format\(2\)) >> >>,
    s,BT /F 12 Tf 2 5 Td (900) Tj ET      ,BT /F 12 Tf((555) 123-4567)Tj ET    ,' "$work/layered.pdf" >"$work/phoned.pdf"
sed 's,/Ff 1 /T (paid) /V (900),/T (paid) /V (Zoe Lee) /AA << /F << /S /JavaScript /JS (event.value=event.value.toUpperCase\(\)) >> >>,
    s,(900) Tj ET    ,(ZOE LEE) Tj ET,' "$work/layered.pdf" >"$work/cased.pdf"
sed 's,/Ff 1 /T (paid) /V (900),/T (paid) /V (Ring 12 3),; s,(900) Tj ET      ,(Ring 12 3) Tj ET,' "$work/layered.pdf" >"$work/housed.pdf"
# Without a format, the language tells what "1.250" is, or nobody.
sed 's,/Ff 1 /T (paid) /V (900),/T (paid) /V (1.250),; s,(900) Tj ET   ,(1.250) Tj ET ,' "$work/layered.pdf" >"$work/amount.pdf"
sed 's,/Type /Catalog,& /Lang (de-AT),' "$work/amount.pdf" >"$work/german.pdf"
sed 's,/FT /Tx /Ff 1 /T (paid) /V (900),/FT /Ch /Ff 131072 /T (paid) /V (T) /Opt [ [ (T) (Tent) ] [ (B) (Bed) ] ],
    s,(900) Tj ET ,(Tent) Tj ET,' "$work/layered.pdf" >"$work/chosen.pdf"
sed 's,(T) (Tent),(1) (Tent),; s,(B) (Bed),(01) (Bed),; s,/V (T),/V (1),' "$work/chosen.pdf" >"$work/numbered.pdf"
while IFS=: read -r form kind old new told; do
    cp "$work/$form.pdf" "$work/theirs.pdf"
    agreeing=()
    [ "$form" != lettered ] || agreeing=(answer Sign)
    sign "$work/theirs.pdf" seal "$kind"
    overwrite "$work/theirs.pdf" "$old" "$new"
    valid "$work/theirs.pdf"
    expect 0 '' "$work/theirs.pdf" fields
    changes=$(sed -n '/, since "seal" was signed/,$s/^ *//p' "$work/err" | tail -n +2 | paste -sd/)
    [ "$changes" = "$told" ] || fail "$form, $kind, $new: who opens it hears: $changes"
done <<'END'
named:allowNone:/V (Ann):/V (Bob):"name" was "Ann" and is "Bob"
named:default:/V (Ann):/V (Bob):"name" was "Ann" and is "Bob"
fixed:default:/V (Ann):/V (Bob):"name" was "Ann" and is "Bob"
named::/Rotate 0:/Rotate 90:page 1 looks different now
named:: 0 R ] /Type /Pages: 0 R << /Type /Page /MediaBox [0 0 99 99] >> ] /Type /Pages:page 2 is new
named:default:/F 4/FT /Tx:/F 2/FT /Tx:"name" is hidden now
named:default:/Annots [:/Annots [ << /Subtype /Widget /FT /Tx /T (x) >> :"x" is new
named::/Rect [20.0 20.0 :/Rect [20.0 90.0 :"seal" is in another place now
named::/Type /Catalog:/Type /Catalog /OCProperties << /D << /OFF [ 1 0 R ] >> >>:other layers of the pages are shown now
named::/Type /Catalog:/Type /Catalog /OCProperties << /D << /AS [ << /Event /Print >> ] >> >>:other layers of the pages are shown now
named::/Type /Catalog:/Type /Catalog /StructTreeRoot << /K << /S /Figure /Alt (and 900 more) >> >>:screen readers tell something else of the pages now
named:default:0.121567 0.176468 0.239212 rg:1.000000 1.000000 1.000000 rg:"name" looks different now
named::/BS <</S /S/W 1>>:/BS <</S /S/W 9>>/AP 0:"workshops" looks different now
named:default:/TU (Your first and last name):/TU (Witness):"name" was called "Your first and last name" and is called "Witness"
named::/Annots [:/Annots [ << /Subtype /Link /A << /S /URI /URI (//example.org) >> >> :page 1 has links that lead elsewhere now
named::/Name (Jane Roe):/Name (Bob Boss):"seal" said "Jane Roe" and says "Bob Boss"
named::/Type /Catalog:/Type /Catalog /Outlines << /First << /Title (Pay here) >> >>:the bookmarks are others now
named::(Kenya):(Mali):"country" has other choices now
attached::/UF (terms):/UF (more):the attachment "terms" is gone/pellumo: Attached after everybody had signed: "more".
named::/F 4 /FT /Btn /Ff 0:/F 2 /FT /Btn /Ff 0:"agree" is hidden now
named:allowNone:/DocMDP :/DocNDP :it is not certified any more
counting::value = 3:value = 4:"notes" is calculated differently now
counting:default:app.beep:app.exit:"agree" works differently now
counting::rate = 2:rate = 3:the form works differently now
layered::/P /AllOn:/P /AnyOn:page 1 looks different now
layered::/OCGs 8 0 R:/OCGs 7 0 R:page 1 looks different now
layered::/OCGs [7 0 R 8 0 R]/D:/OCGs []/D:other layers of the pages are shown now
layered::/BlackIs1 false:/BlackIs1 true:page 1 looks different now
layered::/XObject <<:/Pattern <<:page 1 looks different now
layered::/N 13 0 R:/D 13 0 R:"paid" looks different now
layered::/Ff 1:/Ff 8193:"paid" is another kind of field now
layered::4 0 R 11 0 R 12 0 R:4 0 R 12 0 R:"paid" is not on its page any more
layered:allowNone:/NotApproved:/Approved:page 1 has other comments
layered::(Not for 900):(For 900):page 1: the comment "Not for 900" says "For 900" now
layered:default:(4) Tj:(8) Tj:
layered:default:/F 12 Tf 2 5 Td (4):/G 12 Tf 2 5 Td (0):"sure" looks different now
layered::/MediaBox [0 0 600 800]:/MediaBox [0 0 600.00004 800]:
ticked::/AS /Yes:/AS /Off:"agree" looks different now/pellumo: Fields of this signed form hold something else than its pages say. Data files and screen readers get what they hold:/"agree" is "Yes", and its page says "Off"
ticked::/T (agree):/T (other):"agree" is gone
priced::/V (1250):/V (1.250,00):
priced::/V (1250):/V (12.500):"paid" was "1250" and is "12.500"
coded::/V (19043002345):/V (19043002351):"paid" was "19043002345" and is "19043002351"
coded::/V (19043002345):/V (019043002345):"paid" was "19043002345" and is "019043002345"
clause::/V (3.10):/V (3.1):"paid" was "3.10" and is "3.1"
phoned::/V (5551234567):/V ((555) 123-4567):
phoned::/V (5551234567):/V ((555) 123-4568):"paid" was "5551234567" and is "(555) 123-4568"
cased::/V (Zoe Lee):/V (ZOE LEE):
cased::/V (Zoe Lee):/V (ZOE LEA):"paid" was "Zoe Lee" and is "ZOE LEA"
cased::(ZOE LEE) Tj:(Zoe Lee) Tj:
housed::/V (Ring 12 3):/V (Ring  12 3):
housed::/V (Ring 12 3):/V (Ring 1 23):"paid" was "Ring 12 3" and is "Ring 1 23"
dated::/V (05 Jun 2031):/V (5.6.2031):
dated::/V (05 Jun 2031):/V (6.6.2031):"paid" was "05 Jun 2031" and is "6.6.2031"
euros::2 5 Td (85,50) Tj:(85,50 EUR) Tj:
euros::2 5 Td (85,50) Tj:(8,50 EUR) Tj:"paid" looks different now
euros::/V (85,50):/V (85.5):
euros::/V (85,50):/V (855):"paid" was "85,50" and is "855"
euros::/V (85,50):/V (85.500):"paid" was "85,50" and is "85.500"
amount::/V (1.250):/V (1,25):"paid" was "1.250" and is "1,25"
amount::/V (1.250):/V (1.250,00):"paid" was "1.250" and is "1.250,00"
german::/V (1.250):/V (1.250,00):
german::/V (1.250):/V (1.25):"paid" was "1.250" and is "1.25"
chosen::(Tent) Tj:(T) Tj:"paid" said "Tent" and says "T", for the same choice
chosen:default:(Tent) Tj:(B) Tj:"paid" looks different now
numbered::/V (1):/V (01):"paid" was "Tent" and is "Bed"
lettered::BT /F 12 Tf 2 5 Td (Dvo\341k):BT /F 9 Tf(Dvo\370\341k):
locking::/V (Ann):/V (Bob):"name" was "Ann" and is "Bob"
END
# Where a signed field has lost its look, viewers draw it with the form's own fonts and colours, to which other programs add theirs.
while IFS='|' read -r old new told; do
    cp "$work/layered.pdf" "$work/lookless.pdf"
    sign "$work/lookless.pdf" seal ''
    overwrite "$work/lookless.pdf" '/AP <</N 13 0 R>>' ''
    overwrite "$work/lookless.pdf" "$old" "$new"
    expect 0 '' "$work/lookless.pdf" fields
    [ "$(grep -c '"paid" looks different now' "$work/err")" = "$told" ] || fail "$new: who opens it hears: $(cat "$work/err")"
done <<'END'
0 Tf 0 g|0 Tf 1 g|1
0.843|0.84|0
0.843|0.9|1
/DR <</Font|/DR <</Font << /Helv << /Type /Font /BaseFont /Helvetica /Encoding << /Differences [57 /one] >> >> >> /Old|1
/DR <</Font|/DR <</Font << /Helv << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> >> /Old|0
/DA (/Helv 0 Tf 0 g )|/NeedAppearances true|0
END
# Other programs sign an amount that nobody has drawn. Once it is drawn, it may be another one.
sed 's,/V (85\,50),/V (90),; s,(85\,50) Tj,(900) Tj,' "$work/euros.pdf" >"$work/drawn.pdf"
agreeing=(answer Sign)
sign "$work/drawn.pdf" seal ''
agreeing=()
PYTHONPATH=$work python3 - "$work/drawn.pdf" "$work" <<'END'
from elsewhere import *
sign("undrawn", re.sub(rb"(?<=/BG \[0.843 1 1\]>>/)AP", b"XP", data), end, rest)
END
overwrite "$work/undrawn.pdf" '/V (90)' '/V (900)'
overwrite "$work/undrawn.pdf" '/XP <</N' '/AP <</N'
expect 0 '' "$work/undrawn.pdf" fields
grep -q '"paid" was "90" and is "900"' "$work/err" || fail "who opens it hears of no other amount: $(cat "$work/err")"
# A format script that waits for its day says nothing of its own to screen readers.
sed 's,/Ff 1 /T (paid),/AA << /F << /S /JavaScript /JS (event.value = "100") >> >> /T (paid),' "$work/layered.pdf" >"$work/formatted.pdf"
options=(--no-scripts)
sign "$work/formatted.pdf" seal ''
options=()
expect 0 'paid	900' "$work/formatted.pdf" accessible
# Nor does another script put signed answers elsewhere, or something beside them, without a word. It may colour them.
while IFS='|' read -r change told; do
    expect 0 '' "$work/named.pdf" script "addScript('wake', \"if (getField('member').value) $change\"); 1" save "$work/sleeping.pdf"
    options=(--no-scripts)
    sign "$work/sleeping.pdf" seal '' type member 12345678
    options=()
    expect 0 '' "$work/sleeping.pdf" fields
    heard=$(sed -n '/what it says since it was signed/,$s/^ *"/"/p' "$work/err")
    [ "$heard" = "$told" ] || fail "$change: who opens it hears: $heard"
done <<'END'
getField('name').rect = [300, 600, 400, 580]|"name" looks different now
getField('name').textFont = font.ZapfD|"name" looks different now
getField('name').textSize = 60|"name" looks different now
addField('more', 'button', 0, [9, 99, 99, 9]).buttonSetCaption('9')|"more" is shown now
getField('name').fillColor = color.yellow|
END
# What reads the same may show something else: the page has it as it was signed.
cp "$work/layered.pdf" "$work/clipped.pdf"
sign "$work/clipped.pdf" seal ''
expect 0 '' "$work/clipped.pdf" picture "$work/signed.png"
overwrite "$work/clipped.pdf" '0 0 228 20' '0 0 8 20'
expect 0 '' "$work/clipped.pdf" picture "$work/now.png"
cmp "$work/signed.png" "$work/now.png" >"$work/out" 2>&1 || fail 'a signed amount lacks digits'
# Who replaces what somebody has signed hears that, and so does who opens it, until the signer has signed again.
cp "$work/form.pdf" "$work/agreed.pdf"
sign "$work/agreed.pdf" seal default type name Ann
expect 0 '' "$work/agreed.pdf" type name Bob type member 12345678 save "$work/agreed.pdf"
grep -q 'when the form was signed: name (Ann)\.' "$work/err" || fail 'nobody hears that he replaces a certified entry'
expect 0 '' "$work/agreed.pdf" fields
grep -A 1 'Signed entries .* since "seal"' "$work/err" | grep -q '"name" was "Ann" and is "Bob"' || fail 'nobody hears of a replaced entry'
expect 0 '' "$work/agreed.pdf" type member 87654321 save "$work/agreed-too.pdf"
! grep -q 'when the form was signed' "$work/err" || fail 'who enters something else hears that he has replaced what others had'
# Who types the same again has replaced nothing, however another program had ended its lines, or the form shows a telephone number or a name.
sed 's,/Ff 1 /T (paid) /V (900),/Ff 4096 /T (paid) /V (A\\nB),; s,(900) Tj ET,(A B) Tj ET,' "$work/layered.pdf" >"$work/lined.pdf"
for typed in lined:$'A\nB' 'phoned:(555) 123-4567' 'cased:ZOE LEE' german:1250,00 housed:$'Ring\u00a012 3 '; do
    sign "$work/${typed%%:*}.pdf" seal ''
    expect 0 '' "$work/${typed%%:*}.pdf" type paid "${typed#*:}" save "$work/same.pdf"
    ! grep -q 'when the form was signed' "$work/err" || fail "the same text is another one: ${typed%%:*}"
done
# Another program takes out the only signature: the file still has what was signed, and tells of it.
cp "$work/form.pdf" "$work/taken.pdf"
sign "$work/taken.pdf" seal '' type name Ann
python3 - "$work/taken.pdf" <<'END'
import re, sys
data = open(sys.argv[1], "rb").read()
number, field = re.findall(rb"\n(\d+) 0 obj\s*(<<(?:(?!endobj).)*?/T ?\(seal\)(?:(?!endobj).)*?>>)\s*endobj", data, re.S)[-1]
root = re.findall(rb"/Root ?\d+ 0 R", data)[-1]
size = re.findall(rb"/Size ?\d+", data)[-1]
before = re.findall(rb"startxref\s+(\d+)", data)[-1]
field = re.sub(rb"/V ?\d+ 0 R", b"", field)
start = len(data)
data += number + b" 0 obj\n" + field + b"\nendobj\n"
table = len(data)
data += b"xref\n%s 1\n%010d 00000 n \ntrailer\n<< %s %s /Prev %s >>\nstartxref\n%d\n%%%%EOF\n" % (
    number, start, root, size, before, table)
open(sys.argv[1], "wb").write(data)
END
expect 0 '' "$work/taken.pdf" fields
grep -A 1 'taken out of this file, since "seal"' "$work/err" | grep -q '"seal" is not signed any more' || fail 'nobody hears that the only signature is gone'
cp "$work/layered.pdf" "$work/taken.pdf"
sign "$work/taken.pdf" seal ''
overwrite "$work/taken.pdf" '/FT /Sig' '/FT /Btn'
expect 0 '' "$work/taken.pdf" fields
grep -q '"seal" is not signed any more' "$work/err" || fail 'nobody hears that a signature is a box now'
# An earlier signature that a smaller copy has broken names more of the file than this later one: it silences nothing.
qpdf --qdf --object-streams=disable "$work/form.pdf" "$work/large.pdf"
sign "$work/large.pdf" second '' type name Ann
qpdf --object-streams=generate --recompress-flate "$work/large.pdf" "$work/small.pdf" 2>"$work/err"
sign "$work/small.pdf" seal ''
expect 0 '' "$work/small.pdf" type name Bob save "$work/small.pdf"
expect 0 '' "$work/small.pdf" fields
grep -A 1 'Signed entries .* since "seal"' "$work/err" | grep -q '"name" was "Ann" and is "Bob"' || fail 'a broken signature silences a valid one'
# Also where he has signed it in the same run.
cp "$work/form.pdf" "$work/mended.pdf"
after=(type name Bob save "$work/mended.pdf")
sign "$work/mended.pdf" seal '' type name Ann
after=()
grep -q 'when the form was signed: name (Ann)\.' "$work/err" || fail 'who mends what he has just signed does not hear that it is not covered'
# Who puts back what stood there has changed nothing, also where a program has drawn the text as if it were a box.
expect 0 '' "$work/form.pdf" type name Ann save "$work/drawn.pdf"
overwrite "$work/drawn.pdf" '/V (Ann)' '/V (Ann) /AS /N'
agreeing=(answer Sign)
sign "$work/drawn.pdf" seal ''
agreeing=()
expect 0 '' "$work/drawn.pdf" type name Bob type name Ann save "$work/drawn.pdf"
expect 0 '' "$work/drawn.pdf" fields
[ ! -s "$work/err" ] || fail 'a text that was put back is said to look different'
# Some programs take the place on the page from a field that they sign invisibly.
overwrite "$work/agreed.pdf" $'220.0\n    20.0\n    400.0' '220 20 220'
sign "$work/agreed.pdf" second ''
expect 0 '' "$work/agreed.pdf" fields
[ ! -s "$work/err" ] || fail 'who has signed again hears what was there before'
# So he may in the same field, which changes nothing for those who have signed behind him.
expect 0 '' "$work/agreed.pdf" answer 'Take Back' script 'resetForm(["seal"]); 1' save "$work/agreed.pdf"
expect 0 '' "$work/agreed.pdf" fields
grep -A 1 'taken out of this file, since "second"' "$work/err" | grep -q '"seal" is not signed any more' || fail 'a signature is taken back without a word'
sign "$work/agreed.pdf" seal ''
expect 0 '' "$work/agreed.pdf" fields
[ ! -s "$work/err" ] || fail 'who has signed anew is said to have forged his signature'
# What is set to what it says already looks as it did.
cp "$work/form.pdf" "$work/agreed.pdf"
sign "$work/agreed.pdf" seal default press agree type notes 500
expect 0 '' "$work/agreed.pdf" export "$work/same.fdf" import "$work/same.fdf" script 'getField("agree").value = "Yes"' type notes 500,00 save "$work/agreed.pdf"
expect 0 '' "$work/agreed.pdf" fields
[ ! -s "$work/err" ] || fail 'an equal value counts as a change'
# Who has just replaced signed values hears of the same ones as who opens the form then.
hear_both() { # what is tried, what is told
    heard=$(sed -n 's/.*when the form was signed: \(.*\)\. The signature.*/\1/p' "$work/err")
    [ "$heard" = "$2" ] || fail "$1: who replaces signed values hears: $heard"
    expect 0 '' "$work/agreed.pdf" fields
    heard=$(sed -n 's/^ *"\(.*\)" was "\(.*\)" and is.*/\1 (\2)/p' "$work/err" | sort | paste -sd, | sed 's/,/, /g')
    [ "$heard" = "$2" ] || fail "$1: who opens it hears: $heard"
}
# What a form begins with is agreed to by who signs it, and not by who certifies it for others. But many programs write
# an amount so that somebody has typed, and no defaults for choices: of these, the blank form tells what it begins with.
# A dropdown that only asks for a choice has none.
while IFS='|' read -r kind country chosen told; do
    LC_ALL=C sed "s|/DV (Australia)|               |; s|Australia|$country|" "$work/form.pdf" >"$work/begun.pdf"
    expect 0 '' "$work/begun.pdf" ${chosen:+press "$chosen"} save "$work/agreed.pdf"
    sign "$work/agreed.pdf" seal "$kind" type member 12345678 script 'var rent = getField("notes"); rent.defaultValue = rent.value = "950"'
    expect 0 '' "$work/agreed.pdf" choose country Japan press colour:blue type notes 450 save "$work/agreed.pdf"
    hear_both "$kind" "$told"
done <<'END'
default|Australia||country (Australia), notes (950)
default|Australia|colour:red|colour (red), country (Australia), notes (950)
|Australia|colour:red|colour (red), country (Australia), notes (950)
|Choose it||notes (950)
END
# Words that a certified form begins with are its author's, with what is chosen beside them, unless they only ask for others.
while IFS='|' read -r words told; do
    cp "$work/form.pdf" "$work/agreed.pdf"
    sign "$work/agreed.pdf" seal default script "var text = getField('notes'); text.defaultValue = text.value = '$words'"
    expect 0 '' "$work/agreed.pdf" choose country Japan type notes 'Sale of my house' save "$work/agreed.pdf"
    hear_both "$words" "$told"
done <<'END'
Sale of my car|country (Australia), notes (Sale of my car)
Enter your reason|
END
# Once everybody has signed, nobody is expected to fill in the rest, unless the form's author has said so.
while IFS=: read -r form kind told; do
    cp "$work/$form.pdf" "$work/rest.pdf"
    sign "$work/rest.pdf" seal "$kind"
    expect 0 '' "$work/rest.pdf" type member 12345678 save "$work/rest.pdf"
    expect 0 '' "$work/rest.pdf" fields
    heard=$(sed -n 's/^.*Filled in after everybody had signed: //p' "$work/err")
    [ "$heard" = "$told" ] || fail "$form, $kind: of late entries people hear: $heard"
    expect 0 '' "$work/rest.pdf" press seal
    grep -q 'Signed by Jane Roe\. Filled in since then: "member" (12345678)\.' "$work/err" || fail "$form, $kind: who asks hears: $(cat "$work/err")"
done <<'END'
named::"member" (12345678).
named:default:
locking::
form::
END
# Some programs write a lock into each signature that locks nothing.
object=$(mutool show "$work/named.pdf" form | awk '/^ *field/ {number = $2} /seal/ {print number}')
mutool sign -s "$work/pellumo/ids/jane.p12" -P secret -o "$work/rest.pdf" "$work/named.pdf" "$object" >"$work/out"
expect 0 '' "$work/rest.pdf" type member 12345678 save "$work/rest.pdf"
expect 0 '' "$work/rest.pdf" fields
grep -q 'had signed: "member" (12345678)\.' "$work/err" || fail 'nobody hears of late entries where another program has signed'
# Who has struck out something wants nothing there, be it what the form begins with, or what others have signed or only
# written into a draft. A name that was cleared on a certified form is there for somebody else's.
expect 0 '' "$sample" press agree type name Eva type notes 950 script '["seal", "second"].forEach((name, i) =>
    addField(name, "signature", 0, [20 + 200 * i, 60, 200 + 200 * i, 20]));
    for (const name of ["agree", "name", "notes"]) getField(name).defaultValue = getField(name).value; 1' save "$work/begun.pdf"
while IFS='|' read -r first kind name told; do
    expect 0 '' "$work/begun.pdf" type member 12345678 save "$work/struck.pdf"
    [ -z "$first" ] || sign "$work/struck.pdf" second ''
    sign "$work/struck.pdf" seal "$kind" press agree type name '' type notes '' type member ''
    expect 0 '' "$work/struck.pdf" press agree type name "$name" type notes 950 type member 87654321 save "$work/struck.pdf"
    heard=$(sed -n 's/.*something else when the form was signed: \(.*\)\. The signature.*/\1/p' "$work/err" | tr , '\n' | sed 's/^ *\(.*\) (empty)$/\1/' | sort | paste -sd' ')
    [ "$heard" = "$told" ] || fail "$first, $kind, $name: of what was struck out, who saves it hears: $heard"
    expect 0 '' "$work/struck.pdf" fields
    heard=$(sed -n '/since "seal"/,$s/^ *"\(.*\)" was "" and is.*/\1/p' "$work/err" | sort | paste -sd' ')
    [ "$heard" = "$told" ] || fail "$first, $kind, $name: of what was struck out people hear: $heard"
done <<'END'
||Bob|agree member name notes
|default|Bob|agree member notes
|default|Eva|agree member name notes
signed||Bob|agree member name notes
END
# Who has cleared the whole form for himself has struck out nothing of it.
expect 0 '' "$work/begun.pdf" type member 12345678 save "$work/cleared.pdf"
sign "$work/cleared.pdf" seal '' script 'resetForm(); 1'
expect 0 '' "$work/cleared.pdf" type member 87654321 save "$work/cleared.pdf"
! grep -q 'when the form was signed' "$work/err" || fail "who cleared the form has struck out an entry of it: $(cat "$work/err")"
# A printed copy has the look of a signature, and none. A sentence that speaks of signatures is no such look.
expect 0 '' "$work/struck.pdf" print "$work/printed.pdf"
qpdf --flatten-annotations=all "$work/default.pdf" "$work/flattened.pdf"
for copy in printed flattened; do
    expect 0 '' "$work/$copy.pdf" fields
    grep -q "show signatures that it doesn't have: \"Jane Roe\"\." "$work/err" || fail "a $copy copy passes for a signed form"
done
while IFS=\| read -r first second told; do
    printf '%s\n' '%%Font F Helvetica' 'BT /F 9 Tf 12 TL 50 700 Td' "($first) Tj T* ($second) Tj ET" >"$work/page.txt"
    mutool create -o "$work/page.pdf" "$work/page.txt"
    expect 0 '' "$work/page.pdf" fields
    heard=$(sed -n "s/.*signatures that it doesn't have: //p" "$work/err" | cut -d. -f1)
    [ "$heard" = "$told" ] || fail "$first: of the signature that a page shows, people hear: $heard"
done <<'END'
Digital signiert von Eva von Au|Datum: 2027.01.02 09:46:00 +01'00'|"Eva von Au"
Firmado digitalmente por: ROE EVA - 12X|Fecha: 2027.01.02 09:46:00 +01'00'|"ROE EVA -"
This is to be digitally signed by both parties|before 2027-01-02 09:46|
Digitally signed by|Name and date|
END
# So it is with a box that the form ticks without a default of its own; somebody may have ticked it before, which is none.
expect 0 '' "$sample" press agree script 'addField("seal", "signature", 0, [20, 60, 200, 20]); 1' save "$work/boxed.pdf"
qpdf --qdf --object-streams=disable "$work/boxed.pdf" - | LC_ALL=C sed 's|/DV /Off|/Dv /Off|' | fix-qdf >"$work/own.pdf"
expect 0 '' "$work/own.pdf" press agree save "$work/own.pdf"
expect 0 $'^agree\tcheckbox\tOff$' "$work/own.pdf" menu 'Clear Form' fields
sign "$work/own.pdf" seal ''
expect 0 '' "$work/own.pdf" press agree save "$work/own.pdf"
expect 0 '' "$work/own.pdf" fields
grep -q '"agree" was "" and is "Yes"' "$work/err" || fail 'a clause that was struck out comes back without a word'
# Many programs sign without a picture, and people ask for such a signature, too.
expect 0 '' "$work/boxed.pdf" script 'addField("unseen", "signature", 0, [0, 0, 0, 0]); 1' save "$work/unseen.pdf"
sign "$work/unseen.pdf" unseen ''
expect 0 '' "$work/unseen.pdf" press unseen
grep -q 'Signed by Jane Roe\.' "$work/err" || fail 'nobody hears whose signature it is that has no picture'
# Who takes his signature back corrects what others have never signed.
cp "$work/begun.pdf" "$work/own.pdf"
sign "$work/own.pdf" second ''
sign "$work/own.pdf" seal '' type member 12345678
# One damaged byte can take the last signature out of its field.
python3 - "$work/own.pdf" "$work/damaged.pdf" <<'END'
import re, sys
data = open(sys.argv[1], "rb").read()
place = [found.end() for found in re.finditer(rb"/V ?(?=\d+ 0 R)", data)][-1]
open(sys.argv[2], "wb").write(data[:place] + b"[" + data[place + 1:])
END
expect 0 '' "$work/damaged.pdf" fields
grep -q "a signature that it has can't be read" "$work/err" || fail 'a damaged signature is gone without a word'
expect 0 '' "$work/own.pdf" answer 'Take Back' script 'resetForm(["seal"]); 1' type member 87654321 save "$work/own.pdf"
! grep -q 'when the form was signed' "$work/err" || fail "who corrects his own form hears: $(cat "$work/err")"
# A field that his script names otherwise is signed only after a question.
"$program" "$work/own.pdf" answer Sign answer secret script "var ids = security.getHandler('Zorvik.Vantrel');
    ids.login({oParams: {oEndUserSignCert: ids.digitalIDs.oEndUserSignCert}}); getField('se' + 'al').signatureSign(ids)" >"$work/out" 2>"$work/err" </dev/null &&
    fail 'a field that nobody has agreed to sign counts as signed'
grep -q 'This was not signed' "$work/err" || fail 'nobody hears that he has not signed'
# A signature is no data that the blank form of next year could lack.
expect 0 '' "$work/struck.pdf" export "$work/struck.fdf"
expect 0 '^notes	text	950$' "$sample" import "$work/struck.fdf" fields
# Lists have codes, of which people know nothing. One that nobody has touched since then isn't filled in.
expect 0 '' "$work/named.pdf" script 'for (const [name, top] of [["goods", 300], ["more", 270]])
    addField(name, "combobox", 0, [100, top, 200, top - 20]).setItems([["-", "0"], ["Sofa", "2"], ["Piano", "3"]]);
    getField("more").value = "0"; 1' choose goods Sofa save "$work/coded.pdf"
qpdf --qdf --object-streams=disable "$work/coded.pdf" - | LC_ALL=C sed 's/(Sofa) Tj/(2) Tj/' | fix-qdf >"$work/drawn.pdf"
signing "$work/drawn.pdf" seal ''
grep -q '"goods" is "Sofa", and its page says "2"' "$work/err" || fail 'nobody understands what is wrong with a choice'
sign "$work/drawn.pdf" seal '' choose goods Sofa # which draws it
cp "$work/drawn.pdf" "$work/picked.pdf"
overwrite "$work/picked.pdf" '/V (2)' '/V (Sofa)' # as some viewers write that item
expect 0 '' "$work/picked.pdf" fields
! grep -q '"goods" was' "$work/err" || fail 'an item that is picked again is said to be another one'
expect 0 '' "$work/drawn.pdf" choose goods Piano type member 12345678 save "$work/drawn.pdf"
grep -q 'when the form was signed: goods (Sofa)\.' "$work/err" || fail 'who replaces a signed choice hears of its code'
expect 0 '' "$work/drawn.pdf" fields
grep -q '"goods" was "Sofa" and is "Piano"' "$work/err" || fail 'who opens a form hears of codes'
grep -q 'had signed: "member" (12345678)\.$' "$work/err" || fail 'a dropdown that nobody has touched counts as filled in'
# Comments are welcome, but nobody has signed what they say on the page, or hide there: the second note lies on the 17 of May.
expect 0 '' "$work/named.pdf" find Ann
ann=$(sed 's/.*	\(.*\),\(.*\),\(.*\),\(.*\)/\1 \2 \3 \2 \1 \4 \3 \4/' "$work/out")
while IFS=: read -r comment told; do
    comment=${comment/ANN/$ann}
    cp "$work/named.pdf" "$work/noted.pdf"
    sign "$work/noted.pdf" seal ''
    overwrite "$work/noted.pdf" '/Annots [' "/Annots [ << /Subtype /$comment /F 4 >> "
    expect 0 '' "$work/noted.pdf" fields
    changes=$(sed -n '/have changed what the pages/,$s/^ *page 1: //p' "$work/err")
    [ "$changes" = "$told" ] || fail "$comment: who opens it hears: $changes"
done <<'END'
Text /Rect [9 9 29 29] /Contents (and 900 more):
Text /Rect [308 748 328 768]:something hides what stood there
FreeText /Rect [9 9 99 30] /Contents (and 900 more):"and 900 more" is new
Square /Rect [0 0 600 800] /IC [1 1 1]:something hides what stood there
Square /Rect [0 0 600 800]:
Square /Rect [0 0 600 800] /IC [0.9 0 0]:something hides what stood there
Highlight /Rect [0 0 600 800] /C [1 1 0] /QuadPoints [0 800 600 800 0 0 600 0]:
Ink /Rect [9 9 30 30] /InkList [ [9 9 20 20 30 9] ]:something was drawn there
StrikeOut /Rect [0 0 600 800] /QuadPoints [ANN]:"Ann" is struck out
Widget /Rect [300 740 340 770] /FT /Tx /T (more) /MK <</BG [1]>>:a new field hides what stood there
END
# The window draws fields that have no look yet, and paper has comments that it lacks.
cp "$work/named.pdf" "$work/noted.pdf"
sign "$work/noted.pdf" seal ''
overwrite "$work/noted.pdf" '/Annots [' '/Annots [ << /Subtype /Widget /Rect [9 9 99 29] /FT /Tx /T (more) /V (and 900 more) /F 4 >>
    << /Subtype /Square /Rect [0 0 600 800] /IC [1 1 1] /F 36 >> '
expect 0 '' "$work/noted.pdf" fields
grep -q '"more" is new' "$work/err" && grep -q 'on paper, something hides' "$work/err" || fail "nobody hears what only viewers draw: $(cat "$work/err")"
# What only paper says nobody sees who signs on the screen.
sed 's|/F 4 /FT /Tx|/F 36 /FT /Tx|' "$work/layered.pdf" >"$work/printed.pdf"
signing "$work/printed.pdf" seal ''
grep -q 'page 1 has "900" on paper alone' "$work/err" || fail 'nobody hears that he signs another amount for paper'
agreeing=(answer Sign)
sign "$work/printed.pdf" seal ''
agreeing=()
expect 0 '' "$work/printed.pdf" print "$work/paper.pdf"
grep -q 'page 1 has "900" on paper alone' "$work/err" || fail 'who prints a signed form hears nothing of what the screen lacks'
# What is painted over a text before somebody signs it isn't there for him, who would sign something else than he sees.
sed 's,BT /F 12 Tf 2 5 Td (900) Tj ET      ,BT/F 12 Tf(900)Tj ET 1 g 0 0 8 9re f,; s,Length 36,Length 37,' "$work/layered.pdf" >"$work/painted.pdf"
sed 's,BT /F 12 Tf 2 5 Td (900) Tj ET      ,BT/F 12 Tf(100)Tj ET,' "$work/layered.pdf" >"$work/other.pdf"
expect 0 '' "$work/painted.pdf" picture "$work/now.png"
expect 0 '' "$work/other.pdf" picture "$work/meant.png" # which is drawn anew, too
cmp "$work/meant.png" "$work/now.png" >"$work/out" 2>&1 || fail 'a digit is hidden from who signs it'
# Nor has he signed what one of them had hidden then.
sed 's|12 0 R 24 0 R|& << /Subtype /Square /F 4 /Rect [0 680 400 730] /IC [1 1 1] >>|' "$work/layered.pdf" >"$work/noted.pdf"
sign "$work/noted.pdf" seal ''
overwrite "$work/noted.pdf" '/Square/F 4' '/Square/F 2'
expect 0 '' "$work/noted.pdf" fields
grep -q 'something is shown that a comment has hidden' "$work/err" || fail 'nobody hears that a signed page says more'
# A field may hold something else than its page says, as somebody else has drawn it. Who signs it hears that.
for change in 's/(900) Tj/(not 100) Tj/' 's/(900) Tj/(0900) Tj/' 's|/FT /Tx|/FT /Ch /Opt [(100) (900)]|; s/Length 36/Length 60/
    s|^BT .*|0 7 99 9 re f BT /F 8 Tf 2 9 Td (100) Tj 0 -8 Td (900) Tj ET|'; do
    LC_ALL=C sed "$change" "$work/layered.pdf" >"$work/drawn.pdf"
    signing "$work/drawn.pdf" seal ''
    grep -q '"paid" is "900", and its page says "\(not 100\|100\|0900\)"' "$work/err" || fail "$change: who signs a field trusts its look"
    # And everybody who opens it from then on.
    agreeing=(answer Sign)
    agreeing=(answer Sign)
sign "$work/drawn.pdf" seal ''
agreeing=()
    agreeing=()
    expect 0 '' "$work/drawn.pdf" fields
    grep -q '"paid" is "900", and its page says "\(not 100\|100\|0900\)"' "$work/err" || fail "$change: who opens a signed form trusts its look"
done
# Some programs fill in one place of a field alone, and others sign that.
perl -0pe '$place = "<< /Type /Annot /Subtype /Widget /F 4 /Parent 11 0 R /Rect"; ($look) = /13 0 obj(.*endobj\n)/s; $look =~ s/900/100/;
    s|<<.*/T .paid.*|<< /FT /Tx /T (paid) /V (100) /Kids [ 14 0 R 15 0 R ] >>|; s|4 0 R 11 0 R 12|4 0 R 14 0 R 15|;
    s|trailer|14 0 obj $place [ 72 700 300 720 ] /V (900) /AP << /N 13 0 R >> >> endobj
        15 0 obj $place [ 72 600 300 620 ] /AP << /N 16 0 R >> >> endobj\n16 0 obj${look}trailer|' "$work/layered.pdf" >"$work/drawn.pdf"
mutool clean "$work/drawn.pdf" "$work/plain.pdf" >"$work/out" 2>&1
cp "$work/plain.pdf" "$work/drawn.pdf" # who signs here has both places alike
agreeing=(answer Sign)
sign "$work/drawn.pdf" seal ''
agreeing=()
[ "$(pdftotext "$work/drawn.pdf" - | grep -c '^900$')" = 2 ] || fail 'another place is signed with the old text'
mutool sign -s "$work/pellumo/ids/jane.p12" -P secret -o "$work/drawn.pdf" "$work/plain.pdf" 4 >"$work/out" 2>&1
expect 0 '^paid	text	900$' "$work/drawn.pdf" print "$work/paper.pdf" fields
grep -q '"paid" is "900", and page 1 says "100"' "$work/err" || fail 'who opens a form that says two things hears of one'
pdftotext "$work/paper.pdf" - | grep -q '^100$' || fail 'paper has another value than was signed'
"$program" "$work/drawn.pdf" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/drawn.pdf" click btn1 \
    answer "$work/drawn.csv" click OK click btn2 >"$work/out" 2>"$work/err" </dev/null && fail 'a table that lacks an entry ends with 0'
grep -q 'not these: paid (100)' "$work/err" && grep -q 'drawn.pdf: .*"paid" is "900", and page 1 says "100"' "$work/err" || fail 'a spreadsheet has something else than the page without a word'
# A field that a signature locks keeps its look, also once another program has changed its value, and broken that.
cp "$work/locking.pdf" "$work/drawn.pdf"
agreeing=(answer Sign)
sign "$work/drawn.pdf" seal ''
agreeing=()
qpdf --qdf --object-streams=disable "$work/drawn.pdf" - 2>/dev/null |
    LC_ALL=C sed 's|/V (Ann)|/V (Eve)|' | fix-qdf >"$work/plain.pdf"
expect 0 '^name	text	Eve$' "$work/plain.pdf" fields
grep -q '"name" is "Eve", and its page says "Ann"' "$work/err" || fail 'a locked field holds something else than paper says, without a word'
# Not where it only lacks the lines between its letters.
expect 0 '' "$work/form.pdf" script 'const iban = addField("iban", "text", 0, [100, 420, 400, 400]); iban.charLimit = 22;
    iban.comb = true; iban.strokeColor = color.black; 1' type iban AT61 save "$work/comb.pdf"
qpdf --qdf --object-streams=disable "$work/comb.pdf" - | LC_ALL=C sed -E '/^[0-9. ]+ [lm]$/d' | fix-qdf >"$work/drawn.pdf"
signing "$work/drawn.pdf" seal ''
! grep 'its page says' "$work/err" || fail 'a field with a place for each letter seems to be drawn wrongly'
# Nor where a list has nothing chosen, and shows all its items.
LC_ALL=C sed 's|/FT /Tx|/FT /Ch /Opt [(100) (900)]|; s|/V (900)|/V []|' "$work/layered.pdf" >"$work/drawn.pdf"
signing "$work/drawn.pdf" seal ''
! grep 'its page says' "$work/err" || fail 'a list without a choice seems to be drawn wrongly'
# A signature can be taken out, and its look stay.
overwrite "$work/noted.pdf" "$(grep -aoE '/V [0-9]+ 0 R' "$work/noted.pdf" | tail -1)" ''
expect 0 '' "$work/noted.pdf" fields
grep -q 'Nobody has signed here.*"seal"' "$work/err" || fail 'who opens a file whose signature was taken out trusts its look'
cp "$work/named.pdf" "$work/noted.pdf"
sign "$work/noted.pdf" seal default
overwrite "$work/noted.pdf" "$(grep -aoE '/V [0-9]+ 0 R' "$work/noted.pdf" | tail -1)" ''
expect 0 '' "$work/noted.pdf" fields
grep -q 'file was certified' "$work/err" || fail 'nobody hears that a certification was taken out'
# Browsers offer people to draw their names, each stroke of which may be a comment. They draw other things, too.
while IFS=: read -r drawn told; do
    cp "$work/named.pdf" "$work/drawn.pdf"
    overwrite "$work/drawn.pdf" '/Annots [' "/Annots [ ${drawn//INK/<< /Subtype /Ink /F 4 /Rect} "
    expect 0 '' "$work/drawn.pdf" fields
    [ "$(grep -c 'Nobody has signed here.*"seal"' "$work/err")" = "$told" ] || fail "$drawn: who opens it hears: $(cat "$work/err")"
done <<'END'
INK [30 25 60 55] >> INK [55 30 90 50] >>:1
INK [30 25 40 35] >>:0
INK [30 80 180 120] >>:0
INK [0 0 600 800] >>:0
<< /Subtype /Stamp /Name /SignHere /F 4 /Rect [30 25 90 55] >>:0
END
# The field's own look may say so, too, whatever was left of a signature there. Blank forms have captions and arrows in it.
while IFS='|' read -r look told entry; do
    look=${look//STROKES/$(for i in {1..60}; do printf '%d %d l ' "$i" $((i * 7 % 20)); done)}
    perl -0pe 'BEGIN { $look = shift; $entry = shift; } s|/T .seal.|$& $entry /AP << /N 16 0 R >>|;
        ($form) = /13 0 obj(.*?)Length 36/s; s|trailer|16 0 obj${form}Length @{[length $look]} >>\nstream\n$look\nendstream\nendobj\ntrailer|' \
        "$look" "$entry" "$work/layered.pdf" >"$work/drawn.pdf"
    expect 0 '' "$work/drawn.pdf" fields
    [ "$(grep -c 'Nobody has signed here.*"seal"' "$work/err")" = "$told" ] || fail "$look: who opens it hears: $(cat "$work/err")"
done <<'END'
BT /F 12 Tf 2 5 Td (Digitally signed) Tj 80 0 Td (by ann) Tj ET|1
BT /F 12 Tf 2 5 Td (Ann) Tj 30 0 Td (Lee) Tj ET|1
0 0 m STROKES S|1
BT /F 12 Tf 2 5 Td (Sign Here) Tj ET 0 0 m 9 9 l 9 5 l 20 5 l 20 -5 l 9 -5 l 9 -9 l h f|0
BT /F 12 Tf 2 5 Td (Signature of Ann Lee) Tj ET|0
BT /F 12 Tf 2 5 Td (Project Manager) Tj ET|0
BT /F 12 Tf 2 5 Td (Ann Lee, Project Manager) Tj ET|1
BT /F 12 Tf 2 5 Td (Signed by: ______) Tj ET|0
BT /F 12 Tf 2 5 Td (Unterschrift) Tj ET|0
BT /F 12 Tf 2 5 Td (Signature) Tj ET|1|/V << /Type /Sig /Name (Ann Lee) >>
0 0 228 20 re S|0
END
# A simple program may draw a field with a font that it lists nowhere.
qpdf --qdf --object-streams=disable "$work/named.pdf" - |
    perl -0pe 's|/Font (<<(?:(?!endobj).)*?\(Ann\) Tj)|/Fond $1|s' | fix-qdf >"$work/drawn.pdf"
agreeing=(answer Sign)
sign "$work/drawn.pdf" seal ''
agreeing=()
expect 0 '' "$work/drawn.pdf" type notes late save "$work/drawn.pdf"
expect 0 '^notes	text	late$' "$work/drawn.pdf" fields
# Who comes to a changed file by its data, which open it all the same, hears of that, too.
expect 0 '' "$work/theirs.pdf" export "$work/theirs.fdf"
expect 0 '^name	text	Bob$' "$work/theirs.fdf" fields
grep -q 'signatures forbid' "$work/err" || fail 'data open a changed form without a word'
# And what these replace there, which is no doing of the form.
cp "$work/named.pdf" "$work/meant.pdf"
sign "$work/meant.pdf" seal ''
expect 0 '' "$work/meant.pdf" type name Bob type notes new export "$work/meant.fdf"
expect 0 '^name	text	Bob$' "$work/meant.fdf" fields
grep -q 'when the form was signed: name (Ann)\.' "$work/err" && ! grep -q 'calculates\|fills in' "$work/err" || fail 'data that replace a signed entry are taken for scripts'

# Fields that other programs have filled in and not drawn are drawn as it is signed, which changes nothing of what they say.
expect 0 '' "$work/form.pdf" type name Ann save "$work/undrawn.pdf"
qpdf --qdf --object-streams=disable "$work/undrawn.pdf" - | LC_ALL=C sed 's|^  /AP <<|  /XX <<|' | fix-qdf >"$work/plain.pdf"
cp "$work/plain.pdf" "$work/plain-form.pdf"
sign "$work/plain.pdf" seal ''

# What was cleared before doesn't stay under the signature.
expect 0 '' "$work/form.pdf" type name Predecessor save "$work/new.pdf"
sign "$work/new.pdf" seal '' menu 'Clear Form'
end=$(grep -abom1 '%%EOF' "$work/new.pdf")
head -c $((${end%%:*} + 6)) "$work/new.pdf" >"$work/first.pdf"
expect 0 '^name	text	$' "$work/first.pdf" fields

# What others have signed isn't finished for them.
qpdf --qdf --object-streams=disable "$work/default.pdf" - | LC_ALL=C sed 's|^ *"*/SigFlags|/NeedAppearances true &|' |
    fix-qdf >"$work/unfinished.pdf"
expect 0 '' "$work/unfinished.pdf" type name Ann save "$work/filled.pdf"
qpdf --json "$work/filled.pdf" | grep -q NeedAppearances || fail 'a signed form is finished as an unsigned one'
# But what they leave to viewers is drawn.
overwrite "$work/filled.pdf" '/V (Ann)' '/V (Bob)'
expect 0 '' "$work/filled.pdf" print "$work/paper.pdf"
pdftotext "$work/paper.pdf" - | grep -q Bob || fail 'paper has an older value than the signed form'
# Nor is that a change, once somebody fills in the rest.
object=$(mutool show "$work/plain-form.pdf" form 2>"$work/err" | awk '/^ *field/ {number = $2} /(seal)/ {print number}')
mutool sign -s "$work/pellumo/ids/jane.p12" -P secret -o "$work/undrawn.pdf" "$work/plain-form.pdf" "$object" >"$work/out" 2>&1
expect 0 '' "$work/undrawn.pdf" type member more save "$work/filled.pdf"
expect 0 '^member	text	more$' "$work/filled.pdf" fields
! grep -q 'signatures forbid' "$work/err" || fail 'what was left to viewers is a change once it is drawn'

# Some viewers that draw the fields anew leave out signatures: who signs behind somebody else finishes the form, and who only
# saves it doesn't.
expect 0 '' "$sample" type name Ann script '["seal", "second"].forEach((name, i) =>
    addField(name, "signature", 0, [20 + 200 * i, 60, 200 + 200 * i, 20])); 1' save "$work/left.pdf"
qpdf --qdf --object-streams=disable "$work/left.pdf" - | LC_ALL=C sed 's|^ */DR |/NeedAppearances true &|' | fix-qdf >"$work/left-form.pdf"
object=$(mutool show "$work/left-form.pdf" form 2>"$work/err" | awk '/^ *field/ {number = $2} /(seal)/ {print number}')
mutool sign -s "$work/pellumo/ids/jane.p12" -P secret -o "$work/left.pdf" "$work/left-form.pdf" "$object" >"$work/out" 2>&1
expect 0 '' "$work/left.pdf" save "$work/kept.pdf"
cmp "$work/left.pdf" "$work/kept.pdf" >"$work/out" 2>&1 || fail 'who saves a signed form finishes it'
sign "$work/left.pdf" second ''
pdftotext "$work/left.pdf" - | grep -q 'Digitally signed' || fail 'a signature behind another one is hidden'

# Or what others fill in behind the signature, without drawing it. But what a signature locks, and what somebody has signed as
# the page said something else, looks as he has seen it, and no save adds anything to that.
expect 0 '' "$work/form.pdf" type name Ann save "$work/once.pdf"
cp "$work/once.pdf" "$work/twice.pdf"
for case in 'once Bob' 'locking Ann' 'twice Ann'; do
    read -r form shown <<<"$case"
    cp "$work/$form.pdf" "$work/theirs.pdf"
    sign "$work/theirs.pdf" seal ''
    overwrite "$work/theirs.pdf" '/V (Ann)' '/V (Bob)'
    if [ "$form" = twice ]; then
        agreeing=(answer Sign)
        sign "$work/theirs.pdf" second ''
        agreeing=()
    fi
    expect 0 '' "$work/theirs.pdf" print "$work/paper.pdf"
    expect 0 '' "$work/theirs.pdf" save "$work/filled.pdf"
    for file in paper filled; do
        pdftotext "$work/$file.pdf" - | grep -q "$shown" || fail "$form, $file: the page does not say $shown"
    done
    valid "$work/filled.pdf"
    [ "$shown" = Bob ] || cmp "$work/theirs.pdf" "$work/filled.pdf" >"$work/out" 2>&1 || fail "$form: a save has changed what was signed"
    expect 0 '' "$work/filled.pdf" fields
    [ "$form" = locking ] || ! grep -q 'signatures forbid' "$work/err" || fail 'what was drawn of a value is said to be forbidden'
done

# So does a box for which another program has written the value alone.
cp "$work/form.pdf" "$work/theirs.pdf"
sign "$work/theirs.pdf" seal ''
rules=$'(I agree to the beach rules)\n  /Type /Annot\n  /V '
overwrite "$work/theirs.pdf" "$rules/Off" "$rules/Yes"
expect 0 '^agree	checkbox	Yes$' "$work/theirs.pdf" fields save "$work/filled.pdf"
[ "$(grep -ac '/AS /Yes' "$work/filled.pdf")" -gt "$(grep -ac '/AS /Yes' "$work/theirs.pdf")" ] || fail 'a box that is ticked behind a signature looks empty'
valid "$work/filled.pdf"

# A file with a damaged table is written anew before it is signed, and only appended to from then on.
qpdf --qdf --object-streams=disable "$work/form.pdf" - | LC_ALL=C sed '/^xref$/{n;s/^0 /1 /}' >"$work/damaged.pdf"
sign "$work/damaged.pdf" seal ''
printf 'startxref\n7\n%%%%EOF\n' >>"$work/damaged.pdf"
sign "$work/damaged.pdf" second ''
valid "$work/damaged.pdf"
[ "$(grep -c 'Signature is Valid' "$work/out")" = 2 ] || fail 'who signs a damaged file breaks the signature in it'

# A copy that was made before the form was signed doesn't take its place.
cp "$work/form.pdf" "$work/early.pdf"
sign "$work/early.pdf" seal '' type name Ann save "$work/early.pdf"
valid "$work/early.pdf"
holds "$work/early.pdf" 'name	text	Ann'
# Who enters something else for the next customer hears that the signature stays.
for name in Bob ''; do
    expect 0 '' "$work/early.pdf" type name "$name" save "$work/reused.pdf"
    grep -q 'when the form was signed: name (Ann)' "$work/err" || fail "'$name': nobody hears that he replaces what somebody has signed"
done

# A form that came in an XDP has no file that could keep the signature.
printf '<?xml version="1.0"?><xdp:xdp xmlns:xdp="http://ns.adobe.com/xdp/"><pdf xmlns="http://ns.adobe.com/xdp/pdf/"><document><chunk>%s</chunk></document></pdf></xdp:xdp>' \
    "$(base64 -w0 "$work/form.pdf")" >"$work/form.xdp"
signing "$work/form.xdp" seal '' && fail 'a signature goes with the program'
grep -q 'needs a file' "$work/err" || fail 'nobody hears where his signature was to go'
agreeing=(answer "$work/from-xdp.pdf")
sign "$work/form.xdp" seal ''
agreeing=()
valid "$work/from-xdp.pdf"

# What the form's script does when a field is signed is signed too.
expect 0 '' "$work/form.pdf" script 'getField("seal").setAction("Format", "getField(\"notes\").value = \"signed\"")' \
    save "$work/acting.pdf"
signing "$work/acting.pdf" seal allowNone type notes seen
grep -q false "$work/out" || fail 'what nobody has seen is signed'
grep -q '"notes" was "seen" and is "signed"' "$work/err" || fail 'nobody hears what a script changes as he signs'
holds "$work/acting.pdf" 'notes	text	' # and nothing is saved
agreeing=(answer Sign)
sign "$work/acting.pdf" seal allowNone
valid "$work/acting.pdf"
grep -q 'Total document signed' "$work/out" || fail 'what the script does comes after the signature'
holds "$work/acting.pdf" 'notes	text	signed'
# So is what the signature locks.
expect 0 '' "$work/form.pdf" pick seal menu Properties click Signed set rad2 on set pop1 'All fields' click Close \
    script 'getField("seal").setAction("Format", "getField(\"notes\").value = \"signed\""); 1' save "$work/acting.pdf"
sign "$work/acting.pdf" seal ''
agreeing=()
holds "$work/acting.pdf" 'notes	text	signed'
expect 1 "'notes' is locked by a signature" "$work/acting.pdf" type notes later
# Nobody is asked about the date of signing.
expect 0 '' "$work/form.pdf" script 'getField("seal").setAction("Format", "getField(\"notes\").value = util.printd(\"dd.mm.yyyy\", new Date())"); 1' \
    save "$work/acting.pdf"
sign "$work/acting.pdf" seal ''
# He may also have seen another amount before the form was opened. Today's date, and what he enters himself, he expects.
expect 0 '' "$work/form.pdf" draw Tx day 1 300,100,400,120 script 'addScript("raise", "getField(\"notes\").value = 900; \
    getField(\"day\").value = util.printd(\"dd.mm.yyyy\", new Date())"); getField("notes").value = 100; 1' save "$work/acting.pdf"
cp "$work/acting.pdf" "$work/entered.pdf"
signing "$work/acting.pdf" seal ''
grep -q false "$work/out" || fail 'what a script has changed as the form opened is signed'
[ "$(grep '" was "' "$work/err")" = '    "notes" was "100" and is "900"' ] || fail 'who signs hears of other changes than there are'
agreeing=(answer Sign)
sign "$work/acting.pdf" seal ''
agreeing=()
sign "$work/entered.pdf" seal '' type notes 500
# Or has read it on paper. The form may also make the field that he signs as it is opened.
expect 0 '' "$work/form.pdf" type notes 900 save "$work/acting.pdf"
qpdf --qdf --object-streams=disable "$work/acting.pdf" - | LC_ALL=C sed "s|/Type /Catalog|& /AA <<\
    /WP <</S /JavaScript /JS (getField('notes').value = '100')>> /DP <</S /JavaScript /JS (getField('notes').value = '900')>> >>|" \
    >"$work/papers.pdf"
expect 0 '' "$work/papers.pdf" print "$work/paper.pdf"
grep -q '"notes" was "900" and is "100"' "$work/err" || fail 'nobody hears that paper says something else'
expect 0 '' resources/letter.pdf draw Tx notes 1 300,400 script 'addScript("make", "getField(\"notes\").value = 900; \
    addField(\"made\", \"signature\", 0, [72, 100, 300, 150])"); removeField("made"); getField("notes").value = 100; 1' save "$work/acting.pdf"
signing "$work/acting.pdf" made ''
grep -q '"notes" was "100" and is "900"' "$work/err" || fail 'what a script has changed is signed in a field that it has made'
# Data that somebody opens are his own, and no script's.
cp "$work/form.pdf" "$work/opened.pdf"
expect 0 '' "$work/opened.pdf" type name Ann export "$work/own.fdf"
sign "$work/own.fdf" seal ''
# Other looks of the same values count as well, and what is only drawn again doesn't.
while IFS=: read -r changed script; do
    expect 0 '' "$work/form.pdf" type notes seen script "getField('seal').setAction('Format', '$script'); 1" save "$work/acting.pdf"
    signing "$work/acting.pdf" seal ''
    told=$(sed -n 's/^ *"\(.*\)" looks different now$/\1/p' "$work/err")
    [ "$told" = "$changed" ] || fail "$script: who signs hears that these look different: $told"
    [ -n "$changed" ] || valid "$work/acting.pdf"
    # As the form is opened, too, also where another program has drawn the field.
    expect 0 '' "$work/form.pdf" type notes seen script "addScript('look', \`if (documentFileName == 'opened.pdf') { $script }\`); 1" \
        save "$work/opened.pdf"
    qpdf --qdf --object-streams=disable "$work/opened.pdf" - | LC_ALL=C sed 's/^2 \(.*\) Td/3 \1 Td/' >"$work/drawn.pdf"
    mv "$work/drawn.pdf" "$work/opened.pdf"
    signing "$work/opened.pdf" seal ''
    told=$(sed -n 's/^ *"\(.*\)" looks different now$/\1/p' "$work/err" | sort -u)
    [ "$told" = "$changed" ] || fail "$script: who signs hears that these were changed as the form was opened: $told"
done <<'END'
notes:getField("notes").textColor = color.white
load:getField("load").buttonSetCaption("I agree")
load:getField("load").rect = [20, 700, 90, 680]
:const notes = getField("notes"); notes.value = "other"; notes.value = "seen"; calculateNow()
END
# A script that mails the form sends it signed.
expect 0 '' "$work/form.pdf" script 'getField("seal").setAction("Format", "this.mailDoc({bUI: false, cTo: \"ann@example.org\"})"); 1' \
    save "$work/acting.pdf"
"$program" "$work/acting.pdf" answer Sign answer secret answer Send script "var ids = security.getHandler('Zorvik.Vantrel');
    ids.login({oParams: {oEndUserSignCert: ids.digitalIDs.oEndUserSignCert}});
    getField('seal').signatureSign(ids, {})" >"$work/out" 2>"$work/err"
python3 - "$work" <<'END'
import email, glob, sys
with open(glob.glob(sys.argv[1] + "/pellumo/outbox/*")[0], "rb") as mail:
    parts = [part for part in email.message_from_binary_file(mail).walk() if part.get_filename()]
open(sys.argv[1] + "/mailed.pdf", "wb").write(parts[0].get_payload(decode=True))
END
valid "$work/mailed.pdf"

# A form's script can't lead the person's to another field without his leave.
expect 0 '' "$work/form.pdf" script 'getField("notes").setAction("Validate",
    "const own = getField; this.getField = () => own(\"second\")"); 1' save "$work/astray.pdf"
signing "$work/astray.pdf" seal '' type notes more
grep -q 'signs "second", which it does not ask for' "$work/err" || fail 'a form has another field signed'
# Nor can it pretend to have signed.
expect 0 '' "$work/form.pdf" script 'getField("notes").setAction("Validate",
    "this.getField = () => ({signatureSign: () => true})"); 1' save "$work/astray.pdf"
signing "$work/astray.pdf" seal '' type notes more && fail 'a form signs for its user'
grep -q 'Nothing was signed' "$work/err" || fail 'nobody hears that a form has not been signed'

# What a signature locks keeps its value, and other programs can see that it is to. The last argument changes the
# form before it is signed, as sed changes a text.
lock()
{
    cp "$work/form.pdf" "$work/locking.pdf"
    expect 0 '' "$work/locking.pdf" pick seal menu Properties click Signed set rad2 on set pop1 "$1" \
        ${2:+click pick click "fild:$2" click OK} click Close type notes before save "$work/locking.pdf"
    if [ -n "${3:-}" ]; then
        qpdf --qdf --object-streams=disable "$work/locking.pdf" "$work/plain.pdf"
        LC_ALL=C sed "$3" "$work/plain.pdf" | fix-qdf >"$work/locking.pdf"
    fi
    sign "$work/locking.pdf" seal ''
    valid "$work/locking.pdf"
    qpdf --json "$work/locking.pdf" >"$work/out"
    grep -q FieldMDP "$work/out" || fail "$1: the signature doesn't say what it locks"
}
# edit PATTERN WORD...: the fields of a signed form are edited, which is asked about first, and refused.
edit()
{
    "$program" "$work/locking.pdf" "${@:2}" >"$work/out" 2>"$work/err" </dev/null
    [ $? -eq 1 ] && grep -q 'is signed.*edit it all the same' "$work/err" && grep -q "$1" "$work/err" ||
        fail "${*:2}: does not say '$1'"
}
lock 'All fields'
expect 1 "'notes' is locked by a signature" "$work/locking.pdf" type notes after
expect 1 "'agree' is locked by a signature" "$work/locking.pdf" press agree
expect 1 'not allowed' "$work/locking.pdf" script 'getField("notes").value = "after"'
cp "$work/locking.pdf" "$work/late.pdf"
expect 0 '^1 false 510 before$' "$work/late.pdf" script "$state"
signing "$work/locking.pdf" second '' && fail 'a second signer signs where the first has locked his field'
grep -q 'not signed: "second" is locked by a signature' "$work/err" || fail 'a second signer does not hear what locks his field'
# Data that say the same are no change.
expect 0 '' "$work/locking.pdf" export "$work/same.fdf" import "$work/same.fdf"
[ ! -s "$work/err" ] || fail 'a form refuses its own data'
# Nobody takes away what is signed or locked, and who has no digital ID hears that.
for field in seal notes; do
    expect 1 'not allowed' "$work/locking.pdf" script "removeField('$field')"
done
XDG_DATA_HOME=$work/none "$program" "$work/form.pdf" script 'security.getHandler("Zorvik.Vantrel").login({oParams: {}})' \
    >"$work/out" 2>"$work/err"
grep -q 'no digital ID' "$work/err" || fail 'nobody hears that there is no digital ID'
printf 'notes\tname\nafter\tafter\n' >"$work/data.txt"
"$program" "$work/locking.pdf" import "$work/data.txt" save "$work/imported.pdf" >"$work/out" 2>"$work/err"
holds "$work/locking.pdf" 'notes	text	before' 'name	text	'
# No field comes to them, either.
expect 1 "can't be edited" "$work/locking.pdf" draw Tx new 1 72,700
# Who has signed may clear all of it, if he means that.
"$program" "$work/locking.pdf" press clear save "$work/kept.pdf" >"$work/out" 2>"$work/err"
[ $? -eq 1 ] && grep -q 'have kept their values' "$work/err" || fail 'nobody hears that locked fields are not cleared'
valid "$work/kept.pdf"
expect 1 "'notes' is locked" "$work/kept.pdf" type notes after
expect 0 '' "$work/locking.pdf" answer 'Take Back' press clear type member 12345678
lock 'Just these fields' notes
expect 1 "'notes' is locked by a signature" "$work/locking.pdf" type notes after
# Whoever clears it hears that the signature keeps what others can find.
expect 0 '' "$work/locking.pdf" type name Ann save "$work/named.pdf"
"$program" "$work/named.pdf" press clear >"$work/out" 2>"$work/err"
grep -q 'can still read the cleared values' "$work/err" || fail 'nobody hears that a signed file keeps what was cleared'
[ "$(grep -c 'stay signed.*"seal"' "$work/err")" -eq 1 ] || fail 'who clears a form for somebody else does not hear that it stays signed'
expect 0 '' "$work/named.pdf" menu 'Distribute Form...' click Continue set mail jane@example.org set to ann@example.org \
    answer Yes answer Yes click Distribute
grep -q 'have kept their values' "$work/err" || fail 'locked values go out with a cleared form unsaid'
edit "can't be edited" draw Tx new 1 72,700 # nobody has agreed to that
edit 'locked or signed' answer Yes pick notes place 100,100
edit "'Delete' is disabled" answer Yes pick notes menu Delete
expect 0 '' "$work/locking.pdf" press agree
expect 1 'not allowed' "$work/locking.pdf" script 'getField("notes").rect = [0, 0, 9, 9]'
expect 1 'not allowed' "$work/locking.pdf" script 'createTemplate("cover", 0).hidden = true'
edit 'signed or locked' answer Yes pick name menu Properties click General set name notes
# Files hold nothing else in its place, and data bring what it leaves open.
for word in print picture export; do
    expect 1 'is in this file' "$work/locking.pdf" $word "$work/locking.pdf"
done
printf '%%FDF-1.2\n1 0 obj\n<< /FDF << /F (locking.pdf) /Fields [ << /T (notes) /V (b) >> << /T (name) /V (b) >> ] >> >>\nendobj
trailer\n<< /Root 1 0 R >>\n' >"$work/both.fdf"
for data in "$work/both.fdf" "$work/locking.pdf import $work/both.fdf"; do
    "$program" $data fields >"$work/out" 2>"$work/err" </dev/null
    [ $? -eq 1 ] && grep -q 'did not take these values, or not all of them: notes' "$work/err" || fail "$data: a locked value is dropped in silence"
    grep -q 'name	text	b' "$work/out" || fail "$data: the value of an open field is dropped"
done
# Another program may have drawn the field. What it names speaks for all below that.
agreeing=(answer Sign)
lock 'Just these fields' notes 's/(before) Tj/(BEFORE) Tj/; s/^ *(notes)$/&(party)/'
agreeing=()
for change in 'press clear' 'type name x' "import $work/both.fdf"; do
    "$program" "$work/locking.pdf" $change save "$work/changed.pdf" >"$work/out" 2>"$work/err" </dev/null
    pdftotext "$work/changed.pdf" - | grep -q BEFORE || fail "$change: a locked field looks different"
done
edit 'signed or locked' answer Yes draw Tx party.zip 1 72,700
# Or nobody has drawn it, and whoever fills in or clears the others doesn't, either.
lock 'Just these fields' notes
qpdf --qdf --object-streams=disable "$work/locking.pdf" - | LC_ALL=C sed 's|^  /AP <<|  /Undrawn <<|' | fix-qdf >"$work/undrawn.pdf"
"$program" "$work/undrawn.pdf" type name x press clear type name y save "$work/changed.pdf" >"$work/out" 2>"$work/err" </dev/null
qpdf --qdf --object-streams=disable "$work/changed.pdf" - | LC_ALL=C awk 'BEGIN { RS = "endobj" } /\/T \(notes\)/' >"$work/out"
grep -aq '/Undrawn' "$work/out" && ! grep -aq '/AP' "$work/out" || fail 'a locked field is drawn'
# Nor does a form take anything over from being looked at once nobody may change it.
lock 'All fields' '' 's|/Action /All|& /P 1|; /^ *\/P [0-9]* 0 R$/d'
expect 0 '' "$work/locking.pdf" key Tab save "$work/looked-at.pdf"
cmp "$work/locking.pdf" "$work/looked-at.pdf" >"$work/out" 2>&1 || fail 'who looks at a locked form changes it'
expect 0 '' "$work/locking.pdf" answer 'Take Back' script 'resetForm(["seal"]); 1' type notes after
# A signature that another program has written into a widget locks what it names, too.
cat >"$work/initialled.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R 5 0 R 6 0 R 9 0 R 10 0 R] /SigFlags 3 /DA (/Helv 9 Tf 0 g)>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 200 200] /Annots [4 0 R 5 0 R 7 0 R 8 0 R 9 0 R 10 0 R]>> endobj
4 0 obj <</Subtype /Widget /Rect [9 159 90 180] /FT /Tx /T (rent)>> endobj
5 0 obj <</Subtype /Widget /Rect [9 129 90 150] /FT /Tx /T (note)>> endobj
6 0 obj <</FT /Sig /T (initials) /Kids [7 0 R 8 0 R]>> endobj
7 0 obj <</Subtype /Widget /Rect [9 99 90 120] /Parent 6 0 R>> endobj
8 0 obj <</Subtype /Widget /Rect [9 69 90 90] /Parent 6 0 R /V <</Type /Sig /Contents <00> /Reference [<<
  /TransformMethod /FieldMDP /TransformParams <</Action /Include /Fields [(rent)]>> >>] >> >> endobj
9 0 obj <</Subtype /Widget /Rect [9 39 20 50] /FT /Btn /T (named) /V /Yes /AS /Yes /AP <</N <</on 11 0 R>> >> >> endobj
10 0 obj <</Subtype /Widget /Rect [9 9 20 20] /FT /Btn /T (hidden) /V /on /AS /Off /AP <</N <</on 11 0 R>> >> >> endobj
11 0 obj <</Subtype /Form /BBox [0 0 9 9] /Length 0>> stream
endstream endobj
trailer <</Root 1 0 R>>
END
"$program" "$work/initialled.pdf" type rent 900 >"$work/out" 2>"$work/err" </dev/null
grep -q "'rent' is locked by a signature" "$work/err" || fail 'a signature in a widget locks nothing'
expect 0 '^note	text	late$' "$work/initialled.pdf" type note late fields save "$work/noted.pdf"
# Boxes that say one thing and show another were signed so.
for file in initialled noted; do
    qpdf --json=1 "$work/$file.pdf" 2>"$work/err" | grep -E '"/(V|AS)": "/' | sort >"$work/$file.txt"
done
grep -q '"/V": "/Yes"' "$work/noted.txt" && cmp "$work/initialled.txt" "$work/noted.txt" >"$work/out" ||
    fail 'boxes of a signed form are mended'
! grep -aq ZapfDingbats "$work/noted.pdf" || fail 'a signed form gets a font that nobody has typed in'
# Initials that stand in two places are signed in both.
sed 's|/Parent 6 0 R /V.*|/Parent 6 0 R >> endobj|; /^  .TransformMethod/d' "$work/initialled.pdf" >"$work/blank.pdf"
qpdf "$work/blank.pdf" "$work/initials.pdf" 2>"$work/err"
sign "$work/initials.pdf" initials ''
valid "$work/initials.pdf"
[ "$(grep -c 'Signature is Valid' "$work/out")" -eq 2 ] || fail 'one of two places counts as unsigned'
# What was signed isn't taken back.
cp "$work/form.pdf" "$work/undone.pdf"
after=(menu Undo)
signing "$work/undone.pdf" seal '' type notes before
grep -q "'Undo' is disabled" "$work/err" || fail 'what was signed can be undone'
after=()
lock 'All fields except these' notes
expect 0 '' "$work/locking.pdf" type notes after
expect 1 "'agree' is locked by a signature" "$work/locking.pdf" press agree

# A total that is locked alone no longer fits its parts, which is told once.
expect 0 '' "$work/form.pdf" script 'getField("notes").setAction("Calculate", "event.value = getField(\"member\").value / 2"); 1' \
    type member 12345678 save "$work/total.pdf"
qpdf --qdf --object-streams=disable "$work/total.pdf" - |
    LC_ALL=C sed 's|/T (seal)|& /Lock << /Action /Include /Fields [(notes)] >>|' | fix-qdf >"$work/locking.pdf"
sign "$work/locking.pdf" seal ''
expect 0 '' "$work/locking.pdf" press agree type member 12345678
[ ! -s "$work/err" ] || fail 'a locked total that fits is complained of'
expect 0 '' "$work/locking.pdf" type member 22222222 type member 33333333
[ "$(grep -c '"notes" is locked by a signature. It keeps' "$work/err")" -eq 1 ] || fail 'nobody hears that a locked total no longer fits'

# A viewer without scripts leaves totals as they were, and dates out. Who goes on with what was signed there hears what
# the form's scripts make of that, and not what follows his own entry.
expect 0 '' resources/letter.pdf draw Tx count 1 72,720,200,738 draw Tx total 1 72,690,200,708 draw Tx day 1 72,660,200,678 \
    draw Sig seal 1 72,500,250,550 save "$work/order.pdf"
expect 0 '' "$work/order.pdf" script "getField('total').setAction('Calculate', 'event.value = getField(\"count\").value * 3'); 1" \
    type count 2 save "$work/plain.pdf" \
    script "addScript('day', 'if (!getField(\"day\").value) getField(\"day\").value = \"today\"'); 1" type day '' save "$work/dated.pdf"
for form in plain dated; do
    expect 0 '' --no-scripts "$work/$form.pdf" type count 7 save "$work/$form-old.pdf"
    # Signing elsewhere runs no scripts either.
    object=$(mutool show "$work/$form-old.pdf" form | awk '/^ *field/ {number = $2} /(seal)/ {print number}')
    mutool sign -s "$work/pellumo/ids/jane.p12" -P secret -o "$work/$form-signed.pdf" "$work/$form-old.pdf" "$object" >"$work/out" 2>&1
done
expect 0 '^total	text	24$' "$work/plain-signed.pdf" type count 8 fields
! grep -q 'calculates other' "$work/err" || fail 'a total that follows an entry is said to be another'
grep -q 'do not fit its entries.*: total (6)' "$work/err" || fail 'nobody hears of a total that did not fit when it was signed elsewhere'
expect 0 '^total	text	21$' "$work/plain-signed.pdf" type day Monday fields
grep -q 'calculates other values.*total (6)' "$work/err" || fail 'a signed total gives way without a word'
# So does everybody after whom another program has filled in something else.
expect 0 '' --no-scripts "$work/plain-signed.pdf" type day Monday save "$work/late.pdf"
expect 0 '^total	text	6$' "$work/late.pdf" fields
grep -q 'do not fit its entries.* since somebody signed it: total (6)' "$work/err" || fail "a total that did not fit is forgotten: $(cat "$work/err")"
# Who writes the file anew breaks the signature, and may leave an old total as well.
printf '%%%%FDF-1.2\n1 0 obj <</FDF <</Fields [<</T (count) /V (70)>>]>> >> endobj\ntrailer <</Root 1 0 R>>\n' >"$work/count.fdf"
pdftk "$work/plain-signed.pdf" fill_form "$work/count.fdf" output "$work/broken.pdf"
expect 0 '^count	text	70$' "$work/broken.pdf" fields
grep -q 'do not fit its entries.*: total' "$work/err" || fail "nobody hears of an old total beside a broken signature: $(cat "$work/err")"
# Some programs write what people fill in into the widget: that was signed, and not what its field still has.
cat >"$work/rated.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R 6 0 R 7 0 R] /DA (/Helv 9 Tf 0 g)>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 200 200] /Annots [5 0 R 6 0 R 7 0 R]>> endobj
4 0 obj <</FT /Tx /T (rate) /V (4.5) /Kids [5 0 R]>> endobj
5 0 obj <</Type /Annot /Subtype /Widget /F 4 /Rect [9 159 90 180] /Parent 4 0 R /V (5.5) /AP <</N 8 0 R>> >> endobj
6 0 obj <</Type /Annot /Subtype /Widget /F 4 /Rect [9 129 90 150] /FT /Tx /T (note)>> endobj
7 0 obj <</Type /Annot /Subtype /Widget /F 4 /Rect [9 69 90 90] /FT /Sig /T (seal)>> endobj
8 0 obj <</Subtype /Form /BBox [0 0 81 21] /Resources <</Font <</F 9 0 R>> >> /Length 41>> stream
/Tx BMC BT /F 9 Tf 2 6 Td (5.5) Tj ET EMC
endstream endobj
9 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>> endobj
trailer <</Root 1 0 R>>
END
qpdf "$work/rated.pdf" "$work/rates.pdf" 2>"$work/err"
object=$(mutool show "$work/rates.pdf" form 2>"$work/err" | awk '/^ *field/ {number = $2} /(seal)/ {print number}')
mutool sign -s "$work/pellumo/ids/jane.p12" -P secret -o "$work/rated.pdf" "$work/rates.pdf" "$object" >"$work/out" 2>&1
expect 0 '' "$work/rated.pdf" type note late save "$work/noted.pdf"
expect 0 '^rate	text	5.5$' "$work/noted.pdf" fields
! grep -q '"rate"' "$work/err" || fail 'a value in a widget is said to be another since it was signed'
expect 0 '' "$work/rated.pdf" answer Yes type rate 4.5 save "$work/noted.pdf"
expect 0 '^rate	text	4.5$' "$work/noted.pdf" fields
grep -q '"rate" was "5.5" and is "4.5"' "$work/err" || fail 'a signed value in a widget is not the one that is told'
# In a file that was joined it holds nothing any more, and each copy has its own total.
qpdf "$work/plain-signed.pdf" --pages "$work/plain-signed.pdf" "$work/plain-signed.pdf" -- "$work/joined.pdf"
expect 0 '^total+1	text	30$' "$work/joined.pdf" type count+1 10 fields
# Others copy the fields with their pages, and leave them out of the form's list.
qpdf --qdf --object-streams=disable "$work/plain-signed.pdf" - | LC_ALL=C sed 's/AcroForm/AcroFoam/' >"$work/unlisted.pdf"
expect 0 '' "$work/unlisted.pdf" fields
grep -q 'not valid any more: "seal"' "$work/err" || fail 'nobody hears of broken signatures that no form lists'
qpdf --qdf --object-streams=disable "$work/plain-old.pdf" "$work/listed.pdf"
object=$(mutool show "$work/listed.pdf" form | awk '/^ *field/ {number = $2} /(seal)/ {print number}')
perl -0pe "s{/Fields \\[.*?\\]}{/Fields [ $object 0 R ]}s" "$work/listed.pdf" | fix-qdf >"$work/unlisted.pdf"
mutool sign -s "$work/pellumo/ids/jane.p12" -P secret -o "$work/copied.pdf" "$work/unlisted.pdf" "$object" >"$work/out" 2>&1
expect 0 '' "$work/copied.pdf" answer Yes type count 9 save "$work/unlisted.pdf"
expect 0 '' "$work/unlisted.pdf" fields
grep -q '"count" was "7" and is "9"' "$work/err" || fail 'a signed entry that no form lists is changed without a word'
# Who signs again elsewhere signs the old total with the new entry, and everybody still hears that it does not fit.
expect 0 '' "$work/plain.pdf" draw Sig again 1 72,400,250,450 save "$work/twice.pdf"
for name in seal again; do
    object=$(mutool show "$work/twice.pdf" form | awk '/^ *field/ {number = $2} /\('$name'\)/ {print number}')
    mutool sign -s "$work/pellumo/ids/jane.p12" -P secret -o "$work/once.pdf" "$work/twice.pdf" "$object" >"$work/out" 2>&1
    mv "$work/once.pdf" "$work/twice.pdf"
    [ $name = again ] || overwrite "$work/twice.pdf" '/V (2)' '/V (7)'
done
expect 0 '^total	text	6$' "$work/twice.pdf" fields
grep -q 'do not fit its entries.*: total (6)' "$work/err" || fail 'nobody hears of an old total that somebody has signed twice'
# Who signs such a form here is asked first.
cp "$work/plain-old.pdf" "$work/unsigned.pdf"
signing "$work/unsigned.pdf" seal default && fail 'an old total is signed without a question'
grep -q '"total" is "6" and would be "21"' "$work/err" || fail 'nobody hears that he signs an old total'
signing "$work/unsigned.pdf" seal default menu Preferences set auto off click OK && fail 'an old total is signed without a question'
options=(--no-scripts) # then nobody can ask him, and who opens it hears of it
sign "$work/unsigned.pdf" seal ''
options=()
expect 0 '^total	text	6$' "$work/unsigned.pdf" fields
grep -q 'do not fit its entries.*: total (6)' "$work/err" || fail 'nobody hears of an old total that was signed without scripts'
expect 0 '^total	text	21$' "$work/plain-old.pdf" type count 7 fields # the same again
expect 0 '' --no-scripts "$work/plain-old.pdf" type total '' save "$work/unsigned.pdf"
signing "$work/unsigned.pdf" seal default
grep -q '"total" is empty and would be "21"' "$work/err" || fail 'nobody hears that he signs without a total'
agreeing=(answer Sign)
sign "$work/plain-old.pdf" seal default
agreeing=()
expect 0 '^total	text	21$' "$work/plain-old.pdf" type day Monday fields
grep -q 'calculates other values.*total (6)' "$work/err" || fail 'a certified total gives way without a word'
expect 0 '^total	text	21$' "$work/dated-signed.pdf" fields
grep -q 'calculates other values.*total (6)' "$work/err" || fail 'a signed form opens with another total, without a word'
grep -q 'empty in its file: day (today)' "$work/err" || fail 'a signed form gets a date, without a word'

# Behind a signature, anything may be put there.
overwrite "$work/plain-signed.pdf" '/V (6)' '/V (9)'
expect 0 '^total	text	9$' "$work/plain-signed.pdf" fields
grep -q 'do not fit its entries.*: total (9)' "$work/err" || fail 'nobody hears of a forged total'
# Nor does a total fit that stays while its entries change. One that was signed so is the signer's own.
cp "$work/plain.pdf" "$work/kept.pdf"
sign "$work/kept.pdf" seal default
expect 0 '' --no-scripts "$work/kept.pdf" type count 7 save "$work/behind.pdf"
expect 0 '^total	text	6$' "$work/behind.pdf" fields
grep -q 'do not fit its entries.*: total (6)' "$work/err" || fail 'nobody hears of a total that others have left as it was'
expect 0 '' --no-scripts "$work/plain.pdf" type count 5 save "$work/kept.pdf"
agreeing=(answer Sign)
sign "$work/kept.pdf" seal default
agreeing=()
expect 0 '' --no-scripts "$work/kept.pdf" type day Monday save "$work/behind.pdf"
expect 0 '' "$work/behind.pdf" fields
! grep -q 'do not fit' "$work/err" || fail 'a total is said to be old that was signed so'
# Who has only certified a blank form has no total of his own.
expect 0 '' --no-scripts "$work/plain.pdf" type count '' type total '' save "$work/blank.pdf"
sign "$work/blank.pdf" seal defaultAndComments
expect 0 '' --no-scripts "$work/blank.pdf" type count 7 save "$work/behind.pdf"
expect 0 '' "$work/behind.pdf" fields
grep -q 'do not fit its entries.*: total (empty)' "$work/err" || fail 'nobody hears that the total of a certified form is missing'
# Also where the form only suggests an amount, or sets a price that nobody may fill in.
expect 0 '' "$work/order.pdf" script "getField('total').setAction('Calculate', 'if (!+event.value) event.value = getField(\"count\").value * 3');
    getField('count').setAction('Validate', 'getField(\"day\").value = event.value * 100'); getField('day').readonly = true; 1" \
    type count 7 save "$work/priced.pdf"
sign "$work/priced.pdf" seal default
for change in '/V (21):They were: total (21)' '/V (700):"day" was "700" and is "1"' '/V (7):"count" was "7" and is "1"'; do
    cp "$work/priced.pdf" "$work/forged.pdf"
    overwrite "$work/forged.pdf" "${change%%:*}" '/V (1)'
    expect 0 '' "$work/forged.pdf" fields
    grep -q "${change#*:}" "$work/err" || fail "${change%%:*}: nobody hears that it is forged"
done
expect 0 '' "$work/priced.pdf" type count 8 save "$work/filled.pdf"
expect 0 '^day	text	800$' "$work/filled.pdf" fields
! grep -q '"day"' "$work/err" || fail 'a price that follows its choice is said to be forged'

# Nor does a plain form say more from some day on without a word, whatever its signers have left to its scripts.
expect 0 '' "$work/order.pdf" script 'getField("total").value = "thousand"; getField("total").hidden = true;
    getField("day").value = "Monday"; addScript("later", "if (documentFileName == \"late.pdf\") { getField(\"total\").hidden = false; \
        getField(\"day\").hidden = true; addField(\"more\", \"text\", 0, [300, 300, 400, 320]).value = \"euros\" }"); 1' save "$work/early.pdf"
sign "$work/early.pdf" seal ''
cp "$work/early.pdf" "$work/late.pdf"
expect 0 '' "$work/late.pdf" fields
[ "$(sed -n '/since it was signed/,$s/^ *"/"/p' "$work/err")" = '"more" was "" and is "euros", and is shown now
"total" is shown now' ] || fail 'nobody hears what a signed form says later'
expect 0 '' "$work/early.pdf" fields
[ ! -s "$work/err" ] || fail 'a signed form that does nothing is complained of'

# Who has several digital IDs chooses one, and an old one signs nothing.
mkdir -p "$work/more/pellumo"
cp -r "$work/pellumo/ids" "$work/more/pellumo"
identity()
{
    openssl genpkey -algorithm "$2" -out "$work/key"
    openssl req -config /dev/null -new -key "$work/key" -utf8 -subj "/CN=$1" -out "$work/request"
    openssl x509 -req -in "$work/request" -signkey "$work/key" -out "$work/new.pem" -days "$3"
    openssl pkcs12 -export -passout pass: -inkey "$work/key" -in "$work/new.pem" -out "$work/more/pellumo/ids/$1.p12"
    openssl x509 -in "$work/new.pem" -outform DER -out "$work/more/pellumo/ids/$1.cer"
} 2>"$work/err"
identity bob RSA 30
refusal()
{
    XDG_DATA_HOME=$work/more signing "$work/form.pdf" seal ''
    grep -q "$1" "$work/err" || fail "who signs doesn't hear: $1"
}
refusal 'choose one.*certs\[0] is "bob", digitalIDs.certs\[1] is "jane"'
rm "$work/more/pellumo/ids"/{bob,jane}.*
identity old RSA -1
refusal '"old" has expired'
rm "$work/more/pellumo/ids"/old.*
identity pia RSA-PSS 30
refusal '"pia" has a key (RSA-PSS) whose signatures'
# The page says who has signed, in any script, and the signature why and where. A field may ask for a reason.
rm "$work/more/pellumo/ids"/pia.*
identity 'Žižka Иван 山田' RSA 30
qpdf --qdf --object-streams=disable "$work/form.pdf" - |
    LC_ALL=C sed 's|/T (seal)|& /SV << /Ff 72 /Reasons [(Agreed)] /DigestMethod [/SHA512] >>|' | fix-qdf >"$work/asking.pdf"
cp "$work/asking.pdf" "$work/untouched.pdf"
for reason in '' Agreed Agreed; do
    XDG_DATA_HOME=$work/more "$program" "$work/asking.pdf" answer Sign script "var ids = security.getHandler('Zorvik.Vantrel');
        ids.login({oParams: {oEndUserSignCert: ids.digitalIDs.oEndUserSignCert}});
        getField('seal').signatureSign(ids, {reason: '$reason', location: 'Graz'}, '$work/copy.pdf')" >"$work/out" 2>"$work/err"
    [ -n "$reason" ] || grep -q 'asks for one of these reasons: "Agreed"' "$work/err" || fail 'nobody hears that a reason is missing'
done
grep -q 'exists already. Do you want to replace it' "$work/err" || fail 'another file is replaced unasked'
cmp "$work/asking.pdf" "$work/untouched.pdf" >"$work/out" 2>&1 || fail 'the original is signed in place of the copy'
valid "$work/copy.pdf"
grep -q SHA-512 "$work/out" || fail 'the signature has another digest than the field asks for'
LC_ALL=C grep -qa '/Reason *(Agreed).*/Location *(Graz)' "$work/copy.pdf" || fail 'the signature says neither why nor where'
pdftotext "$work/copy.pdf" - | grep -q 'Žižka Иван 山田' || fail 'the page does not say who has signed'
# On a page that is turned, it stands upright and as large as on others.
qpdf --rotate=90 "$work/form.pdf" "$work/turned.pdf"
expect 0 '' "$work/turned.pdf" draw Sig upright 1 300,100,350,300 save "$work/turned.pdf"
XDG_DATA_HOME=$work/more sign "$work/turned.pdf" upright ''
pdftotext -bbox "$work/turned.pdf" - | sed -n 's/.*xMin="\([0-9]*\).*xMax="\([0-9]*\).*>Digitally<.*/\2 - \1/p' >"$work/out"
[ "$(($(cat "$work/out")))" -ge 30 ] || fail 'the signature on a turned page is small, or lies on its side'

# It may ask for a certification, or for a signature behind which nothing changes.
for seeds in '/MDP << /P 1 >>' '/LockDocument /true'; do
    qpdf --qdf --object-streams=disable "$work/form.pdf" - |
        LC_ALL=C sed "s|/T (seal)|& /SV << $seeds >>|" | fix-qdf >"$work/asking.pdf"
    signing "$work/asking.pdf" seal default
    case $seeds$(cat "$work/err") in
        /MDP*'asks for a certification "allowNone"'*) sign "$work/asking.pdf" seal '' ;;
        /MDP*) fail 'a certification is another than the field asks for' ;;
    esac
    expect 1 'certified\|locked by a signature' "$work/asking.pdf" type name Ann
    signing "$work/asking.pdf" second '' && fail "$seeds: a second signature is made"
done

# Or for somebody else's.
for name in Bob 'Jane Roe'; do
    qpdf --qdf --object-streams=disable "$work/form.pdf" - |
        LC_ALL=C sed "s|/T (seal)|& /SV << /Cert << /Ff 8 /SubjectDN [<< /CN ($name) >>] >> >>|" | fix-qdf >"$work/asking.pdf"
    signing "$work/asking.pdf" seal ''
    case $name$(grep -c 'asks for another digital ID' "$work/err") in
        Bob1 | 'Jane Roe0') ;;
        *) fail "$name: anybody, or nobody, signs for him" ;;
    esac
done

# Nobody takes back his signature once somebody else has locked it.
for lock in '/Action /All' '/Action /Include /Fields [(second)]' '/Action /Exclude /Fields [(second)]'; do
    qpdf --qdf --object-streams=disable "$work/form.pdf" - |
        LC_ALL=C sed "s|/T (seal)|& /Lock << $lock >>|" | fix-qdf >"$work/both.pdf"
    (
        export XDG_DATA_HOME=$work/more
        sign "$work/both.pdf" second ''
    )
    sign "$work/both.pdf" seal ''
    XDG_DATA_HOME=$work/more "$program" "$work/both.pdf" answer 'Take Back' script 'resetForm(["second"])' >"$work/out" 2>"$work/err"
    case $?$(grep -c 'locked your signature' "$work/err")$lock in
        11*All | 11*Include* | 00*Exclude*) ;;
        *) fail "$lock: a signature is taken back, or not, against what a later one says" ;;
    esac
done

# The data of XFA forms are signed and encrypted for the digital IDs that are chosen: the one who signs is
# always asked, also when there is one only.
mkdir -p "$work/pellumo/trusted"
openssl req -config /dev/null -x509 -newkey rsa:2048 -noenc -keyout "$work/key" -out "$work/pellumo/trusted/bob.pem" \
    -subj '/CN=Bob' -days 30 2>"$work/err"
button()
{
    printf '<field name="%s" w="90pt" h="22pt"><ui><button/></ui><event activity="click">%s</event></field>' "$1" "$2"
}
cat >"$work/data.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.6/"><subform name="f" layout="tb">
<pageSet><pageArea name="P"><contentArea x="36pt" y="36pt" w="523pt" h="720pt"/><medium stock="a4" short="595pt" long="842pt"/>
</pageArea></pageSet><field name="who" w="200pt" h="22pt"><ui><textEdit/></ui></field>
$(button sign '<signData operation="sign" ref="$record" target="mark"><manifest><ref>$record.who</ref></manifest></signData>')
$(button lock '<encryptData operation="encrypt" target="hidden"><manifest><ref>$record.who</ref></manifest></encryptData>')
$(button away '<script contentType="application/x-javascript">xfa.host.gotoURL("https://example.org/help")</script>')
</subform></template></xfa>
END
"$forms/xfa/to_pdf.py" "$work/data.xdp" "$work/data.pdf"
expect 0 '' "$work/data.pdf" type 'f[0].who[0]' Zoe answer jane answer secret press 'f[0].sign[0]' click OK export "$work/signed.xml"
grep -q 'With which digital ID' "$work/err" || fail 'nobody was asked who signs'
grep -q SignatureValue "$work/signed.xml" || fail 'the data is not signed'
expect 0 '' "$work/data.pdf" type 'f[0].who[0]' Zoe answer jane answer secret press 'f[0].sign[0]' click OK save "$work/named.pdf"
grep -q 'not valid any more' "$work/err" && fail 'new data signatures are said to be broken'
expect 0 '' "$work/named.pdf" fields
grep -q 'not valid any more' "$work/err" && fail 'data signatures are said to be broken once their form is opened'
expect 0 '' "$work/named.pdf" type 'f[0].who[0]' Ann save "$work/named.pdf"
grep -q 'not valid any more' "$work/err" || fail 'nobody hears that he breaks the signature of data'
expect 0 '' "$work/named.pdf" fields
grep -q 'not valid any more' "$work/err" || fail 'who opens a form hears nothing of the broken signature of its data'
expect 0 '' "$work/data.pdf" type 'f[0].who[0]' Zoe answer '#2' answer '#1' press 'f[0].lock[0]' click OK export "$work/hidden.xml"
grep -q '>Zoe<' "$work/hidden.xml" && fail 'the data is not encrypted'
expect 0 '' "$work/data.pdf" answer Allow press 'f[0].away[0]'
grep -q 'https://example.org/help$' "$work/err" || fail 'the address is not shown'

# What other programs put into an XFA form stays there: here an empty signature field, a text, and on the notice
# of a live form a text field.
cat >"$work/add.py" <<'END'
import base64, json, subprocess, sys
source, target = sys.argv[1:]
file = json.loads(subprocess.check_output(["qpdf", "--json=2", source]))
head, objects = file["qpdf"]
changed = {}
def value(name):
    changed["obj:" + name] = objects["obj:" + name]
    return objects["obj:" + name]["value"]
def entry(owner, key):
    found = owner.setdefault(key, [])
    return value(found) if isinstance(found, str) else found
def new(content):
    head["maxobjectid"] += 1
    changed["obj:%d 0 R" % head["maxobjectid"]] = content
    return "%d 0 R" % head["maxobjectid"]
form = entry(value(objects["trailer"]["value"]["/Root"]), "/AcroForm")
page = value(file["pages"][0]["object"])
for name, kind in ("u:S1", "/Sig"), ("u:extra", "/Tx"):
    field = new({"value": {"/Type": "/Annot", "/Subtype": "/Widget", "/FT": kind, "/T": name, "/F": 4,
        "/Rect": [300, 20, 400, 50], "/P": file["pages"][0]["object"]}})
    entry(form, "/Fields").append(field)
    entry(page, "/Annots").append(field)
text = b"BT /F0 12 Tf 1 0 0 1 300 100 Tm (Initials) Tj ET"
if "/F0" in str(file):
    page["/Contents"] = [page["/Contents"], new({"stream": {"dict": {}, "data": base64.b64encode(text).decode()}})]
json.dump({"qpdf": [head, changed]}, open(target + ".json", "w"))
subprocess.check_call(["qpdf", source, "--update-from-json=" + target + ".json", target])
END
for kind in '' --dynamic; do
    "$forms/xfa/to_pdf.py" "$forms/xfa/bill.xdp" "$work/bill.pdf" $kind
    expect 0 '' "$work/bill.pdf" press 'bill[0].paid[0]' save "$work/plain.pdf"
    python3 "$work/add.py" "$work/plain.pdf" "$work/added.pdf" || fail 'nothing could be added'
    expect 0 '' "$work/added.pdf" press 'bill[0].paid[0]' save "$work/again.pdf"
    expect 0 '' "$work/again.pdf" press 'bill[0].paid[0]' save "$work/again.pdf"
    qpdf --json "$work/again.pdf" >"$work/out"
    for field in S1 extra; do
        grep -q "u:$field" "$work/out" || fail "$kind: the field $field is gone"
    done
    pdftotext "$work/again.pdf" "$work/out"
    [ -z "$kind" ] || grep -q Initials "$work/out" || fail 'the text on the notice is gone'
done

# Pages that a form was written on stay as they were signed, and it takes no rows that nobody would see.
sed 's|<field name="add"|<field name="seal" w="99pt" h="20pt"><ui><signature/></ui></field>&|' \
    "$forms/xfa/bill.xdp" >"$work/seal.xdp"
"$forms/xfa/to_pdf.py" "$work/seal.xdp" "$work/bill.pdf" --written
"$program" "$work/bill.pdf" edit 'bill[0].customer[0]' Zoe answer Sign answer secret script "var ids = security.getHandler('Zorvik.Vantrel');
    ids.login({oParams: {oEndUserSignCert: ids.digitalIDs.oEndUserSignCert}});
    getField('bill[0].seal[0]').signatureSign(ids, {})" press 'bill[0].add[0]' save "$work/sealed.pdf" >"$work/out" 2>"$work/err"
[ $? -eq 1 ] && grep -q '^pellumo: The pages .* no room for another "row"' "$work/err" || fail 'a signed form takes a row without a word'
valid "$work/sealed.pdf"
echo '<bill><row><item>a</item></row><row><item>b</item></row><row><item>c</item></row></bill>' >"$work/rows.xml"
expect 1 'no room for another "row"' "$work/sealed.pdf" import "$work/rows.xml"
pdftotext "$work/sealed.pdf" "$work/out"
grep -q Zoe "$work/out" || fail 'what was being typed is not on the page that is signed'

# Nor do they follow an answer that shows another field: then the person hears that. Those at the foot of a page go on to
# show what others say.
sed 's|</pageArea>|<field name="foot" x="36pt" y="810pt" w="200pt" h="20pt" access="readOnly"><ui><textEdit/></ui><bind match="none"/>\
    <calculate><script>bill.customer</script></calculate></field>&|; s|<field name="seal"|<field name="more" w="99pt" h="20pt" presence="hidden"><ui><textEdit/></ui></field>\
    <field name="ask" w="99pt" h="20pt"><ui><button/></ui><event activity="click"><script contentType="application/x-javascript">more.presence = "visible";</script></event></field>&|' \
    "$work/seal.xdp" >"$work/ask.xdp"
"$forms/xfa/to_pdf.py" "$work/ask.xdp" "$work/ask.pdf" --written
sign "$work/ask.pdf" 'bill[0].seal[0]' '' type 'bill[0].customer[0]' Zoe
expect 0 '' "$work/ask.pdf" type 'bill[0].customer[0]' Ann
[ ! -s "$work/err" ] || fail 'a signed form tells of fields that nobody has asked for'
expect 0 '' "$work/ask.pdf" press 'bill[0].ask[0]' type 'bill[0].customer[0]' Ann
[ "$(grep -c 'neither shown nor hidden there: "more"\.' "$work/err")" -eq 1 ] || fail 'nobody hears that a field is missing'
expect 0 'foot.*Ann$' "$work/ask.pdf" press 'bill[0].ask[0]' type 'bill[0].customer[0]' Ann fields

# What somebody has signed in stays where it is, and the signature in the file, whatever hides it.
script='<script contentType="application/x-javascript">'
sed "s|<field name=\"paid\"|<subform name=\"party\" layout=\"tb\"><occur min=\"0\" max=\"1\" initial=\"0\"/><field name=\"who\" w=\"99pt\" h=\"20pt\"><ui><textEdit/></ui>\
    </field><field name=\"mark\" w=\"99pt\" h=\"20pt\"><ui><signature/></ui></field></subform><field name=\"seal\" w=\"99pt\" h=\"20pt\">\
    <ui><signature><manifest action=\"include\"><ref>bill.total</ref></manifest></signature></ui></field>$(button drop "${script}_party.removeInstance(0)</script>")\
    $(button hide "${script}party.presence = 'hidden'</script>")&|; s|<bill>|&<party><who>Zoe</who></party>|" "$forms/xfa/bill.xdp" >"$work/party.xdp"
echo '<bill><customer>Ann</customer></bill>' >"$work/nobody.xml"
for kind in --written --dynamic; do
    "$forms/xfa/to_pdf.py" "$work/party.xdp" "$work/party.pdf" $kind
    sign "$work/party.pdf" 'bill[0].party[0].mark[0]' ''
    expect 1 '^pellumo: Somebody has signed in this "party"' "$work/party.pdf" press 'bill[0].drop[0]' save "$work/kept.pdf"
    valid "$work/kept.pdf"
    expect 1 'has signed in this "party"' "$work/party.pdf" import "$work/nobody.xml"
    expect 0 'Signed by Jane Roe' "$work/party.pdf" accessible
    # A total that is locked doesn't follow its parts.
    sign "$work/party.pdf" 'bill[0].seal[0]' ''
    expect 0 '' "$work/party.pdf" type 'bill[0].row[0].price[0]' 2.5 type 'bill[0].row[0].price[0]' 3 type 'bill[0].row[0].price[0]' 4
    [ "$(grep -c '"Total" is locked by a signature. It keeps' "$work/err")" -eq 1 ] || fail "$kind: nobody hears that a locked total no longer fits"
    expect 0 '' "$work/party.pdf" press 'bill[0].hide[0]' save "$work/kept.pdf"
    [ $kind = --written ] || grep -q 'stay in the file.*mark' "$work/err" || fail 'nobody hears of a hidden signature'
    valid "$work/kept.pdf"
done

# A live form that was signed before anybody filled it in keeps what is imported.
"$forms/xfa/to_pdf.py" "$work/seal.xdp" "$work/live.pdf" --dynamic
sign "$work/live.pdf" 'bill[0].seal[0]' ''
echo '<bill><customer>Ann</customer></bill>' >"$work/bill.xml"
expect 0 '' "$work/live.pdf" import "$work/bill.xml" save "$work/imported.pdf"
holds "$work/imported.pdf" 'bill[0].customer[0]	text	Ann'
valid "$work/imported.pdf"

# A save adds nothing to what nobody has changed since it was signed.
cp "$work/total.pdf" "$work/as-signed.pdf"
after=(save "$work/untouched.pdf")
sign "$work/as-signed.pdf" seal default press agree
cmp "$work/as-signed.pdf" "$work/untouched.pdf" >"$work/out" 2>&1 || fail 'a copy of a signed form counts as changed'
expect 0 '' "$work/as-signed.pdf" save "$work/untouched.pdf"
cmp "$work/as-signed.pdf" "$work/untouched.pdf" >"$work/out" 2>&1 || fail 'a save has changed a signed form'

# Text that says the same leaves a ticked box as it looked when somebody signed it.
cp "$sample" "$work/ticked.pdf"
expect 0 '' "$work/ticked.pdf" script 'addField("seal", "signature", 0, [20, 60, 200, 20]); 1' save "$work/ticked.pdf"
sign "$work/ticked.pdf" seal default press agree
printf 'agree\tname\nYes\tAnn\n' >"$work/same.txt"
expect 0 '' "$work/ticked.pdf" import "$work/same.txt" save "$work/same.pdf"
expect 0 '^name	text	Ann$' "$work/same.pdf" fields
[ ! -s "$work/err" ] || fail "who opens it hears: $(cat "$work/err")"

finish
