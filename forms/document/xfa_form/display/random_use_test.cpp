/*
 * Drives live forms with random but repeatable actions, to see whether the document and its layout
 * stay in step. For each seed openForm builds a subform of fields whose events carry random
 * scripts, and act then takes one action after another until a hundred are done or the document is
 * gone. Form, scripts and actions all draw from random_, so one more draw anywhere shifts
 * everything after it. At the end the document's page count must match that of the layout.
 */
#include "forms/document/xfa_form/testing.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "pellumo/view/accessibility.h"

#include <array>
#include <random>

using namespace testing;

namespace {

// People click, type, save and turn pages, while whatever they do sets off scripts that take the
// form away under them.
class RandomUse : public LiveXFATest {
protected:
    // The items must not be empty, as a remainder by 0 is undefined. The result refers into them:
    // a temporary array, as in useAssistance, lasts just until the end of the full expression that
    // uses it.
    template <class Items> const auto& oneOf(const Items& items)
    {
        return items[random_() % std::size(items)];
    }
    bool isOneIn(unsigned count) { return random_() % count == 0; }

    // Each activity gets a handler one time in two. A handler prints the event's name before it
    // runs its script, so the console shows that it ran even if the script then fails.
    std::string events()
    {
        static constexpr std::array scripts{"xfa.form.remerge()", "_Row.addInstance(true)",
            "_Row.removeInstance(0)", "_Row.insertInstance(0)", "_Row.moveInstance(0, 1)",
            "this.presence = 'hidden'", "this.access = 'readOnly'", "this.rawValue = '2'",
            "this.rawValue = null", "this.parent.list.clearItems()",
            "this.parent.list.addItem('n')", "xfa.event.change = 'changed'",
            "xfa.form.recalculate(1)", "xfa.layout.relayout()", "xfa.host.resetData()",
            "xfa.host.currentPage = 0", "xfa.host.currentPage = 1",
            "xfa.host.setFocus('xfa.form.form.Row.list')", "xfa.host.setFocus(null)",
            "xfa.host.openList('xfa.form.form.Row.list')", "xfa.host.messageBox('Goes on?')"};
        std::string all;
        for (const char* activity : {"enter", "exit", "mouseEnter", "mouseExit", "mouseDown",
                 "mouseUp", "click", "change", "preOpen", "postOpen", "full"})
            if (isOneIn(2))
                all += std::string("<event activity='") + activity + "'>"
                    + script(std::string("console.println(xfa.event.name); ") + oneOf(scripts))
                    + "</event>";
        return all;
    }
    std::string field(const std::string& name, const std::string& ui, const std::string& more = {})
    {
        return "<field name='" + name + "' w='120pt' h='24pt'><ui><" + ui + "/></ui>" + more
            + events() + "</field>";
    }

    void openForm()
    {
        rootAttributes = "layout='tb'";
        const std::string items = "<items><text>1</text><text>2</text></items>";
        openLive("<subform name='Row' layout='tb'><occur min='0' max='6' initial='3'/>"
            + field("text", "textEdit") + field("list", "choiceList", items)
            + field("box", "checkButton", items) + field("button", "button")
            + field("day", "dateTimeEdit") + field("all", "choiceList open='always'", items)
            + "<exclGroup name='choice' layout='tb'>"
            + field("one", "checkButton", "<items><text>1</text></items>")
            + field("two", "checkButton", "<items><text>2</text></items>") + "</exclGroup>"
            + field("seal", "signature") + field("picture", "imageEdit") + "</subform>");
    }

