#!/usr/bin/env bash
# What is chosen and typed in XFA forms is there when they are opened again.
. pellumo/app/testing.sh
. pellumo/app/xfa_testing.sh

# Boxes, buttons and lists keep what they store as their form writes it, whatever their value holds.
# box NAME CONTENT
box() { echo "<field name='$1' w='80pt' h='20pt'><ui><checkButton/></ui>${2-}</field>"; }
whole='<value><integer/></value>'
ownValue="$whole<items><integer>1</integer><integer>0</integer></items>"
for kind in --needs-rendering --dynamic; do
    form boxes "$(box yes '<value><boolean/></value><items><integer>1</integer><integer>0</integer></items>')
        $(box unnamed) <exclGroup name='month' layout='tb'>$(box jan "$whole<items><text>01</text></items>")
        $(box feb "$whole<items><text>02</text></items>")</exclGroup>
        <exclGroup name='each' layout='tb'><bind match='none'/>$(box a "$ownValue")$(box b "$ownValue")
        $(box c "$ownValue")</exclGroup>
        <field name='rate' w='80pt' h='20pt'><ui><choiceList/></ui>$whole
        <items><text>low</text><text>high</text></items>
        <items save='1' presence='hidden'><text>07</text><text>19</text></items></field>" \
        '<yes>1</yes><a>1</a>' "$kind"
    third=c rate=7
    [ $kind = --dynamic ] || third=2 rate=07 # fields of the document have numbers and items
    expect 0 '' "$work/boxes.pdf" press 'f[0].yes[0]' press 'f[0].unnamed[0]' press 'f[0].month[0]:02' \
        press "f[0].each[0]:$third" choose 'f[0].rate[0]' low save "$work/ticked.pdf"
    holds "$work/ticked.pdf" 'f[0].yes[0]	checkbox	0' 'f[0].unnamed[0]	checkbox	1' \
        'f[0].month[0]	radio	02' 'f[0].each[0]	radio	1' "f[0].rate[0]	dropdown	$rate"
    [ "$(data "$work/ticked.pdf" 'concat(//yes, //unnamed, //month, //a, //b, //c, //rate)')" = 01020017 ] \
        || fail "the data of the boxes: $(cat "$work/data.xml")"
    expect 0 '' "$work/ticked.pdf" press 'f[0].yes[0]' press 'f[0].unnamed[0]' save "$work/again.pdf"
    holds "$work/again.pdf" 'f[0].yes[0]	checkbox	1' 'f[0].unnamed[0]	checkbox	0'
done

# In documents, a box can't be called "Off" or nothing while it is on. The data have what the form says.
items() { printf '<items>'; printf '<text>%s</text>' "$@"; printf '</items>'; }
for kind in --needs-rendering --written --dynamic; do
    form odd "$(box off "$(items Off On)")$(box none "$(items '' no)")<exclGroup name='g' layout='tb'>$(box a "$(items Off)")
        $(box b "$(items x)")$(box c "$(items '')")</exclGroup><field name='t' w='80pt' h='20pt'/>" '<none>no</none>' $kind
    [ $kind = --dynamic ] && state=Off || state=On
    expect 0 '' "$work/odd.pdf" press 'f[0].off[0]' press 'f[0].none[0]' press 'f[0].g[0]:x' press "f[0].g[0]:$state" save "$work/on.pdf"
    expect 0 '' "$work/on.pdf" type 'f[0].t[0]' x save "$work/again.pdf" press 'f[0].off[0]' press 'f[0].none[0]' press 'f[0].g[0]:x' save "$work/off.pdf"
    [ ! -s "$work/err" ] || fail "$kind: what the form has saved is another program's"
    for file in again:Off::Off off:On:no:x; do
        [ "$(data "$work/${file%%:*}.pdf" 'concat(//off, ":", //none, ":", //g)')" = "${file#*:}" ] || fail "$kind, ${file%%:*}: $(cat "$work/data.xml")"
    done
done

# What they stand for may be of any kind.
kinds=
while read -r kind on off; do
    kinds+="$(box "$kind" "<value><$kind/></value><items><$kind>$on</$kind><$kind>$off</$kind></items>")
        <exclGroup name='${kind}s' layout='tb'>$(box "${kind}1" "<value><$kind/></value><items><$kind>$on</$kind></items>")
        $(box "${kind}2" "<value><$kind/></value><items><$kind>$off</$kind></items>")</exclGroup>"
done <<'END'
decimal 12.5 25
float 12.5 25
boolean 1 0
date 2024-02-29 2024-03-01
time 08:00:00 09:00:00
END
echo '<f><decimals>25</decimals><dates>2024-03-01</dates></f>' >"$work/kinds.xml"
for kind in --needs-rendering --dynamic; do
    form kinds "$kinds" '' "$kind"
    expect 0 '' "$work/kinds.pdf" press 'f[0].decimal[0]' press 'f[0].float[0]' press 'f[0].boolean[0]' press 'f[0].date[0]' \
        import "$work/kinds.xml" save "$work/ticked.pdf"
    holds "$work/ticked.pdf" 'f[0].decimals[0]	radio	25' 'f[0].dates[0]	radio	2024-03-01'
    expect 0 '' "$work/kinds.pdf" press 'f[0].decimal[0]' press 'f[0].float[0]' press 'f[0].boolean[0]' press 'f[0].date[0]' \
        press 'f[0].time[0]' press 'f[0].floats[0]:25' save "$work/ticked.pdf"
    [ "$(data "$work/ticked.pdf" 'concat(number(//decimal), " ", number(//float), " ", //boolean, " ", //date, " ", //time, " ", //floats)')" \
        = '12.5 12.5 1 2024-02-29 08:00:00 25' ] || fail "the data of the kinds, $kind: $(cat "$work/data.xml")"
done

