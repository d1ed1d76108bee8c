/*
 * Tests fields from the outside: a small form is built from XML, driven through field methods or
 * script properties, and compared with what it should give, in places after saving and loading it
 * again. Tables of cases carry much of the work, with the form version as a column where behaviour
 * depends on it. The helpers make the markup and turn values and item lists into short texts, so
 * that a whole state fits into one comparison. Errors that are logged are collected by takeErrors,
 * while those that are raised are caught by errorOf.
 */
#include "forms/xfa/dom/names/common_texts.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/image.h"
#include "forms/xfa/template/testing.h"

#include <cmath>
#include <gmock/gmock.h>

using namespace XFATesting;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

std::string fieldWith(
    const std::string& content, const std::string& more = {}, const std::string& attributes = {})
{
    // The name is the one that field() looks for when it is given none. Whatever belongs beside
    // the value, such as items, a picture or a widget, goes into the second argument.
    return "<field name='f' " + attributes + "><value>" + content + "</value>" + more + "</field>";
}

std::string describe(const XFAScriptValue& value)
{
    using enum XFAScriptValue::Kind;
    // Null stands without quotes, and so do numbers and booleans. Only strings get them, so the
    // text '2027' can't pass for the number 2027.
    if (value.isNull())
        return "null";
    const std::string text = value.toString().c_str();
    return value.getKind() == string ? "'" + text + "'" : text;
}

std::string itemsOf(XFAFieldImpl& field)
{
    // Each item reads "shown=stored" with a blank behind it; the two lists below give "one=1 =2 ".
    std::string text;
    for (std::int32_t i = 0; i < field.getItemCount(); ++i)
        text += std::string(field.getDisplayItem(i).view()) + "=" + field.getSaveItem(i).c_str()
            + " ";
    return text;
}

// The stored list stands first here, so the roles have to come from the attributes and not from
// the order. The second item shows nothing, for the cases about blank texts.
const std::string twoLists
    = "<items save='1' presence='hidden'><text>1</text><text>2</text></items>"
      "<items><text>one</text><text/></items>";

}

