#!/usr/bin/env bash
# What scripts calculate with is what people see in the fields that they have filled in.
. pellumo/app/testing.sh

# With a decimal comma points stand between groups; a stored point is the decimal one.
expect 0 '^double	text	3$' resources/letter.pdf draw Tx amount 1 300,400 draw Tx double 1 300,300 script '
    for (const event of ["Keystroke", "Format"])
        getField("amount").setAction(event, "AFNumber_" + event + "(3, 2, 0, 0, \"\", true)");
    getField("double").setAction("Calculate", "event.value = getField(\"amount\").value * 2");
    getField("amount").value = "1.500"' save "$work/german.pdf" fields
for entry in 1.500:3000 12.345:24690 1.234.567:2469134 1,5:3 0.5:1 1.500,5:3001 '1 500,5:3001'; do
    expect 0 "^double	text	${entry#*:}$" "$work/german.pdf" type amount "${entry%:*}" fields
done
expect 0 '^double	text	161$' "$work/german.pdf" script 'getField("amount").value = "80,50"' fields
expect 0 '^double	text	3000$' "$work/german.pdf" script 'getField("amount").value = "1.500 €"' fields
expect 0 '^amount	text	$' "$work/german.pdf" edit amount ' ' key Tab fields
expect 0 '' --no-scripts "$work/german.pdf" type amount '3 days' save "$work/words.pdf"
expect 0 '' "$work/words.pdf" fields
grep -q 'no numbers.*: amount (3 days)\.' "$work/err" || fail 'nobody hears what the next calculation leaves out'

# So with dates and times that are typed as digits.
expect 0 '^seen	text	01.01.2026 10:30$' resources/letter.pdf draw Tx day 1 300,400 \
    draw Tx time 1 300,300 draw Tx seen 1 300,200 script '
    getField("day").setAction("Keystroke", "AFDate_KeystrokeEx(\"dd.mm.yyyy\")");
    getField("time").setAction("Keystroke", "AFTime_Keystroke(0)");
    getField("seen").setAction("Calculate",
        "event.value = getField(\"day\").value + \" \" + getField(\"time\").value")' \
    type day 010126 type time 10.30 fields

# What scripts take apart is what the page shows, unless that would lose something.
expect 0 '' resources/letter.pdf draw Tx day 1 300,400 draw Tx short 1 300,350 draw Tx time 1 300,300 \
    draw Tx start 1 300,250 script '
    getField("day").setAction("Keystroke", "AFDate_KeystrokeEx(\"dd.mm.yyyy\")");
    getField("short").setAction("Keystroke", "AFDate_Keystroke(0)");
    for (const name of ["time", "start"])
        getField(name).setAction("Keystroke", "AFTime_Keystroke(0)")' save "$work/dates.pdf"
expect 0 '' "$work/dates.pdf" type day 5.3.31 type short 3/5/1999 type time '5:00 pm' type start 8:15:30 \
    save "$work/typed.pdf"
holds "$work/typed.pdf" 'day	text	05.03.2031' 'short	text	3/5/1999' 'time	text	17:00' 'start	text	8:15:30'
expect 0 "^day	text	05.03.$(date +%Y)$" "$work/dates.pdf" type day 5.3. fields
expect 0 '^day	text	05.07.1940$' "$work/dates.pdf" type day 5.7.40 fields

# A total that is refused doesn't take the focus, and what is typed next, from the field where the person goes.
expect 0 '' resources/letter.pdf draw Tx litres 1 300,400 draw Tx km 1 300,350 draw Tx note 1 300,300 draw Tx rate 1 300,250 script '
    getField("rate").setAction("Keystroke", "AFNumber_Keystroke(1, 0, 0, 0, \"\", true)");
    getField("rate").setAction("Calculate", "event.value = getField(\"litres\").value / getField(\"km\").value")' \
    save "$work/rate.pdf"
expect 0 '^rate	text	0.08$' "$work/rate.pdf" key Tab write 40 key Tab write 500 key Tab write full key Tab fields
grep -q '^note	text	full$' "$work/out" || fail 'what is typed after a refused total is lost'

