/*
 * Measures, copies, appends and splits C strings, and writes numbers as text, within sizes that
 * the caller gives. Text behind a mark is handled in units of two bytes and ends with a zero unit,
 * other text in bytes up to a zero byte. The copying routines check their arguments, measure the
 * source no further than the size, and leave the cut and the terminator to copyCut. A Report ties
 * the handler to a routine's name, so that helpers can send messages too.
 */
#include "forms/util/strings/bounded_string.h"

#include "forms/util/strings/marked_string.h"

#include <algorithm>
#include <cstring>

namespace {

class Report {
public:
    Report(StringErrorHandler handler, const wchar_t* routine)
        : handler_(handler)
        , routine_(routine)
    {
    }
    void operator()(const wchar_t* message) const
    {
        if (handler_)
            handler_(message, routine_, 0, 0, 0);
    }

private:
    StringErrorHandler handler_;
    const wchar_t* routine_;
};

// The offset of the zero unit, or the size when there is none before.
std::size_t findZeroUnit(const char* s, std::size_t size)
{
    // Stops before a unit that would lie half outside: size 7 checks offsets 0, 2 and 4.
    for (std::size_t offset = 0; offset + 1 < size; offset += 2)
        if (unitAt(s + offset) == 0)
            return offset;
    return size;
}

// `length` bytes and a terminator, which is a character of `width` bytes.
int copyCut(char* destination, std::size_t size, const char* source, std::size_t length,
    std::size_t width, const Report& report)
{
    // The size is rounded down to whole characters, less one for the terminator: size 7 and width
    // 2 leave 6 - 2 = 4 bytes. A size below the width would wrap around, so callers check it
    // first.
    const std::size_t kept = std::min(length, size / width * width - width);
    std::memmove(destination, source, kept);
    std::memset(destination + kept, 0, width);
    if (kept < length)
        report(L"Destination too small");
    return 0;
}

int refuseCopy(char* destination, std::size_t size, StringErrorHandler handler)
{
    // Leaves an empty string where one can be written, so that the caller finds no stale text.
    if (destination && size > 0)
        *destination = 0;
    Report(handler, L"ASstrcpy_safe")(L"Bad parameter");
    return -1;
}

bool isEmptyOrMarked(const char* s)
{
    return unitAt(s) == 0 || IsMarkedString(s);
}

}

std::size_t miUCSStrlen_safe(const char* s, std::size_t maxSize, StringErrorHandler handler)
{
    const bool marked = IsMarkedString(s);
    const Report report(handler, marked ? L"miUCSStrlen_safe" : L"ASstrnlen_safe");
    if (!s) {
        report(L"Bad parameter");
        return 0;
    }
    const std::size_t length = marked ? findZeroUnit(s, maxSize) : strnlen(s, maxSize);
    if (length == maxSize)
        report(L"String greater than maxSize");
    return length;
}

int miUCSStrcpy_safe(
    char* destination, std::size_t size, const char* source, StringErrorHandler handler)
{
    if (IsMarkedString(source)) {
        const Report report(handler, L"miUCSStrcpy_safe");
        if (destination && size >= 2)
            return copyCut(destination, size, source, findZeroUnit(source, size), 2, report);
        report(L"Bad parameter");
        return -1;
    }
    if (!destination || !source || size == 0)
        return refuseCopy(destination, size, handler);
    return copyCut(
        destination, size, source, strnlen(source, size), 1, {handler, L"ASstrcpy_safe"});
}

int ASstrncpy_safe(char* destination, std::size_t size, const char* source, std::size_t count,
    StringErrorHandler handler)
{
    if (count == 0 && !destination && size == 0)
        return 0;
    if (!destination || !source || size == 0)
        return refuseCopy(destination, size, handler);
    return copyCut(destination, size, source, strnlen(source, std::min(count, size)), 1,
        {handler, L"ASstrncpy_safe"});
}

