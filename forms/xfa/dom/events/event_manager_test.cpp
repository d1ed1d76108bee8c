/*
 * Checks how events reach listeners: in what order, what becomes of a listener whose owner or
 * target goes away, how a cancelled action holds back other events, and how a nested event leaves
 * the outer one intact. The fixture builds a small template with a subform s and fields a and b,
 * and its helpers register listeners whose callbacks mostly write to a shared log. A test then
 * dispatches events and compares the log, which shows both who ran and in which order.
 */
#include "forms/xfa/dom/events/event_manager.h"
#include "forms/xfa/dom/events/event_pseudo_model.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/testing.h"
#include "pellumo/testing/host_test.h"

#include <gmock/gmock.h>

using namespace XFATesting;

namespace {

// Runs a callback where a script would run, so a test can watch or disturb the dispatch from
// inside.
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
    // Members are initialised in the order of declaration: this one reads document, and click and
    // event read this one, so the order has to stay.
    XFAEventManager& events = *document.xfa->getEventManager();
    XFAEventId click = events.getEventId("click");
    std::string log;

    XFAEventPseudoModelImpl& event = *events.getEventPseudoModel();

    xqRef<Listener> on(const char* name, std::function<void()> act)
    {
        const auto listener
            = makeRef<Listener>(document["s"], "$", events.getEventId(name), std::move(act));
        events.addDispatcher(listener);
        return listener;
    }
    bool happen(const char* name)
    {
        return events.dispatchEvent(events.getEventId(name), &document["s"]);
    }
    void listen(const char* owner, const char* reference, std::function<void()> act,
        bool toDescendants = false)
    {
        const auto listener = makeRef<Listener>(document[owner], reference, click, std::move(act));
        listener->listensToDescendants = toDescendants;
        events.addDispatcher(listener);
    }
    std::string fire(const char* target)
    {
        // When a listener throws, the exchange below is not reached and the log keeps its text;
        // otherwise the log is handed over and emptied for the next call.
        events.dispatchEvent(click, &document[target]);
        return std::exchange(log, {});
    }
};

}

TEST_F(XFAEvents, AncestorsHearFirstAndRemovedOwnersNoMore)
{
    listen("s.a", "$", [&] { log += "a"; });
    listen("s.b", "$template.s.a", [&] { log += "b"; });
    // Added last but heard first, because s is an ancestor of the target and listens to
    // descendants. The other two follow in the order they were added.
    listen(
        "s", "$", [&] { log += "s"; }, true);
    EXPECT_EQ(fire("s.a"), "sab");
    document["s.b"].remove();
    EXPECT_EQ(fire("s.a"), "sa");
}

TEST_F(XFAEvents, ADispatcherOutlivesItsTarget)
{
    const auto listener = makeRef<Listener>(document["s"], "a", click, [] {});
    events.addDispatcher(listener);
    EXPECT_EQ(listener->getRefNode(), &document["s.a"]);
    document["s.a"].remove();
    EXPECT_EQ(listener->getRefNode(), nullptr);
}

TEST_F(XFAEvents, ATargetMayComeLater)
{
    // The reference finds no node yet. It has to be looked up again after the field is appended,
    // or the second fire would log nothing.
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
    // Throws again only if the first exception did not leave the listener blocked as still
    // running.
    EXPECT_THROW(fire("s.a"), std::runtime_error);
    EXPECT_EQ(std::exchange(log, {}), "aa");

    listen("s", "$", [&] { document["s.b"].remove(); });
    // When the turn of this listener comes, the one before it has already removed its owner s.b,
    // so it must not run.
    listen("s.b", "$template.s", [&] { log += "too late"; });
    EXPECT_EQ(fire("s"), "");
}

TEST_F(XFAEvents, ACancelledActionBlocksAllUntilItsPostEvent)
{
    for (const char* name : {"click", "preSubmit"})
        on(name, [&] { event.setScriptProperty("cancelAction", true); });
    // "click" is not the "pre" event of an action, so its attempt to cancel has no effect.
    happen("click");
    EXPECT_FALSE(event.getCancelAction());

    happen("preSubmit");
    EXPECT_FALSE(happen("click"));
    // The "post" event of another action does not end what "preSubmit" began.
    happen("postPrint");
    EXPECT_TRUE(events.isActionCancelled("submit"_xa));
    EXPECT_EQ(event.getSuppressedAction(), "submit"_xa);
    happen("postSubmit"); // to which nobody listens
    EXPECT_TRUE(happen("click"));
}

TEST_F(XFAEvents, AnEmittedEventLeavesTheOuterOneAsItWas)
{
    const auto describe = [&] {
        log += event.getScriptProperty("name")->getString().view();
        log += castObject<XFANodeImpl>(event.getEventInfo().target.get())->getName().view();
    };
    listen("s.a", "$", describe);
    const auto outer = on("change", [&] {
        {
            // Restores the event at the end of this block, before the last describe() runs: the
            // emitted event logs "clicka", then the outer one logs "changes".
            const XFAEventPseudoModelImpl::SavedEvent saved(event);
            event.setScriptProperty("name", "click");
            event.setScriptProperty("target", &document["s.a"]);
            event.callScriptMethod("emit", {});
        }
        describe();
    });
    outer->runsOnce = true;
    events.setTracing(true);
    EXPECT_TRUE(happen("change"));
    EXPECT_EQ(log, "clickachanges");
    EXPECT_EQ(events.getTrace().back(), "click: xfa[0].template[0].s[0].a[0]");
    EXPECT_FALSE(outer->isRunning());
    // The only listener for "change" runs once and has had its turn, so nobody hears this one.
    EXPECT_FALSE(happen("change"));
    EXPECT_EQ(errorOf([&] { event.setScriptProperty("target", 1); }), XFAError::wrongArgumentType);
}

TEST_F(XFAEvents, ReadyComesOnceUnlessItIsAskedForAgain)
{
    events.addDispatcher(
        makeRef<Listener>(document["s"], "$template", events.getEventId("ready"), [] {}));
    EXPECT_TRUE(document.xfa->fireReady());
    EXPECT_FALSE(document.xfa->fireReady());
    EXPECT_TRUE(document.xfa->fireReady(true));
}
