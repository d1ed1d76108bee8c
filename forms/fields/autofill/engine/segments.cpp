#include "forms/fields/autofill/engine/segments.h"

#include <charconv>
#include <cmath>
#include <ios>

namespace {

constexpr std::string_view whiteSpace = " \t\n\v\f\r";
constexpr std::size_t longestText = 511;
constexpr std::size_t nestedIndentation = 4;

// Four digits a byte, of which the first two say nothing.
std::string decodeGroups(std::string_view groups)
{
    constexpr std::string_view digits = "0123456789ABCDEF";
    if (groups.size() % 4 != 0 || groups.find_first_not_of(digits) != std::string_view::npos)
        RaiseAutoFillIOFailure();
    std::string text;
    for (; !groups.empty(); groups.remove_prefix(4))
        text += static_cast<char>(digits.find(groups[2]) * 16 + digits.find(groups[3]));
    if (text.find('\n') != std::string::npos) // it could not be written again
        RaiseAutoFillIOFailure();
    return text;
}

}

void RaiseAutoFillIOFailure()
{
    throw std::ios_base::failure{"Autofill I/O failure"};
}

void AFIOSegment::countToken()
{
    if (!hasTokens())
        RaiseAutoFillIOFailure();
    --remaining_;
}

// Reading

AFInputSegment::AFInputSegment(std::string_view& input)
    : input_(&input)
{
    readNamedHeader();
}

AFInputSegment::AFInputSegment(std::string_view& input, std::size_t depth)
    : input_(&input)
    , depth_(depth)
{
}

bool AFInputSegment::isAtEnd(std::string_view input)
{
    return input.find_first_not_of(whiteSpace) == std::string_view::npos;
}

void AFInputSegment::requireName(std::string_view name) const
{
    if (name_ != name)
        RaiseAutoFillIOFailure();
}

void AFInputSegment::skipSpace()
{
    if (isAtEnd(*input_))
        RaiseAutoFillIOFailure();
    input_->remove_prefix(input_->find_first_not_of(whiteSpace));
}

std::string_view AFInputSegment::takeWord()
{
    skipSpace();
    const std::size_t length = input_->find_first_of(whiteSpace);
    if (length == std::string_view::npos)
        RaiseAutoFillIOFailure();
    const std::string_view word = input_->substr(0, length);
    input_->remove_prefix(length);
    return word;
}

template <class Number> Number AFInputSegment::takeNumber()
{
    const std::string_view word = takeWord();
    Number number{};
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
    if (error != std::errc{} || end != word.data() + word.size())
        RaiseAutoFillIOFailure();
    return number;
}

void AFInputSegment::readNamedHeader()
{
    if (takeWord() != "BEGIN")
        RaiseAutoFillIOFailure();
    name_ = takeWord();
    version_ = takeNumber<std::uint32_t>();
    remaining_ = takeNumber<std::uint32_t>();
}

AFInputSegment AFInputSegment::readNamedSegment()
{
    countToken();
    AFInputSegment nested{*input_, depth_ + 1};
    nested.readNamedHeader();
    return nested;
}

AFInputSegment AFInputSegment::readAnonymousSegment()
{
    AFInputSegment nested{*input_, depth_ + 1};
    nested.remaining_ = readUnsigned();
    return nested;
}

std::string_view AFInputSegment::readWord()
{
    countToken();
    return takeWord();
}

std::uint32_t AFInputSegment::readUnsigned()
{
    countToken();
    return takeNumber<std::uint32_t>();
}

float AFInputSegment::readFloat()
{
    countToken();
    const auto number = takeNumber<float>();
    if (!std::isfinite(number))
        RaiseAutoFillIOFailure();
    return number;
}

bool AFInputSegment::isAtText()
{
    skipSpace();
    return input_->front() == '.' || input_->front() == '#';
}

std::optional<std::string> AFInputSegment::readText()
{
    countToken();
    skipSpace();
    const char marker = input_->front();
    const std::size_t end = input_->find('\n');
    if (end == std::string_view::npos || end - 1 > longestText)
        RaiseAutoFillIOFailure();
    const std::string_view line = input_->substr(1, end - 1);
    input_->remove_prefix(end + 1);
    switch (marker) {
    case '#':
        return std::nullopt;
    case '.':
        return std::string{line};
    case 'U':
        return decodeGroups(line);
    default:
        RaiseAutoFillIOFailure();
    }
}

// Writing

AFOutputSegment::AFOutputSegment(std::string& output, std::size_t tokens, std::size_t indentation)
    : output_(&output)
    , indentation_(indentation)
{
    remaining_ = static_cast<std::uint32_t>(tokens);
}

AFOutputSegment::AFOutputSegment(std::string& output, std::string_view name, std::uint32_t version,
    std::size_t tokens, std::size_t indentation)
    : AFOutputSegment(output, tokens, 0)
{
    putNamedHeader(name, version, tokens);
    indentation_ = indentation;
}

void AFOutputSegment::put(std::string_view token)
{
    const bool isAtLineStart = output_->empty() || output_->back() == '\n';
    output_->append(isAtLineStart ? indentation_ : 1, ' ').append(token);
}

void AFOutputSegment::putNamedHeader(
    std::string_view name, std::uint32_t version, std::size_t tokens)
{
    put("BEGIN");
    put(name);
    put(std::to_string(version));
    put(std::to_string(tokens));
    endLine();
}

AFOutputSegment AFOutputSegment::openNamedSegment(std::string_view name, std::size_t tokens)
{
    countToken();
    putNamedHeader(name, 0, tokens);
    return {*output_, tokens, indentation_ + nestedIndentation};
}

AFOutputSegment AFOutputSegment::openAnonymousSegment(std::size_t tokens)
{
    writeUnsigned(tokens);
    endLine();
    return {*output_, tokens, indentation_};
}

void AFOutputSegment::writeWord(std::string_view word)
{
    countToken();
    put(word);
}

void AFOutputSegment::writeUnsigned(std::size_t number)
{
    writeWord(std::to_string(number));
}

void AFOutputSegment::writeFloat(float number)
{
    char digits[24];
    writeWord({digits,
        std::to_chars(digits, std::end(digits), number, std::chars_format::general, 6).ptr});
}

void AFOutputSegment::writeText(std::optional<std::string_view> text)
{
    writeWord(text ? "." : "#");
    if (text) {
        std::size_t length = std::min(text->size(), longestText);
        while (length > 0 && length < text->size() && ((*text)[length] & 0xC0) == 0x80)
            --length;
        output_->append(text->substr(0, length));
    }
    endLine();
}
