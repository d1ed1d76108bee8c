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
    const xqRef held(&context_);
    const XFAConnectionSetModel connections = GetXFAConnectionSetModel(*context_.getAppModel());
    if (!connections)
        return;
    const bool remerges = type == XFAExecuteType::remerge;
    const PDDoc document = context_.getDocument();
    for (const XFANode& connection : connections->children().snapshot()) {
        if (connection->getTag() != XFATag::wsdlConnection
            || connection->getName().view() != name.view())
            continue;
        connections->executeConnection(*connection, remerges);
        if (context_.getDocument() != document)
            return; // a script has closed it
        if (remerges)
            context_.fields().syncFields(XFAFieldSync::exchange);
    }
}
