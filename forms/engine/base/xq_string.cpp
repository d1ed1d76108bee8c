#include "forms/engine/base/xq_string.h"

#include "forms/engine/base/atoms.h"
#include "forms/engine/base/char_sets.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/unicode.h"
#include "forms/engine/locale/char_classes.h"
#include "pellumo/api/ascii.h"

#include <algorithm>
#include <array>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <locale.h>
#include <string.h>

namespace {

// Most texts are names and short values, so blocks up to 120 bytes are kept for the next string.
// The sizes are those that malloc uses whole. The sanitizers see every block on its own.
constexpr std::array<std::size_t, 4> blockSizes{24, 40, 72, 120};
#ifdef __SANITIZE_ADDRESS__
constexpr std::size_t largestKeptBlock = 0;
#else
constexpr std::size_t largestKeptBlock = blockSizes.back();
#endif

struct KeptBlock {
    KeptBlock* next;
};
constinit std::array<KeptBlock*, blockSizes.size()> keptBlocks{};

constexpr std::size_t keptClass(std::size_t size)
{
    return size <= blockSizes[0] ? 0 : size <= blockSizes[1] ? 1 : size <= blockSizes[2] ? 2 : 3;
}

constexpr std::size_t blockSizeFor(std::size_t size)
{
    return size <= blockSizes.back() ? blockSizes[keptClass(size)] : size;
}

void* takeBlock(std::size_t size)
{
    if (size <= largestKeptBlock) {
        if (KeptBlock*& kept = keptBlocks[keptClass(size)]) {
            void* block = kept;
            kept = kept->next;
            return block;
        }
    }
    if (void* block = std::malloc(size))
        return block;
    throw xqExMemory();
}

// The characters of a set, the ASCII ones looked up by bit.
class CharacterSet {
public:
    explicit CharacterSet(const xqString& set)
        : set_(set)
    {
        for (const char character : set.view()) {
            const auto byte = static_cast<unsigned char>(character);
            if (byte < 128)
                ascii_[byte / 64] |= std::uint64_t{1} << (byte % 64);
        }
    }
    bool has(char32_t codePoint) const
    {
        if (codePoint < 128)
            return ascii_[codePoint / 64] >> (codePoint % 64) & 1;
        return set_.containsCodePoint(codePoint);
    }

private:
    const xqString& set_;
    std::array<std::uint64_t, 2> ascii_{};
};

// What always belongs to the word that it stands in.
bool isPlainWordByte(char c)
{
    return c > ' ' && c != '"';
}

bool separatesWords(char32_t c)
{
    return c == ' ' || (c >= '\t' && c <= '\r') || c == 0xA0 || (c >= 0x2000 && c <= 0x200B)
        || c == 0x3000 || c == 0xFEFF;
}

constexpr bool equalsNoCase(char a, char b)
{
    return toASCIILower(a) == toASCIILower(b);
}

std::string_view cut(std::string_view text, std::size_t limit)
{
    return limit ? text.substr(0, limit) : text;
}

std::string_view upToZero(std::string_view text)
{
    return text.substr(0, text.find('\0'));
}

constexpr int signOf(int value)
{
    return (value > 0) - (value < 0);
}

locale_t cLocale()
{
    static const locale_t locale = newlocale(LC_ALL_MASK, "C", nullptr);
    return locale;
}

}

xqString::Buffer* xqString::allocate(std::size_t capacity)
{
    if (capacity > maxLength)
        throw xqExMemory();
    const std::size_t size = blockSizeFor(sizeof(Buffer) + capacity + 1);
    auto* buffer = static_cast<Buffer*>(takeBlock(size));
    buffer->capacity = static_cast<std::uint32_t>(size - sizeof(Buffer) - 1);
    buffer->uses = 1;
    return buffer;
}

void xqString::free(Buffer* buffer) noexcept
{
    const std::size_t size = sizeof(Buffer) + buffer->capacity + 1;
    if (size > largestKeptBlock) {
        std::free(buffer);
        return;
    }
    KeptBlock*& kept = keptBlocks[keptClass(size)];
    kept = new (buffer) KeptBlock{kept};
}

