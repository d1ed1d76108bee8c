/*
 * Turns errno values into the host's error codes, in a general form and in one for saving, which
 * first picks out the cases where the person needs other advice.
 */
#include "pellumo/support/file_errors.h"

#include "pellumo/cos/changed_file.h"

#include <cerrno>

namespace pellumo {

std::int32_t fileErrorFrom(int systemError, FileError otherwise)
{
    switch (systemError) {
    case ENOENT:
    case ENOTDIR:
        return errFileNotFound;
    case EEXIST:
        return errFileExists;
    case ENOTEMPTY:
        return errFolderNotEmpty;
    case EISDIR:
        return errFileIsFolder;
    case EBUSY:
    case ETXTBSY:
        return errFileInUse;
    case ENOSPC:
    case EDQUOT:
        return errFileDiskFull;
    case EFBIG:
        return errFileTooLarge;
    case ENAMETOOLONG:
        return errFileName;
    default:
        return otherwise;
    }
}

std::int32_t saveErrorFrom(int systemError)
{
    if (systemError == ESTALE)
        return cos::errFileChanged;
    // These three have no case in fileErrorFrom; elsewhere they end as the caller's `otherwise`,
    // such as errFileOpen.
    const bool isProtected = systemError == EACCES || systemError == EPERM || systemError == EROFS;
    return isProtected ? errFileProtected : fileErrorFrom(systemError, errFileWrite);
}

}
