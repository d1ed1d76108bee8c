#pragma once

#include "forms/host/files/path.h"

// The forms that the person has sent out, as they went last. He fills in, moves and changes his own
// file of them, but whoever gets the form later gets a blank one.

// The identifiers of those that were mended, each with a blank behind it, in the workflow's record.
inline constexpr const char* mendedFormsInRecord = "mendedForms";

void KeepSentForm(const CAS::Text& workflowId, const CAS::Path& form); // where there is room
enum class MendedForm {
    none,
    goesOut,
    staysBehind,
    replaced, // by one that doesn't return its answers to this collection
};
// Takes over what he has mended since in his own file, as a price, if that may go out as it is: it
// is blank, and still that form.
MendedForm KeepMendedForm(const CAS::Text& workflowId, const CAS::Path& own);
void ForgetSentForm(const CAS::Text& workflowId);
// The form from which a copy went out stays the person's own. What he mends there doesn't reach
// anybody, which he may not know.
void NoteOriginal(const CAS::Text& workflowId, const CAS::Path& original);
// Its path, if it has become another version since, and not that which people get. Else none.
CAS::Path FindMendedOriginal(const CAS::Text& workflowId);
// There may be no file, and without a folder for the person's data no path.
CAS::Path PlaceOfSentForm(const CAS::Text& workflowId);
