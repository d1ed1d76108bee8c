#!/usr/bin/env bash
# Forms with pages of their own that were saved half-way go on as they were when they are opened again.
. pellumo/app/testing.sh
. pellumo/app/xfa_testing.sh

# tells LINE...: the last output of `accessible` has each of these once.
tells()
{
    local line
    for line; do
        [ "$(grep -cxF -- "    $line" "$work/out")" -eq 1 ] || fail "does not tell once: $line"
    done
}

size="w='80pt' h='20pt'"
content="$(button show 'more.presence = "visible" less.presence = "hidden" who.access = "readOnly"
    more.n.mandatory = "error" tent.addItem("Big")')
<field name='who' $size/><field name='less' $size/>
<field name='tent' $size><ui><choiceList/></ui></field>
<area><field name='own' $size><ui><choiceList/></ui><event activity='initialize'><script>\$.addItem(\"One\")</script></event></field></area>
<subform name='more' layout='tb' presence='hidden'><field name='n' $size/></subform>
<subform name='row'><occur min='1' max='9'/><field name='town' $size/></subform>$(button add '_row.addInstance(1)')"

# What scripts have shown, locked, asked for and filled is so for keys, and stays when the pages change.
for option in '' --needs-rendering; do
    form half "$content" '' $option
    expect 0 '' "$work/half.pdf" press 'f[0].show[0]' type 'f[0].more[0].n[0]' 2 save "$work/saved.pdf"
    expect 0 '' "$work/saved.pdf" press 'f[0].add[0]' key Shift+Tab ${option:+key Shift+Tab} key Shift+Tab accessible
    tells 'text field	n	2	focused, selected, required' 'text field	who		read-only' '  item		Big	' '  item		One	'
    # Whoever fills in the form after it was cleared is asked what a blank one asks.
    expect 0 '' "$work/saved.pdf" menu PeluForm:Forms_ClearForm save "$work/cleared.pdf" type 'f[0].less[0]' 3 menu Undo menu Undo type 'f[0].more[0].n[0]' 4
    expect 0 '' "$work/cleared.pdf" type 'f[0].less[0]' 3 type 'f[0].who[0]' Ann
done

# Hidden parts stay hidden, and shown ones are known by the pages where the form doesn't say it.
grep -q less "$work/out" && fail 'a hidden field is back'
qpdf --qdf --object-streams=disable "$work/saved.pdf" "$work/plain.pdf"
grep -aq ' presence="visible"' "$work/plain.pdf" || fail 'the form has not saved what it shows'
sed -i 's/ presence="visible"/                   /' "$work/plain.pdf"
expect 0 '' "$work/plain.pdf" press 'f[0].add[0]' accessible
tells 'text field	n	2	required'

# What the pattern for the data has no place for is there again, as long as they say the same. Who has typed just what
# they say, in another program, means that.
entry() { echo "<field name='$1' $size><ui><$2Edit/></ui><value><$3/></value><bind match='once'><picture>$4</picture></bind></field>"; }
for option in '' --written --dynamic; do
    form short "$(entry a numeric decimal 'num{zzz9}')$(entry b dateTime date 'date{YYMMDD}')<field name='c' $size/>" '' $option
    expect 0 '' "$work/short.pdf" type 'f[0].a[0]' 12.75 type 'f[0].b[0]' 1/17/1925 type 'f[0].c[0]' Ann save "$work/saved.pdf"
    [ "$(data "$work/saved.pdf" 'concat(//a, //b)')" = 13250117 ] || fail 'the data are not as the form wants them'
    qpdf --qdf --object-streams=disable "$work/saved.pdf" "$work/plain.pdf"
    while IFS=: read -r change expected; do
        [ "$option" = --dynamic ] && [ "$expected" = 13,Ann ] && continue # it has no fields of the document
        LC_ALL=C sed "$change" "$work/plain.pdf" >"$work/changed.pdf"
        expect 0 '' "$work/changed.pdf" fields
        [ "$(cut -f3 "$work/out" | paste -sd '|')" = "${expected/,/|Jan 17, 1925|}" ] || fail "$option, $change: not $expected"
    done <<'END'
s/x/x/:12.75,Ann
s/>Ann</>Eve</:12.75,Eve
s/>13</>14</:14,Ann
s/(12.75)/(13)/:13,Ann
END
done

# What a bad download has cut off of a page is no comment that would have to come onto the new one.
form lost "<field name='who' $size/>" '' --written
expect 0 '' "$work/lost.pdf" type 'f[0].who[0]' Ann save "$work/saved.pdf"
qpdf --qdf --object-streams=disable "$work/saved.pdf" "$work/plain.pdf"
list=$(grep -am1 -o '/Annots [0-9]*' "$work/plain.pdf")
sed -i "/^${list#* } 0 obj/,/\[/s/\[/[ 9999 0 R/" "$work/plain.pdf"
expect 0 '	who	Ann' "$work/plain.pdf" accessible
[ ! -s "$work/err" ] || fail 'a page that has lost a field is not laid out'

# Forms whose pages are made anew have the answers in sight that were so, and the texts of what was chosen.
for option in --written --dynamic; do
    form anew "<field name='yes' $size><ui><checkButton/></ui><items><text>1</text><text>0</text></items><event activity='change'>
        <script contentType='application/x-javascript'>more.presence = this.rawValue == 1 ? 'visible' : 'hidden'
        less.presence = this.rawValue == 1 ? 'hidden' : 'visible'; town.clearItems(); town.addItem('Old Town', '202')
        who.value.text.value = 'Trade'; more.n.mandatory = 'error'</script></event></field>
        <subform name='more' layout='tb' presence='hidden'><field name='n' $size/></subform><field name='less' $size/>
        <field name='town' $size><ui><choiceList/></ui></field>
        <draw name='who' $size><value><text>Nobody</text></value></draw>" '' $option
    expect 0 '' "$work/anew.pdf" type 'f[0].less[0]' Less press 'f[0].yes[0]' type 'f[0].more[0].n[0]' More \
        choose 'f[0].town[0]' 'Old Town' save "$work/more.pdf" press 'f[0].yes[0]' save "$work/less.pdf"
    expect 0 '	n	More	required$' "$work/more.pdf" accessible
    for answer in More Less; do
        expect 0 '' "$work/${answer,,}.pdf" print "$work/paper.pdf"
        [ "$(pdftotext "$work/paper.pdf" - | tr -d '[:space:]')" = "${answer}OldTownTrade" ] || fail "$option: on paper, $answer isn't alone"
    done
done

# What other data fill in is in sight, whether a script has hidden it or none has shown it yet.
echo '<f><own>1</own><other><n>2</n></other></f>' >"$work/both.xml"
for option in '' --needs-rendering --written --dynamic; do
    form filled "$(button hide 'own.presence = "hidden"')$(button show 'other.presence = "visible"')<field name='own' $size/>
        <subform name='other' layout='tb' presence='hidden'><field name='n' $size/></subform>" '' $option
    expect 0 '' "$work/filled.pdf" press 'f[0].hide[0]' save "$work/saved.pdf"
    qpdf --qdf --object-streams=disable "$work/saved.pdf" - | LC_ALL=C sed 's,<own$,<own>1</own><x,; s,<n$,<n>2</n><x,' >"$work/edited.pdf"
    for words in edited.pdf "saved.pdf import $work/both.xml"; do
        expect 0 '' "$work/"$words print "$work/paper.pdf"
        [ "$(pdftotext "$work/paper.pdf" - | tr -d '[:space:]')" = 12 ] || fail "$option: hidden on paper after ${words% *}"
    done
done

# What was chosen and typed is there, whatever the form's scripts begin with. A list may be that of another choice, once
# another program has changed one.
begins() { echo "<event activity='initialize'><script>$1</script></event>"; }
for option in '' --written --dynamic; do
    form begun "$(button fill 'more.presence = "visible" town.clearItems() town.addItem("New", "1") place.addItem("Far", "1")')
        <field name='part' $size><ui><choiceList/></ui><items><text>A</text><text>B</text></items></field>
        <field name='place' $size><ui><choiceList/></ui></field>
        <field name='town' $size><ui><choiceList/></ui>$(begins '$.addItem("Old", "1")')</field>
        <subform name='more' layout='tb'>$(begins '$.presence = "hidden"')<field name='n' $size/></subform>" '' $option
    expect 0 '' "$work/begun.pdf" press 'f[0].fill[0]' choose 'f[0].part[0]' A choose 'f[0].place[0]' Far choose 'f[0].town[0]' New \
        type 'f[0].more[0].n[0]' 7 save "$work/saved.pdf"
    qpdf --qdf --object-streams=disable "$work/saved.pdf" - | LC_ALL=C sed 's,>A<,>B<,' >"$work/edited.pdf"
    for texts in 'saved Far|New|7' 'edited B|1|Old'; do
        expect 0 '' "$work/${texts% *}.pdf" print "$work/paper.pdf"
        [ "$(pdftotext "$work/paper.pdf" - | tr -d ' ' | grep -cxE "${texts#* }")" = 3 ] || fail "$option: ${texts% *} reads otherwise"
    done
done

# So are the lists of rows that have one name, and each a design of its own.
pos="<subform name='pos'><field name='item' $size><ui><choiceList/></ui></field></subform>"
form rows "$(button fill 'xfa.resolveNode("f.pos[1].item").addItem("Tent", "1")')$pos$pos" ''
expect 0 '' "$work/rows.pdf" press 'f[0].fill[0]' choose 'f[0].pos[1].item[0]' Tent save "$work/saved.pdf"
expect 0 '^Tent$' "$work/saved.pdf" script 'xfa.resolveNode("xfa.form.f.pos[1].item").getDisplayItem(0)'

# What others have shown, unlocked, asked for and written stays behind the scripts with which a form begins each time. What
# these decide anew counts, and so does what they bring back after the form was saved.
echo '<f><more><n>7</n></more></f>' >"$work/more.xml"
for option in '' --needs-rendering; do
    form begun "$(begins 'who.access = "readOnly" who.mandatory = "disabled" more.presence = "hidden" draft.presence = "visible"
            if (stage == 2) then stage.access = "readOnly" else stage.access = "open" endif')
        <event activity='preSave' ref='\$form'><script>draft.presence = \"hidden\"</script></event>
        $(button open 'who.access = "open" who.mandatory = "error" more.presence = "visible" who.caption.value.text.value = "Name"')
        <field name='stage' $size/><field name='who' $size><caption><value><text>?</text></value></caption></field><field name='draft' $size/>
        <subform name='more' layout='tb'><field name='n' $size/></subform>" '' $option
    expect 0 '' "$work/begun.pdf" press 'f[0].open[0]' save "$work/once.pdf"
    expect 0 '' "$work/once.pdf" type 'f[0].stage[0]' 2 save "$work/twice.pdf"
    expect 0 '' "$work/twice.pdf" accessible
    tells 'text field	stage	2	read-only' 'text field	Name		required' 'text field	draft		' 'text field	n		'
    expect 0 '' "$work/begun.pdf" import "$work/more.xml"
    grep -q " don't show: n (7)\.$" "$work/err" || fail "$option: nobody hears that the form hides what was imported"
done

# Who has corrected what the form begins with hears that it does so again. Nobody has entered the time.
form usual "<field name='town' $size>$(begins '$ = "Ulm"')</field><field name='now' $size>$(begins '$ = Time()')</field>" ''
expect 0 '' "$work/usual.pdf" type 'f[0].town[0]' Bonn save "$work/saved.pdf"
echo '<f><town>Bonn</town></f>' >"$work/town.xml"
for words in saved.pdf "usual.pdf import $work/town.xml"; do
    expect 0 'town.0.	text	Ulm$' "$work/"$words fields
    grep -q ' was entered: town (Bonn, now Ulm)\.$' "$work/err" || fail "nobody hears that the town is another one: ${words% *}"
done
expect 0 '' "$work/usual.pdf" save "$work/saved.pdf"
expect 0 '' "$work/saved.pdf" fields
[ -s "$work/err" ] && fail 'what nobody has entered is told'
form late "<field name='town' $size><event activity='docReady' ref='\$host'><script>\$form.f.town = \"Ulm\"</script></event></field>" ''
expect 0 '' "$work/late.pdf" type 'f[0].town[0]' Bonn save "$work/saved.pdf"
expect 0 '' "$work/saved.pdf" fields
grep -q 'town (Bonn, now Ulm)' "$work/err" || fail 'nobody hears of a town that a form replaces once it is open'
form kids "$(begins '_row.setInstances(1)')<subform name='row'><occur max='9'/><field name='kid' $size/></subform>" '' --dynamic
expect 0 '' "$work/kids.pdf" script 'xfa.form.f._row.setInstances(3)' type 'f[0].row[1].kid[0]' Ben save "$work/saved.pdf" export "$work/kids.xml"
for words in saved.pdf "kids.pdf import $work/kids.xml"; do
    expect 0 '' "$work/"$words
    grep -q ' removed rows that were filled in: kid (Ben)\.$' "$work/err" || fail "nobody hears that a row is gone: ${words% *}"
done

# Another program may keep the fields alone.
for option in '' --needs-rendering; do
    form sums "<field name='n' $size/><field name='sum' $size><calculate><script>n * 2</script></calculate></field>" '' $option
    expect 0 '' "$work/sums.pdf" type 'f[0].n[0]' 2 save "$work/saved.pdf"
    qpdf --qdf --object-streams=disable "$work/saved.pdf" - | LC_ALL=C sed 's,^    /XFA ,    /Was ,' >"$work/kept.pdf"
    expect 0 'sum.0.	text	4$' "$work/kept.pdf" fields
    grep -q 'has left out the scripts' "$work/err" || fail "$option: nobody hears that totals stand still"
done

# A row that a script moves takes with it what stands in no data, and what is being typed.
form rows "<subform name='row'><occur min='1' max='9'/><field name='note' $size><ui><textEdit/></ui><bind match='none'/></field></subform>" \
    '<row/><row/>' --needs-rendering
expect 0 '' "$work/rows.pdf" type 'f[0].row[0].note[0]' one type 'f[0].row[1].note[0]' two save "$work/saved.pdf"
for words in 'two' "three edit f[0].row[1].note[0] three"; do
    expect 0 "row.0..note.0.	text	${words%% *}$" "$work/saved.pdf" ${words#"${words%% *}"} script 'xfa.form.f._row.removeInstance(0)' fields
done

# What was typed on a page that is gone for a while comes back with it, also later, unless the form is cleared.
head="<field name='initials' $size><bind match='none'/></field>"
second='f[0].#pageSet[0].#pageArea[1].initials[1]'
for option in --needs-rendering --dynamic; do
    form gone "<field name='note' w='180pt' minH='20pt'><ui><textEdit multiLine='1'/></ui></field><field name='who' $size/>" '' $option
    expect 0 '' "$work/gone.pdf" type 'f[0].note[0]' "$(seq 70)" type "$second" Zoe type 'f[0].note[0]' short save "$work/short.pdf"
    expect 0 '' "$work/short.pdf" type 'f[0].who[0]' Ann save "$work/again.pdf"
    expect 0 'initials.1.	text	Zoe$' "$work/again.pdf" type 'f[0].note[0]' "$(seq 70)" fields
    expect 0 'initials.1.	text	$' "$work/again.pdf" menu PeluForm:Forms_ClearForm type 'f[0].note[0]' "$(seq 70)" fields
done

# What somebody has typed is there again, whatever the form's scripts have made of its data meanwhile.
data=xfa.datasets.data.f.nodes
while read -r script; do
    form taken "<field name='who' $size/><field name='last' $size><event activity='exit'>
        <script contentType='application/x-javascript'>$script</script></event></field>" '' --dynamic
    expect 0 '' "$work/taken.pdf" type 'f[0].who[0]' Ann type 'f[0].last[0]' x save "$work/saved.pdf"
    expect 0 'who.0.	text	Ann$' "$work/saved.pdf" fields
done <<END
$data.remove($data.item(0))
$data.item(0).name = "other"
$data.insert(xfa.datasets.createNode("dataValue", "who"), $data.item(0))
$data.append(xfa.datasets.createNode("dataGroup", "g")); xfa.datasets.data.f.g.nodes.append($data.item(0))
xfa.datasets.data.name = "other"
xfa.nodes.remove(xfa.datasets)
xfa.datasets.loadXML(xfa.datasets.saveXML(), false, true)
END

# Plain and rich texts keep the same distance from the border of a field that may grow with them.
note() { echo "<field name='note' w='99pt' minH='28pt'><font typeface='Liberation Serif' size='11pt'/><ui><textEdit multiLine='1'
allowRichText='$1'><border><edge/></border><margin leftInset='3pt'/></textEdit></ui><value><text>Ann</text></value></field>"; }
form notes "$(note 0)$(note 1)" '' --needs-rendering
expect 0 '' "$work/notes.pdf" save "$work/saved.pdf"
expect 0 '' "$work/saved.pdf" print "$work/paper.pdf"
pdftotext -bbox "$work/paper.pdf" - | awk -F'"' '/>Ann</ { if (from) exit ($4 - from - 28) ^ 2 > .01; from = $4 }' \
    || fail 'a rich text stands elsewhere'

finish
