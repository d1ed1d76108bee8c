#pragma once

#include "forms/xfa/dom/node/node.h"

#include <unordered_set>
#include <vector>

class XFAFieldImpl;
class XFAFormModelImpl;

// Numbers, dates and items that stand in the data as their fields show them, which other programs
// write there, become what a person would have typed or chosen. Fields in `locked` stay as they
// are. Answers with those that have changed.
std::vector<XFANode> ReadXFAShownValues(
    XFAFormModelImpl& form, const std::unordered_set<const XFANodeImpl*>& locked = {});

bool IsXFAStoredDate(XFAFieldImpl& field, const xqString& value); // or time
