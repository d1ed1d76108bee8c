#!/usr/bin/env bash
# XFA forms keep what was entered where files, data and paper part from each other.
. pellumo/app/testing.sh
. pellumo/app/xfa_testing.sh

# Data that can't be meant for the form leave it as it is; an empty record empties it.
form person "<field name='who'/><field name='given-name'/>" '<who>Ann</who><unbound/>'
while IFS='	' read -r content who; do
    echo "$content" >"$work/data.xml"
    if [ "$who" = refused ]; then
        expect 1 'holds no data for the form' "$work/person.pdf" import "$work/data.xml"
    else
        expect 0 "^f\[0\].who\[0\]	text	$who\$" "$work/person.pdf" import "$work/data.xml" fields
    fi
done <<END
<html><body><who>x</who></body></html>	refused
<f><other>x</other></f>	refused
<f><unbound>x</unbound></f>	
<f><given-name>x</given-name></f>	
<g><who>Joe</who></g>	Joe
<f who='Jane'/>	Jane
<f/>	
END

finish
