/*
 * Describes the tracker's nodes and the calls that find and make them.
 */
#pragma once

#include "pellumo/api/soap.h"
#include "pellumo/core/tables.h"

#include <string>
#include <string_view>
#include <vector>

// Nodes form trees, whose roots are groups.
namespace pellumo::tracker {

struct Node {
    TrackerNode id = noTrackerNode;
    std::string address;
    std::uint32_t flags = 0;
    TrackerNodeKind kind{};
    TrackerNode parent = noTrackerNode;
    std::vector<TrackerNode> children;
    // Counted by acquireTrackerNode and releaseTrackerNode; reaching zero removes nothing.
    int users = 0;
};

Node* getNode(TrackerNode id); // null when there is none
Node* findNode(std::string_view address);
// Null when the parent is unknown.
Node* addNode(TrackerNode parent, std::string address, std::uint32_t flags, TrackerNodeKind kind);
// Makes the group, as a root, when there is none yet.
TrackerNode findGroup(const char* urn);

void setNodeEntries(TableBuilder<SOAPTable>& table);

}
