#include "forms/document/workflow/support/server_places.h"

#include "forms/document/workflow/online/online_service.h"
#include "forms/document/workflow/support/uri.h"
#include "forms/host/files/replacement.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/cab.h"
#include "forms/util/files/network_volumes.h"
#include "forms/util/files/temp_files.h"
#include "forms/util/strings/identifiers.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/file_operations.h"
#include "pellumo/api/pelu_support.h"
#include "system/volumes.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <memory>
#include <vector>

namespace {

FileSystem webFileSystem(bool isOfService)
{
    return PeluSupport.getFileSystemByName(isOfService ? "DocCtr"_atom : "CHTTP"_atom);
}

CAS::Path pathOfWebAddress(const std::string& url)
{
    const FileSystem web = webFileSystem(IsOnlineServiceURL(url));
    return web
        ? CAS::Path::own(PeluSupport.createPath(web, "Cstring"_atom, url.c_str(), nullptr), web)
        : CAS::Path{};
}

bool isWebPath(const CAS::Path& path)
{
    return path.fileSystem() == webFileSystem(false) || path.fileSystem() == webFileSystem(true);
}

// "file:////server/share/" and the like, with the local folder that it is.
std::string addressOfMount(const MountDescription& mount)
{
    constexpr std::string_view share = "file:////";
    const std::string url = GetCanonicalURL(mount);
    return url.starts_with(share) ? "smb://" + URIEscape(url.substr(share.size())) : url;
}

struct CloseHostFile {
    void operator()(HostFile file) const { PeluSupport.closeFile(file); }
};
using OpenHostFile = std::unique_ptr<HostFileRecord, CloseHostFile>;

OpenHostFile openHostFile(const CAS::Path& path, std::uint16_t mode)
{
    HostFile file = nullptr;
    if (const std::int32_t error
        = PeluSupport.openFile(path.fileSystem(), path.handle(), mode, &file))
        raiseHostError(error);
    return OpenHostFile{file};
}

// What a server thinks of a file shows only now. It can then be closed again.
bool closeWritten(OpenHostFile& file)
{
    if (PeluSupport.closeFile(file.get()) != 0)
        return false;
    static_cast<void>(file.release());
    return true;
}

std::optional<std::string> readAtMost(HostFile file, std::size_t longest)
{
    std::string content;
    std::string block(1 << 14, '\0');
    while (const std::uint32_t count
        = PeluSupport.readFile(file, block.data(), static_cast<std::uint32_t>(block.size()))) {
        content.append(block, 0, count);
        if (content.size() > longest)
            return std::nullopt;
    }
    return content;
}

}

CAS::Path PathOfServerURL(const std::string& url)
{
    const std::optional<URIReference> address = URIReference::parse(url, true);
    if (!address || !address->scheme)
        return {};
    if (*address->scheme == "http" || *address->scheme == "https")
        return pathOfWebAddress(address->toString());
    const std::string local = MapShareURLToLocalPath(URIUnescape(url).value_or(url));
    constexpr std::string_view file = "file://";
    if (!local.starts_with(file))
        return {};
    return CAS::Path::own(PeluSupport.createPath(PeluSupport.getUnicodeFileSystem(),
                              "POSIXPath"_atom, local.c_str() + file.size(), nullptr),
        PeluSupport.getUnicodeFileSystem());
}

std::string ServerURLOfPath(const CAS::Path& path)
{
    if (!path.hasPath())
        return {};
    if (isWebPath(path))
        return path.getNameAsText(CAS::PathName::deviceIndependentText).utf8();
    std::string local = path.getNameAsText(CAS::PathName::posix).utf8();
    if (path.isFolder() && !local.ends_with('/'))
        local += '/';
    MountDescription nearest;
    for (const MountDescription& mount : ListMounts())
        if (("file://" + local).starts_with(mount.mountPointURL)
            && mount.mountPointURL.size() > nearest.mountPointURL.size())
            nearest = mount;
    if (nearest.url.empty())
        return {};
    const std::size_t start = nearest.mountPointURL.size() - std::string_view{"file://"}.size();
    return addressOfMount(nearest) + URIEscape(local.substr(start));
}

