#pragma once

#include "forms/engine/base/unicode.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

// A character set by its number: 65001 is UTF-8, 65002 to 65004 are UTF-16, 0 is unknown.
using CodePage = std::int32_t;

// Converts text into one character set and out of it: one of those of ICU, or that of fonts with an
// encoding of their own, where a byte is its own code point.
class xqCharConverter {
public:
    // The code page is 0 for a name that isn't known.
    explicit xqCharConverter(std::string_view name);
    // Null for a name that isn't known.
    static std::unique_ptr<xqCharConverter> createConverter(std::string_view name);

    std::u32string toUCS4(std::string_view bytes) const;
    std::string fromUCS4(std::u32string_view codePoints) const;
    // Into this character set. What it can't show becomes "?"; empty when the conversion fails.
    std::string convert(const xqCharConverter& source, std::string_view bytes) const;

    CodePage getCodePage() const { return codePage_; }
    const std::string& getEncodingName() const { return name_; }
    // The name by which XML and web pages know the character set.
    std::string getCharsetName() const;
    void setNameStyle(bool withHyphens) { hasHyphens_ = withHyphens; }

    // The code page of a name in any spelling; 0 for an unknown one.
    static CodePage codePageFromName(std::string_view name);
    // The name by which ICU knows a character set; empty for an unknown one.
    static std::string_view codePageName(CodePage codePage);

    bool isUTF8() const { return codePage_ == 65001; }
    bool isUTF16() const { return codePage_ >= 65002 && codePage_ <= 65004; }
    bool isUTF32() const { return codePage_ >= 65005 && codePage_ <= 65007; }
    bool isFontSpecific() const { return codePage_ == 101; }
    bool isGB18030() const { return codePage_ == 1392; }
    bool isDoubleByte() const;
    UTF16Order utf16Order() const; // unknown for other character sets, too

private:
    std::string name_;
    CodePage codePage_;
    bool hasHyphens_ = false;
};

// "UTF-8", "UTF-16LE", "UTF-16BE" or nothing, by the byte-order mark.
std::string_view DetectEncodingFromBOM(std::string_view bytes) noexcept;
