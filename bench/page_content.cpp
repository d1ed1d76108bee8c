// Writing the pages of a laid-out XFA form as a PDF. 1,000 pages of texts, lines and boxes may take
// at most twice as long as the same through Cairo's PDF surface, on which the screen's driver
// paints what is printed. 1,000 tagged pages of a table may take at most twelve times as long as
// 100.

#include "bench/viewer.h"
#include "forms/document/xfa_output/pdf/testing.h"
#include "forms/document/xfa_output/toq/testing.h"

#include <benchmark/benchmark.h>

#include <filesystem>

using namespace XFATesting;

namespace {

constexpr std::int64_t rowsOnPage = 14;

// Each row has a text, a field in its box and a line below.
std::string rows()
{
    return "<subform layout='tb'><subform name='Row' w='180pt' h='20pt'><occur min='0' max='-1'/>"
           "<draw w='80pt' h='18pt'><value><text>some words</text></value></draw>"
           "<field name='a' x='90pt' w='80pt' h='18pt'><ui><textEdit><border><edge/></border>"
           "</textEdit></ui></field>"
           "<draw y='19pt' w='180pt' h='0pt'><value><line/></value></draw></subform></subform>";
}

std::string dataOf(std::int64_t pages)
{
    std::string data;
    for (std::int64_t i = 0; i < pages * rowsOnPage; ++i)
        data += "<Row><a>" + std::to_string(i) + "</a></Row>";
    return data;
}

void writePages(benchmark::State& state)
{
    pellumo::startViewer();
    WrittenForm form(rows(), dataOf(state.range(0)));
    const std::string file = std::filesystem::temp_directory_path() / "pages.pdf";
    for (auto _ : state)
        form.write(file);
    std::filesystem::remove(file);
    state.counters["pages"] = static_cast<double>(form.layout->getPageCount());
}
BENCHMARK(writePages)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

void printPages(benchmark::State& state)
{
    pellumo::startViewer();
    PaintedForm form(rows(), dataOf(state.range(0)));
    const std::string file = std::filesystem::temp_directory_path() / "printed.pdf";
    for (auto _ : state)
        form.print(file);
    std::filesystem::remove(file);
}
BENCHMARK(printPages)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

// A header on each page, and rows of three cells, which say what stands above them.
std::string table()
{
    const auto cells = [](const std::string& role) {
        std::string row = "<assist role='" + role + "'/>";
        for (const std::string name : {"a", "b", "c"})
            row += "<draw name='" + name + "' h='18pt'><value><text>words</text></value></draw>";
        return row + "</subform>";
    };
    return "<subform name='T' layout='table' columnWidths='60pt 60pt 60pt'>"
           "<overflow leader='Head'/><subform name='Head' layout='row'>"
        + cells("TH") + "<subform name='Row' layout='row'><occur min='0' max='-1'/>" + cells("TR")
        + "</subform>";
}

void writeTaggedPages(benchmark::State& state)
{
    pellumo::startViewer();
    WrittenForm form(table(), "<T>" + dataOf(state.range(0)) + "</T>");
    form.options.isTagged = true;
    const std::string file = std::filesystem::temp_directory_path() / "pages.pdf";
    for (auto _ : state)
        form.write(file);
    std::filesystem::remove(file);
    state.counters["pages"] = static_cast<double>(form.layout->getPageCount());
}
BENCHMARK(writeTaggedPages)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

}
