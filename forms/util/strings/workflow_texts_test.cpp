#include "forms/util/strings/encoding_stream.h"
#include "forms/util/strings/identifiers.h"
#include "forms/util/strings/number_suffix.h"
#include "forms/util/strings/string_keyed_map.h"

#include "forms/host/values/cab.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/testing/host_test.h"

#include <array>
#include <string>

namespace {

using WorkflowTextsTest = pellumo::HostTest;

std::string encode(std::string_view bytes, StreamEncoding encoding, std::uint32_t readSize)
{
    const ByteStream stream = NewEncodingStream(
        PeluSupport.openMemoryReadStream(bytes.data(), bytes.size()), encoding, true);
    std::string text, piece(readSize, 0);
    while (const auto count = PeluSupport.readStream(piece.data(), 1, readSize, stream))
        text.append(piece, 0, count);
    PeluSupport.closeStream(stream);
    return text;
}

std::string serverOf(const char* url)
{
    CAS::Text name = CAS::Text::fromBytes("unchanged");
    GetServerNameFromURL(url, name);
    return name.utf8();
}

}

TEST_F(WorkflowTextsTest, StreamsAreEncodedWhateverTheReadSize)
{
    for (const std::uint32_t size : {1, 3, 5, 4096}) {
        EXPECT_EQ(encode("hello", StreamEncoding::base64, size), "aGVsbG8=") << size;
        EXPECT_EQ(encode({"\0\xAB", 2}, StreamEncoding::hexadecimal, size), "00AB") << size;
    }
    EXPECT_EQ(encode("", StreamEncoding::base64, 10), "");
    EXPECT_EQ(encode(std::string(5000, 'a'), StreamEncoding::base64, 100).find('='), 6667u)
        << "padding at the end only";
}

TEST_F(WorkflowTextsTest, ServersAreNamedWithoutPasswords)
{
    EXPECT_EQ(serverOf("https://srv:8443/a/b"), "srv:8443");
    EXPECT_EQ(serverOf("https://me:secret@srv/a@b"), "srv");
    EXPECT_EQ(serverOf("https://me:p@ss@srv?x"), "srv");
    EXPECT_EQ(serverOf("https://[::1]:80/"), "[::1]:80");
    EXPECT_EQ(serverOf("srv/a"), "unchanged");
}

TEST_F(WorkflowTextsTest, CodesAndBytesBecomeTexts)
{
    const auto message = [](std::int32_t status) { return HTTPStatusText(status).utf8(); };
    EXPECT_EQ(message(400), message(411));
    EXPECT_NE(message(400), message(404));
    EXPECT_NE(message(501), message(500));
    EXPECT_EQ(HTTPStatusText(302).handle(), nullptr);

    EXPECT_EQ(BytesToHexText(std::array<std::uint8_t, 2>{0, 0xAB}).utf8(), "00AB");
    EXPECT_EQ(GetPrimaryMACAddressText().utf8().size(), 12u);
    const std::string id = NewUniqueIdText().utf8();
    EXPECT_EQ(id.size(), 32u);
    EXPECT_EQ(id.find_first_not_of("0123456789abcdef"), id.npos);
    EXPECT_NE(id, NewUniqueIdText().utf8());
    EXPECT_EQ(TextFromMarkedUTF16({"\xFE\xFF\x4E\x2D", 4}).units(), u"\u4E2D");
    EXPECT_EQ(TextFromMarkedUTF16({"\xFF\xFE\x2D\x4E", 4}).units(), u"\u4E2D");
}

TEST_F(WorkflowTextsTest, NamesEndInNumbers)
{
    const auto strip = [](const char* name) {
        FormString s(name, FormString::pdfDocEncoding);
        const std::int32_t number = StripNumberSuffix(s, '.');
        return std::string(s.bytes()) + " " + std::to_string(number);
    };
    EXPECT_EQ(strip("Text1.12"), "Text1 12");
    for (const char* name : {"Text1", "a.b", ".5", "12", "a.", ""})
        EXPECT_EQ(strip(name), std::string(name) + " -1");
    FormString name = FormString::plain("T").as(FormString::utf16);
    AppendNumberSuffix(name, -2, '.');
    EXPECT_EQ(name, FormString::plain("T.-2"));
}

TEST_F(WorkflowTextsTest, EqualKeysStandBehindTheFirst)
{
    StringKeyedMap map;
    for (const char* record : {"b1", "a1", "c1", "b2", "b3"})
        map.insert(xqString(std::string_view(record, 1)), record + 1);
    std::string order;
    for (const auto& [key, value] : map.records())
        order.append(key.c_str()).append(value.c_str());
    EXPECT_EQ(order, "a1b1b3b2c1");
    EXPECT_EQ(map.find("b")->value, "1");
    EXPECT_EQ(map.find("d"), nullptr);

    CAS::Cab cabinet;
    PutTriStateString(std::array<std::uint32_t, 3>{0, 1, 2}, cabinet);
    EXPECT_EQ(cabinet.getText("0").utf8(), "01X");
}
