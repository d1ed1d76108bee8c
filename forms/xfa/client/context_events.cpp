/*
 * Runs the scripts of an XFA event, then the calculations they made necessary, and tells the
 * registered callbacks when data may have changed. While an event or a calculation runs,
 * isRecalculating_ is set, so a nested recalculate() just notes that a pass is wanted. Scripts and
 * callbacks can close the document, so each function holds a reference to the context while they
 * run.
 */
#include "forms/engine/base/at_end.h"
#include "forms/xfa/client/document_context.h"
#include "forms/xfa/client/engine/error_reports.h"
#include "forms/xfa/dom/script/script_handler.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/script/events/host_event.h"

XFAEventInfo piDocumentContext::fireEvent(
    XFAActivity activity, const XFANode& target, const XFAEventInfo& record)
{
    const xqRef<piEventPseudoModelImpl> event = event_;
    if (!event)
        return {};
    const XFAFormModel form = GetXFAFormModel(getAppModel());
    if (!target || !form)
        return event->getEventInfo();

    const xqRef<piDocumentContext> held(this);
    // The return value at the end is built before this local is destroyed, so the caller gets the
    // event as the scripts left it.
    const XFAEventPseudoModelImpl::SavedEvent outer(*event);
    ReportingEngineErrors([&] {
        {
            const xqString name = XFAEnumImpl::of(activity)->toString();
            // Restoring the former value keeps calculations postponed when this event was fired
            // from within another. The inner block has to end before recalculate() below, which
            // would otherwise just mark a pass as pending.
            const AtEnd end([this, wasRecalculating = std::exchange(isRecalculating_, true)] {
                isRecalculating_ = wasRecalculating;
                currentActivity_ = XFAActivityCode::none;
            });
            currentActivity_ = XFAScriptHandler::getActivityCode(name);
            event->setEventInfo(record);
            form->executeEvent(name, target.get());
        }
        // A script may have closed the document; the context still exists then, but has nothing
        // left to report or calculate.
        if (!document_)
            return;
        reportModelErrors();
        recalculate();
    });
    return event->getEventInfo();
}

void piDocumentContext::recalculate()
{
    const xqRef<piDocumentContext> held(this);
    if (isRecalculating_) {
        isRecalculationPending_ = true;
        return;
    }
    const XFAFormModel form = GetXFAFormModel(getAppModel());
    if (!form)
        return;
    // A calculation may ask for another pass each time, and no script of it takes long.
    constexpr int mostPasses = 10;
    int passes = 0;
    do {
        const AtEnd end([this] { isRecalculating_ = false; });
        isRecalculating_ = true;
        // Cleared before the run, so that a request made during it is still seen by the loop's
        // condition.
        isRecalculationPending_ = false;
        const auto validation = form->getValidateService();
        // The temporary from createRun() lives until the end of this statement, and so throughout
        // the calculations. After the tenth pass, ++passes gives 10 and the loop ends even if
        // another is pending.
        form->runCalculations(false, validation ? validation->createRun().get() : nullptr);
    } while (isRecalculationPending_ && ++passes < mostPasses);
    reportModelErrors();
}

void piDocumentContext::applyDataChanges(bool onlyIfChanged)
{
    if (!document_ || isLoading || dataChangeCallbacks.empty())
        return;
    // Changes that are confined to the form or xdc packet don't count as changed data.
    const auto isChanged = [](XFANodeImpl* packet) {
        return packet->getTag() != XFATag::form && packet->getTag() != XFATag::xdc
            && packet->isModified();
    };
    if (onlyIfChanged && std::ranges::none_of(getAppModel()->children(), isChanged))
        return;
    if (isSubmitting && (isSigning || isUnsigning))
        return;
    const xqRef<piDocumentContext> held(this);
    // Goes by index and reads the size anew, because a callback may add others and so invalidate
    // iterators. Empty entries are skipped.
    for (std::size_t i = 0; i < dataChangeCallbacks.size(); ++i)
        if (dataChangeCallbacks[i])
            dataChangeCallbacks[i](document_, onlyIfChanged);
}
