#include "forms/engine/locale/picture.h"

#include <benchmark/benchmark.h>

#include <array>
#include <clocale>
#include <monetary.h>
#include <string>
#include <vector>

// A million amounts by a picture clause, beside the same amounts by the C library.

namespace {

constexpr std::size_t count = 1'000'000;

// From 0.00 to 9,999.99, in no order.
double amount(std::size_t i)
{
    return static_cast<double>(i * 7919 % count) / 100;
}

void pictureClause(benchmark::State& state)
{
    std::vector<xqString> values(count);
    for (std::size_t i = 0; i < count; ++i)
        values[i].assignDouble(amount(i), 2, true);
    const xqLocaleFallbackList locale("en_US");
    const xqString picture = "num{z,zz9.99}"_xq;
    for (auto _ : state)
        for (const xqString& value : values)
            benchmark::DoNotOptimize(xqPicture::format(locale, value, picture));
    state.SetLabel(xqPicture::format(locale, values[123], picture).text.c_str());
}

// Without en_US on the machine it needs no separators, which is less work.
void cLibrary(benchmark::State& state)
{
    std::setlocale(LC_MONETARY, "en_US.UTF-8");
    std::array<char, 64> text;
    for (auto _ : state)
        for (std::size_t i = 0; i < count; ++i) {
            strfmon(text.data(), text.size(), "%!.2n", amount(i));
            benchmark::DoNotOptimize(text);
        }
    strfmon(text.data(), text.size(), "%!.2n", amount(123));
    state.SetLabel(text.data());
}

}

BENCHMARK(pictureClause)->Unit(benchmark::kMillisecond);
BENCHMARK(cLibrary)->Unit(benchmark::kMillisecond);
