/*
 * Builds calls to the tracker's page script as text, runs them and turns what write returns into
 * rows of cells. Feeds, folders and ids pass through quote, so that they reach the script as
 * string literals. The answer is lines of cells parted by tabs. Of the calls that only act,
 * nothing but an error is shown.
 */
#include "pellumo/tracker/pages.h"

#include "pellumo/script/console.h"
#include "pellumo/script/registrations.h"
#include "pellumo/tracker/addresses.h"
#include "pellumo/ui/dialogs.h"
#include "system/bundle.h"

#include <regex>
#include <sstream>

namespace pellumo::tracker {
namespace {

std::string quote(const std::string& text)
{
    std::string quoted = "\"";
    for (const char c : text) {
        char escaped[7];
        std::snprintf(escaped, sizeof escaped, "\\u%04x", static_cast<unsigned char>(c));
        const bool isPlain = c != '"' && c != '\\' && static_cast<unsigned char>(c) >= ' ';
        quoted += isPlain ? std::string(1, c) : escaped;
    }
    return quoted + "\"";
}

std::string quote(const std::vector<std::string>& texts)
{
    std::string quoted = "[";
    // The opening bracket alone has size 1, so the first text gets no comma.
    for (const std::string& text : texts)
        quoted += (quoted.size() > 1 ? "," : "") + quote(text);
    return quoted + "]";
}

// The script calls the texts of the forms plug-in by the names that they have there.
std::string withTexts(const std::string& script)
{
    static const std::regex name{"\\bIDS_\\w+"};
    std::string written;
    auto rest = script.begin();
    for (std::sregex_iterator match{script.begin(), script.end(), name}, end; match != end;
         ++match) {
        written.append(rest, (*match)[0].first);
        // A name that has no text stands for itself, in quotes, so that the script can still be
        // read.
        written += quote(script::lookUpString("FormsString", match->str()).value_or(match->str()));
        rest = (*match)[0].second;
    }
    return written.append(rest, script.end());
}

// No document's script ever runs in such an event.
script::Outcome run(const std::string& call)
{
    const std::string* script = os::findResource(os::mainBundle(), "tracker/pages.js");
    if (!script)
        return {true, false, "the tracker's pages are missing"};
    // The call is put behind the script with a dot, so the script must end as an expression whose
    // value has that method.
    return script::runInEvent(nullptr, withTexts(*script) + "." + call, "Batch", "Exec");
}

std::vector<std::string> split(const std::string& text, char separator)
{
    std::vector<std::string> parts;
    std::istringstream stream{text};
    // An empty text gives no parts, while empty ones between two separators are kept.
    for (std::string part; std::getline(stream, part, separator);)
        parts.push_back(part);
    return parts;
}

}

std::vector<PageRow> writePage(const Subject& subject)
{
    // In the order of Page, whose value is the index here.
    constexpr const char* names[] = {"summary", "group", "feed", "folder", "items", "server"};
    const script::Outcome outcome = run("write("
        + quote(names[static_cast<std::size_t>(subject.kind)]) + "," + quote(subject.feed) + ","
        + quote(subject.folder) + "," + quote(subject.ids) + "," + quote(subject.server) + ")");
    if (outcome.hasThrown)
        return {{"text", outcome.text}};
    std::vector<PageRow> rows;
    for (const std::string& line : split(outcome.text, '\n')) {
        rows.push_back(split(line, '\t'));
        // Unescaped only after the splitting, so a cell may itself hold tabs and line breaks, as
        // in "a%09b".
        for (std::string& cell : rows.back())
            cell = unescape(cell);
    }
    return rows;
}

void callPageScript(const std::string& call)
{
    if (const script::Outcome outcome = run(call); outcome.hasThrown)
        ui::showNote(outcome.text);
}

void fileItems(const Subject& subject, const std::string& folder)
{
    callPageScript(
        "file(" + quote(subject.feed) + "," + quote(subject.ids) + "," + quote(folder) + ")");
}

void removeItems(const std::vector<std::string>& ids)
{
    callPageScript("remove(" + quote(ids) + ")");
}

}
