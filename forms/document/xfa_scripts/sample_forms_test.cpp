/*
 * Runs whole forms: the samples, whose saved data and console output must equal the files beside
 * them, an order that is changed at random while a plain list follows along, and small forms that
 * take scripts to their limits of depth, time and repetition. The last tests turn scripts off and
 * close the document under a running one.
 */
#include "forms/document/xfa_scripts/testing.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "pellumo/script/limits.h"
#include "pellumo/script/script.h"
#include "pellumo/testing/workbench.h"
#include "pellumo/ui/ui.h"
#include "system/user_cancel.h"

#include <random>

using namespace XFATesting;
using namespace testing;

namespace {

const std::filesystem::path samples = "resources/test-forms/xfa";

// A file that does not exist gives an empty text, so a sample that prints nothing needs no log.
std::string contentOf(const std::filesystem::path& file)
{
    return (std::ostringstream() << std::ifstream(file).rdbuf()).str();
}

struct XFAScripts : XFAScriptTest {
    std::string savedData() const
    {
        return savedXML(*form->model().getDataModel()->getAliasNode()->getFirstChild()) + "\n";
    }
    // Has xmllint read the saved data, so sums are checked by a program other than the form.
    // data.xml stays behind, and the test of the totals reads it again.
    std::string xpath(const std::string& expression) const
    {
        bench.write("data.xml", savedData());
        const std::string output
            = bench.run("xmllint --xpath '" + expression + "' data.xml").output;
        return output.substr(0, output.find('\n'));
    }

    pellumo::Workbench bench;
};

}

// NAME.xml is the data that NAME.xdp saves, and NAME.log what it writes to the console.
TEST_F(XFAScripts, EachSampleFormIsOpenedAndHasItsButtonsClicked)
{
    int count = 0;
    for (const auto& entry : std::filesystem::directory_iterator(samples)) {
        std::filesystem::path file = entry.path();
        if (file.extension() != ".xdp")
            continue;
        SCOPED_TRACE(file.string());
        ++count;
        console.clear();
        openPackets({contentOf(file)});
        // Walks a snapshot, because a click may add or remove fields meanwhile.
        for (const XFATree& field : form->at("$").resolveNodes("#field[*]"_xq)->snapshot())
            if (auto& node = static_cast<XFANodeImpl&>(*field);
                GetXFATag(PeekXFAChoice(&node, XFATag::ui)) == XFATag::button)
                click(node);
        std::string lines;
        for (const std::string& line : console)
            lines += line + "\n";
        EXPECT_EQ(savedData(), contentOf(file.replace_extension(".xml")));
        EXPECT_EQ(lines, contentOf(file.replace_extension(".log")));
        EXPECT_THAT(form->takeErrors(), IsEmpty());
    }
    EXPECT_GE(count, 3);
    EXPECT_EQ(
        contentOf(samples / "order-formcalc.xml"), contentOf(samples / "order-javascript.xml"));
}

TEST_F(XFAScripts, TotalsFollowRowsThatAreTypedInAddedMovedAndRemoved)
{
    for (const char* name : {"order-formcalc.xdp", "order-javascript.xdp"}) {
        SCOPED_TRACE(name);
        openPackets({contentOf(samples / name)});
        // Starts with the quantities of the sample and is changed along with the form's rows.
        std::vector<int> rows{2, 7, 4};
        // The fixed seed and the plain remainder give the same steps on each run; the
        // distributions of the standard library may differ between implementations.
        std::mt19937 random(11);
        const auto pick = [&](std::size_t count) { return static_cast<int>(random() % count); };
        for (int step = 0; step < 200; ++step) {
            const int what = pick(5), row = pick(rows.size()), other = pick(rows.size());
            const std::string item = "Item[" + std::to_string(row) + "].";
            if (what == 0) {
                form->rows("_Item").insertInstance(row, false);
                rows.insert(rows.begin() + row, 1);
            } else if (what == 1)
                form->type(item + "quantity", std::to_string(rows[row] = step));
            else if (what == 2)
                form->type(item + "price", std::to_string(step) + ".5");
            else if (what == 3) {
                // After the erase `other` is still a valid place, at most the end: moving 0 to 2
                // turns 2, 7, 4 into 7, 4, 2.
                form->rows("_Item").moveInstance(row, other);
                const int moved = rows[row];
                rows.erase(rows.begin() + row);
                rows.insert(rows.begin() + other, moved);
            } else if (rows.size() > 2) {
                form->rows("_Item").removeInstance(row);
                rows.erase(rows.begin() + row);
            }
            if (step % 25 != 24)
                continue;
            form->settle();
            // Prices typed here end in .5, which binary fractions hold exactly, so they bring no
            // rounding into this comparison.
            ASSERT_EQ(std::stod(form->value("total")), std::stod(xpath("sum(//amount)"))) << step;
            ASSERT_EQ(xpath("count(//Item[price != \"\" and quantity * price != amount])"), "0");
            std::vector<int> saved;
            std::istringstream lines(
                bench.run("xmllint --xpath //quantity/text\\(\\) data.xml").output);
            for (int quantity = 0; lines >> quantity;)
                saved.push_back(quantity);
            ASSERT_EQ(saved, rows);
        }
        EXPECT_THAT(console, IsEmpty());
    }
}

