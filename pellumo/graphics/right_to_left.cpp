/*
 * Rewrites the Unicode texts in ToUnicode data and page contents so that letters from right to
 * left pass poppler in the order in which they are drawn, and puts the text that was read back in
 * order. disguiseLetters and disguiseSpokenTexts come before the reading and swap such letters for
 * Yi ones; revealLetters comes after it, undoes the swap and reorders each line with ICU. Both
 * ways rest on the same distance between firstDisguise and firstLetter. orderLigatures turns
 * ligatures around without a disguise.
 */
#include "pellumo/graphics/right_to_left.h"

#include "pellumo/api/ascii.h"
#include "pellumo/cos/lexer.h"
#include "pellumo/text/encodings.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <iterator>
#include <memory>
#include <span>
#include <unicode/ubidi.h>
#include <unicode/uchar.h>
#include <unicode/unorm2.h>
#include <utility>
#include <vector>

namespace pellumo::graphics {
namespace {

// Yi, which poppler knows to run from left to right. It doesn't know that of letters for private
// use.
constexpr char16_t firstDisguise = 0xA000, firstLetter = 0x590, lastLetter = 0x8FF;

enum class Letters { own, disguised };

// Takes and returns UTF-16 units as hex digits. Without letters from the right it returns the very
// digits it got, which disguiseSpokenTexts takes as a sign to leave the text alone. The ligature
// FEFB becomes 0644 0627 by normalization, 0627 0644 when reversed, and A097 A0B4 when disguised.
std::string textFromLeft(std::string_view hex, Letters letters)
{
    constexpr std::int32_t bigEndian = 0;
    std::u16string text = decodeUnicode(cos::decodeHexString(hex), bigEndian);
    const auto runsFromRight = [](char16_t unit) {
        constexpr char16_t firstForm = 0xFB1D, lastForm = 0xFEFC; // by their place in a word
        return (unit >= firstLetter && unit <= lastLetter)
            || (unit >= firstForm && unit <= lastForm);
    };
    if (std::ranges::none_of(text, runsFromRight))
        return std::string{hex};
    UErrorCode status = U_ZERO_ERROR;
    // A text that needs more than 64 units makes ICU report an error, and is then reversed as it
    // was decoded, with its forms not taken apart.
    UChar plain[64];
    const std::int32_t length = unorm2_normalize(unorm2_getNFKCInstance(&status), text.data(),
        static_cast<std::int32_t>(text.size()), plain, std::size(plain), &status);
    if (U_SUCCESS(status))
        text.assign(plain, static_cast<std::size_t>(length));
    if (letters == Letters::own && text.size() < 2)
        return std::string{hex};
    std::ranges::reverse(text); // the letters of a ligature
    std::string fromLeft;
    for (const char16_t unit : text) {
        const bool isDisguised
            = letters == Letters::disguised && unit >= firstLetter && unit <= lastLetter;
        char digits[5];
        std::snprintf(digits, sizeof digits, "%04X",
            unsigned{unit} + (isDisguised ? firstDisguise - firstLetter : 0));
        fromLeft += digits;
    }
    return fromLeft;
}

bool isFromRight(char32_t character)
{
    const UCharDirection direction = u_charDirection(static_cast<UChar32>(character));
    return direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC;
}

void putInOrder(std::span<char32_t> line, std::span<PageText::Box> boxes)
{
    std::u16string units;
    std::int32_t fromRight = 0;
    for (const char32_t character : line) {
        constexpr char16_t object = 0xFFFC;
        // One unit for each character, even beyond 0xFFFF, so that ICU's indexes also fit line and
        // boxes.
        units += character > 0xFFFF ? object : static_cast<char16_t>(character);
        if (isFromRight(character))
            ++fromRight;
        else if (u_charDirection(static_cast<UChar32>(character)) == U_LEFT_TO_RIGHT)
            --fromRight;
    }
    const std::unique_ptr<UBiDi, void (*)(UBiDi*)> bidi{ubidi_open(), ubidi_close};
    UErrorCode status = U_ZERO_ERROR;
    // Takes the drawn order and gives the order of reading: order[to] is the place in the drawn
    // line of the character that is read at to.
    ubidi_setReorderingMode(bidi.get(), UBIDI_REORDER_INVERSE_LIKE_DIRECT);
    // The line as a whole runs from the right if more of its letters do than run from the left; a
    // tie counts as from the left.
    ubidi_setPara(bidi.get(), units.data(), static_cast<std::int32_t>(units.size()),
        fromRight > 0 ? 1 : 0, nullptr, &status);
    std::vector<std::int32_t> order(line.size());
    ubidi_getVisualMap(bidi.get(), order.data(), &status);
    // The line then stays in the order in which it is drawn.
    if (U_FAILURE(status))
        return;
    // Copies, as line and boxes are overwritten in another order than they are read.
    const std::vector<char32_t> drawn{line.begin(), line.end()};
    const std::vector<PageText::Box> places{boxes.begin(), boxes.end()};
    for (std::size_t to = 0; const std::int32_t from : order) {
        const char32_t character = drawn[static_cast<std::size_t>(from)];
        // Fonts tell the shape of a bracket.
        line[to] = ubidi_getLevelAt(bidi.get(), from) % 2
            ? static_cast<char32_t>(u_charMirror(static_cast<UChar32>(character)))
            : character;
        boxes[to++] = places[static_cast<std::size_t>(from)];
    }
}

// Copies everything but the hex digits of the texts. A bfchar list has one code before each text,
// a bfrange list two: in <01> <03> <05D0> the third string is the text and becomes A040. The
// disguise shifts all letters by the same distance, so code 02 still leads to A041, which is 05D1
// in disguise.
std::string textsFromLeft(std::string_view toUnicode, Letters letters)
{
    std::string changed;
    std::size_t copied = 0;
    int codes = 0; // before each text
    int passed = 0;
    bool isList = false; // of the texts of a range
    cos::Lexer lexer{toUnicode};
    for (cos::Token token = lexer.next(); token.kind != cos::Token::Kind::end;
         token = lexer.next()) {
        if (token.kind == cos::Token::Kind::keyword) {
            // Any other keyword, endbfchar too, gives 0, so the strings of other lists are left
            // alone.
            codes = token.text == "beginbfchar" ? 1 : token.text == "beginbfrange" ? 2 : 0;
            passed = 0;
        } else if (token.kind == cos::Token::Kind::arrayStart) {
            isList = true;
        } else if (token.kind == cos::Token::Kind::arrayEnd) {
            isList = false;
            passed = 0;
        } else if (token.kind == cos::Token::Kind::hexString && codes && passed++ >= codes) {
            // Between [ and ] every string is a text, so there the count of codes starts again
            // only at the closing bracket.
            if (!isList)
                passed = 0;
            // The token's text is a view into toUnicode, so the difference of the pointers is its
            // place there.
            const auto start = static_cast<std::size_t>(token.text.data() - toUnicode.data());
            changed.append(toUnicode.substr(copied, start - copied));
            changed += textFromLeft(token.text, letters);
            copied = start + token.text.size();
        }
    }
    return changed.append(toUnicode.substr(copied));
}

}

std::string disguiseSpokenTexts(std::string_view contents)
{
    constexpr std::string_view byteOrderMark = "\xFE\xFF", spoken = "ActualText";
    if (contents.find(spoken) == contents.npos)
        return {}; // as most pages, which are long
    std::string changed;
    std::size_t copied = 0;
    bool isNext = false;
    cos::Lexer lexer{contents};
    for (cos::Token token = lexer.next(); token.kind != cos::Token::Kind::end;
         token = lexer.next()) {
        // The bytes of a picture could pass for names and strings.
        if (token.isKeyword("BI"))
            lexer.skipInlineImage();
        const bool isText
            = token.kind == cos::Token::Kind::string || token.kind == cos::Token::Kind::hexString;
        // Only the token right behind the name counts: exchange tells what the last token was and
        // notes this one in the same step.
        if (std::exchange(isNext, token.kind == cos::Token::Kind::name && token.text == spoken)
            && isText) {
            const std::string bytes = token.kind == cos::Token::Kind::string
                ? cos::decodeString(token.text)
                : cos::decodeHexString(token.text);
            // Without the mark it isn't UTF-16 with the high byte first, which textFromLeft
            // expects.
            if (!bytes.starts_with(byteOrderMark))
                continue;
            std::string hex = toHex(std::string_view{bytes}.substr(byteOrderMark.size()));
            // Alef never joins a lam behind it: that of a printed page stands from the left
            // already.
            if (hex.size() == 8 && hex.starts_with("062") && hex.ends_with("0644"))
                hex = hex.substr(4) + hex.substr(0, 4);
            if (const std::string text = textFromLeft(hex, Letters::disguised); text != hex) {
                const auto start = static_cast<std::size_t>(token.text.data() - contents.data());
                // The opening bracket, one character for both kinds of string, is left out, and
                // lexer.position() is behind the closing one. The new text is in hex whatever the
                // old one was.
                changed.append(contents.substr(copied, start - 1 - copied));
                changed.append("<FEFF").append(text).append(">");
                copied = lexer.position();
            }
        }
    }
    return copied > 0 ? changed.append(contents.substr(copied)) : "";
}

std::string disguiseLetters(std::string_view toUnicode)
{
    return textsFromLeft(toUnicode, Letters::disguised);
}

std::string orderLigatures(std::string_view toUnicode)
{
    return textsFromLeft(toUnicode, Letters::own);
}

void revealLetters(PageText& text)
{
    // Letters must be their own again before the lines are looked at, since Yi letters run from
    // the left. Each character, line ends too, needs its box at the same index.
    std::u32string& all = text.characters;
    for (char32_t& character : all)
        if (character >= firstDisguise && character <= firstDisguise + lastLetter - firstLetter)
            character -= firstDisguise - firstLetter;
    for (std::size_t start = 0, end = 0; start < all.size(); start = end + 1) {
        // The last line may lack a line end; find then gives npos, and the size takes its place.
        end = std::min(all.find(U'\n', start), all.size());
        const std::span line{all.data() + start, end - start};
        if (std::ranges::any_of(line, isFromRight))
            putInOrder(line, {text.boxes.data() + start, line.size()});
    }
}

}
