/*
 * Runs the native getters, setters and methods of script objects and turns their failures into
 * script errors. ScriptCall::run fills a call, checks the object and invokes the routine; a
 * routine ends early by throwing Failure or NothingToChange, both of which run catches. Arguments
 * are described by Parameters and fetched by parse, partly through slots of its own. The accessors
 * for document and view look for the "Dead" mark on each use, because scripts that ran in between
 * may have closed the document.
 */
#include "forms/document/scripts/objects/script_call.h"

#include "forms/document/scripts/events/entry_trial.h"
#include "forms/document/scripts/events/field_guards.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

namespace {

// Thrown by FailScriptCall and caught in run. It owns its text, because run raises the script
// error after the routine's locals are gone.
struct Failure {
    ScriptError code;
    std::string extra;
};

// Ends a setter early without an error: run catches it and reports success.
struct NothingToChange { };

ParameterDescriptor describe(const char* name, ParameterType type, void* slot, Parameter::Need need)
{
    return {name, type, type == ParameterType::number, need == Parameter::optional, slot};
}

}

// Leaves by a C++ exception, so the routine's locals are destroyed on the way. It has to be called
// below ScriptCall::run, which turns the exception into the script's error.
void FailScriptCall(ScriptError code, const std::string& extra)
{
    throw Failure{code, extra};
}

Parameter::Parameter(const char* name, bool& variable, Need need)
    : descriptor_(describe(name, ParameterType::boolean, &variable, need))
{
}

Parameter::Parameter(const char* name, std::int32_t& variable, Need need)
    : descriptor_(describe(name, ParameterType::number, &variable, need))
{
}

// The engine cannot write into a std::optional. The null slot makes parse supply one of its own
// and copy the number over afterwards.
Parameter::Parameter(const char* name, std::optional<std::int32_t>& variable)
    : descriptor_(describe(name, ParameterType::number, nullptr, optional))
    , number_(&variable)
{
}

Parameter::Parameter(const char* name, ScriptObject& variable, Need need)
    : descriptor_(describe(name, ParameterType::object, &variable, need))
{
}

Parameter::Parameter(const char* name, ScriptValue& variable, Need need)
    : descriptor_(describe(name, ParameterType::any, &variable, need))
{
}

Parameter::Parameter(const char* name, const char*& variable, Need need)
    : descriptor_(describe(name, ParameterType::string, &variable, need))
{
}

// Goes through a slot of parse as well: the engine delivers a C string, from which the FormString
// is made.
Parameter::Parameter(const char* name, FormString& variable, Need need)
    : descriptor_(describe(name, ParameterType::text, nullptr, need))
    , text_(&variable)
{
}

bool ScriptCall::run(Routine routine, ScriptError failure, ScriptObject object, const char* name,
    ScriptObject arguments, ScriptValue value)
{
    ScriptCall call;
    call.object_ = object;
    call.name_ = name;
    call.arguments_ = arguments;
    call.value_ = value;
    // Both start out the same. reportHostErrorsAs changes only the second, so fail() keeps the
    // usual code.
    call.failure_ = call.hostFailure_ = failure;
    // A setter is known by its failure code and a method by its arguments, which are null for
    // getters and setters. A call that the trial does not allow returns true without running the
    // routine, so the script goes on as if it had worked; getters are not held back.
    if ((failure == ScriptError::cannotSet && !EntryTrial::allowsSetter(name))
        || (arguments && !EntryTrial::allowsMethod(name)))
        return true;

    // Kept outside the lambdas, so that the script error is raised only after guardCallback and
    // tryHost have been left.
    std::optional<Failure> failed;
    const std::int32_t hostError = tryHost([&] {
        guardCallback([&] {
            try {
                // Inside the try, because a dead object is reported by throwing Failure.
                call.checkAlive();
                routine(call);
            } catch (Failure& thrown) {
                failed = std::move(thrown);
            } catch (NothingToChange) {
            }
        });
    });
    if (failed)
        return ESHFT.raiseError(object, name, arguments, failed->code,
            failed->extra.empty() ? nullptr : failed->extra.c_str());
    if (!hostError)
        return true;
    // What a script threw while its value was converted goes on to the caller as it is.
    if (ESHFT.fetchPendingException(call.context(), nullptr))
        return false;
    return ESHFT.raiseError(object, name, arguments, call.hostFailure_, hostError);
}

bool ScriptCall::isAlive() const
{
    return !ESHFT.getPrivateData(object_, "Dead");
}

void ScriptCall::checkAlive() const
{
    if (!isAlive())
        FailScriptCall(ScriptError::deadObject);
}

PDDoc ScriptCall::document() const
{
    checkAlive();
    const PDDoc document = ESHFT.getObjectDoc(object_);
    if (!document)
        FailScriptCall(ScriptError::failed);
    return document;
}

// No document is an ordinary answer here and gives null, whereas document() fails for it. A dead
// object fails in both.
ViewDoc ScriptCall::findView() const
{
    checkAlive();
    const PDDoc document = ESHFT.getObjectDoc(object_);
    return document ? PeluView.findViewDoc(document) : nullptr;
}

ViewDoc ScriptCall::view() const
{
    const ViewDoc view = findView();
    if (!view)
        FailScriptCall(ScriptError::failed);
    return view;
}

