/*
 * Checks barcodes by drawing them on a recording device and comparing the bars with what
 * independent programs make of them. A request goes through the factory, the barcode draws on
 * Paper, and Paper turns its bars into strings of modules. These are either written as a picture
 * for zbarimg to read or compared with the rows that zint dumps, so both programs must be
 * installed. Other tests look at the recorded positions directly, for widths, room for text,
 * accepted data and a barcode embedded in a text.
 */
#include "forms/engine/barcodes/barcode_embed.h"
#include "forms/engine/barcodes/barcode_factory.h"
#include "forms/engine/text/layout/testing.h"
#include "pellumo/testing/workbench.h"

#include <gmock/gmock.h>

#include <bitset>

namespace {

using enum xqBcTextFlags;

// In points.
struct Bar {
    double left, right, top, bottom;
    bool operator==(const Bar&) const = default;
};

double inPoints(const xqMeasurement& length)
{
    return length.toUnits(MeasureUnit::point);
}

// Graphics environment and driver in one object, so what is drawn through the environment comes
// back to the overrides below and is recorded instead of shown.
class Paper : public xqGfxEnv, ScreenDriver {
public:
    std::vector<Bar> bars;
    std::vector<std::pair<std::u32string, xqMeasurePoint>> texts; // and where they start

    // "1" where a bar covers the middle of each step at that height, up to the last bar.
    std::string row(double y, double step) const
    {
        // The last bar must be the rightmost one, and there must be at least one bar, since back()
        // is taken without a test. Sampling in the middle of a step keeps small rounding errors at
        // the edges from changing a module.
        std::string modules;
        for (double x = step / 2; x < bars.back().right; x += step)
            modules
                += std::ranges::any_of(bars,
                       [&](const Bar& bar) {
                           return bar.left < x && x < bar.right && bar.top < y && y < bar.bottom;
                       })
                ? '1'
                : '0';
        return modules;
    }

private:
    xqGfxDriver* getDriver() override { return this; }
    void absLineTo(const xqMeasurePoint& to, std::uint32_t) override
    {
        // A bar arrives as a vertical line as thick as the bar is wide, so its sides lie half a
        // line width from x. The current point is still the upper end here.
        const double half = inPoints(getLineAttr()->width) / 2;
        bars.push_back({inPoints(to.x) - half, inPoints(to.x) + half,
            inPoints(getAbsCurrentPoint().y), inPoints(to.y)});
    }
    void setRunText(std::u32string_view text) override { run_ = text; }
    void absDrawText(const xqString&) override
    {
        // The characters come through setRunText beforehand, so the argument isn't needed. Taking
        // the run away with exchange keeps a second call from recording it twice.
        if (!run_.empty())
            texts.emplace_back(std::exchange(run_, {}), getAbsCurrentPoint());
    }
    std::u32string run_;
};

class SymbologyTest : public LineTest {
protected:
    // With modules of one point, 40 points high.
    static xqBarcodeRequest request(std::string_view type, std::string_view data, bool check = true)
    {
        // These types get no ratio of wide to narrow; the others get 3, which the expected widths
        // below count on.
        const bool hasModules
            = type.starts_with("code128") || type.starts_with("ean") || type == "upcA";
        return {.type = xqString(type),
            .data = xqString(data),
            .hasCheck = check,
            .barHeight = points(40),
            .moduleWidth = points(1),
            .dataLength = static_cast<std::uint32_t>(data.size()),
            .wideNarrowRatio = hasModules ? std::nullopt : std::optional(3.0)};
    }
    std::unique_ptr<xqBarcode> make(const xqBarcodeRequest& request)
    {
        auto barcode = CreateBarcode(request);
        // The pool and the service belong to the fixture, so a barcode from here mustn't outlive
        // the test.
        barcode->setServices({&pool, &service});
        return barcode;
    }
    static std::unique_ptr<Paper> print(const xqBarcode& barcode)
    {
        auto paper = std::make_unique<Paper>();
        barcode.draw(*paper);
        return paper;
    }

    std::string scan(const xqBarcodeRequest& request)
    {
        // The scanner needs an empty zone on both sides. With steps of half a point and modules of
        // one point, 40 zeros are 20 modules.
        const std::string margin(40, '0');
        const std::string line = margin + print(*make(request))->row(10, 0.5) + margin;
        // A plain PBM picture, in which 1 is black: the header gives the width and 20 rows, and
        // the same line is repeated for them.
        std::string picture = "P1 " + std::to_string(line.size()) + " 20\n";
        for (int row = 0; row < 20; ++row)
            picture += line + '\n';
        bench.write("symbol.pbm", picture);
        return outputOf(
            "zbarimg -q --nodbus -Supca.enable " + (bench.folder / "symbol.pbm").string());
    }