// The text in a buffer that is this string's alone and has room for a text of that length.
char* xqString::makeWritable(std::size_t capacity)
{
    const bool isOwn = isAlone();
    if (isOwn && capacity <= buffer().capacity)
        return const_cast<char*>(text_);
    capacity = std::max<std::size_t>(capacity, length_);
    Buffer* target;
    const std::size_t oldSize = isOwn ? sizeof(Buffer) + buffer().capacity + 1 : 0;
    if (oldSize > std::max(largestKeptBlock, blockSizes.front())) {
        if (capacity > maxLength)
            throw xqExMemory();
        target = static_cast<Buffer*>(std::realloc(&buffer(), sizeof(Buffer) + capacity + 1));
        if (!target)
            throw xqExMemory();
        target->capacity = static_cast<std::uint32_t>(capacity);
    } else {
        target = allocate(capacity);
        std::memcpy(target + 1, c_str(), length_ + std::size_t{1});
        release();
    }
    isCounted_ = true;
    text_ = reinterpret_cast<char*>(target + 1);
    return const_cast<char*>(text_);
}

// Doubles at least, so that appending costs the same however long the text gets.
char* xqString::makeRoom(std::size_t extra)
{
    if (extra > maxLength - length_)
        throw xqExMemory();
    if (!hasRoom(extra))
        makeWritable(std::min(length_ + std::max<std::size_t>(extra, length_), maxLength));
    return const_cast<char*>(text_);
}

// This string when the text is a piece of it, which a change would move or write over.
xqString xqString::ownerOf(std::string_view text) const noexcept
{
    const std::less_equal<> isBefore;
    const bool isInside = isBefore(text_, text.data()) && isBefore(text.data(), text_ + length_);
    return isInside ? *this : xqString();
}

void xqString::assignCopy(std::string_view text)
{
    if (text.data())
        assignText(upToZero(text));
}

// The text holds no 0 byte, and this string is null.
void xqString::assignText(std::string_view text)
{
    if (text.empty()) {
        text_ = "";
        return;
    }
    text_ = reinterpret_cast<char*>(allocate(text.size()) + 1);
    isCounted_ = true;
    std::memcpy(const_cast<char*>(text_), text.data(), text.size());
    setLength(text.size());
}

void xqString::assignBytes(std::string_view bytes)
{
    if (bytes.starts_with("\xEF\xBB\xBF"))
        assignCopy(bytes.substr(3));
    else if (const UTF16Order order = DetectUTF16Order(bytes); order != UTF16Order::unknown)
        assignCopy(UCS4ToUTF8(UTF16ToUCS4(bytes, order)));
    else
        assignCopy(bytes);
}

xqString::xqString(const char* text)
{
    if (!text)
        return;
    const std::string_view bytes(text);
    if (DetectUTF16Order(bytes) != UTF16Order::unknown)
        ThrowEngineError(EngineError::internal);
    assignBytes(bytes);
}

xqString::xqString(std::string_view bytes)
{
    assignBytes(bytes);
}

xqString::xqString(std::u32string_view codePoints)
{
    assignCopy(UCS4ToUTF8(codePoints));
}

xqString::xqString(std::string_view bytes, const xqCharConverter* converter)
{
    const bool hasMark = DetectUTF16Order(bytes) != UTF16Order::unknown;
    if (converter ? converter->isUTF8() : hasMark) {
        assignBytes(bytes);
    } else if (bytes.data()) {
        const xqCharConverter& source = converter ? *converter : GetLatin1Converter();
        const bool hasWideUnits = source.isUTF16() || source.isUTF32();
        if (!hasWideUnits && bytes.starts_with("\xEF\xBB\xBF")) // some programs put it anywhere
            bytes.remove_prefix(3);
        assignCopy(UCS4ToUTF8(source.toUCS4(bytes)));
    }
}

