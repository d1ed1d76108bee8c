/*
 * Finds how far signatures reach into a document's file, and from that the form as it was signed.
 * The end of a signature, compared with the size of the file, decides whether the present
 * document, a former revision or nothing stands for the signed form. The functions below it read
 * what a signer struck out, tell an author's certification from other signatures, and report
 * changed values to the person.
 */
#include "forms/document/xfa_form/mirror/signed_revision.h"

#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/error_reports.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>

std::int64_t GetEndOfSignature(CosObj field)
{
    const CosObj signature = GetSignature(field);
    // ByteRange holds two pairs of offset and length, so the last pair gives the end: [0 840 960
    // 240] ends at 1200. The sum is made in 64 bits, as two large ints could overflow. A null
    // signature is handed on as a null range and gives 0.
    const CosObj range
        = IsDict(signature) ? Cos.getDictEntry(signature, "ByteRange"_atom) : signature;
    return IsArray(range) && Cos.getArrayLength(range) == 4
        ? std::int64_t{Cos.getInteger(Cos.getArrayItem(range, 2))}
            + Cos.getInteger(Cos.getArrayItem(range, 3))
        : 0;
}

namespace {

std::int64_t sizeOfFile(PDDoc document)
{
    const HostFile file = PDModel.getDocFile(document);
    // Without a file the size is 0, and the checks for an end above 0 then keep the document from
    // counting as signed.
    return file ? PeluSupport.getFileSize64(file) : 0;
}

// One that ends behind the file is of another file, which was written anew, and smaller.
std::int64_t endOfSignatures(PDDoc document)
{
    const std::int64_t size = sizeOfFile(document);
    std::int64_t last = 0;
    // The furthest end counts, in whatever order the fields come: in a file of 1000 bytes, ends of
    // 400, 900 and 1200 give 900.
    for (const CosObj field : FindSignedFields(document))
        if (const std::int64_t end = GetEndOfSignature(field); end <= size)
            last = std::max(last, end);
    return last;
}

}

SignedRevision::SignedRevision(PDDoc document)
    : SignedRevision(document, endOfSignatures(document))
{
}

SignedRevision::SignedRevision(PDDoc document, CosObj signatureField)
    : SignedRevision(document, GetEndOfSignature(signatureField))
{
}

SignedRevision::SignedRevision(PDDoc document, std::int64_t end)
    : present_(document)
    , isWhole_(end > 0 && end == sizeOfFile(document))
{
    // An end of 0 or behind the file leaves this empty, and `get` then returns null.
    if (end > 0 && end < sizeOfFile(document))
        former_.emplace(document, static_cast<std::uint32_t>(end));
}

bool SignedRevision::isWholeFile(PDDoc document)
{
    // The same test as for `isWhole_`, without opening a former revision.
    const std::int64_t end = endOfSignatures(document);
    return end > 0 && end == sizeOfFile(document);
}

std::set<std::string> ReadStruckOutEntries(CosObj signatureField)
{
    std::set<std::string> names;
    const CosObj signature = GetSignature(signatureField);
    const CosObj struckOut
        = IsDict(signature) ? Cos.getDictEntry(signature, "PelluStruckOut"_atom) : signature;
    if (IsArray(struckOut))
        for (const CosObj name : GetArrayItems(struckOut))
            names.insert(CAS::Text::fromCosObject(name).utf8());
    return names;
}

bool IsSignedByOthers(PDDoc document)
{
    // A certification is itself a signed field, so counting from -1 brings it to 0, and only a
    // second signature to 1. The walk ends as soon as the answer is certain.
    int signatures = CoreTool.isDocCertified(document) ? -1 : 0;
    GetAllFields(document, true)->forEachField(true, [&](CPDField* field) {
        signatures += IsFieldSigned(*field);
        return signatures < 1;
    });
    return signatures > 0;
}

void TellOfChangesSinceSigning(const std::vector<XFAOwnValue>& replaced,
    const std::vector<XFAOwnValue>& filled, bool areInCopies)
{
    const auto tell = [&](const std::string& what, const std::vector<XFAOwnValue>& which) {
        if (!which.empty())
            ShowEngineAlert(xqString(what + ListXFAValues(which, XFAValueLength::full) + "."
                                + (areInCopies ? "" : " A copy stays as it was signed.")),
                EngineAlert::note);
    };
    tell("This signed form now calculates other values. Its file has: ", replaced);
    tell("This signed form fills in by itself what is empty in its file: ", filled);
}
