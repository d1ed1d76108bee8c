#pragma once

#include "forms/engine/base/objects.h"
#include "forms/engine/base/xq_string.h"

#include <array>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// What a locale says of its own; whatever is null or empty comes from its parents. Patterns are
// written in the symbols of picture clauses.
template <class Text> struct LocaleRecord {
    std::array<Text, 12> monthNames{};
    std::array<Text, 12> monthAbbrs{};
    std::array<Text, 7> dayNames{}; // from Sunday on
    std::array<Text, 7> dayAbbrs{};
    std::array<Text, 2> meridiemNames{}; // before and after noon
    std::array<Text, 2> eraNames{}; // before and in the common era
    std::array<Text, 4> datePatterns{}; // full, long, medium, short
    std::array<Text, 4> timePatterns{}; // likewise
    std::array<Text, 3> numberPatterns{}; // decimal, currency, percent
    std::array<Text, 1> patternLetters{}; // the locale's own, of each field of a pattern
    std::array<Text, 5> numberSymbols{}; // decimal, grouping, percent, minus, zero
    std::array<Text, 2> currency{}; // symbol, ISO code
};

struct LcDataRecord {
    const char* name;
    LocaleRecord<const char*> texts;
};

// The spelling under which the data of a locale is found: "de-ch.UTF-8" becomes "de_CH".
xqString NormalizeFallbackLocaleName(const xqString& name);

// Sorted by name.
std::span<const LcDataRecord> GetBuiltinLocaleTable() noexcept;
// By its exact name; null when there is none.
const LcDataRecord* FindBuiltinLocaleRecord(std::string_view name) noexcept;

// A locale that a form defines.
struct LcRuntimeDataRecord : LocaleRecord<xqString> {
    std::optional<std::vector<xqString>> typefaces; // in order of preference
};

// False when decimals and groups would look the same, so that no number could be read.
bool NumberSymbolsDistinct(const LcRuntimeDataRecord& record);

// The locales that one form defines. It belongs to the form's document: other documents never see
// them.
class xqLocaleSet : public xqObjImpl {
public:
    // In place of an earlier one of the same name, which lives on in the fallback lists that have
    // it.
    void registerRecord(const xqString& name, LcRuntimeDataRecord record);
    // By its normalised name; null when there is none.
    std::shared_ptr<const LcRuntimeDataRecord> findRecord(std::string_view name) const;

private:
    std::map<std::string, std::shared_ptr<const LcRuntimeDataRecord>, std::less<>> records_;
};
