#pragma once

#include "forms/engine/base/xq_string.h"

#include <optional>
#include <span>
#include <variant>

// A setting that is given as a text. Its format is a list of alternatives, "none|%d": words, and
// "%d" for an integer, "%lf" a number, "%b" 0 or 1, "%s" any text.
class XFAOptionRecord {
public:
    XFAOptionRecord(const char* name, const char* format) // both constants
        : name_(name)
        , format_(format)
    {
    }

    // XFAError::invalidOptionValue for a text that fits no alternative. Once a value is fixed,
    // others are ignored, and another fixed one raises optionIsFixed.
    void setValue(const xqString& text, bool isFixed = false);
    void clearValue(); // it stays fixed
    void reset();

    std::string_view getName() const { return name_; }
    bool isSet() const { return match_ >= 0; }
    std::int32_t getMatchIndex() const { return match_; } // of the alternative; -1 when unset
    // XFAError::wrongOptionType for a value of another kind.
    bool getBoolean() const;
    std::int32_t getInteger() const;
    double getNumber() const; // of an integer too
    const xqString& getString() const;
    bool equals(const XFAOptionRecord& other) const { return value_ == other.value_; }

private:
    struct Word {
        std::int32_t index;
        bool operator==(const Word&) const = default;
    };
    using Value = std::variant<std::monostate, bool, std::int32_t, double, xqString, Word>;

    static std::optional<Value> parse(
        std::string_view alternative, std::int32_t index, const xqString& text);
    template <class Kind> const Kind& require() const;

    std::string_view name_;
    std::string_view format_;
    Value value_;
    std::int32_t match_ = -1;
    bool isFixed_ = false;
};

// The name may have the prefix and "_" before it; another prefix raises
// XFAError::invalidOptionPrefix and an unknown name unknownOption. The empty name resets all, and
// gives nothing in place of the option's index.
std::optional<std::size_t> SetOptionByName(std::string_view prefix,
    std::span<XFAOptionRecord* const> options, const xqString& name, const xqString& value,
    bool isFixed);
