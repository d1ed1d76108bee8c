#pragma once

#include "forms/document/xfa_form/mirror/own_value.h"
#include "forms/util/strings/form_string.h"
#include "pellumo/api/types.h"

#include <string_view>
#include <vector>

class CPDField;

// What the scripts of a plain form make of values that somebody has signed: the viewer that he had
// may run none.
class SignedFormChanges {
public:
    // In a form that its author alone has certified, gaps are there to be filled.
    explicit SignedFormChanges(PDDoc document);

    void note(CPDField& field, const FormString& before);
    void tell() const;

private:
    const bool tellsFilled_;
    std::vector<XFAOwnValue> replaced_, filled_;
};

// Before the document's own scripts run. Once they have, the person hears of what they change.
void WatchSignedForm(PDDoc document);
// Before other data come into it, which are no doing of these.
void EndOpeningOfSignedForm(PDDoc document);

// Before the signature covers them. The file has the entries as others have left them.
void NoteStruckOutEntries(PDDoc document, CosObj signatureField);
// Once somebody has signed the open form, who may go on with it.
void NoteEntriesOfSigner(PDDoc document);
// Once he has taken that back: what others have signed is found out again.
void ForgetEntriesOfSigner(PDDoc document);

// Whoever puts something else in the place of what somebody has signed hears that the signature
// stays: once of the entries of an open form, when it is saved.
void TellOfReplacedSignedEntries(PDDoc document);
void TellOfReplacedSignedEntries(PDDoc document, const std::vector<XFAOwnValue>& replaced);
