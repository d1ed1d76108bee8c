/*
 * Checks that streams come back through their filters as they went in, that destroying or
 * releasing objects takes along what nothing else holds, and that given bytes decode as expected.
 * Each test works in one document, which the fixture opens and its base closes at the end. `make`
 * and `read` are the two ends: one builds a stream from a memory source, the other opens it,
 * drains it in small bites and closes it.
 */
#include "pellumo/core/errors.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/testing.h"
#include "pellumo/support/support.h"

#include <memory>
#include <string_view>

namespace pellumo::cos {
namespace {

class CosStreams : public CosTest {
protected:
    CosDoc document = open(newDocument());

    CosObj make(std::string_view data, CosObj attributes, bool encode, std::int64_t start = 0,
        std::int64_t length = -1)
    {
        // Closed as soon as `make` returns, which is not too early: `newStream` has copied the
        // bytes by then.
        const std::unique_ptr<ByteStreamRecord, decltype(&support::closeStream)> source{
            support::openMemoryReadStream(data.data(), static_cast<std::uint32_t>(data.size())),
            support::closeStream};
        return newStream(
            document, true, source.get(), start, encode, attributes, getNullObject(), length);
    }

    // Hides the one of the base, which would put each object in a document of its own and not in
    // that of the streams.
    CosObj parse(const std::string& text)
    {
        return ObjectParser{*document, text, 0}.parse().handle();
    }

