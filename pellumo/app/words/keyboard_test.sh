#!/usr/bin/env bash
. pellumo/app/testing.sh

# form NAME CONTENT [OPTION]: an XFA form with this in its one subform.
form()
{
    cat >"$work/form.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.6/"><subform name="f" layout="tb">
  <pageSet><pageArea name="P"><contentArea x="36pt" y="36pt" w="300pt" h="300pt"/>
    <medium stock="custom" short="372pt" long="400pt"/></pageArea></pageSet>$2</subform></template></xfa>
END
    resources/test-forms/xfa/to_pdf.py "$work/form.xdp" "$work/$1.pdf" "${@:3}"
}

# field NAME MORE: a text field.
field() { echo "<field name='$1' w='200pt' h='20pt'><ui><textEdit/></ui>${2-}</field>"; }

# button NAME CAPTION ATTRIBUTES: a radio button.
button()
{
    echo "<field name='$1' w='200pt' h='20pt' ${3-}><ui><checkButton/></ui><items><text>$1</text></items>
      <caption><value><text>$2</text></value></caption></field>"
}

# way FILE KEY TIMES WORD...: what has the focus after each press, in one line.
way()
{
    local presses=() i
    for ((i = 0; i < $3; i++)); do presses+=(key "$2" accessible); done
    "$program" "$1" "${@:4}" "${presses[@]}" 2>"$work/err" |
        grep focused | cut -f 2,3 | tr -d ' ' | tr '\t\n' ': ' | sed 's/: / /g'
}

# follow EXPECTED FILE KEY TIMES WORD...
follow()
{
    local got
    got=$(way "${@:2}")
    [ "$got" = "$1 " ] || fail "${*:2}: the way is '$got' and not '$1'"
}

expect 1 "there is no key 'Tap'" "$sample" key Tap
expect 0 '^name	text	Jo$' "$sample" key Tab write Joe key Backspace key Tab fields

# Escape closes an open list, and then drops what was chosen before.
for kind in '' "textEntry='1'"; do
    form list "<field name='c' w='90pt' h='20pt'><ui><choiceList $kind/></ui><value><text>Bern</text></value><items>
      <text>Bern</text><text>Chur</text><text>Genf</text></items></field>$(field b)" --needs-rendering
    open=(key Tab write Genf key Alt+Down key Up key Escape)
    expect 0 '^f.0..c.0.	dropdown	Genf$' "$work/list.pdf" "${open[@]}" key Tab fields
    expect 0 '^f.0..c.0.	dropdown	Bern$' "$work/list.pdf" "${open[@]}" key Escape key Tab fields
done

# From a link in a text, Tab goes on in the form's order, and the link doesn't come again at the end.
link="<draw name='t' w='200pt' h='20pt'><value><exData contentType='text/html'><body
  xmlns='http://www.w3.org/1999/xhtml'><p><a href='http://x.org/1'>One</a> <a href='http://x.org/2'>two</a></p>
  </body></exData></value></draw>"
for option in --needs-rendering --written; do
    form links "$(field a)$link$(field b)" $option
    expect 0 '^f\[0\].b\[0\]	text	B$' "$work/links.pdf" key Tab key Tab key Tab key Tab write B key Tab fields
    expect 0 '^f\[0\].a\[0\]	text	A$' "$work/links.pdf" key Tab key Tab key Tab key Tab key Tab write A key Tab fields
    expect 0 '^f\[0\].b\[0\]	text	B$' "$work/links.pdf" key Shift+Tab key Shift+Tab key Shift+Tab key Shift+Tab \
        key Shift+Tab write B key Tab fields
done

# Without any words, buttons are called what their group is.
for option in --written --needs-rendering; do
    form grid "<subform><exclGroup name='g' layout='row'>$(button 1 '') <field w='20pt' h='20pt'><ui><checkButton/></ui>
      <items><text>2</text></items></field></exclGroup></subform>" $option
    expect 0 '^ *radio button	g\. 2		$' "$work/grid.pdf" accessible
done

# Buttons say question and answer. One that is closed can't be chosen while the others can.
form bikes "$(field a "<validate nullTest='error'/>")<exclGroup name='g' layout='tb'>
  <caption><value><text>Which bike?</text></value></caption>
  $(button 1 Red)$(button 2 Blue "access='readOnly'")$(button 3 Green)</exclGroup>$(field z)"
for option in '' --needs-rendering; do
    [ -z "$option" ] || "$program" "$work/bikes.pdf" save "$work/bikes.pdf"
    expect 0 '^    text field	a		required$' "$work/bikes.pdf" accessible
    expect 0 '^    radio button	Which bike? Blue		read-only$' "$work/bikes.pdf" accessible
    follow 'a Whichbike?Red z a' "$work/bikes.pdf" Tab 4
    expect 0 '^f\[0\].g\[0\]	radio	3$' "$work/bikes.pdf" key Tab key Tab key Space key Down fields
    expect 1 'did not change\|read-only' "$work/bikes.pdf" press 'f[0].g[0]:2'
    # What Undo brings back may be refused, and the next words go on.
    expect 1 'a needs a value' "$work/bikes.pdf" key Tab write A key Tab menu Undo key Tab key Tab write Z save "$work/z.pdf"
    expect 0 '^f\[0\].z\[0\]	text	Z$' "$work/z.pdf" fields
