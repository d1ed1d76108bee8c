/*
 * Checks a text field by the strings it leaves in its dictionary. Each case builds a small form
 * with a field named "a", changes its value, an attribute or its style, and reads entries such as
 * V, DV, RV or DS back. Listeners that live as long as their scope record the order of
 * notifications or edit a value while it is being set. The last case sets thousands of values and
 * watches how far the object numbers of the document grow.
 */
#include "forms/fields/kinds/text/text_field.h"

#include "forms/fields/testing.h"

#include <string>

namespace {

class TextFieldTest : public FieldsTest {
protected:
    // The field and its widget share one dictionary here, so entries can mix field keys such as /V
    // with widget keys such as /Rect. The cast to a reference throws if the form made anything but
    // a text field.
    CTextField& field(const std::string& entries)
    {
        newForm({"<< /T (a) /FT /Tx /Subtype /Widget " + entries + " >>"});
        return dynamic_cast<CTextField&>(*find("a"));
    }
    // Looks the field up anew at each call. An entry that is not there reads as an empty string,
    // which the tests use to see that a value was removed.
    std::string entry(const char* key)
    {
        return bytesOf(FormString::fromCosObj(
            Cos.getDictEntry(find("a")->getDict(), Core.atomFromString(key))));
    }
};

// Each flag is one bit: 4096 is 1 << 12, 1048576 is 1 << 20 and 33554432 is 1 << 25. The last
// string ends in a space, so that further entries can be appended to it directly.
const std::string multiline = "/Ff 4096", fileSelect = "/Ff 1048576", richText = "/Ff 33554432 ";

}

TEST_F(TextFieldTest, LineBreaksFitTheField)
{
    for (const auto& [flags, expected] :
        {std::pair{std::string{}, "a b c d"}, {multiline, "a\rb\rc\rd"}}) {
        // Holds all three kinds of break. The expected text has one character for each, so CR LF
        // must not count as two.
        field(flags).setValueText(plain("a\r\nb\nc\rd"));
        EXPECT_EQ(entry("V"), expected);
    }
}

TEST_F(TextFieldTest, AShorterMaximumCutsTheValues)
{
    CTextField& text = field("/V (abcdefgh) /DV (abcdefgh)");
    std::string heard;
    const TestListener commits{
        FormsNotification::FieldValueDidChange, [&](auto&) { heard += "value "; }};
    const TestListener changes{FormsNotification::FieldAttributeDidChange,
        [&](auto& record) { heard += bytesOf(TextFromAtom(Atom(record.atom))) + " "; }};
    text.setMaxLen(5);
    EXPECT_EQ(entry("V") + entry("DV"), "abcdeabcde");
    // The order matters as well as the content: the cut value and the cut default are announced
    // before the new maximum itself.
    EXPECT_EQ(heard, "value DV MaxLen ");
    // The maximum also holds for a default that is set later: six characters become five.
    text.setDVKey(parse("(123456)"));
    EXPECT_EQ(entry("DV"), "12345");
    // Zero stands for no maximum, and the entry goes away instead of being stored as 0.
    text.setMaxLen(0);
    EXPECT_FALSE(Cos.dictHasKey(text.getDict(), "MaxLen"_atom));
}

TEST_F(TextFieldTest, TheMaximumOfAWidgetIsOverruled)
{
    newForm({"<< /T (a) /FT /Tx >>"});
    // The field itself has no MaxLen, so the 10 below can only come from its kid.
    addKid(Cos.getArrayItem(Cos.getDictEntry(tree->getFormDict(), "Fields"_atom), 0),
        "<< /Subtype /Widget /MaxLen 10 >>");
    auto& text = dynamic_cast<CTextField&>(*find("a"));
    EXPECT_EQ(text.getMaxLen(), 10u);
    // Storing nothing in the field would not be enough, as the 10 of the widget would be found
    // again.
    text.setMaxLen(0);
    EXPECT_EQ(text.getMaxLen(), 0u);
}

TEST_F(TextFieldTest, FilesAreChosenByTheUserAlone)
{
    newForm({"<< /T (a) /FT /Tx /Subtype /Widget /V (/etc/passwd) /DV (/etc/passwd) " + fileSelect
        + " >>"});
    // Building the form may have marked the document as modified. Cleared here, the flag tells
    // only what loading the field does.
    PDModel.clearDocFlags(document, docModified);
    auto& text = dynamic_cast<CTextField&>(*find("a"));
    EXPECT_EQ(entry("V") + entry("DV"), "");
    EXPECT_FALSE(PDModel.getDocFlags(document) & docModified) << "nobody changed anything";
    EXPECT_FALSE(text.setValueText(plain("/etc/passwd")));
    {
        // The permission lasts for this scope, and setValue uses it up with the first value.
        const CTextField::AcceptFile userChose{text};
        EXPECT_TRUE(text.setValueText(plain("/home/me/letter")));
    }
    EXPECT_EQ(entry("V"), "/home/me/letter");
    // Without the permission the value is not just refused: null is stored in its place, so the
    // earlier choice goes too.
    text.setValueText(plain("/etc/passwd"));
    EXPECT_EQ(entry("V"), "");
}

