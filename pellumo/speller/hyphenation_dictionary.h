#pragma once

#include <memory>
#include <string_view>
#include <vector>

struct UConverter;
struct _HyphenDict;

namespace pellumo::speller {

// The hyphenation patterns of a language.
class HyphenationDictionary {
public:
    // No word is longer, and the ways to break one take room by the square of its length.
    static constexpr std::size_t maxWordLength = 256;

    // The dictionary of the very locale, or else one of its language; null when none is installed.
    // It is read once, and lives as long as the process.
    static HyphenationDictionary* find(std::string_view locale);

    // The numbers of units before each break, rising.
    std::vector<std::size_t> findBreaks(std::u16string_view word);

private:
    HyphenationDictionary(_HyphenDict* patterns, UConverter* characterSet)
        : patterns_{patterns}
        , characterSet_{characterSet}
    {
    }
    static HyphenationDictionary* load(const char* path);

    _HyphenDict* patterns_;
    UConverter* characterSet_;
};

}
