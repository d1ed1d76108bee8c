#pragma once

#include "pellumo/api/types.h"

#include <cstdint>
#include <string>
#include <unordered_map>
#include <unordered_set>

// The tags of a document know what its pages say by the marked content that it stands in, and where
// there are none, the order in which a page was drawn tells columns from rows. Of both, poppler
// tells nothing, but it does tell the colour of each word: so each mark gets its own, and so does
// each text that no mark is around.

namespace pellumo::graphics {

// The colour of a mark, by its number in a page, or in a form XObject on one. Never 0.
std::uint32_t colourOfMark(CosObj form, std::int32_t number);

// Of the headers and footers that a document with tags repeats on its pages.
inline constexpr std::uint32_t colourOfPagination = 0x3FFFFF;

// Whether it is that of a mark.
bool isColourOfMark(std::uint32_t colour);
// Those of other texts grow from this one on, in the order in which they are drawn.
inline constexpr std::uint32_t firstUnmarkedColour = 0x400000;

// The numbers of the marks that a document's tags name, by their page or form. Pages that were
// taken over from another document have marks, but lack their tags.
using Marks = std::unordered_set<std::int32_t>;
std::unordered_map<CosObj, Marks> findTaggedMarks(CosDoc document);

// Contents in which each text has the colour of the one of these marks that it stands in, or one of
// its own: `texts` counts those of the document. `form` is null for a page, and `tagged` where the
// document has no tags; where it has, a form without marks has the colour of what it stands in. The
// contents need the font `nameOfGap`, whose blank has no width.
inline constexpr const char* nameOfGap = "PelluGap";
std::string colourMarks(const std::string& contents, CosObj resources, CosObj form,
    const Marks* tagged, std::uint32_t& texts);

}
