/*
 * Converts text between encodings, one character at a time. The single decoders return nothing for
 * malformed input; the loops over whole texts put U+FFFD there and move on by one byte or one
 * 16-bit unit, so they always advance. Code points are the real content of xqUCS4: changes reset
 * its UTF-8 form, and getNarrow makes it again when asked.
 */
#include "forms/engine/base/unicode.h"

#include <algorithm>
#include <bit>

std::optional<DecodedChar> DecodeUTF8Char(std::string_view bytes) noexcept
{
    if (bytes.empty())
        return std::nullopt;
    const auto lead = static_cast<unsigned char>(bytes[0]);
    if (lead < 0x80)
        return DecodedChar{lead, 1};
    // The leading one bits of the first byte give the length: 0xC3 is 11000011, so 2. A count of 1
    // is a following byte without its lead, and 0xFF has 8; both are refused.
    const auto length = static_cast<std::size_t>(std::countl_one(lead));
    if (length < 2 || length > 6 || length > bytes.size())
        return std::nullopt;
    // The mask leaves the lead's value bits, and each following byte adds six. For C3 A9 that is
    // 3, then 3 * 64 + 0x29 = 0xE9.
    char32_t codePoint = lead & (0x7FU >> length);
    for (const char next : bytes.substr(1, length - 1)) {
        if ((next & 0xC0) != 0x80)
            return std::nullopt;
        codePoint = codePoint << 6 | (static_cast<unsigned char>(next) & 0x3F);
    }
    // The least value that needs 2, 3, 4, 5 or 6 bytes. C0 80 decodes to 0, below 0x80, and is
    // refused as overlong.
    constexpr char32_t smallest[] = {0x80, 0x800, 0x10000, 0x200000, 0x4000000};
    if (codePoint < smallest[length - 2])
        return std::nullopt;
    return DecodedChar{codePoint, length};
}

namespace {

// Gives the place behind it.
char* writeUTF8Char(char* place, char32_t codePoint)
{
    // Four bytes hold at most 21 bits; higher bits are dropped, so callers need no more room than
    // that.
    codePoint &= 0x1FFFFF;
    if (codePoint < 0x80) {
        *place++ = static_cast<char>(codePoint);
        return place;
    }
    // The number of bytes behind the lead. U+20AC has two: the lead takes the bits from 12 up
    // (E2), then come 82 and AC.
    const int following = codePoint < 0x800 ? 1 : codePoint < 0x10000 ? 2 : 3;
    constexpr char32_t leads[] = {0, 0xC0, 0xE0, 0xF0};
    *place++ = static_cast<char>(leads[following] | codePoint >> 6 * following);
    for (int i = following - 1; i >= 0; --i)
        *place++ = static_cast<char>(0x80 | (codePoint >> 6 * i & 0x3F));
    return place;
}

}

void AppendUTF8Char(std::string& text, char32_t codePoint)
{
    char bytes[4];
    text.append(bytes, writeUTF8Char(bytes, codePoint));
}

std::u32string UTF8ToUCS4(std::string_view text)
{
    if (text.starts_with("\xEF\xBB\xBF"))
        text.remove_prefix(3);
    std::u32string codePoints;
    // Each code point takes at least one byte, so this is always enough.
    codePoints.reserve(text.size());
    while (!text.empty()) {
        // Only one byte is given up, so a good character right behind a broken one survives. A
        // cut-off E2 82 gives two U+FFFD.
        const DecodedChar character = DecodeUTF8Char(text).value_or(DecodedChar{U'\uFFFD', 1});
        if (character.codePoint == 0)
            break;
        codePoints += character.codePoint;
        text.remove_prefix(character.length);
    }
    return codePoints;
}

std::string UCS4ToUTF8(std::u32string_view codePoints)
{
    // These loops have no early ends, so that the compiler can take many characters at once.
    const std::size_t count = codePoints.size();
    std::string text(count, '\0');
    const char32_t* const from = codePoints.data();
    char* place = text.data();
    // The first pass writes the text as if it were ASCII and collects all bits: the union is below
    // 0x80 only when each character is. A 0 leaves no trace in it and needs its own flag.
    char32_t all = 0, zeros = 0;
    for (std::size_t i = 0; i < count; ++i) {
        all |= from[i];
        zeros |= from[i] == 0;
        place[i] = static_cast<char>(from[i]);
    }
    if (all < 0x80 && !zeros)
        return text;
    // The text ends at the first 0, so what follows must not count in the size.
    if (zeros)
        codePoints = codePoints.substr(0, codePoints.find(U'\0'));
    // One byte for each character, and one more for each threshold reached: U+20AC passes two and
    // takes 3. The mask must be that of writeUTF8Char, or the buffer would not fit what is
    // written: 0x200041 is written as the single byte 0x41.
    std::size_t size = codePoints.size();
    for (const char32_t codePoint : codePoints) {
        const char32_t written = codePoint & 0x1FFFFF;
        size += (written >= 0x80) + (written >= 0x800) + (written >= 0x10000);
    }
    text.resize(size);
    place = text.data();
    for (const char32_t codePoint : codePoints)
        place = writeUTF8Char(place, codePoint);
    return text;
}

UTF16Order DetectUTF16Order(std::string_view bytes) noexcept
{
    if (bytes.starts_with("\xFE\xFF"))
        return UTF16Order::bigEndian;
    return bytes.starts_with("\xFF\xFE") ? UTF16Order::littleEndian : UTF16Order::unknown;
}

