#pragma once

#include <string_view>

namespace pkg {

// Names that other programs wrote may be in any encoding.
bool isUTF8(std::string_view text);
// Whether an XML document can hold the text, escaped: most control characters can't stand there.
bool isXMLText(std::string_view text);

}
