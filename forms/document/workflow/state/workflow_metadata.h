#pragma once

#include "forms/document/workflow/doc_form_state.h"
#include "forms/host/files/path.h"

// What forms, data sets and responses say of their workflow in their own metadata. Where a function
// takes the settings of a distribution, it may add the driver to them.

// "name: value" and a line feed for each property that this version doesn't know.
CAS::Text ListForeignWorkflowProperties(const DocFormState& state);

void RecordDataSetWorkflow(DocFormState& dataSet, CAS::Cab& distribution);
void RecordDistributedForm(
    DocFormState& form, CAS::Cab& distribution, const CAS::Path& dataSetPath);

// Notes in its workflow record that the document only wraps submitted data.
void MarkAsWorkflowEnvelope(PDDoc envelope);

// The person's settings know where the form's data set lies, under the key that this answers.
CAS::Text StoreDataSetLocation(DocFormState& form, const CAS::Path& dataSetPath);
// Of a returned form: the data set that was chosen for the last answer to its mailing, or the file
// that was made for it. No path when none is known.
CAS::Path FindDataSetLocation(const DocFormState& returnedForm);
void RememberDataSetLocation(const DocFormState& returnedForm, const CAS::Path& chosen);

// The full name of the button that sends the form; empty when none is noted. With `addedOnly`, that
// of a button that a distribution has added.
CAS::Text GetSubmitButtonName(const DocFormState& state, bool addedOnly);
void SetSubmitButtonName(DocFormState& state, const CAS::Text& name, bool wasAdded);

// A hidden note on the first page says the same to those that don't read the metadata.
struct FormStateNote {
    CAS::Text initiator; // his address; empty without a note
    CPDField* submitButton = nullptr; // null without a note, or when the form has no such field
};
FormStateNote ReadFormStateNote(const DocFormState& state);
void WriteFormStateNote(DocFormState& state, CAS::Cab& distribution);
