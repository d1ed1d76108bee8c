/*
 * Builds the values that scripts compute with and reads them back. A value is a tag with a
 * payload, either a number or a pointer to a shared object such as CalcText, CalcError or
 * CalcAccessor; the tag decides which cast is valid. The make functions keep tag and payload in
 * step, and the reading methods test the tag first. Texts and accessor names are counted in one
 * global total from construction to destruction.
 */
#include "forms/engine/formcalc/calc_value.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/formcalc/formcalc_error_ids.h"
#include "forms/engine/formcalc/number_conversions.h"

#include <cmath>

namespace {

// All texts and names that values hold together. A script that doubles a text in a loop ends here,
// long before the machine has no memory left.
constexpr std::size_t maxHeldText = std::size_t{1} << 27;
std::size_t heldText = 0;

// Must be matched by a subtraction of the same length when the holder dies.
void holdText(const xqString& text)
{
    // The total never exceeds the limit, so the subtraction cannot wrap, whereas adding the new
    // length first might. The limit is 134217728 units of length().
    if (text.length() > maxHeldText - heldText)
        throw xqExMemory();
    heldText += text.length();
}

struct CalcText : xqObjImpl {
    explicit CalcText(const xqString& text)
        : text(text)
    {
        // If this throws, the destructor does not run, so a text that was not counted is not
        // subtracted either.
        holdText(text);
    }
    ~CalcText() override { heldText -= text.length(); }

    // Constant, because the destructor subtracts its length and must find the one that was added.
    const xqString text;
};

// Derives from CalcText so that text() can read errors, thrown values and plain texts through the
// same cast.
struct CalcError final : CalcText {
    CalcError(const xqString& text, std::int32_t line, std::uint16_t code, std::uint16_t messageId)
        : CalcText(text)
        , line(line)
        , code(code)
        , messageId(messageId)
    {
    }

    std::int32_t line;
    std::uint16_t code;
    std::uint16_t messageId;
};

}

CalcValue CalcValue::makeNumber(double number)
{
    // Infinity and NaN become an error here, so a number made this way is finite.
    return std::isfinite(number) ? CalcValue(Tag::number, number)
                                 : makeError(FormCalcError::notCalculable);
}

CalcValue CalcValue::makeText(const xqString& text)
{
    // All empty texts copy this one value and need no allocation. It is never deleted, so it is
    // still usable while other statics are destroyed.
    static const auto* const empty = new CalcValue(Tag::text, new CalcText(xqString::getEmpty()));
    return text.isEmpty() ? *empty : CalcValue(Tag::text, new CalcText(text));
}

CalcValue CalcValue::makeTextOf(double number)
{
    // Keeps the rounded number under a text tag; text() formats it only when it is asked for.
    return {Tag::numberText, RoundToText(number)};
}

CalcValue CalcValue::makeError(const xqString& text, std::int32_t line, std::uint16_t code)
{
    // The code serves as the message id as well; the other makers of errors leave line and code at
    // 0.
    return {Tag::error, new CalcError(text, line, code, code)};
}

CalcValue CalcValue::makeError(std::uint16_t messageId)
{
    return makeError(xqMessage(messageId));
}

CalcValue CalcValue::makeError(const xqMessage& message)
{
    return {Tag::error, new CalcError(message.getText(), 0, 0, message.getId())};
}

CalcValue CalcValue::makeError(const xqExFull& exception)
{
    xqString text = exception.getMessageText();
    text.trimTrailingSpace();
    // Text that is empty after trimming would tell the user nothing, so the general failure takes
    // its place.
    return text.isEmpty()
        ? makeError(FormCalcError::functionFailed)
        : CalcValue(Tag::error, new CalcError(text, 0, 0, exception.getFirstMessageId()));
}

CalcValue CalcValue::makeThrown(const xqString& text)
{
    return {Tag::thrown, new CalcText(text)};
}

CalcValue CalcValue::makeObject(const xqObjRef& object)
{
    // A missing object becomes null; a reference to nothing that still counts as an object comes
    // from makeEmptyReference().
    return object ? CalcValue(Tag::object, object.get()) : CalcValue();
}

CalcValue CalcValue::makeEmptyReference()
{
    return {Tag::emptyReference, 0.0};
}

CalcValue CalcValue::makeVariable(std::uint32_t name)
{
    // Starts as a copy of the shared empty text, so setting the name does not touch the original.
    // The name 0 means that the value is no variable.
    CalcValue variable = makeText(xqString::getEmpty());
    variable.variable_ = name;
    return variable;
}

CalcValue CalcValue::makeAccessor(const xqString& name, std::vector<xqObjRef> objects)
{
    return {Tag::accessor, new CalcAccessor(name, std::move(objects))};
}

CalcKind CalcValue::kind() const noexcept
{
    switch (tag_) {
    case Tag::number:
        return CalcKind::number;
    case Tag::null:
        // A variable counts as one even when it holds null.
        return variable_ ? CalcKind::textVariable : CalcKind::null;
    case Tag::numberText:
    case Tag::text:
        return variable_ ? CalcKind::textVariable : CalcKind::text;
    case Tag::error:
        return CalcKind::error;
    case Tag::thrown:
        return CalcKind::thrown;
    case Tag::emptyReference:
    case Tag::object:
        return CalcKind::object;
    case Tag::accessor:
        return CalcKind::accessor;
    }
    return CalcKind::null;
}

xqString CalcValue::text() const
{
    switch (tag_) {
    case Tag::numberText:
        return FormatNumber(payload_.number);
    case Tag::text:
    case Tag::error:
    case Tag::thrown:
        return static_cast<CalcText*>(payload_.shared)->text;
    // Plain numbers, objects, accessors and null have no text here and give an empty one.
    default:
        return {};
    }
}

// What remains when a value is assigned: numbers turn into number texts, and the link to a
// variable's name is cut.
CalcValue CalcValue::stored() const
{
    if (holdsNumber())
        return makeTextOf(payload_.number);
    CalcValue value = *this;
    value.variable_ = 0;
    return value;
}

std::int32_t CalcValue::line() const noexcept
{
    return isError() ? static_cast<CalcError*>(payload_.shared)->line : 0;
}

std::uint16_t CalcValue::code() const noexcept
{
    return isError() ? static_cast<CalcError*>(payload_.shared)->code : 0;
}

std::uint16_t CalcValue::messageId() const noexcept
{
    return isError() ? static_cast<CalcError*>(payload_.shared)->messageId : 0;
}

CalcAccessor::CalcAccessor(const xqString& name, std::vector<xqObjRef> objects)
    : name(name)
    , objects(std::move(objects))
{
    // Names share the limit with texts; the destructor gives the length back.
    holdText(name);
}

CalcAccessor::~CalcAccessor()
{
    heldText -= name.length();
}

xqCalcException::xqCalcException()
    : value(CalcValue::makeError(FormCalcError::functionFailed))
{
}
