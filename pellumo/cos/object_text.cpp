/*
 * Walks the tokens of one object or value to learn where its text ends, building no nodes on the
 * way. A TextScanner holds the lexer, whose position moves on with every skip, so the skips have
 * to be called in the order of the text. skipValue gathers the references and the stream's Length,
 * skipStream then needs that Length to jump over the data, and result cuts out the text between
 * the start and the lexer's position. When a step fails, the finders return an empty ObjectText.
 */
#include "pellumo/cos/object_text.h"

#include "pellumo/cos/lexer.h"

#include <span>
#include <vector>

namespace pellumo::cos {
namespace {

// Keywords that can stand inside a value. Another one, such as endobj in an unclosed array, makes
// skipValue fail.
bool isValueWord(std::string_view word)
{
    return word == "R" || word == "true" || word == "false" || word == "null";
}

// Whether a dictionary may hold these.
bool arePairs(std::span<const Token::Kind> items)
{
    for (std::size_t i = 0; i < items.size(); i += 2)
        if (items[i] != Token::Kind::name)
            return false;
    // /A 1 /B gives three items: the names are in their places, but the last one has no value.
    return items.size() % 2 == 0;
}

class TextScanner {
public:
    TextScanner(std::string_view text, std::size_t position)
        : text_{text}
        , lexer_{text, position}
        , start_{position}
    {
    }

    // False when it is no proper value: without its end, with words in it that mean nothing, or
    // with a dictionary that isn't made of names and values.
    bool skipValue()
    {
        struct Container {
            Token::Kind end;
            std::size_t start; // of its items
        };
        std::vector<Container> open;
        std::vector<Token::Kind> items; // of the open containers; a reference is one
        Token before[3]; // the last ones, newest first
        // The body runs before open is tested, so a plain number or name ends the value after one
        // token.
        do {
            const Token token = lexer_.next();
            const auto isLength = [&](const Token& name) {
                // Size 1 means the outermost container, so the Length of a nested dictionary is
                // passed over.
                return open.size() == 1 && name.kind == Token::Kind::name && name.text == "Length";
            };
            switch (token.kind) {
            case Token::Kind::end:
                return false;
            case Token::Kind::keyword:
                if (!isValueWord(token.text))
                    return false;
                if (token.text != "R") {
                    items.push_back(token.kind);
                    break;
                }
                if (before[0].kind != Token::Kind::integer
                    || before[1].kind != Token::Kind::integer)
                    return false;
                items.pop_back(); // number and generation become one item
                found_.references.push_back(
                    Value::reference(static_cast<std::uint32_t>(before[1].integer),
                        static_cast<std::uint16_t>(before[0].integer)));
                // For /Length 5 0 R the 5 was first taken as the length itself. Now before[2] is
                // the name, and the reference replaces that 5.
                if (isLength(before[2]))
                    length_ = found_.references.back();
                break;
            case Token::Kind::arrayEnd:
            case Token::Kind::dictionaryEnd:
                if (open.empty() || open.back().end != token.kind
                    || (token.kind == Token::Kind::dictionaryEnd
                        && !arePairs({items.begin() + open.back().start, items.end()})))
                    return false;
                // What stays is the item pushed for the container's start, which stands for the
                // whole container among its parent's items: in <</A [1 2]>> the outer pair is a
                // name and one arrayStart.
                items.resize(open.back().start);
                open.pop_back();
                break;
            default:
                if (token.kind == Token::Kind::integer && isLength(before[0]))
                    length_ = Value::integer(0, static_cast<std::int32_t>(token.integer));
                // Pushed before the container is opened, so that the container's items start
                // behind its own mark.
                items.push_back(token.kind);
                if (token.kind == Token::Kind::arrayStart)
                    open.push_back({Token::Kind::arrayEnd, items.size()});
                if (token.kind == Token::Kind::dictionaryStart)
                    open.push_back({Token::Kind::dictionaryEnd, items.size()});
            }
            before[2] = before[1];
            before[1] = before[0];
            before[0] = token;
        } while (!open.empty());
        return true;
    }

    // False when the data don't end where the dictionary says.
    bool skipStream(CosDocRecord& document)
    {
        const std::size_t data = lexer_.enterStream();
        // Zero stands for no stream after the value, and the caller goes on with endobj.
        if (data == 0)
            return true;
        Value length = document.resolve(length_);
        if (length.node())
            if (const auto scalar = std::get_if<Value>(&length.node()->content))
                length = *scalar;
        // Without a Length the value is still null here and fails the test of the tag. The length
        // is compared with what is left of the text, so that no sum can overflow.
        if (length.tag() != Value::Tag::integer || length.number() < 0
            || static_cast<std::size_t>(length.number()) > text_.size() - data)
            return false;
        lexer_.setPosition(data + static_cast<std::size_t>(length.number()));
        return skipKeyword("endstream");
    }

    bool skipKeyword(std::string_view word) { return lexer_.next().isKeyword(word); }
    std::int64_t skipInteger()
    {
        // -1 equals no object number and fails the test of the generation, so it serves both
        // calls.
        const Token token = lexer_.next();
        return token.kind == Token::Kind::integer ? token.integer : -1;
    }

    // Moves the references out, so it is to be called once, after the last skip.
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
