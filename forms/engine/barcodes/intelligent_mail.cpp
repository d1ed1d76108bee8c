/*
 * Draws a postal barcode of 65 four-state bars from 20 tracking digits and a routing code of 0, 5,
 * 9 or 11 digits. The digits become one large number, an 11-bit check sequence is computed over
 * it, and both are spread over ten characters of 13 bits. Two of those bits then decide the shape
 * of each bar. A text must pass isValid before toValue gets it, since the arithmetic relies on its
 * length and digits.
 */
#include "forms/engine/barcodes/drawers.h"
#include "forms/engine/barcodes/postal.h"
#include "pellumo/api/ascii.h"

#include <algorithm>
#include <bit>

// As USPS-B-3200 has it.

namespace {

struct BarSource {
    std::uint8_t descenderCharacter, descenderBit, ascenderCharacter, ascenderBit;
};
// The first bar takes its descender from bit 2 of character 7 and its ascender from bit 3 of
// character 4.
constexpr BarSource barSources[65]
    = {{7, 2, 4, 3}, {1, 10, 0, 0}, {9, 12, 2, 8}, {5, 5, 6, 11}, {8, 9, 3, 1}, {0, 1, 5, 12},
        {2, 5, 1, 8}, {4, 4, 9, 11}, {6, 3, 8, 10}, {3, 9, 7, 6}, {5, 11, 1, 4}, {8, 5, 2, 12},
        {9, 10, 0, 2}, {7, 1, 6, 7}, {3, 6, 4, 9}, {0, 3, 8, 6}, {6, 4, 2, 7}, {1, 1, 9, 9},
        {7, 10, 5, 2}, {4, 0, 3, 8}, {6, 2, 0, 4}, {8, 11, 1, 0}, {9, 8, 3, 12}, {2, 6, 7, 7},
        {5, 1, 4, 10}, {1, 12, 6, 9}, {7, 3, 8, 0}, {5, 8, 9, 7}, {4, 6, 2, 10}, {3, 4, 0, 5},
        {8, 4, 5, 7}, {7, 11, 1, 9}, {6, 0, 9, 6}, {0, 6, 4, 8}, {2, 1, 3, 2}, {5, 9, 8, 12},
        {4, 11, 6, 1}, {9, 5, 7, 4}, {3, 3, 1, 2}, {0, 7, 2, 0}, {1, 3, 4, 1}, {6, 10, 3, 5},
        {8, 7, 9, 4}, {2, 11, 5, 6}, {0, 8, 7, 12}, {4, 2, 8, 1}, {5, 10, 3, 0}, {9, 3, 0, 9},
        {6, 5, 2, 4}, {7, 8, 1, 7}, {5, 0, 4, 5}, {2, 3, 0, 10}, {6, 12, 9, 2}, {3, 11, 1, 6},
        {8, 8, 7, 9}, {5, 4, 0, 11}, {1, 5, 2, 2}, {9, 1, 4, 12}, {8, 3, 6, 6}, {7, 0, 3, 7},
        {4, 7, 7, 5}, {0, 12, 1, 11}, {2, 9, 9, 0}, {6, 8, 5, 3}, {3, 10, 8, 2}};

using Value = unsigned __int128; // of which 102 bits are used
constexpr std::size_t trackingDigits = 20;

// The characters of 13 bits that have so many set.
template <int bits, std::size_t count> constexpr std::array<std::uint16_t, count> makeTable()
{
    std::array<std::uint16_t, count> table{};
    std::size_t front = 0, back = count;
    for (unsigned value = 0; value < 1 << 13; ++value) {
        if (std::popcount(value) != bits)
            continue;
        unsigned reverse = 0;
        for (int bit = 0; bit < 13; ++bit)
            reverse = reverse << 1 | (value >> bit & 1);
        // A value and its mirror image sit side by side from the front, the smaller first;
        // symmetric values fill the table from the back. With two bits set, 3 and 6144 take places
        // 0 and 1, and 160, the smallest symmetric one, takes place 77.
        if (reverse == value) {
            table[--back] = value;
        } else if (reverse > value) {
            table[front++] = value;
            table[front++] = reverse;
        }
    }
    return table;
}
constexpr auto fiveOf13 = makeTable<5, 1287>();
constexpr auto twoOf13 = makeTable<2, 78>();

// What tells the routing codes of each length apart; nothing for a length that there isn't.
std::optional<Value> routingOffset(std::size_t digits)
{
    // Each length gets a range of its own: no code is 0, five digits take 1 to 100000, nine start
    // at 100001 and eleven at 1000100001.
    switch (digits) {
    case 0:
        return 0;
    case 5:
        return 1;
    case 9:
        return 100'001;
    case 11:
        return 1'000'100'001;
    default:
        return std::nullopt;
    }
}

bool isValid(std::u32string_view text)
{
    // The length comes first, as the subtraction and text[1] rely on it. The second digit stops at
    // 4 because toValue gives it a base of 5.
    return text.size() >= trackingDigits && routingOffset(text.size() - trackingDigits)
        && std::ranges::all_of(text, isASCIIDigit) && text[1] <= '4';
}

Value toValue(std::u32string_view text)
{
    Value value = 0;
    for (const char32_t digit : text.substr(trackingDigits))
        value = value * 10 + (digit - '0');
    value += *routingOffset(text.size() - trackingDigits);
    // Routing code 00000 arrives here as 1; tracking digits 5 and 3 then make it 1 * 10 + 5 = 15
    // and 15 * 5 + 3 = 78.
    for (std::size_t i = 0; i < trackingDigits; ++i)
        value = value * (i == 1 ? 5 : 10) + (text[i] - '0');
    return value;
}

unsigned frameCheckSequence(Value value)
{
    unsigned sequence = 0x7FF;
    for (int bit = 101; bit >= 0; --bit) {
        // If the first bit is 0, it differs from the top bit of 0x7FF, and the sequence becomes
        // 0xFFE ^ 0x735, cut to 0x0CB; if it is 1, 0x7FE.
        const bool differs = (sequence >> 10 ^ static_cast<unsigned>(value >> bit)) & 1;
        sequence = (sequence << 1 ^ (differs ? 0x735 : 0)) & 0x7FF;
    }
    return sequence;
}

std::array<unsigned, 10> toCharacters(Value value)
{
    // Must come before the loop, which divides the value away.
    const unsigned sequence = frameCheckSequence(value);
    std::array<unsigned, 10> words;
    for (int i = 9; i >= 0; --i) {
        const unsigned base = i == 9 ? 636 : i == 0 ? 659 : 1365;
        words[i] = static_cast<unsigned>(value % base);
        value /= base;
    }
    // Word 9 becomes even and at most 1270. The top check bit lifts word 0 from 0..658 to
    // 659..1317. Both stay below 1365, the size of the two tables together.
    words[9] *= 2;
    if (sequence & 0x400)
        words[0] += 659;

    for (std::size_t i = 0; unsigned& word : words) {
        // Word 1287 is the first of the second table, 3. The ten lower check bits each invert one
        // character, 3 into 0x1FFC; inverted ones have 8 or 11 bits set, so they differ from plain
        // ones with 5 or 2.
        word = word < fiveOf13.size() ? fiveOf13[word] : twoOf13[word - fiveOf13.size()];
        if (sequence >> i++ & 1)
            word = 0x1FFF - word;
    }
    return words;
}

}

