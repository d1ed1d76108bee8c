/*
 * Builds the errors that scripts see and keeps the one exception that waits to be passed to them.
 * Host code calls raiseError(), which puts the text together, has a script-side intrinsic make the
 * value and leaves it pending; the other functions copy, replace or drop it. There is a single
 * pending exception for all contexts, whereas hooks belong to one context each.
 */
#include "pellumo/script/engine.h"
#include "pellumo/support/error_messages.h"

namespace pellumo::script {
namespace {

const char* messageOf(ScriptError code)
{
    switch (code) {
    case ScriptError::outOfRange:
        return "the value is out of range";
    case ScriptError::wrongType:
        return "an argument is of the wrong type or out of range";
    case ScriptError::missingArgument:
        return "an argument is missing";
    case ScriptError::refusedArgument:
        return "the arguments cannot be used";
    case ScriptError::cannotGet:
        return "this cannot be read";
    case ScriptError::cannotSet:
        return "this cannot be set to that value";
    case ScriptError::noMemory:
        return "there is not enough memory";
    case ScriptError::notPossibleNow:
        return "this is not possible now";
    case ScriptError::notSupported:
        return "this is not supported";
    case ScriptError::notAllowed:
        return "this is not allowed";
    case ScriptError::hostError:
        return "the viewer reports an error";
    case ScriptError::deadObject:
        return "the object is gone";
    case ScriptError::failed:
        break;
    }
    return "the operation failed";
}

// A host error takes precedence over a text; with neither, nothing is added. The text "cText"
// becomes " (cText)".
std::string describe(ScriptErrorExtra extra)
{
    const std::string text = extra.hostError ? messageOfError(extra.hostError)
        : extra.text                         ? extra.text
                                             : "";
    return text.empty() ? "" : " (" + toUTF8(fromUTF8(text.c_str())) + ")";
}

// Empty if the intrinsic fails; both callers then leave what they had unchanged.
std::optional<Value> newError(ScriptContext context, const char* name, const std::string& source,
    const std::string& message, ScriptError code)
{
    return callIntrinsic(context, u"newError",
        {textValue(context, name), textValue(context, source), textValue(context, message),
            Value{context, static_cast<double>(code)}});
}

}

std::optional<Value>& pendingException()
{
    // Never freed, so that no destructor runs for the value when the process exits.
    static auto& pending = *new std::optional<Value>;
    return pending;
}

// For f on an object of class Doc this gives "Doc.f: an argument is missing (cText)". Without an
// object the work context is used. The result is false so that a host function can return the call
// directly.
bool raiseError(
    ScriptObject object, const char* name, ScriptObject, ScriptError code, ScriptErrorExtra extra)
{
    std::string source = object && object->hostClass ? object->hostClass->name : "";
    if (name)
        source.append(source.empty() ? "" : ".").append(name);
    ScriptContext context = object ? object->context : getWorkContext();
    const std::string message = (source.empty() ? "" : source + ": ") + messageOf(code);
    if (auto error = newError(context, "Error", "", message + describe(extra), code))
        pendingException().emplace(std::move(*error));
    return false;
}

void makeErrorValue(ScriptObject object, const char* source, const char* errorName,
    const char* message, ScriptValue result)
{
    if (auto error = newError(object->context, errorName, source, message, ScriptError::failed))
        result->content = std::move(error->content);
}

bool fetchPendingException(ScriptContext, ScriptValue value)
{
    // Copies without clearing, so the exception stays pending until it is discarded. A null value
    // merely asks whether there is one.
    if (pendingException() && value)
        value->content = pendingException()->content;
    return pendingException().has_value();
}

void restorePendingException(ScriptValue value)
{
    pendingException().emplace(value->context, value->content);
}

void discardPendingException(ScriptContext)
{
    pendingException().reset();
}

bool addExceptionHook(ScriptContext context, ScriptExceptionHook hook, std::int32_t, void* data)
{
    context->exceptionHooks.push_back({hook, data});
    return true;
}

void removeExceptionHook(ScriptContext context, ScriptExceptionHook hook, void* data)
{
    // Removes each entry with this pair of hook and data, however often it was added.
    std::erase(context->exceptionHooks, ScriptContextRecord::Hook{hook, data});
}

void tellExceptionHooks(ScriptContext context)
{
    for (std::size_t i = 0; i < context->exceptionHooks.size(); ++i) {
        // Copied, and reached by index, because a hook may change the list while it runs.
        const auto [routine, data] = context->exceptionHooks[i];
        routine(context, nullptr, nullptr, nullptr, data);
    }
}

}
