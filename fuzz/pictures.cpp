// Three lines: a picture clause, a value to format and to parse by it, and a locale.
//
// Needs: forms/engine/base forms/engine/locale system

#include "forms/engine/locale/picture.h"
#include "fuzz/engine.h"

#include <algorithm>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    return feedEngine(bytes, size, [](std::string_view text) {
        const auto nextLine = [&] {
            const std::string_view line = text.substr(0, text.find('\n'));
            text.remove_prefix(std::min(line.size() + 1, text.size()));
            return xqString(line);
        };
        const xqString picture = nextLine(), value = nextLine();
        const xqLocaleFallbackList locale(nextLine());
        FindPictureRadix(picture, locale);
        xqPicture::parse(locale, value, picture);
        xqPicture::parse(locale, xqPicture::format(locale, value, picture).text, picture);
    });
}
