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
