/*
 * Drives form widgets through the host's page view with clicks, keys and focus changes and checks
 * what comes back. A test adds widgets by name, shows the form, acts, and compares the log, in
 * which "button.D" is the D action of that widget and "button gains focus" a call to the handler
 * of its field type. takeLog() empties the log as well, so its result can be dropped to forget
 * what the setup has logged. Functions put into when[] run as the action of that name fires, in
 * place of a script that deletes, locks or closes something.
 */
#include "forms/document/pageview/testing.h"

#include "forms/document/pageview/view_events.h"
#include "forms/fields/access/widget_access.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/host/values/text.h"
#include "pellumo/script/console.h"
#include "pellumo/script/script.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/view/records.h"

#include <gmock/gmock.h>
#include <stdexcept>

namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;
namespace script = pellumo::script;
namespace ui = pellumo::ui;
namespace view = pellumo::view;

constexpr const char* pushButton = "/FT /Btn /Ff 65536";

// The order is that of WidgetPress::run: the D action, the focus with its Fo action, the handler's
// mouse down, and U at the release. E precedes them all, as the pointer has to get there first.
TEST_F(WidgetHandlerTest, APressRunsFromTheButtonDownToItsRelease)
{
    add("button", pushButton);
    add("text", "/FT /Tx");
    showForm();
    click("button");
    EXPECT_THAT(takeLog(),
        ElementsAre("button.E", "button.D", "button.Fo", "button gains focus", "button begin edit",
            "button mouse down", "button.U"));
    // The button has kept the focus and the pointer has not left it, so E, Fo and the start of an
    // edit don't come again.
    click("button");
    EXPECT_THAT(takeLog(), ElementsAre("button.D", "button mouse down", "button.U"));
    // A text field's edit begins at the point of the press, so that nothing is left to do there.
    click("text");
    // D of the text comes before the button loses the focus, because the focus moves only once the
    // D action has let the press go on. In the loss itself the handler is told first and Bl runs
    // after it.
    EXPECT_THAT(takeLog(),
        ElementsAre("button.X", "text.E", "text.D", "button loses focus", "button.Bl", "text.Fo",
            "text gains focus", "text begin edit", "text.U"));
    click("text");
    // The focus is here already, so no edit begins and the handler gets the press itself.
    EXPECT_THAT(takeLog(), ElementsAre("text.D", "text mouse down", "text.U"));
}

TEST_F(WidgetHandlerTest, ScriptsMayDeleteTheWidgetAtEveryStep)
{
    const std::vector<std::string> triggers{"E", "D", "Fo", "U", "X", "Bl"};
    // A widget with a field of its own is one case, six widgets under one field the other: there
    // the field still has widgets when one is removed, except in the last pass.
    const CosObj field = addField("shared", pushButton);
    for (const std::string& trigger : triggers) {
        add("own" + trigger, pushButton);
        add("shared" + trigger, "", field);
    }
    showForm();
    for (const std::string& trigger : triggers)
        for (const std::string& name : {"own" + trigger, "shared" + trigger}) {
            const std::string last = name + "." + trigger;
            when[last] = [&] { remove(name); };
            click(name);
            // Takes the pointer off the widget and the focus elsewhere, without which the X and Bl
            // functions would not run.
            view::click(pageView, 190, 190);
            std::vector<std::string> lines = takeLog();
            // One that has the focus still loses it.
            std::erase_if(lines, [&](const std::string& line) {
                // A widget deleted in "ownU.U" has the focus, so "ownU loses focus" and "ownU.Bl"
                // may follow; both are dropped and "ownU.U" is last again. In the Bl passes the Bl
                // line is the one looked for and has to stay.
                return line == name + " loses focus" || (trigger != "Bl" && line == name + ".Bl");
            });
            EXPECT_EQ(lines.back(), last);
        }
}

