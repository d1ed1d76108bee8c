/*
 * Answers permission questions for signed documents through one handler, which
 * enforceCertifications registers. It weighs the author's signature, found under "DocMDP" in the
 * document's "Perms", together with the locks of signed fields. Both take a search of the form, so
 * the results are kept per document: the certification's field is checked again on use, while the
 * locks stay known until forgetLocks or the document's end. mayClearSignature puts the same
 * question with one field left out, by means of the shared passedOver.
 */
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/core/notifications.h"
#include "pellumo/cos/files.h"
#include "pellumo/model/document.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/script/script.h"
#include "pellumo/security/document_signing.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/security/identities.h"
#include "pellumo/security/openssl.h"
#include "pellumo/security/own_signatures.h"
#include "pellumo/security/security.h"

#include <algorithm>
#include <openssl/cms.h>
#include <unordered_map>

// The signature with which an author says what may be done with his document.

namespace pellumo::security {

using namespace model;

namespace {

CosObj permissionsOf(PDDoc document)
{
    return entryOf(cos::getDocRoot(getCosDoc(document)), "Perms"_atom);
}

// The signature that was searched for and the field that has it. A null field under a known
// signature is a result too: none has it.
struct SearchedCertification {
    CosObj signature = nullptr, field = nullptr;
};
std::unordered_map<PDDoc, SearchedCertification>& searchedCertifications()
{
    static std::unordered_map<PDDoc, SearchedCertification> all;
    return all;
}

// What the signatures of others than the author leave to those who come after them.
struct Leftovers {
    bool keepsFields = false; // all, and those that would be new
    Certification certification = Certification::none;
};
std::unordered_map<PDDoc, Leftovers>& knownLeftovers()
{
    static std::unordered_map<PDDoc, Leftovers> all;
    return all;
}

// The maps are keyed by the document's handle. An entry left behind would answer for a later
// document that got the same one.
void forgetDocument(PDDoc document, void*)
{
    searchedCertifications().erase(document);
    knownLeftovers().erase(document);
}

// Whose signature is passed over, while somebody asks what the others forbid.
CosObj passedOver = nullptr;

void takeOver(Leftovers& leftovers, CosObj lock) // or what a signature says of it
{
    const Atom action = nameOf(entryOf(lock, "Action"_atom));
    // "All" and "Exclude" also cover fields that the lock doesn't name, and so new ones. Other
    // actions leave keepsFields as it was.
    leftovers.keepsFields |= action == "All"_atom || action == "Exclude"_atom;
    const std::int32_t strictest = static_cast<std::int32_t>(leftovers.certification);
    const std::int32_t level = integerOr(entryOf(lock, "P"_atom), 0);
    // The lowest level wins, and 0 stands for none so far. After P 3 and then P 2 the result is 2;
    // a lock without P counts as 0 and changes nothing.
    if (level >= 1 && level <= 3 && (!strictest || level < strictest))
        leftovers.certification = static_cast<Certification>(level);
}

const Leftovers& leftoversOf(PDDoc document)
{
    // The form is searched when the document has no entry yet. Later calls get the stored result,
    // so whoever changes locks or signatures must call forgetLocks.
    const auto [known, isNew] = knownLeftovers().try_emplace(document);
    if (isNew)
        enumSigFields(
            document,
            [](PDDoc signedDocument, CosObj field, void* found) {
                if (field == passedOver || !isSigFieldSigned(signedDocument, field, nullptr))
                    return true;
                Leftovers& leftovers = *static_cast<Leftovers*>(found);
                for (const CosObj lock : locksOf(field))
                    takeOver(leftovers, lock);
                return true;
            },
            &known->second);
    return known->second;
}

}

// What a signature that says nothing permits is in ISO 32000-1, table 254.
Certification certificationBy(CosObj signature)
{
    // The first reference with the method "DocMDP" decides. Without "P", or with a number other
    // than 1 and 3, it permits filling in.
    const CosObj references = entryOf(signature, "Reference"_atom);
    for (std::int32_t i = 0; i < lengthOf(references); ++i)
        if (const CosObj reference = itemOf(references, i);
            nameOf(entryOf(reference, internAtom("TransformMethod"))) == internAtom("DocMDP"))
            switch (integerOr(
                entryOf(entryOf(reference, internAtom("TransformParams")), "P"_atom), 2)) {
            case 1:
                return Certification::forbidsChanges;
            case 3:
                return Certification::permitsFillInAndComments;
            default:
                return Certification::permitsFillIn;
            }
    return Certification::none;
}

namespace {

// It is people who may fill in: what has changed when they open or print the form, they take for
// what was certified. But a form may make its empty fields ready for them.
Certification certificationOf(PDDoc document, bool preparesField)
{
    // Scripts that act by themselves could change what people see, so the strictest level applies,
    // whatever the signature says, unless the form is preparing an empty field.
    if (!preparesField && script::actsByItself(document))
        return Certification::forbidsChanges;
    const Certification said = certificationBy(entryOf(permissionsOf(document), "DocMDP"_atom));
    return said == Certification::none ? Certification::permitsFillIn : said;
}

bool isChange(std::int32_t operation)
{
    return operation == createOperation || operation == removeOperation
        || operation == modifyOperation;
}

// Expects a certification other than none, since changes are refused at every level that gets
// here. At permitsFillIn, filling in a form field passes, but the same operation on an annotation
// is refused, as those need permitsFillInAndComments. Operations that neither change nor fill in
// are not refused.
bool isForbidden(Certification certification, std::int32_t object, std::int32_t operation)
{
    const bool fillsIn = operation == fillInOperation || operation == importDataOperation
        || operation == spawnTemplateOperation;
    if (object == permissionAnnotation)
        return (isChange(operation) || fillsIn)
            && certification != Certification::permitsFillInAndComments;
    return isChange(operation) || (fillsIn && certification == Certification::forbidsChanges);
}

bool isSignedBy(CosObj signature, const Certificate& certificate)
{
    const std::string_view value = model::bytesOf(entryOf(signature, "Contents"_atom));
    const unsigned char* position = bytesOf(value);
    const Owned<CMS_ContentInfo, CMS_ContentInfo_free> message{
        d2i_CMS_ContentInfo(nullptr, &position, static_cast<long>(value.size()))};
    // Contents that can't be parsed give no signers; the count of a null list is -1, so the answer
    // is false.
    STACK_OF(CMS_SignerInfo)* signers = message ? CMS_get0_SignerInfos(message.get()) : nullptr;
    for (int i = 0; i < sk_CMS_SignerInfo_num(signers); ++i)
        if (CMS_SignerInfo_cert_cmp(sk_CMS_SignerInfo_value(signers, i), certificate.get()) == 0)
            return true;
    return false;
}

}

// A signature that no field has certifies nothing. Each question about a permission asks for it, so
// the form is searched once.
CosObj getCertificationField(PDDoc document)
{
    const CosObj signature = entryOf(permissionsOf(document), "DocMDP"_atom);
    if (isNull(signature))
        return signature;
    SearchedCertification& known = searchedCertifications()[document];
    // A found field must still have the signature, as it may have been cleared since. That no
    // field has it is believed until "DocMDP" names another signature.
    const bool isStillTrue = known.signature == signature
        && (isNull(known.field) || signatureOf(known.field) == signature);
    if (isStillTrue)
        return known.field;
    // Stored before the search, because the callback reads the wanted signature from here and
    // writes the field back.
    known = {signature, cos::getNullObject()};
    enumSigFields(
        document,
        [](PDDoc, CosObj field, void* data) {
            auto& wanted = *static_cast<SearchedCertification*>(data);
            if (signatureOf(field) == wanted.signature)
                wanted.field = field;
            // True goes on to the next field, so the search ends at the first match.
            return isNull(wanted.field);
        },
        &known);
    return known.field;
}

// As it opens, and until somebody else signs what is there.
static bool mayPrepareFields(PDDoc document)
{
    if (!script::actsAsItOpens(document))
        return false;
    bool isSignedByOthers = false;
    enumSigFields(
        document,
        [](PDDoc owner, CosObj field, void* found) {
            // Assigns and negates at once: the first signed field besides the certification's own
            // sets the flag and stops the search.
            return !(*static_cast<bool*>(found)
                = field != getCertificationField(owner) && isSigFieldSigned(owner, field, nullptr));
        },
        &isSignedByOthers);
    return !isSignedByOthers;
}

void forgetLocks(PDDoc document)
{
    knownLeftovers().erase(document);
}

void enforceCertifications()
{
    // Being static, it can be used in the handler's functions without a capture.
    static const auto isCertified = [](PDDoc document) {
        const CosObj field = getCertificationField(document);
        return !isNull(field) && field != passedOver;
    };
    // Static as well, since it is registered by address and must outlast this call.
    static const PermHandler handler{
        .query =
            [](PDDoc document, std::int32_t object, std::int32_t operation, CosObj emptyField) {
                constexpr std::int16_t refused = -1, granted = 0;
                const Leftovers& leftovers = leftoversOf(document);
                // Any of three reasons refuses: the author's certification, a level that a lock
                // sets, or a lock on all fields, which concerns changes to the form alone. The
                // looser rule for preparing fields applies when an empty field is passed and
                // mayPrepareFields agrees.
                return (isCertified(document)
                           && isForbidden(certificationOf(document,
                                              !isNull(emptyField) && mayPrepareFields(document)),
                               object, operation))
                        || (leftovers.certification != Certification::none
                            && isForbidden(leftovers.certification, object, operation))
                        || (leftovers.keepsFields && object == permissionForm
                            && isChange(operation))
                    ? refused
                    : granted;
            },
        .handlesDocument =
            [](PDDoc document) {
                // Has to name the same sources as the query above, or a document with just a lock
                // would go unasked.
                const Leftovers& leftovers = leftoversOf(document);
                return isCertified(document) || leftovers.keepsFields
                    || leftovers.certification != Certification::none;
            },
    };
    registerPermHandler(&handler, "DocMDP", 0);
    hostNotifications().add(HostNotification::docGoesAway, nullptr,
        reinterpret_cast<TableRoutine>(forgetDocument), nullptr);
}

// Whether one of the identities that findIdentities returns is among the signers.
bool isOwnSignature(CosObj signature)
{
    return isDictionary(signature)
        && std::ranges::any_of(findIdentities(),
            [&](const Identity& identity) { return isSignedBy(signature, identity.certificate); });
}

bool mayClearSignature(PDDoc document, CosObj field)
{
    // The stored locks may include this field's, so they are forgotten before the question and
    // searched anew without it.
    passedOver = field;
    forgetLocks(document);
    std::int32_t answer = 0;
    // Catches a failure, so that passedOver is reset below in that case too. Otherwise later
    // questions would ignore this field's signature.
    const std::int32_t error = catchError([&] {
        answer = checkDocPermission(document, permissionSignature, fillInOperation, nullptr);
    });
    passedOver = nullptr;
    // What was stored meanwhile lacks this field's locks and must not answer other questions.
    forgetLocks(document);
    return !error && answer == 0;
}

bool canRemoveCertification(PDDoc document)
{
    return isOwnSignature(entryOf(permissionsOf(document), "DocMDP"_atom));
}

void removeCertification(PDDoc document)
{
    // The field comes first: it is found through "DocMDP", and with that entry gone
    // getCertificationField would return null.
    if (const CosObj field = getCertificationField(document); !isNull(field))
        clearSignature(document, field);
    // Also done when no field has the signature, so that the entry doesn't stay behind.
    if (const CosObj permissions = permissionsOf(document); isDictionary(permissions))
        cos::removeDictEntry(permissions, "DocMDP"_atom);
}

}
