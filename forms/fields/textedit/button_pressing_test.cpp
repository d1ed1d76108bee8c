/*
 * Plays synthetic clicks, keys and pointer moves against check boxes, radio buttons and push
 * buttons, and checks what comes of them. A test builds a form from dictionary fragments or opens
 * the sample, sends its input, and then reads back field values, the draw calls recorded for the
 * page or the current cursor. Posted input waits until runInput, and what is drawn can be judged
 * only after the page has been drawn again.
 */
#include "forms/fields/textedit/testing.h"

#include "forms/host/resources/cursors.h"

#include <map>

namespace {

using namespace pellumo::view;
using pellumo::graphics::DrawKind;

class ButtonPressingTest : public FormFillingTest {
protected:
    // The n-th button of a radio field, which has three; a field without buttons lies between.
    PDAnnot buttonOf(const std::string& name, std::uint32_t n)
    {
        return find(name)->getWidget(n)->getAnnot();
    }
    std::string frames()
    {
        // The offsets are taken from the widget's left and bottom edges, so the expected text
        // doesn't depend on where the widget lies in the window. It is empty when no frame was
        // drawn.
        std::string rects;
        const DeviceRect widget = PeluView.getAnnotRect(pageView, widgetOf("a"));
        for (const auto& call : drawnOn(pageView))
            if (call.kind == DrawKind::frame)
                rects += std::to_string(call.rect.left - widget.left) + " "
                    + std::to_string(widget.bottom - call.rect.bottom) + ";";
        return rects;
    }
};

TEST_F(ButtonPressingTest, CheckBoxesTurnOnAndOff)
{
    const std::string states = "/AP <</N <</Yes <<>> /Off <<>> >> >> /AS /Off";
    showForm({{"a", "/FT /Btn " + states}, {"readOnly", "/FT /Btn /Ff 1 " + states}});
    click("a");
    EXPECT_EQ(valueOf("a"), "Yes");
    // The click has left the focus on the check box, so the key reaches it without another click.
    press(spaceKey);
    EXPECT_EQ(valueOf("a"), "Off");
    click("readOnly");
    EXPECT_EQ(valueOf("readOnly"), "Off");
}

TEST_F(ButtonPressingTest, ArrowsWalkTheButtonsOfOneRadioField)
{
    openForm("resources/sample.pdf");
    // The local name hides the fixture's press, hence the qualified call inside. It returns the
    // value after each key, so a key that does nothing shows as a repeated value.
    const auto press = [&](char16_t key) {
        FormFillingTest::press(key);
        return valueOf("colour");
    };
    // The focus is set without a click, which would choose a button itself.
    PeluView.setFocusAnnot(pageView, buttonOf("colour", 0), nullptr);
    EXPECT_EQ(press(downKey), "green");
    EXPECT_EQ(press(rightKey), "blue");
    EXPECT_EQ(press(rightKey), "blue") << "the last one";
    EXPECT_EQ(press(upKey), "green");
    // The field becomes read-only while its button still has the focus. Left would otherwise go
    // from green back to the first button.
    find("colour")->setFlags(CPDField::addFlags, flagReadOnly);
    EXPECT_EQ(press(leftKey), "green");
}

TEST_F(ButtonPressingTest, AButtonShowsThatItIsPressed)
{
    showForm({{"a", "/FT /Btn /Ff 65536 /H /P /MK <<>>"}});
    CWidget& widget = *find("a")->getWidget(0);
    const FixedRect box{0, fixedFromInt(20), fixedFromInt(100), 0};
    struct {
        std::map<CosObj, char> names;
        std::string shown;
    } looks;
    // Each appearance gets a form object of its own, kept under its first letter, so that a
    // recorded draw call can be traced back to N, D or R.
    for (const char* key : {"N", "D", "R"}) {
        const CosObj form = NewContentStream(PDModel.getCosDoc(document), "0 0 100 20 re f");
        MakeFormXObject(form, box, {});
        widget.setAppearance(Core.atomFromString(key), Atom::none, form);
        looks.names[form] = *key;
    }
    const DrawProc note = [](PageView pageView, const DeviceRect*, void* data) {
        // A letter is added only when it differs from the last one, because the same appearance
        // may be drawn several times between two events.
        auto& [names, shown] = *static_cast<decltype(looks)*>(data);
        for (const auto& call : drawnOn(pageView))
            if (const auto name = names.find(call.object);
                name != names.end() && !shown.ends_with(name->second))
                shown += name->second;
    };
    PeluView.registerDrawProc(note, &looks);
    const DeviceRect rect = PeluView.getAnnotRect(pageView, widget.getAnnot());
    // The points lie 5 pixels inside and 5 pixels outside the left edge. The six events give one
    // letter each: R on entering, D pressed, N outside, D back inside, R released, N outside.
    for (const auto& [kind, x] :
        {std::pair{InputEvent::move, rect.left + 5}, {InputEvent::press, rect.left + 5},
            {InputEvent::move, rect.left - 5}, {InputEvent::move, rect.left + 5},
            {InputEvent::release, rect.left + 5}, {InputEvent::move, rect.left - 5}})
        postInput(pageView, {kind, x, rect.top + 5});
    runInput();
    PeluView.unregisterDrawProcWithData(note, &looks);
    // Under the pointer, pressed, left and entered again with the button down, released, left.
    EXPECT_EQ(looks.shown, "RDNDRN");
}

TEST_F(ButtonPressingTest, TheFocusIsFramedInsideTheBorder)
{
    showForm({{"a", "/FT /Btn /Ff 65536 /BS <</W 2 /S /B>> /MK <</BC [0]>>"}, {"b", "/FT /Tx"}});
    setZoom(pageView, 1.25);
    PeluView.drawNow(pageView);
    EXPECT_EQ(frames(), "");
    PeluView.setFocusAnnot(pageView, widgetOf("a"), nullptr);
    PeluView.invalidateRect(pageView, nullptr);
    PeluView.drawNow(pageView);
    // 5 pixels at a zoom of 1.25 are 4 at a zoom of 1, twice the border width of 2.
    EXPECT_EQ(frames(), "5 5;");
    click("b");
    EXPECT_EQ(frames(), "");
}

TEST_F(ButtonPressingTest, TheCursorTellsWhatAPressDoes)
{
    showForm({{"text", "/FT /Tx"}, {"turned", "/FT /Tx /MK <</R 90>>"},
        {"upside", "/FT /Tx /MK <</R 180>>"}, {"combo", "/FT /Ch /Ff 131072"},
        {"a", "/FT /Btn /Ff 65536"}});
    // Each row holds a field, the pointer's distance from the right edge and the index of the
    // expected cursor. A quarter turn changes the text cursor and a half turn doesn't. In the
    // combo box, 30 pixels from the edge is still text, while 5 is on the button.
    for (const auto& [name, fromRight, cursor] :
        std::initializer_list<std::tuple<const char*, int, std::uint32_t>>{{"text", 5, 2},
            {"turned", 5, 5}, {"upside", 5, 2}, {"combo", 30, 2}, {"combo", 5, 3}, {"a", 5, 4}}) {
        const DeviceRect rect = PeluView.getAnnotRect(pageView, widgetOf(name));
        postInput(pageView, {InputEvent::move, rect.right - fromRight, rect.top + 10});
        runInput();
        EXPECT_EQ(PeluView.getCursor(), GetCursorByIndex(cursor)) << name << " " << fromRight;
    }
}

}
