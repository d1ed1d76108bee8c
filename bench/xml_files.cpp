// Reads and writes 50 MB of XML, beside libxml2's tree when its headers are here.

#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/engine/xml/io/xml_writer.h"

#include <benchmark/benchmark.h>
#include <malloc.h>
#include <string>
#if __has_include(<libxml/parser.h>)
#include <libxml/parser.h>
#include <libxml/tree.h>
#define HAS_LIBXML2
#endif

namespace {

// Records as data files have them.
const std::string& text()
{
    // Built on the first call and then shared by all benchmarks here. The size is checked before
    // each record, so the text ends a little above 50 MB. The zip always has five digits: it runs
    // from 10000 to 99999 and begins again at record 90,000.
    static const std::string text = [] {
        std::string xml = "<?xml version=\"1.0\"?><d:data xmlns:d=\"http://example.org/data\">\n";
        for (int i = 0; xml.size() < 50'000'000; ++i) {
            const std::string number = std::to_string(i);
            xml += "  <record id=\"r" + number + "\" kind=\"order\">\n    <name>Customer " + number
                + "</name>\n    <d:city zip=\"" + std::to_string(10000 + i % 90000)
                + "\">Some town &amp; more</d:city>\n    <total currency=\"EUR\">" + number
                + ".25</total>\n  </record>\n";
        }
        return xml + "</d:data>";
    }();
    return text;
}

// glibc counts blocks from its heaps in uordblks and those that it maps directly in hblkhd. Large
// buffers are usually mapped, so the first number alone would miss them.
double megabytesInUse()
{
    const auto info = mallinfo2();
    return static_cast<double>(info.uordblks + info.hblkhd) / 1e6;
}

}

static void ReadDocument(benchmark::State& state)
{
    // Builds the text before the clock starts, or the first iteration would pay for it.
    text();
    for (auto _ : state) {
        const double before = megabytesInUse();
        xqFixedMemoryStreamFile stream(text());
        const xqDocument document = LoadXML(stream);
        // The clock stands still only while the memory is counted, with the document still alive.
        // It runs again before the document is destroyed, so the time covers reading and freeing.
        // The counter keeps the value of the last iteration.
        state.PauseTiming();
        state.counters["MB"] = megabytesInUse() - before;
        state.ResumeTiming();
    }
}
BENCHMARK(ReadDocument)->Unit(benchmark::kMillisecond);

static void WriteDocument(benchmark::State& state)
{
    xqFixedMemoryStreamFile stream(text());
    const xqDocument document = LoadXML(stream);
    for (auto _ : state) {
        // A new stream for each iteration, so the growth of its buffer is part of the time.
        xqMemoryStreamFile output;
        SaveXML(*document, output, nullptr, {.format = xqXMLSaveOptions::Format::compact});
        benchmark::DoNotOptimize(output.getData());
    }
}
BENCHMARK(WriteDocument)->Unit(benchmark::kMillisecond);

#ifdef HAS_LIBXML2

static void ReadDocumentLibxml2(benchmark::State& state)
{
    for (auto _ : state) {
        const double before = megabytesInUse();
        // XML_PARSE_HUGE lifts the parser's built-in limits. The size is passed as an int, which
        // holds 50 million easily.
        xmlDoc* document = xmlReadMemory(
            text().data(), static_cast<int>(text().size()), nullptr, nullptr, XML_PARSE_HUGE);
        state.PauseTiming();
        state.counters["MB"] = megabytesInUse() - before;
        state.ResumeTiming();
        // Freed with the clock running, as the destructor does in ReadDocument, so that both times
        // cover the same work.
        xmlFreeDoc(document);
    }
}
BENCHMARK(ReadDocumentLibxml2)->Unit(benchmark::kMillisecond);

static void WriteDocumentLibxml2(benchmark::State& state)
{
    xmlDoc* document = xmlReadMemory(
        text().data(), static_cast<int>(text().size()), nullptr, nullptr, XML_PARSE_HUGE);
    for (auto _ : state) {
        xmlChar* output = nullptr;
        int size = 0;
        // libxml2 allocates the output, and the caller has to release it with xmlFree.
        xmlDocDumpMemory(document, &output, &size);
        xmlFree(output);
    }
    xmlFreeDoc(document);
}
BENCHMARK(WriteDocumentLibxml2)->Unit(benchmark::kMillisecond);

#endif