std::optional<std::string> SendToServer(const CAS::Path& place, std::string_view bytes)
{
    constexpr std::size_t longestAnswer = std::size_t{1} << 20;
    std::optional<std::string> answer;
    bool isTaken = false;
    const std::int32_t error = tryHost([&] {
        OpenHostFile file = openHostFile(place, fileOpenRead | fileOpenWrite | fileOpenCreate);
        // It leaves with the end of the stream, and the answer can be read from the open file.
        const ByteStream stream = PeluSupport.openFileWriteStream(file.get(), 0);
        const auto size = static_cast<std::uint32_t>(bytes.size());
        const bool isWhole = PeluSupport.writeStream(bytes.data(), 1, size, stream) == size;
        PeluSupport.closeStream(stream);
        answer = readAtMost(file.get(), longestAnswer);
        isTaken = closeWritten(file) && isWhole;
    });
    return !error && isTaken ? answer : std::nullopt;
}

std::optional<std::string> ReadServerFile(const CAS::Path& place, std::size_t longest)
{
    std::optional<std::string> content;
    const std::int32_t error
        = tryHost([&] { content = readAtMost(openHostFile(place, fileOpenRead).get(), longest); });
    return error ? std::nullopt : content;
}

bool CopyFileTo(const CAS::Path& source, const CAS::Path& target, std::int32_t* hostError)
{
    bool isWhole = false;
    const std::int32_t error = tryHost([&] {
        const OpenHostFile input = openHostFile(source, fileOpenRead);
        OpenHostFile output = openHostFile(target, fileOpenWrite | fileOpenCreate);
        std::vector<char> block(1 << 16);
        const auto size = static_cast<std::uint32_t>(block.size());
        std::uint32_t count = size;
        isWhole = true;
        while (isWhole && count == size) {
            count = PeluSupport.readFile(input.get(), block.data(), size);
            isWhole = PeluSupport.writeFile(output.get(), block.data(), count) == count;
        }
        if (const std::int32_t refusal = PeluSupport.closeFile(output.get()))
            raiseHostError(refusal); // it is closed the second time
        static_cast<void>(output.release());
    });
    if (hostError)
        *hostError = error;
    if (!error && isWhole)
        ShareServerItem(target);
    return !error && isWhole;
}

bool IsPlainServerFile(const CAS::Path& path)
{
    std::error_code error;
    return isWebPath(path)
        || std::filesystem::is_regular_file(
            std::filesystem::symlink_status(CAS::GetPlaceOnDisk(path), error));
}

void ShareServerItem(const CAS::Path& item)
{
    if (!isWebPath(item))
        os::shareWithFolder(item.getNameAsText(CAS::PathName::posix).utf8());
}

void KeepServerItem(const CAS::Path& file)
{
    if (!isWebPath(file))
        os::makeReadOnly(file.getNameAsText(CAS::PathName::posix).utf8());
}

bool ReplaceServerFile(const CAS::Path& source, const std::string& url)
{
    const CAS::Path target = PathOfServerURL(url);
    if (!target.hasPath() || isWebPath(target) || !IsPlainServerFile(target))
        return false;
    CAS::Path copy = PathOfServerURL(url + NewUniqueIdText().utf8());
    if (CopyFileTo(source, copy)) {
        KeepServerItem(copy);
        std::error_code error;
        std::filesystem::rename(CAS::GetPlaceOnDisk(copy), CAS::GetPlaceOnDisk(target), error);
        if (!error)
            return true;
    }
    tryHost([&] { copy.removeFile(); });
    return false;
}

