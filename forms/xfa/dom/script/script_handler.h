#pragma once

#include "forms/engine/base/exceptions.h"
#include "forms/xfa/dom/names/codes.h"
#include "forms/xfa/dom/names/enums.h"
#include "forms/xfa/dom/values/script_value.h"

#include <vector>

class XFANodeImpl;
class XFAScriptHandler;

// Follows the scripts of the handlers that it is given to.
class XFAScriptMonitor {
public:
    virtual ~XFAScriptMonitor();
    const std::vector<XFAScriptHandler*>& getHandlers() const { return handlers_; }

    // Gives the number by which the script is named from then on.
    using ScriptId = std::uint32_t;
    static constexpr ScriptId noScript = ~ScriptId();
    virtual ScriptId scriptStarting(XFAScriptHandler&, const xqString& /* script */,
        XFANodeImpl& /* context */, XFAActivityCode)
    {
        return noScript;
    }
    virtual void scriptRunning(ScriptId) { } // it has compiled
    virtual void scriptEnded(ScriptId, const XFAScriptValue& /* result */) { }
    virtual void valueResolved(const xqString& /* reference */, const XFAScriptValue&) { }
    virtual void debugNotify(ScriptId, std::uint32_t /* line */) { } // at a breakpoint or step
    virtual void debugEvent() { } // now and then while a script runs
    virtual void handlerRemoved(XFAScriptHandler&) { } // which may be in its destructor

private:
    friend class XFAScriptHandler;
    std::vector<XFAScriptHandler*> handlers_;
};

// Runs the scripts of one language, against the context node of the application model.
class XFAScriptHandler {
public:
    explicit XFAScriptHandler(XFAScriptMonitor* monitor = nullptr) { setMonitor(monitor); }
    XFAScriptHandler(const XFAScriptHandler& other) { setMonitor(other.monitor_); }
    XFAScriptHandler& operator=(const XFAScriptHandler&) = delete;
    virtual ~XFAScriptHandler() { setMonitor(nullptr); }

    XFAScriptMonitor* getMonitor() const { return monitor_; }
    void setMonitor(XFAScriptMonitor* monitor);

    virtual xqString getLanguage() const = 0; // "formcalc"
    virtual std::unique_ptr<XFAScriptHandler> clone() const = 0;
    // Raises xqExFull for a script that fails.
    virtual XFAScriptValue execute(
        const xqString& script, const xqString& locale, XFAActivityCode activity)
        = 0;
    // A faulty script raises this, where the language can tell without running it.
    struct scriptException : xqExFull {
        std::uint64_t line = 0;
        std::uint32_t kind = 0;
    };
    virtual void checkSyntax(const xqString& script) = 0;
    // Whether the last run found all that it referred to.
    virtual bool referencesResolved() const { return true; }
    virtual void setOption(const xqString& /* name */, const xqString& /* value */) { }
    virtual xqString getOption(const xqString& /* name */) const { return xqString::getEmpty(); }
    virtual XFAVersion getVersion() const { return 0; } // of XFA, whose language it knows
    virtual void nodeRemoved(XFANodeImpl&) { } // with all below it

    // For debuggers. False or nothing from a handler that can't be debugged.
    struct Variable {
        xqString name;
        XFAScriptValue value;
    };
    virtual bool debugCommand(std::uint32_t /* command */) { return false; }
    virtual bool setBreakpoint(
        XFAScriptMonitor::ScriptId, std::uint32_t /* line */, bool /* isOn */)
    {
        return false;
    }
    virtual std::optional<std::vector<xqString>> getCallStack() { return std::nullopt; }
    virtual std::optional<std::vector<Variable>> getVariables() { return std::nullopt; }

    static XFAActivityCode getActivityCode(const xqString& name); // none for an unknown one
    static xqString getActivityName(XFAActivityCode code); // "other" for one without a name
    static std::optional<XFAActivity> getActivityValue(XFAActivityCode code);

private:
    friend class XFAScriptMonitor;
    XFAScriptMonitor* monitor_ = nullptr;
};
