#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/xfa/dom/node/node_ref.h"

class piDocumentContext;

// The fields of an XFA form as the speller reads and writes them. Each takes any node, or none.

struct XFASpellValue {
    xqString text;
    bool isRich = false; // the field allows rich text
    bool isTextWidget = false;
};
XFASpellValue GetXFAFieldSpellValue(const XFANode& node, bool wantsRich);

bool IsSpellCheckableXFAField(const XFANode& node);
bool IsXFAFieldLocked(const XFANode& node); // read-only or protected

// False when nothing was written: it is no field, or has that value. The context may be null.
bool SetXFAFieldSpellValue(
    piDocumentContext* context, const XFANode& node, const xqString& text, bool marksOverride);
bool SetXFAFieldSpellValueAndRecalculate(
    piDocumentContext& context, const XFANode& node, const xqString& text);
