#!/usr/bin/env bash
# Forms go out through a web server and a shared folder, and their answers come in by themselves.
. pellumo/app/testing.sh

PATH=$PATH:/usr/sbin
mkdir -p "$work"/files/{forms,closed,small} "$work/share"
port=$(python3 -c 'import socket; s = socket.socket(); s.bind(("127.0.0.1", 0)); print(s.getsockname()[1])')
cat >"$work/server.conf" <<CONF
server.modules = ("mod_webdav", "mod_accesslog", "mod_access")
server.document-root = "$work/files"
server.bind = "127.0.0.1"
server.port = $port
server.upload-dirs = ("$work")
server.errorlog = "$work/server-errors"
accesslog.filename = "$work/log"
accesslog.format = "%m %U %s"
webdav.activate = "enable"
\$HTTP["url"] =~ "^/closed/" { webdav.is-readonly = "enable" }
\$HTTP["url"] =~ "/private.pdf" { url.access-deny = ("") }
\$HTTP["url"] =~ "^/small/" { server.max-request-size = 1 }
CONF
export no_proxy='*'

start_server()
{
    lighttpd -D -f "$work/server.conf" &
    server=$!
    local tries=0
    until curl -s -o /dev/null "http://127.0.0.1:$port/" || [ $((++tries)) -eq 100 ]; do sleep 0.05; done
}

stop_server()
{
    kill "$server" && wait "$server"
}

# as PERSON: each has folders of his own.
as()
{
    mkdir -p "$work/$1/pellumo"
    export XDG_CONFIG_HOME=$work/$1 XDG_DATA_HOME=$work/$1 XDG_CACHE_HOME=$work/$1
}

# distribute FORM FOLDER
distribute()
{
    cp "$sample" "$work/$1.pdf"
    expect 0 '' "$work/$1.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
        set to ann@example.org set 'Collect responses in' "$2" click Distribute
}

# return_form FILE NAME PATTERN: what the form then says.
return_form()
{
    expect 0 "$3" "$1" type name "$2" answer Allow menu 'Submit Form' \
        set name "$2" set emal 'ann@example.org ' click Submit fields dialog
}

# fails PATTERN ARGUMENT...: the program says so, among other things, and ends with 1.
fails()
{
    local pattern=$1
    shift
    "$program" "$@" >"$work/out" 2>"$work/err" </dev/null
    [ $? -eq 1 ] && grep -q -- "$pattern" "$work/err" || fail "$*: does not fail with '$pattern'"
}

start_server
trap 'kill "$server" 2>/dev/null; rm -rf "$work"' EXIT

# Over the web, with another client looking on
as jane
distribute day "http://127.0.0.1:$port/forms"
rclone lsf --webdav-url "http://127.0.0.1:$port/forms" -R --files-only :webdav: --config /dev/null 2>"$work/err" |
    sed 's/_[0-9a-f]\{32\}/_ID/' | sort >"$work/out"
printf '%s\n' day_distributed_ID/WorkflowInfo/workflowInfo.xml day_distributed_ID/day_distributed.pdf |
    cmp -s - "$work/out" || fail 'another client finds something else'
cp "$work/day_responses.pdf" "$work/backup.pdf"
as ann
cp "$work"/files/forms/*/day_distributed.pdf "$work/received.pdf"
return_form "$work/received.pdf" 'Ann Lee' 'Your answers have been sent'
"$program" "$work/received.pdf" type name Ben save "$work/ben.pdf"
responses=$(cd "$work/files" && echo forms/*/Responses)
curl -s -f -T "$work/ben.pdf" "http://127.0.0.1:$port/$responses/from%20Ben.pdf" || fail 'curl brings no answer'
as jane
expect 0 'Ann Lee' "$work/day_responses.pdf" rows
grep -q 'Ben' "$work/out" || fail 'the answer of another client is missing'
mkdir "$work/answers"
pdfdetach -saveall -o "$work/answers" "$work/day_responses.pdf"
qpdf --qdf --object-streams=disable "$(grep -la 'Ann Lee' "$work"/answers/*.pdf | head -1)" "$work/drawn.pdf" 2>"$work/err"
sed -i 's/(Ann Lee) Tj/(Eve Lee) Tj/' "$work/drawn.pdf"
pdftotext "$work/drawn.pdf" - | grep -q 'Eve Lee' || fail 'nothing else is drawn'
expect 0 '' "$work/drawn.pdf" print "$work/paper.pdf"
pdftotext "$work/paper.pdf" - | grep -q 'Ann Lee' || fail 'an answer shows what another program has drawn there'
as kim
expect 0 '' "$work/backup.pdf" rows
grep -q "connect to its server, http://127.0.0.1:$port/forms/.*, and" "$work/err" || fail 'nobody hears which server a response file wants'
as jane
expect 0 'Ann Lee' "$work/day_responses.pdf" rows

# While the server is away or busy, an answer waits, and leaves once, also when it is sent twice.
stop_server
[ "$(grep -c ^GET "$work/log")" -eq $((2 + $(grep -c '^GET / ' "$work/log"))) ] || fail 'answers are fetched again'
as ann
for try in 1 2; do return_form "$work/received.pdf" Carl 'Your answers will be sent later'; done
grep -q 'will be sent later' "$work/err" || fail 'nobody hears on the console that his answers wait'
python3 - "$port" <<'PYTHON' &
import http.server, sys
class Busy(http.server.BaseHTTPRequestHandler):
    def do_PUT(self):
        self.rfile.read(int(self.headers["Content-Length"]))
        self.send_error(503)
    def log_message(self, *words):
        pass
http.server.HTTPServer(("127.0.0.1", int(sys.argv[1])), Busy).serve_forever()
PYTHON
busy=$!
until curl -s -o /dev/null "http://127.0.0.1:$port/"; do sleep 0.05; done
expect 0 '' "$sample" fields
kill "$busy"
wait "$busy"
# One that never answers holds up a run, and not all that follow, until it has had a rest.
python3 - "$port" >"$work/asked" <<'PYTHON' &
import socket, sys
server = socket.create_server(("127.0.0.1", int(sys.argv[1])))
print("ready", flush=True)
people = []
while True:
    people.append(server.accept())
    print("asked", flush=True)
PYTHON
silent=$!
until [ -s "$work/asked" ]; do sleep 0.05; done
expect 0 '' "$sample" fields
asked=$(wc -l <"$work/asked")
expect 0 '' "$sample" fields
[ "$asked" -gt 1 ] && [ "$(wc -l <"$work/asked")" -eq "$asked" ] || fail 'each run waits for a server that never answers'
kill "$silent"
wait "$silent"
touch -d '11 minutes ago' "$XDG_DATA_HOME"/pellumo/nodes/silent-*
expect 0 'Pending' "$sample" menu 'Track Forms...' set feed received dialog
start_server
expect 0 '' "$sample" fields
expect 0 'Sent' "$sample" menu 'Track Forms...' set feed received dialog
as jane
expect 0 'Received: 3, 1 new' "$sample" menu 'Track Forms...' set feed day_responses dialog
! grep -q 'No response yet' "$work/out" || fail 'a blank behind an address makes another person'
expect 0 '	Carl	' "$work/day_responses.pdf" rows
as ann
return_form "$work/received.pdf" Carl 'Your answers have been sent'
[ "$(ls "$work/files/$responses" | wc -l)" -eq 4 ] || fail 'an answer takes the place of an equal one that had waited'
as jane

