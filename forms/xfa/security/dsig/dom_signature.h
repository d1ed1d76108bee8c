#pragma once

#include "forms/xfa/security/base/pki_base.h"
#include "forms/xfa/security/dsig/dom_security.h"

bool IsDSigSignatureElement(const xqNodeImpl* node);
// Makes "Id" the identifier of the elements of a signature.
void DeclareDSigIdAttributes(xqDocumentImpl& document);
// Appends the signatures below the root, nested ones too, down to that many levels; 0 is no limit.
void FindDSigSignatureElements(
    std::vector<xqNode>& found, const xqNodeImpl& root, std::size_t depth = 0);
bool HasDSigSignatureElement(const xqNodeImpl& root);

// Makes and checks XML signatures. The PKI must outlive it.
class DomSignature : public DomSecurity {
public:
    explicit DomSignature(PKI_Base& pki)
        : DomSecurity(&pki)
    {
    }

    // A Signature element over the targets, at the end of the parent; without one it stands in no
    // tree. One that has the Id of the options already is filled anew where it stands; any other
    // element of that Id raises SecurityError::idOfOtherElement, and a parent that is no element or
    // document signatureNeedsElement.
    //
    // Null without targets and when the PKI declines. Unless it succeeds, the tree is as it was.
    xqElement sign(std::span<const xqNode> targets, xqNodeImpl* parent, const DSigOptions& options);

    // A signature that lacks a part is invalid. Algorithms that aren't known raise
    // SecurityError::unknownCanonicalisation, unknownDigestMethod, unknownSignatureMethod or
    // EngineError::notSupported, and references that take too much time or memory
    // XMLError::transformationFailed, xpathFailed or EngineError::outOfMemory.
    //
    // What is signed may have been moved since, or be nothing at all: `accepts` is asked about the
    // nodes once the rest holds, and a signature that it refuses is invalid.
    using Acceptance = std::function<bool(const SignedNodes&)>;
    SignatureStatus verify(const xqNodeImpl* signature, const DSigOptions& options,
        const xqElementImpl* keyInfoOverride = nullptr, const Acceptance& accepts = {});
    bool verifyReferences(const xqElementImpl& signedInfo, SignedNodes* found = nullptr);

private:
    // All but the text of its SignatureValue, whose bytes it returns.
    std::string buildSignature(xqElementImpl& signature, std::span<const xqNode> targets,
        PKI_Base::Context context, const DSigOptions& options);
    // By its path when the Id is empty.
    xqElementImpl& createReference(
        xqNodeImpl& target, xqAtom id, xqElementImpl& signedInfo, CanonicalMethod method);
    bool verifyReference(
        const xqElementImpl& reference, ElementsById& ids, std::span<const xqNode> laterSignatures);

    xqDocument scratchDocument_ = xqDocumentImpl::create(); // of signatures without a parent
};
