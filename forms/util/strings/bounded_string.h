#pragma once

#include <cstddef>
#include <cstdint>

// Routines on C strings in buffers of a known size. They never write outside it and never raise:
// what is wrong goes to the handler, when there is one, and the result is -1 or 0 as told.

using StringErrorHandler = void (*)(const wchar_t* message, const wchar_t* routine, int, int, int);

// The length in bytes, for marked text up to its zero unit; maxSize when there is no end before.
std::size_t miUCSStrlen_safe(
    const char* s, std::size_t maxSize, StringErrorHandler handler = nullptr);

// Both copy and give 0, also when the end had to be cut; -1 for arguments that make no sense. The
// first takes marked text too, the second at most `count` bytes.
int miUCSStrcpy_safe(
    char* destination, std::size_t size, const char* source, StringErrorHandler handler = nullptr);
int ASstrncpy_safe(char* destination, std::size_t size, const char* source, std::size_t count,
    StringErrorHandler handler = nullptr);

// Both append and give 0, also when the end had to be cut; -1 for arguments that make no sense.
int ASstrcat_safe(
    char* destination, std::size_t size, const char* source, StringErrorHandler handler = nullptr);
// For marked text. The mark of the source is left out, even when the destination is empty.
int miUCSStrcat_safe(
    char* destination, std::size_t size, const char* source, StringErrorHandler handler = nullptr);

// Writes the number in a radix from 2 to 36; `negative` tells that the value is one below 0. The
// buffer needs room for a sign, used or not. 0, or -1.
int AS_xtox_safe(std::int64_t value, char* buffer, std::size_t size, int radix, bool negative,
    StringErrorHandler handler = nullptr);

// The next token, or null at the end. The string is given for the first one only, and changed.
char* ASstrtok_safe(char* s, const char* delimiters, char*& rest, std::size_t maxLength,
    StringErrorHandler handler = nullptr);
