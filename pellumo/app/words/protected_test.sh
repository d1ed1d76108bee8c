#!/bin/bash
# Forms that are protected with passwords.
. pellumo/app/testing.sh

# Most are made so that everybody can open them, and nobody fill them in.
form=$work/form.pdf
qpdf --encrypt '' owner 256 --form=n --annotate=n --modify-other=n --assemble=n -- "$sample" "$form"
expect 1 'forbids filling it in' "$form" type name Ann
expect 1 'forbids filling it in' "$form" press agree
expect 1 'does not allow this' "$form" press clear
expect 0 'Ann' --password owner "$form" type name Ann fields
expect 1 'wrong password' --password other "$form" fields
expect 0 '' --password unused "$sample" fields

# Also where their owner has no password.
qpdf --allow-weak-crypto --encrypt '' '' 128 --use-aes=y --modify=none -- "$sample" "$work/anyone.pdf"
expect 1 'forbids filling it in' "$work/anyone.pdf" type name Ann

# What is certified for others to fill in may still need that password.
. pellumo/app/words/signing.sh
expect 0 '' "$sample" script 'addField("seal", "signature", 0, [20, 60, 200, 20]); 1' save "$work/free.pdf"
qpdf --encrypt '' owner 256 --modify=none -- "$work/free.pdf" "$work/certified.pdf"
options=(--password owner)
sign "$work/certified.pdf" seal default
expect 1 'forbids filling it in' "$work/certified.pdf" type name Ann

# An XFA form says it, too, when a button would run a script.
cat >"$work/form.xdp" <<'END'
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.6/"><subform name="f" layout="tb">
  <pageSet><pageArea name="P"><contentArea w="300pt" h="300pt"/><medium short="300pt" long="300pt"/></pageArea></pageSet>
  <field name="a" w="90pt" h="20pt"><ui><textEdit/></ui></field><field name="b" w="90pt" h="20pt"><ui><button/></ui>
    <event activity="click"><script>a = 1</script></event></field></subform></template></xfa>
END
for option in '' --dynamic; do
    resources/test-forms/xfa/to_pdf.py "$work/form.xdp" "$work/xfa.pdf" $option
    qpdf --encrypt '' owner 256 --form=n --annotate=n --modify-other=n --assemble=n -- "$work/xfa.pdf" "$work/mute.pdf"
    expect 1 'does not allow this' "$work/mute.pdf" press 'f[0].b[0]'
done

# Neither do data that name them.
cp "$sample" "$work/open.pdf"
expect 0 '' "$work/open.pdf" type name Ann export "$work/data.fdf" export "$work/data.xfdf"
sed -i 's/open\.pdf/form.pdf/g' "$work/data.fdf" "$work/data.xfdf"
for data in data.fdf data.xfdf; do
    expect 1 'security' "$work/$data" fields
    expect 0 'Ann' --password owner "$work/$data" fields
done

# What looks alike is one password, whatever keys it was typed with.
qpdf --encrypt 'IX a' owner 256 -- "$sample" "$work/roman.pdf"
expect 0 '' --password 'Ⅸ ª' "$work/roman.pdf" fields
# A form that is locked in another way is not damaged.
LC_ALL=C sed 's|/Standard|/PubSecur|' "$form" >"$work/certificates.pdf"
expect 1 'certificates' "$work/certificates.pdf" fields

# One whose end was cut off is read as long as it says how it is encrypted; its gibberish is never shown.
qpdf --encrypt '' owner 256 -- "$sample" "$work/official.pdf"
head -c -30 "$work/official.pdf" >"$work/cut.pdf"
expect 0 'colour' "$work/cut.pdf" fields
head -c -$(($(stat -c %s "$work/official.pdf") / 5)) "$work/official.pdf" >"$work/cut.pdf"
expect 1 'damaged' "$work/cut.pdf" fields

# Nor can it be sent to many, which says why; neither can one that only its owner may fill in.
qpdf --encrypt reader owner 256 -- "$sample" "$work/closed.pdf"
qpdf --encrypt '' owner 256 --modify=none -- "$sample" "$work/fixed.pdf"
while read -r password form reason; do
    "$program" --password "$password" "$work/$form.pdf" menu 'Distribute Form...' click Continue set name Jane \
        set mail jane@example.org set to ann@example.org answer No click Distribute >"$work/out" 2>"$work/err" </dev/null
    grep -q "$reason" "$work/err" || fail "nobody hears why $form.pdf can not be distributed"
done <<'FORMS'
reader closed needs a password to be opened
owner fixed do not let others fill it in
FORMS

# Its owner may gather answers in the copy that is made for them.
qpdf --encrypt '' owner 256 --modify=form -- "$sample" "$work/owned.pdf"
expect 0 '' --password owner "$work/owned.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
    set to ann@example.org answer No click Distribute
[ -e "$work/owned_responses.pdf" ] || fail 'the owner of a form gets no response file'

finish
