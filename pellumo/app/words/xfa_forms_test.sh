#!/usr/bin/env bash
# XFA forms whose pages stand in the file are filled in like any other, and their data goes with them.
. pellumo/app/testing.sh
. pellumo/app/xfa_testing.sh

for language in formcalc javascript; do
    make order-$language
    form=$work/order-$language.pdf
    expect 0 '^order\[0\].total\[0\]	text	70' "$form" fields
    expect 0 '^order\[0\].total\[0\]	text	98' "$form" type 'order[0].Item[0].quantity[0]' 10 \
        save "$work/typed.pdf" fields
    holds "$work/typed.pdf" 'order[0].Item[0].quantity[0]	text	10' 'order[0].Item[0].amount[0]	text	35'
    [ "$(data "$work/typed.pdf" 'sum(//Item/amount) = //total and //quantity[1] = 10')" = true ] \
        || fail "the data of $language has another total"
done
"$program" "$form" type 'order[0].Item[0].quantity[0]' 1e3 >"$work/out" 2>"$work/err" && fail 'a letter is left out'

# What one copy of a form has written fills another.
for format in xml xdp; do
    expect 0 '' "$form" type 'order[0].Item[0].quantity[0]' 10 export "$work/data.$format"
    expect 0 '^order\[0\].total\[0\]	text	98' "$form" import "$work/data.$format" fields
done
expect 0 '^order\[0\].total\[0\]	text	98' "$work/data.xdp" fields
expect 0 '' "$form" type 'order[0].Item[0].quantity[0]' 10 answer Allow \
    script "exportXFAData({cPath: '$work/package.xdp', aPackets: ['pdf']})"
expect 0 '^order\[0\].total\[0\]	text	98' "$work/package.xdp" fields

# Rows for which the pages have no place count all the same, and are told of.
echo "<order>$(printf '<Item><quantity>%s</quantity><price>2</price></Item>' 1 1 1 1 1)</order>" >"$work/rows.xml"
expect 0 '^order\[0\].total\[0\]	text	10$' "$form" import "$work/rows.xml" fields
grep -q 'has no place: 2' "$work/err" || fail 'nothing is told of rows without a place'

# A field of each kind, with the pictures that show and read its value.
make visit
expect 0 '' "$work/visit.pdf" type 'visit[0].#subform[0].arrival[0]' '10 March 2026' \
    type 'visit[0].#subform[0].rate[0]' '$90.50' press 'visit[0].breakfast[0]' press 'visit[0].room[0]:S' \
    choose 'visit[0].country[0]' Japan type 'visit[0].code[0]' hunter2 type 'visit[0].notes[0]' none \
    save "$work/stay.pdf"
holds "$work/stay.pdf" 'visit[0].#subform[0].arrival[0]	text	10 March 2026' \
    'visit[0].#subform[0].price[0]	text	$271.50' 'visit[0].breakfast[0]	checkbox	yes' \
    'visit[0].room[0]	radio	S' 'visit[0].country[0]	dropdown	JP' 'visit[0].log[0]	text	yesSJP'
[ "$(data "$work/stay.pdf" 'concat(//arrival, " ", //rate, " ", //price, " ", //country, " ", //unused)')" \
    = '2026-03-10 90.50 271.50 JP kept' ] || fail "the data of the visit: $(cat "$work/data.xml")"
arrival='visit[0].#subform[0].arrival[0]'
expect 0 '' "$work/stay.pdf" type "$arrival" 2026-03-10 type 'visit[0].#subform[0].rate[0]' 90.5 # again
expect 0 '' "$work/visit.pdf" choose "$arrival" 2031-01-05 save "$work/later.pdf"
holds "$work/later.pdf" "$arrival	text	5 January 2031"
[ "$(data "$work/later.pdf" 'string(//arrival)')" = 2031-01-05 ] || fail 'another day is stored'
expect 1 "has no day '2031-02-29'" "$work/visit.pdf" choose "$arrival" 2031-02-29
expect 1 'offers no items' "$work/visit.pdf" choose 'visit[0].guest[0]' 2031-01-05
qpdf --qdf "$work/stay.pdf" "$work/plain.pdf"
grep -q hunter2 "$work/plain.pdf" && fail 'a password is in the file'
expect 0 '' "$work/visit.pdf" type 'visit[0].code[0]' hunter2 \
    export "$work/visit.xml" export "$work/visit.xdp"
grep -q hunter2 "$work"/visit.{xml,xdp} && fail 'a password is in the data'

# Nobody is asked about saving what he has only looked at.
for kind in '' --needs-rendering --dynamic; do
    make bill $kind
    expect 0 '^false$' "$work/bill.pdf" script this.dirty
    expect 0 '^true$' "$work/bill.pdf" type 'bill[0].customer[0]' Joe script this.dirty
done

# The pages of some have yet to be written, and others change with each row.
make bill --needs-rendering
expect 0 '^bill\[0\].total\[0\]	text	31' "$work/bill.pdf" type 'bill[0].row[0].count[0]' 10 \
    save "$work/written.pdf" fields