    static std::string read(CosObj stream, CosData data)
    {
        const ByteStream source = openStreamData(stream, data);
        // A filter that can't be undone gives no stream at all, which the results have to tell
        // from empty data.
        if (!source)
            return "no stream";
        std::string bytes;
        // So short that the position has to carry over between reads: 5000 bytes take 714 full
        // ones and one of 2.
        char piece[7];
        while (const std::uint32_t got = support::readStream(piece, 1, sizeof piece, source))
            bytes.append(piece, got);
        support::closeStream(source);
        return bytes;
    }
};

TEST_F(CosStreams, AreStoredAndReadThroughTheirFilters)
{
    const std::string plain(5000, 'a');
    const CosObj flate = make(plain, parse("<</Filter[/FlateDecode]>>"), true);
    EXPECT_EQ(read(flate, CosData::decoded), plain);
    const std::string stored = read(flate, CosData::stored);
    // Fails if the 5000 equal letters were stored without being deflated.
    EXPECT_LT(stored.size(), 100u);
    EXPECT_EQ(read(flate, CosData::storedWhole), stored);
    EXPECT_EQ(getStreamLength(flate), static_cast<std::int64_t>(stored.size()));
    EXPECT_EQ(getInteger(getDictEntry(flate, key("Length"))), getStreamLength(flate));
    EXPECT_TRUE(isIndirect(flate));

    const CosObj none = getNullObject();
    EXPECT_EQ(read(make("0123456789", none, true, 2, 5), CosData::decoded), "23456");
    // Five bytes are asked for, but behind the eight skipped ones only two are left.
    EXPECT_EQ(read(make("0123456789", none, true, 8, 5), CosData::decoded), "89");
    EXPECT_EQ(read(make("", none, true), CosData::decoded), "");
    EXPECT_EQ(catchError([&] { make("x", parse("<</Filter/Unheard>>"), true); }), errNotSupported);
    EXPECT_EQ(
        catchError([&] { openStreamData(parse("<<>>"), CosData::decoded); }), errBadParameter);
}

TEST_F(CosStreams, AreDestroyedWithWhatNothingElseHolds)
{
    const auto dictionary = [&] { return newDictionary(document, false, 1); };
    const auto newForm = [&](CosObj resources) {
        const CosObj form = make("", getNullObject(), false);
        putDictEntry(form, key("Resources"), resources);
        return form;
    };
    const CosObj own = dictionary(), fonts = dictionary(), moved = dictionary();
    const CosObj shared = dictionary(), read = parse("<</Font<<>>>>");
    putDictEntry(own, key("Font"), fonts);
    putDictEntry(own, key("Moved"), moved);
    const CosObj form = newForm(own), other = newForm(shared);
    // `moved` changes hands before `own` is destroyed, so it has to outlive it.
    removeDictEntry(own, key("Moved"));
    putDictEntry(other, key("Moved"), moved);
    const CosObj copy = copyObject(form, document, false);
    // Looked up while the copy still stands, as it can't be reached through the copy afterwards.
    const CosObj copiedFonts = getDictEntry(getDictEntry(copy, key("Resources")), key("Font"));
    // `shared` loses one of its two forms here and `read` its only one, yet both have to stay.
    for (const CosObj destroyed : {form, copy, newForm(shared), newForm(read)})
        destroyObject(destroyed);
    for (const CosObj gone : {own, fonts, copiedFonts})
        EXPECT_EQ(getObjectType(gone), CosKind::null);
    for (const CosObj left : {shared, moved, read, getDictEntry(read, key("Font"))})
        EXPECT_EQ(getObjectType(left), CosKind::dictionary);
}

TEST_F(CosStreams, GoSomeTimeAfterTheirReleaseUnlessSomethingNamesThem)
{
    const CosObj owner = newDictionary(document, false, 1);
    const CosObj stored = newDictionary(document, false, 1),
                 loose = newDictionary(document, false, 1);
    const CosObj named = make("", getNullObject(), false), unnamed = make("", loose, false);
    putDictEntry(owner, key("Stored"), stored);
    putDictEntry(owner, key("Named"), named);
    // As pages and what is on them.
    const auto newPair = [&] {
        const CosObj one = newDictionary(document, true, 1), other = newArray(document, true, 1);
        putDictEntry(one, key("Other"), other);
        // Each now names the other, so being named can't be enough to keep an object: something
        // outside the pair has to lead to it.
        putArrayItem(other, 0, one);
        return std::pair{one, other};
    };
    const auto [page, annots] = newPair();
    const auto [namedPage, itsAnnots] = newPair();
    putDictEntry(owner, key("Page"), namedPage);
    const auto released = {stored, loose, named, unnamed, page, annots, namedPage, itsAnnots};
    for (const CosObj object : released)
        releaseObject(object);
    for (const CosObj object : released)
        EXPECT_NE(getObjectType(object), CosKind::null) << "somebody may have it in hand";
    std::int32_t highest = 0;
    // Nothing waits for a clock here: making and releasing further streams has to bring the
    // clearing about.
    for (int i = 0; i < 5000; ++i) {
        const CosObj stream = make("", getNullObject(), false);
        highest = std::max(highest, getObjectNumber(stream));
        releaseObject(stream);
    }
    for (const CosObj gone : {loose, unnamed, page, annots})
        EXPECT_EQ(getObjectType(gone), CosKind::null);
    // `owner` was not released and holds the first three; `itsAnnots` is kept through `namedPage`
    // alone.
    for (const CosObj left : {stored, named, namedPage, itsAnnots})
        EXPECT_NE(getObjectType(left), CosKind::null);
    // With 5000 streams made, this holds only if the numbers of cleared ones are used again.
    EXPECT_LT(highest, 2000);
}

TEST_F(CosStreams, DecodeWhatFilesHold)
{
    // The data are stored as given, without encoding. In the second case the hex digits give a run
    // length code: FD repeats the next byte 257 - 253 = 4 times, 00 takes one byte as it is, and
    // 80 ends it, which makes aaaab. The last two cases differ: JPXDecode gives no stream, while
    // broken deflate data give an empty one.
    for (const auto& [attributes, data, expected] :
        std::initializer_list<std::tuple<const char*, std::string, std::string>>{
            {"<</Filter/ASCIIHexDecode>>", "48 65 6C>", "Hel"},
            {"<</Filter[/ASCIIHexDecode/RunLengthDecode]>>", "FD 61 00 62 80>", "aaaab"},
            {"<</Filter/LZWDecode>>", "\x80\x0B\x60\x50\x22\x0C\x0C\x85\x01", "-----A---B"},
            // A row with each of the predictors, in which every byte adds one.
            {"<</Filter[/AHx/Fl]/DecodeParms[null<</Predictor 15/Columns 3>>]>>",
                "789C636064626604022620063158801800012E001D>", "\1\2\3\1\2\3\2\3\4\2\3\4\3\4\5"},
            {"<</Filter/JPXDecode>>", "x", "no stream"},
            {"<</Filter/FlateDecode>>", "not deflated", ""},
        })
        EXPECT_EQ(read(make(data, parse(attributes), false), CosData::decoded), expected)
            << attributes;
}

}
}
