#pragma once

#include "pellumo/api/types.h"

#include <memory>
#include <type_traits>

namespace pellumo::security {

struct CloseStillCopy {
    void operator()(PDDoc document) const;
};
using StillCopy = std::unique_ptr<std::remove_pointer_t<PDDoc>, CloseStillCopy>;

// The document as its file has it, in which no script runs: an XFA form says there what it said
// when it was last saved. Null for one that has no file. One at a time.
StillCopy openStillCopy(PDDoc document);
bool isStillCopy(PDDoc document);

}
