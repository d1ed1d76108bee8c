#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/xfa/dom/node/node_ref.h"

#include <unordered_map>

// What the barcodes of a form showed when it was opened. A page may hold their pictures from then,
// which serve as long as the values are the same.
class XFABarcodeValues {
public:
    void record(const XFANode& formModel); // null has none
    // Once changed, it stays so, though the value may come back. False for a field that came later.
    bool hasChanged(XFANodeImpl& field);

private:
    struct Value {
        xqString text;
        bool isChanged = false;
    };
    std::unordered_map<xqString, Value> values_; // by the fields' expressions
};
