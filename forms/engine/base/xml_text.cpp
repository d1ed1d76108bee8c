#include "forms/engine/base/xml_text.h"

#include <algorithm>
#include <string>

namespace {

// In UTF-8 the characters that XML doesn't allow are control characters, surrogates and U+FFFE and
// U+FFFF; each starts like this.
bool startsInvalidCharacter(std::string_view text)
{
    const auto first = static_cast<unsigned char>(text[0]);
    return (first < 0x20 && first != '\t' && first != '\n' && first != '\r')
        || (first == 0xED && text.size() > 1 && static_cast<unsigned char>(text[1]) >= 0xA0)
        || text.starts_with("\xEF\xBF\xBE") || text.starts_with("\xEF\xBF\xBF");
}

}

xqString PlainTextToXHTML(const xqString& text, bool withDeclaration)
{
    std::string result = withDeclaration ? "<?xml version=\"1.0\"?>" : "";
    result += "<body xmlns=\"http://www.w3.org/1999/xhtml\"><p>";

    std::string_view rest = text.view();
    while (!rest.empty()) {
        if (rest[0] == ' ') {
            const std::size_t length = std::min(rest.find_first_not_of(' '), rest.size());
            if (length > 1)
                result += "<span style=\"xfa-spacerun:yes\">";
            for (std::size_t i = 1; i < length; ++i)
                result += "&#160;";
            result += length > 1 ? " </span>" : " ";
            rest.remove_prefix(length);
            continue;
        }
        if (startsInvalidCharacter(rest)) {
            const std::size_t length = static_cast<unsigned char>(rest[0]) < 0x20 ? 1 : 3;
            rest.remove_prefix(std::min(length, rest.size()));
            continue;
        }
        switch (rest[0]) {
        case '\t':
            result += "<span style=\"xfa-tab-count:1\">&#160;</span>";
            break;
        case '\n':
            result += "</p><p>";
            break;
        case '\r':
            result += "&#xD;";
            break;
        case '&':
            result += "&amp;";
            break;
        case '<':
            result += "&lt;";
            break;
        case '>':
            result += "&gt;";
            break;
        default:
            result += rest[0];
        }
        rest.remove_prefix(1);
    }
    return xqString(result + "</p></body>");
}
