#include "forms/document/xfa_form/exports/swf_widgets.h"
#include "forms/document/xfa_form/media/swf_handler.h"

#include "forms/document/xfa_form/editors/testing.h"
#include "forms/host/script_engine/ces.h"
#include "forms/xfa/dom/names/common_texts.h"
#include "pellumo/api/pd3d.h"
#include "pellumo/view/stand_ins/media_player.h"

#include <gmock/gmock.h>

using pellumo::view::mediaStage;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// A form that plays a game between two plain fields.
class XFAMediaTest : public XFAEditingTest {
protected:
    static void SetUpTestSuite()
    {
        HostTest::SetUpTestSuite();
        // The player is switched on after the host is set up and before the plugin is, so that it
        // is there when the plugin starts. The static variable lets this happen once per process,
        // and the comma gives it its value.
        static const bool isOn = (pellumo::view::switchOnMediaPlayer(), true);
        ASSERT_TRUE(isOn);
        PluginTest::SetUpTestSuite();
    }
    XFAMediaTest() { mediaStage() = {}; }

    void openGame(const std::string& scripts = {})
    {
        openLive(fieldOf("before", "<textEdit/>")
                + fieldOf("game",
                    std::string("<exObject classId='") + xfaSWFPlayerClassId
                        + "'><extras><extras name='assets'><exData name='a.swf' "
                          "contentType='application/x-swf'>aGk=</exData></extras></extras>"
                          "</exObject>",
                    "<value><text>level 1</text></value>")
                + fieldOf("after", "<textEdit/>") + scripts,
            "");
        // The content is shown by a RichMedia annotation on the first page. The acquired page has
        // to be released again before the check, as a failed ASSERT would return at once.
        const PDPage page = PDModel.acquirePage(document, 0);
        for (std::int32_t i = 0; i < PDModel.getPageAnnotCount(page); ++i)
            if (const PDAnnot each = PDModel.getPageAnnot(page, i);
                PDModel.getAnnotType(each) == "RichMedia"_atom)
                annotation = each;
        PDModel.releasePage(page);
        ASSERT_TRUE(annotation);
    }
    // What a script of the form gets, or the message of what it throws.
    std::string ask(const std::string& expression)
    {
        // The result is made a string inside the try, so a failed conversion comes back as "error:
        // ..." too.
        return run("(function() { try { var game = xfa.form.form.game.ui.exObject; return String("
            + expression + "); } catch (e) { return 'error: ' + e.message; } })()");
    }
    std::string focus()
    {
        const XFANode field = manager()->getFocusFormNode();
        return field ? std::string(field->getName().view()) : "";
    }
    // As the content does it. What the form answers, or "unhandled".
    std::string callForm(const std::string& name, const std::string& arguments = "[]")
    {
        // The arguments are evaluated as a script into the document's variable "sent" and read
        // back from there, so they arrive as real script values. The function is passed by its
        // name, as a string.
        const CES::Context context(ESHFT.getObjectContext(ESHFT.getDocObject(document)));
        run("var sent = " + arguments);
        const CES::Val function = CES::Val::fromCString(context, name.c_str());
        const CES::Val list = CES::GetDocObject(document).prop("sent").get();
        CES::Val result = CES::Val::fromContext(context);
        ScriptValue slot = result.handle();
        return XFACallSWFWidgetScript(document, annotation, function.handle(), list.handle(), &slot)
            ? result.toStdString()
            : "unhandled";
    }

    PDAnnot annotation = nullptr;
};

}

