#pragma once

#include "pellumo/api/types.h"

class CWidget;
struct TextEditParams;

// The button that opens a combo box, at the end of its text.

void DrawComboButton(PageView pageView, CWidget& widget);
bool IsPointOnComboButton(PageView pageView, CWidget& widget, std::int32_t x, std::int32_t y);
Fixed ComboButtonWidth(PageView pageView); // in page space

// How much of that width the text doesn't leave free by itself.
Fixed ComboTextAreaShrink(PageView pageView, CWidget& widget, const TextEditParams& params);
// The insets of the text with the button beside it.
FixedRect InsetsBesideComboButton(PageView pageView, CWidget& widget, const TextEditParams& params);
