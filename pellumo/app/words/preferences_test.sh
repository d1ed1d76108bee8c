#!/usr/bin/env bash
. pellumo/app/testing.sh

# The page's settings, and entries that were removed, hold in the next run.
expect 0 '' "$sample" menu Preferences set Auto-Complete Basic set focs off click OK
expect 0 '^false$' "$sample" script app.focusRect
for name in Jane Jack; do
    expect 0 '' "$sample" type name $name save "$work/a.pdf"
done
expect 0 '' "$sample" menu Preferences click acb1 set list Jane answer Yes click Delete click OK click Cancel
expect 0 '' "$sample" suggest name Ja
[ "$(cat "$work/out")" = Jack ] || fail 'not Jack alone is offered'

# What can't be written is no success.
XDG_CONFIG_HOME=$PWD/$sample/none "$program" "$sample" prefer FormsPrefs InlineAutoComplete true 2>"$work/err" &&
    fail 'a preference that is not kept counts as set'

finish
