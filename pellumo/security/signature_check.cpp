/*
 * Decides for the signature fields of a PDF whether their signatures still fit the bytes of the
 * file. findDoubtfulSignatures reads the file once and walks the fields; judge cuts out the
 * covered bytes and has OpenSSL check them as a detached message, as a message that carries its
 * content, or as a bare RSA value. What doesn't fit goes by name into the result, and by object
 * into a table kept per document. isSoundlySigned fills that table where the document has no entry
 * yet and answers from it, and the questions about signers and the last signature rest on that
 * answer.
 */
#include "pellumo/security/signature_check.h"

#include "pellumo/api/ascii.h"
#include "pellumo/api/notifications.h"
#include "pellumo/core/notifications.h"
#include "pellumo/cos/objects.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/security/imitated_signatures.h"
#include "pellumo/security/openssl.h"
#include "pellumo/security/own_signatures.h"
#include "pellumo/security/revision_form.h"
#include "pellumo/security/security.h"
#include "pellumo/security/signed_file.h"
#include "pellumo/support/whole_file.h"

#include <algorithm>
#include <climits>
#include <ctime>
#include <map>
#include <openssl/cms.h>
#include <openssl/err.h>
#include <openssl/ts.h>
#include <openssl/x509.h>

namespace pellumo::security {

using namespace model;

namespace {

// Between the parts that it covers, there is the signature itself. Anything else could be put there
// without breaking it.
bool isSignatureAlone(std::string_view before, std::string_view gap)
{
    gap = trimmed(gap, pdfBlanks);
    before = trimmed(before, pdfBlanks);
    // For "/Contents <30ab>" the gap is "<30ab>" where the brackets are left out, and "30ab" where
    // they are covered; then the opening one is the last byte of what stands before.
    if (gap.starts_with('<'))
        gap.remove_prefix(1);
    else if (before.ends_with('<')) // some programs cover the brackets, too
        before = trimmed(before.substr(0, before.size() - 1), pdfBlanks);
    else
        return false;
    if (gap.ends_with('>'))
        gap.remove_suffix(1);
    // With the brackets gone, hex digits and blanks are all that may be left. Another key or a
    // comment in the gap makes this false.
    return before.ends_with("/Contents")
        && gap.find_first_not_of("0123456789abcdefABCDEF \t\r\n") == gap.npos;
}

// The same bytes could then be signed with the gap in another place. All that stands between the
// two would be shifted, and the file could lead its readers to other pages.
bool hasOtherPlace(std::string_view covered, std::size_t gap)
{
    // Covered bytes are the file without its gap, so a range belongs to them if its two lengths
    // add up to their size. With 1000 covered bytes and the gap at 400, a second text "[0 300 400
    // 700]" also adds up to 1000, but has its gap at 300, and gives true. The position moves
    // behind the key before the range is read, so the search goes on from there.
    for (std::size_t at = 0; (at = covered.find(byteRangeKey, at)) != covered.npos;)
        if (const auto range = readByteRange(covered, at += byteRangeKey.size());
            range && (*range)[1] != gap && (*range)[1] + (*range)[3] == covered.size())
            return true;
    return false;
}

// The bytes that a signature covers; nothing where the file doesn't have them.
std::optional<std::string> coveredBytes(CosObj signature, std::string_view file)
{
    const CosObj range = entryOf(signature, internAtom("ByteRange"));
    const auto number = [&](std::int32_t i) { // a negative one leads behind any file
        return static_cast<std::size_t>(integerOr(itemOf(range, i), -1));
    };
    // The array reads start, gap, rest, length. In a file of 1000 bytes, [0 400 500 500] covers 0
    // to 399 and 500 to 999, which makes 900 bytes.
    const std::size_t gap = number(1), rest = number(2), length = number(3);
    // The order matters: rest has to be within the file before it is subtracted from the size, or
    // the difference would wrap around, and substr needs both bounds tested. INT_MAX is the limit
    // because judge hands the size to OpenSSL as an int.
    if (lengthOf(range) != 4 || number(0) != 0 || gap >= rest || rest > file.size()
        || length > file.size() - rest || gap + length > INT_MAX
        || !isSignatureAlone(file.substr(0, gap), file.substr(gap, rest - gap)))
        return std::nullopt;
    std::string covered{file.substr(0, gap)};
    covered += file.substr(rest, length);
    return hasOtherPlace(covered, gap) ? std::nullopt : std::optional{std::move(covered)};
}

// Whether the file ended behind what the signature covers, and had it then. Otherwise somebody
// could write all that others read there.
bool isOfWholeRevision(PDDoc document, CosObj signature, std::string_view file)
{
    const std::int64_t end = endOfSigned(signature);
    // substr throws where the start lies behind the end of the file, so this is asked after judge
    // has found the signature good, never before.
    if (trimmed(file.substr(static_cast<std::size_t>(end)), pdfBlanks).empty())
        return true;
    // More follows, as after a later save that appends to the file. The signed part is then opened
    // as a document of its own, and one of its fields has to hold a signature with the same end.
    // If it can't be opened, the answer is no.
    const Revision revision = openSigned(document, signature, file);
    if (!revision)
        return false;
    const RevisionForm form{revision.get(), ShownLooks::Fonts::byName};
    return std::ranges::any_of(form.names, [&](const std::string& name) {
        return endOfSigned(signatureOf(form.findField(name))) == end;
    });
}

using Message = Owned<CMS_ContentInfo, CMS_ContentInfo_free>;

// Null where Contents holds no CMS message, which callers have to test. The parser stops at the
// end of the structure, so zeros that fill up the rest of the string do no harm.
Message messageOf(CosObj signature)
{
    const std::string_view value = model::bytesOf(entryOf(signature, "Contents"_atom));
    const unsigned char* position = bytesOf(value);
    return Message{d2i_CMS_ContentInfo(nullptr, &position, static_cast<long>(value.size()))};
}

// Who writes a file can make two with one such digest, and have the other signed.
bool hasWeakDigest(CosObj signature)
{
    const Message message = messageOf(signature);
    // The signers belong to the message, which has to live as long as they are used. A bare RSA
    // value doesn't parse as a message, so it has no signers here and gives false.
    STACK_OF(CMS_SignerInfo)* const signers
        = message ? CMS_get0_SignerInfos(message.get()) : nullptr;
    for (int i = 0; i < sk_CMS_SignerInfo_num(signers); ++i) { // -1 for null
        X509_ALGOR* digest = nullptr;
        CMS_SignerInfo_get0_algs(
            sk_CMS_SignerInfo_value(signers, i), nullptr, nullptr, &digest, nullptr);
        const ASN1_OBJECT* algorithm = nullptr;
        X509_ALGOR_get0(&algorithm, nullptr, nullptr, digest);
        const int kind = OBJ_obj2nid(algorithm);
        if (kind == NID_md2 || kind == NID_md4 || kind == NID_md5)
            return true;
    }
    return false;
}

// The oldest kind is a bare RSA value, with the certificates beside it.
bool isBare(CosObj signature)
{
    return nameOf(entryOf(signature, internAtom("SubFilter"))) == internAtom("adbe.x509.rsa_sha1");
}

// An array holds a chain with the signer's own certificate first; a plain string is that
// certificate itself.
std::optional<Certificate> certificateBeside(CosObj signature)
{
    const CosObj certificates = entryOf(signature, internAtom("Cert"));
    return Certificate::fromDER(model::bytesOf(
        isKind(certificates, CosKind::array) ? itemOf(certificates, 0) : certificates));
}

// Broken means that the bytes and the signature don't match, or that there is nothing to match.
// Unknown means that it couldn't be decided, for want of an algorithm or of time. isSoundlySigned
// lets unknown pass, isSignatureChecked doesn't.
enum class Fit : std::uint8_t { good, broken, unknown };

// Whoever empties a signature, or puts something else in its place, has nothing that fits. What may
// fit for those who know its algorithms is unknown.
Fit fitAfterErrors()
{
    // Reading takes the errors off the queue, so the loop empties it. One of the listed reasons
    // anywhere in it is enough for broken; with others alone, such as a digest that isn't
    // available, it stays unknown.
    bool isOther = false;
    while (const unsigned long error = ERR_get_error())
        if (ERR_GET_LIB(error) == ERR_LIB_CMS)
            switch (ERR_GET_REASON(error)) {
            case CMS_R_VERIFICATION_FAILURE:
            case CMS_R_CONTENT_VERIFY_ERROR:
            case CMS_R_NO_SIGNERS:
            case CMS_R_CONTENT_TYPE_NOT_SIGNED_DATA:
                isOther = true;
                break;
            default:
                break;
            }
    return isOther ? Fit::broken : Fit::unknown;
}

std::string digestOf(std::string_view data, const EVP_MD* method)
{
    // The buffer has room for the largest digest and is then cut to the real length, for SHA-1
    // from 64 bytes to 20. Without a method, or after a failure, the result is empty.
    std::string digest(EVP_MAX_MD_SIZE, '\0');
    unsigned int length = 0;
    if (!method || !EVP_Digest(data.data(), data.size(), roomOf(digest), &length, method, nullptr))
        length = 0;
    digest.resize(length);
    return digest;
}

// A signature that carries what it signs has the digest of the file there, and a time stamp the
// digest in a record.
Fit judgeCarried(std::string_view carried, bool isTimeStamp, std::string_view covered)
{
    // CMS_verify has already shown that the signature fits the carried content. What is left to
    // show is that this content belongs to the file.
    if (!isTimeStamp)
        return carried == digestOf(covered, EVP_sha1()) ? Fit::good : Fit::broken;
    const unsigned char* position = bytesOf(carried);
    const Owned<TS_TST_INFO, TS_TST_INFO_free> stamp{
        d2i_TS_TST_INFO(nullptr, &position, static_cast<long>(carried.size()))};
    if (!stamp)
        return Fit::broken;
    TS_MSG_IMPRINT* const imprint = TS_TST_INFO_get_msg_imprint(stamp.get());
    const ASN1_OCTET_STRING* const stamped = TS_MSG_IMPRINT_get_msg(imprint);
    const ASN1_OBJECT* algorithm = nullptr;
    X509_ALGOR_get0(&algorithm, nullptr, nullptr, TS_MSG_IMPRINT_get_algo(imprint));
    // The record names its own digest algorithm. Where OpenSSL doesn't have it, nothing has been
    // compared, so the answer is unknown and not broken.
    const EVP_MD* const method = EVP_get_digestbyobj(algorithm);
    if (!method)
        return Fit::unknown;
    const std::string_view digest{reinterpret_cast<const char*>(ASN1_STRING_get0_data(stamped)),
        static_cast<std::size_t>(ASN1_STRING_length(stamped))};
    return digest == digestOf(covered, method) ? Fit::good : Fit::broken;
}

// Contents is here a DER octet string around the RSA value. It is unwrapped and verified over the
// covered bytes with the key of the certificate beside it; if either is missing or unreadable, the
// signature is broken.
Fit judgeBare(CosObj signature, std::string_view value, std::string_view covered)
{
    const std::optional<Certificate> certificate = certificateBeside(signature);
    const unsigned char* position = bytesOf(value);
    const Owned<ASN1_OCTET_STRING, ASN1_OCTET_STRING_free> bare{
        d2i_ASN1_OCTET_STRING(nullptr, &position, static_cast<long>(value.size()))};
    if (!certificate || !bare)
        return Fit::broken;
    const std::string_view bytes{reinterpret_cast<const char*>(ASN1_STRING_get0_data(bare.get())),
        static_cast<std::size_t>(ASN1_STRING_length(bare.get()))};
    return verifyWithKey(certificate->publicKey(), "SHA1", covered, bytes) ? Fit::good
                                                                           : Fit::broken;
}

Fit judge(CosObj signature, std::string_view file)
{
    const std::optional<std::string> covered = coveredBytes(signature, file);
    if (!covered || covered->empty())
        return Fit::broken;
    if (isBare(signature))
        return judgeBare(signature, model::bytesOf(entryOf(signature, "Contents"_atom)), *covered);
    const Message message = messageOf(signature);
    if (!message)
        return Fit::broken;
    // A detached message gets the covered bytes as its content. Otherwise it has its own, which
    // CMS_verify writes into the memory buffer for judgeCarried to compare.
    const bool isDetached = CMS_is_detached(message.get()) == 1;
    // From a buffer alone, the check makes a copy, which it loses where it doesn't know the digest.
    const Owned<BIO, BIO_free_all> content{isDetached
            ? BIO_push(BIO_new(BIO_f_null()),
                BIO_new_mem_buf(covered->data(), static_cast<int>(covered->size())))
            : nullptr},
        carried{isDetached ? nullptr : BIO_new(BIO_s_mem())};
    // The error queue belongs to the thread. What earlier calls left there would otherwise be
    // taken by fitAfterErrors for a reason of this failure.
    ERR_clear_error();
    // CMS_BINARY keeps line ends from being translated as in text, which would change the digest.
    // The other flag leaves out the check of the certificate chain, so no store of trusted ones is
    // needed.
    if (!CMS_verify(message.get(), nullptr, nullptr, content.get(), carried.get(),
            CMS_BINARY | CMS_NO_SIGNER_CERT_VERIFY))
        return fitAfterErrors();
    if (isDetached)
        return Fit::good;
    // This points into the buffer without a copy, so carried has to live until judgeCarried
    // returns. A negative length would become a huge size, hence the lower bound of 0.
    char* start = nullptr;
    const long length = BIO_get_mem_data(carried.get(), &start);
    return judgeCarried({start, static_cast<std::size_t>(std::max(length, 0L))},
        OBJ_obj2nid(CMS_get0_eContentType(message.get())) == NID_id_smime_ct_TSTInfo, *covered);
}

}

namespace {

bool isTimeStamp(CosObj signature)
{
    return nameOf(entryOf(signature, "Type"_atom)) == internAtom("DocTimeStamp");
}

}

namespace {

// Holds the signature objects and not the names of fields, since later questions compare them with
// signatureOf(field).
struct Misfits {
    std::vector<CosObj> broken, unknown; // signatures
};

std::map<PDDoc, Misfits>& knownMisfits()
{
    static std::map<PDDoc, Misfits> signatures;
    return signatures;
}

// Without this an entry would outlive its document, and another one under the same handle would be
// judged by it.
void forgetMisfits(PDDoc document, void*)
{
    knownMisfits().erase(document);
}

void keepMisfits(PDDoc document, Misfits signatures)
{
    // The initializer of a static runs once, so the routine is registered with the first document
    // that is kept and not again.
    static const bool listens = [] {
        hostNotifications().add(HostNotification::docGoesAway, nullptr,
            reinterpret_cast<TableRoutine>(forgetMisfits), nullptr);
        return true;
    }();
    static_cast<void>(listens);
    // A new search replaces the older verdicts on the document.
    knownMisfits()[document] = std::move(signatures);
}

}

bool isSoundlySigned(PDDoc document, CosObj field)
{
    if (!isSigFieldSigned(document, field, nullptr))
        return false;
    // The search goes over all fields and the whole file, so its result is kept and later calls
    // just look it up.
    if (!knownMisfits().contains(document))
        findDoubtfulSignatures(document);
    return !std::ranges::count(knownMisfits()[document].broken, signatureOf(field));
}

bool isSignatureChecked(PDDoc document, CosObj field)
{
    // isSoundlySigned has to come first, as it is what fills the table that the second part reads.
    return isSoundlySigned(document, field)
        && !std::ranges::count(knownMisfits()[document].unknown, signatureOf(field));
}

DoubtfulSignatures findDoubtfulSignatures(PDDoc document)
{
    DoubtfulSignatures doubtful{.imitated = findImitatedSignatures(document)};
    const HostFile file = getDocFile(document);
    const bool isSigned = isSignedAnywhere(document);
    const CosObj permissions = entryOf(cos::getDocRoot(getCosDoc(document)), "Perms"_atom);
    // Perms still points to a certifying signature, though no field is signed any more.
    doubtful.isCertificationGone = !isSigned && !isNull(entryOf(permissions, "DocMDP"_atom));
    if (!file || !isSigned)
        return doubtful;
    // The callback is a plain function pointer and can't capture, so all that it needs travels
    // through its data pointer.
    struct Search {
        const std::string file;
        DoubtfulSignatures& doubtful;
        Misfits misfits;
        const std::clock_t start = std::clock();
    } search{readWholeFile(file), doubtful, {}};
    enumSigFields(
        document,
        [](PDDoc owner, CosObj field, void* data) {
            auto& own = *static_cast<Search*>(data);
            if (!isSigFieldSigned(owner, field, nullptr)) {
                // Some programs write another object over the signature that they make.
                if (isDictionary(signatureOf(field)))
                    own.doubtful.broken.push_back(fullNameOf(field));
                return true;
            }
            // A large file can claim thousands, and each covers all of it.
            constexpr std::clock_t seconds = 15;
            const CosObj signature = signatureOf(field);
            // The time is looked at before a signature and not during it. If each takes 4 seconds,
            // those begun at 0, 4, 8 and 12 are judged, and the fifth, at 16, is unknown.
            Fit fit = std::clock() - own.start < seconds * CLOCKS_PER_SEC
                ? judge(signature, own.file)
                : Fit::unknown;
            if (fit == Fit::good && !isOfWholeRevision(owner, signature, own.file))
                fit = Fit::broken;
            if (fit != Fit::good)
                (fit == Fit::broken ? own.misfits.broken : own.misfits.unknown)
                    .push_back(signature);
            // A good one gets in here through its weak digest alone. It is then listed by name as
            // weak, but isn't among the misfits, so it still counts as soundly signed.
            if (fit != Fit::good || hasWeakDigest(signature))
                (fit == Fit::broken        ? own.doubtful.broken
                        : fit == Fit::good ? own.doubtful.weak
                                           : own.doubtful.unknown)
                    .push_back(fullNameOf(field));
            return true;
        },
        &search);
    keepMisfits(document, std::move(search.misfits));
    return doubtful;
}

std::optional<Certificate> signerOf(CosObj signature)
{
    if (isBare(signature))
        return certificateBeside(signature);
    const Message message = messageOf(signature);
    STACK_OF(CMS_SignerInfo)* const signers
        = message ? CMS_get0_SignerInfos(message.get()) : nullptr;
    // This makes a new stack with a reference of its own to each certificate, or null where the
    // message has none.
    STACK_OF(X509)* const certificates = signers ? CMS_get1_certs(message.get()) : nullptr;
    std::optional<Certificate> signer;
    // The loop goes on after a match, because sk_X509_free below frees the stack and not what is
    // still on it. Of several signers, the first one counts.
    while (X509* const each = certificates ? sk_X509_pop(certificates) : nullptr) {
        const Certificate certificate{each};
        if (sk_CMS_SignerInfo_num(signers) > 0
            && CMS_SignerInfo_cert_cmp(sk_CMS_SignerInfo_value(signers, 0), each) == 0)
            signer = certificate;
    }
    sk_X509_free(certificates);
    return signer;
}

bool hasSignedAgain(PDDoc document, CosObj signatureField)
{
    struct Search {
        const std::optional<Certificate> signer;
        const std::int64_t end;
        bool isFound = false;
    } search{signerOf(signatureOf(signatureField)), endOfSigned(signatureOf(signatureField))};
    // Without a certificate there is nothing to look for: two signers that can't be read would
    // compare as equal.
    if (search.signer)
        enumSigFields(
            document,
            [](PDDoc owner, CosObj field, void* data) {
                auto& own = *static_cast<Search*>(data);
                // The comparison of ends is cheap and comes first, before the file is checked or
                // certificates are parsed. Each field overwrites the result, so the walk has to
                // stop at the first hit to keep it.
                own.isFound = endOfSigned(signatureOf(field)) > own.end
                    && isSoundlySigned(owner, field) && signerOf(signatureOf(field)) == own.signer;
                return !own.isFound;
            },
            &search);
    return search.isFound;
}

bool isLastSignature(PDDoc document, CosObj signatureField)
{
    struct Search {
        const std::int64_t end;
        bool isLast = true;
    } search{endOfSigned(signatureOf(signatureField))};
    enumSigFields(
        document,
        [](PDDoc owner, CosObj field, void* data) {
            auto& own = *static_cast<Search*>(data);
            const CosObj signature = signatureOf(field);
            // The field itself passes, as its end isn't behind its own. With ends at 500 and 900,
            // the first is still the last signature if the second is a time stamp or broken.
            own.isLast = endOfSigned(signature) <= own.end || isTimeStamp(signature)
                || !isSoundlySigned(owner, field);
            return own.isLast;
        },
        &search);
    return search.isLast && !isTimeStamp(signatureOf(signatureField));
}

}