# What is no date is refused, and never read as another one.
for entry in 'm/yyyy 010224' 'mm/dd/yyyy 12/2024' 'HH:MM 8,5'; do
    "$program" resources/letter.pdf draw Tx day 1 300,400 script "getField('day').setAction('Keystroke',
        'AFDate_KeystrokeEx(\"${entry% *}\")')" type day "${entry#* }" >"$work/out" 2>"$work/err" && fail "$entry is taken"
done
for entry in yyyy-mm-dd:2024-02-01 DD.MM.YYYY:01.02.2024; do
    expect 0 "^day	text	${entry#*:}$" resources/letter.pdf draw Tx day 1 300,400 script "getField('day').setAction(
        'Keystroke', 'AFDate_KeystrokeEx(\"${entry%:*}\")')" type day 1.2.24 fields
done

# Between points the day comes first, whoever has written the date, unless the field's own points are behind months.
expect 0 '' resources/letter.pdf draw Tx day 1 300,400 script '
    for (const event of ["Keystroke", "Format"])
        getField("day").setAction(event, "AFDate_" + event + "Ex(\"mm/dd/yyyy\")")' save "$work/us.pdf"
for entry in 4.3.24:03/04/2024 15.4.2024:04/15/2024 4-3-24:04/03/2024 '４／３／２４:04/03/2024'; do
    expect 0 "^${entry#*:}$" "$work/us.pdf" type day "${entry%:*}" show day
done
expect 0 '^03/04/2024$' "$work/us.pdf" script 'getField("day").value = "4.3.2024"' show day

# With the year first, a date that ends with its year is read as elsewhere.
for picture in yyyy-mm-dd yyyy/mm/dd; do
    expect 0 '' resources/letter.pdf draw Tx day 1 300,400 script "for (const event of ['Keystroke', 'Format'])
        getField('day').setAction(event, 'AFDate_' + event + 'Ex(\"$picture\")')" save "$work/iso.pdf"
    for entry in 03.04.2024:04.03 3.4.24:04.03 25.3.24:03.25 3-Apr-24:04.03 25/3/2024:03.25 24-04-03:04.03; do
        expect 0 "^2024.${entry#*:}$" "$work/iso.pdf" type day "${entry%:*}" show day
    done
done

# What a field for whole numbers would round is refused, and so are several cells, which would make one number.
expect 0 '' resources/letter.pdf draw Tx count 1 300,400 draw Tx clip 1 300,300 script '
    for (const event of ["Keystroke", "Format"])
        getField("count").setAction(event, "AFNumber_" + event + "(0, 2, 0, 0, \"\", true)");
    getField("clip").multiline = true; getField("clip").value = "12\r500"' save "$work/whole.pdf"
for entry in count:2,5 count:2.5; do
    "$program" "$work/whole.pdf" type "${entry%:*}" "${entry#*:}" >"$work/out" 2>"$work/err" && fail "$entry is taken"
    grep -q '"count" takes whole numbers' "$work/err" || fail 'nobody says what the field takes'
done
for entry in count:1.250:1.250 count:3,0:3 count:１２３４:1.234; do
    IFS=: read -r field text shown <<<"$entry"
    expect 0 "^$shown$" "$work/whole.pdf" type "$field" "$text" show "$field"
done
"$program" "$work/whole.pdf" edit clip $'12\n500' menu 'Select All' menu Copy edit count '' menu Paste key Tab show count \
    >"$work/out" 2>"$work/err" && fail 'two cells make one number'

# Eight cells have no room for the whole year of a date with points. Scripts write it without them.
expect 0 '^day	text	01022024$' resources/letter.pdf draw Tx day 1 300,400 script '
    getField("day").setAction("Keystroke", "AFDate_KeystrokeEx(\"ddmmyyyy\")");
    getField("day").charLimit = 8; getField("day").comb = true;
    getField("day").value = "01.02.2024"' save "$work/cells.pdf" fields
"$program" "$work/cells.pdf" type day 05.06.2031 >"$work/out" 2>"$work/err" && fail 'a cut date is taken'

# A product that lies a little below its half is rounded up. The items of a list are read as people read them.
expect 0 '^15.649,58 €$' resources/letter.pdf draw Tx amount 1 300,400 draw ComboBox price 1 300,350 draw Tx double 1 300,300 script '
    for (const name of ["amount", "price"])
        for (const event of ["Keystroke", "Format"])
            getField(name).setAction(event, "AFNumber_" + event + "(2, 2, 0, 0, \" €\", false)");
    getField("price").setItems(["12,5", "1.250"]);
    getField("double").setAction("Calculate", "event.value = getField(\"price\").value * 2");
    getField("amount").value = 79.5 * 196.85' show amount save "$work/prices.pdf"
