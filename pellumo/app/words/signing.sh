# Sourced by the tests that sign, after testing.sh: Jane Roe gets a digital ID.

mkdir -p "$work/pellumo/ids"
(
    cd "$work/pellumo/ids" || exit
    openssl req -config /dev/null -x509 -newkey rsa:2048 -noenc -keyout key -out jane.pem -subj '/CN=Jane Roe' -days 30
    openssl pkcs12 -export -passout pass:secret -inkey key -in jane.pem -out jane.p12
    openssl x509 -in jane.pem -outform DER -out jane.cer
) >"$work/out" 2>"$work/err" || fail 'no digital ID'

# signing FILE FIELD KIND [WORD...]: as Jane, after the words, and before those in `after`. `agreeing` answers what is
# asked once she has given her password.
after=() agreeing=()
signing()
{
    "$program" "$1" "${@:4}" answer Sign answer secret "${agreeing[@]}" script "var ids = security.getHandler('Zorvik.Vantrel');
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

# overwrite FILE OLD NEW: as another program changes a signed form, behind the signature. The last object with that text gets
# another one.
overwrite()
{
    python3 - "$@" <<'END'
import re, sys
file = open(sys.argv[1], "r+b")
old, new = (text.encode() for text in sys.argv[2:])
data = file.read()
number, object = re.findall(rb"\n(\d+) 0 obj\s*(<<(?:(?!endobj).)*" + re.escape(old) + rb".*?endobj)", data, re.S)[-1]
start = len(data) + len(number) + 7 + len(object) + 1
file.write(number + b" 0 obj\n" + object.replace(old, new) + b"\n" + b"xref\n%s 1\n%010d 00000 n \n" % (number, len(data))
    + b"trailer <</Size %s /Root %s /Prev %s>>\nstartxref\n%d\n%%%%EOF\n" % (re.findall(rb"/Size (\d+)", data)[-1],
        re.findall(rb"/Root (\d+ 0 R)", data)[-1], re.findall(rb"startxref\s+(\d+)", data)[-1], start))
END
}
