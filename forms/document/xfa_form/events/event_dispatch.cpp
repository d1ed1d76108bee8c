/*
 * Runs the scripts of a form for its events, and the calculations that follow from them. Document,
 * enter, exit and pointer events all end up in fireEvent, which fills the shared event pseudo
 * model, executes the scripts and then reports errors and recalculates. A script may close the
 * document, so the context is held by reference and getDocument is asked again before work goes
 * on. Requests that come in during a recalculation are noted and become further passes. For the
 * pointer, the last activity and the name of the entered node are kept from one call to the next.
 */
#include "forms/document/xfa_form/events/event_dispatch.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/host_event.h"
#include "forms/document/xfa_form/events/validation_messages.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/engine/base/at_end.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/dom/host/host_pseudo_model.h"
#include "forms/xfa/dom/script/script_handler.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/state/form_state.h"

XFAEventInfo XFAEventDispatch::fireEvent(
    XFAActivity activity, const XFAObject& target, const XFAEventInfo& record)
{
    // Keeps the context alive until the end, even if a script gives up the last other reference to
    // it.
    const xqRef<piDocumentContext> held(&form_);
    const xqRef<piEventPseudoModelImpl> event = form_.getEventPseudoModel();
    if (!event)
        return {};
    const XFAFormModel form = GetXFAFormModel(form_.getAppModel());
    // With nothing to fire at, the caller gets the event info as it stands.
    if (!target || !form)
        return event->getEventInfo();

    const XFAEventPseudoModelImpl::SavedEvent outer(*event);
    ReportingEngineErrors([&] {
        {
            const xqString name = XFAEnumImpl::of(activity)->toString();
            // Both guards end with this block, before recalculate is called below, and also when a
            // script error leaves the block early.
            const Hold hold(*this);
            const AtEnd end([this] { currentActivity_ = XFAActivityCode::none; });
            currentActivity_ = XFAScriptHandler::getActivityCode(name);
            event->setEventInfo(record);
            form->executeEvent(name, target.get());
        }
        // Errors and calculations are of no use once a script has closed the document.
        if (!form_.getDocument())
            return;
        reportModelErrors();
        recalculate();
    });
    // Read before `outer` is destroyed, so the caller gets the info of this event, with what its
    // scripts have set in it.
    return event->getEventInfo();
}

// Forms listen to these at `$host`, to those of saving at `$form` too, and some at their first
// subform.
void XFAEventDispatch::fireDocumentEvent(XFAActivity activity)
{
    const XFAFormModel form = GetXFAFormModel(form_.getAppModel());
    if (!form || form_.loading().keepsAnswers)
        return;
    // Has to come before the scripts of preSave run.
    if (activity == XFAActivity::preSave)
        form->state().noteLaterUse();
    if (activity == XFAActivity::preSave || activity == XFAActivity::postSave)
        fireEvent(activity, form, getCurrentEventInfo());
    // Asked again before each step, since the scripts of the step before may have closed the
    // document. Saving goes from the form to the host and then to the root subform; other
    // activities begin at the host.
    if (form_.getDocument())
        fireEvent(activity, form->getHost(), getCurrentEventInfo());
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
    // A script within a calculation can lead back here. The request is only noted, and the loop of
    // the outer call takes it up.
    if (isRecalculating_) {
        isRecalculationPending_ = true;
        return;
    }
    const XFAFormModel form = GetXFAFormModel(form_.getAppModel());
    if (!form || form_.loading().keepsAnswers)
        return;
    // A calculation may ask for another pass each time, and no script of it takes long.
    constexpr int mostPasses = 10;
    int passes = 0;
    do {
        const Hold hold(*this);
        // Cleared before the pass, so that a request made during it is still there when the loop
        // looks.
        isRecalculationPending_ = false;
        // Without a validation from the caller each pass gets a fresh one; the caller's own serves
        // for all passes.
        const auto own = validation ? nullptr : NewXFAValidation(form_);
        form->runCalculations(false, own ? own.get() : validation);
    } while (isRecalculationPending_ && ++passes < mostPasses);
    if (!form_.getDocument())
        return;
    // The merge comes before the new layout is requested and the fields are synced, so that both
    // work with the merged data.
    if (form_.loading().isMergePending) {
        form_.loading().mergeFormData(true);
        form_.rendering().requestRelayout(true, true);
    }
    form_.fields().syncFields(XFAFieldSync::showAll); // where that is due
    reportModelErrors();
    TellXFAValues(form_.getDocument(), form_.loading().takeValuesOfItsDay(),
        "$$$/Dialogs/ResponseCell/OfItsDay");
}

void XFAEventDispatch::recalculateWithScriptTests()
{
    const xqRef<piDocumentContext> held(&form_);
    const XFAFormModel form = GetXFAFormModel(form_.getAppModel());
    if (!form)
        return;
    // A single pass: requests for another are not followed here, and there is no merge, sync or
    // report afterwards.
    const Hold hold(*this);
    const auto validation = NewXFAValidation(form_, XFATests::scriptsAlone);
    form->runCalculations(false, validation.get());
}

