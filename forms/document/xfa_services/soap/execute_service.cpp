/*
 * Runs each wsdlConnection of the given name in the form's connection set, one after the other.
 * Refusals are gathered and thrown together at the end, so one does not keep the next service from
 * running.
 */
#include "forms/document/xfa_services/soap/execute_service.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/xfa/config/connections/connection_set.h"
#include "forms/xfa/dom/model/app_model.h"

std::unique_ptr<XFAExecuteService> piExecute::clone() const
{
    return std::make_unique<piExecute>(context_);
}

void piExecute::execute(const xqString& name, XFARunAt, XFAExecuteType type)
{
    // Scripts may close the document during a call; this reference keeps the context alive until
    // the method returns.
    const xqRef held(&context_);
    const XFAConnectionSetModel connections = GetXFAConnectionSetModel(*context_.getAppModel());
    if (!connections)
        return;
    const bool remerges = type == XFAExecuteType::remerge;
    const PDDoc document = context_.getDocument();
    xqExFull refusals;
    // A snapshot, as scripts may change the children during the loop.
    for (const XFANode& connection : connections->children().snapshot()) {
        if (connection->getTag() != XFATag::wsdlConnection
            || connection->getName().view() != name.view())
            continue;
        xqExFull refusal;
        connections->executeConnection(*connection, remerges, &refusal);
        refusals.appendMessages(refusal, true);
        if (context_.getDocument() != document)
            return; // a script has closed it
        // Done within the loop, so the next service of that name starts with the fields in step.
        if (remerges)
            context_.fields().syncFields(XFAFieldSync::exchange);
    }
    // Nobody else would tell the person that his order, say, was not taken.
    if (refusals.getMessageCount() > 0)
        throw refusals;
}
