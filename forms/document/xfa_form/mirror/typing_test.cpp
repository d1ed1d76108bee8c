/*
 * Types, pastes, clicks and picks days in the fields of small XFA forms and checks what ends up in
 * the form's data. Each test opens a form from template markup, focuses a field, sends keys or
 * uses the calendar and leaves the field; only leaving it normally stores the entry, after which
 * inForm reads it. The fixture offers these steps and builds the markup for date fields. Stored
 * numbers have a point and no grouping, and stored dates are written year first, whatever the
 * field's locale or picture. Rows of a table often work on the same field, so their order counts.
 */
#include "forms/document/xfa_form/testing.h"
#include "forms/engine/locale/lc_date.h"
#include "pellumo/api/keys.h"
#include "pellumo/ui/hands.h"
#include "pellumo/view/input.h"
#include "pellumo/view/selection.h"
#include "pellumo/view/undo.h"
#include "system/pasteboard.h"

#include <ctime>
#include <gmock/gmock.h>

using namespace testing;
using pellumo::view::pressKey;

namespace {

// Keys and clicks in the fields of a form, as a person uses them.
class XFATyping : public StaticXFATest {
protected:
    PageView pageView() { return PeluView.getPageView(view); }
    // A failed assertion ends only this helper, not the test that calls it.
    void enter(const std::string& name)
    {
        ASSERT_TRUE(context);
        ASSERT_TRUE(
            PeluView.setFocusAnnot(pageView(), field(name).getWidget(0)->getAnnot(), nullptr));
    }
    // Lets pending work finish while the field still has the focus; taking the focus away then
    // stores the entry.
    void leave()
    {
        pellumo::view::runIdle();
        PeluView.clearFocusAnnot(pageView());
    }
    // Deletes nothing first: what is typed right after entering a field replaces its content.
    // Tests that want to edit the old text, or to delete it by keys, go to its end before.
    std::string typed(const std::string& name, std::u16string_view keys)
    {
        enter(name);
        pellumo::view::typeText(pageView(), keys);
        leave();
        return inForm(name);
    }

    // The start tag is left open, so rest has to bring the closing bracket, with further
    // attributes before it if needed.
    static std::string dateField(
        const std::string& name, const std::string& rest = {}, const std::string& value = "<date/>")
    {
        return "<field name='" + name + "' " + rest + "<value>" + value + "</value></field>";
    }
    // Only a ui element gets a date edit beside its picture; for a format the picture stands
    // alone, which is why tests of numbers can use this, too.
    static std::string picture(const std::string& property, const std::string& pattern)
    {
        return "<" + property + ">" + (property == "ui" ? "<dateTimeEdit/>" : "") + "<picture>"
            + pattern + "</picture></" + property + ">";
    }
    void openCalendar(const std::string& name)
    {
        enter(name);
        pressKey(pageView(), downKey);
    }
    // Gives "none" instead of an old day when the calendar isn't open.
    static std::string shownDay()
    {
        auto& calendar = pellumo::ui::findControl("Calendar");
        return calendar.isShown() ? calendar.value() : "none";
    }
    static bool hasCalendar()
    {
        return pellumo::ui::describeWindows().find("\tcalendar\t") != std::string::npos;
    }
};

// Begins with the bracket that closes the field's start tag, so attributes such as a locale can be
// put in front of it.
const std::string dateEdit = "><ui><dateTimeEdit/></ui>";

}