expect 0 '' "$work/bill.pdf" press 'bill[0].remove[0]' save "$work/shorter.pdf"
! "$program" "$work/shorter.pdf" fields | grep 'row.1' || fail 'a removed row stays'
holds "$work/shorter.pdf" 'bill[0].row[0].item[0]	text	Pears' \
    'bill[0].total[0]	text	6'
expect 0 '^bill\[0\].customer\[0\]	text	$' "$work/bill.pdf" press 'bill[0].clear[0]' fields
make bill --dynamic
expect 0 '' "$work/bill.pdf" press 'bill[0].add[0]' type 'bill[0].row[2].item[0]' Plums \
    type 'bill[0].row[2].price[0]' 2 type 'bill[0].row[2].count[0]' 5 save "$work/longer.pdf" \
    print "$work/paper.pdf"
holds "$work/longer.pdf" 'bill[0].row[2].sum[0]	text	10' 'bill[0].total[0]	text	26'
for file in written paper; do
    qpdf --check "$work/$file.pdf" >"$work/out" 2>"$work/err" || fail "$file.pdf is damaged"
    pdftotext -layout "$work/$file.pdf" - >"$work/out"
    grep -q 'Jane' "$work/out" && grep -q 'Bill of goods' "$work/out" || fail "$file.pdf has no page"
done
grep -q 'Plums' "$work/out" || fail 'the new row is on no page'

# The numbers of a list can be read, though they stand in no text.
cat >"$work/list.xdp" <<'END'
<xfa>
  <template xmlns="http://www.xfa.org/schema/xfa-template/3.6/">
    <subform name="list" layout="tb" locale="en_US">
      <pageSet><pageArea><contentArea w="500pt" h="700pt"/><medium short="612pt" long="792pt"/></pageArea></pageSet>
      <field name="text" w="400pt" h="200pt">
        <ui><textEdit multiLine="1"/></ui>
        <value><exData contentType="text/html"/></value>
      </field>
      <field name="drink" w="100pt" h="20pt">
        <ui><choiceList/></ui>
        <event activity="preOpen">
          <script contentType="application/x-javascript">this.clearItems(); this.addItem("Tea")</script>
        </event>
      </field>
      <field name="price" w="100pt" h="20pt"><ui><numericEdit/></ui><value><decimal/></value></field>
      <field name="size" w="100pt" h="40pt">
        <ui><choiceList open="always"/></ui><items><text>S</text><text>L</text></items>
      </field>
    </subform>
  </template>
</xfa>
END
python3 "$xfa/to_pdf.py" "$work/list.xdp" "$work/list.pdf" --needs-rendering || fail "list.pdf is not made"
for list in 'Uppercase Roman Numerals:IV' 'Uppercase Greek Letters:Δ' 'Thai Numbers:๔'; do
    expect 0 '' "$work/list.pdf" edit 'list[0].text[0]' Tea set orli More... set slyt "${list%:*}" set xdis 4 \
        click OK save "$work/numbered.pdf"
    pdftotext "$work/numbered.pdf" - | grep -q "^${list#*:}. Tea" || fail "the list has no ${list%:*}"
done

# A text that needs several pages goes on where it broke off.
cat >"$work/long.xdp" <<END
<xfa>
  <template xmlns="http://www.xfa.org/schema/xfa-template/3.6/">
    <subform name="long" layout="tb" locale="en_US">
      <pageSet><pageArea><contentArea w="500pt" h="700pt"/><medium short="612pt" long="792pt"/></pageArea></pageSet>
      <field name="text" w="400pt" minH="20pt">
        <ui><textEdit multiLine="1"/></ui><value><text>$(seq 150)</text></value>
      </field>
    </subform>
  </template>
</xfa>
END
python3 "$xfa/to_pdf.py" "$work/long.xdp" "$work/long.pdf" --needs-rendering || fail "long.pdf is not made"
expect 0 '' "$work/long.pdf" save "$work/pages.pdf"
[ "$(pdftotext "$work/pages.pdf" - | grep -o '[0-9]*' | tr '\n' ' ')" = "$(seq 150 | tr '\n' ' ')" ] \
    || fail "the pages of the long text say something else"

# A list may be filled as it opens, and a number lose what it doesn't need.
expect 0 '^list\[0\].drink\[0\]	dropdown	Tea' "$work/list.pdf" choose 'list[0].drink[0]' Tea \
    type 'list[0].price[0]' 2.50 fields
python3 "$xfa/to_pdf.py" "$work/list.xdp" "$work/again.pdf" --written || fail "again.pdf is not made"
expect 0 '^list\[0\].drink\[0\]	dropdown	Tea' "$work/again.pdf" choose 'list[0].drink[0]' Tea fields
python3 "$xfa/to_pdf.py" "$work/list.xdp" "$work/live.pdf" --dynamic || fail "live.pdf is not made"
expect 0 '^list\[0\].size\[0\]	list	L' "$work/live.pdf" edit 'list[0].price[0]' 2 choose 'list[0].size[0]' L fields

