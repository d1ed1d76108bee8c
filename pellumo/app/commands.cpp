#include "pellumo/app/commands.h"

#include <istream>
#include <utility>

namespace pellumo {
namespace {

bool isNumber(const std::string& word)
{
    return !word.empty() && word.find_first_not_of("0123456789") == word.npos;
}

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
        const Word* known = findWord(word);
        if (!known)
            throw UsageError{"unknown command '" + word + "'"};
        std::size_t count = known->argumentCount();
        while (known->takesRows() && i + count < given.size() && isNumber(given[i + count]))
            ++count;
        if (given.size() - i < count)
            throw UsageError{"'" + word + "' needs more words"};
        const auto first = given.begin() + static_cast<std::ptrdiff_t>(i);
        commands.push_back({known, {first, first + static_cast<std::ptrdiff_t>(count)}});
        i += count;
    }
    return commands;
}

std::vector<Command> readCommands(std::istream& lines)
{
    std::vector<Command> commands;
    std::string line;
    for (int number = 1; std::getline(lines, line); ++number) {
        if (const auto start = line.find_first_not_of(" \t");
            start != std::string::npos && line[start] == '#')
            continue;
        try {
            const std::vector<Command> parsed = parseCommands(splitLine(line));
            commands.insert(commands.end(), parsed.begin(), parsed.end());
        } catch (const UsageError& error) {
            throw UsageError{"line " + std::to_string(number) + ": " + error.what()};
        }
    }
    return commands;
}

}
