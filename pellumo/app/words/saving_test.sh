#!/usr/bin/env bash
. pellumo/app/testing.sh

# A file is replaced where it is, and stays as private as it was. Of two copies the later one counts.
install -m 600 "$sample" "$work/private.pdf"
ln -s private.pdf "$work/link.pdf"
expect 0 '' "$work/link.pdf" save "$work/link.pdf" type name Jane save "$work/link.pdf"
holds "$work/private.pdf" 'name	text	Jane'
[ "$(stat -c %a "$work/private.pdf")" = 600 ] || fail 'others may read a private file'

# So are a copy and an export of it. A link may lead to a file that isn't there yet.
ln -s later.pdf "$work/early.pdf"
expect 0 '' "$work/private.pdf" save "$work/early.pdf" export "$work/private.fdf"
[ "$(stat -c %a "$work/later.pdf" "$work/private.fdf" | uniq)" = 600 ] || fail 'others may read what a private form holds'
[ -L "$work/early.pdf" ] || fail 'a link was replaced'
umask 022
expect 0 '' "$sample" print "$work/paper.pdf" save "$work/public.pdf"
[ "$(stat -c %a "$work/paper.pdf" "$work/public.pdf" | uniq)" = 644 ] || fail 'others may not read what anybody may'

refuse 'what came before was not saved' type member 123456789
refuse 'names no file' save ''
refuse 'names no file' save "$work"
refuse 'the form is saved as a PDF' save "$work/mailed.xdp"
"$program" "$sample" fields save "$work/full.pdf" >/dev/full 2>"$work/err" && fail 'a full disk is not told of'
[ ! -e "$work/full.pdf" ] || fail 'a file was written although the list was not'
expect 1 "$work/no/folder.pdf: The file was not found" "$sample" save "$work/no/folder.pdf"
mkfifo "$work/pipe.pdf"
refuse 'names no file' save "$work/pipe.pdf"
expect 0 '' "$sample" save "$work/$(printf '%0251d' 0).pdf"

# A copy of a form from a share is write-protected as that is. People hear what they can do.
mkdir "$work/own"
install -m 444 "$sample" "$work/own/form.pdf"
person=()
[ "$(id -u)" -ne 0 ] || person=(setpriv --reuid 65534 --regid 65534 --clear-groups)
[ "$(id -u)" -ne 0 ] || chown -R 65534 "$work/own"
chmod a+x "$work"
for name in form other; do
    XDG_CONFIG_HOME=$work/own XDG_DATA_HOME=$work/own XDG_CACHE_HOME=$work/own TMPDIR=$work/own \
        "${person[@]}" "$program" "$work/own/form.pdf" type name Ann save "$work/own/$name.pdf" >"$work/out" 2>"$work/err"
    echo "$? $(grep -c 'write-protected.*another name' "$work/err")"
done >"$work/told"
[ "$(paste -sd ' ' "$work/told")" = '1 1 0 0' ] || fail 'nobody hears why a copy of a form can not be saved'

# Who saves last doesn't undo what others have saved meanwhile. Another name works, and so does a
# file that is gone or was only touched.
"$program" "$sample" type name Bob save "$work/bob.pdf"
mkfifo "$work/words"
# meanwhile CHANGE WORD...: somebody opens the shared file, CHANGE happens, and then come his words; those in `first`
# come before it.
first=()
meanwhile()
{
    local change=$1
    shift
    cp "$sample" "$work/shared.pdf"
    "$program" "$work/shared.pdf" type name Ann "${first[@]}" $(printf 'fields %.0s' {1..500}) "$@" >"$work/words" 2>"$work/err" &
    exec 4<"$work/words"
    read -r -u 4
    eval "$change"
    cat <&4 >/dev/null
    exec 4<&-
    wait $!
}
meanwhile 'cp "$work/bob.pdf" "$work/shared.pdf"' save "$work/shared.pdf" && fail 'a changed file was replaced'
grep -q 'The file has been changed since it was opened' "$work/err" || fail 'nobody tells why it is not saved'
cmp -s "$work/bob.pdf" "$work/shared.pdf" || fail 'what Bob saved is gone'
meanwhile 'cp "$work/bob.pdf" "$work/shared.pdf"' save "$work/ann.pdf" || fail 'another name does not work'
for change in 'touch "$work/shared.pdf"' 'rm "$work/shared.pdf"'; do
    meanwhile "$change" save "$work/shared.pdf" || fail "$change: the file is not saved"
    holds "$work/shared.pdf" 'name	text	Ann'
