/*
 * Finds line breaks by a table of pairs of line break classes, turned from readable rows into one
 * indexed by class number. CreateBreakFinder keeps or replaces the caller's finder by locale. The
 * built-in finder walks the characters, asks LookupLineBreakPair about the last one that is no
 * space and the present one, and then applies the Japanese lists and the punctuation rule. For
 * Thai, a wrapper hands the work to a finder from a library and holds that library with it.
 */
#include "forms/engine/text/unicode/break_finder.h"

#include "forms/engine/base/dynamic_library.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/text/legacy.h"
#include "forms/engine/text/text_error_ids.h"

#include <algorithm>
#include <array>

namespace {

using enum xqLineBreakClass;

constexpr xqLineBreakClass pairOrder[] = {OP, CL, QU, GL, NS, EX, SY, IS, PR, PO, NU, AL, ID, IN,
    HY, BA, BB, B2, ZW, CM, WJ, H2, H3, JL, JV, JT};

// Rows are the class before and columns the class after, in that order. ^ never breaks, % only
// after spaces and _ always; ? is _ in old forms and % in others.
constexpr const char* pairs[] = {
    "^^^^^^^^^^^^^^^^^^^^^^^^^^", // OP
    "_^%%^^^^_%??__%%__^%^_____", // CL
    "^^%%%^^^%%%%%%%%%%^^^%%%%%", // QU
    "%^%%%^^^%%%%%%%%%%^^^%%%%%", // GL
    "_^%%%^^^______%%__^%^_____", // NS
    "_^%%%^^^______%%__^%^_____", // EX
    "_^%%%^^^__%___%%__^%^_____", // SY
    "_^%%%^^^__%?__%%__^%^_____", // IS
    "%^%%%^^^__%%%_%%__^^^%%%%%", // PR
    "_^%%%^^^______%%__^%^_____", // PO
    "?^%%%^^^_%%%_%%%__^%^_____", // NU
    "?^%%%^^^__%%_%%%__^%^_____", // AL
    "_^%%%^^^_%___%%%__^%^_____", // ID
    "_^%%%^^^_____%%%__^%^_____", // IN
    "_^%%%^^^__%___%%__^%^_____", // HY
    "_^%%%^^^______%%__^%^_____", // BA
    "%^%%%^^^%%%%%%%%%%^^^%%%%%", // BB
    "_^%%%^^^______%%_^^%^_____", // B2
    "__________________^_______", // ZW
    "_^%%%^^^__%%_%%%__^%^_____", // CM
    "%^%%%^^^%%%%%%%%%%^^^%%%%%", // WJ
    "_^%%%^^^_%___%%%__^%^___%%", // H2
    "_^%%%^^^_%___%%%__^%^____%", // H3
    "_^%%%^^^_%___%%%__^%^%%%%_", // JL
    "_^%%%^^^_%___%%%__^%^___%%", // JV
    "_^%%%^^^_%___%%%__^%^____%", // JT
};

// By the numbers of the classes; those without a row break after spaces.
constexpr auto pairsByClass = [] {
    // A class has five bits, so 32 rows and columns take every value and LookupLineBreakPair needs
    // no bounds check.
    std::array<std::array<char, 32>, 32> table{};
    for (auto& row : table)
        row.fill('%');
    for (std::size_t before = 0; before < std::size(pairOrder); ++before) {
        for (std::size_t after = 0; after < std::size(pairOrder); ++after) {
            table[static_cast<std::size_t>(pairOrder[before])]
                 [static_cast<std::size_t>(pairOrder[after])]
                = pairs[before][after];
        }
    }
    return table;
}();

constexpr int breaksAtBrackets = 8; // of the legacy word

// The rules of Japanese typesetting.
constexpr char32_t mayNotEndLine[] = {0x007B, 0x00A7, 0x2018, 0x201C, 0x266F, 0x3008, 0x300A,
    0x300C, 0x300E, 0x3010, 0x3012, 0x3014, 0xFF04, 0xFF08, 0xFF20, 0xFF3B, 0xFFE0, 0xFFE1, 0xFFE5};
// Both lists have to stay in ascending order, since findBreaks uses binary_search on them.
constexpr char32_t mayNotBeginLine[] = {0x007D, 0x2019, 0x201D, 0x3001, 0x3002, 0x3005, 0x3009,
    0x300B, 0x300D, 0x300F, 0x3011, 0x3015, 0x3041, 0x3043, 0x3045, 0x3047, 0x3049, 0x3063, 0x3083,
    0x3085, 0x3087, 0x308E, 0x30A1, 0x30A3, 0x30A5, 0x30A7, 0x30A9, 0x30C3, 0x30E3, 0x30E5, 0x30E7,
    0x30EE, 0x30F5, 0x30F6, 0x30FC, 0xFF01, 0xFF09, 0xFF0C, 0xFF0E, 0xFF1A, 0xFF1B, 0xFF1F, 0xFF3D};

class xqTextDefaultBreakFinder final : public xqTextBreakFinder {
public:
    explicit xqTextDefaultBreakFinder(const xqTextLegacy* legacy)
        : legacy_(legacy)
    {
    }

