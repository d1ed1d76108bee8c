#pragma once

#include "forms/engine/base/xq_string.h"

class CButtonWidget;

// What the button of an XFA form says that a widget shows; empty when it has no such text. Fields
// within the text are left out or, with `withFields`, stand there as their values.

xqString GetXFACaptionText(const CButtonWidget& widget, bool withFields);
// While it is pressed ("down") or the pointer is over it ("rollover").
xqString GetXFAButtonItemText(
    const CButtonWidget& widget, const xqString& itemName, bool withFields);
