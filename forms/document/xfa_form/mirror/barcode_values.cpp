/*
 * Keeps the raw text of a form's barcode fields under their expressions within the model, and
 * later compares a field's present text with it. Recording has to come first, as a field that
 * isn't in the map counts as unchanged.
 */
#include "forms/document/xfa_form/mirror/barcode_values.h"

#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/queries/field_visiting.h"

void XFABarcodeValues::record(const XFANode& formModel)
{
    if (formModel)
        VisitFormFields(formModel, [&](XFANodeImpl& field) {
            // A field already recorded keeps its first text, so recording again doesn't move the
            // point of comparison.
            if (GetXFATag(PeekXFAChoice(&field, XFATag::ui)) == XFATag::barcode)
                values_.try_emplace(
                    field.getSOMExpression(field.getModel()), Value{GetXFARawValueText(field)});
            return true;
        });
}

bool XFABarcodeValues::hasChanged(XFANodeImpl& field)
{
    const auto found = values_.find(field.getSOMExpression(field.getModel()));
    if (found == values_.end())
        return false;
    Value& value = found->second;
    // Once the flag is set, the text is no longer compared.
    value.isChanged = value.isChanged || value.text.compareNoCase(GetXFARawValueText(field)) != 0;
    return value.isChanged;
}
