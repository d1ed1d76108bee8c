/*
 * Turns an annotation in a page view into the view, document, field and edit handler its callers
 * work with. The lookup goes from page view to view to document to field, and a step that finds
 * nothing leaves the members after it at their defaults.
 */
#include "forms/document/pageview/widget_target.h"

#include "forms/document/xfa_form/xfa_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "pellumo/api/pelu_view.h"

WidgetTarget FindWidgetTarget(PageView pageView, PDAnnot annotation)
{
    WidgetTarget target;
    target.view = PeluView.getPageViewDoc(pageView);
    target.document = PeluView.getPDFDocument(target.view);
    if (!target.document)
        return target;
    target.field = GetFieldFromAnnot(annotation, target.document);
    if (target.field && !target.field->findWidget(annotation))
        target.field = nullptr; // it has only the name of one
    if (target.field) {
        // A date or time field gets the combo box handler, even if its own type is another.
        target.type = IsDateTimeField(target.field) ? "ComboBox"_atom : target.field->getType();
        target.handler = FindFieldEditHandler(target.type);
    }
    return target;
}

WidgetTarget FindHandledWidgetTarget(PageView pageView, PDAnnot annotation)
{
    const PDDoc document = PeluView.getPDFDocument(PeluView.getPageViewDoc(pageView));
    return XFAUsesZazoFormLayout(document) ? WidgetTarget{}
                                           : FindWidgetTarget(pageView, annotation);
}
