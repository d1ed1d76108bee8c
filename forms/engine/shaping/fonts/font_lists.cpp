/*
 * Keeps font records in a hash table, found by name, and an index by font id that points into it.
 * Clearing switches the index off, so that many records can be added before rebuildIndex fills it
 * in one pass; after that, adding and removing keep the two in step.
 */
#include "forms/engine/shaping/fonts/font_lists.h"

#include "pellumo/api/ascii.h"

#include <algorithm>

namespace shaping {

namespace {

bool equalsInAnyCase(std::string_view a, std::string_view b)
{
    const auto lower = [](char letter) { return toASCIILower(letter); };
    return std::ranges::equal(a, b, {}, lower, lower);
}

bool isRegularStyle(std::string_view style)
{
    return std::ranges::any_of(
        std::initializer_list<std::string_view>{"", "Regular", "Plain", "Roman"},
        [&](std::string_view regular) { return equalsInAnyCase(style, regular); });
}

}

void WRRuntimeFontList::clearRuntimeFonts()
{
    records_.removeAll();
    index_.clear();
    maintainsIndex_ = false;
}

void WRRuntimeFontList::rebuildIndex()
{
    index_.clear();
    for (std::size_t bucket = 0; bucket < records_.getBucketCount(); ++bucket) {
        for (auto* entry = records_.getBucket(bucket); entry; entry = entry->next)
            index_.emplace(entry->font, entry);
    }
    maintainsIndex_ = true;
}

WRRuntimeFontRec& WRRuntimeFontList::addRuntimeFont(WRRuntimeFontRec record)
{
    WRRuntimeFontRec& stored = records_.insert(std::move(record));
    if (maintainsIndex_)
        index_.emplace(stored.font, &stored);
    return stored;
}

void WRRuntimeFontList::removeRuntimeFont(FontID font)
{
    // A font may have several records, and each pass takes one out of the index and then the
    // table. While the index is off, nothing is found or removed.
    while (const auto indexed = index_.extract(font))
        records_.remove(*indexed.mapped());
}

WRRuntimeFontRec* WRRuntimeFontList::findById(FontID font) const
{
    const auto found = index_.find(font);
    return found == index_.end() ? nullptr : found->second;
}

WRRuntimeFontRec* WRRuntimeFontList::findLiveByName(std::string_view name) const
{
    if (WRRuntimeFontRec* named = findByName(name, macPlatform); named && named->font)
        return named;
    return records_.findIf(
        [&](const WRRuntimeFontRec& record) { return record.font && record.fullName == name; });
}

WRRuntimeFontRec* WRRuntimeFontList::findByFamilyAndStyle(
    std::string_view family, std::string_view style, MatchQuality& quality) const
{
    using enum MatchQuality;
    // The last resort comes only after the family itself has been tried too.
    if (equalsInAnyCase(family, "Times New Roman")) {
        // This name is tried first but its result is taken only if really of that family;
        // otherwise the loop below tries the name asked for. The inner call has another name, so
        // it doesn't recurse again.
        WRRuntimeFontRec* found = findByFamilyAndStyle("Times New Roman PS MT", style, quality);
        if (quality < otherFamily)
            return found;
    }
    // Each round searches the whole table with a looser rule, so an exact match wins wherever it
    // lies. The last one ignores both names and takes any style of "Times".
    for (const MatchQuality wanted : {exact, regularStyle, anyStyle, otherFamily}) {
        WRRuntimeFontRec* found = records_.findIf([&](const WRRuntimeFontRec& record) {
            return record.font
                && equalsInAnyCase(record.familyName, wanted == otherFamily ? "Times" : family)
                && (wanted != exact || equalsInAnyCase(record.styleName, style))
                && (wanted != regularStyle || isRegularStyle(record.styleName));
        });
        if (found) {
            quality = wanted;
            return found;
        }
    }
    quality = none;
    return nullptr;
}

WRRuntimeFontRec* WRRuntimeFontList::findByFamily(std::string_view family) const
{
    return records_.findIf(
        [&](const WRRuntimeFontRec& record) { return record.font && record.familyName == family; });
}

}