xqString::xqString(xqAtom atom)
{
    if (atom)
        *this = borrow(atom.view());
}

xqString xqString::borrow(std::string_view text) noexcept
{
    xqString result;
    if (text.starts_with("\xEF\xBB\xBF"))
        text.remove_prefix(3);
    result.text_ = text.data();
    result.length_ = static_cast<std::uint32_t>(text.size());
    return result;
}

xqString xqString::fromResource(std::uint16_t messageId)
{
    xqString result;
    result.loadResource(messageId);
    return result;
}

#define CONSTANT(name, text)                                                                       \
    const xqString& xqString::name()                                                               \
    {                                                                                              \
        static const xqString constant = text##_xq;                                                \
        return constant;                                                                           \
    }
CONSTANT(getEmpty, "")
CONSTANT(getSpace, " ")
CONSTANT(getEquals, "=")
CONSTANT(getOne, "1")
CONSTANT(getMinusOne, "-1")
CONSTANT(getZero, "0")
CONSTANT(getAmpersand, "&")
CONSTANT(getSemicolon, ";")
CONSTANT(getWhitespaceSet,
    "\t\n\v\f\r \u00A0\u2000\u2001\u2002\u2003\u2004\u2005\u2006\u2007\u2008\u2009\u200A\u200B"
    "\u3000\uFEFF")
#undef CONSTANT

char32_t xqString::nextLongCodePoint(std::size_t& position) const noexcept
{
    if (position >= length_)
        return 0;
    const auto lead = static_cast<unsigned char>(text_[position]);
    const auto ones = static_cast<std::size_t>(std::countl_one(lead));
    const std::size_t count = std::max<std::size_t>(ones, 2);
    if (count > 6 || count > length_ - position) {
        ++position;
        return 0;
    }
    char32_t codePoint = lead & (0x7FU >> count);
    for (std::size_t i = 1; i < count; ++i)
        codePoint = codePoint << 6 | (static_cast<unsigned char>(text_[position + i]) & 0x3F);
    position += count;
    return codePoint;
}

char32_t xqString::prevCodePoint(std::size_t& position) const noexcept
{
    if (position == 0 || length_ == 0)
        return 0;
    position = std::min<std::size_t>(position, length_) - 1;
    while (position > 0 && (text_[position] & 0xC0) == 0x80)
        --position;
    std::size_t start = position;
    return nextCodePoint(start);
}

std::size_t xqString::countCodePoints(std::size_t start, std::size_t count) const noexcept
{
    std::size_t position = std::min<std::size_t>(start, length_);
    const std::size_t end = position + std::min<std::size_t>(count, length_ - position);
    std::size_t result = 0;
    for (; position < end; ++result)
        nextCodePoint(position);
    return result;
}

xqString& xqString::reserve(std::size_t capacity)
{
    makeWritable(std::max<std::size_t>(capacity, length_));
    return *this;
}

void xqString::clear() noexcept
{
    if (length_)
        *this = getEmpty();
}

xqString& xqString::append(std::string_view text)
{
    return text.empty() ? *this : appendText(upToZero(text));
}

xqString& xqString::appendGrowing(std::string_view text)
{
    if (text.empty())
        return *this;
    const xqString kept = ownerOf(text);
    makeRoom(text.size());
    return appendText(text);
}

xqString& xqString::append(const char* text)
{
    if (isNull())
        return *this = xqString(text);
    return text ? appendText(text) : *this;
}

xqString& xqString::appendChar(char byte)
{
    if (byte) {
        makeRoom(1)[length_] = byte;
        setLength(length_ + std::size_t{1});
    }
    return *this;
}

xqString& xqString::appendCodePoint(char32_t codePoint)
{
    if (codePoint < 0x80)
        return appendChar(static_cast<char>(codePoint));
    std::string character;
    AppendUTF8Char(character, codePoint);
    return append(character);
}

