/*
 * Opens small live forms made of choice fields, sends them clicks and key presses, and compares
 * what the form then stores with what the fields' scripts have printed. The helpers of the fixture
 * write the XML of the fields, openLive lays it out, and inForm reads a value back. Script output
 * gathers in the console until takeLog empties it, so each check covers what has happened since
 * the last one. Most tests end the edit with leave before they look, as a plain list stores its
 * choice only then. The place of a drop-down list is tested without a form.
 */
#include "forms/document/xfa_form/editors/drop_down.h"
#include "forms/document/xfa_form/editors/testing.h"
#include "pellumo/api/keys.h"
#include "pellumo/ui/document_windows.h"

namespace {

// A string rather than a character, so that presses can be joined with + to letters and to a
// closing return.
const std::u16string down{downKey};

class XFALists : public XFAEditingTest {
protected:
    // So far from the widget's top left corner.
    void clickAt(const std::string& name, int x, int y, std::int16_t modifiers = 0)
    {
        // Scrolling comes first, since the rectangle is in device coordinates and would be out of
        // date if the page moved afterwards.
        manager()->scrollIntoView(place(name));
        const DeviceRect rect = manager()->getDisplay().getNodeDeviceRect(*place(name), true);
        pellumo::view::click(pageView(), rect.left + x, rect.top + y, modifiers);
    }
    void press(std::u16string_view pressed, std::int16_t modifiers = 0)
    {
        // Every character becomes a key press of its own, so arrows, letters and return can share
        // one string.
        for (const char16_t one : pressed)
            key(one, modifiers);
    }
    std::string takeLog()
    {
        // The exchange leaves the console empty for the next call. Two lines a and b give "a; b;
        // ", and no output gives an empty string.
        std::string log;
        for (const std::string& line : std::exchange(console, {}))
            log += line + "; ";
        return log;
    }

    static std::string event(const std::string& activity, const std::string& text)
    {
        return "<event activity='" + activity + "'>" + script(text) + "</event>";
    }
    static std::string items(const std::vector<std::string>& texts, const std::string& rest = {})
    {
        std::string list = "<items " + rest + ">";
        for (const std::string& text : texts)
            list += "<text>" + text + "</text>";
        return list + "</items>";
    }
    static std::string list(const std::string& name, const std::string& choices,
        const std::string& rest, const std::string& value = {})
    {
        // The tests name "open=" only for list boxes, which need the height to show several rows;
        // drop-down lists get the height of one line.
        const bool isBox = choices.find("open=") != std::string::npos;
        return "<field name='" + name + "' w='3in' h='" + (isBox ? "0.8in" : "0.3in")
            + "'><ui><choiceList " + choices + "/></ui><font typeface='Liberation Sans'/>" + rest
            + (value.empty() ? "" : "<value><text>" + value + "</text></value>") + "</field>";
    }
};

// newText is the text shown, not the value saved for it. As the tests expect it, prevText is the
// stored value in a list box (b) but the shown text in a drop-down list (Red).
const std::string logsChange = "console.println(xfa.event.prevText + '>' + xfa.event.newText)";

}

TEST_F(XFALists, AListBoxStoresWhatIsSelectedWhenItIsLeft)
{
    // The first items are shown and those with save='1' are stored, pair by pair, so the value b
    // means Banana.
    openLive(list("fruit", "open='always'",
        items({"Apple", "Banana", "Cherry"}) + items({"a", "b", "c"}, "save='1'")
            + event("change", logsChange)
            + event("exit", "console.println('exit ' + this.rawValue)"),
        "b"));
    // Rows are some 12 pixels high: 5 hits the first, 18 the second and 30 the third. Banana is
    // selected already, so no change event comes.
    clickAt("fruit", 10, 18); // what is selected already
    EXPECT_EQ(takeLog(), "");
    clickAt("fruit", 10, 5);
    EXPECT_EQ(takeLog(), "b>Apple; ");
    // The click has changed the selection only; the form keeps b until the list is left.
    EXPECT_EQ(inForm("fruit"), "b");
    // Down goes from Apple to Banana, and the letter goes on to Cherry. Both events still give b
    // as the former value, while the exit script finds c stored already.
    press(down + u'c');
    leave();
    EXPECT_EQ(takeLog(), "b>Banana; b>Cherry; exit c; ");
    EXPECT_EQ(inForm("fruit"), "c");
}