expect 0 '^1.250,00 €$' "$work/prices.pdf" choose price 1.250 show price
expect 0 '^double	text	2500$' "$work/prices.pdf" choose price 1.250 fields

# An empty row has no share in what is told of the others.
for result in AVG:15 MIN:10 MAX:20 SUM:30 PRD:0; do
    expect 0 "^result	text	${result#*:}$" resources/letter.pdf draw Tx a 1 300,400 draw Tx b 1 300,350 \
        draw Tx c 1 300,300 draw Tx result 1 300,250 script "getField('result').setAction('Calculate',
        'AFSimple_Calculate(\"${result%:*}\", [\"a\", \"b\", \"c\"])')" type a 10 type b 20 fields
done

# Totals read what people have typed into plain boxes as they show their own numbers, and so does the simplified
# notation. What a script has calculated with a decimal point has no groups.
for style in 0 2; do
    expect 0 '' resources/letter.pdf draw Tx a 1 300,400 draw Tx b 1 300,350 draw Tx sum 1 300,300 \
        draw Tx product 1 300,250 draw Tx part 1 300,200 draw Tx parts 1 300,150 script "
        for (const name of ['sum', 'product', 'parts'])
            getField(name).setAction('Format', 'AFNumber_Format(2, $style, 0, 0, \"\", true)');
        getField('sum').setAction('Calculate', 'AFSimple_Calculate(\"SUM\", [\"a\", \"b\"])');
        getField('product').setAction('Calculate', '/** BVCALC a*b EVCALC **/event.value='
            + 'AFMakeNumber(getField(\"a\").value)*AFMakeNumber(getField(\"b\").value)');
        getField('part').setAction('Calculate', 'event.value = getField(\"b\").value * 0.5625');
        getField('parts').setAction('Calculate', 'AFSimple_Calculate(\"SUM\", [\"part\"])')" save "$work/boxes$style.pdf"
done
while IFS='|' read -r style typed sum product; do
    expect 0 "^sum	text	$sum$" "$work/boxes$style.pdf" type b 2 type a "$typed" fields
    grep -q "^product	text	$product$" "$work/out" || fail "the notation reads $typed otherwise"
    grep -q '^parts	text	1.125$' "$work/out" || fail 'a calculated 1.125 has got a group'
done <<'END'
0|10,000|10002|20000
0|$1,250|1252|2500
0|1.125|3.125|2.25
0|CHF 20.-|22|40
2|10.000|10002|20000
2|10.000,-|10002|20000
2|1.250,50 €|1252.5|2501
2|20 EUR|22|40
2|12.5|14.5|25
END

# What did not come by way of the keys counts as its page shows it, in every script, and stays stored as it was.
expect 0 '' resources/letter.pdf draw Tx amount 1 300,400 draw Tx share 1 300,350 draw Tx sum 1 300,300 script '
    const format = (name, call, values) => { getField(name).value = values; getField(name).setAction("Format", call) };
    format("amount", "AFNumber_Format(2, 2, 0, 0, \" €\", false)", "1.234,50 €");
    format("share", "AFPercent_Format(0, 2)", "19%");
    getField("amount").setAction("Validate", "event.rc = event.value < 2000");
    getField("sum").setAction("Calculate", "event.value = getField(\"amount\").value + getField(\"share\").value")' \
    save "$work/stored.pdf"
expect 0 '^sum	text	1234.69$' "$work/stored.pdf" script 'calculateNow()' save "$work/added.pdf" fields
holds "$work/added.pdf" 'amount	text	1.234,50 €' 'share	text	19%'
expect 0 '^sum	text	1999.69$' "$work/stored.pdf" script 'getField("amount").value = "1.999,50"' fields
expect 0 '^sum	text	1234.69$' "$work/stored.pdf" script 'getField("amount").value = "2.000,50"; calculateNow()' fields

# Groups, a currency and the name of a month don't count for the length of a field. What has no room is refused as a
# whole, typed and pasted; scripts round.
expect 0 '' resources/letter.pdf draw Tx amount 1 300,400 draw Tx day 1 300,350 draw Tx clip 1 300,300 \
    draw Tx sum 1 300,250 script '
    for (const event of ["Keystroke", "Format"]) {
        getField("amount").setAction(event, "AFNumber_" + event + "(2, 2, 0, 0, \" €\", false)");
        getField("day").setAction(event, "AFDate_" + event + "Ex(\"dd.mm.yy\")");
    }
    getField("sum").setAction("Calculate", "event.value = getField(\"amount\").value * 0.19");
    getField("amount").charLimit = getField("day").charLimit = 8;
    getField("sum").charLimit = 4; getField("clip").value = "old";
    getField("amount").value = 7' save "$work/short.pdf"
