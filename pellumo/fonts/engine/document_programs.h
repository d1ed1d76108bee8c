#pragma once

#include "pellumo/fonts/engine/engine_font.h"

namespace pellumo::fonts {

// The font engine's font for a font dictionary, as CoreTool.getEngineFont describes it. It doesn't
// depend on the document afterwards.
Counted<EngineFont> openDocumentFont(CosObj font);

}