    // The rows of another program's symbol, each up to its last bar.
    static std::vector<std::string> rowsByZint(const std::string& arguments)
    {
        std::vector<std::string> rows(1);
        // The dump has a hexadecimal digit for four modules, so "A" becomes 1010, with spaces
        // between groups and a line for each row.
        for (const char c : outputOf("zint --dump " + arguments)) {
            if (c == '\n')
                rows.emplace_back();
            else if (c != ' ')
                rows.back() += std::bitset<4>(std::stoi(std::string{c}, nullptr, 16)).to_string();
        }
        // The newline at the end of the output has opened one row too many.
        rows.pop_back();
        // In a row without a bar, rfind gives npos, and npos + 1 is 0, so the whole row is erased.
        for (std::string& row : rows)
            row.erase(row.rfind('1') + 1);
        return rows;
    }

    pellumo::Workbench bench;
};

}

TEST_F(SymbologyTest, AScannerReadsTheLinearCodes)
{
    const std::string code39 = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ-. $/+%";
    std::string ascii, pairs;
    for (char c = ' '; c < 127; ++c)
        ascii += c;
    // Counting from 100 and dropping the first digit gives 00 to 99 with their leading zeros.
    for (int pair = 100; pair < 200; ++pair)
        pairs += std::to_string(pair).substr(1);
    struct Case {
        std::string type, data, read;
        bool check = true;
    };
    // The expected text shows what filtering, padding and check characters do to the data. In
    // "*a,bc*" the stars and the comma go, the letters become capitals, and 10 + 11 + 12 = 33 adds
    // X. EAN and UPC get zeros in front, but code128C gets one behind: 123 is read as 1230. The
    // scanner reports [F1] within the data as the control character \035.
    for (const Case& each : std::initializer_list<Case>{
             {"code3Of9", code39, "CODE-39:" + code39, false},
             {"code3Of9", "*a,bc*", "CODE-39:ABCX"},
             {"codabar", "0123456789-$:/.+", "Codabar:A0123456789-$:/.+B"},
             {"codabar", "*12x34E", "Codabar:C1234D"},
             {"code2Of5Interleaved", "12a34567", "I2/5:12345670"},
             {"code2Of5Interleaved", "123456789", "I2/5:0123456789", false},
             {"code128", ascii, "CODE-128:" + ascii},
             {"code128A", "A\tbC", "CODE-128:A\tC"},
             {"code128C", pairs, "CODE-128:" + pairs},
             {"code128C", "123", "CODE-128:1230"},
             {"code128C", "12-34", "CODE-128:1234"},
             {"code128C", "12[CB]a34", "CODE-128:12a34"},
             {"code128C", "123[CB]ab[CC]45[CC]67", "CODE-128:123ab4567"},
             {"code128B", "AB[CC]123", "CODE-128:AB123"},
             {"code128B", "a[SB]b[SC]12x[SA]\tZ", "CODE-128:ab12\tZ"},
             {"code128A", "A[SH]bcD", "CODE-128:AbD"},
             {"code128B", "a[SH]\tb", "CODE-128:a\tb"},
             {"code128C", "12[F2]34[SH]56", "CODE-128:123456"},
             {"code128SSCC", "001[F1]2345", "CODE-128:001\0352345"},
             {"ean8", "123", "EAN-8:00001236"},
             {"upcA", "1", "UPC-A:000000000017"},
             {"upcA", "03600029145", "UPC-A:036000291452"},
         })
        EXPECT_EQ(scan(request(each.type, each.data, each.check)), each.read + '\n') << each.data;

    // The bars hold the first digit of an EAN-13 only in the choice of patterns for the next six,
    // so each value needs a symbol of its own. 0 is left out because such a symbol has the same
    // bars as UPC-A. The check digit behind the twelve isn't compared.
    for (char first = '1'; first <= '9'; ++first)
        EXPECT_THAT(scan(request("ean13", first + std::string{"23456789012"})),
            testing::StartsWith(std::string{"EAN-13:"} + first + "23456789012"));
}

