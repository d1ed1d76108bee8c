#pragma once

#include "forms/xfa/layout/nodes/layout_node.h"

// Texts whose font has the size 0 get one before they are drawn. It stays with their layout.

// As large as the field lets it be; a rich text keeps the sizes that it states.
void FitXFAValueFont(XFALayoutNodeImpl& field);
void FitXFAButtonCaption(XFALayoutNodeImpl& node); // nothing but for a push button
