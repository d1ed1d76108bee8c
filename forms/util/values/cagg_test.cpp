/*
 * Checks a variant value, CAgg, that changes its own type in place when asked for as another type,
 * and the conversions between its types, PDF objects and host cabinets. Most tests build a value,
 * convert it and compare it with an expected one, and the file's helpers take their argument by
 * value so that the conversion falls on a copy. The fixture opens a document for each test and
 * closes it afterwards; tests about object lifetime open and close further documents themselves.
 * Ownership is checked by counting or recording the calls that release a resource.
 */
#include "forms/util/values/cagg.h"

#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/cab.h"
#include "forms/host/values/text.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/testing/host_test.h"

#include <cmath>
#include <gmock/gmock.h>
#include <string>
#include <utility>
#include <vector>

namespace {

using Type = CAgg::Type;

FormString plain(const char* text)
{
    return FormString::plain(text);
}

FormString unicode(const char* utf8)
{
    CAS::Text text;
    text.setFromUTF8(utf8);
    return FormString::fromText(text.handle());
}

std::string asText(CAgg value)
{
    return std::string(value.asFormString().bytes());
}

CAgg converted(CAgg value, Type type, CosDoc document = nullptr)
{
    value.convertTo(type, document);
    return value;
}

// Keeps the dictionary's own iteration order, which the ordering test depends on. The bytes are
// copied because the dictionary parameter dies on return.
std::vector<std::string> keysOf(CAgg dictionary)
{
    std::vector<std::string> keys;
    for (const auto& [key, entry] : dictionary.asStringDict())
        keys.emplace_back(key.bytes());
    return keys;
}

class CAggTest : public pellumo::HostTest {
protected:
    // The base class is constructed before this and destroyed after ~CAggTest, so the host set up
    // there covers both opening and closing the document.
    CAggTest()
        : document(Cos.newDocument())
    {
    }
    ~CAggTest() override { Cos.closeDocument(document); }

    CosObj number(Fixed value) const { return Cos.newFixed(document, false, value); }

    CosDoc document;
};

}

TEST_F(CAggTest, EntriesAreMadeWhenAskedFor)
{
    CAgg value = 5;
    EXPECT_FALSE(value.hasKey("T"_atom));
    EXPECT_EQ(value.getType(), Type::Int) << "looking changes nothing";
    // Asking for a missing entry inserts an empty value, and the int 5 is given up for a
    // dictionary to hold it.
    EXPECT_EQ(value.getEntry("T"_atom), CAgg());
    EXPECT_EQ(value.getType(), Type::AtomDict);
    // The value is already an AtomDict, so the C string must reach the same entry as the atom "T".
    value.getEntryByCString("T") = true;
    EXPECT_EQ(*value.find("T"_atom), CAgg(true));
    value.removeKey("T"_atom);
    EXPECT_FALSE(value.hasKey("T"_atom));

    CAgg list;
    // Writing place 3 also makes places 0 to 2, hence four elements.
    list.elementAt(3) = 1.5;
    EXPECT_EQ(list.asArray().size(), 4u);
    // This index plus one wraps to 0 in 32 bits, so the request must fail rather than shrink the
    // array.
    EXPECT_EQ(tryHost([&] { list.elementAt(0xFFFFFFFF); }), errBadParameter);
}

TEST_F(CAggTest, CopiesAreIndependentEvenOfReferencesHandedOut)
{
    CAgg original;
    // The reference is taken before the copy and written after it. If the copy shared storage with
    // the original, the 2 would show up in the copy too.
    CAgg& entry = original.getEntry("A"_atom);
    entry = 1;
    const CAgg copy = original;
    entry = 2;
    EXPECT_EQ(*copy.find("A"_atom), CAgg(1));
    CAgg second = copy;
    second.getEntry("A"_atom) = 3;
    EXPECT_EQ(*copy.find("A"_atom), CAgg(1));
    EXPECT_NE(original, copy);

    // The source lives inside the destination, so it has to be secured before the old dictionary
    // is destroyed.
    original = original.getEntry("A"_atom); // its own entry
    EXPECT_EQ(original, CAgg(2));
    original = *&original;
    EXPECT_EQ(original, CAgg(2));
}

TEST_F(CAggTest, NumericKeysComeFirstByTheirNumber)
{
    CAgg value = CAgg::StringDict();
    // Plain text order would put "10" before "9". The twenty-digit key exceeds an unsigned 64-bit
    // integer, yet must still sort as a number, ahead of "a".
    for (const char* key : {"a", "10", "9", "99999999999999999999"})
        value.getEntryByCString(key) = 1;
    EXPECT_THAT(keysOf(value), ::testing::ElementsAre("9", "10", "99999999999999999999", "a"));
    // Leading zeros don't make a new key: "009" and "9" name the same entry.
    value.getEntryByCString("009") = 2;
    EXPECT_EQ(value.getEntryByCString("9"), CAgg(2));
}

