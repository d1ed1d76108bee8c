#!/usr/bin/python3
"""Writes lookups.ttf, which has every kind of lookup in every format. Needs fontTools.

The letters are bases, the capitals ligatures and the digits marks."""
import string
from fontTools.feaLib.builder import addOpenTypeFeaturesFromString
from fontTools.fontBuilder import FontBuilder
from fontTools.ttLib.tables import otTables
from fontTools.pens.ttGlyphPen import TTGlyphPen


def contexts(verb, first, second):
    """The compiler takes the smallest format: these rules suit one each, chained and not."""
    text = ""
    for chained, (before, after) in enumerate((("", ""), ("x", "y"))):
        rule = f"{verb} {before} %s' lookup {first} %s' lookup {second} {after};"
        sets = ["[a b]", "[c d]", "[e f]"]
        for form, pairs in enumerate((
                [("a", "b"), ("a", "c"), ("b", "a"), ("c", "c")],
                [(p, q) for p in sets for q in sets if p != q],
                [("[a b c]", "[b c d]")]), 1):
            tag = f"{verb[0]}c{chained}{form}"
            text += f"feature {tag} {{ {' '.join(rule % pair for pair in pairs)} }} {tag};\n"
    return text


FEATURES = """
languagesystem DFLT dflt; languagesystem latn dflt; languagesystem latn TRK;
markClass [m1 m2] <anchor 10 500> @ABOVE; markClass m3 <anchor 20 -30 contourpoint 1> @BELOW;
table GDEF { GlyphClassDef [a-z], [A-Z], [m1 m2 m3], ; } GDEF;
lookup shift { sub [a-f] by [g-l]; } shift;
lookup split { sub a by p q r; sub b by s t; } split;
lookup join { sub a b by A; } join;
lookup move { pos [a-f] <5 7 11 0>; } move;
feature sng1 { lookup shift; } sng1;
feature sng2 { sub [a b c] by [z m q]; script latn; language TRK exclude_dflt; sub a by t; } sng2;
feature mult { lookup split; sub c by NULL; } mult;
feature alts { sub a from [u v w]; } alts;
feature ligs { lookupflag IgnoreMarks; sub a b c by B; sub a b by A; } ligs;
feature sets { lookupflag UseMarkFilteringSet [m1]; sub a b by C; } sets;
feature clss { lookupflag MarkAttachmentType [m3]; sub a b by D; } clss;
feature nobs { lookupflag IgnoreBaseGlyphs IgnoreLigatures; sub m1 m2 by m3; } nobs;
feature rvrs { rsub [a x] a' [b c] by b; } rvrs;
feature grow { sub a' lookup split b' lookup shift c' lookup shift; } grow;
feature shrk { sub a' lookup join b' lookup shift c' d'; } shrk;
feature pos1 { lookup move; } pos1;
feature pos2 { pos a <1 2 3 0>; pos b <4 5 6 0>; } pos2;
feature par1 { lookupflag IgnoreMarks; pos a b -40; pos b <1 2 3 0> c <4 5 6 0>; pos c a 9; } par1;
feature par2 { pos [a b] [c d] -25; pos [c x] [a y] 35; } par2;
feature join { pos cursive a <anchor 0 10> <anchor 400 50>;
    pos cursive b <anchor 30 20> <anchor NULL>; } join;
feature mrks { pos base [a b] <anchor 250 700> mark @ABOVE <anchor 240 0> mark @BELOW;
    pos ligature A <anchor 100 650> mark @ABOVE ligComponent <anchor 350 660> mark @ABOVE;
    pos mark m1 <anchor 15 640> mark @ABOVE; } mrks;
""" + contexts("sub", "shift", "shift") + contexts("pos", "move", "move")

characters = {ord(c): c for c in string.ascii_letters} | {ord(d): "m" + d for d in "123"}
glyphs = [".notdef"] + list(characters.values())
builder = FontBuilder(1000)
builder.setupGlyphOrder(glyphs)
builder.setupCharacterMap(characters)
builder.setupGlyf({name: TTGlyphPen(None).glyph() for name in glyphs})
builder.setupHorizontalMetrics({name: (0 if name[1:].isdigit() else 500, 0) for name in glyphs})
builder.setupHorizontalHeader()
addOpenTypeFeaturesFromString(builder.font, FEATURES)

# The compiler writes neither plain positioning contexts nor, for so small a font, extensions.
for lookup in builder.font["GPOS"].table.LookupList.Lookup:
    chained = lookup.SubTable[0]
    if lookup.LookupType == 8 and chained.Format == 3 and not chained.BacktrackCoverage:
        plain = otTables.ContextPos()
        plain.Format, plain.Coverage = 3, chained.InputCoverage
        plain.PosLookupRecord = chained.PosLookupRecord
        lookup.LookupType, lookup.SubTable = 7, [plain]
for table, kind, number in ("GSUB", otTables.ExtensionSubst, 7), ("GPOS", otTables.ExtensionPos, 9):
    lookup = builder.font[table].table.LookupList.Lookup[0]
    extension = kind()
    extension.Format, extension.ExtSubTable = 1, lookup.SubTable[0]
    lookup.LookupType, lookup.SubTable = number, [extension]
builder.save("lookups.ttf")
