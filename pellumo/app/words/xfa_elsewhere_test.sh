#!/usr/bin/env bash
# XFA forms that other viewers have filled in, which know less of them.
. pellumo/app/testing.sh
. pellumo/app/xfa_testing.sh

# edit FILE NEW SCRIPT: what another program has changed in a file, by sed.
edit()
{
    qpdf --qdf --object-streams=disable "$1" - 2>"$work/err" | LC_ALL=C sed "$3" >"$2"
}

# browse FILE NEW SCRIPT [stream]: what a browser appends in which somebody has filled in a form that it draws itself:
# the data alone, changed by sed, and a table or stream that says where they are. Old browsers break another line.
browse()
{
    python3 - "$@" <<'END'
import re, struct, subprocess, sys, zlib

file = open(sys.argv[1], "rb").read()
packet = rb"(\d+) 0 obj\n<<[^>]*>>\s*stream\s+(<xfa:datasets.*?)\nendstream"
number, data = re.findall(packet, file, re.S)[-1]
data = subprocess.run(["sed", sys.argv[3]], input=data, capture_output=True, check=True).stdout
last = int(re.findall(rb"startxref\n(\d+)", file)[-1])
blank = b"\n" if sys.argv[4:] else b" "
new = file + b"%s 0 obj\n<< /Type /EmbeddedFile /Length %d>>%sstream\n%s\nendstream\nendobj\n" % (number, len(data), blank, data)
start = len(new)
if sys.argv[4:]:
    rows = zlib.compress(struct.pack(">BIBBIB", 1, len(file), 0, 1, start, 0))
    new += (b"98 0 obj\n<< /Prev %d /Size 99 /Type /XRef /Root 1 0 R /Index [%s 1 98 1] /W [1 4 1] /Filter /FlateDecode "
        b"/Length %d>> stream\n%s\nendstream\nendobj\n" % (last, number, len(rows), rows))
else:
    new += b"xref\n%s 1\n%010d 00000 n\r\ntrailer\n<< /Prev %d /Size 99 /Root 1 0 R>>\n" % (number, len(file), last)
new += b"startxref\n%d\n%%%%EOF\n" % start
open(sys.argv[2], "wb").write(new)
END
}

# shows FILE VALUE...: the values of its fields, in the order of their names, and no message.
shows()
{
    local file=$1
    shift
    "$program" "$file" fields >"$work/out" 2>"$work/err"
    [ "$? $(sort "$work/out" | cut -f3 | paste -sd ,)" = "0 $(IFS=, && echo "$*")" ] && [ ! -s "$work/err" ] \
        || fail "$file does not show $*"
}

# They read packets as Latin 1, fail on data for a signature, and take the value of a field without any from another
# row.
form rows "<subform name='row'><occur max='-1'/><field name='a'/><field name='b'><ui><choiceList/></ui><items><text>x</text></items></field></subform>
    <field name='sig'><ui><signature/></ui></field><field name='to'/>" '<row><a>one</a></row><row/>'
expect 0 '' "$work/rows.pdf" type 'f[0].to[0]' 'Zoë – 山 & <Söhne>' save "$work/saved.pdf"
[ "$(data "$work/saved.pdf" 'concat(//to, count(//sig))')" = 'Zoë – 山 & <Söhne>0' ] || fail "stored: $(cat "$work/data.xml")"
LC_ALL=C grep -q '[^ -~[:space:]]' "$work/data.xml" && fail "not in ASCII: $(cat "$work/data.xml")"
edit "$work/saved.pdf" "$work/edited.pdf" ''
[ "$(grep -ac '/V ()' "$work/edited.pdf")" = 3 ] || fail 'an empty field has no value of its own'
shows "$work/edited.pdf" one '' '' '' '' 'Zoë – 山 & <Söhne>'
edit "$work/saved.pdf" "$work/typed.pdf" 's|/V ()|/V (Off)|'
holds "$work/typed.pdf" 'f[0].row[1].a[0]	text	Off' # no box
expect 0 '' "$work/saved.pdf" answer Allow script "exportAsFDF({cPath: '$work/new.fdf'})"
[ "$(grep -ao '/V' "$work/new.fdf" | wc -l)" = 2 ] || fail 'empty fields are exported'

# The value of a field that is bound to no data stands on the page alone, once the data have changed. Nobody has
# emptied a field that others fill by its data.
form aside "<field name='due'><bind match='none'/><ui><dateTimeEdit/></ui><value><date/></value></field>
    <field name='memo'><bind match='none'/></field><field name='who'/>" ''
expect 0 '' "$work/aside.pdf" type 'f[0].due[0]' 2027-02-01 type 'f[0].memo[0]' call save "$work/saved.pdf"
edit "$work/saved.pdf" "$work/edited.pdf" 's,<who$,<who>Bob</who><x,'
shows "$work/edited.pdf" 'Feb 1, 2027' call Bob
edit "$work/saved.pdf" "$work/edited.pdf" 's,/V (call),/V (mail),'
shows "$work/edited.pdf" 'Feb 1, 2027' mail ''
edit "$work/saved.pdf" "$work/edited.pdf" 's,/V (.*),/V (),'
shows "$work/edited.pdf" '' '' ''

# Of two fields for the same data, the first counts, and the other is named.
form shared "<field name='a'/><field name='b'><bind match='dataRef' ref='\$record.a'/></field>" ''
expect 0 '' "$work/shared.pdf" save "$work/saved.pdf"
edit "$work/saved.pdf" "$work/edited.pdf" 's,/V (),/V (one),'
shows "$work/edited.pdf" one one
edit "$work/saved.pdf" "$work/edited.pdf" '0,/\/V ()/s,/V (),/V (one),; s,/V (),/V (two),'
expect 0 '^f\[0\].b\[0\]	text	one$' "$work/edited.pdf" fields
grep -q 'type it again: f\[0\].b\[0\] (two)\.' "$work/err" || fail 'nobody hears of the other text'
expect 0 '' "$work/shared.pdf" type 'f[0].a[0]' one save "$work/saved.pdf"
edit "$work/saved.pdf" "$work/edited.pdf" '0,/\/V (one)/s,/V (one),/V (),'
expect 0 '^f\[0\].a\[0\]	text	one$' "$work/edited.pdf" fields
grep -q 'type it again: f\[0\].a\[0\] (empty)\.' "$work/err" || fail 'nobody hears of a text that was deleted in one place'

# Who moves or splits an amount, or moves a tick, has all of that, also where a browser has changed other data before.
form moved "$(for name in a b; do echo "<field name='$name' w='80pt' h='20pt'><ui><numericEdit/></ui><value><decimal/></value></field>"; done)
    $(for name in x y; do echo "<field name='$name' w='80pt' h='20pt'><ui><checkButton/></ui><items><text>1</text><text>0</text></items></field>"; done)
    <field name='who' w='80pt' h='20pt'/>" '' --written