TEST(XFAField, EachKindHasItsThreeViewsAndReadsThemBack)
{
    // A locale made up for the test, with a semicolon for the decimal point and an apostrophe for
    // grouping. A right result can then come only from reading these symbols and patterns.
    const std::string locales = std::string("<localeSet xmlns='") + XFANamespace::localeSetBase
        + "2.7/'><locale name='xx_YY'><datePatterns><datePattern "
          "name='med'>DD:MM:YYYY</datePattern>"
          "<datePattern name='short'>YYYY:M:D</datePattern></datePatterns><numberSymbols>"
          "<numberSymbol name='decimal'>;</numberSymbol><numberSymbol "
          "name='grouping'>'</numberSymbol>"
          "</numberSymbols></locale></localeSet>";
    struct Case {
        const char *locale, *content, *more, *raw, *formatted, *edited;
    };
    // Some rows go beyond plain formatting. A comb of four cells shows 2027 without grouping. A
    // percent picture turns 12 into 1.200%, and reading that back must divide again. For
    // 12345678901234567.89 the raw number is rounded to 12345678901234568, yet both texts keep all
    // the digits, so they can't have been made from that number.
    for (const Case& c : std::initializer_list<Case>{
             {"en_US", "<decimal>-1234.5</decimal>", "", "-1234.5", "-1,234.5", "-1234.5"},
             {"de_DE", "<decimal>1234.56</decimal>", "", "1234.56", "1.234,56", "1234,56"},
             {"xx_YY", "<float>1234567.125</float>", "", "1234567.125", "1'234'567;125",
                 "1234567;125"},
             {"de_DE", "<decimal fracDigits='-1'>1.250</decimal>", "", "1.25", "1,250", "1,250"},
             {"de_DE", "<integer>-2147483648</integer>", "", "-2147483648", "-2.147.483.648",
                 "-2147483648"},
             {"de_DE", "<integer>2027</integer>",
                 "<ui><numericEdit><comb numberOfCells='4'/></numericEdit></ui>", "2027", "2027",
                 "2027"},
             {"en_US", "<date>2024-02-29</date>", "", "'2024-02-29'", "Feb 29, 2024", "2/29/24"},
             {"xx_YY", "<date>2024-02-09</date>", "", "'2024-02-09'", "09:02:2024", "2024:2:9"},
             {"de_DE", "<time>14:30:00</time>", "", "'14:30:00'", "14:30:00", "14:30"},
             {"de_DE", "<dateTime>2024-02-29T14:30:00</dateTime>", "", "'2024-02-29T14:30:00'",
                 "29.02.2024 14:30:00", "29.02.24 14:30"},
             {"en_US", "<boolean>1</boolean>", "", "True", "True", "True"},
             {"en_US", "<text>5551234</text>", "<format><picture>999-9999</picture></format>",
                 "'5551234'", "555-1234", "5551234"},
             {"de_DE", "<decimal>1234.5</decimal>",
                 "<format><picture>num{z,zz9.99} "
                 "'EUR'</picture></format><ui><picture>zzz9.9</picture></ui>",
                 "1234.5", "1.234,50 EUR", "1234,5"},
             {"en_US", "<decimal>1234567890.12</decimal>", "<format><picture/></format>",
                 "1234567890.12", "1,234,567,890.12", "1234567890.12"},
             {"de_DE", "<float>1234567890.12</float>", "", "1234567890.12", "1.234.567.890,12",
                 "1234567890,12"},
             {"en_US", "<decimal fracDigits='10'>0.1234567891</decimal>", "", "0.12345679",
                 "0.1234567891", "0.1234567891"},
             {"de_DE", "<decimal>12345678901234567.89</decimal>", "", "12345678901234568",
                 "12.345.678.901.234.567,89", "12345678901234567,89"},
             {"en_US", "<float>-98765432109876543210.5</float>",
                 "<format><picture>num{zzz,zzz,zzz,zzz,zzz,zzz,zz9.99}</picture></format>",
                 "-98765432109876543488", "-98,765,432,109,876,543,210.50",
                 "-98765432109876543210.5"},
             {"de_DE", "<decimal>12</decimal>",
                 "<format><picture>num{zz9.99%}</picture></format>"
                 "<ui><picture>num{zz9%}</picture></ui>",
                 "12", "1.200%", "1200%"},
             {"en_US", "<exData>a</exData>", "", "'a'", "a", "a"},
             {"en_US", "<decimal/>", "", "null", "", ""},
         }) {
        SCOPED_TRACE(std::string(c.locale) + c.content);
        const Design design(
            fieldWith(c.content, c.more, std::string("locale='") + c.locale + "'"), "3.6", locales);
        XFAFieldImpl& field = design.field();
        EXPECT_EQ(describe(field.getRawValue()), c.raw);
        EXPECT_EQ(field.getFormattedValue().view(), c.formatted);
        EXPECT_EQ(field.getEditValue().view(), c.edited);
        // From here on the round trip is tested: what the field shows is written back, first as
        // formatted and then as edited text, and the raw value must not move. A picture that
        // formats but can't read its own output fails here.
        field.setFormattedValue(c.formatted);
        EXPECT_EQ(field.getFormattedValue().view(), c.formatted);
        EXPECT_EQ(describe(field.getRawValue()), c.raw);
        field.setEditValue(c.edited);
        EXPECT_EQ(describe(field.getRawValue()), c.raw);
        // None of these reads and writes may log an error, not even for the field without a value.
        EXPECT_THAT(design.takeErrors(), IsEmpty());
    }
    // No value can be written by this one.
    const Design faulty(
        fieldWith("<decimal>7</decimal>", "<format><picture>num{zz9.99}0</picture></format>"));
    // Where the picture can't be used the raw text is shown, not an empty field.
    EXPECT_EQ(faulty.field().getFormattedValue(), "7");
    // A time without minutes or seconds is filled up with zeros before it is shown.
    for (const char* brief : {"08", "08:00"}) // as older files have it
        EXPECT_EQ(Design(fieldWith("<time>" + std::string(brief) + "</time>", "", "locale='de_DE'"))
                      .field()
                      .getFormattedValue(),
            "08:00:00");
}

