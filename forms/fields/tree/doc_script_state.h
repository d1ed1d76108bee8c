#pragma once

#include "forms/fields/tree/calc_order_list.h"
#include "forms/host/values/text.h"
#include "forms/util/strings/form_string.h"
#include "pellumo/api/types.h"

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

class CPDField;
class WrittenNotation;
enum class ForeignAmount;

struct ForeignValue {
    FormString text;
    ForeignAmount meaning{};
};

// What the script layer keeps of one document.
struct DocScriptState {
    // Read from the form when it is first asked for; from then on the form's own array waits for
    // ReleaseDocScriptState.
    std::optional<CalcOrderList> calcOrder;
    bool calculate = true; // as the Doc object's switches of these names say
    bool delay = false;
    std::set<std::u16string> changedMeanwhile; // names of fields, while it calculated nothing
    bool wasFilledInWhenSigned = false; // by somebody, and not only by its author's defaults
    std::optional<bool> wasFilledInBefore; // when the file was opened, once a check box has asked
    bool knowsKeptSignatures = false; // who clears the form or changes it has heard that they stay
    bool wasCleared = false; // for other answers, since somebody has signed it
    std::map<std::string, CAS::Text> signedEntries; // of people, by the names of their fields
    // Widgets that look and say what the last signer has seen, once somebody has asked.
    std::optional<std::unordered_set<CosObj>> signedLooks;
    // Fields of a signed form that another program has filled in in one place alone, with that
    // place.
    std::vector<std::pair<CosObj, CosObj>> filledInPlaces;
    // By the dictionaries of their fields, once somebody has asked.
    std::optional<std::unordered_map<CosObj, ForeignValue>> foreignAmounts;
    // Of a copy without formats, as that form reads it which was the last to do so.
    std::shared_ptr<const WrittenNotation> notation;
    PDDoc readerOfNotation = nullptr;
    // Sets what follows from entries that another program has made, before the next one counts.
    std::function<void()> followFormerEntries;
    std::vector<CAS::Text> onByPage; // names of buttons that the page shows on, and the value off
    // What other places of a field say than the one whose entry counts, by its dictionary.
    // Several items of a list have a line each.
    std::vector<std::pair<CosObj, std::u16string>> otherEntries;
};

// Without `create` null for a document that has none yet.
DocScriptState* GetDocScriptState(PDDoc document, bool create);
// Whether the document calculates: its `calculate`.
bool GetDocCalculateFlag(PDDoc document);
void SetDocCalculateFlag(PDDoc document, bool calculate);
CalcOrderList& GetCalcOrderList(PDDoc document);

void AddFieldToCalcOrder(
    CPDField* field); // at the end, if it has a calculation and isn't there yet
void RemoveFieldFromCalcOrder(CPDField* field);

// With `writeBack` the form gets the calculation order.
void ReleaseDocScriptState(PDDoc document, bool writeBack);
// The same for the order alone, which is read again when it is needed: the switches stay.
void ReleaseCalcOrder(PDDoc document);
void FreeAllDocScriptStates();

// After pages came in from `source`: what was added to the order since `before` was kept is put in
// the order that the source calculates it in, and the rest of it is dropped. The names in
// `document` may start with a prefix that those of the source don't have.
void MergeCalcOrderAfterInsert(
    PDDoc source, PDDoc document, CalcOrderList before, const FormString& prefix = {});
