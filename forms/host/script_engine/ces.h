#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/eshft.h"

#include <initializer_list>
#include <memory>
#include <string>

// The typed face of the script engine. The wrappers own their handles, and every failure is thrown
// as a CES::Val: the script's own exception, else an "InternalError", else a value without a
// handle.

namespace CES {

class Object;
class PropRef;
class Val;
struct ContextRecord;

// While one of these lives, the exceptions of scripts in its context are captured for the wrappers.
class Context {
public:
    Context(ScriptContext handle);
    static Context fromVal(const Val& value);
    static Context fromObject(ScriptObject object);

    ScriptContext handle() const { return handle_; }

private:
    friend class PropRef;
    void attachRecord();

    ScriptContext handle_;
    std::shared_ptr<ContextRecord> record_;
};

using SharedText = std::shared_ptr<const CAS::Text>;

class Val {
public:
    Val() = default; // without a handle
    Val(const Val& other);
    Val(Val&& other) noexcept;
    ~Val();
    Val& operator=(Val other) noexcept;

    static Val fromContext(const Context& context); // undefined
    static Val fromBool(const Context& context, bool truth);
    static Val fromInt(const Context& context, std::int32_t number);
    static Val fromDouble(const Context& context, double number);
    static Val fromCString(
        const Context& context, const char* text); // UTF-8, or UTF-16 behind FE FF
    static Val fromText(const Context& context, HostText text);
    static Val fromObject(const Object& object);
    static Val fromObjectHandle(ScriptObject object);
    static Val fromHandle(ScriptValue value, bool adopt); // without `adopt` a copy of it
    static Val fromPropRef(const PropRef& member);

    ScriptValue handle() const { return handle_; } // lent

    ScriptType typeCode() const;
    bool toBool() const;
    std::int32_t toInt() const;
    double toDouble() const;
    std::string toStdString() const; // UTF-8
    SharedText toText() const;
    ScriptObject toObjectHandle() const; // the caller releases it; null for null and undefined

    void assign(ScriptValue value);
    void assign(const Val& value) { assign(value.handle_); }
    void assign(const PropRef& member);
    void setBool(bool truth);
    void setValue(HostText text);
    void setObject(ScriptObject object);
    void clear() noexcept; // undefined

    PropRef prop(const char* name) const;
    PropRef at(std::int32_t index) const;

private:
    explicit Val(ScriptValue adopted);

    ScriptValue handle_ = nullptr;
};

class Object {
public:
    Object(const char* className, const Context& context); // a new one
    explicit Object(const Val& value);
    explicit Object(const PropRef& member);
    explicit Object(ScriptObject handle); // takes a hold of its own
    Object(const Object& other);
    ~Object();
    Object& operator=(Object other) noexcept;
    void swap(Object& other) noexcept;

    ScriptObject handle() const { return handle_; } // lent
    const Context& context() const { return context_; }

    PropRef prop(const char* name) const;
    void defineMethod(const char* name, ScriptMethod method) const;
    void setFinalizer(HostCallback<bool(ScriptObject)> finalizer) const;
    void setPrivateData(const char* key, void* data) const;
    void* getPrivateData(const char* key) const;
    void setPropertyFlag(const char* name, bool readOnly) const;
    void setPropertyOption(const char* name, bool permanent) const;

private:
    Context context_;
    ScriptObject handle_;
};

enum class CallMode { inCurrentEvent = 0, asExternalEvent = 1 };

// One member of one object.
class PropRef {
public:
    // Takes a hold of its own on the object.
    PropRef(ScriptObject object, const char* name, const Context& context);
    PropRef(ScriptObject object, std::int32_t index, const Context& context);
    PropRef(const PropRef& other);
    ~PropRef();
    PropRef& operator=(const PropRef&) = delete;

    Val get() const;
    void set(const Val& value) const;
    bool exists() const; // leaves a pending exception as it is
    PropRef prop(const char* name) const; // of the member's value

    // Call the member as a method of its object.
    Val call0(CallMode mode = {}) const;
    // With `isArgumentList` the elements of `a` are the arguments.
    Val call1(const Val& a, CallMode mode = {}, bool isArgumentList = false) const;
    Val call2(const Val& a, const Val& b, CallMode mode = {}) const;
    Val call3(const Val& a, const Val& b, const Val& c, CallMode mode = {}) const;
    Val call4(const Val& a, const Val& b, const Val& c, const Val& d, CallMode mode = {}) const;

private:
    PropRef(ScriptObject object, Val key, const Context& context);
    Val invoke(std::initializer_list<ScriptValue> arguments, CallMode mode,
        bool isArgumentList = false) const;

    Context context_;
    Val key_;
    ScriptObject object_;
};

Val NewObject(const Context& context, const char* className);
// Constructed with the elements of `arguments`.
Val NewObjectWithArgs(const Context& context, const char* className, const Val& arguments);
Val NewArray(const Context& context);
Val GetGlobalObject(const Context& context);
Val GetDocObject(PDDoc document);

Val MakeErrorValue(
    ScriptObject object, const char* source, const char* errorName, const char* message);
[[noreturn]] void ThrowVal(const Val& value);
[[noreturn]] void RaiseWrapperFailure(ScriptContext context); // which may be null

}