# A backup that is put back gets what has come in since, but for what was taken out.
cp "$work/day_responses.pdf" "$work/full.pdf"
cp "$work/backup.pdf" "$work/day_responses.pdf"
expect 0 '^3	' "$work/day_responses.pdf" rows
expect 0 '' "$work/day_responses.pdf" rows 1 menu 'Archive Responses...' click OK
cp "$work/full.pdf" "$work/day_responses.pdf"
expect 0 '^3	' "$work/day_responses.pdf" rows
cp "$work/backup.pdf" "$work/day_responses.pdf"
expect 0 '^2	' "$work/day_responses.pdf" rows
! grep -q '^3	' "$work/out" || fail 'an archived response is back'

# On another computer, the response file is connected when its person wants that.
as bob
cp "$work/backup.pdf" "$work/elsewhere.pdf"
expect 0 '^Row' "$work/elsewhere.pdf" rows
expect 0 '^2	' "$work/elsewhere.pdf" answer Yes rows
as jane

# What the server keeps for others is named, and stays.
cp "$work/ben.pdf" "$work/files/$responses/private.pdf"
fails 'cannot be read on the server: private.pdf' "$work/day_responses.pdf" rows
fails 'not in the response file: Responses/private.pdf' "$work/day_responses.pdf" menu 'Track Forms...' set feed day_responses \
    answer Stop click 'Stop Collecting Data'
rm "$work/files/$responses/private.pdf"

stop_server
[ "$(grep -c ^PUT "$work/log")" -eq 6 ] || fail 'something was sent twice'

# While the server is away, what was collected is there, and what may be missing is told.
"$program" "$work/day_responses.pdf" rows >"$work/out" 2>"$work/err"
[ $? -eq 1 ] && grep -q '^2	' "$work/out" && grep -q 'may be missing: .*cannot be reached' "$work/err" ||
    fail 'nobody hears that the server is away'

# Of a form that does not go out, nothing is left anywhere.
refuse_form()
{
    local before=$(ls "$work" "$work/files/$1")
    fails 'was not distributed' "$work/day.pdf" menu 'Distribute Form...' click Continue set to ann@example.org \
        set 'Collect responses in' "http://127.0.0.1:$port/$1" click Distribute
    [ "$before" = "$(ls "$work" "$work/files/$1")" ] || fail "something is left of a form that did not go to '$1'"
    [ "$(strings "$work"/jane/pellumo/Forms/AdhocWorkflow | grep -o initiationURL | wc -l)" -eq 1 ] ||
        fail "a form that did not go to '$1' is tracked"
}
refuse_form forms
"$program" "$sample" type name Jane save "$work/filled.pdf"
fails 'was not distributed' "$work/filled.pdf" menu 'Distribute Form...' click Continue set to ann@example.org click Distribute
# Most servers send on to https. Nothing goes there unasked, and the person hears the address.
python3 - "$port" <<'PYTHON' &
import http.server, sys
class Moved(http.server.BaseHTTPRequestHandler):
    def do_PROPFIND(self):
        self.send_response(301)
        self.send_header("Location", "https://moved.example" + self.path)
        self.end_headers()
    do_GET = do_MKCOL = do_PUT = do_PROPFIND
    def log_message(self, *words):
        pass
http.server.HTTPServer(("127.0.0.1", int(sys.argv[1])), Moved).serve_forever()
PYTHON
moved=$!
until curl -s -o /dev/null "http://127.0.0.1:$port/"; do sleep 0.05; done
fails 'now at https://moved.example/forms' "$work/day.pdf" menu 'Distribute Form...' click Continue set to ann@example.org \
    set 'Collect responses in' "http://127.0.0.1:$port/forms" click Distribute
fails 'could read the password' "$work/day.pdf" menu 'Distribute Form...' click Continue set to ann@example.org \
    set 'Collect responses in' "http://jane:secret@127.0.0.1:$port/forms" click Distribute
kill "$moved"
wait "$moved"
start_server
refuse_form closed
refuse_form small
kill "$server"

# Through a shared folder
echo "//files/team $work/share" >"$work/jane/pellumo/shares"
for name in ann bob; do cp "$work/jane/pellumo/shares" "$work/$name/pellumo/shares"; done
expect 1 'Enter a shared folder' "$work/day.pdf" menu 'Distribute Form...' click Continue set to ann@example.org \
    set 'Collect responses in' "$work/files" click Distribute dialog
mkdir "$work/share/our forms"
distribute 'summer fair' "$work/share/our forms"
[ "$(stat -c %a "$work"/share/our*/*/*.pdf)" = 444 ] || fail 'people can save their answers into the form of all'
as ann
cp "$work"/share/our*/*/*.pdf "$work/fair.pdf"
return_form "$work/fair.pdf" 'Ann Lee' 'Your answers have been sent'
# A share that isn't mounted is an empty folder.
mv "$work/share" "$work/away"
mkdir "$work/share"
return_form "$work/fair.pdf" Finn 'Your answers will be sent later'
as jane
"$program" "$work/day.pdf" menu 'Distribute Form...' click Continue set to ann@example.org \
    set 'Collect responses in' "$work/share" click Distribute >"$work/out" 2>"$work/err" \
    && fail 'a form goes into the folder of a share that is not mounted'
# It is empty, too, where somebody has tidied it up.
"$program" "$work/day.pdf" menu 'Distribute Form...' click Continue set to ann@example.org \
    set 'Collect responses in' "$work/share" answer Yes click Distribute >"$work/out" 2>"$work/err" \
    || fail 'no form goes into a new shared folder'
as ann
rm -r "$work/share"; mkdir "$work/share"
rmdir "$work/share"
mv "$work/away" "$work/share"
# What is refused for good is kept, and can be sent again, also when the form was taken out of the tracker.
responses=$(echo "$work"/share/our*/*/Responses)
mv "$responses" "$work/away"
fails 'fair.pdf: .*no longer collects.*"Try Again"' "$work/fair.pdf" type name Dora answer Allow \
    menu 'Submit Form' set name Dora set emal dora@example.org click Submit fields
mv "$work/away" "$responses"
return_form "$work/fair.pdf" Dana 'Your answers have been sent'
expect 0 'Try Again' "$sample" menu 'Track Forms...' set feed fair dialog
expect 0 '' "$sample" menu 'Track Forms...' set feed fair answer Yes click 'Remove Form from Tracker...'
expect 0 '' "$work/fair.pdf" fields
expect 0 '' "$sample" menu 'Track Forms...' set feed fair click 'Try Again'
as jane
# A copy takes nothing away from the response file.
cp "$work/summer fair_responses.pdf" "$work/copy.pdf"
for file in copy 'summer fair_responses'; do
    expect 0 'Ann Lee' "$work/$file.pdf" rows
    grep -q 'Dora' "$work/out" || fail 'an answer that was refused is not sent again'
    grep -q 'Finn' "$work/out" || fail 'an answer does not wait for its share'
done

# Who also mails the form that he has sent, to be sure, has answered once.
as ann
"$program" "$work/fair.pdf" type name Gus save "$work/gus.pdf"
expect 0 '' "$work/gus.pdf" answer Allow menu 'Submit Form' set name Gus set emal gus@example.org click Submit fields
expect 0 '' "$work/fair.pdf" type name Hugo answer Allow menu 'Submit Form' set name Hugo set emal hugo@example.org click Submit \
    save "$work/hugo.pdf"