TEST_F(XFALists, SeveralEntriesAreStoredInTheOrderOfTheirSelection)
{
    openLive(list("many", "open='multiSelect'", items({"One", "Two", "Three"})));
    // The third row is clicked first and the first one added with the command key, so Three comes
    // before One, joined by a line break.
    clickAt("many", 10, 30);
    clickAt("many", 10, 5, commandKey);
    leave();
    EXPECT_EQ(inForm("many"), "Three\nOne");
}

TEST_F(XFALists, ADropDownListStoresTheEntryThatWasPicked)
{
    // Same stands there twice with different saved values, so the result shows whether the entry
    // itself was stored or merely the first one with its text.
    openLive(
        list("colour", "",
            items({"Red", "Same", "Same", "Blue"}) + items({"r", "1", "2", "b"}, "save='1'")
                + event("preOpen", "console.println('preOpen')")
                + event("postOpen", "console.println('postOpen')") + event("change", logsChange),
            "r")
        + list("size", "commitOn='select'", items({"Small", "Large"})));
    click("colour");
    press(down);
    EXPECT_EQ(takeLog(), "preOpen; postOpen; ");
    // The list is open since the last press. From Red these two reach the second Same, which
    // return picks; the single change event shows that moving through the open list fires none.
    press(down + down + u'\r');
    EXPECT_EQ(takeLog(), "Red>Same; ");
    EXPECT_EQ(inForm("colour"), "2");

    click("size", 0.99); // its button
    // The height of the field and 4 pixels more, counted from its top, which is just inside the
    // first row of the open list. Another 14 pixels reach the second row, Large.
    const int below = 4 + manager()->getDisplay().getNodeDeviceRect(*place("size"), true).bottom
        - manager()->getDisplay().getNodeDeviceRect(*place("size"), true).top;
    clickAt("size", 10, below + 14);
    // With commitOn='select' the pick itself stores the value and ends the edit, so there is no
    // call of leave here.
    EXPECT_EQ(inForm("size"), "Large");
    EXPECT_EQ(manager()->getActiveEditor(), nullptr);
}

TEST_F(XFALists, AClickPicksWhatIsUnderItHoweverTheFieldIsTurned)
{
    // The list opens away from the field's own lower edge, which points down, right, up or left as
    // the field turns. The offsets count from the field's own lower left corner: 30 pixels
    // outwards to the third row, and 10 along it.
    const int third = 30; // so far from the field
    for (const auto& [degrees, x, y] : std::initializer_list<std::tuple<int, int, int>>{
             {0, 10, third}, {90, third, -10}, {180, -10, -third}, {270, -third, 10}}) {
        std::string field = list("turned", "", items({"One", "Two", "Three", "Four"}));
        // x and y count only in a positioned subform, hence the one around the field; the root
        // subform lays its content out from top to bottom.
        field.insert(
            field.find(" w="), " x='2in' y='1.2in' rotate='" + std::to_string(degrees) + "'");
        openLive("<subform layout='position'>" + field + "</subform>");
        click("turned");
        press(down);
        const DeviceRect rect = manager()->getDisplay().getNodeDeviceRect(*place("turned"), true);
        pellumo::view::click(pageView(),
            x + (degrees == 90 || degrees == 180 ? rect.right : rect.left),
            y + (degrees == 0 || degrees == 90 ? rect.bottom : rect.top));
        leave();
        EXPECT_EQ(inForm("turned"), "Three") << degrees;
    }
}

