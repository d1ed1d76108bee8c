#!/usr/bin/env bash
# The plug-in sees of the host pellumo/api/ alone. Prints every include that says otherwise; those of
# tests don't count.
set -euo pipefail
includes=$(grep -rn '#include "pellumo/' forms --include='*.cpp' --include='*.h' --include='*.inc' \
    --exclude='*_test.cpp' --exclude=testing.h)
! grep -v '#include "pellumo/api/' <<<"$includes"
