/*
 * Snapshots the raw values of a form's fields, calculated ones aside, before a `change` script
 * runs, and writes back those that differ once the edit is dropped. The snapshot is the only
 * state: keepBefore fills it while it is empty, and takeBack moves it out.
 */
#include "forms/document/xfa_form/mirror/dropped_edit.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/results.h"

#include <algorithm>

void XFADroppedEdit::keepBefore(XFANodeImpl& edited)
{
    const bool hasScript = std::ranges::any_of(edited.children(), [](XFANodeImpl* child) {
        return child->getTag() == XFATag::event
            && child->getEnum<XFAActivity>(XFATag::activity) == XFAActivity::change;
    });
    if (!values_.empty() || !hasScript
        || GetXFATag(PeekXFAWidget(edited)) == XFATag::checkButton) // which takes a click at once
        return;
    const XFAFormNodes nodes(XFAFormModelImpl::require(edited));
    for (const XFANode& field : nodes.getFields())
        if (!IsXFACalculated(*field))
            values_.emplace_back(field, GetXFARawValueText(*field));
}

void XFADroppedEdit::takeBack(piDocumentContext& form, const XFANode& edited)
{
    // Emptied before any test, so the next edit begins with a snapshot of its own.
    const auto values = std::exchange(values_, {});
    const auto own = std::ranges::find(values, edited, &std::pair<XFANode, xqString>::first);
    // A calculated field is missing from the list, and dropping an edit of it restores nothing.
    if (own == values.end() || GetXFARawValueText(*edited) != own->second)
        return;
    tryHost([&] {
        ReportingEngineErrors([&] {
            // A script may have removed a field meanwhile; a node without a model is skipped.
            for (const auto& [field, before] : values)
                if (field->getModel() && GetXFARawValueText(*field) != before)
                    SetXFARawValue(*field, before);
            // Calculated fields are not in the snapshot, so they are worked out from the restored
            // values.
            form.events().recalculate();
        });
    });
}
