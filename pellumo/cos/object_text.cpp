#include "pellumo/cos/object_text.h"

#include "pellumo/cos/lexer.h"

#include <optional>

namespace pellumo::cos {
namespace {

bool isValueWord(std::string_view word)
{
    return word == "R" || word == "true" || word == "false" || word == "null";
}

class TextScanner {
public:
    TextScanner(std::string_view text, std::size_t position)
        : text_{text}
        , lexer_{text, position}
        , start_{position}
    {
    }

    // False when it is no proper value: without its end, or with words in it that mean nothing.
    bool skipValue()
    {
        std::vector<Token::Kind> ends; // of the open containers
        Token before[3]; // the last ones, newest first
        do {
            const Token token = lexer_.next();
            if (token.kind == Token::Kind::end
                || (token.kind == Token::Kind::keyword && !isValueWord(token.text)))
                return false;
            if (token.kind == Token::Kind::arrayStart)
                ends.push_back(Token::Kind::arrayEnd);
            if (token.kind == Token::Kind::dictionaryStart)
                ends.push_back(Token::Kind::dictionaryEnd);
            if (token.kind == Token::Kind::arrayEnd || token.kind == Token::Kind::dictionaryEnd) {
                if (ends.empty() || ends.back() != token.kind)
                    return false;
                ends.pop_back();
            }
            const auto isLength = [&](const Token& name) {
                return ends.size() == 1 && name.kind == Token::Kind::name && name.text == "Length";
            };
            if (token.kind == Token::Kind::integer && isLength(before[0]))
                length_ = Value::integer(0, static_cast<std::int32_t>(token.integer));
            if (token.isKeyword("R") && before[0].kind == Token::Kind::integer
                && before[1].kind == Token::Kind::integer) {
                found_.references.push_back(
                    Value::reference(static_cast<std::uint32_t>(before[1].integer),
                        static_cast<std::uint16_t>(before[0].integer)));
                if (isLength(before[2]))
                    length_ = found_.references.back();
            }
            before[2] = before[1];
            before[1] = before[0];
            before[0] = token;
        } while (!ends.empty());
        return true;
    }

    // False when the data don't end where the dictionary says.
    bool skipStream(CosDocRecord& document)
    {
        const std::size_t data = lexer_.enterStream();
        if (data == 0)
            return true;
        Value length = document.resolve(length_);
        if (length.node())
            if (const auto scalar = std::get_if<Value>(&length.node()->content))
                length = *scalar;
        if (length.tag() != Value::Tag::integer || length.number() < 0
            || static_cast<std::size_t>(length.number()) > text_.size() - data)
            return false;
        lexer_.setPosition(data + static_cast<std::size_t>(length.number()));
        return skipKeyword("endstream");
    }

    bool skipKeyword(std::string_view word) { return lexer_.next().isKeyword(word); }
    std::int64_t skipInteger()
    {
        const Token token = lexer_.next();
        return token.kind == Token::Kind::integer ? token.integer : -1;
    }

    ObjectText result()
    {
        found_.text = text_.substr(start_, lexer_.position() - start_);
        return std::move(found_);
    }

private:
    std::string_view text_;
    Lexer lexer_;
    std::size_t start_;
    Value length_;
    ObjectText found_;
};

}

ObjectText findObjectText(
    CosDocRecord& document, std::string_view file, std::size_t position, std::uint32_t number)
{
    TextScanner scanner{file, position};
    const bool isWhole = scanner.skipInteger() == number && scanner.skipInteger() >= 0
        && scanner.skipKeyword("obj") && scanner.skipValue() && scanner.skipStream(document)
        && scanner.skipKeyword("endobj");
    return isWhole ? scanner.result() : ObjectText{};
}

ObjectText findValueText(std::string_view text, std::size_t position)
{
    TextScanner scanner{text, position};
    ObjectText found = scanner.skipValue() ? scanner.result() : ObjectText{};
    found.isMember = !found.text.empty();
    return found;
}

}
