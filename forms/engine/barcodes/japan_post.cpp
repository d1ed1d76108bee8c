/*
 * Turns text into a row of bars of four heights and draws them about a common centre line.
 * Rendering passes the display text to encode, which gives twenty values and a check value, and
 * looks up three bars for every value. Start and stop bars go round the result before it is drawn.
 * The bar heights are set again after construction and copying, while widths given to the
 * constructor stay.
 */
#include "forms/engine/barcodes/drawers.h"
#include "forms/engine/barcodes/postal.h"

#include <algorithm>
#include <numeric>

namespace {

enum Kind { timingBar, lowerBar, upperBar, longBar };

constexpr std::u32string_view japanPostAlphabet = U"0123456789-ABCDEFGHIJKLMNOPQRSTUVWXYZ";
// By value: the digits, the hyphen and eight control characters. 1 is a long bar, 2 an upper one, 3
// a lower one and 4 a timing bar.
constexpr std::string_view japanPostPatterns[] = {"144", "114", "132", "312", "123", "141", "321",
    "213", "231", "411", "414", "324", "342", "234", "432", "243", "423", "441", "111"};
// The alphabet's first eleven places are values themselves. A capital needs a control value and a
// digit: K has index 21, so it becomes 11 + 10 / 10 = 12 and 20 % 10 = 0.
constexpr std::size_t hyphen = 10, firstControl = 11, padding = 14;
constexpr std::size_t positions = 20;

std::vector<std::size_t> encode(std::u32string_view text)
{
    std::vector<std::size_t> values;
    // Hyphens within the postal code and behind it aren't encoded.
    const bool hasInnerHyphen = text.size() > 3 && text[3] == '-';
    for (std::size_t i = 0; i < text.size() && values.size() < positions; ++i) {
        const std::size_t index = japanPostAlphabet.find(text[i]);
        if (index == hyphen && (i == 3 || i == (hasInnerHyphen ? 8 : 7)))
            continue;
        // An unknown character still takes up a position. A capital with one position left ends
        // the loop, so nothing behind it is encoded.
        if (index == japanPostAlphabet.npos)
            values.push_back(padding);
        else if (index <= hyphen)
            values.push_back(index);
        else if (values.size() + 2 <= positions)
            values.insert(values.end(), {firstControl + (index - 11) / 10, (index - 1) % 10});
        else
            break;
    }
    values.resize(positions, padding);
    // Makes the sum of the 21 values a multiple of 19. Empty text is 20 times 14, or 280, which
    // leaves 14, so the check value is 5. The outer remainder turns 19 into 0.
    values.push_back((19 - std::accumulate(values.begin(), values.end(), 0U) % 19) % 19);
    return values;
}

}

xqBcJapanPost::xqBcJapanPost(bool hasCheck, const xqString& data, const xqMeasurement& barWidth,
    const xqMeasurement& spaceWidth)
    : xqBcConcrete(hasCheck, data, barWidth, spaceWidth)
{
    resetHeights();
}

xqBcJapanPost::xqBcJapanPost(const xqBcJapanPost& other)
    : xqBcConcrete(other)
{
    resetHeights();
}

void xqBcJapanPost::resetHeights()
{
    // In the order of Kind, since render looks a height up by it.
    setBarHeights({Millimetres(1.4), Millimetres(3.2), Millimetres(3.2), Millimetres(5.0)});
}

void xqBcJapanPost::resetDimensions()
{
    setSpaceWidth(Millimetres(0.6));
    setBarWidth(Millimetres(0.5));
    resetHeights();
}

bool xqBcJapanPost::isValidChar(char32_t character) const
{
    return japanPostAlphabet.find(character) != japanPostAlphabet.npos;
}

bool xqBcJapanPost::filterText(std::u32string& text) const
{
    return std::ranges::all_of(text, [this](char32_t character) { return isValidChar(character); });
}

xqBcSize xqBcJapanPost::render(xqGfxEnv* env, const xqMeasurement& totalWidth, std::uint32_t) const
{
    std::string bars = "13";
    for (const std::size_t value : encode(getDisplayText()))
        bars += japanPostPatterns[value];
    bars += "31";

    xqBcDrawHeight drawer{*this, env, totalWidth};
    const xqMeasurement halfLong = getBarHeight(longBar) / 2;
    for (const char bar : bars) {
        // The pattern digits run against Kind: '1' gives 3, a long bar, and '4' gives 0, a timing
        // bar.
        const int kind = '4' - bar;
        const xqMeasurement height = getBarHeight(kind);
        const xqMeasurement top = drawer.getCentreLine()
            - (kind == upperBar        ? halfLong
                    : kind == lowerBar ? height - halfLong
                                       : height / 2);
        drawer.addBarAt(top, top + height);
        drawer.addSpace();
    }
    return drawer.getSize();
}
