/*
 * Cuts one token at a time off a stream that can only be read forwards. StreamReader gathers the
 * raw bytes and reads at most one byte too far, which stays in the token's lookahead for the next
 * call; readContentToken has the lexer classify the bytes and fills in the rest. The caller
 * therefore has to hand in the same lookahead for as long as it reads from the same stream.
 */
#include "pellumo/cos/lexer.h"
#include "pellumo/cos/numbers.h"
#include "pellumo/model/model.h"
#include "pellumo/support/support.h"

#include <string>

// Content tokens out of a stream that can't go back.

namespace pellumo::model {
namespace {

class StreamReader {
public:
    StreamReader(ByteStream stream, std::int32_t& lookahead)
        : stream_{stream}
        , lookahead_{lookahead}
    {
    }

    // The bytes of the next token and no more; empty at the end.
    std::string readRawToken()
    {
        skipSpace();
        std::string raw;
        const int first = peek();
        if (first == endOfStream)
            return raw;
        take(raw);
        if (first == '(') {
            // Inner parentheses count, escaped ones don't: in (a(b)\)) the depth goes 1, 2, 1, the
            // escaped one is taken along with its backslash, and the last brings it to 0.
            for (int depth = 1; depth > 0 && peek() != endOfStream;) {
                depth += peek() == '(' ? 1 : peek() == ')' ? -1 : 0;
                const bool escapes = peek() == '\\';
                take(raw);
                if (escapes && peek() != endOfStream)
                    take(raw);
            }
        } else if (first == '<' && peek() != '<') {
            while (peek() != endOfStream && raw.back() != '>')
                take(raw);
        } else if (first == '<' || first == '>') {
            // Pairs << and >> into one token; a single > stays alone.
            if (peek() == first)
                take(raw);
        } else if (first == '/' || !isDelimiter(first)) {
            // A slash is itself a delimiter, so it is tested for by name. Other delimiters, such
            // as brackets, are tokens of one byte.
            while (peek() != endOfStream && !isSpace(peek()) && !isDelimiter(peek()))
                take(raw);
        }
        return raw;
    }

private:
    // Both are negative, so no byte from 0 to 255 can be mistaken for them. The end stays in the
    // lookahead, and the stream isn't asked again.
    static constexpr int endOfStream = -2, nothing = -1;

    static bool isSpace(int c) { return cos::isSpace(static_cast<char>(c)); }
    static bool isDelimiter(int c) { return cos::isDelimiter(static_cast<char>(c)); }

    int peek()
    {
        if (lookahead_ == nothing) {
            unsigned char byte = 0;
            lookahead_ = support::readStream(&byte, 1, 1, stream_) == 1 ? byte : endOfStream;
        }
        return lookahead_;
    }

    // To be called only when peek hasn't met the end, or the mark of the end would be added as a
    // byte and forgotten.
    void take(std::string& raw)
    {
        raw += static_cast<char>(peek());
        lookahead_ = nothing;
    }

    void skipSpace()
    {
        std::string skipped;
        while (peek() != endOfStream) {
            if (peek() == '%') {
                while (peek() != '\n' && peek() != '\r' && peek() != endOfStream)
                    take(skipped);
            } else if (!isSpace(peek())) {
                return;
            } else {
                take(skipped);
            }
        }
    }

    ByteStream stream_;
    std::int32_t& lookahead_;
};

}

void readContentToken(ByteStream stream, ContentToken* token)
{
    using Kind = cos::Token::Kind;
    // The next call overwrites it, so the token's bytes have to be copied if they are needed
    // longer.
    static std::string text; // lent to the caller
    const std::string raw = StreamReader{stream, token->lookahead}.readRawToken();
    const cos::Token read = cos::Lexer{raw}.next();
    text = raw;
    token->number = 0;
    switch (read.kind) {
    case Kind::end:
        token->type = ContentToken::end;
        break;
    case Kind::integer:
        token->type = ContentToken::integer;
        token->number = static_cast<std::int32_t>(read.integer);
        break;
    case Kind::real: {
        cos::Number number;
        cos::parseNumber(read.text, number);
        token->type = ContentToken::real;
        token->number = support::floatToFixed(cos::toDouble(number));
        break;
    }
    case Kind::string:
        token->type = ContentToken::string;
        text = cos::decodeString(read.text);
        break;
    case Kind::hexString:
        token->type = ContentToken::string;
        text = cos::decodeHexString(read.text);
        break;
    case Kind::arrayStart:
    case Kind::arrayEnd:
        token->type = ContentToken::bracket;
        break;
    case Kind::name:
        // Names and operators are both given as keywords, and the slash is what tells them apart.
        text = "/" + cos::decodeName(read.text);
        [[fallthrough]];
    default:
        token->type = ContentToken::keyword;
    }
    token->bytes = text.c_str();
    // A decoded string may contain zero bytes, so the length counts and not the first zero.
    token->length = static_cast<std::int32_t>(text.size());
}

}
