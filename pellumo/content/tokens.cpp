#include "pellumo/content/tokens.h"

#include <cctype>
#include <charconv>

namespace pellumo::content {
namespace {

bool isSpace(char c)
{
    return c == ' ' || c == '\n' || c == '\r' || c == '\t' || c == '\f' || c == '\0';
}

bool isDelimiter(char c)
{
    return std::string_view{"()<>[]{}/%"}.find(c) != std::string_view::npos;
}

int hexDigit(char c)
{
    int value = -1;
    std::from_chars(&c, &c + 1, value, 16);
    return value;
}

class Reader {
public:
    Reader(std::string_view content, std::size_t& position)
        : content_{content}
        , at_{position}
    {
    }

    Token read()
    {
        skipSpace();
        Token token;
        token.start = at_;
        if (at_ < content_.size())
            readInto(token);
        token.finish = at_;
        return token;
    }

private:
    char next() const { return at_ + 1 < content_.size() ? content_[at_ + 1] : '\0'; }

    void skipSpace()
    {
        for (; at_ < content_.size(); ++at_) {
            if (content_[at_] == '%')
                at_ = std::min(content_.find_first_of("\r\n", at_), content_.size() - 1);
            else if (!isSpace(content_[at_]))
                return;
        }
    }

    void readInto(Token& token)
    {
        const char first = content_[at_];
        if (first == '(')
            return readString(token);
        if (first == '<' && next() != '<')
            return readHexString(token);
        if (first == '<' || first == '>') {
            token.kind = Token::Kind::keyword;
            const std::size_t length = next() == first ? 2 : 1;
            token.text = content_.substr(at_, length);
            at_ += length;
            return;
        }
        if (first != '/' && isDelimiter(first)) {
            token.kind = Token::Kind::bracket;
            token.text = first;
            ++at_;
            return;
        }
        readWord(token);
    }

    void readWord(Token& token)
    {
        const std::size_t start = at_++;
        while (at_ < content_.size() && !isSpace(content_[at_]) && !isDelimiter(content_[at_]))
            ++at_;
        const std::string_view word = content_.substr(start, at_ - start);
        const char first = word[0];
        if (!std::isdigit(static_cast<unsigned char>(first)) && first != '-' && first != '+'
            && first != '.') {
            token.kind = Token::Kind::keyword;
            token.text = word;
            return;
        }
        const std::string_view digits = first == '+' ? word.substr(1) : word;
        std::from_chars(
            digits.data(), digits.data() + digits.size(), token.number, std::chars_format::fixed);
        token.kind = word.find('.') == word.npos ? Token::Kind::integer : Token::Kind::real;
    }

    void readHexString(Token& token)
    {
        token.kind = Token::Kind::string;
        int high = -1;
        for (++at_; at_ < content_.size() && content_[at_] != '>'; ++at_) {
            const int digit = hexDigit(content_[at_]);
            if (digit < 0)
                continue;
            if (high < 0) {
                high = digit;
            } else {
                token.text += static_cast<char>(high << 4 | digit);
                high = -1;
            }
        }
        if (high >= 0)
            token.text += static_cast<char>(high << 4);
        if (at_ < content_.size())
            ++at_;
    }

    void readString(Token& token)
    {
        token.kind = Token::Kind::string;
        int depth = 1;
        for (++at_; at_ < content_.size(); ++at_) {
            const char c = content_[at_];
            if (c == '\\') {
                readEscape(token.text);
                continue;
            }
            depth += c == '(' ? 1 : c == ')' ? -1 : 0;
            if (depth == 0) {
                ++at_;
                return;
            }
            token.text += c;
        }
    }

    // From the backslash; stops on the last character that belongs to the escape.
    void readEscape(std::string& text)
    {
        if (++at_ >= content_.size())
            return;
        const char c = content_[at_];
        constexpr std::string_view letters = "nrtbf", meanings = "\n\r\t\b\f";
        if (const auto letter = letters.find(c); letter != letters.npos) {
            text += meanings[letter];
        } else if (c >= '0' && c <= '7') {
            int code = c - '0';
            for (int digits = 1; digits < 3 && next() >= '0' && next() <= '7'; ++digits)
                code = code * 8 + content_[++at_] - '0';
            text += static_cast<char>(code);
        } else if (c == '\r') {
            if (next() == '\n')
                ++at_;
        } else if (c != '\n') {
            text += c;
        }
    }

    std::string_view content_;
    std::size_t& at_;
};

}

Token readToken(std::string_view content, std::size_t& position)
{
    return Reader{content, position}.read();
}

}
