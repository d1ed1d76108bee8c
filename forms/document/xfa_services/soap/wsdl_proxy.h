#pragma once

#include "forms/document/xfa_services/soap/soap_model.h"
#include "forms/xfa/config/connections/connection_proxy.h"

#include <functional>

// Calls the web service of a "wsdlConnection" with what the form exports to it, and gives the form
// the answer. Both stand in "!connectionData" meanwhile, and never longer.
class XFAWSDLConnectionSetProxy : public XFAConnectionSetProxy {
public:
    enum class Phase { beforeSending, afterCall };
    // The message is the request, which has no password yet; afterwards the answer, without one
    // the request, and null for a call that was cancelled.
    using ExecuteCallback
        = std::function<void(XFAWSDLConnectionSetProxy&, Phase, const xqSOAPModel* message)>;

    explicit XFAWSDLConnectionSetProxy(ExecuteCallback callback)
        : callback_(std::move(callback))
    {
    }

    std::unique_ptr<XFAConnectionSetProxy> clone() const override;
    bool handlesClass(XFATag tag) const override { return tag == XFATag::wsdlConnection; }
    // False for a Fault, too. 1252 where a password would travel less safely than the policy asks.
    bool execute(XFANodeImpl& connection, bool remerges) override;

    // The connection of the innermost call; null outside any.
    XFANodeImpl* getCurrentConnection() const { return current_; }

private:
    ExecuteCallback callback_;
    XFANodeImpl* current_ = nullptr;
};
