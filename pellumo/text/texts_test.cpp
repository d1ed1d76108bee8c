/*
 * Tests the text functions by calling them directly in namespace text, without the function
 * tables. Text owns a handle for the length of a test, and taken and plainString copy returned
 * strings and free the originals. The tests cover PDF strings in both directions, the language
 * escape, zero-terminated and sized input, lent bytes, and comparing, searching and emptying.
 */
#include "pellumo/text/text.h"

#include "pellumo/core/errors.h"
#include "pellumo/support/support.h"
#include "pellumo/text/text_record.h"

#include <gtest/gtest.h>

#include <memory>

using namespace pellumo;

namespace {

struct Text {
    explicit Text(HostText text)
        : handle(text)
    {
    }
    explicit Text(const char* utf8)
        : handle(text::newTextFromString(utf8, 2))
    {
    }
    // A copy would hold the same handle, and both would destroy it.
    Text(const Text&) = delete;
    Text& operator=(const Text&) = delete;
    ~Text() { text::destroyText(handle); }
    operator HostText() const { return handle; }
    std::string utf8() const { return utf8Of(handle); }

    HostText handle;
};

// Without a length the string is read up to its first zero; with one it may contain zeros. The
// owner frees it after the result has been made.
std::string taken(char* string, std::size_t length = std::string::npos)
{
    const std::unique_ptr<char, decltype(&support::freeMemory)> owner{string, support::freeMemory};
    return length == std::string::npos ? std::string{string} : std::string{string, length};
}

std::string plainString(HostText text)
{
    std::int32_t length = -1;
    // The call stands by itself because the order in which arguments are evaluated is not fixed;
    // inside the next call, length might be read before it was written.
    char* bytes = text::copyTextPlainString(text, &length);
    return taken(bytes, static_cast<std::size_t>(length));
}

}

using namespace std::string_literals;

TEST(Texts, PdfStringsAreAsShortAsTheirCharactersAllow)
{
    for (const auto& [utf8, bytes] : std::initializer_list<std::pair<const char*, std::string>>{
             {"Name €", "Name \xA0"}, {"中", "\xFE\xFF\x4E\x2D"}, {"", ""},
             {"þÿ", "\xFE\xFF\0\xFE\0\xFF"s}, // its bytes would be taken for the mark
         }) {
        const Text text{utf8};
        EXPECT_EQ(plainString(text), bytes) << utf8;
        const Text sized{
            text::newTextFromPlainStringN(bytes.data(), static_cast<std::int32_t>(bytes.size()))};
        EXPECT_EQ(sized.utf8(), utf8);
        // A UTF-16 string needs a zero two bytes wide to end it, which is added here.
        const Text again{text::newTextFromPlainString((bytes + "\0\0"s).c_str())};
        EXPECT_EQ(again.utf8(), utf8);
    }
}

TEST(Texts, PdfStringsOfOtherProgramsAreRead)
{
    // The second string has the UTF-8 mark, the third the mark for lowest byte first, and the
    // fourth has no mark but a zero at its end.
    for (const std::string& bytes :
        {"\xFE\xFF\xFE\xFF\0\0F\0\0r"s, "\xEF\xBB\xBF"s + "Fr", "\xFF\xFE"s + "F\0r\0"s, "Fr\0"s}) {
        const Text text{
            text::newTextFromPlainStringN(bytes.data(), static_cast<std::int32_t>(bytes.size()))};
        EXPECT_EQ(text.utf8(), "Fr") << bytes;
    }
}

TEST(Texts, TheLanguageOfAPdfStringIsKept)
{
    const std::string bytes = "\xFE\xFF\0\x1B"s + "enUS" + "\0\x1B\0H\0i"s;
    const Text text{
        text::newTextFromPlainStringN(bytes.data(), static_cast<std::int32_t>(bytes.size()))};
    EXPECT_EQ(text.utf8(), "Hi");
    EXPECT_EQ(text.handle->language, 0x656E);
    EXPECT_EQ(text.handle->country, 0x5553);
    EXPECT_EQ(plainString(text), bytes);
    EXPECT_EQ(plainString(Text{text::duplicateText(text)}), bytes);
    // Without a language no escape is written, even though the country is still set.
    text::setTextLanguage(text, 0);
    EXPECT_EQ(plainString(text), "Hi");
}

