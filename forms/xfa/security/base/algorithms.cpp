/*
 * Translates between the codes for the algorithms of XML signatures and encryption and the URIs
 * that name them in a document. Each kind has one table, which uriOf searches by code and codeOf
 * by URI, so a new row serves both directions. The public functions differ in what they return for
 * something unknown: an empty optional, a `none` index, a fallback atom or, in
 * GetCanonicalizationCode, an exception.
 */
#include "forms/xfa/security/base/algorithms.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/xfa/security/base/security_error_ids.h"

namespace {

// The URI is a view, so the text behind it has to outlive the table; string literals do.
template <class Code> struct Identified {
    Code code;
    std::string_view uri;
};

// URIs are compared as a whole: the first two differ just in their ending, and without it the
// comments are left out.
constexpr Identified<CanonicalMethod> canonicalizations[] = {
    {CanonicalMethod::inclusiveWithComments,
        "http://www.w3.org/TR/2001/REC-xml-c14n-20010315#WithComments"},
    {CanonicalMethod::inclusive, "http://www.w3.org/TR/2001/REC-xml-c14n-20010315"},
    {CanonicalMethod::exclusiveWithComments, "http://www.w3.org/2001/10/xml-exc-c14n#WithComments"},
    {CanonicalMethod::exclusive, "http://www.w3.org/2001/10/xml-exc-c14n#"},
};

using enum DigestCode;

// The URIs don't follow from the digest's name, as sha384 has another prefix than sha256 and
// sha512. Each has to be written out.
constexpr Identified<DigestCode> digests[] = {
    {md5, "http://www.w3.org/2001/04/xmldsig-more#md5"},
    {sha1, "http://www.w3.org/2000/09/xmldsig#sha1"},
    {sha256, "http://www.w3.org/2001/04/xmlenc#sha256"},
    {sha384, "http://www.w3.org/2001/04/xmldsig-more#sha384"},
    {sha512, "http://www.w3.org/2001/04/xmlenc#sha512"},
    {ripemd160, "http://www.w3.org/2001/04/xmlenc#ripemd160"},
};

// The code is a pair of key kind and digest, and both must match. DSA stands here with sha1 alone,
// so DSA with sha256 has no URI.
constexpr Identified<SignatureAlgorithm> signatureMethods[] = {
    {{KeyKind::rsa, sha1}, "http://www.w3.org/2000/09/xmldsig#rsa-sha1"},
    {{KeyKind::dsa, sha1}, "http://www.w3.org/2000/09/xmldsig#dsa-sha1"},
    {{KeyKind::hmac, sha1}, "http://www.w3.org/2000/09/xmldsig#hmac-sha1"},
    {{KeyKind::rsa, md5}, "http://www.w3.org/2001/04/xmldsig-more#rsa-md5"},
    {{KeyKind::rsa, sha256}, "http://www.w3.org/2001/04/xmldsig-more#rsa-sha256"},
    {{KeyKind::rsa, sha384}, "http://www.w3.org/2001/04/xmldsig-more#rsa-sha384"},
    {{KeyKind::rsa, sha512}, "http://www.w3.org/2001/04/xmldsig-more#rsa-sha512"},
    {{KeyKind::rsa, ripemd160}, "http://www.w3.org/2001/04/xmldsig-more#rsa-ripemd160"},
    {{KeyKind::hmac, sha256}, "http://www.w3.org/2001/04/xmldsig-more#hmac-sha256"},
    {{KeyKind::hmac, sha384}, "http://www.w3.org/2001/04/xmldsig-more#hmac-sha384"},
    {{KeyKind::hmac, sha512}, "http://www.w3.org/2001/04/xmldsig-more#hmac-sha512"},
    {{KeyKind::hmac, ripemd160}, "http://www.w3.org/2001/04/xmldsig-more#hmac-ripemd160"},
    {{KeyKind::hmac, md5}, "http://www.w3.org/2001/04/xmldsig-more#hmac-md5"},
};

constexpr Identified<CipherIndex> ciphers[] = {
    {CipherIndex::aes256, "http://www.w3.org/2001/04/xmlenc#aes256-cbc"},
    {CipherIndex::aes192, "http://www.w3.org/2001/04/xmlenc#aes192-cbc"},
    {CipherIndex::aes128, "http://www.w3.org/2001/04/xmlenc#aes128-cbc"},
    {CipherIndex::tripleDES, "http://www.w3.org/2001/04/xmlenc#tripledes-cbc"},
};

constexpr Identified<KeyTransportIndex> keyTransports[] = {
    {KeyTransportIndex::rsa15, "http://www.w3.org/2001/04/xmlenc#rsa-1_5"},
    {KeyTransportIndex::rsaOAEP, "http://www.w3.org/2001/04/xmlenc#rsa-oaep-mgf1p"},
};

// Gives `otherwise` for a code without a row, which is a default atom unless the caller names
// another.
template <class Code, std::size_t size>
xqAtom uriOf(const Identified<Code> (&table)[size], Code code, xqAtom otherwise = {})
{
    const auto found = std::ranges::find(table, code, &Identified<Code>::code);
    return found == std::end(table) ? otherwise : InternAtom(found->uri);
}

template <class Code, std::size_t size>
std::optional<Code> codeOf(const Identified<Code> (&table)[size], xqAtom uri)
{
    const auto found = std::ranges::find(table, uri.view(), &Identified<Code>::uri);
    return found == std::end(table) ? std::nullopt : std::optional(found->code);
}

}

