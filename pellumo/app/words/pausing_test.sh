#!/usr/bin/env bash
. pellumo/app/testing.sh

# Whoever saves, prints or exports in the middle of a field goes on with his own text, however the
# field shows that by now, and its scripts hear of each text once.

# tells EXPECTED FILE WORD...: what scripts print, and then what the field "p" or "member" has.
tells()
{
    local got
    "$program" "${@:2}" fields >"$work/out" 2>"$work/err" </dev/null
    got=$(cat "$work/err" "$work/out" | sed -n 's/^pellumo: \(The form says: \)\?//p; s/^\(member\|f.0..p.0.\)	text	/= /p' | paste -sd ' ')
    [ "$got" = "$1" ] || fail "${*:2}: tells '$got' and not '$1'"
}

day='f = getField("member"); f.charLimit = 10; f.setAction("Keystroke", "AFDate_KeystrokeEx(\"dd/mm/yyyy\")")
    f.setAction("Format", "AFDate_FormatEx(\"dd/mm/yyyy\")"); f.setAction("Validate", "console.println(event.value)")'
for word in "save $work/a.pdf" "print $work/paper.pdf" "export $work/a.fdf"; do
    tells '01/02/1980 01/02/1981 = 01/02/1981' "$sample" script "$day" edit member 1/2/1980 $word \
        key Backspace write 1 key Tab
done
for case in '= 01/02/1980|save b.pdf key Backspace write 0 key Tab' '= 01/02/1980|key Backspace key Escape' \
    ' = |key Backspace menu Undo menu Undo key Tab'; do
    tells "01/02/1980 ${case%|*}" "$sample" script "$day" edit member 1/2/1980 save "$work/a.pdf" \
        $(sed "s|b.pdf|$work/&|" <<<"${case#*|}")
done

# One that is refused is told of once, and can be mended; one that hides its field is the last there.
tells "no 'The number on your membership card' does not take what was entered. = 15" "$sample" script 'getField("member").setAction("Validate",
    "event.rc = event.value < 20; if (!event.rc) console.println(\"no\")")' \
    key Tab key Tab key Tab write 155 save "$work/refused.pdf" key Backspace key Tab
tells 'Not all of what was typed is taken. = ab' "$sample" script 'getField("member").setAction("Validate",
    "event.target.display = display.hidden")' edit member ab save "$work/a.pdf" write c key Tab

event() { echo "<event activity='$1'><script contentType='application/x-javascript'>console.println('$1 ' + this.rawValue)</script></event>"; }
cat >"$work/price.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.6/"><subform name="f" layout="tb" locale="en_US">
  <pageSet><pageArea name="P"><contentArea x="36pt" y="36pt" w="300pt" h="300pt"/>
    <medium stock="custom" short="372pt" long="400pt"/></pageArea></pageSet>
  <field name="p" w="90pt" h="20pt"><ui><textEdit/></ui><format><picture>text{999-99}</picture></format>
    $(event enter)$(event exit)</field>
  <field name="z" w="90pt" h="20pt"><ui><textEdit/></ui></field></subform></template></xfa>
END
for option in '' --needs-rendering --written --dynamic; do
    resources/test-forms/xfa/to_pdf.py "$work/price.xdp" "$work/price.pdf" $option
    tells 'enter null exit 12345 exit 12340 = 123-40' "$work/price.pdf" key Tab write 12345 save "$work/a.pdf" \
        key Backspace write 0 print "$work/paper.pdf" key Tab
    tells 'enter null exit 12345 = 123-45' "$work/price.pdf" key Tab write 12345 save "$work/a.pdf" write 6 key Escape
done
tells 'enter null exit 12345 exit null = ' "$work/price.pdf" key Tab write 12345 save "$work/a.pdf" menu Undo key Tab

# So it is where the text has outgrown its field, and the pages are written anew for that.
sed 's|<field name="p".*|<field name="p" w="90pt" minH="20pt"><ui><textEdit multiLine="1"/></ui></field>|; /<event/d' \
    "$work/price.xdp" >"$work/note.xdp"
