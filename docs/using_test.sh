#!/usr/bin/env bash
# Runs the examples of the README and the guide as they stand. In a `console` block "$ " starts a
# command and "> " goes on with it; the other lines are what it prints, errors included.
. pellumo/app/testing.sh

mkdir "$work/clone"
ln -s "$(readlink -f "$program")" "$work/clone/run"
ln -s "$PWD/resources" "$work/clone/resources"

runExample()
{
    [ -n "$command" ] || return 0
    (cd "$work/clone" && bash -c "$command") >"$work/printed" 2>&1 </dev/null
    printf '%s' "$shown" | diff - "$work/printed" >"$work/out" 2>"$work/err" || fail "$command"
    command='' shown=''
}

for guide in README.md docs/using.md; do
    sed -n '/^```console$/,/^```$/p' "$guide" >"$work/examples"
    [ -s "$work/examples" ] || fail "$guide has no examples"
    command='' shown=''
    while IFS= read -r line; do
        case $line in
        '```'*) runExample ;;
        '$ '*) runExample; command=${line:2} ;;
        '> '*) command+=$'\n'${line:2} ;;
        *) shown+=$line$'\n' ;;
        esac
    done <"$work/examples"
done

for word in $("$program" --help | sed -n 's/^  \([a-z][^ ]*\) .*/\1/p'); do
    grep -q "\`$word[ \`]" docs/using.md || fail "the guide does not tell '$word'"
done

finish