while IFS='|' read -r field text shown; do
    for words in "edit $field|$text" "edit clip|$text|select 0 ${#text} menu Copy edit $field||menu Paste"; do
        IFS='|' read -r edit text rest empty paste <<<"$words"
        "$program" "$work/short.pdf" $edit "$text" ${rest:+$rest "$empty" $paste} key Tab show "$field" >"$work/out" 2>"$work/err"
        status=$?
        [ "$(cat "$work/out")" = "$shown" ] || fail "$words shows something else than $shown"
        [ $status = $([ "$shown" = '7,00 €' ] && echo 1 || echo 0) ] || fail "$words: exit $status"
    done
done <<'END'
amount|123.456,7 €|123.456,70 €
amount|123.456,78 €|7,00 €
day|1. Februar 2024|01.02.24
END
for entry in 146913.5682:146913.6 1234567.89:1234568; do
    expect 0 "^amount	text	${entry#*:}$" "$work/short.pdf" script "getField('amount').value = ${entry%:*}" fields
done
expect 0 '' "$work/short.pdf" type amount 100,3 export "$work/short.fdf"
expect 0 '^sum	text	19.057$' "$work/short.pdf" import "$work/short.fdf" fields

# What a person or another program has written into a data file means what it does when it is typed. A form's own
# export comes back as it was.
expect 0 '' resources/letter.pdf draw Tx a 1 300,400 draw Tx b 1 300,370 draw Tx c 1 300,340 draw Tx d 1 300,310 \
    draw Tx weight 1 300,280 draw Tx share 1 300,250 script '
    for (const event of ["Keystroke", "Format"]) {
        for (const name of ["a", "b", "c", "d"])
            getField(name).setAction(event, "AFNumber_" + event + "(2, 2, 0, 0, \"\", false)");
        getField("weight").setAction(event, "AFNumber_" + event + "(3, 2, 0, 0, \"\", false)");
        getField("share").setAction(event, "AFPercent_" + event + "(1, 2)");
    }' save "$work/comma.pdf"
given=(a 12.500 b -1.250 c 12.5 d 1234.56 weight 12.500 share 1.125)
printf '%s\t%s\t%s\t%s\t%s\t%s\n' a b c d weight share 12.500 -1.250 12.5 1234.56 12.500 1.125 >"$work/given.txt"
{
    echo "<xfdf xmlns='http://ns.adobe.com/xfdf/'><fields>"
    printf "<field name='%s'><value>%s</value></field>" "${given[@]}"
    echo '</fields></xfdf>'
} >"$work/given.xfdf"
for format in txt xfdf; do
    expect 0 '' "$work/comma.pdf" import "$work/given.$format" save "$work/given.pdf"
    holds "$work/given.pdf" 'a	text	12500' 'b	text	-1250' 'c	text	12.5' 'd	text	1234.56' 'weight	text	12.500' 'share	text	1.125'
done
expect 0 '' "$work/comma.pdf" script 'getField("a").value = 12.345' export "$work/own.txt" export "$work/own.xfdf"
for format in txt xfdf; do
    expect 0 '^12,35$' "$work/comma.pdf" import "$work/own.$format" show a
done

# A spreadsheet in such a language has the comma also for a form with decimal points.
expect 0 '' "$work/comma.pdf" script 'for (const event of ["Keystroke", "Format"]) for (const name of ["a", "b", "c", "d"])
    getField(name).setAction(event, "AFNumber_" + event + "(2, 0, 0, 0, \"\", false)")' save "$work/point.pdf"
printf 'a\tb\tc\td\n1250,5\t-0,1\t12,50\t1,250\n' >"$work/given.txt"
echo '<fields><a>1250,5</a><b>-0,1</b><c>12,50</c><d>1,250</d></fields>' >"$work/given.xml"
for format in txt xml; do
    expect 0 '' "$work/point.pdf" import "$work/given.$format" save "$work/given.pdf"
    holds "$work/given.pdf" 'a	text	1250.5' 'b	text	-0.1' 'c	text	12.50' 'd	text	1250'
