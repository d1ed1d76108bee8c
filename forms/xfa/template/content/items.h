#pragma once

#include "forms/xfa/dom/protos/protoable_node.h"

#include <unordered_map>

// One list of a field's items: those that are shown, or those that are stored. A list that is
// changed stops inheriting, and is saved and restored whole.
class XFAItemsImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(29341, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    std::optional<xqString> getItemText(std::size_t index); // nothing past the end
    std::optional<std::size_t> findItem(const xqString& text); // the first, without a walk
    void noteItemChanged(const XFANodeImpl* item); // or a node inside one; null for any

    // A default may stay one, with the change: items that come from data aren't saved.
    enum class Default : bool { ends, stays };
    void addItem(const xqString& text, Default marks = Default::ends);
    void removeItem(std::size_t index, Default marks = Default::ends); // nothing past the end
    void removeAllItems(Default marks = Default::ends);
    bool haveItemsChanged() const { return haveItemsChanged_; } // by one of those

    void makeNonDefault(XFADepth depth = XFADepth::shallow) override;
    void notifyPeers(std::uint32_t event, const xqString& argument, xqObjImpl* object) override;
    void noteChildRemoved(XFANodeImpl& child) override;
    void collectDeltas(XFANodeImpl& saved, XFAListImpl* deltas) override;

private:
    template <class Change> void change(Default marks, const Change& change);

    enum class State { plain, staysDefault, materializing } state_ = State::plain;
    bool haveItemsChanged_ = false;

    // An index of the items before the last one, so that a list that is being filled keeps it.
    struct Index {
        std::unordered_map<xqString, std::size_t> places;
        std::size_t count = 0;
        XFANodeImpl* last = nullptr; // of those
    };
    std::unique_ptr<Index> index_;
};
