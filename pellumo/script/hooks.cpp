/*
 * Lets native hooks answer for the properties of a script object, and runs scripts with such an
 * object as their scope. The first hook of a context hands `has`, `get` and `set` to the engine
 * side, and the first hook of an object connects that object; later ones only change a slot. A
 * script's access then comes back through one of the three, which asks the resolve hook first and
 * then an accessor or the general hook. `evaluateInScope` goes the other way: it puts a prologue
 * before the script that hands its declarations to the scope.
 */
#include "pellumo/script/engine.h"

// The engine has no hooks of this kind. An object that has any gets a proxy before its prototype,
// which asks the three members here for the names that nobody else knows: see intrinsics.js.

namespace pellumo::script {
namespace {

Value valueOf(ScriptObject object)
{
    return Value{object->context, HeldObject{object}};
}

Value argument(ScriptObject arguments, unsigned index)
{
    ScriptContext context = arguments->context;
    // An index beyond the end gives undefined.
    return fromEngine(context,
        js().JSObjectGetPropertyAtIndex(context->engine, arguments->engine, index, nullptr));
}

// One access of a script. Its first argument is the name.
struct Access {
    Access(ScriptObject object, ScriptObject arguments)
        : name(toUTF8(unitsOf(argument(arguments, 0))))
    {
        // The hooks would take such a name for a shorter one.
        if (name.find('\0') != std::string::npos)
            return;
        // A copy, so a resolve hook that changes the object's hooks does not affect the access
        // under way. For a name with a null character it stays empty, and no hook is called.
        hooks = object->hooks;
        isResolved = hooks.resolve && hooks.resolve(object, name.c_str(), &accessors);
    }