done

# A comma is the decimal mark, however many digits and whatever unit follow it, and so is a point elsewhere. The unit
# that the page shows can be typed.
expect 0 '' resources/letter.pdf draw Tx litre 1 300,400 draw Tx weight 1 300,370 draw Tx dollars 1 300,340 \
    draw Tx clip 1 300,310 script '
    for (const event of ["Keystroke", "Format"]) {
        getField("litre").setAction(event, "AFNumber_" + event + "(3, 2, 0, 0, \" €\", false)");
        getField("weight").setAction(event, "AFNumber_" + event + "(4, 3, 0, 0, \" kg\", false)");
        getField("dollars").setAction(event, "AFNumber_" + event + "(3, 0, 0, 0, \"$\", true)");
    }' save "$work/units.pdf"
while IFS='|' read -r field text shown; do
    expect 0 "^$shown\$" "$work/units.pdf" type "$field" "$text" show "$field"
done <<'END'
litre|-1,799 €|-1,799 €
weight|12,500 kg|12,5000 kg
dollars|$1.799|[$]1.799
END
expect 0 '^1,799 €$' "$work/units.pdf" edit clip '1,799 €' select 0 7 menu Copy edit litre '' menu Paste key Tab show litre

# Viewers that run no scripts store what was typed. "20,-" is a whole amount, and no minus.
typed=(20,- '20.- €' 20,-- -20,– 1.200 1.200,- 12.50 '(20)' １２００ '1.200 EUR' 'Euro 20' '-20 Fr.' '20 all' '20 T€' –20)
words=()
for i in "${!typed[@]}"; do words+=(draw Tx "t$i" 1 300,$((700 - 30 * i))); done
expect 0 '' resources/letter.pdf "${words[@]}" script "[$(printf "'%s'," "${typed[@]}")].forEach((typed, i) => {
    getField('t' + i).value = typed;
    for (const event of ['Keystroke', 'Format'])
        getField('t' + i).setAction(event, 'AFNumber_' + event + '(2, 2, 0, 0, \"\", true)') })" save "$work/typed.pdf"
expect 0 '' "$work/typed.pdf" $(printf 'show t%d ' "${!typed[@]}") type t0 30,- show t0 type t0 12,345 show t0
printf '%s\n' 20,00 20,00 20,00 -20,00 1.200,00 1.200,00 12,50 -20,00 1.200,00 \
    1.200,00 20,00 -20,00 '20 all' '20 T€' -20,00 30,00 12,35 | diff - "$work/out" >"$work/err" ||
    fail 'typed amounts are others on the page'

# With room for three decimals, "1.250" is 1.25, as the field stores it. Who has filled it in without scripts, and writes
# a comma elsewhere, means 1250, also once the form was saved here; where nothing tells, it is named.
expect 0 '' resources/letter.pdf draw Tx fuel 1 300,400 draw Tx oil 1 300,370 draw Tx sum 1 300,340 script '
    for (const event of ["Keystroke", "Format"])
        for (const name of ["fuel", "oil"])
            getField(name).setAction(event, "AFNumber_" + event + "(3, 2, 0, 0, \"\", false)");
    getField("sum").setAction("Calculate", "event.value = getField(\"fuel\").value + getField(\"oil\").value")' \
    type fuel 111 type oil 222 save "$work/three.pdf"
expect 0 '' "$work/three.pdf" script 'resetForm(); 1' save "$work/oils.pdf"
expect 0 '' "$work/oils.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org set to ann@example.org click Distribute
while IFS='|' read -r fuel amount named; do
    cp "$work/three.pdf" "$work/filled.pdf"
    overwrite "$work/filled.pdf" '/V (111)' "/V ($fuel)"
    overwrite "$work/filled.pdf" '/V (222)' '/V (1.250)'
    expect 0 '' "$work/filled.pdf" fields save "$work/again.pdf"
    "$program" "$sample" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/filled.pdf" click btn1 answer "$work/oil.csv" \
        click OK click btn2 >"$work/out" 2>>"$work/err"
    "$program" "$work/oils_responses.pdf" menu 'Compile Returned Forms...' answer "$work/filled.pdf" click addf answer Yes click OK >"$work/out" 2>>"$work/err"
    [ "$(grep -c 'two ways: oil (1,250 and not 1.250,000)' "$work/err")" = $((3 * named)) ] || fail "1.250 beside $fuel"
    expect 0 "^sum	text	$amount$" "$work/again.pdf" type fuel 0 fields
    ! grep -q 'two ways' "$work/err" || fail '1.250 is named again'
