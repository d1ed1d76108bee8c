#include "forms/util/strings/marked_string.h"

#include "forms/host/tables/host_calls.h"
#include "forms/host/values/host_memory.h"
#include "forms/util/strings/form_string.h"
#include "forms/util/strings/unicode_text.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <strings.h>

namespace {

template <class... Strings> void requireStrings(Strings... strings)
{
    if ((!strings || ...))
        raiseHostError(errBadParameter);
}

void requireCount(std::size_t count)
{
    if (count == 0)
        raiseHostError(errBadParameter);
}

bool areMarked(const char* a, const char* b)
{
    return IsMarkedString(a) && IsMarkedString(b);
}

char16_t lowerASCII(char16_t unit)
{
    return unit >= u'A' && unit <= u'Z' ? unit + (u'a' - u'A') : unit;
}

char16_t sameCase(char16_t unit)
{
    return unit;
}

// Compares at most `count` whole units, up to an equal zero unit.
template <char16_t (*fold)(char16_t)>
int compareUnits(const char* a, const char* b, std::size_t count)
{
    for (; count >= 2; a += 2, b += 2, count -= 2) {
        const char16_t first = fold(unitAt(a)), second = fold(unitAt(b));
        if (first != second)
            return first < second ? -1 : 1;
        if (first == 0)
            break;
    }
    return 0;
}

constexpr std::size_t unlimited = static_cast<std::size_t>(-1);

}

bool IsMarkedString(const char* s)
{
    return s && s[0] == '\xFE' && s[1] == '\xFF';
}

std::size_t StringLength(const char* s)
{
    if (!s)
        return 0;
    return IsMarkedString(s) ? UTF16ByteLength(s) : std::strlen(s);
}

std::size_t UTF16ByteLength(const char* s)
{
    std::size_t length = 0;
    while (s && unitAt(s + length) != 0)
        length += 2;
    return length;
}

char* DupString(const char* s)
{
    if (!s)
        return nullptr;
    const std::size_t length = StringLength(s);
    auto* copy = static_cast<char*>(PeluSupport.allocMemory(length + 2));
    requireStrings(copy);
    std::memcpy(copy, s, length);
    copy[length] = copy[length + 1] = 0;
    return copy;
}

void CopyStringN(char* destination, const char* source, std::size_t size)
{
    requireStrings(destination, source);
    requireCount(size);
    if (IsMarkedString(source) && size > 1)
        return CopyUTF16N(destination, source, size);
    const std::size_t length = std::min(std::strlen(source), size - 1);
    std::memcpy(destination, source, length);
    destination[length] = 0;
}

void CopyUTF16N(char* destination, const char* source, std::size_t size)
{
    requireStrings(destination, source);
    requireCount(size);
    if (size < 2)
        return;
    const std::size_t length = std::min(UTF16ByteLength(source), (size - 2) & ~std::size_t{1});
    std::memcpy(destination, source, length);
    destination[length] = destination[length + 1] = 0;
}

bool AppendStringN(char* destination, const char* source, std::size_t size)
{
    requireStrings(destination, source);
    requireCount(size);
    const bool marked = IsMarkedString(destination);
    const FormString converted = FormString(source, FormString::detect)
                                     .as(marked ? FormString::utf16 : FormString::pdfDocEncoding);
    const std::string_view text = converted.bytes().substr(marked ? 2 : 0);
    const std::size_t used = StringLength(destination);
    const std::size_t terminator = marked ? 2 : 1;
    if (used + terminator > size)
        return text.empty();
    std::size_t length = std::min(text.size(), size - used - terminator);
    if (marked)
        length &= ~std::size_t{1};
    std::memcpy(destination + used, text.data(), length);
    std::memset(destination + used + length, 0, terminator);
    return length == text.size();
}

int CompareStrings(const char* a, const char* b)
{
    requireStrings(a, b);
    return areMarked(a, b) ? compareUnits<sameCase>(a, b, unlimited) : std::strcmp(a, b);
}

