#pragma once

#include "forms/xfa/dom/node/node.h"

#include <unordered_set>
#include <vector>

// While it lives, calculations note what they put something else in the place of.
class XFAReplacedValues {
public:
    XFAReplacedValues();
    ~XFAReplacedValues();
    XFAReplacedValues(const XFAReplacedValues&) = delete;

    struct Value {
        XFANode field;
        xqString text; // before the first calculation; may be empty
        bool isLost() const; // the field has another one now, and no other notation of the same
    };
    // In fields that people may correct: data can't say that somebody did.
    const std::vector<Value>& getValues() const { return values_; }
    const std::vector<Value>& getAll() const { return all_; }

    // Nothing unless one lives.
    static void note(XFANodeImpl& field, const xqString& text);

private:
    std::vector<Value> values_, all_;
    std::unordered_set<const XFANodeImpl*> noted_;
    XFAReplacedValues* const outer_;
};
