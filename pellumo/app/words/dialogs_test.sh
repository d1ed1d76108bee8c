#!/usr/bin/env bash
. pellumo/app/testing.sh

expect 0 '^  \[Preferences\] Preferences' "$sample" menus
expect 0 '^  (\[Properties\] Properties' "$sample" menus

# By title and by name; the words that follow the dialog are the page's again.
expect 0 $'^1\tbutton\tOK\t$' "$sample" menu Preferences dialog click OK type name Joe save "$work/a.pdf"
holds "$work/a.pdf" $'name\ttext\tJoe'
expect 0 '^Preferences$' "$sample" menu Preferences... dialog click 2 menu Preferences

# Names of files read from left to right.
cp "$sample" "$work/"$'inv\u202efdp.exe.pdf'
expect 0 'inv\\u202Efdp.exe.pdf' "$work/"$'inv\u202efdp.exe.pdf' menu "Distribute Form..." click Continue dialog

refuse "answer: the list 'List' has no entry 'Sound'" answer Sound menu Preferences
refuse "'Nothing' is in no menu" menu Nothing
refuse "'Properties' is disabled" menu Properties
refuse 'no dialog is open' click OK
refuse "type: the dialog 'Preferences' is open" menu Preferences type name Joe
refuse "there is no item 'Apply'" menu Preferences click Apply click OK
refuse "'List' has no entry 'Sound'" menu Preferences set Categories Sound
refuse "'1' takes no value" menu Preferences set OK on

# A resource that is malformed fails the run, and is named.
mkdir -p "$work/own/resources/en/dialogs"
cp "$program" "$work/own/run"
ln -s "$(dirname "$(readlink -f "$program")")/Forms.so" "$work/own/"
echo "dialog(){ button(identifier:1); button(identifier:1); }" >"$work/own/resources/en/dialogs/preferences.txt"
program=$work/own/run expect 0 name "$sample" fields # starting reads none
program=$work/own/run refuse "preferences: line 1: the id '1' comes twice" menu Preferences

# Answers that are lined up fill a dialog in and confirm it; later ones wait for the next question.
dialog="dialog(){ edit(identifier:'name'); list(identifier:'List'); column(identifier:'pane');"
echo "$dialog button(identifier:1); }" >"$work/own/resources/en/dialogs/preferences.txt"
program=$work/own/run expect 0 name "$sample" answer Jane menu Preferences fields
expect 0 '^Jane$' "$sample" menu Preferences answer Jane click OK script 'app.response("Who?")'

finish
