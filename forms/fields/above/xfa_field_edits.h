#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/xfa/dom/node/node_ref.h"
#include "pellumo/api/types.h"

#include <memory>

class CPDField;
class piDocumentContext;

namespace CAS {
class Text;
}

// What an XFA form has to do with the in-place edit of a field that it shows. Fields of documents
// without one are edited all the same.

// Tells the form that the field is entered. To be called before its edit opens.
void FireXFAFieldEntry(PageView pageView, PDAnnot annotation);

// The end of an edit. While one exists the form knows that a value is being committed; at its end
// the form takes the value over from the field and is shown anew.
class XFAFieldCommit {
public:
    XFAFieldCommit(ViewDoc view, CPDField* field);
    ~XFAFieldCommit();
    XFAFieldCommit(const XFAFieldCommit&) = delete;
    XFAFieldCommit& operator=(const XFAFieldCommit&) = delete;

    // A form that is laid out anew with each value takes it in the place of the field.
    bool takesValue() const;
    bool setValue(const CAS::Text& value); // false when the form refuses it
    // Whether the form has another number than that which the field shows: it may be rounded there.
    bool isRounded(const CAS::Text& shown) const;

private:
    xqRef<piDocumentContext> form_; // an interactive one; else null
    CPDField* field_;
    XFANode node_;
};

// Whether an edit ends only because the pages of its form are written anew. It goes on there with
// its text, unless that is rich, and stores nothing before.
bool IsXFAEditMoved(ViewDoc view);

// Drop-down lists. A form may forbid that one opens, and hears before and after.
bool IsXFAOpenForbidden(ViewDoc view);
void FireXFAPreOpen(PageView pageView, PDAnnot annotation);
void FireXFAPostOpen(PageView pageView, PDAnnot annotation);

// The button beside a field for a date, and the calendar that it opens. The button shows as long as
// there is an object; a field that nobody may fill in has none, nor one for a time alone.
class XFADatePicker {
public:
    XFADatePicker(PageView pageView, PDAnnot annotation);
    ~XFADatePicker();
    XFADatePicker(const XFADatePicker&) = delete;
    XFADatePicker& operator=(const XFADatePicker&) = delete;

    void toggle();
    bool isShown() const;
    xqString getDay() const; // of an open calendar: "2031-01-05"
    void show(const xqString& day); // null for the one that the field has
    // True when the calendar has taken the key; Down opens it. One that it has no use for closes
    // it, and is for the text.
    bool keyDown(std::uint16_t key, std::int16_t modifiers);

private:
    class Calendar;
    std::unique_ptr<Calendar> calendar_; // null without a button
};
