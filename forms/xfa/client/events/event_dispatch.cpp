/*
 * Runs the scripts of form events and the calculations that follow them. fireEvent sets the event
 * record, lets the form execute the event, then reports model errors and recalculates;
 * fireDocumentEvent goes through it for the host or the form and then for the root subform.
 * Scripts can close the document or ask for another calculation, so the context is held and the
 * document tested again after them.
 */
#include "forms/xfa/client/events/event_dispatch.h"

#include "forms/engine/base/at_end.h"
#include "forms/xfa/client/document_context.h"
#include "forms/xfa/client/engine/error_reports.h"
#include "forms/xfa/dom/host/host_pseudo_model.h"
#include "forms/xfa/dom/script/script_handler.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/script/events/host_event.h"

XFAEventInfo XFAEventDispatch::fireEvent(
    XFAActivity activity, const XFAObject& target, const XFAEventInfo& record)
{
    const xqRef<piDocumentContext> held(&form_);
    const xqRef<piEventPseudoModelImpl> event = form_.getEventPseudoModel();
    if (!event)
        return {};
    const XFAFormModel form = GetXFAFormModel(form_.getAppModel());
    if (!target || !form)
        return event->getEventInfo();

    // The result is read while this object still exists, so the caller gets the record as the
    // scripts of this event left it.
    const XFAEventPseudoModelImpl::SavedEvent outer(*event);
    ReportingEngineErrors([&] {
        {
            const xqString name = XFAEnumImpl::of(activity)->toString();
            const Hold hold(*this);
            const AtEnd end([this] { currentActivity_ = XFAActivityCode::none; });
            currentActivity_ = XFAScriptHandler::getActivityCode(name);
            event->setEventInfo(record);
            form->executeEvent(name, target.get());
        }
        // A script may have closed the document, and then there is nothing left to calculate.
        if (!form_.getDocument())
            return;
        reportModelErrors();
        recalculate();
    });
    return event->getEventInfo();
}

// Forms listen to these at `$host`, to those of saving at `$form`, and some at their first subform.
void XFAEventDispatch::fireDocumentEvent(XFAActivity activity)
{
    const XFAFormModel form = GetXFAFormModel(form_.getAppModel());
    if (!form)
        return;
    const bool isSave = activity == XFAActivity::preSave || activity == XFAActivity::postSave;
    const XFAObject first = isSave ? XFAObject(form) : XFAObject(form->getHost());
    fireEvent(activity, first, getCurrentEventInfo());
    // Looked up only now, since the first event may have closed the document.
    if (const XFANode root = form_.getDocument() ? form->getFormRoot() : nullptr)
        fireEvent(activity, root, getCurrentEventInfo());
}

XFAEventInfo XFAEventDispatch::getCurrentEventInfo() const
{
    piEventPseudoModelImpl* event = form_.getEventPseudoModel();
    return event ? event->getEventInfo() : XFAEventInfo{};
}

void XFAEventDispatch::recalculate(XFAValidateService* validation)
{
    const xqRef<piDocumentContext> held(&form_);
    // A call from within a pass only asks for another one; its own validation isn't used.
    if (isRecalculating_) {
        isRecalculationPending_ = true;
        return;
    }
    const XFAFormModel form = GetXFAFormModel(form_.getAppModel());
    if (!form)
        return;
    // A calculation may ask for another pass each time, and no script of it takes long.
    constexpr int mostPasses = 10;
    // Counts finished passes: when each pass asks for another, the tenth makes 10 < 10 false and
    // the loop ends.
    int passes = 0;
    do {
        const Hold hold(*this);
        isRecalculationPending_ = false;
        const auto service = form->getValidateService();
        // The form's own service makes a run only where the caller brings no validation.
        const auto run = !validation && service ? service->createRun() : nullptr;
        form->runCalculations(false, run ? run.get() : validation);
    } while (isRecalculationPending_ && ++passes < mostPasses);
    reportModelErrors();
}
