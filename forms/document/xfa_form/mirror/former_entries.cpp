/*
 * Brings values from an outdated form, from the document's fields or from a list of replaced
 * values back into the current form. What was filled in is matched node by node through
 * ForEachFormerXFAPart, whereas corrected results are matched by their expressions, or judged by
 * the new result alone. A value put back over a result is set first and then marked with
 * OverrideXFAResult. Entries that found no place are returned to the caller, and lost results can
 * be reported through TellOfRecalculatedXFAValues.
 */
#include "forms/document/xfa_form/mirror/former_entries.h"

#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/import_report.h"
#include "forms/document/xfa_form/mirror/saved_values.h"
#include "forms/document/xfa_form/mirror/stored_values.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/form/calculation/script_dispatchers.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/form/nodes/field_data.h"
#include "forms/xfa/form/nodes/instance_manager.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/queries/field_visiting.h"
#include "forms/xfa/template/queries/known_name.h"
#include "pellumo/api/numeric_text.h"

#include <map>
#include <set>
#include <string_view>

namespace {

// Empty for one that stands in the data as it is.
xqString savedValueOf(XFANodeImpl& saved)
{
    return saved.getTag() == XFATag::field ? GetXFARawValueText(saved) : xqString();
}

// Whatever people enter is marked as something that takes the place of a result.
bool isEntry(XFANodeImpl& saved)
{
    // A node without a value element can't carry the mark, so it is no entry.
    XFANodeImpl* const value = saved.peekElement(XFATag::value);
    return value && value->getFlag(XFATag::override);
}

}

void KeepFormerXFAParts(XFAFormModelImpl& form, XFANodeImpl& outdated)
{
    // Stays in force until the function returns, and so covers each call of restoreUse.
    const XFAModelImpl::Loading quiet(form);
    if (XFANodeImpl* const root = form.getFormRoot())
        ForEachFormerXFAPart(*root, outdated, XFAFormState::restoreUse);
}

// Two sources are tried in turn: the outdated form, if the state still holds one, then the fields
// of the opened document. Either may be missing. The second pass reads the values anew, so it sees
// what the first has put back.
void CompleteShortXFAValues(XFAFormModelImpl& form, PDDoc opened)
{
    XFANodeImpl* const root = form.getFormRoot();
    if (const XFANode outdated = root ? form.state().outdatedForm : nullptr)
        ForEachFormerXFAPart(*root, *outdated, [](XFANodeImpl& field, XFANodeImpl& saved) {
            const xqString value = savedValueOf(saved);
            if (field.getTag() == XFATag::field && HasXFAShortData(field, value))
                SetXFARawValue(field, value);
        });
    if (!root || !opened)
        return;
    VisitFormFields(root, [&](XFANodeImpl& node) {
        const xqString value = GetXFARawValueText(node);
        CPDField* const field = HasXFAShortData(node, value)
            ? FindFieldByName(
                GetAllFields(opened, true), NewFormStringFromXQString(node.getSOMExpression(&form)))
            : nullptr;
        // Only a field that has a saved value but doesn't hold it leads to the trial below.
        if (!field || !HasSavedXFAValue(*field) || HoldsSavedXFAValue(*field))
            return true;
        // The node takes the value of its data on trial, because SaysXFAValue compares the
        // document's field with the node as it stands. If they disagree, the earlier value is put
        // back.
        SetXFARawValue(node, castObject<XFADataValueImpl>(GetXFABoundData(&node))->getValue());
        if (!SaysXFAValue(*field, node))
            SetXFARawValue(node, value);
        return true;
    });
}

std::vector<XFAOwnValue> KeepFormerXFAEntries(XFAFormModelImpl& form, XFANodeImpl& outdated)
{
    XFANodeImpl* const root = form.getFormRoot();
    if (!root)
        return {};
    form.state().keepPageValues(outdated);
    ForEachFormerXFAPart(*root, outdated, [](XFANodeImpl& field, XFANodeImpl& saved) {
        const xqString value = savedValueOf(saved);
        // The saved text must not displace anything newer: it goes only into a field that has no
        // data, isn't calculated and is still unfilled.
        if (!value.isEmpty() && field.getTag() == XFATag::field && !HasXFAFieldData(field)
            && !IsXFACalculated(field) && IsXFAFieldUnfilled(field))
            SetXFARawValue(field, value);
    });
    return FindXFAEntriesWithoutRow(form, outdated);
}

