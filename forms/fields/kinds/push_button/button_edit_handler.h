#pragma once

#include "pellumo/api/pelu_view.h"

class CWidget;

// What the handlers of push buttons, check boxes, radio buttons and signatures share.

// How the widget looks at the moment: "N", or while it is pressed or entered "D" or "R", as far as
// it has an appearance for that.
Atom GetLookUnderPointer(PageView pageView, CWidget& widget, Atom state);

// What lies inside the widget's border, in device units.
DeviceRect GetRectInsideBorder(PageView pageView, CWidget& widget);

bool DrawCheckBoxWidget(PDAnnot annotation, PageView pageView, bool focused, const DeviceRect*);
void ToggleCheckBoxWidget(PDAnnot annotation, PageView pageView);
void ClickCheckBoxWidget(
    PDAnnot annotation, PageView pageView, std::int32_t, std::int32_t, std::int16_t, std::int16_t);
bool CheckBoxFocusChanged(PDAnnot annotation, PageView pageView, bool gained);
bool SetHandCursor(PDAnnot, PageView, std::int32_t, std::int32_t);
