/*
 * Finds the folders that callers name by scope and kind, and divides file names into name and
 * extension. getFolderPath looks the numbers up in folderOf and reports a folder only if it
 * exists. splitFileName and getFileDisplayName take the last part of the path from fileName and
 * cut it where findExtension says.
 */
#include "pellumo/core/atoms.h"
#include "pellumo/support/memory.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/support.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"
#include "system/bundle.h"
#include "system/folders.h"

#include <filesystem>
#include <strings.h>

namespace pellumo::ui {
namespace {

enum Scope { user = 0, application = 1 };

// Empty for a folder that this host does not have.
std::filesystem::path folderOf(std::int32_t scope, std::int32_t kind)
{
    // Kinds without a folder give an empty path here, which getFolderPath answers with errFile.
    if (scope == application)
        return kind == 0               ? os::mainBundle().executable.parent_path()
            : kind == 13 || kind == 38 ? os::mainBundle().resources
                                       : std::filesystem::path{};
    switch (kind) {
    case 0: // what the program keeps for the user
    case 2:
        return os::dataFolder() / "pellumo";
    case 4: // documents
        return os::homeFolder();
    case 11: { // a private temporary one, new each time: it goes with the file that is put there
        // The record is ours to free. Its path is copied into the result before that happens.
        const std::unique_ptr<PathRecord> place{support::getTempPath(nullptr, nullptr)};
        return place ? place->file : std::filesystem::path{};
    }
    default:
        return {};
    }
}

std::string fileName(FileSystem fileSystem, Path path)
{
    HostText text = text::newText();
    support::getPathText(fileSystem, path, text);
    const std::string name = toUTF8(text);
    text::destroyText(text);
    // Without a slash rfind gives npos, and npos + 1 is 0, so the whole text stays.
    return name.substr(name.rfind('/') + 1);
}

// Where the extension's point stands; the end of the name when it has none.
std::size_t findExtension(const std::string& name, const KnownExtensions* known)
{
    const std::size_t point = name.rfind('.');
    // A point at the very start belongs to the name, so ".profile" has no extension.
    if (point == std::string::npos || point == 0)
        return name.size();
    // Without a list whatever follows the last point counts: "a.tar.gz" is cut into "a.tar" and
    // "gz".
    if (!known || known->count == 0)
        return point;
    // With a list the extension must be in it, in any case of letters. If that holds just "pdf",
    // "notes.v2" stays whole.
    for (std::int32_t i = 0; i < known->count; ++i)
        if (strcasecmp(known->extensions[i], name.c_str() + point + 1) == 0)
            return point;
    return name.size();
}

}

std::int32_t getFolderPath(
    std::int32_t scope, std::int32_t kind, bool create, FileSystem* fileSystem, Path* path)
{
    const std::filesystem::path folder = folderOf(scope, kind);
    std::error_code error;
    // A failure needs no test of its own, since the folder is then missing in the check below. The
    // error code keeps both calls from throwing.
    if (create && !folder.empty())
        std::filesystem::create_directories(folder, error);
    if (!std::filesystem::is_directory(folder, error))
        return errFile;
    *fileSystem = support::getDefaultFileSystem();
    *path = support::createPath(*fileSystem, internAtom("POSIXPath"), folder.c_str(), nullptr);
    // A null path is reported as an error, although fileSystem has been set by then.
    return *path ? 0 : errFile;
}

void splitFileName(FileSystem fileSystem, Path path, const KnownExtensions* extensions, char** name,
    char** extension)
{
    const std::string whole = fileName(fileSystem, path);
    // "b.pdf" has its point at 1 and gives "b" and "pdf". Without an extension the second is an
    // empty string, not null.
    const std::size_t point = findExtension(whole, extensions);
    *name = copyForCaller(whole.substr(0, point));
    *extension = copyForCaller(point < whole.size() ? whole.substr(point + 1) : "");
}

bool getFileDisplayName(
    FileSystem fileSystem, Path path, const KnownExtensions* extensions, HostText text, char** name)
{
    const std::string whole = fileName(fileSystem, path);
    const std::string shown = whole.substr(0, findExtension(whole, extensions));
    // The caller may want the name as a text, as a string of its own, or both.
    if (text)
        setUTF8(text, shown);
    if (name)
        *name = copyForCaller(shown);
    return true;
}

}