TEST_F(SymbologyTest, TheOtherCodesHaveTheBarsOfAnotherEncoder)
{
    EXPECT_EQ(print(*make(request("code2Of5Industrial", "1234567890")))->row(10, 1),
        rowsByZint("-b C25IND --vers=1 -d 1234567890")[0]);
    // Its start and stop begin with a bar of four modules.
    std::string matrix = rowsByZint("-b C25STANDARD -d 1234567890")[0].erase(0, 1);
    // The other encoder's stop is 4 + 1 + 1 + 1 + 1 = 8 modules, so this takes one module off its
    // first bar. What is left is the wide bar of three modules that a ratio of 3 gives.
    matrix.erase(matrix.size() - 8, 1);
    EXPECT_EQ(print(*make(request("code2Of5Matrix", "1234567890", false)))->row(10, 1), matrix);

    const std::string capitals = "ABCDEFGHIJKLMNOPQRSTUVWXYZ";
    // Type, data, and the arguments that should give the same symbol. Where the data differ, the
    // arguments spell out what is expected of filtering and padding: postUSStandard fills 12345 up
    // to nine digits, the x is dropped from the RM4SCC data, and the hyphens round the Japanese
    // postal code go while the later ones stay.
    std::vector<std::array<std::string, 3>> cases = {
        {"postUS5Zip", "67890", "POSTNET -d 67890"},
        {"postUSStandard", "12345", "POSTNET -d 123450000"},
        {"postUSDPBC", "12345-6789", "POSTNET -d 12345678900"},
        {"postUKRM4SCC", "0123456789x" + capitals, "RM4SCC -d 0123456789" + capitals},
        {"postUKRM4SCC", "AB", "RM4SCC -d AB"},
        {"postAUSStandard", "3954955A4", "AUSPOST -d 39549550"},
        {"postAUSReplyPaid", "12345678", "AUSREPLY -d 12345678"},
        {"postAUSCust2", "12345678Ab #9dropped", "AUSPOST -d '12345678Ab #9'"},
        {"postJapan", "123-4567-1-2-3", "JAPANPOST -d 12345671-2-3"},
        {"postJapan", "1234567-890AKZ", "JAPANPOST -d 1234567890AKZ"},
        {"postJapan", "1234567890123456789012345", "JAPANPOST -d 12345678901234567890"},
        {"postJapan", "1234567890123456789A1", "JAPANPOST -d 1234567890123456789"},
        {"postUSImb", "00000000000000000000", "USPS_IMAIL -d 00000000000000000000"},
    };
    // The three lengths of routing code besides none. The other encoder wants a hyphen before it,
    // while the request takes one run of digits.
    for (const std::string routing : {"99999", "012345678", "01234567891"})
        cases.push_back({"postUSImb", "01234567094987654321" + routing,
            "USPS_IMAIL -d 01234567094987654321-" + routing});
    // The 64 customer characters and six capitals again, which makes 70, so that seven symbols
    // each carry ten.
    const std::string alphabet = capitals + "0123456789abcdefghijklmnopqrstuvwxyz #ABCDEF";
    for (std::size_t i = 0; i < alphabet.size(); i += 10)
        cases.push_back({"postAUSCust3", "12345678" + alphabet.substr(i, 10),
            "AUSPOST -d '12345678" + alphabet.substr(i, 10) + "'"});

    for (const auto& [type, data, arguments] : cases) {
        const auto barcode = make(request(type, data));
        auto& postal = static_cast<xqBcVarHeight&>(*barcode);
        // One point for bars and spaces makes a bar one module, as in the other encoder's rows. It
        // is set after construction because these types have widths of their own.
        postal.setBarWidth(points(1));
        postal.setSpaceWidth(points(1));
        const auto paper = print(postal);
        const std::vector<std::string> rows = rowsByZint("-b " + arguments);
        for (std::size_t i = 0; i < rows.size(); ++i) {
            // The heights differ between the two programs, so the comparison goes by share: with
            // three rows, it samples at 1/6, 1/2 and 5/6 of the height.
            std::string row = paper->row(inPoints(postal.getHeight()) * (i + 0.5) / rows.size(), 1);
            // Paper goes on to the symbol's last bar at any height, but a row of the dump ends at
            // the last bar that reaches it.
            EXPECT_EQ(row.erase(row.rfind('1') + 1), rows[i]) << data << ", row " << i;
        }
    }
}

