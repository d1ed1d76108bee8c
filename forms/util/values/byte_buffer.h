#pragma once

#include <string>
#include <string_view>

// Gathers text of at most 65,535 bytes.
class ByteBuffer {
public:
    // False when not all of it had room.
    bool appendString(std::string_view s)
    {
        bytes_.append(s.substr(0, maxSize - bytes_.size()));
        return bytes_.size() < maxSize;
    }
    std::string_view bytes() const { return bytes_; }

private:
    static constexpr std::size_t maxSize = 65535;
    std::string bytes_;
};