done
first=(save "$work/both.pdf")
meanwhile 'cp "$work/bob.pdf" "$work/both.pdf"' && fail 'a copy replaces what somebody else has saved meanwhile'
cmp -s "$work/bob.pdf" "$work/both.pdf" || fail 'what Bob saved beside it is gone'

# A file that a download has cut off isn't replaced with what is left of it.
head -c -2000 "$sample" >"$work/cut.pdf"
cp "$work/cut.pdf" "$work/left.pdf"
"$program" "$work/left.pdf" type name Ann save "$work/left.pdf" 2>"$work/err" && fail 'a cut-off file is replaced'
grep -q 'Save under another name' "$work/err" || fail 'nobody hears why a cut-off file is not saved'
cmp -s "$work/cut.pdf" "$work/left.pdf" || fail 'what could be read of a cut-off file has replaced it'
expect 0 '' "$work/left.pdf" type name Ann save "$work/saved.pdf"
holds "$work/saved.pdf" 'name	text	Ann'

# Who waits for somebody on another machine hears for whom.
lock=$work/.pellumo-lock-a27e24b56b97e31c # of "a.pdf"
cp "$sample" "$work/a.pdf"
printf 'another\nanother\nJane on files\n' >"$lock"
"$program" "$work/a.pdf" type name Ann save "$work/a.pdf" 2>"$work/err" &
for i in {1..200}; do
    grep -q 'Waiting for Jane on files' "$work/err" && break
    sleep 0.1
done
rm "$lock"
wait $! && [ "$i" -lt 200 ] || fail 'nobody hears why saving takes so long'
holds "$work/a.pdf" 'name	text	Ann'

# A copy waits without a name until all words are done, and goes with the process. The
# program can't get further than the pipe holds.
mkfifo "$work/list"
"$program" "$sample" save "$work/interrupted.pdf" $(printf 'fields %.0s' {1..2000}) >"$work/list" &
exec 3<"$work/list"
read -r -u 3
[ -z "$(find "$work" -name '.pellumo-*')" ] || fail 'a killed run would leave its copy'
kill $!
wait $!
[ ! -e "$work/interrupted.pdf" ] || fail 'an interrupted run has written a file'
[ -z "$(find "$work" -name '.pellumo-*')" ] || fail 'a temporary file is left'

# Nor does a crash leave what was typed, in a core file. It is told of.
exec 3<&-
"$program" "$sample" type password hunter2 $(printf 'fields %.0s' {1..2000}) >"$work/list" 2>"$work/err" &
exec 3<"$work/list"
read -r -u 3
prlimit --core=unlimited --pid $!
kill -ABRT $!
wait $! 2>/dev/null
[ -z "$(find . "$work" -maxdepth 1 -name 'core*')" ] || fail 'a core file was written'
grep -q 'has failed by a fault of its own' "$work/err" || fail 'the program ends without a word'

# Any number of copies can wait, under new names and then in place of those.
words=()
for number in {1..40}; do words+=(save "$work/member$number.pdf"); done
for round in new replaced; do
    (ulimit -S -n 30 && "$program" "$sample" type name $round "${words[@]}") || fail 'a session saves no more files than it may have open'
done
holds "$work/member40.pdf" 'name	text	replaced'

# A form may fill itself in whenever it is opened, and the next save makes that final.
expect 0 '' "$sample" script 'addScript("first", "getField(\"name\").value = \"Bob\"; getField(\"member\").value = \"1\""); 1' \
    type name Ann save "$work/first.pdf"
