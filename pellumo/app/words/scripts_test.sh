#!/usr/bin/env bash
. pellumo/app/testing.sh
scripted=$forms/scripted

# fills FORM WORD...: saves the filled form for `shows` and `stores`.
fills()
{
    local form=$1
    shift
    expect 0 '' "$scripted/$form.pdf" "$@" save "$work/filled.pdf"
    [ ! -s "$work/err" ] || fail "$form: a script complains"
    pdftotext -q -layout "$work/filled.pdf" "$work/page"
    qpdf --json "$work/filled.pdf" >"$work/json"
}
shows() { for text; do grep -qF -- "$text" "$work/page" || fail "the page does not show '$text'"; done; }
stores() { for text; do grep -qF "\"value\": \"u:$text\"" "$work/json" || fail "no value is '$text'"; done; }

# refuses PATTERN ARGUMENT...: as `expect 1`, where alerts may come first.
refuses()
{
    local pattern=$1
    shift
    "$program" "$@" >"$work/out" 2>"$work/err" </dev/null
    [ $? -eq 1 ] && grep -q -- "$pattern" "$work/err" || fail "$*: is not refused with '$pattern'"
}

fills hyperref type price 1234,5 type price 1234,5 type count 3 type code ab1
stores 1234.5 3703.5 AB1
shows '1.234,50 EUR' '3.703,50 EUR' AB1
expect 0 '^3.703,50 EUR$' "$work/filled.pdf" show total
expect 1 "does not take" $scripted/hyperref.pdf type price 12x3
refuses '"count" must be a number from 1 to 99' $scripted/hyperref.pdf type count 100
expect 0 '^12x3$' --no-scripts $scripted/hyperref.pdf type price 12x3 show price

fills pdfkit type amount -1.5 type share 0.1234 type day 2/29/24 type time 14:05 \
    type phone 5551234567 type zip 123456789
stores -1.5 0.1234 "February 29, 2024" 5551234567
shows '($1.50)' 12.3% 'February 29, 2024' '2:05 pm' '(555) 123-4567' 12345-6789
expect 0 '^RGB,1,0,0$' "$work/filled.pdf" script 'getField("amount").textColor'
refuses 'must be a date' $scripted/pdfkit.pdf type day 2/30/24

fills scribus type first 1000.25 type second 0.1
stores 1000.35
shows 1,000.3 1,000.4
refuses 'at least 0' $scripted/scribus.pdf type first -1

fills pdf-lib type net 1000
stores 1190 'opened with 1 page'
shows '1,190.00 gross'
refuses 'So much' $scripted/pdf-lib.pdf type net 2000
expect 0 '^2,380.00 gross$' $scripted/pdf-lib.pdf answer yes type net 2000 show gross

expect 0 '^Jane$' $sample answer Jane script 'app.alert("Hello"); app.response("Name?")'
refuses "no button 'Maybe'" $scripted/pdf-lib.pdf answer Maybe type net 2000
refuse 'script: ReferenceError' script 'nothing.there'
expect 0 '^2$' --no-scripts $sample script 1+1

# What a document may have the viewer do.
expect 0 '^4,3,595' resources/letter.pdf script 'createTemplate("more", 1); getTemplate("more").spawn(numPages);
    const pages = numPages; deletePages(pages - 1); [pages, numPages, getPageBox()[2]].join()'