done

# A button that takes itself away leaves people where it was, and the rows below keep their names.
rows="$(field top)<subform name='row' layout='lr-tb' w='300pt'><occur min='0' max='-1' initial='3'/>$(field item)
  <field name='gone' w='80pt' h='20pt'><ui><button/></ui><event activity='click'><script
    contentType='application/x-javascript'>_row.removeInstance(this.parent.index)</script></event></field></subform>
  <subform name='one' layout='tb'><field name='next' w='80pt' h='20pt'><ui><button/></ui><event activity='click'>
    <script contentType='application/x-javascript'>two.presence='visible'; one.presence='hidden'</script></event></field>
  </subform><subform name='two' layout='tb' presence='hidden'>$(field x)</subform>$(field z)"
for option in --written --dynamic; do
    form rows "$rows" "$option"
    follow 'item gone next' "$work/rows.pdf" Tab 3 key Tab key Tab key Tab key Tab key Tab key Return
    follow 'x z top' "$work/rows.pdf" Tab 3 key Shift+Tab key Shift+Tab key Return
    follow 'gone item gone' "$work/rows.pdf" Shift+Tab 3 key Shift+Tab key Shift+Tab key Return
done

# A text that goes on on the next pages is one field, and each page has its part of what is typed.
form long "<field name='l' w='280pt' minH='40pt'><ui><textEdit multiLine='1'/></ui>
  <value><text>$(seq 400 | tr '\n' ' ')</text></value></field>$(field z)" --needs-rendering
follow 'l:123 z l:123' "$work/long.pdf" Tab 3 type 'f[0].l[0]' 123
for last in 380 99; do
    expect 0 '' "$work/long.pdf" type 'f[0].l[0]' "$(seq "$last" | tr '\n' ' ')" save "$work/long.pdf" \
        print "$work/paper.pdf"
    pdftotext "$work/paper.pdf" - | grep -o '[0-9]*' | sort -n | cmp -s - <(seq "$last") ||
        fail "the text to $last is not shown once"
done

# Where the chosen button is closed, Tab reaches the others.
closed=$(button 1 Red "access='protected'")
form sold "<exclGroup name='g' layout='tb'>${closed%</field>}<value><text>1</text></value></field>
  $(button 2 Blue)</exclGroup>$(field z)" --dynamic
follow 'Blue z Blue' "$work/sold.pdf" Tab 3

# What stands in the open edit is told, the row of a list too, and no password.
expect 0 '^    text field	Your first and last name	Jo	focused$' "$sample" key Tab write Jo accessible
expect 0 '^    text field	A password[^	]*	\*\*	focused, password$' "$sample" edit password ab accessible
expect 0 '^      item		Japan	selected$' "$sample" choose country Japan accessible

# Who saves or prints in the middle of a field goes on typing where he was, also in what is not yet right:
# that isn't in the file, which is no success.
short='getField("name").setAction("Validate", "event.rc = event.value.length > 3")'
expect 1 'does not take what was entered' "$sample" script "$short" key Tab write Jon key Left save "$work/saved.pdf" \
    write h key Tab save "$work/later.pdf"
holds "$work/saved.pdf" 'name	text	'
holds "$work/later.pdf" 'name	text	John'
for option in '' --written --dynamic; do
    form ab "$(field a)$(field b)" $option
    expect 0 '^    text field	a	JohnX	focused$' "$work/ab.pdf" key Tab write Jon key Left save "$work/saved.pdf" \
        write h key Right print "$work/paper.pdf" write X accessible
    holds "$work/saved.pdf" 'f[0].a[0]	text	Jon'
done

# So is the choice in a list saved and printed while he goes through it.
expect 0 '^workshops	list	Kites for children$' "$sample" $(yes 'key Tab' | head -n 6) key Down save "$work/saved.pdf" \
    key Down print "$work/paper.pdf" key Down key Tab fields
holds "$work/saved.pdf" 'workshops	list	Bridles and knots'
for option in '' --needs-rendering --dynamic; do
    for open in always multiSelect; do
        form days "<field name='l' w='90pt' h='60pt'><ui><choiceList open='$open'/></ui><items><text>Mon</text>
          <text>Tue</text><text>Wed</text></items><value><text>Mon</text></value></field>$(field b)" $option
        expect 0 '^f.0..l.0.	list	Wed$' "$work/days.pdf" key Tab key Down save "$work/saved.pdf" key Down key Tab fields
        holds "$work/saved.pdf" 'f[0].l[0]	list	Tue'
    done
