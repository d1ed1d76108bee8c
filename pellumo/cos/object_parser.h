#pragma once

#include "pellumo/cos/document.h"
#include "pellumo/cos/lexer.h"

#include <functional>
#include <vector>

namespace pellumo::cos {

// Makes the nodes of one object out of its text. Malformed text gives what can be read of it.
class ObjectParser {
public:
    using Decrypt = std::function<std::string(std::string)>;

    // `decrypt` is applied to every string but the value of a signature; it may be empty.
    ObjectParser(
        CosDocRecord& document, std::string_view bytes, std::size_t position, Decrypt decrypt = {});

    // The value that starts here; the position is behind it afterwards.
    Value parse() { return value(lexer_.next(), 0); }
    // The same, of a text that is no file's: the object can be released with its parts.
    CosObj parseLoose();

    Lexer& lexer() { return lexer_; }

private:
    Atom name(std::string_view text);
    Value value(const Token& token, int depth);
    Value string(std::string bytes);
    Value array(int depth);
    Value dictionary(int depth);
    void readItems(Token::Kind end, int depth);
    void decryptContents(const Dictionary& dictionary) const;

    CosDocRecord& document_;
    Lexer lexer_;
    Decrypt decrypt_;
    std::vector<Value> items_; // of all containers that are still open
};

}
