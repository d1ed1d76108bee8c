#pragma once

#include "pellumo/api/types.h"

namespace pellumo::security {

// Whether the form leaves a widget where people can read it on paper: it is printed, on its page,
// in letters of some size and of another colour than its ground.
bool isReadableOnPaper(CosObj widget);

// Whether most of the widget lies below the other annotation, which is a comment, or a field that
// isn't transparent.
bool isBelow(CosObj widget, CosObj other);

}