done

# What the open field refuses then isn't in the file, which is no success.
for option in --needs-rendering --dynamic; do
    form born "<field name='d' w='90pt' h='20pt'><ui><dateTimeEdit/></ui><value><date/></value></field>$(field b)" $option
    for word in save print; do
        rm -f "$work/saved.pdf"
        expect 1 'cannot hold' "$work/born.pdf" key Tab write 2020-02-31 $word "$work/saved.pdf"
    done
done

# Also where the text makes the form lay out its pages anew meanwhile.
form grows "<field name='a' w='170pt' minH='20pt'><ui><textEdit multiLine='1'/></ui></field>$(field b)" --needs-rendering
expect 0 '^f.0..a.0.	text	1.*9 end$' "$work/grows.pdf" key Tab write "$(seq 9)" save "$work/saved.pdf" \
    write ' end' key Tab fields

# What isn't taken is told.
expect 1 'Not all of what was typed is taken' "$sample" script 'getField("member").charLimit = 3' edit member '' write 12345

# It has the name that people hear, also in a table without captions. And a blank is no date.
day="<field name='x1' w='170pt' h='20pt'><ui><dateTimeEdit/></ui><value><date/></value>
  <assist><toolTip>Arrival</toolTip></assist></field>"
for option in '' --dynamic; do
    form day "$day$(field z)" $option
    "$program" "$work/day.pdf" key Tab write soon key Tab >"$work/out" 2>"$work/err"
    grep -q '"Arrival" cannot hold "soon". Write it like "Dec 25, 2031"' "$work/err" ||
        fail 'nobody says which date the field takes'
    expect 0 '^f\[0\].x1\[0\]	text	$' "$work/day.pdf" key Tab key Space key Tab fields
done
expect 0 '^member	text	$' "$sample" script 'getField("member").setAction("Keystroke", "AFDate_Keystroke(0)")' \
    edit member '' key Space key Tab fields

# Who submits a form by key hears what is missing, and is there.
content="$(field a)<exclGroup name='g' layout='tb'><caption><value><text>Which bike?</text></value></caption>
  <validate nullTest='error'/>$(button 1 Red)$(button 2 Blue)</exclGroup><field name='send' w='80pt' h='20pt'><ui><button/></ui>
  <event activity='click'><submit format='xml' target='http://127.0.0.1:9/'/></event></field>"
for option in '' --needs-rendering --dynamic; do
    form needed "$content" $option
    "$program" "$work/needed.pdf" key Tab key Tab key Tab key Return accessible >"$work/out" 2>"$work/err" &&
        fail 'a refused submission ends with 0'
    grep -q 'radio button	.*Red		focused, required$' "$work/out" || fail 'the missing answer has no focus'
    grep -q 'required field is empty.*Which bike' "$work/err" || fail 'nobody says what is missing'
done
"$program" "$sample" script 'getField("name").required = true' answer Allow script \
    'this.submitForm("http://127.0.0.1:9/")' 2>"$work/err"
grep -q 'The first one is "Your first and last name"' "$work/err" || fail 'the first field that is missing has no name'

# Where a script refuses a value, whoever submits hears which one, and is there, too.
number='<ui><numericEdit/></ui><value><integer>'
content="<field name='from' w='170pt' h='20pt'>${number}9</integer></value></field>
  <field name='to' w='170pt' h='20pt'>${number}7</integer></value><validate scriptTest='error'><message><text
    name='scriptTest'>That is too early.</text></message><script>\$ &gt; from</script></validate></field>
  <field name='send' w='80pt' h='20pt'><ui><button/></ui>
    <event activity='click'><submit format='xml' target='http://127.0.0.1:9/'/></event></field>"
for option in '' --needs-rendering --dynamic; do
    form refused "$content" $option
    "$program" "$work/refused.pdf" key Tab key Tab key Tab key Return accessible >"$work/out" 2>"$work/err" &&
        fail 'a refused submission ends with 0'
    grep -q 'text field	to	7	focused' "$work/out" || fail 'the refused answer has no focus'
    grep -q 'not valid is in "to"' "$work/err" || fail 'nobody says which value is refused'
done

# A choice stays, and the focus with it, where it brings up another part of the form.
group="<exclGroup name='g' layout='tb'>$(button 1 Yes)$(button 2 No)<event activity='change'>
  <script contentType='application/x-javascript'>more.presence = 'visible'</script></event></exclGroup>
  <subform name='more' layout='tb' presence='hidden'>$(field z)</subform>"
for option in --written --needs-rendering --dynamic; do
    form part "$group" $option
    expect 0 '^f.0..g.0.	radio	2$' "$work/part.pdf" key Tab key Space key Down key Tab write x fields
    expect 0 '^f.0..g.0.	radio	1$' "$work/part.pdf" press 'f[0].g[0]:1' type 'f[0].more[0].z[0]' x fields
