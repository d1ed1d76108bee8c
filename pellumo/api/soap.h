#pragma once

#include "pellumo/api/pelu_view_user_interface.h"

#include <cstddef>

// The viewer's tracker, the places on servers that it keeps in step with the person's files, and
// the questions of a distribution.

// A node stands for a feed, a group of nodes, or a file or folder on a server. It is known by its
// address: a URN or a URL.
using TrackerNode = std::uint32_t;
inline constexpr TrackerNode noTrackerNode = 0xFFFFFFFF;

enum class TrackerNodeKind : std::int32_t { remote = 2, folderInFolder = 4, group = 5 };

// What somebody wants of a file.
enum class TrackerNodeState : std::int32_t {
    unknown = 0,
    forgotten = 2, // its copy goes
    deleted = 4, // the server's file goes
    taken = 5, // it doesn't count as new any more
};

// A node that stands for a folder or a file on a server is kept from run to run. The address of a
// folder ends with a slash, and the files in it become its children. The content of a file lies in
// a copy: the path of the form "ResourceID", made of a pointer to the node's id.
//
// When the viewer has been to the server, it says so from its idle loop, with the same record: for
// a folder first, and then for each new file in it.
struct TrackerNodeInfo {
    std::uint64_t size = 40;
    TrackerNode node = noTrackerNode;
    std::uint32_t flags = 0; // 1: this isn't about a server's files
    TrackerNodeKind kind{};
    std::int32_t childCount = 0;
    TrackerNode* children = nullptr; // null in what callbacks get
    std::int32_t status = 0; // of HTTP, or a TrackerStatus
    std::int32_t condition = 0; // 0x7FFFFFFF: suspended
};
static_assert(sizeof(TrackerNodeInfo) == 40 && offsetof(TrackerNodeInfo, node) == 8
    && offsetof(TrackerNodeInfo, childCount) == 20 && offsetof(TrackerNodeInfo, children) == 24
    && offsetof(TrackerNodeInfo, status) == 32);

enum TrackerStatus : std::int32_t {
    trackerNoAnswerYet = 0,
    trackerAccessFailed = 1000,
    trackerNoConnection = 1500, // it is tried again in the next run
};

using TrackerCallback
    = void (*)(std::int32_t reserved, const TrackerNodeInfo* info, void* clientData);

// Several feeds that the tracker shows under one heading. The texts are lent.
struct TrackerSuperGroup {
    const char* feedUrn;
    HostText description;
    HostText title;
    const char* icon;
    const char* userInterfaceUrn;
    std::uint32_t kind;
};
static_assert(sizeof(TrackerSuperGroup) == 48);

// One feed. The viewer makes its group and its node, and says so with `nodesExist`; it asks for the
// channel with `wantsContent`, and gets it through setTrackerNodeContent.
struct TrackerSource {
    enum Event : std::int32_t { nodesExist = 1, wantsContent = 3 };
    using Callback = void (*)(std::int32_t event, void* clientData, void* argument);

    std::uint32_t size = sizeof(TrackerSource);
    const char* groupUrn;
    const char* feedUrn;
    const TrackerSuperGroup* superGroup;
    std::uint32_t kind;
    std::uint32_t reserved = 0;
    Callback callback;
    void* clientData;
};
static_assert(sizeof(TrackerSource) == 56);

#define PELU_TABLE SOAP
#include "pellumo/api/declare_table.h"

// Runs a command that stands behind addresses: "pellumo:", its name, and behind "?" its parameters.
// Documents have no way here. The entry stands here, because few have to do with it.
inline constexpr TableEntry<PeluViewUserInterfaceTable, 220, void(const char* address)>
    openInternalURL;