# What is hidden takes nothing, and neither does the field that stands in its place.
form closed "$(box a)<field name='b' presence='hidden' w='80pt' h='20pt'><ui><textEdit/></ui></field>" '' --dynamic
expect 1 "'f\[0\].b\[0\]' is hidden" "$work/closed.pdf" type 'f[0].b[0]' 1

# A box of a document may have its own name for being on, if the form has none.
form named "$(box a '<value><boolean/></value><items><text>Yes</text></items>')" ''
sed -i "s|<items><text>Yes</text></items>|$(printf '%31s')|" "$work/named.pdf"
expect 0 '' "$work/named.pdf" press 'f[0].a[0]' save "$work/ticked.pdf"
[ "$(data "$work/ticked.pdf" 'string(//a)')" = 1 ] || fail 'the ticked box stores something else'
expect 0 '' "$work/ticked.pdf" press 'f[0].a[0]' save "$work/again.pdf"
[ "$(data "$work/again.pdf" 'string(//a)')" = 0 ] || fail 'the box is not unticked'

# What is said of the field that is left is no failure of the button that is pressed.
for kind in --needs-rendering --dynamic; do
    form short "<field name='a' w='80pt' h='20pt'><validate scriptTest='error'><message>
        <text name='scriptTest'>Too short</text></message><script>Len(\$) gt 3</script></validate></field>
        <field name='b' w='80pt' h='20pt'/>$(button go 'b = "pressed"')" '' $kind
    expect 0 '^f\[0\].b\[0\]	text	pressed' "$work/short.pdf" edit 'f[0].a[0]' ab press 'f[0].go[0]' fields
    grep -q 'Too short' "$work/err" || fail 'nobody is told that the text is too short'
done

# What is odd in a form's file is told once, and the form works.
form odd "<field name='a'><value><decimal fracDigits='x'>1</decimal></value></field>" '' --dynamic
expect 0 '^f\[0\].a\[0\]	text	1' "$work/odd.pdf" fields
[ "$(grep -c 'not a valid integer' "$work/err")" = 1 ] || fail 'the wrong number is not told once'
form signs "<field name='a'><keep next='pageArea'/><value><decimal>1</decimal></value><format><picture>num{£9.99}</picture></format></field>" '' --dynamic
expect 0 '' "$work/signs.pdf" fields
[ "$(grep -c 'num{£9.99} cannot be used with f.*stand in quotes' "$work/err")" = 1 ] || fail 'the wrong picture is not told once'
grep -q 'keep.next" does not support the value "pageArea"' "$work/err" || fail 'a keep that does nothing is not told'
sed -i 's|<template|<config xmlns="http://www.xfa.org/schema/xci/3.1/"><pellumo><common><data><startNode>xfasom(f.b)</startNode>\
</data></common></pellumo></config><template|' "$work/odd.xdp"
python3 "$xfa/to_pdf.py" "$work/odd.xdp" "$work/odd.pdf"
expect 0 '' "$work/odd.pdf" type 'f[0].a[0]' 2
# So does one whose calculation fails each time.
form failing "<field name='a'/><field name='b'><calculate><script>sum(none.row[*].a)</script></calculate></field>" '<a>1</a>' --dynamic
expect 0 '^f\[0\].a\[0\]	text	$' "$work/failing.pdf" menu 'Clear Form' fields

# Whoever clears a form for the next entry has what the form's scripts fill in as it is opened.
for kind in '' --dynamic; do
    form started "<field name='n' w='80pt' h='20pt'><value><decimal/></value><event activity='initialize'><script>if (not HasValue(\$)) then \$ = 5 endif</script></event></field>
        <field name='who' w='80pt' h='20pt'/>" '' $kind
    expect 0 '^f.0..n.0.	text	5$' "$work/started.pdf" type 'f[0].n[0]' 7 type 'f[0].who[0]' Ann menu 'Clear Form' fields
    grep -q Ann "$work/out" && fail "$kind: a cleared form has an answer"
    expect 0 '^f.0..n.0.	text	7$' "$work/started.pdf" type 'f[0].n[0]' 7 menu 'Clear Form' menu Undo fields
done

# A result for which a field has no place is told, and the former one doesn't stay there.
form results "<field name='hours' w='80pt' h='20pt'><value><decimal/></value></field>
    <field name='days'><value><integer/></value><calculate><script>hours / 8</script></calculate></field>
    <field name='own'><value><integer/></value><calculate><script contentType='application/x-javascript'>
    this.rawValue = hours.rawValue / 8</script></calculate></field>
    <field name='short'><value><decimal leadDigits='2'/></value><calculate><script>hours * 2</script></calculate></field>
    <field name='pay'><calculate><script>days * 100</script></calculate></field>" '' --dynamic
while read -r hours days short pay; do
    "$program" "$work/results.pdf" type 'f[0].hours[0]' 16 type 'f[0].hours[0]' "$hours" fields \
        >"$work/out" 2>"$work/err" </dev/null
    [ "$(cut -f3 "$work/out" | paste -sd ' ')" = "$hours ${days#-} ${days#-} ${short#-} $pay" ] \
        || fail "$hours hours: $(<"$work/out")"
    [ $hours = 24 ] || grep -q 'cannot hold' "$work/err" || fail "$hours hours: nothing is told"
done <<'END'
24 3 48 300
17 - 34 0
80 10 - 1000
END

# A copied amount is pasted with its currency and groups.
for kind in --needs-rendering --dynamic; do
    form pasted "<field name='clip' w='80pt' h='20pt'><ui><textEdit/></ui></field><field name='sum' w='80pt'
        h='20pt'><ui><numericEdit/></ui><value><decimal/></value></field>" '' "$kind"
    expect 0 '' "$work/pasted.pdf" edit 'f[0].clip[0]' '$1,234.56' select 0 9 menu Copy \
        edit 'f[0].sum[0]' 5 select 0 1 menu Paste save "$work/amount.pdf"
    [ "$(data "$work/amount.pdf" 'string(//sum)')" = 1234.56 ] || fail "the pasted amount: $kind"
