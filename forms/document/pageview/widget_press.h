#pragma once

#include "pellumo/api/types.h"

struct ViewAnnotHandler;

// Follows a press on a widget until the button is released: events, focus, the pressed look and
// what the type of field does. False when the widget takes no press. Scripts can press a widget,
// too; the person is then not told of errors.
bool HandleWidgetPress(ViewAnnotHandler*, PDAnnot annotation, PageView pageView, std::int32_t x,
    std::int32_t y, std::int16_t modifiers, std::int16_t clickCount, bool reportErrors);
