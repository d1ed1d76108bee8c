// Measuring a million Latin and CJK characters, which has to be no slower than FreeType finding and
// measuring their glyphs. And the first name that a process can't find, for which it visits every
// installed font: that may take twice as long as fc-list.

#include "bench/viewer.h"
#include "forms/fields/appearance/fonts/document/font_services.h"
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_ADVANCES_H

#include <benchmark/benchmark.h>

#include <chrono>
#include <cstdlib>
#include <random>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// Each time in a new process. This must come before whatever reads the fonts in this one.
void firstUnknownName(benchmark::State& state)
{
    auto* seconds = static_cast<double*>(
        mmap(nullptr, sizeof(double), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    for (auto _ : state) {
        if (fork() == 0) {
            pellumo::startViewer();
            const PDDoc document = CoreTool.newScratchDoc();
            const auto begun = std::chrono::steady_clock::now();
            xqString name = "Unknown";
            bool bold, italic;
            GetFontServiceForDocument(document, false).mapTypeface(name, bold, italic);
            *seconds
                = std::chrono::duration<double>(std::chrono::steady_clock::now() - begun).count();
            std::_Exit(0);
        }
        wait(nullptr);
        state.SetIterationTime(*seconds);
    }
    munmap(seconds, sizeof(double));
}
BENCHMARK(firstUnknownName)->UseManualTime()->Unit(benchmark::kMillisecond);

void fcList(benchmark::State& state)
{
    for (auto _ : state)
        if (std::system("exec fc-list >/dev/null") != 0)
            state.SkipWithError("there is no fc-list");
}
BENCHMARK(fcList)->UseRealTime()->Unit(benchmark::kMillisecond);

// Half of them letters, half of them from 5,000 ideographs.
std::u32string millionCharacters()
{
    std::minstd_rand random;
    std::u32string text(1'000'000, U' ');
    for (char32_t& character : text)
        character = random() % 2 ? U'a' + random() % 26 : U'\u4E00' + random() % 5000;
    return text;
}

// With a new service each time, which has measured nothing yet.
void measureCharacters(benchmark::State& state)
{
    pellumo::startViewer();
    const std::u32string text = millionCharacters();
    for (auto _ : state) {
        const PDDoc document = CoreTool.newScratchDoc();
        const xqFontInstance font = GetFontServiceForDocument(document, false)
                                        .createFontInstance(xqFontInfo("Noto Sans CJK JP"),
                                            {MeasureUnit::point, 10000}, FontEncodingId::utf16);
        double width = 0;
        for (const char32_t character : text)
            width += font.getCharWidth(character);
        benchmark::DoNotOptimize(width);
        PDModel.closeDoc(document);
    }
}
BENCHMARK(measureCharacters)->Unit(benchmark::kMillisecond);

void measureWithFreeType(benchmark::State& state)
{
    const std::u32string text = millionCharacters();
    FT_Library library;
    FT_Face face;
    if (FT_Init_FreeType(&library)
        || FT_New_Face(library, "/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc", 0, &face))
        std::abort();
    for (auto _ : state) {
        FT_Fixed width = 0, advance;
        for (const char32_t character : text) {
            FT_Get_Advance(face, FT_Get_Char_Index(face, character), FT_LOAD_NO_SCALE, &advance);
            width += advance;
        }
        benchmark::DoNotOptimize(width);
    }
    FT_Done_FreeType(library);
}
BENCHMARK(measureWithFreeType)->Unit(benchmark::kMillisecond);

}
