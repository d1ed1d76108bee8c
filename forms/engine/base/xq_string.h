#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

class xqAtom;
class xqCharConverter;

// The text of the forms engine: UTF-8 without 0 bytes, and a 0 byte after its end. Positions and
// lengths count bytes; starts and counts beyond the text are cut to it.
//
// Copies share one text until one of them is changed, and a borrowed text is not copied at all. A
// string may have no text, which isn't the same as an empty one, though both compare equal. Strings
// belong to the host's main thread.
class xqString {
public:
    static constexpr std::size_t toEnd = static_cast<std::size_t>(-1);
    // A longer text raises xqExMemory.
    static constexpr std::size_t maxLength = (std::size_t{1} << 30) - 1;

    constexpr xqString() noexcept = default; // no text
    // A copy of the text. A UTF-8 byte-order mark is left out; one of UTF-16 raises
    // EngineError::internal, as the length isn't known.
    xqString(const char* text);
    // A copy up to the first 0 byte. Without a UTF-8 byte-order mark, and converted when it starts
    // with one of UTF-16.
    explicit xqString(std::string_view bytes);
    explicit xqString(std::u32string_view codePoints);
    // Text in another character set. Without a converter: UTF-16 when it starts with the mark, else
    // Latin-1.
    xqString(std::string_view bytes, const xqCharConverter* converter);
    // Borrows the atom's text.
    xqString(xqAtom atom);
    // Doesn't copy the text, which must live as long as every copy of the string: for constants
    // only.
    static xqString borrow(std::string_view text) noexcept;
    // The localised text of an engine message; empty when there is none, as without a host.
    static xqString fromResource(std::uint16_t messageId);

    xqString(const xqString& other) noexcept
        : text_(other.text_)
        , length_(other.length_)
        , isCounted_(other.isCounted_)
    {
        if (isCounted_)
            ++buffer().uses;
    }
    xqString(xqString&& other) noexcept
        : text_(std::exchange(other.text_, nullptr))
        , length_(std::exchange(other.length_, 0))
        , isCounted_(std::exchange(other.isCounted_, false))
    {
    }
    xqString& operator=(const xqString& other) noexcept { return *this = xqString(other); }
    xqString& operator=(xqString&& other) noexcept
    {
        xqString taken(std::move(other)); // the other one is null from then on
        std::swap(text_, taken.text_);
        std::swap(length_, taken.length_);
        std::swap(isCounted_, taken.isCounted_);
        return *this;
    }
    ~xqString() { release(); }

    // The shared constants.
    static const xqString& getEmpty();
    static const xqString& getSpace();
    static const xqString& getEquals();
    static const xqString& getOne();
    static const xqString& getMinusOne();
    static const xqString& getZero();
    static const xqString& getAmpersand();
    static const xqString& getSemicolon();
    static const xqString& getWhitespaceSet(); // what takeWord takes for white space

    const char* c_str() const noexcept { return text_ ? text_ : ""; }
    std::string_view view() const noexcept { return {c_str(), length_}; }
    operator std::string_view() const noexcept { return view(); }
    std::size_t length() const noexcept { return length_; }
    bool isEmpty() const noexcept { return length_ == 0; }
    bool isNull() const noexcept { return !text_; }
    char lastChar() const noexcept { return length_ ? text_[length_ - 1] : '\0'; }

    // The code point at the position, which moves behind it. 0 at the end and, one byte further,
    // for bytes that are no UTF-8: loop on the position, not on the result.
    char32_t nextCodePoint(std::size_t& position) const noexcept
    {
        if (position < length_ && static_cast<signed char>(text_[position]) >= 0)
            return static_cast<char32_t>(text_[position++]);
        return nextLongCodePoint(position);
    }
    // The code point before the position, which moves onto it; 0 at the start.
    char32_t prevCodePoint(std::size_t& position) const noexcept;
    std::size_t countCodePoints(std::size_t start = 0, std::size_t count = toEnd) const noexcept;

    // Room for a text of that length, so that appending needn't grow it.
    xqString& reserve(std::size_t capacity);
    // Empties the text; a null string stays null.
    void clear() noexcept;
    xqString& append(const xqString& other) // shares the other's text when this has none
    {
        if (isEmpty() && !isCounted_ && !other.isEmpty())
            return *this = other;
        return appendText(other);
    }
    xqString& append(std::string_view text);
    xqString& append(const char* text); // null is nothing
    xqString& appendChar(char byte); // a 0 byte is nothing
    xqString& appendCodePoint(char32_t codePoint);
    // Replaces a part; a count of 0 inserts.
    xqString& replace(std::string_view other, std::size_t start, std::size_t count);
    xqString& replaceCodePoints(std::string_view other, std::size_t start, std::size_t count);
    // From left to right, without overlaps.
    xqString& replaceAll(std::string_view find, std::string_view replacement);
    xqString& remove(std::size_t start, std::size_t count = toEnd);
    xqString& truncate(std::size_t length);
    xqString& setCharAt(
        char byte, std::size_t position); // nothing for a 0 byte or outside the text
    xqString& fill(std::size_t count, char byte);
    // ASCII letters alone change.
    xqString& toUpperRange(std::size_t start = 0, std::size_t count = toEnd);
    xqString& toLowerRange(std::size_t start = 0, std::size_t count = toEnd);
    // Space and Blank are the same today: the white space of ASCII.
    xqString& trimLeadingSpace();
    xqString& trimTrailingSpace();
    xqString& trimLeadingBlank() { return trimLeadingSpace(); }
    xqString& trimTrailingBlank() { return trimTrailingSpace(); }
    xqString& trimBlank() { return trimLeadingSpace().trimTrailingSpace(); }

    // Never null.
    xqString substring(std::size_t start, std::size_t count = toEnd) const;