TEST_F(CAggTest, MergingReplacesOrDescends)
{
    const auto nested = [](const char* key, int number) {
        CAgg value;
        value.getEntry("A"_atom).getEntryByCString(key) = number;
        return value;
    };
    CAgg shallow = nested("y", 2), deep = nested("y", 2);
    // With false, the incoming "A" replaces the existing one, so "y" is lost. With true, the two
    // dictionaries under "A" are merged and both keys remain.
    shallow.mergeFrom(nested("x", 1), false);
    deep.mergeFrom(nested("x", 1), true);
    EXPECT_EQ(keysOf(shallow.getEntry("A"_atom)), (std::vector<std::string>{"x"}));
    EXPECT_EQ(keysOf(deep.getEntry("A"_atom)), (std::vector<std::string>{"x", "y"}));
}

TEST_F(CAggTest, ScalarsBecomeTextAndNumbers)
{
    EXPECT_EQ(asText(-5), "-5");
    EXPECT_EQ(asText(2.5), "2.500000");
    EXPECT_EQ(asText(true), "true");
    EXPECT_EQ(asText("Off"_atom), "Off");
    // Doubles are cut towards zero, unlike the fixed-point objects below, which are rounded.
    EXPECT_EQ(CAgg(-2.7).asInt(), -2);
    EXPECT_EQ(CAgg(double(NAN)).asInt(), INT32_MIN);
    for (const auto& [text, isTrue] : std::initializer_list<std::pair<const char*, bool>>{
             {"TRUE", true}, {"1", true}, {"yes", false}, {"", false}})
        EXPECT_EQ(CAgg(plain(text)).asBool(), isTrue) << text;
    EXPECT_EQ(CAgg(FormString()).asBool(), false);
    // The leading space is skipped and reading stops at the first character that is no digit, even
    // in Unicode text.
    EXPECT_EQ(CAgg(unicode(" 12 \xE4\xB8\xAD")).asInt(), 12);
    EXPECT_EQ(CAgg(plain("1.25")).asDouble(), 1.25);
    EXPECT_EQ(CAgg(plain("x")).asInt(), 0);

    // Fixed numbers have 16 fraction bits, so 0x18000 is 1.5. Adding a half and rounding down
    // gives 2 here and -1 for -1.5.
    EXPECT_EQ(CAgg(number(0x18000)).asInt(), 2);
    EXPECT_EQ(CAgg(number(-0x18000)).asInt(), -1) << "halves round up";
    EXPECT_EQ(CAgg(number(0x18000)).asDouble(), 1.5);
}

TEST_F(CAggTest, PdfObjectsAreMadeInTheDocumentGiven)
{
    CAgg value;
    value.getEntry("A"_atom) = 1;
    // Place 0 is left empty, and must turn up as a null object in the PDF array below.
    value.getEntry("B"_atom).elementAt(1) = plain("x");
    // Without a document there is nowhere to create the dictionary, so the result is the null
    // object. A temporary copy is converted, which leaves value intact for the next attempt.
    EXPECT_EQ(Cos.getObjectType(CAgg(value).asCosObj(nullptr)), CosKind::null);

    const CosObj dictionary = CAgg(value).asCosObj(document);
    EXPECT_TRUE(Cos.isIndirect(dictionary));
    EXPECT_EQ(Cos.getInteger(Cos.getDictEntry(dictionary, "A"_atom)), 1);
    const CosObj array = Cos.getDictEntry(dictionary, "B"_atom);
    EXPECT_EQ(Cos.getObjectType(Cos.getArrayItem(array, 0)), CosKind::null);
    EXPECT_EQ(Cos.getObjectType(Cos.getArrayItem(array, 1)), CosKind::string);

    CAgg back = dictionary;
    EXPECT_EQ(back.getEntry("A"_atom).asInt(), 1);
    EXPECT_EQ(asText(back.getEntry("B"_atom).elementAt(1)), "x");

    const CosDoc other = Cos.newDocument();
    // An object of one document can't serve in another, so asking with a different document must
    // yield an object belonging to that one.
    EXPECT_EQ(Cos.getObjectDoc(CAgg(dictionary).asCosObj(other)), other);
    Cos.closeDocument(other);
}

TEST_F(CAggTest, NumbersBeyondFixedPointStayWhatTheyAre)
{
    // A 16.16 number ends just below 32768, so 100000 has to be stored another way. It reads back
    // without the decimals that 2.5 gets as text.
    const CosObj large = CAgg(100000.0).asCosObj(document);
    EXPECT_EQ(asText(large), "100000");
}

