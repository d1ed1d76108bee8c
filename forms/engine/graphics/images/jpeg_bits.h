#pragma once

#include "forms/engine/base/exceptions.h"
#include "forms/engine/graphics/images/image_error_ids.h"

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>

// The bytes of a JPEG file. Whoever wants more than there are gets message
// ImageError::jpegEndsEarly.
class JpegBytes {
public:
    explicit JpegBytes(std::span<const std::uint8_t> bytes)
        : rest_(bytes)
    {
    }

    std::size_t size() const { return rest_.size(); }
    std::span<const std::uint8_t> rest() const { return rest_; }

    std::uint8_t readByte() { return readBytes(1)[0]; }
    std::uint16_t readNumber()
    {
        const auto bytes = readBytes(2);
        return static_cast<std::uint16_t>(bytes[0] << 8 | bytes[1]);
    }
    std::span<const std::uint8_t> readBytes(std::size_t count)
    {
        if (count > rest_.size())
            ThrowEngineError(ImageError::jpegEndsEarly);
        const auto bytes = rest_.first(count);
        rest_ = rest_.subspan(count);
        return bytes;
    }

private:
    std::span<const std::uint8_t> rest_;
};

// Reads the bits of a scan, most significant first, ahead of what is asked for. The file goes on
// where the bits ended after finish alone.
class JpegBitReader {
public:
    explicit JpegBitReader(JpegBytes& file)
        : file_(file)
    {
        start();
    }

    // From the next byte of the file on.
    void start()
    {
        start_ = next_ = file_.rest().data();
        end_ = start_ + file_.size();
        bits_ = 0;
        count_ = 0;
    }
    // Drops the rest of the last byte.
    void finish()
    {
        for (; count_ >= 8; count_ -= 8)
            next_ -= next_ - start_ >= 2 && next_[-1] == 0 && next_[-2] == 0xFF ? 2 : 1;
        file_.readBytes(static_cast<std::size_t>(next_ - start_));
        start();
    }

    // Looks ahead, after which 32 bits can be peeked at and taken. Beyond the end they are 0, and
    // taking them raises an error.
    void fill()
    {
        if (count_ < 32)
            readAhead();
    }
    std::uint32_t peek(int count) const
    {
        return static_cast<std::uint32_t>(bits_ >> (64 - count));
    }
    void take(int count)
    {
        if (count > count_) [[unlikely]]
            raiseEnd(next_, end_);
        bits_ <<= count;
        count_ -= count;
    }
    std::uint32_t readBits(int count) // 0 to 16
    {
        if (count == 0)
            return 0;
        fill();
        const std::uint32_t value = peek(count);
        take(count);
        return value;
    }
    // A number of that many bits, 0 to 15, of which the lower half stands for negative ones. After
    // fill.
    std::int32_t receive(int size)
    {
        // Without a branch: the sign is as good as random.
        const auto isNegative = static_cast<std::int32_t>(~bits_ >> 63);
        const auto value = static_cast<std::int32_t>(bits_ >> 1 >> (63 - size));
        take(size);
        return value + (-isNegative & (1 - (1 << size)));
    }

private:
    void readAhead()
    {
        if (end_ - next_ >= 8) {
            std::uint64_t bytes;
            std::memcpy(&bytes, next_, 8);
            constexpr std::uint64_t ones = 0x0101010101010101, highBits = ones << 7;
            if ((bytes & (~bytes - ones) & highBits) == 0) { // none is 0xFF
                if constexpr (std::endian::native == std::endian::little)
                    bytes = __builtin_bswap64(bytes);
                const int added = (63 - count_) / 8;
                bits_ |= bytes >> count_;
                next_ += added;
                count_ += 8 * added;
                return;
            }
        }
        while (count_ <= 56 && next_ != end_) {
            const std::uint64_t byte = *next_;
            if (byte == 0xFF) {
                if (end_ - next_ < 2 || next_[1] != 0)
                    return;
                ++next_;
            }
            ++next_;
            bits_ |= byte << (56 - count_);
            count_ += 8;
        }
    }
    [[noreturn]] static void raiseEnd(const std::uint8_t* next, const std::uint8_t* end)
    {
        constexpr std::uint8_t heightMarker = 0xDC;
        if (end - next < 2)
            ThrowEngineError(ImageError::jpegEndsEarly);
        ThrowEngineError(
            next[1] == heightMarker ? ImageError::heightAfterData : ImageError::unexpectedMarker);
    }

    JpegBytes& file_;
    const std::uint8_t* start_;
    const std::uint8_t* next_;
    const std::uint8_t* end_;
    std::uint64_t bits_; // those read ahead, from the highest on
    int count_; // of them
};
