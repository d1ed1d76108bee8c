/*
 * Turns a typed list of mail recipients into names and addresses. The list is cut at semicolons,
 * tabs and line ends outside quotes, then each piece is split at its angle bracket; pieces without
 * an address are dropped.
 */
#include "forms/document/workflow/manager/invitees.h"

#include <string_view>
#include <utility>

namespace {

std::string trimmed(const std::string& text)
{
    const std::size_t start = text.find_first_not_of(' ');
    return start == text.npos ? "" : text.substr(start, text.find_last_not_of(' ') + 1 - start);
}

// From there on, the first of these signs that stands in no quotes, or the end.
std::size_t findUnquoted(const std::string& text, std::string_view signs, std::size_t start)
{
    bool isQuoted = false;
    for (std::size_t i = start; i < text.size(); ++i) {
        // Only inside quotes does a backslash protect the next character, so an escaped quote
        // doesn't end the quoted part.
        if (text[i] == '\\' && isQuoted)
            ++i;
        else if (text[i] == '"')
            isQuoted = !isQuoted;
        else if (!isQuoted && signs.find(text[i]) != signs.npos)
            return i;
    }
    return text.size();
}

std::string withoutQuotes(const std::string& name)
{
    std::string plain;
    for (std::size_t i = 0; i < name.size(); ++i)
        if (name[i] != '"')
            plain += name[i] == '\\' && i + 1 < name.size() ? name[++i] : name[i];
    return plain;
}

// "Jane Doe <jane@example.org>", or the address alone.
Invitee splitMailAddress(const std::string& entry)
{
    const std::size_t open = findUnquoted(entry, "<", 0);
    if (open == entry.size())
        return {{}, trimmed(entry)};
    // Without a closing bracket the length becomes larger than the rest of the entry, and substr
    // then takes everything up to its end.
    return {withoutQuotes(trimmed(entry.substr(0, open))),
        trimmed(entry.substr(open + 1, entry.find('>', open) - open - 1))};
}

}

std::vector<Invitee> ParseInvitees(const std::string& list)
{
    std::vector<Invitee> invitees;
    for (std::size_t start = 0; start < list.size();) {
        // In "Doe; Jane" <a>;b the first semicolon is quoted, so the cut comes after the bracket
        // and gives two invitees.
        const std::size_t end = findUnquoted(list, ";\t\n", start);
        Invitee invitee = splitMailAddress(list.substr(start, end - start));
        if (!invitee.address.empty())
            invitees.push_back(std::move(invitee));
        start = end + 1;
    }
    return invitees;
}