xqString& xqString::replace(std::string_view other, std::size_t start, std::size_t count)
{
    start = std::min<std::size_t>(start, length_);
    count = std::min<std::size_t>(count, length_ - start);
    if (start == length_)
        return append(other);
    other = upToZero(other);
    const xqString kept = ownerOf(other);
    char* text = makeRoom(other.size());
    const std::size_t rest = length_ - start - count;
    std::memmove(text + start + other.size(), text + start + count, rest);
    other.copy(text + start, other.size());
    setLength(start + other.size() + rest);
    return *this;
}

xqString& xqString::replaceCodePoints(std::string_view other, std::size_t start, std::size_t count)
{
    const auto advance = [&](std::size_t from, std::size_t characters) {
        while (characters-- > 0 && from < length_)
            nextCodePoint(from);
        return from;
    };
    const std::size_t begin = advance(0, start);
    return replace(other, begin, advance(begin, count) - begin);
}

xqString& xqString::replaceAll(std::string_view find, std::string_view replacement)
{
    if (find.empty())
        return *this;
    std::optional<std::size_t> match = this->find(find);
    if (!match)
        return *this;
    const std::string_view old = view();
    std::string result;
    std::size_t done = 0;
    for (; match; match = this->find(find, done)) {
        result.append(old, done, *match - done).append(replacement);
        done = *match + find.size();
        if (result.size() > maxLength)
            throw xqExMemory();
    }
    result.append(old, done);
    xqString replaced;
    replaced.assignCopy(result);
    return *this = std::move(replaced);
}

xqString& xqString::remove(std::size_t start, std::size_t count)
{
    start = std::min<std::size_t>(start, length_);
    count = std::min<std::size_t>(count, length_ - start);
    if (count == 0)
        return *this;
    if (start + count == length_)
        return truncate(start);
    if (!isCounted_ && start == 0) { // a borrowed text can start later
        text_ += count;
        length_ -= static_cast<std::uint32_t>(count);
        return *this;
    }
    char* text = makeWritable(length_);
    const std::size_t rest = length_ - start - count;
    std::memmove(text + start, text + start + count, rest);
    setLength(start + rest);
    return *this;
}

xqString& xqString::truncate(std::size_t length)
{
    if (length >= length_)
        return *this;
    if (length == 0) {
        clear();
    } else if (isAlone()) {
        setLength(length);
    } else {
        xqString shorter;
        shorter.assignText({text_, length});
        *this = std::move(shorter);
    }
    return *this;
}

xqString& xqString::setCharAt(char byte, std::size_t position)
{
    if (byte && position < length_)
        makeWritable(length_)[position] = byte;
    return *this;
}

xqString& xqString::fill(std::size_t count, char byte)
{
    xqString filled = getEmpty();
    if (count > 0 && byte) {
        std::memset(filled.makeRoom(count), byte, count);
        filled.setLength(count);
    }
    return *this = std::move(filled);
}

xqString& xqString::toUpperRange(std::size_t start, std::size_t count)
{
    start = std::min<std::size_t>(start, length_);
    count = std::min<std::size_t>(count, length_ - start);
    if (count > 0) {
        char* text = makeWritable(length_) + start;
        std::transform(text, text + count, text, [](char byte) {
            return byte >= 'a' && byte <= 'z' ? static_cast<char>(byte - ('a' - 'A')) : byte;
        });
    }
    return *this;
}

xqString& xqString::toLowerRange(std::size_t start, std::size_t count)
{
    start = std::min<std::size_t>(start, length_);
    count = std::min<std::size_t>(count, length_ - start);
    if (count > 0) {
        char* text = makeWritable(length_) + start;
        std::transform(text, text + count, text, [](char c) { return toASCIILower(c); });
    }
    return *this;
}

xqString& xqString::trimLeadingSpace()
{
    std::size_t start = 0;
    while (start < length_ && IsAsciiSpace(static_cast<unsigned char>(text_[start])))
        ++start;
    return remove(0, start);
}

