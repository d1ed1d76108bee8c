#!/usr/bin/env bash
# What is mended in a form that has gone out already, or is other in last year's: people get it later, and who gathers hears of it.
. pellumo/app/testing.sh

# A day costs 10, in a field that nobody can fill in.
price="getField('price').value = getField('price').defaultValue"
expect 0 '' resources/letter.pdf draw Tx name 1 300,400 draw Tx days 1 300,350 draw Tx price 1 300,300 draw Tx total 1 300,250 script "
    getField('total').setAction('Calculate', 'event.value = getField(\"days\").value * getField(\"price\").value')
    getField('price').defaultValue = 10; $price; getField('price').readonly = true" save "$work/camp.pdf"
# distribute FILE [WORD...]
distribute()
{
    expect 0 '' "$1" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
        set to $'ann@example.org\nbob@example.org' "${@:2}" click Distribute
}
distribute "$work/camp.pdf"
cp "$work/camp_distributed.pdf" "$work/former.pdf"
mended=$work/camp_distributed.pdf
expect 0 '' "$mended" script "getField('price').defaultValue = 12; $price" save "$mended"

# remind [FORM]: what people get then
remind()
{
    local form=${1:-camp}
    rm -rf "$XDG_DATA_HOME/pellumo/outbox"
    expect 0 '' "$work/$form.pdf" menu 'Track Forms...' set feed "${form}_responses" answer Send click 'Email Recipients Who Have Not Responded'
    python3 -c 'import email, sys
for part in email.message_from_binary_file(open(sys.argv[1], "rb")).walk():
    if part.get_filename(): open(sys.argv[2], "wb").write(part.get_payload(decode=True))' "$XDG_DATA_HOME"/pellumo/outbox/* "$work/reminder.pdf"
    cp "$work/err" "$work/told"
}
remind
expect 0 '^total	text	24$' "$work/reminder.pdf" type days 2 fields
expect 0 '' "$mended" type name Jane type days 3 save "$mended" # she takes part, too
remind
! grep -q 'as it was sent out\|since it was distributed' "$work/told" || fail 'who has only filled in the form hears that something is left out'
expect 0 '' "$work/camp.pdf" script "getField('price').defaultValue = 11; $price" save "$work/camp.pdf"
remind
grep -q 'camp.pdf" has changed since it was distributed' "$work/told" || fail 'nobody hears that a price in the original reaches nobody'
expect 0 '^total	text	24$' "$work/reminder.pdf" type days 2 fields
expect 0 '' "$mended" script "getField('price').defaultValue = 15; $price" save "$mended"
remind
grep -q 'camp_distributed.pdf" as it was sent out' "$work/told" || fail 'nobody hears that a reminder lacks what was mended'
expect 0 '^name	text	$' "$work/reminder.pdf" fields

# Equal answers of one other version are told of once, with their number, and one that somebody has changed for itself.
returned=()
for answer in 'former 1' 'former 2' 'reminder 3' 'reminder 4'; do
    read -r form days <<<"$answer"
    expect 0 '' "$work/$form.pdf" type name "$form$days" type days "$days" save "$work/$days.pdf"
    returned+=(answer "$work/$days.pdf" click addf)
done
qpdf --qdf --object-streams=disable "$work/4.pdf" - 2>"$work/err" | LC_ALL=C sed 's,/V (12),/V (1),; s,/V (48),/V (4),' >"$work/cheap.pdf"
expect 0 '	reminder4	4	1	4$' "$work/camp_responses.pdf" menu 'Compile Returned Forms...' "${returned[@]}" answer "$work/cheap.pdf" click addf answer Yes click OK rows
grep -q "2 responses, such as '[34].pdf', come from another version.*: total\." "$work/err" || fail 'nobody hears once of two answers with another price'
grep -q "'cheap.pdf' comes from another version.*total (4)" "$work/err" || fail 'nobody hears of a price that somebody has changed for himself'
! grep -q "[12].pdf'" "$work/err" || fail 'something is told of answers from the form as it is here'

# Who fills it in on the share has the new price, too. A form from elsewhere that takes the place of the one that went out doesn't go to people.
mkdir -p "$work/share" "$XDG_CONFIG_HOME/pellumo"
echo "//files/team $work/share" >"$XDG_CONFIG_HOME/pellumo/shares"
# What it began with, as a box that is ticked, is no answer.
expect 0 '' "$work/camp.pdf" draw CheckBox news 1 300,200 press news save "$work/fair.pdf"
distribute "$work/fair.pdf" set 'Collect responses in' //files/team answer No
expect 0 '' "$work/fair_distributed.pdf" script "getField('price').defaultValue = 12; $price" save "$work/fair_distributed.pdf"
remind fair
expect 0 '^price	text	12$' "$(echo "$work"/share/*/fair_distributed.pdf)" fields
[ "$(stat -c %A "$work"/share/*/fair_distributed.pdf | tr -d r-)" = '' ] || fail 'people can write their answers into the form on the share'
cp "$work/camp.pdf" "$work/fair_distributed.pdf"
remind fair
grep -q 'fair_distributed.pdf" as it was sent out. In its place is another form' "$work/told" || fail 'nobody hears that another form stays behind'

finish
