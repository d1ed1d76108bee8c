/*
 * Implements the functions that hand work back to the engine or its host: a text is run as a
 * script, a value becomes a reference, and a message is shown.
 */
#include "forms/engine/formcalc/functions/functions.h"

#include "forms/engine/formcalc/functions/arguments.h"

namespace calc_functions {

CalcValue Eval(ParserImpl& engine, CalcArguments arguments)
{
    const xqString script = engine.toText(arguments[0]);
    if (script.isEmpty())
        throw xqCalcException();
    return engine.evaluate(script);
}

// The object itself rather than its value; other values are copied as texts.
CalcValue Ref(ParserImpl& engine, CalcArguments arguments)
{
    const CalcValue& value = arguments[0];
    // An object is returned as it is, while an accessor is first resolved to the object it names.
    if (value.isObject())
        return value;
    if (value.isAccessor())
        return CalcValue::makeObject(engine.resolveRefs(value));
    return value.isNull() ? CalcValue::makeEmptyReference()
                          : CalcValue::makeText(engine.toText(value));
}

CalcValue MessageBox(ParserImpl& engine, CalcArguments arguments)
{
    const std::int32_t type = integerArgument(engine, arguments, 0);
    const xqString message = engine.toText(arguments[1]);
    const xqString title = textArgument(engine, arguments, 2);
    const auto shownType = static_cast<std::uint32_t>(type < 0 || type > 5 ? 0 : type);
    MessageBoxHostIF* host = engine.messageBoxHost; // there may be none any more
    const std::uint32_t answer = host ? host->show(shownType, message, title) : 0;
    // The script may have been cancelled while the message was open; without this question its
    // next statement would still run.
    engine.checkCancelled();
    return CalcValue::makeNumber(answer);
}

}
