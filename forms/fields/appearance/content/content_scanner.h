#pragma once

#include <cstddef>
#include <string_view>

// Steps through page content and says where each token stands, so that a part of it can be replaced
// and the rest stays byte for byte. Malformed content ends the last token at its end.
class ContentScanner {
public:
    explicit ContentScanner(std::string_view content, std::size_t start = 0)
        : content_(content)
        , end_(start)
    {
    }

    bool next(); // false at the end
    // A name with its slash, a number, an operator, a whole string, one bracket, or the data of an
    // inline image.
    std::string_view token() const { return content_.substr(start_, end_ - start_); }
    std::size_t start() const { return start_; }
    std::size_t end() const { return end_; }

private:
    void skipString();
    void skipImageData();

    std::string_view content_;
    std::size_t start_ = 0;
    std::size_t end_ = 0;
    bool afterImageHeader_ = false;
};