    // Judges pairs across spaces: in "a b" the pair is a and b, AL before AL gives %, and the
    // space between turns that into a break before b. Without the space the flag stays 0.
    void findBreaks(std::size_t count, const char32_t* characters, const xqCharProps* properties,
        std::uint8_t* flags, bool keepsPunctuation) override
    {
        std::fill_n(flags, count, 0);
        for (std::size_t previous = 0, i = 1; i < count; ++i) {
            if (IsSpaceClass(properties[i]))
                continue;
            const bool followsSpace = i > previous + 1;
            const char32_t before = characters[previous];
            const auto action = LookupLineBreakPair(properties[previous], properties[i], legacy_);
            // The Japanese lists take away direct breaks, also across spaces. With
            // keepsPunctuation, "a-b" loses the break after '-', which lies in the range from ','
            // to '/', while "a- b" keeps it.
            if (action == xqLineBreakAction::direct) {
                flags[i] = !std::ranges::binary_search(mayNotEndLine, before)
                    && !std::ranges::binary_search(mayNotBeginLine, characters[i])
                    && !(keepsPunctuation && !followsSpace && before >= ',' && before <= '/');
            } else {
                // A prohibited pair stays unbroken even with spaces between, as in "( c".
                flags[i] = followsSpace && action == xqLineBreakAction::afterSpaces;
            }
            previous = i;
        }
    }
    const char* getLocaleName() const override { return nullptr; }

private:
    // Not owned, and may be null. It is read at each lookup, so a change to the word shows in a
    // finder that already exists.
    const xqTextLegacy* legacy_;
};

class xqTextLibraryBreakFinder final : public xqTextBreakFinder {
public:
    xqTextLibraryBreakFinder(
        std::unique_ptr<xqDynamicLibrary> library, std::unique_ptr<xqTextBreakFinder> finder)
        : library_(std::move(library))
        , finder_(std::move(finder))
    {
    }

    void findBreaks(std::size_t count, const char32_t* characters, const xqCharProps* properties,
        std::uint8_t* flags, bool keepsPunctuation) override
    {
        finder_->findBreaks(count, characters, properties, flags, keepsPunctuation);
    }
    const char* getLocaleName() const override { return finder_->getLocaleName(); }

private:
    // Declared before finder_ because members are destroyed in reverse order.
    std::unique_ptr<xqDynamicLibrary> library_;
    std::unique_ptr<xqTextBreakFinder> finder_; // which dies before its code
};

// Null when the framework has none for the locale.
std::unique_ptr<xqTextBreakFinder> loadBreakFinder(const xqString& localeName)
{
    std::unique_ptr<xqDynamicLibrary> library = LoadDynamicLibrary("pivklbreakfinder"_xq, true);
    if (!library)
        ThrowEngineError(TextError::languageSupportMissing);
    // A library without the symbol is treated like one without a finder for the locale: the result
    // is null.
    const auto entry = reinterpret_cast<decltype(&xqTextBreakFinderEntry)>(
        library->getSymbol("xqTextBreakFinderEntry"_xq, true));
    std::unique_ptr<xqTextBreakFinder> finder(entry ? entry(localeName.c_str()) : nullptr);
    if (!finder)
        return nullptr;
    return std::make_unique<xqTextLibraryBreakFinder>(std::move(library), std::move(finder));
}

}

xqLineBreakAction LookupLineBreakPair(
    xqCharProps before, xqCharProps after, const xqTextLegacy* legacy)
{
    const char action = pairsByClass[static_cast<std::size_t>(LineBreakClassOf(before))]
                                    [static_cast<std::size_t>(LineBreakClassOf(after))];
    // AL before OP is ?, so in "f(" a legacy word with this bit gives a direct break before the
    // bracket; otherwise only spaces allow one.
    if (action == '_' || (action == '?' && legacy && legacy->has(breaksAtBrackets)))
        return xqLineBreakAction::direct;
    return action == '^' ? xqLineBreakAction::prohibited : xqLineBreakAction::afterSpaces;
}

xqTextBreakFinder& CreateBreakFinder(
    xqLocaleId locale, std::unique_ptr<xqTextBreakFinder>& finder, const xqTextLegacy* legacy)
{
    // Null means no finder or the built-in one, so only a named finder is dropped for a locale
    // that isn't Thai.
    const char* currentName = finder ? finder->getLocaleName() : nullptr;
    if (!IsThaiLocale(locale)) {
        if (currentName)
            finder.reset();
    } else if (const xqString name = GetLocaleName(locale); !currentName || name != currentName) {
        // The old finder is replaced only after loading has succeeded. If there is none for the
        // name, it stays, or the built-in one is made below; as that one has no name, the next
        // call for Thai tries the library again.
        if (auto loaded = loadBreakFinder(name))
            finder = std::move(loaded);
    }
    if (!finder)
        finder = std::make_unique<xqTextDefaultBreakFinder>(legacy);
    return *finder;
}