TEST(XFAField, BadTextIsRefusedAsTheVersionHasIt)
{
    struct Case {
        const char *version, *content, *text, *raw;
        bool isLogged;
    };
    // "1,5" is no raw number, whatever a locale makes of the comma, so 3.6 keeps the 7 and logs an
    // error. In 2.8 a bad text gives null for a decimal and 0 for a float, and nothing is logged.
    // "123.4" has three digits before the point where two are allowed. "3.14159" is merely cut to
    // two places, which is no error. The text limit counts characters and not bytes: "äöüß" keeps
    // three.
    for (const Case& c : std::initializer_list<Case>{
             {"3.6", "<decimal>7</decimal>", "1,5", "7", true},
             {"2.8", "<decimal>7</decimal>", "x", "null", false},
             {"3.6", "<decimal leadDigits='2'>7</decimal>", "123.4", "7", true},
             {"3.6", "<decimal/>", "3.14159", "3.14", false},
             {"3.6", "<decimal/>", "9999999999999999999.995", "10000000000000000000", false},
             {"3.6", "<float>7</float>", "1e999", "7", true},
             {"2.8", "<float>7</float>", "x", "0", false},
             {"3.6", "<integer>7</integer>", "4294967297", "7", true},
             {"2.8", "<integer>7</integer>", "4294967297", "7", false},
             {"2.8", "<integer>7</integer>", "12x", "12", false},
             {"3.6", "<text maxChars='3'/>", "äöüß", "'äöü'", false},
             {"3.6", "<text xsi:nil='true' xmlns:xsi='http://www.w3.org/2001/XMLSchema-instance'/>",
                 "a", "'a'", false},
         }) {
        SCOPED_TRACE(std::string(c.version) + c.content + c.text);
        const Design design(fieldWith(c.content), c.version);
        design.field().setRawValue(c.text);
        EXPECT_EQ(describe(design.field().getRawValue()), c.raw);
        // The flag is compared as a number: exactly one error where one is expected, otherwise
        // none.
        EXPECT_EQ(design.takeErrors().size(), c.isLogged);
    }
    // This value is loaded, not written. 3.6 keeps the third decimal place of a loaded number,
    // while 2.8 rounds it to two.
    for (const auto& [version, raw] : {std::pair{"3.6", "1.239"}, {"2.8", "1.24"}})
        EXPECT_EQ(
            describe(Design(fieldWith("<decimal>1.239</decimal>"), version).field().getRawValue()),
            raw);
    // A shape can't hold a value at all, so this is raised to the caller and not just logged.
    EXPECT_EQ(errorOf([] { Design(fieldWith("<line/>")).field().setRawValue("a"); }),
        XFAError::notApplicable);

    // With -1 the number of decimal places has no limit, so the third one of 2.125 survives.
    const Design free(fieldWith("<decimal fracDigits='-1'>1</decimal>"));
    free.at("f.value.decimal").setScriptProperty("value", 2.125);
    EXPECT_EQ(free.field().getRawValueText(), "2.125");
}

TEST(XFAField, WritingChangesNoPrototypeAndNoOtherUser)
{
    // Neither field has anything of its own; all of it comes from one prototype. A write that went
    // astray would therefore show in the other field.
    const Design design("<field name='f' use='#p'/><field name='g' use='#p'/><proto><field id='p'>"
                        "<ui><choiceList open='multiSelect'/></ui><border><edge/></border>"
                        "<validate><message><text name='nullTest'>old</text></message></validate>"
                        "<value><exData>1</exData></value>"
        + twoLists + "</field></proto>");
    XFAFieldImpl &field = design.field(), &other = design.field("g");
    // Puts the items, four script properties and the colour of the fourth edge into one text. The
    // prototype has a single edge, so the last part shows what is taken for edges that aren't
    // written.
    const auto state = [](XFAFieldImpl& of) {
        std::string text = itemsOf(of);
        for (const char* name : {"rawValue", "borderColor", "fillColor", "mandatoryMessage"})
            text += describe(*of.getScriptProperty(name));
        return text
            + of.peekElement(XFATag::border)
                  ->peekElementOrDefault(XFATag::edge, 3)
                  ->peekElementOrDefault(XFATag::color)
                  ->getText(XFATag::value)
                  .c_str();
    };
    const std::string before = state(other);
    EXPECT_EQ(state(field), before);

    // Giving a stored text makes the field take its own copies of both lists before the item is
    // added.
    field.addItem("three", xqString("3"));
    field.setItemState(2, true);
    for (const char* name : {"borderColor", "fillColor", "mandatoryMessage"})
        field.setScriptProperty(name, "1,2,3");
    // The selection was 1 and is now 1 and 3, one to a line. The last colour has no quotes, as it
    // is read from the edge itself and follows the border colour.
    const std::string after = "one=1 =2 three=3 '1\n3''1,2,3''1,2,3''1,2,3'1,2,3";
    EXPECT_EQ(state(field), after);
    EXPECT_EQ(state(other), before);

    // The quote in the expected ending closes the property before it, so what is matched is the
    // edge's colour.
    field.setScriptProperty("borderColor", "4,5,6");
    EXPECT_THAT(state(field), testing::EndsWith("'4,5,6"));
    field.setScriptProperty("borderColor", "1,2,3");
    const Design again(Design::Packets{design.save()});
    EXPECT_EQ(itemsOf(again.field()), "one=1 =2 three=3 ");
    // The border colour has been set three times, and still one edge is saved: writing it again
    // must reuse what is there.
    EXPECT_EQ(again.at("f.border").countChildren("edge"_xa, XFABy::className), 1);
}

