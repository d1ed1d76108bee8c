/*
 * Checks the containers at their edges, such as sizes around a capacity, reuse of freed elements
 * and records with equal keys, and then the counted starts and stops of the library.
 */
#include "forms/engine/shaping/fonts/containers/hash_table.h"
#include "forms/engine/shaping/fonts/containers/hybrid_vector.h"
#include "forms/engine/shaping/fonts/containers/wide_string.h"
#include "forms/engine/shaping/fonts/library.h"

#include <cstring>
#include <gtest/gtest.h>
#include <set>

using namespace shaping;

namespace {

TEST(Containers, KeepWhatTheyAreGivenApart)
{
    for (const int count : {-1, 0, 4, 5}) {
        WRHybridVector<int, 4> numbers(count);
        std::ranges::fill(numbers, 7);
        EXPECT_EQ(std::ssize(numbers), std::max(count, 0));
    }

    WRAllocPool pool(3, 2);
    std::set<void*> elements;
    for (int i = 0; i < 5; ++i)
        elements.insert(std::memset(pool.allocate(), 0xFF, 3));
    EXPECT_EQ(elements.size(), 5u);
    // What was freed last is handed out first, and only when both are used up does the pool give
    // an element not seen before.
    pool.free(*elements.begin());
    pool.free(*elements.rbegin());
    EXPECT_EQ(pool.allocate(), *elements.rbegin());
    EXPECT_EQ(pool.allocate(), *elements.begin());
    EXPECT_FALSE(elements.contains(pool.allocate()));

    WRStringHeap plain, unique(true);
    EXPECT_NE(plain.addString("Sans"), plain.addString("Sans"));
    EXPECT_EQ(unique.addString("Sans"), unique.addString("Sans"));
    EXPECT_FALSE(plain.addString(std::string(4096, 'a')));

    // Byte 0x80 is the euro sign in code page 1252, and takes three bytes in UTF-8.
    EXPECT_EQ(WRWideString("\x80.ttf", 1252).toUTF8(), "€.ttf");
}

TEST(Containers, HashTableShadowsEarlierRecords)
{
    struct Record {
        std::string name;
        std::uint16_t platform;
        int value;
    };
    WRHashTable<Record> table(8);
    EXPECT_FALSE(table.find("a", 1));
    // A single bucket puts all three records in one chain, 30, 20, 10, so that the removal below
    // has to join its neighbours.
    table.setBucketCount(1);
    table.insert({"a", 1, 10});
    Record& between = table.insert({"a", 2, 20});
    table.insert({"a", 1, 30});
    // Has no effect once a record is in. Otherwise the name could hash to another bucket and not
    // be found.
    table.setBucketCount(5);
    table.remove(between);
    EXPECT_EQ(table.find("a", 1)->value, 30);
    EXPECT_EQ(table.find("a", 1, 1)->value, 10);
    EXPECT_FALSE(table.find("a", 2));
    EXPECT_EQ(table.getCount(), 2u);
}

// The only test of this program that installs an allocator.
TEST(Library, CountsItsStarts)
{
    using enum LibraryResult;
    EXPECT_EQ(WRStartUp(nullptr, nullptr, {}), noAllocator);
    WRAllocatorRecord record = WRGetAllocator();
    EXPECT_EQ(WRSetAllocator(nullptr), success);
    EXPECT_EQ(WRSetAllocator(&record), success);
    record.clientData = &record;
    EXPECT_EQ(WRSetAllocator(&record), otherAllocator);

    EXPECT_EQ(WRStartUp(nullptr, nullptr, {}), success);
    EXPECT_EQ(WRStartUp(nullptr, nullptr, {}), alreadyStarted);
    EXPECT_EQ(WRStartUp(nullptr, nullptr, {0, 1}), otherParameters);
    // Two shutdowns match the two starts that counted; the one with other parameters did not.
    for (const LibraryResult expected : {stillRunning, success, notStarted})
        EXPECT_EQ(WRShutDown(), expected);

    // Shrinking to 4 bytes keeps "abc" with its terminator, and growing to 16 must carry just
    // those over.
    void* block = WRRealloc(WRRealloc(std::memcpy(WRAlloc(8), "abc\0efg", 8), 4, 8), 16, 4);
    EXPECT_STREQ(static_cast<char*>(block), "abc");
    WRFree(block);
}

}
