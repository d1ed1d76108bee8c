#pragma once

#include "forms/xfa/dom/node/node_ref.h"

class piDocumentContext;

// The field of a form on which the keyboard acts; an empty node for none.
void SetXFAFocusNode(piDocumentContext& form, const XFANode& node);
