#pragma once

#include "forms/xfa/dom/events/dispatcher_map.h"
#include "forms/xfa/dom/node/node.h"

class XFAEventManager;

// What a node, its owner, does when an event happens to an object, its target. The target holds it;
// it holds neither, and stops listening when one of them ends.
class XFADispatcher : public xqPeerImpl {
public:
    XFA_CLASS_ID(29357, xqPeerImpl)

    // The reference is an expression from the owner. One that finds nothing is tried again later.
    XFADispatcher(XFANodeImpl& owner, const xqString& reference, XFAEventId event);

    virtual void dispatch() = 0;
    virtual xqString getActivityName() const = 0; // what it does: "script", "submit"
    virtual xqString getParameter(std::size_t index) const;

    // All null once it is detached.
    XFANodeImpl* getOwnerNode() const { return owner_; }
    XFAObjectImpl* getRefNode() const { return target_; }
    XFAEventManager* getEventManager() const;
    XFAEventId getEventId() const { return event_; }
    bool isRunning() const { return runs_ > 0; }

    void detach();
    void peerDetached(xqPeerImpl& source) override;

    bool runsOnce = false;
    bool listensToDescendants = false; // set before it is added

private:
    friend class XFADispatcherMap;
    friend class XFAEventManager;

    bool findTarget();

    XFANodeImpl* owner_;
    XFAObjectImpl* target_ = nullptr;
    xqPeerImpl* watched_[3] = {}; // the owner, its model and the lifetime of the target
    XFADispatcherMap* map_ = nullptr;
    xqString reference_;
    XFAEventId event_;
    std::uint32_t runs_ = 0;
};

class XFAScriptDispatcher : public XFADispatcher {
public:
    XFA_CLASS_ID(29358, XFADispatcher)

    XFAScriptDispatcher(XFANodeImpl& owner, const xqString& reference, XFAEventId event,
        const xqString& script, const xqString& contentType, const xqString& property = {});

    void dispatch() override;
    xqString getActivityName() const override { return "script"_xq; }
    xqString getParameter(std::size_t index) const override; // the content type, then the script

    const xqString& getScriptText() const { return script_; }
    const xqString& getContentType() const { return contentType_; }
    // The property that a calculation is for; empty for the value.
    const xqString& getProperty() const { return property_; }

private:
    xqString script_;
    xqString contentType_;
    xqString property_;
};
