#!/usr/bin/env bash
. pellumo/app/testing.sh

# A selection is made in either direction, and in text that runs either way; saving ends the edit.
expect 0 '' "$sample" edit name 'one two three' select 8 4 menu Clear save "$work/latin.pdf"
holds "$work/latin.pdf" 'name	text	one three'
expect 0 '' "$sample" edit name 'אבגד' select 1 3 menu Clear save "$work/hebrew.pdf"
holds "$work/hebrew.pdf" 'name	text	אד'
expect 0 'name	text	$' "$sample" edit name Jane fields

# What Undo takes back isn't seen any more, also where nothing had ever been drawn.
expect 0 '' resources/letter.pdf draw Tx name 1 300,400 \
    script 'getField("name").value = ""' save "$work/new.pdf"
qpdf --qdf --object-streams=disable "$work/new.pdf" - | sed 's,/AP ,/XP ,' >"$work/empty.pdf"
expect 0 '' "$work/empty.pdf" key Tab picture "$work/before.png"
expect 0 '' "$work/empty.pdf" type name Jane picture "$work/typed.png" menu Undo \
    picture "$work/undone.png"
cmp -s "$work/before.png" "$work/undone.png" || fail 'the text is still there after Undo'

refuse 'no field is being edited' select 0 1
refuse 'is no place in a text' edit name Jane select 0 -1
refuse 'takes no text' edit agree x
refuse 'does not take what was typed' edit member 123456789
refuse "'name' does not take 'Ann" edit name $'Ann\nLee'
expect 0 '^notes	text	a\\nb$' "$sample" type notes $'a\r\nb' fields
refuse 'does not take what was typed' \
    script 'getField("name").setAction("Keystroke", "event.rc = event.change != 1")' edit name a1
refuse 'does not take what was typed' \
    script 'getField("name").setAction("Validate", "event.rc = false")' edit name Jane save "$work/no.pdf"
expect 0 '' "$sample" pick name edit name Jane
refuse 'names no file' picture ''
expect 1 '' "$sample" picture "$work/early.png" select 0 1
[ ! -e "$work/early.png" ] || fail 'a picture was written although a word failed'

python3 -B pellumo/app/words/editing_test.py "$program" "$work" || fail 'the pictures'

# Taking a choice back changes nothing else of its group, whatever the states are called.
expect 0 '' "$forms/numbered-radio-buttons.pdf" press colour:blue press colour:blue menu Undo save "$work/undone.pdf"
holds "$work/undone.pdf" 'colour	radio	green'
qpdf --json "$work/undone.pdf" | grep -q u:red || fail 'a group of radio buttons has lost what its buttons export'

finish
