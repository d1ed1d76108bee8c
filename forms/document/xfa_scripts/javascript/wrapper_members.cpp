/*
 * Connects the script engine to XFA objects: hooks on a wrapper look up names, convert values both
 * ways and hand over to the objects' own members. A resolve hook finds accessors for a name, while
 * get and set hooks serve names that have none. Library variables go before XFA properties, and
 * nodes found by name come last. RaisingEngineErrors turns the C++ exceptions of the members it
 * runs into script errors. The chain of XFARunningScope objects is shared state that lets lookups
 * go on after a running script has removed its node.
 */
#include "forms/document/xfa_scripts/javascript/wrapper_members.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/typed_values.h"
#include "forms/document/xfa_scripts/javascript/script_objects.h"
#include "forms/document/xfa_scripts/javascript/wrappers.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/undo/value_steps.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/dom/som/resolver.h"

#include <algorithm>

namespace {

// Bounds the nesting of CallXFAScriptMethod: 99 calls may be under way at once, and the 100th
// fails.
constexpr int deepestCall = 100;
constexpr std::int32_t mostArguments = 65536;

// Legacy access is quiet and accepts a leading dollar on the app model; strict access does
// neither.
enum class Mode : bool { strict, legacy };

// What a wrapper stands for. Scripts may have it forgotten while it is at work.
struct Target {
    explicit Target(ScriptObject wrapper)
        : object(GetWrappedObject(wrapper))
        , appModel(GetWrappedAppModel(wrapper))
    {
    }

    explicit Target(XFANodeImpl& node)
        : object(&node)
        , appModel(node.getAppModel())
    {
    }

