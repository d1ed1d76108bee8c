/*
 * Opens small forms written as XFA text, acts on them as a person or the host would, and compares
 * what comes of it: alerts, values in the form and values on the page. The static helpers build
 * the text of fields, events and configuration that openXFA takes. The list of alerts grows over a
 * whole test, so a test either clears it before the step it looks at or counts what has gathered
 * since.
 */
#include "forms/document/xfa_form/events/host_checks.h"
#include "forms/document/xfa_form/events/signing_and_mail.h"
#include "forms/document/xfa_form/testing.h"
#include "forms/document/xfa_form/xfa_reset.h"
#include "pellumo/security/security.h"
#include "pellumo/testing/replaced.h"
#include "pellumo/view/undo.h"

#include <gmock/gmock.h>

using namespace testing;

class XFAEvents : public StaticXFATest {
protected:
    // The script accepts numbers below 5, so 4 passes and 5 fails. `levels` becomes the attributes
    // of the validate element and decides whether a failure is an error or a warning; `messages`
    // follows the script inside it.
    static std::string tested(
        const std::string& name, const std::string& levels, const std::string& messages = {})
    {
        return "<field name='" + name
            + "'><ui><numericEdit/></ui><value><integer/></value><validate " + levels + ">"
            + script("this.rawValue < 5") + messages + "</validate></field>";
    }
    static std::string on(const std::string& activity, const std::string& text)
    {
        return "<event activity='" + activity + "'>" + script(text) + "</event>";
    }
    static std::string configuration(const std::string& common)
    {
        return "<config xmlns='http://www.xfa.org/schema/xci/3.1/'><present><pdf><interactive>1"
               "</interactive></pdf></present><pellumo>"
            + common + "</pellumo></config>";
    }
    // Goes through the focus and the keys of the page view, and what is typed this way can be
    // undone. ASSERT_TRUE returns from the function it stands in, which is why this one returns
    // nothing.
    void typeAtPage(const std::string& name, const std::u16string& value)
    {
        const PageView pageView = PeluView.getPageView(view);
        ASSERT_TRUE(
            PeluView.setFocusAnnot(pageView, field(name).getWidget(0)->getAnnot(), nullptr));
        pellumo::view::typeText(pageView, value);
        PeluView.clearFocusAnnot(pageView);
    }
};

TEST_F(XFAEvents, AWrongValueIsToldOnceAndMayStayWhereTheFormOnlyWarns)
{
    openXFA(tested("wrong", "scriptTest='error'",
                "<message><text name='scriptTest'>Less than five!</text></message>")
        + tested("doubtful", "scriptTest='warning'"));
    ASSERT_TRUE(context);
    type("wrong", "3");
    EXPECT_THAT(alerts, IsEmpty());
    // 7 fails the test, and the author's message stands alone in the alert, without the name of
    // the field.
    type("wrong", "7");
    EXPECT_THAT(alerts, ElementsAre("Less than five!"));
    type("wrong", "4");
    alerts.clear();
    button = 2; // to leave it so
    type("doubtful", "8");
    EXPECT_THAT(alerts,
        ElementsAre("The value of doubtful is not valid.\n"
                    "To change doubtful, click OK. To leave it as it is, click "
                    "Ignore."));
    type("doubtful", "9");
    // The alert for 8 is still in the list, so a size of 1 means that 9 brought none, though it
    // fails as well.
    EXPECT_EQ(alerts.size(), 1U);
    EXPECT_EQ(inForm("doubtful"), "9");
}

TEST_F(XFAEvents, AFormSaysHowManyMessagesItsTestsMayShow)
{
    for (const auto& [mode, count] :
        std::initializer_list<std::pair<std::string, std::size_t>>{{"allMessagesIndividually", 8},
            {"allMessagesTogether", 1}, {"firstMessageOnly", 1}, {"noMessages", 0}}) {
        std::string fields;
        for (int index = 0; index < 8; ++index)
            fields += tested("f" + std::to_string(index), "scriptTest='error'");
        openXFA(fields + pushButton("check", "xfa.form.execValidate()"), {},
            configuration(
                "<common><validationMessaging>" + mode + "</validationMessaging></common>"));
        ASSERT_TRUE(context);
        // 6 fails in all eight fields. Alerts from the typing itself are cleared, as only those of
        // the button count.
        for (int index = 0; index < 8; ++index)
            type("f" + std::to_string(index), "6");
        alerts.clear();
        press("check");
        EXPECT_EQ(alerts.size(), count) << mode;
        if (mode == "allMessagesTogether") {
            // The fifth field is named and the sixth isn't: the joined alert has room for fewer
            // than eight failures.
            EXPECT_THAT(alerts, ElementsAre(AllOf(HasSubstr("f4"), Not(HasSubstr("f5")))));
        }
    }
}

TEST_F(XFAEvents, WhatManyRowsLackIsToldOnce)
{
    const std::string message = "<message><text name='scriptTest'>Less than five!</text></message>";
    for (const std::string level : {"scriptTest='error'", "scriptTest='warning'"}) {
        openXFA(tested("first", level, message) + tested("second", level, message)
            + pushButton("check", "xfa.form.execValidate()"));
        ASSERT_TRUE(context);
        // 6 and 7 fail in two different fields, but with the same text.
        type("first", "6");
        type("second", "7");
        alerts.clear();
        press("check");
        EXPECT_THAT(alerts, ElementsAre("Less than five!")) << level;
    }
}

