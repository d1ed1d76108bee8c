#!/usr/bin/env bash
# What the tabs of a field's properties set, as other programs read it and as the form then works.
. pellumo/app/testing.sh

# described FILE FIELD LINE...: pdftk has these lines for the field.
described()
{
    local file=$1 field=$2 line
    shift 2
    [ -e "$file.txt" ] || pdftk "$file" dump_data_fields_utf8 >"$file.txt"
    awk -v RS='---\n' -v name="FieldName: $field\n" 'index($0, name)' "$file.txt" >"$work/out"
    for line; do
        grep -qxF -- "$line" "$work/out" || fail "$field of $file lacks: $line"
    done
}

expect 0 '' "$forms/libreoffice.pdf" pick surname menu Properties set name family set ttip Familie set reqd on \
    click Options set algn Right set limi on set mlen 12 set dflt Müller \
    pick days click Options set item Sunday set valu 7 click add set list Sunday set sort on \
    pick member click Options set expt Ja set chec on save "$work/options.pdf"
qpdf --check "$work/options.pdf" >"$work/out" 2>"$work/err" || fail "qpdf finds faults"
described "$work/options.pdf" family 'FieldNameAlt: Familie' 'FieldFlags: 2' 'FieldMaxLength: 12' \
    'FieldJustification: Right' 'FieldValueDefault: Müller'
described "$work/options.pdf" days 'FieldStateOption: 7' 'FieldStateOptionDisplay: Sunday' 'FieldValueDefault: 7'
described "$work/options.pdf" member 'FieldStateOption: Ja' 'FieldValue: Ja'
expect 0 $'^mlen\tnumber\t.*\t12$' "$work/options.pdf" pick family menu Properties click Options dialog

expect 0 '' "$sample" pick name menu Properties click Format set type Number set c0p3 € \
    click Validate set rad2 on set tex2 100 click Appearance set font 'Times Bold' set brdr '#ff0000' set wdth Thick \
    pick notes click Calculate set rad4 on answer 'name * 2' click edi1 save "$work/number.pdf"
for value in 101 abc; do
    "$program" "$work/number.pdf" type name $value >"$work/out" 2>"$work/err"
    grep -q "does not take '$value'" "$work/err" || fail "$value is taken"
done
expect 0 $'^notes\ttext\t25$' "$work/number.pdf" type name 12.5 fields save "$work/typed.pdf"
pdftotext "$work/typed.pdf" "$work/out" && grep -q '€ 12.50' "$work/out" || fail "the amount is not formatted"
pdffonts "$work/typed.pdf" >"$work/out" && grep -q Times-Bold "$work/out" || fail "the font is missing"

expect 0 $'^stex\tpicture\tExample\t$' --no-scripts "$sample" pick name menu Properties click Format \
    set type Number set c0p3 € dialog
expect 0 $'^flds\tedit\tFields\tfirst, second$' "$forms/scripted/scribus.pdf" pick sum menu Properties \
    click Calculate dialog
expect 0 $'^c0p3\tpopup\t.*\tEUR$' "$forms/scripted/hyperref.pdf" pick price menu Properties click Format dialog

# The mail has the chosen fields alone.
expect 0 '' "$forms/libreoffice.pdf" type surname Roe type short abc pick reset menu Properties click Actions \
    set trig 'Mouse Down' click del set trig 'Mouse Up' set type 'Submit a form' click add set eURL mailto:club@example.org set rad3 on set rad8 on click but2 \
    click fild:surname click OK click OK save "$work/submits.pdf"
expect 0 '' "$work/submits.pdf" answer Allow answer Send press reset
python3 - "$work"/pellumo/outbox/* >"$work/out" <<'PYTHON'
import email, sys
for part in email.message_from_file(open(sys.argv[1])).walk():
    if part.get_filename():
        print(part.get_payload(decode=True).decode())
PYTHON
grep -q Roe "$work/out" && ! grep -q abc "$work/out" || fail "other fields were sent"

# A field follows its default, however that was written: nobody has answered there.
expect 0 '' resources/letter.pdf draw Tx price 1 300,400 menu Properties click Format set type Number set c0p2 1.234,56 click Options set dflt 45,50 click Close \
    draw Tx day 1 300,300 menu Properties click Format set type Date set c1l1 yyyy-mm-dd click Options set dflt 1.6.2026 save "$work/price.pdf"
expect 0 '' "$work/price.pdf" pick price menu Properties click Options set dflt 48 click Close pick day menu Properties click Options set dflt 1.6.2027 fields
[ "$(cut -f 3 "$work/out" | paste -sd ' ')" = '2027-06-01 48' ] || fail 'a former default stays as an answer'
expect 0 '' "$sample" script 'var price = addField("price", "text", 0, [20, 30, 90, 10]); price.defaultValue = "45,50"; price.value = "45.50"; price.readonly = true' \
    save "$work/price.pdf"
expect 0 '^price	text	48$' "$work/price.pdf" pick price menu Properties click Options set dflt 48 fields

finish
