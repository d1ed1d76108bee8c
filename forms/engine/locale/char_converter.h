#pragma once

#include "forms/engine/base/unicode.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

// A character set by its number: 65001 is UTF-8, 65002 to 65004 are UTF-16, 0 is unknown.
using CodePage = std::int32_t;

// Converts text into one character set and out of it.
class xqCharConverter {
public:
    virtual ~xqCharConverter() = default;

    // Null for a name that isn't known.
    virtual std::unique_ptr<xqCharConverter> createConverter(std::string_view name) const = 0;
    virtual std::u32string toUCS4(std::string_view bytes) const = 0;
    virtual std::string fromUCS4(std::u32string_view codePoints) const = 0;
    // Into this character set. What it can't show becomes "?"; empty when the conversion fails.
    virtual std::string convert(const xqCharConverter& source, std::string_view bytes) const = 0;
    // The converter's name of a character set; empty for an unknown one.
    virtual std::string_view codePageName(CodePage codePage) const = 0;

    CodePage getCodePage() const { return codePage_; }
    const std::string& getEncodingName() const { return name_; }
    // The name by which XML and web pages know the character set.
    std::string getCharsetName() const;
    void setNameStyle(bool withHyphens) { hasHyphens_ = withHyphens; }

    // The code page of a name in any spelling; 0 for an unknown one.
    static CodePage codePageFromName(std::string_view name);
    std::string_view canonicalName(std::string_view name) const;

    bool isUTF8() const { return codePage_ == 65001; }
    bool isUTF16() const { return codePage_ >= 65002 && codePage_ <= 65004; }
    bool isUTF32() const { return codePage_ >= 65005 && codePage_ <= 65007; }
    bool isFontSpecific() const { return codePage_ == 101; }
    bool isGB18030() const { return codePage_ == 1392; }
    bool isDoubleByte() const;
    UTF16Order utf16Order() const; // unknown for other character sets, too

protected:
    void setEncodingName(std::string_view name);

private:
    CodePage codePage_ = 0;
    std::string name_;
    bool hasHyphens_ = false;
};

// Knows the character sets of ICU, and that of fonts with an encoding of their own: there a byte is
// its own code point. By itself it converts Latin-1.
class xqGxCharConverter final : public xqCharConverter {
public:
    // The code page is 0 for a name that isn't known.
    explicit xqGxCharConverter(std::string_view name = "ISO-8859-1");

    std::unique_ptr<xqCharConverter> createConverter(std::string_view name) const override;
    std::u32string toUCS4(std::string_view bytes) const override;
    std::string fromUCS4(std::u32string_view codePoints) const override;
    std::string convert(const xqCharConverter& source, std::string_view bytes) const override;
    std::string_view codePageName(CodePage codePage) const override;
};

// "UTF-8", "UTF-16LE", "UTF-16BE" or nothing, by the byte-order mark.
std::string_view DetectEncodingFromBOM(std::string_view bytes) noexcept;
