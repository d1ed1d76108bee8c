/*
 * Keeps streams in memory, one kind that grows and one that reads given bytes. Both share the
 * position and its limits in MemoryImpl and differ in content, writing and resizing. The classes
 * at the end put the usual stream on top; getData flushes that stream before it looks at the
 * source.
 */
#include "forms/engine/base/io/memory_stream.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"

#include <algorithm>
#include <cstdlib>
#include <memory>

namespace {

// Positions are never outside the content.
class MemoryImpl : public xqStreamFileImpl {
public:
    std::size_t read(char* buffer, std::size_t size) override
    {
        // copy throws when the position is behind the end, which the rule above prevents.
        const std::size_t count = content().copy(buffer, size, position_);
        position_ += count;
        return count;
    }
    bool isAtEnd() override { return position_ == content().size(); }
    void flush() override { }
    std::int64_t tell() override { return static_cast<std::int64_t>(position_); }
    void seek(const xqStreamPos& position) override
    {
        position_ = std::min(offsetOf(position), content().size());
    }

protected:
    std::size_t offsetOf(const xqStreamPos& position) const
    {
        using Origin = xqStreamPos::Origin;
        const std::size_t start = position.origin == Origin::current ? position_
            : position.origin == Origin::end                         ? content().size()
                                                                     : 0;
        // Signed, so a step back past the start ends at 0: from 3 by -5 is -2, which becomes 0.
        const std::int64_t offset = static_cast<std::int64_t>(start) + position.offset;
        return static_cast<std::size_t>(std::max<std::int64_t>(offset, 0));
    }

    std::size_t position_ = 0;
};

class xqMemoryStreamFileImpl final : public MemoryImpl {
public:
    Kind getKind() const override { return Kind::memory; }
    std::string_view content() const override { return {data_.get(), size_}; }
    void write(std::string_view bytes) override
    {
        reserve(position_ + bytes.size());
        bytes.copy(data_.get() + position_, bytes.size());
        position_ += bytes.size();
        // Writing in the middle overwrites: 2 bytes at position 1 of 5 leave the size at 5.
        size_ = std::max(size_, position_);
    }
    void setSize(const xqStreamPos& size) override
    {
        const std::size_t newSize = offsetOf(size);
        reserve(newSize);
        // realloc leaves added bytes unset, and shrinking leaves old ones behind, so growth is
        // filled with zeros.
        if (newSize > size_)
            std::fill_n(data_.get() + size_, newSize - size_, '\0');
        size_ = newSize;
        position_ = std::min(position_, size_);
    }

private:
    struct Free {
        void operator()(char* bytes) const { std::free(bytes); }
    };

    // The system moves large blocks without copying them, which no container asks it to.
    void reserve(std::size_t size)
    {
        if (size <= capacity_)
            return;
        // Doubling keeps many small writes from moving the block each time: from 100, a need of
        // 101 gives 200 and a need of 500 gives 500.
        const std::size_t capacity = std::max(size, 2 * capacity_);
        auto* data = static_cast<char*>(std::realloc(data_.get(), capacity));
        if (!data)
            throw xqExMemory();
        // realloc has already dealt with the old block, so data_ must let go of it without freeing
        // it. After a failure it still owns the unchanged block.
        static_cast<void>(data_.release());
        data_.reset(data);
        capacity_ = capacity;
    }

    std::unique_ptr<char, Free> data_;
    std::size_t size_ = 0;
    std::size_t capacity_ = 0;
};

class xqFixedMemoryStreamImpl final : public MemoryImpl {
public:
    explicit xqFixedMemoryStreamImpl(std::string_view bytes)
        : bytes_(bytes)
    {
    }
    Kind getKind() const override { return Kind::fixedMemory; }
    std::string_view content() const override { return bytes_; }
    void write(std::string_view) override { ThrowEngineError(EngineError::fileIsReadOnly); }
    void setSize(const xqStreamPos&) override { }

private:
    // Only a view: the caller's bytes have to outlive the stream.
    std::string_view bytes_;
};

}

xqMemoryStreamFile::xqMemoryStreamFile()
    : xqStreamFile(
        std::make_unique<xqMemoryStreamFileImpl>(), {.access = xqStreamOpenMode::Access::readWrite})
{
}

std::string_view xqMemoryStreamFile::getData()
{
    flush();
    // The view is good only until a later write makes the block grow.
    return source().content();
}

xqString xqMemoryStreamFile::getText()
{
    if (!getCharConverter())
        return xqString(getData());
    // Converting reads the stream itself from the start, so the caller's position is put back
    // afterwards.
    const std::int64_t position = tell();
    xqString text;
    seek(0);
    readAllText(text);
    seek(position);
    return text;
}

xqFixedMemoryStreamFile::xqFixedMemoryStreamFile(std::string_view bytes)
    : xqStreamFile(std::make_unique<xqFixedMemoryStreamImpl>(bytes), {})
{
}
