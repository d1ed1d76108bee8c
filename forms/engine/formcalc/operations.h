#pragma once

#include "forms/engine/formcalc/code.h"

// What the operators of the language do with values of any kind. Errors end the script.

// add to div, and_ and or_.
CalcValue CalculateFormCalc(
    ParserImpl& engine, CalcOp op, const CalcValue& left, const CalcValue& right);
// eq to le.
bool CompareFormCalc(ParserImpl& engine, CalcOp op, const CalcValue& left, const CalcValue& right);
// neg, plus and not_.
CalcValue ApplyUnaryFormCalc(ParserImpl& engine, CalcOp op, const CalcValue& value);

// The base's child, by "." and its name.
CalcValue MakeMember(ParserImpl& engine, const CalcValue& base, const xqString& member);
CalcValue MakeIndexed(ParserImpl& engine, const CalcValue& base, const CalcValue& index);
// The first value is the base, the others are the arguments.
CalcValue MakeMethodCall(
    ParserImpl& engine, std::span<const CalcValue> values, const xqString& member);

// The value as variables hold it: without accessors, and a text in place of a number.
CalcValue MakeAssignable(ParserImpl& engine, const CalcValue& value);
// Into a variable, or to the form when the target stands for something there. The value must be
// assignable.
void AssignFormCalc(ParserImpl& engine, CalcValue& target, const CalcValue& value);
