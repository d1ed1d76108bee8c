/*
 * Finds the amounts that stand in place of calculated ones in an XFA form, and decides after an
 * import which may stay. The constructor stores, for each such field, the result of the
 * calculation and not the amount put in its place. dropOutdated compares that with the result
 * after the import and with the amounts in the data.
 */
#include "forms/document/formdata/import/corrections.h"

#include "forms/document/formdata/import/misfits.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/xfa/form/calculation/queues.h"
#include "forms/xfa/form/calculation/script_dispatchers.h"
#include "forms/xfa/form/model/form_model.h"

#include <optional>

namespace {

std::optional<xqString> resultOf(XFANodeImpl& node)
{
    // A result that is null counts as an empty text, whereas nullopt means that there is no result
    // at all.
    const std::optional<XFAScriptValue> result = FindXFAResult(node);
    return result ? std::optional{result->isNull() ? xqString{} : result->toString()}
                  : std::nullopt;
}

}

XFACorrections::XFACorrections(PDDoc document)
    : document_{document}
{
    if (!HasXFAForm(document))
        return;
    GetAllFields(document, true)->forEachField(true, [&](CPDField* field) {
        const XFANode node = field->getXFANode(true);
        if (node && IsXFAResultOverridden(*node))
            if (const auto result = resultOf(*node))
                results_.emplace_back(field->getFullName(), *result);
        return true;
    });
}

void XFACorrections::dropOutdated(
    ImportMisfits& misfits, const std::map<std::u16string, FormString>& givenAmounts) const
{
    for (const auto& [name, before] : results_) {
        CPDField* const field = FindFieldByName(GetAllFields(document_, true), name);
        const XFANode node = field ? field->getXFANode(true) : nullptr;
        XFAFormModelImpl* const form = node ? XFAFormModelImpl::of(node.get()) : nullptr;
        // Fields that have gone, or are no longer overridden, have nothing left to drop.
        if (!form || !IsXFAResultOverridden(*node))
            continue;
        const FormString corrected = field->getValueKey(FormString::utf16);
        const auto given = givenAmounts.find(std::u16string{name.units()});
        const bool isOther = given != givenAmounts.end() && given->second != corrected;
        // Say 100 was calculated and 90 put in its place. The 90 stays while the result is still
        // 100 and the data give 90 or nothing. It goes when the result becomes 120, or when the
        // data give 95. If no result is found now, it counts as unchanged.
        if (!isOther && resultOf(*node).value_or(before) == before) {
            if (given == givenAmounts.end())
                misfits.addKept(*field);
            continue;
        }
        misfits.addTotal(*field, corrected);
        ResumeXFACalculation(*node);
        form->queues().collectScripts(*node);
    }
}
