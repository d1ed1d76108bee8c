/*
 * Finds signatures whose bytes are still in the file though no field of the form has them now. The
 * file is searched as plain text for byte ranges, and a signature is known throughout by the
 * offset at which its signed bytes end. To name its field, the file is opened once more as it was
 * up to that offset, and the field there is compared with the one of the same name in the present
 * form.
 */
#include "pellumo/security/lost_signatures.h"

#include "pellumo/api/ascii.h"
#include "pellumo/model/model.h"
#include "pellumo/model/page_tree.h"
#include "pellumo/model/reading.h"
#include "pellumo/model/signed_saving.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/security/own_signatures.h"
#include "pellumo/security/revision_form.h"
#include "pellumo/security/security.h"
#include "pellumo/security/signature_check.h"
#include "pellumo/security/signed_file.h"
#include "pellumo/support/support.h"

#include <algorithm>
#include <optional>

namespace pellumo::security {
namespace {

// Of the array that begins there; 0 unless the gap in it is a signature of the file itself.
std::int64_t endOfRange(std::string_view file, std::size_t position)
{
    const auto range = readByteRange(file, position);
    if (!range)
        return 0;
    const auto [start, gap, rest, length] = *range;
    // The order matters: the subtraction can't wrap once the rest is known to begin inside the
    // file. In a file of 400 bytes, 0 100 300 50 ends at 350, if byte 100 is "<" and byte 299 is
    // ">".
    const bool isWhole = start == 0 && gap < rest && rest < file.size()
        && length <= file.size() - rest && file[gap] == '<' && file[rest - 1] == '>';
    return isWhole ? static_cast<std::int64_t>(rest + length) : 0;
}

// Which gives viewers more rights, and is nobody's.
bool isOfPermissions(CosDoc document, std::int64_t end)
{
    bool isFound = false;
    model::visitEntries(model::entryOf(cos::getDocRoot(document), "Perms"_atom),
        [&](Atom, CosObj signature) { isFound |= endOfSigned(signature) == end; });
    return isFound;
}

}

bool mayHaveBeenSigned(PDDoc document)
{
    bool hasField = false;
    enumSigFields(
        document, [](PDDoc, CosObj, void* found) { return !(*static_cast<bool*>(found) = true); },
        &hasField);
    const CosObj form
        = model::entryOf(cos::getDocRoot(model::getCosDoc(document)), internAtom("AcroForm"));
    // Somebody may have taken out the form, too. Nobody wants to wait for that with a film in a
    // PDF.
    constexpr std::int64_t largest = 100'000'000;
    const HostFile file = model::getDocFile(document);
    return hasField || !model::isNull(model::entryOf(form, internAtom("SigFlags")))
        || (model::isNull(form) && file && support::getFileSize64(file) <= largest);
}

std::vector<std::int64_t> findLostSignatures(PDDoc document, std::string_view file)
{
    std::vector<std::int64_t> known;
    enumSigFields(
        document,
        [](PDDoc, CosObj field, void* data) {
            static_cast<std::vector<std::int64_t>*>(data)->push_back(
                endOfSigned(signatureOf(field)));
            return true;
        },
        &known);
    constexpr std::size_t most = 10;
    std::vector<std::int64_t> lost;
    // The position moves behind the key before the array is read, so the search gets on even where
    // no range follows. An end that occurs twice is listed once.
    for (std::size_t at = 0; lost.size() < most && (at = file.find(byteRangeKey, at)) != file.npos;)
        if (const std::int64_t end = endOfRange(file, at += byteRangeKey.size());
            end && !std::ranges::count(known, end) && !std::ranges::count(lost, end))
            lost.push_back(end);
    return lost;
}

LostSignature describeLostSignature(
    PDDoc document, std::string_view file, std::int64_t end, const RevisionForm& present)
{
    // With nothing but blanks behind the signature, the whole file is what was signed.
    const bool isWholeFile = trimmed(file.substr(static_cast<std::size_t>(end)), pdfBlanks).empty();
    const Revision revision = isWholeFile
        ? Revision{model::openRevision(document, std::string{file})}
        : openRevisionUntil(document, end, file);
    if (!revision)
        return {};
    const RevisionForm signedForm{revision.get(), ShownLooks::Fonts::byName};
    for (const std::string& name : signedForm.names) {
        // A field of that name which is no signature field now counts as one without a signature.
        const CosObj field = present.findField(name), was = signatureOf(signedForm.findField(name)),
                     is = model::nameOf(model::inheritedEntry(field, "FT"_atom)) == "Sig"_atom
            ? signatureOf(field)
            : cos::getNullObject();
        if (!model::isDictionary(was) || endOfSigned(was) != end)
            continue;
        // If the old signer can't be read, a present signature counts as another one, since
        // nothing shows that they are the same.
        const std::optional<Certificate> signer = signerOf(was);
        return {name,
            !model::isDictionary(is)               ? "is not signed any more"
                : signer && signer == signerOf(is) ? ""
                                                   : "has another signature now"};
    }
    // No field had it. That means damage, unless it is the signature that grants rights.
    return {.isUnreadable = !isOfPermissions(revision.get(), end)};
}

}
