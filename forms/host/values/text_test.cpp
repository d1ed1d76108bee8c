/*
 * Checks the text holder against the host: holders without a text, the bytes of the formats, and
 * how texts are searched, cut, filled and cleaned. Many results are compared as UTF-8, so these
 * checks also rely on that conversion. Offsets count bytes of the UTF-16 form, hence twice a
 * number of characters.
 */
#include "forms/host/values/text.h"

#include "forms/host/tables/host_calls.h"
#include "forms/host/values/stream_data.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/errors.h"
#include "pellumo/testing/host_test.h"

#include <vector>

using CAS::Text;
using CAS::TextFormat;
using TextTest = pellumo::HostTest;

namespace {

Text text(const char* utf8)
{
    // Left at its default of 0, the code would make `unicode` mean big-endian UTF-16.
    return Text::fromBytes(utf8, TextFormat::unicode, CAS::unicodeUTF8);
}

Text none()
{
    return Text::fromTextHandle(nullptr);
}

}

TEST_F(TextTest, HoldersWithoutATextAreEmptyAndSortFirst)
{
    EXPECT_TRUE(none().isEmpty());
    EXPECT_EQ(none().compare(none()), 0);
    EXPECT_LT(none().compare(Text{}), 0);
    EXPECT_GT(Text{}.compare(none()), 0);
    EXPECT_EQ(none().getBytes(TextFormat::pdf).data(), nullptr);
    EXPECT_EQ(none().toAtom(), Atom::none);

    Text grown = none();
    // The holder has no host text yet, so this append has to bring one about; the next, of a
    // missing text, must change nothing.
    grown.append(text("a"));
    grown.append(none());
    EXPECT_EQ(grown.utf8(), "a");
    EXPECT_EQ(none().compareUnicode(grown), -1);
    EXPECT_EQ(grown.compareUnicode(none()), 0);
}

TEST_F(TextTest, BytesComeInEveryFormat)
{
    const Text word = text("é€");
    EXPECT_EQ(word.getBytesCopy(TextFormat::pdf), "\xE9\xA0");
    EXPECT_EQ(
        word.getBytesCopy(TextFormat::markedUTF16), (std::string{"\xFE\xFF\0\xE9\x20\xAC", 6}));
    EXPECT_EQ(word.getBytes(TextFormat::markedUTF16), word.getBytesCopy(TextFormat::markedUTF16));
    EXPECT_EQ(word.byteLength(TextFormat::unicode, CAS::unicodeHostOrder), 4U);
    EXPECT_EQ(word.utf16Length(), 2U);

    // What PDFDocEncoding lacks is UTF-16, whose zero bytes end nothing.
    const Text greek = text("aα");
    const std::string bytes = greek.getBytesCopy(TextFormat::pdf);
    EXPECT_EQ(bytes, (std::string{"\xFE\xFF\0a\x03\xB1", 6}));
    // The first unit, 00 61, starts with a zero byte, so only a pair of zeros may end the text.
    // The two added here form that pair, as fromBytes gets no length.
    EXPECT_EQ(Text::fromBytes((bytes + std::string(2, '\0')).c_str()).utf8(), "aα");
}

TEST_F(TextTest, NumbersAreWrittenAndRead)
{
    Text number = text("n=");
    number.appendInt(-7);
    number.appendUInt(255, 16);
    number.appendInt(-1, 16);
    number.appendUInt(1, 99);
    // The pieces are -7, ff, ffffffff for -1 without a sign, and nothing for radix 99.
    EXPECT_EQ(number.utf8(), "n=-7ffffffffff");
    EXPECT_EQ(text(" -12x").toInt(), -12);
    // ı is U+0131, whose low byte is the digit 1; cutting units down to bytes would read 11 here.
    EXPECT_EQ(text("ı1").toInt(), 0);
}

TEST_F(TextTest, DigitsMoveFromScriptToScript)
{
    struct Case {
        char16_t from, to;
        const char* before;
        const char* after;
    };
    // Ethiopic has no digit zero: 0x1368 is just the place before its digit one, so 0 stays in one
    // direction and ፨ in the other.
    for (const auto& [from, to, before, after] : std::initializer_list<Case>{
             {u'0', 0x0660, "a 109", "a ١٠٩"},
             {0x0660, u'0', "١٠", "10"},
             {u'0', 0x1368, "10", "፩0"},
             {0x1368, u'0', "፩፨", "1፨"},
             {u'0', 0x1234, "10", "10"},
         }) {
        Text digits = text(before);
        digits.convertDigits(from, to);
        EXPECT_EQ(digits.utf8(), after);
    }
}

