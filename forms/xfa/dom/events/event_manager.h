#pragma once

#include "forms/xfa/dom/events/dispatcher.h"

#include <deque>

class XFAEventPseudoModelImpl;

// Brings the events of one document to those who listen, and keeps `$event` in step.
class XFAEventManager {
public:
    using Dispatcher = XFADispatcher;
    using ScriptDispatcher = XFAScriptDispatcher;

    explicit XFAEventManager(XFAAppModelImpl& owner);

    // A new name gets the next number, for good.
    XFAEventId getEventId(const xqString& name);
    xqAtom getEventName(XFAEventId event) const { return activities_.at(event).name; }

    // False as long as nobody has ever listened to it.
    bool hasDispatchers(XFAEventId event) const { return activities_.at(event).hasDispatchers; }
    void addDispatcher(const xqRef<Dispatcher>& dispatcher);
    // Ancestors of the target that listen to descendants run first, from the top. False when nobody
    // listens, or the event is cancelled. An error ends the run and is passed on.
    bool dispatchEvent(XFAEventId event, XFAObjectImpl* target);
    // Drops the dispatchers that have found no target, and those of the pseudo models.
    void reset();

    // The "pre..." or "post..." event that is being dispatched; no atom otherwise.
    xqAtom getCurrentEvent() const { return currentEvent_; }
    XFAEventPseudoModelImpl* getEventPseudoModel() const; // null when there is none
    // Whether a script has cancelled "submit", "print" and the like, which `$event` then notes.
    bool isActionCancelled(xqAtom action);

    // The last events of fields and subforms, oldest first: "click: xfa[0].form[0]...".
    void setTracing(bool isOn) { isTracing_ = isOn; }
    bool isTracing() const { return isTracing_; }
    void clearTrace() { trace_.clear(); }
    const std::deque<xqString>& getTrace() const { return trace_; }

private:
    struct Activity {
        xqAtom name;
        std::vector<xqRef<Dispatcher>> pending; // without a target yet
        std::uint64_t triedAt = 0; // XFATreeImpl::getChangeCount
        bool hasDispatchers = false;
        bool hasDescendantListeners = false;
    };

    static bool attach(Dispatcher& dispatcher);
    void retryPending(Activity& activity);
    void trace(xqAtom name, XFAObjectImpl& target);
    std::vector<xqRef<Dispatcher>> collect(XFAEventId event, XFAObjectImpl& target);
    void run(const std::vector<xqRef<Dispatcher>>& dispatchers, xqAtom name);

    XFAAppModelImpl& owner_;
    std::deque<Activity> activities_;
    xqAtom currentEvent_;
    bool isTracing_ = false;
    std::deque<xqString> trace_;
};
