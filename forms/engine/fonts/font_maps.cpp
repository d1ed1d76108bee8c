/*
 * Keeps the maps that have one font drawn with another, and applies them to requests. A map is
 * filed under the typeface that it replaces, and findMapRecord picks the record that governs a
 * request. applyFontMap rewrites the request in place, so rememberMapResult must be given the
 * request as it was before, or it would look under the wrong typeface. The item that it stores in
 * the record lets a later applyFontMap for the same encoding and style answer at once.
 */
#include "forms/engine/fonts/font_maps.h"

#include "forms/engine/fonts/font_service.h"

#include <algorithm>
#include <charconv>

namespace {

// Cuts the last word off the key, and tells whether it is that one; nothing for "*".
std::optional<bool> takeStyleWord(xqString& key, std::string_view word)
{
    const std::size_t at = key.view().rfind('_');
    // A key without an underscore is left whole, and its style counts as plain, not as open.
    if (at == std::string_view::npos)
        return false;
    const xqString taken = key.substring(at + 1);
    key.truncate(at);
    return taken == "*" ? std::nullopt : std::optional(taken.compareNoCase(word) == 0);
}

char32_t parseCodePoint(xqString text)
{
    if (text.compareNoCase("U+", 2) == 0)
        text.remove(0, 2);
    // Text that doesn't start with a hexadecimal digit leaves this 0.
    std::uint32_t value = 0;
    std::from_chars(text.c_str(), text.c_str() + text.length(), value, 16);
    return value;
}

std::vector<xqCodeRange> parseRanges(xqString text)
{
    text.trimTrailingSpace();
    // Sorted by the text of the low end, so that ranges listed in another order still compare
    // equal in addFontMap. That needn't be the order of the numbers.
    std::multimap<xqString, xqCodeRange> byLowText;
    std::size_t position = 0;
    while (std::optional<xqString> piece = text.nextToken(","_xq, position)) {
        piece->trimLeadingSpace();
        const std::optional<std::size_t> dash = piece->findChar('-');
        const xqString low = piece->substring(0, dash.value_or(xqString::toEnd));
        const xqString high = dash ? piece->substring(*dash + 1) : low;
        byLowText.emplace(low, xqCodeRange{parseCodePoint(low), parseCodePoint(high)});
    }
    std::vector<xqCodeRange> ranges;
    for (const auto& [low, range] : byLowText)
        ranges.push_back(range);
    return ranges;
}

bool isFor(const xqFontMapRecord& map, const xqFontInfo& request, char32_t character)
{
    const auto holdsCharacter
        = [&](xqCodeRange range) { return range.low <= character && character <= range.high; };
    // A map with ranges never serves a request without a character, since 0 fails here. An open
    // style takes the request's own value and so agrees with it.
    return (map.codeRanges.empty()
               || (character && std::ranges::any_of(map.codeRanges, holdsCharacter)))
        && map.from.bold.value_or(request.isBold()) == request.isBold()
        && map.from.italic.value_or(request.isItalic()) == request.isItalic();
}

}

xqFontMapKey::xqFontMapKey(const xqString& key)
    : typeface(key)
{
    // The words go by place, from the end: "Arial_Bold_*" gives up "*" first, so italic is open,
    // then "Bold", so bold is true. The key is interned last, or it would hold the style words
    // too.
    italic = takeStyleWord(typeface, "italic");
    bold = takeStyleWord(typeface, "bold");
    typefaceKey = InternTypefaceKey(typeface);
}

void xqFontService::addFontMap(const xqString& fromKey, const xqString& toKey, bool always,
    bool noSubstitutionRecord, const xqString& ranges)
{
    xqFontMapRecord map{xqFontMapKey(fromKey), xqFontMapKey(toKey), always, noSubstitutionRecord,
        parseRanges(ranges)};
    if (!ranges.isEmpty())
        setFlag(hasRangedMaps, true);
    std::list<xqFontMapRecord>& maps = fontMaps_[map.from.typefaceKey];
    const auto same = std::ranges::find_if(maps, [&](const xqFontMapRecord& other) {
        return other.from.bold == map.from.bold && other.from.italic == map.from.italic
            && other.codeRanges == map.codeRanges;
    });
    // A replaced record keeps its place but loses the items it remembered. A new one goes behind
    // the first and ahead of the rest: adding A, B and C gives A, C, B.
    if (same != maps.end())
        *same = std::move(map);
    else
        maps.insert(maps.empty() ? maps.end() : std::next(maps.begin()), std::move(map));
}

