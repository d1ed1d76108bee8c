/*
 * Turns a locale name into a chain of data records, from the name itself through its shorter forms
 * to "root", and answers look-ups with the first record that has the text. The constructor builds
 * the chain once, and copies share it. Most getters name a field and an index for find, while
 * typefaces are taken as a whole list from one record. The chain also keeps the form's locales, so
 * that withName and forValues can build a new one for another name.
 */
#include "forms/engine/locale/fallback_list.h"

#include <algorithm>

namespace {

// The fields of both kinds of records.
constexpr auto monthNames = [](const auto& record) { return std::span(record.monthNames); };
constexpr auto monthAbbrs = [](const auto& record) { return std::span(record.monthAbbrs); };
constexpr auto dayNames = [](const auto& record) { return std::span(record.dayNames); };
constexpr auto dayAbbrs = [](const auto& record) { return std::span(record.dayAbbrs); };
constexpr auto meridiemNames = [](const auto& record) { return std::span(record.meridiemNames); };
constexpr auto eraNames = [](const auto& record) { return std::span(record.eraNames); };
constexpr auto numberPatterns = [](const auto& record) { return std::span(record.numberPatterns); };
constexpr auto datePatterns = [](const auto& record) { return std::span(record.datePatterns); };
constexpr auto timePatterns = [](const auto& record) { return std::span(record.timePatterns); };
constexpr auto patternLetters = [](const auto& record) { return std::span(record.patternLetters); };
constexpr auto numberSymbols = [](const auto& record) { return std::span(record.numberSymbols); };
constexpr auto currency = [](const auto& record) { return std::span(record.currency); };

// Records hold their patterns from full to short, the reverse of the style numbers: style 4 gives
// index 0 and style 1 gives index 3. Any other style, such as 0 or 9, takes the entry of style 2
// and so gives index 2.
std::size_t patternIndex(std::int32_t style)
{
    constexpr std::size_t shortToFull[] = {3, 2, 1, 0};
    return shortToFull[style >= 1 && style <= 4 ? style - 1 : 1];
}

// One typeface for each of these: sans serif, serif, monospaced, symbols, Hebrew, Arabic, Thai,
// Japanese gothic and mincho, traditional Chinese, simplified Chinese, Korean, Devanagari; and one
// for newer signs, such as those of currencies. The first three must be free to embed, or letters
// beyond Latin 1 find no font.
constexpr std::string_view defaultTypefaces[] = {"Liberation Sans", "Liberation Serif",
    "Liberation Mono", "Standard Symbols PS", "Noto Sans Hebrew", "Noto Sans Arabic",
    "Noto Sans Thai", "Noto Sans CJK JP", "Noto Serif CJK JP", "Noto Sans CJK TC",
    "Noto Sans CJK SC", "Noto Sans CJK KR", "Noto Sans Devanagari", "DejaVu Sans"};

// The default typefaces that suit a built-in locale best; none when it leaves that to its parents.
std::span<const std::string_view> ownTypefaces(std::string_view locale)
{
    // A run of neighbours in defaultTypefaces. The runs are given by position, so a typeface added
    // or moved there needs these numbers changed too.
    struct Range {
        std::string_view locale;
        std::size_t first, count;
    };
    // "ja" with {7, 2} means the two Japanese typefaces. "ja_JP" has no row and so gets them from
    // its parent. The row of "root" serves locales whose chain holds no other row.
    constexpr Range ranges[] = {{"ar", 5, 1}, {"eu", 0, 12}, {"fa", 5, 1}, {"he", 4, 1},
        {"ja", 7, 2}, {"ko", 11, 1}, {"root", 0, 12}, {"th", 6, 1}, {"tl", 0, 12}, {"zh", 10, 1},
        {"zh_HK", 9, 1}, {"zh_SG", 9, 1}, {"zh_TW", 9, 1}};
    const auto range = std::ranges::find(ranges, locale, &Range::locale);
    if (range == std::end(ranges))
        return {};
    return std::span(defaultTypefaces).subspan(range->first, range->count);
}

}

xqLocaleFallbackList::xqLocaleFallbackList(
    const xqString& name, xqRef<const xqLocaleSet> formLocales)
{
    // The chain is filled here and is const from then on, which is what lets copies of the list
    // share it.
    const xqRef<Chain> chain = makeRef<Chain>();
    chain->name = NormalizeFallbackLocaleName(name);
    chain->id = xqLocaleId(chain->name);
    // Cuts the name at its last "_" or "@" in each round: "de_DE@euro", "de_DE", "de", then
    // "root". An empty name goes straight to "root". The parts are views into chain->name, which
    // must therefore stay unchanged during the loop.
    for (std::string_view part = chain->name;;) {
        // The form's record goes before the built-in one of the same name, but behind a built-in
        // one of a longer name.
        if (formLocales)
            if (auto record = formLocales->findRecord(part))
                chain->entries.push_back({.ofForm = std::move(record)});
        if (const LcDataRecord* record = FindBuiltinLocaleRecord(part))
            chain->entries.push_back({.builtin = record});
        if (part == "root")
            break;
        const std::size_t separator = part.find_last_of("_@");
        part = separator == part.npos ? "root" : part.substr(0, separator);
    }
    chain->formLocales = std::move(formLocales);
    chain_ = chain;
}

const xqLocaleFallbackList& xqLocaleFallbackList::getDefault()
{
    static const xqLocaleFallbackList locale(GetDefaultLocaleName());
    return locale;
}

