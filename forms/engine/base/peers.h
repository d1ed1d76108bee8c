#pragma once

#include "forms/engine/base/objects.h"

#include <memory>
#include <vector>

// Objects that tell each other of changes. The links own nothing: whoever goes unlinks itself.
class xqPeerImpl : public xqObjImpl {
public:
    static constexpr xqClassId classId = 16698;

    ~xqPeerImpl() override;
    bool isKindOf(xqClassId id) const override { return id == classId || xqObjImpl::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

    // A listener that is linked twice is told twice. Null is nothing.
    void addPeer(xqPeerImpl* listener);
    void removePeer(xqPeerImpl* listener);
    xqPeerImpl* getPeer(std::size_t index) const; // null past the end
    // Both directions; everybody hears of it through peerDetached.
    void unlinkAll();

    // Tells the listeners in the order of their links. One that unlinks itself meanwhile makes the
    // next one miss this event.
    virtual void notifyPeers(std::uint32_t event, const xqString& argument, xqObjImpl* object);
    // An object that this one listens to has something to say.
    virtual void peerNotify(
        xqPeerImpl& source, std::uint32_t event, const xqString& argument, xqObjImpl* object);
    // This one doesn't listen to the source any more. The source may be in its destructor.
    virtual void peerDetached(xqPeerImpl& source);

    bool ignoresNotifications() const { return links_ && links_->ignores; }
    void setIgnoresNotifications(bool ignores) { links().ignores = ignores; }
    // Muted objects tell nobody.
    bool isMuted() const { return links_ && links_->isMuted; }
    void setMuted(bool isMuted) { links().isMuted = isMuted; }

private:
    struct Links {
        std::vector<xqPeerImpl*> listeners;
        std::vector<xqPeerImpl*> sources;
        bool ignores = false;
        bool isMuted = false;
    };
    Links& links();
    void removeSource(xqPeerImpl& source);

    std::unique_ptr<Links> links_; // most objects have none
};

using xqPeer = xqRef<xqPeerImpl>;
