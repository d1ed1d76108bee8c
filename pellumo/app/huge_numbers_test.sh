#!/usr/bin/env bash
. pellumo/app/testing.sh

# A form is filled in whatever sizes and places it names: the sanitizers end the program at an overflow.
# fill MEDIABOX WIDGET FONT
fill()
{
    local widget="/Subtype /Widget /P 3 0 R /Rect [10 10 190 40] /MK <</BC [0]>> $2"
    cat >"$work/huge.pdf" <<END
%PDF-1.7
1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields 4 0 R /DA (/F 12 Tf 0 g)
    /DR <</Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Helvetica $3>> >> >> >> >> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [$1] /Annots [$annotation 0 R]>> endobj
4 0 obj [$annotation 0 R] endobj
5 0 obj <<$widget /T (a) /FT /Tx>> endobj
6 0 obj <<$widget /T (a) /FT /Ch /Opt [(a) (b)]>> endobj
7 0 obj <<$widget /T (a) /FT /Ch /Opt [(a) (b)] /Ff 131072>> endobj
trailer <</Root 1 0 R>>
END
    expect 0 '^a	.*	b$' "$work/huge.pdf" $word a b fields save "$work/saved.pdf"
}

for way in '5 type' '6 choose' '7 choose'; do
    read -r annotation word <<<"$way"
    fill '-99999 -99999 99999 99999' '/Rect [-20000 10 20000 30]' ''
    fill '0 0 200 200' '/DA (/F 2147483647 Tf 99999 Tc 99999 TL 0 g)' \
        '/Encoding <</Differences [2147483647 /a /b]>>'
    fill '0 0 200 200' '/BS <</S /B /W 2147483647>> /MK <</BC [0] /BG [-99999]>>' \
        '/FirstChar -2147483648 /Widths [99999] /FontDescriptor <</FontBBox [0 -99999 9 99999]>>'
done

finish
