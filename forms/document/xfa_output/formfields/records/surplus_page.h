#pragma once

#include "pellumo/api/types.h"

class XFAAppModelImpl;

// The form needs fewer pages than the document has. What others have put on one that goes comes to
// the last that stays: comments, fields and, where it `isDrawnOn`, what is drawn there. Whether
// there was any.
bool RescueFromSurplusPage(
    PDPage surplus, PDPage last, XFAAppModelImpl* appModel, bool isDrawnOn = true);
