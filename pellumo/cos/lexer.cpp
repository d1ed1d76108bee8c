/*
 * Cuts PDF bytes into tokens whose text is a view of the source, so the bytes must outlive them.
 * next() skips space and comments, then picks a scanner by the first byte; the scanners share
 * position_ and leave it behind what they took. Escapes stay in the token until one of the decode
 * functions gets its text. enterStream() and skipInlineImage() carry the position across places
 * where raw data interrupts the tokens.
 */
#include "pellumo/cos/lexer.h"

#include "pellumo/api/ascii.h"
#include "pellumo/cos/numbers.h"

#include <algorithm>
#include <array>

namespace pellumo::cos {
namespace {

enum class CharClass : std::uint8_t { regular, space, delimiter };

// Bytes that neither list names stay regular, as that is the enumerator with value zero.
constexpr auto charClasses = [] {
    std::array<CharClass, 256> classes{};
    for (const unsigned char c : {'\0', '\t', '\n', '\f', '\r', ' '})
        classes[c] = CharClass::space;
    for (const unsigned char c : {'(', ')', '<', '>', '[', ']', '{', '}', '/', '%'})
        classes[c] = CharClass::delimiter;
    return classes;
}();

CharClass classOf(char c)
{
    // A plain char may be signed; without the cast, bytes from 0x80 up would give a negative
    // index.
    return charClasses[static_cast<unsigned char>(c)];
}

}

bool isSpace(char c)
{
    return classOf(c) == CharClass::space;
}

bool isDelimiter(char c)
{
    return classOf(c) == CharClass::delimiter;
}

void Lexer::skipSpace()
{
    while (position_ < bytes_.size()) {
        if (bytes_[position_] == '%')
            position_ = std::min(bytes_.find_first_of("\r\n", position_), bytes_.size());
        else if (isSpace(bytes_[position_]))
            ++position_;
        else
            return;
    }
}

Token Lexer::next()
{
    skipSpace();
    if (position_ >= bytes_.size())
        return {};
    const std::size_t start = position_;
    const auto single = [&](Token::Kind kind) {
        // The length is taken after the step: one for "[", two for "<<", where the caller has
        // already moved once.
        return Token{kind, bytes_.substr(start, ++position_ - start)};
    };
    const auto isNext = [&](char c) { return start + 1 < bytes_.size() && bytes_[start + 1] == c; };
    switch (bytes_[start]) {
    case '[':
        return single(Token::Kind::arrayStart);
    case ']':
        return single(Token::Kind::arrayEnd);
    case '(':
        return string();
    case '<':
        if (!isNext('<'))
            return hexString();
        ++position_;
        return single(Token::Kind::dictionaryStart);
    case '>':
        if (!isNext('>'))
            return single(Token::Kind::keyword);
        ++position_;
        return single(Token::Kind::dictionaryEnd);
    // Stray delimiters come out as keywords of one byte, so that the position moves on and a
    // caller's loop can end.
    case ')':
    case '{':
    case '}':
        return single(Token::Kind::keyword);
    default:
        break;
    }

    // The slash is a delimiter itself, so it must be passed before the loop, which would stop at
    // it. A slash alone gives an empty name.
    const bool isName = bytes_[start] == '/';
    position_ += isName;
    while (position_ < bytes_.size() && classOf(bytes_[position_]) == CharClass::regular)
        ++position_;
    Token token{Token::Kind::keyword, bytes_.substr(start, position_ - start)};
    if (isName) {
        token.kind = Token::Kind::name;
        token.text.remove_prefix(1);
        return token;
    }
    const char first = bytes_[start];
    // What starts like a number but isn't one, such as a lone "-", stays a keyword.
    if ((first >= '0' && first <= '9') || first == '-' || first == '+' || first == '.') {
        Number number;
        if (parseNumber(token.text, number)) {
            const auto integer = std::get_if<std::int64_t>(&number);
            token.kind = integer ? Token::Kind::integer : Token::Kind::real;
            token.integer = integer ? *integer : 0;
        }
    }
    return token;
}

std::size_t Lexer::enterStream()
{
    const std::size_t before = position_;
    if (!next().isKeyword("stream")) {
        position_ = before;
        return 0;
    }
    // Spaces, then one line end: CR, LF or both. In "stream", LF, LF the second LF is already
    // data.
    while (position_ < bytes_.size() && bytes_[position_] == ' ')
        ++position_;
    if (position_ < bytes_.size() && bytes_[position_] == '\r')
        ++position_;
    if (position_ < bytes_.size() && bytes_[position_] == '\n')
        ++position_;
    return position_;
}

// It ends at an EI between white space.
bool Lexer::skipInlineImage()
{
    // Tokens are read up to ID; the test of the position ends the loop when there is no ID.
    while (!next().isKeyword("ID") && position_ < bytes_.size()) { }
    const auto isBlank = [&](std::size_t at) { return at >= bytes_.size() || isSpace(bytes_[at]); };
    std::size_t end = bytes_.find("EI", position_);
    // A hit lies behind ID, so end - 1 can't wrap. The end of the bytes counts as blank, which
    // lets an EI be the very last thing.
    while (end != bytes_.npos && !(isBlank(end - 1) && isBlank(end + 2)))
        end = bytes_.find("EI", end + 1);
    position_ = end == bytes_.npos ? bytes_.size() : end + 2;
    return end != bytes_.npos;
}

Token Lexer::string()
{
    // In "a(b)c)" behind the opening parenthesis, depth goes 1, 2, 1, 0, and the text is "a(b)c".
    // A backslash takes the next byte with it, so an escaped parenthesis isn't counted.
    const std::size_t start = ++position_;
    for (int depth = 1; position_ < bytes_.size(); ++position_) {
        const char c = bytes_[position_];
        if (c == '\\')
            ++position_;
        else if (c == '(')
            ++depth;
        else if (c == ')' && --depth == 0)
            return {Token::Kind::string, bytes_.substr(start, position_++ - start)};
    }
    // A backslash as the last byte has moved the position beyond the end.
    position_ = bytes_.size();
    return {Token::Kind::string, bytes_.substr(start)};
}

Token Lexer::hexString()
{
    const std::size_t start = ++position_;
    // Without a closing bracket, find gives npos and the string takes all the rest.
    const std::size_t end = std::min(bytes_.find('>', start), bytes_.size());
    position_ = std::min(end + 1, bytes_.size());
    return {Token::Kind::hexString, bytes_.substr(start, end - start)};
}

std::string decodeName(std::string_view text)
{
    std::string name;
    for (std::size_t i = 0; i < text.size(); ++i) {
        // "A#20b" becomes "A b"; a "#" that starts no code is kept as a plain character.
        const auto code = text[i] == '#' ? readHex(text.substr(i + 1), 2) : std::nullopt;
        // A name can't hold a zero byte; that one stays as it is written.
        if (code.value_or(0) != 0) {
            name += static_cast<char>(*code);
            i += 2;
        } else {
            name += text[i];
        }
    }
    return name;
}

std::string decodeString(std::string_view text)
{
    std::string result;
    result.reserve(text.size());
    // Reading behind the end gives a zero byte, so the looks ahead below need no checks of their
    // own.
    const auto at = [&](std::size_t i) { return i < text.size() ? text[i] : '\0'; };
    for (std::size_t i = 0; i < text.size(); ++i) {
        char c = text[i];
        if (c == '\r') { // every line end is one line feed
            i += at(i + 1) == '\n';
            c = '\n';
        } else if (c == '\\') {
            c = at(++i);
            if (c >= '0' && c <= '7') {
                int code = c - '0';
                // At most three octal digits: "\101" is 1 * 64 + 0 * 8 + 1 = 65, an "A", while
                // "\7x" stops after the 7. Of a code above 255 the low eight bits stay.
                for (int more = 0; more < 2 && at(i + 1) >= '0' && at(i + 1) <= '7'; ++more)
                    code = code * 8 + (text[++i] - '0');
                c = static_cast<char>(code);
            } else if (c == '\r' || c == '\n') { // the line goes on
                i += c == '\r' && at(i + 1) == '\n';
                continue;
            } else if (i >= text.size()) {
                // A lone backslash at the end is dropped; otherwise the zero byte from at() would
                // be added.
                break;
            } else if (const auto found = std::string_view{"nrtbf"}.find(c);
                       found != std::string_view::npos) {
                // The letter's place in "nrtbf" is the place of its control character here. Any
                // other escaped character stands for itself.
                c = "\n\r\t\b\f"[found];
            }
        }
        result += c;
    }
    return result;
}

std::string decodeHexString(std::string_view text)
{
    std::string result;
    result.reserve(text.size() / 2);
    // The first digit of a pair waits here; -1 means that none does.
    int high = -1;
    for (const char c : text) {
        const int digit = hexDigitValue(c);
        if (digit < 0)
            continue;
        if (high < 0) {
            high = digit;
        } else {
            result += static_cast<char>(high * 16 + digit);
            high = -1;
        }
    }
    // A digit left over counts as if a 0 followed: "48656" ends in 0x60.
    if (high >= 0)
        result += static_cast<char>(high * 16);
    return result;
}

}
