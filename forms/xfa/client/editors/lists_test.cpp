/*
 * Tests choice lists in a live XFA form by clicking and typing as a person would, and the
 * placement of a drop-down list by calculation alone. The fixture builds a form from fragments of
 * template markup, turns it into a PDF and opens it. Tests then compare the stored values with
 * what the scripts of the form printed to the console. openLive has to come before any click or
 * key, since these need the form's manager and page view.
 */
#include "forms/xfa/client/display/xfa_display.h"
#include "forms/xfa/client/editing/kinds/drop_down.h"
#include "forms/xfa/client/editors/host_manager.h"
#include "forms/xfa/client/rendering/form_rendering.h"
#include "forms/xfa/client/testing.h"
#include "forms/xfa/layout/layout_queries.h"
#include "forms/xfa/layout/pass/zazo_form_layout.h"
#include "pellumo/api/keys.h"
#include "pellumo/view/input.h"

namespace {

// A string, not a character, so that `down + u'c'` joins two keys instead of adding their codes.
const std::u16string down{downKey};

class XFALists : public StaticXFATest {
protected:
    // Set before a form is opened, and unset afterwards so that later tests in the same process
    // don't inherit it.
    XFALists() { setenv("PELLUMO_LIVE_FORMS", "1", 1); }
    ~XFALists() override { unsetenv("PELLUMO_LIVE_FORMS"); }

    // What stands in the root subform, "form", whose objects have places of their own.
    void openLive(const std::string& content)
    {
        bench.write("form.xdp",
            "<xfa><template xmlns='http://www.xfa.org/schema/xfa-template/3.6/'>"
            "<subform name='form' layout='position' locale='en_US'><pageSet><pageArea>"
            "<contentArea w='200mm' h='280mm'/><medium short='210mm' long='297mm'/>"
            "</pageArea></pageSet>"
                + content + "</subform></template></xfa>");
        const std::string script
            = std::filesystem::absolute("resources/test-forms/xfa/to_pdf.py").string();
        const auto made = bench.run("python3 " + script + " form.xdp form.pdf --dynamic");
        ASSERT_TRUE(made.succeeded) << made.errors;
        openFile("form.pdf");
        // The helpers below dereference the driver, so a form without one has to fail here.
        ASSERT_TRUE(context && context->rendering().getZazoFormLayoutDriver());
    }

    PageView pageView() { return PeluView.getPageView(view); }
    piXFAClientManager& manager()
    {
        return static_cast<piXFAClientManager&>(*context->rendering().getZazoFormLayoutDriver());
    }
    // Of the field's widget, on the screen.
    DeviceRect placeOf(const std::string& name)
    {
        // For "fruit" the expression is form[0].fruit[0], the first such field. It has to be laid
        // out, because the layout node that is found gets dereferenced.
        const XFANode node = FindXFAFieldNode(context.get(), xqString("form[0]." + name + "[0]"));
        return manager().getDisplay().getNodeDeviceRect(
            *FindLayoutNode(manager().getLayout(), node), true);
    }
    // So far from the widget's top left corner.
    void click(const std::string& name, int x, int y, std::int16_t keys = 0)
    {
        const DeviceRect place = placeOf(name);
        pellumo::view::click(pageView(), place.left + x, place.top + y, keys);
    }
    void press(std::u16string_view keys, std::int16_t modifiers = 0)
    {
        for (const char16_t key : keys)
            pellumo::view::pressKey(pageView(), key, modifiers);
    }
    // Tab moves the focus on, which ends the edit. The tests that need this add a button for it to
    // go to.
    void leave() { press(u"\t"); }
    std::string takeLog()
    {
        // Takes the lines out of the console, so each call returns what was printed since the last
        // one.
        std::string log;
        for (const std::string& line : std::exchange(console, {}))
            log += line + "; ";
        return log;
    }

    static std::string event(const std::string& activity, const std::string& text)
    {
        return "<event activity='" + activity + "'>" + script(text) + "</event>";
    }

    // The texts go into the markup as they are, so `&#10;` reaches the parser as a line break and
    // a bare `&` would break the form. `rest` holds attributes, such as save='1' for the list of
    // stored values.
    static std::string items(const std::vector<std::string>& texts, const std::string& rest = {})
    {
        std::string list = "<items " + rest + ">";
        for (const std::string& text : texts)
            list += "<text>" + text + "</text>";
        return list + "</items>";
    }
    // `place` and `choices` are attributes, of the field and of its choiceList, while `rest` is
    // markup that follows the ui. An empty value leaves out the value element altogether.
    static std::string list(const std::string& name, const std::string& place,
        const std::string& choices, const std::string& rest, const std::string& value = {})
    {
        return "<field name='" + name + "' " + place + " w='60mm'><ui><choiceList " + choices
            + "/></ui>" + rest + (value.empty() ? "" : "<value><text>" + value + "</text></value>")
            + "</field>";
    }
    static std::string button(const std::string& name)
    {
        return "<field name='" + name + "' y='200mm' w='30mm' h='8mm'><ui><button/></ui></field>";
    }
};

const std::string logsChange = "console.println(xfa.event.prevText + '>' + xfa.event.newText)";

}

