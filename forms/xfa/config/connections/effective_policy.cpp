/*
 * Turns the policy XML of a web service connection into a tree of operators and assertions, and
 * tells from it what security the service asks for. ReadEffectivePolicy gathers referenced and
 * contained policies under one root, with a single reader whose limits and id index cover the
 * whole read. The node reads its tree at the first question, and the two getters then search it by
 * name. What is absent comes out as null on the way and as a false flag at the end.
 */
#include "forms/xfa/config/connections/effective_policy.h"

#include "forms/engine/base/words.h"
#include "forms/engine/xml/document.h"

#include <unordered_map>

namespace {

// Policies that each refer to the next one twice double at every level. What is beyond these limits
// is not read.
constexpr std::size_t deepestPolicy = 64;
constexpr std::size_t mostPolicyNodes = 100'000;

bool isOfPolicy(const xqNodeImpl& xml, xqAtom name)
{
    return xml.isElement() && xml.getLocalName() == name
        && xml.getNamespaceURI().view() == wsPolicyNamespace;
}

// The two forms in which a policy can stand below an assertion or the effective policy itself.
bool isPolicyOrReference(const xqNodeImpl& xml)
{
    return isOfPolicy(xml, "Policy"_xa) || isOfPolicy(xml, "PolicyReference"_xa);
}

// Serves one read of one effective policy. It keeps plain pointers into the XML, which must not
// change or go away meanwhile.
class PolicyReader {
public:
    explicit PolicyReader(const xqElementImpl& holder)
        : holder_(holder)
    {
    }

    std::optional<wspPolicy> parsePolicyElement(const xqElementImpl& element)
    {
        using enum wspPolicy::Operator;
        if (isOfPolicy(element, "PolicyReference"_xa))
            return resolvePolicyReference(element.getAttribute("URI"_xa).view());
        if (isOfPolicy(element, "Policy"_xa) || isOfPolicy(element, "All"_xa))
            return read(element, all);
        // Whatever isn't a policy operator counts as an assertion, whatever its namespace.
        return read(element, isOfPolicy(element, "ExactlyOne"_xa) ? exactlyOne : primitive);
    }

    std::optional<wspPolicy> resolvePolicyReference(std::string_view reference)
    {
        // Only references within the document are followed: \"#secure\" looks for the id
        // \"secure\", while \"secure\" or a full address gives nothing.
        const xqAtom id = reference.starts_with('#') ? FindAtom(reference.substr(1)) : xqAtom();
        const xqElementImpl* element = id.isEmpty() ? nullptr : findById(id);
        return element ? read(*element, wspPolicy::Operator::all) : std::nullopt;
    }

private:
    std::optional<wspPolicy> read(const xqElementImpl& element, wspPolicy::Operator kind)
    {
        // An element that is still open has been reached again through its own references, and
        // following it would not end. Operators and assertions count towards the depth as well as
        // policies; references don't, as they are never opened.
        if (open_.size() == deepestPolicy || std::ranges::count(open_, &element) > 0)
            return std::nullopt;
        open_.push_back(&element);
        const bool isAssertion = kind == wspPolicy::Operator::primitive;
        wspPolicy policy{kind, element.getNamespaceURI(), element.getLocalName()};
        // The count runs on through the whole read and includes text and comments. Reaching the
        // limit isn't a failure: the policy is returned with the children read so far.
        for (const xqNodeImpl* xml = element.getFirstChild(); xml && ++nodesSeen_ < mostPolicyNodes;
             xml = xml->getNextSibling()) {
            // Below an assertion, its own parameters are skipped and only a nested policy is of
            // interest.
            if (!xml->isElement() || (isAssertion && !isPolicyOrReference(*xml)))
                continue;
            if (auto child = parsePolicyElement(*asElement(xml)))
                policy.children.push_back(std::move(*child));
            // An assertion takes just its first nested policy, even when that is a reference that
            // can't be resolved.
            if (isAssertion)
                break;
        }
        open_.pop_back();
        return policy;
    }

    // The document is not told that wsu:Id is an identifier: it would rename the second of two,
    // and connections to one service repeat its policy.
    const xqElementImpl* findById(xqAtom id)
    {
        const xqDocumentImpl* document = holder_.getOwnerDocument();
        if (const xqElementImpl* element = document ? document->getElementById(id) : nullptr)
            return element;
        // The index is built once, and only when a real identifier didn't match, as it takes a
        // walk through the whole document.
        if (!byUtilityId_) {
            byUtilityId_.emplace();
            // The holder goes first because `emplace` keeps the earlier entry: where several
            // policies have the same id, one inside this element is preferred to one elsewhere in
            // the document.
            noteUtilityIds(holder_);
            if (document)
                noteUtilityIds(*document);
        }
        const auto found = byUtilityId_->find(id);
        return found != byUtilityId_->end() ? found->second : nullptr;
    }

    void noteUtilityIds(const xqNodeImpl& root)
    {
        const xqAtom utility = InternAtom(wsSecurityUtilityNamespace);
        for (const xqNodeImpl* xml = &root; xml; xml = xml->getNextInTree(&root))
            if (isOfPolicy(*xml, "Policy"_xa))
                byUtilityId_->emplace(
                    asElement(xml)->getAttributeValueNS(utility, "Id"_xa), asElement(xml));
    }

