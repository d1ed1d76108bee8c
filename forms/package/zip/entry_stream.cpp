#include "forms/package/zip/entry_stream.h"

#include "forms/package/package_exception.h"

#include <zlib.h>

#include <algorithm>
#include <utility>

namespace pkg::zip {

ZipPkgStreamBuf::pos_type ZipPkgStreamBuf::seekoff(
    off_type offset, std::ios_base::seekdir from, std::ios_base::openmode mode)
{
    const std::uint64_t base = from == std::ios_base::beg ? 0
        : from == std::ios_base::cur                      ? position()
                                                          : size();
    off_type target = 0;
    return seekpos(__builtin_add_overflow(base, offset, &target) ? off_type(-1) : target, mode);
}

ZipPkgStreamBuf::pos_type ZipPkgStreamBuf::seekpos(pos_type target, std::ios_base::openmode)
{
    if (off_type(target) < 0)
        return pos_type(off_type(-1));
    if (const auto position = static_cast<std::uint64_t>(off_type(target));
        position != this->position())
        moveTo(position);
    return target;
}

ZipPkgReadBuf::ZipPkgReadBuf(
    DataRange range, bool isDeflated, std::uint64_t size, TempFileMaker makeTempFile)
    : reader_(std::make_unique<EntryDataReader>(std::move(range), isDeflated))
    , size_(size)
    , makeTempFile_(std::move(makeTempFile))
{
}

std::uint64_t ZipPkgReadBuf::position() const
{
    return readSoFar_ - static_cast<std::uint64_t>(egptr() - gptr());
}

std::size_t ZipPkgReadBuf::readOn(char* buffer, std::size_t count)
{
    if (!reader_)
        throw PackageException(PackageError::illegalState);
    const std::size_t got = reader_->read(buffer, count);
    readSoFar_ += got;
    return got;
}

// Leaves an empty get area behind the last of the `count` bytes that end there.
void ZipPkgReadBuf::keepForPutBack(const char* end, std::size_t count)
{
    char* const start = buffer_ + putBackSize;
    const std::size_t kept = std::min(count, putBackSize);
    std::copy(end - kept, end, start - kept);
    setg(start - kept, start, start);
}

ZipPkgReadBuf::int_type ZipPkgReadBuf::underflow()
{
    if (gptr() == egptr()) {
        keepForPutBack(gptr(), static_cast<std::size_t>(gptr() - eback()));
        setg(eback(), gptr(), gptr() + readOn(gptr(), sizeof buffer_ - putBackSize));
    }
    return gptr() == egptr() ? traits_type::eof() : traits_type::to_int_type(*gptr());
}

std::streamsize ZipPkgReadBuf::xsgetn(char* buffer, std::streamsize count)
{
    const std::streamsize buffered = std::min<std::streamsize>(count, egptr() - gptr());
    std::copy_n(gptr(), buffered, buffer);
    gbump(static_cast<int>(buffered));
    std::streamsize done = buffered;
    while (done < count) {
        const std::size_t got = readOn(buffer + done, static_cast<std::size_t>(count - done));
        if (got == 0)
            break;
        done += static_cast<std::streamsize>(got);
    }
    if (done > buffered)
        keepForPutBack(buffer + done, static_cast<std::size_t>(done));
    return done;
}

void ZipPkgReadBuf::moveTo(std::uint64_t position)
{
    if (!reader_)
        throw PackageException(PackageError::illegalState);
    if (reader_->isDeflated())
        inflateToTempFile();
    reader_->seek(position);
    readSoFar_ = position;
    setg(nullptr, nullptr, nullptr);
}

void ZipPkgReadBuf::inflateToTempFile()
{
    EntryDataReader whole(reader_->range(), true);
    EntryDataWriter copy(makeTempFile_(), 0, false);
    char piece[16384];
    while (const std::size_t count = whole.read(piece, sizeof piece))
        copy.write(piece, count);
    reader_ = std::make_unique<EntryDataReader>(copy.range(), false);
    size_ = copy.range().end;
}

ZipPkgWriteBuf::ZipPkgWriteBuf(std::unique_ptr<EntryDataWriter> writer, Owner owner)
    : writer_(std::move(writer))
    , owner_(std::move(owner))
{
}

ZipPkgWriteBuf::int_type ZipPkgWriteBuf::overflow(int_type character)
{
    if (traits_type::eq_int_type(character, traits_type::eof()))
        return traits_type::not_eof(character);
    const char byte = traits_type::to_char_type(character);
    write(&byte, 1);
    return character;
}

std::streamsize ZipPkgWriteBuf::xsputn(const char* bytes, std::streamsize count)
{
    write(bytes, static_cast<std::size_t>(count));
    return count;
}

void ZipPkgWriteBuf::write(const char* bytes, std::size_t count)
{
    if (!writer_ || hasFailed_)
        throw PackageException(PackageError::illegalState);
    if (count == 0)
        return;
    hasFailed_ = true;
    if (size_ == 0)
        owner_.begin();
    writer_->write(bytes, count);
    hasFailed_ = false;
    if (position_ == size_ && !hasGaps_)
        crc_ = static_cast<std::uint32_t>(
            crc32_z(crc_, reinterpret_cast<const Bytef*>(bytes), count));
    else
        hasGaps_ = true;
    position_ += count;
    size_ = std::max(size_, position_);
}

void ZipPkgWriteBuf::moveTo(std::uint64_t position)
{
    if (!writer_)
        throw PackageException(PackageError::illegalState);
    if (writer_->deflates() || !writer_->range().file->isSeekable())
        throw PackageException(PackageError::unsupported);
    writer_->seek(position);
    position_ = position;
}

// Overwritten data is read again. The file itself may be open for writing only.
std::uint32_t ZipPkgWriteBuf::checksum() const
{
    if (!hasGaps_)
        return crc_;
    DataRange range = writer_->range();
    range.file = reopenForReading(*range.file);
    return checksumOf(range);
}

void ZipPkgWriteBuf::close()
{
    if (!writer_)
        return;
    try {
        if (hasFailed_)
            throw PackageException(PackageError::closingFailed);
        writer_->finish();
        const DataRange& range = writer_->range();
        const WrittenData written{size_, range.end - range.start, checksum()};
        writer_.reset();
        owner_.end(written);
    } catch (...) {
        writer_.reset();
        owner_.giveUp();
        throw;
    }
}

ZipPkgStream::ZipPkgStream(
    std::unique_ptr<ZipPkgStreamBuf> buffer, std::shared_ptr<ZipPkgFile> file)
    : std::iostream(buffer.get())
    , file_(std::move(file))
    , buffer_(std::move(buffer))
{
    exceptions(badbit);
}

ZipPkgStream::~ZipPkgStream()
{
    try {
        close();
    } catch (...) {
    }
}

}
