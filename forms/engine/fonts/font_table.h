#pragma once

#include "forms/engine/fonts/font_item.h"

#include <array>
#include <functional>

// The open fonts of a service: one item for a typeface, style and encoding. None is ever removed.
class xqFontTable {
public:
    using Encodings = std::map<FontEncodingId, std::unique_ptr<xqFontItem>>;

    // The item, or the one that has its place already.
    xqFontItem& addFont(std::unique_ptr<xqFontItem> item);

    // Null when there is none. For the unknown encoding, the item with the lowest.
    xqFontItem* findFont(xqAtom typefaceKey, bool bold, bool italic, FontEncodingId id) const;
    xqFontItem* findFontByTypeface(
        const xqString& typeface, bool bold, bool italic, FontEncodingId id) const;
    xqFontItem* findFontForRequest(
        const xqFontInfo& request, const xqFontEncoding* encoding = nullptr) const;
    xqFontItem* findAnyStyleCoveringText(const xqFontInfo& request, const xqString& text) const;
    xqFontItem* getFirstFont() const { return firstFont_; }
    // The encodings of fonts with the request's typeface and style, also the ones that are added
    // later.
    const Encodings& getEncodings(const xqFontInfo& request);

    void forEachFont(const std::function<void(xqFontItem&)>& visit) const;
    void assignResourceTags();

private:
    std::unordered_map<xqAtom, std::array<Encodings, 4>> typefaces_;
    xqFontItem* firstFont_ = nullptr;
};