xqBcUSPostImb::xqBcUSPostImb(bool hasCheck, const xqString& data, const xqMeasurement& width)
    : xqBcConcrete(hasCheck, data, width, width)
{
    resetHeights();
}

void xqBcUSPostImb::resetHeights()
{
    setBarHeights({Inches(0.165), Inches(0.11), Inches(0.11), Inches(0.055)});
}

void xqBcUSPostImb::resetDimensions()
{
    setSpaceWidth(Inches(0.023));
    setBarWidth(Inches(0.02));
    resetHeights();
}

bool xqBcUSPostImb::isValidChar(char32_t character) const
{
    return isASCIIDigit(character);
}

bool xqBcUSPostImb::hasRoomForData() const
{
    return isValid(getData());
}

bool xqBcUSPostImb::filterText(std::u32string& text) const
{
    return isValid(text);
}

xqBcSize xqBcUSPostImb::render(xqGfxEnv* env, const xqMeasurement&, std::uint32_t flags) const
{
    if (!isValid(getDisplayText()))
        return {};
    const std::array<unsigned, 10> characters = toCharacters(toValue(getDisplayText()));
    xqBcDrawHeight drawer{*this, env, std::nullopt};
    for (const BarSource& bar : barSources) {
        // Compares addresses to skip the space before the first bar, so the loop variable has to
        // stay a reference.
        if (&bar != barSources)
            drawer.addSpace();
        // The ascender is passed first here, while BarSource lists the descender first.
        drawer.addFourStateBar(
            xqBcDrawHeight::fourStateOf(characters[bar.ascenderCharacter] >> bar.ascenderBit & 1,
                characters[bar.descenderCharacter] >> bar.descenderBit & 1));
    }
    drawer.drawDisplay(flags);
    return drawer.getSize();
}
