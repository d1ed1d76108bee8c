// One key in the middle of a text of 100,000 characters may cost 1.5 times what it does in one of
// 10,000: its insertion, the layout, the caret and the drawing of what has changed. A first layout
// takes no longer than Pango's, which must end its lines at the same places. Building a text piece
// by piece and numbering a list take linear time, and so does one line that is hard to shape.

#include "bench/viewer.h"
#include "forms/engine/graphics/attr_pool.h"
#include "forms/engine/text/display/draw/line_drawing.h"
#include "forms/engine/text/edit/editor.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/display_streams.h"
#include "forms/fields/appearance/fonts/document/font_services.h"
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"
#include "pellumo/api/core_tool.h"

#include <benchmark/benchmark.h>
#if __has_include(<pango/pangocairo.h>)
#include <pango/pangocairo.h>
#define HAS_PANGO
#endif

#include <cstring>
#include <random>

namespace {

constexpr int lineWidth = 400; // points
// Counted in characters, with the separator at the end. In UTF-8 a paragraph has 502 bytes,
// because U+2029 takes three.
constexpr std::size_t paragraphLength = 500;

// Created on the first call, after the viewer has been started, and never deleted, so the
// reference stays valid for all blocks until the program ends.
const xqTextServicePair& services()
{
    static const auto* const pair = [] {
        pellumo::startViewer();
        return new xqTextServicePair{
            new xqGfxAttrPool, &GetFontServiceForDocument(CoreTool.newScratchDoc(), false)};
    }();
    return *pair;
}

// From the middle outwards the same, however long it is.
std::string latinText(std::size_t length)
{
    std::string text;
    for (std::size_t start = 0; start < length; start += paragraphLength) {
        // The seed is the distance from the middle. In 10,000 characters the paragraph at 5,000
        // gets seed 0, in 100,000 the one at 50,000 does, and their neighbours agree likewise.
        // Before the middle the subtraction wraps around, to the same seed in both lengths.
        std::mt19937 random(start - length / 2);
        std::string paragraph;
        while (paragraph.size() < paragraphLength) {
            for (std::size_t letters = 1 + random() % 9; letters > 0; --letters)
                paragraph += static_cast<char>('a' + random() % 26);
            paragraph += ' ';
        }
        // Cuts the paragraph to 498 characters and adds an x and the separator, which makes 500.
        // The x keeps it from ending in a space where the cut falls behind a word.
        text += paragraph.substr(0, paragraphLength - 2) + "x\u2029";
    }
    return text;
}

std::unique_ptr<xqTextBlock> newBlock(const std::string& text)
{
    auto block = std::make_unique<xqTextBlock>();
    block->setServices(services());
    block->setWidth(xqMeasurement::of(lineWidth, MeasureUnit::point));
    block->setText(xqString(text));
    xqTextAttr attr(true);
    attr.setServices(services());
    // The size is in thousandths of a point, so this is 10 points, the size that layOutWithPango
    // uses before scaling. Both must stay the same for the lines to agree.
    attr.setFontParts("Liberation Sans", {MeasureUnit::point, 10000}, xqTextAttr::normalWeight, 1);
    attr.setLocale("en_US");
    // Applied after setText, so that the range covers the text just set.
    xqTextRange(block.get()).setTextAttr(attr);
    return block;
}

// Takes the place of a window. It collects the rectangles that the engine declares out of date,
// and its driver discards what is drawn, so that the engine's work is measured without that of a
// graphics library.
class Screen : public xqGfxEnv, public xqGfxConnect {
public:
    void invalidate(const xqMeasureRect& rect, bool) override { damage.push_back(rect); }
    void invalidateTarget(xqGfxEnv*, const xqMeasureRect& rect, bool) override
    {
        damage.push_back(rect);
    }
    // Grows with each invalidation until someone empties it, as oneKey does after each key.
    std::vector<xqMeasureRect> damage;

private:
    struct Driver : xqGfxDriver {
        // At 72,000 dots per inch a device unit is a thousandth of a point, so the height and
        // width below are 800 and 600 points.
        Driver() { setResolution(72000, 72000); }
        void absLineTo(const xqMeasurePoint&, std::uint32_t) override { }
        void absDrawRect(const xqMeasureRect&, std::uint32_t) override { }
        // Uses the length, so that the compiler can't drop the making of the string.
        void absDrawText(const xqString& text) override { benchmark::DoNotOptimize(text.length()); }
        xqGfxDevInfo getDevInfo() const override
        {
            return {classId, 72000, xqGfxDevInfo::Snap::none};
        }
        std::int64_t getDeviceHeight() const override { return 800'000; }
        std::int64_t getDeviceWidth() const override { return 600'000; }
        bool isInteractive() const override { return true; }
        void applyClip(const xqMeasureRect&) override { }
    };
    xqGfxDriver* getDriver() override { return &driver_; }
    Driver driver_;
};

// Types a sentence and takes it out again, so that the paragraph gains a line and loses it.
void oneKey(benchmark::State& state)
{
    const auto length = static_cast<std::size_t>(state.range(0));
    const auto block = newBlock(latinText(length));
    xqTextAttr changes[2];
    changes[0].setWeight(xqTextAttr::boldWeight);
    changes[1].setUnderline(TextLineCode::single);
    // Formats 12 of every 50 characters, bold and underlined in turn: 20 to 32 are bold, 70 to 82
    // underlined. That splits the text into many runs, and it is done before there is a display,
    // outside the timing.
    for (std::size_t start = 20; start < length; start += 50)
        xqTextRange(block.get(), start, start + 12).setTextAttr(changes[start / 50 % 2]);

    Screen screen;
    xqTextDisplay& display = block->createDisplay(nullptr, &screen);
    // The screen has two roles: the display and the editor get it as their environment, and here
    // it follows the display's own connection.
    display.getConnection().setNextConnection(&screen);
    xqTextEditor editor(block.get(), &screen);
    // Half a paragraph behind the middle: 5,250 of 10,000 characters, or 50,250 of 100,000. Both
    // lie at the same place in the paragraph with seed 0, so the keys meet the same words in
    // either length.
    const std::size_t middle = length / 2 + paragraphLength / 2;
    editor.select(xqTextRange(block.get(), middle, middle));
    // Keeps the width of the text but only 600 points of its height, beginning 300 above the
    // caret, as a window would show it. Without this limit the drawing would grow with the text.
    xqMeasureRect window = display.getTextRect(false);
    window.setTopAndHeight(
        editor.getSelectionStartPoint().y - xqMeasurement(MeasureUnit::point, 300'000),
        {MeasureUnit::point, 600'000});

    constexpr std::size_t sentence = 100;
    std::size_t key = 0;
    for (auto _ : state) {
        // Of each 200 keys the first 100 insert and the others delete, so the text is never more
        // than 100 characters longer than at the start, however many rounds are run.
        if (key++ % (2 * sentence) < sentence)
            editor.insertChar("quick "[key % 6]);
        else
            editor.deleteChar(false);
        // The exchange empties the list before the drawing starts, so what is invalidated
        // meanwhile waits for the next key and the loop's own list doesn't change under it.
        for (const xqMeasureRect& rect : std::exchange(screen.damage, {}))
            display.draw({screen}, IntersectRects(rect, window));
    }
}
BENCHMARK(oneKey)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMicrosecond);

void firstLayout(benchmark::State& state)
{
    const std::string text = latinText(100'000);
    // Each round needs a new block, since an existing one would already have its layout. Setting
    // the text and its attributes is therefore timed too.
    for (auto _ : state)
        newBlock(text)->createDisplay();
}
BENCHMARK(firstLayout)->Unit(benchmark::kMillisecond);

void appendWhileShown(benchmark::State& state)
{
    for (auto _ : state) {
        const auto block = newBlock("a");
        // The display exists before the first append, so each piece is added to a text that is
        // already laid out.
        block->createDisplay();
        for (std::int64_t i = 0; i < state.range(0); ++i)
            block->appendText(" some words");
    }
}
BENCHMARK(appendWhileShown)->Arg(1'000)->Arg(10'000)->Unit(benchmark::kMillisecond);

void numberedList(benchmark::State& state)
{
    xqString text;
    for (std::int64_t i = 0; i < state.range(0); ++i)
        text.append("an item\u2029");
    for (auto _ : state) {
        // A new block in each round, so that the list style is applied to plain paragraphs each
        // time.
        const auto block = newBlock(std::string(text));
        xqTextRange(block.get()).wrapInStyle(xqStyleOrderedList());
        block->createDisplay();
    }
}
BENCHMARK(numberedList)->Arg(1'000)->Arg(10'000)->Unit(benchmark::kMillisecond);

// Laid out, drawn while it is all selected, and stepped in.
void oneHardLine(benchmark::State& state, const char* typeface, std::u32string_view unit)
{
    std::u32string text;
    // Adds whole units, so the text may become a little longer than asked for: 5,000 characters of
    // "office " end at 5,005.
    while (std::ssize(text) < state.range(0))
        text += unit;
    xqTextAttr attr;
    attr.setServices(services());
    attr.setTypeface(typeface);
    // Ligatures and kerning make the shape of a letter depend on its neighbours, so a long line
    // can't simply be shaped letter by letter.
    attr.setEnum(xqTextAttr::Ligatures, 1);
    attr.setFlag(xqTextAttr::Kerning, true);
    for (auto _ : state) {
        const auto block = newBlock(std::string(xqString(text)));
        // Wide enough for everything to stay on one line: 50,000 characters would have 200 points
        // each.
        block->setWidth(xqMeasurement::of(1e7, MeasureUnit::point));
        xqTextRange(block.get()).setTextAttr(attr);
        Screen screen;
        xqTextDisplay& display = block->createDisplay(nullptr, &screen);
        // Covers the whole block, so that the drawing has to deal with the selection all along the
        // line.
        const xqTextHighlight highlight({}, {255, 0, 0, 255}, block.get());
        display.draw({screen, &highlight}, {});
        // Starts in the middle, where finding the borders of a cluster would be slow if it meant
        // walking there from an end of the line.
        xqTextPosnBase caret(block.get(), text.size() / 2);
        display.stepCluster(caret, true, caret, nullptr);
    }
}
// Registers each case with a tenfold difference in length, so linear work shows as about ten times
// the time.
#define HARD_LINE(name, typeface, unit)                                                            \
    BENCHMARK_CAPTURE(oneHardLine, name, typeface, unit)                                           \
        ->Arg(5'000)                                                                               \
        ->Arg(50'000)                                                                              \
        ->Unit(benchmark::kMillisecond)
HARD_LINE(latinLigatures, "Noto Serif", U"office ");
HARD_LINE(lamAlefs, "Noto Naskh Arabic", U"لَا");
HARD_LINE(directionMarks, "DejaVu Sans", U"אב\u200Eab\u200F");
// The direction mark is invisible but stands between two letters that could otherwise form a
// ligature.
HARD_LINE(marksInLigatures, "Noto Serif", U"f\u200Ei");
HARD_LINE(twoDirections, "DejaVu Sans", U"fi لا ");
// Unicode has no single character for a q with an acute, so the accent remains a glyph of its own
// that must be placed on its base.
HARD_LINE(accentsWithoutAnchors, "Nimbus Roman", U"fiq\u0301 ");
HARD_LINE(accentsAlone, "Noto Serif", U"\u0301");
// In Devanagari the vowel sign i is drawn before the consonants it follows in the text, so the
// glyphs come in another order than the characters.
HARD_LINE(syllables, "Noto Sans Devanagari", U"र्क्षिकि ");
HARD_LINE(tabs, "Noto Serif", U"fi\t");

#ifdef HAS_PANGO
using Layout = std::unique_ptr<PangoLayout, decltype(&g_object_unref)>;

// With the font's own advances, a hundred times as large so that Pango's rounding doesn't matter.
Layout layOutWithPango(const std::string& text)
{
    // Font size and line width are both multiplied by it, 10 to 1,000 and 400 to 40,000, so the
    // lines break where they would at the real size.
    constexpr int scale = 100;
    // Made once and kept, so that later layouts don't pay for finding the font.
    static PangoContext* const context = [] {
        PangoContext* made = pango_font_map_create_context(pango_cairo_font_map_get_default());
        cairo_font_options_t* options = cairo_font_options_create();
        // Hinting would fit the advances to whole pixels, and the lines would then end elsewhere.
        cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_NONE);
        cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
        pango_cairo_context_set_font_options(made, options);
        pango_context_set_round_glyph_positions(made, false);
        PangoFontDescription* font = pango_font_description_from_string("Liberation Sans");
        pango_font_description_set_absolute_size(font, 10 * scale * PANGO_SCALE);
        pango_context_set_font_description(made, font);
        return made;
    }();
    Layout layout(pango_layout_new(context), g_object_unref);
    PangoAttrList* attributes = pango_attr_list_new();
    // newBlock asks for neither kerning nor ligatures, so Pango must go without them too for the
    // widths to agree.
    pango_attr_list_insert(attributes, pango_attr_font_features_new("kern=0,liga=0,clig=0"));
    pango_attr_list_insert(attributes, pango_attr_insert_hyphens_new(false));
    pango_layout_set_attributes(layout.get(), attributes);
    // The layout holds its own reference to the list by now, so this gives up only ours.
    pango_attr_list_unref(attributes);
    pango_layout_set_width(layout.get(), lineWidth * scale * PANGO_SCALE);
    pango_layout_set_text(layout.get(), text.data(), static_cast<int>(text.size()));
    // Pango puts off the layout until something asks for its result. Without this call, hardly
    // anything would be timed.
    benchmark::DoNotOptimize(pango_layout_get_line_count(layout.get()));
    return layout;
}

void firstLayoutWithPango(benchmark::State& state)
{
    const std::string text = latinText(100'000);
    const auto block = newBlock(text);
    std::vector<std::size_t> starts(block->createDisplay().getLineCount());
    // The starts are character offsets in rising order, which the binary search below relies on.
    for (std::size_t i = 0; i < starts.size(); ++i)
        starts[i] = *block->getFrame(0)->getLineStart(i);
    const Layout layout = layOutWithPango(text);
    int others = 0;
    for (GSList* line = pango_layout_get_lines_readonly(layout.get()); line; line = line->next) {
        const char* start = text.data() + static_cast<PangoLayoutLine*>(line->data)->start_index;
        // The last word of a paragraph may hang over by half a point here.
        const bool isLastWord = std::strcspn(start, " ") > std::strcspn(start, "\u2029");
        // Pango's start_index counts bytes, the starts count characters, so the pointer is
        // converted first: the second paragraph begins at byte 502 but at character 500.
        others += !isLastWord
            && !std::ranges::binary_search(starts, g_utf8_pointer_to_offset(text.data(), start));
    }
    state.counters["lines"] = static_cast<double>(starts.size());
    // Zero means that, apart from the last words exempted above, each of Pango's lines starts
    // where one of ours does.
    state.counters["startingElsewhere"] = others;

    // The comparison above runs once, before the timing, and only Pango's layout is measured here,
    // on the same text as in firstLayout.
    for (auto _ : state)
        layOutWithPango(text);
}
BENCHMARK(firstLayoutWithPango)->Unit(benchmark::kMillisecond);
#endif

}