TEST_F(SymbologyTest, WithoutAModuleWidthASymbolFillsItsBox)
{
    for (const auto& [type, data] : std::initializer_list<std::pair<const char*, const char*>>{
             {"code3Of9", "AB12"}, {"codabar", "12:34"}, {"code128", "ab12"}, {"code128C", "12345"},
             {"code128SSCC", "1234"}, {"code2Of5Industrial", "123"}, {"code2Of5Matrix", "123"},
             {"code2Of5Interleaved", "1234"}, {"ean8", "1"}, {"ean13", "1"}, {"upcA", "1"}}) {
        xqBarcodeRequest wanted = request(type, data);
        wanted.moduleWidth = {};
        wanted.availableWidth = points(200);
        const auto barcode = make(wanted);
        const double width = inPoints(barcode->getWidth());
        EXPECT_NEAR(width, 200, 0.3) << type;
        // A UPC-A is 119 modules wide: 95 of bars and 12 on either side for the outer digits. Its
        // last bar therefore ends 12 modules before the edge.
        const double margin = wanted.type == "upcA" ? 12 * width / 119 : 0;
        EXPECT_NEAR(print(*barcode)->bars.back().right + margin, width, 0.01) << type;
        // Drawing mustn't change the measured width.
        EXPECT_EQ(inPoints(barcode->getWidth()), width) << type;
    }

    xqBarcodeRequest postal = request("postUSImb", "01234567094987654321");
    postal.moduleWidth = {};
    // The default widths: 65 bars of 0.02 and the 64 spaces between them come to 2.772 inches.
    EXPECT_NEAR(make(postal)->getWidth().toUnits(MeasureUnit::inch), 65 * 0.02 + 64 * 0.023, 1e-3);
    // No data, a second digit above 4, and 21 digits, a length between the permitted 20 and 25.
    for (const char* invalid : {"", "05234567094987654321", "012345670949876543210"}) {
        const auto barcode = make(request("postUSImb", invalid));
        EXPECT_EQ(barcode->getWidth(), xqMeasurement{});
        EXPECT_TRUE(print(*barcode)->bars.empty());
    }
    // Type names are matched by case, and an unknown one gives no barcode.
    EXPECT_FALSE(CreateBarcode(request("postUS5ZIP", "12345")));
}

