#pragma once

#include "forms/host/files/path.h"
#include "forms/host/values/mem_blob.h"
#include "pellumo/api/types.h"

#include <string_view>

namespace CAS {

// An open host file, closed with its holder. What fails raises a host error.
class File {
public:
    File() = default;
    File(File&& other) noexcept;
    File& operator=(File&& other) noexcept;
    ~File() { close(); }

    // `mode` is a sum of FileOpenMode. Raises a host error, or returns true.
    bool open(const Path& path, int mode);
    void close();
    HostFile handle() const { return file_; }

    std::uint32_t size() const;
    std::uint32_t position() const;
    void seek(std::uint32_t position);
    std::uint32_t read(void* buffer, std::uint32_t count); // how many bytes came
    std::uint32_t write(const void* buffer, std::uint32_t count); // how many bytes went
    ByteStream openReadStream(std::int32_t flags = 0); // for the caller to close

    // Puts the line and one line feed at the end of the file. How many bytes that were.
    std::uint32_t appendLine(std::string_view line);

    // The whole file; raises a host error when it is longer than allowed.
    static ASUtil::CMemBlob readAll(const Path& path, std::uint32_t maxSize);
    // Makes the second file a copy of the first. False when not everything could be written.
    static bool copyContents(File& source, File& destination);

private:
    HostFile file_ = nullptr;
};

}
