#pragma once

#include "forms/engine/formcalc/calc_value.h"

#include <span>

// What a script reaches of its surroundings. The engine owns none of these objects. They report
// errors with xqCalcException. While a script runs, its engine is busy: a host that runs another
// script meanwhile takes a clone of the engine.

// The objects of the form. In a name, "#0", "#1" and so on stand for the objects that come with it;
// the first may be null.
class ScriptHostIF {
public:
    virtual ~ScriptHostIF() = default;

    // True ends the script.
    virtual bool isCancelled() { return false; }
    // The one object that the name stands for; null when there is none.
    virtual xqObjRef resolveRefs(const xqString& /*name*/, std::span<const xqObjRef> /*objects*/)
    {
        return nullptr;
    }
    // The values that the name stands for. Method calls in the name run.
    virtual std::vector<CalcValue> resolveValues(
        const xqString& /*name*/, std::span<const xqObjRef> /*objects*/)
    {
        return {};
    }
    // The values of what a list holds; nothing for an object that is no list.
    virtual std::optional<std::vector<CalcValue>> valuesOfList(const xqObjRef& /*object*/)
    {
        return std::nullopt;
    }
    virtual void setObjectValue(const xqObjRef& /*object*/, const CalcValue& /*value*/) { }
    virtual void assignAccessor(
        const xqString& /*name*/, std::span<const xqObjRef> /*objects*/, const CalcValue& /*value*/)
    {
    }
};

// Behind GET, PUT and POST. Each answers with a text or an error.
class ProtocolHostIF {
public:
    virtual ~ProtocolHostIF() = default;

    virtual CalcValue get(const xqString& /*url*/) { return CalcValue::makeNumber(0); }
    virtual CalcValue put(
        const xqString& /*url*/, const xqString& /*data*/, const xqString& /*encoding*/)
    {
        return CalcValue::makeNumber(0);
    }
    virtual CalcValue post(const xqString& /*url*/, const xqString& /*header*/,
        const xqString& /*data*/, const xqString& /*contentType*/, const xqString& /*encoding*/)
    {
        return CalcValue::makeNumber(0);
    }
};

// Behind MESSAGEBOX.
class MessageBoxHostIF {
public:
    virtual ~MessageBoxHostIF() = default;

    virtual std::uint32_t show(std::uint32_t type, const xqString& message, const xqString& title)
        = 0;
};

class DebugHostIF {
public:
    virtual ~DebugHostIF() = default;

    // Before a statement with a breakpoint, or where a step ends.
    virtual void onStatement(std::uint32_t /*scriptId*/, std::uint32_t /*line*/) { }
    // Now and then while a script runs.
    virtual void onPoll() { }
};
