#pragma once

#include <cstring>
#include <string_view>
#include <vector>

// Bytes on their way to and from a cipher. They may be a key, so they are wiped when they go.
class ByteBuffer {
public:
    ByteBuffer() = default;
    explicit ByteBuffer(std::string_view bytes)
        : bytes_(bytes.begin(), bytes.end())
    {
    }
    ByteBuffer(ByteBuffer&&) = default;
    ByteBuffer& operator=(ByteBuffer other) noexcept
    {
        bytes_.swap(other.bytes_);
        return *this;
    }
    ~ByteBuffer()
    {
        if (!isEmpty())
            explicit_bzero(bytes_.data(), bytes_.size());
    }

    bool isEmpty() const { return bytes_.empty(); }
    const char* data() const { return bytes_.data(); }
    std::size_t length() const { return bytes_.size(); }
    std::string_view view() const { return {data(), length()}; }

private:
    std::vector<char> bytes_;
};

// False when the buffer holds something already, and when the text is empty or no Base64.
bool DecodeBase64ToBuffer(std::string_view text, ByteBuffer& buffer);