expect 0 '' "$work/fair.pdf" type name Jim save "$work/jim.pdf" answer Allow menu 'Submit Form' set name Jim set emal jim@example.org \
    click Submit
as jane
expect 0 '	Gus	' "$work/summer fair_responses.pdf" rows
for name in gus hugo jim; do
    fails "$name.pdf\" already" "$work/summer fair_responses.pdf" menu 'Compile Returned Forms...' answer "$work/$name.pdf" \
        click addf click OK
done
# Who goes on with a form that somebody else has sent doesn't answer for him.
as bob
chmod 600 "$work/hugo.pdf" # as many mail programs leave their attachments
"$program" "$work/hugo.pdf" type name Otto save "$responses/otto.pdf" 2>/dev/null
[ "$(stat -c %a "$responses/otto.pdf")" = 644 ] || fail 'only he who has put an answer on a share can read it'
as jane
expect 0 '	Anonymous	.*	Otto	' "$work/summer fair_responses.pdf" rows

# A filled form that is passed on is an answer of each one who sends it. Who has put it into the folder before says
# then who he is, and later that his address was wrong.
as ann
"$program" "$work/fair.pdf" type name 'the Lees' save "$work/lees.pdf"
cp "$work/lees.pdf" "$responses"
as jane
expect 0 '	Anonymous	.*	the Lees	' "$work/summer fair_responses.pdf" rows
as ann
for address in ivy@exmple.org joe@example.org ivy@example.org; do
    sleep 1 # which of them is later counts by the second
    expect 0 '' "$work/lees.pdf" answer Allow menu 'Submit Form' set name "${address%@*}" set emal "$address" click Submit
done
as jane
expect 0 '	ivy	.*	the Lees	' "$work/summer fair_responses.pdf" rows
[ "$(grep -c 'the Lees' "$work/out")" = 2 ] || fail 'two who send the same form have not answered once each'
expect 0 '	ivy@example.org	' "$work/summer fair_responses.pdf" menu 'Track Forms...' set feed 'summer fair_responses' dialog

expect 0 '^1	[^	]*	2020-02-29	' "$work/summer fair_responses.pdf" cell 2 Received 29.2.2020 sort Received rows

# Who has switched scripts off sends no totals. The response file calculates them.
expect 0 '' resources/letter.pdf draw Tx count 1 300,400 draw Tx total 1 300,350 \
    script 'getField("total").setAction("Calculate", "event.value = 2 * getField(\"count\").value;" +
        "if (event.value > 999) event.value = \"9\".repeat(2e6)")' save "$work/sum.pdf"
expect 0 '' "$work/sum.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
    set to ann@example.org set 'Collect responses in' //files/team click Distribute
as ann
expect 0 '' --no-scripts "$work/sum_distributed.pdf" type count 4 answer Allow menu 'Submit Form' \
    set name Ann set emal ann@example.org click Submit
as jane
expect 0 '	4	8$' "$work/sum_responses.pdf" rows
# Who mends a formula in the file that went out gets the totals that people have seen.
as bob
expect 0 '' "$work/sum_distributed.pdf" script 'getField("total").setAction("Calculate", "event.value = 3 * getField(\"count\").value")' \
    save "$work/mended.pdf"
expect 0 '' "$work/mended.pdf" type count 5 answer Allow menu 'Submit Form' set name Bob set emal bob@example.org click Submit
as jane
expect 0 '	5	15$' "$work/sum_responses.pdf" rows
# An answer whose script never ends doesn't keep the collector's own work from being saved.
qpdf --qdf --object-streams=disable "$work/sum_distributed.pdf" - | sed 's/event.value = 2/while (1) 2/' >"$work/endless.pdf"
grep -q 'while (1)' "$work/endless.pdf" || fail 'the formula stands elsewhere'
qpdf "$work/endless.pdf" "$(echo "$work"/share/sum*/Responses)/endless.pdf" 2>"$work/err"
expect 1 'The scripts of endless.pdf took too long' "$work/sum_responses.pdf" cell 1 count 8 save "$work/sum_responses.pdf"
# So it is when that answer is corrected, or looked at, after others were.
fails 'endless.*: a script was stopped' "$work/sum_responses.pdf" cell 1 count 6 cell 3 count 9 save "$work/sum_responses.pdf"
expect 0 '	6	12$' "$work/sum_responses.pdf" rows
# One that was refused as too large is named again without being read, as long as nobody changes it.
responses=$(echo "$work"/share/sum*/Responses)
"$program" --no-scripts "$work/sum_distributed.pdf" type count 777 export "$responses/large.xfdf"
fails 'large.xfdf: .* too large' "$work/sum_responses.pdf" rows
cp -p "$responses/large.xfdf" "$work/large.xfdf"
sed -i 's/777/ 77/' "$responses/large.xfdf"
touch -r "$work/large.xfdf" "$responses/large.xfdf"
fails 'large.xfdf: .* too large' "$work/sum_responses.pdf" rows
sleep 1.1 # a fast machine has done all that within a second
touch "$responses/large.xfdf"
expect 0 '	154$' "$work/sum_responses.pdf" rows

# Data of last year's form keep their total, also where another program has put the new price into it and left its identifiers.
expect 0 '' resources/letter.pdf draw Tx count 1 300,400 draw Tx total 1 300,350 \
    script 'getField("total").setAction("Calculate", "event.value = 2 * getField(\"count\").value")' save "$work/last.pdf"
expect 0 '' "$work/last.pdf" type count 5 export "$work/last.xfdf"
mv "$work/last.pdf" "$work/next.pdf"
overwrite "$work/next.pdf" '= 2 *' '= 3 *'
expect 0 '' "$work/next.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
    set to ann@example.org set 'Collect responses in' //files/team click Distribute
cp "$work/last.xfdf" "$work"/share/next*/Responses
expect 0 '	5	10$' "$work/next_responses.pdf" rows

# Data that others have exported are calculated with the form's hidden price, whatever total it begins with. Those of another version are told of.
echo '<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.3/"><subform name="f" layout="tb" locale="en_US"><pageSet><pageArea>
    <contentArea w="500pt" h="700pt"/><medium short="595pt" long="842pt"/></pageArea></pageSet><field name="count" w="80pt" h="20pt"/>
    <field name="seat" w="80pt" h="20pt"><ui><choiceList/></ui><items><text>Balcony</text></items><items save="1" presence="hidden"><text>1</text>
    </items></field><field name="price" presence="hidden"/><field name="total" access="readOnly" w="80pt" h="20pt">
    <value><text>5</text></value><calculate><script>count * price + seat</script></calculate></field></subform></template><xfa:datasets xmlns:xfa="http://www.xfa.org/schema/xfa-data/1.0/"><xfa:data><f><price>7</price></f>
    </xfa:data></xfa:datasets></xfa>' >"$work/ticket.xdp"
"$forms/xfa/to_pdf.py" "$work/ticket.xdp" "$work/ticket.pdf"
expect 0 '' "$work/ticket.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
    set to ann@example.org set 'Collect responses in' //files/team answer No click Distribute
