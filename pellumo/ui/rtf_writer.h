#pragma once

#include "pellumo/ui/rich_text_reader.h"

namespace pellumo::ui {

// An RTF document, all in ASCII. Each paragraph is aligned as its first span says.
std::string writeRTF(const std::vector<std::vector<Span>>& paragraphs);

}
