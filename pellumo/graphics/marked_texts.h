#pragma once

#include "pellumo/api/types.h"

#include <cstdint>
#include <string>
#include <unordered_map>
#include <unordered_set>

// The tags of a document know what its pages say by the marked content that it stands in. Of that,
// poppler tells nothing, but it does tell the colour of each word: so each mark gets its own.

namespace pellumo::graphics {

// The colour of a mark, by its number in a page, or in a form XObject on one. Never 0.
std::uint32_t colourOfMark(CosObj form, std::int32_t number);

// The numbers of the marks that a document's tags name, by their page or form. Pages that were
// taken over from another document have marks, but lack their tags.
using Marks = std::unordered_set<std::int32_t>;
std::unordered_map<CosObj, Marks> findTaggedMarks(CosDoc document);

// Contents in which each text has the colour of the one of these marks that it stands in, or 0.
// `form` is null for a page. They need the font `nameOfGap`, whose blank has no width.
inline constexpr const char* nameOfGap = "PelluGap";
std::string colourMarks(
    const std::string& contents, CosObj resources, CosObj form, const Marks& tagged);

}
