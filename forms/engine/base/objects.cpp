/*
 * Links objects that tell each other of changes, and implements the list that its copies share. A
 * link is stored twice, in the listeners of the source and in the sources of the listener, and
 * each end holds the index of the other. Cutting a link empties both ends before the listener is
 * told. The gaps are closed once they fill more than half of a list and nobody is walking over it,
 * so callbacks may cut links during a notification.
 */
#include "forms/engine/base/objects.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/object_list.h"
#include "forms/engine/base/peers.h"

#include <algorithm>

xqString xqObjImpl::toString() const
{
    return xqString(
        std::to_string(getClassId()) + "@" + std::to_string(reinterpret_cast<std::intptr_t>(this)));
}

// Derived parts are gone by now, so a listener that calls a virtual function of this source
// reaches the one of xqPeerImpl.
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
    std::vector<End>& listeners = links().listeners.list;
    std::vector<End>& sources = listener->links().sources.list;
    // The partner is not in its list yet; the present size is the place that it is about to get.
    sources.push_back({this, listeners.size()});
    try {
        listeners.push_back({listener, sources.size() - 1});
    } catch (...) { // without memory, neither knows the other
        sources.pop_back();
        throw;
    }
}

std::optional<std::size_t> xqPeerImpl::placeOfListener(const xqPeerImpl& listener) const
{
    if (!links_ || !listener.links_)
        return std::nullopt;
    const std::vector<End>& listeners = links_->listeners.list;
    const std::vector<End>& sources = listener.links_->sources.list;
    // Searching the shorter list spares a walk over the many listeners of one source. Both lists
    // keep the order of linking, so either search finds the oldest link between the two.
    if (sources.size() < listeners.size()) {
        const auto found = std::ranges::find(sources, this, &End::peer);
        return found != sources.end() ? std::optional(found->placeThere) : std::nullopt;
    }
    const auto found = std::ranges::find(listeners, &listener, &End::peer);
    return found != listeners.end() ? std::optional<std::size_t>(found - listeners.begin())
                                    : std::nullopt;
}

bool xqPeerImpl::listensTo(const xqPeerImpl& source) const
{
    return source.placeOfListener(*this).has_value();
}

void xqPeerImpl::closeGaps(Ends Links::*own, Ends Links::*other)
{
    Ends& ends = *links_.*own;
    // Of 10 places, 5 gaps stay and a sixth closes them. A walk goes by index and would miss
    // listeners if they moved.
    if (ends.walks > 0 || ends.gaps <= ends.list.size() / 2)
        return;
    std::erase_if(ends.list, [](const End& end) { return !end.peer; });
    ends.gaps = 0;
    // The partners still hold the old places and would cut the wrong links with them.
    for (std::size_t place = 0; place < ends.list.size(); ++place)
        (*ends.list[place].peer->links_.*other).list[ends.list[place].placeThere].placeThere
            = place;
}

// Whoever is told may take others down, so each is out of the list before it hears of it.
void xqPeerImpl::cutListener(std::size_t place)
{
    const auto [listener, placeThere] = std::exchange(links_->listeners.list[place], {});
    listener->links_->sources.list[placeThere] = {};
    ++links_->listeners.gaps;
    ++listener->links_->sources.gaps;
    closeGaps(&Links::listeners, &Links::sources);
    listener->closeGaps(&Links::sources, &Links::listeners);
    // Comes last, when both lists are in order again, because the listener may link or cut in
    // turn.
    listener->peerDetached(*this);
}

void xqPeerImpl::removePeer(xqPeerImpl* listener)
{
    if (!listener)
        return;
    // A listener that is linked twice loses one link; one without a link is told all the same.
    if (const auto place = placeOfListener(*listener))
        cutListener(*place);
    else
        listener->peerDetached(*this);
}

xqPeerImpl* xqPeerImpl::getPeer(std::size_t index) const
{
    if (!links_)
        return nullptr;
    for (const End& end : links_->listeners.list)
        if (end.peer && index-- == 0)
            return end.peer;
    return nullptr;
}

void xqPeerImpl::unlinkAll()
{
    if (!links_)
        return;
    // The last end is read anew each time, as a cut either leaves a gap here or closes the gaps.
    for (Ends& sources = links_->sources; !sources.list.empty();) {
        if (const End end = sources.list.back(); end.peer)
            end.peer->cutListener(end.placeThere);
        else {
            sources.list.pop_back();
            --sources.gaps;
        }
    }
    Ends& listeners = links_->listeners;
    // Keeps cutListener from closing gaps, which would move listeners to places that the loop has
    // passed.
    ++listeners.walks;
    for (std::size_t place = 0; place < listeners.list.size(); ++place)
        if (listeners.list[place].peer)
            cutListener(place);
    --listeners.walks;
    closeGaps(&Links::listeners, &Links::sources);
}

void xqPeerImpl::notifyPeers(std::uint32_t event, const xqString& argument, xqObjImpl* object)
{
    if (!links_ || links_->isMuted || links_->listeners.list.empty())
        return;
    // A listener may drop the last use of either.
    const xqPeer self(this);
    const xqObjRef heldObject(object);
    Ends& listeners = links_->listeners;
    ++listeners.walks;
    // Ends the walk also when a listener throws. Declared after self, it goes first, while the
    // list surely exists.
    const std::unique_ptr<Ends, decltype([](Ends* ends) { --ends->walks; })> walk(&listeners);
    // Index and size are checked anew each round: the list may grow and move in memory, and a
    // listener linked meanwhile is told too.
    for (std::size_t i = 0; i < listeners.list.size(); ++i)
        if (xqPeerImpl* listener = listeners.list[i].peer;
            listener && !listener->ignoresNotifications())
            listener->peerNotify(*this, event, argument, object);
}

void xqPeerImpl::peerNotify(xqPeerImpl&, std::uint32_t, const xqString&, xqObjImpl*) { }
void xqPeerImpl::peerDetached(xqPeerImpl&) { }

const xqObjRef& xqObjArrayList::getAt(std::size_t index) const
{
    if (index >= getCount())
        ThrowEngineError(EngineError::indexOutOfRange);
    return list_->elements[index];
}

std::vector<xqObjRef>& xqObjArrayList::ensure()
{
    // Copies made while the list was null do not share the one made here.
    if (!list_)
        list_ = makeRef<xqObjArrayListImpl>();
    return list_->elements;
}

const std::vector<xqObjRef>& xqObjArrayList::elements() const
{
    // Static, so that begin and end, which ask separately, get iterators of the same vector.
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
        ThrowEngineError(EngineError::indexOutOfRange);
    return std::exchange(list_->elements[index], std::move(element));
}

xqObjRef xqObjArrayList::takeAt(std::size_t index)
{
    if (index >= getCount())
        return nullptr;
    const auto place = list_->elements.begin() + static_cast<std::ptrdiff_t>(index);
    // Moved out first, so that erasing the place ends no object while the list is changing.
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
    // The index is found before anything moves, as the reference may point into this very list.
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
    // Copies the references, not the objects, so an object gains one use for each place it has.
    copy->elements = list_->elements;
    return xqObjArrayList(copy);
}
