/*
 * Lets a document that is embedded in a portfolio be opened and put back like a file. A path such
 * as attachment:1|//key names it: the number stands for a portfolio, the key for an embedded file
 * in it. AttachedFile::extract writes the data to a temporary folder, which lasts as long as the
 * AttachedFile, and putBack turns the copy into a new stream of the portfolio. The file is looked
 * up by its address each time, so once forgetPortfolio has dropped the portfolio, nothing is found
 * any more.
 */
#include "pellumo/model/attached_files.h"

#include "pellumo/core/errors.h"
#include "pellumo/model/document.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/support/byte_stream.h"
#include "pellumo/support/file_errors.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/remote_files.h"
#include "pellumo/support/support.h"
#include "pellumo/text/encodings.h"
#include "pellumo/text/text.h"
#include "pellumo/text/text_record.h"

#include <fstream>
#include <map>
#include <set>
#include <utility>

namespace pellumo::model {
namespace {

constexpr std::string_view scheme = "attachment:", beforeKey = "|//";

// Numbers are never used again, so that an old path names nothing rather than another file.
std::map<std::string, PDDoc>& portfolios()
{
    static std::map<std::string, PDDoc> known;
    return known;
}

// Data that were put back here: no other file of the portfolio names them.
std::set<std::pair<PDDoc, CosObj>>& ownData()
{
    static std::set<std::pair<PDDoc, CosObj>> known;
    return known;
}

// The first call for a portfolio gives it a root such as attachment:1, and later calls return the
// same one until it is forgotten.
std::string rootOf(PDDoc document)
{
    static unsigned next = 0;
    for (const auto& [root, portfolio] : portfolios())
        if (portfolio == document)
            return root;
    const std::string root = std::string{scheme} + std::to_string(++next);
    portfolios().emplace(root, document);
    return root;
}

const RemoteFileSystem& attachments()
{
    static const RemoteFileSystem files{"FileAttachment",
        // Only documents are opened from there.
        [](const PathRecord&, std::uint16_t) -> std::unique_ptr<RemoteFile> {
            raiseError(errNotSupported);
        },
        [](const std::string& base, const std::string& key) {
            // Only a root is a folder: an address with a bar already names a file, and nothing
            // lies below a file.
            const bool isInFolder
                = base.starts_with(scheme) && base.find('|') == base.npos && !key.empty();
            return isInFolder ? std::optional{base + std::string{beforeKey} + key} : std::nullopt;
        }};
    return files;
}

PDDoc portfolioAt(const std::string& address)
{
    const auto found = portfolios().find(address.substr(0, address.find('|')));
    return found == portfolios().end() ? nullptr : found->second;
}

// The null object when it is gone.
CosObj fileAt(const std::string& address)
{
    const PDDoc portfolio = portfolioAt(address);
    const std::size_t mark = address.find(beforeKey);
    if (!portfolio || mark == address.npos)
        return cos::getNullObject();
    // The first mark ends the root, so a key may contain the same characters itself.
    const std::string key = address.substr(mark + beforeKey.size());
    // Keys are PDF texts, which have several forms. Some programs write UTF-8 without its mark.
    const std::u16string name = decodeUnicode(key, 2);
    const EncodedText plain = encodeText(name, pdfDocEncoding);
    // UTF-16 with its mark is tried first, then PDFDocEncoding, unless it can't hold the name,
    // then the bytes of the key as they are and with a UTF-8 mark. The first form that the
    // portfolio knows wins.
    for (const std::string& form : {"\xFE\xFF" + encodeUnicode(name, 0),
             plain.lossy ? key : plain.bytes, key, "\xEF\xBB\xBF" + key}) {
        const PDFileSpec file = findEmbeddedFile(
            portfolio, {.bytes = form.data(), .length = static_cast<std::uint32_t>(form.size())});
        if (isEmbeddedFileValid(file))
            return reinterpret_cast<CosObj>(file);
    }
    return cos::getNullObject();
}

CosObj dataOf(CosObj file)
{
    const CosObj streams = entryOf(file, "EF"_atom);
    for (const Atom key : {"UF"_atom, "F"_atom})
        if (const CosObj data = entryOf(streams, key); isKind(data, CosKind::stream))
            return data;
    return cos::getNullObject();
}

using OpenStream = std::unique_ptr<ByteStreamRecord, decltype(&support::closeStream)>;

void writeData(CosObj file, const std::filesystem::path& copy)
{
    const CosObj data = dataOf(file);
    const OpenStream source{
        isNull(data) ? nullptr : cos::openStreamData(data, CosData::decoded), support::closeStream};
    if (!source)
        raiseError(errFileRead);
    std::ofstream output{copy, std::ios::binary};
    char piece[1 << 16];
    while (const std::size_t count = source->read(piece, sizeof piece))
        output.write(piece, static_cast<std::streamsize>(count));
    // Writes are buffered and fail silently, also when the file couldn't be opened. Without the
    // flush an error such as a full disk would be lost in the destructor.
    if (!output.flush())
        raiseError(errFileWrite);
}

// As it is: what is packed can't be larger than maxDecodedBytes.
CosObj newDataOf(CosDoc document, const std::filesystem::path& copy)
{
    const std::unique_ptr<PathRecord> path{newPath(copy)};
    HostFile opened = nullptr;
    if (const std::int32_t error = support::openFile(nullptr, path.get(), fileOpenRead, &opened))
        raiseError(error);
    const std::unique_ptr<HostFileRecord, decltype(&support::closeFile)> file{
        opened, support::closeFile};
    // Declared after file, so that the stream is closed before the file it reads from.
    const OpenStream source{support::openFileReadStream(opened, 0), support::closeStream};
    return cos::newStream(document, true, source.get(), 0, false, nullptr, nullptr, -1);
}

// As people know the file; a name that would lead elsewhere is none.
std::string fileNameOf(CosObj file)
{
    for (const Atom key : {"UF"_atom, "F"_atom}) {
        const std::string_view bytes = bytesOf(entryOf(file, key));
        const std::unique_ptr<HostTextRecord, decltype(&text::destroyText)> name{
            text::newTextFromPlainStringN(bytes.data(), static_cast<std::int32_t>(bytes.size())),
            text::destroyText};
        const std::string whole = utf8Of(name.get());
        // Keeps what follows the last slash or backslash: docs/a.pdf gives a.pdf. Without either,
        // npos + 1 is 0 and the whole name stays. A name that ends in a slash leaves nothing, and
        // the next key or the default takes over.
        const std::string last = whole.substr(whole.find_last_of("/\\") + 1);
        if (!last.empty() && last != "." && last != ".." && last.find('\0') == last.npos
            && last.size() < 200)
            return last;
    }
    return "attachment.pdf";
}

}

AttachedFile::AttachedFile(std::string address, std::filesystem::path copy)
    : address_{std::move(address)}
    , copy_{std::move(copy)}
{
}

// Removes the whole folder of the copy, so a copy must not be placed in a folder with other files.
// The error goes to a variable because a destructor must not throw.
AttachedFile::~AttachedFile()
{
    std::error_code error;
    std::filesystem::remove_all(copy_.parent_path(), error);
}

// Returns nullptr for a path of another file system, while an attachment that can't be found or
// written raises an error.
std::unique_ptr<AttachedFile> AttachedFile::extract(Path path)
{
    if (!path || path->remote != &attachments())
        return nullptr;
    const CosObj file = fileAt(path->file.native());
    if (isNull(file))
        raiseError(errFileOpen);
    const std::unique_ptr<PathRecord> folder{support::getTempPath(nullptr, nullptr)};
    std::error_code error;
    if (!folder || !std::filesystem::create_directory(folder->file, error))
        raiseError(errFileWrite);
    // Exists before the data are written, so that its destructor removes the folder if writeData
    // raises an error.
    std::unique_ptr<AttachedFile> extracted{
        new AttachedFile{path->file.native(), folder->file / fileNameOf(file)}};
    writeData(file, extracted->copy_);
    return extracted;
}

PDDoc AttachedFile::portfolio() const
{
    return portfolioAt(address_);
}

PDFileSpec AttachedFile::specification() const
{
    const CosObj file = fileAt(address_);
    return isNull(file) ? nullptr : reinterpret_cast<PDFileSpec>(file);
}

bool AttachedFile::isAt(Path path) const
{
    return path && path->remote == &attachments() && path->file.native() == address_;
}

void AttachedFile::putBack() const
{
    const CosObj file = fileAt(address_);
    if (isNull(file))
        raiseError(errFileWrite, "the portfolio of the file is closed");
    const CosDoc objects = cos::getObjectDoc(file);
    const CosObj former = dataOf(file);
    // Reads the copy before the portfolio is changed: if that fails, the old data stay in place.
    const CosObj data = newDataOf(objects, copy_);
    cos::putDictEntry(data, "Type"_atom, cos::newName(objects, false, "EmbeddedFile"_atom));
    if (const CosObj subtype = entryOf(former, "Subtype"_atom); !isNull(subtype))
        cos::putDictEntry(data, "Subtype"_atom, subtype);
    const CosObj streams = entryOf(file, "EF"_atom);
    for (const Atom key : {"UF"_atom, "F"_atom})
        if (!isNull(entryOf(streams, key)))
            cos::putDictEntry(streams, key, data);
    // Else a portfolio in which many values are edited would hold each state of its files.
    if (ownData().erase({portfolio(), former}))
        cos::destroyObject(former);
    // The first time, the former data came with the portfolio and are left alone, since another
    // file may name them. From the second time on they are a stream made here, which is found in
    // ownData and destroyed.
    ownData().emplace(portfolio(), data);
}

void getPortfolioRootFolder(PDDoc document, FileSystem* fileSystem, Path* folder)
{
    *fileSystem = attachments().handle();
    *folder = new PathRecord{rootOf(document), &attachments()};
}

// Has to come before another document can get the same handle, or an old address would lead into
// it. Attached files that are still open then find no portfolio, and their putBack raises an
// error.
void forgetPortfolio(PDDoc document)
{
    std::erase_if(portfolios(), [&](const auto& known) { return known.second == document; });
    std::erase_if(ownData(), [&](const auto& known) { return known.first == document; });
}

// Returns nullptr for a document that wasn't opened from a portfolio and for one whose portfolio
// has been forgotten.
PDDoc getParentDocument(PDDoc document)
{
    return document && document->attached ? document->attached->portfolio() : nullptr;
}

PDFileSpec getParentFile(PDDoc document)
{
    return document && document->attached ? document->attached->specification() : nullptr;
}

bool isOpenedFrom(PDDoc document, Path path)
{
    return document && document->attached && document->attached->isAt(path);
}

}
