/*
 * Reads and writes the data of one entry, either as it is or through zlib. Both classes keep their
 * own position in the file and seek to it before each access where the file can, so others may
 * move the file's position in between. Compressed data goes through readStored and writeStored as
 * well, which do the access to the file. A writer needs finish after the last write, or the end of
 * the compressed data is missing.
 */
#include "forms/package/zip/entry_data.h"

#include "forms/package/package_exception.h"
#include "forms/package/zip/record_io.h"

#include <zlib.h>

#include <algorithm>
#include <utility>

namespace pkg::zip {
namespace {

constexpr std::size_t largestPiece = 1 << 30; // zlib and files count in 32 bits
constexpr int rawData = -MAX_WBITS; // without zlib's own header

}

void EntryDataReader::EndInflate::operator()(z_stream_s* stream) const
{
    inflateEnd(stream);
    delete stream;
}

EntryDataReader::EntryDataReader(DataRange range, bool isDeflated)
    : range_(std::move(range))
    , position_(range_.start)
{
    if (!isDeflated)
        return;
    // The parentheses set all members to zero, which makes zlib use its own allocators and lets
    // EndInflate run on a stream whose start failed.
    inflater_.reset(new z_stream());
    if (inflateInit2(inflater_.get(), rawData) != Z_OK)
        throw PackageException(PackageError::inflateFailed);
}

std::size_t EntryDataReader::read(char* buffer, std::size_t count)
{
    return inflater_ ? inflate(buffer, std::min(count, largestPiece)) : readStored(buffer, count);
}

void EntryDataReader::seek(std::uint64_t position)
{
    // Positions count from the start of the range and stop at its end: with a range from 100 to
    // 150, 80 gives 150. Were it larger, the subtraction in readStored would wrap.
    position_ = range_.start + std::min(position, range_.end - range_.start);
}

std::uint32_t EntryDataReader::readStored(void* buffer, std::size_t count)
{
    const auto wanted = static_cast<std::uint32_t>(
        std::min<std::uint64_t>(std::min(count, largestPiece), range_.end - position_));
    if (wanted == 0)
        return 0;
    seekIfPossible(*range_.file, position_);
    if (range_.file->read(buffer, wanted) < wanted) // somebody cut the file
        throw PackageException(PackageError::inflateFailed);
    position_ += wanted;
    return wanted;
}

std::size_t EntryDataReader::inflate(char* buffer, std::size_t count)
{
    z_stream& stream = *inflater_;
    stream.next_out = reinterpret_cast<Bytef*>(buffer);
    stream.avail_out = static_cast<uInt>(count);
    while (stream.avail_out > 0 && !isAtEnd_) {
        if (stream.avail_in == 0) {
            stream.next_in = input_.data();
            stream.avail_in = readStored(input_.data(), input_.size());
        }
        // When the data ends too early, there is no input left and zlib reports Z_BUF_ERROR, which
        // throws below instead of looping forever.
        const int result = ::inflate(&stream, Z_NO_FLUSH);
        if (result != Z_OK && result != Z_STREAM_END)
            throw PackageException(PackageError::inflateFailed);
        isAtEnd_ = result == Z_STREAM_END;
    }
    return count - stream.avail_out;
}

void EntryDataWriter::EndDeflate::operator()(z_stream_s* stream) const
{
    deflateEnd(stream);
    delete stream;
}

EntryDataWriter::EntryDataWriter(
    std::shared_ptr<IPkgFSFile> file, std::uint64_t start, bool deflates)
    : range_{std::move(file), start, start}
    , position_(start)
{
    constexpr int memoryLevel = 9;
    if (!deflates)
        return;
    deflater_.reset(new z_stream());
    if (deflateInit2(deflater_.get(), Z_DEFAULT_COMPRESSION, Z_DEFLATED, rawData, memoryLevel,
            Z_DEFAULT_STRATEGY)
        != Z_OK)
        throw PackageException(PackageError::compressionFailed);
}

void EntryDataWriter::write(const char* bytes, std::size_t count)
{
    for (; count > 0;) {
        const std::size_t piece = std::min(count, largestPiece);
        if (deflater_) {
            deflater_->next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes));
            deflater_->avail_in = static_cast<uInt>(piece);
            deflate(Z_NO_FLUSH);
        } else {
            writeStored(bytes, piece);
        }
        bytes += piece;
        count -= piece;
    }
}

void EntryDataWriter::finish()
{
    // An entry without content stays without bytes; zlib would write an end mark for it.
    if (deflater_ && deflater_->total_in > 0)
        deflate(Z_FINISH);
}

void EntryDataWriter::seek(std::uint64_t position)
{
    position_ = range_.start + position;
}

void EntryDataWriter::writeStored(const void* bytes, std::size_t count)
{
    if (count == 0)
        return;
    seekIfPossible(*range_.file, position_);
    range_.file->write(bytes, static_cast<std::uint32_t>(count));
    position_ += count;
    // The end only grows: after 50 bytes from 100 on, going back to 10 and writing 4 bytes leaves
    // it at 150.
    range_.end = std::max(range_.end, position_);
}

void EntryDataWriter::deflate(int flush)
{
    int result = Z_OK;
    do {
        deflater_->next_out = output_.data();
        deflater_->avail_out = static_cast<uInt>(output_.size());
        result = ::deflate(deflater_.get(), flush);
        // Z_BUF_ERROR is no failure here: it comes when the output was exactly full before and
        // nothing is left to write.
        if (result == Z_STREAM_ERROR)
            throw PackageException(PackageError::deflateFailed);
        writeStored(output_.data(), output_.size() - deflater_->avail_out);
    } while (deflater_->avail_out == 0);
}

std::uint32_t checksumOf(const DataRange& range)
{
    // Reads without inflating, so the checksum is that of the bytes as they stand in the file.
    EntryDataReader reader(range, false);
    char piece[16384];
    uLong crc = 0;
    while (const std::size_t count = reader.read(piece, sizeof piece))
        crc = crc32(crc, reinterpret_cast<const Bytef*>(piece), static_cast<uInt>(count));
    return static_cast<std::uint32_t>(crc);
}

}
