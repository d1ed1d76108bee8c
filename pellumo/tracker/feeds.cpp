/*
 * Keeps the sources that plug-ins register and a copy of the cabinet put into each node, and turns
 * such a cabinet into a Channel on request. Registering defers a call of announceSources, which
 * makes missing nodes and asks new sources for content. Content arrives through
 * setTrackerNodeContent, after which the panel is told that the feeds have changed.
 */
#include "pellumo/tracker/feeds.h"

#include "pellumo/api/ascii.h"
#include "pellumo/api/workflow_names.h"
#include "pellumo/text/cab_record.h"
#include "pellumo/tracker/nodes.h"
#include "pellumo/tracker/panel.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"
#include "pellumo/view/call_out.h"

#include <cstdio>

namespace pellumo::tracker {
namespace {

std::vector<const TrackerSource*> registered;
// These stand in registered too. announceSources empties this list, so a source is told once for
// each time it registers.
std::vector<const TrackerSource*> unannounced;
std::map<TrackerNode, CabCabinet> channels;

// The keys of extension elements, as plug-ins write them into cabinets.
std::string keyOf(const char* space, const char* name)
{
    std::string key;
    // Anything but ASCII letters and digits becomes an underscore and four hex digits: "a:b" gives
    // "a_003ab".
    for (const char c : std::string{space} + name) {
        char escaped[6];
        std::snprintf(escaped, sizeof escaped, "_%04x", static_cast<unsigned char>(c));
        key += isASCIILetterOrDigit(c) ? std::string(1, c) : escaped;
    }
    return key;
}

std::string textAt(HostCab cabinet, const std::string& key)
{
    return cabinet ? ui::toUTF8(text::getCabText(cabinet, key.c_str())) : "";
}

template <class Visit> void forEachIn(HostCab array, Visit visit)
{
    // Elements have the keys "0", "1" and so on. The first missing one ends the array, and a null
    // array has none.
    for (std::int32_t i = 0; array; ++i) {
        const HostCab element = text::getCabCab(array, std::to_string(i).c_str());
        if (!element)
            return;
        visit(element);
    }
}

FeedItem readItem(HostCab item)
{
    // Null for an item without extensions, whose icon and folder are then empty and whose flags
    // are false.
    const HostCab extension = text::getCabCab(item, "Extension");
    const auto isSet = [&](const char* name) {
        return extension
            && text::getCabBool(extension, keyOf(TrackerElement::inbox, name).c_str(), false);
    };
    FeedItem read{
        .title = textAt(item, "Title"),
        .id = textAt(item, "Guid"),
        .link = textAt(item, "Link"),
        .icon = textAt(extension, keyOf(TrackerElement::inbox, "icon")),
        .folder = textAt(extension, keyOf(TrackerElement::forms, "folder")),
        .isHidden = isSet("hidden"),
        .isHighlighted = isSet("highlight"),
    };
    const auto element = [](const char* name) { return keyOf(TrackerElement::workflows, name); };
    if (extension)
        forEachIn(
            text::getCabCab(extension, element("serverWorkflows").c_str()), [&](HostCab workflow) {
                read.forms.push_back({.title = textAt(workflow, element("docTitle")),
                    .id = textAt(workflow, element("docID")),
                    .link = textAt(workflow, element("docLink")),
                    .isHighlighted
                    = text::getCabBool(workflow, element("hasError").c_str(), false)});
            });
    return read;
}

void tell(const TrackerSource* source, TrackerSource::Event event)
{
    view::callOut([&] { source->callback(event, source->clientData, nullptr); });
}

}

// Reads the cabinet afresh at each call, so no second copy has to be kept in step with it.
Channel readChannel(TrackerNode node)
{
    Channel channel;
    const auto found = channels.find(node);
    if (found == channels.end())
        return channel;
    channel.title = textAt(found->second.get(), "Title");
    forEachIn(text::getCabCab(found->second.get(), "Items"),
        [&](HostCab item) { channel.items.push_back(readItem(item)); });
    return channel;
}

const std::vector<const TrackerSource*>& sources()
{
    return registered;
}

void announceSources()
{
    // The list is emptied before the loop, so a source that registers during a callback joins a
    // new list and cannot disturb this one.
    for (const TrackerSource* source : std::exchange(unannounced, {})) {
        const TrackerNode group = findGroup(source->groupUrn);
        if (!findNode(source->feedUrn))
            addNode(group, source->feedUrn, 0, TrackerNodeKind::group);
        // The node must exist before the source hears of it, as content is put in by node.
        tell(source, TrackerSource::nodesExist);
        tell(source, TrackerSource::wantsContent);
    }
}

// Drops sources and content, but leaves the nodes themselves in place.
void forgetSources()
{
    registered.clear();
    unannounced.clear();
    channels.clear();
}

void setFeedEntries(TableBuilder<SOAPTable>& table)
{
    table.set(SOAP.registerTrackerSource, [](const TrackerSource* source) {
        registered.push_back(source);
        unannounced.push_back(source);
        // It is still being made.
        ui::deferCall([](void*) { announceSources(); }, nullptr);
    });
    table.set(SOAP.setTrackerNodeContent, [](TrackerNode node, HostCab channel) {
        // The map owns this copy, and reset lets go of what the node held before.
        channels[node].reset(text::duplicateCab(channel));
        feedsHaveChanged();
    });
}

}