    XFAObject object;
    XFAAppModel appModel;
};

// An object that is no node has no model to leave, so it gives false.
bool hasLeftItsModel(XFAObjectImpl& object)
{
    const auto* node = castObject<XFANodeImpl>(&object);
    return node && !node->getModel();
}

XFAScriptValue ConvertScriptObjectToXFA(ScriptObject object)
{
    XFAObjectImpl* wrapped = GetWrappedObject(object);
    if (auto* pseudoModel = castObject<XFAPseudoModelImpl>(wrapped))
        return pseudoModel->getTarget(); // `xfa.record` stands for the record
    // A node taken out of its model converts to the empty value, though its wrapper may live on.
    if (wrapped)
        return hasLeftItsModel(*wrapped) ? XFAScriptValue() : XFAScriptValue(wrapped);
    const std::string_view className = ESHFT.getObjectHandleData(object);
    // Objects that wrap nothing from XFA pass as a lent pointer if they are plain arrays or
    // objects, or carry one of the two private entries. The rest become the empty value.
    if (ESHFT.getPrivateData(object, "signatureInfo") || ESHFT.getPrivateData(object, "HandlerRef")
        || className == "Array" || className == "Object")
        return XFAScriptValue::ofPointer(object);
    return {};
}

// Where a text is wanted, an object gives what the language makes of it.
XFAScriptValue convertFor(XFAScriptValue::Kind wanted, ScriptValue value)
{
    const bool isObject = ESHFT.getValueType(value) == ScriptType::object;
    return isObject && wanted == XFAScriptValue::Kind::string
        ? xqString(ESHFT.toCString(value, true))
        : ConvertScriptValueToXFA(value);
}

// Where any value may stand, and where a child's name stands for the child's value, scripts mean
// the text of everything that isn't a node.
XFAScriptValue convertForProperty(XFAObjectImpl& target, const char* name, ScriptValue value)
{
    using enum XFAScriptValue::Kind;
    // The property matters for objects alone, since other values convert the same way whatever is
    // wanted.
    const auto property = ESHFT.getValueType(value) == ScriptType::object
        ? target.getScriptThis().lookupScriptProperty(xqString(name))
        : std::nullopt;
    if (!property)
        return ConvertScriptValueToXFA(value);
    const bool takesAny = property->type == any || property->isDynamic;
    const bool isNode = GetWrappedObject(ESHFT.toObject(value, true));
    // An array [1, 2] given to a property that takes any value arrives as the text "1,2", while a
    // wrapped node goes by the property's own type.
    return convertFor(takesAny && !isNode ? string : property->type, value);
}

// As the first step of an expression finds it, so also beside and above the object. Only a shortcut
// such as `$host` gives what is no node: `event` must stay the viewer's.
XFAObject findNamedChild(const Target& target, std::string_view name)
{
    auto* tree = castObject<XFATreeImpl>(&target.object->getScriptThis());
    const bool isShortcut = name.starts_with('$');
    // Only a bare name goes to the resolver. "total", "$host" and a lone "$" do; "total[1]" and
    // "a.b" would be whole expressions, and "$h1" is no shortcut.
    if (!tree || name.empty() || name.find_first_of(".[]()*!\\\"' \t\r\n") != name.npos
        || (isShortcut && name != "$" && !xqString(name).isAllLetters(1)) || name.starts_with("#0"))
        return nullptr;
    XFAAppModelImpl& appModel = *target.appModel;
    const bool isTracked = !appModel.isCompatibilityFlagSet(XFACompatibilityFlag::v29Scripting);
    const std::vector<SOMResult> found
        = SOMResolver({.peekOnly = true,
                          .nodesOnly = true,
                          .tracker = isTracked ? appModel.dependencyTracker : nullptr})
              .resolveExpression(*tree, xqString(name));
    // A name must be unambiguous: if it finds two nodes, the answer is null, as if there were
    // none.
    auto* child = found.size() == 1 ? castObject<XFAObjectImpl>(found.front().node.get()) : nullptr;
    return isShortcut || castObject<XFATreeImpl>(child) ? child : nullptr;
}

XFAObject findNamedChild(ScriptObject wrapper, const Target& target, std::string_view name)
{
    XFAObject child = target.object ? findNamedChild(target, name) : nullptr;
    // Only a failed lookup falls back on the path of the running script. That gives null while the
    // script's node is in place, so an ordinary miss stays a miss.
    const XFANode around = child ? nullptr : XFARunningScope::findLeftAround(wrapper);
    return around ? findNamedChild(Target(*around), name) : child;
}

std::optional<ScriptMemberInfo> findPermittedProperty(XFAObjectImpl& object, const char* name)
{
    const auto property = object.getScriptThis().lookupScriptProperty(xqString(name));
    // A property that the version check doesn't allow counts as absent, so its name can still find
    // a child.
    const bool isPermitted = property
        && object.judgeVersion(property->since, XFAReport::no) == XFAVersionVerdict::allowed;
    return isPermitted ? property : std::nullopt;
}

bool GetXFANamedChild(ScriptObject wrapper, const char* name, ScriptValue result)
{
    return RaisingEngineErrors(wrapper, name, [&] {
        const Target target(wrapper);
        const XFAObject child = findNamedChild(wrapper, target, name);
        // Without an app model the wrapper can only have found the child through the fallback, so
        // findLeftAround isn't null here.
        if (child)
            ConvertXFAValueToScript(child, result,
                target.appModel ? *target.appModel
                                : *XFARunningScope::findLeftAround(wrapper)->getAppModel());
        return static_cast<bool>(child);
    });
}

// `Math.round` beside a field that is called "Math".
bool getLanguageMember(ScriptObject wrapper, const char* name, ScriptValue result)
{
    const Target target(wrapper);
    const ScriptContext context = ESHFT.getObjectContext(wrapper);
    const ScriptObject namesake
        = target.object ? FindLanguageNamesake(context, *target.object) : nullptr;
    // An XFA property wins over the language: `name` of a field called "Date" stays the field's,
    // while `Date.now` is the language's function.
    return namesake && !target.object->getScriptThis().lookupScriptProperty(xqString(name))
        && ESHFT.getProperty(namesake, ESHFT.newStringValue(context, true, name), result)
        && ESHFT.getValueType(result) != ScriptType::undefined;
}

template <Mode mode>
bool GetXFAScriptProperty(ScriptObject wrapper, const char* name, ScriptValue result)
{
    // A library's variable hides an XFA property of the same name.
    if (IsXFAScriptObjectVariable(wrapper, name))
        return GetXFAScriptObjectVariable(wrapper, name, result);
    if (getLanguageMember(wrapper, name, result))
        return true;
    return RaisingEngineErrors(wrapper, name, [&] {
        const auto [object, appModel] = Target(wrapper);
        if (!object)
            return false;
        // Added to the name below, this skips one character: in legacy mode the app model answers
        // `$host` as `host`.
        const bool dropsDollar
            = mode == Mode::legacy && object.get() == appModel.get() && name[0] == '$';
        const auto value = object->getScriptProperty(xqString(name + dropsDollar),
            {.tracker = appModel->dependencyTracker, .isQuiet = mode == Mode::legacy});
        if (value)
            ConvertXFAValueToScript(*value, result, *appModel);
        return value.has_value();
    });
}

template <Mode mode>
bool SetXFAScriptProperty(ScriptObject wrapper, const char* name, ScriptValue value)
{
    if (IsXFAScriptObjectVariable(wrapper, name))
        return SetXFAScriptObjectVariable(wrapper, name, value);
    return RaisingEngineErrors(wrapper, name, [&] {
        const Target target(wrapper);
        if (!target.object)
            return false;
        // Has to precede the write, after which the former state would be gone.
        KeepFormerXFAState(*target.object, name);
        return target.object->setScriptProperty(
            xqString(name), convertForProperty(*target.object, name, value), mode == Mode::legacy);
    });
}

bool ResolveXFAPropertyStrict(ScriptObject wrapper, const char* name, ScriptAccessors* found)
{
    return RaisingEngineErrors(wrapper, name, [&] {
        const Target target(wrapper);
        if (!target.object)
            return false;
        // A property takes precedence over a child of the same name. A child is read as the node
        // itself, but written through the property setter, where its name stands for its value.
        if (findPermittedProperty(*target.object, name))
            *found = {GetXFAScriptProperty<Mode::strict>, SetXFAScriptProperty<Mode::strict>};
        else if (findNamedChild(wrapper, target, name))
            *found = {GetXFANamedChild, SetXFAScriptProperty<Mode::strict>};
        return found->get != nullptr;
    });
}

// What it gives no accessor for goes to the wrapper's other hooks.
bool ResolveXFAPropertyLegacy(ScriptObject wrapper, const char* name, ScriptAccessors* found)
{
    return RaisingEngineErrors(wrapper, name, [&] {
        const Target target(wrapper);
        // A wrapper whose object is forgotten can still find what is left around a running script,
        // but nothing else.
        if (!target.object) {
            if (findNamedChild(wrapper, target, name))
                found->get = GetXFANamedChild;
            return found->get != nullptr;
        }
        // Leaves both accessors empty, so the get and set hooks serve the name. Returning here
        // also keeps a child of the same name from hiding the property.
        if (IsXFAScriptObjectVariable(wrapper, name) || findPermittedProperty(*target.object, name))
            return true;
        // Under strict scoping, a wrapper of a class other than "XFAObject" finds no nodes by
        // name. Neither does the wrapper of the app model, whatever the scoping.
        const bool isShutIn = HasStrictScoping(*target.appModel)
            && std::string_view(ESHFT.getObjectHandleData(wrapper)) != "XFAObject";
        if (target.object.get() == target.appModel.get() || isShutIn
            || !findNamedChild(wrapper, target, name))
            return false;
        found->get = GetXFANamedChild;
        return true;
    });
}

std::vector<XFAScriptValue> convertArguments(
    ScriptObject arguments, std::span<const XFAScriptValue::Kind> kinds)
{
    const ScriptContext context = ESHFT.getObjectContext(arguments);
    const std::int32_t count = ESHFT.getArrayLength(arguments);
    // A count of 65536 still passes. The check comes before the conversion, so an oversized list
    // costs nothing but the exception.
    if (count > mostArguments)
        throw xqExMemory();
    std::vector<XFAScriptValue> values;
    for (std::int32_t i = 0; i < count; ++i) {
        const ScriptValue value = ESHFT.newUndefinedValue(context, true);
        ESHFT.getProperty(arguments, ESHFT.newIntValue(context, true, i), value);
        const auto index = static_cast<std::size_t>(i);
        // Arguments past the declared ones convert as any: with one declared string, `f([1], [2])`
        // passes the text "1" and then a pointer to the second array.
        values.push_back(
            convertFor(index < kinds.size() ? kinds[index] : XFAScriptValue::Kind::any, value));
    }
    return values;
}

}

