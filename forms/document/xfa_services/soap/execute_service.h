#pragma once

#include "forms/document/xfa_services/soap/wsdl_proxy.h"
#include "forms/xfa/form/model/services.h"

class piDocumentContext;

// Carries out a form's "execute" elements.
class piExecute final : public XFAExecuteService {
public:
    explicit piExecute(piDocumentContext& context)
        : context_(context)
    {
    }

    std::unique_ptr<XFAExecuteService> clone() const override;
    // Each web service of that name; nothing without any.
    void execute(const xqString& connection, XFARunAt runAt, XFAExecuteType type) override;

private:
    piDocumentContext& context_;
};

// Calls with the leave that its document has, between "preExecute" and "postExecute".
class piXFAWSDLConnectionSetProxy final : public XFAWSDLConnectionSetProxy {
public:
    explicit piXFAWSDLConnectionSetProxy(piDocumentContext& context);

    std::unique_ptr<XFAConnectionSetProxy> clone() const override;
    bool execute(XFANodeImpl& connection, bool remerges) override;

private:
    piDocumentContext& context_;
};
