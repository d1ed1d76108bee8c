#pragma once

#include "forms/engine/formcalc/calc_value.h"

#include <span>
#include <string_view>

class ParserImpl;

// The arguments of a call in their order. They belong to the call: a function may change them.
using CalcArguments = std::span<CalcValue>;

// A function of the language. What it returns is the call's value, also when that is null or an
// error; an xqCalcException ends the whole script with its value, unless that is null: then the
// call is null. So `throw xqCalcException()` says that an argument is outside the function's
// domain.
using CalcFunction = CalcValue (*)(ParserImpl& engine, CalcArguments arguments);

inline constexpr std::uint8_t anyArguments = 255;

struct CalcBuiltin {
    std::string_view name; // in capitals; scripts may write it in any case
    CalcFunction function;

    // What is done before the function is called, in this order. Another number of arguments is an
    // error (FormCalcError::functionFailed).
    std::uint8_t minimum;
    std::uint8_t maximum = anyArguments;
    // So many arguments from the first on are resolved: accessors become their first value, and one
    // that is null makes the call null.
    std::uint8_t resolved = anyArguments;
    // The first error among the arguments, or else the first thrown value, ends the script.
    bool refusesErrors = true;
};

// In any case of letters; null when there is none. GET, PUT, POST and MESSAGEBOX are there when the
// engine has their host.
const CalcBuiltin* FindFormCalcBuiltin(const ParserImpl& engine, std::string_view name);
// The call with all that the builtin asks for.
CalcValue CallFormCalcBuiltin(
    ParserImpl& engine, const CalcBuiltin& builtin, CalcArguments arguments);

// For functions that take lists of values (their `resolved` is 0). Accessors and lists up to
// the first argument that isn't null are replaced by all their values; when that makes more
// arguments, they stand in the storage afterwards. False when every argument is null.
bool ExpandArgAccessors(
    ParserImpl& engine, CalcArguments& arguments, std::vector<CalcValue>& storage);

// The argument as a whole number: cut towards 0, and the lowest there is when it is out of range.
std::int32_t ToInteger(double number) noexcept;
