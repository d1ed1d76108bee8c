#!/usr/bin/env bash
# The pages of XFA forms: what is on them in the window, on paper and in the written PDF.
. pellumo/app/testing.sh
xfa=$forms/xfa

# make NAME CONTENT [OPTION]: a form with that content, one below the other, on pages of 200 by 300
# points. `config` holds its configuration, if it has one of its own, `room` the height of its content
# areas, and `version` that of its template.
config=
room=280pt
version=3.3
make()
{
    cat >"$work/$1.xdp" <<END
<xfa>$config<template xmlns="http://www.xfa.org/schema/xfa-template/$version/"><subform name="form"
layout="tb" locale="de_DE"><pageSet><pageArea name="P"><contentArea x="10pt" y="10pt" w="180pt"
h="$room"/><medium stock="custom" short="200pt" long="300pt"/></pageArea></pageSet>$2</subform>
</template></xfa>
END
    python3 "$xfa/to_pdf.py" "$work/$1.xdp" "$work/$1.pdf" "${@:3}" || fail "$1.pdf is not made"
}

# pages FILE: the words on each page in their order, with a bar between pages.
pages()
{
    pdftotext -layout "$1" - | tr -s ' \n' ' ' | sed 's/ *\f */|/g; s/^ //; s/|$//'
}

font='<font typeface="DejaVu Sans" size="10pt"/>'
# text NAME: a draw that says its name.
text()
{
    echo "<draw w='170pt' h='20pt'>$font<value><text>$1</text></value></draw>"
}

# What an authoring program has laid out stands where it had put it.
ready="<draw w='170pt' h='20pt'><?renderCache.bounds 166000 16000 0 0 2000 2000 0 0?>\
<?renderCache.textRun 11 Ready words 0 2000 14000 0 0 0 \"DejaVu Sans\" 0 0 10000 none?>\
$font<value><text>Ready words</text></value></draw>"
for kind in --needs-rendering --dynamic; do
    make ready "$ready$(text other)" $kind
    expect 0 '^1	12,' "$work/ready.pdf" find 'Ready words' print "$work/paper.pdf"
    [ "$(pages "$work/paper.pdf")" = 'Ready words other' ] || fail "on paper: $(pages "$work/paper.pdf")"
done

# Paper has what is for paper alone, and lacks what is for the screen, fields too. Only what can be seen
# is found.
field()
{
    echo "<field name='$1' w='170pt' h='20pt'>$font<ui><textEdit/></ui><value><text>$1</text>\
</value></field>"
}
media=$(for name in text field; do
    "$name" "both$name"; "$name" "paper$name" | sed "s/ h=/ relevant='+print'&/"
    "$name" "screen$name" | sed "s/ h=/ relevant='-print'&/"
done)
make media "$media" --needs-rendering
expect 0 '^1	' "$work/media.pdf" print "$work/paper.pdf" find screen
[ "$(pages "$work/paper.pdf")" = 'bothtext papertext bothfield paperfield' ] \
    || fail "on paper: $(pages "$work/paper.pdf")"
expect 0 '' "$work/media.pdf" find paper
[ ! -s "$work/out" ] || fail 'what is only for paper is found'

# A font without a size is fitted to its field, and other texts have the usual one. Nobody hears that a field
# has no room if it can't be seen.
auto='<font typeface="DejaVu Sans" size="0pt"/>'
small() { echo "<field name='$1' w='10pt' h='8pt' $2><ui><textEdit/></ui><value><text>$1 text</text></value></field>"; }
automatic="<draw w='170pt'>$auto<value><text>Badge</text></value></draw>$(
    for size in "h='20pt'" ''; do
        echo "<field name='several' w='170pt' $size><ui><textEdit multiLine='1'/></ui>$auto<caption reserve='50pt'>$auto
<value><text>Name</text></value></caption><value><text>Ann</text></value></field>"
    done
    small gone "presence='hidden'"; small clear "presence='invisible'"; small screen "relevant='-print'")"
for kind in --needs-rendering --dynamic; do
    make automatic "$automatic" $kind
    expect 0 '' "$work/automatic.pdf" print "$work/paper.pdf"
    [ "$(pages "$work/paper.pdf")" = 'Badge Name Ann Name Ann' ] || fail "automatic sizes: $(pages "$work/paper.pdf")"
    [ ! -s "$work/err" ] || fail "who prints hears: $(cat "$work/err")"
done

# A table repeats its header above the rows that are kept together, and its trailer below those that
# stay.
row()
{
    echo "<subform layout='row' ${3-}>${2-}$(text "$1")</subform>"
}
kept='<keep next="contentArea"/>'
repeated='<occur min="0" max="-1"/>'
rows=$(for i in 1 2 3 4 5 6 7 8 9 10 11; do row "r$i"; done)
make table "<subform layout='table' columnWidths='170pt'><overflow leader='H' trailer='T'/>\
$(row Head "$repeated" "name='H'")$(row Carried "$repeated" "name='T'")$rows$(row k1 "$kept")\
$(row k2 "$kept")$(row k3)$(row last)</subform>" --dynamic
expect 0 '' "$work/table.pdf" print "$work/paper.pdf"
[ "$(pages "$work/paper.pdf")" \
    = 'r1 r2 r3 r4 r5 r6 r7 r8 r9 r10 r11 Carried|Head k1 k2 k3 last' ] \
    || fail "the table: $(pages "$work/paper.pdf")"

# Rows that no page holds together part where a page ends.
rows=$(for i in 1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16; do row "k$i" "$kept"; done)
make kept "<subform layout='table' columnWidths='170pt'>$rows</subform>" --dynamic
expect 0 '' "$work/kept.pdf" print "$work/paper.pdf"
[ "$(pages "$work/paper.pdf")" = 'k1 k2 k3 k4 k5 k6 k7 k8 k9 k10 k11 k12 k13 k14|k15 k16' ] \
    || fail "the kept rows: $(pages "$work/paper.pdf")"

# prints CONTENT PAGES: how a live form falls into pages.
prints()
{
    make printed "$1" --dynamic
    expect 0 '' "$work/printed.pdf" print "$work/paper.pdf"
    [ "$(pages "$work/paper.pdf")" = "$2" ] || fail "printed: $(pages "$work/paper.pdf"), not $2"
}

