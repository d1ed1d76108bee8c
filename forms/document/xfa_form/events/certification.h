#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/xfa/dom/node/node_ref.h"

class piDocumentContext;

// Whether a form stays as it is once its author has certified it. All checks run, and each that
// fails alerts the person where that is wanted; the message is that of the last one.
struct XFACertifiable {
    bool isCertifiable = true;
    xqString message;
};
struct XFACertifiableCheck {
    bool mayRestoreState = false; // its own, as it opens
    bool showsAlerts = false;
};
XFACertifiable CheckXFAFormCertifiable(piDocumentContext& form, const XFACertifiableCheck& check);

// Whether the form brings no saved state that it would take up when it opens.
bool HasNoXFAFormState(piDocumentContext& form);
// Whether no button sends the data to an address that only the data themselves name.
bool HasNoXFADataSubmitTarget(piDocumentContext& form);

// Whether the configuration wants that signature to be checked; `isListed` when it names those that
// are. Signatures of other kinds than "approval" always are.
bool IsXFAApprovalChecked(
    piDocumentContext& form, const xqString& kind, const xqString& signature, bool& isListed);

bool IsXFAWorkflowServerForm(piDocumentContext& form); // whose fields a form server has added to

// Takes out of an object what its author's secure delivery has added: ciphers of submissions, and
// scripts of its own.
void RemoveXFASecureDelivery(XFANodeImpl& node);
