/*
 * Turns the characters of a script into the tokens that the grammar asks for one at a time. Each
 * call of yylex() skips white space and comments, lets scan() choose by the first character, and
 * ends in take(), which cuts out the text and moves the position. The text is a view into the
 * script, so nothing is copied, and the next token replaces it. Whether a word is a keyword
 * depends also on the token before it, which yylex() remembers between calls.
 */
#include "forms/engine/formcalc/lexer.h"

#include "forms/engine/base/unicode.h"
#include "forms/engine/formcalc/number_conversions.h"
#include "forms/engine/locale/char_classes.h"
#include "pellumo/api/ascii.h"

#include <algorithm>
#include <array>
#include <utility>

namespace {

// Must stay sorted by the lower-case word, since keywordOf() searches it by halves and could miss
// an entry that is out of order. Two words may share a token, as exit and return do.
constexpr auto keywords = std::to_array<std::pair<std::string_view, CalcToken>>({
    {"and", CalcToken::and_},
    {"break", CalcToken::break_},
    {"continue", CalcToken::continue_},
    {"do", CalcToken::do_},
    {"downto", CalcToken::downto},
    {"else", CalcToken::else_},
    {"elseif", CalcToken::elseif},
    {"end", CalcToken::end},
    {"endfor", CalcToken::endfor},
    {"endfunc", CalcToken::endfunc},
    {"endif", CalcToken::endif},
    {"endwhile", CalcToken::endwhile},
    {"eq", CalcToken::eq},
    {"exit", CalcToken::return_},
    {"for", CalcToken::for_},
    {"foreach", CalcToken::foreach},
    {"func", CalcToken::func},
    {"ge", CalcToken::ge},
    {"gt", CalcToken::gt},
    {"if", CalcToken::if_},
    {"in", CalcToken::in},
    {"le", CalcToken::le},
    {"lt", CalcToken::lt},
    {"ne", CalcToken::ne},
    {"not", CalcToken::not_},
    {"null", CalcToken::null},
    {"or", CalcToken::or_},
    {"return", CalcToken::return_},
    {"step", CalcToken::step},
    {"then", CalcToken::then},
    {"upto", CalcToken::upto},
    {"var", CalcToken::var},
    {"while", CalcToken::while_},
});

bool isAscii(char c)
{
    return static_cast<signed char>(c) >= 0;
}

// Above ASCII. Some join words, as the underscore does.
bool isNameCharacter(char32_t c)
{
    return IsAlphanumeric(c) || c == 0x203F || c == 0x2040 || c == 0x2054 || c == 0xFE33
        || c == 0xFE34 || (c >= 0xFE4D && c <= 0xFE4F) || c == 0xFF3F;
}

CalcToken keywordOf(std::string_view name)
{
    // Holds the longest keywords, continue and endwhile, exactly. The check below also keeps
    // transform from writing past the end, and a keyword of nine letters would need a larger
    // array.
    std::array<char, 8> lower{};
    if (name.size() > lower.size())
        return CalcToken::identifier;
    std::ranges::transform(name, lower.begin(), [](char c) { return toASCIILower(c); });
    const std::string_view word(lower.data(), name.size());
    const auto found
        = std::ranges::lower_bound(keywords, word, {}, [](auto& k) { return k.first; });
    return found != keywords.end() && found->first == word ? found->second : CalcToken::identifier;
}

}

double LexerImpl::number() const
{
    return ParseNumber(text_, false);
}

CalcToken LexerImpl::yylex()
{
    while (skipSpace()) { }
    if (position_ == script_.size())
        return CalcToken::endOfScript;
    const CalcToken token = scan();
    // Set only after scan(), which still has to see the value from the token before. So in a.end
    // the second word is an identifier, and white space or a comment after the dot changes
    // nothing.
    followsDot_ = token == CalcToken::dot || token == CalcToken::dotDot
        || token == CalcToken::dotHash || token == CalcToken::dotStar;
    return token;
}

// White space or one comment.
bool LexerImpl::skipSpace()
{
    const char c = peek();
    std::size_t length = 0;
    if (position_ < script_.size() && IsAsciiSpace(static_cast<unsigned char>(c))) {
        length = 1;
    } else if (c == ';' || (c == '/' && peek(1) == '/')) {
        // The line break stays for the next call, which counts the line. Without one find() gives
        // npos, which min() cuts to the end of the script.
        length = std::min(script_.find('\n', position_), script_.size()) - position_;
    } else if (!isAscii(c)) {
        const auto decoded = DecodeUTF8Char(script_.substr(position_));
        length = decoded && IsSpaceChar(decoded->codePoint) ? decoded->length : 0;
    }
    position_ += length;
    column_ += static_cast<std::int32_t>(length);
    if (c == '\n') {
        ++line_;
        column_ = 1;
    }
    return length > 0;
}