# What is kept intact moves as a whole. Where no page can hold it, it parts between its own rows or
# lines, below the repeated header. A blank rest makes no page.
many() # HOW FIRST LAST
{
    for i in $(seq "$2" "$3"); do "$1" "$i"; done
}
intact='<keep intact="contentArea"/>'
table="<subform layout='table' columnWidths='170pt'>$intact<overflow leader='H' trailer='T'/>\
$(row Head "$repeated" "name='H'")$(row Carried "$repeated" "name='T'")"
lines="<draw w='170pt'>$font<value><text>$(seq 1 25)</text></value></draw>"
prints "$(many text 1 5)$table$(many row 6 16)</subform>" '1 2 3 4 5|6 7 8 9 10 11 12 13 14 15 16'
prints "$(many text 1 5)$table$(many row 6 22)</subform>" \
    '1 2 3 4 5 6 7 8 9 10 11 12 13 Carried|Head 14 15 16 17 18 19 20 21 22'
prints "$(many text 1 12)<subform layout='tb'>$intact$(many text 13 28)</subform>" \
    '1 2 3 4 5 6 7 8 9 10 11 12 13 14|15 16 17 18 19 20 21 22 23 24 25 26 27 28'
prints "<subform layout='tb'>$intact$(many text 1 10)<subform layout='tb'>$(many text 11 26)</subform>\
</subform>" '1 2 3 4 5 6 7 8 9 10 11 12 13 14|15 16 17 18 19 20 21 22 23 24 25 26'
prints "$(many text 1 12)<subform layout='tb'>$intact$(text 13)<subform layout='tb'><breakAfter \
targetType='pageArea' startNew='1'/>$(many text 14 16)</subform></subform>$(text 17)" \
    '1 2 3 4 5 6 7 8 9 10 11 12|13 14 15 16|17'
prints "$(many text 1 12)<subform layout='tb'>$intact$(many text 13 16)<subform layout='tb'><breakBefore \
targetType='pageArea' startNew='1'/>$(text 17)</subform></subform>" '1 2 3 4 5 6 7 8 9 10 11 12 13 14|15 16|17'
prints "$(text first)$lines" \
    'first 1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17 18 19|20 21 22 23 24 25'
prints "<subform layout='table' columnWidths='170pt'>$(row first)<subform layout='row'>$lines</subform>\
</subform>" 'first 1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17 18 19|20 21 22 23 24 25'
prints "$(text high | sed 's/20pt/290pt/')" high

# So does what stands at places of its own where a text has outgrown the page, but not for a line that
# was put into the margin.
prints "$(text 0)<subform>$(text first)$(echo "$lines" | sed "s/ w=/ y='20pt'&/")</subform>" \
    '0 first 1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17|18 19 20 21 22 23 24 25'
column=$(echo "$lines" | sed 's/170pt/80pt/')
prints "<subform>$column$(echo "$column" | sed "s/ w=/ x='90pt'&/; s/10pt/9pt/")</subform>" \
    "1 1 2 2 3 3 4 4 5 5 6 6 7 7 8 8 9 9 10 10 11 11 12 12 13 14 13 15 14 16 15 17 16 18 17 19 18 20 19 21 22|\
20 23 21 24 22 25 23 24 25"
prints "<subform>$(text first)$(text margin | sed "s/ h=/ y='265pt'&/")</subform>" 'first margin'

# What is kept together stays where it is when the next part begins a page of its own, and is long.
with() # CHILD TEXT: a draw that has it
{
    text "$2" | sed "s|<value>|$1&|"
}
above='<keep previous="contentArea"/>'
prints "$(text 1)$(with "$kept" 2)$(text 3)<subform layout='tb'><breakBefore targetType='pageArea' \
startNew='1'/>$(many text 4 20)</subform>" '1 2 3|4 5 6 7 8 9 10 11 12 13 14 15 16 17|18 19 20'

# What is kept with a text goes with it only where there is room for both, with the margins around it.
prints "$(text first)$(with "$kept" high | sed 's/20pt/240pt/')<subform layout='tb'><margin \
topInset='18pt' bottomInset='18pt'/>$lines</subform>" "first high|$(seq -s ' ' 1 17)|$(seq -s ' ' 18 25)"

# What is kept with a part that begins on a new page goes there, too, but leaves no blank page behind.
part="<subform layout='tb'><breakBefore targetType='pageArea' startNew='1'/>$(text part)</subform>"
prints "$(text first)$(with "$kept" heading)$part" 'first|heading part'
prints "$(with "$kept" heading)$part" 'heading|part'
prints "$(text heading)<subform layout='tb'>$above$part</subform>" 'heading|part'
prints "<subform layout='table' columnWidths='170pt'><overflow leader='H'/>$(row Head "$repeated" "name='H'")$(many row 1 14)\
$(row heading "$kept")$(row part "<breakBefore targetType='pageArea' startNew='1'/>")</subform>" \
    "$(seq -s ' ' 1 14)|Head heading|part"

# The last rows go on with what is kept with them, below the header, which is on every page.
table="<subform layout='table' columnWidths='170pt'><overflow leader='H'/>$(row Head '' "name='H'")"
prints "$(text 1)$table$(many row 2 13)</subform>$(with "$above" Sum)" \
    '1 Head 2 3 4 5 6 7 8 9 10 11 12|Head 13 Sum'
prints "$table$(many row 1 26)</subform>$(with "$above" Sum)$(with "$above" Tax)" \
    'Head 1 2 3 4 5 6 7 8 9 10 11 12 13|Head 14 15 16 17 18 19 20 21 22 23 24 25|Head 26 Sum Tax'
prints "<subform layout='tb'>$(many text 1 9)<subform layout='tb'>$(many text 10 14)</subform></subform>\
<subform layout='tb'>$above$(text Signed)$(text by)</subform>" \
    '1 2 3 4 5 6 7 8 9 10 11 12 13|14 Signed by'

# What fills its room exactly fits, however its lengths are rounded. Rows are as high as they say. No
# page is begun for nothing.
prints "<subform layout='lr-tb' w='24mm'>$(many text 1 28 | sed 's/170pt/12mm/g')</subform>" \
    "$(seq -s ' ' 1 28)"
room=24mm
prints "$(many text 1 2 | sed 's/20pt/12mm/g')" '1 2'
room=280pt
prints "<subform layout='table' columnWidths='170pt'>$(for i in 1 2 3 4; do row $i '' "minH='80pt'"; done)\
</subform>" '1 2 3|4'
prints "<subform layout='tb'><breakAfter targetType='pageArea'/>$(text 1)</subform>" 1

# A text that is turned by any angle is turned on paper.
make aslant "$(many text 1 4)$(text aslant | sed "s/ h=/ rotate='45'&/")" --dynamic
expect 0 '' "$work/aslant.pdf" print "$work/paper.pdf"
pdftotext -bbox "$work/paper.pdf" - | awk -F'"' '/[a-z]<.word/ { if (!top || $4 < top) top = $4
    if ($8 > end) end = $8 } END { exit end - top < 20 }' || fail 'the text is not turned'