TEST_F(XFALists, EntriesThatAreTooLongAreShownUnderThePointer)
{
    const std::string tooLong = "An entry that goes on and on until it has left the list behind it";
    openLive(list("box", "open='always'", items({tooLong, "Short"})));
    key(tabKey);
    const DeviceRect rect = manager()->getDisplay().getNodeDeviceRect(*place("box"), true);
    // The pointer is over the first row at 5, whose text is cut off, and over the second at 17,
    // where the text fits and the tooltip has to be gone.
    for (const auto& [y, shown] : {std::pair{5, tooLong}, {17, std::string()}}) {
        pellumo::view::postInput(
            pageView(), {pellumo::view::InputEvent::move, rect.left + 10, rect.top + y});
        pellumo::view::runInput();
        EXPECT_EQ(pellumo::ui::shownTooltip(), shown);
    }
}

TEST_F(XFALists, WhoeverTypesIsShownTheEntriesThatBeginSo)
{
    openLive(list("land", "textEntry='1'",
        items({"Canada", "Cameroon", "Chad"}) + items({"1", "2", "3"}, "save='1'")));
    click("land");
    // Ca begins both Canada and Cameroon; the second press of down reaches Cameroon, which is
    // stored as 2.
    press(down + u"Ca" + down + down + u'\r');
    EXPECT_EQ(inForm("land"), "2");
    click("land");
    // This selects the text before the caret, so that what is typed replaces it. Cuba is no entry,
    // and is stored as it was typed.
    key(homeKey, shiftKey);
    press(u"Cuba\r");
    EXPECT_EQ(inForm("land"), "Cuba");
}

TEST_F(XFALists, ScriptsMayFillAListAsItOpensOrKeepItClosed)
{
    openLive(list("filled", "",
                 items({"Old"}) + event("preOpen", "this.clearItems(); this.addItem('New', 'n')"))
        + list("closed", "",
            items({"One", "Two"})
                + event("preOpen", "xfa.event.cancelAction = true; console.println('asked')")));
    // The first press opens the list, whose script replaces Old by New; the second reaches New,
    // and return stores its saved value n.
    click("filled");
    press(down + down + u'\r');
    EXPECT_EQ(inForm("filled"), "n");
    click("closed");
    // The script keeps the list closed. Two presses of down pick nothing yet and three pick One,
    // and the script has run just once in each of the two rounds.
    press(down + down + u'\r');
    EXPECT_EQ(inForm("closed"), "");
    click("closed");
    press(down + down + down + u'\r');
    EXPECT_EQ(inForm("closed"), "One");
    EXPECT_EQ(takeLog(), "asked; asked; ");
}

TEST_F(XFALists, ScriptsMayEndTheEditWhileAnEntryIsPicked)
{
    // Closing the document has to be the last act, as no later field could be used after it.
    const std::vector<std::string> acts{"xfa.host.setFocus('form.other')",
        "this.presence = 'hidden'", "xfa.host.resetData('form.other')", "xfa.layout.relayout()",
        "xfa.form.remerge()", "console.println('close')"};
    // Scripts can't close the view themselves, so the word "close" on the console does it for
    // them, in the middle of the change event. Anything else that is printed, such as a script
    // error, fails the test.
    pellumo::script::consoleOutput() = [this](const std::string& line) {
        if (line == "close")
            PeluView.closeViewDoc(view, true);
        else
            ADD_FAILURE() << line;
    };
    for (const std::string choices : {"", "textEntry='1'", "open='always'"}) {
        std::string fields = list("other", "", items({"1", "2"}), "2");
        for (std::size_t i = 0; i < acts.size(); ++i)
            fields += list(
                "f" + std::to_string(i), choices, items({"One", "Two"}) + event("change", acts[i]));
        openLive(fields);
        for (std::size_t i = 0; i < acts.size(); ++i) {
            // In a list box this click selects an entry already, so the script runs before the
            // keys arrive; the keys then have to cope with an edit that may be over.
            clickAt("f" + std::to_string(i), 10, 5);
            press(down + down + down + u"T\t");
            pellumo::view::runIdle(10);
            if (PeluView.isViewDocDead(view))
                break;
            // The value 2 comes from the template, so it holds even after the act that resets this
            // field.
            EXPECT_EQ(inForm("other"), "2") << acts[i];
            leave();
        }
        EXPECT_TRUE(PeluView.isViewDocDead(view));
    }
}

