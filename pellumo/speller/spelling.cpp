/*
 * Decides whether words are right and what could replace them, using Hunspell and the user's own
 * words. A word is looked up first among those ignored in the document, then in the user's list,
 * and last in the dictionary. The list is kept in memory and in a file, where a mark before a word
 * says that it is wrong. Whatever uses the dictionary object has to ask hasDictionary first, since
 * the object is built from the path found once.
 */
#include "pellumo/speller/spelling.h"

#include "pellumo/text/encodings.h"
#include "system/folders.h"
#include "system/locale.h"
#include "system/replacement.h"

#include <fstream>
#include <hunspell/hunspell.hxx>
#include <map>
#include <set>
#include <unicode/unistr.h>

namespace pellumo::speller {
namespace {

namespace fs = std::filesystem;

constexpr std::int32_t utf8 = 2;
constexpr char wrongMark = '*'; // before a word of the person's that is not right

// Without its extension; empty when there is none.
const std::string& dictionaryPath()
{
    static const std::string path = [] {
        std::error_code ignored;
        // Both files are needed, so a locale that has just one of them is passed over for the
        // next.
        for (const std::string& name : {os::userLocale(), std::string{"en_US"}})
            if (const std::string stem = "/usr/share/hunspell/" + name;
                fs::exists(stem + ".dic", ignored) && fs::exists(stem + ".aff", ignored))
                return stem;
        return std::string{};
    }();
    return path;
}

// The object is never destroyed, so nothing that runs at exit can find it gone.
Hunspell& dictionary()
{
    static Hunspell& loaded
        = *new Hunspell{(dictionaryPath() + ".aff").c_str(), (dictionaryPath() + ".dic").c_str()};
    return loaded;
}

std::string encodeForDictionary(std::u16string_view word)
{
    // This constructor refers to the units without copying them, so the word has to outlive it and
    // needs no zero at its end.
    const icu::UnicodeString text{false, word.data(), static_cast<std::int32_t>(word.size())};
    // UTF-8 takes at most three bytes for a unit, so four are enough. The extra ones are cut off
    // by the length that extract returns.
    std::string bytes(4 * word.size(), '\0');
    bytes.resize(text.extract(0, text.length(), bytes.data(),
        static_cast<std::uint32_t>(bytes.size()), dictionary().get_dict_encoding().c_str()));
    return bytes;
}

fs::path userWordsFile()
{
    return os::dataFolder() / "pellumo" / "words.txt";
}

using UserWords = std::map<std::u16string, bool, std::less<>>;

UserWords readUserWords()
{
    UserWords words;
    std::ifstream file{userWordsFile()};
    for (std::string line; std::getline(file, line);) {
        const bool isWrong = line.starts_with(wrongMark);
        // The flag is also the number of characters to skip: "*teh" stores "teh" as wrong, "teh"
        // as right. If a word comes twice, the later line counts.
        words[decodeUnicode(line.substr(isWrong), utf8)] = !isWrong;
    }
    return words;
}

UserWords& userWords()
{
    static UserWords words = readUserWords();
    return words;
}

std::map<ViewDoc, std::set<std::u16string, std::less<>>> ignoredWords;

bool isSpelledRight(ViewDoc document, std::u16string_view word)
{
    if (const auto ignored = ignoredWords.find(document);
        ignored != ignoredWords.end() && ignored->second.contains(word))
        return true;
    // The list can overrule the dictionary both ways, as its entry is returned as it is.
    if (const auto own = userWords().find(word); own != userWords().end())
        return own->second;
    return dictionary().spell(encodeForDictionary(word));
}

}

bool hasDictionary()
{
    return !dictionaryPath().empty();
}

std::optional<WordSpan> findMisspelling(
    ViewDoc document, std::u16string_view text, std::size_t from)
{
    if (!hasDictionary())
        return std::nullopt;
    std::optional<WordSpan> word = nextWord(text, from);
    // Goes on from the end of each right word, until one is wrong or the text has no more.
    while (word && isSpelledRight(document, word->in(text)))
        word = nextWord(text, word->end);
    return word;
}

std::vector<std::u16string> suggestionsFor(std::u16string_view word)
{
    std::vector<std::u16string> suggestions;
    if (!hasDictionary())
        return suggestions;
    for (const std::string& bytes : dictionary().suggest(encodeForDictionary(word))) {
        const icu::UnicodeString text{bytes.c_str(), dictionary().get_dict_encoding().c_str()};
        // A word that is wrong just by the user's list may be known to the dictionary, which could
        // then offer the word itself.
        if (std::u16string suggestion(text.getBuffer(), text.length()); suggestion != word)
            suggestions.push_back(std::move(suggestion));
    }
    return suggestions;
}

void ignoreWord(ViewDoc document, std::u16string_view word)
{
    ignoredWords[document].emplace(word);
}

void forgetIgnoredWords(ViewDoc document)
{
    ignoredWords.erase(document);
}

bool setUserWord(std::u16string_view word, bool isRight)
{
    // A word with the mark in front would be read back as a wrong one without it, and a line break
    // would make two entries.
    if (word.empty() || word.front() == wrongMark || word.find_first_of(u"\r\n") != word.npos)
        return false;
    UserWords words = readUserWords(); // another process may have added some
    words[std::u16string{word}] = isRight;
    std::string lines;
    for (const auto& [each, right] : words)
        lines += (right ? "" : std::string{wrongMark}) + encodeUnicode(each, utf8) + "\n";

    std::error_code ignored;
    fs::create_directories(userWordsFile().parent_path(), ignored);
    const auto file = os::Replacement::begin(userWordsFile());
    if (!file || !file->append(lines) || !file->commit())
        return false;
    // Memory changes after the file has been stored, so a failure leaves both as they were. Words
    // read from the file just now come along.
    userWords() = std::move(words);
    return true;
}

}
