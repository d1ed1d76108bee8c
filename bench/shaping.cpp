/*
 * Times the shaping of the same text by two routes, the engine inside a TestShaper and
 * shapeWithHarfBuzz, with the same font and style, so that their figures can be set side by side.
 * Fonts and texts are made before the timed loop. The argument sets the text's length for the
 * paragraphs, but picks the route for the page.
 */
#include "forms/engine/shaping/testing.h"

#include <benchmark/benchmark.h>

// A paragraph of kerned Latin with ligatures, one of Arabic and one of Devanagari, in two lengths,
// and a page of words that all differ, line by line; beside HarfBuzz.

namespace {

using namespace shaping;

// Whole sentences are added until the length is reached, then the end is cut, so the result has
// exactly state.range(0) code points and may stop within a word. An empty sentence would keep the
// loop running forever.
std::u32string paragraphOf(std::u32string_view sentence, const benchmark::State& state)
{
    std::u32string text;
    while (std::ssize(text) < state.range(0))
        text += sentence;
    return text.substr(0, state.range(0));
}

void shapeLine(TestShaper& shaper, std::u32string_view text)
{
    // The first character alone decides for the whole line, so the text mustn't be empty. A
    // right-to-left line gets level 1 for each of its characters, others 0.
    const bool rightToLeft = GetBidiClass(text[0]) != BidiClass::L;
    shaper.engine.setText32(text);
    shaper.engine.setLevels(rightToLeft, std::vector<std::uint8_t>(text.size(), rightToLeft));
    shaper.engine.setCharStyle(&shaper.style, 0, static_cast<int>(text.size()));
    shaper.engine.shapeText(withMarkPass);
}

void engine(benchmark::State& state, const char* font, std::u32string_view sentence)
{
    TestShaper shaper(font);
    const std::u32string text = paragraphOf(sentence, state);
    for (auto _ : state)
        shapeLine(shaper, text);
}

void harfBuzz(benchmark::State& state, const char* font, std::u32string_view sentence)
{
    const TestShaper shaper(font);
    const std::u32string text = paragraphOf(sentence, state);
    for (auto _ : state)
        hb_buffer_destroy(shapeWithHarfBuzz(shaper.style, text));
}

// The argument is 0 for the engine and 1 for HarfBuzz.
void page(benchmark::State& state, const char* font, const char* locale, ScriptCode script)
{
    TestShaper shaper(font);
    std::vector<std::u32string> lines(1);
    // The length is tested before the word is added, so lines may pass 75: one of 74 characters
    // still takes a word of nine and its space and ends at 84.
    for (const std::u32string& word : realWords(locale, script, shaper.font))
        (lines.back().size() < 75 ? lines.back() : lines.emplace_back()) += word + U' ';
    for (auto _ : state) {
        for (const std::u32string& line : lines) {
            if (state.range(0) == 0)
                shapeLine(shaper, line);
            else
                hb_buffer_destroy(shapeWithHarfBuzz(shaper.style, line));
        }
    }
}

constexpr auto latin
    = U"To waive the official fee, every Taxpayer files AVOWAL form five before May. ";
constexpr auto arabic = U"يولد جميع الناس أحرارا متساوين في الكرامة والحقوق ";
constexpr auto hindi = U"सभी मनुष्यों को गौरव और अधिकारों के मामले में जन्मजात स्वतन्त्रता और समानता प्राप्त है। ";

BENCHMARK_CAPTURE(engine, latin, "NotoSans", latin)->Arg(2000)->Arg(20000);
BENCHMARK_CAPTURE(harfBuzz, latin, "NotoSans", latin)->Arg(2000)->Arg(20000);
BENCHMARK_CAPTURE(engine, arabic, "NotoSansArabic", arabic)->Arg(2000)->Arg(20000);
BENCHMARK_CAPTURE(harfBuzz, arabic, "NotoSansArabic", arabic)->Arg(2000)->Arg(20000);
BENCHMARK_CAPTURE(engine, hindi, "NotoSansDevanagari", hindi)->Arg(2000)->Arg(20000);
BENCHMARK_CAPTURE(harfBuzz, hindi, "NotoSansDevanagari", hindi)->Arg(2000)->Arg(20000);
BENCHMARK_CAPTURE(page, arabic, "NotoSansArabic", "ar", ScriptCode::arabic)->DenseRange(0, 1);
BENCHMARK_CAPTURE(page, hindi, "NotoSansDevanagari", "hi", ScriptCode::devanagari)
    ->DenseRange(0, 1);

}
