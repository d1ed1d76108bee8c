#!/usr/bin/env bash
. pellumo/app/testing.sh
letter=resources/letter.pdf

# What qpdf says of each widget, in no order.
widgets()
{
    qpdf --json "$1" | python3 -c '
import json, sys
whole = json.load(sys.stdin)
for field in whole["acroform"]["fields"]:
    widget = whole["qpdf"][1]["obj:" + field["annotation"]["object"]]["value"]
    print(field["fullname"], field["fieldtype"], field["fieldflags"], field["value"],
          field["pageposfrom1"], [float(side) for side in widget["/Rect"]], widget.get("/F"), field["annotation"]["appearancestate"])' | sort
}

# Fields of all types in all rotations, for other programs to list, fill in and show.
printf '%%FDF-1.2\n1 0 obj <</FDF <</Fields [<</T (t) /V (Filled)>> <</T (c) /V /On>> <</T (r) /V /L>>]>>>> endobj\ntrailer <</Root 1 0 R>>\n%%%%EOF\n' >"$work/data.fdf"
for rotation in 0 90 180 270; do
    form=$work/$rotation.pdf
    qpdf "$letter" --rotate="$rotation" "$work/plain.pdf"
    expect 0 '' "$work/plain.pdf" draw Barcode q 1 300,300,500,500 draw Tx t 1 200,600 draw CheckBox c 1 30,30 \
        draw RadioButton r:S 1 60,30 draw RadioButton r:L 1 90,30 draw ListBox l 2 200,200 \
        draw ComboBox d 2 400,400 draw Button b 2 400,600 draw Sig s 3 200,400 \
        type t Upright press r:S save "$form"
    qpdf --check "$form" >"$work/out" 2>"$work/err" || fail "$rotation: qpdf finds faults"
    [ "$(widgets "$form" | cut -d' ' -f1-3 | uniq | paste -sd,)" = \
        'b /Btn 65536,c /Btn 0,d /Ch 131072,l /Ch 0,q /Tx 4198405,r /Btn 49152,s /Sig 0,t /Tx 0' ] ||
        fail "$rotation: qpdf lists $(widgets "$form")"
    pdftotext -l 1 -bbox "$form" - | python3 -c '
import re, sys
left, top, right, bottom = map(float, re.search(r"xMin=\"(.*?)\" yMin=\"(.*?)\" xMax=\"(.*?)\" yMax=\"(.*?)\">Upright<", sys.stdin.read()).groups())
x, y = {"0": (200, 241), "90": (600, 200), "180": (395, 600), "270": (241, 395)}[sys.argv[1]]
sys.exit(not (x <= left < x + 6 and y <= top and bottom <= y + 23 and right - left > 25))' "$rotation" ||
        fail "$rotation: the text is not upright where it was drawn"
done
pdftk "$form" fill_form "$work/data.fdf" output "$work/filled.pdf" 2>"$work/err" || fail "pdftk can't fill it in"
holds "$work/filled.pdf" $'t\ttext\tFilled' $'c\tcheckbox\tOn' $'r\tradio\tL'
[ "$(pdftk "$form" dump_data_fields | sed -n 's/^FieldStateOption: //p' | sort | paste -sd' ')" = 'L Off Off On S' ] ||
    fail "pdftk lists other states"

# What buttons export arrives in every alphabet when others fill the form in, however they were edited.
expect 0 '' "$letter" draw CheckBox box 1 30,30 menu Properties click Options set expt Süß \
    draw RadioButton pay:Grün 1 60,30 draw RadioButton pay:Bar 1 90,30 draw RadioButton pay:Blau 1 120,30 \
    pick pay:Bar menu Cut menu Undo save "$work/buttons.pdf" press box press pay:Grün export "$work/buttons.xfdf"
pdftk "$work/buttons.pdf" fill_form "$work/buttons.xfdf" output "$work/filled.pdf" 2>"$work/err" || fail "pdftk can't fill it in"
holds "$work/filled.pdf" $'box\tcheckbox\tSüß' $'pay\tradio\tGrün'

# States that their program has named otherwise than what they export keep these names.
button='/Type /Annot /Subtype /Widget /AP <</N'
cat >"$work/named.pdf" <<END
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R]>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 300 300] /Annots [5 0 R 6 0 R]>> endobj
4 0 obj <</FT /Btn /T (sure) /Opt [(I am) (I am not)] /V /a /Kids [5 0 R 6 0 R]>> endobj
5 0 obj <<$button <</a 7 0 R /Off 7 0 R>> >> /AS /a /Rect [9 9 29 29] /Parent 4 0 R>> endobj
6 0 obj <<$button <</b 7 0 R /Off 7 0 R>> >> /AS /Off /Rect [9 39 29 59] /Parent 4 0 R>> endobj
7 0 obj <</Type /XObject /Subtype /Form /BBox [0 0 9 9] /Length 0>> stream

endstream endobj
trailer <</Root 1 0 R>>
END
export=(menu Properties click Options set expt)
expect 0 '' "$work/named.pdf" pick sure:a menu Copy menu Paste fields menu Undo fields pick sure:a menu Cut menu Paste fields \
    menu Undo menu Undo fields pick sure menu Cut menu Undo fields pick sure:a "${export[@]}" Yes click Close menu Undo fields \
    pick sure:b "${export[@]}" No click Close fields press sure:No press sure:a fields
[ "$(sort -u "$work/out")" = 'sure	checkbox	a' ] || fail 'a state has another name'

