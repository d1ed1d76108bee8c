#include "forms/engine/shaping/fonts/font_context.h"

namespace shaping {

// Nobody starts the library yet.
IWRFontContext* WRGetFontContext()
{
    return nullptr;
}

}
