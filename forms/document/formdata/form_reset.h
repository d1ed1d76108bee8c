#pragma once

#include "forms/document/xfa_form/mirror/own_value.h"
#include "forms/host/values/text.h"
#include "forms/util/strings/form_string.h"
#include "pellumo/api/types.h"

#include <vector>

class FieldAdaptor;

bool HoldsEntries(PDDoc document); // of people, where they see them

// Gives fields their default values, and calculates once afterwards. `fields` is an array of full
// names, in which a group stands for all below it: the fields to reset or, without `include`, those
// to spare. Anything else means the whole form. Names of no field are skipped.
//
// Raises errNotPermitted where the document's security refuses a field; those before it stay reset.
void ResetFormFields(PDDoc document, CosObj fields, bool include);

// Resets all of it for whoever fills it in next. What scripts have shown, hidden, locked or written
// for the former answers is as in a blank form that is opened, too, unless something is signed. The
// parts of an XFA form are made anew, so no script of it may call this.
void ClearForm(PDDoc document);

// For people, who hear what a signature has kept from being reset, and what has gone unseen.
void ResetFormFieldsInView(ViewDoc view, CosObj fields, bool include);

// Who clears a form for somebody else expects that he can sign it. Tells him once which fields stay
// signed, of those that were to be reset. A certification is the author's, and is to stay.
void TellOfKeptSignatures(ViewDoc view, PDDoc document, CosObj fields, bool include);

// Tells the person what others can still read in a document that was reset for them without a view:
// what a signature locks, in a signed file all that was there before, and data without fields.
void TellWhatClearingLeaves(ViewDoc view, PDDoc document);
// A reset leaves them in an XFA form: other programs may need them.
void TellOfDataWithoutFields(PDDoc document);

// What a form holds where nobody sees it: entries of a person, or what it calculates with. Who
// clears it hears what has gone.
class HiddenEntries {
public:
    explicit HiddenEntries(PDDoc document); // before it is cleared
    void leaveOut(
        const std::vector<FormString>& named); // who names nothing that is seen knows what goes
    void tellOfCleared(ViewDoc view) const; // afterwards; the view may be that of its original

private:
    struct Entry {
        CAS::Text field;
        XFAOwnValue shown; // as people know it
    };
    const PDDoc document_;
    std::vector<Entry> entries_;
};
