/*
 * Draws text as bars that may reach up, down, both ways or neither, four for a character. A
 * character's place in a six by six matrix gives the pattern for its upper and its lower halves.
 * While drawing, render adds up rows and columns, and from the sums it draws a check character
 * between the text and the closing bar.
 */
#include "forms/engine/barcodes/drawers.h"
#include "forms/engine/barcodes/postal.h"

namespace {

using enum xqBcDrawHeight::FourState;

// Six rows of six. A character's row says which two of its four bars reach up, and its column which
// reach down.
constexpr std::u32string_view matrix = U"0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";
constexpr std::size_t side = 6;
constexpr unsigned reaching[side] = {0b0011, 0b0101, 0b0110, 0b1001, 0b1010, 0b1100};

}

xqBcRM4scc::xqBcRM4scc(bool hasCheck, const xqString& data, const xqMeasurement& barWidth,
    const xqMeasurement& spaceWidth)
    : xqBcConcrete(hasCheck, data, barWidth, spaceWidth)
{
    resetHeights();
}

xqBcRM4scc::xqBcRM4scc(const xqBcRM4scc& other)
    : xqBcConcrete(other)
{
    resetHeights();
}

void xqBcRM4scc::resetHeights()
{
    // A reach adds 1.6 to the shortest bar's 1.0: one gives 2.6 and two give 4.2.
    setBarHeights({Millimetres(4.2), Millimetres(2.6), Millimetres(2.6), Millimetres(1.0)});
}

void xqBcRM4scc::resetDimensions()
{
    setBarWidth(Millimetres(0.4));
    setSpaceWidth(Millimetres(0.4));
    resetHeights();
}

bool xqBcRM4scc::isValidChar(char32_t character) const
{
    return matrix.find(character) != matrix.npos;
}

xqBcSize xqBcRM4scc::render(
    xqGfxEnv* env, const xqMeasurement& totalWidth, std::uint32_t flags) const
{
    xqBcDrawHeight drawer{*this, env, totalWidth};
    const auto addBar = [&](xqBcDrawHeight::FourState kind) {
        drawer.addFourStateBar(kind);
        drawer.addSpace();
    };
    const auto addCharacter = [&](std::size_t row, std::size_t column) {
        // From the leftmost bar to the rightmost. A has index 10, so row 1 (0101) and column 4
        // (1010): its bars reach down, up, down, up.
        for (unsigned bit = 0b1000; bit; bit >>= 1)
            addBar(xqBcDrawHeight::fourStateOf(reaching[row] & bit, reaching[column] & bit));
    };

    addBar(ascender);
    std::size_t topSum = 0, bottomSum = 0; // of rows and columns that count from 1
    for (const char32_t character : getDisplayText()) {
        const std::size_t index = matrix.find(character);
        addCharacter(index / side, index % side);
        topSum += index / side + 1;
        bottomSum += index % side + 1;
    }
    // Takes the sums back to counting from 0. For AB they are 4 and 11, which gives row 3 and
    // column 4, the place of M. Adding side - 1 instead of subtracting 1 keeps the unsigned sums
    // of empty text from wrapping; both then give 5, the place of Z.
    addCharacter((topSum + side - 1) % side, (bottomSum + side - 1) % side);
    addBar(full);
    drawer.drawDisplay(flags);
    return drawer.getSize();
}