// Keys that don't fit are dropped one by one while the rest is kept. The last check relies on
// this: of 12.345 the 5 is refused, and three backspaces turn 12.34 into 12. Had the 5 been taken,
// the point would still be there.
TEST_F(XFATyping, NumericFieldsTakeNumbersAlone)
{
    const auto number
        = [](const std::string& name, const std::string& value, const std::string& format = {}) {
              return "<field name='" + name + "'><ui><numericEdit/></ui><value>" + value
                  + "</value>" + format + "</field>";
          };
    openXFA(number("count", "<integer/>") + number("price", "<decimal leadDigits='4'/>")
        + number(
            "rate", "<decimal>1080</decimal>", "<format><picture>num{$z,zz9.99}</picture></format>")
        + "<subform name='de' locale='de_DE'>" + number("preis", "<decimal/>")
        + number("summe", "<decimal/>") + number("teil", "<decimal/>") + "</subform>");
    EXPECT_EQ(typed("count", u"-123"), "-123");
    // Four digits may stand before the point and two after it, so the 5 and the 8 are dropped:
    // 1234.67.
    EXPECT_EQ(typed("price", u"12345.678"), "1234.67");
    // In German the point groups and the comma begins the decimals.
    EXPECT_EQ(typed("de[0].summe", u"1.234,56"), "1234.56");
    EXPECT_EQ(typed("de[0].teil", u"0.123"), "0.12");
    // A part of what the field shows can be changed.
    EXPECT_EQ(typed("rate",
                  u"\x04\x08\x08"
                  u"50"),
        "1080.5");
    // A number can always be taken back.
    EXPECT_EQ(typed("price",
                  u"\x04\x08\x08\x08\x08\x08\x08\x08\x08"
                  u"12.345\x08\x08\x08"),
        "12");
}

// Unlike a digit too many, a wrong separator mustn't just be dropped: 1234.56 in the whole number
// would become 123456. Each entry has to leave the former 7 in place.
TEST_F(XFATyping, ASeparatorThatDoesNotBelongThereRefusesTheWholeNumber)
{
    const std::string fields
        = "<field name='sum'><ui><numericEdit/></ui><value><decimal>7</decimal>"
          "</value></field><field name='count'><ui><numericEdit/></ui><value>"
          "<integer>7</integer></value></field>";
    // The same fields stand in both subforms, so only the locale decides how an entry is read.
    openXFA("<subform name='de' locale='de_DE'>" + fields + "</subform>"
        + "<subform name='en' locale='en_US'>" + fields + "</subform>");
    for (const auto& [name, keys] :
        std::initializer_list<std::pair<std::string, std::u16string>>{{"en[0].sum", u"0,5"},
            {"en[0].sum", u"1.234,56"}, {"en[0].sum", u"(5)"}, {"en[0].sum", u"5-"},
            {"en[0].count", u"1234.56"}, {"de[0].count", u"2,75"}, {"de[0].sum", u"1.2,5"}}) {
        enter(name);
        pressKey(pageView(), endKey);
        pellumo::view::typeText(pageView(), u"\x08" + keys);
        leave();
        EXPECT_EQ(inForm(name), "7") << name;
    }
}

TEST_F(XFATyping, APercentSignCountsWhereTheFieldShowsOne)
{
    // Four decimals are allowed because 12.5% is stored as 0.125, which two would cut off.
    openXFA("<field name='rate'><ui><numericEdit/></ui><value><decimal fracDigits='4'/></value>"
            "<format><picture>num{zz9.9%}</picture></format></field>");
    // The sign divides by a hundred; without it 5 stays 5, although the field shows percentages.
    for (const auto& [keys, stored] : std::initializer_list<std::pair<std::u16string, std::string>>{
             {u"5%", "0.05"}, {u"12.5%", "0.125"}, {u"5", "5"}}) {
        enter("rate");
        pressKey(pageView(), endKey);
        pellumo::view::typeText(pageView(), std::u16string(9, backspaceKey) + keys);
        leave();
        EXPECT_EQ(inForm("rate"), stored);
    }
}

