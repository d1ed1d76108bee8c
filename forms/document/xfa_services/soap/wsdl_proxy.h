#pragma once

#include "forms/xfa/config/connections/connection_proxy.h"

class piDocumentContext;

// Calls the web service of a "wsdlConnection" with what the form exports to it, and gives the form
// the answer. Both stand in "!connectionData" meanwhile, and never longer. The call has the leave
// that its document has.
class XFAWSDLConnectionSetProxy final : public XFAConnectionSetProxy {
public:
    explicit XFAWSDLConnectionSetProxy(piDocumentContext& context) // which outlives it
        : context_(context)
    {
    }

    std::unique_ptr<XFAConnectionSetProxy> clone() const override;
    bool handlesClass(XFATag tag) const override { return tag == XFATag::wsdlConnection; }
    // Between "preExecute" and "postExecute". False for a Fault, too. XFAError::untrustedAddress
    // where a password would travel less safely than the policy asks.
    bool execute(XFANodeImpl& connection, bool remerges) override;

private:
    piDocumentContext& context_;
    bool isCalling_ = false;
};