xqAtom GetCanonicalizationURI(CanonicalMethod method)
{
    return uriOf(canonicalizations, method, ""_xa);
}

// For callers that can't go on without a method; FindCanonicalizationCode leaves the decision to
// them.
CanonicalMethod GetCanonicalizationCode(xqAtom uri)
{
    if (const auto method = FindCanonicalizationCode(uri))
        return *method;
    ThrowEngineMessage(xqMessage(SecurityError::unknownCanonicalisation, uri));
}

std::optional<CanonicalMethod> FindCanonicalizationCode(xqAtom uri)
{
    return codeOf(canonicalizations, uri);
}

// An unknown code gives the word "None" and not an empty atom, so testing the result for emptiness
// doesn't find it.
xqAtom GetDigestURI(DigestCode code)
{
    return uriOf(digests, code, "None"_xa);
}

std::optional<DigestCode> FindDigestCode(xqAtom uri)
{
    return codeOf(digests, uri);
}

xqAtom GetSignatureMethodURI(SignatureAlgorithm algorithm)
{
    return uriOf(signatureMethods, algorithm);
}

std::optional<SignatureAlgorithm> FindSignatureAlgorithm(xqAtom uri)
{
    return codeOf(signatureMethods, uri);
}

xqAtom GetEncryptionURIByIndex(CipherIndex index)
{
    return uriOf(ciphers, index);
}

// The position in cipherNames is taken as the index, so the names must keep the order of
// CipherIndex. An unknown name gives the position after the last one, and the result is then a
// default atom if no row of the table has that index.
xqAtom GetEncryptionURIByName(std::string_view name)
{
    return GetEncryptionURIByIndex(
        CipherIndex(std::ranges::find(cipherNames, name) - std::begin(cipherNames)));
}

// A URI that isn't in the table gives `none`, which has no row of its own, so
// GetEncryptionURIByIndex turns it into a default atom.
CipherIndex GetCipherIndex(xqAtom uri)
{
    return codeOf(ciphers, uri).value_or(CipherIndex::none);
}

xqAtom GetKeyTransportURI(KeyTransportIndex index)
{
    return uriOf(keyTransports, index);
}

// Works as GetCipherIndex does, with `none` for an unknown URI.
KeyTransportIndex GetKeyTransportIndex(xqAtom uri)
{
    return codeOf(keyTransports, uri).value_or(KeyTransportIndex::none);
}