// Whatever their type is about to do with it.
TEST_F(WidgetHandlerTest, ScriptsMayDeleteFieldsOfEveryType)
{
    stopSpying();
    ui::person().answerAlert = [](const ui::Alert&) { return ui::AlertAnswer{}; };
    // Check boxes and radio buttons need an appearance state besides Off that they can be switched
    // to.
    const char* state = " /AP <</N <</Yes <<>> >> >>";
    const std::pair<const char*, std::string> types[]
        = {{"text", "/FT /Tx"}, {"button", pushButton}, {"box", std::string{"/FT /Btn"} + state},
            {"radio", std::string{"/FT /Btn /Ff 32768"} + state},
            {"combo", "/FT /Ch /Ff 131072 /Opt [(a) (b)]"}, {"list", "/FT /Ch /Opt [(a) (b)]"},
            {"signature", "/FT /Sig"}};
    for (const char* trigger : {"E", "D", "Fo", "U", "X", "Bl"}) {
        addPage();
        for (const auto& [type, entries] : types)
            add(std::string{type} + trigger, entries);
    }
    showForm();
    // The form starts with a page 0, which stays empty here, so the pages added for the six
    // triggers are 1 to 6, in the same order as above.
    for (std::int32_t page = 1; const std::string trigger : {"E", "D", "Fo", "U", "X", "Bl"}) {
        PeluView.goToPage(pageView, page++);
        for (const auto& [type, entries] : types) {
            const std::string name = type + trigger;
            when[name + "." + trigger] = [&] { remove(name); };
            click(name);
            // A letter, a space and Enter, so that typing, pressing and committing are tried, also
            // on a widget that E or D has already deleted.
            view::typeText(pageView, u"b \r");
            view::click(pageView, 190, 190);
            // -1 means that the page no longer has the widget, so the trigger was really reached.
            // That nothing fails on the way there is the other half of the test.
            EXPECT_EQ(
                PDModel.getPageAnnotIndex(PeluView.getPageViewPage(pageView), widgets[name]), -1)
                << name;
        }
    }
    ui::person() = {};
}

TEST_F(WidgetHandlerTest, AFieldThatLosesTheFocusAtOnceIsNotEdited)
{
    stopSpying();
    const std::string choice = "/FT /Ch /Opt [(a) (b)] /V (a) /I [0]";
    add("text", "/FT /Tx /V (a)");
    add("list", choice);
    add("combo", choice + " /Ff 131072");
    showForm();
    for (const auto& [name, widget] : widgets) {
        // gainFocus asks after the Fo action whether the widget still has the focus, and returns
        // before the handler can begin an edit. The "b" then has nowhere to go, and the value
        // stays "a".
        when[name + ".Fo"] = [&] { PeluView.clearFocusAnnot(pageView); };
        click(name);
        view::typeText(pageView, {u"b", 1});
        EXPECT_EQ(GetFieldFromAnnot(widget)->getValueKey(FormString::pdfText).bytes(), "a") << name;
        EXPECT_EQ(PeluView.getSelectionType(shown), Atom::none) << name;
    }
    view::closeDoc(shown);
}

TEST_F(WidgetHandlerTest, AClickThatEndsARefusedEditOrFindsItsWidgetLockedDoesNoMore)
{
    stopSpying();
    add("text", "/FT /Tx");
    add("send", pushButton);
    // Refuses a value that contains an x: indexOf gives -1 for "a", which is below 0 and accepted,
    // but 0 or more once an x is typed.
    setTrigger(
        "text", "V"_atom, "<</S /JavaScript /JS (event.rc = event.value.indexOf('x') < 0)>>");
    showForm();
    const auto sends = [&](std::u16string_view typed) {
        click("text");
        view::typeText(pageView, typed);
        takeLog();
        click("send");
        const std::vector<std::string> lines = takeLog();
        return std::ranges::count(lines, "send.U") == 1;
    };
    std::string seen; // by the button's first action
    // D has to find the text already committed, so the value is read there and not at the release.
    when["send.D"] = [&] {
        seen += GetFieldFromAnnot(widgets["text"])->getValueKey(FormString::pdfText).bytes();
    };
    EXPECT_TRUE(sends(u"a"));
    EXPECT_FALSE(sends(u"x"));
    // The refused field is only scheduled to be shown again, and gets the focus back when the host
    // is idle.
    view::runIdle();
    EXPECT_TRUE(PeluView.isFocusAnnot(pageView, widgets["text"]));
    EXPECT_EQ(PeluView.getSelectionType(shown), GetTextSelectionType());
    EXPECT_TRUE(sends(u"b"));
    // First "a", then "ab". The refused click adds nothing, since endOtherEdit stops the press
    // before its D action.
    EXPECT_EQ(seen, "aab");
    // Bl runs while the focus moves, after D of the button. The press then checks the button again
    // in isStillOpen, finds it read-only, and drops the release.
    when["text.Bl"]
        = [&] { GetFieldFromAnnot(widgets["send"])->setFlags(CPDField::addFlags, flagReadOnly); };
    EXPECT_FALSE(sends(u"c"));
}

