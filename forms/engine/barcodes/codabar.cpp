/*
 * Encodes Codabar. Filtering completes the data with start and stop characters, and render() draws
 * the seven elements of each character with narrow spaces between. A character's value is its
 * place in the alphabet, and the tests for start, stop and wide characters rely on that order.
 */
#include "forms/engine/barcodes/codabar.h"

#include "forms/engine/barcodes/drawers.h"

#include <algorithm>

namespace {

constexpr std::u32string_view codabarAlphabet = U"0123456789-$:/.+abcd";

// 1 is narrow and 2 wide.
constexpr std::string_view codabarPatterns[codabarAlphabet.size()]
    = {"1111122", "1111221", "1112112", "2211111", "1121121", "2111121", "1211112", "1211211",
        "1221111", "2112111", "1112211", "1122111", "2111212", "2121112", "2121211", "1121212",
        "1122121", "1212112", "1112122", "1112221"};

std::size_t codabarValueOf(char32_t character)
{
    // T and t mean a, N and n mean b, * means c, and E and e mean d. Only this lookup maps them;
    // the text isn't changed.
    constexpr std::u32string_view aliases = U"ATtBNnC*DEe", meanings = U"aaabbbccddd";
    const std::size_t alias = aliases.find(character);
    return codabarAlphabet.find(alias == aliases.npos ? character : meanings[alias]);
}

bool isStartStop(char32_t character)
{
    return codabarValueOf(character) >= codabarValueOf('a');
}

bool hasThreeWideElements(char32_t character)
{
    return codabarValueOf(character) >= codabarValueOf(':');
}

bool lacksStop(std::u32string_view data)
{
    return data.empty() || !isStartStop(data.back());
}

}

xqBcCodabr::xqBcCodabr(const xqString& data)
    : xqBcConcrete(false, xqBcTextFlags::belowEmbedded, data, Inches(0.4))
{
    setWidths({Inches(0.01), Inches(0.03)});
}

bool xqBcCodabr::isValidChar(char32_t character) const
{
    return codabarValueOf(character) != codabarAlphabet.npos;
}

bool xqBcCodabr::filterText(std::u32string& text) const
{
    xqBarcode::filterText(text);
    // Tested before the stop is added: empty data would otherwise become "b", which passes for a
    // start, and not "ab".
    const bool lacksStart = text.empty() || !isStartStop(text.front());
    if (lacksStop(text))
        text += 'b';
    if (lacksStart)
        text.insert(0, 1, 'a');
    return false;
}

std::u32string xqBcCodabr::getAcceptedData() const
{
    std::u32string data = getData();
    // The base's filter adds no start or stop, so this shows what the data brought.
    xqBarcode::filterText(data);
    return data;
}

xqMeasurement xqBcCodabr::moduleForWidth(
    const xqMeasurement& width, std::uint32_t characters, double ratio) const
{
    const double wider = std::ranges::count_if(getAcceptedData(), hasThreeWideElements);
    // A character and its space take 2 * ratio + 6 modules, and a third wide element adds ratio -
    // 1. Start, stop and one space take 6 * ratio + 9. Ten digits at ratio 2 make 100 + 21 = 121.
    return divideWidth(width, wider * (ratio - 1) + characters * (2 * ratio + 6) + 6 * ratio + 9);
}

xqBcSize xqBcCodabr::render(
    xqGfxEnv* env, const xqMeasurement& totalWidth, std::uint32_t flags) const
{
    xqBcDrawWidth drawer{*this, env, totalWidth};
    const std::u32string& text = getDisplayText();
    // A space follows every character but a stop character that the data didn't bring.
    const std::size_t spaces = text.size() - lacksStop(getAcceptedData());
    for (std::size_t i = 0; i < text.size(); ++i) {
        drawer.addElements(codabarPatterns[codabarValueOf(text[i])]);
        if (i < spaces)
            drawer.addSpace(0);
    }
    drawer.drawText(flags);
    return drawer.getSize();
}
