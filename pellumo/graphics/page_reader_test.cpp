/*
 * Checks how PagesTime carries the time that one file took over to the next, with a child process
 * that spins until it is stopped.
 */
#include "pellumo/graphics/page_reader.h"

#include "pellumo/support/apart.h"

#include <gtest/gtest.h>
#include <tuple>
#include <utility>

namespace pellumo::graphics {
namespace {

TEST(PagesTime, WhatOneFileTakesIsMissingForTheNextOnes)
{
    using namespace std::chrono_literals;
    const auto usual = std::pair{PagesTime::moment, PagesTime::spare};
    std::tie(PagesTime::moment, PagesTime::spare) = std::pair{10ms, 20ms};
    PagesTime::countAnew();
    const auto takeTime = [](std::chrono::milliseconds time) {
        const PagesTime pages;
        support::runApart(time, []() -> std::string {
            for (volatile int i = 0;;)
                i = i + 1;
        });
        return pages.isWhole();
    };
    // About 100 ms are used, of which 90 count beyond the moment. The next file then lacks 90 - 20
    // = 70 ms.
    EXPECT_TRUE(takeTime(100ms));
    EXPECT_FALSE(takeTime(1ms));
    PagesTime::spare = -1h;
    EXPECT_GT(PagesTime{}.left(), 0ms); // each has its moment
    // These are static, so other tests would see the changed values.
    std::tie(PagesTime::moment, PagesTime::spare) = usual;
    PagesTime::countAnew();
    EXPECT_TRUE(PagesTime{}.isWhole());
}

}
}
