#pragma once

#include "forms/util/strings/form_string.h"
#include "pellumo/api/types.h"

#include <functional>
#include <optional>
#include <vector>

class CChkBxBasedField;
class CPDField;

// Values that come from outside, as data or from scripts. A field that has states or items to
// choose from keeps its answer where it knows no such value.

// Whether the form calculates it, or what it shows of an XFA form.
bool IsCalculated(CPDField& field);
// Whether a form in XFA has calculated it. What stands there in data is a total of before.
bool HasXFAResult(CPDField& field);

// What the buttons are to be set to for a text: the text itself when it is a state or an export
// value of one of them, "Off" for words that say so, and the value of the button that has this
// text. Nothing for any other.
std::optional<FormString> FindButtonValue(CChkBxBasedField& buttons, const FormString& text);

// Items are named by their export values, or else by what they show. Answers with the texts that
// the field has refused; several are items of one list.
std::vector<FormString> SetGivenTexts(CPDField& field, const std::vector<FormString>& texts);
std::vector<FormString> SetGivenValue(CPDField& field, CosObj value);
std::vector<FormString> GetTexts(CPDField& field); // by which it could be given its value again

// Sets the values of many fields, in an order in which a script that checks one finds the others.
// What such scripts change of the values that were given is taken back. `set` gets the place of the
// name, and may come twice for a list whose items a script fills: only the last time is final.
void SetGivenFields(PDDoc document, const std::vector<FormString>& names,
    const std::function<void(CPDField&, std::size_t place, bool isFinal)>& set);
