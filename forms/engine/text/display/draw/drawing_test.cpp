/*
 * Draws small texts onto a recording driver and compares what it was asked to do. The fixture
 * fills a block through LineTest, passes one line to DrawLine and returns the recorder's log, in
 * which 'text'@6 is a text at 6 points and red[6-12] a fill. Strokes and baselines are kept apart
 * from the log, for checks finer than whole points. In the fixture's own font a character is 6
 * points wide. Within a test, attr, request and the recorder's switches carry over from one draw
 * to the next.
 */
#include "forms/engine/fonts/font_item.h"
#include "forms/engine/text/display/draw/line_drawing.h"
#include "forms/engine/text/display/draw/text_layout.h"
#include "forms/engine/text/display/line/testing.h"
#include "forms/engine/text/styles/lists.h"

#include <gmock/gmock.h>

#include <cmath>

namespace {

double toPoints(const xqMeasurement& length)
{
    return length.toUnits(MeasureUnit::point);
}

// Tells what it is asked to draw, in whole points.
class Recorder : public xqGfxEnv, public xqGfxDriver {
public:
    struct Stroke {
        double x0, x1, y, width;
    };

    Recorder() { setResolution(72, 72); }

    std::string log;
    std::vector<Stroke> strokes;
    std::vector<xqMeasurement> baselines; // of the texts
    bool isScreen = false;
    bool spacesLetters = false;
    bool tellsRanges = false;
    bool isTurned = false; // as the reader of vertical lines holds the page

private:
    static std::string at(const xqMeasurement& x)
    {
        return std::to_string(std::lround(toPoints(x)));
    }
    static std::string nameOf(const xqGfxColour& colour)
    {
        // Tells apart only the colours in use here. White is full in red too, so green is tested
        // first; black gives no name.
        return colour.getGreen() == 1 ? "white" : colour.getRed() == 1 ? "red" : "";
    }
    xqMeasurePoint seen(const xqMeasurePoint& point) const
    {
        // Turns a position on a vertical line back into the one its reader sees, so that both
        // directions can be held against the same numbers. Texts, strokes and fills pass through
        // here, but the clip does not.
        return FromFramePoint({isTurned ? points(300) : xqMeasurement(), {}}, isTurned, point);
    }
    void write(const std::string& what)
    {
        baselines.push_back(seen(getAbsCurrentPoint()).y);
        log += nameOf(getTextAttr()->getColour()) + "'" + what + "'@"
            + at(seen(getAbsCurrentPoint()).x) + " ";
    }

    xqGfxDriver* getDriver() override { return this; }
    void absLineTo(const xqMeasurePoint& to, std::uint32_t) override
    {
        strokes.push_back({toPoints(seen(getAbsCurrentPoint()).x), toPoints(seen(to).x),
            toPoints(seen(to).y), toPoints(getLineAttr()->width)});
    }
    void absDrawRect(const xqMeasureRect& rect, std::uint32_t) override
    {
        log += nameOf(getFillAttr()->getColour()) + "[" + at(seen(rect.getTopLeft()).x) + "-"
            + at(seen(rect.getBottomRight()).x) + "] ";
    }
    void absDrawText(const xqString& text) override { write(std::string(text)); }
    void absDrawChars(std::span<const std::uint32_t> glyphs) override
    {
        // Glyph numbers depend on the font, so each glyph is logged as one #.
        write(std::string(glyphs.size(), '#'));
    }
    void setRunStyle(std::int64_t start, std::int64_t count) override
    {
        if (tellsRanges)
            log += std::to_string(start) + "+" + std::to_string(count);
    }
    bool canSetCharSpacing() const override { return spacesLetters; }
    bool hasContentHandler() const override { return true; }
    void beginStyle(const xqGfxStyle&) override { log += "< "; }
    void endStyle(const xqGfxStyle&) override { log += "> "; }
    void applyClip(const xqMeasureRect& clip) override
    {
        if (clip != xqGfxDriver::getDeviceRect())
            log += "clip" + at(clip.x0()) + " ";
    }
    xqGfxDevInfo getDevInfo() const override { return {}; }
    std::int64_t getDeviceHeight() const override { return 1000; }
    std::int64_t getDeviceWidth() const override { return 1000; }
    bool isInteractive() const override { return isScreen; }
};

class DrawingTest : public LineTest {
protected:
    DrawingTest()
    {
        // With this flag off, a white fill would come before the texts in the log.
        attr.setFlag(xqTextAttr::BackgroundFlag, true);
        request.setClip({points(-1000), {}, points(1000), {}});
    }

