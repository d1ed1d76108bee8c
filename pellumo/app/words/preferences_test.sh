#!/usr/bin/env bash
. pellumo/app/testing.sh

# The page's settings, and entries that were removed, hold in the next run.
expect 0 '' "$sample" menu Preferences set Auto-Complete Basic set focs off click OK
expect 0 '^false$' "$sample" script app.focusRect
# What a form's own script sets does not.
expect 0 '^true,RGB,1,0,0$' "$sample" script 'getField("clear").setAction("MouseUp",
    "app.focusRect = true; app.runtimeHighlightColor = [\"RGB\", 1, 0, 0]")' press clear \
    script '[app.focusRect, app.runtimeHighlightColor].join()'
expect 0 '^false,RGB,0' "$sample" script '[app.focusRect, app.runtimeHighlightColor].join()'
for name in Jane Jack; do
    expect 0 '' "$sample" type name $name save "$work/a.pdf"
done
expect 0 '' "$sample" menu Preferences click acb1 set list Jane answer Yes click Delete click OK click Cancel
expect 0 '' "$sample" suggest name Ja
[ "$(cat "$work/out")" = Jack ] || fail 'not Jack alone is offered'

# Where nothing can be kept, that is told once, and only when something was to be kept.
cp "$sample" "$work/day.pdf"
(
    export XDG_CONFIG_HOME=$PWD/$sample/none XDG_DATA_HOME=$PWD/$sample/none
    "$program" "$sample" fields
    echo start >&2
    "$program" "$work/day.pdf" menu 'Distribute Form...' click Continue set name Jane set mail jane@example.org \
        set to ann@example.org click Distribute
) >"$work/out" 2>"$work/err"
[ "$(head -1 "$work/err")" = start ] || fail 'a folder is missed that nobody needs'
for told in 'cannot write' 'list of distributed forms'; do
    [ "$(grep -c "$told" "$work/err")" -eq 1 ] || fail "'$told' is not told once"
done

# What can't be written is no success.
for words in 'prefer FormsPrefs InlineAutoComplete true' 'menu Preferences set focs off click OK'; do
    XDG_CONFIG_HOME=$PWD/$sample/none "$program" "$sample" $words 2>"$work/err" &&
        fail 'a preference that is not kept counts as set'
done

finish