TEST_F(XFAScripts, OnlyWhatHasReadAChangedValueRunsAgain)
{
    openXFA(rowsOf(fieldOf("q")
            + fieldOf("twice",
                "<calculate>" + javaScript("console.println(parent.index); q.rawValue * 2")
                    + "</calculate>"),
        "min='3' max='-1'"));
    // Opening the form may already have printed, so the console is emptied first. Each would also
    // hold for an empty console; the 8 shows that the calculation has run.
    console.clear();
    form->type("Row[1].q", "4");
    EXPECT_EQ(form->value("Row[1].twice"), "8");
    EXPECT_THAT(console, Each("1"));
}

TEST_F(XFAScripts, ScriptsOfBothLanguagesNestToALimit)
{
    openXFA(fieldOf("count", "<value><integer>0</integer></value>")
        + rowsOf(fieldOf("a", on("click", "count = count + 1  b.execEvent(\"click\")"))
                + fieldOf("b",
                    "<event activity='click'>"
                        + javaScript("++count.rawValue; "
                                     "xfa.event.target = parent.all.item(parent.index + 1).a; "
                                     "xfa.event.emit()")
                        + "</event>"),
            "min='40' max='40'"));
    // Each row adds 2 to count, one in a and one in b, and passes the click on to the next. 40
    // rows would give 80; at 64, after 32 rows, the limit ends it with a single message.
    click(form->at("Row.a"));
    EXPECT_EQ(form->value("count"), "64");
    EXPECT_THAT(console, ElementsAre(HasSubstr("too deeply")));
}

TEST_F(XFAScripts, AnEndlessScriptIsStoppedAndNoneRunsAfterIt)
{
    pellumo::ui::setIntPref("JSPrefs", "TimeLimit", 300);
    // The JavaScript loop catches what its inner script throws and must still end. After a script
    // has run out of time even `1` fails in both languages, until a form is opened again.
    for (const auto& [language, script] : {std::pair{"formcalc", "while (1) do 1 endwhile"},
             {"javascript", "for (;;) try { a.execEvent('click') } catch (e) {}"}}) {
        openXFA(fieldOf("a", on("click", "while (1) do 1 endwhile")));
        evaluate(language, script, "$");
        EXPECT_THAT(pellumo::script::stopReason(), HasSubstr("too long"));
        EXPECT_EQ(formCalc("1"), "error 1241");
        EXPECT_EQ(js("1"), "error 1241");
    }
    // The higher limit leaves it to the user's cancel to end the loop. That stops only the one
    // script, and the next one runs.
    pellumo::ui::setIntPref("JSPrefs", "TimeLimit", 5000);
    openXFA(fieldOf("a"));
    os::requestUserCancel();
    EXPECT_EQ(formCalc("while (1) do 1 endwhile"), "error 1241");
    EXPECT_EQ(formCalc("1"), "1");
}

TEST_F(XFAScripts, ACalculationThatKeepsAskingForAnotherPassEnds)
{
    // While a is set, b's calculation asks for a new merge and a reset, and so for another pass;
    // the click returns only if that comes to an end.
    openXFA(fieldOf("a", on("click", "a = 1"))
        + fieldOf("b", calculation("if (a) then $form.remerge()  $host.resetData() endif")));
    click(form->at("a"));
    EXPECT_THAT(console, IsEmpty());
    EXPECT_EQ(formCalc("a"), "1");
}

TEST_F(XFAScripts, WithScriptsOffNothingIsCalculatedAndNothingIsInvalid)
{
    // Scripts are off from here to the last line, which turns them on again for later tests. The
    // value x stays instead of the calculated 5, and even a condition such as 1 == 1 finds no
    // node.
    ESHFT.setEngineIdleState(false);
    openXFA(fieldOf("a",
                "<value><text>x</text></value><validate><script>0</script></validate>"
                    + calculation("5"))
        + fieldOf("b", "<calculate>" + javaScript("6") + "</calculate>"));
    EXPECT_EQ(form->outline(), "(a=x b=)");
    EXPECT_THAT(form->takeLog(), IsEmpty());
    EXPECT_EQ(form->at("$").resolveNodes("a.[1 == 1]"_xq)->getLength(), 0U);
    ESHFT.setEngineIdleState(true);
}

TEST_F(XFAScripts, AScriptMayCloseItsDocument)
{
    for (const char* language : {"formcalc", "javascript"}) {
        openXFA(fieldOf("a"));
        pellumo::ui::person().answerAlert = [&](const pellumo::ui::Alert&) {
            // Closes the document while the first messageBox is still waiting for its answer, so
            // the script returns into a document that is gone.
            pellumo::view::closeDoc(view);
            return pellumo::ui::AlertAnswer{};
        };
        evaluate(language, "xfa.host.messageBox(\"1\")\nxfa.host.messageBox(a.name)", "$");
        EXPECT_TRUE(pellumo::view::isViewDocDead(view));
    }
}