    std::string draw(std::size_t lineIndex = 0)
    {
        recorder.log.clear();
        recorder.strokes.clear();
        recorder.baselines.clear();
        const xqGfxDrawing drawing(recorder);
        // The drawing lives only for this call, so the driver is set again each time.
        request.driver = &drawing.driver();
        isComplete = DrawLine(line(lineIndex), request);
        return recorder.log;
    }
    std::string draw(const xqString& text)
    {
        fill(text);
        return draw();
    }
    std::string drawWithTabs(const xqString& stops, const xqString& text = "a\tb")
    {
        xqTextTabList tabs;
        EXPECT_TRUE(tabs.parse(stops, true, false));
        attr.setTabs(tabs);
        return draw(text);
    }
    std::string strokeRanges() const
    {
        std::string text;
        for (const Recorder::Stroke& stroke : recorder.strokes)
            text += std::to_string(std::lround(stroke.x0)) + "-"
                + std::to_string(std::lround(stroke.x1)) + " ";
        return text;
    }

    static constexpr xqGfxColour red{255, 0, 0, 255};
    Recorder recorder;
    xqTextDrawRequest request{{recorder}};
    bool isComplete = false;
};

TEST_F(DrawingTest, GlyphsThatFollowEachOtherAreOneCall)
{
    EXPECT_EQ(draw("one two"), "'one two'@0 ");
    restyle(1, 3, [](xqTextAttr& a) { a.setColour(red); });
    EXPECT_EQ(draw(), "'o'@0 red'ne'@6 ' two'@18 ");
    // The tab goes out as a space and sends b to 36. The control character U+202A is not drawn and
    // doesn't split the run.
    EXPECT_EQ(draw("a\tb\u202Ac"), "'a '@0 'bc'@36 ");
    // In this mode a call ends after a space, so the second word is placed on its own at 4 * 6 =
    // 24.
    request.context.whiteSpaceMode = 2;
    EXPECT_EQ(draw("one two"), "'one '@0 'two'@24 ");

    attr.setMeasure(xqTextAttr::LetterSpacing, points(1));
    // Each step is 6 + 1 = 7 points. A driver that can't space letters gets a call for each; one
    // that can gets them together.
    EXPECT_EQ(draw("abc"), "'a'@0 'b'@7 'c'@14 ");
    recorder.spacesLetters = true;
    EXPECT_EQ(draw(), "'abc'@0 ");
}

TEST_F(DrawingTest, DriversLearnWhichTextTheyDraw)
{
    recorder.tellsRanges = true;
    // The Hebrew letters come in visual order: character 4 at 18, then character 3 at 24.
    EXPECT_EQ(draw("ab אב"), "0+3'ab '@0 4+1'#'@18 3+1'#'@24 ");
    recorder.tellsRanges = false;
    fill("ab cd ef");
    xqTextRange(block.get(), 3, 5).wrapInStyle(xqStyleAnchor());
    EXPECT_EQ(draw(), "'ab '@0 < 'cd'@18 > ' ef'@30 ");
}

TEST_F(DrawingTest, ClipAndSelectionLeaveGlyphsOut)
{
    request.setClip({points(9), {}, points(20), {}});
    // b spans 6-12 and d 18-24, so the clip cuts through both, yet they are drawn whole. Only
    // glyphs wholly outside it are left out.
    EXPECT_EQ(draw("abcdef"), "'bcd'@6 ");
    EXPECT_TRUE(isComplete);
    request.setClip({{}, {}, points(100), {}});
    // c ends at 18. A selection up to 17.6 still takes it in; one up to 17.4 doesn't, and then the
    // line counts as incomplete.
    for (auto [shortBy, drawn] : {std::pair(0.4, "'abc'@0 "), {0.6, "'ab'@0 "}}) {
        const xqMeasureRect selection({}, {}, points(3 * cell - shortBy), {});
        request.setSelection(&selection);
        EXPECT_EQ(draw("abc  "), drawn);
        EXPECT_EQ(isComplete, shortBy < 0.5);
    }
}

TEST_F(DrawingTest, BackgroundsAndHighlightsLieUnderTheText)
{
    attr.setFlag(xqTextAttr::BackgroundFlag, false);
    // The fill ends with the last letter at 18, not with the trailing spaces.
    EXPECT_EQ(draw("abc  "), "white[0-18] 'abc  '@0 ");

    xqTextHighlight highlight(GetStockColour(ColourKind::white), red, nullptr);
    highlight.setRange(xqTextRange(block.get(), 1, 2));
    request.context.firstHighlight = &highlight;
    // With a highlight set, the trailing spaces are filled too, up to 5 * 6 = 30.
    EXPECT_EQ(draw(), "white[0-6] red[6-12] white[12-30] 'abc  '@0 ");
    std::vector<xqMeasureRect> rects;
    EXPECT_TRUE(CollectLineSelectionRects(line(0), highlight, {}, rects));
    ASSERT_EQ(rects.size(), 1u);
    EXPECT_NEAR(toPoints(rects[0].x1()), 2 * cell, near);
    EXPECT_EQ(rects[0].getHeight(), line(0).getHeight());
}

TEST_F(DrawingTest, OnAScreenAGlyphChangesColourWhereItsSpanEnds)
{
    recorder.isScreen = true;
    attr.setFontParts("Noto Serif", points(20), 400, 1);
    attr.setEnum(xqTextAttr::Ligatures, 1);
    ASSERT_EQ(layOut("fi").getGlyphCount(), 1u);
    xqTextHighlight highlight(GetStockColour(ColourKind::white), red, nullptr);
    highlight.setRange(xqTextRange(block.get(), 1, 2));
    request.context.firstHighlight = &highlight;
    // The ligature is drawn a second time in white, with the clip starting at the caret between
    // its two letters.
    const std::string middle = std::to_string(std::lround(caretX(1)));
    EXPECT_TRUE(draw().ends_with("'#'@0 clip" + middle + " white'#'@0 ")) << recorder.log;
}

TEST_F(DrawingTest, DecorationsFollowWordsAndFonts)
{
    attr.setUnderline(TextLineCode::single);
    draw("ab cd  ");
    EXPECT_EQ(strokeRanges(), "0-30 ");
    const double descent = toPoints(attr.getFontInstance().getDescent());
    const double baseline = toPoints(line(0).getBaseline(true));
    // 0.44 is the offset of 0.4 plus a quarter of the thickness of 0.16.
    EXPECT_NEAR(recorder.strokes[0].y, baseline + 0.44 * descent, 0.002);
    EXPECT_NEAR(recorder.strokes[0].width, 0.16 * descent, 0.002);

    restyle(3, 5, [](xqTextAttr& a) { a.setBaselineShift(points(2)); });
    draw();
    // An underline isn't cut where the height changes, so the lowered cd pulls the whole stroke
    // down by 2 points.
    EXPECT_NEAR(recorder.strokes.at(0).y, baseline + 2 + 0.44 * descent, 0.002);

    attr.setUnderline(TextLineCode::twiceWords);
    draw("ab cd");
    // Only words are underlined, so nothing lies from 12 to 18. The two strokes of a word share a
    // range and are 0.9 - 0.4 = 0.5 descents apart.
    EXPECT_EQ(strokeRanges(), "0-12 0-12 18-30 18-30 ");
    EXPECT_NEAR(recorder.strokes[1].y - recorder.strokes[0].y, descent / 2, 0.002);

    attr.setUnderline(TextLineCode::none);
    attr.setLineThrough(TextLineCode::single);
    fill("abcd");
    restyle(2, 4, [](xqTextAttr& a) { a.setSize(points(20)); });
    draw();
    // The doubled font starts a new stroke at 12, which ends at 12 + 2 * 12 = 36. It lies higher
    // because its ascent is greater.
    EXPECT_EQ(strokeRanges(), "0-12 12-36 ");
    EXPECT_LT(recorder.strokes[1].y, recorder.strokes[0].y);

    attr.setLineThrough(TextLineCode::none);
    attr.setOverline(TextLineCode::twice);
    draw("אב");
    EXPECT_EQ(strokeRanges(), "0-12 0-12 ");
    EXPECT_NEAR(
        recorder.strokes[0].width, 0.03 * toPoints(attr.getFontInstance().getAscent()), 0.002);
}

TEST_F(DrawingTest, ObjectsDrawThemselvesAtTheirCorner)
{
    using enum xqTextEmbed::VerticalAlign;
    for (const auto alignment : {baseline, top, bottom}) {
        fill("a\nbc");
        auto* box = static_cast<BoxEmbed*>(
            xqTextPosnBase(block.get(), 3).insertEmbed(BoxEmbed(20, 4, alignment)));
        // The box went in ahead of c. It is 20 wide, so it fills 6-26 and pushes c to 26.
        EXPECT_EQ(draw(1), "'b'@0 'c'@26 ");
        ASSERT_TRUE(box->drawnAt);
        const xqMeasurement y = alignment == top ? line(1).getTop()
            : alignment == baseline              ? line(1).getBaseline(false) - points(4)
                                    : line(1).getTop() + line(0).getHeight() - points(4);
        EXPECT_EQ(*box->drawnAt, (xqMeasurePoint{points(cell), y}));
    }
}

TEST_F(DrawingTest, RulesFillTheRoomOfATab)
{
    // The room runs from the end of a at 6 to the stop, and only strokes that fit whole are drawn.
    // Dashes of 2pt are 8 long and 4 apart, and a third at 30 would pass 31. With a pitch of 9,
    // "none" counts from 6, while "page" takes multiples of 9: 9 and 18, but 27-33 is too long. A
    // negative pitch, or a dot longer than the room, gives nothing.
    for (auto [stops, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"left leader (rule (solid)) 30pt", "6-30 "},
             {"left leader (rule (dotted 4pt)) 30pt", "6-10 14-18 22-26 "},
             {"left leader (rule (dashed 2pt)) 31pt", "6-14 18-26 "},
             {"left leader (rule (dashed) none 9pt) 31pt", "6-12 15-21 24-30 "},
             {"left leader (rule (dashed) page 9pt) 31pt", "9-15 18-24 "},
             {"left leader (rule (dashed) none -9pt) 31pt", ""},
             {"left leader (rule (dotted 30pt)) 30pt", ""},
         }) {
        drawWithTabs(stops);
        EXPECT_EQ(strokeRanges(), expected) << stops;
    }
    // For a document of this version, the rule of a tab isn't drawn.
    legacy.setForVersion(207);
    drawWithTabs("left leader (rule (solid)) 30pt");
    EXPECT_EQ(strokeRanges(), "");
}

