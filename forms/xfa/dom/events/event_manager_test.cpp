#include "forms/xfa/dom/events/event_manager.h"
#include "forms/xfa/dom/testing.h"
#include "pellumo/testing/host_test.h"

#include <gmock/gmock.h>

using namespace XFATesting;

namespace {

struct Listener : XFADispatcher {
    Listener(XFANodeImpl& owner, const char* reference, XFAEventId event, std::function<void()> act)
        : XFADispatcher(owner, reference, event)
        , act(std::move(act))
    {
    }
    void dispatch() override { act(); }
    xqString getActivityName() const override { return "test"; }

    std::function<void()> act;
};

struct XFAEvents : pellumo::HostTest {
    Document document{xdpOf("<subform name='s'><field name='a'/><field name='b'/></subform>")};
    XFAEventManager& events = *document.xfa->getEventManager();
    XFAEventId click = events.getEventId("click");
    std::string log;

    void listen(const char* owner, const char* reference, std::function<void()> act,
        bool toDescendants = false)
    {
        const auto listener = makeRef<Listener>(document[owner], reference, click, std::move(act));
        listener->listensToDescendants = toDescendants;
        events.addDispatcher(listener);
    }
    std::string fire(const char* target)
    {
        events.dispatchEvent(click, &document[target]);
        return std::exchange(log, {});
    }
};

}

TEST_F(XFAEvents, AncestorsHearFirstAndRemovedOwnersNoMore)
{
    listen("s.a", "$", [&] { log += "a"; });
    listen("s.b", "$template.s.a", [&] { log += "b"; });
    listen(
        "s", "$", [&] { log += "s"; }, true);
    EXPECT_EQ(fire("s.a"), "sab");
    document["s.b"].remove();
    EXPECT_EQ(fire("s.a"), "sa");
}

TEST_F(XFAEvents, ATargetMayComeLater)
{
    listen("s", "late", [&] { log += "s"; });
    EXPECT_EQ(fire("s.a"), "");
    document["s"].appendChild(*document.model().createNode(XFATag::field, "late"));
    EXPECT_EQ(fire("s.late"), "s");
}

TEST_F(XFAEvents, AListenerMayThrowOrEndItsNode)
{
    listen("s.a", "$", [&] {
        log += "a";
        throw std::runtime_error("anything");
    });
    EXPECT_THROW(fire("s.a"), std::runtime_error);
    EXPECT_THROW(fire("s.a"), std::runtime_error);
    EXPECT_EQ(std::exchange(log, {}), "aa");

    listen("s", "$", [&] { document["s.b"].remove(); });
    listen("s.b", "$template.s", [&] { log += "too late"; });
    EXPECT_EQ(fire("s"), "");
}