TEST_F(WidgetHandlerTest, APageViewThatGoesEndsThePressAndTakesNoMoreKeys)
{
    for (const char* name : {"D", "Fo"})
        add(name, pushButton);
    showForm();
    const PageView before = pageView;
    ViewAnnotHandler& handler = handlerOf("D");
    // keyDown is given no page view and goes by the current one, so the key is taken here and
    // refused below, where there is none.
    EXPECT_TRUE(handler.keyDown(&handler, widgets["D"], 'a', 0));
    EXPECT_EQ(GetCurrentPageView(), before);
    takeLog();
    // The view goes once before the focus has moved and once while it moves. Both times the press
    // finds its page view null and stops, so no line follows.
    for (const char* name : {"D", "Fo"}) {
        const std::string last = std::string{name} + "." + name;
        when[last] = [&] { view::announceEnd(pageView); };
        click(name);
        EXPECT_EQ(takeLog().back(), last);
        EXPECT_EQ(GetCurrentPageView(), nullptr);
        EXPECT_FALSE(handler.keyDown(&handler, widgets[name], 'a', 0));
    }
}

TEST_F(WidgetHandlerTest, OnlyTheEndOfAClickClosesTheDocument)
{
    std::vector<std::string> alerts;
    ui::person().answerAlert = [&](const ui::Alert& alert) {
        alerts.push_back(alert.message);
        return ui::AlertAnswer{};
    };
    add("button", pushButton);
    // Closing in D would take the document away under the rest of the press, so it is refused with
    // an alert and the press still runs to its U. The same action in U succeeds, as no later step
    // needs the widget.
    setTrigger("button", "D"_atom, "<</S /Named /N /Close>>");
    showForm();
    click("button");
    EXPECT_THAT(alerts, ElementsAre("The document cannot be closed from here."));
    EXPECT_EQ(takeLog().back(), "button.U");
    setTrigger("button", "U"_atom, "<</S /Named /N /Close>>");
    click("button");
    EXPECT_TRUE(PeluView.isViewDocDead(shown));
    // The function refers to the local alerts and must not outlive it.
    ui::person() = {};
}

TEST_F(WidgetHandlerTest, ScriptsMayKeepTheEventButNotItsValue)
{
    add("text", "/FT /Tx /V (typed)");
    setTrigger("text", "Fo"_atom, "<</S /JavaScript /JS (focus = event; seen = event.value)>>");
    showForm();
    click("text");
    // The array is joined with commas. The kept event still knows its name, but its value is
    // empty, hence the two commas in a row; "Exec" is the console's own event.
    EXPECT_EQ(script::runInConsole(document, "[seen, focus.name, focus.value, event.name]").text,
        "typed,Focus,,Exec");
}

TEST_F(WidgetHandlerTest, AnExceptionInAnActionLeavesNoEventBehind)
{
    add("button", pushButton);
    // The exception leaves the chain at its first action, with a script still to come in /Next.
    setTrigger("button", "E"_atom, "<</S /Test /Do /button.E /Next <</S /JavaScript /JS (1)>>>>");
    showForm();
    when["button.E"] = [] { throw std::runtime_error{"of another plug-in"}; };
    // Moving the pointer is enough for E, and without a press no other action joins in.
    const auto [x, y] = centreOf("button");
    view::postInput(pageView, {view::InputEvent::move, x, y});
    view::runInput();
    EXPECT_FALSE(ESHFT.getCurrentContext());
}

