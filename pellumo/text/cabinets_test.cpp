/*
 * Tests cabinets through their public functions: copies, comparison, order, ownership of pointers,
 * stored paths and the text form. written and readBack take a cabinet through a stream in memory,
 * and keysOf puts its keys into one string, so that a single comparison covers both which keys
 * there are and their order. fullCabinet supplies the values for the tests of copies, getters and
 * damaged text.
 */
#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/support/memory.h"
#include "pellumo/support/support.h"
#include "pellumo/text/cab_record.h"
#include "pellumo/text/text_record.h"

#include <gtest/gtest.h>

#include <functional>

using namespace pellumo;

namespace {

CabCabinet newCabinet()
{
    return CabCabinet{text::newCab()};
}

std::string written(HostCab cabinet)
{
    std::string bytes;
    ByteStream stream = support::newWriteProcsStream(
        [](const void* part, std::uint32_t count, void* target) {
            static_cast<std::string*>(target)->append(static_cast<const char*>(part), count);
            // Reports everything as taken, because writeCabToStream treats a short write as an
            // error.
            return count;
        },
        &bytes);
    text::writeCabToStream(cabinet, stream);
    support::closeStream(stream);
    return bytes;
}

CabCabinet readBack(const std::string& bytes)
{
    ByteStream stream
        = support::openMemoryReadStream(bytes.data(), static_cast<std::uint32_t>(bytes.size()));
    // Null when the bytes are no cabinet, which the tests of bad input check for.
    CabCabinet cabinet{text::readCabFromStream(stream)};
    support::closeStream(stream);
    return cabinet;
}

std::string keysOf(HostCab cabinet)
{
    std::string keys;
    text::enumerateCab(
        cabinet,
        [](HostCab, const char* key, CabType, void* keys) {
            static_cast<std::string*>(keys)->append(key).append(" ");
            return true;
        },
        &keys);
    return keys;
}

// One value of every type but pointer.
CabCabinet fullCabinet()
{
    CabCabinet cabinet = newCabinet();
    HostCab c = cabinet.get();
    text::putCabBool(c, "bool", true);
    // The smallest 32-bit value, written as a difference because 2147483648 does not fit an int.
    text::putCabInt(c, "int", -2147483647 - 1);
    // Blanks and braces also have a meaning in the text form, so this shows that the length alone
    // decides where a string ends.
    text::putCabAtom(c, "atom", internAtom("Name with {blank}"));
    text::putCabDouble(c, "double", 0.1);
    // A byte that is not valid UTF-8, then something that looks like the start of another string.
    text::putCabString(c, "string", copyForCaller("caf\xE9 7:"));
    text::putCabText(c, "text", text::newTextFromString("日本\n", 2));
    // The length is given because the first byte is zero and would end a C string.
    text::putCabBinary(c, "binary", copyForCaller({"\0\xFF", 2}), 2);
    text::putCabText(c, "null", nullptr);
    text::putCabUnsigned(c, "unsigned", 0xFFFFFFFF);
    text::putCabInt64(c, "int64", std::int64_t{1} << 62);
    HostCab inner = text::newCab();
    // The empty string is a key like others; only a null pointer asks for a number.
    text::putCabInt(inner, "", 7);
    text::putCabCab(c, "cab", inner);
    return cabinet;
}

}