TEST_F(XFAMediaTest, ScriptsSwitchTheContentOnAndCallIt)
{
    openGame();
    EXPECT_EQ(ask("game.getState()"), "deactivated");
    // Content that is switched off gets no request, and the call raises no error that the test
    // would look for.
    ask("game.invoke('play')");
    EXPECT_THAT(mediaStage().requests, IsEmpty()) << "nobody listens yet";

    ask("game.setState('activated')");
    EXPECT_EQ(ask("game.getState()"), "activated");
    // The player's answer is run as a script, so "6 * 7" reaches the caller as 42.
    mediaStage().answer = [](const std::string&) { return "6 * 7"; };
    // The ampersand is escaped as well as the angle bracket: "a<b&lt;" is sent as
    // "a&lt;b&amp;lt;", and the content gets back exactly what the script passed.
    EXPECT_EQ(ask("game.invoke('play', 3, 'a<b&lt;', true, null)"), "42");
    EXPECT_THAT(mediaStage().requests,
        ElementsAre("<invoke name=\"play\" returntype=\"javascript\"><arguments>"
                    "<number>3</number><string>a&lt;b&amp;lt;</string><true/><null/>"
                    "</arguments></invoke>"));

    // The names of the states are compared with their case.
    EXPECT_THAT(ask("game.setState('Activated')"), HasSubstr("error"));
    EXPECT_THAT(ask("game.invoke('play', {})"), HasSubstr("\"play\""))
        << "nothing converts objects";
    // A player that gives no answer and a missing player are different errors, each with its own
    // message.
    mediaStage().answer = nullptr;
    EXPECT_THAT(ask("game.invoke('stop')"), HasSubstr("could not carry out \"stop\""));
    mediaStage().hasPlayer = false;
    EXPECT_THAT(ask("game.invoke('stop')"), HasSubstr("Nothing plays"));
    ask("game.setState('deactivated')");
    EXPECT_EQ(ask("game.getState()"), "deactivated");

    // Without the host's table the call has to fail with a message. The table is shared by the
    // whole process, so it must be put back before the test ends, and no ASSERT may stand in
    // between.
    const HostTable table = std::exchange(PD3DTable::routines, nullptr);
    EXPECT_THAT(ask("game.getState()"), HasSubstr("could not carry out \"getState\""));
    PD3DTable::routines = table;
}

TEST_F(XFAMediaTest, TheContentCallsTheForm)
{
    openGame("<variables><script name='rules' contentType='application/x-javascript'>"
             "function add(a, b) { return a + b; }</script></variables>");
    // 1 + 'x' gives "1x", so the number and the text arrive as two separate arguments.
    EXPECT_EQ(callForm("this.parent.rules.add", "[1, 'x']"), "1x");
    EXPECT_EQ(callForm("this.nothing.add"), "unhandled");
    // A name that the script engine itself knows is not called for the content.
    EXPECT_EQ(callForm("eval", "['1']"), "unhandled");
    // The form answers these two names itself. Loading gives the value of the field, saving
    // without an argument answers false, and saving with one puts the text into the field.
    EXPECT_EQ(callForm("multimedia_loadSettingsString"), "level 1");
    EXPECT_EQ(callForm("multimedia_saveSettingsString"), "false");
    EXPECT_EQ(callForm("multimedia_saveSettingsString", "['level 2']"), "true");
    EXPECT_EQ(inForm("game"), "level 2");
    EXPECT_EQ(XFACallSWFWidgetScript(document, nullptr, nullptr, nullptr, nullptr), 0);
}

TEST_F(XFAMediaTest, PressesGoToThePlayerAndTheFocusFollowsIt)
{
    openGame();
    click("before");
    click("game");
    EXPECT_EQ(focus(), "game");
    EXPECT_EQ(mediaStage().active.size(), 1U);
    click("after");
    EXPECT_EQ(focus(), "after");
    // No press comes before this, so only the player's event can have moved the focus from "after"
    // to the game.
    PD3D.setAnnotActive(annotation, true); // by itself
    EXPECT_EQ(focus(), "game");

    const DeviceRect rect = manager()->getDisplay().getNodeDeviceRect(*place("game"), true);
    using pellumo::view::InputEvent;
    // Presses in the middle of the field. The input only waits in a queue until runInput works
    // through it.
    pellumo::view::postInput(pageView(),
        {InputEvent::contextPress, (rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2});
    pellumo::view::runInput();
    EXPECT_EQ(mediaStage().contextClicks, 1);
}
