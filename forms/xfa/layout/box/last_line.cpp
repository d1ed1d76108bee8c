/*
 * Steps back from the end of a text over blanks and items that are not text, and gives the caret's
 * rectangle at the last visible character, or nothing if there is none.
 */
#include "forms/xfa/layout/box/last_line.h"

#include "forms/engine/text/unicode/char_properties.h"

namespace {

bool isSpace(char32_t character)
{
    const xqCharProps properties = GetCharProperties(character);
    // The no-break space is tested by its code, beside the space class and forced line breaks.
    return character == 0xA0 || IsSpaceClass(properties)
        || LineBreakClassOf(properties) == xqLineBreakClass::BK;
}

}

std::optional<xqMeasureRect> FindLastXFALine(const xqTextDisplay& text, xqTextPosn end)
{
    char32_t character = 0;
    TextItemKind kind;
    do
        kind = end.prev(0, &character);
    while (kind != TextItemKind::end && (kind != TextItemKind::text || isSpace(character)));
    xqMeasureRect place;
    return kind != TextItemKind::end && text.getCaretRect(end, place, false) ? std::optional{place}
                                                                             : std::nullopt;
}
