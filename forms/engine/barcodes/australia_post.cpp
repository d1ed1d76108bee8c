/*
 * Encodes a sorting code and customer data as the four-state bars of Australia Post, and draws
 * them. Bars travel as strings of the digits 0 to 3, one digit for a bar, from the tables through
 * the parity to the drawer. encodeData joins control code, sorting code and padded customer bars,
 * computeParity derives twelve more from them, and render frames both with the same start and stop
 * bars. hasRoomForData applies the same limits beforehand, since encodeData drops customer
 * characters that don't fit.
 */
#include "forms/engine/barcodes/drawers.h"
#include "forms/engine/barcodes/postal.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "pellumo/api/ascii.h"

#include <algorithm>

// Bars are written as the digits of their kinds.

namespace {

constexpr std::u32string_view alphabet
    = U"0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz #";
// Runs parallel to alphabet: A has index 10 there, so its bars are 000. Change both together, as a
// missing entry would compile and leave an empty string.
constexpr std::string_view characterTable[alphabet.size()]
    = {"222", "300", "301", "302", "310", "311", "312", "320", "321", "322", "000", "001", "002",
        "010", "011", "012", "020", "021", "022", "100", "101", "102", "110", "111", "112", "120",
        "121", "122", "200", "201", "202", "210", "211", "212", "220", "221", "023", "030", "031",
        "032", "033", "103", "113", "123", "130", "131", "132", "133", "203", "213", "223", "230",
        "231", "232", "233", "303", "313", "323", "330", "331", "332", "333", "003", "013"};
constexpr std::string_view numericTable[]
    = {"00", "01", "02", "10", "11", "12", "20", "21", "22", "30"};
constexpr std::string_view startStop = "13";
// Pads both the customer bars and the last symbol of the parity calculation.
constexpr char filler = '3';

struct FormatRow {
    std::u32string_view controlCode;
    std::size_t customerBars;
};
// Indexed by the value of Format, so the rows must keep the order of that enum. The 31 bars hold
// ten characters of three bars or fifteen digits of two, with one bar left over.
constexpr FormatRow formats[] = {{U"11", 0}, {U"59", 16}, {U"62", 31}, {U"45", 0}};
constexpr std::size_t sortingDigits = 8;

// Anything but an ASCII digit gets the bars of 0; encodeCharacter throws instead. Both have the
// same signature, so that encodeData can choose between them.
std::string_view encodeDigit(char32_t character)
{
    return numericTable[isASCIIDigit(character) ? character - '0' : 0];
}

std::string_view encodeCharacter(char32_t character)
{
    const std::size_t index = alphabet.find(character);
    if (index == alphabet.npos)
        ThrowEngineMessage(xqMessage(xqBcAusPost::unencodable, xqString({&character, 1})));
    return characterTable[index];
}

// Products in GF(64), modulo x^6 + x + 1.
constexpr auto products = [] {
    std::array<std::array<std::uint8_t, 64>, 64> table{};
    // Multiplies by x. When bit 5 is set, the shift reaches bit 6, and 67, the modulus in binary,
    // brings it back below 64: 32 becomes 64 ^ 67 = 3.
    const auto doubled = [](unsigned value) { return value & 32 ? (value << 1) ^ 67 : value << 1; };
    for (unsigned column = 0; column < 64; ++column)
        for (unsigned row = 1, product = column, power = 0; power < 63; ++power) {
            // The row runs through the powers of x, and product stays row times column. The 63
            // powers reach each nonzero row once; row 0 keeps its zeros.
            table[row][column] = product;
            row = doubled(row);
            product = doubled(product);
        }
    return table;
}();

// Reed-Solomon, over symbols of three bars.
std::string computeParity(std::string bars)
{
    // The generator has the roots 2, 4, 8 and 16: their sum, by exclusive or, is 30, and their
    // product in the field is 48.
    constexpr unsigned generator[] = {30, 29, 17, 48}; // below x^4, from the highest degree down
    bars.resize((bars.size() + 2) / 3 * 3, filler);
    std::array<unsigned, 5> remainder{}; // the last stays zero
    for (std::size_t i = 0; i < bars.size(); i += 3) {
        // The bars are digits in base 4: 312 gives 48 + 4 + 2 = 54.
        const unsigned symbol = (bars[i] - '0') * 16 + (bars[i + 1] - '0') * 4 + bars[i + 2] - '0';
        // One step of long division, where exclusive or does the subtracting. The remainder moves
        // up one place, and its zero fifth element fills the lowest.
        const unsigned factor = symbol ^ remainder[0];
        for (std::size_t j = 0; j < 4; ++j)
            remainder[j] = remainder[j + 1] ^ products[factor][generator[j]];
    }
    std::string parity;
    // Highest degree first, each symbol split back into three bars: 54 gives 3, 1 and 2.
    for (std::size_t j = 0; j < 4; ++j)
        for (const int shift : {4, 2, 0})
            parity += static_cast<char>('0' + (remainder[j] >> shift & 3));
    return parity;
}

}

