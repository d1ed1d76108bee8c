#include "forms/document/pageview/xfa_events.h"

#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/dom/events/event_info.h"
#include "pellumo/api/pelu_view.h"

piDocumentContext* FindInteractiveXFAForm(ViewDoc view)
{
    piDocumentContext* form = FindDocumentContextForView(view);
    return form && form->isInteractiveForm() ? form : nullptr;
}

void FireXFAEvent(piDocumentContext& form, XFAActivityCode name, const XFANode& target)
{
    if (!target)
        return;
    const std::int32_t keys = PeluView.getModifierKeys();
    XFAEventInfo event;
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
            form.events().fireEvent(XFAActivity::click, target, event);
            break;
        default:
            break;
        }
    } catch (const xqExFull& error) {
        ReportEngineException(error);
    } catch (const xqException&) {
    }
}
