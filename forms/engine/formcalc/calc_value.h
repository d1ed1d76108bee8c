#pragma once

#include "forms/engine/base/objects.h"

#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

class xqExFull;
class xqMessage;
struct CalcAccessor;

// What a value is to scripts and their hosts.
enum class CalcKind : std::uint8_t {
    error = 0,
    null = 1,
    text = 2,
    number = 3,
    textVariable = 5, // a copy of a variable: its text, or no text
    object = 6, // a reference to an object of the host, which may hold none
    accessor = 9, // a name that the host resolves when somebody needs the value
    thrown = 10,
};

// A value of FormCalc. Numbers live in the value itself; all else is shared by its copies.
//
// Variables hold texts, never numbers. The text of a number is written only when somebody looks at
// it: until then such a text is kept as the number that it would be read back as.
class CalcValue {
public:
    CalcValue() noexcept = default; // null
    // An error (FormCalcError::notCalculable) for what isn't finite.
    static CalcValue makeNumber(double number);
    static CalcValue makeText(const xqString& text);
    static CalcValue makeTextOf(double number); // what FormatNumber gives
    // Only errors of the compiler have a line and a code, which is the message's id.
    static CalcValue makeError(const xqString& text, std::int32_t line = 0, std::uint16_t code = 0);
    static CalcValue makeError(const xqMessage& message);
    static CalcValue makeError(std::uint16_t messageId);
    // With the texts of its messages, and the id of the first.
    static CalcValue makeError(const xqExFull& exception);
    static CalcValue makeThrown(const xqString& text);
    static CalcValue makeObject(const xqObjRef& object); // null without an object
    static CalcValue makeEmptyReference(); // a reference that holds no object
    // A variable with the empty text. The number stands for its name.
    static CalcValue makeVariable(std::uint32_t name);
    static CalcValue makeAccessor(const xqString& name, std::vector<xqObjRef> objects = {});

    CalcValue(const CalcValue& other) noexcept
        : tag_(other.tag_)
        , variable_(other.variable_)
        , payload_(other.payload_)
    {
        if (isShared())
            payload_.shared->addRef();
    }
    CalcValue(CalcValue&& other) noexcept
        : tag_(std::exchange(other.tag_, Tag::null))
        , variable_(std::exchange(other.variable_, 0))
        , payload_(other.payload_)
    {
    }
    CalcValue& operator=(const CalcValue& other) noexcept { return *this = CalcValue(other); }
    CalcValue& operator=(CalcValue&& other) noexcept
    {
        std::swap(tag_, other.tag_);
        std::swap(variable_, other.variable_);
        std::swap(payload_, other.payload_);
        return *this;
    }
    ~CalcValue()
    {
        if (isShared())
            payload_.shared->removeRef();
    }

    CalcKind kind() const noexcept;
    bool isNull() const noexcept { return tag_ == Tag::null && !variable_; }
    bool isError() const noexcept { return tag_ == Tag::error; }
    bool isThrown() const noexcept { return tag_ == Tag::thrown; }
    bool isAccessor() const noexcept { return tag_ == Tag::accessor; }
    bool isObject() const noexcept { return tag_ == Tag::object || tag_ == Tag::emptyReference; }
    // Null, or a variable without a text.
    bool isMissing() const noexcept { return tag_ == Tag::null; }
    // A text, or a variable with one.
    bool isText() const noexcept { return tag_ == Tag::text || tag_ == Tag::numberText; }
    // A number, or the text of one that nobody needed to write yet.
    bool holdsNumber() const noexcept { return tag_ <= Tag::numberText; }
    double number() const noexcept { return payload_.number; }

    // What texts, errors and thrown values say; no text for others.
    xqString text() const;
    // The number of the variable's name when this is a variable or a copy of one; else 0.
    std::uint32_t variable() const noexcept { return variable_; }
    // As variables and results have it: the text of a number, and a value of its own.
    CalcValue stored() const;
    // Takes the other's value, but stays the variable that it is.
    void setVariable(CalcValue value) noexcept
    {
        std::swap(tag_, value.tag_);
        std::swap(payload_, value.payload_);
    }
    // The object that is referred to; null when there is none.
    xqObjRef object() const noexcept { return tag_ == Tag::object ? payload_.shared : nullptr; }
    CalcAccessor& accessor() const noexcept;

    // Where and what errors are. The message's id is 0 when the host made the text.
    std::int32_t line() const noexcept;
    std::uint16_t code() const noexcept;
    std::uint16_t messageId() const noexcept;

private:
    friend class Machine;

    enum class Tag : std::uint8_t {
        number,
        numberText,
        null,
        emptyReference,
        text, // from here on, the payload is shared
        error,
        thrown,
        object,
        accessor,
    };
    union Payload {
        double number;
        std::uint64_t bits;
        xqObjImpl* shared;
    };

    CalcValue(Tag tag, double number) noexcept
        : tag_(tag)
        , payload_{.number = number}
    {
    }
    CalcValue(Tag tag, xqObjImpl* shared) noexcept
        : tag_(tag)
        , payload_{.shared = shared}
    {
        shared->addRef();
    }
    bool isShared() const noexcept { return tag_ >= Tag::text; }

    Tag tag_ = Tag::null;
    std::uint32_t variable_ = 0;
    Payload payload_{.number = 0};
};

static_assert(sizeof(CalcValue) == 16);

// What an accessor shares with its copies.
struct CalcAccessor final : xqObjImpl {
    CalcAccessor(const xqString& name, std::vector<xqObjRef> objects);
    ~CalcAccessor() override;

    const xqString name;
    // What "#0", "#1" and so on stand for in the name; the first may be null.
    std::vector<xqObjRef> objects;
    // What the methods have answered that a name calls, once they ran.
    std::optional<std::vector<CalcValue>> callValues;
};

inline CalcAccessor& CalcValue::accessor() const noexcept
{
    return static_cast<CalcAccessor&>(*payload_.shared);
}

// A calculation ends early with this value. Hosts report their errors with it, and with nothing
// else; it never leaves the engine.
struct xqCalcException {
    // The arguments of a function are not valid (FormCalcError::functionFailed).
    xqCalcException();
    explicit xqCalcException(const xqString& text)
        : value(CalcValue::makeError(text))
    {
    }
    explicit xqCalcException(const xqExFull& exception)
        : value(CalcValue::makeError(exception))
    {
    }
    explicit xqCalcException(CalcValue value)
        : value(std::move(value))
    {
    }

    CalcValue value;
};
