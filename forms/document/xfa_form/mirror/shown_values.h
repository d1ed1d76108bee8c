#pragma once

#include "forms/document/xfa_form/mirror/own_value.h"
#include "forms/xfa/dom/node/node.h"

#include <functional>
#include <vector>

class XFAFieldImpl;
class XFAFormModelImpl;

// Who has written a number into the data: a program as forms store it, or a person as his language
// writes it. In a German form, "1.250" is 1.25 for one, and 1250 for the other. A `foreign` program
// may hand on what a person has typed there.
enum class XFANotation { stored, foreign, typed, unknown };

struct XFAShownValues {
    std::vector<XFANode> read; // the fields that have other values by that
    // Amounts that may be meant otherwise than they were read. The values tell both: "1.250 and not
    // 1,25".
    std::vector<std::pair<XFANode, xqString>> uncertain;

    std::vector<XFAOwnValue> listUncertain() const; // for a message
};

// Numbers, dates and items that stand in the data as their fields show them, which other programs
// write there, become what a person would have typed or chosen. Without `notationOf`, all data are
// from one file, which is written in one way.
XFAShownValues ReadXFAShownValues(
    XFAFormModelImpl& form, const std::function<XFANotation(XFANodeImpl& field)>& notationOf = {});

// Amounts that another program has put into the document's fields alone, and that go into these as
// a person types them: those that mean something else by the marks of the others are written anew,
// in the form's language. Returns those that may still be meant otherwise.
std::vector<XFAOwnValue> ClearUpXFATypedAmounts(
    XFAFormModelImpl& form, std::vector<XFAOwnValue>& values);

// Whether a number field takes thousandths, so that the form itself would store "1.250" for 1.25.
bool HoldsXFAThousandths(XFANodeImpl& field);
bool IsXFAStoredDate(XFAFieldImpl& field, const xqString& value); // or time