done

# A date may be typed over itself in another notation, which the page has no part in. What is refused or cut is
# told, and the run fails. Data have Latin digits, unless others were typed.
for kind in --needs-rendering --dynamic; do
    form typed "<field name='sum' w='80pt' h='20pt'><ui><numericEdit/></ui><value><decimal>1234.5</decimal></value></field>
        <field name='day' w='80pt' h='20pt'><ui><dateTimeEdit/></ui><value><date>2024-02-01</date></value></field>
        <field name='arabic' locale='ar_SA' w='80pt' h='20pt'><ui><dateTimeEdit/></ui><value><date/></value>
        <bind match='once'><picture>date{YYYYMMDD}</picture></bind></field>
        <field name='french' locale='fr_FR' w='80pt' h='20pt'><ui><numericEdit/></ui><value><decimal/></value></field>
        <field name='phone' locale='ar_SA' w='80pt' h='20pt'><ui><textEdit/></ui></field>
        <field name='share' w='80pt' h='20pt'><ui><numericEdit/></ui><value><float/></value>
        <format><picture>num.percent{}</picture></format></field>
        <field name='few' w='80pt' h='20pt'><ui><numericEdit/></ui><value><decimal/></value>
        <format><picture>num{zz9.99}</picture></format><validate scriptTest='error'><script>\$ lt 10</script></validate></field>" '' "$kind"
    expect 0 '^Feb 1, 2024$' "$work/typed.pdf" type 'f[0].day[0]' 'February 1, 2024' type 'f[0].day[0]' 2/1/24 \
        show 'f[0].day[0]' type 'f[0].arabic[0]' 1/2/2024 type 'f[0].phone[0]' 5551234 save "$work/saved.pdf"
    [ "$(data "$work/saved.pdf" 'concat(//sum, " ", //arabic, " ", //phone)')" = '1234.5 20240201 5551234' ] \
        || fail "the typed data, $kind: $(cat "$work/data.xml")"
    expect 0 '' "$work/typed.pdf" type 'f[0].share[0]' '5 %' type 'f[0].share[0]' ５% type 'f[0].sum[0]' 9 type 'f[0].sum[0]' ９
    expect 1 '' "$work/typed.pdf" type 'f[0].few[0]' 12 save "$work/few$kind.pdf"
    [ "$(data "$work/few$kind.pdf" 'number(//few)')" = 12 ] || fail "what a test of the form tells of is lost, $kind"
    for amount in 1.250,50 1,234 1,234.5; do
        "$program" "$work/typed.pdf" type 'f[0].french[0]' $amount 2>"$work/err"
        grep -q "hold \"$amount\"" "$work/err" || fail "nobody has typed such a number, $kind: $(cat "$work/err")"
    done
    for words in "type f[0].sum[0] 1234,5" "type f[0].sum[0] 5e3" "type f[0].few[0] 5%" "type f[0].day[0] soon" "edit f[0].sum[0] 12.345" \
        "edit f[0].phone[0] 12.345 select 0 6 menu Copy edit f[0].sum[0] 9 select 0 1 menu Paste key Tab"; do
        "$program" "$work/typed.pdf" $words >"$work/out" 2>"$work/err" && fail "$words succeeds, $kind"
        [ -s "$work/err" ] || fail "$words says nothing, $kind"
    done
done

# Day and month are read in the order that the page shows. A number for which the box has no room is refused.
for kind in --needs-rendering --dynamic; do
    form order "<field name='day' w='80pt' h='20pt'><ui><dateTimeEdit/></ui><value><date/></value>
        <format><picture>date{DD/MM/YYYY}</picture></format></field><field name='sum' w='40pt' h='20pt'>
        <ui><numericEdit hScrollPolicy='off'/></ui><value><decimal>7</decimal></value></field>" '' "$kind"
    for day in 2/1/2024 2/1/24 02/01/24; do
        expect 0 '^02/01/2024$' "$work/order.pdf" type 'f[0].day[0]' $day show 'f[0].day[0]'
    done
    "$program" "$work/order.pdf" edit 'f[0].sum[0]' 12345678.25 key Tab show 'f[0].sum[0]' >"$work/out" 2>"$work/err" &&
        fail "a number that is too long is taken, $kind"
    [ "$(cat "$work/out")" = 7 ] || fail "a part of a number is taken, $kind"
done

