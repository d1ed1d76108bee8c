/*
 * Reads and writes a file through the host's calls. position_ follows the host's own file position
 * and moves only after a call has succeeded, while hasChanges_ lets flush do nothing after mere
 * reading. callHost catches what the host raises and raises it again as an engine error with the
 * file's name; write does the same by hand because it has to put the position back first.
 */
#include "forms/engine/base/io/host_stream.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace {

using Access = xqStreamOpenMode::Access;
using Existence = xqStreamOpenMode::Existence;

std::uint16_t hostMode(Access access, bool exists)
{
    switch (access) {
    case Access::write:
        return fileOpenWrite | fileOpenCreate;
    case Access::readWrite:
        return fileOpenRead | fileOpenWrite | (exists ? 0 : fileOpenCreate);
    default:
        return fileOpenRead;
    }
}

// What the host moves in one call.
std::uint32_t callSize(std::size_t size)
{
    // A count has 32 bits, so larger sizes are capped: write needs three calls for 3 GiB, and read
    // returns fewer bytes than asked for.
    return static_cast<std::uint32_t>(std::min<std::size_t>(size, 1U << 30));
}

}

xqASStreamFileImpl::xqASStreamFileImpl(const xqFileId& file, const xqStreamOpenMode& mode)
{
    setName(file.getName());
    if (file.isEmpty())
        ThrowEngineMessage(xqMessage(EngineError::fileNameMissing, xqString()));
    // Without a rule about existence, only readWrite needs the answer, because hostMode then asks
    // for creation just when nothing is there.
    const bool mustKnow = mode.existence != Existence::any || mode.access == Access::readWrite;
    const bool exists = mustKnow && file.fileExists();
    if (mode.existence == Existence::mustExist && !exists)
        ThrowEngineMessage(xqMessage(EngineError::fileMissing, getName()));
    if (mode.existence == Existence::mustBeNew && exists)
        ThrowEngineMessage(xqMessage(EngineError::fileExists, getName()));

    const CAS::Path path = file.getHostPath();
    const std::int32_t error = PeluSupport.openFile(
        path.fileSystem(), path.handle(), hostMode(mode.access, exists), &file_);
    if (error != 0)
        raiseHostError(EngineError::cannotOpenFile, error);
}

xqASStreamFileImpl::~xqASStreamFileImpl()
{
    // A host error is dropped because a destructor must not throw. After a successful close the
    // file is null and isn't closed twice.
    if (file_)
        tryHost([&] { PeluSupport.closeFile(file_); });
}

void xqASStreamFileImpl::close()
{
    if (const std::int32_t error = PeluSupport.closeFile(file_))
        raiseHostError(EngineError::cannotCloseFile, error);
    file_ = nullptr;
}

template <class Calls> void xqASStreamFileImpl::callHost(std::uint16_t messageId, Calls&& calls)
{
    if (const std::int32_t error = tryHost(std::forward<Calls>(calls)))
        raiseHostError(messageId, error);
}

void xqASStreamFileImpl::raiseHostError(std::uint16_t messageId, std::int32_t hostError) const
{
    xqExFull error(xqMessage(messageId, getName()));
    CAS::Text text;
    // A short write without a host error arrives as 0, and then the message has no host text.
    if (hostError != 0 && PeluSupport.getErrorText(hostError, text.handle()))
        error.appendMessages(
            xqExFull(EngineError::hostText, xqString(std::string_view(text.utf8()))), true);
    throw error;
}

std::size_t xqASStreamFileImpl::read(char* buffer, std::size_t size)
{
    std::uint32_t count = 0;
    if (size > 0)
        callHost(EngineError::cannotReadFile,
            [&] { count = PeluSupport.readFile(file_, buffer, callSize(size)); });
    position_ += count;
    return count;
}

void xqASStreamFileImpl::write(std::string_view bytes)
{
    std::size_t done = 0;
    const std::int32_t error = tryHost([&] {
        while (done < bytes.size()) {
            const std::uint32_t size = callSize(bytes.size() - done);
            const std::uint32_t count = PeluSupport.writeFile(file_, bytes.data() + done, size);
            done += count;
            // Fewer bytes than asked for means failure, even when the host raised nothing; the
            // check below raises it.
            if (count < size)
                break;
        }
    });
    // Set even after a failure, since some bytes may have reached the file.
    hasChanges_ = true;
    if (error != 0 || done < bytes.size()) {
        // Brings the host back to where position_ still is, so another try writes over the same
        // place. A second error here is ignored in favour of the first.
        tryHost([&] { PeluSupport.setFilePosition64(file_, position_); });
        raiseHostError(EngineError::cannotWriteFile, error);
    }
    position_ += static_cast<std::int64_t>(done);
}

bool xqASStreamFileImpl::isAtEnd()
{
    return position_ == PeluSupport.getFileSize64(file_);
}

void xqASStreamFileImpl::flush()
{
    if (!hasChanges_)
        return;
    std::int32_t result = 0;
    // Flushing can fail by raising or by its result; either way hasChanges_ stays set for the next
    // try.
    callHost(EngineError::cannotFlushFile, [&] { result = PeluSupport.flushFile(file_); });
    if (result != 0)
        raiseHostError(EngineError::cannotFlushFile, result);
    hasChanges_ = false;
}

std::int64_t xqASStreamFileImpl::offsetOf(const xqStreamPos& position) const
{
    switch (position.origin) {
    case xqStreamPos::Origin::current:
        return position_ + position.offset;
    case xqStreamPos::Origin::end:
        return PeluSupport.getFileSize64(file_) + position.offset;
    default:
        return position.offset;
    }
}

void xqASStreamFileImpl::seek(const xqStreamPos& position)
{
    std::int64_t target = 0;
    callHost(EngineError::cannotSeekFile, [&] {
        target = offsetOf(position);
        PeluSupport.setFilePosition64(file_, target);
    });
    position_ = target;
}

void xqASStreamFileImpl::setSize(const xqStreamPos& size)
{
    std::int64_t newSize = 0;
    callHost(EngineError::cannotResizeFile, [&] {
        newSize = offsetOf(size);
        PeluSupport.setFileSize64(file_, newSize);
    });
    hasChanges_ = true;
    // A position behind the new end is pulled back: 100 becomes 40 when the size shrinks to 40.
    seek({std::min(position_, newSize)});
}
