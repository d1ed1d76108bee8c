#pragma once

#include "pellumo/api/types.h"

#include <optional>

namespace pellumo::view {

// A place in the document that links and actions lead to.
struct Destination {
    std::int32_t page = 0; // from 0
    std::optional<Fixed> top; // in page space, where only a part of the page is meant
};

// A destination may be given by its name. Nothing where the document has no such place.
std::optional<Destination> findDestination(PDDoc document, CosObj destination);

}
