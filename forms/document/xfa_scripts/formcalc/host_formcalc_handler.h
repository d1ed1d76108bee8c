#pragma once

#include "forms/document/xfa_scripts/formcalc/formcalc_handler.h"
#include "forms/engine/formcalc/hosts.h"

class piDocumentContext;

// FormCalc in an open document, whose context must outlive it.
class piFormCalcScriptHandler final : public XFAFormCalcScriptHandler, public ProtocolHostIF {
public:
    explicit piFormCalcScriptHandler(piDocumentContext& form);

    std::unique_ptr<XFAScriptHandler> clone() const override;
    XFAScriptValue execute(
        const xqString& script, const xqString& locale, XFAActivityCode activity) override;
    bool checkCancel() override;

    // Only http and https; any other address gives the error EngineError::notSupported.
    CalcValue get(const xqString& url) override;
    CalcValue put(const xqString& url, const xqString& data, const xqString& encoding) override;
    CalcValue post(const xqString& url, const xqString& header, const xqString& data,
        const xqString& contentType, const xqString& encoding) override;

private:
    ProtocolHostIF* getProtocolHost() override { return this; }

    piDocumentContext& form_;
};
