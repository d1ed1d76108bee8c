#pragma once

#include "forms/util/values/color_spec.h"
#include "pellumo/api/types.h"

#include <optional>

class CPDField;
class CWidget;

// What fields ask of the page view that shows them. forms/document/pageview/ answers.

// Draws what the widget has under "N", "R" or "D" for the state, in the colours of highlighted
// fields where `highlight` lets them show and the document asks for them. False when there is
// nothing to draw.
bool DrawWidgetAppearance(
    PageView pageView, PDAnnot annotation, Atom key, Atom state, bool highlight);

// Shows the widget pressed, in its own way, or as it was: calls come in pairs. The widget may be
// null.
void DrawWidgetHighlight(PageView pageView, CWidget* widget);

// The frame around widgets that take input and don't have the focus. `erase` removes an earlier one
// where none is due now.
void DrawWidgetRuntimeHighlight(
    PageView pageView, PDAnnot annotation, bool erase, bool underPointer);

// The colours in which the document wants the field to stand out from others; none for a field that
// takes no input.
struct FieldHighlight {
    std::optional<ColorSpec> border; // of a required field
    std::optional<ColorSpec> fill;
};
FieldHighlight GetFieldHighlight(PageView pageView, CPDField* field, PDAnnot annotation);
