/*
 * Takes internal addresses apart and acts on them. parseInternalAddress splits one into a command
 * and its parameters, itemOf reads a feed and an item from it, and openInternalAddress either
 * shows the panel or hands the parameters to a command and runs it. Such a command must first be
 * found by its name and say that it may be run by address.
 */
#include "pellumo/tracker/addresses.h"

#include "pellumo/api/ascii.h"
#include "pellumo/core/atoms.h"
#include "pellumo/text/cab_record.h"
#include "pellumo/tracker/panel.h"
#include "pellumo/ui/host_commands.h"
#include "pellumo/view/call_out.h"

namespace pellumo::tracker {
namespace {

constexpr std::string_view scheme = "pellumo:";

// Only what says so itself stands behind addresses.
bool isURLCommand(HostCommand command)
{
    constexpr const char* key = "IsURLCommand";
    const CommandHandler& handler = ui::handlerOf(command);
    const CabCabinet wanted{text::newCab()};
    // False is put in first, so a handler without getProps, or one that leaves the key alone,
    // means no.
    text::putCabBool(wanted.get(), key, false);
    if (handler.getProps)
        view::callOut([&] { handler.getProps(command, wanted.get()); });
    return text::getCabBool(wanted.get(), key, false);
}

}

std::string escape(std::string_view text)
{
    std::string escaped;
    for (const char c : text)
        escaped += isASCIILetterOrDigit(c) ? std::string(1, c) : percentEscape(c);
    return escaped;
}

std::string unescape(std::string_view text)
{
    std::string plain;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto byte = readPercentEscape(text.substr(i));
        plain += byte.value_or(text[i]);
        // Two more characters are skipped and the loop's own step passes the third: "%41b" gives
        // "Ab". A percent sign that starts no escape stays as it is.
        i += byte ? 2 : 0;
    }
    return plain;
}

InternalAddress parseInternalAddress(const std::string& address)
{
    InternalAddress parsed;
    if (!address.starts_with(scheme))
        return parsed;
    // Without a question mark this is the end of the address, and the loop below finds nothing to
    // read.
    const std::size_t query = std::min(address.find('?'), address.size());
    parsed.command = address.substr(scheme.size(), query - scheme.size());
    for (std::size_t start = query + 1; start < address.size();) {
        const std::size_t end = std::min(address.find('&', start), address.size());
        const std::string pair = address.substr(start, end - start);
        const std::size_t equals = pair.find('=');
        // Parts without an equals sign are dropped. Of two equal keys the first wins, since
        // try_emplace leaves what is there.
        if (equals != pair.npos)
            parsed.parameters.try_emplace(
                pair.substr(0, equals), unescape(pair.substr(equals + 1)));
        start = end + 1;
    }
    return parsed;
}

ItemAddress itemOf(const std::string& address)
{
    const InternalAddress parsed = parseInternalAddress(address);
    const auto found = parsed.parameters.find("selectFeed");
    if (parsed.command != "Inbox" || found == parsed.parameters.end())
        return {};
    const std::string& feed = found->second;
    const std::size_t mark = std::min(feed.find('#'), feed.size());
    // substr throws beyond the end, hence the limit: "feed#7" gives "feed" and "7", while "feed"
    // alone gives an empty id.
    return {feed.substr(0, mark), feed.substr(std::min(mark + 1, feed.size()))};
}

CommandStatus openInternalAddress(const std::string& address)
{
    const auto [name, values] = parseInternalAddress(address);
    if (name == "Inbox") {
        const ItemAddress item = itemOf(address);
        showPanel(item.feed, item.id);
        return CommandStatus::done;
    }
    const HostCommand command = name.empty() ? nullptr : ui::findCommand(internAtom(name.c_str()));
    if (!command || !isURLCommand(command))
        return CommandStatus::failed;
    const CabCabinet parameters{text::newCab()};
    for (const auto& [key, value] : values)
        text::putCabText(parameters.get(), key.c_str(), text::newTextFromString(value.c_str(), 2));
    // The command gets its parameters before it runs; one without setParams runs without them.
    if (const auto setParams = ui::handlerOf(command).setParams)
        view::callOut([&] { setParams(command, parameters.get()); });
    view::callOut([&] { ui::runStep(command, &CommandHandler::work); });
    return ui::statusOf(command);
}

}
