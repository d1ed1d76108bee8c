#!/usr/bin/env bash
. pellumo/app/testing.sh

# Wrong usage.
expect 0 '^usage: ' --help
expect 0 '^  type NAME TEXT  *types ' --help
expect 2 '^usage: ' --nonsense
expect 2 '^usage: ' -h
expect 2 '^usage: ' "$sample" dance
expect 2 'needs more words' "$sample" type name
printf 'fields\ntype name "Jane\n' | "$program" "$sample" >"$work/out" 2>"$work/err"
[ $? -eq 2 ] && grep -q 'line 2: a quote is left open' "$work/err" || fail 'an open quote'

# Files that cannot be opened.
echo 'no PDF at all' >"$work/broken.pdf"
expect 1 "$work/none.pdf: " "$work/none.pdf" fields
expect 1 "$work/broken.pdf: " "$work/broken.pdf" fields
expect 1 "$work: " "$work" fields
expect 1 'names no file' '' fields

# Passwords.
qpdf --encrypt secret owner 256 -- "$sample" "$work/locked.pdf"
expect 1 'needs a password' "$work/locked.pdf" fields
expect 1 'wrong password' --password guess "$work/locked.pdf" fields
expect 0 '' --password secret "$work/locked.pdf" save "$work/copy.pdf"
[ "$(qpdf --show-npages --password=secret "$work/copy.pdf")" = 1 ] || fail 'the copy of a locked file'
expect 0 '^name	text	' --password secret "$work/copy.pdf" fields
# At a terminal the program asks for it: whoever types it gets on, and Ctrl-C ends the program.
python3 - "$program" "$work/locked.pdf" <<'END' || fail 'the question for a password at a terminal'
import os, pty, sys

for keys, expected in (b"secret\n", 0), (b"sec\x03", -2):
    child, terminal = pty.fork()
    if child == 0:
        os.execv(sys.argv[1], [sys.argv[1], sys.argv[2], "fields"])
    shown = b""
    while b"Password: " not in shown:
        shown += os.read(terminal, 100)
    os.write(terminal, keys)
    try:
        while os.read(terminal, 1000):
            pass
    except OSError:
        pass  # it has ended
    assert os.waitstatus_to_exitcode(os.waitpid(child, 0)[1]) == expected
END

# What a killed run had in its folder goes with the next one, unless its process lives.
export TMPDIR=$work/tmp
mkdir -p "$TMPDIR"/pellumo-{killed,living}/inner "$TMPDIR/pellumo-of-others"
touch "$TMPDIR/pellumo-killed/inner/password"
flock "$TMPDIR/pellumo-living" "$program" "$sample" >"$work/out" 2>"$work/err" || fail 'a run ends'
[ "$(ls "$TMPDIR" | paste -sd ' ')" = 'pellumo-living pellumo-of-others' ] || fail "$(ls "$TMPDIR")"

finish
