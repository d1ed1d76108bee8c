#pragma once

#include "forms/engine/base/objects.h"

// For headers that only name nodes.
class XFANodeImpl;
using XFANode = xqRef<XFANodeImpl>;
