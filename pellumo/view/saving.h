#pragma once

#include "pellumo/api/pelu_view.h"

#include <optional>

namespace pellumo::view {

// Ends what is being edited and saves, with SaveParams::Flags. A null path is the document's own
// file. 0, or the code of the error.
std::int32_t saveTo(ViewDoc document, FileSystem fileSystem, Path path, std::uint16_t flags);

// The person names the file. Nothing when he cancels.
std::optional<std::int32_t> askAndSave(ViewDoc document);

}
