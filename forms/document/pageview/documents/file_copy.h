#pragma once

#include "pellumo/api/types.h"

#include <memory>
#include <type_traits>

struct CloseFileCopy {
    void operator()(PDDoc document) const;
};
using FileCopy = std::unique_ptr<std::remove_pointer_t<PDDoc>, CloseFileCopy>;

// Of the document's file, for scripts: they may do more than calculate and format.
FileCopy OpenFileCopy(PDDoc document);
