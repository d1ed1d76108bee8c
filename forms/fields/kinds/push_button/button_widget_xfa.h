#pragma once

#include "forms/engine/base/xq_string.h"

class CButtonWidget;

// What the button of an XFA form says that a widget shows; empty when it has no such text. Rich
// text is made plain or, with `asXML`, is its markup.

xqString GetXFACaptionText(const CButtonWidget& widget, bool asXML);
// While it is pressed ("down") or the pointer is over it ("rollover").
xqString GetXFAButtonItemText(const CButtonWidget& widget, const xqString& itemName, bool asXML);
