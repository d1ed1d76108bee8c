/*
 * Translates the CSS of rich text into text attributes, with the lookups needed to write them
 * back. `forEachProperty` cuts a style into names and values, and `applyProperty` takes a
 * property's id with its value and changes an attribute set. The small lists at the top pair
 * keyword ids with attribute values and are read both ways, by `findValue` and by `findKeyword`.
 * Values that can't be used mostly leave the attributes as they were, though some properties fall
 * back on a default instead.
 */
#include "forms/engine/markup/xhtml_dialect.h"

#include <cstdlib>

namespace XHTML {

namespace {

// clang-format off
constexpr Keyword directionRows[] = {{228, 1}, {229, 2}};
// The second numbers are cast straight to `HorizontalAlign`, so they must agree with that enum.
constexpr Keyword horizontalRows[]
    = {{left, 1}, {center, 2}, {right, 3}, {133, 4}, {134, 5}, {138, 7}, {139, 8}, {140, 9}};
// These are cast to `VerticalAlign` in the same way.
constexpr Keyword verticalRows[] = {{142, 1}, {143, 2}, {144, 3}};
// No row has the value 0, which `applyProperty` sets for any other word.
constexpr Keyword digitRows[] = {{224, 1}, {225, 2}};
constexpr Keyword ligatureRows[] = {{231, 0}, {232, 1}};
// The 2 that opens the last row is the id of "all", not a level.
constexpr Keyword hyphenationRows[] = {{237, 1}, {normal, 2}, {2, 3}};
// `left` and `right` are the ids that alignment uses too; the property decides which list they are
// looked up in.
constexpr Keyword pageBreakRows[]
    = {{248, 0}, {automatic, 1}, {246, 2}, {247, 3}, {left, 4}, {right, 5}};
// Where keywords share a value, the first row is the one `findKeyword` returns, so the order
// decides the spelling: 23 becomes 191, "lower-alpha", although 194, "lower-latin", is read as 23
// too.
constexpr Keyword listFormatRows[] = {
    {none, 2}, {171, 3}, {173, 4}, {189, 4}, {176, 5}, {177, 6}, {179, 7}, {174, 8}, {178, 9},
    {199, 10}, {180, 11}, {181, 12}, {182, 13}, {183, 14}, {184, 15}, {185, 16}, {186, 17},
    {187, 18}, {188, 19}, {190, 20}, {172, 21}, {192, 21}, {193, 22}, {191, 23}, {194, 23},
    {195, 24}, {196, 25}, {208, 25}, {197, 26}, {198, 27}, {200, 28}, {201, 29}, {202, 30},
    {175, 30}, {204, 31}, {205, 32}, {206, 33}, {203, 33}, {207, 34},
};
constexpr Keyword numberingRows[] = {{214, 1}, {213, 2}};
constexpr Keyword embedTypeRows[] = {{47, 0}, {46, 1}, {48, 2}};
constexpr Keyword embedModeRows[] = {{43, 0}, {44, 1}};
constexpr Keyword accessRows[] = {{50, 0}, {51, 1}, {52, 2}, {53, 3}};
// clang-format on

constexpr std::string_view whiteSpace = " \t\n\f\r";

bool isSpace(char c)
{
    return whiteSpace.find(c) != std::string_view::npos;
}

bool isQuote(char c)
{
    return c == '"' || c == '\'';
}

// Takes a name or a value from the front of the text, up to one of the ends, which stays.
xqString takePart(std::string_view& text, std::string_view ends)
{
    // For text of white space alone the search gives npos, and `min` turns that into the whole
    // length, since removing more than there is would be undefined.
    text.remove_prefix(std::min(text.find_first_not_of(whiteSpace), text.size()));
    const bool isQuoted = !text.empty() && isQuote(text.front());
    char quote = isQuoted ? text.front() : '\0';
    xqString part;
    std::size_t length = 0; // without white space at its end
    bool isComplete = false;
    std::size_t at = isQuoted;
    // The ends count only outside quotes, so the semicolon in 'a;b' belongs to the value.
    for (; at < text.size() && (quote || ends.find(text[at]) == ends.npos); ++at) {
        const bool isLiteral = text[at] == '\\' && at + 1 < text.size();
        // Steps over the backslash to the character it protects. A backslash at the very end has
        // nothing to protect and stands for itself.
        const char c = text[at += isLiteral];
        // An open quote is closed only by its own kind. If the part began with a quote, closing it
        // completes the part, and what follows up to the end is dropped. Quotes that open later
        // stay in the part, so that `setFontShorthand` still sees them.
        if (!isLiteral && isQuote(c) && (!quote || c == quote)) {
            quote = quote ? '\0' : c;
            isComplete = isQuoted;
        }
        if (isComplete)
            continue;
        part.appendChar(c);
        // Moves past white space only when it is quoted or escaped, so plain spaces at the end are
        // cut off below.
        if (isLiteral || quote || !isSpace(c))
            length = part.length();
    }
    text.remove_prefix(at);
    return part.truncate(length);
}

xqGfxColour parseColour(const xqString& text)
{
    // Text in neither form, such as a colour's name, leaves the parts at 0 and gives black.
    std::int64_t parts[3] = {};
    if (text.view().starts_with('#')) {
        for (std::size_t n = 0; n < 3; ++n)
            parts[n] = std::strtol(text.substring(1 + 2 * n, 2).c_str(), nullptr, 16);
    } else if (text.substring(0, 4).compareNoCase("rgb(") == 0 && text.lastChar() == ')') {
        // Holds the place just before the next number: 3 is the bracket of "rgb(", and after that
        // it is a comma. When a comma is missing the loop ends and the remaining parts stay 0.
        std::optional<std::size_t> before = 3;
        for (std::size_t n = 0; n < 3 && before; ++n, before = text.findChar(',', *before + 1))
            parts[n] = std::strtol(text.c_str() + *before + 1, nullptr, 10);
    }
    return {parts[0], parts[1], parts[2], 255};
}

// The line height in the font shorthand comes through here as well as "line-height:", so both get
// the corrections below.
void setMeasure(xqTextAttr& attr, xqTextAttr::MeasureId id, const xqString& text)
{
    xqTextMeasure measure;
    measure.parse(text);
    // The layout would take it for a share of a space's width.
    if (id == xqTextAttr::LineHeight && measure.kind == xqTextMeasure::Kind::percent)
        measure.kind = xqTextMeasure::Kind::em;
    attr.setMeasure(id, measure);
    // Absent, it would stay what it was in the paragraph before.
    if (!attr.hasMeasure(id))
        attr.setMeasure(id, {});
}

void setMargins(xqTextAttr& attr, const xqString& text)
{
    using enum xqTextAttr::MeasureId;
    std::vector<xqString> words;
    for (std::size_t at = 0; const auto word = text.nextToken(xqString::getWhitespaceSet(), at);)
        words.push_back(*word);
    if (words.empty())
        return;
    // The index of the right margin: the second word if there is one, else the first. The order is
    // top, right, bottom, left, so "1pt 2pt 3pt" gives 1 above, 2 right, 3 below and, for want of
    // a fourth, 2 left.
    const std::size_t side = words.size() > 1;
    setMeasure(attr, SpaceBefore, words[0]);
    setMeasure(attr, MarginRight, words[side]);
    setMeasure(attr, SpaceAfter, words[words.size() > 2 ? 2 : 0]);
    setMeasure(attr, MarginLeft, words[words.size() > 3 ? 3 : side]);
}

void setFontShorthand(xqTextAttr& attr, const xqString& text)
{
    xqTextFontDesc request;
    // "bold" and "italic" outweigh "normal", which resets whichever of the two isn't named. With
    // none of these words the request leaves weight and slant unset.
    if (text.find("bold") || text.find("normal"))
        request.weight = text.find("bold") ? xqTextAttr::boldWeight : xqTextAttr::normalWeight;
    if (text.find("italic") || text.find("normal"))
        request.italic = text.find("italic").has_value();

    // Goes word by word, a quoted name counting as one. `at` ends on the space or closing quote,
    // and the loop steps over it. "bold 12pt/14pt 'Times New'" gives the size 12pt, the line
    // height 14pt and the typeface Times New.
    for (std::size_t at = 0; at < text.length(); ++at) {
        const char first = text.view()[at];
        const bool isQuoted = isQuote(first);
        const std::size_t from = at + isQuoted;
        at = text.findChar(isQuoted ? first : ' ', from).value_or(text.length());
        const xqString word = text.substring(from, at - from);
        // The unquoted style words were dealt with above; in quotes they would be a typeface.
        if (word.isEmpty()
            || (!isQuoted && (word == "normal" || word == "bold" || word == "italic")))
            continue;
        // For a quoted word `first` is the quote, so a quoted name that starts with a digit is
        // still a typeface.
        if (first < '0' || first > '9') {
            request.typeface = word;
            continue;
        }
        const auto slash = word.findChar('/');
        if (const auto size = parseFontSize(word.substring(0, slash.value_or(xqString::toEnd))))
            request.size = size;
        if (slash)
            setMeasure(attr, xqTextAttr::LineHeight, word.substring(*slash + 1));
    }
    attr.setFont(request);
}

void setDecoration(xqTextAttr& attr, const xqString& text)
{
    using namespace TextLineCode;
    // Both lines are set whatever the text says, so a decoration that isn't named is switched off.
    attr.setLineThrough(text.find("line-through") ? single : TextLineCode::none);
    // "double" and "word" bring an underline even without "underline"; together they give a double
    // line under the words alone.
    if (text.find("double"))
        attr.setUnderline(text.find("word") ? twiceWords : twice);
    else if (text.find("word"))
        attr.setUnderline(singleWords);
    else
        attr.setUnderline(text.find("underline") ? single : TextLineCode::none);
}

void setCount(xqTextAttr& attr, xqTextAttr::EnumId id, const xqString& text)
{
    // A count with a sign, a unit or too many digits is ignored, and the one set before stays.
    if (std::uint32_t count = 0; text.isAllDigits() && text.toUnsigned(count))
        attr.setEnum(id, count);
}

}

const Keywords directions = directionRows, horizontalAligns = horizontalRows,
               verticalAligns = verticalRows, digitShapes = digitRows,
               ligatureLevels = ligatureRows, hyphenationLevels = hyphenationRows,
               pageBreaks = pageBreakRows, listFormats = listFormatRows,
               numberingModes = numberingRows, embedTypes = embedTypeRows,
               embedModes = embedModeRows, accesses = accessRows;

// Absence needs an answer of its own, because 0 is a real value in several lists. The caller picks
// the default.
std::optional<std::uint32_t> findValue(Keywords keywords, MarkupToken id)
{
    for (const Keyword& row : keywords) {
        if (row.id == id)
            return row.value;
    }
    return std::nullopt;
}

// Gives 0, which is no keyword's id, when the value has no row.
MarkupToken findKeyword(Keywords keywords, std::uint32_t value)
{
    for (const Keyword& row : keywords) {
        if (row.value == value)
            return row.id;
    }
    return 0;
}

void forEachProperty(
    std::string_view style, const std::function<void(const xqString&, const xqString&)>& visit)
{
    // `takePart` stops at a semicolon or at the end of the text, so the step removes one character
    // or none.
    for (; !style.empty(); style.remove_prefix(!style.empty())) {
        xqString name = takePart(style, ":;");
        // A piece without a colon is no property and is passed over.
        if (!style.starts_with(':'))
            continue;
        style.remove_prefix(1);
        // Keeps the first word of the name. The colon is put back because the table's keywords
        // include it: "color: red" is visited as "color:" and "red".
        name.truncate(std::min(name.view().find_first_of(whiteSpace), name.length()));
        visit(name.append(":"), takePart(style, ";"));
    }
}

// Puts a backslash before the characters that `takePart` would act on, so a;b is written as a\;b
// and read back as a;b.
xqString protectValue(const xqString& text)
{
    xqString result;
    for (const char c : text.view())
        result.append(c == ';' || c == '\\' || isQuote(c) ? "\\" : "").appendChar(c);
    return result;
}

xqString parseFontFamily(const xqString& text)
{
    for (const char* generic :
        {", serif", ", sans-serif", ", monospace", ", cursive", ", fantasy"}) {
        // Cuts at the first comma, not at the generic name: "Arial, Helvetica, sans-serif" gives
        // "Arial". The comma is certain to be found, since the ending contains one. A list without
        // such an ending stays whole.
        if (text.view().ends_with(generic))
            return text.substring(0, *text.findChar(','));
    }
    return text;
}

std::optional<xqMeasurement> parseFontSize(const xqString& text)
{
    xqMeasurement size;
    // A relative size has nothing here to be relative to, so it is refused like a size of zero or
    // less.
    if (xqTextMeasure(text).isRelative() || !size.parse(text) || size.getValue() <= 0)
        return std::nullopt;
    return size;
}

// The answer tells whether the property is one of those handled here, not whether its value was
// usable: a known property with a bad value still gives true.
bool applyProperty(xqTextAttr& attr, MarkupToken id, const xqString& value,
    const xqMarkupAttr& table, bool keepsShiftSign)
{
    using enum xqTextAttr::MeasureId;
    using enum xqTextAttr::EnumId;
    const MarkupToken keyword = table.getId(value);
    switch (id) {
    case lineHeight:
        setMeasure(attr, LineHeight, value);
        break;
    case letterSpacing:
    case wordSpacing:
        setMeasure(attr, id == letterSpacing ? LetterSpacing : WordSpacing, value);
        break;
    case textIndent:
        setMeasure(attr, TextIndent, value);
        break;
    case marginLeft:
    case marginRight:
        setMeasure(attr, id == marginLeft ? MarginLeft : MarginRight, value);
        break;
    case marginTop:
    case marginBottom:
        setMeasure(attr, id == marginTop ? SpaceBefore : SpaceAfter, value);
        break;
    case margin:
        setMargins(attr, value);
        break;
    case font:
        setFontShorthand(attr, value);
        break;
    case horizontalScale:
    case verticalScale:
        if (double scale = 1; ParsePercent(value, scale, false))
            id == horizontalScale ? attr.setHorizontalScale(scale) : attr.setVerticalScale(scale);
        break;
    case colour:
        attr.setColour(parseColour(value));
        break;
    case backgroundColour:
        // The flag must be cleared when a colour is given, or the background would stay marked
        // transparent.
        attr.setFlag(xqTextAttr::BackgroundFlag, value.compareNoCase(transparent) == 0);
        if (!attr.getFlag(xqTextAttr::BackgroundFlag))
            attr.setBackgroundColour(parseColour(value));
        break;
    case textDecoration:
        setDecoration(attr, value);
        break;
    case textAlign:
        if (const auto align = findValue(horizontalAligns, keyword))
            attr.setHorizontalAlign(xqTextAttr::HorizontalAlign{*align});
        break;
    case textValign:
    case verticalAlign:
        // The words top, middle and bottom align; whatever else is given is read as a shift of the
        // baseline.
        if (const auto align = findValue(verticalAligns, keyword)) {
            attr.setVerticalAlign(xqTextAttr::VerticalAlign{*align});
        } else {
            xqTextValue shift;
            shift.parseBaselineShift(value, keepsShiftSign);
            attr.setBaselineShift(shift);
        }
        break;
    case tabInterval:
        ApplyTabInterval(value, attr);
        break;
    case tabStops:
    case xfaTabStops:
        ApplyTabStops(value, attr, id == xfaTabStops);
        break;
    case digits:
        attr.setEnum(Digits, findValue(digitShapes, keyword).value_or(0));
        break;
    case ligatures:
        attr.setEnum(Ligatures, findValue(ligatureLevels, keyword).value_or(0));
        break;
    case kerningMode:
        if (keyword == pair || keyword == none)
            attr.setFlag(xqTextAttr::Kerning, keyword == pair);
        break;
    case hyphenate:
        // Anything but "auto" switches hyphenation off. "auto" changes a level of 0 to 2, the one
        // for "normal", and leaves another level alone, so it doesn't undo a level set before it.
        if (keyword != automatic)
            attr.setEnum(HyphenationLevel, 0);
        else if (attr.hasEnum(HyphenationLevel) && attr.getEnum(HyphenationLevel) == 0)
            attr.setEnum(HyphenationLevel, 2);
        break;
    case hyphenationLevel:
        if (const auto level = findValue(hyphenationLevels, keyword))
            attr.setEnum(HyphenationLevel, *level);
        break;
    case hyphenationInitialCap:
        // The flag excludes words while the property admits them, hence the reversal: "auto"
        // clears it.
        attr.setFlag(xqTextAttr::HyphenExcludeInitialCap, keyword != automatic);
        break;
    case hyphenationAllCaps:
        attr.setFlag(xqTextAttr::HyphenExcludeAllCaps, keyword != automatic);
        break;
    case hyphenationWordCount:
    case hyphenationRemainCount:
    case hyphenationPushCount:
        // Relies on the three ids and the three enum values following one another in the same
        // order: the id one past the word count gives the value one past `HyphenMinWord`.
        setCount(attr, xqTextAttr::EnumId(HyphenMinWord + id - hyphenationWordCount), value);
        break;
    case pageBreakBefore:
    case pageBreakAfter:
        attr.setEnum(id == pageBreakBefore ? PageBreakBefore : PageBreakAfter,
            findValue(pageBreaks, keyword).value_or(xqTextAttr::breakAuto));
        break;
    case pageBreakInside:
        attr.setEnum(
            PageBreakInside, NormalisePageBreak(findValue(pageBreaks, keyword).value_or(0), true));
        break;
    case orphans:
    case widows:
        setCount(attr, id == orphans ? Orphans : Widows, value);
        break;
    default:
        return false;
    }
    return true;
}

}

void ApplyTabInterval(const xqString& length, xqTextAttr& attr)
{
    // Starts from the standard interval, so a length that is zero, negative or unreadable resets
    // it. The stops already set are kept, because the list is copied, changed and put back.
    xqTextTab interval = GetEmptyTabList().getDefaultStop();
    if (const xqMeasurement position(length); position.getValue() > 0)
        interval.setPosition(position);
    xqTextTabList tabs = attr.getTabs();
    tabs.setDefaultStop(interval);
    attr.setTabs(tabs);
}

void ApplyTabStops(const xqString& stops, xqTextAttr& attr, bool isExtended)
{
    // Parses into a copy, so when the text is bad or has more than `maxTabStops` stops, the
    // attributes keep the tabs they had.
    xqTextTabList tabs = attr.getTabs();
    if (tabs.parse(stops, isExtended, true) && tabs.getStops().size() <= XHTML::maxTabStops)
        attr.setTabs(tabs);
}
