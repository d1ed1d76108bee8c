/*
 * Finds the interactive XFA form of a view and passes pointer and click events on to its nodes.
 * FireXFAEvent fills in one event with the target, the name and the modifier keys, then chooses
 * the call by name. A click takes the way through fireClick, which can also record a step around
 * it. Engine exceptions end here and don't reach the caller.
 */
#include "forms/document/pageview/xfa_events.h"

#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/loading/former_state.h"
#include "forms/document/xfa_form/mirror/moved_rows.h"
#include "forms/document/xfa_form/rendering/page_writer.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/dom/events/event_info.h"
#include "forms/xfa/template/content/value.h"
#include "pellumo/api/pelu_view.h"

#include <cstdint>
#include <optional>

piDocumentContext* FindInteractiveXFAForm(ViewDoc view)
{
    piDocumentContext* form = FindDocumentContextForView(view);
    return form && form->isInteractiveForm() ? form : nullptr;
}

namespace {

// Fields that stand where they stood show other rows once the button has removed or moved one: no
// value of theirs can be put back, but the whole form can.
void fireClick(piDocumentContext& form, const XFANode& target, const XFAEventInfo& event)
{
    const PDDoc document = form.getDocument();
    std::optional<XFAFormStep> step;
    if (GetXFATag(PeekXFAWidget(*target)) == XFATag::button && !form.needsDynamicRender(true)
        && !HasOwnXFAPages(document))
        step.emplace(document);
    // Must be read before the event: if the count goes from 4 to 5 while it runs, the whole form
    // is recorded, and if it stays at 4, only parts are.
    const std::uint64_t moves = XFAMovedRows::countAll();
    form.events().fireEvent(XFAActivity::click, target, event);
    if (step)
        XFAMovedRows::countAll() != moves ? step->record() : step->recordParts();
}

}

void FireXFAEvent(piDocumentContext& form, XFAActivityCode name, const XFANode& target)
{
    if (!target)
        return;
    const std::int32_t keys = PeluView.getModifierKeys();
    XFAEventInfo event;
    // The keys are bits, so a value of 3 sets both shift and modifier.
    event.shift = keys & 1;
    event.modifier = keys & 2;
    event.target = target;
    event.name = name;
    try {
        switch (name) {
        case XFAActivityCode::mouseEnter:
            form.events().firePointerEvent(XFAActivity::mouseEnter, target, event);
            break;
        case XFAActivityCode::mouseExit:
            form.events().firePointerEvent(XFAActivity::mouseExit, target, event);
            break;
        case XFAActivityCode::mouseDown:
            form.events().fireEvent(XFAActivity::mouseDown, target, event);
            break;
        case XFAActivityCode::mouseUp:
            form.events().fireEvent(XFAActivity::mouseUp, target, event);
            break;
        case XFAActivityCode::click:
            fireClick(form, target, event);
            break;
        default:
            break;
        }
    } catch (const xqExFull& error) {
        // Only this kind of exception is reported; any other xqException just ends the event.
        ReportEngineException(error);
    } catch (const xqException&) {
    }
}
