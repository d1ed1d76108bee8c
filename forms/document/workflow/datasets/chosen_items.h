#pragma once

#include "forms/document/xfa_form/field_adaptor.h"

// What people choose in lists and dropdowns, as cells of the table have it: the value that an item
// stands for, several of them between commas. Only dropdowns of XFA forms have what they show.

// What the table of `reader` has for a cell of `own`, which may be the same field of another
// version of the form: where that has numbered its items anew, what they show counts.
CAS::Text ReadChoicesAs(
    const FieldAdaptor& reader, const FieldAdaptor& own, const CAS::Text& choices);
// Whether an item of the one list has another value in the other one.
bool HasOtherCodes(const FieldAdaptor& reader, const FieldAdaptor& own);
// As people see them in the list. What is no item stays as it is.
CAS::Text ShowChoices(const FieldAdaptor& field, const CAS::Text& choices);
