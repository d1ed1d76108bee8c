#pragma once

#include "forms/package/zip/entry_data.h"

#include <cstdint>
#include <functional>
#include <iostream>
#include <memory>
#include <streambuf>

namespace pkg::zip {

class ZipPkgFile;

// One side of an entry's stream. Once closed, it throws at every use.
class ZipPkgStreamBuf : public std::streambuf {
public:
    virtual void close() = 0;

protected:
    pos_type seekoff(
        off_type offset, std::ios_base::seekdir from, std::ios_base::openmode) override;
    pos_type seekpos(pos_type position, std::ios_base::openmode) override;

    virtual std::uint64_t position() const = 0;
    virtual std::uint64_t size() const = 0;
    virtual void moveTo(std::uint64_t position) = 0;
};

// At least four bytes can be put back. To move in deflated data, all of it is first written to
// `makeTempFile()`.
class ZipPkgReadBuf final : public ZipPkgStreamBuf {
public:
    using TempFileMaker = std::function<std::shared_ptr<IPkgFSFile>()>;
    ZipPkgReadBuf(DataRange range, bool isDeflated, std::uint64_t size, TempFileMaker makeTempFile);
    void close() override { reader_.reset(); }

protected:
    int_type underflow() override;
    std::streamsize xsgetn(char* buffer, std::streamsize count) override;
    std::uint64_t position() const override;
    std::uint64_t size() const override { return size_; }
    void moveTo(std::uint64_t position) override;

private:
    std::size_t readOn(char* buffer, std::size_t count);
    void keepForPutBack(const char* end, std::size_t count);
    void inflateToTempFile();

    static constexpr std::size_t putBackSize = 4;
    std::unique_ptr<EntryDataReader> reader_; // null when closed
    std::uint64_t size_;
    TempFileMaker makeTempFile_;
    std::uint64_t readSoFar_ = 0;
    char buffer_[putBackSize + 4096];
};

// What was written, when the stream is closed.
struct WrittenData {
    std::uint64_t size = 0;
    std::uint64_t compressedSize = 0;
    std::uint32_t crc = 0;
};

// Every byte goes on at once. Data that isn't deflated can be overwritten.
class ZipPkgWriteBuf final : public ZipPkgStreamBuf {
public:
    // What the stream's owner does before the first byte and behind the last.
    struct Owner {
        std::function<void()> begin = [] {};
        std::function<void(const WrittenData&)> end;
        std::function<void()> giveUp = [] {}; // when the end isn't reached
    };
    ZipPkgWriteBuf(std::unique_ptr<EntryDataWriter> writer, Owner owner);
    void close() override;

protected:
    int_type overflow(int_type character) override;
    std::streamsize xsputn(const char* bytes, std::streamsize count) override;
    std::uint64_t position() const override { return position_; }
    std::uint64_t size() const override { return size_; }
    void moveTo(std::uint64_t position) override;

private:
    void write(const char* bytes, std::size_t count);
    std::uint32_t checksum() const;

    std::unique_ptr<EntryDataWriter> writer_; // null when closed
    Owner owner_;
    std::uint64_t position_ = 0;
    std::uint64_t size_ = 0;
    std::uint32_t crc_ = 0; // of what was written from start to end
    bool hasGaps_ = false; // or was overwritten
    bool hasFailed_ = false;
};

// The data of a file in a package. Unlike other streams, it lets exceptions of its buffer through.
class ZipPkgStream final : public std::iostream {
public:
    ZipPkgStream(std::unique_ptr<ZipPkgStreamBuf> buffer, std::shared_ptr<ZipPkgFile> file);
    ~ZipPkgStream() override;

    // What has been written belongs to the package only when this succeeds. A stream that is
    // destroyed is closed, but nobody hears of errors then.
    void close() { buffer_->close(); }
    const std::shared_ptr<ZipPkgFile>& file() const { return file_; }

private:
    std::shared_ptr<ZipPkgFile> file_;
    std::unique_ptr<ZipPkgStreamBuf> buffer_;
};

}
