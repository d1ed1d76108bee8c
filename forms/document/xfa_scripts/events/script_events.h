#pragma once

#include "forms/host/script_engine/brackets.h"
#include "forms/xfa/dom/names/codes.h"
#include "forms/xfa/dom/values/script_value.h"

class piDocumentContext;

// What the scripts of a form have in common in both languages.

// An event of the viewer's engine, with the type and name that go with the activity and the
// document's object as its target. It has no more rights than any other of a form. Lent.
ScriptObject NewHostScriptEvent(piDocumentContext& form, XFAActivityCode activity);

// What the viewer's objects are asked meanwhile, they are asked by the form: it opens an event of
// its own, unless the innermost one is that already.
class StHostScriptScope {
public:
    explicit StHostScriptScope(piDocumentContext& form); // 1241 once its document has closed
    ~StHostScriptScope();

    ScriptContext context() const { return context_.get(); }

private:
    xqRef<piDocumentContext> form_;
    StScriptContext context_;
    bool hasEvent_ = false;
};

// Stands around each script: keeps its form alive, and puts it under the limits of all scripts.
class XFAScriptRun {
public:
    XFAScriptRun(piDocumentContext& form, bool isWanted);
    ~XFAScriptRun();
    XFAScriptRun(const XFAScriptRun&) = delete;

    explicit operator bool() const { return document_; } // it may run
    // What one gives that may not: nothing fails its validation.
    XFAScriptValue refusal(XFAActivityCode activity) const;

private:
    xqRef<piDocumentContext> form_;
    PDDoc document_ = nullptr;
};

// As a script of the document.
bool RunScriptFromXQString(PDDoc document, const xqString& script, char** result = nullptr);
