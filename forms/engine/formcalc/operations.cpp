/*
 * Carries out the operators of scripts on numbers, texts, objects and accessors. Calculating and
 * comparing resolve accessors through the engine first. Members, indexes and method calls don't
 * look up their base: they write a longer accessor name, which is resolved when its value is
 * needed. In such a name "#" and a character give a place in the list of objects that goes with
 * it, so name and list must be built together. Errors found on the way are thrown as
 * xqCalcException.
 */
#include "forms/engine/formcalc/operations.h"

#include "forms/engine/base/messages.h"
#include "forms/engine/formcalc/formcalc_error_ids.h"
#include "forms/engine/formcalc/number_conversions.h"
#include "forms/engine/formcalc/parser_impl.h"

#include <cmath>

namespace {

// The value behind an accessor; others as they are.
CalcValue resolved(ParserImpl& engine, const CalcValue& value)
{
    return value.isAccessor() ? engine.resolveAccessor(value) : value;
}

// resolveAccessor returns errors as values instead of throwing them, so whoever goes on with its
// result has to call this.
void raiseErrors(const CalcValue& value)
{
    if (value.isError() || value.isThrown())
        throw xqCalcException(value);
}

// For places that take one value only: several are an error.
CalcValue resolvedSingle(ParserImpl& engine, const CalcValue& value)
{
    CalcValue single = resolved(engine, value);
    raiseErrors(single);
    // The name decides, not what was found: with "*" even a single match is refused. An error
    // among the values has been thrown before.
    if (value.isAccessor() && value.accessor().name.containsChar('*'))
        throw xqCalcException();
    return single;
}

// The order comes from comparing texts or doubles. Not-a-number has no order, so that only ne
// holds for it.
bool holds(CalcOp op, auto order)
{
    switch (op) {
    case CalcOp::eq:
        return order == 0;
    case CalcOp::ne:
        return order != 0;
    case CalcOp::gt:
        return order > 0;
    case CalcOp::ge:
        return order >= 0;
    case CalcOp::lt:
        return order < 0;
    default:
        return order <= 0;
    }
}

}

CalcValue CalculateFormCalc(
    ParserImpl& engine, CalcOp op, const CalcValue& left, const CalcValue& right)
{
    // Behind an accessor with "*" the first value counts here, while comparisons refuse it.
    const CalcValue a = resolved(engine, left);
    const CalcValue b = resolved(engine, right);
    // This has to come before the conversion, as a number no longer shows that there was no value.
    if (a.isMissing() && b.isMissing())
        return {};
    const double x = engine.toNumber(a);
    const double y = engine.toNumber(b);
    double result = 0;
    switch (op) {
    case CalcOp::add:
        result = x + y;
        break;
    case CalcOp::sub:
        result = x - y;
        break;
    case CalcOp::mul:
        result = x * y;
        break;
    case CalcOp::div:
        result = x / y;
        break;
    // Both sides are resolved by now: and_ and or_ don't skip the right one.
    case CalcOp::and_:
        result = x != 0 && y != 0;
        break;
    default:
        result = x != 0 || y != 0;
    }
    CalcValue value = CalcValue::makeNumber(result);
    // An error that makeNumber gives for the result ends the script here.
    raiseErrors(value);
    return value;
}

bool CompareFormCalc(ParserImpl& engine, CalcOp op, const CalcValue& left, const CalcValue& right)
{
    const CalcValue a = resolvedSingle(engine, left);
    const CalcValue b = resolvedSingle(engine, right);
    // Two objects are equal only when they are the same one, whatever their values; the other
    // operators compare the values.
    if (a.isObject() && b.isObject() && (op == CalcOp::eq || op == CalcOp::ne))
        return (a.object() == b.object()) == (op == CalcOp::eq);
    const CalcValue valueA = engine.objectValue(a);
    const CalcValue valueB = engine.objectValue(b);
    // "10" and "9" are compared as numbers, but "10" and "9a" as texts, so that "10" is less than
    // "9a".
    if (valueA.isText() && valueB.isText() && !(IsNumeric(valueA) && IsNumeric(valueB)))
        return holds(op, valueA.text().compare(valueB.text()));

    // With references compared, an object whose value is null isn't null itself. Otherwise the
    // value behind it decides.
    const auto isNull = [&engine](const CalcValue& value, const CalcValue& behind) {
        return engine.comparesReferences() ? value.isNull()
                                           : engine.kindOf(behind) == CalcKind::null;
    };
    const bool isNullA = isNull(a, valueA);
    const bool isNullB = isNull(b, valueB);
    const double x = engine.toNumber(valueA);
    const double y = engine.toNumber(valueB);
    if (!isNullA && !isNullB)
        return holds(op, x <=> y);
    // Null equals only null: against 0, ne is true and eq, ge and le are false. Two nulls make eq,
    // ge and le true, but never gt or lt.
    return op == CalcOp::ne ? isNullA != isNullB
                            : op != CalcOp::gt && op != CalcOp::lt && isNullA && isNullB;
}

// Signs in front of what isn't below 0 make a text, so that "[+1]" and "[-1]" count from here.
CalcValue ApplyUnaryFormCalc(ParserImpl& engine, CalcOp op, const CalcValue& value)
{
    const double number = engine.toNumber(value);
    if (op == CalcOp::not_)
        return CalcValue::makeNumber(number == 0);
    const bool isNegation = op == CalcOp::neg;
    // Written this way round, so that not-a-number stays a number, too.
    if (!(number >= 0))
        return CalcValue::makeNumber(isNegation ? -number : number);
    // Negating 5 gives a text of -5. 1e-12 would be written as 0, so it goes on to the last step
    // and gives "-0"; plus makes "+5" of 5.
    if (isNegation && RoundToText(number) != 0)
        return CalcValue::makeTextOf(-number);
    // A 0 may have a sign of its own.
    return CalcValue::makeText(
        ConcatStrings(isNegation ? "-"_xq : "+"_xq, FormatFixedText(std::fabs(number))));
}

