#pragma once

#include <set>
#include <string>

class piDocumentContext;

// Pages that were written when a form was opened stay as they are once somebody has signed them.
// These are the names of the fields that its form shows or hides in contrast to them.
std::set<std::string> FindXFAFieldsUnlikePages(piDocumentContext& form);

// What somebody has signed stays in the file, also where the form has hidden or removed the field
// of the signature. These are the names of such fields.
std::set<std::string> FindXFASignaturesOutOfSight(piDocumentContext& form);

// Each tells the person of those that are new since the last time, and what `told` is then.
void TellOfXFAFieldsUnlikePages(piDocumentContext& form, std::set<std::string>& told);
void TellOfXFASignaturesOutOfSight(piDocumentContext& form, std::set<std::string>& told);
