#pragma once

#include <string_view>

namespace pellumo::fonts {

// One of pellumo/api/font_engine.h; null for any other name.
void* findFontEngineInterface(std::string_view name);

// PDFEditPrivate, which leads from the font engine's fonts to those for page contents and back.
void installFontEngineTable();

}
