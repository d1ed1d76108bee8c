#pragma once

#include <string>
#include <string_view>

// The text of the forms engine, in UTF-8. An empty text equals a null one.
class xqString {
public:
    xqString() = default;
    xqString(const char* text)
        : text_(text ? text : "")
    {
    }
    explicit xqString(std::string_view text)
        : text_(text)
    {
    }

    const char* c_str() const { return text_.c_str(); }
    std::string_view view() const { return text_; }
    std::size_t length() const { return text_.size(); } // in bytes
    bool isEmpty() const { return text_.empty(); }
    xqString& append(const xqString& other)
    {
        text_ += other.text_;
        return *this;
    }

    friend bool operator==(const xqString&, const xqString&) = default;

private:
    std::string text_;
};
