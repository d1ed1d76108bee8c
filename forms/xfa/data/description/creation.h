#pragma once

#include "forms/xfa/data/nodes/data_node.h"

// Makes data as its description says: in its place, with what must be inside it and beside it, and
// never more often than allowed. All that it makes is a placeholder.
//
// The numbers come from a file: when one of these has made a million nodes, it raises xqExMemory.
class DescribedDataMaker {
public:
    enum class AsDefaults : bool { no, yes };
    explicit DescribedDataMaker(AsDefaults asDefaults = AsDefaults::no)
        : asDefaults_(asDefaults == AsDefaults::yes)
    {
    }

    // Without `before` it is the last child.
    XFADataNode create(XFADataNodeImpl& description, XFADataNodeImpl* parent, XFANodeImpl* before);
    // The given occurrence of the target, a child of the description, which is the parent's;
    // without an index the first placeholder, or a new one. Null when the description has no room
    // for it.
    XFADataNode findOrCreate(XFADataNodeImpl& parent, XFADataNodeImpl& description,
        XFADataNodeImpl& target, std::optional<std::size_t> index);

private:
    struct Walk;

    void walk(Walk& state, XFADataNodeImpl& description, bool addsRequired);
    void walkOrdered(Walk& state, XFADataNodeImpl& description, bool addsRequired);
    void walkChoice(Walk& state, XFADataNodeImpl& description, bool addsRequired);
    bool reachTarget(Walk& state);
    XFADataNode createAtAnchor(Walk& state, XFADataNodeImpl& description, std::size_t count);

    bool asDefaults_;
    std::size_t made_ = 0;
};

// For a form without any data: a record that stands nowhere; null when none is described.
XFADataNode CreateRecordFromDescription(XFADataNodeImpl& descriptionRoot);
// One more child for each that its description has, but for attributes.
void CreateDescribedChildren(XFADataNodeImpl& node);
XFANodeImpl* FirstElementChild(XFANodeImpl& parent);
