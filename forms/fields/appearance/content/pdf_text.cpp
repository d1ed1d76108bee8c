/*
 * Turns atoms and raw bytes into the spelling of names and strings in page content, and reads
 * names back. Writing drops the bytes that isLeftOut picks and escapes delimiters with # and two
 * hex digits. GetWrittenName drops the same bytes, so both have to keep to one rule.
 */
#include "forms/fields/appearance/content/pdf_text.h"

#include "pellumo/api/ascii.h"
#include "pellumo/api/core.h"

#include <algorithm>

namespace {

constexpr bool isLeftOut(char c)
{
    const auto byte = static_cast<unsigned char>(c);
    return byte <= 0x20 || byte >= 0x7F;
}

}

std::string_view TextOfName(Atom name)
{
    const char* text = Core.getAtomString(name);
    return text ? text : "";
}

void AppendPDFName(std::string& text, Atom name)
{
    text += '/';
    for (const char c : TextOfName(name)) {
        if (isLeftOut(c))
            continue;
        if (std::string_view{"%()<>[]{}/#"}.find(c) == std::string_view::npos)
            text += c;
        else
            text.append("#").append(toHex({&c, 1}));
    }
}

Atom GetWrittenName(Atom name)
{
    const std::string_view full = TextOfName(name);
    if (std::none_of(full.begin(), full.end(), isLeftOut))
        return name;
    std::string written{full};
    std::erase_if(written, isLeftOut);
    return Core.atomFromString(written.c_str());
}

Atom ReadPDFName(std::string_view text)
{
    if (!text.starts_with('/'))
        return Atom::none;
    std::string name;
    for (std::size_t i = 1; i < text.size(); ++i) {
        // A # without two hex digits after it stays a plain character: "/A#20B" gives "A B". At a
        // # in last place, substr gets the size itself and returns an empty view instead of
        // throwing.
        const auto code = text[i] == '#' ? readHex(text.substr(i + 1), 2) : std::nullopt;
        if (code) {
            name += static_cast<char>(*code);
            i += 2;
        } else {
            name += text[i];
        }
    }
    return Core.atomFromString(name.c_str());
}

void AppendPDFString(std::string& text, std::string_view bytes)
{
    text += '(';
    for (const char c : bytes) {
        const auto byte = static_cast<unsigned char>(c);
        if (byte >= 0x20 && byte < 0x7F && c != '\\' && c != '(' && c != ')')
            text += c;
        else
            text.append({'\\', static_cast<char>('0' + (byte >> 6)),
                static_cast<char>('0' + (byte >> 3 & 7)), static_cast<char>('0' + (byte & 7))});
    }
    text += ')';
}

void AppendPDFHexString(std::string& text, std::string_view bytes)
{
    text.append("<").append(toHex(bytes)).append(">");
}
