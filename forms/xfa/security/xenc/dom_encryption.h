#pragma once

#include "forms/engine/xml/document.h"

#include <vector>

struct EncryptionFilterInfo;
class PKI_Base;

// Decrypting reads the first alone.
struct EncryptionParams {
    bool interactive = true;
    xqAtom algorithm; // of the cipher
    xqString id; // of the new element; may be empty
    std::vector<xqString> recipients; // certificates in Base64
    // From which the host chooses algorithm and recipients, where they are missing.
    const EncryptionFilterInfo* filter = nullptr;
};

// Encrypts nodes for their recipients by XML Encryption, and decrypts them. It changes no tree.
class DomEncryption {
public:
    // Not owned. Without one, all fails.
    explicit DomEncryption(PKI_Base* pki)
        : pki_(pki)
    {
    }

    // The EncryptedData element for an element or a text, of the same document.
    // SecurityError::cannotWriteEncryptedData or cannotEncrypt when there is none to be had, and
    // XMLError::idInUse for an Id that is taken.
    xqElement encrypt(const xqNode& node, const EncryptionParams& params) const;
    // The nodes that belong in the element's place; none when no key of the person's fits.
    // SecurityError::cannotReadEncryptedData when it is damaged, and the parser's error when it
    // holds no XML.
    std::vector<xqNode> decrypt(const xqNode& element, const EncryptionParams& params) const;

    static bool isEncryptedData(const xqNodeImpl* node);
    // Appends those below the root, nested ones too.
    static void collectEncryptedData(std::vector<xqNode>& found, const xqNodeImpl& root);
    static void registerIdAttributes(xqDocumentImpl& document);
    // The local name of the element that was encrypted; no atom when that isn't told.
    static xqAtom getReplacementName(const xqNodeImpl* encryptedData);

    class EncryptedType;
    class EncryptedData;
    class EncryptedKey;

private:
    PKI_Base* pki_;
};
