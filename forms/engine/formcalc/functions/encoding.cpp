/*
 * Turns texts into the escaped forms of URLs, HTML, XML and JavaScript and back. Encode and Decode
 * read the text and the name of the target, targetOf chooses the target, and encode or decode
 * passes the text to the function for it. The engine's option for whole characters matters to URLs
 * and JavaScript: it decides whether an escape names a character or a part of its encoding, so a
 * text should be decoded under the same option that it was encoded with. Markup doesn't depend on
 * it.
 */
#include "forms/engine/formcalc/functions/functions.h"

#include "forms/engine/base/unicode.h"
#include "forms/engine/formcalc/parser_impl.h"
#include "forms/util/strings/unicode_text.h"
#include "pellumo/api/ascii.h"

#include <algorithm>
#include <array>
#include <charconv>

namespace {

enum class Target { url, html, xml, javaScript };

// Upper and lower case don't matter. A name that isn't one of the three, even an empty one, means
// url.
Target targetOf(const xqString& name)
{
    return name.compareNoCase("html") == 0      ? Target::html
        : name.compareNoCase("xml") == 0        ? Target::xml
        : name.compareNoCase("javascript") == 0 ? Target::javaScript
                                                : Target::url;
}

struct Entity {
    std::string_view name;
    char32_t character;
};
constexpr Entity htmlEntities[]{
#include "forms/engine/formcalc/functions/html_entities.inc"
};
// readEntity finds names by binary search, which needs them in byte order, with upper case before
// lower case.
static_assert(std::ranges::is_sorted(htmlEntities, {}, &Entity::name));
// Has to stay sorted by name as well, for the same search. encodeMarkup looks for the character
// instead and goes through the list from the start.
constexpr Entity xmlEntities[]{
    {"amp", '&'}, {"apos", '\''}, {"gt", '>'}, {"lt", '<'}, {"quot", '"'}};

// With zeros in front, up to the width.
void appendHex(xqString& text, std::uint32_t value, std::size_t width)
{
    // Eight digits are enough for 32 bits. With a width of 4, 0xE9 becomes 00e9; a width of 0 adds
    // no zeros.
    std::array<char, 8> digits;
    const auto end = std::to_chars(digits.begin(), digits.end(), value, 16).ptr;
    for (auto length = static_cast<std::size_t>(end - digits.begin()); length < width; ++length)
        text.appendChar('0');
    text.append(std::string_view(digits.begin(), end));
}

xqString encodeMarkup(const xqString& text, bool isXML)
{
    xqString encoded = xqString::getEmpty();
    for (std::size_t position = 0; position < text.length();) {
        const char32_t c = text.nextCodePoint(position);
        const auto* entity = std::ranges::find(xmlEntities, c, &Entity::character);
        // Both targets write these characters by name, except for the apostrophe, which HTML keeps
        // as it is. Other names that decodeMarkup knows for HTML aren't used here: U+00E9 becomes
        // a reference with the hex digits e9.
        if (entity != std::end(xmlEntities) && (isXML || c != '\'')) {
            encoded.append("&").append(entity->name).append(";");
        } else if (c >= 0x80) {
            encoded.append("&#x");
            appendHex(encoded, c, 0);
            encoded.append(";");
        } else {
            encoded.appendCodePoint(c);
        }
    }
    return encoded;
}

xqString encodeJavaScript(const xqString& text, bool wholeCharacters)
{
    xqString encoded = xqString::getEmpty();
    for (std::size_t position = 0; position < text.length();) {
        const char32_t c = text.nextCodePoint(position);
        if (c == 0)
            continue;
        encoded.append(c >= 0x10000 && wholeCharacters ? "\\U" : "\\u");
        if (c < 0x10000 || wholeCharacters) {
            appendHex(encoded, c, c < 0x10000 ? 4 : 8);
        } else {
            appendHex(encoded, 0xD800 | (c - 0x10000) >> 10, 4);
            encoded.append("\\u");
            appendHex(encoded, 0xDC00 | ((c - 0x10000) & 0x3FF), 4);
        }
    }
    return encoded;
}

// An escape stands for a byte of the text or, with whole characters, for the low byte of one.
xqString encodeUrl(const xqString& text, bool wholeCharacters)
{
    // The plus and percent signs are missing on purpose: decodeUrl reads them as a blank and as
    // the start of an escape, so they have to be written as %2b and %25.
    constexpr std::string_view safe = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz"
                                      "0123456789!$'()*,-._";
    xqString encoded = xqString::getEmpty();
    for (std::size_t position = 0; position < text.length();) {
        // U+00E9 takes two turns as its bytes, %c3 and %a9, but one turn as a whole character,
        // %e9.
        const auto byte = static_cast<unsigned char>(
            wholeCharacters ? text.nextCodePoint(position) : text.view()[position++]);
        if (byte != 0 && safe.find(static_cast<char>(byte)) != std::string_view::npos) {
            encoded.appendChar(static_cast<char>(byte));
        } else {
            encoded.append("%");
            appendHex(encoded, byte, 2);
        }
    }
    return encoded;
}

// 0, which adds nothing to a text, for what is no number of a character.
char32_t readReference(std::string_view number)
{
    const bool isHex = number.starts_with('x') || number.starts_with('X');
    number.remove_prefix(isHex);
    std::uint32_t value = 0;
    const auto end = std::from_chars(number.begin(), number.end(), value, isHex ? 16 : 10);
    // The digits must reach to the end: "65" and "x41" both give "A", while "65a", an empty number
    // and one that overflows 32 bits give 0.
    return end.ec == std::errc() && end.ptr == number.end() && value <= 0x10FFFF ? value : 0;
}

char32_t readEntity(std::string_view name, std::span<const Entity> entities)
{
    if (name.starts_with('#'))
        return readReference(name.substr(1));
    const auto found = std::ranges::lower_bound(entities, name, {}, &Entity::name);
    return found != entities.end() && found->name == name ? found->character : 0;
}

// Entities that aren't known are left out, and so is a "&" without one.
xqString decodeMarkup(std::string_view text, std::span<const Entity> entities)
{
    xqString decoded = xqString::getEmpty();
    while (!text.empty()) {
        const std::size_t start = std::min(text.find('&'), text.size());
        decoded.append(text.substr(0, start));
        // Removes the "&" too. When there is none, start is already the size, and one more would
        // go past the end.
        text.remove_prefix(std::min(start + 1, text.size()));
        if (text.empty())
            break;
        const std::size_t end = text.find(';');
        if (end == std::string_view::npos) {
            // No entity is left. What follows a "&" is copied, even when it is another one.
            for (std::size_t i = 0; i < text.size(); ++i) {
                decoded.appendChar(text[i]);
                // Steps over a "&" that comes next: of " b & c", both letters and the blanks are
                // copied, but not the "&".
                i += i + 1 < text.size() && text[i + 1] == '&';
            }
            break;
        }
        // The name reaches to the next ";", however far that is: "a & b; c" looks up " b", finds
        // nothing and goes on after the ";".
        decoded.appendCodePoint(readEntity(text.substr(0, end), entities));
        text.remove_prefix(end + 1);
    }
    return decoded;
}

// Empty when half a surrogate pair stands alone; one at the end is left out.
xqString joinAllSurrogates(const xqString& text)
{
    xqString joined = xqString::getEmpty();
    joined.reserve(text.length());
    char32_t high = 0;
    for (std::size_t position = 0; position < text.length();) {
        const char32_t c = text.nextCodePoint(position);
        const bool isLow = isLowSurrogate(c);
        // A low half needs a high one right before it, and a high one needs a low one right after
        // it. 0xD83D is kept in high, and 0xDE00 then completes U+1F600; any other order gives up
        // the whole text.
        if (isLow != (high != 0))
            return xqString::getEmpty();
        if (isLow)
            joined.appendCodePoint(joinSurrogates(high, c));
        high = isHighSurrogate(c) ? c : 0;
        if (!high && !isLow)
            joined.appendCodePoint(c);
    }
    return joined;
}

// Only escapes of characters are known; others are left out.
xqString decodeJavaScript(const xqString& text, bool wholeCharacters)
{
    const std::string_view bytes = text;
    xqString decoded = xqString::getEmpty();
    for (std::size_t position = 0; position < bytes.size();) {
        const std::size_t escape = std::min(bytes.find('\\', position), bytes.size());
        decoded.append(bytes.substr(position, escape - position));
        position = escape + 1;
        const char32_t letter = text.nextCodePoint(position);
        // The letter is consumed whatever it is, so \n leaves nothing behind. Where \U isn't
        // known, its digits stay as ordinary text.
        const std::size_t digits = letter == 'u' ? 4 : letter == 'U' && wholeCharacters ? 8 : 0;
        if (digits == 0 || position >= bytes.size())
            continue;
        const std::string_view number = bytes.substr(position, digits);
        std::uint32_t value = 0;
        // Eight hex digits fit into 32 bits, so overflow can't happen and comparing the end is
        // enough.
        const auto end = std::from_chars(number.begin(), number.end(), value, 16).ptr;
        position += static_cast<std::size_t>(end - number.begin());
        if (end != number.begin() + digits)
            text.nextCodePoint(position); // what stands in a digit's place
        else if (value <= 0x10FFFF)
            decoded.appendCodePoint(value);
    }
    // Without whole characters, a character above U+FFFF was written as two escapes, whose halves
    // have to become one character again.
    return wholeCharacters ? decoded : joinAllSurrogates(decoded);
}

// Bytes that are no UTF-8 are characters of Latin-1, as all are when escapes name whole characters.
void appendBytes(xqString& text, std::string_view bytes, bool wholeCharacters)
{
    while (!bytes.empty()) {
        // The bytes C3 A9 become U+00E9, and so does a lone E9. With whole characters, C3 A9
        // becomes two characters, U+00C3 and U+00A9.
        const auto character = wholeCharacters ? std::nullopt : DecodeUTF8Char(bytes);
        const bool isUTF8 = character && character->codePoint <= 0x10FFFF;
        text.appendCodePoint(
            isUTF8 ? character->codePoint : static_cast<unsigned char>(bytes.front()));
        bytes.remove_prefix(isUTF8 ? character->length : 1);
    }
}

xqString decodeUrl(std::string_view text, bool wholeCharacters)
{
    xqString decoded = xqString::getEmpty();
    // They are collected first, because one character in UTF-8 can be spread over several escapes
    // and can't be decoded from the first byte alone.
    std::string escaped; // what escapes in a row stand for
    const auto takeEscaped = [&] {
        appendBytes(decoded, escaped, wholeCharacters);
        escaped.clear();
    };
    while (!text.empty()) {
        if (text.front() == '%') {
            // A "%" with fewer than two characters after it ends the reading, and that rest is
            // left out. Bytes collected before it are still added after the loop.
            if (text.size() < 3)
                break;
            if (const auto byte = readPercentEscape(text)) {
                escaped += *byte;
                text.remove_prefix(3);
                continue;
            }
        }
        // The bytes collected so far stand before this character, so they have to be added first.
        // A "%" that starts no valid escape gets here too and is copied like other characters.
        takeEscaped();
        decoded.appendChar(text.front() == '+' ? ' ' : text.front());
        text.remove_prefix(1);
    }
    takeEscaped();
    return decoded;
}

xqString encode(const xqString& text, Target target, bool wholeCharacters)
{
    switch (target) {
    case Target::html:
    case Target::xml:
        return encodeMarkup(text, target == Target::xml);
    case Target::javaScript:
        return encodeJavaScript(text, wholeCharacters);
    case Target::url:
        break;
    }
    return encodeUrl(text, wholeCharacters);
}

xqString decode(const xqString& text, Target target, bool wholeCharacters)
{
    switch (target) {
    case Target::html:
        return decodeMarkup(text, htmlEntities);
    case Target::xml:
        return decodeMarkup(text, xmlEntities);
    case Target::javaScript:
        return decodeJavaScript(text, wholeCharacters);
    case Target::url:
        break;
    }
    return decodeUrl(text, wholeCharacters);
}

}

namespace calc_functions {

CalcValue Encode(ParserImpl& engine, CalcArguments arguments)
{
    // Both arguments are read without a look at their number, so two must have been passed; the
    // same holds for Decode.
    const xqString text = engine.toText(arguments[0]);
    const Target target = targetOf(engine.toText(arguments[1]));
    return CalcValue::makeText(encode(text, target, engine.usesWholeCharacters()));
}

CalcValue Decode(ParserImpl& engine, CalcArguments arguments)
{
    const xqString text = engine.toText(arguments[0]);
    const Target target = targetOf(engine.toText(arguments[1]));
    return CalcValue::makeText(decode(text, target, engine.usesWholeCharacters()));
}

}
