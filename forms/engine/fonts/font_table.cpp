/*
 * Stores items by typeface key, then by one of four style slots, then by encoding in an ordered
 * map. The table owns them, and the pointers and references it hands out stay good as more are
 * added, since the containers keep their nodes in place.
 */
#include "forms/engine/fonts/font_table.h"

namespace {

// Gives 0 for plain, 1 for bold, 2 for italic and 3 for both, which fills the array of four
// exactly.
std::size_t styleSlot(bool bold, bool italic)
{
    return (bold ? 1 : 0) + (italic ? 2 : 0);
}

}

xqFontItem& xqFontTable::addFont(std::unique_ptr<xqFontItem> item)
{
    Encodings& encodings
        = typefaces_[item->getTypefaceKey()][styleSlot(item->isBold(), item->isItalic())];
    const FontEncodingId id = item->getEncodingId();
    // When the place is taken, try_emplace leaves the argument alone: the older item is returned
    // and the new one is destroyed with the parameter.
    xqFontItem& added = *encodings.try_emplace(id, std::move(item)).first->second;
    if (!firstFont_)
        firstFont_ = &added;
    return added;
}

xqFontItem* xqFontTable::findFont(
    xqAtom typefaceKey, bool bold, bool italic, FontEncodingId id) const
{
    const auto styles = typefaces_.find(typefaceKey);
    if (styles == typefaces_.end())
        return nullptr;
    const Encodings& encodings = styles->second[styleSlot(bold, italic)];
    // The map is sorted by id, so its beginning is the lowest; in an empty map that equals the end
    // and gives null.
    const auto found = id == FontEncodingId::unknown ? encodings.begin() : encodings.find(id);
    return found == encodings.end() ? nullptr : found->second.get();
}

xqFontItem* xqFontTable::findFontByTypeface(
    const xqString& typeface, bool bold, bool italic, FontEncodingId id) const
{
    // Typeface keys are in lower case, so a copy is lowered before the atom is looked up.
    return findFont(FindAtom(xqString(typeface).toLowerRange()), bold, italic, id);
}

xqFontItem* xqFontTable::findFontForRequest(
    const xqFontInfo& request, const xqFontEncoding* encoding) const
{
    return findFont(request.getTypefaceKey(), request.isBold(), request.isItalic(),
        GetFontEncodingId(encoding));
}

xqFontItem* xqFontTable::findAnyStyleCoveringText(
    const xqFontInfo& request, const xqString& text) const
{
    const auto styles = typefaces_.find(request.getTypefaceKey());
    if (styles == typefaces_.end())
        return nullptr;
    // Goes through plain, bold, italic and bold italic in turn, whatever style was requested.
    for (const Encodings& encodings : styles->second)
        for (const auto& [id, item] : encodings)
            if (item->supportsText(text))
                return item.get();
    return nullptr;
}

const xqFontTable::Encodings& xqFontTable::getEncodings(const xqFontInfo& request)
{
    // Creates the entry if there is none, so that the caller gets a reference that later additions
    // will fill.
    return typefaces_[request.getTypefaceKey()][styleSlot(request.isBold(), request.isItalic())];
}

void xqFontTable::forEachFont(const std::function<void(xqFontItem&)>& visit) const
{
    for (const auto& [typeface, styles] : typefaces_)
        for (const Encodings& encodings : styles)
            for (const auto& [id, item] : encodings)
                visit(*item);
}

void xqFontTable::assignResourceTags()
{
    forEachFont([](xqFontItem& item) { item.setResourceTag("1"_xq); });
}
