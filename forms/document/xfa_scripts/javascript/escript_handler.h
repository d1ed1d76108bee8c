#pragma once

#include "forms/xfa/dom/script/script_handler.h"

class piDocumentContext;
class XFAAppModelImpl;

// JavaScript in an open document, whose context must outlive it. A script that fails is shown on
// the console, and gives the empty value.
class piEScriptHandler final : public XFAScriptHandler {
public:
    explicit piEScriptHandler(piDocumentContext& form);

    xqString getLanguage() const override { return "javascript"_xq; }
    std::unique_ptr<XFAScriptHandler> clone() const override;
    XFAScriptValue execute(
        const xqString& script, const xqString& locale, XFAActivityCode activity) override;
    void checkSyntax(const xqString&) override { }
    void nodeRemoved(XFANodeImpl& node) override;

private:
    piDocumentContext& form_;
    XFAAppModelImpl& appModel_;
};

// Such as "XFA:form[0]:total[0]:calculate".
xqString MakeXFAScriptLabel(XFANodeImpl& node, const xqString& activity);

// When the engine announces itself, it learns of `xfa` and of the scripts of forms.
void RegisterXFAScripting();
