/*
 * Makes files in fresh temporary folders and removes them again, folder and all. The three savers
 * of TempFilePath go through make, which checks the name, makes the folder and hands the path to
 * the function that writes. MakeScratchFile uses the same check and the same kind of folder but
 * leaves the clean-up to its caller, who must pass the path to RemoveScratchFile.
 */
#include "forms/util/files/temp_files.h"

#include "forms/host/files/file.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <string_view>
#include <utility>

namespace {

bool isPlainName(std::u16string_view name)
{
    // The length is given because the literal would otherwise end at the NUL in it, which would
    // then not be searched for.
    return !name.empty() && name != u"." && name != u".."
        && name.find_first_of(std::u16string_view(u"/\0", 2)) == name.npos;
}

CAS::Path makeFolder()
{
    CAS::Path folder;
    if (!folder.makeTempFile(false) || !folder.createFolder(true))
        return {};
    return folder;
}

CAS::Path itemIn(CAS::Path folder, const CAS::Text& name)
{
    folder.fromFolderAndName(name.handle());
    return folder;
}

void copyStream(ByteStream stream, const CAS::Path& path)
{
    CAS::File file;
    file.open(path, fileOpenWrite | fileOpenCreate);
    char piece[16384];
    // Reads on from where the stream stands until a read gives nothing; the stream is neither
    // rewound nor closed.
    while (const auto count = PeluSupport.readStream(piece, 1, sizeof piece, stream))
        if (file.write(piece, count) != count)
            raiseHostError(errFile);
}

}

TempFilePath& TempFilePath::operator=(TempFilePath&& other) noexcept
{
    // By the swap the former folder passes to the other holder, which removes it when it goes.
    std::swap(folder_, other.folder_);
    std::swap(file_, other.file_);
    return *this;
}

TempFilePath::~TempFilePath()
{
    if (folder_.hasPath())
        RemoveFolderTree(folder_);
}

std::int32_t TempFilePath::make(
    const CAS::Text& name, const std::function<void(const CAS::Path&)>& write)
{
    const CAS::Text fileName = name.isEmpty() ? CAS::Text::fromBytes("Untitled.pdf") : name;
    if (!isPlainName(fileName.units()))
        return errBadParameter;
    // All is built in a second holder. On an error that one takes the half-made folder with it and
    // this one is untouched; on success the two swap, so the former copy goes only once the new
    // one is complete.
    TempFilePath made;
    const std::int32_t error = tryHost([&] {
        made.folder_ = makeFolder();
        if (!made.folder_.hasPath())
            raiseHostError(errFile);
        made.file_ = itemIn(made.folder_, fileName);
        write(made.file_);
    });
    if (error == 0)
        *this = std::move(made);
    return error;
}

std::int32_t TempFilePath::saveDoc(PDDoc document, const CAS::Text& name)
{
    return make(name, [&](const CAS::Path& file) {
        const SaveCopyParams params{.path = file.handle(), .fileSystem = file.fileSystem()};
        PDModel.saveDocWithParams(document, &params);
    });
}

std::int32_t TempFilePath::saveStream(ByteStream stream, const CAS::Text& name)
{
    return make(name, [&](const CAS::Path& path) { copyStream(stream, path); });
}

std::int32_t TempFilePath::createEmpty(const CAS::Text& name)
{
    return make(name,
        [](const CAS::Path& path) { CAS::File().open(path, fileOpenWrite | fileOpenCreate); });
}

CAS::Path MakeScratchFile(const CAS::Text& nameText)
{
    std::u16string_view name = nameText.units();
    name.remove_prefix(name.rfind(u'/') + 1); // 0 when there is none
    if (!isPlainName(name))
        return {};
    CAS::Text lastPart;
    lastPart.setFromUnicode(name);
    const CAS::Path folder = makeFolder();
    return folder.hasPath() ? itemIn(folder, lastPart) : CAS::Path();
}

void RemoveScratchFile(const CAS::Path& path)
{
    // The result is not looked at, since the caller may not have made the file; the folder is to
    // go either way.
    PeluSupport.removeFile(path.fileSystem(), path.handle());
    const CAS::Path folder = path.parent();
    PeluSupport.removeFolder(folder.fileSystem(), folder.handle());
}

bool CopyStreamToFile(ByteStream stream, const CAS::Path& path)
{
    return tryHost([&] { copyStream(stream, path); }) == 0;
}

bool RemoveFolderTree(const CAS::Path& folder)
{
    const FileSystem fileSystem = folder.fileSystem();
    Path item = nullptr;
    if (const FolderItems items
        = PeluSupport.firstFolderItem(fileSystem, folder.handle(), nullptr, &item)) {
        // The first item came with the call that opened the list, so the loop works on it before
        // it asks for the next.
        for (bool more = true; more; more = PeluSupport.nextFolderItem(items, nullptr, &item)) {
            const CAS::Path path = CAS::Path::own(item, fileSystem);
            // A folder can't be removed as a file, a link to one can.
            if (PeluSupport.removeFile(fileSystem, item) != 0 && !RemoveFolderTree(path))
                break;
        }
        // Reached after a break too, so the list is ended before its folder is removed.
        PeluSupport.endFolderItems(items);
    }
    // A folder that still holds something can't be removed, so this one result also tells of items
    // that failed above.
    return PeluSupport.removeFolder(fileSystem, folder.handle()) == 0;
}
