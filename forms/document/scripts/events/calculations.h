#pragma once

#include "forms/document/xfa_form/mirror/own_value.h"
#include "pellumo/api/types.h"

#include <functional>
#include <set>
#include <string>
#include <vector>

class CPDField;
class FormString;

// Calculations for callers who say themselves what causes them. RunCalculations is the usual way.

struct CalculationCause {
    ScriptObject source = nullptr; // the caller keeps it alive
    Atom type;
    Atom name;
};

// Whether a result takes the place of what the field holds; `asksForFields` says that the script
// has read others, and `asked` which ones.
using FieldNames = std::set<std::u16string>;
using ResultTest = std::function<bool(
    CPDField&, const FormString& result, bool asksForFields, const FieldNames& asked)>;
struct UncalculatedValues {
    std::vector<XFAOwnValue> words; // what was asked for as a number, and is none
    std::vector<XFAOwnValue> ofItsDay; // what lacks an amount that depends on the day
    // Fields whose scripts call functions that are gone, and those calculated of these.
    FieldNames withoutFunctions;
};
// Calculates an answer whose sender's viewer may have run no scripts. What `replaces` refuses
// stays, and the calculations behind it count with that. So does what depends on the day, which is
// another one now. Of fields `withoutFunctions`, the caller knows already that they are so.
UncalculatedValues RunCalculationsOfAnswer(
    PDDoc answer, const ResultTest& replaces, FieldNames withoutFunctions = {});

// While that goes on, nobody is to hear of each total that is no number. He hears why it is none.
bool IsCompletingAnswer();

// Has the barcodes of a form that is being opened say what its fields say: programs without scripts
// leave them as they were.
void WatchBarcodes(PDDoc document);

bool IsCalculating(); // a script's result may be on its way into its field
bool IsCalculatingBarcode();

// A script reads what the field holds.
void NoteAskedField(CPDField& field);
// False for a calculation that has asked for nothing that has changed, or for today's date, in an
// answer that was sent: it changes no field there.
bool DoesCalculationCount();

void RunFieldCalcOrderLoop(PDDoc document, const CalculationCause& cause, bool showWaitCursor);
// A host error ends the event silently.
void RunFieldCalculateEvent(PDDoc document, CPDField& field, const CalculationCause& cause);

// The cabinet, which may be null, loses "asType", "asName" and "esoSource" to the event; its other
// entries become properties of the event's source.
bool RunCalculationsWithCab(PDDoc document, HostCab cabinet);
void RunWidgetCalculateEvent(PDAnnot widget, HostCab cabinet);