std::vector<XFAOwnValue> FindXFAEntriesWithoutRow(XFAFormModelImpl& form, XFANodeImpl& outdated)
{
    std::vector<XFAOwnValue> gone;
    const auto note = [&](XFANodeImpl& saved) {
        VisitFormFields(&saved, [&](XFANodeImpl& field) {
            const xqString value = isEntry(field) ? savedValueOf(field) : xqString();
            // The expression starts below the outdated form, so "[0]." is put in front:
            // row[3].price[0] is looked up as [0].row[3].price[0]. An entry whose design isn't
            // found is left out, as the design supplies the name to report.
            XFANodeImpl* const design = value.isEmpty()
                ? nullptr
                : FindXFADesign(
                    form, "[0]." + std::string(field.getSOMExpression(&outdated).view()));
            if (design)
                gone.push_back(
                    {NewASTextFromXQString(GetXFAKnownName(design)), NewASTextFromXQString(value)});
            return true;
        });
    };
    // Pairs that are still found together need nothing here, hence the empty callback. Only note
    // collects.
    if (XFANodeImpl* const root = form.getFormRoot())
        ForEachFormerXFAPart(
            *root, outdated, [](XFANodeImpl&, XFANodeImpl&) {}, note);
    return gone;
}

// Returns whether any value was put back. That happens only where the same expression was an entry
// in the outdated form. What is left over is reported as long as an entry of that name, in
// whatever row, is unaccounted for.
bool KeepFormerXFACorrections(PDDoc document, XFAFormModelImpl& form, XFANodeImpl& outdated,
    const XFAReplacedValues& replaced)
{
    XFANodeImpl* const root = form.getFormRoot();
    std::vector<XFAReplacedValues::Value> lost = replaced.getValues();
    std::erase_if(lost, [&](const auto& value) {
        return value.field->getModel() != &form || !value.isLost()
            || value.field->hasCompatibilityFlag(XFACompatibilityFlag::legacyCalcOverride);
    });
    if (!root || lost.empty())
        return false;

    std::set<std::string> corrected;
    std::map<std::string, int> missing; // by their names without rows
    const XFAFormNodes before(outdated);
    for (const XFANode& saved : before.getFields())
        if (isEntry(*saved)) {
            const std::string name(saved->getSOMExpression(&outdated).view());
            corrected.insert(name);
            ++missing[NameInAllXFARows(name)];
        }
    const auto nameOf = [&](const XFAReplacedValues::Value& value) {
        return std::string(value.field->getSOMExpression(root).view());
    };
    // The predicate also does the work. std::erase_if asks it once for each value, so the count
    // goes down by one for each value put back.
    const auto kept = std::erase_if(lost, [&](const auto& value) {
        const std::string name = nameOf(value);
        if (!corrected.contains(name))
            return false;
        --missing[NameInAllXFARows(name)];
        SetXFARawValue(*value.field, value.text);
        OverrideXFAResult(*value.field);
        return true;
    });
    // Others look right only as long as these are calculated.
    if (kept > 0)
        VisitFormFields(root, [&](XFANodeImpl& field) {
            // Their present value isn't changed, only marked. Empty ones stay calculated.
            if (IsXFACalculated(field) && !IsXFAResultOverridden(field)
                && !GetXFARawValueText(field).isEmpty()
                && corrected.contains(std::string(field.getSOMExpression(root).view())))
                OverrideXFAResult(field);
            return true;
        });
    // With entries for price in rows 0 and 1, the count starts at 2. Once row 0 has its value
    // back, 1 is left, and a lost value in row 2 is reported. With an entry in row 0 alone, 0 is
    // left and row 2 goes unmentioned. A name without entries counts as 0 too.
    std::erase_if(
        lost, [&](const auto& value) { return missing[NameInAllXFARows(nameOf(value))] <= 0; });
    TellOfRecalculatedXFAValues(document, lost);
    return kept > 0;
}

// There is no outdated form to compare with, so nothing tells whether a lost amount had been
// entered. The new result decides instead. Returns the fields whose value was put back.
std::vector<XFANode> KeepUncertainXFACorrections(
    PDDoc document, XFAFormModelImpl& form, const XFAReplacedValues& replaced, bool tells)
{
    std::vector<XFAReplacedValues::Value> lost = replaced.getValues();
    std::erase_if(lost, [&](const auto& value) {
        return value.field->getModel() != &form || !value.isLost()
            || !saysAmount(value.text.view());
    });
    std::vector<XFANode> kept;
    std::erase_if(lost, [&](const auto& value) {
        const xqString now = GetXFARawValueText(*value.field);
        // If 12.50 gave way to 0.00 or to nothing, it is put back. If it gave way to 7, the 7
        // stays and the value remains in lost. Empty text is settled first and not read as a
        // number.
        if (!now.isEmpty() && readNumericText(now.view()) != 0.0)
            return false;
        SetXFARawValue(*value.field, value.text);
        OverrideXFAResult(*value.field);
        kept.push_back(value.field);
        return true;
    });
    // Governs the report alone: the values have been put back either way.
    if (tells)
        TellOfRecalculatedXFAValues(document, lost);
    return kept;
}