    // An empty text is found wherever the search starts.
    std::optional<std::size_t> find(std::string_view other, std::size_t start = 0) const noexcept
    {
        const std::size_t position
            = other.size() <= 32 ? view().find(other, start) : findLongText(other, start);
        return position == std::string_view::npos ? std::nullopt : std::optional(position);
    }
    std::optional<std::size_t> findNoCase(
        std::string_view other, std::size_t start = 0) const noexcept;
    std::optional<std::size_t> findChar(char byte, std::size_t start = 0) const noexcept
    {
        return find({&byte, 1}, start);
    }
    bool containsChar(char byte) const noexcept { return findChar(byte).has_value(); }
    bool containsCodePoint(char32_t codePoint) const noexcept;
    // The number of bytes from the start whose characters are all in the set, or all outside it.
    std::size_t spanIn(const xqString& set, std::size_t start = 0) const noexcept;
    std::size_t spanNotIn(const xqString& set, std::size_t start = 0) const noexcept;

    // The next run of characters that are no delimiters; nothing when none is left. The position
    // moves behind it.
    std::optional<xqString> nextToken(const xqString& delimiters, std::size_t& position) const;
    // Takes the first word out of the string. "..." holds words together, and in it \" is a quote.
    std::optional<xqString> takeWord();

    // -1, 0 or 1, by bytes; a null or empty text comes first. A limit of 0 is none.
    int compare(std::string_view other, std::size_t limit = 0) const noexcept;
    int compareNoCase(std::string_view other, std::size_t limit = 0) const noexcept;

    // False for an empty range.
    bool isAllDigits(std::size_t start = 0, std::size_t count = toEnd) const noexcept;
    bool isAllLetters(std::size_t start = 0, std::size_t count = toEnd) const noexcept;
    bool isAllSpace(std::size_t start = 0, std::size_t count = toEnd) const noexcept;

    // The text in that character set; as it is without a converter or without such a character set.
    std::string toEncodedArray(const xqCharConverter* converter) const;
    std::string toEncodedArrayByName(const xqString& characterSet) const;

    // "." is the decimal point whatever the C library's locale, of at most 15 decimals. Trimming
    // leaves zeros at the end out. Infinite values become "0".
    xqString& assignDouble(double value, std::int32_t precision, bool trim);
    xqString& assignLong(std::int64_t value);
    xqString& assignUnsignedLong(std::uint64_t value);
    // What was read is set in any case; false when that was not the whole text. Bases are 8, 10 and
    // 16.
    bool toDouble(double& value) const;
    bool toLong(std::int64_t& value, int base = 10) const;
    bool toInt(std::int32_t& value, int base = 10) const;
    bool toUnsigned(std::uint32_t& value, int base = 10) const;

    // False, and an empty text, when the message has none.
    bool loadResource(std::uint16_t messageId);

    friend bool operator==(const xqString& a, const xqString& b) noexcept
    {
        return a.text_ == b.text_ ? a.length_ == b.length_ : a.view() == b.view();
    }
    friend bool operator==(const xqString& a, std::string_view b) noexcept { return a.view() == b; }
    friend bool operator==(const xqString& a, const char* b) noexcept
    {
        return a.view() == (b ? b : "");
    }
    friend std::strong_ordering operator<=>(const xqString& a, const xqString& b) noexcept
    {
        return a.view() <=> b.view();
    }

private:
    struct Buffer { // right before the text
        std::uint32_t capacity; // without the 0 byte at the end
        std::uint32_t uses;
    };

    Buffer& buffer() const noexcept
    {
        return *reinterpret_cast<Buffer*>(const_cast<char*>(text_) - sizeof(Buffer));
    }
    void release() noexcept
    {
        if (isCounted_ && --buffer().uses == 0)
            free(&buffer());
    }
    bool isAlone() const noexcept { return isCounted_ && buffer().uses == 1; }
    bool hasRoom(std::size_t extra) const noexcept
    {
        return isAlone() && extra <= buffer().capacity - length_;
    }
    static Buffer* allocate(std::size_t capacity);
    static void free(Buffer* buffer) noexcept;
    char* makeWritable(std::size_t capacity);
    char* makeRoom(std::size_t extra);
    void setLength(std::size_t length) noexcept
    {
        length_ = static_cast<std::uint32_t>(length);
        const_cast<char*>(text_)[length] = '\0';
    }
    xqString ownerOf(std::string_view text) const noexcept;
    // The text holds no 0 byte.
    xqString& appendText(std::string_view text)
    {
        if (!hasRoom(text.size()))
            return appendGrowing(text);
        char* end = const_cast<char*>(text_) + length_;
        length_ += static_cast<std::uint32_t>(text.size());
        std::memcpy(end, text.data(), text.size());
        end[text.size()] = '\0';
        return *this;
    }
    xqString& appendGrowing(std::string_view text);
    void assignCopy(std::string_view text);
    void assignText(std::string_view text);
    void assignBytes(std::string_view bytes);
    std::size_t findLongText(std::string_view other, std::size_t start) const noexcept;
    char32_t nextLongCodePoint(std::size_t& position) const noexcept;

    const char* text_ = nullptr;
    std::uint32_t length_ = 0;
    bool isCounted_ = false; // the text stands in a buffer that its users count
};

static_assert(sizeof(xqString) == 16);

// `"text"_xq` borrows the constant.
inline xqString operator""_xq(const char* text, std::size_t length) noexcept
{
    return xqString::borrow({text, length});
}

xqString ConcatStrings(const xqString& a, std::string_view b);

template <> struct std::hash<xqString> {
    std::size_t operator()(const xqString& text) const noexcept
    {
        return std::hash<std::string_view>{}(text.view());
    }
};