done

# A new row can be filled in at once also where the pages were written when the form was opened, and sums go on.
rows="<subform name='r' layout='tb'><occur max='9'/>$(field a)</subform><field name='add' w='80pt' h='20pt'><ui><button/></ui>
  <event activity='click'><script contentType='application/x-javascript'>xfa.host.setFocus(_r.addInstance().a)</script></event>
  </field><field name='all' w='170pt' h='20pt'><ui><textEdit/></ui><calculate><script>concat(r[0].a, r[1].a)</script></calculate></field>"
form rows "$rows" --needs-rendering
expect 0 '^    text field	all	AnnBob	$' "$work/rows.pdf" key Tab write Ann key Tab key Return accessible write Bob key Tab accessible save "$work/longer.pdf"
holds "$work/longer.pdf" 'f[0].r[1].a[0]	text	Bob'
! grep place "$work/err" || fail 'the row has no place'

# Nor does a text go unheard where there is nothing to type.
for option in --needs-rendering --dynamic; do
    form mute "$(field a | sed "s/name=/access='readOnly' &/")$(button c Yes)<field name='t' w='90pt' h='20pt'>
      <ui><choiceList/></ui><items><text>Bern</text></items></field>" $option
    for tabs in 1 2 3; do
        for before in '' 'key Escape' 'key Return'; do
            [ "$tabs $before" != '3 key Return' ] || continue # which opens the list
            expect 1 'Not all of what was typed is taken' "$work/mute.pdf" $(yes 'key Tab' | head -n $tabs) $before write Genf
        done
    done
done

# What a key or a field that is left was to send, and didn't, is told as well.
"$program" "$sample" script 'getField("clear").setAction("MouseUp", "mailDoc(false, \"a@x.org\")")' key Shift+Tab \
    key Return 2>"$work/err" && fail 'a mail was not sent, and that is no failure'
grep -q "answer was not 'Send'" "$work/err" || fail 'nobody says that the mail was not sent'

# So is what the author says of a value that is missing.
form size "$(field a "<validate nullTest='error'><message><text name='nullTest'>Choose a size.</text></message></validate>")
  <field name='b' w='80pt' h='20pt'><ui><button/></ui><event activity='click'><submit target='mailto:a@x.org'/></event></field>"
"$program" "$work/size.pdf" key Tab key Tab key Return 2>"$work/err"
grep -q 'Choose a size' "$work/err" || fail 'the author is not heard'

