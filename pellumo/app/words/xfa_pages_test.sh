#!/usr/bin/env bash
# The pages of XFA forms: what is on them in the window, on paper and in the written PDF.
. pellumo/app/testing.sh
xfa=$forms/xfa

# make NAME CONTENT [OPTION]: a form with that content, one below the other, on pages of 200 by 300
# points. `config` holds its configuration, if it has one of its own.
config=
make()
{
    cat >"$work/$1.xdp" <<END
<xfa>$config<template xmlns="http://www.xfa.org/schema/xfa-template/3.3/"><subform name="form"
layout="tb" locale="de_DE"><pageSet><pageArea name="P"><contentArea x="10pt" y="10pt" w="180pt"
h="280pt"/><medium stock="custom" short="200pt" long="300pt"/></pageArea></pageSet>$2</subform>
</template></xfa>
END
    python3 "$xfa/to_pdf.py" "$work/$1.xdp" "$work/$1.pdf" "${@:3}" || fail "$1.pdf is not made"
}

# pages FILE: the words on each page in their order, with a bar between pages.
pages()
{
    pdftotext -layout "$1" - | tr -s ' \n' ' ' | sed 's/ *\f */|/g; s/^ //; s/|$//'
}

font='<font typeface="DejaVu Sans" size="10pt"/>'
# text NAME: a draw that says its name.
text()
{
    echo "<draw w='170pt' h='20pt'>$font<value><text>$1</text></value></draw>"
}

# What an authoring program has laid out stands where it had put it.
ready="<draw w='170pt' h='20pt'><?renderCache.bounds 166000 16000 0 0 2000 2000 0 0?>\
<?renderCache.textRun 11 Ready words 0 2000 14000 0 0 0 \"DejaVu Sans\" 0 0 10000 none?>\
$font<value><text>Ready words</text></value></draw>"
for kind in --needs-rendering --dynamic; do
    make ready "$ready$(text other)" $kind
    expect 0 '^1	12,' "$work/ready.pdf" find 'Ready words' print "$work/paper.pdf"
    [ "$(pages "$work/paper.pdf")" = 'Ready words other' ] || fail "on paper: $(pages "$work/paper.pdf")"
done

finish
