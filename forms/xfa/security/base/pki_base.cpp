/*
 * Digests data when only the algorithm's identifier is known, by building a DigestMethod in a
 * temporary document for digest().
 */
#include "forms/xfa/security/base/pki_base.h"

#include "forms/engine/xml/document.h"
#include "forms/xfa/security/base/elements.h"

std::string PKI_Base::digestWithAlgorithm(std::string_view data, xqAtom algorithm)
{
    const xqDocument document = xqDocumentImpl::create();
    return digest(data, AppendMethod(*document, GetDSigNamespace(), "DigestMethod"_xa, algorithm));
}
