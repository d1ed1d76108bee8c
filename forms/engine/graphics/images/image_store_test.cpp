/*
 * Covers the store's sharing of entries, its two memory limits, its memory of failures and the
 * lookup of references. Images are small bitmaps built in memory whose number of rows serves as a
 * mark: a test sees from the rows which file was decoded. Inline sources carry them as base64,
 * references find them in the temporary folder of IoTest or get them from CountingHandler, which
 * counts how often it is asked. Asking with cachedOnly shows whether a reference is still decoded
 * without loading it again.
 */
#include "forms/engine/base/base64.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/io/testing.h"
#include "forms/engine/graphics/images/image_error_ids.h"
#include "forms/engine/graphics/images/image_store.h"
#include "forms/engine/graphics/images/testing.h"

using namespace std::string_literals;

namespace {

// 10 pixels a row, at 72 to the inch.
std::string grayImage(std::uint32_t rows)
{
    // A BMP file: 14 bytes of file header, 40 of image header and one palette entry. Rows are
    // padded to a multiple of four, so 10 pixels take 12 bytes. The resolution lies among the
    // zeros, so sizes fall back to 72 to the inch.
    return "BM" + std::string(12, '\0') + littleEndian(40) + littleEndian(10) + littleEndian(rows)
        + littleEndian(1, 2) + littleEndian(8, 2) + std::string(16, '\0') + littleEndian(1)
        + std::string(8, '\0') + std::string(12 * rows, 'x');
}

xqGfxImageSource inlineImage(std::uint32_t rows)
{
    // The defaults make it inline and base64.
    return {.value = EncodeBase64(grayImage(rows))};
}

xqGfxImageSource reference(const char* name, std::vector<xqFileId> searchPaths = {})
{
    return {.value = name, .isReference = true, .searchPaths = std::move(searchPaths)};
}

class ImageStoreTest : public IoTest {
protected:
    // Off by default, and then no file in the test folder would be found.
    ImageStoreTest() { store.allowsLocalFiles = true; }

    xqString folderName(const char* name = "") const { return (folder / name).c_str(); }
    // The text of the message, or nothing when the reference resolves.
    std::string referenceError(const char* href)
    {
        try {
            store.resolveReference(href);
            return {};
        } catch (xqExFull& error) {
            return std::string(error.getMessageText().view());
        }
    }

    xqGfxImageStore store{{}, {}, xqGfxImageStore::noLimit};
};

// Clones share the counter by reference, so the count covers all of them, and the variable must
// outlive the store that holds a clone.
class CountingHandler : public gfxImageHandler {
public:
    explicit CountingHandler(int& count)
        : count_(count)
    {
    }
    xqString getName() const override { return "test"; }
    std::unique_ptr<gfxImageHandler> clone() const override
    {
        return std::make_unique<CountingHandler>(count_);
    }
    bool loadImage(const xqString& name, xqStreamFile& file) override
    {
        ++count_;
        if (name != "known")
            return false;
        // Leaves the position at the end; the store has to rewind before it decodes.
        file.writeBytes(grayImage(3));
        return true;
    }

private:
    int& count_;
};

}

TEST_F(ImageStoreTest, KeysWithEqualSourcesShareAnImage)
{
    store.setImage("a", inlineImage(1));
    store.setImage("b", inlineImage(1));
    store.setImage("c", inlineImage(2));
    // Indices are given in order from 0, and "b" gets none of its own because its source equals
    // that of "a".
    EXPECT_EQ(store.getIndex("b"), 0);
    EXPECT_EQ(store.getIndex("c"), 1);
    EXPECT_EQ(store.getIndex("d"), xqGfxImageStore::noIndex);
    const xqGfxImageData* image = store.getDecodedImage("a");
    EXPECT_EQ(store.getDecodedImage("b"), image);
    EXPECT_EQ(image->sourceKind, xqGfxImageData::SourceKind::inlineData);
    EXPECT_NE(store.getImageCopy("a").get(), image);

    store.setImage("a", inlineImage(1));
    EXPECT_EQ(store.getDecodedImage("a", true), image);
    // "a" moves to an entry of its own, while "b" keeps the old one and its decoded image.
    store.setImage("a", inlineImage(3));
    EXPECT_EQ(store.getDecodedImage("a")->rows, 3);
    EXPECT_EQ(store.getDecodedImage("b"), image);

    store.setImage("a", inlineImage(1));
    // Both keys share the entry again, so only the pixels go and "b" can decode them anew from the
    // source that stayed.
    store.unloadImage("a");
    EXPECT_EQ(store.getDecodedImage("b")->rows, 1);
    store.removeImage("a");
    EXPECT_FALSE(store.hasImage("a"));
    EXPECT_EQ(store.getDecodedImage("b")->rows, 1);
    // Now "b" is the only key, so the source goes as well.
    store.unloadImage("b");
    EXPECT_EQ(store.getValue("b"), "");
    store.clear();
    EXPECT_EQ(store.getDecodedImage("b"), nullptr);
}