TEST_F(XFALists, WhoeverOnlyPassesThroughChangesNothing)
{
    // Each value is one that a list would spoil by storing its selection regardless: one that is
    // no entry, one in other letter case, the second of two equal texts, one with a line break,
    // one in a list without entries, and a number.
    openLive(list("box", "open='always'", items({"One", "Two"}), "none of them")
        + list("several", "open='multiSelect'", items({"One", "Two"}), "ONE")
        + list("drop", "", items({"Same", "Same"}) + items({"1", "2"}, "save='1'"), "2")
        + list("lines", "textEntry='1'", items({"One&#10;line", "Two"}), "One&#10;line")
        + list("empty", "", "", "something")
        + "<field name='number' w='3in' h='0.3in'><ui><choiceList/></ui>"
          "<items><integer>1</integer><integer>2</integer></items>"
          "<value><integer>2</integer></value></field>");
    const std::vector<std::string> names{"box", "several", "drop", "lines", "empty", "number"};
    const auto values = [&] {
        std::vector<std::string> all;
        for (const std::string& name : names)
            all.push_back(inForm(name));
        return all;
    };
    // Eight tabs are more than the six fields, so every field is entered, first forwards and then
    // backwards.
    const std::vector<std::string> before = values();
    for (const std::int16_t modifiers : {std::int16_t{0}, std::int16_t{shiftKey}})
        press(std::u16string(8, u'\t'), modifiers);
    EXPECT_EQ(values(), before);
}

TEST(XFADropDown, OpensWhereThereIsRoom)
{
    const auto points = [](double count) { return xqMeasurement::of(count, MeasureUnit::point); };
    const auto rect = [&](double left, double top, double right, double bottom) {
        return xqMeasureRect(points(left), points(top), points(right), points(bottom));
    };
    // Gives the list's top left corner on the page, its height, and whether it opens on the other
    // side. The page is 200 points square; 30 is the height below which a side is too small, and
    // 90 the height wanted.
    const auto describe = [&](std::int32_t degrees, const xqMeasureRect& widget) {
        const XFADropDownPlace place
            = PlaceXFADropDown(widget, degrees, rect(0, 0, 200, 200), points(30), points(90));
        const auto number = [](const xqMeasurement& length) {
            return std::to_string(static_cast<int>(length.toUnits(MeasureUnit::point)));
        };
        return number(place.corner.x) + "," + number(place.corner.y) + " " + number(place.height)
            + (place.isAbove ? " above" : "");
    };
    EXPECT_EQ(describe(0, rect(10, 10, 60, 20)), "10,20 90");
    // Below the widget 200 - 150 = 50 points are left, which is over 30, so the list stays there
    // and is shortened.
    EXPECT_EQ(describe(0, rect(10, 140, 60, 150)), "10,150 50");
    // Only 20 points are left below, so it goes above and spans 80 to 170.
    EXPECT_EQ(describe(0, rect(10, 170, 60, 180)), "10,80 90 above");
    // A field turned by 180 degrees opens towards the top of the page: the list ends at the
    // widget's edge, 110, and begins at 110 - 90 = 20.
    EXPECT_EQ(describe(180, rect(10, 110, 60, 120)), "10,20 90");
    EXPECT_EQ(describe(180, rect(10, 10, 60, 20)), "10,20 90 above");
    EXPECT_EQ(describe(90, rect(10, 10, 20, 60)), "20,10 90");
    // At 270 degrees it would open to the left, where 10 points are too few, so it flips to the
    // right edge at 20.
    EXPECT_EQ(describe(270, rect(10, 10, 20, 60)), "20,10 90 above");
}

TEST_F(XFALists, ACheckBoxThatNamesNoValuesIsTickedAllTheSame)
{
    openLive("<field name='box' w='20pt' h='20pt'><ui><checkButton/></ui></field>");
    // Without items of its own the box stores 1 when it is on and 0 when it is off, and each click
    // turns it over.
    for (const char* value : {"1", "0", "1"}) {
        click("box");
        EXPECT_EQ(inForm("box"), value);
    }
}
