#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace pellumo::cos {

struct Token {
    enum class Kind : std::uint8_t {
        end,
        integer,
        real,
        name,
        string,
        hexString,
        arrayStart,
        arrayEnd,
        dictionaryStart,
        dictionaryEnd,
        keyword,
    };

    Kind kind = Kind::end;
    std::string_view text; // as it stands there, without the slash or brackets
    std::int64_t integer = 0;

    bool isKeyword(std::string_view word) const { return kind == Kind::keyword && text == word; }
};

// Cuts the text of a PDF file into tokens. Any bytes are safe to read; at the end of them there are
// only more `end` tokens.
class Lexer {
public:
    explicit Lexer(std::string_view bytes, std::size_t position = 0)
        : bytes_{bytes}
        , position_{position < bytes.size() ? position : bytes.size()}
    {
    }

    Token next();
    std::size_t position() const { return position_; }
    void setPosition(std::size_t position) { position_ = position; }
    void skipSpace(); // and comments

    // Behind the dictionary of a stream: moves to its data and gives their offset. 0, and nothing
    // moves, when no stream follows.
    std::size_t enterStream();

    // Behind the BI of page contents: moves behind the image, whose data may hold anything. False
    // when that has no end: it then takes all the rest.
    bool skipInlineImage();

private:
    Token string();
    Token hexString();

    std::string_view bytes_;
    std::size_t position_;
};

bool isSpace(char c);
bool isDelimiter(char c);

// What the text of a token stands for.
std::string decodeName(std::string_view text);
std::string decodeString(std::string_view text);
std::string decodeHexString(std::string_view text);

}
