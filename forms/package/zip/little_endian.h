#pragma once

#include <bit>
#include <concepts>
#include <cstring>
#include <string>
#include <string_view>

namespace pkg::zip {

static_assert(std::endian::native == std::endian::little, "numbers are copied as they are");

template <std::integral Number> void append(std::string& bytes, Number value)
{
    bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
}

// Takes the numbers of a record one by one. The record must have them all.
class NumberReader {
public:
    explicit NumberReader(std::string_view bytes)
        : bytes_(bytes)
    {
    }
    template <std::integral Number> Number next()
    {
        Number value;
        std::memcpy(&value, bytes_.data(), sizeof value);
        bytes_.remove_prefix(sizeof value);
        return value;
    }
    template <std::integral Number> void next(Number& value) { value = next<Number>(); }
    std::string_view rest() const { return bytes_; }

private:
    std::string_view bytes_;
};

}
