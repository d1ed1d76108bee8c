#include "forms/pageview/xfa_events.h"

#include "forms/xfa/client/engine/error_reports.h"
#include "pellumo/api/pelu_view.h"

piDocumentContext* FindInteractiveXFAForm(ViewDoc view)
{
    piDocumentContext* form = FindDocumentContextForAVDoc(view);
    return form && form->isInteractiveForm() ? form : nullptr;
}

void FireXFAEvent(piDocumentContext& form, XFAEventInfo::Name name, const XFANode& target)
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
        case XFAEventInfo::mouseEnter:
            form.firePointerEvent(XFAActivity::mouseEnter, target, event);
            break;
        case XFAEventInfo::mouseExit:
            form.firePointerEvent(XFAActivity::mouseExit, target, event);
            break;
        case XFAEventInfo::mouseDown:
            form.fireEvent(XFAActivity::mouseDown, target, event);
            break;
        case XFAEventInfo::mouseUp:
            form.fireEvent(XFAActivity::mouseUp, target, event);
            break;
        case XFAEventInfo::click:
            form.fireEvent(XFAActivity::click, target, event);
            break;
        case XFAEventInfo::none:
            break;
        }
    } catch (const xqExFull& error) {
        ReportEngineException(error);
    } catch (const xqException&) {
    }
}
