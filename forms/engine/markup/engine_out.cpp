/*
 * Writes attributed text as markup of control words, whose spelling comes from table_. A walk
 * starts with begin, spans open and close groups, and applyAttr writes only what differs from
 * current_, the attributes in force at this point of the output. Text passes through escapeText
 * before it is added. The format methods return their markup instead of writing it, and fall back
 * on current_ for what hasn't changed. getResult closes the groups that are still open.
 */
#include "forms/engine/markup/engine_out.h"

namespace {

constexpr std::int32_t twentieths = 20;

// "\'8a9f" becomes "\'8a\'9f". Answers how many characters that stands for.
std::size_t splitIntoBytes(xqString& fallback)
{
    // The first byte takes four characters, so the next one starts at 4, and each insertion
    // completes another four. A lone last digit gets a 0 in front: "\'8a9" becomes "\'8a\'09". A
    // fallback of up to four characters, such as "?", counts as one.
    std::size_t count = 1;
    for (std::size_t at = 4; at < fallback.length(); at += 4, ++count)
        fallback.replace(at + 1 == fallback.length() ? "\\'0" : "\\'", at, 0);
    return count;
}

// The token at the value's place; none beyond the list.
template <class Value> MarkupToken tokenOf(Value value, std::initializer_list<MarkupToken> tokens)
{
    // The lists depend on the numeric order of the enumerations, so a new or moved value there
    // needs the same change in the lists.
    const auto index = static_cast<std::size_t>(value);
    return index < tokens.size() ? std::data(tokens)[index] : 0;
}

}

void xqMarkupEngineOut::begin()
{
    // Only the outermost walk clears the state; one nested in it adds to the same output.
    if (walkDepth_++ > 0)
        return;
    current_.init(false);
    output_.clear();
    groupDepth_ = 0;
}

const xqString& xqMarkupEngineOut::getResult()
{
    // Each endSpan lowers groupDepth_, which ends the loop and leaves nothing for a second call to
    // close.
    while (!output_.isEmpty() && groupDepth_ > 0)
        endSpan();
    return output_;
}

void xqMarkupEngineOut::beginSpan()
{
    // Without groups the depth stays 0, so the matching endSpan writes nothing either.
    if (!table_.getSyntax().supportsGroups)
        return;
    output_.appendChar(table_.getSyntax().groupOpen);
    ++groupDepth_;
}

void xqMarkupEngineOut::endSpan()
{
    if (groupDepth_ == 0)
        return;
    output_.appendChar(table_.getSyntax().groupClose);
    --groupDepth_;
}

xqString xqMarkupEngineOut::escapeText(const xqString& text)
{
    const xqMarkupAttr::Syntax& syntax = table_.getSyntax();
    xqString escaped;
    std::size_t skipCount = 1;
    const auto appendUnit = [&](char32_t unit, xqString fallback) {
        if (const std::size_t count = splitIntoBytes(fallback);
            std::exchange(skipCount, count) != count)
            escaped.append("\\uc").append(std::to_string(count));
        escaped.append("\\u").append(std::to_string(unit)).append(fallback);
    };
    for (std::size_t index = 0; index < text.length();) {
        const char32_t c = text.nextCodePoint(index);
        const auto byte = static_cast<char>(c);
        if (c > 0xFFFF) {
            // What doesn't fit 16 bits is written as a surrogate pair, each half with its own
            // fallback. 0xD7C0 is 0xD800 less 0x10000 >> 10. U+1F600 gives 0xD7C0 + 0x7D = 0xD83D
            // and 0xDC00 + 0x200 = 0xDE00, written as 55357 and 56832.
            appendUnit(0xD7C0 + (c >> 10), "?"_xq);
            appendUnit(0xDC00 + (c & 0x3FF), "?"_xq);
        } else if (c >= 127) {
            appendUnit(c, charToMarkup(c));
        } else if (c == U'\n' || c == U'\t') {
            // These two have tokens of their own, so they must be caught before the other control
            // characters.
            escaped.append(table_.getText(c == U'\n' ? Token::lineBreak : Token::tab));
        } else if (c < 31) {
            escaped.append(charToMarkup(c));
        } else {
            // The code is below 127 here, so the byte holds all of it. A backslash is escaped in
            // any syntax, the group characters only where they have a meaning.
            const bool isGroupCharacter
                = syntax.supportsGroups && (byte == syntax.groupOpen || byte == syntax.groupClose);
            escaped.append(byte == '\\' || isGroupCharacter ? "\\" : "").appendChar(byte);
        }
    }
    return escaped;
}

