/*
 * Finds where a word may be broken, with the hyphen library and the pattern files installed on the
 * system. A locale leads to a file, and each file is loaded at most once and shared by the locales
 * that link to it. A small file becomes library tables at once; a large one is split into sorted
 * patterns, from which a little table is made for each new word. Words are turned into the
 * character set of the file, and the breaks that come back are turned into offsets in UTF-16
 * units. Results are remembered by word.
 */
#include "pellumo/speller/hyphenation_dictionary.h"

#include "pellumo/api/ascii.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <hyphen.h>
#include <iterator>
#include <map>
#include <memory>
#include <span>
#include <unicode/uchar.h>
#include <unicode/ucnv.h>
#include <unicode/utf16.h>

namespace pellumo::speller {
namespace {

constexpr char dictionaryFolder[] = "/usr/share/hyphen";
constexpr std::string_view filePrefix = "hyph_";
constexpr std::size_t mostKnownWords = 10'000;
constexpr std::size_t largestWholeFile = 256 << 10; // takes a tenth of a second

// Makes "de-AT" and "de_at" the same key, "de_at".
std::string comparable(std::string_view locale)
{
    std::string name{locale};
    for (char& letter : name)
        letter = letter == '-' ? '_' : toASCIILower(letter);
    return name;
}

// By their locales. Several may be links to one file.
std::map<std::string, std::filesystem::path> listDictionaries()
{
    std::map<std::string, std::filesystem::path> files;
    std::error_code ignored;
    // With the error code, a folder that can't be opened gives an empty list instead of an
    // exception.
    for (const auto& file : std::filesystem::directory_iterator{dictionaryFolder, ignored}) {
        const std::string name = file.path().stem();
        // The real path is the key under which a dictionary is loaded, so links to one file share
        // one dictionary.
        if (name.starts_with(filePrefix) && file.path().extension() == ".dic")
            files[comparable(name.substr(filePrefix.size()))] = canonical(file.path(), ignored);
    }
    return files;
}

// Without the weights between them, and without a changed spelling.
std::string lettersOf(std::string_view pattern)
{
    std::string letters;
    for (const char c : pattern) {
        if (c == '/' || static_cast<unsigned char>(c) <= ' ')
            break;
        if (!isASCIIDigit(c))
            letters += c;
    }
    return letters;
}

struct FreePatterns {
    void operator()(HyphenDict* patterns) const { hnj_hyphen_free(patterns); }
};
using Patterns = std::unique_ptr<HyphenDict, FreePatterns>;

// The text is taken by value because fmemopen wants a buffer that can be written to. It has to
// outlive the stream, and does, as the stream is closed before the return.
Patterns readPatterns(std::string lines)
{
    std::FILE* const file = fmemopen(lines.data(), lines.size(), "r");
    Patterns patterns{file ? hnj_hyphen_load_file(file) : nullptr};
    if (file)
        std::fclose(file);
    return patterns;
}

}

HyphenationDictionary* HyphenationDictionary::find(std::string_view locale)
{
    static const auto files = listDictionaries();
    static auto& loaded = *new std::map<std::filesystem::path, HyphenationDictionary*>;

    const std::string name = comparable(locale);
    const std::string language = name.substr(0, name.find('_'));
    auto file = files.find(name);
    // The names are sorted, so for "de_ch" without a file of its own "de" is taken before "de_at".
    // The underscore keeps a longer language code with the same beginning from matching.
    if (file == files.end())
        file = std::ranges::find_if(files, [&](const auto& other) {
            return other.first == language || other.first.starts_with(language + '_');
        });
    if (file == files.end())
        return nullptr;
    // A failed load stays in the map as null, so the file is not tried again.
    const auto [dictionary, isNew] = loaded.try_emplace(file->second);
    if (isNew)
        dictionary->second = load(file->second.c_str());
    return dictionary->second;
}

HyphenationDictionary::HyphenationDictionary(std::string file, UConverter* characterSet)
    : file_{std::move(file)}
    , characterSet_{characterSet}
{
    // The library builds its tables here once, and they are kept as long as the dictionary.
    if (file_.size() <= largestWholeFile) {
        tables_ = readPatterns(file_).release();
        return;
    }
    levels_.emplace_back();
    for (std::string_view rest = file_; !rest.empty();) {
        const std::string_view line = rest.substr(0, rest.find('\n'));
        // The last line may lack its line break. Then one more than its length would go past the
        // end, which remove_prefix does not allow.
        rest.remove_prefix(std::min(rest.size(), line.size() + 1));
        // The first line is kept whatever it begins with, since it names the character set. It is
        // not empty, as load has made sure.
        if (!lines_.empty() && (line.empty() || line[0] == '%' || line[0] == '#'))
            continue;
        const auto index = static_cast<std::uint32_t>(lines_.size());
        lines_.push_back(line);
        // The line itself begins with a capital, so it also goes to the common lines. By its index
        // it later stands between the patterns of the two levels again.
        if (line.starts_with("NEXTLEVEL"))
            levels_.emplace_back();
        if (index == 0 || (line[0] >= 'A' && line[0] <= 'Z')) // the character set, and settings
            commonLines_.push_back(index);
        else
            levels_.back().push_back({lettersOf(line), index});
    }
    // Strings compare by unsigned bytes, and a shorter one comes before those it begins. The
    // binary search in selectLines relies on both.
    for (auto& patterns : levels_)
        std::ranges::stable_sort(patterns, {}, &Pattern::letters);
}

// Null when the file can't be read, has an empty first line, or names a character set that can't
// be used.
HyphenationDictionary* HyphenationDictionary::load(const char* path)
{
    std::ifstream stream{path, std::ios::binary};
    std::string file{std::istreambuf_iterator<char>{stream}, {}};
    std::string characterSet = file.substr(0, file.find_first_of("\r\n"));
    // ICU knows the bare name: "name-cp1251" becomes "cp1251".
    if (const auto ofWindows = characterSet.find("-cp"); ofWindows != std::string::npos)
        characterSet.erase(0, ofWindows + 1);
    if (characterSet.empty())
        return nullptr;
    UErrorCode status = U_ZERO_ERROR;
    UConverter* converter = ucnv_open(characterSet.c_str(), &status);
    // In these sets the library gives one weight for each character, which computeBreaks counts
    // on. In another set of several bytes the weights would not fit the characters.
    if (converter && (characterSet == "UTF-8" || ucnv_getMaxCharSize(converter) == 1))
        return new HyphenationDictionary{std::move(file), converter};
    ucnv_close(converter);
    return nullptr;
}

// The library goes through a word by the beginnings of patterns. So it needs all patterns that the
// word has, and one for each longest beginning; then it finds what it would find with all of them.
// The parts of a compound word are words, too.
std::string HyphenationDictionary::selectLines(std::string word) const
{
    for (char& letter : word)
        if (isASCIIDigit(letter))
            letter = '.'; // as the library reads it
    std::vector<std::uint32_t> selected = commonLines_;
    using Range = std::span<const Pattern>;
    // Narrows patterns that agree in their first letters, as many as "at", to those with the given
    // letter next. One that has ended counts as having a zero there, which sorts first, as it does
    // among the strings.
    const auto goOn = [](Range patterns, std::size_t at, char letter) {
        const auto [first, last] = std::ranges::equal_range(patterns,
            static_cast<unsigned char>(letter), {}, [at](const Pattern& pattern) -> unsigned char {
                return at < pattern.letters.size() ? pattern.letters[at] : '\0';
            });
        return Range{first, last};
    };
    // Patterns of just this length are at the front of the range, so the first longer one ends the
    // search. Several may have the same letters.
    const auto selectWhole = [&](Range patterns, std::size_t length) {
        for (const Pattern& pattern : patterns) {
            if (pattern.letters.size() != length)
                break;
            selected.push_back(pattern.line);
        }
    };
    const auto selectOne = [&](Range patterns) {
        if (!patterns.empty())
            selected.push_back(patterns.front().line);
    };
    // Each start is tried twice, as the middle of a word and as the beginning of one. For the
    // second the pattern has its leading point already, so the matched length starts at 1.
    for (const auto& patterns : levels_)
        for (const bool isStart : {false, true})
            for (std::size_t start = 0; start < word.size(); ++start) {
                std::size_t length = isStart;
                Range longest, left = isStart ? goOn(patterns, 0, '.') : Range{patterns};
                for (std::size_t next = start; next < word.size() && !left.empty(); ++next) {
                    longest = left;
                    left = goOn(left, length, word[next]);
                    selectWhole(left, ++length);
                    // The word or a part of it may end after this letter, so patterns with a
                    // closing point are looked up at each step.
                    const Range ending = goOn(left, length, '.');
                    selectWhole(ending, length + 1);
                    selectOne(ending);
                }
                // With the patterns "he2n" and "hy3ph" and the word "hyena", the walk from the
                // first letter keeps both at "h", one at "hy" and none at "hye". So "hy3ph" is
                // taken for its beginning "hy", although it does not match.
                selectOne(left.empty() ? longest : left);
            }
    // The same line may be found from several starts. The order of the indices is that of the
    // file, so the character set comes first again.
    std::ranges::sort(selected);
    const auto repeated = std::ranges::unique(selected);
    selected.erase(repeated.begin(), repeated.end());
    std::string lines; // as the file has them, so that each stays at its level
    for (const std::uint32_t index : selected)
        lines.append(lines_[index]) += '\n';
    return lines;
}

std::vector<std::size_t> HyphenationDictionary::findBreaks(std::u16string_view word)
{
    if (word.empty() || word.size() > maxWordLength)
        return {};
    // Dropping all at once bounds the memory without keeping track of age. The result is returned
    // as a copy, so no caller holds on to an entry.
    if (knownBreaks_.size() >= mostKnownWords)
        knownBreaks_.clear();
    const auto [known, isNew] = knownBreaks_.try_emplace(std::u16string{word});
    if (isNew)
        known->second = computeBreaks(word);
    return known->second;
}

std::vector<std::size_t> HyphenationDictionary::computeBreaks(std::u16string_view word)
{
    // Each character stays one, in lower case. What the patterns have no code for matches none.
    std::string bytes;
    std::vector<std::size_t> characterEnds;
    for (std::size_t next = 0; next < word.size(); characterEnds.push_back(next)) {
        UChar32 character;
        U16_NEXT_OR_FFFD(word, next, word.size(), character);
        UChar lower[2];
        std::int32_t units = 0;
        // u_tolower gives one character for one. Lowering a whole string could make two of one,
        // and the weights would no longer fit characterEnds.
        U16_APPEND_UNSAFE(lower, units, u_tolower(character));
        char code[8];
        UErrorCode status = U_ZERO_ERROR;
        const int length = ucnv_fromUChars(characterSet_, code, sizeof code, lower, units, &status);
        // A failed, empty or zero code becomes one "?". A zero byte would end the word early for
        // the library.
        bytes += U_SUCCESS(status) && length > 0 && code[0] ? std::string(code, length) : "?";
    }

    const Patterns own = tables_ ? nullptr : readPatterns(selectLines(bytes));
    HyphenDict* const patterns = tables_ ? tables_ : own.get();
    if (!patterns)
        return {};
    // The library wants room for five bytes more than the word has.
    std::vector<char> weights(bytes.size() + 5);
    char** respellings = nullptr;
    int *respellingStarts = nullptr, *respellingLengths = nullptr;
    const bool failed
        = hnj_hyphen_hyphenate2(patterns, bytes.c_str(), static_cast<int>(bytes.size()),
            weights.data(), nullptr, &respellings, &respellingStarts, &respellingLengths);

    // A break that changes the spelling can't be cut from the word.
    std::vector<std::size_t> breaks;
    // An odd weight allows a break after its character. If it is odd at index 1 of "hyphen",
    // characterEnds[1] is 2, and the word breaks as "hy" and "phen". The last character is left
    // out, as nothing follows it. A surrogate pair counts as one character but moves the end by
    // two units.
    for (std::size_t i = 0; !failed && i + 1 < characterEnds.size(); ++i)
        if (weights[i] & 1 && !(respellings && respellings[i]))
            breaks.push_back(characterEnds[i]);
    // The library allocates these and leaves them to its caller, also where no spelling is used.
    for (std::size_t i = 0; respellings && i < bytes.size(); ++i)
        std::free(respellings[i]);
    std::free(respellings);
    std::free(respellingStarts);
    std::free(respellingLengths);
    return breaks;
}

}
