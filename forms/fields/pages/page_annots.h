#pragma once

#include "pellumo/api/types.h"

#include <vector>

class CWidget;

// Annotations that leave their page, move in its list, change their size, or are copied to another.

void RemoveAnnotFromPage(PDPage page, PDAnnot annotation); // if it is there
bool RemoveWidgetFromPage(const CWidget& widget); // which ends it; false when it is on none

// Unless its author drew it, which is never so for a barcode.
void RedrawResizedWidget(CWidget& widget);

// Puts the annotation just behind the other one of its page, or in front of it. It keeps its flags
// and its field. Host errors end it silently.
void MoveAnnotNextTo(PageView pageView, PDAnnot annotation, PDAnnot other, bool after);

// Has the annotations of the shown pages drawn anew, from that index on.
void InvalidatePageViewAnnots(PageView pageView, std::int32_t firstIndex = 0);

// Scrolls to an annotation of the current page. One that isn't wholly in view comes to the middle.
void ScrollPageViewToAnnot(PageView pageView, PDAnnot annotation);

// Where a widget lies on a page of one size and rotation.
struct PageGeometryRecord {
    std::int32_t page = 0;
    FixedRect cropBox;
    std::int32_t rotation = 0;
    std::int32_t annotIndex = 0;
};

// A further widget of the same field, at the place that corresponds to the annotation's; the null
// annotation when none could be made. With a cache, which serves one annotation, pages that are
// alike get copies of one widget.
PDAnnot CopyWidgetToPage(PDAnnot annotation, PDPage source, PDPage destination,
    std::vector<PageGeometryRecord>* cache = nullptr);

// The rectangle that is as far from the top left corner of the other page, as both are shown.
FixedRect MapAnnotRectBetweenPages(std::int32_t sourceRotation, const FixedRect& sourceBox,
    std::int32_t rotation, const FixedRect& box, FixedRect rect);
