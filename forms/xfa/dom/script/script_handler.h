#pragma once

#include "forms/xfa/dom/names/codes.h"
#include "forms/xfa/dom/names/enums.h"
#include "forms/xfa/dom/values/script_value.h"

// Runs the scripts of one language, against the context node of the application model.
class XFAScriptHandler {
public:
    virtual ~XFAScriptHandler();

    virtual xqString getLanguage() const = 0; // "formcalc"
    virtual std::unique_ptr<XFAScriptHandler> clone() const = 0;
    // Raises xqExFull for a script that fails.
    virtual XFAScriptValue execute(
        const xqString& script, const xqString& locale, XFAActivityCode activity)
        = 0;
    // Whether the last run found all that it referred to. also: reportsErrors
    virtual bool referencesResolved() const { return true; }

    static XFAActivityCode getActivityCode(const xqString& name); // none for an unknown one
    static xqString getActivityName(XFAActivityCode code); // "other" for one without a name
    static std::optional<XFAActivity> getActivityValue(XFAActivityCode code);
};