xqString& xqString::trimTrailingSpace()
{
    std::size_t end = length_;
    while (end > 0 && IsAsciiSpace(static_cast<unsigned char>(text_[end - 1])))
        --end;
    return truncate(end);
}

xqString xqString::substring(std::size_t start, std::size_t count) const
{
    start = std::min<std::size_t>(start, length_);
    count = std::min<std::size_t>(count, length_ - start);
    if (count == 0)
        return getEmpty();
    if (count == length_)
        return *this;
    xqString result;
    result.assignText({text_ + start, count});
    return result;
}

// Scripts of documents choose both texts, so a long one that nearly matches everywhere mustn't take
// forever.
std::size_t xqString::findLongText(std::string_view other, std::size_t start) const noexcept
{
    const char* text = c_str();
    if (start > length_)
        return std::string_view::npos;
    const void* found = memmem(text + start, length_ - start, other.data(), other.size());
    return found ? static_cast<std::size_t>(static_cast<const char*>(found) - text)
                 : std::string_view::npos;
}

std::optional<std::size_t> xqString::findNoCase(
    std::string_view other, std::size_t start) const noexcept
{
    if (start > length_)
        return std::nullopt;
    const std::string_view text = view();
    const auto match = std::search(text.begin() + static_cast<std::ptrdiff_t>(start), text.end(),
        other.begin(), other.end(), equalsNoCase);
    if (match == text.end() && !other.empty())
        return std::nullopt;
    return static_cast<std::size_t>(match - text.begin());
}

bool xqString::containsCodePoint(char32_t codePoint) const noexcept
{
    for (std::size_t position = 0; position < length_;) {
        if (nextCodePoint(position) == codePoint)
            return true;
    }
    return false;
}

std::size_t xqString::spanIn(const xqString& set, std::size_t start) const noexcept
{
    const CharacterSet characters(set);
    std::size_t end = std::min<std::size_t>(start, length_);
    start = end;
    for (std::size_t next = end; next < length_ && characters.has(nextCodePoint(next));)
        end = next;
    return end - start;
}

std::size_t xqString::spanNotIn(const xqString& set, std::size_t start) const noexcept
{
    const CharacterSet characters(set);
    std::size_t end = std::min<std::size_t>(start, length_);
    start = end;
    for (std::size_t next = end; next < length_ && !characters.has(nextCodePoint(next));)
        end = next;
    return end - start;
}

std::optional<xqString> xqString::nextToken(const xqString& delimiters, std::size_t& position) const
{
    position = std::min<std::size_t>(position, length_);
    position += spanIn(delimiters, position);
    if (position == length_)
        return std::nullopt;
    const std::size_t start = position;
    position += spanNotIn(delimiters, position);
    return substring(start, position - start);
}

std::optional<xqString> xqString::takeWord()
{
    std::size_t start = 0;
    for (std::size_t next = 0; next < length_ && separatesWords(nextCodePoint(next));)
        start = next;
    if (start == length_) {
        clear();
        return std::nullopt;
    }

    std::size_t end = start;
    while (end < length_ && isPlainWordByte(text_[end]))
        ++end;
    xqString word = ""_xq;
    bool isQuoted = false;
    bool isEscaped = false;
    std::size_t copied = start; // plain text before it is in the word already
    while (end < length_) {
        std::size_t next = end;
        const char32_t c = nextCodePoint(next);
        if (!isQuoted && separatesWords(c))
            break;
        const bool isMark = c == '"' || (c == '\\' && isQuoted);
        if (isMark || isEscaped) {
            word.append(substring(copied, end - copied));
            copied = isMark ? next : end;
            if (!isMark)
                word.appendChar('\\'); // it escaped nothing
            else if (c == '"' && isEscaped)
                word.appendChar('"');
            else if (c == '"')
                isQuoted = !isQuoted;
            isEscaped = c == '\\' && isMark;
        }
        end = next;
    }
    word.append(substring(copied, end - copied));
    remove(0, end);
    return word;
}

