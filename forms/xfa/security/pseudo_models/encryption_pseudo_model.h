#pragma once

#include "forms/xfa/security/pseudo_models/security_pseudo_model.h"
#include "forms/xfa/security/xenc/dom_encryption.h"
#include "forms/xfa/security/xenc/encrypted_data_node.h"

// $encryption. The viewer's subclass completes the requests and tells the person how they went.
class XFAEncryptionPseudoModelImpl : public XFASecurityPseudoModelImpl {
public:
    // The PKI must outlive it.
    XFAEncryptionPseudoModelImpl(XFAAppModelImpl* model, PKI_Base* pki);

    // What is to take the place of a node, in order. It stands nowhere yet.
    struct Replacement {
        struct Piece {
            xqNode xml;
            XFANode node; // null for XML that the model has none for, such as a comment
        };
        XFANode original;
        std::vector<Piece> pieces;
    };
    // Neither changes the document. Nodes of which nothing comes have no replacement.
    virtual std::vector<Replacement> encrypt(
        std::span<const XFANode> nodes, EncryptionParams& params);
    virtual std::vector<Replacement> decrypt(
        std::span<const XFANode> nodes, EncryptionParams& params);
    static void insertPieces(const Replacement& replacement); // before the original
    // Puts them in, and tells each parent. False for none; what fails raises the message.
    bool replace(const std::vector<Replacement>& replacements, std::uint32_t notification,
        bool refreshes, std::uint16_t failure);
    // Brings the form in step with its data; false when that fails.
    virtual bool refreshForm() = 0;

    // In the data, in the packets, and those that stand for whole packets.
    std::vector<XFANode> collectEncryptedData() const;
    XFAEncryptedData findEncryptedDataById(const xqString& id) const;
    // The text of the "certificate" or "text" element that the expression names; else empty.
    xqString resolveCertificate(const xqString& expression) const;

    // Not what is closed to scripts or holds such a thing, nor all of the data.
    static bool isEncryptionAllowed(XFANodeImpl* node);
    static void readFilter(XFANodeImpl* filter, EncryptionFilterInfo& info);

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    using Arguments = std::span<const XFAScriptValue>;
    bool encryptMethod(Arguments arguments);
    bool decryptMethod(Arguments arguments);
    XFAEncryptedData nodeOf(xqNodeImpl& element) const;

    DomEncryption encryption_;
};