TEST_F(XFATyping, NumbersNeedNotBeWrittenAsTheirPictureAsks)
{
    const std::string edit = "num{z,zzz,zz9.99}";
    const auto amount = [](const std::string& name, const std::string& ui) {
        return "<field name='" + name + "'><ui><numericEdit/><picture>" + ui
            + "</picture></ui><value><decimal/></value></field>";
    };
    const std::string fields = amount("sum", edit) + amount("price", "num.currency{}");
    openXFA("<subform name='de' locale='de_DE'>" + fields + "</subform>"
        + "<subform name='fr' locale='fr_FR'>" + fields + "</subform>"
        + "<subform name='en' locale='en_US'>" + fields + "</subform>");
    // In German, 1.500 has three digits after the point and is read as 1500, while 12.5 has one,
    // which can't be a group, and is read as 12.5. French accepts the euro sign in place of the
    // comma, and a dash for no cents.
    for (const auto& [name, keys, stored] :
        std::initializer_list<std::tuple<std::string, std::u16string, std::string>>{
            {"de[0].sum", u"1.500", "1500"},
            {"de[0].sum", u"12,5", "12.5"},
            {"de[0].sum", u"1.500,5", "1500.5"},
            {"de[0].sum", u"12.5", "12.5"},
            {"de[0].price", u"7", "7"},
            {"fr[0].sum", u"0,5", "0.5"},
            {"fr[0].sum", u"1.250,-", "1250"},
            {"fr[0].price", u"12\u20AC50", "12.5"},
            {"en[0].sum", u"1,500", "1500"},
            {"en[0].sum", u"1,500.5", "1500.5"},
            {"en[0].price", u"12.50", "12.5"},
        }) {
        enter(name);
        pressKey(pageView(), endKey);
        // More backspaces than the field has characters, so that nothing of the previous row is
        // left.
        pellumo::view::typeText(pageView(), std::u16string(12, backspaceKey) + keys);
        leave();
        EXPECT_EQ(inForm(name), stored) << name;
    }
}

TEST_F(XFATyping, AFieldThatShowsWholeNumbersTakesNoOthers)
{
    const std::string whole = picture("format", "num{zzz,zz9}");
    // The value itself may have four decimals, so it is the pictures alone that can refuse 2.5.
    const auto amount = [](const std::string& name, const std::string& pictures) {
        return "<field name='" + name + "'>" + pictures + "<value><decimal fracDigits='4'>7"
            + "</decimal></value></field>";
    };
    openXFA(amount("shown", "<ui><numericEdit/></ui>" + whole)
        + amount("both", "<ui><numericEdit/><picture>num{zzz,zz9}</picture></ui>" + whole)
        + amount("edited", "<ui><numericEdit/><picture>num{zz9.99}</picture></ui>" + whole)
        + amount("tax", "<ui><numericEdit/></ui>" + picture("format", "num{zz9%}")));
    // 2.5 is refused and leaves 7, but 1,250.0 is a whole number in spite of its point. A picture
    // for editing that has decimals goes before the one for display. The percentage 5.5% is taken
    // although its picture shows no decimals, and is stored as 0.055.
    for (const auto& [name, keys, stored] :
        std::initializer_list<std::tuple<const char*, std::u16string, const char*>>{
            {"shown", u"2.5", "7"}, {"shown", u"1,250.0", "1250"}, {"both", u"2.5", "7"},
            {"edited", u"2.5", "2.5"}, {"tax", u"5.5%", "0.055"}}) {
        enter(name);
        pressKey(pageView(), endKey);
        pellumo::view::typeText(pageView(), std::u16string(12, backspaceKey) + keys);
        leave();
        EXPECT_EQ(inForm(name), stored) << name;
    }
}

TEST_F(XFATyping, EachLanguageHasItsNumbersAndDates)
{
    openXFA(typedFields());
    for (const auto& [locale, name, keys, stored] : typedEntries) {
        const std::string field = std::string{locale} + "[0]." + name;
        enter(field);
        pressKey(pageView(), endKey);
        // The field is emptied in a visit of its own, so that an entry which is refused can't pass
        // with the value that an earlier row has left.
        pellumo::view::typeText(pageView(), std::u16string(20, backspaceKey));
        leave();
        EXPECT_EQ(typed(field, keys), stored) << field << ' ' << stored;
    }
}

TEST_F(XFATyping, BlanksAroundAPastedCellArePartOfTextsAlone)
{
    const std::string items
        = "<items><text>Green</text></items><items save='1'><text>g</text></items>";
    openXFA("<field name='sum'><ui><numericEdit/></ui><value><decimal/></value></field>"
        + dateField("day", dateEdit) + "<field name='name'><ui><textEdit/></ui></field>"
        + "<field name='colour'><ui><choiceList textEntry='1'/></ui>" + items + "</field>");
    // The second row expects the 12.5 that the first has stored. If the line break between two
    // cells were just dropped, 12500 would come out. The choice list finds its item in spite of
    // the blank and stores the item's saved value, g, while the plain text keeps its blank.
    for (const auto& [name, cell, stored] :
        std::initializer_list<std::tuple<const char*, const char*, const char*>>{
            {"sum", " 12.50\t\r\n", "12.5"}, {"sum", "12\n500", "12.5"},
            {"day", "1/5/2024 ", "2024-01-05"}, {"name", " Smith", " Smith"},
            {"colour", "Green ", "g"}}) {
        os::generalPasteboard().clear();
        os::generalPasteboard().put(os::stringFlavour, cell);
        enter(name);
        EXPECT_TRUE(pellumo::view::perform(view, pellumo::view::EditCommand::paste));
        leave();
        EXPECT_EQ(inForm(name), stored);
    }
}