int xqString::compare(std::string_view other, std::size_t limit) const noexcept
{
    return signOf(cut(view(), limit).compare(cut(other, limit)));
}

int xqString::compareNoCase(std::string_view other, std::size_t limit) const noexcept
{
    const std::string_view a = cut(view(), limit);
    const std::string_view b = cut(other, limit);
    const auto [inA, inB] = std::mismatch(a.begin(), a.end(), b.begin(), b.end(), equalsNoCase);
    if (inA == a.end() || inB == b.end())
        return (inA != a.end()) - (inB != b.end());
    return static_cast<unsigned char>(toASCIILower(*inA))
            < static_cast<unsigned char>(toASCIILower(*inB))
        ? -1
        : 1;
}

namespace {

template <class Class>
bool isAll(const xqString& text, std::size_t start, std::size_t count, Class isOfClass)
{
    std::size_t position = std::min(start, text.length());
    const std::size_t end = position + std::min(count, text.length() - position);
    if (position == end)
        return false;
    while (position < end) {
        if (!isOfClass(text.nextCodePoint(position)))
            return false;
    }
    return true;
}

}

bool xqString::isAllDigits(std::size_t start, std::size_t count) const noexcept
{
    return isAll(*this, start, count, IsDigitChar);
}

bool xqString::isAllLetters(std::size_t start, std::size_t count) const noexcept
{
    return isAll(*this, start, count, IsLetterOrMark);
}

bool xqString::isAllSpace(std::size_t start, std::size_t count) const noexcept
{
    return isAll(*this, start, count, IsAsciiSpace);
}

std::string xqString::toEncodedArray(const xqCharConverter* converter) const
{
    if (!converter || converter->isUTF8())
        return std::string(view());
    return converter->convert(GetUTF8Converter(), view());
}

std::string xqString::toEncodedArrayByName(const xqString& characterSet) const
{
    return toEncodedArray(xqCharConverter::createConverter(characterSet).get());
}

xqString& xqString::assignDouble(double value, std::int32_t precision, bool trim)
{
    std::array<char, 400> buffer;
    if (!std::isfinite(value))
        return *this = getZero();
    const auto end = std::to_chars(buffer.data(), buffer.data() + buffer.size(), value,
        std::chars_format::fixed, std::clamp(precision, 0, 15));
    std::string_view text(buffer.data(), static_cast<std::size_t>(end.ptr - buffer.data()));
    if (trim && text.find('.') != std::string_view::npos) {
        text = text.substr(0, text.find_last_not_of('0') + 1);
        if (text.ends_with('.'))
            text.remove_suffix(1);
    }
    return *this = xqString(text);
}

xqString& xqString::assignLong(std::int64_t value)
{
    return *this = xqString(std::to_string(value));
}

xqString& xqString::assignUnsignedLong(std::uint64_t value)
{
    return *this = xqString(std::to_string(value));
}

bool xqString::toDouble(double& value) const
{
    char* end = nullptr;
    value = strtod_l(c_str(), &end, cLocale());
    return !isEmpty() && end == c_str() + length_;
}

bool xqString::toLong(std::int64_t& value, int base) const
{
    char* end = nullptr;
    value = std::strtoll(c_str(), &end, base == 8 || base == 16 ? base : 10);
    return !isEmpty() && end == c_str() + length_;
}

bool xqString::toInt(std::int32_t& value, int base) const
{
    std::int64_t wide = 0;
    const bool isNumber = toLong(wide, base);
    value = static_cast<std::int32_t>(wide);
    return isNumber;
}

bool xqString::toUnsigned(std::uint32_t& value, int base) const
{
    char* end = nullptr;
    value = static_cast<std::uint32_t>(
        std::strtoull(c_str(), &end, base == 8 || base == 16 ? base : 10));
    return !isEmpty() && end == c_str() + length_;
}

xqString ConcatStrings(const xqString& a, std::string_view b)
{
    xqString result = a;
    result.append(b);
    return result;
}
