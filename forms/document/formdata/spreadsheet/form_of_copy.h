#pragma once

#include "forms/document/formdata/form_scripts.h"
#include "forms/document/formdata/spreadsheet/item_texts.h"
#include "pellumo/api/types.h"

#include <optional>

// Programs that fill in a form may leave out its scripts or its XFA part. The form itself then does
// for such a copy what these did, unless the copy says that it is one of another form, such as last
// year's: nobody knows what that one calculates.

// Whether codes in the lists of the copy stand for other items than in the form. Its identifier
// says less: copies of a form that has none get one each.
bool HasListsOfOtherForm(PDDoc copy, PDDoc form);

// The lists of an XFA answer, if they aren't as its template has them, since its scripts fill them.
// The document itself stays as it is.
std::optional<FormLists> ReadScriptedLists(PDDoc answer);

// Scripts offer each sender what belongs to his other answers.
bool ChangesLists(const FormScripts& scripts);
