/*
 * Converts between character indexes, which skip objects, and the stream's own indexes, which
 * count them, and edits or searches text by either. Both conversions rest on findObjects, and the
 * line searches share endsLine as their test for where a line stops. No state is kept between
 * calls. The functions that change a stream walk it by index, and each change leaves one element
 * at that index, so the walk can simply go on.
 */
#include "forms/fields/textedit/text/characters.h"

#include "forms/engine/text/model/items.h"
#include "forms/engine/text/model/range.h"
#include "forms/engine/text/unicode/char_properties.h"
#include "pellumo/api/ascii.h"

#include <algorithm>

namespace {

// The indexes, below the end, of the stream's elements that are no characters.
std::vector<std::size_t> findObjects(const xqTextStream& stream, std::size_t end)
{
    std::vector<std::size_t> objects;
    std::size_t index = 0;
    ForEachLeaf(stream, 0, end, [&](const xqTextStrItem& item) {
        const bool counts = item.is(TextItemKind::text) || item.is(TextItemKind::paragraph);
        // An item can hold several elements, and each one of an object gets its own index, in
        // rising order.
        for (std::size_t i = 0; !counts && i < item.getCount(); ++i)
            objects.push_back(index + i);
        index += item.getCount();
    });
    return objects;
}

bool changesDigits(char32_t zero)
{
    return zero != 0 && zero != U'0';
}

void replaceAt(xqTextStream& stream, std::size_t index, std::size_t count, char32_t character)
{
    xqTextRange(&stream, index, index + count).replaceWithChar(character, true);
}

}

xqTextPosn PositionAtCharIndex(xqTextStream& stream, std::size_t index)
{
    index = std::min(index, stream.getCharCount());
    // The rising order matters, as each object passed moves the index on for the next test. With
    // objects at 1 and 3, character index 2 becomes 3 and stops there, ahead of the second object.
    for (const std::size_t object : findObjects(stream, textEnd))
        index += object < index;
    return xqTextPosn(&stream, index);
}

std::size_t CharIndexOf(const xqTextPosnBase& position)
{
    const std::size_t index = position.getIndex();
    // The reverse of PositionAtCharIndex: with objects at 1 and 3, stream index 3 has one object
    // below it and gives 2. A position that tests false gives 0, and its stream is not touched.
    return position ? index - findObjects(*position.getStream(), index).size() : 0;
}

CharAtCaret ReadCharAtCaret(xqTextPosnBase position)
{
    const auto isVariationSelector
        = [](char32_t c) { return (c >= 0xFE00 && c < 0xFE10) || (c >= 0xE0100 && c < 0xE01F0); };
    // The position is a copy, so reading on does not move the caller's. A following character is
    // reported only when it is a variation selector, which belongs to the one before it.
    const char32_t character = position.nextChar();
    const char32_t next = position.nextChar();
    return {character, isVariationSelector(next) ? next : U'\0'};
}

void TruncateAtCharIndex(xqTextStream& stream, std::size_t index)
{
    xqTextRange(&stream, PositionAtCharIndex(stream, index).getIndex()).deleteText();
}

void TruncateToChars(xqString& text, std::size_t count)
{
    std::size_t end = 0;
    // Steps over whole code points, so the cut never splits one. A count beyond the text keeps all
    // of it.
    for (; count > 0 && end < text.length(); --count)
        text.nextCodePoint(end);
    text.truncate(end);
}

void SubstituteDigits(xqString& text, char32_t zero)
{
    if (!changesDigits(zero) || std::ranges::none_of(text.view(), isASCIIDigit))
        return;
    xqString shown;
    for (std::size_t position = 0; position < text.length();) {
        const char32_t character = text.nextCodePoint(position);
        // With a zero of U+0660, "7" becomes U+0667.
        shown.appendCodePoint(isASCIIDigit(character) ? character - U'0' + zero : character);
    }
    text = shown;
}

void SubstituteStreamDigits(xqTextStream& stream, char32_t zero)
{
    // One character replaces one, so the length and the indexes ahead stay valid.
    for (std::size_t index = 0; changesDigits(zero) && index < stream.getCharCount(); ++index) {
        char32_t character = 0;
        xqTextPosnBase(&stream, index).peekNext(0, &character);
        if (isASCIIDigit(character))
            replaceAt(stream, index, 1, character - U'0' + zero);
    }
}

bool ContainsThai(const xqString& text)
{
    for (std::size_t position = 0; position < text.length();)
        if (const char32_t character = text.nextCodePoint(position);
            character >= 0xE01 && character <= 0xE5B)
            return true;
    return false;
}

