# Sourced by the tests that sign, after testing.sh: Jane Roe gets a digital ID.

mkdir -p "$work/pellumo/ids"
(
    cd "$work/pellumo/ids" || exit
    openssl req -config /dev/null -x509 -newkey rsa:2048 -noenc -keyout key -out jane.pem -subj '/CN=Jane Roe' -days 30
    openssl pkcs12 -export -passout pass:secret -inkey key -in jane.pem -out jane.p12
    openssl x509 -in jane.pem -outform DER -out jane.cer
) >"$work/out" 2>"$work/err" || fail 'no digital ID'

# signing FILE FIELD KIND [WORD...]: as Jane, after the words, and before those in `after`. `agreeing` answers what is
# asked once she has given her password. `options` are the program's.
after=() agreeing=() options=()
signing()
{
    "$program" "${options[@]}" "$1" "${@:4}" answer Sign answer secret "${agreeing[@]}" script "var ids = security.getHandler('Zorvik.Vantrel');
        ids.login({oParams: {oEndUserSignCert: ids.digitalIDs.oEndUserSignCert}});
        getField('$2').signatureSign(ids, {mdp: '$3'})" "${after[@]}" >"$work/out" 2>"$work/err" </dev/null
}

sign()
{
    signing "$@" && grep -q true "$work/out" || fail "$1: $2 is not signed"
}

valid()
{
    pdfsig -nocert "$1" >"$work/out" 2>&1
    grep -q 'Signature is Valid' "$work/out" || fail "$1: the signature is broken"
}
