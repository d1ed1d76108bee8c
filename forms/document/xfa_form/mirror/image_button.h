#pragma once

#include "forms/xfa/dom/node/node_ref.h"
#include "pellumo/api/types.h"

class CPDField;

// A button that an XFA form shows as a picture to be chosen: asks for the file and puts it into the
// form. Nothing happens for any other field, or when the form may not be filled in.
void PickImageForXFAButton(ViewDoc view, XFANode node, CPDField* field);
// The same for a field of the form itself. False when none was chosen that can be opened.
bool PickXFAImage(ViewDoc view, const XFANode& field);
