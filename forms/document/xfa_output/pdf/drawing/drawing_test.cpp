/*
 * Writes small forms as PDF files and holds what common viewers make of them against the same form
 * as the screen paints it. The helpers build the XML of single objects from positions in points,
 * and the tests string these together into a page. check paints that page, writes it to out.pdf in
 * the workbench's folder, has qpdf examine the syntax and then compares the pictures of two
 * viewers. Tests that do without check look at single pixels, at objects in the file, at logged
 * messages or at whether anything is drawn at all.
 */
#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/pdf/testing.h"
#include "forms/document/xfa_output/toq/testing.h"
#include "forms/engine/base/base64.h"
#include "pellumo/testing/workbench.h"

#include <gmock/gmock.h>

using namespace XFATesting;
using testing::HasSubstr;

namespace {

struct PDFDrawing : pellumo::PluginTest {
    pellumo::Workbench bench;

    // The first page, with so many pixels for each point.
    pellumo::Picture show(const std::string& program = "pdftocairo -png -singlefile", int scale = 2)
    {
        // pdftocairo adds .png to the name out by itself, while mutool is told the whole name, so
        // both leave out.png for the read below.
        const bool isCairo = program.starts_with("pdftocairo");
        // A point is 1/72 inch, so 72 * scale dots per inch give scale pixels for each point: 144
        // for the default scale of 2.
        const auto outcome = bench.run(program + " -r " + std::to_string(72 * scale)
            + (isCairo ? " out.pdf out" : " -o out.png out.pdf"));
        EXPECT_TRUE(outcome.succeeded) << outcome.errors;
        return pellumo::Picture{bench.read("out.png")};
    }

    // Every viewer has the same page as the screen, but for a few smoothed pixels of pictures.
    void check(const std::string& content, int scale = 2, bool hasObjectForms = false)
    {
        // The viewers must draw at this same scale, since the pictures are compared pixel by
        // pixel.
        const pellumo::Picture screen{PaintedForm(content).paint(scale)};
        WrittenForm form(content);
        form.options.isDynamic = hasObjectForms;
        form.write(bench.folder / "out.pdf");
        const auto syntax = bench.run("qpdf --check out.pdf");
        EXPECT_TRUE(syntax.succeeded) << syntax.output << syntax.errors;
        // Fewer than one pixel in a thousand may differ: of 1000 by 1000 pixels, 999 at most. A
        // failure names the viewer and the loop goes on to the next.
        for (const char* program : {"pdftocairo -png -singlefile", "mutool draw -q"})
            EXPECT_LT(
                show(program, scale).countDifferent(screen), screen.width * screen.height / 1000)
                << program;
    }
};

// The extra text lands among the attributes of the draw element. That is how tests turn an object
// or bind it to paper or screen, as with rotate='90' or relevant='+print'.
std::string drawAt(
    int x, int y, int width, int height, const std::string& value, const std::string& more = {})
{
    // Starts with a space so that results can be joined as they are: x and 5 become " x='5pt'".
    const auto length = [](const char* name, int points) {
        return std::string(" ") + name + "='" + std::to_string(points) + "pt'";
    };
    return "<draw" + length("x", x) + length("y", y) + length("w", width) + length("h", height)
        + " " + more + "><value>" + value + "</value></draw>";
}

// The edge is hidden so that a sample taken near the rim still shows the fill.
std::string boxAt(int x, const std::string& colour, const std::string& more = {})
{
    return drawAt(x, 0, 40, 40,
        "<rectangle><edge presence='hidden'/><fill><color value='" + colour
            + "'/></fill></rectangle>",
        more);
}

// The path is relative, so the tests must run in the folder that holds forms/. The extra text
// becomes attributes of the image element, such as aspect.
std::string pictureOf(const std::string& file, const std::string& more = {})
{
    std::ifstream stream("forms/engine/graphics/images/testdata/" + file, std::ios::binary);
    // Writing to a temporary stream gives back that same stream type, so str() can be called on
    // the result.
    const std::string bytes = (std::ostringstream() << stream.rdbuf()).str();
    return "<image " + more + ">" + EncodeBase64(bytes).c_str() + "</image>";
}

}

