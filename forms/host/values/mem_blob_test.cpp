/*
 * Checks that blobs share bytes until a write, refuse sizes beyond 32 bits and read hexadecimal
 * text. Sharing is seen by comparing data pointers, and separation by the contents after each blob
 * was changed in its own way.
 */
#include "forms/host/values/mem_blob.h"

#include "forms/host/tables/chained_exception.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/testing/host_test.h"

#include <string>

using namespace ASUtil;
using MemBlobTest = pellumo::HostTest;

namespace {

CMemBlob blobOf(const std::string& text)
{
    return {text.data(), static_cast<std::uint32_t>(text.size())};
}

std::string textOf(const CMemBlob& blob)
{
    return {reinterpret_cast<const char*>(blob.data()), blob.size()};
}

// Claims four bytes but throws when they are asked for, so the error arises in the middle of
// decoding.
struct FailingSource : IConstMem {
    std::uint32_t code;
    explicit FailingSource(std::uint32_t code)
        : code(code)
    {
    }
    const std::uint8_t* data() const override { throw SimpleException{code, " ", 1}; }
    std::uint32_t size() const override { return 4; }
};

}

TEST_F(MemBlobTest, CopiesAndRangesShareBytesUntilOneIsWritten)
{
    CMemBlob first = blobOf("0123456789");
    CMemBlob copy = first;
    EXPECT_EQ(copy.data(), first.data());
    copy.mutableData()[0] = 'x';

    CMemBlob range;
    range.assignRange(first, 6, CMemBlob::all);
    EXPECT_EQ(range.data(), first.data() + 6);
    // The range starts at offset 6 of shared bytes, so growing has to give it its own copy;
    // otherwise the first blob would change too.
    range.append("ab", 2);
    first.resize(3);
    first.append("zz", 2);

    EXPECT_EQ(textOf(copy), "x123456789");
    EXPECT_EQ(textOf(range), "6789ab");
    EXPECT_EQ(textOf(first), "012zz");

    range.assign("abc", 3, 5);
    EXPECT_EQ(range.size(), 0U);
}

TEST_F(MemBlobTest, GrowingBeyondItsSizeIsRefused)
{
    CMemBlob blob = blobOf("ab");
    try {
        // 2 + 0xFFFFFFFE would wrap to 0. The refusal comes before anything is read, so the empty
        // source does no harm.
        blob.append("", 0xFFFFFFFE);
        ADD_FAILURE() << "4 GB went into a blob";
    } catch (const SimpleException& exception) {
        EXPECT_EQ(exception.code(), outOfMemory);
    }
    EXPECT_EQ(textOf(blob), "ab");
}

TEST_F(MemBlobTest, ReadsHexText)
{
    // The lone 7 at the end becomes the high half of its byte, 0x70.
    EXPECT_EQ(textOf(CMemBlob::fromHexText(blobOf("4a 6B\n7"))), "\x4A\x6B\x70");
    EXPECT_EQ(CMemBlob::fromHexText(CMemBlob{}).size(), 0U);
    EXPECT_EQ(CMemBlob::fromHexText(FailingSource{emptySource}).size(), 0U);
    try {
        CMemBlob::fromHexText(FailingSource{7});
        ADD_FAILURE() << "a failed source was read";
    } catch (const SimpleException& exception) {
        EXPECT_EQ(exception.code(), invalidHexText);
        // The new exception still leads to the source's own code.
        EXPECT_EQ(static_cast<const SimpleException*>(exception.rootCause())->code(), 7U);
    }
}
