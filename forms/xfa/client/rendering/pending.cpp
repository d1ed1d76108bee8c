#include "forms/xfa/client/rendering/form_rendering.h"

#include <cstdlib>

// Forms are drawn live only where somebody tries that out: not all of their fields have an editor.
bool XFAFormRendering::drawsLive()
{
    return std::getenv("PELLUMO_LIVE_FORMS") != nullptr;
}
