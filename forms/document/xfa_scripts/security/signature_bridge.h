#pragma once

#include "forms/xfa/security/pseudo_models/signature_pseudo_model.h"
#include "pellumo/api/xfa.h"

class piDocumentContext;

// `$signature` of an open document, which must permit signing.
class piSignaturePseudoModelImpl final : public XFASignaturePseudoModelImpl {
public:
    piSignaturePseudoModelImpl(XFAAppModelImpl* model, PKI_Base& pki);

    // Other plug-ins hear what has been done. The signature's object may be null, as may `info`.
    using Operation = XFASignatureOperation;
    using Handler = XFASignatureHandler;
    void registerSignatureHandler(Handler handler);

    XFADSigData sign(
        std::span<const XFANode> nodes, const xqString& place, const DSigOptions& options) override;
    XFASignatureVerdict verify(XFADSigDataImpl* signature, const DSigOptions& options) override;
    void tellVerdict(const XFASignatureVerdict& verdict) override;
    bool clear(XFADSigDataImpl* signature, bool showsUI, XFATreeListImpl* made) override;
    bool canSign(const xqString& place) override;
    bool canClear(XFANodeImpl* signature) override;
    // Once for each form: who changes what somebody has signed breaks that signature.
    void tellOfChangedData();

private:
    // For DSigOptions::acceptsSigner; empty when no signature has that identifier.
    std::function<bool(std::string_view)> guardFormerSigners(const xqString& id);
    XFASignedData compareWithForm(XFADSigDataImpl& signature, const SignedNodes& nodes) override;
    piDocumentContext* getForm() const; // null once it has closed
    PDDoc getDocument() const; // so is this
    bool isSigningPermitted() const;
    void notifySignatureHandlers(Operation operation, XFANodeImpl* signature, ScriptObject info);

    std::vector<Handler> handlers_;
    bool hasToldOfChanges_ = false;
};
