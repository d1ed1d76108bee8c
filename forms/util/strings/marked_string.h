#pragma once

#include <cstddef>
#include <string>
#include <string_view>

// C strings that may carry UTF-16: one that starts with FE FF holds 16-bit units behind that mark,
// high byte first, and ends with a zero unit; any other holds bytes and ends with a zero byte.
// Where two strings meet, they are handled as UTF-16 only when both have the mark. Lengths count
// bytes, the mark included.
//
// Unless said otherwise a null string raises errBadParameter, and so does a count of 0.

bool IsMarkedString(const char* s); // false for null

std::size_t StringLength(const char* s); // 0 for null
std::size_t UTF16ByteLength(const char* s); // to the first zero unit, mark or not; 0 for null
char* DupString(const char* s); // in host memory, with two zero bytes behind it; null for null

// Buffers of `size` bytes. They are always terminated; what does not fit is cut, between units.
void CopyStringN(char* destination, const char* source, std::size_t size);
void CopyUTF16N(char* destination, const char* source, std::size_t size);
// Converts the source to the form of the destination first. False when something was cut.
bool AppendStringN(char* destination, const char* source, std::size_t size);

// Below 0, 0 or above 0.
int CompareStrings(const char* a, const char* b);
int CompareStringsN(const char* a, const char* b, std::size_t count);
int CompareUTF16N(const char* a, const char* b, std::size_t count);
// The case of ASCII letters is ignored.
int CompareStringsNoCase(const char* a, const char* b);
int CompareStringsNoCaseN(const char* a, const char* b, std::size_t count);
int CompareUTF16NoCaseN(const char* a, const char* b, std::size_t count);
bool StringsEqual(const char* a, const char* b); // null equals null alone

// Null when absent.
const char* FindChar(const char* s, char16_t character);
const char* FindCharBE16(const char* s, char16_t character); // in UTF-16, whose mark is a unit too
const char* FindLastChar(const char* s, char c);
const char* FindSubstring(const char* s, const char* part);
const char* FindSubstringUTF16(const char* s, const char* part);

// 0 when there is no number.
int StringToInt(const char* s);
long StringToLong(const char* s);

// Removes spaces at both ends, in place. Whether anything remains.
bool TrimSpaces(char* s);

// UTF-16BE units in memory.
constexpr char16_t unitAt(const char* s)
{
    return static_cast<char16_t>(
        static_cast<unsigned char>(s[0]) << 8 | static_cast<unsigned char>(s[1]));
}
void putUnit(char* s, char16_t unit);
std::string toBigEndian(std::u16string_view units);
std::u16string fromBigEndian(std::string_view bytes); // an odd last byte is left out
