/*
 * Checks reference counts, class ids, links between peers and the shared list. A Listener logs
 * what it is told and also its own end, and it can run a callback from within a notification or a
 * detachment. The tests compare the log with the expected order, which shows when an object ended
 * as well as who heard what.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/object_list.h"
#include "forms/engine/base/peers.h"

#include <functional>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <vector>

using ::testing::ElementsAre;
using ::testing::IsEmpty;

namespace {

// Notes what it hears, and acts on it.
class Listener : public xqPeerImpl {
public:
    Listener(std::string name, std::vector<std::string>& log)
        : name_(std::move(name))
        , log_(log)
    {
    }
    // Runs before the base class unlinks, so "~source" stands ahead of the "detached" of its
    // listeners.
    ~Listener() override { log_.push_back("~" + name_); }

    void peerNotify(xqPeerImpl&, std::uint32_t event, const xqString& argument, xqObjImpl*) override
    {
        log_.push_back(name_ + std::to_string(event) + std::string(argument));
        if (onNotify)
            onNotify();
    }
    void peerDetached(xqPeerImpl& source) override
    {
        // A source in its destructor has its count set to 1 << 31, so letting go of this reference
        // does not delete it again.
        const xqPeer held = &source; // also while the source ends
        log_.push_back(name_ + " detached");
        if (onDetached)
            onDetached();
    }

    std::function<void()> onNotify;
    std::function<void()> onDetached;

private:
    std::string name_;
    std::vector<std::string>& log_;
};

class Peers : public ::testing::Test {
protected:
    xqRef<Listener> make(const char* name) { return makeRef<Listener>(name, log); }
    std::vector<std::string> takeLog() { return std::exchange(log, {}); }

    // Declared before the peers and so destroyed after them: their destructors still write to it.
    std::vector<std::string> log;
    xqRef<Listener> source = make("source");
    xqRef<Listener> a = make("a");
    xqRef<Listener> b = make("b");
    xqRef<Listener> c = make("c");
};

}

TEST(Objects, LiveAsLongAsSomebodyRefersToThem)
{
    std::vector<std::string> log;
    auto* plain = new Listener("x", log);
    EXPECT_EQ(plain->getReferenceCount(), 0u);
    xqObjRef first = plain;
    {
        const xqPeer second = plain; // plain pointers may be wrapped again
        EXPECT_EQ(plain->getReferenceCount(), 2u);
    }
    // Assigning a reference to itself must not let the count reach 0 in between.
    first = *&first;
    EXPECT_EQ(first->getReferenceCount(), 1u);
    EXPECT_THAT(log, IsEmpty());
    first = nullptr;
    EXPECT_THAT(log, ElementsAre("~x"));
}

TEST(Objects, KnowTheirClasses)
{
    const auto list = makeRef<xqObjArrayListImpl>();
    EXPECT_TRUE(list->isKindOf(xqObjArrayListImpl::classId));
    EXPECT_TRUE(list->isKindOf(xqObj::classId));
    EXPECT_FALSE(list->isKindOf(xqPeerImpl::classId));
    EXPECT_EQ(castObject<xqPeerImpl>(list.get()), nullptr);
    EXPECT_EQ(castObject<xqObjArrayListImpl>(list.get()), list.get());
    EXPECT_EQ(
        list->toString(), "16696@" + std::to_string(reinterpret_cast<std::intptr_t>(list.get())));
}

TEST_F(Peers, HearInTheOrderOfTheirLinks)
{
    for (const auto& listener : {a, b, c, a})
        source->addPeer(listener.get());
    b->setIgnoresNotifications(true);
    source->notifyPeers(7, "!", nullptr);
    EXPECT_THAT(takeLog(), ElementsAre("a7!", "c7!", "a7!"));
    source->setMuted(true);
    source->notifyPeers(8, {}, nullptr);
    EXPECT_THAT(takeLog(), IsEmpty());

    // Ignoring notifications does not keep b from hearing that it is detached.
    source->removePeer(b.get());
    EXPECT_THAT(takeLog(), ElementsAre("b detached"));
    // The places now hold a, a gap, c and a. Gaps are not counted, so index 1 is c and 3 is past
    // the end.
    EXPECT_EQ(source->getPeer(1), c.get());
    EXPECT_EQ(source->getPeer(3), nullptr);
}

TEST_F(Peers, ListenersMayLeaveAndEndTheSourceMeanwhile)
{
    for (const auto& listener : {a, b, c})
        source->addPeer(listener.get());
    a->onNotify = [&] {
        source->removePeer(a.get());
        // From here on the reference inside notifyPeers alone holds the source, so it ends after b
        // and c have been told.
        source = nullptr;
    };
    source->notifyPeers(1, {}, nullptr);
    EXPECT_THAT(takeLog(),
        ElementsAre("a1", "a detached", "b1", "c1", "~source", "b detached", "c detached"));
}

TEST_F(Peers, UnlinkThemselvesWhenTheyGo)
{
    source->addPeer(a.get());
    source->addPeer(b.get());
    a = nullptr;
    EXPECT_EQ(source->getPeer(0), b.get());
    EXPECT_EQ(source->getPeer(1), nullptr);
    takeLog();

    // One listener's end of the link takes the other one down.
    source->addPeer(c.get());
    // This drops c while the source walks over its listeners. The walk passes over the gap that c
    // leaves, and c logs no "detached", as its derived part is gone when it unlinks.
    b->onDetached = [&] { c = nullptr; };
    source = nullptr;
    EXPECT_THAT(takeLog(), ElementsAre("~source", "b detached", "~c"));
}

TEST_F(Peers, ListsShareTheirObjects)
{
    xqObjArrayList list;
    EXPECT_TRUE(list.isNull());
    EXPECT_EQ(list.takeAt(0), nullptr);
    EXPECT_TRUE(list.clone().isNull());
    EXPECT_THROW(list.getAt(0), xqExFull);
    for (const auto& object : {a, b, a})
        list.append(object);
    const xqObjArrayList same = list;
    const xqObjArrayList copy = list.clone();
    // One use by the fixture, two by the list that "same" shares, and two by the copy.
    EXPECT_EQ(a->getReferenceCount(), 5u);

    EXPECT_TRUE(list.remove(a));
    EXPECT_EQ(list.getAt(0), b.get());
    EXPECT_EQ(list.getAt(1), a.get());
    EXPECT_EQ(same.getCount(), 2u);
    EXPECT_EQ(copy.getCount(), 3u);
    EXPECT_FALSE(list.remove(c));
    // From [b, a] this makes [b, c, a]; then null takes the place of b and c is taken out, which
    // leaves [null, a].
    list.insertAt(1, c);
    EXPECT_EQ(list.replaceAt(0, nullptr), b.get());
    EXPECT_EQ(list.takeAt(1), c.get());
    EXPECT_EQ(list.indexOf(a.get()), 1u);
    try {
        // Two elements are left, so 2 is the first index past the end.
        list.replaceAt(2, c);
        ADD_FAILURE();
    } catch (const xqExFull& error) {
        EXPECT_EQ(error.getFirstMessageId(), EngineError::indexOutOfRange);
    }
}
