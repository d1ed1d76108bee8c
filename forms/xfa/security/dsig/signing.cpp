/*
 * Builds a signature inside a parent or apart from it, and takes it all back if signing fails on
 * the way. The Signature element gets its place first, because paths, the enveloped transform and
 * the canonical method depend on where it stands. Each reference is then digested, SignedInfo is
 * serialized and signed once it is complete, and the value goes in last. A draft object holds the
 * element meanwhile and restores the tree unless it is told to keep it.
 */
#include "forms/xfa/security/dsig/dom_signature.h"

#include "forms/engine/base/base64.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/base/uuid.h"
#include "forms/engine/xml/query/document_order.h"
#include "forms/engine/xml/query/xpath.h"
#include "forms/xfa/security/base/algorithms.h"
#include "forms/xfa/security/base/elements.h"
#include "forms/xfa/security/base/security_error_ids.h"
#include "forms/xfa/security/dsig/elements_by_id.h"

namespace {

xqElementImpl& append(xqNodeImpl& parent, xqAtom name)
{
    return AppendElement(parent, GetDSigNamespace(), name);
}

xqElementImpl& appendTransform(xqElementImpl& transforms, xqAtom algorithm)
{
    return AppendMethod(transforms, GetDSigNamespace(), "Transform"_xa, algorithm);
}

xqAtom generateId()
{
    // An XML ID can't begin with a digit, as a UUID may, so letters go in front.
    return InternAtom(ConcatStrings("id"_xq, xqUUID::fromTime().toString()));
}

// An empty Signature element in its place, which is given up again unless it is kept. Nobody is
// told of changes until then.
class SignatureDraft {
public:
    // With an id that is free, a new Signature goes behind the parent's other children. With one
    // that is taken, the Signature that has it is emptied and filled anew in the same place. The
    // check for another kind of element throws before a child has moved, since no destructor runs
    // for an object whose constructor throws.
    SignatureDraft(xqDocumentImpl& document, xqNodeImpl* parent, xqAtom id)
        : pause_(std::in_place, document)
        , formerChildren_(document.createFragment())
    {
        ElementsById ids(parent ? *parent : document);
        isNew_ = !ids.isTaken(id);
        if (isNew_) {
            signature_ = document.createElementNS(GetDSigNamespace(), "Signature"_xa);
            DeclareOwnNamespace(*signature_)
                .setAttribute("Id"_xa, id.isEmpty() ? generateId() : id);
            if (parent)
                parent->appendChild(signature_);
            return;
        }
        signature_ = ids.find(id);
        if (!IsDSigSignatureElement(signature_.get()))
            ThrowEngineMessage(xqMessage(SecurityError::idOfOtherElement, id));
        while (xqNodeImpl* child = signature_->getFirstChild())
            formerChildren_->appendChild(child);
    }
    ~SignatureDraft()
    {
        // An engaged pause means that nobody called keep(). The pause is a member, so it outlasts
        // this body, and the undoing goes untold as well.
        if (!pause_)
            return;
        while (xqNodeImpl* child = signature_->getFirstChild())
            signature_->removeChild(child);
        if (!isNew_)
            signature_->appendChild(formerChildren_);
        else if (xqNodeImpl* parent = signature_->getParentNode())
            parent->removeChild(signature_.get());
    }

