#pragma once

#include "forms/util/pdf/held_page.h"
#include "pellumo/api/types.h"

// Where annotations lie and are shown. Page indexes count from 0.

// -1 when the annotation lies on no page. Widgets that don't say where they lie are told so.
int GetAnnotPageIndex(PDAnnot annotation);

// The page among those that the page view shows. When none of them holds the annotation, the last
// of them; null when none is shown. The first one also tells the annotation on which page it lies.
PDPage FindAnnotPageInView(PageView pageView, PDAnnot annotation); // lent
HeldPage FindAnnotPage(PageView pageView, PDAnnot annotation);

// Whether any part of it can be seen. An index of -1 is replaced by the right one.
bool IsAnnotVisible(PageView pageView, PDAnnot annotation, int& pageIndex);

// Have annotations drawn anew.
void InvalidateAnnot(PageView pageView, PDAnnot annotation);
void InvalidateAnnotOnPage(PageView pageView, PDAnnot annotation, int pageIndex);
void InvalidateWidgets(ViewDoc document);
void InvalidateAnnotInAllViews(ViewDoc document, PDAnnot annotation);

// How a widget that is turned by so many degrees stands on its page: 0, 90, 180 or 270.
int GetRotationRelativeToPage(PDAnnot annotation, int degrees, int pageIndex);