TEST_F(CAggTest, ArraysOfAnyLengthBecomeRecords)
{
    const auto array = [](std::initializer_list<double> numbers) {
        return CAgg(CAgg::Array(numbers.begin(), numbers.end()));
    };
    // The second and fourth numbers change places, because the array and the record order their
    // sides differently.
    EXPECT_EQ(array({0, 1, 2, 3}).asFixedRect(), (FixedRect{0, 3 << 16, 2 << 16, 1 << 16}));
    EXPECT_EQ(array({}).asFixedRect(), FixedRect());
    // A short array fills the leading members of a matrix, while the three numbers given for a
    // DoubleRect below yield a default rectangle.
    EXPECT_EQ(converted(array({2}), Type::FixedMatrix), CAgg(FixedMatrix{.a = 2 << 16}));
    EXPECT_EQ(converted(array({1, 2, 3, 4}), Type::Int4), CAgg(Int4{1, 3, 2, 4}));
    EXPECT_EQ(converted(array({1, 2, 3}), Type::DoubleRect), CAgg(DoubleRect()));

    // The first element names the space and the rest are components, with 1 becoming fixedOne. A
    // first element of 5 names no space, so that colour is transparent.
    const CAgg red = CAgg::Array{plain("rgb"), 1, 0, 0};
    EXPECT_EQ(converted(red, Type::Color), CAgg(ColorSpec{ColorSpec::rgb, {fixedOne}}));
    EXPECT_EQ(CAgg(CAgg::Array{5, 1}).asColor().space, ColorSpec::transparent);

    // A quad becomes its centre: x lies between 0 and 6, y between 0 and 4, giving (3, 2).
    const FixedQuad quad{{0, 4}, {6, 4}, {0, 0}, {6, 0}};
    EXPECT_EQ(converted(quad, Type::FixedPoint), CAgg(FixedPoint{3, 2}));
}

TEST_F(CAggTest, DictionariesBecomeArraysByTheirNumbers)
{
    CAgg value;
    // "0" and "2" are usable places, so the array has three elements with a gap at 1. The huge
    // number, the negative one, the word and the empty key are dropped.
    for (const char* key : {"0", "2", "2000000000", "-1", "word", ""})
        value.getEntryByCString(key) = plain(key);
    EXPECT_EQ(value, converted(value, Type::StringDict));
    const CAgg::Array& elements = value.asArray();
    ASSERT_EQ(elements.size(), 3u) << "the others name no place";
    EXPECT_EQ(elements[0], CAgg(plain("0")));
    EXPECT_EQ(elements[2], CAgg(plain("2")));
}

TEST_F(CAggTest, NamesHoldEveryText)
{
    // The samples cover empty, ASCII, accented and Chinese text, and a character that needs a
    // surrogate pair in UTF-16. Each must survive the trip through an atom unchanged.
    for (const char* text : {"", "Yes", "caf\xC3\xA9", "\xE4\xB8\xAD", "a \xF0\x9F\x98\x80"})
        EXPECT_EQ(TextFromAtom(AtomFromText(unicode(text))), unicode(text)) << text;
    EXPECT_EQ(TextFromAtom(Atom::none), plain(""));
    EXPECT_EQ(AtomFromText(FormString()), AtomFromText(plain("")));
}

TEST_F(CAggTest, StreamsAreSharedAndClosedOnce)
{
    // The callbacks are captureless lambdas turned into function pointers, so the counter must be
    // static. It is reset because a static outlives a single run of the test.
    static int closed;
    closed = 0;
    StreamProcs procs;
    procs.read = makeCallback(+[](void*, std::uint32_t, void*) -> std::uint32_t { return 0; });
    procs.destroy = makeCallback(+[](void*) { ++closed; });
    CAgg a;
    // The accessor hands back the slot to fill; with true, the value takes on closing the stream.
    // Copies share that duty, so clearing the first holder closes nothing and clearing the last
    // closes it once.
    a.asStreamWithOwnership(true) = PeluSupport.newProcsStream(&procs, nullptr);
    CAgg b = a;
    a.clear();
    EXPECT_EQ(closed, 0);
    EXPECT_NE(b.asStream(), nullptr);
    b.clear();
    EXPECT_EQ(closed, 1);

    // The text opens with a UTF-16 byte order mark, yet has to come back byte for byte. Its length
    // is 2 + 10000.
    const std::string text = "\xFE\xFF" + std::string(10000, 'a');
    CAgg stream;
    stream.asStreamWithOwnership(true) = PeluSupport.openMemoryReadStream(text.data(), 10002);
    stream.makeSelfContained();
    EXPECT_EQ(stream.getType(), Type::String);
    EXPECT_EQ(asText(stream), text);
}

