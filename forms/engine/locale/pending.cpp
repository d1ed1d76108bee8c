#include "forms/engine/base/char_sets.h"
#include "forms/engine/locale/char_classes.h"
#include "forms/engine/locale/locale_dates.h"
#include "forms/engine/locale/number_symbols.h"

// No locale is known yet.

xqLocaleId::xqLocaleId(const xqString&) { }

bool IsRightToLeftLocale(xqLocaleId)
{
    return false;
}

bool ParseLocaleDateTime(const xqString&, xqLocaleId, HostTimeRec&)
{
    return false;
}
bool ParseLocaleDate(const xqString&, xqLocaleId, HostTimeRec&)
{
    return false;
}
bool ParseLocaleTime(const xqString&, xqLocaleId, HostTimeRec&)
{
    return false;
}

char32_t GetLocaleZeroDigit(const xqString&)
{
    return U'0';
}
std::optional<std::int32_t> FindPictureRadix(const xqString&, const xqString&)
{
    return std::nullopt;
}

// Of the character sets, only the Unicode ones and Latin-1.

namespace {

class Converter : public xqCharConverter {
public:
    explicit Converter(std::string_view name) { setEncodingName(name); }
    std::unique_ptr<xqCharConverter> createConverter(std::string_view name) const override
    {
        return codePageFromName(name) ? std::make_unique<Converter>(name) : nullptr;
    }
    std::u32string toUCS4(std::string_view bytes) const override
    {
        if (isUTF8())
            return UTF8ToUCS4(bytes);
        if (isUTF16())
            return UTF16ToUCS4(bytes, utf16Order());
        std::u32string codePoints;
        for (const char byte : bytes)
            codePoints += static_cast<unsigned char>(byte);
        return codePoints;
    }
    std::string fromUCS4(std::u32string_view codePoints) const override
    {
        if (isUTF8())
            return UCS4ToUTF8(codePoints);
        if (isUTF16())
            return UCS4ToUTF16(codePoints, utf16Order());
        std::string text;
        for (const char32_t codePoint : codePoints)
            text += codePoint < 256 ? static_cast<char>(codePoint) : '?';
        return text;
    }
    std::string convert(const xqCharConverter& source, std::string_view bytes) const override
    {
        return fromUCS4(source.toUCS4(bytes));
    }
    std::string_view codePageName(CodePage codePage) const override
    {
        return codePage == 65001 ? "UTF-8" : codePage == 65004 ? "UTF-16LE" : "";
    }
};

}

CodePage xqCharConverter::codePageFromName(std::string_view name)
{
    return name == "UTF-8" ? 65001 : name == "UTF-16LE" ? 65004 : name == "UTF-16BE" ? 65003 : 0;
}
void xqCharConverter::setEncodingName(std::string_view name)
{
    name_ = name;
    codePage_ = codePageFromName(name);
}
UTF16Order xqCharConverter::utf16Order() const
{
    return codePage_ == 65003 ? UTF16Order::bigEndian : UTF16Order::littleEndian;
}

const xqCharConverter& GetCharConverterService()
{
    static const Converter service("ISO-8859-1");
    return service;
}
const xqCharConverter& GetUTF8Converter()
{
    static const Converter converter("UTF-8");
    return converter;
}

bool IsDigitChar(char32_t c) noexcept
{
    return c >= '0' && c <= '9';
}
bool IsLetterOrMark(char32_t c) noexcept
{
    return ToLowerLatin1(c) >= 'a' && ToLowerLatin1(c) <= 'z';
}
