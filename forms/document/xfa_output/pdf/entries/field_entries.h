#pragma once

#include "forms/xfa/layout/nodes/layout_node.h"
#include "pellumo/api/types.h"

#include <functional>

class PDFRDriverBase;
class xqMessage;

// What a widget says of the field that is drawn now.

// How people may use the field. A frozen button can't be pressed.
struct PDFFieldState {
    bool isReadOnly = false, isRequired = false;
};
PDFFieldState SetWidgetAnnotFlags(
    PDFRDriverBase& driver, XFALayoutNodeImpl& node, PDAnnot annotation, bool isFrozen);
// How the field is to be signed.
void WriteSignatureSeedValue(PDFRDriverBase& driver, CosObj annotation);

// What a file may hold, and who hears of what it can't.
struct PDFSeedValueTarget {
    CosDoc document;
    std::int32_t version = 170, extensionLevel = 3;
    std::function<void(const xqMessage&)> log;
};
// The null object for a widget that demands nothing.
CosObj MakeSignatureSeedValue(XFANodeImpl& widget, PDFSeedValueTarget target);
