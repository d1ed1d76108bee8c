/*
 * Lets scripts fetch and send data through the engine's protocol host. Each function turns its
 * arguments into texts first and then passes a small request to one helper, which calls the host
 * and makes its answer a text. So an argument that can't be converted fails before anything is
 * sent.
 */
#include "forms/engine/formcalc/functions/functions.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/formcalc/functions/arguments.h"

// Scripts know these functions only while the engine has a protocol host. But what they declared
// then may still run when it has none any more.

namespace {

// The host's answer as text.
template <class Request> CalcValue answerTo(ParserImpl& engine, Request request)
{
    if (!engine.protocolHost)
        return CalcValue::makeText(xqString::getEmpty());
    try {
        const CalcValue answer = request(*engine.protocolHost);
        // The request may have taken long, so a cancellation is looked for before the answer is
        // used.
        engine.checkCancelled();
        return CalcValue::makeText(engine.toText(answer));
    } catch (xqExFull& exception) {
        // Scripts see a failure of the host as an error like those of the other functions.
        throw xqCalcException(exception);
    }
}

}

namespace calc_functions {

CalcValue Get(ParserImpl& engine, CalcArguments arguments)
{
    const xqString url = engine.toText(arguments[0]);
    return answerTo(engine, [&](ProtocolHostIF& host) { return host.get(url); });
}

CalcValue Put(ParserImpl& engine, CalcArguments arguments)
{
    const xqString url = engine.toText(arguments[0]);
    const xqString data = engine.toText(arguments[1]);
    const xqString encoding = textArgument(engine, arguments, 2, "UTF-8"_xq);
    return answerTo(engine, [&](ProtocolHostIF& host) { return host.put(url, data, encoding); });
}

CalcValue Post(ParserImpl& engine, CalcArguments arguments)
{
    const xqString url = engine.toText(arguments[0]);
    const xqString data = engine.toText(arguments[1]);
    const xqString contentType = textArgument(engine, arguments, 2, "application/octet-stream"_xq);
    const xqString encoding = textArgument(engine, arguments, 3, "UTF-8"_xq);
    const xqString header = textArgument(engine, arguments, 4);
    // The host takes the header second, although scripts give it last.
    return answerTo(engine,
        [&](ProtocolHostIF& host) { return host.post(url, header, data, contentType, encoding); });
}

}
