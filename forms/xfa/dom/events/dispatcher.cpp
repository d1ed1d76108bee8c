/*
 * Ties listeners to the objects they listen to and lets them go when either side ends. A
 * dispatcher finds its target from its owner by an expression, and the target's map then holds it
 * and hands it out by event. The field map_ tells whether an entry still counts: remove() only
 * nulls it, and the lists are tidied later. When a watched peer ends, detach() cuts the dispatcher
 * off from owner, target and map.
 */
#include "forms/xfa/dom/events/dispatcher.h"

#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/som/resolver.h"

XFADispatcherMap::XFADispatcherMap() = default;

XFADispatcherMap::~XFADispatcherMap()
{
    clear();
}

void XFADispatcherMap::add(XFADispatcher& dispatcher)
{
    dispatcher.map_ = this;
    dispatchers_.emplace_back(&dispatcher);
    if (dispatcher.listensToDescendants)
        forDescendants_.push_back(&dispatcher);
}

void XFADispatcherMap::borrowFrom(const XFADispatcherMap& other)
{
    // The other's own borrowed entries come along, so a copy of a copy works too. Their map_ still
    // points to the map that they were added to.
    for (const auto* list : {&other.borrowed_, &other.dispatchers_})
        borrowed_.insert(borrowed_.end(), list->begin(), list->end());
}

void XFADispatcherMap::remove(XFADispatcher& dispatcher)
{
    dispatcher.map_ = nullptr;
    // Entries are dropped once more than half are gone. Of four, the first two removals are only
    // counted, and the third rebuilds both lists in their old order.
    if (++gone_ <= dispatchers_.size() / 2)
        return;
    gone_ = 0;
    forDescendants_.clear();
    for (const auto& listed : std::exchange(dispatchers_, {}))
        if (listed->map_ == this)
            add(*listed);
}

std::vector<xqRef<XFADispatcher>> XFADispatcherMap::take(XFAEventId event, bool onlyForDescendants)
{
    std::vector<xqRef<XFADispatcher>> found;
    const auto findIn = [&](const auto& list) {
        for (const auto& dispatcher : list)
            if (dispatcher->map_ == this && dispatcher->event_ == event)
                found.emplace_back(dispatcher);
    };
    // A borrowed entry belongs to another map, so it is enough that it still has one.
    for (const auto& dispatcher : borrowed_)
        if (dispatcher->map_ && dispatcher->event_ == event
            && (!onlyForDescendants || dispatcher->listensToDescendants))
            found.push_back(dispatcher);
    if (onlyForDescendants)
        findIn(forDescendants_);
    else
        findIn(dispatchers_);
    // Done after the search, because remove() may rebuild the lists being searched. A borrowed
    // dispatcher leaves its own map.
    for (const auto& dispatcher : found)
        if (dispatcher->runsOnce)
            dispatcher->map_->remove(*dispatcher);
    return found;
}

void XFADispatcherMap::clear()
{
    gone_ = 0;
    forDescendants_.clear();
    borrowed_.clear();
    for (const auto& dispatcher : std::exchange(dispatchers_, {}))
        if (dispatcher->map_ == this)
            dispatcher->map_ = nullptr;
}

XFADispatcher::XFADispatcher(XFANodeImpl& owner, const xqString& reference, XFAEventId event)
    : owner_(&owner)
    , watched_{&owner, owner.getModel() != &owner ? owner.getModel() : nullptr}
    , reference_(reference)
    , event_(event)
{
    for (xqPeerImpl* watched : watched_)
        if (watched)
            watched->addPeer(this);
}

xqString XFADispatcher::getParameter(std::size_t) const
{
    return xqString::getEmpty();
}

XFAEventManager* XFADispatcher::getEventManager() const
{
    return owner_ && owner_->getModel() ? owner_->getModel()->getEventManager() : nullptr;
}

bool XFADispatcher::findTarget()
{
    if (target_ || !owner_ || reference_.isEmpty())
        return target_;
    // The owner is watched already, so this target needs no lifetime peer.
    if (reference_.view() == "$") {
        target_ = owner_;
        return true;
    }
    // Resolving may detach this dispatcher, so the owner is held here and owner_ is tested again
    // below. Results that are properties are passed over, and the first object with a map wins.
    const XFANode owner(owner_);
    for (const SOMResult& result : SOMResolver().resolveExpression(*owner, reference_)) {
        auto* object = result.propertyName.isEmpty() ? castObject<XFAObjectImpl>(result.node.get())
                                                     : nullptr;
        XFADispatcherMap* map = object && owner_ ? object->getDispatcherMap(true) : nullptr;
        if (!map)
            continue;
        target_ = object;
        if (!map->lifetime_)
            map->lifetime_ = makeRef<xqPeerImpl>();
        (watched_[2] = map->lifetime_.get())->addPeer(this);
        break;
    }
    return target_;
}

void XFADispatcher::detach()
{
    // The map may hold the last reference and release it in remove().
    const xqRef held(this);
    owner_ = nullptr;
    target_ = nullptr;
    // Cleared before the links are cut, so that a peerDetached() arriving meanwhile finds nothing
    // watched and doesn't start over.
    std::ranges::fill(watched_, nullptr);
    if (map_)
        map_->remove(*this);
    unlinkAll();
}

// A calculation also listens to what it has read, which may include its owner once more.
void XFADispatcher::peerDetached(xqPeerImpl& source)
{
    if (std::ranges::count(watched_, &source) > 0 && !listensTo(source))
        detach();
}

XFAScriptDispatcher::XFAScriptDispatcher(XFANodeImpl& owner, const xqString& reference,
    XFAEventId event, const xqString& script, const xqString& contentType, const xqString& property)
    : XFADispatcher(owner, reference, event)
    , script_(script)
    , contentType_(contentType)
    , property_(property)
{
}

void XFAScriptDispatcher::dispatch()
{
    // The script runs on the owner, not the target; once detached, there is no owner and nothing
    // runs.
    if (XFANodeImpl* owner = getOwnerNode())
        owner->evaluateScript(script_, contentType_);
}

xqString XFAScriptDispatcher::getParameter(std::size_t index) const
{
    return index == 0 ? contentType_ : index == 1 ? script_ : xqString::getEmpty();
}