holds "$work/first.pdf" 'name	text	Bob'
grep -q 'have replaced what was entered: name (Ann, now Bob)\.' "$work/err" || fail 'nobody hears that a form has replaced what was entered'
# So it is with a date that somebody has typed, and not the form on the day of saving, and with what it hides.
expect 0 '' "$sample" script '["typed", "own", "note"].forEach(function (name, i) { addField(name, "text", 0, [20, 60 + 30 * i, 200, 40 + 30 * i]); });
    addScript("dates", "getField(\"typed\").value = getField(\"own\").value = util.printd(\"dd/mm/yyyy\", new Date()); getField(\"note\").display = display.hidden");
    getField("note").display = display.visible; 1' \
    type typed 03/05/2020 type own "$(date -d yesterday +%d/%m/%Y)" type note kept save "$work/dated.pdf"
touch -d yesterday "$work/dated.pdf"
expect 0 '' "$work/dated.pdf" fields
grep -q 'have replaced what was entered: typed (03/05/2020, now [0-9/]*)\.' "$work/err" && grep -q "pages don't show: note (kept)\." "$work/err" ||
    fail 'a typed date is replaced, or an entry hidden, without a word, or the date of the day of saving is named'

# Nor does an entry go with its field, or look otherwise on paper than it was typed, without a word.
expect 0 '' "$sample" script 'addScript("first", "if (getField(\"name\").value) removeField(\"name\")"); 1' type name Ann save "$work/gone.pdf"
expect 0 '' "$work/gone.pdf" fields
grep -q 'have replaced what was entered: name (Ann, gone)\.' "$work/err" || fail 'a form removes a filled field without a word'
expect 0 '' "$sample" script 'addScript("first", "var f = getField(\"name\"); if (f.value) f.textColor = color.white"); 1' type name Ann save "$work/white.pdf"
expect 0 '' "$work/white.pdf" fields
grep -q '"name" looks different now' "$work/err" || fail 'a form whitens an entry without a word'
while IFS='|' read -r change words; do
    qpdf --qdf --object-streams=disable "$sample" - |
        LC_ALL=C sed "0,/\/AcroForm/s|/AcroForm|/AA << /WS << /S /JavaScript /JS ($change) >> >> &|" | fix-qdf >"$work/changing.pdf"
    expect 0 '' "$work/changing.pdf" type member 12345678 save "$work/changed.pdf"
    grep -q "\"member\" $words" "$work/err" || fail "who saves hears nothing of $change"
done <<'END'
getField("member").display = display.noPrint|looks different now
getField("member").fillColor = color.black|looks different now
var f = getField("member"); f.setAction("Format", "event.value = 900"); f.value = f.value|looks different now
addField("cover", "text", 0, getField("member").rect).fillColor = color.white|is covered now
var f = getField("agree"); f.rect = getField("member").rect; f.fillColor = color.white|is covered now
END

# A service has no standard streams, whose numbers the file must not get.
"$program" "$sample" save "$work/closed.pdf" script "app.alert('told nobody')" <&- >&- 2>&-
[ -s "$work/closed.pdf" ] && ! grep -qa 'told nobody' "$work/closed.pdf" || fail 'an alert is in the saved file'

# Scripts that run as it is saved or printed neither keep nor take what was entered without a word.
acting() {
    qpdf --qdf --object-streams=disable "$sample" - |
        LC_ALL=C sed "s|/Type /Catalog|& /AA << /$1 << /S /JavaScript /JS ($2) >> >>|" >"$work/acting.pdf"
}
acting WS 'while (true);'
expect 1 '' "$work/acting.pdf" type name 'An hour' save "$work/acted.pdf"
expect 0 '^name	text	An hour$' "$work/acted.pdf" fields
while IFS=: read -r trigger word script told; do
    acting "$trigger" "$script"
    rm "$work/acted.pdf"
    expect 0 '' "$work/acting.pdf" type name 'An hour' "$word" "$work/acted.pdf"
    grep -qxF "    $told" "$work/err" || fail "$trigger, $script: nobody hears that $told"
