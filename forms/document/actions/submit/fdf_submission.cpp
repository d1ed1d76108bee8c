#include "forms/document/actions/submit/file_sizes.h"
#include "forms/document/actions/submit/submission.h"
#include "forms/document/datafiles/data_errors.h"
#include "forms/document/datafiles/data_file_names.h"
#include "forms/document/datafiles/envelope.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/support/form_objects.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

namespace {

// What saves have appended to the document's file.
void addDifferences(PDDoc document, CosDoc fdf)
{
    constexpr std::uint32_t isTemporaryFile = 0x8;
    const std::uint32_t flags = PDModel.getDocFlags(document);
    if (flags & isTemporaryFile)
        return;
    if (flags & docModified)
        PDModel.saveDoc(document, 0x10 | SaveParams::incremental, nullptr, nullptr);
    const auto start = GetOriginalFileSize(document);
    if (!start)
        return;
    const ByteStream source = PeluSupport.openFileReadStream(PDModel.getDocFile(document), 0);
    const AtEnd closing{[&] { PeluSupport.closeStream(source); }};
    const CosObj attributes = Cos.newDictionary(fdf, false, 2);
    Cos.putDictEntry(attributes, "Filter"_atom, Cos.newName(fdf, false, "FlateDecode"_atom));
    Cos.putDictEntry(RequireFDFDict(fdf), "Differences"_atom,
        Cos.newStream(fdf, true, source, *start, true, attributes, Cos.getNullObject(), -1));
    SetFDFVersionAtLeast(fdf, 0x10004);
}

CosObj embed(CosDoc fdf, CAS::File& file)
{
    file.seek(0);
    return PDModel.getEmbeddedFileCosObj(
        PDModel.newEmbeddedFile(fdf, file.handle(), "FlateDecode"_atom));
}

void embedForm(const SubmitRequest& request, CosDoc fdf)
{
    constexpr std::int32_t errCopyLost = 0x40000012;
    const DataFile copy = ShareScratchFile(MakeTempDataFilePath(formatPDF));
    {
        const DocFlagsGuard flags{request.pdDoc};
        const RequestedDocIds ids{request};
        SaveDocumentCopy(request.pdDoc, *copy, true);
    }
    CAS::File file;
    if (tryHost([&] { file.open(*copy, fileOpenRead); }))
        raiseHostError(errCopyLost);
    const CosObj dictionary = RequireFDFDict(fdf);
    const CosObj form = embed(fdf, file);
    if (const auto name = GetDictValueOfType(dictionary, "F"_atom, CosKind::string)) {
        Cos.putDictEntry(form, "F"_atom, Cos.copyObject(*name, fdf, false));
        Cos.removeDictEntry(form, "UF"_atom); // it would hold over that
    }
    Cos.putDictEntry(dictionary, "F"_atom, form);
    SetFDFVersionAtLeast(fdf, 0x10005);
}

// Nothing is to be learnt from the outside but which form it belongs to.
CosObj embedEncrypted(CosDoc envelope, CosDoc fdf, const CAS::Path& scratch)
{
    CAS::File file = SaveFDFToFile(fdf, scratch);
    EncryptFileInPlace(file, DeriveEnvelopeKey());
    const CosObj embedded = embed(envelope, file);
    Cos.removeDictEntry(embedded, "F"_atom);
    Cos.removeDictEntry(embedded, "UF"_atom);
    const CosObj stream = Cos.getDictEntry(Cos.getDictEntry(embedded, "EF"_atom), "F"_atom);
    if (const CosObj parameters = Cos.getDictEntry(stream, "Params"_atom); IsDict(parameters)) {
        Cos.removeDictEntry(parameters, "CreationDate"_atom);
        Cos.removeDictEntry(parameters, "ModDate"_atom);
    }
    Cos.putDictEntry(stream, "EncryptionRevision"_atom, Cos.newInteger(envelope, false, 1));
    return embedded;
}

OwnedFDF putIntoEnvelope(const SubmitRequest& request, CosDoc fdf, const CAS::Path& scratch)
{
    if (!request.password->empty())
        RememberEnvelopePassword(*request.password);
    if (!EnsureEnvelopePassword(request.pdDoc))
        RaiseFormDataError(FormDataError::submitFailed);

    OwnedFDF envelope = NewFDFDocument();
    SetFDFVersionAtLeast(envelope.get(), 0x10004);
    const CosObj outer = GetOrCreateDictEntry(Cos.getDocRoot(envelope.get()), "FDF"_atom);
    const CosObj inner = RequireFDFDict(fdf);
    for (const Atom key : {"F"_atom, "UF"_atom, "ID"_atom}) {
        Cos.putDictEntry(
            outer, key, CopyCosObject(envelope.get(), Cos.getDictEntry(inner, key), false, false));
        Cos.removeDictEntry(inner, key);
    }
    AppendArrayItem(GetOrCreateArrayEntry(outer, "EmbeddedFDFs"_atom),
        embedEncrypted(envelope.get(), fdf, scratch));
    return envelope;
}

}

void WriteFDFSubmission(Submission& submission, CosDoc fdf)
{
    SubmitRequest& request = submission.request;
    request.contentType = "application/vnd.fdf";
    if (request.flags & submitAppendSaves)
        addDifferences(request.pdDoc, fdf);
    if (request.flags & submitEmbeddedForm)
        embedForm(request, fdf);
    if (!IsNull(request.javaScript))
        Cos.putDictEntry(
            RequireFDFDict(fdf), "JavaScript"_atom, Cos.copyObject(request.javaScript, fdf, true));

    const CAS::Path& path = submission.placeData(formatFDF);
    const OwnedFDF envelope = request.password ? putIntoEnvelope(request, fdf, path) : nullptr;
    submission.data = SaveFDFToFile(envelope ? envelope.get() : fdf, path);
}