    xqElementImpl& getSignature() const { return *signature_; }
    void keep() { pause_.reset(); }

private:
    std::optional<XMLTrackingPause> pause_;
    xqNode formerChildren_;
    xqElement signature_;
    bool isNew_;
};

// Selects the target with all below it, from where the signature stands. A signature that leaves
// out what is hidden is meant for the saved file, so its path counts only what will be there.
void appendPathFilter(xqElementImpl& transforms, const xqNodeImpl& target,
    const xqNodeImpl* signatureParent, bool showsHidden)
{
    XPathPrefixes prefixes{{GetDSigNamespace(), "dsig"}};
    std::string path(BuildPath(target, prefixes, signatureParent, showsHidden ? nullptr : IsSaved));
    // here() is the node that holds the expression, so the path climbs to the nearest Signature
    // and from there to its parent, where the relative path goes on. A path "../a" needs the slash
    // and gives "Signature[1]/../../a"; an empty one gives "Signature[1]/..", the parent itself.
    if (signatureParent)
        path.insert(0,
            path.starts_with("..") ? "here()/ancestor::dsig:Signature[1]/../"
                                   : "here()/ancestor::dsig:Signature[1]/..");

    xqElementImpl& filter = AppendElement(
        appendTransform(transforms, GetXPathFilter2URI()), GetXPathFilter2URI(), "XPath"_xa);
    // The reference has an empty URI and so starts from the whole document; the intersection cuts
    // that down to the target.
    filter.setAttribute("Filter"_xa, "intersect"_xa);
    DeclareOwnNamespace(filter);
    for (const auto& [uri, prefix] : prefixes)
        filter.setAttribute(InternAtom("xmlns:" + prefix), InternAtom(uri));
    // In XPath, descendant steps reach neither attributes nor namespace nodes, so each of these
    // has a branch of its own in the union.
    AppendText(filter, xqString(path + "//. | \n" + path + "//@* | \n" + path + "//namespace::*"));
}

bool holdsComment(const xqNodeImpl& root)
{
    const xqNodeImpl* node = &root;
    while (node && node->getNodeType() != XMLNodeType::comment)
        node = node->getNextInTree(&root);
    return node;
}

}

// Null means that nothing was signed and the tree is as before: there were no targets, or the PKI
// gave no context or no value. Other failures throw.
xqElement DomSignature::sign(
    std::span<const xqNode> targets, xqNodeImpl* parent, const DSigOptions& options)
{
    if (targets.empty())
        return nullptr;
    const xqDocument document = parent ? GetDocumentOf(*parent) : scratchDocument_.get();
    if (!document || (parent && !parent->isElement() && parent != document.get()))
        ThrowEngineError(SecurityError::signatureNeedsElement);
    // This comes before the draft, so a refusal here leaves the document untouched.
    const auto context = pki_->begin(PKI_Base::Mode::signing, options);
    if (!context)
        return nullptr;

    SignatureDraft draft(*document, parent, InternAtom(options.signatureId));
    xqElementImpl& signature = draft.getSignature();
    const std::string value = buildSignature(signature, targets, *context, options);
    if (value.empty())
        return nullptr;
    // From here on nothing takes the signature back. The value can still be added, because
    // SignatureValue stands beside SignedInfo and is no part of the signed octets.
    draft.keep();
    DeclareDSigIdAttributes(*document);
    document->registerIds(signature);
    AppendText(*FirstChildElementNamed(&signature, "SignatureValue"_xa), EncodeBase64(value, true));
    return &signature;
}

