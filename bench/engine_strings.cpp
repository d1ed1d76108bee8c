/*
 * Runs the same templates for xqString and std::string: copying, appending, searching and taking
 * words off the front. The two overloads of takeWord hide where their interfaces differ. The atoms
 * are set against std::unordered_map by looking up 1,000 names that both already know. Texts and
 * names are made before the clock starts, and DoNotOptimize keeps the compiler from dropping
 * results that nobody reads.
 */
#include "forms/engine/base/atoms.h"

#include <benchmark/benchmark.h>
#include <string>
#include <unordered_map>
#include <vector>

// The engine's strings beside std::string, and its atoms beside a hash map, on the same work. The
// argument is the length of the text. The ratio should stay below 1.5 from 64 bytes on, and below 3
// for single words.

namespace {

// Gives words of eight letters with a space after each, "abcdefgh jklmnopq s" and so on. A length
// of 8 is thus a single word without a space.
std::string makeText(std::size_t length)
{
    std::string text;
    while (text.size() < length)
        text += text.size() % 9 == 8 ? ' ' : static_cast<char>('a' + text.size() % 26);
    return text;
}

template <class String> String make(const benchmark::State& state)
{
    // The text is a temporary that ends with this statement, so String has to copy the characters
    // and not keep the view.
    return String(std::string_view(makeText(static_cast<std::size_t>(state.range(0)))));
}

template <class String> void copy(benchmark::State& state)
{
    const auto text = make<String>(state);
    for (auto _ : state) {
        String copy = text;
        benchmark::DoNotOptimize(copy);
    }
}

// A text that is put together of words.
template <class String> void append(benchmark::State& state)
{
    const auto length = static_cast<std::size_t>(state.range(0));
    const String word = "template";
    for (auto _ : state) {
        String text;
        // Starting from an empty text, 1,000 characters take 125 appends, so the cost of growing
        // is included.
        while (text.length() < length)
            text.append(word);
        benchmark::DoNotOptimize(text);
    }
}

template <class String> void find(benchmark::State& state)
{
    auto text = make<String>(state);
    // The made text runs through the alphabet and has no double letter, so "needle" can't occur in
    // it. The search has to go through the whole text to the end.
    text.append(std::string_view("needle"));
    for (auto _ : state) {
        // Makes the compiler assume that the text may have changed, so it can't move the search
        // out of the loop. For this the text must not be const.
        benchmark::DoNotOptimize(text);
        benchmark::DoNotOptimize(text.find(std::string_view("needle")));
    }
}

bool takeWord(xqString& text)
{
    return text.takeWord().has_value();
}

bool takeWord(std::string& text)
{
    constexpr const char* space = " \t\n\v\f\r";
    const std::size_t start = text.find_first_not_of(space);
    if (start == text.npos)
        return false;
    // After the last word there is no space and the search gives npos, which min turns into the
    // size. For "abcdefgh" the end is 8, the erasing empties the text, and the next call returns
    // false.
    const std::size_t end = std::min(text.find_first_of(space, start), text.size());
    const std::string word = text.substr(start, end - start);
    benchmark::DoNotOptimize(word);
    // The space after the word stays in front and is skipped by the next call.
    text.erase(0, end);
    return true;
}

template <class String> void takeWords(benchmark::State& state)
{
    const auto text = make<String>(state);
    for (auto _ : state) {
        // Taking words uses the text up, so each iteration needs a fresh copy, and its cost counts
        // on both sides.
        String rest = text;
        while (takeWord(rest))
            benchmark::DoNotOptimize(rest);
    }
}

std::vector<std::string> makeNames(std::size_t length)
{
    std::vector<std::string> names;
    // The number in front makes the names differ, from "0abcdefgh" to "999abcdefgh", so they are
    // one to three characters longer than the argument says.
    for (int i = 0; i < 1000; ++i)
        names.push_back(std::to_string(i) + makeText(length));
    return names;
}

void findInMap(benchmark::State& state)
{
    const auto names = makeNames(static_cast<std::size_t>(state.range(0)));
    std::unordered_map<std::string, int> map;
    for (const std::string& name : names)
        map.emplace(name, 0);
    for (auto _ : state) {
        for (const std::string& name : names)
            benchmark::DoNotOptimize(map.find(name));
    }
}

void findAtoms(benchmark::State& state)
{
    const auto names = makeNames(static_cast<std::size_t>(state.range(0)));
    // All names are interned before the loop, so that it times finding known atoms and not adding
    // new ones, just as the map is filled beforehand.
    for (const std::string& name : names)
        InternAtom(name);
    for (auto _ : state) {
        for (const std::string& name : names)
            benchmark::DoNotOptimize(InternAtom(name));
    }
}

BENCHMARK(copy<xqString>)->Arg(8)->Arg(64)->Arg(1000);
BENCHMARK(copy<std::string>)->Arg(8)->Arg(64)->Arg(1000);
BENCHMARK(append<xqString>)->Arg(8)->Arg(64)->Arg(1000);
BENCHMARK(append<std::string>)->Arg(8)->Arg(64)->Arg(1000);
BENCHMARK(find<xqString>)->Arg(8)->Arg(64)->Arg(1000);
BENCHMARK(find<std::string>)->Arg(8)->Arg(64)->Arg(1000);
BENCHMARK(takeWords<xqString>)->Arg(8)->Arg(64)->Arg(1000);
BENCHMARK(takeWords<std::string>)->Arg(8)->Arg(64)->Arg(1000);
BENCHMARK(findAtoms)->Arg(8)->Arg(64);
BENCHMARK(findInMap)->Arg(8)->Arg(64);

}
