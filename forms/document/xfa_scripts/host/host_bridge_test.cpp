/*
 * Runs short FormCalc and JavaScript snippets against small forms and compares the answers,
 * alerts, shown page and errors with what is expected. Page turns are deferred, so those tests
 * call runIdle() before they look at the page.
 */
#include "forms/document/xfa_scripts/testing.h"
#include "pellumo/testing/workbench.h"

using namespace XFATesting;
using namespace testing;

using HostBridge = XFAScriptTest;

TEST_F(HostBridge, AnswersAsTheViewersObjectsDo)
{
    openXFA(fieldOf("a"));
    EXPECT_EQ(formCalc("Concat($host.name, $host.appType, $host.version, \" \", $host.numPages)"),
        "PellumoPellumo11.022 1");
    EXPECT_THAT(formCalc("$host.language"), MatchesRegex("[a-z]+_[A-Z]+"));
    EXPECT_EQ(formCalc("$host.title"), "");
    EXPECT_EQ(formCalc("$host.title = \"Zoë\"  $host.title"), "Zoë");
    button = 2;
    // The same number appears twice because the answer is returned and also stored in
    // `event.value`.
    EXPECT_EQ(js("xfa.host.messageBox('Sure?', '', 2, 2) + ' ' + event.value"), "3 3");
    EXPECT_THAT(alerts, ElementsAre("Sure?"));
    // No one has been set to answer yet, and an unanswered question must give null, not empty
    // text.
    EXPECT_EQ(js("xfa.host.response('Who?')"), "null");
    pellumo::ui::person().answerQuestion = [](const auto& asked) { return asked.proposal + "!"; };
    EXPECT_EQ(formCalc("$host.response(\"Who?\", \"\", \"Ann\")"), "Ann!");
    // 7 lies above the known beep types and takes the call without arguments. The closing 5 is
    // returned only if no call before it has stopped the script.
    EXPECT_EQ(formCalc("$host.beep(7)  $host.print(0, \"0\", \"0\", 0, 0, 0, 0, 0)  "
                       "$host.setFocus(\"$form.form.a\")  "
                       "$host.setFocus(null)  $host.openList(Ref(a))  5"),
        "5");
}

TEST_F(HostBridge, PagesTurnOnceTheScriptHasEnded)
{
    openXFA(fieldOf("a"));
    // Adds five pages to the one that the form has, so the valid numbers are 0 to 5.
    for (int page = 0; page < 5; ++page)
        PDModel.releasePage(
            PDModel.createPage(document, page, {0, fixedOne * 99, fixedOne * 99, 0}));
    // The rows build on each other: three steps from 0 lead to 3, the later of two jumps to 5, and
    // one step back to 4.
    for (const auto& [script, page] :
        {std::pair{"$host.pageDown() $host.pageDown() $host.pageDown()", "3"},
            {"$host.currentPage = 2  $host.currentPage = 5", "5"}, {"$host.pageUp()", "4"}}) {
        const std::string before = formCalc("$host.currentPage");
        EXPECT_EQ(formCalc(script + std::string(" $host.currentPage")), before);
        pellumo::view::runIdle();
        EXPECT_EQ(formCalc("$host.currentPage"), page);
    }
    // Leaves a turn queued while the form and its document go away; the idle run afterwards must
    // not reach the destroyed objects.
    formCalc("$host.pageUp()");
    form.reset();
    context = nullptr;
    pellumo::view::closeDoc(view);
    pellumo::view::runIdle();
}

TEST_F(HostBridge, AFormNeverHasTheRightsOfTheConsole)
{
    const pellumo::Workbench bench;
    const std::string file = '"' + (bench.folder / "out.xdp").string() + '"';
    openXFA(fieldOf("a", on("click", "$host.exportData(" + file + ")"))
        + fieldOf("b", on("click", "$host.importData(" + file + ")")));
    run("exportXFAData = importXFAData = (real => function (...given) {"
        "  try { real.apply(this, given) } catch (e) { console.println(e.number); throw e } "
        "})(exportXFAData); xfa.form.form.a.execEvent('click')");
    EXPECT_THAT(console, Contains(HasSubstr("FormCalc Script Failed")));
    EXPECT_EQ(errorOf("xfa.host.exportData(" + file + ")"), 14);
    EXPECT_EQ(errorOf("xfa.host.importData(" + file + ")"), 14);
    EXPECT_THAT(alerts, IsEmpty());
    // The refusal has to come before anything is written, not just be reported.
    EXPECT_TRUE(std::filesystem::is_empty(bench.folder));
}

TEST_F(HostBridge, WhatIsLockedIsNeitherResetNorReplaced)
{
    // The locked field lies below a set, a subform and an area, so the check has to go down
    // through all of them.
    openXFA(fieldOf("free") + "<subformSet><subform name='s'><area>" + fieldOf("locked")
            + "</area></subform></subformSet>",
        "<free>1</free>");
    EXPECT_EQ(errorOf("xfa.host.resetData()"), -1);
    form->at("s.locked").setAccessDenied(true);
    // A lock elsewhere in the form doesn't matter when only a free field is named.
    EXPECT_EQ(errorOf("xfa.host.resetData('form.free')"), -1);
    // An empty list and an unmatched name are both judged by the whole form, and the last list
    // includes the locked subform, so all three must fail.
    for (const char* list : {"", "'none'", "'form.free,form.s'"})
        EXPECT_THAT(run(std::string("xfa.host.resetData(") + list + ")"), HasSubstr("resetData"));
    // Locks a data node this time, as the check for imports looks at the data and not at the form.
    form->at("$record.free").setAccessDenied(true);
    EXPECT_FALSE(form->model().getHost()->importDataPermsCheck());
}

TEST_F(HostBridge, ThePersonLearnsOfACancelledAction)
{
    openXFA(on("preSubmit", "$event.cancelAction = 1", "ref='$form'")
        + fieldOf(
            "send", "<event activity='click'><submit target='https://example.org'/></event>"));
    click(form->at("send"));
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("not submitted: a script has called that off")));
    EXPECT_THAT(form->takeLog(), IsEmpty());
}
