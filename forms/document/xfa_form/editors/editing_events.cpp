/*
 * Runs the events of fields and the commit of an edited value, with failures of scripts and of the
 * host kept from the caller. The public entry points mark the manager as dispatching and do
 * nothing once it has ended; the work is in dispatchEvent and commitValue. An event passes from
 * its checks to the scripts, then to the accessibility report and the record of the action, and
 * last to recalculation. Scripts may remove the target or close the document, so both are looked
 * at again after they have run.
 */
#include "forms/document/xfa_form/editors/client_manager.h"

#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/events/validation_messages.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/engine/base/at_end.h"
#include "forms/host/tables/host_calls.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/layout/layout_queries.h"
#include "forms/xfa/layout/pass/form_layout.h"

namespace {

// Whatever a script or the host fails with ends there.
template <class Run> void runGuarded(Run run)
{
    // The exception is caught inside the host's guard, so it does not have to pass through
    // tryHost.
    tryHost([&] {
        try {
            run();
        } catch (const xqException&) {
        }
    });
}

// Codes without an activity here, such as calculate, give nothing, and dispatchEvent then returns
// an empty result.
std::optional<XFAActivity> activityOf(XFAActivityCode name)
{
    using enum XFAActivityCode;
    switch (name) {
    case enter:
        return XFAActivity::enter;
    case exit:
        return XFAActivity::exit;
    case mouseEnter:
        return XFAActivity::mouseEnter;
    case mouseExit:
        return XFAActivity::mouseExit;
    case change:
        return XFAActivity::change;
    case click:
        return XFAActivity::click;
    case full:
        return XFAActivity::full;
    case mouseUp:
        return XFAActivity::mouseUp;
    case mouseDown:
        return XFAActivity::mouseDown;
    case preOpen:
        return XFAActivity::preOpen;
    case postOpen:
        return XFAActivity::postOpen;
    default:
        return std::nullopt;
    }
}

}

XFAEventInfo XFAClientManager::newEvent(XFAActivityCode name, const XFANode& target) const
{
    XFAEventInfo event;
    event.name = name;
    event.modifier = isModifierDown();
    event.shift = isShiftDown();
    event.target = target;
    return event;
}

XFAEventInfo XFAClientManager::fireEvent(const XFAEventInfo& event)
{
    // The earlier value is put back rather than false, so that an event fired from within another
    // leaves the flag set for the outer one.
    const AtEnd end([this, was = isDispatching_] { isDispatching_ = was; });
    isDispatching_ = true;
    XFAEventInfo result;
    // If the dispatch fails part of the way, the result stays empty.
    if (!hasEnded_)
        runGuarded([&] { result = dispatchEvent(event); });
    return result;
}

void XFAClientManager::commitPendingValue()
{
    const AtEnd end([this, was = isDispatching_] { isDispatching_ = was; });
    isDispatching_ = true;
    if (!hasEnded_)
        runGuarded([&] { commitValue(); });
}

XFAEventInfo XFAClientManager::dispatchEvent(const XFAEventInfo& event)
{
    piDocumentContext& form = display_.getForm();
    auto* const target = castObject<XFANodeImpl>(event.target.get());
    const std::optional<XFAActivity> activity = activityOf(event.name);
    if (!activity || !isFocusSettled() || !XFAFormModelImpl::of(target))
        return {};
    // Has to come before the scripts run, while the target is still as it was before the change.
    if (event.name == XFAActivityCode::change)
        droppedEdit_.keepBefore(*target);
    XFAEventInfo result;
    {
        const AtEnd end([this] { --dispatchDepth_; });
        ++dispatchDepth_;
        result = form.events().fireEvent(*activity, event.target, event);
    }
    if (!form.getDocument())
        return result;
    if (XFAFormModelImpl::of(target)) { // the scripts may have removed it
        // Reporting gets a copy, so the result that goes back to the caller stays as the scripts
        // left it.
        XFAEventInfo report = result;
        ReportXFAFieldEvent(display_.getAccessibilityTagger(), *this, *activity, report);
        RecordXFAFieldAction(form.getDocument(), FindLayoutNode(getLayout(), target), event.name);
    }
    // Recalculation waits for the outermost event. If the script of an exit fires a click, the
    // click ends at depth 1 and leaves it to the exit, which ends at depth 0. A change does not
    // start it at all.
    if (event.name != XFAActivityCode::change && dispatchDepth_ == 0)
        form.events().recalculate();
    return result;
}

void XFAClientManager::commitValue()
{
    piDocumentContext& form = display_.getForm();
    if (!isFocusSettled())
        return;
    form.loading().keepsStoredData = false; // what was typed counts, also where a merge has failed
    {
        // The person has been asked already whether he may change the value.
        const AtEnd end(
            [&, was = form.fields().asksForOverride] { form.fields().asksForOverride = was; });
        form.fields().asksForOverride = false;
        // Destroyed before the guard above puts the question back on, so the validation also ends
        // with it switched off.
        const auto validation = NewXFAValidation(form);
        form.events().recalculate(validation.get());
    }
    if (form.getDocument())
        RecordXFAFieldAction(form.getDocument(), getFocusLayoutNode(), XFAActivityCode::calculate);
}