TEST_F(XFATyping, ScriptsHearOfWhatIsUndoneAndCantAlterIt)
{
    openXFA("<field name='text'><ui><textEdit/></ui><event activity='change'>"
        + script("console.println(xfa.event.newText); xfa.event.change = 'x'")
        + "</event></field>");
    enter("text");
    pellumo::view::typeText(pageView(), u"a");
    // Forgets what the script printed while the letter was typed; only undoing and redoing are
    // looked at.
    console.clear();
    pellumo::view::takeStep(view, pellumo::view::UndoWay::undo);
    pellumo::view::takeStep(view, pellumo::view::UndoWay::redo);
    // The script has turned the typed a into x. Undoing announces the empty text and redoing the
    // x; if the script could still alter these steps, undoing would put in another x.
    EXPECT_THAT(console, ElementsAre("", "x"));
    leave();
    EXPECT_EQ(inForm("text"), "x");
}

// The days follow each other on purpose: 2031-01-05 and 1931-01-05 look the same in the field with
// a two-digit year, yet the second pick has to change the data.
TEST_F(XFATyping, APickedDayIsStored)
{
    openXFA(dateField("plain", dateEdit)
        + dateField("shown", dateEdit + picture("format", "date{D MMMM YYYY}"))
        + dateField("edited", ">" + picture("ui", "date{DD.MM.YY}"))
        + dateField("german", "locale='de_DE'" + dateEdit)
        + dateField("thai", "locale='th_TH_TH'" + dateEdit)
        + dateField("moment", dateEdit, "<dateTime>2020-02-03T10:20:30</dateTime>"));
    for (const std::string name : {"plain", "shown", "edited", "german", "thai", "moment"})
        for (const std::string day :
            {"2031-01-05", "1931-01-05", "2031-01-06", "2024-02-29", "1999-12-31"}) {
            openCalendar(name);
            ASSERT_TRUE(hasCalendar()) << name;
            pellumo::ui::setItem("Calendar", day);
            EXPECT_FALSE(hasCalendar());
            leave();
            // Picking a day replaces the date alone; the time that was there remains.
            EXPECT_EQ(inForm(name), name == "moment" ? day + "T10:20:30" : day) << name;
            openCalendar(name);
            // Opening the calendar again shows whether the field still knows the century, which
            // its text may not tell.
            EXPECT_EQ(shownDay(), day) << name;
            leave();
        }
}

TEST_F(XFATyping, AYearMayBeWrittenInFull)
{
    // The fields have no locale or picture of their own; 3:04 PM is stored as 15:04:00.
    openXFA(dateField("day", dateEdit) + dateField("moment", dateEdit, "<dateTime/>"));
    EXPECT_EQ(typed("day", u"1/5/2031"), "2031-01-05");
    EXPECT_EQ(typed("moment", u"1/5/2031 3:04 PM"), "2031-01-05T15:04:00");
    EXPECT_EQ(typed("day", u"5.1.2031"), "2031-01-05"); // the day comes first between points
}

