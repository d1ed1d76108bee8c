#pragma once

#include "pellumo/api/types.h"

#include <memory>

class XFAAppModelImpl;
class XFAConnectionSetProxy;
class XFAObjectImpl;
class piDocumentContext;

// What an XFA form asks of its scripts and its web services. forms/document/xfa_scripts/ answers.

// Gives the form's models `$host`, `$signature` and `$encryption`, and both languages.
void InstallXFAScripting(piDocumentContext& form);

// Lets the form model submit, call web services and reach its server.
void InstallXFAWebServices(piDocumentContext& form);
// Calls the web services of the form's connections.
std::unique_ptr<XFAConnectionSetProxy> NewXFAWebServiceProxy(piDocumentContext& form);

// The JavaScript engine's object for one of the form's. It is lent, in a context that has been
// entered.
ScriptObject GetXFAScriptObject(
    ScriptContext context, XFAObjectImpl& object, XFAAppModelImpl& appModel);
// Scripts that still hold such objects get nothing from them afterwards.
void ReleaseXFAScripting(XFAAppModelImpl& appModel, bool keepsRoot = false);