# Or where a script leaves out what was typed; but not for the blanks between numbers.
only='event.change = event.change.replace(/[^0-9]/g, "")'
expect 0 '^member	text	12$' "$sample" script "getField('member').setAction('Keystroke', '$only')" type member '1 2' fields
for option in '' --dynamic; do
    form only "$(field a "<event activity='change'><script contentType='application/x-javascript'>${only//event/xfa.event}</script></event>")" $option
    expect 0 '' "$work/only.pdf" key Tab write '1 2'
    expect 1 "Not all of what was typed is taken by 'a'" "$work/only.pdf" key Tab write 1b2
    # A wrong number stays until its field is left, and is told then.
    form wrong "<field name='n' w='90pt' h='20pt'><ui><numericEdit/></ui><value><integer/></value></field>$(field z)" $option
    expect 1 'cannot hold "12x"' "$work/wrong.pdf" key Tab write 12x key Tab
done

# Links are followed by key.
"$program" "$work/links.pdf" key Tab key Tab key Return 2>"$work/err"
grep -q 'http://x.org/1$' "$work/err" || fail 'a link is not followed'

# What appears as a field is left comes next.
form more "$(field a "<event activity='exit'><script contentType='application/x-javascript'>b.presence='visible'</script>
  </event>")$(field b | sed "s/name=/presence='hidden' &/")$(field z)" --needs-rendering
follow 'b z a' "$work/more.pdf" Tab 3 key Tab

# So does the next entry where what was left has changed the sizes of the fields: it takes the place of the old
# one, and the sums go on.
number="<ui><numericEdit/></ui><font typeface='Nimbus Sans' size='10pt'/>"
form sums "<subform name='r' layout='table' columnWidths='90pt 90pt 90pt'><subform name='x' layout='row'>
  <field name='a'>$number</field><field name='b'>$number<value><float>5</float></value></field>
  <field name='c'>$number<calculate><script>a * b</script></calculate></field></subform></subform>" --needs-rendering
expect 0 '^f.*c.0.	text	8$' "$work/sums.pdf" key Tab write 2 key Tab write 4 key Tab fields

# An amount stays as it is typed behind a text that has moved the pages, whose leaders a script fills each time.
number="<ui><numericEdit/></ui><format><picture>num{z,zzz,zz9.99}</picture></format>"
form carried "<subform name='t' layout='tb' w='300pt'><overflow leader='c'/><subform name='c' id='c' layout='tb'>
  <occur min='0' max='-1'/><field name='s' w='90pt' minH='20pt'>$number<event activity='ready' ref='\$layout'>
    <script contentType='application/x-javascript'>this.rawValue = 7</script></event></field></subform>
  <field name='a' w='90pt' minH='20pt'><ui><textEdit multiLine='1'/></ui></field>
  <field name='n' w='90pt' h='20pt'>$number</field><draw w='90pt' h='200pt'/><draw w='90pt' h='200pt'/></subform>" \
    --needs-rendering
expect 0 '^f.*n.0.	text	1,234.00$' "$work/carried.pdf" type 'f[0].t[0].a[0]' "$(echo long text {1..20})" \
    type 'f[0].t[0].n[0]' 1234 fields

# Or while its own script changes the pages. So does a date, and a text whose field goes out of sight is stored.
for option in --needs-rendering --written; do
    toggle="<event activity='change'><script contentType='application/x-javascript'>
      b.presence = b.presence == 'hidden' ? 'visible' : 'hidden'</script></event>"
    date="<ui><dateTimeEdit/></ui><value><date/></value><format><picture>DD.MM.YYYY</picture></format>"
    form changing "<field name='n' w='90pt' h='20pt'>$number$toggle</field><field name='d' w='90pt' h='20pt'>$date$toggle</field>
      $(field b)$(field g "${toggle//b.presence/g.presence}")$(field z '<calculate><script>g</script></calculate>')" $option
    expect 0 '^f.*n.0.	text	100.00$' "$work/changing.pdf" type 'f[0].n[0]' 100 fields
    expect 0 '^f.*n.0.	text	-5.00$' "$work/changing.pdf" type 'f[0].n[0]' -5 fields
    expect 0 '^f.*d.0.	text	31.01.2027$' "$work/changing.pdf" type 'f[0].d[0]' 31.01.2027 fields
    expect 0 '^f.*z.0.	text	x$' "$work/changing.pdf" edit 'f[0].g[0]' x fields
    form listed "<field name='l' w='90pt' h='20pt'><ui><choiceList textEntry='1'/></ui><items><text>A</text></items><items save='1'>
      <text>1</text></items>${toggle//b.presence/l.presence}</field>$(field z '<calculate><script>l</script></calculate>')" $option
    expect 0 '^f.*z.0.	text	1$' "$work/listed.pdf" edit 'f[0].l[0]' A fields
done

# A click that leaves a growing or shrinking text edits the field that was clicked, wherever that has come to.
long=$(printf 'It is a long remark. %.0s' {1..36})
while read -r option name entry; do
    form remark "$(field a)<field name='r' w='200pt' minH='20pt'><ui><textEdit multiLine='1'/></ui></field>$(field z)
      <field name='d' w='90pt' h='20pt'>$date</field><field name='l' w='90pt' h='20pt'><ui><choiceList textEntry='1'/></ui>
      <items><text>A</text></items></field>" "$option"
    expect 0 "^f.0..$name.0.	[a-z]*	$entry\$" "$work/remark.pdf" edit 'f[0].r[0]' "$long" type "f[0].$name[0]" "$entry" fields
done <<'END'
--needs-rendering d 31.01.2027
--needs-rendering l B
--written a x
END
expect 0 '^f.0..z.0.	text	x$' "$work/remark.pdf" type 'f[0].r[0]' "$long" edit 'f[0].r[0]' short type 'f[0].z[0]' x fields
# Shift+Tab leaves it, too.
expect 0 '^f.0..a.0.	text	Ann$' "$work/remark.pdf" key Tab write An key Tab write "$long" key Shift+Tab write Ann key Tab fields

# So does what is typed after a refusal, or where a script has sent the focus.
refusal='getField("name").setAction("Validate", "event.rc = event.value != \"Joe\"")'
expect 1 "name' does not take what was entered" "$sample" script "$refusal" type name Ann key Tab write Joe key Tab \
    write Jim key Tab save "$work/mended.pdf"
holds "$work/mended.pdf" 'name	text	Jim'
# The form may say nothing itself, and any word may be the one that ends the entry.
refusal+='; getField("country").setAction("Validate", "event.rc = event.value != \"Japan\"")'
for way in 'name write Joe save' 'name write Joe press agree save' 'country write J key Tab save'; do
    rm -f "$work/kept.pdf"
    expect 1 'does not take what was entered' "$sample" script "$refusal; getField('${way%% *}').setFocus()" ${way#* } "$work/kept.pdf"
    [ -e "$work/kept.pdf" ] || fail "$way: what else was entered is lost"
done
back="$(field a "<event activity='exit'><script contentType='application/x-javascript'>if (a.rawValue == 'Joe')
  xfa.host.setFocus(a)</script></event>")$(field b)"
for option in '' --needs-rendering --dynamic; do
    form back "$back" $option
    expect 0 '^f.0..a.0.	text	Jim$' "$work/back.pdf" key Tab write Joe key Tab write Jim key Tab fields
done

# Return stores what was typed, and typing goes on behind it: who can't see would replace it unheard.
expect 0 '^    text field	Your first and last name	Joe	focused$' "$sample" key Tab write Joe key Return accessible
expect 0 '^name	text	Joe Jim$' "$sample" key Tab write Joe key Return write ' Jim' key Tab fields
free="<field name='t' w='90pt' h='20pt'><ui><choiceList textEntry='1'/></ui><items><text>Bern</text></items></field>"
for option in '' --needs-rendering --dynamic; do
    form again "$(field a)$free$(field b)" $option
    "$program" "$work/again.pdf" key Tab write Joe key Return key Home key Delete write M key Tab write Rome key Return \
        write Oslo key Tab fields >"$work/out"
    [ "$(sort "$work/out" | cut -f 3 | paste -sd ,)" = "Moe,,Oslo" ] || fail "after Return $option: $(<"$work/out")"
done

# Who comes back to a text of several lines goes on at its end, and hears of no selection.
for option in '' --needs-rendering --dynamic; do
    form lines "<field name='a' w='170pt' h='60pt'><ui><textEdit multiLine='1'/></ui></field>$(field b)" $option
    expect 0 '^f.0..a.0.	text	One.ntwo three$' "$work/lines.pdf" key Tab write One key Return write two key Tab \
        key Shift+Tab write ' three' key Tab fields
    expect 0 '^    text field	a	One	focused, several lines$' "$work/lines.pdf" key Tab write One key Tab key Shift+Tab key Escape accessible
    expect 1 "'b' takes only one line" "$work/lines.pdf" key Tab key Tab write $'One\ntwo'
    # Whoever types into a field by its name leaves it, and nothing has the focus then.
    expect 0 '^    text field	b	X	$' "$work/lines.pdf" type 'f[0].b[0]' X accessible
done

# Letters that are typed quickly are one word, and the same one again leads on.
towns="<field name='t' w='90pt' h='20pt'><ui><choiceList/></ui><items><text>Bern</text><text>Basel</text>
  <text>Bad Zug</text><text>Öhringen</text></items></field>$(field z)"
for option in '' --dynamic; do
    form towns "$towns" $option
    for typed in bas:Basel 'bad z:Bad Zug' "bb:Bad Zug" Öh:Öhringen; do
        expect 0 "^f\[0\].t\[0\]	dropdown	${typed#*:}\$" "$work/towns.pdf" key Tab key Down key Home write "${typed%:*}" \
            key Tab fields
    done
    expect 1 'Not all of what was typed' "$work/towns.pdf" key Tab key Down write Genf
    # The list needn't be open for that.
    expect 0 '^f.0..t.0.	dropdown	Basel$' "$work/towns.pdf" key Tab write bb key Tab fields
done

# Left and Right lead to what stands there, whatever the direction of the text.
for option in '' --dynamic; do
    form hebrew "$(field a)" $option
    expect 0 '^    text field	a	שלוXם' "$work/hebrew.pdf" key Tab write שלום key Right write X accessible
done
# Who deletes a comment may leave its place in the list of the page.
sed 's,/Annots \[,/Annots [99 0 R null ,' "$forms/plain.pdf" >"$work/places.pdf"
grep -aq '99 0 R null' "$work/places.pdf" || fail 'no page with an empty place'
expect 0 '	Ann$' "$work/places.pdf" key Tab write Ann key Tab key Tab key Tab key Tab key Tab fields

# Each line has its own direction while it is typed.
expect 0 'שלום\\nabcX	focused' "$sample" edit notes שלום key Return write abc key Right write X accessible

# The item that was chosen counts, whatever the list's script writes into the field.
expect 0 '^country	dropdown	Brazil$' "$sample" script 'getField("country").setAction("Keystroke",
    "if (event.changeEx) event.change = \"Australia\"")' key Tab key Tab key Down key Down key Tab fields

# A list goes on where it was while its script changes the pages, and the choice stays.
for widget in "<choiceList/>" "<choiceList open='always'/>"; do
    form other "<field name='t' w='90pt' h='40pt'><ui>$widget</ui><items><text>Ulm</text><text>Bern</text><text>Other</text>
      </items><event activity='change'><script contentType='application/x-javascript'>
      a.presence = xfa.event.newText == 'Ulm' ? 'visible' : 'hidden'</script></event></field>$(field a)$(field z)" --needs-rendering
    expect 0 "^f.0..t.0.	[a-z]*	Other$" "$work/other.pdf" key Tab key Down key Down key Down key Down key Tab fields
done

# Without pages there is nowhere to go.
cat >"$work/blank.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [3 0 R]>> >> endobj
2 0 obj <</Type /Pages /Kids [] /Count 0>> endobj
3 0 obj <</Type /Annot /Subtype /Widget /Rect [9 9 99 29] /FT /Tx /T (a)>> endobj
trailer <</Root 1 0 R>>
%%EOF
END
expect 0 '^a	text' "$work/blank.pdf" key Tab key Shift+Tab fields

# script ACTIVITY TEXT
script() { echo "<event activity='$1'><script contentType='application/x-javascript'>$2</script></event>"; }

# Each field is left once for each time it was entered, whether it was changed, opened, cancelled or only passed.
heard() { script "$1" "log.rawValue = (log.rawValue || '') + '$2'"; }
passed=
for kind in 't:textEdit' 'c:choiceList' "e:choiceList textEntry='1'" 'd:dateTimeEdit'; do
    name=${kind%%:*}
    passed+="<field name='$name' w='200pt' h='20pt'><ui><${kind#*:}/></ui><items><text>One</text></items>
      $(heard enter "+$name")$(heard exit "-$name")</field>"
done
form passed "$passed$(field log)" --needs-rendering
expect 0 '^f.0..log.0.	text	+t-t+c-c+e-e+d-d$' "$work/passed.pdf" key Tab key Escape key Tab key Tab key Down key Escape \
    key Tab key Tab fields

# Scripts lead on: the key that a field has no room for isn't lost, and a field in a new row gets the focus itself.
parts=$(field a "<value><text maxChars='2'/></value>$(script full 'xfa.host.setFocus(b)')")$(field b)
again="<subform name='row' layout='tb' w='300pt'><occur max='-1'/>$(field k)$(field l \
    "$(script exit 'if (this.rawValue) xfa.host.setFocus(_row.addInstance(1).k)')")</subform>$(field z)"
for option in '' --written --dynamic; do
    form parts "$parts" $option
    expect 0 '^f.0..b.0.	text	34$' "$work/parts.pdf" key Tab write 1234 key Tab fields
    form full "$(field a "<value><text maxChars='2'/></value>")" $option
    expect 1 'Not all of what was typed' "$work/full.pdf" key Tab write 123
    [ -n "$option" ] || continue
    form again "$again" "$option"
    follow 'k l z' "$work/again.pdf" Tab 3 key Tab key Tab write 7
done

# So does one that a script leads to while it changes the pages: by a hint, or by taking rows away.
led="$(field a "$(script exit "hint.presence = 'visible'; xfa.host.setFocus(a)")")
  <draw name='hint' presence='hidden' w='200pt' h='20pt'><value><text>Your name</text></value></draw>
  <subform name='row' layout='tb' w='300pt'><occur max='2' initial='2'/>$(field k)</subform>
  <field name='less' w='90pt' h='20pt'><ui><button/></ui>$(script click '_row.removeInstance(0); xfa.host.setFocus(row.k)')
  </field>"
for option in --needs-rendering --dynamic; do
    form led "$led" $option
    expect 0 '^f.0..a.0.	text	Jim$' "$work/led.pdf" key Tab write Joe key Tab write Jim key Tab fields
    expect 0 '^f.0..row.0..k.0.	text	new$' "$work/led.pdf" press 'f[0].less[0]' write new key Tab fields
done

# Or by showing the section that it is in. One that stays hidden doesn't get the focus later, either.
shown="$(field go "$(script exit "s.d.rawValue = 'old'; xfa.host.setFocus(s.d)")")
  $(field on "$(script exit "s.presence = 'visible'; if (this.rawValue == 'go') xfa.host.setFocus(s.d)")")$(field z)
  <subform name='s' layout='tb' presence='hidden'>$(field d)</subform>"
for option in --needs-rendering --written; do
    form shown "$shown" $option
    expect 0 '^f.0..s.0..d.0.	text	new$' "$work/shown.pdf" key Tab key Tab write go key Tab write new key Tab fields
    expect 0 '^f.0..z.0.	text	new$' "$work/shown.pdf" key Tab write x key Tab write x key Tab write new key Tab fields
done

# A key does what a click does, also where the action stands on the first half of that. What scripts and buttons have
# made of other fields, or hidden, is taken back in one step, and Tab goes on where the change was.
cat >"$work/order.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R 5 0 R 6 0 R 7 0 R 8 0 R] /DA (/Helv 9 Tf 0 g)>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 200 200] /Annots [4 0 R 5 0 R 6 0 R 7 0 R 8 0 R]>> endobj
4 0 obj <</Subtype /Widget /Rect [9 159 90 180] /FT /Ch /Ff 131072 /T (item) /Opt [[(3) (Pens)] [(99) (Chair)]]
  /AA <</K <</S /JavaScript /JS (if \(!event.willCommit\) getField\('price'\).value = event.changeEx;)>> >> >> endobj
5 0 obj <</Subtype /Widget /Rect [9 129 90 150] /FT /Tx /T (price)>> endobj
6 0 obj <</Subtype /Widget /Rect [9 99 90 120] /FT /Tx /T (note)
  /AA <</D <</S /JavaScript /JS (if \(getField\('price'\).value == 7\) getField\('price'\).value = 8)>>
    /Fo <</S /JavaScript /JS (if \(event.target.value == 'old'\) event.target.value = '')>>
    /Bl <</S /JavaScript /JS (if \(event.target.value == 'free'\) getField\('price'\).value = '')>> >> >> endobj
7 0 obj <</Subtype /Widget /Rect [9 69 90 90] /FT /Btn /Ff 65536 /T (none) /AA <</D <</S /ResetForm>> >> >> endobj
8 0 obj <</Subtype /Widget /Rect [9 39 90 60] /FT /Btn /T (gift) /AP <</N <</Yes 9 0 R>> >>
  /AA <</Fo <</S /JavaScript /JS (if \(getField\('price'\).value == 6\) getField\('price'\).value = '')>>
    /U <</S /JavaScript /JS (getField\('note'\).value = 'A gift'; getField\('price'\).hidden = true)>> >> >> endobj
9 0 obj <</Subtype /Form /BBox [0 0 9 9] /Length 0>> stream
endstream endobj
trailer <</Root 1 0 R>>
END
# values EXPECTED WORD...: of all fields of that form.
values()
{
    local got
    got=$("$program" "$work/order.pdf" "${@:2}" fields 2>"$work/err" | cut -f 1,3 | tr '\t\n' '= ')
    [ "$got" = "$1 " ] || fail "${*:2}: there is '$got' and not '$1'"
}
ordered=(choose item Pens type note new choose item Chair press gift)
values 'gift=Yes item=99 none= note=A gift price=99' "${ordered[@]}"
values 'gift=Off item=99 none= note=new price=99' "${ordered[@]}" menu Undo
values 'gift=Off item=3 none= note=new price=3' "${ordered[@]}" menu Undo menu Undo
values 'gift=Yes item=99 none= note=A gift price=99' "${ordered[@]}" menu Undo menu Undo menu Redo menu Redo
values 'gift=Off item= none= note=free price=' type price 5 type note free
values 'gift=Off item= none= note= price=5' type price 5 type note free menu Undo
values 'gift=Off item= none= note= price=7' type price 7 type note free menu Undo
# So is what is lost as a field is only passed, and undo itself passes some.
passed=(edit price 7 key Tab edit note '' key Tab)
values 'gift=Off item= none= note= price=8' "${passed[@]}"
values 'gift=Off item= none= note= price=7' "${passed[@]}" menu Undo
values 'gift=Off item= none= note=old price=' type note old menu Undo menu Redo
for passed in 'edit price 6 key Tab key Tab key Tab' 'type price 6 press gift'; do
    read -ra words <<<"$passed"
    expect 0 '^price	text	$' "$work/order.pdf" "${words[@]}" fields
    expect 0 '^price	text	6$' "$work/order.pdf" "${words[@]}" menu Undo fields
done
for clear in 'key Shift+Tab key Return' 'press none' 'menu PeluForm:Forms_ClearForm' 'script resetForm()'; do
    read -ra words <<<"$clear"
    values 'gift=Off item= none= note= price=' "${ordered[@]}" "${words[@]}"
    values 'gift=Yes item=99 none= note=A gift price=99' "${ordered[@]}" "${words[@]}" menu Undo
done
expect 0 '^    text field	price	99	' "$work/order.pdf" "${ordered[@]}" menu Undo accessible
follow 'note' "$work/order.pdf" Tab 1 key Tab key Tab write 5 key Escape key Escape
follow 'none gift' "$work/order.pdf" Tab 2 type note new type price 5 menu Undo menu Undo

# Fields that lead to the next one once they are full are written in one go.
cat >"$work/full.pdf" <<'END'
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R 5 0 R] /DA (/Helv 9 Tf 0 g)>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 200 200] /Annots [4 0 R 5 0 R]>> endobj
4 0 obj <</Subtype /Widget /Rect [9 129 90 150] /FT /Tx /T (day) /MaxLen 2 /AA <</K <</S /JavaScript
  /JS (if \(!event.willCommit && event.value.length == 1\) getField\("month"\).setFocus\(\))>> >> >> endobj
5 0 obj <</Subtype /Widget /Rect [9 99 90 120] /FT /Tx /T (month) /MaxLen 2>> endobj
trailer <</Root 1 0 R>>
END
"$program" "$work/full.pdf" key Tab write 3112 key Tab save "$work/dated.pdf" || fail 'a full field keeps the focus'
holds "$work/dated.pdf" 'day	text	31' 'month	text	12'

finish
