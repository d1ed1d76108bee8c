#pragma once

#include "forms/document/xfa_scripts/formcalc/formcalc_handler.h"
#include "forms/fields/undo/value_steps.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

// Scripts tell the undo list what they are about to change; here is none.
void KeepFormerXFAState(XFAObjectImpl&, std::string_view) { }

// Stands for a person who cancels scripts that go on for long.
struct ImpatientHandler final : XFAFormCalcScriptHandler {
    using XFAFormCalcScriptHandler::XFAFormCalcScriptHandler;
    int patience = 2000;

    std::unique_ptr<XFAScriptHandler> clone() const override
    {
        return std::make_unique<ImpatientHandler>(getAppModel());
    }
    bool checkCancel() override { return --patience < 0; }
    XFAScriptValue execute(
        const xqString& script, const xqString& locale, XFAActivityCode activity) override
    {
        if ((patience -= 4) < 0)
            ThrowEngineError(XFAError::cancelled);
        return XFAFormCalcScriptHandler::execute(script, locale, activity);
    }
};
