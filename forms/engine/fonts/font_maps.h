#pragma once

#include "forms/engine/fonts/font_encodings.h"
#include "forms/engine/fonts/font_info.h"

#include <map>
#include <optional>
#include <vector>

class xqFontItem;

// One side of a font map, written "Arial_Bold_*". What is open is any style on the side that is
// asked for, and the request's own on the other.
struct xqFontMapKey {
    explicit xqFontMapKey(const xqString& key);

    xqString typeface;
    xqAtom typefaceKey;
    std::optional<bool> bold, italic;
};

struct xqCodeRange {
    friend bool operator==(xqCodeRange, xqCodeRange) = default;

    char32_t low, high;
};

// Has one font drawn with another.
struct xqFontMapRecord {
    xqFontMapKey from, to;
    bool always; // else only when the font that is asked for is missing
    bool noSubstitutionRecord;
    std::vector<xqCodeRange> codeRanges; // the characters it is for; none for any request
    bool requestKnownMissing = false;
    std::multimap<FontEncodingId, xqFontItem*> fontsByEncoding; // what it has led to
};
