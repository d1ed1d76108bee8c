#pragma once

#include "pellumo/api/types.h"

// The context is entered while this lives. Temporary values that are made meanwhile go with it.
class StScriptContext {
public:
    explicit StScriptContext(ScriptContext context);
    explicit StScriptContext(PDDoc document); // the context of its scripts
    ~StScriptContext();
    StScriptContext(const StScriptContext&) = delete;
    StScriptContext& operator=(const StScriptContext&) = delete;

    ScriptContext get() const { return context_; }

private:
    ScriptContext context_;
};

// The context is entered and an event "Exec" of that type is the current one while this lives. Its
// end drops a pending exception.
class StExecEvent {
public:
    StExecEvent(ScriptContext context, Atom type);
    ~StExecEvent();

private:
    StScriptContext context_;
};
