#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The grammar of both files: segments that say how many tokens they have, where a token is a
// number, a word, a text to the end of its line, or another segment.

[[noreturn]] void RaiseAutoFillIOFailure(); // std::ios_base::failure; so does all below

class AFIOSegment {
public:
    const std::string& name() const { return name_; } // empty for an anonymous one
    std::uint32_t version() const { return version_; }
    bool hasTokens() const { return remaining_ != 0; }

protected:
    void countToken();

    std::string name_;
    std::uint32_t version_ = 0;
    std::uint32_t remaining_ = 0;
};

class AFInputSegment : public AFIOSegment {
public:
    // Reads a named header. It and its nested segments take what they read from `input`. A token
    // that the input ends in may have been cut, and fails.
    explicit AFInputSegment(std::string_view& input);

    static bool isAtEnd(std::string_view input); // but for white space
    void requireName(std::string_view name) const;
    std::size_t depth() const { return depth_; }

    AFInputSegment readNamedSegment();
    AFInputSegment readAnonymousSegment();
    std::string_view readWord();
    std::uint32_t readUnsigned();
    float readFloat(); // a finite one
    std::optional<std::string> readText();
    bool isAtText();

private:
    AFInputSegment(std::string_view& input, std::size_t depth);

    void readNamedHeader();
    void skipSpace();
    std::string_view takeWord();
    template <class Number> Number takeNumber();

    std::string_view* input_;
    std::size_t depth_ = 0;
};

class AFOutputSegment : public AFIOSegment {
public:
    // Writes a named header. It and its nested segments append to `output`.
    AFOutputSegment(std::string& output, std::string_view name, std::uint32_t version,
        std::size_t tokens, std::size_t indentation);

    AFOutputSegment openNamedSegment(std::string_view name, std::size_t tokens); // indented
    AFOutputSegment openAnonymousSegment(std::size_t tokens);
    void writeWord(std::string_view word);
    void writeUnsigned(std::size_t number);
    void writeFloat(float number);
    void writeText(std::optional<std::string_view> text); // a long one is cut between characters
    void endLine() { *output_ += '\n'; }

private:
    AFOutputSegment(std::string& output, std::size_t tokens, std::size_t indentation);

    void put(std::string_view token);
    void putNamedHeader(std::string_view name, std::uint32_t version, std::size_t tokens);

    std::string* output_;
    std::size_t indentation_;
};