TEST(XFAField, ItemsArePairedAndFound)
{
    const Design design(fieldWith("<text>2</text>", "<ui><choiceList/></ui>" + twoLists));
    XFAFieldImpl& field = design.field();
    // The item for 2 shows nothing. A blank comes back, because an empty text would let the stored
    // 2 appear.
    EXPECT_EQ(field.getFormattedValue(), " ");
    EXPECT_EQ(field.getBoundItem("one"), "1");
    EXPECT_EQ(field.getSelectedIndex(), 1);
    EXPECT_FALSE(field.deleteItem(-1));
    // This item is the selected one, so deleting it has to take the value with it, which the next
    // line checks.
    EXPECT_TRUE(field.deleteItem(1));
    EXPECT_TRUE(field.getRawValue().isNull());
    // The same form under 2.8 has no such blank and shows the stored value.
    EXPECT_EQ(Design(fieldWith("<text>2</text>", "<ui><choiceList/></ui>" + twoLists), "2.8")
                  .field()
                  .getFormattedValue(),
        "2");

    struct Case {
        const char* list;
        std::int32_t columns;
        bool isWhole;
        const char* items;
    };
    // A comma behind a backslash belongs to the text. A row that is cut still adds its item,
    // stored as it is shown, though the result is false; three columns add nothing.
    for (const auto& [list, columns, isWhole, items] : std::initializer_list<Case>{
             {"a\\,b,c", 1, true, "a,b=a,b c=c "}, {"a,1,b,", 2, true, "a=1 b=b "},
             {"a,1,b", 2, false, "a=1 b=b "}, {"a,b,c", 3, false, ""}}) {
        const Design empty("<field name='f'/>");
        EXPECT_EQ(empty.field().setItems(list, columns), isWhole) << list;
        EXPECT_EQ(itemsOf(empty.field()), items);
        // After saving and loading, the pairs must be the same, which needs both the items and the
        // roles of the lists to be written.
        EXPECT_EQ(itemsOf(Design(Design::Packets{empty.save()}).field()), items);
    }

    // A long list is looked into by an index, which must follow every change.
    field.setItems("a,b,c,d,e,f,g,h,i,j,k");
    // Selects "k", the last of eleven. Deleting "a" moves it to 9 without the value being touched.
    field.setSelectedIndex(10);
    EXPECT_EQ(field.getSelectedIndex(), 10);
    field.deleteItem(0);
    EXPECT_EQ(field.getSelectedIndex(), 9);
    // Changes the third item behind the field's back. There are now two items with "k", and the
    // lower place counts.
    design.at("f.#items[0].#text[2]").setScriptProperty("value", "k");
    EXPECT_EQ(field.getSelectedIndex(), 2);
    // The third round adds a second "l" at 12, but the first one at 10 must still be found.
    for (const auto& [item, index] : {std::pair{"l", 10}, {"m", 11}, {"l", 10}}) {
        field.addItem(item);
        field.setRawValue(item);
        EXPECT_EQ(field.getSelectedIndex(), index);
    }
    XFANodeImpl& saved = design.at("f.#items[0]");
    // Puts a copy of the last item, "l", in front of the second, so the selected text is now found
    // at 1.
    saved.insertChild(*saved.getLastChild()->clone(XFADepth::deep), *saved.getChildAt(1));
    EXPECT_EQ(field.getSelectedIndex(), 1);

    // A second list that was only read is no list.
    const Design single("<field name='f'><items><text>a</text></items></field>");
    // Reading may bring a second list into being as a default. Adding an item afterwards must not
    // take it for a real one, or the saved form would have a save attribute.
    readEverything(single.field());
    single.field().addItem("b");
    EXPECT_EQ(itemsOf(single.field()), "a=a b=b ");
    EXPECT_THAT(single.save(), Not(HasSubstr("save=")));
}

