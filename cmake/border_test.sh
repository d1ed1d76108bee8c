#!/usr/bin/env bash
# The plug-in sees of the host pellumo/api/ alone, and none of its includes goes up a floor. Prints
# every include that says otherwise; those of tests don't count.
set -euo pipefail
grep -rn '#include "' forms --include='*.cpp' --include='*.h' --include='*.inc' \
    --exclude='*_test.cpp' --exclude=testing.h | awk -F '"' '
    function floorOf(path) {
        if (path ~ /^forms\/(host|util|engine|formcalc|package)\//)
            return 0 # the ground
        if (path ~ /^forms\/xfa\/(dom|template|data|config|form|layout)\//)
            return 1 # the models of XFA
        if (path ~ /^forms\/security\// && path !~ /^forms\/security\/(pki|script)\//)
            return 1
        if (path ~ /^forms\/(fields|appearance|barcode|autofill|ui\/textedit|ui\/kit|security\/pki)\//)
            return 2 # fields
        if (path ~ /^forms\/ui\//)
            return 4 # tools
        return path ~ /^forms\/plugin\// ? 5 : 3 # the roof, or the open form
    }
    function report(what) { print $0 "  <- " what; found = 1 }
    $2 ~ /^pellumo\// && $2 !~ /^pellumo\/api\// { report("behind the border") }
    $2 ~ /^forms\// && floorOf($2) > floorOf($1) { report("up a floor") }
    END { exit found }'
