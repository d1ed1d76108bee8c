#pragma once

#include "forms/util/strings/form_string.h"
#include "pellumo/api/eshft.h"

#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <vector>

enum PermissionOperation : std::int32_t; // see pd_model.h

// What all native members of script objects share: how they take arguments, answer and fail.

// Ends the running member; the script gets the error.
[[noreturn]] void FailScriptCall(ScriptError code, const std::string& extra = {});

// One parameter of a method and the variable that takes it, whose type tells the parameter's. A
// variable keeps what it has when the argument is left out. A FormString gets UTF-16; objects,
// values and C strings are lent for the call.
class Parameter {
public:
    enum Need { optional, required };

    Parameter(const char* name, bool& variable, Need need = optional);
    Parameter(const char* name, std::int32_t& variable, Need need = optional);
    Parameter(const char* name, std::optional<std::int32_t>& variable);
    Parameter(const char* name, ScriptObject& variable, Need need = optional);
    Parameter(const char* name, ScriptValue& variable, Need need = optional);
    Parameter(const char* name, const char*& variable, Need need = optional);
    Parameter(const char* name, FormString& variable, Need need = optional);

private:
    friend class ScriptCall;

    ParameterDescriptor descriptor_;
    FormString* text_ = nullptr;
    std::optional<std::int32_t>* number_ = nullptr;
};

// One call of a getter, setter or method.
//
// Whatever converts a script's value runs scripts, and so may whatever changes a form; they can
// delete the field or close the document that the object stands for. So members convert first, and
// ask for the field or document afterwards, and again after each change: asking fails when it is
// gone.
class ScriptCall {
public:
    using Routine = void (*)(ScriptCall& call);

    // False, with the script's error raised, when the routine fails. A dead object fails at once.
    static bool run(Routine routine, ScriptError failure, ScriptObject object, const char* name,
        ScriptObject arguments, ScriptValue value);

    ScriptObject object() const { return object_; }
    ScriptObject arguments() const { return arguments_; } // null for getters and setters
    ScriptValue value() const { return value_; } // what a setter is given; of others the result
    ScriptContext context() const { return ESHFT.getObjectContext(object_); }

    // With the usual error of getters, of setters or of methods, which host errors become too.
    [[noreturn]] void fail() const { FailScriptCall(failure_); }
    void reportHostErrorsAs(ScriptError code) { hostFailure_ = code; }

    bool isAlive() const;
    void checkAlive() const;
    PDDoc document() const; // never null
    ViewDoc findView() const; // null when the document is not on the screen
    ViewDoc view() const; // never null
    PageView findPageView() const;

    bool isTrusted() const { return ESHFT.isTrustedContext(object_); }
    bool isFromBatchOrConsole() const;
    void requireBatchOrConsole() const;
    bool isPermitted(std::int32_t permissionObject, PermissionOperation operation) const;
    void requirePermission(std::int32_t permissionObject, PermissionOperation operation) const;

    void parse(std::span<const Parameter> parameters) const;
    void parse(std::initializer_list<Parameter> parameters) const { parse(std::span{parameters}); }

    // Ends the member with an error, or without one when a setter is given what its property has
    // already: forms set up their fields each time that they are opened.
    [[noreturn]] void refuseChange() const;

    // What a setter is given.
    ScriptType type() const { return ESHFT.getValueType(value_); }
    bool toBool() const { return ESHFT.toBool(value_); }
    std::int32_t toInt() const { return ESHFT.toInt(value_); }
    std::string toString() const { return ESHFT.toCString(value_, true); }
    FormString toText() const;
    ScriptObject toObject() const; // fails for what is none

    void answer(bool truth) const { ESHFT.setBoolResult(value_, truth); }
    void answer(std::int32_t number) const { ESHFT.setIntResult(value_, number); }
    void answer(double number) const { ESHFT.setNumberResult(value_, number); }
    void answer(const char* ascii) const { ESHFT.setStringResult(value_, ascii); }
    void answer(const FormString& text) const;
    void answer(ScriptObject object) const { ESHFT.setObjectResult(value_, object); }
    void answer(ScriptValue value) const { ESHFT.setResultValue(value_, value); }
    void answerNull() const { answer(ScriptObject{}); }
    // As arrays.
    void answer(const std::vector<FormString>& texts) const;
    void answer(const std::vector<double>& numbers) const;
    void answer(const std::vector<ScriptValue>& values) const;

private:
    ScriptObject object_;
    const char* name_;
    ScriptObject arguments_;
    ScriptValue value_;
    ScriptError failure_;
    ScriptError hostFailure_;
};

// A row in the table of a class's members.
struct ScriptMember {
    const char* name;
    ScriptGetter getter = nullptr;
    ScriptSetter setter = nullptr;
    ScriptMethod method = nullptr;

    void defineOn(ScriptObject object) const;
};
void DefineScriptMembers(ScriptObject object, std::span<const ScriptMember> members);

template <ScriptCall::Routine get> constexpr ScriptMember ReadOnly(const char* name)
{
    return {name, [](ScriptObject object, const char* name, ScriptValue result) {
                return ScriptCall::run(get, ScriptError::cannotGet, object, name, nullptr, result);
            }};
}

template <ScriptCall::Routine get, ScriptCall::Routine set>
constexpr ScriptMember Property(const char* name)
{
    return {name, ReadOnly<get>(name).getter,
        [](ScriptObject object, const char* name, ScriptValue value) {
            return ScriptCall::run(set, ScriptError::cannotSet, object, name, nullptr, value);
        }};
}

template <ScriptCall::Routine routine> constexpr ScriptMember Method(const char* name)
{
    return {name, nullptr, nullptr,
        [](ScriptObject object, const char* name, ScriptObject arguments, ScriptValue result) {
            return ScriptCall::run(routine, ScriptError::failed, object, name, arguments, result);
        }};
}

// Private data that says so.
void MarkScriptObject(ScriptObject object, const char* key);