namespace {

// Typed lines end with a mark, those of a value with a line feed.
bool endsLine(TextItemKind kind, char32_t character)
{
    // The end of the text counts as a line end too, which is what stops the loops below.
    return kind == TextItemKind::end || kind == TextItemKind::paragraph
        || (kind == TextItemKind::text && character == U'\n');
}

}

bool StartsRightToLeft(xqTextStream& stream, std::size_t start)
{
    using enum xqBidiClass;
    // Emoji and what else is newer than the tables, whose other fields say nothing.
    constexpr auto unknown = static_cast<xqCharProps>(xqLineBreakClass::AL);
    xqTextPosnBase position(&stream, start);
    char32_t character = 0;
    while (true) {
        const TextItemKind kind = position.next(0, &character);
        if (endsLine(kind, character))
            return false;
        if (kind != TextItemKind::text)
            continue;
        const xqCharProps properties = GetCharProperties(character);
        const xqBidiClass bidi = BidiClassOf(properties);
        // Digits, spaces and punctuation have no strong direction and are passed over, so "12 "
        // before a Hebrew letter still gives true. A line with no strong letter gives false.
        if (properties != unknown && (bidi == L || bidi == R || bidi == AL))
            return bidi != L;
    }
}

std::size_t FindLineEnd(xqTextStream& stream, std::size_t start)
{
    xqTextPosnBase position(&stream, start);
    char32_t character = 0;
    TextItemKind kind;
    do
        kind = position.next(0, &character);
    while (!endsLine(kind, character));
    return position.getIndex();
}

std::size_t FindLineStart(xqTextStream& stream, std::size_t index)
{
    xqTextPosnBase position(&stream, index);
    char32_t character = 0;
    std::size_t start;
    TextItemKind kind;
    do {
        // Noted before each step back, so that it still lies behind the break when the step
        // crosses one. In "a\nb", index 3 gives 2.
        start = position.getIndex();
        kind = position.prev(0, &character);
    } while (!endsLine(kind, character));
    return start;
}

void NormalizeStream(xqTextStream& stream, bool keepParagraphs, bool tabsToSpaces)
{
    for (std::size_t index = 0; index < stream.getCharCount(); ++index) {
        xqTextPosnBase position(&stream, index);
        char32_t character = 0, following = 0;
        const bool isMark = position.next(0, &character) == TextItemKind::paragraph;
        const bool isLineEnd = !isMark && (character == U'\r' || character == U'\n');
        const bool isPair = isLineEnd && character == U'\r'
            && position.peekNext(0, &following) == TextItemKind::text && following == U'\n';
        if (isLineEnd && keepParagraphs) {
            // The mark goes in behind the CR, at index + 1, which puts the LF of a pair at index +
            // 2. The LF is deleted first, because removing the CR would shift it. Without a pair
            // that range is empty.
            position.insertParagraph();
            xqTextRange(&stream, index + 2, index + 2 + isPair).deleteText(true);
            xqTextRange(&stream, index, index + 1).deleteText(true);
        } else if (isLineEnd || (isMark && !keepParagraphs)
            || (character == U'\t' && tabsToSpaces)) {
            replaceAt(stream, index, 1 + isPair, U' ');
        }
    }
}

void NormalizeTextBreaks(CAS::Text& text, bool keepReturns, bool tabsToSpaces)
{
    std::u16string_view units = text.units();
    if (!keepReturns) {
        constexpr std::u16string_view lineEnds = u"\r\n";
        // For text of nothing but breaks the search finds none, and the limit to the size leaves
        // an empty view. The next search then gives npos, and adding 1 wraps it to 0.
        units.remove_prefix(std::min(units.find_first_not_of(lineEnds), units.size()));
        units = units.substr(0, units.find_last_not_of(lineEnds) + 1);
    }
    std::u16string normal;
    for (char16_t before = 0; const char16_t unit : units) {
        // The LF of a CR LF is dropped since its CR has already written the break: "a\r\nb"
        // becomes "a\rb", but LF CR stays two breaks.
        if (std::exchange(before, unit) == u'\r' && unit == u'\n')
            continue;
        if (unit == u'\r' || unit == u'\n')
            normal += keepReturns ? u'\r' : u' ';
        else
            normal += unit == u'\t' && tabsToSpaces ? u' ' : unit;
    }
    if (normal != text.units())
        text.setFromUnicode(normal);
}