# Where one cell of a row goes on, what another one says stands once. XML of any kind may be content.
cell()
{
    echo "<field w='80pt'>$font<ui><textEdit multiLine='1'/></ui><value><text>$1</text></value></field>"
}
make cells "<subform layout='table' columnWidths='80pt 80pt'><subform layout='row'><keep intact='none'/>\
$(cell short)$(cell "$(seq 1 50)")</subform></subform><subform><variables><exData name='v' \
contentType='text/xml'><order/></exData></variables></subform>" --dynamic
expect 0 '^1	' "$work/cells.pdf" find short
[ "$(wc -l <"$work/out")" = 1 ] || fail 'it is found again on the next pages'
expect 0 '' "$work/cells.pdf" accessible
[ "$(grep -c '^ *\(table\|row\)	' "$work/out")" = 2 ] || fail 'the next pages tell an empty row'

# So do a number and its caption, in written pages, too.
make cells "<subform name='t' layout='table' columnWidths='80pt 80pt'><subform name='r' layout='row'><keep intact='none'/>\
<field name='price'>$font<ui><numericEdit/></ui><caption placement='right'>$font<value><text>Euro</text></value>\
</caption><value><integer>777</integer></value></field>\
$(cell "$(seq 1 50)")</subform></subform>" --needs-rendering
expect 0 '' "$work/cells.pdf" save "$work/written.pdf"
expect 0 '' "$work/written.pdf" type 'form[0].t[0].r[0].price[0]' 888 print "$work/paper.pdf"
for file in written paper; do
    [ "$(pages "$work/$file.pdf" | grep -o '777\|888' | wc -l)" = 1 ] || fail "$file: $(pages "$work/$file.pdf")"
done
qpdf --qdf --object-streams=disable "$work/written.pdf" "$work/plain.pdf"
[ "$(grep -ac 'Euro) Tj' "$work/plain.pdf")" = 1 ] || fail 'the caption is written again for the next pages'

# Alphabets that the form's own font lacks are shown in one that is installed.
make bengali "$(text বাংলা)" --dynamic
expect 0 '' "$work/bengali.pdf" print "$work/paper.pdf"
pdffonts "$work/paper.pdf" | grep -q Bengali || fail "Bengali: $(pages "$work/paper.pdf")"

# What is printed can be searched: it says what was written, and not what its glyphs look like.
words='سلام हिन्दी'
make words "$(for word in $words; do text "$word"; done)" --dynamic
expect 0 '' "$work/words.pdf" print "$work/paper.pdf"
for word in $words; do
    [[ $(pages "$work/paper.pdf") = *"$word"* ]] || fail "$word is printed as $(pages "$work/paper.pdf")"
done

# shows NAME CONTENT: a picture of the window with that live form.
shows()
{
    make "$1" "$2" --dynamic
    expect 0 '' "$work/$1.pdf" picture "$work/$1.png"
}

# The chosen item of a list stands out, whatever the case of its letters.
for value in f F other; do
    shows "$value" "<field w='90pt' h='40pt'><ui><choiceList open='always'/></ui>$font\
<items><text>m</text><text>f</text></items><value><text>$value</text></value></field>"
done
cmp -s "$work/f.png" "$work/F.png" || fail 'F is not the item f'
cmp -s "$work/f.png" "$work/other.png" && fail 'no item stands out'

# A field tells that it has more text than can be seen.
blanks=$(printf '\302\240%.0s' {1..60})
for value in short "short$blanks.more"; do
    shows "${value#*.}" "<field w='60pt' h='16pt'><ui><textEdit/></ui>$font<value><text>$value</text>\
</value></field>"
done
cmp -s "$work/short.png" "$work/more.png" && fail 'nothing tells of the hidden text'

# A list in a text is newer than forms that ask for written pages, and is written all the same.
make list "<draw w='170pt'>$font<value><exData contentType='text/html'><body xmlns='http://www.w3.org/1999/xhtml'>\
<ul><li>spade</li></ul></body></exData></value></draw>" --written
expect 0 '' "$work/list.pdf" save "$work/written.pdf"
[ "$(pages "$work/written.pdf")" = '• spade' ] || fail "a list is written as $(pages "$work/written.pdf")"

# Who saves a form that asks for them and is itself too new hears why others see a notice.
config='<config xmlns="http://www.xfa.org/schema/xci/3.1/"><present><behaviorOverride>LegacyRendering:1</behaviorOverride>
</present><viewer><viewer7><dynamicRender>required</dynamicRender></viewer7></viewer></config>'
make new "$(text new)" --dynamic
config=
expect 0 '' "$work/new.pdf" save "$work/notice.pdf"
grep -q 'asks for written pages' "$work/err" || fail 'nobody hears why there are no written pages'

# Written pages are tagged where the form wants that, also when they change later. Borders say nothing,
# and the language is that of the form.
config='<config xmlns="http://www.xfa.org/schema/xci/3.1/"><present><pdf><version>1.7</version>
<interactive>1</interactive><tagged>1</tagged></pdf>
<behaviorOverride>DisplayLangAndTabOrder:1</behaviorOverride></present></config>'
make tagged "<subform layout='tb'><border><edge/></border>\
$(text words)</subform><subform name='more' layout='tb'><occur max='-1'/>$(text again)</subform>\
<field name='add' w='50pt' h='20pt'><ui><button/></ui><event activity='click'><script>\
_more.addInstance(1)</script></event></field>" --needs-rendering
expect 0 '' "$work/tagged.pdf" press 'form[0].add[0]' save "$work/written.pdf"
pdfinfo -struct-text "$work/written.pdf" 2>&1 | tr -s ' \n' ' ' >"$work/tags"
again='Sect Div P (block) "again"'
grep -q "Document Part \"Page 1\" Sect Div P (block) \"words\" $again $again Div Form" "$work/tags" \
    || fail "the pages are tagged as $(<"$work/tags")"
qpdf --qdf --object-streams=disable "$work/written.pdf" "$work/plain.pdf"
for entry in '/Lang (de-DE)' '/Tabs /S' '/Artifact *BMC' '/Marked true'; do
    grep -aq "$entry" "$work/plain.pdf" || fail "the tagged file has no $entry"
done

# What a script shows or hides changes pages that were written when the form was opened, also in a
# later session. What was filled in or commented on stays.
config=
other="<field name='other' w='170pt' h='20pt'>$font<ui><checkButton/></ui><items><text>1</text>\
<text>0</text></items><event activity='change'><script contentType='application/x-javascript'>\
why.presence = this.rawValue == '1' ? 'visible' : 'hidden'</script></event></field>"
why="<field name='why' w='170pt' h='20pt' presence='hidden'>$font<ui><textEdit/></ui><caption \
reserve='60pt'><value><text>Reason</text></value></caption></field>"
make other "$(field name)$other$why$(text end)" --needs-rendering
expect 0 '' "$work/other.pdf" type 'form[0].name[0]' Ann save "$work/closed.pdf" \
    press 'form[0].other[0]' type 'form[0].why[0]' because save "$work/open.pdf"