std::string DomSignature::buildSignature(xqElementImpl& signature, std::span<const xqNode> targets,
    PKI_Base::Context context, const DSigOptions& options)
{
    // A signature apart must hold wherever it is put.
    CanonicalMethod method = pki_->getCanonicalizationPreference();
    // Exclusive canonicalization leaves out namespaces that are merely inherited from the
    // surroundings, and these change with the place.
    if (!signature.getParentNode())
        method = MakeCanonicalMethod(true, KeepsComments(method));

    xqElementImpl& signedInfo = append(signature, "SignedInfo"_xa);
    append(signature, "SignatureValue"_xa);
    xqElementImpl& keyInfo = append(signature, "KeyInfo"_xa);
    const xqElement properties = signature.getOwnerDocument()->createElementNS(
        GetDSigNamespace(), "SignatureProperties"_xa);
    // The properties stay out of the tree unless the PKI has filled them. Their Id and Target
    // belong to what is digested, so both are set before the reference to them is made.
    const bool hasProperties = pki_->fillSignatureProperties(*properties, context);
    if (hasProperties) {
        // Without "#": those who read these signatures expect it so.
        for (const xqElement& property : GetChildElements(properties.get()))
            property->setAttribute("Target"_xa, signature.getAttribute("Id"_xa));
        properties->setAttribute("Id"_xa, generateId());
        append(signature, "Object"_xa).appendChild(properties);
    }

    AppendMethod(signedInfo, GetDSigNamespace(), "CanonicalizationMethod"_xa,
        GetCanonicalizationURI(method));
    pki_->fillSignatureMethod(append(signedInfo, "SignatureMethod"_xa), context);
    if (hasProperties) {
        createReference(*properties, properties->getAttribute("Id"_xa), signedInfo, method)
            .setAttribute("Type"_xa, GetSignaturePropertiesTypeURI());
    }
    // Targets are of another document when the signature stands apart.
    std::map<xqNodeImpl*, ElementsById> idsOfTrees;
    // Targets in the same tree share one lookup, kept under the root of that tree. Null targets
    // are passed over.
    for (const xqNode& target : targets) {
        if (!target)
            continue;
        ElementsById& ids = idsOfTrees.try_emplace(&GetTreeRoot(*target), *target).first->second;
        const xqAtom id
            = target->isElement() ? asElement(target.get())->getAttribute("Id"_xa) : ""_xa;
        // An Id serves only if it leads back to this very target. If it leads to another element,
        // the reference gets an empty URI and a path instead.
        createReference(*target, ids.find(id) == target.get() ? id : ""_xa, signedInfo, method);
    }
    // All of SignedInfo must be in place by now, as a later change would break the signature.
    // KeyInfo lies outside it and can still be filled during signing.
    return pki_->sign(XMLSerializer(&signedInfo, showsHidden_).serializeToBuffer(method), keyInfo,
        context, options);
}

xqElementImpl& DomSignature::createReference(
    xqNodeImpl& target, xqAtom id, xqElementImpl& signedInfo, CanonicalMethod method)
{
    const xqNode signature = signedInfo.getParentNode();
    xqElementImpl& reference = append(signedInfo, "Reference"_xa);
    // An id "x1" gives "#x1". The empty URI stands for the document that holds the signature.
    reference.setAttribute(
        "URI"_xa, id.isEmpty() ? id : InternAtom(ConcatStrings("#"_xq, id.view())));
    xqElementImpl& transforms = append(reference, "Transforms"_xa);
    if (id.isEmpty())
        appendPathFilter(transforms, target, signature->getParentNode(), showsHidden_);

    NodeSet nodes(&target);
    // A target that contains the signature can't have it in its digest, because the digest becomes
    // part of the signature. The transform tells verifiers to drop it, and removeSubtree does the
    // same to the nodes digested here.
    if (IsAtOrBelow(signature->getParentNode(), target)) {
        appendTransform(transforms, GetEnvelopedSignatureURI());
        nodes.removeSubtree(signature);
    }
    // Verifiers differ on whether a reference has its comments; on a method without, they agree.
    if (KeepsComments(method) && holdsComment(target))
        method = MakeCanonicalMethod(IsExclusive(method), false);
    // Verifiers apply transforms in the order of the elements, so the one that turns nodes into
    // octets comes last.
    appendTransform(transforms, GetCanonicalizationURI(method));

    xqElementImpl& digestMethod = append(reference, "DigestMethod"_xa);
    // The digest below reads its algorithm from this element, so it must be filled first.
    pki_->fillDigestMethod(digestMethod);
    const std::string digest
        = pki_->digest(std::move(nodes).canonicalize(method, showsHidden_), digestMethod);
    // The exception passes through sign(), where the draft's destructor removes what has been
    // built so far.
    if (digest.empty())
        ThrowEngineMessage(xqMessage(
            SecurityError::unknownDigestMethod, digestMethod.getAttribute("Algorithm"_xa)));
    AppendText(append(reference, "DigestValue"_xa), EncodeBase64(digest, true));
    return reference;
}
