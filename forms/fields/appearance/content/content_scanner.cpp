/*
 * Splits page content into tokens without changing it: next moves start_ and end_ to the next
 * token, past blanks and comments. After an ID operator the following call returns the image data
 * as one token, which afterImageHeader_ remembers between the calls.
 */
#include "forms/fields/appearance/content/content_scanner.h"

#include <algorithm>

namespace {

// The length is given because the leading zero byte would otherwise end the text.
constexpr std::string_view blanks{"\0\t\n\f\r ", 6};
constexpr std::string_view delimiters{"\0\t\n\f\r ()<>[]{}/%", 16};

}

bool ContentScanner::next()
{
    if (afterImageHeader_) {
        skipImageData();
        return true;
    }
    start_ = end_;
    for (;;) {
        start_ = std::min(content_.find_first_not_of(blanks, start_), content_.size());
        if (start_ == content_.size() || content_[start_] != '%')
            break;
        start_ = std::min(content_.find_first_of("\r\n", start_), content_.size());
    }
    end_ = start_;
    if (start_ == content_.size())
        return false;

    const char first = content_[start_];
    const auto endAt = [&](std::size_t end) { end_ = std::min(end, content_.size()); };
    if (first == '(') {
        skipString();
    } else if (content_.substr(start_, 2) == "<<" || content_.substr(start_, 2) == ">>") {
        end_ += 2;
    } else if (first == '<') {
        const std::size_t close = content_.find('>', start_);
        endAt(close == content_.npos ? close : close + 1);
    } else if (first != '/' && delimiters.find(first) != delimiters.npos) {
        ++end_;
    } else {
        // The search starts one further on, or a name would end at its own slash.
        endAt(content_.find_first_of(delimiters, start_ + 1));
    }
    afterImageHeader_ = token() == "ID";
    return true;
}

void ContentScanner::skipString()
{
    int depth = 0;
    do {
        const char c = content_[end_++];
        // The escaped character is stepped over, so (a\)b) stays one string.
        if (c == '\\')
            end_ = std::min(end_ + 1, content_.size());
        else if (c == '(')
            ++depth;
        else if (c == ')')
            --depth;
    } while (depth > 0 && end_ < content_.size());
}

void ContentScanner::skipImageData()
{
    afterImageHeader_ = false;
    start_ = end_;
    const auto isBlank = [&](std::size_t at) {
        return at >= content_.size() || blanks.find(content_[at]) != blanks.npos;
    };
    // Image bytes may contain EI by chance, so it has to stand between blanks. The token ends
    // before it, and EI comes as the next token.
    do
        end_ = content_.find("EI", end_ + 1);
    while (end_ != content_.npos && !(isBlank(end_ - 1) && isBlank(end_ + 2)));
    end_ = std::min(end_, content_.size());
}
