#pragma once

#include "pellumo/api/table.h"

// The viewer's tracker, the places on servers that it keeps in step with the person's files, and
// the questions of a distribution.

// A node stands for a feed, a group of nodes, or a file or folder on a server. It is known by its
// address: a URN or a URL.
using TrackerNode = std::uint32_t;
inline constexpr TrackerNode noTrackerNode = 0xFFFFFFFF;

enum class TrackerNodeKind : std::int32_t { remote = 2, group = 5 };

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