done <<'END'
1100|1.25|1
12.5|1.25|0
1.100,5|1250|0
END
expect 0 '^1,250$' "$work/filled.pdf" type oil 1,250 show oil
expect 0 '' "$work/filled.pdf" export "$work/filled.fdf"
expect 0 '^oil	text	1250$' "$work/three.pdf" import "$work/filled.fdf" fields
expect 0 '' "$work/three.pdf" type oil 1,250 save "$work/typed.pdf"
overwrite "$work/typed.pdf" '/V (111)' '/V (1.100,5)'
expect 0 '^sum	text	1.25$' "$work/typed.pdf" type fuel 0 fields

# So it is with three digits behind the field's own mark, where it shows fewer: his other amounts tell, also in data.
for style in 0 2; do
    expect 0 '' resources/letter.pdf draw Tx total 1 300,400 draw Tx price 1 300,370 script '
        for (const event of ["Keystroke", "Format"])
            for (const name of ["total", "price"])
                getField(name).setAction(event, "AFNumber_" + event + "(2, '$style', 0, 0, \"\", false)")' \
        type total 111 type price 222 save "$work/style$style.pdf"
done
while IFS='|' read -r style total price shown named; do
    cp "$work/style$style.pdf" "$work/filled.pdf"
    overwrite "$work/filled.pdf" '/V (111)' "/V ($total)"
    overwrite "$work/filled.pdf" '/V (222)' "/V ($price)"
    expect 0 "^$shown\$" "$work/filled.pdf" show price save "$work/again.pdf"
    [ "$(grep -c 'two ways: price' "$work/err")" = "$named" ] || fail "$price beside $total"
    expect 0 "^$shown\$" "$work/again.pdf" show price
    ! grep -q 'two ways' "$work/err" || fail "$price is named again"
    [ "$named" = 0 ] || continue
    echo "<xfdf xmlns='http://ns.adobe.com/xfdf/'><fields><field name='total'><value>$total</value></field>
        <field name='price'><value>$price</value></field></fields></xfdf>" >"$work/given.xfdf"
    printf 'total\tprice\n%s\t%s\n' "$total" "$price" >"$work/given.txt"
    for format in xfdf txt; do expect 0 "^$shown\$" "$work/style$style.pdf" import "$work/given.$format" show price; done
done <<'END'
0|1.250,00|3.500|3,500.00|0
2|1,250.00|3,500|3.500,00|0
2|12,50|3,500|3,50|0
0|7|3.500|3.50|1
2|7|3,500|3,50|1
END
expect 0 '^3.50$' "$work/style0.pdf" type price 3.500 save "$work/typed.pdf" show price
overwrite "$work/typed.pdf" '/V (111)' '/V (1.250,00)'
expect 0 '^3.50$' "$work/typed.pdf" show price

# Scripts find in a text what its field says, and add amounts.
expect 0 '' resources/letter.pdf draw Tx code 1 300,400 draw Tx phone 1 300,370 draw Tx file 1 300,340 draw Tx day 1 300,310 \
    draw Tx a 1 300,280 draw Tx b 1 300,250 draw Tx tax 1 300,220 draw Tx line 1 300,190 draw Tx sum 1 300,160 script '
    const value = name => "getField(\"" + name + "\").value";
    getField("day").setAction("Keystroke", "AFDate_KeystrokeEx(\"ddmmyyyy\")");
    getField("tax").setAction("Calculate", "event.value = (" + value("a") + " / 5).toFixed(2)");
    getField("line").setAction("Calculate", "event.value = [" + ["code", "phone", "file", "day"].map(value) + "].join()");
    getField("sum").setAction("Calculate", "event.value = " + ["a", "b", "tax"].map(value).join("+"))' \
    type code 01067 type phone +49351123456 type file 2024-10 type day 1.2.24 type a 2.50 type b 3.00 save "$work/texts.pdf"
holds "$work/texts.pdf" 'line	text	01067,+49351123456,2024-10,01022024' 'sum	text	6'
expect 0 '^sum	text	16.6$' "$work/texts.pdf" type a 08 type b 07 fields # hours, days and months are numbers

finish