TEST(Cabinets, EveryTypeSurvivesACopyAndAStream)
{
    const CabCabinet original = fullCabinet();
    const std::string bytes = written(original.get());
    EXPECT_EQ(bytes.find('\0'), std::string::npos) << "callers keep it as a string";
    // The same checks run on a direct copy and on one that went through the text form.
    for (const CabCabinet& copy :
        {CabCabinet{text::duplicateCab(original.get())}, readBack(bytes)}) {
        ASSERT_TRUE(copy);
        HostCab c = copy.get();
        EXPECT_TRUE(text::cabsEqual(original.get(), c));
        EXPECT_EQ(keysOf(c), keysOf(original.get()));
        EXPECT_TRUE(text::getCabBool(c, "bool", false));
        EXPECT_EQ(text::getCabInt(c, "int", 0), -2147483647 - 1);
        EXPECT_STREQ(atomName(text::getCabAtom(c, "atom", Atom::none)), "Name with {blank}");
        EXPECT_EQ(text::getCabDouble(c, "double", 0), 0.1);
        EXPECT_STREQ(text::getCabString(c, "string"), "caf\xE9 7:");
        EXPECT_EQ(utf8Of(text::getCabText(c, "text")), "日本\n");
        std::int32_t length = 0;
        EXPECT_EQ(static_cast<const char*>(text::getCabBinary(c, "binary", &length))[1], '\xFF');
        EXPECT_EQ(length, 2);
        EXPECT_EQ(text::getCabValueType(c, "null"), CabType::null);
        EXPECT_EQ(text::getCabUnsigned(c, "unsigned", 0), 0xFFFFFFFF);
        EXPECT_EQ(text::getCabValueType(c, "int64"), CabType::integer64);
        EXPECT_EQ(text::getCabInt(text::getCabCab(c, "cab"), "", 0), 7);

        // Each key is first missing and then present with another type. The second case has the
        // right number of entries, so only comparing the values can tell the difference.
        for (const char* key : {"text", "binary", "string"}) {
            const CabCabinet changed{text::duplicateCab(c)};
            text::removeCabKey(changed.get(), key);
            EXPECT_FALSE(text::cabsEqual(changed.get(), c)) << key;
            text::putCabInt(changed.get(), key, 0);
            EXPECT_FALSE(text::cabsEqual(changed.get(), c)) << key;
        }
        // If the copy shared its inner cabinet with the original, both would change and still be
        // equal.
        text::putCabInt(text::getCabCab(c, "cab"), "", 8);
        EXPECT_FALSE(text::cabsEqual(original.get(), c));
    }
}

TEST(Cabinets, GettersAnswerTheDefaultForAnotherType)
{
    const CabCabinet cabinet = fullCabinet();
    EXPECT_EQ(text::getCabInt(cabinet.get(), "bool", 5), 5);
    // The stored value does not fit an int, and it is not converted: the default comes back.
    EXPECT_EQ(text::getCabInt(cabinet.get(), "unsigned", 5), 5);
    EXPECT_EQ(text::getCabInt(cabinet.get(), "missing", 5), 5);
    EXPECT_EQ(text::getCabInt(nullptr, "int", 5), 5);
    EXPECT_EQ(text::getCabText(cabinet.get(), "string"), nullptr);
    EXPECT_EQ(text::getCabString(cabinet.get(), "null"), nullptr);
    EXPECT_EQ(text::getCabValueType(cabinet.get(), "missing"), CabType::none);
}

TEST(Cabinets, EntriesKeepTheirOrderAndMayGoWhileTheyAreSeen)
{
    const CabCabinet cabinet = newCabinet();
    HostCab c = cabinet.get();
    for (const char* key : {"z", "a", "1", "m"})
        text::putCabInt(c, key, 1);
    // Putting a known key again must not move it to the end.
    text::putCabInt(c, "a", 2);
    EXPECT_EQ(keysOf(c), "z a 1 m ");

    text::enumerateCab(
        c,
        [](HostCab cabinet, const char* key, CabType, void*) {
            text::removeCabKey(cabinet, key);
            // The key is still readable after its removal, since enumerateCab passes a copy.
            // Stopping at 1 leaves only m.
            return *key != '1';
        },
        nullptr);
    EXPECT_EQ(keysOf(c), "m ");
    // Values without a key are numbered from 0. The earlier key 1 has been removed, so that number
    // is free again.
    for (int i = 0; i < 3; ++i)
        text::putCabInt(c, nullptr, i);
    EXPECT_EQ(keysOf(c), "m 0 1 2 ");
    text::clearCab(c);
    EXPECT_EQ(text::getCabKeyCount(c), 0);
}

