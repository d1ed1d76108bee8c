#!/usr/bin/env bash
# The plug-in sees of the host pellumo/api/ alone, and no include goes from a folder of forms/ to one
# that stands above it here. Folders of one line may include each other. Prints every include that says
# otherwise; those of tests don't count.
set -euo pipefail
folders='
plugin
tools
document/xfa_scripts
document/actions
document/xfa_services
document/workflow
document/scripts
document/formdata
document/pageview
document/xfa_form
document/xfa_output
document/datafiles
document/net
fields
xfa/layout
xfa/form
xfa/config
xfa/data xfa/xmp
xfa/template
xfa/dom xfa/security
engine host package util'
grep -rn '#include "' forms --include='*.cpp' --include='*.h' --include='*.inc' \
    --exclude='*_test.cpp' --exclude=testing.h | awk -F '"' -v folders="$folders" '
    BEGIN {
        lines = split(folders, line, "\n")
        for (i = 1; i <= lines; i++) {
            names = split(line[i], name, " ")
            for (j = 1; j <= names; j++)
                heights[name[j]] = lines - i
        }
    }
    function heightOf(path,   parts, folder) {
        split(path, parts, "/")
        folder = parts[2]
        if (!(folder in heights))
            folder = folder "/" parts[3]
        if (!(folder in heights)) {
            print path "  <- in no folder that stands in the list"
            found = 1
            return 0
        }
        return heights[folder]
    }
    function report(what) { print $0 "  <- " what; found = 1 }
    $2 ~ /^pellumo\// && $2 !~ /^pellumo\/api\// { report("behind the border") }
    $2 ~ /^forms\// && heightOf($2) > heightOf($1) { report("goes up") }
    END { exit found }'