void xqMarkupEngineOut::insertText(const xqString& text)
{
    output_.append(preMarkup()).append(midMarkup()).append(postMarkup());
    const bool isGrouped = groupsTextRuns();
    output_.append(isGrouped ? "{" : "").append(escapeText(text)).append(isGrouped ? "}" : "");
}

void xqMarkupEngineOut::insertParagraph(char32_t)
{
    output_.append(preMarkup()).append(table_.getText(Token::paragraphEnd));
    output_.append(midMarkup()).append(postMarkup());
}

void xqMarkupEngineOut::applyAttr(const xqTextAttr& attr)
{
    // The formats below need the old current_: they take unchanged values from it, and
    // indentFormat asks it whether the first line hung out before. Bringing it up to date first
    // would lose that.
    xqTextAttr changes = attr;
    changes.subtract(current_);
    if (table_.getSyntax().hasParagraphFormats) {
        output_.append(indentFormat(changes)).append(alignFormat(changes));
        output_.append(extraParagraphFormat(changes)).append(tabFormat(changes));
    }
    output_.append(fontFormat(changes)).append(charFormat(changes));
    current_.applyChanges(attr);
    if (!attr.hasTypeface())
        current_.setTypefaceEmpty(false);
}

xqString xqMarkupEngineOut::formatMeasure(
    MarkupToken id, const xqMeasurement& length, std::int32_t scale) const
{
    if (table_.getText(id).isEmpty())
        return {};
    // Points are held in thousandths, so dividing by 1000 leaves the scale as units per point: 36
    // points are 36000, and 36000 * 20 / 1000 = 720 twentieths. A measure whose token has no text
    // is left out altogether.
    const xqMeasurement points(MeasureUnit::point, length.getValueIn(MeasureUnit::point));
    const std::int64_t number = ScaleMeasurementByRatio(points, scale, 1000).getValue();
    return ConcatStrings(table_.getText(id), std::to_string(number))
        .appendChar(table_.getSyntax().suffix);
}

// One that hasn't changed is not among the changes.
const xqMeasurement& xqMarkupEngineOut::getFontSize(const xqTextAttr& changes) const
{
    return changes.hasSize() ? changes.getSize() : current_.getSize();
}

xqMeasurement xqMarkupEngineOut::resolve(const xqTextAttr& changes, xqTextAttr::MeasureId id) const
{
    const xqTextAttr& attr = changes.hasMeasure(id) ? changes : current_;
    if (!attr.hasMeasure(id))
        return {};
    const xqTextMeasure& measure = attr.getMeasure(id);
    // A relative measure follows the new font size if that changes too. One that is set in neither
    // place counts as zero.
    return measure.isRelative() ? ScaleMeasurement(getFontSize(changes), measure.ratio)
                                : measure.length;
}

xqString xqMarkupEngineOut::indentFormat(const xqTextAttr& changes)
{
    xqString text;
    const auto write = [&](MarkupToken token, xqTextAttr::MeasureId id) {
        if (changes.hasMeasure(id))
            text.append(formatMeasure(token, resolve(changes, id), twentieths));
    };
    write(Token::textIndent, xqTextAttr::TextIndent);
    // Here a first line that hangs out does so of the margin, which so depends on both.
    const xqMeasurement hang = std::min(resolve(changes, xqTextAttr::TextIndent), xqMeasurement());
    // With a margin of 36 points and an indent of -18, the margin is written as 36 + 18 = 54. If
    // the indent then goes back to 0, the margin must be written again as 36, even though it
    // hasn't changed itself.
    const bool hungBefore = resolve(current_, xqTextAttr::TextIndent).getValue() < 0;
    if (changes.hasMeasure(xqTextAttr::MarginLeft)
        || (changes.hasMeasure(xqTextAttr::TextIndent) && (hang.getValue() < 0 || hungBefore)))
        text.append(formatMeasure(
            Token::marginLeft, resolve(changes, xqTextAttr::MarginLeft) - hang, twentieths));
    write(Token::marginRight, xqTextAttr::MarginRight);
    write(Token::spaceBefore, xqTextAttr::SpaceBefore);
    write(Token::spaceAfter, xqTextAttr::SpaceAfter);
    return text;
}