bool XFAEventDispatch::isActionCancelled(xqAtom action) const
{
    piEventPseudoModelImpl* event = form_.getEventPseudoModel();
    return event && event->checkActionCancelled(action);
}

namespace {

XFAEventInfo personsEvent(XFAActivityCode name, const XFANode& target)
{
    constexpr std::int32_t shiftKey = 1, controlKey = 2;
    // The keys are read at this moment, so the event has to be built when it happens. The value is
    // a set of bits: 3 means that both keys are down.
    const std::int32_t keys = PeluView.getModifierKeys();
    XFAEventInfo event;
    event.name = name;
    event.target = target;
    event.modifier = keys & controlKey;
    event.shift = keys & shiftKey;
    return event;
}

}

bool XFAEventDispatch::fireEnterEvent(const XFANode& target, bool unlessLegacy)
{
    if (!form_.rendering().arePagesOutOfDate
        || (unlessLegacy && form_.hasTemplateFlag(XFACompatibilityFlag::legacyEventModel)))
        return false;
    XFAEventInfo event = personsEvent(XFAActivityCode::enter, target);
    // The same argument that spares forms with the legacy event model also marks the event as a
    // repeated entry.
    event.reenter = unlessLegacy;
    fireEvent(XFAActivity::enter, target, event);
    return true;
}

void XFAEventDispatch::fireExitEvent(const XFANode& target)
{
    XFAEventInfo event = personsEvent(XFAActivityCode::exit, target);
    event.commitKey = form_.commitKey;
    fireEvent(XFAActivity::exit, target, event);
}

// A node that the pointer leaves was entered before, and one that loses it to another is left
// first.
XFAEventInfo XFAEventDispatch::firePointerEvent(
    XFAActivity activity, const XFANode& target, const XFAEventInfo& event)
{
    using enum XFAActivity;
    const bool enters = activity == mouseEnter;
    // A missing target ends here too, which updatePointerAfterRender relies on when a field can no
    // longer be found.
    if (!target || !form_.isInteractiveForm() || (!enters && activity != mouseExit))
        return getCurrentEventInfo();
    // The node is remembered by its expression and looked up again later, so a node that has gone
    // since then simply gets no exit event.
    const xqString name = target->getSOMExpression();
    const bool isInside = lastPointerActivity_ == mouseEnter;
    const bool isSame = name == enteredNode_;
    // While items are being changed, only a move from one node into another gets through.
    if (form_.fields().isChangingItems() && !(enters && isInside && !isSame))
        return getCurrentEventInfo();

    // With the pointer inside "a", entering "b" fires exit a, enter b. An exit reported for "b"
    // fires exit a, enter b, exit b, and an exit for "a" fires just that one.
    if (isInside && (enters || !isSame) && !enteredNode_.isEmpty())
        if (const XFANode left = FindXFAFieldNode(&form_, enteredNode_))
            fireEvent(mouseExit, left, event);
    XFAEventInfo result;
    if (enters || !isInside || !isSame) {
        // The state is set before the scripts run, so that a call they cause already finds the new
        // node.
        lastPointerActivity_ = mouseEnter;
        enteredNode_ = name;
        result = fireEvent(mouseEnter, target, event);
    }
    if (!enters) {
        lastPointerActivity_ = mouseExit;
        result = fireEvent(mouseExit, target, event);
    }
    return result;
}

// A new rendering can put another field under a pointer that has not moved, or take the field
// away, without any mouse event.
void XFAEventDispatch::updatePointerAfterRender()
{
    const ViewDoc view = form_.getDocument() ? PeluView.findViewDoc(form_.getDocument()) : nullptr;
    const PageView pageView = view ? PeluView.getPageView(view) : nullptr;
    if (!pageView)
        return;
    const DevicePoint pointer = PeluView.getMousePosition(pageView);
    const PDAnnot annotation = PeluView.getAnnotAtPoint(pageView, pointer.x, pointer.y);
    const bool isInside = lastPointerActivity_ == XFAActivity::mouseEnter;
    if (annotation) {
        const XFANode node = form_.fields().findFormFieldForWidget(annotation, false);
        // Without this test every rendering would fire an exit and a new enter for the field that
        // the pointer is still in.
        if (node && (!isInside || node->getSOMExpression() != enteredNode_))
            firePointerEvent(
                XFAActivity::mouseEnter, node, personsEvent(XFAActivityCode::mouseEnter, node));
    } else if (isInside) {
        const XFANode node = FindXFAFieldNode(&form_, enteredNode_);
        firePointerEvent(
            XFAActivity::mouseExit, node, personsEvent(XFAActivityCode::mouseExit, node));
    }
}