    // False once the document has gone.
    bool act()
    {
        using namespace pellumo::view;
        static constexpr std::array<std::u16string_view, 8> texts{
            u"ab", u"2", u"\t", u"\r", u" ", u"\x1b", u"\x1f", u"\x08"};
        const PageView pageView = getPageView(view);
        const DeviceRect seen = getAperture(pageView);
        // A point up to 119 units to the right of the visible area's corner and up to 399 below
        // it, so it may hit a field or miss them all.
        const auto at = [&](InputEvent::Kind kind) {
            return InputEvent{.kind = kind,
                .x = seen.left + static_cast<std::int32_t>(random_() % 120),
                .y = seen.top + static_cast<std::int32_t>(random_() % 400)};
        };
        // Ten equal chances: pressing and typing have two each, the others one. Saving and
        // switching documents must also pass a draw of one in three, so each comes about once in
        // thirty steps.
        switch (random_() % 10) {
        case 0:
        case 1: {
            const InputEvent press = at(isOneIn(6) ? InputEvent::contextPress : InputEvent::press);
            postInput(pageView, {InputEvent::move, press.x, press.y});
            postInput(pageView, press);
            postInput(pageView, at(InputEvent::move)); // with the button held
            postInput(pageView, {InputEvent::release, press.x, press.y});
            runInput();
            break;
        }
        case 2:
            postInput(pageView, at(InputEvent::move));
            runInput();
            break;
        case 3:
        case 4:
            typeText(pageView, oneOf(texts));
            break;
        case 5:
            // The draw below 100 is cut to the page count: with 3 pages, 50 gives index 2. The
            // count must not be 0.
            goToPage(pageView,
                static_cast<std::int32_t>(random_() % 100) % PDModel.getPageCount(document));
            break;
        case 6:
            useAssistance();
            break;
        case 7:
            if (isOneIn(3))
                saveDoc(view);
            break;
        case 8:
            if (isOneIn(3)) {
                setActiveViewDoc(other);
                setActiveViewDoc(view);
            }
            break;
        default:
            runIdle(60);
        }
        return !isViewDocDead(view);
    }

    // Reads the whole tree, parents before children, and tries one of three actions on a random
    // object of it. The root goes in first, so oneOf has something to pick from.
    void useAssistance()
    {
        std::vector<AccessibleObject> objects;
        // The lambda is handed itself as self, since it can't name itself, and the return type
        // must be written out for it to call itself.
        const auto collect
            = [&](const auto& self, const pellumo::view::AccessibleItem& item) -> void {
            objects.push_back(item.object);
            for (const auto& child : item.children)
                self(self, child);
        };
        collect(collect, pellumo::view::readAccessibleDocument(document));
        pellumo::view::performAccessibleAction(
            oneOf(objects), oneOf(std::array{"ScrollTo", "TakeFocus", "DefaultAction"}));
    }

    ViewDoc other = nullptr;
    std::mt19937 random_;
};

}

TEST_F(RandomUse, LeavesAFormWithItsPagesOrNone)
{
    pellumo::view::startAssistiveTechnology();
    other = open("resources/sample.pdf");
    // Closes the document for about one alert in three while the alert is being answered, so
    // whatever raised it has to go on without its document.
    pellumo::ui::person().answerAlert = [&](const pellumo::ui::Alert&) {
        if (isOneIn(3))
            pellumo::view::closeDoc(view);
        return pellumo::ui::AlertAnswer{1, false};
    };
    constexpr unsigned forms = 3;
    for (unsigned seed = 0; seed < forms; ++seed) {
        SCOPED_TRACE(seed);
        // Must come before openForm, which already draws the scripts from random_.
        random_.seed(seed);
        pdfOptions
            = seed == 0 ? " --written" : " --dynamic"; // older forms are written into the PDF
        openForm();
        bool isOpen = context != nullptr;
        for (int step = 0; isOpen && step < 100; ++step)
            isOpen = act();
        if (!isOpen)
            continue;
        context->rendering().endFieldEditing();
        pellumo::view::runIdle(60);
        // Ending the edit and the idle time may run scripts too, so the view is asked about once
        // more. A layout of 0 pages is compared as 1, because the document keeps a page even then.
        if (!pellumo::view::isViewDocDead(view))
            EXPECT_EQ(static_cast<std::size_t>(PDModel.getPageCount(document)),
                std::max<std::size_t>(context->getLayout().getPageCount(), 1));
    }
    EXPECT_GT(console.size(), 10U) << "hardly a script has run";
}
