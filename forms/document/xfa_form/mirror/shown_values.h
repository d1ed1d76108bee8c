#pragma once

#include "forms/xfa/dom/node/node.h"

#include <functional>
#include <vector>

class XFAFieldImpl;
class XFAFormModelImpl;

// Numbers, dates and items that stand in the data as their fields show them, which other programs
// write there, become what a person would have typed or chosen. `isTyped` tells of a number that
// looks stored whether somebody has typed it. Answers with those that have changed.
std::vector<XFANode> ReadXFAShownValues(
    XFAFormModelImpl& form, const std::function<bool(XFANodeImpl& field)>& isTyped = {});

// Whether a number field takes thousandths, so that the form itself would store "1.250" for 1.25.
bool HoldsXFAThousandths(XFANodeImpl& field);
bool IsXFAStoredDate(XFAFieldImpl& field, const xqString& value); // or time
