/*
 * Registers file systems whose paths are addresses and makes paths for them. The constructor adds
 * each one to a shared list that named() searches, and nothing takes it out again, so the objects
 * must outlive all use. isSameAddress doubles as their mark: of() compares that pointer before it
 * casts down.
 */
#include "pellumo/support/remote_files.h"

#include "pellumo/api/errors.h"
#include "pellumo/core/atoms.h"
#include "pellumo/support/path_record.h"

#include <algorithm>

namespace pellumo {
namespace {

std::vector<const RemoteFileSystem*>& remoteFileSystems()
{
    // A local static exists from the first call on, even when that comes from the constructor of a
    // global object.
    static std::vector<const RemoteFileSystem*> all;
    return all;
}

bool isSameAddress(Path a, Path b)
{
    return a && b && a->file.native() == b->file.native();
}

}

RemoteFileSystem::RemoteFileSystem(
    const char* ownName, Open open, Resolve resolve, const RemoteFolders* folders)
    : FileSystemRecord{.name = internAtom(ownName),
        .isSameItem = isSameAddress,
        .moveFile = [](MachineFile*, Path, Path) -> std::int32_t { return errNotSupported; }}
    , open(open)
    , resolve(resolve)
    , folders(folders)
{
    remoteFileSystems().push_back(this);
}

const RemoteFileSystem* RemoteFileSystem::named(Atom wanted)
{
    const auto found = std::ranges::find(remoteFileSystems(), wanted, &RemoteFileSystem::name);
    return found == remoteFileSystems().end() ? nullptr : *found;
}

const RemoteFileSystem* RemoteFileSystem::of(FileSystem fileSystem)
{
    return fileSystem && fileSystem->isSameItem == isSameAddress
        ? static_cast<const RemoteFileSystem*>(fileSystem)
        : nullptr;
}

Path RemoteFileSystem::newPath(const std::string& address, Path base) const
{
    // A disk path is no base for an address, so it counts as none.
    const auto absolute = resolve(base && base->remote ? base->file.string() : "", address);
    return absolute ? new PathRecord{*absolute, this} : nullptr;
}

}
