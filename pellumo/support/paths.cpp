/*
 * Makes, converts and describes the paths that the host hands out. createPath reads its untyped
 * arguments according to the name of the form and passes disk paths on to newPath, which makes
 * them absolute and normal, while a remote file system resolves addresses itself. The functions
 * that return a Path give a new record, to be given back with releasePath. Inside a record the
 * path is UTF-8; C strings pass through pathFromCString and cStringFromPath, which have to stay
 * each other's reverse.
 */
#include "pellumo/api/ascii.h"
#include "pellumo/api/inet_axes.h"
#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/support/file_errors.h"
#include "pellumo/support/file_record.h"
#include "pellumo/support/memory.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/remote_files.h"
#include "pellumo/support/support.h"
#include "pellumo/text/encodings.h"
#include "pellumo/text/text_record.h"
#include "system/folders.h"

#include <algorithm>
#include <cstring>
#include <optional>

// Holds the string that getPlatformPathString points into, so that pointer ends with
// releasePlatformPath.
struct PlatformPathRecord {
    std::string string;
};

namespace pellumo {
namespace {

namespace fs = std::filesystem;

// C strings of paths are in the platform's encoding. A name that it cannot spell goes as UTF-8
// instead, which the way back recognises: the path would be lost otherwise.
std::string pathFromCString(std::string_view string)
{
    // Only valid UTF-8 comes through decoding and encoding unchanged; anything else is taken to be
    // in the platform's encoding.
    const bool isUTF8 = encodeUnicode(decodeUnicode(string, 2), 2) == string;
    return isUTF8 ? std::string{string} : encodeUnicode(decodeText(string, platformEncoding), 2);
}

std::string cStringFromPath(const std::string& path)
{
    EncodedText encoded = encodeText(decodeUnicode(path, 2), platformEncoding);
    // The way back is tried as well, because bytes in the platform's encoding may happen to be
    // valid UTF-8 and would then be read as another name.
    return encoded.lossy || pathFromCString(encoded.bytes) != path ? path
                                                                   : std::move(encoded.bytes);
}

// The folder that a path relative to `base` starts from.
fs::path folderOf(Path base)
{
    std::error_code error;
    if (!base)
        return fs::current_path(error);
    // A base that does not exist or cannot be examined counts as a file, so its parent folder is
    // used.
    return fs::is_directory(base->file, error) ? base->file : base->file.parent_path();
}

fs::path withoutEndSlash(fs::path path)
{
    // A path that ends in a slash has no filename, and its parent is the same path without the
    // slash. The root has no relative part and stays as it is.
    return path.has_filename() || !path.has_relative_path() ? path : path.parent_path();
}

Path newPathFrom(std::string string, Path base)
{
    if (string.empty())
        return nullptr;
    std::replace(string.begin(), string.end(), '\\', '/');
    // When the string is itself absolute, the operator drops the folder, so the base matters only
    // to relative paths.
    return newPath(folderOf(base) / string);
}

Path newItemPath(Path folder, const std::string& name)
{
    // A name with a slash, or one of the dot names, would lead out of the folder or back to it
    // once newPath normalises the result.
    const bool isOneName
        = !name.empty() && name != "." && name != ".." && name.find('/') == std::string::npos;
    return folder && isOneName ? newPath(folder->file / name) : nullptr;
}

std::optional<std::string> pathFromFileURL(std::string_view url)
{
    for (std::string_view start : {"file://localhost/", "file:///"}) {
        if (!url.starts_with(start))
            continue;
        std::string path{url.substr(start.size() - 1)};
        for (std::size_t at = 0; (at = path.find('%', at)) != std::string::npos; ++at) {
            // A malformed escape and an escaped zero byte both end up as zero here and make the
            // whole URL fail.
            const char byte = readPercentEscape(std::string_view{path}.substr(at)).value_or('\0');
            if (!byte)
                return std::nullopt;
            // The search goes on after the decoded byte, so nothing is decoded twice: %2541
            // becomes %41 and not A.
            path.replace(at, 3, 1, byte);
        }
        return path;
    }
    return std::nullopt;
}

const char* formName(Atom form)
{
    const char* name = atomName(form);
    return name ? name : "";
}

// From `base` when there is one.
std::string displayedPath(Path path, Path base)
{
    if (!base || path->remote)
        return path->file.string();
    fs::path folder = folderOf(base);
    // A draft has no name yet; what stands for it links to where it lies.
    if (std::error_code error; folder == "/proc/self/fd")
        folder = fs::read_symlink(base->file, error).parent_path();
    // Works on the text alone: /a/b/c seen from /a/d gives ../b/c.
    return path->file.lexically_relative(folder).string();
}

std::int32_t setPathText(HostText text, const std::string& path)
{
    setUnits(text, decodeUnicode(path, 2));
    return 0;
}

}

Path newPath(const fs::path& file)
{
    std::error_code error; // there may be no working folder
    // Normalising may leave a slash at the end, as with /a/b/. for example, so the slash is
    // removed last. Symbolic links are not followed.
    return new PathRecord{withoutEndSlash(fs::absolute(file, error).lexically_normal())};
}

namespace support {

// Returns null for a null value, for a form that it does not know and for one whose extra argument
// is missing. For the folder forms the extra argument is the item's name; for most others it is
// the base path.
Path createPath(FileSystem fileSystem, Atom form, const void* value, const void* extra)
{
    if (!value)
        return nullptr;
    // What stands behind the pointers depends on the form.
    const std::string_view name = formName(form);
    const auto* string = static_cast<const char*>(value);
    const auto text = static_cast<HostText>(const_cast<void*>(value));
    const auto folder = static_cast<Path>(const_cast<void*>(value));
    const auto base = static_cast<Path>(const_cast<void*>(extra));

    // Remote file systems have their own set of forms and never fall through to the disk forms
    // below.
    if (const RemoteFileSystem* remote = RemoteFileSystem::of(fileSystem)) {
        if (name == "DIPath" || name == "Cstring")
            return remote->newPath(pathFromCString(string), base);
        if (name == "EFSOpenData") {
            const auto& data = *static_cast<const InetOpenData*>(value);
            Path path = remote->newPath(data.address, base);
            if (path)
                path->isPut = data.method && std::string_view{data.method} == "PUT";
            return path;
        }
        if (name == "DIPathWithASText")
            return remote->newPath(utf8Of(text), base);
        // The address that the folder interface gives is resolved without a base, so it has to be
        // absolute.
        if (name == "FolderPathNameWithASText" && remote->folders && extra)
            return remote->newPath(remote->folders->addressOf(*folder,
                                       utf8Of(static_cast<HostText>(const_cast<void*>(extra)))),
                nullptr);
        return nullptr;
    }
    if (name == "ResourceID") // of a tracker's node
        return newPath(os::dataFolder() / "pellumo" / "nodes"
            / std::to_string(*static_cast<const std::uint32_t*>(value)));
    // The bytes are taken as they are: a backslash stays part of the name, and no encoding is
    // converted.
    if (name == "POSIXPath")
        return *string ? newPath(folderOf(base) / string) : nullptr;
    if (name == "DIPath" || name == "Cstring")
        return newPathFrom(pathFromCString(string), base);
    if (name == "DIPathWithASText")
        return newPathFrom(utf8Of(text), base);
    if (name == "FolderPathName" && extra)
        return newItemPath(folder, pathFromCString(static_cast<const char*>(extra)));
    if (name == "FolderPathNameWithASText" && extra)
        return newItemPath(folder, utf8Of(static_cast<HostText>(const_cast<void*>(extra))));
    // Here the value is read as a C string with the URL, and one that is no file URL ends in null.
    if (name == "CFURLRef")
        if (const auto file = pathFromFileURL(string))
            return newPath(*file);
    return nullptr;
}

Path pathFromString(FileSystem fileSystem, const char* string, Path base)
{
    return createPath(fileSystem, internAtom("DIPath"), string, base);
}

Path makePathFromText(FileSystem fileSystem, HostText text, Path base)
{
    return createPath(fileSystem, internAtom("DIPathWithASText"), text, base);
}

Path copyPath(FileSystem, Path path)
{
    return path ? new PathRecord{*path} : nullptr;
}

void releasePath(FileSystem, Path path)
{
    delete path;
}

Path convertPathToFileSystem(FileSystem, Path path, FileSystem target)
{
    // Both sides are null for two disk file systems, so a path passes between those, but not
    // between the disk and a remote one or between two remote ones.
    if (path && path->remote != RemoteFileSystem::of(target))
        return nullptr;
    return copyPath(target, path); // the standard file systems stand for the same disk
}

Path getParentPath(FileSystem, Path path)
{
    // The root has no parent and gives null. The new record keeps the file system, but isPut goes
    // back to false.
    return path && path->file.has_relative_path()
        ? new PathRecord{path->file.parent_path(), path->remote}
        : nullptr;
}

std::int32_t getPathText(FileSystem, Path path, HostText text)
{
    return setPathText(text, path->file.string());
}

std::int32_t getDIPathText(FileSystem, Path path, HostText text)
{
    return setPathText(text, path->file.string());
}

std::int32_t getPathDisplayText(FileSystem, Path path, Path base, HostText text)
{
    return setPathText(text, displayedPath(path, base));
}

char* getPathString(FileSystem, Path path, Path base)
{
    return copyForCaller(cStringFromPath(displayedPath(path, base)));
}

char* getDIPathString(FileSystem, Path path)
{
    return copyForCaller(cStringFromPath(path->file.string()));
}

char* getFileURL(HostFile file)
{
    if (!file)
        raiseError(errBadParameter);
    if (file->path.remote)
        return copyForCaller(file->path.file.string());
    std::string url = "file://";
    for (const unsigned char byte : file->path.file.string()) {
        // The range test comes first so that bytes of multibyte characters are escaped whatever
        // the locale counts as a letter. Slashes stay, since they separate the folders.
        if (byte < 0x80 && (std::isalnum(byte) || std::strchr("/-._~", byte)))
            url += static_cast<char>(byte);
        else
            url += percentEscape(static_cast<char>(byte));
    }
    return copyForCaller(url);
}

// Gives just the last part of the path. The terminator counts, so a size of 8 takes names of up to
// 7 bytes; a longer one leaves an empty string and returns errFileName, never a cut name.
std::int32_t getPathStringToBuffer(FileSystem, Path path, char* buffer, std::int32_t size)
{
    if (size < 1)
        return errBadParameter;
    const std::string name = cStringFromPath(path->file.filename().string());
    const bool fits = name.size() < static_cast<std::size_t>(size);
    std::strcpy(buffer, fits ? name.c_str() : "");
    return fits ? 0 : errFileName;
}

std::int32_t acquirePlatformPath(FileSystem, Path path, Atom form, PlatformPath* out)
{
    *out = nullptr;
    // Only disk paths have a platform form, and the output is already null when this fails.
    if (!path || path->remote || std::strcmp(formName(form), "POSIXPath") != 0)
        return errNotSupported;
    *out = new PlatformPathRecord{path->file.string()};
    return 0;
}

const char* getPlatformPathString(PlatformPath path)
{
    return path->string.c_str();
}

void releasePlatformPath(FileSystem, PlatformPath path)
{
    delete path;
}

}

}
