/*
 * Recognises and finds the Signature elements of XML Signature, and registers which attributes of
 * that namespace are IDs.
 */
#include "forms/xfa/security/dsig/dom_signature.h"

#include "forms/xfa/security/base/elements.h"

bool IsDSigSignatureElement(const xqNodeImpl* node)
{
    return IsElementNamed(node, GetDSigNamespace(), "Signature"_xa);
}

void DeclareDSigIdAttributes(xqDocumentImpl& document)
{
    // An attribute named "Id" isn't an ID by its name alone; it has to be declared for each
    // element.
    for (const char* name : {"Signature", "SignatureValue", "SignedInfo", "Reference", "KeyInfo",
             "Object", "SignatureProperty", "SignatureProperties", "Manifest"})
        document.setIdAttributeForElement(GetDSigNamespace(), InternAtom(name), "Id"_xa);
}

void FindDSigSignatureElements(
    std::vector<xqNode>& found, const xqNodeImpl& root, std::size_t depth)
{
    FindElementsNamed(found, root, GetDSigNamespace(), "Signature"_xa, depth);
}

bool HasDSigSignatureElement(const xqNodeImpl& root)
{
    // The search starts below the root, so a root that is itself a Signature doesn't count.
    std::vector<xqNode> found;
    FindDSigSignatureElements(found, root);
    return !found.empty();
}
