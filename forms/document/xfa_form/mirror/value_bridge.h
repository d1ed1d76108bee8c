#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/xfa/dom/node/node_ref.h"

class CPDField;
class piDocumentContext;
class XFAExclGroupImpl;
class XFAFieldImpl;

// Moves a value between a field of the document and the form field, or exclusion group, that it
// shows. What one side hears of the other's change is not sent back.
class piFieldValueBridge {
public:
    piFieldValueBridge(piDocumentContext& form, CPDField& field, XFANode node)
        : form_(form)
        , field_(field)
        , node_(std::move(node))
    {
    }

    // What the person has typed is read by the field's edit picture, and takes the place of what is
    // calculated. False when the form has that value already.
    bool pushToXFA(const xqString& value, bool isTyped);
    void pullFromXFA();
    void setZazoFormValue(const xqString& value); // in the document alone
    xqString getValueText() const; // as the document's field is to have it

private:
    bool pushToField(const xqString& text, bool isTyped);
    bool pushToGroup(const xqString& value, bool isTyped);
    XFANode findPressedMember() const;
    void showGroup(XFAExclGroupImpl& group);
    bool isSignedAsShown() const;

    piDocumentContext& form_;
    CPDField& field_;
    XFANode node_;
};

// Fields of documents and widgets have carriage returns where the form's data has line feeds.
xqString WithLineFeeds(xqString text);
// Into the "value" of a field: markup as such, and any other text as it is.
void SetXFARichText(XFANodeImpl& value, const xqString& text);
// To be called for what a person enters: it holds where a result stood.
void MarkXFAEntry(XFANodeImpl& field);
// Whether the field has another number than this text says, which it may show all the same.
bool IsXFARoundedTo(XFAFieldImpl& field, const xqString& text);
// What a person has typed: as the field is edited, or as it shows its value.
void SetXFATypedValue(XFAFieldImpl& field, const xqString& text);
// The same in an edit, whose person hears of a year that he might have meant otherwise.
void SetXFAEntry(XFAFieldImpl& field, const xqString& text);
// That alone, of a date that the field has taken from the text in the place of the one before.
void TellOfXFACentury(XFAFieldImpl& field, const xqString& text, const xqString& before);
// The number in such a text, or in one that plain forms read as an amount; empty when there is none
// that the field can hold.
xqString ReadXFATypedAmount(XFAFieldImpl& field, const xqString& text);
// Tells of a number that was typed and has too many digits. The old value stands.
void RefuseXFANumber(XFAFieldImpl& field, const xqString& text);
// Whether the last text that was typed into any field was for this one, and no number that it
// takes. Answered once.
bool TakeXFARefusal(const XFANode& field);
// Before that, its error goes: who brings many values names all that were refused at once.
void DropXFARefusalError(const XFANode& field);
// After such a refusal, the field's data get the amount or the text all the same, as when they are
// imported: what somebody has written for a number or date in another program is his answer. False
// without data.
bool KeepXFAWords(XFANodeImpl& field, const xqString& text);
// As the form reads what somebody has typed or chosen in another viewer, without its formatting.
// False for words that it can't keep.
bool SetXFAAnswer(XFANodeImpl& field, const xqString& answer);
