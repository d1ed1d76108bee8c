#pragma once

#include "forms/package/zip/file_system.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>

struct z_stream_s;

namespace pkg::zip {

// Where the data of an entry lies.
struct DataRange {
    std::shared_ptr<IPkgFSFile> file;
    std::uint64_t start = 0;
    std::uint64_t end = 0;
};

// Reads what lies there, inflated if it is deflated. Others may move the file's position meanwhile.
class EntryDataReader {
public:
    EntryDataReader(DataRange range, bool isDeflated);
    EntryDataReader(const EntryDataReader&) = delete;

    // How many bytes came; 0 only at the end. Damaged data throws.
    std::size_t read(char* buffer, std::size_t count);
    bool isDeflated() const { return inflater_ != nullptr; }
    void seek(std::uint64_t position); // only of data that isn't deflated
    const DataRange& range() const { return range_; }

private:
    std::uint32_t readStored(void* buffer, std::size_t count);
    std::size_t inflate(char* buffer, std::size_t count);

    struct EndInflate {
        void operator()(z_stream_s* stream) const;
    };
    DataRange range_;
    std::uint64_t position_; // in the file
    std::unique_ptr<z_stream_s, EndInflate> inflater_;
    bool isAtEnd_ = false;
    std::array<unsigned char, 4096> input_;
};

class EntryDataWriter {
public:
    EntryDataWriter(std::shared_ptr<IPkgFSFile> file, std::uint64_t start, bool deflates);
    EntryDataWriter(const EntryDataWriter&) = delete;

    void write(const char* bytes, std::size_t count);
    void finish();
    bool deflates() const { return deflater_ != nullptr; }
    void seek(std::uint64_t position); // only of data that isn't deflated
    const DataRange& range() const { return range_; } // what has been written

private:
    void writeStored(const void* bytes, std::size_t count);
    void deflate(int flush); // what the deflater has been given

    struct EndDeflate {
        void operator()(z_stream_s* stream) const;
    };
    DataRange range_;
    std::uint64_t position_; // in the file
    std::unique_ptr<z_stream_s, EndDeflate> deflater_;
    std::array<unsigned char, 4096> output_;
};

// The CRC-32 of the bytes as they lie there.
std::uint32_t checksumOf(const DataRange& range);

}