int ASstrcat_safe(
    char* destination, std::size_t size, const char* source, StringErrorHandler handler)
{
    const Report report(handler, L"ASstrcat_safe");
    if (!destination && size == 0)
        return 0;
    if (!destination || !source || size == 0) {
        if (destination)
            *destination = 0;
        report(L"Bad parameter");
        return -1;
    }
    const std::size_t used = strnlen(destination, size);
    if (used == size) {
        *destination = 0;
        report(L"Destination not null terminated");
        return -1;
    }
    const std::size_t room = size - used - 1;
    // Measures one byte more than fits, so that length > room tells of a cut. With size 8 and
    // "abc" in the buffer, room is 4; "defgh" measures 5 and "defg" is copied.
    const std::size_t length = strnlen(source, room + 1);
    std::memcpy(destination + used, source, std::min(length, room));
    destination[used + std::min(length, room)] = 0;
    if (length > room)
        report(L"Destination too small");
    return 0;
}

int miUCSStrcat_safe(
    char* destination, std::size_t size, const char* source, StringErrorHandler handler)
{
    const Report report(handler, L"miUCSStrcat_safe");
    // The order counts: pointers and size are checked before isEmptyOrMarked reads a unit.
    if (!source || !destination || size < 2 || !isEmptyOrMarked(destination)
        || !isEmptyOrMarked(source)) {
        if (!source && destination && size > 1)
            putUnit(destination, 0);
        report(L"Bad parameter");
        return -1;
    }
    // An even size keeps the zero unit that is put at size - 2 on a unit boundary.
    size &= ~std::size_t{1};
    const std::size_t used = findZeroUnit(destination, size);
    if (used == size) {
        putUnit(destination + size - 2, 0);
        report(L"Destination not null terminated");
        return -1;
    }
    const char* text = IsMarkedString(source) ? source + 2 : source;
    const std::size_t room = size - used - 2;
    const std::size_t length = std::min(findZeroUnit(text, room + 2), room + 2);
    std::memcpy(destination + used, text, std::min(length, room));
    putUnit(destination + used + std::min(length, room), 0);
    if (length > room)
        report(L"Destination too small");
    return 0;
}

int AS_xtox_safe(std::int64_t value, char* buffer, std::size_t size, int radix, bool negative,
    StringErrorHandler handler)
{
    const Report report(handler, L"AS_xtox_safe");
    if (!buffer) {
        report(L"Buffer is empty");
        return -1;
    }
    if (radix < 2 || radix > 36) {
        report(L"2 <= radix <= 36");
        return -1;
    }
    const auto bits = static_cast<std::uint64_t>(value);
    // Negated as unsigned, which also holds for the lowest 64-bit value.
    const std::uint64_t magnitude = negative ? -bits : bits;
    std::size_t digits = 0;
    // The 2 added below are for a sign and the terminator, so 255 in radix 16 needs 4 bytes. Zero
    // counts no digits here, and the 2 then hold "0" and its terminator.
    for (std::uint64_t rest = magnitude; rest != 0; rest /= radix)
        ++digits;
    if (size < digits + 2) {
        if (size > 0)
            *buffer = 0;
        report(L"Size of buffer < length of result");
        return -1;
    }
    char* end = buffer;
    std::uint64_t rest = magnitude;
    // Digits come out lowest first and the sign last: -255 in radix 16 is written "ff-" and
    // reversed to "-ff".
    do
        *end++ = "0123456789abcdefghijklmnopqrstuvwxyz"[rest % radix];
    while (rest /= radix);
    if (negative && magnitude != 0)
        *end++ = '-';
    *end = 0;
    std::reverse(buffer, end);
    return 0;
}

char* ASstrtok_safe(
    char* s, const char* delimiters, char*& rest, std::size_t maxLength, StringErrorHandler handler)
{
    const Report report(handler, L"ASstrtok_safe");
    if (s && strnlen(s, maxLength) == maxLength) {
        report(L"String greater than maxSize");
        return nullptr;
    }
    if (!delimiters || (!s && !rest)) {
        report(L"Bad parameter");
        return nullptr;
    }
    // Leading delimiters are skipped, so no token is empty: "a,,b" split at "," gives "a", "b",
    // then null.
    char* token = (s ? s : rest) + std::strspn(s ? s : rest, delimiters);
    if (!*token) {
        rest = token;
        return nullptr;
    }
    // The delimiter is overwritten to end the token. At the end of the text `rest` stays on the
    // terminator, so the next call gives null.
    rest = token + std::strcspn(token, delimiters);
    if (*rest)
        *rest++ = 0;
    return token;
}
