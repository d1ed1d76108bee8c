// Packages against raw zlib on the same data: writing and reading may cost little more than the
// compression itself. Entries by the thousand must cost as much each as a few.

#include "forms/package/package_factory.h"
#include "pellumo/core/host.h"

#include <benchmark/benchmark.h>
#include <zlib.h>

#include <algorithm>
#include <filesystem>
#include <string>
#include <vector>

namespace {

using pkg::openRead;
using pkg::openWrite;

// Built on the first call and kept, so that all benchmarks work on the same data. It ends with the
// first whole field that reaches 32,000,000 bytes.
const std::string& text()
{
    static const std::string text = [] {
        std::string result;
        for (unsigned i = 0, random = 1; result.size() < 32'000'000; ++i) {
            // Unsigned arithmetic wraps around, which keeps this well defined, and the fixed start
            // gives the same text in each run. The shift drops the low bits, which are the least
            // random in such a generator: the first step gives 1015568748, so field f0 gets the
            // value 3967065.
            random = random * 1664525 + 1013904223;
            result += "<field name=\"f" + std::to_string(i) + "\"><value>"
                + std::to_string(random >> 8) + "</value></field>\n";
        }
        return result;
    }();
    return text;
}

// The host has to run before a package is used. The comma expression starts it on the first call
// only, and since each use of a package here asks for this path, none comes earlier.
std::string file()
{
    [[maybe_unused]] static const bool started = (pellumo::startHost(), true);
    return std::filesystem::temp_directory_path() / "pellumo-bench-package.zip";
}

void writePackage()
{
    const auto package = pkg::zip::GetPackageFactory().createPackage(file(), "text/xml", true);
    const auto stream = package->getFile("a.xml")->getStream(openWrite);
    // Writes in pieces of 16 KB, as the readers below take them. The last piece is only what
    // remains, hence the minimum.
    for (std::size_t at = 0; at < text().size(); at += 16384)
        stream->write(text().data() + at,
            static_cast<std::streamsize>(std::min<std::size_t>(16384, text().size() - at)));
    // The entry's stream is closed before the package is committed, so that all its data has been
    // handed over.
    stream->close();
    package->commitUpdate();
}

std::vector<Bytef> deflateRaw()
{
    // One call of deflate must take all the input and finish, so the output has to fit at once. A
    // buffer of the input's size is enough, because the repeated tags compress well; it is cut to
    // the real length afterwards.
    std::vector<Bytef> output(text().size());
    z_stream stream{};
    // The negative window size asks for a raw stream with a window of 32 KB, without zlib's header
    // and checksum. That is also how a ZIP file stores its deflated entries, so the two sides are
    // comparable.
    deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, -15, 9, Z_DEFAULT_STRATEGY);
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(text().data()));
    stream.avail_in = static_cast<uInt>(text().size());
    stream.next_out = output.data();
    stream.avail_out = static_cast<uInt>(output.size());
    deflate(&stream, Z_FINISH);
    output.resize(stream.total_out);
    deflateEnd(&stream);
    return output;
}

void compressIntoPackage(benchmark::State& state)
{
    // Builds the data before the timing starts.
    text();
    for (auto _ : state)
        writePackage();
    state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(text().size()));
}
BENCHMARK(compressIntoPackage)->Unit(benchmark::kMillisecond);

void compressWithZlib(benchmark::State& state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(deflateRaw());
    state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(text().size()));
}
BENCHMARK(compressWithZlib)->Unit(benchmark::kMillisecond);

void extractFromPackage(benchmark::State& state)
{
    writePackage();
    // The package is opened once, outside the timing. Each round gets a new stream and so reads
    // the entry from its beginning.
    const auto package = pkg::zip::GetPackageFactory().openPackage(file(), openRead);
    char piece[16384];
    for (auto _ : state) {
        const auto stream = package->getFile("a.xml")->getStream(openRead);
        // A short last read sets the stream's fail state though it has delivered bytes, so the
        // loop goes by gcount, which is 0 only when nothing more came.
        while (stream->read(piece, sizeof piece), stream->gcount() > 0)
            benchmark::DoNotOptimize(piece);
    }
    state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(text().size()));
}
BENCHMARK(extractFromPackage)->Unit(benchmark::kMillisecond);

void extractWithZlib(benchmark::State& state)
{
    std::vector<Bytef> input = deflateRaw();
    char piece[16384];
    for (auto _ : state) {
        z_stream stream{};
        inflateInit2(&stream, -15);
        stream.next_in = input.data();
        stream.avail_in = static_cast<uInt>(input.size());
        // inflate returns Z_OK as long as there is more to do. The end of the stream gives
        // Z_STREAM_END, which ends the loop as an error would. Each round overwrites the same
        // piece.
        for (int result = Z_OK; result == Z_OK;) {
            stream.next_out = reinterpret_cast<Bytef*>(piece);
            stream.avail_out = sizeof piece;
            result = inflate(&stream, Z_NO_FLUSH);
        }
        inflateEnd(&stream);
    }
    state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(text().size()));
}
BENCHMARK(extractWithZlib)->Unit(benchmark::kMillisecond);

void writeEntries(std::int64_t count)
{
    const auto package = pkg::zip::GetPackageFactory().openPackage(file(), openWrite);
    package->beginUpdate();
    // All entries are written within one update, so the package is committed once, however many
    // there are. Each stream is closed before the next is opened.
    for (std::int64_t i = 0; i < count; ++i) {
        const auto stream = package->getFile(std::to_string(i))->getStream(openWrite);
        *stream << "a few words";
        stream->close();
    }
    package->commitUpdate();
}

void writeManyEntries(benchmark::State& state)
{
    for (auto _ : state)
        writeEntries(state.range(0));
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(writeManyEntries)->Arg(1000)->Arg(100'000)->Unit(benchmark::kMillisecond);

void changeOneOfMany(benchmark::State& state)
{
    writeEntries(state.range(0));
    // Opening the package is timed too, as each round opens it anew, rewrites the entry "0" and
    // saves.
    for (auto _ : state) {
        const auto package
            = pkg::zip::GetPackageFactory().openPackage(file(), openRead | openWrite);
        const auto stream = package->getFile("0")->getStream(openWrite);
        *stream << "changed";
        stream->close();
        package->save();
    }
    // Counts all entries although one changes, so that the rates of the two sizes show what each
    // entry in the package adds to a save.
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(changeOneOfMany)->Arg(1000)->Arg(100'000)->Unit(benchmark::kMillisecond);

}
