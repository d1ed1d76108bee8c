/*
 * Draws small forms through a driver that writes down what it draws as lines of text, and compares
 * that text with the expected one, coordinates included. A DrawnForm takes the content, opens the
 * driver's document once and returns the text of one pass for each draw(). The expected positions
 * are absolute and in points, so each adds up the offsets of what encloses the object. The picture
 * cache is tried without a form.
 */
#include "forms/document/xfa_output/base/testing.h"
#include "forms/xfa/layout/testing.h"
#include "pellumo/testing/plugin_test.h"

using namespace XFATesting;

namespace {

using XFADrawing = pellumo::PluginTest;

// The form is the base class, so it is complete before the driver is built and is destroyed after
// it; the options point into its fonts and images.
struct DrawnForm : LaidOutForm {
    WritingDriver driver;

    explicit DrawnForm(const std::string& content, const std::string& data = {})
        : LaidOutForm(smallPages + content, data, {.root = "layout='position'"})
        , driver(optionsFor(*this), xfa.get())
    {
        driver.openDocument();
    }
    std::string draw()
    {
        driver.render(*layout);
        return driver.take();
    }

private:
    // Static, because it runs while the driver member is still being made and may use only the
    // finished base.
    static RenderOptions optionsFor(LaidOutForm& form)
    {
        RenderOptions options;
        options.fontService = &form.fonts;
        options.imageService = &form.images;
        return options;
    }
};

std::string place(const std::string& y)
{
    return " x='5pt' y='" + y + "pt' w='100pt' h='20pt'";
}

}

TEST_F(XFADrawing, ObjectsAreDrawnWhereTheyStandWithTheirTexts)
{
    DrawnForm form(
        "<subform name='s' x='5pt' y='5pt' w='150pt' h='200pt'>"
        "<border><edge thickness='1pt'/><fill><color value='200,220,255'/></fill></border>"
        "<margin leftInset='2pt' topInset='3pt'/>"
        "<field name='f'"
            + place("5")
            + "><ui><textEdit><border><edge/></border><margin leftInset='1pt'/></textEdit></ui>"
              "<caption reserve='40pt'><value><text>Name</text></value></caption></field>"
              "<field name='n'"
            + place("30")
            + "><ui><numericEdit/></ui><para hAlign='right'/><value><decimal>12.5</decimal></value>"
              "</field><draw name='line' x='5pt' y='80pt' w='100pt' h='0pt'>"
              "<value><line><edge thickness='1pt'/></line></value></draw>"
              "<draw name='gone' presence='invisible'"
            + place("90") + "><value><text>gone</text></value></draw></subform>",
        "<s><f>Anna</f></s>");
    // The subform stands at 10 + 5 = 15, and its insets of 2 and 3 bring field f to 22,23. The
    // caption takes 40 of the 100 points, which leaves a widget 60 wide from 62, and the widget's
    // own inset puts Anna at 63. An invisible draw leaves no line, not even its name.
    EXPECT_EQ(form.draw(),
        "page 1 of 1\n"
        "subform form 10,10\n"
        "subform s 15,15\n"
        "fill 15,15 150x200 rgb 200,220,255\n"
        "frame 15,15 150x200 width 1\n"
        "field f 22,23\n"
        "frame 62,23 60x20\n"
        "text 22,32.53 'Name'\n"
        "text 63,32.53 'Anna'\n"
        "field n 22,48\n"
        "text 98,54.16 '12.5'\n"
        "draw line 22,98\n"
        "line 22,98 to 122,98 width 1\n");
}

TEST(XFAPictureCache, HasRoomForWhatTheFormStillShows)
{
    XFAPictureCache<char> pictures(100);
    std::string shown;
    const auto listAfter = [&](char picture) {
        shown += picture;
        // Each picture takes 40 of the 100, so two fit and a third pushes one out. The new one is
        // already in the list of those shown when this asks.
        pictures.keep(picture, picture, 40,
            [&](std::uint32_t slot) { return shown.find(char(slot)) != shown.npos; });
        std::string kept;
        for (const char slot : {'a', 'b', 'c', 'd'})
            if (pictures.find(slot))
                kept += slot;
        return kept;
    };
    listAfter('a');
    EXPECT_EQ(listAfter('b'), "ab");
    shown = "a";
    // The form no longer shows b, so b goes although a is older.
    EXPECT_EQ(listAfter('c'), "ac");
    EXPECT_EQ(listAfter('d'), "cd") << "drawn longest ago";
}

TEST_F(XFADrawing, AHighlightShowsAFieldWithoutABorderAndLeavesTheLineUnderOne)
{
    DrawnForm cell("<field name='f'" + place("5")
        + "><ui><textEdit><border presence='hidden'/></textEdit></ui></field>");
    cell.driver.setFieldHighlight(true);
    EXPECT_EQ(cell.draw(), "page 1 of 1\nsubform form 10,10\nfield f 15,15\nfill 15,15 100x20\n");
    const std::string none = "<edge presence='hidden'/>";
    DrawnForm form("<field name='f'" + place("5") + "><ui><textEdit><border>" + none + none
        + "<edge thickness='1pt'/>" + none + "</border></textEdit></ui></field>");
    form.driver.setFieldHighlight(true);
    // Edges are given as top, right, bottom, left, so the third one lies at 15 + 20 = 35.
    EXPECT_EQ(form.draw(),
        "page 1 of 1\nsubform form 10,10\nfield f 15,15\nfill 15,15 100x20\n"
        "edge 14.75,35 to 115.25,35 width 1\n");
}

// A page view is drawn thousands of times.
TEST_F(XFADrawing, DrawingOnlyReads)
{
    DrawnForm form(
        fieldOf("f", "<ui><textEdit/></ui><caption><value><text>a</text></value></caption>")
        + fieldOf("c", "<ui><checkButton/></ui>") + fieldOf("l", "<ui><choiceList/></ui>")
        + "<draw name='d' w='9pt' h='9pt'><value><rectangle/></value></draw>");
    const std::string before = savedXML(form.model());
    const std::string first = form.draw();
    // Two empty texts would be equal as well, and the next comparison would prove nothing.
    EXPECT_FALSE(first.empty());
    EXPECT_EQ(form.draw(), first);
    EXPECT_EQ(savedXML(form.model()), before);
    EXPECT_FALSE(form.layout->hasDirtyNodes());
}