TEST_F(XFATyping, ACorrectedDateStaysInItsCenturyWhileItsYearIsTheSame)
{
    const std::string born = "<date>1929-12-31</date>";
    openXFA(dateField("edited", ">" + picture("ui", "date{MM/DD/YY}"), born)
        + dateField("shown", dateEdit + picture("format", "date{DD.MM.YY}"), born)
        + dateField("joined", ">" + picture("ui", "date{MMDDYY}"), born)
        + dateField("full", ">" + picture("format", "date{MM/DD/YYYY}"), born));
    // The first three rows build on each other. 29 is the year that is stored, so it stays 1929;
    // 2029 is written in full and taken as it is; 28 then differs from the stored year and becomes
    // 2028. In the last field, which shows four digits, 29 isn't the year as shown and becomes
    // 2029.
    for (const auto& [name, keys, stored] :
        std::initializer_list<std::tuple<std::string, std::u16string, std::string>>{
            {"edited", u"12/30/29", "1929-12-30"}, {"edited", u"12/30/2029", "2029-12-30"},
            {"edited", u"12/29/28", "2028-12-29"}, {"shown", u"30.12.29", "1929-12-30"},
            {"joined", u"102029", "1929-10-20"}, {"full", u"12/31/29", "2029-12-31"}}) {
        enter(name);
        pressKey(pageView(), endKey);
        pellumo::view::typeText(pageView(), std::u16string(12, backspaceKey) + keys);
        leave();
        EXPECT_EQ(inForm(name), stored);
    }
}

TEST_F(XFATyping, WhoMayMeanAYearToComeHearsWhichOneHeGot)
{
    openXFA(dateField("until", dateEdit)
        + dateField("short", ">" + picture("format", "date{MM/DD/YY}"))
        + dateField("born", dateEdit) + dateField("whole", dateEdit));
    // Reckoned from today, so that the year is still to come whenever the test runs: in 2025 it
    // gives 30, which is stored as 1930.
    const std::string year = std::to_string(LcDate::today().getYear() + 5).substr(2);
    const std::u16string keys = u"6/5/" + std::u16string(year.begin(), year.end());
    EXPECT_EQ(typed("until", keys), "19" + year + "-06-05");
    typed("short", keys);
    typed("born", u"6/5/75");
    typed("whole", u"6/5/1931");
    // The list must match exactly, so it also shows that 75 and the year written in full raise no
    // alert. The short field's message has the date with its whole year, since its own picture
    // would hide the century.
    EXPECT_THAT(alerts,
        ElementsAre(HasSubstr("until\" is Jun 5, 19" + year + " now"),
            HasSubstr("short\" is 19" + year + "-06-05 now")));
}

TEST_F(XFATyping, ADayMonthOrHourMayHaveOneDigit)
{
    openXFA(dateField("german", "locale='de_DE'" + dateEdit)
        + dateField("french", "locale='fr_FR'" + dateEdit)
        + dateField("first", "locale='fr_FR'" + dateEdit)
        + dateField("edited", ">" + picture("ui", "date{DD.MM.YYYY}"))
        + dateField("joined", ">" + picture("ui", "date{DDMMYYYY}"))
        + dateField("time", "locale='de_DE'" + dateEdit, "<time/>")
        + dateField("moment", ">" + picture("ui", "date{DD.MM.YYYY} time{HH:MM}"), "<dateTime/>"));
    // Missing zeros are no obstacle where separators part the numbers. Without them, 512024 can't
    // be divided with certainty for DDMMYYYY, and nothing is stored.
    EXPECT_EQ(typed("german", u"5.1.2024"), "2024-01-05");
    EXPECT_EQ(typed("french", u"5/1/2024"), "2024-01-05");
    EXPECT_EQ(typed("first", u"1er mars 2024"), "2024-03-01");
    EXPECT_EQ(typed("edited", u"5.1.2024"), "2024-01-05");
    EXPECT_EQ(typed("edited", u"5/1/2024"), "2024-01-05") << "in the order of the field";
    EXPECT_EQ(typed("joined", u"512024"), "") << "which day is it?";
    EXPECT_EQ(typed("time", u"9:05"), "09:05:00");
    // Digits and colon of full width, as East Asian keyboards write them, count like the plain
    // ones.
    EXPECT_EQ(typed("time", u"９：０５"), "09:05:00");
    EXPECT_EQ(typed("moment", u"5.1.2024 9:05"), "2024-01-05T09:05:00");
}

TEST_F(XFATyping, DatesAndTimesMayBeWrittenAsInOtherPrograms)
{
    openXFA(dateField("day", "locale='de_DE'" + dateEdit)
        + dateField("english", "locale='de_DE'" + dateEdit, "<time/>")
        + dateField("french", "locale='fr_FR'" + dateEdit, "<time/>"));
    // The entries have a shortened month with a no-break space behind it, an English time in a
    // German field, and the French h between hours and minutes.
    EXPECT_EQ(typed("day", u"1. Feb. 2024\u00A0"), "2024-02-01");
    EXPECT_EQ(typed("english", u"8:30PM"), "20:30:00");
    EXPECT_EQ(typed("french", u"20h30"), "20:30:00");
}