xqBcAusPost::xqBcAusPost(bool hasCheck, const xqString& data, const xqMeasurement& barWidth,
    const xqMeasurement& spaceWidth, Format format, CustomerTable customerTable)
    : xqBcConcrete(hasCheck, data, barWidth, spaceWidth)
    , format_(format)
    , customerTable_(customerTable)
{
    resetHeights();
}

xqBcAusPost::xqBcAusPost(const xqBcAusPost& other)
    : xqBcConcrete(other)
    , format_(other.format_)
    , customerTable_(other.customerTable_)
{
    resetHeights();
}

void xqBcAusPost::resetHeights()
{
    // In the order of the bar digits: 0 is the tallest, 1 and 2 are equal and 3 is the shortest.
    setBarHeights({Millimetres(5.0), Millimetres(3.2), Millimetres(3.2), Millimetres(1.4)});
}

void xqBcAusPost::resetDimensions()
{
    setBarWidth(Millimetres(0.5));
    setSpaceWidth(Millimetres(0.6));
    resetHeights();
}

bool xqBcAusPost::isValidChar(char32_t character) const
{
    return alphabet.find(character) != alphabet.npos;
}

bool xqBcAusPost::hasRoomForData() const
{
    const std::u32string data = getData();
    const std::size_t barsEach = customerTable_ == CustomerTable::numeric ? 2 : 3;
    // Integer division drops a partial character: 31 bars of three each leave room for 10, so 18
    // characters in all.
    const std::size_t room
        = sortingDigits + formats[static_cast<int>(format_)].customerBars / barsEach;
    return data.size() <= room && areValidChars(data)
        && std::ranges::all_of(data.substr(0, sortingDigits), isASCIIDigit);
}

std::string xqBcAusPost::encodeData() const
{
    const FormatRow& format = formats[static_cast<int>(format_)];
    // A view into the cached display text, so nothing below may invalidate the display.
    const std::u32string_view text = getDisplayText();
    const std::u32string_view sortingCode = text.substr(0, sortingDigits);
    std::string bars;
    for (const std::u32string_view digits : {format.controlCode, sortingCode})
        for (const char32_t digit : digits)
            bars += encodeDigit(digit);

    const std::size_t end = bars.size() + format.customerBars;
    const auto encode = customerTable_ == CustomerTable::numeric ? encodeDigit : encodeCharacter;
    for (const char32_t character : text.substr(sortingCode.size())) {
        // Characters go in whole or not at all: after ten of three bars, an eleventh would pass
        // the 31 bars.
        if (bars.size() + encode(character).size() > end)
            break;
        bars += encode(character);
    }
    // Unused customer bars are filled up to end. With a full sorting code and no customer bars,
    // the 20 bars get one filler, which makes seven whole symbols of three.
    bars.resize(std::max(end, bars.size() + 1), filler);
    return bars;
}

xqBcSize xqBcAusPost::render(
    xqGfxEnv* env, const xqMeasurement& totalWidth, std::uint32_t flags) const
{
    const std::string data = encodeData();
    const std::string parity = computeParity(data);
    xqBcDrawHeight drawer{*this, env, totalWidth};
    for (const std::string_view bars : {startStop, {data}, {parity}, startStop}) {
        for (const char kind : bars) {
            drawer.addFourStateBar(static_cast<xqBcDrawHeight::FourState>(kind - '0'));
            drawer.addSpace();
        }
    }
    drawer.drawDisplay(flags);
    return drawer.getSize();
}