// Looks the records up anew, so it also sees those that the form has registered since this list
// was made, even for the same name.
xqLocaleFallbackList xqLocaleFallbackList::withName(const xqString& name) const
{
    return {name, chain_->formLocales};
}

xqLocaleFallbackList xqLocaleFallbackList::forValues() const
{
    // Resolves the system's name in turn, since it may be unknown as well. The recursion ends
    // because that name isn't empty.
    if (getName().isEmpty())
        return withName(GetSystemLocaleName()).forValues();
    // A name without an id is still good if the form defines it. The whole name must match; a
    // record of its parent doesn't count.
    if (getId().value <= 0 && chain_->formLocales && chain_->formLocales->findRecord(getName()))
        return *this;
    // A known id gives the plain name, so "de_DE@euro" becomes "de_DE". When the name is that
    // already, the chain is shared rather than built again.
    const xqString name = getId().value > 0 ? GetLocaleName(getId()) : GetDefaultLocaleName();
    return name == getName() ? *this : withName(name);
}

// The text at the index of a field, of the first record that has one.
template <class Field> xqString xqLocaleFallbackList::find(Field field, std::size_t index) const
{
    for (const Entry& entry : chain_->entries) {
        // A built-in record marks a text that it lacks with null, a record of the form with an
        // empty string. Both, like an index past the end, pass the question on to the next entry,
        // so one field can be put together from several records.
        if (entry.builtin) {
            const auto texts = field(entry.builtin->texts);
            if (index < texts.size() && texts[index])
                return xqString::borrow(texts[index]);
        } else {
            const auto texts = field(*entry.ofForm);
            if (index < texts.size() && !texts[index].isEmpty())
                return texts[index];
        }
    }
    return xqString::getEmpty();
}

xqString xqLocaleFallbackList::getMonthName(std::size_t month) const
{
    return find(monthNames, month);
}
xqString xqLocaleFallbackList::getMonthAbbr(std::size_t month) const
{
    return find(monthAbbrs, month);
}
xqString xqLocaleFallbackList::getDayName(std::size_t day) const
{
    return find(dayNames, day);
}
xqString xqLocaleFallbackList::getDayAbbr(std::size_t day) const
{
    return find(dayAbbrs, day);
}
xqString xqLocaleFallbackList::getMeridiemName(std::size_t index) const
{
    return find(meridiemNames, index);
}
xqString xqLocaleFallbackList::getEraName(std::size_t index) const
{
    return find(eraNames, index);
}
xqString xqLocaleFallbackList::getNumberPattern(std::size_t index) const
{
    return find(numberPatterns, index);
}
xqString xqLocaleFallbackList::getDatePattern(std::int32_t style) const
{
    return find(datePatterns, patternIndex(style));
}
xqString xqLocaleFallbackList::getTimePattern(std::int32_t style) const
{
    return find(timePatterns, patternIndex(style));
}
xqString xqLocaleFallbackList::getPatternLetters() const
{
    return find(patternLetters);
}

// numberSymbols holds the decimal, grouping, percent and minus symbols and the zero digit, in this
// order. A form that gives the first alone gets the others from further down the chain.
xqString xqLocaleFallbackList::getDecimalSymbol() const
{
    return find(numberSymbols, 0);
}
xqString xqLocaleFallbackList::getGroupingSymbol() const
{
    return find(numberSymbols, 1);
}
xqString xqLocaleFallbackList::getPercentSymbol() const
{
    return find(numberSymbols, 2);
}
xqString xqLocaleFallbackList::getMinusSymbol() const
{
    return find(numberSymbols, 3);
}
xqString xqLocaleFallbackList::getCurrencySymbol() const
{
    return find(currency, 0);
}
xqString xqLocaleFallbackList::getCurrencyCode() const
{
    return find(currency, 1);
}
char32_t xqLocaleFallbackList::getZeroDigit() const
{
    std::size_t position = 0;
    // The digit is stored as text and may take several bytes, so a whole code point is read.
    return find(numberSymbols, 4).nextCodePoint(position);
}

std::size_t xqLocaleFallbackList::countFractionDigits(const xqString& number) const
{
    // For "12.345" the symbol is found at 2 and the counting starts behind it, which gives 3.
    // Whatever follows is counted, digits or not, and a digit beyond ASCII counts as one.
    const xqString decimal = getDecimalSymbol();
    const auto found = number.find(decimal);
    return found ? number.countCodePoints(*found + decimal.length()) : 0;
}

std::vector<xqString> xqLocaleFallbackList::getTypefaces() const
{
    for (const Entry& entry : chain_->entries) {
        if (!entry.builtin) {
            // A list of the form is taken as it is, even an empty one, with no default typefaces
            // added.
            if (entry.ofForm->typefaces)
                return *entry.ofForm->typefaces;
            continue;
        }
        const auto own = ownTypefaces(entry.builtin->name);
        if (own.empty())
            continue;
        std::vector<xqString> typefaces;
        for (const std::string_view typeface : own)
            typefaces.push_back(xqString::borrow(typeface));
        // The other defaults follow in their usual order, so that the whole list is on offer and
        // the locale changes just what comes first.
        for (const std::string_view typeface : defaultTypefaces)
            if (std::ranges::find(own, typeface) == own.end())
                typefaces.push_back(xqString::borrow(typeface));
        return typefaces;
    }
    return {};
}