    const xqElementImpl& holder_;
    std::optional<std::unordered_map<xqAtom, const xqElementImpl*>> byUtilityId_;
    // The path from the outermost element being read to the current one, not all that were seen:
    // the same policy may be read again beside itself, but not inside itself.
    std::vector<const xqElementImpl*> open_;
    std::size_t nodesSeen_ = 0;
};

// Each of these three takes null, and then gives it.

const wspPolicy* findSecurityAssertion(const wspPolicy* policy, xqAtom name, std::size_t index = 0)
{
    return policy ? policy->findAssertion(InternAtom(wsSecurityPolicyNamespace), name, index)
                  : nullptr;
}

const wspPolicy* nestedIn(const wspPolicy* assertion)
{
    return assertion ? assertion->getNestedPolicy() : nullptr;
}

// Assertions may stand directly in the nested policy or in an ExactlyOne at its start. This gives
// whichever level holds them, so callers search both forms alike; for HttpsToken > Policy >
// ExactlyOne > HttpBasicAuthentication it is the ExactlyOne.
const wspPolicy* alternativesIn(const wspPolicy* assertion)
{
    const wspPolicy* policy = nestedIn(assertion);
    const wspPolicy* first = nestedIn(policy);
    return first && first->kind == wspPolicy::Operator::exactlyOne ? first : policy;
}

}

const wspPolicy* wspPolicy::findAssertion(xqAtom space, xqAtom name, std::size_t index) const
{
    // `index` goes down only at a match, so 0 is the first of that name and 1 the second, whatever
    // stands between them. Only direct children are searched.
    for (const wspPolicy& child : children)
        if (child.namespaceURI == space && child.localName == name && index-- == 0)
            return &child;
    return nullptr;
}

wspPolicy ReadEffectivePolicy(const xqElementImpl& element)
{
    wspPolicy whole{wspPolicy::Operator::all, InternAtom(wsPolicyNamespace), "Policy"_xa};
    // Moves over the children and drops the policy around them, so assertions from several
    // policies lie side by side at the top, where the getters look. A part that couldn't be read
    // is left out.
    const auto merge = [&](std::optional<wspPolicy> part) {
        if (part)
            std::ranges::move(part->children, std::back_inserter(whole.children));
    };
    PolicyReader reader(element);
    // Policies from the attribute come before the contained ones, and that order decides which
    // assertion is found first.
    for (const xqString& reference :
        SplitIntoWords(element.getAttributeValueNS(whole.namespaceURI, "PolicyURIs"_xa)))
        merge(reader.resolvePolicyReference(reference));
    for (const xqNodeImpl* xml = element.getFirstChild(); xml; xml = xml->getNextSibling())
        if (isPolicyOrReference(*xml))
            merge(reader.parsePolicyElement(*asElement(xml)));
    return whole;
}

const wspPolicy& XFAEffectivePolicyImpl::getPolicy()
{
    // Read once and kept. Without an XML element the policy is empty, and all flags come out
    // false.
    if (!policy_)
        policy_ = getXMLElement() ? ReadEffectivePolicy(*getXMLElement()) : wspPolicy{};
    return *policy_;
}

XFAEffectivePolicyImpl::TransportSecurity XFAEffectivePolicyImpl::getTransportSecurity()
{
    // Each step takes the result of the one before, so a missing link anywhere in the chain makes
    // `https` null and all four flags false.
    const wspPolicy* binding = findSecurityAssertion(&getPolicy(), "TransportBinding"_xa);
    const wspPolicy* token = findSecurityAssertion(nestedIn(binding), "TransportToken"_xa);
    const wspPolicy* https = findSecurityAssertion(nestedIn(token), "HttpsToken"_xa);
    const auto offers
        = [&](xqAtom name) -> bool { return findSecurityAssertion(alternativesIn(https), name); };
    return {.https = https != nullptr,
        .basic = offers("HttpBasicAuthentication"_xa),
        .digest = offers("HttpDigestAuthentication"_xa),
        .clientCertificate = offers("RequireClientCertificate"_xa)};
}

XFAEffectivePolicyImpl::SupportingTokens XFAEffectivePolicyImpl::getSupportingTokens()
{
    const wspPolicy* offered
        = alternativesIn(findSecurityAssertion(&getPolicy(), "SupportingTokens"_xa));
    SupportingTokens tokens{.x509Token = findSecurityAssertion(offered, "X509Token"_xa) != nullptr};
    // Looks at the first two user name tokens at most: with plain, plain and hashed in that order,
    // only the plain flag is set. A token counts as hashed when its nested policy has
    // HashPassword.
    for (const std::size_t index : {0u, 1u})
        if (const wspPolicy* token = findSecurityAssertion(offered, "UsernameToken"_xa, index))
            (findSecurityAssertion(nestedIn(token), "HashPassword"_xa) ? tokens.hashedUsernameToken
                                                                       : tokens.plainUsernameToken)
                = true;
    return tokens;
}
