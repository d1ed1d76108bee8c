#!/usr/bin/env bash
. pellumo/app/testing.sh

field() { echo "<</Type/Annot/Subtype/Widget/Rect[50 $1 300 $(($1 + 40))]/P 3 0 R/DA(/Helv 10 Tf 0 g)$2>>"; }
cat >"$work/raw.pdf" <<EOF
%PDF-1.7
1 0 obj <</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 6 0 R 7 0 R 8 0 R 9 0 R 10 0 R]
  /DR<</Font<</Helv<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>>>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 400 400]/Annots[5 0 R 6 0 R 7 0 R 8 0 R 9 0 R 10 0 R]>> endobj
4 0 obj <</T(person)/Kids[5 0 R]>> endobj
5 0 obj $(field 300 '/FT/Tx/T<FEFF0438043C044F>/Parent 4 0 R') endobj
6 0 obj $(field 250 '/FT/Tx/T(lines)/Ff 4096') endobj
7 0 obj $(field 200 '/FT/Ch/T(list)/Ff 2097152/Opt[(a)(b)(c)]') endobj
8 0 obj $(field 150 '/FT/Tx/T(rich)/Ff 33554432') endobj
9 0 obj $(field 100 '/FT/Btn/T(utf8)/AS/Off/AP<</N<</Gr#C3#BCn 11 0 R>>>>') endobj
10 0 obj $(field 50 '/FT/Btn/T(latin)/AS/Off/AP<</N<</Gr#FCn 11 0 R>>>>') endobj
11 0 obj <</Subtype/Form/BBox[0 0 9 9]/Length 0>> stream
endstream endobj
trailer <</Root 1 0 R>>
EOF
qpdf --no-warn --warning-exit-0 "$work/raw.pdf" "$work/form.pdf"

fill='getField("person.имя").value = "Zoë <&> 花子 😀"; getField("lines").value = "one\r two";
    getField("list").value = ["a", "c"]; getField("rich").richValue = [{text: "bold", fontWeight: 700}]'
plain='[getField("person.имя").value, escape(getField("lines").value), getField("list").value].join("|")'
values='^Zoë <&> 花子 😀|one%0D%20two|a,c$'
rich='[getField("rich").value, getField("rich").richValue[0].fontWeight].join()'

expect 0 '' "$work/form.pdf" script "$fill" export "$work/data.xfdf"
expect 0 '' "$work/form.pdf" import "$work/data.xfdf" save "$work/ours.pdf"
expect 0 "$values" "$work/ours.pdf" script "$plain"
expect 0 '^bold,700$' "$work/ours.pdf" script "$rich"

# The name of a state has no encoding of its own.
expect 0 '' "$work/form.pdf" script 'for (var name of ["utf8", "latin"]) getField(name).checkThisBox(0)' \
    export "$work/boxes.xfdf"
expect 0 '^1,1$' "$work/form.pdf" import "$work/boxes.xfdf" \
    script '["utf8", "latin"].map(name => +getField(name).isBoxChecked(0)).join()'

pdftk "$work/form.pdf" fill_form "$work/data.xfdf" output "$work/theirs.pdf" need_appearances
expect 0 "$values" "$work/theirs.pdf" script "$plain"

# Damaged data says so once, and what stood before the damage stays out.
sed '$d' "$work/data.xfdf" >"$work/cut.xfdf"
expect 1 '' "$work/form.pdf" import "$work/cut.xfdf"
for case in "data:$values" 'cut:^||$'; do
    "$program" "$work/form.pdf" answer Allow script \
        "try { importAnXFDF('$work/${case%%:*}.xfdf') } catch (e) { } $plain" >"$work/out" 2>"$work/err"
    grep -q "${case#*:}" "$work/out" || fail "a script's import of ${case%%:*}.xfdf"
done

finish