# A quoted percent sign is a unit, and no hundredth. A text with a number's picture is read as a number of its language.
german() { echo "<field name='$1' locale='de_DE' w='80pt' h='20pt'><ui><$2/><picture>$4</picture></ui><value><$3/></value>
    <format><picture>$4</picture></format></field>"; }
for kind in --needs-rendering --dynamic; do
    form german "$(german rate numericEdit decimal "num{zz9.99'%'}")$(german share numericEdit decimal 'num{zz9.99%}')
        $(german text textEdit text 'num{z,zzz,zz9.99}')$(german year dateTimeEdit date 'date{YYYY}')
        <field name='twice' w='80pt' h='20pt'><calculate><script>text * 2</script></calculate></field>" '' "$kind"
    expect 0 '^25$' "$work/german.pdf" type 'f[0].rate[0]' 20,- type 'f[0].text[0]' 12,5 show 'f[0].twice[0]' type 'f[0].text[0]' none \
        type 'f[0].text[0]' 1.250 type 'f[0].rate[0]' '2,5 %' type 'f[0].share[0]' 19% type 'f[0].year[0]' 2024 \
        save "$work/typed.pdf"
    [ "$(data "$work/typed.pdf" 'concat(number(//rate), " ", //share, " ", //text, " ", //year)')" \
        = '2.5 0.19 1250 2024-01-01' ] || fail "the German entries, $kind: $(cat "$work/data.xml")"
done

# A corrected amount that the form calculates stays when it is reopened. Data can't say that it was corrected.
form tax "<field name='net'><ui><numericEdit/></ui><value><decimal/></value></field><field name='tax'><ui><numericEdit/></ui>
    <value><decimal/></value><calculate override='warning'><script>net * 0.2</script></calculate></field>" ''
"$program" "$work/tax.pdf" type 'f[0].net[0]' 1000 type 'f[0].tax[0]' 150 save "$work/typed.pdf" export "$work/data.xml" \
    >"$work/out" 2>"$work/err"
holds "$work/typed.pdf" 'f[0].tax[0]	text	150'
expect 0 '^200$' "$work/tax.pdf" import "$work/data.xml" show 'f[0].tax[0]'
grep -q ': tax (150)\.' "$work/err" || fail 'nobody hears that a corrected amount is calculated again'
echo '<f><net>500</net></f>' >"$work/net.xml"
expect 0 '^100$' "$work/typed.pdf" import "$work/net.xml" show 'f[0].tax[0]'
grep -q ': tax (150)\.' "$work/err" || fail 'nobody hears that a corrected amount is gone'
sed -i 's/150[.0]*/200/' "$work/data.xml"
expect 0 '^400$' "$work/typed.pdf" import "$work/data.xml" type 'f[0].net[0]' 2000 show 'f[0].tax[0]'
[ ! -s "$work/err" ] || fail 'an amount that was not corrected is told'

# Who empties such a field, enters the very result or clears the form leaves it to its calculation. So does Undo.
for kind in '' --needs-rendering --dynamic; do
    form fee "<field name='net' w='80pt' h='20pt'/><field name='fee' w='80pt' h='20pt'><calculate override='disabled'><script>net * 2</script></calculate></field>
        $(button clear 'xfa.host.resetData()')" '' $kind
    expect 0 '' "$work/fee.pdf" type 'f[0].net[0]' 3 type 'f[0].fee[0]' 5 save "$work/corrected.pdf"
    expect 0 '	5$' "$work/corrected.pdf" type 'f[0].net[0]' 4 fields
    expect 0 '	8$' "$work/corrected.pdf" type 'f[0].fee[0]' 6 type 'f[0].net[0]' 4 fields
    expect 0 '	8$' "$work/corrected.pdf" type 'f[0].fee[0]' '' type 'f[0].net[0]' 4 fields
    expect 0 '	8$' "$work/corrected.pdf" press 'f[0].clear[0]' type 'f[0].net[0]' 4 fields
    [ "$kind" = --dynamic ] \
        || expect 0 '	8$' "$work/fee.pdf" type 'f[0].net[0]' 3 type 'f[0].fee[0]' 5 menu Undo type 'f[0].net[0]' 4 fields
done

# Undo takes back what the scripts of a field, or a button's, have made of others.
for kind in '' --needs-rendering; do
    form ship "<field name='bill' w='80pt' h='20pt'><event activity='exit'><script>if (HasValue(bill)) then town = Concat(bill, 8) endif</script></event></field>
        <field name='same' w='80pt' h='20pt'><ui><checkButton/></ui><items><text>1</text><text>0</text></items>
        <event activity='click'><script>to = bill</script></event></field><field name='to' w='80pt' h='20pt'/>
        <field name='town' w='80pt' h='20pt'/>$(button go 'to = "Bonn"')" '' $kind
    steps=(type 'f[0].to[0]' Wien type 'f[0].bill[0]' Graz)
    values=(script '[xfa.form.f.bill, xfa.form.f.to, xfa.form.f.town].map(function(field) { return field.rawValue || "" }).join()')
    expect 0 '^Graz,Wien,Graz8$' "$work/ship.pdf" "${steps[@]}" press 'f[0].same[0]' menu Undo "${values[@]}"
    expect 0 '^Graz,Wien,Graz8$' "$work/ship.pdf" "${steps[@]}" press 'f[0].go[0]' menu Undo "${values[@]}"
    expect 0 '^,Wien,$' "$work/ship.pdf" "${steps[@]}" menu Undo "${values[@]}"
    expect 0 '^Graz,Wien,Graz8$' "$work/ship.pdf" "${steps[@]}" menu Undo menu Redo "${values[@]}"
done
# So it does with what a tick costs once its box is left, which saving has known before.
form lunch "<field name='lunch' w='80pt' h='20pt'><ui><checkButton/></ui><value><text>0</text></value><items><text>1</text><text>0</text></items>
    <event activity='exit'><script>price = 12 * lunch</script></event></field><field name='price' w='80pt' h='20pt'/>" ''
expect 0 'price.0.	text	0$' "$work/lunch.pdf" press 'f[0].lunch[0]' save "$work/dear.pdf" menu Undo fields
expect 0 'price.0.	text	12$' "$work/dear.pdf" fields
# So it does with what a dropdown's script has set before the field is left, and so does Escape.
for kind in '' --dynamic --written; do
    form daily "<field name='to' w='80pt' h='20pt'><ui><choiceList/></ui><items><text>Graz</text><text>Oslo</text></items>
        <event activity='change'><script contentType='application/x-javascript'>rate.rawValue = xfa.event.newText == 'Oslo' ? 66 : 30;</script></event></field>
        <field name='rate' w='80pt' h='20pt'/>" '' $kind
    [ "$kind" ] || expect 0 'rate.0.	text	30$' "$work/daily.pdf" choose 'f[0].to[0]' Graz choose 'f[0].to[0]' Oslo menu Undo fields
    expect 0 '' "$work/daily.pdf" choose 'f[0].to[0]' Graz save "$work/graz.pdf"
    expect 0 'rate.0.	text	66$' "$work/graz.pdf" key Tab write O key Tab fields
    expect 0 'rate.0.	text	30$' "$work/graz.pdf" key Tab write O key Escape fields
done
# Whoever picks again what is chosen already has changed nothing.
for kind in '' --dynamic --written; do
    form towns "<field name='to' w='80pt' h='20pt'><ui><choiceList/></ui><items><text>Graz</text><text>Oslo</text></items>
        <event activity='change'><script>town = null</script></event></field><field name='town' w='80pt' h='20pt'/>" '' $kind
    expect 0 'town.0.	text	x$' "$work/towns.pdf" choose 'f[0].to[0]' Oslo type 'f[0].town[0]' x choose 'f[0].to[0]' Oslo fields
done
# So it does with the items that a choice has brought into another list.
for kind in '' --needs-rendering; do
    form lands "<field name='land' w='80pt' h='20pt'><ui><choiceList/></ui><items><text>DE</text><text>AT</text></items>
        <event activity='change'><script contentType='application/x-javascript'>town.clearItems(); town.rawValue = null;
        town.addItem(xfa.event.newText == 'DE' ? 'Bonn' : 'Graz', xfa.event.newText + '1')</script></event></field>
        <field name='town' w='80pt' h='20pt'><ui><choiceList/></ui></field>" '' $kind
    expect 0 '^Bonn$' "$work/lands.pdf" choose 'f[0].land[0]' DE choose 'f[0].town[0]' Bonn choose 'f[0].land[0]' AT menu Undo show 'f[0].town[0]'
done
# So it does with what they have hidden or locked, where the pages stay as they are.
form parts "<field name='none'><ui><checkButton/></ui><items><text>1</text><text>0</text></items>
    <event activity='click'><script>more.presence = \"invisible\"
    who.access = \"readOnly\"</script></event></field><subform name='more'><field name='a'/></subform><field name='who'/>" ''
parts=(script '[xfa.form.f.more.presence, xfa.form.f.who.access].join()')
expect 0 '^invisible,readOnly$' "$work/parts.pdf" press 'f[0].none[0]' menu Undo menu Redo "${parts[@]}"
expect 0 '^visible,open$' "$work/parts.pdf" press 'f[0].none[0]' menu Undo type 'f[0].more[0].a[0]' x type 'f[0].who[0]' x "${parts[@]}"

# Imported values that are no numbers stay, and are named.
number() { echo "<field name='$1' w='80pt' h='20pt'><ui><numericEdit/></ui><value><$2/></value></field>"; }
form numbers "$(number price decimal)$(number weight float)$(number count integer)$(number rest decimal)$(number whole integer)" ''
echo '<f><price>12,50 or so</price><weight>much</weight><count>1.5</count><rest>7</rest><whole>4.00</whole></f>' >"$work/data.xml"
expect 0 '^f\[0\].price\[0\]	text	12,50 or so$' "$work/numbers.pdf" import "$work/data.xml" fields
grep -q 'no numbers.*: price (12,50 or so), weight (much)\.' "$work/err" || fail 'the values that are no numbers are not named'
grep -q 'decimals.*: count (1.5)\.' "$work/err" || fail 'nobody hears that a value is shown rounded'

# So is what the data leave out, in rows and in place of the form's own text, too, and what the form has no field for.
form order "<field name='who'/><field name='unit'><value><text>kg</text></value></field><subform name='row'><occur
    max='-1'/><field name='n'/><field name='vat'><value><text>20</text></value></field></subform>" \
    '<unit>g</unit><row><n>4</n></row><row><n>5</n></row><old>x</old>'
echo '<f><who>Ann</who><row><n>5</n></row></f>' >"$work/fewer.xml"
expect 0 '^f\[0\].unit\[0\]	text	kg$' "$work/order.pdf" import "$work/fewer.xml" fields
grep -q 'is gone: unit (g), n (4)\.' "$work/err" || fail 'nobody hears of entries that are replaced'
echo '<f tel="0171" rowID="4"><who>Ann</who><town>Graz</town><town>Linz</town><old>y</old></f>' >"$work/data.xml"
expect 0 '^f\[0\].who\[0\]	text	Ann$' "$work/order.pdf" import "$work/data.xml" fields
grep -q 'is gone: unit (g), n (4), n (5)\.' "$work/err" || fail 'nobody hears of rows that are gone'
grep -q 'has no field: tel (0171), town (Graz, Linz)\.' "$work/err" || fail 'nobody hears of values without a field'
# A text with more letters than its field has cells is named as it comes in, and on paper.
form celled "<field name='code' w='80pt' h='20pt'><ui><textEdit><comb numberOfCells='4'/></textEdit></ui></field>" ''
echo '<f><code>12 345</code></f>' >"$work/data.xml"
expect 1 'too long for their fields: code (12 345)' "$work/celled.pdf" import "$work/data.xml"
form celled "<field name='code' w='80pt' h='20pt'><ui><textEdit><comb numberOfCells='4'/></textEdit></ui></field>" '<code>12 345</code>'
expect 0 '' "$work/celled.pdf" print "$work/paper.pdf"
grep -q 'no room .*: code (12 345)' "$work/err" || fail 'paper lacks letters without a word'
# A date is typed with its points into cells for its digits.
for option in --dynamic ''; do
    form dated "<field name='born' locale='de_DE' w='160pt' h='20pt'><ui><dateTimeEdit><comb numberOfCells='8'/></dateTimeEdit></ui>
        <value><date/></value><format><picture>date{DDMMYYYY}</picture></format></field>" '' $option
    expect 0 '	05062031$' "$work/dated.pdf" type 'f[0].born[0]' 05.06.2031 fields
done
# So is a number with the dashes that its field shows, and doesn't count.
for option in --dynamic ''; do
    form secured "<field name='ssn' w='160pt' h='20pt'><ui><textEdit/></ui><value><text maxChars='9'/></value>
        <format><picture>text{999-99-9999}</picture></format></field>" '' $option
    expect 0 '^123456789$' "$work/secured.pdf" type 'f[0].ssn[0]' 123-45-6789 script 'xfa.form.f.ssn.rawValue'
    "$program" "$work/secured.pdf" type 'f[0].ssn[0]' 1234567890 2>&1 | grep -q 'like "999-99-9999"' || fail "$option: nobody hears what is too long"
done
# A script that names the field means the form's own, and not what stands elsewhere in the data.
form taxed "<field name='wages'/><field name='tax'><calculate><script>wages * 0.2</script></calculate></field>" ''
echo '<f><income><wages>500</wages></income><tax/></f>' >"$work/data.xml"
expect 0 '' "$work/taxed.pdf" import "$work/data.xml" fields
grep -q 'has no field: wages (500)\.' "$work/err" || fail 'nobody hears of an amount without a field'
echo '<all><f><who>Ann</who></f></all>' >"$work/data.xml"
expect 1 "no data for the form's fields" "$work/order.pdf" script 'xfa.form.f.who.rawValue' import "$work/data.xml"

# So it is where a button of the form asks for the file.
form asking "<field name='a'/><field name='b'/>$(button get 'xfa.host.importData()')" '<b>typed</b>'
echo '<f><a>Ann</a></f>' >"$work/a.xml"
expect 0 '^f\[0\].a\[0\]	text	Ann$' "$work/asking.pdf" answer "$work/a.xml" press 'f[0].get[0]' fields
grep -q 'is gone: b (typed)\.' "$work/err" || fail 'nobody hears what the imported data replace'
echo "<?xml version='1.0'?><xdp:xdp xmlns:xdp='http://ns.adobe.com/xdp/'><d:datasets xmlns:d='http://www.xfa.org/schema/xfa-data/1.0/'><d:data>
    <f><a>Ann</a></f></d:data></d:datasets><pdf href='asking.pdf' xmlns='http://ns.adobe.com/xdp/pdf/'/></xdp:xdp>" >"$work/a.xdp"
expect 0 '^f\[0\].a\[0\]	text	Ann$' "$work/a.xdp" fields
grep -q 'is gone: b (typed)\.' "$work/err" || fail 'nobody hears what opened data replace'

# Other records may be about other people. They stay only where the form reads them.
echo '<x:data xmlns:x="http://www.xfa.org/schema/xfa-data/1.0/"><f><who>Ann</who><who>Eve</who></f><f><who>Bob</who></f></x:data>' \
    >"$work/several.xml"
form counting "<field name='who'/><field name='n'><calculate><script>Count(\$data.f[*].who[*])</script></calculate></field>" ''
expect 0 '	3$' "$work/counting.pdf" import "$work/several.xml" fields
expect 0 '' "$work/order.pdf" import "$work/several.xml" save "$work/first.pdf"
grep -q '2 records' "$work/err" || fail 'nobody hears of other records'
grep -q 'has no field: who (Eve)\.' "$work/err" || fail 'nobody hears of a second value for one field'
[ "$(data "$work/first.pdf" 'concat(//who, //who[2], count(//who))')" = AnnEve2 ] || fail "the other record: $(cat "$work/data.xml")"

# So are those that a list doesn't have, which its field can't show, also when they come with the form.
list() { echo "<field name='$1' w='80pt' h='40pt'><ui><choiceList open='$2'/></ui><items><text>a</text><text>b</text></items></field>"; }
for kind in '' --needs-rendering --written --dynamic; do
    form lists "$(list one always)$(list some multiSelect)$(list other multiSelect)$(list drop userControl)" '' $kind
    echo '<f><one>c</one><some><value>b</value><value>d</value></some><other><value>x</value></other><drop>e</drop></f>' >"$work/data.xml"
    expect 0 '' "$work/lists.pdf" import "$work/data.xml" save "$work/filled.pdf"
    grep -q 'not in the lists of their fields: one (c), some (d), other (x)\.' "$work/err" || fail "$kind: unlisted values are not named"
    [ "$(data "$work/filled.pdf" 'concat(//one, count(//some/value), //other/value, //drop)')" = c2xe ] || fail "$kind: $(cat "$work/data.xml")"
    expect 0 '' "$work/filled.pdf" fields
    [ ! -s "$work/err" ] || fail "$kind: they are told again"
done
# Several may come by what the list shows.
echo '<f><some><value>A</value><value>B</value></some></f>' >"$work/data.xml"
expect 0 '	a, b$' "$work/lists.pdf" import "$work/data.xml" fields
# Browsers find the data of a list of several only where it says nothing of its kind.
form lists "$(list some multiSelect)" '' --dynamic
expect 0 '' "$work/lists.pdf" save "$work/blank.pdf"
[ "$(data "$work/blank.pdf" 'concat(name(//some), count(//some/@*))')" = some0 ] || fail "an empty list: $(cat "$work/data.xml")"
form lists "$(list one always)" '<one>c</one>'
expect 0 '' "$work/lists.pdf" fields
grep -q ': one (c)\.' "$work/err" || fail 'an unlisted value of a form is not named'

# A text that is too long has its mark again when the form is reopened.
form long "<field name='a' w='60pt' h='20pt'/>" ''
expect 0 '' "$work/long.pdf" type 'f[0].a[0]' 'More words than there is room for' picture "$work/typed.png" save "$work/typed.pdf"
expect 0 '' "$work/typed.pdf" picture "$work/reopened.png"
cmp "$work/typed.png" "$work/reopened.png" || fail 'the reopened form looks different'

# The program knows its own rich texts again.
form rich '<field name="text" w="80pt" h="20pt"><ui><textEdit allowRichText="1"/></ui><value><exData
    contentType="text/html"/></value></field>' '' --needs-rendering
expect 0 '' "$work/rich.pdf" type 'f[0].text[0]' 'a & b' save "$work/own.pdf"
expect 0 'a & b' "$work/own.pdf" fields
[ ! -s "$work/err" ] || fail "another program is blamed for the program's own text"

# The arrows of a list that is hardly higher than a line don't lead through it.
form low "<field name='keys' w='3in' h='8mm'><ui><choiceList open='always'><border><edge/></border></choiceList></ui>
    <font typeface='Arial' size='10pt'/><items><text>one</text><text>two</text><text>three</text></items></field>" '' --dynamic
expect 0 '^f\[0\].keys\[0\]	list	three$' "$work/low.pdf" choose 'f[0].keys[0]' three fields

# A field's own script may make of an entry what was there before, or nothing: that refuses nothing. Each event has
# the text before and after, also those of buttons.
script() { echo "<event activity='$1'><script contentType='application/x-javascript'>$2</script></event>"; }
size="w='90pt' h='20pt'"
note='log.rawValue += " " + xfa.event.prevText + "-" + xfa.event.newText;'
clear='if (this.rawValue) { log.rawValue += " " + this.rawValue; this.rawValue = null; }'
radio() { echo "<field name='$1' $size><ui><checkButton/></ui><items><text>$1</text></items>$(script change "$note")</field>"; }
for kind in '' --needs-rendering --written --dynamic; do
    form entries "<field name='log' $size><ui><textEdit/></ui></field>
        <field name='name' $size><ui><textEdit/></ui>$(script exit 'this.rawValue = this.rawValue.toUpperCase()')</field>
        <field name='part' $size><ui><textEdit/></ui>$(script exit "$clear")</field>
        <field name='add' $size><ui><choiceList/></ui><items><text>Cup</text><text>Fork</text></items>$(script exit "$clear")</field>
        <field name='same' $size><ui><checkButton/></ui><items><text>yes</text><text>no</text></items>
            <value><text>no</text></value>$(script change "$note this.rawValue = \"no\"")</field>
        <exclGroup name='size' layout='tb'>$(radio S)$(radio L)</exclGroup>
        <field name='pin' $size><ui><textEdit/></ui>$(script change 'if (!/[0-9]/.test(xfa.event.change)) xfa.event.change = ""')</field>
        <field name='caps' $size><ui><textEdit/></ui>$(script change 'xfa.event.change = xfa.event.change.toUpperCase()')</field>
        <field name='two' w='90pt' h='30pt'><ui><textEdit multiLine='1' vScrollPolicy='off'/></ui></field>" \
        '<log>Log:</log><name>ANN</name>' $kind
    expect 0 '^f\[0\].log\[0\]	text	Log: nut Fork no-yes -L L-S$' "$work/entries.pdf" type 'f[0].name[0]' ann \
        type 'f[0].part[0]' nut choose 'f[0].add[0]' Fork press 'f[0].same[0]' press 'f[0].size[0]:L' \
        press 'f[0].size[0]:S' type 'f[0].caps[0]' wien type 'f[0].caps[0]' wien fields
    expect 1 "does not take '1a2'" "$work/entries.pdf" type 'f[0].pin[0]' 1a2
    [ -z "$kind" ] || expect 1 'does not take' "$work/entries.pdf" type 'f[0].two[0]' $'a\nb\nc' # a line end too many
    expect 0 'check box	same' "$work/entries.pdf" press 'f[0].same[0]' accessible
    grep -q 'same.*checked' "$work/out" && fail "$kind: a box that its script has turned off is ticked"
done

# A field may show fewer decimals than it has. What is typed counts, also where that is what it shows.
for kind in '' --needs-rendering --dynamic; do
    form hours "<field name='hours' $size><ui><numericEdit/></ui><value><decimal/></value>
        <format><picture>num{zz9.9}</picture></format></field><field name='sum' $size><ui><textEdit/></ui>
        <calculate><script>hours * 100</script></calculate></field>" '' $kind
    typed=(key Tab write 12.34 key Tab key Shift+Tab)
    expect 0 '^f.0..sum.0.	text	1234$' "$work/hours.pdf" "${typed[@]}" key Tab fields
    expect 0 '^f.0..sum.0.	text	1230$' "$work/hours.pdf" "${typed[@]}" write 12.3 key Tab fields
    expect 0 '^f.0..sum.0.	text	1234$' "$work/hours.pdf" "${typed[@]}" key Home write 1 key Backspace key Tab fields
done

# A live form has its own prices, too. Whoever fills it from last year's answer hears of those.
for price in 12 14; do
    form "$price" "<field name='n' w='80pt' h='20pt'/><field name='price' access='readOnly' w='80pt' h='20pt'><ui><numericEdit/></ui>
        <value><decimal>$price</decimal></value></field>" '' --dynamic
done
expect 0 '' "$work/12.pdf" type 'f[0].n[0]' 1 export "$work/12.xml" import "$work/12.xml"
[ ! -s "$work/err" ] || fail 'a price is told to the form that has it'
expect 0 '	12$' "$work/14.pdf" import "$work/12.xml" fields
grep -q 'can fill in these fields.*: price (12)\.' "$work/err" || fail 'nobody hears of the former price'

# Its codes mean what they do in the form that the data name, and are told of where they name none.
for items in last:Oak,Elm,Ash this:Oak,Fir,Elm; do
    IFS=:, read -r year one two three <<<"$items"
    form "$year" "<field name='tree' w='80pt' h='20pt'><ui><choiceList/></ui><items><text>$one</text><text>$two</text><text>$three</text></items>
        <items save='1' presence='hidden'><text>1</text><text>2</text><text>3</text></items></field>
        <field name='price' access='readOnly' w='80pt' h='20pt'><ui><textEdit/></ui><value><text>$year</text></value></field>" ''
done
for case in Elm:xdp:3 Elm:xml:2 Ash:xdp:; do
    IFS=: read -r item type code <<<"$case"
    expect 0 '' "$work/last.pdf" choose 'f[0].tree[0]' "$item" export "$work/tree.$type"
    "$program" "$work/this.pdf" import "$work/tree.$type" fields >"$work/out" 2>"$work/err"
    grep -qx "f.0..tree.0.	dropdown	$code" "$work/out" || fail "last year's $item of $type is another item"
    [ $case = Elm:xdp:3 ] || grep -q "tree (\($item\|Fir\))" "$work/err" || fail "nobody hears that $item may be another item"
done
# So they are where the form calculates the price from them.
for year in last:10 this:11; do
    form "${year%:*}" "<field name='tree' w='80pt' h='20pt'><ui><choiceList/></ui><items><text>Oak</text></items><items save='1' presence='hidden'><text>1</text></items></field>
        <field name='price' access='readOnly' w='80pt' h='20pt'><ui><numericEdit/></ui><value><decimal/></value><calculate><script>tree * ${year#*:}</script></calculate></field>" ''
done
expect 0 '' "$work/last.pdf" choose 'f[0].tree[0]' Oak export "$work/tree.xml" import "$work/tree.xml"
[ ! -s "$work/err" ] || fail "the form's own item may be another one: $(cat "$work/err")"
expect 0 '' "$work/this.pdf" import "$work/tree.xml"
grep -q 'tree (Oak)' "$work/err" || fail 'nobody hears that a calculated price is another one'

# Data may have decimals that a field for whole numbers doesn't show, whatever kind of number it holds.
for value in integer "decimal fracDigits='0'" float; do
    form whole "<field name='a' w='80pt' h='20pt'><ui><numericEdit/></ui><format><picture>num{zz9}</picture></format>
        <value><$value/></value></field>" '' --dynamic
    echo '<f><a>1.5</a></f>' >"$work/data.xml"
    expect 0 '' "$work/whole.pdf" import "$work/data.xml"
    grep -q 'whole numbers: a (1.5)' "$work/err" || fail "$value: nobody hears of a number that the page rounds"
done

# What a calculation makes of a text is told once, and by the field's caption.
form sum "<field name='a' w='80pt' h='20pt'><ui><textEdit/></ui></field><field name='b' w='80pt' h='20pt'><ui><numericEdit/></ui>
    <caption><value><text>Rate</text></value></caption><value><decimal/></value><calculate><script>a</script></calculate></field>" ''
echo '<f><a>soon</a></f>' >"$work/data.xml"
expect 1 '^pellumo: "Rate" cannot hold "soon"[^"]*$' "$work/sum.pdf" import "$work/data.xml"

# A box has the item that its form names, whatever letters that has, and not what the file calls its state.
for kind in '' --needs-rendering --written --dynamic; do
    form wide "<field name='a' w='80pt' h='20pt'><ui><checkButton/></ui><items><text>größer 1</text><text>0</text></items></field>" '' $kind
    expect 0 '^f.0..a.0.	checkbox	größer 1$' "$work/wide.pdf" press 'f[0].a[0]' save "$work/ticked.pdf" fields
    [ "$(data "$work/ticked.pdf" '//a/text()')" = 'größer 1' ] || fail "$kind: the data have another answer than was ticked"
done

# Who types a year to come with two digits hears that he got the century before, also where the pages are live.
year=$(date -d '5 years' +%y)
for kind in --needs-rendering --dynamic; do
    form until "<field name='until' w='80pt' h='20pt'><ui><dateTimeEdit/></ui><value><date/></value></field>" '' $kind
    expect 0 '' "$work/until.pdf" type 'f[0].until[0]' "6/5/$year"
    grep -q "\"until\" is Jun 5, 19$year now" "$work/err" || fail "$kind: nobody hears of a wrong century"
    echo "<f><until>6/5/$year</until></f>" >"$work/data.xml"
    expect 0 '' "$work/until.pdf" import "$work/data.xml"
    grep -q "\"until\" is Jun 5, 19$year now" "$work/err" || fail "$kind: nobody hears of a wrong century in data"
done

# Who types what a date field shows has not changed the day behind it. One without a year is refused with a whole date.
for kind in --needs-rendering --written --dynamic; do
    form month "<field name='in' w='80pt' h='20pt'><ui><dateTimeEdit/><picture>date{MMMM YYYY}</picture></ui><value><date/></value><format><picture>date{MMMM YYYY}</picture></format></field>
        <field name='day' w='80pt' h='20pt'><ui><dateTimeEdit/><picture>date{DD.MM.}</picture></ui><value><date/></value><format><picture>date{DD.MM.}</picture></format></field>" \
        '<in>2031-03-09</in>' $kind
    expect 0 '^2031-03-09$' "$work/month.pdf" edit 'f[0].in[0]' 'March 2031' script 'xfa.form.f.resolveNode("in").rawValue'
    "$program" "$work/month.pdf" type 'f[0].day[0]' 25.12. >"$work/out" 2>"$work/err"
    grep -q 'Write it like "2031-12-25"' "$work/err" || fail "$kind: people are told to write what is refused"
done

# Data of the form itself are of no other version, also where a group has texts alone and stands in them as an empty element.
form headed "<subform name='head'><draw><value><text>Town hall</text></value></draw></subform><field name='who'/>
    <exclGroup name='pay'><field><ui><checkButton/></ui><items><text>c</text></items></field>
    <field><ui><checkButton/></ui><items><text>t</text></items></field></exclGroup>
    <field name='day'><ui><choiceList/></ui><items><text>Monday</text></items><items save='1' presence='hidden'><text>1</text></items></field>" ''
expect 0 '' "$work/headed.pdf" type 'f[0].who[0]' Ann choose 'f[0].day[0]' Monday export "$work/data.xml"
grep -q '<head' "$work/data.xml" || fail 'a group is not in the data'
expect 0 '^f.0..day.0.	dropdown	1$' "$work/headed.pdf" import "$work/data.xml" fields
[ ! -s "$work/err" ] || fail "data of the form count as others: $(cat "$work/err")"

finish
