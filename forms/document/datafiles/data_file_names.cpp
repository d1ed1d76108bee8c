/*
 * Takes names from documents, file specifications and URLs, and builds names and temporary paths
 * for data files. Every name that is built passes through SetDataFileNameAndExtension, which swaps
 * the extension and keeps the length within bounds. The temporary paths all come from
 * placeInNewFolder. An empty text stands for a missing name, and the makers of temporary paths
 * then fall back on a name that the host makes up.
 */
#include "forms/document/datafiles/data_file_names.h"

#include "forms/document/datafiles/data_errors.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/files/temp_files.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <cstring>

namespace {

constexpr std::size_t longestName = 255; // in UTF-16 units

// The order decides when several bits are set: formatXML | formatFDF gives "fdf".
constexpr std::pair<DataFormat, const char*> extensions[]
    = {{formatFDF, "fdf"}, {formatPDF, "pdf"}, {formatXFDF, "xfdf"}, {formatTabText, "txt"},
        {formatXDP, "xdp"}, {formatXML, "xml"}, {formatXFD, "xfd"}};

const char* extensionOf(std::uint32_t formats)
{
    for (const auto& [format, extension] : extensions)
        if (formats & format)
            return extension;
    return "tmp";
}

CAS::Path placeInNewFolder(CAS::Text name, DataFormat format, const char* extension, bool addSuffix)
{
    SetDataFileNameAndExtension(name, format, extension, addSuffix);
    CAS::Path path = MakeScratchFile(name);
    if (!path.hasPath())
        raiseHostError(errFileOpen);
    return path;
}

CAS::Path makeNamedTempPath(const CAS::Text& name, DataFormat format, bool addSuffix)
{
    return name.isEmpty() ? MakeTempDataFilePath(format)
                          : placeInNewFolder(name, format, nullptr, addSuffix);
}

}

void SetDataFileNameAndExtension(
    CAS::Text& name, std::uint32_t formats, const char* extension, bool addSuffix)
{
    if (!extension) {
        extension = extensionOf(formats);
        addSuffix &= std::strcmp(extension, "pdf") != 0;
    }
    // Without a period rfind gives npos and the whole name stays; "report.v2.pdf" becomes
    // "report.v2".
    std::u16string base{name.units().substr(0, name.units().rfind(u'.'))};
    if (addSuffix)
        base.append(u"_").append(MakeUIStringText(IDS_DATA_FILE_SUFFIX).units());
    // The period and the extension count towards the limit: "pdf" leaves 255 - 3 - 1 = 251 units.
    // If the first unit to be cut off is the low half of a surrogate pair, the high half before it
    // goes too and 250 are left, since half a pair is no character.
    if (const std::size_t room = longestName - std::strlen(extension) - 1; base.size() > room) {
        const bool splitsPair = (base[room] & 0xFC00) == 0xDC00;
        base.resize(room - splitsPair);
    }
    name.setFromUnicode(base + u'.');
    name.append(CAS::Text::fromBytes(extension));
}

CAS::Text SuggestDataFileName(ViewDoc view, std::uint32_t formats)
{
    CAS::Text name = GetDocFileNameText(PeluView.getPDFDocument(view), false);
    SetDataFileNameAndExtension(name, formats, nullptr, false);
    return name;
}

CAS::Text GetDocFileNameText(PDDoc document, bool fullName)
{
    const CAS::Path path = GetPathOfDocument(document);
    if (!path.hasPath())
        return {};
    const std::string shown = GetPathDisplayText(path).utf8();
    std::string_view name = shown;
    if (constexpr std::string_view scheme = "file://"; name.starts_with(scheme)) {
        name.remove_prefix(scheme.size());
        // GetURLLastComponent splits at slashes alone, so a path with backslashes has to lose its
        // folders here.
        if (!fullName)
            name.remove_prefix(name.rfind('\\') + 1); // 0 when there is none
    }
    if (fullName)
        return CAS::Text::fromUTF8(name);
    // The name of an attachment is taken from its path, without the cuts at slashes and question
    // marks that a URL needs.
    return IsDocInAttachmentFileSystem(document)
        ? path.getNameAsText(CAS::PathName::deviceIndependentText)
        : GetURLLastComponent(name);
}

CAS::Text GetFileSpecNameText(CosObj fileSpecification, bool fullName, bool isUnicode)
{
    // The specification may be a string itself or a dictionary. `UF` wins over `F` and turns
    // isUnicode on; for `F` the caller's flag still decides how the string is read.
    CosObj string = fileSpecification;
    if (IsDict(fileSpecification)) {
        string = Cos.getDictEntry(fileSpecification, "UF"_atom);
        if (IsNull(string))
            string = Cos.getDictEntry(fileSpecification, "F"_atom);
        else
            isUnicode = true;
    }
    CAS::Text name;
    if (Cos.getObjectType(string) != CosKind::string)
        return name;
    if (isUnicode)
        name = CAS::Text::fromCosObject(string);
    else
        PDModel.getFileSpecText(PDModel.fileSpecFromCosObj(string), name.handle());
    return fullName ? name : GetURLLastComponent(name.utf8());
}

CAS::Text GetURLLastComponent(std::string_view url)
{
    // The query goes first because it may hold slashes: "a/form.pdf?to=/b/c" gives "form.pdf", not
    // "c". Without a slash, npos + 1 is 0 and everything stays; behind a final slash nothing is
    // left.
    url = url.substr(0, url.find('?'));
    return CAS::Text::fromUTF8(url.substr(url.rfind('/') + 1));
}

CAS::Path MakeTempDataFilePath(DataFormat format, const char* extension)
{
    CAS::Path fresh;
    // Only the name of this path is used; the one returned lies in a folder of its own.
    if (!fresh.makeTempFile(false))
        raiseHostError(errFileOpen);
    return placeInNewFolder(GetFileName(fresh), format, extension, false);
}

CAS::Path MakeDocNamedTempPath(PDDoc document, DataFormat format, bool addSuffix)
{
    // The last part alone: a period in the name of a folder starts no extension.
    CAS::Text name;
    // A host error during the lookup leaves the name empty, so the caller still gets a path, under
    // a made-up name.
    tryHost([&] {
        if (const CAS::Path path = document ? GetPathOfDocument(document) : CAS::Path{};
            path.hasPath())
            name = GetFileName(path);
    });
    return makeNamedTempPath(name, format, addSuffix);
}

CAS::Path MakeLocationNamedTempPath(PDDoc document, DataFormat format)
{
    // Here the name follows the document's displayed location, and a host error while it is looked
    // up is not caught.
    return makeNamedTempPath(
        document ? GetDocFileNameText(document, false) : CAS::Text{}, format, false);
}