TEST_F(DrawingTest, LeadersRepeatTextWithinBounds)
{
    // Dots stand every 10 points from 6, and one at 36 would pass the stop at 33. The tab itself
    // follows as a space.
    EXPECT_EQ(drawWithTabs("left leader (dots none 10pt) 33pt"),
        "'a'@0 '.'@6 '.'@16 '.'@26 ' '@6 'b'@33 ");
    // The tab in its text would have such a leader too.
    EXPECT_EQ(drawWithTabs(
                  "left leader (use-content ('-\t')) 12pt left leader (use-content ('-\t')) 45pt",
                  "abc\td"),
        "'abc'@0 '- '@18 '- '@30 ' '@18 'd'@45 ");

    // A dot every 0.002 points over 284 would make 142,000 strokes; drawing stops at 10,000.
    drawWithTabs("left leader (rule (dotted 0.001pt)) 290pt");
    EXPECT_EQ(recorder.strokes.size(), 10'000u);
    // One point of clip holds 1 / 0.002 = 500 dots. They lie far beyond the first 10,000, which
    // end near 26, so dots outside the clip don't use up the limit.
    request.setClip({points(200), {}, points(201), {}});
    draw();
    EXPECT_NEAR(recorder.strokes.size(), 500, 2);
}

TEST_F(DrawingTest, TheLeaderOfASelectedTabIsSelected)
{
    recorder.isScreen = true;
    drawWithTabs("left leader (dots) 20pt");
    xqTextHighlight highlight(GetStockColour(ColourKind::white), red, nullptr);
    request.context.firstHighlight = &highlight;
    highlight.setRange(xqTextRange(block.get(), 1, 2));
    // Each repeat gets its own fill under a white dot. A third would end at 24, past the stop at
    // 20.
    EXPECT_THAT(draw(), testing::HasSubstr("red[6-12] white'.'@6 red[12-18] white'.'@12 "));
    highlight.setRange(xqTextRange(block.get(), 0, 1));
    EXPECT_THAT(draw(), testing::HasSubstr(" '.'@6 '.'@12 "));
}

TEST_F(DrawingTest, LatinInVerticalLinesIsTheSamePictureTurned)
{
    attr.setUnderline(TextLineCode::single);
    attr.setFlag(xqTextAttr::BackgroundFlag, false);
    attr.setEnum(xqTextAttr::SpacingClassMode, 1);
    // The margin sets the line's start apart from the page's edge, which matters to leaders that
    // align to the page.
    attr.setMeasure(xqTextAttr::MarginLeft, points(4));
    for (const char* stops :
        {"left leader (dots page 10pt) 50pt", "left leader (rule (dashed) page 9pt) 50pt"}) {
        const auto picture = [&](bool isVertical) {
            // The assignment turns the recorder and the text together.
            attr.setEnum(xqTextAttr::GlyphProgression, recorder.isTurned = isVertical);
            drawWithTabs(stops, "x\nab\tcd");
            std::string all = draw(1);
            all += strokeRanges();
            for (const Recorder::Stroke& stroke : recorder.strokes)
                all += std::to_string(stroke.y) + ' ';
            for (const xqMeasurement& baseline : recorder.baselines)
                EXPECT_EQ(baseline, line(1).getBaseline(false)) << isVertical;
            return all;
        };
        EXPECT_EQ(picture(true), picture(false)) << stops;
    }
}

TEST_F(DrawingTest, IdeographsStandUprightOnTheMiddleOfAVerticalLine)
{
    attr.setFontParts("Noto Sans CJK JP", tenPoints, 400, 1);
    attr.setEnum(xqTextAttr::GlyphProgression, recorder.isTurned = true);
    // The driver may get characters or glyph numbers. The upright pair is one run of 2 * 10
    // points, so the a follows at 20.
    EXPECT_THAT(draw("日「a"), testing::MatchesRegex("'(日「|##)'@0 '[a#]'@20 "));
    EXPECT_EQ(recorder.baselines.at(0), FromMillipoints(line(0).getMetrics().getBaseline(true)));
    EXPECT_EQ(recorder.baselines.at(1), line(0).getBaseline(true));

    xqTextLayout layout;
    layout.build(*block, false);
    const auto& runs = layout.getLines().at(0)->getRuns();
    // The layout must choose the same glyph for the bracket as the drawn line does.
    EXPECT_EQ(runs.at(0)->glyphs.at(1), line(0).getGlyph(1).id);
    EXPECT_EQ(runs.at(1)->displacement.y, xqMeasurement());
}

TEST_F(DrawingTest, OldDocumentsHaveLinesOfTheirTallestRun)
{
    legacy.setForVersion(200);
    const xqFontInstance font = attr.getFontInstance();
    const xqMeasurement height = tenPoints + font.getLineGap();
    const xqMeasurement baseline = font.getLineGap() + font.getFontAscent();
    // A positive shift lowers. Raising b by 3 adds 3 above and moves the baseline down by as much;
    // lowering it adds 3 below and leaves the baseline.
    for (auto [shift, above, below] : {std::tuple{0, 0, 0}, {-3, 3, 0}, {3, 0, 3}}) {
        fill("ab");
        restyle(1, 2, [by = shift](xqTextAttr& a) { a.setBaselineShift(points(by)); });
        draw();
        EXPECT_EQ(line(0).getHeight(), height + points(above + below)) << shift;
        EXPECT_EQ(recorder.baselines.at(0), baseline + points(above)) << shift;
    }
    attr.setMeasure(xqTextAttr::LineHeight, points(20));
    fill("a\nb");
    // The set height leaves the first line alone. The second gets the extra 20 - 10 = 10 points
    // above its text.
    EXPECT_EQ(line(0).getHeight(), height);
    EXPECT_EQ(line(1).getHeight(), points(20));
    EXPECT_EQ(line(1).getBaseline(true), points(10) + font.getFontAscent());
}

TEST_F(DrawingTest, ALayoutTellsWhichGlyphsShowWhichText)
{
    using Boundary = xqTextLayoutLine::Boundary;
    xqTextTabList tabs;
    tabs.parse("left leader (dots) 20pt", true, false);
    attr.setTabs(tabs);
    attr.setFontParts("Noto Sans", tenPoints, 400, 1);
    fill("x\tone\nzażółć\u2029سلام עולם\u2029น้ำ か\u3099");
    xqTextLayout layout;
    ASSERT_TRUE(layout.build(*block, false));
    ASSERT_EQ(layout.getLines().size(), 4u);

    const char* texts[] = {"x\tone\n", "zażółć\u2029", "سلام עולם\u2029", "น้ำ か\u3099"};
    const Boundary ends[]
        = {Boundary::lineFeed, Boundary::paragraph, Boundary::paragraph, Boundary::text};
    for (std::size_t i = 0; i < 4; ++i) {
        const xqTextLayoutLine& laidOut = *layout.getLines()[i];
        EXPECT_EQ(laidOut.getText(), texts[i]);
        EXPECT_EQ(laidOut.endKind, ends[i]);
        std::vector<bool> isShown(laidOut.getCharCount());
        std::size_t glyphs = 0;
        // Each character must belong to a cluster, and the clusters, in their order, must name the
        // glyphs 0, 1, 2 and so on with no gap or repeat.
        for (const xqGfxCluster& cluster : laidOut.clusters) {
            cluster.chars.forEach([&](std::size_t index) { isShown.at(index) = true; });
            cluster.glyphs.forEach([&](std::size_t glyph) { EXPECT_EQ(glyph, glyphs++); });
        }
        EXPECT_EQ(glyphs, laidOut.getGlyphCount());
        EXPECT_EQ(std::ranges::count(isShown, false), 0) << texts[i];
        // Glyph 0 is what a font shows for a character it lacks.
        for (const auto& run : laidOut.getRuns())
            EXPECT_EQ(std::ranges::count(run->glyphs, 0u), 0) << texts[i];
    }
    EXPECT_EQ(layout.getLines()[0]->startKind, Boundary::text);
    EXPECT_EQ(layout.getLines()[1]->getRuns()[0]->displacement, xqMeasurePoint());
    EXPECT_TRUE(layout.getLines()[2]->getRuns()[0]->isRightToLeft);
}

TEST_F(DrawingTest, ALayoutKeepsAttributesAsTheyWereGiven)
{
    fill("x2");
    restyle(1, 2, [](xqTextAttr& a) {
        xqTextValue raised;
        raised.parseBaselineShift("super");
        a.setBaselineShift(raised);
    });
    xqTextLayout layout;
    layout.build(*block, true);
    const auto& runs = layout.getLines().at(0)->getRuns();
    ASSERT_EQ(runs.size(), 2u);
    EXPECT_EQ(runs[1]->glyphs, std::vector<std::uint32_t>{'2'});
    // Being raised neither shrinks the 2 nor moves its origin in the layout.
    EXPECT_EQ(runs[1]->attr->getSize(), tenPoints);
    EXPECT_EQ(runs[1]->origin.y, runs[0]->origin.y);
}

TEST_F(DrawingTest, SubsetsGetTheGlyphsThatAreDrawn)
{
    service.setSubsetThreshold(100);
    attr.setFontParts("Noto Serif", tenPoints, 400, 1);
    attr.setEnum(xqTextAttr::Ligatures, 1);
    const xqTextDispLine& drawn = layOut("afi");
    xqFontItem& font = *attr.getFontInstance().getFontInfo();
    // No draw call is made here: laying out already records the glyphs. The a is noted with its
    // character, but the ligature, which shows two, with 0 and in the fallback font.
    EXPECT_TRUE(font.getUsedGlyphs().contains({drawn.getGlyph(0).id, U'a'}));
    EXPECT_TRUE(font.getFallbackItem()->getUsedGlyphs().contains({drawn.getGlyph(1).id, 0}));
}

TEST_F(DrawingTest, OddTextAndOddSizesAreDrawnToo)
{
    xqString marks = "a";
    for (int i = 0; i < 2000; ++i)
        marks.appendCodePoint(0x301);
    // Each round starts from these attributes again, so that no odd value is left over from the
    // last.
    const xqTextAttr sound = attr;
    for (const xqString& text : {marks, xqString("\u0301\u200D \u202E\t\uFFFCx\x01 \U0010FFFF"),
             xqString("\u200D"), xqString("\t\t"), xqString("سلام\t1.5 \u0E33")}) {
        for (const double length : {0., -7., 1e12}) {
            for (const Align alignment : {Align::justifyAll, Align::radix, Align::combCenter}) {
                attr = sound;
                attr.setSize(points(length)); // no font at all when it is negative
                // Runs through the measures by number, so what it covers depends on the order of
                // the enum.
                for (int id = xqTextAttr::LineHeight; id <= xqTextAttr::ExtraSpacing; ++id)
                    attr.setMeasure(static_cast<xqTextAttr::MeasureId>(id), points(length));
                attr.setBaselineShift(points(length));
                attr.setHorizontalAlign(alignment);
                attr.setUnderline(TextLineCode::twice);
                fill(text, 30);
                xqTextHighlight highlight(red, red, block.get());
                request.context.firstHighlight = &highlight;
                // There is no picture to compare. Each line must get through drawing and take a
                // hit, and the caret at the end of the text must be neither infinite nor NaN.
                for (std::size_t i = 0; i < lineCount(); ++i) {
                    draw(i);
                    xqTextPosnBase hit;
                    EXPECT_NE(
                        line(i).hitTest(block.get(), {}, hit, true), xqTextLineStatus::outside);
                }
                EXPECT_TRUE(std::isfinite(caretX(block->getCharCount())));
            }
        }
    }
}

}
