/*
 * Puts a hidden submit button near the top right corner of a page. The rectangle is worked out
 * first, then the field is made either through the XFA form's field author or, without an XFA
 * form, as a plain field under a free name. Unless the form needs dynamic rendering, the field's
 * first widget then gets its caption, flags, appearance and submit action. False means that no
 * field was made or that it could not be finished.
 */
#include "forms/document/workflow/above/tools.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/field_author.h"
#include "forms/fields/above/submit_request.h"
#include "forms/fields/actions/action_entries.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/button_widget_base.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_services.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/atoms.h"
#include "forms/tools/authoring/editmode/new_field_defaults.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

namespace {

void SetSubmitMailtoAction(CPDField& field)
{
    const PDAction action = PDModel.newAction(field.getDocument(), "SubmitForm"_atom);
    WriteSubmitFormAction(action, {submitButtonPlaceholderURL, submitAsPDF, Cos.getNullObject()});
    ActionList actions = ActionList::collect(field.getDict(), "U"_atom, true);
    // Inserting at count() puts the submit action behind those already on the trigger, which keep
    // their order.
    actions.insert(actions.count(), action);
    actions.write(field.getDict(), true);
}

bool finishButton(CPDField* field)
{
    auto* widget = field ? dynamic_cast<CButtonBasedWidget*>(field->getWidget(0)) : nullptr;
    if (!widget)
        return false;
    widget->setMKString("CA"_atom, FormString::fromResource(IDS_SHAREDWF_SUBMIT));
    ApplyNewFieldDefaults(*field, *widget);
    // In PDF, Hidden overrides Print, so the button neither shows nor prints until Hidden is
    // cleared.
    field->setFlags(CPDField::addAnnotFlags, annotHidden | annotPrint);
    field->setFlags(CPDField::clearAnnotFlags, annotNoView);
    field->regenerateAppearances({}, false);
    SetSubmitMailtoAction(*field);
    return true;
}

FormString nextFreeName(CPDFieldTree* tree)
{
    // Lives as long as the process and is shared by all documents, so numbers may be skipped. With
    // SubmitButton1 taken, a first call tries 1, then returns SubmitButton2.
    static std::uint32_t nextNumber = 1;
    for (;;)
        if (FormString name{
                "SubmitButton" + std::to_string(nextNumber++), FormString::pdfDocEncoding};
            !FindFieldByName(tree, name))
            return name;
}

bool CreateSubmitButton(
    PDDoc document, std::int32_t pageIndex, const FixedRect& rect, CAS::Text* name)
{
    piDocumentContext* form = FindDocumentContext(document);
    CPDFieldTree* tree = GetAllFields(document, true);
    FormString fullName;
    if (HasXFAForm(document)) {
        xqString made;
        bool isMade = false;
        // Where nothing in the form can hold the button at its place, it has none: the form is
        // returned from the bar above it.
        for (const FixedRect& place : {rect, FixedRect()})
            if (form && !isMade)
                ReportingEngineErrors([&] {
                    isMade = piXFAFieldAuthor(*form).addFieldForWidget(
                        pageIndex, place, "submitButton", made, submitButtonPlaceholderURL);
                });
        // Also the way out for an XFA form without a document context, as neither place is tried
        // then.
        if (!isMade)
            return false;
        fullName = NewFormStringFromXQString(made);
    } else {
        fullName = nextFreeName(tree);
        CreateFieldWithWidget(document, fullName, "button", pageIndex, rect);
    }
    // Set before the widget is finished, so the caller may get a name even when the result is
    // false.
    if (name)
        *name = fullName.toText();
    return (form && form->needsDynamicRender(true))
        || finishButton(FindFieldByName(tree, fullName));
}

}

bool AddDistributionSubmitButton(PDDoc document, std::int32_t pageIndex, CAS::Text* name)
{
    const HeldPage page = HeldPage::own(PDModel.acquirePage(document, 0));
    const FixedRect crop = PDModel.getCropBox(page.get());
    const FixedMatrix matrix = PDModel.getPageDefaultMatrix(page.get());
    FixedRect shown;
    PeluSupport.transformRect(&shown, &matrix, &crop);
    // Measured after the page matrix, so a turned page counts as it is seen. Shown as 800 by 600,
    // it gives left 675, top 575, right 775 and bottom 555: a button of 100 by 20, 25 from both
    // edges.
    const Fixed width = shown.right - shown.left, height = shown.top - shown.bottom;
    return CreateSubmitButton(document, pageIndex,
        {width - fixedFromInt(125), height - fixedFromInt(25), width - fixedFromInt(25),
            height - fixedFromInt(45)},
        name);
}
