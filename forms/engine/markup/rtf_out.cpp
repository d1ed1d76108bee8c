/*
 * Turns the engine's walk over a stream into RTF. During the walk, fonts and colours are referred
 * to by their index in a list that grows as new ones turn up, and characters outside plain ASCII
 * are encoded in a code page chosen by the current locale. The tables and the header depend on
 * what the walk met, so `getResult` builds them last and puts them in front of the body.
 */
#include "forms/engine/markup/rtf_out.h"

#include "forms/engine/base/char_sets.h"
#include "forms/engine/locale/locale_id.h"
#include "pellumo/api/ascii.h"

#include <algorithm>

namespace {

constexpr MarkupToken fontToken = 81;
constexpr MarkupToken colourToken = 91;

// The first row is also the fallback, for a locale whose charset isn't listed or has no converter,
// so it must stay first.
constexpr struct {
    std::string_view charset, codePage, converter;
} codePages[] = {
    {"iso88591", "1252", "WINDOWS-1252"},
    {"iso88592", "1250", "WINDOWS-1250"},
    {"iso88595", "1251", "WINDOWS-1251"},
    {"iso88597", "1253", "WINDOWS-1253"},
    {"iso88599", "1254", "WINDOWS-1254"},
    {"iso88598", "1255", "WINDOWS-1255"},
    {"iso88596", "1256", "WINDOWS-1256"},
    {"iso885913", "1257", "WINDOWS-1257"},
    {"ibm1258", "1258", "WINDOWS-1258"},
    {"ibm874", "874", "WINDOWS-874"},
    {"shift-jis", "932", "IBM-943"},
    {"ksc-5601", "949", "IBM-1363"},
    {"big5", "950", "IBM-1373"},
    {"hkscs-big5", "950", "IBM-1373"},
    {"gbk", "936", "IBM-1386"},
};

// The keyword with the value's index in the list, to which it is added when it is new.
template <class Value, class Same>
xqString refer(const xqString& keyword, std::vector<Value>& list, const Value& value, Same isSame)
{
    // When nothing matches, the index equals the size of the list, which is where the new value
    // then goes: after two known fonts, a third becomes \f2.
    const std::size_t index = std::find_if(list.begin(), list.end(), isSame) - list.begin();
    if (index == list.size())
        list.push_back(value);
    return ConcatStrings(keyword, std::to_string(index)).append(" ");
}

}

// The caller's lists are copied, so values added during the walk don't reach him. Passing a list,
// even an empty one, is what turns its table off.
xqMarkupRtfOut::xqMarkupRtfOut(const xqMarkupAttr* table, const std::vector<xqGfxColour>* colours,
    const std::vector<xqString>* fonts)
    : xqMarkupEngineOut(table ? *table : GetRtfMarkupAttr())
    , fonts_(fonts ? *fonts : std::vector<xqString>())
    , colours_(colours ? *colours : std::vector<xqGfxColour>())
    , writesFontTable_(!fonts)
    , writesColourTable_(!colours)
{
}

// Defined here because the header only declares `xqCharConverter`, and deleting it needs the whole
// type.
xqMarkupRtfOut::~xqMarkupRtfOut() = default;

// Case is ignored, so "B" and "b" share an entry, which keeps the spelling met first.
xqString xqMarkupRtfOut::fontName(const xqTextAttr& changes)
{
    const xqString& name = changes.getTypeface();
    return refer(table_.getText(fontToken), fonts_, name,
        [&](const xqString& known) { return known.compareNoCase(name) == 0; });
}

xqString xqMarkupRtfOut::colourRef(const xqGfxColour& colour)
{
    return refer(table_.getText(colourToken), colours_, colour,
        [&](const xqGfxColour& known) { return known == colour; });
}

void xqMarkupRtfOut::chooseCodePage()
{
    // The exchange stores the new locale whether or not it differs. Without a converter the search
    // is made again even for the same locale.
    if (const xqString locale = current_.getLocale();
        std::exchange(locale_, locale) == locale && converter_)
        return;
    const auto open = [&](const auto& row) {
        codePage_ = row.codePage;
        converter_ = xqCharConverter::createConverter(row.converter);
        return converter_ != nullptr;
    };
    const xqString charset = GetLocaleCodePage(xqLocaleId(locale_.view()));
    for (const auto& row : codePages) {
        if (charset == row.charset && open(row))
            return;
    }
    open(codePages[0]);
}

xqString xqMarkupRtfOut::charToMarkup(char32_t c)
{
    if (!needsEscape(c))
        return xqString().appendCodePoint(c);
    chooseCodePage();
    const std::string bytes = converter_ ? converter_->fromUCS4({&c, 1}) : "";
    // For what it can't show, a converter may answer a substitute of its own.
    if (bytes.empty() || converter_->toUCS4(bytes) != std::u32string_view(&c, 1))
        return "?"_xq;
    // The digits of all bytes follow one \', as in \'82a0; the base class gives each byte its own.
    return xqString("\\'" + toLowerHex(bytes));
}

xqString xqMarkupRtfOut::formatColourTable() const
{
    if (!writesColourTable_ || colours_.empty())
        return {};
    xqString text = "{\\colortbl";
    for (xqGfxColour colour : colours_) {
        // Works on a copy, so the list keeps its scale: 50 of 100 becomes 128 of 255.
        colour.setScale(255);
        text.append("\\red" + std::to_string(colour.red) + "\\green" + std::to_string(colour.green)
            + "\\blue" + std::to_string(colour.blue) + ";");
    }
    return text.append("}");
}

xqString xqMarkupRtfOut::formatFontTable()
{
    xqString text = "{\\fonttbl{}";
    for (std::size_t index = 0; index < fonts_.size(); ++index) {
        text.append("{").append(table_.getText(fontToken)).append(std::to_string(index));
        text.append("\\fcharset0\\fprq2 ");
        // A semicolon ends a name in this table. It is replaced after the escaping, which would
        // otherwise escape the new backslash too.
        text.append(escapeText(fonts_[index]).replaceAll(";", "\\'3b")).append(";}");
    }
    return text.append("}");
}

const xqString& xqMarkupRtfOut::getResult()
{
    const xqString body = formatColourTable().append(xqMarkupEngineOut::getResult());
    if (!writesFontTable_)
        return result_ = body;

    const xqString content = formatFontTable().append(body); // whose names may need a code page
    result_ = "{\\rtf1";
    // Must come after the font table is formatted, since escaping a name can choose the code page.
    if (!codePage_.empty())
        result_.append("\\ansi\\ansicpg").append(codePage_);
    for (const char c : content.view()) {
        // A line break goes before an opening brace, but not after a backslash, where it would
        // tear the escape \{ apart.
        if (c == '{' && result_.lastChar() != '\n' && result_.lastChar() != '\\')
            result_.appendChar('\n');
        result_.appendChar(c);
    }
    return result_.append("}");
}
