#pragma once

#include "forms/host/values/text.h"
#include "forms/xfa/dom/node/node_ref.h"
#include "pellumo/api/types.h"

#include <string_view>
#include <vector>

class CPDField;
class CWidget;
enum class FormsPreference;

// Entries that a person typed before are offered again. Nothing here raises a host error.

void InitAutoFill(); // reads the files, the first time
void TermAutoFill(); // writes them, if there can be anything to write
bool HasAutoFillEntries();

// What is typed into a document is learnt when it closes without unsaved changes, and the person
// still wants that.
void PrimeAutoFillForPageView(PageView pageView); // with the fields of the pages now shown
void AddDocFieldToAutoFill(ViewDoc view, CPDField* field);
void RecordAutoFillValue(ViewDoc view, const CAS::Text& key, const CAS::Text& value);
void RecordTextFieldValueForAutoFill(ViewDoc view, CPDField* field, const CAS::Text& value);
// After Undo, where the form is cleared, or rows go: what no field holds any more isn't offered.
void ForgetGoneAutoFillValues(ViewDoc view);
// The form's data has been saved or has left: what stands there now is learnt, whatever is typed
// later. The view may be null.
void SetAutoFillKeepEntries(ViewDoc view);
// The same for a form that is sent, and that people seldom go on in: all their programs offer it
// from now on.
void LearnSentAutoFillEntries(ViewDoc view);
void EndAutoFillForDocument(ViewDoc view);

// The person's preference for one document, which can forbid the completion of what is typed into
// it.
bool GetFormsBoolPreference(FormsPreference id, PDDoc document);

// Whether entries of the field may be kept: never those of passwords, or of hidden, read-only or
// multi-line fields.
bool IsAutoFillTextField(CPDField* field);
bool IsAutoFillFieldInSight(CWidget& widget); // nothing is offered where nobody would see it
bool IsAutoFillXFAField(const XFANode& field);
bool IsAutoFillStorableValue(const CAS::Text& value); // numbers only when the person wants that
CAS::Text GetAutoFillFieldKey(CPDField& field);

// Of the likeliest entries that go on from the start, so many, without those that don't fit into
// the field. Weights go from 0 to 1.
std::vector<CAS::Text> GetAutoFillSuggestions(ViewDoc view, CPDField* field, std::size_t atMost,
    double minimumWeight, const CAS::Text& start = {});
std::vector<CAS::Text> GetXFAAutoFillSuggestions(ViewDoc view, const XFANode& field,
    std::size_t atMost, double minimumWeight, const CAS::Text& start = {});

// Whether a script has put letters or digits into what was typed: then nobody has entered that, and
// it isn't recorded. Capitals and marks are none of them, and it may leave some out.
bool HasForeignLetters(std::string_view typed, std::string_view written);

// Whether a typed text may be meant as it is, however many entries go on from it: one that is an
// entry itself, or that ends in a number. The list alone offers these then.
bool MayBeWholeAutoFillEntry(const CAS::Text& typed);

// The list of entries under the field that is being edited. It shows those that go on from the
// text, or none. There is one list, but every window may have an edit.
void ShowAutoFillList(PageView pageView, PDAnnot annotation, const CAS::Text& text);
bool IsAutoFillListVisible(PageView pageView);
void SendKeyToAutoFillList(std::uint16_t key, std::int16_t modifiers); // arrows choose
void CloseAutoFillListOnSelectionEvent(ViewDoc view, Atom selectionType, void* clientData);
