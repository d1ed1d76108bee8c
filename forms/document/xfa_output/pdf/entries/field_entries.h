#pragma once

#include "forms/xfa/layout/nodes/layout_node.h"
#include "pellumo/api/types.h"

class PDFRDriverBase;

// What a widget says of the field that is drawn now.

// How people may use the field. A frozen button can't be pressed.
struct PDFFieldState {
    bool isReadOnly = false, isRequired = false;
};
PDFFieldState SetWidgetAnnotFlags(
    PDFRDriverBase& driver, XFALayoutNodeImpl& node, PDAnnot annotation, bool isFrozen);
// How the field is to be signed.
void WriteSignatureSeedValue(PDFRDriverBase& driver, CosObj annotation);
