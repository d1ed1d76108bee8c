#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

#include <string>

struct FileInfo;
struct KnownExtensions;

namespace CAS {

enum class PathSyntax {
    platform = 0,
    deviceIndependent = 1,
};

enum class PathName {
    text = 0,
    display = 1, // as shown to users
    posix = 2,
    deviceIndependentString = 3,
    deviceIndependentText = 4,
    fileName = 5, // without the extension when that is a known one
    fileNameString = 6, // the same, by way of the platform's encoding
};

// Owns a host path, which means something only together with its file system. It may hold none. The
// file system is the host's default one unless another was given.
class Path {
public:
    Path() = default;
    Path(::Path path, FileSystem fileSystem); // a copy of the path
    Path(const Path& other);
    Path(Path&& other) noexcept;
    ~Path();
    Path& operator=(Path other) noexcept;

    static Path own(::Path path, FileSystem fileSystem);

    ::Path handle() const { return path_; } // lent
    bool hasPath() const { return path_ != nullptr; }
    FileSystem fileSystem() const; // never null
    ::Path release(); // hands the path over
    ::Path copyPath() const; // for the caller to release

    // Without a file system the holder keeps the one it has.
    void reset(::Path path = nullptr, FileSystem fileSystem = nullptr); // holds a copy
    void adopt(::Path path, FileSystem fileSystem = nullptr); // holds the path itself

    // What follows replaces the path; nothing to make one from leaves none.
    void fromString(const char* string, PathSyntax syntax);
    void fromText(HostText text, PathSyntax syntax);
    void fromPathValue(Atom form, const void* value, const void* extra = nullptr);
    void fromFile(HostFile file);
    // One of the host's well-known folders, of the user (0) or the application (1). 0, or an error.
    std::int32_t fromHostFolder(std::int32_t scope, std::int32_t kind, bool create);
    // A place where nothing is yet. When none can be had: false, and the path stays.
    bool makeTempFile(bool inHostFolder);

    // The folder that holds the item.
    Path parent() const;
    // Names an item inside the folder that the path names.
    void appendName(const char* name, const char* extension = nullptr);
    void appendNameString(const std::string& name);
    void fromFolderAndName(HostText name, const char* extension = nullptr);

    // No text when there is no path or the host has no name for it.
    Text getNameAsText(PathName form) const;
    bool getDisplayName(HostText text, char** name) const; // both are required
    std::string toPathString() const;
    std::string toPathStringBuffered() const; // the item's own name, cut at 1021 bytes

    bool getItemInfo(FileInfo& info) const;
    bool isFile() const;
    bool isFolder() const;
    bool isSame(const Path& other) const;

    enum class Kind { pdf = 0, fdf = 1, either = 2 };
    // By the file's extension and, if asked for, by what it holds as well.
    bool isPDFOrFDF(bool checkContent, Kind kind) const;

    bool createFolder(bool withParents);
    void removeFile();

private:
    ::Path path_ = nullptr;
    FileSystem fileSystem_ = nullptr;
};

// The extensions that file names are shown without: none, except while a scope of this kind lives,
// which sets those of documents and form data.
class KnownExtensionsScope {
public:
    KnownExtensionsScope();
    ~KnownExtensionsScope();
    KnownExtensionsScope(const KnownExtensionsScope&) = delete;
    KnownExtensionsScope& operator=(const KnownExtensionsScope&) = delete;
};

}
