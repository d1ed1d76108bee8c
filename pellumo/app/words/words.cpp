/*
 * Looks a command up by its name and writes the help from the same tables, so that what can be
 * said and what is explained stay in step. A subject takes part in both only once it stands in the
 * list below.
 */
#include "pellumo/app/words/words.h"

#include <algorithm>

namespace pellumo {
namespace {

// In the order of the help.
constexpr const WordSubject* subjects[] = {
    &readingWords,
    &fillingWords,
    &editingWords,
    &keyboardWords,
    &scriptWords,
    &dialogWords,
    &authoringWords,
    &formDataWords,
    &dataSetWords,
    &preferenceWords,
    &savingWords,
};

constexpr std::size_t helpColumn = 22;

}

// The blanks between the names are counted: "FIELD TEXT" has one, which makes 2. It is 0 for rows
// as well, so ask takesRows() before taking 0 for "none".
std::size_t Word::argumentCount() const
{
    return arguments.empty() || takesRows()
        ? 0
        : 1 + static_cast<std::size_t>(std::ranges::count(arguments, ' '));
}

const Word* findWord(std::string_view name)
{
    for (const WordSubject* subject : subjects)
        for (const Word& word : subject->words)
            if (word.name == name)
                return &word;
    return nullptr;
}

std::string usage()
{
    std::string text
        = "usage: run [--password PASSWORD] [--no-scripts] [FILE [COMMAND...]]\n"
          "\n"
          "Opens a PDF and uses its form as a person at the viewer would. Without a file it opens "
          "a\n"
          "sample form; without commands it reads them from standard input, one a line.\n";
    for (const WordSubject* subject : subjects) {
        text.append("\n").append(subject->title).append("\n");
        for (const Word& word : subject->words) {
            std::string call = "  " + std::string{word.name} + ' ' + std::string{word.arguments};
            // Short calls are filled up to 22 characters; one of 30 gets a single blank and pushes
            // its help to the right.
            call.resize(std::max(call.size() + 1, helpColumn), ' ');
            text.append(call).append(word.help).append("\n");
        }
    }
    return text;
}

}