TEST_F(XFAEvents, AFormIsSubmittedWhenItsTestsPassAndNoScriptObjects)
{
    openXFA("<field name='needed'><validate nullTest='error'/></field><field name='log'/>"
        + on("preSubmit", "log.rawValue += 'x'"));
    ASSERT_TRUE(context);
    EXPECT_FALSE(context->checks().preSubmit(false));
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("At least one required field is empty.")));
    type("needed", "here");
    EXPECT_TRUE(context->checks().preSubmit(false));
    // Still the alert of the refused attempt: the second one passed without adding any.
    EXPECT_EQ(alerts.size(), 1U);

    openXFA(R"(<event activity='preSubmit' ref='$form'>)" + script("xfa.event.cancelAction = true")
        + "</event>");
    ASSERT_TRUE(context);
    EXPECT_FALSE(context->checks().preSubmit(false));
}

TEST_F(XFAEvents, WhatIsUndoneOrResetIsCalculatedAnew)
{
    openXFA("<field name='a'><ui><textEdit/></ui><value><text>1</text></value></field>"
            "<field name='twice'><value><integer/></value><calculate>"
        + script("a.rawValue * 2") + "</calculate></field>");
    ASSERT_TRUE(context);
    typeAtPage("a", u"4");
    // Typing 4 either replaces the 1, which makes 8, or puts the 4 before it, which makes 41 and
    // so 82. Both count as right.
    EXPECT_EQ(onPage("twice"), onPage("a") == "4" ? "8" : "82");
    ASSERT_TRUE(pellumo::view::takeStep(view, pellumo::view::UndoWay::undo));
    EXPECT_EQ(onPage("twice"), "2");
    ASSERT_TRUE(pellumo::view::takeStep(view, pellumo::view::UndoWay::redo));
    EXPECT_NE(onPage("twice"), "2");
    // An empty list of expressions resets the whole form, and the calculated field has to follow:
    // 1 * 2 is 2.
    ResetXFAForm(*context, {});
    EXPECT_EQ(inForm("a"), "1");
    EXPECT_EQ(onPage("a"), "1");
    EXPECT_EQ(onPage("twice"), "2");
}

TEST_F(XFAEvents, ScriptsHearWhereThePointerGoes)
{
    const std::string tells = on("mouseEnter", "log.rawValue += this.name + ' in '")
        + on("mouseExit", "log.rawValue += this.name + ' out '");
    openXFA("<field name='a'>" + tells + "</field><field name='b'>" + tells
        + "</field><field name='log'><value><text>.</text></value></field>");
    ASSERT_TRUE(context);
    const auto point = [&](XFAActivity activity, const char* name) {
        context->events().firePointerEvent(activity,
            FindXFAFieldNode(context.get(), xqString("form[0]." + std::string(name) + "[0]")), {});
    };
    // Entering b with a still entered first lets a out, and leaving a after b first lets it in
    // again, so four reports make six events.
    point(XFAActivity::mouseEnter, "a");
    point(XFAActivity::mouseEnter, "b");
    point(XFAActivity::mouseExit, "b");
    point(XFAActivity::mouseExit, "a");
    EXPECT_EQ(inForm("log"), ".a in a out b in b out a in a out ");
}

TEST_F(XFAEvents, ASignatureIsAnnouncedToItsFieldWhichMayCallItOff)
{
    static int cancelled;
    // It is static so that the replacement needs no capture, and would keep its value if the test
    // ran again in one process.
    cancelled = 0;
    const pellumo::Replaced cancel{DigSigPrivHFT.cancelSigning, [](PDDoc) { ++cancelled; }};
    openXFA("<field name='told'><ui><textEdit/></ui></field>"
            "<field name='sign'><ui><signature/></ui>"
        + on("preSign",
            "told.rawValue = 'before'; if (xfa.event.shift) xfa.event.cancelAction = true")
        + on("postSign", "told.rawValue = 'after'") + "</field>");
    ASSERT_TRUE(context);
    const PDAnnot widget = field("sign").getWidget(0)->getAnnot();
    const auto tell = [&](SignatureEvent::Number event) {
        pellumo::security::tellOfSignature(event, document, widget);
        return inForm("told");
    };
    EXPECT_EQ(tell(SignatureEvent::willSign), "before");
    EXPECT_EQ(cancelled, 0);
    EXPECT_EQ(tell(SignatureEvent::didSign), "after");
    // 1 is the bit that fireSignEvent reads as the shift key, so the script now calls the signing
    // off.
    const pellumo::Replaced keys{PeluView.getModifierKeys, [] { return std::int32_t{1}; }};
    tell(SignatureEvent::willSign);
    EXPECT_EQ(cancelled, 1);
    // The cancelled willSign has set the field to 'before' again, so 'after' shows that a failed
    // signing fires postSign too.
    EXPECT_EQ(tell(SignatureEvent::failedToSign), "after");
}

TEST_F(XFAEvents, AMailedFormIsTestedAndMayStayHere)
{
    const std::string tests = configuration("<validate>preSubmit</validate>");
    openXFA(tested("number", "scriptTest='error'") + "<field name='told'/>"
            + on("preSubmit", "told.rawValue = 'asked'") + on("postSubmit", "told.rawValue += '!'"),
        {}, tests);
    ASSERT_TRUE(context);
    type("number", "3");
    // The callbacks don't use their argument, so a null pointer will do.
    EXPECT_TRUE(OnWillEmail(nullptr));
    EXPECT_TRUE(OnDidEmail(nullptr));
    type("number", "7");
    alerts.clear();
    EXPECT_FALSE(OnWillEmail(nullptr));
    EXPECT_THAT(alerts, Not(IsEmpty()));
}
