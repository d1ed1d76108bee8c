#pragma once

#include "pellumo/api/types.h"

// The dotted frame around the widget that the keyboard acts on, one in each page view, as long as
// the user's preferences want it. What is drawn changes when the frame is invalidated.
void AddFrameAnnot(PageView pageView, PDAnnot annotation);
void RemoveFrameAnnot(PageView pageView);
void InvalidateAnnotFrame(PageView pageView, PDAnnot annotation);
