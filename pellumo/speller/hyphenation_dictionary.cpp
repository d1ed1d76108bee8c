#include "pellumo/speller/hyphenation_dictionary.h"

#include "pellumo/api/ascii.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <hyphen.h>
#include <map>
#include <unicode/uchar.h>
#include <unicode/ucnv.h>
#include <unicode/utf16.h>

namespace pellumo::speller {
namespace {

constexpr char dictionaryFolder[] = "/usr/share/hyphen";
constexpr std::string_view filePrefix = "hyph_";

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
    for (const auto& file : std::filesystem::directory_iterator{dictionaryFolder, ignored}) {
        const std::string name = file.path().stem();
        if (name.starts_with(filePrefix) && file.path().extension() == ".dic")
            files[comparable(name.substr(filePrefix.size()))] = canonical(file.path(), ignored);
    }
    return files;
}

}

HyphenationDictionary* HyphenationDictionary::find(std::string_view locale)
{
    static const auto files = listDictionaries();
    static auto& loaded = *new std::map<std::filesystem::path, HyphenationDictionary*>;

    const std::string name = comparable(locale);
    const std::string language = name.substr(0, name.find('_'));
    auto file = files.find(name);
    if (file == files.end())
        file = std::ranges::find_if(files, [&](const auto& other) {
            return other.first == language || other.first.starts_with(language + '_');
        });
    if (file == files.end())
        return nullptr;
    const auto [dictionary, isNew] = loaded.try_emplace(file->second);
    if (isNew)
        dictionary->second = load(file->second.c_str());
    return dictionary->second;
}

HyphenationDictionary* HyphenationDictionary::load(const char* path)
{
    HyphenDict* patterns = hnj_hyphen_load(path);
    if (!patterns)
        return nullptr;
    std::string_view characterSet = patterns->cset;
    if (constexpr std::string_view ofWindows = "-cp";
        characterSet.find(ofWindows) != std::string::npos)
        characterSet.remove_prefix(characterSet.find(ofWindows) + 1);
    UErrorCode status = U_ZERO_ERROR;
    UConverter* converter = ucnv_open(characterSet.data(), &status);
    if (converter && (patterns->utf8 || ucnv_getMaxCharSize(converter) == 1))
        return new HyphenationDictionary{patterns, converter};
    ucnv_close(converter);
    hnj_hyphen_free(patterns);
    return nullptr;
}

std::vector<std::size_t> HyphenationDictionary::findBreaks(std::u16string_view word)
{
    if (word.empty() || word.size() > maxWordLength)
        return {};

    // Each character stays one, in lower case. What the patterns have no code for matches none.
    std::string bytes;
    std::vector<std::size_t> characterEnds;
    for (std::size_t next = 0; next < word.size(); characterEnds.push_back(next)) {
        UChar32 character;
        U16_NEXT_OR_FFFD(word, next, word.size(), character);
        UChar lower[2];
        std::int32_t units = 0;
        U16_APPEND_UNSAFE(lower, units, u_tolower(character));
        char code[8];
        UErrorCode status = U_ZERO_ERROR;
        const int length = ucnv_fromUChars(characterSet_, code, sizeof code, lower, units, &status);
        bytes += U_SUCCESS(status) && length > 0 && code[0] ? std::string(code, length) : "?";
    }

    std::vector<char> weights(bytes.size() + 5);
    char** respellings = nullptr;
    int *respellingStarts = nullptr, *respellingLengths = nullptr;
    const bool failed
        = hnj_hyphen_hyphenate2(patterns_, bytes.c_str(), static_cast<int>(bytes.size()),
            weights.data(), nullptr, &respellings, &respellingStarts, &respellingLengths);

    // A break that changes the spelling can't be cut from the word.
    std::vector<std::size_t> breaks;
    for (std::size_t i = 0; !failed && i + 1 < characterEnds.size(); ++i)
        if (weights[i] & 1 && !(respellings && respellings[i]))
            breaks.push_back(characterEnds[i]);
    for (std::size_t i = 0; respellings && i < bytes.size(); ++i)
        std::free(respellings[i]);
    std::free(respellings);
    std::free(respellingStarts);
    std::free(respellingLengths);
    return breaks;
}

}
