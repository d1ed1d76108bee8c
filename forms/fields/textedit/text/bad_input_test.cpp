/*
 * Feeds text fields broken or extreme entries and checks that working with them leaves the value
 * as it was. Each case shows a form with one field, clicks into it, draws it while it is active
 * and leaves it again. The second test compares what a one-line field draws with what its editor
 * holds.
 */
#include "forms/fields/textedit/control/edit_control.h"
#include "forms/fields/textedit/testing.h"
#include "forms/fields/textedit/text/text_handler.h"
#include "forms/fields/textedit/text_edit.h"

#include <gmock/gmock.h>

namespace {

using ::testing::AllOf, ::testing::HasSubstr;

class BadInputTest : public FormFillingTest { };

std::string richValue(const std::string& paragraphs)
{
    // The closing body tag is left to the caller, and the first case goes without it.
    return "/Ff 33558528 /RV (<body xmlns=\"http://www.w3.org/1999/xhtml\">" + paragraphs + ")";
}

TEST_F(BadInputTest, AFieldIsDrawnEnteredAndLeftWithTheValueThatItHad)
{
    const std::string wide(4000, 'W');
    for (const auto& [entries, value] : std::vector<std::pair<std::string, std::string>>{
             {richValue("<p>plain"), "plain"},
             {richValue("<p>&bogus;plain</p></body>"), "plain"},
             {richValue("<p style=\"font-size:1e30pt;margin-left:-99999999pt\">plain</p></body>"),
                 "plain"},
             {richValue("<p style=\"font-size:0pt;tab-interval:0pt\">plain</p></body>"), "plain"},
             {"/Ff 33558528 /RV 5 /DS (font: -1pt ;;;:::)", "plain"},
             {"/DA (/Nope 12 Tf)", "plain"},
             {"/DA (/Helv 30000 Tf)", "plain"},
             {"/DA (/Helv 0 Tf) /Rect [10 10 10 10]", "plain"},
             {"/DA (/Helv 0 Tf) /Rect [10 10 110 11] /Ff 4096", "plain"},
             {"/DA (/Helv 0 Tf) /Rect [10 10 11 110] /Ff 16777216 /MaxLen 9", "plain"},
             {"", wide},
             {"/DA (/Helv 0 Tf)", wide},
         }) {
        SCOPED_TRACE(entries);
        showForm({{"a", "/FT /Tx /V (" + value + ") " + entries}});
        click("a");
        // End moves the caret and types nothing, so V must come out of leaving the field
        // unchanged.
        press(endKey);
        PeluView.drawNow(pageView);
        leave();
        EXPECT_EQ(entryOf("a", "V"_atom), value);
    }
}

TEST_F(BadInputTest, OneLineShowsAllOfItsValue)
{
    // The doubled backslashes leave escapes for the PDF string, so the value has a CR LF, an LF
    // and a CR, and each of them shows as one space. The size of -10 is drawn as 10.
    showForm({{"a", "/FT /Tx /DA (/Helv -10 Tf) /V (a\\r\\nb\\nc\\rd)"}});
    find("a")->regenerateAppearances({}, false);
    const FormString content = FormString::fromCosObj(
        Cos.getDictEntry(Cos.getDictEntry(find("a")->getDict(), "AP"_atom), "N"_atom));
    EXPECT_THAT(
        std::string(content.bytes()), AllOf(HasSubstr("/Helv 10 Tf"), HasSubstr("(a b c d)")));
    click("a");
    auto& edit = static_cast<PLTSPeluInteractiveContext&>(*FindActiveTextContext(view));
    EXPECT_STREQ(edit.getControl().getTextHandler().getPlainText().c_str(), "a b c d");
}

}
