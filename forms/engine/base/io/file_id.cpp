/*
 * Does the host's part of the work on file ids: turns names into host paths and back, asks for
 * file information, and moves, copies and removes files. getHostPath gives the path for these
 * calls, either the one the id was made from or one built from its name. The helpers at the top
 * raise host errors; moveTo and copyTo catch them with tryHost and raise engine errors that name
 * both files. Questions about addresses go to their protocol instead.
 */
#include "forms/engine/base/io/file_id.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/host_stream.h"
#include "forms/engine/base/io/protocol.h"
#include "forms/engine/base/io/url.h"
#include "forms/engine/base/messages.h"
#include "forms/host/files/file.h"
#include "forms/host/files/replacement.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"

#include <utility>

namespace {

xqString displayName(const CAS::Path& path)
{
    return xqString(std::string_view(path.getNameAsText(CAS::PathName::display).utf8()));
}

CAS::Path pathOf(const xqString& name)
{
    CAS::Text text = CAS::Text::fromUTF8(name);
    CAS::Path path;
    path.fromText(text.handle(), CAS::PathSyntax::deviceIndependent);
    return path;
}

FileInfo infoOf(const xqFileId& file)
{
    FileInfo info;
    // When the query fails, a fresh FileInfo is returned, so nothing half filled in reaches the
    // callers.
    return file.isEmpty() || !file.getHostPath().getItemInfo(info) ? FileInfo() : info;
}

xqDateTime dateFrom(bool isKnown, const HostTimeRec& time)
{
    if (!isKnown)
        return {};
    return {xqDate(time.year, time.month, time.day),
        xqTimeOfDay({time.hour, time.minute, time.second})};
}

// A place beside the path where nothing is.
CAS::Path placeBeside(const CAS::Path& path)
{
    return CAS::Path::own(
        PeluSupport.getTempPath(path.fileSystem(), path.handle()), path.fileSystem());
}

// These three raise host errors.

void moveFile(const CAS::Path& source, const CAS::Path& target)
{
    HostFile file = nullptr;
    if (const std::int32_t error
        = PeluSupport.openFile(source.fileSystem(), source.handle(), fileOpenRead, &file))
        raiseHostError(error);
    MachineFile machineFile{};
    FileSystem fileSystem = nullptr;
    PeluSupport.getFileMachineHandle(file, &machineFile, &fileSystem);
    // The move gets the machine file by pointer, so the file to close is looked up from it
    // afterwards. Closing comes before raising, or a failed move would leave the file open.
    const std::int32_t error = fileSystem->moveFile(&machineFile, source.handle(), target.handle());
    PeluSupport.closeFile(PeluSupport.fileFromMachineHandle(machineFile, fileSystem));
    if (error != 0)
        raiseHostError(error);
}

// What was at the target is gone only when the other file is there.
void replaceFile(const CAS::Path& source, const CAS::Path& target)
{
    if (target.isFolder())
        raiseHostError(errFile);
    if (!target.isFile()) {
        moveFile(source, target);
        return;
    }
    CAS::Path old = placeBeside(target);
    moveFile(target, old);
    // The error is held back until the old file has its place again.
    if (const std::int32_t error = tryHost([&] { moveFile(source, target); })) {
        moveFile(old, target);
        raiseHostError(error);
    }
    old.removeFile();
}

void copyFile(const CAS::Path& source, const CAS::Path& target)
{
    CAS::File from;
    from.open(source, fileOpenRead);
    CAS::Replacement copy{target};
    CAS::File to;
    to.open(copy.path(), fileOpenWrite | fileOpenCreate);
    // Only a complete and flushed copy reaches the commit; until then the bytes are under the
    // replacement's own path and the target keeps its content.
    if (!CAS::File::copyContents(from, to) || PeluSupport.flushFile(to.handle()) != 0)
        raiseHostError(errFile);
    to.close();
    copy.commit();
}

bool isSameFile(const CAS::Path& a, const CAS::Path& b)
{
    // A missing file is never the same as another, so the host call still runs and reports that it
    // is missing.
    return a.isFile() && a.isSame(b);
}

[[noreturn]] void raiseError(std::uint16_t messageId, const xqFileId& from, const xqFileId& to)
{
    ThrowEngineMessage(xqMessage::collecting(messageId)
                           .addParam(displayName(from.getHostPath()))
                           .addParam(displayName(to.getHostPath())));
}

}

xqFileId xqFileId::inFolder(const xqString& name, const xqString& folder)
{
    // Only a leading slash makes a name absolute here.
    if (name.view().starts_with('/'))
        return xqFileId(name);
    xqString path = folder;
    // An empty folder gets the slash too, so "f.xml" becomes "/f.xml".
    if (path.lastChar() != '/')
        path.append("/");
    return xqFileId(path.append(name));
}

