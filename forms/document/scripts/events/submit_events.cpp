/*
 * Passes the events before and after a submission to the checks of the document's XFA form; a
 * document without such a form lets the submission go on.
 */
#include "forms/document/scripts/field_scripts.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/host_checks.h"
#include "forms/engine/base/exceptions.h"

bool RunXFAPreSubmit(PDDoc document, bool inWorkflow)
try {
    const xqRef context(FindDocumentContext(document, true));
    return !context || context->checks().preSubmit(inWorkflow);
} catch (const xqException&) {
    // An engine error does not hold the submission back.
    return true;
}

void RunXFAPostSubmit(PDDoc document, bool inWorkflow)
try {
    if (const xqRef context{FindDocumentContext(document, true)})
        context->checks().postSubmit(inWorkflow);
} catch (const xqException&) {
    // The data has gone all the same.
}
