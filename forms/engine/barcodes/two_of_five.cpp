/*
 * Draws digits as patterns of narrow and wide elements in three layouts. The shared render opens
 * the drawer, leaves start, digits and stop to the layout's addSymbol, and adds the text. For a
 * symbol that must fit a width, moduleForWidth divides it by the number of modules that addSymbol
 * will draw, so a change to one of the two needs the same change in the other.
 */
#include "forms/engine/barcodes/two_of_five.h"

#include "forms/engine/barcodes/digits.h"
#include "forms/engine/barcodes/drawers.h"
#include "pellumo/api/ascii.h"

#include <cmath>

namespace {

// 1 is narrow and 2 wide.
std::string_view patternOf(char32_t digit)
{
    static constexpr std::string_view patterns[] = {
        "11221", "21112", "12112", "22111", "11212", "21211", "12211", "11122", "21121", "12121"};
    return patterns[digit - '0'];
}

// Bars and spaces must be equally long. '1' becomes 0 and '2' becomes 1, the places of the narrow
// and wide widths.
void interleave(xqBcDrawWidth& drawer, std::string_view bars, std::string_view spaces)
{
    for (std::size_t i = 0; i < bars.size(); ++i) {
        drawer.addBar(bars[i] - '1');
        drawer.addSpace(spaces[i] - '1');
    }
}

}

xqBc25::xqBc25(bool hasCheck, const xqString& data)
    : xqBcVarWidth(hasCheck,
        hasCheck ? xqBcTextFlags::belowEmbedded : xqBcTextFlags::belowHalfEmbedded, data,
        Inches(0.4))
{
    setWidths({Inches(0.01), Inches(0.03)});
}

bool xqBc25::isValidChar(char32_t character) const
{
    return isASCIIDigit(character);
}

// The weights alternate from the first digit, so the length decides which one comes first. 1234567
// gives 3 + 2 + 9 + 4 + 15 + 6 + 21 = 60, and the check digit is 0.
std::u32string xqBc25::computeCheckText(std::u32string_view digits) const
{
    // The last digit weighs 3.
    return {digits.size() % 2 ? GetCheckDigit(digits, 3, 1) : GetCheckDigit(digits, 1, 3)};
}

xqBcSize xqBc25::render(xqGfxEnv* env, const xqMeasurement& totalWidth, std::uint32_t flags) const
{
    xqBcDrawWidth drawer{*this, env, totalWidth};
    addSymbol(drawer, getDisplayText());
    drawer.drawText(flags);
    return drawer.getSize();
}

xqMeasurement xqBc25Ind::moduleForWidth(
    const xqMeasurement& width, std::uint32_t characters, double ratio) const
{
    const double digits = double(characters) + hasCheck();
    // A digit has two wide bars, three narrow ones and five narrow spaces; start and stop together
    // have four wide elements and seven narrow. Ten digits and a check digit at ratio 3 take 11 *
    // 14 + 19 = 173 modules.
    return divideWidth(width, (2 * ratio + 8) * digits + 4 * ratio + 7);
}

void xqBc25Ind::addSymbol(xqBcDrawWidth& drawer, std::u32string_view digits) const
{
    drawer.addElements("212111");
    for (const char32_t digit : digits)
        interleave(drawer, patternOf(digit), "11111");
    drawer.addElements("21112");
}

bool xqBc25Int::filterText(std::u32string& text) const
{
    xqBc25::filterText(text);
    // Digits are drawn in pairs, so their number with the check digit must be even. The zero goes
    // in front to keep the value, and it is counted after filtering, when other characters are
    // gone.
    if ((text.size() + hasCheck()) % 2)
        text.insert(0, 1, '0');
    return false;
}

xqMeasurement xqBc25Int::moduleForWidth(
    const xqMeasurement& width, std::uint32_t characters, double ratio) const
{
    // Rounding up allows for the zero that filterText may add: 1234 with a check digit makes three
    // pairs, or 3 * 18 + 9 = 63 modules at ratio 3.
    const double pairs = std::ceil((double(characters) + hasCheck()) / 2);
    return divideWidth(width, pairs * (4 * ratio + 6) + ratio + 6);
}

void xqBc25Int::addSymbol(xqBcDrawWidth& drawer, std::u32string_view digits) const
{
    drawer.addElements("1111");
    // Would leave out an odd last digit, which is why filterText makes the number even.
    for (std::size_t i = 0; i + 1 < digits.size(); i += 2)
        interleave(drawer, patternOf(digits[i]), patternOf(digits[i + 1]));
    drawer.addElements("211");
}

xqMeasurement xqBc25Mtx::moduleForWidth(
    const xqMeasurement& width, std::uint32_t characters, double ratio) const
{
    const double digits = double(characters) + hasCheck();
    return divideWidth(width, (2 * ratio + 4) * digits + 2 * ratio + 9);
}

void xqBc25Mtx::addSymbol(xqBcDrawWidth& drawer, std::u32string_view digits) const
{
    drawer.addElements("211111");
    for (const char32_t digit : digits) {
        drawer.addElements(patternOf(digit));
        // A pattern here begins and ends with a bar, so a narrow space must part it from the next.
        // It is the fourth narrow element in moduleForWidth's 2 * ratio + 4.
        drawer.addSpace(0);
    }
    drawer.addElements("21111");
}
