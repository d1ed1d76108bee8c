/*
 * Encodes Code 128. walk() is the one reader of the data: it tells control sequences from
 * characters and follows the code set, while the filters, the test for an odd digit and render()
 * differ in what they do with its calls. For render(), SymbolValues turns the calls into symbol
 * values, with set changes of its own where set C can't express something, and finish() adds the
 * check and the stop. Each value then picks a pattern to draw.
 */
#include "forms/engine/barcodes/code_128.h"

#include "forms/engine/barcodes/barcode_embed.h"
#include "forms/engine/barcodes/drawers.h"
#include "pellumo/api/ascii.h"

namespace {

using CodeSet = xqBc128::CodeSet;

// In modules, by value.
constexpr std::string_view code128Patterns[]
    = {"212222", "222122", "222221", "121223", "121322", "131222", "122213", "122312", "132212",
        "221213", "221312", "231212", "112232", "122132", "122231", "113222", "123122", "123221",
        "223211", "221132", "221231", "213212", "223112", "312131", "311222", "321122", "321221",
        "312212", "322112", "322211", "212123", "212321", "232121", "111323", "131123", "131321",
        "112313", "132113", "132311", "211313", "231113", "231311", "112133", "112331", "132131",
        "113123", "113321", "133121", "313121", "211331", "231131", "213113", "213311", "213131",
        "311123", "311321", "331121", "312113", "312311", "332111", "314111", "221411", "431111",
        "111224", "111422", "121124", "121421", "141122", "141221", "112214", "112412", "122114",
        "122411", "142112", "142211", "241211", "221114", "413111", "241112", "134111", "111242",
        "121142", "121241", "114212", "124112", "124211", "411212", "421112", "421211", "212141",
        "214121", "412121", "111143", "111341", "131141", "114113", "114311", "411113", "411311",
        "113141", "114131", "311141", "411131", "211412", "211214", "211232", "2331112"};

// A set's start is startA plus its number, 103 to 105, and the change to it is changeToA less its
// number, 101 to 99. Both need CodeSet in the order a, b, c.
constexpr int shift = 98, changeToA = 101, fnc1 = 102, startA = 103, stop = 106;

struct ControlSequence {
    static constexpr std::size_t length = 4;

    std::u32string_view text;
    int value;
    std::optional<CodeSet> codeSet;
};
constexpr ControlSequence controlSequences[] = {
    {U"[F1]", fnc1},
    {U"[F2]", 97},
    {U"[F3]", 96},
    {U"[SH]", shift},
    {U"[CC]", 99, CodeSet::c},
    {U"[CB]", 100, CodeSet::b},
    {U"[CA]", changeToA, CodeSet::a},
    {U"[SA]", startA, CodeSet::a},
    {U"[SB]", 104, CodeSet::b},
    {U"[SC]", 105, CodeSet::c},
};

const ControlSequence* findControlSequence(std::u32string_view text) // at its start
{
    for (const ControlSequence& sequence : controlSequences)
        if (text.starts_with(sequence.text))
            return &sequence;
    return nullptr;
}

// A digit in set C gets its own value here, and is paired later. Set A puts the control characters
// 0 to 31 at 64 to 95. So "a" is 65 in B and has no value in A, a tab is 73 in A and has none in
// B, and "A" is 33 in both.
std::optional<int> valueIn(CodeSet codeSet, char32_t character)
{
    if (codeSet == CodeSet::c)
        return isASCIIDigit(character) ? std::optional<int>(character - '0') : std::nullopt;
    if (character < 32)
        return codeSet == CodeSet::a ? std::optional<int>(character + 64) : std::nullopt;
    const char32_t last = codeSet == CodeSet::a ? 95 : 127;
    return character <= last ? std::optional<int>(character - 32) : std::nullopt;
}

// Calls one with each control sequence, and the other with each character that has a value and its
// code set. Behind a shift, that is the other one of A and B for a character that only it has.
template <class OnSequence, class OnCharacter>
void walk(std::u32string_view text, CodeSet codeSet, OnSequence onSequence, OnCharacter onCharacter)
{
    for (bool isShifted = false; !text.empty();) {
        // A bracket that opens no known sequence counts as a character.
        const ControlSequence* sequence = findControlSequence(text);
        const CodeSet other = codeSet == CodeSet::a ? CodeSet::b : CodeSet::a;
        if (sequence) {
            onSequence(*sequence);
            codeSet = sequence->codeSet.value_or(codeSet);
            // A shift lasts until a character with a value or another sequence comes; a character
            // that is dropped doesn't end it.
            isShifted = sequence->value == shift && codeSet != CodeSet::c;
        } else if (const CodeSet set = isShifted && !valueIn(codeSet, text[0]) ? other : codeSet;
                   valueIn(set, text[0])) {
            onCharacter(text[0], set);
            isShifted = false;
        }
        text.remove_prefix(sequence ? ControlSequence::length : 1);
    }
}

bool endsWithHalfAPair(std::u32string_view data)
{
    // Pairs don't reach across a sequence: "12[F1]3" ends with a half, and "1[F1]23" doesn't.
    bool isOdd = false;
    walk(
        data, CodeSet::c, [&](const ControlSequence&) { isOdd = false; },
        [&](char32_t, CodeSet codeSet) { isOdd = codeSet == CodeSet::c && !isOdd; });
    return isOdd;
}

// Collects the values of a symbol, and knows in which set a scanner reads the next.
class SymbolValues {
public:
    explicit SymbolValues(CodeSet codeSet)
        : codeSet_(codeSet)
        , values_{startA + static_cast<int>(codeSet)}
    {
    }

