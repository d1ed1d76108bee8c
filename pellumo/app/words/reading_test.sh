#!/usr/bin/env bash
. pellumo/app/testing.sh

# Forms as they come: names in any script, damaged fields beside good ones, and a form in a circle.
expect 0 '^person.имя	text	Анна Ковалёва$' "$forms/reportlab.pdf" fields
expect 0 '^typed	text	two$' "$forms/no-type.pdf" fields
expect 0 '^typed	text	three$' "$forms/no-type.pdf" type typed three fields
expect 0 '' "$forms/loop.pdf" fields
grep -q 'not in a proper order' "$work/err" || fail 'the circle is not told of'

# Without a file it is the sample.
expect 0 '^country	dropdown	Australia$'

finish