namespace {

// Both bytes must be there; the callers check the size. An unknown order is read as little-endian.
char32_t unitAt(std::string_view bytes, std::size_t position, UTF16Order order)
{
    const auto first = static_cast<unsigned char>(bytes[position]);
    const auto second = static_cast<unsigned char>(bytes[position + 1]);
    return order == UTF16Order::bigEndian ? first * 0x100U + second : second * 0x100U + first;
}

void appendUnit(std::string& text, char32_t unit, UTF16Order order)
{
    const auto high = static_cast<char>(unit >> 8);
    const auto low = static_cast<char>(unit);
    text += order == UTF16Order::littleEndian ? low : high;
    text += order == UTF16Order::littleEndian ? high : low;
}

}

std::optional<DecodedChar> DecodeUTF16Char(std::string_view bytes, UTF16Order order) noexcept
{
    if (bytes.size() < 2)
        return std::nullopt;
    const char32_t unit = unitAt(bytes, 0, order);
    if (unit < 0xD800 || unit > 0xDFFF)
        return DecodedChar{unit, 2};
    // A low half cannot come first, and a high half needs two more bytes.
    if (unit > 0xDBFF || bytes.size() < 4)
        return std::nullopt;
    const char32_t low = unitAt(bytes, 2, order);
    if (low < 0xDC00 || low > 0xDFFF)
        return std::nullopt;
    // Each half carries ten bits. D83D DE00 gives 0x3D * 0x400 + 0x200 + 0x10000 = 0x1F600.
    return DecodedChar{(unit - 0xD800) * 0x400 + (low - 0xDC00) + 0x10000, 4};
}

bool AppendUTF16Char(std::string& text, char32_t codePoint, UTF16Order order)
{
    if (codePoint > 0x10FFFF)
        return false;
    if (codePoint < 0x10000) {
        appendUnit(text, codePoint, order);
    } else {
        // The reverse of the decoding: 0x1F600 less 0x10000 is 0xF600, which splits into 0x3D and
        // 0x200.
        appendUnit(text, 0xD800 + (codePoint - 0x10000) / 0x400, order);
        appendUnit(text, 0xDC00 + (codePoint - 0x10000) % 0x400, order);
    }
    return true;
}

void AppendUTF16Mark(std::string& text, UTF16Order order)
{
    text += order == UTF16Order::bigEndian ? "\xFE\xFF" : "\xFF\xFE";
}

std::size_t UTF16ByteLength(std::string_view bytes) noexcept
{
    std::size_t length = 0;
    // Only a unit with both bytes 0 ends the text, as one zero byte is normal: a big-endian "a" is
    // 00 61. An odd byte at the end is not counted.
    while (length + 1 < bytes.size() && (bytes[length] || bytes[length + 1]))
        length += 2;
    return length;
}

std::size_t CountUTF16Chars(std::string_view bytes, UTF16Order order)
{
    // UTF16ToUCS4 skips a mark without following it, so the order has to be found here.
    if (order == UTF16Order::unknown)
        order = DetectUTF16Order(bytes);
    return UTF16ToUCS4(bytes, order).size();
}

std::u32string UTF16ToUCS4(std::string_view bytes, UTF16Order order)
{
    if (DetectUTF16Order(bytes) != UTF16Order::unknown)
        bytes.remove_prefix(2);
    std::u32string codePoints;
    codePoints.reserve(bytes.size() / 2);
    while (bytes.size() >= 2) {
        const DecodedChar character
            = DecodeUTF16Char(bytes, order).value_or(DecodedChar{U'\uFFFD', 2});
        if (character.codePoint == 0)
            break;
        codePoints += character.codePoint;
        bytes.remove_prefix(character.length);
    }
    return codePoints;
}

std::string UCS4ToUTF16(std::u32string_view codePoints, UTF16Order order)
{
    std::string text;
    text.reserve(codePoints.size() * 2);
    for (const char32_t codePoint : codePoints) {
        // A code point above U+10FFFF ends the text just as 0 does, and what was written before it
        // is returned.
        if (codePoint == 0 || !AppendUTF16Char(text, codePoint, order))
            break;
    }
    return text;
}

void xqUCS4::append(std::u32string_view codePoints)
{
    codePoints_ += codePoints;
    narrow_ = {};
}

void xqUCS4::appendString(const xqString& text)
{
    codePoints_.reserve(codePoints_.size() + text.length());
    // nextCodePoint moves the position itself. A 0 from it is stored as U+FFFD, so that it cannot
    // cut the text short in conversions that end at 0.
    for (std::size_t position = 0; position < text.length();) {
        const char32_t codePoint = text.nextCodePoint(position);
        codePoints_ += codePoint ? codePoint : U'\uFFFD';
    }
    narrow_ = {};
}

void xqUCS4::erase(std::size_t start, std::size_t count)
{
    // The string's erase throws for a start beyond its end; here such a call changes nothing and
    // keeps the UTF-8 form.
    if (start < length()) {
        codePoints_.erase(start, count);
        narrow_ = {};
    }
}

xqUCS4 xqUCS4::substring(std::size_t start, std::size_t count) const
{
    // substr throws too, so a start beyond the end is moved to the end and gives empty text.
    return xqUCS4(view().substr(std::min(start, length()), count));
}

xqString xqUCS4::substringToString(std::size_t start, std::size_t count) const
{
    // The result is a copy, as the substring holding the original ends with this statement.
    return substring(start, count).getNarrow();
}

const xqString& xqUCS4::getNarrow() const
{
    // Made at the first request and then kept, so repeated calls are cheap. The reference is to
    // the member itself, which a later change of the text resets.
    if (narrow_.isNull())
        narrow_ = xqString(codePoints_);
    return narrow_;
}
