/*
 * Compares two ways of reading the same text file of 4 MiB, the engine's stream and the C
 * library's FILE, each by pieces of a given size and by lines of a given length. Every benchmark
 * has the file written before its loop and removes it afterwards. Opening the file is part of each
 * iteration on both sides. The first call that needs a file also starts the host, which the
 * engine's benchmarks rely on.
 */
#include "forms/engine/base/io/stream_file.h"
#include "pellumo/testing/host_test.h"

#include <benchmark/benchmark.h>

#include <cstdio>

// Reading a file through the engine's streams and through the C library, in pieces and lines of
// some bytes. On pieces of 64 bytes and more, the engine may take half as long again; on single
// words three times as long.

namespace {

constexpr std::size_t fileSize = 4 << 20;

// A file of lines of that length.
const std::string& fileOf(std::size_t lineLength)
{
    // There is one name for the whole process, and the reference that is returned points to it. A
    // later call writes the file anew, so a benchmark has to be done with its file before the next
    // one asks for its own.
    static std::string name;
    if (name.empty()) {
        // Has to exist before the host starts, and is static so that the folders last as long as
        // the process.
        static const pellumo::FreshUserFolders folders;
        pellumo::startHost();
        pellumo::connectTables();
    }
    name = std::filesystem::temp_directory_path()
        / ("engine_streams_" + std::to_string(getpid()) + ".txt");
    std::FILE* file = std::fopen(name.c_str(), "w");
    // The line break belongs to the length: 64 gives 63 letters and a break, and 65,536 such
    // lines. All lengths in use divide the file size, so the file has exactly that size.
    for (std::size_t written = 0; written < fileSize; written += lineLength)
        std::fprintf(file, "%s\n", std::string(lineLength - 1, 'x').c_str());
    std::fclose(file);
    return name;
}

void finish(benchmark::State& state, const std::string& name)
{
    state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * fileSize));
    std::remove(name.c_str());
}

void piecesOfEngine(benchmark::State& state)
{
    const std::string& name = fileOf(64);
    std::string piece(static_cast<std::size_t>(state.range(0)), '\0');
    for (auto _ : state) {
        xqStreamFile stream(xqFileId(name.c_str()), {});
        // A short read ends the loop. All piece sizes in use divide the file size, so nothing is
        // left over: with 64 bytes there are 65,536 full reads and then one that gives 0.
        while (stream.readBytes(piece.data(), piece.size()) == piece.size())
            benchmark::DoNotOptimize(piece.data());
    }
    finish(state, name);
}

void piecesOfLibrary(benchmark::State& state)
{
    const std::string& name = fileOf(64);
    std::string piece(static_cast<std::size_t>(state.range(0)), '\0');
    for (auto _ : state) {
        std::FILE* file = std::fopen(name.c_str(), "r");
        while (std::fread(piece.data(), 1, piece.size(), file) == piece.size())
            benchmark::DoNotOptimize(piece.data());
        std::fclose(file);
    }
    finish(state, name);
}

void linesOfEngine(benchmark::State& state)
{
    const std::string& name = fileOf(static_cast<std::size_t>(state.range(0)));
    for (auto _ : state) {
        xqStreamFile stream(xqFileId(name.c_str()), {});
        while (!stream.isEndReached())
            benchmark::DoNotOptimize(stream.readLine());
    }
    finish(state, name);
}

void linesOfLibrary(benchmark::State& state)
{
    const std::string& name = fileOf(static_cast<std::size_t>(state.range(0)));
    // Must hold the longest line with its break and the final zero, 1,025 bytes here. Otherwise
    // fgets would return a line in parts.
    char line[8192];
    for (auto _ : state) {
        std::FILE* file = std::fopen(name.c_str(), "r");
        while (std::fgets(line, sizeof line, file))
            benchmark::DoNotOptimize(std::string(line));
        std::fclose(file);
    }
    finish(state, name);
}

BENCHMARK(piecesOfLibrary)->Arg(1)->Arg(8)->Arg(64)->Arg(4096)->Arg(65536);
BENCHMARK(piecesOfEngine)->Arg(1)->Arg(8)->Arg(64)->Arg(4096)->Arg(65536);
BENCHMARK(linesOfLibrary)->Arg(8)->Arg(64)->Arg(1024);
BENCHMARK(linesOfEngine)->Arg(8)->Arg(64)->Arg(1024);

}
