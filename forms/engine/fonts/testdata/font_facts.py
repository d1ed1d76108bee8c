"""font_facts.py FILE INDEX TEXT: what fontTools reads in a font, a fact a line."""
import sys

from fontTools.pens.boundsPen import BoundsPen
from fontTools.ttLib import TTFont

font = TTFont(sys.argv[1], fontNumber=int(sys.argv[2]), lazy=True)
for name in (6, 1, 0):
    print(" ".join((font["name"].getDebugName(name) or "").split()))
em, hhea, head = font["head"].unitsPerEm, font["hhea"], font["head"]
print(*(units / em for units in (hhea.ascent, -hhea.descent, hhea.lineGap, head.xMin, head.yMax)))
glyphs = font.getGlyphSet()
for character in sys.argv[3]:
    glyph = font.getBestCmap()[ord(character)]
    pen = BoundsPen(glyphs)
    glyphs[glyph].draw(pen)
    print(font.getGlyphID(glyph), *(units / em for units in (font["hmtx"][glyph][0], *pen.bounds)))
