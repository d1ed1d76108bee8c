/*
 * Picks a place, a range that starts there and one edit, so that a test can put a tree of streams
 * through many edits in a row. Each draw goes through `pick`, which thus decides the whole edit.
 * The range may be empty or reach past the end of the text.
 */
#pragma once

#include "forms/engine/text/model/testing.h"
#include "forms/engine/text/styles/embed.h"

// For tests: makes one of all the edits that there are. `pick(n)` answers a number below n.
template <class Pick> void editAtRandom(xqTextStream& whole, Pick pick)
{
    // Through any of the streams around the place.
    xqTextPosnBase place(&whole, pick(whole.getCharCount() + 1));
    // Goes one level further in whenever pick(4) gives 0, and stops where there is no nested
    // stream to enter.
    while (pick(4) == 0 && place.enterNested(place)) { }
    if (xqTextField* field = pick(8) == 0 ? place.nextField(true) : nullptr)
        place.attachAt(field, pick(field->getCharCount() + 1));
    xqTextRange range(
        place.getStream(), place.getIndex(), place.getIndex() + pick(pick(3) ? 6 : 40));

    constexpr const char* texts[] = {"x", "some words ", "¶", "one¶two", "a\nb", "e\u0301", "\t"};
    switch (pick(18)) {
    case 0:
        return place.insertParagraph();
    case 1:
    case 2:
        return range.deleteText(pick(4) == 0);
    case 3:
        return range.replaceText(marked(texts[pick(std::size(texts))]));
    case 4:
        return range.setTextAttr(
            weighted(pick(2) ? xqTextAttr::boldWeight : xqTextAttr::normalWeight));
    case 5:
        return range.setTextAttr(aligned(static_cast<xqTextAttr::HorizontalAlign>(1 + pick(4))));
    case 6:
        return (void)range.wrapInStyle(linkTo(pick(2) ? "here" : "there"));
    case 7:
        return (void)(pick(2) ? range.wrapInStyle(xqStyleOrderedList())
                              : range.wrapInStyle(xqStyleUnorderedList()));
    case 8:
        return (void)(pick(3) ? range.increaseIndent() : range.decreaseIndent());
    case 9: {
        // The source is the tree that is being edited, and `place` may lie inside the part that is
        // inserted, so this puts a stream into itself.
        const std::size_t from = pick(whole.getCharCount() + 1);
        return place.getStream()->insertStream(place, whole, 0, from, from + pick(20));
    }
    case 10: {
        xqTextField field;
        field.setText(pick(2) ? "value" : "");
        field.setReserveSpace({MeasureUnit::point, pick(2) ? 9000 : 0});
        return (void)place.insertField(field);
    }
    case 11:
        return (void)place.insertEmbed(xqTextDispReserve({MeasureUnit::point, 5000}));
    case 12:
        return place.getStream()->splitNested(place, range.getLength());
    case 13: {
        xqStyleHeading heading(1);
        xqStyleAnchor link = linkTo("here");
        // The cast gives both arms one type, as neither style is a base of the other.
        xqTextNestedStream& style = pick(4) ? static_cast<xqTextNestedStream&>(link) : heading;
        style.setText(marked(texts[pick(std::size(texts))]));
        return place.insertNested(style);
    }
    // Four of the 18 draws, 14 to 17, come here, so inserting text is the most frequent edit.
    default:
        return place.insertText(marked(texts[pick(std::size(texts))]));
    }
}
