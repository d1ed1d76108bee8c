// A key at the end of a long text in a field that scrolls, and at the start of a long line. With
// ten times the text it may cost at most five times as much. The heap, in bytes a key, tells what
// typing and blinking leave behind: no more than the new text and its undo need, and a record for
// each form that was drawn.

#include "bench/viewer.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/view/input.h"
#include "pellumo/view/view.h"

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <malloc.h>

namespace {

using namespace pellumo::view;

// Makes a page of 500 by 500 with one text field in its lower left corner, opens it and leaves the
// caret behind the last character, ready for typing. The caller closes the document through
// finish.
PageView editField(std::uint32_t flags, std::u16string_view text)
{
    pellumo::startViewer();
    const PDDoc document = CoreTool.newScratchDoc();
    const CosDoc objects = PDModel.getCosDoc(document);
    const PDPage page = PDModel.createPage(document, -1, {0, 500 * fixedOne, 500 * fixedOne, 0});
    const PDAnnot widget = PDModel.createPageAnnot(
        page, -2, "Widget"_atom, {0, fixedFromInt(100), fixedFromInt(300), 0});
    PDModel.releasePage(page);
    const CosObj field = PDModel.getAnnotCosObj(widget);
    // The byte order mark makes this a UTF-16 string, high byte first: U+0437 becomes 04 37. Latin
    // letters have a zero high byte, so the string must be passed on with its length and not as a
    // C string.
    std::string value = "\xFE\xFF";
    for (const char16_t unit : text)
        value += {static_cast<char>(unit >> 8), static_cast<char>(unit)};
    for (const auto& [key, string] : {std::pair<Atom, std::string>{"T"_atom, "a"},
             {"V"_atom, value}, {"DA"_atom, "/Helv 10 Tf"}})
        Cos.putDictEntry(field, key,
            Cos.newString(objects, false, string.data(), static_cast<std::int32_t>(string.size())));
    Cos.putDictEntry(field, "FT"_atom, Cos.newName(objects, false, "Tx"_atom));
    Cos.putDictEntry(field, "Ff"_atom, Cos.newInteger(objects, false, flags));
    Cos.insertArrayItem(
        GetOrCreateArrayEntry(GetAllFields(document, true)->getFormDict(), "Fields"_atom), 0,
        field);

    const PageView pageView = getPageView(openDocWindow(document, nullptr));
    drawNow(pageView);
    // The click counts from the top: 450 down a page of 500 is 50 above its lower edge, halfway up
    // the widget.
    click(pageView, 10, 450);
    pressKey(pageView, endKey, controlKey);
    return pageView;
}

// Subtracted as doubles, since the heap may have shrunk and unsigned numbers would wrap. The
// counter is divided by the iterations: 40,000 bytes after 200 keys show as 200. It must be read
// before the document is closed, or the memory freed there would hide what typing left.
void finish(benchmark::State& state, PageView pageView, std::size_t heap)
{
    state.counters["heap"]
        = benchmark::Counter(static_cast<double>(mallinfo2().uordblks) - static_cast<double>(heap),
            benchmark::Counter::kAvgIterations);
    closeDoc(getPageViewDoc(pageView));
}

void key(benchmark::State& state, std::uint32_t flags, std::u16string_view words, bool atStart)
{
    // Whole copies of the words, not cut: 17 characters for a length of 2,000 make 118 copies, or
    // 2,006.
    std::u16string text;
    while (text.size() < static_cast<std::size_t>(state.range(0)))
        text += words;
    const PageView pageView = editField(flags, text);
    // One idle turn for each character is more than there are words. What is still pending would
    // otherwise fall into the timed loop and into the heap's growth.
    for (std::size_t word = 0; word < text.size(); ++word)
        runIdle(); // the spelling
    if (atStart)
        pressKey(pageView, homeKey, controlKey);
    const std::size_t heap = mallinfo2().uordblks;
    // Types the text's own beginning again, so the keys are of the same script as the field. There
    // must be no more iterations than characters, which the 200 set in lengths keep to.
    for (std::size_t key = 0; auto _ : state) {
        pressKey(pageView, text[key++]);
        runIdle(40);
    }
    finish(state, pageView, heap);
}

void keyAtEnd(
    benchmark::State& state, std::uint32_t flags, std::u16string_view words = u"a kyte on a line ")
{
    key(state, flags, words, false);
}

void keyAtStart(benchmark::State& state, std::u16string_view words)
{
    key(state, 0, words, true);
}

// Neither of these changes the text.
void blinkAndSelect(benchmark::State& state, bool selects)
{
    const PageView pageView = editField(flagMultiline, u"a kite on a line");
    const std::size_t heap = mallinfo2().uordblks;
    for (std::size_t round = 0; auto _ : state) {
        // Left comes first, as the caret stands at the end and couldn't go right. The next round
        // takes the selection back, so it doesn't grow from round to round.
        if (selects)
            pressKey(pageView, round++ % 2 ? rightKey : leftKey, shiftKey);
        runIdle(40);
    }
    finish(state, pageView, heap);
}
// With so many rounds, what is allocated just once hardly shows: 100,000 bytes come to 5 a round.
BENCHMARK_CAPTURE(blinkAndSelect, blinking, false)->Iterations(20'000);
BENCHMARK_CAPTURE(blinkAndSelect, selecting, true)->Iterations(20'000);

void lengths(benchmark::internal::Benchmark* benchmark)
{
    // The count is fixed because each key lengthens the text: 200 keys add a tenth to 2,000
    // characters and a hundredth to 20,000. Left to the library, the growth would vary with the
    // speed.
    benchmark->Arg(2'000)->Arg(20'000)->Iterations(200)->Unit(benchmark::kMicrosecond);
}
BENCHMARK_CAPTURE(keyAtEnd, lines, flagMultiline)->Apply(lengths);
BENCHMARK_CAPTURE(keyAtEnd, richLines, flagMultiline | flagRichText)->Apply(lengths);
BENCHMARK_CAPTURE(keyAtEnd, russianLines, flagMultiline, u"змей на верёвке ")->Apply(lengths);
BENCHMARK_CAPTURE(keyAtEnd, arabicLines, flagMultiline, u"طائرة على خيط ")->Apply(lengths);
// A single word of 2,000 letters or more, so there is no space at which a line could end.
BENCHMARK_CAPTURE(keyAtEnd, russianWithoutSpaces, flagMultiline, u"змей")->Apply(lengths);
BENCHMARK_CAPTURE(keyAtEnd, oneLine, 0)->Apply(lengths);
BENCHMARK_CAPTURE(keyAtEnd, oneRussianLine, 0, u"змей на верёвке ")->Apply(lengths);
BENCHMARK_CAPTURE(keyAtEnd, oneArabicLine, 0, u"طائرة على خيط ")->Apply(lengths);
BENCHMARK_CAPTURE(keyAtStart, oneLine, u"a kyte on a line ")->Apply(lengths);
BENCHMARK_CAPTURE(keyAtStart, oneRussianLine, u"змей на верёвке ")->Apply(lengths);
BENCHMARK_CAPTURE(keyAtStart, oneArabicLine, u"طائرة على خيط ")->Apply(lengths);

}
