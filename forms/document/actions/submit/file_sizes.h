#pragma once

#include "pellumo/api/types.h"

#include <optional>

// How long the document's file was before the first of the saves that have appended to it. Nothing
// when there was none.
std::optional<std::int64_t> GetOriginalFileSize(PDDoc document);
void ForgetDocumentFileSize(PDDoc document);
