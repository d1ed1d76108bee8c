#include "forms/engine/base/objects.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/object_list.h"
#include "forms/engine/base/peers.h"

#include <algorithm>

xqString xqObjImpl::toString() const
{
    return xqString(
        std::to_string(getClassId()) + "@" + std::to_string(reinterpret_cast<std::intptr_t>(this)));
}

xqPeerImpl::~xqPeerImpl()
{
    unlinkAll();
}

xqPeerImpl::Links& xqPeerImpl::links()
{
    if (!links_)
        links_ = std::make_unique<Links>();
    return *links_;
}

void xqPeerImpl::addPeer(xqPeerImpl* listener)
{
    if (!listener)
        return;
    listener->links().sources.push_back(this);
    links().listeners.push_back(listener);
}

void xqPeerImpl::removePeer(xqPeerImpl* listener)
{
    if (!listener)
        return;
    auto& listeners = links().listeners;
    if (const auto found = std::ranges::find(listeners, listener); found != listeners.end())
        listeners.erase(found);
    listener->removeSource(*this);
}

void xqPeerImpl::removeSource(xqPeerImpl& source)
{
    auto& sources = links().sources;
    if (const auto found = std::ranges::find(sources, &source); found != sources.end())
        sources.erase(found);
    peerDetached(source);
}

xqPeerImpl* xqPeerImpl::getPeer(std::size_t index) const
{
    return links_ && index < links_->listeners.size() ? links_->listeners[index] : nullptr;
}

// Whoever is told may take others down, so each is out of the list before it hears of it.
void xqPeerImpl::unlinkAll()
{
    if (!links_)
        return;
    while (!links_->sources.empty())
        links_->sources.back()->removePeer(this);
    while (!links_->listeners.empty()) {
        xqPeerImpl* listener = links_->listeners.front();
        links_->listeners.erase(links_->listeners.begin());
        listener->removeSource(*this);
    }
}

void xqPeerImpl::notifyPeers(std::uint32_t event, const xqString& argument, xqObjImpl* object)
{
    if (!links_ || links_->isMuted || links_->listeners.empty())
        return;
    // A listener may drop the last use of either.
    const xqPeer self(this);
    const xqObjRef heldObject(object);
    for (std::size_t i = 0; i < links_->listeners.size(); ++i) {
        xqPeerImpl* listener = links_->listeners[i];
        if (!listener->ignoresNotifications())
            listener->peerNotify(*this, event, argument, object);
    }
}

void xqPeerImpl::peerNotify(xqPeerImpl&, std::uint32_t, const xqString&, xqObjImpl*) { }
void xqPeerImpl::peerDetached(xqPeerImpl&) { }

const xqObjRef& xqObjArrayList::getAt(std::size_t index) const
{
    if (index >= getCount())
        ThrowEngineError(16984);
    return list_->elements[index];
}

std::vector<xqObjRef>& xqObjArrayList::ensure()
{
    if (!list_)
        list_ = makeRef<xqObjArrayListImpl>();
    return list_->elements;
}

const std::vector<xqObjRef>& xqObjArrayList::elements() const
{
    static const std::vector<xqObjRef> none;
    return list_ ? list_->elements : none;
}

void xqObjArrayList::insertAt(std::size_t index, xqObjRef element)
{
    auto& elements = ensure();
    elements.insert(
        elements.begin() + static_cast<std::ptrdiff_t>(std::min(index, elements.size())),
        std::move(element));
}

xqObjRef xqObjArrayList::replaceAt(std::size_t index, xqObjRef element)
{
    if (index >= getCount())
        ThrowEngineError(16984);
    return std::exchange(list_->elements[index], std::move(element));
}

xqObjRef xqObjArrayList::takeAt(std::size_t index)
{
    if (index >= getCount())
        return nullptr;
    const auto place = list_->elements.begin() + static_cast<std::ptrdiff_t>(index);
    xqObjRef element = std::move(*place);
    list_->elements.erase(place);
    return element;
}

std::optional<std::size_t> xqObjArrayList::indexOf(const xqObjImpl* element) const
{
    const auto found = std::ranges::find(elements(), element, &xqObjRef::get);
    if (found == end())
        return std::nullopt;
    return static_cast<std::size_t>(found - begin());
}

bool xqObjArrayList::remove(const xqObjRef& element)
{
    const auto index = indexOf(element.get());
    return index && (takeAt(*index), true);
}

// The objects end when the list is empty already: they may ask for it.
void xqObjArrayList::removeAll()
{
    const std::vector<xqObjRef> removed = std::exchange(ensure(), {});
}

xqObjArrayList xqObjArrayList::clone() const
{
    if (getCount() == 0)
        return {};
    const auto copy = makeRef<xqObjArrayListImpl>();
    copy->elements = list_->elements;
    return xqObjArrayList(copy);
}
