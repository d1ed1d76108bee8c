/*
 * Keeps a record of script state for each document that has asked for one, and with it the order
 * in which fields calculate. The order is read from the form on first demand and changed in memory
 * from then on. Releasing it, alone or with the whole record, takes it out of memory before the
 * form gets it. A merge after inserted pages writes to the form at once and drops the copy in
 * memory.
 */
#include "forms/fields/tree/doc_script_state.h"

#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

namespace {

std::unordered_map<PDDoc, DocScriptState>& states()
{
    static std::unordered_map<PDDoc, DocScriptState> all;
    return all;
}

// The name that a field had before it got the prefix.
FormString withoutPrefix(const FormString& fullName, const FormString& prefix)
{
    // Cuts by length alone, without comparing the text: with the prefix "P1." three characters go,
    // and "P1.total" becomes "total".
    FormString name = fullName;
    if (prefix)
        name.dropChars(prefix.charCount());
    return name;
}

}

DocScriptState* GetDocScriptState(PDDoc document, bool create)
{
    if (create)
        return &states()[document];
    const auto known = states().find(document);
    return known == states().end() ? nullptr : &known->second;
}

bool GetDocCalculateFlag(PDDoc document)
{
    const DocScriptState* state = GetDocScriptState(document, false);
    // A document without a record calculates, and asking doesn't make one.
    return !state || state->calculate;
}

void SetDocCalculateFlag(PDDoc document, bool calculate)
{
    GetDocScriptState(document, true)->calculate = calculate;
}

CalcOrderList& GetCalcOrderList(PDDoc document)
{
    if (auto& known = GetDocScriptState(document, true)->calcOrder)
        return *known;
    // Reading it makes fields, whose scripts may ask for the order too.
    CalcOrderList list = ReadCalcOrder(document);
    // The record is looked up again after the read, and emplace replaces an order that a nested
    // call has stored meanwhile.
    return GetDocScriptState(document, true)->calcOrder.emplace(std::move(list));
}

void AddFieldToCalcOrder(CPDField* field)
{
    if (!HasCalculation(field->getDict()))
        return;
    CalcOrderList& order = GetCalcOrderList(field->getDocument());
    if (order.indexOfName(field->getFullName()) < 0)
        order.insertField(CalcOrderList::atEnd, field);
}

void RemoveFieldFromCalcOrder(CPDField* field)
{
    CalcOrderList& order = GetCalcOrderList(field->getDocument());
    order.removeAt(order.indexOfName(field->getFullName()));
}

void ReleaseDocScriptState(PDDoc document, bool writeBack)
{
    // Taken out of the map first, so whoever asks for the state during the write doesn't get this
    // one.
    const auto state = states().extract(document);
    if (state && state.mapped().calcOrder && writeBack)
        WriteCalcOrder(document, *state.mapped().calcOrder);
}

void ReleaseCalcOrder(PDDoc document)
{
    if (DocScriptState* state = GetDocScriptState(document, false); state && state->calcOrder)
        WriteCalcOrder(document, *std::exchange(state->calcOrder, std::nullopt));
}

void FreeAllDocScriptStates()
{
    states().clear();
}

void MergeCalcOrderAfterInsert(
    PDDoc source, PDDoc document, CalcOrderList before, const FormString& prefix)
{
    const CalcOrderList now = GetCalcOrderList(document);
    if (now.count() <= before.count())
        return;
    const CalcOrderList sourceOrder = GetCalcOrderList(source);
    CPDFieldTree* tree = GetAllFields(document, true);
    std::vector<std::pair<std::int32_t, CPDField*>> added; // with their places in the source
    // New entries are expected behind the former ones: with 2 before and 5 now, places 2 to 4 are
    // looked at. One without a field, or unknown to the source's order, is left out.
    for (std::int32_t i = before.count(); i < now.count(); ++i)
        if (CPDField* field = now.fieldAt(tree, i))
            if (const std::int32_t place
                = sourceOrder.indexOfName(withoutPrefix(field->getFullName(), prefix));
                place >= 0)
                added.emplace_back(place, field);
    std::stable_sort(
        added.begin(), added.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    for (const auto& [place, field] : added)
        before.insertField(CalcOrderList::atEnd, field);
    WriteCalcOrder(document, before);
    // The next request reads the merged order from the form.
    GetDocScriptState(document, true)->calcOrder.reset();
}