TEST_F(ImageStoreTest, ImagesBeyondTheBudgetGoInTheOrderOfTheirDecoding)
{
    int loaded = 0;
    xqGfxImageStore small({}, {}, 50);
    small.handler = CountingHandler(loaded).clone();
    small.setImage("r", reference("known")); // 30 bytes
    small.setImage("one", inlineImage(1));
    small.setImage("three", inlineImage(3));
    small.setImage("nine", inlineImage(9));

    small.getDecodedImage("r");
    small.getDecodedImage("one");
    // 30 and 10 bytes stay within the budget of 50.
    EXPECT_NE(small.getDecodedImage("r", true), nullptr);
    // Makes 70 bytes, so "r" goes as the oldest, though it was just asked for, and 40 remain.
    small.getDecodedImage("three");
    EXPECT_EQ(small.getDecodedImage("r", true), nullptr);
    // Loads the reference a second time. The 70 bytes now cost "one" and then "three", as 60 is
    // still too much.
    EXPECT_EQ(small.getDecodedImage("r")->rows, 3);
    EXPECT_EQ(loaded, 2);
    // 90 bytes exceed the budget alone, but the newest image stays in any case.
    EXPECT_EQ(small.getDecodedImage("nine")->rows, 9);
    EXPECT_EQ(small.getDecodedImage("r", true), nullptr);
}