TEST(XFAField, AGroupHasTheValueOfWhoIsOn)
{
    // Has a single item, the value for on. With none for off, a button that isn't on is null.
    const auto button
        = [](const std::string& name, const std::string& kind, const std::string& on) {
              return "<field name='" + name + "'><ui><checkButton/></ui><value><" + kind
                  + "/></value><items><text>" + on + "</text></items></field>";
          };
    const Design design("<exclGroup name='g'><caption/>" + button("a", "boolean", "1")
        + button("b", "integer", "2000") + "</exclGroup>");
    auto& group = design.at<XFAExclGroupImpl>("g");
    EXPECT_FALSE(group.getSelectedMember());
    // A text given to the group turns on the member whose item has it, whatever the kind of that
    // member's value.
    for (const auto& [text, member] : {std::pair{"1", "a"}, {"2000", "b"}}) {
        group.setScriptProperty("rawValue", text);
        EXPECT_EQ(group.getSelectedMember(), &design.at(std::string("g.") + member));
    }
    EXPECT_EQ(describe(*group.getScriptProperty("rawValue")), "2000");
    // Turning on b has turned off a, as a group has one member on at a time.
    EXPECT_TRUE(design.field("g.a").getRawValue().isNull());
    // A name that no member has turns the group off altogether.
    group.setSelectedMember("nobody");
    EXPECT_EQ(describe(group.getRawValue()), "null");
    // The group between the field and the subform is passed over.
    EXPECT_EQ(design.field("g.a").findParentSubform(), &design.at("$"));
}

TEST(XFAField, RichTextListsAndImagesAreStored)
{
    // The first field's name begins with a digit, and it is reached below by its class instead.
    // Its list for several choices comes from a prototype.
    const Design design("<proto><ui id='u'><choiceList open='multiSelect'/></ui></proto>"
                        "<field name='1st'><ui use='#u'/><value>"
                        "<exData contentType='text/xml'/></value></field>"
        + fieldWith("<exData>a<!-- and -->b</exData>")
        + "<field name='i'><value><image href='a.png'/></value></field>");
    // A line break separates two values, and they must still be two after saving and loading.
    design.field("#field").setRawValue("x\ny");
    EXPECT_THAT(
        Design(Design::Packets{design.save()}).at<XFAExDataImpl>("#field.value.exData").getValues(),
        ElementsAre("x", "y"));

    auto& rich = design.at<XFAExDataImpl>("f.value.exData");
    const auto load = [&](const std::string& xml) {
        xqFixedMemoryStreamFile stream(xml);
        rich.loadXML(stream, false);
    };
    // Markup that breaks off is refused with an error, and the next line checks that the old
    // content is still whole.
    EXPECT_NE(errorOf([&] { load("<body"); }), 0);
    EXPECT_EQ(rich.getValue(), "ab");
    load(std::string("<body xmlns='") + XFANamespace::xhtml + "'><p>new</p></body>");
    EXPECT_EQ(design.field().getRawValueText(), "new");
    // Paragraphs and list items, nested ones included, get a line each; the blanks between the
    // items add nothing.
    load(std::string("<body xmlns='") + XFANamespace::xhtml
        + "'><p>a</p><ul> <li>b</li> "
          "<li><p>c</p></li><li>d<ol><li>e</li></ol></li></ul><p>f</p></body>");
    EXPECT_EQ(design.field().getRawValueText(), "a\nb\nc\nd\ne\nf");
    load(std::string("<body xmlns='") + XFANamespace::xhtml + "'><p>new</p></body>");
    // The value as text drops the markup, but asked for as XML it has to keep the paragraph.
    EXPECT_THAT(rich.getValueText({.asXML = true}).c_str(), HasSubstr("<p>new</p>"));
    // A plain text written over rich content must change the content type too, or the text would
    // be taken for markup.
    design.field().setRawValue("plain");
    EXPECT_EQ(rich.getText(XFATag::contentType), "text/plain");
    // Well-formed XML with a root that isn't wanted is logged and not raised, unlike the broken
    // text above.
    load("<other/>");
    EXPECT_THAT(design.takeErrors(), ElementsAre(XFAError::elementCannotHold));

    auto& image = design.at<XFAImageImpl>("i.value.image");
    // An image that is only linked has its address as the field's value.
    EXPECT_EQ(design.field("i").getRawValueText(), "a.png");
    image.setImageData(std::string(100, 'x'), "image/png");
    // The value is now the image data written as text, which takes more room than the 100 bytes
    // put in.
    EXPECT_EQ(design.field("i").getRawValueText().length(), 137);
    // A new link replaces the embedded data, so the image's own value is empty again.
    image.setText("b.png", XFATag::href);
    EXPECT_EQ(image.getValue(), "");
}

