# Sourced by the tests that drive the program as a person would. They get its path as their argument,
# and run in the root of the checkout.
set -u # and no pipefail: "grep -q" ends at what it finds, and what writes to it fails by that
program=$1
sample=resources/sample.pdf
forms=resources/test-forms
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT
failures=0
# The leak checker misreads the thread-local data of a library that is loaded late, as the engine is.
export ASAN_OPTIONS=intercept_tls_get_addr=0
export LSAN_OPTIONS=suppressions=$PWD/pellumo/testing/leaks.supp:print_suppressions=0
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

# refuse PATTERN WORD...: the words fail on the sample, and no file is written, whatever came before.
refuse()
{
    local pattern=$1
    shift
    expect 1 "$pattern" "$sample" save "$work/refused.pdf" "$@"
    [ ! -e "$work/refused.pdf" ] || fail "$*: a file was written"
}

# The last line of every test.
finish()
{
    exit $((failures > 0))
}

# overwrite FILE OLD NEW: as another program changes a form that it appends to, behind a signature say. The last object with
# that text gets another one.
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
