/*
 * Tells the user when one of five actions has been cancelled. The base class decides; its answer
 * is returned unchanged, and a cancelled action that isn't in the list gets no alert.
 */
#include "forms/xfa/script/events/host_event.h"

#include "forms/xfa/client/engine/error_reports.h"
#include "forms/xfa/dom/names/errors.h"

bool piEventPseudoModelImpl::checkActionCancelled(xqAtom action)
{
    if (!XFAEventPseudoModelImpl::checkActionCancelled(action))
        return false;
    constexpr std::pair<std::string_view, std::uint16_t> messages[] = {
        {"execute", 29480}, {"open", 29501}, {"print", 29478}, {"sign", 29363}, {"submit", 29463}};
    for (const auto& [name, message] : messages)
        if (action.view() == name)
            ShowEngineAlert(MakeXFAError(message, {}).getMessage(0).text, EngineAlert::note);
    return true;
}