# Other viewers say what such a form is; here it is read and filled in with the same words.
pdftotext "$work/longer.pdf" - | grep -q 'Please wait' || fail 'longer.pdf has no notice'
expect 0 '^bill\[0\].customer\[0\]	text	Jane' --no-scripts "$work/bill.pdf" fields
expect 0 '^bill\[0\].row\[1\].item\[0\]	text	Pears' "$work/bill.pdf" fields script this.dirty
grep -q '^false$' "$work/out" || fail 'looking at the fields changes the form'
expect 0 '^bill\[0\].row\[2\].item\[0\]	text	$' "$work/bill.pdf" fields press 'bill[0].add[0]' fields
expect 0 '^bill\[0\].paid\[0\]	checkbox	1' "$work/bill.pdf" press 'bill[0].paid[0]' fields
expect 1 "there is no field 'bill\[0\].a'" "$work/bill.pdf" press 'bill[0].a:b'
expect 1 'read-only' "$work/bill.pdf" press 'bill[0].total[0]'
"$program" "$work/bill.pdf" type 'bill[0].row[0].count[0]' 4.7 >"$work/out" 2>"$work/err" \
    && fail 'a whole number takes decimals'
grep -q '"count" cannot hold "4.7"' "$work/err" || fail 'nobody is told of the decimals'
make visit --dynamic
expect 0 '' "$work/visit.pdf" press 'visit[0].room[0]:S' choose 'visit[0].country[0]' Japan \
    type 'visit[0].#subform[0].rate[0]' 90.50 type 'visit[0].notes[0]' none \
    type 'visit[0].code[0]' hunter2 save "$work/stay.pdf"
holds "$work/stay.pdf" 'visit[0].#subform[0].price[0]	text	$271.50' 'visit[0].room[0]	radio	S' \
    'visit[0].country[0]	dropdown	JP' 'visit[0].notes[0]	text	none' 'visit[0].log[0]	text	noSJP'
qpdf --qdf "$work/stay.pdf" "$work/plain.pdf"
grep -q hunter2 "$work/plain.pdf" && fail 'a password is in the file'
sed s,xfa-template/3.6,xfa-template/2.4, "$xfa/visit.xdp" >"$work/old.xdp"
python3 "$xfa/to_pdf.py" "$work/old.xdp" "$work/old.pdf" --dynamic
expect 0 'country\[0\]	dropdown	JP' "$work/old.pdf" choose 'visit[0].country[0]' Japan fields

# A script resets what it names, and nothing if that isn't there. What is hidden now may be shown to others later.
for kind in '' --needs-rendering --dynamic; do
    form reset "<field name='a'/><field name='b'/>$(button one 'xfa.host.resetData("xfa.form.f.a")')
        $(button none 'xfa.host.resetData("xfa.form.f.gone")')$(button all 'xfa.host.resetData()')
        <field name='c'/><field name='c'/>$(button each 'xfa.host.resetData("xfa.form.f.c[*]")')
        <field name='d' presence='hidden'/><subform name='s' presence='hidden'><field name='e'/></subform>" \
        '<a>1</a><b>2</b><c>3</c><c>4</c><d>5</d><s><e>6</e></s>' $kind
    expect 0 '^f\[0\].a\[0\]	text	1$' "$work/reset.pdf" press 'f[0].none[0]' fields
    expect 0 '^f\[0\].a\[0\]	text	$' "$work/reset.pdf" press 'f[0].one[0]' fields
    grep -qxF 'f[0].b[0]	text	2' "$work/out" || fail 'more is reset than was named'
    expect 0 '^f\[0\].b\[0\]	text	$' "$work/reset.pdf" press 'f[0].all[0]' fields
    expect 0 '^f\[0\].b\[0\]	text	2$' "$work/reset.pdf" press 'f[0].each[0]' fields
    grep -q '^f\[0\].c.*[34]$' "$work/out" && fail 'not all are reset that were named'
    for reset in '56:1' '6:resetForm(["f[0].d[0]"])' '5:resetForm(["f[0].s[0]"])' ':resetForm()'; do
        expect 0 '' "$work/reset.pdf" script "${reset#*:}; 1" save "$work/emptied.pdf"
        [ "$(data "$work/emptied.pdf" 'concat(//d, //e)')" = "${reset%%:*}" ] || fail "$kind, hidden fields: $reset"
    done
done

# The scripts of a live form hear of the item that is picked, and of none on the way to it.
items="<items>$(printf '<text>Row %s</text>' $(seq 30))</items>"
log='<event activity="change"><script>f.log = concat(f.log, xfa.event.newText, ";")</script></event>'
form lists "<field name='down' w='90pt' h='20pt'><ui><choiceList/></ui>$items$log</field>\
<field name='box' w='90pt' h='60pt'><ui><choiceList open='multiSelect'/></ui>$items$log</field>\
<field name='log' w='400pt' h='20pt'><ui><textEdit/></ui></field>" '' --dynamic
expect 0 '^f\[0\].log\[0\]	text	Row 25;Row 2;Row 19;Row 3;$' "$work/lists.pdf" choose 'f[0].down[0]' 'Row 25' \
    choose 'f[0].down[0]' 'Row 2' choose 'f[0].box[0]' 'Row 19' add 'f[0].box[0]' 'Row 3' fields

finish