[ "$(pages "$work/closed.pdf"), $(pages "$work/open.pdf")" = 'Ann end, Ann Reason because end' ] \
    || fail "closed: $(pages "$work/closed.pdf"), open: $(pages "$work/open.pdf")"
qpdf --qdf --object-streams=disable "$work/closed.pdf" "$work/plain.pdf"
python3 - "$work/plain.pdf" <<'END'
import re, sys

file = open(sys.argv[1], "rb").read()
size = re.search(rb"/Size (\d+)", file)[1]
annots = re.search(rb"/Annots (\d+) 0 R", file)[1]
file = re.sub(rb"\n" + annots + rb" 0 obj\n\[", lambda found: found[0] + b" " + size + b" 0 R", file)
note = b"\n" + size + b" 0 obj\n<</Type /Annot /Subtype /Text /Rect [9 9 29 29] /Contents (Note)>>\nendobj\n"
open(sys.argv[1], "wb").write(file.replace(b"\nxref\n", note + b"\nxref\n"))
END
fix-qdf "$work/plain.pdf" >"$work/commented.pdf"
expect 0 'why' "$work/commented.pdf" press 'form[0].other[0]' fields save "$work/open.pdf"
[ "$(pages "$work/open.pdf")" = 'Ann Reason end' ] || fail "reopened: $(pages "$work/open.pdf")"
qpdf --qdf --object-streams=disable "$work/open.pdf" "$work/plain.pdf"
grep -aq '(Note)' "$work/plain.pdf" || fail 'the comment is lost'

# So does what a script writes, or hides, whenever the form is opened.
make party "$(field name)<draw name='says' w='170pt' h='20pt'>$font<value><text>-</text></value></draw>\
<draw name='hello' w='170pt' h='20pt'>$font<value><text>Welcome</text></value></draw>\
<event activity='initialize'><script contentType='application/x-javascript'>\
says.value.text.value = 'For ' + name.rawValue; hello.presence = name.rawValue ? 'hidden' : 'visible'</script></event>" --needs-rendering
expect 0 '' "$work/party.pdf" type 'form[0].name[0]' Ann save "$work/first.pdf"
expect 0 '' "$work/first.pdf" save "$work/second.pdf"
[ "$(pages "$work/second.pdf")" = 'Ann For Ann' ] || fail "opened again: $(pages "$work/second.pdf")"

# So does a text that grows where its field may, or shrinks.
make note "<field name='note' w='170pt' minH='20pt'>$font<ui><textEdit multiLine='1'/></ui></field>\
<subformSet><subform name='more'><occur min='0' max='-1'/><field name='more' w='9pt' h='9pt'/></subform></subformSet>$(text end)" --needs-rendering
expect 0 '' "$work/note.pdf" type 'form[0].note[0]' "$(seq 1 30)" print "$work/paper.pdf" \
    save "$work/long.pdf"
expect 0 '' "$work/long.pdf" type 'form[0].note[0]' short save "$work/short.pdf"
[[ $(pages "$work/paper.pdf") = '1 2 '*'|'*' 29 30 end' ]] || fail "grown: $(pages "$work/paper.pdf")"
[ "$(pages "$work/short.pdf")" = 'short end' ] || fail "shrunk: $(pages "$work/short.pdf")"
expect 0 '' "$work/short.pdf" edit 'form[0].note[0]' "$(seq 1 30)" save "$work/inside.pdf"
[ "$(pages "$work/inside.pdf")" = "$(pages "$work/paper.pdf")" ] || fail "saved while typing: $(pages "$work/inside.pdf")"
expect 0 '' "$work/long.pdf" export "$work/long.xml"
expect 0 '' "$work/note.pdf" import "$work/long.xml" print "$work/imported.pdf"
[ "$(pages "$work/imported.pdf")" = "$(pages "$work/paper.pdf")" ] || fail "imported: $(pages "$work/imported.pdf")"

# One that grows to the side takes no room for the blank at its end, and nothing is missing then.
make wide "<field name='wide' minW='20pt' minH='20pt'>$font<ui><textEdit/></ui></field>" --needs-rendering
expect 0 '' "$work/wide.pdf" type 'form[0].wide[0]' 'It ends in a blank ' print "$work/paper.pdf"
[ ! -s "$work/err" ] || fail "a blank is missing: $(<"$work/err")"

# What is written with a font that a field has brought into the form is written in the codes of that font.
font='<font typeface="Liberation Sans" size="10pt"/>'
make codes "$(field name)$(text 'Größe, Straße, Prénom – § „“')" --needs-rendering
expect 0 '' "$work/codes.pdf" save "$work/written.pdf"
[ "$(pages "$work/written.pdf")" = 'name Größe, Straße, Prénom – § „“' ] \
    || fail "beside a field: $(pages "$work/written.pdf")"

# So do sentences that show what fields say, and texts and captions that scripts write.
make sentence "<field name='sum' w='170pt' h='20pt'>$font<ui><textEdit/></ui><event activity='exit'><script \
contentType='application/x-javascript'>why.caption.value.text.value = said.value.text.value = \
'so ' + this.rawValue</script></event></field><draw w='170pt' h='20pt'>$font<value><exData contentType='text/html'>\
<body xmlns='http://www.w3.org/1999/xhtml' xmlns:xfa='http://www.xfa.org/schema/xfa-data/1.0/'><p>Pay <span \
xfa:embed='sum' xfa:embedType='som' xfa:embedMode='formatted'/></p></body></exData></value></draw><draw name='said' \
w='170pt' h='20pt'>$font<value><text>nothing</text></value></draw>${why/presence=\'hidden\'/}" --needs-rendering
expect 0 '' "$work/sentence.pdf" type 'form[0].sum[0]' 5 print "$work/paper.pdf" save "$work/five.pdf"
expect 0 '' "$work/five.pdf" type 'form[0].sum[0]' 7 save "$work/seven.pdf"
[ "$(pages "$work/paper.pdf"), $(pages "$work/seven.pdf")" = '5 Pay 5 so 5 so 5, 7 Pay 7 so 7 so 7' ] \
    || fail "sentences: $(pages "$work/paper.pdf"), $(pages "$work/seven.pdf")"