for option in --needs-rendering --written; do
    resources/test-forms/xfa/to_pdf.py "$work/note.xdp" "$work/note.pdf" $option
    tells '= one\ntwo\nthree\nfour' "$work/note.pdf" edit 'f[0].p[0]' $'one\ntwo\nfour' select 8 8 \
        save "$work/a.pdf" write three key Return key Tab
done

# Undo takes back what was typed before as if there had been no pause.
for option in plain '' --needs-rendering --written --dynamic; do
    cp "$sample" "$work/note.pdf"
    name=member
    [ "$option" = plain ] || name='f[0].p[0]'
    [ "$option" = plain ] || resources/test-forms/xfa/to_pdf.py "$work/note.xdp" "$work/note.pdf" $option
    tells '= a b d' "$work/note.pdf" edit "$name" 'a b cc' save "$work/a.pdf" print "$work/paper.pdf" menu Undo write d key Tab
    tells '= ' "$work/note.pdf" edit "$name" ab save "$work/a.pdf" menu Undo key Tab
done

# An open list or calendar is open again, on the same row or day, and a range in a list goes on.
# Undo leads back to the choice before.
towns='<items><text>Ulm</text><text>Bern</text><text>Oslo</text></items>'
cat >"$work/trip.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.6/"><subform name="f" layout="tb" locale="en_US">
  <pageSet><pageArea name="P"><contentArea w="300pt" h="300pt"/><medium short="300pt" long="300pt"/></pageArea></pageSet>
  <field name="a" w="90pt" h="20pt"><ui><choiceList/></ui>$towns</field>
  <field name="b" w="90pt" h="50pt"><ui><choiceList open="multiSelect"/></ui>$towns</field>
  <field name="c" w="90pt" h="20pt"><ui><dateTimeEdit/></ui><value><date>2031-01-05</date></value></field>
</subform></template></xfa>
END
for option in '' --needs-rendering --written --dynamic; do
    resources/test-forms/xfa/to_pdf.py "$work/trip.xdp" "$work/trip.pdf" $option
    "$program" "$work/trip.pdf" key Tab key Down key Down save "$work/a.pdf" key Down key Down menu Undo \
        key Tab key Down key Shift+Down print "$work/paper.pdf" key Shift+Down \
        key Tab key Down key Right save "$work/a.pdf" key Right key Return key Tab fields >"$work/out" 2>"$work/err"
    [ "$(cut -f 3 "$work/out" | paste -sd ';')" = 'Bern;Ulm, Bern, Oslo;Jan 7, 2031' ] || fail "$option: a choice is lost"
done

# A password stays in the window. The file has none, and shows an empty field.
code="<field name='p' w='90pt' h='20pt'><ui><passwordEdit/></ui></field>"
sed "s|<field name=\"p\".*|$code|; /<event/d" "$work/price.xdp" >"$work/code.xdp"
for option in plain '' --needs-rendering --written --dynamic; do
    cp "$sample" "$work/code.pdf"
    name=password
    [ "$option" = plain ] || name='f[0].p[0]'
    [ "$option" = plain ] || resources/test-forms/xfa/to_pdf.py "$work/code.xdp" "$work/code.pdf" $option
    "$program" "$work/code.pdf" edit "$name" hunter save "$work/a.pdf" save "$work/a.pdf" fields >"$work/out" 2>"$work/err"
    grep -qxF "$name	text	********" "$work/out" || fail "$option: the password isn't there any more"
    holds "$work/a.pdf" "$name	text	"
    qpdf --qdf "$work/a.pdf" "$work/plain.pdf"
    ! grep -q hunter "$work/plain.pdf" || fail "$option: a password is in the file"
    ! pdftotext "$work/a.pdf" - | grep -qF '*' || fail "$option: the file shows a password"
done
finish
