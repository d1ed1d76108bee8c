/*
 * Checks the words of widgets from the outside: fields are made from PDF dictionary text, and the
 * tests compare what GetWidgetInfoText answers, what a listener for accessibility events hears and
 * which alerts a person would see. The listener and the person are shared by the whole process, so
 * a test that replaces one puts it back at its end.
 */
#include "forms/document/pageview/testing.h"

#include "forms/document/pageview/widget_texts.h"
#include "forms/fields/support/self_heal_offers.h"
#include "forms/host/values/text.h"
#include "pellumo/api/errors.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/view/accessibility.h"

#include <gmock/gmock.h>

namespace {

using WidgetTextsTest = WidgetHandlerTest;

TEST_F(WidgetTextsTest, WidgetsTellTheirNameValueAndAction)
{
    add("text", "/FT /Tx /TU (Your name) /V (Jane)");
    add("rich", "/FT /Tx /Ff 33554432 /V (Joe) /RV (<body><p><b>Joe</b></p></body>)");
    add("password", "/FT /Tx /Ff 8192 /V (abc)");
    add("on", "/FT /Btn /V /Yes /AP <</N <</Yes <<>> >> >>");
    add("country", "/FT /Ch /Ff 131072 /Opt [[(de) (Germany)]] /V (de)");
    add("button", "/FT /Btn /Ff 65536 /MK <</CA (Send)>>");
    add("signature", "/FT /Sig");
    const auto ask = [&](const char* name, WidgetInfo kind) {
        CAS::Text text;
        EXPECT_TRUE(GetWidgetInfoText(widgets[name], kind, text.handle()));
        return text.utf8();
    };
    // Each row is a field's name with its expected label, value and action. The button has no tool
    // tip and is named by its caption, while the signature's label joins a stock name and a
    // comment through the template.
    for (const auto& [name, label, value, action] :
        std::initializer_list<std::array<const char*, 4>>{{"text", "Your name", "Jane", ""},
            {"rich", "", "Joe", ""}, {"password", "", "***", ""}, {"on", "", "Checked", "Uncheck"},
            {"country", "", "Germany", "Press"}, {"button", "Send", "", "Press"},
            {"signature", "Unsigned signature field (Signatures are not available)", "Not signed",
                "Signatures are not available"}}) {
        EXPECT_EQ(ask(name, WidgetInfo::name), label);
        EXPECT_EQ(ask(name, WidgetInfo::value), value);
        EXPECT_EQ(ask(name, WidgetInfo::action), action);
    }
    // A null annotation belongs to no field, which is the false answer.
    EXPECT_FALSE(
        GetWidgetInfoText(CoreTool.getNullAnnot(), WidgetInfo::name, CAS::Text().handle()));
}

// Whichever of them the program that made the form has named.
TEST_F(WidgetTextsTest, ButtonsTellTheirQuestionAndTheirAnswer)
{
    struct Case {
        const char *group, *button, *other, *state, *told;
    };
    // The group's text is the question and the button's the answer. A button text that already
    // holds the question stands alone, as in Meal with fish. If both buttons say just Meal, that
    // can't tell them apart, so the state's name Fish becomes the answer. The last row has its
    // state name in UTF-16.
    for (const auto& [group, button, other, state, told] : {
             Case{"Meal", "", "", "Fish", "Meal: Fish"},
             {"Meal", "With fish", "With meat", "f", "Meal: With fish"},
             {"Meal", "Meal with fish", "Meal with meat", "f", "Meal with fish"},
             {"Meal", "Meal", "Meal", "Fish", "Meal: Fish"},
             {"", "Meal", "Meal", "Fish", "Meal: Fish"},
             {"", "Fish", "Meat", "f", "Fish"},
             {"Meal", "", "", "\\376\\377\\000F\\000i", "Meal: Fi"},
         }) {
        // Without a tip, /TU is left out altogether instead of being written as an empty string.
        const auto named
            = [](const std::string& tip) { return tip.empty() ? "" : "/TU (" + tip + ") "; };
        const auto showing
            = [](const std::string& on) { return "/AP <</N <</" + on + " <<>> >> >>"; };
        // The cases share one form, so the number keeps their field names apart.
        const std::string number = std::to_string(widgets.size());
        const CosObj field = addField("field" + number, "/FT /Btn /Ff 32768 " + named(group));
        const PDAnnot first = add("button" + number, named(button) + showing(state), field);
        add("other" + number, named(other) + showing("m"), field);
        CAS::Text text;
        EXPECT_TRUE(GetWidgetInfoText(first, WidgetInfo::name, text.handle()));
        EXPECT_EQ(text.utf8(), told);
    }
}

TEST_F(WidgetTextsTest, AssistiveTechnologyHearsOfTheFocus)
{
    pellumo::view::startAssistiveTechnology();
    std::vector<std::string> heard;
    pellumo::view::accessibilityListener() = [&](std::int32_t event, AccessibleObject object) {
        const pellumo::view::AccessibleItem& item = *pellumo::view::findAccessible(object);
        heard.push_back(std::to_string(event) + item.name + "=" + item.value);
    };
    // The tip is UTF-16 in hex and the value has an octal escape; the listener must get both as
    // UTF-8.
    const PDAnnot name = add("name", "/FT /Tx /TU <FEFF0418043C044F> /V (J\\366rg)");
    const PDAnnot code = add("code", "/FT /Tx /TU (Code) /Ff 8192 /V (abc)");
    showForm();
    // Going back to the first field must be reported again, hence three events for two fields.
    for (const PDAnnot annotation : {name, code, name})
        PeluView.setFocusAnnot(PeluView.getPageView(shown), annotation, nullptr);
    pellumo::view::accessibilityListener() = nullptr;
    EXPECT_THAT(heard, testing::ElementsAre("32773Имя=Jörg", "32773Code=***", "32773Имя=Jörg"));
}

TEST_F(WidgetTextsTest, AMissingLanguageIsOfferedOnceADocument)
{
    std::vector<std::string> alerts;
    pellumo::ui::person().answerAlert = [&](const pellumo::ui::Alert& alert) {
        alerts.push_back(alert.message);
        return pellumo::ui::AlertAnswer{};
    };
    showForm();
    std::int32_t other = 0x40030054;
    EXPECT_FALSE(DecodeSelfHealError(other));
    std::int32_t kind = errNoJapanese;
    // Stops the test on failure, as the offers below need a decoded kind.
    ASSERT_TRUE(DecodeSelfHealError(kind));
    // Two offers for the same view must lead to one alert, with the placeholder replaced by the
    // language.
    for (int i = 0; i < 2; ++i)
        OfferSelfHealLanguageSupport(shown, kind, CAS::Text::fromBytes("This needs %sPACKAGE%."));
    EXPECT_THAT(alerts, testing::ElementsAre("This needs Japanese language support."));
    pellumo::ui::person() = {};
}

}
