/*
 * Puts memory, host files and callback routines behind one byte-stream interface. The stream
 * classes override the directions they can serve, and ByteStreamRecord raises errNotSupported for
 * the rest. The open and new functions allocate a stream and return it as a raw pointer;
 * closeStream deletes it, which is when the destructors do their last work. readStream and
 * writeStream count in elements, turn that into bytes with byteCount, and divide what the stream
 * moved by the element size again.
 */
#include "pellumo/core/errors.h"
#include "pellumo/support/byte_stream.h"
#include "pellumo/support/file_errors.h"
#include "pellumo/support/file_record.h"
#include "pellumo/support/support.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <limits>

std::size_t ByteStreamRecord::read(void*, std::size_t)
{
    pellumo::raiseError(errNotSupported, "this stream cannot be read");
}

std::size_t ByteStreamRecord::write(const void*, std::size_t)
{
    pellumo::raiseError(errNotSupported, "this stream cannot be written");
}

namespace pellumo {
namespace {

class MemoryReadStream : public ByteStreamRecord {
public:
    explicit MemoryReadStream(std::string bytes)
        : bytes_(std::move(bytes))
    {
    }

    std::size_t read(void* buffer, std::size_t count) override
    {
        // position_ may reach the size but not pass it, so copy gives 0 at the end instead of
        // throwing. Ten bytes read in eights come as 8, 2, 0.
        const std::size_t part = bytes_.copy(static_cast<char*>(buffer), count, position_);
        position_ += part;
        return part;
    }

private:
    std::string bytes_;
    std::size_t position_ = 0;
};

// Leaves the file's own position alone.
class FileReadStream : public ByteStreamRecord {
public:
    explicit FileReadStream(HostFile file)
        : file_(file)
    {
    }

    std::size_t read(void* buffer, std::size_t count) override
    {
        std::size_t done = 0;
        // pread may deliver less than was asked for. Going on until count is reached means that a
        // short result tells of the end of the file.
        while (done < count) {
            const ssize_t part = pread(
                file_->descriptor, static_cast<char*>(buffer) + done, count - done, position_);
            // A signal came before anything was read, so the same place is tried again.
            if (part < 0 && errno == EINTR)
                continue;
            if (part < 0)
                raiseError(fileErrorFrom(errno, errFileRead));
            if (part == 0)
                break;
            done += static_cast<std::size_t>(part);
            position_ += part;
        }
        return done;
    }

private:
    HostFile file_;
    off_t position_ = 0;
};

class FileWriteStream : public ByteStreamRecord {
public:
    explicit FileWriteStream(HostFile file)
        : file_(file)
    {
    }
    ~FileWriteStream() override
    {
        // The stream doesn't close the file, and the file has to outlive it, since it is still
        // used here.
        if (file_->remote)
            file_->remote->finishWriting();
    }

    std::size_t write(const void* bytes, std::size_t count) override
    {
        return support::writeFile(file_, bytes, static_cast<std::uint32_t>(count));
    }

private:
    HostFile file_;
};

class ProcsStream : public ByteStreamRecord {
public:
    ProcsStream(const StreamProcs& procs, void* clientData)
        : procs_(procs)
        , clientData_(clientData)
    {
    }

    ~ProcsStream() override
    {
        if (procs_.destroy)
            procs_.destroy(clientData_);
    }

    // Asks the routine once only: some lose what they have when they are asked for a little more.
    std::size_t read(void* buffer, std::size_t count) override
    {
        return procs_.read(buffer, static_cast<std::uint32_t>(count), clientData_);
    }

private:
    StreamProcs procs_;
    void* clientData_;
};

class WriteProcStream : public ByteStreamRecord {
public:
    WriteProcStream(StreamWriteProc proc, void* clientData)
        : proc_(proc)
        , clientData_(clientData)
    {
    }

    std::size_t write(const void* bytes, std::size_t count) override
    {
        return proc_(bytes, static_cast<std::uint32_t>(count), clientData_);
    }

private:
    StreamWriteProc proc_;
    void* clientData_;
};

// One call moves at most 4 GB.
std::size_t byteCount(std::uint32_t elementSize, std::uint32_t count)
{
    // Widening elementSize first keeps a 64-bit product from wrapping: 0x10000 times 0x10000 is
    // cut to 0xFFFFFFFF and doesn't become 0.
    return std::min(
        std::size_t{elementSize} * count, std::size_t{std::numeric_limits<std::uint32_t>::max()});
}

}

std::string readToEnd(ByteStream stream)
{
    std::string content;
    char buffer[0x4000];
    while (const std::size_t part = stream->read(buffer, sizeof buffer))
        content.append(buffer, part);
    return content;
}

namespace support {

ByteStream openMemoryReadStream(const void* bytes, std::uint32_t length)
{
    // The bytes are copied, so the caller's memory may go at once. Null gives an empty stream,
    // whatever the length says.
    return new MemoryReadStream{
        bytes ? std::string{static_cast<const char*>(bytes), length} : std::string{}};
}

ByteStream openFileReadStream(HostFile file, std::int32_t)
{
    return file ? new FileReadStream{file} : nullptr;
}

ByteStream openFileWriteStream(HostFile file, std::int32_t)
{
    return file ? new FileWriteStream{file} : nullptr;
}

ByteStream newProcsStream(const StreamProcs* procs, void* clientData)
{
    // The size has to be checked before the record is copied below: a shorter one would be read
    // past its end.
    if (!procs || procs->size < sizeof(StreamProcs) || !procs->read)
        raiseError(errBadParameter);
    return new ProcsStream{*procs, clientData};
}

ByteStream openProcReadStream(StreamReadProc read, void* clientData)
{
    StreamProcs procs;
    procs.read = read;
    return newProcsStream(&procs, clientData);
}

ByteStream newWriteProcsStream(StreamWriteProc write, void* clientData)
{
    if (!write)
        raiseError(errBadParameter);
    return new WriteProcStream{write, clientData};
}

std::uint32_t readStream(
    void* buffer, std::uint32_t elementSize, std::uint32_t count, ByteStream stream)
{
    const std::size_t wanted = byteCount(elementSize, count);
    // Also keeps an element size of 0 away from the divisions below.
    if (wanted == 0)
        return 0;
    std::size_t done = stream->read(buffer, wanted);
    while (done % elementSize != 0) {
        // If 10 bytes came for elements of 4, 4 - 10 % 4 = 2 are missing, and with them the result
        // is 3. If the stream ends first, the result is 2, and the odd bytes lie in the buffer
        // uncounted.
        const std::size_t rest = elementSize - done % elementSize;
        const std::size_t part = stream->read(static_cast<char*>(buffer) + done, rest);
        if (part == 0)
            break;
        done += part;
    }
    return static_cast<std::uint32_t>(done / elementSize);
}

std::uint32_t writeStream(
    const void* bytes, std::uint32_t elementSize, std::uint32_t count, ByteStream stream)
{
    const std::size_t wanted = byteCount(elementSize, count);
    // A partly written element isn't counted, though its bytes have gone out.
    return wanted ? static_cast<std::uint32_t>(stream->write(bytes, wanted) / elementSize) : 0;
}

void closeStream(ByteStream stream)
{
    delete stream;
}

}

}
