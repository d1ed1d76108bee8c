/*
 * Opens PDF documents from a path, a host file or bytes in memory, and answers questions about the
 * state of an open one. Both ways of opening a file read its bytes first and meet in openBytes,
 * which builds the record and hands it over only once PdfFile has accepted it. Failure is an
 * OpenResult there, which openDocument turns into raised errors. The questions further down read
 * the record, whose `file` is null for a document without one.
 */
#include "pellumo/cos/files.h"

#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/objects.h"
#include "pellumo/cos/pdf_file.h"
#include "pellumo/cos/safe_file.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/support.h"
#include "system/replacement.h"

#include <cerrno>
#include <memory>

namespace pellumo::cos {
namespace {

std::string readHostFile(FileSystem fileSystem, Path path)
{
    HostFile opened = nullptr;
    if (const std::int32_t error = support::openFile(fileSystem, path, fileOpenRead, &opened))
        raiseError(error);
    const std::unique_ptr<HostFileRecord, decltype(&support::closeFile)> file{
        opened, support::closeFile};
    if (!path->remote)
        os::keepAsPrivateAs(path->file);
    std::string bytes(support::getFileSize(opened), '\0');
    // Fewer bytes may arrive than the size announced, so the string is cut to what was read.
    bytes.resize(support::readFile(opened, bytes.data(), static_cast<std::uint32_t>(bytes.size())));
    return bytes;
}

}

OpenResult openFile(const std::string& path, CosDoc& document, const AskPassword& ask)
{
    std::optional<SharedBytes> bytes = SharedBytes::ofFile(path);
    // errno is still that of the failed attempt here, so nothing that may set it can come between.
    if (!bytes && (errno == EMFILE || errno == ENFILE))
        raiseError(errFileOpen); // which says nothing of the file
    if (!bytes)
        return errno == ENOENT || errno == ENOTDIR ? OpenResult::missing : OpenResult::unreadable;
    os::keepAsPrivateAs(path);
    return openBytes(std::move(*bytes), pdfMark, document, ask);
}

SharedBytes bytesOfFile(CosDoc document)
{
    return document && document->file ? document->file->bytes() : SharedBytes{};
}

OpenResult openBytes(
    SharedBytes bytes, std::string_view mark, CosDoc& document, const AskPassword& ask)
{
    // Owned here until the last step: a file that doesn't open leaves `document` as it was, and
    // the record goes away with the pointer.
    auto opened = std::make_unique<CosDocRecord>();
    opened->file = std::make_unique<PdfFile>(std::move(bytes), mark);
    PdfFile& file = *opened->file;
    if (const OpenResult result = file.open(*opened, ask); result != OpenResult::opened)
        return result;
    opened->headerVersion = file.version();
    const CrossReference& sections = file.crossReference();
    opened->saved = {.startsWithOriginal = true,
        .objectCount = sections.entries.size(),
        .crossReference = sections.start,
        .isStream = sections.isStream};
    document = opened.release();
    return OpenResult::opened;
}

CosDoc openDocument(const CosOpenParams* params)
{
    if (!params || !params->path)
        raiseError(errBadParameter);
    CosDoc document = nullptr;
    const OpenResult result = openBytes(readHostFile(params->fileSystem, params->path),
        params->header ? params->header : pdfMark, document);
    // No password is asked for above, so an encrypted document that the empty one doesn't open
    // ends as errUnreadableDoc, too.
    if (result != OpenResult::opened)
        raiseError(result == OpenResult::notPdf ? errBadHeader : errUnreadableDoc);
    return document;
}

bool isNewerInFile(CosObj object, CosObj than)
{
    const CosDocRecord& document = *object->document;
    return document.file && document.file->isNewer(object->number, than->number);
}

bool isDocDirty(CosDoc document)
{
    return document->isDirty;
}

CosObj getTrailer(CosDoc document)
{
    return document->trailer;
}

PdfVersion getVersion(CosDoc document)
{
    const CosObj name = getDictEntry(getDocRoot(document), internAtom("Version"));
    if (getObjectType(name) != CosKind::name)
        return document->headerVersion;
    const std::string_view text = atomName(getNameAtom(name));
    if (text.size() != 3 || text[1] != '.')
        return document->headerVersion;
    // A header of 1.6 with 1.4 in the catalog gives 1.6: the catalog can only raise the version.
    return std::max(document->headerVersion, PdfVersion{text[0] - '0', text[2] - '0'});
}

void setVersion(CosDoc document, PdfVersion version)
{
    if (!document->file) {
        document->headerVersion = version;
        document->isDirty = true;
        return;
    }
    // The header of a file that is only appended to can't change.
    const std::string text = std::to_string(version.major) + '.' + std::to_string(version.minor);
    // getVersion takes the higher of the two, so a version below the header's is written but
    // doesn't show there.
    putDictEntry(getDocRoot(document), internAtom("Version"),
        newNameFromString(document, false, text.c_str()));
}

bool isFileIncomplete(CosDoc document)
{
    return document && document->file && document->file->isIncomplete();
}

bool isEncrypted(CosDoc document)
{
    return document->file && document->file->encryption();
}

bool isOpenedAsOwner(CosDoc document)
{
    // Evaluated from the left, so encryption() is only followed where there is one.
    return !isEncrypted(document) || document->file->encryption()->isOwner();
}

}
