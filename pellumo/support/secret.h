#pragma once

#include <string>
#include <string_view>

namespace pellumo::support {

// Overwrites a text before its memory is used for others, and leaves it empty.
void wipe(std::string& text);

// A password that is wiped when it goes.
class Secret {
public:
    explicit Secret(std::string_view text)
        : text_{text}
    {
    }
    Secret(const Secret&) = default;
    Secret& operator=(const Secret& other)
    {
        wipe(text_);
        text_ = other.text_;
        return *this;
    }
    ~Secret() { wipe(text_); }

    const std::string& text() const { return text_; }

private:
    std::string text_;
};

}
