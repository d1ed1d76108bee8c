#include "forms/engine/shaping/testing.h"

#include <benchmark/benchmark.h>

// A paragraph of kerned Latin with ligatures, one of Arabic and one of Devanagari, in two lengths,
// and one line of a page; beside HarfBuzz.

namespace {

using namespace shaping;

std::u32string paragraphOf(std::u32string_view sentence, const benchmark::State& state)
{
    std::u32string text;
    while (std::ssize(text) < state.range(0))
        text += sentence;
    return text.substr(0, state.range(0));
}

void engine(benchmark::State& state, const char* font, std::u32string_view sentence)
{
    TestShaper shaper(font);
    const std::u32string text = paragraphOf(sentence, state);
    const bool rightToLeft = GetBidiClass(text[0]) != BidiClass::L;
    const std::vector<std::uint8_t> levels(text.size(), rightToLeft);
    for (auto _ : state) {
        shaper.engine.setText32(text);
        shaper.engine.setLevels(rightToLeft, levels);
        shaper.engine.setCharStyle(&shaper.style, 0, static_cast<int>(text.size()));
        shaper.engine.shapeText(withMarkPass);
    }
}

void harfBuzz(benchmark::State& state, const char* font, std::u32string_view sentence)
{
    const TestShaper shaper(font);
    const std::u32string text = paragraphOf(sentence, state);
    for (auto _ : state)
        hb_buffer_destroy(shapeWithHarfBuzz(shaper.style, text));
}

constexpr auto latin
    = U"To waive the official fee, every Taxpayer files AVOWAL form five before May. ";
constexpr auto arabic = U"يولد جميع الناس أحرارا متساوين في الكرامة والحقوق ";
constexpr auto hindi = U"सभी मनुष्यों को गौरव और अधिकारों के मामले में जन्मजात स्वतन्त्रता और समानता प्राप्त है। ";

BENCHMARK_CAPTURE(engine, latin, "NotoSans", latin)->Arg(2000)->Arg(20000);
BENCHMARK_CAPTURE(harfBuzz, latin, "NotoSans", latin)->Arg(2000)->Arg(20000);
BENCHMARK_CAPTURE(engine, arabic, "NotoSansArabic", arabic)->Arg(80)->Arg(2000)->Arg(20000);
BENCHMARK_CAPTURE(harfBuzz, arabic, "NotoSansArabic", arabic)->Arg(80)->Arg(2000)->Arg(20000);
BENCHMARK_CAPTURE(engine, hindi, "NotoSansDevanagari", hindi)->Arg(80)->Arg(2000)->Arg(20000);
BENCHMARK_CAPTURE(harfBuzz, hindi, "NotoSansDevanagari", hindi)->Arg(80)->Arg(2000)->Arg(20000);

}
