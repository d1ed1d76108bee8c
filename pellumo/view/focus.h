#pragma once

#include "pellumo/api/pelu_view.h"

namespace pellumo::view {

// What Tab does: gives the focus to the next annotation that takes it, or the previous one, turning
// pages where needed and going round at the end of the document. False when there is none.
bool moveFocusByTab(PageView pageView, bool backwards);

// Takes the focus from where it is. Tab goes on from there.
bool leaveFocusAnnot(PageView pageView);

// Does what the link says. Where it leads to a place in the document, Tab goes on from there. False
// for any other annotation, and for one that a plug-in handles.
bool followLink(PageView pageView, PDAnnot link);

}
