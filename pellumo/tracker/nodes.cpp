/*
 * Holds the tracker's nodes in one map from id to node, where parents and children refer to each
 * other by id. The tracker's own code works with pointers into the map, while plug-ins come
 * through the table's entries and get ids, or noTrackerNode when there is nothing to give.
 */
#include "pellumo/tracker/nodes.h"

#include "pellumo/text/text_record.h"

#include <algorithm>
#include <map>

namespace pellumo::tracker {
namespace {

// Pointers to nodes stay valid when others are added, which addNode relies on for the parent it
// has looked up.
std::map<TrackerNode, Node>& nodes()
{
    static std::map<TrackerNode, Node> all;
    return all;
}

Node& newNode(std::string address, std::uint32_t flags, TrackerNodeKind kind)
{
    // The map is ordered by id, so its last key is the largest. The first node gets 1.
    const TrackerNode id = nodes().empty() ? 1 : nodes().rbegin()->first + 1;
    return nodes()[id] = {.id = id, .address = std::move(address), .flags = flags, .kind = kind};
}

}

Node* getNode(TrackerNode id)
{
    const auto found = nodes().find(id);
    return found == nodes().end() ? nullptr : &found->second;
}

Node* findNode(std::string_view address)
{
    // Goes through the nodes in the order of their ids, so the oldest wins among equal addresses.
    const auto found = std::ranges::find_if(
        nodes(), [&](const auto& entry) { return entry.second.address == address; });
    return found == nodes().end() ? nullptr : &found->second;
}

Node* addNode(TrackerNode parent, std::string address, std::uint32_t flags, TrackerNodeKind kind)
{
    Node* above = getNode(parent);
    if (!above)
        return nullptr;
    Node& made = newNode(std::move(address), flags, kind);
    made.parent = parent;
    above->children.push_back(made.id);
    return &made;
}

TrackerNode findGroup(const char* urn)
{
    const Node* found = findNode(urn);
    return found ? found->id : newNode(urn, 0, TrackerNodeKind::group).id;
}

void setNodeEntries(TableBuilder<SOAPTable>& table)
{
    table.set(SOAP.acquireTrackerNode, [](TrackerNode node) {
        if (Node* known = getNode(node))
            ++known->users;
    });
    table.set(SOAP.releaseTrackerNode, [](TrackerNode node) {
        if (Node* known = getNode(node))
            --known->users;
    });
    table.set(SOAP.addTrackerNode,
        [](TrackerNode parent, HostText address, std::uint32_t flags, TrackerNodeKind kind) {
            const Node* made = addNode(parent, utf8Of(address), flags, kind);
            return made ? made->id : noTrackerNode;
        });
    table.set(SOAP.findTrackerGroup, findGroup);
    table.set(SOAP.findTrackerNode, [](const char* address) {
        const Node* found = findNode(address);
        return found ? found->id : noTrackerNode;
    });
}

}
