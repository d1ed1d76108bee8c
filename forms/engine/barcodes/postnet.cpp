/*
 * Draws a row of short and tall bars, five for a digit, between two tall frame bars. The filter
 * pads the data to the required count before they are shown, and the drawing then walks the
 * display text and uses each digit as an index into the patterns, so that text must consist of
 * digits.
 */
#include "forms/engine/barcodes/digits.h"
#include "forms/engine/barcodes/drawers.h"
#include "forms/engine/barcodes/postal.h"
#include "pellumo/api/ascii.h"

namespace {

// The kinds of bars: 0 is short and 1 tall.
constexpr std::string_view postnetPatterns[]
    = {"11000", "00011", "00101", "00110", "01001", "01010", "01100", "10001", "10010", "10100"};
constexpr std::size_t frameBar = 1;

}

xqBcPostal::xqBcPostal(const xqString& data, std::size_t requiredDigits)
    : xqBcVarHeight(true, data, {}, {})
    , requiredDigits_(requiredDigits)
{
    resetDimensions();
}

// The constructor passes empty widths and relies on this call for them. The heights are in the
// order of the pattern digits, short before tall.
void xqBcPostal::resetDimensions()
{
    setBarWidth(Inches(0.02));
    setSpaceWidth(Inches(0.027));
    setBarHeights({Inches(0.05), Inches(0.123333)});
}

bool xqBcPostal::isValidChar(char32_t character) const
{
    return isASCIIDigit(character);
}

bool xqBcPostal::filterText(std::u32string& text) const
{
    xqBarcode::filterText(text);
    // Padding follows the base filter, so removed characters don't count: 12345-6789 with 11
    // required becomes 12345678900. Longer data aren't cut here, and a requirement of 0 adds
    // nothing.
    if (text.size() < requiredDigits_)
        text.resize(requiredDigits_, '0');
    return false;
}

std::u32string xqBcPostal::computeCheckText(std::u32string_view digits) const
{
    // With both weights 1, a digit counts the same wherever it stands.
    return {GetCheckDigit(digits, 1, 1)};
}

xqBcSize xqBcPostal::render(
    xqGfxEnv* env, const xqMeasurement& totalWidth, std::uint32_t flags) const
{
    xqBcDrawHeight drawer{*this, env, totalWidth};
    drawer.addBar(frameBar);
    drawer.addSpace();
    for (const char32_t digit : getDisplayText()) {
        for (const char kind : postnetPatterns[digit - '0']) {
            drawer.addBar(kind - '0');
            drawer.addSpace();
        }
    }
    drawer.addBar(frameBar);
    drawer.drawText(flags);
    return drawer.getSize();
}
