#!/usr/bin/env bash
# Drives the program as a person would: program_test.sh PROGRAM
set -uo pipefail
program=$1
failures=0

# expect STATUS COMMAND...
expect()
{
    local status=$1
    shift
    "$@" >/dev/null 2>&1
    local got=$?
    [ "$got" -eq "$status" ] || { echo "$*: exit $got instead of $status"; failures=$((failures + 1)); }
}

expect 2 "$program" --nonsense

exit "$failures"
