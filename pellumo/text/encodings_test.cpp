/*
 * Checks the conversions through the public functions alone: round trips of single-byte codes,
 * exact bytes and loss flags for chosen texts, the choice of encodings and scripts, and the
 * Unicode forms. No test prepares any state, since an encoding is built when it is first asked
 * for.
 */
#include "pellumo/text/encodings.h"

#include "pellumo/core/errors.h"

#include <gtest/gtest.h>

using namespace pellumo;

TEST(Encodings, EveryCodeOfASingleByteEncodingComesBack)
{
    // ICU's multi-byte encodings are left out, as a single byte there need not be a whole
    // character.
    for (std::int32_t encoding : {-10, 0, 4, 5, 6, 7, 21, 29, 35, 36, 37, 38, 152}) {
        for (int code = 1; code < 256; ++code) {
            const std::u16string character = decodeText(std::string(1, char(code)), encoding);
            ASSERT_EQ(character.size(), 1u);
            const EncodedText encoded = encodeText(character, encoding);
            if (character == u"\uFFFD") {
                // U+FFFD marks a code without a character. It never enters the reverse table, so
                // encoding it must report a loss.
                EXPECT_TRUE(encoded.lossy);
                continue;
            }
            // Some have two codes for a character; both must mean it.
            EXPECT_FALSE(encoded.lossy) << encoding << ' ' << code;
            EXPECT_EQ(decodeText(encoded.bytes, encoding), character) << encoding << ' ' << code;
            // Where a character has both an ASCII code and an upper one, the ASCII code must be
            // the one written.
            if (code < 0x80) {
                EXPECT_EQ(encoded.bytes, std::string(1, char(code))) << encoding;
            }
        }
    }
}

TEST(Encodings, ConvertAndTellWhatIsLost)
{
    struct Case {
        std::int32_t encoding;
        std::u16string text;
        std::string bytes;
        bool lossy;
    };
    // In the half pair the letter after the escape is Z because a hex escape takes every hex digit
    // that follows; a B would become part of it.
    for (const Case& c : std::initializer_list<Case>{
             {-10, u"€ • Ł ˘", "\xA0 \x80 \x95 \x18", false},
             {-10, u"A中B", "A?B", true},
             {-10, u"A\U0001F600B", "A?B", true}, // one mark for the pair
             {-10, u"A\xD83DZ", "A?Z", true}, // half a pair
             {0, u"é", "\x8E", false},
             {1, u"日本ｱ", "\x93\xFA\x96\x7B\xB1", false},
             {1, u"日ö本", "\x93\xFA?\x96\x7B", true},
             {2, u"中文", "\xA4\xA4\xA4\xE5", false},
             {3, u"한국", "\xC7\xD1\xB1\xB9", false},
             {25, u"中文", "\xD6\xD0\xCE\xC4", false},
             {7, u"Ґ", "\xA2", false},
             {152, u"Ґ", "\xA2", false},
             {0, u"", "", false},
         }) {
        const EncodedText encoded = encodeText(c.text, c.encoding);
        EXPECT_EQ(encoded.bytes, c.bytes) << c.encoding;
        EXPECT_EQ(encoded.lossy, c.lossy) << c.bytes;
        // A lossy result holds question marks, so only the others can be decoded back to the text.
        if (!c.lossy) {
            EXPECT_EQ(decodeText(c.bytes, c.encoding), c.text) << c.encoding;
        }
    }
    EXPECT_EQ(catchError([] { encodeText(u"a", 99); }), errBadParameter);
}

TEST(Encodings, TheSmallestSuitableOneIsFound)
{
    // A wanted code wins whenever it suffices: Cyrillic text gives 152 if that is wanted and 7 if
    // nothing is, though both encode alike.
    for (auto [text, wanted, expected] :
        std::initializer_list<std::tuple<std::u16string, std::int32_t, std::int32_t>>{
            {u"plain", -1, 0},
            {u"plain", 1, 1},
            {u"Ελλάδα", -1, 6},
            {u"Київ", -1, 7},
            {u"Київ", 152, 152},
            {u"Łódź", -1, 29},
            {u"שלום", -1, 5},
            {u"ไทย", -1, 21},
            {u"日本語の", -1, 1},
            {u"한국", -1, 3},
            {u"日本 \U0001F600", -1, -1},
        })
        EXPECT_EQ(suitableEncoding(text, wanted), expected) << encodeUnicode(text, 2);

    for (auto [encoding, script] : std::initializer_list<std::pair<std::int32_t, std::int32_t>>{
             {0, 0}, {35, 0}, {152, 7}, {25, 25}, {99, -1}})
        EXPECT_EQ(scriptOfEncoding(encoding), script) << encoding;
    EXPECT_EQ(encodingOfScript(1), 1);
    EXPECT_EQ(encodingOfScript(-1), platformEncoding);
    // 32 is no known encoding, so as a script it falls back to the platform's.
    EXPECT_EQ(encodingOfScript(32), platformEncoding);
}

TEST(Encodings, UnicodeInAllItsForms)
{
    // These four characters take one, two, three and four bytes in UTF-8, and the last one is a
    // surrogate pair in UTF-16.
    const std::u16string text = u"aé中\U0001F600";
    const std::string utf8 = "a\xC3\xA9\xE4\xB8\xAD\xF0\x9F\x98\x80";
    using namespace std::string_literals;
    EXPECT_EQ(encodeUnicode(text, 2), utf8);
    EXPECT_EQ(encodeUnicode(text, 0), "\0a\0\xE9\x4E\x2D\xD8\x3D\xDE\x00"s);
    EXPECT_EQ(encodeUnicode(u"\U0001F600", 3), "\0\x01\xF6\0"s);
    for (std::int32_t form = 0; form <= 4; ++form)
        EXPECT_EQ(decodeUnicode(encodeUnicode(text, form), form), text) << form;
    EXPECT_EQ(decodeUnicode("a\xC3", 2), u"a\uFFFD");
    // These three bytes would spell the surrogate U+D800, which UTF-8 does not allow.
    EXPECT_EQ(decodeUnicode("\xED\xA0\x80", 2).find(u'\xD800'), std::u16string::npos);
    EXPECT_EQ(encodeUnicode(u"\xD83D", 2), "\xEF\xBF\xBD");
}
