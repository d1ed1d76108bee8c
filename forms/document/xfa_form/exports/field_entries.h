#pragma once

#include "pellumo/api/types.h"

class CPDField;

// Entries 27 to 32 and 49 of the XFA table: who works on the pages of a document keeps its form in
// step, and asks where something can be placed. False for a document without an XFA form, and once
// the person has been told of an error. Texts that come out are empty where nothing was found.

bool XFASyncWidgetToXFA(PDDoc document, std::int32_t page, FixedPoint corner, FixedPoint opposite,
    HostText kind, HostText outName);
bool XFAFindContainerAt(PDDoc document, std::int32_t page, FixedPoint corner, FixedPoint opposite,
    HostText out, FixedRect* outRect);
bool XFACheckContent(PDDoc document);
bool XFAInsertPageSubform(PDDoc document, Fixed width, Fixed height, std::int32_t position,
    HostText outExpression, FixedRect* outRect, std::int32_t* outPage);
bool XFAUpdateNodeAttributes(PDDoc document, HostText expression, std::int16_t* out);
bool XFAFindNextContainer(PDDoc document, std::int32_t startPage, HostText outExpression,
    FixedRect* outRect, std::int32_t* outPage);
bool XFARemoveNodeForField(PDDoc document, CPDField* field);
