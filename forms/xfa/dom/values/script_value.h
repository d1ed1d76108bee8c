#pragma once

#include "forms/engine/base/atoms.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/objects.h"

#include <memory>
#include <optional>
#include <variant>

// What scripts and XFA's objects hand each other. A getter that is asked for a kind that the value
// can't give raises XFAError::wrongArgumentType.
class XFAScriptValue {
public:
    enum class Kind : std::uint32_t {
        any, // of a parameter or property; no value has it
        empty,
        null,
        boolean,
        integer,
        number,
        string,
        object,
        error,
        pointer,
        expression, // a script that the receiving engine runs to get the value
    };

    struct Object {
        xqObjRef object; // may be null
        bool dataLookupMark = false; // a data node that its group found by name
        bool nodeListMark = false; // the `nodes` of a node
    };
    struct Expression {
        xqString text;
    };

    XFAScriptValue() = default; // empty
    XFAScriptValue(std::nullptr_t)
        : value_(nullptr)
    {
    }
    XFAScriptValue(std::same_as<bool> auto value)
        : value_(value)
    {
    }
    XFAScriptValue(std::int32_t value)
        : value_(value)
    {
    }
    XFAScriptValue(double value)
        : value_(value)
    {
    }
    XFAScriptValue(xqString text)
        : value_(std::move(text))
    {
    }
    XFAScriptValue(xqAtom text)
        : value_(xqString(text))
    {
    }
    XFAScriptValue(const char* text)
        : value_(xqString(text))
    {
    }
    XFAScriptValue(xqObjImpl* object)
        : value_(Object{object})
    {
    }
    template <class Class>
    XFAScriptValue(const xqRef<Class>& object)
        : value_(Object{object})
    {
    }
    XFAScriptValue(Object object)
        : value_(std::move(object))
    {
    }
    XFAScriptValue(const xqExFull& error)
        : value_(std::make_shared<const xqExFull>(error))
    {
    }
    XFAScriptValue(Expression expression)
        : value_(std::move(expression))
    {
    }
    static XFAScriptValue ofPointer(void* pointer); // which it doesn't own

    Kind getKind() const { return static_cast<Kind>(value_.index() + 1); }
    bool isEmpty() const { return getKind() == Kind::empty; }
    bool isNull() const { return getKind() == Kind::null; }
    bool isError() const { return getKind() == Kind::error; }
    bool canConvertTo(Kind kind) const;

    bool getBoolean() const;
    std::optional<std::int32_t> toInteger() const;
    std::int32_t getInteger() const;
    std::optional<double> toNumber(bool requireFinite = false) const;
    double getNumber(bool requireFinite = false) const;
    xqString getString() const; // of a string or the empty value alone
    xqObjImpl* getObject() const;
    // Both false for what is no object.
    bool hasDataLookupMark() const;
    bool hasNodeListMark() const;
    const xqExFull& getError() const;
    void* getPointer(bool raiseOnError = true) const;
    xqString getExpression() const;

    // These take every kind: as a condition, and as a person reads it.
    bool isTrue(bool raiseOnError = false) const;
    xqString toString(bool raiseOnError = false) const;

private:
    const xqString* findText() const; // of a string or an expression

    // In the order of the kinds.
    std::variant<std::monostate, std::nullptr_t, bool, std::int32_t, double, xqString, Object,
        std::shared_ptr<const xqExFull>, void*, Expression>
        value_;
};