responses=$(echo "$work"/share/ticket*/Responses)
expect 0 '' "$work/ticket.pdf" save "$work/written.pdf"
TMPDIR=$work pdftk "$work/written.pdf" output "$work/plain.pdf" drop_xfa # a copy beside it doesn't read them
echo '<f><count>3</count></f>' >"$responses/a.xml"
echo '<f><count>4</count><phone>1</phone></f>' >"$responses/b.xml"
echo "<xfdf xmlns='http://ns.adobe.com/xfdf/'><fields><field name='f[0]'><field name='count[0]'><value>5</value></field></field></fields></xfdf>" \
    >"$responses/c.xfdf"
echo '<f><count>6</count><seat>1</seat><total>99</total></f>' >"$responses/d.xml"
echo '<f><count>7</count><seat>9</seat></f>' >"$responses/e.xml"
"$program" "$work/ticket_responses.pdf" rows >"$work/out" 2>"$work/err"
[ "$(tail -n +2 "$work/out" | cut -f 4- | sort | paste -sd ' ')" = '3		21 4		28 5		35 6	Balcony	99 7	9	58' ] || fail 'a hidden price does not count in answers'
grep -q 'b.xml: .*phone (1)' "$work/err" && grep -q "'b.xml' lacks its totals.*total.0. (28)" "$work/err" &&
    grep -q "'d.xml' has, which may .* stay as they were sent: .*total.0. (99)" "$work/err" &&
    grep -q 'd.xml: .*another item may have been chosen.*: seat (Balcony)' "$work/err" &&
    grep -q 'e.xml: .*: seat (9)' "$work/err" &&
    ! grep -q 'a.xml\|c.xfdf' "$work/err" || fail 'data of another version are not told of'
# Who also submits his form has two rows, and that is said.
as ann
expect 0 '' "$work/ticket_distributed.pdf" type 'f[0].count[0]' 3 answer Allow menu 'Submit Form' \
    set name Ann set emal ann@example.org click Submit
as jane
expect 0 '^6	Ann	' "$work/ticket_responses.pdf" rows
grep -q "Ann.pdf' says the same as 'a.xml'" "$work/err" || fail 'nobody hears that an answer has come twice'
# Of other forms beside it, the one with the price of the data reads these. Where another one fits as well, a code may mean either's item.
for seat in Box:7 Stalls:8; do
    sed "s/Balcony/${seat%:*}/; s/<price>7/<price>${seat#*:}/" "$work/ticket.xdp" >"$work/${seat%:*}.xdp"
    "$forms/xfa/to_pdf.py" "$work/${seat%:*}.xdp" "$work/${seat%:*}.pdf"
done
echo '<f><count>2</count><seat>1</seat><price>7</price><total>15</total></f>' >"$responses/f.xml"
echo '<f><count>2</count><seat>1</seat><price>8</price><total>17</total></f>' >"$responses/g.xml"
expect 0 '^7	.*	2	1	15$' "$work/ticket_responses.pdf" rows
grep -q '^8	.*	2	Stalls	17$' "$work/out" || fail "XML is not read by its own XFA form: $(cat "$work/out")"
grep -q 'f.xml: .*read these values otherwise: .*seat.0. (1)\.' "$work/err" || fail 'nobody hears that a code has two meanings'
# So may the code of a radio button, until somebody corrects it.
for way in Freight Delivery; do
    sed "s|<field name=\"seat\".*|<exclGroup name='way'><field name='b' w='80pt' h='20pt'><ui><checkButton/></ui><items><text>2</text></items><caption><value><text>$way</text></value></caption></field></exclGroup>&|" \
        "$work/ticket.xdp" >"$work/$way.xdp"
    "$forms/xfa/to_pdf.py" "$work/$way.xdp" "$work/$way.pdf"
done
expect 0 '' "$work/Freight.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
    set to ann@example.org set 'Collect responses in' //files/team answer No click Distribute
echo '<f><count>2</count><way>2</way></f>' >"$work/way.xml"
cp "$work/way.xml" "$work"/share/Freight*/Responses
expect 0 '	2	2		14$' "$work/Freight_responses.pdf" rows
expect 0 'radio button	2		checked' "$work/Freight_responses.pdf" open 1 accessible
expect 0 '' "$work/Freight_responses.pdf" cell 1 way Freight save "$work/Freight_responses.pdf"
expect 0 'radio button	Freight		checked' "$work/Freight_responses.pdf" open 1 accessible
# A database writes many answers into one file, and later all of them again beside new ones. Two people may say the same.
for counts in '3 4' '5 3 4 4'; do
    { echo '<xfa:datasets xmlns:xfa="http://www.xfa.org/schema/xfa-data/1.0/"><xfa:data>'
        printf '<f><count>%s</count></f>' $counts
        echo '</xfa:data></xfa:datasets>'; } >"$(echo "$work"/share/Freight*/Responses)/many.xml"
    expect 0 '' "$work/Freight_responses.pdf" rows
done
[ "$(tail -n +2 "$work/out" | cut -f 4 | paste -sd ' ')" = '2 3 4 5 4' ] || fail "a file's answers don't come in once each: $(cat "$work/out")"
rm "$work"/{Freight,Delivery}.pdf
# Several items are chosen in a list alone: data with such are of no form that has a text there.
for ui in 'Typed:<textEdit/></ui>' 'Chosen:<choiceList open="multiSelect"/></ui><items><text>Aisle</text><text>Door</text></items>'; do
    sed "s|<field name=\"seat\".*|<field name='side' w='80pt' h='40pt'><ui>${ui#*:}</field>&|" "$work/ticket.xdp" >"$work/${ui%%:*}.xdp"
    "$forms/xfa/to_pdf.py" "$work/${ui%%:*}.xdp" "$work/${ui%%:*}.pdf"
done
expect 0 '' "$work/Typed.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
    set to ann@example.org set 'Collect responses in' //files/team answer No click Distribute
echo '<f><count>2</count><side><value>Aisle</value><value>Door</value></side></f>' >"$(echo "$work"/share/Typed*/Responses)/seats.xml"
"$program" "$work/Typed_responses.pdf" answer Yes rows >"$work/out" 2>"$work/err"
grep -q 'Aisle,Door' "$work/out" || fail "choices are read as a text: $(cat "$work/out" "$work/err")"
rm "$work"/{Typed,Chosen}.pdf
# Once another form was taken in, a blank one into which a portal has written data still has the fields of this one.
expect 0 '' "$sample" type name Lee save "$work/lee.pdf"
sed 's/<price>7/<count>9<\/count><price>7/; s/<calculate>/\n\n&/' "$work/ticket.xdp" >"$work/portal.xdp"
"$forms/xfa/to_pdf.py" "$work/portal.xdp" "$work/portal.pdf"
expect 0 '' "$work/ticket_responses.pdf" menu 'Compile Returned Forms...' answer "$work/lee.pdf" click addf answer Yes click OK
expect 0 '	No	9		63' "$work/ticket_responses.pdf" menu 'Compile Returned Forms...' answer "$work/portal.pdf" click addf click OK rows

# Data mean what they do in the form from which they come, such as last year's, whose codes stand for other items. Those that
# were sent for another collection come in with leave, and those whose form isn't there are told of.
for items in 2025:Golf,Sailing 2026:Sailing,Golf; do
    IFS=:, read -r year one two <<<"$items"
    expect 0 '' resources/letter.pdf draw ComboBox course 1 300,400 draw Tx fee 1 300,300 \
        script "getField('course').setItems([['-', 0], ['$one', 1], ['$two', 2]]);
            getField('fee').setAction('Calculate', 'event.value = 5 + getField(\"course\").value * ${year#20}')" save "$work/trip$year.pdf"
    expect 0 '' "$work/trip$year.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
        set to ann@example.org set 'Collect responses in' //files/team click Distribute
