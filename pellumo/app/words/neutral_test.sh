#!/usr/bin/env bash
. pellumo/app/testing.sh

# A box may allow a neutral state and have no value for it, or an empty one. It can be checked, too. One that nobody has
# answered is checked by the first press, and comes to its neutral state behind the cleared one.
box() { echo "<field name='$1' w='90pt' h='20pt'><ui><checkButton allowNeutral='1'/></ui><items><text>yes</text><text>no</text>${2-}</items></field>"; }
cat >"$work/box.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.6/"><subform name="f" layout="tb">
  <pageSet><pageArea name="P"><contentArea w="300pt" h="300pt"/><medium short="300pt" long="300pt"/></pageArea></pageSet>
  $(box two)$(box empty '<text/>')
  $(box asked '<text>maybe</text>')$(box again '<text>maybe</text>')</subform></template></xfa>
END
for option in --dynamic --needs-rendering; do
    resources/test-forms/xfa/to_pdf.py "$work/box.xdp" "$work/box.pdf" $option
    "$program" "$work/box.pdf" press 'f[0].two[0]' press 'f[0].empty[0]' press 'f[0].empty[0]' \
        press 'f[0].asked[0]' press 'f[0].again[0]' press 'f[0].again[0]' press 'f[0].again[0]' fields \
        >"$work/out" 2>"$work/err"
    got=$(sort -r "$work/out" | sed -n 's/^f.0..[a-z]*.0.	checkbox	//p' | paste -sd ' ')
    [ "$got" = 'yes no yes maybe' ] || fail "$option: '$got'"
done
finish
