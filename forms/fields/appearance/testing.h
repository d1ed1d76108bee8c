/*
 * Lets tests draw an appearance on a page, save the document and measure the pixels that pdftoppm
 * makes of it. The fixture connects the text services once per suite and gives each test a new
 * document with one page. A test puts its appearance there with show(), writes the file with
 * save() and hands the path to PagePicture, which renders it at once and keeps the pixels in
 * memory.
 */
#pragma once

#include "forms/fields/appearance/widget_appearance.h"
#include "forms/fields/textedit/exported_entries.h"
#include "forms/host/tables/exported_entries.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/model/testing.h"

#include <cstdlib>
#include <fstream>
#include <string>
#include <vector>

// Appearances on a page, as another program shows them.

// A page in gray, one pixel a quarter of a point. Points are counted from the page's lower left
// corner.
class PagePicture {
public:
    explicit PagePicture(const std::string& pdfFile, int page = 1)
    {
        // 288 dots per inch over 72 points per inch are the 4 pixels per point of `scale`, so the
        // two must change together. The child process runs without the FONTCONFIG_FILE of the
        // tests.
        const std::string command = "env -u FONTCONFIG_FILE pdftoppm -r 288 -gray -singlefile -f "
            + std::to_string(page) + " '" + pdfFile + "' '" + pdfFile + "'";
        if (std::system(command.c_str()) != 0)
            ADD_FAILURE() << command;
        std::ifstream file{pdfFile + ".pgm", std::ios::binary};
        std::string kind;
        int white = 0;
        file >> kind >> width_ >> height_ >> white;
        // Exactly one whitespace character parts the header of a PGM file from its pixels. Left
        // unread, it would shift the picture by one pixel.
        file.get();
        pixels_.resize(static_cast<std::size_t>(width_) * static_cast<std::size_t>(height_));
        file.read(pixels_.data(), static_cast<std::streamsize>(pixels_.size()));
    }

    // 0 black to 255 white
    int at(double x, double y) const
    {
        // Rows are stored from the top down. On a page 400 points high, with 1600 rows, y = 10 is
        // row 1600 - 1 - 40 = 1559.
        return pixel(static_cast<int>(x * scale), height_ - 1 - static_cast<int>(y * scale));
    }

    struct Box {
        double left, bottom, right, top;
    };
    // What encloses everything dark within the box; inside out when that is nothing.
    Box inkIn(const Box& box) const
    {
        // Starts with the sides swapped, so that the first dark pixel sets all four of them.
        Box ink{box.right, box.top, box.left, box.bottom};
        for (int y = static_cast<int>(box.bottom * scale); y < box.top * scale; ++y)
            for (int x = static_cast<int>(box.left * scale); x < box.right * scale; ++x)
                if (pixel(x, height_ - 1 - y) < 128) {
                    // A pixel covers a quarter of a point: a single dark one in column 40 gives
                    // left 10 and right 10.25.
                    ink.left = std::min(ink.left, x / scale);
                    ink.right = std::max(ink.right, (x + 1) / scale);
                    ink.bottom = std::min(ink.bottom, y / scale);
                    ink.top = std::max(ink.top, (y + 1) / scale);
                }
        return ink;
    }

private:
    static constexpr double scale = 4;

    int pixel(int x, int y) const
    {
        // Where char is signed, white would come out as -1 without the cast.
        return static_cast<unsigned char>(
            pixels_.at(static_cast<std::size_t>(y) * static_cast<std::size_t>(width_)
                + static_cast<std::size_t>(x)));
    }

    int width_ = 0, height_ = 0;
    std::string pixels_;
};

// Calls the plug-in's own entries without loading it.
template <class Table> void connectOwnTable(int entryCount)
{
    // Static, because the table keeps a bare pointer into it after the function returns. The
    // pointer is taken last, as the insertion may move the elements.
    static std::vector<TableRoutine> entries;
    entries.assign(1, nullptr); // they are numbered from 1
    entries.insert(
        entries.end(), exportedRoutines<Table>(), exportedRoutines<Table>() + entryCount);
    Table::routines = entries.data();
}
inline void connectTextServices()
{
    // Has to come first: the table copies the routines as they are at that moment.
    ExportTextEditEntries();
    connectOwnTable<PeluTextServicesTable>(43);
}

class AppearanceTest : public pellumo::ModelTest {
protected:
    static void SetUpTestSuite()
    {
        // This function hides the one of the base class, which therefore has to be called by hand.
        ModelTest::SetUpTestSuite();
        connectTextServices();
    }

    static constexpr FixedRect rectOf(int left, int bottom, int width, int height)
    {
        // The order is left, top, right, bottom: rectOf(10, 20, 30, 40) gives 10, 60, 40, 20.
        return {fixedFromInt(left), fixedFromInt(bottom + height), fixedFromInt(left + width),
            fixedFromInt(bottom)};
    }
    static CosObj parse(CosDoc document, std::string_view text)
    {
        return pellumo::cos::parseInto(document, text);
    }

    // Puts the appearance on the document's first page.
    void show(CosObj appearance, const FixedRect& rect)
    {
        const PDPage page = PDModel.acquirePage(document, 0);
        const PDAnnot annotation = PDModel.createPageAnnot(page, -2, "Stamp"_atom, rect);
        const CosObj dictionary = PDModel.getAnnotCosObj(annotation);
        Cos.putDictEntry(GetOrCreateDictEntry(dictionary, "AP"_atom), "N"_atom, appearance);
        Cos.putDictEntry(dictionary, "F"_atom, Cos.newInteger(cosDocument, false, 4));
        PDModel.releasePage(page);
    }

    std::string save() { return saveToNewFile(document, "page.pdf"); }

    PDDoc newPage(int width, int height)
    {
        const PDDoc made = open(CoreTool.newScratchDoc());
        PDModel.releasePage(PDModel.createPage(made, -1, rectOf(0, 0, width, height)));
        return made;
    }

    // Members are initialized in the order of declaration, so the document must stay ahead of
    // `cosDocument`, which is read from it.
    PDDoc document = newPage(400, 400);
    CosDoc cosDocument = PDModel.getCosDoc(document);
};
