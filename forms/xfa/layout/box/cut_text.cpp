/*
 * Keeps a paragraph looking the same when its lines are divided between two texts. The upper part
 * may need its last line stretched, which IsLineStretchedAt tells and StretchLastLine does; the
 * lower part needs attributes that don't make it look like a new paragraph.
 */
#include "forms/xfa/layout/box/cut_text.h"

#include "forms/engine/text/attr/text_attr.h"
#include "forms/engine/text/model/range.h"

using Align = xqTextAttr::HorizontalAlign;

xqTextAttr GetContinuedParagraphAttr(const xqTextAttr& whole)
{
    const auto lengthOf = [&](xqTextAttr::MeasureId id) {
        return whole.hasMeasure(id) ? whole.resolveMeasure(whole.getMeasure(id)) : xqMeasurement();
    };
    xqTextAttr attr;
    attr.setMeasure(xqTextAttr::SpaceBefore, xqMeasurement());
    attr.setMeasure(xqTextAttr::TextIndent, xqMeasurement());
    // With a hanging indent, lines after the first stand further right. A left margin of 10 and an
    // indent of -20 give 10 + 20 = 30.
    if (const xqMeasurement indent = lengthOf(xqTextAttr::TextIndent); indent < xqMeasurement())
        attr.setMeasure(xqTextAttr::MarginLeft, lengthOf(xqTextAttr::MarginLeft) - indent);
    return attr;
}

bool IsLineStretchedAt(const xqTextPosnBase& end)
{
    // Only a cut between two characters of a line counts. At a mark, a line feed or the text's
    // end, the line is a last one, which justified text doesn't stretch.
    char32_t before = 0, after = 0;
    return end.peekPrev(0, &before) == TextItemKind::text
        && end.peekNext(0, &after) == TextItemKind::text && before != U'\n' && after != U'\n'
        && end.getAttrAtOrDefault(TextLookup::following).getHorizontalAlign() == Align::justify;
}

void StretchLastLine(xqTextStream& text)
{
    xqTextPosnBase start(&text, textEnd);
    TextItemKind before;
    char32_t character = 0; // of old texts' marks, too
    while ((before = start.peekPrev(TextStep::overNested, &character)) != TextItemKind::end
        && before != TextItemKind::paragraph && character != U'\n')
        start.prev(TextStep::overNested);

    // Lines that end by themselves keep their spaces, in a paragraph of their own.
    if (before == TextItemKind::text && character == U'\n') {
        // Read before the line feed is deleted and the paragraph parted.
        const xqTextAttr attr
            = GetContinuedParagraphAttr(start.getAttrAtOrDefault(TextLookup::following));
        start.deleteBackward();
        xqTextAttr close;
        close.setMeasure(xqTextAttr::SpaceAfter, xqMeasurement());
        xqTextRange(&text, start.getIndex(), start.getIndex()).setTextAttr(close);
        start.insertParagraph();
        xqTextRange(&text, textEnd).setTextAttr(attr);
    }
    xqTextAttr stretched;
    stretched.setHorizontalAlign(Align::justifyAll);
    xqTextRange(&text, textEnd).setTextAttr(stretched);
}
