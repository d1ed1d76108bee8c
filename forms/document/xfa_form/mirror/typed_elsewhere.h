#pragma once

#include "forms/document/xfa_form/mirror/shown_values.h"
#include "forms/xfa/dom/node/node.h"
#include "pellumo/api/types.h"

#include <unordered_map>
#include <utility>

class XFAFormModelImpl;

// What the data said before, and since.
using XFAChangedData = std::unordered_map<const XFANodeImpl*, std::pair<xqString, xqString>>;

// Which fields of an XFA form somebody has filled in in another program that writes into the data
// what was typed, letter for letter, and calculates nothing. Values that were in the data before
// are as a program has stored them.
class XFATypedElsewhere {
public:
    // The form is merged, and no value has been taken from the document's fields.
    XFATypedElsewhere(PDDoc document, XFAFormModelImpl& form);

    XFANotation notationOf(XFANodeImpl& field) const; // of a number
    // Nobody knows which results of this form, which nobody had saved, somebody has typed.
    bool mayHaveCorrected() const;
    // What the form calculates there, and people may correct.
    bool hasCorrected(XFANodeImpl& field) const;
    // What they have typed where nobody may correct the form, which calculates that again. Empty
    // where there is no such thing.
    xqString findForbiddenCorrection(XFANodeImpl& field) const;

    bool mayHaveAny() const { return mayHaveAny_ || !data_.empty(); }
    // Other data have come since the form was saved, and lists that scripts had filled may be those
    // of another choice.
    bool mayHaveOtherChoices() const;
    // So they have for this field, or a browser has filled it in.
    bool hasOtherData(XFANodeImpl& field) const;
    // A browser has written this field's data last, and the document's field alike. Where that says
    // something else, somebody has put it right since.
    bool hasDataOfBrowser(XFANodeImpl& field) const;
    // No browser has written them.
    bool hasDataOfOthers(XFANodeImpl& field) const;
    // What they said before one has changed them; empty where nobody knows.
    xqString getDataBefore(XFANodeImpl& field) const;
    // Nobody has changed them since the form was saved, but for what a browser has changed beside
    // them.
    bool hasDataAsSaved(XFANodeImpl& field) const;
    // Not for a date, into which scripts may write that of the day. To be asked before they run.
    bool hasOtherDate(XFANodeImpl& field) const;

private:
    const PDDoc document_;
    XFAFormModelImpl& form_;
    XFAChangedData data_; // by a browser
    bool isChangeKnown_ = false;
    bool mayHaveAny_ = false; // a browser has changed some, and nobody knows which
    bool isForeign_ = false; // an unknown program has written data since the form was saved
};
