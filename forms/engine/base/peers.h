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
    bool listensTo(const xqPeerImpl& source) const;
    xqPeerImpl* getPeer(std::size_t index) const; // null past the end
    // Both directions; everybody hears of it through peerDetached.
    void unlinkAll();

    // Tells the listeners in the order of their links.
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
    // A model may have a listener for each row of a form. So each end of a link knows the place of
    // the other, and a link that is cut leaves gaps until they are many.
    struct End {
        xqPeerImpl* peer; // null for a gap
        std::size_t placeThere;
    };
    struct Ends {
        std::vector<End> list;
        std::uint32_t gaps = 0;
        std::uint32_t walks = 0; // during which the gaps stay
    };
    struct Links {
        Ends listeners;
        Ends sources;
        bool ignores = false;
        bool isMuted = false;
    };
    Links& links();
    std::optional<std::size_t> placeOfListener(const xqPeerImpl& listener) const;
    void cutListener(std::size_t place);
    void closeGaps(Ends Links::*own, Ends Links::*other);

    std::unique_ptr<Links> links_; // most objects have none
};

using xqPeer = xqRef<xqPeerImpl>;
