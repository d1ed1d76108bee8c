#pragma once

#include "pellumo/api/xfa.h"

class piDocumentContext;

// Entries 18, 19, 21 and 57 of the XFA table: the XML signatures of a form, and of any XML.

// The list of them, lent in the context of the document's scripts, which the caller has entered;
// null without a form.
ScriptObject XFAGetSignatureScriptObject(PDDoc document);
// The status of the signature at that index of such a list, -1 for what is no signature.
std::int32_t XFAVerifySignature(ScriptObject signatures, std::int32_t index, bool isInteractive,
    ScriptObject argument, ScriptObject info);
bool XFARegisterSignatureHandler(PDDoc document, XFASignatureHandler handler);

// When a form is opened, and before it is saved; once.
void TellOfChangedSignedData(piDocumentContext& form);

// A new cabinet with one for each signature, or null when that is no XML.
HostCab XFAGetXMLSignatureInfo(const XMLSignatureRequest* request);
