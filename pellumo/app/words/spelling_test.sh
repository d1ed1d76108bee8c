#!/usr/bin/env bash
. pellumo/app/testing.sh

# The check stops where hunspell does, on every page, and never in a password.
name="Jane Roe's kyte" notes="Teh wind isn't strng, but it's recieved well: 12 lines, a naïve café."
printf '%s\n' "$name" "$notes" | LC_ALL=C.UTF-8 hunspell -d en_US -i utf-8 -l >"$work/expected"
expect 0 '' "$sample" type name "$name" type password secrt type notes "$notes" save "$work/one.pdf"
pdftk "$work/one.pdf" cat 1 1 output "$work/two.pdf"
words=()
for _ in $(cat "$work/expected" "$work/expected"); do words+=(dialog click Ignore); done
expect 0 '' "$work/two.pdf" menu 'Check Spelling' "${words[@]}" type name 'The dialog has closed'
grep '^miss' "$work/out" | cut -f3- | tr -d '\t' | diff - <(cat "$work/expected" "$work/expected") \
    || fail 'other words than those of hunspell'

expect 0 '' "$work/one.pdf" menu 'Check Spelling' click Ignore set word x click Cancel fields
expect 0 '' "$sample" edit name 'A kyte' menu 'Check Spelling' set word kite click Change save "$work/a.pdf"
pdftotext "$work/a.pdf" - | grep -q 'A kite' || fail 'the page does not show the correction'

# The context menu has the suggestions for the word at the caret.
expect 0 'A red kite$' "$sample" edit name 'A red kyte' menu kite press agree fields
expect 0 'A kite, red$' "$sample" edit name 'A kyte, red' select 3 3 menu kite press agree fields
xfa="$work/visit.pdf"
python3 "$forms/xfa/to_pdf.py" "$forms/xfa/visit.xdp" "$xfa" --dynamic
expect 0 'A red kite$' "$xfa" edit 'visit[0].guest[0]' 'A red kyte' menu kite press 'visit[0].breakfast[0]' fields

finish
