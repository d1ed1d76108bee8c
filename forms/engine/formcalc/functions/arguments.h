#pragma once

#include "forms/engine/formcalc/builtins.h"
#include "forms/engine/formcalc/parser_impl.h"

// Arguments that may be left out at the end of a call.

inline std::int32_t integerArgument(
    ParserImpl& engine, CalcArguments arguments, std::size_t index, std::int32_t absent = 0)
{
    return index < arguments.size() ? ToInteger(engine.toNumber(arguments[index])) : absent;
}

inline xqString textArgument(ParserImpl& engine, CalcArguments arguments, std::size_t index,
    const xqString& absent = xqString::getEmpty())
{
    return index < arguments.size() ? engine.toText(arguments[index]) : absent;
}

// The locale that an argument names; the script's when it is left out.
inline xqLocaleFallbackList localeArgument(
    ParserImpl& engine, CalcArguments arguments, std::size_t index)
{
    return index < arguments.size() ? engine.locale().withName(engine.toText(arguments[index]))
                                    : engine.locale();
}