TEST_F(TextTest, PiecesAreCutOut)
{
    const Text call = text("f(\"ab\", 1);");
    Text piece;
    // In characters, the start marker covers 1 and 2 and the closing quote is at 5, so the next
    // search starts at 6, or byte 12.
    EXPECT_EQ(call.splitAtLength(0, text("(\""), text("\""), piece), 2 * 6);
    EXPECT_EQ(piece.utf8(), "ab");
    EXPECT_EQ(call.splitAtLength(2 * 6, none(), text(")"), piece), 2 * 10);
    EXPECT_EQ(piece.utf8(), ", 1");
    // A missing end marker lets the piece run to the end, at character 11; a missing start marker
    // gives 0 instead.
    EXPECT_EQ(call.splitAtLength(2 * 10, none(), text("?"), piece), 2 * 11);
    EXPECT_EQ(piece.utf8(), ";");
    EXPECT_EQ(call.splitAtLength(0, text("?"), none(), piece), 0);
    EXPECT_EQ(call.splitAtLength(2 * 11, none(), none(), piece), 0);
    EXPECT_TRUE(piece.isEmpty());
}

TEST_F(TextTest, CommaSeparatedFieldsAreReadOneByOne)
{
    const Text list = text("  \"a,b\"  , c\\xd ,,e\\");
    std::vector<std::string> fields;
    std::int32_t position = 0;
    Text field;
    // The position ends the loop, because false also comes for the empty field between two commas.
    while (position < static_cast<std::int32_t>(2 * list.utf16Length()))
        fields.push_back(list.nextCSVField(position, field) ? field.utf8() : "-");
    // Quotes protect a comma, and a backslash goes together with the character behind it: c\xd
    // gives cd.
    EXPECT_EQ(fields, (std::vector<std::string>{"a,b", "cd", "-", "e"}));
    EXPECT_FALSE(list.nextCSVField(position, field));
}

TEST_F(TextTest, PlaceholdersGiveWayOnce)
{
    Text message = text("%2: \"%1\" %3 %");
    message.fillIn({text("100%2 sure"), text("%1")});
    // Filling in one text after the other would have replaced the %2 inside the first; %3 has no
    // text and stays.
    EXPECT_EQ(message.utf8(), "%1: \"100%2 sure\" %3 %");
}

TEST_F(TextTest, SpacesAreRemoved)
{
    Text padded = text(" a b ");
    padded.removeSpaces(false);
    EXPECT_EQ(padded.utf8(), "a b");
    padded.removeSpaces(true);
    EXPECT_EQ(padded.utf8(), "ab");
    Text blank = text("  ");
    blank.removeSpaces(false);
    EXPECT_EQ(blank.handle(), nullptr);
}

TEST_F(TextTest, ReadsPdfObjects)
{
    const CosDoc document = Cos.newDocument();
    const auto object = [&](CosObj made) { return Text::fromCosObject(made); };
    EXPECT_EQ(object(Cos.newName(document, false, Core.atomFromString("Off"))).utf8(), "Off");
    EXPECT_EQ(object(Cos.newString(document, false, "\xFE\xFF\x03\xB1", 4)).utf8(), "α");
    EXPECT_NE(object(Cos.newInteger(document, false, 1)).handle(), nullptr);

    const std::string data = "long text";
    const ByteStream source
        = PeluSupport.openMemoryReadStream(data.data(), static_cast<std::uint32_t>(data.size()));
    const CosObj null = Cos.getNullObject();
    const CosObj stream = Cos.newStream(document, true, source, 0, true, null, null, -1);
    PeluSupport.closeStream(source);
    EXPECT_EQ(object(stream).utf8(), data);
    // The second argument limits the length: the stream has 9 bytes, so 5 are too few.
    EXPECT_EQ(tryHost([&] { ReadStreamData(stream, 5); }), errOutOfMemory);
    Cos.closeDocument(document);
}