TEST(Texts, UnsizedStringsEndAtAZeroCharacterOfTheirForm)
{
    const char16_t host[] = u"Ā1"; // has a zero byte in its first unit on any machine
    EXPECT_EQ(Text{text::newTextFromString(host, 1)}.utf8(), "Ā1");
    // The zeros of the second and third byte belong to two different units, so they must not end
    // the string.
    EXPECT_EQ(Text{text::newTextFromString("\x01\0\0\x31\0\0", 0)}.utf8(), "Ā1");
    const char32_t character = U'ก';
    const Text text{""};
    // The length is in bytes, so 4 means one character in form 4.
    text::setTextFromSizedString(text, &character, 4, 4);
    EXPECT_EQ(text.utf8(), "ก");
    EXPECT_EQ(text::getTextScript(text, -1), 21);
    // Encoding 1 lacks the Thai letter, so the preference gives way to 21; plain ASCII fits
    // everywhere and keeps the preferred 25.
    EXPECT_EQ(text::getTextScript(text, 1), 21);
    EXPECT_EQ(text::getTextScript(Text{"abc"}, 25), 25);
    // No single encoding has both the Japanese and the Thai characters, which gives the script for
    // Unicode.
    EXPECT_EQ(text::getTextScript(Text{"日本ก"}, -1), 32);
}

TEST(Texts, LentBytesStayUntilTheTextChanges)
{
    const Text text{"añ"};
    const char* encoded = text::getTextEncoded(text, 0);
    const char* units = text::getTextUnicode(text, 1);
    // Lending a second form must leave the bytes lent before it intact, which the next checks
    // confirm.
    EXPECT_EQ(text::getTextUnicode(text, 2), "a\xC3\xB1"s);
    EXPECT_EQ(encoded, "a\x96"s);
    EXPECT_EQ(reinterpret_cast<const char16_t*>(units), u"añ"s);
    // The text is both target and source, so it doubles. The pointers taken above must not be used
    // from here on.
    text::appendText(text, text);
    EXPECT_EQ(text::getTextEncoded(text, 0),
        "a\x96"
        "a\x96"s);
    EXPECT_EQ(taken(text::getTextString(text, 2)), "añañ");
}

TEST(Texts, AreComparedSearchedAndChanged)
{
    EXPECT_EQ(text::compareText(Text{"a"}, Text{"a"}), 0);
    EXPECT_LT(text::compareText(Text{"a"}, Text{"b"}), 0);
    EXPECT_LT(text::compareText(Text{"\uFB01"}, Text{"\U0001F600"}), 0) << "code points, not units";

    const Text text{"%1 of %1%2"};
    // The replacement contains the placeholder, so searching it again would never end.
    text::replaceTextPlaceholder(text, "%1", Text{"%1!"});
    EXPECT_EQ(text.utf8(), "%1! of %1!%2");
    text::replaceText(text, Text{""}, Text{"x"});
    EXPECT_EQ(text.utf8(), "%1! of %1!%2");
    // The text is its own search string here, so all of it is replaced.
    text::replaceText(text, text, Text{"Straße"});
    text::filterText(text, 2);
    EXPECT_EQ(text.utf8(), "strasse");
    EXPECT_EQ(catchError([&] { text::filterText(text, 4); }), errNotSupported);

    text::makeTextEmpty(text);
    EXPECT_TRUE(text::isTextEmpty(text));
    EXPECT_TRUE(text::isTextEmpty(nullptr));
    // The smallest int is written as a difference because 2147483648 does not fit an int before
    // the minus applies.
    EXPECT_EQ(Text{text::newTextFromInt(-2147483647 - 1)}.utf8(), "-2147483648");
}