expect 0 '' "$work/moved.pdf" type 'f[0].a[0]' 500 press 'f[0].x[0]' type 'f[0].who[0]' Ann save "$work/saved.pdf"
while read -r a b who; do
    edit "$work/saved.pdf" "$work/edited.pdf" "/T (a/,/V/s,/V .*,/V (${a#-}),; /T (b/,/V/s,/V .*,/V ($b),
        /T (x/,/V/s,/V .*,/V /Off,; /T (y/s,$,\n  /V /1,; s,^>Ann<,>$who<,"
    shows "$work/edited.pdf" "${a#-}" "$b" "$who" 0 1
done <<'END'
- 500 Ann
- 550 Ann
200 300 Eva
END

# An amount is the same with other marks, but a postcode isn't without its zero, and who lives in number 12 isn't in 1.
form town "<field name='rent'><ui><numericEdit/></ui><value><decimal/></value></field><field name='since'><ui><dateTimeEdit/></ui>
    <value><date/></value></field><field name='home'/><field name='zip'/>" ''
expect 0 '' "$work/town.pdf" type 'f[0].rent[0]' 1250 type 'f[0].since[0]' 2027-03-12 type 'f[0].home[0]' 'Ring 12 3' type 'f[0].zip[0]' 1067 save "$work/saved.pdf"
while IFS='|' read -r old new told; do
    edit "$work/saved.pdf" "$work/edited.pdf" "s|/V ($old)|/V ($new)|"
    expect 0 '' "$work/edited.pdf" fields
    heard=$(sed -n 's/.*type it again: f\[0\]\.\(.*\)\.$/\1/p' "$work/err")
    [ "$heard" = "$told" ] || fail "$new: who opens the form hears: $heard"
done <<'END'
1,250|1.250,00|
1,250|1520|rent[0] (1520)
1,250|125|rent[0] (125)
Mar 12, 2027|12. 3. 27|
Mar 12, 2027|21.3.2027|since[0] (21.3.2027)
Ring 12 3|Ring  12 3 |
Ring 12 3|Ring 1 23|home[0] (Ring 1 23)
1067|01067|zip[0] (01067)
END

# They may write both in their own ways, or leave out the second. So does who writes all fields when one has changed.
form shared "<field name='a'><ui><dateTimeEdit/></ui><value><date/></value></field>
    <field name='b'><ui><dateTimeEdit/></ui><value><date/></value><bind match='dataRef' ref='\$record.a'/></field>" '<a/>'
edit "$work/shared.pdf" "$work/edited.pdf" '/T <feff0061/s,$,\n  /V (3/4/1977),; /T <feff0062/s,$,\n  /V (1977-03-04),'
shows "$work/edited.pdf" 'Mar 4, 1977' 'Mar 4, 1977'
edit "$work/shared.pdf" "$work/edited.pdf" 's,<a/>,<a>1977-03-04</a>,; /T <feff0061/s,$,\n  /V (1977-03-04),; /T <feff0062/s,$,\n  /V (),'
shows "$work/edited.pdf" 'Mar 4, 1977' 'Mar 4, 1977'

# Browsers write what is typed into the data, too. Where somebody has put a field right since, it says again what it was
# saved with here, or nothing, and its date tells that it isn't the former value. It counts while the file tells who wrote
# the data last, and is named where it was written anew.
form deal "<field name='price'><ui><numericEdit/></ui><value><decimal/></value></field><field name='memo'/>" ''
expect 0 '' "$work/deal.pdf" type 'f[0].price[0]' 500 save "$work/saved.pdf"
edit "$work/saved.pdf" "$work/edited.pdf" 's,/V (.*),/M (D:20270102) &,'
edit "$work/edited.pdf" "$work/plain.pdf" ''
browse "$work/plain.pdf" "$work/browsed.pdf" ':a; N; $!ba; s,\n\([>/]\),\1,g; s,>500\.,>5000.,; s,<memo/>,<memo>old</memo>,'
shows "$work/browsed.pdf" '' 500
edit "$work/browsed.pdf" "$work/edited.pdf" ''
expect 0 '	5,000$' "$work/edited.pdf" type 'f[0].memo[0]' new save "$work/again.pdf" fields
grep -q 'type it again: f\[0\].memo\[0\] (empty), f\[0\].price\[0\] (500)\.' "$work/err" || fail "nobody hears of what was put right: $(cat "$work/err")"
edit "$work/again.pdf" "$work/edited.pdf" 's,>5000\.,>700.,'
shows "$work/edited.pdf" new 700

# They know two states of a box with a third one, and calculate nothing, so people write what they like into a total.
total() { echo "<field name='$1'><ui><numericEdit/></ui><value><decimal/></value>${3-}<calculate override='error'><script>$2</script></calculate></field>"; }
form claim "<field name='ok'><ui><checkButton allowNeutral='1'/></ui><items><text>yes</text><text>no</text><text>open</text></items><value><text>open</text></value></field>
    $(total a 1)$(total b 2)$(total c 3 "<bind match='none'/>")" ''
expect 0 '	open$' "$work/claim.pdf" save "$work/saved.pdf" fields
edit "$work/saved.pdf" "$work/edited.pdf" 's,/AS /Off,/AS /yes /V /yes,; s,/V (1),/V (300 Euro),; s,/V (2),/V (see below),; s,/V (3),/V (30),'
expect 0 '	yes$' "$work/edited.pdf" fields
grep -q 'calculated them again: f\[0\].a\[0\] (300 Euro), f\[0\].b\[0\] (see below), f\[0\].c\[0\] (30)\.' "$work/err" || fail "a total goes without a word: $(cat "$work/err")"
edit "$work/saved.pdf" "$work/edited.pdf" 's,^>1\.,>9.,'
expect 0 'a\[0\]	text	1$' "$work/edited.pdf" fields
grep -q 'calculated these fields again: f\[0\].a\[0\] (9)\.' "$work/err" || fail 'nobody hears of a total that somebody has put into the data'

# Who types a total into the data of a live form hears that it is calculated again, and not who changes an entry there.
form fee "<field name='n' w='80pt' h='20pt'><value><decimal/></value></field><field name='sum' w='80pt' h='20pt' access='readOnly'>
    <value><decimal/></value><calculate><script>n * 2</script></calculate></field>" '' --dynamic
expect 0 '' "$work/fee.pdf" type 'f[0].n[0]' 4 save "$work/saved.pdf"
edit "$work/saved.pdf" "$work/edited.pdf" 's,^>4\.00,>5,'
shows "$work/edited.pdf" 5 10
edit "$work/saved.pdf" "$work/edited.pdf" 's,^>8\.00,>99,'
expect 0 '	8$' "$work/edited.pdf" fields
grep -q 'calculated these fields again: f.0..sum.0. (99)\.' "$work/err" || fail 'nobody hears of a total that somebody has typed into a live form'

# A corrected amount stays where a program has left out what the form was saved with. Where nothing tells that it is one, it
# doesn't go without a word.
for kind in --needs-rendering --dynamic; do
    form vat "<field name='n' w='80pt' h='20pt'><value><decimal/></value></field><field name='vat' w='80pt' h='20pt'><value><decimal/></value>
        <calculate override='disabled'><script>n * 2</script></calculate></field>" '' $kind
    expect 0 '' "$work/vat.pdf" type 'f[0].n[0]' 4 type 'f[0].vat[0]' 7 save "$work/saved.pdf"
    edit "$work/saved.pdf" "$work/edited.pdf" '/^ *(form)$/{ N; d; }'
    expect 0 'vat.0.	text	7$' "$work/edited.pdf" fields
    sed -i s/SavedCorrections/FormerCorrection/ "$work/edited.pdf"
    expect 0 '' "$work/edited.pdf" fields
    grep -q 'calculated these fields again: vat (7)\.' "$work/err" || fail "$kind: a correction goes without a word"
done

# Browsers look for the data of a field by names alone, and put what somebody has typed in the place of another's, or of a
# whole group. They misread what others have written, too.
form alike "<subform name='kin'><field name='name'/></subform><field name='name'/>
    <subform name='firm'><field name='firm'/><field name='pay'><ui><numericEdit/></ui><value><decimal/></value></field></subform>" ''
expect 0 '' "$work/alike.pdf" type 'f[0].kin[0].name[0]' Zoë type 'f[0].name[0]' Tom type 'f[0].firm[0].pay[0]' 1250.5 save "$work/saved.pdf"
edit "$work/saved.pdf" "$work/edited.pdf" 's,>Zo.*<,>Eve<,; s,/V (Tom),/V (Eve),'
shows "$work/edited.pdf" '' 1,250.5 Zoë Eve
edit "$work/saved.pdf" "$work/edited.pdf" 's,>Zo.*<,>Zo\&#xC3;\&#xAB;<,'
shows "$work/edited.pdf" '' 1,250.5 Zoë Tom
edit "$work/saved.pdf" "$work/edited.pdf" 's,/V (),/V (AG),; /^><firm$/{ N; s/\n.*//; }; /^\/><pay$/d; s,>1250.*,>AG</firm,; /^><\/firm$/d'
shows "$work/edited.pdf" AG 1,250.5 Zoë Tom

# So it is with fields that are merely bound to data of that name, or in a group of it.
form bound "<field name='host'><bind match='dataRef' ref='\$.host.name'/></field><field name='name'><bind match='dataRef' ref='\$.house.name'/></field>
    <field name='house'><bind match='dataRef' ref='\$.title'/></field>" '<host><name/></host><house><name/></house><title/>'
expect 0 '' "$work/bound.pdf" type 'f[0].host[0]' Zoe type 'f[0].name[0]' Mill type 'f[0].house[0]' Old save "$work/saved.pdf"
edit "$work/saved.pdf" "$work/edited.pdf" 's,>Zoe<,>Hill<,; s,/V (Mill),/V (Hill),'
shows "$work/edited.pdf" Zoe Old Hill
edit "$work/saved.pdf" "$work/edited.pdf" ':a; N; $!ba; s,<house\s*>.*</house,<house>Hut</house,; s,/V (Old),/V (Hut),'
shows "$work/edited.pdf" Zoe Hut Mill
expect 0 '' "$work/edited.pdf" save "$work/again.pdf"
shows "$work/again.pdf" Zoe Hut Mill

# What one program has put there may have been corrected or emptied in the next, which leaves the data alone. The table has
# what field `name` was saved with, what stands in the data of `host` (which was Zoe), what `name` says now, what is shown
# (host, house and name) and which is told to give way. Nobody knows whose entry the last one was.
expect 0 '' "$work/bound.pdf" type 'f[0].host[0]' Zoe type 'f[0].house[0]' Old save "$work/saved-.pdf"
mv "$work/saved.pdf" "$work/saved-Mill.pdf"
while IFS='|' read -r before data now shown told; do
    edit "$work/saved-$before.pdf" "$work/edited.pdf" "s,>Zoe<,>$data<,; /T <feff006e/,/V/s,/V (.*),/V ($now),"
    expect 0 '' "$work/edited.pdf" fields
    heard=$(sed -n 's/.*what is wrong here: \(.*\)\.$/\1/p' "$work/err")
    [ "$(cut -f3 "$work/out" | paste -sd ,): $heard" = "$shown: $told" ] || fail "$before|$data|$now: $(cat "$work/out" "$work/err")"
done <<'END'
Mill|Hill|Hill|Zoe,Old,Hill|
Mill|Hill|Hull|Zoe,Old,Hull|f[0].host[0] (Zoe, and not Hill)
Mill|Hill||Zoe,Old,|f[0].host[0] (Zoe, and not Hill)
Mill|||Zoe,Old,|
|Hill|Hill|Zoe,Old,Hill|
|Hill|Hull|Zoe,Old,Hull|f[0].host[0] (Zoe, and not Hill)
|||Zoe,Old,|
|Hill||Hill,Old,|f[0].host[0] (Hill, and not Zoe)
END
while read -r data now; do # in the place of the group in which the data of `name` are
    edit "$work/saved-Mill.pdf" "$work/edited.pdf" ":a; N; \$!ba; s,<house\s*>.*</house,<house>${data#-}</house,; s,/V (Old),/V (${now#-}),"
    shows "$work/edited.pdf" Zoe "${now#-}" Mill
done <<'END'
Hut Hat
Hut -
- -
END
edit "$work/saved-.pdf" "$work/edited.pdf" 's,>Zoe<,>Hill<,; /T <feff006e/,/V/s,/V (.*),/V (Hill),; s,/V (Old),/V (New),'
browse "$work/edited.pdf" "$work/browsed.pdf" 's,>Old<,>New<,' # after a server
shows "$work/browsed.pdf" Zoe New Hill

# What a server had put there is back where the file still has it, as it was stored.
form bound "$(for each in rent:flat sum:work; do echo "<field name='${each%:*}' locale='de_DE'><value><decimal fracDigits='3'/></value>
    <bind match='dataRef' ref='\$.${each#*:}.sum'/></field>"; done)" '<flat><sum>12.500</sum></flat><work><sum>3.250</sum></work>'
edit "$work/bound.pdf" "$work/edited.pdf" '/T <feff0073/s,$,\n  /V (7),'
browse "$work/edited.pdf" "$work/browsed.pdf" 's,12.500,7,'
shows "$work/browsed.pdf" 12,5 7

# A form that nobody has saved here may have no mark of theirs. What they have put into the data is told from a server's then,
# which has more there.
while read -r rent deposit shown; do
    form costs "$(for each in rent:flat deposit:bank amount:repairs; do echo "<field name='${each%:*}'>
        <bind match='dataRef' ref='\$.${each#*:}.amount'/></field>"; done)" \
        "<flat><amount>60</amount></flat><bank><amount>${deposit#-}</amount></bank><repairs><amount/></repairs>"
    edit "$work/costs.pdf" "$work/edited.pdf" "/T <feff0061/s,$,\n  /V (60),; /T <feff0072/s,$,\n  /V (${rent#-}),"
    expect 0 '' "$work/edited.pdf" fields
    [ "$(cut -f3 "$work/out" | paste -sd ,)" = "$shown" ] || fail "amount, deposit and rent: $(cat "$work/out")"
done <<'END'
- - 60,,
850 - 60,,850
- 1700 60,1700,60
END

# What was in the data before they came is nobody's misplaced entry, also where it was typed in another row since.
form team "<subform name='row'><occur max='9'/><field name='who'/></subform><field name='memo'/>" '<row><who>Tom</who></row><row><who>Ann</who></row>'
expect 0 '' "$work/team.pdf" type 'f[0].memo[0]' old save "$work/saved.pdf"
edit "$work/saved.pdf" "$work/edited.pdf" 's,/V (Tom),/V (Eve),; s,/V (Ann),/V (Tom),'
edit "$work/edited.pdf" "$work/plain.pdf" ''
browse "$work/plain.pdf" "$work/browsed.pdf" ':a; N; $!ba; s,\n\([>/]\),\1,g; s,old,new,'
for form in plain browsed; do
    expect 0 '^f.0..row.0..who.0.	text	Tom$' "$work/$form.pdf" fields
    grep -q 'type it again: f.0..row.0..who.0. (Eve), f.0..row.1..who.0. (Tom)' "$work/err" || fail "$form: nobody hears of what gives way"
done

# Data that have another name than their field they don't find. What somebody has deleted there is named, too.
form schema "<field name='phone'><bind match='dataRef' ref='\$record.tel'/></field><field name='town'/>" ''
expect 0 '' "$work/schema.pdf" type 'f[0].phone[0]' 555 type 'f[0].town[0]' Graz save "$work/saved.pdf"
for emptied in 's,/V (555),/V (),' '/V (555)/d'; do
    edit "$work/saved.pdf" "$work/edited.pdf" "s,Graz,Linz,; $emptied"
    expect 0 '^f\[0\].town\[0\]	text	Linz$' "$work/edited.pdf" fields
    grep -q 'type it again: f\[0\].phone\[0\] (empty)\.' "$work/err" || fail 'nobody hears of the deleted number'
done

# A server puts other data into a form that somebody has filled in. What they lack is empty, unless another program has
# typed it since.
for kind in '' --needs-rendering; do
    form lent "<field name='city' w='80pt' h='20pt'/><field name='ok' w='80pt' h='20pt'><ui><checkButton/></ui><items><text>Y</text>
        <text>N</text></items></field><field name='who' w='80pt' h='20pt'/>" '' $kind
    expect 0 '' "$work/lent.pdf" type 'f[0].city[0]' Bonn press 'f[0].ok[0]' type 'f[0].who[0]' Ann save "$work/saved.pdf"
    theirs='s,>Ann<,>Carl<,; s,>Bonn<,><,; s,>Y</ok,></ok,'
    edit "$work/saved.pdf" "$work/edited.pdf" "$theirs"
    shows "$work/edited.pdf" '' N Carl
    edit "$work/saved.pdf" "$work/edited.pdf" "$theirs; s,/V (Bonn),/V (Ulm),"
    shows "$work/edited.pdf" Ulm N Carl
    echo "%FDF-1.2 1 0 obj <</FDF <</F (lent.pdf) /Fields [<</T (f[0].ok[0]) /V /Y>>]>> >> endobj trailer <</Root 1 0 R>>" \
        >"$work/lent.fdf"
    expect 0 '' "$work/lent.fdf" save "$work/saved.pdf"
    shows "$work/saved.pdf" '' Y ''
done

# Their FDF may have words in the place of a number. These are named, and the rest comes in.
form due "<field name='n'><ui><numericEdit/></ui><value><decimal/></value></field><field name='who'/>" ''
echo "%FDF-1.2 1 0 obj <</FDF <</F (due.pdf) /Fields [<</T (f[0].n[0]) /V (ca. 10)>> <</T (f[0].who[0]) /V (Ann)>>]>> >> endobj trailer <</Root 1 0 R>>" \
    >"$work/due.fdf"
expect 1 'n\[0\] (ca. 10)' "$work/due.fdf" save "$work/saved.pdf"
shows "$work/saved.pdf" '' Ann

# It may have a total before what the form adds up. A total that the form gets otherwise is named.
form bill "<field name='n'><ui><numericEdit/></ui></field><field name='sum'><ui><numericEdit/></ui><calculate override='error'>
    <script>n * 3</script></calculate></field>" ''
for sum in 21 20; do
    echo "%FDF-1.2 1 0 obj <</FDF <</F (bill.pdf) /Fields [<</T (f[0].sum[0]) /V ($sum)>> <</T (f[0].n[0]) /V (7)>>]>> >> endobj trailer <</Root 1 0 R>>" \
        >"$work/bill.fdf"
    expect 0 'sum.0.	text	21$' "$work/bill.fdf" fields
    [ $sum = 20 ] || [ ! -s "$work/err" ] || fail 'something is told of a total that is right'
done
grep -q 'calculated these fields again: f\[0].sum\[0] (20)' "$work/err" || fail 'nobody hears of another total'
sed -i 's/<<.T (f.0..sum.0.) .V (20)>>//' "$work/bill.fdf"
expect 0 'sum.0.	text	21$' "$work/bill.fdf" fields
[ ! -s "$work/err" ] || fail 'a total is told of that the data leave to the form'

# The day of an old answer becomes today's, which nobody can set right.
form applied "<field name='who'/><field name='day' access='readOnly'><ui><dateTimeEdit/></ui><value><date/></value>
    <calculate><script>Num2Date(Date(), &quot;YYYY-MM-DD&quot;)</script></calculate></field>" ''
echo '<f><who>Ann</who><day>2025-03-04</day></f>' >"$work/applied.xml"
expect 0 '	Ann$' "$work/applied.pdf" import "$work/applied.xml" fields
grep -q 'calculated these fields again: .*day.* (.*2025.*)' "$work/err" || fail "the day of an answer goes without a word: $(cat "$work/err")"

# They fill in rows that the pages have and the data lack.
form places "<subform name='row'><occur max='-1'/><field name='n'/></subform>
    <field name='sum'><calculate><script>Sum(row[*].n)</script></calculate></field>" '<row><n>1</n></row><row><n>2</n></row><row><n>3</n></row>'
echo '<f><row><n>1</n></row></f>' >"$work/one.xml"
expect 0 '' "$work/places.pdf" import "$work/one.xml" save "$work/saved.pdf"
edit "$work/saved.pdf" "$work/edited.pdf" 's,/V (),/V (5),'
shows "$work/edited.pdf" 1 5 5 11
# What stands there from before is none once a server has put in data with fewer.
expect 0 '' "$work/places.pdf" type 'f[0].row[0].n[0]' 4 save "$work/saved.pdf"
edit "$work/saved.pdf" "$work/edited.pdf" '/^>4<.n$/,/^><.f$/{s,^>4.*,&></row><x,;t
    s,row$,x,}'
expect 0 'sum.0.	text	4$' "$work/edited.pdf" fields

# They fill in fields that are only there once the pages are laid out, and fields with a dot in their name.
for kind in --needs-rendering --written; do
    head="<field name='a' w='80pt' h='20pt'/><field name='b' x='90pt' w='80pt' h='20pt'><bind match='none'/></field>
        <field name='c' x='180pt' w='80pt' h='20pt'><bind match='global'/></field>" \
        form headed "<field name='d.e' w='80pt' h='20pt'/><subform layout='tb'><breakBefore targetType='pageArea' startNew='1'/>
            <field name='f' w='80pt' h='20pt'/></subform>" '' $kind
    expect 0 '' "$work/headed.pdf" type 'f[0].#subform[0].f[0]' Ann save "$work/saved.pdf"
    edit "$work/saved.pdf" "$work/edited.pdf" '/^  \/T (\([abc]\|e\)\[[01]\])/,/V/s,/V .*,/V (new),'
    shows "$work/edited.pdf" new new new new new new Ann new
    "$program" "$work/edited.pdf" save "$work/again.pdf" >"$work/out" 2>"$work/err"
    [ "$(data "$work/again.pdf" 'count(//*[text() = "new"])')" = 4 ] || fail "stored: $(cat "$work/data.xml")"
    edit "$work/again.pdf" "$work/edited.pdf" '/^  \/T (a\[[01]\])/,/V/s,/V .*,/V (newer),'
    expect 0 '^f\[0\].#pageSet\[0\].#pageArea\[1\].a\[1\]	text	new$' "$work/edited.pdf" fields
    grep -q 'type it again: .*pageArea\[0\].a\[0\] (newer), .*pageArea\[1\].a\[1\] (newer)\.$' "$work/err" \
        || fail 'nobody hears what gives way on a page'
done

# Such a field can be called what the list of fields says.
for kind in '' --dynamic; do
    form dotted "<field name='a.b' w='80pt' h='20pt'/>" '' $kind
    expect 0 '	x$' "$work/dotted.pdf" type "$("$program" "$work/dotted.pdf" fields | cut -f1)" x fields
done

# They empty a list, and leave the place of its item and what the page shows of that.
form listed "<field name='l'><ui><choiceList/></ui><items><text>Bern</text><text>Graz</text></items></field>" ''
expect 0 '' "$work/listed.pdf" choose 'f[0].l[0]' Graz save "$work/saved.pdf"
edit "$work/saved.pdf" "$work/edited.pdf" 's,^  /V .*,  /I [1],; s,>Graz<,><,'
expect 0 '' "$work/edited.pdf" print "$work/paper.pdf"
pdftotext "$work/paper.pdf" - | grep Graz && fail 'the page shows an item that nobody has chosen'

# They run no calculation. What they let people type into an amount that may be corrected is a correction, and told. It is
# none where the form calculates the same, or was made of entries that give way.
for kind in '' --needs-rendering; do
    form reckoned "<field name='a' w='80pt' h='20pt'/><field name='b' w='80pt' h='20pt'><value><decimal/></value><calculate override='warning'><script>if (a > 0) then a * 2 else null endif</script></calculate></field>
        <field name='c' w='80pt' h='20pt' access='readOnly'><calculate><script>Sum(a, b)</script></calculate></field>" '' $kind
    for typed in '' 3; do
        expect 0 '' "$work/reckoned.pdf" type 'f[0].a[0]' "$typed" save "$work/saved.pdf"
        edit "$work/saved.pdf" "$work/edited.pdf" '/T \(<feff0062\|(b\)/,/V/s,/V .*,/V (7),; /T \(<feff0063\|(c\)/,/V/s,/V .*,/V (1),'
        expect 0 "^$typed,7,$((typed + 7))\$" "$work/edited.pdf" script '["a", "b", "c"].map(function(n) { return xfa.form.f[n].rawValue }).join()'
        grep -q 'this form calculates.*: f\[0\].b\[0\] (7)\.$' "$work/err" || fail "$kind: nobody hears of a correction"
    done
    edit "$work/saved.pdf" "$work/edited.pdf" '/T \(<feff0062\|(b\)/,/V/s,/V .*,/V (soon),'
    expect 0 '	soon$' "$work/edited.pdf" fields
    grep -q 'no numbers.*: b (soon)' "$work/err" && ! grep '#' "$work/err" || fail "$kind: words in place of an amount"
    edit "$work/saved.pdf" "$work/edited.pdf" '/T \(<feff0061\|(a\)/,/V/s,/V .*,/V (5),; /T \(<feff0062\|(b\)/,/V/s,/V .*,/V (10),'
    expect 0 '	6$' "$work/edited.pdf" fields
    grep -q 'type it again: f\[0\].a\[0\] (5), f\[0\].b\[0\] (10)\.$' "$work/err" || fail "$kind: nobody hears what gives way"
    # The form may never have been saved.
    [ -n "$kind" ] || edit "$work/reckoned.pdf" "$work/edited.pdf" '/T <feff0061/s,$,\n  /V (3),; /T <feff0062/s,$,\n  /V (7),'
    [ -n "$kind" ] || expect 0 '	10$' "$work/edited.pdf" fields
    grep -q 'type it again\|this form calculates.*: f\[0\].b\[0\] (7)\.$' "$work/err" || fail "nobody hears of a correction in a new form"
    expect 0 '' "$work/reckoned.pdf" save "$work/saved.pdf"
    edit "$work/saved.pdf" "$work/edited.pdf" '/T \(<feff0061\|(a\)/,/V/s,/V .*,/V (5),; /T \(<feff0062\|(b\)/,/V/s,/V .*,/V (10),'
    shows "$work/edited.pdf" 5 10 15
    expect 0 '	12$' "$work/edited.pdf" type 'f[0].a[0]' 6 fields
done
form strict "<field name='a'/><field name='b'><value><decimal/></value><calculate><script>a * 2</script></calculate></field>" ''
expect 0 '' "$work/strict.pdf" type 'f[0].a[0]' 3 save "$work/saved.pdf"
edit "$work/saved.pdf" "$work/edited.pdf" 's,/V (6),/V (7),'
expect 0 '	6$' "$work/edited.pdf" fields
grep -q 'calculated them again: f\[0\].b\[0\] (7)\.$' "$work/err" || fail 'nobody hears of a correction that the form refuses'

# They correct a name in the data. What people had entered elsewhere stays, beside the data too, and who can't have it
# back hears that.
for kind in '' --needs-rendering --dynamic; do
    form amended "<subform name='row' layout='tb'><occur max='9'/><field name='a' w='80pt' h='20pt'/><field name='b' w='80pt' h='20pt'><calculate override='disabled'><script>a * 2</script></calculate></field>
        <field name='note' w='80pt' h='20pt'><bind match='none'/></field></subform><field name='c' w='80pt' h='20pt' access='readOnly'><calculate><script>Sum(row[*].b)</script></calculate></field>
        <field name='memo' w='80pt' h='20pt'><bind match='none'/></field><field name='who' w='80pt' h='20pt'/>" '<row/>' $kind
    expect 0 '' "$work/amended.pdf" type 'f[0].row[0].a[0]' 3 type 'f[0].row[0].b[0]' 7 type 'f[0].row[0].note[0]' ring \
        type 'f[0].memo[0]' call type 'f[0].who[0]' Ann save "$work/saved.pdf"
    edit "$work/saved.pdf" "$work/edited.pdf" 's,>Ann<,>Carl<,'
    shows "$work/edited.pdf" 7 call 3 7 ring Carl
    edit "$work/saved.pdf" "$work/edited.pdf" 's,^><row$,><row><a>1</a></row&,'
    expect 0 '' "$work/edited.pdf" fields
    grep -q ring "$work/out" && fail "$kind: a note stands in the row of another"
    grep -q 'is gone: note (ring)\.' "$work/err" || fail "$kind: nobody hears of a note that has lost its row"
done
grep -q 'calculated these fields again.*: b (7)' "$work/err" || fail 'nobody hears of a correction that is lost'

# So does what a button has shown, hidden, locked, written or put in francs. What they have filled in is in sight, an
# answer that was taken back isn't.
for kind in '' --needs-rendering; do
    form parted "<field name='who' w='80pt' h='20pt'/>$(button go 'a.presence = "visible" a.value.text = "Family" b.presence = "hidden" c.presence = "hidden"
            d.presence = "hidden" cost.access = "readOnly" cost.format.picture = "num{&apos;CHF&apos; 9.999}" cost.value.decimal.fracDigits = 3')
        <draw name='a' presence='hidden' w='80pt' h='20pt'><value><text>Single</text></value></draw><field name='b' w='80pt' h='20pt'/>
        <field name='c' w='80pt' h='20pt'/><subform name='d'><field name='old' w='80pt' h='20pt'/></subform>
        <field name='cost' w='80pt' h='20pt'><ui><numericEdit/></ui><format><picture>num{'USD' 9.99}</picture></format>
            <value><decimal fracDigits='2'/></value></field>" '<cost>5.125</cost>' $kind
    expect 0 '' "$work/parted.pdf" type 'f[0].who[0]' Ann type 'f[0].d[0].old[0]' old press 'f[0].go[0]' save "$work/saved.pdf"
    edit "$work/saved.pdf" "$work/edited.pdf" 's,>Ann<,>Carl<,; s,<c$,<c>new</c><x,'
    for file in 'saved hidden Ann' 'edited visible Carl'; do
        read -r file presence who <<<"$file"
        expect 0 "^visible hidden $presence hidden readOnly\$" "$work/$file.pdf" print "$work/paper.pdf" \
            script 'var f = xfa.form.f; [f.a.presence, f.b.presence, f.c.presence, f.d.presence, f.cost.access].join(" ")'
        [[ $(pdftotext "$work/paper.pdf" - | tr -d '[:space:]') = *"$who${kind:+Family}"*CHF5.125 ]] || fail "$kind: $file says $(pdftotext "$work/paper.pdf" -)"
    done
done

# Pages that were written when the form was saved are written anew for what has come since.
form written "<field name='ok'><ui><checkButton/></ui><items><text>1</text><text>0</text></items>
    <event activity='initialize'><script contentType='application/x-javascript'>part.presence = this.rawValue == 1 ? 'visible' : 'hidden'</script></event></field>
    <draw name='part' w='80pt' h='20pt'><value><text>licence</text></value></draw>
    <field name='long' w='80pt' minH='20pt'><ui><textEdit multiLine='1'/></ui></field>" '<ok>0</ok><long>few</long>' --needs-rendering
expect 0 '' "$work/written.pdf" save "$work/saved.pdf"
edit "$work/saved.pdf" "$work/edited.pdf" "s,<ok>0<,<ok>1<,; s,>few<,>$(seq -s ' ' 60) end<,"
expect 0 '' "$work/edited.pdf" print "$work/paper.pdf"
[[ $(pdftotext "$work/paper.pdf" - | tr -s '\n\f' ' ') = *licence*' 60 end '* ]] || fail "on paper: $(pdftotext "$work/paper.pdf" -)"

# They ask the next viewer to draw all fields. What each shows only the form knows: its part of a long text, or a symbol.
for kind in '' --needs-rendering; do
    form drawn "<field name='note' w='400pt' minH='20pt'><ui><textEdit multiLine='1'/></ui></field>
        <field name='code' w='90pt' h='90pt'><ui><barcode type='QRCode'/></ui><value><text>K-42</text></value></field>" '' $kind
    expect 0 '' "$work/drawn.pdf" type 'f[0].note[0]' "$([ -n "$kind" ] && seq 101 199 || echo 199)" save "$work/saved.pdf"
    pdftk "$work/saved.pdf" output "$work/edited.pdf" need_appearances
    expect 0 '' "$work/edited.pdf" print "$work/paper.pdf"
    words=$(pdftotext "$work/paper.pdf" - | xargs)
    [ "$words" = "$([ -n "$kind" ] && seq -s ' ' 101 199 || echo 199)" ] || fail "$kind: drawn anew, it shows $words"
done

# A tick that data bring shows the parts that a click on it would.
form part "<field name='ok' w='80pt' h='20pt'><ui><checkButton/></ui><value><text>0</text></value><items><text>1</text><text>0</text></items>
    <event activity='click'><script contentType='application/x-javascript'>more.presence = this.rawValue == 1 ? 'visible' : 'hidden'
        hint.value.text.value = this.rawValue == 1 ? 'Bring it' : 'None'</script></event></field>
    <draw name='hint' w='80pt' h='20pt'><value><text/></value></draw>
    <field name='vegan' w='80pt' h='20pt'><ui><checkButton/></ui><items><text>1</text><text>0</text></items></field>
    <field name='price' w='80pt' h='20pt'><calculate><script>if (ok == 0) then 50 else 30 endif</script></calculate></field>
    <subform name='more' presence='hidden'><field name='b' w='80pt' h='20pt'/></subform>" '' --needs-rendering
echo '<f><ok>1</ok></f>' >"$work/data.xml"
expect 0 '^f.0..more.0..b.0.	text	$' "$work/part.pdf" import "$work/data.xml" print "$work/paper.pdf" fields
pdftotext "$work/paper.pdf" - | grep -q 'Bring it' || fail 'a notice is missing that a tick shows'
# Without it, they go again, unless they are filled in. Browsers empty the data of a box that is off.
for change in '||0,50,0' 'Eva|0|Eva,0,50,0'; do
    IFS='|' read -r text off values <<<"$change"
    expect 0 '' "$work/part.pdf" press 'f[0].ok[0]' type 'f[0].more[0].b[0]' "$text" save "$work/saved.pdf"
    edit "$work/saved.pdf" "$work/plain.pdf" ''
    browse "$work/plain.pdf" "$work/browsed.pdf" "s,^>1<,>$off<,"
    expect 0 '' "$work/browsed.pdf" print "$work/paper.pdf" fields
    [ "$(sort "$work/out" | cut -f3 | paste -sd ,)" = "$values" ] || fail "a tick that was taken back: $(cat "$work/out")"
    pdftotext "$work/paper.pdf" - | grep -q None || fail 'a notice stays behind a tick that was taken back'
done
# What was taken back here stays hidden, whatever else is chosen there.
expect 0 '' "$work/saved.pdf" press 'f[0].ok[0]' save "$work/hidden.pdf"
edit "$work/hidden.pdf" "$work/plain.pdf" ''
browse "$work/plain.pdf" "$work/browsed.pdf" 's,^><vegan$,><vegan>1</vegan><x,'
expect 0 '^f.0..vegan.0.	checkbox	1$' "$work/browsed.pdf" fields
grep Eva "$work/out" && fail 'what was taken back is in sight again'

# They write a choice as a list of one.
form pick "<field name='to' w='80pt' h='20pt'><ui><choiceList/></ui><items><text>Graz</text><text>Oslo</text></items>
    <items save='1' presence='hidden'><text>20</text><text>30</text></items></field>" ''
expect 0 '' "$work/pick.pdf" choose 'f[0].to[0]' Graz save "$work/saved.pdf"
edit "$work/saved.pdf" "$work/edited.pdf" 's,/V <feff00320030>,/V [(30)],'
"$program" "$work/edited.pdf" fields >"$work/out" 2>"$work/err"
grep -q 'changed fields.*to.0. (Oslo)' "$work/err" || fail "nobody hears of another choice: $(cat "$work/err")"

# They leave out the namespace of rich texts.
form rich "<field name='t'><ui><textEdit allowRichText='1'/></ui><value><exData contentType='text/html'/></value></field>" \
    '<t><body><p>Be<b>cause</b></p></body></t>' --dynamic
shows "$work/rich.pdf" Because
# Or they know none, and write plain ones into both.
form note "<field name='t' w='80pt' h='20pt'><ui><textEdit allowRichText='1'/></ui><value><exData contentType='text/html'/></value></field>" '' --written
expect 0 '' "$work/note.pdf" type 'f[0].t[0]' old save "$work/saved.pdf"
edit "$work/saved.pdf" "$work/plain.pdf" ''
LC_ALL=C sed -z 's,<t\n>.*</t\n,<t\n>new</t\n,; s,/V (old),/V (new),' "$work/plain.pdf" >"$work/edited.pdf"
shows "$work/edited.pdf" new

# They store numbers and dates as somebody has typed them.
form typed "<field name='a'><value><decimal fracDigits='2'/></value><format><picture>num{\$z,zz9.99}</picture></format></field>
    <field name='b' locale='de_DE'><value><decimal fracDigits='2'/></value></field><field name='c'><value><decimal/></value></field>
    <field name='d'><ui><dateTimeEdit/></ui><value><date/></value><format><picture>MM/DD/YYYY</picture></format></field>
    <field name='e'><calculate><script>a + b + Date2Num(d, \"YYYY-MM-DD\")</script></calculate></field>" \
    '<a>$2,300.75</a><b>4.100,75</b><c>many</c><d>01/31/2027</d>'
expect 0 '^f\[0\].e\[0\]	text	52818.5$' "$work/typed.pdf" fields save "$work/saved.pdf"
grep -q 'no numbers.*: c (many)' "$work/err" || fail 'nobody hears of a text in a number field'
[ "$(data "$work/saved.pdf" 'concat(//a, " ", //b, " ", //c, " ", //d)')" = '2300.75 4100.75 many 2027-01-31' ] \
    || fail "stored: $(cat "$work/data.xml")"
expect 0 '' "$work/saved.pdf" fields
[ "$(grep -c 'no numbers.*: c (many)' "$work/err")" = 1 ] && [ "$(wc -l <"$work/err")" = 1 ] ||
    fail 'the next reader hears nothing of that text, or more'

# They damage the font of a field. It has its value all the same, and the form reckons with that.
form undrawn "<field name='a'/><field name='b'><calculate><script>a * 2</script></calculate></field>" '<a>3</a>'
sed -i 's,/Helv 10 Tf,/Helv 10 xx,' "$work/undrawn.pdf"
shows "$work/undrawn.pdf" 3 6

# They know fields alone, and take amounts in any notation there, or words. Those count as in plain forms.
for kind in '' --needs-rendering; do
    form noted "$(for name in a b c; do echo "<field name='$name' locale='de_DE' w='80pt' h='20pt'><value><decimal fracDigits='2'/></value></field>"; done)
        <field name='d' w='80pt' h='20pt'><value><decimal/></value><calculate><script>Sum(a, b, c)</script></calculate></field>" '' $kind
    expect 0 '' "$work/noted.pdf" save "$work/saved.pdf"
    edit "$work/saved.pdf" "$work/edited.pdf" '/T \(<feff0061\|(a\)/,/V/s,/V .*,/V (\\(5\\)),
        /T \(<feff0062\|(b\)/,/V/s,/V .*,/V (1\,234.50),; /T \(<feff0063\|(c\)/,/V/s,/V .*,/V (3 pcs),'
    expect 0 '^f\[0\].d\[0\]	text	1,229.5$' "$work/edited.pdf" fields
    grep -q 'no numbers.*: c (3 pcs)' "$work/err" || fail "$kind: nobody hears of words in a number field"
    expect 0 '' "$work/noted.pdf" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/edited.pdf" click btn1 \
        answer "$work/all.csv" click OK click btn2
    grep -q "'edited.pdf' has .* no numbers.*: c (3 pcs)" "$work/err" || fail "$kind: a spreadsheet is silent about words"
    grep -q '"-5","1234.5","3 pcs","1229.5"' "$work/all.csv" || fail "$kind: $(cat "$work/all.csv")"
done
# Some write that into the data as well, where it looks like another number.
expect 0 '' "$work/noted.pdf" type 'f[0].a[0]' 1,25 save "$work/saved.pdf"
edit "$work/saved.pdf" "$work/edited.pdf" 's,>1.25</a,>1.250</a,; s,/V (1\,25),/V (1.250),'
expect 0 '^f\[0\].d\[0\]	text	1,250$' "$work/edited.pdf" fields
expect 0 '' "$work/noted.pdf" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/edited.pdf" click btn1 \
    answer "$work/all.csv" click OK click btn2
grep -q '"1250",.*"1250"' "$work/all.csv" || fail "a spreadsheet has a thousandth: $(cat "$work/all.csv")"

# Browsers that draw a form themselves write into the data what was typed, and run no script. What stood there before is
# what a server has stored.
for kind in --dynamic --needs-rendering; do
    [ $kind = --dynamic ] && off='' || off=Off
    form browsed "<field name='a' locale='de_DE' w='80pt' h='20pt'><value><integer/></value></field>
        <field name='b' locale='de_DE' w='80pt' h='20pt'><value><decimal/></value></field>
        <field name='c' w='80pt' h='20pt'><value><decimal/></value><calculate override='warning'><script>a * 2</script></calculate></field>
        <field name='d' w='80pt' h='20pt'><value><decimal/></value><calculate override='warning'><script>a * 3</script></calculate></field>
        <field name='e' w='80pt' h='20pt'><ui><checkButton/></ui><items><text>Y</text></items></field>
        <field name='f' w='80pt' h='20pt'/><field name='g' locale='de_DE' w='80pt' h='20pt'><value><float/></value></field>
        <field name='h' locale='de_DE' w='80pt' h='20pt'><value><decimal fracDigits='3'/></value></field>
        <field name='i' w='80pt' h='20pt'><value><decimal/></value><calculate><script>a / 4</script></calculate></field>
        <field name='j' w='80pt' h='20pt'><value><decimal/></value><calculate><script>a / 3</script></calculate></field>" \
        '<a/><b>0.000</b><c/><d>12</d><e/><f/><g/><h/><i>7</i><j/>' $kind
    overwrite "$work/browsed.pdf" '<b>0.000' '<b>1.250'
    browse "$work/browsed.pdf" "$work/first.pdf" 's,<a/>,<a>1.000</a>,; s,<c/>,<c>60</c>,; s,<e/>,<e>off</e>,; s,<g/>,<g>2.000</g>,; s,<h/>,<h>4\,9</h>,; s,<i>7,<i>260,; s,<j/>,<j>333.33</j>,'
    browse "$work/first.pdf" "$work/edited.pdf" 's,<f/>,<f>Ann</f>,' stream
    for since in /Catalog /MediaBox ''; do # who signs appends another catalog, and who comments another page
        expect 0 '' "$work/edited.pdf" fields
        [ "$(sort "$work/out" | cut -f3 | paste -sd '|')" = "1.000|1,25|60|3,000|$off|Ann|2.000|4,9|250|333.33" ] || fail "$kind, before $since: $(cat "$work/out")"
        grep -q 'this form calculates.*: f\[0\].c\[0\] (60)\.$' "$work/err" || fail "$kind: nobody hears of a correction"
        grep -q 'calculated them again: f\[0\].i\[0\] (260)\.$' "$work/err" || fail "$kind: nobody hears of one that has no place"
        [ -z "$since" ] || overwrite "$work/edited.pdf" $since $since
    done
    # A bad download has cut off the end.
    head -c -30 "$work/first.pdf" >"$work/cut.pdf"
    expect 0 '' "$work/cut.pdf" fields
    [ "$(sort "$work/out" | cut -f3 | paste -sd '|')" = "1.000|1,25|60|3,000|$off||2.000|4,9|250|333.33" ] || fail "$kind, cut: $(cat "$work/out")"
done
# Once the file has been written anew, nobody knows any more what was typed there. Data from a server that are put into
# the packet of this program are as they were stored.
form amount "<field name='a' locale='de_DE' w='80pt' h='20pt'><value><decimal fracDigits='2'/></value></field>
    <field name='b' w='80pt' h='20pt'/>" '' --dynamic
expect 0 '' "$work/amount.pdf" type 'f[0].b[0]' Ann save "$work/saved.pdf"
edit "$work/saved.pdf" "$work/plain.pdf" ''
LC_ALL=C sed -z 's,\n>,>,g; s,<a\n/>,<a>1.250</a>,' "$work/plain.pdf" >"$work/server.pdf"
shows "$work/server.pdf" 1,25 Ann
LC_ALL=C sed -z 's,  /Subtype /text#2fxml\n,,' "$work/server.pdf" >"$work/browser.pdf"
expect 0 '	1.250$' "$work/browser.pdf" fields
grep -q 'in two ways: a (1.250 and not 1,25)' "$work/err" || fail 'nobody hears that an amount may mean something else'
# A portal that nobody knows may hand on what people have typed there.
LC_ALL=C sed -z 's,  /Type /EmbeddedFile\n,,g' "$work/browser.pdf" >"$work/portal.pdf"
expect 0 '	1,25$' "$work/portal.pdf" fields
grep -q 'in two ways: a (1,25 and not 1.250)' "$work/err" || fail 'nobody hears that an amount of a portal may mean something else'
expect 0 '' "$work/amount.pdf" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/browser.pdf" click btn1 \
    answer "$work/all.csv" click OK click btn2
grep -q "browser.pdf: .*in two ways: a (1.250 and not 1,25)" "$work/err" || fail 'a spreadsheet is silent about an amount'
# Nor which results were corrected: they may be old ones, from the form's server. They are told, and stay where there is
# no other.
result() { echo "<field name='$1' w='80pt' h='20pt'><value><decimal/></value><calculate override='warning'><script>$2</script></calculate></field>"; }
form fee "<field name='a' w='80pt' h='20pt'/><field name='b' w='80pt' h='20pt'/>
    $(result c 'a * 2'; result d 'b * 3'; result e 'a * 4'; result f 'd + 1')
    <field name='g' w='80pt' h='20pt'><value><decimal/></value><calculate><script>a * 5</script></calculate></field>
    <field name='h' w='80pt' h='20pt' locale='de_DE'><value><decimal fracDigits='2'/></value></field><field name='i' w='80pt' h='20pt'/>" \
    '<a/><b/><c/><d/><e/><f/><g/><h/><i/>' --dynamic
browse "$work/fee.pdf" "$work/browsed.pdf" 's,<a/>,<a>3</a>,; s,<c/>,<c>7</c>,; s,<d/>,<d>8</d>,; s,<g/>,<g>9</g>,; s,<h/>,<h>2.000</h>,'
edit "$work/browsed.pdf" "$work/edited.pdf" ''
# What others append to that says nothing of it either.
cp "$work/edited.pdf" "$work/remarked.pdf"
overwrite "$work/remarked.pdf" /MediaBox /MediaBox
browse "$work/edited.pdf" "$work/again.pdf" 's,<i/>,<i>Ann</i>,'
for file in edited: remarked: again:Ann; do
    expect 0 '' "$work/${file%:*}.pdf" fields
    [ "$(sort "$work/out" | cut -f3 | paste -sd '|')" = "3||6|8|12|9|15|2.000|${file#*:}" ] || fail "written anew, $file $(cat "$work/out")"
    grep -q 'in two ways: h (2.000 and not 2)\.' "$work/err" || fail "$file nobody hears of an amount"
    grep -q 'calculated these fields again: c (7)\.' "$work/err" || fail "$file nobody hears of a correction"
    grep -q 'stay as it wrote them: f\[0\].d\[0\] (8)\.$' "$work/err" || fail "$file nobody hears of an amount that stays"
    grep -q 'calculated them again: f\[0\].g\[0\] (9)\.$' "$work/err" || fail "$file nobody hears of one that has no place"
done

# Nor do they run the scripts that set the price of an article, where nobody can write. Whatever else these do, what
# people have entered stays, and so does a form that its maker has filled in.
field() { echo "<field name='$1' w='80pt' h='20pt' $2>$3</field>"; }
order=$(field who '' ''
    field art '' "<ui><choiceList/></ui><items><text>Shirt</text><text>Hood</text></items><items save='1'><text>A0</text><text>A1</text></items>
        <event activity='exit'><script contentType='application/x-javascript'>
        price.rawValue = {A0: 12.5, A1: 39.9}[this.rawValue]; who.rawValue = note.rawValue = null; ++count.rawValue</script></event>"
    field price "access='readOnly'" '<value><decimal/></value>'
    field sum "access='readOnly'" '<value><decimal/></value><calculate><script>price * 10</script></calculate>'
    field note '' "<bind match='none'/><value><text>new</text></value>"
    field count "presence='hidden'" "<value><integer>0</integer></value>")
form order "$order" '<who/><art/>' --dynamic
browse "$work/order.pdf" "$work/ann.pdf" 's,<art/>,<art>A0</art>,; s,<who/>,<who>Ann</who>,'
expect 0 '' "$work/order.pdf" choose 'f[0].art[0]' Hood type 'f[0].who[0]' Bob save "$work/hood.pdf"
edit "$work/hood.pdf" "$work/plain.pdf" ''
browse "$work/plain.pdf" "$work/bob.pdf" ':a; N; $!ba; s,\n>,>,g; s,A1,A0,'
for name in Ann Bob; do
    expect 0 '' "$work/${name,}.pdf" fields
    [ "$(cut -f3 "$work/out" | paste -sd '|')" = "$name|A0|12.5|125|new" ] || fail "$name: $(cat "$work/out")"
    grep -q 'The form has set it: price (12.5)\.$' "$work/err" || fail "nobody hears of the price of $name"
done
form order "$order" '<who>Eve</who><art>A1</art><price>35</price>' --dynamic
shows "$work/order.pdf" A1 new 35 350 Eve

# So it is with what is typed, ticked and clicked, also in a form that nobody has saved here, and in a spreadsheet.
sets() { echo "<event activity='$1'><script contentType='application/x-javascript'>$2</script></event>"; }
form rates "<exclGroup name='room'>
        $(field one '' "<ui><checkButton/></ui><items><text>S</text></items>$(sets click 'a.rawValue = 80')")
        $(field two '' "<ui><checkButton/></ui><items><text>D</text></items>$(sets click 'a.rawValue = 120')")</exclGroup>
    $(field lunch '' "<ui><checkButton/></ui><items><text>1</text><text>0</text></items>$(sets change 'b.rawValue = this.rawValue * 15')")
    $(field art '' "$(sets exit 'if (this.rawValue != "X2") xfa.host.messageBox("Which?"); c.rawValue = this.rawValue.length')")
    $(for name in a b c; do field $name "access='readOnly'" '<value><decimal/></value>'; done)" '<room/><lunch/><art/>'
browse "$work/rates.pdf" "$work/stay.pdf" 's,<room/>,<room>D</room>,; s,<lunch/>,<lunch>1</lunch>,; s,<art/>,<art>X23</art>,'
expect 0 '' "$work/stay.pdf" fields
[ "$(grep -e '\.[abc]\[' "$work/out" | cut -f3 | paste -sd '|')" = '120|15|3' ] || fail "no prices: $(cat "$work/out")"
! grep -q 'Which' "$work/err" || fail 'a script speaks of what somebody else has typed'
expect 0 '' "$work/stay.pdf" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/stay.pdf" click btn1 answer "$work/stay.csv" click OK click btn2
grep -q '"120","15","3"' "$work/stay.csv" || fail "a spreadsheet lacks the prices: $(cat "$work/stay.csv")"
# So it is with XML that lacks the price.
echo '<f><who>Eve</who><art>Shirt</art></f>' >"$work/order.xml"
expect 0 'sum\[0\]	text	125$' "$work/order.pdf" import "$work/order.xml" fields

# The XML of others is written in one way: whole numbers tell what a point means. Where its amounts don't agree, that is told.
form counted "$(for name in a b; do echo "<field name='$name' locale='de_DE'><value><integer/></value></field>"; done)
    <field name='c' locale='de_DE'><value><decimal fracDigits='3'/></value></field>" ''
for amount in 3.500:3.500: 12.5:12,5:'b (2.000 and not 2)'; do
    IFS=: read -r written shown told <<<"$amount"
    echo "<f><a>1.250</a><b>2.000</b><c>$written</c></f>" >"$work/counted.xml"
    expect 0 '' "$work/counted.pdf" import "$work/counted.xml" fields
    [ "$(cut -f3 "$work/out" | paste -sd '|')" = "1.250|2.000|$shown" ] || fail "$written: $(cat "$work/out")"
    grep -q "in two ways: .*$told" "$work/err" || fail "nobody hears that the amounts beside $written don't agree"
done

# What the form's tests say of a date that is written as people do it is told, and the words go on.
form late "<field name='day' locale='de_DE'><ui><dateTimeEdit/></ui><value><date/></value><validate scriptTest='error'><script>0</script></validate></field>" ''
echo '<f><day>31.12.2025</day></f>' >"$work/late.xml"
"$program" "$work/late.pdf" import "$work/late.xml" save "$work/late-saved.pdf" 2>"$work/err"
[ $? = 1 ] && [ -e "$work/late-saved.pdf" ] || fail 'a date that a test refuses ends the run'

# Who writes "1,250.00" means 2000 by "2,000", also in a German form, whether a browser puts that into the data, another
# program into the fields alone, or somebody into XML. Where nothing else tells, that is told.
while read -r locale first second shown; do
    fields=$(for name in a b; do echo "<field name='$name' locale='$locale' w='80pt' h='20pt'><value><decimal/></value></field>"; done)
    form live "$fields" '<a/><b/>' --dynamic
    browse "$work/live.pdf" "$work/browsed.pdf" "s|<a/>|<a>$first</a>|; s|<b/>|<b>$second</b>|"
    expect 0 "	$shown\$" "$work/browsed.pdf" fields
    form paid "$fields" ''
    expect 0 '' "$work/paid.pdf" save "$work/saved.pdf"
    edit "$work/saved.pdf" "$work/edited.pdf" "/T \(<feff0061\|(a\)/,/V/s,/V .*,/V (${first/,/\\,}),
        /T \(<feff0062\|(b\)/,/V/s,/V .*,/V (${second/,/\\,}),"
    expect 0 "	$shown\$" "$work/edited.pdf" fields
    echo "<f><a>$first</a><b>$second</b></f>" >"$work/paid.xml"
    expect 0 "	$shown\$" "$work/paid.pdf" import "$work/paid.xml" fields
    browse "$work/live.pdf" "$work/browsed.pdf" "s|<b/>|<b>$second</b>|"
    expect 0 '	2$' "$work/browsed.pdf" fields
    grep -q "in two ways: b (2 and not $shown)" "$work/err" || fail "$locale: nobody hears that $second may mean something else"
done <<'END'
de_DE 1,250.00 2,000 2.000
en_US 1.250,00 2.000 2,000
END
# Where the field has no room for three decimals, "1,125" has none, whatever the language.
form cents "<field name='a' locale='de_DE' w='80pt' h='20pt'><value><decimal fracDigits='2'/></value></field>" ''
expect 0 '' "$work/cents.pdf" save "$work/saved.pdf"
edit "$work/saved.pdf" "$work/edited.pdf" "/T \(<feff0061\|(a\)/,/V/s,/V .*,/V (1\,125),"
expect 0 '' "$work/cents.pdf" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/edited.pdf" click btn1 \
    answer "$work/all.csv" click OK click btn2
grep -q '"1125"' "$work/all.csv" || fail "a spreadsheet has other decimals than the field: $(cat "$work/all.csv")"

# Answers as FDF and XFDF fill the open form. Those from a form in another language have its numbers.
form noted "$(for name in a b; do echo "<field name='$name' locale='de_DE'><value><decimal fracDigits='2'/></value></field>"; done)" ''
form theirs "<field name='a'><value><decimal fracDigits='2'/></value></field>" ''
for format in FDF XFDF; do
    expect 0 '' "$work/theirs.pdf" type 'f[0].a[0]' 1.5 script "exportAs$format({cPath: '$work/a.$format'})"
    expect 0 '	1,5$' "$work/noted.pdf" import "$work/a.$format" fields
done
echo "<xfdf xmlns='http://ns.adobe.com/xfdf/'><fields><field name='f[0]'><field name='a[0]'><value>(5)</value></field>
    <field name='b[0]'><value>3 pcs</value></field></field></fields></xfdf>" >"$work/b.xfdf"
for kind in '' --written; do
    form noted "$(for name in a b; do echo "<field name='$name' w='80pt' h='20pt' locale='de_DE'><value><decimal/></value></field>"; done)" '<b>7</b>' $kind
    expect 1 'values, or not all of them: f\[0\].b\[0\] (3 pcs)\.$' "$work/noted.pdf" import "$work/b.xfdf" fields
    [ "$(cut -f3 "$work/out" | paste -sd '|')" = '-5|7' ] || fail "$kind: an amount in brackets is lost, or words replace one"
done
# They know nothing of what stands in two places, nor of the form's lists, and leave totals as they were.
box="<ui><checkButton/></ui><items><text>yes</text></items>"
form noted "$(for part in top end; do echo "<subform name='$part'><field name='who'><bind match='global'/></field></subform>"; done)
    <exclGroup name='colour'><field name='r'>$box</field></exclGroup>
    <field name='days'><ui><choiceList open='multiSelect'/></ui><items><text>Mon</text><text>Tue</text></items></field>
    <field name='n'><value><decimal/></value></field><field name='ok'>$box</field>
    <field name='sum'><value><decimal/></value><calculate override='warning'><script>n + 1</script></calculate></field>" ''
entry() { echo "<field name='$1[0]'><value>$2</value></field>"; }
theirs() { # WHO AGAIN OTHERS
    echo "<xfdf xmlns='http://ns.adobe.com/xfdf/'><fields><field name='f[0]'><field name='top[0]'>$(entry who "$1")</field>
        <field name='end[0]'>$(entry who "$2")</field>$3</field></fields></xfdf>"
}
theirs Ann '' "$(entry colour pink; entry days Wed)" >"$work/one.xfdf"
theirs Ann Eve "$(entry colour pink; entry days Wed)" >"$work/two.xfdf"
theirs Ann Ann "$(entry n 2; entry sum 9; entry ok Off)" >"$work/old.xfdf"
for data in one two; do
    expect 1 'f\[0\].colour\[0\] (pink), f\[0\].days\[0\] (Wed)' "$work/noted.pdf" type 'f[0].top[0].who[0]' Bob \
        press 'f[0].colour[0]:yes' choose 'f[0].days[0]' Tue import "$work/$data.xfdf" fields
    [ "$(grep -c -e '	Ann$' -e '	yes$' -e '	Tue$' "$work/out")" = 4 ] || fail "$(cat "$work/out")"
done
grep -q 'end\[0\].who\[0\] (Eve)' "$work/err" || fail 'of two names in one place, one is lost without a word'
for corrected in '' 50; do
    expect 0 'sum\[0\]	text	3$' "$work/noted.pdf" answer Ignore type 'f[0].sum[0]' "$corrected" import "$work/old.xfdf" fields export "$work/out.xml"
    grep -q Off "$work/out.xml" && fail "to be off has become an answer: $(cat "$work/out.xml")"
done

# They ignore how long a text may be, of which the page shows the beginning. Here nobody can type that, whether or not
# the document's field has that limit, too.
form limited "<field name='a'><ui><textEdit><comb numberOfCells='3'/></textEdit></ui><value><text maxChars='3'/></value></field>" ''
expect 1 'does not take' "$work/limited.pdf" type 'f[0].a[0]' long
expect 0 '' "$work/limited.pdf" save "$work/saved.pdf"
edit "$work/saved.pdf" "$work/edited.pdf" 's,/V (),/V (long),'
expect 0 '	lon$' "$work/edited.pdf" fields
grep -q 'too long for their fields: a (long)' "$work/err" || fail 'nobody hears of a text that is shown in part'

# They put comments and links on the page that stands for a live form in other viewers.
form live "<field name='a' w='80pt' h='20pt'/>" '' --dynamic
expect 0 '' "$work/live.pdf" type 'f[0].a[0]' x save "$work/saved.pdf"
link='<</Type /Annot /Subtype /Link /Rect [9 9 29 29] /A <</S /URI /URI (https://example.org/help)>> >>'
edit "$work/saved.pdf" "$work/edited.pdf" "s,^  /Type /Page\$,  /Annots [$link]\n&,"
for file in edited again; do
    expect 0 '' "$work/$file.pdf" type 'f[0].a[0]' $file save "$work/again.pdf"
    edit "$work/again.pdf" "$work/plain.pdf" ''
    [ "$(grep -ac 'org/help' "$work/plain.pdf")" = 1 ] || fail "$file: the link is lost"
done

# Programs that join files keep the page that stands for a live form, but don't say any more that it does.
pdfunite "$work/saved.pdf" resources/letter.pdf "$work/joined.pdf" 2>"$work/err"
expect 0 '' "$work/joined.pdf" save "$work/again.pdf" print "$work/paper.pdf"
for file in again paper; do
    [ "$(pdfinfo "$work/$file.pdf" | sed -n 's/^Pages: *//p')" = 4 ] || fail "$file: the other pages are lost"
done

# Pages that they put in front stay there.
qpdf --qdf --object-streams=disable "$work/joined.pdf" - 2>"$work/err" |
    LC_ALL=C sed -z 's,\(/Kids \[\n\)\( *[0-9]* 0 R\n\)\( *[0-9]* 0 R\n\),\1\3\2,' >"$work/behind.pdf"
expect 0 '^2	' "$work/behind.pdf" type 'f[0].a[0]' Frontal find Frontal save "$work/again.pdf" print "$work/paper.pdf"
for page in again:wait paper:Frontal; do
    pdftotext -f 2 -l 2 "$work/${page%:*}.pdf" - | grep -q "${page#*:}" || fail "$page: the form isn't behind the first page"
done
[ "$(pdftotext -f 1 -l 1 "$work/again.pdf" - | head -n 3)" = "$(pdftotext -f 1 -l 1 resources/letter.pdf - | head -n 3)" ] ||
    fail 'the first page is lost'

# They lose what holds the fields of a form that has pages of its own. The copies keep their answers.
form lost "<field name='a' w='80pt' h='20pt'/>" ''
for answer in one two; do
    expect 0 '' "$work/lost.pdf" type 'f[0].a[0]' $answer save "$work/$answer.pdf"
done
pdfunite "$work/one.pdf" "$work/two.pdf" "$work/joined.pdf" 2>"$work/err"
holds "$work/joined.pdf" 'a[0]	text	one' 'a[0]_2	text	two'

# And of a live form they take the notice that stands in its place.
form live "<field name='a' w='80pt' h='20pt'/>" '' --dynamic
expect 0 '' "$work/live.pdf" type 'f[0].a[0]' 1 save "$work/one.pdf"
qpdf --empty --pages "$work/one.pdf" "$work/one.pdf" -- "$work/joined.pdf"
pdftocairo -pdf "$work/one.pdf" "$work/printed.pdf"
for without in joined printed; do
    expect 0 '' "$work/$without.pdf" fields
    grep -q 'has left out the form of this file' "$work/err" || fail "nobody hears that a live form has gone: $without"
done
# Nobody has left out what is only damaged.
qpdf --qdf --object-streams=disable "$work/one.pdf" - | LC_ALL=C sed 's|<template|<<<<<<<<|' >"$work/damaged.pdf"
"$program" "$work/damaged.pdf" fields >"$work/out" 2>"$work/err"
grep -q 'packets of the PDF document are damaged' "$work/err" && ! grep -q 'left out' "$work/err" ||
    fail "a damaged form is said to be left out: $(cat "$work/err")"

# Or a copy has its fields alone, and nothing is calculated there.
form copied "<field name='a' w='80pt' h='20pt'/><field name='b' w='80pt' h='20pt'><calculate><script>a * 2</script></calculate></field>" ''
expect 0 '' "$work/copied.pdf" type 'f[0].a[0]' 3 save "$work/one.pdf"
qpdf "$work/one.pdf" --pages . "$work/one.pdf" -- "$work/joined.pdf"
expect 0 '^f\[0\]+1.b\[0\]	text	6$' "$work/joined.pdf" type 'f[0]+1.a[0]' 4 fields
grep -q 'only the first one calculates.*: f\[0\]+1.b\[0\] (6)\.$' "$work/err" || fail 'nobody hears that a total stands still'
# Others keep its name, and leave it out of the list of fields.
edit "$work/joined.pdf" "$work/pages.pdf" '/^    \/Fields \[/{n;n;d}; s/(f\[0\]+1)/(f[0])/'
expect 0 '^f\[0\]_2.a\[0\]	text	3$' "$work/pages.pdf" fields
grep -q 'only the first one calculates.*: f\[0\]_2.b\[0\] (6)\.$' "$work/err" || fail 'nobody hears of a second copy on the pages alone'
# It stays through saving, and so does a plain form of which only the pages were taken.
expect 0 '' "$work/pages.pdf" save "$work/again.pdf"
expect 0 '^f\[0\]_2.a\[0\]	text	5$' "$work/again.pdf" type 'f[0]_2.a[0]' 5 save "$work/corrected.pdf" fields
expect 0 '^f\[0\]_2.a\[0\]	text	5$' "$work/corrected.pdf" fields
edit "$work/again.pdf" "$work/behind.pdf" 's/(f\[0\]_2)/(slip)/'
expect 0 '^slip.a\[0\]	text	3$' "$work/behind.pdf" fields

# Their bookmarks and named places lead to the same page when the form's pages are made anew.
first_page()
{
    awk '/^%% Page 1$/ { found = 1 } found && / 0 obj$/ { print $1; exit }' "$1"
}
form marked "<field name='note' w='180pt' minH='20pt'><ui><textEdit multiLine='1'/></ui></field>" '' --written
edit "$work/marked.pdf" "$work/plain.pdf" ''
edit "$work/plain.pdf" "$work/edited.pdf" \
    "s,^  /Type /Catalog\$,  /Outlines <</First <</Title (Start) /Dest [$(first_page "$work/plain.pdf") 0 R /Fit]>> >>\n  /Dests <</start [$(first_page "$work/plain.pdf") 0 R /XYZ]>>\n&,"
expect 0 '' "$work/edited.pdf" type 'f[0].note[0]' "$(seq 1 70)" save "$work/again.pdf"
edit "$work/again.pdf" "$work/plain.pdf" ''
for place in Dest start; do
    grep -a -A1 "/$place \[" "$work/plain.pdf" | grep -q "^ *$(first_page "$work/plain.pdf") 0 R" || fail "$place leads nowhere"
done
# A corrected amount stays, also one that the form would have without another correction.
form both "<field name='to'/><field name='base'/>$(result tax 'base / 10')$(result pay 'tax + 0')" ''
expect 0 '' "$work/both.pdf" type 'f[0].to[0]' one type 'f[0].base[0]' 100 answer Ignore type 'f[0].tax[0]' 15 answer Ignore \
    type 'f[0].pay[0]' 10 save "$work/saved.pdf"
edit "$work/saved.pdf" "$work/browsed.pdf" 's/one/two/'
shows "$work/browsed.pdf" 100 10 15 two
# A row that somebody has removed stays away, whatever else is changed elsewhere.
form guest "<field name='del'><ui><button/></ui>$(sets click '_guest.removeInstance(0)')</field><field name='to'/>
    <subform name='guest'><occur min='0' max='9' initial='1'/><field name='fee'><value><decimal>30</decimal></value></field></subform>" ''
expect 0 'fee' "$work/guest.pdf" fields
expect 0 '' "$work/guest.pdf" type 'f[0].to[0]' one press 'f[0].del[0]' save "$work/alone.pdf"
edit "$work/alone.pdf" "$work/browsed.pdf" 's/one/two/'
expect 0 'two$' "$work/browsed.pdf" fields
! grep 'fee.*30' "$work/out" || fail 'a removed row comes back'
# So is a price that follows from a choice, where people may write, too: one that may be theirs stays, and is named.
form plan "<field name='plan'><ui><choiceList/></ui><items><text>B</text><text>G</text></items>$(sets change "price.rawValue = xfa.event.newText == 'G' ? 99 : 49")</field>
    <field name='price'><ui><numericEdit/></ui><value><decimal/></value></field>" ''
expect 0 '' "$work/plan.pdf" choose 'f[0].plan[0]' G save "$work/gold.pdf"
edit "$work/gold.pdf" "$work/basic.pdf" '/^><plan$/{n;s/G/B/}'
expect 0 'price.*99$' "$work/basic.pdf" fields
grep -q 'sets other values.*price (99)' "$work/err" || fail 'nobody hears of the price of another choice'

# Entries of data do what a person's would: they fill lists that depend on them, make rows and show parts. What is set as
# a group is left comes, too, and a price that doesn't fit its item is named.
form trip "$(field land '' "<ui><choiceList/></ui><items><text>Austria</text><text>Canada</text></items><items save='1'><text>AT</text><text>CA</text></items>
        $(sets change "town.clearItems(); town.rawValue = null; if (this.boundItem(xfa.event.newText) == 'AT') town.addItem('Vienna', '9'); else town.addItem('Quebec', '2')")")
    $(field town '' '<ui><choiceList/></ui>')
    <exclGroup name='size'>$(for name in S M; do field $name '' "<ui><checkButton/></ui><items><text>$name</text></items>"; done)
        $(sets exit "price.rawValue = this.rawValue == 'M' ? 20 : 10; visa.presence = 'visible'")</exclGroup>
    $(field price "access='readOnly'" '<value><decimal/></value>')
    $(field n '' "$(sets exit '_guest.setInstances(this.rawValue || 0)')")
    <subform name='guest'><occur min='0' max='9' initial='0'/>$(field fee '' '<value><decimal>10</decimal></value>')</subform>
    $(field visa "presence='hidden'" '')" '' --written
echo '<f><land>AT</land><town>9</town><size>M</size><n>2</n><visa>V7</visa></f>' >"$work/trip.xml"
echo "<xfdf xmlns='http://ns.adobe.com/xfdf/'><fields><field name='f[0]'>$(entry land AT; entry town 9; entry size M; entry n 2
    entry visa V7)</field></fields></xfdf>" >"$work/trip.xfdf"
for data in xml xfdf; do
    expect 0 '' "$work/trip.pdf" import "$work/trip.$data" save "$work/trip.$data.pdf" print "$work/paper.pdf" fields
    [ "$(cut -f3 "$work/out" | paste -sd '|')" = '10|10|AT|2|20|M|9|V7' ] || fail "$data: $(cat "$work/out")"
    pdftotext "$work/paper.pdf" - | tr -d ' ' | grep -q Vienna || fail "$data: the page shows a code"
    expect 0 '' "$work/trip.$data.pdf" choose 'f[0].town[0]' Vienna
done
expect 0 '' "$work/trip.pdf" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/trip.xfdf" click btn1 answer "$work/trip.csv" click OK click btn2
grep -q '"M","20","2"' "$work/trip.csv" || fail "a spreadsheet lacks the price: $(cat "$work/trip.csv")"
edit "$work/trip.xml.pdf" "$work/plain.pdf" ''
browse "$work/plain.pdf" "$work/browsed.pdf" ':a; N; $!ba; s,\n>,>,g; s,>AT<,>CA<,; s,>M<,>S<,; s,>2</n,>3</n,'
expect 0 '' "$work/browsed.pdf" fields
[ "$(cut -f3 "$work/out" | paste -sd '|')" = '10|10|10|CA|3|10|S||V7' ] || fail "in a browser: $(cat "$work/out")"
grep -q 'has set it: town (empty), price (10)\.$' "$work/err" || fail 'nobody hears what follows from other choices'
sed -i 's,<n>,<price>15</price>&,' "$work/trip.xml"
expect 0 'price.*15$' "$work/trip.pdf" import "$work/trip.xml" fields
grep -q 'do not fit.*price (15)' "$work/err" || fail "nobody hears of last year's price"

# Texts that follow from a choice come where the data say nothing, but no date of the day: nobody has chosen it today.
form known "$(field who '' "$(sets exit "town.rawValue = this.rawValue + ' town'; day.rawValue = util.printd('yyyy-mm-dd', new Date()); note.rawValue = 'x'")")
    $(field town '' '')$(field day "access='readOnly'" '<ui><dateTimeEdit/></ui><value><date/></value>')$(field note '' '')" ''
echo '<f><who>Old</who><note/></f>' >"$work/known.xml"
expect 0 '' "$work/known.pdf" import "$work/known.xml" save "$work/saved.pdf" fields
[ "$(cut -f3 "$work/out" | paste -sd '|')" = '||Old town|Old' ] || fail "what follows from a text: $(cat "$work/out")"
edit "$work/saved.pdf" "$work/edited.pdf" 's,^>Old<,>New<,'
expect 0 '' "$work/edited.pdf" fields
grep -q 'sets other values.*town (Old town)\.$' "$work/err" || fail 'nobody hears of the text of another choice'

# A list may also get its items by a function of the form, or when it is opened.
for fills in "$(sets change 'F.fill(town, xfa.event.newText)')|" "|$(sets preOpen 'F.fill(this, land.rawValue)')"; do
    form towns "<variables><script name='F' contentType='application/x-javascript'>function fill(list, land) {
            list.clearItems(); list.addItem(land == 'A' ? 'Vienna' : 'Quebec', '9') }</script></variables>
        $(field land '' "<ui><choiceList/></ui><items><text>A</text></items>${fills%|*}")$(field town '' "<ui><choiceList/></ui>${fills#*|}")" ''
    echo '<f><land>A</land><town>9</town></f>' >"$work/towns.xml"
    expect 0 '^Vienna$' "$work/towns.pdf" import "$work/towns.xml" show 'f[0].town[0]'
done

# So it is with a day that a server has put into the saved form, but not with the day's date, which scripts write there.
form due "$(field day '' "<ui><dateTimeEdit/></ui><value><date/></value>$(sets exit 'fee.rawValue = 9')")$(field fee "access='readOnly'" '<value><decimal/></value>')
    $(field today '' "<ui><dateTimeEdit/></ui><value><date/></value>$(sets initialize 'this.rawValue = \"2027-03-04\"')$(sets exit 'fee.rawValue = 7')")" '<day/>'
expect 0 '' "$work/due.pdf" save "$work/saved.pdf"
edit "$work/saved.pdf" "$work/edited.pdf" 's,<day$,<day>2027-01-05</day><x,; s,2027-03-04,2026-03-04,'
expect 0 'fee.*	9$' "$work/edited.pdf" fields

# What the maker of a new form has filled in is whole: it has the rows and texts that he wants.
form made "$(field n '' "$(sets exit "_guest.setInstances(this.rawValue); to.rawValue = 'x'")")$(field to '' '')
    <subform name='guest'><occur min='0' max='9'/>$(field who '' '')</subform>" '<n>3</n><to/><guest><who>Ann</who></guest>' --dynamic
shows "$work/made.pdf" Ann 3 ''
# So it is with the rows that a server puts into a saved one.
form guests "$(field n '' "$(sets exit "_guest.setInstances(this.rawValue)")")<subform name='guest'><occur min='0' max='9'/>$(field who '' '')</subform>" '' --dynamic
expect 0 '' "$work/guests.pdf" save "$work/saved.pdf"
edit "$work/saved.pdf" "$work/edited.pdf" 's,^><n$,><n>3</n><guest><who>Eva</who></guest><x,'
expect 0 '' "$work/edited.pdf" fields
[ "$(cut -f3 "$work/out" | paste -sd '|')" = '3|Eva' ] || fail "rows of a server: $(cat "$work/out")"

finish
