#pragma once

#include "forms/engine/base/atoms.h"
#include "forms/xfa/security/xml/xml_serializer.h"
#include "pellumo/api/cryptography.h"

#include <optional>

// The identifiers by which XML Signature and XML Encryption name their algorithms.

xqAtom GetCanonicalizationURI(CanonicalMethod method); // the empty atom for other numbers
// SecurityError::unknownCanonicalisation for any other.
CanonicalMethod GetCanonicalizationCode(xqAtom uri);
std::optional<CanonicalMethod> FindCanonicalizationCode(xqAtom uri);

xqAtom GetDigestURI(DigestCode code); // "None" for other numbers
std::optional<DigestCode> FindDigestCode(xqAtom uri);

enum class KeyKind { rsa, dsa, hmac };
struct SignatureAlgorithm {
    KeyKind key;
    DigestCode digest;

    friend bool operator==(const SignatureAlgorithm&, const SignatureAlgorithm&) = default;
};
xqAtom GetSignatureMethodURI(SignatureAlgorithm algorithm); // no atom when there is none
std::optional<SignatureAlgorithm> FindSignatureAlgorithm(xqAtom uri);

// No atom, or `none`, for what isn't known.
xqAtom GetEncryptionURIByIndex(CipherIndex index);
xqAtom GetEncryptionURIByName(std::string_view name); // "AES256-CBC", as forms write it
CipherIndex GetCipherIndex(xqAtom uri);
xqAtom GetKeyTransportURI(KeyTransportIndex index);
KeyTransportIndex GetKeyTransportIndex(xqAtom uri);

// The identifiers of the transforms that aren't canonicalisations.
inline xqAtom GetBase64TransformURI()
{
    return "http://www.w3.org/2000/09/xmldsig#base64"_xa;
}
inline xqAtom GetXPathTransformURI()
{
    return "http://www.w3.org/TR/1999/REC-xpath-19991116"_xa;
}
// Also the namespace of its expressions.
inline xqAtom GetXPathFilter2URI()
{
    return "http://www.w3.org/2002/06/xmldsig-filter2"_xa;
}
inline xqAtom GetEnvelopedSignatureURI()
{
    return "http://www.w3.org/2000/09/xmldsig#enveloped-signature"_xa;
}
inline xqAtom GetXSLTTransformURI()
{
    return "http://www.w3.org/TR/1999/REC-xslt-19991116"_xa;
}

inline xqAtom GetSignaturePropertiesTypeURI()
{
    return "http://www.w3.org/2000/09/xmldsig#SignatureProperties"_xa;
}
