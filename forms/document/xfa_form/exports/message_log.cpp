/*
 * Switches, reads, counts and clears the trace that the event manager of a document's XFA form
 * keeps. The manager is looked up anew for each call, so no pointer to it outlives a form that
 * closes.
 */
#include "forms/document/xfa_form/exports/message_log.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/events/event_manager.h"

namespace {

XFAEventManager* findLog(PDDoc document)
{
    const piDocumentContext* form = FindDocumentContext(document);
    return form && form->getAppModel() ? form->getAppModel()->getEventManager() : nullptr;
}

}

bool XFAIsMessageLogEnabled(PDDoc document)
{
    const XFAEventManager* log = findLog(document);
    return log && log->isTracing();
}

void XFASetMessageLogEnabled(PDDoc document, bool isEnabled)
{
    if (XFAEventManager* log = findLog(document))
        log->setTracing(isEnabled);
}

void XFAClearMessageLog(PDDoc document)
{
    if (XFAEventManager* log = findLog(document))
        log->clearTrace();
}

HostText XFAGetMessageLogEntry(PDDoc document, std::int32_t index)
{
    // The count is 0 without a log, so this also keeps the line below from using a null one. With
    // three entries, 0 to 2 pass.
    if (index < 0 || index >= XFAGetMessageLogCount(document))
        return nullptr;
    return NewASTextFromXQString(findLog(document)->getTrace()[static_cast<std::size_t>(index)])
        .release();
}

std::int32_t XFAGetMessageLogCount(PDDoc document)
{
    const XFAEventManager* log = findLog(document);
    return log ? static_cast<std::int32_t>(log->getTrace().size()) : 0;
}
