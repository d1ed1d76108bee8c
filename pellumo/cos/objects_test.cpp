/*
 * Tests the object routines on a fresh document, mostly by comparing handles or the text that
 * objects are written as. The fixture's helpers make direct objects unless told otherwise, since
 * being direct or indirect decides how a container keeps an object. Errors are checked through
 * catchError, which gives 0 when nothing was raised. The later tests cover copies, within a
 * document and into another, and the mark that changes leave on a document.
 */
#include "pellumo/cos/objects.h"

#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/testing.h"

#include <limits>

namespace pellumo::cos {
namespace {

class CosObjects : public CosTest {
protected:
    // The fixture is built anew for each test, so no test sees the objects of another.
    CosDoc document = open(newDocument());

    CosObj dictionary(bool indirect = false) { return newDictionary(document, indirect, 4); }
    CosObj integer(int value) { return newInteger(document, false, value); }
    CosObj string(const char* text)
    {
        return newString(document, false, text, static_cast<std::int32_t>(std::strlen(text)));
    }
    // Inserting at the current length appends.
    CosObj array(std::initializer_list<int> values)
    {
        const CosObj result = newArray(document, false, 0);
        for (const int value : values)
            insertArrayItem(result, getArrayLength(result), integer(value));
        return result;
    }
};

TEST_F(CosObjects, KeepTheirIdentityHoweverTheyAreReached)
{
    const CosObj root = getDocRoot(document);
    const CosObj direct = dictionary(), indirect = dictionary(true);
    putDictEntry(root, key("Direct"), direct);
    putDictEntry(root, key("Indirect"), indirect);
    const CosObj list = newArray(document, true, 1);
    // The array keeps a reference to the indirect object, and reading the item has to lead back to
    // the same handle.
    putArrayItem(list, 0, indirect);

    EXPECT_EQ(getDictEntry(root, key("Direct")), direct);
    EXPECT_EQ(getDictEntry(root, key("Indirect")), indirect);
    EXPECT_EQ(getArrayItem(list, 0), indirect);
    EXPECT_TRUE(objectsEqual(getArrayItem(list, 0), indirect));
    EXPECT_FALSE(objectsEqual(direct, indirect));
    EXPECT_NE(getObjectHash(direct), getObjectHash(indirect));
    // Which of the two comes first is left open, but swapping them must flip the sign.
    EXPECT_EQ(compareObjects(direct, indirect), -compareObjects(indirect, direct));
    EXPECT_FALSE(isIndirect(direct));
    EXPECT_TRUE(isIndirect(indirect));
    // The 5 has no node, so its document has to be found through the value itself.
    for (const CosObj object : {direct, indirect, integer(5), string("s")})
        EXPECT_EQ(getObjectDoc(object), document);
}

TEST_F(CosObjects, MissingOnesReadAsTheNullObject)
{
    const CosObj null = getNullObject();
    const CosObj empty = dictionary(), list = array({1});
    // An absent key, an index past the end, a negative index and a null handle all have to read
    // alike.
    for (const CosObj object : {getDictEntry(empty, key("Absent")), getArrayItem(list, 1),
             getArrayItem(list, -1), CosObj{nullptr}}) {
        EXPECT_EQ(getObjectType(object), CosKind::null);
        EXPECT_TRUE(objectsEqual(object, null));
    }
    // The null object has a handle of its own, though a null pointer reads the same.
    EXPECT_NE(null, nullptr);
    putDictEntry(empty, key("Key"), integer(1));
    putDictEntry(empty, key("Key"), null);
    EXPECT_FALSE(dictHasKey(empty, key("Key")));
}

TEST_F(CosObjects, GettersRaiseForOtherKinds)
{
    // The place of an object in this list is the place of its sign in the strings below. The name
    // is indirect, so one scalar is read out of a node.
    const CosObj words[] = {integer(1), newBoolean(document, false, true), string("s"), array({}),
        dictionary(), getNullObject(), newName(document, true, key("N"))};
    const auto goodFor = [&](auto getter) {
        std::string good;
        for (const CosObj object : words)
            good += catchError([&] { getter(object); }) == 0 ? '+' : '-';
        return good;
    };
    EXPECT_EQ(goodFor(getInteger), "+------");
    // getFixed takes integers as well as reals, so the integer passes here too.
    EXPECT_EQ(goodFor(getFixed), "+------");
    EXPECT_EQ(goodFor(getBoolean), "-+-----");
    EXPECT_EQ(goodFor([](CosObj object) { getStringBytes(object, nullptr); }), "--+----");
    EXPECT_EQ(goodFor(getArrayLength), "---+---");
    EXPECT_EQ(goodFor([](CosObj object) { getDictEntry(object, key("K")); }), "----+--");
    EXPECT_EQ(goodFor(getNameAtom), "------+");
    EXPECT_EQ(catchError([&] { getInteger(words[1]); }), errBadParameter);
}

TEST_F(CosObjects, NumbersKeepTheirValue)
{
    constexpr int most = std::numeric_limits<std::int32_t>::max();
    EXPECT_EQ(getFixed(integer(3)), 3 * fixedOne);
    // 40000 times 65536 is 2,621,440,000, more than a std::int32_t holds, so the result saturates.
    EXPECT_EQ(getFixed(integer(40000)), most);
    EXPECT_EQ(getFixed(integer(-40000)), std::numeric_limits<std::int32_t>::min());
    EXPECT_EQ(getInteger(newInteger64(document, false, 0xFFFFFFFE)), -2); // a flag word
    EXPECT_EQ(getInteger(newInteger64(document, false, std::int64_t{1} << 40)), most);
    // Each value has to survive being written and read again. 6554 is about 0.100006 and is
    // written as 0.1; read back, 0.1 times 65536 is 6553.6, which rounds to 6554.
    for (const Fixed value : {0, 1, -1, 6554, 0x8000, 0x18000, -0x18000, most})
        EXPECT_EQ(getFixed(parse(text(newFixed(document, false, value)))), value) << value;
    EXPECT_EQ(text(newFixed(document, false, 6554)), "0.1");
    EXPECT_EQ(text(newReal(document, false, 0.1f)), "0.1");
    // With its decimal point the text still shows a real and not an integer.
    EXPECT_EQ(text(newNumberFromDouble(document, false, -12)), "-12.0");
    EXPECT_EQ(getObjectType(newReal(document, false, 2)), CosKind::fixed);
}

TEST_F(CosObjects, DictionariesKeepTheirOrder)
{
    const CosObj entries = dictionary();
    for (const char* name : {"Z", "A", "M"})
        putDictEntryString(entries, name, integer(1));
    // A replaced value keeps its key's place, whereas Z, removed and put again below, moves to the
    // end.
    putDictEntry(entries, key("A"), integer(2));
    EXPECT_EQ(text(entries), "<</Z 1/A 2/M 1>>");
    removeDictEntry(entries, key("Z"));
    removeDictEntry(entries, key("Absent"));
    putDictEntry(entries, key("Z"), integer(3));
    EXPECT_EQ(text(entries), "<</A 2/M 1/Z 3>>");
    EXPECT_TRUE(dictHasKeyString(entries, "M"));
    EXPECT_FALSE(dictHasKeyString(entries, "a name that nobody has made"));
}

TEST_F(CosObjects, EnumerationWalksASnapshotUntilTheVisitorStops)
{
    struct Visit {
        CosObj dictionary;
        std::string seen;
        std::size_t most;
    };
    // Removes the entry it is shown and puts the value under New, so the dictionary changes during
    // the walk.
    const auto visit = [](CosObj name, CosObj value, void* clientData) {
        auto& state = *static_cast<Visit*>(clientData);
        const Atom entry = getNameAtom(name);
        state.seen += atomName(entry) + std::to_string(getInteger(value));
        removeDictEntry(state.dictionary, entry);
        putDictEntryString(state.dictionary, "New", value);
        return state.seen.size() < state.most;
    };
    const CosObj entries = dictionary();
    for (int i = 0; i < 3; ++i)
        putDictEntryString(entries, std::string(1, static_cast<char>('a' + i)).c_str(), integer(i));
    // a0 makes two characters and b1 makes four, which is no longer less than four, so the walk
    // stops before c.
    Visit first{entries, "", 4};
    EXPECT_FALSE(enumerateEntries(entries, visit, &first));
    EXPECT_EQ(first.seen, "a0b1");
    // The dictionary now holds c with 2 and New with 1. The visit to c sets New to 2, but the copy
    // being walked still has 1.
    Visit rest{entries, "", 99};
    EXPECT_TRUE(enumerateEntries(entries, visit, &rest));
    EXPECT_EQ(rest.seen, "c2New1");

    std::string items;
    enumerateEntries(
        array({7, 8}),
        [](CosObj name, CosObj value, void* clientData) {
            *static_cast<std::string*>(clientData) += text(name) + text(value);
            return true;
        },
        &items);
    EXPECT_EQ(items, "null7null8");
}

TEST_F(CosObjects, ArraysGrowAndShrink)
{
    const CosObj list = array({0, 1, 2});
    putArrayItem(list, 5, integer(5));
    EXPECT_EQ(text(list), "[0 1 2 null null 5]");
    // This gives [0 (in) 1 2 null null 5]. Then index 4 takes out one null, 99 is past the end and
    // does nothing, and the 5 is found by its value.
    insertArrayItem(list, 1, string("in"));
    removeArrayItemAt(list, 4);
    removeArrayItemAt(list, 99);
    removeArrayObject(list, integer(5));
    EXPECT_EQ(text(list), "[0 (in) 1 2 null]");
    // There are five items, so index 5 is the end and the 9 is appended.
    insertArrayItem(list, 5, integer(9));
    EXPECT_EQ(text(list), "[0 (in) 1 2 null 9]");
    EXPECT_EQ(catchError([&] { putArrayItem(list, -1, integer(1)); }), errBadParameter);
    EXPECT_NE(catchError([&] { putArrayItem(list, 0x7FFFFFFF, integer(1)); }), 0);
}

TEST_F(CosObjects, DestroyedOnesReadNullEverywhere)
{
    const CosObj child = dictionary(true), parent = dictionary(true), direct = dictionary();
    putDictEntry(child, key("Inner"), direct);
    putDictEntry(parent, key("Child"), child);
    putDictEntry(parent, key("Text"), string("t"));
    // The parent keeps its reference, but the number in it leads to no object any more.
    destroyObject(child);
    EXPECT_EQ(getObjectType(child), CosKind::null);
    EXPECT_TRUE(objectsEqual(getDictEntry(parent, key("Child")), getNullObject()));
    EXPECT_FALSE(dictHasKey(parent, key("Child")));
    EXPECT_EQ(getObjectType(direct), CosKind::dictionary); // nothing else goes with it
    // A direct object has no number to clear. The parent still holds the node, whose content is
    // now null.
    destroyObject(getDictEntry(parent, key("Text")));
    EXPECT_FALSE(dictHasKey(parent, key("Text")));
    // Destroying an object twice, or the null object, or a number without a node has to pass
    // without an error.
    destroyObject(child);
    destroyObject(getNullObject());
    destroyObject(integer(1));
}

TEST_F(CosObjects, CantBeStoredWhereTheyCantBeWritten)
{
    const CosObj outer = dictionary(), inner = array({});
    putDictEntry(outer, key("Inner"), inner);
    // inner is in outer already, so outer in inner would close a loop of direct objects.
    EXPECT_EQ(catchError([&] { putArrayItem(inner, 0, outer); }), errBadParameter);
    EXPECT_EQ(catchError([&] { putDictEntry(outer, key("Self"), outer); }), errBadParameter);
    const CosDoc other = open(newDocument());
    const CosObj foreign = newDictionary(other, true, 0);
    EXPECT_EQ(catchError([&] { putDictEntry(outer, key("Foreign"), foreign); }), errBadParameter);
    // The refused calls must have left nothing behind.
    EXPECT_EQ(text(outer), "<</Inner []>>");
    putDictEntry(outer, key("Number"), newInteger(other, false, 1)); // a scalar is a mere value
    EXPECT_EQ(getObjectDoc(getDictEntry(outer, key("Number"))), document);

    const CosObj loop = dictionary(true); // through a reference it is fine
    // The dictionary is indirect, so what it holds is a reference to itself, which the writer
    // doesn't follow.
    putDictEntry(loop, key("Self"), loop);
    EXPECT_EQ(getDictEntry(loop, key("Self")), loop);
}

TEST_F(CosObjects, CopiesTakeEachReferencedObjectOnce)
{
    // a <-> b, both with the same child, and b once more in an array
    const CosObj a = dictionary(true), b = dictionary(true), child = dictionary(true);
    putDictEntry(a, key("Next"), b);
    putDictEntry(b, key("Previous"), a);
    putDictEntry(a, key("Child"), child);
    putDictEntry(b, key("Child"), child);
    const CosObj list = newArray(document, false, 0);
    putArrayItem(list, 0, b);
    putArrayItem(list, 1, string("x"));
    putDictEntry(a, key("List"), list);

    // Once within the document and once into another one: the copies must refer to each other just
    // as the originals do.
    for (const CosDoc target : {document, open(newDocument())}) {
        const CosObj copy = copyObject(a, target, true);
        const CosObj next = getDictEntry(copy, key("Next"));
        EXPECT_EQ(getObjectDoc(copy), target);
        EXPECT_TRUE(isIndirect(copy));
        EXPECT_NE(copy, a);
        // The way back from b's copy has to end at the first copy, neither at a nor at a second
        // copy of it.
        EXPECT_EQ(getDictEntry(next, key("Previous")), copy);
        EXPECT_EQ(getDictEntry(next, key("Child")), getDictEntry(copy, key("Child")));
        EXPECT_NE(getDictEntry(copy, key("Child")), child);
        // b is reached by way of the array too and must not be copied again for that.
        EXPECT_EQ(getArrayItem(getDictEntry(copy, key("List")), 0), next);
        EXPECT_EQ(text(getArrayItem(getDictEntry(copy, key("List")), 1)), "(x)");
    }

    // A copy that doesn't follow references shares b with the original when both are in one
    // document.
    EXPECT_EQ(getDictEntry(copyObject(a, document, false), key("Next")), b);
    const CosObj shallow = copyObject(a, open(newDocument()), false);
    // In another document the reference to b has no meaning. The key reads as absent, while the
    // array keeps a null in its place, so that (x) stays at index 1.
    EXPECT_FALSE(dictHasKey(shallow, key("Next")));
    EXPECT_EQ(text(getDictEntry(shallow, key("List"))), "[null (x)]");
    EXPECT_EQ(
        getObjectDoc(copyObject(integer(1), getObjectDoc(shallow), true)), getObjectDoc(shallow));
}

TEST_F(CosObjects, CopyALongChainOfReferences)
{
    const CosObj first = dictionary(true);
    CosObj last = first;
    // A copy that called itself once for each link could run out of stack on a chain this long.
    for (int i = 0; i < 50'000; ++i) {
        const CosObj next = dictionary(true);
        putDictEntry(last, key("Next"), next);
        last = next;
    }
    EXPECT_EQ(getObjectType(getDictEntry(copyObject(first, document, true), key("Next"))),
        CosKind::dictionary);
}

TEST_F(CosObjects, MakingOrChangingOneMarksTheDocument)
{
    const CosObj entries = dictionary(), text = string("t");
    // Clears the mark, makes the change and tells whether the mark has come back.
    const auto marks = [&](auto change) {
        setDocDirty(document, false);
        change();
        return isDocDirty(document);
    };
    // Even a number that gets no node marks the document.
    EXPECT_TRUE(marks([&] { integer(1); }));
    EXPECT_TRUE(marks([&] { string("s"); }));
    EXPECT_TRUE(marks([&] { putDictEntry(entries, key("K"), text); }));
    // entries holds the text by now, so its end is a change; a loose object would leave no mark.
    EXPECT_TRUE(marks([&] { destroyObject(text); }));
    // The entry still holds the destroyed node, so taking it out is a change. The second time
    // there is nothing left to take out.
    EXPECT_TRUE(marks([&] { removeDictEntry(entries, key("K")); }));
    EXPECT_FALSE(marks([&] { removeDictEntry(entries, key("K")); }));
    EXPECT_FALSE(marks([&] { getDictEntry(getDocRoot(document), key("K")); }));
}

}
}
