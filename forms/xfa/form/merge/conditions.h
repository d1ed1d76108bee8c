#pragma once

#include "forms/xfa/dom/node/node.h"

#include <map>
#include <unordered_map>

// Of a condition such as `type == "home" and rank <> 1`: what it compares with which constant.
// Empty for any other condition.
struct XFAComparison {
    xqString name, value;
    bool isEqual = true; // else it wants any other value
};
std::vector<XFAComparison> ReadComparisons(std::string_view condition);

// Finds records by such conditions. What they compare is read once for each record, and looked up
// then.
class XFAComparedRecords {
public:
    // The records that the reference names by its first condition, and its place behind that;
    // nothing for a reference that is better resolved as any other.
    struct Found {
        std::vector<XFANode> records;
        std::size_t end;
    };
    std::optional<Found> find(XFANodeImpl& base, const xqString& reference);

private:
    using Records = std::vector<std::pair<std::size_t, XFANode>>; // with their places
    struct Places {
        std::size_t seen = 0; // of the parent's children of that name
        XFANode last; // of those
        std::unordered_map<std::string, Records> byValue;
        // Those without a value, which they may get yet, and what may be a number that is written
        // in an unusual way.
        Records uncertain;
    };
    std::map<std::pair<const XFANodeImpl*, std::string>, Places> known_; // by parent and names
};
