#!/usr/bin/env bash
# Drives the program as a person would: program_test.sh PROGRAM
set -uo pipefail
program=$1
sample=resources/sample.pdf
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT
failures=0
export FONTCONFIG_FILE=$PWD/pellumo/testing/fonts.conf
export XDG_CONFIG_HOME=$work XDG_DATA_HOME=$work XDG_CACHE_HOME=$work

fail()
{
    echo "FAILED: $*"
    sed 's/^/    /' "$work/out" "$work/err"
    failures=$((failures + 1))
}

# expect STATUS PATTERN ARGUMENT...: the pattern is looked for in what the program prints: on standard
# output when it succeeds, else on standard error, which then has one line.
expect()
{
    local status=$1 pattern=$2
    shift 2
    "$program" "$@" >"$work/out" 2>"$work/err" </dev/null
    local got=$?
    local told=err
    [ "$status" -eq 0 ] && told=out
    [ "$got" -eq "$status" ] || fail "$*: exit $got instead of $status"
    [ -z "$pattern" ] || grep -q -- "$pattern" "$work/$told" || fail "$*: does not say '$pattern'"
    [ "$status" -ne 1 ] || [ "$(wc -l <"$work/err")" -eq 1 ] || fail "$*: not one line"
}

# Wrong usage.
expect 0 '^usage: ' --help
expect 2 '^usage: ' --nonsense
expect 2 '^usage: ' -h
expect 2 '^usage: ' "$sample" dance
expect 2 'needs more words' "$sample" type name
printf 'fields\ntype name "Jane\n' | "$program" "$sample" >"$work/out" 2>"$work/err"
[ $? -eq 2 ] && grep -q 'line 2: a quote is left open' "$work/err" || fail 'an open quote'

# Scripts.
expect 0 '^55$' formcalc 'var s = 0 for i = 1 upto 10 do s = s + i endfor s'
expect 0 '^null$' formcalc null
expect 1 'error 30720: ' formcalc '1 +'
expect 1 'error 30722: ' formcalc '1 / 0'

# Files that cannot be opened.
echo 'no PDF at all' >"$work/broken.pdf"
expect 1 "$work/none.pdf: " "$work/none.pdf" fields
expect 1 "$work/broken.pdf: " "$work/broken.pdf" fields
expect 1 "$work: " "$work" fields
expect 1 'names no file' '' fields

# Forms as they come: names in any script, damaged fields beside good ones, and a form in a circle.
forms=resources/test-forms
expect 0 '^person.имя	text	Анна Ковалёва$' "$forms/reportlab.pdf" fields
expect 0 '^typed	text	two$' "$forms/no-type.pdf" fields
expect 0 '^typed	text	three$' "$forms/no-type.pdf" type typed three fields
expect 0 '' "$forms/loop.pdf" fields
grep -q 'not in a proper order' "$work/err" || fail 'the circle is not told of'

# Passwords.
qpdf --encrypt secret owner 256 -- "$sample" "$work/locked.pdf"
expect 1 'needs a password' "$work/locked.pdf" fields
expect 1 'wrong password' --password guess "$work/locked.pdf" fields
expect 0 '' --password secret "$work/locked.pdf" save "$work/copy.pdf"
[ "$(qpdf --show-npages --password=secret "$work/copy.pdf")" = 1 ] || fail 'the copy of a locked file'

# holds FILE LINE...: the lines are among those that `fields` prints.
holds()
{
    local file=$1 line
    shift
    "$program" "$file" fields >"$work/out" 2>"$work/err"
    for line; do
        grep -qxF -- "$line" "$work/out" || fail "$file does not hold: $line"
    done
}

# A form is filled in, and what was written can be read again.
expect 0 '' "$sample" type name 'Jane Roe' press agree press colour:green choose country Japan \
    choose workshops 'Two-line flying' add workshops 'Sewing a sail' type password hush \
    type member AB12 save "$work/filled.pdf"
