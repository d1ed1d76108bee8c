/*
 * Runs script text and engine functions, and sorts out how such a call ended. A Run spans one
 * call: it counts the depth and holds the watch over the limit from its making to its end.
 * finish() turns the engine's result into a value, a pending exception or a C++ exception that
 * goes on.
 */
#include "pellumo/script/engine.h"
#include "pellumo/script/limits.h"

namespace pellumo::script {
namespace {

int runDepth = 0;
// What left a native member and is to go on behind the engine.
std::exception_ptr passingException;

}

Run::Run(ScriptContext context)
    : context_(context)
{
    ++runDepth;
    // A run that begins when the limit is already passed marks its context, and finish() then
    // reports the stop.
    if (!beginWatch(context->document) && isOverLimit())
        context->isStopped = true;
}

Run::~Run()
{
    --runDepth;
    endWatch();
}

int Run::depth()
{
    return runDepth;
}

std::optional<Value> Run::finish(JSValueRef result)
{
    // This comes first, as a script may have caught the error and returned a value. The pointer is
    // emptied before the throw, or the next run would throw it again.
    if (passingException)
        std::rethrow_exception(std::exchange(passingException, nullptr));
    if (isOverLimit())
        context_->isStopped = true;
    // A stop outweighs both a result and a script's own exception.
    if (context_->isStopped)
        pendingException().emplace(context_, u"scripts are stopped");
    else if (exception_)
        pendingException().emplace(fromEngine(context_, exception_));
    else if (result)
        return fromEngine(context_, result);
    // An engine that gives neither result nor exception also ends here, with nothing pending.
    return std::nullopt;
}

void passBehindEngine(std::exception_ptr exception)
{
    passingException = std::move(exception);
}

std::optional<Value> evaluate(
    ScriptContext context, std::u16string_view script, ScriptObject thisObject, int firstLine)
{
    return attempt(context, [&](JSContextRef engine, JSValueRef* exception) {
        return js().JSEvaluateScript(engine, EngineString{script},
            thisObject ? thisObject->engine : nullptr, nullptr, firstLine, exception);
    });
}

std::optional<Value> callIntrinsic(
    ScriptContext context, std::u16string_view name, std::initializer_list<Value> arguments)
{
    return attempt(context, [&](JSContextRef engine, JSValueRef* exception) {
        const EngineValues values{engine, arguments};
        // The name must be that of a function among the intrinsics, since the value is called
        // without a check.
        const JSValueRef function
            = js().JSObjectGetProperty(engine, context->intrinsics, EngineString{name}, nullptr);
        return js().JSObjectCallAsFunction(engine, const_cast<JSObjectRef>(function), nullptr,
            values.list().size(), values.list().data(), exception);
    });
}

}
