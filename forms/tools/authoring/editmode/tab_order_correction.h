#pragma once

#include "pellumo/api/types.h"

// A moment after widgets were made or moved, the host's structure library gives them their places
// in a tab order that is kept by hand. Where it can't, or the host computes the order, the fields
// panel is brought up to date. Nothing is queued unless the person's preferences want it.
void QueueTabOrderCorrection(PageView pageView, PDAnnot widget);
void ForgetPendingWidget(PageView pageView, PDAnnot widget);
