/*
 * Collects the names of the functions and variables that a script declares outside any braces,
 * without parsing it fully. Tokens cuts the text into pieces and tracks open braces, and the scan
 * picks the word after each fitting `function` or `var`. The tokens are views into the library's
 * text, which must stay unchanged meanwhile.
 */
#include "forms/document/xfa_scripts/javascript/script_objects.h"

#include <algorithm>
#include <vector>

namespace {

// Bytes from 0x80 up belong to UTF-8 sequences, so names with accented letters stay in one piece.
bool isWordByte(char byte)
{
    const auto value = static_cast<unsigned char>(byte);
    return value >= 0x80 || std::isalnum(value) || byte == '_' || byte == '$';
}

// Cuts a script into words, literals and single marks.
class Tokens {
public:
    explicit Tokens(std::string_view text)
        : text_(text)
    {
    }

    // Empty at the end.
    std::string_view next()
    {
        // Kept before the new token is cut, because skipToken() needs it to tell a division from a
        // regular expression.
        previous_ = current_;
        skipSpaceAndComments();
        const std::size_t start = position_;
        if (position_ < text_.size())
            skipToken();
        return current_ = text_.substr(start, position_ - start);
    }

    std::size_t depth() const { return opened_.size(); }
    // Whether the last token is no part of what came before it.
    bool beginsStatement() const
    {
        return previous_.empty() || previous_ == ";" || previous_ == "}" || previous_ == "async"
            || (followsLineBreak_ && endsValue(previous_));
    }

private:
    // Decides what a slash means: after `a` or `)` it divides, after `return` or `=` it opens a
    // regular expression. Longer tokens such as strings and `++` count as values.
    static bool endsValue(std::string_view token)
    {
        constexpr std::string_view beforeValues[] = {"return", "typeof", "case", "in", "of", "new",
            "delete", "void", "throw", "instanceof", "do", "else"};
        if (token.empty() || std::ranges::count(beforeValues, token))
            return false;
        return token.size() > 1 || isWordByte(token[0]) || token == ")" || token == "]";
    }

    void skipPast(std::string_view end)
    {
        const std::size_t found = text_.find(end, position_ + 2);
        position_ = found == text_.npos ? text_.size() : found + end.size();
    }

    void skipSpaceAndComments()
    {
        const std::size_t start = position_;
        while (position_ < text_.size()) {
            const std::string_view rest = text_.substr(position_);
            if (rest.starts_with("/*"))
                skipPast("*/");
            else if (rest.starts_with("//"))
                position_ = std::min(text_.find_first_of("\r\n", position_), text_.size());
            else if (rest.starts_with("\u00A0"))
                position_ += 2;
            else if (std::isspace(static_cast<unsigned char>(rest[0])))
                ++position_;
            else
                break;
        }
        // Line breaks inside block comments count as well.
        followsLineBreak_
            = text_.substr(start, position_ - start).find_first_of("\r\n") != text_.npos;
    }

    // To the mark that ends it. A template also pauses where an expression begins.
    void skipLiteral(char end)
    {
        // Within brackets a slash doesn't end a regular expression: `/[/]/` is one literal.
        for (bool isInClass = false; position_ < text_.size();) {
            const char byte = text_[position_++];
            if (byte == '\\')
                position_
                    = std::min(position_ + (text_.substr(position_).starts_with("\r\n") ? 2 : 1),
                        text_.size());
            else if (end == '/' && (byte == '[' || byte == ']'))
                isInClass = byte == '[';
            else if ((byte == end && !isInClass) || (byte == '\n' && end != '`'))
                return;
            else if (end == '`' && text_.substr(position_ - 1).starts_with("${")) {
                // The dollar sign has been read already, so this steps over the brace. The
                // backtick put on the stack tells skipToken() to resume the template at the
                // matching `}`.
                ++position_;
                return opened_.push_back('`');
            }
        }
    }

    void skipToken()
    {
        const char byte = text_[position_++];
        if (isWordByte(byte)) {
            // A no-break space is made of bytes that pass as word bytes, so it needs its own check
            // to end a word.
            while (position_ < text_.size() && isWordByte(text_[position_])
                && !text_.substr(position_).starts_with("\u00A0"))
                ++position_;
        } else if (byte == '"' || byte == '\'' || byte == '`'
            || (byte == '/' && !endsValue(previous_)))
            skipLiteral(byte);
        else if (byte == '{')
            opened_.push_back(byte);
        else if (byte == '}' && !opened_.empty()) {
            // A brace that closes a template's expression continues the literal within the same
            // token, up to the next expression or the closing backtick.
            const char opening = opened_.back();
            opened_.pop_back();
            if (opening == '`')
                skipLiteral(opening);
        } else if ((byte == '+' || byte == '-') && text_.substr(position_).starts_with(byte))
            ++position_;
    }

    std::string_view text_;
    std::size_t position_ = 0;
    std::string_view previous_, current_;
    bool followsLineBreak_ = false;
    std::vector<char> opened_; // braces, and the expressions of templates
};

}

void ScanXFAScriptDeclarations(XFAScriptLibrary& library)
{
    Tokens tokens(library.text.view());
    std::string_view before;
    for (std::string_view token; !(token = tokens.next()).empty(); before = token) {
        const bool isFunction = token == "function" && tokens.beginsStatement();
        // Skips names inside braces, and property names such as `a.var`. Parentheses don't add
        // depth, so the variable of a top-level `for (var i` is included.
        if (tokens.depth() > 0 || before == "." || (!isFunction && token != "var"))
            continue;
        token = tokens.next();
        // For a function without a name the next token is "(", which is no word, so nothing is
        // recorded.
        if (!token.empty() && isWordByte(token[0]))
            (isFunction ? library.functions : library.variables).emplace(token);
    }
}
