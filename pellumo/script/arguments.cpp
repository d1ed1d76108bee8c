/*
 * Carries the arguments of a script's call into the variables of a native method. The method
 * describes its parameters, each with a slot that points to a variable. takeArguments makes a
 * terminated list of them, parseArguments fills the slots in order, and the first argument that is
 * missing or unfit ends the work with an error. Arguments come by position or as members of one
 * object, and are lent, so they last until the surrounding bracket ends.
 */
#include "pellumo/core/errors.h"
#include "pellumo/script/engine.h"

#include <cstring>

namespace pellumo::script {
namespace {

ScriptValue memberOf(ScriptObject object, Value key)
{
    // With a null object nothing is read and this fresh value is the result, which is how callers
    // express an argument that isn't there.
    ScriptValue member = lend(Value{key.context});
    if (object && !getProperty(object, &key, member))
        pellumo::raiseError(errGeneral);
    return member;
}

ScriptValue optionOf(ScriptObject object, Value name)
{
    // A failed call counts as an option that isn't there.
    auto isThere = callIntrinsic(
        name.context, u"hasOption", {Value{name.context, HeldObject{object}}, name});
    return memberOf(isThere && toBool(&*isThere) ? object : nullptr, std::move(name));
}

ScriptValue argumentAt(ScriptContext context, ScriptObject arguments, std::int32_t index)
{
    // Past its end an array shows what scripts have put on its prototype.
    return memberOf(index < getArrayLength(arguments) ? arguments : nullptr,
        Value{context, static_cast<double>(index)});
}

// The object whose members are the arguments, or null.
ScriptObject findNamedArguments(
    const ParameterDescriptor* parameters, ScriptContext context, ScriptObject arguments)
{
    // A single plain object is taken for named arguments, so alert({cMsg: "Hi"}) equals
    // alert("Hi"). The check for a name comes first because a method without parameters has only
    // the end mark in its list.
    if (!parameters->name || getArrayLength(arguments) != 1)
        return nullptr;
    // The value is lent, so the pointer into it outlasts this statement.
    const auto* object = std::get_if<HeldObject>(&argumentAt(context, arguments, 0)->content);
    if (!object || !isPlainObject(*object))
        return nullptr;
    // It may be the very object that the method wants.
    if (parameters->type == ParameterType::object && !hasOwnProperty(*object, parameters->name))
        return nullptr;
    return *object;
}

// Null counts as left out just for optional text: a null cTitle keeps its default. For a number it
// is converted, and for an object it is a valid value.
bool isLeftOut(const ParameterDescriptor& parameter, ScriptType type)
{
    const bool isText
        = parameter.type == ParameterType::string || parameter.type == ParameterType::text;
    return type == ScriptType::undefined
        || (type == ScriptType::null && isText && parameter.isOptional);
}

// False when the value is of no use to the parameter.
bool fillSlot(const ParameterDescriptor& parameter, ScriptValue value)
{
    // The slot has no type of its own. The result of the conversion is written as it is, so the
    // method's variable must have exactly that type.
    const auto fill = [&]<class Slot>(Slot content) {
        *static_cast<Slot*>(parameter.slot) = content;
        return true;
    };
    const ScriptType type = getValueType(value);
    switch (parameter.type) {
    case ParameterType::boolean:
        return fill(toBool(value));
    case ParameterType::number:
        return parameter.isWhole ? fill(toInt(value)) : fill(toNumber(value));
    case ParameterType::object:
        // The type is checked before the conversion, so a number or a text is refused here and not
        // made into an object.
        return (type == ScriptType::object || type == ScriptType::null)
            && fill(toObject(value, true));
    case ParameterType::string:
        return fill(toCString(value, true));
    case ParameterType::text:
        return fill(toUCSString(value, true));
    case ParameterType::any:
        break;
    }
    return fill(value);
}

}

bool parseArguments(ParameterDescriptor* parameters, ScriptContext context, ScriptObject arguments,
    std::int32_t*, ParameterError* error)
{
    ScriptObject named = findNamedArguments(parameters, context, arguments);
    for (std::int32_t i = 0; parameters[i].name; ++i) {
        ParameterDescriptor& parameter = parameters[i];
        ScriptValue value = named ? optionOf(named, textValue(context, parameter.name))
                                  : argumentAt(context, arguments, i);
        parameter.isGiven = !isLeftOut(parameter, getValueType(value));
        // What is given must fit, even if it is optional. What is left out is fine only if
        // optional, and its slot keeps the default. Slots filled before a failure keep their new
        // values.
        if (parameter.isGiven ? fillSlot(parameter, value) : parameter.isOptional)
            continue;
        *error = {parameter.isGiven ? ScriptError::wrongType : ScriptError::missingArgument,
            parameter.name};
        return false;
    }
    return true;
}

// Makes sense only after parseArguments has set isGiven in this very list. A name that isn't in it
// gives false.
bool findParsedArgument(const ParameterDescriptor* parameters, const char* name)
{
    for (; parameters->name; ++parameters)
        if (std::strcmp(parameters->name, name) == 0)
            return parameters->isGiven;
    return false;
}

bool takeArguments(ScriptObject object, const char* name, ScriptObject arguments,
    std::initializer_list<ParameterDescriptor> parameters)
{
    // parseArguments writes isGiven into the descriptors, and those of an initializer list are
    // const, so it works on a copy. The empty entry added behind them has no name and ends its
    // loop.
    std::vector<ParameterDescriptor> list{parameters};
    list.emplace_back();
    ParameterError error;
    return parseArguments(list.data(), object->context, arguments, nullptr, &error)
        || raiseError(object, name, arguments, error.code, error.extra);
}

}
