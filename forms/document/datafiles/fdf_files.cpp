/*
 * Creates, opens and saves FDF through the host's object layer, and reads or sets single entries
 * in it. The OwnedFDF that a new or opened document comes in closes it at the end, so it has to
 * outlive the objects taken from it. A missing target name or embedded stream gives an empty
 * value, whereas a missing FDF dictionary raises an error.
 */
#include "forms/document/datafiles/fdf_files.h"

#include "forms/document/datafiles/data_errors.h"
#include "forms/document/datafiles/data_file_names.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pelu_support.h"

#include <cstdio>

void CloseCosDoc::operator()(CosDoc document) const
{
    Cos.closeDocument(document);
}

OwnedFDF NewFDFDocument()
{
    OwnedFDF data{Cos.newDocument()};
    CoreTool.setCosDocVersion(data.get(), 1, 2);
    return data;
}

OwnedFDF OpenFDFFile(const CAS::Path& path)
{
    const CosOpenParams params{
        .fileSystem = path.fileSystem(), .path = path.handle(), .header = "%FDF-"};
    return OwnedFDF{Cos.openDocument(&params)};
}

CAS::File SaveFDFToFile(CosDoc data, const CAS::Path& path)
{
    constexpr std::uint32_t wholeCopy = 3;
    CAS::File file;
    // Whatever keeps the file from opening is reported as errFileOpen. The mode includes reading,
    // which EncryptFileInPlace needs of a file that it is given.
    if (tryHost([&] { file.open(path, fileOpenRead | fileOpenWrite | fileOpenCreate); }))
        raiseHostError(errFileOpen);
    CoreTool.saveCosDoc(data, file.handle(), wholeCopy, "%FDF-1.2");
    PeluSupport.setFileTypeCreator(path.fileSystem(), path.handle(), "FDF ", "PLMO");
    return file;
}

CosObj RequireFDFDict(CosDoc data)
{
    const CosObj dictionary = Cos.getDictEntry(Cos.getDocRoot(data), "FDF"_atom);
    if (!IsDict(dictionary))
        RaiseFormDataError(FormDataError::badFDF);
    return dictionary;
}

CAS::Text GetFDFTargetText(CosObj fdfDict)
{
    const CosObj unicodeName = Cos.getDictEntry(fdfDict, "UF"_atom);
    // If `F` is missing as well, its null object is no string and GetFileSpecNameText returns an
    // empty text. Asking for the full name keeps a URL whole, with its query.
    return IsNull(unicodeName)
        ? GetFileSpecNameText(Cos.getDictEntry(fdfDict, "F"_atom), true, false)
        : GetFileSpecNameText(unicodeName, true, true);
}

CosObj GetEmbeddedStream(CosObj fileSpecification)
{
    const CosObj files
        = IsDict(fileSpecification) ? Cos.getDictEntry(fileSpecification, "EF"_atom) : nullptr;
    const auto stream
        = IsDict(files) ? GetDictValueOfType(files, "F"_atom, CosKind::stream) : std::nullopt;
    return stream.value_or(Cos.getNullObject());
}

void SetFDFVersionAtLeast(CosDoc data, std::uint32_t version)
{
    const CosObj catalog = Cos.getDocRoot(data);
    unsigned major = 0, minor = 0;
    // Without a readable version both numbers stay 0, and any version above 0 is then written.
    if (const auto name = GetDictValueOfType(catalog, "Version"_atom, CosKind::name))
        std::sscanf(Core.getAtomString(Cos.getNameAtom(*name)), "%4u.%4u", &major, &minor);
    // Compared as numbers: for 0x10004, "1.2" is 0x10002 and gets replaced by "1.4", while "1.10"
    // is 0x1000A and stays.
    if ((major << 16 | minor) >= version)
        return;
    const std::string text = std::to_string(version >> 16) + '.' + std::to_string(version & 0xFFFF);
    Cos.putDictEntry(catalog, "Version"_atom, Cos.newNameFromString(data, false, text.c_str()));
}