CalcToken LexerImpl::scan()
{
    const char c = peek();
    const char next = peek(1);
    switch (c) {
    case '.':
        return scanDot();
    case '"':
        return scanString();
    case '%':
        return script_.substr(position_).starts_with("%null%") ? take(6, CalcToken::null)
                                                               : take(1, CalcToken::invalid);
    case '<':
        return next == '>' ? take(2, CalcToken::ne)
            : next == '='  ? take(2, CalcToken::le)
                           : take(1, CalcToken::lt);
    case '>':
        return next == '=' ? take(2, CalcToken::ge) : take(1, CalcToken::gt);
    case '=':
        return next == '=' ? take(2, CalcToken::eq) : take(1, CalcToken::assign);
    case '&':
        return take(1, CalcToken::and_);
    case '|':
        return take(1, CalcToken::or_);
    case '+':
        return take(1, CalcToken::plus);
    case '-':
        return take(1, CalcToken::minus);
    case '*':
        return take(1, CalcToken::times);
    case '/':
        return take(1, CalcToken::divide);
    case '(':
        return take(1, CalcToken::open);
    case ')':
        return take(1, CalcToken::close);
    case '[':
        return take(1, CalcToken::openIndex);
    case ']':
        return take(1, CalcToken::closeIndex);
    case ',':
        return take(1, CalcToken::comma);
    default:
        // Whatever starts no token also ends up in scanName(), which takes it as invalid, so
        // reading moves on.
        return isASCIIDigit(c) ? scanNumber() : scanName();
    }
}

CalcToken LexerImpl::take(std::size_t length, CalcToken token)
{
    text_ = script_.substr(position_, length);
    position_ += length;
    column_ += static_cast<std::int32_t>(length);
    return token;
}

CalcToken LexerImpl::scanDot()
{
    switch (peek(1)) {
    case '.':
        return take(2, CalcToken::dotDot);
    case '#':
        return take(2, CalcToken::dotHash);
    case '*':
        return take(2, CalcToken::dotStar);
    default:
        return isASCIIDigit(peek(1)) ? scanNumber() : take(1, CalcToken::dot);
    }
}

CalcToken LexerImpl::scanNumber()
{
    std::size_t length = 0;
    const auto skipDigits = [&] {
        while (isASCIIDigit(peek(length)))
            ++length;
    };
    CalcToken token = CalcToken::integer;
    skipDigits();
    if (peek(length) == '.') {
        token = CalcToken::real;
        ++length;
        skipDigits();
    }
    if (peek(length) == 'e' || peek(length) == 'E') {
        // An exponent counts only when a digit follows: 12.5e-3 is read whole, 7 characters, while
        // 2else gives the integer 2 and leaves else for the next token.
        const std::size_t sign = peek(length + 1) == '+' || peek(length + 1) == '-' ? 1 : 0;
        if (isASCIIDigit(peek(length + 1 + sign))) {
            token = CalcToken::real;
            length += 1 + sign;
            skipDigits();
        }
    }
    return take(length, token);
}

CalcToken LexerImpl::scanString()
{
    // A doubled quote belongs to the string, so the search goes on behind it. In "a""b" the quote
    // at offset 2 has another after it, the search resumes at 4 and ends at 5, for 6 characters;
    // text() keeps all of these quotes.
    std::size_t end = position_ + 1;
    while ((end = script_.find('"', end)) < script_.size() && end + 1 < script_.size()
        && script_[end + 1] == '"')
        end += 2;
    if (end >= script_.size())
        return take(1, CalcToken::invalid); // it is left open
    const CalcToken token = take(end + 1 - position_, CalcToken::string);
    // take() counted the string as if it stood on one line. With a, a line break and b between the
    // quotes the text has 5 characters and the break is at 2, so the next column is 5 - 2 = 3.
    line_ += static_cast<std::int32_t>(std::ranges::count(text_, '\n'));
    if (const std::size_t lineEnd = text_.rfind('\n'); lineEnd != text_.npos)
        column_ = static_cast<std::int32_t>(text_.size() - lineEnd);
    return token;
}

CalcToken LexerImpl::scanName()
{
    std::size_t length = 0;
    while (position_ + length < script_.size()) {
        const char c = peek(length);
        if (isAscii(c)) {
            const bool isLetter = ToLowerLatin1(static_cast<unsigned char>(c)) >= 'a'
                && ToLowerLatin1(static_cast<unsigned char>(c)) <= 'z';
            if (!isLetter && c != '_' && c != '$' && !(length ? isASCIIDigit(c) : c == '!'))
                break;
            ++length;
            continue;
        }
        const auto decoded = DecodeUTF8Char(script_.substr(position_ + length));
        if (!decoded || !isNameCharacter(decoded->codePoint)) {
            // A bad character at the start becomes a token of its own, whole if it decodes and one
            // byte if not; later on it just ends the name.
            if (length == 0)
                return take(decoded ? decoded->length : 1, CalcToken::invalid);
            break;
        }
        length += decoded->length;
    }
    if (length == 0)
        return take(1, CalcToken::invalid);
    const CalcToken token = take(length, CalcToken::identifier);
    return followsDot_ ? token : keywordOf(text_);
}