done <<'END'
WS:save:resetForm():"name" was "An hour" and is ""
WS:save:getField("name").password = true:"name" is a password now, which no file gets
WS:save:getField("name").display = 1:"name" is hidden now
WS:save:getField("country").setItems([["Here", "Australia"]]):"country" was "Australia" and is "Here"
WP:print:resetForm():"name" was "An hour" and is ""
DP:print:getField("name").value = 900:"name" was "An hour" and is "900"
END
# A script that runs at any other moment leaves it out of the file, too.
python3 resources/test-forms/xfa/to_pdf.py resources/test-forms/xfa/visit.xdp "$work/visit.pdf"
expect 0 '' "$sample" script 'getField("name").setAction("Validate", "event.target.password = true")' save "$work/masking.pdf"
while IFS='|' read -r file field script; do
    expect 0 '' "$file" edit "$field" 'An hour' script "$script; 1" save "$work/acted.pdf" save "$work/again.pdf"
    [ "$(grep -cxF "    \"$field\" is a password now, which no file gets" "$work/err")" = 1 ] ||
        fail "$script: nobody hears that it isn't saved, or twice"
done <<END
$sample|name|getField("name").password = true
$work/masking.pdf|name|getField("notes").value = 1
$work/visit.pdf|visit[0].guest[0]|xfa.form.visit.guest.ui.loadXML("<passwordEdit/>", 0, 1)
END
# A hidden password field with the same data keeps no text out of the file; one that is seen keeps its copy out, too.
for presence in hidden visible; do
    sed "s|</pageSet>|&<field name='copy' w='50mm' h='8mm' presence='$presence'><ui><passwordEdit/></ui>\\
        <bind match='dataRef' ref='\$.guest'/></field>|" resources/test-forms/xfa/visit.xdp >"$work/shared.xdp"
    python3 resources/test-forms/xfa/to_pdf.py "$work/shared.xdp" "$work/shared.pdf"
    expect 0 '' "$work/shared.pdf" edit 'visit[0].guest[0]' hunter2 save "$work/acted.pdf"
    qpdf --qdf "$work/acted.pdf" - | grep -qa hunter2 && kept=hidden || kept=visible
    [ $kept = $presence ] || fail "the file has the text beside a $presence password field, or lacks it"
done
# What is back afterwards was on paper all the same.
acting WP 'getField("name").value = 900'
sed -i 's|/AA << /WP|/AA << /DP << /S /JavaScript /JS (getField("name").value = "An hour") >> /WP|' "$work/acting.pdf"
expect 0 '^name	text	An hour$' "$work/acting.pdf" type name 'An hour' print "$work/paper.pdf" fields
grep -A1 'On paper' "$work/err" | grep -q '"name" was "An hour" and is "900"$' || fail 'nobody hears that paper says something else'

# Who saves his copy of a form over a colleague's hears what only that one has.
expect 0 '' "$sample" type name Ann type notes 'By car' save "$work/colleague.pdf"
expect 0 '' "$sample" type name Bob save "$work/colleague.pdf"
grep -q 'empty in this one: notes (By car)$' "$work/err" || fail 'what a colleague has filled in goes without a word'
expect 0 '' "$work/colleague.pdf" type name Eve save "$work/colleague.pdf"
[ ! -s "$work/err" ] || fail 'a form that is saved in its own file loses nothing'
python3 resources/test-forms/xfa/to_pdf.py resources/test-forms/xfa/visit.xdp "$work/live.pdf" --dynamic
expect 0 '' "$work/live.pdf" type 'visit[0].guest[0]' Ann save "$work/colleague.pdf"
expect 0 '' "$work/live.pdf" type 'visit[0].guest[0]' '' save "$work/colleague.pdf"
grep -q 'empty in this one: visit.0..guest.0. (Ann)$' "$work/err" || fail 'what a live form had goes without a word'

# Browsers read a name from its look, and turn it round where the letters aren't of one font, or have texts beside them.
expect 0 '' "$sample" type name 'عبد السلام' save "$work/arabic.pdf"
qpdf --qdf --object-streams=disable "$work/arabic.pdf" - | grep -a -A30 '/F0 11 Tf' | sed '/ET/q' >"$work/look"
grep -a -e ActualText -e Helv "$work/look" && fail 'browsers show an Arabic name in another order'
[ -s "$work/look" ] || fail 'an Arabic name has no look'

# A password that is a word of the form by chance is no copy of it.
expect 0 '' "$sample" type password Australia save "$work/word.pdf"
! grep -q 'also stands' "$work/err" || fail 'a word of the form is taken for a copied password'

finish
