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
    if (getChildCount() <= fewItems) {
        for (XFANodeImpl* item : children())
            if (++place; textOf(*item) == text)
                return place - 1;
        return std::nullopt;
    }
    if (!places_ || haveChildrenChanged()) {
        clearChildrenChanged();
        places_ = std::make_unique<std::unordered_map<xqString, std::size_t>>();
        for (XFANodeImpl* item : children())
            places_->try_emplace(textOf(*item), place++);
    }
    const auto found = places_->find(text);
    return found != places_->end() ? std::optional(found->second) : std::nullopt;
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
    if (state_ == State::materializing || !isDefault())
        return XFAProtoableNodeImpl::makeNonDefault(depth);
    const PeerNotificationMute mute(*this);
    state_ = State::materializing;
    const AtEnd restore([&] { state_ = State::plain; });
    materialize(true);
}

void XFAItemsImpl::notifyPeers(std::uint32_t event, const xqString& argument, xqObjImpl* object)
{
    forgetTexts();
    XFAProtoableNodeImpl::notifyPeers(event, argument, object);
}

void XFAItemsImpl::collectDeltas(XFANodeImpl& saved, XFAListImpl* deltas)
{
    AppendWholeNodeDelta(*this, saved, deltas);
}