TEST_F(WidgetHandlerTest, KeysThatLeadOnAreLeftToThePageView)
{
    add("text", "/FT /Tx");
    add("box", "/FT /Btn");
    add("hidden", "/FT /Tx /F 2");
    add("readOnly", "/FT /Tx /Ff 1");
    showForm();
    constexpr std::uint16_t enter = 13, tab = 9, escape = 27;
    // True means that the field keeps the key. Tab leads to the next field, and space and Enter on
    // a box are for the page view to act on, while in a text they are input. Hidden and read-only
    // fields keep none.
    for (const auto& [name, key, taken] :
        std::initializer_list<std::tuple<const char*, std::uint16_t, bool>>{{"text", 'a', true},
            {"text", ' ', true}, {"text", enter, true}, {"text", tab, false},
            {"text", escape, true}, {"box", 'a', true}, {"box", ' ', false}, {"box", enter, false},
            {"hidden", 'a', false}, {"readOnly", 'a', false}}) {
        ViewAnnotHandler& handler = handlerOf(name);
        EXPECT_EQ(handler.keyDownInView(&handler, widgets[name], pageView, key, 0), taken)
            << name << " " << key;
    }
}

TEST_F(WidgetHandlerTest, ReadOnlyTextCanBeSelectedWhereNothingLiesOverIt)
{
    add("free", "/FT /Tx /Ff 1");
    add("covered", "/FT /Tx /Ff 1");
    add("cover", "/FT /Tx /Rect [10 150 50 155]");
    // Lies over "free" but is hidden, so it doesn't count as a cover and "free" stays selectable.
    add("hiddenCover", "/FT /Tx /F 2 /Rect [10 170 50 175]");
    add("box", "/FT /Btn /Ff 1");
    showForm();
    for (const auto& [name, interactive, expected] :
        std::initializer_list<std::tuple<const char*, bool, bool>>{{"free", false, true},
            {"covered", false, false}, {"cover", true, false}, {"box", false, false}}) {
        bool selectable = false;
        EXPECT_EQ(IsWidgetInteractive(
                      document, GetFieldFromAnnot(widgets[name]), widgets[name], &selectable),
            interactive)
            << name;
        EXPECT_EQ(selectable, expected) << name;
    }
    // It takes the focus for that from the Select tool alone.
    const FocusRecord press{.origin = FocusRecord::pointer};
    // The Select tool isn't active yet, so even the uncovered text refuses a focus that comes from
    // the pointer.
    EXPECT_FALSE(PeluView.setFocusAnnot(pageView, widgets["free"], &press));
    PeluView.setActiveTool(PeluView.getToolByType("Select"_atom), true);
    EXPECT_TRUE(PeluView.setFocusAnnot(pageView, widgets["free"], &press));
    EXPECT_FALSE(PeluView.setFocusAnnot(pageView, widgets["covered"], &press));
    // The active tool belongs to the host, not to the document, so the Hand is put back for later
    // tests.
    PeluView.setActiveTool(PeluView.getToolByType("Hand"_atom), true);
}

TEST_F(WidgetHandlerTest, SpaceActivatesWhatCanBePressed)
{
    add("box", "/FT /Btn");
    showForm();
    PeluView.setFocusAnnot(pageView, widgets["box"], nullptr);
    takeLog();
    // U is the last step of the activation, so the widget may go there. Losing the focus and Bl
    // follow from the deletion.
    when["box.U"] = [&] { remove("box"); };
    view::pressKey(pageView, spaceKey);
    EXPECT_THAT(
        takeLog(), ElementsAre("box.D", "box activate", "box.U", "box loses focus", "box.Bl"));
    EXPECT_EQ(PeluView.getFocusAnnot(pageView), nullptr);
}

}
