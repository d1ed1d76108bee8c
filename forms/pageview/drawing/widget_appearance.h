#pragma once

#include "pellumo/api/types.h"

class CWidget;

// How widgets are drawn in page views.

// Draws what the widget has under "N", "R" or "D" for the state, in the colours of highlighted
// fields where `highlight` lets them show and the document asks for them. False when there is
// nothing to draw.
bool DrawWidgetAppearance(
    PageView pageView, PDAnnot annotation, Atom key, Atom state, bool highlight);

// The frame around widgets that take input and don't have the focus. `erase` removes an earlier one
// where none is due now.
void DrawWidgetRuntimeHighlight(
    PageView pageView, PDAnnot annotation, bool erase, bool underPointer);

// Shows the widget pressed, in its own way, or as it was: calls come in pairs. The widget may be
// null.
void DrawWidgetHighlight(PageView pageView, CWidget* widget);
