#pragma once

#include "pellumo/api/types.h"

#include <optional>
#include <vector>

class CChkBxBasedWidget;

// The order in which Tab goes through annotations. All buttons of a radio group are one place in
// it.

struct TabOrderEntry {
    PDAnnot annotation = nullptr;
    int page = 0;
};
// The annotations of the pages that the page view shows, one after the other.
std::vector<TabOrderEntry> CollectTabOrderAnnots(PageView pageView);

// Where the buttons of a radio group stand that lie on one page.
struct RadioGroupEntries {
    int first = -1;
    int checked = -1; // when one of them is on
};
// Nothing when the annotation is no radio button or the list doesn't have it.
std::optional<RadioGroupEntries> FindRadioGroupEntries(
    const std::vector<TabOrderEntry>& order, PDAnnot annotation);

// The button that is on in the annotation's radio group; null when none is.
CChkBxBasedWidget* GetCheckedRadioWidget(PDAnnot annotation);

// The place of a widget among those of its page, from 0; -1 for what isn't one.
int GetWidgetTabNumber(PDPage page, PDAnnot annotation);
