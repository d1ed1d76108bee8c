/*
 * Splits a mail address at its separators first and decodes the pieces afterwards, so an escaped
 * "&" or "?" stays inside its value. Neighbouring byte escapes are gathered and converted as one
 * run, since a UTF-8 character can take several bytes.
 */
#include "forms/util/web/mailto.h"

#include "forms/package/utf8_text.h"
#include "pellumo/api/ascii.h"

#include <algorithm>
#include <optional>
#include <set>

namespace {

// Takes what stands before the separator, and the separator.
std::u16string_view takeUntil(std::u16string_view& text, char16_t separator)
{
    // Without a separator the piece is the whole text, and the minimum below keeps the removal
    // within it.
    const std::u16string_view piece = text.substr(0, text.find(separator));
    text.remove_prefix(std::min(text.size(), piece.size() + 1));
    return piece;
}

// The bytes of the escapes "%41" that the text starts with, three characters each.
std::string leadingBytes(std::u16string_view text)
{
    // The caller skips three characters for each byte returned, so only complete escapes may add
    // one.
    std::string bytes;
    for (; text.starts_with(u'%'); text.remove_prefix(3))
        if (const auto byte = readHex(text.substr(1), 2))
            bytes += static_cast<char>(*byte);
        else
            break;
    return bytes;
}

std::u16string textOfBytes(const std::string& bytes)
{
    // "%C3%A9" is valid UTF-8 for U+00E9. A lone "%E9" is not, and reaches the same character as
    // Latin-1.
    if (pkg::isUTF8(bytes)) {
        CAS::Text text = CAS::Text::fromUTF8(bytes);
        return std::u16string{text.units()};
    }
    std::u16string latin1;
    // Unsigned, because a negative char would be widened to 0xFFE9 instead of 0x00E9.
    for (const unsigned char byte : bytes)
        latin1 += byte;
    return latin1;
}

CAS::Text* textNamed(MailFields& fields, std::u16string_view name)
{
    return name == u"cc"     ? &fields.cc
        : name == u"bcc"     ? &fields.bcc
        : name == u"subject" ? &fields.subject
        : name == u"body"    ? &fields.body
                             : nullptr;
}

}

std::u16string PercentDecodeText(std::u16string_view text)
{
    std::u16string decoded;
    while (!text.empty()) {
        if (const std::string bytes = leadingBytes(text); !bytes.empty()) {
            decoded += textOfBytes(bytes);
            text.remove_prefix(bytes.size() * 3);
            continue;
        }
        std::optional<std::uint32_t> unit;
        // One character is taken unless an escape matches. "%%41" becomes "%41": the pair gives
        // one "%", and "41" follows as plain text.
        std::size_t length = 1;
        if (text.starts_with(u"%%"))
            length = 2;
        else if (text.starts_with(u"%u") && (unit = readHex(text.substr(2), 4)))
            length = 6;
        decoded += static_cast<char16_t>(unit.value_or(text.front()));
        text.remove_prefix(length);
    }
    return decoded;
}

MailFields ParseMailtoURL(const CAS::Text& url, bool requireUI)
{
    const bool isUTF16 = url.getBytes(CAS::TextFormat::pdf).starts_with("\xFE\xFF");
    const std::u16string whole{url.units()};
    std::u16string_view rest = whole;
    takeUntil(rest, u':');

    MailFields fields;
    fields.to.setFromUnicode(PercentDecodeText(takeUntil(rest, u'?')));
    std::set<std::u16string> seen;
    while (!rest.empty()) {
        std::u16string_view value = takeUntil(rest, u'&');
        if (value.find(u'=') == value.npos)
            continue;
        std::u16string name{takeUntil(value, u'=')};
        // Here a repeated "cc" replaces the earlier one; in the UTF-16 case the failed insertion
        // skips the repetition.
        if (!isUTF16)
            std::ranges::transform(name, name.begin(),
                [](char16_t c) { return c >= u'A' && c <= u'Z' ? c + (u'a' - u'A') : c; });
        else if (!seen.insert(name).second)
            continue;
        if (name == u"to" && !value.empty()) { // these are recipients beside those before the "?"
            std::u16string all{fields.to.units()};
            // "mailto:a?to=b" gives "a,b", without a comma when there was no recipient yet.
            all += all.empty() ? u"" : u",";
            fields.to.setFromUnicode(all + PercentDecodeText(value));
        } else if (CAS::Text* text = textNamed(fields, name))
            text->setFromUnicode(PercentDecodeText(value));
        else if (name == u"ui" && (value == u"true" || value == u"false"))
            fields.showUI = requireUI || value == u"true";
    }
    return fields;
}
