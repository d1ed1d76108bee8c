#include "pellumo/script/engine.h"
#include "pellumo/script/script.h"
#include "pellumo/text/text.h"

#include <memory>

// While a script runs for an event, `event` is in its global scope. Events nest: what a script does
// can start another one.

namespace pellumo::script {
namespace {

std::vector<ScriptContext> entered; // the innermost last

ScriptContext currentContext()
{
    return entered.empty() ? nullptr : entered.back();
}

void showEvent(ScriptContext context)
{
    JSObjectRef scope = js().JSContextGetGlobalObject(context->engine);
    setProperty(context, scope, "event",
        context->events.empty() ? js().JSValueMakeUndefined(context->engine)
                                : context->events.back());
}

}

void enterContext(ScriptContext context)
{
    retain(context);
    entered.push_back(context);
}

void exitContext(ScriptContext context)
{
    if (entered.empty() || entered.back() != context)
        return;
    entered.pop_back();
    release(context);
}

ScriptContext getObjectContext(ScriptObject object)
{
    ScriptContext own = contextOf(objectOf(object));
    return own ? own : currentContext(); // what scripts make belongs to where they run
}

ScriptObject newScopeObject(ScriptContext context, std::int32_t)
{
    JSObjectRef event = newObject(context, "Event");
    js().JSValueProtect(context->engine, event);
    setPrivateData(
        event, "Event", {text::newCab(), [](HostCab cabinet) { text::destroyCab(cabinet); }});
    return handleOf(event);
}

void setContextEvent(ScriptObject event, ScriptObject target)
{
    setProperty(getObjectContext(event), objectOf(event), "target", objectOf(target));
}

void releaseScopeObject(ScriptObject event)
{
    ScriptContext context = getObjectContext(event);
    context->events.push_back(objectOf(event)); // still protected, as long as it stands there
    showEvent(context);
}

void clearPendingException()
{
    pendingException().clear();
    ScriptContext context = currentContext();
    if (!context || context->events.empty())
        return;
    js().JSValueUnprotect(context->engine, context->events.back());
    context->events.pop_back();
    showEvent(context);
}

void* getPrivateData(ScriptObject object, const char* key)
{
    return getPrivateData(objectOf(object), std::string{key});
}

void setPropertyFlag(ScriptObject object, const char* name, bool readOnly)
{
    ScriptContext context = getObjectContext(object);
    JSObjectRef target = objectOf(object);
    setProperty(context, target, name, getProperty(context, target, name), readOnly);
}

}
