/*
 * Checks which words a text search finds on form pages that are drawn live. Each test builds a
 * form as XML from field and text, opens it, and looks for words with find, which searches
 * whatever the fixture's document is at that moment. One test compares the hits with those in the
 * written form; the other checks that password contents, hidden subforms and, on request, field
 * values stay out.
 */
#include "forms/document/xfa_form/display/page_text.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_form/testing.h"
#include "pellumo/testing/replaced.h"
#include "pellumo/view/text_finder.h"

#include <gmock/gmock.h>

using namespace testing;

class PageTextTest : public LiveXFATest {
protected:
    static std::string field(const std::string& name, const std::string& content, int y)
    {
        return "<field name='" + name + "' x='20pt' y='" + std::to_string(y)
            + "pt' w='300pt' h='20pt'><font typeface='DejaVu Sans' size='10pt'/>"
              "<caption reserve='100pt'><font typeface='DejaVu Sans' size='10pt'/><value><text>"
            + name + "</text></value></caption>" + content + "</field>";
    }
    static std::string text(const std::string& value)
    {
        return "<ui><textEdit/></ui><value><text>" + value + "</text></value>";
    }
    std::vector<pellumo::view::FoundText> find(const std::string& wanted)
    {
        return pellumo::view::findText(document, wanted);
    }
};

// The page itself, as written, is the measure for what its form tells.
TEST_F(PageTextTest, LivePagesSayWhatTheirPrintSays)
{
    openLive(field("latin", text("Affen fliegen"), 10) + field("greek", text("Καλημέρα κόσμε"), 40)
        + field("hebrew", text("שלום עולם"), 70) + field("hidden", text("secret"), 100)
        + field("emoji", text("a😀b"), 130)
        + field(
            "list", "<ui><choiceList open='always'/></ui><items><text>Apfel</text></items>", 160)
        + "<draw x='400pt' y='200pt' w='100pt' h='20pt' rotate='90'><font typeface='DejaVu Sans' "
          "size='10pt'/><value><text>turned round</text></value></draw>");
    // openWritten puts another document into the fixture, so the live one is kept here; the loop
    // then swaps the two under find.
    const PDDoc live = document;
    openWritten();
    const PDDoc written = document;
    for (const std::string& wanted :
        {std::string("latin"), std::string("AFFEN"), std::string("fliegen"),
            std::string("καλημέρα"), std::string("שלום"), std::string("עולם"),
            std::string("turned"), std::string("round"), std::string("missing")}) {
        document = live;
        const auto told = find(wanted);
        document = written;
        const auto printed = find(wanted);
        ASSERT_EQ(told.size(), printed.size()) << wanted;
        // Equal counts would also hold if both searches found nothing, so each word must turn up
        // exactly once, AFFEN by matching Affen. Only the word missing may have no hit.
        EXPECT_EQ(told.size(), wanted == "missing" ? 0U : 1U) << wanted;
        for (std::size_t i = 0; i < told.size(); ++i) {
            EXPECT_NEAR(told[i].place.left, printed[i].place.left, fixedOne) << wanted;
            EXPECT_NEAR(told[i].place.right, printed[i].place.right, fixedOne) << wanted;
            // Top and bottom may differ by three times as much as left and right.
            EXPECT_NEAR(told[i].place.top, printed[i].place.top, 3 * fixedOne) << wanted;
            EXPECT_NEAR(told[i].place.bottom, printed[i].place.bottom, 3 * fixedOne) << wanted;
        }
    }
    document = live;
    EXPECT_EQ(find("apfel").size(), 1U) << "an item that is not selected";
}

TEST_F(PageTextTest, NothingIsToldOfWhatNobodySees)
{
    openLive(field("password", "<ui><passwordEdit/></ui><value><text>hunter2</text></value>", 10)
        + field("shown", text("value"), 40) + "<subform name='away' presence='hidden'>"
        + field("inner", text("secret"), 0) + "</subform>");
    // The word value is the content of the field shown, while password is a caption: the caption
    // is told although the content beside it is not.
    EXPECT_EQ(find("value").size(), 1U);
    EXPECT_EQ(find("password").size(), 1U);
    EXPECT_THAT(find("hunter2"), IsEmpty());
    EXPECT_THAT(find("secret"), IsEmpty());

    // Who looks for what is printed on the form alone gets no values.
    static const TextFinderOptions withoutFields{.leavesOutFields = 1};
    // Static, so that the lambda can return its address without a capture and the pointer stays
    // good after the call.
    const pellumo::Replaced options{
        CoreTool.getTextFinderOptions, [](TextFinder) { return &withoutFields; }};
    EXPECT_THAT(find("value"), IsEmpty());
    EXPECT_EQ(find("shown").size(), 1U);
}