TEST_F(CAggTest, ShadowsOutliveWhatTheyShow)
{
    const CosDoc source = Cos.newDocument();
    CAgg value = Cos.newString(source, true, "x", 1);
    value.makeSelfContained();
    EXPECT_EQ(value.getType(), Type::CosObjShadow);
    const CAgg copy = value;
    // The source document is gone before the copy is read, so the text can't come from the
    // original object.
    Cos.closeDocument(source);
    value.clear();
    EXPECT_EQ(asText(copy), "x");
    EXPECT_EQ(Cos.getObjectType(CosObjShadow().getObject()), CosKind::null);
    EXPECT_EQ(Cos.getObjectType(CosObjShadow(Cos.getNullObject()).getObject()), CosKind::null);
}

TEST_F(CAggTest, EveryTypeCrossesACabinet)
{
    CAgg nested;
    nested.getEntryByString(unicode("\xE4\xB8\xAD")) = 1;
    nested.getEntryByString(unicode("\xE5\x9B\xBD")) = 2;
    nested.getEntryByCString("") = plain("empty key");
    // The key holds a space and an underscore. Cabinet keys use the underscore to introduce
    // escapes, so both characters test the escaping.
    nested.getEntryByCString("a b_c") = CAgg::Array{1, plain("x"), CAgg()};
    const ByteStream stream = PeluSupport.openMemoryReadStream("", 0);
    CAgg streamValue;
    streamValue.asStreamWithOwnership(true) = stream;
    const HostTimeRec date{2024, 2, 29, 23, 30, 0, 0, 4, 11};

    const CAgg values[]
        = {CAgg(), CAS::Text::fromBytes("text"), unicode("\xE4\xB8\xAD 1"), "Off"_atom, -5, true,
            0.1, ColorSpec{ColorSpec::cmyk, {1, 2, 3, 4}}, ColorSpec{ColorSpec::transparent}, date,
            FixedRect{0x1234567, -5, 7, 1}, FixedPoint{0x7FFFFFFF, 1},
            FixedQuad{{1, 2}, {3, 4}, {5, 6}, {7, 8}}, FixedMatrix{1, 2, 3, 4, 5, 6}, nested,
            CAgg::AtomDict{{"A"_atom, 1}}, CAgg::Array{1, 0.5}, streamValue,
            reinterpret_cast<HostIcon>(&nested), Int4{1, 2, 3, 4}, DoubleRect{0.1, 0.2, 0.3, 0.4}};
    CAgg all;
    // The current size is the index one past the end, so each pass appends.
    for (const CAgg& value : values)
        all.elementAt(all.asArray().size()) = value;

    const CAS::Cab cabinet = all.toCab();
    CAgg back;
    back.setFromCab(cabinet.handle());
    ASSERT_EQ(back.asArray().size(), std::size(values));
    // Each element is converted to its original type first, so a cabinet may return a value under
    // another type as long as nothing is lost.
    for (std::size_t i = 0; i < std::size(values); ++i)
        EXPECT_EQ(converted(back.elementAt(i), values[i].getType()), values[i])
            << "type " << static_cast<int>(values[i].getType());
}

TEST_F(CAggTest, CabinetsOfOthersAreRead)
{
    CAS::Cab cabinet = CAS::Cab::create();
    cabinet.putInt("0", 1);
    cabinet.putUnsigned("2", 7);
    // The underscore and four hex digits stand for one character; 0020 is the space, so the key
    // reads "a b".
    cabinet.putString("a_0020b", "s");
    CAgg value;
    value.setFromCab(cabinet.handle());
    EXPECT_EQ(value.getType(), Type::StringDict) << "the keys are no positions";
    EXPECT_EQ(value.getEntryByCString("2"), CAgg(7));
    EXPECT_EQ(value.getEntryByCString("a b"), CAgg(plain("s")));

    CAgg none;
    none.setFromCab(nullptr);
    EXPECT_EQ(none, CAgg(CAgg::Array()));
}

TEST_F(CAggTest, CopiedActionsAreGivenBackByTheLastCopy)
{
    static std::vector<ActionClipboard> givenBack;
    // This is a reference into the host's routine table, so assigning to it redirects the host
    // call itself until the saved routine is put back at the end.
    TableRoutine& entry = PDModelTable::routines[PDModel.destroyActionCopy.number];
    const TableRoutine destroy = std::exchange(entry,
        reinterpret_cast<TableRoutine>(
            +[](ActionClipboard actions) { givenBack.push_back(actions); }));
    const auto actions = reinterpret_cast<ActionClipboard>(&givenBack);
    CAgg value;
    value.asActionClipboard() = actions;
    CAgg copy = value;
    value.clear();
    EXPECT_EQ(copy.asActionClipboard(), actions);
    EXPECT_TRUE(givenBack.empty());
    // Converting to another type must release the actions just as clear does, and here the last
    // holder is converted.
    copy.convertTo(Type::Bool);
    EXPECT_EQ(givenBack, std::vector{actions});
    // The table is shared, so later tests would reach the recording lambda if this were left out.
    entry = destroy;
}
