/*
 * Encodes text as Code 39 bars. filterText strips typed asterisks and appends the check character,
 * moduleForWidth turns a wanted width into a module width, and render adds an asterisk at both
 * ends and feeds the patterns to a drawer. A character's place in the alphabet is both its check
 * value and its row in the pattern table, so the two must keep the same order.
 */
#include "forms/engine/barcodes/code_39.h"

#include "forms/engine/barcodes/drawers.h"

namespace {

constexpr std::u32string_view code39Alphabet = U"0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ-. $/+%*";
constexpr char32_t code39StartStop = '*';

// 1 is narrow and 2 wide.
constexpr std::string_view code39Patterns[code39Alphabet.size()] = {"111221211", "211211112",
    "112211112", "212211111", "111221112", "211221111", "112221111", "111211212", "211211211",
    "112211211", "211112112", "112112112", "212112111", "111122112", "211122111", "112122111",
    "111112212", "211112211", "112112211", "111122211", "211111122", "112111122", "212111121",
    "111121122", "211121121", "112121121", "111111222", "211111221", "112111221", "111121221",
    "221111112", "122111112", "222111111", "121121112", "221121111", "122121111", "121111212",
    "221111211", "122111211", "121212111", "121211121", "121112121", "111212121", "121121211"};

std::size_t code39ValueOf(char32_t character)
{
    return code39Alphabet.find(
        character >= 'a' && character <= 'z' ? character - 'a' + 'A' : character);
}

}

xqBc39::xqBc39(bool hasCheck, const xqString& data, const xqMeasurement& barHeight)
    : xqBcConcrete(
        hasCheck, hasCheck ? xqBcTextFlags::belowEmbedded : xqBcTextFlags::none, data, barHeight)
{
}

bool xqBc39::isValidChar(char32_t character) const
{
    return code39ValueOf(character) != code39Alphabet.npos;
}

bool xqBc39::filterText(std::u32string& text) const
{
    xqBarcode::filterText(text);
    if (text.starts_with(code39StartStop))
        text.erase(0, 1);
    if (text.ends_with(code39StartStop))
        text.pop_back();
    if (hasCheck()) {
        std::size_t sum = 0;
        for (const char32_t character : text)
            sum += code39ValueOf(character);
        // The asterisk is the last of 44 characters, with value 43, so the remainder can't pick
        // it. For "AB" the sum is 10 + 11 = 21, which appends an L.
        text += code39Alphabet[sum % 43];
    }
    return hasCheck();
}

xqMeasurement xqBc39::moduleForWidth(
    const xqMeasurement& width, std::uint32_t characters, double ratio) const
{
    const double count = double(characters) + hasCheck();
    // A character has three wide and six narrow elements; start and stop count as two more
    // characters, and a narrow space parts neighbours. Five characters without a check, at a ratio
    // of 2, take 7 * 12 + 6 = 90 modules.
    return divideWidth(width, (count + 2) * (3 * ratio + 6) + count + 1);
}

xqBcSize xqBc39::render(xqGfxEnv* env, const xqMeasurement& totalWidth, std::uint32_t flags) const
{
    xqBcDrawWidth drawer{*this, env, totalWidth};
    for (const char32_t character : code39StartStop + getDisplayText()) {
        drawer.addElements(code39Patterns[code39ValueOf(character)]);
        drawer.addSpace(0);
    }
    // The stop is added outside the loop because no space may follow it.
    drawer.addElements(code39Patterns[code39ValueOf(code39StartStop)]);
    drawer.drawText(flags);
    return drawer.getSize();
}