TEST_F(PDFDrawing, LinesAreThoseOfTheScreen)
{
    std::string content;
    int y = 5;
    for (const char* stroke : {"solid", "dashed", "dotted", "dashDot", "dashDotDot", "lowered",
             "raised", "etched", "embossed"}) {
        const std::string edge = std::string("<edge thickness='2pt' stroke='") + stroke
            + "'><color value='0,0,200'/></edge>";
        content += drawAt(0, y, 50, 20, "<rectangle>" + edge + "</rectangle>")
            + drawAt(60, y, 50, 20, "<line>" + edge + "</line>")
            + drawAt(120, y, 50, 20, "<arc startAngle='30' sweepAngle='280'>" + edge + "</arc>");
        // Rows are 20 points high and 28 apart, which keeps thick edges clear of the next row. The
        // ninth and last starts at 229.
        y += 28;
    }
    check(content);
}

TEST_F(PDFDrawing, CornersAreThoseOfTheScreen)
{
    std::string content;
    int y = 5;
    for (const char* hand : {"even", "left", "right"}) {
        int x = 5;
        for (const char* look : {"join='round'", "join='square'", "join='round' inverted='1'",
                 "join='square' inverted='1'"}) {
            const std::string edge = "<edge thickness='3pt'/>";
            const std::string red = "<edge thickness='3pt'><color value='200,0,0'/></edge>";
            const std::string corner
                = std::string("<corner thickness='3pt' radius='8pt' ") + look + "/>";
            const std::string none = "<corner thickness='3pt' radius='0pt' join='round'/>";
            int row = y;
            // One edge with one corner, then a second edge of another colour, then a second corner
            // without a radius, and last a corner whose edges are hidden.
            for (const std::string& outline : {edge + corner, edge + red + corner,
                     edge + corner + none, "<edge presence='hidden'/>" + corner}) {
                content += drawAt(x, row, 34, 16,
                    std::string("<rectangle hand='") + hand + "'>" + outline
                        + "<fill><color value='255,220,100'/></fill></rectangle>");
                row += 23;
            }
            x += 45;
        }
        // Four rows 23 points apart take 92, so the next hand starts just below them: at 5, 98 and
        // 191.
        y += 93;
    }
    check(content);
}

TEST_F(PDFDrawing, FillsAreThoseOfTheScreen)
{
    std::string content;
    int x = 0, y = 0;
    // The closing tag is cut out of the opening one: in <linear type='toRight'> the space is at
    // index 7, so the six characters from index 1 give linear. A kind therefore needs an
    // attribute; without the space the cut would run on to the end.
    const auto add = [&](const std::string& kind, const std::string& more = {}) {
        const std::string fill = "<edge presence='hidden'/><fill><color value='255,240,0'/>" + kind
            + "<color value='0,0,255'/></" + kind.substr(1, kind.find(' ') - 1) + "></fill>";
        content += drawAt(x, y, 40, 25, "<rectangle>" + fill + "</rectangle>", more)
            + drawAt(x, y + 30, 40, 25, "<arc>" + fill + "</arc>", more);
        // Columns start at 0, 45, 90 and 135, then x returns to 0 and y moves down 60. The step of
        // y depends on the new x, so x comes first.
        x = x == 135 ? 0 : x + 45;
        y += x == 0 ? 60 : 0;
    };
    for (const char* type : {"toRight", "toBottom", "toLeft", "toTop"})
        add(std::string("<linear type='") + type + "'>");
    for (const char* type : {"toCenter", "toEdge"})
        add(std::string("<radial type='") + type + "'>");
    add("<stipple rate='25'>");
    add("<stipple rate='75'>");
    // A turn of 90 degrees goes counterclockwise about the top left corner, so the object rises
    // above its own y by its width. Moving y from 120 to 160 leaves 40 points for that.
    y += 40;
    add("<linear type='toRight'>", "rotate='90'");
    check(content);
}

