/*
 * Tells the person why a typed number was not accepted. Both entry points differ only in the
 * message key they give to refuseText(), which fills in the field's name and the text and leads
 * back to the field.
 */
#include "forms/fields/above/refused_text.h"

#include "forms/document/pageview/annot_focus.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/accessibility.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/util/files/file_names.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/template/queries/known_name.h"

namespace {

void refuseText(ViewDoc view, PDAnnot annotation, const CAS::Text& text, const char* reason)
{
    CPDField* const field = GetFieldFromAnnot(annotation);
    if (!field)
        return;
    const XFANode node = field->getXFANode(true);
    CAS::Text message = MakeUIStringTextByKey(reason);
    // A field with a form node is named by that node, others by their full name. The text passes
    // through HidePassword() before it is shown.
    message.fillIn({node ? NewASTextFromXQString(GetXFAKnownName(node))
                         : NameInMessage(field->getFullName().toText()),
        HidePassword(*field, text)});
    // Scheduled before the alert runs.
    ScheduleShowAnnot(view, annotation);
    CAVAlert{view}.run(CAVAlert::warning, AlertRecord::ok, message.handle());
}

}

void RefuseLongNumber(ViewDoc view, PDAnnot annotation, const CAS::Text& text)
{
    refuseText(view, annotation, text, "$$$/Fields/LongNumber");
}

void RefuseFraction(ViewDoc view, PDAnnot annotation, const CAS::Text& text)
{
    refuseText(view, annotation, text, "$$$/Fields/WholeNumber");
}
