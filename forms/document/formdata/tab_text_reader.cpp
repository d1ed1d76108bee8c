#include "forms/document/formdata/tab_text_reader.h"

#include <string>

namespace {

bool skip(std::string_view& text, std::string_view start)
{
    if (!text.starts_with(start))
        return false;
    text.remove_prefix(start.size());
    return true;
}

bool skipLineEnd(std::string_view& text)
{
    return skip(text, "\r\n") || skip(text, "\n\r") || skip(text, "\r") || skip(text, "\n");
}

// Scripts write texts without quotes: a quote that nothing closes is a part of its cell, and so are
// those that would take other rows with them: one that stands there alone, as a ditto mark does, or
// that only a quote inside a later cell closes.
bool isQuoted(std::string_view text)
{
    if (!skip(text, "\""))
        return false;
    constexpr std::string_view ends = "\t\r\n";
    const bool isAlone = text.find_first_of(ends) == 0;
    bool hasTab = false, hasLineEnd = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '"' && !text.substr(i + 1).starts_with('"'))
            return i + 1 == text.size() || ends.find(text[i + 1]) != ends.npos
                || !(isAlone || (hasTab && hasLineEnd));
        i += text[i] == '"';
        hasTab = hasTab || text[i] == '\t';
        hasLineEnd = hasLineEnd || text[i] == '\r' || text[i] == '\n';
        if (isAlone && hasTab && hasLineEnd)
            return false;
    }
    return false;
}

// Up to the tab or line end behind it.
std::string readCell(std::string_view& text)
{
    std::string cell;
    for (bool isOpen = isQuoted(text) && skip(text, "\""); isOpen;) {
        if (skip(text, "\"\"")) {
            cell += '"';
        } else if (skip(text, "\"")) {
            isOpen = false;
        } else if (skipLineEnd(text)) {
            cell += '\r';
        } else {
            cell += text.front();
            text.remove_prefix(1);
        }
    }
    const std::string_view rest = text.substr(0, text.find_first_of("\t\r\n"));
    text.remove_prefix(rest.size());
    return cell.append(rest);
}

}

bool ParseTabText(
    std::string_view text, const std::function<void(std::string_view cell, bool startsRow)>& take)
{
    for (std::size_t cells = 0; !text.empty(); skipLineEnd(text))
        for (bool startsRow = true; startsRow || skip(text, "\t"); startsRow = false) {
            if (++cells > maxTabTextCells)
                return false;
            take(readCell(text), startsRow);
        }
    return true;
}
