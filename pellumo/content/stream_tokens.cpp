#include "pellumo/content/tokens.h"
#include "pellumo/model/model.h"
#include "pellumo/support/support.h"

#include <cctype>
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
            if (peek() == first)
                take(raw);
        } else if (first == '/' || !isDelimiter(first)) {
            while (peek() != endOfStream && !isSpace(peek()) && !isDelimiter(peek()))
                take(raw);
        }
        return raw;
    }

private:
    static constexpr int endOfStream = -2, nothing = -1;

    static bool isSpace(int c) { return c == 0 || std::isspace(c); }
    static bool isDelimiter(int c)
    {
        return std::string_view{"()<>[]{}/%"}.find(static_cast<char>(c)) != std::string_view::npos;
    }

    int peek()
    {
        if (lookahead_ == nothing) {
            unsigned char byte = 0;
            lookahead_ = support::readStream(&byte, 1, 1, stream_) == 1 ? byte : endOfStream;
        }
        return lookahead_;
    }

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
    using Kind = content::Token::Kind;
    static content::Token read; // lends its text
    const std::string raw = StreamReader{stream, token->lookahead}.readRawToken();
    std::size_t position = 0;
    read = content::readToken(raw, position);
    token->type = static_cast<ContentToken::Type>(read.kind);
    token->number
        = static_cast<std::int32_t>(read.kind == Kind::real ? read.number * fixedOne : read.number);
    token->bytes = read.text.c_str();
    token->length = static_cast<std::int32_t>(read.text.size());
}

}