// Puts itself at the head of the chain, and the destructor restores the one before, so these
// objects must end in the reverse order of their making. The path is recorded now, to be compared
// with the tree after a removal.
XFARunningScope::XFARunningScope(ScriptObject scope, XFANodeImpl& node)
    : outer_(current_)
    , scope_(scope)
{
    for (XFANodeImpl* part = &node; part; part = part->getParent())
        path_.emplace_back(part);
    current_ = this;
}

XFANode XFARunningScope::findLeftAround(ScriptObject scope)
{
    // One scope may be running at several levels; the innermost run decides.
    const XFARunningScope* running = current_;
    while (running && running->scope_ != scope)
        running = running->outer_;
    if (!running)
        return nullptr;
    const std::vector<XFANode>& path = running->path_;
    // Walks down from the top while each part still hangs from the next. With the path field, row,
    // table, form and the row removed, the table hangs from the form but the row no longer from
    // the table, so left stops at 2 and the table is returned. Reaching 0 means that nothing was
    // cut, which gives null. The path holds at least the node itself, so the subtraction can't
    // wrap.
    std::size_t left = path.size() - 1;
    while (left > 0 && path[left - 1]->getParent() == path[left].get())
        --left;
    return left > 0 ? path[left] : nullptr;
}

void InstallXFAWrapperHooks(ScriptObject wrapper, XFAWrapperHooks hooks)
{
    // The resolve hook is enough here, since it hands out both accessors itself.
    if (hooks == XFAWrapperHooks::strictScope)
        return ESHFT.setResolveHook(wrapper, ResolveXFAPropertyStrict);
    if (hooks == XFAWrapperHooks::strict) {
        ESHFT.setGetHook(wrapper, GetXFAScriptProperty<Mode::strict>);
        return ESHFT.setSetHook(wrapper, SetXFAScriptProperty<Mode::strict>);
    }
    ESHFT.setResolveHook(wrapper, ResolveXFAPropertyLegacy);
    ESHFT.setGetHook(wrapper, GetXFAScriptProperty<Mode::legacy>);
    ESHFT.setSetHook(wrapper, SetXFAScriptProperty<Mode::legacy>);
}

