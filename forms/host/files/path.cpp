#include "forms/host/files/path.h"

#include "forms/host/files/file.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/host_memory.h"
#include "forms/util/strings/marked_string.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <utility>

namespace CAS {
namespace {

KnownExtensions knownExtensions;

FileSystem unicodeOrDefaultFileSystem()
{
    const FileSystem unicode = PeluSupport.getUnicodeFileSystem();
    return unicode ? unicode : PeluSupport.getDefaultFileSystem();
}

// A path of the default file system that names the same item in the Unicode one.
Path toUnicodeFileSystem(const Path& path)
{
    Path converted{nullptr, PeluSupport.getUnicodeFileSystem()};
    if (const Text name = path.getNameAsText(PathName::display); !name.isEmpty())
        converted.fromText(name.handle(), PathSyntax::deviceIndependent);
    return converted;
}

}

Path::Path(::Path path, FileSystem fileSystem)
    : fileSystem_(fileSystem)
{
    reset(path);
}

Path::Path(const Path& other)
    : path_(other.copyPath())
    , fileSystem_(other.fileSystem_)
{
}

Path::Path(Path&& other) noexcept
    : path_(std::exchange(other.path_, nullptr))
    , fileSystem_(other.fileSystem_)
{
}

Path::~Path()
{
    if (path_)
        PeluSupport.releasePath(fileSystem(), path_);
}

Path& Path::operator=(Path other) noexcept
{
    std::swap(path_, other.path_);
    std::swap(fileSystem_, other.fileSystem_);
    return *this;
}

Path Path::own(::Path path, FileSystem fileSystem)
{
    Path holder;
    holder.adopt(path, fileSystem);
    return holder;
}

FileSystem Path::fileSystem() const
{
    return fileSystem_ ? fileSystem_ : PeluSupport.getDefaultFileSystem();
}

::Path Path::release()
{
    return std::exchange(path_, nullptr);
}

::Path Path::copyPath() const
{
    return path_ ? PeluSupport.copyPath(fileSystem(), path_) : nullptr;
}

void Path::reset(::Path path, FileSystem fileSystem)
{
    if (!fileSystem)
        fileSystem = this->fileSystem();
    adopt(path ? PeluSupport.copyPath(fileSystem, path) : nullptr, fileSystem);
}

void Path::adopt(::Path path, FileSystem fileSystem)
{
    if (path_)
        PeluSupport.releasePath(this->fileSystem(), path_);
    path_ = path;
    if (fileSystem)
        fileSystem_ = fileSystem;
}

void Path::fromString(const char* string, PathSyntax syntax)
{
    const Atom form = syntax == PathSyntax::deviceIndependent ? "DIPath"_atom : "Cstring"_atom;
    fromPathValue(form, string && *string ? string : nullptr);
}

void Path::fromText(HostText text, PathSyntax syntax)
{
    if (syntax == PathSyntax::deviceIndependent) {
        fromPathValue("DIPathWithASText"_atom, text);
        return;
    }
    const std::string bytes = Text::fromTextHandle(text).utf8();
    fromPathValue("POSIXPath"_atom, bytes.empty() ? nullptr : bytes.c_str());
}

void Path::fromPathValue(Atom form, const void* value, const void* extra)
{
    adopt(form != Atom::none && value ? PeluSupport.createPath(fileSystem(), form, value, extra)
                                      : nullptr);
}

void Path::fromFile(HostFile file)
{
    if (file)
        adopt(PeluSupport.getFilePath(file), PeluSupport.getFileFileSystem(file));
    else
        adopt(nullptr);
}

std::int32_t Path::fromHostFolder(std::int32_t scope, std::int32_t kind, bool create)
{
    FileSystem fileSystem = this->fileSystem();
    ::Path path = nullptr;
    const std::int32_t error = PeluView.getFolderPath(scope, kind, create, &fileSystem, &path);
    adopt(path, fileSystem);
    return error;
}

bool Path::makeTempFile(bool inHostFolder)
{
    constexpr std::int32_t userScope = 0;
    constexpr std::int32_t temporaryFolder = 11;
    Path made;
    const std::int32_t error = tryHost([&] {
        Path base{nullptr, unicodeOrDefaultFileSystem()};
        if (inHostFolder && base.fromHostFolder(userScope, temporaryFolder, true) == 0)
            base.appendName("dummy");
        const FileSystem fileSystem = base.fileSystem();
        made.adopt(PeluSupport.getTempPath(fileSystem, base.handle()), fileSystem);
    });
    if (error != 0 || !made.hasPath())
        return false;
    *this = std::move(made);
    return true;
}

Path Path::parent() const
{
    return own(path_ ? PeluSupport.getParentPath(fileSystem(), path_) : nullptr, fileSystem());
}

void Path::appendName(const char* name, const char* extension)
{
    if (name)
        appendNameString(extension ? std::string{name} + "." + extension : name);
}

void Path::appendNameString(const std::string& name)
{
    adopt(PeluSupport.createPath(fileSystem(), "FolderPathName"_atom, path_, name.c_str()));
}

void Path::fromFolderAndName(HostText name, const char* extension)
{
    Text itemName = Text::fromTextHandle(name);
    if (itemName.isEmpty())
        return;
    if (extension) {
        if (*extension != '.')
            itemName.append(Text::fromChar('.'));
        itemName.append(Text::fromBytes(extension, TextFormat::platform));
    }
    adopt(PeluSupport.createPath(
        fileSystem(), "FolderPathNameWithASText"_atom, path_, itemName.handle()));
}

Text Path::getNameAsText(PathName form) const
{
    Text none = Text::fromTextHandle(nullptr);
    if (!path_)
        return none;
    Text name;
    const FileSystem fileSystem = this->fileSystem();
    std::int32_t error = 0;
    switch (form) {
    case PathName::text:
        error = PeluSupport.getPathText(fileSystem, path_, name.handle());
        break;
    case PathName::display:
        error = PeluSupport.getPathDisplayText(fileSystem, path_, nullptr, name.handle());
        break;
    case PathName::posix: {
        PlatformPath platformPath = nullptr;
        error = PeluSupport.acquirePlatformPath(fileSystem, path_, "POSIXPath"_atom, &platformPath);
        if (error == 0) {
            name.setFromUTF8(PeluSupport.getPlatformPathString(platformPath));
            PeluSupport.releasePlatformPath(fileSystem, platformPath);
        }
        break;
    }
    case PathName::deviceIndependentString: {
        const HostMemory<char> string{PeluSupport.getDIPathString(fileSystem, path_)};
        name.setFromBytes(string.get(), TextFormat::platform);
        break;
    }
    case PathName::deviceIndependentText:
        error = PeluSupport.getDIPathText(fileSystem, path_, name.handle());
        break;
    case PathName::fileName:
        error = !PeluView.getFileDisplayName(
            fileSystem, path_, &knownExtensions, name.handle(), nullptr);
        break;
    case PathName::fileNameString: {
        char* string = nullptr;
        error = !PeluView.getFileDisplayName(fileSystem, path_, &knownExtensions, nullptr, &string);
        const HostMemory<char> owned{string};
        name.setFromBytes(string, TextFormat::platform);
        break;
    }
    }
    return error == 0 && !name.isEmpty() ? name : none;
}

bool Path::getDisplayName(HostText text, char** name) const
{
    return text && name && path_
        && PeluView.getFileDisplayName(fileSystem(), path_, &knownExtensions, text, name);
}

std::string Path::toPathString() const
{
    if (!path_)
        return {};
    const HostMemory<char> string{PeluSupport.getPathString(fileSystem(), path_, nullptr)};
    return string ? string.get() : "";
}

std::string Path::toPathStringBuffered() const
{
    char buffer[1022];
    const bool named = path_
        && PeluSupport.getPathStringToBuffer(fileSystem(), path_, buffer, sizeof buffer) == 0;
    return named ? buffer : "";
}

bool Path::getItemInfo(FileInfo& info) const
{
    return path_ && PeluSupport.getFileInfo(fileSystem(), path_, &info) == 0;
}

bool Path::isFile() const
{
    FileInfo info;
    return getItemInfo(info) && info.exists && info.kind == 0;
}

bool Path::isFolder() const
{
    FileInfo info;
    return getItemInfo(info) && info.exists && info.kind == 1;
}

bool Path::isSame(const Path& other) const
{
    if (!path_ || !other.path_)
        return path_ == other.path_;
    const FileSystem mine = fileSystem();
    const FileSystem others = other.fileSystem();
    if (mine == others)
        return mine->isSameItem(path_, other.path_);

    const FileSystem unicode = PeluSupport.getUnicodeFileSystem();
    const FileSystem usual = PeluSupport.getDefaultFileSystem();
    if (mine == usual && others == unicode)
        return other.isSame(toUnicodeFileSystem(*this));
    if (mine == unicode && others == usual)
        return isSame(toUnicodeFileSystem(other));
    return false;
}

bool Path::isPDFOrFDF(bool checkContent, Kind kind) const
{
    if (!path_)
        return false;
    const bool pdf = kind != Kind::fdf;
    const bool fdf = kind != Kind::pdf;
    bool matches = false;
    const std::int32_t error = tryHost([&] {
        static constexpr const char* extensions[] = {"pdf", "fdf"};
        const KnownExtensions known{2, extensions};
        char* baseName = nullptr;
        char* extension = nullptr;
        PeluView.splitFileName(fileSystem(), path_, &known, &baseName, &extension);
        const HostMemory<char> ownedName{baseName};
        const HostMemory<char> ownedExtension{extension};
        matches = extension
            && ((pdf && CompareStringsNoCase(extension, "pdf") == 0)
                || (fdf && CompareStringsNoCase(extension, "fdf") == 0));
        if (!matches || !checkContent)
            return;

        matches = false;
        if (!isFile())
            return;
        File file;
        file.open(*this, fileOpenRead);
        char start[1024];
        const auto count = static_cast<std::int32_t>(file.read(start, sizeof start));
        matches = count > 0
            && ((pdf && CoreTool.checkFileHeader(start, count, nullptr))
                || (fdf && CoreTool.checkFileHeader(start, count, "%FDF-")));
    });
    return error == 0 && matches;
}

bool Path::createFolder(bool withParents)
{
    bool created = false;
    tryHost([&] {
        created = path_ && PeluSupport.createFolder(fileSystem(), path_, withParents) == 0;
    });
    return created;
}

void Path::removeFile()
{
    if (path_)
        PeluSupport.removeFile(fileSystem(), path_);
}

KnownExtensionsScope::KnownExtensionsScope()
{
    static constexpr const char* extensions[] = {"pdf", "xfdf", "xdp", "xfd", "xml", "txt", "tmp"};
    knownExtensions = {std::size(extensions), extensions};
}

KnownExtensionsScope::~KnownExtensionsScope()
{
    knownExtensions = {};
}

}
