/*
 * Matches the fields that are in the file with the form that is opened over them. For a form that
 * writes its fields anew, it marks in the form those that others have locked and removes widgets
 * that are on no page. For a form whose pages stay, it gathers the entries that can no longer be
 * seen whole and names them to the person. Both go through the same tree of fields and do nothing
 * to it when there is none.
 */
#include "forms/document/xfa_form/rendering/fields_of_file.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/document/xfa_output/formfields/records/page_reset.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/stored_flags.h"
#include "forms/fields/kinds/text/text_widget.h"
#include "forms/fields/support/form_writing.h"
#include "forms/fields/support/told_value.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/template/queries/field_visiting.h"
#include "forms/xfa/template/queries/known_name.h"

namespace {

// The form's own locks are on the widgets, too.
bool isClosedByOthers(CPDField& field)
{
    // A lock on the field without one on its first widget must come from elsewhere, because the
    // form sets both. A field without widgets doesn't count as closed.
    const CWidget* const widget = field.getWidget(0);
    return GetStoredFieldFlags(field) & flagReadOnly && widget
        && !(widget->getAnnotFlags() & annotReadOnly);
}

// A header is whole on each page; a long text goes on from one to the next.
bool isOnPages(CPDField& field)
{
    // A text in two parts of which one has lost its page is somewhere but not whole, so the result
    // is false. A repeated header that has lost one of its two pages is still true. A field
    // without widgets is on no page.
    bool isAnywhere = false, isWhole = true;
    field.forEachWidget([&](CWidget& widget) {
        const bool isThere = widget.getPageIndex() >= 0;
        const auto* const text = dynamic_cast<const CTextWidget*>(&widget);
        isAnywhere |= isThere;
        isWhole &= isThere || !(text && text->isPartOfSeveral());
    });
    return isAnywhere && isWhole;
}

void removeWidgetsWithoutPage(CPDFieldTree& fields, CPDField& field)
{
    // The widgets are gathered first and removed afterwards, so the list isn't changed while it is
    // being walked.
    std::vector<PDAnnot> lost;
    field.forEachWidget([&](CWidget& widget) {
        if (widget.getPageIndex() < 0)
            lost.push_back(widget.getAnnot());
    });
    // Removing a widget may take the field with it; the guard then turns false and the rest is
    // left alone.
    const FieldGuard guard(field);
    for (const PDAnnot widget : lost)
        if (guard)
            fields.removeWidget(&field, widget, false);
}

}

void TakeOverXFAFields(piDocumentContext& form)
{
    CPDFieldTree* const fields = GetAllFields(form.getDocument(), true);
    if (!fields)
        return;
    // Covers the whole walk, since removing widgets writes to the document.
    const FormWriting writing(form.getDocument());
    fields->forEachField(true, [&](CPDField* field) {
        const bool isClosed = isClosedByOthers(*field);
        if (const XFANode node = field->getXFANode(isClosed))
            VisitFormFields(node, [&](XFANodeImpl& shown) {
                // Written when it is false too, so that a mark from an earlier run doesn't stay on
                // a field that is open now.
                static_cast<XFAFormFieldImpl&>(shown).isClosedByOthers = isClosed;
                return true;
            });
        // Signed fields and fields that aren't the form's own keep their widgets, even those
        // without a page.
        if (!IsFieldSigned(*field) && !IsFieldOfOthers(*field, form.getAppModel()))
            removeWidgetsWithoutPage(*fields, *field);
        return true;
    });
}

void TellOfXFAEntriesWithoutPage(piDocumentContext& form)
{
    CPDFieldTree* const fields
        = form.needsDynamicRender(true) ? nullptr : GetAllFields(form.getDocument(), true);
    std::vector<XFAOwnValue> entries;
    if (fields)
        fields->forEachField(true, [&](CPDField* field) {
            // A field that can still be read on the pages needs no mention. Of the others, only
            // filled and visible ones are named.
            if (isOnPages(*field))
                return true;
            const XFANode node = field->getXFANode(true);
            if (FieldAdaptor{node}.isFilled()
                && GetXFAEffectivePresence(*node) == XFAPresence::visible)
                entries.push_back(
                    {NewASTextFromXQString(GetXFAKnownName(node)), GetToldValue(*field)});
            return true;
        });
    TellXFAValues(form.getDocument(), entries, "$$$/Dialogs/WrittenPages/TakenOut");
}