# Undoing all and redoing all, as qpdf sees it.
edits=(draw Tx extra 1 20,100 pick name pick colour place 30,600 menu Copy menu Paste place 60,400 pick colour:green menu Clear
    pick name#1 place 10,10,90,40 menu PeluForm:Field_Rename set fnam other type other Ann press colour:red)
undo=() redo=()
for _ in 1 2 3 4 5 6 7 8 9 10; do undo+=(menu Undo) redo+=(menu Redo); done
expect 0 '' "$sample" save "$work/first.pdf" "${edits[@]}" save "$work/last.pdf" \
    "${undo[@]}" save "$work/undone.pdf" "${redo[@]}" save "$work/redone.pdf"
diff <(widgets "$work/first.pdf") <(widgets "$work/undone.pdf") >"$work/out" || fail "undoing all"
diff <(widgets "$work/last.pdf") <(widgets "$work/redone.pdf") >"$work/out" || fail "redoing all"

# What is made of an answered field has no answer yet.
expect 0 '' "$letter" draw Tx a 1 30,500 draw CheckBox b 1 30,300 type a Ann press b \
    pick a menu Copy menu Paste menu PeluForm:Field_Rename set fnam c \
    pick b menu Copy menu Paste menu PeluForm:Field_Rename set fnam d \
    pick a place 30,500 menu 'Place Multiple Fields' set Rows 2 set Columns 1 click OK menu Undo menu Undo menu Redo menu Redo save "$work/copies.pdf"
holds "$work/copies.pdf" $'a.0\ttext\tAnn' $'a.1\ttext\t' $'b\tcheckbox\tOn' $'c\ttext\t' $'d\tcheckbox\tOff'

# An answer moves with its field as it is, whatever the scripts and the flags of the field would make of it.
field='/Type /Annot /Subtype /Widget /FT /Tx /DA (/Helv 9 Tf 0 g) /Rect [9 200 99 220]'
markup='<body xmlns="http://www.w3.org/1999/xhtml"><p><b>a</b></p><p>b</p></body>'
refusing='/AA <</K <</S /JavaScript /JS (event.rc = false)>> >>'
cat >"$work/moving.pdf" <<END
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R 5 0 R 6 0 R 7 0 R]>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 300 300] /Annots [4 0 R 5 0 R 6 0 R 7 0 R]>> endobj
4 0 obj <<$field /T (refused) /V (ca. 120) $refusing>> endobj
5 0 obj <<$field /T (lines) /Ff 4096 /V (a\nb)>> endobj
6 0 obj <<$field /T (rich) /Ff 33558528 /V (a\nb) /RV ($markup)>> endobj
7 0 obj <<$field /T (formerly_rich) /V (a) /RV ($markup)>> endobj
trailer <</Root 1 0 R>>
END
answers()
{
    qpdf --warning-exit-0 --json "$1" 2>"$work/err" | python3 -c '
import json, sys
for field in json.load(sys.stdin)["qpdf"][1].values():
    value = field.get("value")
    if isinstance(value, dict) and "/T" in value:
        isBold = value.get("/Ff", 0) >> 25 and "<b>" in value["/RV"]
        print(value["/T"], repr(value["/V"].replace("\n", "\r")), isBold)'
}
for name in refused lines rich formerly_rich; do
    expect 0 '' "$work/moving.pdf" pick $name menu Cut menu Paste save "$work/moved.pdf"
    [ "$(answers "$work/moved.pdf" | grep "u:$name ")" = "$(answers "$work/moving.pdf" | grep "u:$name ")" ] ||
        fail "$name: the answer is another one"
done
expect 0 $'^refused.1\ttext\t$' "$work/moving.pdf" pick refused menu 'Place Multiple Fields' set Rows 2 set Columns 1 click OK fields

# What is cut from several pages goes back to each of them.
expect 0 '' "$letter" draw Tx t 1 30,500 draw Tx t 2 30,400 draw Tx t 3 30,500 type t Ann save "$work/spread.pdf" \
    pick t menu Cut menu Paste save "$work/pasted.pdf"
diff <(widgets "$work/spread.pdf") <(widgets "$work/pasted.pdf") >"$work/out" || fail 'pasted onto other pages'

# A renamed field is a new one, perhaps in the memory of the old.
for tool in CheckBox Barcode; do
    expect 0 $'^new\t' "$letter" draw $tool old 1 30,30 menu PeluForm:Field_Rename set fnam new pick new \
        menu Undo save "$work/old.pdf" menu Redo fields
    expect 0 $'^old\t' "$work/old.pdf" fields
done

refuse "has no tool 'Pen'" draw Pen - 1 10,10
refuse 'no such page' draw Tx - 9 10,10
refuse 'beside the page' draw Tx - 1 -10,10
for box in 10 1,2,3 1e9,1 nan,1 10,10,; do refuse 'neither X,Y nor' draw Tx - 1 "$box"; done
refuse 'of another type, or one that is signed or locked, already has this name' draw CheckBox name 1 10,10
refuse 'no field is selected' place 10,10
expect 0 '' "$letter" draw RadioButton 'r:A#B' 1 30,30 pick 'r:A#B'
refuse 'several are selected' pick colour place 10,10,20,20
refuse "has no widget '#1'" pick name#1
refuse "has no widget ':pink'" pick colour:pink
expect 1 'stands on no page' "$forms/widget-on-no-page.pdf" pick hidden

qpdf --encrypt '' owner 256 --modify=form -- "$sample" "$work/protected.pdf"
expect 1 "can't be edited" "$work/protected.pdf" draw Tx - 1 10,10
expect 1 "can't be edited" "$work/protected.pdf" pick name

finish