PageView ScriptCall::findPageView() const
{
    const ViewDoc view = findView();
    return view ? PeluView.getPageView(view) : nullptr;
}

bool ScriptCall::isFromBatchOrConsole() const
{
    static const ScriptCaller batchOrConsoleExec[]
        = {{"Batch"_atom, "Exec"_atom}, {"Console"_atom, "Exec"_atom}, {}};
    return ESHFT.checkCallerRecord(context(), batchOrConsoleExec, 1);
}

void ScriptCall::requireBatchOrConsole() const
{
    if (!isFromBatchOrConsole())
        FailScriptCall(ScriptError::notAllowed);
}

// The check returns 0 when the operation is allowed. document() comes first, so a dead object
// raises its error instead of counting as not permitted.
bool ScriptCall::isPermitted(std::int32_t permissionObject, PermissionOperation operation) const
{
    return PDModel.checkDocPermission(document(), permissionObject, operation, nullptr) == 0;
}

void ScriptCall::requirePermission(
    std::int32_t permissionObject, PermissionOperation operation) const
{
    if (!isPermitted(permissionObject, operation))
        FailScriptCall(ScriptError::notAllowed);
}

// Works in two passes: the engine fills the slots, then the values that need another type are
// copied to their variables. Variables with a slot of their own are written directly in the first
// pass, so they may have changed even when parsing fails.
void ScriptCall::parse(std::span<const Parameter> parameters) const
{
    union Slot {
        const char* text;
        std::int32_t number;
    };
    // Sized once and not grown afterwards, since the descriptors point into it.
    std::vector<Slot> slots(parameters.size());
    // One more than there are parameters: the last stays empty and ends the list, as the engine is
    // given no length.
    std::vector<ParameterDescriptor> descriptors(parameters.size() + 1);
    for (std::size_t i = 0; i < parameters.size(); ++i) {
        descriptors[i] = parameters[i].descriptor_;
        if (!descriptors[i].slot)
            descriptors[i].slot = &slots[i];
    }

    ParameterError error;
    if (!ESHFT.parseArguments(descriptors.data(), context(), arguments_, nullptr, &error))
        FailScriptCall(error.code, error.extra ? error.extra : "");
    checkAlive();

    // Only what was given is copied. An explicit 0 leaves the optional holding 0, while a missing
    // argument leaves it as it was.
    for (std::size_t i = 0; i < parameters.size(); ++i) {
        if (descriptors[i].isGiven && parameters[i].text_)
            *parameters[i].text_ = FormString(slots[i].text, FormString::utf16);
        if (descriptors[i].isGiven && parameters[i].number_)
            *parameters[i].number_ = slots[i].number;
    }
}

// Scripts that run by themselves in a signed plain form end quietly, methods included. Otherwise a
// method is refused outright, and a setter is refused unless its new value has the same text as
// the present one.
void ScriptCall::refuseChange() const
{
    // Nobody who opens it could do anything about that, and the rest of its script is still wanted.
    if (RunsByItself() && IsSignedPlainForm(document()))
        throw NothingToChange{};
    const ScriptValue present = ESHFT.newUndefinedValue(context(), true);
    if (arguments_)
        FailScriptCall(ScriptError::notAllowed);
    // When the getter fails, its exception is dropped, so that the script gets notAllowed and not
    // an error from a property it did not read.
    if (!ESHFT.getProperty(object_, ESHFT.newStringValue(context(), true, name_), present))
        ESHFT.discardPendingException(context());
    else if (ScriptValueToText(present) == toText())
        throw NothingToChange{};
    FailScriptCall(ScriptError::notAllowed);
}

FormString ScriptCall::toText() const
{
    return ScriptValueToText(value_);
}

ScriptObject ScriptCall::toObject() const
{
    if (type() != ScriptType::object)
        fail();
    return ESHFT.toObject(value_, true);
}

void ScriptCall::answer(const FormString& text) const
{
    SetScriptText(value_, text);
}

// The texts become script values first, and the overload for values then makes the array. An empty
// vector takes the same way and is not answered with null.
void ScriptCall::answer(const std::vector<FormString>& texts) const
{
    std::vector<ScriptValue> values;
    for (const FormString& text : texts)
        values.push_back(NewScriptText(context(), text));
    answer(values);
}

void ScriptCall::answer(const std::vector<double>& numbers) const
{
    std::vector<ScriptValue> values;
    for (const double number : numbers)
        values.push_back(ESHFT.newNumberValue(context(), true, number));
    answer(values);
}

void ScriptCall::answer(const std::vector<ScriptValue>& values) const
{
    answer(NewScriptArray(context(), values));
}

// Accessors left null are skipped, so a row made by ReadOnly defines no setter.
void ScriptMember::defineOn(ScriptObject object) const
{
    if (getter)
        ESHFT.defineGetter(object, name, getter);
    if (setter)
        ESHFT.defineSetter(object, name, setter);
    if (method)
        ESHFT.defineMethod(object, name, method);
}

void DefineScriptMembers(ScriptObject object, std::span<const ScriptMember> members)
{
    for (const ScriptMember& member : members)
        member.defineOn(object);
}

// The 1 is no address but merely something other than null. Such a mark may be tested, as isAlive
// does with "Dead", but not dereferenced or freed.
void MarkScriptObject(ScriptObject object, const char* key)
{
    ESHFT.setPrivateData(object, key, reinterpret_cast<void*>(1));
}