# A font that may be embedded for what is only read is in the written file with the letters that are
# read, also when the pages are written again. What people type has a font of its own.
font='<font typeface="Nimbus Sans" size="10pt"/>'
make licensed "$(text Licensed)$other$why" --needs-rendering
expect 0 '' "$work/licensed.pdf" save "$work/written.pdf" press 'form[0].other[0]' save "$work/again.pdf"
for file in written again; do
    pdffonts "$work/$file.pdf" | grep -q '[A-Z]+NimbusSans.* yes yes ' || fail "$file: $(pdffonts "$work/$file.pdf")"
done
font='<font typeface="DejaVu Sans" size="10pt"/>'

# A letterhead is in the printed file once, and not for each page.
picture=iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAIAAAB7QOjdAAAADUlEQVR4nGP4zwAE/wEHAAH/4iOeWQAAAABJRU5ErkJggg==
head="<draw w='40pt' h='270pt'><value><image contentType='image/png'>$picture</image></value></draw>"
make letter "$head$head$head" --dynamic
expect 0 '' "$work/letter.pdf" print "$work/paper.pdf"
[ "$(pdfimages -list "$work/paper.pdf" | awk 'NR > 2 { print $11 }' | sort -u | wc -l)" = 1 ] \
    || fail "the pictures: $(pdfimages -list "$work/paper.pdf")"

# A form that states no version of PDF is written, too, and its grey JPEG can be seen in any viewer.
config='<config xmlns="http://www.xfa.org/schema/xci/3.1/"><present><pdf><interactive>1</interactive>
</pdf></present></config>'
picture=/9j/4AAQSkZJRgABAQAAAQABAAD/2wBDABALDA4MChAODQ4SERATGCgaGBYWGDEjJR0oOjM9PDkzODdASFxOQERXRTc4UG1\
RV19iZ2hnPk1xeXBkeFxlZ2P/wAALCAAEAAQBAREA/8QAFAABAAAAAAAAAAAAAAAAAAAABf/EABoQAAAHAAAAAAAAAAAAAAAAAAACBAU\
GEyP/2gAIAQEAAD8AaSRhroLgP//Z
make grey "$(text words)<draw w='40pt' h='40pt'><value><image contentType='image/jpeg'>$picture</image>\
</value></draw>" --needs-rendering
expect 0 '' "$work/grey.pdf" save "$work/written.pdf"
[ "$(pages "$work/written.pdf")" = words ] || fail "without a version: $(pages "$work/written.pdf")"
pdfimages -list "$work/written.pdf" | grep -q ' gray .* jpeg ' || fail 'the grey picture has another space'

# In what is printed, it stays the JPEG that it is.
config=
make grey "<draw w='40pt' h='40pt'><value><image contentType='image/jpeg'>$picture</image></value>\
</draw>" --dynamic
expect 0 '' "$work/grey.pdf" print "$work/paper.pdf"
pdfimages -list "$work/paper.pdf" | grep -q ' jpeg ' || fail "printed: $(pdfimages -list "$work/paper.pdf")"

# What shines through a picture in the window does so on paper.
picture=iVBORw0KGgoAAAANSUhEUgAAAAIAAAACCAYAAABytg0kAAAAGUlEQVR4nAXBAQkAAAACIGlmi5uVgtGMwgEV0gJHGx4M+QAAAABJRU5ErkJggg==
make clear "<draw w='40pt' h='40pt'><value><image contentType='image/png'>$picture</image></value>\
</draw>" --dynamic
expect 0 '' "$work/clear.pdf" print "$work/paper.pdf"
pdfimages -list "$work/paper.pdf" | grep -q ' smask ' || fail "opaque: $(pdfimages -list "$work/paper.pdf")"

# A photo for which the phone was turned stands upright in the field that gets it.
make photo "<field name='photo' w='90pt' h='90pt'><ui><imageEdit/></ui></field>" --dynamic
python3 - forms/engine/graphics/images/testdata/baseline.jpg "$work/photo.jpg" <<'END'
import struct, sys
file = open(sys.argv[1], 'rb').read()
exif = b'Exif\0\0MM' + struct.pack('>HIHHHIHHI', 42, 8, 1, 0x112, 3, 1, 6, 0, 0)
open(sys.argv[2], 'wb').write(file[:2] + struct.pack('>HH', 0xFFE1, len(exif) + 2) + exif + file[2:])
END
expect 0 '' "$work/photo.pdf" answer "$work/photo.jpg" press 'form[0].photo[0]' print "$work/paper.pdf"
pdfimages -list "$work/paper.pdf" | grep -q ' image *24 *37 ' || fail "on its side: $(pdfimages -list "$work/paper.pdf")"

# A field that is higher than any page stands on one, whatever it is in, and the form goes on behind it.
for around in 'subform layout="tb"' area; do
    make high "$(text above)<$around><field name='photo' w='90pt' h='400pt'><ui><imageEdit/></ui></field>$(text below)</${around% *}>" --dynamic
    expect 0 '' "$work/high.pdf" print "$work/paper.pdf"
    [[ $(pages "$work/paper.pdf") == above*below* ]] || fail "$around: a high field: $(pages "$work/paper.pdf")"
done

# Written pages show it as wide as its field, where the form wants that: 37 pixels on an inch.
make wide "<field name='photo' w='72pt' h='20pt'><ui><imageEdit/></ui><value><image aspect='width'>$(
    base64 -w0 forms/engine/graphics/images/testdata/baseline.jpg)</image></value></field>" --needs-rendering
expect 0 '' "$work/wide.pdf" print "$work/paper.pdf"
pdfimages -list "$work/paper.pdf" | grep -q 'image *37 *29 .* 37 *37 ' || fail "too small: $(pdfimages -list "$work/paper.pdf")"

# A text that goes on in a second widget is whole, also when the written pages are opened again.
for rich in 0 1; do
    for words in "$(seq -s ' ' 99)" "$(printf 'مساءً %.0s' {1..60})"; do
        make parts "<draw w='170pt' h='200pt'/><field name='long' w='170pt' minH='20pt'>$font<ui><textEdit
multiLine='1' allowRichText='$rich'><border><edge stroke='lowered'/></border><margin/></textEdit></ui><value>
<text>$words</text></value></field>" --needs-rendering
        expect 0 '' "$work/parts.pdf" save "$work/written.pdf"
        expect 0 '' "$work/written.pdf" print "$work/paper.pdf"
        [ ! -s "$work/err" ] || fail "of a text in two parts: $(cat "$work/err")"
        [ "$(pages "$work/paper.pdf" | tr '|' ' ' | wc -w)" = "$(wc -w <<<"$words")" ] \
            || fail "rich $rich, in two parts: $(pages "$work/paper.pdf")"
    done
done

