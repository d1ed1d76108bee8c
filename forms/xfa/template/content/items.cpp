/*
 * Finds, adds and removes items, and decides when an inherited list becomes the field's own. A
 * search in a longer list goes through an index from text to place, which grows on the next search
 * by what was appended and is dropped when an indexed item changes or an item is removed. Adding
 * and removing run inside change(), whose state tells makeNonDefault() whether the list may end
 * its default. Peer notifications pass through here too, so that an edit within an item reaches
 * the index.
 */
#include "forms/xfa/template/content/items.h"

#include "forms/engine/base/at_end.h"
#include "forms/xfa/dom/compare/delta.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/template/content/content.h"

namespace {

constexpr std::size_t fewItems = 8;

xqString textOf(XFANodeImpl& item)
{
    auto* content = castObject<XFAContentImpl>(&item);
    return content ? content->getValue() : xqString();
}

}

std::optional<xqString> XFAItemsImpl::getItemText(std::size_t index)
{
    XFANodeImpl* item = getChildAt(index);
    return item ? std::optional(textOf(*item)) : std::nullopt;
}

std::optional<std::size_t> XFAItemsImpl::findItem(const xqString& text)
{
    std::size_t place = 0;
    XFANodeImpl* item = getFirstChild();
    if (getChildCount() > fewItems) {
        if (!index_ || getChildAt(index_->count - 1) != index_->last)
            index_ = std::make_unique<Index>();
        if (index_->last)
            item = index_->last->getNextSibling();
        // The last item is left out, as its text may still change while the list is filled. Of ten
        // items nine are indexed, and the loop below compares the tenth, as place 9.
        for (; item != getLastChild(); item = item->getNextSibling()) {
            // A duplicate keeps its first place, yet the count still moves on, so that later
            // places stay right.
            index_->places.try_emplace(textOf(*item), index_->count++);
            index_->last = item;
        }
        if (const auto found = index_->places.find(text); found != index_->places.end())
            return found->second;
        place = index_->count;
    }
    for (; item; item = item->getNextSibling(), ++place)
        if (textOf(*item) == text)
            return place;
    return std::nullopt;
}

void XFAItemsImpl::noteItemChanged(const XFANodeImpl* item)
{
    while (item && item->getParent() != this)
        item = item->getParent();
    if (!item || item != getLastChild())
        index_.reset();
}

void XFAItemsImpl::noteChildRemoved(XFANodeImpl& child)
{
    index_.reset();
    XFAProtoableNodeImpl::noteChildRemoved(child);
}

// The list becomes its own first: a changed item would clear its mark without that.
template <class Change> void XFAItemsImpl::change(Default marks, const Change& change)
{
    const XFANode held(this);
    if (marks == Default::ends)
        makeNonDefault();
    const State before
        = std::exchange(state_, marks == Default::stays ? State::staysDefault : state_);
    const AtEnd restore([&] { state_ = before; });
    haveItemsChanged_ = true;
    change();
}

void XFAItemsImpl::addItem(const xqString& text, Default marks)
{
    change(marks, [&] {
        const bool staysDefault = isDefault();
        const XFANode item = requireModel().createNode(XFATag::text, this, ""_xa, ""_xa, true);
        if (staysDefault)
            item->makeDefault();
        static_cast<XFAContentImpl&>(*item).setValue(text, {.keepsDefault = staysDefault});
    });
}

void XFAItemsImpl::removeItem(std::size_t index, Default marks)
{
    // An index past the end must neither end the default nor mark the items as changed. The item
    // is looked up inside, once the list is its own.
    if (index < getChildCount())
        change(marks, [&] {
            if (XFANodeImpl* item = getChildAt(index))
                item->remove();
        });
}

void XFAItemsImpl::removeAllItems(Default marks)
{
    change(marks, [&] {
        while (hasChildren())
            getLastChild()->remove();
    });
}

void XFAItemsImpl::makeNonDefault(XFADepth depth)
{
    if (state_ == State::staysDefault)
        return;
    // A call that comes back while materializing goes to the base class, or it would start over.
    if (state_ == State::materializing || !isDefault())
        return XFAProtoableNodeImpl::makeNonDefault(depth);
    const PeerNotificationMute mute(*this);
    state_ = State::materializing;
    const AtEnd restore([&] { state_ = State::plain; });
    materialize(true);
}

void XFAItemsImpl::notifyPeers(std::uint32_t event, const xqString& argument, xqObjImpl* object)
{
    noteItemChanged(castObject<XFANodeImpl>(object));
    XFAProtoableNodeImpl::notifyPeers(event, argument, object);
}

void XFAItemsImpl::collectDeltas(XFANodeImpl& saved, XFAListImpl* deltas)
{
    AppendWholeNodeDelta(*this, saved, deltas);
}
