/*
 * Takes FDF files out of an FDF that serves as their envelope. ListEmbeddedFDFs returns the file
 * specifications, and OpenEmbeddedFDF unpacks one into a temporary file, decrypts it there if
 * needed and opens it.
 */
#include "forms/document/formdata/import/embedded_fdfs.h"

#include "forms/document/datafiles/data_errors.h"
#include "forms/document/datafiles/data_files.h"
#include "forms/document/datafiles/data_formats.h"
#include "forms/document/datafiles/envelope.h"
#include "forms/fields/support/form_objects.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_writing.h"
#include "pellumo/api/pelu_support.h"

namespace {

bool isEncrypted(CosObj stream)
{
    const auto revision = GetDictValueOfType(stream, "EncryptionRevision"_atom, CosKind::integer);
    return revision && Cos.getInteger(*revision) == 1;
}

// A wrong password shows only in what comes out.
void decrypt(PDDoc document, const CAS::Path& path)
{
    CAS::File file;
    file.open(path, fileOpenRead | fileOpenWrite);
    while (EnsureEnvelopePassword(document)) {
        const EnvelopeKey key = DeriveEnvelopeKey();
        EncryptFileInPlace(file, key);
        char start[sniffedBytes];
        file.seek(0);
        // Success is judged by whether the start of the file now looks like FDF.
        if (SniffDataKind({start, file.read(start, sizeof start)}) == formatFDF)
            return;
        // A second pass with the same key undoes the first, so the next password starts from the
        // encrypted bytes again. The wrong password is then replaced by an empty one before the
        // loop asks once more.
        EncryptFileInPlace(file, key);
        RememberEnvelopePassword({});
    }
    RaiseFormDataError(FormDataError::badFDF);
}

}

std::optional<std::vector<CosObj>> ListEmbeddedFDFs(CosDoc data)
{
    const CosObj fdf = Cos.getDictEntry(Cos.getDocRoot(data), "FDF"_atom);
    // Without an FDF dictionary nothing is looked up in it, and the test below returns.
    const CosObj files = IsDict(fdf) ? Cos.getDictEntry(fdf, "EmbeddedFDFs"_atom) : fdf;
    if (!IsDict(fdf) || !IsArray(files))
        return std::nullopt;
    if (static_cast<std::size_t>(Cos.getArrayLength(files)) > maxEmbeddedFDFs)
        RaiseFormDataError(FormDataError::badFDF);
    return GetArrayItems(files);
}

OwnedFDF OpenEmbeddedFDF(PDDoc document, CosObj fileSpecification, ImportBudget& budget)
{
    const CosObj stream = GetEmbeddedStream(fileSpecification);
    if (IsNull(stream))
        RaiseFormDataError(FormDataError::badFDF);
    const DataFile file = NewTempFile();
    // The contents are unpacked through the budget of the caller, so files that share one budget
    // also share its limits.
    WriteWholeFile(*file, budget.unpack(stream));
    if (isEncrypted(stream))
        decrypt(document, *file);
    OwnedFDF data;
    // Any host error while opening is reported as bad FDF.
    if (tryHost([&] { data = OpenFDFFile(*file); }))
        RaiseFormDataError(FormDataError::badFDF);
    return data;
}
