/*
 * Stores a path as an inner cabinet with the name of its file system and its POSIX form, and makes
 * a path again from these two. Putting uses up the path it is given; getting creates a new one,
 * which the caller has to release.
 */
#include "pellumo/core/atoms.h"
#include "pellumo/support/memory.h"
#include "pellumo/support/support.h"
#include "pellumo/text/text.h"

#include <memory>

// A path in a cabinet is a cabinet of its own, so that it survives being written to a stream.

namespace pellumo {
namespace {

constexpr char fileSystemKey[] = "pathFileSystem";
constexpr char posixPathKey[] = "posixPath";

}

namespace text {

void putCabPath(HostCab cabinet, const char* key, FileSystem fileSystem, Path path)
{
    HostCab stored = nullptr;
    PlatformPath platformPath = nullptr;
    if (!fileSystem)
        fileSystem = support::getDefaultFileSystem();
    if (path
        && support::acquirePlatformPath(fileSystem, path, internAtom("POSIXPath"), &platformPath)
            == 0) {
        stored = newCab();
        putCabAtom(stored, fileSystemKey, fileSystem->name);
        // putCabString takes over the string it gets, hence a copy.
        putCabString(
            stored, posixPathKey, copyForCaller(support::getPlatformPathString(platformPath)));
        support::releasePlatformPath(fileSystem, platformPath);
    }
    support::releasePath(fileSystem, path);
    // Still null without a path or a POSIX form; the key then holds a null value, and getCabPath
    // answers false.
    putCabCab(cabinet, key, stored);
}

bool getCabPath(HostCab cabinet, const char* key, FileSystem* fileSystem, Path* path)
{
    *path = nullptr;
    HostCab stored = getCabCab(cabinet, key);
    const char* posixPath = getCabString(stored, posixPathKey);
    FileSystem known = support::getFileSystemByName(getCabAtom(stored, fileSystemKey, Atom::none));
    if (!posixPath || !known)
        return false;
    if (fileSystem)
        *fileSystem = known;
    *path = support::createPath(known, internAtom("POSIXPath"), posixPath, nullptr);
    return *path != nullptr;
}

}

}
