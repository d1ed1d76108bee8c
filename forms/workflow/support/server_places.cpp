#include "forms/workflow/support/server_places.h"

#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/network_volumes.h"
#include "forms/util/files/temp_files.h"
#include "forms/workflow/support/uri.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <memory>
#include <vector>

namespace {

CAS::Path pathOfWebAddress(const std::string& url)
{
    const FileSystem web = PeluSupport.getFileSystemByName("CHTTP"_atom);
    return web
        ? CAS::Path::own(PeluSupport.createPath(web, "Cstring"_atom, url.c_str(), nullptr), web)
        : CAS::Path{};
}

bool isWebPath(const CAS::Path& path)
{
    return path.fileSystem() == PeluSupport.getFileSystemByName("CHTTP"_atom);
}

// "file:////server/share/" and the like, with the local folder that it is.
std::string addressOfMount(const MountDescription& mount)
{
    constexpr std::string_view share = "file:////";
    return mount.url.starts_with(share) ? "smb://" + URIEscape(mount.url.substr(share.size()))
                                        : mount.url;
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

bool CopyFileTo(const CAS::Path& source, const CAS::Path& target)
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
        // What a server thinks of it shows only now. The file can then be closed again.
        if (PeluSupport.closeFile(output.get()) == 0)
            static_cast<void>(output.release());
        else
            isWhole = false;
    });
    return !error && isWhole;
}

bool RemoveServerFolder(const CAS::Path& folder)
{
    bool isGone = false;
    tryHost([&] {
        // A web server removes what is in it as well.
        isGone = PeluSupport.removeFolder(folder.fileSystem(), folder.handle()) == 0
            || !folder.isFolder() || RemoveFolderTree(folder);
    });
    return isGone;
}