holds "$work/filled.pdf" 'name	text	Jane Roe' 'agree	checkbox	Yes' 'colour	radio	green' \
    'country	dropdown	Japan' 'workshops	list	Sewing a sail, Two-line flying' \
    'password	text	********' 'member	text	AB12'
qpdf --check "$work/filled.pdf" >"$work/out" 2>&1 || fail 'the saved copy is damaged'
pdftotext "$work/filled.pdf" - | grep -q 'Jane Roe' || fail 'the copy does not show the name'
printf '# a comment\ntype notes "two  words \\"quoted\\""\n\nsave %s\n' "$work/lines.pdf" \
    | "$program" "$sample" >"$work/out" 2>"$work/err" || fail 'commands from standard input'
holds "$work/lines.pdf" 'notes	text	two  words "quoted"'

# A file is replaced where it is, and stays as private as it was. Of two copies the later one counts.
install -m 600 "$sample" "$work/private.pdf"
ln -s private.pdf "$work/link.pdf"
expect 0 '' "$work/link.pdf" save "$work/link.pdf" type name Jane save "$work/link.pdf"
holds "$work/private.pdf" 'name	text	Jane'
[ "$(stat -c %a "$work/private.pdf")" = 600 ] || fail 'others may read a private file'

# Forms that other programs made.
expect 0 '^surname	text	Łuk$' "$forms/libreoffice.pdf" type surname Łuk press member \
    press size:S choose month May add days Tuesday save "$work/libreoffice.pdf" fields
holds "$work/libreoffice.pdf" 'size	radio	S' 'month	dropdown	May' \
    'days	list	Monday, Tuesday, Wednesday'
expect 0 '^size	radio	größer$' "$forms/reportlab-buttons.pdf" press size:größer press agree fields
expect 0 '^住所.市	text	大阪$' "$forms/reportlab.pdf" type 住所.市 大阪 fields

# What the form holds, and what it refuses. A call that fails writes no file, whatever came before.
expect 0 '^country	dropdown	Australia$'
expect 0 '^name	text	' --password secret "$work/copy.pdf" fields
refuse()
{
    local pattern=$1
    shift
    expect 1 "$pattern" "$sample" save "$work/refused.pdf" "$@"
    [ ! -e "$work/refused.pdf" ] || fail "$*: a file was written"
}
refuse "no field 'nobody'" type nobody x
refuse "no field ''" type '' x
refuse 'names no file' save ''
refuse 'names no file' save "$work"
refuse 'nothing to press' press name
refuse "does not take '123456789'" type member 123456789
refuse 'the states red, green, blue' press colour:pink
refuse 'no item' choose country Atlantis
refuse 'one item only' add country Japan
cat >"$work/closed.pdf" <<END
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R 5 0 R]>> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 200 200] /Annots [4 0 R 5 0 R]>> endobj
4 0 obj <</Subtype /Widget /Rect [0 0 99 20] /FT /Tx /T (closed) /Ff 1>> endobj
5 0 obj <</Subtype /Widget /Rect [0 50 99 70] /FT /Tx /T (unseen) /F 2>> endobj
trailer <</Root 1 0 R>>
END
expect 1 "'closed' is read-only" "$work/closed.pdf" type closed x
sed 's/Ff 1>/Ff 33554432>/' "$work/closed.pdf" >"$work/rich.pdf"
expect 0 '^closed	text	a < b$' "$work/rich.pdf" type closed 'a < b' type closed 'a < b' fields
expect 1 "'unseen' is hidden" "$work/closed.pdf" type unseen x
"$program" "$sample" fields save "$work/full.pdf" >/dev/full 2>"$work/err" && fail 'a full disk is not told of'
[ ! -e "$work/full.pdf" ] || fail 'a file was written although the list was not'
expect 1 "$work/no/folder.pdf: The file was not found" "$sample" save "$work/no/folder.pdf"
[ -z "$(find "$work" -name '.*.part')" ] || fail 'a temporary file is left'

exit $((failures > 0))
