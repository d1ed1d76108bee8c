#pragma once

#include "forms/document/xfa_form/field_adaptor.h"

// What people choose in lists and dropdowns, as cells of the table have it: the value that an item
// stands for, several of them between commas. Only dropdowns of XFA forms have what they show.

// The choices in `own` as `reader` has them, which may be the same field of another version of the
// form: where that has numbered its items anew, or replaced some, what they show counts.
CAS::Text ReadChoicesAs(
    const FieldAdaptor& reader, const FieldAdaptor& own, const CAS::Text& choices);
// The same for a cell of the table. A list with none of the same texts may be in another language,
// or offer something else, or there is none: the answer's own words are true in all cases.
CAS::Text ReadChoicesForTable(
    const FieldAdaptor& reader, const FieldAdaptor& own, const CAS::Text& choices);
// What people have written where the table has a list: "2" is no code of that.
CAS::Text ReadWordsForTable(const FieldAdaptor& reader, const CAS::Text& words);
// Whether the lists have other values for the same items, or other items for the same values.
bool HasOtherCodes(const FieldAdaptor& reader, const FieldAdaptor& own);
// What was chosen in `own` and is no item of `reader`, as in last year's form, between commas. A
// list in another language has the same codes and none of the texts.
CAS::Text FindChoicesNotOffered(
    const FieldAdaptor& reader, const FieldAdaptor& own, const CAS::Text& choices);
// Whether somebody can choose that in `own` and not in `reader`, by what the items show.
bool IsOwnItem(const FieldAdaptor& reader, const FieldAdaptor& own, const CAS::Text& typed);
// Whether people see one of its items so.
bool ShowsItem(const FieldAdaptor& list, const CAS::Text& text);
// As people see them in the list. What is no item stays as it is.
CAS::Text ShowChoices(const FieldAdaptor& field, const CAS::Text& choices);
