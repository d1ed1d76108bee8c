#pragma once

#include "forms/xfa/dom/node/node_ref.h"

class CPDField;

// The field of the document's form that stands for a form field or exclusion group; null for none.
CPDField* GetBoundField(const XFANode& node);
void SetBoundField(const XFANode& node, CPDField* field);
