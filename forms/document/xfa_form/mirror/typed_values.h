#pragma once

class piDocumentContext;

// A form that isn't interactive is never merged: its fields are the document's alone. What was
// typed into them goes into the form's data all the same, before anybody reads or saves those. No
// script runs, and other values stay as they are on both sides.
void StoreTypedValues(piDocumentContext& form);
// Its fields show the data that have come in place of the former.
void ShowNewValues(piDocumentContext& form);
// What another program has filled into its fields alone counts as typed from then on.
void NoteValuesTypedElsewhere(piDocumentContext& form);
