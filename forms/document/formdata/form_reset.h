#pragma once

#include "pellumo/api/types.h"

// Gives fields their default values, and calculates once afterwards. `fields` is an array of full
// names, in which a group stands for all below it: the fields to reset or, without `include`, those
// to spare. Anything else means the whole form. Names of no field are skipped.
//
// Raises errNotPermitted where the document's security refuses a field; those before it stay reset.
void ResetFormFields(PDDoc document, CosObj fields, bool include);

// For people, who hear what a signature has kept from being reset.
void ResetFormFieldsInView(ViewDoc view, CosObj fields, bool include);

// Who clears a form expects that nobody can read any more what it held. Where somebody has signed
// it, that stays in its file, and the person is told.
void TellOfClearedValuesInFile(ViewDoc view, PDDoc document);
