#include "pellumo/net/mail_addresses.h"

#include "pellumo/api/ascii.h"

#include <algorithm>

namespace pellumo::net {
namespace {

constexpr std::string_view blanks = " \t\r\n";

std::string withoutQuotes(std::string_view name)
{
    std::string plain;
    for (std::size_t i = 0; i < name.size(); ++i) {
        if (name[i] == '\\' && i + 1 < name.size())
            ++i;
        else if (name[i] == '"')
            continue;
        plain += name[i];
    }
    return plain;
}

MailAddress parseOne(std::string_view entry, std::size_t bracket)
{
    if (bracket == entry.npos)
        return {{}, std::string{trimmed(entry, blanks)}};
    const std::string_view address = entry.substr(bracket + 1);
    return {withoutQuotes(trimmed(entry.substr(0, bracket), blanks)),
        std::string{trimmed(address.substr(0, address.find('>')), blanks)}};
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

std::vector<MailAddress> parseMailAddresses(std::string_view list)
{
    constexpr std::string_view separators = ",;\r\n\t";
    std::vector<MailAddress> addresses;
    std::size_t start = 0, bracket = list.npos;
    bool isQuoted = false, hasAddress = false;
    for (std::size_t i = 0; i <= list.size(); ++i) {
        const char c = i < list.size() ? list[i] : ';';
        if (c == '\\' && isQuoted) {
            ++i;
        } else if (c == '"') {
            isQuoted = !isQuoted;
        } else if (c == '<' && !isQuoted) {
            bracket = i;
        } else if (c == '@' && !isQuoted) {
            hasAddress = true;
        } else if (i >= list.size()
            || (hasAddress && !isQuoted && separators.find(c) != separators.npos)) {
            MailAddress address = parseOne(
                list.substr(start, i - start), bracket == list.npos ? bracket : bracket - start);
            if (!address.address.empty())
                addresses.push_back(std::move(address));
            start = i + 1;
            bracket = list.npos;
            hasAddress = false;
        }
    }
    return addresses;
}

}