done
as ann
expect 0 '' "$work/trip2025_distributed.pdf" choose course Golf answer Allow menu 'Submit Form' \
    set name Ann set emal ann@example.org click Submit
as jane
responses=$(echo "$work"/share/trip2026*/Responses)
cp "$work"/share/trip2025*/Responses/*.xfdf "$responses"
fails 'was sent for another collection' "$work/trip2026_responses.pdf" rows
expect 0 '^1	Ann	.*	Golf	30$' "$work/trip2026_responses.pdf" answer Yes rows
expect 0 '' "$work/trip2025.pdf" choose course Golf export "$responses/a.xfdf"
cp "$work/trip2025.pdf" "$work/mine.pdf" # or it comes from a copy with another name
expect 0 '' "$work/mine.pdf" choose course Golf export "$responses/copy.xfdf"
rm "$work/mine.pdf"
expect 0 '' "$work/trip2025.pdf" choose course Golf export "$responses/a.xml" # which names no form: the total tells
expect 0 '^4	.*	Golf	30$' "$work/trip2026_responses.pdf" rows
[ "$(grep -c '^[23]	.*	Golf	30$' "$work/out")" -eq 2 ] || fail "a code of last year's form means something else"
# So do those that come from such a response, or from a copy of it.
expect 0 '' "$work/trip2026_responses.pdf" open 2 export "$work/response.fdf" save "$work/trip.pdf"
expect 0 '' "$work/trip.pdf" export "$work/trip.fdf"
for file in response trip; do expect 0 '^course	dropdown	2$' "$work/trip2026.pdf" import "$work/$file.fdf" fields; done
expect 0 '' "$work/trip2025.pdf" choose course Sailing export "$responses/b.xfdf" export "$responses/c.xml"
expect 0 '' "$work/trip2026.pdf" choose course Golf export "$responses/d.xfdf" export "$responses/e.xml"
# Who has no scripts sends the total of the empty form.
echo "<xfdf xmlns='http://ns.adobe.com/xfdf/'><fields><field name='course'><value>2</value></field><field name='fee'><value>5</value></field></fields></xfdf>" \
    >"$responses/f.xfdf"
rm "$work"/trip{202?,}.pdf
sent=$work/jane/pellumo/SentForms
mkdir "$work/last"
mv "$sent" "$work/sent"
mv "$work/trip2025_distributed.pdf" "$work/last/trip2026_distributed.pdf"
expect 0 '^5	.*	Golf	55$' "$work/trip2026_responses.pdf" rows
[ "$(grep -c '^[7-9]	.*	Golf	57$' "$work/out")" -eq 3 ] || fail "last year's totals do not stay, or this year's are not calculated"
grep -q 'b.xfdf: .*another item may have been chosen.*: course (Golf). The same holds for c.xml\.' "$work/err" ||
    fail "nobody hears of last year's codes, or also of this year's: $(cat "$work/err")"
expect 0 '' "$sample" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/trip2026_responses.pdf" click btn1 answer "$work/trips.xml" click OK click btn2
grep -q 'the codes of each form.*: course\.' "$work/err" || fail 'nobody hears that XML has the codes of two years'
# Each year's form goes out under the same name. Who has sent last year's, too, still has that.
mkdir -p "$sent"
mv "$work"/sent/* "$sent"
expect 0 '' "$work/last/trip2026_distributed.pdf" choose course Sailing export "$responses/last.xfdf"
expect 0 '	Sailing	55$' "$work/trip2026_responses.pdf" rows

# Who says the same this year as last year has answered both. Who sends that once more may mean another order.
for year in 2025 2026; do distribute "party$year" //files/team; done
as ann
for year in 2025 2026 2026; do
    expect 0 '' "$work/party${year}_distributed.pdf" type name Ann answer Allow menu 'Submit Form' \
        set name Ann set emal ann@example.org click Submit
done
as jane
cp "$work"/share/party2025*/Responses/* "$work"/share/party2026*/Responses
expect 0 '^2	Ann	.*	Ann	' "$work/party2026_responses.pdf" answer Yes rows
grep -q "'Ann' has sent the same answer once more" "$work/err" || fail 'nobody hears of a second equal order'
for year in 2025 2026; do expect 0 '' "$work/party${year}_distributed.pdf" type name Zoe save "$work/zoe$year.pdf"; done
expect 0 '^4	.*	Zoe	' "$work/party2026_responses.pdf" menu 'Compile Returned Forms...' answer "$work/zoe2025.pdf" click addf \
    answer "$work/zoe2026.pdf" click addf answer Yes click OK rows
! grep -q 'later version\|says the same' "$work/err" || fail "this year's answer counts as a correction of last year's: $(cat "$work/err")"

# One mail may come in by hand and through the folder, and doesn't say whose it is. By hand, the person is asked; in the
# folder, it may be the only one of somebody else, and both rows stay, with a word.
for course in 1 2; do
    echo "<?xml version='1.0'?><xfdf xmlns='http://ns.adobe.com/xfdf/'><fields><field name='course'><value>$course</value></field></fields></xfdf>" >"$work/course.xfdf"
    TMPDIR=$work pdftk "$work/trip2026_distributed.pdf" fill_form "$work/course.xfdf" output "$work/mail$course.pdf"
done
cp "$work/mail1.pdf" "$responses"
fails "the same as 'mail1.pdf' in everything" "$work/trip2026_responses.pdf" menu 'Compile Returned Forms...' answer "$work/mail1.pdf" \
    click addf answer "$work/mail2.pdf" click addf click OK rows
cp "$work/mail2.pdf" "$responses"
expect 0 '' "$work/trip2026_responses.pdf" rows
grep -q "'mail2.pdf' says the same as 'mail2" "$work/err" || fail 'nobody hears that a mail has come twice'

# Data of another form are read by an answer of that, if the person takes it in.
expect 0 '' resources/letter.pdf draw Tx bread.count 1 300,400 draw Tx cheese.count 1 300,300 save "$work/kitchen.pdf"
expect 0 '' "$work/kitchen.pdf" type bread.count 3 type cheese.count 2 export "$responses/0.xml" export "$responses/1.xfdf" type bread.count 4 save "$responses/2.pdf"
rm "$work/kitchen.pdf"
expect 0 '	Yes	.*	4	2$' "$work/trip2026_responses.pdf" answer Yes rows
[ "$(grep -c '	Yes	.*	3	2$' "$work/out")" = 2 ] || fail "data of a form that an answer has are not read: $(cat "$work/out")"
grep -q "'1.xfdf' says the same as '0" "$work/err" || fail "nobody hears that one answer lies there as two kinds of data: $(cat "$work/err")"
grep -q '	bread.count	cheese.count' "$work/out" || fail 'two columns of another form have one name, or half of one'
# So are codes of a list that both forms have, with other items.
expect 0 '' resources/letter.pdf draw ComboBox course 1 300,400 script "getField('course').setItems([['-', 0], ['Chess', 1]])" save "$work/club.pdf"
expect 0 '' "$work/club.pdf" choose course Chess export "$work/club.xfdf" save "$responses/club.pdf"
rm "$work/club.pdf"
expect 0 '	Chess	' "$work/trip2026_responses.pdf" answer Yes rows
mv "$work/club.xfdf" "$responses"
expect 0 '' "$work/trip2026_responses.pdf" answer Yes rows
[ "$(grep -c '	Chess	' "$work/out")" = 2 ] || fail "an answer's form does not read the codes of its data: $(cat "$work/out")"
# So they are by one that was added by hand, perhaps long ago. They are no versions of that, but of what the same person has said.
expect 0 '' resources/letter.pdf draw Tx soup.who 1 300,400 draw Tx soup.hall 1 300,350 draw Tx soup.count 1 300,300 save "$work/soups.pdf"
expect 0 '' "$work/soups.pdf" type soup.hall Foyer type soup.who 'Ann Lee' save "$work/leek.pdf" \
    type soup.who 'Bob Kern' type soup.count 12 export "$work/first.xml" type soup.count 99 export "$work/pea.xml" \
    type soup.who 'Cy Fox' export "$work/cy.xml"
