#include "pellumo/support/remote_files.h"

#include "pellumo/api/errors.h"
#include "pellumo/core/atoms.h"
#include "pellumo/support/path_record.h"

namespace pellumo {
namespace {

bool isSameAddress(Path a, Path b)
{
    return a && b && a->file.native() == b->file.native();
}

}

RemoteFileSystem::RemoteFileSystem(const char* ownName, Open open, Resolve resolve)
    : FileSystemRecord{.name = internAtom(ownName),
        .isSameItem = isSameAddress,
        .moveFile = [](MachineFile*, Path, Path) -> std::int32_t { return errNotSupported; }}
    , open(open)
    , resolve(resolve)
{
}

const RemoteFileSystem* RemoteFileSystem::of(FileSystem fileSystem)
{
    return fileSystem && fileSystem->isSameItem == isSameAddress
        ? static_cast<const RemoteFileSystem*>(fileSystem)
        : nullptr;
}

Path RemoteFileSystem::newPath(const std::string& address, Path base) const
{
    const auto absolute = resolve(base && base->remote ? base->file.string() : "", address);
    return absolute ? new PathRecord{*absolute, this} : nullptr;
}

}
