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
    // Below 0, 0 or above 0. The case of ASCII letters is ignored.
    int compareNoCase(const char* other) const;
    // The text in the character set of that name; in UTF-8 when there is none.
    std::string toEncodedArrayByName(const xqString& characterSet) const;
    xqString& append(const xqString& other)
    {
        text_ += other.text_;
        return *this;
    }

    friend bool operator==(const xqString&, const xqString&) = default;

private:
    std::string text_;
};
