#pragma once

#include "forms/xfa/dom/node/node.h"

// False where they are as pale as their ground, or too small for anybody.
bool AreXFALettersReadable(XFANodeImpl& node, bool areOfCaption);
