#pragma once

#include "pellumo/api/pelu_view.h"

// The image of that name among the plug-in's resources; null when there is none. Of "Tool_N.png",
// "Tool_D.png" and "Tool_H.png" any one names all three: the normal, disabled and highlighted look.
HostImage GetResourceImage(const char* name);
