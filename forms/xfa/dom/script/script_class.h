#pragma once

#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/script/object.h"

#include <array>
#include <functional>
#include <unordered_map>

// The members that scripts see of a class, as rows:
//
//     const XFAScriptClass& XFAFieldImpl::scriptClass()
//     {
//         using namespace XFAScript;
//         static const XFAScriptClass fieldClass{"field", &XFAContainerImpl::scriptClass(),
//             {property<&XFAFieldImpl::getItemCount>("length", {25}),
//              property<&XFAFieldImpl::getEditValue, setEditValue>("editValue", {21})},
//             {method<&XFAFieldImpl::boundItem>("boundItem", {21}),
//              method<addItem, mayChange>("addItem", {21})}};
//         return fieldClass;
//     }
//
// A routine is a member function, or a function whose first parameter is a reference to the object.
// Its signature tells the kinds, and the values are converted:
//
//     bool, std::int32_t, double, xqString, xqAtom   that kind; a result may be of any integer type
//     XFAScriptValue                                 any kind
//     XFAScript::AnyText                             a text, of every kind as a person reads it
//     Class&                                         an object of that class
//     Class*, xqRef<Class>                           likewise, but it may be the null object
//     std::optional<...>                             an argument that may be left out
//     std::span<const XFAScriptValue>                all further arguments
//     XFADependencyTracker*                          last, and no argument: who is reading, or null

using XFAScriptArguments = std::span<const XFAScriptValue>;

struct XFAScriptPropertyRecord {
    const char* name; // empty for the default property
    XFASince since;
    XFAScriptValue::Kind type;
    // Either may be null.
    XFAScriptValue (*get)(
        XFAObjectImpl& object, XFAScriptArguments none, XFADependencyTracker* tracker);
    XFAScriptValue (*set)(
        XFAObjectImpl& object, XFAScriptArguments value, XFADependencyTracker* none);
    bool (*mayWrite)(XFAObjectImpl& object);
};

struct XFAScriptMethodRecord {
    const char* name;
    XFASince since;
    XFAScriptValue::Kind resultType;
    std::span<const XFAScriptValue::Kind> parameters;
    std::size_t requiredCount;
    bool takesMore; // than its parameters
    XFAScriptValue (*call)(
        XFAObjectImpl& object, XFAScriptArguments arguments, XFADependencyTracker* tracker);
    bool (*mayCall)(XFAObjectImpl& object, XFAScriptArguments arguments); // null: always
};

class XFAScriptClass {
public:
    XFAScriptClass(const char* name, const XFAScriptClass* parent,
        std::vector<XFAScriptPropertyRecord> properties,
        std::vector<XFAScriptMethodRecord> methods = {});
    XFAScriptClass(const XFAScriptClass&) = delete;

    xqAtom getName() const { return name_; }
    const XFAScriptClass* getParent() const { return parent_; }
    // Its own, in the order of their rows.
    std::span<const XFAScriptPropertyRecord> properties() const { return properties_; }
    std::span<const XFAScriptMethodRecord> methods() const { return methods_; }
    // Its own or an inherited one; null when there is none.
    const XFAScriptPropertyRecord* findProperty(xqAtom name) const;
    const XFAScriptMethodRecord* findMethod(xqAtom name) const;

private:
    xqAtom name_;
    const XFAScriptClass* parent_;
    std::vector<XFAScriptPropertyRecord> properties_;
    std::vector<XFAScriptMethodRecord> methods_;
    std::unordered_map<xqAtom, const XFAScriptPropertyRecord*> propertiesByName_;
    std::unordered_map<xqAtom, const XFAScriptMethodRecord*> methodsByName_;
};