refuse 'not allowed' script 'app.execMenuItem("Quit")'
expect 1 'not allowed' resources/letter.pdf script 'deletePages(1)'
"$program" $sample answer Send script 'mailDoc({cTo: "ann@example.org"})' 2>"$work/err"
grep -q 'filename.*sample.pdf' "$work"/pellumo/outbox/* || fail 'the document is in no mail'
"$program" $sample script 'try { null.x } catch (error) { app.alert(error) }' 2>"$work/err" >"$work/out"
grep -q TypeError "$work/err" || fail 'an alert hides the error'

# Scripts that take the focus from their own field, or delete it while it is drawn.
expect 0 '' $sample script 'getField("workshops").setAction("OnFocus", "this.resetForm([\"name\"])")' \
    save "$work/focus.pdf"
expect 0 $'^workshops\tlist\tBridles and knots$' "$work/focus.pdf" choose workshops 'Bridles and knots' fields
expect 0 '' resources/letter.pdf draw ComboBox group.town 1 72,700 \
    script 'getField("group.town").setAction("Format", "this.removeField(\"group\")")' save "$work/group.pdf"
expect 0 '' "$work/group.pdf" picture "$work/group.png"
for case in 'ComboBox OnFocus' 'ComboBox Format' 'ListBox OnFocus'; do
    expect 0 '' resources/letter.pdf draw ${case% *} group.town 1 72,600 script "
        getField('group.town').setItems(['Oslo', 'Bergen']);
        getField('group.town').setAction('${case#* }', 'this.removeField(\"group\")')" save "$work/group.pdf"
    expect 1 "no field 'group.town'" "$work/group.pdf" choose group.town Oslo
done
expect 0 '' resources/letter.pdf draw Tx group.town 1 72,600 script "getField('group.town').value = 'Oslo';
    getField('group.town').setAction('Format', 'this.resetForm()')" save "$work/group.pdf"
expect 0 $'^group.town\ttext\t$' "$work/group.pdf" type group.town Bergen fields

# A form without scripts doesn't load the engine, whatever is done with it.
LD_DEBUG=files "$program" $sample type name Jane press agree press clear choose country Japan show name \
    save "$work/plain.pdf" >"$work/out" 2>"$work/err" </dev/null
grep -q 'file=.*Forms.so' "$work/err" && ! grep -q javascriptcore "$work/err" || fail "the engine was loaded"

# A script that never ends takes nobody's work: the form does without it, and says so.
expect 1 '' "$sample" choose country Japan \
    script 'getField("name").setAction("Validate", "for (;;) try { for (;;); } catch (e) {}")' type name Jane save "$work/kept.pdf"
grep -q 'too long.*calculates nothing any more' "$work/err" || fail 'nobody hears of the endless script'
# Nor does one that makes a text which takes all memory to be laid out, at once or bit by bit.
for text in 'big.rawValue = Array(500000).join("w\n")' 'for (i = 0; i &lt; 900; ++i) xfa.resolveNode("f.more[" + i + "]").rawValue = Array(2000).join("w\n")'; do
    { echo '<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.3/"><subform name="f" layout="tb" locale="en_US"><pageSet><pageArea>
        <contentArea w="190mm" h="270mm"/><medium stock="a4" short="210mm" long="297mm"/></pageArea></pageSet><field name="name" w="60mm" h="8mm"><ui><textEdit/></ui>'
        echo "<event activity=\"exit\"><script contentType=\"application/x-javascript\">$text</script></event></field>"
        for name in big $(printf 'more %.0s' {1..900}); do
            echo "<field name=\"$name\" w=\"60mm\" minH=\"5mm\"><ui><textEdit multiLine=\"1\"/></ui></field>"
        done
        echo '</subform></template></xfa>'; } >"$work/long.xdp"
    "$forms/xfa/to_pdf.py" "$work/long.xdp" "$work/long.pdf" --dynamic
    expect 0 '' "$work/long.pdf" type 'f[0].name[0]' Jane save "$work/filled.pdf"
    grep -q 'scripts write are too long' "$work/err" || fail 'nobody hears of the long text'
    holds "$work/filled.pdf" 'f[0].name[0]	text	Jane'
done
sed 's,\(<script[^>]*>\)[^<]*,\1for (;;);,' "$work/long.xdp" >"$work/endless.xdp"
"$forms/xfa/to_pdf.py" "$work/endless.xdp" "$work/endless.pdf" --dynamic
expect 1 'calculates nothing any more' "$work/endless.pdf" type 'f[0].name[0]' Jane type 'f[0].big[0]' Lee save "$work/filled.pdf"
holds "$work/filled.pdf" 'f[0].name[0]	text	Jane' 'f[0].big[0]	text	Lee'
# What nothing can end is refused at once.
for sorting in 'text.normalize("NFC")' '"a".localeCompare(text)' 'new Intl.Collator().compare(text, text)'; do
    expect 1 'too many accents' "$sample" script "var text = 'a' + '\\u0316\\u0301'.repeat(3e6); $sorting"
done
expect 0 '^country	dropdown	Japan$' --no-scripts "$work/kept.pdf" fields
# The engine can't end each of them, and then the program does.
"$program" "$sample" save "$work/refused.pdf" script '(async () => { for (;;) await 0 })()' >"$work/out" 2>"$work/err" </dev/null
[ $? -eq 1 ] && grep -q 'was stopped' "$work/err" && [ ! -e "$work/refused.pdf" ] || fail 'a script goes on by waiting for nothing'
# Where the person keeps a form is for him alone.
expect 0 "^/sample.pdf file:///sample.pdf $PWD/$sample\$" "$sample" script 'const names = Function("return path + \" \" + URL")();
    names + " " + path'
[ -z "$(find "$work" -name '.pellumo-*')" ] || fail "a part of a file was left behind"

# Nothing that a form says steers the terminal or passes for a line of the program's own.
expect 0 '^a\\x1B\[2Kb\\x9B\\u202E$' "$sample" script 'app.alert("Hi\u001b[2K\rpellumo: Allow?"); "a\u001b[2Kb\u009b\u202e"'
printf 'pellumo: Hi\\x1B[2K\n    pellumo: Allow?\n' | cmp -s - "$work/err" || fail 'an alert steers the terminal'
expect 0 '' "$sample" script 'getField("clear").setAction("MouseUp", "for (let i = 0; i < 5000; ++i) console.println(i)")' press clear
grep -q 'form says too much' "$work/err" && [ "$(wc -l <"$work/err")" -lt 3000 ] || fail 'a form fills the terminal'
expect 0 '' "$sample" answer OK script 'app.response("?".repeat(5e6)); 0'
[ "$(wc -c <"$work/err")" -lt 200000 ] || fail 'a question fills the terminal'
# A mark that turns the direction of text would hide where the form leads.
refuses 'reach http://good.example\\u202E\. Do you' "$sample" script 'submitForm("http://good.example\u202e/x")'
expect 0 '' "$sample" answer Allow script 'app.launchURL("http://good.example\u202e/x")'
grep -q 'browser: .*good.example\\u202E' "$work/err" || fail 'a link reads from right to left'
expect 0 '^name	text	a\\x1Bb$' "$sample" script 'getField("name").value = "a\u001bb"' fields

# Many scripts can't keep what one may not.
expect 0 '' "$sample" prefer JSPrefs MemoryLimit 40
keep='globalThis.all ??= []; for (let i = 0; i < 200; ++i) all.push(new Array(1e4).fill(i + .5))'
expect 1 'together with others it took too much memory' "$sample" \
    script "getField('clear').setAction('MouseUp', '$keep')" $(printf 'press clear %.0s' {1..20})
expect 0 '' "$sample" prefer JSPrefs MemoryLimit 512
# Nor does one that can't be interrupted keep people from their file.
expect 0 '' "$sample" script 'addScript("all", "getField(\"name\").value && \"x\".padStart(2147483647)"); 1' type name Ann save "$work/filling.pdf"
expect 1 'too much memory (with --no-scripts before it, the file opens)' "$work/filling.pdf" fields

finish
