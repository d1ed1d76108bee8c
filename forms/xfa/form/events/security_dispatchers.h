#pragma once

#include "forms/xfa/form/events/action_dispatchers.h"
#include "forms/xfa/security/pseudo_models/encryption_pseudo_model.h"
#include "forms/xfa/security/pseudo_models/signature_pseudo_model.h"

// Runs a "signData" or an "encryptData".
class SecurityDispatcher : public XFAActionDispatcher {
public:
    using XFAActionDispatcher::XFAActionDispatcher;

    xqString getTargetText() const { return element_->getText(XFATag::target); }
    // Nothing without a manifest. XFAError::refersToNothing for a reference that finds nothing, and
    // cannotBeSecured for a node that is of the form or isn't saved.
    std::optional<std::vector<XFANode>> collectManifestNodes() const;
};

class SignDispatcher final : public SecurityDispatcher {
public:
    using SecurityDispatcher::SecurityDispatcher;

    XFASignOperation getOperation() const;
    XFASignaturePseudoModelImpl* getSignaturePseudoModel() const; // null when there is none

    // Between "preSign" and "postSign". Null when nothing was signed; XFAError::notAllowed for a
    // closed place.
    XFADSigData signManifest(bool isInteractive);
    XFADSigData signNodes(std::span<const XFANode> nodes, bool isInteractive);

    // These are of the signature that the target names.
    enum class Status { notFound, done, failed };
    Status verifySignature(bool isInteractive);
    // XFAError::notAllowed for one that is closed to scripts.
    Status clearSignature(bool isInteractive, XFATreeListImpl* made = nullptr);
    Status markSignatureNode(bool isLeftOut); // of what is saved

private:
    void run() override;
    XFASignatureVerdict checkSignature(bool isInteractive) const; // noSignature when there is none
    void requirePlace() const; // XFAError::refersToNothing where a signature would be lost
    DSigOptions buildParameters(XFASignatureFilter& settings, bool isInteractive) const;
    Status withSignature(
        const std::function<bool(XFASignaturePseudoModelImpl&, XFADSigDataImpl&)>& work) const;
};

// What fails raises XFAError::cannotPlaceEncrypted in encrypting and cannotPlaceDecrypted in
// decrypting, and what is refused notAllowed.
class EncryptDispatcher final : public SecurityDispatcher {
public:
    using SecurityDispatcher::SecurityDispatcher;
    using Replacements = std::vector<XFAEncryptionPseudoModelImpl::Replacement>;

    XFAEncryptOperation getOperation() const;
    XFAEncryptionPseudoModelImpl* getEncryptionPseudoModel() const; // null when there is none

    std::vector<XFANode> collectEncryptedNodes() const; // that the target names
    // Neither changes the document.
    Replacements encryptNodes(std::span<const XFANode> nodes);
    Replacements decryptNodes(std::span<const XFANode> nodes);
    // The nodes of the last of these calls.
    const std::vector<XFANode>& getPlainNodes() const { return plain_; }
    const std::vector<XFANode>& getEncryptedNodes() const { return encrypted_; }

private:
    void run() override; // puts the results in, and merges anew
    XFAEncryptionPseudoModelImpl& requirePseudoModel(std::uint16_t messageId) const;

    std::vector<XFANode> plain_, encrypted_;
};

// Null for any other element.
xqRef<SecurityDispatcher> CreateSecurityDispatcher(
    XFANodeImpl& owner, const xqString& reference, XFAEventId event, XFANodeImpl& element);
