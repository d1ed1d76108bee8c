#pragma once

#include "forms/host/values/host_allocator.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace ASUtil {

// Bytes to read, wherever they come from. A source that turns out to have none may throw
// SimpleException emptySource.
class IConstMem {
public:
    virtual ~IConstMem() = default;
    virtual const std::uint8_t* data() const = 0;
    virtual std::uint32_t size() const = 0;
};

// A byte buffer that is cheap to copy: copies and sub-ranges share their bytes until one of them is
// written. When there is no memory it throws SimpleException outOfMemory and stays as it was.
class CMemBlob final : public IConstMem {
public:
    static constexpr std::uint32_t all = 0xFFFFFFFF;

    CMemBlob() = default;
    CMemBlob(const void* bytes, std::uint32_t length) { assign(bytes, length); }

    // Two hexadecimal digits a byte; other characters are skipped, and a last digit alone is the
    // high half of its byte. Throws SimpleException invalidHexText when the source fails.
    static CMemBlob fromHexText(const IConstMem& source);

    const std::uint8_t* data() const override
    {
        return bytes_ ? bytes_->data() + offset_ : nullptr;
    }
    std::uint32_t size() const override { return size_; }
    // For writing; blobs that shared the bytes keep them as they were.
    std::uint8_t* mutableData();

    // Copies the part of the bytes that starts at `start`; less than `count` when there is no more.
    void assign(const void* bytes, std::uint32_t length, std::uint32_t start = 0,
        std::uint32_t count = all);
    // Shares that part of another blob.
    void assignRange(const CMemBlob& other, std::uint32_t start, std::uint32_t count);
    void append(const void* bytes, std::uint32_t length);
    // New bytes have no particular value.
    void resize(std::uint32_t newSize);
    void clear() { *this = {}; }

private:
    using Bytes = std::vector<std::uint8_t, HostAllocator<std::uint8_t>>;

    std::shared_ptr<Bytes> bytes_;
    std::uint32_t offset_ = 0;
    std::uint32_t size_ = 0;
};

}
