/*
 * Opens a package through the host's files and unpacks single entries to temporary files. Errors
 * of both kinds, host errors and C++ exceptions, are caught inside and become a null package or an
 * empty path. Only an entry that unpacks to too much is reported, after its partial copy is gone.
 */
#include "forms/package/host/form_package.h"

#include "forms/host/tables/host_calls.h"
#include "forms/package/host/host_file_system.h"
#include "forms/package/package_factory.h"
#include "pellumo/api/packed_data.h"
#include "pellumo/api/pelu_support.h"

#include <zlib.h>

namespace {

// Runs what may end with a host error, an exception of the package or one of the adapter.
template <class Action> bool succeeds(Action action)
{
    try {
        // tryHost turns a host error into a code; C++ exceptions go to the handler below.
        return tryHost(action) == 0;
    } catch (...) {
        return false;
    }
}

// False as soon as it unpacks to too much, whatever length the package gives. Throws unless the
// data is as long as that says and has its checksum.
bool copyEntry(pkg::zip::ZipPkgFile& entry, pkg::IPkgFSFile& copy)
{
    const auto stream = entry.getStream(pkg::openRead);
    std::uint64_t rest = entry.getSize();
    uLong crc = 0;
    char piece[16384];
    while (stream->read(piece, sizeof piece), stream->gcount() > 0) {
        const auto count = static_cast<std::uint32_t>(stream->gcount());
        // Must come before the subtraction: rest is unsigned and would wrap to a huge number.
        if (count > rest)
            throw pkg::PackageException(pkg::PackageError::inflateFailed);
        rest -= count;
        // The difference is what has been unpacked so far. Checking before the write keeps the
        // copy within maxDecodedBytes.
        if (entry.getSize() - rest > maxDecodedBytes)
            return false;
        crc = crc32(crc, reinterpret_cast<const Bytef*>(piece), count);
        copy.write(piece, count);
    }
    if (rest > 0 || crc != entry.getCRC())
        throw pkg::PackageException(pkg::PackageError::inflateFailed);
    // Closing can fail as well, so the copy counts as whole only after it.
    copy.close();
    return true;
}

}

std::shared_ptr<pkg::zip::ZipPackage> OpenHostPackage(const CAS::Path& path)
{
    std::shared_ptr<pkg::zip::ZipPackage> package;
    succeeds([&] {
        package
            = pkg::zip::GetPackageFactory().openPackage(MakeASPkgFSFileName(path), pkg::openRead);
    });
    return package;
}

CAS::Path ExtractPackageEntryToTempFile(pkg::zip::ZipPackage& package, std::string_view entryPath)
{
    CAS::Path path;
    // Both are set inside the action but read after it, since its errors are swallowed. If it ends
    // early, they stay false and the copy is removed.
    bool isWhole = false, isTooLarge = false;
    succeeds([&] {
        const FileSystem fileSystem = PeluSupport.getTempFileSystem();
        path.adopt(PeluSupport.getTempPath(fileSystem, nullptr), fileSystem);
        if (!path.hasPath())
            return;
        const auto entry = package.getFile(entryPath, true);
        const auto copy
            = GetASPkgFileSystem(fileSystem)
                  .openFile(MakeASPkgFSFileName(path), pkg::openWrite | pkg::openTruncate);
        isTooLarge = !copyEntry(*entry, *copy);
        isWhole = !isTooLarge && !path.getNameAsText(CAS::PathName::posix).isEmpty();
    });
    if (isWhole)
        return path;
    if (path.hasPath())
        path.removeFile();
    // Raised out here because succeeds() would swallow it, and after the removal so that no file
    // is left.
    if (isTooLarge)
        raiseHostError(errDecodesTooLarge);
    return {};
}
