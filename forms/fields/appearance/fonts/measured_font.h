#pragma once

#include "forms/fields/appearance/fonts/font_text_encoding.h"

#include <array>
#include <memory>
#include <unordered_map>

struct FontMeasurer;

// A font of a document, read for encoding and measuring text in it. Fields share few fonts and are
// many, so each is read once and kept until its document closes.
class MeasuredFont {
public:
    // Lent until the next call. Without a font every character is 1 wide.
    static const MeasuredFont& get(PDFont font);

    explicit MeasuredFont(PDFont font);
    ~MeasuredFont();
    MeasuredFont(const MeasuredFont&) = delete;
    MeasuredFont& operator=(const MeasuredFont&) = delete;

    const FontTextEncoding& encoding() const { return encoding_; }
    // At size 1; that is also the width of what can't be measured.
    Fixed widthOf(char16_t unit) const;
    // Whether the encoding has the character; every Unicode one has them all. Of a font that is
    // embedded as a subset, whether that has it.
    bool hasCodeFor(char16_t unit) const;

private:
    Fixed measure(char16_t unit) const;

    FontTextEncoding encoding_;
    FontMeasurer* measurer_ = nullptr;
    bool isSubset_ = false;
    mutable std::unordered_map<char16_t, Fixed> widths_;
};
