/*
 * Converts between bytes and Base64 text, at once or in chunks. The encoder carries up to two
 * bytes from one chunk to the next and pads only in finish(). The decoder keeps no state:
 * decodeGroups writes the complete groups and hands back the incomplete one, which DecodeBase64
 * finishes and DecodeBase64Chunk leaves to the caller unless "=" ended it.
 */
#include "forms/engine/base/base64.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"

#include <array>

namespace {

constexpr std::string_view alphabet
    = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr std::size_t lineLength = 76;

constexpr std::uint8_t whiteSpace = 64;
constexpr std::uint8_t padding = 65;
constexpr std::uint8_t invalid = 66;

// What each character stands for.
constexpr auto meanings = [] {
    std::array<std::uint8_t, 256> table;
    table.fill(invalid);
    for (std::size_t i = 0; i < alphabet.size(); ++i)
        table[static_cast<unsigned char>(alphabet[i])] = static_cast<std::uint8_t>(i);
    for (const char character : {'\t', '\n', '\r', ' '})
        table[static_cast<unsigned char>(character)] = whiteSpace;
    table['='] = padding;
    return table;
}();

// The characters of a group that isn't complete.
struct Group {
    std::size_t start = 0;
    std::uint32_t bits = 0;
    unsigned count = 0;
    bool isEnded = false; // by "="
};

// The bits fill 24 places from the top, so a count of 1 writes only bits 16 to 23.
void appendBytes(std::string& output, std::uint32_t bits, unsigned count)
{
    for (unsigned shift = 16; count > 0; --count, shift -= 8)
        output += static_cast<char>(bits >> shift);
}

// Decodes all complete groups and returns the last one.
Group decodeGroups(std::string_view text, std::string& output)
{
    output.reserve(output.size() + text.size() / 4 * 3 + 3);
    Group group;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const std::uint8_t meaning = meanings[static_cast<unsigned char>(text[i])];
        if (meaning == whiteSpace)
            continue;
        if (meaning == invalid)
            ThrowEngineError(EngineError::invalidBase64);
        if (meaning == padding) {
            group.isEnded = true;
            return group;
        }
        // Remembered so that a chunk can give back the group from its first character on.
        if (group.count == 0)
            group.start = i;
        group.bits = group.bits << 6 | meaning;
        if (++group.count == 4) {
            appendBytes(output, group.bits, 3);
            group = {};
        }
    }
    // Nothing is pending, so white space at the end counts as consumed too.
    if (group.count == 0)
        group.start = text.size();
    return group;
}

// The whole bytes of an incomplete group. False when bits are left over.
bool finishGroup(const Group& group, std::string& output)
{
    // Moves the bits to where a full group has them. "QQ" becomes 0x410000: one byte, 0x41, and no
    // bits left. "QR" becomes 0x411000, whose 0x1000 is left over.
    const std::uint32_t bits = group.bits << (4 - group.count) * 6;
    const unsigned byteCount = group.count * 6 / 8;
    appendBytes(output, bits, byteCount);
    return (bits & (0xFFFFFFU >> byteCount * 8)) == 0;
}

}

std::size_t GetBase64EncodedLength(std::size_t byteCount, bool wraps)
{
    // Without this, length - 1 would wrap around below.
    if (byteCount == 0)
        return 0;
    const std::size_t length = (byteCount + 2) / 3 * 4;
    // 57 bytes make 76 characters and no line feed; 58 bytes make 80 characters and one.
    return length + (wraps ? (length - 1) / lineLength : 0);
}

// One to three bytes.
void Base64Encoder::writeGroup(std::string_view bytes, std::string& output)
{
    // The line feed comes before the group that needs a new line, so none ends the text. Groups
    // have four characters, so written_ hits each multiple of 76 exactly.
    if (wraps_ && written_ > 0 && written_ % lineLength == 0)
        output += '\n';
    std::uint32_t bits = 0;
    for (std::size_t i = 0; i < 3; ++i)
        bits = bits << 8 | (i < bytes.size() ? static_cast<unsigned char>(bytes[i]) : 0U);
    // One byte gives two letters, two give three and three give four; "=" fills the rest. The byte
    // 0x41 becomes "QQ==".
    for (std::size_t i = 0; i < 4; ++i)
        output += i <= bytes.size() ? alphabet[bits >> (18 - 6 * i) & 63] : '=';
    written_ += 4;
}

void Base64Encoder::encode(std::string_view bytes, std::string& output)
{
    if (!rest_.empty()) {
        const std::string_view missing = bytes.substr(0, 3 - rest_.size());
        rest_ += missing;
        bytes.remove_prefix(missing.size());
        if (rest_.size() < 3)
            return;
        writeGroup(rest_, output);
    }
    for (; bytes.size() >= 3; bytes.remove_prefix(3))
        writeGroup(bytes.substr(0, 3), output);
    // Also drops the group just written from rest_, which writeGroup leaves as it was.
    rest_ = bytes;
}

void Base64Encoder::finish(std::string& output)
{
    if (!rest_.empty())
        writeGroup(rest_, output);
    rest_.clear();
}

xqString EncodeBase64(std::string_view bytes, bool wraps)
{
    std::string text;
    text.reserve(GetBase64EncodedLength(bytes.size(), wraps));
    Base64Encoder encoder(wraps);
    encoder.encode(bytes, text);
    encoder.finish(text);
    return xqString(text);
}

std::string DecodeBase64(std::string_view text)
{
    std::string bytes;
    if (!finishGroup(decodeGroups(text, bytes), bytes))
        ThrowEngineError(EngineError::invalidBase64);
    return bytes;
}

// The caller puts the unconsumed characters in front of the next chunk. Their group hasn't been
// written, so nothing is decoded twice.
Base64Chunk DecodeBase64Chunk(std::string_view text, std::string& output)
{
    const Group group = decodeGroups(text, output);
    if (!group.isEnded)
        return {text.size() - group.start, false};
    finishGroup(group, output);
    return {0, true};
}