expect 0 '' "$work/trip2026_responses.pdf" menu 'Compile Returned Forms...' answer "$work/leek.pdf" click addf answer Yes click OK
mv "$work/first.xml" "$responses/pea.xml"
expect 0 '	Bob Kern	.*	12$' "$work/trip2026_responses.pdf" rows
rm "$work/soups.pdf"
mv "$work/pea.xml" "$responses"
expect 0 '	Bob Kern	.*	99$' "$work/trip2026_responses.pdf" rows
grep -q "'pea.xml' is a later version of 'pea.xml'" "$work/err" || fail "a correction is told of another answer, or not at all: $(cat "$work/err")"
# A form without formats reads its own data, also beside a later one that has them, and a field more.
expect 0 '' resources/letter.pdf draw Tx cake.who 1 300,400 draw Tx cake.price 1 300,350 save "$work/cakes.pdf" draw Tx cake.kind 1 300,300 \
    pick cake.price menu Properties click Format set type Number set c0p2 1,234.56 click Close save "$work/cakes2.pdf"
expect 0 '' "$work/cakes.pdf" type cake.who Ida type cake.price 1.250 export "$responses/cake.xml"
expect 0 '	Ida	1.250$' "$work/trip2026_responses.pdf" answer Yes rows
rm "$work"/cakes*.pdf
# Who has joined his answers to two forms in one file leaves none of his totals in others' answers.
expect 0 '' "$work/ticket.pdf" type 'f[0].count[0]' 5 save "$work/five.pdf"
TMPDIR=$work pdftk "$work/five.pdf" "$work/leek.pdf" cat output "$work/joined.pdf"
rm "$work/leek.pdf"
mv "$work/cy.xml" "$responses"
expect 0 '	Cy Fox	' "$work/trip2026_responses.pdf" answer Yes rows
! grep -q '	total	\|	35	' "$work/out" || fail "an answer has somebody else's total: $(cat "$work/out")"
rm "$work/joined.pdf"

# What the form has no place for is named, and stays with the response when the folder goes.
echo '<fields><course>1</course><phone>0316</phone></fields>' >"$responses/phone.xml"
fails 'phone.xml: .*phone (0316)' "$work/trip2026_responses.pdf" rows
qpdf --show-attachment=phone.xml "$work/trip2026_responses.pdf" >"$work/phone.pdf" &&
    qpdf --show-attachment=phone.xml "$work/phone.pdf" | cmp - "$responses/phone.xml" || fail 'an answer without a field is lost'
# Where it has no place for most of them, they wait for leave, as the form would from which they come. One Yes is for all of
# that form, whatever people have left empty in it.
echo '<fields><drink>Tea</drink><cups>3</cups><cake/></fields>' >"$responses/tea.xml"
echo '<fields><drink/><cups/><cake>2</cake></fields>' >"$responses/cake.xml"
for field in drink cake; do
    echo "<xfdf xmlns='http://ns.adobe.com/xfdf/'><f href='tea.pdf'/><fields><field name='$field'><value>4</value></field></fields></xfdf>" \
        >"$responses/$field.xfdf"
done
fails "'tea.xml' waits" "$work/trip2026_responses.pdf" rows
fails 'tea.xml: .*drink (Tea)' "$work/trip2026_responses.pdf" answer Yes answer Yes rows
echo '<fields><drink>Chai</drink><cups/><cake/></fields>' >"$responses/late.xml" # also of those that come later
fails 'late.xml: .*drink (Chai)' "$work/trip2026_responses.pdf" rows
expect 0 '' "$work/trip2026_responses.pdf" rows

# Data bring the rows that somebody has added to an XFA form.
"$forms/xfa/to_pdf.py" "$forms/xfa/bill.xdp" "$work/list.pdf" --needs-rendering
expect 0 '' "$work/list.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
    set to ann@example.org set 'Collect responses in' //files/team answer No click Distribute
echo "<xfdf xmlns='http://ns.adobe.com/xfdf/'><fields><field name='bill[0]'><field name='row[2]'><field name='item[0]'><value>Figs</value></field></field></field></fields></xfdf>" \
    >"$(echo "$work"/share/list*/Responses)/a.xfdf"
expect 0 '	Figs	' "$work/list_responses.pdf" rows
# What another version has more is in the table's export.
echo '<bill><customer>Eva</customer><town>Graz</town><zip>8010</zip></bill>' >"$(echo "$work"/share/list*/Responses)/b.xml"
fails 'town (Graz)' "$work/list_responses.pdf" answer Yes rows
expect 0 '' "$work/list_responses.pdf" answer "$work/list.csv" menu 'Export Responses...'
grep -q '"town\[0\]","zip\[0\]".*"Graz","8010"' "$work/list.csv" || fail "an export lacks values: $(tr '\r' '\n' <"$work/list.csv")"

# What data say nothing of is as the form begins, in every table, and named.
expect 0 '' resources/letter.pdf draw Tx who 1 300,400 draw CheckBox news 1 300,300 press news save "$work/news.pdf"
echo "<xfdf xmlns='http://ns.adobe.com/xfdf/'><f href='news.pdf'/><fields><field name='who'><value>Ida</value></field></fields></xfdf>" >"$work/ida.xfdf"
expect 0 '' "$work/news.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
    set to ann@example.org set 'Collect responses in' "$work/share" click Distribute
cp "$work/ida.xfdf" "$work"/share/news*/Responses
expect 0 '	Ida	On$' "$work/news_responses.pdf" rows
grep -q 'ida.xfdf: .*begins with: news (On)' "$work/err" || fail "a tick that nobody has given is not named: $(cat "$work/err")"
expect 0 '' "$work/news.pdf" menu PeluForm:Advanced_CreateSpreadsheet answer "$work/ida.xfdf" click btn1 \
    answer "$work/ida.csv" click OK click btn2
grep -q '"Ida","On"' "$work/ida.csv" || fail "a spreadsheet has another tick than the response file: $(cat "$work/ida.csv")"

# Several forms can go out at once.
for name in left right; do
    cp "$sample" "$work/$name.pdf"
    "$program" "$work/$name.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
        set to ann@example.org set 'Collect responses in' "$work/share" click Distribute >"$work/$name" 2>&1 </dev/null &
    going+=($!)
done
for form in "${going[@]}"; do wait "$form" || fail "two forms do not go out at once: $(cat "$work/left" "$work/right")"; done