# One in the middle of its box stands on one of them alone.
make middle "<draw w='170pt' h='255pt'/><field name='note' w='170pt' minH='80pt'>$font<para vAlign='middle'/><ui><textEdit
multiLine='1'/></ui><value><text>We moved</text></value></field>" --needs-rendering
expect 0 '' "$work/middle.pdf" save "$work/written.pdf"
[ "$(pages "$work/written.pdf" | grep -o moved | wc -l)" = 1 ] || fail "in the middle: $(pages "$work/written.pdf")"

# Beside a longer text, one goes on on the next page without taking more room, and no field is cut above its only line.
make beside "<subform layout='table' columnWidths='85pt 85pt'><subform name='row' layout='row'>$(for name in a b; do
    echo "<field name='$name' w='85pt' minH='20pt'>$font<ui><textEdit multiLine='1'/></ui></field>"
done)</subform></subform>" --needs-rendering
expect 0 '' "$work/beside.pdf" type 'form[0].#subform[0].row[0].a[0]' "$(seq 40)" type 'form[0].#subform[0].row[0].b[0]' "$(seq 901 935)" \
    print "$work/paper.pdf"
[ "$(pages "$work/paper.pdf" | grep -o '9[0-3][0-9]' | wc -l)" = 35 ] || fail "beside a longer text: $(pages "$work/paper.pdf")"
make low "<draw w='170pt' h='260pt'/><field name='low' w='170pt' h='40pt'>$font<para vAlign='bottom'/><ui><textEdit/></ui><caption
reserve='50pt'>$font<value><text>Name</text></value></caption><value><text>Ann</text></value></field>" --needs-rendering
expect 0 '' "$work/low.pdf" print "$work/paper.pdf"
[[ $(pages "$work/paper.pdf") = *'|Name Ann' ]] || fail "at the end of a page: $(pages "$work/paper.pdf")"

# Pages that were saved have every letter in the font that it had, the tabs in the field's value, and the
# numbers of lists in their text.
make letters "<field name='letter' w='170pt' minH='20pt'><font typeface='Liberation Serif'/><ui><textEdit multiLine='1'
allowRichText='1'/></ui><value><exData contentType='text/html'><body xmlns='http://www.w3.org/1999/xhtml'><p>Dr
<b>Świątek</b></p><p>Dear<span style='xfa-tab-count:1'/>Dr Świątek</p><ol><li>Ann</li><li>Bo</li></ol></body></exData></value></field>" --written
expect 0 '' "$work/letters.pdf" save "$work/written.pdf"
[[ $(pages "$work/written.pdf") = *' 1. Ann 2. Bo' ]] || fail "a list: $(pages "$work/written.pdf")"
expect 0 'Dear\\tDr Świątek' "$work/written.pdf" fields print "$work/paper.pdf"
pdffonts "$work/paper.pdf" | sed 1,2d | grep -v LiberationSerif && fail 'a letter has another font'

# The oldest forms have their lines further apart, but not in fields that grow with them.
version=2.1
make old "$(for rich in 0 1; do
    echo "<field name='rich$rich' w='170pt' minH='10pt'>$font<ui><textEdit multiLine='1' allowRichText='$rich'/></ui>
<value><text>$(seq -s ' ' 99)</text></value></field>"
done)" --written
expect 0 '' "$work/old.pdf" print "$work/paper.pdf"
[ "$(pages "$work/paper.pdf" | tr '|' ' ' | wc -w)" = 198 ] || fail "of an old form: $(pages "$work/paper.pdf")"
version=3.3

# Written pages have each word of a long text where the live form has it, in cells of any alignment, too.
# cell ALIGNMENT RICH WORDS
cell()
{
    echo "<field name='cell'>$font<para vAlign='$1'/><ui><textEdit multiLine='1' allowRichText='$2'/></ui>
<value><text>$(seq -s ' ' "$3")</text></value></field>"
}
lines=$(seq -s ' ' 90)
version=2.8
for kind in --dynamic --written; do
    make alike "<field name='long' w='170pt' minH='20pt'>$font<ui><textEdit multiLine='1'
allowRichText='1'/></ui><value><exData contentType='text/html'><body xmlns='http://www.w3.org/1999/xhtml'>
<p><span style='font-size:18pt'>Dear</span> Ann, this was an old boat</p>
<p style='text-align:justify'>The boat,<br/>$lines $lines</p><ol><li>$lines $lines<ol><li>$lines $lines</li>
<li>$lines</li></ol></li></ol><p style='line-height:20pt;margin-bottom:9pt'>$lines $lines $lines</p></body></exData></value></field>
<field name='hanging' w='170pt' minH='20pt'>$font<para textIndent='-10pt' marginLeft='12pt'/><ui><textEdit
multiLine='1' allowRichText='1'/></ui><value><exData contentType='text/html'><body
xmlns='http://www.w3.org/1999/xhtml'><ol><li>$lines<ol style='margin-left:10pt'><li>$lines $lines</li></ol></li>
<li><p>$lines</p><p>$lines</p></li></ol></body></exData></value></field>
<field name='plain' w='170pt' minH='20pt'>$font<para hAlign='justify' lineHeight='16pt'/><ui><textEdit
multiLine='1'/></ui><value><text>$lines&#10;$lines $lines</text></value></field>
<subform layout='table' columnWidths='60pt 55pt 55pt'>$(for words in 3 40 90; do
        echo "<subform layout='row'>$(cell top 0 99)$(cell middle 0 $words)$(cell bottom 1 $words)</subform>"
    done)</subform>" "$kind"
    expect 0 '' "$work/alike.pdf" print "$work/paper.pdf"
    pdftotext -bbox "$work/paper.pdf" - \
        | awk -F'"' '/<page/ { page++ } /<word/ { print page $9, $2, $8 }' >"$work/words$kind"
done
version=3.3
awk 'FNR == 1 { file++ } file == 1 { places[$1] = places[$1] " " $2 " " $3; next } {
    for (i = split(places[$1], at, " "); i > 0 && (at[i] - $3) ^ 2 + (at[i - 1] - $2) ^ 2 > 1; i -= 2);
    if (i <= 0) print
}' "$work"/words--{dynamic,written} >"$work/moved"
[ ! -s "$work/moved" ] && [ "$(wc -l <"$work/words--dynamic")" = "$(wc -l <"$work/words--written")" ] \
    || fail "live and written words: $(head -3 "$work/moved")"

