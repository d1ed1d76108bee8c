#include "forms/host/files/file.h"

#include "forms/host/tables/host_calls.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"

#include <utility>

namespace CAS {

File::File(File&& other) noexcept
    : file_(std::exchange(other.file_, nullptr))
{
}

File& File::operator=(File&& other) noexcept
{
    std::swap(file_, other.file_);
    return *this;
}

bool File::open(const Path& path, int mode)
{
    close();
    const std::int32_t error = PeluSupport.openFile(
        path.fileSystem(), path.handle(), static_cast<std::uint16_t>(mode), &file_);
    if (error != 0 && !file_)
        raiseHostError((error & 0xFFFF) | errFile);
    return true;
}

void File::close()
{
    if (HostFile file = std::exchange(file_, nullptr))
        PeluSupport.closeFile(file);
}

std::uint32_t File::size() const
{
    return PeluSupport.getFileSize(file_);
}

std::uint32_t File::position() const
{
    return PeluSupport.getFilePosition(file_);
}

void File::seek(std::uint32_t position)
{
    if (position > size())
        raiseHostError(errFilePosition);
    PeluSupport.setFilePosition(file_, position);
}

std::uint32_t File::read(void* buffer, std::uint32_t count)
{
    return PeluSupport.readFile(file_, buffer, count);
}

std::uint32_t File::write(const void* buffer, std::uint32_t count)
{
    return PeluSupport.writeFile(file_, buffer, count);
}

ByteStream File::openReadStream(std::int32_t flags)
{
    return PeluSupport.openFileReadStream(file_, flags);
}

std::uint32_t File::appendLine(std::string_view line)
{
    while (!line.empty() && (line.back() == '\r' || line.back() == '\n'))
        line.remove_suffix(1);
    seek(size());
    const std::uint32_t written = write(line.data(), static_cast<std::uint32_t>(line.size()));
    return written + write("\n", 1);
}

ASUtil::CMemBlob File::readAll(const Path& path, std::uint32_t maxSize)
{
    File file;
    file.open(path, fileOpenRead);
    const std::uint32_t size = file.size();
    if (size > maxSize)
        raiseHostError(errFileTooLarge);
    ASUtil::CMemBlob content;
    content.resize(size);
    if (file.read(content.mutableData(), size) < size)
        raiseHostError(errFileRead);
    return content;
}

bool File::copyContents(File& source, File& destination)
{
    if (!source.file_ || !destination.file_)
        return false;
    source.seek(0);
    destination.seek(0);
    PeluSupport.setFileSize(destination.file_, 0);
    char block[16384];
    std::uint32_t count = 0;
    do {
        count = source.read(block, sizeof block);
        if (destination.write(block, count) < count)
            return false;
    } while (count == sizeof block);
    return source.size() == destination.size();
}

}
