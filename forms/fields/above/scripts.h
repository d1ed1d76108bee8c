#pragma once

#include "pellumo/api/types.h"

#include <string_view>
#include <vector>

class CPDField;
class CWidget;
class FormString;
struct FieldScripts;

namespace CAS {
class Text;
}

// What fields ask of the scripts of their document. forms/document/scripts/ answers.

// Calculates every field of the document's calculation order. `changed` is what the calculations
// are told as their cause. Nothing happens during such a pass or where scripts are off.
void RunCalculations(PDDoc document, CPDField* changed);
// After several fields have changed, of which an answer that was sent has nothing calculated but
// what asks for them.
void RunCalculationsAfterPause(PDDoc document);
// Nothing is calculated as a plain form is opened. With the first entry, or when the person asks
// for it, prices are set that follow from what another program has entered before.
void FollowFormerEntries(PDDoc document);
// Data have filled in these fields of a plain form: what their scripts would have set at a click,
// or when the field was left, is set as well, except in the fields themselves.
void FollowGivenEntries(PDDoc document, const std::vector<FormString>& names);
// Which of them hold amounts that their scripts would set otherwise, where nobody can write: a
// program without scripts has changed the choice alone.
std::vector<FormString> FindAmountsOfOtherEntries(
    PDDoc document, const std::vector<FormString>& names);
// Calculates this field, and then those whose scripts name what has changed. All others keep their
// values, which somebody may have corrected.
void RunOwnCalculation(CPDField& field);

// Runs the Keystroke or Validate script with the text as what is typed into an empty field. Its
// verdict; the text is what it made of it.
bool RunFieldKeystrokeValidate(FormString& text, const FieldScripts& scripts, Atom trigger,
    CPDField* field, std::uint32_t selectionStart, std::uint32_t selectionEnd);

// Performs the action of a widget's own trigger. If it runs scripts, they see an event "Field" of
// that name, with the field's value where that is wanted. What fails in them is left at that.
void PerformWidgetAction(
    ViewDoc view, CWidget& widget, PDAction action, Atom eventName, bool withValue);

// Runs a PDF text in an event "Exec" of the type "Doc" or "External". False when the script refuses
// its event. `out`, which may be null, gets the event's value unless that is empty: in the host's
// encoding or in UTF-16, for PeluSupport.freeMemory.
bool ExecuteDocScript(PDDoc document, const char* script, char** out, bool asDocEvent);

// The status of the signature in a field, as scripts get it: 3 valid, 4 valid with changes since,
// any other not valid or not known.
int ValidateSignature(PDDoc document, CPDField* field);

// Whether a script has set this property of the document's object to something true.
bool IsDocPropertyTrue(PDDoc document, const char* name);

// Where viewers that are too old for a form find a newer version.
inline constexpr std::string_view viewerUpdateAddress = "https://update.zorvik.example/viewer";

// Stores and runs the document's scripts that ask for a viewer of at least that version, such as
// "6.02"; a higher one that the document asks for stays. Scripts may delete any field. Their
// failures pass through.
void InstallPMDVersionScripts(
    PDDoc document, const CAS::Text& fieldName, std::string_view requiredVersion);
// Takes away the one script that is for this field alone, once no field has the name any more.
void RemovePMDFieldScript(PDDoc document, const CAS::Text& fieldName);