namespace {

xqString baseName(ParserImpl& engine, const CalcValue& base)
{
    raiseErrors(base);
    if (base.isAccessor())
        return base.accessor().name;
    // An object has no name to build on, so its place in the list stands for it: baseObjects puts
    // it first.
    return base.isObject() ? "#0"_xq : engine.nameOf(base);
}

// At least one.
std::vector<xqObjRef> baseObjects(const CalcValue& base)
{
    if (base.isAccessor() && !base.accessor().objects.empty())
        return base.accessor().objects;
    // The entry stays even when there is no object, so that place 0 belongs to the base and
    // arguments come after it.
    return {base.object()};
}

xqString indexText(ParserImpl& engine, const CalcValue& index)
{
    CalcValue value = resolved(engine, index);
    if (value.isObject())
        value = engine.objectValue(value);
    raiseErrors(value);
    if (value.isMissing())
        return xqString::getZero();
    // The text is cut and not converted, because a number would lose the sign in front: "+1.5"
    // gives "+1".
    if (value.isText() && IsNumeric(value)) {
        const xqString text = value.text();
        return text.substring(0, text.findChar('.').value_or(text.length()));
    }
    // Rounds towards 0: 2.9 gives "2" and -1.7 gives "-1".
    return FormatNumber(std::trunc(engine.toNumber(value)));
}

// An argument of a method as it stands in an accessor's name.
xqString writeArgument(ParserImpl& engine, const CalcValue& argument)
{
    // It has no quotes, which tells it from a text with the same characters.
    if (argument.isNull())
        return "%null%"_xq;
    xqString text = "\""_xq;
    // Quotes inside are doubled, so that they don't end the argument: a"b is written as "a""b".
    text.append(DoubleQuotes(engine.toText(argument)));
    return text.append("\"");
}

}

CalcValue MakeMember(ParserImpl& engine, const CalcValue& base, const xqString& member)
{
    return CalcValue::makeAccessor(
        ConcatStrings(baseName(engine, base), member), baseObjects(base));
}

CalcValue MakeIndexed(ParserImpl& engine, const CalcValue& base, const CalcValue& index)
{
    xqString suffix = "["_xq;
    suffix.append(indexText(engine, index)).append("]");
    return MakeMember(engine, base, suffix);
}

CalcValue MakeMethodCall(
    ParserImpl& engine, std::span<const CalcValue> values, const xqString& member)
{
    xqString name = ConcatStrings(baseName(engine, values[0]), member);
    name.append("(");
    std::vector<xqObjRef> objects = baseObjects(values[0]);
    for (std::size_t i = 1; i < values.size(); ++i) {
        CalcValue argument = values[i];
        xqObjRef named;
        if (argument.isAccessor()) {
            // resolveValues keeps the results of calls, but resolveRefs asks the host each time.
            // An argument that ends with a call is therefore not passed to it, or the call would
            // be made again.
            const auto found = engine.resolveValues(argument);
            for (const CalcValue& value : found)
                raiseErrors(value);
            // The host gets the object, too: some methods ask for it, and not for its value.
            if (!found.empty() && !argument.accessor().name.view().ends_with(')'))
                named = engine.resolveRefs(argument);
            // Further values are dropped, though an error in one of them has ended the script
            // already.
            argument = found.empty() ? CalcValue() : found.front();
        }
        raiseErrors(argument);
        if (i > 1)
            name.append(",");
        if (argument.isObject()) {
            // The object's place among all, as one character from "0" on.
            if (objects.size() > '~' - '0')
                throw xqCalcException();
            // After a single base object, the first argument is "#1". Place 10 is written as ":"
            // and the last possible one, 78, as "~".
            name.append("#").appendChar(static_cast<char>('0' + objects.size()));
        } else {
            name.append(writeArgument(engine, argument));
        }
        // Each argument adds an entry, with or without an object, so the size of the list is the
        // place of the next one.
        objects.push_back(argument.isObject() ? argument.object() : named);
    }
    name.append(")");
    return CalcValue::makeAccessor(name, std::move(objects));
}

CalcValue MakeAssignable(ParserImpl& engine, const CalcValue& value)
{
    // Only accessors are resolved. An object stays one, and AssignFormCalc decides whether it or
    // its value is taken.
    const CalcValue assignable = resolved(engine, value);
    raiseErrors(assignable);
    return assignable.stored();
}

void AssignFormCalc(ParserImpl& engine, CalcValue& target, const CalcValue& value)
{
    if (target.isAccessor()) {
        // What an accessor stands for gets a value, not a reference to an object.
        engine.assignAccessor(target, value.isObject() ? engine.objectValue(value) : value);
    } else if (!target.isObject()) {
        target.setVariable(value);
    } else if (value.isObject()) {
        // The variable now points to the other object, and the old one isn't changed. A reference
        // to nothing becomes an empty text.
        target.setVariable(value.object() ? value : CalcValue::makeText(xqString::getEmpty()));
    } else if (target.object()) {
        // A plain value goes into the object, and the variable still points to it.
        engine.setObjectValue(target, value);
    } else {
        throw xqCalcException(
            CalcValue::makeError(xqMessage(FormCalcError::notAnObject, engine.nameOf(target))));
    }
}
