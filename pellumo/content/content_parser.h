#pragma once

#include "pellumo/content/elements.h"

namespace pellumo::content {

// Fills an empty content with what a content stream draws, each thing with the graphics state that
// it is drawn in. Operators are kept as they were written; those that mean nothing are left out.
void parseContent(Content& content, const std::string& operators, CosDoc document);

}
