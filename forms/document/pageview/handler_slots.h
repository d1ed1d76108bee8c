#pragma once

#include "pellumo/api/pelu_view.h"

// The larger procedures of the widget handler's record. Host errors may leave them.

void WidgetHandlerPointerEnter(ViewAnnotHandler*, PDAnnot annotation, PageView pageView);
void WidgetHandlerPointerExit(ViewAnnotHandler*, PDAnnot annotation, PageView pageView);

bool WidgetHandlerPerformOp(ViewAnnotHandler* handler, PDAnnot annotation, PageView pageView,
    std::uint16_t operation, const FocusRecord* focus);

// A press with the context button gives the focus, too.
bool WidgetHandlerEditClick(ViewAnnotHandler*, PDAnnot annotation, PageView pageView,
    std::int32_t x, std::int32_t y, std::int16_t modifiers, std::int16_t clickCount);

void WidgetHandlerDraw(
    ViewAnnotHandler*, PDAnnot annotation, PageView pageView, const DeviceRect* update);

bool WidgetHandlerNextTabAnnot(ViewAnnotHandler*, PDAnnot annotation, PageView pageView,
    std::int32_t direction, PDAnnot* stop, std::int32_t* page);
