#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// What the online service answers: small XML documents. Nothing comes of one that is malformed or
// declares something, and at most so much of one is read.

inline constexpr std::size_t longestServiceAnswer = std::size_t{1} << 20;

// A folder or a file of the service.
struct DCNode {
    std::string id;
    std::string name;
    std::string url; // for those who may see it; folders have none
    std::string parentId; // of a child
    bool isFolder = false;
    bool hasContent = false;
    std::uint64_t size = 0;
    std::string dataFolderId; // of the folder with what people return, where the service makes one
    std::vector<DCNode> children;
};
std::optional<DCNode> ReadNodeAnswer(std::string_view answer);

// What somebody may do with a node.
struct ParticipantAccess {
    enum Rights : std::uint32_t { none = 0, read = 1, contribute = 2, remove = 4, full = 7 };

    std::string user; // an address, "anonymous", or what the service calls him
    std::uint32_t rights = none;

    // Words with commas between them. Unknown ones don't count.
    static std::uint32_t parseRights(std::string_view words);
    friend bool operator==(const ParticipantAccess&, const ParticipantAccess&) = default;
};
std::optional<std::vector<ParticipantAccess>> ReadAccessList(std::string_view answer);
