#include "forms/engine/base/uuid.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "pellumo/api/ascii.h"

#include <algorithm>
#include <chrono>
#include <unistd.h>

namespace {

// A clock reading in steps of 100 nanoseconds, and what tells apart times that come twice.
struct UUIDTimestamp {
    std::uint64_t time;
    std::uint16_t sequence;
};

std::uint64_t readClock()
{
    constexpr std::uint64_t from1582To1970 = 0x01B21DD213814000;
    const auto sinceEpoch = std::chrono::system_clock::now().time_since_epoch();
    const auto microseconds = std::chrono::duration_cast<std::chrono::microseconds>(sinceEpoch);
    return static_cast<std::uint64_t>(microseconds.count()) * 10 + from1582To1970;
}

template <std::size_t size> std::array<std::uint8_t, size> randomBytes()
{
    std::array<std::uint8_t, size> bytes;
    GenerateRandomBytes(bytes);
    return bytes;
}

UUIDTimestamp GetUUIDTimestamp()
{
    constexpr std::uint16_t sequenceMask = 0x1FFF;
    static std::uint16_t sequence = [] {
        const auto bytes = randomBytes<2>();
        return static_cast<std::uint16_t>((bytes[0] << 8 | bytes[1]) & sequenceMask);
    }();
    static std::uint64_t lastReading = 0;
    static std::uint64_t counter = 0; // of identifiers within one reading: its last digit

    std::uint64_t reading = readClock();
    while (reading == lastReading && counter == 9)
        reading = readClock();
    if (reading < lastReading)
        sequence = (sequence + 1) & sequenceMask;
    counter = reading == lastReading ? counter + 1 : 0;
    lastReading = reading;
    return {reading + counter, sequence};
}

}

void GenerateRandomBytes(std::span<std::uint8_t> bytes)
{
    constexpr std::size_t largestRequest = 256;
    while (!bytes.empty()) {
        const auto part = bytes.first(std::min(bytes.size(), largestRequest));
        if (getentropy(part.data(), part.size()) != 0)
            ThrowEngineError(EngineError::internal);
        bytes = bytes.subspan(part.size());
    }
}

xqUUID xqUUID::fromTime()
{
    static const auto node = [] {
        auto bytes = randomBytes<6>();
        bytes[0] |= 0x80; // no network card has it
        return bytes;
    }();
    const auto [time, sequence] = GetUUIDTimestamp();
    xqUUID uuid;
    const int shifts[] = {24, 16, 8, 0, 40, 32, 56, 48};
    for (std::size_t i = 0; i < 8; ++i)
        uuid.bytes[i] = static_cast<std::uint8_t>(time >> shifts[i]);
    uuid.bytes[6] = (uuid.bytes[6] & 0x0F) | 0x10;
    uuid.bytes[8] = static_cast<std::uint8_t>(sequence >> 8 | 0x80);
    uuid.bytes[9] = static_cast<std::uint8_t>(sequence);
    std::ranges::copy(node, uuid.bytes.begin() + 10);
    return uuid;
}

xqUUID xqUUID::random()
{
    xqUUID uuid{randomBytes<16>()};
    uuid.bytes[6] = (uuid.bytes[6] & 0x0F) | 0x40;
    uuid.bytes[8] = (uuid.bytes[8] & 0x3F) | 0x80;
    return uuid;
}

xqString xqUUID::toString() const
{
    std::string text = toLowerHex({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    for (const std::size_t place : {8, 13, 18, 23})
        text.insert(place, 1, '-');
    return xqString(text);
}