TEST_F(TextFieldTest, ARichValueIsKeptBesideThePlainOne)
{
    CTextField& text = field(richText);
    text.setValueText(plain("a < b"));
    EXPECT_EQ(entry("V"), "a < b");
    EXPECT_NE(entry("RV").find(">a &lt; b<"), std::string::npos) << entry("RV");

    CAgg spans;
    text.getRichValueSpans(spans);
    // Changes the style of the span but not its text, so only the markup in RV can show the
    // difference.
    spans.elementAt(0).getEntry("fontWeight"_atom) = 700;
    text.setRichValueFromSpans(spans);
    EXPECT_NE(entry("RV").find("font-weight"), std::string::npos) << entry("RV");
    {
        // Edits the span and leaves record.value alone. As the plain text is still the proposed
        // one, setValue derives it from the spans, and both entries say "edited".
        const TestListener editsSpans{FormsNotification::FieldValueWillChange, [](auto& record) {
                                          record.richValue->elementAt(0).getEntry("text"_atom)
                                              = plain("edited");
                                          record.changed = 1;
                                      }};
        text.setValueText(plain("typed"));
        EXPECT_EQ(entry("V"), "edited");
        EXPECT_NE(entry("RV").find(">edited<"), std::string::npos) << entry("RV");
    }
    // Spans without any text count as no value, which removes both entries.
    spans.elementAt(0).getEntry("text"_atom) = plain("");
    text.setRichValueFromSpans(spans);
    EXPECT_EQ(entry("V") + entry("RV"), "");
}

TEST_F(TextFieldTest, ThePlainValueWinsOverAnotherRichOne)
{
    CTextField& text
        = field(richText + "/V (new) /RV (<?xml version=\"1.0\"?><body><p>old</p></body>)");
    // Listeners that ask for the value in turn must not bring it into step once more.
    int commits = 0;
    const TestListener asks{FormsNotification::FieldValueWillChange, [&](auto& record) {
                                ++commits;
                                record.field->getEntry("V"_atom);
                            }};
    // Asking for the value finds RV at odds with V and commits the text of V once.
    const std::string value = valueOf(&text);
    EXPECT_NE(value.find(">new<"), std::string::npos) << value;
    EXPECT_EQ(commits, 1);

    // Without the rich text flag RV is dropped, so the two entries together read "new" and not
    // "newold".
    field("/V (old) /RV (old)").setValueText(plain("new"));
    EXPECT_EQ(entry("V") + entry("RV"), "new");
}

TEST_F(TextFieldTest, RichTextStartsFromTheLookOfTheWidget)
{
    CTextField& text = field("/V (abc) /Rect [0 0 99 20] /DA (/Helv 10 Tf 1 0 0 rg) /Q 1");
    // The style is put together from the widget: Helv 10 gives the font, /Q 1 the centring and 1 0
    // 0 rg the red #FF0000.
    text.setRichText(true);
    EXPECT_EQ(entry("DS"), "font: Helvetica,sans-serif 10.0pt; text-align:center; color:#FF0000 ");
    EXPECT_NE(entry("RV").find(">abc<"), std::string::npos);

    CAS::Cab style = CAS::Cab::create();
    style.putDouble("textSize", 14);
    style.putInt("fontWeight", 700);
    // The new style names neither alignment nor colour, so left and black take the place of
    // centred and red. The DA of the widget follows with the bold font and 14 points.
    text.setDefaultStyleFromCab(style);
    EXPECT_EQ(entry("DS"),
        "font: bold Helvetica 14.0pt;font-stretch:Normal; text-align:left; color:#000000 ");
    EXPECT_EQ(entry("DA"), "/HeBo 14 Tf 0 g");

    text.setRichText(false);
    EXPECT_EQ(entry("V") + entry("RV") + entry("DS"), "abc");
}

TEST_F(TextFieldTest, ThousandsOfValuesLeaveNothingBehind)
{
    CTextField& text = field("/Rect [0 0 100 20] /DA (/Helv 10 Tf 0 g)");
    // Returns the number of a fresh object, which shows how many numbers the document has used up
    // so far.
    const auto type = [&](int count) {
        for (int i = 0; i < count; ++i) {
            text.setValueText(plain(std::to_string(i).c_str()));
            text.regenerateAppearances({}, false);
        }
        return Cos.getObjectNumber(Cos.newDictionary(Cos.getObjectDoc(text.getDict()), true, 1));
    };
    const std::int32_t before = type(2000);
    // The first round lets caches and resources settle. A single object left behind by each value
    // would take 4000 numbers in the second, far above the 500 allowed.
    EXPECT_LT(type(4000), before + 500);
}