xqString xqMarkupEngineOut::alignFormat(const xqTextAttr& changes)
{
    using namespace Token;
    return ConcatStrings(table_.getText(tokenOf(changes.getHorizontalAlign(),
                             {0, alignLeft, alignCenter, alignRight, justify, justifyAll})),
        table_.getText(
            tokenOf(changes.getVerticalAlign(), {0, alignTop, alignMiddle, alignBottom})));
}

xqString xqMarkupEngineOut::tabFormat(const xqTextAttr& changes)
{
    using namespace Token;
    if (!changes.hasTabs())
        return {};
    const xqTextTabList& tabs = changes.getTabs();
    xqString text = formatMeasure(tabInterval, tabs.getDefaultStop().getPosition(), twentieths);
    // The alignment goes before the position it belongs to. The last two places in the list share
    // the tokens for left and right.
    for (const xqTextTab& stop : tabs.getStops()) {
        text.append(table_.getText(tokenOf(
            stop.getAlignment(), {tabLeft, tabCenter, tabRight, tabDecimal, tabLeft, tabRight})));
        text.append(formatMeasure(tabStop, stop.getPosition(), twentieths));
    }
    return text;
}

xqString xqMarkupEngineOut::fontName(const xqTextAttr& changes)
{
    return (changes.hasTypeface() ? changes : GetScratchTextAttr(true)).getTypeface();
}

xqString xqMarkupEngineOut::fontFormat(const xqTextAttr& changes)
{
    xqString text = changes.hasTypeface() ? fontName(changes) : xqString();
    if (changes.hasSize())
        text.append(
            formatMeasure(Token::fontSize, changes.getSize(), table_.getSyntax().sizeScale));
    return text;
}

xqString xqMarkupEngineOut::underlineFormat(const xqTextAttr& changes)
{
    switch (changes.getUnderline()) {
    case TextLineCode::absent:
        return {};
    case TextLineCode::single:
        return table_.getText(Token::underline);
    case TextLineCode::singleWords:
        return table_.getText(Token::underlineWords);
    case TextLineCode::twice:
        return table_.getText(Token::underlineDouble);
    case TextLineCode::twiceWords:
        return table_.getText(Token::underlineDoubleWords);
    default:
        // Any other code ends the underline, so a new kind of line needs a case of its own to be
        // written.
        return table_.getText(Token::underlineEnd);
    }
}

xqString xqMarkupEngineOut::charFormat(const xqTextAttr& changes)
{
    using namespace Token;
    xqString text = underlineFormat(changes);
    if (changes.hasWeight())
        text.append(table_.getText(changes.getWeight() < xqTextAttr::boldWeight ? boldEnd : bold));
    if (changes.hasItalic())
        text.append(table_.getText(changes.isItalic() ? italic : italicEnd));
    // Only a single line is written as such; the other codes that are present end the line.
    if (const std::uint32_t code = changes.getLineThrough(); code != TextLineCode::absent)
        text.append(table_.getText(code == TextLineCode::single ? lineThrough : lineThroughEnd));
    if (changes.hasBaselineShift()) {
        const xqTextValue& shift = changes.getBaselineShift();
        // The direction is in the token, so the distance loses its sign. A shift relative to the
        // font size uses the new size if that is among the changes.
        xqMeasurement distance = shift.resolveBaselineShift({}, getFontSize(changes));
        distance.makeAbsolute();
        text.append(formatMeasure(
            shift.isDownward() ? shiftDown : shiftUp, distance, table_.getSyntax().sizeScale));
    }
    if (changes.hasColour())
        text.append(colourRef(changes.getColour()));
    return text;
}
