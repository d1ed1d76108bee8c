/*
 * Reads a file into a string, from its start and wherever its position was, and raises an error if
 * less comes than its size promised.
 */
#include "pellumo/support/whole_file.h"

#include "pellumo/core/errors.h"
#include "pellumo/support/file_errors.h"
#include "pellumo/support/support.h"

#include <memory>

namespace pellumo {

std::string readWholeFile(HostFile file)
{
    const std::uint32_t size = support::getFileSize(file);
    // 32 bits can't hold a size of 4 GB or more, so the two then differ.
    if (size != support::getFileSize64(file))
        raiseError(errFileTooLarge);
    std::string bytes(size, '\0');
    support::setFilePosition(file, 0);
    if (support::readFile(file, bytes.data(), size) != size)
        raiseError(errFileRead);
    return bytes;
}

std::string readWholeFile(FileSystem fileSystem, Path path)
{
    HostFile file = nullptr;
    if (const std::int32_t error = support::openFile(fileSystem, path, fileOpenRead, &file))
        raiseError(error);
    const std::unique_ptr<HostFileRecord, std::int32_t (*)(HostFile)> open{
        file, support::closeFile};
    return readWholeFile(file);
}

}
