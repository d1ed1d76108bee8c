#include "pellumo/app/commands.h"

#include <istream>
#include <map>
#include <utility>

namespace pellumo {
namespace {

// How many arguments each word takes.
const std::map<std::string, std::size_t> words{
    {"fields", 0},
    {"type", 2},
    {"press", 1},
    {"choose", 2},
    {"add", 2},
    {"save", 1},
};

std::vector<std::string> splitLine(const std::string& line)
{
    std::vector<std::string> parts;
    std::string part;
    bool inWord = false;
    char quote = 0;
    for (std::size_t i = 0; i < line.size(); ++i) {
        const char c = line[i];
        if (c == '\\' && quote != '\'' && i + 1 < line.size()) {
            part += line[++i];
            inWord = true;
        } else if (quote ? c == quote : c == '"' || c == '\'') {
            quote = quote ? '\0' : c;
            inWord = true;
        } else if (!quote && (c == ' ' || c == '\t' || c == '\r')) {
            if (inWord)
                parts.push_back(std::exchange(part, {}));
            inWord = false;
        } else {
            part += c;
            inWord = true;
        }
    }
    if (quote)
        throw UsageError{"a quote is left open"};
    if (inWord)
        parts.push_back(part);
    return parts;
}

}

std::vector<Command> parseCommands(const std::vector<std::string>& given)
{
    std::vector<Command> commands;
    for (std::size_t i = 0; i < given.size();) {
        const std::string& word = given[i++];
        const auto known = words.find(word);
        if (known == words.end())
            throw UsageError{"unknown command '" + word + "'"};
        if (given.size() - i < known->second)
            throw UsageError{"'" + word + "' needs more words"};
        const auto first = given.begin() + static_cast<std::ptrdiff_t>(i);
        commands.push_back({word, {first, first + static_cast<std::ptrdiff_t>(known->second)}});
        i += known->second;
    }
    return commands;
}

std::vector<Command> readCommands(std::istream& lines)
{
    std::vector<Command> commands;
    std::string line;
    for (int number = 1; std::getline(lines, line); ++number) {
        try {
            const std::vector<std::string> parts = splitLine(line);
            if (parts.empty() || parts.front().starts_with('#'))
                continue;
            const std::vector<Command> parsed = parseCommands(parts);
            commands.insert(commands.end(), parsed.begin(), parsed.end());
        } catch (const UsageError& error) {
            throw UsageError{"line " + std::to_string(number) + ": " + error.what()};
        }
    }
    return commands;
}

const char* const usage
    = "usage: run [--password PASSWORD] [FILE [COMMAND...]]\n"
      "       run formcalc SCRIPT\n"
      "\n"
      "Opens a PDF and uses its form as a person at the viewer would. Without a file it opens a\n"
      "sample form; without commands it reads them from standard input, one a line.\n"
      "\n"
      "  fields             a line for each field: name, type and value, separated by tabs\n"
      "  type NAME TEXT     types into a text field, in place of what it holds\n"
      "  press NAME[:STATE] presses a button, a check box, or the radio button of that state\n"
      "  choose NAME ITEM   picks the item that shows this text\n"
      "  add NAME ITEM      picks it beside those that are picked already\n"
      "  save FILE          writes a copy, once every command has succeeded\n"
      "\n"
      "The second form runs a FormCalc script and prints its result.\n";

}
