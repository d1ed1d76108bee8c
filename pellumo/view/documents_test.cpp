/*
 * Tests how view documents announce their opening and closing, in which order a page view is
 * drawn, and how actions and their scripts run. Handlers and listeners are plain functions, so
 * they write to a log or a static string, which the tests then compare with the expected order.
 * What a test registers for all documents it takes back at its end.
 */
#include "pellumo/core/notifications.h"
#include "pellumo/cos/objects.h"
#include "pellumo/script/console.h"
#include "pellumo/view/drawing.h"
#include "pellumo/view/view_fixture.h"

#include <gmock/gmock.h>

namespace pellumo::view {
namespace {

using ::testing::ElementsAre;

struct DocumentsTest : ViewTest {
    // Writes the name of each notification down.
    template <auto number, class... More>
    void hear(NotificationHub<decltype(number)>& hub, const char* name)
    {
        // A plain function can't capture the name, but it can reach a static. Each combination of
        // number and argument types has a string of its own, so the names don't mix.
        static std::string text;
        text = name;
        // More holds the arguments between the first one and the client data. didOpenViewDoc, for
        // one, also sends an error number, so its test passes std::int32_t.
        const auto heard = +[](void*, More..., void* lines) {
            static_cast<std::vector<std::string>*>(lines)->push_back(text);
        };
        hub.add(number, nullptr, reinterpret_cast<TableRoutine>(heard), &log);
        // The hub finds the entry by the same values that added it, so the function and the log
        // are kept for the removal.
        stop.push_back([=, this, &hub] {
            hub.remove(number, nullptr, reinterpret_cast<TableRoutine>(heard), &log);
        });
    }

    ~DocumentsTest() override
    {
        // The log ends with the test. A listener left in a hub would write to it later.
        for (const auto& each : stop)
            each();
    }

