/*
 * Passes on whether a script has called an action off, and if so shows the person a note about it
 * first.
 */
#include "forms/document/xfa_form/events/host_event.h"

#include "forms/util/screen/error_reports.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

bool piEventPseudoModelImpl::checkActionCancelled(xqAtom action)
{
    if (!XFAEventPseudoModelImpl::checkActionCancelled(action))
        return false;
    // An action that isn't listed is called off all the same, only without a note.
    constexpr std::pair<std::string_view, std::uint16_t> messages[]
        = {{"execute", XFAError::notExecuted}, {"open", XFAError::openingRefused},
            {"print", XFAError::notPrinted}, {"sign", XFAError::signingRefused},
            {"submit", XFAError::notSubmitted}};
    for (const auto& [name, message] : messages)
        if (action.view() == name)
            ShowEngineAlert(MakeXFAError(message, {}).getMessage(0).text, EngineAlert::note);
    return true;
}
