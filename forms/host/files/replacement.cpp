/*
 * Lets a caller write a file through the host that is to take the place of another. The
 * constructor finds the target on disk, begins an os::Replacement there and offers its file as a
 * host path; commit() finishes the work once the caller has written everything.
 */
#include "forms/host/files/replacement.h"

#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"
#include "system/replacement.h"

#include <cerrno>

namespace CAS {

std::string GetPlaceOnDisk(const Path& path)
{
    std::string place;
    PlatformPath name = nullptr;
    // Zero means success. The name is copied into the string before it goes back to the file
    // system that gave it.
    if (PeluSupport.acquirePlatformPath(path.fileSystem(), path.handle(), "POSIXPath"_atom, &name)
        == 0) {
        place = PeluSupport.getPlatformPathString(name);
        PeluSupport.releasePlatformPath(path.fileSystem(), name);
    }
    return place;
}

Replacement::Replacement(const Path& target)
{
    // The guard runs before anything is begun, so an error from it leaves nothing to undo.
    if (guard && target.isPDFOrFDF(true, Path::Kind::pdf))
        guard(target);
    if (const std::string place = GetPlaceOnDisk(target); !place.empty())
        file_ = os::Replacement::begin(place);
    // A target without a place on disk ends here too, as file_ is then still null.
    if (!file_)
        raiseHostError(errFile);
    // The file system is set first, so that the new path is made in that of the target.
    path_.reset(nullptr, target.fileSystem());
    path_.fromPathValue("POSIXPath"_atom, file_->path().c_str());
}

Replacement::~Replacement() = default;

void Replacement::commit()
{
    if (!file_->commit())
        raiseHostError(GetWriteError());
}

std::int32_t GetWriteError()
{
    // errno holds the reason only until another call changes it, so ask directly after the
    // failure.
    return errno == ENOSPC || errno == EDQUOT ? errFileDiskFull : errFileWrite;
}

Text Replacement::nameOf(const Path& path)
{
    const std::string target
        = os::Replacement::targetOf(path.getNameAsText(PathName::posix).utf8());
    return target.empty() ? path.getNameAsText(PathName::display) : Text::fromUTF8(target);
}

}