    std::string name;
    ObjectHooks hooks;
    ScriptAccessors accessors;
    bool isResolved = false;
};

bool has(ScriptObject object, const char*, ScriptObject arguments, ScriptValue result)
{
    setBoolResult(result, Access{object, arguments}.isResolved);
    return !pendingException();
}

// The second argument is the answer when no hook has one.
bool get(ScriptObject object, const char*, ScriptObject arguments, ScriptValue result)
{
    const Access access{object, arguments};
    // An accessor that the resolve hook supplied for this name goes before the object's general
    // hook.
    const ScriptGetter getter = access.accessors.get ? access.accessors.get : access.hooks.get;
    if (!pendingException() && getter && getter(object, access.name.c_str(), result))
        return true;
    // Reached when there is no getter, or the getter declined. If an exception is pending, the
    // return below still reports failure.
    result->content = argument(arguments, 1).content;
    return !pendingException();
}

// Answers whether the name is the hooks' business.
bool set(ScriptObject object, const char*, ScriptObject arguments, ScriptValue result)
{
    const Access access{object, arguments};
    const ScriptSetter setter = access.accessors.set ? access.accessors.set : access.hooks.set;
    Value value = argument(arguments, 1);
    const bool isTaken
        = !pendingException() && setter && setter(object, access.name.c_str(), &value);
    // A name that was resolved counts as the hooks' even if no setter took the value.
    setBoolResult(result, isTaken || access.isResolved);
    return isTaken || !pendingException();
}

void installHooks(ScriptContext context)
{
    const auto native = [&](const char* name, ScriptMethod method) {
        return valueOf(newNativeFunction(
            context, {NativeMember::method, name, reinterpret_cast<TableRoutine>(method)}));
    };
    callIntrinsic(
        context, u"connectHooks", {native("has", has), native("get", get), native("set", set)});
}

template <class Hook> void setHook(ScriptObject object, Hook ObjectHooks::*slot, Hook hook)
{
    // A null hook only empties its slot. The object remains hooked, and `execute` goes on running
    // its scripts through `evaluateInScope`.
    object->hooks.*slot = hook;
    if (!hook || std::exchange(object->isHooked, true))
        return;
    // `connectHooks` must have the three functions before the first object is hooked, hence this
    // order.
    if (!std::exchange(object->context->hasHooks, true))
        installHooks(object->context);
    callIntrinsic(object->context, u"hook", {valueOf(object)});
}

// A scope of its own in which nothing ever runs: declarations take effect before the first
// statement, which throws.
std::u16string listDeclarations(std::u16string_view script)
{
    static const JSGlobalContextRef scratch
        = js().JSGlobalContextCreateInGroup(engineGroup(), nullptr);
    // Indirect `eval` makes variables and functions deletable properties of the global object, so
    // each call can list them and leave the scope empty for the next. `Reflect` and `eval` are
    // passed in because the first `takeAll` deletes them too. "throw 0;" also keeps a "use strict"
    // from being a directive, which would make the declarations local. A script that does not
    // compile gives no names.
    static const JSObjectRef list = [] {
        const JSValueRef function = js().JSEvaluateScript(scratch, EngineString{uR"(
            (({ deleteProperty, ownKeys }, scope, run) => {
                const takeAll = () => ownKeys(scope).filter(name => deleteProperty(scope, name));
                takeAll();
                return text => {
                    try {
                        run("throw 0;" + text);
                    } catch {}
                    return takeAll().join(" ");
                };
            })(Reflect, globalThis, eval))"},
            nullptr, nullptr, 1, nullptr);
        // The collector does not look into static variables, so the function has to be protected.
        js().JSValueProtect(scratch, function);
        return const_cast<JSObjectRef>(function);
    }();
    const JSValueRef text = js().JSValueMakeString(scratch, EngineString{script});
    const JSValueRef names = js().JSObjectCallAsFunction(scratch, list, nullptr, 1, &text, nullptr);
    return names ? EngineString{js().JSValueToStringCopy(scratch, names, nullptr)}.units() : u"";
}

// What hands the variables and functions that the script declares to its scope.
const std::u16string& prologueOf(ScriptContext context, std::u16string_view script)
{
    // Kept by the script's text, so each text is analysed once per context.
    const auto [known, isNew] = context->prologues.try_emplace(std::u16string{script});
    if (!isNew)
        return known->second;
    std::u16string accessors;
    const std::u16string names = listDeclarations(script);
    for (std::size_t start = 0, end; start < names.size(); start = end + 1) {
        end = std::min(names.find(u' ', start), names.size());
        const std::u16string name = names.substr(start, end - start);
        // For "a" this adds "get a(){return a},set a($a){a=$a},". The parameter has another name
        // so that the assignment reaches the script's variable.
        accessors += u"get " + name + u"(){return " + name + u"},set " + name + u"($" + name + u"){"
            + name + u"=$" + name + u"},";
    }
    // No line break is added, so the script's lines keep their numbers.
    return known->second = u"arguments[2]({" + accessors + u"});";
}

EngineString keyOf(ScriptObject object)
{
    // The address in decimal, so the same object gives the same key when it is kept and when it is
    // let go.
    return EngineString{fromUTF8(std::to_string(reinterpret_cast<std::uintptr_t>(object)).c_str())};
}

}

std::optional<Value> evaluateInScope(ScriptObject scope, std::u16string_view script)
{
    ScriptContext context = scope->context;
    const Run run{context}; // the text is compiled under the limits too
    std::u16string text;
    // Without either word there is nothing to hand over. A chance match, as in "variable", only
    // costs an empty prologue.
    if (script.find(u"var") != script.npos || script.find(u"function") != script.npos)
        text = prologueOf(context, script);
    // Set by `setObjectIdentity`; without it the scope stands for itself.
    const JSValueRef identity = js().JSObjectGetPrivateProperty(
        context->engine, scope->engine, EngineString{u"identity"});
    return callIntrinsic(context, u"runInScope",
        {valueOf(scope), identity ? fromEngine(context, identity) : valueOf(scope),
            Value{context, std::move(text.append(script))}});
}

void setResolveHook(ScriptObject object, ScriptResolveHook hook)
{
    setHook(object, &ObjectHooks::resolve, hook);
}

void setGetHook(ScriptObject object, ScriptGetter hook)
{
    setHook(object, &ObjectHooks::get, hook);
}

void setSetHook(ScriptObject object, ScriptSetter hook)
{
    setHook(object, &ObjectHooks::set, hook);
}

void setObjectIdentity(ScriptObject scope, ScriptObject identity)
{
    js().JSObjectSetPrivateProperty(
        scope->context->engine, scope->engine, EngineString{u"identity"}, identity->engine);
}

void keepObject(ScriptObject keeper, ScriptObject object, bool keeps)
{
    const JSContextRef engine = keeper->context->engine;
    // Not counted: an object kept twice is let go by one call with `keeps` false.
    if (keeps)
        js().JSObjectSetPrivateProperty(engine, keeper->engine, keyOf(object), object->engine);
    else
        js().JSObjectDeletePrivateProperty(engine, keeper->engine, keyOf(object));
}

}
