#pragma once

#include "pellumo/api/soap.h"

#include <array>
#include <cstdint>
#include <filesystem>
#include <map>
#include <set>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

// The person's files and folders on servers, as far as workflows need them, and the groups in which
// they stand. They outlive the run, and all his programs share them.

namespace pellumo::sync {

struct ServerNode {
    enum Task { none, fetch, send, remove };

    TrackerNode id = noTrackerNode;
    TrackerNode parent = noTrackerNode;
    TrackerNodeKind kind = TrackerNodeKind::group;
    std::uint32_t flags = 0;
    TrackerNodeState state = TrackerNodeState::unknown;
    Task task = none; // what is to be done with the server
    std::int32_t status = 0; // of the last transfer
    std::uint32_t transfers = 0; // that have ended
    std::string version; // of the file on the server
    std::string address;
};

// Their ids begin here. Below it are the nodes that only one program knows.
inline constexpr TrackerNode firstServerNode = 0x1000000;

// A file to which changes are appended: who has read it up to some place goes on from there.
class NodeFile {
public:
    explicit NodeFile(std::filesystem::path folder);
    ~NodeFile();
    NodeFile(const NodeFile&) = delete;
    NodeFile& operator=(const NodeFile&) = delete;

    void refresh(); // takes in what other programs have written

    const ServerNode* find(TrackerNode id) const; // null when there is none
    const ServerNode* find(const std::string& address) const;
    const std::set<TrackerNode>& childrenOf(TrackerNode id) const;
    const std::set<TrackerNode>& withTask(ServerNode::Task task) const { return withTask_[task]; }
    // The nodes of which a transfer has ended, here or in another program, since this was asked
    // last.
    std::vector<TrackerNode> takeAnswered() { return std::exchange(answered_, {}); }
    bool hasAnswered() const { return !answered_.empty(); }

    const std::filesystem::path& folder() const { return folder_; }
    // Where the node's content lies, if anywhere.
    std::filesystem::path copyOf(TrackerNode id) const { return folder_ / std::to_string(id); }

    // Keeps the other programs out as long as it lives. What isn't committed is undone.
    class Change {
    public:
        explicit Change(NodeFile& file);
        ~Change();
        Change(const Change&) = delete;
        Change& operator=(const Change&) = delete;

        TrackerNode add(ServerNode node); // which gets an id
        void put(const ServerNode& node);
        void remove(TrackerNode id); // with all below it, and their copies
        void commit(); // raises a host error, and then nothing has changed

    private:
        NodeFile& file_;
        int lock_;
        std::string lines_;
        bool isPrecious_ = false; // it has to reach the disk at once
    };

private:
    void read(const std::string& lines);
    void apply(const ServerNode& node);
    void forget(TrackerNode id);
    void compact();

    const std::filesystem::path folder_;
    int descriptor_ = -1; // of the file as it was read last
    std::int64_t position_ = 0; // up to which it was read
    std::size_t lineCount_ = 0;
    TrackerNode nextId_ = firstServerNode;
    std::map<TrackerNode, ServerNode> nodes_;
    std::map<TrackerNode, std::set<TrackerNode>> children_;
    std::unordered_map<std::string, TrackerNode> byAddress_;
    std::array<std::set<TrackerNode>, 4> withTask_; // by the task
    std::vector<TrackerNode> answered_;
};

}