TEST(Cabinets, PointersAreDestroyedOnceAndNeverWritten)
{
    int destroyed = 0;
    int lent = 0;
    const auto destroy = [](void* count) { ++*static_cast<int*>(count); };
    {
        const CabCabinet cabinet = newCabinet();
        HostCab c = cabinet.get();
        text::putCabPointer(c, "owned", "Counter", &destroyed, destroy);
        text::putCabPointer(c, "lent", "Counter", &lent, nullptr);
        EXPECT_EQ(text::getCabPointer(c, "owned", "Counter"), &destroyed);
        EXPECT_EQ(text::getCabPointer(c, "owned", "Other"), nullptr);
        const CabCabinet copy{text::duplicateCab(c)};
        // The owned pointer is left out of the copy; otherwise two cabinets would destroy it.
        EXPECT_EQ(keysOf(copy.get()), "lent ");
        EXPECT_EQ(keysOf(readBack(written(c)).get()), "");
        // Replacing destroys the old value even though the new one has the same address, so the
        // count is 1 here and 2 once the cabinet is gone.
        text::putCabPointer(c, "owned", "Counter", &destroyed, destroy);
        EXPECT_EQ(destroyed, 1) << "replaced";
    }
    EXPECT_EQ(destroyed, 2);
    EXPECT_EQ(lent, 0);
}

TEST(Cabinets, OtherStreamsAreNoCabinets)
{
    const std::string good = written(fullCabinet().get());
    // The closing brace is the last character, so every shorter beginning, the empty one included,
    // has to be refused.
    for (std::size_t length = 0; length < good.size(); ++length)
        EXPECT_FALSE(readBack(good.substr(0, length))) << length;
    // In turn: no mark, an int out of range, a length out of range, an unknown type letter, a
    // negative length, a bool other than 0 or 1, and digits that are not hex.
    for (const char* bad : {"{}", "cab1{1:a i99999999999 }", "cab1{9999999999999999999999:a i1 }",
             "cab1{1:a q }", "cab1{-1:a i1 }", "cab1{1:a b2 }", "cab1{1:a x2:zz  }"})
        EXPECT_FALSE(readBack(bad)) << bad;
    // Far beyond the depth limit. The braces are not closed either, so what matters is that
    // reading comes back at all instead of running out of stack.
    std::string deep = "cab1{";
    for (int i = 0; i < 100000; ++i)
        deep += "1:a {";
    EXPECT_FALSE(readBack(deep));
}

TEST(Cabinets, PathsAreCabinetsThatAreRecognised)
{
    const CabCabinet cabinet = newCabinet();
    HostCab c = cabinet.get();
    FileSystem unicode = support::getUnicodeFileSystem();
    // putCabPath releases the new path, so the test does not.
    text::putCabPath(c, "path", unicode,
        support::createPath(unicode, internAtom("POSIXPath"), "/tmp/日本 1.pdf", nullptr));
    EXPECT_EQ(text::getCabValueType(c, "path"), CabType::cabinet);

    const CabCabinet copy = readBack(written(c));
    FileSystem fileSystem = nullptr;
    Path path = nullptr;
    ASSERT_TRUE(text::getCabPath(copy.get(), "path", &fileSystem, &path));
    EXPECT_EQ(fileSystem, unicode);
    const CabText text{text::newText()};
    support::getPathText(fileSystem, path, text.get());
    EXPECT_EQ(utf8Of(text.get()), "/tmp/日本 1.pdf");
    support::releasePath(fileSystem, path);

    // A cabinet without the two keys of a path is refused, and path, which still held the released
    // one, is set to null.
    text::putCabCab(c, "other", text::newCab());
    EXPECT_FALSE(text::getCabPath(c, "other", &fileSystem, &path));
    EXPECT_EQ(path, nullptr);
}