# Many programs leave all copies of a form its identifier. Who say the same in another version of it have all voted.
expect 0 '' "$sample" draw Tx more 1 300,700 save "$work/newer.pdf"
echo "<?xml version='1.0'?><xfdf xmlns='http://ns.adobe.com/xfdf/'><fields><field name='agree'><value>Yes</value></field></fields></xfdf>" >"$work/vote.xfdf"
for name in Ann Bob Cid; do TMPDIR=$work pdftk "$work/newer.pdf" fill_form "$work/vote.xfdf" output "$(echo "$work"/share/left*/Responses)/$name.pdf"; done
expect 0 '^3	' "$work/left_responses.pdf" answer Yes rows

# The rows that people add to a form are no other fields, and have their cells. What its scripts change
# whenever it opens is as people have sent it.
sed 's|<validate nullTest="error"/></field>|<event activity="initialize"><script>$ = Concat("Dear ", $)</script></event>&\
<field name="at" w="99pt" h="24pt"><calculate><script>Concat("at ", Time())</script></calculate></field>|' \
    "$forms/xfa/bill.xdp" >"$work/bill.xdp"
"$forms/xfa/to_pdf.py" "$work/bill.xdp" "$work/bill.pdf" --dynamic
mkdir --mode 770 "$work/share/bills"
umask 077 # what is on a share is for whom the folder there is for
expect 0 '' "$work/bill.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
    set to ann@example.org set 'Collect responses in' "$work/share/bills" answer No click Distribute
as ann
cp "$work"/share/bills/*/*.pdf "$work/received.pdf"
expect 0 '' "$work/received.pdf" press 'bill[0].add[0]' type 'bill[0].row[2].item[0]' Plums answer Allow menu 'Submit Form' \
    set name Ann set emal ann@example.org click Submit
[ -z "$(find "$work/share/bills" ! -perm -g+r)" ] || fail 'a group can not read what is in its shared folder'
umask 022
for name in Ben Eve Gil Hal Ida; do "$program" "$work/received.pdf" type 'bill[0].customer[0]' $name save "$work/$name.pdf"; done
as jane
bills="$work/bill_responses.pdf"
sent=$(grep -ho 'Dear [^<]*\|at [0-9]*' "$work"/share/bills/*/Responses/*.xml | paste -s)
expect 0 "^1	Ann	.*	$sent	.*	Pears	3.00	2	6	Plums	*16	0$" "$bills" rows
expect 0 '^1	Ann Bell	.*	Cherries	*16	0$' "$bills" cell 1 'bill[0].row[2].item[0]' Cherries cell 1 Sender 'Ann Bell' rows
# What follows from a corrected value is corrected, too, in the table and in the response.
expect 0 "	$sent	Apples	2.50	4	10	Pears	3.00	5	15	.*	25	0$" "$bills" cell 1 'bill[0].row[1].count[0]' 5 save "$bills" rows
expect 0 '' "$bills" open 1 type 'bill[0].row[0].count[0]' 8 save "$bills"
expect 0 '	Apples	2.50	8	20	.*	35	0$' "$bills" rows
"$program" "$bills" answer "$work/bills.csv" menu 'Export Responses...' >"$work/out" 2>"$work/err"
grep -q '"total"' "$work/bills.csv" && ! grep -q '"add' "$work/bills.csv" || fail 'a button is a column of the export'
# They keep their numbers when others come in. A copy that a service has made of one is no other.
cd "$work"/share/bills/*/Responses || exit
cp ./*.xml "$(basename ./*.xml .xml) (1).xml"
cp "$work/Ben.pdf" a.pdf
cd - >/dev/null || exit
expect 0 '^2	.*	Ben	' "$bills" rows
! grep -q '^3	' "$work/out" || fail 'a copy of an answer comes in'
expect 1 'does not have that field' "$bills" cell 2 'bill[0].row[2].item[0]' Plums
# One about which nobody has answered the question waits, and so does one for which there is no room. One of a
# kind that can't come in is named each time. A link may lead to what only the person who collects can read.
cp "$sample" "$(echo "$work"/share/bills/*/Responses)/b.pdf"
echo '%FDF-1.2' >"$(echo "$work"/share/bills/*/Responses)/c.fdf"
cp "$responses/drink.xfdf" "$(echo "$work"/share/bills/*/Responses)/d.xfdf"
mkdir "$(echo "$work"/share/bills/*/Responses)/more"
cp "$work/Hal.pdf" "$(echo "$work"/share/bills/*/Responses)/more"
ln -s "$work/Ida.pdf" "$(echo "$work"/share/bills/*/Responses)/link.pdf"
truncate -s 2G "$(echo "$work"/share/bills/*/Responses)/large.pdf"
truncate -s 600M "$(echo "$work"/share/bills/*/Responses)/film.pdf" # nobody takes more than half of the room
# One of a few kilobytes whose text would fill the table stays outside.
qpdf --qdf --object-streams=disable "$work/Ida.pdf" "$work/Ida.qdf"
perl -0pe 's/>Ida</">" . "long " x 600000 . "<"/e' "$work/Ida.qdf" >"$work/long.qdf"
qpdf --object-streams=generate "$work/long.qdf" "$(echo "$work"/share/bills/*/Responses)/packed.pdf" 2>"$work/err"
for try in 1 2; do
    "$program" "$bills" rows >"$work/out" 2>"$work/err"
    [ $? -eq 1 ] && grep -q "'b.pdf' waits" "$work/err" && grep -q 'c.fdf: ' "$work/err" && grep -q "'d.xfdf' has answers to another form, 'tea.pdf'" "$work/err" && grep -q 'more/Hal.pdf' "$work/err" &&
        grep -q 'large.pdf, link.pdf' "$work/err" && grep -q "'film.pdf' is too large to come in" "$work/err" && grep -q 'packed.pdf: .* too large to unpack' "$work/err" && ! grep -q '	Ida	' "$work/out" ||
        fail "try $try: an answer that does not come in is not named"
done
rm -r "$work"/share/bills/*/Responses/{c.fdf,d.xfdf,more,link.pdf,large.pdf,film.pdf,packed.pdf}
# What is added by hand meanwhile is saved all the same.
"$program" "$bills" menu 'Compile Returned Forms...' answer "$work/Ida.pdf" click addf click OK >"$work/out" 2>"$work/err"
"$program" "$bills" rows >"$work/out" 2>"$work/err"
grep -q '^3	.*	Ida	' "$work/out" || fail 'an answer is lost that was added while another one waits'
"$program" "$bills" rows 3 menu 'Archive Responses...' click OK >"$work/out" 2>"$work/err"
expect 0 '^3	' "$bills" answer Yes rows
cp "$work/Eve.pdf" "$(echo "$work"/share/bills/*/Responses)/0.pdf"
(trap '' XFSZ; ulimit -f 16; "$program" "$bills" rows; echo "exit $?") 2>&1 | cat >"$work/out"
grep -q '^exit 1' "$work/out" || fail 'nobody hears that there is no room for an answer'
expect 0 '^4	.*	Eve	' "$bills" rows
# What was archived stays out, also where a server lets go of it later. Who puts it there again means it.
mv "$work/share" "$work/away"
mkdir "$work/share"
"$program" "$bills" rows 4 menu 'Archive Responses...' click OK >"$work/out" 2>"$work/err"
rmdir "$work/share"
mv "$work/away" "$work/share"
expect 0 '^3	' "$bills" rows
! grep -q Eve "$work/out" || fail 'an archived response is back from its server'
[ ! -e "$(echo "$work"/share/bills/*/Responses)/0.pdf" ] || fail 'an archived response stays on its server'
for name in 0 Eve; do
    cp -p "$work/Eve.pdf" "$(echo "$work"/share/bills/*/Responses)/$name.pdf"
    expect 0 '^4	.*	Eve	' "$bills" rows
    expect 0 '' "$bills" rows 4 menu 'Archive Responses...' click OK
