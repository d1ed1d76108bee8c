#pragma once

#include "forms/xfa/dom/node/node.h"

#include <unordered_map>
#include <vector>

// The leaders, or trailers, that a container names for its overflows, in the order in which they
// are used, each as often as its "occur" allows.
class XFALayoutReferenceList {
public:
    struct Entry {
        xqString reference; // "#" and an id
        std::int32_t maxUses; // -1 for any number
    };
    using Entries = std::vector<Entry>;

    explicit XFALayoutReferenceList(std::shared_ptr<const Entries> entries) // not null
        : entries_(std::move(entries))
    {
    }
    // Empty when there is no more. Peeking uses up nothing.
    xqString next(bool peeks);

private:
    std::shared_ptr<const Entries> entries_;
    std::size_t cursor_ = 0;
    std::int32_t usedAtCursor_ = 0;
};

// What one pass has found out about leaders and trailers, once for each node of the template.
class XFALayoutReferences {
public:
    // What "overflow" or "break" names; null when neither names any.
    std::shared_ptr<const XFALayoutReferenceList::Entries> getEntries(
        XFANodeImpl& container, XFATag leaderOrTrailer);
    // Instances that stand nowhere and were only made to be asked or measured, by their reference
    // and its context's template node.
    XFANode& getSample(const xqString& reference, XFANodeImpl& context); // null at first
    struct Size {
        xqMeasurement width, height;
    };
    std::unordered_map<const XFANodeImpl*, Size> sizes; // of the samples' template nodes
    // Gives back what the samples have taken of the form's data. Before the pass ends.
    void release();

private:
    std::unordered_map<const XFANodeImpl*, std::shared_ptr<const XFALayoutReferenceList::Entries>>
        leaders_, trailers_;
    struct Samples {
        XFANode design;
        std::unordered_map<xqString, XFANode> byReference;
    };
    std::unordered_map<const XFANodeImpl*, Samples> samples_;
};
