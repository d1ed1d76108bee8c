#include "forms/document/formdata/export/required_fields.h"

#include "forms/document/datafiles/data_errors.h"
#include "forms/fields/above/workflow.h"
#include "forms/fields/base/field.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/util/pdf/pdf_objects.h"

bool NeedsValue(CPDField& field)
{
    return (field.getFlags() & flagRequired) && field.getType() != "Button"_atom
        && field.getType() != "CheckBox"_atom;
}

bool CountsAsMissing(CosObj value)
{
    return IsNull(value) || IsOffState(value)
        || (Cos.getObjectType(value) == CosKind::string && FormString::fromCosObj(value).isEmpty());
}

void CheckRequiredFieldsBeforeSubmit(ViewDoc view, PDDoc document, bool check)
{
    FormInWorkflow* state = view ? GetFormInWorkflow(view) : GetFormInWorkflow(document);
    if (!state)
        return;
    if (CPDFieldTree* tree = check ? GetAllFields(document, true) : nullptr)
        for (std::uint32_t i = 0; CPDField* field = tree->getTerminalField(i); ++i)
            if (NeedsValue(*field) && CountsAsMissing(field->getEntry("V"_atom)))
                ReportMissingRequiredField(state);
    state->colours.setRequiredHighlight(false);
}

void ReportMissingRequiredField(FormInWorkflow* state)
{
    if (state) {
        state->colours.setRequiredHighlight(true);
        ShowFormsError(state->getViewDoc(), IDS_ERROR_REQD_FLD_ALERT);
    }
    RaiseFormDataError(FormDataError::requiredField);
}

void EndRequiredFieldHighlight(ViewDoc view)
{
    if (FormInWorkflow* state = GetFormInWorkflow(view))
        state->colours.setRequiredHighlight(false);
}
