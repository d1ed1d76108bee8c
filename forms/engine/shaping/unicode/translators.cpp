#include "forms/engine/shaping/unicode/translators.h"

namespace shaping {

template class WRFromUnicodeTranslator<char16_t>;
template class WRFromUnicodeTranslator<char32_t>;
template class WRToUnicodeTranslator<char16_t>;
template class WRToUnicodeTranslator<char32_t>;

bool WRUnicodeTranslatorImpl::isCodePageSupported(int codePage)
{
    constexpr int ofThePlatform[] = {932, 936, 949, 950, 10001, 10002, 10003, 10025};
    return std::ranges::count(ofThePlatform, codePage) || HasDecoder(codePage);
}

bool WRUnicodeTranslatorImpl::isSymbolFont(FontID font) const
{
    return font && isSymbolFontName(context_.getFontAccess()->getFontName(font));
}

int WRUnicodeTranslatorImpl::codePageOf(FontID font, ScriptCode script) const
{
    if (script == ScriptCode::unknown)
        script = GetSystemScript(true);
    if (script <= ScriptCode::korean || script == ScriptCode::simplifiedChinese
        || isSymbolFont(font))
        return 0;
    return MacCodePageOfScript(script);
}

Converted<char> WRUnicodeTranslatorImpl::convertByPlatform(
    bool toUnicode, int codePage, FontID font, std::string_view bytes, std::size_t capacity) const
{
    IWRFontAccess& access = *context_.getFontAccess();
    IWRFontInfo& fonts = *context_.getFontInfo();
    if (!font) {
        const bool isOfMac = codePage >= 10000 && codePage <= 19999;
        font = isOfMac ? fonts.findFontForScript(ScriptCode(codePage - 10000))
                       : fonts.findFontForCodePage(codePage);
    }
    Converted<char> converted{CodecResult::platformFailure};
    const Encoding encoding = font ? access.getEncoding(codePage) : nullptr;
    if (!encoding)
        return converted;
    if (const CMap own = access.getCMapForEncoding(font, encoding)) {
        const CMap unicode = access.getUnicodeCMap(font);
        std::string output(capacity > 0 ? capacity : 4 * bytes.size(), 0);
        std::size_t read = 0, written = 0;
        if (access.convertText(
                toUnicode ? own : unicode, bytes, read, toUnicode ? unicode : own, output, written)
            == Result::success)
            converted = {CodecResult::done, output.substr(0, written), read};
        access.releaseCMap(own);
    }
    access.releaseEncoding(encoding);
    return converted;
}

}
