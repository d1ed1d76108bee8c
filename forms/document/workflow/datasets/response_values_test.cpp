/*
 * Puts texts into fields with SetFieldValueFromText and compares what the field then holds, or
 * what the person is told, with the expected outcome. One shared routine goes through a table of
 * cases and is given a function that reads the field, so plain fields, choices and XFA fields are
 * checked alike. The document lives on from case to case, so each starts with what the earlier
 * ones have left. The test of choices also calls the functions that translate codes between two
 * lists directly, since a wrong translation would look like a valid answer.
 */
#include "forms/document/workflow/datasets/response_values.h"
#include "forms/document/workflow/workflow_manager.h"

#include "forms/document/workflow/datasets/chosen_items.h"
#include "forms/document/workflow/datasets/form_data.h"
#include "forms/document/xfa_scripts/testing.h"
#include "forms/fields/kinds/choice/choice_field.h"

namespace {

struct Case {
    const char* field;
    const char* value;
    const char* outcome; // what the field has then, or "refused" and what the person is told
    const char* reader = ""; // a field of the table, in another language
};

class ResponseValuesTest : public XFAScriptTest {
protected:
    ~ResponseValuesTest() override { DestroyFormWorkFlowMgr(); }

    // `read` decides what counts as the value, because the tests look at different sides of a
    // field: its data text, its shown text or its raw XFA value.
    template <class Read> void expect(std::initializer_list<Case> cases, Read read)
    {
        for (const auto& [field, value, outcome, reader] : cases) {
            alerts.clear();
            // A refusal must leave the field as it was, and this is what it is compared with
            // afterwards.
            const std::string before = read(field);
            CAS::Text name, given;
            name.setFromUTF8(field);
            given.setFromUTF8(value);
            const bool isSet = SetFieldValueFromText(
                document, name, given, FindFieldAdaptor(document, CAS::Text::fromBytes(reader)));
            const std::string told = alerts.empty() ? "" : " " + alerts.front();
            // A field that doesn't exist counts as set, so its case expects what `read` gives for
            // no field and not a refusal.
            EXPECT_EQ(isSet ? read(field) : "refused" + told, outcome) << field << " " << value;
            EXPECT_TRUE(isSet || read(field) == before) << field << " " << value;
        }
    }
};

TEST_F(ResponseValuesTest, FieldsTakeOnlyWhatPeopleCouldEnter)
{
    // Of the flags, 4096 allows several lines, 1 makes a field read-only, 131072 makes a choice
    // field a combo box and 2097152 lets a list have several values. Separator style 2 of the
    // amount writes 1.234,56.
    showForm({textField("line"), textField("lines", "/Ff 4096"), textField("locked", "/Ff 1"),
        textField("date",
            actions({{"F", "AFDate_FormatEx(\"yyyy-mm-dd\");"},
                {"K", "AFDate_KeystrokeEx(\"yyyy-mm-dd\");"}})),
        widget("combo", "/FT /Ch /Ff 131072 /Opt [(one) [(2) (two)]]"),
        textField("amount",
            actions({{"F", "AFNumber_Format(2, 2, 0, 0, \"\", true);"},
                {"K", "AFNumber_Keystroke(2, 2, 0, 0, \"\", true);"}})),
        widget("list", "/FT /Ch /Ff 2097152 /Opt [(a,b) (c) (b)]"),
        widget("single", "/FT /Ch /Opt [(a) (b)]"),
        widget("children", "/FT /Ch /Opt [[(1) (0)] [(2) (1)] [(2) (one)]]"),
        widget("box", "/FT /Btn /AS /Off"),
        widget("latex", R"(/FT /Btn /AS /Off /AP <</N <</\376\377\000g <<>> >> >>)")});
    // A case that stands there twice shows that a field takes the value it already has. By the
    // separators of the amount "1.250" is 1250, while "1.25" can't be thousands and stays 1.25. In
    // the list "b,a,b" is found to be the items "b" and "a,b"; the result follows the order of the
    // items and escapes the comma within a value. In "children" the shown text goes before the
    // code: "1" is what the second item shows, so the value becomes its code, 2.
    expect(
        {
            {"none", "x", ""},
            {"line", "x", "x"},
            {"line", "x", "x"},
            {"line", "x\ny", "refused The value of line is not valid."},
            {"line", "", ""},
            {"lines", "x\ny", "x\ry"},
            {"lines", "x\ny", "x\ry"},
            {"locked", "x", "refused The field \"locked\" is read-only."},
            {"date", "D:20130102", "2013-01-02"},
            {"combo", "2", "2"},
            {"combo", "3", "refused The value of \"combo\" is not one of its choices."},
            {"amount", "1.250", "1250"},
            {"amount", "1250,50", "1250.50"},
            {"amount", "1250,50", "1250.50"},
            {"amount", "1.250,5", "1250.5"},
            {"amount", "1.25", "1.25"},
            {"list", "a\\,b,c", "a\\,b,c"},
            {"list", "b,a,b", "a\\,b,b"},
            {"list", "b, c", "c,b"},
            {"list", "", ""},
            {"single", "a,b", "refused Only one value can be chosen in \"single\"."},
            {"children", "1", "2"},
            {"box", "On", "On"},
            {"box", "", "Off"},
            {"box", "OFF", "Off"},
            {"latex", "g", "g"},
            {"latex", "", "Off"},
            {"latex", R"(\376\377\000g)", "g"},
            {"box", "maybe", "refused The value does not match any state of \"box\"."},
        },
        [&](const char* name) {
            CPDField* const field = find(name);
            return field ? GetDataText(FieldAdaptor{*field}).value_or(CAS::Text{}).utf8() : "";
        });
    // Two items have the code 2, so the value can't tell which of them was chosen. The shown text
    // does: it must be the third item.
    expect({{"children", "one", "one"}}, [&](const char* name) {
        return static_cast<CChoiceBasedField*>(find(name))
            ->getDisplayText(FormString::utf16)
            .toText()
            .utf8();
    });
}

// Versions of a form may number their items anew or replace some, and those in other languages
// don't. What the table can't tell from that is there in the answer's words.
TEST_F(ResponseValuesTest, ItemsOfAnotherVersionAreThoseThatShowTheSame)
{
    const char* const list = "/FT /Ch /Ff 2097152 /Opt ";
    showForm({widget("old", std::string{list} + "[[(1) (Rowing)] [(2) (Sailing)]]"),
        widget("new", std::string{list} + "[[(1) (Sailing)] [(2) (Rowing)] [(3) (Judo, Karate)]]"),
        widget("german", std::string{list} + "[[(1) (Segeln)] [(2) (Rudern)] [(3) (Judo)]]"),
        widget("next", std::string{list} + "[[(1) (Rowing)] [(2) (Golf)]]"),
        widget("price", "/FT /Ch /Ff 131072 /Opt [[(48,50) (Double room)]] /V [(48,50)]")});
    using Read = CAS::Text(const FieldAdaptor&, const FieldAdaptor&, const CAS::Text&);
    // The choices are codes of `own` and come back as codes of `reader`, or as words where it has
    // no such item.
    const auto read = [&](const char* reader, const char* own, const char* choices,
                          Read& asFor = ReadChoicesAs) {
        return asFor(
            FieldAdaptor{*find(reader)}, FieldAdaptor{*find(own)}, CAS::Text::fromBytes(choices))
            .utf8();
    };
    // Rowing is 1 in the old list and 2 in the new one, Sailing the other way round. The order of
    // the answer stays.
    EXPECT_EQ(read("new", "old", "1,2"), "2,1");
    EXPECT_EQ(read("old", "new", "3,1"), "Judo\\, Karate,2");
    // The next list has a code 2 as well, but it means Golf there, so Sailing must come back as a
    // word.
    EXPECT_EQ(read("next", "old", "1,2"), "1,Sailing");
    // No item of the two lists shows the same, so they count as translations and the codes stay.
    // For the table the words are given instead.
    EXPECT_EQ(read("new", "german", "3,1"), "3,1");
    EXPECT_EQ(read("new", "german", "3,1", ReadChoicesForTable), "Judo,Segeln");
    EXPECT_EQ(ShowChoices(FieldAdaptor{*find("new")}, CAS::Text::fromBytes("3,x,1")).utf8(),
        "Judo, Karate,x,Sailing");
    // The codes are those of the reader: 1 is Sailing in the new list, which the old one calls 2.
    // A shown word is taken too.
    expect({{"old", "1", "2", "new"}, {"old", "Rowing", "1", "new"}, {"german", "2", "2", "new"}},
        [&](const char* name) { return GetDataText(FieldAdaptor{*find(name)})->utf8(); });
    // A combo box has one value, so the comma in it separates nothing and isn't escaped.
    EXPECT_EQ(GetDataText(FieldAdaptor{*find("price")})->utf8(), "48,50");
}

TEST_F(ResponseValuesTest, FieldsOfXFAFormsRunTheirTests)
{
    const auto field
        = [](const char* name, const std::string& widget, const std::string& rest = {}) {
              return "<field name='" + std::string{name} + "'><ui>" + widget + "</ui>" + rest
                  + "</field>";
          };
    openXFA(field("text", "<textEdit/>",
                "<validate scriptTest='error'>" + XFATesting::javaScript("this.rawValue != 'bad'")
                    + "</validate>")
        + field("number", "<numericEdit/>", "<value><float/></value>")
        + field("whole", "<numericEdit/>", "<value><integer/></value>")
        + "<field name='amount' "
          "locale='de_DE'><ui><numericEdit/></ui><value><decimal/></value></field>"
        + field("combo", "<choiceList/>",
            "<items><text>one</text><text>two</text></items>"
            "<items save='1'><text>1</text><text>2</text></items>")
        + field("list", "<choiceList open='multiSelect'/>",
            "<items><text>A</text><text>C, or D</text></items>"
            "<items save='1'><text>a,b</text><text>c</text></items>")
        + field("day", "<dateTimeEdit/>", "<value><date/></value>")
        + "<field name='tag' locale='de_DE'><ui><dateTimeEdit/></ui><value><date/></value></field>"
        + field("moment", "<dateTimeEdit/>", "<value><dateTime/></value>")
        + "<field name='locked' access='protected'><ui><textEdit/></ui></field>"
          "<exclGroup name='group'>"
        + field("a", "<checkButton/>", "<items><text>A</text></items>")
        + field("b", "<checkButton/>", "<items><text>B</text></items>") + "</exclGroup>");
    // Without a reader the field's own locale counts: "1.250" is 1250 in the German amount, but
    // 1.25 when the number field is the reader. "05.06.2026" read by the German tag is the fifth
    // of June, and so is "6/5/2026" read by the day. "06/05/2026" with the German reader is
    // refused, as it could be a day in May or in June. Several values of a list are separated by
    // line breaks and keep the order in which they were given, unlike those of the plain list
    // above.
    expect(
        {
            {"form[0].text[0]", "good", "good"},
            {"form[0].text[0]", "bad",
                "refused The value of xfa[0].form[0].form[0].text[0] is not valid."},
            {"form[0].number[0]", "-1.5", "-1.5"},
            {"form[0].number[0]", "1-5",
                "refused The value of \"xfa[0].form[0].form[0].number[0]\" must be a number."},
            {"form[0].whole[0]", "2", "2"},
            {"form[0].amount[0]", "1.250", "1250"},
            {"form[0].amount[0]", "1250,5", "1250.5"},
            {"form[0].amount[0]", "1.250", "1.25", "form[0].number[0]"},
            {"form[0].number[0]", "1.250,5", "1250.5", "form[0].amount[0]"},
            {"form[0].day[0]", "05.06.2026", "2026-06-05", "form[0].tag[0]"},
            {"form[0].tag[0]", "6/5/2026", "2026-06-05", "form[0].day[0]"},
            {"form[0].day[0]", "06/05/2026",
                "refused The value of xfa[0].form[0].form[0].day[0] is not valid.",
                "form[0].tag[0]"},
            {"form[0].whole[0]", "2.5",
                "refused The value of xfa[0].form[0].form[0].whole[0] is not valid."},
            {"form[0].combo[0]", "two", "2"},
            {"form[0].list[0]", "a\\,b,c", "a,b\nc"},
            {"form[0].list[0]", "c,a,b", "c\na,b"},
            {"form[0].list[0]", "A, C, or D", "a,b\nc"},
            {"form[0].number[0]", "", ""},
            {"form[0].list[0]", "", ""},
            {"form[0].day[0]", "D:20200229000000", "2020-02-29"},
            {"form[0].moment[0]", "D:20200229123000", "2020-02-29T12:30"},
            {"form[0].locked[0]", "x",
                "refused The field \"xfa[0].form[0].form[0].locked[0]\" is read-only."},
            {"form[0].group[0]", "B", "B"},
            {"form[0].group[0]", "C",
                "refused The value does not match any state of "
                "\"xfa[0].form[0].form[0].group[0]\"."},
        },
        [&](const char* name) { return std::string{GetXFARawValueText(form->at(name)).view()}; });
}

}
