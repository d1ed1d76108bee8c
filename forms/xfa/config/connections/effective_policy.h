#pragma once

#include "forms/xfa/dom/protos/protoable_node.h"

inline constexpr char wsPolicyNamespace[] = "http://schemas.xmlsoap.org/ws/2004/09/policy";
inline constexpr char wsSecurityPolicyNamespace[]
    = "http://schemas.xmlsoap.org/ws/2005/07/securitypolicy";
inline constexpr char wsSecurityUtilityNamespace[]
    = "http://docs.oasis-open.org/wss/2004/01/oasis-200401-wss-wssecurity-utility-1.0.xsd";

// An assertion of WS-Policy, or an operator over others.
struct wspPolicy {
    enum class Operator { primitive, all, exactlyOne };

    Operator kind = Operator::primitive;
    xqAtom namespaceURI, localName;
    std::vector<wspPolicy> children; // of an assertion: its nested policy alone

    // Both give null when there is none.
    const wspPolicy* findAssertion(xqAtom namespaceURI, xqAtom name, std::size_t index = 0) const;
    const wspPolicy* getNestedPolicy() const { return children.empty() ? nullptr : &children[0]; }
};

// All that the element refers to and holds, as one policy. References lead into its own document
// alone; one that finds nothing, or itself, adds nothing.
wspPolicy ReadEffectivePolicy(const xqElementImpl& element);

// What a web service demands of a message, as its element said when it was first asked.
class XFAEffectivePolicyImpl : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(21771, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    struct TransportSecurity {
        bool https = false, basic = false, digest = false, clientCertificate = false;
    };
    struct SupportingTokens {
        bool plainUsernameToken = false, hashedUsernameToken = false, x509Token = false;
    };
    TransportSecurity getTransportSecurity();
    SupportingTokens getSupportingTokens();

private:
    const wspPolicy& getPolicy();

    std::optional<wspPolicy> policy_;
};

class XFAEffectiveInputPolicyImpl final : public XFAEffectivePolicyImpl {
public:
    XFA_CLASS_ID(21772, XFAEffectivePolicyImpl)

    using XFAEffectivePolicyImpl::XFAEffectivePolicyImpl;
};

class XFAEffectiveOutputPolicyImpl final : public XFAEffectivePolicyImpl {
public:
    XFA_CLASS_ID(21773, XFAEffectivePolicyImpl)

    using XFAEffectivePolicyImpl::XFAEffectivePolicyImpl;
};

using XFAEffectivePolicy = xqRef<XFAEffectivePolicyImpl>;
using XFAEffectiveInputPolicy = xqRef<XFAEffectiveInputPolicyImpl>;
