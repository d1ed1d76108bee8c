#pragma once

#include "pellumo/api/types.h"

class CWidget;

// Shows the widget pressed, in its own way, or as it was: calls come in pairs. The widget may be
// null.
void DrawWidgetHighlight(PageView pageView, CWidget* widget);
