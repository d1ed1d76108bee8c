/*
 * Finds required fields without a value and stops an export or submission because of them.
 * CheckRequiredFieldsBeforeSubmit walks all terminal fields itself, while the export of data
 * collects its missing fields on its own; both end in ReportMissingRequiredFields. That one turns
 * the highlight on, shows the message and always raises an error if a field is missing. The
 * highlight lives in the form's state and stays on until a later check passes or
 * EndRequiredFieldHighlight is called.
 */
#include "forms/document/formdata/export/required_fields.h"

#include "forms/document/datafiles/data_errors.h"
#include "forms/document/pageview/annot_focus.h"
#include "forms/document/pageview/widget_texts.h"
#include "forms/fields/above/workflow.h"
#include "forms/fields/access/widget_access.h"
#include "forms/fields/base/field.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/values/host_memory.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <unordered_set>

namespace {

// As Tab comes to them; null when no page shows any.
PDAnnot findFirstWidget(ViewDoc view, const std::vector<CPDField*>& fields)
{
    // A set, because every annotation on the pages is looked up in it until one matches.
    const std::unordered_set<const CPDField*> wanted(fields.begin(), fields.end());
    const PageView pageView = view ? PeluView.getPageView(view) : nullptr;
    const std::int32_t pages = pageView ? PDModel.getPageCount(PeluView.getPDFDocument(view)) : 0;
    for (std::int32_t page = 0; page < pages; ++page) {
        PDAnnot* annotations = nullptr;
        const std::int32_t count
            = PeluViewUserInterface.getTabOrderAnnots(pageView, page, &annotations);
        const HostMemory<PDAnnot> list(annotations);
        for (std::int32_t i = 0; i < count; ++i)
            if (wanted.contains(GetFieldFromAnnot(annotations[i]))
                && CanWidgetTakeFocus(annotations[i]))
                return annotations[i];
    }
    return nullptr;
}

}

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
    std::vector<CPDField*> missing;
    // Without the check, or without a field tree, the list stays empty and the call merely ends
    // the highlight.
    if (CPDFieldTree* tree = check ? GetAllFields(document, true) : nullptr)
        for (std::uint32_t i = 0; CPDField* field = tree->getTerminalField(i); ++i)
            if (NeedsValue(*field) && CountsAsMissing(field->getEntry("V"_atom)))
                missing.push_back(field);
    ReportMissingRequiredFields(state, missing);
    // Reached only if nothing is missing, as the report above raises an error otherwise.
    state->colours.setRequiredHighlight(false);
}

void ReportMissingRequiredFields(FormInWorkflow* state, const std::vector<CPDField*>& missing)
{
    if (missing.empty())
        return;
    // Without a state there is nobody to tell, and the error below is all that happens.
    if (state) {
        state->colours.setRequiredHighlight(true);
        const ViewDoc view = state->getViewDoc();
        const PDAnnot first = findFirstWidget(view, missing);
        CAS::Text name;
        // The widget's own name text is preferred. If there is no widget or no such text, the full
        // name of the field stands in, that of the first missing one if no widget was found.
        if (!first || !GetWidgetInfoText(first, WidgetInfo::name, name.handle()) || name.isEmpty())
            name = NameInMessage(
                (first ? GetFieldFromAnnot(first) : missing.front())->getFullName().toText());
        ShowFormsError(view, IDS_ERROR_REQD_FLD_ALERT, name);
        // Tested again after the message, since the annotation may have gone while it was shown.
        if (first && PDModel.isAnnotValid(first))
            ScheduleShowAnnot(view, first);
    }
    RaiseFormDataError(FormDataError::requiredField);
}

void EndRequiredFieldHighlight(ViewDoc view)
{
    if (FormInWorkflow* state = GetFormInWorkflow(view))
        state->colours.setRequiredHighlight(false);
}