ScriptObject FindLanguageNamesake(ScriptContext context, XFAObjectImpl& object)
{
    // Must stay in byte order, as binary_search relies on it: "Map" precedes "Math" because p
    // sorts before t.
    static constexpr std::string_view names[] = {"Array", "Boolean", "Date", "Error", "Function",
        "JSON", "Map", "Math", "Number", "Object", "RegExp", "Set", "String"};
    auto* node = castObject<XFANodeImpl>(&object);
    // Only containers and what stands directly in a variables element can have a namesake. Any
    // other node called "Date" gives null.
    if (!node || !(node->isContainer() || GetXFATag(node->getParent()) == XFATag::variables))
        return nullptr;
    const xqString name = node->getSOMName();
    return std::ranges::binary_search(names, name.view())
        ? ESHFT.getNamedProperty(ESHFT.getGlobalObject(context), name.c_str())
        : nullptr;
}

bool CallXFAScriptMethod(
    ScriptObject wrapper, const char* name, ScriptObject arguments, ScriptValue result)
{
    static int depth = 0;
    // Runs on each way out below, including an exception, and takes back the increment that
    // follows.
    const AtEnd leave([] { --depth; });
    const Target target(wrapper);
    // The increment has to come first in the condition. If a missing object could skip it, the
    // count would end up one too low.
    if (++depth >= deepestCall || !target.object)
        return false;
    if (IsXFAScriptObjectFunction(wrapper, name))
        return CallXFAScriptObjectFunction(wrapper, name, arguments, result);
    // The functions of a library still work after its node has left the model, as they were served
    // above; the node's XFA methods don't.
    if (GetWrappedLibrary(wrapper) && hasLeftItsModel(*target.object))
        return false;

    return RaisingEngineErrors(wrapper, name, [&] {
        // Needed only for the parameter kinds. With an unknown name the arguments convert as any,
        // and callScriptMethod decides what becomes of the call.
        const auto member = target.object->getScriptThis().lookupScriptMethod(xqString(name));
        const auto value = target.object->callScriptMethod(xqString(name),
            convertArguments(arguments,
                member ? member->method->parameters : std::span<const XFAScriptValue::Kind>()),
            {.tracker = target.appModel->dependencyTracker, .isQuiet = true});
        if (!value)
            return false;
        // The method answered with an expression. It runs with the wrapper as its scope, and its
        // value becomes the result.
        if (value->getKind() == XFAScriptValue::Kind::expression)
            return ESHFT.runScript(ESHFT.getObjectDoc(wrapper), wrapper,
                NewFormStringFromXQString(value->getExpression()).data(), nullptr, result, true,
                false);
        // The method may have closed the document.
        if (!ESHFT.getPrivateData(ESHFT.getGlobalObject(ESHFT.getValueContext(result)), "Dead"))
            ConvertXFAValueToScript(*value, result, *target.appModel);
        return true;
    });
}

