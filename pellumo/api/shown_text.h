#pragma once

#include "pellumo/api/core_tool.h"

// What the pages say in each of these places, as people see it, and on one line; null on a page
// that can't be read. `pages` has the page of each place. The texts are the caller's. Ask for all
// at once: the document is written down for each call.
inline constexpr TableEntry<CoreToolTable, 68,
    void(PDDoc document, const std::int32_t* pages, const FixedRect* places, std::int32_t count,
        HostText* texts)>
    readShownTexts;

// The whole text that a form XObject shows, such as the look of a field. It is the caller's.
inline constexpr TableEntry<CoreToolTable, 69, HostText(CosObj form)> readDrawnText;

// Whether a text surely looks right in that font of a document, whichever program has drawn it. The
// font may be null.
inline constexpr TableEntry<CoreToolTable, 86, bool(CosObj font, HostText text)> isSurelyLegible;

// The widget below a field whose own value is newer than the field's, by what the page shows; null
// where the field's counts.
inline constexpr TableEntry<CoreToolTable, 82, CosObj(CosObj field)> findNewerValue;

// A number with a fraction as its file has it, also one that is too large for Fixed. The text is
// the caller's.
inline constexpr TableEntry<CoreToolTable, 94, HostText(CosObj number)> readWrittenNumber;
