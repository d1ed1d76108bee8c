/*
 * Walks the objects of a document without recursion: callers add a start, take numbers from next()
 * and add what each object refers to, until next() gives 0.
 */
#pragma once

#include "pellumo/cos/document.h"

#include <cstdint>
#include <vector>

namespace pellumo::cos {

// Finds objects through references, each once.
class Reachable {
public:
    explicit Reachable(const CosDocRecord& document)
        : document_{document}
    {
    }

    void add(Value value)
    {
        const std::uint32_t number = value.isReference() ? value.referredNumber() : 0;
        if (number == 0 || number >= document_.objects.size()
            || document_.objects[number].generation != value.referredGeneration())
            return;
        // Places added here start as false, so what was seen before stays seen.
        if (number >= seen_.size()) // repairing the file may bring up more objects
            seen_.resize(document_.objects.size());
        if (seen_[number])
            return;
        // Marked when it starts to wait, so objects that refer to each other can't queue twice.
        seen_[number] = true;
        waiting_.push_back(number);
    }
    void addFrom(CosObj node)
    {
        visitDirectValues(
            node, [this](Value value) { add(value); }, true);
    }

    // 0 when no more objects are left.
    std::uint32_t next()
    {
        if (waiting_.empty())
            return 0;
        // The last one added comes first, so callers that need ascending numbers must sort.
        const std::uint32_t number = waiting_.back();
        waiting_.pop_back();
        return number;
    }

private:
    const CosDocRecord& document_;
    std::vector<bool> seen_;
    std::vector<std::uint32_t> waiting_;
};

}
