#pragma once

#include "forms/xfa/dom/node/node_ref.h"

class piDocumentContext;

// Leads the person to a field or group of the form, as soon as the host is idle. Nothing for one
// that is not to be seen. forms/document/xfa_scripts/ answers.
void ShowXFAField(piDocumentContext& form, const XFANode& field);
