/*
 * Answers the yes-or-no questions of scripts and picks values for them, with 1 and 0 for true and
 * false. The functions leave conversions and the expansion of accessors to the engine and wrap
 * what comes out as a CalcValue. Tests for membership and range let the kind of the tested value
 * decide whether numbers or texts are compared. Errors travel as xqCalcException, which just the
 * lookup of an accessor's existence swallows.
 */
#include "forms/engine/formcalc/functions/functions.h"

#include "forms/engine/formcalc/functions/arguments.h"
#include "forms/engine/formcalc/number_conversions.h"

#include <algorithm>

namespace {

// One test for every choice; accessors and lists among them stand for all their values.
template <class Test>
bool anyChoice(ParserImpl& engine, std::span<const CalcValue> choices, Test isSame)
{
    // Choices are expanded one at a time and the first match ends the search, so an error in a
    // later choice goes unnoticed.
    return std::ranges::any_of(choices, [&](const CalcValue& choice) {
        return std::ranges::any_of(engine.expandValues(choice), isSame);
    });
}

// The value's kind decides how it is compared.
bool IsOneOf(ParserImpl& engine, const CalcValue& value, std::span<const CalcValue> choices)
{
    switch (value.kind()) {
    case CalcKind::number:
        return anyChoice(engine, choices,
            [&](const CalcValue& choice) { return engine.toNumber(choice) == value.number(); });
    case CalcKind::text:
    case CalcKind::textVariable:
        // The text is made once, in the capture, and not anew for each choice.
        return anyChoice(
            engine, choices, [&, text = engine.toText(value)](const CalcValue& choice) {
                return engine.toText(choice) == text;
            });
    case CalcKind::null:
        return anyChoice(engine, choices, [](const CalcValue& choice) { return choice.isNull(); });
    case CalcKind::error:
    case CalcKind::thrown:
        throw xqCalcException(value);
    default:
        throw xqCalcException();
    }
}

bool IsWithin(ParserImpl& engine, CalcArguments arguments)
{
    const auto isBetween = [](const auto& value, const auto& low, const auto& high) {
        return low <= value && value <= high;
    };
    // Both ends count as inside, so 5 lies within 1 to 5. The bounds are converted to what the
    // first argument is compared as. Separate statements make a bad value fail before a bad lower
    // bound, and that before a bad upper one.
    if (IsNumeric(arguments[0])) {
        const double number = engine.toNumber(arguments[0]);
        const double low = engine.toNumber(arguments[1]);
        return isBetween(number, low, engine.toNumber(arguments[2]));
    }
    const CalcKind kind = arguments[0].kind();
    if (kind == CalcKind::text || kind == CalcKind::textVariable) {
        const xqString text = engine.toText(arguments[0]);
        const xqString low = engine.toText(arguments[1]);
        return isBetween(text, low, engine.toText(arguments[2]));
    }
    return false;
}

// Some names stand for an object that has no value.
bool AccessorExists(ParserImpl& engine, const CalcValue& accessor)
{
    // Having values isn't required: when resolving them throws or yields none, the object itself
    // is looked for, and a second exception means that it doesn't exist.
    try {
        if (!engine.resolveValues(accessor).empty())
            return true;
    } catch (const xqCalcException&) {
    }
    try {
        return engine.resolveRefs(accessor) != nullptr;
    } catch (const xqCalcException&) {
        return false;
    }
}

}

namespace calc_functions {

CalcValue Choose(ParserImpl& engine, CalcArguments arguments)
{
    std::int64_t index = integerArgument(engine, arguments, 0);
    // The index runs on across the expanded values of the choices. With index 3 and a first choice
    // that stands for two values, 3 is beyond 2, the rest is 1, and the first value of the next
    // choice is taken. An index below 1 never reaches a value and ends at the empty text.
    for (const CalcValue& choice : arguments.subspan(1)) {
        const std::vector<CalcValue> values = engine.expandValues(choice);
        const auto count = static_cast<std::int64_t>(values.size());
        if (index >= 1 && index <= count)
            return values[static_cast<std::size_t>(index - 1)];
        index -= count;
    }
    return CalcValue::makeText(xqString::getEmpty());
}

CalcValue Exists(ParserImpl& engine, CalcArguments arguments)
{
    const CalcValue& value = arguments[0];
    if (value.isError() || value.isThrown())
        throw xqCalcException(value);
    if (!value.isAccessor())
        return CalcValue::makeNumber(value.object() != nullptr);
    if (value.accessor().name.containsChar('*'))
        throw xqCalcException();
    return CalcValue::makeNumber(AccessorExists(engine, value));
}

CalcValue HasValue(ParserImpl& engine, CalcArguments arguments)
{
    return CalcValue::makeNumber(!engine.toText(arguments[0]).trimTrailingSpace().isEmpty());
}

// An error in either branch is the result, whatever the condition.
CalcValue If(ParserImpl& engine, CalcArguments arguments)
{
    const bool isTrue = engine.toNumber(arguments[0]) != 0;
    // The numbers are thrown away; the conversion is there to raise the error.
    for (const CalcValue& branch : arguments.subspan(1))
        engine.toNumber(branch);
    if (isTrue)
        return arguments[1];
    return arguments.size() > 2 ? arguments[2] : CalcValue::makeText(xqString::getEmpty());
}

CalcValue OneOf(ParserImpl& engine, CalcArguments arguments)
{
    // An accessor is replaced by its value first, as the comparison goes by the value's kind.
    return CalcValue::makeNumber(
        IsOneOf(engine, engine.resolveAccessor(arguments[0]), arguments.subspan(1)));
}

CalcValue Throw(ParserImpl& engine, CalcArguments arguments)
{
    throw xqCalcException(CalcValue::makeThrown(textArgument(engine, arguments, 0)));
}

CalcValue Within(ParserImpl& engine, CalcArguments arguments)
{
    return CalcValue::makeNumber(IsWithin(engine, arguments));
}

}
