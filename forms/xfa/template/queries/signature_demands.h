#pragma once

#include "forms/xfa/dom/node/node.h"

// Whether what the widget of a field says of locks and of how to sign counts.
bool TakesSignatureDemands(XFANodeImpl& widget);
