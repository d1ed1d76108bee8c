/*
 * Builds the EAN-8, EAN-13 and UPC symbols. filterText pads the data and appends the check digit;
 * a render method then walks a SymbolWriter through margins, guards and digits, which passes
 * module widths to an EAN/UPC drawer and sets the marks between which the drawer centres the
 * printed digits. The writer uses up its digits from the front, so the parts must be added from
 * left to right, with the text after them.
 */
#include "forms/engine/barcodes/ean_upc.h"

#include "forms/engine/barcodes/digits.h"
#include "forms/engine/barcodes/drawers.h"
#include "pellumo/api/ascii.h"

#include <algorithm>

namespace {

using First = xqBcDrawEanUpc::First;
using Length = xqBcDrawEanUpc::Length;

// In modules, as set A and the right-hand set have them.
constexpr std::string_view patterns[]
    = {"3211", "2221", "2122", "1411", "1132", "1231", "1114", "1312", "1213", "3112"};
// The sets of the left half of an EAN-13, by its leading digit.
constexpr std::string_view parities[] = {"AAAAAA", "AABABB", "AABBAB", "AABBBA", "ABAABB", "ABBAAB",
    "ABBBAA", "ABABAB", "ABABBA", "ABBABA"};

// Draws the parts of a symbol, and takes the digits for them as long as there are any.
class SymbolWriter {
public:
    SymbolWriter(xqBcDrawEanUpc& drawer, std::u32string_view digits)
        : drawer_(drawer)
        , digits_(digits)
    {
    }

    void addMargin()
    {
        // The widest class is four modules, so the margin of twelve is put together from three
        // spaces.
        for (int i = 0; i < 3; ++i)
            drawer_.addElements(First::space, "4", Length::digit);
    }
    void addOuterGuard() { drawer_.addElements(First::bar, "111", Length::guard); }
    void addCentreGuard()
    {
        drawer_.markGuard(2);
        drawer_.addElements(First::space, "11111", Length::guard);
        drawer_.markGuard(3);
    }
    // One digit in each of the sets: "A", "B", or "R" for the right-hand one.
    void addDigits(std::string_view sets, Length length = Length::digit)
    {
        // The range is fixed before the loop starts, so taking digits off inside it doesn't
        // shorten it.
        for (const char set : sets.substr(0, digits_.size())) {
            std::string widths{patterns[digits_.front() - '0']};
            digits_.remove_prefix(1);
            // Set B is set A read backwards: a 1 is "2221" in A and "1222" in B. The right-hand
            // set has the widths of A but starts with a bar.
            if (set == 'B')
                std::ranges::reverse(widths);
            drawer_.addElements(set == 'R' ? First::bar : First::space, widths, length);
        }
    }
    void addEanSymbol(std::string_view leftSets)
    {
        addOuterGuard();
        drawer_.markGuard(1);
        addDigits(leftSets);
        addCentreGuard();
        addDigits(std::string(leftSets.size(), 'R'));
        drawer_.markGuard(4);
        addOuterGuard();
    }

private:
    xqBcDrawEanUpc& drawer_;
    std::u32string_view digits_;
};

}

xqBcEanUpc::xqBcEanUpc(bool hasCheck, const xqString& data, const Shape& shape)
    : xqBcVarWidth(hasCheck, xqBcTextFlags::none, data, Inches(shape.barHeight))
    , shape_(shape)
{
    // One width for each element of one to four modules, picked by the digit in a pattern less
    // one.
    setWidths({Inches(0.013), Inches(0.0267), Inches(0.04), Inches(0.0533)});
}

bool xqBcEanUpc::isValidChar(char32_t character) const
{
    return isASCIIDigit(character);
}

bool xqBcEanUpc::hasRoomForData() const
{
    const std::u32string digits = getUngroupedData();
    return digits.size() <= shape_.dataDigits + 1 && areValidChars(digits);
}

bool xqBcEanUpc::filterText(std::u32string& text) const
{
    xqBarcode::filterText(text);
    if (text.size() < shape_.dataDigits)
        text.insert(0, shape_.dataDigits - text.size(), '0');
    // The weights start so that the last data digit weighs 3, whether the count is odd or even.
    // For EAN-13 the data "5" become eleven zeros and a 5, the sum is 15, and the check digit is
    // 5.
    if (hasCheck())
        text += shape_.dataDigits % 2 ? GetCheckDigit(text, 3, 1) : GetCheckDigit(text, 1, 3);
    return hasCheck();
}

xqMeasurement xqBcEanUpc::moduleForWidth(const xqMeasurement& width, std::uint32_t, double) const
{
    return width / shape_.modules;
}

xqBcSize xqBcEan8::render(xqGfxEnv* env, const xqMeasurement& totalWidth, std::uint32_t flags) const
{
    xqBcDrawWidthEan8 drawer{*this, env, totalWidth};
    SymbolWriter{drawer, getDisplayText()}.addEanSymbol("AAAA");
    drawer.drawText(flags);
    return drawer.getSize();
}

xqBcSize xqBcEan13::render(
    xqGfxEnv* env, const xqMeasurement& totalWidth, std::uint32_t flags) const
{
    xqBcDrawWidthEan drawer{*this, env, totalWidth};
    const std::u32string_view digits = getDisplayText();
    SymbolWriter symbol{drawer, digits.substr(1)};
    symbol.addMargin();
    // The leading digit has no bars of its own but chooses the sets of the next six: a 4 gives
    // "ABAABB". It is printed in the margin.
    symbol.addEanSymbol(parities[digits.front() - '0']);
    drawer.drawText(flags);
    return drawer.getSize();
}

xqBcSize xqBcUpc::render(xqGfxEnv* env, const xqMeasurement& totalWidth, std::uint32_t flags) const
{
    xqBcDrawWidthUpc drawer{*this, env, totalWidth};
    SymbolWriter symbol{drawer, getDisplayText()};
    symbol.addMargin();
    symbol.addOuterGuard();
    // The first and last digits get bars as long as the guards, since they are printed beside the
    // symbol and not under these bars. The marks therefore stand inside them, around two groups of
    // five.
    symbol.addDigits("A", Length::guard);
    drawer.markGuard(1);
    symbol.addDigits("AAAAA");
    symbol.addCentreGuard();
    symbol.addDigits("RRRRR");
    drawer.markGuard(4);
    symbol.addDigits("R", Length::guard);
    symbol.addOuterGuard();
    symbol.addMargin();
    drawer.drawText(flags);
    return drawer.getSize();
}