TEST_F(XFALists, AListBoxStoresWhatIsSelectedWhenItIsLeft)
{
    // The first list is shown and the second stored, so the value b selects Banana.
    openLive(list("fruit", "h='20mm'", "open='always'",
                 items({"Apple", "Banana", "Cherry"}) + items({"a", "b", "c"}, "save='1'")
                     + event("change", logsChange)
                     + event("exit", "console.println('exit ' + this.rawValue)"),
                 "b")
        + button("next"));
    click("fruit", 10, 20); // what is selected already
    EXPECT_EQ(takeLog(), "");
    // The change event comes at once, but the form keeps b until the field is left.
    click("fruit", 10, 5);
    EXPECT_EQ(takeLog(), "b>Apple; ");
    EXPECT_EQ(inForm("fruit"), "b");
    // Down goes from Apple to Banana, and c jumps to Cherry. Both events still give b as the
    // previous text, as nothing has been stored between them; the exit script already sees c.
    press(down + u'c');
    leave();
    EXPECT_EQ(takeLog(), "b>Banana; b>Cherry; exit c; ");
    EXPECT_EQ(inForm("fruit"), "c");
}

TEST_F(XFALists, SeveralEntriesAreStoredInTheOrderOfTheirSelection)
{
    openLive(list("many", "h='20mm'", "open='multiSelect'", items({"One", "Two", "Three"}))
        + button("next"));
    // Selects Three, then adds One with the command key. The stored lines keep that order, not the
    // order of the list.
    click("many", 10, 32);
    click("many", 10, 5, commandKey);
    leave();
    EXPECT_EQ(inForm("many"), "Three\nOne");
}

TEST_F(XFALists, ADropDownListStoresTheEntryThatWasPicked)
{
    openLive(
        list("colour", "h='8mm'", "",
            items({"Red", "Same", "Same", "Blue"}) + items({"r", "1", "2", "b"}, "save='1'")
                + event("preOpen", "console.println('preOpen')")
                + event("postOpen", "console.println('postOpen')") + event("change", logsChange),
            "r")
        + button("next"));
    click("colour", 10, 10);
    // The first Down opens the list and leaves Red selected.
    press(down);
    EXPECT_EQ(takeLog(), "preOpen; postOpen; ");
    // Two more Downs go from Red past the first Same to the second. Return picks it, with a single
    // change event. The stored 2 shows that the entry counts by its position, as its text would
    // also match the value 1.
    press(down + down + u'\r');
    EXPECT_EQ(takeLog(), "Red>Same; ");
    EXPECT_EQ(inForm("colour"), "2");
}

TEST_F(XFALists, WhoeverOnlyPassesThroughChangesNothing)
{
    // Each value is one that a careless store would alter: not in the list, different in case,
    // shared by two entries, broken over lines, without any entries, or an integer instead of
    // text.
    openLive(list("box", "h='20mm'", "open='always'", items({"One", "Two"}), "none of them")
        + list("several", "y='30mm' h='20mm'", "open='multiSelect'", items({"One", "Two"}), "ONE")
        + list("drop", "y='60mm' h='8mm'", "",
            items({"Same", "Same"}) + items({"1", "2"}, "save='1'"), "2")
        + list("lines", "y='80mm' h='8mm'", "", items({"One&#10;line", "Two"}), "One&#10;line")
        + list("empty", "y='100mm' h='8mm'", "", "", "something")
        + "<field name='number' y='120mm' w='60mm' h='8mm'><ui><choiceList/></ui>"
          "<items><integer>1</integer><integer>2</integer></items>"
          "<value><integer>2</integer></value></field>");
    const std::vector<std::string> names{"box", "several", "drop", "lines", "empty", "number"};
    std::vector<std::string> before, after;
    for (const std::string& name : names)
        before.push_back(inForm(name));
    click("box", 10, 200);
    // Eight Tabs are more than the six fields, so there is room to pass through all of them,
    // forwards and then backwards.
    for (int times = 0; times < 8; ++times)
        press(u"\t");
    for (int times = 0; times < 8; ++times)
        press(u"\t", shiftKey);
    for (const std::string& name : names)
        after.push_back(inForm(name));
    EXPECT_EQ(after, before);
}

TEST(XFADropDown, OpensWhereThereIsRoom)
{
    const auto points = [](double count) { return xqMeasurement::of(count, MeasureUnit::point); };
    const auto rect = [&](double left, double top, double right, double bottom) {
        return xqMeasureRect(points(left), points(top), points(right), points(bottom));
    };
    // The page is 200 points square, the list wants 90 points and accepts no less than 30. The
    // result reads as corner, height and side.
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
    // Below the widget 200 - 150 = 50 points are left, which is enough for a shortened list.
    EXPECT_EQ(describe(0, rect(10, 140, 60, 150)), "10,150 50");
    // Just 20 points are left below, so the list goes above, from 170 - 90 = 80.
    EXPECT_EQ(describe(0, rect(10, 170, 60, 180)), "10,80 90 above");
    // Upside down, below means towards smaller y: the list spans 110 - 90 = 20 to 110.
    EXPECT_EQ(describe(180, rect(10, 110, 60, 120)), "10,20 90");
    EXPECT_EQ(describe(180, rect(10, 10, 60, 20)), "10,20 90 above");
    // At 90 degrees below is to the right of the widget, at 270 to its left, where 10 points are
    // too few and the list changes sides.
    EXPECT_EQ(describe(90, rect(10, 10, 20, 60)), "20,10 90");
    EXPECT_EQ(describe(270, rect(10, 10, 20, 60)), "20,10 90 above");
}