    std::vector<std::function<void()>> stop;
};

TEST_F(DocumentsTest, OpeningAndClosingAreAnnouncedInOrder)
{
    hear<InterfaceNotification::willShowDoc>(interfaceNotifications(), "will show");
    hear<CoreToolNotification::didCloseDoc>(coreToolNotifications(), "document closed");
    hear<HostNotification::didOpenViewDoc, std::int32_t>(hostNotifications(), "opened");
    hear<HostNotification::viewDocCameFront>(hostNotifications(), "front");
    hear<HostNotification::didActivateViewDoc>(hostNotifications(), "active");
    hear<HostNotification::viewDocLeftFront>(hostNotifications(), "left");
    hear<HostNotification::didCloseViewDoc>(hostNotifications(), "closed");
    hear<HostNotification::docGoesAway>(hostNotifications(), "document gone");
    hear<InterfaceNotification::willCloseViewDoc>(interfaceNotifications(), "will close");
    hear<CoreToolNotification::pageViewGone>(coreToolNotifications(), "page view gone");

    open({{"a"}});
    document = nullptr; // the second one is closed here
    ViewDoc first = shown;
    PDDoc second = model::newScratchDoc();
    model::releasePage(model::createPage(second, -1, {0, fixedOne, fixedOne, 0}));
    ViewDoc other = openDocWindow(second, nullptr);
    // The new document is announced before the former one leaves the front, so "opened" comes
    // before "left".
    EXPECT_THAT(takeLog(), ElementsAre("will show", "opened", "left", "front", "active"));
    EXPECT_EQ(getActiveViewDoc(), other);

    // Gives the first document a focus that closing has to take away, which is the "a do 1" at the
    // start of the next log.
    PeluView.setFocusAnnot(pageView, boxes["a"], nullptr);
    takeLog();
    closeDoc(first);
    // There is no "left" and no "front" here, because the first document is in the background when
    // it closes.
    EXPECT_THAT(takeLog(),
        ElementsAre("a do 1", "will close", "page view gone", "closed", "document closed",
            "document gone"));
    closeDoc(other);
}

TEST_F(DocumentsTest, DrawingGoesFromThePaperUpToTheHooks)
{
    open({{"a", "b"}});
    // Puts a in a higher layer than b, so b, at 40, is drawn first and a, at 10, after it.
    handler.getLayer
        = [](ViewAnnotHandler*, PDAnnot box) { return box == self->boxes["a"] ? fixedOne : 0; };
    handler.draw = [](ViewAnnotHandler*, PDAnnot box, PageView pageView, const DeviceRect*) {
        PeluView.invertRect(pageView, PeluView.getAnnotRect(pageView, box), true);
    };
    const auto frame = +[](PageView pageView, const DeviceRect*, void*) {
        PeluView.drawRectOutline(pageView, {0, 0, 9, 9}, 1, nullptr, 0);
    };
    PeluView.registerDrawProc(frame, nullptr);
    // Asks for a full redraw, then lists the kind and left edge of all calls that the page view's
    // surface holds.
    const auto drawn = [&] {
        PeluView.invalidateRect(pageView, nullptr);
        PeluView.drawNow(pageView);
        std::vector<std::pair<graphics::DrawKind, std::int32_t>> calls;
        for (const graphics::DrawCall& call : drawnOn(pageView))
            calls.emplace_back(call.kind, call.rect.left);
        return calls;
    };
    using Kind = graphics::DrawKind;
    EXPECT_THAT(drawn(),
        ElementsAre(std::pair{Kind::page, 0}, std::pair{Kind::invert, 40},
            std::pair{Kind::invert, 10}, std::pair{Kind::frame, 0}))
        << "the higher layer comes later";
    EXPECT_EQ(drawn().size(), 4u) << "what was drawn over is gone";

    // Between begin and end the redraw has to wait. The handler has lost its draw routine by now,
    // yet the four earlier calls are still there.
    PeluView.beginPageViewChange(pageView);
    handler.draw = nullptr;
    EXPECT_EQ(drawn().size(), 4u) << "nothing is drawn while changes are under way";
    PeluView.endPageViewChange(pageView);
    // Suppressing leaves out the frame of the registered routine, while the page and the
    // annotations still come. Without a draw routine the boxes show their appearance, whose border
    // moves the left edges from 40 and 10 to 38 and 8.
    PeluView.setSuppressDrawing(pageView, true);
    EXPECT_THAT(drawn(),
        ElementsAre(std::pair{Kind::page, 0}, std::pair{Kind::appearance, 38},
            std::pair{Kind::appearance, 8}))
        << "with a border around each that nobody else draws";
    // The routine is registered for all page views, so it would go on drawing in later tests.
    PeluView.unregisterDrawProcWithData(frame, nullptr);
}

TEST_F(DocumentsTest, ActionsRunAsAChainEachOnce)
{
    open({{}});
    // Static because the perform routine is a lambda without captures.
    static std::string done;
    ViewActionProcs procs;
    procs.perform = [](void*, PDAction action, ViewDoc) {
        const CosObj name = cos::getDictEntry(model::getActionCosObj(action), internAtom("N"));
        done += atomName(cos::getNameAtom(name));
    };
    PeluView.registerActionHandler(&procs, nullptr, "Mark", "Marks");

    CosDoc cosDoc = model::getCosDoc(document);
    const auto mark = [&](const char* name, CosObj next) {
        PDAction action = model::newAction(document, internAtom("Mark"));
        const CosObj dictionary = model::getActionCosObj(action);
        cos::putDictEntry(
            dictionary, internAtom("N"), cos::newName(cosDoc, false, internAtom(name)));
        if (next)
            cos::putDictEntry(dictionary, internAtom("Next"), next);
        return dictionary;
    };
    // The chain is a, b, then the branches c and e, where c leads on to d and d back to a. The
    // expected "abcde" shows that a branch is followed to its end before the next begins, and that
    // a, met again, isn't run twice.
    const CosObj last = mark("d", nullptr);
    const CosObj branches = cos::newArray(cosDoc, false, 2);
    cos::putArrayItem(branches, 0, mark("c", last));
    cos::putArrayItem(branches, 1, mark("e", nullptr));
    const CosObj first = mark("a", mark("b", branches));
    cos::putDictEntry(last, internAtom("Next"), first); // and round again
    PeluView.performAction(shown, model::actionFromCosObj(first));
    EXPECT_EQ(done, "abcde");

    done.clear();
    CosObj deep = nullptr;
    // Builds the chain from its end: each action has an array as Next that holds the one made
    // before it. With 50,000 levels, a call within a call for each could use up the stack.
    for (int level = 0; level < 50'000; ++level) {
        const CosObj inner = cos::newArray(cosDoc, false, 1);
        if (deep)
            cos::putArrayItem(inner, 0, deep);
        deep = mark("x", inner);
    }
    PeluView.performAction(shown, model::actionFromCosObj(deep));
    EXPECT_EQ(done.size(), 50'000u);
}

TEST_F(DocumentsTest, ScriptsOfActionsRunInTheirDocument)
{
    open({{}});
    CosDoc cosDoc = model::getCosDoc(document);
    PDAction action = model::newAction(document, internAtom("JavaScript"));
    // The script sets a property on its document. The console of the same document can read 42
    // only if both run in the same surroundings.
    const std::string script = "this.answer = 6 * 7;";
    cos::putDictEntry(model::getActionCosObj(action), internAtom("JS"),
        cos::newString(cosDoc, false, script.data(), static_cast<std::int32_t>(script.size())));
    PeluView.performAction(shown, action);
    EXPECT_EQ(script::runInConsole(document, "answer").text, "42");
}

}
}