std::int32_t StatusOfServerError(std::int32_t hostError)
{
    constexpr std::int32_t noRight = 403, gone = 404, isFull = 507, notAvailable = 503;
    return hostError == errFileOpen    ? noRight
        : hostError == errFileNotFound ? gone
        : hostError == errFileDiskFull ? isFull
                                       : notAvailable;
}

bool MoveServerFolder(const CAS::Path& folder, const CAS::Path& target)
{
    if (!folder.hasPath() || !target.hasPath())
        return false;
    if (isWebPath(folder)) {
        CAS::Cab parameters = CAS::Cab::create();
        parameters.putText("target", target.getNameAsText(CAS::PathName::deviceIndependentText));
        return doFileSysOperation(folder.fileSystem(), folder.handle(), "move", parameters.handle())
            == 0;
    }
    const auto local
        = [](const CAS::Path& path) { return path.getNameAsText(CAS::PathName::posix).utf8(); };
    std::error_code error;
    std::filesystem::rename(local(folder), local(target), error);
    return !error;
}

namespace {

// As one is that isn't mounted.
bool isEmptyShare(const std::filesystem::path& folder)
{
    std::error_code error;
    const auto isRoot = [&](const os::Mount& mount) {
        return std::filesystem::equivalent(mount.folder, folder, error);
    };
    return std::filesystem::is_empty(folder, error) && !error
        && std::ranges::any_of(os::listMounts(), isRoot);
}

// Nobody knows of what a server has that doesn't answer.
bool isMissing(const CAS::Path& item)
{
    FileInfo info;
    const std::int32_t error = tryHost([&] {
        if (const std::int32_t refusal
            = PeluSupport.getFileInfo(item.fileSystem(), item.handle(), &info))
            raiseHostError(refusal);
    });
    return error ? error == errFileNotFound : !info.exists;
}

void markEmptyShare(const std::filesystem::path& folder)
{
    if (isEmptyShare(folder))
        std::ofstream{folder / ".pellumo"};
}

}

void PrepareShareFor(const CAS::Path& item)
{
    if (item.hasPath() && !isWebPath(item))
        markEmptyShare(
            std::filesystem::path{item.getNameAsText(CAS::PathName::posix).utf8()}.parent_path());
}

bool IsServerShareEmpty(const std::string& url)
{
    const CAS::Path share = PathOfServerURL(url);
    return share.hasPath() && !isWebPath(share)
        && isEmptyShare(share.getNameAsText(CAS::PathName::posix).utf8());
}

void MarkEmptyServerShare(const std::string& url)
{
    markEmptyShare(PathOfServerURL(url).getNameAsText(CAS::PathName::posix).utf8());
}

bool IsServerFolderGone(const std::string& url)
{
    const CAS::Path folder = PathOfServerURL(url),
                    around = PathOfServerURL(url.substr(0, url.rfind('/', url.size() - 2) + 1));
    if (!folder.hasPath() || !around.isFolder())
        return false;
    return isMissing(folder)
        && (isWebPath(around) || !isEmptyShare(around.getNameAsText(CAS::PathName::posix).utf8()));
}

bool RemoveServerFolder(const CAS::Path& folder)
{
    if (isWebPath(folder)) {
        bool isGone = false;
        tryHost([&] {
            // Most servers remove what is in it as well.
            isGone = PeluSupport.removeFolder(folder.fileSystem(), folder.handle()) == 0
                || isMissing(folder) || RemoveFolderTree(folder);
        });
        return isGone;
    }
    std::string local = folder.getNameAsText(CAS::PathName::posix).utf8();
    // Where others have put a link in its place, that goes alone: with a slash at the end, it would
    // be the folder behind it.
    local.resize(local.find_last_not_of('/') + 1);
    std::error_code error;
    std::filesystem::remove_all(local, error);
    if (local.empty() || error)
        return false;
    markEmptyShare(std::filesystem::path{local}.parent_path());
    return true;
}
