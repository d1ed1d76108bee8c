// Reading and writing 10,000 formatted paragraphs, or one list of 10,000 items, take at most twelve
// times as long as 1,000 do.

#include "bench/rows.h"
#include "forms/engine/markup/rtf_out.h"
#include "forms/engine/markup/testing.h"

namespace {

// The first argument is the number of elements, the second chooses a list (1) or plain paragraphs
// (0).
std::string sourceFor(const benchmark::State& state)
{
    const bool isList = state.range(1);
    const std::string element = isList ? "li" : "p";
    std::string text = isList ? "<ol>" : "";
    for (int n = 0; n < state.range(0); ++n) {
        // Neighbours differ in their alignment: element 0 is centred, element 1 stands right,
        // element 2 is centred again.
        text += "<" + element + " style='text-align:" + (n % 2 ? "right" : "center")
            + "'>Some <b>bold</b> and <span style='color:#ff0000;font-size:9pt'>red</span> "
              "words, and <a href='there'>a link</a>.</"
            + element + ">";
    }
    return "<body>" + text + (isList ? "</ol>" : "") + "</body>";
}

void reading(benchmark::State& state)
{
    timeLoading(state, sourceFor(state), [](const std::string& source) {
        auto stream = std::make_unique<xqTextStream>();
        RichText().readInto(*stream, source);
        return stream;
    });
}

template <class Writer> void writing(benchmark::State& state)
{
    xqTextStream stream;
    RichText().readInto(stream, sourceFor(state));
    // The stream is filled once, before this call, and the source is empty because the writer
    // works from the stream. Each call gets a new writer, so that no markup from an earlier one is
    // in its result.
    timeLoading(state, "", [&](const std::string&) {
        Writer writer;
        stream.writeMarkup(writer);
        return writer.getResult();
    });
}

void sizes(benchmark::internal::Benchmark* benchmark)
{
    // Gives four runs, each count with and without a list. The order matters, as sourceFor reads
    // the count as range(0) and the list as range(1).
    benchmark->ArgNames({"count", "list"})->ArgsProduct({{1000, 10'000}, {0, 1}});
    benchmark->Iterations(5)->Unit(benchmark::kMillisecond);
}

BENCHMARK(reading)->Apply(sizes);
BENCHMARK(writing<xqMarkupXHTMLOut>)->Apply(sizes);
BENCHMARK(writing<xqMarkupRtfOut>)->Apply(sizes);

}