xqFileId xqFileId::fromHostPath(FileSystem fileSystem, Path path)
{
    xqFileId file;
    file.hostPath_ = CAS::Path(path, fileSystem);
    file.name_ = xqString(std::string_view(CAS::Replacement::nameOf(file.hostPath_).utf8()));
    return file;
}

void xqFileId::setName(const xqString& name)
{
    // The kept path belongs to the old name; left in place, it would still win in getHostPath.
    if (name != name_)
        hostPath_ = {};
    name_ = name;
}

CAS::Path xqFileId::getHostPath() const
{
    if (hostPath_.hasPath())
        return hostPath_;
    // CutFileUrl drops the root's slash, so "FILE:/tmp/f.xml" gives "tmp/f.xml", which would be
    // relative without RestoreRoot.
    return pathOf(IsFileUrl(name_) ? RestoreRoot(CutFileUrl(name_)) : name_);
}

void xqFileId::resolveFullName()
{
    if (!isEmpty() && isRelative())
        setName(displayName(pathOf(getNormalizedName())));
}

bool xqFileId::exists() const
{
    if (isLocal())
        return fileExists();
    xqProtocol* protocol = LookupProtocol(ParseUrl(name_).scheme);
    return protocol && protocol->exists(name_);
}

std::uint32_t xqFileId::checkAccess(std::uint32_t mode, std::uint32_t flags) const
{
    const bool isFile = isLocal();
    xqFileId file = *this;
    if (isFile)
        file.resolveFullName();
    // A local file is looked up under the empty scheme and passed by its full name, resolved in a
    // copy because this id is const. Without a protocol the answer is 0.
    xqProtocol* protocol = LookupProtocol(isFile ? xqString() : ParseUrl(name_).scheme);
    return protocol ? protocol->checkAccess(file.getName(), mode, flags) : 0;
}

bool xqFileId::fileExists() const
{
    return infoOf(*this).exists;
}

bool xqFileId::isFolder() const
{
    return infoOf(*this).kind == 1;
}

std::int64_t xqFileId::getSize() const
{
    const FileInfo info = infoOf(*this);
    return info.kind == 1 ? 0 : static_cast<std::int64_t>(info.fileSize);
}

xqDateTime xqFileId::getCreationDate() const
{
    const FileInfo info = infoOf(*this);
    return dateFrom(info.hasCreationTime, info.creationTime);
}

xqDateTime xqFileId::getModificationDate() const
{
    const FileInfo info = infoOf(*this);
    return dateFrom(info.hasModificationTime, info.modificationTime);
}

void xqFileId::remove() const
{
    getHostPath().removeFile();
}

void xqFileId::moveTo(const xqFileId& target, bool overwrites)
{
    const CAS::Path source = getHostPath();
    const CAS::Path place = target.getHostPath();
    const std::int32_t error = tryHost([&] {
        // Replacing a file by itself would set it aside as the target and then miss it as the
        // source. Without overwriting, moveFile is left to fail on an existing target.
        if (!isSameFile(source, place))
            (overwrites ? replaceFile : moveFile)(source, place);
    });
    if (error != 0)
        raiseError(EngineError::cannotMoveFile, *this, target);
    *this = target;
}

void xqFileId::copyTo(const xqFileId& target, bool overwrites) const
{
    const CAS::Path source = getHostPath();
    const CAS::Path place = target.getHostPath();
    // Asked first, because copyFile replaces whatever file is there. This also refuses a copy onto
    // itself.
    if (!overwrites && target.fileExists())
        raiseError(EngineError::cannotCopyFile, *this, target);
    const std::int32_t error = tryHost([&] {
        if (!isSameFile(source, place))
            copyFile(source, place);
    });
    if (error != 0)
        raiseError(EngineError::cannotCopyFile, *this, target);
}

void xqFileId::createFolder() const
{
    getHostPath().createFolder(false);
}

void xqFileId::removeFolder() const
{
    const CAS::Path path = getHostPath();
    PeluSupport.removeFolder(path.fileSystem(), path.handle());
}

void xqFileId::makeTemporary(const xqString& extension)
{
    do {
        setName(displayName(CAS::Path::own(PeluSupport.getTempPath(nullptr, nullptr), nullptr)));
        // The extension changes the name that the host proposed, so the result has to be checked
        // again, and another one is taken while a file has it.
        if (!extension.isEmpty())
            setExtension(extension);
    } while (fileExists());
}

std::unique_ptr<xqStreamFileImpl> xqFileId::createStreamImpl(const xqStreamOpenMode& mode) const
{
    return std::make_unique<xqASStreamFileImpl>(*this, mode);
}
