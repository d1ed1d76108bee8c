#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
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
    // Its file is read once, and it lives as long as the process.
    static HyphenationDictionary* find(std::string_view locale);

    // The numbers of units before each break, rising.
    std::vector<std::size_t> findBreaks(std::u16string_view word);

private:
    struct Pattern {
        std::string letters; // with the points that stand for the ends of words
        std::uint32_t line;
    };

    HyphenationDictionary(std::string file, UConverter* characterSet);
    static HyphenationDictionary* load(const char* path);
    std::vector<std::size_t> computeBreaks(std::u16string_view word);
    std::string selectLines(std::string word) const;

    // The library takes seconds to make its tables of the patterns of some languages. But a word
    // needs only those that begin as it does somewhere, and few words of a text are broken.
    _HyphenDict* tables_ = nullptr; // of all patterns, where these are few
    const std::string file_;
    std::vector<std::string_view> lines_;
    std::vector<std::uint32_t> commonLines_; // that are no patterns
    std::vector<std::vector<Pattern>> levels_; // each in the order of their letters
    std::unordered_map<std::u16string, std::vector<std::size_t>> knownBreaks_;
    UConverter* characterSet_;
};

}
