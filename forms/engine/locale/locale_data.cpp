/*
 * Finds the data of locales by name: built-in records by binary search in a sorted table, a form's
 * own ones in a map that xqLocaleSet keeps.
 */
#include "forms/engine/locale/locale_data.h"

#include "forms/engine/locale/locale_id.h"

#include <algorithm>
#include <utility>

namespace {

constexpr LcDataRecord builtinRecords[] = {
#include "forms/engine/locale/data/locale_records.inc"
};

}

xqString NormalizeFallbackLocaleName(const xqString& name)
{
    if (name.isNull())
        return name;
    // Without a dot, find gives npos, and substr then takes the whole name.
    std::string result(name.view().substr(0, name.view().find('.')));
    std::ranges::replace(result, '-', '_');
    return NormaliseLocaleName(result);
}

std::span<const LcDataRecord> GetBuiltinLocaleTable() noexcept
{
    return builtinRecords;
}

const LcDataRecord* FindBuiltinLocaleRecord(std::string_view name) noexcept
{
    const auto nameOf = [](const LcDataRecord& record) { return std::string_view(record.name); };
    const auto found = std::ranges::lower_bound(builtinRecords, name, {}, nameOf);
    // lower_bound gives the first name not less than the one sought, so it may be the end or
    // another locale.
    return found != std::end(builtinRecords) && nameOf(*found) == name ? found : nullptr;
}

bool NumberSymbolsDistinct(const LcRuntimeDataRecord& record)
{
    const xqString& decimal = record.numberSymbols[0];
    const xqString& grouping = record.numberSymbols[1];
    // A null symbol comes from a parent and can't be compared here.
    return decimal.isNull() || grouping.isNull() || decimal != grouping;
}

void xqLocaleSet::registerRecord(const xqString& name, LcRuntimeDataRecord record)
{
    // Stored under the normalised name, while findRecord looks up its argument as it is.
    records_.insert_or_assign(std::string(NormalizeFallbackLocaleName(name).view()),
        std::make_shared<const LcRuntimeDataRecord>(std::move(record)));
}

std::shared_ptr<const LcRuntimeDataRecord> xqLocaleSet::findRecord(std::string_view name) const
{
    const auto found = records_.find(name);
    return found == records_.end() ? nullptr : found->second;
}