TEST(XFAField, OlderFormsKeepTheirWays)
{
    const auto raw = [](const Design& design) { return describe(design.field().getRawValue()); };
    const auto rich = fieldWith(std::string("<exData contentType='text/html'><body xmlns='")
        + XFANamespace::xhtml + "'><p> a </p></body></exData>");
    const auto group = [](const std::string& members) {
        return "<exclGroup name='g'>" + members + "</exclGroup>";
    };
    struct Case {
        std::string content;
        std::function<std::string(const Design&)> observe;
        std::array<std::string, 3> seen; // in 2.1, 2.8 and 3.6
    };
    // A fresh form is built for each version, since some of these observers write. An invalid
    // boolean or integer reads as False or 0 in older forms, but as its own text in 3.6. A second
    // choice is added to plain content only in 3.6.
    for (const Case& c : std::initializer_list<Case>{
             {rich, raw, {"' a '", "'a'", "'a'"}},
             {rich,
                 [](const Design& design) {
                     // Asks the content and not the field. In 2.8 the two differ: the content
                     // keeps the blanks around "a", the field drops them.
                     return describe(*design.at("f.value.exData").getScriptProperty("value"));
                 },
                 {"' a '", "' a '", "'a'"}},
             {fieldWith("<boolean>2</boolean>"), raw, {"False", "False", "'2'"}},
             {fieldWith("<integer>x</integer>"), raw, {"0", "0", "'x'"}},
             {group(fieldWith("<integer>5</integer>")),
                 [](const Design& design) {
                     // A group gives its member's number as a string before 3.6, and as a number
                     // from there.
                     return describe(*design.at("g").getScriptProperty("rawValue"));
                 },
                 {"'5'", "'5'", "5"}},
             {fieldWith("<exData>1</exData>", twoLists),
                 [&](const Design& design) {
                     design.field().setItemState(1, true);
                     return raw(design);
                 },
                 {"'1'", "'1'", "'1\n2'"}},
             {fieldWith("<float>7</float>"),
                 [&](const Design& design) {
                     // Infinity is no value for a float: older forms quietly take 0, while 3.6
                     // raises an error and keeps the 7.
                     const auto error = errorOf(
                         [&] { design.at("f.value.float").setScriptProperty("value", HUGE_VAL); });
                     return raw(design) + (error ? " refused" : "");
                 },
                 {"0", "0", "7 refused"}},
             {std::string("<field name='f'><ui><exObject classId='") + xfaSWFPlayerClassId
                     + "'/></ui></field>",
                 [](const Design& design) { return describe(design.field().isWidthGrowable()); },
                 {"False", "False", "True"}},
             {"<border><edge/></border>",
                 [](const Design& design) {
                     // Counted from zero this is a fifth edge, one more than a border has sides,
                     // and only 2.1 makes it.
                     return describe(bool(design.at("border").createChildNode(
                         XFATag::edge, 4, XFANodeImpl::Attach::no)));
                 },
                 {"True", "False", "False"}},
         })
        for (std::size_t i = 0; const char* version : {"2.1", "2.8", "3.6"})
            EXPECT_EQ(c.observe(Design(c.content, version)), c.seen[i++]) << version << c.content;
}