# Barcodes of one value are each of their own type. One that can't hold it says so, and has no bars.
code()
{
    echo "<field name='$1' w='170pt' h='60pt'><ui><barcode type='$1'/></ui><bind match='dataRef'
ref='\$.typed'/></field>"
}
# reads TEXT: what readers find of the three on paper.
reads()
{
    local found
    pdftoppm -r 300 -gray -png -singlefile "$work/paper.pdf" "$work/paper"
    found=$(zbarimg -q --nodbus "$work/paper.png" | sort
        ZXingReader -format PDF417 "$work/paper.png" | sed -n 's/^Text: *//p' | tr -d '"')
    [ "$found" = "$1" ] || fail "$kind: the barcodes say '$found'"
}
typed="<field name='typed' w='170pt' h='20pt'>$font<ui><textEdit/></ui><value><text>K-42</text></value></field>"
for kind in --needs-rendering --dynamic; do
    make codes "$typed$(code QRCode)$(code pdf417)$(code ean13)" $kind
    expect 0 '' "$work/codes.pdf" print "$work/paper.pdf"
    grep -q '"K-42" cannot be shown in a barcode of the type "ean13"' "$work/err" || fail "$kind: nothing is said"
    reads $'QR-Code:K-42\nK-42'
    expect 0 '' "$work/codes.pdf" type 'form[0].typed[0]' 4006381333931 print "$work/paper.pdf"
    reads $'EAN-13:4006381333931\nQR-Code:4006381333931\n4006381333931'
done

# Margins and a caption take their room from the bars, and not from the digits below them, nor from the end of a symbol. A
# picture that can't be read is named.
long=$(printf 'Moot court;2027-03-%02d;09:30;150 people;' {1..14})
cmyk=$(printf '\xff\xd8\xff\xe0\0\x10JFIF\0\1\1\0\0\1\0\1\0\0\xff\xc0\0\x14\x08\0\1\0\1\4\1\x11\0\2\x11\0\3\x11\0\4\x11\0' | base64 -w 0)
for kind in --written --dynamic; do
    make card "<field name='card' w='170pt' h='50pt'><ui><barcode type='code128'/></ui><margin topInset='2pt' bottomInset='2pt'/>
<caption placement='top' reserve='14pt'><value><text>Your number</text></value></caption><value><text>1000001</text></value></field>
<field name='meter' w='170pt' h='40pt'><ui><barcode type='code3Of9' dataLength='4'/></ui><value><text>47110880</text></value></field>
<field name='events' w='170pt' h='71pt'><ui><barcode type='QRCode'/></ui><margin topInset='6pt' bottomInset='6pt'/><value><text>$long</text></value></field>
<draw name='logo' w='20pt' h='20pt'><value><image contentType='image/jpeg'>$cmyk</image></value></draw>" $kind
    expect 0 '' "$work/card.pdf" print "$work/paper.pdf"
    [ "$(grep -c 'image of "logo" could not be loaded' "$work/err")" -eq 1 ] || fail "$kind: the lost picture is not told once"
    pdftotext "$work/paper.pdf" - | grep -q '^1000001$' || fail "$kind: the digits below the bars are cut off"
    reads "CODE-128:1000001
CODE-39:47110880
QR-Code:$long"
done
# Nothing makes room for one that grows among parts with places of their own.
make fixed "<subform name='at'><field name='code' w='40pt' h='40pt'><ui><barcode type='QRCode'/></ui><value><text>$long</text></value></field></subform>" --dynamic
expect 0 '' "$work/fixed.pdf" print "$work/paper.pdf"
grep -q 'barcodes have no room for their data: "form.0..at.0..code.0."' "$work/err" || fail 'nobody hears that a barcode covers what stands beside it'

# Who stands on a page that a button takes away sees the last that is left.
make gone "<subform name='row'><occur min='1' initial='40' max='-1'/><field name='go' w='90pt' h='20pt'>
<ui><button/></ui><border><fill><color value='255,0,0'/></fill></border><event activity='click'><script
contentType='application/x-javascript'>_row.setInstances(1)</script></event></field></subform>" --dynamic
expect 0 '' "$work/gone.pdf" press 'form[0].row[39].go[0]' picture "$work/gone.png"
[ ! -s "$work/err" ] || fail 'the page that has gone is missed'
shows blank ''
cmp -s "$work/gone.png" "$work/blank.png" && fail 'the window is empty'

# A caption may stand in one line with the answer. In a drop-down, both stand as high as in a text field.
caption="<caption placement='inline'><value><text>Town: </text></value></caption>"
make inline "<subform name='line' layout='lr-tb' w='180pt'><field name='town' w='90pt' h='20pt'>$font<ui><choiceList/></ui>$caption
<items><text>Graz</text><text>Linz</text></items></field><field name='text' w='90pt' h='20pt'>$font$caption</field>
</subform>" --needs-rendering
expect 0 '' "$work/inline.pdf" save "$work/empty.pdf" choose 'form[0].line[0].town[0]' Linz type 'form[0].line[0].text[0]' Graz \
    save "$work/filled.pdf"
[ "$(pages "$work/empty.pdf"), $(pages "$work/filled.pdf")" = 'Town: Town:, Town: Linz Town: Graz' ] \
    || fail "inline: $(pages "$work/empty.pdf"), $(pages "$work/filled.pdf")"