TEST_F(XFATyping, AnOpenCalendarHasTheKeys)
{
    openXFA(dateField("a", dateEdit, "<date>2024-02-28</date>")
        + dateField("time", dateEdit, "<time>10:00:00</time>")
        + dateField("fixed", "access='readOnly'" + dateEdit));
    openCalendar("a");
    // From February 28, 2024: right gives the 29th, down March 7, left March 6, up February 28,
    // page up January 28, and right January 29. The way leads over the leap day twice.
    for (const char16_t key :
        std::initializer_list<char16_t>{rightKey, downKey, leftKey, upKey, pageUpKey, rightKey})
        pressKey(pageView(), key);
    EXPECT_EQ(shownDay(), "2024-01-29");
    // Escape closes the calendar and drops the day it had reached.
    pressKey(pageView(), escapeKey);
    EXPECT_FALSE(hasCalendar());
    EXPECT_EQ(inForm("a"), "2024-02-28");

    // The field has kept the focus, so the down key opens the calendar again, on the stored day.
    pressKey(pageView(), downKey);
    pressKey(pageView(), rightKey);
    pressKey(pageView(), returnKey);
    pellumo::view::runIdle();
    EXPECT_EQ(inForm("a"), "2024-02-29") << "stored at once";
    // The field is being edited again, and what is typed replaces the day.
    pellumo::view::typeText(pageView(), u"2025-06-07");
    leave();
    EXPECT_EQ(inForm("a"), "2025-06-07");

    // A time has no day to pick, and a field that is read only can't take one, so the key opens
    // nothing in either.
    for (const std::string name : {"time", "fixed"}) {
        openCalendar(name);
        EXPECT_FALSE(hasCalendar()) << name;
        leave();
    }
}

TEST_F(XFATyping, TheButtonBesideADateOpensItsCalendar)
{
    openXFA(dateField("a", dateEdit));
    enter("a");
    const DeviceRect place = PeluView.getAnnotRect(pageView(), field("a").getWidget(0)->getAnnot());
    const auto click = [&] {
        // The button lies outside the field's rectangle, just right of its edge, at half its
        // height.
        pellumo::view::click(pageView(), place.right + 7, (place.top + place.bottom) / 2);
    };
    click();
    EXPECT_TRUE(hasCalendar());
    // A second click closes the calendar again. The third opens it only to show that leaving the
    // field closes it, too.
    click();
    EXPECT_FALSE(hasCalendar());
    click();
    leave();
    EXPECT_FALSE(hasCalendar());
    click();
    EXPECT_FALSE(hasCalendar()) << "the button has gone with the edit";
}

TEST_F(XFATyping, ScriptsMayRefuseAPickedDayOrEndItsEdit)
{
    openXFA(dateField("no",
                dateEdit + "<event activity='change'>"
                    + script("xfa.event.change = ''; xfa.event.cancelAction = true") + "</event>")
        + dateField("ends",
            dateEdit + "<event activity='change'>" + script("xfa.host.setFocus('form.other')")
                + "</event>")
        + "<field name='other'><ui><textEdit/></ui></field>"
        + dateField("closes",
            dateEdit + "<event activity='exit'>" + script("xfa.host.setFocus('form.other')")
                + "</event>"));
    // The first script cancels the change, so nothing is stored. The other two move the focus
    // while the day is being entered or the field is left, and the picked day has to survive that.
    for (const std::string name : {"no", "ends", "closes"}) {
        openCalendar(name);
        pellumo::ui::setItem("Calendar", "2031-01-05");
        leave();
        EXPECT_EQ(inForm(name), name == "no" ? "" : "2031-01-05");
    }
}

TEST_F(XFATyping, ATextEndsWhereTheFormSays)
{
    // The fourth key and those after it are dropped; the first three stay.
    openXFA("<field name='short'><ui><textEdit/></ui><value><text maxChars='3'/></value></field>");
    EXPECT_EQ(typed("short", u"abcdef"), "abc");
}