bool GetXFARootProperty(ScriptObject object, const char* name, ScriptValue result)
{
    // A wrapper brings its own app model; other objects go through their document. If neither
    // leads to one, the answer is false and no error is raised.
    XFAAppModelImpl* appModel = GetWrappedAppModel(object);
    piDocumentContext* const form
        = appModel ? nullptr : FindDocumentContext(ESHFT.getObjectDoc(object));
    if (form)
        appModel = form->getAppModel();
    return appModel && RaisingEngineErrors(object, name, [&] {
        // Typed values go into the form before the script gets hold of it. This is skipped when
        // `xfa` is read from a wrapper.
        if (form)
            StoreTypedValues(*form);
        ConvertXFAValueToScript(appModel, result, *appModel);
        return true;
    });
}

XFAScriptValue ConvertScriptValueToXFA(ScriptValue value)
{
    // Undefined gives the empty value and null gives a null one, so XFA can tell the two apart.
    switch (ESHFT.getValueType(value)) {
    case ScriptType::boolean:
        return ESHFT.toBool(value);
    case ScriptType::number:
        return ESHFT.toNumber(value);
    case ScriptType::object:
        return ConvertScriptObjectToXFA(ESHFT.toObject(value, true));
    case ScriptType::string:
        return xqString(ESHFT.toCString(value, true));
    case ScriptType::null:
        return nullptr;
    case ScriptType::undefined:
        break;
    }
    return {};
}

void ConvertXFAValueToScript(
    const XFAScriptValue& value, ScriptValue result, XFAAppModelImpl& appModel)
{
    using Kind = XFAScriptValue::Kind;
    const ScriptContext context = ESHFT.getValueContext(result);
    switch (value.getKind()) {
    case Kind::integer:
    case Kind::number:
        return ESHFT.setNumberResult(result, value.getNumber());
    case Kind::string:
        return ESHFT.setResultValue(
            result, ESHFT.newStringValue(context, true, value.getString().c_str()));
    case Kind::boolean:
        return ESHFT.setBoolResult(result, value.getBoolean());
    case Kind::null:
        return ESHFT.setObjectResult(result, nullptr);
    case Kind::object:
        // A null object becomes the script's null, while an object that isn't an XFAObjectImpl
        // ends at the bottom and clears the result.
        if (!value.getObject())
            return ESHFT.setObjectResult(result, nullptr);
        if (auto* object = castObject<XFAObjectImpl>(value.getObject()))
            return ESHFT.setObjectResult(result, GetXFAScriptObject(context, *object, appModel));
        break;
    case Kind::pointer:
        return ESHFT.setObjectResult(result, static_cast<ScriptObject>(value.getPointer()));
    case Kind::error:
        // Callers need a RaisingEngineErrors around them, which makes this the script's error.
        throw value.getError();
    default:
        break;
    }
    ESHFT.clearValue(result);
}

bool RaisingEngineErrors(ScriptObject object, const char* name, const std::function<bool()>& member)
{
    xqString text;
    try {
        // Passes on the member's own answer. A false from it raises nothing here.
        return member();
    } catch (const xqExFull& error) {
        text = error.getMessageText();
        text.trimTrailingSpace();
    } catch (const std::bad_alloc&) {
        text = "Out Of Memory"_xq;
    } catch (const xqException&) {
        text = "UnHandled Exception Caught"_xq;
    }
    // An exception that is already pending stands, and the text gathered above is dropped.
    if (ESHFT.fetchPendingException(ESHFT.getObjectContext(object), nullptr))
        return false;
    return ESHFT.raiseError(object, name, nullptr, ScriptError::failed, text.c_str());
}