int CompareStringsN(const char* a, const char* b, std::size_t count)
{
    requireStrings(a, b);
    requireCount(count);
    return areMarked(a, b) ? CompareUTF16N(a, b, count) : std::strncmp(a, b, count);
}

int CompareUTF16N(const char* a, const char* b, std::size_t count)
{
    requireStrings(a, b);
    requireCount(count);
    return compareUnits<sameCase>(a, b, count);
}

int CompareStringsNoCase(const char* a, const char* b)
{
    requireStrings(a, b);
    return areMarked(a, b) ? compareUnits<lowerASCII>(a, b, unlimited) : strcasecmp(a, b);
}

int CompareStringsNoCaseN(const char* a, const char* b, std::size_t count)
{
    requireStrings(a, b);
    requireCount(count);
    return areMarked(a, b) ? CompareUTF16NoCaseN(a, b, count) : strncasecmp(a, b, count);
}

int CompareUTF16NoCaseN(const char* a, const char* b, std::size_t count)
{
    requireStrings(a, b);
    requireCount(count);
    return compareUnits<lowerASCII>(a, b, count);
}

bool StringsEqual(const char* a, const char* b)
{
    return a && b ? CompareStrings(a, b) == 0 : a == b;
}

const char* FindChar(const char* s, char16_t character)
{
    requireStrings(s);
    if (IsMarkedString(s))
        return FindCharBE16(s, character);
    return character <= 0xFF ? std::strchr(s, character) : nullptr;
}

const char* FindCharBE16(const char* s, char16_t character)
{
    requireStrings(s);
    for (; unitAt(s) != 0; s += 2)
        if (unitAt(s) == character)
            return s;
    return nullptr;
}

const char* FindLastChar(const char* s, char c)
{
    requireStrings(s);
    return std::strrchr(s, c);
}

const char* FindSubstring(const char* s, const char* part)
{
    requireStrings(s, part);
    return std::strstr(s, part);
}

const char* FindSubstringUTF16(const char* s, const char* part)
{
    requireStrings(s, part);
    const std::size_t length = UTF16ByteLength(part);
    for (; unitAt(s) != 0; s += 2)
        if (compareUnits<sameCase>(s, part, length) == 0)
            return s;
    return nullptr;
}

int StringToInt(const char* s)
{
    return static_cast<int>(StringToLong(s));
}

long StringToLong(const char* s)
{
    requireStrings(s);
    return std::strtol(s, nullptr, 10);
}

bool TrimSpaces(char* s)
{
    requireStrings(s);
    if (IsMarkedString(s)) {
        std::u16string units = fromBigEndian({s, UTF16ByteLength(s)});
        const bool anythingLeft = TrimSpacesUTF16(units);
        const std::string trimmed = toBigEndian(units);
        std::memcpy(s, trimmed.c_str(), trimmed.size() + 1);
        s[trimmed.size() + 1] = 0;
        return anythingLeft;
    }
    const char* end = s + std::strlen(s);
    const char* start = std::find_if_not<const char*>(s, end, IsSpaceChar);
    while (end > start && IsSpaceChar(end[-1]))
        --end;
    std::memmove(s, start, end - start);
    s[end - start] = 0;
    return end > start;
}

void putUnit(char* s, char16_t unit)
{
    s[0] = static_cast<char>(unit >> 8);
    s[1] = static_cast<char>(unit);
}

std::string toBigEndian(std::u16string_view units)
{
    std::string bytes(units.size() * 2, 0);
    for (std::size_t i = 0; i < units.size(); ++i)
        putUnit(&bytes[2 * i], units[i]);
    return bytes;
}

std::u16string fromBigEndian(std::string_view bytes)
{
    std::u16string units(bytes.size() / 2, 0);
    for (std::size_t i = 0; i < units.size(); ++i)
        units[i] = unitAt(&bytes[2 * i]);
    return units;
}
