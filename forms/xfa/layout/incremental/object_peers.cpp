/*
 * Turns notifications of form nodes into work for the layout. A subform set whose relevance
 * changes damages the laid-out pieces of its subforms, and a changed object makes those that show
 * it tell their own peers. The second part keeps two maps that mirror each other, filled by
 * addPair(), and a list of hosts still to tell, so that chains and circles of objects come to an
 * end.
 */
#include "forms/xfa/layout/incremental/object_peers.h"

#include "forms/engine/base/at_end.h"
#include "forms/xfa/dom/names/codes.h"
#include "forms/xfa/layout/layout.h"
#include "forms/xfa/layout/nodes/live_layout_node.h"

#include <utility>

void XFALayoutSubformSetObjPeerImpl::watch(XFANodeImpl& set)
{
    if (!listensTo(set))
        set.addPeer(this);
}

void XFALayoutSubformSetObjPeerImpl::peerNotify(
    xqPeerImpl& source, std::uint32_t event, const xqString& argument, xqObjImpl*)
{
    auto* const changed = castObject<XFANodeImpl>(&source);
    if (!changed || changed->getTag() != XFATag::subformSet
        || event != XFANotification::attributeChanged || argument != "relevant"_xq)
        return;
    hasChanged = true;
    // The lambda gets itself as an argument, since it can't name itself. Nested sets are gone
    // through; a subform has its pieces marked and isn't entered.
    const auto mark = [this](const auto& self, XFANodeImpl& set) -> void {
        for (XFANodeImpl* child : set.children()) {
            if (child->getTag() == XFATag::subformSet)
                self(self, *child);
            else if (child->getTag() == XFATag::subform)
                for (const XFALayoutNode& piece : layout_.findLayoutNodes(*child))
                    XFALiveLayoutNodeImpl::of(*piece).setRenderDamage(
                        XFALiveLayoutNodeImpl::ValueRenderDamage);
        }
    };
    mark(mark, *changed);
}

void XFALayoutEmbeddedObjPeerImpl::addPair(XFANodeImpl& host, XFANodeImpl& embedded)
{
    // A new pair goes into both maps: hosts_ serves the telling, embedded_ lets peerDetached()
    // find the other side.
    if (&host == &embedded || !hosts_[&embedded].insert(&host).second)
        return;
    embedded_[&host].insert(&embedded);
    for (XFANodeImpl* node : {&host, &embedded})
        if (!listensTo(*node))
            node->addPeer(this);
}

void XFALayoutEmbeddedObjPeerImpl::clear()
{
    hosts_.clear();
    embedded_.clear();
    unlinkAll();
}

void XFALayoutEmbeddedObjPeerImpl::peerNotify(
    xqPeerImpl& source, std::uint32_t, const xqString&, xqObjImpl*)
{
    const auto hosts = hosts_.find(&source);
    if (hosts == hosts_.end())
        return;
    // If B shows A and C shows B, A queues B, whose own notice comes back here and queues C. told_
    // stops a circle.
    for (xqPeerImpl* host : hosts->second)
        if (told_.insert(host).second)
            toTell_.emplace_back(host);
    // An inner call only adds to the list, and the outermost one works it off, so long chains
    // don't nest deeper.
    if (std::exchange(isTelling_, true))
        return;
    // Telling one adds those that show it.
    const xqPeer held(this);
    // Runs before held lets go, and after an exception too; otherwise isTelling_ would stay set
    // and later changes would only be queued.
    const AtEnd end([&] {
        toTell_.clear();
        told_.clear();
        isTelling_ = false;
    });
    while (!toTell_.empty()) {
        // Taken off the list first, because telling can add to the vector.
        const xqPeer host = std::move(toTell_.back());
        toTell_.pop_back();
        if (host->isMuted())
            continue;
        // Put back as it was found, not simply to false.
        const bool ignored = host->ignoresNotifications();
        host->setIgnoresNotifications(true);
        const AtEnd restore([&] { host->setIgnoresNotifications(ignored); });
        host->notifyPeers(XFANotification::valueChanged, xqString::getEmpty(), nullptr);
    }
}

void XFALayoutEmbeddedObjPeerImpl::peerDetached(xqPeerImpl& source)
{
    // The maps hold bare pointers, so a detached peer must leave its partners' rows as well as its
    // own.
    const auto forget = [&](Pairs& own, Pairs& other) {
        const auto row = own.find(&source);
        if (row == own.end())
            return;
        for (xqPeerImpl* partner : row->second)
            if (const auto back = other.find(partner); back != other.end())
                back->second.erase(&source);
        own.erase(row);
    };
    forget(hosts_, embedded_);
    forget(embedded_, hosts_);
}
