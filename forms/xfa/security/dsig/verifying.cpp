/*
 * Checks a signature in two halves: the value over the canonical SignedInfo, which is the PKI's
 * task, and the digests of the references listed there. The second half is a callback that the PKI
 * can run at a moment of its choice; if it hasn't, verify() runs it before a good status goes out.
 * A caller can add an acceptance test, which then gets the nodes that the references lead to. A
 * reference may match in several readings, with or without comments and later signatures.
 */
#include "forms/xfa/security/dsig/dom_signature.h"

#include "forms/engine/base/base64.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/xfa/security/base/algorithms.h"
#include "forms/xfa/security/base/elements.h"
#include "forms/xfa/security/dsig/elements_by_id.h"
#include "forms/xfa/security/dsig/signed_nodes.h"
#include "system/evaluation_time.h"
#include "system/work_limit.h"

#include <algorithm>
#include <new>

namespace {

const xqElementImpl* child(const xqElementImpl& parent, xqAtom name)
{
    return FirstChildElementNamed(&parent, name, GetDSigNamespace());
}

// The parts of a signature; of each kind the last one.
struct SignatureParts {
    explicit SignatureParts(const xqNodeImpl& signature)
    {
        for (const xqElement& part : GetChildElements(&signature, {}, GetDSigNamespace())) {
            const xqAtom name = part->getLocalName();
            // An Object counts only if SignatureProperties is its very first child node; with text
            // or a comment before it, the properties stay null.
            if (name == "SignedInfo"_xa)
                signedInfo = part;
            else if (name == "SignatureValue"_xa)
                value = GetChildText(part.get());
            else if (name == "KeyInfo"_xa)
                keyInfo = part;
            else if (name == "Object"_xa
                && IsElementNamed(
                    part->getFirstChild(), GetDSigNamespace(), "SignatureProperties"_xa))
                properties = asElement(part->getFirstChild());
        }
    }

    xqElement signedInfo;
    std::string value;
    xqElement keyInfo;
    xqElement properties;
};

// Who signs what somebody else has signed puts his own signature behind that, and changes nothing.
std::vector<xqNode> findLaterSignatures(const xqNodeImpl* signature)
{
    std::vector<xqNode> later;
    for (xqNodeImpl* next = signature ? signature->getNextSibling() : nullptr; next;
         next = next->getNextSibling()) {
        // Any other node, even text or a comment, makes the whole answer empty. Of three
        // signatures A, B and C in a row, A gets B and C, and C gets none; with text behind C,
        // none of them gets any.
        if (!IsDSigSignatureElement(next))
            return {};
        later.emplace_back(next);
    }
    return later;
}

}

SignatureStatus DomSignature::verify(const xqNodeImpl* signature, const DSigOptions& options,
    const xqElementImpl* keyInfoOverride, const Acceptance& accepts)
{
    if (!IsDSigSignatureElement(signature))
        return SignatureStatus::noSignature;
    if (!pki_->begin(PKI_Base::Mode::verifying, options))
        return SignatureStatus::unknown;
    const SignatureParts parts(*signature);
    // This comes before the test for SignedInfo, so a Signature element that is still empty is
    // blank and not invalid.
    if (parts.value.empty())
        return SignatureStatus::blank;
    if (!parts.signedInfo)
        return SignatureStatus::invalid;
    const xqElementImpl* canonicalization = child(*parts.signedInfo, "CanonicalizationMethod"_xa);
    const xqElementImpl* signatureMethod = child(*parts.signedInfo, "SignatureMethod"_xa);
    if (!canonicalization || !canonicalization->hasAttributeNS(""_xa, "Algorithm"_xa)
        || !signatureMethod)
        return SignatureStatus::invalid;

    // The value was made over these octets, so they must come out just as the signer had them: by
    // the method that the signature names, with the prefixes listed there.
    const std::string data
        = XMLSerializer(parts.signedInfo)
              .serializeToBuffer(
                  GetCanonicalizationCode(canonicalization->getAttribute("Algorithm"_xa)),
                  getInclusivePrefixes(*canonicalization));
    const std::string value = DecodeBase64(parts.value);
    bool isChecked = false;
    // The nodes are gathered only for a caller with an acceptance test, and they last no longer
    // than this call.
    const PKI_Base::ReferenceCheck check = [&] {
        isChecked = true;
        SignedNodes nodes;
        return verifyReferences(*parts.signedInfo, accepts ? &nodes : nullptr)
            && (!accepts || accepts(nodes));
    };
    const SignatureStatus status = pki_->verify(
        {data, value, *signatureMethod, keyInfoOverride ? keyInfoOverride : parts.keyInfo.get(),
            parts.properties.get()},
        check, options);
    // This relies on the order of SignatureStatus, with the good results from valid upward. If the
    // PKI has already run the check, its status stands and the digests aren't computed twice.
    if (status >= SignatureStatus::valid && !isChecked && !check())
        return SignatureStatus::invalid;
    return status;
}

bool DomSignature::verifyReferences(const xqElementImpl& signedInfo, SignedNodes* found)
{
    // With a limit of its own, no signature keeps its form from opening.
    const os::WorkLimit limit;
    const os::EvaluationTime time;
    try {
        ElementsById ids(signedInfo);
        const std::vector<xqNode> laterSignatures = findLaterSignatures(signedInfo.getParentNode());
        return std::ranges::all_of(
            signedInfo.getElementsByTagNameNS(GetDSigNamespace(), "Reference"_xa),
            [&](const xqElement& reference) {
                // Asked anew for each reference, since the document decides how many there are.
                requireTime();
                if (!verifyReference(*reference, ids, laterSignatures))
                    return false;
                // Sources are noted after the digest has matched, so a reference that fails adds
                // nothing to the nodes.
                if (found)
                    findSource(*reference, ids, *found);
                return true;
            });
    } catch (const std::bad_alloc&) {
        // Lack of memory says nothing about the digests, so it leaves as an error and not as a
        // mismatch.
        ThrowEngineError(EngineError::outOfMemory);
    }
}

bool DomSignature::verifyReference(
    const xqElementImpl& reference, ElementsById& ids, std::span<const xqNode> laterSignatures)
{
    const xqElementImpl* method = child(reference, "DigestMethod"_xa);
    const std::string expected = DecodeBase64(GetChildText(child(reference, "DigestValue"_xa)));
    // An empty URI is valid and a missing one is not, hence the test for the attribute itself. An
    // empty expected digest must fail here, because the PKI's digest can be empty when its service
    // fails, and the two would be equal.
    if (!reference.hasAttributeNS(""_xa, "URI"_xa) || !method || expected.empty())
        return false;
    const auto matchesWith = [&](Comments comments, std::span<const xqNode> leftOut) {
        const std::optional<std::string> octets = dereference(reference, ids, comments, leftOut);
        return octets && pki_->digest(*octets, *method) == expected;
    };
    const std::string_view uri = reference.getAttribute("URI"_xa).view();
    // Comments matter only where the URI leads to nodes, as "" and "#a" do. For "a.xml" a second
    // reading would bring nothing new, so it is left out.
    const bool leadsToNodes = uri.empty() || uri.find('#') != std::string_view::npos;
    const auto matches = [&](std::span<const xqNode> leftOut) {
        return matchesWith(Comments::removed, leftOut)
            || (leadsToNodes && matchesWith(Comments::kept, leftOut));
    };
    // The document is first taken as it stands. Only if that fails are the later signatures left
    // out, as they weren't there yet when this one was made. That makes four digests at most.
    return matches({}) || (!laterSignatures.empty() && matches(laterSignatures));
}