[ "$(pdftotext -bbox "$work/filled.pdf" - | grep -o ' yMin="[0-9]*' | uniq | wc -l)" = 1 ] \
    || fail "not in one line: $(pdftotext -bbox "$work/filled.pdf" -)"

# A text that is too high for its box ends with the last line that begins in there. That one is whole, and
# the lost ones are told of.
low="<draw w='170pt' h='16pt'>$font<value><text>$(printf '%s\n' one two three)</text></value></draw>"
for kind in --dynamic --written; do
    make low "$low" $kind
    expect 0 '' "$work/low.pdf" print "$work/paper.pdf"
    grep -q 'last lines of these texts: "one two three"' "$work/err" || fail "$kind: nothing is said of lost lines"
    lowest=$(pdftoppm -r 72 -gray "$work/paper.pdf" | python3 -c 'import sys
dots = sys.stdin.buffer.read()[-200 * 300:]
print(max(i // 200 for i, dot in enumerate(dots) if dot < 128))')
    [ "$lowest" = 31 ] || fail "$kind: the lines end at $lowest"
done
make low "<field name='yes' w='170pt' h='16pt'>$font<ui><checkButton/></ui><caption placement='right' reserve='150pt'>
<value><text>$(printf '%s\n' one two three)</text></value></caption></field>" --written
expect 0 '' "$work/low.pdf" print "$work/paper.pdf"
grep -q 'last lines of these texts: "one two three"' "$work/err" || fail 'nothing is said of the lost lines of a caption'

# The insets of a dropdown cut nothing off on the other side.
count() { echo "<field name='count' w='90pt' h='20pt'>$font<ui><choiceList><margin leftInset='$1pt'/></choiceList></ui>
<para hAlign='right'/><value><text>125</text></value><items><text>125</text></items></field>"; }
make insets "$(count 0)$(count 9)" --written
expect 0 '' "$work/insets.pdf" print "$work/paper.pdf"
pdftoppm -r 72 -gray "$work/paper.pdf" | python3 -c 'import sys
dots = sys.stdin.buffer.read()[-200 * 300:]
first, second = dots[200 * 10:200 * 30], dots[200 * 30:200 * 50]
sys.exit(first != second or min(first) > 128)' || fail 'a dropdown with a left inset shows less of its text'

# Nor are the marks over its capitals, in pages that came with the file. There, a text field stands beside it.
high() { echo "<field name='$1' w='90pt' h='20pt'>$font<ui><$1/></ui><value><text>ÄÖÅ</text></value></field>"; }
make marks "$(high choiceList)$(high textEdit)"
expect 0 '' "$work/marks.pdf" print "$work/paper.pdf"
for x in 50 180; do pdftoppm -r 72 -gray -x $x -y 50 -W 60 -H 40 "$work/paper.pdf" >"$work/$x.pgm"; done
cmp "$work/50.pgm" "$work/180.pgm" || fail 'a dropdown lacks the tops of its letters'

# Nor does a list have its items elsewhere than its paragraph says.
make side "<field name='list' w='90pt' h='40pt'>$font<ui><choiceList open='multiSelect'/></ui><para hAlign='right'/>
<items><text>Graz</text><text>Linz</text></items></field>" --written
expect 0 '' "$work/side.pdf" print "$work/paper.pdf"
[ "$(pdftotext -bbox "$work/paper.pdf" - | grep -c 'xMax="9[789]\..*>\(Graz\|Linz\)<')" = 2 ] \
    || fail "the items of a list stand aside: $(pdftotext -bbox "$work/paper.pdf" -)"

# A text that gets shorter as it is left takes the list below it to another page, and no other item is picked there.
cat >"$work/shorter.xdp" <<'END'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.3/"><subform name="f" layout="tb">
  <pageSet><pageArea><contentArea w="300pt" h="80pt"/><medium short="300pt" long="300pt"/></pageArea></pageSet>
  <field name="note" w="200pt" minH="20pt"><ui><textEdit multiLine="1"/></ui></field>
  <field name="list" w="200pt" h="50pt"><ui><choiceList open="multiSelect"/></ui>
    <items><text>A</text><text>B</text><text>C</text></items></field></subform></template></xfa>
END
python3 "$xfa/to_pdf.py" "$work/shorter.xdp" "$work/shorter.pdf" --needs-rendering
expect 0 '^f\[0\].list\[0\]	list	C$' "$work/shorter.pdf" type 'f[0].note[0]' "$(seq 9)" \
    edit 'f[0].note[0]' 1 add 'f[0].list[0]' C fields

# Radio buttons that come to two pages are one field all the same.
option() { echo "<field name='$1' w='99pt' h='20pt'><ui><checkButton shape='round'/></ui><items><text>$1</text></items></field>"; }
sed "s|<field name=\"list.*|<exclGroup name='answer' layout='tb'>$(option yes)$(option no)</exclGroup></subform></template></xfa>|; /<items><text>A/d" \
    "$work/shorter.xdp" >"$work/answer.xdp"
python3 "$xfa/to_pdf.py" "$work/answer.xdp" "$work/answer.pdf" --needs-rendering
expect 0 '' "$work/answer.pdf" press 'f[0].answer[0]:no' type 'f[0].note[0]' "$(seq 4)" save "$work/apart.pdf"
pdfinfo "$work/apart.pdf" | grep -q 'Pages: *2' || fail 'the buttons are on one page'
holds "$work/apart.pdf" 'f[0].answer[0]	radio	no'
expect 0 '^f.0..answer.0.	radio	yes$' "$work/apart.pdf" press 'f[0].answer[0]:yes' fields

# What a button locks is locked on pages that are laid out anew for what it shows, whatever kind of field it is.
make locked "<subform name='s' layout='tb'><field name='drop' w='90pt' h='20pt'><ui><choiceList/></ui><items><text>One</text><text>Two</text></items></field>
<field name='box' w='90pt' h='20pt'><ui><checkButton/></ui><items><text>1</text><text>0</text></items></field></subform>
<field name='lock' w='90pt' h='20pt'><ui><button/></ui><event activity='click'><script contentType='application/x-javascript'>
s.access = 'readOnly'; more.presence = 'visible'</script></event></field><field name='more' w='90pt' h='20pt' presence='hidden'/>" --written
for words in 'choose form[0].s[0].drop[0] Two' 'press form[0].s[0].box[0]'; do
    expect 1 'is read-only' "$work/locked.pdf" press 'form[0].lock[0]' $words
done

# Several items that are chosen in a list stay so when the pages are written again, also where no data have them.
make several "<field name='list' w='90pt' h='50pt'><ui><choiceList open='multiSelect'/></ui><items><text>A</text><text>B</text><text>C</text></items>
<bind match='none'/></field><field name='go' w='90pt' h='20pt'><ui><button/></ui><event activity='click'><script>more.presence = \"visible\"</script></event></field>
<field name='more' w='90pt' h='20pt' presence='hidden'/>" --needs-rendering
expect 0 '	A, C$' "$work/several.pdf" choose 'form[0].list[0]' A add 'form[0].list[0]' C press 'form[0].go[0]' fields

# A bad download has cut off some of the fields and of what is drawn. The data have all rows, and the pages are drawn anew.
make order "<draw w='90pt' h='20pt'><value><text>Order</text></value></draw><subform name='row' layout='lr-tb' w='180pt'><occur min='4' max='9'/>
$(for name in a b c; do echo "<field name='$name' w='50pt' h='20pt'><value><text>$name</text></value></field>"; done)</subform>" --needs-rendering
expect 0 '' "$work/order.pdf" save "$work/saved.pdf" fields
cp "$work/out" "$work/fields"
qpdf --qdf --object-streams=disable "$work/saved.pdf" "$work/plain.pdf"
for percent in 28 30 60 95; do
    head -c $(($(stat -c %s "$work/plain.pdf") * percent / 100)) "$work/plain.pdf" >"$work/cut.pdf"
    expect 0 '' "$work/cut.pdf" print "$work/paper.pdf" save "$work/again.pdf" fields
    cmp -s "$work/out" "$work/fields" && [ "$(wc -l <"$work/err")" = 1 ] || fail "cut off at $percent %, it has other fields, or more is said"
    [ "$(pdftotext "$work/paper.pdf" - | grep -c Order)" = 1 ] || fail "cut off at $percent %, the paper says $(pdftotext "$work/paper.pdf" -)"
    expect 0 '' "$work/again.pdf" fields
    cmp -s "$work/out" "$work/fields" || fail "cut off at $percent %, a copy has other fields"
done

finish
