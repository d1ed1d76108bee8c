#pragma once

#include "pellumo/api/types.h"

class CPDField;

// Whether the document has set off the running script by itself, as it does when it is opened,
// saved or printed. Its events have `setOffByDocument` when one of these has led to them.
bool RunsByItself();
inline constexpr const char* setOffByDocument = "bSetOffByDocument";

// Whether the running script may change the field behind a Field object.
bool CanScriptChangeField(ScriptObject fieldObject);

// No script sets the value of the field whose keystroke, validation or format it is, and no
// calculation that of the field that caused it. `event` is what ESHFT.getCurrentContext answers.
bool CanScriptSetFieldValue(CPDField* field, ScriptObject event);

// Stores the objects of the fields with widgets at and below `field` from `index` on. The next
// index, or -1 with an error raised on `caller`.
std::int32_t AppendTerminalFieldObjects(ScriptContext context, ScriptObject caller, CPDField* field,
    ScriptObject array, std::int32_t index);

// Ends a bracket however its scope is left, with the first of its routines that is set.
template <class Handle> class ReleaseGuard {
public:
    using Routine = void (*)(Handle);

    ReleaseGuard(Handle handle, Routine first, Routine second = nullptr)
        : handle_(handle)
        , routine_(first ? first : second)
    {
    }
    ~ReleaseGuard() { release(); }
    ReleaseGuard(const ReleaseGuard&) = delete;
    ReleaseGuard& operator=(const ReleaseGuard&) = delete;

    void release()
    {
        const Handle handle = handle_;
        handle_ = nullptr;
        if (handle && routine_)
            routine_(handle);
    }

private:
    Handle handle_;
    Routine routine_;
};