namespace XFAScript {

// Whether the value can be given where that kind is asked for.
bool canPass(const XFAScriptValue& value, XFAScriptValue::Kind kind);
// Where a text is asked for, numbers and truths come as XFA writes them, and null as the empty
// text. Raises XFAError::wrongArgumentType for an object.
xqString textOf(const XFAScriptValue& value);

struct AnyText {
    explicit AnyText(const XFAScriptValue& value)
        : text(value.isNull() || value.isEmpty() ? xqString::getEmpty() : value.toString())
    {
    }
    xqString text;
};

// The object that the value holds; null for the null object. Raises XFAError::wrongArgumentType for
// any other value.
template <class Class> Class* objectOf(const XFAScriptValue& value)
{
    xqObjImpl* object = value.getObject();
    auto* wanted = dynamic_cast<Class*>(object);
    if (object && !wanted)
        ThrowEngineError(XFAError::wrongArgumentType);
    return wanted;
}

namespace detail {

using Kind = XFAScriptValue::Kind;

template <class> constexpr bool isOptional = false;
template <class Type> constexpr bool isOptional<std::optional<Type>> = true;
template <class Type> constexpr bool isTracker = std::is_same_v<Type, XFADependencyTracker*>;
template <class Type> constexpr bool isRest = std::is_same_v<Type, XFAScriptArguments>;
template <class Type> constexpr bool isArgument = !isTracker<Type> && !isRest<Type>;

template <class Type> constexpr Kind kindOf()
{
    if constexpr (isOptional<Type>)
        return kindOf<typename Type::value_type>();
    else if constexpr (std::is_void_v<Type>)
        return Kind::empty;
    else if constexpr (std::is_same_v<Type, XFAScriptValue>)
        return Kind::any;
    else if constexpr (std::is_same_v<Type, bool>)
        return Kind::boolean;
    else if constexpr (std::is_integral_v<Type>)
        return Kind::integer;
    else if constexpr (std::is_floating_point_v<Type>)
        return Kind::number;
    else if constexpr (
        std::is_same_v<Type,
            xqString> || std::is_same_v<Type, xqAtom> || std::is_same_v<Type, AnyText>)
        return Kind::string;
    else
        return Kind::object;
}

template <class Type>
decltype(auto) argument(
    XFAScriptArguments arguments, std::size_t index, XFADependencyTracker* tracker)
{
    if constexpr (isTracker<Type>)
        return static_cast<XFADependencyTracker*>(tracker);
    else if constexpr (isRest<Type>)
        return arguments.subspan(std::min(index, arguments.size()));
    else if constexpr (isOptional<Type>)
        return index < arguments.size()
            ? Type(argument<typename Type::value_type>(arguments, index, tracker))
            : Type();
    else if constexpr (kindOf<Type>() == Kind::any)
        return arguments[index];
    else if constexpr (kindOf<Type>() == Kind::boolean)
        return arguments[index].getBoolean();
    else if constexpr (kindOf<Type>() == Kind::integer) {
        static_assert(std::is_same_v<Type, std::int32_t>, "scripts may pass negative numbers");
        return arguments[index].getInteger();
    } else if constexpr (kindOf<Type>() == Kind::number)
        return arguments[index].getNumber();
    else if constexpr (std::is_same_v<Type, xqAtom>)
        return InternAtom(textOf(arguments[index]));
    else if constexpr (std::is_same_v<Type, xqString>)
        return textOf(arguments[index]);
    else if constexpr (std::is_same_v<Type, AnyText>)
        return AnyText(arguments[index]);
    else if constexpr (std::is_base_of_v<xqObjImpl, Type>) {
        Type* object = objectOf<Type>(arguments[index]);
        if (!object)
            ThrowEngineError(XFAError::wrongArgumentType);
        return *object;
    } else
        return objectOf<std::remove_reference_t<decltype(*std::declval<Type>())>>(arguments[index]);
}

template <class Class, class Result, class... Parameters> struct Shape {
    using Object = Class;
    static constexpr Kind result = kindOf<Result>();
    static constexpr std::size_t count = (0 + ... + isArgument<Parameters>);
    static constexpr std::size_t required
        = (0 + ... + (isArgument<Parameters> && !isOptional<Parameters>));
    static constexpr bool takesMore = (isRest<Parameters> || ...);
    static constexpr std::array<Kind, sizeof...(Parameters)> kinds{kindOf<Parameters>()...};

    // The dispatch has counted the arguments.
    template <auto routine>
    static XFAScriptValue call(XFAObjectImpl& object, [[maybe_unused]] XFAScriptArguments arguments,
        [[maybe_unused]] XFADependencyTracker* tracker)
    {
        const auto run = [&]<std::size_t... index>(std::index_sequence<index...>)->decltype(auto)
        {
            return std::invoke(routine, static_cast<Class&>(object),
                argument<Parameters>(arguments, index, tracker)...);
        };
        constexpr std::index_sequence_for<Parameters...> all;
        if constexpr (result == Kind::empty)
            return run(all), XFAScriptValue();
        else if constexpr (result == Kind::integer)
            return static_cast<std::int32_t>(run(all));
        else
            return run(all);
    }
};

template <class Class, class Result, class... Parameters>
using PlainShape = Shape<std::remove_const_t<Class>, std::remove_cvref_t<Result>,
    std::remove_cvref_t<Parameters>...>;
template <class Result, class Class, class... Parameters>
PlainShape<Class, Result, Parameters...> shapeOf(Result (Class::*)(Parameters...));
template <class Result, class Class, class... Parameters>
PlainShape<Class, Result, Parameters...> shapeOf(Result (Class::*)(Parameters...) const);
template <class Result, class Class, class... Parameters>
PlainShape<Class, Result, Parameters...> shapeOf(Result (*)(Class&, Parameters...));
template <auto routine> using ShapeOf = decltype(shapeOf(routine));

template <auto routine> constexpr bool isGiven = !std::is_null_pointer_v<decltype(routine)>;

}

// Its type is that of the setter's parameter, or without one that of the getter's result.
template <auto getter, auto setter = nullptr>
XFAScriptPropertyRecord property(
    const char* name, XFASince since, bool (*mayWrite)(XFAObjectImpl&) = IsScriptAccessAllowed)
{
    using namespace detail;
    XFAScriptPropertyRecord record{name, since, Kind::any, nullptr, nullptr, mayWrite};
    if constexpr (isGiven<getter>) {
        record.get = ShapeOf<getter>::template call<getter>;
        record.type = ShapeOf<getter>::result;
    }
    if constexpr (isGiven<setter>) {
        record.set = ShapeOf<setter>::template call<setter>;
        record.type = ShapeOf<setter>::kinds[0];
    }
    return record;
}

// The test answers whether the call may go on. It takes the method's first parameters, or none.
template <auto routine, auto test = nullptr>
XFAScriptMethodRecord method(const char* name, XFASince since)
{
    using namespace detail;
    using Shape = ShapeOf<routine>;
    XFAScriptMethodRecord record{name, since, Shape::result, {Shape::kinds.data(), Shape::count},
        Shape::required, Shape::takesMore, Shape::template call<routine>, nullptr};
    if constexpr (isGiven<test>)
        record.mayCall = [](XFAObjectImpl& object, XFAScriptArguments arguments) {
            return ShapeOf<test>::template call<test>(object, arguments, nullptr).getBoolean();
        };
    return record;
}

// For a member whose routine gives an XFAScriptValue, but always of one kind.
inline XFAScriptPropertyRecord ofKind(XFAScriptValue::Kind kind, XFAScriptPropertyRecord property)
{
    property.type = kind;
    return property;
}
inline XFAScriptMethodRecord ofKind(XFAScriptValue::Kind kind, XFAScriptMethodRecord method)
{
    method.resultType = kind;
    return method;
}

}
