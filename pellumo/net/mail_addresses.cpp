/*
 * Turns a typed or pasted list of recipients into names and addresses. Odd blanks are made plain
 * first; a text without tabs is then read as one list, while one with tabs is read line by line,
 * each as a row of spreadsheet cells or, where that fails, as a list. Both ways strip a link's
 * scheme and query from the address. asText() goes the other way and escapes what withoutQuotes()
 * undoes.
 */
#include "pellumo/net/mail_addresses.h"

#include "pellumo/api/ascii.h"

#include <algorithm>
#include <optional>

namespace pellumo::net {
namespace {

constexpr std::string_view blanks = " \t\r\n";

// Web pages and spreadsheets have blanks that look like others, or like nothing: no letter would
// come to an address with one.
std::string withPlainBlanks(std::string_view list)
{
    std::string plain{list};
    for (const std::string_view blank :
        {"\xC2\xA0", "\xE2\x80\x8B", "\xE2\x80\xAF", "\xEF\xBB\xBF"})
        for (std::size_t i = 0; (i = plain.find(blank, i)) != plain.npos;)
            plain.replace(i, blank.size(), " ");
    return plain;
}

std::string withoutQuotes(std::string_view name)
{
    std::string plain;
    for (std::size_t i = 0; i < name.size(); ++i) {
        // A backslash makes the next character plain text, so "Jane \"JD\" Doe" becomes Jane "JD"
        // Doe. One at the very end is kept.
        if (name[i] == '\\' && i + 1 < name.size())
            ++i;
        else if (name[i] == '"')
            continue;
        plain += name[i];
    }
    return plain;
}

// What people copy from a web page may be the whole link.
std::string_view withoutScheme(std::string_view address)
{
    constexpr std::string_view scheme = "mailto:";
    return toASCIILower(address.substr(0, scheme.size())) == scheme
        ? address.substr(0, address.find('?')).substr(scheme.size())
        : address;
}

MailAddress parseOne(std::string_view entry, std::size_t bracket)
{
    if (bracket == entry.npos)
        return {{}, std::string{withoutScheme(trimmed(entry, blanks))}};
    const std::string_view address = entry.substr(bracket + 1);
    return {withoutQuotes(trimmed(entry.substr(0, bracket), blanks)),
        std::string{withoutScheme(trimmed(address.substr(0, address.find('>')), blanks))}};
}

// A row that comes from a spreadsheet: the address is in a cell of its own, and the others make the
// name.
std::optional<MailAddress> parseRow(std::string_view row)
{
    MailAddress person;
    while (!row.empty()) {
        const std::size_t end = std::min(row.find('\t'), row.size());
        const std::string cell{trimmed(row.substr(0, end), blanks)};
        row.remove_prefix(std::min(end + 1, row.size()));
        if (cell.find('@') == cell.npos)
            person.name += (person.name.empty() || cell.empty() ? "" : " ") + cell;
        else if (person.address.empty() && cell.find_first_of("<,;") == cell.npos)
            person.address = withoutScheme(cell);
        else
            return std::nullopt;
    }
    return person.address.empty() ? std::nullopt : std::optional{person};
}

void parseList(std::string_view list, std::vector<MailAddress>& addresses)
{
    constexpr std::string_view separators = ",;\r\n\t";
    std::size_t start = 0, bracket = list.npos;
    bool isQuoted = false, hasAddress = false;
    for (std::size_t i = 0; i <= list.size(); ++i) {
        // One step past the end a semicolon stands in, so that the last entry is closed by the
        // same branch as the others.
        const char c = i < list.size() ? list[i] : ';';
        const bool isSeparator = separators.find(c) != separators.npos;
        if (i == start && (isSeparator || c == ' ')) {
            ++start; // nobody stands between two of them
        } else if (c == '\\' && isQuoted) {
            ++i;
        } else if (c == '"') {
            isQuoted = !isQuoted;
        } else if (c == '<' && !isQuoted) {
            bracket = i;
        } else if (c == '@' && !isQuoted) {
            hasAddress = true;
        } else if (i >= list.size() || (hasAddress && !isQuoted && isSeparator)) {
            // parseOne() counts the bracket from the start of the entry, hence the subtraction.
            MailAddress address = parseOne(
                list.substr(start, i - start), bracket == list.npos ? bracket : bracket - start);
            if (!address.address.empty())
                addresses.push_back(std::move(address));
            start = i + 1;
            bracket = list.npos;
            hasAddress = false;
        }
    }
}

}

std::string MailAddress::asText() const
{
    if (name.empty())
        return address;
    std::string quoted = "\"";
    for (const char c : name)
        quoted += c == '"' || c == '\\' ? std::string{'\\', c} : std::string{c};
    return quoted + "\" <" + address + ">";
}

std::vector<MailAddress> parseMailAddresses(std::string_view typed)
{
    // The list and its rows are views into this string, which has to outlive them; the results own
    // their text.
    const std::string plain = withPlainBlanks(typed);
    std::string_view list = plain;
    std::vector<MailAddress> addresses;
    if (list.find('\t') == list.npos) {
        parseList(list, addresses);
        return addresses;
    }
    while (!list.empty()) {
        const std::size_t end = std::min(list.find_first_of("\r\n"), list.size());
        const std::string_view row = list.substr(0, end);
        if (std::optional<MailAddress> person = parseRow(row))
            addresses.push_back(std::move(*person));
        else
            parseList(row, addresses);
        list.remove_prefix(std::min(end + 1, list.size()));
    }
    return addresses;
}

}
