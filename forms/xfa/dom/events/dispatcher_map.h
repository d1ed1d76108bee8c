#pragma once

#include "forms/engine/base/peers.h"

#include <vector>

class XFADispatcher;

// The number that an event manager has given to the name of an event.
using XFAEventId = std::size_t;

// The dispatchers that listen to one object, in the order of their coming.
class XFADispatcherMap {
public:
    XFADispatcherMap();
    ~XFADispatcherMap();
    XFADispatcherMap(const XFADispatcherMap&) = delete;

    void add(XFADispatcher& dispatcher);
    // For a copy of the other's object: those that it has now listen here too, as long as they
    // listen there.
    void borrowFrom(const XFADispatcherMap& other);
    // The dispatchers for the event, of which the ones that run only once leave the map.
    std::vector<xqRef<XFADispatcher>> take(XFAEventId event, bool onlyForDescendants);
    // Lets all of them go.
    void clear();

private:
    friend class XFADispatcher;
    void remove(XFADispatcher& dispatcher);

    // Every row of a form may listen to the form, so one that leaves is only counted at first.
    std::vector<xqRef<XFADispatcher>> dispatchers_;
    // The dispatchers that every event of every descendant has to look at.
    std::vector<XFADispatcher*> forDescendants_;
    std::vector<xqRef<XFADispatcher>> borrowed_;
    std::size_t gone_ = 0;
    // Ends with the object. Listening to the object itself, all would be told of each of its
    // changes.
    xqPeer lifetime_;
};