TEST_F(SymbologyTest, AValueThatATypeCannotHoldIsToldFromOneThatItPads)
{
    // A type, data it can hold and data it can't. Held data may still be short or have separators:
    // ean13 takes 42 and a hyphenated number of 13 digits, but refuses 14 digits or a letter.
    // Characters that drawing would drop, such as the hyphen in interleaved 12-3, make the data
    // refused here. In code128A a small letter is held only after a switch of code set.
    for (auto [type, held, refused] : std::initializer_list<std::array<std::string_view, 3>>{
             {"ean13", "42", "K-42"},
             {"ean13", "978-3-16-148410-0", "97831614841001"},
             {"upcA", "03600029145", "0360002914521"},
             {"code3Of9", "*K-42*", "K\u00e4-42"},
             {"code2Of5Interleaved", "123", "12-3"},
             {"codabar", "A12:3B", "12,3"},
             {"code128", "a[F1]b\r\nc", "K\u00e4"},
             {"code128A", "A[CB]a", "a"},
             {"code128C", "123", "12A"},
             {"postUSStandard", "12345-6789", "12345x"},
             {"postUKRM4SCC", "SW1A 1AA", "sw1a 1aa"},
             {"postUSImb", "01234567094987654321", "0123"},
             {"postJapan", "123-4567-1-2-3", "123 4567"},
             {"postAUSStandard", "12345678", "1234567A"},
             {"postAUSCust2", "12345678ab C1", "12345678ab C12"},
         }) {
        EXPECT_TRUE(make(request(type, held))->canHoldData()) << type << " " << held;
        EXPECT_FALSE(make(request(type, refused))->canHoldData()) << type << " " << refused;
    }
    // Every character is valid here, so it is the length that must be refused.
    EXPECT_FALSE(make(request("code128", std::string(100'000, '1')))->canHoldData());
}

TEST_F(SymbologyTest, BarsMakeRoomForTheText)
{
    xqBarcodeRequest wanted = request("code128", "AB[CC]1234");
    const double text = inPoints(make(wanted)->getTextHeight());
    EXPECT_NEAR(text, 9, 1.5);
    struct Case {
        xqBcTextFlags flags;
        double outerTop, outerBottom, middleTop, middleBottom, height;
    };
    // With a text height of 9, belowEmbedded leaves the outer bars at 40, ends the middle ones at
    // 31 and makes the whole 49 high. With above, all bars start at 13.5 and the whole is 53.5
    // high.
    for (const Case& each : std::initializer_list<Case>{
             {none, 0, 40, 0, 40, 40},
             {belowEmbedded, 0, 40, 0, 40 - text, 40 + text},
             {below, 0, 40 - 1.5 * text, 0, 40 - 1.5 * text, 40 + 1.5 * text},
             {aboveEmbedded, 0, 40, text + 1, 40, 41 + text},
             {above, 1.5 * text, 40, 1.5 * text, 40, 40 + 1.5 * text},
         }) {
        SCOPED_TRACE(static_cast<int>(each.flags));
        wanted.textFlags = each.flags;
        const auto barcode = make(wanted);
        const auto paper = print(*barcode);
        const Bar outer = paper->bars.front(), middle = paper->bars[paper->bars.size() / 2];
        EXPECT_THAT((std::vector{outer.top, outer.bottom, middle.top, middle.bottom,
                        inPoints(barcode->getHeight())}),
            testing::Pointwise(testing::DoubleNear(0.01),
                {each.outerTop, each.outerBottom, each.middleTop, each.middleBottom, each.height}));
        // The comparison with a bool expects one run of text, or none when the flags are none.
        ASSERT_EQ(paper->texts.size(), each.flags != none);
        for (const auto& [printed, start] : paper->texts) {
            EXPECT_EQ(printed, U"AB1234");
            // Six characters of 4.8 points are centred; the code set switch in the data isn't
            // printed and takes no room.
            EXPECT_NEAR(inPoints(start.x), (inPoints(barcode->getWidth()) - 6 * 4.8) / 2, 0.1);
        }
    }

    // The outer digits stand at the edges, the last at 119 - 4.8 = 114.2. The groups of five are
    // 24 points wide, so their centres are 39.5 and 79.5, both 20 from the middle of the symbol.
    const auto upc = print(*make(request("upcA", "03600029145")));
    const std::pair<std::u32string, double> groups[]
        = {{U"0", 0}, {U"36000", 27.5}, {U"29145", 67.5}, {U"2", 114.2}};
    ASSERT_EQ(upc->texts.size(), 4U);
    for (std::size_t i = 0; i < 4; ++i) {
        EXPECT_EQ(upc->texts[i].first, groups[i].first);
        EXPECT_NEAR(inPoints(upc->texts[i].second.x), groups[i].second, 0.1);
    }

    for (const char* type : {"postUS5Zip", "postUKRM4SCC"}) {
        wanted = request(type, "1234");
        wanted.textFlags = above;
        const auto barcode = make(wanted);
        const auto paper = print(*barcode);
        ASSERT_EQ(paper->texts.size(), 1U);
        EXPECT_NEAR(inPoints(paper->texts[0].second.x),
            inPoints(barcode->getWidth() - barcode->getTextWidth()) / 2, 0.1);
        // The first bar of both codes reaches the top of the symbol, so its top shows the distance
        // from the text: 2 millimetres, converted to points.
        EXPECT_NEAR(paper->bars[0].top, text + 72 * 2 / 25.4, 0.01);
    }
}

TEST_F(SymbologyTest, ABarcodeInATextFollowsItsData)
{
    xqTextBlock& text = fill("x");
    // Set within the block and used after it. The barcode made there is gone by then, so the tests
    // below work on the one that the text holds.
    xqBcEmbed* embed = nullptr;
    {
        xqBarcodeRequest wanted = request("code3Of9", "ABC");
        wanted.textFlags = below;
        const auto barcode = CreateBarcode(wanted);
        barcode->setTextAttr(attr);
        embed = static_cast<xqBcEmbed*>(xqTextPosnBase(&text).insertEmbed(xqBcEmbed{*barcode}));
    }
    xqBarcode& barcode = embed->getBarcode();
    EXPECT_NEAR(inPoints(barcode.getTextWidth()), 4 * cell, near);
    // Start, ABCX and stop are six characters. Each has three wide and six narrow elements and a
    // gap, 3 * 3 + 6 + 1 = 16 modules, and the last gap isn't counted.
    EXPECT_NEAR(caretX(1), 6 * 16 - 1, near);

    // Setting the text of a copied field must leave the barcode alone. Appending to its own field
    // must change the check character, as 33 + 1 = 34 is Y, and move the caret behind the embedded
    // barcode by 16.
    xqBcField{barcode.getDataField()}.setText("of a copy");
    EXPECT_EQ(barcode.getDisplayText(), U"ABCX");
    barcode.getDataField().appendText("1");
    EXPECT_EQ(barcode.getDisplayText(), U"ABC1Y");
    EXPECT_NEAR(caretX(1), 7 * 16 - 1, near);

    Paper paper;
    text.createDisplay().drawWith(paper, {});
    // A character of this code has five bars.
    EXPECT_EQ(paper.bars.size(), 7U * 5);
    EXPECT_EQ(print(*barcode.clone())->bars, print(barcode)->bars);
}
