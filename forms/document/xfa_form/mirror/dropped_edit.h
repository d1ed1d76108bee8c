#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/xfa/dom/node/node.h"

#include <utility>
#include <vector>

class piDocumentContext;

// Whoever drops an edit has entered nothing: what its `change` events have made of other fields
// goes with it. For forms whose fields don't show that at once.
class XFADroppedEdit {
public:
    void keepBefore(XFANodeImpl& edited); // before each event; only the first one counts
    void forget() { values_.clear(); }
    // Not where the field has taken what was typed, as when the form was saved meanwhile.
    void takeBack(piDocumentContext& form, const XFANode& edited);

private:
    std::vector<std::pair<XFANode, xqString>> values_; // of all fields
};