TEST_F(PDFDrawing, HatchesLieAsTheirObject)
{
    std::string content;
    int y = 0;
    for (const char* type : {"horizontal", "vertical", "crossHatch", "diagonalLeft",
             "diagonalRight", "crossDiagonal"}) {
        const std::string box = std::string("<rectangle><edge presence='hidden'/><fill>"
                                            "<color value='255,240,0'/><pattern type='")
            + type + "'><color value='0,0,255'/></pattern></fill></rectangle>";
        // The turned square rises from y + 40 up to y, which puts it level with the unturned one
        // beside it.
        content += drawAt(0, y, 40, 40, box) + drawAt(60, y + 40, 40, 40, box, "rotate='90'");
        y += 45;
    }
    // A hatch line is 0.5 points wide: 2 pixels here, but 1 at the default scale.
    check(content, 4); // so that lines are more than a pixel
}

TEST_F(PDFDrawing, PicturesAreThoseOfTheScreen)
{
    std::string content;
    int y = 0;
    for (const char* aspect : {"none", "fit", "actual", "width", "height"}) {
        const std::string picture
            = pictureOf("baseline.jpg", std::string("aspect='") + aspect + "'");
        // The corner about which each object turns is moved so that all four stand side by side.
        // Unturned it fills 0 to 40 across, at 90 degrees 45 to 75, at 180 degrees 90 to 130, and
        // at 270 degrees 135 to 165.
        content += drawAt(0, y, 40, 30, picture)
            + drawAt(45, y + 40, 40, 30, picture, "rotate='90'")
            + drawAt(130, y + 30, 40, 30, picture, "rotate='180'")
            + drawAt(165, y, 40, 30, picture, "rotate='270'");
        y += 45;
    }
    check(content);
    content.clear();
    int count = 0;
    for (const char* file :
        {"baseline.jpg", "gray.jpg", "gray1.png", "gray_alpha.png", "gray_white_is_zero.tif",
            "palette16.png", "palette2.gif", "bilevel_packbits.tif", "rgba_interlaced.png"}) {
        // Three columns, filled row by row: the picture with count 4 goes to 60, 60 and the last,
        // with count 8, to 120, 120.
        content += drawAt(count % 3 * 60, count / 3 * 60, 50, 50, pictureOf(file));
        ++count;
    }
    check(content, 4);
}

TEST_F(PDFDrawing, ObjectsMayBeFormsInsideEachOther)
{
    const std::string box
        = "<rectangle hand='right'><edge thickness='2pt'><color value='200,0,0'/></edge>"
          "<corner thickness='2pt' radius='5pt' join='round'/><fill><linear type='toBottom'>"
          "<color value='0,0,255'/></linear></fill></rectangle>";
    // Positions inside the subform count from its own corner: the field at 10, 60 in the subform
    // at 20, 100 lies at 30, 160. The last argument makes the document dynamic.
    check(drawAt(20, 30, 50, 20, box) + drawAt(120, 80, 50, 20, box, "rotate='90'")
            + "<subform x='20pt' y='100pt' w='100pt' h='100pt'><border><edge/></border>"
            + drawAt(10, 10, 30, 40, pictureOf("baseline.jpg"), "rotate='270'")
            + "<field x='10pt' y='60pt' w='80pt' h='20pt'><font typeface='DejaVu Sans'/><ui>"
              "<textEdit><border><edge/></border></textEdit></ui><caption "
              "reserve='30pt'><value><text>Cap</text></value></caption>"
              "<value><text>value</text></value></field></subform>",
        4, true);
}

TEST_F(PDFDrawing, APictureIsStoredOnce)
{
    // One picture in three places, one of them larger and turned, so that neither size nor angle
    // may lead to a second copy.
    const std::string logo = pictureOf("baseline.jpg");
    WrittenForm form(drawAt(0, 0, 50, 50, logo) + drawAt(60, 0, 50, 50, logo)
        + drawAt(0, 60, 90, 90, logo, "rotate='90'"));
    form.write(bench.folder / "out.pdf");
    // With -all, JPEG data comes out as it is stored, so equal bytes show that the picture was not
    // compressed anew.
    bench.run("pdfimages -all out.pdf picture");
    EXPECT_EQ(bench.read("picture-000.jpg"),
        bench.read(
            std::filesystem::absolute("forms/engine/graphics/images/testdata/baseline.jpg")));
    // mutool prints each object on a line of its own, so counting lines counts image objects.
    EXPECT_EQ(bench.run("mutool show out.pdf grep | grep -c /Image").output, "1\n");
}