void xqFontService::addTypefaceMap(
    const xqString& fromKey, const xqString& toKey, bool always, const xqString& ranges)
{
    addFontMap(fromKey, toKey, always, false, ranges);
}

void xqFontService::addRasterFallbackMaps(const xqFontInfo& request)
{
    // Backwards, because an insertion lands in second place: with a map X there already, a, b and
    // c go in as c, b, a and end up as X, a, b, c.
    for (auto entry = rasterFallbacks_.rbegin(); entry != rasterFallbacks_.rend(); ++entry)
        addTypefaceMap(
            ConcatStrings(request.getTypeface(), "_*_*"), entry->first, true, entry->second);
}

xqFontMapRecord* xqFontService::findMapRecord(const xqFontInfo& request, char32_t character)
{
    const auto maps = fontMaps_.find(request.getTypefaceKey());
    if (maps == fontMaps_.end())
        return nullptr;
    xqFontMapRecord* answer = nullptr;
    for (xqFontMapRecord& map : maps->second) {
        if (!isFor(map, request, character))
            continue;
        // A map for the very character may still follow.
        const bool isProvisional = character && map.codeRanges.empty();
        // Only the answer "missing" is kept; a font that was available is looked up again the next
        // time.
        if (!map.always && !map.requestKnownMissing)
            map.requestKnownMissing = !isFontAvailable(request);
        if (map.always || map.requestKnownMissing)
            answer = &map;
        // The first match that isn't provisional ends the search, even if it doesn't apply because
        // the font is available. The provisional answer then stands.
        if (!isProvisional)
            break;
    }
    return answer;
}

xqFontItem* xqFontService::applyFontMap(
    xqFontInfo& request, const xqFontEncoding* encoding, char32_t character)
{
    xqFontItem* remembered = nullptr;
    if (const xqFontMapRecord* map = findMapRecord(request, character)) {
        const xqString oldKey = request.getStyleKey();
        request.setTypeface(map->to.typeface, map->to.typefaceKey);
        request.setStyle(
            map->to.bold.value_or(request.isBold()), map->to.italic.value_or(request.isItalic()));
        // A map with an open style can lead to items in several styles, so the encoding alone
        // doesn't tell which to take.
        const auto [first, last] = map->fontsByEncoding.equal_range(GetFontEncodingId(encoding));
        const auto found = std::find_if(first, last, [&](const auto& entry) {
            return entry.second->isBold() == request.isBold()
                && entry.second->isItalic() == request.isItalic();
        });
        if (found != last)
            remembered = found->second;
        else if (!map->noSubstitutionRecord)
            addSubstitution(oldKey, request.getStyleKey());
    }
    applyRegisteredFont(request);
    return remembered;
}

void xqFontService::rememberMapResult(
    const xqFontInfo& request, xqFontItem& item, const xqFontEncoding* encoding)
{
    // Asked without a character, so a map with ranges is never given an item to remember.
    xqFontMapRecord* map = findMapRecord(request);
    if (!map)
        return;
    const auto [first, last] = map->fontsByEncoding.equal_range(GetFontEncodingId(encoding));
    if (std::none_of(first, last, [&](const auto& entry) { return entry.second == &item; }))
        map->fontsByEncoding.emplace(GetFontEncodingId(encoding), &item);
}

bool xqFontService::mapSuppressesSubstitution(const xqFontInfo& request)
{
    const xqFontMapRecord* map = findMapRecord(request);
    return map && map->noSubstitutionRecord;
}

bool xqFontService::addSubstitution(const xqString& requestKey, const xqString& fontKey)
{
    // Equal keys leave the table untouched. Otherwise the old value tells whether anything
    // changed: noting the same pair twice gives true, then false.
    return requestKey != fontKey && std::exchange(substitutions_[requestKey], fontKey) != fontKey;
}
