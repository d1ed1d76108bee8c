#pragma once

#include <cstdio>
#include <memory>
#include <string>

namespace shaping {

// The path of a file.
class WRWideString {
public:
    using File = std::unique_ptr<std::FILE, int (*)(std::FILE*)>;

    WRWideString() = default;
    WRWideString(std::u32string_view codePoints)
        : codePoints_(codePoints)
    {
    }
    WRWideString(std::string_view bytes, int codePage);

    std::size_t length() const { return codePoints_.size(); }
    auto operator<=>(const WRWideString&) const = default;
    // Nothing ends with an empty text.
    bool endsWith(std::u32string_view suffix) const
    {
        return !suffix.empty() && codePoints_.ends_with(suffix);
    }
    std::string toUTF8() const; // empty when that fails
    File open(const char* mode) const; // null when that fails

private:
    std::u32string codePoints_;
};

}