TEST_F(PDFDrawing, PaperAndScreenHaveTheirLayers)
{
    WrittenForm(boxAt(0, "255,0,0", "relevant='+print'") + boxAt(50, "0,255,0", "relevant='-print'")
        + boxAt(100, "0,0,255"))
        .write(bench.folder / "out.pdf");
    // The boxes are 50 points apart, so samples 100 pixels apart hit one each. The viewer draws
    // for the screen, which leaves the place of the printed box white.
    EXPECT_EQ(show().colorsAt({{60, 60}, {160, 60}, {260, 60}}), "fff 0f0 00f ");
    const std::string layers = bench.run("mutool show out.pdf grep | grep PeluForm").output;
    EXPECT_THAT(layers,
        HasSubstr("/Name(PrintOnly Layer)/Type/OCG/Usage<</CreatorInfo<</Creator(PeluForm)/Subtype"
                  "/Artwork>>/Print<</PrintState/ON>>/View<</ViewState/OFF>>>>"));
    EXPECT_THAT(layers, HasSubstr("/Print<</PrintState/OFF>>/View<</ViewState/ON>>"));
    // One line for each layer, as the creator's name stands in a direct dictionary within its
    // group. The third box is unrestricted and adds none.
    EXPECT_EQ(std::ranges::count(layers, '\n'), 2);
    EXPECT_THAT(bench.run("mutool show out.pdf grep").output,
        HasSubstr("/AS[<</Event/Print/Category[/Print]/OCGs["));
}

TEST_F(PDFDrawing, WhatReachesTooFarLeavesTheRestOfThePage)
{
    WrittenForm form(drawAt(0, 0, 40000, 30, "<rectangle><edge thickness='2pt'/></rectangle>")
        + drawAt(0, 40, 40000, 40000, "<line/>") + drawAt(0, 50, 40000, 40000, "<arc><fill/></arc>")
        + boxAt(100, "0,0,255"));
    form.write(bench.folder / "out.pdf");
    // The first sample lies on the edge of the wide rectangle, which is still drawn, and the
    // second in the box. The third, 50 points across and 90 down, is on the diagonal from 0, 40
    // that the line would take, and stays white.
    EXPECT_EQ(show().colorsAt({{300, 20}, {260, 60}, {100, 180}}), "000 00f fff ");
    std::vector<std::uint16_t> ids;
    for (const XFALogMessage& message : form.messenger->getMessages())
        ids.push_back(message->data.front().id);
    // The order counts, too: ElementsAre compares the ids one by one in the order of logging.
    EXPECT_THAT(ids,
        testing::ElementsAre(OutputError::unsupportedLineStyle, OutputError::cannotCreatePattern,
            OutputError::unsupportedLineStyle));
}

// A field of the document draws these parts itself.
TEST_F(PDFDrawing, LiveFieldsLeaveOutWhatTheyHaveThemselves)
{
    // The field has neither caption nor value, so a single pixel that differs from an empty form
    // is a part drawn for it. The empty form is painted at scale 2 because show draws at that by
    // default.
    const auto isInkLeft = [&](bool isInteractive, const std::string& field) {
        WrittenForm form("<field w='80pt' h='30pt'>" + field + "</field>");
        form.options.isInteractive = isInteractive;
        form.write(bench.folder / "out.pdf");
        return show().countDifferent(pellumo::Picture{PaintedForm("").paint(2)}) > 0;
    };
    const std::string right = "<border hand='right'><edge/></border>",
                      even = "<border hand='even'><edge/></border>";
    EXPECT_TRUE(isInkLeft(false, "<ui><textEdit>" + right + "</textEdit></ui>"));
    // Right-handed borders of text fields and buttons are left to the live field. Even-handed ones
    // stay on the page, as does the border of an image field, whatever its hand.
    for (const auto& [field, isLeft] : std::initializer_list<std::pair<std::string, bool>>{
             {"<ui><textEdit>" + right + "</textEdit></ui>", false},
             {"<ui><textEdit>" + even + "</textEdit></ui>", true},
             {"<ui><imageEdit>" + right + "</imageEdit></ui>", true},
             {"<ui><button/></ui>" + right, false}, {"<ui><button/></ui>" + even, true}})
        EXPECT_EQ(isInkLeft(true, field), isLeft) << field;
}
