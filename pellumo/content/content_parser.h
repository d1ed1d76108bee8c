#pragma once

#include "pellumo/content/elements.h"

namespace pellumo::content {

struct ParsedContent {
    std::vector<Content::Slot> slots;
    std::string tail; // operators behind the last element
};

// Cuts a content stream into what draws and what does not. Every operator is kept as it was
// written, and saved graphics states are balanced. Given a document for their property
// dictionaries, marked content becomes containers.
ParsedContent parseContent(std::string_view content, CosObj resources, CosDoc document = nullptr);

}
