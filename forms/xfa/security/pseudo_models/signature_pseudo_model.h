#pragma once

#include "forms/xfa/dom/kinds/signature_data.h"
#include "forms/xfa/dom/tree/lists.h"
#include "forms/xfa/security/dsig/dom_signature.h"
#include "forms/xfa/security/pseudo_models/security_pseudo_model.h"

using XFADSigData = xqRef<XFADSigDataImpl>;

// What a signature covers of the data that the form shows.
struct XFASignedData {
    enum Extent { all, some, others, unclear } extent = all; // only with the first two is it valid
    xqString names; // of what is signed, when that isn't all
    std::vector<XFANode> values; // of the data, in their order
    std::vector<XFANode> hidden; // those of them that no visible field shows
};

struct XFASignatureVerdict {
    SignatureStatus status = SignatureStatus::noSignature;
    XFASignedData data;
    xqString signer = xqString::getEmpty(); // as the certificate names him; empty without one
    bool isOwn = false; // it's a certificate of the person himself
};

// $signature. The viewer's subclass asks the person, and tells how it went. What saving leaves out
// is not signed, so that the signature holds in the file.
class XFASignaturePseudoModelImpl : public XFASecurityPseudoModelImpl {
public:
    // The PKI must outlive it.
    XFASignaturePseudoModelImpl(XFAAppModelImpl* model, PKI_Base& pki);

    // The signature becomes the last child of what the expression names, and without such a node
    // stands nowhere. Null when nothing was signed.
    virtual XFADSigData sign(
        std::span<const XFANode> nodes, const xqString& place, const DSigOptions& options);
    virtual XFASignatureVerdict verify(XFADSigDataImpl* signature, const DSigOptions& options);
    virtual void tellVerdict(const XFASignatureVerdict&) { } // to who has asked for it
    // The list is pruned as well.
    virtual bool clear(XFADSigDataImpl* signature, bool showsUI, XFATreeListImpl* made = nullptr);
    // Not in what is closed to scripts.
    virtual bool canSign(const xqString& place);
    virtual bool canClear(XFANodeImpl* signature);

    // Whether the data is still as it was signed, whoever has done that.
    bool isDataUnchanged(XFADSigDataImpl& signature);
    XFATreeList enumerateSignatures() const;
    XFADSigData findSignatureById(const xqString& id) const; // null when there is none

    // From the end of the list up to the first that has children, they leave it and their parents.
    static void pruneEmptyNodes(XFATreeListImpl& nodes);
    static void readSignatureFilter(XFANodeImpl* filter, XFASignatureFilter& settings);

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

protected:
    virtual XFASignedData compareWithForm(XFADSigDataImpl&, const SignedNodes&) { return {}; }

private:
    XFADSigData nodeOf(xqNodeImpl& element, XFAModelImpl* model, XFANodeImpl* parent) const;

    DomSignature signatures_;
};

// Between "preSign" and "postSign", which the function fires, unless a script of the first cancels.
XFADSigData SignBetweenEvents(XFAAppModelImpl& appModel,
    const std::function<void(const xqString& activity)>& fire,
    const std::function<XFADSigData()>& sign);