TEST_F(ImageStoreTest, SmallFilesTogetherDontUnpackToAnySize)
{
    const std::string file = readTestFile("blank_scan.png"); // 250,000 pixels in 300 bytes
    store.maxSwollenBytes = 300'000;
    store.setImage("a", {.value = EncodeBase64(file)});
    // The extra byte makes the source a different one with the same picture, so it gets its own
    // entry and counts separately.
    store.setImage("b", {.value = EncodeBase64(file + "x")});
    // 500,000 bytes of pixels come from a file that is even larger, so nothing of it counts as
    // swollen.
    store.setImage("photo", inlineImage(50'000));
    EXPECT_EQ(store.getDecodedImage("a")->rows, 500);
    // About 210,000 swollen bytes each would make 420,000 with "a", above the limit of 300,000.
    // The second round is answered from the entry's mark.
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(errorOf([&] { store.getDecodedImage("b"); }), EngineError::outOfMemory);
    EXPECT_NE(store.getDecodedImage("photo"), nullptr);
    store.removeImage("a");
    // A new source, because the refusal of "b" would last although "a" has given its share back.
    store.setImage("c", {.value = EncodeBase64(file + "y")});
    EXPECT_NE(store.getDecodedImage("c"), nullptr);
}

TEST_F(ImageStoreTest, SizesAreThoseOnPaper)
{
    store.setImage("a", inlineImage(36));
    // 10 of 72 pixels to the inch are 10000 units and 36 are 36000, so an inch has 72000.
    EXPECT_EQ(store.getWidth("a"), xqMeasurement(MeasureUnit::inch, 10000));
    EXPECT_EQ(store.getHeight("a"), xqMeasurement(MeasureUnit::inch, 36000));
    EXPECT_EQ(store.getHeight("b"), xqMeasurement());
    EXPECT_EQ(store.getImageInfo("a").bitsPerPixel, 8);
    EXPECT_EQ(store.getImageInfo("b").bitsPerPixel, -1);
}

TEST_F(ImageStoreTest, DamagedImagesAreNamed)
{
    store.setImage("key", {.value = EncodeBase64("text")});
    store.setImage("raw", {.value = "text", .encoding = xqGfxImageSource::Encoding::none});
    for (int i = 0; i < 2; ++i) // the second time it isn't read any more
        try {
            store.getDecodedImage("key");
            FAIL();
        } catch (const xqExFull& error) {
            // The cause comes first and the message with the key second, also when the stored
            // error is thrown again.
            EXPECT_EQ(error.getMessageCount(), 2);
            EXPECT_EQ(error.getMessageId(0), ImageError::unknownFormat);
            EXPECT_EQ(error.getMessageId(1), ImageError::cannotDecode);
        }
    // The encoding is refused before any decoding starts, outside the part that adds cannotDecode.
    EXPECT_EQ(errorOf([&] { store.getDecodedImage("raw"); }), ImageError::unsupportedEncoding);
}

TEST_F(ImageStoreTest, HoldsNoMoreThanItsIndicesCanTell)
{
    // References aren't opened when they are set, so these names need no files.
    for (std::size_t i = 0; i < xqGfxImageStore::maxEntries; ++i)
        store.setImage(std::to_string(i).c_str(), reference(std::to_string(i).c_str()));
    // Fails although "0" would free an entry, because room is checked first. The old value is
    // still there afterwards.
    EXPECT_EQ(errorOf([&] { store.setImage("0", reference("other")); }), EngineError::internal);
    EXPECT_EQ(store.getValue("0"), "0");
    // Another key for a known source needs no new entry, so it is accepted in a full store.
    store.setImage("more", reference("5"));
    EXPECT_EQ(store.getIndex("more"), 5);
}

TEST_F(ImageStoreTest, WhatHasGoneTakesNoRoomAndLeavesItsIndexToNoOther)
{
    const auto count = static_cast<std::uint32_t>(xqGfxImageStore::maxEntries) + 10;
    // More sources than the store holds, one after the other under one key: each takes the place
    // of the one before, so the limit isn't reached.
    for (std::uint32_t i = 0; i < count; ++i)
        store.setImage("a", reference(std::to_string(i).c_str()));
    EXPECT_EQ(store.getIndex("a"), count - 1);
    store.removeImage("a");
    // The source "0" had index 0 at the start, but it was forgotten with its entry and now gets
    // the next unused number.
    store.setImage("a", reference("0"));
    EXPECT_EQ(store.getIndex("a"), count);
}

TEST_F(ImageStoreTest, ReferencesAreLookedForInSeveralFolders)
{
    for (const char* name : {"first", "second", "base"})
        std::filesystem::create_directory(folder / name);
    // The rows tell the files apart: 1 is the one in "second", 2 and 3 are those in "base".
    newFile("second/a.bmp", grayImage(1));
    newFile("base/a.bmp", grayImage(2));
    newFile("base/b.bmp", grayImage(3));
    store.secondaryBase = folderName("base");
    const std::vector<xqFileId> searchPaths{file("first"), file("second")};

    store.setImage("a", reference("a.bmp", searchPaths));
    EXPECT_EQ(store.getDecodedImage("a")->rows, 1);
    EXPECT_EQ(store.getDecodedImage("a")->sourceInfo[2], folderName("second/a.bmp"));
    // The value is the same, but without the search paths the source differs, so the image is
    // looked for and decoded again.
    store.setImage("a", reference("a.bmp")); // the same name somewhere else
    EXPECT_EQ(store.getDecodedImage("a")->rows, 2);
    store.setImage("b", reference("b.bmp", searchPaths));
    EXPECT_EQ(store.getDecodedImage("b")->rows, 3);
    EXPECT_EQ(store.readReferenceBytes("b.bmp"), grayImage(3));
    EXPECT_EQ(DecodeBase64(store.readReferenceAsBase64("b.bmp")), grayImage(3));

    // Built from the name as it was asked for, which the message has to show instead of a path
    // that was tried.
    const std::string missing(
        xqExFull(xqMessage(ImageError::imageMissing, "c.bmp")).getMessageText().view());
    EXPECT_EQ(referenceError("c.bmp"), missing);
    store.allowsLocalFiles = false;
    // A relative name, a full path and a file address all end in the error of a missing image,
    // although the file exists.
    for (const xqString& name : {xqString("b.bmp"), folderName("base/b.bmp"),
             ConcatStrings("file://"_xq, folderName("base/b.bmp"))})
        EXPECT_EQ(errorOf([&] { store.readReferenceBytes(name); }), ImageError::imageMissing)
            << name.view();
}

TEST_F(ImageStoreTest, AddressesStayOnTheirHost)
{
    struct Case {
        const char* base;
        const char* href;
        const char* location;
    };
    // Climbing stops at the host and leaves the surplus "/../" in the address. A complete address
    // ignores the base, and its backslash stays.
    for (const auto& [base, href, location] : {
             Case{"http://h/forms", "images/./a/../b.png", "http://h/forms/images/b.png"},
             {"http://h/forms/", "..\\b.png", "http://h/b.png"},
             {"http://h/forms", "../../../b.png", "http://h/../../b.png"},
             {"http://h", "../b.png", "http://h/../b.png"},
             {"http://h/forms", "http://other\\b.png", "http://other\\b.png"},
         }) {
        // Local files are off in a new store, which addresses don't need. Resolving opens nothing,
        // so the hosts needn't exist.
        xqGfxImageStore remote(base, {}, xqGfxImageStore::noLimit);
        EXPECT_EQ(remote.resolveReference(href), location);
    }
    // A complete local name is returned without a check that the file exists, as long as local
    // files are allowed.
    EXPECT_EQ(store.resolveReference("C|/x.png"), "C:/x.png");
}
