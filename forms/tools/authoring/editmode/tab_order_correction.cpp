/*
 * Gathers widgets for each page view and hands them to the structure library in one batch. The
 * first widget queued for a page view schedules a callback and registers for a notification; later
 * ones only join the list. Whichever of the two comes first cancels the other, takes the list out
 * of the map and works through it.
 */
#include "forms/tools/authoring/editmode/tab_order_correction.h"

#include "forms/document/pageview/above/fields_panel.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/screen/annot_views.h"
#include "pellumo/api/authoring.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/struct_lib.h"

#include <map>
#include <unordered_set>
#include <vector>

namespace {

// An entry means that a correction is already scheduled for the page view, even when its list has
// become empty.
std::map<PageView, std::vector<PDAnnot>> pendingTabOrderFixes;

// S, R and C are the PDF tab orders by structure, row and column. Whatever else the page says, or
// no order, counts as kept by hand.
bool isOrderedByHand(PDPage page)
{
    const Atom order = CoreTool.getPageTabOrder(page);
    return order != "S"_atom && order != "R"_atom && order != "C"_atom;
}

// Whether the library has seen to all of them.
bool handToStructLib(PDDoc document, const std::vector<PDAnnot>& widgets)
{
    if (!StructLib || widgets.empty())
        return false;
    std::map<int, std::vector<PDAnnot>> byPage;
    // A widget moved twice is queued twice but handed over once; those without a page are dropped.
    std::unordered_set<PDAnnot> seen;
    for (const PDAnnot widget : widgets)
        if (const int index = GetAnnotPageIndex(widget); index >= 0 && seen.insert(widget).second)
            byPage[index].push_back(widget);

    bool all = true;
    for (auto& [index, list] : byPage) {
        const HeldPage page = HeldPage::own(PDModel.acquirePage(document, index));
        // The page itself must still list the widget.
        std::erase_if(
            list, [&](PDAnnot each) { return PDModel.getPageAnnotIndex(page.get(), each) < 0; });
        const StructureOptions options{.flags = 0x400018};
        // One page with a computed order makes the whole answer false, yet the other pages are
        // still seen to.
        if (!isOrderedByHand(page.get()))
            all = false;
        else if (!list.empty())
            StructLib.addAnnotsToStructure(
                page.get(), list.data(), static_cast<std::int32_t>(list.size()), &options);
    }
    return all;
}

void OnPageViewTabOrderNotice(PageView pageView, void* waiting);

void RunTabOrderCorrection(void* waiting)
{
    const auto pageView = static_cast<PageView>(waiting);
    PeluView.unregisterNotification(HostNotification::pageViewSettles, extensionID,
        hostCallback<OnPageViewTabOrderNotice>(), pageView);
    // The list leaves the map before the work starts, so a widget queued meanwhile opens a new
    // round.
    const auto entry = pendingTabOrderFixes.extract(pageView);
    tryHost([&] {
        const ViewDoc view = PeluView.getPageViewDoc(pageView);
        if (entry && view && !handToStructLib(PeluView.getPDFDocument(view), entry.mapped()))
            UpdateFieldsPanel(view);
    });
    // Ends the pending state begun when the entry was made, also when there was nothing left to
    // do.
    PeluView.setWorkPending(false, 0);
}

void OnPageViewTabOrderNotice(PageView pageView, void* waiting)
{
    // Notices about other page views leave this correction waiting.
    if (pageView != waiting)
        return;
    PeluView.unregisterIdleProc(hostCallback<RunTabOrderCorrection>(), pageView);
    RunTabOrderCorrection(pageView);
}

}

void QueueTabOrderCorrection(PageView pageView, PDAnnot widget)
{
    if (!pageView || !PDModel.isAnnotValid(widget)
        || !GetFormsBoolPreference(FormsPreference::AutoCorrectTabOrder))
        return;
    const auto [entry, isNew] = pendingTabOrderFixes.try_emplace(pageView);
    entry->second.push_back(widget);
    if (!isNew)
        return;
    PeluView.setWorkPending(true, 0);
    PeluViewUserInterface.scheduleCallback(hostCallback<RunTabOrderCorrection>(), pageView, 10);
    PeluView.registerNotification(HostNotification::pageViewSettles, extensionID,
        hostCallback<OnPageViewTabOrderNotice>(), pageView);
}

// Takes out each occurrence of the widget but leaves the entry, since the scheduled callback is
// still to come.
void ForgetPendingWidget(PageView pageView, PDAnnot widget)
{
    if (const auto entry = pendingTabOrderFixes.find(pageView); entry != pendingTabOrderFixes.end())
        std::erase(entry->second, widget);
}