done
# People replace what they have put there, and several use one name: each file is an answer.
for name in Gil Hal; do "$program" "$work/$name.pdf" export "$work/$name.xml"; done
row=3
for file in Gil.pdf Hal.pdf Gil.xml Hal.xml; do
    cp "$work/$file" "$(echo "$work"/share/bills/*/Responses)/0.${file#*.}"
    expect 0 "^$((++row))	.*${file%.*}	" "$bills" rows
done
cmp "$work/Hal.pdf" "$work"/share/bills/*/Responses/0.pdf || fail 'an answer that was replaced is gone from its server'
# Old archives have names that are no UTF-8.
cp "$work/Ida.pdf" "$(echo "$work"/share/bills/*/Responses)/$(printf 'M\374ller.pdf')"
cp "$work/Eve.pdf" "$(echo "$work"/share/bills/*/Responses)/$(printf 'M\366ller.pdf')"
expect 0 '' "$bills" menu 'Track Forms...' set feed bill_responses answer Stop click 'Stop Collecting Data'
expect 0 '^9	' "$bills" rows
grep -q '	Ida	' "$work/out" && grep -q '	Eve	' "$work/out" || fail 'an answer is gone with the folder of its collection'
expect 0 '' "$bills" menu 'Track Forms...' set feed bill_responses answer No click 'Email All Recipients'
grep -q 'has ended' "$work/err" || fail 'people get letters about a form that nobody can return'

# An ended collection is ended for all, with the answers that several programs have sent at once.
as ann
for name in Early Bird Worm; do
    "$program" "$work/fair.pdf" type name "$name" answer Allow menu 'Submit Form' \
        set name "$name" set emal ann@example.org click Submit fields >"$work/$name" 2>&1 </dev/null &
    sending+=($!)
done
wait "${sending[@]}"
as jane
expect 0 '' "$work/summer fair_responses.pdf" menu 'Track Forms...' set feed 'summer fair_responses' \
    answer Stop click 'Stop Collecting Data'
[ -z "$(ls "$work"/share/our*)" ] || fail 'the folder of an ended collection is still there'
expect 0 '^5	' "$work/summer fair_responses.pdf" rows
[ ! -s "$work/err" ] || fail 'something is missing in the response file where a collection has ended'
expect 0 '^Row' "$work/copy.pdf" rows
grep -q 'lacks.*Open ".*summer fair_responses.pdf"' "$work/err" || fail 'a former copy lacks answers without a word'
as ann
fails '(jane@example.org) no longer collects' "$work/fair.pdf" type name Late answer Allow \
    menu 'Submit Form' set name Late set emal late@example.org click Submit save "$work/late.pdf"
[ -s "$work/late.pdf" ] || fail 'an answer that nobody takes any more can not be saved'

# A colleague has gathered an answer in the file that they share: it counts once, and is none that is to come.
as jane
mkdir "$work/share/shared"
distribute shared "$work/share/shared"
as ann
cp "$work"/share/shared/*/*.pdf "$work/shared_copy.pdf"
return_form "$work/shared_copy.pdf" 'Ann Lee' 'Your answers have been sent'
as bob
expect 0 '^1	' "$work/shared_responses.pdf" answer Yes rows save "$work/shared_responses.pdf"
fails 'not know who was invited' "$work/day.pdf" menu 'Track Forms...' set feed shared_responses \
    click 'Email Recipients Who Have Not Responded'
# So does one that he has archived before she looks.
cp "$work/shared_responses.pdf" "$work/gathered.pdf"
expect 0 '' "$work/shared_responses.pdf" rows 1 answer "$work/shared_archive.pdf" menu 'Archive Responses...'
as jane
for file in archived gathered; do
    [ $file = archived ] || cp "$work/gathered.pdf" "$work/shared_responses.pdf"
    expect 0 'Received: 1	*$' "$work/day.pdf" menu 'Track Forms...' set feed shared_responses dialog
    grep -q '	ann@example.org	20.*	1$' "$work/out" || fail "who has answered to a colleague counts as silent: $file"
done

# Those of a look come in as they were put there. One name is one sender, also where nobody knows his address.
for name in Zoe Amy; do
    "$program" "$work/shared_copy.pdf" type name $name save "$work/$name.pdf"
    cp "$work/$name.pdf" "$(echo "$work"/share/shared/*/Responses)"
    sleep 1
done
mv "$work/shared_responses.pdf" "$work/moved.pdf"
expect 0 '^2	.*	Zoe	' "$work/moved.pdf" rows
grep -q '^3	.*	Amy	' "$work/out" || fail 'answers come in by the names of their files'
expect 0 '^2	Kim	.*	No$' "$work/moved.pdf" cell 2 Sender Kim cell 3 Sender Kim save "$work/moved.pdf" rows
# Who has moved the response file can end the collection all the same.
expect 0 '' "$work/moved.pdf" menu 'Track Forms...' set feed shared_responses answer Stop click 'Stop Collecting Data'
# Others who collect from it, too, hear that once.
as bob
expect 0 '^2	' "$work/moved.pdf" rows
grep -q 'A colleague has stopped' "$work/err" || fail 'a colleague does not hear that a collection has ended'
expect 0 '^2	' "$work/moved.pdf" rows
[ ! -s "$work/err" ] || fail 'a collection that has ended worries colleagues'

# Where somebody has deleted the folder of a form, and a share had nothing else, the collection can end all the same.
as jane
mkdir "$work/alone"
echo "//files/alone $work/alone" >>"$work/jane/pellumo/shares"
distribute alone "$work/alone"
rm -r "$work"/alone/*
fails 'no longer on the server' "$work/alone_responses.pdf" menu 'Track Forms...' set feed alone_responses answer Stop answer Yes click 'Stop Collecting Data'
expect 0 '^Row' "$work/alone_responses.pdf" rows

# This year's form, which has a field more, fits last year's data, too: nobody knows what a code
# stands for, until somebody has decided it.
expect 0 '' resources/letter.pdf draw ComboBox tour 1 300,400 script "getField('tour').setItems([['-', 0], ['Lake', 1]])" save "$work/tour25.pdf"
expect 0 '' "$work/tour25.pdf" draw Tx phone 1 300,300 script "getField('tour').setItems([['-', 0], ['Hill', 1]])" save "$work/tour26.pdf"
expect 0 '' "$work/tour26.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
    set to ann@example.org set 'Collect responses in' //files/team click Distribute
expect 0 '' "$work/tour25.pdf" choose tour Lake export "$(echo "$work"/share/tour26*/Responses)/a.xml"
expect 0 'Yes	1	$' "$work/tour26_responses.pdf" answer Yes rows
expect 0 'Yes	Lake	$' "$work/tour26_responses.pdf" cell 1 tour Lake rows

finish
