/*
 * Declares the functions that scripts call, grouped by the source file that defines them. They
 * share one signature, so the same type of function pointer fits each of them. An argument may be
 * a plain value, an object or an accessor still to be resolved, which is why the engine is passed
 * along to turn it into a text or number. Functions read their arguments by position, so the
 * number of arguments has to be checked before the call. Input that a function refuses ends in an
 * xqCalcException.
 */
#pragma once

#include "forms/engine/formcalc/builtins.h"

// The functions of FormCalc. forms/engine/formcalc/builtins.cpp has their names and tells what is
// checked before they are called.
namespace calc_functions {

// arithmetic.cpp
CalcValue Abs(ParserImpl& engine, CalcArguments arguments);
// Null values count neither in the sum nor in the divisor, so avg(2, null, 4) is 3.
CalcValue Avg(ParserImpl& engine, CalcArguments arguments);
CalcValue Ceil(ParserImpl& engine, CalcArguments arguments);
// Counts what isn't null, numbers or not; without such values the result is 0, where Sum and Avg
// give null.
CalcValue Count(ParserImpl& engine, CalcArguments arguments);
CalcValue Floor(ParserImpl& engine, CalcArguments arguments);
CalcValue Max(ParserImpl& engine, CalcArguments arguments);
CalcValue Min(ParserImpl& engine, CalcArguments arguments);
// The result takes the sign of the dividend: mod(-7, 3) is -1, mod(7, -3) is 1.
CalcValue Mod(ParserImpl& engine, CalcArguments arguments);
CalcValue Round(ParserImpl& engine, CalcArguments arguments);
CalcValue Sum(ParserImpl& engine, CalcArguments arguments);

// dates.cpp
CalcValue Date(ParserImpl& engine, CalcArguments arguments);
CalcValue Date2Num(ParserImpl& engine, CalcArguments arguments);
CalcValue DateFmt(ParserImpl& engine, CalcArguments arguments);
CalcValue DateTimeFmt(ParserImpl& engine, CalcArguments arguments);
CalcValue IsoDate2Num(ParserImpl& engine, CalcArguments arguments);
CalcValue IsoTime2Num(ParserImpl& engine, CalcArguments arguments);
CalcValue LocalDateFmt(ParserImpl& engine, CalcArguments arguments);
CalcValue LocalTimeFmt(ParserImpl& engine, CalcArguments arguments);
CalcValue Num2Date(ParserImpl& engine, CalcArguments arguments);
CalcValue Num2GMTime(ParserImpl& engine, CalcArguments arguments);
CalcValue Num2Time(ParserImpl& engine, CalcArguments arguments);
CalcValue Time(ParserImpl& engine, CalcArguments arguments);
CalcValue Time2Num(ParserImpl& engine, CalcArguments arguments);
CalcValue TimeFmt(ParserImpl& engine, CalcArguments arguments);

// financial.cpp
CalcValue Apr(ParserImpl& engine, CalcArguments arguments);
CalcValue CTerm(ParserImpl& engine, CalcArguments arguments);
// Takes the rate per period, as Pmt and PV do, while IPmt and PPmt take a yearly one and Apr
// returns one.
CalcValue FV(ParserImpl& engine, CalcArguments arguments);
// Takes the same five arguments as PPmt: principal, yearly rate, payment, first month and number
// of months.
CalcValue IPmt(ParserImpl& engine, CalcArguments arguments);
CalcValue NPV(ParserImpl& engine, CalcArguments arguments);
CalcValue Pmt(ParserImpl& engine, CalcArguments arguments);
CalcValue PPmt(ParserImpl& engine, CalcArguments arguments);
CalcValue PV(ParserImpl& engine, CalcArguments arguments);
CalcValue Rate(ParserImpl& engine, CalcArguments arguments);
CalcValue Term(ParserImpl& engine, CalcArguments arguments);

// logical.cpp
CalcValue Choose(ParserImpl& engine, CalcArguments arguments);
// Asks whether a name can be resolved, so one whose value is null exists too. HasValue is the
// question about the content.
CalcValue Exists(ParserImpl& engine, CalcArguments arguments);
CalcValue HasValue(ParserImpl& engine, CalcArguments arguments);
// The condition counts as a number, so a text such as abc is false.
CalcValue If(ParserImpl& engine, CalcArguments arguments);
CalcValue OneOf(ParserImpl& engine, CalcArguments arguments);
CalcValue Throw(ParserImpl& engine, CalcArguments arguments);
CalcValue Within(ParserImpl& engine, CalcArguments arguments);

// evaluation.cpp, with MessageBox
CalcValue Eval(ParserImpl& engine, CalcArguments arguments);
CalcValue Ref(ParserImpl& engine, CalcArguments arguments);
CalcValue MessageBox(ParserImpl& engine, CalcArguments arguments);

// mathematical.cpp
CalcValue ACos(ParserImpl& engine, CalcArguments arguments);
CalcValue ASin(ParserImpl& engine, CalcArguments arguments);
CalcValue ATan(ParserImpl& engine, CalcArguments arguments);
CalcValue ATan2(ParserImpl& engine, CalcArguments arguments);
CalcValue Cos(ParserImpl& engine, CalcArguments arguments);
CalcValue Deg2Rad(ParserImpl& engine, CalcArguments arguments);
CalcValue Exp(ParserImpl& engine, CalcArguments arguments);
CalcValue Log(ParserImpl& engine, CalcArguments arguments);
CalcValue Pi(ParserImpl& engine, CalcArguments arguments);
CalcValue Pow(ParserImpl& engine, CalcArguments arguments);
CalcValue Rad2Deg(ParserImpl& engine, CalcArguments arguments);
CalcValue Sin(ParserImpl& engine, CalcArguments arguments);
CalcValue Sqrt(ParserImpl& engine, CalcArguments arguments);
CalcValue Tan(ParserImpl& engine, CalcArguments arguments);

// strings.cpp; Format, Parse and NumFmt: pictures.cpp; WordNum: number_words.cpp
CalcValue At(ParserImpl& engine, CalcArguments arguments);
CalcValue Concat(ParserImpl& engine, CalcArguments arguments);
CalcValue Format(ParserImpl& engine, CalcArguments arguments);
CalcValue Left(ParserImpl& engine, CalcArguments arguments);
CalcValue Len(ParserImpl& engine, CalcArguments arguments);
CalcValue Lower(ParserImpl& engine, CalcArguments arguments);
CalcValue LTrim(ParserImpl& engine, CalcArguments arguments);
CalcValue NumFmt(ParserImpl& engine, CalcArguments arguments);
CalcValue Parse(ParserImpl& engine, CalcArguments arguments);
CalcValue Replace(ParserImpl& engine, CalcArguments arguments);
CalcValue Right(ParserImpl& engine, CalcArguments arguments);
CalcValue RTrim(ParserImpl& engine, CalcArguments arguments);
CalcValue Space(ParserImpl& engine, CalcArguments arguments);
// Right-aligned in ten places without decimals unless told otherwise; a number too wide for its
// field becomes asterisks.
CalcValue Str(ParserImpl& engine, CalcArguments arguments);
// Start positions count from 1 here and in Substr, and those outside the text are moved to its
// nearest character.
CalcValue Stuff(ParserImpl& engine, CalcArguments arguments);
CalcValue Substr(ParserImpl& engine, CalcArguments arguments);
CalcValue Uuid(ParserImpl& engine, CalcArguments arguments);
CalcValue Upper(ParserImpl& engine, CalcArguments arguments);
CalcValue WordNum(ParserImpl& engine, CalcArguments arguments);

// encoding.cpp
CalcValue Encode(ParserImpl& engine, CalcArguments arguments);
// Takes the same names of encodings as Encode; entities it doesn't know are dropped.
CalcValue Decode(ParserImpl& engine, CalcArguments arguments);

// units.cpp; those of the protocol host: protocol.cpp
CalcValue UnitValue(ParserImpl& engine, CalcArguments arguments);
CalcValue UnitType(ParserImpl& engine, CalcArguments arguments);
CalcValue Get(ParserImpl& engine, CalcArguments arguments);
CalcValue Put(ParserImpl& engine, CalcArguments arguments);
// Scripts give the header last, after content type and encoding, but the host receives it right
// after the address.
CalcValue Post(ParserImpl& engine, CalcArguments arguments);

}
