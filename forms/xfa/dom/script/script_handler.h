#pragma once

#include "forms/xfa/dom/names/codes.h"
#include "forms/xfa/dom/names/enums.h"
#include "forms/xfa/dom/values/script_value.h"

#include <vector>

class XFAScriptHandler;

// Follows the scripts of the handlers that it is given to.
class XFAScriptMonitor {
public:
    virtual ~XFAScriptMonitor();
    const std::vector<XFAScriptHandler*>& getHandlers() const { return handlers_; }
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
    void setMonitor(XFAScriptMonitor* monitor); // also: setOwner

    virtual xqString getLanguage() const = 0; // "formcalc"
    virtual std::unique_ptr<XFAScriptHandler> clone() const = 0;
    // Raises xqExFull for a script that fails.
    virtual XFAScriptValue execute(
        const xqString& script, const xqString& locale, XFAActivityCode activity)
        = 0;
    // Whether the last run found all that it referred to. also: reportsErrors
    virtual bool referencesResolved() const { return true; }
    virtual void setOption(const xqString& /* name */, const xqString& /* value */) { }
    virtual xqString getOption(const xqString& /* name */) const { return xqString::getEmpty(); }

    static XFAActivityCode getActivityCode(const xqString& name); // none for an unknown one
    static xqString getActivityName(XFAActivityCode code); // "other" for one without a name
    static std::optional<XFAActivity> getActivityValue(XFAActivityCode code);

private:
    friend class XFAScriptMonitor;
    XFAScriptMonitor* monitor_ = nullptr;
};
