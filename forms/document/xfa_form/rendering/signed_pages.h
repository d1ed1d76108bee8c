#pragma once

#include <set>
#include <string>

class piDocumentContext;

// Pages that were written when a form was opened stay as they are once somebody has signed them.
// These are the names of the fields that its form shows or hides in contrast to them.
std::set<std::string> FindXFAFieldsUnlikePages(piDocumentContext& form);

// Tells the person of those that `before` doesn't name.
void TellOfXFAFieldsUnlikePages(
    piDocumentContext& form, const std::set<std::string>& now, const std::set<std::string>& before);
