#pragma once

#include "forms/engine/base/xq_string.h"

#include <optional>
#include <utility>

// A text that a picture such as "999-99-9999" shows with literals between its characters. All
// locales show it alike.
class LcText {
public:
    explicit LcText(xqString value)
        : text_(std::move(value))
    {
    }
    // Reads the whole text by the body of a text picture. Nothing for a text or a picture that
    // doesn't fit.
    static std::optional<LcText> parse(const xqString& text, const xqString& picture);

    const xqString& getText() const { return text_; } // without the literals

    // Empty when the picture is malformed or wants other characters, fewer or more of them.
    xqString format(const xqString& picture) const;

private:
    xqString text_;
};

const xqString& GetTextPictureSymbols(); // the characters of text pictures
