#pragma once

#include "pellumo/api/types.h"

#include <cstdint>
#include <span>
#include <vector>

namespace pellumo::graphics {

// Those of the pages where the annotations leave white paper in the place of something dark, or a
// bar of any colour in the place of letters. What people see through, as the colour of a marker,
// counts as little as a frame, or as one of them that is the icon of a note.
// Raises errMissingLibrary without Cairo and poppler.
struct CoveredPages {
    std::vector<std::int32_t> covered;
    std::vector<std::int32_t> onPaper; // where that goes for the printed page alone
    std::vector<std::int32_t>
        unknown; // one takes too long to be painted, and the others come later
};
CoveredPages findCoveredPages(CosDoc document, std::span<const std::int32_t> pages,
    const std::vector<CosObj>& annotations, const std::vector<CosObj>& icons);

}
