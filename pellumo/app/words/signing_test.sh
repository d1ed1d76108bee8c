#!/bin/bash
# Signed and certified forms: what the signature forbids is refused, and said.
. pellumo/app/testing.sh

mkdir -p "$work/pellumo/ids"
(
    cd "$work/pellumo/ids" || exit
    openssl req -config /dev/null -x509 -newkey rsa:2048 -noenc -keyout key -out jane.pem -subj '/CN=Jane Roe' -days 30
    openssl pkcs12 -export -passout pass:secret -inkey key -in jane.pem -out jane.p12
    openssl x509 -in jane.pem -outform DER -out jane.cer
) >"$work/out" 2>"$work/err" || fail 'no digital ID'

# sign FILE FIELD KIND: as Jane.
sign()
{
    expect 0 true "$1" answer Sign answer secret script "var ids = security.getHandler('Zorvik.Vantrel');
        ids.login({oParams: {oEndUserSignCert: ids.digitalIDs.oEndUserSignCert}});
        getField('$2').signatureSign(ids, {mdp: '$3'})"
}

valid()
{
    pdfsig -nocert "$1" >"$work/out" 2>&1
    grep -q 'Signature is Valid' "$work/out" || fail "$1: the signature is broken"
}

# The form's own scripts go on with how fields look.
expect 0 '' "$sample" script 'addField("seal", "signature", 0, [20, 60, 200, 20]); addField("second", "signature", 0, [220, 60, 400, 20]);
    getField("name").setAction("Validate", "getField(\"notes\").readonly = true; getField(\"agree\").display = display.hidden"); 1' \
    save "$work/form.pdf"
for kind in allowNone default defaultAndComments; do
    form=$work/$kind.pdf
    cp "$work/form.pdf" "$form"
    sign "$form" seal "$kind"
    for change in 'addField("new", "text", 0, [0, 0, 9, 9])' 'removeField("name")' 'addScript("new", "1")'; do
        expect 1 'not allowed' "$form" script "$change"
    done
    expect 1 "can't be edited" "$form" draw Tx new 1 72,700
    if [ $kind = allowNone ]; then
        expect 1 'certified, and may not be changed' "$form" type name Ann
        expect 1 'certified, and may not be changed' "$form" press agree
        expect 1 'not allowed' "$form" script 'getField("name").value = "Ann"'
        "$program" "$form" answer Sign answer secret script "var ids = security.getHandler('Zorvik.Vantrel');
            ids.login({oParams: {oEndUserSignCert: ids.digitalIDs.oEndUserSignCert}});
            getField('second').signatureSign(ids)" >"$work/out" 2>"$work/err"
        grep -q false "$work/out" || fail 'a form that may not be changed is signed once more'
        # Its author takes that back.
        expect 0 '' "$form" script 'resetForm(["seal"]); 1' save "$work/freed.pdf"
        expect 0 '' "$work/freed.pdf" type name Ann
    else
        expect 1 "'notes' is read-only" "$form" type name Ann type notes x
        expect 0 '' "$form" type name Ann save "$work/filled.pdf"
        valid "$work/filled.pdf"
        sign "$form" second ''
    fi
done

# What a signature locks keeps its value, and other programs can see that it is to.
lock()
{
    cp "$work/form.pdf" "$work/locking.pdf"
    expect 0 '' "$work/locking.pdf" pick seal menu Properties click Signed set rad2 on set pop1 "$1" \
        ${2:+click pick click "fild:$2" click OK} click Close type notes before save "$work/locking.pdf"
    sign "$work/locking.pdf" seal ''
    valid "$work/locking.pdf"
    qpdf --json "$work/locking.pdf" >"$work/out"
    grep -q FieldMDP "$work/out" || fail "$1: the signature doesn't say what it locks"
}
lock 'All fields'
expect 1 "'notes' is locked by a signature" "$work/locking.pdf" type notes after
expect 1 "'agree' is locked by a signature" "$work/locking.pdf" press agree
expect 1 'not allowed' "$work/locking.pdf" script 'getField("notes").value = "after"'
printf 'notes\tname\nafter\tafter\n' >"$work/data.txt"
"$program" "$work/locking.pdf" import "$work/data.txt" save "$work/imported.pdf" >"$work/out" 2>"$work/err"
holds "$work/locking.pdf" 'notes	text	before' 'name	text	'
# Who has signed may clear all of it.
expect 0 '' "$work/locking.pdf" press clear type member 12345678
lock 'Just these fields' notes
expect 1 "'notes' is locked by a signature" "$work/locking.pdf" type notes after
expect 0 '' "$work/locking.pdf" press agree
lock 'All fields except these' notes
expect 0 '' "$work/locking.pdf" type notes after
expect 1 "'agree' is locked by a signature" "$work/locking.pdf" press agree

finish
