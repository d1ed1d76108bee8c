#pragma once

#include <cstddef>
#include <cstdint>

// Finds the characters that a line may begin with. The framework for Thai makes one too, so this
// table of operations never changes.
class xqTextBreakFinder {
public:
    virtual ~xqTextBreakFinder() = default;
    // Sets one flag a character, 1 or 0; the first and those of spaces are 0. Old forms keep what
    // follows directly on one of ",-./" with it.
    virtual void findBreaks(std::size_t count, const char32_t* characters,
        const std::uint32_t* properties, std::uint8_t* flags, bool keepsPunctuation)
        = 0;
    virtual const char* getLocaleName() const = 0; // null for one that serves any
};

// What the framework exports. The caller owns the finder; null when there is none for the locale.
extern "C" xqTextBreakFinder* xqTextBreakFinderEntry(const char* localeName) noexcept;
