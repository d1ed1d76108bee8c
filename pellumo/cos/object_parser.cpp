/*
 * Builds the nodes of an object from tokens by recursive descent. value() turns a token into a
 * Value and calls array() or dictionary() for containers; these let readItems() pile their items
 * on the shared stack items_, then cut off their own part. Small scalars live in the Value, while
 * strings, containers and wide numbers get nodes from the document. Strings are decrypted as they
 * are read, except a possible signature, which waits until its dictionary is complete.
 */
#include "pellumo/cos/object_parser.h"

#include "pellumo/api/packed_data.h"
#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/numbers.h"

#include <utility>

namespace pellumo::cos {
namespace {

// That no other file has brought. There are 65,000 for all files that are read, and none is given
// back, so a file with more may take a third of those that are left.
constexpr std::size_t usualNewNames = 1000;
constexpr int maxDepth = 500; // far above what files hold, far below what the stack does

// Words that can't stand inside an object. Meeting one means that a closing bracket is missing.
bool endsObject(const Token& token)
{
    return token.isKeyword("endobj") || token.isKeyword("stream") || token.isKeyword("endstream")
        || token.isKeyword("obj");
}

}

ObjectParser::ObjectParser(
    CosDocRecord& document, std::string_view bytes, std::size_t position, Decrypt decrypt)
    : document_{document}
    , lexer_{bytes, position}
    , decrypt_{std::move(decrypt)}
{
}

CosObj ObjectParser::parseLoose()
{
    const Value value = parse();
    if (const CosObj node = value.node()) {
        visitDirectValues(node, [](Value part) {
            // The container is the one holder of each part, and nothing holds the top node yet.
            if (part.node())
                part.node()->holders = 1;
        });
        node->holders = 0;
    }
    return value.handle();
}

Atom ObjectParser::name(std::string_view text)
{
    if (const Atom known = findAtom(text); known != Atom::none)
        return known;
    // Known names cost nothing. Beyond 1000 new ones the limit is half of what is still free: with
    // 30,000 free at the start and no other user, the 10,001st raises the error, as 10,001 exceeds
    // 20,000 / 2.
    if (++document_.newNames > usualNewNames && document_.newNames > countFreeAtoms() / 2)
        raiseError(errDecodesTooLarge);
    return internAtom(text);
}

Value ObjectParser::value(const Token& token, int depth)
{
    const std::uint32_t serial = document_.serial;
    switch (token.kind) {
    case Token::Kind::integer:
        if (token.integer == static_cast<std::int32_t>(token.integer))
            return Value::integer(serial, static_cast<std::int32_t>(token.integer));
        return Value{document_.makeNode(token.integer, 0)};
    case Token::Kind::real: {
        Number number;
        // The result needs no check: the lexer gives this kind only after the same call has
        // succeeded on the same text. It has also ruled out an integer, so what is no Decimal is a
        // double.
        parseNumber(token.text, number);
        if (const auto decimal = std::get_if<Decimal>(&number))
            return Value::decimal(serial, decimal->digits, decimal->places);
        return Value{document_.makeNode(std::get<double>(number), 0)};
    }
    case Token::Kind::name:
        return Value::name(serial,
            token.text.find('#') == token.text.npos ? name(token.text)
                                                    : name(decodeName(token.text)));
    case Token::Kind::string:
        return string(decodeString(token.text));
    case Token::Kind::hexString: {
        const Value result = string(decodeHexString(token.text));
        result.node()->isHex = true;
        return result;
    }
    case Token::Kind::arrayStart:
        // Too deep a container becomes null and its bracket alone is used up; what follows is read
        // as items of the container around it.
        return depth < maxDepth ? array(depth + 1) : Value{};
    case Token::Kind::dictionaryStart:
        return depth < maxDepth ? dictionary(depth + 1) : Value{};
    case Token::Kind::keyword:
        if (token.text == "true" || token.text == "false")
            return Value::boolean(serial, token.text == "true");
        // The keyword null ends here, and so does every unknown word.
        return {};
    default:
        return {};
    }
}

Value ObjectParser::string(std::string bytes)
{
    return Value{document_.makeNode(decrypt_ ? decrypt_(std::move(bytes)) : std::move(bytes), 0)};
}

// The value of a signature is in no file encrypted, but any other entry of its name is.
void ObjectParser::decryptContents(const Dictionary& dictionary) const
{
    // Here the string is still as the file has it, because readItems() held decryption back. With
    // a ByteRange it is a signature and stays so.
    if (!decrypt_ || dictionary.find(internAtom("ByteRange")).tag() != Value::Tag::null)
        return;
    const CosObj contents = dictionary.find(internAtom("Contents")).node();
    if (std::string* const bytes
        = contents ? std::get_if<std::string>(&contents->content) : nullptr)
        *bytes = decrypt_(std::move(*bytes));
}

// Puts the items up to the end of the container on top of those that are there.
void ObjectParser::readItems(Token::Kind end, int depth)
{
    // What lies below belongs to containers still open and must not be touched.
    const std::size_t start = items_.size();
    for (;;) {
        const std::size_t position = lexer_.position();
        const Token token = lexer_.next();
        if (token.kind == end || token.kind == Token::Kind::end)
            return;
        if (endsObject(token)) {
            // The word is put back so that each container around this one meets it too and closes:
            // "<</A[1 2 endobj" gives "<</A [1 2]>>".
            lexer_.setPosition(position);
            return;
        }
        // For "7 0 R" both numbers are already on the stack and one reference replaces them. They
        // must be this container's own, hence the count from start.
        if (token.isKeyword("R") && items_.size() >= start + 2) {
            const Value generation = items_.back();
            items_.pop_back();
            const Value number = items_.back();
            items_.back() = {};
            // A number of 0 or less, one too wide for 32 bits, or a generation outside 0 to 65535
            // leaves null in place of the reference.
            if (number.tag() == Value::Tag::integer && generation.tag() == Value::Tag::integer
                && number.number() > 0 && (generation.number() & ~0xFFFF) == 0)
                items_.back() = Value::reference(static_cast<std::uint32_t>(number.number()),
                    static_cast<std::uint16_t>(generation.number()));
            continue;
        }
        // An odd count means that a key is waiting for its value.
        const bool isEntry = end == Token::Kind::dictionaryEnd && (items_.size() - start) % 2 == 1;
        const bool isText
            = token.kind == Token::Kind::string || token.kind == Token::Kind::hexString;
        const bool mayBeSignature = decrypt_ && isText && isEntry
            && items_.back().tag() == Value::Tag::name
            && items_.back().atom() == internAtom("Contents");
        // Decryption is taken away for this one string, since a ByteRange may come only after
        // Contents. decryptContents() makes up for it if none does.
        Decrypt held = mayBeSignature ? std::exchange(decrypt_, {}) : Decrypt{};
        // This may pile up and remove items of inner containers, so the item is pushed only when
        // the stack is back at this level.
        const Value item = value(token, depth);
        if (held)
            decrypt_ = std::move(held);
        items_.push_back(item);
    }
}

Value ObjectParser::array(int depth)
{
    const std::size_t start = items_.size();
    readItems(Token::Kind::arrayEnd, depth);
    Array array{items_.begin() + start, items_.end()};
    items_.resize(start);
    return Value{document_.makeNode(std::move(array), 0)};
}

Value ObjectParser::dictionary(int depth)
{
    const std::size_t start = items_.size();
    readItems(Token::Kind::dictionaryEnd, depth);
    Dictionary dictionary;
    dictionary.keys.reserve((items_.size() - start) / 2);
    dictionary.values.reserve((items_.size() - start) / 2);
    for (std::size_t i = start; i + 1 < items_.size();) {
        if (items_[i].tag() != Value::Tag::name) {
            // In "/A 1 stray/B 2" the stray word is a null where a key belongs; one step brings /B
            // into the key's place. A last key without a value is left out.
            ++i; // not a key: go on at the next one
            continue;
        }
        // An entry with a null value counts as missing.
        if (!items_[i + 1].isNull())
            dictionary.put(items_[i].atom(), items_[i + 1]);
        i += 2;
    }
    items_.resize(start);
    // Only now is it known whether there is a ByteRange, wherever it stood.
    decryptContents(dictionary);
    return Value{document_.makeNode(std::move(dictionary), 0)};
}

}
