#pragma once

#include "pellumo/app/words/words.h"

#include <iosfwd>
#include <stdexcept>
#include <string>
#include <vector>

namespace pellumo {

// What was asked cannot be understood.
struct UsageError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// One thing to do at the viewer: a word, and what goes with it.
struct Command {
    const Word* word;
    std::vector<std::string> arguments;
};

// Cuts words into commands. Throws UsageError.
std::vector<Command> parseCommands(const std::vector<std::string>& words);

// A command a line. Quotes keep spaces in a word, a backslash keeps the next character; lines that
// are empty or begin with # say nothing. Throws UsageError with the number of the line.
std::vector<Command> readCommands(std::istream& lines);

}