    void add(const ControlSequence& sequence)
    {
        // Within set A or B, the change to that very set is the fourth function.
        const bool isFNC4 = sequence.value < startA && sequence.codeSet == codeSet_
            && codeSet_ != CodeSet::c && !isOnDetour_;
        // A waiting digit came before the sequence, and must precede it in the symbol.
        addLoneDigit();
        if (sequence.codeSet && !isFNC4) {
            changeTo(*sequence.codeSet);
            isOnDetour_ = false;
        } else if (sequence.value == fnc1 || (codeSet_ != CodeSet::c && !isOnDetour_)) {
            values_.push_back(sequence.value);
        } else if (sequence.value != shift) { // of which set C has no use
            // In set C, "12[F2]34" gives 105, 12, 100, 97, 99, 34: out to B for the function, and
            // back for the next pair.
            addInSetB(sequence.value);
        }
    }

    void add(char32_t character, CodeSet codeSet)
    {
        // Behind a shift this set isn't codeSet_, which stays, as the shift is for one character.
        // walk() passes only characters that have a value in the set, so there is one to take.
        if (codeSet != CodeSet::c)
            return values_.push_back(*valueIn(codeSet, character));
        if (!firstDigit_) {
            firstDigit_ = character;
            return;
        }
        // The symbol returns to set C only once a pair is complete. "4" and "7" become 47.
        changeTo(CodeSet::c);
        values_.push_back((std::exchange(firstDigit_, 0) - '0') * 10 + character - '0');
    }

    std::vector<int> finish()
    {
        addLoneDigit();
        std::size_t checksum = values_.front();
        // The start counts once, and each later value by its place. "A" in set B has 104 and 33,
        // whose sum of 137 leaves 34.
        for (std::size_t weight = 1; weight < values_.size(); ++weight)
            checksum = (checksum + weight * values_[weight]) % 103;
        // Without data the loop doesn't run, and a start of 104 becomes 1 only here.
        values_.push_back(checksum % 103);
        values_.push_back(stop);
        return std::move(values_);
    }

private:
    void changeTo(CodeSet codeSet)
    {
        if (std::exchange(codeSet_, codeSet) != codeSet)
            values_.push_back(changeToA - static_cast<int>(codeSet));
    }

    // For what would scan as two digits in set C.
    void addInSetB(int value)
    {
        changeTo(CodeSet::b);
        isOnDetour_ = true;
        values_.push_back(value);
    }

    void addLoneDigit()
    {
        if (firstDigit_)
            addInSetB(*valueIn(CodeSet::b, std::exchange(firstDigit_, 0)));
    }

    CodeSet codeSet_;
    std::vector<int> values_;
    char32_t firstDigit_ = 0; // of a pair
    // Stays set when a pair brings the symbol back to C; a sequence that changes the set clears
    // it.
    bool isOnDetour_ = false; // the data are still in set C, wherever the symbol is
};

}

xqBc128::xqBc128(const xqString& data, CodeSet codeSet)
    : xqBcVarWidth(true, xqBcTextFlags::above, data, Inches(1.25))
    , codeSet_(codeSet)
{
    setWidths({Inches(0.02), Inches(0.04), Inches(0.06), Inches(0.08)});
    // Done at construction only: "123" becomes "1230". An odd digit that a later edit leaves goes
    // out in set B.
    if (codeSet == CodeSet::c && endsWithHalfAPair(getData()))
        getDataField().appendText(xqString::getZero());
}

bool xqBc128::isValidChar(char32_t character) const
{
    return valueIn(codeSet_, character).has_value();
}

bool xqBc128::hasRoomForData() const
{
    std::u32string data = getData();
    // Sets B and C have no value for line ends, whose loss would otherwise fail the comparison.
    std::erase_if(data, [](char32_t character) { return character == '\r' || character == '\n'; });
    std::u32string kept = data;
    filterText(kept);
    return kept == data;
}

bool xqBc128::filterText(std::u32string& text) const
{
    // Sequences are kept, as render() walks the result again and needs them.
    std::u32string kept;
    walk(
        text, codeSet_, [&](const ControlSequence& sequence) { kept += sequence.text; },
        [&](char32_t character, CodeSet) { kept += character; });
    text = std::move(kept);
    return false;
}

void xqBc128::stripControlSequences(std::u32string& text) const
{
    std::u32string kept;
    walk(
        text, codeSet_, [](const ControlSequence&) {},
        [&](char32_t character, CodeSet) { kept += character; });
    text = std::move(kept);
}

xqMeasurement xqBc128::moduleForWidth(
    const xqMeasurement& width, std::uint32_t characters, double) const
{
    const std::int64_t count = characters;
    const std::int64_t symbols = codeSet_ == CodeSet::c ? (count + 1) / 2 : count;
    // A symbol has 11 modules; start and check take 22 and the stop 13, together 35. Ten digits in
    // set C are 5 pairs, so 11 * 5 + 35 = 90 modules, or 101 with FNC1.
    return width / (11 * (symbols + startsWithFNC1()) + 35);
}

xqBcSize xqBc128::render(xqGfxEnv* env, const xqMeasurement& totalWidth, std::uint32_t flags) const
{
    SymbolValues values{codeSet_};
    // Added before the data, so that it stands right behind the start.
    if (startsWithFNC1())
        values.add(ControlSequence{.value = fnc1});
    walk(
        getDisplayText(), codeSet_, [&](const ControlSequence& sequence) { values.add(sequence); },
        [&](char32_t character, CodeSet codeSet) { values.add(character, codeSet); });

    xqBcDrawWidth drawer{*this, env, totalWidth};
    for (const int value : values.finish())
        drawer.addElements(code128Patterns[value]);
    drawer.drawText(flags);
    return drawer.getSize();
}
